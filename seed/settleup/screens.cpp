// The screens INDIRT and LATER PAYMENTS: growers with what they get, one taken out, and all others paid.
#include <cstring>
#include <map>
#include <set>
#include "due.h"
#include "locked.h"
#include "plain_text.h"
#include "screen.h"
#include "../../document/desk.h"
#include "../../document/making.h"
#include "../../document/posted.h"
#include "../../document/said.h"
#include "../../trade/goods.h"
#include "../../trade/vendors.h"
#include "../../trade/seed/sold_seed.h"
#include "rec/name.h"
#include "rec/payreq.h"
#include "rec/process.h"
#include "rec/seed_po.h"

namespace settleup
{

using namespace document;
namespace po = rec::seed_po;

namespace
{

constexpr char checked[] = "{{b=checkmark,w=.16,d=0,h=1,v=3}}";  // in the middle of its line

struct Prompts {
    u16 mode, day, year, kind, percent;
    u16 paid, contract, receiver, payee, name, pounds, price, value, advances, charges, owes, left, sum;
};

bool is_indirt() { return IsScreenName(0, "INDIRT"); }

Prompts prompts()
{
    Prompts p{};
    static constexpr LabelOf<Prompts> labels[] = {
        {"@", &Prompts::mode},     {"@D", &Prompts::day},      {"YR", &Prompts::year},     {"KD", &Prompts::kind},
        {"FR", &Prompts::percent}, {"PY", &Prompts::paid},     {"CT", &Prompts::contract}, {"RC", &Prompts::receiver},
        {"NM", &Prompts::payee},   {"NA", &Prompts::name},     {"LB", &Prompts::pounds},   {"PR", &Prompts::price},
        {"VA", &Prompts::value},   {"AD", &Prompts::advances}, {"CH", &Prompts::charges},  {"OW", &Prompts::owes},
        {"LF", &Prompts::left},    {"GT", &Prompts::sum}};
    map_labels(p, labels);
    return p;
}

u16 wanted_kind(const Prompts& p) { return is_indirt() ? u16(harvest_advance) : u16(sbtol(text_of(p.kind))); }

i64 wanted_fraction(const Prompts& p, u16 kind)
{
    return is_advance(kind) ? s8btd(text_of(p.percent)) : i64(10000);  // hundredths of a percent
}

bool is_no_year(const Prompts& p)  // which would count as all of them
{
    if (!on_screen(p.year) || is_blank(text_of(p.year)) || sbtol(text_of(p.year)) > 0) return false;
    message(MSGF_NOTE, "That is no year. Empty: the contracts of all years.");
    set(p.year, "");
    go_to(krt_pws(), p.year);
    return true;
}

// A slip of the finger would settle the crop for good, or pay ten times its value.
bool is_unclear(const Prompts& p)
{
    const u16 kind = wanted_kind(p);
    const i64 fraction = wanted_fraction(p, kind);
    const auto ask = [](u16 column, const char* why) {
        message(MSGF_NOTE, why);
        go_to(krt_pws(), column);
        return true;
    };
    if (!is_indirt() && (kind < second_advance || kind > members_settlement))
        return ask(p.kind, "Payment is 2 for the second advance, 3 for the third, or 4 for the settlement");
    if (!is_advance(kind) && !is_blank(text_of(p.percent)) && s8btd(text_of(p.percent)) != 10000)
        return ask(p.kind, "A settlement pays all of the crop's value. Payment 2 or 3 is for a part of it");
    return (fraction < 0 || fraction > 10000) && ask(p.percent, "An advance is at most 100 % of the crop's value");
}

// How much of the crop's value growers have after an advance. A settlement pays all of it.
void propose_percent(const Prompts& p)
{
    uchar percent[100];
    const i64 usual = trade::decimals_in(get_pref(nullptr, -1, "ADVANCEPERCENT", percent)) / 100;
    const i64 wanted = usual > 10000 ? usual / 100 : usual ? usual : 7500;
    if (!is_advance(wanted_kind(p)))
        set(p.percent, "");
    else if (is_blank(text_of(p.percent)))
        set(p.percent, std::to_string(wanted).c_str());
    prompt(PF_VALUE, p.percent);
}

std::array<u16, 12> columns(const Prompts& p)
{
    return {p.paid,  p.contract, p.receiver, p.payee,   p.name, p.pounds,
            p.price, p.value,    p.advances, p.charges, p.owes, p.left};
}

void empty_list(const Prompts& p)
{
    for (const u16 column : columns(p)) {
        if (!on_screen(column)) continue;
        fdput(nullptr, column, 0, "");
        empty_relation(nullptr, column);
    }
    set(p.sum, "");
}

u16 line_with(MMD* record, u16 relation, DMA link)
{
    for (u16 line = 1; line <= rllin(record, relation); ++line)
        if (rlget(record, relation, line) == link) return line;
    return 0;
}

// Invoices that the clerk leaves for later are not settled.
void leave_out_unwanted(MMD* request)
{
    MMD* const left_out = block().left_out;
    for (u16 line = 1; left_out && line <= rllin(left_out, 1); ++line)
        if (const u16 at = line_with(request, rec::payreq::documents, rlget(left_out, 1, line)); at)
            rlput(request, rec::payreq::documents, at, 0);
}

// They were left out of that payment alone.
void forget_left_out(u16 dbcur, DMA payee)
{
    MMD* const left_out = block().left_out;
    const Record request(rctmp());
    if (left_out) owes_us(dbcur, payee, request);
    for (u16 line = 1; line <= rllin(request, rec::payreq::documents); ++line)
        if (const u16 at = line_with(left_out, 1, rlget(request, rec::payreq::documents, line)); at)
            rldel(left_out, 1, at);
}

i64 to_settle(u16 dbcur, DMA payee)
{
    const Record request(rctmp());
    owes_us(dbcur, payee, request, true);
    leave_out_unwanted(request);
    i64 sum = 0;
    for (u16 line = 1; line <= rllin(request, rec::payreq::documents); ++line)
        if (rlget(request, rec::payreq::documents, line)) sum += s8btd(fdget(request, rec::payreq::doc_open, line));
    return sum;
}

bool is_paid_later(u16 dbcur, DMA contract, DMA payee)
{
    return is_deferred(dbcur, contract, payee, dttos(text_of(is_indirt() ? 44 : 39)));
}

// What somebody owes comes off his checks once, however many contracts he has: off the first that is paid now.
void show_sums(const Prompts& p)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    const bool has_checks = on_screen(p.owes) && block().writes_checks;
    std::map<DMA, i64> owed, too_much;  // by a contract of the same list, which is settled first
    i64 sum = 0;
    for (u16 line = 1; line <= rllin(nullptr, p.payee); ++line)
        if (!is_blank(text_of(p.paid, line)))
            too_much[rlget(nullptr, p.payee, line)] += std::max<i64>(-cents_at(p.left, line), 0);
    for (u16 line = 1; line <= rllin(nullptr, p.payee); ++line) {
        const bool is_marked = !is_blank(text_of(p.paid, line)),
                   waits = has_checks &&
                           is_paid_later(dbcur, rlget(nullptr, p.contract, line), rlget(nullptr, p.payee, line));
        i64 left = cents_at(p.left, line);
        if (has_checks) {
            const DMA payee = rlget(nullptr, p.payee, line);
            if (!owed.contains(payee)) owed[payee] = to_settle(dbcur, payee) + too_much[payee];
            left += cents_at(p.owes, line);
            const i64 owes = waits || left <= 0 ? 0 : std::min(owed[payee], left);
            if (is_marked) owed[payee] -= owes;
            left -= owes;
            put_cents(p.owes, line, owes);
            put_cents(p.left, line, left);
        }
        if (is_marked && !waits) sum += std::max<i64>(left, 0);
    }
    if (has_checks || !on_screen(p.owes)) put_cents(p.sum, 0, sum);
}

// Beside pounds stands what one of them brings, also where bags or bushels were agreed on.
i64 price_of_pound(const Delivery& one)
{
    const i64 counted = one.priced ? one.priced : one.quantity;
    return one.pounds > 0 ? share(one.price, counted, one.pounds * one.a_price) : i64(one.price);
}

// Seed of several prices has none of its own.
std::string price_text(const Due& due)
{
    for (const Delivery& one : due.deliveries)
        if (std::abs(price_of_pound(one) - price_of_pound(due.deliveries[0])) > 1) return "";  // but for its rounding
    return std::to_string(price_of_pound(due.deliveries[0]));
}

// Who had this part of his crop's value before gets nothing now. A settlement also tells who has had too much.
// Whose checks are for a void statement of the same amount gets the new statement alone.
bool gets_nothing(const Due& due, u16 kind, i64 fraction)
{
    const i64 left = due.left(kind, fraction);
    if (due.waits_for_price(kind)) return true;
    return is_advance(kind) && (left < 0 || (!left && !due.had));
}

void show_due(u16 dbcur, const Prompts& p, u16 line, const Due& due, u16 kind, i64 fraction)
{
    const Record contract(rcred(dbcur, due.contract)), receiver(rcred(dbcur, due.receiver)),
        name(rcred(dbcur, due.payee.name));
    set_line(p.paid, line, gets_nothing(due, kind, fraction) ? "" : checked);
    set_link(p.contract, line, contract ? fdget(contract, po::number, 1) : nullptr, due.contract);
    if (on_screen(p.receiver))
        set_link(p.receiver, line, receiver ? fdget(receiver, rec::process::number, 1) : nullptr, due.receiver);
    if (name) {
        set_link(p.payee, line, fdget(name, rec::name::id, 1), due.payee.name);
        set_line(p.name, line, fdget(name, rec::name::full_name, 1));
    }
    set_line(p.pounds, line, std::to_string(share(due.pounds(), 1, 100)).c_str());
    set_line(p.price, line, price_text(due).c_str());
    const auto show = [&](u16 column, i64 cents) {
        if (on_screen(column)) put_cents(column, line, cents);
    };
    show(p.value, due.value);
    show(p.advances, due.had + (kind == harvest_advance ? 0 : due.advanced));
    show(p.charges, is_advance(kind) ? 0 : sum_of(due.charges));
    put_cents(p.left, line, gets_nothing(due, kind, fraction) ? 0 : due.left(kind, fraction));
}

}  // namespace

