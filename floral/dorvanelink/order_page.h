// The page on which an order exchange shows an order, as its user copies it. Its words and lines are the exchange's.
#pragma once
#include <initializer_list>
#include <string>
#include <vector>

namespace partners
{

class PageText
{
public:
    explicit PageText(std::string text);
    size_t find(const char* word, size_t from = 0) const { return capitals_.find(word, from); }  // word: capitals
    bool has(const char* word) const { return find(word) != std::string::npos; }
    // What stands behind a word, up to the first of the ends.
    std::string behind(const char* word, size_t most, std::initializer_list<const char*> ends) const;
    PageText part(size_t from, size_t to) const { return PageText(text_.substr(from, to - from)); }

private:
    std::string text_, capitals_;
};

struct Party {  // as the page names him
    std::string key, words;
};

struct PageLine {
    std::string quantity, code, description, price;
};

struct OrderPage {
    Party bill_to, ship_to, ship_from;
    std::string customer, their_number, carrier, routing, ships, arrives;  // days as MMDDYYYY
    std::vector<PageLine> lines;
};

bool read_page(const std::string& copied, OrderPage& page);  // false: another text

}  // namespace partners
