// What has passed between the firm and a name, line by line.
#include "history.h"
#include "links.h"
#include "layouts.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/job.h"
#include "rec/one.h"
#include "rec/name.h"
#include "rec/po.h"
#include "rec/so.h"
#include "walk.h"

namespace document
{

namespace
{

struct Dated {
    u16 day;
    DMA entry;
};

// The newest ones under a name in an index whose second column is the day.
void add_newest(u16 dbcur, MMD* index, DMA name, size_t most, std::vector<Dated>& entries)
{
    uchar key[64] = {};
    const DMA behind = name + 1;
    std::memcpy(key, &behind, sizeof behind);
    while (entries.size() < most) {
        const DMA entry = ixstep(dbcur, index, key, -1);
        if (!entry || std::memcmp(key, &name, sizeof name) != 0) break;
        Dated found{0, entry};
        std::memcpy(&found.day, key + sizeof name, sizeof found.day);
        entries.push_back(found);
    }
}

}  // namespace

std::vector<DMA> journal_of(u16 dbcur, DMA name, size_t most)
{
    std::vector<Dated> entries, settling;
    add_newest(dbcur, gbl->tjix1[dbcur], name, most, entries);
    add_newest(dbcur, gbl->tjix5[dbcur], name, most, settling);
    const auto is_newer = [](const Dated& a, const Dated& b) {
        return a.day != b.day ? a.day > b.day : a.entry > b.entry;
    };
    std::vector<Dated> all;
    std::merge(entries.begin(), entries.end(), settling.begin(), settling.end(), std::back_inserter(all), is_newer);
    std::vector<DMA> oldest_first;
    for (size_t n = std::min(all.size(), most); n; --n) oldest_first.push_back(all[n - 1].entry);
    return oldest_first;
}

bool has_entries(u16 dbcur, DMA name) { return !journal_of(dbcur, name, 1).empty(); }

DMA counted_for(MMD* entry, u16 line)
{
    const DMA owner = rlget(entry, rec::tj::owner, line);
    return owner ? owner : rlget(entry, rec::tj::name, 1);
}

u32 AccountTypes::of(DMA account)
{
    const auto known = known_.find(account);
    if (known != known_.end()) return known->second;
    return known_[account] = account_type(dbcur_, account);
}

i64 RunningBalance::add(MMD* entry, AccountTypes& types, u32 type, int sign, bool* touched)
{
    i64 sum = 0;
    const u16 lines = rllin(entry, rec::tj::account);
    for (u16 line = 1; line <= lines; ++line) {
        if (!(types.of(rlget(entry, rec::tj::account, line)) & type)) continue;
        if (counted_for(entry, line) != name) continue;
        sum += s8btd(fdget(entry, rec::tj::amount, line)) * sign;
        *touched = true;
    }
    balance += sum;
    highest = std::max(highest, balance);  // a grower's statement comes and goes on many lines
    return sum;
}

u16 last_payment(u16 dbcur, MMD* invoice, u16 payments)
{
    u16 newest = 0;
    for (u16 line = 1; line <= rllin(invoice, payments); ++line) {
        const Record payment(rcred(dbcur, rlget(invoice, payments, line)));
        const Record entry(rcred(dbcur, payment ? rlget(payment, 1, 1) : 0));
        if (entry) newest = std::max(newest, fixget<u16>(entry, rec::tj::date));
    }
    return newest;
}

void show_rows(const HistoryPrompts& prompts, const std::vector<HistoryRow>& rows)
{
    std::string columns[5];
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        const std::string texts[5] = {std::string(1, row->kind), date_text(row->date), row->number, row->remark,
                                      row->amount};
        for (int i = 0; i < 5; ++i) columns[i] += (row == rows.rbegin() ? "" : "\xFF") + texts[i];
    }
    const u16 numbers[5] = {prompts.kind, prompts.date, prompts.number, prompts.remark, prompts.amount};
    for (int i = 0; i < 5; ++i)
        if (on_screen(numbers[i])) fdput(nullptr, numbers[i], 0, columns[i].c_str());
    for (const u16 column : {prompts.date, prompts.number, prompts.remark, prompts.amount})
        if (on_screen(column)) empty_relation(nullptr, column);
    u16 line = 0;
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        ++line;
        for (const u16 column : {prompts.date, prompts.number, prompts.remark, prompts.amount})
            if (on_screen(column)) rlput(nullptr, column, line, row->document);
    }
}