void start_payments()
{
    PWS* const pws = krt_pws();
    if (!may_start(pws, rights::receipts, RIGHT_ADD)) return;
    ini();
    clear_payments();
}

// As the screen of checks would number the next one of the usual bank account.
static std::string next_check()
{
    PWS* const pws = krt_pws();
    std::string number;
    {
        const Desk checks("CD");
        if (checks.is_open()) number = checks.text(checks.labelled("NO"));
    }
    PutPWS(pws);
    return number;
}

void clear_payments()
{
    const Prompts p = prompts();
    const std::string today(ctext(stodt2000(gbl->G_sys_date)).line());
    const u16 heading = pmtlbl("!");
    const std::string shown = text_in(nullptr, heading);
    rcclr(nullptr);
    if (block().left_out) empty_relation(block().left_out, 1);
    set(heading, shown.c_str());
    set(p.mode, "Select:");
    set(p.day, today.c_str());
    for (const u16 day : is_indirt() ? std::array<u16, 2>{44, 45} : std::array<u16, 2>{39, 40}) set(day, today.c_str());
    set(p.year, std::to_string(GetCropYear(gbl->G_sys_date)).c_str());
    if (on_screen(p.kind)) set(p.kind, "4");
    propose_percent(p);
    krt_pws()->s_hot_print[0] = krt_pws()->e_hot_print[0] = 0;
    if (!is_indirt()) set(41, next_check().c_str());
}

