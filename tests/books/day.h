// Whatever clerks do with checks, receipts, journal entries and orders, in any order, and what the books then must say.
#pragma once
#include <memory>
#include <random>
#include <set>
#include <vector>
#include "audit.h"
#include "../../company/builder/clerk.h"

class Day
{
public:
    enum class Trade { everything, layaways, flowers };
    explicit Day(u32 seed, Trade trade = Trade::everything);
    void step();  // one document filed, changed, voided, unvoided or deleted; or the clerk thinks better of it
    // Goes on with what others have filed, and deletes nothing: every number that was given stays on file.
    void join();
    std::string fault() const;  // what the books say otherwise than the clerks
    const std::string& last() const { return last_; }
    size_t filed() const { return documents_.size(); }

private:
    struct Line {
        DMA invoice, account;
        i64 amount, discount;  // as posted, debit positive
        DMA item = 0;
        i64 quantity = 0;  // that came in
        DMA owner = 0;     // of the invoice; 0 = whom the document is about
    };
    struct Document {
        size_t desk;
        std::string number;
        DMA name, cash;  // cash 0: a journal entry
        bool is_void, reverses;
        std::vector<Line> lines;
        i64 paid = 0;  // with the sale itself

        void post(DMA account, i64 cents)
        {
            if (cents) lines.push_back({0, account, cents, 0});
        }
        void move(DMA item, i64 quantity)
        {
            if (item && quantity) lines.push_back({0, 0, 0, 0, item, quantity});
        }
    };

    struct PutBy {
        DMA name, income, receivable;
        i64 total, deposit;
    };

    struct Shop {
        std::vector<std::string> items;
        const char *kit, *job;
        std::vector<std::string> lots;  // of one item, which may be named later
    };
    static const Shop hardware, florist;

    std::string something_sold()  // nobody buys certificates
    {
        return trade_ == Trade::flowers && chance(10) ? "GIFT.GC25" : one_of(shop_.items);
    }
    u32 any(u32 below) { return u32(random_() % below); }
    bool chance(u32 percent) { return any(100) < percent; }
    template <class T>
    const T& one_of(const std::vector<T>& all)
    {
        return all[any(u32(all.size()))];
    }
    std::vector<std::string> invoices_to_pay(size_t desk, DMA name);
    void fill_payment(Clerk& at, size_t desk);
    void fill_payment_line(Clerk& at, size_t desk, u16 line);
    void change_payment(Clerk& at, size_t desk);
    void fill_entry(Clerk& at, size_t desk);
    void fill_item(Clerk& at, size_t desk, u16 line);
    void fill_order_line(Clerk& at, u16 line);
    void fill_sale(Clerk& at);
    void ship_order(Clerk& at);
    void fill_customer_line(Clerk& at, size_t desk);
    bool name_lot(Clerk& at);
    void fill_sold_line(Clerk& at, u16 line);
    void fill_counter_line(Clerk& at, u16 line);
    void fill_counter(Clerk& at);
    void bill_job();  // what was charged to it becomes a sales order
    void change_sale(Clerk& at);
    void take_sale(Clerk& at, Document& d) const;
    void fill_bill(Clerk& at);
    void fill_bill_line(Clerk& at, u16 line);
    void change_bill(Clerk& at);
    void take_bill(Clerk& at, Document& d) const;
    void fill_memo(Clerk& at, bool vendors);
    void fill_memo_line(Clerk& at, bool vendors);
    void change_memo(Clerk& at, bool vendors);
    void take_memo(const Clerk& at, bool vendors, Document& d) const;
    void fill_ticket(Clerk& at);
    void fill_ticket_line(Clerk& at);
    void take_ticket(const Clerk& at, Document& d) const;
    static std::string list(const Document& d);
    static Document filed_as(size_t desk, MMD* record);
    Document as_it_went(const Document& d) const;
    Document on_screen(Clerk& at, size_t desk) const;
    void change_item();
    void change_recipe(MMD* kit, const std::vector<DMA>& items);
    size_t any_desk();
    void file_new(size_t desk);
    void copy(size_t which);
    void change_picked(Clerk& at, bool is_sale);
    void pick(size_t desk);  // all orders that are open become invoices
    void change(size_t which);
    static void keep_owners(const Document& before, Document& now);
    void reword(size_t which);
    void end(size_t which);
    void take_new(Clerk& at, size_t desk);
    std::set<DMA> on_file(int file) const;
    Balances wanted() const;
    void post_sold(Balances& all) const;

    const Trade trade_;
    const Shop& shop_;
    std::mt19937 random_;
    std::vector<std::unique_ptr<Clerk>> clerks_;
    std::unique_ptr<Clerk> sales_picker_, purchase_picker_, job_clerk_;
    std::vector<Document> documents_;
    std::map<DMA, std::string> names_[2], invoices_[2];  // of vendors, of customers
    Balances opening_;
    std::map<DMA, PutBy> put_by_;  // the layaways, by their invoice
    DMA work_in_process_ = 0, layaway_ = 0;
    bool deletes_ = true;
    std::string last_, moved_by_words_;
};