std::string number_text(i64 value) { return std::to_string(value); }
std::string amount_text(i64 value) { return value ? number_text(value) : ""; }
std::string date_text(u16 day) { return day ? reinterpret_cast<const char*>(stodt2000(day)) : ""; }

std::string quotient_text(i64 value, i64 count)
{
    if (!count) return "";
    s8dvr(&value, count);
    return number_text(value);
}

void add_remark(std::string& remark, ctext text, const char* separator)
{
    if (text.line().empty()) return;
    remark += std::string(text.line()) + separator;
}

void end_remark(std::string& remark) { remark.resize(remark.find_last_not_of(", ") + 1); }

void show_figure(u16 prompt, const std::string& text)
{
    if (on_screen(prompt)) set(prompt, text.c_str());
}

void Dealings::add_invoice(u16 day)
{
    if (!first) first = day;
    last = day;
    ++invoices;
}

void Dealings::add_amount(i64 amount)
{
    highest = std::max(highest, amount);
    sum += amount;
}

void Dealings::add_payment(HistoryRow& row, bool is_paid, bool is_partly_paid, u16 settled, int due)
{
    paid = is_paid;
    row.remark += paid ? "Paid" : is_partly_paid ? "Partially paid," : "Unpaid,";
    const bool is_late = row.date < settled && due < settled;
    if (row.date <= settled) days_to_pay += settled - row.date;
    if (is_late) days_late += settled - due;
    if (paid)
        row.remark += is_late ? " late," : ",";
    else if (is_late)
        row.remark += "{Past due},";
}

std::string Dealings::figure(u16 which) const
{
    switch (which) {
        case 1:
            return date_text(first);
        case 2:
            return date_text(last);
        case 3:
            return number_text(balance.highest);
        case 4:
            return number_text(highest);
        case 5:
            return quotient_text(sum, invoices);
        case 6:
            return number_text(invoices);
        case 13:
            return date_text(last_payment);
        case 14:
            return quotient_text(days_to_pay * 100, invoices);
        case 15:
            return quotient_text(days_late * 100, invoices);
        default:
            return "";
    }
}

void show_dealings(const DealingsPrompts& p, const Dealings& of)
{
    show_figure(p.first, date_text(of.first));
    show_figure(p.highest_balance, amount_text(of.balance.highest));
    show_figure(p.highest, amount_text(of.highest));
    show_figure(p.average, quotient_text(of.sum, of.invoices));
    show_figure(p.last, date_text(of.last));
    show_figure(p.last_payment, date_text(of.last_payment));
    show_figure(p.days_to_pay, of.days_to_pay ? quotient_text(of.days_to_pay * 100, of.invoices) : "");
    show_figure(p.days_late, of.days_late ? quotient_text(of.days_late * 100, of.invoices) : "");
    show_figure(p.invoices, amount_text(of.invoices));
}

void turn_page(u16 pages)
{
    PWS* pws = krt_pws();
    const u16 shown = page(0);
    if (pws->G_action == EXIT_PGDN) pws->G_action = EXIT_NEXT_PAGE;
    if (pws->G_action == EXIT_PGUP) pws->G_action = EXIT_PREV_PAGE;
    if (pws->G_action != EXIT_NEXT_PAGE && pws->G_action != EXIT_PREV_PAGE) {
        page(u16(std::clamp<i32>(sbtol(pws->G_arg), 1, pages)));
        return;
    }
    const bool next = pws->G_action == EXIT_NEXT_PAGE;
    page(next ? (shown >= pages ? u16(1) : u16(shown + 1)) : (shown <= 1 ? pages : u16(shown - 1)));
    pws->G_action = EXIT_NONE;
}

