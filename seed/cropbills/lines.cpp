// Lines of seed that is bought: how much came, what it costs beside the standard, its taxes and accounts.
#include "cropbills.h"
#include <cmath>
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/payments.h"
#include "../../trade/seed/seasons.h"
#include "../../trade/seed/varieties.h"
#include "plain_text.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/lot.h"
#include "rec/seed_po.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace cropbills
{

using namespace document;
using trade::quantity_in;
using trade::quantity_text;

constexpr i64 hundred_percent = 1000000;  // rates have 4 decimals

static bool is_empty(u16 prompt, u16 line) { return !on_screen(prompt) || is_blank(text_of(prompt, line)); }

static bool has_code(MMD* variety, const char* codes)
{
    return variety && CheckFlagString(fdget(variety, rec::variety::codes, 1), codes);
}

// ---- What a line comes to

// Nothing typed means one piece, but none where something was ordered.
Quantity SeedBill::counted(u16 line) const
{
    if (!is_blank(text_of(p_.p_QR, line))) return quantity_in(text_of(p_.p_QR, line));
    return is_blank(text_of(p_.p_QO, line)) ? one_piece : Quantity();
}

// Who has typed what all of it comes to pays that, however it is counted.
void SeedBill::show_cost(u16 line, UnitPrice cost)
{
    put_exact_price(p_.p_UP, line, cost);
    StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_UP, line);
    if (!was_typed(p_.p_AM, line)) set_line(p_.p_AM, line, "");
    show_amount(line);
}

// Whichever of price and amount stands there, the other follows. What a price comes to in cents doesn't tell it anew: of
// one pound at 2.2345 only 2.23 would be left, for all that are counted then.
void SeedBill::show_amount(u16 line)
{
    const Quantity quantity = counted(line);
    take_sign(p_.p_AM, p_.p_UP, line, quantity);
    const i64 amount = cents_at(p_.p_AM, line);
    const bool follows = !is_empty(p_.p_UP, line) && amount == amount_of(p_.p_UP, line, quantity);
    if (amount && quantity && !follows) {
        put_price_for(p_.p_UP, line, amount, quantity);
    } else if (is_empty(p_.p_UP, line)) {
        set_line(p_.p_AM, line, "");
    } else {
        put_cents(p_.p_AM, line, amount_of(p_.p_UP, line, quantity));
        note_proposed(p_.p_AM, line);
    }
    const u16 day = dttos(text_of(p_.p_DT));
    for (const u16 column : {p_.p_UP, p_.p_AM}) StoreBasePrompt(dbcur, day, column, line);
    show_tax(line);
}

// ---- Taxes

// Seed that an order brings has the same one as where it is typed.
i64 SeedBill::tax_rate(u16 line) const
{
    const Record variety = seed::stocked_variety(dbcur, rlget(nullptr, p_.p_IN, line));
    if (!variety) return own_.rates.words;
    const i64 own = fixget<i32>(variety, rec::variety::tax_rate);
    return own ? own : has_code(variety, "NSD") ? own_.rates.other_goods : own_.rates.seed;
}

void SeedBill::show_tax(u16 line)
{
    if (!own_.has_taxes || !on_screen(p_.p_RA) || !on_screen(p_.p_TX)) return;
    if (is_empty(p_.p_RA, line) && !is_empty(p_.p_UP, line))
        set_line(p_.p_RA, line, std::to_string(tax_rate(line)).c_str());
    put_cents(p_.p_TX, line, share(cents_at(p_.p_AM, line), s8btd(text_of(p_.p_RA, line)), hundred_percent));
    StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_TX, line);
}

// ---- Accounts

bool SeedBill::is_free(u16 line) const { return flags_of(line) & f_free; }

