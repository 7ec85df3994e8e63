// Documents whose headings are typed by chance before, between and behind their lines, or name somebody or something else
// first, or are put right once they are on file. Typed from top to bottom they are filed with the same in them, and with the
// same behind them.
#pragma once
#include <functional>
#include <random>
#include <string>
#include <vector>

class Headings
{
public:
    using Play = std::function<void(const std::string&)>;        // a line of a day
    using Ask = std::function<std::string(const std::string&)>;  // the system
    Headings(unsigned seed, const std::string& company, size_t kind, Play play, Ask ask);
    void type_from_top();
    void type_by_chance(bool is_filed_before);  // with what was typed first, and then put right
    std::string typed() const;                  // the last way
    static std::vector<std::string> screens(const std::string& company);

private:
    struct Entry {
        std::string label, text, shown = {};
    };
    size_t below(size_t end) { return dice_() % end; }
    void act(const std::string& line);
    void type(const Entry& entry);
    std::string shown(const Entry& entry) const;

    std::mt19937 dice_;
    Play play_;
    Ask ask_;
    std::vector<Entry> entries_;             // as they stand in the end
    std::vector<Entry> agreed_;              // which else holds once it is filed
    std::vector<std::vector<Entry>> parts_;  // each is typed in its order, the others come between
    std::string number_;                     // where its number stands
    size_t lines_ = 0;
    bool is_whole_ = false;
    std::vector<std::string> done_;
};
