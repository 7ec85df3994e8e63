// Starting the customer screen: its labels, the fields they show, and the company's defaults.
#include "custledger.h"
#include "entries.h"
#include "rec/company.h"
#include "rec/one.h"

using namespace document;

static constexpr LabelOf<ars_pmt> labels[] = {
    {"%", &ars_pmt::p_PERCENT}, {"S1", &ars_pmt::p_S1},   {"S2", &ars_pmt::p_S2},   {"S3", &ars_pmt::p_S3},
    {"S4", &ars_pmt::p_S4},     {"PR", &ars_pmt::p_PR},   {"TR", &ars_pmt::p_TR},   {"SV", &ars_pmt::p_SV},
    {"CA", &ars_pmt::p_CA},     {"RP", &ars_pmt::p_RP},   {"SR", &ars_pmt::p_SR},   {"PC", &ars_pmt::p_PC},
    {"DI", &ars_pmt::p_DI},     {"CB", &ars_pmt::p_CB},   {"CL", &ars_pmt::p_CL},   {"CC", &ars_pmt::p_CC},
    {"GL", &ars_pmt::p_GL},     {"SH", &ars_pmt::p_SH},   {"SM", &ars_pmt::p_SM},   {"CF", &ars_pmt::p_CF},
    {"TA", &ars_pmt::p_TA},     {"IN", &ars_pmt::p_IN},   {"DE", &ars_pmt::p_DE},   {"PX", &ars_pmt::p_PX},
    {"IT", &ars_pmt::p_IT},     {"RE", &ars_pmt::p_RE},   {"LO", &ars_pmt::p_LO},   {"TY", &ars_pmt::p_TY},
    {"PD", &ars_pmt::p_PD},     {"OV", &ars_pmt::p_OV},   {"OD", &ars_pmt::p_OD},   {"GM", &ars_pmt::p_GM},
    {"FT", &ars_pmt::p_FT},     {"AM", &ars_pmt::p_AM},   {"DO", &ars_pmt::p_DO},   {"TP", &ars_pmt::p_TP},
    {"SD", &ars_pmt::p_SD},     {"RK", &ars_pmt::p_RK},   {"HB", &ars_pmt::p_HB},   {"HI", &ars_pmt::p_HI},
    {"AI", &ars_pmt::p_AI},     {"AP", &ars_pmt::p_AP},   {"YP", &ars_pmt::p_YP},   {"PL", &ars_pmt::p_PL},
    {"LI", &ars_pmt::p_LI},     {"LP", &ars_pmt::p_LP},   {"DP", &ars_pmt::p_DP},   {"DL", &ars_pmt::p_DL},
    {"NI", &ars_pmt::p_NI},     {"AF", &ars_pmt::p_AF},   {"YS", &ars_pmt::p_YS},   {"LS", &ars_pmt::p_LS},
    {"AR", &ars_pmt::p_AR},     {"VM", &ars_pmt::p_VM},   {"CY", &ars_pmt::p_CY},   {"RX", &ars_pmt::p_RX},
    {"UN", &ars_pmt::p_UN},     {"QU", &ars_pmt::p_QU},   {"PW", &ars_pmt::p_PW},   {"CD", &ars_pmt::p_CD},
    {"CS", &ars_pmt::p_CS},     {"ADT", &ars_pmt::p_ADT}, {"CX", &ars_pmt::p_CX},   {"CRX", &ars_pmt::p_CRX},
    {"RCD", &ars_pmt::p_RCD},   {"RCB", &ars_pmt::p_RCB}, {"RVD", &ars_pmt::p_RVD}, {"RVB", &ars_pmt::p_RVB},
    {"EXD", &ars_pmt::p_EXD},   {"RND", &ars_pmt::p_RND}, {"DOC", &ars_pmt::p_DOC}, {"STA", &ars_pmt::p_STA},
    {"COM", &ars_pmt::p_COM},   {"PDF", &ars_pmt::p_PDF}, {"SOT", &ars_pmt::p_SOT}, {"T1", &ars_pmt::p_T1},
    {"TTB", &ars_pmt::p_TTB},   {"C1", &ars_pmt::p_C1}};