// Words are an expense: what stands on the account of the stock, is there. So is seed that costs its lot nothing: who sells it
// takes no cost from there.
GL SeedBill::usual_account(u16 line) const
{
    const Seed seed = seed::linked_seed(p_.p_IN, line);
    if (seed.variety && is_free(line)) return account_of(dbcur, seed, SeedAccount::cost);
    if (seed.variety) {
        const GL own = own_account_of(dbcur, seed, SeedAccount::stock);
        return own.gl ? own : own_.stock;
    }
    const bool is_stock = account_type(dbcur, own_.line_account.gl) & rec::gl::f_inventory;
    return is_stock ? company_account(own_.company_defaults, rec::company::l_expense) : own_.line_account;
}

void SeedBill::test_account(u16 line)
{
    const DMA account = rlget(nullptr, p_.p_AC, line);
    if (!account || QuenvaleClient("STELLHOFF")) return;
    const Record variety = seed::stocked_variety(dbcur, rlget(nullptr, p_.p_IN, line));
    const bool is_stocked = variety && !has_code(variety, "NDP") && !is_free(line);
    const bool is_inventory = account_type(dbcur, account) & rec::gl::f_inventory;
    if (is_stocked == is_inventory) return;
    message(MSGF_TIMED, is_stocked ? "G/L account must be INVENTORY" : "G/L account can't be INVENTORY");
}

void SeedBill::enter_flags()
{
    if (pws->G_prompt == p_.p_RV) return enter_receivers();
    const u16 column = pws->G_prompt, own = column == p_.p_LC ? pws->G_fldlin : u16(0);
    if (!own) document::enter_flags(*this);
    if (is_looked_for(*this) || change_refused(*this)) return;
    const u32 changed = btflag(pws->G_old_kout) ^ btflag(text_of(column, own));
    for (u16 line = own ? own : u16(1), last = own ? own : lines(); line <= last; ++line) {
        if (changed & (seed::f_not_here | f_elements)) show_variance(line);
        if (!(changed & f_free)) continue;
        const Seed seed = seed::linked_seed(p_.p_IN, line);
        const GL shown = account_at(p_.p_AC, line),
                 before = account_of(dbcur, seed, is_free(line) ? SeedAccount::stock : SeedAccount::cost);
        if (!seed.variety || !shown.gl) continue;
        if (is_proposal(p_.p_AC, line, account_text(shown) == account_text(before))) {
            set_account(p_.p_AC, line, {});
            propose_account(p_.p_AC, line, usual_account(line));
            stay_with_job(p_.p_AC, line, shown.job);
        }
        test_account(line);
    }
}

// ---- What it costs beside the standard

i64 standard_cost(u16 dbcur, const Seed& seed)
{
    if (double standard = 0; seed.lot)
        return GetStandardCost(seed.variety, seed.lot, &standard) ? std::llround(standard * 10000) : 0;
    const Record variety = seed::stocked_variety(dbcur, seed.variety);
    return variety ? s8btd(fdget(variety, rec::variety::standard_cost, 1)) : 0;
}

i64 SeedBill::in_stock(u16 line) const
{
    return converted(seed::linked_seed(p_.p_IN, line), counted(line), quantity_measure(line), {}).value_or(0);
}

// Which one it is as it was filed last; typed anew in place of one of the same seed, it is that. 0: it is new.
u16 SeedBill::line_before(u16 line) const
{
    if (const u16 own = line_on_file(p_.p_IN, line)) return own;
    MMD* const bill = filed_last();
    return bill ? trade::filed_line(bill, {pi::variety, pi::lot}, p_.p_IN, line) : u16(0);
}

// What was filed in words alone, as freight, is new to the lot that is typed there.
bool SeedBill::had_seed(u16 line) const
{
    const u16 own = line_before(line);
    return own && rlget(filed_last(), pi::variety, own);
}

DMA SeedBill::stock_on(u16 line) const { return seed::stock_of(dbcur, seed::linked_seed(p_.p_IN, line)); }

