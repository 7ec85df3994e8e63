// The one place where a workspace's printer is chosen: for a report, by the user, or by name.
#include "picklist.h"
#include "installed_printers.h"
#include "printers.h"

namespace
{

// Pairs the number behind "type=" with the attribute bit a printer of that kind carries in the
// list. A number that is not here, such as 1, is taken by choose_kind as the default printer.
const std::pair<i32, u32> kinds_of_printer[] = {
    {2, 0x8000},   {3, 0x10000},  {4, 0x20000},    {5, 0x80000},  {6, 0x100000},   {7, 0x200000},
    {8, 0x400000}, {9, 0x800000}, {10, 0x1000000}, {11, 0x80000}, {12, 0x2000000}, {13, 0x4000000},
};

enum class Offer { devices, definitions, names };  // what the directory is shown for

// A second choice in the same workspace would pull the printer from under the first.
class Busy
{
public:
    // The hook is registered under the address of the workspace's printer data, and the destructor
    // drops it by the same address.
    explicit Busy(printers_static& p) : p_(p)
    {
        p.busy = 1;
        pf_hold(give_back, &p);
    }
    ~Busy()
    {
        // The hook goes before the flag is cleared. Left behind, it could clear the flag of a
        // later choice.
        pf_drop(&p_);
        p_.busy = 0;
    }
    Busy(const Busy&) = delete;
    Busy& operator=(const Busy&) = delete;

private:
    static void give_back(void* p) { static_cast<printers_static*>(p)->busy = 0; }
    printers_static& p_;
};

void warn_of_all_stations()
{
    // Shared by all threads: exchange hands the old value to one caller at a time, so just the
    // first sees false and shows the message.
    static std::atomic<bool> told = false;
    if (told.exchange(true)) return;
    message(MSGF_NOTE | MSGF_LOG,
            "You have checked the Show All Printers checkbox.\r"
            "You will see ALL Varno printer definitions for all users\r"
            "and workstations. Some of these printers don't\r"
            "belong to you, and they will fail if you attempt to\r"
            "print to them.");
}

// The configured ID wins. Without a match, the first line with the name of the system's default
// printer is taken and gets PTR_DEFAULT in the list itself. If neither is found, default_line
// stays 0.
void find_default_line(printers_static& p)
{
    p.default_line = find_listed_id(gbl->default_printerID);
    if (p.default_line) return;
    const std::string usual = system_default_printer();
    MMD* list = gbl->printer_list;
    for (u16 line = 1; line <= lines_of_list(); ++line) {
        if (text_of(list, listed::name, line) != usual) continue;
        p.default_line = line;
        fdput(list, listed::attributes, line, sltob(sbtol(fdget(list, listed::attributes, line)) | i32(PTR_DEFAULT)));
        return;
    }
}

void choose_default(printers_static& p, bool exact)
{
    gbl->ptr_number = p.own_line ? p.own_line : p.default_line;
    if (gbl->ptr_number) return;
    // Unless an exact match is asked for, the names in the workspace are overwritten with the
    // system's default printer, and the search below looks for that one.
    if (!exact) {
        put_text(p.printer_name, system_default_printer().c_str(), 259);
        put_text(p.device_name, p.printer_name, 259);
    }
    const std::string wanted = without_session(p.printer_name);
    for (u16 line = 1; line <= lines_of_list(); ++line) {
        const std::string name = without_session(text_of(gbl->printer_list, listed::name, line));
        if (cmpbn(name.c_str(), wanted.c_str())) continue;
        // Several definitions may share one printer name, so an exact choice compares the
        // description as well.
        if (exact && text_of(gbl->printer_list, listed::description, line) != ctext(p.description).line()) continue;
        gbl->ptr_number = line;
        return;
    }
    gbl->ptr_number = lines_of_list() ? 1 : 0;
}

// "type=3": a printer for a purpose, such as labels. Nothing of that kind leaves the choice as it is, or the usual one.
bool choose_kind(printers_static& p, const std::string& text, bool exact)
{
    // Both spellings are looked for. A search that finds nothing gives 0, so the larger result is
    // the one that was found.
    const int at = std::max(srhsn(text.c_str(), "type="), srhsn(text.c_str(), "type ="));
    if (!at) return false;
    // Reading starts behind the equals sign: "type=3" gives 3, and the table turns that into
    // 0x10000.
    const i32 number = sbtol(text.c_str() + text.find('=', size_t(at)) + 1);
    u32 bit = PTR_DEFAULT;
    for (const auto& [kind, bits] : kinds_of_printer)
        if (kind == number) bit = bits;
    const auto has_bit = [&](u16 line) {
        return line && u32(sbtol(fdget(gbl->printer_list, listed::attributes, line))) & bit;
    };
    // A printer already chosen stays if it is of the wanted kind, even when an earlier line would
    // fit too.
    if (has_bit(gbl->ptr_number)) return true;
    for (u16 line = 1; line <= lines_of_list(); ++line) {
        if (!has_bit(line)) continue;
        gbl->ptr_number = line;
        return true;
    }
    // The current choice survives when no line has the bit, except when the default was meant or
    // nothing is chosen yet. The answer is true all the same: the text was a request for a kind
    // and must not be looked up as a name.
    if (bit != PTR_DEFAULT || !gbl->ptr_number) choose_default(p, exact);
    return true;
}

// A whole "description, device" first: descriptions may hold commas themselves.
u16 line_named(const printers_static& p, const std::string& text, bool same_device)
{
    MMD* list = gbl->printer_list;
    // "Labels, LP1" gives "Labels" before and "LP1" behind the comma. Without a comma both parts
    // are the whole text, so a bare device name is found too.
    const size_t comma = text.find(',');
    std::string behind = comma == text.npos ? text : text.substr(comma + 1);
    // If only blanks follow the comma, the search gives npos, and the smaller value erases just
    // what is there.
    behind.erase(0, std::min(behind.find_first_not_of(' '), behind.size()));
    const std::string before = text.substr(0, comma);
    // Each call walks the whole list, so a strong match far down beats a weak one near the top.
    // With same_device set, lines of other devices are passed over in every round.
    const auto first = [&](auto&& is) -> u16 {
        for (u16 line = 1; line <= lines_of_list(); ++line) {
            const std::string device = text_of(list, listed::device, line);
            if (same_device && device != ctext(p.device_name).line()) continue;
            if (is(text_of(list, listed::description, line), device)) return line;
        }
        return 0;
    };
    const auto same = [](const std::string& a, const std::string& b) {
        // An empty description or device matches nothing; otherwise a blank one would answer to ",
        // LP1", where the part before the comma is empty.
        return !a.empty() && !cmpbn(a.c_str(), b.c_str());
    };
    u16 line =
        first([&](const auto& description, const auto& device) { return same(description + ", " + device, text); });
    if (!line) line = first([&](const auto& description, const auto&) { return same(description, text); });
    if (!line) line = first([&](const auto& description, const auto&) { return same(description, before); });
    if (!line) line = first([&](const auto&, const auto& device) { return same(device, behind); });
    if (line || cmpbn(text.c_str(), "PDF")) return line;
    // Asked for by everything that makes a file of a report, whatever this machine calls its printer for that.
    return first([&](const auto&, const auto& device) { return srhsn(device.c_str(), "PDF") != 0; });
}

// What stands in the description of the form narrows the directory: "$word" anywhere, "word*" at the start.
class Filter
{
public:
    // Text with neither sign leaves both members empty, and then everything passes. The dollar
    // sign is looked at first, so in "$word*" the star is part of the word.
    explicit Filter(std::string text)
    {
        if (text.starts_with('$'))
            anywhere_ = text.substr(1);
        else if (text.ends_with('*'))
            start_ = text.substr(0, text.size() - 1);
    }
    bool passes(const std::string& text) const
    {
        if (!anywhere_.empty()) return srhsn(text.c_str(), anywhere_.c_str());
        return start_.empty() || !cmpbcn(text.c_str(), start_.c_str(), int(start_.size()));
    }

private:
    std::string anywhere_, start_;
};

// 0 = left without a choice. Others print meanwhile: the list is free while the user looks.
u16 ask(PWS* pws, Offer offer, ListLock& lock)
{
    struct Row {
        std::string mark, name, description, station;
        u16 line;
    };
    const printers_static& p = *pws->ptrs;
    const Filter filter(p.on_setup_screen ? shown(on_form::description) : "");
    MMD* list = gbl->printer_list;
    // The rows hold copies of the texts, because the directory is filled from them after the lock
    // has been released.
    std::vector<Row> rows;
    for (u16 line = 1; line <= lines_of_list(); ++line) {
        Row row{"", text_of(list, listed::name, line), text_of(list, listed::description, line),
                text_of(list, listed::station, line), line};
        if (!filter.passes(row.name) && !filter.passes(row.description)) continue;
        const auto again = [&](const Row& other) { return other.name == row.name; };
        // A device may have several definitions; here its name is shown once, for the first line
        // that has it.
        if (offer == Offer::devices && std::any_of(rows.begin(), rows.end(), again)) continue;
        if (line == p.default_line) row.mark = "{{b=checkmark,w=.16,d=0,h=1,v=3}}";
        if (p.show_all && text_of(list, listed::state, line) == "0") {  // of another station: it fails here
            row.mark = "{{c=ired,cn6}}O{{cn6}}/";
            for (std::string* text : {&row.name, &row.description, &row.station})
                text->insert(0, "{{c=rgb(172,172,172)}}");
        }
        rows.push_back(std::move(row));
    }
    // Line numbers may shift while the list is unlocked. Device and description are remembered
    // instead and looked up again after the user has chosen.
    const auto identity = [&](u16 line) {
        return std::pair(text_of(list, listed::device, line), text_of(list, listed::description, line));
    };
    std::vector<std::pair<std::string, std::string>> printers;
    for (const Row& row : rows) printers.push_back(identity(row.line));

    const Keep mouse(pws->G_want_mouse_msg, u16(0));
    lock.release();
    DMA chosen = 0;
    const auto show = [&](PickList&& directory) {
        // The user can choose before all rows are in, and then the filling stops.
        for (size_t i = 0; i < rows.size() && !directory.user_is_done(); ++i) {
            const Row& row = rows[i];
            if (offer == Offer::devices)
                directory.add(i + 1, {row.name.c_str()});
            else
                directory.add(i + 1,
                              {row.mark.c_str(), row.name.c_str(), row.description.c_str(), row.station.c_str()});
        }
        chosen = directory.choice();
    };
    if (offer == Offer::devices)
        show(PickList(pws, {{"Printer Name", COL_TEXT, 280}}, 16));
    else
        show(PickList(pws,
                      {{"", COL_MARK, 20},
                       {"Printer Name", COL_TEXT, 280},
                       {"Description", COL_TEXT, 200},
                       {"Station ID", COL_TEXT, 100}},
                      16));
    // The list must be locked again before the chosen printer is looked up in it.
    lock.take();
    if (!chosen || chosen > printers.size()) return 0;
    return find_listed(printers[chosen - 1].first, printers[chosen - 1].second);
}

// Brings the list up to date for this workspace. If all stations are shown and some other screen
// asks, the list stays as it is; only the setup screen switches back to the shorter one.
void renew_list(PWS* pws, bool wants_all)
{
    printers_static& p = *pws->ptrs;
    if (wants_all) {
        p.show_all = 1;
        list_all_stations();
    } else if (p.on_setup_screen && p.show_all) {
        p.show_all = 0;
        reload_list();
    } else if (!p.show_all) {
        follow_company(p);
    }
    // Sorting comes first: the own place and the default line are line numbers, and sorting would
    // make them point to other printers.
    if (!gbl->printers_sorted) sort_list();
    keep_own_place(pws);
    find_default_line(p);
}

void tell_unknown(const std::string& printer, ListLock& lock)
{
    // The lock is given up while the message stands, so other workspaces can use the list
    // meanwhile.
    lock.release();
    message(
        MSGF_NOTE | MSGF_LOG,
        ("Varno could not find the printer named\r\t" + printer + "\rDefine a Varno printer of that name.").c_str());
    lock.take();
}

// Builds "description, device", the form that line_named tries first, so a name picked here is
// found again later.
std::string name_in_list(u16 line)
{
    const std::string description = text_of(gbl->printer_list, listed::description, line);
    const std::string device = text_of(gbl->printer_list, listed::device, line);
    return description.empty() ? device : description + ", " + device;
}

}  // namespace

