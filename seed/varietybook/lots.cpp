// The lots of a variety as its screen lists them: one line for each place where some of it lies.
#include "varietybook.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/germination.h"
#include "../../trade/seed/sold_seed.h"
#include "../../trade/seed/varieties.h"
#include "plain_text.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/screen.h"

using namespace document;
namespace rv = rec::variety;
namespace rl = rec::lot;

namespace varietybook
{

namespace
{

// Both ends count as columns, hence the one added.
constexpr size_t columns = at_last_of_lots - at_lots + 1;
// One line of the list. Its texts are reached by prompt number, so row.at(47) is the text for
// prompt 47. Nothing checks the number: it has to lie between at_lots and at_last_of_lots.
struct LotRow {
    DMA lot = 0;
    char standing = '2';  // '1': something is there, promised or on its way
    std::array<std::string, columns> texts{};
    std::string& at(u16 prompt) { return texts[size_t(prompt - at_lots)]; }
    const std::string& at(u16 prompt) const { return texts[size_t(prompt - at_lots)]; }
};

// What is committed and what is expected, both counted in the variety's unit as LotList gathers
// them.
struct Promised {  // by package and place
    i64 committed = 0, expected = 0;
};

// Zero becomes an empty text. add_places leans on this: it puts a unit sign only behind a text
// that isn't empty.
std::string amount(i64 value) { return value ? std::to_string(value) : ""; }

std::string short_number(i64 value, int decimals)
{
    if (!value) return "";
    uchar text[40];
    cpn(decimal(sdtob(value), decimals), text, 39);
    return reinterpret_cast<const char*>(rmvtrlz(text));
}

// "BAG:NORTH" gives BAG and NORTH. Without a colon the whole text is the package and the place is
// empty; ":NORTH" gives an empty package, for which the callers put the lot's own.
std::pair<std::string, std::string> package_and_place(const std::string& text)
{
    const size_t sign = text.find(':');
    return {text.substr(0, sign), sign == text.npos ? "" : text.substr(sign + 1)};
}

// Reads the lots of one variety. The constructor gathers what is promised of each lot, rows() then
// goes through the lots, and add() makes one lot the current one, which the methods below it read
// from lot_ and master_. Call rows() once, as it gives its rows away and uses up the promises;
// empty() has its count after that.
class LotList
{
public:
    LotList(const Variety& m, DMA variety, MMD* record, MMD* company)
        : dbcur_(m.dbcur),
          variety_(variety),
          record_(record),
          screen_(m.pws->screenMMD),
          less_committed_(is_on(company, "SHOWCOMMITTED")),
          own_unit_(is_on(company, "SHOWPRIMARYUOM")),
          limits_(company)
    {
        uchar unit[3] = {};
        cvtuom(fixget<u16>(record, rv::unit), unit);
        // Of the unit's text the first letter alone is used. Without the switch, quantities are
        // shown in 'U'.
        shown_in_.unit = is_on(company, "SHOWVARIETYUOM") ? unit[0] : uchar('U');
        // Uses that name no lot can't be put on any line and are passed over. Several uses of the
        // same package and place add up.
        const auto each = [this](const SeedUse& use) {
            if (!use.lot) return true;
            Promised& promised = promised_[use.lot][use.package];
            (use.expected ? promised.expected : promised.committed) += use.quantity;
            return true;
        };
        // The quantities are asked for in the variety's unit. counted_in_ keeps that unit, since
        // add_places has to convert from it to the one that a line shows.
        each_use(dbcur_, {variety, 0}, {.in = {unit[0]}}, each);
        counted_in_.unit = unit[0];
    }

    std::vector<LotRow> rows()
    {
        // A lot that the variety names twice is read once, else its stock would be on the list
        // twice.
        std::set<DMA> seen;
        for (u16 line = 1; line <= rllin(record_, rv::lots); ++line) {
            const DMA address = rlget(record_, rv::lots, line);
            if (!seen.insert(address).second) continue;
            const Record lot(rcredf(dbcur_, address, gbl->lotfile[dbcur_]));
            // A lot is listed when its record can be read, it names this variety itself, and it
            // doesn't have the code DRM.
            if (lot && rlget(lot, rl::variety, 1) == variety_ && !CheckFlagString(fdget(lot, rl::codes, 1), "DRM"))
                add(address, lot);
        }
        return std::move(rows_);
    }
    u16 empty() const { return empty_; }

private:
    // A sub-lot has what its master has, where it says nothing itself. Two comments aren't mixed.
    const uchar* of_lot(int field, u16 line = 1) const
    {
        return fdget(master_ && !*fdget(lot_, field, 0) ? master_ : lot_, field, line);
    }
    std::string text(int field, u16 line = 1) const { return std::string(ctext(of_lot(field, line)).line()); }
    // A text of just two quotation marks counts as nothing said.
    std::string unless_ditto(int field) const
    {
        const std::string value = text(field);
        return value == "\"\"" ? "" : value;
    }

