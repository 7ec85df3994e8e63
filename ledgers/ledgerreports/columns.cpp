// The amounts of a statement's columns: balances, what was posted in a period, or schedules of dated amounts.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <set>
#include <unordered_map>
#include "../../trade/payments.h"
#include "keyentry.h"
#include "ledgerreports.h"
#include "plain_text.h"
#include "rec/budget.h"
#include "rec/cd.h"
#include "rec/gj.h"
#include "rec/tj.h"
#include "walk.h"

namespace statements
{

namespace
{

namespace gl = rec::gl;
namespace tj = rec::tj;

constexpr u8 kind_bit(u16 kind) { return kind < 8 ? u8(1 << kind) : u8(0); }
constexpr u8 second_entries = 0x80;  // digit 7: entries of the journal that move goods, too

u32 hash_of(DMA account) { return u32(account & 0x7FF) >> 1; }

// Rows are found by their accounts.
void chain_rows(finance_struct& fs)
{
    nulls(fs.row_hash, sizeof fs.row_hash);
    const auto rows = rows_of(fs);
    for (size_t r = rows.size(); r--;) {
        if (!rows[r].account || rows[r].detail == line_total) continue;
        u32& first = fs.row_hash[hash_of(rows[r].account)];
        rows[r].hash_next = first;
        first = u32(r) + 1;
    }
}

template <class Take>  // every row of the account
void for_rows(const finance_struct& fs, DMA account, Take take)
{
    const auto rows = rows_of(fs);
    for (u32 at = fs.row_hash[hash_of(account)]; at && at <= rows.size(); at = rows[at - 1].hash_next)
        if (rows[at - 1].account == account) take(at - 1, rows[at - 1]);
}

// Long runs tell how far they are, and end when the user wants it.
bool goes_on(finance_struct& fs)
{
    constexpr u32 step = 100;
    if (++fs.read_tick < step) return !fs.broken_off;
    fs.read_tick = 0;
    fs.read_count += step;
    put_status(std::to_string(fs.read_count).c_str());
    if (ctrlc()) fs.broken_off = 1;
    return !fs.broken_off;
}

// Profit centres that a column is limited to.
std::vector<DMA> centres_of_column(const finance_struct& fs, u32 column, u16 database)
{
    std::vector<DMA> chosen;
    if (!fs.column_accounts[column]) return chosen;
    const std::string text = text_in(fs.form, rec::ff::column_pcs, fs.column_accounts[column], 99);
    std::string included, excluded;
    bool excluding = false;
    for (const char c : text) {
        if (c == '<' || c == '>') {
            (excluding ? excluded : included) += ',';
            excluding = c == '<';
        } else {
            (excluding ? excluded : included) += c;
        }
    }
    for (const centre_entry& centre : profit_centres(database))
        if (profit_centre_test(included, centre.number) && !profit_centre_test(excluded, centre.number))
            chosen.push_back(centre.address);
    return with_related(database, chosen, excluded);
}

// What was posted in a period, added to one column.
class Period
{
public:
    Period(finance_struct& fs, u32 column, u16 database)
        : fs_(fs),
          column_(column),
          database_(database),
          cells_(column_of(fs, column)),
          centres_(centres_of_column(fs, column, database))
    {
        make_rules();
    }

    void add(u16 from, u16 to)
    {
        leaves_out_ = leaves_out_marked(from);
        const GBL* gbl = KRT_get_global();
        MMD* index = gbl->tjix2[database_];
        uchar key[64] = {};
        std::memcpy(key, &from, sizeof from);
        for (DMA at = ixstep(database_, index, key, 0); at && goes_on(fs_); at = ixstep(database_, index, key, 1)) {
            u16 day;
            std::memcpy(&day, key, sizeof day);
            if (day > to) break;
            if (const Record entry(rcredf(database_, at, gbl->tjfile[database_])); entry) add_entry(entry);
        }
    }

private:
    void make_rules()
    {
        const u16 lines =
            std::max({fdlin(fs_.form, rec::ff::line_flags), fdlin(fs_.form, rec::ff::line_kinds), u16(0)});
        signs_.assign(lines + 1u, fs_.column_mark[column_]);
        kinds_.assign(lines + 1u, fs_.column_digits[column_]);
        for (u16 line = 1; line <= lines; ++line) {
            const std::string letters = letters_of_line(fs_.form, line);
            const bool positive = is_flag(letters.c_str(), 'U'), negative = is_flag(letters.c_str(), 'V');
            if (positive || negative)
                signs_[line] = positive == negative ? u8(0) : positive ? only_positive : only_negative;
            const ctext digits = fdget(fs_.form, rec::ff::line_kinds, line);
            if (len(digits)) kinds_[line] = kinds_in(digits);
        }
    }

