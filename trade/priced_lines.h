// Lines that sell, on quotes, sales orders and invoices: each priced for its customer, kits above their parts, and what
// all of them come to. A program derives from PricedLines beside Kept and says what its own lines hold besides.
#pragma once
#include "client_steps.h"
#include "orders.h"
#include "../document/posted.h"
#include "sales_terms.h"
#include "../document/unit_prices.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct Invoice;

// What a line is, as its code says. A kit that is priced as a whole has parts without prices.
enum : uchar {
    KIT = '1',
    PART_OF_WHOLE = '2',
    PART_OF_GIFT = '3',
    PART_PRICED = '4',
    LINE_BY_HAND = '5',
    LINE_BOX = '6'  // opens a box, in which the following lines are packed
};
constexpr bool is_kit_part(uchar code) { return code > KIT && code < LINE_BY_HAND; }

struct sales_pmt : posted_pmt {  // columns of the lines; 1 = the screen has none
    u16 p_QO;                    // how many are ordered
    u16 p_ND;                    // how many are still to come, or are shipped now
    u16 p_IN, p_DS, p_PC, p_UP, p_UC, p_XP, p_AC, p_TX;
    u16 p_HC, p_HI;      // accounts of what the goods cost, and of the stock that they leave
    u16 p_KT, p_KP;      // the line's code, the price of a kit's part
    u16 p_BOX, p_BOXED;  // number of the box it is packed in, and its price with a share of that
    u16 p_MARK;          // what is folded or hidden
    u16 p_UM, p_HP;      // unit and package of seed
};

// The columns of such lines. Those of kits may stand apart, behind what follows the lines on the screen.
std::vector<LineRun> sold_columns(const kept_static& block, const sales_pmt& columns);

// One column each, read by line; both the screen's and a filed document's.
struct SalesTotals {
    i64 sum = 0, taxable = 0, cost = 0;
    i64 tax(i64 rate) const { return share(taxable, rate, 1'000'000); }
};
struct LineValues {
    Quantity quantity;
    UnitPrice price, cost, part_price;
    uchar code;
    bool is_taxed;
};
// A kit sold by its parts comes to what they come to; set_kit_price hears of it.
SalesTotals add_up(u16 lines, const std::function<LineValues(u16)>& at,
                   const std::function<void(u16, UnitPrice)>& set_kit_price = {});
SalesTotals filed_totals(MMD* order);  // or quote

// Parts that cost something are paid with their kit. The line of one that stays while parts of it go; 0: there is none.
u16 unpaid_kit(u16 lines, const std::function<LineValues(u16)>& at);

// What a document sells of a group of goods: one client's are priced by all of it. Each has four decimals.
struct GroupSales {
    i64 pieces = 0, cases = 0, worth = 0;
};
using SoldGroups = std::optional<std::map<std::string, GroupSales>>;  // empty: not added up yet

// An item whose category bears its own number stands for all others of that category: what is ordered of it is shared
// out among them, by what there is of each.
bool leads_category(MMD* item);
bool stands_for(MMD* ordered, MMD* item);  // another one of its category
DMA leader_of(u16 dbcur, MMD* item);       // the one that stands for it; 0 = none

// Behind an item the cursor goes on to the next line: a price typed there would be how many of nothing are ordered.
// True: the user wants it otherwise, and the cursor stands there. Of hay that names its stack only the price is missing.
bool has_bare_quantity(const Kept& m, u16 quantity, u16 item, u16 words, u16 amount, u16 last, u16 stack = 1);

// Goods without a quantity are one piece. It is filed so, since papers, boxes and lists read what stands there.
void count_single(const Kept& m, std::initializer_list<u16> quantities, u16 item, u16 price);

constexpr char goes_to_certificate[] = "What a gift certificate has paid goes back to it. F10 files the credit.";

