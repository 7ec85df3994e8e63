// What codes draw or change beside plain text: lines, boxes, pictures, fitted text, bar codes, and the groups that
// make links.
#include "markup.h"

// ---- lines and boxes

void Markup::open_clip() const
{
    if (pws_->is_clip_region) clip_to(pws_, f_->dc, nullptr);
}

void Markup::close_clip() const
{
    if (!pws_->is_clip_region) return;
    const RECT area{own_->field_clip.left, own_->field_clip.top, own_->field_clip.right, own_->field_clip.bottom};
    clip_to(pws_, f_->dc, &area);
}

static i32 report_shift(const PWS* pws, const INP* f)  // a page already has the box's own shift in its lines
{
    return (pws->G_3control & GC3_PRINTER_METRICS) && !(pws->G_3control & GC3_ENLARGE) ? f->xyz->y_center : 0;
}

void Markup::draw_pending_lines()
{
    if (!across_.on && !down_.on && !box_.on) return;
    const i32 inside = print_units_ && pws_->G_horz_pix_cvt ? i32(i64(pws_->G_horz_pix_cvt) * 50 / 10000) : 0;
    const bool painted = !f_->measure_only && !f_->locate_only;
    if (painted) {
        if (box_.on && box_.measured) y_ = std::max(top_of(*line_) + line_->d / 2 - (f_->font_result + 1) / 2, 0);
        const i32 x = left_ + x_;
        i32 y = y_ + rise_ - report_shift(pws_, f_);
        if (box_.on && !print_units_) y = std::max(y, top_of(*line_) + 1);  // letters may be higher than their line
        open_clip();
        const auto line = [&](const Rule& rule, i32 x2, i32 y2) {
            if (rule.alpha) {
                draw_line_transparent(i16(rule.thickness), i16(x), i16(y), i16(x2), i16(y2), i16(rule.alpha - 1),
                                      colour_of_lines());
            } else {
                want_brush(colour_of_lines());
                draw_line(i16(rule.thickness), i16(x), i16(y), i16(x2), i16(y2));
            }
        };
        if (across_.on && across_.length) line(across_, x + across_.length, y);
        if (down_.on && down_.length) line(down_, x, y + down_.length);
        if (box_.on && box_.width) {
            const i32 right = x + box_.width, bottom = y + box_.depth;
            want_brush(colour_of_lines());
            draw_line(i16(box_.across), i16(x), i16(y), i16(right), i16(y));
            draw_line(i16(box_.down), i16(right), i16(y), i16(right), i16(bottom + box_.across));
            draw_line(i16(box_.across), i16(x), i16(bottom), i16(right), i16(bottom));
            draw_line(i16(box_.down), i16(x), i16(y), i16(x), i16(bottom));
        }
        close_clip();
    }
    if (across_.on) x_ += across_.length;
    if (down_.on) x_ += down_.thickness;
    if (box_.on) x_ += !box_.measured ? box_.width : f_->measure_only ? i32(pws_->G_horz_pix_cvt / 100) : inside;
    across_.on = down_.on = box_.on = false;
}

// ---- pictures

// Text begins somewhat behind the edge of its box; a picture as wide as the box would end outside.
static void stay_inside(i32& at, u32 size, i32 from, i32 room)
{
    if (i32(size) <= room) at = std::max(std::min(at, from + room - i32(size)), from);
}

void Markup::draw_pending_picture()
{
    std::string name = picture_.name;
    if (!picture_.appended.empty()) name += "/T=" + picture_.appended;  // opacity, or a colour left out
    i32 x = text_x_ + x_, y = text_y_ - report_shift(pws_, f_);
    u32 width = picture_.width, depth = picture_.depth;
    u16 flag = 3;  // sizes are ten-thousandths of a unit
    if (pws_->G_4control & GC4_PIXEL_SIZES) {
        flag = 4;  // the window's own pixels
        const bool whole_width = pws_->G_10control & GC10_FIT_WIDTH, whole_depth = pws_->G_10control & GC10_FIT_DEPTH;
        if (whole_width || whole_depth) {
            x = left_of(*line_) + line_->left_margin + 1;
            y = top_of(*line_) + line_->top_margin + 1;
            width = whole_width ? u32(std::max(line_->w - line_->right_margin - line_->left_margin - 2, 0)) : 0;
            depth = whole_depth ? u32(std::max(line_->d - line_->bottom_margin - line_->top_margin - 2, 0)) : 0;
        } else {
            stay_inside(x, width, left_of(*line_) + line_->left_margin,
                        line_->w - line_->left_margin - line_->right_margin);
            const i32 top = top_of(*line_) + line_->top_margin,
                      room = line_->d - line_->top_margin - line_->bottom_margin;
            if (i32(depth) <= room) y = top + (room - i32(depth)) / 2;
        }
    }
    if (pws_->G_3control & GC3_PRINTER_METRICS) flag |= 4;
    open_clip();
    x_ += paint_bitmap(name.c_str(), u16(x), u16(y), width, depth, flag);
    close_clip();
    pws_->G_10control &= ~(GC10_FIT_WIDTH | GC10_FIT_DEPTH);
    pws_->G_4control &= ~GC4_PIXEL_SIZES;
    picture_ = {};
}

