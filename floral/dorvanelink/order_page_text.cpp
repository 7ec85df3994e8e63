#include "order_page.h"
#include <algorithm>
#include "plain_text.h"

namespace partners
{

PageText::PageText(std::string text) : text_(std::move(text)), capitals_(capitals(text_)) {}

std::string PageText::behind(const char* word, size_t most, std::initializer_list<const char*> ends) const
{
    size_t begin = find(word);
    if (begin == std::string::npos) return {};
    begin = text_.find_first_not_of(" :\r", begin + std::string_view(word).size());
    if (begin == std::string::npos) return {};
    size_t end = std::min(begin + most, text_.size());
    for (const char* one : ends) end = std::min(end, find(one, begin));
    return trimmed(std::string_view(text_).substr(begin, end - begin));
}

namespace
{

constexpr const char* line_end = " L/B\r";

Party party(const PageText& page, const char* word, const char* end)
{
    constexpr size_t key_letters = 10;
    const std::string key = capitals(without_blanks(page.behind(word, 20, {"\r"})));
    return {key.substr(0, key_letters), capitals(page.behind(word, 399, {end}))};
}

std::string day(const std::string& typed)
{
    int month = 0, day = 0, year = 0;
    if (std::sscanf(typed.c_str(), "%2d/%2d/%4d", &month, &day, &year) != 3) return {};
    char made[16];
    std::snprintf(made, sizeof made, "%02d%02d%04d", month, day, year < 100 ? year + 2000 : year);
    return made;
}

bool is_number(const std::string& text)
{
    return !text.empty() && (text[0] == '.' || (text[0] >= '0' && text[0] <= '9'));
}

PageLine read_line(const PageText& block)
{
    PageLine line;
    line.quantity = plain_figure(block.behind(" QTY\r", 20, {"  ", "\r"}));
    if (!is_number(line.quantity)) line.quantity = plain_figure(block.behind(" QTY / OQ\r", 20, {" / ", "\r"}));
    if (!is_number(line.quantity)) line.quantity.clear();
    line.code = block.behind("/SKU\r", 20, {" ", "\r"});
    line.description = block.behind(" N/A ", 200, {" (E), ", line_end});
    constexpr std::string_view several = "MULTI CONS ";
    if (capitals(line.description).starts_with(several)) line.description.erase(0, several.size());
    line.price = plain_figure(block.behind(block.has("COST PRICE") ? "COST PRICE" : "VEN PRICE", 20, {" ", "\r"}));
    return line;
}

}  // namespace

bool read_page(const std::string& copied, OrderPage& page)
{
    std::string plain = copied + "\r";  // each line ends in one, also the last
    std::erase(plain, '\n');
    const PageText text(std::move(plain));
    for (const char* word : {"SHIP TO:", "CUSTOMER:", "SENT BY:", "BILL TO:", "ORDER DETAILS"})
        if (!text.has(word)) return false;
    page.bill_to = party(text, "BILL TO:", text.has("VENDOR:") ? "VENDOR:" : "CARRIER:");
    page.ship_to = party(text, "SHIP TO:", "CUSTOMER:");
    if (text.has("SHIP FROM:")) page.ship_from = party(text, "SHIP FROM:", "ORDER DETAILS");
    page.customer = text.behind("CUSTOMER:", 39, {"\r"});
    page.their_number = text.behind("PO NUMBER", 20, {" ", "\r"});
    page.ships = day(text.behind("SHIP DATE REQUEST", 11, {" ", "\r"}));
    page.arrives = day(text.behind("ARRIVAL DATE REQUEST", 11, {" ", "\r"}));
    page.carrier = text.behind("CARRIER", 40, {"\r"});
    page.routing = text.behind("ROUTING", 40, {"   ", "\r", "  SO NUMBER"});
    constexpr const char* table = "----\r";
    size_t at = text.has(table) ? text.find(table) : 0;
    while ((at = text.find("CANCELED BY", at)) != std::string::npos) {
        const size_t end = text.find(line_end, at);
        if (end == std::string::npos) break;
        const PageText block = text.part(at, end + std::string_view(line_end).size());
        if (!block.has(" QTY\r") && !block.has(" QTY / OQ\r")) {  // the same words, but no line
            ++at;
            continue;
        }
        page.lines.push_back(read_line(block));
        at = end;
    }
    return true;
}

}  // namespace partners
