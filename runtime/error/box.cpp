// How a box looks and where it stands.
#include "error.h"
#include "host.h"
#include "printing.h"

namespace
{

constexpr COLORREF rgb(u32 r, u32 g, u32 b) { return r | g << 8 | b << 16; }
constexpr COLORREF paper = rgb(255, 255, 255), ink = rgb(33, 37, 41), edge = rgb(173, 181, 189);
constexpr COLORREF red = rgb(192, 57, 43), amber = rgb(201, 129, 20), blue = rgb(47, 111, 173),
                   grey = rgb(95, 107, 122);
constexpr std::string_view rule = "[line]";

struct Look {
    COLORREF accent;
    const char* sign;
};

Look look_of(const Notice& notice)
{
    if (notice.flags & MSGF_ATTENTION || notice.text.starts_with('?')) return {red, "!"};
    if (notice.text.starts_with('!')) return {amber, "!"};
    switch (notice.flags & 0x70) {  // one of the four styles
        case MSGF_ERROR:
            return {red, "!"};
        case MSGF_WARNING:
            return {amber, "!"};
        case MSGF_QUESTION:
            return {blue, "?"};
        default:
            return {notice.choices.size() > 1 ? blue : grey, notice.choices.size() > 1 ? "?" : "i"};
    }
}

void replace_all(std::string& text, std::string_view from, std::string_view to)
{
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
}

std::vector<std::string> lines_of(std::string text)
{
    replace_all(text, "\r\n", "\xFE");
    replace_all(text, "\xC3\xBE", "\xFE");  // as an editor writes that byte
    replace_all(text, "[QUENVALE]", "Quenvale");
    std::vector<std::string> lines(1);
    for (const char c : text) {
        if (c == '\r' || c == '\n' || c == '\xFE')
            lines.emplace_back();
        else if (c != '\t')
            lines.back() += c;
        else
            lines.back() += "    ";
    }
    return lines;
}

class Painter  // on the window and on its copy
{
public:
    explicit Painter(PWS* pws) : pws_(pws)
    {
        for (const HDC dc : {pws->screenDC, pws->memDC})
            if (dc) SelectClipRgn(dc, 0);
    }
    void fill(i32 x, i32 y, i32 w, i32 d, COLORREF colour) const
    {
        const RECT area{x, y, x + w, y + d};
        const HBRUSH brush = CreateSolidBrush(colour);
        for (const HDC dc : {pws_->screenDC, pws_->memDC})
            if (dc) FillRect(dc, &area, brush);
        DeleteObject(brush);
    }
    void text(const std::string& line, i32 x, i32 y, i32 w, i32 d, uchar size, COLORREF colour, COLORREF under) const
    {
        if (line.empty()) return;
        pcoord box{};
        box.x = u16(x);
        box.y = u16(y);
        box.w = u16(w);
        box.d = u16(d);
        box.font_size = size;
        print_text_xyz(line.c_str(), colour, under, &box);
    }

private:
    PWS* pws_;
};

i32 width_of(const std::string& text, uchar size) { return measure_text(1, text.c_str(), "", 0, size, 0); }

// Texts with markup keep their lines: what it sets for one part holds for the next.
std::vector<std::string> wrapped(const std::vector<std::string>& lines, bool is_plain, uchar size, i32 widest)
{
    std::vector<std::string> result;
    for (std::string line : lines) {
        while ((is_plain || line.find("{{") == line.npos) && width_of(line, size) > widest) {
            size_t cut = line.rfind(' ');
            while (cut != line.npos && cut && width_of(line.substr(0, cut), size) > widest)
                cut = line.rfind(' ', cut - 1);
            if (cut == line.npos || !cut) break;
            result.push_back(line.substr(0, cut));
            line.erase(0, cut + 1);
        }
        result.push_back(std::move(line));
    }
    return result;
}

struct Layout {
    std::vector<std::string> lines;
    uchar size;              // of the letters
    i32 line, margin, sign;  // depth of a line, room around things, size of the sign
    i32 x, y, w, d;          // the box
    i32 text_x, text_y;
};

Layout lay_out(const PWS* pws, const Notice& notice)
{
    RECT window{};
    GetClientRect(pws->app_handle, &window);
    Layout l{};
    l.size = uchar(gbl->G_font_size ? gbl->G_font_size : 16);
    const i32 least = pws->y_adj ? l.size * pws->y_adj / 100 : l.size;  // letters and rules shrink with the window
    l.line = std::max(measure_text(1, "Xg", "", 0, l.size, 0x10000), least) + 3;
    l.margin = notice.keeps_aside && notice.choices.empty() ? l.line / 2 : l.line * 3 / 4;
    l.sign = l.line + 6;
    l.lines = wrapped(lines_of(words_of(notice.text.c_str())), notice.is_plain, l.size, window.right * 2 / 3);

    i32 width = 0;
    for (const std::string& line : l.lines)
        if (line != rule) width = std::max(width, width_of(line, l.size) + 4);
    if (notice.input_width)
        width = std::max(width, width_of(l.lines.back(), l.size) +
                                    std::max(width_of("n", l.size), 4) * i32(std::min(notice.input_width, 40u)) + 16);
    const i32 text_depth = i32(l.lines.size()) * l.line, above = std::max(0, (l.sign - text_depth) / 2);
    const i32 before_text = l.sign + 2 * l.margin + 2;
    l.w = before_text + width + l.margin;
    l.d = text_depth + 2 * (above + l.margin);
    if (notice.around.right) {  // buttons of the caller, below the text
        l.x = notice.around.left - before_text;
        l.y = notice.around.top - l.margin / 2 - l.d + l.margin;
        l.w = std::max(l.w, notice.around.right + l.margin - l.x);
        l.d = notice.around.bottom + l.margin - l.y;
    } else {
        if (!notice.choices.empty()) {
            l.w = std::max(l.w, ((l.line + 9) * 5 / 2 + 8) * i32(notice.choices.size()) + 28);
            l.d += l.line + 18;
        }
        l.x = notice.x < 0 ? (window.right - l.w) / 2 : notice.x;
        l.y = notice.y < 0 ? (window.bottom - l.d) / 2 : notice.y;
    }
    l.w = std::min(l.w, window.right);
    l.d = std::min(l.d, window.bottom);
    if (notice.keeps_aside) {
        constexpr i32 gap = 8;
        const POINT free =
            free_place(pws, l.w + 2 * gap, l.d + 2 * gap, {l.x - gap, l.y - gap}, !notice.choices.empty());
        l.x = free.x + gap;
        l.y = free.y + gap;
    }
    l.x = std::clamp(l.x, 0, window.right - l.w);
    l.y = std::clamp(l.y, 0, window.bottom - l.d);
    l.text_x = l.x + before_text;
    l.text_y = l.y + l.margin + above;
    return l;
}

void paint(PWS* pws, const Layout& l, Notice& notice)
{
    const Painter painter(pws);
    const Look look = look_of(notice);
    const i32 room = l.x + l.w - l.margin - l.text_x, sign_width = width_of(look.sign, l.size);
    painter.fill(l.x, l.y, l.w, l.d, edge);
    painter.fill(l.x + 1, l.y + 1, l.w - 2, l.d - 2, paper);
    painter.fill(l.x, l.y, 4, l.d, look.accent);
    painter.fill(l.x + l.margin + 2, l.y + l.margin, l.sign, l.sign, look.accent);
    painter.text(look.sign, l.x + l.margin + 2 + (l.sign - sign_width) / 2, l.y + l.margin + 3, sign_width + 4, l.line,
                 l.size, paper, look.accent);
    i32 y = l.text_y;
    for (const std::string& line : l.lines) {
        if (line == rule)
            painter.fill(l.text_x, y + l.line / 2, room, 1, edge);
        else
            painter.text(line, l.text_x, y, room, l.line, l.size, ink, paper);
        y += l.line;
    }
    if (!notice.input_width) return;
    const i32 x = l.text_x + width_of(l.lines.back(), l.size) + 6;
    notice.input = {x, y - l.line, l.x + l.w - l.margin, y};
    painter.fill(x - 2, y - l.line - 2, notice.input.right - x + 4, l.line + 4, edge);
    painter.fill(x - 1, y - l.line - 1, notice.input.right - x + 2, l.line + 2, paper);
}

help_box* box_of(MMD* record) { return reinterpret_cast<help_box*>(record->MMD_buf); }

bool keep_pixels(PWS* pws, help_box& box)
{
    box.save_dc = CreateCompatibleDC(pws->screenDC);
    box.box_dc = CreateCompatibleDC(pws->screenDC);
    box.save_bitmap = CreateCompatibleBitmap(pws->screenDC, box.w, box.d);
    box.box_bitmap = CreateCompatibleBitmap(pws->screenDC, box.w, box.d);
    if (!box.save_dc || !box.box_dc || !box.save_bitmap || !box.box_bitmap) return false;
    box.save_old = SelectObject(box.save_dc, box.save_bitmap);
    box.box_old = SelectObject(box.box_dc, box.box_bitmap);
    const HDC plain = pws->memDC ? pws->memDC : pws->screenDC;  // without the VOID mark, which comes back by itself
    return BitBlt(box.save_dc, 0, 0, box.w, box.d, plain, box.x, box.y, SRCCOPY);
}

}  // namespace

