// What is done to seed in the plant: received from growers by the truck, cleaned, treated, packed anew, moved, composed.
// Screens PROCESS, RECEIVER and COMPOSE, on one file. What goes in stands on lines, and so does what comes out; each has
// two postings in a document of the general journal.
#pragma once
#include <map>
#include <set>
#include "../../document/posted.h"
#include "../../trade/seed/costs_told.h"
#include "../../trade/seed/later_costs.h"
#include "../../trade/seed/growers.h"
#include "../../trade/seed/growers_paid.h"
#include "../../trade/seed/operation.h"
#include "../../trade/seed/seed_lines.h"
#include "../../trade/seed/redrawing.h"
#include "../../trade/seed/remeasured.h"
#include "rec/process.h"
#include "seedfind.h"

namespace conditioning
{

struct Prompts : document::posted_pmt {
    // Head
    u16 p_POUND, p_PR, p_DE, p_CO, p_DO, p_TN, p_TY, p_ST, p_SO, p_SH, p_DT2, p_SD, p_FD, p_PFD, p_GC, p_PL, p_T1, p_CP,
        p_PE;
    u16 p_PA, p_MF, p_GL, p_DF, p_MP, p_GN, p_IP;  // growers of the contract
    // What goes in, and what comes out
    u16 p_IF, p_QF, p_U1, p_FH, p_FLO, p_AF, p_XF, p_CF, p_G1, p_G2;
    u16 p_IT, p_QT, p_U2, p_TH, p_TLO, p_AT, p_XT, p_CT, p_G3, p_G4;
    // Loads of a receiver
    u16 p_WT, p_GW, p_TW, p_NW, p_GT, p_TT, p_NT, p_DK, p_MO, p_LD, p_BI, p_CA, p_TC;
    // Cleaning and what it costs
    u16 p_TI, p_CL, p_DI, p_SC, p_CD, p_CW, p_RA, p_CC, p_TG, p_DR, p_CR;
    // Hours of people and machines
    u16 p_STM, p_ETM, p_DN, p_ELT, p_TTW, p_PM, p_WH1, p_LH, p_TL, p_TMH, p_CS2;
    // Compositions
    u16 p_GM, p_OP, p_QTO, p_QTB, p_WH2;
    u16 p_SZ, p_CCD, p_TR, p_PRI;
};

}  // namespace conditioning

struct ConditioningStatic : document::posted_static, seed::Answered {
    conditioning::Prompts pmt;
    GL stock, offset;  // of the company, for seed that has none
    GL breeding, coating, in_dirt, relocating, reserve;
    u16 sees_hidden;
    u16 lets_quantity_open;  // nobody proposes how much comes out
    u16 receivers_have_costs, docks_moisture, has_standard_costs;
    i64 was_clean;                         // before a load was taken for safflower
    i64 weighed[2];                        // pounds that went in and came out when their charge was last reckoned
    u16 has_bill;                          // some of what it brings
    std::array<seed::Waiting, 50> billed;  // lines that are to name this receiver
    uchar places[200];                     // to which the user is limited
    uchar types[1000];                     // of which one client offers a part
};

namespace conditioning
{

using document::Fate, document::Filed, document::Touched;
using seed::Operation, seed::has_code, seed::with_code;

enum class Plant : u8 { process, receiver, compose, blend };  // screens
Plant home_of(MMD* process);

struct Side {  // the columns of what goes in, or of what comes out
    u16 Prompts::*seed;
    u16 Prompts::*quantity;
    u16 Prompts::*unit;
    u16 Prompts::*package;
    u16 Prompts::*place;
    u16 Prompts::*cost;
    u16 Prompts::*value;
    u16 Prompts::*codes;
    u16 Prompts::*stock;
    u16 Prompts::*offset;
};
extern const Side in, out;

void forget_tests(MMD* lot);
void keep_types(const PWS* pws, u16 prompt, uchar (&types)[1000]);  // that the screen offers

constexpr i64 whole = 1000000;  // of the clean fraction

struct Charge {
    i64 rate = 0, price = 0;
    bool is_known = false;  // the company's table has a rate for it
};
Charge cleaning_charge(u16 dbcur, const std::string& code, const std::string& product, i64 pounds, i64 typed,
                       bool fresh);

class Process final : public document::On<document::Posted, &PWS::Conditioning>
{
public:
    explicit Process(PWS* pws);

