// A purchase of hay as a whole: its table of prompts, an empty one, one from file, and how it looks in lists.
#include "balebuy.h"
#include "../../trade/stacks.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/hay_pi.h"
#include "rec/name.h"

using namespace trade;

namespace balebuy
{

using namespace slots;
namespace hay = rec::hay_pi;

static constexpr Prompt prompts[] = {
    {"PI", &Prompts::p_NO, text(hay::number)},
    {"DT", &Prompts::p_DT, entry_date()},
    {"DD", &Prompts::p_DD, day(hay::due)},
    {"TR", &Prompts::p_TR, text(hay::terms)},
    {"FL", &Prompts::p_FL, status()},
    {"BV", &Prompts::p_BV},
    {"#?", &Prompts::p_HASH},
    {"VI?", &Prompts::p_VI, once(text(hay::vendor_number)), "runs=vendorinvoice"},
    {"TN+5", &Prompts::p_TN, posted_account(hay::payable_entry)},
    {"FC+5", &Prompts::p_FC, posted_account(hay::haul_entry)},
    {"PB", &Prompts::p_PB, once(documents(hay::payments))},
    {"PD", &Prompts::p_PD, once(own()), "display"},
    {"FA", &Prompts::p_FA, own()},
    {"TT", &Prompts::p_TT, own()},
    {"NM", &Prompts::p_NM, entry_name()},
    {"IN", &Prompts::p_IN, documents(hay::from_stack)},
    {"TS", &Prompts::p_TS, documents(hay::to_stack)},
    {"BA", &Prompts::p_BA, numbers(hay::bales)},
    {"QR", &Prompts::p_QR, numbers(hay::pounds)},
    {"TO", &Prompts::p_TO},
    {"CT", &Prompts::p_CT, numbers(hay::ton_price)},
    {"UP", &Prompts::p_UP, numbers(hay::unit_price)},
    {"AM", &Prompts::p_AM, amounts(hay::entry)},
    {"AC+5", &Prompts::p_AC, posted_account(hay::entry)},
    {"SF", &Prompts::p_SF, numbers(hay::scale_fee)},
    {"DS", &Prompts::p_DS, text(hay::description)},
    {"WT?", &Prompts::p_WT, once(text(hay::ticket))},
    {"TK", &Prompts::p_TK, entry_name()},
    {"HA", &Prompts::p_HA, numbers(hay::haul_rate)},
    {"HH", &Prompts::p_HH, amounts(hay::haul_entry)},
    {"P1?", &Prompts::p_P1, once_a_line()},
    {"P2?", &Prompts::p_P2, once_a_line()},
    {"JBD?", &Prompts::p_JBD, once_a_line()},
    {"JBR?", &Prompts::p_JBR, once_a_line()},
    {"JHD?", &Prompts::p_JHD, once_a_line()},
    {"JHR?", &Prompts::p_JHR, once_a_line()},
};
PROMPTS(prompts)

static constexpr int line_fields[] = {hay::entry, hay::haul_entry, hay::payable_entry, hay::paid_vendor,
                                      hay::paid_trucker};
static constexpr u16 line_relations[] = {hay::from_stack, hay::to_stack};
static constexpr Kind purchases = [] {
    Kind own = hay_purchases;
    own.user = hay::user;
    own.line_fields = line_fields;
    own.line_relations = line_relations;
    return own;
}();

HayPurchase::HayPurchase(PWS* pws) : On(purchases, pws) {}

LineRun Prompts::lines() const
{
    return run_over({p_NM, p_IN, p_TS, p_BA, p_QR, p_TO, p_CT, p_UP,  u16(p_AC + 5), p_AM,  p_SF,
                     p_DS, p_WT, p_TK, p_HA, p_HH, p_P1, p_P2, p_JBD, p_JBR,         p_JHD, p_JHR});
}

void ini()
{
    PWS* const pws = krt_pws();
    const bool is_new = !pws->Balebuy;
    BalebuyStatic& b = block_in(pws, &PWS::Balebuy, "9.0(A)", "BALEBUY");
    if (is_new) ini_G_balefind();
    if (cmpb(get_screen_name(0), purchases.screen) != 0 || !start_posted(pws, b, purchases.right)) return;
    HayPurchase m(pws);
    map_prompts(m, prompts);
    m.read_accounts();
    b.scalefee_gl = account_set_by(b.company_defaults, {"SCALEFEE_GL"});
    begin_posted(m);
}

// ---- An empty one

void HayPurchase::put_further_defaults()
{
    Posted::put_further_defaults();
    show_due_day();
}

// ---- From file

void HayPurchase::show_own()
{
    MMD* const bill = own_.record;
    own_.gblterms = terms_in(fdget(bill, hay::terms, 1));
    if (const u32 code = fixget<u32>(bill, hay::terms_code); is_blank(fdget(bill, hay::terms, 1)) && code)
        take_terms(termtb(code));
    show_linked(dbcur, bill, hay::from_stack, p_.p_IN);
    show_linked(dbcur, bill, hay::to_stack, p_.p_TS);
    show_billed(bill, billed_hay, billed_columns());
    const auto account_at_entry = [](MMD* entry, u16 number, u16 column, u16 line) {
        GL account{};
        uchar text[101];
        trnaccount(entry, number, &account, text, 100, nullptr, 0);
        put_account(column, line, account, text);
    };
    for (const OwedPart& part : parts_of(dbcur, bill)) {
        const Record entry(rcredf(dbcur, part.entry, gbl->tjfile[dbcur]));
        const Record name(rcredf(dbcur, part.name, gbl->namefile[dbcur]));
        if (name) set_name(part.is_hauling ? p_.p_TK : p_.p_NM, part.line, name);
        const u16 paid = part.is_hauling ? p_.p_P2 : p_.p_P1;
        if (on_screen(paid)) put_cents(paid, part.line, part.paid);
        if (!rlget(nullptr, p_.p_TN, 0)) account_at_entry(entry, part.payable, p_.p_TN, 0);
        const u16 number = u16(sbtos(fdget(bill, part.is_hauling ? hay::haul_entry : hay::entry, part.line)));
        if (!number) continue;
        const i64 amount = s8btd(fdget(entry, rec::tj::amount, number));
        put_cents(part.is_hauling ? p_.p_HH : p_.p_AM, part.line, amount);
        if (!part.is_hauling) account_at_entry(entry, number, p_.p_AC, part.line);
        if (part.is_hauling && !rlget(nullptr, p_.p_FC, 0)) account_at_entry(entry, number, p_.p_FC, 0);
    }
    HayBill::show_own();
    const Record first(rcredf(dbcur, rlget(nullptr, p_.p_NM, 1), gbl->namefile[dbcur]));
    if (on_screen(p_.p_HASH)) set(p_.p_HASH, address_line(first).c_str());
}

void HayPurchase::shown()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) put_cents(p_.p_TO, line, cents_at(p_.p_QR, line) / 2);
    show_totals();
}

