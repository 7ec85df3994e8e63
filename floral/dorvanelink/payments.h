// A customer has paid: the nurseries whose goods he got are paid in turn, less the broker's commission, and so are those
// who shipped them.
#pragma once
#include <set>
#include <span>
#include "../../document/desk.h"
#include "../../trade/invoices.h"
#include "run.h"

namespace partners
{

constexpr i64 whole = 1'000'000;    // 100 % of a discount
constexpr i64 whole_rate = 10'000;  // and of a commission
constexpr i64 few_cents = 11;       // rounding leaves less

struct CheckLine {
    std::string bill, words;
    i64 amount = 0, short_by = 0, credit = 0;  // short_by: part of the amount that the customer did not pay
    std::string order;                         // of which others than the nurseries get something; or the memo
    i64 given_back = 0;                        // by the nursery, on memos that come along with its bill
    std::string receipt;                       // an earlier one, for which the nursery has had no check
    i64 rate = 0;                              // of its customer's commission
    bool is_bill() const { return !bill.empty() && order.empty(); }
};
struct Payee {
    DMA name = 0;
    std::vector<CheckLine> lines;
};

struct Receipt;

inline i64 number_in(MMD* record, int field, u16 line = 1) { return s8btd(fdget(record, field, line)); }

// The check by which a receipt has paid him the freight of a purchase order, or of one delivery, which our invoice tells;
// empty: none stands.
std::string check_for_freight(u16 dbcur, DMA trucker, const std::string& purchase_order,
                              const std::string& invoice = "");
std::string words_of_sale(const std::string& order, const std::string& invoice);  // invoice: of a standing order

// Checks are remembered by the receipt that made them, and by the order, invoice or memo that they are for, whichever
// receipt that was; with the payee and why he gets it: N nursery, O nursery with a later receipt, W the earlier ones that
// came with this, C commission: the nurseries' checks that keep it, and ours, E what is left to us, B broker, F freight.
class Payments : public Run
{
public:
    Payments(std::string receipt, std::unique_ptr<UnderWay> once) : receipt_(std::move(receipt)), once_(std::move(once))
    {
    }
    void work() override;

private:
    struct Sale {  // a sales order of which something was paid
        std::string number, their_number, depot;
        DMA address = 0;
        std::string delivery{};  // of a standing order: its invoice
        std::string words() const { return depot + "DV Order: " + number + ", Customer PO: " + their_number; }
        std::string words_for_others() const { return words_of_sale(number, delivery) + their_number; }
    };
    struct Grower {
        DMA name;
        i64 cost = 0, less = 0;  // what he has sent, and what of that others get, or was never agreed
        i64 freight = 0;         // of his goods
        bool has_sent = false, is_paid_for = false;  // with this receipt
        bool has_truckers_bill = false;              // for that freight: it is paid by itself
    };
    struct Discounts {
        i64 all = 0, on_flowers = 0;  // on the nurseries'
    };
    struct Memo {
        DMA record;
        i64 percent;
    };
    // By a nursery itself, of what a customer's memo takes back.
    struct GivenBack {
        i64 had = 0;                                    // off the check for its bill, or comes off that
        std::vector<std::pair<std::string, i64>> open;  // its memos for bills that were paid before
    };
    struct Bill {
        DMA nursery;
        CheckLine line;
        i64 less = 0;  // that others get, or that was never agreed
        bool is_paid = false, is_held = false;
        bool is_due() const { return !is_paid && !is_held; }
    };
    struct Credits {  // on the checks that have paid a bill
        i64 given_back = 0, discount = 0;
    };

    std::string account(u16 line) const;
    Payee& payee(std::vector<Payee>& among, DMA name);
    Sale sale_of(MMD* order, DMA address = 0) const;  // or one delivery of it

