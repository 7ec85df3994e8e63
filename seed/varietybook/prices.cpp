// Prices of many varieties, by hand or by a formula, and one discount structure for all that are listed.
#include "many.h"
#include "walk.h"
#include "../../trade/seed/varieties.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

namespace
{

// Column numbers on the screens, and the code below counts with them: formula column 13 belongs to
// price column 21, 14 to 22 and so on, and the hidden copies 25 to 28 run in step with 21 to 24. A
// block that moves must keep its order, and the lists below must move with it.
constexpr u16 at_words = 9, at_with_codes = 10, at_wanted_package = 11, at_traits = 12;
constexpr u16 at_formula1 = 13, at_formula4 = 16;
constexpr u16 at_p1 = 21, at_p4 = 24;  // prices
constexpr u16 at_filed_p1 = 25;        // the same as they stood on file, hidden
// First and last column of a list. The texts of a row have the same order and count: twelve for 17
// to 28 (number, kind, name, unit, four prices, four hidden copies) and three for 15 to 17.
// place() turns a column into the position among those texts.
constexpr Sheet price_list{17, 28}, discount_list{15, 17};
// The discount structure on DISCOUNTS: three columns, then the account and its links.
constexpr u16 at_structure = 19, at_structure_account = 23;

bool lists_prices() { return is_screen("PRICES"); }

std::string all_of(MMD* variety, std::initializer_list<int> fields)
{
    std::string all;
    for (const int field : fields)
        for (u16 line = 1, last = std::max<u16>(fdlin(variety, field), 1); line <= last; ++line) {
            const std::string part = text_in(variety, field, line);
            if (!part.empty()) all += (all.empty() ? "" : " ") + part;
        }
    ucl(reinterpret_cast<uchar*>(all.data()));
    return all;
}

// Brings a package into the form that NormalizeHowpak gives it, so that two spellings can be
// compared as text. An empty one comes back empty without that call. The result is copied into a
// string at once.
std::string normal(ctext package, MMD* variety)
{
    uchar text[100];
    cpn(package, text, 99);
    return text[0] ? reinterpret_cast<const char*>(NormalizeHowpak(text, variety)) : "";
}

// The texts are pushed in the order of the list's columns, so a new column needs its text at the
// same place here. The discount list needs just the first three and returns early.
Sheet::Row row_of(MMD* variety)
{
    Sheet::Row row;
    row.variety = variety->MMD_RCD->RCD_mlDMA;
    const std::string kind = text_in(variety, rv::kind), category = text_in(variety, rv::category);
    row.texts = {text_in(variety, rv::number), category.empty() ? kind : category + " " + kind,
                 text_in(variety, rv::name)};
    if (!lists_prices()) return row;
    uchar unit[3] = {};
    cvtuom(fixget<u16>(variety, rv::unit), unit);
    const std::string package = text_in(variety, rv::package2);
    row.texts.push_back(reinterpret_cast<char*>(unit) + (package.empty() ? "" : " - " + package));
    // The first round fills the four prices that can be typed over, the second the hidden copies.
    // Both start equal. What differs later was changed on the screen, and the copy still tells
    // what stood on file.
    for (int twice = 0; twice < 2; ++twice)
        for (u16 n = 1; n <= 4; ++n) row.texts.push_back(text_in(variety, rv::price, n));
    return row;
}

}  // namespace