static void print_with(const char* form)
{
    cpn(form, krt_pws()->G_arg, 99);
    run();
}

// Of all that were paid last, also where the money comes later.
void print_statements()
{
    PWS* const pws = krt_pws();
    HotPrint checks;
    checks.keep(pws);
    cpn(block().first_statement, pws->s_hot_print, 99);
    cpn(block().last_statement, pws->e_hot_print, 99);
    pws->hot_print_type = u16(HOT_DOCUMENT | gbl->pifile[pws->G_dbapl] << 8);
    print_with("STATEMENTS");
    checks.put_back(pws);
}

void print_payments()
{
    const PWS* const pws = krt_pws();
    const bool has_checks = pws->hot_print_type >> 8 == gbl->cdfile[pws->G_dbapl];
    if (!has_checks && block().first_statement[0]) return print_statements();
    print_with("GROWERPAY");
}

static std::vector<Due> fill_list(const Prompts& p)
{
    const u16 dbcur = krt_pws()->G_dbapl, kind = wanted_kind(p);
    empty_list(p);
    show_mode(p.mode, "Searching...");
    std::vector<Due> all = all_due(dbcur, u16(sbtol(text_of(p.year))), kind);
    for (u16 line = 0; const Due& due : all) show_due(dbcur, p, ++line, due, kind, wanted_fraction(p, kind));
    show_sums(p);
    show_mode(p.mode, "Select:");
    return all;
}