u32 SeedBill::flags_of(u16 line) const { return typed_status(*this) | btflag(text_of(p_.p_LC, line)); }

// As freight is: the seed is in stock, at its cost, and this isn't its price.
bool SeedBill::is_money_alone(u16 line) const
{
    const u32 flags = flags_of(line);
    return flags & seed::f_not_here && flags & f_elements && !(flags & seed::f_received);
}

void SeedBill::show_variance(u16 line)
{
    show_variance(line, is_received(line) ? received(stock_on(line)).lines[line] : seed::Billed());
}

// Also what it had cost when it came: its lot isn't charged with that a second time.
void SeedBill::show_variance(u16 line, const seed::Billed& received)
{
    const Seed seed = seed::linked_seed(p_.p_IN, line);
    const bool has_standard = seed.variety && !is_empty(p_.p_UP, line) && !is_money_alone(line);
    const UnitPrice standard(has_standard ? standard_cost(dbcur, seed) : 0);
    const auto converted_cost =
        standard ? cost_in(seed, standard, measure_of({seed.variety, 0}), measure_on(line)) : std::nullopt;
    i64 cost = converted_cost.value_or(UnitPrice());
    if (const i64 factor = pure_live(line)) cost = share(cost, 10000, factor);
    const bool is_foreign = pws->G_6control & GC6_FOREIGN_CURRENCY;
    const i64 price = is_foreign ? s8btd(text_of(u16(p_.p_UP + 1), line)) : price_at(p_.p_UP, line);
    const i64 came_at = received.cents();
    const i64 variance = (cost ? price - cost : 0) + (came_at ? price_of_one(came_at, counted(line)) : UnitPrice());
    set_line(p_.p_SC, line, variance ? std::to_string(variance).c_str() : "");
    set_account(p_.p_VG, line,
                !variance ? GL{}
                : came_at ? received.against
                          : seed::variance_account(own_.company_defaults));
}

// As often as it is filed it stays the same, whatever rounding has made of it on the screen.
i64 SeedBill::variance_of(u16 line, const seed::Billed& received) const
{
    const UnitPrice each(s8btd(text_of(p_.p_SC, line)));
    if (!each || !rlget(nullptr, p_.p_VG, line)) return 0;
    const Quantity quantity = counted(line);
    const u16 own = before_ ? line_before(line) : u16(0);
    const i64 filed = own ? posted_amount({before_, own_.entry}, pi::variance_entry, own) : 0;
    for (const i64 cents : {filed, received.cents()})
        if (cents && price_of_one(cents, quantity) == each) return cents;
    return price_of_all(each, quantity);
}

// What received seed had cost stands where its receiver has put that: what it costs beside the standard doesn't.
i64 SeedBill::beside_standard(u16 line, i64 variance, const seed::Billed& received) const
{
    const i64 came_at = standard_cost(dbcur, seed::linked_seed(p_.p_IN, line)) ? received.cents() : 0;
    return came_at ? variance - came_at : 0;
}

// ---- Commission tax: withheld from the vendor on a line of its own

static bool says_commission(const std::string& words) { return capitals(words).find("COMMISSION TAX") != words.npos; }

bool SeedBill::is_commission(u16 line) const { return says_commission(text_in(nullptr, p_.p_DS, line)); }

// "1.5" or "1 1/2 %" is a percentage, "0.25/U" so much for each unit.
static std::string commission_rate(MMD* variety)
{
    std::string rate = without_blanks(seed::with_decimals(text_in(variety, rec::variety::commission_rate)));
    std::erase(rate, '%');
    return rate;
}

