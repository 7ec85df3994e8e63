// The box that shows a name's address, phones, notes and figures, and the way to add a name that is missing.
#include "names.h"
#include "ssn.h"

namespace
{

// Builds the text of a name's box piece by piece in a BoxText and shows it, either as a box that
// lets the clerk go on or as a question that holds him until he answers. show_name puts the parts
// in order: address, phones, employee, notes and, with LK_DETAILS, the figures of a customer or
// vendor. Which parts appear depends on item_kind and employee_box in the workspace's get_static,
// not on the kind in the search, so these must be set before. show_or_add_name is the way in for
// lookups and also adds a missing name; show_name_notes shows a box only if its notes must be
// read.
class BoxText
{
public:
    BoxText& add(ctext text)
    {
        // The limit of 999 leaves the last byte of the zeroed buffer for the end of the text.
        cpcat(999, text_, text, nullptr);
        return *this;
    }
    // The break goes before the text, so a following add() continues the same line.
    BoxText& line(ctext text = "") { return add("\xFE").add(text); }
    BoxText& masked(const char* mask, ctext value)
    {
        uchar shown[80];
        using_(79, mask, shown, value, nullptr);
        return add(shown);
    }
    const uchar* text() const { return text_; }

private:
    uchar text_[1000] = {};
};

void add_address(BoxText& box, MMD* name)
{
    using namespace rec::name;
    box.add("{{c=blue,a=0,s=16}}").add(fdget(name, full_name, 1));
    if (fdlin(name, full_name) > 1) box.add(", ").add(fdget(name, full_name, 2));
    box.line("{{a=}}").add(fdget(name, address, 1));
    if (fdlin(name, address) > 1) box.line(fdget(name, address, 2));
    if (!*fdget(name, city, 1)) return;
    uchar code[21];
    cpn(fdget(name, postal_code, 1), code, 9);
    box.line(fdget(name, city, 1)).add(", ").add(sinstr(fdget(name, state, 1), 1, 2)).add(" ");
    // A code of more than five characters gets its dash: "123456789" becomes "12345-6789", while
    // "12345" stays as it is.
    box.add(len(code) > 5 ? ctext(insert(code, '-', 5)) : ctext(code));
}

void add_phone(BoxText& box, ctext number)
{
    uchar shown[40];
    using_(39, "'       /   -   '", shown, number, nullptr);
    box.add(rmvled(shown));
}

// A first number without a label is called "Phone"; a second one stands without label and colon.
// The second is left out when employee data follow.
void add_phones(BoxText& box, MMD* name, bool employee_follows)
{
    using namespace rec::name;
    uchar label[40];
    if (!ctext(fdget(name, phones, 1)).line().empty()) {
        rmvtrl(cpn(fdget(name, phone_labels, 1), label, 39));
        box.line("[line]").line(label[0] ? ctext(label) : ctext("Phone")).add(": ");
        add_phone(box, fdget(name, phones, 1));
    }
    if (employee_follows || ctext(fdget(name, phones, 2)).line().empty()) return;
    rmvtrl(cpn(fdget(name, phone_labels, 2), label, 39));
    box.line(label);
    if (label[0]) box.add(": ");
    add_phone(box, fdget(name, phones, 2));
}

// A social-security number is shown only to those who may see that employee.
void add_employee(BoxText& box, u16 dbcur, MMD* name)
{
    {
        // The rights are only probed here, so the quiet bit is set for these two calls alone and
        // is back to its old state before anything is read. Either right is enough.
        const WithBits quiet(krt_pws()->G_control, GC_QUIET);
        if (!may_use(rights::employees) && !may_use(rights::time_tickets)) return;
    }
    const DMA address = rlget(name, rec::name::employee, 0);
    // A second barrier where payroll is restricted: it judges by the address, before the
    // employee's record is read.
    if (gbl->G_1control & GBL1_PAYROLL_RESTRICTED && !payroll_clerk_allowed(address)) return;
    const Record employee(rcredf(dbcur, address, gbl->empfile[dbcur]));
    if (!employee) return;
    // Added without a break, so it stands on the last line so far, which is that of the first
    // phone if there is one.
    box.add("    SS No.: ").add(shown_ssn(fdget(employee, rec::emp::ssn, 1)).c_str());
    for (u16 line = 1; line <= 2; ++line) {
        const ctext comment = fdget(employee, rec::emp::comments, line);
        if (comment.line().empty()) continue;
        if (line == 1) box.line("[line]");
        box.line("{{c=green}}").add(comment);
    }
}

// Answers whether there was a note at all, since show_name holds the clerk only for a box with
// notes. The rule is drawn once, above the first note that is not empty, even if that is the
// third.
bool add_notes(BoxText& box, MMD* name)
{
    bool any = false;
    for (u16 line = 1; line <= 4; ++line) {
        const ctext note = fdget(name, rec::name::notes, line);
        if (note.line().empty()) continue;
        if (!any) box.line("[line]");
        box.line("{{c=green}}").add(note);
        any = true;
    }
    return any;
}

void add_balance(BoxText& box, i64 cents)
{
    box.line("{{c=ired}}");
    if (!cents) {
        box.add("[ No current balance ]");
        return;
    }
    uchar number[32];
    box.masked("Current balance is $$##,###,###^##-", s8dtb(cents, number, 31));
}

void add_customer_figures(BoxText& box, u16 dbcur, MMD* name)
{
    using namespace rec::ar;
    const Record customer(rcredf(dbcur, rlget(name, rec::name::customer, 0), gbl->arfile[dbcur]));
    box.line("Price code: ").add(fdget(customer, price_level, 1));
    // A name without a customer record counts as having no balance; the limit, discount and
    // inactive mark need the record and are skipped.
    add_balance(box, customer ? fixget<i64>(customer, balance) : 0);
    if (!customer) return;
    if (*fdget(customer, credit_limit, 1))
        box.line().masked("Credit limit is    $$##,###,###^##", fdget(customer, credit_limit, 1));
    if (*fdget(customer, discount, 1))
        box.line().masked("Blanket discount is      ###^####%", fdget(customer, discount, 1));
    if (fixget<u16>(customer, flags) & f_inactive) box.line("{*** Customer is Inactive ***}");
}

// What is owed to a vendor is kept negative and shown positive.
void add_vendor_figures(BoxText& box, u16 dbcur, MMD* name)
{
    const Record vendor(rcredf(dbcur, rlget(name, rec::name::vendor, 0), gbl->apfile[dbcur]));
    box.line("Price code: ");
    // A balance kept as -25000 is passed on as 25000 cents.
    add_balance(box, vendor ? -fixget<i64>(vendor, rec::ap::balance) : 0);
}

bool set_to_yes(const char* key)
{
    uchar value[100];
    get_pref(nullptr, 0, key, value);
    // The first letter decides, so "Y" and "yes" both count.
    return value[0] == 'Y' || value[0] == 'y';
}

// Notes that must not be overlooked hold the clerk until he has read them.
bool must_be_read(const get_static& state)
{
    if (state.box_nowait || krt_pws()->G_auto_mode) return false;  // or nobody is there to read them
    // The setting of a kind works only for names of that kind, while NAMEBOX_WAIT holds the box
    // for every name.
    return (state.item_kind == NAME_CUSTOMER && set_to_yes("CUSTBOX_WAIT")) ||
           (state.item_kind == NAME_VENDOR && set_to_yes("VENDBOX_WAIT")) ||
           (state.employee_box && set_to_yes("EMPBOX_WAIT")) || set_to_yes("NAMEBOX_WAIT");
}

void show(const NameSearch& search, BoxText& box, bool waits)
{
    if (!waits) {
        errmsg(search.flags | MSGF_BOX_STAYS, box.text(), 0, 0, "", "");
        return;
    }
    box.line("Press {Y} to continue.");
    uchar reply[2];
    do {
        // Emptied on each round, so that an earlier reply can't end the loop. Only "Y" does, or
        // leaving the screen, without which a closing window would be asked again and again.
        reply[0] = 0;
        query(search.flags | MSGF_BUTTONS | MSGF_BOX_STAYS | MSGF_TYPED, box.text(), 0, 0, reply, 1, "Y");
    } while (reply[0] != 'Y' && gbl->quit != 3 && !fetches_nothing(search.pws));
}

void show_name(const NameSearch& search, MMD* name, bool only_to_be_read = false)
{
    const get_static& state = *search.pws->gets;
    BoxText box;
    add_address(box, name);
    add_phones(box, name, state.employee_box != 0);
    if (state.employee_box) add_employee(box, search.dbcur, name);
    const bool notes = add_notes(box, name);
    if (search.flags & LK_DETAILS) {
        if (state.item_kind == NAME_CUSTOMER) add_customer_figures(box, search.dbcur, name);
        if (state.item_kind == NAME_VENDOR) add_vendor_figures(box, search.dbcur, name);
    }
    const bool waits = notes && must_be_read(state);
    // With only_to_be_read a box that need not wait is not shown at all.
    if (waits || !only_to_be_read) show(search, box, waits);
}

// Any kind but these three is added on the general screen NAME.
const char* screen_of_kind(u16 kind)
{
    return kind == NAME_CUSTOMER ? "AR" : kind == NAME_VENDOR ? "AP" : kind == NAME_EMPLOYEE ? "EMP" : "NAME";
}

}  // namespace

