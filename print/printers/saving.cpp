// A definition is kept for the company, in the list of this session, and with a note of who changed it.
#include "installed_printers.h"
#include "locked.h"
#include "rec/ee.h"
#include "printers.h"
#include "rights.h"

namespace
{

bool same(const std::string& a, const std::string& b) { return !cmpbn(a.c_str(), b.c_str()); }

// What else a stored definition has beside the values of the form.
constexpr int other_fields[] = {rec::printers::id, rec::printers::computer, 26};

// fddel moves the later lines up, so the line has to go from each field, or the values of
// different definitions would be mixed. Callers that remove several lines go from the last to the
// first.
void remove_stored(MMD* profiles, u16 line)
{
    for (const Kept& value : kept_values) fddel(profiles, value.stored, line);
    for (const int field : other_fields) fddel(profiles, field, line);
}

u16 count_stored(MMD* profiles)
{
    // The first line without a device ends the definitions, so a stored one must never lack it. A
    // null record counts as 0.
    u16 count = 0;
    while (profiles && *fdget(profiles, rec::printers::device, u16(count + 1))) ++count;
    return count;
}

// The definition of this printer with this description, or the one that has none yet.
u16 find_stored(MMD* profiles, const std::string& device, const std::string& description, bool exact)
{
    for (u16 line = 1; line <= count_stored(profiles); ++line) {
        const std::string name = text_of(profiles, rec::printers::description, line);
        if (!same(text_of(profiles, rec::printers::device, line), device)) continue;
        // Without exact, a nameless definition of the device matches too, so saving fills it in
        // instead of adding a second one. Deleting asks for exact and so can't hit a nameless one
        // by mistake. The first line that matches is taken.
        if (name.substr(0, 39) == description.substr(0, 39) || (name.empty() && !exact)) return line;
    }
    return 0;
}

std::string values_of(MMD* profiles, u16 line)
{
    std::string lines;
    for (const Kept& value : kept_values) {
        if (!lines.empty()) lines += char(255);
        lines += value.caption + text_of(profiles, value.stored, line);
    }
    return lines;
}

void log_change(const std::string& before, const std::string& after, u16 operation)
{
    const u16 db = krt_pws()->G_dbapl;
    // Without a log file for this database there is no note, and the change itself still counts.
    if (!gbl->eefile[db]) return;
    Record event(rcalc(db, gbl->eefile[db]));
    if (!event) return;
    fixput(event, rec::ee::time, kav_time());
    fixput(event, rec::ee::date, kav_date());
    fixput(event, rec::ee::operation, operation);
    fdput(event, rec::ee::user, 1, gbl->G_userID);
    fdput(event, rec::ee::kind, 1, "PRINTER");
    fdput(event, rec::ee::old_values, 0, before.c_str());
    fdput(event, rec::ee::new_values, 0, after.c_str());
    rcwrtd(db, event.release());
}

// Who names a printer that is gone has no default; who saves here chooses it with the form from now on.
void clean_defaults(MMD* profiles)
{
    // From the last to the first, because a removed entry moves the later ones up.
    for (u16 line = fdlin(profiles, rec::printers::default_key); line; --line) {
        const bool known = fdfnd(profiles, rec::printers::id, fdget(profiles, rec::printers::default_id, line));
        // Both user and station have to match: the same user's entry for another station stays, as
        // long as its printer is still stored.
        const bool ours =
            same(text_of(profiles, rec::printers::default_key, line), ctext(gbl->G_userID).line().data()) &&
            same(text_of(profiles, rec::printers::default_station, line), reinterpret_cast<char*>(gbl->G_station_id));
        if (known && !ours) continue;
        for (const int field : {rec::printers::default_key, rec::printers::default_id, rec::printers::default_station})
            fddel(profiles, field, line);
    }
}

bool hide_or_show(const std::string& device)
{
    // The bars on both sides keep "Till" from being found within "Till 2".
    const std::string entry = "|" + device + "|";
    std::string hidden = hidden_printers();
    const size_t at = hidden.find(entry);
    const bool is_hidden = at != hidden.npos, wanted = is_checked(on_form::hidden);
    // False tells save_definition() that nothing changed, which spares it the commit and the
    // reload of the list.
    if (is_hidden == wanted) return false;
    if (wanted)
        hidden += entry;
    else
        hidden.erase(at, entry.size());
    put_station_setting("HIDE PRINTERS", hidden.c_str());
    return true;
}

void put_into_list(const printers_static& p, u16 line, const std::string& device, u32 id)
{
    MMD* list = gbl->printer_list;
    for (const Kept& value : kept_values)
        if (value.prompt) fdput(list, value.in_list, line, shown(value.prompt).c_str());
    fdput(list, listed::name, line, device.c_str());
    fdput(list, listed::attributes, line, sltob(i32(p.attributes)));
    fdput(list, listed::id, line, sltob(i32(id)));
    fdput(list, listed::state, line, "");
    fdput(list, listed::saved, line, "1");
    // A context kept from before was made with the former settings, so it must not be used again.
    drop_kept_context(line);
}

void put_into_company(const printers_static& p, MMD* profiles, u16 line, const std::string& device, u32 id)
{
    for (const Kept& value : kept_values) {
        if (!value.prompt) continue;
        std::string text = shown(value.prompt);
        // A top or left margin shown as "00" is filed as empty for the company, while the list of
        // the session takes the text as shown.
        if (text == "00" && (value.prompt == on_form::top || value.prompt == on_form::left)) text.clear();
        fdput(profiles, value.stored, line, text.c_str());
    }
    fdput(profiles, rec::printers::device, line, device.c_str());
    fdput(profiles, rec::printers::attributes, line, sltob(i32(p.attributes)));
    fdput(profiles, rec::printers::id, line, sltob(i32(id)));
    fdput(profiles, rec::printers::computer, line, gbl->computer_name);
}

// A printer whose last definition is gone remains as the system has it.
void make_plain(u16 line, const std::string& device)
{
    MMD* list = gbl->printer_list;
    drop_kept_context(line);
    for (const Kept& value : kept_values)
        if (value.in_list != listed::device) fdput(list, value.in_list, line, "");
    // Without the mark and the ID the line counts as a plain printer again, and take_over() may
    // use it for a new definition of this device.
    for (const int field : {listed::saved, listed::id}) fdput(list, field, line, "");
    // A Letter sheet with margins of a quarter inch, which holds unless measure_sheet() puts in
    // other numbers. It knows only left and top, so right and bottom repeat them below.
    Sheet sheet{850, 1100, 25, 25};
    measure_sheet(device.c_str(), sheet);
    const std::pair<int, i32> values[] = {
        {listed::copies, 1},         {listed::lines_per_inch, 6},    {listed::pitch, 10},
        {listed::quality, 3},        {listed::font_width, 5},        {listed::font_weight, 5},
        {listed::top, sheet.top},    {listed::bottom, sheet.top},    {listed::left, sheet.left},
        {listed::right, sheet.left}, {listed::length, sheet.length}, {listed::width, sheet.width}};
    for (const auto& [field, value] : values) fdput(list, field, line, sltob(value));
}

void remove_listed(printers_static& p, const std::string& device, const std::string& description)
{
    MMD* list = gbl->printer_list;
    const u16 line = find_listed(device, description);
    if (!line) return;
    u16 others = 0;
    // The line may go only if another one still shows the same device. Otherwise the printer
    // itself would vanish from the list, so its line is made plain instead.
    for (u16 other = 1; other <= lines_of_list(); ++other)
        others += other != line && same(text_of(list, listed::device, other), device);
    if (others) {
        drop_kept_context(line);
        for (int field = 1; field <= listed::last; ++field) fddel(list, field, line);
        for (u16* place : {&p.own_line, &gbl->ptr_number}) {
            if (*place == line) *place = 0;
            if (*place > line) --*place;
        }
    } else {
        make_plain(line, device);
    }
    if (p.default_line == line) p.default_line = 0;
}

// Each ID goes with all its values as one text, so follow_company() sees any change by a single
// comparison.
std::map<u32, std::string> known;  // what this station has seen of the company's definitions, by their IDs

// The field chooses the side: Kept::in_list reads from the session's list, Kept::stored from the
// company's record. Both give the values in the same order, so the texts can be compared.
std::string all_values(MMD* record, u16 line, int Kept::*field)
{
    std::string values;
    for (const Kept& value : kept_values) values += text_of(record, value.*field, line) + '\n';
    return values;
}

void remove_listed_id(printers_static& p, u32 id)
{
    const u16 line = find_listed_id(id);
    if (!line) return;
    remove_listed(p, text_of(gbl->printer_list, listed::device, line),
                  text_of(gbl->printer_list, listed::description, line));
    gbl->printers_sorted = 0;
}

void take_over(printers_static& p, MMD* profiles, u16 stored, u32 id)
{
    MMD* list = gbl->printer_list;
    const std::string device = text_of(profiles, rec::printers::device, stored);
    const std::string station = text_of(profiles, rec::printers::station, stored);
    // A definition meant for another station has no place in this list. If it was listed here
    // before, it was moved to that station meanwhile, and its line goes.
    if (!station.empty() && !same(station, reinterpret_cast<char*>(gbl->G_station_id))) return remove_listed_id(p, id);
    u16 line = find_listed_id(id);
    // Hiding only keeps out a definition that isn't listed yet; one that has a line is still
    // brought up to date.
    if (!line && srhsn(hidden_printers().c_str(), ("|" + device + "|").c_str())) return;
    // The line with the ID comes first, then the first unsaved line of the same device, which the
    // definition takes over, and last a new line at the end.
    for (u16 plain = 1; !line && plain <= lines_of_list(); ++plain)
        if (!*fdget(list, listed::saved, plain) && same(text_of(list, listed::device, plain), device)) line = plain;
    if (!line) line = u16(lines_of_list() + 1);
    for (const auto& [to, from] : listed::copied) fdput(list, to, line, text_of(profiles, from, stored).c_str());
    fdput(list, listed::saved, line, "1");
    fdput(list, listed::state, line, "1");
    drop_kept_context(line);
    gbl->printers_sorted = 0;
}

}  // namespace

