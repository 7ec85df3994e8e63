#include "run.h"
#include "entries.h"
#include "printing.h"
#include <set>

namespace partners
{

namespace
{

i32 at_work;  // given back also after a fault

struct Begun {  // every run and its workspace, for the functions of their popups
    i32 word = 0;
    std::vector<Run*> runs;
};
Begun begun;

class Listed
{
public:
    explicit Listed(Run& run) : run_(run)
    {
        const LockWord lock(begun.word);
        begun.runs.push_back(&run);
    }
    ~Listed()
    {
        const LockWord lock(begun.word);
        std::erase(begun.runs, &run_);
    }
    Listed(const Listed&) = delete;
    Listed& operator=(const Listed&) = delete;

private:
    Run& run_;
};

struct Started {  // listed from the moment in which it is begun: its thread may come a while later
    std::unique_ptr<Run> run;
    Listed listed{*run};
};

void run_on_thread(void* given)
{
    const PWS* const own = krt_pws();
    const auto work = [](void* begun_now) {
        const std::unique_ptr<Started> started(static_cast<Started*>(begun_now));
        started->run->work();
        krt_commit();
    };
    pf_guard(work, given, exception_trap);
    const LockWord lock(begun.word);  // a fault runs no destructors, and no order would be offered any more
    std::erase_if(begun.runs, [own](const Run* run) { return run->own == own; });
}

}  // namespace

void begin(std::unique_ptr<Run> run)
{
    run->asked_by = krt_pws();
    run->dbcur = get_thread_dbcur();
    run->own = CreatePWS(nullptr);
    run->own->G_dbapl = run->dbcur;
    prepare_thread_screen(run->own);
    PutPWS(run->asked_by);
    PWS* const own = run->own;
    std::unique_ptr<Started> started(new Started{std::move(run)});
    if (krt_thread(TRACE_PROGRAM, own, run_on_thread, started.get()))
        started.release();
    else
        message(MSGF_WARNING, "This can't be started now.");
}

bool is_any_under_way()
{
    const LockWord lock(begun.word);
    return !begun.runs.empty();
}

namespace
{
i32 under_way_lock;
std::set<std::string> under_way;
}  // namespace

std::unique_ptr<UnderWay> UnderWay::begin(const std::string& what)
{
    const LockWord lock(under_way_lock);
    return std::unique_ptr<UnderWay>(under_way.insert(what).second ? new UnderWay(what) : nullptr);
}

std::unique_ptr<UnderWay> UnderWay::by_key(const std::string& what)
{
    auto once = begin(what);
    if (!once) message(MSGF_NOTE | MSGF_TIMED, "This has begun already. What it asks stands among the open screens.");
    return once;
}

std::string filed_number()
{
    std::string number(ctext(krt_pws()->s_hot_print).line());
    if (number.empty()) message(MSGF_NOTE | MSGF_TIMED, "File it first, or choose one that is on file");
    return number;
}

std::string number_as_shown()
{
    if (!shows_unfiled(krt_pws())) return filed_number();
    message(MSGF_NOTE | MSGF_TIMED, "File it first, or choose one that is on file");
    return {};
}

UnderWay::~UnderWay()
{
    const LockWord lock(under_way_lock);
    under_way.erase(what_);
}

void Run::open_popup(const char* name)
{
    krt_commit();
    const Turn::GivenBack to_others;
    screen(SCREEN_BY_NAME | SCREEN_WAIT, 1, 0, name);
    PutPWS(own);
}

PWS* Run::open_for_user(const char* name)
{
    constexpr u32 patience = 10000;
    krt_commit();
    own->childPWS = nullptr;
    screen(SCREEN_BY_NAME, 1, 0, name);
    PutPWS(own);
    for (const u32 start = timeGetTime(); timeGetTime() - start < patience && gbl->quit != 3; pause_ms(5)) {
        PWS* const shown = own->childPWS;
        if (shown && shown->app_handle && shown->G_10control & GC10_READY) return shown;
    }
    return nullptr;
}

// ---- What a run tells and asks stands in a popup: boxes need a window

namespace
{
struct Asked {
    PWS* opener;
    const std::function<void()>* work;
};
std::vector<Asked> asked;  // under begun.word
}  // namespace

void in_popup(const std::function<void()>& work, const char* frame)
{
    PWS* const own = krt_pws();
    {
        const LockWord lock(begun.word);
        asked.push_back({own, &work});
    }
    krt_commit();
    const Turn::GivenBack to_others;
    screen(SCREEN_BY_NAME | SCREEN_WAIT, 1, 0, frame);
    PutPWS(own);
    const LockWord lock(begun.word);
    std::erase_if(asked, [own](const Asked& a) { return a.opener == own; });
}

bool agrees(const std::string& question)
{
    const bool is_short = question.size() <= 160 && std::ranges::count(question, '\r') <= 5;
    bool yes = false;
    in_popup([&] { yes = noyes(MSGF_BOX | MSGF_QUESTION, question.c_str()) & 0xFF; },
             is_short ? "dvn_ask" : "dvn_note");
    return yes;
}

void popup_work()
{
    PWS* const pws = krt_pws();
    const std::function<void()>* work = nullptr;
    {
        const LockWord lock(begun.word);
        for (const Asked& a : asked)
            if (a.opener == pws->parentPWS) work = a.work;
    }
    if (work) (*work)();
    pws->G_control |= GC_LEAVE;
}

bool file_asking(document::Desk& desk, const std::string& what, const std::function<bool()>& along)
{
    for (;;) {
        desk.refused();
        if (desk.file(along)) return true;
        const std::string question = desk.refused();
        if (question.empty() || !agrees(what + ":\r" + question)) return false;
        desk.agree_to(question.c_str());
    }
}

// Each yes begins it anew.
static bool asking(document::Desk& desk, const std::string& what, const std::function<bool()>& attempt)
{
    for (;;) {
        desk.refused();
        if (attempt()) return true;
        const std::string question = desk.refused();
        if (question.empty() || !agrees(what + ":\r" + question)) return false;
        desk.agree_to(question.c_str());
        desk.give_up();
    }
}

bool replace_asking(document::Desk& desk, const std::string& what, const std::function<bool()>& work)
{
    return asking(desk, what, [&] {
        document::Together all;
        return work() && all.land();
    });
}

bool rehearse_asking(document::Desk& desk, const std::string& what, const std::function<bool()>& work)
{
    return asking(desk, what, [&] {
        const document::Together nothing_lands;
        return work();
    });
}

Run* find_run_of_popup()
{
    const PWS* const opener = krt_pws()->parentPWS;
    const LockWord lock(begun.word);
    const auto run = std::find_if(begun.runs.begin(), begun.runs.end(), [opener](Run* r) { return r->own == opener; });
    return opener && run != begun.runs.end() ? *run : nullptr;
}

static thread_local bool is_our_turn;

void Turn::begin()
{
    while (pf_lock_try(&at_work) & 1) {
        if (gbl->quit == 3) break;
        pause_ms(10);
    }
    is_our_turn = true;
}

void Turn::end()
{
    is_our_turn = false;
    pf_lock_free(&at_work);
}

Turn::GivenBack::GivenBack() : was_ours_(is_our_turn)
{
    if (was_ours_) end();
}
Turn::GivenBack::~GivenBack()
{
    if (was_ours_) begin();
}

bool is_somebody_at_work() { return std::atomic_ref(at_work).load() & 1; }

}  // namespace partners
