// Reading orders of partners. Whatever a file holds, it ends as transactions with their faults.
#include "x12.h"
#include <algorithm>
#include "accounting.h"
#include "plain_text.h"

namespace partnerfeed
{

// Reads the text of an order file into transactions. read_x12 goes through the lines, finds the
// partner by marker lines and this table, and collects the segments from ST to SE; fault_in tests
// those of orders, and the first fault found stays with the transaction. our_part, date_shown,
// day_of and decimal_in take single values out of segments afterwards. Elements have passed
// through readable by then, so nobody behind it meets control characters.
constinit const std::array<Partner, 18> partners = {{
    {"KORMALT", "MN"},
    {"VELTRAN", "VA"},
    {"PLOUVERIN", "SK"},
    {"ZUBEK", "IN"},
    {"NELLOR", "IN"},
    {"FOMRICK", "CB"},
    {"QUISTO", "SK", freight_class | ship_to_by_notes},
    {"JOLVANTE", "IN", references_extend | keeps_package},
    {"MIRSOT", "IN", splits_by_store},
    {"ZOQ", "IN", names_variety},
    {"KJU", "IN"},
    {"LEMBATRY", "IN", counts_pounds},
    {"VOK1", "PI"},
    {"TELCRO", "SK"},
    {"HUNDREL", "IN"},
    {"NORBIXELL", "PI", keeps_package},
    {"FRASPIEL", "BP"},
    {"BRAMWYNE", "SK", ends_in_zq},
}};

// The first partner in the table whose code occurs anywhere in the marker is taken, so the order
// counts if one code is part of another. The marker is put in capitals, and the codes have to be
// in capitals too.
const Partner* partner_named(std::string_view marker)
{
    const std::string text = capitals(marker);
    const auto* const found =
        std::ranges::find_if(partners, [&](const Partner& p) { return text.find(p.code) != text.npos; });
    return found == partners.end() ? nullptr : found;
}

// The name of the segment is number 1, so [4] of a BEG is the element that X12 calls BEG03.
// Numbers beyond the end give an empty text, which lets callers ask for optional elements without
// looking at the size.
const std::string& Segment::operator[](size_t n) const
{
    static const std::string none;
    return n && n <= elements.size() ? elements[n - 1] : none;
}

// ---- Texts from outside

// Letters beyond ASCII come in two bytes, as other programs write them. Signs that part lines in a record, or move the
// cursor, become blanks.
std::string readable(std::string_view text)
{
    constexpr uchar first_separator = 0xF0;
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        const uchar c = uchar(text[i]), next = i + 1 < text.size() ? uchar(text[i + 1]) : uchar(0);
        uchar letter = c;
        if ((c == 0xC2 || c == 0xC3) && (next & 0xC0) == 0x80) {
            // Joins the two bytes of UTF-8 into one letter of Latin-1: C3 A9 gives 3 << 6 | 29 hex
            // = E9. Letters that come out at F0 or above are blanked below like the separators.
            letter = uchar((c & 3) << 6 | (next & 0x3F));
            ++i;
        }
        result += char(letter < ' ' || letter == 0x7F || letter >= first_separator ? ' ' : letter);
    }
    return trimmed(result);
}

