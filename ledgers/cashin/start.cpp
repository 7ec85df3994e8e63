// Starting the receipt screen: its labels and the accounts receipts are posted to.
#include "cashin.h"
#include "rec/company.h"

using namespace document;

static constexpr LabelOf<crs_pmt> labels[] = {{"OO", &crs_pmt::p_OO}, {"RT", &crs_pmt::p_RT}, {"CC", &crs_pmt::p_CC},
                                              {"SI", &crs_pmt::p_SI}, {"DS", &crs_pmt::p_DS}, {"AM", &crs_pmt::p_AM},
                                              {"DP", &crs_pmt::p_DP}, {"DA", &crs_pmt::p_DA}, {"NA", &crs_pmt::p_NA},
                                              {"IA", &crs_pmt::p_IA}, {"CN", &crs_pmt::p_CN}, {"RA", &crs_pmt::p_RA},
                                              {"CM", &crs_pmt::p_CM}, {"RD", &crs_pmt::p_RD}};

static constexpr FieldOf<crs_pmt> fields[] = {{&crs_pmt::p_OO, rec::cr::name_block},
                                              {&crs_pmt::p_DS, rec::cr::description},
                                              {&crs_pmt::p_DP, rec::cr::disc_percent},
                                              {&crs_pmt::p_CN, rec::cr::customer_check},
                                              {&crs_pmt::p_CM, rec::cr::memo}};

static Counter counter(const Posting&) { return {"cr", "no", nullptr, nullptr}; }

static void put_defaults(Posting&)
{
    cashin_static& b = *block();
    b.Rglcustgross = b.of_customer = b.Rglinc;
    b.custbal = 0;
    b.is_AR = b.fixed_cr_amount = 0;
    b.cash_shown = b.glcash;
    set_account(b.pmt.p_CC, 0, b.glcash);
}

static void keep_defaults(Posting&) { block()->glcash = block()->cash_shown; }

static std::string described_by(const Posting&) { return std::string(ctext(text_of(block()->pmt.p_OO)).line()); }

static u16 links_behind(const Posting& m)
{
    const crs_pmt& p = block()->pmt;
    const u16 prompt_number = m.pws->G_prompt;
    return prompt_number == p.p_CC || prompt_number == p.p_IA ? 5 : prompt_number == p.p_PC ? 4 : 0;
}

static void look_up(u16 prompt_number)
{
    const crs_pmt& p = block()->pmt;
    if (prompt_number == p.p_NM) cashin_name();
    if (prompt_number == p.p_SI) si();
    if (prompt_number == p.p_CC || prompt_number == p.p_IA || prompt_number == p.p_PC) account();
}

static void resolve_key(Posting& m, u16 prompt_number)
{
    SRH& sr = m.block.sr;
    if (prompt_number != block()->pmt.p_SI) return;
    if (resolve_number(sr, m.dbcur, {gbl->siix1[m.dbcur], gbl->piix1[m.dbcur], gbl->piix4[m.dbcur]})) return;
    sr.key_mod |= KEY_PATTERN;  // not on file: invoices that begin so
    sr.ck_ptr[lenstr(sr.ck_ptr) + 1] = 0;
    sr.ck_ptr[lenstr(sr.ck_ptr)] = '*';
}

static i32 search_own(Posting& m, const Filed& filed, u16) { return match_nets(m, payments(), filed); }

static std::vector<u16> touched(const Posting&) { return {block()->pmt.p_SI}; }

static PickList make_list(PWS* pws)
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"No.", COL_TEXT, 70},
                          {"Check", COL_TEXT, 70},
                          {"Name", COL_TEXT, 140},
                          {"Description", COL_TEXT, 170},
                          {"Net", COL_MONEY, 90}});
}