// What other stations saved or deleted meanwhile. What was only applied here, for this session, stays as it is.
void follow_company(printers_static& p)
{
    static MMD* list = nullptr;
    // Another record means that the list was made by somebody else since. What was known then no
    // longer describes it, so it is read again from the lines themselves.
    if (list != gbl->printer_list) {
        list = gbl->printer_list;
        known.clear();
        for (u16 line = 1; line <= lines_of_list(); ++line)
            if (const u32 id = u32(sbtol(fdget(list, listed::id, line))))
                known[id] = all_values(list, line, &Kept::in_list);
    }
    const Record profiles(rcone(0, rec::one::printers));
    std::map<u32, std::string> now;
    for (u16 line = 1; line <= count_stored(profiles); ++line) {
        const u32 id = u32(sbtol(fdget(profiles, rec::printers::id, line)));
        // Without an ID a definition can't be recognized next time, so it isn't followed.
        if (!id) continue;
        now[id] = all_values(profiles, line, &Kept::stored);
        // Only a new or altered definition is taken over. One that is the same as last time is
        // left alone, and with it whatever was applied to its line in this session.
        if (const auto before = known.find(id); before == known.end() || before->second != now[id])
            take_over(p, profiles, line, id);
    }
    // An ID that was known and is no longer stored was deleted elsewhere.
    for (const auto& [id, values] : known)
        if (!now.contains(id)) remove_listed_id(p, id);
    known = std::move(now);
}

