// The codes of the plant.
#include "operation.h"
#include <algorithm>
#include "../../document/document.h"
#include "rec/process.h"

namespace seed
{

namespace
{

struct Code {
    const char* code;
    bool Operation::*does;
    const char* words = nullptr;  // in the description, in this order
};
constexpr Code codes_known[] = {
    {"1", &Operation::cleans, "Clean"},
    {"2", &Operation::coats, "Coat"},
    {"3", &Operation::cuts, "Cut"},
    {"4", &Operation::grades, "Density grade"},
    {"5", &Operation::dumps, "Dump"},
    {"6", &Operation::receives, "Receive"},
    {"7", &Operation::relocates, "Relocate"},
    {"8", &Operation::repacks, "Repack"},
    {"9", &Operation::samples, "Sample"},
    {"A", &Operation::sizes, "Size"},
    {"C", &Operation::returns, "Return product"},
    {"D", &Operation::cleans_again, "Re-clean"},
    {"E", &Operation::adjusts, "Adjust quantity"},
    {"F", &Operation::revalues, "Market cost adjustment"},
    {"G", &Operation::in_process, "Indirt/In process"},
    {"H", &Operation::conditions, "Condition"},
    {"I", &Operation::treats, "Treat"},
    {"V", &Operation::is_other, "Other adjustment"},
    {"LBL", &Operation::labels, "Label"},
    {"X", &Operation::is_hidden, "Cross"},
    {"PD", &Operation::develops, "Product Development"},
    {"SHP", &Operation::ships, "Shipping Order"},
    {"PRI", &Operation::primes, "Priming"},
    {"OUT", &Operation::goes_out, "Outbound"},
    {"0", &Operation::blends},
    {"B", &Operation::blends},
    {"CMP", &Operation::composes},
    {"ORG", &Operation::is_organic},
    {"T", &Operation::posts_nothing},
    {"ALC", &Operation::has_cost_all_same},
    {"S", &Operation::stays},
    {"K", &Operation::spreads},
    {"LOC", &Operation::takes_no_cost},
    {"U", &Operation::leaves_contracts},
};

struct Element {
    const char* code;
    size_t element;
};
constexpr Element elements_named[] = {{"L", 0},   {"M", 1},    {"N", 2},    {"O", 3},   {"P", 4},
                                      {"Q", 5},   {"J", 6},    {"ROY", 7},  {"TST", 8}, {"ALC", 8},
                                      {"PKG", 9}, {"HND", 10}, {"MCA", 11}, {"F", 11}};

template <class Use>
void each_code(std::string_view codes, Use use)
{
    while (!codes.empty()) {
        const size_t end = std::min(codes.find(','), codes.size());
        std::string_view code = codes.substr(0, end);
        while (code.starts_with(' ')) code.remove_prefix(1);
        while (code.ends_with(' ')) code.remove_suffix(1);
        if (!code.empty()) use(code);
        codes.remove_prefix(std::min(end + 1, codes.size()));
    }
}

}  // namespace

bool has_code(std::string_view codes, std::string_view wanted)
{
    bool found = false;
    each_code(codes, [&](std::string_view code) { found |= code == wanted; });
    return found;
}

std::string with_code(std::string_view codes, std::string_view code)
{
    if (has_code(codes, code)) return std::string(codes);
    return std::string(codes) + (codes.empty() ? "" : ",") + std::string(code);
}

std::string unknown_code(std::string_view codes)
{
    std::string unknown;
    each_code(codes, [&unknown](std::string_view code) {
        const auto is_it = [code](const auto& known) { return code == known.code; };
        const bool is_known = std::ranges::any_of(codes_known, is_it) || std::ranges::any_of(elements_named, is_it);
        if (unknown.empty() && !is_known && code != "R" && code != "CMT") unknown = code;
    });
    return unknown;
}

const char* line_code(std::string_view codes)
{
    for (const char* const code : {"L", "M", "N", "O", "P", "Q", "R", "ROY", "TST", "PKG", "HND", "MCA"})
        if (has_code(codes, code)) return code;
    return "";
}

Operation Operation::read(std::string_view codes) { return Operation().on_line(codes); }

Operation Operation::of(MMD* process) { return read(document::text_in(process, rec::process::codes)); }

Operation Operation::on_made(MMD* process, u16 line)
{
    return read(document::text_in(process, rec::process::out_codes, line));
}

Operation Operation::on_line(std::string_view codes) const
{
    Operation all = *this;
    each_code(codes, [&all](std::string_view code) {
        for (const Code& known : codes_known)
            if (code == known.code) all.*known.does = true;
        for (const Element& known : elements_named)
            if (code == known.code) all.elements[known.element] = true;
    });
    return all;
}

bool Operation::keeps_lines() const
{
    return !spreads && (cleans || conditions || cuts || grades || repacks || cleans_again || relocates || sizes ||
                        samples || treats);
}

bool Operation::makes_seed() const
{
    return described().empty() || cleans || cleans_again || conditions || coats || cuts || grades || labels || primes ||
           relocates || repacks || sizes || treats;
}

bool Operation::keeps_weight() const
{
    return (relocates || repacks) &&
           !(cleans || cleans_again || coats || conditions || cuts || grades || sizes || treats);
}

int Operation::element() const
{
    const auto named = std::ranges::find(elements, true);
    return named == elements.end() ? -1 : int(named - elements.begin());
}

std::string Operation::described() const
{
    std::string words;
    for (const Code& known : codes_known)
        if (known.words && this->*known.does) words += (words.empty() ? "" : ",") + std::string(known.words);
    return words.substr(0, 99);
}

}  // namespace seed
