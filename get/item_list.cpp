// The list an item, serial number, lot or location is picked from, and the choice of a stock line.
#include "items.h"
#include "walk.h"
#include "rec/item_po.h"
#include "rec/item_so.h"

// Fills the list behind a typed item or part number, and settles which stock line an item is taken
// from. pick_item makes an ItemList for one search; its run either asks another station for rows
// or walks the indexes, where consider tests each address and add_part or add_item turns it into a
// row. pick_stock_line works apart from that: it compares the wanted quantity with the stock under
// the typed parts and lists stock lines when that falls short. Bits in PWS steer the item list,
// and some are cleared once used, so they have to be set again for the next one.
const OrderSlots orders_out = {rec::inv::orders_out,
                               rec::item_so::open,
                               rec::item_so::item,
                               rec::item_so::serial,
                               rec::item_so::lot,
                               rec::item_so::location,
                               false};
// Same layout as orders_out, but the closing true marks bought goods, for which pieces_open
// applies the item's unit factor.
const OrderSlots orders_in = {rec::inv::orders_in,
                              rec::item_po::open,
                              rec::item_po::item,
                              rec::item_po::serial,
                              rec::item_po::lot,
                              rec::item_po::location,
                              true};

// Quantities are whole numbers with four decimals, so 2.5 is 25000. A unit factor of 0 means none
// is set and leaves the quantity as it is, rather than turning it into 0.
i64 pieces_open(MMD* item, MMD* order, u16 line, const OrderSlots& slots)
{
    const ctext text = fdget(order, slots.quantity, line);
    const i64 open = text.line().empty() ? one_piece : fixed_point(text, 4);  // a line without a number is one
    const i32 factor = slots.is_bought ? fixget<i32>(item, rec::inv::unit_factor) : 0;
    return factor ? product_by(open, factor, one_piece) : open;
}

// Field 1 holds the number in items and in parts, so this serves both. An address without a
// readable record gives an empty text.
std::string number_of(u16 dbcur, DMA address)
{
    const Record record(rcred(dbcur, address));
    return record ? std::string(ctext(fdget(record, 1, 1)).line()) : "";
}

// Sorts addresses into one slot per kind. The first of a kind wins and later ones are dropped, as
// are records that cannot be read. What is neither serial number nor location counts as a lot.
ItemParts by_kind(u16 dbcur, std::span<const DMA> records)
{
    ItemParts parts{};
    for (const DMA address : records) {
        const Record record(rcredf(dbcur, address, gbl->invauxfile[dbcur]));
        if (!record) continue;
        const u16 kind = fixget<u16>(record, rec::aux::flags);
        DMA& slot = kind & rec::aux::f_serial ? parts.serial : kind & rec::aux::f_location ? parts.location : parts.lot;
        if (!slot) slot = address;
    }
    return parts;
}

i64 stock_quantity(MMD* item, u16 line) { return s8btd(fdget(item, rec::inv::stock_quantity, line)); }

std::string quantity_text(i64 value)
{
    uchar number[32], text[40];
    // Takes the four decimals down to two before the mask is applied: 8 pieces, held as 80000,
    // become 800.
    s8dvr(&value, 100);
    s8dtb(value, number, 31);
    return reinterpret_cast<char*>(rmvled(using_(39, quantity_mask, text, number, nullptr)));
}

// An empty result means no filter. On the document screens named here the category from the
// settings narrows the list.
std::string category_filter(PWS*)
{
    for (const char* screen_name : {"PO", "PI", "SO", "SI", "QUOTE"})
        if (IsScreenName(0, screen_name)) return reinterpret_cast<const char*>(lookup_settings().category_key);
    return "";
}

bool shares_text(const std::string& a, const std::string& b)
{
    // Searched both ways round, so it does not matter which text is the longer: BOX and GIFT BOX
    // match in either order.
    return srhsn(a.c_str(), b.c_str()) || srhsn(b.c_str(), a.c_str());
}

