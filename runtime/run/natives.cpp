// What the language offers beside the exported functions of the libraries.
#include "screen.h"
#include "natives.h"

using namespace program;

namespace
{

constexpr u32 value_alone = 0x2008;  // of a prompt: repaints it without its label

// The room that a report keeps for its footer outlives the choice of a printer with another page.
void page_has_changed(const Run& run)
{
    const pg_env& page = run.page();
    run.io->base_lines = page.pg_length;
    run.io->base_bottom = page.ftr_line;
    run.io->base_width = page.pg_wide;
    run.io->base_ftr = page.ftr_line && page.ftr_line < page.pg_length ? u16(page.pg_length - page.ftr_line) : u16(0);
    static const auto build_page = reinterpret_cast<void (*)()>(krt_find("pagepress", "pagesize"));
    if (build_page) build_page();
}

void add_line(Run& run, const Value& title, i64 line)
{
    if (line < 1 || line > i64(std::size(run.titles))) return;
    std::string& kept = run.titles[line - 1];
    kept = view(title);
    run.io->title_text[line - 1] = reinterpret_cast<uchar*>(kept.data());
    run.io->title_lines = std::max(run.io->title_lines, u16(line));
}

void forget_values(Run& run, bool all_changed)
{
    if (!all_changed) run.memories.assign(run.memories.size(), {});
    run.everything_changed = all_changed;
    ++run.record_number;
}

void put_line(i64 prompt_no, i64 line, const char* text)
{
    fdputf(nullptr, i32(prompt_no), u16(std::max<i64>(line, 1)), text);
}

// The last page stays open for what the program prints at its end.
bool ends_with_totals(const Run& run)
{
    i16 is_done;  // _DONE, the first variable
    std::memcpy(&is_done, run.area() + run.program->variables[0].place, sizeof is_done);
    return is_done && run.program->finish;
}

void send_codes(const char* codes)
{
    static const auto send = reinterpret_cast<void (*)(ctext)>(krt_find("pagepress", "ptr_set_string"));
    if (send) send(codes);
}

}  // namespace

#define DO(...)                                               \
    [](Run& run, Value* v, const Call& call, Value& result) { \
        (void)run, (void)v, (void)call, (void)result;         \
        __VA_ARGS__;                                          \
    }
#define WHOLE(...) DO(result.number.whole = i64(__VA_ARGS__))
#define TEXT(...) DO(result = text_value(run, __VA_ARGS__))

// In the order of PROGRAM_NATIVES.
const NativeCall native_functions[] = {
    open_selection,
    DO(run.rows.define(v, call.count)),
    DO(run.rows.add(v, call)),
    DO(run.rows = {}),
    key_part,
    DO(forget_values(run, v[0].number.whole != 0)),
    TEXT(std::string(1, char(v[0].number.whole))),
    TEXT(std::string(1, v[0].size ? *v[0].text : '\0')),

    DO(run.page().pg_length = u16(v[0].number.whole); page_has_changed(run)),
    DO(run.page().ftr_line = u16(v[0].number.whole); page_has_changed(run)),
    DO(run.page().pg_wide = u16(v[0].number.whole); page_has_changed(run)),
    DO(run.page().line = u16(run.page().line + v[0].number.whole); run.page().col = 0),
    DO(if (!ends_with_totals(run)) print_step(get_thread_dbcur(), 1)),
    DO(),  // texts have no fixed size

    close_select,
    reverse,
    restart,
    select,
    read_record,
    file_of_selection,
    DO(MMD* record = rcred(get_thread_dbcur(), DMA(v[0].number.whole)); if (record) {
        run.held.emplace_back(record);
        result.number.whole = record->MMD_handle;
    }),
    DO(++run.record_number),

    WHOLE(v[0].size),
    TEXT(view(v[0]).substr(std::min(view(v[0]).find_first_not_of(' '), size_t(v[0].size)))),
    TEXT(view(v[0]).substr(0, view(v[0]).find_last_not_of(' ') + 1)),
    WHOLE(is_part(view(v[1]), view(v[0]))),
    WHOLE(v[1].size ? view(v[0]).find(view(v[1])) + 1 : 0),
    WHOLE(dttos(v[0].text)),
    TEXT(ctext(stodt(u16(v[0].number.whole))).line()),

    DO(const bool before = run.on_own_screen; screen_zel(u16(v[0].number.whole), u16(v[1].number.whole),
                                                         u32(v[2].number.whole), call.count > 3 ? v[3].text : "");
       run.on_own_screen = before),
    DO(prompt(value_alone, u16(v[0].number.whole))),
    DO(if (run.on_own_screen) put_line(v[1].number.whole, v[2].number.whole, v[3].text)),
    DO(if (run.on_own_screen) put_screen_title(v[0].text)),
    DO(if (run.on_own_screen) put_screen_prompt(v, call.count)),
    WHOLE(run.io->dest_bits),
    DO(add_line(run, v[0], v[1].number.whole)),
    DO(send_codes(v[0].text)),
    of_account,
};
constexpr size_t native_count = 0
#define N(name, result, arguments) +1
    PROGRAM_NATIVES(N)
#undef N
    ;
static_assert(std::size(native_functions) == native_count);
