// The quote as a whole: its table of prompts, an empty one, one from file, and what filing it does to others.
#include "quote.h"
#include "../../trade/sales_orders.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/item_si.h"

using namespace trade;

namespace quote
{

using namespace slots;

static constexpr Prompt prompts[] = {
    {"QN", &Prompts::p_NO, text(rec::item_so::number)},
    {"DT:10", &Prompts::p_DT, day(rec::item_so::date)},
    {"NM:11", &Prompts::p_NM, name(rec::item_so::customer)},
    {"#", &Prompts::p_POUND},
    {"%?", &Prompts::p_PERCENT},
    {"OB:12", text(rec::item_so::header)},
    {"OO:13", &Prompts::p_OO, text(rec::item_so::one_time_address)},
    {"SM:17", &Prompts::p_SM, name(rec::item_so::salesman)},
    {"ST", &Prompts::p_ST, name(rec::item_so::ship_to)},
    {"EX:16", &Prompts::p_EX, day(rec::item_so::expires)},
    {"NC:18", &Prompts::p_NC, day(rec::item_so::last_invoice)},
    {"TR", &Prompts::p_TR, text(rec::item_so::terms)},
    {"SV", &Prompts::p_SV, text(rec::item_so::ship_via)},
    {"FL:42", &Prompts::p_FL, status()},
    {"SO:9", &Prompts::p_SO, once({As::nothing, Find::documents, rec::item_so::made})},
    {"QO:26", &Prompts::p_QO, quantities(rec::item_so::ordered)},
    {"IN:27+1", &Prompts::p_IN, item(rec::item_so::item, rec::item_so::serial)},
    {"DS:30", &Prompts::p_DS, text(rec::item_so::description)},
    {"PC:31", &Prompts::p_PC, text(rec::item_so::price_level)},
    {"UC:32", &Prompts::p_UC, numbers(rec::item_so::unit_cost)},
    {"UP:33", &Prompts::p_UP, numbers(rec::item_so::unit_price)},
    {"PP", &Prompts::p_PP},
    {"TX:35", &Prompts::p_TX, text(rec::item_so::taxable)},
    {"AC+5", &Prompts::p_AC,
     accounts(rec::item_so::line_account, rec::item_so::line_pc2, rec::item_so::line_pc3, rec::item_so::line_pc4,
              rec::item_so::line_job)},
    {"KT", &Prompts::p_KT, text(rec::item_so::line_code)},
    {"KP", &Prompts::p_KP, numbers(rec::item_so::part_price)},
    {"GT", &Prompts::p_GT, own()},
    {"TT", &Prompts::p_TT},
    {"TP", &Prompts::p_TP},
    {"TA+5", &Prompts::p_TA, account(rec::item_so::total_account)},
    {"PO", &Prompts::p_PO, text(rec::item_so::customer_po)},
    {"FN", text(rec::item_so::co)},
    {"FD", text(rec::item_so::fd)},
    {"PH", text(rec::item_so::ph)},
};
PROMPTS(prompts)

static constexpr Kind quotes = {
    .screen = "QUOTE",
    .file_name = "SO",
    .title = "Quotation",
    .menu_title = "Quote",
    .number_word = "quote",
    .right = rights::quotes,
    .end_right = RIGHT_VOID | RIGHT_DELETE,
    .file = &GBL::sofile,
    .index = &GBL::soix1,
    .number = rec::item_so::number,
    .status = {rec::item_so::status},
    .date = rec::item_so::date,
    .party = rec::item_so::customer,
    .state_mask = rec::item_so::f_quote,
    .state = rec::item_so::f_quote,
    .state_in_key = true,
    .user = rec::item_so::user,
};

Quote::Quote(PWS* p) : On(quotes, p), PricedLines(*this, own_.pmt, own_.terms, "Quote can't have more than 500 lines")
{
}

void ini()
{
    PWS* pws = krt_pws();
    quote_static& b = block_in(pws, &PWS::qus, "8.3(A)", "QUOTE");
    if (cmpb(get_screen_name(0), quotes.screen) != 0) return;
    if (!start(pws, b, quotes.right)) return;
    Quote m(pws);
    map_prompts(m, prompts);
    b.limit_salesman = sees_own_sales_only(b, quotes.right);
    b.receivable = company_account(b.company_defaults, rec::company::l_receivable);
    begin(m);
}

// The weights of a shipment are asked on a screen of their own, which learns from this number who opened it.
void launch_ship()
{
    constexpr u16 from_quote = 4;
    gbl->G_rcusr = from_quote;
    screen(SCREEN_BY_NAME, 1, 0, "INVOICEWEIGHT");
}

// ---- Whose it is

const char* Quote::taken_by(ctext number) const
{
    const DMA other = numbered(number);  // an order may bear the same one
    return other && other != own_.address ? kind.taken_word : nullptr;
}

bool Quote::is_hidden(MMD* filed) const
{
    return own_.limit_salesman && is_sold_by_others(dbcur, filed, rec::item_so::salesman);
}

bool Quote::is_order() const { return own_.record && !(status() & rec::item_so::f_quote); }

void tell_order()
{
    message(MSGF_NOTE | MSGF_LOG, "That is a Sales Order number.\nThis screen can only display Quotes.");
}

bool Quote::is_final()
{
    if (!is_order()) return false;
    tell_order();
    return true;
}

bool Quote::objects(Fate) { return is_final(); }

// ---- An empty one

constexpr u16 days_valid = 30;

void Quote::put_defaults()
{
    MMD* const company = own_.company_defaults;
    set(p_.p_NC, own_.dateS);
    set(p_.p_EX, stodt2000(u16(own_.screen_date + days_valid)));
    set(p_.p_SV, fdget(company, rec::company::values, rec::company::l_ship_via));
    set(p_.p_TR, fdget(company, rec::company::values, rec::company::l_customer_terms));
    set_account(p_.p_TA, 0, own_.receivable);
    own_.terms.put_usual(company);
}

i32 Quote::search_own(const Filed& filed, u16)
{
    return KeyTest(own_.sr, dbcur).number(total_with_tax(*this, filed.document));
}

// Nothing was made from the copy.
void Quote::keep_copy()
{
    set(p_.p_FL, "5");
    set(p_.p_NC, own_.dateS);
    set(p_.p_EX, stodt2000(u16(own_.screen_date + days_valid)));
}

// ---- From file

void Quote::show_own()
{
    const Record name = linked(dbcur, own_.record, rec::item_so::customer);
    if (name) set(p_.p_POUND, address_line(name).c_str());
    // The screen does not name him yet.
    read_customer(rlget(own_.record, rec::item_so::customer, 1),
                  name ? linked(dbcur, name, rec::name::customer) : Record(),
                  rlget(own_.record, rec::item_so::ship_to, 1));
    for (u16 line = 1; line <= rllin(own_.record, rec::item_so::made); ++line) {
        const Record made = linked(dbcur, own_.record, rec::item_so::made, line);
        if (!made) continue;
        const bool is_order = get_file_id(made) == gbl->sofile[dbcur];
        const std::string text =
            (is_order ? "SO:" : "SI:") + text_in(made, is_order ? rec::item_so::number : rec::item_si::number);
        set_link(p_.p_SO, line, text.c_str(), made->MMD_RCD->RCD_mlDMA);
    }
}

void Quote::shown()
{
    show_one_time_address(p_.p_OO, p_.p_POUND);
    for (u16 line = 1, last = lines(); line <= last; ++line) show_amount(line);
    show_total();
}

std::string Quote::described_by() const { return name_on(p_.p_POUND); }

// ---- In lists

PickList Quote::make_list() const { return list_of_sales_orders(pws, "Quote No."); }
void Quote::list_row(PickList& list, DMA address, const Filed& filed)
{
    list_sales_order(*this, list, address, filed.document);
}

// ---- Filing

bool Quote::refuses()
{
    if (!rlget(nullptr, p_.p_NM, 0) && is_blank(text_of(p_.p_OO)))
        return refuse(*this, p_.p_NM, "Name error: the customer is missing");
    if (refuses_lines()) return true;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (uchar kind = code_in(text_of(p_.p_KT, line)); (!kind || kind == KIT) && lacks_item(*this, p_.p_IN, line))
            return true;
    if (is_blank(text_of(p_.p_NO))) return refuse(*this, p_.p_NO, "Quote number error");
    return false;
}

// Whoever files one of them waits for its quote, so they are held only where they change.
void Quote::touches_when_deleted(Touched& t) const { t.relation(own_.record, rec::item_so::made); }

bool Quote::write_own()
{
    fdput(own_.record, rec::item_so::open, 0, fdget(own_.record, rec::item_so::ordered, 0));
    return true;
}

// Orders and invoices made from a quote that is gone forget it.
bool Quote::take_back(Fate fate)
{
    if (fate != Fate::deleted) return true;
    for (u16 line = 1; line <= rllin(own_.record, rec::item_so::made); ++line) {
        Record made;
        if (!hold_other(dbcur, rlget(own_.record, rec::item_so::made, line), made)) return false;
        if (!made) continue;
        const u16 relation = get_file_id(made) == gbl->sofile[dbcur] ? rec::item_so::made : rec::item_si::order;
        if (rlget(made, relation, 1) != own_.address) continue;
        rlput(made, relation, 1, 0);
        if (!rcwrt(dbcur, made)) return false;
    }
    return true;
}

// Whoever opened this screen asked for a customer.
std::string Quote::handed_back() const { return std::string(ctext(text_of(p_.p_NM)).line()); }

}  // namespace quote