class PricedLines
{
public:
    PricedLines(Kept& m, const sales_pmt& p, SalesTerms& terms, const char* too_many, u16 most = 500)
        : terms_(terms), m_(m), c_(p), too_many_(too_many), most_(most)
    {
    }
    virtual ~PricedLines() = default;

    u16 lines() const;  // how many there are
    virtual void show_total() = 0;
    void double_line();   // when the clerk asked for it
    void choose_box();    // from the list of all boxes
    void enter_pallet();  // the tag of one

protected:
    // What a program's lines have of their own.
    virtual Quantity counted(u16 line) const;                   // how many the amount is for
    Quantity priced_for(u16 line) const;                        // ordered, or only shipped: who takes more pays less
    virtual i64 in_stock(MMD* item) const;                      // that this document could sell
    virtual void item_placed(u16, MMD*, const PriceAnswer&) {}  // its price, account and tax stand
    bool is_priced_again_ = false;                              // it has the item that it had
    std::string words_for(MMD* item, u16 line) const;           // its description
    // What it says of a serial number, lot or place: the first, second or third link behind the item.
    std::string part_in_words(u16 behind, MMD* part) const;
    virtual DMA usual_place() const { return 0; }        // of the goods, where none was typed
    virtual DMA party() const;                           // whose lines they are
    virtual void line_taken(MMD*, u16, u16) {}           // from that line of an order
    virtual bool takes_back() const { return false; }    // goods, where none has a minus
    virtual bool shares_boxes() const { return false; }  // does the customer pay for boxes with what is in them?

    Record customer() const;  // of whom the document is about; empty for a one-time address
    void show_one_time_address(u16 address, u16 shown) const;  // of who has no name on file
    Record item_at(u16 line) const;
    SalesTotals screen_totals();
    i64 tax_by_rate() const;               // on what stands on the lines
    bool copies_typed_tax(i64 tax) const;  // before the terms read that of the copy: it stays
    bool refuses_parts_alone();            // of a kit of which none goes, and the user wants it otherwise

    // The price column shows two or four decimals; all computing is done with four.
    UnitPrice price_at(u16 line) const;
    void put_price(u16 line, UnitPrice price, ctext zero = "0");
    void propose_price(u16 line, UnitPrice price);  // in place of what stands there
    bool bears_price(u16 line, UnitPrice price) const;
    virtual void show_amount(u16 line);  // from the price
    void price_from_amount(u16 line);    // the amount stands as it was typed, whatever one of them costs then
    void take_amount(u16 line);          // the same, and the amount follows that price

    void price_line(u16 line, MMD* item, bool is_new);
    virtual void price_again(u16 line);  // its quantity, level or customer changed
    bool bears_own_price(u16 line) const;
    virtual bool has_usual_price(u16 line) const;                    // of this customer's level
    virtual std::optional<std::string> usual_level(u16 line) const;  // none: nothing is priced there
    void give_defaults(u16 line);  // a line has an account and a tax, also one of words
    struct UsualLine {             // nobody has typed or agreed otherwise: so it comes to this customer
        bool price, level, tax, account;
        bool was_usual;  // when it was filed: who is named now may pay another one
    };
    // Before another one is named. On a filed document prices were agreed; taxes and accounts depend on who buys.
    std::vector<UsualLine> usual_lines() const;
    void price_usual_lines(const std::vector<UsualLine>& before);  // as they come to him
    void tell_prices_stay(u16 line) const;
    void follow_day(const std::string& before);  // another one was typed: goods may be on sale then
    // The goods go elsewhere: lines that were taxed as usual still are. False: none is taxed otherwise than before.
    bool tax_elsewhere(const std::function<void()>& go_elsewhere);
    void tax_as_booked(u16 line, const std::function<void()>& book);  // to the account that was typed
    bool is_paid_ahead(u16 line) const;
    void take_out(u16 line);  // before it is deleted. Its parts go with a kit; they would leave for nothing
    GL income_of_line(u16 line, GL account) const;  // what it leaves open
    virtual GL usual_income(u16 line) const;
    virtual char usual_tax(u16 line) const;
    virtual void put_sale(u16 line, const GL& account) { set_account(c_.p_AC, line, account); }
    void set_line_account(u16 line, const GL& account);
    u16 sold_on(u16 line) const;  // whose account the sale is posted to
    struct GoodsColumn {          // the account of what goods cost, or of the stock that they leave
        u16 column;
        ItemAccount of;
    };
    std::array<GoodsColumn, 2> goods_columns() const;
    GL goods_account(MMD* item, const GoodsColumn& of, u16 line) const;
    virtual std::optional<GL> usual_goods_account(const GoodsColumn& of, u16 line) const;  // none: no goods stand there
    void put_income(u16 line, const GL& account);  // those of the goods go along
    virtual void put_goods_account(u16 column, u16 line, const GL& account) { set_account(column, line, account); }

