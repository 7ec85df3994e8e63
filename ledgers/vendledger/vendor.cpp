// A vendor: his table of prompts, and what he shows and keeps beyond it.
#include "vendledger.h"
#include "../../trade/party_heads.h"
#include "rec/company.h"
#include "rec/gl.h"

using namespace document;
using namespace document::slots;

static constexpr Prompt prompts[] = {
    {"ID:8", &aps_pmt::p_NO, text(rec::name::id)},
    {"NM:9", &aps_pmt::p_NM, text(rec::name::full_name)},
    {"AL:10", &aps_pmt::p_AL, once(text(rec::name::search_names))},
    {"AD:12", &aps_pmt::p_AD, text(rec::name::address)},
    {"CT:13", &aps_pmt::p_CT, text(rec::name::city)},
    {"ST:14", &aps_pmt::p_ST, text(rec::name::state)},
    {"ZP:15", &aps_pmt::p_ZP, text(rec::name::postal_code)},
    {"CN:16", &aps_pmt::p_CN, text(rec::name::country)},
    {"TB:17", &aps_pmt::p_TB, text(rec::name::phone_labels)},
    {"TC:18?", text(rec::name::extra_tc)},
    {"TL:19", &aps_pmt::p_TL, text(rec::name::phones)},
    {"TE:20?", text(rec::name::extra_te)},
    {"EM:22", &aps_pmt::p_EM, text(rec::name::email)},
    {"IN:24?", text(rec::name::extra_it)},
    {"CM:29", &aps_pmt::p_CM, text(rec::name::notes)},
    {"OL:77", &aps_pmt::p_OL, once(own())},
    {"S1:25", beside(text(rec::ap::extra))},
    {"S2:26", beside(text(rec::ap::extra + 1))},
    {"S3:27", beside(text(rec::ap::extra + 2))},
    {"S4:28", beside(text(rec::ap::extra + 3))},
    {"PR?", beside(text(rec::ap::pr))},
    {"TN:31", beside(text(rec::ap::tn))},
    {"TR:33", &aps_pmt::p_TR, beside(text(rec::ap::terms))},
    {"SV:34", beside(text(rec::ap::ship_via))},
    {"CA:35", beside(text(rec::ap::ca))},
    {"RT:36", &aps_pmt::p_RT, beside(name(rec::ap::remit_to))},
    {"SH:37", &aps_pmt::p_SH, beside(names(rec::ap::ship_to))},
    {"FO:38", beside(text(rec::ap::fo))},
    {"DA:39", beside(text(rec::ap::da))},
    {"VF:40", &aps_pmt::p_VF, beside(codes(rec::ap::codes))},
    {"OI:41", beside(text(rec::ap::oi))},
    {"GL:42+5", &aps_pmt::p_GL, beside(account(rec::ap::expense_account))},
    {"AP:48+5", &aps_pmt::p_AP, beside(account(rec::ap::payable_account))},
    {"CB:56", &aps_pmt::p_CB, beside(once(own()))},
    {"CD:57", &aps_pmt::p_CD, beside({As::text, Find::day, rec::ap::comment_dates})},
    {"CX:58", &aps_pmt::p_CX, beside(text(rec::ap::comment_marks))},
    {"VC:59", &aps_pmt::p_VC, beside(text(rec::ap::comments))},
    {"OD:61", &aps_pmt::p_OD, beside({As::text, Find::day, rec::ap::opened})},
    {"AT?", beside(text(rec::ap::at))},
    {"RE?", beside(text(rec::ap::re))},
    {"BC:140", &aps_pmt::p_BC},
    {"TP:130", &aps_pmt::p_TP},
    {"SD:131", &aps_pmt::p_SD},
    {"DO:132", &aps_pmt::p_DO},
    {"RK:133", &aps_pmt::p_RK},
    {"AM:134", &aps_pmt::p_AM},
    {"FT:110", &aps_pmt::p_FT},
    {"LI:111", &aps_pmt::p_LI},
    {"LP:112", &aps_pmt::p_LP},
    {"HB:113", &aps_pmt::p_HB},
    {"HI:114", &aps_pmt::p_HI},
    {"AI:115", &aps_pmt::p_AI},
    {"NI:116", &aps_pmt::p_NI},
    {"DP:117", &aps_pmt::p_DP},
    {"DL:118", &aps_pmt::p_DL},
};
PROMPTS(prompts)

