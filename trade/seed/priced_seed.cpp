// Pricing seed for a customer.
#include "priced_seed.h"
#include "../../document/proposals.h"
#include "accounting.h"
#include "on_file.h"
#include "remeasured.h"
#include "varieties.h"

namespace seed
{

using namespace trade;

std::optional<UnitPrice> usual_price(u16 dbcur, const SalesTerms& terms, ctext level, const Seed& seed, i64 quantity,
                                     const Measure& in)
{
    const SeedPrice usual = price_of(dbcur, seed, level, quantity, in);
    const std::optional<UnitPrice> price = cost_in(seed, usual.price, usual.in, in);
    if (!price) return price;
    return UnitPrice(share(*price, terms.after_discount, undiscounted));
}

void PricedSeed::keep_varieties(kept_static& block, u16 column, const Slot& slot)
{
    for (u16 i = 0; i < block.row_count; ++i)
        if (block.rows[i].prompt == column) block.rows[i].slot = slot;
}

Measure PricedSeed::measure_at(u16 line) const
{
    const std::string unit = on_screen(columns_.p_UM) ? text_in(nullptr, columns_.p_UM, line) : "";
    return {unit.empty() ? uchar(0) : uchar(unit[0]),
            on_screen(columns_.p_HP) ? text_in(nullptr, columns_.p_HP, line) : ""};
}

void PricedSeed::show_cost_of(u16 line)
{
    if (on_screen(columns_.p_UC)) put_cost(columns_.p_UC, line, unit_cost_of(seed_at(line), measure_at(line)));
}

// Orders and price lists may count in another measure than the line. Who types another level wants the price of that.
// However many of them go out now.
i64 PricedSeed::priced_for(u16 line) const
{
    const uchar* const ordered = text_of(columns_.p_QO, line);
    return is_blank(ordered) ? i64(counted(line)) : i64(quantity_in(ordered));
}

std::optional<UnitPrice> PricedSeed::usual_price(u16 line, i64 quantity) const
{
    return usual_price(line, quantity, measure_at(line));
}

std::optional<UnitPrice> PricedSeed::usual_price(u16 line, i64 quantity, const Measure& in) const
{
    const Seed seed = seed_at(line);
    const uchar* const own = text_of(columns_.p_PC, line);  // orders of seed don't keep it
    const ctext level = is_blank(own) ? terms_.price_level : own;
    if (const auto agreed = !cmpb(level, terms_.price_level) ? agreed_price(line, seed, in) : std::nullopt)
        return cost_in(seed, agreed->price, agreed->in, in);
    return seed::usual_price(m_.dbcur, terms_, level, seed, quantity, in);
}

bool PricedSeed::accepts_measure(u16 column, u16 line) const
{
    return column == columns_.p_HP ? takes_package(m_.pws, seed_at(line))
                                   : takes_unit(m_.pws, seed_at(line), columns_.p_UP, measure_at(line).package);
}

void PricedSeed::tell_seed_in_words(u16 line) const
{
    if (DatabaseIsSeedCompany()) seed::tell_seed_in_words(columns_.p_IN, columns_.p_DS, line);
}

// Who has said what a bag costs means the one that stands there in the end. In another unit it is as much for as much; so
// it is in other bags where it was agreed before, or said for another unit: nobody has seen to what a bag comes.
void PricedSeed::follow_measure(u16 line)
{
    if (!seed_at(line).variety) return show_amount(line);
    const std::string was(ctext(m_.pws->G_old_kout).line());
    const Measure now = measure_at(line);
    Measure before = now;
    const bool is_unit = m_.pws->G_prompt == columns_.p_UM;
    if (is_unit)
        before.unit = was.empty() ? uchar(0) : uchar(std::toupper(uchar(was[0])));
    else
        before.package = was;
    const std::optional<UnitPrice> usual = usual_price(line, priced_for(line), before);
    const Remeasured price = Remeasured::price(seed_at(line), columns_.p_UP, line, price_at(line), before);
    const std::array quantities{columns_.p_QO, columns_.p_ND};
    seed::follow_measure(m_, seed_at(line), quantities, line, agreed_price(line, seed_at(line), before).has_value(),
                         before, now);
    if (on_screen(columns_.p_XP) && was_typed(columns_.p_XP, line)) {  // for all of it, however it is counted
        price_from_amount(line);
        return show_cost_of(line);
    }
    if (is_proposal(columns_.p_UP, line, usual && !price.was_converted() && bears_price(line, *usual)))
        return price_seed(line);
    if (converted(seed_at(line), one_piece, before, now) == one_piece) return;  // pounds, whatever bags they go in
    if (price.was_converted() || (!was.empty() && (is_unit || !was_typed(columns_.p_UP, line)))) {
        put_price(line, UnitPrice(price.in_or_as_shown(now)));
        price.note();
    }
    show_cost_of(line);
    show_amount(line);
}

// Its invoice is named after its line. In other bags the same number comes back as before it, and so it does in another
// unit where more would come back than was sold: 20 pounds are no 20 bags.
void PricedSeed::count_as_agreed(u16 line)
{
    const Seed seed = seed_at(line);
    for (const u16 column : {columns_.p_UM, columns_.p_HP})  // as it stood before another invoice was named
        if (const std::string before = converted_from(column, line); was_proposed(column, line) && !before.empty())
            set_line(column, line, before.c_str());
    const auto count_in = [line](u16 column, const std::string& text) {
        const std::string before = text_in(nullptr, column, line);
        set_line(column, line, text.c_str());
        note_proposed(column, line);
        note_converted(column, line, before.c_str());
    };
    const auto agreed = seed.variety ? agreed_price(line, seed, measure_at(line)) : std::nullopt;
    if (!agreed || !agreed->comes_back || !agreed->in.unit || !on_screen(columns_.p_UM) || !on_screen(columns_.p_HP))
        return;
    const Measure now = measure_at(line);
    const i64 comes = std::abs(converted(seed, priced_for(line), now, agreed->in).value_or(0));
    if (was_typed(columns_.p_UM, line) || (now.unit != agreed->in.unit && comes <= std::abs(agreed->sold))) return;
    count_in(columns_.p_UM, std::string(1, char(agreed->in.unit)));
    if (!agreed->is_of_lot || agreed->in.package.empty() || was_typed(columns_.p_HP, line)) return;
    const std::string place = parted(text_in(nullptr, columns_.p_HP, line)).place;
    count_in(columns_.p_HP, parted(agreed->in.package).package + (place.empty() ? "" : ":" + place));
}

bool PricedSeed::refuses_strange_price()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const auto usual = seed_at(line).variety ? usual_price(line, priced_for(line)) : std::nullopt;
        if (usual && seed::refuses_price(m_, columns_.p_UP, line, *usual, measure_at(line).unit)) return true;
    }
    return false;
}

