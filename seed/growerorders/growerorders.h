// Seed that is ordered, grown for us or asked for: the screens PO, GROWER CONTRACT and RFQ, on one file. They post
// nothing. Orders draw on what was agreed in purchase contracts; varieties, production contracts and lots list them.
#pragma once
#include <map>
#include "../../document/kept.h"
#include "../../trade/vendors.h"
#include "../../trade/seed/bought_seed.h"
#include "../../trade/seed/growers.h"
#include "../../trade/seed/redrawing.h"
#include "../../trade/seed/varieties.h"
#include "rec/seed_po.h"

namespace growerorders
{

struct Prompts : document::kept_pmt {
    // Head
    u16 p_POUND, p_OB, p_NC, p_SD, p_TR, p_SV, p_TA, p_CO, p_SH, p_SP, p_BN, p_CN, p_FO, p_PY, p_GT, p_ST, p_BR, p_FM,
        p_SM, p_CL, p_BV, p_CD, p_LI;
    u16 p_PA, p_MF, p_GL, p_DF, p_MP, p_GN;  // beside the names: how growers share a contract
    // Columns of the lines
    u16 p_QO, p_ND, p_OQ, p_UM, p_IN, p_HP, p_LOC, p_VP, p_DS, p_UC, p_CP, p_AC, p_PL, p_PS, p_RCV, p_ID, p_AD, p_QA,
        p_AR, p_EN, p_PC, p_PN, p_TT, p_CT, p_PR, p_ON, p_PD, p_PI, p_SL, p_CRP, p_ZO, p_FI, p_CY, p_FH, p_CF, p_PF,
        p_CTP, p_PRB, p_PDF, p_PLUSMINUS;
};

}  // namespace growerorders

struct GrowerordersStatic : document::kept_static, seed::Answered {
    growerorders::Prompts pmt;
    trade::PayableAccounts owed;
    GL line_account;   // of lines in words: the vendor's, or the one typed last
    GL other_account;  // of seed that has none
    term_struct terms;
    u16 big_void, big_void_on;
    u16 limits_salesman;
    DMA told_for;               // with whom the clerk lets a line keep somebody else's contract
    u16 shows_all;              // for reports, which are about all of them
    uchar user_units[10][100];  // what the digits 0 to 9 stand for
};

namespace growerorders
{

using document::Fate, document::Filed, document::Touched;

bool has_come(MMD* order);  // any of it

class SeedOrder final : public document::On<document::Kept, &PWS::Growerorders>, public seed::BoughtSeed
{
public:
    explicit SeedOrder(PWS* pws);

    seed::BoughtSeedColumns seed_columns() const override;

    document::Counter counter() const override;
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    bool is_hidden(MMD* order) const override;
    void put_defaults() override;
    void recall(const document::Kept& typed) override;
    void show_own() override;
    void shown() override;
    void mark_void() override;
    std::string described_by() const override;
    std::vector<DMA> parties_of(const Filed& filed) const override;  // all growers and landlords
    bool refuses() override;
    bool is_overtaken() const override;
    const char* says_nothing() const override { return lines() ? nullptr : "Order has no lines"; }
    void touches(Touched& t) const override;
    void touches_when_deleted(Touched& t) const override;
    bool leave_others() override;
    bool write_own() override;
    bool take_back(Fate fate) override;
    bool objects(Fate fate) override;
    void begin_copy() override;
    void keep_copy() override;
    u16 cursor() const override;
    i32 search_own(const Filed& filed, u16 prompt) override;
    std::unique_ptr<Kept> over(PWS* worker, document::kept_static& copy) const override;

    const char* why_not(MMD* order) const;  // this screen, or this user, may not see it; null: they may
    void say_void() const;

    // Head
    void enter_number();
    void enter_day() { enter_order_day(*this, {p_.p_SD}); }
    void enter_name();
    void enter_other_name();
    void leave_number_typed();
    void enter_terms();
    void enter_crop_year();
    void enter_account();
    void enter_ship_date();
    void enter_share();
    // Lines
    void enter_seed();
    void enter_line();
    void enter_unit();  // or the package
    void tick();        // pure live seed, or received
    void double_line();
    void enter_crop();
    void enter_stock_seed();
    void enter_pool();
    void enter_sales_order();
    void enter_contract();             // on which the line draws
    void enter_production_contract();  // of several seasons
    void enter_pdf();

private:
    bool is_order() const;     // else a contract or a request
    bool is_contract() const;  // of a grower
    trade::VendorHead head() const { return {p_.p_ST, p_.p_TR, p_.p_SV, p_.p_TA}; }
    seed::GrowerPrompts growers() const { return {p_.p_NM, p_.p_PA, p_.p_MF, p_.p_GL, p_.p_DF, p_.p_MP, p_.p_GN}; }

    void take_name(u16 line);