    // Bags count as large as the row says that they are.
    Measure shown_in(const std::string& package) const
    {
        // An empty Measure stands for the unit in which the lot itself is kept; add_places gives
        // the same one for the quantities as they are read from the lot.
        return own_unit_ ? Measure{} : Measure{shown_in_.unit, package};
    }
    // With three decimals, as the columns show them.
    static std::string thousandths(i64 quantity) { return amount(share(quantity, 1, 10)); }

    std::string own_unit() const
    {
        uchar unit[3] = {};
        cvtuom(fixget<u16>(lot_, rl::unit), unit);
        return reinterpret_cast<char*>(unit);
    }
    // The package to be shown goes before the filed one, and the lot's unit stands in when there
    // is neither. add_places compares its packages with this text.
    std::string package() const
    {
        const std::string shown = text(rl::package_shown);
        if (!shown.empty()) return shown;
        const std::string own = text(rl::package);
        return own.empty() ? own_unit() : own;
    }
    // What follows a quantity: the lot's own unit, the letter of the variety's unit, or, when
    // counted in 'U', a mere blank, as the package stands in a column of its own. Without a
    // package the lot's unit is named.
    std::string unit_sign(const std::string& package) const
    {
        if (own_unit_) return own_unit();
        if (shown_in_.unit != 'U') return {char(shown_in_.unit)};
        return package.empty() ? own_unit() : " ";
    }

    std::string place() const
    {
        // The lot's own words come first, then the linked location of the lot, then that of its
        // master, each by the first of full name, city and id that has a text. The warehouse is
        // the last resort.
        if (std::string own = text(rl::place); !own.empty()) return own;
        for (MMD* const lot : {lot_, master_}) {
            const Record name = lot ? linked(dbcur_, lot, rl::location) : Record();
            if (!name) continue;
            for (const int field : {rec::name::full_name, rec::name::city, rec::name::id})
                if (std::string found = text_in(name, field); !found.empty()) return found;
        }
        return text(rl::warehouse);
    }

    void add(DMA address, MMD* lot)
    {
        address_ = address;
        lot_ = lot;
        const DMA master = rlget(lot, rl::master, 1);
        // Holds the master's record until the end of this method; master_ is a bare pointer to it
        // and is therefore set back to null below.
        const Record of_master(master ? rcredf(dbcur_, master, gbl->lotfile[dbcur_]) : nullptr);
        master_ = of_master;
        LotRow row;
        row.lot = address;
        // Fills in what is alike on all lines, so add_places can start each line from a copy.
        describe(row);
        const i64 on_hand = fixget<i64>(lot, rl::on_hand);
        const auto found = promised_.find(address);
        std::map<std::string, Promised> promised;
        if (found != promised_.end()) promised = std::move(found->second);
        // A lot with neither stock nor promises keeps its one line, with the standing '2', and is
        // counted in empty_.
        if (on_hand || !promised.empty())
            add_places(row, on_hand, promised);
        else {
            ++empty_;
            rows_.push_back(row);
        }
        master_ = nullptr;
    }

