// Letters that are wider than the columns of a report allow: of one width like those of a typewriter, or at more
// characters an inch. They are narrowed for a page until none of its texts lies over the next one.
#include "internal.h"
#include <vector>

namespace
{

constexpr u32 pitch_bits = PTR_CPI_12 | PTR_CPI_15 | PTR_CPI_17;

struct Span {
    i32 from, to;  // dots
};

class Line
{
public:
    Line(Report& p, const pcoord& box) : pws_(p.pws), box_(box) {}

    std::vector<Span> spans(std::string_view text)
    {
        std::vector<Span> found;
        for (size_t at = 0; at < text.size();) {
            const size_t close = text.substr(at, 2) == "{{" ? text.find("}}", at) : text.npos;
            if (close != text.npos) {
                take(text.substr(at + 2, close - at - 2));
                at = close + 2;
                continue;
            }
            const size_t end = std::min(text.find("{{", at + 1), text.size());
            add(found, text.substr(at, end - at));
            at = end;
        }
        std::sort(found.begin(), found.end(), [](const Span& a, const Span& b) { return a.from < b.from; });
        return found;
    }

private:
    i32 dots(i32 hundredths) const { return i32(i64(hundredths) * pws_->G_horz_pix_cvt / 10'000); }

    // Codes of a place, of a width, and those that make letters larger or bold.
    void take(std::string_view group)
    {
        bool is_drawing = false;
        while (!group.empty()) {
            std::string code(group.substr(0, group.find(',')));
            group.remove_prefix(std::min(code.size() + 1, group.size()));
            std::erase_if(code, [](char c) { return c == ' ' || c == '='; });
            if (code.empty()) continue;
            const char letter = char(code[0] | 0x20);
            const bool is_bare = isdigit(uchar(letter)), has_number = code.size() > 1 && isdigit(uchar(code[1]));
            const i32 number = i32(sbtof(code.c_str() + !is_bare) * 100);
            if (letter == 'z') {
                style_.clear();
            } else if (letter == 's' || letter == 'a') {
                style_ += (style_.empty() ? "" : ",") + code.substr(0, 1) + "=" + code.substr(1);
            } else if (letter == 'r' && has_number) {
                end_ = dots(number + 100);
            } else if (letter == 'l' && has_number) {
                most_ = dots(number);
            } else if ((letter == 'x' && has_number) || (is_bare && !is_drawing)) {
                next_ = dots(number);
                end_ = most_ = 0;
            }
            is_drawing |= !is_bare && code.size() > 1 && !has_number;
        }
    }

    i32 width(std::string_view text) const
    {
        pcoord box = box_;
        const std::string styled = style_.empty() ? std::string() : "{{" + style_ + "}}";
        return measure_text_xyz(2, (styled + std::string(text)).c_str(), &box);
    }

    // Masks fill their columns with blanks, which cover nobody.
    void add(std::vector<Span>& found, std::string_view text)
    {
        const size_t first = std::min(text.find_first_not_of(' '), text.size());
        const i32 before = first ? width(text.substr(0, first)) : 0;
        text.remove_prefix(first);
        const std::string_view seen = text.substr(0, text.find_last_not_of(' ') + 1);
        const i32 wide = seen.empty() ? 0 : width(seen), from = end_ ? end_ - wide : next_ + before;
        if (wide) found.push_back({from, from + (most_ ? std::min(wide, most_) : wide)});
        next_ = from + wide + (seen.size() < text.size() ? width(text.substr(seen.size())) : 0);
        end_ = most_ = 0;
    }

    PWS* pws_;
    const pcoord& box_;
    std::string style_;
    i32 next_ = 0, end_ = 0, most_ = 0;
};

// How many texts of the page run into the next one, or over the edge of the paper.
u32 collisions(Report& p, const pcoord& box)
{
    const run_static& r = p.r;
    const HDC dc = p.pws->G_printerDC;
    const i32 edge = GetDeviceCaps(dc, PHYSICALWIDTH) - 2 * GetDeviceCaps(dc, PHYSICALOFFSETX) - r.org_x;
    const i32 gap = i32(p.pws->G_horz_pix_cvt / 300);
    u32 count = 0;
    for (u32 n = 0; n < r.pg_lines; ++n) {
        const auto* start = reinterpret_cast<const char*>(r.rd_buf + 1 + n * r.pg_width);
        std::string_view text(start, strnlen(start, r.pg_width));
        text = text.substr(0, text.find_last_not_of(' ') + 1);
        if (text.empty()) continue;
        const std::vector<Span> spans = Line(p, box).spans(text);
        for (size_t i = 0; i < spans.size(); ++i)
            count += spans[i].to + gap > (i + 1 < spans.size() ? spans[i + 1].from : edge);
    }
    return count;
}

}  // namespace

void narrow_letters(Report& p, const pcoord& box)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    const u32 pitch = r.cpi ? r.cpi : 10;
    const bool is_usual =
        pitch == 10 && box.font_size <= 12 && !cmpbn(r.dev_face, "ARIAL") && (!pws->ptrs || pws->ptrs->font_width <= 5);
    if (is_usual || r.text_layout || r.page_flags & (PG_INCHES | PG_MILLIMETRES)) return;

    static thread_local u32 last;  // all pages of a report look alike
    if (r.out_pageno < 2 || last < pitch) last = pitch;
    const DrawingLock drawing(pws);
    const Keep context(pws->hDC, pws->G_printerDC);
    const u32 attributes = pws->G_printer_attributes;
    u32 best = 0, fewest = ~0u;
    for (u32 letters = last; letters <= 3 * pitch && fewest; letters += std::max(letters / 12, 1u)) {
        pws->G_printer_pitch = u16(letters);
        if (letters != pitch) pws->G_printer_attributes = attributes & ~pitch_bits;
        const u32 count = collisions(p, box);
        if (count < fewest) fewest = count, best = letters;
    }
    last = best;
    pws->G_printer_pitch = u16(best);
    pws->G_printer_attributes = best == pitch ? attributes : attributes & ~pitch_bits;
}