const PostingKind receipts = {
    .screen = "CR",
    .file_name = "CR",
    .title = "Cash Receipt",
    .short_title = "Cash Receipt",
    .number_word = "receipt",
    .taken_word = "Document",
    .has_been_used = " has been used.\rAssigning ",
    .right = rights::receipts,
    .void_right = RIGHT_VOID | RIGHT_DELETE_POSTED,
    .file = &GBL::crfile,
    .index = &GBL::crix1,
    .entry_kind = TJ_RECEIPT,
    .user_field = rec::cr::user,
    .line_fields = {rec::cr::line, rec::cr::disc_line, rec::cr::cash_line},
    .line_relations = {rec::cr::document},
    .search = {key_row(&crs_pmt::p_OO, Compare::address, rec::cr::name_block),
               key_row(&crs_pmt::p_CN, Compare::text, rec::cr::customer_check),
               key_row(&crs_pmt::p_CC, Compare::account, rec::cr::cash_line),
               key_row(&crs_pmt::p_RA, Compare::amounts, rec::cr::cash_line),
               key_row(&crs_pmt::p_SI, Compare::documents, rec::cr::document),
               key_row(&crs_pmt::p_DS, Compare::text, rec::cr::description),
               key_row(&crs_pmt::p_AM, Compare::amounts, rec::cr::line, -1),
               key_row(&crs_pmt::p_DP, Compare::number, rec::cr::disc_percent),
               key_row(&crs_pmt::p_DA, Compare::amounts, rec::cr::disc_line), key_row(&crs_pmt::p_NA, Compare::own),
               key_row(&crs_pmt::p_IA, Compare::account, rec::cr::line)},
    .counter = counter,
    .put_defaults = put_defaults,
    .keep_defaults = keep_defaults,
    .show_own = show_own,
    .described_by = described_by,
    .links_behind = links_behind,
    .is_final = is_final,
    .refuses = refuses,
    .write_own = write_own,
    .take_back = take_back,
    .touched = touched,
    .objects = objects,
    .keep_copy = keep_copy,
    .resolve_key = resolve_key,
    .look_up = look_up,
    .search_own = search_own,
    .make_list = make_list,
    .list_row = list_row,
};

cashin_static* block() { return krt_pws()->crs; }

Posting receipt()
{
    PWS* pws = krt_pws();
    return {receipts, pws, pws->G_dbapl, *pws->crs, pws->crs->pmt};
}

// The last two parts of a discount's account have places of their own: behind its amount stands the line's account.
static GL discount_account(u16 line)
{
    const crs_pmt& p = block()->pmt;
    GL account = account_at(p.p_DA, line);
    account.pc4 = account.pc3 ? rlget(nullptr, u16(p.p_IA + 6), line) : 0;
    account.job = rlget(nullptr, u16(p.p_IA + 7), line);
    if (!account.gl) account.gl = block()->glsdisc.gl;
    if (!account.pc1) account.pc1 = block()->glsdisc.pc1;
    return account;
}

void keep_discount_account(u16 line, const GL& account)
{
    const crs_pmt& p = block()->pmt;
    const DMA parts[] = {account.gl, account.pc1, account.pc2, account.pc3};
    for (u16 i = 0; i < std::size(parts); ++i) rlput(nullptr, u16(p.p_DA + i), line, parts[i]);
    rlput(nullptr, u16(p.p_IA + 6), line, account.pc4);
    rlput(nullptr, u16(p.p_IA + 7), line, account.job);
}

Payments payments()
{
    const cashin_static& b = *block();
    const crs_pmt& p = b.pmt;
    return {.pays_purchases = false,
            .run = p.lines(),
            .documents = p.p_SI,
            .amounts = p.p_AM,
            .percents = p.p_DP,
            .discounts = p.p_DA,
            .nets = p.p_NA,
            .accounts = p.p_IA,
            .cash = p.p_CC,
            .discount_account = discount_account,
            .layaway_account = b.Rgllay,
            .told_beyond_last_line = {MSGF_NOTE | MSGF_LOG, "Receipt can't have more than 500 lines"}};
}

void ini()
{
    PWS* pws = krt_pws();
    if (!pws->crs) {
        pws->crs = static_cast<cashin_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(cashin_static)));
        version_error("9.0(A)", "CASHIN");
    }
    if (cmpb(get_screen_name(0), receipts.screen) != 0) return;
    cashin_static& b = *pws->crs;
    if (!start_posting(pws, b, receipts.right)) return;
    Posting m = receipt();
    map_prompts(m, b.pmt, labels, fields);
    b.Rglinc = company_account(b.company_defaults, rec::company::l_income);
    b.glar = company_account(b.company_defaults, rec::company::l_receivable);
    b.glcash = company_account(b.company_defaults, rec::company::l_receipts_cash);
    if (!b.glcash.gl) b.glcash = company_account(b.company_defaults, rec::company::l_cash);
    b.glsdisc = company_account(b.company_defaults, rec::company::l_sales_discount);
    b.Rgllay = company_account(b.company_defaults, rec::company::l_layaway);
    begin_posting(m);
}
