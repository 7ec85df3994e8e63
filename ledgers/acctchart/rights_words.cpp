// Rights as people read and type them: "sales:use+add". On file each is "area,function,bits".
#include "acctchart.h"

using namespace document;

namespace
{

// Translates access grants between the filed "area,function,bits" form and readable words. Two
// tables serve both directions: one pairs a word with an area and function, the other pairs a word
// with bits. rights_in_words and rights_on_file send each grant of a text through in_words or
// on_file and keep the separators where they were. What can't be translated passes through
// unchanged, and unknown_right names the first grant that on_file could not read.
constexpr int any_function = -1;
constexpr const char* everything = "everything";
constexpr const char* everything_on_file = "0x10000000,0,0x8000";

struct Place {
    const char* word;
    Right right;
};
constexpr Place places[] = {
    {"books", {1, any_function}},
    {"accounts", rights::accounts},
    {"journal", rights::journal},
    {"purchases", {2, any_function}},
    {"vendors", rights::vendors},
    {"checks", rights::checks},
    {"purchase-invoices", rights::purchase_invoices},
    {"purchase-orders", rights::purchase_orders},
    {"vendor-memos", rights::vendor_memos},
    {"sales", {4, any_function}},
    {"customers", rights::customers},
    {"invoices", rights::sales_invoices},
    {"receipts", rights::receipts},
    {"counter-sales", rights::counter_sales},
    {"sales-orders", rights::sales_orders},
    {"quotes", rights::quotes},
    {"customer-memos", rights::customer_memos},
    {"stock", {8, any_function}},
    {"items", rights::items},
    {"parts", rights::parts},
    {"stock-entries", rights::stock_entries},
    {"processing", rights::processing},
    {"contracts", rights::contracts},
    {"crops", rights::crops},
    {"staff", {16, any_function}},
    {"employees", rights::employees},
    {"time-tickets", rights::time_tickets},
    {"projects", {2048, any_function}},
    {"jobs", rights::jobs},
    {"installation", rights::installation},
};

struct Deed {
    const char* word;
    u32 bit;
};
// Whoever may do all in one place uses it, too.
constexpr u32 all_deeds = RIGHT_USE | RIGHT_ADD | RIGHT_CHANGE | RIGHT_VOID | RIGHT_DELETE | RIGHT_REPORT |
                          RIGHT_REFILE | RIGHT_DELETE_POSTED | RIGHT_FULL;
// in_words takes bits away from top to bottom, so "all" has to stand before the single deeds, or a
// full grant would be spelled out word by word. RIGHT_LIMITED is not part of all_deeds, so
// "own-only" is named beside "all".
constexpr Deed deeds[] = {
    {"all", all_deeds},          {"use", RIGHT_USE},
    {"add", RIGHT_ADD},          {"change", RIGHT_CHANGE},
    {"void", RIGHT_VOID},        {"delete", RIGHT_DELETE},
    {"refile", RIGHT_REFILE},    {"report", RIGHT_REPORT},
    {"own-only", RIGHT_LIMITED}, {"delete-posted", RIGHT_DELETE_POSTED},
    {"supervise", RIGHT_FULL},
};

// What has no word stays as it is on file.
std::string in_words(const std::string& grant)
{
    const size_t first = grant.find(','), second = first == grant.npos ? first : grant.find(',', first + 1);
    if (second == grant.npos) return grant;
    const std::string function = grant.substr(first + 1, second - first - 1);
    // Base 0 reads decimal and 0x numbers alike, and strtoul stops at the comma, so the area need
    // not be cut out first.
    const Right right{u32(std::strtoul(grant.c_str(), nullptr, 0)),
                      function == "*" ? any_function : int(std::strtol(function.c_str(), nullptr, 0))};
    u32 bits = u32(std::strtoul(grant.c_str() + second + 1, nullptr, 0));
    // Asked before the table, which would otherwise give "installation:supervise". That wording
    // can still be typed, but it reads back as "everything".
    if (right == rights::installation && bits == RIGHT_FULL) return everything;
    const auto place = std::find_if(std::begin(places), std::end(places), [&](auto& p) { return p.right == right; });
    // Without bits only a bare place would be left, and on_file refuses a place that has no colon.
    if (place == std::end(places) || !bits) return grant;
    std::string words = place->word;
    char sign = ':';
    for (const Deed& deed : deeds) {
        if ((bits & deed.bit) != deed.bit) continue;
        words += std::exchange(sign, '+') + std::string(deed.word);
        bits &= ~deed.bit;
    }
    // A bit that no word covers sends the whole grant back in its filed form, so that no right
    // vanishes from view.
    return bits ? grant : words;
}

// Empty when a word is unknown.
std::string on_file(const std::string& words)
{
    if (words == everything) return everything_on_file;
    if (words.find(',') != words.npos) return words;
    const size_t colon = words.find(':');
    const auto place =
        std::find_if(std::begin(places), std::end(places), [&](auto& p) { return words.substr(0, colon) == p.word; });
    if (colon == words.npos || place == std::end(places)) return {};
    u32 bits = 0;
    // The end itself is still visited: "sales:use+" has 10 characters, start becomes 10, and the
    // empty word found there makes the grant unknown. After "sales:use+add" start is 14, past the
    // size of 13, and the loop ends.
    for (size_t start = colon + 1; start <= words.size();) {
        const size_t end = std::min(words.find('+', start), words.size());
        const auto deed = std::find_if(std::begin(deeds), std::end(deeds),
                                       [&](auto& d) { return words.substr(start, end - start) == d.word; });
        if (deed == std::end(deeds)) return {};
        bits |= deed->bit;
        start = end + 1;
    }
    const Right& right = place->right;
    return std::to_string(right.area) + "," + (right.function == any_function ? "*" : std::to_string(right.function)) +
           "," + std::to_string(bits);
}

// Splits at blanks and at the bytes FE and FF and copies each separator as it was. Separators in a
// row stay in a row, and change is never called with an empty grant.
template <class Change>
std::string each_grant(const std::string& text, Change change)
{
    std::string made;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of(" \xFE\xFF", start), text.size());
        if (end > start) made += change(text.substr(start, end - start));
        if (end < text.size()) made += text[end];
        start = end + 1;
    }
    return made;
}

}  // namespace

std::string rights_in_words(const std::string& grants) { return each_grant(grants, in_words); }

std::string rights_on_file(const std::string& words)
{
    return each_grant(words, [](const std::string& grant) {
        const std::string known = on_file(grant);
        return known.empty() ? grant : known;
    });
}

// Uses each_grant only to walk the text and throws its result away. Empty means that on_file could
// read every grant.
std::string unknown_right(const std::string& words)
{
    std::string unknown;
    each_grant(words, [&](const std::string& grant) {
        if (unknown.empty() && on_file(grant).empty()) unknown = grant;
        return std::string();
    });
    return unknown;
}
