// What stands on labels and recipes. Their launch screens say which.
#include <cmath>
#include "../../document/kept.h"
#include "../../trade/box_words.h"
#include "../../trade/priced_lines.h"
#include "labels.h"
#include "messages.h"
#include "partners.h"
#include "plain_text.h"
#include "print.h"
#include "rec/inv.h"
#include "rec/labels.h"
#include "rec/one.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "unseen.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

using namespace form;
// The numbers run on from 27, so the kind is prompt 30. They are read with the same text() as the
// prompts of the label form.
enum : u16 { p_RECIPE_ITEM = 27, p_RECIPE_ORDER, p_COPIES, p_KIND };
// count_labels returns its count as an i16, which ends at 32,767; this limit keeps the count from
// turning negative.
constexpr i64 most_labels = 32000;

using Lines = std::vector<std::string>;
// One entry for each label, with its lines in order. count_labels fills it, and label_words reads
// it on the same thread, so the count must come first.
thread_local std::vector<Lines> printed;
// One entry for each printed row, with four columns: number, description, quantity and unit.
// count_recipe fills it for recipe_words.
thread_local std::vector<Lines> recipe;

std::string text(u16 prompt, u16 line = 1) { return document::text_in(nullptr, prompt, line); }

// Braces in what people typed are signs, no codes.
std::string plain(const std::string& typed) { return with_braces(typed); }

// Twelve digits that end in their check digit. Others would get the bars of another number.
bool is_upc(const std::string& code)
{
    if (code.size() != 12 || code.find_first_not_of("0123456789") != code.npos) return false;
    int sum = 0;
    // Counted from 0, the digits at even places weigh 3 and the others 1. For 123456789012 that is
    // 26 x 3 + 22 = 100, which ends in 0, so the code is accepted.
    for (size_t at = 0; at < code.size(); ++at) sum += (code[at] - '0') * (at % 2 ? 1 : 3);
    return sum % 10 == 0;
}

// Tenths of an inch: as far as the last column of a sheet reaches, or all that a label printer has between its edges. The
// wider, the more dots are left for each bar of a long number.
std::string room()
{
    constexpr int on_sheet = 22, edge = 25, least = 5;
    const PWS* pws = krt_pws();
    if (!has_single_labels(pws->ptrs)) return std::to_string(on_sheet);
    const int edges =
        std::max<int>(pws->G_printer_left_margin, edge) + std::max<int>(pws->G_printer_right_margin, edge);
    // Each margin counts as at least 25. A page width of 400 with margins of 0 leaves (400 - 50) /
    // 10 - 1 = 34; a very narrow label still gets 5.
    return std::to_string(std::max((pws->ptrs->page_width - edges) / 10 - 1, least));
}

// Two lines deep, and as narrow as the label asks.
std::string bars(const std::string& code)
{
    // An item without a number gets an empty line here, as a bar code of nothing can't be drawn.
    if (code.empty()) return "";
    return std::string(is_upc(code) ? "{{bc=upc-a" : "{{bc=code128") + ",s=24,sq=" + room() + "}}" + plain(code);
}

// A negative count becomes 0, so that loops and sums over labels need no test of their own.
i64 whole_of(const std::string& typed) { return std::max<i64>(s8btd(typed.c_str()), 0); }

// The words that a label's definition has for all labels of that name.
Lines words_of(u16 dbcur, const std::string& name)
{
    constexpr int first_text = 13, last_text = 22;
    const Record definitions(rcone(dbcur, one::labels));
    // Without a name, or with one that isn't on file, the line is 0 and the loop below doesn't
    // run: the label just has no such words.
    const u16 line = name.empty() ? u16(0) : fdfnd(definitions, labels::name, name.c_str());
    Lines words;
    for (int field = first_text; line && field <= last_text; ++field)
        for (const std::string& part : parts(document::text_in(definitions, field, line), by_mark))
            if (!part.empty()) words.push_back(plain(part));
    return words;
}

