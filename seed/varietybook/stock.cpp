// What there is of a variety: who waits for it, what is on its way, and the sums.
#include "varietybook.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"

using namespace document;

namespace varietybook
{

namespace
{

// One row of the lists of bookings and orders. The day serves only to sort the rows; the date is
// the text that is shown.
struct OrderRow {
    DMA document;
    std::string number, mark, name, date, quantity;
    u16 day;
};

// Filled by OrderLists::take and turned into one OrderRow by OrderLists::add. Date and is_later
// together tell two of them apart.
struct Waiting {  // lines of one document for one day
    std::string date;
    bool is_later;  // than this crop: shown, but not counted
    i64 quantity = 0;
};

std::string with_slashes(std::string date)
{
    // The later slash goes in first, so that it doesn't shift the place of the earlier one:
    // 03152024 becomes 0315/2024 and then 03/15/2024. A text of any other length stays as it is.
    if (date.size() == 8) date.insert(4, "/").insert(2, "/");
    return date;
}

// Finds the date for one line by the kind of document. The line's own date comes first, then a
// date of the whole document; if that is zero too, the text is empty.
std::string date_on(MMD* document, u16 file, u16 line, u16 dbcur)
{
    const auto or_day = [&](int field, int fixed) {
        const std::string own = text_in(document, field, line);
        const u16 day = fixget<u16>(document, fixed);
        return !own.empty() ? own : day ? with_slashes(reinterpret_cast<const char*>(stodt2000(day))) : "";
    };
    if (file == gbl->sofile[dbcur]) return or_day(rec::seed_so::line_ship_date, rec::seed_so::ship_date);
    if (file != gbl->pofile[dbcur]) return or_day(rec::process::t_sh, rec::process::date);
    const std::string whole = text_in(document, rec::seed_po::ship_date);
    // A purchase order has one step more than the others: between the line's date and the date of
    // the order stands a shipping date for the whole order.
    if (text_in(document, rec::seed_po::line_ship_date, line).empty() && !whole.empty()) return with_slashes(whole);
    return or_day(rec::seed_po::line_ship_date, rec::seed_po::date);
}

std::string quantity_text(i64 quantity, const char* mask)
{
    uchar digits[32], text[60];
    // The mask has two places behind its decimal sign while quantities carry four, hence the share
    // of 1 in 100 first.
    using_(59, mask, text, s8dtb(share(quantity, 1, 100), digits, 31), nullptr);
    return reinterpret_cast<const char*>(rmvled(text));
}

// Builds both lists in its constructor: each_use hands over the uses of the variety one by one,
// take gathers those of one document by date, and finish turns them into rows as soon as another
// document begins. This relies on the uses of one document coming one after the other; if they
// came apart, it would get separate rows.
class OrderLists
{
public:
    OrderLists(u16 dbcur, MMD* company, DMA variety)
        : dbcur_(dbcur),
          year_(GetCropYear(gbl->G_sys_date)),
          hides_lots_(is_on(company, "NOLOTSONBOOKINGLIST")),
          counts_all_{is_on(company, "INCLUDEALLCOMMITTED"), is_on(company, "INCLUDEALLEXPECTED")}
    {
        each_use(dbcur, {variety, 0}, {.all_years = true}, [this](const SeedUse& use) {
            take(use);
            return true;
        });
        // The last document has no successor that would close it; without this call its rows would
        // be missing.
        finish();
        for (auto& rows : rows_)
            std::stable_sort(rows.begin(), rows.end(), [](auto& a, auto& b) { return a.day < b.day; });
    }
    // The flag is the index: 0 for those who wait, 1 for what is on its way.
    const std::vector<OrderRow>& rows(bool expected) const { return rows_[expected]; }

private:
    void take(const SeedUse& use)
    {
        // The setting hides uses that name a lot from the bookings only; what is expected is
        // listed in any case.
        if (!use.expected && hides_lots_ && use.lot) return;
        // Finish must run before the three members change, because add still reads the address,
        // the side and the record of the document before.
        if (use.document != address_ || use.expected != expected_) {
            finish();
            address_ = use.document;
            expected_ = use.expected;
            document_.reset(rcred(dbcur_, address_));
        }
        // The uses of a document that can't be read are passed over, but its address is kept, so
        // it isn't read again for each of them.
        if (!document_) return;
        const std::string date = date_on(document_, document_->MMD_RCD->RCD_fl, use.line, dbcur_);
        // Bookings and orders each have a setting of their own that makes every crop year count;
        // with it, nothing is later.
        const bool is_later =
            !counts_all_[expected_] && CompareCropYearToDocYear(year_, address_, document_, use.line) > 0;
        // Lines for the same day and crop are added up. A booking with 10 and 5 for 03/15 and 20
        // for 04/01 gives two rows, 15 and 20.
        const auto same = std::find_if(dates_.begin(), dates_.end(),
                                       [&](auto& one) { return one.date == date && one.is_later == is_later; });
        Waiting& waiting = same != dates_.end() ? *same : dates_.emplace_back(Waiting{date, is_later});
        waiting.quantity += use.quantity;
    }

    // Also runs before the first document, when there is nothing to add yet.
    void finish()
    {
        for (const Waiting& waiting : dates_) add(waiting);
        dates_.clear();
        document_.reset();
        address_ = 0;
    }

