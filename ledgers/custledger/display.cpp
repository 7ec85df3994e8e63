// What a customer shows and keeps beyond the fields that stand one to one on the screen.
#include "custledger.h"
#include "entries.h"
#include "rec/aux.h"
#include "rec/inv.h"

using namespace document;

namespace
{

// Moves a customer between records and screen through functions that the table customers, at the
// end, hands to the common master code. show_customer fills the prompts, and build_customer stores
// them again, each with the special prices last. Both work on m.block, where recordMMD is the
// customer record and nameMMD the name record. For searching, offer_key may turn a typed key into
// an item, and search_special has to read it the same way. own gives the customer's view of the
// block, so it is valid only for a Master whose block is a custledger_static.
custledger_static& own(Master& m) { return static_cast<custledger_static&>(m.block); }

// Showing and storing both ask this, so a line is read back the way it was written.
bool is_code(uchar kind) { return kind == 'C' || kind == 'P'; }

std::string code_text(uchar kind, ctext code)
{
    return (kind == 'P' ? "Product Line: " : "Category: ") + std::string(code.line());
}

// Special prices: for a category, a product line, or an item.
void show_special_prices(Master& m)
{
    const ars_pmt& pmt = own(m).pmt;
    MMD* const customer = m.block.recordMMD;
    // The three lists are kept separately, and a code line may have no link just as an item line
    // may have no code. The longest one therefore sets the count.
    const u16 lines = std::max({fdlin(customer, rec::ar::special_kind), fdlin(customer, rec::ar::special_code),
                                rllin(customer, rec::ar::special_item)});
    for (u16 line = 1; line <= lines; ++line) {
        const uchar kind = fdget(customer, rec::ar::special_kind, line)[0];
        const uchar* code = fdget(customer, rec::ar::special_code, line);
        // Taking 0 for a code line keeps a link on the same line from being shown instead of the
        // code.
        const DMA item = is_code(kind) ? 0 : rlget(customer, rec::ar::special_item, line);
        const Record record(rcred(m.dbcur, item));
        if (record) {
            // Text and link are set together: the text is what the user sees, the link is what
            // store_special_prices keeps.
            set_link(pmt.p_IN, line, fdget(record, rec::inv::number, 1), item);
            set_line(pmt.p_DE, line, fdget(record, rec::inv::description, 1));
        } else if (!is_blank(code)) {
            set_line(pmt.p_IN, line, code);
            set_line(pmt.p_DE, line, code_text(kind, code).c_str());
        }
    }
}

void store_special_prices(Master& m)
{
    const ars_pmt& pmt = own(m).pmt;
    // Leaves the stored prices alone when the screen can't show them; otherwise they would be
    // cleared with nothing to put back.
    if (!on_screen(pmt.p_IN)) return;
    MMD* const customer = m.block.recordMMD;
    fdput(customer, rec::ar::special_code, 0, "");
    while (rllin(customer, rec::ar::special_item)) rldel(customer, rec::ar::special_item, 1);
    const u16 lines = std::max(fdlin(nullptr, pmt.p_IN), rllin(nullptr, pmt.p_IN));
    for (u16 line = 1; line <= lines; ++line) {
        // A line marked C or P is stored by its text even if a link still hangs on the prompt.
        const DMA item = is_code(text_of(pmt.p_TY, line)[0]) ? 0 : rlget(nullptr, pmt.p_IN, line);
        rlput(customer, rec::ar::special_item, line, item);
        if (!item) fdputf(customer, rec::ar::special_code, line, text_of(pmt.p_IN, line));
    }
}

void show_one_link(Master& m, u16 relation, u16 prompt_number, u16 file, int field)
{
    // Shows a field of the linked record and sets the link behind it. Nothing is changed if the
    // link leads to no record or the screen lacks the prompt.
    const DMA link = rlget(m.block.recordMMD, relation, 0);
    const Record record(rcredf(m.dbcur, link, file));
    if (record && on_screen(prompt_number)) set_link(prompt_number, 1, fdget(record, field, 1), link);
}

void show_customer(Master& m)
{
    const ars_pmt& pmt = own(m).pmt;
    MMD* const customer = m.block.recordMMD;
    // The client's library is searched at run time by name, and the step is skipped when the
    // function isn't found.
    if (QuenvaleClient("TORNEL"))
        if (void* display = krt_find("tailorkit", "display_tornel")) reinterpret_cast<void (*)()>(display)();
    // The two links lead to different files, which is why file and field are passed along: places
    // are in the auxiliary file, salesmen among the names.
    show_one_link(m, rec::ar::location, pmt.p_LO, gbl->invauxfile[m.dbcur], rec::aux::number);
    show_one_link(m, rec::ar::salesman, pmt.p_SM, gbl->namefile[m.dbcur], rec::name::id);
    show_names(m.dbcur, customer, rec::ar::ship_to, pmt.p_SH);
    show_account(customer, rec::ar::sales_account, pmt.p_GL);
    show_account(customer, rec::ar::tax_account, pmt.p_TA);
    show_account(customer, rec::ar::receivable_account, pmt.p_AR);
    uchar number[32];
    // A zero balance is not written to the prompt, and the same goes for the date and the flags
    // below.
    if (const i64 balance = fixget<i64>(customer, rec::ar::balance)) set(pmt.p_CB, s8dtb(balance, number, 31));
    if (const u16 day = fixget<u16>(customer, rec::ar::rx_date)) set(pmt.p_RX, stodt2000(day));
    if (const u16 flags = fixget<u16>(customer, rec::ar::flags)) set(pmt.p_CF, flagtb(flags));
    show_special_prices(m);
}

void build_customer(Master& m)
{
    const ars_pmt& pmt = own(m).pmt;
    MMD* const customer = m.block.recordMMD;
    // The client's step runs before the common ones, so where both write the same field the common
    // value stays.
    if (QuenvaleClient("TORNEL"))
        if (void* build = krt_find("tailorkit", "bldar_tornel")) reinterpret_cast<void (*)()>(build)();
    // Each link is stored only if its prompt is on the screen; without this test a screen lacking
    // the prompt would wipe the link.
    if (on_screen(pmt.p_LO)) rlput(customer, rec::ar::location, 1, rlget(nullptr, pmt.p_LO, 0));
    if (on_screen(pmt.p_SM)) rlput(customer, rec::ar::salesman, 1, rlget(nullptr, pmt.p_SM, 0));
    store_links(customer, rec::ar::ship_to, pmt.p_SH);
    store_account(customer, rec::ar::sales_account, pmt.p_GL);
    store_account(customer, rec::ar::tax_account, pmt.p_TA);
    store_account(customer, rec::ar::receivable_account, pmt.p_AR);
    if (on_screen(pmt.p_RX)) fixput<u16>(customer, rec::ar::rx_date, dttos(text_of(pmt.p_RX)));
    // Starts with the stored flags, so the name record below still gets the right state when the
    // screen has no flags prompt.
    u16 flags = fixget<u16>(customer, rec::ar::flags);
    // Stores the typed flags and updates the local copy in one go, because the name record is set
    // from that copy.
    if (on_screen(pmt.p_CF)) fixput<u16>(customer, rec::ar::flags, flags = u16(btflag(text_of(pmt.p_CF))));
    MMD* const name = m.block.nameMMD;
    // Clears the inactive bit but keeps the name's other flags. The next statement sets it again
    // if the customer is inactive, so it follows the customer in both directions.
    const u16 of_name = u16(fixget<u16>(name, rec::name::flags) & ~rec::name::f_inactive_customer);
    fixput<u16>(name, rec::name::flags,
                u16(of_name | (flags & rec::ar::f_inactive ? rec::name::f_inactive_customer : 0)));
    store_special_prices(m);
}

i64 balance_of(MMD* customer) { return fixget<i64>(customer, rec::ar::balance); }

// One client keeps categories as items there.
constexpr u16 CATEGORY = 33, category_items = 12;

// Only these two comparisons need one definite item; others work on the text and must keep it.
bool is_whole_key(const SRH& sr) { return sr.key_mod == KEY_EQUAL || sr.key_mod == KEY_NOT_EQUAL; }

void offer_key(Master& m, u16 prompt_number)
{
    SRH& sr = m.block.sr;
    // search_special repeats the last two conditions. If they differ, it would compare text as an
    // item or an item as text.
    if (prompt_number != CATEGORY || !is_whole_key(sr) || !QuenvaleClient("TORNEL")) return;
    // The typed key is put where getinv can take it up, since none of its arguments carries the
    // text.
    cpn(sr.ck_ptr, m.pws->G_kout, 2049);
    m.pws->G_action = EXIT_ENTER;
    DMA item = 0, serial = 0, lot = 0, place = 0;
    getinv(0x80002800, &item, &serial, &lot, &place, nullptr);
    // The key now holds the item's DMA instead of characters, with its size in ck_addsize. If
    // getinv leaves item untouched, the key is 0.
    std::memcpy(sr.ck_key, &item, sizeof item);
    sr.ck_addsize = sizeof item;
}

i32 search_special(Master& m, u16 prompt_number)
{
    // Called for the rows marked Tests::own, which are 33, 91 and 164. The first and last are
    // dealt with by number, so what is left at the end is the special prices.
    SRH& sr = m.block.sr;
    if (prompt_number == CATEGORY) {
        // Here offer_key has replaced the text by an item, so the links are searched instead of
        // the field.
        if (is_whole_key(sr) && QuenvaleClient("TORNEL"))
            return mch_inv(m.dbcur, &sr, m.block.recordMMD, category_items, 0);
        uchar text[2000];
        // The copy is cut at 1999 characters to leave room for the terminator in the buffer.
        cpc(fdget(m.block.recordMMD, rec::ar::ca, 1), text, 1999);
        sr.st_test = text;
        sr.mult = 1;
        return mch(&sr, MCH_TEXT);
    }
    if (prompt_number == 164) {  // a client's own item list
        // For all other clients the prompt gives 0 without reading the record.
        if (!QuenvaleClient("TORNEL")) return 0;
        return mch_inv(m.dbcur, &sr, m.block.recordMMD, 14, 1);
    }
    uchar codes[2000];
    cpc(fdget(m.block.recordMMD, rec::ar::special_code, 1), codes, 1999);
    sr.st_test = codes;
    sr.mult = 1;
    // Codes come before items. A result of 1 or -1 is not taken as the answer but passes the
    // question on to the linked items; other results are returned at once.
    const i32 result = mch(&sr, MCH_TEXT);
    return result == 1 || result == -1 ? mch_inv(m.dbcur, &sr, m.block.recordMMD, rec::ar::special_item, 0) : result;
}

// ---- Comment lists

std::vector<CommentList> lists(Master& m)
{
    // Comments first, documents second. Built on each call, because the prompt numbers are read
    // from the block.
    const ars_pmt& p = own(m).pmt;
    return {{{{p.p_CD, Column::date},
              {p.p_CS, Column::text},
              {p.p_ADT, Column::date},
              {p.p_CX, Column::text},
              {p.p_CC, Column::plain_text}},
             {p.p_CC},
             p.p_CX},
            {{{p.p_RCD, Column::date},
              {p.p_RCB, Column::text},
              {p.p_RVD, Column::date},
              {p.p_RVB, Column::text},
              {p.p_EXD, Column::date},
              {p.p_RND, Column::date},
              {p.p_DOC, Column::text},
              {p.p_STA, Column::text},
              {p.p_COM, Column::text},
              {p.p_PDF, Column::text},
              {p.p_CRX, Column::plain_text}},
             {p.p_RCD, p.p_DOC, p.p_COM},
             p.p_CRX}};
}

u16 expand_source(Master& m, u16 on_page)
{
    const ars_pmt& p = own(m).pmt;
    u16 button_prompt;
    {
        // Set only for this one lookup; the closing brace ends it before anything else is asked.
        const WithBits quiet(m.pws->G_5control, GC5_QUIET_LABELS);
        button_prompt = pmtlbl("qb");
    }
    // A click on the button wins over the page shown. Otherwise pages 1, 2 and 3 lead to notes,
    // comments and document comments, and any other page gives 0.
    if (on_screen(button_prompt) && m.pws->G_mouse_prompt == button_prompt) return p.p_VARN[6];
    return on_page == 1 ? p.p_CM : on_page == 2 ? p.p_CC : on_page == 3 ? p.p_COM : 0;
}

// Undoes expand_source: a source on page 3 is p_COM, on page 2 p_CC, and any other source is sent
// to page 1.
u16 page_of(Master& m, u16 source) { return source == own(m).pmt.p_COM ? 3 : source == own(m).pmt.p_CC ? 2 : 1; }

// The first value is the prompt number as search_special receives it, so 33 here and CATEGORY must
// stay equal. Rows tested as name_text have a field of the name record; the other rows that have a
// field take it from the customer record. Rows with field 0 name none, as their test finds the
// data itself.
constexpr SearchRow search_rows[] = {
    {8, Tests::name_text, rec::name::id},
    {9, Tests::name_text, rec::name::full_name},
    {10, Tests::name_text, rec::name::search_names},
    {12, Tests::name_text, rec::name::address},
    {13, Tests::name_text, rec::name::city},
    {15, Tests::name_text, rec::name::state},
    {16, Tests::name_text, rec::name::postal_code},
    {17, Tests::name_text, rec::name::country},
    {18, Tests::name_text, rec::name::phone_labels},
    {19, Tests::name_text, rec::name::extra_tc},
    {20, Tests::name_text, rec::name::phones},
    {21, Tests::name_text, rec::name::extra_te},
    {23, Tests::name_text, rec::name::email},
    {25, Tests::name_text, rec::name::extra_it},
    {26, Tests::text, rec::ar::extra},
    {27, Tests::text, rec::ar::extra + 1},
    {28, Tests::text, rec::ar::extra + 2},
    {29, Tests::text, rec::ar::extra + 3},
    {30, Tests::name_text, rec::name::notes},
    {32, Tests::name_link, rec::ar::ship_to},
    {33, Tests::own, rec::ar::ca},
    {34, Tests::name_link, rec::ar::salesman},
    {35, Tests::text, rec::ar::re},
    {36, Tests::text, rec::ar::tax_number},
    {37, Tests::date, rec::ar::rx_date},
    {39, Tests::text, rec::ar::ship_via},
    {40, Tests::account, rec::ar::sales_account},
    {52, Tests::account, rec::ar::tax_account},
    {60, Tests::number, rec::ar::tax_rate},
    {61, Tests::number, rec::ar::credit_limit},
    {62, Tests::text, rec::ar::terms},
    {63, Tests::number, rec::ar::discount},
    {64, Tests::text, rec::ar::price_level},
    {66, Tests::flags, rec::ar::flags},
    {68, Tests::amount, rec::ar::balance},
    {69, Tests::text, rec::ar::comment_dates},
    {70, Tests::text, rec::ar::comment_cs},
    {71, Tests::text, rec::ar::comment_adt},
    {72, Tests::text, rec::ar::comment_marks},
    {73, Tests::text, rec::ar::comments},
    {76, Tests::text, rec::ar::doc_mark},
    {77, Tests::text, rec::ar::doc_rcd},
    {78, Tests::text, rec::ar::doc_rcb},
    {79, Tests::text, rec::ar::doc_rvd},
    {80, Tests::text, rec::ar::doc_rvb},
    {81, Tests::text, rec::ar::doc_exd},
    {82, Tests::text, rec::ar::doc_rnd},
    {83, Tests::text, rec::ar::doc_text},
    {84, Tests::text, rec::ar::doc_status},
    {85, Tests::text, rec::ar::doc_comment},
    {86, Tests::text, rec::ar::doc_pdf},
    {90, Tests::text, rec::ar::special_kind},
    {91, Tests::own, 0},
    {93, Tests::text, rec::ar::special_level},
    {95, Tests::number, rec::ar::special_price},
    {125, Tests::roles, 0},
    {164, Tests::own, 0},
};

}  // namespace

