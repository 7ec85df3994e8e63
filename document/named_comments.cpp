// Lists of dated comments on the screens of the masters: sorting, important marks, and one text enlarged to a page.
#include "named.h"

namespace document
{

namespace
{

constexpr u16 ON_CAPTION = 3;

bool was_clicked(const PWS* pws) { return pws->G_action == EXIT_PRESS || pws->G_action == EXIT_SEARCH; }

const ListColumn* column_of(const CommentList& list, u16 prompt_number)
{
    // A column that isn't on the present screen counts as missing. The pointer leads into the
    // list's own vector, so it is good only as long as that list.
    for (const ListColumn& column : list.columns)
        if (column.prompt == prompt_number && on_screen(prompt_number)) return &column;
    return nullptr;
}

// Below 0 when the first line stands before the second. Dates compare as days.
int compare(const ListColumn& column, Column kind, const std::string& a, const std::string& b)
{
    if (kind == Column::date) return int(dttos(a.c_str())) - int(dttos(b.c_str()));
    // Letter case is ignored only if both the column and the kind asked for are plain text. The
    // sort uses this to compare the same column exactly in its second pass.
    return column.kind == Column::plain_text && kind == Column::plain_text ? cmpbn(a.c_str(), b.c_str())
                                                                           : cmpb(a.c_str(), b.c_str());
}

using Row = std::vector<std::string>;  // one line of every column

std::vector<Row> rows_of(const CommentList& list)
{
    u16 lines = 0;
    for (const u16 counted : list.counted)
        lines = std::max(lines, on_screen(counted) ? fdlin(nullptr, counted) : u16(0));
    std::vector<Row> rows(lines);
    for (u16 line = 1; line <= lines; ++line)
        for (const ListColumn& column : list.columns)
            rows[line - 1].emplace_back(ctext(text_of(column.prompt, line)).line());
    return rows;
}

}  // namespace

// Dates: direction 0 puts the oldest first, 1 the newest. Texts: 0 the largest first, 1 the smallest.
void sort_comments(Named& m)
{
    PWS* pws = m.pws;
    named_static& block = m.block;
    const u16 clicked = pws->G_mouse_prompt;
    if (pws->G_prompt != clicked || pws->where_click != ON_CAPTION || !was_clicked(pws)) return;
    for (const CommentList& list : m.lists()) {
        if (!column_of(list, clicked) || !*fdget(nullptr, clicked, 0)) continue;
        if (!begin_change(m)) return;
        block.last_column = std::exchange(block.sort_column, clicked);
        // The direction turns with each click, also when another column is clicked. It starts as
        // 1, so the first click gives 0: dates with the oldest first, texts with the largest.
        block.last_direction = std::exchange(block.sort_direction, u16(!block.sort_direction));
        std::vector<Row> rows = rows_of(list);
        if (rows.size() < 2) return;
        const auto ordered = [&](u16 by, u16 direction, bool exact, const Row& a, const Row& b) {
            const ListColumn* column = column_of(list, by);
            // The column clicked before may belong to another list, or there was none. It then has
            // no say, and the stable sort leaves equal lines in their order.
            if (!column) return 0;
            const size_t i = size_t(column - list.columns.data());
            const Column kind = exact && column->kind == Column::plain_text ? Column::text : column->kind;
            const int order = compare(*column, kind, a[i], b[i]);
            // Dates rise with direction 0 and texts fall with it; direction 1 reverses both.
            return (column->kind == Column::date) == (direction == 0) ? order : -order;
        };
        std::stable_sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) {
            const int order = ordered(block.sort_column, block.sort_direction, false, a, b);
            // Lines that are equal in the clicked column are ordered by the one clicked before, in
            // its own direction. After two clicks on the same plain text this second comparison is
            // exact and parts lines that differ only in letter case.
            return (order ? order : ordered(block.last_column, block.last_direction, true, a, b)) < 0;
        });
        for (size_t i = 0; i < rows.size(); ++i)
            for (size_t c = 0; c < list.columns.size(); ++c)
                if (on_screen(list.columns[c].prompt)) set_line(list.columns[c].prompt, u16(i + 1), rows[i][c].c_str());
        prompt(PF_VALUE, clicked);  // the cursor stands in it, so the engine leaves it to us
        return;
    }
}