i64 SeedBill::commission_on(u16 line, MMD* variety) const
{
    const std::string rate = commission_rate(variety);
    const size_t slash = std::min(rate.find('/'), rate.size());
    const i64 figure = fixed_point(rate.substr(0, slash).c_str(), 4);
    if (slash == rate.size()) return share(cents_at(p_.p_AM, line), figure, hundred_percent);
    const std::string unit = rate.substr(slash + 1);
    const Measure to = unit.size() > 1 ? Measure{'U', unit} : Measure{uchar(unit.empty() ? 'L' : unit[0]), ""};
    const Seed seed = seed::linked_seed(p_.p_IN, line);
    return price_of_all(UnitPrice(figure), Quantity(converted(seed, counted(line), measure_on(line), to).value_or(0)));
}

void SeedBill::show_commission(u16 line, i64 cents)
{
    put_exact_price(p_.p_UP, line, price_of_one(-cents, one_piece));
    put_cents(p_.p_AM, line, -cents);
    const u16 day = dttos(text_of(p_.p_DT));
    for (const u16 column : {p_.p_UP, p_.p_AM}) StoreBasePrompt(dbcur, day, column, line);
}

void SeedBill::offer_commission(u16 line, MMD* variety)
{
    const std::string rate = commission_rate(variety);
    const u16 own = u16(line + 1);
    if (rate.empty() || is_commission(own) || lines() >= most_lines) return;
    const std::string kind_of_seed = text_in(variety, rec::variety::kind);
    if (!user_agrees(("Calculate commission tax for " + kind_of_seed).c_str())) return;
    open_line(columns(), own);
    const std::string words = kind_of_seed + " commission tax @ " + rate + (rate.find('/') == rate.npos ? "%" : "");
    set_line(p_.p_DS, own, words.c_str());
    show_commission(own, commission_on(line, variety));
    const GL account{rlget(variety, rec::variety::tax_account, 1), rlget(variety, rec::variety::tax_account + 1, 1)};
    set_account(p_.p_AC, own, account.gl ? account : own_.tax);
    set_link(p_.p_PO, own, text_of(p_.p_PO, line), rlget(nullptr, p_.p_PO, line));
}

bool SeedBill::has_commission(u16 line) const { return rlget(nullptr, p_.p_IN, line) && is_commission(u16(line + 1)); }

void SeedBill::follow_commission(u16 line)
{
    const u16 own = u16(line + 1);
    const DMA seed = is_commission(own) ? rlget(nullptr, p_.p_IN, line) : 0;
    if (const Record variety = seed::stocked_variety(dbcur, seed); variety)
        show_commission(own, commission_on(line, variety));
}

void SeedBill::drop_commission(u16 line)
{
    if (is_commission(u16(line + 1))) remove_line(columns(), u16(line + 1));
}

void SeedBill::follow_worth(u16 line)
{
    show_variance(line);
    follow_commission(line);
}

// ---- Totals, and what is paid of them

void SeedBill::show_total()
{
    i64 total = cents_at(p_.p_FA, 0), tax = 0;
    if (total && !rlget(nullptr, p_.p_FC, 0)) set_account(p_.p_FC, 0, own_.freight);
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        total += cents_at(p_.p_AM, line);
        if (own_.has_taxes && on_screen(p_.p_TX)) tax += cents_at(p_.p_TX, line);
    }
    const u16 day = dttos(text_of(p_.p_DT));
    if (own_.has_taxes && on_screen(p_.p_TO)) {
        put_cents(p_.p_TO, 0, tax);
        StoreBasePrompt(dbcur, day, p_.p_TO, 0);
        total += tax;
    }
    put_cents(p_.p_TT, 0, total, "0");
    StoreBasePrompt(dbcur, day, p_.p_TT, 0);
    settle_paid(total);
}

