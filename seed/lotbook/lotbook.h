// Lots of seed: screens LOT and QUALITY. What of one is on hand and where, what it costs, how it was tested, and which
// lots it came from.
#pragma once
#include "../../document/kept.h"
#include "../../document/photos.h"
#include "../../trade/seed/remeasured.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"
#include "seedfind.h"

namespace lotbook
{

struct Prompts : document::kept_pmt {
    u16 p_IN, p_OH, p_UM, p_MD, p_HP, p_OQ, p_SC, p_QD, p_LQ, p_PV, p_PP, p_EX, p_CM, p_GERM;
    u16 p_CS, p_CA, p_CQ, p_GCT, p_FC, p_DR, p_RE;
    u16 p_PR, p_CN, p_FI, p_MI, p_DI, p_OV, p_TT, p_RO, p_TE, p_PK, p_HA, p_MC, p_AC, p_AD, p_MA, p_UC, p_CU;
    u16 p_MS, p_OL, p_MPL, p_FPL, p_MOL, p_BRL;
    u16 p_SO, p_GW, p_OW, p_LO, p_C3, p_G1, p_G2, p_G3;
    u16 p_CT, p_CZ, p_TR, p_CE, p_WA, p_UA, p_UB, p_PO;
    u16 p_PL, p_SP, p_QB, p_PM, p_UP, p_LV, p_DC, p_PC, p_CC, p_VA;
    u16 p_TG, p_TN, p_GD, p_PE, p_HS, p_24, p_CG, p_HG, p_SG, p_DG, p_GG;              // germination; "DT" is its date
    u16 p_TP, p_PS, p_PD, p_PU, p_PH, p_OC, p_IR, p_WS, p_C, p_UG;                     // purity
    u16 p_ON, p_OS, p_IS, p_IP, p_CW, p_CP, p_WN, p_WP, p_SW, p_PW, p_PG, p_RD, p_RP;  // of its current line
    u16 p_ONM, p_OSM, p_ISM, p_IPM, p_CWM, p_CPM, p_WNM, p_WPM, p_SWM, p_PWM, p_PGM, p_RDM, p_RPM;
    u16 p_MP, p_MG;
    u16 p_WM, p_BLR, p_PSE, p_EC, p_SAL;  // marks that a click sets
    u16 p_CO, p_BC, p_GP, p_X1, p_X2, p_X3, p_POUND;
};

enum : u16 { last_page = 4, photo_page = 4, comments_page = 6 };

struct Settings {  // of the company, as they were when the screen started
    seed::NamingOrder naming;
    bool counts_grams, hides_dormant, warns, tells_same_numbers, averages;
    uchar places[200];  // to which the user is limited
};

}  // namespace lotbook

struct LotbookStatic : document::kept_static {
    lotbook::Prompts pmt;
    lotbook::Settings settings;
    document::photo_static photos;
    u16 bad_variety, bad_contract;
    u16 purity_line;           // whose details are shown
    u16 comments_from;         // page on which the longer text was opened
    u16 is_coming;             // with the bill or receiver that asked for this lot
    uchar unit, package[100];  // in which the quantities on the screen count
    u32 of_master[160];        // what a field shows of the master lot, as a hash; 0 = it is the lot's own
};

namespace lotbook
{

class Lot final : public document::On<document::Kept, &PWS::Lotbook>
{
public:
    explicit Lot(PWS* pws);

    void begin_with(DMA variety, ctext number);  // a new one, for a screen that needs it
    void propose(const SeedLike& seed);

    document::Counter counter() const override;
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    std::string place_in_index() const override;
    const char* taken_by(ctext number) const override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    void put_defaults() override;
    void recall(const document::Kept& typed) override;
    void shown() override;
    std::string described_by() const override;
    std::string printed_as() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool is_overtaken() const override;
    bool is_of_substitute() const;
    void empty_lines() override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    bool leave_others() override;
    const document::Ending* choose_ending() override;
    void log_refiled(MMD* old_record, MMD* old_beside) const override;
    void log_ended(u16 event) const override;
    std::string handed_back() const override;
    u16 link_handed_back() const override;
    std::unique_ptr<document::Kept> over(PWS* own, document::kept_static& copy) const override;

