// A customer: his table of prompts, and what he shows and keeps beyond it.
#include "custledger.h"
#include "../../trade/client_steps.h"
#include "../../trade/pricing.h"
#include "../../trade/sales_terms.h"
#include "rec/aux.h"
#include "rec/company.h"
#include "rec/inv.h"

using namespace document;
using namespace document::slots;

// Drives the customer screen from one table that ties labels to prompts, to the fields behind them
// and to the way they are searched. Rows wrapped in beside belong to the customer's own AR record,
// own_.role; the others that have a field use the name record, own_.record. Customer adds what a
// row can't express: special prices, the location link, the inactive flag kept in both records,
// and two-step searches. ini gets the block, checks the screen and the right, and then starts a
// Customer with this table. Prompt numbers are reached through p_, the session's state through
// own_.
static constexpr Prompt prompts[] = {
    {"ID:8", &ars_pmt::p_NO, text(rec::name::id)},
    {"NM:9", &ars_pmt::p_NM, text(rec::name::full_name)},
    {"AL:10", &ars_pmt::p_AL, once(text(rec::name::search_names))},
    {"AD:12", &ars_pmt::p_AD, text(rec::name::address)},
    {"CT:13", &ars_pmt::p_CT, text(rec::name::city)},
    {"ST:15", &ars_pmt::p_ST, text(rec::name::state)},
    {"ZP:16", &ars_pmt::p_ZP, text(rec::name::postal_code)},
    {"CN:17", &ars_pmt::p_CN, text(rec::name::country)},
    {"TB:18", &ars_pmt::p_TB, text(rec::name::phone_labels)},
    {"TC?", text(rec::name::extra_tc)},
    {"TL:20", &ars_pmt::p_TL, text(rec::name::phones)},
    {"TE?", text(rec::name::extra_te)},
    {"EM:23", &ars_pmt::p_EM, text(rec::name::email)},
    {"IT?", text(rec::name::extra_it)},
    {"CM:30", &ars_pmt::p_CM, text(rec::name::notes)},
    {"OL:125", &ars_pmt::p_OL, once(own())},
    {"UN:98", text(rec::name::web_user)},
    {"PW:99", secret(rec::name::web_word)},
    {"QU:100", text(rec::name::web_question)},
    {"S1:26", beside(text(rec::ar::extra))},
    {"S2:27", beside(text(rec::ar::extra + 1))},
    {"S3:28", beside(text(rec::ar::extra + 2))},
    {"S4:29", beside(text(rec::ar::extra + 3))},
    {"SH:32", &ars_pmt::p_SH, beside(names(rec::ar::ship_to))},
    {"CA:33?", &ars_pmt::p_CA, beside({As::text, Find::own, rec::ar::ca})},
    {"SM:34", &ars_pmt::p_SM, beside(name(rec::ar::salesman))},
    {"RE:35?", beside(text(rec::ar::re))},
    {"RP:36", beside(text(rec::ar::tax_number))},
    {"RX:37", beside(day(rec::ar::rx_date))},
    {"SV:39", &ars_pmt::p_SV, beside(text(rec::ar::ship_via))},
    {"GL:40+5", &ars_pmt::p_GL, beside(account(rec::ar::sales_account))},
    {"AR:46+5", &ars_pmt::p_AR, beside(account(rec::ar::receivable_account))},
    {"TA:52+5", &ars_pmt::p_TA, beside(account(rec::ar::tax_account))},
    {"LO:58", &ars_pmt::p_LO},
    {"OD:59", &ars_pmt::p_OD, beside({As::text, Find::day, rec::ar::opened})},
    {"SR:60", beside(numbers(rec::ar::tax_rate))},
    {"CL:61", &ars_pmt::p_CL, beside(numbers(rec::ar::credit_limit))},
    {"TR:62", &ars_pmt::p_TR, beside(text(rec::ar::terms))},
    {"DI:63", beside(numbers(rec::ar::discount))},
    {"PC:64", &ars_pmt::p_PC, beside(text(rec::ar::price_level))},
    {"CF:66", beside(letters(rec::ar::flags))},
    {"CB:68", &ars_pmt::p_CB, beside(once(own()))},
    {"OV?", beside(text(rec::ar::ov))},
    {"VM?", beside(text(rec::ar::vm))},
    {"GM:97", beside(text(rec::ar::account_mask))},
    {"CD:69", &ars_pmt::p_CD, beside({As::text, Find::day, rec::ar::comment_dates})},
    {"CS:70", &ars_pmt::p_CS, beside(text(rec::ar::comment_cs))},
    {"ADT:71", &ars_pmt::p_ADT, beside(text(rec::ar::comment_adt))},
    {"CX:72", &ars_pmt::p_CX, beside(text(rec::ar::comment_marks))},
    {"CC:73", &ars_pmt::p_CC, beside(text(rec::ar::comments))},
    {"CRX:76", &ars_pmt::p_CRX, beside(text(rec::ar::doc_mark))},
    {"RCD:77", &ars_pmt::p_RCD, beside({As::text, Find::day, rec::ar::doc_rcd})},
    {"RCB:78", &ars_pmt::p_RCB, beside(text(rec::ar::doc_rcb))},
    {"RVD:79", &ars_pmt::p_RVD, beside({As::text, Find::day, rec::ar::doc_rvd})},
    {"RVB:80", &ars_pmt::p_RVB, beside(text(rec::ar::doc_rvb))},
    {"EXD:81", &ars_pmt::p_EXD, beside({As::text, Find::day, rec::ar::doc_exd})},
    {"RND:82", &ars_pmt::p_RND, beside({As::text, Find::day, rec::ar::doc_rnd})},
    {"DOC:83", &ars_pmt::p_DOC, beside(text(rec::ar::doc_text))},
    {"STA:84", &ars_pmt::p_STA, beside(text(rec::ar::doc_status))},
    {"COM:85", &ars_pmt::p_COM, beside(text(rec::ar::doc_comment))},
    {"PDF:86", &ars_pmt::p_PDF, beside(text(rec::ar::doc_pdf))},
    {"TY:90?", &ars_pmt::p_TY, beside(text(rec::ar::special_kind))},
    {"IN:91?", &ars_pmt::p_IN, beside({As::nothing, Find::own_items})},
    {"DE:92?", &ars_pmt::p_DE},
    {"PX:93?", &ars_pmt::p_PX, beside(text(rec::ar::special_level))},
    {"PD:94?", beside(numbers(rec::ar::special_discount))},
    {"PR:95?", &ars_pmt::p_PR, beside(numbers(rec::ar::special_price))},
    {"BC:200", &ars_pmt::p_BC},
    {"FT:170", &ars_pmt::p_FT},
    {"AM:194", &ars_pmt::p_AM},
    {"DO:192", &ars_pmt::p_DO},
    {"TP:190", &ars_pmt::p_TP},
    {"SD:191", &ars_pmt::p_SD},
    {"RK:193", &ars_pmt::p_RK},
    {"HB:176", &ars_pmt::p_HB},
    {"HI:177", &ars_pmt::p_HI},
    {"AI:178", &ars_pmt::p_AI},
    {"AP:180", &ars_pmt::p_AP},
    {"YP:182", &ars_pmt::p_YP},
    {"PL:184", &ars_pmt::p_PL},
    {"LI:171", &ars_pmt::p_LI},
    {"LP:172", &ars_pmt::p_LP},
    {"DP:174", &ars_pmt::p_DP},
    {"DL:175", &ars_pmt::p_DL},
    {"NI:173", &ars_pmt::p_NI},
    {"AF?", &ars_pmt::p_AF},
    {"YS?", &ars_pmt::p_YS},
    {"LS?", &ars_pmt::p_LS},
    {"SOT:196", &ars_pmt::p_SOT},
    {"T1?", &ars_pmt::p_T1},
    {"TTB:197", &ars_pmt::p_TTB},
    {"C1?", &ars_pmt::p_C1},
};
PROMPTS(prompts)

