// What stands against another type of an account, and against deleting what others name.
#include "acctchart.h"
#include "../../document/history.h"
#include "../../document/links.h"
#include "../../document/named.h"
#include "../../trade/owed_parts.h"
#include "../../trade/sold.h"
#include "plain_text.h"
#include "postings.h"
#include "rec/aux.h"
#include "rec/budget.h"
#include "rec/company.h"
#include "rec/ff.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/job.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/po.h"
#include "rec/so.h"
#include "rec/stack.h"
#include "rec/tj.h"

using namespace document;

// Guards changes to records that others refer to, and carries new names to where they are used. A
// changed payable or receivable type makes may_change_debts post the account's entries anew.
// why_it_stays gives the reason against deleting a record, or null when it finds none.
// statements_follow takes a renamed account or schedule into company settings and statement forms,
// and with_cells_moved shifts the cell references in a formula. debts_on counts an account that
// can't be read as having neither type.
u32 debts_on(u16 dbcur, DMA account)
{
    const Record record(rcredf(dbcur, account, rec::gl::file));
    return record ? fixget<u32>(record, rec::gl::type) & (rec::gl::f_payable | rec::gl::f_receivable) : 0;
}

// Who owes and who is owed follows from an account's type when an entry is posted: those already on it are posted anew,
// all of them or none.
static bool move_debts(u16 dbcur, DMA account)
{
    constexpr u32 most = 4000;  // each is locked until all are written
    // One more than the limit is asked for, so that exactly 4000 entries can be told from too
    // many.
    std::vector<DMA> entries(most + 1);
    entries.resize(krt_entries_on(dbcur, account, entries.data(), most + 1));
    if (entries.size() > most) {
        message(MSGF_TIMED, "Account has too many transactions for another type. Nothing was filed.");
        krt_rollback();
        return false;
    }
    for (const DMA address : entries) {
        const Record entry(rcredl(dbcur, address));
        // Void entries are passed over and not posted anew.
        if (!entry || !(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void))
            trnpost(dbcur, entry);  // tells who holds it
        // An unreadable entry stops the work only while somebody holds it; otherwise the loop goes
        // on to the next.
        if (!entry && krt_locked_by()[0]) return false;
    }
    return true;
}

// The account must already carry its new type, because debts_on reads it again here; before is
// what debts_on gave ahead of the change. Equal bits end the matter without touching any entry.
bool may_change_debts(u16 dbcur, DMA account, u32 before)
{
    return debts_on(dbcur, account) == before || move_debts(dbcur, account);
}

// The lines are not added up: 5 in one and -5 in another still count as stock, and so does a
// single negative quantity.
bool is_in_stock(MMD* item)
{
    for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
        if (s8btd(fdget(item, rec::inv::stock_quantity, line))) return true;
    return false;
}

static bool is_ordered(MMD* item)
{
    for (const u16 orders : {rec::inv::orders_in, rec::inv::orders_out})
        for (u16 line = 1; line <= rllin(item, orders); ++line)
            if (rlget(item, orders, line)) return true;
    return false;
}

// The key is the centre's address as raw bytes at the front of a zeroed buffer, so what follows
// the address is defined. One exact hit is enough.
static bool is_centre_posted(u16 dbcur, DMA centre)
{
    constexpr u16 by_centre = 4;
    const Record index(ixopen(dbcur, rec::tj::file, by_centre));
    uchar key[64] = {};
    std::memcpy(key, &centre, sizeof centre);
    return ixexac(dbcur, index, key) != 0;
}

