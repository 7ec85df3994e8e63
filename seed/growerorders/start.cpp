// The three screens: which records each of them shows, and an empty one.
#include "growerorders.h"
#include "../../document/history.h"
#include "places.h"
#include "rec/company.h"

namespace growerorders
{

using namespace document;
using namespace slots;
namespace po = rec::seed_po;

static constexpr Prompt prompts[] = {
    {"PO:9", &Prompts::p_NO, text(po::number)},
    {"DT:11", &Prompts::p_DT, day(po::date)},
    {"NM:10", &Prompts::p_NM, {As::nothing, Find::name}, "ends=+"},
    {"#", &Prompts::p_POUND},
    {"SH:12?", &Prompts::p_SH, once({As::text, Find::day, po::ship_date})},
    {"SO:14?", text(po::t_so)},
    {"OB:15?", &Prompts::p_OB, text(po::invoice_text)},
    {"SM:16?", &Prompts::p_SM, name(po::salesman)},
    {"TR:22", &Prompts::p_TR, text(po::terms)},
    {"ST:23?", &Prompts::p_ST, name(po::ship_to)},
    {"SV:24?", &Prompts::p_SV, text(po::ship_via)},
    {"FO:25?", &Prompts::p_FO, text(po::fob)},
    {"TA:26+5", &Prompts::p_TA, account(po::doc_account)},
    {"FL:32", &Prompts::p_FL, status()},
    {"SP:34?", &Prompts::p_SP, text(po::t_sp)},
    {"BR:35?", &Prompts::p_BR, name(po::broker)},
    {"BN:36?", &Prompts::p_BN, text(po::t_bn)},
    {"CC:37?", text(po::t_cc)},
    {"PY:38?", &Prompts::p_PY, numbers(po::crop_year)},
    {"CN:42?", &Prompts::p_CN, text(po::vendor_account_no)},
    {"CO:75", &Prompts::p_CO, text(po::comments)},
    {"FR?", text(po::t_fr)},
    {"NC?", &Prompts::p_NC, numbers(po::receipts_left)},
    {"WA?", text(po::invoice_text2)},
    {"SD", &Prompts::p_SD, once(day(po::t_sd))},
    {"CD?", &Prompts::p_CD, once(day(po::closing_date))},
    {"LI?", &Prompts::p_LI, once(day(po::last_receipt))},
    {"DD?", once(day(po::t_dd))},
    {"SDT?", text(po::t_sdt)},
    {"SHD?", text(po::t_shd)},
    {"FM?", &Prompts::p_FM, name(po::field_man)},
    {"CL?", &Prompts::p_CL, name(po::t_cl)},
    {"GT", &Prompts::p_GT, own()},
    {"BV?", &Prompts::p_BV},
    {"PI?", &Prompts::p_PI, once(documents(po::documents))},
    {"PA?", &Prompts::p_PA},
    {"MF?", &Prompts::p_MF},
    {"GL?", &Prompts::p_GL},
    {"DF?", &Prompts::p_DF},
    {"MP?", &Prompts::p_MP},
    {"GN?", &Prompts::p_GN},
    {"QO:52", &Prompts::p_QO, quantities(po::ordered)},
    {"ND:53", &Prompts::p_ND, quantities(po::open_quantity)},
    {"UM:55", &Prompts::p_UM, text(po::unit)},
    {"IN:56+1", &Prompts::p_IN, slots::seed(po::variety, po::lot)},
    {"HP:57", &Prompts::p_HP, {As::nothing, Find::text, po::package}},
    {"LOC?", &Prompts::p_LOC},
    {"ID:62?", &Prompts::p_ID, once(text(po::line_ship_date))},
    {"VP:63?", &Prompts::p_VP, text(po::order_text)},
    {"DS:64", &Prompts::p_DS, text(po::description)},
    {"PR:65?", &Prompts::p_PR, {As::nothing, Find::names, po::producer}},
    {"UC:66", &Prompts::p_UC, prices(po::unit_cost)},
    {"AC:68+5", &Prompts::p_AC, account_columns(po::account, po::job)},
    {"CP?", &Prompts::p_CP, text(po::cost_text)},
    {"PL?", &Prompts::p_PL, text(po::pls_mark)},
    {"PS?", &Prompts::p_PS, text(po::pls_factor)},
    {"OQ?", &Prompts::p_OQ, quantities(po::first_ordered)},
    {"QA?", &Prompts::p_QA},
    {"AR:39?", &Prompts::p_AR, quantities(po::acres)},
    {"AD?", &Prompts::p_AD, once_a_line(text(po::changed_on))},
    {"PC?", &Prompts::p_PC, once(documents(po::drawn_on))},
    {"PN?", &Prompts::p_PN, once(numbers(po::line_no))},
    {"PD:47?", &Prompts::p_PD, documents(po::pcontract)},
    {"ON:33?", &Prompts::p_ON, once(documents(po::sales_order))},
    {"SL?", &Prompts::p_SL, documents(po::stock_seed)},
    {"CRP?", &Prompts::p_CRP, documents(po::crop)},
    {"FI:40?", &Prompts::p_FI, text(po::land_number)},
    {"ZO?", &Prompts::p_ZO, text(po::zone)},
    {"TT?", &Prompts::p_TT, text(po::t_tt)},
    {"PQ?", text(po::t_pq)},
    {"CT?", &Prompts::p_CT, text(po::t_ct)},
    {"PH?", text(po::t_ph)},
    {"CE?", text(po::t_ce)},
    {"SQ?", text(po::t_sq)},
    {"FH?", &Prompts::p_FH, text(po::t_fh)},
    {"QR?", text(po::t_qr)},
    {"CF?", &Prompts::p_CF, text(po::t_cf)},
    {"LD?", text(po::t_ld)},
    {"CY?", &Prompts::p_CY, text(po::t_cy)},
    {"EN?", &Prompts::p_EN, text(po::t_en)},
    {"PT?", text(po::t_pt)},
    {"MR?", text(po::t_mr)},
    {"SX?", text(po::t_sx)},
    {"FX?", text(po::t_fx)},
    {"CS?", text(po::t_cs)},
    {"GM?", text(po::t_gm)},
    {"CR?", text(po::t_cr)},
    {"SC?", text(po::t_sc)},
    {"SU?", text(po::t_su)},
    {"SS?", text(po::t_ss)},
    {"SY?", text(po::t_sy)},
    {"QC?", text(po::t_qc)},
    {"SZ?", text(po::t_sz)},
    {"P1?", text(po::t_p1)},
    {"PF?", &Prompts::p_PF, text(po::t_pf)},
    {"CTP?", &Prompts::p_CTP, text(po::t_ctp)},
    {"PRB?", &Prompts::p_PRB, text(po::t_prb)},
    {"+-?", &Prompts::p_PLUSMINUS, codes(po::line_codes)},
    {"RCV?", &Prompts::p_RCV, once_a_line(text(po::received))},
    {"PDF?", &Prompts::p_PDF, text(po::pdf_files)},
};
PROMPTS(prompts)

static constexpr Kind kind_of(const char* screen, const char* title, const char* word, u32 state)
{
    Kind kind = {
        .screen = screen,
        .file_name = "PO",
        .title = title,
        .menu_title = title,
        .number_word = word,
        .forms = {{{'3', "iat173"}}},
        .right = rights::purchase_orders,
        .end_right = RIGHT_VOID | RIGHT_DELETE,
        .file = places::purchase_orders.file,
        .index = places::purchase_orders.index,
        .number = po::number,
        .status = {.codes = po::codes, .marks = {"0", "1", "2", "5"}},
        .date = po::date,
        .party = po::vendor,
        .in_company_money = true,
        .user = po::user,
        .background = sizeof(GrowerordersStatic),
    };
    kind.state_mask = STATUS_KIND;
    kind.state = u16(state);
    return kind;
}
static constexpr Kind kinds[] = {
    kind_of("PO", "Purchase order", "order", 0),
    kind_of("GROWER CONTRACT", "Grower contract", "contract", STATUS_KIND),
    kind_of("RFQ", "Request for quotation", "request", STATUS_KIND),
};

static const Kind& kind_on(const PWS* pws)
{
    uchar shown[100];
    cpn(krt_screen_name(pws->ScreenName), shown, sizeof shown - 1);
    const auto is_here = [&](const Kind& kind) { return cmpb(shown, krt_screen_name(kind.screen)) == 0; };
    const auto* const found = std::ranges::find_if(kinds, is_here);
    return found == std::end(kinds) ? kinds[0] : *found;
}

SeedOrder::SeedOrder(PWS* p) : On(kind_on(p), p), BoughtSeed(*this, own_.user_units) {}

seed::BoughtSeedColumns SeedOrder::seed_columns() const
{
    return {p_.p_IN,      p_.p_UM, p_.p_HP, p_.p_LOC,           p_.p_DS,
            p_.p_UC,      p_.p_PL, p_.p_PS, {p_.p_QO, p_.p_ND}, {po::ordered, po::open_quantity},
            po::unit_cost};
}

std::unique_ptr<Kept> SeedOrder::over(PWS* worker, kept_static& copy) const
{
    worker->Growerorders = static_cast<GrowerordersStatic*>(&copy);
    return std::make_unique<SeedOrder>(worker);
}

// ---- Start

void ini()
{
    PWS* const pws = krt_pws();
    GrowerordersStatic& b = block_in(pws, &PWS::Growerorders, "9.0(A)", "GROWERORDERS");
    if (std::ranges::none_of(kinds, [](const Kind& kind) { return IsScreenName(0, kind.screen); })) return;
    if (!start(pws, b, rights::purchase_orders)) return;
    SeedOrder m(pws);
    map_prompts(m, prompts);
    b.limits_salesman = sees_own_sales_only(b, rights::purchase_orders);
    b.owed.read(b.company_defaults);
    b.other_account = company_account(b.company_defaults, rec::company::l_inventory);
    set_howpak_prompts(pws->G_dbapl, pws, b.pmt.p_HP, b.pmt.p_LOC);
    const DMA wanted = pws->parentPWS ? pws->parentPWS->G_SuperEditDMA : 0;
    begin(m);
    const Record refused(wanted && !b.record ? rcredf(m.dbcur, wanted, m.file()) : nullptr);
    if (refused) message(MSGF_NOTE | MSGF_LOG, m.why_not(refused));
}

Counter SeedOrder::counter() const
{
    if (kind.screen == kinds[1].screen) return {{"growercontract", "po"}, {"po", "po"}};
    if (kind.screen == kinds[2].screen) return {{"rfq", "po"}, {"po", "po"}};
    return {"po", "po"};
}

bool SeedOrder::is_order() const { return !kind.state; }
bool SeedOrder::is_contract() const { return kind.screen == kinds[1].screen; }

// ---- Whose it is

bool SeedOrder::is_hidden(MMD* order) const
{
    return own_.limits_salesman && !own_.shows_all && is_sold_by_others(dbcur, order, po::salesman);
}

const char* SeedOrder::why_not(MMD* order) const
{
    if ((kind.status.of(order) & kind.state_mask) != kind.state)
        return is_order() ? "Can't view a contract with this screen.\rUse the Grower Contract screen instead."
                          : "Can't view an order with this screen.\rUse the Purchase Order screen instead.";
    return is_hidden(order) ? "This order belongs to another\rsalesman. You may not view it." : nullptr;
}

void SeedOrder::enter_number()
{
    enter_number_unless(*this, [this](MMD* filed) { return why_not(filed); });
}

// Reports are about all of them, whichever screen they were started from.
MMD* next_order(u16 dbcur, u16 restart)
{
    if (!SeedOrder::started()) return nullptr;
    SeedOrder m(krt_pws());
    if (dbcur) m.dbcur = dbcur;
    const Keep all(SeedOrder::started()->shows_all, u16(1));
    return m.index() ? next_match(m, restart) : nullptr;
}

// ---- An empty one

void SeedOrder::put_defaults()
{
    own_.answers[0] = 0;
    own_.told_for = 0;
    set(p_.p_SD, own_.dateS);
    set(p_.p_TR, fdget(own_.company_defaults, rec::company::values, rec::company::l_vendor_terms));
    trade::read_terms(head(), own_.terms);
    set_account(p_.p_TA, 0, own_.owed.payable);
    own_.line_account = company_account(own_.company_defaults, rec::company::l_expense);
    trade::offer_ship_to(*this, head(), nullptr);
}

void SeedOrder::recall(const Kept& typed)
{
    const GrowerordersStatic& was = static_cast<const SeedOrder&>(typed).own_;
    own_.owed = was.owed;
    own_.line_account = was.line_account;
    own_.terms = was.terms;
}

// Who files orders goes on with the sales order that the next one is for, where that stands on the first page.
u16 SeedOrder::cursor() const { return on_screen(p_.p_ON) && ck_whichpage(p_.p_ON) <= 1 ? p_.p_ON : Kept::cursor(); }

static void clear_code(u16 prompt_number, u16 line, const char* closed)
{
    uchar codes[200];
    cpn(text_of(prompt_number, line), codes, sizeof codes - 1);
    ClearFlagString(codes, closed);
    set_line(prompt_number, line, codes);
}

// As a copy and a doubled line begin: ordered again is what was ordered in the end, and nothing of it has come.
void SeedOrder::begin_line(u16 line)
{
    if (on_screen(p_.p_EN) && !is_blank(text_of(p_.p_EN, line)))
        set_line(p_.p_QO, line, text_in(nullptr, p_.p_EN, line).c_str());
    const std::string ordered = text_in(nullptr, p_.p_QO, line);
    set_line(p_.p_ND, line, ordered.c_str());
    if (on_screen(p_.p_OQ) && !is_blank(text_of(p_.p_OQ, line))) set_line(p_.p_OQ, line, ordered.c_str());
    if (on_screen(p_.p_PLUSMINUS)) clear_code(p_.p_PLUSMINUS, line, "C");
}

void SeedOrder::keep_copy()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) begin_line(line);
    clear_code(p_.p_FL, 1, "3");
    leave_last_crop();
    show_total();
}

void SeedOrder::mark_void()
{
    VoidMark{p_.p_BV, own_.big_void, own_.big_void_on}.put(pws, status() & STATUS_VOID && on_screen(p_.p_BV));
}

void SeedOrder::say_void() const
{
    if (own_.record)
        VoidMark{p_.p_BV, own_.big_void, own_.big_void_on}.paint(pws);
    else
        pws->scr_idle = 0;
}

// ---- Pages, and what there is of a line's seed

void turn_page() { document::turn_page(2); }

void show_seed()
{
    PWS* const pws = krt_pws();
    if (!SeedOrder::started()) return;
    cpn(text_of(SeedOrder::started()->pmt.p_UM, pws->G_fldlin), pws->G_arg, 2);
    showvarietybook();
}

}  // namespace growerorders
