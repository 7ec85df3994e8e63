// What happens next in a seed house.
#include "seed_day.h"
#include "agreement.h"
#include "rights.h"

// By name, so that a seed always leads to the same day.
static std::map<std::string, SeedMove::Do>& moves_of(const std::string& house)
{
    static std::map<std::string, std::map<std::string, SeedMove::Do>> all;
    return all[house];
}
SeedMove::SeedMove(const char* name, Do what, const char* house) { moves_of(house)[name] = what; }

void SeedDay::step()
{
    const auto& moves = moves_of(house_);
    const auto move = std::next(moves.begin(), any(u32(moves.size())));
    answers.told.clear();
    answers.says_yes = [this] { return chance(70); };
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
    const std::string what = move->second(*this);
    while (krt_files_apart()) Sleep(1);
    last_ = move->first + ": " + (what.empty() ? "nothing to do" : what);
    done_ += !what.empty();
    for (const auto& [screen, clerk] : clerks_)
        if (has_others_) clerk->press("clear");
    krt_end_read();
}

Clerk& SeedDay::clerk(const char* program, const char* screen)
{
    std::unique_ptr<Clerk>& clerk = clerks_[screen];
    if (!clerk) clerk = std::make_unique<Clerk>(program, screen);
    // Who works alone lets go of nothing on his other screens while he waits at this one.
    for (const auto& [name, one] : clerks_) one->workspace()->in_wait = !has_others_ && one != clerk;
    return *clerk;
}

std::string SeedDay::any_number(int file, int number, const std::function<bool(MMD*)>& fits)
{
    std::vector<std::string> numbers;
    each(file, [&](DMA, MMD* record) {
        if (!fits || fits(record)) numbers.push_back(line_of(record, number));
    });
    return numbers.empty() ? "" : one_of(numbers);
}