// Somebody who waits for the money of another crop is not forgotten.
static std::string other_years(u16 kind)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    std::set<std::string> years;
    for (const Due& due : all_due(dbcur, 0, kind))
        if (const Record contract(rcred(dbcur, due.contract)); contract) years.insert(text_in(contract, po::crop_year));
    std::string text;
    for (const std::string& year : years) text += (text.empty() ? "\rStill to be paid: the crop of " : ", ") + year;
    return text;
}

struct WithoutDocument {
    std::string checks, receipts, others;  // others: checks that may have been for the crop
};

// A check for "Advance on crop", a receipt that names no invoice.
static WithoutDocument money_without_document(const std::vector<Due>& all, const std::map<DMA, Unnamed>& known,
                                              u16 kind)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    std::map<DMA, i64> had;  // for void statements: that is taken off
    std::map<DMA, i64> charged;
    std::map<DMA, u16> agreed;  // on which day: nobody is advanced a crop before
    for (const Due& due : all) {
        had[due.payee.name] += due.had;
        if (!is_advance(kind)) charged[due.payee.name] += sum_of(due.charges);
        const u16 day = fixget<u16>(Record(rcred(dbcur, due.contract)), po::date);
        const auto [first, is_new] = agreed.emplace(due.payee.name, day);
        if (!is_new) first->second = std::min(first->second, day);
    }
    WithoutDocument found;
    for (const auto& [payee, taken_off] : had) {
        const auto its = known.find(payee);
        const Unnamed money = its == known.end() ? unnamed_money(dbcur, payee) : its->second;
        const auto add = [&, payee = payee](std::string& text, const std::string& what) {
            if (what.empty()) return;
            text +=
                (text.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, payee)), rec::name::full_name) + " " + what;
        };
        const auto shown = [](i64 cents) {
            return cents > 0 ? trimmed(listed_amount(cents, "###,###,###^##")) : std::string();
        };
        add(found.checks, shown(money.had - taken_off));
        const i64 sent = money.paid - std::min<i64>(money.had, 0);  // what he had too much comes back on account, too
        add(found.receipts, shown(std::min(sent, to_settle(dbcur, payee) + charged[payee])));
        add(found.others, checks_in_words(dbcur, payee, agreed[payee]));
    }
    return found;
}

std::string in_words(const std::vector<Doubt>& doubts)
{
    constexpr size_t most = 900, least = 60;
    size_t words = 0, names = 0;
    for (const Doubt& one : doubts) {
        words += std::strlen(one.what) + std::strlen(one.remedy) + 1;
        names += one.which.size();
    }
    const size_t room = words + names <= most ? names : std::max(least, (most - std::min(words, most)) / doubts.size());
    std::string text;
    for (const Doubt& one : doubts) {
        const bool is_cut = one.which.size() > room;
        const std::string which =
            is_cut ? one.which.substr(0, std::min(one.which.rfind(", ", room), room)) + " ..." : one.which;
        text += (text.empty() ? "" : "\r") + (one.what + which + one.remedy);
    }
    return text;
}