    // Makes one row of the document that is being gathered. Anything that is neither a sale nor a
    // purchase order is treated as a process record.
    void add(const Waiting& waiting)
    {
        MMD* const document = document_;
        const u16 file = document->MMD_RCD->RCD_fl;
        const bool is_sale = file == gbl->sofile[dbcur_], is_order = file == gbl->pofile[dbcur_];
        const uchar* const codes = is_order ? fdget(document, rec::seed_po::codes, 1) : nullptr;
        OrderRow row{.document = address_, .number = text_in(document, 1)};
        // A purchase order with the code D is listed as Prd- and its number.
        if (is_order && CheckFlagString(codes, "D")) row.number = "Prd-" + row.number;
        if (!is_order && !is_sale) row.number = (expected_ ? "Bln-" : " Bln-") + row.number;
        // Sales keep the mark as a bit in their status, purchase orders as the code 5 in a text.
        // Process records have no mark.
        const bool is_marked = is_sale ? fixget<u16>(document, rec::seed_so::status) & rec::seed_so::f_marked
                                       : is_order && CheckFlagString(codes, "5");
        if (is_marked) row.mark = ".";
        row.name = name_on(document, is_sale || is_order);
        // InterpretShipdte takes the date as a writable buffer, hence the copy. Its two bounds
        // aren't used here; only the day it returns is kept, for sorting.
        u16 from = 0, to = 0;
        uchar date[100];
        cpn(waiting.date.c_str(), date, 99);
        // The date of the document itself, from whichever field its kind keeps it in, goes along
        // with the text.
        const u16 day = fixget<u16>(document, is_sale    ? rec::seed_so::date
                                              : is_order ? rec::seed_po::date
                                                         : rec::process::date);
        row.day = InterpretShipdte(2, day, date, &from, &to, row.number.c_str());
        row.date = waiting.date;
        // Rows for a later crop are set in white, to tell them from those that count.
        row.quantity =
            (waiting.is_later ? "{{c=white}}" : "") + quantity_text(waiting.quantity, "{{r68}}###,###,###^##");
        rows_[expected_].push_back(std::move(row));
    }

    std::string name_on(MMD* document, bool is_order) const
    {
        // One field number is used below for the customer of a sale and the vendor of a purchase
        // order. Should the layouts ever differ, the build stops here instead of the wrong name
        // being shown.
        static_assert(int(rec::seed_so::customer) == int(rec::seed_po::vendor));
        if (is_order) return linked_name(dbcur_, document, rec::seed_so::customer);
        // A process record names nobody itself. The name is reached through its journal link and
        // that record's first link; if either can't be read, the name stays empty.
        const Record in_journal = linked(dbcur_, document, rec::process::gj);
        const Record entry = in_journal ? linked(dbcur_, in_journal, 1) : Record();
        return entry ? linked_name(dbcur_, entry, 2) : "";
    }

    const u16 dbcur_;
    const int year_;
    const bool hides_lots_;
    const bool counts_all_[2];
    std::vector<OrderRow> rows_[2];
    // This and the members below describe the document being gathered. Take sets them and finish
    // clears them, together.
    DMA address_ = 0;
    bool expected_ = false;
    Record document_;
    std::vector<Waiting> dates_;
};

// Fills five adjoining columns, the first of which also carries the links to the documents.
void put(const std::vector<OrderRow>& rows, u16 first)
{
    const auto column = [&](u16 prompt, auto text) {
        std::string all;
        for (size_t i = 0; i < rows.size(); ++i) all += (i ? "\xFF" : "") + rows[i].*text;
        fdput(nullptr, prompt, 0, all.c_str());
    };
    column(first, &OrderRow::number);
    column(u16(first + 1), &OrderRow::mark);
    column(u16(first + 2), &OrderRow::name);
    column(u16(first + 3), &OrderRow::date);
    column(u16(first + 4), &OrderRow::quantity);
    // Lines of a prompt count from 1, the rows from 0.
    for (size_t i = 0; i < rows.size(); ++i) rlput(nullptr, first, u16(i + 1), rows[i].document);
}

}  // namespace

// Home is the variety whose stock is meant, which for a substitute is its master, and the record
// passed along is that of the same variety. The codes are read from the screen, not from the
// record.
void Variety::show_stock(DMA home, MMD* variety)
{
    show_lots(home, variety);
    const SeedCount count = count_of(home, text_of(at_codes));
    // With the code for what isn't followed, both lists are left out; count_of has then set the
    // matching sums to zero as well.
    if (!CheckFlagString(text_of(at_codes), not_followed)) {
        const OrderLists orders(dbcur, own_.company_defaults, home);
        put(orders.rows(false), at_bookings);
        put(orders.rows(true), at_orders);
    }
    // The star tells that the available quantity includes what is expected. It hangs on the same
    // setting that available reads, and appears only if something is expected at all.
    const bool with_expected = count.expected && is_on(own_.company_defaults, "SHOWEXPECTED");
    // The committed quantity is shown in two places, beside the bookings and among the sums.
    const std::pair<u16, i64> sums[] = {{at_expected, count.expected},   {at_booked, count.committed},
                                        {at_committed, count.committed}, {at_consigned, count.consigned},
                                        {at_rejected, count.rejected},   {at_not_for_sale, count.not_for_sale},
                                        {at_available, available(count)}};
    for (const auto& [prompt, quantity] : sums) put_cents(prompt, 0, quantity);
    put_cents(at_on_hand, 0, count.on_hand, "0");
    set(at_with_expected, with_expected ? "*" : "");
}

}  // namespace varietybook
