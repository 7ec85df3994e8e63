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
    Line(PWS* pws, u16 device, const pcoord& box) : pws_(pws), device_(device), box_(box) {}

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
            } else if (letter == 's' && (code[1] | 0x20) == 'q') {  // squeezed
                most_ = dots(i32(sbtof(code.c_str() + 2) * 100));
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
        return measure_text_xyz(device_, (styled + std::string(text)).c_str(), &box);
    }

    // Masks fill their columns with blanks, which cover nobody, also within the braces of a link.
    void add(std::vector<Span>& found, std::string_view text)
    {
        if (text.starts_with('{') && text.ends_with('}')) text = text.substr(1, text.size() - 2);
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
    const u16 device_;
    const pcoord& box_;
    std::string style_;
    i32 next_ = 0, end_ = 0, most_ = 0;
};

// How many texts run into the next one, or over the edge.
u32 collisions(PWS* pws, u16 device, const pcoord& box, const std::vector<std::string>& lines, i32 edge)
{
    const i32 gap = i32(pws->G_horz_pix_cvt / 300);
    u32 count = 0;
    for (const std::string& line : lines) {
        const std::vector<Span> spans = Line(pws, device, box).spans(line);
        for (size_t i = 0; i < spans.size(); ++i)
            count += spans[i].to + gap > (i + 1 < spans.size() ? spans[i + 1].from : edge);
    }
    return count;
}

void set_pitch(PWS* pws, u32 letters, u32 columns, u32 attributes)
{
    pws->G_printer_pitch = u16(letters);
    pws->G_printer_attributes = letters == columns ? attributes : attributes & ~pitch_bits;
}

// From the pitch that the lines before had, so that all of a report look alike.
u32 narrow(Report& p, u16 device, const pcoord& box, const std::vector<std::string>& lines, i32 edge, u32 before)
{
    PWS* pws = p.pws;
    const u32 columns = p.r.cpi ? p.r.cpi : 10, attributes = pws->G_printer_attributes;
    u32 best = std::max(before, columns), fewest = ~0u;
    for (u32 letters = best; letters <= 3 * columns && fewest; letters += std::max(letters / 12, 1u)) {
        set_pitch(pws, letters, columns, attributes);
        const u32 count = collisions(pws, device, box, lines, edge);
        if (count < fewest) fewest = count, best = letters;
    }
    set_pitch(pws, best, columns, attributes);
    return best;
}

bool has_columns(const Report& p) { return !p.r.text_layout && !(p.r.page_flags & (PG_INCHES | PG_MILLIMETRES)); }

}  // namespace

void narrow_letters(Report& p, const pcoord& box)
{
    PWS* pws = p.pws;
    const run_static& r = p.r;
    const HDC dc = pws->G_printerDC;
    const i32 edge = GetDeviceCaps(dc, PHYSICALWIDTH) - 2 * GetDeviceCaps(dc, PHYSICALOFFSETX) - r.org_x;
    constexpr i64 usual_columns = 75;
    const bool is_small = i64(edge) * 100 < usual_columns * pws->G_horz_pix_cvt;  // long names reach over its edge
    const bool is_usual = !is_small && r.cpi == 10 && box.font_size <= 12 && !cmpbn(r.dev_face, "ARIAL") &&
                          (!pws->ptrs || pws->ptrs->font_width <= 5);
    if (is_usual || !has_columns(p)) return;
    std::vector<std::string> lines;
    for (u32 n = 0; n < r.pg_lines; ++n) {
        const auto* start = reinterpret_cast<const char*>(r.rd_buf + 1 + n * r.pg_width);
        lines.emplace_back(start, strnlen(start, r.pg_width));
        lines.back().resize(lines.back().find_last_not_of(' ') + 1);
    }
    const DrawingLock drawing(pws);
    const Keep context(pws->hDC, dc);
    static thread_local u32 last;
    last = narrow(p, 2, box, lines, edge, r.out_pageno < 2 ? 0 : last);
}

u32 narrow_letters_shown(Report& p, const pcoord& box, const std::vector<std::string>& lines, u32 before)
{
    const WithBits metrics(p.pws->G_3control, GC3_PRINTER_METRICS);
    return has_columns(p) ? narrow(p, 1, box, lines, INT32_MAX, before) : 0;
}
