// A name and its role on the screen, and back into the records.
#include "master.h"
#include "rec/company.h"
#include "rec/one.h"

namespace document
{

// Frees the two record copies but leaves nameDMA and recordDMA alone, so read_records can fetch
// the records again after a release. The pointers must become null: a later release would
// otherwise pass freed memory on, and other methods test them to learn whether a name or its role
// is held.
void Master::release_records()
{
    fremod(block.recordMMD);
    fremod(block.nameMMD);
    block.recordMMD = block.nameMMD = nullptr;
}

// plist and flist run in parallel: the prompt at one index shows the field at the same index. When
// plist is full, further pairs are dropped without a message.
void add_field(master_static& block, u16 prompt_number, int field)
{
    if (block.NumPrompts == std::size(block.plist)) return;
    block.plist[block.NumPrompts] = prompt_number;
    block.flist[block.NumPrompts++] = u16(field);
}

// Fills the prompt numbers from the screen's labels and then pairs them with fields of the name
// record. The pairs go into the front part of the lists, the one that show_records and build use
// for the name.
void map_name_prompts(Master& m)
{
    static constexpr LabelOf<master_pmt> labels[] = {
        {"ID", &master_pmt::p_ID}, {"NM", &master_pmt::p_NM}, {"AL", &master_pmt::p_AL}, {"AD", &master_pmt::p_AD},
        {"CT", &master_pmt::p_CT}, {"ST", &master_pmt::p_ST}, {"ZP", &master_pmt::p_ZP}, {"CN", &master_pmt::p_CN},
        {"TL", &master_pmt::p_TL}, {"TB", &master_pmt::p_TB}, {"TE", &master_pmt::p_TE}, {"TC", &master_pmt::p_TC},
        {"EM", &master_pmt::p_EM}, {"CM", &master_pmt::p_CM}, {"OL", &master_pmt::p_OL}, {"BC", &master_pmt::p_BC}};
    static constexpr FieldOf<master_pmt> fields[] = {
        {&master_pmt::p_ID, rec::name::id},           {&master_pmt::p_NM, rec::name::full_name},
        {&master_pmt::p_AL, rec::name::search_names}, {&master_pmt::p_AD, rec::name::address},
        {&master_pmt::p_CT, rec::name::city},         {&master_pmt::p_ST, rec::name::state},
        {&master_pmt::p_ZP, rec::name::postal_code},  {&master_pmt::p_CN, rec::name::country},
        {&master_pmt::p_TB, rec::name::phone_labels}, {&master_pmt::p_TE, rec::name::extra_te},
        {&master_pmt::p_TC, rec::name::extra_tc},     {&master_pmt::p_TL, rec::name::phones},
        {&master_pmt::p_EM, rec::name::email},        {&master_pmt::p_CM, rec::name::notes}};
    // The three kinds of mapping must come before the loops below, which copy the prompt numbers
    // out of m.pmt by value.
    map_head(m.pmt);
    map_labels(m.pmt, labels);
    map_user_fields('#', m.pmt.p_VAR);
    map_user_fields('=', m.pmt.p_VARN);
    for (const auto& f : fields) add_field(m.block, m.pmt.*f.prompt, f.field);
    // User fields follow one another in the record: p_VARN[0] goes with rec::name::user, p_VARN[3]
    // with user + 3.
    for (u16 d = 0; d < 10; ++d) add_field(m.block, m.pmt.p_VARN[d], rec::name::user + d);
}

void begin_master(Master& m)
{
    master_static& block = m.block;
    m.release_records();
    m.no_record();
    m.pws->DatePrompt = m.pmt.p_DATE;
    // The caller's setting is remembered only while there is no keyid. On a second start the bit
    // is already on from the next line, and saving it then would make quit_master leave it on for
    // good.
    if (!block.sr.keyid) block.kept_dormant = m.pws->G_1control & GC1_SHOW_DORMANT;  // else started already
    m.pws->G_1control |= GC1_SHOW_DORMANT;
    if (block.IsCanadian && on_screen(m.pmt.p_ZP)) fdput(m.pws->screenMMD, 13, m.pmt.p_ZP, m.kind.canadian_zip);
    start_search(block.sr, m.pmt, block.header);
    block.sort_direction = 1;
    uchar overlap[100];
    get_pref(nullptr, 0, "NO AP AR OVERLAP", overlap);
    block.no_ap_ar_overlap = overlap[0] == 'Y';
    m.pws->G_1control |= GC1_NO_ADD_QUESTION;
    clear_master(m);
    page(1);
    block.hot_print = {};
}

void show_handed_name(Master& m)
{
    const DMA name = handed_record(m.pws, "NAME");
    const PWS* parent = m.pws->parentPWS;
    // With no record handed over, an ID typed in an opener that is adding is carried into this
    // empty screen. The method then ends at the null test below.
    if (!name && parent && (parent->G_control & GC_ADDING) && parent->G_arg[0])
        set(m.pmt.p_ID, parent->G_arg);  // as typed there
    if (!name) return;
    m.block.nameDMA = name;
    // The hot print must be kept before show_master runs, because show_records replaces it with
    // this name; quit_master puts the kept one back.
    m.block.hot_print.keep(m.pws);
    // Unlocked, show_master goes through read_records and reads without holding. Left over from an
    // earlier record, the flag would send it to hold_for_change instead.
    m.block.locked = 0;
    m.pws->G_control &= ~GC_CHANGED;
    scrndspl(7);
    m.pws->G_1control |= GC1_PAINTED;
    show_master(m);
    refuse_other_salesman(m);
}

static Counter id_counter(const Master& m) { return {m.kind.screen, "id", "name", "id"}; }

// Takes the next number of the screen's own counter. If that gives an empty text, the last ID kept
// in the company record is counted up by incdoc and proposed instead.
static void propose_id(Master& m)
{
    uchar id[102];
    next_number(m.dbcur, id_counter(m), id, 99);
    if (!id[0]) {
        const Record company(rcone(m.dbcur, rec::one::company));
        incdoc(cpn(fdget(company, rec::company::last_numbers, rec::company::l_last_id), id, 39));
    }
    set(m.pmt.p_ID, id);
}

// Empties the screen for a new entry and resets the flags that describe the old one. It does not
// touch the records held or their addresses, so callers release them and call no_record first.
void clear_master(Master& m)
{
    master_static& block = m.block;
    const master_pmt& pmt = m.pmt;
    unhelp();
    rcclr(nullptr);
    block.screen_date = gbl->G_sys_date;
    block.expand_from_pmt = 0;
    block.typed_on.reset();
    show_head(pmt, block.header, m.pws->G_CurrentCurrency);
    set(pmt.p_ATSIGN, "Add:");
    m.kind.clear_own(m);
    // The test sees the value before the increment: with load_defs at 0 this pass skips the
    // defaults, and the next one, finding 1, loads them.
    if (block.load_defs++) load_defaults(0);
    propose_id(m);
    m.pws->BaseCurrencyStored = 0;
    // bad_account and bad_name hold prompt numbers, so 0 means no error. A number left over here
    // would make lacks_something refuse the next entry.
    block.ScreenDidntReallyChange = block.bad_account = block.bad_name = block.screen_changed = block.locked = 0;
    set_menu_text(m.block.header);
}

void clear_entry(Master& m)
{
    drop_search(m.pws, m.block.sr);
    m.release_records();
    m.no_record();
    // While this is set in the opener, is_offered_role refuses to offer a new role on kinds that
    // do not offer it everywhere.
    if (PWS* parent = m.pws->parentPWS) parent->G_SuperEditPrompt = 0;
    m.block.sort_direction = 1;
    drop_enlarged(m);
    if (m.kind.clears_to_first_page) page(1);
    clear_master(m);
    nulls(m.block.sr.index_key, sizeof m.block.sr.index_key);
    cursor_after_filing(m.pws, m.pmt.p_ID);  // the next one begins with its ID
}

void quit_master(Master& m)
{
    master_static& block = m.block;
    // Escape inside the enlarged comments only shrinks them again; stop_funcs ends the handling
    // there and the screen stays open.
    if (block.expand_from_pmt && m.pws->G_action == EXIT_ESC) {
        shrink_comments(m);
        stop_funcs();
        return;
    }
    // The question comes only for a locked or changed screen that counts as really changed.
    // offer_new_role sets ScreenDidntReallyChange, so a user who merely looked at a name without
    // the role leaves unasked.
    if ((block.locked || block.screen_changed) && !block.ScreenDidntReallyChange && !user_leaves(m.pws, m.kind.look_up))
        return;
    m.release_records();
    fremod(block.sr.keyid);
    // The null tells begin_master that its next run is a fresh start, on which it may save the
    // dormant setting again.
    block.sr.keyid = nullptr;
    if (!block.kept_dormant) m.pws->G_1control &= ~GC1_SHOW_DORMANT;
    WarnPWSLockSet();
    m.pws->G_1control &= ~GC1_NO_ADD_QUESTION;
    leave_screen(m.pws);
    block.hot_print.put_back(m.pws);
}

// ---- Reading

bool hold_for_change(Master& m)
{
    master_static& block = m.block;
    // The lock is taken before the old copies are released, so a refusal at this point leaves what
    // was held untouched.
    MMD* name = lock_for_change(m.dbcur, block.nameDMA, m.kind.right);
    if (!name) return false;
    m.release_records();
    block.nameMMD = name;
    block.recordDMA = rlget(name, m.kind.link, 0);
    // A name without the role is a success too: recordMMD stays null, and offer_new_role and write
    // take that as a role still to be made.
    if (!block.recordDMA) return true;
    block.recordMMD = rcredlf(m.dbcur, block.recordDMA, m.file());
    if (block.recordMMD) return true;
    if (!krt_locked_by()[0]) {  // the link leads nowhere: filing makes the role anew
        block.recordDMA = 0;
        return true;
    }
    tell_locked(krt_locked_by());
    // Another user holds the role, so the name copy goes as well; kept alone it would look like a
    // name that lacks the role. The addresses stay, and the caller can still read both records
    // without a lock.
    m.release_records();
    return false;
}

static bool read_records(Master& m)
{
    master_static& block = m.block;
    m.release_records();
    // The caller may know only the role's address. The name is then found through the role, and
    // the role's address is taken afresh from the name below.
    if (!block.nameDMA && block.recordDMA) {
        const Record role(rcredf(m.dbcur, block.recordDMA, m.file()));
        block.nameDMA = rlget(role, rec::name::customer, 0);  // relation 1 of every role is its name
    }
    block.nameMMD = rcredf(m.dbcur, block.nameDMA, gbl->namefile[m.dbcur]);
    if (!block.nameMMD) {
        m.no_record();
        return false;
    }
    // True is returned even if the name has no role; callers look at recordMMD to find out.
    block.recordDMA = rlget(block.nameMMD, m.kind.link, 0);
    block.recordMMD = rcredf(m.dbcur, block.recordDMA, m.file());
    return true;
}

// Looks at the employee link of the name, whatever screen is open: a vendor who is also a
// restricted employee is hidden from this clerk on the vendor screen too.
bool is_hidden_employee(MMD* name)
{
    const DMA employee = rlget(name, rec::name::employee, 0);
    return employee && gbl->G_1control & GBL1_PAYROLL_RESTRICTED && !payroll_clerk_allowed(employee);
}

// ---- Showing

// The picture of the postal-code prompt follows what stands in it.
static void choose_zip_picture(Master& m)
{
    if (!on_screen(m.pmt.p_ZP)) return;  // line 0 would be the picture of every prompt
    const uchar first = text_of(m.pmt.p_ZP)[0];
    // The first character decides: "K1A" counts as a letter and gets the Canadian picture, "90210"
    // the numeric one. An empty prompt has 0 in front and counts as no letter. The ranges above
    // 127 are taken as letters as well.
    const bool letter = std::isalpha(first) || (first >= 128 && first <= 154) || (first >= 160 && first <= 165) ||
                        (first >= 224 && first <= 239);
    // The picture is put into the screen only when the kind of code changes, and IsCanadian
    // records which one is in place.
    if (letter == (m.block.IsCanadian != 0)) return;
    m.block.IsCanadian = letter;
    fdput(m.pws->screenMMD, 13, m.pmt.p_ZP, letter ? m.kind.canadian_zip : "*****|-*******");
}

// Old telephone lines hold their label in front: "Office 5551234567". Anything else stays as it is typed.
static void split_phones(const Master& m)
{
    for (u16 line = 1; line <= fdlin(nullptr, m.pmt.p_TL); ++line) {
        const std::string text(ctext(text_of(m.pmt.p_TL, line)).line());
        // "Office 5551234567" has 17 characters, so the blank is looked for at index 6, just
        // before the last ten. A line of 11 or fewer has no room for a label and is left alone.
        if (text.size() <= 11 || text[text.size() - 11] != ' ') continue;
        const std::string digits = text.substr(text.size() - 10);
        if (digits.find_first_not_of("0123456789") != std::string::npos) continue;
        uchar label[200];
        rmvwhite(cpn(text.substr(0, text.size() - 11).c_str(), label, 199));
        // A label with a digit in it is more likely part of a number: "1 5551234567" stays whole.
        if (!label[0] || std::any_of(label, label + len(label), [](uchar c) { return std::isdigit(c); })) continue;
        // A label already standing in p_TB wins over the one cut from the line.
        if (is_blank(text_of(m.pmt.p_TB, line))) set_line(m.pmt.p_TB, line, label);
        set_line(m.pmt.p_TL, line, digits.c_str());
    }
}

static void show_roles(const Master& m)
{
    const struct {
        u16 link;
        const char* text;
    } roles[] = {{rec::name::vendor, "Vendor"}, {rec::name::customer, "Customer"}, {rec::name::employee, "Employee"}};
    uchar text[60];
    text[0] = 0;
    for (const auto& role : roles)
        if (rlget(m.block.nameMMD, role.link, 0)) cpcat(59, text, text[0] ? "," : "", role.text, nullptr);
    set(m.pmt.p_OL, text);
}

static void show_menu_text(const Master& m)
{
    uchar text[60];
    text[0] = 0;
    // This part stops at 40 characters and the next call may go up to 59, so a long name is cut
    // but the closing bracket still fits.
    cpcat(40, text, m.block.header, " (", text_of(m.pmt.p_ID), " - ", text_of(m.pmt.p_NM), nullptr);
    cpcat(59, text, ")", nullptr);
    set_menu_text(text);
}

static void show_records(Master& m)
{
    master_static& block = m.block;
    const master_pmt& pmt = m.pmt;
    m.pws->BaseCurrencyStored = 0;
    block.IsSNAPSHOT = block.expand_from_pmt = 0;
    // Copies are needed, not pointers: rcclr below empties the prompts, and these three texts are
    // not in the records but must survive on the screen.
    const std::string date = reinterpret_cast<const char*>(text_of(pmt.p_DATE));
    const std::string time = reinterpret_cast<const char*>(text_of(pmt.p_TIME));
    const std::string currency = reinterpret_cast<const char*>(text_of(pmt.p_MULTICUR));
    rcclr(nullptr);
    set(pmt.p_BANG, block.header);
    set(pmt.p_DATE, date.c_str());
    set(pmt.p_TIME, time.c_str());
    set(pmt.p_MULTICUR, currency.c_str());
    m.pws->G_2control |= GC2_RECORD_SHOWN;
    // The first NumNamePrompts pairs belong to the name, the rest to the role. With 40 pairs and
    // 24 for the name, the role is shown from index 24 with 16 pairs.
    show_fields(block.nameMMD, block.plist, block.flist, block.NumNamePrompts);
    // Both steps work on the text that show_fields has just put on the screen, so they cannot come
    // earlier.
    choose_zip_picture(m);
    split_phones(m);
    if (block.recordMMD) {
        show_fields(block.recordMMD, block.plist + block.NumNamePrompts, block.flist + block.NumNamePrompts,
                    u16(block.NumPrompts - block.NumNamePrompts));
        m.kind.show_own(m);
    }
    show_roles(m);
    set_hot_print(m.pws, text_of(pmt.p_ID), HOT_NAME);
    set(pmt.p_ATSIGN, block.locked ? "Change:" : "Select:");
    show_menu_text(m);
}

static bool is_offered_role(const Master& m)
{
    const PWS* parent = m.pws->parentPWS;
    // Unless the kind offers the role everywhere, it is offered only on page 1 and not while the
    // opener has a G_SuperEditPrompt.
    if (!m.kind.offers_role_everywhere && ((parent && parent->G_SuperEditPrompt) || page(0) != 1)) return false;
    return !is_of_other_ledger(m, m.block.nameMMD) && holds(m.kind.right, RIGHT_CHANGE);
}

// A name that does not have the role yet is opened for change at once, so that filing gives it the role. A refusal
// leaves it on the screen for reading.
static void offer_new_role(Master& m)
{
    master_static& block = m.block;
    if (block.recordMMD) return;
    // If the name is already locked, as when begin_change has come through show_master, the offer
    // is taken as accepted and only the role's defaults are filled in.
    if (!block.locked) {
        if (!is_offered_role(m)) return;
        block.locked = 1;
        if (!hold_for_change(m)) {
            block.locked = 0;
            read_records(m);
            return;
        }
        // screen_changed makes file_master write the new role; ScreenDidntReallyChange keeps
        // quit_master from asking until begin_change sees a real edit and clears it.
        block.screen_changed = block.ScreenDidntReallyChange = 1;
    }
    m.kind.clear_own(m);  // the role is as new as on an empty screen: terms and credit limit of the company
    load_defaults(0);
    set(m.pmt.p_ATSIGN, "Change:");
}

// Shows the name at nameDMA or the role at recordDMA, held for change if locked is set, else for
// reading. Failure is reported through the block: locked falls back to 0, and begin_change checks
// just that.
void show_master(Master& m)
{
    master_static& block = m.block;
    if (block.locked && !hold_for_change(m)) {
        block.screen_changed = block.locked = 0;
        return;
    }
    if (!block.locked && !read_records(m)) return;
    if (is_hidden_employee(block.nameMMD)) {
        m.release_records();
        m.no_record();
        block.screen_changed = block.locked = 0;
        return;
    }
    show_records(m);
    offer_new_role(m);
    m.kind.show_history();
}

// Called on a keystroke; true means that the edit may go on. The first edit of a stored record
// locks it and reads it again, so that the user changes the present state and not an old copy.
bool begin_change(Master& m, std::initializer_list<u16> accounts)
{
    master_static& block = m.block;
    if (!is_edit(m.pws)) return !block.nameMMD || block.locked;
    if (m.pws->G_prompt < block.typed_on.size()) block.typed_on.set(m.pws->G_prompt);
    block.screen_changed = 1;
    block.ScreenDidntReallyChange = 0;
    // A new entry has nothing on file to lock, and a locked record needs no second lock.
    if (!block.nameMMD || block.locked) return true;
    const bool account = std::find(accounts.begin(), accounts.end(), m.pws->G_prompt) != accounts.end();
    // show_master paints the prompts anew from the file and show_records sets expand_from_pmt to
    // 0, so the typed text and the enlarged prompt are saved here and restored afterwards.
    const TypedPrompt typed(m.pws, account ? 5 : 0);
    const u16 enlarged = block.expand_from_pmt;
    block.locked = 1;
    show_master(m);
    block.expand_from_pmt = enlarged;
    if (block.locked) {
        typed.put_back();
        block.screen_changed = 1;
        return true;
    }
    // locked is 0 by now, so this second call reads without a lock and replaces what was typed.
    show_master(m);  // refused: the record as it is stored
    if (!block.nameMMD) {
        clear_master(m);
        tell_deleted();
    }
    m.pws->G_control &= ~GC_CHANGED;
    return false;
}

bool change_refused(Master& m) { return m.pws->G_control & GC_CHANGED && !begin_change(m, {}); }

}  // namespace document
