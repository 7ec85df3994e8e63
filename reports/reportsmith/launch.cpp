// The screen that asks before a report runs: laid out on the form, looked at and moved about as it will be.
#include "designer.h"
#include "keyentry.h"
#include "rec/screen.h"
#include "screen.h"
#include "shipped.h"

namespace
{

// Lets the user see a report's launch questions as a screen and move them about. show_screen puts
// the questions on the form and opens the second screen. load_screen then fills that screen from
// the form, giving form line n the prompt number in_front + n. arrow_keys and drag_window both
// hand their distances to move, which changes the shown screen and the form together. The flags
// has_launch and shows_launch in designer() tie the opening to the filling, while last_typed and
// last_prompt tell the help functions which text was shown last.
constexpr u16 launch_page = 6, in_front = 32;
// load_screen hands these over by position, without names or a count, so put_launch_prompt depends
// on their order and number.
constexpr u16 fields[] = {
    rgp_launch_patch_row,    rgp_launch_patch_col,     rgp_launch_patch_width,   rgp_launch_patch_depth,
    rgp_launch_patch,        rgp_launch_mask_row,      rgp_launch_mask_col,      rgp_launch_mask_width,
    rgp_launch_mask_depth,   rgp_launch_mask,          rgp_launch_scroll_width,  rgp_launch_patch_display,
    rgp_launch_mask_display, rgp_launch_prompt_action, rgp_launch_chars_allowed, rgp_launch_default,
    rgp_launch_help_row,     rgp_launch_help_col,      rgp_launch_help};

std::string of_form(u16 prompt, u16 line) { return std::string(ctext(fdget(parent_screen, prompt, line)).line()); }

// Only a fixed text can be shown before the report runs.
std::string shown_default(const std::string& text)
{
    // A quoted "1500" is shown as 1500, while LM SDATE 8 OF SYSTEM gives an empty text because its
    // value is known only at run time. The size test keeps a lone quote from being cut.
    const std::string value = trimmed(text);
    return value.size() > 1 && value[0] == '"' ? value.substr(1, value.size() - 2) : "";
}

struct Move {
    i32 field;  // of the launch screen
    u16 form;   // prompt that keeps it
    i32 by;
};

// What is seen moves, and the form keeps where it stands now.
void move(u16 prompt_no, std::initializer_list<Move> places)
{
    MMD* shown = krt_pws()->screenMMD;
    for (const Move& place : places) {
        // The new place is reckoned from the shown screen and the same text goes to both sides, so
        // the two cannot drift apart. It stops at 0: a place of 3 moved by -5 becomes 0.
        const std::string text = std::to_string(std::max(sbtol(fdget(shown, place.field, prompt_no)) + place.by, 0));
        fdputf(shown, place.field, prompt_no, text.c_str());
        fdputf(parent_screen, place.form, u16(prompt_no - in_front), text.c_str());
    }
    constexpr u16 whole = 7;
    const WithBits dragged(krt_pws()->G_10control, GC10_KEEP_BUTTON);
    pokescreenarrays(shown);
    scrndspl(whole);  // it has covered others on its way
}

}  // namespace

void load_sample_screen()
{
    // The question is asked only when the form already has a label row; an empty form is filled at
    // once.
    if (!line_on_form(rgp_launch_patch_row).empty() && !noyes(0, "Existing screen will be {overwritten}. Continue"))
        return;
    // Each text holds the four lines of one prompt, parted at its mark. Where a line has commas of
    // its own the mark is '|': "DTE|DTE|UCS,UNI,DC2|UCS" makes four lines, and the third keeps its
    // commas.
    const struct {
        u16 prompt;
        const char* lines;
        char mark = ',';
    } values[] = {
        {rgp_launch_patch_row, "225,250,275,300"},
        {rgp_launch_patch_col, "292,292,292,292"},
        {rgp_launch_patch_width, "140,140,140,140"},
        {rgp_launch_patch_depth, "25,25,25,25"},
        {rgp_launch_patch,
         "                  Starting Date:,                   Ending Date:,           Discount Percent:,"
         "Shipped From {O}/{A}/{B}oth:"},
        {rgp_launch_mask_row, "225,250,275,300"},
        {rgp_launch_mask_col, "432,432,432,432"},
        {rgp_launch_mask_width, "80,80,80,80"},
        {rgp_launch_mask_depth, "25,25,25,25"},
        {rgp_launch_mask, "##/##/####,##/##/####,>###.##\\%,*"},
        {rgp_launch_patch_display, ",,,"},
        {rgp_launch_mask_display, ",,,"},
        {rgp_launch_action_codes, "DTE|DTE|UCS,UNI,DC2|UCS", '|'},
        {rgp_launch_chars_allowed, ",,0123456789,OBAoba"},
        {rgp_launch_default, "LM SDATE 8 OF SYSTEM,LM EDATE 8 OF SYSTEM,\"1500\",\"O\""},
        {rgp_launch_help_row, "284,284,284,284"},
        {rgp_launch_help_col, "434,434,434,434"},
        {rgp_launch_help,
         "{{s=24,v3}}{STARTING DATE:}{{s=,v-3}}\\[line]\\Enter the date of the first invoice\\to include on this "
         "report.|"
         "{{s=24,v3}}{ENDING DATE:}{{s=,v-3}}\\[line]\\Enter the date of the last invoice\\to include on this report.|"
         "{{s=24,v3}}{DISCOUNT PERCENT:}{{s=,v-3}}\\[line]\\If an invoice does not have this discount,\\it will not be "
         "included on this report.|"
         "{{s=24,v3}}{SHIPPED FROM:}{{s=,v-3}}\\[line]\\Enter the shipping origin of invoices\\to include on this "
         "report.",
         '|'}};
    for (const auto& value : values) {
        std::string text = value.lines;
        std::replace(text.begin(), text.end(), value.mark, line_mark);
        show_lines(value.prompt, text);
    }
    // The action bits are worked out from the codes on the form, so this has to follow the loop
    // that puts them there. The 4 matches the number of lines in each sample text.
    for (u16 line = 1; line <= 4; ++line)
        fdputf(nullptr, rgp_launch_prompt_action, line,
               std::to_string(action_bits(line_on_form(rgp_launch_action_codes, line))).c_str());
    designer().has_changed = true;
}