void toggle_important(Named& m)
{
    PWS* pws = m.pws;
    const u16 clicked = pws->G_mouse_prompt, line = pws->G_mouse_line;
    // A click on the caption belongs to sort_comments.
    if (!was_clicked(pws) || pws->where_click == ON_CAPTION || !on_screen(clicked)) return;
    for (const CommentList& list : m.lists()) {
        if (list.mark != clicked) continue;
        if (!begin_change(m)) return;
        set_line(clicked, line, is_blank(text_of(clicked, line)) ? "!" : "");
        return;
    }
}

void expand_comments(Named& m)
{
    // The same command leads back: when a text is already enlarged, it is put back in its place.
    if (m.block.expand_from_pmt) {
        shrink_comments(m);
        return;
    }
    const u16 source = m.expand_source(page(0));
    if (!on_screen(source)) return;
    const bool in_text = m.pws->G_prompt == source;
    // Line and scroll position are noted before the page turns and set again after it, but only if
    // the cursor stood in the text that is enlarged.
    const u16 line = in_text ? m.pws->G_fldlin : 0, top = in_text ? get_topline(source) : 0;
    m.block.expand_from_pmt = source;
    const std::string text = reinterpret_cast<const char*>(fdget(nullptr, source, 0));
    fdput(nullptr, m.pmt.p_BC, 0, text.c_str());
    hide_prompt(m.pmt.p_TIME);
    page(m.role.expanded_page);
    if (line) m.pws->G_fldlin = line;
    if (top) put_topline(m.pmt.p_BC, top);
}

static void leave_enlarged(Named& m)
{
    show_prompt(m.pmt.p_TIME);
    // The source is handed to page_of and cleared in the same step, so nothing counts as enlarged
    // any more when the page turns.
    page(m.page_of(std::exchange(m.block.expand_from_pmt, u16(0))));
    put_topline(m.pmt.p_BC, 0);
}

void drop_enlarged(Named& m)
{
    if (m.block.expand_from_pmt) leave_enlarged(m);
}

// Comments stay beside their dates: a line that was opened among them begins a row of its own, and where one was joined
// to another, its row has none.
static void keep_rows(const Named& m, u16 source, std::vector<std::string>& now)
{
    const std::vector<std::string> before = texts_in(nullptr, source);
    size_t behind = 0;  // lines that are as they were, below those that changed
    while (behind < std::min(before.size(), now.size()) && before.rbegin()[i64(behind)] == now.rbegin()[i64(behind)])
        ++behind;
    const u16 below = u16(before.size() - behind + 1);
    for (const CommentList& list : m.lists()) {
        // If not even the last line is as it was, there is nothing below the change that has to be
        // kept in its row.
        if (!behind || !column_of(list, source)) continue;
        for (const ListColumn& column : list.columns)
            for (size_t line = before.size(); line < now.size() && column.prompt != source; ++line)
                if (fdlin(nullptr, column.prompt) >= below) fdaddb(nullptr, column.prompt, below);
        if (now.size() < before.size()) now.insert(now.end() - i64(behind), before.size() - now.size(), "");
    }
}

void shrink_comments(Named& m)
{
    const u16 source = m.block.expand_from_pmt;
    if (!source) return;
    std::vector<std::string> lines = texts_in(nullptr, m.pmt.p_BC);
    // If the change is refused, the page is left all the same and the source keeps its old text.
    if (lines != texts_in(nullptr, source) && begin_change(m)) {
        keep_rows(m, source, lines);
        // Emptied first, so that no old lines remain behind a text that has become shorter.
        fdput(nullptr, source, 0, "");
        for (size_t line = 0; line < lines.size(); ++line) fdputf(nullptr, source, u16(line + 1), lines[line].c_str());
    }
    leave_enlarged(m);
    m.pws->G_fldlin = 1;
    m.pws->G_action = EXIT_NONE;
}

bool leave_enlarged_page(Named& m)
{
    const u16 exit = m.pws->G_action;
    // In lists and longer texts these move by lines.
    if ((exit == EXIT_PGUP || exit == EXIT_PGDN) && action(m.pws->G_prompt) & PA_BY_LINE) return true;
    if (!m.block.expand_from_pmt) return false;
    // Has to be noted before shrink_comments, which sets G_action to EXIT_NONE.
    const bool by_key = m.pws->G_action == EXIT_NEXT_PAGE || m.pws->G_action == EXIT_PREV_PAGE;
    shrink_comments(m);
    return by_key;
}

}  // namespace document
