// Varieties of seed: screen INVENTORY, and the screens that change prices, discounts and plans of many at once.
#pragma once
#include "../../document/kept.h"
#include "../../document/photos.h"
#include "seed.h"
#include "rec/variety.h"

namespace varietybook
{

// Where things stand on INVENTORY. Scripts and forms know these numbers, too.
enum At : u16 {
    at_printer = 8,
    at_number = 9,
    at_kind = 10,
    at_category = 11,
    at_name = 12,
    at_unit = 16,
    at_package2 = 17,
    at_codes = 18,
    at_filter = 19,  // of the list of lots, by their places
    at_available = 20,
    at_with_expected = 21,
    at_committed = 22,
    at_consigned = 23,
    at_rejected = 24,
    at_not_for_sale = 25,
    at_on_hand = 27,
    at_expected = 28,
    at_orders = 29,  // on which seed is to come, with four more columns
    at_booked = 35,
    at_bookings = 36,  // the same of those who wait for it
    at_lots = 42,      // with 32 more columns
    at_last_of_lots = 74,
    at_master = 76,
    at_substitutes = 77,
    at_unit_cost = 78,
    at_seed_count = 86,
    at_package = 90,
    at_tax_rate = 94,
    at_commission = 100,
    at_tax_account = 101,
    at_price_percent = 103,
    at_price_level = 104,
    at_price_check = 105,
    at_price = 106,
    at_price_unit = 108,
    at_price_break = 109,
    at_photos = 113,
    at_related = 114,
    at_label = 116,
    at_comments = 117,
    at_trait = 126,
    at_trait_fees = 128,
    at_trait_account1 = 129,
    at_trait_account2 = 135,
    at_zone1 = 141,  // of the trait under the cursor: its name, and two fees
    at_zone2 = 142,
    at_parts1 = 145,
    at_parts2 = 149,
    at_treatment_account1 = 157,
    at_treatment_account2 = 163,
    at_discount_text = 184,
    at_discount_number = 185,
    at_discount_amount = 186,
    at_discount_account = 188,
    at_account1 = 190,
    at_account2 = 192,
    at_account3 = 194,
    at_first_photo = 204,
    at_large_photo = 205,
    at_small_photos = 208,
    at_comments_window = 240
};
enum : u16 { first_page = 1, data_page = 2, photo_page = 5, comments_page = 6 };

}  // namespace varietybook

struct VarietybookStatic : document::kept_static {
    document::kept_pmt pmt;
    document::photo_static photos;
    GL usual[3];        // accounts of new varieties
    uchar filter[100];  // of the list of lots
    u16 trait_line;
    u16 comments_open;
    u16 empty_lots;    // when the variety was shown
    u16 sweeps;        // the clerk wants them to be dormant
    u16 list_changed;  // on a screen of many varieties
    uchar year[20];    // whose plans are listed
    i16 sorted_by[3];  // columns of its list; negative: downwards
};

namespace varietybook
{

bool has_lots(u16 dbcur, DMA variety);                                        // also such that sleep
bool names(u16 dbcur, MMD* document, const std::function<bool(DMA)>& is_it);  // an order or a process, on a line

class Variety final : public document::On<document::Kept, &PWS::Varietybook>
{
public:
    explicit Variety(PWS* pws);

    document::Counter counter() const override { return {"inventory", "nm"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    void touches_to_mend(document::Touched& t) const override;
    bool mend() override;
    void put_defaults() override;
    void recall(const document::Kept& typed) override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate) override;
    void touches_when_deleted(document::Touched& t) const override;
    bool leave_others() override;
    bool objects(document::Fate) override;
    const document::Ending* choose_ending() override;
    void log_refiled(MMD* old_record, MMD* old_beside) const override;
    void log_ended(u16 event) const override;
    void keep_copy() override;
    std::unique_ptr<document::Kept> over(PWS* own, document::kept_static& copy) const override;

    // Prompts
    void enter_number();
    void enter_description();
    void enter_account();
    void enter_codes();
    void enter_price();  // and what is on hand
    void enter_seed();   // master, and others that belong to it
    void copy_prices();
    void toggle_check();
    void store_currency();
    void enter_trait();
    void enter_photo();

    // Pages
    void turn_page();
    void open_comments();
    void close_comments();
    void filter_lots();
    document::Photos photos();

private:
    void enter_on_hand();
    DMA stock() const;  // whose lots these are: its master's, when it is only another name
    bool picks_other();
    void show_as_master(MMD* master);
    bool changes_what_is_masters() const;
    void show_accounts(MMD* record);
    void store_accounts();
    void show_related();
    void show_lots(DMA home, MMD* variety);
    void show_stock(DMA home, MMD* variety);
    static constexpr char not_followed[] = "NDP,OSM";  // codes
    SeedCount count_of(DMA variety, ctext codes) const;
    i64 available(const SeedCount& count) const;
    i32 find_account(MMD* variety, u16 prompt);
    u16 inventory_account() const;  // prompt of the first one; 0 = none
    void open_trait(u16 line);
    void copy_discounts(MMD* other);
    void copy_price_lines(MMD* other);
    bool is_overtaken() const override;
    const char* why_not_renamed(DMA master) const;
    bool may_type_on_hand(MMD* record) const;
    bool has_strange_measure();
    bool has_bags_of_no_size() const;
    void tell_what_is_priced(u16 line) const;
    bool lacks_price();
    bool lacks_count();
    bool leaves_stock_behind();
    void write_stock();
    void recount_prices() const;
    bool write_master();
    std::vector<DMA> empty_lots() const;
    std::vector<DMA> lots_to_keep() const;
    Record as_counted_now() const;
    std::set<DMA> documents_to_recount(MMD* before, MMD* now) const;
    bool sweep();

    Record before_;  // as it stood on file
};

void ini();
void put_account_on(u16 prompt, u16 line, const GL& account);  // of INVENTORY, with as many links as it has

// Whether a company setting begins with Y, or doesn't begin with N.
bool is_on(MMD* company, const char* setting);
bool is_not_off(MMD* company, const char* setting);
std::string described(MMD* variety, MMD* company);  // with its category, where the company wants it so

}  // namespace varietybook