const Kind customers = {
    .screen = "AR",
    .file_name = "NAME",
    .title = "Customer",
    .menu_title = "Customer",
    .taken_word = "ID",
    .numbered = " ",
    .described = " - ",
    .print_kind = HOT_NAME,
    .right = rights::customers,
    .file = &GBL::namefile,
    .index = &GBL::nameix1,
    .number = rec::name::id,
};

// The part of the setup that concerns the role beside the name: its file, its index and the link
// from the name to it. The general part is taken from customers above.
static constexpr NamedKind role_of_customers = {
    .kind = customers,
    .article = "a",
    .link = rec::name::customer,
    .role = rec::name::f_customer,
    .file = &GBL::arfile,
    .index = &GBL::arix1,
    .user = rec::ar::user,
    .canadian_zip = "***|-*********",
    .never_with = rec::name::vendor,
    .alpha_name_by_setting = true,
    .list_width = 120,
    .expanded_page = 6,
    .offers_role_everywhere = false,
    .other_role_may_leave = true,
    .account_flags = LK_EMPTY_OK | LK_ALONE,
};

Customer::Customer(PWS* p) : On(role_of_customers, p) {}

// A client's own list of items, on a prompt without a label.
constexpr u16 ITEMS_OF_CLIENT = 164, CATEGORY_ITEMS = 12, FURTHER_ITEMS = 14;