static constexpr Kind vendors = {
    .screen = "AP",
    .file_name = "NAME",
    .title = "Vendor",
    .menu_title = "Vendor",
    .taken_word = "ID",
    .numbered = " ",
    .described = " - ",
    .print_kind = HOT_NAME,
    .right = rights::vendors,
    .file = &GBL::namefile,
    .index = &GBL::nameix1,
    .number = rec::name::id,
};

static constexpr NamedKind role_of_vendors = {
    .kind = vendors,
    .article = "a",
    .link = rec::name::vendor,
    .role = rec::name::f_vendor,
    .file = &GBL::apfile,
    .index = &GBL::apix1,
    .user = rec::ap::user,
    .canadian_zip = "***|-*********",
    .never_with = rec::name::customer,
    .alpha_name_by_setting = true,
    .list_width = 150,
    .expanded_page = 4,
    .offers_role_everywhere = true,
};

Vendor::Vendor(PWS* p) : On(role_of_vendors, p) {}

void ini_G_vendledger()
{
    PWS* pws = krt_pws();
    vendledger_static& own = block_in(pws, &PWS::aps, "8.2(B)", "VENDLEDGER");
    if (cmpb(get_screen_name(0), vendors.screen) != 0) return;
    if (!start(pws, own, vendors.right)) return;  // a refusal closes the screen: only this program's own
    payroll_check_for_admin();
    Vendor m(pws);
    start_named(m, prompts);
}

void Vendor::put_role_defaults()
{
    set(p_.p_OD, stodt2000(block.screen_date));
    set(p_.p_TR, fdget(block.company_defaults, rec::company::values, rec::company::l_vendor_terms));
}

// What is owed is kept negative and shown positive.
i64 Vendor::balance(MMD* vendor) const { return -fixget<i64>(vendor, rec::ap::balance); }

void Vendor::show_role()
{
    const u32 code = fixget<u32>(block.role, rec::ap::terms_code);
    if (is_blank(text_of(p_.p_TR)) && code) set(p_.p_TR, termtb(code));
}

void Vendor::write_role()
{
    const u16 flags = u16(fixget<u16>(block.record, rec::name::flags) & ~rec::name::f_inactive_vendor);
    const bool inactive = CheckFlagString(fdget(block.role, rec::ap::codes, 1), "0");
    fixput<u16>(block.record, rec::name::flags, u16(flags | (inactive ? rec::name::f_inactive_vendor : 0)));
}

// "HOLD" would be no code, and he be paid.
bool Vendor::refuses() { return Named::refuses() || refuses_flags(*this, p_.p_VF, 'Z'); }

// All bills of his follow it: elsewhere they are never due.
const char* Vendor::wrong_type(u16 prompt_number, u32 type) const
{
    return prompt_number == p_.p_AP && !(type & rec::gl::f_payable) ? "Account type should be ACCOUNTS PAYABLE" : nullptr;
}

void Vendor::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_RT || prompt_number == p_.p_SH) enter_name_link(*this);
    if (prompt_number == p_.p_GL || prompt_number == p_.p_AP) document::enter_account(*this);
}

void Vendor::enter_terms()
{
    if (!trade::enters_terms(*this, p_.p_TR) && !is_looked_for(*this)) return;
    term_struct terms;
    uchar text[101];
    cvterms(0, text_of(p_.p_TR), &terms, text, sizeof text);
    set(p_.p_TR, ucl(text));
}

// ---- Comments

std::vector<CommentList> Vendor::lists() const
{
    return {{{{p_.p_CD, Column::date}, {p_.p_CX, Column::text}, {p_.p_VC, Column::plain_text}}, {p_.p_VC}, p_.p_CX}};
}

u16 Vendor::expand_source(u16 on_page) const { return on_page == 1 ? p_.p_CM : p_.p_VC; }
u16 Vendor::page_of(u16 source) const { return source == p_.p_CM ? 1 : 2; }