    struct Entry {
        MMD* record;
        u16 kind;
        bool is_second;  // of a journal document that moves goods
    };

    u32 type_of(DMA account)
    {
        const auto [at, is_new] = types_.try_emplace(account, 0);
        if (is_new)
            if (const Record record(rcred(database_, account)); record) at->second = fixget<u32>(record, gl::type);
        return at->second;
    }
    bool settles(DMA account) { return type_of(account) & (gl::f_payable | gl::f_receivable); }

    static std::vector<DMA> centres_on(MMD* entry, u16 line)
    {
        constexpr int most = 4;
        std::vector<DMA> centres;
        for (int level = 0; level < most; ++level)
            if (const DMA centre = rlget(entry, u16(tj::pc + level), line)) centres.push_back(centre);
        return centres;
    }
    bool is_wanted(const std::vector<DMA>& centres) const
    {
        const auto on_line = [&](DMA centre) {
            return std::find(centres.begin(), centres.end(), centre) != centres.end();
        };
        const auto list = centres_of(fs_);
        return (list.empty() || std::any_of(list.begin(), list.end(),
                                            [&](const profit_centre& chosen) {
                                                return chosen.company == fs_.current_company && on_line(chosen.address);
                                            })) &&
               (!fs_.column_accounts[column_] || std::any_of(centres_.begin(), centres_.end(), on_line));
    }

    // Null: the amount is a part of what was paid, whatever document brought it.
    void add_cents(DMA account, i64 cents, const std::vector<DMA>& centres, const Entry* entry)
    {
        for_rows(fs_, account, [&](u32 at, const statement_row& row) {
            if (fs_.company_list && row.company != fs_.current_company) return;
            if (row.detail && std::find(centres.begin(), centres.end(), row.detail) == centres.end()) return;
            const u8 sign = row.line < signs_.size() ? signs_[row.line] : fs_.column_mark[column_];
            if ((sign == only_positive && cents < 0) || (sign == only_negative && cents >= 0)) return;
            const u8 kinds = row.line < kinds_.size() ? kinds_[row.line] : fs_.column_digits[column_];
            if (entry && kinds && !(kinds & kind_bit(entry->kind)) && !(kinds & second_entries && entry->is_second))
                return;
            cells_[at].cents += cents;
        });
    }

    void add_entry(MMD* record)
    {
        if (fixget<u16>(record, tj::flags) & tj::f_void || !len(fdget(record, tj::amount, 1))) return;
        Entry entry{record, fixget<u16>(record, tj::kind), false};
        if (fs_.form_flags & FORM_MARKED_ONLY && !names_marked(record)) return;
        if (entry.kind == tj::k_journal) {
            const GBL* gbl = KRT_get_global();
            const Record document(rcredf(database_, rlget(record, tj::document, 1), gbl->gjfile[database_]));
            const u16 status = document ? fixget<u16>(document, rec::gj::status) : u16(0);
            if (leaves_out_ && status & rec::gj::f_left_out) return;
            entry.is_second = status & rec::gj::f_transfer;
        }
        if (fs_.percent_form) {
            if (entry.kind == tj::k_disbursement || entry.kind == tj::k_receipt) add_paid(entry);
            if ((entry.kind == tj::k_sales || entry.kind == tj::k_purchase) && has_payments(entry)) {
                i64 before = 0, after = paid_at_once(record);
                return add_paid_part(record, before, after);
            }
        }
        const u16 lines = rllin(record, tj::account);
        for (u16 line = 1; line <= lines; ++line) {
            const DMA account = rlget(record, tj::account, line);
            if (!account || (fs_.percent_form && settles(account))) continue;
            const std::vector<DMA> centres = centres_on(record, line);
            if (is_wanted(centres)) add_cents(account, s8btd(fdget(record, tj::amount, line)), centres, &entry);
        }
    }

    bool names_marked(MMD* record) const
    {
        for (u16 line = 1; line <= rllin(record, tj::account); ++line)
            for (u16 relation = tj::account; relation <= tj::job; ++relation)
                for (u16 n = 0; n < fs_.marked_count; ++n)
                    if (fs_.marked_company[n] == fs_.current_company &&
                        rlget(record, relation, line) == fs_.marked_accounts[n])
                        return true;
        return false;
    }