    bool find_receipt();
    void read_receipt();
    bool is_paid_in_part(const Receipt& receipt, DMA sale) const;
    std::vector<DMA> let_wait(const Receipt& receipt, std::vector<DMA>& sales);
    DMA grower_of_returned(MMD* memo, u16 line, MMD* sold) const;
    void add_memos(const Receipt& receipt);
    void read_memo(const Memo& one);
    void read_sale(const Receipt& receipt, DMA order);  // or an invoice that has none
    i64 on_flowers(i64 discount, MMD* invoice) const;
    bool pays_for(const Receipt& receipt, DMA sale, DMA item) const;
    bool is_agreed_anew(MMD* sold, DMA invoice) const;
    Discounts discounts_on(DMA sale, const std::set<DMA>& receipts);
    i64 share_discount(std::vector<Bill>& bills, i64 to_come, i64 discount, DMA sale) const;
    struct Returned {  // by a customer, to the nursery that has grown it or is to give the money back; 0: nobody knows
        DMA nursery;
        i64 amount;
    };
    std::vector<Returned> returned_on(MMD* memo) const;
    i64 returned_to(DMA nursery, MMD* memo) const;
    GivenBack given_back_for(DMA nursery, MMD* memo) const;
    enum class Refunded { no, by_customers, by_us };  // whose money it was
    Refunded refunded(MMD* memo) const;
    std::vector<CheckLine> refunded_for(DMA nursery) const;
    void keep_refunded(const std::vector<CheckLine>& taken);
    i64 less_discount(i64 given_back, MMD* memo) const;
    i64 given_back_on(DMA sale) const;
    i64 discount_returned(DMA nursery, DMA sale) const;
    i64 due_so_far(DMA nursery);
    Credits credits_on(DMA bill) const;
    i64 open_credits(DMA bill) const;
    i64 add_bills(std::vector<Bill>& bills, MMD* sold, Grower& grower, const Sale& sale);
    i64 less_of(const trade::Invoice& bill, i64 total, MMD* sold, const Grower& grower) const;
    bool is_paid_here(MMD* bill, DMA nursery) const;
    std::vector<std::string> made_elsewhere(const std::string& order, DMA to, char step) const;
    i64 share_of(Payee& one, char step, const Sale& sale, i64 all) const;
    void leave_to_us(const Sale& sale, i64 all);
    void take_over_from_void();
    void take_over_commission();
    bool take_over(const std::string& earlier, char step);
    std::vector<std::string> void_before() const;  // receipts of this customer
    bool note_receipt() const;
    DMA carrier_of(MMD* order, const Sale& sale);
    void balance();
    bool is_agreed() const;

    std::vector<CheckLine> due_to(DMA nursery) const;
    void add_owed(std::vector<CheckLine>& lines, DMA nursery) const;
    void pay_nursery(DMA nursery);
    void owe(DMA nursery, bool is_all);
    void pay_commission();
    void tell_what_we_owe();
    void pay_others(const Payee& one, const std::string& heading, char step, u16 company_line = 0, i64 more = 0);
    void add_line(document::Desk& desk, u16 line, const std::string& words, i64 amount,
                  const std::string& account) const;
    std::string run() const { return "PAY" + receipt_; }
    std::vector<std::string> made(const std::string& by, DMA to, char step) const;
    std::vector<std::string> made_for_nursery(const std::string& receipt, DMA nursery) const;
    std::map<DMA, i64> taken_off_for(const std::string& memo) const;
    std::optional<i64> had(const std::vector<std::string>& checks, const std::string& words) const;
    bool write_check(DMA to, char step, const std::function<bool(document::Desk&)>& fill,
                     std::span<const CheckLine> for_orders = {});

    const std::string receipt_;
    const std::unique_ptr<UnderWay> once_;
    std::vector<std::string> errors_, checks_;
    std::string without_check_;  // what is told of them
    std::string as_agreed_then_;
    std::vector<Payee> nurseries_, carriers_;
    std::vector<Memo> memos_;
    std::set<DMA> same_sales_;  // receipts that have paid something of them
    Payee broker_, own_;
    DMA customer_ = 0;
    i64 rate_ = 0;
    i64 left_ = 0, others_ = 0;  // when all have theirs; and what of it is for no order and no invoice
};

}  // namespace partners
