// Printing after filing: the form runs on a thread of its own, and its keys are typed for it.
#include "printing.h"
#include "keyentry.h"
#include "natives.h"
#include "programs.h"
#include "screen.h"
#include "waiting_events.h"

namespace
{

constexpr u32 patience = 30'000;  // ms without a sign of life

// Esc breaks off. F9 is meant for the screen that has filed: it leaves when the paper is there.
bool take_break(PWS* pws)
{
    if (!pws->inps->break_esc.exchange(0) || pws->G_auto_mode) return false;
    const LockWord lock(pws->key_lock);
    for (u16 n = pws->kput_ptr; n-- > 0;)
        if (pws->kchar_buf[n] == KEY_ESC) remove_event(pws, n);
    return true;
}

// While a message or a question stands on the form's screen, it is up to its user.
template <class Condition>
bool wait_until(PWS* form, Condition holds)
{
    PWS* const pws = krt_pws();
    for (u32 since = timeGetTime(); !holds(); pause_ms(1)) {
        if (KRT_get_global()->quit == 3) return false;
        if (take_break(pws)) {  // nobody waits for the form any more
            form->G_2control |= GC2_CLOSE_ASKED;
            return false;
        }
        if (form->G_8control & GC8_QUESTION_WAITS || form->G_hlpmsgMMD) since = timeGetTime();
        if (timeGetTime() - since > patience) return false;
    }
    return true;
}

// The form waits for its first key meanwhile.
void fill_in(PWS* form, const std::vector<FormValue>& values)
{
    PWS* const own = krt_pws();
    PutPWS(form);
    for (const FormValue& value : values)
        if (ctext(fdget(nullptr, value.prompt, value.line)).line() != value.text)
            fdputf(nullptr, value.prompt, value.line, value.text.c_str());
    PutPWS(own);
}

std::shared_ptr<Outcome> print(ctext form, const std::vector<FormValue>& values, const std::string& destination)
{
    PWS* pws = krt_pws();
    cpn(form, pws->G_arg, 99);
    take_break(pws);  // an earlier one
    std::shared_ptr<Outcome> outcome;
    {
        const Keep range(pws->hot_print_type, u16(pws->hot_print_type | of_any_file));  // meant for this very form
        outcome = start_run(pws, true);
    }
    PWS* const child = pws->childPWS;
    if (!outcome || !child) return nullptr;
    const InUse alive(child);
    const auto has = [child](u32 bit) { return [child, bit] { return (child->G_10control & bit) != 0; }; };
    const auto is_gone = [&] { return outcome->has_ended.load(); };
    if (!wait_until(child, [&] { return has(GC10_READY)() || is_gone(); })) return nullptr;
    if (is_gone()) return outcome;  // it asks for nothing
    child->G_10control &= ~GC10_PRINT_ENDED;
    fill_in(child, values);
    outcome->destination = destination;
    queue_event(child, KEY_PRINT);
    wait_until(child, [&] { return has(GC10_PRINT_ENDED)() || is_gone(); });
    queue_event(child, KEY_QUIT);
    wait_until(child, is_gone);
    return outcome;
}

}  // namespace

bool shows_unfiled(PWS* screen)
{
    PWS* const before = krt_pws();
    PutPWS(screen);
    bool is_unfiled;
    {
        const WithBits quiet(screen->G_control, GC_QUIET);
        const u16 mode = pmtlbl("@");
        const uchar* const told = mode > 1 ? fdget(nullptr, mode, 1) : nullptr;
        const bool is_typing = screen->G_control & GC_CHANGED;  // and the key has passed by what he typed
        is_unfiled = told && (!cmpbn(told, "Change:") || (is_typing && !cmpbn(told, "Select:")));
    }
    PutPWS(before);
    return is_unfiled;
}

bool prints_as_filed(PWS* screen)
{
    return !shows_unfiled(screen) ||
           noyes(MSGF_BOX | MSGF_QUESTION, "Your changes are not filed yet. Go on without them") & 0xFF;
}

bool print_form(ctext form, ctext answers)
{
    constexpr u16 first_question = 36;  // behind the range
    std::vector<FormValue> values;
    for (const char answer : answers.line())
        values.push_back({u16(first_question + values.size()), 1, std::string(1, answer)});
    const auto outcome = print(form, values, {});
    return outcome && outcome->is_on_paper;
}

bool print_form_with(ctext form, const std::vector<FormValue>& values, const std::string& destination)
{
    const auto outcome = print(form, values, destination);
    return outcome && (destination.empty() ? outcome->is_on_paper : outcome->is_whole);
}