// By checks and receipts that name it, and by memos. Money on another kind of account was no payment.
i64 SeedBill::paid_by_documents()
{
    i64 paid = 0;
    if (!own_.record) return 0;
    if (!krt_unwritten()) krt_end_read();  // a check that has paid it a moment ago is on file by now
    for (u16 i = 1; i <= rllin(own_.record, pi::payments); ++i) {
        const Record payment = linked(dbcur, own_.record, pi::payments, i);
        const Record entry = payment ? entry_of(dbcur, payment) : Record();
        if (!entry || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void) continue;
        for (u16 line = 1; line <= rllin(payment, rec::cd::document); ++line) {
            if (rlget(payment, rec::cd::document, line) != own_.address) continue;
            const GL account = account_posted({payment, entry}, rec::cd::line, line);
            const i64 amount = posted_amount({payment, entry}, rec::cd::line, line);
            if (!account.gl || account_type(dbcur, account.gl) & rec::gl::f_payable) {
                paid += amount;
                continue;
            }
            const bool is_check = payment->MMD_RCD->RCD_fl == gbl->cdfile[dbcur];
            const std::string number = text_in(payment, 1);
            message(MSGF_TIMED,
                    (is_check ? "Disbursement check #" + number +
                                    " which pays\rthis invoice is not an A/P check. Its amount\ris not included in the "
                                    "Paid Amount."
                              : "Receipt #" + number +
                                    " which pays\rthis invoice doesn't have an A/P G/L account. Its amount\ris not "
                                    "included in the Paid Amount.")
                        .c_str());
        }
    }
    for (u16 i = 1; i <= rllin(own_.record, pi::memos); ++i)
        if (const Record memo = linked(dbcur, own_.record, pi::memos, i))
            paid += posted_amount({memo, entry_of(dbcur, memo)}, pi::total_entry, 1);
    return paid;
}

bool was_paid_at_once(MMD* bill) { return terms_flags(fdget(bill, pi::terms, 1)) & TERMS_CASH; }

// Beside what the terms on file have paid at once: whatever account a check was on, it has paid.
i64 SeedBill::paid_by_others() const
{
    if (!own_.record) return 0;
    const i64 total = -posted_amount({own_.record, own_.entry}, pi::total_entry, 1);
    return fixget<i64>(own_.record, pi::paid) - (was_paid_at_once(own_.record) ? total : 0);
}

void SeedBill::settle_paid(i64 total)
{
    const u16 day = dttos(text_of(p_.p_DT));
    const auto show = [&](i64 paid) {
        put_cents(p_.p_PD, 0, paid);
        StoreBasePrompt(dbcur, day, p_.p_PD, 0);
    };
    if (is_paid_at_once()) {
        own_.was_cash = 1;
        own_.paid_done = 0;
        return show(total + paid_by_others());
    }
    if (own_.paid_done) return;
    own_.paid_done = 1;
    // What the terms said, nobody has paid; nor has a check on the cash account, now that the bill stands on payables.
    if (std::exchange(own_.was_cash, u16(0))) return show(paid_by_documents());
    const i64 paid = paid_by_documents(), shown = cents_at(p_.p_PD, 0);
    if (paid == shown) return;
    const std::string amount = trimmed(listed_amount(paid, "#,###,###,###^##")), said = "Computed Paid Amount is ";
    if (user_agrees((said + amount + ". Change paid amount to computed").c_str())) show(paid);
}

// ---- What is typed

bool SeedBill::hears_scanner() const
{
    return pws->G_action == EXIT_CHAR && own_.scan_lead && pws->G_lastkey == own_.scan_lead;
}

bool SeedBill::is_beyond_last(u16 line)
{
    if (line <= most_lines) return false;
    message(MSGF_TIMED, "Invoice can't have more than 1,000 lines");
    clear_line(columns(), line);
    go_to(pws, pws->G_prompt, most_lines);
    return true;
}