    document::Counter counter() const override;
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    bool is_hidden(MMD* process) const override;
    const char* taken_by(ctext number) const override;
    u16 numbering_file() const override { return gbl->gjfile[dbcur]; }
    std::optional<std::unordered_set<DMA>> about(DMA) const override { return {}; }
    i32 search_own(const Filed& filed, u16 prompt) override;

    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    void keep_copy() override;
    u16 cursor() const override;

    const char* says_nothing() const override;
    bool refuses() override;
    bool is_overtaken() const override;
    bool objects(Fate fate) override;
    void touches(Touched& t) const override;
    DMA entries_of(MMD* process) const override;
    bool reverses(u16 line) const override { return line == 1; }  // charges for cleaning are deleted
    bool has_effect() const override { return !is_void(); }
    void make_beside() override;
    bool write_own() override;
    void give_up_own() override;
    bool take_back(Fate fate) override;
    void comes_back() override;
    std::unique_ptr<Kept> over(PWS* worker, document::kept_static& copy) const override;

    // Head
    void enter_number();
    void enter_codes();
    void enter_name();
    bool tell_owner_of_contract() const;
    void enter_account();
    void enter_flags();
    void enter_sales_order();
    void enter_template();
    void enter_contract();
    void enter_day();
    void propose_day(u16 line);  // of a load
    // Lines
    void enter_seed();
    void double_line();
    void enter_unit();
    seed::Remeasured cost_on(const Side& side, u16 line, const Measure& in) const;
    void convert_cost(const Side& side, u16 line, const Measure& from, const Measure& to);
    UnitPrice cost_of_input(u16 line) const;  // as what comes out counts
    bool is_only_proposed(u16 line) const;
    void change_output(const std::function<void(u16)>& change) const;
    void open_output(u16 line) const;
    void close_output(u16 line) const;
    void drop_output(u16 line);
    void double_output(u16 line);
    void empty_output(u16 line) const;
    void stand_beside();
    void follow_packed();
    void enter_package();
    void enter_quantity();
    void enter_cost();
    // Loads, cleaning, hours
    void enter_weight();
    void enter_fraction();
    void weigh();
    void check_sample();
    void enter_charge();
    void enter_time();

private:
    seed::GrowerPrompts growers() const { return {p_.p_NM, p_.p_PA, p_.p_MF, p_.p_GL, p_.p_DF, p_.p_MP, p_.p_GN}; }
    u16 at(u16 Prompts::*column) const { return p_.*column; }
    bool is_on(Plant screen) const;
    Operation operation() const;
    Operation on_line(const Operation& done, const Side& side, u16 line) const;
    Operation codes_on(const Side& side, u16 line) const;  // its own alone
    bool only_commits(u16 line) const;
    bool is_promised(const Side& side, u16 line) const;  // its seed hasn't moved
    bool stands_still(u32 bits) const;  // nothing is moved, nor worth anything: a promise, or a template
    bool is_still() const { return stands_still(document::typed_status(*this)); }