Choice select_printer(uchar* text, u16 flags)
{
    PWS* pws = krt_pws();
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    if (!p.cur_MMD) p.cur_MMD = rctmp();
    if (!cmpbn(pws->ScreenName, "DIRECTORY")) p.busy = 0;  // the list that the first choice waits for prints itself
    // Before the Busy object exists, so a refused second call cannot clear the flag that belongs
    // to the first.
    if (p.busy) return Choice::none;
    const Busy busy(p);
    p.on_setup_screen = !cmpb(pws->ScreenName, form_name);
    const Record company(rcone(0, rec::one::company));
    const i32 size = company ? sbtol(fdget(company, rec::company::values, rec::company::l_report_size)) : 0;
    p.def_font_size = u16(size ? size : 12);

    // The host makes the list in the background, again for each user who signs in.
    for (int ms = 0; gbl->printers_init_handle && !gbl->printers_init && gbl->quit != 3 && ms < 30'000; ++ms)
        pause_ms(1);

    const bool wants_all = p.on_setup_screen && shown(on_form::all_stations) == "X";
    if (wants_all) warn_of_all_stations();
    ListLock lock;
    if (!gbl->printer_list) return Choice::none;
    renew_list(pws, wants_all);

    const Offer offer = p.pick_only ? Offer::names : !cmpb(pws->G_arg, "OURDIR") ? Offer::definitions : Offer::devices;
    const bool exact = flags & CHOOSE_EXACT;
    const std::string asked(ctext(text).line());
    bool listed_here = false;
    // Printer number shared through gbl: kept here so that a choice meant for one report can be
    // undone at the end.
    const u16 usual = gbl->ptr_number;
    bool for_one_report = false;
    // The first branch that fits decides: current printer, own or default one, a kind, a name, the
    // one in use, and only then the user. A "type=" text is therefore never treated as a name.
    if (flags & CHOOSE_CURRENT) {
        // Other screens choose printers, too: a report under way stays on its own.
        for_one_report = p.own_line && !p.on_setup_screen && !p.from_setup;
        if (for_one_report) gbl->ptr_number = p.own_line;
        if (!gbl->ptr_number) choose_default(p, exact);
    } else if (flags & CHOOSE_OWN) {
        choose_default(p, exact);
    } else if (choose_kind(p, asked, exact)) {
        for_one_report = usual != 0;  // labels go to theirs, the next list does not
    } else if (flags & CHOOSE_NAMED && !asked.empty()) {
        if (const u16 line = line_named(p, asked, flags & CHOOSE_SAME_DEVICE)) {
            gbl->ptr_number = p.own_line = line;
            for_one_report = flags & CHOOSE_TELL;  // a PDF file, or mail: paper goes where it did
        } else {
            if (flags & CHOOSE_TELL) tell_unknown(asked, lock);
            // An unknown name falls back to the printer already chosen; the call gives up only if
            // there is none.
            if (!gbl->ptr_number) return Choice::none;
        }
    } else if (flags & CHOOSE_IN_USE || (offer == Offer::devices && !p.by_station)) {
        if (!gbl->ptr_number) choose_default(p, exact);
    } else {
        const u16 line = ask(pws, offer, lock);
        if (offer == Offer::names) {
            // At most 198 characters are copied, for callers whose buffers hold 200. The
            // workspace's printer does not change on this path.
            cpn(line ? name_in_list(line).c_str() : "", text, 198);
            return Choice::none;
        }
        // Leaving the directory on the setup screen ends the call. Elsewhere the own line, if
        // there is one, is applied again.
        if (!line && p.on_setup_screen) return Choice::none;
        p.def_loaded = 0;
        if (pws->stt) set_orig_pagesize();
        if (line) p.own_line = line;
        if (!p.own_line) return Choice::none;
        gbl->ptr_number = p.own_line;
        listed_here = true;
    }
    const bool is_ready = apply_choice(pws, text, listed_here);
    // The shared number goes back only after the choice has been applied, since a definition is
    // loaded from the line it names.
    if (for_one_report) gbl->ptr_number = usual;
    return is_ready ? Choice::ready : Choice::failed;
}

// Choice::none and Choice::failed both come out as 0, so a caller cannot tell a cancelled choice
// from a printer that did not open.
u16 ptr_select(uchar* text, u16 flags, u16, u16) { return select_printer(text, flags) == Choice::ready; }

void ptr_setup()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    if (!priv_ok(0x1000005F, 31, 32)) return;
    printers_static& p = *pws->ptrs;
    // Kept for the case that the form is left without a device; then these four values are put
    // back.
    const u16 lpi = p.lpi, pitch = p.pitch, loaded = p.def_loaded;
    const u32 attributes = p.attributes;
    if (!gbl->ptr_number) {
        uchar chosen[200] = {};
        ptr_select(chosen, CHOOSE_OWN, 0, 0);
    }
    if (!gbl->ptr_number) {
        message(
            MSGF_TIMED,
            "No printers are set up. You must\nuse Windows Print Manager to\ndefine printers before you can print.");
        return;
    }
    {
        // The form runs on the same workspace fields, and its last key and action must not reach
        // the screen from which it was opened.
        const Keep key(pws->G_lastkey);
        const Keep exit(pws->G_action);
        screen(SCREEN_BY_NAME | SCREEN_WAIT, 0, 0, "printers");
    }
    if (!*p.device_name) {
        p.lpi = lpi;
        p.pitch = pitch;
        p.attributes = attributes;
        p.def_loaded = loaded;
    } else {
        // Holds off another choice while page size and printer name are brought up to date. The
        // earlier value returns at the end of the block.
        const Keep busy(p.busy, u16(1));
        if (pws->stt) set_pagesize(p.page_lines, p.line_chars);
        say_printer(full_name(p).substr(0, 79).c_str());
    }
    p.screen_loaded = 0;
    pws->G_want_mouse_msg = 1;
}

