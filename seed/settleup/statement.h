// A grower's statement while it is made.
#pragma once
#include "settleup.h"
#include "seed.h"

namespace document
{
class Making;
}

namespace settleup
{

struct Delivery {  // a line of the request
    Seed seed;
    Quantity quantity = 0;
    Quantity priced = 0;  // it is paid as it stands; 0 = by its quantity, and advanced
    UnitPrice price = 0;
    bool has_price = false;  // of its own
    Measure in = {'L'};      // of one of these is the price,
    i64 a_price = 1;         // or of so many
    Quantity pounds = 0;     // for the list

    i64 value_at(UnitPrice one) const { return document::share(document::price_of_all(one, quantity), 1, a_price); }
    bool is_alike(const Delivery& other) const
    {
        return seed.variety == other.seed.variety && seed.lot == other.seed.lot && price == other.price &&
               in.unit == other.in.unit && in.package == other.in.package;
    }
    bool operator==(const Delivery& other) const { return is_alike(other) && quantity == other.quantity; }
};

bool is_given(MMD* request, int field, u16 line = 1);
i64 decimals_given(MMD* request, int field, u16 line = 1);
i64 cents_given(MMD* request, int field);
std::vector<Delivery> deliveries_in(const Payment& p);
i64 fraction_of(const Payment& p);
std::string title_for(u16 kind, const std::string& typed);
u16 day_of_payment(const std::string& month_and_day, u16 from);
bool is_deferred(u16 dbcur, DMA contract, DMA payee, u16 day);  // who is paid on that day, or waits for his own
std::string shown_day(u16 day);
std::string percent_text(i64 hundredths);
u16 invoice_day(const Payment& p);

UnitPrice price_agreed(u16 dbcur, MMD* contract, const Delivery& delivery);

// One client keeps quantities and prices in the request as whole numbers with 4 implied decimals, and amounts in cents.
bool keeps_whole_numbers();
// He counts in pounds, and pays safflower by the ton.
constexpr i64 pounds_a_ton = 2000;
bool is_priced_by_ton(u16 dbcur, const Seed& seed);

struct Standing {
    GL account;
    i64 cents;
    DMA name = 0;  // in whose balance, if not the payee's
};
using Against = std::vector<Standing>;  // each account and name once
i64 sum_of(const Against& amounts);
inline constexpr char charges_taken[] = "Less milling charges";  // on the line that takes them off
void add_to(Against& amounts, const Standing& more);

class Statement
{
public:
    Statement(const Payment& p, document::Making& making);
    virtual ~Statement() = default;
    virtual bool fill();  // false: refused, and the user knows
    void finish();
    Made made(DMA address, const std::string& number);
    document::JournalMap& map() { return map_; }
    u16 day() const { return made_.day; }

protected:
    struct Item {
        Quantity quantity, priced;
        UnitPrice price;
        std::string text;
    };
    struct Variance {
        u16 line;
        Against against;
        GL stock;
    };
    void put_head(const std::string& title, const std::string& due_text);
    void put_terms();
    void take_clients_accounts();
    GL with_centre(GL account) const;
    GL stock_account(const Seed& seed) const;
    u16 line(const Item& item, i64 cents, const GL& account);
    u16 line_of(const Seed& seed, const Item& item, i64 cents);
    u16 amount(const std::string& text, i64 cents, const GL& account);
    std::vector<seed::GrowersStatement> earlier() const;
    Against worth_before(const Seed& seed) const;
    bool bring_worth(u16 at, const Delivery& delivery, i64 value);
    bool withdraw_worth();
    bool add_delivery(const Delivery& one);
    void add_stock_seed();
    void add_cleaning(const Delivery& one);
    void add_milling(const GL& otherwise);
    void add_deductions(bool was_advanced);
    void keep_variances();
    std::vector<DMA> receivers_paid() const;
    std::string contract_text(const Delivery& first) const;

    const Payment& p_;
    const seed::HadOn had_;
    std::array<GL, account_count> accounts_;  // of this statement
    GL clients_stock_{};                      // on which one client keeps all that growers bring
    MMD* const record_;
    GL owed_{};
    DMA default_centre_ = 0;
    Made made_;
    u16 last_ = 3;  // lines 1 to 3 say what it is
    document::JournalMap map_;
    std::vector<SeedMove> moves_;
    std::vector<Variance> variances_;
    bool has_stock_seed_ = false, has_cleaning_ = false;
};

// As that client pays: a price for each payment, safflower by the ton, and a part held back from members for five years.
class HalstroStatement final : public Statement
{
public:
    using Statement::Statement;
    bool fill() override;

private:
    void put_own_terms();
    bool add_own_delivery(const Delivery& one);
    void add_charges();
    void add_bonus();
    void hold_back();
    void pay_back();

    i64 bought_ = 0, safflower_ = 0;  // cents; quantity
    bool is_dichondra_ = false;
};

}  // namespace settleup
