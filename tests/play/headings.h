// Documents whose headings are typed by chance before, between and behind their lines, or name somebody or something else
// first. Typed from top to bottom they are filed with the same in them, and with the same behind them.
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
    Headings(unsigned seed, size_t kind, Play play, Ask ask);
    void type_from_top();
    void type_by_chance();
    std::string typed() const;  // the last way
    static std::vector<std::string> screens();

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
    std::vector<std::vector<Entry>> parts_;  // each is typed in its order, the others come between
    size_t lines_ = 0;
    bool is_whole_ = false;
    std::vector<std::string> done_;
};
