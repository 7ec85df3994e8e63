// A name with its role on the screen: empty, from file, and held for change.
#include "named.h"
#include "rec/company.h"

namespace document
{

u16 Named::role_file() const { return (KRT_get_global()->*role.file)[dbcur]; }

// ---- Start and end

static void map_user_rows(Named& m)
{
    map_user_fields('=', m.pmt.p_VARN);
    for (u16 d = 0; d < 10; ++d) {
        // A user field of the role goes through beside(), one of the name doesn't: the name is the
        // record on the screen, and the role stands next to it.
        if (on_screen(m.pmt.p_VAR[d])) add_row(m, {m.pmt.p_VAR[d], 0, slots::beside(slots::user(m.role.user, d))});
        if (on_screen(m.pmt.p_VARN[d])) add_row(m, {m.pmt.p_VARN[d], 0, slots::user(rec::name::user, d)});
    }
}

void start_named(Named& m, std::span<const Prompt> table)
{
    named_static& block = m.block;
    PWS* const pws = m.pws;
    m.pmt.p_DT = m.pmt.p_FL = m.pmt.p_CB = 1;  // not on all of their screens
    map_prompts(m, table);
    map_user_rows(m);
    // Has to come before the flag is set in the next line. On a second start the flag would
    // already be this screen's own, and leave_named would no longer take it off.
    if (!block.sr.keyid) block.kept_dormant = pws->G_1control & GC1_SHOW_DORMANT;  // else started already
    pws->G_1control |= GC1_SHOW_DORMANT | GC1_NO_ADD_QUESTION;
    if (block.IsCanadian && on_screen(m.pmt.p_ZP)) fdput(pws->screenMMD, 13, m.pmt.p_ZP, m.role.canadian_zip);
    block.sort_direction = 1;
    uchar overlap[100];
    get_pref(nullptr, 0, "NO AP AR OVERLAP", overlap);
    block.no_ap_ar_overlap = overlap[0] == 'Y';
    const DMA handed = pws->parentPWS ? DMA(pws->parentPWS->G_SuperEditDMA) : 0;
    if (handed) {  // what showing it has to say needs a window
        scrndspl(7);
        pws->G_1control |= GC1_PAINTED;
    }
    begin(m);
    pws->DatePrompt = m.pmt.p_DATE;
    // An address was handed down, but begin has put no record on the screen. The name is read once
    // more only to find out whether it is hidden, and if so, the user is told.
    const Record name(handed && !block.record ? rcredf(m.dbcur, handed, m.file()) : nullptr);
    if (name && m.is_hidden(name)) m.tell_hidden();
    const PWS* const parent = pws->parentPWS;
    // What follows is for a screen opened from one where something is being added, with a text
    // typed there and no address handed down.
    if (handed || !parent || !(parent->G_control & GC_ADDING) || !parent->G_arg[0]) return;
    cpn(parent->G_arg, pws->G_kout, 2049);
    take_typed_id(m, m.pmt.p_NM);  // as if it had been typed here
    // The typed text counts as a change, so would_lose reports it as something to lose.
    m.block.changed = 1;
}

void clear_named(Named& m)
{
    m.block.sort_direction = 1;
    // Comes first, because the way back from the enlarged page hangs on expand_from_pmt, which
    // put_defaults sets to 0.
    drop_enlarged(m);
    clear(m);
    nulls(m.block.sr.index_key, sizeof m.block.sr.index_key);
}

void leave_named(Named& m)
{
    // Escape on an enlarged page only leads back to the list, with the text kept. The screen
    // itself is left by the next one.
    if (m.block.expand_from_pmt && m.pws->G_action == EXIT_ESC) {
        shrink_comments(m);
        stop_funcs();
        return;
    }
    if (!leave(m)) return;
    // GC1_SHOW_DORMANT is taken off only if it wasn't set before the start. When leave refuses,
    // both flags stay, as the screen stays.
    m.pws->G_1control &= ~(m.block.kept_dormant ? GC1_NO_ADD_QUESTION : GC1_NO_ADD_QUESTION | GC1_SHOW_DORMANT);
}

// ---- An empty one

void Named::put_defaults()
{
    block.expand_from_pmt = block.wrong_link = 0;
    put_role_defaults();
}

void Named::put_further_defaults()
{
    // An ID that already stands there, such as one taken over from another screen, is not replaced
    // by the next number.
    if (!is_blank(text_of(pmt.p_NO))) return;
    uchar id[102];
    set(pmt.p_NO,
        incdoc(cpn(fdget(block.company_defaults, rec::company::last_numbers, rec::company::l_last_id), id, 39)));
}

// The page stays: the next walk from it lists those with the role, or every name, as this one did.
void Named::begin_anew()
{
    drop_search(pws, block.sr);
    release();
    block.address = 0;
    empty_screen(*this);
}

// ---- From file

void Named::release()
{
    Kept::release();
    // The pointer is cleared as the role is given up, so releasing twice doesn't free it twice.
    fremod(std::exchange(block.role, nullptr));
}

void Named::read_beside()
{
    // Reads without a lock, for showing. A name without the role leaves role_address at 0, which
    // tells filing to make one.
    block.role_address = rlget(block.record, role.link, 0);
    block.role = rcredf(dbcur, block.role_address, role_file());
}

bool Named::hold_beside()
{
    block.role_address = rlget(block.record, role.link, 0);
    // No role means nothing to lock, and that counts as success. False is returned only if
    // somebody else holds the role, and the user has then been told who.
    if (!block.role_address) return true;
    block.role = rcredlf(dbcur, block.role_address, role_file());
    if (block.role) return true;
    if (!krt_locked_by()[0]) {  // the link leads nowhere: filing makes the role anew
        block.role_address = 0;
        return true;
    }
    tell_locked(krt_locked_by());
    return false;
}

Record Named::beside(MMD* name) const
{
    MMD* const found = rcredf(dbcur, rlget(name, role.link, 0), role_file());
    // The fallback is a newly allocated role record rather than a null one, so that fields can be
    // asked of it like of any other.
    return Record(found ? found : rcalc(dbcur, role_file()));
}

std::string Named::described_by() const { return reinterpret_cast<const char*>(text_of(pmt.p_NM)); }

// Old telephone lines hold their label in front: "Office 5551234567". Anything else stays as it is typed.
static void split_phones(const Named& m)
{
    for (u16 line = 1; line <= fdlin(nullptr, m.pmt.p_TL); ++line) {
        const std::string text(ctext(text_of(m.pmt.p_TL, line)).line());
        // In "Office 5551234567", 17 characters long, the blank must stand at 17 - 11 = 6, with
        // ten digits behind it. Eleven characters or fewer leave no room for a label.
        if (text.size() <= 11 || text[text.size() - 11] != ' ') continue;
        const std::string digits = text.substr(text.size() - 10);
        if (digits.find_first_not_of("0123456789") != std::string::npos) continue;
        uchar label[200];
        rmvwhite(cpn(text.substr(0, text.size() - 11).c_str(), label, 199));
        // A front part with a digit in it is no label: "1 5551234567" stays as it is.
        if (!label[0] || std::any_of(label, label + len(label), [](uchar c) { return std::isdigit(c); })) continue;
        if (is_blank(text_of(m.pmt.p_TB, line))) set_line(m.pmt.p_TB, line, label);
        set_line(m.pmt.p_TL, line, digits.c_str());
    }
}

// The words come from the caller, because the screen shows them with capitals while the search
// compares them as small-letter codes.
static std::string roles_of(MMD* name, const char* vendor, const char* customer, const char* employee)
{
    std::string text;
    const auto add = [&](u16 link, const char* role) {
        if (rlget(name, link, 0)) text += (text.empty() ? "" : ",") + std::string(role);
    };
    add(rec::name::vendor, vendor);
    add(rec::name::customer, customer);
    add(rec::name::employee, employee);
    return text;
}

void Named::shown()
{
    choose_zip_picture(*this, text_of(pmt.p_ZP));
    split_phones(*this);
    uchar number[32];
    if (block.role) {
        // A balance of 0 is not written to the prompt.
        if (const i64 owed = balance(block.role)) set(pmt.p_CB, s8dtb(owed, number, 31));
        show_role();
    }
    set(pmt.p_OL, roles_of(block.record, "Vendor", "Customer", "Employee").c_str());
    block.IsSNAPSHOT = 0;
    // Comes after the list of roles has been set, so a role that is merely offered doesn't appear
    // in it.
    offer_role();
    show_history();
}

bool Named::offers_role() const
{
    const PWS* const parent = pws->parentPWS;
    // Unless the kind offers its role everywhere, it does so only on page 1, and not on a screen
    // that was opened from a prompt of another one.
    if (!role.offers_role_everywhere && ((parent && parent->G_SuperEditPrompt) || page(0) != 1)) return false;
    return !is_of_other_ledger(*this, block.record) && holds(kind.right, RIGHT_CHANGE);
}

// A name that does not have the role yet is opened for change at once, so that filing gives it the role. A refusal
// leaves it on the screen for reading.
void Named::offer_role()
{
    if (block.role) return;
    if (!block.locked) {
        if (!offers_role()) return;
        if (!hold(*this)) {
            read(*this);
            return;
        }
        // Only locked is set here, not changed. would_lose goes by changed, so an offer that
        // nobody touched isn't treated as a loss.
        block.locked = 1;
    }
    put_role_defaults();  // it is as new as on an empty screen: terms and credit limit of the company
    load_defaults(0);
}

// ---- Finding

bool is_hidden_employee(MMD* name)
{
    const DMA employee = rlget(name, rec::name::employee, 0);
    // A name that isn't an employee is not hidden by this, and employees are only while payroll is
    // restricted and the user isn't allowed to see this one.
    return employee && gbl->G_1control & GBL1_PAYROLL_RESTRICTED && !payroll_clerk_allowed(employee);
}

bool Named::is_hidden(MMD* name) const { return is_hidden_employee(name); }

// On page 1 every name, on the others those who have the role: the index repeats the flags of the name.
bool Named::may_be_mine(const uchar* key) const
{
    constexpr size_t id_length = 20;
    u16 flags;
    // The key holds 20 bytes of ID and then the flags. They are copied out because they needn't be
    // aligned there. A false lets the walk pass over the name on the strength of its key alone.
    std::memcpy(&flags, key + id_length, sizeof flags);
    return page(0) == 1 || flags & role.role;
}

MMD* Named::texts_of(int field) const
{
    constexpr u16 full_names = 4;
    return field == rec::name::full_name ? ixopen(dbcur, file(), full_names) : nullptr;
}

i32 Named::search_own(const Filed& filed, u16 prompt_number)
{
    KeyTest key(block.sr, dbcur);
    if (prompt_number == pmt.p_CB) return key.number(balance(filed.entry));
    // Every prompt other than p_CB ends up here. A further prompt with a search of its own needs
    // its case above this line.
    const std::string roles = roles_of(filed.document, "vendor", "customer", "employee");
    return key.text(reinterpret_cast<const uchar*>(roles.c_str()), 0, MCH_CODES);
}

PickList Named::make_list() const
{
    // Headings and the values in list_row belong together by position, for both forms of the list.
    if (page(0) == 1)
        return PickList(pws, {{"ID No.", COL_ID, role.list_width},
                              {"", COL_TEXT, 15},
                              {"Name", COL_TEXT, 150},
                              {"Address", COL_TEXT, 150},
                              {"City", COL_TEXT, 100},
                              {"St", COL_TEXT, 42},
                              {"Zip", COL_TEXT, 65}});
    return PickList(pws, {{"ID No.", COL_ID, role.list_width},
                          {"", COL_TEXT, 15},
                          {"Name", COL_TEXT, 160},
                          {"City", COL_TEXT, 100},
                          {"Balance", COL_MONEY, 100}});
}

void Named::list_row(PickList& list, DMA address, const Filed& filed)
{
    using namespace rec::name;
    MMD* const name = filed.document;
    const char* const mark = rlget(name, role.link, 0) ? "{{c=red}}*{{c=}}" : "";
    if (page(0) == 1) {
        list.add(address, {fdget(name, id, 1), mark, fdget(name, full_name, 1), fdget(name, rec::name::address, 1),
                           fdget(name, city, 1), fdget(name, state, 1), fdget(name, postal_code, 1)});
        return;
    }
    list.add(address, {fdget(name, id, 1), mark, fdget(name, full_name, 1), fdget(name, city, 1),
                       listed_amount(balance(filed.entry), "###,###,###^##-").c_str()});
}

void browse_named(Named& m, Browse way)
{
    // The enlarged text goes back to its own prompt before browse looks at what has changed.
    shrink_comments(m);
    browse(m, way);
}

// Each record once: entries of further search names are passed over.
MMD* next_role(Named& m, u16 restart)
{
    constexpr u16 only_back_to_start = 0xFFFF;
    MMD* const index = (KRT_get_global()->*m.role.index)[m.dbcur];
    uchar* const key = m.block.sr.index_key;
    if (restart) {
        nulls(key, sizeof m.block.sr.index_key);
        reset_ctrlc();
        if (restart == only_back_to_start) return nullptr;
    }
    while (!ctrlc()) {
        // The key in the block is the only memory between calls. Whoever uses it for another walk
        // in the meantime makes this one go on from there.
        const DMA address = ixstep(m.dbcur, index, key, 1);
        if (!address) return nullptr;
        if (index_sub(index, key) > 1) continue;
        Record role(rcredf(m.dbcur, address, m.role_file()));
        const Record name(role ? rcredf(m.dbcur, rlget(role, 1, 0), m.file()) : nullptr);
        // The name is freed at the end of each round, and so is a role that doesn't fit. release()
        // hands the one that does to the caller, who has to free it.
        if (name && !m.is_hidden(name) && satisfies(m, {name, role})) return role.release();
    }
    return nullptr;
}

}  // namespace document