void ini()
{
    PWS* pws = krt_pws();
    custledger_static& own = block_in(pws, &PWS::ars, "9.0(A)", "CUSTLEDGER");
    // The block is fetched before this test, so it is there for other screens too; everything
    // below is for the customer screen alone.
    if (cmpb(get_screen_name(0), customers.screen) != 0) return;
    if (!start(pws, own, customers.right)) return;
    payroll_check_for_admin();
    // Has to be known before the Customer starts, because is_hidden decides by it which entries
    // may be seen.
    own.limitsalesmanview = sees_own_sales_only(own, customers.right);
    Customer m(pws);
    start_named(m, prompts);
    // This row has no label and no member in ars_pmt, so search_own recognizes it by the number
    // ITEMS_OF_CLIENT.
    if (QuenvaleClient("TORNEL")) add_row(m, {ITEMS_OF_CLIENT, 0, beside({As::nothing, Find::own_items})});
}

void Customer::put_role_defaults()
{
    // Pairs each prompt with the line of the company's default values that fills it. A further
    // default needs only another row here.
    static constexpr struct {
        u16 ars_pmt::*prompt;
        int line;
    } presets[] = {{&ars_pmt::p_TR, rec::company::l_customer_terms},
                   {&ars_pmt::p_PC, rec::company::l_price_level},
                   {&ars_pmt::p_SV, rec::company::l_ship_via},
                   {&ars_pmt::p_CL, rec::company::l_credit_limit}};
    set(p_.p_OD, stodt2000(own_.screen_date));
    for (const auto& preset : presets) {
        uchar text[2000];
        // At most 1999 characters are copied, which leaves room for the terminator.
        cpn(fdget(own_.company_defaults, rec::company::values, u16(preset.line)), text, 1999);
        // A screen without the prompt skips that default and goes on with the next.
        if (on_screen(p_.*preset.prompt)) store_defaults(p_.*preset.prompt, text);
    }
}

bool Customer::lacks_more()
{
    // Returning true stops the filing. The rows for SR and DI have no member in ars_pmt, so their
    // prompts are looked up by label.
    if (trade::refuses_tax_rate(*this, pmtlbl("SR"))) return true;
    const u16 discount = pmtlbl("DI");
    // Only a discount typed now is tested, so an old record can be filed again without touching
    // it. The limit itself passes; only more is refused.
    if (on_screen(discount) && own_.typed_on[discount] && s8btd(text_of(discount)) > trade::undiscounted)
        return refuse(*this, discount, "A discount is at most 100 %: 2.5 is 2.5 percent");
    // Tells a typed zero from an empty prompt: "0" brings the remark, a blank does not. It is only
    // a remark, and filing goes on.
    const bool is_nothing = own_.typed_on[p_.p_CL] && !is_blank(text_of(p_.p_CL)) && !cents_at(p_.p_CL, 0);
    if (is_nothing) remark(*this, "A credit limit of 0 is none. Who gets no credit has the terms CASH.");
    return false;
}

// ---- Who may be seen

// A limited user sees only the customers of salesmen whose record names him.
bool Customer::is_hidden(MMD* name) const
{
    // The common rule comes first. The salesman is looked up only for a limited user, in the
    // customer record beside the name.
    if (Named::is_hidden(name)) return true;
    return own_.limitsalesmanview && is_sold_by_others(dbcur, beside(name), rec::ar::salesman);
}

void Customer::tell_hidden()
{
    // The text speaks of salesmen, so it is shown only to users who are limited that way.
    if (own_.limitsalesmanview)
        message(MSGF_NOTE | MSGF_LOG, "This customer belongs to another\rsalesman. You may not view it.");
}

// ---- Special prices

