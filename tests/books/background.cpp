// Filing in the background, by a program that can be held up and made to fail while it writes.
#include "corners.h"
#include <atomic>
#include <thread>
#include "../../document/kept.h"
#include "audit.h"
#include "../../company/builder/clerk.h"
#include "places.h"
#include "rec/item_po.h"

using namespace document;

namespace
{

std::atomic<bool> held_up, disk_full;  // the writing of the next slip
std::atomic<DMA> along;                // what changes with it
std::atomic<bool> was_free;            // a record on its way to the thread that writes it

struct Prompts : kept_pmt {
    u16 p_DS;
};
struct slip_static : kept_static {
    Prompts pmt;
};

constexpr Prompt prompts[] = {
    {"PO:9", &Prompts::p_NO, slots::text(rec::item_po::number)},
    {"FL:23", &Prompts::p_FL, slots::status()},
    {"DS:35", &Prompts::p_DS, slots::text(rec::item_po::description)},
};

constexpr Kind slips = {.screen = "PO",
                        .file_name = "PO",
                        .title = "Slip",
                        .menu_title = "Slip",
                        .right = rights::purchase_orders,
                        .file = places::purchase_orders.file,
                        .index = places::purchase_orders.index,
                        .status = {rec::item_po::status},
                        .background = sizeof(slip_static)};

class Slip final : public Kept
{
public:
    Slip(PWS* p, slip_static& block) : Kept(slips, p, p->G_dbapl, block, block.pmt) {}
    Counter counter() const override { return {"po", "po"}; }
    PickList make_list() const override { return PickList(pws, {}); }
    void list_row(PickList&, DMA, const Filed&) override {}
    void look_up(u16) override {}
    void touches(Touched& t) const override { t.address(along); }
    bool write_own() override
    {
        while (held_up) Sleep(1);
        return !disk_full;
    }
    std::unique_ptr<Kept> over(PWS* own, kept_static& copy) const override
    {
        PutPWS(own);
        if (copy.address && !TestLock(dbcur, copy.address, 0, nullptr, 0, nullptr)) was_free = true;
        PutPWS(pws);
        return std::make_unique<Slip>(own, static_cast<slip_static&>(copy));
    }
};

std::string faults;
void same(const char* what, const std::string& found, const std::string& wanted)
{
    if (found != wanted)
        faults += std::string("in the background, ") + what + ":\n  found  " + found + "\n  wanted " + wanted + "\n";
}

class Desk
{
public:
    Desk() : clerk_("buyorders", "PO"), m((clerk_.prompt("DS"), clerk_.workspace()), block_)
    {
        start(m.pws, block_, slips.right);
        map_prompts(m, prompts);
        begin(m);
    }
    void type(const char* words)
    {
        m.pws->G_prompt = block_.pmt.p_DS;
        m.pws->G_fldlin = 1;
        m.pws->G_action = EXIT_ENTER;
        m.pws->G_control |= GC_CHANGED;
        fdputf(nullptr, block_.pmt.p_DS, 1, words);
        begin_change(m);
    }
    void file()
    {
        m.pws->G_control &= ~(GC_STAY | GC_CHANGED);
        m.pws->G_action = EXIT_KEY;
        m.pws->G_lastkey = KEY_FILE;
        document::file(m);
        krt_commit();
    }
    std::string screen() const
    {
        const auto line = [](u16 prompt) { return std::string(ctext(fdget(nullptr, prompt, 1)).line()); };
        return line(block_.pmt.p_ATSIGN) + " " + line(block_.pmt.p_NO) + " " + line(block_.pmt.p_DS);
    }

private:
    slip_static block_{};
    Clerk clerk_;

public:
    Slip m;
};

std::string words_of(const std::string& number)
{
    krt_end_read();
    const Record slip(rcred(1, find_text(1, gbl->poix1[1], number.c_str())));
    return slip ? line_of(slip, rec::item_po::description) : "not on file";
}

std::string after(const std::string& number)
{
    uchar next[102];
    return reinterpret_cast<const char*>(incdoc(cpn(number.c_str(), next, 99)));
}

}  // namespace

std::string background()
{
    Desk desk;
    const std::string first(ctext(fdget(nullptr, desk.m.pmt.p_NO, 1)).line()),
        second = after(first), third = after(second), fourth = after(third);

    held_up = true;
    desk.type("Bulbs");
    desk.file();
    same("the screen is free at once, for the next number", desk.screen(), "Add: " + second + " ");
    same("half a record is on file", words_of(first), "not on file");
    desk.type("Pots");
    held_up = false;
    desk.file();  // waits for the one before
    same("the first one", words_of(first), "Bulbs");

    open(desk.m, desk.m.numbered(first.c_str()));
    same("who looks waits for what is filed", words_of(second), "Pots");
    desk.type("Tulip bulbs");
    same("a change", desk.screen(), "Change: " + first + " Tulip bulbs");
    held_up = true;
    desk.file();
    same("a change, filed", desk.screen(), "Add: " + third + " ");
    std::thread disk([] { Sleep(5500), held_up = false; });
    same("who files waits for what he has filed",
         std::to_string(Record(rcredl(1, desk.m.numbered(first.c_str()))) != nullptr), "1");
    disk.join();
    wait_for_filing(desk.m);
    same("the change", words_of(first), "Tulip bulbs");
    same("between screen and thread anybody could have changed it", std::to_string(was_free), "0");

    // Somebody else holds what changes along: nothing is accepted, and all stays on the screen.
    const DMA taken = desk.m.numbered(second.c_str());
    PWS* const other = CreatePWS(nullptr);
    raise_use(other);
    other->in_wait = 1;
    set_thread_dbcur(1);
    Record theirs(rcredl(1, taken));
    PutPWS(desk.m.pws);
    along = taken;
    desk.type("Spades");
    desk.file();
    same("refused", desk.screen(), "Add: " + third + " Spades");
    open(desk.m, desk.m.numbered(first.c_str()));
    desk.type("Lily bulbs");
    desk.file();
    same("a refused change", desk.screen(), "Change: " + first + " Lily bulbs");
    PutPWS(other);
    theirs.reset();
    PutPWS(desk.m.pws);
    along = 0;
    desk.file();
    wait_for_filing(desk.m);
    same("no longer refused", words_of(first), "Lily bulbs");

    // What could not be written comes back when the screen is empty, with its lock.
    open(desk.m, desk.m.numbered(first.c_str()));
    desk.type("Rose bushes");
    held_up = disk_full = true;
    desk.file();
    desk.type("Rakes");
    held_up = false;
    while (krt_end_read(), !wait_for_filing(desk.m) && disk_full) disk_full = false;
    desk.file();
    same("the next one is filed", words_of(third), "Rakes");
    same("what was not written is back", desk.screen(), "Change: " + first + " Rose bushes");
    same("and not on file", words_of(first), "Lily bulbs");
    desk.file();
    clear(desk.m);
    leave(desk.m);
    same("at the second try", words_of(first), "Rose bushes");
    return faults;
}