    // Lines
    u16 lines() const;
    void show_cost(u16 line, UnitPrice cost) override;
    // Of what the line counts; in: where they name no measure. 0: they tell how it will be found.
    UnitPrice price_said(const std::string& words, const Measure& in, u16 line) const;
    UnitPrice agreed_cost(const Seed& seed, u16 line) const;
    bool has_agreed_cost(const Seed& seed, u16 line) const;  // or the usual one, and nobody typed it
    std::string ship_day() const;                            // of all lines; may be empty
    void ship_on(u16 line, const std::string& day);
    void propose_cost(const Seed& seed, u16 line);
    void take_ordered(u16 line);
    void begin_line(u16 line);
    bool stays_live(u16 line) const override;
    i64 counted_on(u16 line, i64 quantity, const Measure& in) const;
    i64 came_when_filed(u16 line) const;  // as the line counts now
    i64 came_of(u16 line, i64 ordered) const;
    void put_open(u16 line, i64 came);
    void open_anew(u16 line);
    void follow_open(u16 line, i64 before);
    void follow_part(u16 line, i64 before, i64 now, i64 came = 0);
    u16 filed(u16 line) const;
    bool is_part(u16 line) const;
    i64 parted_from(u16 line) const;
    void follow_factor(u16 column, u16 line);
    void show_total() override;
    void set_account_of(const Seed& seed, u16 line);

    // The purchase contract of a line
    Record contract_without(DMA contract) const;
    u16 contract_line(MMD* contract, const Seed& seed, u16 line) const;  // on which it draws when it is filed
    bool belongs_to_vendor(MMD* contract);
    bool leaves_contract(MMD* name);
    bool has_others_contract();
    void take_party(DMA name);
    void drop_lines_of(DMA contract);
    static bool is_only_link(u16 column, u16 line);  // no other line names a contract
    void name_contract(u16 line, ctext number, DMA address);
    void pull_lines(MMD* contract, bool has_room);
    void pull_line(MMD* contract, u16 from, u16 line);
    void leave_heading(DMA contract);
    void take_heading(MMD* contract);
    void take_terms(const std::string& agreed);
    DMA choose_contract();

    // The production contract of a line
    std::string suits_line(MMD* contract, u16 line);  // what doesn't
    struct Agreed {
        u16 season, priced;  // lines of the contract
        std::string quantity, acres;
        bool runs;
    };
    Agreed agreed_for(MMD* contract, u16 year, u16 line) const;
    void leave_season(MMD* contract, u16 year, u16 line);
    void leave_variety(MMD* before, MMD* now, u16 line);
    void leave_field_man(MMD* contract, u16 line);
    void leave_growers(const std::vector<seed::GrowerShare>& of_contract);  // those whom only that had brought
    bool take_season(MMD* contract, u16 line);                              // false: it doesn't run then
    u16 season_on(MMD* contract, u16 year, u16 line) const;                 // 0: all of its lines are taken
    bool take_line(MMD* contract, u16 line);
    u16 year_said(const uchar* text) const;
    u16 crop_year() const;
    void follow_crop_year(u16 before);
    void leave_last_crop();
    Record production_on(u16 line) const;
    void take_further_lines(MMD* contract, u16 line);
    void take_growers(MMD* contract);
    using Delivery = std::array<std::string, 3>;  // terms, how, and from where
    Delivery delivery() const;
    void stay_with_contract_of(DMA grower, const Delivery& before);
    void take_agreed(MMD* contract, u16 line);
    std::string land_on(MMD* contract, u16 line) const;

    // From and to the record
    void show_links(MMD* order);
    void store_own(MMD* order) const;

    // Drawing on purchase contracts, by their addresses
    using Drawn = seed::Drawn;
    static Drawn drawn_by(MMD* order);  // null: nothing
    void free_production_contracts() const;
    void remember() const;       // the order as it was filed last
    Record typed_order() const;  // as it would be filed now
    seed::Redrawing drawing(MMD* now) const;
    void ask_about_draws(MMD* now);
    bool forgets_payment(MMD* now) const;
    std::vector<u16> lines_on_file() const;  // which one each line is there; 0 = none
    std::set<u16> lines_staying() const;
    bool comes_too_late(MMD* now) const;
    void follow_rest();
    bool draw_anew(MMD* now);  // null: it ends
    struct Found {
        seed::Draws by;
        DMA document;
        std::vector<seed::SeedDraw> lines;
    };
    std::vector<Found> found_now(MMD* contract) const;
    bool keep_lists(MMD* now);
    bool is_typed(int number, bool is_link) const;

    mutable Record before_;
};

void ini();
MMD* next_order(u16 dbcur, u16 restart);  // of all kinds and salesmen
void turn_page();
void show_seed();
bool growers_wait(MMD* contract);  // for their money, a year and longer: they are found by it
void SedPurgePO(u16 cutoff);

}  // namespace growerorders