std::string code_text(uchar kind, ctext code)
{
    // Any kind other than P reads as a category. The conversion to std::string is needed because
    // two plain character pointers can't be added.
    return (kind == 'P' ? "Product Line: " : "Category: ") + std::string(code.line());
}

// Special prices: for a category, a product line, or an item.
void Customer::show_special_prices()
{
    if (!on_screen(p_.p_IN)) return;
    MMD* const customer = own_.role;
    // Codes and items are kept in separate places and can differ in length, so the longest
    // decides. With 3 kinds, 1 code and 2 items, 3 lines are gone through.
    const u16 lines = std::max({fdlin(customer, rec::ar::special_kind), fdlin(customer, rec::ar::special_code),
                                rllin(customer, rec::ar::special_item)});
    for (u16 line = 1; line <= lines; ++line) {
        const uchar kind = fdget(customer, rec::ar::special_kind, line)[0];
        const uchar* code = fdget(customer, rec::ar::special_code, line);
        // For a category or product line the link is ignored, so that the code is shown even if an
        // item is still linked on that line.
        const DMA item = is_code(kind) ? 0 : rlget(customer, rec::ar::special_item, line);
        const Record record(rcred(dbcur, item));
        if (record) {
            // The item goes behind the text as a link, and write_special_prices reads it back from
            // there.
            set_link(p_.p_IN, line, fdget(record, rec::inv::number, 1), item);
            set_line(p_.p_DE, line, fdget(record, rec::inv::description, 1));
        } else if (!is_blank(code)) {
            set_line(p_.p_IN, line, code);
            set_line(p_.p_DE, line, code_text(kind, code).c_str());
        }
    }
}

void Customer::write_special_prices()
{
    // Without the prompt there is nothing to rebuild from, and the clearing below would lose the
    // stored prices.
    if (!on_screen(p_.p_IN)) return;
    MMD* const customer = own_.role;
    // Codes and links are emptied first and built anew, so lines removed on the screen don't
    // survive in the record.
    fdput(customer, rec::ar::special_code, 0, "");
    empty_relation(customer, rec::ar::special_item);
    // A nullptr in place of a record means the screen. Links and text are both counted, since a
    // line may have only one of them.
    const u16 lines = std::max(fdlin(nullptr, p_.p_IN), rllin(nullptr, p_.p_IN));
    for (u16 line = 1; line <= lines; ++line) {
        // The kind decides, not the link: a line changed from an item to a category is stored as a
        // code although the prompt may still carry the old link.
        const DMA item = is_code(text_of(p_.p_TY, line)[0]) ? 0 : rlget(nullptr, p_.p_IN, line);
        rlput(customer, rec::ar::special_item, line, item);
        if (!item) fdputf(customer, rec::ar::special_code, line, text_of(p_.p_IN, line));
    }
}

// ---- The role

void Customer::show_role()
{
    // The steps exist for one client only; for others the pointer is null.
    if (const trade::TornelSteps* own = trade::tornel_steps()) own->display_tornel();
    const Record place = linked(dbcur, own_.role, rec::ar::location);
    // Shows the number of the linked place but sets its address behind it, which write_role stores
    // again.
    if (place && on_screen(p_.p_LO)) set_link(p_.p_LO, 1, fdget(place, rec::aux::number, 1), place->MMD_RCD->RCD_mlDMA);
    show_special_prices();
}

void Customer::write_role()
{
    MMD* const customer = own_.role;
    if (const trade::TornelSteps* own = trade::tornel_steps()) own->bldar_tornel();
    // If the screen has no such prompt, the stored location is kept.
    if (on_screen(p_.p_LO)) rlput(customer, rec::ar::location, 1, rlget(nullptr, p_.p_LO, 0));
    // The flag is read from the customer record, not from the screen, so the typed flags must
    // already be stored there when this is called.
    const bool inactive = fixget<u16>(customer, rec::ar::flags) & rec::ar::f_inactive;
    // The bit is cleared before it is set again, so that a customer made active also loses it in
    // the name record; the name's other flags stay.
    const u16 flags = u16(fixget<u16>(own_.record, rec::name::flags) & ~rec::name::f_inactive_customer);
    fixput<u16>(own_.record, rec::name::flags, u16(flags | (inactive ? rec::name::f_inactive_customer : 0)));
    write_special_prices();
}

i64 Customer::balance(MMD* customer) const { return fixget<i64>(customer, rec::ar::balance); }

// ---- Finding

