// Packages: "50LB", "10/50LB" for ten pieces in a case, "1/4LB" for a quarter of a pound, "80M" for eighty thousand
// seeds, with ":" and their place.
#include "units.h"

// Turns a typed package into one written form and into numbers. Text is put in capitals without
// blanks, then cut into pieces, number, unit word and place, which are views into the caller's
// string, so that string must outlive them. normal_package writes these parts back in short form,
// package_in reads that form as ratios, and size_typed adds a stricter test for typed input. A
// word the unit table lacks gives the unit 0.
struct UnitName {
    std::string_view name;
    uchar letter;
};
static constexpr UnitName unit_names[] = {
    {"L", 'L'},        {"LB", 'L'}, {"POUND", 'L'}, {"#", 'L'},    {"K", 'K'},     {"KG", 'K'}, {"KILO", 'K'},
    {"KILOGRAM", 'K'}, {"G", 'G'},  {"GR", 'G'},    {"GM", 'G'},   {"GRAM", 'G'},  {"O", 'O'},  {"OZ", 'O'},
    {"OUNCE", 'O'},    {"B", 'B'},  {"BU", 'B'},    {"S", 'S'},    {"SEED", 'S'},  {"M", 'M'},  {"X", 'X'},
    {"C", 'C'},        {"Z", 'Z'},  {"A", 'A'},     {"ACRE", 'A'}, {"BUSHEL", 'B'}};

// The plural goes first, then a trailing SEED, so "MSEEDS" becomes "MSEED" and then "M". "SEEDS"
// stops at "SEED", which is too short to lose four letters and is found as 'S'.
static uchar unit_named(std::string_view word)
{
    if (word.size() > 2 && word.ends_with('S')) word.remove_suffix(1);     // "CS" is a case
    if (word.size() > 4 && word.ends_with("SEED")) word.remove_suffix(4);  // "80 M SEEDS"
    for (const UnitName& unit : unit_names)
        if (word == unit.name) return unit.letter;
    return 0;
}

static std::string written(uchar letter)
{
    switch (letter) {
        case 'L':
            return "LB";
        case 'K':
            return "KG";
        case 'O':
            return "OZ";
        case 'B':
            return "BU";
        default:
            return {char(letter)};
    }
}

// Nobody puts a single bag of four pounds into a case. But one of fifty is called "1/50LB", too.
struct Part {
    std::string_view name, decimals;
};
static constexpr Part parts[] = {{"1/2", ".5"},  {"1/3", ".33333333"}, {"1/4", ".25"},
                                 {"3/4", ".75"}, {"1/8", ".125"},      {"1/16", ".0625"}};

// A fraction counts only when no figure, point, comma or slash follows it: "1/4LB" is a quarter,
// but "1/25LB", which starts with "1/2", is still one piece of 25 pounds.
static const Part* part_in(std::string_view text)  // at its beginning
{
    for (const Part& part : parts)
        if (text.starts_with(part.name) && text.find_first_of("0123456789.,/", part.name.size()) != part.name.size())
            return &part;
    return nullptr;
}

static Ratio size_in(std::string_view number)
{
    const Part* const part = part_in(number);
    return decimal_number(part ? part->decimals : number);
}

// Without its blank "2 1/2 LB" would be 21 bags of two pounds.
static std::string with_decimals(std::string text)
{
    constexpr char between[] = " -";
    // In "2 1/2 LB" the blank and the fraction give way to ".5", which makes "2.5 LB". A figure
    // must stand before the blank, and the search ends at ':' so that a place keeps its text.
    for (size_t at = text.find_first_of(between), next; at < text.find(':'); at = text.find_first_of(between, next)) {
        next = std::min(text.find_first_not_of(between, at), text.size());
        const Part* const part = at && std::isdigit(uchar(text[at - 1])) ? part_in(text.substr(next)) : nullptr;
        if (part) text.replace(at, next - at + part->name.size(), part->decimals);
    }
    return text;
}

static size_t number_length(std::string_view text)
{
    if (const Part* const part = part_in(text)) return part->name.size();
    const size_t end = std::min(text.find_first_not_of("0123456789.,"), text.size()), comma = text.rfind(',', end);
    // The last comma parts thousands only if three figures stand between it and the point or the
    // end, as in "1,250.5". Otherwise the number ends before that comma.
    const bool is_thousands = comma == text.npos || std::min(text.find('.', comma), end) - comma == 4;
    return is_thousands ? end : comma;  // "1,5KG" is no fifteen
}

