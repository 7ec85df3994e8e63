// Starting and leaving a screen, and its hand-over with the screen that opened it.
#include "document.h"
#include "unseen.h"
#include "waiting_events.h"

GBL* gbl = KRT_get_global();  // no load routine: nothing is exported by number here

namespace document
{

bool may(const Right& right, int bits) { return has_right(right, bits); }

bool holds(const Right& right, int bits)
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    return may(right, bits);
}

bool may_start(PWS* pws, const Right& right, int bits)
{
    const bool allowed = holds(right, bits);
    if (allowed && hndl(nullptr, 0)) return true;
    if (!allowed) {  // a notice that goes by itself would go with the screen, which has no window before it is painted
        scrndspl(7);
        pws->G_1control |= GC1_START_REFUSED;
        message(MSGF_NOTE | MSGF_LOG, why_refused());
    }
    pws->G_control |= GC_LEAVE;
    pws->G_1control |= GC1_START_REFUSED;
    return false;
}

void map_head(screen_pmt& prompts)
{
    static constexpr LabelOf<screen_pmt> labels[] = {{"!", &screen_pmt::p_BANG},
                                                     {"@D", &screen_pmt::p_DATE},
                                                     {"@T", &screen_pmt::p_TIME},
                                                     {"@", &screen_pmt::p_ATSIGN},
                                                     {"#M", &screen_pmt::p_MULTICUR}};
    map_labels(prompts, labels);
}

void map_user_fields(char mark, u16 (&prompts)[10])
{
    const WithBits quiet(krt_pws()->G_5control, GC5_QUIET_LABELS);
    for (u16 d = 0; d < 10; ++d) {
        const char label[] = {mark, char('0' + d), 0};
        prompts[d] = pmtlbl(label);
    }
}

void show_head(const screen_pmt& prompts, ctext header, ctext currency)
{
    set(prompts.p_BANG, header);
    set(prompts.p_DATE, stodt2000(gbl->G_sys_date));
    set(prompts.p_TIME, string_time());
    set(prompts.p_MULTICUR, currency);
}

DMA handed_record(PWS* pws, ctext file)
{
    PWS* parent = pws->parentPWS;
    const DMA address = parent ? parent->G_SuperEditDMA.exchange(0) : 0;
    return address && IsFromFile(address, nullptr, file) ? address : 0;
}

void HotPrint::keep(const PWS* pws)
{
    cpn(pws->s_hot_print, from, 99);
    cpn(pws->e_hot_print, to, 99);
    type = pws->hot_print_type;
    kept = true;
}

void HotPrint::put_back(PWS* pws)
{
    pws->s_hot_print[0] = pws->e_hot_print[0] = 0;
    if (kept) {
        cpn(from, pws->s_hot_print, 99);
        cpn(to, pws->e_hot_print, 99);
        pws->hot_print_type = type;
    }
    kept = false;
}

// The upper byte of a type is the file: the number of a check is no invoice. Without a number it has no paper yet.
void set_hot_print(PWS* pws, ctext text, u16 type, u16 file)
{
    cpn(text, pws->s_hot_print, 99);
    cpn(text, pws->e_hot_print, 99);
    pws->hot_print_type = type ? u16(type | file << 8) : u16(0);
}

// Who files and types on means an empty screen. He would turn the record that stays there into the next one.
void forget_typed_ahead(PWS* pws)
{
    if (pws->G_2control & GC2_CLOSE_ASKED) return;
    take_typed_ahead(pws);
    take_what_waited(pws);
}

void tell_for_sure(const std::string& what)
{
    PWS* pws = krt_pws();
    u32 closing = 0;
    do {  // the key that closes the window would take the box away before anybody has read it
        reset_ctrlc();
        closing |= pws->G_2control.fetch_and(~GC2_CLOSE_ASKED) & GC2_CLOSE_ASKED;
        message(MSGF_NOTE | MSGF_LOG, what.c_str());
    } while (gbl->quit == 1 && pws->G_2control & GC2_CLOSE_ASKED);
    pws->G_2control |= closing;
}

// A program that drives the screen means what it does. One that works unseen hears the questions.
static bool answers_itself(const PWS* pws) { return pws->G_auto_mode && !krt_hearing(); }

bool user_agrees(ctext question)
{
    if (answers_itself(krt_pws())) return true;
    redisplay();  // what was typed last has changed sums about which he is asked
    return noyes(MSGF_BOX | MSGF_QUESTION, question) & 0xFF;
}

bool user_abandons() { return user_abandons(MSGF_BOX, "Abandon your changes"); }

bool user_abandons(u32 flags, ctext question, u16 row, u16 col)
{
    PWS* pws = krt_pws();
    if (answers_itself(pws)) return true;
    const u32 closing = pws->G_2control & GC2_CLOSE_ASKED;  // the question must be answerable while the window closes
    pws->G_2control &= ~GC2_CLOSE_ASKED;
    const bool yes = noyes(flags, question, row, col) & 0xFF;
    if (yes)
        pws->G_2control |= closing;
    else
        gbl->quit = 0;
    return yes;
}