// Without it, journal entries would lead nowhere, the accounts would no longer add up to zero, or the inventory account
// would hold the worth of goods that nobody lists.
const char* why_it_stays(u16 dbcur, MMD* record)
{
    const DMA address = record->MMD_RCD->RCD_mlDMA;
    if (record->MMD_RCD->RCD_fl == rec::gl::file) {
        const bool is_centre = fixget<u32>(record, rec::gl::type) & rec::gl::f_profit_centre;
        if (krt_is_posted(dbcur, address) || (is_centre && is_centre_posted(dbcur, address)))
            return "Account has transactions. Can't delete.";
        const Record company(rcone(dbcur, rec::one::company));
        // Without a company record there are no defaults to compare with, so nothing more is held
        // against the account.
        if (!company) return nullptr;
        // What other deleted accounts were to take goes there, and so would all that the others of them are for.
        if (rlget(company, rec::company::accounts, rec::company::l_suspense) == address)
            return "Account is the company's suspense account. Can't delete.";
        // This loop would meet the suspense account as well; it was asked for first so that its
        // own message is given.
        for (u16 line = 1; line <= rllin(company, rec::company::accounts); ++line)
            if (rlget(company, rec::company::accounts, line) == address)
                return "Account is one of the company's defaults. Can't delete.";
        return nullptr;
    }
    if (record->MMD_RCD->RCD_fl == rec::inv::file) {
        if (is_in_stock(record)) return "Item is in stock. Can't delete.";
        if (is_on_cards(dbcur, rec::inv::file, {rec::inv::part}, address))
            return "Item is part of a kit. Can't delete.";
        // For a seed company neither open orders nor layaways keep an item.
        if (DatabaseIsSeedCompany()) return nullptr;
        return is_ordered(record)                  ? "Item is on open orders. Can't delete."
               : trade::is_put_by(dbcur, address) ? "Item is put by on a layaway. Can't delete."
                                                   : nullptr;
    }
    if (record->MMD_RCD->RCD_fl == rec::aux::file)
        return parts_on_hand(record) ? "Item is in stock. Can't delete." : nullptr;
    // Unless the company owes in parts, a stack falls through to the test for names below and is
    // let go there.
    if (record->MMD_RCD->RCD_fl == rec::stack::file && trade::owes_in_parts(dbcur)) {
        const bool has_hay = fixget<i32>(record, rec::stack::bales) || fixget<i32>(record, rec::stack::pounds);
        // Signs matter here, unlike in is_in_stock: a deposit of 5000 and a later -5000 add up to
        // 0 and no longer hold the stack.
        i64 deposits = 0;  // what was paid ahead is taken off again when the hay is paid
        for (u16 line = 1; line <= fdlin(record, rec::stack::deposit); ++line)
            deposits += s8btd(fdget(record, rec::stack::deposit, line));
        return has_hay    ? "There is hay in this stack. Can't delete."
               : deposits ? "Stack has deposits. Can't delete."
                          : nullptr;
    }
    // Records of any other file are not held back.
    if (record->MMD_RCD->RCD_fl != rec::name::file) return nullptr;
    for (const u16 role : {rec::name::customer, rec::name::vendor, rec::name::employee})
        if (rlget(record, role, 1)) return "Name belongs to a customer, vendor or employee. Can't delete.";
    const Record company(rcone(dbcur, rec::one::company));
    if (company && text_in(company, rec::company::values, rec::company::l_own_id) == text_in(record, known_by))
        return "This is the company itself. Can't delete.";
    if (has_entries(dbcur, address)) return "Name has transactions. Can't delete.";
    if (open_documents_of(dbcur, address)) return "Name has open orders, a time ticket or a job. Can't delete.";
    return is_needed_by_others(dbcur, address) ? "A customer, a vendor or an open order names it. Can't delete."
                                               : nullptr;
}

// Numbers that it begins or ends with, or that lie between two others, are no names of one account.
static std::string named_anew(const std::string& list, const std::string& before, const std::string& now)
{
    std::string text = list;
    // With "100" renamed to "200", "100,1005,<100>" becomes "200,1005,<200>": the 5 behind the
    // second match shows that it is part of a longer number. After a replacement the search goes
    // on behind the new name, so a new name that contains the old one is not replaced again.
    for (size_t at = text.find(before); at != text.npos; at = text.find(before, at + 1)) {
        const size_t end = at + before.size();
        const std::string ahead = trimmed(text.substr(0, at)), behind = trimmed(text.substr(end));
        // Blanks are trimmed before the neighbours are looked at, so "100 , 300" still names 100
        // by itself. A point or a digit next to it does not count as a boundary.
        const bool is_whole = (ahead.empty() || std::strchr(",<>", ahead.back())) &&
                              (behind.empty() || std::strchr(",<>", behind.front()));
        if (is_whole) text.replace(at, before.size(), now), at += now.size();
    }
    return text;
}