bool may_administer()
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    constexpr u32 users = 64;
    return priv_ok(rights::installation.area | users, 0, RIGHT_FULL) != 0;
}

u32 new_printer_id() { return make_hash(gbl->G_userID) + u32(time(nullptr)); }

void put_default_printer(u32 id)
{
    // ID 0 empties the setting. The setting and the global value are changed together, so that
    // this session and the next agree.
    put_station_setting("DEFAULT PRINTER", id ? ctext(sltob(i32(id))) : ctext());
    gbl->default_printerID = id;
}

MMD* hold_for_company(u16 record)
{
    MMD* const held = rconel(0, record);
    if (!held) message(MSGF_TIMED, locked_by(krt_locked_by(), "Nothing was filed.").c_str());
    return held;
}

// Before anybody reads that it is done, or finds it in the list. Whoever is asked about a full disk holds no list.
static bool is_kept(ListLock& lock, MMD* profiles, const std::string& before, const std::string& after, u16 what)
{
    // Nothing is logged for a record that couldn't be written.
    if (!rcwrtd(0, profiles)) return false;
    log_change(before, after, what);
    lock.release();
    const bool is_written = krt_commit() != 0;
    // The callers go on to change the list and need the lock again. Lines may have moved in
    // between, so a line number found before this call no longer holds; both callers look for the
    // line afterwards.
    lock.take();
    return is_written;
}