void add(const Lines& label, i64 count)
{
    // Labels over the limit are dropped silently here; count_labels tells the user of it at the
    // end.
    for (i64 n = 0; n < count && i64(printed.size()) < most_labels; ++n) printed.push_back(label);
}

// What it is, its bars, and two lines of words below them.
Lines label_of(const std::string& title, const std::string& code, const std::string& about, const Lines& words)
{
    const std::string fits = "{{sq=" + room() + "}}";
    std::string all;
    for (const std::string& word : words)
        if (!word.empty()) all += (all.empty() ? "" : ", ") + word;
    // There are always five lines. The third stays empty because the bars above it are two lines
    // deep. The title and "about" get their braces treated here, while the words must come with
    // that done.
    return {fits + plain(title), bars(code), "", fits + plain(about), fits + all};
}

void append(std::string& text, const std::string& more)
{
    // The space goes only between two texts, so empty prompts leave no gaps.
    if (!more.empty()) text += (text.empty() ? "" : " ") + more;
}

// What stands below the bars of all items.
struct Wording {
    // Kept as it was typed, because label_of passes it through plain(). The typed words below are
    // passed through it in wording() instead, so neither is treated twice.
    std::string about;
    Lines typed;
    Lines with(Lines words) const
    {
        // The definition's words come first, those typed on the form after them. The list is taken
        // by value, so the caller's own stays as it is.
        words.insert(words.end(), typed.begin(), typed.end());
        return words;
    }
};
Wording wording()
{
    Wording made{text(p_CUSTOMER), {}};
    append(made.about, text(p_SHIP_TO));
    append(made.about, text(p_REFERENCE));
    if (!text(p_CD).empty()) append(made.about, "CD " + text(p_CD));
    for (const u16 prompt : {p_WORDS, p_MORE_WORDS})
        for (u16 line = 1; line <= fdlin(nullptr, prompt); ++line) made.typed.push_back(plain(text(prompt, line)));
    return made;
}

void add_items(u16 dbcur)
{
    const std::string first = text(p_FROM), last = text(p_TO);
    const bool from_first = first == "(FIRST)", to_last = last == "(LAST)";
    // An empty start prints nothing; a run over all items has to be asked for with "(FIRST)".
    if (first.empty()) return;
    const Wording below = wording();
    const Lines words = below.with(words_of(dbcur, text(p_LABEL)));
    uchar key[64] = {};
    if (!from_first) keytext(first.c_str(), key, 20);
    MMD* const index = gbl->invix1[dbcur];
    // The first step, with 0, finds the place of the key; the later ones, with 1, go on from
    // there. The key is both the start and the place reached, so nothing else may change it in the
    // loop.
    for (DMA at = ixstep(dbcur, index, key, 0); at; at = ixstep(dbcur, index, key, 1)) {
        const Record item(rcred(dbcur, at));
        const std::string code = document::text_in(item, inv::number);
        // An empty end means the first item alone: from "A100" to nothing prints A100 and stops at
        // the next higher number. As the index is walked in order, the first item beyond the end
        // finishes the run.
        if (!to_last && cmpbn(code.c_str(), last.empty() ? first.c_str() : last.c_str()) > 0) return;
        // The item of logins is passed over even if it lies in the range. An empty or zero count
        // still gives one label for each item.
        if (code != item_of_logins)
            add(label_of(document::text_in(item, inv::description), code, below.about, words),
                std::max<i64>(whole_of(text(p_COUNT)), 1));
    }
}