void select_varieties()
{
    PWS* const pws = krt_pws();
    if (!may(rights::items, RIGHT_USE) || !user_leaves_changes(pws)) return;
    // The user has let go of earlier changes by now, so they are not asked about again.
    block_of(pws).list_changed = 0;
    const u16 dbcur = pws->G_dbapl;
    const Condition words(text_of(at_words)), codes(text_of(at_with_codes)), traits(text_of(at_traits));
    // The wanted package is normalized once without a variety, that of a record with its own
    // variety at hand.
    const std::string package = normal(text_of(at_wanted_package), nullptr);
    std::vector<Sheet::Row> rows;
    reset_ctrlc();
    for (Walk all(dbcur, gbl->invix1[dbcur]); const DMA address : all) {
        // A search that is broken off still lists what it found so far.
        if (ctrlc()) break;
        const Record variety(rcredf(dbcur, address, gbl->invfile[dbcur]));
        const bool has_masters = variety && rlget(variety, rv::master, 1);  // prices and discounts
        // The package is compared before any texts are joined, and an empty wish lets every
        // package pass.
        if (!variety || has_masters ||
            (!package.empty() && normal(fdget(variety, rv::package2, 1), variety) != package))
            continue;
        const std::string text = all_of(variety,
                                        {rv::number, rv::category, rv::kind, rv::name, rv::t_13, rv::t_14, rv::t_15}),
                          own_traits = all_of(variety, {rv::trait});
        const uchar* const own_codes = fdget(variety, rv::codes, 1);
        // All three conditions must hold. Words are looked for anywhere in the joined text, codes
        // by CheckFlagString, and traits in a text of their own, so that a trait's word is not met
        // by a name.
        if (words.met([&](auto& word) { return text.find(word) != text.npos; }) &&
            codes.met([&](auto& code) { return CheckFlagString(own_codes, code.c_str()) != 0; }) &&
            traits.met([&](auto& word) { return own_traits.find(word) != own_traits.npos; }))
            rows.push_back(row_of(variety));
    }
    if (rows.empty()) return void(message(MSGF_TIMED, "No variety is like that. The list stays as it was."));
    const Sheet& list = lists_prices() ? price_list : discount_list;
    list.put(rows);
    if (pws->G_prompt >= list.first && pws->G_prompt <= list.last) go_to(pws, pws->G_prompt);  // it begins there
    redisplay();
}

// ---- The order of the list

void sort_prices()
{
    // Sorts when the heading of the column under the cursor is clicked. The hidden copies and an
    // empty column can't be sorted by. The rows are read from the screen, so prices not yet saved
    // move along with their varieties.
    PWS* const pws = krt_pws();
    const u16 column = pws->G_prompt;
    constexpr i16 on_heading = 3;
    const bool is_click = pws->where_click == on_heading && pws->G_mouse_prompt == column &&
                          (pws->G_action == EXIT_PRESS || pws->G_action == EXIT_SEARCH);
    if (!is_click || column < price_list.first || column > at_p4 || !*fdget(nullptr, column, 0)) return;
    // The column before decides among equals. The direction turns with each click.
    i16(&by)[3] = block_of(pws).sorted_by;
    // The sign of a key is its direction, and 0 means that there is none. Clicks on 21, 21 and 17
    // give {21, 0}, {-21, 19} and {17, -21}: a second click on the same column takes the name, 19,
    // to decide among equals instead of the column itself.
    const bool upwards = by[0] > 0;
    const i16 before = by[0];
    by[1] = std::abs(before) == column ? i16(19) : before;
    by[0] = upwards ? i16(-column) : i16(column);
    const auto order = [](const Sheet::Row& a, const Sheet::Row& b, i16 key) {
        const u16 sorted = u16(std::abs(key));
        const std::string &x = a.texts[price_list.place(sorted)], &y = b.texts[price_list.place(sorted)];
        // Prices are compared as numbers, the columns before them as text.
        const i64 more = sorted >= at_p1 ? s8btd(x.c_str()) - s8btd(y.c_str()) : cmpbn(x.c_str(), y.c_str());
        return key > 0 ? more : -more;
    };
    std::vector<Sheet::Row> rows = price_list.rows();
    // by[1] is tested first because a key of 0 has no place in a row. Rows that are equal by both
    // keys keep the order they had.
    std::stable_sort(rows.begin(), rows.end(), [&](const Sheet::Row& a, const Sheet::Row& b) {
        const i64 first = order(a, b, by[0]);
        return first ? first < 0 : by[1] && order(a, b, by[1]) < 0;
    });
    price_list.put(rows);
    redisplay();
}

// ---- Formulas, and one price for many

// A new one is that of a bag as the first one is.
static std::string price_unit_of(MMD* variety, u16 line)
{
    const std::string unit = text_in(variety, rv::price_unit, line);
    // Just a line without a price borrows the unit of the first one. A price that stands there
    // without a unit is left without, since that already has a meaning of its own.
    return unit.empty() && text_in(variety, rv::price, line).empty() ? text_in(variety, rv::price_unit) : unit;
}

// Ten percent more than a bag costs is that of a pound, where the price is for a pound.
static i64 price_as_in(DMA address, i64 price, u16 line, u16 wanted)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    // Within the same price line nothing has to be converted, so no record is read and the price
    // comes back as it was. The same happens when the record can't be read or cost_in finds no way
    // between the two units.
    const Record variety(line == wanted ? nullptr : rcredf(dbcur, address, gbl->invfile[dbcur]));
    if (!variety) return price;
    const Measure own = measure_of(dbcur, variety);
    const auto in = [&](u16 of) { return seed::priced_in(own, price_unit_of(variety, of)); };
    return i64(cost_in(dbcur, variety, UnitPrice(price), in(line), in(wanted)).value_or(UnitPrice(price)));
}