    // Each place where some of it lies has a line; what lies nowhere in particular has the lot's own.
    void add_places(const LotRow& lot, i64 on_hand, std::map<std::string, Promised>& promised)
    {
        const std::string at_home = package();
        const u16 places = fdlin(lot_, rl::sub_package);
        // What the lines by place don't account for. With 100 on hand and lines of 60 and 30, a
        // rest of 10 gets a line of its own; lines of 110 would leave -10, which is shown too.
        i64 rest = on_hand;
        const auto add_row = [&](const std::string& package, const std::string& place, i64 there, const Promised& of) {
            LotRow row = lot;
            const Measure in = shown_in(package);
            const auto shown = [&](i64 quantity, const Measure& from) {
                return counted_in({variety_, address_}, quantity, from, in);
            };
            // describe() has worked out cost, price and weight for the lot's own package, so
            // another package needs its own.
            if (package != at_home) value(row, in);
            row.standing = '1';
            row.at(47) = package;
            row.at(43) = place;
            // Stock is converted from the lot's unit, promises from the variety's, both into the
            // unit of this line. They have to be alike before one is taken from the other.
            const i64 quantity = shown(there, {}), committed = shown(of.committed, counted_in_),
                      expected = shown(of.expected, counted_in_);
            // With SHOWCOMMITTED on, 100 there and 30 committed show as 70. A place with nothing
            // there and 30 committed shows -30.
            row.at(44) = thousandths(quantity - (less_committed_ ? committed : 0));
            if (!row.at(44).empty()) row.at(44) += unit_sign(package);
            row.at(45) = thousandths(committed);
            row.at(46) = thousandths(expected);
            rows_.push_back(row);
        };
        for (u16 line = 1; line <= places; ++line) {
            const i64 there = s8btd(fdget(lot_, rl::sub_quantity, line));
            // A place with nothing left has no line here, but its promises stay in the map and get
            // one at the end.
            if (!there) continue;
            rest -= there;
            uchar name[100];
            // The name is brought into its normal form before it is looked up among the promises.
            NormalizeHowpak(cpn(fdget(lot_, rl::sub_package, line), name, 99), nullptr);
            const auto [package, place] = package_and_place(reinterpret_cast<char*>(name));
            // Takes the promise out of the map. So it isn't shown again below, and a second line
            // of the same name doesn't count it twice.
            const auto node = promised.extract(reinterpret_cast<char*>(name));
            add_row(package.empty() ? at_home : package, place, there, node ? node.mapped() : Promised{});
        }
        Promised others;
        // A lot that isn't divided by place shows all its promises together on one line, whatever
        // package they name.
        if (!places)
            for (const auto& [package, quantity] : promised) {
                others.committed += quantity.committed;
                others.expected += quantity.expected;
            }
        if (rest || others.committed || others.expected) add_row(at_home, lot.at(43), rest, others);
        if (!places) return;
        // What is left was promised from a package or place where nothing lies now; each gets a
        // line with no stock.
        for (const auto& [name, quantity] : promised) {
            const auto [package, place] = package_and_place(name);
            add_row(package.empty() ? at_home : package, place, 0, quantity);
        }
    }

    // What one costs and weighs.
    void value(LotRow& row, const Measure& in) const
    {
        row.at(48) = amount(unit_cost_of({variety_, address_}, in));
        // The price is brought down to a hundredth of its finest step; a price of zero leaves the
        // column empty.
        row.at(50) = amount(share(price(in), 1, 100));
        // One hundred, with four decimals. Weighing a hundred and dividing by 10000 gives the
        // weight of one in hundredths of a pound: at 50 pounds each, 5000.0000 pounds become 5000,
        // that is 50.00.
        constexpr i64 hundred = 1000000;
        if (const auto pounds = converted({variety_, address_}, hundred, {'U', in.package}, {'L'}))
            row.at(61) = amount(share(*pounds, 1, 10000));
    }