// Keys that lead away pass by the lookup of what was typed last.
// Who stays after all would file what stood there before.
bool user_leaves(PWS* pws, const std::function<void(u16 prompt)>& look_up, const std::function<bool()>& agrees)
{
    const bool passed_by = pws->G_control & GC_CHANGED && (leads_elsewhere(pws) || pws->G_action == EXIT_ESC);
    if (agrees ? agrees() : user_abandons()) return true;
    if (!passed_by || !look_up) return false;
    cpn(text_of(pws->G_prompt, pws->G_fldlin), pws->G_kout, 2049);
    const Keep action(pws->G_action, u16(EXIT_ENTER));  // afterwards the cursor stays where it is
    const Keep key(pws->G_lastkey, i16(0));
    gbl->G_rckav = RES_CHANGED;
    look_up(pws->G_prompt);
    return false;
}

void leave_screen(PWS* pws)
{
    pws->G_control |= GC_LEAVE;
    PWS* const parent = pws->parentPWS;
    if (!parent) return;
    parent->G_SuperEditLine = parent->G_SuperEditPrompt = 0;
    parent->RedisplayScreen = 1;  // what it shows may follow from what was filed here
}

namespace
{

// The parent's texts may only be written while it waits for a key or a screen. Not for ever: the user may have gone
// back to it and left it with a question or a list.
class WhileWaiting
{
public:
    explicit WhileWaiting(PWS* other) : other_(other)
    {
        constexpr u32 patience = 2000;
        for (const u32 start = timeGetTime(); timeGetTime() - start < patience; pause_ms(1)) {
            while (pf_lock_try(&other->hand_lock) & 1) pause_ms(1);
            if ((waits_ = other->in_wait || gbl->quit == 3)) return;
            pf_lock_free(&other->hand_lock);
            if (other->G_8control & GC8_QUESTION_WAITS) return;
        }
    }
    ~WhileWaiting()
    {
        if (waits_) pf_lock_free(&other_->hand_lock);
    }
    explicit operator bool() const { return waits_; }

private:
    PWS* other_;
    bool waits_ = false;
};

}  // namespace

bool opener_waits(const PWS* pws)
{
    const PWS* const parent = pws->parentPWS;
    const u16 prompt_number = parent ? parent->G_SuperEditPrompt : u16(0);
    return prompt_number && prompt_number == parent->G_prompt && parent->G_SuperEditLine == parent->G_fldlin;
}

bool hand_back(PWS* pws, ctext text, DMA address, u16 behind)
{
    PWS* parent = pws->parentPWS;
    if (!address || !opener_waits(pws)) return false;
    const u16 prompt_number = parent->G_SuperEditPrompt;
    const WhileWaiting waiting(parent);
    if (!waiting) return false;
    const u16 links = u16(prompt_number + behind);
    if (!rlget(parent_screen, links, parent->G_fldlin)) {
        uchar shown[2050];
        cpn(text, shown, 2049);
        cpn(shown, parent->G_kout, 2049);
        fdput(parent_screen, prompt_number, parent->G_fldlin, shown);
        rlput(parent_screen, links, parent->G_fldlin, address);
        parent->G_SuperEditDMA = address;
        PutPWS(parent);
        prompt(PF_CURRENT, prompt_number);
        PutPWS(pws);
        parent->G_control |= GC_CHANGED;
    }
    return true;
}

bool wants_copy(PWS* pws)
{
    if (pws->G_lastkey != KEY_FILE_COPY) return false;
    const Keep called_up(pws->G_lastkey, i16(0));  // he has, and may have answered it: it isn't what filing asks
    return noyes(MSGF_PLACED | MSGF_BOX | MSGF_QUESTION, "Copy this record", 10, 20) & 0xFF;
}

void cursor_after_filing(PWS* pws, u16 prompt_number)
{
    pws->G_control &= ~GC_STAY;
    pws->G_5control |= GC5_JUST_FILED;
    pws->G_prompt = prompt_number;
    pws->G_fldlin = 1;
    pws->G_drag_prompt = pws->G_locked_in_field = 0;  // nothing stays selected where the cursor was
    pws->G_drag_x1 = 0;
}

void VoidMark::put(PWS* pws, bool on) const
{
    if (on) {
        is_void = 1;
        pws->scr_idle = 1;
        pws->G_10control |= GC10_INPUT_SEEN;
        return;
    }
    if (!std::exchange(is_void, u16(0)) || !std::exchange(is_painted, u16(0))) return;
    vanish(i16(prompt), 1);
    ::prompt(PF_SCREEN, 0);  // it lay over many others
    if (pws->G_prompt) ::prompt(PF_CURRENT | PF_GROUP, pws->G_prompt);
}

void VoidMark::paint(PWS* pws) const
{
    control_word& painting = pws->G_10control;
    if (!is_void) {
        pws->scr_idle = 0;  // nobody is woken for nothing
        return;
    }
    if (!(painting & GC10_INPUT_SEEN)) return;
    painting |= GC10_STRIP_REVEAL;  // over the screen as it is without the mark, else it gets darker each time
    ::prompt(PF_SHOW, prompt);
    painting &= ~(GC10_STRIP_REVEAL | GC10_INPUT_SEEN);
    if (prompt_c* const mark = pws->pmtrec[prompt]) mark->vanished = 1;  // other paintings leave it out
    is_painted = 1;
}

}  // namespace document