namespace
{

// What another station typed: "$" looks in the whole record, "!" leaves out what has the word.
struct Term {
    std::string text;
    bool anywhere, not_this;
};

// Splits at commas and reads the marks in front of each word, in any order: "red, !$blue" gives
// red, and blue with both marks set. Words with nothing behind the marks are dropped. After 21
// terms the rest of the expression is ignored.
std::vector<Term> terms_of(std::string expression)
{
    std::vector<Term> terms;
    while (!expression.empty() && terms.size() < 21) {
        const size_t comma = expression.find(',');
        std::string word = expression.substr(0, comma);
        expression = comma == std::string::npos ? "" : expression.substr(comma + 1);
        Term term{"", false, false};
        size_t start = 0;
        for (; start < word.size() && (word[start] == ' ' || word[start] == '!' || word[start] == '$'); ++start) {
            if (word[start] == '!') term.not_this = true;
            if (word[start] == '$') term.anywhere = true;
        }
        term.text = word.substr(start);
        if (!term.text.empty()) terms.push_back(term);
    }
    return terms;
}

// Made for one search and one call of run. It keeps a reference to the search, which must outlive
// it.
class ItemList
{
public:
    explicit ItemList(const ItemSearch& search) : s_(search), pws_(search.pws), filter_(category_filter(search.pws))
    {
        const LookupSettings settings = lookup_settings();
        const bool everything = pws_->G_1control & GC1_SHOW_DORMANT;
        floral_ = settings.floral_list && !s_.parts();
        // Items without stock are hidden on the SI and SO screens alone, and not while dormant
        // items are shown, since those are wanted whatever they hold.
        hide_empty_ = settings.hide_empty && !everything && (IsScreenName(0, "SI") || IsScreenName(0, "SO"));
        if (!settings.floral_list) return;
        // Boxes and cases are listed only when they are asked for. The choice holds for this list alone.
        if (pws_->G_1control & (GC1_ITEMS_BOX | GC1_ITEMS_CASE)) {
            // This replaces the filter taken from the screen. If both bits are set, boxes win.
            // Asked for by kind, they are listed even without stock.
            filter_ = pws_->G_1control & GC1_ITEMS_BOX ? "BOX" : "CASE";
            hide_empty_ = false;
        } else if (!everything) {
            // The leading "!" tells is_filtered to leave out what matches instead of keeping it.
            filter_ = "!BOX";
        }
        pws_->G_1control &= ~(GC1_ITEMS_BOX | GC1_ITEMS_CASE);
    }

    DMA run(const uchar* text, bool is_asked_for)
    {
        LookupList list = make_list();
        // list_ points to a local of this call, so the methods that add rows may be used from here
        // on and not after run returns.
        list_ = &list;
        // A station that is itself answering has the server bit set and reads its own files
        // instead of asking on.
        if (pws_->G_10control & GC10_DIR_CLIENT && !(pws_->G_10control & GC10_DIR_SERVER)) {
            ask_server(text);
            return list.choice();
        }
        uchar key[44];
        cpn(text, key, 40);
        if (pws_->G_10control & GC10_DIR_SERVER) {
            terms_ = terms_of(reinterpret_cast<char*>(ucl(key)));
            if (terms_.empty()) return list.choice();
            // The terms are matched against whole records, not against index keys, so the key
            // becomes a star and every entry of the index is looked at. Without terms nothing is
            // walked.
            cpn("*", key, 40);
        } else if (!ends_in_star(key)) {
            cpcat(41, key, "*", nullptr);
        }
        fill(key);
        // An empty list that nobody asked for is not opened; the caller gets 0. One that was asked
        // for goes to choice even when empty.
        return list.empty() && !is_asked_for ? 0 : list.choice();
    }

private:
    // The columns set the order of the cells. A change here needs the same change in add_part, or
    // in add_item and add_stock_rows, which fill these lists cell by cell.
    LookupList make_list()
    {
        if (s_.parts())
            return LookupList(pws_, {{"Invent Aux#", COL_TEXT, 92},
                                     {"Description", COL_TEXT, 120},
                                     {"Serial#", COL_TEXT, 80},
                                     {"Location", COL_TEXT, 80},
                                     {"On Hand", COL_MONEY, 90}});
        if (floral_)
            return LookupList(pws_, {{"Invent#", COL_TEXT, 80},
                                     {"Type", COL_TEXT, 100},
                                     {"Description", COL_TEXT, 140},
                                     {"Available", COL_MONEY, 90}});
        if (pws_->G_10control & GC10_DIR_CLIENT)
            return LookupList(pws_, {{"Location", COL_TEXT, 100},
                                     {"Invent#", COL_TEXT, 120},
                                     {"Description", COL_TEXT, 180},
                                     {"Part#", COL_TEXT, 120},
                                     {"On Hand", COL_MONEY, 80},
                                     {"Available", COL_MONEY, 80}});
        return LookupList(pws_, {{"Invent#", COL_TEXT, 140},
                                 {"Description", COL_TEXT, 200},
                                 {"Part#", COL_TEXT, 140},
                                 {"On Hand", COL_MONEY, 80},
                                 {"Available", COL_MONEY, 80}});
    }