// Typed as a text, a day would be compared letter by letter.
static void ask_for_days(Definition& report)
{
    const u16 database = get_thread_dbcur();
    const auto names = dictionary_of(database);
    Resolver resolver(*names, report);
    // The select file must be chosen before the next line, which passes it to orders_by_day.
    resolver.choose_select_file();
    for (const size_t line : resolver.questions_for_days(orders_by_day(database, report, resolver.select_file()))) {
        const std::string& mask = report.at(rgp_launch_mask, line);
        // An empty mask counts as a text just as the usual text mask does. A question with another
        // mask, without a label or with action codes of its own is left as it stands.
        const bool is_text = mask.empty() || mask == question_kind("text")->mask;
        if (!is_text || report.at(rgp_launch_patch, line).empty() || !report.at(rgp_launch_action_codes, line).empty())
            continue;
        const QuestionKind& day = *question_kind("date");
        report.put(rgp_launch_action_codes, line, action_codes(u32(day.action)));
        // Emptied so that nothing of the text question is left when complete_question gets the
        // line as a date.
        for (const u16 of_kind :
             {rgp_launch_mask, rgp_launch_mask_width, rgp_launch_scroll_width, rgp_launch_prompt_action})
            report.put(of_kind, line, "");
        complete_question(report, line, day);
    }
}

void place_questions_on_form()
{
    // The work is done on a Definition read from the form, and the form changes only in the loop
    // at the end. Days are settled first, since that can change masks and widths of the questions
    // to be placed. The loop counts through the prompt numbers, so the launch prompts must stay
    // numbered without a gap from rgp_launch_prompt_number to rgp_launch_help.
    Definition report = report_on_form();
    ask_for_days(report);
    place_questions(report);
    for (u16 prompt = rgp_launch_prompt_number; prompt <= rgp_launch_help; ++prompt)
        show_lines(prompt, report.whole(prompt));
}

void show_screen()
{
    if (page(0) != launch_page) return;
    place_questions_on_form();
    Designer& form = designer();
    // The mark behind each list keeps them apart, so that different places cannot join into the
    // same text.
    const auto places = [] {
        std::string all;
        for (const u16 place : {rgp_launch_patch_row, rgp_launch_patch_col, rgp_launch_mask_row, rgp_launch_mask_col})
            all += report_on_form().whole(place) + "\xFE";
        return all;
    };
    // Taken after the questions were placed, so the comparison below sees only what moved while
    // the screen was open.
    const std::string before = places();
    // load_screen fills a screen only while shows_launch is set and has_launch is not, so both are
    // set before the screen opens and cleared when it returns.
    form.has_launch = false;
    form.shows_launch = true;
    screen(0x81, 1, 0, "RG_REPORT");
    form.shows_launch = form.has_launch = false;
    form.has_changed |= places() != before;
}

// The launch screen opens below the form: it gets the form's prompts in place of a program's.
void load_screen()
{
    PWS* pws = krt_pws();
    if (!pws->parentPWS) return;
    Designer* form;
    {
        // designer() is asked while the form's PWS is the current one, to get the form's flags and
        // not those of this screen. The screen's own PWS is put back right after.
        PutPWS(pws->parentPWS);
        form = &designer();
        PutPWS(pws);
    }
    if (!form->shows_launch || form->has_launch) return;
    // Set before anything is filled, so a second call for the same showing returns at the test
    // above.
    form->has_launch = true;
    pws->G_3control |= GC3_ARROWS_TO_SCREEN;
    using Put = void (*)(i32 number, const char* const* values);
    // Looked up the first time through and kept, even when nothing was found. Unless both
    // functions are there, no prompt is put.
    static const auto put = reinterpret_cast<Put>(krt_find("run", "put_launch_prompt"));
    static const auto title = reinterpret_cast<void (*)(ctext)>(krt_find("run", "put_screen_title"));
    if (!put || !title) return;
    const u16 count = fdlin(parent_screen, rgp_launch_patch_row);
    title(of_form(rgp_report_name, 1).c_str());
    for (u16 line = 1; line <= count; ++line) {
        // These strings own what values points to, so they must live until put returns. The
        // pointer is taken after shown_default has replaced the text, or it would point to the old
        // one.
        std::string texts[std::size(fields)];
        const char* values[std::size(fields)];
        for (size_t i = 0; i < std::size(fields); ++i) {
            texts[i] = of_form(fields[i], line);
            if (fields[i] == rgp_launch_default) texts[i] = shown_default(texts[i]);
            values[i] = texts[i].c_str();
        }
        // The last prompt is marked by a negative number: four lines go out as 33, 34, 35 and -36.
        put(line == count ? -i32(in_front + line) : i32(in_front + line), values);
    }
}

