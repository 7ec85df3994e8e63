// Filing, copying and deleting a name together with its role.
#include "history.h"
#include "links.h"
#include "named.h"
#include "plain_text.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/one.h"
#include "sealed.h"

namespace document
{

namespace
{

// Decides whether a name may be filed, writes it with the record of its role, and deletes either
// or both. Named::refuses runs the checks and the questions to the user; make_beside then sets up
// the role and notes the old ID and places, which write_own compares after the new values are in.
// Deleting goes from user_ends, which settles name_too_, to log_ended and carry_out, which act on
// it. The order of the roles in this array counts: keep_search_names pairs it by index with its
// list of files.
constexpr u16 every_role[] = {rec::name::customer, rec::name::vendor, rec::name::employee};

std::string role_word(const Named& m)
{
    uchar role[40];
    return reinterpret_cast<char*>(lcs(cpn(m.kind.title, role, 39)));
}

// ---- Names that look alike

std::string letters_of(const uchar* text)
{
    // The text is changed in place, so it is done on a copy of at most 199 signs and the record or
    // prompt stays as it was. Digits survive, which has_number_for_city relies on.
    uchar plain[200];
    return reinterpret_cast<char*>(ucl(rmvnan(cpn(text, plain, 199))));
}

// Either the same full name or the same first four letters and digits of the address is enough.
// "12 Main St" and "12 Maple Ave" both begin with 12MA and so count as alike.
bool looks_alike(const Named& m, MMD* other)
{
    if (letters_of(fdget(other, rec::name::full_name, 1)) == letters_of(text_of(m.pmt.p_NM))) return true;
    const std::string street = letters_of(fdget(other, rec::name::address, 1));
    return street.substr(0, 4) == letters_of(text_of(m.pmt.p_AD)).substr(0, 4);
}

bool user_files_twin(MMD* other)
{
    using namespace rec::name;
    uchar text[400] = {};  // the question at the end must not be cut off
    cpcat(399, text, "THIS POSSIBLE DUPLICATE ALREADY EXISTS:\xFE", nullptr);
    // Blank fields get no line of their own. State and postal code are shown only together with a
    // city.
    for (const int field : {id, full_name, address})
        if (!is_blank(fdget(other, field, 1))) cpcat(399, text, "    ", fdget(other, field, 1), "\xFE", nullptr);
    if (!is_blank(fdget(other, city, 1)))
        cpcat(399, text, "    ", fdget(other, city, 1), ", ", fdget(other, state, 1), " ", fdget(other, postal_code, 1),
              "\xFE", nullptr);
    cpcat(399, text,
          "\xFE"
          "File this name anyway",
          nullptr);
    // Only the low byte of the answer says yes or no; the other callers of noyes and yesno here
    // mask it the same way.
    return noyes(MSGF_BOX, text) & 0xFF;
}

// Goes through the names whose search key has the same first 10 bytes and asks about each that
// looks alike. The first no ends the search and stops the filing.
bool is_declined_twin(const Named& m)
{
    MMD* index = gbl->nameix2[m.dbcur];
    // The step through the index overwrites key with the key it found, so the one looked for is
    // kept apart in wanted to tell when the run of equal keys ends.
    uchar wanted[16] = {}, key[64] = {};
    keytext(text_of(m.pmt.p_AL), wanted, 10);
    std::memcpy(key, wanted, 10);
    for (DMA address = ixstep(m.dbcur, index, key, 0); address && std::memcmp(key, wanted, 10) == 0;
         address = ixstep(m.dbcur, index, key, 1)) {
        // A name already on file meets itself in the index and must not be taken for its own twin.
        if (address == m.block.address) continue;
        const Record other(rcredf(m.dbcur, address, gbl->namefile[m.dbcur]));
        if (other && looks_alike(m, other) && !user_files_twin(other)) return true;
    }
    return false;
}

// Who becomes a customer again, or was billed before he was one, owes what his entries say from the first day on.
bool take_over_entries(const Named& m)
{
    // An employee has neither a receivable nor a payable side, so 0 is passed on for him.
    const u32 owed_on = m.role.link == rec::name::customer ? rec::gl::f_receivable
                        : m.role.link == rec::name::vendor ? rec::gl::f_payable
                                                           : 0;
    AccountTypes types(m.dbcur);
    // The largest size_t means no limit: the whole journal of the name is gone through, not just
    // its latest entries.
    for (const DMA address : journal_of(m.dbcur, m.block.address, size_t(-1))) {
        bool concerns_him = false;
        const Record seen(rcred(m.dbcur, address));
        // This first read only finds out whether the entry touches his balance. Those that do are
        // read again through rcredl before they are posted, so entries that don't concern him are
        // left alone.
        if (seen) RunningBalance{m.block.address}.add(seen, types, owed_on, 1, &concerns_him);
        if (!concerns_him) continue;
        const Record entry(rcredl(m.dbcur, address));
        // An entry that can't be had ends the whole run. write_own then reports that nothing was
        // filed.
        if (!entry) return false;
        // A voided entry owes nothing and is passed over.
        if (!(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void)) trnpost(m.dbcur, entry);
    }
    return true;
}

}  // namespace

// ---- What may be filed

bool may_change_name(u16 dbcur, MMD* name, u16 own_role)
{
    using namespace rec::name;
    // The role that the caller is filing itself is left out; this asks only about the other roles
    // the name has. Filing a vendor who is an employee, too, therefore needs the right to change
    // employees here.
    const auto lacks = [&](u16 role, const Right& right) {
        return role != own_role && rlget(name, role, 1) && !holds(right, RIGHT_CHANGE);
    };
    if (lacks(vendor, rights::vendors) || lacks(employee, rights::employees)) return false;
    // The right to change customers is asked for only when no role is being filed and the name is
    // neither vendor nor employee.
    const bool is_paid = own_role || rlget(name, vendor, 1) || rlget(name, employee, 1);
    if (!is_paid && lacks(customer, rights::customers)) return false;
    // A name without a vendor role may still be where a vendor's payments are sent. Without the
    // right to change vendors it must not be the remit-to of one.
    return holds(rights::vendors, RIGHT_CHANGE) ||
           !is_on_cards(dbcur, rec::ap::file, {rec::ap::remit_to}, name->MMD_RCD->RCD_mlDMA);
}

// What checks and paychecks say, and by what their payee is found. It stands there again as it is on file; the rest of what was typed stays.
static bool changes_payee(Named& m)
{
    using namespace rec::name;
    // Only these fields of the name are compared. Other texts, such as the phone numbers, can
    // change without the right to change a payee.
    constexpr int printed[] = {id, full_name, search_names, address, city, state, postal_code, country};
    std::vector<const Mapped*> changed;
    for (const Mapped& row : std::span(m.block.rows, m.block.row_count)) {
        const bool is_printed = std::find(std::begin(printed), std::end(printed), row.slot.at) != std::end(printed);
        // Rows that are not plain text of the name itself, or whose prompt is not on the screen,
        // have nothing typed to compare.
        if (row.slot.as != As::text || row.slot.beside || !is_printed || !on_screen(row.prompt)) continue;
        if (ctext(fdget(nullptr, row.prompt, 0)).whole() != ctext(fdget(m.block.record, row.slot.at, 0)).whole())
            changed.push_back(&row);
    }
    // The rights are looked up only when something printed has changed. The role on the screen is
    // passed along as the caller's own.
    if (changed.empty() || may_change_name(m.dbcur, m.block.record, m.role.link)) return false;
    for (const Mapped* row : changed) fdput(nullptr, row->prompt, 0, fdget(m.block.record, row->slot.at, 0));
    return refuse(
        m, changed.front()->prompt,
        why_refused("We pay under this name.\rYou have insufficient privileges to change it or its address."));
}

// The checks go from the link to the ID, name and search name, and the first that fails puts the
// user at its prompt. True means that filing stops.
bool Named::lacks_something()
{
    if (block.wrong_link) return refuse(*this, block.wrong_link, "Name error: this one is not on file");
    if (is_blank(text_of(pmt.p_NO))) return refuse(*this, pmt.p_NO, "Name ID error");
    if (is_blank(text_of(pmt.p_NM))) return refuse(*this, pmt.p_NM, "Name error: the name is missing");
    if (is_blank(text_of(pmt.p_AL))) add_search_name(*this);  // the name came with the ID
    // Asked again after the attempt above, which adds nothing when the name is blank without its
    // appendages or when no change is allowed.
    return is_blank(text_of(pmt.p_AL)) && refuse(*this, pmt.p_AL, "Search name error");
}

// Puts the doubt as a question, and a yes lets the filing go on. Otherwise the page of the doubted
// prompt is brought up before the cursor goes to its line, and true tells the caller to stop.
static bool user_looks_again(Named& m, u16 doubted, const std::string& what, u16 line = 1)
{
    if (user_agrees(("?" + what + " - file anyway").c_str())) return false;
    m.pws->G_control |= GC_STAY;
    page(ck_whichpage(doubted));
    go_to(m.pws, doubted, line);
    return true;
}

// The zip comes before its city: who types without a look, as on an envelope, has the city there. Every country's
// postal codes have digits.
static bool has_city_for_zip(Named& m)
{
    if (!on_screen(m.pmt.p_ZP)) return false;
    const std::string zip(ctext(text_of(m.pmt.p_ZP)).line());
    // One digit anywhere is enough to pass, so "K1A 0B1" raises no question while "DALLAS" does.
    if (zip.empty() || std::ranges::any_of(zip, [](uchar sign) { return std::isdigit(sign); })) return false;
    // What is on file already was accepted once and is not asked about at each filing.
    if (m.block.record && text_in(m.block.record, rec::name::postal_code) == zip) return false;
    const std::string city(ctext(text_of(m.pmt.p_CT)).line()), state(ctext(text_of(m.pmt.p_ST)).line());
    // With the city blank, the question names only the zip. With Plano, TX before it, the text
    // reads "Plano, TX DALLAS stands there as city, state and zip".
    const std::string what = city.empty() ? zip + " stands there as the zip"
                                          : city + ", " + state + " " + zip + " stands there as city, state and zip";
    return user_looks_again(m, m.pmt.p_ZP, what);
}

// A known zip has filled it in, and the next thing to type was the phone number.
static bool has_number_for_city(Named& m)
{
    const std::string city = on_screen(m.pmt.p_CT) ? text_in(nullptr, m.pmt.p_CT) : "";
    // Signs other than letters and digits are dropped before the test, so "555-1234" is seen as
    // 5551234 and doubted. One letter anywhere clears the city.
    if (city.empty() || letters_of(text_of(m.pmt.p_CT)).find_first_not_of("0123456789") != city.npos) return false;
    if (m.block.record && text_in(m.block.record, rec::name::city) == city) return false;
    return user_looks_again(m, m.pmt.p_CT, city + " stands there as the city");
}

// A neighbour's number is written without its area code, and is another one with it. Enter passes the zip once and doesn't
// come back to it: what is typed where it leads next would be a phone number.
static bool has_short_phone(Named& m)
{
    constexpr size_t zip_digits = 5, phone_digits = 10;
    // Lines count from 1, and each is compared with the same line on file, so a short number that
    // was filed before passes as long as it keeps its line.
    for (u16 line = 1; on_screen(m.pmt.p_TL) && line <= fdlin(nullptr, m.pmt.p_TL); ++line) {
        const std::string phone = text_in(nullptr, m.pmt.p_TL, line);
        const bool is_filed = m.block.record && text_in(m.block.record, rec::name::phones, line) == phone;
        // The length counts signs, not digits: ten or more pass without a question.
        if (phone.empty() || phone.size() >= phone_digits || is_filed) continue;
        // Five signs with the zip still blank are taken for the zip, and the cursor goes there.
        // "75201" leads to the zip, "5551234" to its own phone line.
        const bool is_zip = phone.size() == zip_digits && on_screen(m.pmt.p_ZP) && is_blank(text_of(m.pmt.p_ZP));
        const std::string what = phone + " stands there as the phone number";
        if (is_zip ? user_looks_again(m, m.pmt.p_ZP, what) : user_looks_again(m, m.pmt.p_TL, what, line)) return true;
    }
    return false;
}

// A name that gets a new role is an addition, too.
bool Named::user_gives_role()
{
    // Called when the name is on file but has no record for this role. Right and ledger are
    // checked before the question, so nobody agrees to something that is then refused.
    if (!may(kind.right, RIGHT_ADD)) return false;
    if (is_of_other_ledger(*this, block.record)) {
        tell_other_ledger(*this, block.record);
        return false;
    }
    // Screens that don't ask give the role without a word.
    if (!asks_new_role()) return true;
    const std::string word = role_word(*this);
    const std::string text = std::string("This existing name is not ") + role.article + " " + word +
                             ". Do you\rwant to make a new " + word + " record";
    return noyes(MSGF_BOX_STAYS | MSGF_QUESTION, text.c_str()) & 0xFF;
}

// The order matters. changes_payee comes first because it puts filed texts back, which the later
// checks then see. What is plainly missing is refused before the user is asked about doubts and
// twins.
bool Named::refuses()
{
    if (block.record && changes_payee(*this)) return true;
    if (lacks_something() || lacks_more()) return true;
    if (has_city_for_zip(*this) || has_number_for_city(*this) || has_short_phone(*this)) return true;
    if (is_declined_twin(*this)) return true;
    // A new name needs no question about its role, and neither does one that has it already.
    if (!block.record || block.role || user_gives_role()) return false;
    pws->G_control |= GC_STAY;
    return true;
}

// ---- Writing

void Named::touches(Touched& t) const
{
    // write_own also changes the records of the other roles, through keep_search_names, so these
    // must be reported as touched along with it.
    for (const u16 link : every_role)
        if (link != role.link) t.relation(block.record, link);
}

void Named::make_beside()
{
    if (!block.role) block.role = rcalc(dbcur, role_file());
    // What the record holds now is kept as the old state. write_own hands both to the functions
    // that mend other records, and they would find no difference if this were taken later.
    id_before_ = text_in(block.record, rec::name::id);
    places_before_ = place_names(block.record);
}

// A failure before the commit; what the records hold in here is taken back.
static bool not_written()
{
    // When somebody holds the record, the user is told who. The result is false in both cases, so
    // that callers can return it directly.
    if (krt_locked_by()[0])
        tell_not_filed(krt_locked_by());
    else
        message(MSGF_SERIOUS | MSGF_TIMED | MSGF_LOG, "The record could not be written. Nothing was filed.");
    return false;
}

// Writes the role first, since the name needs the address it gets, and the name last, when all its
// fields are set. The role points back through block.address, which must be known by then.
bool Named::write_own()
{
    // Must be read before the write below fills in role_address, or a new role would look like an
    // old one and its entries would not be taken over.
    const bool new_role = !block.role_address;
    fixput<u16>(block.record, rec::name::flags, u16(fixget<u16>(block.record, rec::name::flags) | role.role));
    fdput(block.role, 1, 0, fdget(block.record, rec::name::search_names, 0));  // field 1 of every role
    write_role();
    rlput(block.role, 1, 1, block.address);  // relation 1 of every role is its name
    block.role_address = rcwrt(dbcur, block.role);
    rlput(block.record, role.link, 1, block.role_address);
    keep_search_names(dbcur, block.record, role.link);
    if (!defaults_follow(dbcur, block.record, id_before_) || !places_follow(dbcur, block.record, places_before_))
        return false;
    if (!take_out_partner_passwords(block.record)) return not_written();
    if (!block.role_address || !rcwrt(dbcur, block.record)) return not_written();
    // Only a role that is new goes through the journal, and only after both records are written.
    return !new_role || take_over_entries(*this) || not_written();
}

// The next change of that role would take it back.
static void keep_inactive(MMD* role, u16 link, u16 flags)
{
    using namespace rec;
    if (link == name::customer) {
        // The bit is cleared first and then set from the name, so the other flags of the customer
        // stay as they are.
        const u16 others = u16(fixget<u16>(role, ar::flags) & ~ar::f_inactive);
        fixput<u16>(role, ar::flags, u16(others | (flags & name::f_inactive_customer ? ar::f_inactive : 0)));
    } else if (link == name::vendor) {
        uchar codes[100];
        cpn(fdget(role, ap::codes, 1), codes, sizeof codes - 1);
        // The mark of an inactive vendor is the sign 0 among his codes. The field is put back only
        // when setting or clearing it changed something.
        const bool is_other =
            flags & name::f_inactive_vendor ? SetFlagString(codes, sizeof codes - 1, "0") : ClearFlagString(codes, "0");
        if (is_other) fdput(role, ap::codes, 1, codes);
    }
}

void keep_search_names(u16 dbcur, MMD* name, u16 written)
{
    // Same order as every_role: customer, vendor, employee. A role added to one must be added to
    // the other at the same place.
    const db_file GBL::*files[] = {&GBL::arfile, &GBL::apfile, &GBL::empfile};
    for (size_t i = 0; i < std::size(every_role); ++i) {
        // This role's record is still in the caller's hands and is written there; a second copy
        // would compete with it.
        if (every_role[i] == written) continue;
        const DMA address = rlget(name, every_role[i], 0);
        if (!address) continue;
        Record role(rcredlf(dbcur, address, (gbl->*files[i])[dbcur]));
        if (!role) continue;
        fdput(role, 1, 0, fdget(name, rec::name::search_names, 0));
        keep_inactive(role, every_role[i], fixget<u16>(name, rec::name::flags));
        // The record is given up to rcwrtd, so the Record here must not free it again.
        rcwrtd(dbcur, role.release());
    }
}

// The firm itself, whose address stands on its papers; a flower broker's partner, and the commission of a customer.
bool defaults_follow(u16 dbcur, MMD* name, const std::string& id_before)
{
    const std::string now = text_in(name, rec::name::id);
    // A new name has no old ID, and an unchanged one leaves nothing to mend; both count as
    // success.
    if (id_before.empty() || id_before == now) return true;
    return mend_only(dbcur, rec::one::company, [&](MMD* company) {
        using namespace rec::company;
        const bool is_own = text_in(company, values, l_own_id) == id_before;
        if (is_own) fdputf(company, values, l_own_id, now.c_str());
        bool is_set = false;
        for (u16 line = 1; line <= fdlin(company, settings); ++line) {
            const std::string text = text_in(company, settings, line);
            const size_t sign = text.find('=');
            if (sign == text.npos) continue;
            const std::string key = trimmed(text.substr(0, sign)), value = trimmed(text.substr(sign + 1));
            // The ID can be part of a key or a value. When ROSES becomes TULIPS, "ROSEScommission
            // = 5" turns into "TULIPScommission=5", and "BROKER ID=ROSES" into "BROKER ID=TULIPS".
            const bool is_rate = !cmpbn(key.c_str(), (id_before + "commission").c_str());
            // A broker line that names another partner stays, as does every setting with another
            // key.
            if (!is_rate && (cmpbn(key.c_str(), "BROKER ID") || value != id_before)) continue;
            fdputf(company, settings, line, (is_rate ? now + "commission=" + value : key + "=" + now).c_str());
            is_set = true;
        }
        // Tells mend_only whether the company record was changed at all.
        return is_own || is_set;
    });
}

void Named::log_refiled(MMD* old_name, MMD* old_role) const
{
    // The name and its role are separate records, so each gets its own event with its old and new
    // state.
    FileExceptionalEvent(old_name, block.record, kind.file_name, EVENT_FILED);
    FileExceptionalEvent(old_role, block.role, kind.screen, EVENT_FILED);
}

void file_named(Named& m)
{
    if (m.block.changed) shrink_comments(m);
    file(m);
}

void file_and_keep_named(Named& m)
{
    if (m.block.changed) shrink_comments(m);
    file_and_keep(m);
}

// A copy has no balance, no other roles and no history yet.
void Named::keep_copy()
{
    // The opening date is set only on screens that show its prompt.
    if (on_screen(pmt.p_OD)) set(pmt.p_OD, stodt2000(block.screen_date));
    block.IsSNAPSHOT = 0;
    show_history();
}

// ---- Deleting

namespace
{

bool has_other_role(const Named& m)
{
    return std::any_of(std::begin(every_role), std::end(every_role),
                       [&](u16 link) { return link != m.role.link && rlget(m.block.record, link, 1); });
}

// Who never was a customer may have been paid all the same. A name with another role keeps its entries; what is open in the
// role that ends would go on without it.
bool must_stay(const Named& m)
{
    // Without another role any entry at all keeps the name. With one, only what is open under the
    // role that ends does, so a vendor who was a customer can lose that role once nothing of it is
    // open.
    const bool stays = has_other_role(m);
    const char* const has = !stays && has_entries(m.dbcur, m.block.address)
                                ? "transactions"
                                : open_documents_of(m.dbcur, m.block.address, stays ? m.role.link : u16(0));
    if (!has) return false;
    message(MSGF_BOX | MSGF_ERROR, (std::string(m.kind.title) + " has " + has + ". Can't delete.").c_str());
    return true;
}

}  // namespace

// Puts up to three questions, and a no to either of the first two ends it. name_too receives the
// answer to the third.
bool Named::user_ends(bool& name_too) const
{
    if (must_stay(*this)) return false;
    const std::string title = kind.title;
    // A name without another role and with entries has been turned away above, so this wording
    // appears only for a name that keeps another role.
    const std::string first = block.role && has_entries(dbcur, block.address)
                                  ? title + " has transactions. Delete anyway"
                                  : "Delete this record";
    if (!(noyes(MSGF_BOX, first.c_str()) & 0xFF)) return false;
    const std::string sure = "This " + role_word(*this) + " will be DELETED! Are you sure";
    if (asks_twice() && !(noyes(MSGF_BOX, sure.c_str()) & 0xFF)) return false;
    // The name itself is offered for deletion only when no other role and no other record still
    // needs it.
    if (!has_other_role(*this) && !is_needed_by_others(dbcur, block.address)) {
        const std::string name = title + " information is deleted.\xFE" + "Delete name information also";
        name_too = yesno(MSGF_BOX, name.c_str()) & 0xFF;
    }
    return !must_stay(*this);  // somebody may have posted to it while the questions were up
}

// A null result means that the user or an obstacle stopped the deletion.
const Ending* Named::choose_ending() { return user_ends(name_too_) ? &deletes : nullptr; }

// Reads the records that carry_out gives away, so it has to run while the block still holds them.
void Named::log_ended(u16 event) const
{
    if (block.role) FileExceptionalEvent(block.role, nullptr, kind.screen, event);
    if (name_too_) FileExceptionalEvent(block.record, nullptr, kind.file_name, event);
}

bool Named::carry_out(const Ending&)
{
    // The pointer is emptied as the record is handed over, so nothing can use or free it a second
    // time.
    if (block.role) rcdel(dbcur, std::exchange(block.role, nullptr));
    if (name_too_) {
        rcdel(dbcur, std::exchange(block.record, nullptr));
        return true;
    }
    // The name stays, so both traces of the role must go: the link to its record and its bit in
    // the flags, which write_own had set together.
    rlput(block.record, role.link, 1, 0);
    fixput<u16>(block.record, rec::name::flags, u16(fixget<u16>(block.record, rec::name::flags) & ~role.role));
    return rcwrt(dbcur, block.record) || not_written();
}

}  // namespace document