    // Rows that another station sends; without one there are none.
    void ask_server(const uchar* text)
    {
        const Record answer(rctmp());
        struct {
            u16 code;
            const uchar* text;
            u16 size;
            u32 time;
            MMD* answer;
        } request{3, text, u16(lenstr(text) + 1), u32(gbl->time_seconds.load()), answer};
        // In the answer each field is a column and each line of it a row; field 1 decides how many
        // rows there are.
        if (client_server_interface(&request))
            for (u16 line = 1; line <= fdlin(answer, 1); ++line)
                list_->add(10000, {fdget(answer, 1, line), fdget(answer, 2, line), fdget(answer, 3, line),
                                   fdget(answer, 4, line), fdget(answer, 5, line), fdget(answer, 6, line)});
        // The request holds for one list. With the bit cleared, the next one is filled from the
        // files here.
        pws_->G_10control &= ~GC10_DIR_CLIENT;
    }

    // Walks the indexes with the key and, when no row came of it, drops the last letter before the
    // star and starts again: HAMX* becomes HAM*, then HA*, then H*. It stops at the first key that
    // yields rows, or when one letter is left.
    void fill(uchar* key)
    {
        const u16 db = s_.dbcur;
        std::vector<MMD*> indexes{s_.parts() ? gbl->invauxix1[db] : gbl->invix1[db]};
        // The further item indexes are searched only if the key starts with two plain letters.
        // With "*" or "H*" the first index alone serves.
        if (!s_.parts() && key[0] != '*' && key[1] != '*')
            indexes.insert(indexes.end(), {gbl->invix2[db], gbl->invix3[db], gbl->invix4[db], gbl->invix5[db]});
        if (s_.parts()) indexes.resize(3, indexes[0]);  // serial numbers, then lots, then places
        for (;;) {
            // Must be a reference: the kind of part is worked out from the element's position in
            // the vector. For parts the same index stands there three times, and each pass lets
            // one kind through.
            for (MMD*& index : indexes) {
                WILD wild{};
                wild.index = index;
                if (!index) continue;
                part_kind_ = &index - indexes.data();
                cpn(key, wild.key, 20);
                while (const DMA address = idxwld(db, &wild)) {
                    // Returning leaves the rows found so far in place, so the user can choose
                    // while the walk is still going on. It also ends the remaining indexes and the
                    // shortening of the key.
                    if (list_->user_is_done() || ctrlc()) return;
                    consider(address, wild.entry);
                }
            }
            const int size = lenstr(key);
            if (!list_->empty() || !terms_.empty() || size < 3 || key[0] == '*' || key[1] == '*') return;
            key[size - 2] = '*';
            key[size - 1] = 0;
        }
    }

    // Decides from the index entry alone, which saves reading the record: behind the 20 letters of
    // the key come 8 bytes of owner and one byte of kind.
    bool is_wanted_part(const uchar* entry) const
    {
        if (!s_.parts()) return true;
        DMA owner;
        // Copied byte by byte, since an address at this offset need not be aligned for a direct
        // read.
        std::memcpy(&owner, entry + 20, 8);
        const uchar kind = entry[28];
        if (part_kind_ != (kind & rec::aux::f_serial ? 0 : kind & rec::aux::f_location ? 2 : 1)) return false;
        const DMA only = s_.state().aux_dir_item;
        // In a list for one item, parts of other items drop out. Lots and locations without an
        // owner stay, but a serial number without one does not.
        if (only && ((owner && owner != only) || (kind & 2 && !owner))) return false;
        // With none of these bits set all kinds pass; with several set a part needs to fit just
        // one of them.
        const u32 wanted = pws_->G_4control & (GC4_SERIAL_ONLY | GC4_LOT_ONLY | GC4_LOCATION_ONLY);
        return !wanted || (wanted & GC4_SERIAL_ONLY && kind & 2) || (wanted & GC4_LOT_ONLY && kind & 4) ||
               (wanted & GC4_LOCATION_ONLY && kind & 8);
    }

