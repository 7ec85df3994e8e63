// An installation changes screens without touching their records: a second record of the same name says, prompt by
// prompt, what is different there. It is merged into the screen in memory before the prompts are built.
#include "internal.h"
#include "rec/dd.h"
#include "rec/modification.h"

namespace mod = rec::modification;
namespace scr = rec::screen;

static constexpr struct {
    i32 field;
    u64 bits;
} switches[] = {
    {mod::set_passed, PA_SKIP},        {mod::set_read_only, PA_READ_ONLY},
    {mod::set_display, PA_DISPLAY},    {mod::set_required, PA_REQUIRED},
    {mod::set_vanished, PA_VANISHED},  {mod::set_help, PA_HELP},
    {mod::set_list, PA_LISTBOX},       {mod::set_auto_list, PA_LISTBOX | PA_OPENS_LIST},
    {mod::set_upper, PA_UPPER},        {mod::set_fixed, PAH_FIGURE},
    {mod::set_password, PAH_PASSWORD},
};

// A text put in place of one of the screen's, and a second number that moves along when it is not 0.
static constexpr struct {
    i32 field, target, along;
} texts[] = {
    {mod::caption, scr::caption, 0},
    {mod::preset, scr::preset, 0},
    {mod::help, scr::help, 0},
    {mod::help_y, scr::help_y, 0},
    {mod::help_x, scr::help_x, 0},
    {mod::caption_y, scr::caption_y, 0},
    {mod::caption_x, scr::caption_x, 0},
    {mod::caption_w, scr::caption_w, 0},
    {mod::caption_d, scr::caption_d, 0},
    {mod::value_y, scr::value_y, scr::big_value_y},
    {mod::value_x, scr::value_x, scr::big_value_x},
    {mod::value_w, scr::value_w, scr::text_width},
    {mod::value_d, scr::value_d, scr::big_value_d},
    {mod::page, scr::page, 0},
};

static MMD* modifications_of(const PWS* pws, ctext name)
{
    struct {
        uchar name[30];
        u16 kind;
        uchar rest[32];
    } key{};
    uchar wanted[100];
    cpn(name, wanted, 79);
    keytext(wanted, key.name, sizeof key.name);
    key.kind = rec::dd::k_modification;
    const auto asked = key;
    MMD* index = gbl->db_ix1[pws->G_dbapl];
    const DMA address = index ? ixbest(pws->G_dbapl, index, &key) : 0;
    const bool found = address && !cmpbuf(key.name, asked.name, sizeof key.name) && key.kind == asked.kind;
    return found ? rcred(pws->G_dbapl, address) : nullptr;
}

static u64 switched(u64 action, MMD* changes, u16 line)
{
    u64 on = 0, off = 0;  // two columns may speak of one bit: a list, but not one that opens by itself
    for (const auto& s : switches) {
        const uchar answer = *fdget(changes, s.field, line);
        if (answer == 'Y') on |= s.bits;
        if (answer == 'N') off |= s.bits;
    }
    return (action & ~off) | on;
}

// A prompt that becomes a list box needs room for the button at the right of its text.
static void make_room_for_button(MMD* screen, u16 prompt)
{
    const uchar* margin = fdget(screen, scr::value_right, prompt);
    const i32 now = has_words(margin) ? sbtos(margin) : 4;
    const i32 wanted = now <= 3 ? now + 12 : std::max(now, 14);
    fdput(screen, scr::value_right, prompt, sstob(i16(wanted)));
    if (const i32 width = sbtos(fdget(screen, scr::text_width, prompt)); width && wanted != now)
        fdput(screen, scr::text_width, prompt, sstob(i16(std::max(width - (wanted - now), 0))));
}

// A firm's own field is hidden until it has a name; the first one brings the keys that lead there and back.
static bool names_own_field(MMD* screen, MMD* changes, u16 line)
{
    const uchar* label = fdget(changes, mod::label, line);
    if (label[0] != '#' || !std::isdigit(label[1]) || !has_words(fdget(changes, mod::caption, line))) return false;
    for (const char* way : {"#+", "#-"})
        if (const u16 key = prompt_with_label(screen, way))
            fdput(screen, scr::action, key, sdtob(s8btd(fdget(screen, scr::action, key)) & ~i64(PA_VANISHED)));
    return true;
}

static void change_action(MMD* screen, MMD* changes, u16 line, u16 prompt)
{
    const u64 before = u64(s8btd(fdget(screen, scr::action, prompt)));
    const u64 shown = names_own_field(screen, changes, line) ? before & ~u64(PA_VANISHED) : before;
    const u64 after = switched(shown, changes, line);
    if (after & PA_VANISHED) fdput(screen, scr::page, prompt, "");
    if ((after & PA_LISTBOX) && !(before & PA_LISTBOX) && !(after & PA_OPENS_LIST))
        make_room_for_button(screen, prompt);
    fdput(screen, scr::action, prompt, sdtob(i64(after)));
}

static void move_along(MMD* screen, i32 field, u16 prompt, i32 by)
{
    if (const i32 value = sbtos(fdget(screen, field, prompt))) fdput(screen, field, prompt, sstob(i16(value + by)));
}

static void change_texts(MMD* screen, MMD* changes, u16 line, u16 prompt)
{
    for (const auto& t : texts) {
        const uchar* text = fdget(changes, t.field, line);
        if (!has_words(text)) continue;
        if (t.field == mod::preset && (!cmpbc(text, "[#", 2) || (len(text) >= 3 && text[2] == ']'))) continue;
        if (t.along) move_along(screen, t.along, prompt, sbtos(text) - sbtos(fdget(screen, t.target, prompt)));
        fdputf(screen, t.target, prompt, text);
        if (t.field == mod::caption) {
            fdput(screen, scr::caption_cx, prompt, "0");
            fdput(screen, scr::caption_cy, prompt, "0");
        }
    }
}

static void change_next(MMD* screen, MMD* changes, u16 line, u16 prompt)
{
    const uchar* label = fdget(changes, mod::next_label, line);
    const u16 next = has_words(label) ? prompt_with_label(screen, label) : 0;
    if (!next) return;
    fdput(screen, scr::next, prompt, sstob(i16(next)));
    if (line == 1) fixput(screen, scr::start, next);
}

void load_screen_mods(ctext name)
{
    PWS* pws = krt_pws();
    if (!pws->screenMMD) return;
    const Record changes(modifications_of(pws, name));
    if (!changes) return;
    stretch_lists(pws, pws->screenMMD, 0);  // places are told for the screen as it was laid out
    WithBits quiet(pws->G_control, GC_QUIET);
    const u16 last = fdlin(changes, mod::label);
    for (u16 line = 1; line <= last; ++line) {
        const uchar* label = fdget(changes, mod::label, line);
        const u16 prompt = has_words(label) ? prompt_with_label(pws->screenMMD, label) : 0;
        if (!prompt) continue;
        change_action(pws->screenMMD, changes, line, prompt);
        change_texts(pws->screenMMD, changes, line, prompt);
        change_next(pws->screenMMD, changes, line, prompt);
    }
}
