// Typing into prompts, and pressing keys, without a window or a keyboard.
#include "desk.h"
#include "platform.h"

namespace document
{

OwnStep::OwnStep() : outside_(krt_begin_step())
{
    krt_end_step(0);
    krt_begin_step();
}

OwnStep::~OwnStep()
{
    krt_end_step(0);
    for (u32 depth = 0; depth < outside_; ++depth) krt_begin_step();
}

// Joined steps end here also when a function ends in a fault: the thread works for others afterwards.
static thread_local char joined;
static void end_joined(void*) { krt_join_steps(false); }

Together::Together()
{
    krt_join_steps(true);
    pf_hold(end_joined, &joined);
}

Together::~Together()
{
    if (has_landed_) return;
    pf_drop(&joined);
    end_joined(nullptr);
    krt_rollback();
}

bool Together::land()
{
    pf_drop(&joined);
    end_joined(nullptr);
    has_landed_ = true;
    return krt_commit() != 0;
}

Desk::Desk(ctext screen) : before_(krt_pws()), own_(nullptr), heard_before_(krt_hearing())
{
    const u16 company = before_->G_dbapl;
    own_ = CreatePWS(nullptr);
    raise_use(own_);
    own_->G_dbapl = company;
    krt_hear(&heard_);
    const OwnStep step;
    is_open_ = krt_open_unseen(own_, screen);
}

Desk::Desk(PWS* shown) : before_(krt_pws()), own_(shown), heard_before_(krt_hearing()), is_open_(true), is_shown_(true)
{
}

Desk::~Desk()
{
    if (is_shown_) return;
    if (is_open_) {
        give_up();
        const OwnStep step;
        krt_close_unseen(own_);
    }
    krt_hear(heard_before_);
    PutPWS(before_);
    lower_use(own_);
}

void Desk::sit_down()
{
    PutPWS(own_);
    if (!is_shown_) krt_hear(&heard_);
    set_thread_dbcur(own_->G_dbapl);
    own_->G_control &= ~(GC_STAY | GC_CHANGED);
    own_->stopfuncs = 0;  // of the key before
}

void Desk::put(u16 prompt, u16 line, ctext value)
{
    sit_down();
    fdputf(nullptr, prompt, line, value);
}

void Desk::enter(u16 prompt, u16 line, ctext value)
{
    sit_down();
    own_->G_prompt = prompt;
    own_->G_fldlin = line;
    cpn(fdget(nullptr, prompt, line), own_->G_old_kout, 2049);
    cpn(value, own_->G_kout, 2049);
    fdputf(nullptr, prompt, line, own_->G_kout);
    own_->G_control |= GC_CHANGED;
    own_->G_action = EXIT_ENTER;
    own_->G_lastkey = KEY_ENTER;
    const Keep touched(own_->l_flag, u16(ED_TOUCHED));  // its user has typed nothing
    const OwnStep step;
    pmt_exec(prompt, line, 0);
    own_->G_prompt = prompt;
    own_->G_fldlin = line;
    own_->G_action = EXIT_ENTER;
    if (own_->G_control & GC_CHANGED) _did_it_change();
    own_->G_control &= ~GC_CHANGED;
}

// A key of another screen: its user may have left the last field there by a click.
static void run_key(PWS* own, u16 key)
{
    own->G_action = own->exit_key = EXIT_KEY;
    own->G_lastkey = key;
    scr_exec(EXIT_KEY);
}

void Desk::run(u16 key)
{
    sit_down();
    run_key(own_, key);
}

void Desk::press(u16 key)
{
    const OwnStep step;
    run(key);
}

void Desk::give_up()
{
    Hearing yes;
    yes.agreed = {"bandon"};  // "Abandon your changes"
    Hearing* const before = krt_hearing();
    sit_down();
    krt_hear(&yes);
    {
        const OwnStep step;
        run_key(own_, KEY_CLEAR);
    }
    krt_hear(before);
}

void Desk::take_out(u16 prompt, u16 line)
{
    sit_down();
    const OwnStep step;
    own_->G_prompt = prompt;
    own_->G_fldlin = line;
    krt_take_line_out(own_);
}

// Who was refused has written nothing: what should have come along goes, too.
bool Desk::carries_out(u16 key, const std::function<bool()>& along)
{
    const OwnStep step;
    const u32 commits = krt_commits();
    if (!along || along()) run(key);
    const bool done = krt_commits() != commits;
    if (!done) krt_rollback();
    return done;
}

bool Desk::file(const std::function<bool()>& along) { return carries_out(KEY_FILE, along); }

bool Desk::end(char how, const std::function<bool()>& along)
{
    const Keep choice(heard_.choice, how);
    return carries_out(KEY_DELETE, along);
}

bool at_screen(PWS* shown, const std::function<void(Desk&)>& work)
{
    return krt_at_screen(shown, [&] {
        Desk desk(shown);
        work(desk);
    });
}

u16 Desk::labelled(ctext label) const
{
    PutPWS(own_);
    const WithBits quiet(own_->G_5control, GC5_QUIET_LABELS);
    return pmtlbl(label);
}

std::string Desk::text(u16 prompt, u16 line) const
{
    PutPWS(own_);
    return std::string(ctext(fdget(nullptr, prompt, line)).line());
}

DMA Desk::link(u16 prompt, u16 line) const
{
    PutPWS(own_);
    return rlget(nullptr, prompt, line);
}

}  // namespace document