    bool matches_terms(MMD* record) const
    {
        // Every term has to hold, and without terms every record passes. Comparing with not_this
        // turns the result round for words marked "!".
        return std::all_of(terms_.begin(), terms_.end(), [&](const Term& t) {
            return (srhs_MMD(record, t.text.c_str(), t.anywhere ? 0 : 2) != 0) != t.not_this;
        });
    }

    bool is_used_on_other_line(DMA serial) const
    {
        // The serial numbers stand in the prompt after the item's. The current line is left out of
        // the search, so its own serial number can be chosen again.
        const u16 serials = u16(pws_->G_prompt + 1);
        for (u16 line = 1; line <= rllin(nullptr, serials); ++line)
            if (line != pws_->G_fldlin && rlget(nullptr, serials, line) == serial) return true;
        return false;
    }

    bool is_filtered(MMD* item) const
    {
        const u16 kind = fixget<u16>(item, rec::inv::flags);
        if (kind & rec::inv::f_filter && s_.flags & LK_NO_FILTER_ITEMS) return true;
        if (kind & rec::inv::f_markup && s_.flags & LK_NO_MARKUP_ITEMS) return true;
        if (filter_.empty()) return false;
        const std::string category(ctext(fdget(item, rec::inv::category, 1)).line());
        // An item without a category is kept by a filter with "!" and dropped by one without:
        // "!BOX" lists it, "BOX" does not.
        if (filter_[0] == '!') return !category.empty() && shares_text(category, filter_.substr(1));
        return category.empty() || !shares_text(category, filter_);
    }

    bool is_of_other_category(MMD* item) const
    {
        // Unlike the filter, this wants the whole category to be equal, and it applies to dormant
        // items too. An empty argument restricts nothing.
        return pws_->G_3control & GC3_CATEGORY_ARG && pws_->G_arg[0] &&
               cmpb(std::string(ctext(fdget(item, rec::inv::category, 1)).line()).c_str(), pws_->G_arg) != 0;
    }

    static i64 on_hand(MMD* item)
    {
        i64 sum = 0;
        for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line) sum += stock_quantity(item, line);
        return sum;
    }

    void consider(DMA address, const uchar* entry)
    {
        // Tested before the record is read, as this costs less. An item can turn up in several
        // indexes, and again under a shortened key, but gets one row.
        if (!is_wanted_part(entry) || list_->lists(address)) return;
        const Record record(rcredf(s_.dbcur, address, s_.file()));
        if (!record || !matches_terms(record)) return;
        const u16 kind = fixget<u16>(record, s_.parts() ? rec::aux::flags : rec::inv::flags);
        const bool dormant = kind & (s_.parts() ? int(rec::aux::f_dormant) : int(rec::inv::f_dormant));
        if (dormant && !(pws_->G_1control & GC1_SHOW_DORMANT)) return;
        if (s_.parts()) {
            if (!dormant && kind & rec::aux::f_serial && is_used_on_other_line(address)) return;
            add_part(address, record, dormant);
        } else {
            // Dormant items come this far only on request, and then the filter does not hold them
            // back.
            if ((!dormant && is_filtered(record)) || is_of_other_category(record)) return;
            if (hide_empty_ && !on_hand(record)) return;
            add_item(address, record, dormant);
        }
    }

    static std::string described(MMD* record, int field, bool dormant)
    {
        // The cut to 41 letters applies to the description alone, so the mark in front does not
        // shorten it.
        return (dormant ? "[DORMANT] " : "") + std::string(ctext(fdget(record, field, 1)).line().substr(0, 41));
    }

