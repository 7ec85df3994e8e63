// The Task line: one line over the screen in which the user types what to run next.
#include "internal.h"

static const char help_text[] =
    "{{s24,v3}}{TASK:}\xFE[line]\xFE"
    "The {Task} allows you to execute any screen,\xFE"
    "report or function in [QUENVALE]. To execute a\xFE"
    "screen, type the screen name and {[Enter]}.\xFE"
    "To execute a report, type '{run}' and the\xFE"
    "report name and {[Enter]}. To execute a global\xFE"
    "function, type the function name and {[Enter]}.\xFE"
    "To excute an entry function, type the program\xFE"
    "name, a comma, the entry function name, and\xFE"
    "{[Enter]}. For a directory of Task names, type\xFE"
    "part of the name, and press {*}.";

constexpr int longest_task = 199, longest_argument = 99;

namespace
{
class TaskLine
{
public:
    TaskLine(PWS* pws, u16 row, u16 col, u16 width, u16 type) : pws(pws), row(row), col(col), width(width), type(type)
    {
        place();
    }
    ushort run();
    bool has_task() const { return runs; }
    ushort run_chosen() const;

private:
    enum next { SHOW_AGAIN, CLOSE, STAY_CLOSED };

    PWS* pws;
    u16 row, col, width, type;
    pcoord box{};
    RECT window{};
    u16 text_width = 0;
    MMD* saved = nullptr;  // pixels under the line
    uchar text[2050]{};    // the editor checks its own slots, not our buffer
    ushort result = 1;
    bool runs = false, goes_on = false;  // typing goes on behind what is there

    bool is_over() const
    {
        return gbl->quit == 3 || has(pws->G_2control, GC2_STOP) || has(pws->G_2control, GC2_CLOSE_ASKED);
    }

    void place();
    bool follow_window();
    void edit();
    void restore() { pshpop(1, std::exchange(saved, nullptr), 0, 0, 0, 0); }
    next evaluate();
    next run_command();
    next restart();
    next use_database(ctext path);
    next run_task();
    void task_event();
};
}  // namespace

void TaskLine::place()
{
    box = {};
    const i32 x = col ? col : 4, h = pws->x_adj ? pws->x_adj.load() : 100, v = pws->y_adj ? pws->y_adj.load() : 100;
    box.x = u16(percent(x, h));
    box.y = u16(percent(row ? row : 474, v));
    box.w = u16(percent(width ? width : 780 - col, h));
    box.d = u16(percent(30, v));
    box.left_margin = box.right_margin = u16(percent(3, h));
    box.top_margin = box.bottom_margin = u16(percent(3, v));
    GetClientRect(pws->window_handle, &window);
    if (!row && !col && !width && window.bottom > box.d) {
        box.x = 0;  // the last line of the window, all of it
        box.w = u16(window.right);
        box.y = u16(window.bottom - box.d);
    }
    box.attr_hi = 0xA140;  // one thin line around it
    box.font_size = 16;
    text_width = u16(percent(width ? width - 4 : 776 - x, h));
}

void TaskLine::edit()
{
    static const char line[] = "{{f=arial,s20}}Task: ~ ";
    uchar picture[sizeof line], exits[] = "*";
    memcpy(picture, line, sizeof line);
    INP& field = pws->screen_inp;
    field = {};
    field.picture = picture;
    field.value = text;
    field.exit_chars = exits;
    field.free_length = text_width;
    field.box_lines = field.box_line = 1;
    field.xyz = &box;
    pcolor colours = pws->G_mskp;
    colours.rgb_top = colours.rgb_bottom;
    field.rgb = &colours;
    if (std::exchange(goes_on, false)) put_auto_spec_key(pws, KEY_END);
    if (!saved) saved = pshpop(0, nullptr, box.y, box.x, box.w, box.d);
    DisplayPrompt(DP_LIT, &box, &colours, "", 0, 0);
    WithBits help(pws->G_1control, GC1_ESC_LEAVES | GC1_NO_KEY_FUNCS | GC1_F1_IS_KEY);
    WithBits open(pws->G_11control, GC11_TASK_LINE);
    pws->G_drag_x1 = 0;
    pws->G_drag_prompt = 0;
    const bool was_changed = has(pws->G_control, GC_CHANGED);
    {
        const AtPrompt here(pws, pws->G_prompt, pws->G_fldlin);  // a click beside the line is not for the prompts yet
        const Keep clicks(pws->G_want_mouse_msg, u16(1));        // but puts it away, over a report, too
        keyentry(&field);
    }
    if (!was_changed) clear(pws->G_control, GC_CHANGED);  // what is typed here changes no record
    field.picture = field.exit_chars = field.value = nullptr;
    field.xyz = nullptr;
    field.rgb = nullptr;
    text[longest_task] = 0;
}