// ---- fits: the text up to the next reset is brought into a width and a depth

// While a text is fitted it is measured again and again: a fit in it, in a form that isn't seen below, is left out then.
static thread_local bool fitting = false;

// A fit ends at the next one, too: one inside the other would be measured several times for each time that it is.
static bool ends_fit(const std::basic_string<uchar>& text, size_t at)
{
    static constexpr uchar open[] = "{{", close[] = "}}";
    if (text.compare(at, 2, open)) return false;
    std::string elements(text.begin() + i64(at) + 2, text.begin() + i64(std::min(text.find(close, at), text.size())));
    for (char& c : elements) c = char(std::toupper(uchar(c)));
    if (elements.starts_with('Z')) return true;
    for (size_t from = 0; from < elements.size(); from = std::min(elements.find(',', from), elements.size()) + 1) {
        from = std::min(elements.find_first_not_of(' ', from), elements.size());
        for (const char* fit : {"FI", "SQ", "MI"})
            if (elements.compare(from, 2, fit) == 0) return true;
    }
    return false;
}

void Markup::fit_text(Code& code, size_t from)
{
    size_t end = from;
    while (end < text_.size() && !ends_fit(text_, end)) ++end;
    const Text text = text_.substr(from, end - from);
    if (text.empty() || fitting) return;
    {
        const Keep once(fitting, true);
        const WithBits as_printer(pws_->G_4control, GC4_FIT_PRINTER),
            own_context(pws_->G_9control, GC9_MEASURE_CURRENT);
        const Keep colour(pws_->want_font_rgb, colour_);
        f_->text_limit = code.fit.width;
        switch (code.fit.kind) {
            case 'M':
                fit_exactly(code.fit.width, text);
                break;
            case 'S':
                squeeze(code.fit.width, code.fit.depth, text, code.barcode);
                break;
            default:
                fit_both(code.fit.width, code.fit.depth, text);
        }
        request_font();  // the font that the text is painted in
    }
    pws_->G_squeeze_text_h = pws_->G_squeeze_text_v = 0;
    budget_ = 0;
    fitted_ = true;
    if (pws_->G_10control & GC10_ASPECT) {
        pws_->G_10control &= ~GC10_ASPECT;
        pws_->font_height_adj = 100;
    }
}

void Markup::end_fit()
{
    canvas_.justify(0, 0);
    canvas_.spacing(pws_->font_space_adj);
    fitted_ = false;
}

// What the font leaves over goes between the characters, and the rest of it into the blanks.
void Markup::spread(i32 width, const Text& text, bool loosely)
{
    request_font();
    const i32 count = i32(text.size()), blanks = i32(std::count(text.begin(), text.end(), uchar(' ')));
    canvas_.spacing(0);
    canvas_.justify(0, 0);
    const i32 over = width - canvas_.width(text.data(), count);
    if (!over || !count) return;
    i32 spacing = (loosely ? over + over / 5 : over) / count;
    if (!spacing && over < 0) spacing = -1;
    if (!blanks && spacing * count > over && over > 0) spacing = over / count;
    canvas_.spacing(spacing);
    if (blanks) canvas_.justify(width - canvas_.width(text.data(), count), blanks);
}

static i16 percentage(i32 value, i32 wanted, i32 least)
{
    return i16(std::clamp<i64>(wanted > 0 ? i64(value) * 100 / wanted : 100, least, 32000));
}

void Markup::fit_exactly(i32 width, const Text& text)
{
    if (width <= 0) return;
    pws_->G_squeeze_text_h = 99;
    i32 now = measure(text);
    if (now != width) {
        pws_->G_squeeze_text_h = percentage(now, width, 1);
        for (int round = 0; round < 2; ++round) {
            now = measure(text);
            if (round && now <= width) break;
            pws_->G_squeeze_text_h = i16(std::clamp<i64>(i64(now) * pws_->G_squeeze_text_h / width, 1, 32000));
        }
    }
    spread(width, text, true);
}