void SeedBill::follow(u16 column, u16 line)
{
    const bool has_price = !is_empty(p_.p_UP, line);
    const bool tells_sum = (column == p_.p_QO || column == p_.p_QR) && was_typed_before(p_.p_AM, line);
    if (column == p_.p_QO && !trade::moved_as_said(p_.p_QR, line)) trade::move_all_ordered(p_.p_QO, p_.p_QR, line);
    if ((column == p_.p_TX || column == p_.p_RA) && !own_.has_taxes) {  // it would count nowhere
        if (is_empty(column, line)) return;
        set_line(column, line, "");
        message(MSGF_NOTE, "Taxes of lines need the company's setting VAT or GST.\rType it on a line of its own.");
        return;
    }
    if (column == p_.p_TX) {
        const i64 amount = cents_at(p_.p_AM, line);
        if (amount)
            set_line(p_.p_RA, line, std::to_string(share(cents_at(column, line), hundred_percent, amount)).c_str());
        return;
    }
    if (column == p_.p_RA) return show_tax(line);
    if (column == p_.p_DS) seed::tell_seed_in_words(p_.p_IN, column, line);
    if (has_price && !tells_sum && column != p_.p_AM && column != p_.p_DS) set_line(p_.p_AM, line, "");
    show_amount(line);
    if (cents_at(p_.p_AM, line) && !rlget(nullptr, p_.p_AC, line)) set_account(p_.p_AC, line, usual_account(line));
    if (column != p_.p_DS) follow_worth(line);
    if (column == p_.p_UP && !price_at(column, line) && pws->G_action == EXIT_ENTER) go_to(pws, p_.p_AM, line);
}

void SeedBill::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const LineRun run = columns();
    const bool is_column = column >= run.first && column <= run.last;
    if (pws->G_action == EXIT_DELETE_LINE) {  // it still stands
        if (!begin_change(*this)) return;
        for (const u16 gone : {p_.p_UP, p_.p_AM, p_.p_TX})
            if (on_screen(gone)) set_line(gone, line, "");
        if (has_commission(line)) remove_line(run, u16(line + 1));
        return show_total();
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_UP) || change_refused(*this)) return;
    if (is_column && is_beyond_last(line)) return;
    if (pws->G_control & GC_CHANGED) {
        if (is_column) follow(column, line);
        StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), column, is_column ? line : 0);
        show_total();
        if (column == p_.p_FA && cents_at(column, 0) && pws->G_action == EXIT_ENTER) go_to(pws, p_.p_FC);
    }
    if (is_column && hears_scanner()) go_to(pws, p_.p_IN, line);
}

void SeedBill::double_line()
{
    if (!wants_double(pws, columns())) return;
    const u16 line = pws->G_fldlin, copied = has_commission(line) ? 2 : 1;
    if (lines() + copied > most_lines)
        message(MSGF_TIMED, "Invoice can't have more than 1,000 lines");
    else
        for (u16 i = 0; i < copied; ++i) {
            copy_columns(own_, columns(), u16(line + i), u16(line + copied + i));
            begin_line(u16(line + copied + i));
        }
    show_total();
}

void SeedBill::tick()
{
    const auto [box, line] = ticked_box(pws);
    if (box != p_.p_PL || !line || line > lines()) return;
    pws->G_control |= GC_CHANGED;
    if (!begin_change(*this)) return;
    const i64 amount = cents_at(p_.p_AM, line);
    const bool on = is_blank(text_of(box, line));
    if (!on) show_pure_live(line, false);
    set_line(box, line, on ? seed::check_mark : "");
    propose_live_factor(line);  // tested since it was filed
    if (on) show_pure_live(line, true);
    put_cents(p_.p_AM, line, amount);  // is agreed, whatever rounding makes of the price
    StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_AM, line);
    show_tax(line);
    follow_worth(line);
    show_total();
    prompt(PF_VALUE, box);
    pws->G_control |= GC_STAY;
}

// ---- Variety and lot

