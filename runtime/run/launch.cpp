// The screen that asks for a report's limits before it runs.
#include "accounting.h"
#include "natives.h"
#include "rec/screen.h"
#include "screen.h"

namespace f = rec::screen;

namespace
{

// Builds the screen of launch prompts inside the record of the screen in use, whose fields hold
// one line for each prompt. A call of put_screen_prompt fills one such line; put_launch_prompt
// brings plain texts into the same form first. A negative number marks the last prompt and leads
// on to put_launch_keys, which has to come after all others: it measures the prompts for the
// frame, cuts off the lines behind them, writes the key functions and has the screen arrays built
// anew from the finished record.
constexpr u16 title_prompt = 3, printer_prompt = 8, frame = 32, first_prompt = 33;
constexpr u32 whole_screen = 7;

// Where the texts of put_scr_pmt go, in their order.
constexpr int places[] = {f::caption_y,  f::caption_x,    f::caption_w,  f::caption_d, f::caption,
                          f::value_y,    f::value_x,      f::value_w,    f::value_d,   f::picture,
                          f::text_width, f::caption_attr, f::value_attr, f::action,    f::allowed,
                          f::preset,     f::help_y,       f::help_x,     f::help};

i32 number(MMD* record, int field, u16 line) { return sbtol(fdget(record, field, line)); }

void put_number(MMD* record, int field, u16 line, i64 value)
{
    fdputf(record, field, line, std::to_string(value).c_str());
}

// Around all launch prompts, half an inch from them.
void put_frame(MMD* record, u16 last)
{
    constexpr i32 margin = 25;
    i32 top = INT32_MAX, left = INT32_MAX, bottom = 0, right = 0;
    constexpr int boxes[][4] = {{f::caption_y, f::caption_x, f::caption_d, f::caption_w},
                                {f::value_y, f::value_x, f::value_d, f::value_w}};
    for (u16 prompt_no = first_prompt; prompt_no <= last; ++prompt_no)
        for (const auto& [y, x, d, w] : boxes) {
            // A box without width shows nothing and must not stretch the frame. Captions and
            // values are measured apart, since either may be absent.
            if (!number(record, w, prompt_no)) continue;
            top = std::min(top, number(record, y, prompt_no));
            left = std::min(left, number(record, x, prompt_no));
            bottom = std::max(bottom, number(record, y, prompt_no) + number(record, d, prompt_no));
            right = std::max(right, number(record, x, prompt_no) + number(record, w, prompt_no));
        }
    // No box had a width, so top and left still hold INT32_MAX and the frame stays as it was.
    if (!right) return;
    // The margin counts on both sides. A single caption at y 150, x 60, 320 wide and 18 deep gets
    // a frame at y 125, x 35, 370 wide and 68 deep.
    put_number(record, f::caption_y, frame, top - margin);
    put_number(record, f::caption_x, frame, left - margin);
    put_number(record, f::caption_d, frame, bottom - top + 2 * margin);
    put_number(record, f::caption_w, frame, right - left + 2 * margin);
    put_number(record, f::action, frame, PA_DISPLAY);
    fdputf(record, f::page, frame, "1");  // on the next page it would lie over the report
}

void remove_prompts_behind(MMD* record, u16 last)
{
    const auto prompts = [record] { return std::max(fdlin(record, f::caption), fdlin(record, f::picture)); };
    for (u16 surplus = prompts(); surplus > last; --surplus)
        for (i32 field = f::caption; field <= f::vanished; ++field) fddel(record, field, u16(last + 1));
}

void put_functions(MMD* record, const std::vector<std::string>& written)
{
    // The six fields are parallel lists: one function has the same line number in each of them.
    // They are emptied first, so that a shorter list leaves no old functions at its end.
    for (const int field : {f::function_text, f::sources, f::tiles, f::entries, f::args, f::whens})
        fdput(record, field, 0, "");
    u16 line = 0;
    for (const std::string& text : written) {
        u16 source = 0;
        i16 tile = 0;
        u32 entry = 0, when = 0;
        uchar argument[100] = {};
        // A text that does not resolve takes no line, which keeps the lists free of gaps. line
        // therefore counts what was accepted, not what was written.
        if (!func_resolve(text.c_str(), &source, &tile, &entry, &when, argument, 0, 0)) continue;
        ++line;
        fdputf(record, f::function_text, line, text.c_str());
        put_number(record, f::sources, line, source);
        put_number(record, f::tiles, line, tile);
        put_number(record, f::entries, line, entry);
        put_number(record, f::whens, line, when);
        fdputf(record, f::args, line, argument);
    }
    loadscrfuncs(record);
}

}  // namespace

void put_screen_title(ctext title)
{
    PWS* pws = krt_pws();
    if (!pws->screenMMD) return;
    // The title goes to two places: into the screen's record as the preset of its prompt, and into
    // the prompt's present value.
    fdputf(pws->screenMMD, f::preset, title_prompt, title);
    fdputf(nullptr, title_prompt, 1, title);
    set_menu_text(title);
}

// The designer of a report looks at its prompts before there is a program.
void put_launch_prompt(i32 number, const char* const* texts)
{
    // Slot 0 carries the number and the texts follow in the order of places. The caller must pass
    // as many texts as places has entries, none of them null, because strlen reads each one; an
    // empty text stands for nothing.
    Value values[std::size(places) + 1] = {};
    values[0].number.whole = number;
    for (size_t i = 0; i < std::size(places); ++i) {
        values[i + 1].text = texts[i];
        values[i + 1].size = u32(std::strlen(texts[i]));
    }
    put_screen_prompt(values, u32(std::size(values)));
}

