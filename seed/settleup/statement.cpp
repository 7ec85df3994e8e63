// What a grower gets, line by line: the value of his seed, what of it is paid now, and what is held back.
#include "statement.h"
#include <set>
#include "../../document/making.h"
#include "../../trade/seed/later_costs.h"
#include "../../trade/goods.h"
#include "../../trade/seed/varieties.h"
#include "day_texts.h"
#include "on_file.h"
#include "rec/ap.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/payreq.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace settleup
{

using namespace document;
using trade::quantity_text;
namespace po = rec::seed_po;
namespace pi = rec::seed_pi;
namespace pr = rec::payreq;

// ---- What was asked for

bool is_given(MMD* request, int field, u16 line)
{
    const uchar first = fdget(request, field, line)[0];
    return first && first < 128;
}

bool keeps_whole_numbers() { return QuenvaleClient("HALSTRO"); }

i64 decimals_given(MMD* request, int field, u16 line)
{
    if (keeps_whole_numbers()) return s8btd(fdget(request, field, line));
    return is_given(request, field, line) ? i64(trade::quantity_in(fdget(request, field, line))) : 0;
}

i64 cents_given(MMD* request, int field)
{
    const i64 given = decimals_given(request, field);
    return keeps_whole_numbers() ? given : share(given, 1, 100);
}

std::vector<Delivery> deliveries_in(const Payment& p)
{
    std::vector<Delivery> all;
    for (u16 line = 1; line <= rllin(p.request, pr::variety); ++line) {
        Delivery one{.seed = {rlget(p.request, pr::variety, line), rlget(p.request, pr::lot, line)}};
        if (!one.seed.variety) continue;
        one.quantity = Quantity(decimals_given(p.request, pr::quantity, line));
        one.priced = Quantity(decimals_given(p.request, pr::priced_quantity, line));
        one.price = UnitPrice(decimals_given(p.request, pr::price, line));
        if (is_given(p.request, pr::unit, line))
            one.in = {fdget(p.request, pr::unit, line)[0], text_in(p.request, pr::package, line)};
        else if (!keeps_whole_numbers())
            one.in = {measure_of({one.seed.variety, one.seed.lot}).unit, ""};
        else if (is_priced_by_ton(p.dbcur, one.seed))
            one.a_price = pounds_a_ton;
        one.has_price = one.price != 0;
        if (!one.has_price) one.price = price_agreed(p.dbcur, p.contract, one);
        all.push_back(one);
    }
    return all;
}

// The part of its value that an advance pays; 10,000 = all.
i64 fraction_of(const Payment& p)
{
    constexpr i64 whole = 10000;
    if (!is_advance(p.kind)) return whole;
    uchar text[100];
    i64 fraction = decimals_given(p.request, pr::advance);
    if (!fraction) fraction = trade::decimals_in(get_pref(nullptr, -1, "ADVANCEPERCENT", text)) / 100;
    if (!fraction) return 7500;
    return fraction > whole ? fraction / 100 : fraction;
}

// ---- Head

std::string shown_day(u16 day)
{
    const std::string digits(ctext(stodt2000(day)).line());
    return digits.size() < 8 ? digits : digits.substr(0, 2) + "/" + digits.substr(2, 2) + "/" + digits.substr(4);
}

static const char* title_of(u16 kind)
{
    return kind == harvest_advance  ? "Harvest Advance"
           : kind == second_advance ? "Second Advance"
           : kind == third_advance  ? "Third Advance"
                                    : "Final Settlement";
}

static std::string capitals(const std::string& text)
{
    uchar plain[1000];
    return reinterpret_cast<char*>(ucl(cpn(text.c_str(), plain, 999)));
}

// A title of the clerk's own stands behind the usual one, by which a payment is known.
std::string title_for(u16 kind, const std::string& typed)
{
    const std::string usual = title_of(kind);
    if (typed.empty()) return usual;
    const std::string known = capitals(typed);
    for (const u16 any : {harvest_advance, second_advance, third_advance, members_settlement})
        if (known.starts_with(capitals(title_of(any)))) return typed;
    return usual + ", " + typed;
}

static std::string on_prompt(const Payment& p, u16 on_indirt, u16 elsewhere)
{
    return text_in(nullptr, p.on_indirt ? on_indirt : elsewhere);
}
u16 invoice_day(const Payment& p) { return dttos(on_prompt(p, 44, 39).c_str()); }
std::string typed_title(const Payment& p) { return on_prompt(p, 47, 43); }

// The next time that his day of payment comes: "0115" and "1/15" are January 15. Without one it is the first of January.
u16 day_of_payment(const std::string& month_and_day, u16 from)
{
    const char* const sign = month_and_day.find_first_of("/-") == std::string::npos ? "" : "/";
    const auto day_in = [&](int year) {
        const u16 day = dttos((month_and_day + sign + std::to_string(year)).c_str());
        return day ? day : dttos(("0101" + std::to_string(year)).c_str());
    };
    const int year = year_of(from);
    const u16 day = day_in(year);
    return day >= from ? day : day_in(year + 1);
}

// A contract that doesn't say it is for the year in which its first load came.
static i32 year_harvested(u16 dbcur, MMD* contract)
{
    if (const i32 typed = sbtol(fdget(contract, po::crop_year, 1))) return typed;
    u16 first = 0;
    for (const DMA address : receivers_of(dbcur, contract->MMD_RCD->RCD_mlDMA)) {
        const Record receiver(rcredf(dbcur, address, rec::process::file));
        const u16 day = receiver && seed::brings_crop(receiver) ? fixget<u16>(receiver, rec::process::date) : u16(0);
        if (day && (!first || day < first)) first = day;
    }
    return first ? year_of(first) : 0;
}

// The next year is the one behind his crop's: who is paid after his day in it has waited already.
bool is_deferred(u16 dbcur, DMA contract, DMA payee, u16 day)
{
    const Record order(rcredf(dbcur, contract, po::file)), name(rcredf(dbcur, payee, rec::name::file));
    const auto waits = [payee](const seed::GrowerShare& one) {
        return one.name == payee && one.flags & po::f_deferred;
    };
    if (!order || std::ranges::none_of(seed::growers_on(order), waits)) return false;
    const i32 crop_year = year_harvested(dbcur, order);
    const Record vendor = name ? linked(dbcur, name, rec::name::vendor) : Record();
    const std::string terms = vendor ? text_in(vendor, rec::ap::da) : "";
    return !crop_year || day < day_of_payment(terms, dttos(("0101" + std::to_string(crop_year + 1)).c_str()));
}

void Statement::put_head(const std::string& title, const std::string& due_text)
{
    fdput(record_, pi::description, 1, title.c_str());
    std::string type = p_.payee.is(po::f_member) ? "Type: member, " : "Type: non-member, ";
    type += p_.payee.is(po::f_grower) ? "grower, " : "landlord, ";
    type += p_.deferred ? "pmt deferred to " : due_text.empty() ? "pmt due now" : "pmt due now ";
    fdput(record_, pi::description, 2, (type + due_text).c_str());
}

void Statement::put_terms()
{
    const Record name(rcredf(p_.dbcur, p_.payee.name, rec::name::file));
    const Record vendor = name ? linked(p_.dbcur, name, rec::name::vendor) : Record();
    std::string terms = vendor ? text_in(vendor, rec::ap::da) : "", due_text;
    if (const DMA own = vendor ? krt_link_on_file(vendor, rec::ap::payable_account, 1) : 0) {
        owed_.gl = own;
        owed_.pc1 = rlget(vendor, rec::ap::payable_account, 2);
    }
    u16 due = made_.day;
    if (p_.deferred) {
        due = day_of_payment(terms, made_.day);
        terms = "NET " + std::to_string(due - made_.day + 10);
        due_text = shown_day(due);
    } else if (p_.kind == members_settlement && p_.payee.is(po::f_member)) {
        due_text = shown_day(made_.day);
    } else {
        terms = "NET 30";
    }
    put_head(made_.title, due_text);
    fdput(record_, pi::terms, 1, terms.c_str());
    fixput<u16>(record_, pi::due, due);
    const bool by_receiver = p_.receiver && QuenvaleClient("TARNEW");
    fixput<u16>(record_, pi::received_on, by_receiver ? fixget<u16>(p_.receiver, rec::process::date) : made_.day);
}

// ---- Lines

// One client has accounts of his own for it.
void Statement::take_clients_accounts()
{
    if (!QuenvaleClient("ZLM")) return;
    defaccount("2110", &accounts_[p_.kind == members_settlement ? reserve : inventory]);
    defaccount("1310", &clients_stock_);
}

Statement::Statement(const Payment& p, Making& making) : p_(p), had_(p.dbcur, p.contract), record_(making.record())
{
    std::ranges::copy(block().account, accounts_.begin());
    take_clients_accounts();
    owed_ = accounts_[owed];
    made_.day = invoice_day(p);
    made_.title = title_for(p.kind, typed_title(p));
    const std::string centre = p.receiver ? text_in(p.receiver, rec::process::place) : "";
    GL account{};
    if (centre.starts_with('.') && (defaccount(centre.c_str(), &account), account.pc1)) default_centre_ = account.pc1;
}

GL Statement::with_centre(GL account) const
{
    if (!account.pc1) account.pc1 = default_centre_;
    return account;
}

u16 Statement::line(const Item& item, i64 cents, const GL& account)
{
    ++last_;
    fdput(record_, pi::ordered, last_, quantity_text(item.quantity).c_str());
    fdput(record_, pi::received, last_, quantity_text(item.priced ? item.priced : item.quantity).c_str());
    fdput(record_, pi::unit_price, last_, std::to_string(item.price).c_str());
    fdput(record_, pi::description, last_, item.text.c_str());
    map_.add(record_, pi::entry, last_, cents, with_centre(account));
    return last_;
}

u16 Statement::line_of(const Seed& seed, const Item& item, i64 cents)
{
    const u16 at = line(item, cents, stock_account(seed));
    rlput(record_, pi::order, at, p_.contract->MMD_RCD->RCD_mlDMA);
    rlput(record_, pi::variety, at, seed.variety);
    rlput(record_, pi::lot, at, seed.lot);
    return at;
}

u16 Statement::amount(const std::string& text, i64 cents, const GL& account)
{
    return line({one_piece, 0, price_of_one(cents, one_piece), text}, cents, account);
}

GL Statement::stock_account(const Seed& seed) const
{
    if (clients_stock_.gl) return clients_stock_;
    const GL own = own_account_of(p_.dbcur, seed, SeedAccount::stock);
    return own.gl ? own : accounts_[inventory];
}

// His statements for the same loads.
std::vector<seed::GrowersStatement> Statement::earlier() const
{
    std::vector<seed::GrowersStatement> all = seed::statements_on(p_.dbcur, p_.contract, p_.payee.name);
    const DMA own = p_.receiver ? p_.receiver->MMD_RCD->RCD_mlDMA : 0;
    std::erase_if(all, [&](const seed::GrowersStatement& one) {
        return own && (one.receiver != own || one.kind == p_.kind);  // of this kind only his other parts have one
    });
    return all;
}

i64 sum_of(const Against& amounts)
{
    i64 sum = 0;
    for (const Standing& one : amounts) sum += one.cents;
    return sum;
}

void add_to(Against& amounts, const Standing& more)
{
    if (!more.cents) return;
    const auto key = [](const Standing& one) {
        return std::pair(std::bit_cast<std::array<DMA, 6>>(one.account), one.name);
    };
    const auto known = std::ranges::find(amounts, key(more), key);
    if (known == amounts.end()) return amounts.push_back(more);
    known->cents += more.cents;
}

static i64 worth_in(const std::vector<SeedMove>& lines, const Seed& seed)
{
    i64 sum = 0;
    for (const SeedMove& line : lines)
        if (line.seed.lot == seed.lot && line.seed.variety == seed.variety)
            for (const i64 element : line.done.worth) sum += element;
    return sum;
}

// All of a receiver's entry stands in the balance of one grower, also what is his landlord's.
static DMA name_posted(u16 dbcur, MMD* receiver)
{
    const Record document = linked(dbcur, receiver, rec::process::gj),
                 entry = document ? entry_of(dbcur, document) : Record();
    return entry ? rlget(entry, rec::tj::name, 1) : 0;
}

// What the receivers and his earlier statements have brought of his part, by the accounts against which it stands. His
// first statement for a receiver takes that off the receiver's own account.
Against Statement::worth_before(const Seed& seed) const
{
    const GL held = with_centre(accounts_[reserve]);
    Against before;
    std::set<DMA> taken_off;
    i64 stated = 0;
    for (const seed::GrowersStatement& one : earlier()) {
        taken_off.insert(one.paid_for.begin(), one.paid_for.end());
        if (const Record statement(rcredf(p_.dbcur, one.address, pi::file)); statement)
            stated += worth_in(seed_on(statement, seed_bought), seed);
    }
    const DMA contract = p_.contract->MMD_RCD->RCD_mlDMA;
    for (const DMA address :
         p_.receiver ? std::vector<DMA>{p_.receiver->MMD_RCD->RCD_mlDMA} : receivers_of(p_.dbcur, contract)) {
        const Record receiver(rcredf(p_.dbcur, address, rec::process::file));
        for (const SeedMove& load : receiver ? loads_on(receiver, contract) : std::vector<SeedMove>()) {
            if (load.seed.lot != seed.lot || load.seed.variety != seed.variety) continue;
            const GL own = seed::account_in(receiver, rec::process::out_offset, load.of.line);
            const seed::Had had = had_.of(p_.payee.name, address, seed.lot);
            const i64 worth =  // of all its lines; who stands twice on the contract has a statement for each
                load.of.line == had.line ? share(had.cost_left, p_.payee.share(), had.shares) : 0;
            if (!own.gl || taken_off.contains(address)) {
                add_to(before, {held, worth});
                continue;
            }
            const DMA name = name_posted(p_.dbcur, receiver);
            add_to(before, {own, worth, name == p_.payee.name ? 0 : name});
        }
    }
    if (stated) before.push_back({held, stated});
    return before;
}

// Seed is worth what growers get for it. Part of that has come with it already: so much leaves the account again.
bool Statement::bring_worth(u16 at, const Delivery& delivery, i64 value)
{
    const Seed& seed = delivery.seed;
    const Against against = worth_before(seed);
    SeedMove move{.seed = seed,
                  .quantity = Quantity(p_.payee.part(delivery.quantity)),
                  .measure = delivery.in,
                  .posted = value - sum_of(against),
                  .shares = {1},  // the price, also where only its treatment has cost anything
                  .stays = true};
    if (!move_seed(p_.dbcur, move)) return false;
    moves_.resize(at);
    moves_[at - 1u] = move;
    if (!against.empty()) variances_.push_back({at, against, stock_account(seed)});
    return true;
}

// A load may be put right since: what earlier statements have brought to a lot into which nothing came leaves it again.
bool Statement::withdraw_worth()
{
    if (p_.receiver) return true;  // his first payment for it
    std::set<std::pair<DMA, DMA>> came, stated;
    const DMA contract = p_.contract->MMD_RCD->RCD_mlDMA;
    for (const DMA address : receivers_of(p_.dbcur, contract))
        if (const Record receiver(rcredf(p_.dbcur, address, rec::process::file)); receiver)
            for (const SeedMove& load : loads_on(receiver, contract)) came.emplace(load.seed.variety, load.seed.lot);
    for (const seed::GrowersStatement& one : seed::statements_on(p_.dbcur, p_.contract, p_.payee.name))
        if (const Record statement(rcredf(p_.dbcur, one.address, pi::file)); statement)
            for (const SeedMove& line : seed_on(statement, seed_bought))
                if (line.seed.lot && !came.contains({line.seed.variety, line.seed.lot}))
                    stated.emplace(line.seed.variety, line.seed.lot);
    return std::ranges::all_of(stated, [this](const auto& gone) {
        const Seed seed{gone.first, gone.second};
        if (!sum_of(worth_before(seed))) return true;
        const Record lot(rcredf(p_.dbcur, seed.lot, rec::lot::file));
        const std::string name = lot ? "Nothing came into lot " + text_in(lot, rec::lot::number) : "Load corrected";
        return bring_worth(line_of(seed, {0, 0, 0, name}, 0), {.seed = seed}, 0);
    });
}

static std::string without_zeros(std::string text)
{
    if (text.find('.') == text.npos) return text;
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text;
}

std::string percent_text(i64 hundredths)
{
    std::string digits = std::to_string(hundredths);
    digits.insert(0, size_t(std::max(3 - int(digits.size()), 0)), '0');
    digits.insert(digits.size() - 2, ".");
    return digits + "%";
}

static std::pair<std::string, std::string> words_for(const Measure& in)
{
    if (in.unit == 'L') return {"Lb", "pounds"};
    if (in.unit == 'B') return {"Bu", "bushels"};
    const std::string name = in.package.empty() ? std::string(1, char(in.unit)) : in.package;
    return {name, "x " + name};
}

bool Statement::add_delivery(const Delivery& one)
{
    const Record lot(rcredf(p_.dbcur, one.seed.lot, rec::lot::file));
    const auto [unit, units] = words_for(one.in);
    const Quantity counted = one.priced ? one.priced : one.quantity;
    const Quantity quantity(p_.payee.part(one.quantity)), priced(p_.payee.part(counted));
    const i64 value = p_.payee.part(price_of_all(one.price, counted));
    const std::string text = (p_.payee.is(po::f_contract_price) ? "Total contract price: $" : "Total pool price: $") +
                             without_zeros(quantity_text(one.price)) + " per " + unit +
                             ", share: " + percent_text(p_.payee.share()) + " of " + quantity_text(counted) + " " +
                             units;
    const u16 at = line_of(one.seed, {quantity, priced, one.price, text}, value);
    fdput(record_, pi::unit, at, std::string(1, char(one.in.unit)).c_str());
    fdput(record_, pi::package, at, seed::package_of(p_.dbcur, lot).c_str());
    if (!one.in.package.empty()) fdput(record_, pi::package, at, one.in.package.c_str());
    if (!bring_worth(at, one, value)) return false;
    if (one.priced) return true;  // it is paid as it stands

    amount("To inventory", -value, accounts_[reserve]);
    add_stock_seed();
    add_cleaning(one);
    const i64 fraction = fraction_of(p_);
    const std::string what = !is_advance(p_.kind) ? "Settlement"
                             : one.has_price      ? "Advance"
                                                  : "Advance of " + std::to_string(share(fraction, 1, 100)) + "%";
    i64 paid = p_.payee.part(share(price_of_all(one.price, counted), fraction, 10000));
    if (clients_stock_.gl) paid += share(cents_given(p_.request, pr::seedstock_value), fraction, 10000);
    const Quantity sown(is_given(p_.request, pr::seedstock_value) ? decimals_given(p_.request, pr::seedstock_pounds)
                                                                  : 0);
    line({quantity - sown, priced - sown, UnitPrice(share(one.price, fraction, 10000)), what}, paid,
         accounts_[reserve]);
    return true;
}

// What he sowed was ours: it stands on his account until the crop is paid.
void Statement::add_stock_seed()
{
    if (!is_given(p_.request, pr::seedstock_value) || has_stock_seed_) return;
    has_stock_seed_ = true;
    const i64 value = cents_given(p_.request, pr::seedstock_value);
    const std::string pounds = quantity_text(decimals_given(p_.request, pr::seedstock_pounds));
    const bool first = p_.kind == harvest_advance;
    amount("Less " + pounds + " Lbs seedstock", value, first ? owed_ : accounts_[reserve]);
    amount("", -value, first ? accounts_[stock_seed_adjusted] : owed_);
}

void Statement::add_cleaning(const Delivery& one)
{
    const i64 cleaned = decimals_given(p_.request, pr::cleaned_quantity);
    const Quantity lost(cleaned ? decimals_given(p_.request, pr::quantity) - cleaned : 0);
    if (!lost || has_cleaning_) return;
    has_cleaning_ = true;
    const i64 value = p_.payee.part(price_of_all(one.price, lost));
    amount("Cleaning adjustment", value, accounts_[reserve]);
    amount("", -value, accounts_[stock_seed]);
}

// What receivers have charged him comes off the accounts on which he owes it.
void Statement::add_milling(const GL& otherwise)
{
    MMD* const request = p_.request;
    const auto charge = [this](i64 cents, const GL& account) { amount(charges_taken, -cents, account); };
    const u16 last = rllin(request, pr::charge_account);
    for (u16 line = 1; line <= last; ++line)
        charge(s8btd(fdget(request, pr::charge, line)), seed::account_in(request, pr::charge_account, line));
    if (!last && is_given(request, pr::milling)) charge(cents_given(request, pr::milling), otherwise);
}

void Statement::add_deductions(bool was_advanced)
{
    MMD* const request = p_.request;
    const GL& held = accounts_[reserve];
    if (was_advanced && is_given(request, pr::paid_to_date))
        amount("Less payments to date", -cents_given(request, pr::paid_to_date), held);
    add_milling(fdget(request, pr::charged, 1)[0] == 'Y' ? accounts_[due_from_growers] : held);
    if (is_given(request, pr::culls)) {
        const Quantity quantity(decimals_given(request, pr::culls));
        const UnitPrice price(decimals_given(request, pr::culls_price));
        line({quantity, 0, price, "Salable Culls"}, price_of_all(price, quantity), held);
    }
    if (is_given(request, pr::checkoff)) amount("Less WCRB Checkoff", -cents_given(request, pr::checkoff), held);
}

// ---- All of it

std::string Statement::contract_text(const Delivery& first) const
{
    const Record variety(rcredf(p_.dbcur, first.seed.variety, rec::variety::file)),
        lot(rcredf(p_.dbcur, first.seed.lot, rec::lot::file));
    std::string text = "Contract: " + text_in(p_.contract, po::number) + ", ";
    if (p_.receiver) text += "Receiver: " + text_in(p_.receiver, rec::process::number) + ", ";
    if (variety) text += text_in(variety, rec::variety::name);
    if (lot) text += ", Lot: " + text_in(lot, rec::lot::number);
    return text;
}

bool Statement::fill()
{
    const std::vector<Delivery> all = deliveries_in(p_);
    if (all.empty()) {
        message(MSGF_NOTE, "Nothing was delivered");
        return false;
    }
    put_terms();
    made_.text = contract_text(all.front());
    fdput(record_, pi::description, 3, made_.text.c_str());
    for (const Delivery& one : all)
        if (!add_delivery(one)) return false;
    add_deductions(!all.back().priced);
    return withdraw_worth();
}

void Statement::keep_variances()
{
    for (const Variance& one : variances_) {
        map_.add(record_, pi::variance_offset, one.line, -sum_of(one.against), with_centre(one.stock));
        for (bool is_first = true; const auto& [account, cents, name] : one.against) {
            const u16 posted = map_.add(cents, account, name);
            if (std::exchange(is_first, false))
                fdput(record_, pi::variance_entry, one.line, std::to_string(posted).c_str());
        }
    }
    store_seed(record_, seed_bought, moves_);
}

Made Statement::made(DMA address, const std::string& number)
{
    made_.statement = address;
    made_.number = number;
    made_.account = owed_;
    return made_;
}

void Statement::finish()
{
    keep_variances();
    made_.owes = map_.sum();
    map_.add(record_, pi::total_entry, 1, -made_.owes, with_centre(owed_));
    fixput<u16>(record_, pi::status, pi::f_hold);
    if (is_advance(p_.kind)) fixput<u16>(record_, pi::status_high, 0x8000);
    fdput(record_, pi::paid_as, 1, std::to_string(p_.kind).c_str());
    if (p_.receiver) rlput(record_, pi::receiver, 1, p_.receiver->MMD_RCD->RCD_mlDMA);
    for (u16 line = 1; const DMA one : receivers_paid()) rlput(record_, pi::paid_for, line++, one);
}

// An advance leaves out loads for which the contract has no price yet.
std::vector<DMA> Statement::receivers_paid() const
{
    if (p_.receiver) return {p_.receiver->MMD_RCD->RCD_mlDMA};
    const DMA contract = p_.contract->MMD_RCD->RCD_mlDMA;
    std::vector<DMA> all = receivers_of(p_.dbcur, contract);
    const auto is_billed = [&](DMA one) { return had_.of(p_.payee.name, one).is_billed(); };
    if (!std::ranges::all_of(all, is_billed)) std::erase_if(all, is_billed);  // else it takes off what he was advanced
    if (!is_advance(p_.kind)) return all;
    const std::set<DMA> varieties = seed::links_in(p_.request, pr::variety);
    std::erase_if(all, [&](DMA address) {
        const Record receiver(rcred(p_.dbcur, address));
        return std::ranges::none_of(loads_on(receiver, contract),
                                    [&](const SeedMove& load) { return varieties.contains(load.seed.variety); });
    });
    return all;
}

// Whose worth it may change: those that it pays for, and others into which nothing has come after all.
static std::vector<SeedMove> lots_behind(const Payment& p)
{
    std::vector<SeedMove> lots;
    for (const Delivery& one : deliveries_in(p)) lots.push_back({.seed = one.seed, .stays = true});
    for (const seed::GrowersStatement& one : seed::statements_on(p.dbcur, p.contract, p.payee.name))
        if (const Record statement(rcredf(p.dbcur, one.address, pi::file)); statement)
            for (const SeedMove& line : seed_on(statement, seed_bought))
                lots.push_back({.seed = line.seed, .stays = true});
    return lots;
}

Made make_statement(const Payment& p)
{
    Making making(p.dbcur, places::purchase_invoices);
    making.write();
    seed::LaterCosts later(p.dbcur, making.record(), nullptr, lots_behind(p));
    const std::unique_ptr<Statement> own =
        keeps_whole_numbers() ? std::make_unique<HalstroStatement>(p, making) : std::make_unique<Statement>(p, making);
    Statement& statement = *own;
    if (!statement.fill()) return {};
    statement.finish();
    add_fund_lines(p.dbcur, statement.map(), block().company, making.record());
    remember_loads(p.dbcur, making.record(), p.payee.name);
    if (!making.post(statement.map(), {p.dbcur, statement.day(), TJ_PURCHASE, p.payee.name, 0}) ||
        !later.settle(making.record()) || !making.keep())
        return {};
    rladdb(p.contract, po::documents, 1, making.address());
    if (!rcwrt(p.dbcur, p.contract)) return {};
    return statement.made(making.address(), making.number());
}

}  // namespace settleup
