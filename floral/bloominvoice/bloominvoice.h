// Sales invoices: screen SI, and the counter's own screen POS. What was sold, to whom, what he owes for it and what left
// the shelf.
#pragma once
#include <map>
#include "../../document/posted.h"
#include "../../document/priced_lines.h"
#include "../../document/sales_blocks.h"
#include "rec/si.h"

namespace bloominvoice
{

constexpr u16 most_lines = 500;
constexpr char own_cost[] = ",3";  // behind the code of a line: the clerk says what it costs

enum : u16 {  // may he buy on account?
    CASH_NO = 0,
    CASH_ALWAYS = 1,  // never
    CASH_USUALLY = 2  // a supervisor may allow it
};

class Invoice final : public document::Posted, public document::PricedLines
{
public:
    explicit Invoice(PWS* pws);

    document::Counter counter() const override { return {"si", "si", nullptr, nullptr}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    bool is_hidden(MMD* invoice) const override;
    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool has_effect() const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    bool objects(document::Fate fate) override;
    void keep_copy() override;
    void after_filing() override;
    u16 cursor() const override { return p_.p_NM; }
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
    void enter_line();  // a column of the lines, tax, deposit, paid amount or tax rate
    void refresh_number();

private:
    // The customer
    void read_customer(MMD* name, MMD* customer);
    void take_customer(MMD* customer);
    void show_one_time_address();
    bool passes_hold(MMD* customer);
    void sell_for_cash();
    void take_terms(ctext terms);
    void show_due();
    void show_cash_account();
    void give_back_cash();
    bool is_paid_by_card() const { return own_.payment.terms_flags & TERMS_CARD; }
    bool is_paid_at_once() const { return own_.payment.terms_flags & (TERMS_CASH | TERMS_CARD); }

    // Orders and quotes
    enum class Wanted { any, order, quote };
    static Wanted wanted_order(std::string& typed);
    Record order_on_screen() const;
    DMA choose_order(Wanted wanted);
    DMA order_numbered(const std::string& number, Wanted wanted) const;
    bool is_his(MMD* order, bool& lent);
    void adopt_customer(MMD* order);
    void take_order_head(MMD* order);
    bool draw_on_order();
    bool take_quote(DMA address);
    bool give_back_order(document::Fate fate);

    // Lines
    i64 counted(u16 line) const override { return document::quantity_in(document::text_of(p_.p_ND, line)); }
    void item_placed(u16 line, MMD* item, const document::PriceAnswer& answer) override;
    u16 take_item(MMD* item, u16 line) override;
    DMA usual_place() const override { return own_.place; }
    void line_taken(MMD* order, u16 from, u16 line) override;
    void give_stock_accounts(u16 line, MMD* item);
    bool has_own_cost(u16 line) const;
    void take_column(u16 column, u16 line);
    void take_ordered(u16 line);
    void take_shipped(u16 line);
    void take_price(u16 line);
    void take_amount(u16 line);
    void take_cost(u16 line);
    void split_line(u16 line, i64 rest);
    void show_cost();
    void show_totals(bool tax_typed);
    i64 owed_more() const;
    void warn_of_limit();

    // Filing
    void show_posted(const document::Filed& filed);
    void show_deposit_account();
    bool exceeds_limit();
    void store_status();
    void map_lines(document::JournalMap& map, const std::vector<document::Goods>& moved);
    void map_totals(document::JournalMap& map);
    bool post_deposit(u16 flags);

    std::map<DMA, i64> spoken_before_;  // by the lines on file, until the new ones are known
    invoicedesk_static& own_;
    const Prompts& p_;
};

invoicedesk_static* started();  // null until the screen has started
Invoice current();
void ini();

}  // namespace bloominvoice