    void add_part(DMA address, MMD* part, bool dormant)
    {
        std::string description = described(part, rec::aux::description, dormant);
        const DMA only = s_.state().aux_dir_item;
        // In a list for one item that item is named, even for a part without an owner. Otherwise
        // the part's own item is, and a part without one gets no brackets.
        const std::string owner = number_of(s_.dbcur, only ? only : rlget(part, rec::aux::item, 0));
        if (!owner.empty()) description += " (" + owner + ")";
        const Record place(rcred(s_.dbcur, rlget(part, rec::aux::place, 0)));
        list_->add(address,
                   {fdget(part, rec::aux::number, 1), description.c_str(), fdget(part, rec::aux::serial_text, 1),
                    place ? fdget(place, 2, 1) : nullptr, quantity_text(parts_on_hand(part)).c_str()});
    }

    void add_item(DMA address, MMD* item, bool dormant)
    {
        const i64 stock = on_hand(item);
        i64 committed = 0;
        // Available is stock less what open orders still take: 12 on hand with 5 on order gives 7.
        // It falls below zero when more is ordered than there is.
        visit_orders(s_.dbcur, item, orders_out, [&](MMD*, u16, i64 quantity) { committed += quantity; });
        const std::string description = described(item, rec::inv::description, dormant);
        const std::string available = quantity_text(stock - committed);
        const uchar* number = fdget(item, rec::inv::number, 1);
        if (floral_)
            list_->add(address, {number, fdget(item, rec::inv::category, 1), description.c_str(), available.c_str()});
        else
            list_->add(address, {number, description.c_str(), fdget(item, rec::inv::codes, 1),
                                 quantity_text(stock).c_str(), available.c_str()});
        add_stock_rows(address, item);
    }

    // Below an item its serial numbers, lots and locations that hold stock. Choosing one means the item.
    void add_stock_rows(DMA address, MMD* item)
    {
        constexpr u16 kind_column = 1, count_column = 3;
        std::string number(ctext(fdget(item, rec::inv::number, 1)).line());
        // Count and kind are read from the index columns, so parts without stock are passed over
        // without reading their records.
        for (Walk parts(s_.dbcur, gbl->invauxix4[s_.dbcur], address); const DMA part : parts) {
            const i32 count = parts.column<i32>(count_column);
            if (count <= 0) continue;
            const uchar kind = parts.column<uchar>(kind_column);
            const bool serial = kind & rec::aux::f_serial, place = kind & rec::aux::f_location;
            const char* label = serial ? "{{c=igreen}}S/N: " : place ? "{{c=igreen}}Loc: " : "{{c=igreen}}Lot: ";
            // Set for the one row added below and cleared right after it, so that the next row
            // does not carry this part along.
            pws_->dirmap.part[serial ? 0 : place ? 2 : 1] = part;
            const std::string shown = label + number_of(s_.dbcur, part).substr(0, 20), stock = quantity_text(count);
            // The shift comes before the "|", so the first such row for address 0x1234 has the
            // value 0x0001000000001234. This needs addresses that stay below bit 48, and leaves 16
            // bits for the number.
            const DMA value = address | ++part_rows_ << 48;
            if (floral_)
                list_->add(value, {number.c_str(), shown.c_str(), "", stock.c_str()});
            else
                list_->add(value, {number.c_str(), shown.c_str(), "", stock.c_str(), ""});
            std::memset(pws_->dirmap.part, 0, sizeof pws_->dirmap.part);
        }
    }

    const ItemSearch& s_;
    PWS* pws_;
    std::string filter_;
    bool floral_ = false, hide_empty_ = false;
    std::vector<Term> terms_;
    LookupList* list_ = nullptr;
    DMA part_rows_ = 0;
    ptrdiff_t part_kind_ = 0;  // of which the list is now
};

}  // namespace

// Rows are told apart by their value: those below an item carry its address and, above bit 48, a number of their own.
DMA pick_item(const ItemSearch& search, const uchar* text, bool is_asked_for)
{
    // Keeps the low 48 bits: 0x0001000000001234 is 0x1234 again, the item's address. A 0 for no
    // choice stays 0.
    return ItemList(search).run(text, is_asked_for) & ((DMA(1) << 48) - 1);
}