// Gives the value times 10000. Decimals beyond the fourth are dropped, not rounded: "12.34567"
// gives 123456. An empty text is no number, and as 0 is returned for whatever is none, callers
// have to look at is_number.
i64 decimal_in(std::string_view text, bool& is_number)
{
    constexpr size_t most_digits = 9;  // of bags, no lot can hold more
    std::string digits = trimmed(text);
    // Commas part thousands, as where amounts are typed: "20,5" is no 205, and "1.200,50" no 1.2005.
    const size_t start = digits.starts_with('-'), end = std::min(digits.find('.'), digits.size());
    // From a comma to the end of the whole part it has to be a multiple of 4 characters. In
    // "1,200.50" that is 5 - 1 = 4; in "20,5" it is 4 - 2 = 2, which is refused. A comma in front
    // of the first digit or behind the point is refused as well.
    for (size_t comma = digits.find(','); comma != digits.npos; comma = digits.find(',', comma + 1))
        if (comma <= start || comma > end || (end - comma) % 4) return is_number = false, 0;
    std::erase(digits, ',');
    // Looked for again, because taking out the commas has moved the point.
    const size_t point = std::min(digits.find('.', start), digits.size());
    const auto are_digits = [](std::string_view part) {
        return std::ranges::all_of(part, [](char c) { return c >= '0' && c <= '9'; });
    };
    const std::string_view all = digits, whole = all.substr(start, point - start),
                           rest = point < all.size() ? all.substr(point + 1) : std::string_view();
    // ".5" and "5." are numbers, a lone "." is none. With 9 digits before the point and 4 behind
    // it the value stays below 10^13, far within an i64.
    is_number =
        are_digits(whole) && are_digits(rest) && !(whole.empty() && rest.empty()) && whole.size() <= most_digits;
    if (!is_number) return 0;
    i64 value = 0;
    for (const char c : whole) value = value * 10 + (c - '0');
    for (size_t i = 0; i < 4; ++i) value = value * 10 + (i < rest.size() ? rest[i] - '0' : 0);
    return start ? -value : value;
}

// ---- Dates: YYMMDD or CCYYMMDD

static std::string in_our_order(const std::string& date)
{
    // Puts the last four digits in front: "20140320" becomes "03202014" and "140320" becomes
    // "032014". Length and digits are all that is tested here.
    const bool is_date = (date.size() == 6 || date.size() == 8) && date.find_first_not_of("0123456789") == date.npos;
    return is_date ? date.substr(date.size() - 4) + date.substr(0, date.size() - 4) : "";
}

std::string date_shown(const std::string& date)
{
    std::string text = in_our_order(date);
    // From the back to the front, since a slash put in at 2 first would move the place of the
    // other.
    for (const size_t at : {4, 2})
        if (!text.empty()) text.insert(at, "/");
    return text;
}

u16 day_of(const std::string& date)
{
    const std::string text = in_our_order(date);
    return text.empty() ? u16(0) : dttos(text.c_str());
}

// ---- Segments

static Segment segment_in(std::string_view text, u32 line)
{
    Segment segment{.line = line, .elements = {}};
    constexpr std::string_view separators = "*^\a";
    // Split before readable is called, which would turn the separator \a into a blank. Empty
    // elements are kept, because the place of an element tells its meaning.
    for (size_t from = 0; from <= text.size();) {
        const size_t end = std::min(text.find_first_of(separators, from), text.size());
        segment.elements.push_back(readable(text.substr(from, end - from)));
        from = end + 1;
    }
    return segment;
}

std::string our_part(const Segment& po1, const Partner* partner)
{
    constexpr size_t longest = 19;
    // Gives the place behind the qualifier, or 0 if there is none. In PO1*1*10*CA*5.25**IN*123 the
    // IN is number 7, so the result is 8. A qualifier that ends the segment isn't found, having
    // nothing behind it.
    const auto behind = [&](std::string_view qualifier) {
        for (size_t n = 2; n < po1.elements.size(); ++n)
            if (po1[n] == qualifier) return n + 1;
        return size_t(0);
    };
    // The partner's own qualifier goes first, then the usual ones in this order until one is
    // found. If none is, at stays 0, and po1[0] is the empty text.
    size_t at = behind(partner ? partner->qualifier : "IN");
    for (const char* const usual : {"PI", "IN", "VN", "VP", "MN", "UA", "BP", "VA"})
        if (!at) at = behind(usual);
    return po1[at].substr(0, longest);
}