// Lines of the list that get labels: all with an item, or those that have a point.
struct Chosen {
    std::vector<u16> lines;
    bool only_marked = false;
};
Chosen chosen_lines()
{
    Chosen made;
    const u16 last = fdlin(nullptr, p_ITEM);
    for (u16 line = 1; line <= last; ++line) made.only_marked |= text(p_ONLY, line) == ".";
    for (u16 line = 1; line <= last; ++line)
        if (!text(p_ITEM, line).empty() && (!made.only_marked || text(p_ONLY, line) == ".")) made.lines.push_back(line);
    return made;
}
// The limit holds already for one line, so that a huge count typed by mistake can't keep add_boxes
// busy with numbers for labels that are never printed.
i64 labels_on(u16 line) { return std::min(whole_of(text(p_LINE_COUNT, line)), most_labels); }
Lines words_on(u16 dbcur, u16 line)
{
    // A label named on the line goes before the one named for the whole form.
    const std::string own = text(p_LINE_LABEL, line);
    return words_of(dbcur, own.empty() ? text(p_LABEL) : own);
}

// Who types a number, and no range of items, means the goods that it lists.
bool means_listed_goods() { return !text(p_NUMBER).empty() && text(p_FROM) == "(FIRST)" && text(p_TO) == "(LAST)"; }

void add_listed_goods(u16 dbcur)
{
    const Wording below = wording();
    for (const u16 line : chosen_lines().lines)
        add(label_of(text(p_DESCRIPTION, line), text(p_ITEM, line), below.about, below.with(words_on(dbcur, line))),
            labels_on(line));
}

// The field numbers are kept beside the document, so that callers can read orders and invoices
// with the same code.
struct Goods {  // lines of an order or an invoice
    DMA address = 0;
    Record document;
    u16 items = 0;
    int quantity = 0, description = 0;
};
Goods goods_of(u16 dbcur, bool is_invoice, const std::string& number)
{
    Goods goods{0,
                {},
                u16(is_invoice ? item_si::item : item_so::item),
                is_invoice ? item_si::shipped : item_so::ordered,
                is_invoice ? item_si::description : item_so::description};
    const DMA found = is_invoice ? find_text(dbcur, gbl->siix1[dbcur], number.c_str()) : sale_numbered(dbcur, number);
    goods.address = found;
    // The document stays null if the number isn't found, so callers must test it before they read
    // lines.
    goods.document.reset(rcred(dbcur, found));
    return goods;
}

// Each box has a number in its document, by which terminals know it; beside it stands its line. Printed again it keeps its
// number, and what was scanned. Null: somebody has the document open.
class BoxNumbers
{
public:
    BoxNumbers(u16 dbcur, bool is_invoice, const std::string& number)
        : dbcur_(dbcur),
          field_(is_invoice ? item_si::box : item_so::box),
          document_(rcredl(dbcur, goods_of(dbcur, is_invoice, number).address))
    {
    }
    explicit operator bool() const { return bool(document_); }
    u16 of(u16 line, i64 box)  // the first, second ... box of a line
    {
        const std::string mark = std::to_string(line);
        const u16 known = fdlin(document_, field_);
        for (u16 n = 1; n <= known; ++n)
            if (document::text_in(document_, field_, n) == mark && !--box) return n;
        fdputf(document_, field_, u16(known + 1), mark.c_str());
        return u16(known + 1);
    }
    i64 known(u16 line) const
    {
        // Boxes that end() has struck out hold "-" and match no line, so they aren't counted.
        i64 count = 0;
        for (u16 n = 1; n <= fdlin(document_, field_); ++n)
            count += document::text_in(document_, field_, n) == std::to_string(line);
        return count;
    }
    // Those that the line has no longer are missing nowhere.
    void end(u16 line, i64 boxes)
    {
        const std::string mark = std::to_string(line);
        // If a line had three boxes and now has two, its third place becomes "-". The place itself
        // must stay: taking it out would move the numbers of the boxes after it, whose labels are
        // already printed.
        for (u16 n = 1; n <= fdlin(document_, field_); ++n)
            if (document::text_in(document_, field_, n) == mark && --boxes < 0) fdputf(document_, field_, n, "-");
    }
    // The new marks are only in memory until this writes them. The record is given away here, so
    // the object must not be used for numbers afterwards.
    bool keep() { return rcwrtd(dbcur_, document_.release()) && krt_commit(); }

private:
    const u16 dbcur_;
    const int field_;
    Record document_;
};

