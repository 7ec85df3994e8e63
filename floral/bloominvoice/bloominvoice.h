// Sales invoices: screen SI, and the counter's own screen POS. What was sold, to whom, what he owes for it and what
// left the shelf.
#pragma once
#include <map>
#include "../../document/posted.h"
#include "../../trade/invoices.h"
#include "../../trade/party_heads.h"
#include "../../trade/payments.h"
#include "../../trade/priced_lines.h"
#include "../../trade/sales_blocks.h"
#include "../../trade/sold.h"
#include "../../trade/seed/priced_seed.h"
#include "../../trade/seed/shipped_seed.h"
#include "card_desk.h"
#include "supply.h"
#include "rec/si.h"

namespace bloominvoice
{

constexpr u16 most_lines = 500;
constexpr u32 owed_later = TERMS_NET | TERMS_ON_RECEIPT;

enum : u16 {  // may he buy on account?
    CASH_NO = 0,
    CASH_ALWAYS = 1,  // never
    CASH_USUALLY = 2  // a supervisor may allow it
};

class Invoice final : public document::On<trade::MovingDocument, &PWS::sis>, public seed::PricedSeed
{
public:
    explicit Invoice(PWS* pws);

    document::Counter counter() const override { return {"si", "si"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    bool is_hidden(MMD* invoice) const override;
    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    bool is_overtaken() const override;
    const char* says_nothing() const override;
    void touches(document::Touched& t) const override;
    void touches_when_deleted(document::Touched& t) const override;
    bool leave_others() override;
    bool has_effect() const override;
    const document::Ending* choose_ending() override
    {
        return cards.agreed_ending() ? cards.agreed_ending() : MovingDocument::choose_ending();
    }
    bool loses_payments() const;  // which stay with whose they were when the invoice becomes another's
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    const trade::GoodsSlots* goods_slots() const override { return &trade::sold_slots; }
    bool objects(document::Fate fate) override;
    void begin_copy() override;
    void keep_copy() override;
    void after_filing() override;
    std::string told_as_filed() const override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;

    void show_total() override;

    // Prompts
    void enter_number();
    void enter_day();
    void enter_name();
    void enter_account();
    void enter_terms();
    void enter_flags();
    void enter_order();
    void enter_parts();  // serial numbers, lots and locations of the line
    void enter_item();
    void double_line()
    {
        if (!till.double_tender()) PricedLines::double_line();
    }
    void enter_line();  // a column of the lines, tax, deposit, paid amount or tax rate
    void refresh_number();
    void enter_credited();        // the invoice for which something is given back
    void enter_customer_order();  // the number under which he has ordered

    // Where seed or hay is sold
    void sell_varieties();  // in a seed house
    void enter_stack();
    void show_stacks(), store_stacks();
    void comes_back() override;
    bool stays_as_filed() override;
    bool has_unvoid() const override { return !is_seed_credit(); }

    void listen_for_scanner();
    bool hears_scanner() const;
    bool enter_before_scan(const std::function<void()>& enter);
    void begin_scan(bool has_said_all = true);
    void go_to_next_item();
    void go_on_from_counted();

    // The cursor among the columns
    void show_line_cost(), change_column(), stay_in_line(), show_box_totals();
    void compute_line(u16 line);
    void show_cost();
    void show_totals(bool tax_typed);

    // What till, cards, outline and supply ask of it
    using PricedLines::certificate_left;
    using PricedLines::customer;
    using PricedLines::delete_line;
    using PricedLines::empty_line;
    using PricedLines::give_defaults;
    using PricedLines::insert_line;
    using PricedLines::is_beyond_last;
    using PricedLines::item_at;
    using PricedLines::leaving;
    using PricedLines::left_of_certificate;
    using PricedLines::paid_by_certificates;
    using PricedLines::pay_less_by_certificate;
    using PricedLines::price_at;
    using PricedLines::put_price;
    using PricedLines::refuses_spent_credit;
    Quantity counted(u16 line) const override { return trade::quantity_in(document::text_of(p_.p_ND, line)); }
    i64 in_stock(MMD* item) const override;
    void show_amount(u16 line) override;
    bool gives_back() const;
    bool is_sale() const override { return !gives_back(); }
    bool takes_back() const override { return gives_back(); }
    i64 sign() const { return gives_back() ? -1 : 1; }
    i64 paid_by_others() const;  // on receipts
    i64 given_at_once() const;   // by what is on file
    i64 still_open() const;
    bool pays_by_terms() const;  // all of it at once, as long as nobody says otherwise
    bool is_paid_by_card() const { return own_.payment.terms_flags & TERMS_CARD; }
    bool is_rung_up() const { return own_.pos_mode && !own_.record; }
    bool is_owed_later() const
    {
        return !is_paid_at_once() && !(own_.payment.terms_flags & (TERMS_LAYAWAY | TERMS_CREDIT_MEMO));
    }
    // Only the counter takes debit and gift cards.
    bool is_paid_at_once() const
    {
        const u32 by_other_cards = own_.pos_mode ? TERMS_DEBIT_CARD | TERMS_GIFT_CARD : 0;
        return own_.payment.terms_flags & (TERMS_CASH | TERMS_CARD | by_other_cards);
    }
    void take_terms(ctext terms);
    void agree_on(const std::string& terms);
    void show_cash_account();
    GL placed(const GL& account) const { return placed_(account); }  // while it is written
    i64 given_now() const;                                           // but for a layaway's deposit

    Till till{*this};
    CardDesk cards{*this};
    Supply supply{*this};

private:
    // At the counter
    void sell_to_anyone();
    bool user_may_change_price(u16 column, u16 line);
    void take_discount(u16 column, u16 line);
    void show_discounts();
    bool takes_discount(u16 line) const;
    bool give_general_discount(u16 line);
    enum class Of { all, those_without_own };
    void take_general_discount(Of lines_wanted);
    u16 agreed_on(u16 line) const;
    void note_agreement(u16 column, u16 line);
    void forget_agreed_amount(u16 line);
    void give_cash_discount();
    bool is_part_of_order(u16 line) const;
    i64 ordered_before(u16 line) const;
    std::optional<seed::SeedPrice> agreed_price(u16 line, const Seed& seed, const Measure& in) const override;
    bool is_agreed(u16 line, Sold now) const override { return now == Sold::less && is_part_of_order(line); }
    void take_counted(u16 line);
    void enter_counter_line(u16 column, u16 line);
    bool was_sold_before(u16 line);
    void count_scanned(u16 line);
    void look_up_scanned(u16 line, u32 flags);
    void take_scanned(u16 line);

    // The customer
    void read_customer(MMD* name, MMD* customer);
    trade::PartyHeads heads_of(MMD* customer) const;
    trade::PartyHead seller(const trade::PartyHead& usual) const;
    std::string usual_terms(MMD* customer) const;
    void take_customer(MMD* customer);
    std::string terms_with(DMA name) const;
    GL account_with(DMA name, int posted, u16 agreed, const GL& usual) const;
    struct Owner {
        DMA name;
        bool on_his_terms, pays_at_once;
    };
    Owner owner_shown() const;
    void take_new_owner(const Owner& before, MMD* customer);
    void take_party(const Owner& before, MMD* customer, bool is_other);
    void read_tax(), read_tax_of_place(), take_filed_rate();
    bool finds_filed_tax();
    void take_ship_to();
    void go_on_from_address();
    void enter_customer();
    bool user_passes_hold(MMD* customer);
    void sell_for_cash(), sell_once(), refuse_credit();
    void tell_cash_sale() const;  // and why
    void show_due();
    bool give_back_cash();

    // Orders and quotes
    enum class Wanted { any, order, quote };
    static Wanted wanted_order(std::string& typed);
    bool is_order_hidden(MMD* order) const;  // from this user
    DMA choose_order(Wanted wanted);
    DMA order_numbered(const std::string& number, Wanted wanted) const;
    Record order_wanted();
    bool user_bills_quote_again(MMD* order) const;
    bool user_takes_order(MMD* order, bool& lent);
    void bill_order(MMD* order, DMA former, bool lent);
    bool adopt_customer(MMD* order);
    void sell_as_ordered(MMD* order, u16 line);
    void tax_as_usual(), tax_as_ordered(DMA place);
    void forget_order_head(DMA former);
    void find_order_head(), find_ordered_lines();
    void take_order_head(MMD* order, DMA former);
    void show_quote(MMD* order);
    Record order_named(DMA address) const;
    static void tell_backordered();
    bool draw_on_order();
    bool refuses_to_ship_twice() const;
    bool take_quote(DMA address);
    bool give_back_order(document::Fate fate);

    // Lines
    void item_placed(u16 line, MMD* item, const trade::PriceAnswer& answer) override;
    u16 take_item(MMD* item, u16 line) override;
    DMA usual_place() const override { return own_.place; }
    void line_taken(MMD* order, u16 from, u16 line) override;
    void take_sources(MMD* order, u16 from, u16 line);  // who ships it
    void give_stock_accounts(u16 line, MMD* item);
    void put_sale(u16 line, const GL& account) override
    {
        put_income(line, account);
        PricedLines::put_sale(line, account);
    }
    bool has_own_cost(u16 line) const;
    void take_column(u16 column, u16 line);
    void take_ordered(u16 line);
    void take_tax_rate();
    void take_shipped(u16 line);
    void ask_price_of_any(u16 line);
    void take_price(u16 line);
    void take_amount(u16 line);
    void take_cost(u16 line);
    bool split_line(u16 line, i64 rest);
    i64 owed_more() const;
    void warn_of_limit();

    // Seed
    bool may_bill_seed(MMD* order) const;
    DMA choose_seed_order();
    void enter_seed_order();
    std::string told_of_seed_order() const;
    const trade::OpenOrder& open_orders() const;
    void take_seed_head(MMD* order, DMA former);
    void take_seed_lines(MMD* order);
    void place_as_sold();
    bool take_back_seed(document::Fate fate);
    bool move_seed();
    bool is_seed_credit() const;
    bool ship_seed_order(DMA address, MMD* invoice) const;

    // Given back
    trade::Invoice named_under_credit() const;
    trade::Invoice credited() const;  // the same, until the one on the screen is filed
    struct Paid {
        u16 line;
        UnitPrice price;
        char taxable;
        GL income;
    };
    using Fits = std::function<int(MMD* invoice, u16 line)>;  // 0 = not at all
    std::optional<Paid> paid_for(u16 above, const Fits& fits) const;
    std::optional<Paid> paid_in_words(u16 line) const;
    GL usual_income(u16 line) const override;
    char usual_tax(u16 line) const override;
    std::optional<UnitPrice> price_of_exchanged(u16 line) const;
    void give_back_as_paid(u16 line, MMD* item, trade::PriceAnswer& answer) const override;
    void cost_as_sold(std::vector<trade::Goods>& back);
    document::Placing placing() const;
    GL placed_as_sold(const GL& account) const;
    void take_credited_accounts();
    void turn_quantities(), turn_shown();
    bool list_as_credit();
    bool unlist_as_credit();

    // What speaks against filing it
    bool lacks_customer(), leaves_payer();
    void share_out_any_color();
    bool lacks_goods();  // on a line
    bool sells_what_comes_back();
    bool lacks_price_of_seed(), lacks_number(), refuses_layaway(), refuses_customer_on_hold();
    bool lacks_stock(), lacks_account(), refuses_rest_of_certificate(), refuses_payment(), refuses_debt_beyond_limit();
    bool refuses_credit(), refuses_less_than_was_credited();
    bool refuses_order(), lacks_customer_order(), refuses_unsent_order(), refuses_changed_order();
    std::string where_rest_stands() const;  // of what he has ordered
    bool objects_to_come_back();

    // Filing
    void show_posted(const document::Filed& filed);
    void show_deposit_account();
    void store_links(), store_status();
    bool store_charge();
    bool move_goods(std::vector<trade::Goods>& now);
    bool post(const std::vector<trade::Goods>& moved, bool was_put_by);
    void map_lines(document::JournalMap& map, const std::vector<trade::Goods>& moved);
    void map_totals(document::JournalMap& map);
    bool post_deposit(u16 flags);
    bool hands_over() const;  // what was put by until now
    void show_day_of_sale();
    bool period_allows_filing() override;
    bool move_put_by();

    bool keeps_rate_ = false;                   // that was typed, also on the copy
    document::Placing placed_;                  // of its accounts, while it is written
    Record filed_seed_;                         // as it was filed last
    std::vector<SeedMove> seed_before_, seed_;  // that the lines on file have moved, and the new ones do
    bool is_back_ = false;                      // it was void
    trade::Deposit deposit_{};                  // of a layaway that is handed over on a later day
    Record put_by_;                             // that layaway, as it was
    bool draws_again_ = false;                  // on the order that it had on file
    std::string told_of_rest_;                  // that he has ordered, once it is filed
    std::map<DMA, i64> spoken_before_;          // by the lines on file, until the new ones are known
    bool lacks_knowingly_ = false;              // it is brought back, though some of its goods are gone
};

void ini();
const char* form_of_invoice(const PWS* pws);  // the whole sheet, or the till's receipt
void print_invoice();
void launch_ship();

// For programs that fill an invoice: a price as its prompt shows it, and back; the current line, and all of them.
uchar* invoicedesk_putup(PWS* pws, ctext price);
uchar* invoicedesk_getup(PWS* pws, ctext price);
void calc_line_invoicedesk(PWS* pws, u16 dbcur);
void calc_screen_invoicedesk(u16 dbcur, u16 mode);

// The screen that collects scanned serial numbers
void serial_bar_code(), serial_quit(), serial_file(), serial_ini();

}  // namespace bloominvoice