bool PricedSeed::sells_pounds_as_bags(std::span<const SeedMove> filed)
{
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (refuses_pounds(m_, columns_.p_UM, line, seed_at(line), i64(counted(line)), measure_at(line), filed))
            return true;
    return false;
}

// Bags, and whatever else has no lot, often go with it for nothing.
bool PricedSeed::refuses_free_seed()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const i64 quantity = trade::quantity_in(text_of(columns_.p_ND, line));
        const bool is_given = was_typed(columns_.p_UP, line) || cents_at(columns_.p_XP, line);
        if (!seed_at(line).lot || !quantity || is_given || price_at(line)) continue;
        const std::string text = "?" + text_in(nullptr, columns_.p_IN, line) + " has no price";
        if (user_agrees((text + " - file anyway").c_str())) continue;
        go_to(m_.pws, columns_.p_UP, line);
        return true;
    }
    return false;
}

void PricedSeed::price_again(u16 line)
{
    if (DatabaseIsSeedCompany()) return price_seed(line);
    PricedLines::price_again(line);
}

bool PricedSeed::has_usual_price(u16 line) const
{
    if (!DatabaseIsSeedCompany()) return PricedLines::has_usual_price(line);
    if (!seed_at(line).variety) return false;
    const std::optional<UnitPrice> usual = usual_price(line, priced_for(line));
    return usual && bears_price(line, *usual);
}

std::optional<std::string> PricedSeed::usual_level(u16 line) const
{
    if (!DatabaseIsSeedCompany()) return PricedLines::usual_level(line);
    if (!seed_at(line).variety) return {};
    return reinterpret_cast<const char*>(terms_.price_level);
}

// Who takes more pays less. A price that was typed or agreed stays.
void PricedSeed::follow_seed_quantity(u16 line, i64 before)
{
    if (!seed_at(line).variety) return;
    const std::optional<UnitPrice> was = usual_price(line, before), is = usual_price(line, priced_for(line));
    if (was && is && was != is && bears_price(line, *was)) propose_price(line, *is);
}