// Ctrl and an arrow move the label of the prompt, Alt and an arrow what is typed into.
void arrow_keys()
{
    PWS* pws = krt_pws();
    const u16 key = u16(pws->l_keyhit), prompt_no = pws->G_prompt;
    constexpr u16 cursor_moves[] = {EXIT_BACK, EXIT_NEXT, EXIT_UP, EXIT_DOWN};
    // Plain arrows only change the prompt. The table is indexed by the distance from KEY_LEFT, so
    // it has to follow the key codes: left, right, up, down.
    if (key >= KEY_LEFT && key < KEY_LEFT + std::size(cursor_moves)) {
        pws->G_action = cursor_moves[key - KEY_LEFT];
        return;
    }
    const bool label = key >= KEY_CTRL_LEFT && key < KEY_CTRL_LEFT + 4,
               value = key >= KEY_ALT_LEFT && key < KEY_ALT_LEFT + 4;
    if ((!label && !value) || prompt_no <= in_front || !pws->screenMMD) return;
    // Column and row steps in the same key order; Ctrl and the up arrow, for example, take {0, -1}
    // and lift the label by one.
    constexpr i32 steps[][2] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};
    const auto& step = steps[key - (label ? KEY_CTRL_LEFT : KEY_ALT_LEFT)];
    namespace f = rec::screen;
    if (label)
        move(prompt_no, {{f::caption_x, rgp_launch_patch_col, step[0]}, {f::caption_y, rgp_launch_patch_row, step[1]}});
    else
        move(prompt_no, {{f::value_x, rgp_launch_mask_col, step[0]}, {f::value_y, rgp_launch_mask_row, step[1]}});
    pws->G_control |= GC_STAY;
}

// With the left button held the prompt follows the pointer: with Ctrl its label alone, with Alt what is typed into.
void drag_window()
{
    PWS* pws = krt_pws();
    const u16 prompt_no = pws->G_prompt;
    if (prompt_no <= in_front || !pws->screenMMD) return;
    namespace f = rec::screen;
    const Keep mouse_comes_here(pws->G_want_mouse_msg, u16(2));
    i32 from_x = pws->mouse_drag_x, from_y = pws->mouse_drag_y;
    do {
        // move wants a distance, so each pass measures from the pointer's last place and stores
        // the new one. A pointer going from 100 to 104 and then 110 gives 4 and then 6.
        const i32 x = pws->G_mouse_x - std::exchange(from_x, pws->G_mouse_x),
                  y = pws->G_mouse_y - std::exchange(from_y, pws->G_mouse_y);
        // Without a key both tests pass and the whole prompt moves. Ctrl stops the second and Alt
        // the first; with both held nothing moves.
        if (!pws->G_alt_down)
            move(prompt_no, {{f::caption_x, rgp_launch_patch_col, x}, {f::caption_y, rgp_launch_patch_row, y}});
        if (!pws->G_control_down)
            move(prompt_no, {{f::value_x, rgp_launch_mask_col, x}, {f::value_y, rgp_launch_mask_row, y}});
    } while (wait_for_key() != MOUSE_RELEASE && pws->G_lbuttondown);
}

// The help text as its box will show it.
void paint_help()
{
    PWS* pws = krt_pws();
    std::string text(ctext(pws->G_kout).line());
    // The same text in the same prompt was already shown, so this returns without GC_STAY. A new
    // text, or another prompt, shows the box.
    if (text == designer().last_typed && pws->G_prompt == designer().last_prompt) return;
    designer().last_typed = text;
    designer().last_prompt = pws->G_prompt;
    // Done after last_typed was stored, so later comparisons are made with the text as it was
    // typed.
    std::replace(text.begin(), text.end(), '\\', '\xFE');
    if (!text.empty()) errmsg(0x100c00, text.c_str(), 2, 2);
    pws->G_control |= GC_STAY;
}

void did_help_chg()
{
    // A text equal to the one last shown sets GC_STAY; a changed one leaves the flag as it is.
    PWS* pws = krt_pws();
    if (std::string(ctext(pws->G_kout).line()) == designer().last_typed) pws->G_control |= GC_STAY;
}

void enter_help()
{
    // Takes back the GC_STAY that paint_help and did_help_chg may have set.
    unhelp();
    krt_pws()->G_control &= ~GC_STAY;
}
