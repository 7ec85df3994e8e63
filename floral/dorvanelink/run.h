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
bool is_any_under_way();  // its popup may come at any moment

// What must not be begun again before it has ended: a key pressed twice would send, or pay, twice.
class UnderWay
{
public:
    static std::unique_ptr<UnderWay> begin(const std::string& what);   // null: it is
    static std::unique_ptr<UnderWay> by_key(const std::string& what);  // and its user is told
    ~UnderWay();
    UnderWay(const UnderWay&) = delete;
    UnderWay& operator=(const UnderWay&) = delete;

private:
    explicit UnderWay(std::string what) : what_(std::move(what)) {}
    const std::string what_;
};

// Of the document on the screen, or of the one that was filed last; empty: its user is told that there is none.
std::string filed_number();
// Also empty while changes are not filed: he means these, and others would get what was before.
std::string number_as_shown();

// Boxes need a window: what a thread without one tells or asks stands in a popup, on whose thread the function runs.
void in_popup(const std::function<void()>& work, const char* frame = "dvn_note");
bool agrees(const std::string& question);  // whoever began the run
// Files, and puts what the program asks meanwhile to him, under the words that say what is filed. "along" is written in
// the same commit.
bool file_asking(document::Desk& desk, const std::string& what, const std::function<bool()>& along = {});

// The same for several records that replace others: all of it lands together, or all stays as it was.
bool replace_asking(document::Desk& desk, const std::string& what, const std::function<bool()>& work);
// Asks all that the work would ask, and does nothing of it. What he has agreed to stands in the desk.
bool rehearse_asking(document::Desk& desk, const std::string& what, const std::function<bool()>& work);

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
    Turn() { begin(); }
    ~Turn() { end(); }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

    // While a run waits for a person: nobody else has to.
    class GivenBack
    {
    public:
        GivenBack();
        ~GivenBack();
        GivenBack(const GivenBack&) = delete;
        GivenBack& operator=(const GivenBack&) = delete;

    private:
        const bool was_ours_;
    };

private:
    static void begin();
    static void end();
};
bool is_somebody_at_work();

}  // namespace partners