bool is_boxed(u16 dbcur, u16 line)
{
    // The item's category decides. "BOX" and "CASE" may have more behind them, "PACK" must stand
    // alone; an item that isn't on file is no box.
    const Record item(rcred(dbcur, item_numbered(dbcur, text(p_ITEM, line))));
    const std::string kind = item ? capitals(document::text_in(item, inv::category)) : "";
    return kind.starts_with("BOX") || kind.starts_with("CASE") || kind == "PACK";
}

void add_boxes(u16 dbcur)
{
    const bool is_invoice = text(p_OF_INVOICE) == "X";
    const std::string number = text(p_NUMBER);
    BoxNumbers numbers(dbcur, is_invoice, number);
    // Nothing is printed without the lock, because the bar codes need numbers that can be kept on
    // file.
    if (!numbers) return document::tell_locked(krt_locked_by());
    const Chosen chosen = chosen_lines();
    // Who gets them counts those of all lines, also where only some are printed now; loose stems are none.
    i64 all = 0;
    // Filled for the whole document before any label is made, since each label also tells the
    // total.
    std::map<u16, i64> before;  // the boxes of a line
    for (u16 line = 1; line <= fdlin(nullptr, p_ITEM); ++line) {
        before[line] = all;
        if (text(p_ITEM, line).empty()) continue;
        const bool is_printed = std::ranges::find(chosen.lines, line) != chosen.lines.end();
        // With 2, 3 and 1 boxes on three lines and only the second chosen, its labels say "Box 3
        // of 6" to "Box 5 of 6". A line that is neither chosen nor boxed adds only the boxes
        // numbered for it earlier.
        all += is_printed || is_boxed(dbcur, line) ? labels_on(line) : numbers.known(line);
    }
    for (const u16 line : chosen.lines) {
        const i64 count = labels_on(line);
        const Lines words = words_on(dbcur, line);
        for (i64 box = 1; box <= count; ++box) {
            std::string about =
                "Box " + std::to_string(before[line] + box) + " of " + std::to_string(all) + "  " + number;
            append(about, text(p_REFERENCE));
            const std::string code =
                (is_invoice ? "BI " : "BO ") + number + ":" + std::to_string(numbers.of(line, box));
            add(label_of(text(p_DESCRIPTION, line), code, about, words), 1);
        }
        // Only a run without points strikes out boxes. With points, a count may be for a few
        // labels to be printed again, and the line's other boxes must stay known.
        if (!chosen.only_marked) numbers.end(line, count);
    }
    numbers.keep();
}

// Part of a box needs a whole label: 2.5 becomes 3. The tiny amount taken off first keeps a 3 that
// is stored as 3.0000004 from becoming 4.
i64 whole_quantity(const std::string& typed) { return i64(std::llround(std::ceil(sbtof(typed.c_str()) - 1e-6))); }

// ---- Recipes

void add_recipe(u16 dbcur, DMA address, i64 pieces)
{
    const Record item(rcred(dbcur, address));
    // An item without parts has no recipe and adds no rows, which lets count_recipe go over
    // ordinary lines of an order, too.
    if (!item || !rllin(item, inv::part)) return;
    const auto words = [&](MMD* of, i32 field) { return plain(document::text_in(of, field)); };
    recipe.push_back({"{{a=0}}" + words(item, inv::number), words(item, inv::description),
                      std::to_string(pieces) + "{{a=}}", words(item, inv::unit)});
    for (u16 n = 1; n <= rllin(item, inv::part); ++n) {
        const Record part(rcred(dbcur, rlget(item, inv::part, n)));
        // Words that the recipe has for the part go before the part's own description.
        const std::string own = plain(document::text_in(item, inv::part_text, n));
        // The stored quantity is multiplied as a whole number, so nothing is rounded: 250 for one
        // piece gives 1000 for four.
        recipe.push_back({"  " + words(part, inv::number), own.empty() ? words(part, inv::description) : own,
                          with_point(s8btd(fdget(item, inv::part_quantity, n)) * pieces), words(part, inv::unit)});
    }
    recipe.push_back({"", "", "", ""});
}