static std::string fault_in(const Segment& segment)
{
    const std::string where = "Line " + std::to_string(segment.line) + ": ";
    const auto number = [&](size_t n) {
        bool is_number = false;
        // The call has to stand before is_number, which it sets. Negative numbers are refused
        // along with what is none.
        return decimal_in(segment[n], is_number) >= 0 && is_number;
    };
    if (segment.is("BEG") && segment[4].empty()) return where + "the customer's order number is missing";
    // Dates and prices may be missing and are tested if they are there. The order number and the
    // quantity have to be there.
    if (segment.is("BEG") && !segment[6].empty() && !day_of(segment[6]))
        return where + "\"" + segment[6] + "\" is no date";
    if (segment.is("DTM") && !segment[3].empty() && !day_of(segment[3]))
        return where + "\"" + segment[3] + "\" is no date";
    if (segment.is("PO1") && !number(3)) return where + "\"" + segment[3] + "\" is no quantity";
    if (segment.is("PO1") && !segment[5].empty() && !number(5)) return where + "\"" + segment[5] + "\" is no price";
    return {};
}

// Works through the lines with at most one transaction open, the last of the list. A fault doesn't
// end the reading: the order is kept with it, and the ones behind it are still read.
std::vector<Transaction> read_x12(std::string_view text)
{
    constexpr size_t longest = 500, most_segments = 5000;
    std::vector<Transaction> all;
    std::string submitter;
    const Partner* partner = nullptr;
    bool is_open = false;
    u32 line = 0;
    // The first fault stays, as later ones may follow from it. Needs a transaction in the list, so
    // it is called after the first ST.
    const auto refuse = [&](const std::string& why) {
        if (all.back().fault.empty()) all.back().fault = why;
    };
    const auto end_open = [&] {
        if (is_open)
            refuse("Line " + std::to_string(line) + ": the order that began on line " +
                   std::to_string(all.back().line) + " has no end");
        is_open = false;
    };
    for (size_t from = 0; from < text.size();) {
        const size_t end = std::min(text.find('\n', from), text.size());
        std::string_view row = text.substr(from, end - from);
        from = end + 1;
        ++line;
        while (row.ends_with('\r') || row.ends_with('~')) row.remove_suffix(1);
        // Outside a transaction the marker holds for those that follow, until another one comes.
        // Within one, a line with ;T also changes the partner of the open order, to null if it
        // names nobody in the table. Markers count as lines but don't become segments.
        if (row.starts_with(";TP=") || (is_open && row.starts_with(";T"))) {
            partner = partner_named(row);
            if (is_open) all.back().partner = partner;
            continue;
        }
        const bool is_too_long = row.size() > longest;
        // A line that is too long is cut to 500 characters before it is split. The order gets a
        // fault for it below, so the cut text isn't taken for the whole.
        Segment segment = segment_in(row.substr(0, longest), line);
        if (segment.is("GS")) {
            end_open();
            submitter = segment[3].substr(0, 19);
        } else if (segment.is("ST")) {
            // Closes an order that had no SE before the new one is added, while all.back() is
            // still the old one.
            end_open();
            all.push_back({.sequence = u32(all.size() + 1),
                           .line = line,
                           .submitter = submitter,
                           .partner = partner,
                           .is_order = segment[2] == "850",
                           .segments = {},
                           .fault = {}});
            is_open = true;
        }
        // Stands behind the test for ST, so that the ST itself gets into its transaction. Lines
        // between SE and the next ST are left out.
        if (!is_open) continue;
        if (is_too_long) refuse("Line " + std::to_string(line) + " has more than 500 characters");
        if (all.back().is_order)
            if (const std::string fault = fault_in(segment); !fault.empty()) refuse(fault);
        // The SE is still stored below, though the transaction is closed by then. Closing it here
        // also holds when the limit on segments keeps it from being stored.
        is_open = !segment.is("SE");
        if (all.back().segments.size() < most_segments)
            all.back().segments.push_back(std::move(segment));
        else
            refuse("Line " + std::to_string(line) + ": the order has too many lines");
    }
    // The end of the text closes like a GS or ST does: an order that was cut off there gets its
    // fault.
    end_open();
    return all;
}

}  // namespace partnerfeed
