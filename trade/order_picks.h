// Open orders that become invoices, many at a time: a list of them, and below it the lines of the one under the cursor.
//
// The list stands in the screen's own record, in fields and relations that no prompt has: a line for each order, and
// for its lines a block of relations. Programs derive from OrderPicks and say which orders they take and what an
// invoice is.
#pragma once
#include "../document/making.h"
#include "orders.h"
#include "priced_lines.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct picks_pmt : sales_pmt {      // p_DT: the date of the invoice; p_XP: the amounts of its lines
    u16 p_ED, p_SI, p_IV, p_CYCLE;  // which orders; the first number
    u16 p_LD, p_NA, p_DE, p_IT;     // columns of the list: date, name, words, total
    u16 p_F1, p_F2;                 // shown while the cursor is in the list, or in the lines
    u16 p_GT, p_ORDER;              // the sum of the list; the order whose lines are shown
};

struct picks_static : kept_static {
    DMA party;        // whose orders are wanted; 0 = everybody's
    DMA item;         // only orders with it; 0 = all
    DMA shown_party;  // of the order whose lines are shown
    u16 count, at;    // orders in the list; the one whose lines are shown
    u16 edited;       // they were changed since
};

// Where the screen's record keeps the list.
struct PickPlaces {
    int first_text, last_text;  // a line for each order; of its lines parted by 254
    int date, total, number, words, open, version;
    std::span<const u16> heads;  // relations, a line for each order: it, and whom it is about
    u16 first_block, block;      // of the relations of an order's lines
};

struct PickKind {
    Kind screen;  // .file and .index: of the orders
    const OrderKind& orders;
    int type;  // field of the orders
    PickPlaces places;
    const Place& invoices;
    const char *nobody, *backordered;  // no customer or vendor; more is to come
};

struct Picked {
    std::vector<std::string> texts;
    std::vector<DMA> heads;
    std::vector<std::vector<DMA>> links;  // by place in the block, then by line; both count from 0

    DMA order() const { return heads[0]; }
    DMA party() const { return heads[1]; }
    DMA link(size_t place, size_t line) const { return line < links[place].size() ? links[place][line] : 0; }
    Goods goods(size_t first_part, size_t line) const
    {
        Goods goods;
        goods.item = link(0, line);
        goods.serial = link(first_part, line);
        goods.lot = link(first_part + 1, line);
        goods.place = link(first_part + 2, line);
        return goods;
    }
    GL account(size_t first, size_t line) const
    {
        return {{link(first, line)},   link(first + 1, line), link(first + 2, line),
                link(first + 3, line), link(first + 4, line), link(first + 5, line)};
    }
};

class OrderPicks : public Kept
{
public:
    OrderPicks(const PickKind& picks, PWS* pws, u16 db, picks_static& block, picks_pmt& prompts)
        : Kept(picks.screen, pws, db, block, prompts), picks(picks), block(block), pmt(prompts)
    {
    }

    const PickKind& picks;
    picks_static& block;
    picks_pmt& pmt;

    // Keys and prompts
    void select();
    void begin_as_of_now();  // before anything is listed: the screen may have stood open overnight
    void remove();           // the order under the cursor, or what its line costs
    void make_invoices();
    void move();
    bool has_none() const;  // told so
    void toggle();
    void leave_hilited();
    void resort();
    void clear();
    void mouse_click();
    void quit();
    void enter_number();
    void enter_party();
    void stay_in_column();  // down and up

