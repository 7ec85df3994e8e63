#include "detours.h"
#include "system.h"
#include <algorithm>
#include <iostream>
#include <numeric>

static const std::vector<std::string> lots = {"ALF100.A2", "ALF100.A2B", "ALF200.B1", "SOY9.E1", "SAF1.D1"};

void Detours::choose()
{
    const std::vector<std::string> operations = {"1", "2", "4", "7", "8", "I"};
    operation_ = operations[below(operations.size())];
    std::vector<std::string> seeds = lots;
    std::ranges::shuffle(seeds, dice_);
    seeds.resize(2 + below(3));
    for (const std::string& seed : seeds)
        rows_.push_back({seed, any_quantity(), chance(40) ? any_quantity() + ".5" : chance(10) ? "-" : ""});
    if (chance(60)) rows_.insert(rows_.begin() + long(below(rows_.size() + 1)), {"BAG50", "3", ""});
}

void Detours::act(const std::string& line) { play_(done_.emplace_back(line)); }

void Detours::type(const std::string& column, size_t line, const std::string& text)
{
    act("type " + column + "." + std::to_string(line) + " " + text);
}

void Detours::press(const std::string& key, size_t line, const std::string& column)
{
    act("click " + column + "." + std::to_string(line));
    act("key " + key);
}

void Detours::fill(size_t line, const Row& row)
{
    type("IF", line, row.seed);
    type("QF", line, row.quantity);
}

void Detours::weigh(size_t line, const Row& row)
{
    if (row.clean == "-")
        press("Ctrl+Del", line, "IT");
    else if (!row.clean.empty())
        type("QT", line, row.clean);
}

void Detours::type_straight()
{
    act("type PR " + operation_);
    for (size_t at = 0; at < rows_.size(); ++at) fill(at + 1, rows_[at]);
    for (size_t at = 0; at < rows_.size(); ++at) weigh(at + 1, rows_[at]);
}

// Something that wasn't meant, and is put right at once.
void Detours::slip(size_t line, const Row& row)
{
    switch (below(3)) {
        case 0:
            press("Ctrl+B", line);
            if (chance(70)) fill(line, {lots[below(lots.size())], any_quantity(), ""});
            return press("Ctrl+Del", line);
        case 1:
            press("Ctrl+G", line);
            return press("Ctrl+Del", line + below(2));
        default:
            type("QF", line, any_quantity());
            type("QF", line, row.quantity);
    }
}

void Detours::type_by_detours()
{
    const bool begins_with_operation = chance(80);
    if (begins_with_operation) act("type PR " + operation_);
    std::vector<size_t> order(rows_.size()), there, weighed;
    std::iota(order.begin(), order.end(), 0);
    std::ranges::shuffle(order, dice_);
    const auto line_of = [&](size_t row) { return size_t(std::ranges::lower_bound(there, row) - there.begin()) + 1; };
    for (const size_t row : order) {
        const size_t line = line_of(row);
        if (line <= there.size()) press("Ctrl+B", line);
        if (chance(30)) fill(line, {chance(30) ? "BAG50" : lots[below(lots.size())], any_quantity(), ""});
        fill(line, rows_[row]);
        there.insert(there.begin() + long(line - 1), row);
        if (begins_with_operation && chance(50)) weigh(line, rows_[weighed.emplace_back(row)]);
        if (const size_t other = there[below(there.size())]; chance(50)) slip(line_of(other), rows_[other]);
    }
    if (!begins_with_operation) act("type PR " + operation_);
    for (const size_t row : there)
        if (!std::ranges::count(weighed, row)) weigh(line_of(row), rows_[row]);
}

std::vector<std::string> Detours::shown() const
{
    std::vector<std::string> all;
    for (const char* const column : {"IF", "QF", "U1", "AF", "XF", "IT", "QT", "AT", "XT", "GC"})
        for (size_t line = 1; line <= rows_.size() + 1; ++line) {
            const std::string place = column + ("." + std::to_string(line));
            all.push_back("expect " + place + " " + ask_("value " + place));
        }
    return all;
}

void Detours::compare()
{
    choose();
    std::vector<std::string> seen[2];
    for (const bool is_straight : {true, false}) {
        done_.clear();
        is_straight ? type_straight() : type_by_detours();
        seen[is_straight] = shown();
        play_("key F6");
        play_("answer Y");
    }
    if (seen[0] == seen[1]) return;
    for (const std::string& line : done_) std::cerr << line << "\n";
    const auto [found, meant] = std::ranges::mismatch(seen[0], seen[1]);
    throw Miss{*meant, *found};
}