// What a grower never got, since its check is void, comes off the next payment all the same.
void list_due()
{
    const Prompts p = prompts();
    if (is_unclear(p)) return;
    const std::vector<Due> all = fill_list(p);
    const bool is_anybody = !all.empty();
    const u16 dbcur = krt_pws()->G_dbapl, listed = u16(sbtol(text_of(p.year)));
    const u16 year = is_anybody ? listed : u16(0);  // who waits for the money of another crop hears why
    std::vector<Doubt> doubts;
    const auto tell = [&doubts](const char* what, const std::string& which, const char* remedy) {
        if (!which.empty()) doubts.push_back({what, which, remedy});
    };
    const bool has_checks = on_screen(p.owes) && block().writes_checks;
    const auto [to_pay, to_void, money] = statements_unpaid(dbcur);
    const auto [checks, receipts, others] =
        money_without_document(has_checks ? all : std::vector<Due>(), money, wanted_kind(p));
    tell("These had money by checks that no statement is for, and would get it again: ", checks,
         ".\rInvoice it to them without tax, on the account payable where it stands: then it comes off here.");
    tell("These have paid what is on no invoice yet, and it would come off once more: ", receipts,
         ".\rName their invoices or statements on the receipt first. What is for cleaning goes on the account where "
         "that is owed.");
    tell("These statements count as paid here, but no check has paid them. Pay them on Checks: ", to_pay, "");
    tell("These statements are for loads that are gone, or that others brought: ", to_void,
         ".\rVoid them, paid ones too, then list anew.");
    tell("Not paid yet, since somebody has to file them on \"Receiver\" first: ", not_filed_yet(dbcur, year), "");
    tell("Trucks on these receivers were never weighed empty, and nobody knows how much they have brought: ",
         still_full(dbcur, year), ".\rType what they weigh on \"Receiver\", and list anew.");
    tell("These came, or were corrected, after the settlement, which is not for what they say now: ",
         settled_without(dbcur, year),
         ".\rVoid those statements, paid ones too, and keep their checks: what growers have had comes off. Then "
         "list anew.");
    tell("Nobody is paid for these, since their contract has no line for such seed: ", not_agreed_on(dbcur, year),
         ".\rGive it one with a price, or put the receiver right.");
    tell("Nobody is paid for these, since they name no contract, and no bill has come for them: ",
         not_on_contract(dbcur, year), ".\rType it on \"Receiver\", and list anew.");
    tell("Not listed, since bills pay them for what they brought: ", paid_by_bills(dbcur, listed), "");
    tell("These had other checks. What was for the crop they would get again: ", others,
         ".\rPut such a check on the account payable, and list anew.");
    const std::string text = in_words(doubts);
    if (!is_anybody) {
        const std::string nobody = "Nobody is to be paid for this crop year." + other_years(wanted_kind(p));
        return void(message(MSGF_NOTE, (nobody + (text.empty() ? "" : "\r") + text).c_str()));
    }
    if (!text.empty()) errmsg(MSGF_BOX_STAYS, with_braces(text).c_str());  // beside the list
    go_to(krt_pws(), p.paid);
}

void mark_due()
{
    PWS* const pws = krt_pws();
    const Prompts p = prompts();
    const u16 line = ticked_box(pws).line;
    if (!line || line > fdlin(nullptr, p.payee) || is_blank(text_of(p.payee, line))) return;
    set_line(p.paid, line, is_blank(text_of(p.paid, line)) ? checked : "");
    show_sums(p);
    prompt(PF_VALUE, p.paid);  // the cursor stands in it: the engine paints the others, and lights their line
    pws->G_control |= GC_STAY;
    pws->G_lastkey = 0;
}