void Markup::squeeze(i32 width, i32 depth, const Text& text, bool barcode)
{
    pws_->G_squeeze_text_h = 0;  // as it stands: a squeezed font is made from wider letters
    i32 height = request_font(), now = measure(text);
    if ((width <= 0 || now <= width) && (depth <= 0 || height <= depth)) return;
    pws_->G_squeeze_text_h = 99;
    height = request_font();
    now = measure(text);
    pws_->G_squeeze_text_h = percentage(now, width, 100);
    pws_->G_squeeze_text_v = percentage(height, depth, 100);
    for (int round = 0; round < 3; ++round) {
        height = request_font();
        now = measure(text);
        if (round == 2 || (round && (width <= 0 || now <= width))) break;
        const auto refine = [](i16 percent, i32 is, i32 wanted) {
            return wanted > 0 ? i16(std::clamp<i64>(i64(percent) * is / wanted, 100, 32000)) : percent;
        };
        pws_->G_squeeze_text_h = refine(pws_->G_squeeze_text_h, now, width);
        pws_->G_squeeze_text_v = refine(pws_->G_squeeze_text_v, height, depth);
    }
    if (barcode) {  // their dots are whole ones, so a little narrower may be as wide as before
        while (width > 0 && now > width && pws_->G_squeeze_text_h < 3000) {
            pws_->G_squeeze_text_h = i16(pws_->G_squeeze_text_h * 11 / 10);
            request_font();
            now = measure(text);
        }
    } else if (width > 0 && (pws_->G_squeeze_text_h > 100 || now > width)) {
        spread(width, text, true);
    }
}

void Markup::fit_both(i32 width, i32 depth, const Text& text)
{
    static constexpr uchar line_break[] = "\r";
    const Text first = text.substr(0, text.find(line_break));
    const i32 lines = i32(std::count(text.begin(), text.end(), uchar('\r')));
    pws_->G_squeeze_text_h = pws_->G_squeeze_text_v = 100;
    i32 base = 0;
    for (int round = 0; round < 4; ++round) {
        const i32 line = request_font(), now = measure(first), height = depth > 0 ? line * std::max(lines, 1) : 0;
        if (!base) base = line;
        const bool fits = (width <= 0 || now <= width) && height <= depth;
        if (round == 3 || (round && fits && pws_->G_squeeze_text_h == 100 && pws_->G_squeeze_text_v == 100)) break;
        if (!now || !line) break;
        const auto refine = [](i32 percent, i64 is, i64 wanted) {
            return i16(std::clamp<i64>(percent * is / wanted, 1, 32000));
        };
        if (depth > 0) pws_->G_squeeze_text_v = refine(pws_->G_squeeze_text_v, height, depth);
        if (width > 0)
            pws_->G_squeeze_text_h = refine(pws_->G_squeeze_text_h, now, width);
        else  // only the depth is given: the letters keep their proportions
            pws_->G_squeeze_text_h = pws_->G_squeeze_text_v;
    }
    if (width > 0 && measure(first) < width && first.find(uchar(' ')) != Text::npos) spread(width, first, false);
}

// ---- bar codes

namespace
{
struct BarcodeKind {
    const char* name;
    barcode_kind slot;
    u16 flags, type;
};
constexpr BarcodeKind barcode_kinds[] = {
    {"UPC-A", UPC_A, 0x82, 4},   {"UPC-E", UPC_E, 0x42, 4},     {"EAN-8", EAN_8, 0x22, 4},
    {"EAN-13", EAN_13, 0x12, 4}, {"CODE39", CODE39, 0x88, 1},   {"2OF5", CODE_2OF5, 0x08, 2},
    {"POSTNET", POSTNET, 0, 6},  {"CODE128", CODE128, 0x88, 7}, {"CODEPDF417", CODEPDF417, 3, 8},
};
}  // namespace

