// The lines of a broker's order on the screen of sales orders, as somebody would type them.
#include <cmath>
#include "../../document/kept.h"
#include "../../document/unit_prices.h"
#include "../../trade/orders.h"
#include "../../trade/priced_lines.h"
#include "partners.h"
#include "readers.h"
#include "rec/inv.h"
#include "sales_order.h"

namespace partners
{

using namespace rec;

namespace
{

constexpr u16 most_rows = 500;

struct OrderedGoods {
    std::string item, quantity;
};

// Flowers of any color were ordered, and those of each that were found for it stand on the order. When it comes again some
// may have gone, also with lines that name their color.
class ColorsFound
{
public:
    ColorsFound(document::Desk& desk, const Arrived& order)
    {
        const u16 codes = desk.labelled("KT");
        for (u16 row = 1; row <= most_rows; ++row)
            if (!trade::is_kit_part(uchar(desk.text(codes, row)[0]))) add(desk, row);
        std::set<std::string> ordered;
        for (u16 line = 1; line <= fdlin(order.fields, f_item); ++line) ordered.insert(order.text(f_item, line));
        std::erase_if(colors_, [&](const Color& color) { return !ordered.contains(color.any); });
        for (u16 line = 1; !colors_.empty() && line <= fdlin(order.fields, f_item); ++line)
            if (Color* const color = called(order.text(f_item, line)))
                color->named += quantity_at(order.fields, f_quantity, line);
    }

    // What has gone comes first. The rest is of any color again.
    std::vector<OrderedGoods> take(const std::string& any, i64 wanted)
    {
        std::map<const Color*, i64> taken;
        for (const bool has_gone : {true, false})
            for (Color& color : colors_) {
                if (color.any != any) continue;
                const i64 most = (has_gone ? std::min(color.ordered, color.gone) : color.ordered) - color.named,
                          quantity = std::clamp<i64>(most, 0, wanted);
                taken[&color] += quantity;
                color.named += quantity;
                wanted -= quantity;
            }
        std::vector<OrderedGoods> goods;
        for (const Color& color : colors_)
            if (const i64 quantity = taken[&color]) goods.push_back({color.item, trade::quantity_text(quantity)});
        if (wanted || goods.empty()) goods.push_back({any, trade::quantity_text(wanted)});
        return goods;
    }

    // How many of a row are still to come. None: it is as anywhere else.
    std::optional<i64> left_of(const OrderedGoods& goods)
    {
        Color* const color = called(goods.item);
        if (!color) return {};
        const i64 quantity = trade::quantity_in(ctext(goods.quantity.c_str())), gone = std::min(color->gone, quantity);
        color->gone -= gone;
        return quantity - gone;
    }

private:
    struct Color {
        std::string item, any;
        i64 ordered = 0, gone = 0, named = 0;  // on all its rows; and by lines of the order that comes
    };

    Color* called(const std::string& item)
    {
        const auto found = std::ranges::find(colors_, item, &Color::item);
        return found == colors_.end() ? nullptr : &*found;
    }
    void add(document::Desk& desk, u16 row)
    {
        const u16 dbcur = get_thread_dbcur();
        const Record item(rcred(dbcur, desk.link(prompt::item, row)));
        const Record any(item ? rcred(dbcur, trade::leader_of(dbcur, item)) : nullptr);
        if (!any) return;
        const std::string number = desk.text(prompt::item, row);
        if (!called(number)) colors_.push_back({number, document::text_in(any, inv::number)});
        const auto count = [&](u16 column) -> i64 { return trade::quantity_in(ctext(desk.text(column, row).c_str())); };
        called(number)->ordered += count(prompt::quantity);
        called(number)->gone += count(prompt::quantity) - count(prompt::open);
    }

    std::vector<Color> colors_;
};

// What stands on an order of a broker, line by line, as somebody would type it.
class OrderedLines
{
public:
    OrderedLines(document::Desk& desk, const Arrived& order)
        : desk_(desk), order_(order), codes_(desk.labelled("KT")), colors_(desk, order)
    {
    }