void put_screen_prompt(const Value* values, u32 count)
{
    PWS* pws = krt_pws();
    MMD* record = pws->screenMMD;
    const i64 number = values[0].number.whole;
    // The sign only says whether this is the last prompt: -35 fills prompt 35 and then calls
    // put_launch_keys(35). Numbers below 33 belong to the template and the frame and are refused.
    const u16 prompt_no = u16(std::abs(number));
    if (!record || prompt_no < first_prompt || prompt_no > 510) return;
    // Emptied first, because a call may bring fewer texts than places and would otherwise leave
    // attributes from an earlier use of this prompt.
    for (const int field :
         {f::caption_attr, f::caption_attr_lit, f::caption_cx, f::caption_cy, f::value_attr, f::value_attr_lit})
        fdputf(record, field, prompt_no, "");
    for (u32 i = 0; i + 1 < count && i < std::size(places); ++i) {
        std::string text(values[i + 1].text, values[i + 1].size);
        // Attributes arrive as flags in writing, and the record keeps them as a decimal number.
        if (places[i] == f::caption_attr || places[i] == f::value_attr) text = std::to_string(btflag(text.c_str()));
        if (places[i] == f::help) std::replace(text.begin(), text.end(), '\\', '\xFE');
        fdputf(record, places[i], prompt_no, text.c_str());
    }
    // The value's own attributes won if they gave a number other than 0. The global number is
    // meant here, as the local one hides it. The text is copied before fdputf changes the record
    // that it was read from.
    if (!::number(record, f::value_attr, prompt_no))  // framed like the fields of all screens, as the template has them
        for (const int field : {f::value_attr, f::value_attr_lit, f::value_top, f::value_bottom, f::value_left,
                                f::value_right})  // a value keeps inside its frame
            fdputf(record, field, prompt_no, std::string(ctext(fdget(record, field, printer_prompt)).line()).c_str());
    fdputf(record, f::page, prompt_no, "1");  // the next page shows the report
    if (number < 0) put_launch_keys(prompt_no);
}

// The last prompt is known: the screen gets its frame and the keys that start the report.
void put_launch_keys(u16 last)
{
    PWS* pws = krt_pws();
    MMD* record = pws->screenMMD;
    // Noted before the test for a screen, so a run without one has its keys counted as set, too.
    if (Run* run = current_run()) run->has_launch_keys = true;
    if (!record) return;
    // The job asked for nothing, so prompt 33 is made to carry a hint. Its number goes in negative
    // and comes back here as last 33, which passes this test, so the detour is taken once.
    if (last < first_prompt) {  // a screen needs a place for the cursor
        static const std::string action = std::to_string(PA_READ_ONLY | PA_NO_CARET);
        const char* const texts[std::size(places)] = {"150",
                                                      "60",
                                                      "320",
                                                      "18",
                                                      "F2 shows the report, F3 prints it.",
                                                      "150",
                                                      "40",
                                                      "0",
                                                      "18",
                                                      "*",
                                                      "12",
                                                      "",
                                                      "",
                                                      action.c_str(),
                                                      "",
                                                      "",
                                                      "",
                                                      "",
                                                      ""};
        return put_launch_prompt(-i32(first_prompt), texts);
    }
    // A number that stands for nothing would lie over the whole screen and take the cursor and every click.
    for (u16 gap = 1; gap < last; ++gap)
        if (gap != frame && !len(fdget(record, f::caption, gap)) && !len(fdget(record, f::picture, gap)))
            put_number(record, f::action, gap, PA_DISPLAY | PA_VANISHED);
    put_frame(record, last);
    remove_prompts_behind(record, std::max(last, frame));
    std::vector<std::string> functions = {
        "when (so) run,basic/0",         "when (fn2) run,basic/2", "when (fn3) pagepress,rpt_setup_pf/D",
        "when (fn3) run,basic/2",        "when (fn4) run,basic/2", "when (fn7) run,basic/2",
        "when (fn9,es) screen,popscreen"};
    // Without a run there is no program to start: the keys that run and print give way to those
    // that move prompts about.
    if (!current_run())
        functions = {"when (fn9,es) screen,popscreen", "when (ar) reportsmith,arrow_keys",
                     "when (ldr) reportsmith,drag_window"};
    put_functions(record, functions);
    for (u16 prompt_no = first_prompt; prompt_no <= last; ++prompt_no) {
        u16 source = 0;
        i16 tile = 0;
        u32 entry = 0, when = 0;
        uchar argument[100] = {};
        // The argument counts from 3 for the first prompt: 33 gives basic/3 and 34 gives basic/4.
        // 0 and 2 are taken by the keys above.
        const std::string text = "when (ch) run,basic/" + std::to_string(prompt_no - frame + 2);
        if (!func_resolve(text.c_str(), &source, &tile, &entry, &when, argument, 0, 0)) continue;
        put_number(record, f::p_sources, prompt_no, source);
        put_number(record, f::p_tiles, prompt_no, tile);
        put_number(record, f::p_entries, prompt_no, entry);
        put_number(record, f::p_whens, prompt_no, when);
        fdputf(record, f::p_args, prompt_no, argument);
    }
    {
        // The block ends the guard right after the rebuild, before the starting prompt is set and
        // the screen is painted.
        const WithBits anew(pws->G_2control, GC2_REBUILD_PROMPTS);
        nullscreenarrays(record);
    }
    // The cursor starts on the first prompt that can be filled in. If all are for display only, it
    // ends up on the last one.
    u16 first = first_prompt;
    while (first < last && (number(record, f::action, first) & PA_DISPLAY)) ++first;
    if (last >= first_prompt) fixput<u16>(record, f::start, first);
    if (pws->app_handle) scrndspl(whole_screen);  // otherwise the first painting is still to come
}
