// From the record to the screen, and back.
#include "growerorders.h"
#include "../../trade/seed/sold_seed.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/name.h"

namespace growerorders
{

using namespace document;
using trade::quantity_in;
using trade::quantity_text;
namespace po = rec::seed_po;

// ---- Lines

u16 SeedOrder::lines() const
{
    u16 last = 0;
    for (const u16 column : {p_.p_QO, p_.p_ND, p_.p_IN, p_.p_DS, p_.p_UC})
        last = std::max({last, fdlin(nullptr, column), rllin(nullptr, column)});
    return last;
}

// ---- Linked records, line by line

namespace
{

struct LinkColumn {
    u16 Prompts::*prompt;
    u16 relation;
    enum Shown : u8 { number, lot, with_name, with_party } shown;  // with_party: whom it is about
};
constexpr LinkColumn link_columns[] = {
    {&Prompts::p_PC, po::drawn_on, LinkColumn::number},    {&Prompts::p_PD, po::pcontract, LinkColumn::number},
    {&Prompts::p_CRP, po::crop, LinkColumn::number},       {&Prompts::p_SL, po::stock_seed, LinkColumn::lot},
    {&Prompts::p_PR, po::producer, LinkColumn::with_name}, {&Prompts::p_ON, po::sales_order, LinkColumn::with_party}};

std::string text_for(u16 dbcur, MMD* record, LinkColumn::Shown shown)
{
    const std::string number = text_in(record, 1);
    std::string name;
    if (shown == LinkColumn::with_name) name = text_in(record, rec::name::full_name);
    if (shown == LinkColumn::with_party) name = linked_name(dbcur, record, po::vendor);  // as in all files of documents
    return (shown == LinkColumn::lot ? "." : "") + number + (name.empty() ? "" : ", " + name);
}

}  // namespace

// "GROW1, Green Acres Farm" stands there for GROW1, and is not looked up as a name of its own when it is typed again.
void SeedOrder::leave_number_typed()
{
    const Record record(rcred(dbcur, rlget(nullptr, pws->G_prompt, pws->G_fldlin)));
    if (record && ctext(pws->G_kout).line() == ctext(pws->G_old_kout).line())
        cpn(text_in(record, 1).c_str(), pws->G_kout, 2049);
}

void SeedOrder::show_links(MMD* order)
{
    for (const LinkColumn& column : link_columns) {
        const u16 shown = p_.*column.prompt;
        for (u16 line = 1; on_screen(shown) && line <= rllin(order, column.relation); ++line)
            if (const Record record = linked(dbcur, order, column.relation, line))
                set_link(shown, line, text_for(dbcur, record, column.shown).c_str(), record->MMD_RCD->RCD_mlDMA);
    }
    u16 line = 0;
    for (u16 i = 1; on_screen(p_.p_PI) && i <= rllin(order, po::documents); ++i)
        if (const Record record = linked(dbcur, order, po::documents, i))
            set_link(p_.p_PI, ++line, text_in(record, 1).c_str(), record->MMD_RCD->RCD_mlDMA);
}

// ---- Showing

void SeedOrder::show_own()
{
    own_.answers[0] = 0;
    own_.told_for = 0;
    MMD* const order = own_.record;
    const std::vector<seed::GrowerShare> all = seed::growers_on(order);
    seed::show_growers(dbcur, all, growers());
    own_.line_account = company_account(own_.company_defaults, rec::company::l_expense);
    const Record name = linked(dbcur, order, po::vendor);
    own_.bad_name = !name;
    if (!name) return;
    set(p_.p_POUND, address_line(name).c_str());
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    trade::offer_ship_to(*this, head(), vendor);
    if (vendor)
        own_.line_account =
            own_or_company(trade::agreed_with(vendor).expense, own_.company_defaults, rec::company::l_expense);
}

void SeedOrder::shown()
{
    MMD* const order = own_.record;
    if (const i32 code = fixget<i32>(order, po::terms_code); is_blank(text_of(p_.p_TR)) && code)
        set(p_.p_TR, termtb(u32(code)));
    trade::read_terms(head(), own_.terms);
    show_links(order);
    show_packages(order, po::package);
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (on_screen(p_.p_CP) && is_blank(text_of(p_.p_CP, line)) && !is_blank(text_of(p_.p_UC, line)))
            set_line(p_.p_CP, line, quantity_text(price_at(p_.p_UC, line)).c_str());
        show_filed_live(line);
        propose_live_factor(line);
    }
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (!is_blank(text_of(p_.p_QO, line))) follow_factor(p_.p_QO, line);
    show_total();
}