// Of a lot's certificates the first of these counts.
static const char* class_of(u16 dbcur, MMD* lot)
{
    static constexpr std::pair<const char*, const char*> classes[] = {
        {"FOU", "Foundation"}, {"BRE", "Breeder"},    {"STK", "Seedstock"}, {"CRT", "Certified"},
        {"UNC", "Ucertified"}, {"REG", "Registered"}, {"SOD", "Sod"}};
    const Record master = lot ? linked(dbcur, lot, rec::lot::master) : Record();
    for (MMD* const from : {lot, master.get()})
        for (const auto& [code, word] : classes)
            if (from && CheckFlagString(fdget(from, rec::lot::codes, 1), code)) return word;
    return nullptr;
}

// As it was ordered, so it is billed, also where all of it has come: 40 bags are no 40 pounds.
uchar SeedBill::unit_agreed(const Seed& seed, u16 line) const
{
    const Record order(rcredf(dbcur, rlget(nullptr, p_.p_PO, line), rec::seed_po::file));
    const std::vector<u16> its = order ? seed::lines_for(dbcur, order, seed, seed::Lines::all, {}) : std::vector<u16>();
    return its.empty() ? uchar(0) : seed::order_measure(order, its[0]).unit;
}

// By the order that the line names, also where all of it has come: what is billed later, or goes back, costs the same.
UnitPrice SeedBill::price_ordered(const Seed& seed, u16 line) const
{
    const Record order(rcredf(dbcur, rlget(nullptr, p_.p_PO, line), rec::seed_po::file));
    const Measure in = measure_on(line);
    const std::vector<u16> its = order ? seed::lines_for(dbcur, order, seed, seed::Lines::all, in) : std::vector<u16>();
    if (its.empty()) return {};
    const UnitPrice price = filed_price(fdget(order, rec::seed_po::unit_cost, its[0]));
    return seed::cost_agreed(order, its[0], price, seed, in);
}

void SeedBill::propose_cost(const Seed& seed, u16 line)
{
    if (const UnitPrice ordered = price_ordered(seed, line)) {
        show_cost(line, ordered);
        note_proposed(p_.p_UP, line);
    } else if (usual_cost(seed, measure_on(line))) {
        propose_price(seed, line);
    }
}

static bool is_same(const Seed& a, const Seed& b) { return a.variety == b.variety && a.lot == b.lot; }

// What was of the seed that stood there goes with it; what an order or the vendor's paper says stays. True: the line is
// counted otherwise now.
bool SeedBill::leave_seed(u16 line, const Seed& before, const Seed& now)
{
    const bool is_agreed = rlget(nullptr, p_.p_PO, line) && !is_empty(p_.p_UP, line);
    const bool is_said =
        was_typed(p_.p_UP, line) || was_typed(p_.p_AM, line) || (own_.record && line_on_file(p_.p_IN, line));
    if (!is_agreed && !is_said) leave_price(before, now, line);
    for (const u16 column : {p_.p_RA, p_.p_QU})
        if (on_screen(column)) set_line(column, line, "");
    mark_received(line, false);
    return follow_live_factor(before, now, line);
}

// It is for as much money as before, however the seed is counted.
void SeedBill::describe_seed(u16 line, const Seed& before, const Seed& now, const std::string& package)
{
    const bool is_agreed = rlget(nullptr, p_.p_PO, line) && !is_empty(p_.p_UP, line);
    for (const u16 column : {p_.p_QO, p_.p_UP})  // ordered in words: ten of them are no ten pounds at that price
        if (!before.variety && !is_empty(column, line)) note_typed(column, line);
    const i64 amount = cents_at(p_.p_AM, line);
    const bool is_recounted = !is_same(before, now) && leave_seed(line, before, now);
    const i64 owed = is_recounted ? amount : cents_at(p_.p_AM, line);
    if ((describe(before, now, package, line, is_agreed) || is_recounted) && !is_empty(p_.p_UP, line) && owed)
        put_cents(p_.p_AM, line, owed);
    if (!is_empty(p_.p_UP, line)) return;
    set_line(p_.p_AM, line, "");
    propose_cost(now, line);
}