void TaskLine::task_event()
{
    const Keep exit(pws->G_action, u16(EXIT_TASK)), key(pws->exit_key);
    if (!*pws->scr_tiles || run_screen_list(pws))
        if (*gbl->G_tileS) run_system_list(pws);
}

TaskLine::next TaskLine::restart()
{
    task_event();
    result = 0;
    if (has(pws->G_1control, GC1_NO_RESTART)) {
        restore();
        errmsg(MSGF_BOX | MSGF_ERROR, "!Restart is not allowed.");
        return STAY_CLOSED;
    }
    set(pws->G_2control, GC2_STOP | GC2_RESTART);
    return STAY_CLOSED;
}

static std::string full_path(std::string_view path)
{
    std::string drive(reinterpret_cast<const char*>(gbl->G_homedrive),
                      strnlen(reinterpret_cast<const char*>(gbl->G_homedrive), 2));
    if (path.size() > 1 && path[1] == ':') {
        drive = path.substr(0, 2);
        path.remove_prefix(2);
    }
    const size_t name = path.rfind('\\') + 1;  // 0 when there is no folder
    std::string full = drive;
    if (!name) full += reinterpret_cast<const char*>(gbl->G_kavpath);
    full += path;
    if (path.find('.', name) == path.npos) full += ".LIB";
    return full;
}

TaskLine::next TaskLine::use_database(ctext typed)
{
    const std::string path = full_path(typed.line());
    std::string shown = "Opening {";
    for (char c : path) shown.append(c == '\\' ? 2 : 1, c);
    shown = (shown + "} for use...").substr(0, 39);
    errmsg(MSGF_PLACED | MSGF_BOX_STAYS, shown.c_str(), 15, 20);
    if (otherlib(path.c_str(), 0, 39)) pause_(100);  // says itself when there is no such file
    unhelp();
    restore();
    return STAY_CLOSED;
}

TaskLine::next TaskLine::run_task()
{
    u16 source = 0;
    i16 tile_no = 0;
    u32 entry = 0, when = 0;
    uchar argument[1024]{};
    bool found;
    {
        WithBits resolving(pws->G_1control, GC1_NO_KEY_FUNCS);
        pws->G_lastkey = KEY_ENTER;
        found = func_resolve(text, &source, &tile_no, &entry, &when, argument, 0, 0);
    }
    if (found && len(argument) > longest_argument) {
        message(MSGF_WARNING, "?The argument is too long.");
        return SHOW_AGAIN;
    }
    if (!found) {
        if (*text == '*') *text = 0;
        return SHOW_AGAIN;
    }
    pws->G_SuperEditDMA = 0;
    gbl->G_rcusr = 0;
    pws->screen_inp.exit_code = EXIT_ENTER;
    sstob(i16(source), pws->pmt_sources, 19);
    sstob(tile_no, pws->pmt_tiles, 19);
    sltob(i32(entry & 0x3FFF), pws->pmt_entries, 19);
    cpc(argument, pws->pmt_args, longest_argument);
    empty(pws->pmt_whens);
    restore();
    clear(pws->G_control, GC_STAY);
    runs = true;
    return STAY_CLOSED;
}

ushort TaskLine::run_chosen() const
{
    const bool hide_figures = has(pws->G_3control, GC3_HIDE_FIGURES);
    const ushort ran =
        pmtfunc(pws->pmt_sources, pws->pmt_tiles, pws->pmt_entries, pws->pmt_args, pws->pmt_whens, type, nullptr);
    if (hide_figures) set(pws->G_3control, GC3_HIDE_FIGURES);
    return ran;
}

TaskLine::next TaskLine::run_command()
{
    uchar command[longest_task + 1];
    ucl(cpc(text, command, longest_task));
    if (!cmpb(command, "GO") || !cmpb(command, "LOGIN")) return restart();
    if (!cmpbc(command, "USE ", 4)) {
        const uchar* path = command + 4;
        while (*path == ' ') ++path;
        if (*path) return use_database(path);
    }
    return run_task();
}

