// TORNEL's prices: the goods of a group are priced by all that is sold of it on the document, in cases or by what they
// are worth, at a share of each item's own base price.
#include "tailorkit.h"
#include "../trade/sales_blocks.h"
#include "../trade/special_prices.h"
#include "rec/ar.h"
#include "rec/inv.h"

using namespace trade;

namespace tailorkit
{

namespace inv = rec::inv;

// In the same units as a line's quantity, since full_cases divides one by the other.
i64 pack_size_of(MMD* item) { return s8btd(fdget(item, tornel::pack_size, 1)); }
// Division drops the remainder towards zero: 30 in packs of 12 gives 2, and -30 gives -2. Without
// a pack size there are no full cases.
i64 full_cases(i64 quantity, i64 pack) { return pack > 0 ? quantity / pack : 0; }

// Only the first four letters count, so "BULBRED" and "BULBBLUE" are added up together as "BULB".
// table_of_group, in contrast, searches by the longer category.
std::string group_of(MMD* item)
{
    constexpr size_t letters = 4;
    return text_in(item, inv::category).substr(0, letters);
}

namespace
{

// Levels are letters on some items and digits on others: "A" is "1".
struct Level {
    // Both stay 0 for a blank code. The two alphabets lie 16 apart: '2' + 16 is 'B', and 'b' is
    // raised to 'B' before 16 is taken off to give '2'.
    char letter = 0, digit = 0;
    explicit Level(char code)
    {
        constexpr char apart = 'A' - '1';
        const char upper = char(std::toupper(uchar(code)));
        if (!code || code == ' ') return;
        letter = std::isalpha(uchar(code)) ? upper : char(code + apart);
        digit = std::isalpha(uchar(code)) ? char(upper - apart) : code;
    }
};

// Lives for one question and keeps only references to it. find() settles the level first, then the
// row of the price table that fits the group's sales, then the price, which later steps may
// replace.
class Price
{
public:
    explicit Price(const ClientLine& l) : l_(l), asked_(l.asked), item_(l.asked.item) {}
    PriceAnswer find();

private:
    GroupSales sold_of_line(u16 line, MMD* item) const;
    void add_up_groups() const;
    GroupSales sold_of_group() const;
    Record table_of_group() const;
    std::string usual_level() const { return asked_.customer ? text_in(asked_.customer, rec::ar::price_level) : ""; }
    bool is_level_typed() const;
    std::string level_for(MMD* table, bool has_full_case) const;
    std::optional<i64> own_price() const;
    u16 row_for(MMD* table, const std::string& level, const GroupSales& sold, u16 first) const;
    i64 listed(MMD* table, u16 row, i64 base, bool has_full_case) const;
    std::string mode() const { return on_screen(var(2)) ? text_in(nullptr, var(2), l_.line) : std::string(); }
    u16 var(u16 digit) const { return l_.columns.p_VAR[digit]; }
    void show(u16 digit, i64 number) const
    {
        if (on_screen(var(digit))) put_cents(var(digit), l_.line, number, "0");
    }