    // Of the gift certificate on a line, beside what others here take of it; before: what comes back to it.
    i64 left_of_certificate(u16 line, const std::vector<Goods>& before, bool is_credit = false) const;
    // Whoever was given a certificate may have paid with it before it is credited.
    bool refuses_spent_credit(const std::vector<Goods>& before);
    static std::string certificate_left(i64 left);
    i64 paid_by_certificate(u16 line) const;
    i64 paid_by_certificates() const;
    u16 pay_less_by_certificate(i64 less);  // the last one first; answers the line of the first that does
    const char* says_nothing_of(i64 total, const char* is_zero) const;
    // Goods of a sale that come back are taken off what he has paid otherwise, or owes, and only then go to his gift
    // certificate: first all that it has paid, then less of it. Answers what the credit comes to now.
    void give_back_to_certificates(const Invoice& sale);
    i64 take_off_money_first(const Invoice& sale, i64 total);
    // The clerk has named the goods only: the line of the first certificate that gets its part of them now. 0: none.
    u16 add_certificates_of(const Invoice& sale, i64 total);

    bool is_beyond_last(u16 line);
    bool refuses_lines(u16 stack = 1);  // too many were pasted, or one says nothing
    void insert_line(u16 line);
    void delete_line(u16 line);
    void empty_line(u16 line);
    void drop_card_words();    // who buys the same again, or gives it back, has paid otherwise
    void copy_line(u16 line);  // below it
    void drop_lines();         // all of them
    bool brings_lines(MMD* named, ctext number, DMA& lines_of, const std::string& document = "order");
    void take_ordered_lines(MMD* order);  // what is still to come, below those that stand here

    // Serial numbers, lots and locations. Each has a line of its own, and some goods can't be sold without one.
    bool lacks_part(u16 line) const;
    void choose_parts(u16 line);
    void ask_parts(u16 line);
    void enter_item(u32 lookup_flags);
    virtual u16 take_item(MMD* item, u16 line);  // answers the last line that it fills
    void go_on_from_item(MMD* item, u16 line, u16 last);
    u16 lacks(MMD* item, u16 line) const;  // the column that is asked for next, once it is known how many
    void go_on_from_words(u16 line);       // to their price: a level is for goods
    void agree_on_kit(u16 line);
    bool asks_behind_quantity(u16 line);  // for what the item lacks
    void go_on_from_quantity(u16 line);
    bool is_counted(u16 line) const;  // somebody may tell only what is shipped
    void quantity_typed(u16 line) { quantity_typed(line, quantity_in(m_.pws->G_old_kout)); }
    bool opens_part();
    void quantity_typed(u16 line, i64 before);  // that were ordered until now
    // How many of each part, by line, belong to so many kits. Machines go whole: half of them can't be used.
    std::map<u16, i64> parts_with(u16 kit, i64 now, i64 before) const;
    void ship_parts(u16 kit);  // as many as belong to those that go
    void note_followers(u16 line, u16 last);
    // One client's cases have lines of their own. True: his step has done it.
    bool leaves_to_client(void (*TornelSteps::*step)()) const;
    virtual void follow_kit(u16 part, i64 before);  // its own quantity has changed: how many are still to come
    virtual void follow_quantity(u16 line, i64 before, i64 now);  // prices that depend on it
    enum class Sold { more, less };
    virtual void give_back_as_paid(u16, MMD*, PriceAnswer&) const {}  // and as it was taxed
    virtual bool is_agreed(u16, Sold) const { return false; }         // the price of an order stays, however many go
    enum class Shared { as_usual, as_agreed };  // each at its own price, or on the terms of the line
    // Among the items for which this one stands; how many lines they take.
    u16 share_out_category(u16 line, Shared terms = Shared::as_usual);
    // All that came from a quote, was ordered when there was none, or was never asked its price; but not what these have
    // sold as it was ordered.
    void share_out_ordered(std::initializer_list<MMD*> invoices = {});
    Goods leaving(u16 line) const;

