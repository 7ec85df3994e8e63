// Documents typed by chance: once by keys alone, and once more with slips that are put right on the way, by mouse and
// keys. Both say the same in the end.
#pragma once
#include <functional>
#include <random>
#include <string>
#include <vector>

class Slips
{
public:
    using Play = std::function<void(const std::string&)>;        // a line of a day
    using Ask = std::function<std::string(const std::string&)>;  // the system
    Slips(unsigned seed, Play play, Ask ask) : dice_(seed), play_(std::move(play)), ask_(std::move(ask)) {}
    // One document on the screen in front. What differs, and how it was typed; empty = nothing.
    std::string compare(const std::string& company, const std::string& screen);
    static std::vector<std::string> screens(const std::string& company);

private:
    struct Entry {
        std::string text;
        bool begins_line;
        std::string place = {};  // where the cursor waits for it, as "41.2"
    };
    size_t below(size_t end) { return dice_() % end; }
    void choose(const std::string& company, const std::string& screen);
    void act(const std::string& line);
    void click(const std::string& place) { act("click =" + place); }
    void type(const Entry& entry) { act("row " + entry.text); }
    void type_again(size_t at);
    void type_with_slips();
    std::string cursor() const;
    bool is_in_lines(const std::string& place) const;
    size_t slip(size_t next);
    size_t look(size_t next);
    std::vector<std::string> shown() const;
    void give_up();

    std::mt19937 dice_;
    Play play_;
    Ask ask_;
    std::vector<Entry> entries_;
    size_t head_ = 0;  // so many of them
    std::vector<std::string> done_;
};
