// What other programs write for an amount or a day. A figure or date that isn't understood as a whole is none: parts of
// it would make another one.
#include <regex>
#include "editing.h"
#include "months.h"

// "$1,234.50", "(500.00)", "500.00-", "1,234.50 USD"
static std::optional<std::string> amount_in(const std::string& text, int decimals)
{
    static const std::regex form(
        R"(\s*(\(?)\s*(-?)\s*(?:\$|[A-Z]{3})?\s*(-?)((?:\d{1,3}(?:,\d{3})+|\d+)?)(?:\.(\d*))?\s*(?:%|[A-Z]{3})?(-?)\s*(\)?)\s*)");
    std::smatch part;
    if (!std::regex_match(text, part, form)) return std::nullopt;
    std::string whole = part[4], fraction = part[5];
    const int signs = int(part[1].length() + part[2].length() + part[3].length() + part[6].length());
    if (signs > 1 || part[1].length() != part[7].length() || (whole.empty() && fraction.empty())) return std::nullopt;
    std::erase(whole, ',');
    while (decimals && fraction.length() > size_t(decimals) && fraction.ends_with('0')) fraction.pop_back();
    if (decimals || !fraction.empty()) whole += "." + fraction;  // 500 are no cents, whatever typing starts with
    return (signs ? "-" : "") + whole;
}

// "1/5/2025", "2025-01-05", "Jan 5, 2025", "5 January 2025", "01052025"; the year may be missing or have two digits.
static std::optional<std::string> date_in(const std::string& text)
{
    static const std::regex by_number(R"(\s*(\d{1,2})[/-](\d{1,2})(?:[/-](\d{4}|\d\d))?\s*)"),
        year_first(R"(\s*(\d{4})[/-](\d{1,2})[/-](\d{1,2})\s*)"),
        month_first(R"(\s*([A-Za-z]+)\.? (\d{1,2})(?:,? (\d{4}))?\s*)"),
        day_first(R"(\s*(\d{1,2})\.? ([A-Za-z]+)\.?(?: (\d{4}))?\s*)"), digits(R"(\s*(\d\d)(\d\d)(\d{4}|\d\d)?\s*)");
    std::smatch part;
    int month, day;
    std::string year;
    if (std::regex_match(text, part, by_number) || std::regex_match(text, part, digits)) {
        month = std::stoi(part[1]), day = std::stoi(part[2]), year = part[3];
    } else if (std::regex_match(text, part, year_first)) {
        month = std::stoi(part[2]), day = std::stoi(part[3]), year = part[1];
    } else if (std::regex_match(text, part, month_first)) {
        month = month_named(part[1]), day = std::stoi(part[2]), year = part[3];
    } else if (std::regex_match(text, part, day_first)) {
        month = month_named(part[2]), day = std::stoi(part[1]), year = part[3];
    } else {
        return std::nullopt;
    }
    static constexpr int days[] = {0, 31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (month < 1 || month > 12 || day < 1 || day > days[month]) return std::nullopt;
    char made[16];
    snprintf(made, sizeof made, "%02d%02d%s", month, day, year.c_str());
    return made;
}

std::optional<std::string> as_typed(const Edit& e, std::string_view pasted)
{
    constexpr size_t longest = 100;  // a column copied by mistake would take the whole stack
    if (pasted.length() > longest) return std::nullopt;
    const std::string text(pasted);
    if (e.is(PA_DATE)) {
        std::optional<std::string> date = date_in(text);
        if (date && date->length() == 8 && e.f->max_chars < 8) date->erase(4, 2);
        return date;
    }
    return amount_in(text, decimals_of(e.f));
}
