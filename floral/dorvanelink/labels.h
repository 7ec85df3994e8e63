// Which labels the goods of an order get.
#pragma once
#include "../../document/document.h"
#include "printing.h"

namespace partners
{

namespace form  // of labels: prompts of its launch screen
{
enum : u16 {
    p_LABEL = 42,
    p_COUNT,
    p_FROM,
    p_TO,
    p_CUSTOMER,
    p_CD = 48,
    p_OF_ORDER = 62,
    p_OF_INVOICE,
    p_NUMBER = 65,
    p_REFERENCE = 67,
    p_SHIP_TO = 69,
    p_WORDS = 86,
    p_MORE_WORDS,
    p_ONLY = 114,
    p_LINE_COUNT,
    p_ITEM,
    p_DESCRIPTION,
    p_QUANTITY,
    p_LINE_LABEL = 120
};
}

constexpr const char* item_of_logins = "YEDNYSQIJ";  // its lines are words of packers, and it has no label

struct Component {  // one of the things in a box, with a label of its own
    DMA item = 0;
    i64 quantity = 0;
    std::string code, label, cd;
};
struct Boxed {
    DMA item = 0;
    u16 line = 0;  // of the order
    i64 quantity = 0;
    std::string code;
};
struct LabelChoice {
    DMA item = 0;
    u16 line = 0;  // among what the popup listed
    std::string count, label, cd;
};

struct LabelNames {  // usual ones, and those of the customer and of where it is shipped
    std::string box, item;
    DMA customer = 0, ship_to = 0;
    void take_from_notes(MMD* name);  // "BOXL=..." and "UPCL=..." among his notes
};

struct Labelled {
    std::vector<Component> components;
    std::vector<Boxed> boxes;
    std::map<u16, std::string> box_labels;  // by line of the order
    std::string box_label;
    std::optional<std::string> box_above;  // words of the kit whose parts follow

    void add_line(u16 dbcur, LabelNames& names, u16 line, DMA item, i64 quantity, const std::string& description,
                  uchar line_code);
    void add_packed(u16 dbcur, LabelNames& names, DMA item, i64 quantity, const std::string& box);
    void end(const LabelNames& names);
};

// A few more than there are pieces: some are spoilt.
constexpr i64 labels_for(i64 quantity)
{
    return quantity + (quantity > 96 ? 4 : quantity > 48 ? 3 : quantity > 12 ? 2 : 1);
}
std::string cd_code(const std::string& description);  // of "[CD 12345]"
bool has_recipe(u16 dbcur, DMA item);                 // cut flowers, and what is bought as it is, have none

// ---- What the label form calls
void fill_labels();  // with the goods of the order or invoice whose number was typed
i16 count_labels();
const char* label_words(i16 label, i16 line);
const char* recipe_title();
i16 count_recipe();
const char* recipe_words(i16 line, i16 column);

}  // namespace partners