// "P1*1.1", with the prices of a line, as the wanted one counts. Empty: it lacks one of them.
static std::string with_prices(const std::string& formula, const Sheet::Row& row, u16 wanted)
{
    std::string all;
    for (size_t i = 0; i < formula.size(); ++i) {
        // P or p counts as a price just before a digit from 1 to 4; other characters are copied as
        // they stand. With a first price of 12500, "P1*1.1" becomes "1.2500*1.1".
        const bool is_price = (formula[i] == 'P' || formula[i] == 'p') && i + 1 < formula.size() &&
                              formula[i + 1] >= '1' && formula[i + 1] <= '4';
        if (!is_price) {
            all += formula[i];
            continue;
        }
        const u16 n = u16(formula[++i] - '0');
        const std::string& price = row.texts[price_list.place(u16(at_p1 + n - 1))];
        if (price.empty()) return "";
        const i64 counted = price_as_in(row.variety, s8btd(price.c_str()), n, wanted);
        all += reinterpret_cast<const char*>(decimal(std::to_string(counted).c_str(), 4));
    }
    return all;
}

// Works on a copy of the rows and puts it back at the end, so a formula that fails halfway changes
// nothing on the screen. A row that lacks a price named in the formula keeps what it has.
static void recalculate_column(u16 column, const std::string& formula)
{
    std::vector<Sheet::Row> rows = price_list.rows();
    for (Sheet::Row& row : rows) {
        const std::string figures = with_prices(formula, row, u16(column - at_p1 + 1));
        if (figures.empty()) continue;
        const std::string result = reinterpret_cast<const char*>(fortran(figures.c_str()));
        if (result.empty()) return;  // told why: all prices stay
        // The result is read with five decimals and brought back to the four in which prices are
        // kept: 1.375 becomes 137500, then 13750. A result of zero empties the price.
        const i64 price = share(fixed_point(result.c_str(), 5), 1, 10);
        row.texts[price_list.place(column)] = price ? std::to_string(price) : "";
    }
    price_list.put(rows);
    redisplay();
}

void recalculate()
{
    PWS* const pws = krt_pws();
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    if (leads_elsewhere(pws)) return;
    if (prompt >= at_formula1 && prompt <= at_formula4) {
        const std::string formula(ctext(pws->G_kout).line());
        // The answer is in the low byte. An empty formula or a no leaves before the list is marked
        // as changed.
        if (formula.empty() || !(noyes(MSGF_QUESTION, "Recalc this column") & 0xFF)) return;
        recalculate_column(u16(at_p1 + prompt - at_formula1), formula);
    } else if (prompt >= at_p1 && prompt <= at_p4) {
        const bool is_sign = pws->G_action == EXIT_CHAR;
        const u16 lines = rllin(nullptr, price_list.first);
        const std::string typed(ctext(text_of(prompt, line)).line());
        // "=" copies the price to all lines below, "+" to the next one, where the cursor follows.
        // An empty price is copied as well and clears them.
        if (is_sign && pws->G_lastkey == '=')
            for (u16 below = u16(line + 1); below <= lines; ++below) set_line(prompt, below, typed.c_str());
        if (is_sign && pws->G_lastkey == '+' && line < lines) {
            set_line(prompt, u16(line + 1), typed.c_str());
            go_to(pws, prompt, u16(line + 1));
        }
        if (is_sign) redisplay();
    }
    block_of(pws).list_changed = 1;
}

// ---- Filing