// "WIP GL=1350": what is charged to jobs would have no account any more, and overhead one that nobody has chosen.
static bool settings_follow(u16 dbcur, const std::string& before, const std::string& now)
{
    constexpr const char* named_by[] = {"GL",       "G/L",       "INCOME", "RECEIVABLES", "PAYABLES",
                                        "VARIANCE", "PURCHASES", "DRYING", "SCALPING",    "RETAINS"};
    return mend_only(dbcur, rec::one::company, [&](MMD* company) {
        bool is_set = false;
        for (u16 line = 1; line <= fdlin(company, rec::company::settings); ++line) {
            const std::string text = text_in(company, rec::company::settings, line);
            const size_t sign = text.find('=');
            if (sign == text.npos) continue;
            const std::string key = trimmed(text.substr(0, sign)), value = trimmed(text.substr(sign + 1));
            // With 1350 renamed to 1400, "WIP GL=1350.10" is cut at the point, "1350" matches, and
            // "WIP GL=1400.10" is written. A centre's name, which begins with a point, can't match
            // here, since the compared part ends before the first point.
            const size_t number = std::min(value.find_first_of(".+"), value.size());  // its center and job stay
            const auto ends_key = [&key](const char* word) { return capitals(key).ends_with(word); };
            if (value.substr(0, number) != before || std::ranges::none_of(named_by, ends_key)) continue;
            fdputf(company, rec::company::settings, line, (key + "=" + now + value.substr(number)).c_str());
            is_set = true;
        }
        return is_set;
    });
}

bool statements_follow(u16 dbcur, MMD* record, const std::string& before)
{
    using namespace rec::ff;
    const std::string now = text_in(record, known_by);
    const u16 of = record->MMD_RCD->RCD_fl;
    // An empty old name would be found at every position by named_anew, so it ends here, as an
    // unchanged name does. True means that there was nothing to do.
    if (before.empty() || before == now || (of != rec::gl::file && of != rec::budget::file)) return true;
    if (of == rec::gl::file && !settings_follow(dbcur, before, now)) return false;
    // For centres each list is gone through twice, with the point and without: when .10 becomes
    // .20, ".10,10" turns first into ".20,10" and then into ".20,20".
    const bool is_centre = before[0] == '.' && now[0] == '.';  // there the point may be missing
    const std::vector<int> fields = of == rec::budget::file ? std::vector{schedule}
                                    : is_centre             ? std::vector{column_pcs, line_pcs, form_pcs}
                                                            : std::vector{accounts};
    for (DMA at = mlfirst(dbcur, rec::ff::file); at; at = mlget(dbcur, at)) {
        Record form(rcred(dbcur, at));
        // Runs first on the form as read, to see whether it names the old one at all, and again
        // after hold_other, so that the changes go into the record which hold_other leaves in
        // form.
        const auto follow = [&] {
            bool is_other = false;
            for (const int field : fields)
                for (u16 line = 1; line <= fdlin(form, field); ++line) {
                    const std::string names = text_in(form, field, line);
                    std::string anew = named_anew(names, before, now);
                    if (is_centre) anew = named_anew(anew, before.substr(1), now.substr(1));
                    if (anew != names) fdputf(form, field, line, anew.c_str()), is_other = true;
                }
            return is_other;
        };
        if (!follow()) continue;
        if (!hold_other(dbcur, at, form)) return false;
        // A form that is empty after hold_other, or no longer names the old one, is not written.
        // release() hands the record over to rcwrtd.
        if (form && follow() && !rcwrtd(dbcur, form.release())) return false;
    }
    return true;
}

// A formula as it says the same once a line, or a column, of its statement is opened or taken out. What is gone counts as 0.
std::string with_cells_moved(const std::string& formula, bool are_columns, int at, int by)
{
    std::string now;
    const auto is_sign = [&](size_t n) {
        return n < formula.size() && (std::isalnum(uchar(formula[n])) || formula[n] == '$');
    };
    // Letters, digits and "$" are gathered into one piece; any other character is a piece of its
    // own and is copied unchanged.
    for (size_t i = 0, end; i < formula.size(); i = end) {
        for (end = i + 1; is_sign(i) && is_sign(end);) ++end;
        std::string cell = formula.substr(i, end - i);  // "$3", "B$" or "B3"; "Z3" is none
        const std::string line = cell.substr(1);
        const bool is_column = cell[0] >= 'A' && cell[0] <= 'X',
                   has_number = !line.empty() && std::isdigit(uchar(line[0]));
        // Columns count from A as 1. A cell that names no line, such as "B$" while lines move,
        // gets 0 and so stays below any position from 1 up.
        const int number = !are_columns ? has_number ? std::atoi(line.c_str()) : 0 : is_column ? cell[0] - 'A' + 1 : 0;
        const bool begins_range = end < formula.size() && formula[end] == '.', ends_range = i && formula[i - 1] == '.';
        const bool is_cell = (is_column || cell[0] == '$') && (has_number || line == "$");
        const bool is_gone = by < 0 && number == at;
        if (is_cell && is_gone && !begins_range && !ends_range)
            cell = "0";
        else if (is_cell && number >= at && !(is_gone && begins_range))
            cell = are_columns ? char(cell[0] + by) + line : cell[0] + std::to_string(number + by);
        now += cell;
    }
    return now;
}