void show_owed()
{
    PWS* const pws = krt_pws();
    const Prompts p = prompts();
    const u16 line = pws->G_fldlin;
    const DMA payee = rlget(nullptr, p.payee, line);
    if (!payee) return void(message(MSGF_NOTE, "Go to the line of a grower first"));
    SettleupStatic& b = block();
    if (!b.left_out) b.left_out = rctmp();
    Record all(rctmp());
    owes_us(pws->G_dbapl, payee, all);
    double chosen = 0;
    MMD* const request = GetARBal(payee, &chosen, 0);
    PutPWS(pws);
    if (!rllin(all, rec::payreq::documents)) return void(message(MSGF_NOTE, "He owes us nothing"));
    for (u16 n = 1; n <= rllin(all, rec::payreq::documents); ++n) {
        const DMA invoice = rlget(all, rec::payreq::documents, n);
        const u16 known = line_with(b.left_out, 1, invoice);
        const bool is_chosen = line_with(request, rec::payreq::documents, invoice) != 0;
        if (is_chosen && known) rldel(b.left_out, 1, known);
        if (!is_chosen && !known) rlput(b.left_out, 1, u16(rllin(b.left_out, 1) + 1), invoice);
    }
    show_sums(p);
}

// What stands in the list was worked out for another year or payment.
void change_terms()
{
    const Prompts p = prompts();
    if (!(krt_pws()->G_control & GC_CHANGED)) return;
    empty_list(p);
    if (krt_pws()->G_prompt == p.year && is_no_year(p)) return;
    if (on_screen(p.kind) && krt_pws()->G_prompt == p.kind) propose_percent(p);
}

// ---- Paying them

namespace
{

struct Run {
    size_t paid = 0, had = 0;
    std::vector<std::string> not_paid, had_too_much;
    std::string later;  // who has a statement, and no check before his day
    std::set<DMA> payees;
    bool is_broken_off = false, is_owed = false;
};

u16 pay_one(u16 dbcur, const Due& due, u16 kind, i64 fraction)
{
    MMD* const request = new_request(due.payee.name, 0);
    fill_request(dbcur, due, kind, fraction, request);
    leave_out_unwanted(request);
    const u16 own = kind == members_settlement && !due.payee.is(po::f_member) ? u16(others_settlement) : kind;
    return (kind == harvest_advance ? advance_harvest : pay_progress)(
        own, is_paid_later(dbcur, due.contract, due.payee.name), [&] { return is_as_listed(dbcur, due, kind); });
}

using Line = std::array<DMA, 3>;  // payee, contract, receiver
struct Listed {
    bool is_marked;
    i64 owes, left;
    bool operator==(const Listed&) const = default;
};

Line line_at(const Prompts& p, u16 line)
{
    return {rlget(nullptr, p.payee, line), rlget(nullptr, p.contract, line),
            on_screen(p.receiver) ? rlget(nullptr, p.receiver, line) : 0};
}

std::map<Line, Listed> listed(const Prompts& p)
{
    std::map<Line, Listed> all;
    for (u16 line = 1; line <= rllin(nullptr, p.payee); ++line)
        all[line_at(p, line)] = {!is_blank(text_of(p.paid, line)), on_screen(p.owes) ? cents_at(p.owes, line) : 0,
                                 cents_at(p.left, line)};
    return all;
}

// Whoever was taken out stays so: a key pressed twice doesn't pay him.
void take_out(const Prompts& p, const std::function<bool(const Line&)>& is_out)
{
    for (u16 line = 1; line <= rllin(nullptr, p.payee); ++line)
        if (is_out(line_at(p, line))) set_line(p.paid, line, "");
    show_sums(p);
}

// Who was marked gets what he saw there. Others may have changed a price, a load or an invoice since.
bool is_as_seen(const Prompts& p, const std::map<Line, Listed>& seen)
{
    const std::map<Line, Listed> now = listed(p);
    return std::ranges::all_of(seen, [&](const auto& one) {
        const auto& [line, shown] = one;
        return !shown.is_marked || (now.contains(line) && now.at(line) == shown);
    });
}

// Nobody knows what they get: they are paid when the contract says it, on the line of the lot that has come.
std::string waiting_for_price(u16 dbcur, const std::vector<Due>& all, u16 kind)
{
    std::set<std::string> names;
    for (const Due& due : all)
        if (const auto one = std::ranges::find(due.deliveries, UnitPrice(), &Delivery::price);
            due.waits_for_price(kind))
            names.insert(text_in(Record(rcred(dbcur, due.payee.name)), rec::name::full_name) + " (" +
                         text_in(Record(rcred(dbcur, due.contract)), po::number) + ", " +
                         seed::seed_text(dbcur, one->seed) + ")");
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "\rThe contract has no price yet: " : ", ") + name;
    return text;
}

