// The rows of a list on the screen, and the keys that move among them.
#include "table.h"
#include "scanner.h"

namespace
{

constexpr i32 bar_width = 14, indent = 5;
constexpr u32 typing_pause = 1200;  // ms after which letters begin a new word

bool at_right(u32 format) { return format & (0x40 | 0x80); }
bool is_mark(u32 format) { return format & 0x20 && !(format & 0x1000); }

std::string plain(std::string text)  // without inline markup, and without what pads an amount
{
    for (size_t open; (open = text.find("{{")) != text.npos;) {
        const size_t close = text.find("}}", open);
        text.erase(open, close == text.npos ? text.npos : close + 2 - open);
    }
    text.erase(0, text.find_first_not_of(' '));
    return text;
}

bool is_figure(std::string_view typed)
{
    return !typed.empty() && typed.find_first_not_of("0123456789.,-/") == typed.npos;
}

bool begins_so(const std::string& text, const std::string& typed)
{
    return !cmpbcn(text.c_str(), typed.c_str(), int(typed.size()));
}

}  // namespace

static bool only_resize_waits(PWS* pws)
{
    LockWord lock(pws->key_lock);
    return pws->kput_ptr == 1 && pws->kchar_buf[0] == KEY_RESIZE;
}

u16 next_event(PWS* pws, u32 ms)
{
    const auto waiting = [&] {
        if (pws->G_auto_mode || pws->G_2control & GC2_STOP || KRT_get_global()->quit == 3) return true;
        LockWord lock(pws->key_lock);
        return pws->kput_ptr && pws->kchar_buf[0];
    };
    if (!waiting()) {
        krt_commit();
        krt_end_read();
        InUse alive(pws);
        if (MsgWaitForMultipleObjects(1, pws->event_handle, 0, ms, 0x4FF) == WAIT_MESSAGE)
            for (MSG message; PeekMessageA(&message, 0, 0, 0, 1);) DispatchMessageA(&message);
        if (!waiting()) return 0;
    }
    const u16 wanted = std::exchange(pws->G_want_mouse_msg, u16(1));  // as they come
    if (only_resize_waits(pws)) queue_event(pws, KEY_481);  // which the wait swallows, to go on for the next key
    INP none{};
    const u16 key = getachar(&none);
    pws->G_want_mouse_msg = wanted;
    return key == KEY_481 ? u16(0) : key;
}

// ---- Painting

i32 Table::depth_of_line()
{
    const u16 size = KRT_get_global()->G_font_size;
    return std::max(measure_text(1, "Xg", "", 0, size ? size : 16, 0x10000), 12) + 4;
}

i32 Table::width_of(const std::string& line) const
{
    pcoord box{};
    box.font_size = uchar(KRT_get_global()->G_font_size);
    return measure_text_xyz(1, line.c_str(), &box);
}

void Table::fill(i32 x, i32 y, i32 w, i32 d, COLORREF colour) const
{
    if (w <= 0 || d <= 0) return;
    const RECT area{x, y, x + w, y + d};
    const HBRUSH brush = CreateSolidBrush(colour);
    for (const HDC dc : {pws_->screenDC, pws_->memDC})
        if (dc) FillRect(dc, &area, brush);
    DeleteObject(brush);
}

void Table::write(const std::string& line, i32 x, i32 y, i32 w, COLORREF colour, COLORREF under, bool right) const
{
    if (line.empty()) return;
    pcoord box{};
    const i32 moved = right ? std::max(w - width_of(line) - 2, 0) : 0;
    box.x = u16(x + moved);
    box.y = u16(y);
    box.w = u16(std::max(w - moved, 1));
    box.d = u16(std::max(row_depth - 2, 1));
    box.font_size = uchar(KRT_get_global()->G_font_size);
    print_text_xyz(line.c_str(), colour, under, &box);
}

void Table::place(i32 x, i32 y, i32 w, i32 shown_lines)
{
    lines = u32(shown_lines);
    area_ = {x, y, x + w, y + (shown_lines + headings) * row_depth};
}

void Table::paint()
{
    const DrawingLock lock(pws_);
    for (const HDC dc : {pws_->screenDC, pws_->memDC})
        if (dc) SelectClipRgn(dc, 0);
    if (headings) {
        const COLORREF sheet = pws_->G_patd.rgb_fill;
        fill(area_.left, area_.top, area_.right - area_.left, row_depth, sheet);
        i32 x = area_.left;
        for (const TableColumn& column : columns) {
            const i32 room = std::min(column.width, area_.right - x) - 2 * indent;
            write(column.heading, x + indent, area_.top, room, pws_->G_patd.rgb_text, sheet, at_right(column.format));
            x += column.width;
        }
        fill(area_.left, rows_y() - 1, area_.right - area_.left, 1, pws_->G_mskd.rgb_bottom40);
    }
    paint_rows(top, top + lines);
    paint_bar();
}