void SeedBill::follow_account(u16 line, const Seed& before, const Seed& now)
{
    const DMA job = account_at(p_.p_AC, line).job;
    if (!is_same(before, now)) seed::leave_account(dbcur, p_.p_AC, line, before);
    if (before.variety != now.variety && !was_typed(p_.p_AC, line)) set_account(p_.p_AC, line, {});
    if (!rlget(nullptr, p_.p_AC, line)) propose_account(p_.p_AC, line, usual_account(line));
    stay_with_job(p_.p_AC, line, job);
}

void SeedBill::place_seed(u16 line, const Seed& before, const Seed& now, const std::string& package)
{
    const i64 amount = cents_at(p_.p_AM, line);
    describe_seed(line, before, now, package);
    follow_account(line, before, now);
    const Record lot(rcredf(dbcur, now.lot, rec::lot::file));
    if (const char* const word = on_screen(p_.p_QU) && is_empty(p_.p_QU, line) ? class_of(dbcur, lot) : nullptr)
        set_line(p_.p_QU, line, word);
    if (own_.has_taxes && on_screen(p_.p_RA)) set_line(p_.p_RA, line, std::to_string(tax_rate(line)).c_str());
    show_amount(line);
    show_variance(line);
    test_account(line);
    if (!seed::is_same_variety(dbcur, before.variety, now.variety)) drop_commission(line);
    if (cents_at(p_.p_AM, line) != amount) follow_commission(line);
    offer_commission(line, seed::stocked_variety(dbcur, now.variety));
}

void SeedBill::enter_words(u16 line, const Seed& before)
{
    if (before.variety) {
        set_account(p_.p_AC, line, {});
        show_variance(line);
        drop_commission(line);
    }
    show_total();
    if (pws->G_action == EXIT_ENTER) go_to(pws, p_.p_DS, line);
}

void SeedBill::enter_seed()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return enter_line();
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this) || is_beyond_last(line)) return;
    if (hears_scanner() && is_blank(pws->G_kout)) return go_to(pws, p_.p_IN, line);
    const Seed before = seed::linked_seed(p_.p_IN, line);
    Seed now;
    std::string package;
    const Entry entry = seed::enter_seed(pws, LK_EMPTY_OK, text_of(p_.p_UM, line), now, package);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    if (entry == Entry::none) return enter_words(line, before);
    const bool goes_on = pws->G_action == EXIT_ENTER;
    if (!is_same(before, now) || is_empty(p_.p_UP, line)) place_seed(line, before, now, package);
    // More of an order that is billed above: its number stood there before anything else.
    const bool is_of_order = !before.variety && is_empty(p_.p_PN, line);
    const Record order(is_of_order ? rcredf(dbcur, rlget(nullptr, p_.p_PO, line), rec::seed_po::file) : nullptr);
    if (order) take_lines(order);
    show_total();
    if (!goes_on || (order && !is_empty(p_.p_PN, line))) return;
    if (!rlget(nullptr, p_.p_AC, line)) return go_to(pws, p_.p_AC, line);
    if (is_empty(p_.p_QO, line) && is_empty(p_.p_QR, line)) return go_to(pws, p_.p_QO, line);
    go_to(pws, p_.p_IN, u16(line + (is_commission(u16(line + 1)) ? 2 : 1)));
}

// ---- The sales for which it was bought

void SeedBill::enter_sales()
{
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const std::string typed(ctext(pws->G_kout).line());
    if (const Record before(rcred(dbcur, rlget(nullptr, column, line))); before && typed == sale_text(before))
        return;  // he only went over it again
    const DMA found = typed.empty() ? 0 : find_text(dbcur, gbl->siix1[dbcur], typed.c_str());
    const Record invoice(found ? rcred(dbcur, found) : nullptr);
    set_link(column, line, invoice ? sale_text(invoice).c_str() : typed.c_str(), found);
    if (!invoice && !typed.empty()) message(MSGF_TIMED, "Invoice not found");
}

}  // namespace cropbills
