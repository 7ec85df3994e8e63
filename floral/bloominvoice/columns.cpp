// What other programs ask of the invoice on the screen, what a line costs, in letters only the clerk reads, and where
// the cursor goes among the columns.
#include "bloominvoice.h"
#include "rec/inv.h"

using namespace trade;

namespace bloominvoice
{

// ---- For programs that fill an invoice

static uchar* kept_price(const std::string& price)
{
    thread_local uchar text[20];
    return cpn(price.c_str(), text, sizeof text - 1);
}

uchar* invoicedesk_putup(PWS*, ctext price)
{
    const std::string filed(price.line());
    const bool rounds =
        shows_cents(Invoice::started() ? Invoice::started()->pmt.p_UP : pmtlbl("UP")) && filed.size() > 2;
    return kept_price(rounds ? std::to_string(share(s8btd(filed.c_str()), 1, 100)) : filed);
}

uchar* invoicedesk_getup(PWS*, ctext price)
{
    const std::string shown(price.line());
    const bool grows = shows_cents(Invoice::started() ? Invoice::started()->pmt.p_UP : pmtlbl("UP")) && !shown.empty();
    return kept_price(grows ? std::to_string(s8btd(shown.c_str()) * 100) : shown);
}

void calc_line_invoicedesk(PWS* pws, u16)
{
    if (Invoice::started()) Invoice(krt_pws()).compute_line(pws->G_fldlin);
}

void calc_screen_invoicedesk(u16, u16 mode)
{
    constexpr u16 tax_as_typed = 1, only_cost = 2;
    if (!Invoice::started()) return;
    if (mode == only_cost)
        Invoice(krt_pws()).show_cost();
    else
        Invoice(krt_pws()).show_totals(mode == tax_as_typed);
}

// A line says an amount or a price; the other one follows.
void Invoice::compute_line(u16 line)
{
    if (cents_at(p_.p_XP, line) && !price_at(line))
        take_amount(line);
    else
        show_amount(line);
}

// ---- The cursor

// "Q1250" is 12.50 to whoever knows the level's letter.
void Invoice::show_line_cost()
{
    if (!on_screen(p_.p_CU)) return;
    const i64 cost = share(cents_at(p_.p_UC, pws->G_fldlin), 1, 100);
    const char letter = own_.terms.price_level[0] ? char(own_.terms.price_level[0]) : 'Q';
    set(p_.p_CU, cost ? (letter + std::to_string(cost)).c_str() : "");
}

// From a price to what it costs, and back.
void Invoice::change_column()
{
    const std::pair<u16, u16> ways[] = {{p_.p_UP, p_.p_UC}, {p_.p_UC, p_.p_UP}, {p_.p_XP, p_.p_HC}, {p_.p_HC, p_.p_XP},
                                        {p_.p_AC, p_.p_HI}, {p_.p_TX, p_.p_HI}, {p_.p_HI, p_.p_AC}};
    const auto way =
        std::find_if(std::begin(ways), std::end(ways), [this](auto& w) { return w.first == pws->G_prompt; });
    const u16 column = way == std::end(ways) ? pws->G_prompt : way->second;
    if (on_screen(column)) go_to(pws, column, pws->G_fldlin);
}

void Invoice::stay_in_line()
{
    const u16 line = pws->G_fldlin;
    for (const u16 column : {p_.p_IN, p_.p_QO, p_.p_DS, p_.p_PC, p_.p_UP, p_.p_FP})
        if (on_screen(column) && !is_blank(text_of(column, line))) return;
    go_to(pws, p_.p_IN, line);
}

// ---- Boxes

// In this box, boxes, and everything else.
void Invoice::show_box_totals()
{
    const u16 totals = pmtlbl("QT");
    if (!on_screen(totals)) return;
    const auto is_box = [](MMD* item) { return text_in(item, rec::inv::category) == "BOX"; };
    i64 here = 0, boxes = 0, others = 0;
    u16 first = pws->G_fldlin;
    for (; first; --first)
        if (const Record item = item_at(first); !item || is_box(item)) break;
    bool is_inside = true;
    for (u16 line = 1; const Record item = item_at(line); ++line) {
        const i64 quantity = quantity_in(text_of(p_.p_QO, line));
        (is_box(item) ? boxes : others) += quantity;
        is_inside &= line <= first || !is_box(item);
        if (line > first && is_inside) here += quantity;
    }
    u16 line = 0;
    for (const i64 sum : {here, boxes, others})
        set_line(totals, ++line, std::to_string(share(sum, 1, one_piece)).c_str());
}

void launch_ship()
{
    gbl->G_rcusr = 1;
    screen(SCREEN_BY_NAME, 1, 0, "INVOICEWEIGHT");
    calc_screen_invoicedesk(0, 1);
}

}  // namespace bloominvoice