    // Lines
    std::vector<u16> columns(const Side& side) const { return document::columns_of_list(at(side.seed)); }
    u16 lines(const Side& side) const;
    Seed seed_at(const Side& side, u16 line) const;
    Measure measure_at(const Side& side, u16 line) const;
    i64 number_at(u16 Prompts::*column, u16 line) const;
    i64 value_on(const Side& side, u16 line) const;  // in cents
    void put_value(const Side& side, u16 line, i64 cents) const;
    void put_number(u16 Prompts::*column, u16 line, i64 value) const;
    void show_value(const Side& side, u16 line) const;  // as one costs
    void show_values_filed() const;
    void show_value_taken(u16 line) const;
    void show_cost_of_today(const Side& side, u16 line);
    const Side& side_of(u16 prompt) const;
    Seed unpaid_seed_of(const Seed& seed) const;  // that one, or what it was made of; no lot: it has its cost
    Seed unpaid_seed_of(const Seed& seed, std::set<DMA>& seen) const;
    std::optional<UnitPrice> standard_cost(const Seed& seed, const Measure& wanted) const;
    UnitPrice usual_cost(const Seed& seed, const Measure& wanted) const;
    void show_cost(const Side& side, u16 line, UnitPrice cost);
    GL offset_of(const Seed& seed) const;
    const GL* account_of_operation(const Operation& done, const Side& side) const;  // null: it has none
    GL stock_of(const Seed& seed) const;
    GL usual_offset(const Operation& done, const Side& side, const Seed& seed, const GL* agreed) const;
    void follow_operation(const Operation& before);
    void set_accounts(const Side& side, u16 line, const Seed& seed, const GL* agreed);
    void leave_list(const Side& side) const;
    void tell_other_variety(const Seed& made) const;
    void place_seed(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& package);
    void drop_empty_lines(const Side& side);

    document::Entry look_up_seed(const Side& side, u16 line, Seed& seed, std::string& package);
    UnitPrice cost_of_load(u16 line, const Seed& seed, const Measure& measure) const;
    bool follow_bags(u16 line, const Seed& seed_before, const Seed& seed, const Measure& before);
    void place_package(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& chosen);
    void propose_cost(const Side& side, u16 line, const Seed& before, const Seed& now, const Measure& was_in);
    void place_line(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& package);
    bool is_supply(const Seed& seed) const;  // bags and chemicals need no lot
    bool is_allowed_place(const std::string& place) const;
    std::string places_allowed() const;
    i64 lacking(u16 line, i64 rest) const;
    void split_line(u16 line, i64 rest);
    i64 weight_at(const Side& side, u16 line) const;

    // What a line begins with
    i64 there_is(const Seed& seed, const std::string& package, const Measure& wanted) const;
    void propose_clean(const Seed& seed, u16 line);
    std::vector<Record> contracts_behind(const Seed& seed) const;
    Record contract_behind(const Seed& seed) const;
    void find_contract_of(const Seed& seed, u16 line);
    void find_contracts_of_order();
    void copy_seed_to_output(u16 line);
    void copy_to_output(u16 line);
    void propose_output_quantity(u16 line);  // as much as goes in
    i64 there_is_at(const Seed& seed, u16 line, const std::string& place) const;
    void follow_place(u16 line, bool comes_out);
    void propose_output(const Seed& before, const Seed& seed, const std::string& package, u16 line);
    void follow_lot(const Seed& before, const Seed& seed, u16 line);
    void propose_adjustment(const Seed& seed, u16 line);
    UnitPrice cost_to_come_out(u16 line) const;
    bool has_own_cost(u16 line) const;
    bool is_received(u16 line) const;
    void follow_costs();
    void find_waiting_costs() const;
    void find_proposals() const;
    void propose_rest(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& package);
    void show_grams() const;
    DMA recipe_kept() const;  // 0: there is none
    bool has_other_recipe(MMD* recipe) const;
    void take_recipe();
    void follow_product();
    void keep_part(u16 line, const Measure& before);
    i64 as_it_comes_out(u16 line, i64 quantity) const;
    bool follows_input(const Operation& done, u16 line, i64 before) const;

    // Costs and hours
    bool takes_share(const Operation& done, u16 line) const;
    i64 value_in() const;
    i64 value_left() const;
    void take_last_cents() const;
    void take_costs_of_today();
    void take_costs_since_asked();
    void keep_values() const;
    void share_out() const;
    void keep_typed_cost(u16 line) const;
    void leave_share(const std::string& codes_before, u16 line) const;
    void follow_values();
    void follow_lines();
    void propose_days();
    void part_labels() const;
    void show_hours() const;
    void show_speed() const;