    SalesTerms& terms_;

private:
    struct Member {  // of a category
        DMA item;
        i64 available, quantity;
    };
    std::vector<Member> members_of(MMD* head) const;
    static void share_out(std::vector<Member>& members, i64 wanted, i64 available);
    std::vector<Member> shares_of(MMD* head, i64 wanted) const;
    void place_as_agreed(MMD* member, u16 line, bool has_usual_words);
    i64 left_to_certificate(const Invoice& sale, DMA certificate) const;  // of what it has paid
    const TornelSteps* client() const;                                    // null: they cost what they cost everybody
    bool are_priced_together() const { return client(); }                 // by all that is sold of their group
    void take_part_prices();
    LineValues values_at(u16 line) const;
    void place_price(u16 line, const PriceAnswer& answer);
    PriceAnswer answer_for(u16 line, MMD* item, Quantity quantity) const;
    PriceAnswer answer_for(u16 line, MMD* item, Quantity quantity, ctext level) const;
    struct UsualPrices {  // of lines, unless somebody has typed or agreed otherwise
        std::map<u16, UnitPrice> of_lines;
        SoldGroups groups;  // what was sold then, from which all other lines follow
    };
    UsualPrices usual_prices(u16 changing) const;
    void follow_prices(UsualPrices& before, Sold now, u16 first_new = 1, u16 last_new = 0);  // new lines have theirs
    bool is_taxed_as_usual(u16 line) const;
    void keep_said(u16 column, u16 line);
    void set_income_account(u16 line, const PriceAnswer& answer);
    void drop_machine(u16 line);
    void warn_of_shortage(MMD* item, Quantity quantity);
    void remove_parts(u16 line);
    void renew_parts(u16 line);
    void take_ordered_line(MMD* order, u16 from, u16 line, u16 gone_kit);
    void sell_part(u16 line, DMA part, i64 quantity);
    void name_parts_again(u16 line, std::span<const DMA> before);
    bool opens_box(MMD* item, u16 line);
    void place_boxes();
    void take_lots(std::span<const std::pair<DMA, i64>> lots, MMD* item, u16 line);
    struct KitParts {
        uchar code;
        i64 kits;               // how many are sold
        i64 cost = 0;           // of one; it has none but that of its parts
        std::vector<DMA> open;  // kits that are being taken apart
    };
    u16 take_apart(MMD* kit, u16 line, KitParts& all);
    u16 add_parts(MMD* kit, u16 line, KitParts& all);
    u16 expand_kit(MMD* kit, u16 header);
    std::vector<LineRun> runs() const { return sold_columns(m_.block, c_); }

    Kept& m_;
    const sales_pmt& c_;
    const char* const too_many_;
    const u16 most_;
    std::array<DMA, 4> before_{};                       // item and parts that stood where another one was typed
    UnitPrice agreed_in_words_;                         // for what is named now
    mutable std::optional<const TornelSteps*> client_;  // asked for once
    mutable SoldGroups* groups_ = nullptr;              // added up once, while quantities stand still
};

}  // namespace trade
#pragma GCC visibility pop
