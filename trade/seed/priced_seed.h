// Lines that sell seed, on invoices and sales orders: a variety and its lot stand where others have an item, and the
// price follows from the unit in which it goes.
#pragma once
#include "../priced_lines.h"
#include "sold_seed.h"

#pragma GCC visibility push(default)
namespace seed
{

// What a customer pays on these terms for so much of it, where nothing else was agreed. Nothing: seed has no price in that
// unit.
std::optional<UnitPrice> usual_price(u16 dbcur, const trade::SalesTerms& terms, ctext level, const Seed& seed,
                                     i64 quantity, const Measure& in);

class PricedSeed : public trade::PricedLines
{
public:
    PricedSeed(document::Kept& m, const trade::sales_pmt& p, trade::SalesTerms& terms, const char* too_many)
        : PricedLines(m, p, terms, too_many), m_(m), columns_(p)
    {
    }

protected:
    Measure measure_at(u16 line) const;
    Seed seed_at(u16 line) const
    {
        return {rlget(nullptr, columns_.p_IN, line), rlget(nullptr, u16(columns_.p_IN + 1), line)};
    }
    void place_seed(u16 line, const Seed& seed);  // with its usual words, unit, price and accounts
    void price_seed(u16 line);
    bool accepts_measure(u16 column, u16 line) const;  // the unit or package that was typed there
    void follow_measure(u16 line);
    void tell_seed_in_words(u16 line) const;  // which nothing counts
    void count_as_agreed(u16 line);
    void take_agreed_tax(u16 line, const std::optional<SeedPrice>& agreed);
    bool refuses_strange_price();
    bool sells_pounds_as_bags(std::span<const SeedMove> filed);
    bool refuses_free_seed();  // that has no price yet
    void price_again(u16 line) override;
    bool has_usual_price(u16 line) const override;
    std::optional<std::string> usual_level(u16 line) const override;
    GL usual_income(u16 line) const override;
    char usual_tax(u16 line) const override;
    std::optional<GL> usual_goods_account(const GoodsColumn& of, u16 line) const override;
    void follow_seed_quantity(u16 line, i64 before);
    void enter_seed();
    void warn_of_lot(DMA lot) const;
    virtual bool is_sale() const { return true; }  // else it comes back
    // On its order.
    virtual std::optional<SeedPrice> agreed_price(u16, const Seed&, const Measure&) const { return {}; }
    // Those who sell only seed and those who have items share their programs.
    static void keep_varieties(document::kept_static& block, u16 column, const document::Slot& slot);

private:
    i64 priced_for(u16 line) const;  // so many a price is for
    std::optional<UnitPrice> usual_price(u16 line, i64 quantity) const;
    std::optional<UnitPrice> usual_price(u16 line, i64 quantity, const Measure& in) const;
    void follow_lot(u16 line, const Seed& before, const Seed& now, std::optional<UnitPrice> usual_before);
    void take_seed(u16 line, const Seed& before, const Seed& seed, UnitPrice said);
    void take_place(u16 line, const Seed& seed, const std::string& chosen);
    void go_on_from_seed(u16 line, bool has_seed);
    void show_cost_of(u16 line);
    void take_agreed(u16 line, const Seed& seed);
    GL income_of(const Seed& seed) const;
    void set_stock_accounts(u16 line);

    document::Kept& m_;
    const trade::sales_pmt& columns_;
};

}  // namespace seed
#pragma GCC visibility pop