    // What is alike on all lines of a lot.
    void describe(LotRow& row) const
    {
        // The mark at the end tells put() that the lot has a master; put() then sets another mark
        // in front.
        row.at(42) = text_in(lot_, rl::number) + (master_ ? "{{a=}}" : "");
        row.at(43) = place();
        row.at(47) = package();
        // Needs the package in column 47, so that one is filled first.
        value(row, shown_in(row.at(47)));
        row.at(59) = status();
        const uchar* const codes = fdget(lot_, rl::codes, 1);
        // A dot marks lots on hold or in test, unless they have been released as well.
        row.at(52) = CheckFlagString(codes, "HLD,TST") && !CheckFlagString(codes, "RLS") ? "." : "";
        // These columns take their code from their own caption on the screen, in capitals and
        // without blanks. Another caption therefore looks for another code, and a column without
        // one stays empty.
        for (u16 column = 53; column <= 58; ++column) {
            uchar code[40];
            ucl(rmvwhite(cpn(fdget(screen_, rec::screen::caption, column), code, 39)));
            if (code[0] && CheckFlagString(codes, code)) row.at(column) = seed::check_mark;
        }
        // The count isn't a text field, so of_lot() can't fall back to the master here and it is
        // done by hand.
        i32 count = fixget<i32>(lot_, rl::seed_count);
        if (!count && master_) count = fixget<i32>(master_, rl::seed_count);
        row.at(60) = amount(count);
        row.at(62) = text(rl::certificate);
        row.at(63) = limits_.shown(seed::germination_of(dbcur_, lot_));
        row.at(64) = short_number(s8btd(of_lot(rl::purity)), 2);
        // The last two digits are cut off, not rounded: 12345 becomes 123 and is shown with two
        // decimals.
        for (const auto& [column, field] : {std::pair{u16(65), rl::t_mo}, {u16(66), rl::t_pt}, {u16(67), rl::t_oi}})
            row.at(column) = short_number(s8btd(of_lot(field)) / 100, 2);
        row.at(68) = unless_ditto(rl::t_rs);
        row.at(69) = unless_ditto(rl::size);
        // The coating stands in for a size that isn't given.
        if (row.at(69).empty()) row.at(69) = unless_ditto(rl::coating);
        row.at(70) = unless_ditto(rl::t_or);
        row.at(71) = unless_ditto(rl::t_od);
        row.at(72) = notes();
        // The first two and the last two characters: "04/15/2023" becomes "0423". Shorter texts
        // are left out, as the two parts would overlap or not exist.
        if (const std::string tested = text(rl::germ_date); tested.size() >= 4)
            row.at(73) = tested.substr(0, 2) + tested.substr(tested.size() - 2);
    }

    // Of one, for whom the variety's first price is: a lot may have another one for others, or from many on.
    i64 price(const Measure& shown) const
    {
        const Seed seed{variety_, address_};
        // The price comes in a measure of its own, price.in, and is converted to the one shown.
        // When that can't be done, a default UnitPrice is used.
        const seed::SeedPrice price =
            seed::price_of(dbcur_, seed, fdget(record_, rv::price_level, 1), one_piece, shown);
        return cost_in(seed, price.price, price.in, shown).value_or(UnitPrice());
    }

    // "trt(fungicide),ctd,rls"
    std::string status() const
    {
        // A copy, because the codes that are told in front are struck out of it.
        uchar codes[500];
        cpn(fdget(lot_, rl::codes, 1), codes, 499);
        std::string front;
        // Puts a code before those already taken and strikes it from the rest, so that it isn't
        // told twice. As TRT is taken after CTD, it stands first.
        const auto take = [&](const char* code, const std::string& with) {
            ClearFlagString(codes, code);
            front = std::string(code) + (with.empty() ? "" : "(" + with + ")") + (front.empty() ? "" : ",") + front;
        };
        const std::string treatment = text(rl::treatment), word = capitals(treatment);
        std::string coating = text(rl::coating);
        if (seed::says_none(coating)) coating = "";
        // Any one of a named coating, a coating code or the code CTD itself is enough.
        if (!coating.empty() || !text(rl::coating_code).empty() || CheckFlagString(codes, "CTD")) take("CTD", coating);
        // Such words say no more than the code does, so nothing is put in brackets. "Fungicide"
        // with the codes "TRT,RLS" becomes "trt(fungicide),rls".
        if (word == "Y" || word == "YES" || word == "TREATED")
            take("TRT", "");
        else if (!treatment.empty() && !seed::says_none(treatment))
            take("TRT", treatment);
        std::string all = front;
        if (codes[0]) all += (all.empty() ? "" : ",") + std::string(reinterpret_cast<char*>(codes));
        if (all.ends_with(',')) all.pop_back();
        lcs(reinterpret_cast<uchar*>(all.data()));
        return all;
    }

    std::string notes() const
    {
        std::string all;
        constexpr u16 most = 9;
        // Comments come before notes, up to nine lines of each, joined by blanks. Empty lines and
        // those that begin with a byte of 128 or more are passed over.
        for (const int field : {rl::comments, rl::notes})
            for (u16 line = 1; line <= most; ++line) {
                const std::string part = text(field, line);
                if (part.empty() || uchar(part[0]) >= 128) continue;
                all += (all.empty() ? "" : " ") + part;
            }
        return all;
    }

    const u16 dbcur_;
    const DMA variety_;
    MMD *const record_, *const screen_;
    const bool less_committed_, own_unit_;
    const seed::GerminationLimits limits_;
    Measure shown_in_, counted_in_;
    // By the lot's address, then by package and place as one text, such as "BAG:NORTH". add()
    // moves a lot's promises out of here.
    std::map<DMA, std::map<std::string, Promised>> promised_;
    std::vector<LotRow> rows_;
    u16 empty_ = 0;

