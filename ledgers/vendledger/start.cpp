// Starting the vendor screen: its labels and the fields they show.
#include "vendledger.h"
#include "rec/company.h"
#include "rec/one.h"

using namespace document;

static constexpr LabelOf<aps_pmt> labels[] = {
    {"S1", &aps_pmt::p_S1}, {"S2", &aps_pmt::p_S2}, {"S3", &aps_pmt::p_S3}, {"S4", &aps_pmt::p_S4},
    {"PR", &aps_pmt::p_PR}, {"TN", &aps_pmt::p_TN}, {"TR", &aps_pmt::p_TR}, {"SV", &aps_pmt::p_SV},
    {"CA", &aps_pmt::p_CA}, {"RT", &aps_pmt::p_RT}, {"VF", &aps_pmt::p_VF}, {"CB", &aps_pmt::p_CB},
    {"OI", &aps_pmt::p_OI}, {"GL", &aps_pmt::p_GL}, {"VC", &aps_pmt::p_VC}, {"IN", &aps_pmt::p_IN},
    {"SH", &aps_pmt::p_SH}, {"OD", &aps_pmt::p_OD}, {"AP", &aps_pmt::p_AP}, {"DA", &aps_pmt::p_DA},
    {"AT", &aps_pmt::p_AT}, {"RE", &aps_pmt::p_RE}, {"FT", &aps_pmt::p_FT}, {"AM", &aps_pmt::p_AM},
    {"DO", &aps_pmt::p_DO}, {"TP", &aps_pmt::p_TP}, {"SD", &aps_pmt::p_SD}, {"RK", &aps_pmt::p_RK},
    {"HB", &aps_pmt::p_HB}, {"HI", &aps_pmt::p_HI}, {"AI", &aps_pmt::p_AI}, {"LI", &aps_pmt::p_LI},
    {"LP", &aps_pmt::p_LP}, {"DP", &aps_pmt::p_DP}, {"DL", &aps_pmt::p_DL}, {"NI", &aps_pmt::p_NI},
    {"CD", &aps_pmt::p_CD}, {"CX", &aps_pmt::p_CX}, {"FO", &aps_pmt::p_FO}};

namespace
{

constexpr FieldOf<aps_pmt> name_fields[] = {{&aps_pmt::p_IN, rec::name::extra_it}};

constexpr FieldOf<aps_pmt> vendor_fields[] = {
    {&aps_pmt::p_AL, rec::ap::search_names},
    {&aps_pmt::p_VC, rec::ap::comments},
    {&aps_pmt::p_TN, rec::ap::tn},
    {&aps_pmt::p_OI, rec::ap::oi},
    {&aps_pmt::p_TR, rec::ap::terms},
    {&aps_pmt::p_CA, rec::ap::ca},
    {&aps_pmt::p_S1, rec::ap::extra},
    {&aps_pmt::p_S2, rec::ap::extra + 1},
    {&aps_pmt::p_S3, rec::ap::extra + 2},
    {&aps_pmt::p_S4, rec::ap::extra + 3},
    {&aps_pmt::p_PR, rec::ap::pr},
    {&aps_pmt::p_SV, rec::ap::ship_via},
    {&aps_pmt::p_OD, rec::ap::opened},
    {&aps_pmt::p_DA, rec::ap::da},
    {&aps_pmt::p_AT, rec::ap::at},
    {&aps_pmt::p_RE, rec::ap::re},
    {&aps_pmt::p_CD, rec::ap::comment_dates},
    {&aps_pmt::p_CX, rec::ap::comment_marks},
    {&aps_pmt::p_FO, rec::ap::fo},
    {&aps_pmt::p_VF, rec::ap::codes},
};

}  // namespace

vendledger_static* block() { return krt_pws()->aps; }

Master master()
{
    PWS* pws = krt_pws();
    return {vendors, pws, pws->G_dbapl, *pws->aps, pws->aps->pmt};
}

void ini_G_vendledger()
{
    PWS* pws = krt_pws();
    if (!pws->aps) {
        pws->aps = static_cast<vendledger_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(vendledger_static)));
        version_error("8.2(B)", "VENDLEDGER");
    }
    if (cmpb(get_screen_name(0), vendors.screen) != 0) return;
    if (!may_start(pws, vendors.right)) return;  // a refusal closes the screen: only this program's own
    payroll_check_for_admin();
    if (holds(vendors.right, RIGHT_FULL)) pws->G_4control |= GC4_SYSOP;
    Master m = master();
    map_prompts(m, pws->aps->pmt, labels, name_fields, vendor_fields);
    {
        const Record company(rcone(m.dbcur, rec::one::company));
        title(company);
    }
    begin_master(m);
    show_handed_name(m);
}

void put_defaults(Master& m)
{
    const aps_pmt& pmt = static_cast<vendledger_static&>(m.block).pmt;
    const Record company(rcone(m.dbcur, rec::one::company));
    uchar terms[30];
    set(pmt.p_OD, stodt2000(m.block.screen_date));
    set(pmt.p_TR, cpn(fdget(company, rec::company::values, rec::company::l_vendor_terms), terms, 29));
}
