// What the broker tells a nursery with a purchase order. Each writer belongs to the calling step, and their order is the
// one in which they arrive: an order never comes before its items. False, and told: it could not be written.
#pragma once
#include "post.h"

namespace partners
{

struct SentOrder {
    std::string number, sales_order;
    DMA nursery = 0;
    u16 delivery = 1;  // of a standing order
    // As the user has answered in the order's popup.
    std::string note, popup_text;
    bool has_item_labels = true, has_box_labels = true;
    // What its lines don't keep of those of the sales order from which they came.
    struct Line {
        DMA ship_from = 0, nursery = 0, second_source = 0, cross_dock = 0;
        std::string agreed;    // for one
        bool is_part = false;  // of a bouquet that the order has, too
    };
    std::vector<Line> lines;
};

bool post_items(u16 dbcur, const SentOrder& order);  // with their photos
bool post_customer(u16 dbcur, const SentOrder& order);
bool post_order(u16 dbcur, const SentOrder& order);  // and marks it as sent

}  // namespace partners