    DMA address_ = 0;  // of the lot that is being read
    MMD *lot_ = nullptr, *master_ = nullptr;
};

// "NORTH,WH*" shows those places, "#WH2" all but this one. The first part that fits decides.
bool is_wanted(const std::string& shown_place, const std::string& filter)
{
    // The place is compared in capitals and without blanks, as filter_lots() has made the filter.
    uchar place[100];
    ucl(rmvwhite(cpn(shown_place.c_str(), place, 99)));
    bool excludes = true;
    // When no part fits, the last one decides: after "NORTH" other places are hidden, after "#WH2"
    // they are shown. So "#WH2,WH*" hides WH2, shows WH1 and hides NORTH. What follows a star is
    // ignored.
    for (size_t from = 0, end; from <= filter.size(); from = end + 1) {
        end = std::min(filter.find(',', from), filter.size());
        std::string part = filter.substr(from, end - from);
        if (part.empty()) continue;  // a comma at the end names no place
        excludes = part.starts_with('#');
        if (excludes) part.erase(0, 1);
        const size_t star = part.find('*');
        const std::string_view whole = reinterpret_cast<char*>(place);
        if (star == part.npos ? whole == part : whole.starts_with(part.substr(0, star))) return !excludes;
    }
    return excludes;
}

// Lots with the standing '2', where nothing is, come first, as the greater character wins. After
// that number and place decide; cmpb answers above zero when its first text goes before the
// second.
bool stands_before(const LotRow& a, const LotRow& b)
{
    if (a.standing != b.standing) return a.standing > b.standing;
    if (const int order = cmpb(a.at(42).c_str(), b.at(42).c_str())) return order > 0;
    return cmpb(a.at(43).c_str(), b.at(43).c_str()) > 0;
}

// Writes the list column by column, each as one text with its lines parted by the byte FF. Empty
// texts keep their separator, so line n is the same row in all columns.
void put(const std::vector<LotRow>& rows)
{
    for (u16 column = at_lots; column <= at_last_of_lots; ++column) {
        std::string all;
        for (size_t i = 0; i < rows.size(); ++i) {
            if (i) all += '\xFF';
            const std::string& text = rows[i].at(column);
            // The first column names a lot once and has ditto marks on its further lines. It
            // compares with the line before, so this depends on the sorting.
            if (column != at_lots)
                all += text;
            else if (i && rows[i].lot == rows[i - 1].lot)
                all += "\"\"";
            else
                all += (text.ends_with("{{a=}}") ? "{{a2}}" : "") + text;
        }
        fdput(nullptr, column, 0, all.c_str());
    }
    // Emptied first, or the links of a longer list would stay behind its last line.
    empty_relation(nullptr, at_lots);
    for (size_t i = 0; i < rows.size(); ++i) rlput(nullptr, at_lots, u16(i + 1), rows[i].lot);
}

}  // namespace

void Variety::show_lots(DMA home, MMD* variety)
{
    LotList list(*this, home, variety, own_.company_defaults);
    std::vector<LotRow> rows = list.rows();
    // The count is kept for the variety whose address the screen has; for any other it is 0.
    own_.empty_lots = home == own_.address ? list.empty() : u16(0);
    if (const std::string filter(ctext(own_.filter).line()); !filter.empty())
        std::erase_if(rows, [&](const LotRow& row) { return !is_wanted(row.at(43), filter); });
    // Stable, so lines of the same lot and place stay in the order in which add_places made them.
    std::stable_sort(rows.begin(), rows.end(), stands_before);
    put(rows);
}

// Which places are looked at changes no variety.
void Variety::filter_lots()
{
    cpn(text_of(at_filter), own_.filter, 99);
    // is_wanted() compares letter by letter, so the filter is brought into capitals without blanks
    // here and put back on the screen in that form.
    ucl(rmvwhite(own_.filter));
    set(at_filter, own_.filter);
    // Typing a filter has marked the screen as changed; without this it would count as a change of
    // the variety.
    pws->G_control &= ~GC_CHANGED;
    const DMA home = own_.record ? stock() : 0;
    const Record variety(home ? rcredf(dbcur, home, file()) : nullptr);
    if (!variety) return;
    show_lots(home, variety);
    redisplay();
}

}  // namespace varietybook
