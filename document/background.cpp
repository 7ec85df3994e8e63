// Filing in the background. A thread with a workspace of its own takes over what was typed, the block and the locks,
// and writes the record there. The screen waits only until it is locked and numbered: up to then it may be refused.
#include <condition_variable>
#include <mutex>
#include "background.h"
#include "kept.h"
#include "locked.h"
#include "on_file.h"
#include "unseen.h"
#include "unwritten.h"

namespace document
{

void open_shown(const Kept& m, bool open);  // kept_display.cpp

class Filing
{
public:
    enum State : u8 { starting, given, accepted, done, refused, unwritten };

    Filing(Kept& m, bool is_waited_for) : screen(m.pws), waits(is_waited_for), dbcur(m.dbcur) {}
    ~Filing()
    {
        if (!own) return;
        PutPWS(own);
        copy.reset();  // its records go with it
        fremod(std::exchange(own->screenRCD, nullptr));
        own->screenMMD = nullptr;  // these are the screen's
        std::fill(std::begin(own->pmtrec), std::end(own->pmtrec), nullptr);
        own->maxprompt = 0;
        lower_use(own);
        PutPWS(screen);
    }
    Filing(const Filing&) = delete;
    Filing& operator=(const Filing&) = delete;

    State state() const
    {
        const std::lock_guard guard(turn_);
        return state_;
    }
    // Told within the lock: whoever learns of the end deletes this.
    void enter(State next)
    {
        const std::lock_guard guard(turn_);
        state_ = next;
        turned_.notify_all();
    }
    void wait_until_given() const
    {
        std::unique_lock guard(turn_);
        turned_.wait(guard, [this] { return state_ >= given; });
    }
    void wait_until(State reached) const
    {
        krt_end_read();
        const auto is_there = [&] { return state_ >= reached; };
        std::unique_lock guard(turn_);
        if (turned_.wait_for(guard, std::chrono::seconds(1), is_there)) return;
        guard.unlock();
        message(MSGF_TIMED | MSGF_NOTE, still_filing);
        guard.lock();
        turned_.wait(guard, is_there);
    }

    bool is_soon_done() const
    {
        krt_end_read();
        std::unique_lock guard(turn_);
        turned_.wait_for(guard, std::chrono::milliseconds(250), [&] { return state_ >= done; });
        return state_ == done;
    }

