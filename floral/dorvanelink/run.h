// Work that goes on beside the screens: one object on one thread. Popups and questions come at once, also beside another
// run; the work itself is done one run after the other.
#pragma once
#include "../../document/desk.h"

namespace partners
{

class Run
{
public:
    virtual ~Run() = default;
    virtual void work() = 0;  // on its own thread and in a workspace of its own

    PWS* own = nullptr;
    PWS* asked_by = nullptr;  // the screen from which it was begun; it may be left meanwhile
    u16 dbcur = 0;

protected:
    // Shows a popup and goes on when it is closed. Its functions find the run by run_of_popup.
    void open_popup(const char* screen);
    // A screen that the run fills in, by at_screen, and its user goes on with. Null: it didn't open.
    PWS* open_for_user(const char* screen);
};

void begin(std::unique_ptr<Run> run);

// Boxes need a window: what a thread without one tells or asks stands in a popup, on whose thread the function runs.
void in_popup(const std::function<void()>& work, const char* frame = "dvn_note");
bool agrees(const std::string& question);  // whoever began the run
// Files, and puts what the program asks meanwhile to him. "along" is written in the same commit.
bool file_asking(document::Desk& desk, const std::function<void()>& along = {});

Run* find_run_of_popup();
template <class Kind>
Kind* run_of_popup()  // whose popup the calling function belongs to; null = it was opened by hand
{
    return dynamic_cast<Kind*>(find_run_of_popup());
}

// While it lives no other run works. Popups come before it.
class Turn
{
public:
    Turn();
    ~Turn();
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;
};
bool is_somebody_at_work();

}  // namespace partners
