// Lines that buy, on purchase orders, purchase invoices and vendors' memos: a quantity times what one costs is the
// amount, whichever two are typed. A program derives from BoughtLines beside Kept and says what else its lines hold.
#pragma once
#include "billed.h"
#include "goods.h"
#include "../document/kept.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct BoughtColumns {
    LineRun run;  // all of them, with the links behind the last one
    u16 quantity, item, words, cost, amount, account;
    BilledColumns billed;         // hidden
    std::array<u16, 3> packed{};  // boxes, bunches and stems, of which florists make the quantity
};

class BoughtLines
{
public:
    // usual: the account of lines that have no other.
    BoughtLines(Kept& m, GL& usual, const char* too_many, u16 most = 500)
        : m_(m), usual_(usual), too_many_(too_many), most_(most)
    {
    }
    virtual ~BoughtLines() = default;

    u16 lines() const { return line_count(bought_columns().run); }
    virtual void show_total() = 0;

    void enter_line();  // a column; or the line that is about to be deleted
    void enter_item();
    void double_line();  // when the clerk asked for it

protected:
    virtual BoughtColumns bought_columns() const = 0;

    // What a program's lines have of their own.
    virtual Quantity counted(u16 line) const;          // by the amount
    virtual void typed(u16, u16) {}                    // on a column of the line, before its amount follows
    virtual bool is_ordered() const { return false; }  // and nobody knows yet which serial numbers will come
    virtual bool is_chosen_account(u16 line) const;    // by the clerk, so that it stays when the line gets an item
    virtual DMA vendor() const { return rlget(nullptr, m_.pmt.p_NM, 0); }

    void take_usual(const GL& usual, const GL& before = {});  // of the vendor who is named now, and of the former one
    void show_amount(u16 line);
    void drop_lines();
    bool brings_lines(MMD* named, ctext number, DMA& lines_of, const std::string& document = "order");
    void take_ordered_lines(MMD* order);  // what is still to come, below those that stand here
    void forget_packing(u16 line);        // another quantity was counted
    // What stands on that line of its order, or of the bill that is credited, costs what was agreed there. 0: on none.
    void price_as_on(MMD* agreed, int costs, u16 from, u16 line);
    bool refuses_lines();  // too many, or with items that nobody knows

private:
    void drop_line(u16 line);
    bool is_beyond_last(u16 line);
    void take_out(u16 line);
    GL proposed_for(u16 line) const;
    void follow(u16 column, u16 line);
    void open_item(MMD* item, const Goods& goods, u16 line);
    void go_on_from_item(MMD* item, u16 line);
    void take_packing(MMD* order, u16 from, u16 line);

    Kept& m_;
    GL& usual_;
    const char* const too_many_;
    const u16 most_;
};

}  // namespace trade
#pragma GCC visibility pop