// A customer may want tulips in his bouquet: what an order says of its kits is what is made, not the usual recipe.
void add_ordered(u16 dbcur, const Goods& goods, u16 line)
{
    const auto code = [&](u16 at) { return fdget(goods.document, item_so::line_code, at)[0]; };
    const auto words = [&](int field, u16 at) { return plain(document::text_in(goods.document, field, at)); };
    const DMA address = rlget(goods.document, goods.items, line);
    // The order's own parts are used only if they follow the kit's line directly. Otherwise the
    // usual recipe is taken, times the ordered quantity rounded up.
    if (code(line) != trade::KIT || !trade::is_kit_part(code(u16(line + 1))))
        return add_recipe(dbcur, address, whole_quantity(words(goods.quantity, line)));
    // The first pass is the kit itself, which is no kit part and would end the loop at once
    // without the test for its line. The quantities are printed as the order has them, not
    // multiplied again.
    for (u16 at = line; at == line || trade::is_kit_part(code(at)); ++at) {
        const Record item(rcred(dbcur, rlget(goods.document, goods.items, at)));
        const auto of_item = [&](int field) { return item ? plain(document::text_in(item, field)) : ""; };
        const bool is_kit = at == line;
        recipe.push_back({(is_kit ? "{{a=0}}" : "  ") + of_item(inv::number), words(goods.description, at),
                          words(goods.quantity, at) + (is_kit ? "{{a=}}" : ""), of_item(inv::unit)});
    }
    recipe.push_back({"", "", "", ""});
}

const char* kept(const std::string& given)
{
    // Eight texts are kept in turn, so a pointer holds through the next seven calls on this
    // thread; the eighth overwrites it. Who needs a text for longer must copy it.
    thread_local std::array<std::string, 8> texts;
    thread_local size_t next;
    std::string& place = texts[next++ % texts.size()];
    return (place = given).c_str();
}

const char* word_at(const std::vector<Lines>& all, i16 n, i16 line)
{
    // Both numbers count from 1. Anything outside gives an empty text, so a form may ask for lines
    // that a short label doesn't have.
    const bool is_there = n > 0 && size_t(n) <= all.size() && line > 0 && size_t(line) <= all[size_t(n) - 1].size();
    return is_there ? kept(all[size_t(n) - 1][size_t(line) - 1]) : "";
}

}  // namespace