// With pick_only set and no flags, select_printer goes on to the directory and just writes the
// name into the buffer. Its result is then 0 even for a good choice, so callers test the text:
// empty means nothing was picked.
static std::string pick_printer(PWS* pws)
{
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    uchar text[200] = {};
    *p.printer_name = 0;
    const Keep from_setup(p.from_setup, u16(1)), pick_only(p.pick_only, u16(1));
    ptr_select(text, 0, 0, 0);
    return reinterpret_cast<char*>(text);
}

void getprinter()
{
    PWS* pws = krt_pws();
    const std::string chosen = pick_printer(pws);
    if (!chosen.empty()) {
        // The name goes into the record and into the input buffer before the prompt is drawn again
        // with it.
        fdput(nullptr, pws->G_prompt, pws->G_fldlin, chosen.c_str());
        cpn(chosen.c_str(), pws->G_kout, sizeof pws->G_kout - 1);
        prompt(PF_VALUE, pws->G_prompt);
    }
    pws->G_action = 0;
}

void PrinterDirectory()
{
    PWS* pws = krt_pws();
    const std::string chosen = pick_printer(pws);
    // The picked name is handed on as a setup command, so "Labels, LP1" becomes "P;Labels, LP1".
    if (!chosen.empty()) rpt_setup(("P;" + chosen).c_str());
    pws->G_action = 0;
}
