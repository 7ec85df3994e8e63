// A line once more.
#include "doubled_line.h"
#include "proposals.h"

namespace document
{

bool wants_double(PWS* pws, const LineRun& run)
{
    if (pws->G_action != EXIT_COPY_ROW && pws->G_action != EXIT_COPY_LINE) return false;
    if (pws->G_prompt < run.first || pws->G_prompt > run.last) return false;
    pws->G_action = EXIT_NOTHING;
    pws->G_control |= GC_STAY;
    return true;
}

bool double_in_list(const Kept& m)
{
    const u16 current = m.pws->G_prompt;
    if (!wants_double(m.pws, {current, current})) return false;
    for (const u16 column : columns_of_list(current)) double_columns(m.block, {column, column}, m.pws->G_fldlin);
    return true;
}

// The screen counts that as a change. Who took it for one would put a list's price in place of an agreed one.
bool only_moves_lines(const PWS* pws)
{
    const u16 exit = pws->G_action;
    const bool moves =
        exit == EXIT_COPY_ROW || exit == EXIT_COPY_LINE || exit == EXIT_SPLIT_LINE || exit == EXIT_JOIN_LINE;
    return moves && !cmpb(pws->G_kout, pws->G_old_kout);
}

static bool has_happened_to_line(const kept_static& block, u16 column)
{
    return std::any_of(block.rows, block.rows + block.row_count, [column](const Mapped& row) {
        return row.slot.once == Once::by_line && column >= row.prompt && column <= row.prompt + row.links_behind;
    });
}

void double_columns(const kept_static& block, const LineRun& run, u16 line)
{
    copy_columns(block, run, line, u16(line + 1));
}

void copy_columns(const kept_static& block, const LineRun& run, u16 line, u16 fresh)
{
    open_line(run, fresh);
    for (u16 column = run.first; column <= run.last; ++column) {
        if (has_happened_to_line(block, column)) continue;
        const std::string text = reinterpret_cast<const char*>(text_of(column, line));
        set_line(column, fresh, text.c_str());
        if (const std::string who = text_in(nullptr, proposals_of(column), line); !who.empty())
            fdput(nullptr, proposals_of(column), fresh, who.c_str());
        if (const DMA link = rlget(nullptr, column, line)) rlput(nullptr, column, fresh, link);
    }
}

}  // namespace document