void save_definition(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    // A new definition is saved even if nothing was typed. Otherwise the form is compared with the
    // check value taken when it was last loaded or saved.
    const bool changed = p.new_def || check_of_form() != p.screen_check;
    if (!changed) {
        message(MSGF_TIMED, "Printer Settings Did Not Change");
        return;
    }
    if (!may_administer()) {
        message(MSGF_TIMED | MSGF_NOTE,
                "You can't save printer settings unless you have SYSOP privilege.\r"
                "Click the \"Apply\" button to make temporary changes which will\r"
                "remain in effect until you exit Varno.");
        return;
    }
    const std::string device = without_session(shown(on_form::device));
    if (device.empty()) return;
    // The definition is looked for under the description it had before the form was changed.
    // Renaming "Letter" to "Draft" thus overwrites "Letter" and doesn't add a second one.
    std::string description = p.new_def ? shown(on_form::description) : p.description;
    p.attributes = attributes_of_form();
    {
        ListLock lock;
        Record profiles(hold_for_company(rec::one::printers));
        if (!profiles) return;
        // Definitions under the changing name of a remote session go first. This has to come
        // before the search below, because each removal moves lines.
        for (u16 line = count_stored(profiles); line; --line) {
            const std::string name = text_of(profiles, rec::printers::device, line);
            if (without_session(name) != name) remove_stored(profiles, line);
        }
        u16 line = find_stored(profiles, device, description, false);
        const std::string before = line ? values_of(profiles, line) : "";
        if (!line) line = u16(count_stored(profiles) + 1);
        clean_defaults(profiles);

        // Stations and users know their default by this number: it stays.
        u32 id = u32(sbtol(fdget(profiles, rec::printers::id, line)));
        if (!id) id = new_printer_id();
        put_into_company(p, profiles, line, device, id);
        // Without the check mark, the station's default is cleared if it was this printer or is no
        // longer stored; any other default is written again as it was.
        if (is_checked(on_form::is_default))
            put_default_printer(id);
        else if (gbl->default_printerID == id ||
                 !fdfnd(profiles, rec::printers::id, sltob(i32(gbl->default_printerID))))
            put_default_printer(0);
        else
            put_default_printer(gbl->default_printerID);
        // Both texts are read now, because the next line gives the record away.
        const std::string after = values_of(profiles, line), saved = all_values(profiles, line, &Kept::stored);
        if (!is_kept(lock, profiles.release(), before, after, rec::ee::o_changed)) return;
        // Noted as seen, so that follow_company() doesn't take this station's own change for one
        // from elsewhere.
        known[id] = saved;

        // Still under the old description, since the list gets the new one only in
        // put_into_list().
        u16 in_list = find_listed(device, description);
        if (!in_list) in_list = u16(lines_of_list() + 1);
        gbl->ptr_number = p.own_line = in_list;
        put_into_list(p, in_list, device, id);
        // From here on the new description counts, for the workspace and for the search after the
        // lock is given back.
        description = shown(on_form::description);
        put_text(p.description, description.c_str(), 39);
        put_text(p.device_name, device.c_str(), 259);
        if (hide_or_show(device)) {
            krt_commit();  // the host reads what was just written
            p.show_all = 0;
            reload_list();
        }
        gbl->printers_sorted = 0;
    }
    p.new_def = 0;
    uchar text[200] = {};
    cpn(full_name(p).c_str(), text, 198);
    if (!find_listed(device, description)) {  // hidden: the form shows what is left
        *text = 0;
        ptr_select(text, CHOOSE_OWN, 0, 0);
        fill_form(pws);
        pws->G_prompt = on_form::description;  // the box of the hidden one is no longer what the user changed
    } else {
        ptr_select(text, CHOOSE_NAMED | CHOOSE_SAME_DEVICE | CHOOSE_EXACT, 0, 0);
    }
    p.def_loaded = 1;
    // Taken anew, so that saving again without a change is answered with "Did Not Change".
    p.screen_check = check_of_form();
    message(MSGF_TIMED, "Printer Settings Were Saved");
}