// Stock is for those who work with goods, be it on one kind of document only.
static bool may_see_items(PWS* pws)
{
    using namespace rights;
    constexpr Right goods[] = {items,           parts,          stock_entries, purchase_invoices,
                               purchase_orders, sales_invoices, counter_sales, sales_orders,
                               quotes};
    // Held for the whole trial, because one right refused here is no refusal yet: a later one in
    // the row may be granted, and one is enough.
    const WithBits quiet(pws->G_control, GC_QUIET);
    return std::any_of(std::begin(goods), std::end(goods), may_use);
}

void world_inventory_dir(void)
{
    PWS* pws = krt_pws();
    if (!may_see_items(pws)) {
        message(MSGF_NOTE | MSGF_LOG, why_refused());
        return;
    }
    uchar text[200];
    rmvled(cpn(fdget(nullptr, u16(pws->G_prompt + 1), pws->G_fldlin), text, 199));
    // The list is opened for looking; the choice is not used. An empty field opens none.
    if (text[0]) pick_item({pws, pws->G_dbapl, LK_PART_ONLY}, text);
}

// Fills the target for a station that asked. The server bit makes ItemList read the key as terms.
// With a flag other than 1 nothing is searched, but the event is still set, so the side that waits
// is released.
void make_dir_record(MMD* target, ctext key, ushort flag)
{
    PWS* pws = krt_pws();
    if (!pws->G_dbapl) pws->G_dbapl = 1;
    pws->G_10control |= GC10_DIR_SERVER;
    pws->dir_to_serverMMD = target;
    if (flag == 1) pick_item({pws, pws->G_dbapl, 0}, key);
    // The flag has to be set before the event, or the side that wakes up could look for it too
    // early. It is changed atomically because other bits share the word.
    std::atomic_ref<u32>(pws->dirmap.flags).fetch_or(DIR_FOR_PIPE);
    SetEvent(pws->dirmap.event);
    pause_ms(10);
    // Left set, the bit would make later lists read a typed number as search terms.
    pws->G_10control &= ~GC10_DIR_SERVER;
}

// ---- Stock lines

namespace
{

struct StockLine {
    DMA serial, lot, location;
    bool same(const StockLine& o) const { return serial == o.serial && lot == o.lot && location == o.location; }
};

StockLine stock_line(MMD* item, u16 line)
{
    return {rlget(item, rec::inv::stock_serial, line), rlget(item, rec::inv::stock_lot, line),
            rlget(item, rec::inv::stock_location, line)};
}

bool holds(const StockLine& line, const ItemParts& parts)
{
    // One matching part is enough. A part of 0 is not compared, as it would match each stock line
    // that lacks that part; with no parts at all nothing is held.
    return (parts.serial && line.serial == parts.serial) || (parts.lot && line.lot == parts.lot) ||
           (parts.location && line.location == parts.location);
}

u16 quantity_prompt()
{
    constexpr const char* rows[][2] = {
        {"SI", "QS"}, {"SO", "ND"}, {"CUSTNOTES", "QA"}, {"VENDNOTES", "QA"}, {"IC", "QU"}};
    const WithBits quiet(krt_pws()->G_5control, GC5_QUIET_LABELS);
    for (const auto& row : rows)
        if (IsScreenName(0, row[0])) return pmtlbl(row[1]);
    // On other screens there is no quantity column, and taken_on_screen then takes nothing off.
    return 0;
}

// What other lines of the document on the screen take from the same stock.
i64 taken_on_screen(const PWS* pws, u16 quantities, DMA item, const StockLine& stock)
{
    if (quantities <= 1) return 0;
    i64 sum = 0;
    const u16 p = pws->G_prompt;
    // The current line is left out, as its quantity is the one being placed. The others count when
    // item, serial number, lot and location are all the same.
    for (u16 line = 1; line <= rllin(nullptr, p); ++line)
        if (line != pws->G_fldlin && rlget(nullptr, p, line) == item &&
            stock.same(
                {rlget(nullptr, u16(p + 1), line), rlget(nullptr, u16(p + 2), line), rlget(nullptr, u16(p + 3), line)}))
            sum += fixed_point(fdget(nullptr, quantities, line), 4);
    return sum;
}

// The line is the first of those that share the same parts; the quantity is their sum, less what
// the screen takes.
struct Row {
    u16 line;
    i64 quantity;
};

std::vector<Row> rows_to_choose(const ItemSearch& s, DMA address, MMD* item, const ItemParts& parts)
{
    std::vector<Row> rows;
    const u16 lines = fdlin(item, rec::inv::stock_quantity), quantities = quantity_prompt();
    // Stock lines count from 1, so one element more is needed.
    std::vector<bool> done(lines + 1u);
    for (u16 line = 1; line <= lines; ++line) {
        const StockLine stock = stock_line(item, line);
        if (done[line] || !parts.fits(stock.serial, stock.lot, stock.location)) continue;
        i64 quantity = 0;
        for (u16 other = line; other <= lines; ++other) {
            if (done[other] || !stock.same(stock_line(item, other))) continue;
            quantity += stock_quantity(item, other);
            done[other] = true;
        }
        if (quantity > 0) quantity -= taken_on_screen(s.pws, quantities, address, stock);
        if (quantity > 0) rows.push_back({line, quantity});
    }
    return rows;
}

// Rows have their position as value, from 1 on, which leaves 0 for no choice. A row that holds too
// little is accepted all the same, with a message.
u16 choose_row(const ItemSearch& s, MMD* item, const std::vector<Row>& rows, i64 wanted)
{
    LookupList list(
        s.pws,
        {{"Serial#", COL_TEXT, 100}, {"Lot#", COL_TEXT, 100}, {"Location", COL_TEXT, 100}, {"On Hand", COL_MONEY, 90}});
    DMA number = 0;
    for (const Row& row : rows) {
        if (list.user_is_done()) break;
        const StockLine stock = stock_line(item, row.line);
        list.add(++number, {number_of(s.dbcur, stock.serial).c_str(), number_of(s.dbcur, stock.lot).c_str(),
                            number_of(s.dbcur, stock.location).c_str(), quantity_text(row.quantity).c_str()});
    }
    const DMA chosen = list.choice();
    if (!chosen || chosen > rows.size()) return 0;
    if (wanted > rows[chosen - 1].quantity) message(MSGF_NOTE | MSGF_LOG, "Insufficient quantity");
    return rows[chosen - 1].line;
}

}  // namespace