// Another lot may have a price, bags and accounts of its own, and the same seed another name.
void PricedSeed::follow_lot(u16 line, const Seed& before, const Seed& now, std::optional<UnitPrice> usual_before)
{
    const bool has_its_words = text_in(nullptr, columns_.p_DS, line) == seed::words_for(m_.dbcur, before);
    if (is_proposal(columns_.p_DS, line, has_its_words))
        set_line(columns_.p_DS, line, seed::words_for(m_.dbcur, now).c_str());
    set_stock_accounts(line);
    if (!usual_before || !bears_price(line, *usual_before)) return;
    if (const auto agreed = agreed_price(line, now, measure_at(line)); agreed) {
        if (!agreed->comes_back || !agreed->is_of_lot) return;
        count_as_agreed(line);  // each lot of an invoice comes back as it was sold
        take_agreed(line, now);
        return price_seed(line);
    }
    const bool has_its_bags =
        on_screen(columns_.p_HP) && parted(text_in(nullptr, columns_.p_HP, line)).package == measure_of(before).package;
    if (before.lot && has_its_bags && !was_typed(columns_.p_HP, line))
        set_line(columns_.p_HP, line, measure_of(now).package.c_str());
    if (const std::optional<UnitPrice> usual = usual_price(line, priced_for(line))) propose_price(line, *usual);
    show_amount(line);
}

void PricedSeed::price_seed(u16 line)
{
    const Seed seed = seed_at(line);
    if (!seed.variety) return;
    if (is_blank(text_of(columns_.p_PC, line))) set_line(columns_.p_PC, line, terms_.price_level);
    const std::optional<UnitPrice> price = usual_price(line, priced_for(line));
    if (!price) message(MSGF_TIMED, "This seed has no price in that unit.");
    propose_price(line, price.value_or(UnitPrice()));
    show_cost_of(line);
    show_amount(line);
}

// It leaves the account to which it came.
void PricedSeed::set_stock_accounts(u16 line)
{
    for (const GoodsColumn& of : goods_columns())
        if (const std::optional<GL> usual = usual_goods_account(of, line); usual && on_screen(of.column))
            set_account(of.column, line, *usual);
}

// In the profit center of the lines above, where its own names none.
GL PricedSeed::income_of(const Seed& seed) const
{
    const GL own = terms_.customer_income.gl ? terms_.customer_income : account_of(m_.dbcur, seed, SeedAccount::sale);
    return own.pc1 ? own : with_centres(terms_.income, own);
}

GL PricedSeed::usual_income(u16 line) const
{
    const Seed seed = DatabaseIsSeedCompany() ? seed_at(line) : Seed();
    if (!seed.variety) return PricedLines::usual_income(line);
    const auto agreed = agreed_price(line, seed, measure_at(line));
    return terms_.masked(agreed && krt_is_on_file(m_.dbcur, agreed->income.gl) ? agreed->income : income_of(seed));
}

// What comes back is taxed as it was sold, also when he pays no tax by now.
char PricedSeed::usual_tax(u16 line) const
{
    const Seed seed = DatabaseIsSeedCompany() ? seed_at(line) : Seed();
    const auto agreed = seed.variety ? agreed_price(line, seed, measure_at(line)) : std::nullopt;
    return agreed && agreed->comes_back && agreed->taxable ? agreed->taxable : PricedLines::usual_tax(line);
}

std::optional<GL> PricedSeed::usual_goods_account(const GoodsColumn& of, u16 line) const
{
    if (!DatabaseIsSeedCompany()) return PricedLines::usual_goods_account(of, line);
    const Seed seed = seed_at(line);
    if (!seed.variety) return {};
    return account_of(m_.dbcur, seed, of.column == columns_.p_HC ? SeedAccount::cost : SeedAccount::stock,
                      account_at(columns_.p_AC, line));
}

void PricedSeed::place_seed(u16 line, const Seed& seed)
{
    const u16 dbcur = m_.dbcur;
    set_line(columns_.p_DS, line, seed::words_for(dbcur, seed).c_str());
    const i64 wanted = quantity_in(text_of(columns_.p_QO, line));
    const SeedPrice usual = price_of(dbcur, seed, terms_.price_level, wanted, {});
    Measure stock = measure_of(seed);
    // It comes back counted as it was sold: 20 pounds are no 20 bags.
    const auto agreed = agreed_price(line, seed, {usual.in.unit ? usual.in.unit : stock.unit, stock.package});
    if (agreed && agreed->is_of_lot && !agreed->in.package.empty()) stock.package = agreed->in.package;
    const uchar sold_by = agreed && agreed->comes_back ? agreed->in.unit : usual.in.unit;
    const char unit[] = {char(sold_by ? sold_by : stock.unit), 0};
    // A hundred pounds of another variety are no hundred bags.
    const Measure counted_in{on_screen(columns_.p_UM) ? unit_typed(text_in(nullptr, columns_.p_UM, line)) : uchar(0),
                             stock.package};
    const bool is_counted = wanted && counted_in.unit && converted(seed, one_piece, counted_in, {});
    if (on_screen(columns_.p_UM) && !is_counted) set_line(columns_.p_UM, line, unit);
    const bool has_bags = on_screen(columns_.p_HP) && was_typed(columns_.p_HP, line);  // they stand before the seed
    if (on_screen(columns_.p_HP) && !has_bags) set_line(columns_.p_HP, line, stock.package.c_str());
    set_line_account(line, income_of(seed));
    set_stock_accounts(line);
    price_seed(line);
    give_defaults(line);
}