PWS* screen_of_thread()
{
    // Asked without krt_pws, which would make a workspace for a thread that has none.
    const u32 me = GetCurrentThreadId();
    PWS* found = nullptr;
    krt_lock_threads(1);
    for (u32 i = 0; i < std::size(gbl->threadID) && gbl->threadID[i] != 0xFFFFFFFF; ++i)
        if (gbl->threadID[i] == me) found = gbl->threadPWS[i];
    krt_lock_threads(0);
    return found && found->app_handle && found->screenDC && found->inps ? found : nullptr;
}

// A box would be painted onto the page, which would wait for a key.
bool is_printing(const PWS* pws)
{
    return pws && pws->hDC && pws->hDC == pws->G_printerDC && pws->DC_lock_id == GetCurrentThreadId();
}

bool is_quiet(const PWS* pws) { return !pws || is_printing(pws) || pws->G_control & GC_QUIET || gbl->quit == 3; }

Notice notice(u32 flags, ctext text)
{
    Notice made{flags, std::string(text.whole())};
    replace_all(made.text, "\xFF", "\xFE");
    return made;
}

void place(PWS* pws, Notice& notice, u16 row, u16 col)
{
    if (!row && !col) return;
    const bool pixels = notice.flags & MSGF_PIXELS;
    const auto scaled = [](i32 n, u16 percent) { return percent ? n * percent / 100 : n; };
    notice.x = scaled(pixels ? col : col * gbl->G_standard_col, pws->x_adj);
    notice.y = scaled(pixels ? row : row * gbl->G_standard_row, pws->y_adj);
}

