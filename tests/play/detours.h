// What goes into the plant, typed line by line, and once more by detours: lines are put in between others, doubled, typed
// over and taken out. What comes out of them stands beside them either way.
#pragma once
#include <functional>
#include <random>
#include <string>
#include <vector>

class Detours
{
public:
    using Play = std::function<void(const std::string&)>;        // a line of a day
    using Ask = std::function<std::string(const std::string&)>;  // the system
    Detours(unsigned seed, Play play, Ask ask) : dice_(seed), play_(std::move(play)), ask_(std::move(ask)) {}
    void compare();  // one process on the screen in front

private:
    struct Row {
        std::string seed, quantity, clean;  // which is weighed; "-" = all of it is lost
    };
    size_t below(size_t end) { return dice_() % end; }
    bool chance(size_t percent) { return below(100) < percent; }
    std::string any_quantity() { return std::to_string(10 * (1 + below(30))); }
    void choose();
    void act(const std::string& line);
    void type(const std::string& column, size_t line, const std::string& text);
    void press(const std::string& key, size_t line, const std::string& column = "IF");
    void fill(size_t line, const Row& row);
    void weigh(size_t line, const Row& row);
    void type_straight();
    void type_by_detours();
    void slip(size_t line, const Row& row);
    std::vector<std::string> shown() const;

    std::mt19937 dice_;
    Play play_;
    Ask ask_;
    std::string operation_;
    std::vector<Row> rows_;
    std::vector<std::string> done_;
};