void delete_definition(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    if (!may_administer()) {
        message(0, "You must be a SYSOP to delete.");
        return;
    }
    const std::string device = without_session(p.device_name);
    const std::string description = p.description;
    const auto find = [&](MMD* profiles) { return find_stored(profiles, device, description, true); };
    // A first look without holding anything, so that the user isn't asked about a definition that
    // doesn't exist.
    if (!find(Record(rcone(0, rec::one::printers)))) {
        message(0, "This is a windows printer, not a Varno\rprinter profile. It can't be deleted.");
        return;
    }
    if (!noyes(0x400, "Delete this printer description")) return;
    // The lock and the record are taken only after the answer, so nobody waits while the user
    // thinks. The definition may have moved or gone by then, so it is looked for again.
    ListLock lock;
    Record profiles(hold_for_company(rec::one::printers));
    const u16 line = profiles ? find(profiles) : u16(0);
    if (!line) return;  // somebody else was faster
    // Values and ID have to be read before the removal; afterwards this line number belongs to the
    // next definition.
    const std::string before = values_of(profiles, line);
    const std::string id = text_of(profiles, rec::printers::id, line);
    remove_stored(profiles, line);
    // Every entry that names this ID goes, whichever user or station it belongs to, again from the
    // last to the first.
    for (u16 entry = fdlin(profiles, rec::printers::default_key); entry; --entry) {
        if (text_of(profiles, rec::printers::default_id, entry) != id) continue;
        for (const int field : {rec::printers::default_key, rec::printers::default_id, rec::printers::default_station})
            fddel(profiles, field, entry);
    }
    // If the company's record can't be written, the list and the station's default stay as they
    // are.
    if (!is_kept(lock, profiles.release(), before, "", rec::ee::o_deleted)) return;
    remove_listed(p, device, description);
    if (gbl->default_printerID && gbl->default_printerID == u32(sbtol(id.c_str()))) put_default_printer(0);
    gbl->printers_sorted = 0;
    message(MSGF_TIMED, "Printer Definition Deleted");
}

// An empty form for a new definition of the printer in force.
void reset_form(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    set_report_font("", p.def_font_size, p.device_name);
    *p.paper_bin = *p.font_name = *p.station_id = *p.description = 0;
    p.attributes = 0;
    p.page_length = 1100;
    p.page_width = 850;
    p.font_size = p.lpi = p.pitch = p.def_loaded = 0;
    p.copies = 1;
    p.font_quality = p.font_width = p.font_weight = 0;  // the usual ones
    pws->G_printer_top_margin = pws->G_printer_bottom_margin = 0;
    pws->G_printer_left_margin = pws->G_printer_right_margin = 0;
    {
        const ListLock lock;
        // The line behind the last has no values, and the lock keeps anybody from adding one there
        // until fill_form() is done.
        const Keep no_line(gbl->ptr_number, u16(lines_of_list() + 1));
        const Keep keep_screen(p.keep_screen, u16(1));
        fill_form(pws);
    }
    gbl->ptr_number = 0;
    p.nav_prompt = 0;
    // Makes save_definition() save without comparing, and take the description from the form, as
    // there is no earlier one to look for.
    p.new_def = 1;
}
