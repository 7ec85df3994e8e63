// What a vendor shows and keeps beyond the fields that stand one to one on the screen.
#include "vendledger.h"

using namespace document;

namespace
{

const aps_pmt& prompts(Master& m) { return static_cast<vendledger_static&>(m.block).pmt; }

// What is owed is kept negative and shown positive.
i64 balance_of(MMD* vendor) { return -fixget<i64>(vendor, rec::ap::balance); }

void show_vendor(Master& m)
{
    const aps_pmt& pmt = prompts(m);
    MMD* const vendor = m.block.recordMMD;
    const DMA remit_to = rlget(vendor, rec::ap::remit_to, 0);
    const Record second(rcredf(m.dbcur, remit_to, gbl->namefile[m.dbcur]));
    if (second && on_screen(pmt.p_RT)) set_link(pmt.p_RT, 1, fdget(second, rec::name::id, 1), remit_to);
    show_names(m.dbcur, vendor, rec::ap::ship_to, pmt.p_SH);
    show_account(vendor, rec::ap::expense_account, pmt.p_GL);
    show_account(vendor, rec::ap::payable_account, pmt.p_AP);
    uchar number[32], terms[48];
    if (const i64 balance = balance_of(vendor)) set(pmt.p_CB, s8dtb(balance, number, 31));
    const u32 code = fixget<u32>(vendor, rec::ap::terms_code);
    if (is_blank(text_of(pmt.p_TR)) && code) set(pmt.p_TR, termtb(code, terms));
}

void build_vendor(Master& m)
{
    const aps_pmt& pmt = prompts(m);
    MMD* const vendor = m.block.recordMMD;
    if (on_screen(pmt.p_RT)) rlput(vendor, rec::ap::remit_to, 1, rlget(nullptr, pmt.p_RT, 0));
    store_links(vendor, rec::ap::ship_to, pmt.p_SH);
    store_account(vendor, rec::ap::expense_account, pmt.p_GL);
    store_account(vendor, rec::ap::payable_account, pmt.p_AP);
    MMD* const name = m.block.nameMMD;
    const u16 flags = u16(fixget<u16>(name, rec::name::flags) & ~rec::name::f_inactive_vendor);
    const bool inactive = CheckFlagString(fdget(vendor, rec::ap::codes, 1), "0");
    fixput<u16>(name, rec::name::flags, u16(flags | (inactive ? rec::name::f_inactive_vendor : 0)));
}

i32 search_own(Master&, u16) { return 0; }

std::vector<CommentList> lists(Master& m)
{
    const aps_pmt& p = prompts(m);
    return {{{{p.p_CD, Column::date}, {p.p_CX, Column::text}, {p.p_VC, Column::plain_text}}, {p.p_VC}, p.p_CX}};
}

u16 expand_source(Master& m, u16 on_page) { return on_page == 1 ? prompts(m).p_CM : prompts(m).p_VC; }
u16 page_of(Master& m, u16 source) { return source == prompts(m).p_CM ? 1 : 2; }

constexpr SearchRow search_rows[] = {
    {8, Tests::name_text, rec::name::id},
    {9, Tests::name_text, rec::name::full_name},
    {10, Tests::name_text, rec::name::search_names},
    {12, Tests::name_text, rec::name::address},
    {13, Tests::name_text, rec::name::city},
    {14, Tests::name_text, rec::name::state},
    {15, Tests::name_text, rec::name::postal_code},
    {16, Tests::name_text, rec::name::country},
    {17, Tests::name_text, rec::name::phone_labels},
    {18, Tests::name_text, rec::name::extra_tc},
    {19, Tests::name_text, rec::name::phones},
    {20, Tests::name_text, rec::name::extra_te},
    {22, Tests::name_text, rec::name::email},
    {24, Tests::name_text, rec::name::extra_it},
    {25, Tests::text, rec::ap::extra},
    {26, Tests::text, rec::ap::extra + 1},
    {27, Tests::text, rec::ap::extra + 2},
    {28, Tests::text, rec::ap::extra + 3},
    {29, Tests::name_text, rec::name::notes},
    {31, Tests::text, rec::ap::tn},
    {33, Tests::text, rec::ap::terms},
    {34, Tests::text, rec::ap::ship_via},
    {35, Tests::text, rec::ap::ca},
    {36, Tests::name_link, rec::ap::remit_to},
    {40, Tests::codes, rec::ap::codes},
    {41, Tests::text, rec::ap::oi},
    {42, Tests::account, rec::ap::expense_account},
    {56, Tests::amount, rec::ap::balance},
    {59, Tests::text, rec::ap::comments},
    {77, Tests::roles, 0},
};

}  // namespace

static void look_up(u16 prompt_number)
{
    const aps_pmt& p = block()->pmt;
    Master m = master();
    if (prompt_number == p.p_RT || prompt_number == p.p_SH) enter_name_link(m, false);
    if (prompt_number == p.p_GL || prompt_number == p.p_AP) enter_account(m, LK_EMPTY_OK);
}

const MasterKind vendors = {
    .screen = "AP",
    .title = "Vendor",
    .article = "a",
    .right = rights::vendors,
    .link = rec::name::vendor,
    .role = rec::name::f_vendor,
    .file = &GBL::apfile,
    .index = &GBL::apix1,
    .own_user_field = rec::ap::user,
    .user_prompts = 97,
    .search = search_rows,
    .search_rows = u16(std::size(search_rows)),
    .canadian_zip = "***|-*********",
    .other_link = rec::name::customer,
    .alpha_name_by_setting = true,
    .list_width = 150,
    .show_own = show_vendor,
    .show_history = VendorSnapshot,
    .build_own = build_vendor,
    .clear_own = put_defaults,
    .search_own = search_own,
    .look_up = look_up,
    .offer_key = nullptr,
    .balance = balance_of,
    .lists = lists,
    .expand_source = expand_source,
    .page_of = page_of,
    .expanded_page = 4,
    .clears_to_first_page = false,
    .checks_screen_first = true,
    .offers_role_everywhere = true,
};