void tell(const Run& run, bool has_checks, const std::string& waiting)
{
    const bool waits = run.is_owed && !has_checks, has_payments = has_checks || (!waits && run.later.empty());
    std::string text = run.paid ? std::to_string(run.paid) + (has_payments ? " payment" : " statement") +
                                      (run.paid == 1 ? " made." : "s made.")
                                : "Nobody was paid.";
    if (waits) text += "\rNo checks yet: the statements are on hold. Whoever may pay them does so on Checks.";
    if (run.had) text += "\r" + std::to_string(run.had) + " had been paid before.";
    if (run.is_broken_off) text += "\rThe others are still to be paid: F10 goes on with them.";
    for (const std::string& name : run.not_paid) text += "\rNot paid: " + name;
    for (const std::string& name : run.had_too_much)
        text += "\rHas had more than the crop is worth, and gets no check: " + name;
    text += waiting;
    if (!run.later.empty()) text += "\rNo check yet for those who are paid later: " + run.later;
    message(MSGF_NOTE, text.substr(0, 900).c_str());
}

}  // namespace

// Nobody says with which number they begin: with the next one of the bank account.
static void number_checks()
{
    constexpr u16 first_check = 41;
    SettleupStatic& b = block();
    b.next_check[0] = 0;
    if (is_indirt() && keeps_whole_numbers()) cpn(next_check().c_str(), b.next_check, 39);
    if (!is_indirt() && b.writes_checks && is_blank(text_of(first_check))) set(first_check, next_check().c_str());
}

// Nothing is paid to whom a hold is on, unless somebody may say so.
static void leave_out_held(u16 dbcur, std::vector<Due>& all)
{
    std::map<DMA, bool> is_dealt_with;
    for (const Due& due : all) {
        const Record name(is_dealt_with.contains(due.payee.name) ? nullptr : rcred(dbcur, due.payee.name));
        if (!name) continue;
        const Record vendor = linked(dbcur, name, rec::name::vendor);
        is_dealt_with[due.payee.name] =
            !vendor || trade::deals_despite_hold(vendor, text_in(name, rec::name::full_name));
    }
    std::erase_if(all, [&](const Due& due) { return !is_dealt_with[due.payee.name]; });
}

static std::string why_not_paid(u16 result)
{
    return result == has_changed ? ", whose deliveries have changed meanwhile"
                                 : since_locked(krt_locked_by(), "the contract, a load or its lot");
}

// Each is on file before the next one begins.
static Run pay_all(const Prompts& p, const std::vector<Due>& all, u16 kind, i64 fraction)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    Run run;
    reset_ctrlc();
    size_t done = 0;
    for (const Due& due : all) {
        show_mode(p.mode, ("Paying " + std::to_string(++done) + " of " + std::to_string(all.size()) + "...").c_str());
        if (ctrlc() && noyes(MSGF_BOX | MSGF_QUESTION, "\\^C interrupt - abort") & 0xFF) run.is_broken_off = true;
        if (run.is_broken_off) break;
        const OwnStep alone;  // else nobody is paid any more behind one who can't be
        const u16 result = pay_one(dbcur, due, kind, fraction);
        const std::string why = result ? why_not_paid(result) : "",
                          name = text_in(Record(rcred(dbcur, due.payee.name)), rec::name::full_name);
        if (!result) run.payees.insert(due.payee.name);
        if (result == was_paid)
            ++run.had;
        else if (result)
            run.not_paid.push_back(name + why);
        else if (due.left(kind, fraction) < 0)
            run.had_too_much.push_back(name);
        else if (++run.paid; due.left(kind, fraction) > 0) {
            if (is_paid_later(dbcur, due.contract, due.payee.name))
                run.later += (run.later.empty() ? "" : ", ") + name;
            else
                run.is_owed = true;
        }
    }
    reset_ctrlc();
    for (const DMA payee : run.payees) forget_left_out(dbcur, payee);
    return run;
}

