// An invoice of a listed order: what it says, what leaves the stock, and what it posts.
#include "salespick.h"
#include "../../trade/sold.h"
#include "layouts.h"
#include "rec/company.h"
#include "rec/doc.h"

using namespace trade;

namespace salespick
{

namespace si = rec::item_si;

// Terms say on which account it is owed, or how it was paid.
struct Total {
    GL account;
    int line;  // field of the invoice
};
static Total total_of(const salespick_static& b, const Picked& picked, const term_struct& terms)
{
    if (terms.terms_flags & TERMS_CASH) return {b.cash, si::cash_line};
    if (terms.terms_flags & TERMS_CARD) return {b.card, si::cash_line};
    GL account{};
    account.gl = picked.heads[h_receivable];
    account.pc1 = picked.heads[h_receivable_centre];
    return {account.gl ? account : b.receivable, si::total_line};
}

// Who ships each line. Some of the order's may have been taken out; the others follow one another as they did there.
static void keep_sources(MMD* invoice, MMD* order)
{
    namespace so = rec::item_so;
    u16 from = 0;
    for (u16 line = 1; line <= rllin(invoice, si::item); ++line) {
        const DMA item = rlget(invoice, si::item, line);
        u16 same = u16(from + 1);
        while (item && same <= rllin(order, so::item) && rlget(order, so::item, same) != item) ++same;
        if (!item || same > rllin(order, so::item)) continue;
        from = same;
        const std::pair<u16, u16> sources[] = {
            {si::ship_from, so::ship_from}, {si::cross_dock, so::cross_dock}, {si::second_source, so::second_source}};
        for (const auto& [relation, ordered] : sources)
            if (const DMA source = rlget(order, ordered, from)) rlput(invoice, relation, line, source);
    }
}

bool Selection::make(const Picked& picked, Making& made)
{
    packed_.push_back(picked.order());
    MMD* const invoice = made.record();
    const Record order(rcredf(dbcur, picked.order(), gbl->sofile[dbcur]));
    const u16 day = day_of(picked);
    const std::pair<int, int> columns[] = {
        {si::ordered, f_quantities}, {si::shipped, f_quantities},     {si::description, f_words},
        {si::price_level, f_levels}, {si::unit_price, f_prices},      {si::taxable, f_taxable},
        {si::line_code, f_codes},    {si::part_price, f_part_prices}, {si::ship_via, f_ship_via},
        {si::header, f_header},      {si::customer_po, f_customer_po}};
    for (const auto& [field, from] : columns) store_text(invoice, field, picked, from);
    fdput(invoice, si::one_time_address, 0, fdget(order, rec::item_so::one_time_address, 0));
    rlput(invoice, si::order, 1, picked.order());
    const bool sells_hay = document_slots(dbcur, si::file).stack;  // from which it comes stands there
    if (const DMA quote = sells_hay ? 0 : rlget(order, rec::item_so::made, 1)) rlput(invoice, si::source, 1, quote);
    for (const auto& [relation, head] : {std::pair{si::salesman, h_salesman}, {si::ship_to, h_ship_to}})
        if (picked.heads[head]) rlput(invoice, relation, 1, picked.heads[head]);
    const std::pair<u16, size_t> parts[] = {
        {si::item, l_item}, {si::serial, l_parts}, {si::lot, l_parts + 1}, {si::location, l_parts + 2}};
    for (const auto& [relation, place] : parts)
        for (u16 line = 1; line <= picked.links[place].size(); ++line)
            if (const DMA link = picked.links[place][line - 1u]) rlput(invoice, relation, line, link);
    keep_sources(invoice, order);

    term_struct terms;
    uchar shown[101], date[12];
    cvterms(0, text(picked, f_terms).c_str(), &terms, shown, sizeof shown);
    fdput(invoice, si::terms, 1, ucl(shown));
    fixput<u16>(invoice, si::due, dttos(get_duedate(&terms, stodt2000(day, date))));
    fixput<u16>(invoice, si::order_date, fixget<u16>(order, rec::item_so::date));
    fixput<u16>(invoice, si::ship_date, fixget<u16>(order, rec::item_so::ship_date));
    fixput<u16>(invoice, si::tax_rate, filed_tax_rate(s8btd(text(picked, f_tax_rate).c_str())));
    const i64 tax = s8btd(text(picked, f_tax).c_str()), total = s8btd(text(picked, f_total).c_str());
    const bool is_put_by = terms.terms_flags & TERMS_LAYAWAY;  // goods and books wait until receipts have paid for it
    if (is_put_by) terms.terms_flags &= ~u32(TERMS_CASH | TERMS_CARD);
    const bool at_once = terms.terms_flags & (TERMS_CASH | TERMS_CARD), is_settled = at_once || !total;
    fixput<i64>(invoice, si::paid, at_once ? total : 0);
    fixput<u16>(invoice, si::status, u16((is_settled ? rec::doc::f_paid : 0) | (is_put_by ? si::f_layaway : 0)));

    const DMA address = made.write();
    const InvoicedLines shipped(invoice, sold_slots, si::description, si::unit_price,
                                [&](u16 line) { return picked.account(l_account, line - 1u).job; });
    std::vector<Goods> leaving = goods_sold(invoice);
    if (!address || !exchange_goods({}, leaving) || !speak_for({}, spoken_for(invoice))) return false;
    const Drawn drawn = take_from_order(dbcur, picked.order(), shipped, day, sales_orders);
    if (drawn == Drawn::refused) return false;
    is_backordered |= drawn == Drawn::partly && lines_of(text(picked, f_quantities)) != lines_of(text(picked, f_open));
    store_goods(invoice, sold_slots, leaving);

    const std::vector<std::string> line_amounts = lines_of(text(picked, f_amounts));
    std::vector<SoldLine> sold;
    for (size_t line = 0; line < std::max(line_amounts.size(), leaving.size()); ++line)
        sold.push_back(
            {line < line_amounts.size() ? i64(s8btd(line_amounts[line].c_str())) : 0, 0,
             picked.account(l_account, line),
             own_or_company(picked.account(l_cost, line), own_.company_defaults, rec::company::l_cost_of_goods),
             own_or_company(picked.account(l_stock, line), own_.company_defaults, rec::company::l_inventory)});
    JournalMap map;
    GL centres{};
    centres.pc1 = gbl->G_default_PC;
    post_sold(map, invoice, sold, leaving, centres);
    GL of_tax{};
    of_tax.gl = picked.heads[h_tax];
    of_tax.pc1 = picked.heads[h_tax_centre];
    map.add(invoice, si::tax_line, 1, -tax, with_centres(centres, of_tax));
    const Total owed = total_of(own_, picked, terms);
    map.add(invoice, owed.line, 1, -map.sum(), with_centres(centres, owed.account));
    add_fund_lines(dbcur, map, own_.company_defaults, invoice);
    post_cost_of_sales(map, invoice, sold_slots, centres);
    Heading heading{dbcur, day, TJ_SALES, picked.party(), address};
    heading.flags = u16(TJ_ORDINARY | (is_settled ? TJ_PAID : 0) | (is_put_by ? TJ_OUT_OF_BOOKS : 0));
    return made.post(map, heading);
}

}  // namespace salespick
