// Days of a seed house by chance: whatever its clerks do with their programs, in any order. Each program brings what is
// done with it in a file of its own beside this one:
//
//   static std::string receive(SeedDay& day)            // says what was done; "" = there was nothing to do
//   {
//       Clerk& at = day.clerk("conditioning", "RECEIVER");
//       at.press("clear");
//       at.type("IT", 1, "ALF100.A1", "inventory");
//       ...
//       at.press("file");
//       return "a receipt";
//   }
//   static const SeedMove receiving("conditioning, receipts", receive);
#pragma once
#include <map>
#include <memory>
#include <random>
#include <vector>
#include "../../company/builder/clerk.h"

class SeedDay
{
public:
    explicit SeedDay(u32 seed, const char* house = "seed") : random_(seed), house_(house) {}
    void step();
    // With others at work he leaves no screen with something that they wait for, and deletes nothing.
    void join() { has_others_ = true; }
    char ending() { return "VUD"[any(has_others_ ? 2 : 3)]; }
    const std::string& last() const { return last_; }
    size_t done() const { return done_; }
    void wrong(const std::string& what) { fault_ += what + "\n"; }  // seen at the screen
    std::string fault() { return std::exchange(fault_, {}); }

    u32 any(u32 below) { return u32(random_() % below); }
    bool chance(u32 percent) { return any(100) < percent; }
    template <class T>
    const T& one_of(const std::vector<T>& all)
    {
        return all[any(u32(all.size()))];
    }
    Clerk& clerk(const char* program, const char* screen);  // who sits there all day
    // The number of some record, "" when there is none that fits.
    std::string any_number(int file, int number = 1, const std::function<bool(MMD*)>& fits = {});

private:
    std::mt19937 random_;
    const std::string house_;
    std::map<std::string, std::unique_ptr<Clerk>> clerks_;
    std::string last_, fault_;
    size_t done_ = 0;
    bool has_others_ = false;
};

struct SeedMove {
    using Do = std::string (*)(SeedDay& day);
    SeedMove(const char* name, Do what, const char* house = "seed");  // the company in which it is done
};
