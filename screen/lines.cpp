// Keys that work on whole lines of a list, or on those of a text: delete, split, join and copy.
#include "internal.h"
#include "proposals.h"
#include "typing.h"

namespace
{

// The columns that a line operation works on: the whole list, or the prompt alone.
std::vector<u16> members(PWS* pws, bool whole_row)
{
    const prompt_c* p = record_of(pws, pws->G_prompt);
    const u16 group = p ? p->group : 0;
    if (!whole_row || !record_of(pws, group)) return {pws->G_prompt};
    std::vector<u16> all;
    u16 typed = 0;
    each_column(pws, group, [&](u16 i, const prompt_c& column) {
        all.push_back(i);
        typed = u16(typed + !(column.action & (PA_CONTROL | PAH_SCROLL_BAR)));
    });
    return typed > 1 ? all : std::vector<u16>{pws->G_prompt};
}

bool is_shown_only(const PWS* pws, u16 prompt)
{
    const prompt_c* const p = record_of(pws, prompt);
    return p && (p->action & PA_DISPLAY) && !(p->action & PA_VANISHED);
}

// Lines that the screen names itself, as the taxes of an employee, stay where they are.
bool has_fixed_lines(const PWS* pws)
{
    const prompt_c* const p = record_of(pws, pws->G_prompt);
    return p && p->group && is_shown_only(pws, p->group);
}

// Columns that hold nothing are painted, too: they may be lit.
void repaint(PWS* pws, const std::vector<u16>& columns)
{
    for (u16 c : columns)
        if (c < 8 * sizeof pws->redisplay_bits) pws->redisplay_bits[c / 8] |= uchar(1 << c % 8);
    pws->redisplay_bits[0] |= 1;
}

// A line too many would be kept, and filed, where nobody sees it.
bool has_room(PWS* pws, const std::vector<u16>& columns)
{
    const prompt_c* const leader = record_of(pws, pws->pmtrec[columns[0]]->group);  // its frame may come first
    const u16 most = u16((leader && columns.size() > 1 ? leader : pws->pmtrec[columns[0]])->maxlines);
    return std::all_of(columns.begin(), columns.end(),
                       [&](u16 c) { return std::max(fdlin(nullptr, c), pws->G_fldlin) < most; });
}

}  // namespace

// Who presses the button looks at the line that he means, and not at the field in which the cursor was left.
bool lacks_line(const PWS* pws, u16 key)
{
    constexpr u16 insert = 2, copy = 7, remove = 461;
    const prompt_c* const p = record_of(pws, pws->G_prompt);
    if ((key != insert && key != copy && key != remove) || !p || p->group || p->lines > 1) return false;
    message(MSGF_TIMED, "Click the line that you mean first");
    return true;
}

void delete_line(PWS* pws)
{
    const u16 line = pws->G_fldlin;
    const std::vector<u16> columns = members(pws, true);
    if (has_fixed_lines(pws)) {
        for (u16 c : columns) {
            if (is_shown_only(pws, c)) continue;
            fdput(nullptr, c, line, "");
            fdput(nullptr, proposals_of(c), line, "");
            rlput(nullptr, c, line, 0);
            rlput(nullptr, proposals_of(c), line, 0);
        }
        return repaint(pws, columns);
    }
    bool empty_row = true;
    for (u16 c : columns) {
        fddel(nullptr, c, line);
        fddel(nullptr, proposals_of(c), line);
        rldel(nullptr, c, line);
        rldel(nullptr, proposals_of(c), line);
        empty_row = empty_row && !has_words(fdget(nullptr, c, line));
    }
    if (columns.size() > 1) repaint(pws, columns);
    if (columns.size() > 1 && empty_row && line > 1) --pws->G_fldlin;
}

void split_line(PWS* pws)
{
    const u16 line = pws->G_fldlin;
    const std::vector<u16> columns = members(pws, true);
    if (!has_room(pws, columns) || has_fixed_lines(pws)) return;
    if (columns.size() > 1) {
        for (u16 c : columns) {
            fdaddb(nullptr, c, line);
            if (fdlin(nullptr, proposals_of(c)) >= line) fdaddb(nullptr, proposals_of(c), line);
            rladdb(nullptr, c, line, 0);
            rladdb(nullptr, proposals_of(c), line, 0);
        }
        repaint(pws, columns);
        return;
    }
    uchar text[2050];
    cpn(fdget(nullptr, pws->G_prompt, line), text, 2049);
    const int column = std::clamp(pws->l_edit - 1, 0, len(text));
    fdaddb(nullptr, pws->G_prompt, line);
    fdput(nullptr, pws->G_prompt, u16(line + 1), text + column);
    text[column] = 0;
    fdput(nullptr, pws->G_prompt, line, text);
    rladdb(nullptr, pws->G_prompt, line, 0);
    if (pws->l_edit) set(pws->G_control, GC_KEEP_COLUMN);
}

void join_line(PWS* pws)
{
    const u16 line = pws->G_fldlin;
    if (members(pws, true).size() > 1) return;
    uchar text[2050];
    cpn(fdget(nullptr, pws->G_prompt, line), text, 2049);
    pws->l_edit = u16(len(text) + 1);
    set(pws->G_control, GC_KEEP_COLUMN);
    if (fdlin(nullptr, pws->G_prompt) <= line) return;
    cpcat(2049, text, fdget(nullptr, pws->G_prompt, u16(line + 1)), nullptr);
    fddel(nullptr, pws->G_prompt, u16(line + 1));
    fdput(nullptr, pws->G_prompt, line, text);
    rldel(nullptr, pws->G_prompt, u16(line + 1));
}

// Behind the last Enter the cursor stands below the lines: who asks for one once more means the one above.
bool means_line_above(PWS* pws)
{
    const u16 line = pws->G_fldlin;
    if ((pws->G_action != EXIT_COPY_ROW && pws->G_action != EXIT_COPY_LINE) || line < 2) return false;
    if (has_words(pws->G_kout)) return false;
    const std::vector<u16> columns = members(pws, true);
    const auto ends_above = [&](u16 c) { return fdlin(nullptr, c) < line || !has_words(fdget(nullptr, c, line)); };
    return columns.size() > 1 && std::ranges::all_of(columns, ends_above) &&
           std::ranges::any_of(columns, [&](u16 c) { return has_words(fdget(nullptr, c, u16(line - 1))); });
}

void copy_line(PWS* pws, bool whole_row)
{
    const u16 line = pws->G_fldlin;
    const std::vector<u16> columns = members(pws, whole_row);
    set(pws->G_control, GC_STAY);
    if (!has_room(pws, columns) || (whole_row && has_fixed_lines(pws))) return;
    for (u16 c : columns) {
        uchar text[2050];
        cpn(fdget(nullptr, c, line), text, 2049);
        fdadda(nullptr, c, line, text);
        rladda(nullptr, c, line, rlget(nullptr, c, line));
        rladda(nullptr, proposals_of(c), line, 0);
        if (const u16 proposed = proposals_of(c); fdlin(nullptr, proposed) >= line) {
            cpn(fdget(nullptr, proposed, line), text, 2049);
            fdadda(nullptr, proposed, line, text);
        }
    }
}