void PricedSeed::take_agreed_tax(u16 line, const std::optional<SeedPrice>& agreed)
{
    if (agreed && agreed->taxable && !was_typed(columns_.p_TX, line))
        set_line(columns_.p_TX, line, std::string(1, agreed->taxable).c_str());
}

// Tax and income as they were agreed with the price.
void PricedSeed::take_agreed(u16 line, const Seed& seed)
{
    const auto agreed = agreed_price(line, seed, measure_at(line));
    if (!agreed) return;
    take_agreed_tax(line, agreed);
    if (was_typed(columns_.p_AC, line) || !krt_is_on_file(m_.dbcur, agreed->income.gl)) return;
    set_line_account(line, agreed->income);
    set_stock_accounts(line);
}

// It may be rejected, or not for sale.
void PricedSeed::warn_of_lot(DMA lot) const
{
    if (lot && is_sale()) LotWarnings(whole_lot(m_.dbcur, lot));
}

// It is other seed than before. said: what it was to cost when it was sold in words.
void PricedSeed::take_seed(u16 line, const Seed& before, const Seed& seed, UnitPrice said)
{
    if (before.variety && on_screen(columns_.p_HP)) set_line(columns_.p_HP, line, "");  // those bags were for that
    place_seed(line, seed);
    take_agreed(line, seed);
    if (!said) return;
    put_price(line, said);
    note_typed(columns_.p_UP, line);
    show_amount(line);
}

// It leaves from the place at which the lot was chosen, and in those bags unless others are wanted.
void PricedSeed::take_place(u16 line, const Seed& seed, const std::string& chosen)
{
    if (chosen.find(':') == chosen.npos || !on_screen(columns_.p_HP)) return;
    const Measure usual = measure_at(line);
    Packed from = parted(chosen);
    if (was_typed(columns_.p_HP, line) || agreed_price(line, seed, usual))
        from.package = parted(text_in(nullptr, columns_.p_HP, line)).package;
    set_line(columns_.p_HP, line, (from.package + ":" + from.place).c_str());
    if (converted(seed, one_piece, measure_at(line), usual) != one_piece) price_seed(line);  // in other bags
}

// Lots are named line by line; an empty line begins at the column that stands first.
void PricedSeed::go_on_from_seed(u16 line, bool has_seed)
{
    if (!has_seed) return go_to(m_.pws, columns_.p_DS, line);
    if (!is_counted(line)) return go_to(m_.pws, columns_.p_QO, line);
    const bool is_next_named = seed_at(u16(line + 1)).variety;
    go_to(m_.pws, is_next_named ? columns_.p_IN : std::min(columns_.p_IN, columns_.p_QO), u16(line + 1));
}

void PricedSeed::enter_seed()
{
    PWS* const pws = m_.pws;
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE || enters_nothing(pws) || is_beyond_last(line) || is_looked_for(m_)) return;
    const Seed before = seed_at(line);
    const std::optional<UnitPrice> usual_before = before.variety ? usual_price(line, priced_for(line)) : std::nullopt;
    const bool was_seed = before.variety || was_proposed(columns_.p_UP, line);
    const UnitPrice said = was_seed ? UnitPrice() : price_at(line);
    Seed seed;
    std::string package;
    const char unit[] = {char(measure_at(line).unit), 0};
    const Entry entry = seed::enter_seed(pws, LK_EMPTY_OK, unit, seed, package);
    if (entry == Entry::refused || entry == Entry::only_looked) return;
    const bool goes_on = pws->G_action == EXIT_ENTER, has_seed = entry == Entry::chosen;  // also from a list
    if (has_seed) {
        if (!is_same_variety(m_.dbcur, seed.variety, before.variety))
            take_seed(line, before, seed, said);
        else if (seed.lot != before.lot || seed.variety != before.variety)
            follow_lot(line, before, seed, usual_before);
        take_place(line, seed, package);
        show_cost_of(line);
        if (seed.lot != before.lot) warn_of_lot(seed.lot);
    } else {
        if (before.variety) note_proposed(columns_.p_UP, line);  // it was for that seed
        give_defaults(line);
    }
    show_total();
    if (goes_on) go_on_from_seed(line, has_seed);
}

}  // namespace seed