// A window of another size was painted anew, and its last line lies elsewhere.
bool TaskLine::follow_window()
{
    RECT now{};
    GetClientRect(pws->window_handle, &now);
    if (now.right == window.right && now.bottom == window.bottom) return false;
    pshpop(17, std::exchange(saved, nullptr), 0, 0, 0, 0);
    place();
    return true;
}

TaskLine::next TaskLine::evaluate()
{
    const INP& field = pws->screen_inp;
    const bool by_key = field.exit_code < EXIT_PRESS || field.exit_detail;
    goes_on = follow_window() || (!by_key && field.exit_code != EXIT_RELEASE);
    if (goes_on) return SHOW_AGAIN;  // only a key says that the name is complete
    if (field.exit_detail == KEY_F1) {
        errmsg(MSGF_PLACED | MSGF_BOX_STAYS, help_text, 10, 25);
        return SHOW_AGAIN;
    }
    if (field.exit_code == EXIT_NONE || field.exit_code == EXIT_ESC || field.exit_code == EXIT_RELEASE) return CLOSE;
    if (field.exit_code == EXIT_CHAR && field.exit_detail == KEY_STAR) cpcat(longest_task, text, "*", nullptr);
    return *text ? run_command() : SHOW_AGAIN;
}

ushort TaskLine::run()
{
    if (pws->big_prompt) {
        const prompt_c* big = record_of(pws, pws->big_prompt);
        const bool lit = big && big->group && big->group == std::abs(pws->bar_coupled);
        shrink_big_prompt();
        if (lit) hi_lo_bar(1, 0);
        pws->big_prompt = 0;
    }
    next then;
    do {
        edit();
        then = is_over() ? CLOSE : evaluate();
    } while (then == SHOW_AGAIN && !is_over());
    if (then == SHOW_AGAIN) then = CLOSE;  // the window was closed while a message stood over the line
    if (then == CLOSE) {
        if (pws->G_hlpmsgMMD) unhelp();
        restore();
    }
    return result;
}

// One Task line at a time in the process. An error in it must not keep the others from opening theirs.
namespace
{
class OnlyOne
{
public:
    OnlyOne() : mine_(!(gbl->G_control.fetch_or(GBL_TASK_LINE_OPEN) & GBL_TASK_LINE_OPEN))
    {
        if (mine_) pf_hold(give_back, &gbl->G_control);
    }
    ~OnlyOne()
    {
        if (!mine_) return;
        pf_drop(&gbl->G_control);
        give_back(nullptr);
    }
    explicit operator bool() const { return mine_; }

private:
    static void give_back(void*) { clear(gbl->G_control, GBL_TASK_LINE_OPEN); }
    bool mine_;
};

// A report view paints by rules of its own; the Task line is no part of it.
class OverReport
{
public:
    explicit OverReport(PWS* pws)
        : pws_(pws),
          over_(has(pws->G_2control, GC2_REPORT_VIEW) && pws->G_prompt &&
                (pws->G_prompt == pws->G_p_RSP || pws->G_prompt == pws->G_p_RST))
    {
        if (!over_) return;
        set(pws->G_1control, GC1_IDLE_OFF);
        clear(pws->G_2control, GC2_REPORT_VIEW);
        SelectClipRgn(pws->hDC, 0);
    }
    ~OverReport()
    {
        if (!over_) return;
        clear(pws_->G_1control, GC1_IDLE_OFF);
        set(pws_->G_2control, GC2_REPORT_VIEW);
        SelectClipRgn(pws_->hDC, pws_->clip_region);
    }

private:
    PWS* pws_;
    bool over_;
};
}  // namespace

ushort jmpscreen(ushort row, ushort col, ushort width, ushort type)
{
    if (!has(gbl->G_control, GBL_MENU_UP)) return 0;  // it runs everything, and nobody has signed in
    PWS* pws = krt_pws();
    TaskLine line(pws, row, col, width, type);
    ushort result;
    {
        OnlyOne open;
        if (!open) return 0;
        OverReport report(pws);
        result = line.run();
    }
    return line.has_task() ? line.run_chosen() : result;
}

void do_task(ushort)
{
    PWS* pws = krt_pws();
    pws->x_adj = pws->y_adj = 100;
    jmpscreen(1, 1, 600, 0);
    popscreen();
}