struct Pieces {  // of a text in capitals without blanks
    std::string_view eaches, number, word, place;
};
static Pieces cut(std::string_view text)
{
    Pieces p{};
    const size_t place = std::min(text.find(':'), text.size());
    p.place = text.substr(place);
    text = text.substr(0, place);
    // A leading fraction is tested first, since the slash of "1/4LB" parts no pieces. "10/1/4LB"
    // still gives ten quarter pounds, because number_length looks for a fraction again behind the
    // slash.
    const size_t slash = part_in(text) ? text.npos : text.find('/');
    if (slash != text.npos && text.find_first_not_of("0123456789") == slash) {
        p.eaches = text.substr(0, slash);
        text.remove_prefix(slash + 1);
    }
    const size_t end = number_length(text);
    p.number = text.substr(0, end);
    p.word = text.substr(end);
    return p;
}

static std::string capitals(std::string_view text)
{
    uchar line[200];
    cpn(with_decimals(std::string(text)).c_str(), line, 199);
    return reinterpret_cast<char*>(ucl(rmvwhite(line)));
}

static std::string plain_number(std::string_view typed)
{
    std::string number(typed);
    std::erase(number, ',');
    // Without a point the zeros belong to the number: "50" must not become "5", while "50.00"
    // loses its zeros and then its point.
    if (number.find('.') == number.npos) return number;
    number.erase(number.find_last_not_of('0') + 1);
    if (number.ends_with('.')) number.pop_back();
    return number;
}

std::string normal_package(std::string_view text)
{
    const std::string line = capitals(text);
    const Pieces p = cut(line);
    std::string normal(p.eaches);
    if (!normal.empty()) normal += '/';
    normal += plain_number(p.number);
    const uchar unit = unit_named(p.word);
    normal += unit ? written(unit) : std::string(p.word);
    normal += p.place;
    if (normal.size() > 39) normal.resize(39);
    return normal;
}

Package package_in(std::string_view text)
{
    const std::string line = normal_package(text);
    const Pieces p = cut(line);
    Package package{std::string(p.number) + std::string(p.word), decimal_number(p.eaches), size_in(p.number),
                    unit_named(p.word)};
    // No count before the slash, or a count of 0, means one piece.
    if (!package.pieces) package.pieces = {1};
    for (const char* name : {"LB", "KG", "OZ", "BU"})  // "50LBBAG"
        if (!package.unit && p.word.starts_with(name)) package.unit = unit_named(name);
    return package;
}

std::optional<Size> size_typed(std::string_view text)
{
    const std::string line = normal_package(text.substr(0, text.find(':')));
    const Pieces p = cut(line);
    const Ratio number = size_in(p.number);
    if (!number && !p.number.empty()) return {};
    for (const char* const name : {"U", "UNIT", "UNITS", "E", "EA", "EACH"})
        if (p.word == name) return Size{number, uchar(name[0])};
    const bool names_bag = number && p.word.find_first_of("0123456789") == p.word.npos;  // "50LBBAG"
    // Behind a number a longer word may begin with its unit, so "50LBBAG" is in pounds. Without a
    // number the word must be a unit by itself.
    const uchar unit = names_bag ? package_in(line).unit : unit_named(p.word);
    if (!unit && !p.word.empty()) return {};
    return Size{number, unit};
}

std::optional<Measure> measure_typed(const Measure& own, std::string_view text)
{
    const std::optional<Size> size = size_typed(text);
    if (!size) return {};
    const bool is_own_bag = is_in_bags(size->unit);
    if (!size->number) return Measure{size->unit ? size->unit : own.unit, own.package};
    // Unless it is in bags, a typed size becomes the package of a 'U', which unit_of takes with
    // all its pieces: "10/50LB" is worth 500 pounds.
    return is_own_bag ? std::nullopt : std::optional(Measure{'U', std::string(text)});
}

bool is_package(std::string_view text)
{
    const std::optional<Size> size = size_typed(text);
    return size && !is_in_bags(size->unit);
}

uchar* NormalizeHowpak(uchar* package, MMD*)
{
    if (package) cpn(normal_package(ctext(package).line()).c_str(), package, 39);
    return package;
}

uchar ParseHowpak(ctext package)
{
    const uchar unit = package_in(package.line()).unit;
    return unit ? unit : 'L';
}

double to_packages(DMA variety, ctext package, uchar* each_weight)
{
    std::string text(package.line());
    if (text.empty()) text = in_stock(get_thread_dbcur(), Seed{variety}).package;
    const Package p = package_in(text);
    // The count before a slash has figures only, so its ratio is whole and over alone is the
    // number of pieces. "50LB" gives 1 and the text "1/50LB".
    const i64 pieces = i64(p.pieces.over);
    if (each_weight) cpn((std::to_string(pieces) + "/" + p.text).c_str(), each_weight, 39);
    return double(pieces);
}
