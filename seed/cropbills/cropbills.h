// Seed that is bought: screen PI. A vendor's or grower's bill with the orders and contracts on which it came, the lots into
// which it goes, what it costs beside the standard, freight and taxes.
#pragma once
#include <functional>
#include <numeric>
#include "../../document/posted.h"
#include "../../trade/bills.h"
#include "../../trade/orders.h"
#include "../../trade/seed/bought_seed.h"
#include "../../trade/seed/came_before.h"
#include "../../trade/seed/later_costs.h"
#include "../../trade/seed/growers_paid.h"
#include "../../trade/seed/redrawing.h"
#include "../../trade/seed/seed_lines.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"

namespace cropbills
{

struct Prompts : document::posted_pmt {
    // Head and foot
    u16 p_POUND, p_VI, p_RD, p_BD, p_DD, p_PR, p_ST, p_SM, p_SV, p_TR, p_OB, p_WA, p_SI, p_SIN, p_PB;
    u16 p_FA, p_FC, p_PD, p_TO, p_TT, p_TN;
    // Columns of the lines
    u16 p_PO, p_PN, p_PL, p_PS, p_LC, p_QO, p_QR, p_UM, p_IN, p_HP, p_LOC, p_DS, p_QU, p_UP, p_SC, p_VG, p_RA, p_AM,
        p_TX, p_RV, p_AC;
};

struct TaxRates {  // percent with 4 decimals
    i64 seed, other_goods, words;
};

struct TakenOrder {  // by a new bill
    DMA order;
    u64 as_taken;  // what was still to come
};

}  // namespace cropbills

struct CropbillsStatic : document::posted_static, seed::Answered {
    cropbills::Prompts pmt;
    trade::PayableAccounts owed;
    // Of lines in words: the vendor's, or the one typed last. Of seed that has none; of freight; of taxes.
    GL line_account, stock, freight, tax;
    term_struct terms;
    cropbills::TaxRates rates;
    u16 has_taxes, allows_cash, limits_salesman;
    u16 paid_done;  // what checks have paid was compared with what the invoice says
    u16 was_cash;   // it was paid at once, by the terms it had
    uchar scan_lead;
    std::array<cropbills::TakenOrder, 40> taken_over;
    uchar user_units[10][100];
    i64 came;  // of what others had received, when the clerk was asked whether this is its bill
};

namespace cropbills
{

using document::Fate, document::Filed, document::Touched;
namespace pi = rec::seed_pi;
constexpr u16 most_lines = 1000;
constexpr u32 f_free = 0x80000000;
constexpr u32 moves_nothing = seed::receives_nothing | seed::f_not_here;  // the seed comes later, or is there
// Where in a lot's cost a line stands: the first of these letters that is there. Without one it is the price of the seed.
constexpr u32 elements[] = {0x400, 0x800, 0x1000, 0x2000, 0x4000, 0x20000, 0x40000, 0x2000000, 0x8000000, 0x20000000};
constexpr u32 f_elements = std::accumulate(std::begin(elements), std::end(elements), u32(0), std::bit_or<>());
constexpr trade::OpenOrder open_orders = {
    rec::seed_po::file, rec::seed_po::open_quantity, rec::seed_po::unit_cost, 0, 0, rec::seed_po::vendor};

class SeedBill final : public document::On<document::Posted, &PWS::Cropbills>, public seed::BoughtSeed
{
public:
    explicit SeedBill(PWS* pws);

    seed::BoughtSeedColumns seed_columns() const override;

