/*
 * Works out which label each box, and each thing packed in one, gets for a given customer and
 * shipping address. Lines go to add_line one by one, in the order's sequence, because box_above
 * carries a kit over to the part lines behind it. LabelNames goes along as well: a label found on
 * one line becomes the usual one for lines that have none. Once the lines are through, end fills
 * the labels that are still blank.
 */
#include "labels.h"
#include "../../trade/priced_lines.h"
#include "messages.h"
#include "partners.h"
#include "plain_text.h"
#include "rec/inv.h"
#include "rec/name.h"

namespace partners
{

using namespace rec;

namespace
{

constexpr const char *box_word = "BOXL", *item_word = "UPCL";

// The place is found in the capitals but used in the text itself, so both must keep the same
// length. In "BOXL = CASE" the word is at 0 and the name begins at 7. At most 39 characters are
// taken; a missing word, or nothing behind it, gives "".
std::string behind_word(const std::string& text, const char* word)  // "BOXL = CASE" gives "CASE"
{
    size_t at = capitals(text).find(word);
    if (at == text.npos) return "";
    at = text.find_first_not_of(" =", at + strlen(word));
    return at == text.npos ? "" : capitals(text.substr(at, 39));
}

// An item has labels for each of its partners; those of others don't count.
std::string label_of(MMD* item, const char* word, DMA partner)
{
    // Both fields run in parallel: line n of the source names the partner whose label stands in
    // line n of the forms.
    for (u16 line = 1; line <= fdlin(item, inv::label_forms); ++line)
        if (rlget(item, inv::source, line) == partner)
            if (const std::string name = behind_word(document::text_in(item, inv::label_forms, line), word);
                !name.empty())
                return name;
    return "";
}

std::string first_label(MMD* item, const char* word)
{
    for (u16 line = 1; line <= fdlin(item, inv::label_forms); ++line)
        if (const std::string name = behind_word(document::text_in(item, inv::label_forms, line), word); !name.empty())
            return name;
    return "";
}

// A name that is already set stays; otherwise the first offer that isn't empty wins. All offers
// are worked out before the call, even when none is needed.
void take_first(std::string& name, std::initializer_list<std::string> offered)
{
    for (const std::string& other : offered)
        if (name.empty()) name = other;
}

bool begins(const std::string& text, const char* word) { return capitals(text).starts_with(word); }

// What an item is: by its category, or by the labels that it has.
std::string kind_of(MMD* item)
{
    // A known category decides before the labels do. Without one, the box word is looked for
    // first, so an item with both kinds of label is a CASE. A category such as "CASE 12" comes
    // back whole, hence the starts_with in add_line.
    const std::string kind = capitals(document::text_in(item, inv::category));
    if (kind == "BOUQUET" || kind == "PACK" || kind.starts_with("CASE")) return kind;
    const std::string labels = capitals(joined(item, inv::label_forms, '|'));
    return labels.find(box_word) != labels.npos ? "CASE" : labels.find(item_word) != labels.npos ? "BOUQUET" : "";
}

// The label stays empty here, for the caller to choose.
Component component(DMA address, MMD* item, i64 quantity, const std::string& description)
{
    return {address, quantity, document::text_in(item, inv::number).substr(0, 19), "", cd_code(description)};
}

}  // namespace

// Without a "]" among the nine characters behind "[CD ", all nine are the code.
std::string cd_code(const std::string& description)
{
    const size_t at = description.find("[CD ");
    if (at == description.npos) return "";
    const std::string behind = description.substr(at + 4, 9);
    return behind.substr(0, behind.find(']'));
}

bool has_recipe(u16 dbcur, DMA item) { return rllin(Record(rcred(dbcur, item)), inv::part); }

// A later note overrides an earlier one, and "BOXL=" with nothing behind it empties the name
// again.
void LabelNames::take_from_notes(MMD* record)
{
    for (u16 line = 1; line <= fdlin(record, name::notes); ++line) {
        const std::string text = document::text_in(record, name::notes, line), words = capitals(text);
        const struct {
            const char* word;
            std::string& name;
        } known[] = {{"BOX LABEL", box}, {box_word, box}, {"UPC LABEL", item}, {item_word, item}};
        for (const auto& [word, name] : known) {
            const size_t at = words.find(word);
            // Only blanks may stand between the word and its "=": "UPCL = ROSE" counts, "UPCL
            // ROSE" doesn't. A word that wasn't found passes its npos on.
            const size_t sign = at == words.npos ? at : words.find_first_not_of(' ', at + strlen(word));
            if (sign != words.npos && words[sign] == '=') name = behind_word(text, word);
        }
    }
}

// What lies in a box, as its recipe says, or the lines below it.
void Labelled::add_packed(u16 dbcur, LabelNames& names, DMA address, i64 quantity, const std::string& box)
{
    const Record part(rcred(dbcur, address));
    if (!part) return;
    const std::string category = document::text_in(part, inv::category);
    constexpr const char* labelled[] = {"CYMBIDIUM", "PLANT", "POINSETTIA"};
    const bool counts =
        capitals(category) == "BOUQUET" ||
        std::any_of(std::begin(labelled), std::end(labelled), [&](const char* word) { return begins(category, word); });
    if (!counts) return;
    Component one = component(address, part, quantity, box);
    // The part's own first label becomes the usual one only if there is none yet, so a name from
    // the notes goes before it. This must come before the next step, which offers names.item last.
    const std::string usual = first_label(part, item_word);
    take_first(names.item, {usual});
    take_first(one.label,
               {label_of(part, item_word, names.customer), label_of(part, item_word, names.ship_to), names.item});
    components.push_back(one);
}

void Labelled::add_line(u16 dbcur, LabelNames& names, u16 line, DMA address, i64 quantity,
                        const std::string& description, uchar line_code)
{
    const bool is_part = trade::is_kit_part(line_code);
    // A part below a kit takes the kit's words, so its CD code is that of the box and not of its
    // own line.
    if (is_part && box_above) return add_packed(dbcur, names, address, quantity, *box_above);
    // Any line that isn't a part closes the kit, even when its item can't be read.
    if (!is_part) box_above.reset();
    const Record item(rcred(dbcur, address));
    const std::string kind = item ? kind_of(item) : "";
    if (kind.empty()) return;
    if (kind == "BOUQUET") {
        Component one = component(address, item, quantity, description);
        take_first(one.label,
                   {label_of(item, item_word, names.ship_to), label_of(item, item_word, names.customer), names.item});
        components.push_back(one);
        return;
    }
    // This makes an entry for the line even if no label is found; end passes over the empty ones.
    std::string& label = box_labels[line];
    if (kind.starts_with("CASE"))
        take_first(label, {label_of(item, box_word, names.ship_to), label_of(item, box_word, names.customer),
                           first_label(item, box_word)});
    take_first(names.box, {label});
    take_first(label, {names.box});
    boxes.push_back({address, line, quantity, document::text_in(item, inv::number).substr(0, 19)});
    // The parts of a kit follow as lines of their own; going through the recipe too would add them
    // twice.
    if (line_code == trade::KIT) return void(box_above = description);
    for (u16 n = 1; n <= rllin(item, inv::part); ++n) {
        // The recipe's quantity has four decimals. With 25000 for each and 4 boxes, 100000 / 10000
        // gives 10; dividing first would lose the half.
        const i64 each = s8btd(fdget(item, inv::part_quantity, n));
        add_packed(dbcur, names, rlget(item, inv::part, n), each * quantity / 10000, description);
    }
}

// Belongs after the last line, since a usual name found late still reaches components added early.
// Without a usual box name, the lowest line that has a label gives it.
void Labelled::end(const LabelNames& names)
{
    box_label = names.box;
    for (const auto& [line, label] : box_labels) take_first(box_label, {label});
    for (Component& one : components) take_first(one.label, {names.item});
}

}  // namespace partners