// Checks, where there are any; else the statements. Answers whether there are checks.
static bool offer_to_print(PWS* pws)
{
    const bool has_checks = pws->s_hot_print[0];
    if (!has_checks) {
        cpn(block().first_statement, pws->s_hot_print, 99);
        cpn(block().last_statement, pws->e_hot_print, 99);
    }
    const u16 file = (has_checks ? gbl->cdfile : gbl->pifile)[pws->G_dbapl];
    pws->hot_print_type = pws->s_hot_print[0] ? u16(HOT_DOCUMENT | file << 8) : u16(0);
    return has_checks;
}

void pay_due()
{
    PWS* const pws = krt_pws();
    const Prompts p = prompts();
    if (is_unclear(p)) return;
    const u16 dbcur = pws->G_dbapl, kind = wanted_kind(p);
    const i64 fraction = wanted_fraction(p, kind);
    for (const u16 at : is_indirt() ? std::array<u16, 2>{44, 45} : std::array<u16, 2>{39, 40}) {
        const u16 day = dttos(text_of(at));
        if (!day) return void(message(MSGF_NOTE, "The dates of statement and check are missing"));
        if (!day_allows_run(day, "Payment date", "file")) return go_to(pws, at);
    }
    const std::map<Line, Listed> seen = listed(p);
    if (seen.empty()) return void(message(MSGF_NOTE, "Nobody is marked. F5 lists who is to be paid."));
    const auto was_marked = [&](const Line& line) { return seen.contains(line) && seen.at(line).is_marked; };
    const auto was_taken_out = [&](const Line& line) { return seen.contains(line) && !seen.at(line).is_marked; };
    std::vector<Due> all = fill_list(p);  // as they stand now
    take_out(p, std::not_fn(was_marked));
    const std::string waiting = waiting_for_price(dbcur, all, kind);
    std::erase_if(all, [&](const Due& due) { return !was_marked({due.payee.name, due.contract, due.receiver}); });
    if (!is_as_seen(p, seen)) {
        fill_list(p);
        take_out(p, was_taken_out);
        return void(message(MSGF_NOTE, all.empty()
                                           ? "Nothing is left to pay them: they were paid meanwhile, or their loads "
                                             "are void.\rThe list tells who is left."
                                           : "What they get has changed since it was listed, and nobody was "
                                             "paid.\rF10 pays what the list says now."));
    }
    std::erase_if(all, [&](const Due& due) { return gets_nothing(due, kind, fraction); });
    if (all.empty())
        return void(
            message(MSGF_NOTE, ((is_advance(kind) && waiting.empty() ? "Nobody is marked who gets anything."
                                                                       "\rA higher \"Of the value %\" pays more."
                                                                     : "Nobody is marked who gets anything.") +
                                waiting)
                                   .c_str()));
    leave_out_held(dbcur, all);
    if (all.empty()) return;
    std::ranges::stable_partition(all, [&](const Due& due) { return due.left(kind, fraction) < 0; });
    pws->s_hot_print[0] = pws->e_hot_print[0] = block().first_statement[0] = block().last_statement[0] = 0;
    number_checks();
    const Run run = pay_all(p, all, kind, fraction);
    const bool has_checks = offer_to_print(pws);
    krt_end_read();
    fill_list(p);
    take_out(p, was_taken_out);
    const u16 last = std::max<u16>(fdlin(nullptr, p.payee), 1);
    if (pws->G_fldlin > last) go_to(pws, p.paid, last);  // whose line the cursor was on has gone
    tell(run, has_checks, waiting);
}

void leave_payments() { leave_screen(krt_pws()); }

}  // namespace settleup