    // What it is called, and where it comes from
    void enter_number();
    void enter_variety();
    void enter_other_lot();
    // Stock and costs
    void enter_unit();
    void note_unit();
    bool counts_as_pounds(const Measure& in) const;
    void show_in_package();
    void add_up();
    void double_line();
    void enter_account();
    // Tests
    void enter_test();
    void show_details();
    void keep_details();
    void enter_weed();
    // Other prompts
    void enter_name();
    void enter_contract();
    void enter_reference();
    void enter_price();
    void enter_money();
    void toggle();
    void open_pdf();
    void open_comments();
    void close_comments();
    void turn_page();

    document::Photos photos();

private:
    DMA variety() const { return rlget(nullptr, p_.p_IN, 1); }
    bool is_new() const { return !own_.record; }
    bool has_typed(u16 prompt) const { return own_.typed_on[prompt]; }
    DMA choose_seed(u32 flags, DMA in_variety, DMA& lot) const;
    bool opens_another(DMA lot);
    bool begins_in_variety(const std::string& typed);
    const char* why_not_related(u16 column, DMA lot) const;
    void tell_same_numbers(ctext number) const;
    void take_variety(MMD* variety);
    void take_master(MMD* master);
    void stay_in(const std::string& bags);
    void keep_count_of(DMA master);
    void keep_account(const Seed& now);
    bool is_moved_to(MMD* chosen);
    bool pays_ahead();
    bool leaves_stock_behind();

    std::vector<u16> columns_beside(u16 column) const;  // of its list
    void sort_lines(u16 dates, bool newest_first) const;
    template <class Visit>
    void each_shared(Visit visit) const;  // prompts and fields of which a sub-lot keeps only what differs

    // Display
    void show_stock();
    void show_tests();
    void show_others();
    void show_master();
    void say_unit_of(MMD* master);
    void note_masters(int field, u16 prompt_number);
    bool follows_master(int field, u16 prompt_number) const;
    void show_documents();
    void show_pure_live();
    void show_pure_live(u16 test, u16 purity);  // by these lines
    void show_live_quantity();
    void show_costs();
    void show_sum();
    void show_in_packages(const std::string& package);
    void show_details(u16 line);

    // Units
    Record as_typed(const Measure& measure) const;  // a lot that isn't on file, to count with
    Measure measure() const;                        // on the screen
    i64 seeds_typed() const;                        // in a pound
    bool takes_own_unit(uchar digit);
    bool convert(const Measure& before, const Measure& to);
    seed::Remeasured price_on(MMD* lot, u16 column, u16 line, const Measure& in) const;
    void convert_price(MMD* lot, u16 column, u16 line, const Measure& from, const Measure& to);
    std::vector<u16> costs_by_unit() const;  // unless they name one of their own
    std::optional<Measure> priced_in(u16 line, Measure in) const;
    bool would_cost_nothing(const Measure& before, const Measure& to) const;
    void convert_prices(MMD* lot, const Measure& before, const Measure& now);
    void add_up_places();
    void show_quantities();
    void empty_deleted_line();  // which goes as soon as its function has run

    // Tests
    void average(const std::string& name, u16 names, u16 dates, std::vector<u16> columns);
    bool is_averaged(u16 dates, u16 line) const;                      // its average stands on a line of its own
    std::tuple<bool, int, bool> order_of(u16 dates, u16 line) const;  // the first one counts
    u16 newest(u16 dates) const;
    void balance(u16 line, u16 rest);
    void enter_part(u16 line);
    void mix();