// One client keeps categories as items.
static bool is_whole_key(const SRH& sr) { return sr.key_mod == KEY_EQUAL || sr.key_mod == KEY_NOT_EQUAL; }

void Customer::resolve_key(u16 prompt_number)
{
    // Replaces a typed category by the item it names, for the client who keeps them that way and
    // only when whole keys are compared. Any other search keeps its text.
    SRH& sr = own_.sr;
    if (prompt_number != p_.p_CA || !is_whole_key(sr) || !QuenvaleClient("TORNEL")) return;
    // getinv is not given the text as an argument, so the key is laid in G_kout and the action set
    // before the call.
    cpn(sr.ck_ptr, pws->G_kout, 2049);
    pws->G_action = EXIT_ENTER;
    DMA item = 0, serial = 0, lot = 0, place = 0;
    getinv(0x80002800, &item, &serial, &lot, &place, nullptr);
    // From here the key holds the bytes of a DMA instead of text, and ck_addsize gives their
    // length. search_own must then not read it as text.
    std::memcpy(sr.ck_key, &item, sizeof item);
    sr.ck_addsize = sizeof item;
}

i32 Customer::search_own(const Filed& filed, u16 prompt_number)
{
    SRH& sr = own_.sr;
    MMD* const customer = filed.entry;
    KeyTest key(sr, dbcur);
    if (prompt_number == ITEMS_OF_CLIENT) return mch_inv(dbcur, &sr, customer, FURTHER_ITEMS, 1);
    // Must be the same condition as in resolve_key: only then does the key hold an item, which
    // mch_inv looks for among the links. Otherwise it is still text and is compared with the
    // field.
    if (prompt_number == p_.p_CA)
        return is_whole_key(sr) && QuenvaleClient("TORNEL") ? mch_inv(dbcur, &sr, customer, CATEGORY_ITEMS, 0)
                                                            : key.text(fdget(customer, rec::ar::ca, 1), 1);
    if (prompt_number != p_.p_IN) return Named::search_own(filed, prompt_number);
    const i32 result = key.text(fdget(customer, rec::ar::special_code, 1), 1);
    // The codes are tested first. Only the results 1 and -1 lead on to the linked items; any other
    // result stands as it is.
    return result == 1 || result == -1 ? mch_inv(dbcur, &sr, customer, rec::ar::special_item, 0) : result;
}

// ---- Comments

std::vector<CommentList> Customer::lists() const
{
    // Two lists, comments and then documents. The order of the columns is that of the rows below,
    // and each list ends with its mark prompt, which is one of its columns too.
    return {{{{p_.p_CD, Column::date},
              {p_.p_CS, Column::text},
              {p_.p_ADT, Column::date},
              {p_.p_CX, Column::text},
              {p_.p_CC, Column::plain_text}},
             {p_.p_CC},
             p_.p_CX},
            {{{p_.p_RCD, Column::date},
              {p_.p_RCB, Column::text},
              {p_.p_RVD, Column::date},
              {p_.p_RVB, Column::text},
              {p_.p_EXD, Column::date},
              {p_.p_RND, Column::date},
              {p_.p_DOC, Column::text},
              {p_.p_STA, Column::text},
              {p_.p_COM, Column::text},
              {p_.p_PDF, Column::text},
              {p_.p_CRX, Column::plain_text}},
             {p_.p_RCD, p_.p_DOC, p_.p_COM},
             p_.p_CRX}};
}

u16 Customer::expand_source(u16 on_page) const
{
    u16 button_prompt;
    {
        // The inner braces end the quiet setting right after the lookup, so later lookups are not
        // affected.
        const WithBits quiet(pws->G_5control, GC5_QUIET_LABELS);
        button_prompt = pmtlbl("qb");
    }
    // The button goes before the page. on_screen is asked first, so that the result for a label
    // the screen lacks is never taken for the prompt clicked.
    if (on_screen(button_prompt) && pws->G_mouse_prompt == button_prompt) return p_.p_VARN[6];
    return on_page == 1 ? p_.p_CM : on_page == 2 ? p_.p_CC : on_page == 3 ? p_.p_COM : 0;
}

// The reverse of expand_source for pages 1 to 3: p_COM gives 3 and p_CC gives 2. Everything else
// counts as page 1, the button's prompt included.
u16 Customer::page_of(u16 source) const { return source == p_.p_COM ? 3 : source == p_.p_CC ? 2 : 1; }