// Only prices that were changed here are written. Where somebody else has changed one since, this one is looked at again.
static std::string change_prices(MMD* variety, Sheet::Row& row)
{
    // Three values meet for each price: the typed one, the hidden copy and what is on file now.
    // The first loop looks for conflicts in all four before the second writes any, so a variety
    // isn't filed with half of its prices.
    const auto text_at = [&row](u16 column) -> std::string& { return row.texts[price_list.place(column)]; };
    const auto price_at = [&](u16 column) { return s8btd(text_at(column).c_str()); };
    std::string why;
    for (u16 n = 0; n < 4; ++n) {
        const std::string on_file = text_in(variety, rv::price, u16(n + 1));
        if (price_at(u16(at_p1 + n)) == price_at(u16(at_filed_p1 + n)) ||
            s8btd(on_file.c_str()) == price_at(u16(at_filed_p1 + n)))
            continue;
        // The copy takes over what is on file, so the next save passes this test. With a copy of
        // 10000, 12000 typed and 11000 on file, the first try writes nothing and the second writes
        // 12000.
        text_at(u16(at_filed_p1 + n)) = on_file;
        why = "P" + std::to_string(n + 1) + " was changed to " +
              reinterpret_cast<const char*>(decimal(on_file.empty() ? "0" : on_file.c_str(), 4)) + " meanwhile";
    }
    if (!why.empty()) return why;
    for (u16 n = 0; n < 4; ++n) {
        const i64 price = price_at(u16(at_p1 + n));
        if (price == price_at(u16(at_filed_p1 + n))) continue;
        // The unit has to be read before the price is written. Afterwards the line would no longer
        // be empty, and a new price would not get the unit of the first one.
        const std::string unit = price_unit_of(variety, u16(n + 1));
        fdputf(variety, rv::price, u16(n + 1), price ? std::to_string(price).c_str() : "");
        if (!unit.empty()) fdputf(variety, rv::price_unit, u16(n + 1), unit.c_str());
    }
    return "";
}

// Compares numbers and not text, so another spelling of the same amount is no change.
static bool has_other_prices(const Sheet::Row& row)
{
    for (u16 n = 0; n < 4; ++n)
        if (s8btd(row.texts[price_list.place(u16(at_p1 + n))].c_str()) !=
            s8btd(row.texts[price_list.place(u16(at_filed_p1 + n))].c_str()))
            return true;
    return false;
}

// Some have no name: from so many on it is so much less.
static u16 discounts_typed()
{
    // The three columns may differ in length; the longest one decides how many lines are written.
    return std::max({fdlin(nullptr, at_structure), fdlin(nullptr, at_structure + 1), fdlin(nullptr, at_structure + 2)});
}

// The whole structure takes the place of the one that a variety has.
static std::string put_discounts(MMD* variety)
{
    constexpr int fields[] = {rv::discount_text, rv::discount_number, rv::discount_amount};
    // Everything old is cleared first, because lines beyond the new end and links that are zero
    // are not written below.
    for (const int field : fields) fdput(variety, field, 0, "");
    for (u16 part = 0; part < 6; ++part) empty_relation(variety, u16(rv::discount_account + part));
    for (u16 line = 1, last = discounts_typed(); line <= last; ++line) {
        for (u16 i = 0; i < std::size(fields); ++i)
            fdputf(variety, fields[i], line, text_of(u16(at_structure + i), line));
        const GL account = account_at(at_structure_account, line);
        // The order must be that of the six relations that follow rv::discount_account, since the
        // position here is added to it.
        const DMA parts[] = {account.gl, account.pc1, account.pc2, account.pc3, account.pc4, account.job};
        for (u16 i = 0; i < std::size(parts); ++i)
            if (parts[i]) rlput(variety, u16(rv::discount_account + i), line, parts[i]);
    }
    return "";
}

// An empty structure is one, too: it takes away what they have.
static bool user_means_none()
{
    // True means that filing may go on. The question comes just when no discount is typed and the
    // list has varieties.
    return discounts_typed() || !rllin(nullptr, discount_list.first) ||
           user_agrees("No discount is entered. The varieties in the list will have none. Continue");
}

void file_prices()
{
    PWS* const pws = krt_pws();
    if (!may_change_varieties()) return;
    const bool of_prices = lists_prices();
    if (!of_prices && !user_means_none()) return;
    const Sheet& list = of_prices ? price_list : discount_list;
    if (!(noyes(MSGF_QUESTION, of_prices ? "Save all prices" : "Save all discounts") & 0xFF)) return;
    std::vector<Sheet::Row> rows = list.rows();
    // Rows without a changed price are dropped before any record is opened. They also leave the
    // screen, since the list is refilled with what stays.
    if (of_prices) std::erase_if(rows, [](const Sheet::Row& row) { return !has_other_prices(row); });
    const std::vector<Sheet::Row> staying = change_all(rows, [of_prices](MMD* variety, Sheet::Row& row) {
        return of_prices ? change_prices(variety, row) : put_discounts(variety);
    });
    for (const u16 condition : {at_words, at_with_codes, at_traits}) set(condition, "");
    list.put(staying);
    // Rows that were held back still carry unsaved prices, so the list goes on counting as changed
    // until they are filed too.
    block_of(pws).list_changed = !staying.empty();
    if (staying.empty()) go_to(pws, at_words);  // for the next ones: no line is left
    redisplay();
}

}  // namespace varietybook
