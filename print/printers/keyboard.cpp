// The printer form by keyboard: a prompt without text takes the keys, which move a frame over boxes and buttons.
#include "printers.h"

namespace
{

constexpr u32 frame_on = 0x10004, frame_off = 0x10008, edit_there = 0x12004;

bool takes_text(u16 prompt) { return prompt == on_form::description || prompt == on_form::station; }

// Prompts 8 and 9 are edited as text and get no frame, and 0 means no place, so neither has a
// frame to take off.
void leave_frame(const printers_static& p)
{
    if (p.nav_prompt > on_form::station || p.nav_prompt == on_form::all_stations) prompt(frame_off, p.nav_prompt);
}

void frame(PWS* pws, u16 place)
{
    printers_static& p = *pws->ptrs;
    p.nav_prompt = place;
    if (!place) return;
    // The button counts as pressed only while the frame is painted; the state from before is put
    // back right after.
    const u16 pressed = pws->G_lbuttondown.exchange(1);
    prompt(frame_on, place);
    pws->G_lbuttondown = pressed;
    // The keys go on arriving at the typed prompt, whichever place has the frame.
    pws->G_prompt = on_form::typed;
}

struct Letter {
    char letter;
    u16 first, second;  // pressed again, a letter goes to the second
};
// N names no place, so frame() only sets nav_prompt to 0 after paint_button_down() has taken the
// old frame off.
constexpr Letter letters[] = {
    {'B', on_form::bold, 0},
    {'C', on_form::pitch, 0},
    {'D', on_form::last, 0},
    {'F', on_form::fit, 0},
    {'I', on_form::italic, 0},
    {'L', on_form::lines_per_inch, 0},
    {'N', 0, 0},
    {'O', on_form::driver, on_form::leave},
    {'P', on_form::printers, on_form::portrait},
    {'R', on_form::reset, 0},
    {'S', on_form::save, 0},
    {'T', on_form::top, on_form::one_pass},
    {'U', on_form::underline, 0},
};

}  // namespace

void paint_button_up() { prompt(PF_REPAINT, krt_pws()->G_prompt); }

void arrows()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    const i32 by = pws->G_action == EXIT_DOWN || pws->G_action == EXIT_NEXT ? 1 : -1;
    leave_frame(p);
    i32 place = p.nav_prompt;
    // The count ends the search even when no place of the form qualifies.
    for (int tries = 0; tries < 110; ++tries) {
        place += by;
        if (place < 0) place = on_form::last + 1;
        if (place > on_form::last) place = 0;
        if (place >= on_form::all_stations && pws->pmtrec[place] && !(action(u16(place)) & PA_DISPLAY)) break;
    }
    if (takes_text(u16(place))) {
        p.nav_prompt = u16(place);
        pws->G_prompt = u16(place);
        prompt(edit_there, u16(place));
    } else {
        frame(pws, u16(place));
    }
    pws->G_control |= GC_STAY;
}

// Acts on the place in the frame. A button leaves its word in G_arg. A check box turns over only
// while key_press is set, as paint_button_down() does for the space key: bold showing "X" becomes
// empty. Pitch and lines per inch are left out of that.
void set_x()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    const u16 place = p.nav_prompt;
    if (!place) return;
    static constexpr std::pair<u16, const char*> buttons[] = {
        {on_form::all_stations, "OURDIR"}, {on_form::printers, "WINDIR"}, {on_form::driver, "OTHER"},
        {on_form::save, "SAVE"},           {on_form::leave, "QUIT"},      {on_form::reset, "RESET"},
    };
    *pws->G_arg = 0;
    for (const auto& [button, what] : buttons)
        if (button == place) cpn(what, pws->G_arg, 20);
    const bool turns = place == on_form::pitch || place == on_form::lines_per_inch;
    if (!*pws->G_arg && !turns && place > on_form::copies && p.key_press) show(place, is_checked(place) ? "" : "X");
    prompt(PF_REPAINT, place);
    pws->G_prompt = place;
    button_release();
    p.nav_prompt = 0;
}

void paint_button_down()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    leave_frame(p);
    const std::string typed = shown(on_form::typed);
    const char key = typed.empty() ? ' ' : char(std::toupper(uchar(typed[0])));
    show(on_form::typed, "");
    pws->G_control |= GC_STAY;
    if (key == ' ') {
        const u16 place = p.nav_prompt;
        const Keep by_key(p.key_press, u16(1));
        set_x();
        // set_x() ends with nav_prompt at 0. With the place put back, a second space acts on the
        // same box.
        p.nav_prompt = place;
        return;
    }
    if (key >= '0' && key <= '9') {
        // A digit replaces the whole value of the place in the frame, and editing goes on there;
        // without a place it is dropped.
        if (!p.nav_prompt) return;
        show(p.nav_prompt, std::string(1, key));
        pws->G_prompt = p.nav_prompt;
        pws->l_edit = 2;
        pws->G_control |= GC_KEEP_COLUMN;
        return;
    }
    for (const Letter& letter : letters) {
        if (letter.letter != key) continue;
        // The first P goes to printers (11), a P pressed there to portrait (24), and a third one
        // back to 11.
        const u16 place = letter.second && p.nav_prompt == letter.first ? letter.second : letter.first;
        frame(pws, place);
        if (key == 'L' || key == 'T') pws->G_prompt = place;
        return;
    }
}