std::vector<DMA> SeedOrder::parties_of(const Filed& filed) const
{
    std::vector<DMA> parties{party_of(filed)};
    for (u16 line = 2; line <= rllin(filed.document, kind.party); ++line)
        parties.push_back(rlget(filed.document, kind.party, line));
    return parties;
}

std::string SeedOrder::described_by() const { return name_on(p_.p_POUND); }

// ---- In lists

PickList SeedOrder::make_list() const
{
    return PickList(
        pws,
        {{"Date", COL_DATE, 60}, {"Order No.", COL_ID, 90}, {"Name", COL_TEXT, 200}, {"Description", COL_TEXT, 200}},
        24);
}

void SeedOrder::list_row(PickList& list, DMA address, const Filed& filed)
{
    list.add(address,
             {short_date(date_of(filed)).c_str(), fdget(filed.document, po::number, 1),
              linked_name(dbcur, filed.document, po::vendor).c_str(), fdget(filed.document, po::description, 1)});
}

// What is still to come, and what it costs. Words without a price count nothing.
static i64 total_of(MMD* order)
{
    i64 total = 0;
    for (u16 line = 1; line <= fdlin(order, po::unit_cost); ++line)
        total += price_of_all(filed_price(fdget(order, po::unit_cost, line)),
                              quantity_in(fdget(order, po::open_quantity, line)));
    return total;
}

i32 SeedOrder::search_own(const Filed& filed, u16) { return KeyTest(own_.sr, dbcur).number(total_of(filed.document)); }

// ---- Storing

// Bags of no size are as large as such seed has them. A year later it may be packed otherwise.
static void say_bags(u16 dbcur, MMD* order, u16 line)
{
    const std::string place = text_in(order, po::package, line);
    const uchar unit = seed::measure_in(order, po::unit, po::package, line).unit;
    if (!is_in_bags(unit) || !seed::parted(place).package.empty()) return;
    const std::string bags = seed::usual_package(dbcur, {rlget(order, po::variety, line), rlget(order, po::lot, line)});
    if (!bags.empty()) fdput(order, po::package, line, (bags + place).c_str());
}

void SeedOrder::store_own(MMD* order) const
{
    if (on_screen(p_.p_PA)) {
        seed::store_growers(order, seed::growers_typed(growers()));
    } else if (const DMA vendor = rlget(nullptr, p_.p_NM, 0)) {
        rlput(order, po::vendor, 1, vendor);
    }
    for (const LinkColumn& column : link_columns) {
        const u16 typed = p_.*column.prompt;
        if (!on_screen(typed)) continue;
        empty_relation(order, column.relation);
        for (u16 line = 1; line <= rllin(nullptr, typed); ++line)
            if (const DMA link = rlget(nullptr, typed, line)) rlput(order, column.relation, line, link);
    }
    store_packages(order, po::package, lines());
    seed::follow_lots(dbcur, order, po::variety, po::lot);
    for (u16 line = 1; line <= rllin(order, po::variety); ++line) say_bags(dbcur, order, line);
    store_bulk(order, before_, lines());
    for (u16 line = 1; on_screen(p_.p_PL) && line <= fdlin(nullptr, p_.p_PL); ++line)
        if (!is_blank(text_of(p_.p_PL, line)) && stays_live(line)) fdput(order, po::pls_mark, line, seed::live_mark);
    const u16 last_cost = is_order() ? fdlin(order, po::unit_cost) : u16(0);
    if (last_cost) fdput(order, po::cost_text, 0, "");
    for (u16 line = 1; line <= last_cost; ++line)
        if (const uchar* const cost = fdget(order, po::unit_cost, line); !is_blank(cost))
            fdput(order, po::cost_text, line, quantity_text(filed_price(cost)).c_str());
}

}  // namespace growerorders