std::vector<u16> add_buttons(PWS* pws, const MMD* record, const Notice& notice)
{
    constexpr i32 gap = 8;
    const help_box& box = *reinterpret_cast<const help_box*>(record->MMD_buf);
    const u16 size = gbl->G_font_size;
    const i32 depth = measure_text(1, "Xg", "", 0, size, 0x10000) + 12;
    i32 right = box.x + box.w - 2 * gap;
    std::vector<u16> handles;
    const InsideBox inside(pws);
    for (size_t i = notice.choices.size(); i-- > 0;) {
        const Choice& choice = notice.choices[i];
        BS face{};
        face.w = u16(std::max(measure_text(1, choice.caption, "", 0, size, 0) + 28, depth * 5 / 2));
        face.d = u16(depth);
        right -= face.w;
        face.x = u16(right);
        right -= gap;
        face.y = u16(box.y + box.d - depth - gap);
        face.key = choice.key;
        face.text = reinterpret_cast<const uchar*>(choice.caption);
        face.flags = BTN_UNSCALED | (notice.preset == i && notice.choices.size() > 1 ? BTN_MODE4 : 0);
        handles.insert(handles.begin(), button(&face));
    }
    return handles;
}

// A painter that fails reports it through here, and then there must be no second box.
static thread_local bool painting;
void forget_painting() { painting = false; }

MMD* show_box(PWS* pws, Notice& notice)
{
    if (painting) return nullptr;
    unhelp();
    if (pws->G_12control & GC12_BEHIND) send_message(pws->app_handle, pws, WM_COMMAND, HOST_FORWARD, 0);
    struct Mark {
        Mark() { painting = true; }
        ~Mark() { painting = false; }
    } const mark;

    MMD* record = getmod(sizeof(help_box));
    if (!record) return nullptr;
    i16 none = 0;
    i16& as_typed = notice.is_plain && pws->inps ? pws->inps->raw_markup : none;
    const Keep shown_so(as_typed, i16(1));
    const Layout layout = lay_out(pws, notice);
    help_box& box = *box_of(record);
    box.x = layout.x;
    box.y = layout.y;
    box.w = layout.w;
    box.d = layout.d;
    {
        const DrawingLock lock(pws);
        if (!keep_pixels(pws, box)) {
            for (const HANDLE dc : {box.save_dc, box.box_dc}) DeleteDC(dc);
            for (const HANDLE bitmap : {box.save_bitmap, box.box_bitmap}) DeleteObject(bitmap);
            fremod(record);
            return nullptr;
        }
        paint(pws, layout, notice);
        BitBlt(box.box_dc, 0, 0, box.w, box.d, pws->screenDC, box.x, box.y, SRCCOPY);
    }
    box.extra[0] = getmod(u32(notice.text.size() + 1));  // the text itself, for whoever cannot see
    if (box.extra[0]) std::memcpy(box.extra[0]->MMD_buf, notice.text.c_str(), notice.text.size() + 1);
    pws->G_hlp_x = u16(box.x);
    pws->G_hlp_y = u16(box.y);
    pws->G_hlp_w = u16(box.w);
    pws->G_hlp_d = u16(box.d);
    pws->G_hlpmsgMMD = record;
    pws->G_control |= GC_BOX_SHOWN;
    pws->G_2control |= GC2_CLIP_BOX;
    pws->G_4control |= GC4_HELP_CLIPS;
    return record;
}