void show_name_notes(DMA address, u16 kind)
{
    PWS* const pws = krt_pws();
    if (!pws->gets) ini_G_get();
    // Set before show_name, as must_be_read picks the setting by it. It stays set afterwards.
    pws->gets->item_kind = kind;
    const u16 dbcur = get_thread_dbcur();
    if (const Record name(rcredf(dbcur, address, gbl->namefile[dbcur])); name)
        show_name({pws, dbcur, 0, kind}, name, true);
}

// Answers the record found or added, 0 if there is neither. While the screen is being left, the
// address goes back unread and no box opens.
DMA show_or_add_name(const NameSearch& search, DMA address)
{
    PWS* pws = search.pws;
    if (fetches_nothing(pws)) return address;
    if (!address) {
        const auto* typed = reinterpret_cast<const uchar*>(search.typed.c_str());
        if (!wants_to_add(pws, search.flags, "?Name not found - add it now")) return 0;
        const WithBits adding(pws->G_control, GC_ADDING);
        // A pattern is no number for a new name: after "SMI*" the screen opens without one, after
        // "SMITH" it starts with that text.
        const DMA added = add_on_screen(pws, screen_of_kind(search.kind), is_pattern(typed) ? ctext() : ctext(typed));
        if (added) gbl->G_rckav |= RES_FOUND;  // a name just filed needs no confirming
        return added;
    }
    const Record name(rcredf(search.dbcur, address, gbl->namefile[search.dbcur]));
    if (!name) return 0;
    if (!(search.flags & LK_NO_BOX)) show_name(search, name);
    if (pws->G_action == EXIT_ESC) {
        pause_(100);
        unhelp();
    }
    // The typed text gives way to the id of the name found, so a pattern does not stay in the
    // field. LK_KEEP_TEXT prevents this.
    if (!(search.flags & LK_KEEP_TEXT)) fdputf(nullptr, pws->G_prompt, pws->G_fldlin, fdget(name, rec::name::id, 1));
    return address;
}