    // Loads and cleaning
    bool is_by_deduction() const;
    i64 clean_fraction() const;
    i64 clean_fraction(i64 typed) const;
    void show_fraction_prompt() const;
    void turn_fraction() const;
    void follow_safflower();
    void show_load_totals() const;
    void show_clean_total(i64 pounds) const;
    void take_seed_above(u16 line);
    void take_weight(u16 column, u16 line);
    void put_clean(u16 line, i64 quantity) const;
    void take_tests(u16 changed = 0, i64 before = 0);  // on that load
    void forget_average() const;
    bool has_tests() const;
    i64 taken_by_tests() const;
    bool is_average() const;
    void find_typed_clean() const;
    void follow_loads();
    bool line_goes();
    void follow_contract(MMD* before, MMD* now);
    i64 tested_pounds(u16 line) const;
    i64 clean_before(u16 column, u16 line) const;
    void follow_fraction();
    void put_clean_load(u16 line, i64 before, i64 now) const;
    i64 pounds_on(const Side& side) const;
    void show_cleaned() const;
    void follow_weighed();
    void forget_cleaned() const;
    void take_cleaned(u16 column);
    void charge_screenings();
    struct Charged {
        i64 cents, rate;
    };
    std::optional<Charged> charged_for(u16 line, bool is_fresh = false) const;
    void find_typed_charges() const;
    void charge_line(u16 line, bool is_fresh = false);
    void show_charges() const;
    GL owed_on() const;
    Record customer_named() const;
    void follow_owed() const;
    void propose_charge_accounts() const;
    void store_charge_heading(MMD* process) const;
    void show_charge_heading() const;
    bool had_charges(MMD* process) const;
    bool leaves_charges_open();
    bool is_charged_to_nobody();
    bool charges_others() const;
    bool is_asked_of_nobody() const;
    void show_loads(MMD* process) const;
    void take_lots_of_trucks();
    void show_tests() const;
    void show_words(MMD* process) const;
    void show_costs_posted(MMD* entries) const;
    void show_journal();
    void store_loads(MMD* process) const;

    // Contracts
    bool has_one_contract() const;  // for all lines
    DMA contract_at(u16 line) const;
    DMA choose_contract();
    UnitPrice agreed_cost(MMD* contract, u16 from, const Seed& seed, const Measure& wanted) const;
    i64 open_on(MMD* contract, u16 from, const Seed& seed, const Measure& wanted) const;
    void show_agreed(u16 line, UnitPrice cost);
    bool follow_order(u16 line, const Seed& before, const Seed& now, const Measure& was_in);
    u16 line_on(MMD* contract, const Seed& seed, const Measure& counted_in = {}) const;  // 0: there is none
    void take_line(MMD* contract, u16 from, u16 line);
    void take_load(MMD* contract);
    void exchange_loads(MMD* before, MMD* now);
    void take_open_lines(MMD* contract, u16 line);
    void show_zone(MMD* contract) const;
    std::string choose_open_receipt();  // "": none
    void go_on_with(const std::string& number);
    seed::Redrawing drawing(MMD* before, MMD* now) const;
    void ask_about_draws(MMD* before, MMD* now);
    void tell_its_bill(MMD* before, MMD* now);
    bool brings_seed() const;
    std::set<DMA> vendors_of(DMA contract) const;
    void follow_bills();
    bool has_new_price(u16 line) const;
    void tell_agreed_prices();
    bool lacks_contract();  // and the clerk has forgotten it
    bool draw_anew(MMD* before, MMD* now);

    std::vector<DMA> templates(const std::string& beginning, bool all) const;
    void take_template(MMD* one);
    bool has_taken_name();
    void offer_types() const;

    // To the record
    void store_own(MMD* process) const;
    Record typed_process() const;  // as it would be filed now