    document::Counter counter() const override { return {"pi", "pi"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    bool is_hidden(MMD* bill) const override;
    bool is_final() override;
    bool stays_as_filed() override;
    void put_defaults() override;
    void recall(const document::Kept& typed) override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    void keep_copy() override;
    i32 search_own(const Filed& filed, u16 prompt) override;

    bool refuses() override;
    std::string told_as_filed() const override { return order_beside_; }
    bool is_overtaken() const override;
    const char* says_nothing() const override;
    bool objects(Fate fate) override;
    bool has_unvoid() const override { return !is_statement(); }
    bool has_effect() const override { return own_.record && !is_void(); }
    void touches(Touched& t) const override;
    void touches_when_deleted(Touched& t) const override;
    bool leave_others() override;
    bool write_own() override;
    bool take_back(Fate fate) override;
    void comes_back() override;
    bool carry_out(const document::Ending& ending) override;
    std::unique_ptr<Kept> over(PWS* worker, document::kept_static& copy) const override;

    const char* why_not(MMD* bill) const;  // this screen, or this user, may not see it; null: they may

    // Head
    void enter_number();
    void enter_vendor_number();
    void enter_name();
    void enter_other_name();
    void enter_terms();
    void enter_day();
    void enter_flags();  // of the bill, or of one line
    void enter_account();
    // Lines
    void enter_order();
    void enter_seed();
    void enter_line();
    void tick();  // priced by pure live seed
    void enter_sales();
    void double_line();

private:
    bool is_statement() const;  // made when a grower was paid
    std::string counted_on_by() const;
    bool keeps_statement(Fate fate) const;
    trade::BillHead bill_head() const { return {p_.p_VI, p_.p_NM}; }
    trade::VendorHead head() const { return {p_.p_ST, p_.p_TR, p_.p_SV, p_.p_TN}; }
    document::LineRun columns() const { return {p_.p_PO, u16(p_.p_AC + 5)}; }
    u16 lines() const { return line_count(columns()); }

    // The vendor and his terms
    void take_party(MMD* name);
    void change_terms(const std::string& terms);
    bool take_vendor(MMD* vendor, DMA before);  // false: the clerk lets him be
    void pay_at_once();
    bool is_paid_at_once() const { return own_.terms.terms_flags & TERMS_CASH; }
    bool is_retained() const;  // growers' retains are owed, on whatever account they stand
    bool fits_total(const GL& account) const;
    u16 invoiced(u16 typed = 0) const;
    void show_due() const;
    DMA choose_bill(const std::vector<DMA>& bills);
    std::vector<DMA> bills_numbered(const std::string& number) const;

    // What a line comes to
    Quantity counted(u16 line) const;
    void show_cost(u16 line, UnitPrice cost) override;
    void show_amount(u16 line);
    void show_tax(u16 line);
    i64 tax_rate(u16 line) const;
    void follow_worth(u16 line) override;
    void show_total() override;
    std::vector<SeedMove> filed_moves() const override { return moves_on(own_.record); }
    void settle_paid(i64 total);
    i64 paid_by_documents();
    i64 paid_by_others() const;
    bool is_free(u16 line) const;  // for its lot
    bool is_money_alone(u16 line) const;
    GL usual_account(u16 line) const;
    uchar unit_agreed(const Seed& seed, u16 line) const override;
    UnitPrice price_ordered(const Seed& seed, u16 line) const;  // 0: nobody has agreed on one
    void propose_cost(const Seed& seed, u16 line);              // that, else the usual one
    i64 in_stock(u16 line) const;
    void begin_line(u16 line);
    u32 flags_of(u16 line) const;                                        // its own, and those of the bill
    MMD* filed_last() const { return before_ ? before_ : own_.record; }  // while it is written, that has the new lines
    u16 line_before(u16 line) const;
    bool had_seed(u16 line) const;
    DMA stock_on(u16 line) const;  // which loads may have brought; 0: none
    void show_variance(u16 line);
    void show_variance(u16 line, const seed::Billed& received);
    i64 variance_of(u16 line, const seed::Billed& received) const;                    // in cents
    i64 beside_standard(u16 line, i64 variance, const seed::Billed& received) const;  // of seed that had come
    i64 commission_on(u16 line, MMD* variety) const;
    void offer_commission(u16 line, MMD* variety);
    void show_commission(u16 line, i64 cents);
    void follow_commission(u16 line);
    void drop_commission(u16 line);
    bool is_commission(u16 line) const;
    bool has_commission(u16 line) const;  // on the line below
    void follow(u16 column, u16 line);
    void test_account(u16 line);
    bool is_beyond_last(u16 line);
    bool hears_scanner() const;

    // Its seed
    void place_seed(u16 line, const Seed& before, const Seed& now, const std::string& package);
    bool leave_seed(u16 line, const Seed& before, const Seed& now);
    void describe_seed(u16 line, const Seed& before, const Seed& now, const std::string& package);
    void follow_account(u16 line, const Seed& before, const Seed& now);
    void enter_words(u16 line, const Seed& before);

    // Orders
    DMA choose_order();
    bool belongs_to_vendor(MMD* order);
    void remember_taken(MMD* order);
    void find_heading();
    void take_heading(MMD* order, DMA former);
    void take_lines(MMD* order);
    void drop_lines_of(DMA order);
    void take_line(MMD* order, u16 from, u16 line);
    std::string open_on(MMD* order, u16 from) const override;
    bool is_of_order(u16 line) const override { return rlget(nullptr, p_.p_PO, line); }

    // To the record
    std::string sale_text(MMD* invoice) const;
    void show_links(MMD* bill);
    void store_own(MMD* bill) const;
    Record typed_bill() const;  // as it would be filed now; null: it changes nothing that was filed

    // Filing
    seed::Drawn drawn_by(MMD* bill) const;  // null, or void: nothing
    seed::Redrawing drawing(MMD* before, MMD* now) const;
    void ask_about_draws(MMD* before, MMD* now);
    void tell_its_freight(MMD* before, MMD* now);
    bool draw_anew(MMD* before, MMD* now);
    std::string told_of_order() const;
    std::string order_beside_;  // that has the same seed open, as it is told

    // Before it is filed, in this order
    bool lacks_vendor();
    bool has_wrong_line();
    bool lacks_lot();
    bool has_others_order();
    bool leaves_payer();
    bool lacks_total_account();
    bool is_paid_by_mistake();
    bool refuses_orders_drawn_on();
    bool is_billed_twice();
    bool ask_about_credits();
    bool credits_what_never_came();
    bool has_strange_seed();
    bool tell_what_came();
    bool pays_growers_again();
    bool ask_about_orders();

    // Seed that this bill brings into a lot, on lines that are counted alike: what the lot has seen is the same for all.
    struct Coming {
        Seed seed;
        Measure in;
        Quantity quantity = 0;
        std::vector<u16> lines = {};
    };
    std::vector<Coming> coming() const;
    UnitPrice expected_cost(const Coming& its, bool has_come) const;
    bool is_freight(u16 line, const Seed& seed, UnitPrice cost, bool has_come);

    // Seed that receivers have brought, with what the lines of this bill take back of its cost: each lot is read once.
    struct Received {
        const SeedBill* bill;
        std::map<DMA, seed::Deliveries> lots = {};
        seed::BilledLines lines = {};

        seed::Deliveries& of(DMA stock);
        void add(u16 line, const seed::BilledLines& filed);
    };
    Received received(DMA stock = 0) const;  // 0: of all lots
    bool mark_received(u16 line, bool on);   // false: it was so
    bool is_received(u16 line) const;
    bool is_received_now(u16 line) const;  // the bill on file doesn't say so
    void enter_receivers();
    void name_receivers(u16 line, const std::set<std::string>& numbers);
    std::string brought_by_others(std::span<const seed::Load> loads) const;
    bool is_surely_for(u16 line, std::span<const seed::Load> loads) const;
    bool is_for(u16 line, std::span<const seed::Load> loads, const std::string& receivers);
    i64 name_what_came(u16 line, i64 missing, const seed::Deliveries& lot);
    bool comes_later(u16 line) const;
    void part_rest(u16 line, i64 missing);
    void leave_order_of_truck(u16 line);
    void leave_order_received(u16 line, const seed::Delivery& its);
    void forget_void_receivers();
    i64 ask_what_came(u16 line, Received& all, const std::set<DMA>& brought);
    i64 came_now(const Received& all) const;
    bool lacks_what_came() const;  // others were quicker; told so

    seed::Came brought_along(MMD* bill, const std::vector<SeedMove>& lines, const Seed& seed) const;
    seed::Came carried_as_filed(MMD* filed, const std::vector<SeedMove>& before, const SeedMove& now, u16 line) const;
    std::vector<SeedMove> moves_typed(MMD* bill, seed::BilledLines& received) const;
    std::vector<SeedMove> moves_on(MMD* bill) const;
    void remember_freight(MMD* bill, const std::vector<SeedMove>& now, const seed::BilledLines& billed) const;
    bool move_seed(seed::BilledLines& received);
    bool keep_history(MMD* bill, bool stands) const;
    bool post(seed::BilledLines& received);

    Record before_;         // as it was filed last
    bool is_back_ = false;  // no longer void
    struct Meanwhile {
        std::string receivers;
        bool is_counted;  // on its order
        bool is_new;      // it had come with this bill
    };
    std::map<u16, Meanwhile> came_meanwhile_;  // lines, while it was void
    std::map<std::string, bool> answers_;      // to what was asked about receivers
};

i64 standard_cost(u16 dbcur, const Seed& seed);  // in the variety's measure
bool was_paid_at_once(MMD* bill);                // by the terms on file
void put_paid(MMD* bill, i64 paid, i64 total);   // and whether that is all

void ini();
void show_seed();

void does_nothing();  // screens of old name it
void fix_seed_cost();

}  // namespace cropbills
