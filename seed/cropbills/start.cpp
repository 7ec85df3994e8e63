// The purchase invoice as a whole: its table of prompts, what the company has settled, and an empty one.
#include "cropbills.h"
#include <algorithm>
#include "places.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/screen.h"
#include "rec/seed_po.h"

namespace cropbills
{

using namespace document;
using namespace slots;

static constexpr Prompt prompts[] = {
    {"PI:9", &Prompts::p_NO, text(pi::number)},
    {"DT:11", &Prompts::p_DT, entry_date()},
    {"NM:10", &Prompts::p_NM, entry_name(), "ends=+"},
    {"FL:23", &Prompts::p_FL, status()},
    {"BV", &Prompts::p_BV},
    {"#", &Prompts::p_POUND},
    {"VI:13", &Prompts::p_VI, once({As::nothing, Find::text, pi::vendor_numbers}), "runs=vendorinvoice"},
    {"RD:12?", &Prompts::p_RD, once(day(pi::received_on))},
    {"BD?", &Prompts::p_BD, once(day(pi::date2))},
    {"DD:15", &Prompts::p_DD, once(day(pi::due))},
    {"OB:16?", &Prompts::p_OB, text(pi::t_ob)},
    {"SM:17?", &Prompts::p_SM, name(pi::salesman)},
    {"SV:18?", &Prompts::p_SV, text(pi::ship_via)},
    {"ST:19?", &Prompts::p_ST, name(pi::ship_to)},
    {"TR:21", &Prompts::p_TR, text(pi::terms)},
    {"SI:25?", &Prompts::p_SI, documents(pi::sales)},
    {"PO:28", &Prompts::p_PO, once(documents(pi::order))},
    {"PN", &Prompts::p_PN, text(pi::po_line)},
    {"PL", &Prompts::p_PL, text(pi::pls_mark)},
    {"PS", &Prompts::p_PS, text(pi::pls_factor)},
    {"LC", &Prompts::p_LC, text(pi::line_flags)},
    {"QO:33", &Prompts::p_QO, quantities(pi::ordered)},
    {"QR:34", &Prompts::p_QR, quantities(pi::received)},
    {"UM:35", &Prompts::p_UM, text(pi::unit)},
    {"IN:36+1", &Prompts::p_IN, slots::seed(pi::variety, pi::lot)},
    {"HP:38", &Prompts::p_HP, {As::nothing, Find::text, pi::package}},
    {"LOC", &Prompts::p_LOC},
    {"DS:40", &Prompts::p_DS, text(pi::description)},
    {"QU?", &Prompts::p_QU, text(pi::seed_class)},
    {"UP:42", &Prompts::p_UP, prices(pi::unit_price)},
    {"SC", &Prompts::p_SC},
    {"VG+5", &Prompts::p_VG},
    {"RA?", &Prompts::p_RA, text(pi::tax_rate)},
    {"AM:52", &Prompts::p_AM, amounts(pi::entry)},
    {"TX?", &Prompts::p_TX},
    {"RV:56", &Prompts::p_RV, text(pi::receivers)},
    {"AC:57+5", &Prompts::p_AC, posted_account(pi::entry)},
    {"FA:64", &Prompts::p_FA, amounts(pi::freight_entry)},
    {"FC:66+5", &Prompts::p_FC, posted_account(pi::freight_entry)},
    {"PB:72", &Prompts::p_PB, once(documents(pi::payments))},
    {"PD:73", &Prompts::p_PD, once(own()), "display"},
    {"TO?", &Prompts::p_TO, amounts(pi::tax_entry)},
    {"TN:77+5", &Prompts::p_TN, posted_account(pi::total_entry)},
    {"TT:83", &Prompts::p_TT, amounts(pi::total_entry, -1)},
    {"WA?", &Prompts::p_WA, text(pi::t_wa)},
    {"PR?", &Prompts::p_PR, text(pi::t_pr)},
    {"CO?", text(pi::t_co)},
    {"SIN?", &Prompts::p_SIN, documents(pi::t_sin)},
};
PROMPTS(prompts)

static constexpr int line_fields[] = {pi::entry,       pi::freight_entry,  pi::tax_entry,
                                      pi::total_entry, pi::variance_entry, pi::variance_offset};
static constexpr u16 line_relations[] = {pi::variety, pi::lot};

static constexpr Kind bills = [] {
    Kind own = trade::purchase_bills;
    own.forms = {{{'4', "iat134"}}};
    own.status = {.at = pi::status, .high = pi::status_high, .once = ~0u};
    own.user = pi::user;
    own.background = sizeof(CropbillsStatic);
    own.line_fields = line_fields;
    own.line_relations = line_relations;
    return own;
}();

SeedBill::SeedBill(PWS* p) : On(bills, p), BoughtSeed(*this, own_.user_units) {}

seed::BoughtSeedColumns SeedBill::seed_columns() const
{
    return {p_.p_IN,       p_.p_UM, p_.p_HP, p_.p_LOC,           p_.p_DS,
            p_.p_UP,       p_.p_PL, p_.p_PS, {p_.p_QO, p_.p_QR}, {pi::ordered, pi::received},
            pi::unit_price};
}

std::unique_ptr<Kept> SeedBill::over(PWS* worker, kept_static& copy) const
{
    worker->Cropbills = static_cast<CropbillsStatic*>(&copy);
    return std::make_unique<SeedBill>(worker);
}

// ---- Start

static std::string setting(MMD* company, const char* key)
{
    uchar value[100] = "";
    return std::string(ctext(get_pref(company, -1, key, value)).whole());
}

// A rate that is not given is that of the others.
static TaxRates read_rates(MMD* company)
{
    const auto rate = [company](const char* key) { return fixed_point(setting(company, key).c_str(), 4); };
    TaxRates rates{rate("SEEDTAXRATE"), rate("NONSEEDTAXRATE"), rate("NONINVTAXRATE")};
    const i64 usual = rates.seed ? rates.seed : rates.other_goods ? rates.other_goods : rates.words;
    for (i64* const one : {&rates.seed, &rates.other_goods, &rates.words})
        if (!*one) *one = usual;
    return rates;
}

// A scanner begins what it reads with this character. Wherever the cursor stands in a line, that is its variety.
static void listen_for_scanner(const PWS* pws, CropbillsStatic& b)
{
    const std::string settings = text_in(b.company_defaults, rec::company::values, rec::company::l_pos);
    const size_t at = settings.find("WANLED=");
    const int code = at == settings.npos ? '^' : std::atoi(settings.substr(at + 7, 3).c_str());
    b.scan_lead = uchar(code);
    for (u16 column = b.pmt.p_QO; code > 0 && column <= b.pmt.p_AC; ++column) {
        const std::string ends = text_in(pws->screenMMD, rec::screen::exits, column);
        if (ends.find(char(code)) == ends.npos)
            fdput(pws->screenMMD, rec::screen::exits, column, (char(code) + ends).c_str());
    }
}

void ini()
{
    PWS* const pws = krt_pws();
    CropbillsStatic& b = block_in(pws, &PWS::Cropbills, "9.0(A)", "CROPBILLS");
    if (cmpb(get_screen_name(0), bills.screen) != 0) return;
    if (!start_posted(pws, b, bills.right)) return;
    SeedBill m(pws);
    map_prompts(m, prompts);
    MMD* const company = b.company_defaults;
    b.limits_salesman = sees_own_sales_only(b, bills.right);
    b.has_taxes = setting(company, "VAT") == "Y" || setting(company, "GST") == "Y";
    if (b.has_taxes) b.rates = read_rates(company);
    b.allows_cash = setting(company, "ALLOWCASHPURCHASE") == "Y";
    b.stock = company_account(company, rec::company::l_inventory);
    b.freight = company_account(company, rec::company::l_freight);
    b.tax = company_account(company, rec::company::l_sales_tax);
    listen_for_scanner(pws, b);
    set_howpak_prompts(pws->G_dbapl, pws, b.pmt.p_HP, b.pmt.p_LOC);
    const DMA wanted = pws->parentPWS ? pws->parentPWS->G_SuperEditDMA : 0;
    begin_posted(m);
    const Record refused(wanted && !b.record ? rcredf(m.dbcur, wanted, m.file()) : nullptr);
    if (const char* const reason = refused ? m.why_not(refused) : nullptr) message(MSGF_NOTE | MSGF_LOG, reason);
}

// ---- Whose it is

bool SeedBill::is_hidden(MMD* bill) const
{
    return own_.limits_salesman && is_sold_by_others(dbcur, bill, pi::salesman);
}

const char* SeedBill::why_not(MMD* bill) const
{
    if (kind.status.of(bill) & kind.state_mask) return "Can't select a debit/credit memo with this screen";
    return is_hidden(bill) ? "This invoice belongs to another\rsalesman. You may not view it." : nullptr;
}

bool SeedBill::is_statement() const { return own_.record && !is_blank(fdget(own_.record, pi::paid_as, 1)); }

bool SeedBill::stays_as_filed()
{
    const bool is_open = !(status() & (STATUS_VOID | STATUS_CLOSED));
    if (is_statement())
        message(MSGF_TIMED,
                (std::string("A grower's statement stays as it is") +
                 (is_open ? ", and is paid on Checks.\rIf it is wrong, void it" : ". Void it") + ", and pay him anew.")
                    .c_str());
    return is_statement();
}

// Who may not file it again learns so before he types.
bool SeedBill::is_final()
{
    if (own_.locked) return false;
    if (!holds(kind.right, kind.refile_right)) {
        message(MSGF_TIMED, why_refused("You have insufficient privileges to edit this record."));
        return true;
    }
    if (status() & STATUS_CLOSED) message(MSGF_TIMED, "This invoice has been paid. Use caution when editing.");
    return false;
}

// ---- An empty one

void SeedBill::put_defaults()
{
    own_.answers[0] = 0;
    own_.taken_over = {};
    own_.paid_done = own_.was_cash = 0;
    own_.owed.read(own_.company_defaults);
    own_.line_account = trade::usual_expense({}, own_.company_defaults);
    set(p_.p_TR, fdget(own_.company_defaults, rec::company::values, rec::company::l_vendor_terms));
    trade::read_terms(head(), own_.terms);
    set(p_.p_SV, fdget(own_.company_defaults, rec::company::values, rec::company::l_ship_via));
    set_account(p_.p_TN, 0, own_.owed.of(own_.terms));
    set_account(p_.p_FC, 0, own_.freight);
    trade::offer_ship_to(*this, head(), nullptr);
}

void SeedBill::recall(const Kept& typed)
{
    const CropbillsStatic& was = static_cast<const SeedBill&>(typed).own_;
    own_.owed = was.owed;
    own_.line_account = was.line_account;
    own_.terms = was.terms;
    own_.paid_done = was.paid_done;
    own_.was_cash = was.was_cash;
    own_.taken_over = was.taken_over;
}

// As a copy and a doubled line begin: this seed is still to come.
void SeedBill::begin_line(u16 line)
{
    if (mark_received(line, false)) show_variance(line);
}

// The next bill has another number of the vendor's, and nobody has paid it.
void SeedBill::keep_copy()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) begin_line(line);
    own_.paid_done = 1;
    show_due();
    show_total();
}

// ---- What there is of a line's seed

void show_seed()
{
    PWS* const pws = krt_pws();
    if (!SeedBill::started()) return;
    cpn(text_of(SeedBill::started()->pmt.p_UM, pws->G_fldlin), pws->G_arg, 2);
    showvarietybook();
}

void does_nothing() {}

}  // namespace cropbills
