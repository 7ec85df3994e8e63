// What stands on labels and recipes. Their launch screens say which.
#include <cmath>
#include "../../document/kept.h"
#include "labels.h"
#include "messages.h"
#include "plain_text.h"
#include "rec/inv.h"
#include "rec/labels.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

using namespace form;
enum : u16 { p_RECIPE_ITEM = 27, p_RECIPE_ORDER, p_COPIES, p_KIND };
constexpr i64 most_labels = 5000;

using Lines = std::vector<std::string>;
thread_local std::vector<Lines> printed;
thread_local std::vector<Lines> recipe;

std::string text(u16 prompt, u16 line = 1) { return document::text_in(nullptr, prompt, line); }

// Braces in what people typed are signs, no codes.
std::string plain(const std::string& typed) { return with_braces(typed); }

std::string bars(const std::string& code)
{
    if (code.empty()) return "";
    const bool is_upc = (code.size() == 11 || code.size() == 12) && code.find_first_not_of("0123456789") == code.npos;
    return (is_upc ? "{{bc=upc-a}}" : "{{bc=code128}}") + plain(code);
}

i64 whole_of(const std::string& typed) { return std::max<i64>(s8btd(typed.c_str()), 0); }

// The words that a label's definition has for all labels of that name.
Lines words_of(u16 dbcur, const std::string& name)
{
    constexpr int first_text = 13, last_text = 22;
    const Record definitions(rcone(dbcur, one::labels));
    const u16 line = name.empty() ? u16(0) : fdfnd(definitions, labels::name, name.c_str());
    Lines words;
    for (int field = first_text; line && field <= last_text; ++field)
        for (const std::string& part : parts(document::text_in(definitions, field, line), by_mark))
            if (!part.empty()) words.push_back(plain(part));
    return words;
}

void add(const Lines& label, i64 count)
{
    for (i64 n = 0; n < count && i64(printed.size()) < most_labels; ++n) printed.push_back(label);
}

void append(Lines& label, const std::string& more)
{
    if (!more.empty()) label.push_back(more);
}

void add_items(u16 dbcur)
{
    const std::string from = text(p_FROM), to = text(p_TO);
    if (from.empty() || from == "(FIRST)") return;
    uchar key[64] = {};
    keytext(from.c_str(), key, 20);
    MMD* const index = gbl->invix1[dbcur];
    for (DMA at = ixstep(dbcur, index, key, 0); at; at = ixstep(dbcur, index, key, 1)) {
        const Record item(rcred(dbcur, at));
        const std::string code = document::text_in(item, inv::number);
        if (cmpbn(code.c_str(), to.empty() ? from.c_str() : to.c_str()) > 0 && to != "(LAST)") return;
        Lines label{plain(document::text_in(item, inv::description)), bars(code)};
        append(label, plain(text(p_CUSTOMER) + (text(p_SHIP_TO).empty() ? "" : " " + text(p_SHIP_TO))));
        append(label, plain(text(p_REFERENCE) + (text(p_CD).empty() ? "" : " CD " + text(p_CD))));
        for (const std::string& word : words_of(dbcur, text(p_LABEL))) append(label, word);
        for (const u16 prompt : {p_WORDS, p_MORE_WORDS})
            for (u16 line = 1; line <= fdlin(nullptr, prompt); ++line) append(label, plain(text(prompt, line)));
        add(label, std::max<i64>(whole_of(text(p_COUNT)), 1));
    }
}

// A label for each box. Terminals read which one it is: the number of the document, and its line.
void add_boxes(u16 dbcur)
{
    const bool is_invoice = text(p_OF_INVOICE) == "X";
    bool only_marked = false;
    for (u16 line = 1; line <= fdlin(nullptr, p_ITEM); ++line) only_marked |= text(p_ONLY, line) == ".";
    for (u16 line = 1; line <= fdlin(nullptr, p_ITEM); ++line) {
        if (text(p_ITEM, line).empty() || (only_marked && text(p_ONLY, line) != ".")) continue;
        const i64 count = whole_of(text(p_LINE_COUNT, line));
        Lines label{plain(text(p_DESCRIPTION, line)),
                    bars((is_invoice ? "BI " : "BO ") + text(p_NUMBER) + ":" + std::to_string(line))};
        append(label, plain(text(p_NUMBER) + " " + text(p_REFERENCE)));
        const std::string own = text(p_LINE_LABEL, line);
        for (const std::string& word : words_of(dbcur, own.empty() ? text(p_LABEL) : own)) append(label, word);
        for (i64 box = 1; box <= count; ++box) {
            Lines one = label;
            one.insert(one.begin() + 2, "Box " + std::to_string(box) + " of " + std::to_string(count));
            add(one, 1);
        }
    }
}