    const ClientLine& l_;
    const PriceQuestion& asked_;
    MMD* const item_;
};

// A base price below zero is a mark and not an amount, so such goods add nothing to the worth.
GroupSales Price::sold_of_line(u16 line, MMD* item) const
{
    const Quantity quantity = quantity_in(text_of(l_.columns.p_QO, line));
    const UnitPrice base(std::max<i64>(fixget<i64>(item, inv::base_price), 0));
    return {quantity, share(quantity, one_piece, pack_size_of(item)), price_of_all(base, quantity)};
}

// Runs over the whole document once and keeps the sums in l_.groups; while they are there, later
// changes to quantities are not counted. Lines without a readable item are passed over, and
// returned goods lower the sums.
void Price::add_up_groups() const
{
    l_.groups.emplace();
    const u16 items = l_.columns.p_IN;
    for (u16 line = 1; line <= rllin(nullptr, items); ++line) {
        const DMA link = rlget(nullptr, items, line);
        const Record item(link ? rcredf(asked_.dbcur, link, gbl->invfile[asked_.dbcur]) : nullptr);
        if (!item) continue;
        const GroupSales own = sold_of_line(line, item);
        GroupSales& all = (*l_.groups)[group_of(item)];
        all.pieces += own.pieces;
        all.cases += own.cases;
        all.worth += own.worth;
    }
}

GroupSales Price::sold_of_group() const
{
    if (!l_.groups) add_up_groups();
    const std::string group = group_of(item_);
    // Items without a category are no group, so each is priced by its own line alone.
    return group.empty() ? sold_of_line(l_.line, item_) : (*l_.groups)[group];
}

// The item whose number is the group's own bears the prices of all in it.
Record Price::table_of_group() const
{
    uchar key[64] = {}, found[64] = {};
    const std::string category = text_in(item_, inv::category);
    ucl(rmvwhite(cpn(category.c_str(), key, 20)));
    if (!key[0]) return {};
    std::memcpy(found, key, sizeof found);
    // The search may leave another number in found, hence the separate key to compare with. A
    // number that merely begins with the key passes too, such as "BULBS" for "BULB".
    const DMA at = ixbest(asked_.dbcur, gbl->invix1[asked_.dbcur], found);
    const bool begins_so = at && !std::memcmp(found, key, std::strlen(reinterpret_cast<char*>(key)));
    return Record(begins_so ? rcredf(asked_.dbcur, at, gbl->invfile[asked_.dbcur]) : nullptr);
}

// Nobody has typed the code of his usual level, of his own price, or of a stranger's few pieces.
bool Price::is_level_typed() const
{
    // Only typed is a reference; usual is a copy of its own. "X" is what find() itself answers for
    // a customer's own price, so it doesn't count as typed. Nor does "1" where "A" is usual, as
    // both have the same letter.
    const std::string &typed = asked_.level, usual(l_.usual_level.line());
    if (typed.empty() || typed == "X" || typed == usual || (typed == "Z" && usual_level().empty())) return false;
    return typed.size() > 1 || usual.empty() || Level(typed[0]).letter != Level(usual[0]).letter;
}

// His own for this item, else his usual one. Strangers pay what few pieces cost.
std::string Price::level_for(MMD* table, bool has_full_case) const
{
    const std::string usual = usual_level();
    const Level level(usual.empty() ? char(0) : usual[0]);
    // The first level of the table decides between digits and letters: a customer of level "B" is
    // looked up as "2" in a table that begins with "1".
    const bool uses_digits = std::isdigit(fdget(table, inv::price_level, 1)[0]);
    const char own = uses_digits ? level.digit : level.letter;
    if (asked_.customer) {
        constexpr u16 items_with_levels = 12;
        constexpr int levels = 15;
        // Searched from the end, so the last line wins if an item is listed twice. The address
        // compared is that of the table, which is the group's item where there is one.
        for (u16 line = rllin(asked_.customer, items_with_levels); line; --line)
            if (rlget(asked_.customer, items_with_levels, line) == table->MMD_RCD->RCD_mlDMA)
                return text_in(asked_.customer, levels, line);
    }
    if (own) return std::string(1, own);
    // Reached only without a usual level. With a full case, or without a "Z" row, the answer is
    // the first level, "1" or "A".
    for (u16 row = 1; !has_full_case && row <= fdlin(table, inv::price_level); ++row)
        if (fdget(table, inv::price_level, row)[0] == 'Z') return "Z";
    return uses_digits ? "1" : "A";
}

// Some customers have agreed on a price of this item alone.
std::optional<i64> Price::own_price() const
{
    // A line with a blank price is passed over, and the first match with a price is taken. Without
    // a party there is no own price.
    for (u16 line = 1; l_.party && line <= rllin(item_, tornel::own_customers); ++line)
        if (const uchar* const price = fdget(item_, tornel::own_prices, line);
            rlget(item_, tornel::own_customers, line) == l_.party && !is_blank(price))
            return s8btd(price);
    return {};
}

// Each row holds until its break. Of those that the group stays within, the one that ends first.
u16 Price::row_for(MMD* table, const std::string& level, const GroupSales& sold, u16 first) const
{
    u16 chosen = 0;
    i64 ends_first = 0;
    // The first blank break ends the table. Breaks in "C" or "U" include their limit, those by
    // worth don't. With "C" breaks of 10 and 50 and sold.cases at 1200, 10 * 100 is too little and
    // 50 * 100 is enough, so the second row is chosen.
    for (u16 row = 1; !is_blank(fdget(table, inv::price_break, row)); ++row) {
        const std::string of_row = text_in(table, inv::price_level, row);
        const i64 until = s8btd(fdget(table, inv::price_break, row));
        const uchar unit = fdget(table, tornel::break_unit, row)[0];
        const bool is_within = unit == 'C'   ? until * 100 >= sold.cases
                               : unit == 'U' ? until * 100 >= sold.pieces
                                             : until > sold.worth;
        // A row without a level serves all levels. Of two rows with the same break, the upper one
        // stays chosen.
        if ((!of_row.empty() && of_row != level) || !is_within || (chosen && until >= ends_first)) continue;
        ends_first = until;
        chosen = row;
    }
    // Beyond the last break, the first row of the level is used, or row 1 if the level has none.
    return chosen ? chosen : std::max<u16>(first, 1);
}

// An invoice asks whole cents. Orders and quotes may ask more for less than a case.
i64 Price::listed(MMD* table, u16 row, i64 base, bool has_full_case) const
{
    // An empty margin falls back to that of row 1, and then to the whole base price.
    i64 part = s8btd(fdget(table, inv::price_margin, row));
    if (!part) part = s8btd(fdget(table, inv::price_margin, 1));
    if (!part) part = whole_share;
    const PWS* const pws = krt_pws();
    // Compares addresses, because the line belongs to the invoice only if its columns are the
    // invoice's own. Prices are in hundredths of a cent here: at the whole share, 12345 becomes
    // 123 and then 12300.
    if (pws->sis && &pws->sis->pmt == &l_.columns) return share(base, part, whole_share * 100) * 100;
    const i64 of_few = s8btd(fdget(table, tornel::part_of_case, 1));
    if (!has_full_case && of_few) part = share(part, of_few, whole_share);
    return share(base, part, whole_share);
}

PriceAnswer Price::find()
{
    PriceAnswer answer;
    answer.level = asked_.level;
    answer.taxable = fixget<u16>(item_, inv::flags) & inv::f_not_taxable ? 'N' : 'Y';
    answer.income.gl = rlget(item_, inv::accounts, 5);
    answer.income.pc1 = rlget(item_, inv::accounts, 6);
    // Returns before the group is added up, so neither levels nor special or sale prices touch
    // what the clerk typed.
    if (mode().starts_with("C")) {  // the clerk's own price
        answer.level = "Q";
        answer.price = price_at(l_.columns.p_UP, l_.line);
        answer.is_listed = true;
        return answer;
    }

    const GroupSales sold = sold_of_group();
    const i64 pack = pack_size_of(item_), cases = share(asked_.quantity, one_piece, pack);
    const i64 weight = s8btd(fdget(item_, tornel::weight_of_case, 1));
    show(4, gbl->G_environment & ENV_STOCK_CHECK ? full_cases(asked_.quantity, pack) : cases);
    show(1, share(weight, cases, 100'000'000));
    show(5, fixget<i64>(item_, inv::cost));

    const SpecialPrice special = asked_.customer ? special_price(asked_.customer, item_, asked_.day) : SpecialPrice();
    const Record group = table_of_group();
    MMD* const table = group ? group.get() : item_;
    // Without the sign, so that a returned full case counts as one. A level from a special price
    // goes before a typed one.
    const bool has_full_case = full_cases(std::abs(asked_.quantity), pack) > 0,
               is_typed = special.level.empty() && is_level_typed();
    answer.level = !special.level.empty() ? special.level.substr(0, 1)
                   : is_typed             ? asked_.level
                                          : level_for(table, has_full_case);

    i64 base = fixget<i64>(item_, inv::base_price);
    // The added blank lets the second letter be read when the level has only one.
    if (std::isdigit(uchar(answer.level.empty() ? 0 : answer.level[0])) || (answer.level + " ")[1] == 'W') {
        const i64 of_level = fixget<i64>(item_, inv::level_price);
        if (of_level)
            base = of_level;
        else if (answer.level.size() == 1 && !std::isdigit(fdget(table, inv::price_level, 1)[0]))
            message(MSGF_TIMED, "No special pricing for this item");
    }
    u16 first = 0;
    // Compares the exact text; level_for has already turned the usual level into the table's own
    // kind.
    for (u16 row = 1; !first && row <= fdlin(table, inv::price_level); ++row)
        if (text_in(table, inv::price_level, row) == answer.level) first = row;
    // Returned goods find the same row as the same amount sold.
    const GroupSales given_or_back{std::abs(sold.pieces), std::abs(sold.cases), std::abs(sold.worth)};
    const u16 row = row_for(table, answer.level, given_or_back, first);

    UnitPrice price(base == -1 ? 0 : listed(table, row, base, has_full_case));
    // A typed level sets the customer's own price aside.
    if (const std::optional<i64> own = is_typed ? std::nullopt : own_price()) {
        price = UnitPrice(*own);
        answer.level = "X";
    }
    // The order matters: the agreed price starts from the listed or own one, and the sale price
    // from that result.
    price = agreed_price(item_, special, price, asked_.after_discount);
    price = sale_price(item_, asked_.day, price);
    const i64 margin = s8btd(fdget(table, inv::price_margin, row));
    // A base of -1 asks for a price from cost, which replaces all prices found above. With a
    // margin of 40 in 100, a cost of 600 gives 600 * 100 / 60 = 1000, of which 400 is the margin.
    // The limit also keeps the divisor above zero.
    const bool earns_margin = base == -1 && margin < whole_share;  // no price earns the whole of itself
    if (earns_margin) price = UnitPrice(share(fixget<i64>(item_, inv::cost), whole_share, whole_share - margin));

    answer.price = price;
    // A price from cost has replaced any agreed one, so then only the special level makes it
    // special.
    answer.is_special = earns_margin ? !special.level.empty() : special.is_agreed();
    answer.is_listed = price != 0;
    // The row's account replaces the item's, together with its pc1, so the two stay a pair.
    if (const DMA account = rlget(table, inv::price_account, row)) {
        answer.income.gl = account;
        answer.income.pc1 = rlget(table, inv::price_pc, row);
    }
    // A row can only take the tax away; it doesn't bring it back for an item that is not taxable.
    if (std::toupper(fdget(table, inv::price_taxable, row)[0] & 0x7F) == 'N') answer.taxable = 'N';
    return answer;
}

}  // namespace

PriceAnswer price_line_tornel(const ClientLine& line) { return Price(line).find(); }

}  // namespace tailorkit
