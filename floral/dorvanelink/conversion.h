// What a printed order becomes: invoice, bill of lading, boxed inventory, recipes and labels. The user chooses the steps.
#pragma once
#include "labels.h"
#include "run.h"

namespace partners
{

class Conversion : public Run
{
public:
    enum Option : u8 {  // as popup 2 lists them, from its prompt 5 on
        file_invoice,
        print_invoice,
        print_lading,
        build,
        recipe_list,
        recipe_cards,
        item_labels,
        box_labels,
        chosen_items,
        chosen_boxes,
        options
    };

    // "invoice": of the screen in front, when the run begins there.
    explicit Conversion(std::string order, std::string invoice = {})
        : order_number(std::move(order)), invoice_(std::move(invoice)), is_at_invoice_(!invoice_.empty())
    {
    }
    void work() override;

    const std::string order_number;
    char answer = 0;  // 'A' accepted
    std::array<bool, options> wants{};
    Labelled labelled;                // items and boxes of the invoice, or of the order that has none
    std::vector<LabelChoice> chosen;  // in popup 3 or 4

private:
    bool read_order();
    bool make_invoice();
    bool file_shown();
    void enter_order(document::Desk& invoice, const std::string& number);
    bool file_anew(document::Desk& invoice, const std::string& number);
    bool follow_prices(document::Desk& invoice);
    void print_invoices(document::Desk* desk);
    bool only_passes(MMD* order, u16 line) const;
    Record ordered_then() const;
    Labelled all_ordered(LabelNames names) const;
    void fill(document::Desk& invoice);
    void leave_out_others(document::Desk& invoice);
    void print(const char* form, u16 file, const std::vector<FormValue>& values, const char* destination);

    std::vector<Boxed> boxes_beside(MMD* order) const;
    std::string number_of_boxes(MMD* order, DMA invoice) const;
    void make_boxes();
    bool build_box(document::Desk& entry, const std::string& number, const Boxed& box) const;
    void print_recipes(bool as_cards);
    void print_item_labels(const std::vector<Component>& items);
    void label_chosen_items();
    void print_box_labels(bool only_chosen);

    std::string invoice_;
    const bool is_at_invoice_;
    DMA order_ = 0;
    bool is_invoiced_ = false, is_olmstar_ = false, keeps_invoice_ = false, to_screen_ = false;
    std::string customer_, ship_to_, reference_;
};

i64 whole_quantity(const std::string& typed);
// The order's line for one of the invoice: there may be more above it. Beyond its last: none.
u16 line_of(MMD* order, DMA item, u16 line);

}  // namespace partners