// The data behind the code become the text that the kind's font draws as bars; then the font is reset.
void Markup::make_barcode(std::string_view value, Code& code, size_t from)
{
    code.barcode = true;
    const BarcodeKind* kind = nullptr;
    for (const BarcodeKind& known : barcode_kinds) {
        if (value.starts_with(known.name)) kind = &known;
    }
    if (!kind) return;
    const barcode_setting& setting = own_->barcodes[kind->slot];
    if (!*setting.barcode_size) set_barcode_fonts();  // the company's settings, read when the first bar code needs them
    const bool stacked = kind->slot == CODEPDF417;
    if (!stacked && !*setting.barcode_size) return;
    const size_t colon = value.find(':');
    const std::string face(colon != value.npos ? value.substr(colon + 1) : ctext(setting.barcode_font).line());
    u16 flags = kind->flags;
    if (stacked) {
        code.stacked = true;
        if (srhsn(setting.barcode_font, "X2")) flags = 2;
    }
    if (!face.empty()) font_ = add_font(face.c_str());
    size_ = u16(std::clamp<i32>(*setting.barcode_size ? sbtos(setting.barcode_size) : 24, 1, 255));
    code.font = code.face = true;

    const size_t end = std::min(text_.find(uchar('{'), from), group_end_ ? shown_end_ : text_.size());
    if (end <= from) return;
    Text bars;
    const Text data = text_.substr(from, std::min<size_t>(end - from, 1999));
    {  // what it may have to tell is shown in a box, which has a clip region of its own
        const Keep field(own_->field_clip);
        const Keep clipped(pws_->is_clip_region);
        barcode_encode(data.c_str(), bars, flags, kind->type);
    }
    close_clip();
    barcode_end_ = from + bars.size();
    static constexpr uchar reset[] = "{{f=}}";
    bars += reset;
    text_.replace(from, end - from, bars);
    for (size_t* place : {&group_end_, &shown_end_}) {
        if (*place) *place = *place + bars.size() - (end - from);
    }
}

// ---- groups: highlighted words and links

void Markup::open_group(size_t at)
{
    group_end_ = matching(at + 1, 1);
    shown_end_ = group_end_;
    for (size_t i = at + 1; i < group_end_; ++i) {
        if (text_[i] != ';') continue;
        if (text_[i - 1] != '\\') {  // what follows is the link's hidden data
            shown_end_ = i;
            break;
        }
        text_.erase(i - 1, 1);
        --group_end_;
        --shown_end_;
        --i;
    }
    if (shown_end_ > group_end_) shown_end_ = group_end_;
    colour_before_ = colour_;
    const bool lit = text_[at + 1] == MARK_LIT_LINK, report = pws_->G_2control & GC2_REPORT_VIEW;
    if (lit && link_ != Link::none) text_[at + 1] = pws_->G_dd_savechar;
    if (colours_stay()) {
        link_ = Link::none;
        return;
    }
    if (link_ == Link::none) {
        const COLORREF ground = printer_ ? 0xFFFFFF : f_->rgb->rgb_bottom;
        if (f_->rgb->rgb_text_hi != ground) colour_ = f_->rgb->rgb_text_hi;  // else nobody could read it
    } else if (link_ != Link::hot && !report) {
        colour_ = lit ? f_->rgb->rgb_text_hi : f_->rgb->rgb_text;
    } else {
        colour_ = lit ? gbl->G_colors[14] : gbl->G_colors[link_ == Link::visited ? 7 : 10];
        if (link_ == Link::hot) {
            colour_ = hot_colour(at + 1, shown_end_, group_end_);
            underline_ends_ = !(flags_ & UNDERLINED);
            flags_ |= UNDERLINED;
        }
    }
    link_ = Link::none;
    request_font();
}

void Markup::close_group()
{
    group_end_ = shown_end_ = 0;
    if (colours_stay()) return;
    colour_ = colour_before_;
    if (std::exchange(underline_ends_, false)) flags_ &= ~UNDERLINED;
    request_font();
}

// Hot text under the pointer keeps its data ready for the help box; a press shows them at once.
COLORREF Markup::hot_colour(size_t from, size_t to, size_t group_end)
{
    const COLORREF away = gbl->G_colors[10];
    if (f_->measure_only || (pws_->G_10control & GC10_HOTDATA)) return away;
    const i32 x = left_ + x_, height = request_font(), width = measure(text_.substr(from, to - from));
    const i32 mouse_x = pws_->G_mouse_x, mouse_y = pws_->G_mouse_y;
    if (mouse_x < x || mouse_x > x + width || mouse_y < text_y_ || mouse_y > text_y_ + height) return away;

    const size_t length = group_end - from;
    Record data(getmod(u32(length + 100)));
    if (!data) return away;  // no memory for its data: it stays an ordinary text
    std::copy_n(text_.begin() + i64(from), length, data->MMD_buf);
    if (pws_->G_help_hotdata) fremod(pws_->G_help_hotdata);
    pws_->G_help_hotdata = data.release();
    pws_->G_hot_x = i16(x);
    pws_->G_hot_y = i16(text_y_);
    pws_->G_6control |= GC6_HOT_TEXT;
    if (pws_->kchar == MOUSE_PRESS && !(pws_->G_2control & GC2_REPORT_VIEW)) {
        const WithBits showing(pws_->G_10control, GC10_HOTDATA);
        prompt(PF_CURRENT, pws_->G_prompt);
        do_hotdata(1);
        if (pws_->G_help_hotdata) fremod(pws_->G_help_hotdata);
        pws_->G_help_hotdata = nullptr;
    }
    return gbl->G_colors[14];
}