static void look_up(u16 prompt_number)
{
    // The numbers come from the block, so they are right only after the screen's labels have been
    // mapped.
    const ars_pmt& p = block()->pmt;
    Master m = master();
    if (prompt_number == p.p_SM || prompt_number == p.p_SH) enter_name_link(m, true);
    if (prompt_number == p.p_GL || prompt_number == p.p_AR || prompt_number == p.p_TA)
        enter_account(m, LK_EMPTY_OK | LK_ALONE);
}

// Gives the common master code everything above by name. search_rows on the right is the array, so
// its length follows when a row is added. offer_key and search_own belong together and must be
// changed together, as must expand_source and page_of.
const MasterKind customers = {
    .screen = "AR",
    .title = "Customer",
    .article = "a",
    .right = rights::customers,
    .link = rec::name::customer,
    .role = rec::name::f_customer,
    .file = &GBL::arfile,
    .index = &GBL::arix1,
    .own_user_field = rec::ar::user,
    .user_prompts = 151,
    .search = search_rows,
    .search_rows = u16(std::size(search_rows)),
    .canadian_zip = "***|-*********",
    .other_link = rec::name::vendor,
    .alpha_name_by_setting = true,
    .list_width = 120,
    .show_own = show_customer,
    .show_history = SnapShot,
    .build_own = build_customer,
    .clear_own = put_defaults,
    .search_own = search_special,
    .look_up = look_up,
    .offer_key = offer_key,
    .balance = balance_of,
    .lists = lists,
    .expand_source = expand_source,
    .page_of = page_of,
    .expanded_page = 6,
    .clears_to_first_page = true,
    .checks_screen_first = false,
    .offers_role_everywhere = false,
};
