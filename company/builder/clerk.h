// A clerk at a screen without a window: values typed on prompts, the functions that the screen would run for them, and
// answers to what is asked.
#pragma once
#include <functional>
#include <string>
#include "../../document/kept.h"
#include "host.h"

struct Answers {                     // of the person at the keyboard
    std::string told;                // all messages and questions since the last one was emptied
    char ending = 'V';               // void, unvoid or delete
    std::function<bool()> says_yes;  // null = always
    std::function<bool(u32 area, int function, int bits)> may;  // rights; null = all, also to others' customers
    std::vector<std::pair<DMA, std::string>> rows;              // of the last list
    size_t row = 0;                                             // that is taken; beyond the last = none
};
extern thread_local Answers answers;  // each thread is a clerk

DMA account_numbered(const char* number);

class Clerk
{
public:
    Clerk(const char* program, const char* screen);
    ~Clerk();  // he leaves: the next clean-up takes what the screen had
    Clerk(const Clerk&) = delete;
    Clerk& operator=(const Clerk&) = delete;

    // 0 = the screen has none; "NO" is the number everywhere. Those without a label go by their own number: "26".
    u16 prompt(const char* label) const;
    void press(const char* function, u16 key = KEY_FILE);  // a key, as the function it runs
    // Types a text and leaves with Enter. function is what the prompt runs for a change, null = nothing.
    void type(const char* label, u16 line, const std::string& text, const char* function);
    void click(const char* label, u16 line, const char* function);
    void sign(const char* label, u16 line, char typed, const char* function);  // "+" or "-" alone
    void delete_line(const char* label, u16 line, const char* function);
    void show(const std::string& number);  // a document on file
    // He goes on much earlier. The program's function that leads to its next document waits until this one is there.
    void wait_for_filing(const char* next) const;

    std::string text(const char* label, u16 line = 1) const;
    i64 cents(const char* label, u16 line) const;
    DMA link(const char* label, u16 line, u16 behind = 0) const;
    document::kept_static& block() const;
    PWS* workspace() const { return pws_; }
    MMD* index() const;  // of its documents, by number

private:
    void run(const char* function);
    void sit_down() const;

    const krt_library* program_;
    PWS* pws_;
    std::string screen_;
};