    bool has_payments(const Entry& entry) const
    {
        const Record document(rcred(database_, rlget(entry.record, tj::document, 1)));
        const u16 relation = document ? document_slots(database_, document->MMD_RCD->RCD_fl).payments : u16(0);
        for (u16 n = 1; document && n <= rllin(document, relation); ++n)
            if (Record(rcred(database_, rlget(document, relation, n)))) return true;
        return false;
    }

    // Below 0 for a sale, as its income is: what was given at the counter when it was posted, or put by until then.
    i64 paid_at_once(MMD* posted)
    {
        const trade::Invoice invoice = trade::read_posted(database_, posted);
        const int cash = invoice ? invoice.at->cash_line : 0;
        const u16 line = cash ? u16(sbtol(fdget(invoice.record, cash, 1))) : u16(0);
        i64 paid = line && !settles(rlget(posted, tj::account, line)) ? -s8btd(fdget(posted, tj::amount, line)) : 0;
        if (invoice && !invoice.purchase && !invoice.is_layaway())
            for (const TMS_line& sum : trade::put_by(database_, invoice.record, 0)) paid -= sum.amount;
        return paid;
    }

    // Below 0 for a receipt, or a credit used up.
    i64 settled(MMD* payment, MMD* posted, u16 n)
    {
        const i32 line = sbtol(fdget(payment, rec::cd::line, n));
        const bool is_settling = line > 0 && settles(rlget(posted, tj::account, u16(line)));
        return is_settling ? s8btd(fdget(posted, tj::amount, u16(line))) : 0;
    }

    // What was paid of a document before this payment, to the same name: the next one pays what is left of its lines.
    i64 paid_before(MMD* paid, DMA payment, const std::vector<DMA>& entries)
    {
        const Record first(rcred(database_, entries.front()));
        i64 sum = first ? paid_at_once(first) : 0;
        const u16 relation = document_slots(database_, paid->MMD_RCD->RCD_fl).payments;
        u16 at = 1;  // the newest
        while (at <= rllin(paid, relation) && rlget(paid, relation, at) != payment) ++at;
        while (++at <= rllin(paid, relation)) {
            const Record earlier(rcred(database_, rlget(paid, relation, at)));
            const Record posted(earlier ? rcred(database_, rlget(earlier, document::POSTED_ENTRIES, 1)) : nullptr);
            if (!posted || fixget<u16>(posted, tj::flags) & tj::f_void ||
                trade::entries_for(database_, paid, rlget(posted, tj::name, 1)) != entries)
                continue;
            for (u16 n = 1; n <= fdlin(earlier, rec::cd::line); ++n)
                if (rlget(earlier, rec::cd::document, n) == paid->MMD_RCD->RCD_mlDMA)
                    sum += settled(earlier, posted, n);
        }
        return sum;
    }

    // What a payment settles counts on the day it is paid, on the accounts that the paid document names.
    void add_paid(const Entry& entry)
    {
        const DMA address = rlget(entry.record, tj::document, 1);
        const Record payment(rcred(database_, address));
        if (!payment) return;
        std::unordered_map<DMA, i64> covered;  // by document: several lines may pay the same one
        for (u16 n = 1; n <= fdlin(payment, rec::cd::line); ++n) {
            const i64 cents = settled(payment, entry.record, n);
            const Record paid(cents ? rcred(database_, rlget(payment, rec::cd::document, n)) : nullptr);
            if (!paid) continue;
            const std::vector<DMA> entries = trade::entries_for(database_, paid, rlget(entry.record, tj::name, 1));
            const auto [before, is_first] = covered.try_emplace(paid->MMD_RCD->RCD_mlDMA, 0);
            if (is_first) before->second = paid_before(paid, address, entries);
            i64 earlier = before->second, by_now = before->second += cents;
            for (const DMA each : entries)
                if (const Record posted(rcred(database_, each)); posted) add_paid_part(posted, earlier, by_now);
        }
    }

    // The lines that say what goods have cost: each stands before what leaves their stock for it, also on a bill for those
    // that had been sold before they came. Work has no stock: its invoice names them.
    std::set<u16> cost_lines(const trade::Invoice& invoice, MMD* posted)
    {
        std::set<u16> lines;
        for (u16 at = 1; at < fdlin(posted, tj::amount); ++at)
            if (type_of(rlget(posted, tj::account, u16(at + 1))) & gl::f_inventory &&
                s8btd(fdget(posted, tj::amount, at)) == -s8btd(fdget(posted, tj::amount, u16(at + 1))))
                lines.insert(at);
        const int costs = invoice ? invoice.at->cost : 0;
        for (u16 n = 1; costs && n <= fdlin(invoice.record, costs); ++n)
            lines.insert(u16(sbtol(fdget(invoice.record, costs, n))));
        return lines;
    }