void fill_labels()
{
    const u16 dbcur = get_thread_dbcur();
    // X at Invoice goes before X at Order, and without either the number is looked up among the
    // orders.
    const bool is_invoice = text(p_OF_INVOICE) == "X", of_boxes = is_invoice || text(p_OF_ORDER) == "X";
    const Goods goods = goods_of(dbcur, is_invoice, text(p_NUMBER));
    bool is_packed = false;
    // The list is emptied first, even if no document is found, so that no lines of the previous
    // one stay below a shorter one.
    for (u16 column = p_ONLY; column <= p_LINE_LABEL; ++column) fdput(nullptr, column, 0, "");
    for (u16 line = 1; goods.document && line <= rllin(goods.document, goods.items); ++line) {
        const Record item(rcred(dbcur, rlget(goods.document, goods.items, line)));
        const std::string quantity = document::text_in(goods.document, goods.quantity, line);
        document::set_line(p_ITEM, line, item ? fdget(item, inv::number, 1) : nullptr);
        const std::string words = document::text_in(goods.document, goods.description, line);
        document::set_line(p_DESCRIPTION, line, trade::without_box_codes(words).c_str());
        document::set_line(p_QUANTITY, line, quantity.c_str());
        // Each stem of a bouquet, or in a box, would count as a box of its own, and packers would look for it.
        const uchar code = fdget(goods.document, is_invoice ? item_si::line_code : item_so::line_code, line)[0];
        // Once a box line has come, the lines after it that aren't boxes get no count. Of stem,
        // box, stem the first two are counted. This matters only for box labels; plain item labels
        // are counted for each line with an item.
        const bool goes_along = trade::is_kit_part(code) || (is_packed && code != trade::LINE_BOX);
        is_packed |= code == trade::LINE_BOX;
        if (item && !(of_boxes && goes_along))
            document::set_line(p_LINE_COUNT, line, std::to_string(whole_quantity(quantity)).c_str());
    }
    for (u16 column = p_ONLY; column <= p_LINE_LABEL; ++column) prompt(PF_VALUE, column);
    // Both values together are also what means_listed_goods looks for, so count_labels then prints
    // the list and not a range of items.
    if (goods.document) {  // the items that had their labels before it are not meant any more
        document::set_line(p_FROM, 1, "(FIRST)");
        document::set_line(p_TO, 1, "(LAST)");
        for (const u16 range : {p_FROM, p_TO}) prompt(PF_VALUE, range);
    } else if (!text(p_NUMBER).empty() && !krt_hearing())
        ::message(MSGF_TIMED, is_invoice ? "No invoice has this number"
                                         : "No order has this number. X at Invoice looks among these.");
}

i16 count_labels()
{
    const u16 dbcur = get_thread_dbcur();
    printed.clear();
    // The order of the tests matters: box labels go before the list, and only if neither is meant
    // does the range of items count.
    if (text(p_OF_ORDER) == "X" || text(p_OF_INVOICE) == "X")
        add_boxes(dbcur);
    else if (means_listed_goods())
        add_listed_goods(dbcur);
    else
        add_items(dbcur);
    if (printed.size() == most_labels) ::message(MSGF_TIMED, "No more than 32,000 labels are printed at once");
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
    // The rows of the last run must go, as the count returned here covers the whole list.
    recipe.clear();
    const std::string code = text(p_RECIPE_ITEM), kind = text(p_KIND);
    const DMA item = item_numbered(dbcur, code);
    if (kind == "R") {
        add_recipe(dbcur, item, 1);
    } else {
        const Goods goods = goods_of(dbcur, false, text(p_RECIPE_ORDER));
        for (u16 line = 1; goods.document && line <= rllin(goods.document, goods.items); ++line) {
            const DMA ordered = rlget(goods.document, goods.items, line);
            // Kind F takes each line with an item, whatever code is typed. Other kinds take only
            // the typed item, or each one if none is typed.
            if (ordered && (kind == "F" || code.empty() || ordered == item)) add_ordered(dbcur, goods, line);
        }
    }
    // An unknown item is told first, then a missing order; the last message is for what was found
    // but has no recipe.
    if (recipe.empty())
        put_status(!code.empty() && !item                        ? ("There is no item " + plain(code)).c_str()
                   : kind != "R" && text(p_RECIPE_ORDER).empty() ? "For which order? Kind R needs none"
                                                                 : "Nothing to print");
    // A copy is needed, because a vector can't insert a range of itself. The rows are there once
    // already, so 3 copies add them twice; at most 99 are made.
    const std::vector<Lines> once = recipe;
    for (i64 copy = std::min<i64>(whole_of(text(p_COPIES)), 99); copy > 1; --copy)
        recipe.insert(recipe.end(), once.begin(), once.end());
    // The limit keeps the count within an i16.
    return i16(std::min<size_t>(recipe.size(), 30000));
}

const char* recipe_words(i16 line, i16 column) { return word_at(recipe, line, column); }

}  // namespace partners