    PWS* const screen;
    const bool waits;
    const u16 dbcur;
    PWS* own = nullptr;
    std::vector<uchar> block;
    std::unique_ptr<Kept> copy;
    DMA locks[2] = {};  // of the record and of what stands beside it
    std::string notice, number, why;
    std::string refusal;            // by a rule that only what is written can break
    std::vector<std::string> told;  // on whatever screen is in front
    bool is_new = false;

private:
    mutable std::mutex turn_;
    mutable std::condition_variable turned_;
    State state_ = starting;
};

namespace
{

// All that the steps of filing ask about a screen, but for its window. The clerk makes it: a thread that did would have
// to be waited for, and then woken again.
void make_seat(void* filing)
{
    Filing& f = *static_cast<Filing*>(filing);
    const PWS& screen = *f.screen;
    PWS& own = *(f.own = CreatePWS(nullptr));
    raise_use(&own);
    cpn(screen.ScreenName, own.ScreenName, 80);
    own.G_dbapl = screen.G_dbapl;
    own.screenMMD = screen.screenMMD;
    own.screenPC = screen.screenPC;
    own.maxprompt = screen.maxprompt;
    std::copy(std::begin(screen.pmtrec), std::end(screen.pmtrec), own.pmtrec);
    own.DatePrompt = screen.DatePrompt;
    own.BaseCurrencyStored = screen.BaseCurrencyStored;
    cpn(screen.G_CurrentCurrency, own.G_CurrentCurrency, 19);
    cpn(screen.G_BaseCurrency, own.G_BaseCurrency, 19);
    for (control_word PWS::*const word : {&PWS::G_1control, &PWS::G_3control, &PWS::G_4control, &PWS::G_5control,
                                          &PWS::G_6control, &PWS::G_7control, &PWS::G_9control, &PWS::G_11control})
        own.*word = (screen.*word).load();
    own.G_prompt = screen.G_prompt;
    own.G_fldlin = screen.G_fldlin;
    own.G_lastkey = screen.G_lastkey;
    own.G_action = screen.G_action;
    own.screenRCD = rctmp();
    rccpy(screen.screenRCD, own.screenRCD);
}

// The record as it stands on file, under the locks that another workspace had. They count one more than its records.
bool hold_after(Kept& m, PWS* owner, const DMA (&locks)[2])
{
    for (const DMA address : locks) krt_take_lock_from(owner, m.dbcur, address);
    return hold(m);
}
void let_go(Kept& m, const DMA (&locks)[2])
{
    for (const DMA address : locks)
        if (address) rcdunlok(m.dbcur, address);
}

size_t end_of_reason(const std::string& text) { return text.find(". Nothing was filed"); }

// Whoever spoke first knows it: the rest only follows from that.
std::string why_unfiled(const Filing& f)
{
    if (!f.refusal.empty()) return f.refusal;
    const auto first = std::ranges::find_if(f.told, [](const auto& text) { return end_of_reason(text) != text.npos; });
    constexpr std::string_view unwritten = document_unwritten;
    if (first == f.told.end() || first->starts_with(unwritten.substr(0, unwritten.find('.'))))
        return krt_why_unwritten();
    return first->substr(0, end_of_reason(*first));
}

void write_in_background(void* given)
{
    Filing& f = *static_cast<Filing*>(given);
    krt_overhear(&f.told);
    const u32 fault = pf_guard(
        [](void* filing) {
            Filing& f = *static_cast<Filing*>(filing);
            f.wait_until_given();
            PutPWS(f.own);
            Kept& m = *f.copy;
            const bool is_held = f.is_new || hold_after(m, f.screen, f.locks);
            const bool is_older = is_held && !f.is_new && m.block.record->MMD_age != m.block.version;
            if (is_older) f.refusal = "This record was changed meanwhile";
            const bool written = is_held && !is_older && write(m, f.notice);
            m.release();
            if (written) let_go(m, f.locks);
            if (!written) f.why = why_unfiled(f);
            if (!f.refusal.empty() && f.state() == Filing::accepted)  // the clerk may have looked away, or left
                message(MSGF_SERIOUS | MSGF_TIMED, with_reason(document_unwritten, f.why).c_str());
            krt_overhear(nullptr);
            f.enter(written ? Filing::done : f.state() == Filing::accepted ? Filing::unwritten : Filing::refused);
        },
        &f, exception_trap);
    if (!fault) return;  // and the screen may have forgotten this filing by now
    krt_overhear(nullptr);
    krt_rollback();      // the log tells where
    f.enter(f.state() == Filing::accepted ? Filing::unwritten : Filing::refused);
}

// What was typed, and the record held for change once more.
void give_back(Kept& m, Filing& f)
{
    kept_static& block = m.block;
    block.address = f.is_new ? 0 : f.locks[0];
    if (f.is_new) return;
    block.locked = hold_after(m, f.own, f.locks);
    let_go(m, f.locks);
    if (!block.locked) block.address = 0;
}

void end_filing(Kept& m) { delete std::exchange(m.block.filing, nullptr); }

}  // namespace

void accept(Kept& m, const std::string& notice)
{
    Filing& f = *m.worker;
    f.notice = notice;
    f.number = std::string(ctext(text_of(m.pmt.p_NO)).line());
    f.enter(Filing::accepted);
}

static void tell_refusal(const std::string& why) { message(MSGF_TIMED, (why + ". Nothing was filed.").c_str()); }

void tell_unfiled(const Kept* m, const std::string& why)
{
    if (m && m->worker)
        m->worker->refusal = why;  // the clerk has another screen than this
    else
        tell_refusal(why);
}

bool file_in_background(Kept& m, bool waits, std::string& notice)
{
    kept_static& block = m.block;
    auto* const f = new Filing(m, waits);
    block.filing = f;
    const u32 fault = pf_guard(make_seat, f, exception_trap);
    PutPWS(m.pws);
    if (fault || !krt_thread(TRACE_FILING, nullptr, write_in_background, f)) {
        end_filing(m);
        return write(m, notice);
    }
    f->is_new = !block.record;
    if (!f->is_new) f->locks[0] = block.address;
    if (const MMD* const beside = m.held_beside()) f->locks[1] = beside->MMD_RCD->RCD_mlDMA;
    // Nobody comes in between: what he changed would be lost.
    for (const DMA address : f->locks)
        if (address) rcdlok(m.dbcur, address);
    if (!f->is_new) block.version = block.record->MMD_age;
    m.release();
    const auto* const bytes = reinterpret_cast<const uchar*>(&block);
    f->block.assign(bytes, bytes + m.kind.background);
    auto& copy = *reinterpret_cast<kept_static*>(f->block.data());
    copy.filing = nullptr;
    f->copy = m.over(f->own, copy);
    f->copy->worker = f;
    f->enter(Filing::given);
    f->wait_until(waits ? Filing::done : Filing::accepted);
    notice = f->notice;
    if (f->state() < Filing::refused) {
        if (f->is_new) set(m.pmt.p_NO, f->number.c_str());  // its paper is asked for by what it is called now
        if (waits) {
            block.address = copy.address;
            end_filing(m);
        }
        return true;
    }
    give_back(m, *f);
    const std::string refusal = f->refusal;
    end_filing(m);
    if (!refusal.empty()) tell_refusal(refusal);  // before the clerk could go on
    return false;
}

bool wait_for_filing(Kept& m)
{
    const Filing* const f = m.block.filing;
    if (!f) return true;
    f->wait_until(Filing::done);
    if (f->state() != Filing::done) return false;
    end_filing(m);
    return true;
}

// Most records are written before the clerk looks up.
bool is_soon_filed(const Kept& m) { return !m.block.filing || m.block.filing->is_soon_done(); }

bool bring_back_unfiled(Kept& m)
{
    kept_static& block = m.block;
    Filing* const f = block.filing;
    if (!f || f->state() != Filing::unwritten || block.record || block.changed) return false;
    rccpy(f->own->screenRCD, m.pws->screenRCD);
    block.typed_on = f->copy->block.typed_on;
    block.agreed_with = f->copy->block.agreed_with;
    m.recall(*f->copy);
    block.version = f->copy->block.version;
    give_back(m, *f);
    const std::string why = f->why;
    for (const std::string& text : f->told)  // it would come over the next filing, which may succeed
        if (end_of_reason(text) != text.npos) krt_tell_no_more(text.c_str());
    end_filing(m);
    block.changed = 1;
    set(m.pmt.p_ATSIGN, block.locked ? "Change:" : "Add:");
    if (block.locked) open_shown(m, false);
    begin_pages(m.pws);
    forget_typed_ahead(m.pws);
    tell_for_sure(with_reason("This record could not be written. File it again.", why));
    return true;
}

void propose_behind_filing(Kept& m)
{
    const Filing* const f = m.block.filing;
    if (!f || !f->is_new || f->state() == Filing::unwritten) return;
    uchar next[102];
    if (follows_counter(text_of(m.pmt.p_NO), f->number.c_str(), next)) set(m.pmt.p_NO, next);
}

}  // namespace document