    // Goods have cost what was paid of their price, before any tax: else earnings would grow by all of their cost with
    // the first payment.
    void add_cost_part(MMD* posted, const trade::Invoice& invoice, i64 before, i64 after, i64 price,
                       const std::set<u16>& lines)
    {
        const i64 owed = invoice ? std::abs(invoice.total()) : 0, sign = before + after > 0 ? 1 : -1,
                  total = invoice && invoice.purchase ? owed : std::min(std::abs(price), owed);
        const auto part_of = [=](i64 cents, i64 paid) {
            return std::llround(double(cents) * double(std::clamp<i64>(sign * paid, 0, total)) / double(total));
        };
        for (const u16 at : lines) {
            const DMA account = total && at ? rlget(posted, tj::account, at) : 0;
            if (!(type_of(account) & gl::f_paid_part)) continue;
            const i64 cents = s8btd(fdget(posted, tj::amount, at));
            if (const i64 part = part_of(cents, after) - part_of(cents, before); part)
                add_cents(account, part, centres_on(posted, at), nullptr);
        }
    }

    // What its lines have had of a document once so much was paid, less what they had before: a check that the bank
    // returns takes back what it had brought. Both go on with the document's next entry.
    void add_paid_part(MMD* posted, i64& before, i64& after)
    {
        if (before == after) return;
        const bool is_positive = before + after > 0;
        const auto take = [=](i64& paid, i64 amount) {
            const i64 part = is_positive ? std::clamp<i64>(paid, 0, amount) : std::clamp<i64>(paid, amount, 0);
            paid -= part;
            return part;
        };
        const i64 had = before, has = after;
        const trade::Invoice invoice = trade::read_posted(database_, posted);
        const std::set<u16> costs = cost_lines(invoice, posted);
        i64 price = 0;
        for (u16 at = 1; at <= rllin(posted, tj::account); ++at) {
            const DMA account = rlget(posted, tj::account, at);
            const i64 amount = s8btd(fdget(posted, tj::amount, at));
            if (!(type_of(account) & gl::f_paid_part) || (is_positive ? amount <= 0 : amount >= 0) ||
                costs.contains(at))
                continue;
            price += amount;
            const i64 part = take(after, amount) - take(before, amount);
            if (part) add_cents(account, part, centres_on(posted, at), nullptr);
        }
        add_cost_part(posted, invoice, had, has, price, costs);
    }

    finance_struct& fs_;
    const u32 column_;
    const u16 database_;
    const std::span<statement_amount> cells_;
    const std::vector<DMA> centres_;
    bool leaves_out_ = false;
    std::vector<u8> signs_, kinds_;  // by line of the form
    std::unordered_map<DMA, u32> types_;
};

std::vector<u16> companies_of_column(const finance_struct& fs, u32 column)
{
    return chosen_companies(fs, text_in(fs.form, rec::ff::column_companies, fs.column_number[column]));
}

void accumulate_column(finance_struct& fs, u32 column, u16 from, u16 to)
{
    if (from > to) return;
    for (const u16 company : companies_of_column(fs, column))
        if (const u16 database = open_company(fs, company)) Period(fs, column, database).add(from, to);
}

u16 shared_days(u16 a_from, u16 a_to, u16 b_from, u16 b_to)
{
    const int days = std::min(a_to, b_to) - std::max(a_from, b_from) + 1;
    return u16(std::max(days, 0));
}

// The share of dated amounts that falls into a period, by days.
class Schedules
{
public:
    Schedules(finance_struct& fs, u32 column, u32 flags, u16 from, u16 to)
        : fs_(fs),
          column_(column),
          flags_(flags),
          from_(from),
          to_(to),
          name_(text_in(fs.form, rec::ff::schedule, 1, 39)),
          has_name_(!name_.empty())
    {
    }

    // Where each account has a plan of its own, the form has to say that all of them count.
    std::string left_out() const
    {
        if (left_out_.empty()) return {};
        return "The plan is that of " + name_ + ", without " + left_out_ +
               ".\nSchedule on the statement's form says which ones count: * takes all.";
    }