void Table::paint_rows(u32 from, u32 to)
{
    const DrawingLock lock(pws_);
    const GBL* global = KRT_get_global();
    for (u32 row = std::max(from, top); row < std::min(to, top + lines); ++row) {
        const COLORREF under = row == current && row < rows ? global->G_mskrev.rgb_mask : pws_->G_mskd.rgb_mask;
        const i32 y = rows_y() + i32(row - top) * row_depth, bar = scrolls() ? bar_width : 0;
        fill(area_.left, y, area_.right - area_.left - bar, row_depth, under);
        i32 x = area_.left;
        for (u32 i = 0; row < rows && i < columns.size(); ++i) {
            const TableColumn& column = columns[i];
            const i32 room = std::min(column.width, area_.right - bar - x) - 2 * indent;
            write(text(row, i), x + indent, y + 1, room, column.quiet ? pws_->G_patd.rgb_text : pws_->G_mskd.rgb_text,
                  under, at_right(column.format));
            x += column.width;
        }
    }
}

void Table::paint_bar()
{
    if (!scrolls()) return;
    const pcolor& colours = KRT_get_global()->G_scrollbar_disp;
    const i32 depth = i32(lines) * row_depth, x = area_.right - bar_width;
    const i32 thumb = std::max(depth * i32(lines) / i32(rows), 18);
    const i32 at = i32(i64(depth - thumb) * top / (rows - lines));
    fill(x, rows_y(), bar_width, depth, colours.rgb_fill);
    fill(x + 2, rows_y() + at, bar_width - 4, thumb, colours.rgb_top40);
}

// ---- Moving

void Table::go_to(i64 row)
{
    if (!rows) return;
    const u32 before = current, old_top = top;
    current = u32(std::clamp<i64>(row, 0, rows - 1));
    if (current < top) top = current;
    if (current >= top + lines) top = current - lines + 1;
    if (top != old_top) {
        paint_rows(top, top + lines);
        paint_bar();
    } else if (before != current) {
        paint_rows(before, before + 1);
        paint_rows(current, current + 1);
    }
}

void Table::drag_bar(i32 y)
{
    const i32 depth = i32(lines) * row_depth;
    const i64 wanted = i64(y - rows_y()) * (rows - lines) / std::max(depth, 1);
    const u32 before = top;
    top = u32(std::clamp<i64>(wanted, 0, rows - lines));
    if (top == before) return;
    current = std::clamp(current, top, top + lines - 1);
    paint_rows(top, top + lines);
    paint_bar();
}

// Letters lead to the next row that begins with them, looked for column by column.
void Table::type(uchar c)
{
    if (timeGetTime() - typed_at_ > typing_pause) typed_.clear();
    if (c == ' ' && typed_.empty()) return;
    if (typed_.empty()) typed_from_ = current;
    typed_ += char(c);
    look_for_typed(typed_.size() == 1 ? 1 : 0);  // the same letter again goes on to the next one
}

// "*smith*" is typed where "*" opens a list, too.
std::string_view Table::typed() const
{
    std::string_view text = typed_;
    if (scan_lead && text.starts_with(scan_lead)) text.remove_prefix(1);
    while (text.ends_with('*')) text.remove_suffix(1);
    return text;
}

void Table::look_for_typed(u32 start)
{
    const std::string wanted(typed());
    typed_at_ = timeGetTime();
    missed = false;
    if (wanted.empty()) return;
    u32 open = u32(columns.size()), found = 0;  // columns before the best one so far
    for (u32 i = start; i < rows + start && open; ++i) {
        const u32 row = (typed_from_ + i) % rows;  // the marked one, too, when more than its first letter is typed
        for (u32 column = 0; column < open; ++column) {
            if (is_mark(columns[column].format) || !begins_so(plain(text(row, column)), wanted)) continue;
            open = column;
            found = row;
        }
    }
    missed = open == columns.size();
    missed ? fingers_.go_on() : go_to(found);
}

void Table::forget_typed()
{
    typed_.clear();
    missed = false;
}

bool Table::is_scan() const
{
    return !typed().empty() && (pws_->kctrl & KEY_ENDS_CODE || (scan_lead && typed_[0] == scan_lead));
}

Table::Answer Table::let_fall()
{
    forget_typed();
    fingers_.let_fall();
    falls_ = true;
    return nothing;
}

// Behind a word that fits no row an Enter would choose one that nobody has looked at. Only then it shows whether somebody
// has typed that word or a scanner.
bool Table::is_meant_below(u16 key)
{
    if (!came_unasked || !key || key >= KEY_481 || pws_->G_2control & GC2_CLOSE_ASKED) return false;
    if (fingers_.rest()) return falls_ = false;
    return falls_ || (missed && !is_text(key) && !(key == KEY_ENTER && is_scan()));
}