namespace
{

constexpr FieldOf<ars_pmt> name_fields[] = {{&ars_pmt::p_IT, rec::name::extra_it},
                                            {&ars_pmt::p_UN, rec::name::web_user},
                                            {&ars_pmt::p_QU, rec::name::web_question},
                                            {&ars_pmt::p_PW, rec::name::web_word}};

constexpr FieldOf<ars_pmt> customer_fields[] = {
    {&ars_pmt::p_AL, rec::ar::search_names},
    {&ars_pmt::p_PC, rec::ar::price_level},
    {&ars_pmt::p_CL, rec::ar::credit_limit},
    {&ars_pmt::p_RP, rec::ar::tax_number},
    {&ars_pmt::p_SR, rec::ar::tax_rate},
    {&ars_pmt::p_SV, rec::ar::ship_via},
    {&ars_pmt::p_CC, rec::ar::comments},
    {&ars_pmt::p_TR, rec::ar::terms},
    {&ars_pmt::p_DI, rec::ar::discount},
    {&ars_pmt::p_CA, rec::ar::ca},
    {&ars_pmt::p_S1, rec::ar::extra},
    {&ars_pmt::p_S2, rec::ar::extra + 1},
    {&ars_pmt::p_S3, rec::ar::extra + 2},
    {&ars_pmt::p_S4, rec::ar::extra + 3},
    {&ars_pmt::p_PX, rec::ar::special_level},
    {&ars_pmt::p_PR, rec::ar::special_price},
    {&ars_pmt::p_TY, rec::ar::special_kind},
    {&ars_pmt::p_PD, rec::ar::special_discount},
    {&ars_pmt::p_RE, rec::ar::re},
    {&ars_pmt::p_OV, rec::ar::ov},
    {&ars_pmt::p_OD, rec::ar::opened},
    {&ars_pmt::p_GM, rec::ar::account_mask},
    {&ars_pmt::p_VM, rec::ar::vm},
    {&ars_pmt::p_CD, rec::ar::comment_dates},
    {&ars_pmt::p_CS, rec::ar::comment_cs},
    {&ars_pmt::p_ADT, rec::ar::comment_adt},
    {&ars_pmt::p_CX, rec::ar::comment_marks},
    {&ars_pmt::p_CRX, rec::ar::doc_mark},
    {&ars_pmt::p_RCD, rec::ar::doc_rcd},
    {&ars_pmt::p_RCB, rec::ar::doc_rcb},
    {&ars_pmt::p_RVD, rec::ar::doc_rvd},
    {&ars_pmt::p_RVB, rec::ar::doc_rvb},
    {&ars_pmt::p_EXD, rec::ar::doc_exd},
    {&ars_pmt::p_RND, rec::ar::doc_rnd},
    {&ars_pmt::p_DOC, rec::ar::doc_text},
    {&ars_pmt::p_STA, rec::ar::doc_status},
    {&ars_pmt::p_COM, rec::ar::doc_comment},
    {&ars_pmt::p_PDF, rec::ar::doc_pdf},
};

const struct {
    u16 ars_pmt::*prompt;
    int line;
} company_defaults[] = {{&ars_pmt::p_TR, rec::company::l_customer_terms},
                        {&ars_pmt::p_PC, rec::company::l_price_level},
                        {&ars_pmt::p_SV, rec::company::l_ship_via},
                        {&ars_pmt::p_CL, rec::company::l_credit_limit}};

void take_company_defaults(custledger_static& b, MMD* company)
{
    for (const auto& preset : company_defaults) {
        uchar text[2000];
        cpn(fdget(company, rec::company::values, u16(preset.line)), text, 1999);
        if (on_screen(b.pmt.*preset.prompt)) store_defaults(b.pmt.*preset.prompt, text);
    }
}

}  // namespace

custledger_static* block() { return krt_pws()->ars; }

Master master()
{
    PWS* pws = krt_pws();
    return {customers, pws, pws->G_dbapl, *pws->ars, pws->ars->pmt};
}

void make_block(PWS* pws)
{
    if (pws->ars) return;
    pws->ars = static_cast<custledger_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(custledger_static)));
    version_error("9.0(A)", "CUSTLEDGER");
}

void ini()
{
    PWS* pws = krt_pws();
    make_block(pws);
    if (cmpb(get_screen_name(0), customers.screen) != 0) return;
    if (!may_start(pws, customers.right)) return;
    payroll_check_for_admin();
    custledger_static& b = *pws->ars;
    if (holds(customers.right, RIGHT_FULL)) pws->G_4control |= GC4_SYSOP;
    Master m = master();
    map_prompts(m, b.pmt, labels, name_fields, customer_fields);
    const Record company(rcone(m.dbcur, rec::one::company));
    title(company);
    take_company_defaults(b, company);
    cpn(fdget(company, rec::company::values, rec::company::l_state), b.homestate, 3);
    uchar limited[100];
    get_pref(company, -1, "LSV", limited);
    b.limitsalesmanview = limited[0] == 'Y' && holds(customers.right, RIGHT_LIMITED);
    uchar own[100];
    get_pref(nullptr, 0, "IS QUENVALE", own);
    b.is_quenvale = own[0] == 'Y';
    begin_master(m);
    show_handed_name(m);
}

void put_defaults(Master& m)
{
    custledger_static& b = static_cast<custledger_static&>(m.block);
    set(b.pmt.p_OD, stodt2000(b.screen_date));
    if (!b.load_defs) return;
    const Record company(rcone(m.dbcur, rec::one::company));
    take_company_defaults(b, company);
}