    void add(u16 company, u16 database)
    {
        const auto cells = column_of(fs_, column_);
        centres_ = centres_of_column(fs_, column_, database);
        for (u32 at = 0; at < cells.size() && !fs_.broken_off; ++at) {
            const statement_row& row = rows_of(fs_)[at];
            if (!row.account || row.detail == line_total || (fs_.company_list && row.company != company)) continue;
            if (const i64 total = total_of(database, row)) cells[at].cents += total * 100;
        }
    }

private:
    i64 total_of(u16 database, const statement_row& row)
    {
        const Record record(rcred(database, row.account));
        i64 total = 0;
        for (u16 n = 1; record && n <= fdlin(record, gl::sched_from) && goes_on(fs_); ++n) {
            const u16 first = dttos(fdget(record, gl::sched_from, n)), last = dttos(fdget(record, gl::sched_to, n));
            if (!first || first > to_ || last < from_) continue;
            if (flags_ & COLUMN_ADDED_UP && name_.empty() && last < to_) continue;
            if (fs_.pc_list_count && !is_of_chosen(database, record, n)) continue;
            const DMA centre = rlget(record, gl::sched_pc_link, n);
            if (row.detail && centre != row.detail) continue;
            if (fs_.column_accounts[column_] && std::find(centres_.begin(), centres_.end(), centre) == centres_.end())
                continue;
            const Record schedule(rcred(database, rlget(record, gl::schedule, n)));
            if (!schedule) continue;
            if (name_.empty()) name_ = text_in(schedule, rec::budget::name, 1);
            if (cmpbz(name_.c_str(), fdget(schedule, rec::budget::name, 1))) {
                if (!has_name_ && left_out_.empty()) left_out_ = text_in(schedule, rec::budget::name, 1);
                continue;
            }
            if (flags_ & COLUMN_ADDED_UP && !std::exchange(has_journal_, true)) {
                const Keep company(fs_.current_company);
                accumulate_column(fs_, column_, 0, first);
            }
            total += part_of(schedule);
        }
        return total;
    }

    bool is_of_chosen(u16 database, MMD* account, u16 n) const
    {
        const Record linked(rcred(database, rlget(account, gl::sched_pc_link, n)));
        const std::string number = linked ? text_in(linked, gl::number, 1, 19) : text_in(account, gl::sched_pc, n, 19);
        const auto list = centres_of(fs_);
        return !number.empty() && std::any_of(list.begin(), list.end(), [&](const profit_centre& chosen) {
            const Record centre(chosen.company == fs_.current_company ? rcred(database, chosen.address) : nullptr);
            return centre && !cmpbz(number.c_str(), fdget(centre, gl::number, 1));
        });
    }

    // Also of a plan that stands there as people write it: 365,000.
    static i64 planned(MMD* schedule, int field, u16 line)
    {
        return s8btd(plain_figure(text_in(schedule, field, line)).c_str());
    }

    i64 part_of(MMD* schedule) const
    {
        constexpr i64 whole = 10000;
        i64 sum = 0;
        for (u16 line = 1; line <= fdlin(schedule, rec::budget::from); ++line) {
            const u16 first = dttos(fdget(schedule, rec::budget::from, line));
            const u16 last = dttos(fdget(schedule, rec::budget::to, line));
            const i64 shared = first && first <= last ? shared_days(first, last, from_, to_) : 0;
            if (!shared) continue;
            i64 share = shared * whole;
            s8dvr(&share, last - first + 1);
            i64 part =
                (planned(schedule, rec::budget::amount, line) - planned(schedule, rec::budget::less, line)) * share;
            sum += s8dvr(&part, whole);
        }
        return sum;
    }

    finance_struct& fs_;
    const u32 column_, flags_;
    const u16 from_, to_;
    std::string name_;  // "2026*" are all that begin so; without one in the form, that of the first schedule found
    const bool has_name_;
    std::string left_out_;      // a plan for the same days that has another name
    std::vector<DMA> centres_;  // that the column is limited to
    bool has_journal_ = false;
};

// A column without conditions needs no journal: the balances of both days are kept.
bool follows_from_balances(const finance_struct& fs, u32 column)
{
    return !fs.pc_list_count && !fs.pc_breakdown && !fs.percent_form && !fs.detail_marks && !fs.digit_marks &&
           !fs.column_accounts[column] && !(fs.form_flags & FORM_MARKED_ONLY);
}

// What closed a year is taken off the columns again. Such entries are few, and looked for once for all columns.
class Closings
{
public:
    explicit Closings(const finance_struct& fs)
    {
        for (u16 c = 0; c < fs.column_count; ++c)
            if (fs.column_from[c]) first_ = std::min(first_, fs.column_from[c]);
    }