// A code means only what bears it, not what begins so or costs as much. An item has more codes than its row shows, and
// one that is for sale is nobody's number among the customers.
bool Table::look_for_code()
{
    if (const DMA item = item_with_code(pws_->G_dbapl, unknown); item && record)
        for (u32 row = 0; row < rows; ++row)
            if (record(row) == item) return go_to(row), true;
    if (scan_lead && is_code_of_item(pws_->G_dbapl, unknown)) return false;
    for (u32 column = 0; column < columns.size(); ++column) {
        if (is_mark(columns[column].format) || at_right(columns[column].format)) continue;
        for (u32 row = 0; row < rows; ++row)
            if (!cmpbn(plain(text(row, column)).c_str(), unknown.c_str())) return go_to(row), true;
    }
    return false;
}

// People see which row is lit, and mean that one. Who scans looks at what he holds, and a figure behind an entry may be
// how many he takes, not a house in Elm Street.
Table::Answer Table::take_enter()
{
    const bool is_code = is_scan(), is_whole = is_code || (came_unasked && is_figure(typed()));
    unknown = is_whole ? typed() : "";
    forget_typed();
    if (is_whole && !look_for_code()) return !is_code ? let_fall() : scan_lead ? scanned : (MessageBeep(0), nothing);
    unknown.clear();
    return !rows ? left : pws_->G_shift_down ? given_back : chosen;
}

// He goes by eye now.
void Table::step_to(i64 row)
{
    forget_typed();
    go_to(row);
}

Table::Answer Table::press(u16 key)
{
    const i32 x = pws_->G_mouse_x, y = pws_->G_mouse_y;
    if (x < area_.left || x >= area_.right || y < area_.top || y >= area_.bottom) return elsewhere;
    if (y < rows_y()) {
        i32 edge = area_.left;
        for (u32 i = 0; i < columns.size(); ++i)
            if (x < (edge += columns[i].width)) {
                if (heading_clicked) heading_clicked(i);
                break;
            }
        return nothing;
    }
    if (scrolls() && x >= area_.right - bar_width) {
        dragging_ = true;
        drag_bar(y);
        return nothing;
    }
    const u32 row = top + u32((y - rows_y()) / row_depth);
    if (row >= rows) return nothing;
    step_to(row);
    return key == MOUSE_RIGHT ? given_back : nothing;
}

Table::Answer Table::take_key(u16 key)
{
    if (is_meant_below(key)) return let_fall();
    const i64 page = std::max(lines, 2u) - 1;
    if (key && key != MOUSE_MOVE) unknown.clear();
    switch (key) {
        case 0:
            return nothing;
        case KEY_UP:
            step_to(i64(current) - 1);
            return nothing;
        case KEY_DOWN:
            step_to(i64(current) + 1);
            return nothing;
        case KEY_PGUP:
            step_to(i64(current) - page);
            return nothing;
        case KEY_PGDN:
            step_to(i64(current) + page);
            return nothing;
        case KEY_HOME:
        case KEY_CTRL_LEFT + 5:  // Ctrl+Home
            step_to(0);
            return nothing;
        case KEY_END:
        case KEY_CTRL_LEFT + 6:
            step_to(i64(rows) - 1);
            return nothing;
        case KEY_ENTER:
        case KEY_TAB:
            return take_enter();
        case KEY_BACKSPACE:
            if (!typed_.empty()) typed_.pop_back();
            look_for_typed();
            return nothing;
        case KEY_ESC:
        case KEY_QUIT:
            return left;
        case MOUSE_WHEEL_UP:
        case MOUSE_WHEEL_DOWN:
            step_to(i64(current) + (key == MOUSE_WHEEL_UP ? -3 : 3));
            return nothing;
        case MOUSE_PRESS:
        case MOUSE_RIGHT:
            return press(key);
        case MOUSE_DOUBLE:
            return nothing;  // its first click has chosen
        case MOUSE_MOVE:
            if (dragging_ && pws_->G_lbuttondown) drag_bar(pws_->G_mouse_y);
            return nothing;
        case MOUSE_RELEASE: {
            if (std::exchange(dragging_, false)) return nothing;
            const i32 x = pws_->G_mouse_x, y = pws_->G_mouse_y;
            const bool on_row = x >= area_.left && x < area_.right && y >= rows_y() && y < area_.bottom &&
                                top + u32((y - rows_y()) / row_depth) == current && current < rows;
            return on_row ? chosen : nothing;
        }
        default:
            if (is_text(key)) {
                type(uchar(key));
                return nothing;
            }
            return key < 256 || key >= MOUSE_PRESS ? nothing : elsewhere;
    }
}