std::string HayPurchase::described_by() const
{
    const Record name(rcredf(dbcur, rlget(nullptr, p_.p_NM, 1), gbl->namefile[dbcur]));
    return name ? text_in(name, rec::name::full_name) : "";
}

// ---- Found and listed

// By one of the amounts or accounts, each in an entry of its own.
i32 HayPurchase::search_beside(const Filed& filed, const Mapped& row)
{
    KeyTest key(own_.sr, dbcur);
    const std::vector<OwedPart> parts = parts_of(dbcur, filed.document);
    return KeyTest::any_of(u16(std::max<size_t>(parts.size(), 1)), [&](u16 n) -> i32 {
        const OwedPart part = parts.empty() ? OwedPart() : parts[n - 1u];
        const bool is_total = row.slot.at == hay::payable_entry, is_hauling = row.slot.at == hay::haul_entry;
        const Record entry(rcredf(dbcur, part.entry, gbl->tjfile[dbcur]));
        const u16 number = is_total ? part.payable : u16(entry && part.is_hauling == is_hauling ? 1 : 0);
        const bool has_one = entry && number;
        if (row.slot.find == Find::amounts)
            return key.number(has_one ? s8btd(fdget(entry, rec::tj::amount, number)) : 0);
        GL account{};
        uchar text[101];
        if (has_one) trnaccount(entry, number, &account, text, 100, nullptr, 0);
        return key.account(account);
    });
}

}  // namespace balebuy