// Returns the stock line chosen, with parts set to what it holds, or 0 when no line was chosen. It
// is 1, without a list, when the item cannot be read or nothing was typed and no stock line names
// a part.
u16 pick_stock_line(const ItemSearch& s, DMA address, ItemParts& parts, i64 wanted)
{
    const Record item(rcredf(s.dbcur, address, gbl->invfile[s.dbcur]));
    if (!item) return 1;
    const u16 lines = fdlin(item, rec::inv::stock_quantity);
    const bool typed = parts.any();
    if (!typed) {
        if (s.flags & LK_NO_RULES) return 0;
        bool placed = false;
        for (u16 line = 1; line <= lines; ++line) placed = placed || !stock_line(item, line).same({});
        if (!placed) return 1;
        // With nothing typed the default location is tried first. If it holds enough, it goes back
        // to the caller in parts.
        parts.location = gbl->G_default_location;
    }
    i64 total = 0;
    for (u16 line = 1; line <= lines; ++line)
        if (holds(stock_line(item, line), parts)) total += stock_quantity(item, line);
    // The total is raised to 0, so with -12 in stock and 0 wanted no list opens. Without typed
    // parts or a default location the list comes in any case.
    if (wanted <= std::max<i64>(total, 0) && parts.any()) return 0;  // nothing wanted is there, however much is short
    if (!typed) {
        // The default location did not hold enough. It is taken out again so that the list shows
        // all places, not just that one.
        parts.location = 0;
    } else {
        const Record part(rcred(s.dbcur, parts.serial ? parts.serial : parts.lot ? parts.lot : parts.location));
        // A part with this flag is taken as typed, however little it holds. Of several typed parts
        // the serial number is looked at first, then the lot, then the location.
        if (part && fixget<u16>(part, rec::aux::flags) & rec::aux::f_amount) return 0;
    }
    const u16 line = choose_row(s, item, rows_to_choose(s, address, item, parts), wanted);
    if (!line) return 0;
    const StockLine stock = stock_line(item, line);
    parts = {stock.serial, stock.lot, stock.location};
    return line;
}