    // Filing
    bool has_wrong_master();
    std::string deleted_lot(u16& column, u16& line) const;  // told where one is named
    bool lacks_count();
    bool has_strange_measure();
    bool counts_otherwise(MMD* lot) const;
    bool packs_otherwise(MMD* lot) const;
    bool is_elsewhere() const;  // where the user may not work
    std::vector<DMA> sub_lots() const;
    const char* why_no_sub_lot(DMA master) const;
    void write_measure(MMD* lot) const;
    void write_tests(MMD* lot) const;
    void write_links(MMD* lot) const;
    void write_contracts(MMD* lot) const;
    void write_codes(MMD* lot) const;
    void write_stock(MMD* lot) const;
    void leave_to_master(MMD* lot) const;
    void fill_own_lists(MMD* lot) const;
    bool take_as_child(DMA lot, bool is_one);
    bool join_family(MMD* lot);
    bool join_variety(MMD* lot);

    Record before_;  // as it stood on file
};

// What makes up the cost of one, in the order of its elements; the others stand line by line.
struct CostPrompt {
    u16 Prompts::*prompt;
    int field;
};
constexpr CostPrompt cost_prompts[] = {
    {&Prompts::p_PR, rec::lot::cost_0}, {&Prompts::p_CN, rec::lot::cost_1},  {&Prompts::p_FI, rec::lot::cost_2},
    {&Prompts::p_MI, rec::lot::cost_3}, {&Prompts::p_DI, rec::lot::cost_4},  {&Prompts::p_OV, rec::lot::cost_5},
    {&Prompts::p_TT, rec::lot::cost_6}, {&Prompts::p_RO, rec::lot::cost_7},  {&Prompts::p_TE, rec::lot::cost_8},
    {&Prompts::p_PK, rec::lot::cost_9}, {&Prompts::p_HA, rec::lot::cost_10}, {&Prompts::p_MC, rec::lot::cost_11}};
inline u16 account_prompt(const Prompts& p, u16 line) { return line == 1 ? p.p_G1 : line == 2 ? p.p_G2 : p.p_G3; }

constexpr i64 grams_in_pounds = 4'535'924'000;  // over the weight of 1,000 seeds, with 4 decimals: seeds in a pound

const char* caption_of(uchar unit);        // "= POUNDS"
std::string lot_text(u16 dbcur, DMA lot);  // "ALF100.A1"
bool names(MMD* record, u16 relation, DMA link);

// The documents on which a lot stands.
class Documents
{
public:
    Documents(u16 dbcur, DMA lot, DMA variety);
    void touch(document::Touched& t) const;
    bool move_to(DMA variety) const;
    bool recount(MMD* before, MMD* now) const;  // what their lines have moved, when the lot counts otherwise
    bool empty() const { return found_.empty(); }

private:
    bool move(MMD* document, DMA variety) const;

    u16 dbcur_;
    DMA lot_;
    std::vector<DMA> varieties_;  // and its other names
    std::set<DMA> found_;
};

void ini();
void DormantAllLots();
void GetLot();
#pragma GCC visibility push(default)
void ShowPix(ctext path, u16 prompt, u16 no_viewer);
uchar* print_lotpix(uchar* out, uchar* size, uchar* work);
const char* lot_on_screen();        // what the form prints below it: "ALF100.A1"
i64 lot_on_hand(DMA lot, u16 day);  // at the end of that day, in its own unit
const char* lot_unit(DMA lot);
i64 lot_cost(DMA lot);  // of one of that unit, though its costs may be those of a hundred
const char* lot_package(DMA lot);
// Of its newest tests, or its master's: hundredths of a percent, and the day.
i64 lot_purity(DMA lot);
i64 lot_germination(DMA lot);
i64 lot_germinates(DMA lot);  // with the hard seeds, as the screens show it
const char* lot_tested(DMA lot);
const char* lot_part(DMA lot, u16 n);          // of a blend: "58.80 % Valley Green, germinates 95.00 %"; empty: no more
const char* lot_called(DMA lot, ctext asked);  // "Valley Green ALFALFA"; asked: a variety's number, or empty
const char* lot_treatment(DMA lot);
u16 lot_is_of(DMA lot, ctext variety);        // by any of its names; an empty one is that of all
const char* variety_before_lot(ctext typed);  // "ALF100" of "ALF100.C1"; "" of a lot that is called "26.15"
u32 put_lots_to_sleep(u16 until);             // the empty ones that were last used before that day; answers how many
#pragma GCC visibility pop

}  // namespace lotbook
