// What purchases of hay and of the brokerage do alike.
#include "hay_bills.h"
#include <set>
#include "billed.h"
#include "bills.h"
#include "../document/history.h"
#include "../document/proposals.h"
#include "../document/unit_prices.h"
#include "payments.h"
#include "stacks.h"
#include "on_file.h"
#include "rec/broker_pi.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/hay_pi.h"
#include "rec/name.h"

namespace trade
{

namespace hay = rec::hay_pi;
namespace broker = rec::broker_pi;
static_assert(hay::number == broker::number && hay::description == broker::description && hay::paid == broker::paid &&
              hay::status == broker::status && hay::payments == broker::payments);

std::map<DMA, i64> HayBill::paid_by_checks() const
{
    std::map<DMA, i64> paid;
    for (const OwedPart& part : parts_paid_by_checks(dbcur, bill_.record)) paid[part.name] += part.paid;
    std::erase_if(paid, [](const auto& name) { return !name.second; });
    return paid;
}

LineRun run_over(std::initializer_list<u16> columns)
{
    LineRun run{u16(-1), 0};
    for (const u16 column : columns) {
        if (!on_screen(column)) continue;
        run.first = std::min(run.first, column);
        run.last = std::max(run.last, column);
    }
    return run;
}

// ---- An empty one, and one from file

void HayBill::read_accounts()
{
    MMD* const company = bill_.company_defaults;
    bill_.inventory_gl = company_account(company, rec::company::l_inventory);
    bill_.freight_gl = company_account(company, rec::company::l_freight);
}

void HayBill::put_defaults()
{
    bill_.paid = 0;
    bill_.line_gl = usual_expense({}, bill_.company_defaults);
    bill_.owed.read(bill_.company_defaults);
    set_account(columns_.p_FC, 0, bill_.freight_gl);
    take_terms(fdget(bill_.company_defaults, rec::company::values, rec::company::l_vendor_terms));
}

void HayBill::show_own()
{
    bill_.paid = 0;
    for (const auto& [name, paid] : paid_by_checks()) bill_.paid += paid;
    show_linked(dbcur, bill_.record, hay::payments, columns_.p_PB);
    if (!rlget(nullptr, columns_.p_FC, 0)) set_account(columns_.p_FC, 0, bill_.freight_gl);
}

// The next one is paid for itself.
void HayBill::keep_copy()
{
    bill_.paid = 0;
    terms_changed();  // due by today
    show_totals();
}

// ---- Found and listed

// Farmers and truckers alike.
std::vector<DMA> HayBill::parties_of(const Filed& filed) const
{
    std::vector<DMA> names;
    for (const OwedPart& part : parts_of(dbcur, filed.document)) names.push_back(part.name);
    if (names.empty()) names.push_back(0);
    return names;
}

i32 HayBill::search_own(const Filed& filed, u16 prompt_number)
{
    i64 total = 0, hauling = 0;
    for (const OwedPart& part : parts_of(dbcur, filed.document)) {
        total += part.owed;
        hauling += part.is_hauling ? part.owed : 0;
    }
    const i64 paid = fixget<i64>(filed.document, hay::paid);
    return KeyTest(bill_.sr, dbcur)
        .number(prompt_number == columns_.p_PD   ? paid
                : prompt_number == columns_.p_FA ? hauling
                                                 : total);
}

PickList HayBill::make_list() const { return list_of_bills(pws); }

void HayBill::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const bill = filed.document;
    i64 total = 0;
    for (const OwedPart& part : parts_of(dbcur, bill)) total += part.owed;
    const bool is_settled = kind.status.of(bill) & (hay::f_paid | STATUS_VOID);
    list_bill(*this, list, address, filed,
              {text_in(bill, hay::number), words_of(bill, document_slots(dbcur, hay::file), 1), total, is_settled});
}

// ---- Prompts

bool HayBill::is_hidden(MMD* bill) const
{
    if (!bill_.whose) return false;
    const std::vector<OwedPart> parts = parts_of(dbcur, bill);
    return std::none_of(parts.begin(), parts.end(), [&](const OwedPart& part) { return part.name == bill_.whose; });
}

void HayBill::enter_number()
{
    const Keep only_his(bill_.whose, bill_.record || cmpb(pws->G_kout, "*") ? 0 : rlget(nullptr, columns_.p_NM, 1));
    document::enter_number_unless(*this, [this](MMD* filed) {
        return kind.status.of(filed) & kind.state_mask ? "Can't select a debit/credit memo with this screen" : nullptr;
    });
}

bool HayBill::is_sum_agreed(u16 line, i64 pounds) const
{
    return was_typed(columns_.p_AM, line) || (cents_at(columns_.p_AM, line) && !pounds);
}

bool HayBill::is_agreed(u16 price, u16 line, i64 of_stack) const
{
    return was_typed(price, line) || is_sum_agreed(line, cents_at(columns_.p_QR, line)) ||
           cents_at(price, line) != of_stack;
}

void HayBill::take_sign(u16 column, u16 price, u16 bales, u16 line) const
{
    const i64 pounds = cents_at(columns_.p_QR, line), amount = cents_at(columns_.p_AM, line);
    const i64 counted = pounds ? pounds : cents_at(bales, line);
    document::take_sign(columns_.p_AM, price, line, Quantity(counted));
    const bool came_back_before = column != columns_.p_AM && amount < 0 && counted > 0 && s8btd(pws->G_old_kout) < 0;
    if (came_back_before) put_cents(columns_.p_AM, line, -amount);
}

void HayBill::take_terms(ctext terms)
{
    uchar text[101];
    cvterms(0, terms, &bill_.gblterms, text, sizeof text);
    set(columns_.p_TR, ucl(text));
    set_account(columns_.p_TN, 0, bill_.owed.of(bill_.gblterms));
    terms_changed();
}

