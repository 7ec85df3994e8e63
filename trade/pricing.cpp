// Prices, in the order in which a clerk would look them up.
#include "pricing.h"
#include <array>
#include "goods.h"
#include "on_file.h"
#include "special_prices.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/one.h"

namespace trade
{

namespace inv = rec::inv;

namespace
{

// ---- Prices that the customer alone has

int group_on(MMD* customer, u16 line)  // the field by which an item belongs to it; 0: the line names an item
{
    const uchar kind = fdget(customer, rec::ar::special_kind, line)[0];
    return kind == 'C' ? inv::category : kind == 'P' ? inv::product_line : 0;
}

bool is_about(MMD* customer, u16 line, MMD* item)
{
    const int group = group_on(customer, line);
    if (!group) return rlget(customer, rec::ar::special_item, line) == item->MMD_RCD->RCD_mlDMA;
    const std::string code = text_in(customer, rec::ar::special_code, line);
    return !code.empty() && !cmpbn(code.c_str(), text_in(item, group).c_str());
}

// Agreed for a time; a date that is not given leaves that side open.
bool holds_on(MMD* customer, u16 line, u16 day)
{
    const u16 from = dttos(fdget(customer, rec::ar::special_from, line));
    const u16 to = dttos(fdget(customer, rec::ar::special_to, line));
    return (!from || from <= day) && (!to || day <= to);
}

}  // namespace

UnitPrice discounted(UnitPrice price, i64 left, i64 whole)
{
    const i64 unit = price % cent ? 1 : cent;
    return left == whole ? price : UnitPrice(share(price, left, whole * unit) * unit);
}

UnitPrice agreed_price(MMD* item, const SpecialPrice& special, UnitPrice price, i64 after_discount)
{
    if (!special.price.empty())
        price = UnitPrice(s8btd(special.price.c_str()));
    else if (special.left)
        price = discounted(price, *special.left, undiscounted);
    const bool may_discount = !(fixget<u32>(item, inv::flags2) & inv::f2_no_discount);
    return may_discount ? discounted(price, after_discount, undiscounted) : price;
}

static bool says_price(MMD* customer, u16 line)
{
    return std::ranges::any_of(std::array{rec::ar::special_price, rec::ar::special_discount, rec::ar::special_level},
                               [&](int field) { return !is_blank(fdget(customer, field, line)); });
}

// The first line that fits; but what was agreed for the item itself counts, also below what its groups have.
SpecialPrice special_price(MMD* customer, MMD* item, u16 day)
{
    const u16 lines = std::max(fdlin(customer, rec::ar::special_kind), rllin(customer, rec::ar::special_item));
    u16 line = 0;
    for (u16 at = lines; at; --at) {
        if (!is_about(customer, at, item) || !holds_on(customer, at, day)) continue;
        const auto is_own = [customer](u16 of) { return !group_on(customer, of) && says_price(customer, of); };
        if (!line || is_own(at) || !is_own(line)) line = at;
    }
    if (!line) return {};
    SpecialPrice found;
    found.level = text_in(customer, rec::ar::special_level, line);
    if (found.price = text_in(customer, rec::ar::special_price, line); !found.price.empty()) return found;
    const bool may_discount = !(fixget<u32>(item, inv::flags2) & inv::f2_no_discount);
    if (const i64 discount = s8btd(fdget(customer, rec::ar::special_discount, line)); discount && may_discount)
        found.left = undiscounted - discount;
    return found;
}

namespace
{

// ---- The price table

// One item can bear the prices of all in its category.
Record priced_by(u16 dbcur, MMD* item)
{
    if (!(fixget<u32>(item, inv::flags2) & inv::f2_priced_by_category)) return {};
    uchar key[64] = {};
    ucl(rmvwhite(cpn(fdget(item, inv::category, 1), key, 20)));
    return Record(key[0] ? rcredf(dbcur, ixexac(dbcur, gbl->invix1[dbcur], key), gbl->invfile[dbcur]) : nullptr);
}

// Whoever clicks into an empty list may leave lines above his first price.
bool is_left_empty(MMD* table, u16 line)
{
    return !rlget(table, inv::price_account, line) &&
           std::ranges::all_of(std::array{inv::price, inv::price_break, inv::price_taxable, inv::price_margin},
                               [=](int field) { return is_blank(fdget(table, field, line)); });
}

u16 line_of_level(MMD* table, ctext level, u16 behind = 0)
{
    for (u16 line = u16(behind + 1); line <= fdlin(table, *level ? inv::price_level : inv::price); ++line)
        if (!cmpb(fdget(table, inv::price_level, line), level) && (*level || !is_left_empty(table, line))) return line;
    return 0;
}

bool is_for_more(MMD* table, u16 line) { return s8btd(fdget(table, inv::price_break, line)) * cent > one_piece; }

// What ten cost each is no price for one, unless the level has no other.
u16 line_for_one(MMD* table, ctext level)
{
    const u16 first = line_of_level(table, level);
    u16 line = first;
    while (line && is_for_more(table, line)) line = line_of_level(table, level, line);
    return line ? line : first;
}

UnitPrice price_at(MMD* table, u16 line) { return UnitPrice(s8btd(fdget(table, inv::price, line))); }

std::string usual_level(u16 dbcur)
{
    return text_in(Record(rcone(dbcur, rec::one::company)), rec::company::values, rec::company::l_price_level);
}

// Who takes more pays less: the lowest price among those that his quantity reaches.
u16 line_for_quantity(MMD* table, ctext level, bool only_his, UnitPrice best, Quantity quantity)
{
    u16 chosen = 0;
    for (u16 line = 1; line <= fdlin(table, inv::price_break); ++line) {
        const uchar* const own_level = fdget(table, inv::price_level, line);
        if (!is_blank(own_level) && cmpb(own_level, level) && only_his) continue;
        const Quantity reached(s8btd(fdget(table, inv::price_break, line)) * cent);
        if (!reached || reached > quantity || price_at(table, line) >= best) continue;
        best = price_at(table, line);
        chosen = line;
    }
    return chosen;
}

bool is_worked_out(MMD* item) { return fixget<u64>(item, inv::base_price) == ~u64(0); }

struct Listed {
    UnitPrice price;
    u16 base;  // line that says his tax, account and margin
};

// Whose level has none there pays what the usual one does, or everybody. Where that is only from ten on, or for others, one
// costs what the card says.
Listed listed_price(const PriceQuestion& asked, MMD* table, std::string level)
{
    const auto one_price = [&asked](MMD* of) {
        return UnitPrice(is_worked_out(asked.item) || is_worked_out(of) ? 0 : fixget<i64>(of, inv::base_price));
    };
    u16 own = line_for_one(table, level.c_str());
    if (!own) own = line_for_one(table, (level = usual_level(asked.dbcur)).c_str());
    if (!own) own = line_for_one(table, (level = "").c_str());
    const u16 first = own ? own : u16(1);
    UnitPrice price = !own || is_for_more(table, own) ? one_price(table) : UnitPrice();
    const u16 base = price && !own ? u16(fdlin(table, inv::price) + 1) : first;
    if (!price) price = price_at(table, first);
    const bool is_free = !price && !is_blank(fdget(table, inv::price, first)),  // nothing is a price, too
        only_his = level.empty() || line_of_level(table, level.c_str(), line_of_level(table, level.c_str()));
    const Quantity pieces = abs(asked.quantity);  // those that come back are worth what they were sold at
    const u16 chosen = line_for_quantity(table, level.c_str(), only_his, price, pieces);
    if (chosen) price = price_at(table, chosen);
    for (const UnitPrice other : {price_at(table, 1), one_price(table), one_price(asked.item)})
        if (!price && !is_free) price = other;
    return {price, own || !chosen ? base : chosen};
}

}  // namespace

// ---- Sales

UnitPrice sale_price(MMD* item, u16 day, UnitPrice price)
{
    const uchar* const on_sale = fdget(item, inv::sale_price, 1);
    const u16 from = dttos(fdget(item, inv::sale_from, 1)), to = dttos(fdget(item, inv::sale_to, 1));
    if (is_blank(on_sale) || !from || !to || day < from || day > to) return price;
    return std::min(price, UnitPrice(s8btd(on_sale)));
}

static GL income_of(MMD* item, MMD* table, u16 line)
{
    GL account{};
    account.gl = krt_link_on_file(table, inv::price_account, line);
    account.pc1 = rlget(table, inv::price_pc, line);
    if (!account.gl) account.gl = krt_link_on_file(item, inv::accounts, 5);
    if (!account.pc1) account.pc1 = rlget(item, inv::accounts, 6);
    return account;
}

PriceAnswer price_for(const PriceQuestion& asked)
{
    MMD* const item = asked.item;
    const SpecialPrice special = asked.customer ? special_price(asked.customer, item, asked.day) : SpecialPrice();
    const Record category = priced_by(asked.dbcur, item);
    MMD* const table = category ? category.get() : item;
    const bool follows_cost = is_worked_out(item);
    PriceAnswer answer;
    answer.level = special.level.empty() ? asked.level : special.level;

    const auto [listed, base] = listed_price(asked, table, answer.level);
    UnitPrice price = agreed_price(item, special, listed, asked.after_discount);
    price = sale_price(table, asked.day, price);
    if (table != item) price = sale_price(item, asked.day, price);

    const i64 margin = s8btd(fdget(table, inv::price_margin, base));
    const bool earns_margin = follows_cost && margin < whole_share;  // no price earns the whole of itself
    if (earns_margin) price = UnitPrice(share(fixget<i64>(item, inv::cost), whole_share, whole_share - margin));

    answer.price = price;
    answer.is_special = earns_margin ? !special.level.empty() : special.is_agreed();
    answer.is_listed = price_at(table, base) != 0;
    answer.income = income_of(item, table, base);
    answer.taxable = char(std::toupper(fdget(table, inv::price_taxable, base)[0] & 0x7F));
    return answer;
}

UnitPrice usual_price(u16 dbcur, MMD* item)
{
    return price_for({dbcur, item, nullptr, "", one_piece, undiscounted, 0}).price;
}

void warn_of_price_as_level(u16 levels, u16 prices, u16 line)
{
    const std::string typed = text_in(nullptr, levels, line);
    const bool is_amount = typed.size() > 1 && typed.find_first_not_of("$0123456789.,") == typed.npos;
    if (!is_amount || !is_blank(text_of(prices, line))) return;  // levels are a letter, or a digit
    message(MSGF_TIMED, (typed + " is the name of a level there. The price has its own field.").c_str());
}

// Whoever corrects a slip has typed the price of another level in between: that one had its own on file.
static bool had_own_price(MMD* item, u16 levels, u16 line)
{
    if (!item || cmpb(fdget(item, rec::inv::price_level, line), text_of(levels, line))) return false;
    const i64 price = s8btd(fdget(item, rec::inv::price, line));
    return price && price != fixget<i64>(item, rec::inv::base_price);
}

// Levels come first, so the old one would still be charged.
void take_price_along(MMD* item, u16 own, u16 levels, u16 prices)
{
    const i64 before = s8btd(krt_pws()->G_old_kout), now = s8btd(text_of(own));
    std::string others;
    bool follows = now <= 0;  // then they come from the cost
    for (u16 line = 1; line <= fdlin(nullptr, prices); ++line) {
        const i64 price = s8btd(text_of(prices, line));
        if (now > 0 && price && price == before && !had_own_price(item, levels, line))
            set_line(prices, line, text_of(own)), follows = true;
        else if (price && price != now)
            others += (others.empty() ? "" : ", ") + text_in(nullptr, levels, line);
    }
    if (!follows && !others.empty())
        message(MSGF_TIMED, ("Levels come first, and stay as they are: " + others).c_str());
}

}  // namespace trade