int days_allowed(MMD* invoice, int terms_text, int terms_code, u16 invoiced)
{
    uchar text[200];
    cpn(fdget(invoice, terms_text, 1), text, 199);
    if (!text[0]) termtb(fixget<u32>(invoice, terms_code), text);
    const term_struct terms = terms_in(text);
    if (terms.terms_flags & TERMS_ON_RECEIPT) return 0;
    return terms.terms_flags & TERMS_FIXED_DATE ? int(terms.day_count) - invoiced : terms.day_count;
}

Today::Today(u16 dbcur)
{
    const Record company(rcone(dbcur, rec::one::company));
    today = dttos(fdget(company, rec::company::values, rec::company::l_today));
    if (!today) today = gbl->G_sys_date;
    const auto first_of_year = [](u16 day) {
        uchar text[9];
        cpn(stodt2000(day), text, 8);
        std::memcpy(text, "0101", 4);
        return dttos(text);
    };
    this_year = first_of_year(today);
    last_year = first_of_year(u16(this_year - 1));
}

// Open documents keep their name from being deleted: they would be nobody's.
const char* open_documents_of(u16 dbcur, DMA name, u16 role)
{
    const auto is_asked = [role](u16 link) { return !role || role == link; };
    constexpr u16 open = 0, state = 1;  // of an order that is still to come; the column that says so
    const u16 over = rec::so::f_void | rec::so::f_closed;
    if (is_asked(rec::name::employee))
        for (Walk his(dbcur, gbl->ttix1[dbcur], name); [[maybe_unused]] const DMA at : his) return "a time ticket";
    if (is_asked(rec::name::vendor)) {
        for (Walk his(dbcur, gbl->poix2[dbcur], name, open); [[maybe_unused]] const DMA at : his)
            return "open purchase orders";
        for (Walk his(dbcur, gbl->poix6[dbcur], name); const DMA at : his)  // a contract has several
            if (const Record order(rcredf(dbcur, at, gbl->pofile[dbcur]));
                order && !(document_status(dbcur, order) & over))
                return "open purchase orders";
    }
    if (!is_asked(rec::name::customer)) return nullptr;
    for (Walk his(dbcur, gbl->soix2[dbcur], name); [[maybe_unused]] const DMA at : his)
        if (!(his.column<u16>(state) & over)) return "open orders or quotes";
    for (Walk his(dbcur, gbl->jobix3[dbcur], name); const DMA at : his)
        if (const Record job(rcred(dbcur, at)); job && !fixget<u16>(job, rec::job::cd)) return "an open job";
    return nullptr;
}

bool is_on_cards(u16 dbcur, u16 file, std::initializer_list<u16> relations, DMA named)
{
    constexpr u16 own_name = 1;  // of every role
    for (DMA at = mlfirst(dbcur, file); at; at = mlget(dbcur, at)) {
        const Record card(rcred(dbcur, at));
        if (!card || rlget(card, own_name, 1) == named) continue;
        for (const u16 relation : relations)
            if (names(card, relation, named)) return true;
    }
    return false;
}

// Without it, what is sent there would go to the customer's or vendor's own address, and nobody serve his customers.
bool is_needed_by_others(u16 dbcur, DMA name)
{
    using namespace rec;
    if (is_on_cards(dbcur, ar::file, {ar::ship_to, ar::salesman}, name) ||
        is_on_cards(dbcur, ap::file, {ap::ship_to, ap::remit_to}, name))
        return true;
    const auto is_shipped_there = [dbcur, name](DMA at) {
        const Record order(rcred(dbcur, at));
        return order && rlget(order, document_slots(dbcur, order->MMD_RCD->RCD_fl).ship_to, 1) == name &&
               !(document_status(dbcur, order) & (so::f_void | so::f_closed));
    };
    for (MMD* const index : {gbl->soix1[dbcur], gbl->poix1[dbcur]})
        for (Walk orders(dbcur, index); const DMA at : orders)
            if (is_shipped_there(at)) return true;
    return false;
}

}  // namespace document