void HayBill::change_terms(const std::string& terms)
{
    trade::change_terms(
        text_in(nullptr, columns_.p_TR), terms, bill_.paid,
        [this](const std::string& text) { take_terms(text.c_str()); }, [this] { return is_paid_at_once(); });
}

void HayBill::take_party(MMD* vendor)
{
    const Agreed agreed = agreed_with(vendor);
    const std::string his = terms_of(agreed, block.company_defaults);
    if (!vendor) {
        take_terms("CASH");
        block.agreed_with = 0;  // he may become one before he is typed again
    } else if (!is_agreed_with(*this, columns_.p_TR, his)) {
        change_terms(terms_from(*this, columns_.p_TR, agreed));
        agree_with(*this, columns_.p_TR, his);
    }
    enter_vendor_number();
}

void HayBill::enter_terms()
{
    if (!enters_terms(*this, columns_.p_TR)) return;
    const std::string typed = text_in(nullptr, columns_.p_TR);
    set(columns_.p_TR, pws->G_old_kout);
    change_terms(typed);
    show_totals();
}

void HayBill::enter_account()
{
    if (pws->G_action == EXIT_DELETE_LINE) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    if (column == columns_.p_TN && PayableAccounts::refuses(*this, bill_.gblterms, account)) return;
    put_account(column, line, account);
    if (column == columns_.p_TN) bill_.owed.of(bill_.gblterms) = account;
    if (column != columns_.p_AC || takes_off_prepaid(record, cents_at(columns_.p_AM, line))) return;
    if (!(fixget<u32>(record, rec::gl::type) & rec::gl::f_payable)) bill_.line_gl = account;
}

// ---- Filing

const char* HayBill::says_nothing() const { return cents_at(columns_.p_TT, 0) ? nullptr : "Invoice total is zero"; }

bool HayBill::lacks_total_account()
{
    return (!rlget(nullptr, columns_.p_TN, 0) && refuse(*this, columns_.p_TN, account_error)) ||
           lacks_account(*this, columns_.p_FA, columns_.p_FC);
}

// Also those who have given back what they got: one of their checks may be made void.
static std::set<DMA> names_on_checks(u16 dbcur, MMD* bill)
{
    std::set<DMA> names;
    for (u16 n = 1; bill && n <= rllin(bill, hay::payments); ++n) {
        const Record check(rcred(dbcur, rlget(bill, hay::payments, n)));
        const Record entry = check ? entry_of(dbcur, check) : Record();
        if (!entry || fixget<u16>(check, rec::cd::status) & STATUS_VOID) continue;
        for (u16 line = 1; line <= rllin(check, rec::cd::document); ++line)
            if (const i16 number = sbtos(fdget(check, rec::cd::line, line));
                number > 0 && rlget(check, rec::cd::document, line) == bill->MMD_RCD->RCD_mlDMA)
                names.insert(counted_for(entry, u16(number)));
    }
    return names;
}

bool HayBill::leaves_paid_names()
{
    if (is_void()) return false;
    std::set<DMA> leaving = names_on_checks(dbcur, bill_.record);
    for (const auto& [name, paid] : paid_by_checks()) leaving.insert(name);
    for (const DMA name : named()) leaving.erase(name);
    for (const DMA name : leaving) {
        const Record record(rcred(dbcur, name));
        if (!record) continue;
        const std::string told =
            text_in(record, rec::name::id) + " is paid on this invoice. You should un-pay it first.";
        return refuse(*this, columns_.p_NM, told.c_str());
    }
    return false;
}

// Nobody would find the hay that comes back with it.
static bool misses_stacks(u16 dbcur, MMD* bill, std::span<const u16> stacks)
{
    const auto is_gone = [&](u16 relation) {
        for (u16 line = 1; line <= rllin(bill, relation); ++line)
            if (const DMA stack = rlget(bill, relation, line); stack && !krt_is_on_file(dbcur, stack)) return true;
        return false;
    };
    return std::ranges::any_of(stacks, is_gone) &&
           !user_agrees("?A stack on it was deleted. Its hay moves without it - continue");
}

bool HayBill::objects(Fate fate)
{
    if (fate == Fate::unvoided)
        return refuses_same_bill(*this, head()) || misses_stacks(dbcur, bill_.record, kind.line_relations);
    return (bill_.paid && !user_changes_paid()) ||
           (!is_void() && (refuses_to_leave_memos(*this) || stays_as_billed(dbcur, bill_.record, billed_hay, fate) ||
                           misses_stacks(dbcur, bill_.record, kind.line_relations)));
}

void HayBill::touches(Touched& t) const
{
    Posted::touches(t);
    t.prompt(columns_.p_IN);
}

void HayBill::touches_when_deleted(Touched& t) const { t.relation(bill_.record, hay::payments); }
bool HayBill::leave_others() { return leave_payments(*this, hay::payments); }

void HayBill::comes_back() { paid_ = paid_by_checks(); }

bool HayBill::settle()
{
    MMD* const bill = bill_.record;
    fixput<i64>(bill, hay::paid, 0);
    fixput<u16>(bill, hay::status, u16(fixget<u16>(bill, hay::status) & ~hay::f_paid));
    if (paid_.empty() && !is_paid_at_once()) return true;
    std::vector<OwedPart> parts = parts_of(dbcur, bill);
    std::map<DMA, i64> paid = paid_;
    for (OwedPart& part : parts) {
        part.paid = 0;
        if (is_paid_at_once()) paid[part.name] += part.owed;
    }
    for (const auto& [name, cents] : paid) spread(parts, name, cents);
    return store_paid(dbcur, bill, parts);
}

}  // namespace trade