    void enter()
    {
        for (u16 row = most_rows; row; --row)
            if (is_taken(row)) desk_.take_out(prompt::quantity, row);
        u16 last_flower = 0;  // that is listed of the bouquet above
        for (u16 line = 1, row = 1; line <= fdlin(order_.fields, f_quantity); ++line, ++row) {
            // The flowers of a bouquet stand below it. Where the broker lists them, too, they are the same, unless his
            // customer wants others in it: then there are as many.
            const bool is_flower = line <= last_flower;
            const Ordered ordered = read(line);
            for (const OrderedGoods& goods : ordered.goods) {
                while (!is_flower && is_taken(row) && !is_listed_again(line, row)) ++row;
                enter_goods(row, line, ordered, goods);
            }
            if (is_flower) continue;
            u16 own = 0, listed = 0;
            while (is_part_at(u16(row + own + 1))) ++own;
            while (is_part(u16(line + listed + 1))) ++listed;
            if (own == listed) last_flower = u16(line + listed);
        }
    }

private:
    struct Ordered {
        std::string item, usual_words;
        bool is_any;  // color will do
        std::vector<OrderedGoods> goods;
    };
    Ordered read(u16 line)
    {
        const u16 dbcur = get_thread_dbcur();
        const std::string number = order_.text(f_item, line);
        const Record item(rcred(dbcur, item_numbered(dbcur, number)));
        Ordered own{
            number, item ? document::text_in(item, inv::description) : "", item && trade::leads_category(item), {}};
        if (own.is_any && !is_part(line))
            own.goods = colors_.take(number, quantity_at(order_.fields, f_quantity, line));
        else
            own.goods.push_back({number, order_.text(f_quantity, line)});
        return own;
    }

    bool is_taken(u16 row)
    {
        return desk_.link(prompt::item, row) || !desk_.text(prompt::quantity, row).empty() ||
               !desk_.text(prompt::description, row).empty();
    }
    bool is_part_at(u16 row) { return trade::is_kit_part(uchar(desk_.text(codes_, row)[0])); }
    bool is_part(u16 line) const { return order_.text(f_part, line) == "Y"; }
    bool is_listed_again(u16 line, u16 row)
    {
        return is_part(line) && desk_.text(prompt::item, row) == order_.text(f_item, line);
    }

    void enter_said(u16 column, u16 row, const std::string& value)
    {
        if (!value.empty()) desk_.enter(column, row, value.c_str());
    }
    void enter_terms(u16 row, u16 line)
    {
        constexpr std::pair<u16, i32> columns[] = {{prompt::freight, f_freight},
                                                   {prompt::ship_from, f_ship_from},
                                                   {prompt::second, f_second_source},
                                                   {prompt::nursery, f_nursery},
                                                   {prompt::cross_dock, f_cross_dock}};
        for (const auto& [at, field] : columns) enter_said(at, row, order_.text(field, line));
        if (!order_.text(f_cycle).empty())  // all of it, though the first ones went before it was a standing order
            enter_said(prompt::open, row, desk_.text(prompt::quantity, row));
        const std::string said = order_.text(f_price, line);
        if (const std::string price =
                said.empty() ? offered_price(get_thread_dbcur(), order_.text(f_item, line)) : said;
            !price.empty()) {
            const i64 whole = document::shows_cents(prompt::price) ? 100 : 10000;
            desk_.enter(prompt::price, row, std::to_string(std::llround(sbtof(price.c_str()) * double(whole))).c_str());
        }
    }
    // What was agreed for any color holds for each that is found for it. Each has its own words, unless the broker says more.
    void enter_goods(u16 row, u16 line, const Ordered& ordered, const OrderedGoods& goods)
    {
        const bool is_found = goods.item != ordered.item, is_any = ordered.is_any && !is_found;
        const std::string words = order_.text(f_words, line);
        enter_said(prompt::item, row, goods.item);
        if (!is_any) enter_said(prompt::quantity, row, goods.quantity);
        enter_said(prompt::description, row, is_found && words == ordered.usual_words ? "" : words);
        enter_terms(row, line);
        if (is_any) return enter_said(prompt::quantity, row, goods.quantity);  // it may bring a row for each color
        const bool is_counted = order_.text(f_cycle).empty() && !is_part(line);
        if (const auto left = is_counted ? colors_.left_of(goods) : std::nullopt)
            desk_.enter(prompt::open, row, trade::quantity_text(*left).c_str());
    }

    document::Desk& desk_;
    const Arrived& order_;
    const u16 codes_;
    ColorsFound colors_;
};

}  // namespace

void enter_lines(document::Desk& desk, const Arrived& order)
{
    OrderedLines(desk, order).enter();
    constexpr u16 most_notes = 6;
    for (u16 line = 1; line <= std::max(fdlin(order.fields, f_notes), most_notes); ++line)
        if (const std::string note = order.text(f_notes, line); note != desk.text(prompt::note, line))
            desk.enter(prompt::note, line, note.c_str());
}

}  // namespace partners
