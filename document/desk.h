// A program at work on a screen that nobody sees, for documents that others make: the same functions run as when a clerk
// types there, whatever hooks the company's screen has. Values are given as they are filed: "50" for 0.50.
#pragma once
#include <functional>
#include "document.h"
#include "unseen.h"

#pragma GCC visibility push(default)
namespace document
{

// A step of its own for each key, as on a screen, and for whatever else may be refused on a worker's thread: that is one
// long step, of which nothing more is written once a program has refused to file.
class OwnStep
{
public:
    OwnStep();
    ~OwnStep();
    OwnStep(const OwnStep&) = delete;
    OwnStep& operator=(const OwnStep&) = delete;

private:
    const u32 outside_;
};

// Keys of a Desk whose effects land together, as an invoice that is deleted and made anew.
class Together
{
public:
    Together();
    ~Together();  // nothing of it has happened
    bool land();
    Together(const Together&) = delete;
    Together& operator=(const Together&) = delete;

private:
    bool has_landed_ = false;
};

class Desk
{
public:
    explicit Desk(ctext screen);  // empty, with the next number
    ~Desk();                      // what was not filed is given up
    Desk(const Desk&) = delete;
    Desk& operator=(const Desk&) = delete;

    bool is_open() const { return is_open_; }
    void enter(u16 prompt, u16 line, ctext value);  // and leaves with Enter
    void put(u16 prompt, u16 line, ctext value);    // no function runs
    void press(u16 key);
    void give_up();                       // what is not filed; an empty screen again
    void take_out(u16 prompt, u16 line);  // with all its columns
    // "along" is written in the same commit, or stands against it. False: nothing was written, and why() tells more.
    bool file(const std::function<bool()>& along = {});
    bool end(char how, const std::function<bool()>& along = {});  // 'V' void, 'U' unvoid, 'D' delete

    void agree_to(const char* question) { heard_.agreed.push_back(question); }  // any other is answered No
    const std::vector<std::string>& agreed() const { return heard_.agreed; }
    std::string why() { return std::exchange(heard_.said, {}); }                // all that was told since the last time
    u16 labelled(ctext label) const;  // prompt; 1 = the screen has none, and it holds nothing
    std::string refused() { return std::exchange(heard_.refused, {}); }  // the last question answered No
    std::string text(u16 prompt, u16 line = 1) const;
    DMA link(u16 prompt, u16 line = 1) const;
    PWS* workspace() const { return own_; }

private:
    friend bool at_screen(PWS*, const std::function<void(Desk&)>&);
    explicit Desk(PWS* shown);
    void sit_down();
    void run(u16 key);
    bool carries_out(u16 key, const std::function<bool()>& along);

    PWS *before_, *own_;
    Hearing heard_, *heard_before_;
    bool is_open_ = false;
    const bool is_shown_ = false;  // its user reads what is told there, and answers
};

// The same on a screen that somebody looks at, between two of his keys; he files it. The caller waits until it is done.
// False: the screen was left before.
bool at_screen(PWS* shown, const std::function<void(Desk&)>& work);

}  // namespace document
#pragma GCC visibility pop