struct Goods {  // lines of an order or an invoice
    Record document;
    u16 items = 0;
    int quantity = 0, description = 0;
};
Goods goods_of(u16 dbcur, bool is_invoice, const std::string& number)
{
    Goods goods{{},
                u16(is_invoice ? item_si::item : item_so::item),
                is_invoice ? item_si::shipped : item_so::ordered,
                is_invoice ? item_si::description : item_so::description};
    const DMA found = is_invoice ? find_text(dbcur, gbl->siix1[dbcur], number.c_str())
                                 : document::numbered_as(dbcur, gbl->soix1[dbcur], number.c_str(), item_so::f_quote, 0);
    goods.document.reset(rcred(dbcur, found));
    return goods;
}

i64 whole_quantity(const std::string& typed) { return i64(std::llround(std::ceil(sbtof(typed.c_str()) - 1e-6))); }

// ---- Recipes

void add_recipe(u16 dbcur, DMA address, i64 pieces)
{
    const Record item(rcred(dbcur, address));
    if (!item || !rllin(item, inv::part)) return;
    const auto words = [&](MMD* of, i32 field) { return plain(document::text_in(of, field)); };
    recipe.push_back({"{{a=0}}" + words(item, inv::number), words(item, inv::description),
                      std::to_string(pieces) + "{{a=}}", words(item, inv::unit)});
    for (u16 n = 1; n <= rllin(item, inv::part); ++n) {
        const Record part(rcred(dbcur, rlget(item, inv::part, n)));
        const std::string own = plain(document::text_in(item, inv::part_text, n));
        recipe.push_back({"  " + words(part, inv::number), own.empty() ? words(part, inv::description) : own,
                          with_point(s8btd(fdget(item, inv::part_quantity, n)) * pieces), words(part, inv::unit)});
    }
    recipe.push_back({"", "", "", ""});
}

const char* kept(const std::string& given)
{
    thread_local std::array<std::string, 8> texts;
    thread_local size_t next;
    std::string& place = texts[next++ % texts.size()];
    return (place = given).c_str();
}

const char* word_at(const std::vector<Lines>& all, i16 n, i16 line)
{
    const bool is_there = n > 0 && size_t(n) <= all.size() && line > 0 && size_t(line) <= all[size_t(n) - 1].size();
    return is_there ? kept(all[size_t(n) - 1][size_t(line) - 1]) : "";
}

}  // namespace

void fill_labels()
{
    const u16 dbcur = get_thread_dbcur();
    const Goods goods = goods_of(dbcur, text(p_OF_INVOICE) == "X", text(p_NUMBER));
    for (u16 column = p_ONLY; column <= p_LINE_LABEL; ++column) fdput(nullptr, column, 0, "");
    for (u16 line = 1; goods.document && line <= rllin(goods.document, goods.items); ++line) {
        const Record item(rcred(dbcur, rlget(goods.document, goods.items, line)));
        const std::string quantity = document::text_in(goods.document, goods.quantity, line);
        document::set_line(p_ITEM, line, item ? fdget(item, inv::number, 1) : nullptr);
        document::set_line(p_DESCRIPTION, line, fdget(goods.document, goods.description, line));
        document::set_line(p_QUANTITY, line, quantity.c_str());
        if (item) document::set_line(p_LINE_COUNT, line, std::to_string(whole_quantity(quantity)).c_str());
    }
    for (u16 column = p_ONLY; column <= p_LINE_LABEL; ++column) prompt(PF_VALUE, column);
}

i16 count_labels()
{
    const u16 dbcur = get_thread_dbcur();
    printed.clear();
    if (text(p_OF_ORDER) == "X" || text(p_OF_INVOICE) == "X")
        add_boxes(dbcur);
    else
        add_items(dbcur);
    return i16(printed.size());
}

const char* label_words(i16 label, i16 line) { return word_at(printed, label, line); }

const char* recipe_title()
{
    return text(p_KIND) == "R" ? "Recipe" : kept("Recipes for " + plain(text(p_RECIPE_ORDER)));
}

i16 count_recipe()
{
    const u16 dbcur = get_thread_dbcur();
    recipe.clear();
    const std::string code = text(p_RECIPE_ITEM), kind = text(p_KIND);
    const DMA item = code.empty() ? 0 : find_text(dbcur, gbl->invix1[dbcur], code.c_str());
    if (kind == "R") {
        add_recipe(dbcur, item, 1);
    } else {
        const Goods goods = goods_of(dbcur, false, text(p_RECIPE_ORDER));
        for (u16 line = 1; goods.document && line <= rllin(goods.document, goods.items); ++line) {
            const DMA ordered = rlget(goods.document, goods.items, line);
            if (ordered && (kind == "F" || code.empty() || ordered == item))
                add_recipe(dbcur, ordered, whole_quantity(document::text_in(goods.document, goods.quantity, line)));
        }
    }
    const std::vector<Lines> once = recipe;
    for (i64 copy = std::min<i64>(whole_of(text(p_COPIES)), 99); copy > 1; --copy)
        recipe.insert(recipe.end(), once.begin(), once.end());
    return i16(std::min<size_t>(recipe.size(), 30000));
}

const char* recipe_words(i16 line, i16 column) { return word_at(recipe, line, column); }

}  // namespace partners