    // Nothing is kept on this screen.
    PickList make_list() const override { return PickList(pws, {}); }
    void list_row(PickList&, DMA, const Filed&) override {}
    void look_up(u16 prompt) override
    {
        if (prompt == item_prompt() || prompt == pmt.p_AC) enter_column();
    }

protected:
    // What a program says
    virtual u16 role() const = 0;          // of whom the orders are about; 1 = customer, 2 = vendor
    virtual u16 first_prompt() const = 0;  // where a new selection begins
    virtual u16 day_prompt() const = 0;    // the date that the invoices get
    virtual u16 item_prompt() const = 0;   // of the lines
    virtual void enter_column() = 0;       // what was typed on a line
    virtual std::vector<std::pair<u16, int>> columns() const = 0;       // of the lines, and the texts of the list
    virtual std::vector<std::pair<u16, int>> list_columns() const = 0;  // beside date, name, words and total
    virtual std::vector<u16> links() const = 0;                         // prompts, in the order of the block
    virtual std::array<u16, 4> goods() const = 0;                       // places in the block: item and its parts
    virtual bool takes(MMD*) const { return true; }                     // beside party, dates, type and cycle
    virtual Picked take_order(MMD* order) = 0;                          // through the lines of the screen
    virtual void order_opened() {}
    virtual void take_account(u16 line, const GL& account) { put_account(pmt.p_AC, line, account); }
    virtual void propose_numbers(std::vector<Picked>&) const {}      // that the invoices may get
    virtual std::string why_not(const Picked&) const { return {}; }  // it can't be invoiced as it is
    virtual bool make(const Picked& picked, Making& invoice) = 0;    // false: refused, and the user knows
    virtual std::string doubt_about(const Picked&) const = 0;        // the user may file it anyway; empty: none
    virtual void print() = 0;                                        // what was made
    virtual void show_total() = 0;                                   // of the lines that are shown

    int place(int field) const { return field - picks.places.first_text; }
    const std::string& text(const Picked& picked, int field) const { return picked.texts[size_t(place(field))]; }
    void put_text(Picked& picked, int field, std::string text) const
    {
        picked.texts[size_t(place(field))] = std::move(text);
    }
    void store_text(MMD* invoice, int field, const Picked& picked, int from) const;  // all lines
    static std::vector<std::string> lines_of(const std::string& text);
    std::string shown_text(int field) const { return text_in(nullptr, field, block.at); }  // of the order that is shown
    Picked read_lines() const;
    void lines_changed(i64 total);  // of the order that is shown; what it comes to now
    void light_order(u16 number);   // now, for a question or message about it
    void clear_price(u16 line);
    void take_quantity(u16 line) const;
    void enter_account();
    u16 day_of(const Picked& picked) const { return dttos(text(picked, picks.places.date).c_str()); }

    bool is_backordered = false;  // an order of this run

private:
    friend void begin_picks(OrderPicks& m);
    void empty_screen();
    bool user_drops_lines(const char* question);
    std::vector<Picked> read_list() const;
    void write_list(std::vector<Picked> list);
    void show_sum();
    void empty_lines_area();
    void open_order(u16 number);
    bool store_order();  // false: refused, and the user knows
    bool is_due(MMD* order, u16 day, const std::string& wanted) const;
    bool was_left_out(MMD* order, u16 day) const;  // when it was due before
    bool ships_later(MMD* order, u16 day) const;
    bool is_open(MMD* order, u16 last_day, u16 day, const std::string& cycle) const;    // and due
    bool is_wanted(MMD* order, u16 last_day, u16 day, const std::string& cycle) const;  // and somebody's on file
    void go_to_list(u16 number);
    void show_area(bool in_list);
    bool is_in_list(u16 prompt) const { return prompt >= pmt.p_LD && prompt <= pmt.p_IT; }
    struct Outcome {
        std::string why_not;
        bool is_over;              // no further one can be made
        bool was_changed = false;  // since it was listed
    };
    Picked listed(MMD* order, DMA at, u16 day);
    bool list_anew(Picked& picked);  // false: it is not to be invoiced any more
    std::vector<std::string> lines_at(const Picked& picked, u16 column) const;
    bool lacks_account(const Picked& picked) const;
    bool moves_nothing(const Picked& picked) const;
    bool user_files(const std::vector<Picked>& list);
    Outcome make_one(const Picked& picked, std::string& number);
    void print_made(const std::string& first, const std::string& last, const std::string& wished);
    void tell_left_out(const std::string& why_not, size_t made, size_t left) const;
};

bool start_picks(PWS* pws, picks_static& block, const Right& right);  // false: the screen leaves
void begin_picks(OrderPicks& m);                                      // after the prompts

// Entry functions of a program with such a list, whose lines buy or sell.
template <class Program>
struct PickEntries {
    template <auto Step>
    static void run()
    {
        const picks_static* const block = Program::started();
        if (!block || block->screen != krt_pws()) return;  // the Task line runs any entry on any screen
        Program m(krt_pws());
        std::invoke(Step, m);
    }
    static void did_it_change()
    {
        run<[](Program& m) {
            m.begin_as_of_now();
            m.double_line();
        }>();
    }
};

}  // namespace trade
#pragma GCC visibility pop