    // What is looked at before it is filed, in turn
    bool takes_more_than_all();
    bool blends();
    bool lacks_named_record();
    bool lacks_account();
    bool lacks_lot();
    bool is_out_of_place();
    bool has_odd_weight();
    bool has_filed_ticket();
    bool lacks_origin();
    bool takes_figure_for_difference();
    bool takes_pounds_for_bags();
    bool has_strange_price();
    bool is_out_of_balance();
    bool leaves_value_behind();
    bool is_paid_twice();
    bool loses_all();
    bool gains_weight();
    bool loses_weight();
    void ask_whether_it_receives();
    std::string still_full() const;  // told
    std::string not_weighed() const;
    bool needs_lot(const Side& side, u16 line) const;
    DMA first_lot() const;
    DMA lot_named(DMA variety, const std::string& number) const;
    std::string place_at(const Side& side, u16 line) const;
    std::string came_on(u16 line) const;  // the receiver on which that truck stands already
    bool has_known_ticket(const std::string& verb);
    bool lacks_target(MMD* lot, u16 line);
    bool is_shared_out() const;
    bool has_unpaid_load() const;
    Seed seed_without_cost() const;
    bool was_received_before() const;

    // Filing
    DMA make_lot(DMA variety, const std::string& package);
    bool make_lots();
    std::string users_of(const Seed& seed) const;
    std::string read_again_as() const;
    bool is_missed(MMD* now, const char* verb);
    std::map<DMA, i64> counts_for_growers(MMD* process, bool charges) const;
    std::map<DMA, i64> counted_so_far() const;
    template <class Which>
    std::string statements_on(const std::map<DMA, i64>& contracts, Which which) const;
    bool was_paid(const std::map<DMA, i64>& contracts,
                  const std::string& verb) const;  // true: the clerk thought better of it
    bool leaves_cost(MMD* now, const std::string& verb) const;
    bool comes_too_late(MMD* now, const std::string& verb) const;
    bool begins_to_count(u16 line) const;
    bool comes_again(MMD* now, const std::string& verb) const;
    bool is_growers(DMA contract) const;
    void mark_billed(u16 line);
    void leave_orders_of_bills();
    bool repeats_bill();
    bool repeats_stock();
    void leave_to_bills();
    void begin_load(u16 line);
    bool keep_history(MMD* process, bool stands) const;
    bool keep_recipe() const;
    bool describe_lot() const;
    bool is_mixture() const;
    std::set<DMA> lots_mixed() const;
    void mark_mixture(MMD* lot) const;
    std::string codes_passed_on(MMD* lot) const;
    SeedLike seed_going_in() const;
    bool warn_of_parts(DMA mixture) const;
    void tell_warnings_left(MMD* before, MMD* now);
    void add_parts(MMD* process, std::map<DMA, i64>& parts) const;
    std::map<DMA, i64> parts_of(MMD* mixture, MMD* process) const;
    bool test_mixture(DMA mixture, MMD* process) const;

    // Seed
    struct Moves {
        std::vector<SeedMove> used, made;
    };
    Moves moves_on(MMD* process) const;
    bool has_moved_nothing(MMD* filed) const;
    std::vector<SeedMove> typed_moves(const Side& side) const;
    std::string place_of_all(const std::vector<SeedMove>& used) const;
    seed::When when(u16 line, u16 day) const;
    std::string load_at(u16 line) const;
    seed::When load_billed(u16 line) const;
    void remember_when_it_came(MMD* process, u16 loads) const;
    u16 day_on(u16 line) const;
    bool move_seed(const Operation& operation);

    // The journal
    bool post(const Operation& operation);
    struct Share {
        DMA name;
        i64 cents;
        GL account;
    };
    GL cash_income() const;
    std::vector<Share> shares_of_charges(MMD* contract) const;
    bool post_charges(u16 rows);

    Record before_;                      // as it was filed last
    bool is_back_ = false;               // no longer void
    std::vector<seed::Waiting> agreed_;  // lines of bills whose seed this is, as the clerk has said
    std::set<u16> billed_meanwhile_;     // lines, while it was void
};

void ini();
void show_seed();
void show_packed_seed();
void turn_page();
void add_quickly();

}  // namespace conditioning

i16 was_settled(DMA receiver);  // for lists, too