    void take_off(finance_struct& fs, u32 column, u16 database, u16 from, u16 to)
    {
        const auto [found, is_new] = entries_.try_emplace(fs.current_company);
        if (is_new) found->second = entries_in(database);
        const auto cells = column_of(fs, column);
        for (const DMA at : found->second) {
            const Record entry(rcredf(database, at, KRT_get_global()->tjfile[database]));
            const u16 day = fixget<u16>(entry, tj::date);
            for (u16 line = 1; day >= from && day <= to && line <= rllin(entry, tj::account); ++line)
                for_rows(fs, rlget(entry, tj::account, line), [&](u32 row, const statement_row& of) {
                    if (!fs.company_list || of.company == fs.current_company)
                        cells[row].cents -= s8btd(fdget(entry, tj::amount, line));
                });
        }
    }

private:
    std::vector<DMA> entries_in(u16 database) const
    {
        const GBL* gbl = KRT_get_global();
        std::vector<DMA> found;
        for (Walk all(database, gbl->tjix3[database], u16(tj::k_journal)); const DMA at : all) {
            constexpr u16 date = 2;
            if (all.column<u16>(date) < first_) continue;
            const Record entry(rcredf(database, at, gbl->tjfile[database]));
            if (!entry || fixget<u16>(entry, tj::flags) & tj::f_void) continue;
            const Record document(rcredf(database, rlget(entry, tj::document, 1), gbl->gjfile[database]));
            if (document && fixget<u16>(document, rec::gj::status) & rec::gj::f_left_out) found.push_back(at);
        }
        return found;
    }

    u16 first_ = UINT16_MAX;
    std::unordered_map<u16, std::vector<DMA>> entries_;  // by company
};

}  // namespace

bool leaves_out_marked(u16 from)
{
    constexpr int answer = 37;  // on the statement's screen
    return from && is_flag(fdget(nullptr, answer, 1), 'Y');
}

u8 kinds_in(ctext digits)
{
    u8 kinds = 0;
    for (char digit = '1'; digit <= '7' && !is_flag(digits, '0'); ++digit)
        if (is_flag(digits, digit)) kinds |= kind_bit(u16(digit - '0'));
    return kinds;
}

// What was posted to the accounts from one day to another.
static void fill_from_balances(finance_struct& fs, u32 column, u16 from, u16 to, bool is_period, Closings& closings)
{
    const auto posted_until = [](u16 database, DMA account, i32 day) {
        return day < 0 ? 0 : krt_balance_on(database, account, u16(day));
    };
    const auto cells = column_of(fs, column);
    for (const u16 company : companies_of_column(fs, column)) {
        const u16 database = open_company(fs, company);
        for (u32 at = 0; database && at < cells.size(); ++at) {
            const statement_row& row = rows_of(fs)[at];
            if (!row.account || (fs.company_list && row.company != company)) continue;
            if (is_period || !(row.flags & (ROW_BARE | ROW_RULED)))
                cells[at].cents =
                    posted_until(database, row.account, to) - posted_until(database, row.account, from - 1);
        }
        if (database && leaves_out_marked(from)) closings.take_off(fs, column, database, from, to);
    }
}

void fill_columns(finance_struct& fs)
{
    chain_rows(fs);
    Closings closings(fs);
    std::string left_out;
    for (u16 c = 0; c < fs.column_count && !fs.broken_off; ++c) {
        if (!fs.column_map[c]) continue;
        const u32 column = fs.column_map[c] - 1u, flags = fs.amount_flags[column];
        const bool is_period = flags & (COLUMN_ADDED_UP | COLUMN_WIDENED);
        const u16 from = is_period ? fs.column_from[c] : u16(0), to = is_period ? fs.column_to[c] : UINT16_MAX;
        if (flags & COLUMN_SCHEDULED) {
            Schedules schedules(fs, column, flags, fs.column_from[c], fs.column_to[c]);
            for (const u16 company : companies_of_column(fs, column))
                if (const u16 database = open_company(fs, company)) schedules.add(company, database);
            if (left_out.empty()) left_out = schedules.left_out();
        } else if (!follows_from_balances(fs, column)) {
            accumulate_column(fs, column, from, to);
        } else if (from <= to) {
            fill_from_balances(fs, column, from, to, is_period, closings);
        }
    }
    if (!left_out.empty()) message(MSGF_WARNING, left_out.c_str());
}

}  // namespace statements
