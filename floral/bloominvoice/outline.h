// The column of marks beside the lines of an invoice: what it folds, hides and sums up for the customer.
#pragma once
#include "bloominvoice.h"

namespace bloominvoice
{

class Outline
{
public:
    explicit Outline(Invoice& invoice);
    void enter();          // a click on a mark, or on the caption above them
    void follow_detail();  // that was changed behind the lines which sum it up

private:
    struct Group {
        u16 first, last;
        Quantity quantity;
    };
    bool is_marked(u16 line, const char* mark) const;
    void mark(u16 line, const char* added, const char* removed);
    void turn_mark(u16 line);
    bool is_in_group(u16 line) const;
    Quantity ask_group(u16 group, u16 first) const;
    std::string words_in_group(u16 line, i64 part) const;
    void put_summary(u16 line, const Group& group, i64 amount, const char* marks);
    void sum_up(const Group&group), fold_group(const Group&group);
    void hide_detail(), show_detail();

    Invoice& m_;
    invoicedesk_static& own_;
    const Prompts& p_;
};

}  // namespace bloominvoice
