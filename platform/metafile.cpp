// Drawings stored as lists of drawing steps. Cairo plays them: lines, shapes, paths, text and pictures; steps of other
// kinds are skipped. Every number in the file may be wrong, so each step is read only within its own bytes.
#include "draw.h"
#include "codepage.h"
#include "font.h"
#include <cairo.h>
#include <cmath>
#include <numbers>

namespace pf
{
namespace
{

// Keeps its own copy of the bytes. In bounds, right and bottom lie one past the drawing, unlike in
// the file's header.
struct Metafile : Object {
    static constexpr Kind kind = Kind::metafile;
    std::vector<uchar> bytes;
    RECT bounds;
};

// What the drawing steps of a file do. The short ones keep their points in 16 bits.
namespace steps
{
// Each kind is matched in Player::step against the first four bytes of a record. The kinds with
// short points are the same seven in the same order, each 83 higher.
constexpr u32 curves = 2, polygon = 3, lines = 4, curves_on = 5, lines_on = 6, many_lines = 7, many_polygons = 8;
constexpr u32 short_curves = 85, short_polygon = 86, short_lines = 87, short_curves_on = 88, short_lines_on = 89,
              short_many_lines = 90, short_many_polygons = 91;
constexpr u32 window_size = 9, window_place = 10, view_size = 11, view_place = 12, filling = 19, text_alignment = 22,
              text_colour = 24, move_to = 27, save = 33, restore = 34, set_world = 35, change_world = 36;
constexpr u32 select_tool = 37, make_pen = 38, make_brush = 39, drop_tool = 40, make_font = 82, make_wide_pen = 95;
constexpr u32 ellipse = 42, rectangle = 43, round_rectangle = 44, arc = 45, chord = 46, pie = 47, line_to = 54;
constexpr u32 begin_path = 59, end_path = 60, close_path = 61, fill_path = 62, fill_and_draw_path = 63, draw_path = 64,
              drop_path = 68;
constexpr u32 copy_picture = 76, stretch_picture = 77, picture_on_device = 81, text = 83, wide_text = 84;
}  // namespace steps

class Entry  // one record of the file; reading past its end gives zeros
{
public:
    // The bytes are not copied, so they must outlive the entry, and size of them must be readable.
    Entry(const uchar* start, u32 size) : start_(start), size_(size) {}
    template <class T>
    T at(u64 offset) const
    {
        T value{};
        // Offsets are 64 bits wide, so a 32-bit one from the file plus a few bytes cannot wrap
        // round. The copy also allows for values that are not aligned.
        if (offset + sizeof(T) <= size_) std::memcpy(&value, start_ + offset, sizeof(T));
        return value;
    }
    i32 number(u64 offset) const { return at<i32>(offset); }
    const uchar* part(u64 offset, u64 length) const
    {
        // Compares by subtraction, so no sum can overflow. Null means that the piece does not lie
        // wholly within the record.
        return offset <= size_ && length <= size_ - offset ? start_ + offset : nullptr;
    }
    u64 size() const { return size_; }

private:
    const uchar* start_;
    u64 size_;
};

// Pens, brushes and fonts share one type, so that a single table can hold them under the file's
// numbers. Width is in the file's units, turn in tenths of a degree, and a weight from 600 on is
// drawn bold.
struct Tool {
    enum { none, pen, brush, font } kind = none;
    u32 colour = 0;  // as in a pixel
    bool visible = true;
    double width = 1;
    i32 height = 16, turn = 0, weight = 400;
    bool italic = false;
    std::string face;
};

// Everything that the save and restore steps keep, including the chosen tools and the current
// place. The tools are copies, not references into the table.
struct State {
    cairo_matrix_t world;
    // The window is the rectangle in the file's units that is laid over the view; the starting
    // values change nothing.
    double window_x = 0, window_y = 0, window_w = 1, window_d = 1, view_x = 0, view_y = 0, view_w = 1, view_d = 1;
    Tool line{Tool::pen, opaque}, fill{Tool::brush, 0xFFFFFFFF}, text{Tool::font};
    u32 text_colour = opaque;
    u32 align = 0;
    bool winding = false;
    double x = 0, y = 0;
};

// play walks through the records and step hands each to a method that builds a Cairo path and ends
// in paint. Outside a path bracket each shape is drawn at once. Inside one, begin keeps the path
// and paint does nothing, so shapes gather until a later step fills or draws them all.
class Player
{
public:
    Player(cairo_t* cairo, const Metafile& file) : cairo_(cairo), file_(file)
    {
        cairo_matrix_init_identity(&now_.world);
        // Whatever scale the caller has set is the ground for all later units, so it must be set
        // before the player is made.
        cairo_get_matrix(cairo_, &base_);
    }
    void play()
    {
        for (u64 at = 0; at + 8 <= file_.bytes.size();) {
            u32 kind, size;
            std::memcpy(&kind, &file_.bytes[at], 4);
            std::memcpy(&size, &file_.bytes[at + 4], 4);
            // A size below 8 would not get past the record's own head, and 0 would loop for ever.
            // A size beyond the remaining bytes ends the play too, as does kind 14, the closing
            // record.
            if (size < 8 || size > file_.bytes.size() - at || kind == 14) break;
            step(kind, Entry(&file_.bytes[at], size));
            at += size;
        }
        cairo_new_path(cairo_);  // one that the file leaves open would run into what the page gets next
    }

private:
    // Larger than any page, a curve would be parted into more pieces than there is time for.
    static bool is_drawable(const cairo_matrix_t& m)
    {
        constexpr double most = 1e5, farthest = 1e9;
        const auto within = [](double value, double limit) { return std::abs(value) <= limit; };  // no number is not
        return within(m.xx, most) && within(m.xy, most) && within(m.yx, most) && within(m.yy, most) &&
               within(m.x0, farthest) && within(m.y0, farthest);
    }

    // The file's own coordinates. A matrix that cannot be inverted would spoil the whole page.
    void use_units()
    {
        // Starts from the base each time, so changes of window, view and world do not pile up.
        cairo_matrix_t units = base_;
        // A window without width or depth would mean a division by zero; the file's units then go
        // straight onto the base.
        if (now_.window_w && now_.window_d) {
            // Cairo applies the last of these first: x becomes (x - window_x) * view_w / window_w
            // + view_x. With window_x 100, window_w 200, view_x 10 and view_w 50, x = 200 lands at
            // 35.
            cairo_matrix_translate(&units, now_.view_x, now_.view_y);
            cairo_matrix_scale(&units, now_.view_w / now_.window_w, now_.view_d / now_.window_d);
            cairo_matrix_translate(&units, -now_.window_x, -now_.window_y);
        }
        // The world matrix comes first and the window mapping after it; the order of the arguments
        // matters.
        cairo_matrix_multiply(&units, &now_.world, &units);
        cairo_matrix_t back = units;
        // The inverted copy serves only as a test. If it fails, the matrix of an earlier step
        // stays in use.
        if (is_drawable(units) && cairo_matrix_invert(&back) == CAIRO_STATUS_SUCCESS) cairo_set_matrix(cairo_, &units);
    }
    void colour(u32 pixel) const
    {
        cairo_set_source_rgb(cairo_, (pixel >> 16 & 255) / 255.0, (pixel >> 8 & 255) / 255.0, (pixel & 255) / 255.0);
    }
    void paint(bool filled, bool outlined)
    {
        // Between begin_path and end_path the path must be left alone, as later pieces are added
        // to it.
        if (in_path_) return;
        if (filled && now_.fill.visible) {
            colour(now_.fill.colour);
            cairo_set_fill_rule(cairo_, now_.winding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
            // Keeps the path for the outline; only the last line of this method clears it.
            cairo_fill_preserve(cairo_);
        }
        if (outlined && now_.line.visible) {
            colour(now_.line.colour);
            double across = 1, down = 0;
            // Measures one device pixel in the current units: at a scale of 0.1 it is 10 units, so
            // a pen of width 0 is drawn 10 units wide.
            cairo_device_to_user_distance(cairo_, &across, &down);
            cairo_set_line_width(cairo_, std::max(now_.line.width, std::hypot(across, down)));  // at least a pixel
            cairo_stroke_preserve(cairo_);
        }
        cairo_new_path(cairo_);
    }
    void begin()
    {
        if (!in_path_) cairo_new_path(cairo_);
    }

    // A path's pieces join into one figure, which is filled as a whole.
    void go_on() const
    {
        // Inside a path Cairo's own point is kept, because a move would split the figure in two.
        if (!in_path_ || !cairo_has_current_point(cairo_)) cairo_move_to(cairo_, now_.x, now_.y);
    }

    struct Point {
        double x, y;
    };
    static Point point(const Entry& step, u64 at, bool small)
    {
        if (small) return {double(step.at<i16>(at)), double(step.at<i16>(at + 2))};
        return {double(step.number(at)), double(step.number(at + 4))};
    }
    static u32 count(const Entry& step, u64 at, u64 first, bool small)  // of points that really are there
    {
        // The count in the file is limited by the bytes behind first: a record of 60 bytes with
        // long points from 28 on has (60 - 28) / 8 = 4 at most. Loops over a wrong count thus stay
        // short.
        return u32(std::min<u64>(step.at<u32>(at), first < step.size() ? (step.size() - first) / (small ? 4 : 8) : 0));
    }

    // Serves all single runs of points: the count stands at 24, the points from 28 on. With
    // from_here the run goes on from the current place and moves it; otherwise its first point is
    // the start and the current place stays.
    void points(const Entry& step, bool small, bool curves, bool from_here, bool closed)
    {
        const u32 n = count(step, 24, 28, small), each = small ? 4 : 8;
        begin();
        u32 i = 0;
        if (from_here)
            go_on();
        else if (n)
            start(point(step, 28, small)), ++i;
        // A curve takes three points, and an incomplete group at the end is dropped. With 4 points
        // and a start of its own, i = 1 uses points 1 to 3 and the loop ends.
        for (; curves ? i + 2 < n : i < n; i += curves ? 3 : 1) {
            const Point a = point(step, 28 + u64(i) * each, small);
            if (curves) {
                const Point b = point(step, 28 + u64(i + 1) * each, small),
                            c = point(step, 28 + u64(i + 2) * each, small);
                cairo_curve_to(cairo_, a.x, a.y, b.x, b.y, c.x, c.y);
            } else {
                cairo_line_to(cairo_, a.x, a.y);
            }
        }
        if (from_here && n) {
            const Point last = point(step, 28 + u64(n - 1) * each, small);
            now_.x = last.x, now_.y = last.y;
        }
        if (closed) cairo_close_path(cairo_);
        // Open runs are only outlined; closed ones are filled as well.
        paint(closed, true);
    }
    void start(Point at) const { cairo_move_to(cairo_, at.x, at.y); }

    void many(const Entry& step, bool small, bool closed)
    {
        // Each part needs four bytes for its length, so there cannot be more parts than this.
        const u64 parts = std::min<u64>(step.at<u32>(24), step.size() / 4);
        // The points stand behind all the lengths: with two parts they begin at 40. From here on
        // the place runs through all parts without a break.
        u64 at = 32 + parts * 4;
        begin();
        for (u64 part = 0; part < parts; ++part) {
            // Also stops at the end of the record, so a huge length costs no time.
            for (u32 n = step.at<u32>(32 + part * 4), i = 0; i < n && at < step.size(); ++i, at += small ? 4 : 8) {
                const Point to = point(step, at, small);
                // The first point of each part moves, which keeps the parts separate while they
                // are filled as one figure.
                i ? cairo_line_to(cairo_, to.x, to.y) : cairo_move_to(cairo_, to.x, to.y);
            }
            if (closed) cairo_close_path(cairo_);
        }
        paint(closed, true);
    }

    enum class Round { whole, arc, chord, pie };
    // The box stands at 8 to 20. For the partial forms two more points follow, which only give the
    // directions from the centre to where the curve begins and ends.
    void ellipse(const Entry& step, Round form)
    {
        const double l = step.number(8), t = step.number(12), r = step.number(16), b = step.number(20);
        // A flat box would lead to a division by zero below and to a scale that cannot be
        // inverted.
        if (l == r || t == b) return;
        const double cx = (l + r) / 2, cy = (t + b) / 2, w = std::abs(r - l) / 2, d = std::abs(b - t) / 2;
        double from = 0, to = 2 * std::numbers::pi;
        if (form != Round::whole) {
            // The point is brought to the unit circle first, as the arc is drawn there and
            // stretched. In a box 200 wide and 100 deep, a point 100 right of and 50 below the
            // centre gives 45 degrees.
            from = std::atan2((step.number(28) - cy) / d, (step.number(24) - cx) / w);
            to = std::atan2((step.number(36) - cy) / d, (step.number(32) - cx) / w);
        }
        begin();
        // The stretching holds only while the path is built. It is undone before paint, or the pen
        // would be wider one way than the other.
        cairo_save(cairo_);
        cairo_translate(cairo_, cx, cy);
        cairo_scale(cairo_, w, d);
        // Keeps Cairo from joining the arc to an earlier point of the path. A pie starts at the
        // centre instead, and the line from there to the arc is wanted.
        if (form != Round::pie) cairo_new_sub_path(cairo_);
        if (form == Round::pie) cairo_move_to(cairo_, 0, 0);
        // Partial forms run towards smaller angles, which is anticlockwise where y points down.
        if (form == Round::whole)
            cairo_arc(cairo_, 0, 0, 1, from, to);
        else
            cairo_arc_negative(cairo_, 0, 0, 1, from, to);
        if (form != Round::arc) cairo_close_path(cairo_);
        cairo_restore(cairo_);
        paint(form != Round::arc, true);
    }

    void rectangle(const Entry& step, bool rounded)
    {
        const double l = step.number(8), t = step.number(12), w = step.number(16) - l, d = step.number(20) - t;
        // The file gives the whole width of the corner's ellipse, so half of it is the radius, and
        // no more than half the side: 30 on a side of 20 gives min(15, 10) = 10.
        const double rx = rounded ? std::min(std::abs(double(step.number(24))) / 2, std::abs(w) / 2) : 0;
        const double ry = rounded ? std::min(std::abs(double(step.number(28))) / 2, std::abs(d) / 2) : 0;
        begin();
        // If either radius is zero the corners are square; scaling by zero would leave Cairo with
        // a matrix it cannot invert.
        if (rx <= 0 || ry <= 0) {
            cairo_rectangle(cairo_, l, t, w, d);
        } else {
            cairo_new_sub_path(cairo_);
            // Top right, bottom right, bottom left, top left: the order in which the arcs below go
            // round.
            const double corners[4][2] = {
                {l + w - rx, t + ry}, {l + w - rx, t + d - ry}, {l + rx, t + d - ry}, {l + rx, t + ry}};
            for (int i = 0; i < 4; ++i) {
                cairo_save(cairo_);
                cairo_translate(cairo_, corners[i][0], corners[i][1]);
                cairo_scale(cairo_, rx, ry);
                // Each arc covers a quarter turn, the first from -90 to 0 degrees. Cairo draws a
                // line from the end of one arc to the start of the next, which makes the straight
                // sides.
                cairo_arc(cairo_, 0, 0, 1, (i - 1) * std::numbers::pi / 2, i * std::numbers::pi / 2);
                cairo_restore(cairo_);
            }
            cairo_close_path(cairo_);
        }
        paint(true, true);
    }

    void text(const Entry& step, bool wide)
    {
        const Point at = point(step, 36, false);
        // The offset counts from the start of the record. Reading past the end gives zeros, which
        // are skipped below, so the limit on length only bounds the work.
        const u64 length = std::min<u64>(step.at<u32>(44), 4096), offset = step.at<u32>(48);
        std::string utf8;
        for (u64 i = 0; i < length; ++i) {
            const char32_t c = wide ? step.at<u16>(offset + i * 2) : step.at<uchar>(offset + i);
            // Control characters are left out, and so are halves of surrogate pairs, which have no
            // UTF-8 form of their own.
            if (c >= 32 && (c < 0xD800 || c > 0xDFFF)) append_utf8(utf8, c);
        }
        const Tool& font = now_.text;
        cairo_select_font_face(cairo_, font.face.c_str(),
                               font.italic ? CAIRO_FONT_SLANT_ITALIC : CAIRO_FONT_SLANT_NORMAL,
                               font.weight >= 600 ? CAIRO_FONT_WEIGHT_BOLD : CAIRO_FONT_WEIGHT_NORMAL);
        // A negative height is the size of the letters themselves, a positive one that of the
        // whole cell: -100 gives 100, and 100 gives 87.
        const double size =
            font.height < 0 ? -double(font.height) : font.height * 0.87;  // a cell is deeper than its letters
        if (size <= 0 || utf8.empty()) return;
        cairo_set_font_size(cairo_, size);
        cairo_font_extents_t cell;
        cairo_text_extents_t line;
        // Both measurements depend on the face and size set just before, so they cannot be taken
        // earlier.
        cairo_font_extents(cairo_, &cell);
        cairo_text_extents(cairo_, utf8.c_str(), &line);
        // Across, 0 means that the text starts at the point, 2 that it ends there and 6 that it is
        // centred. Down, 0 puts the top of the cell at the point, 8 its bottom and 24 the
        // baseline.
        const u32 across = now_.align & 6, down = now_.align & 24;
        // With the lowest bit set, the text goes to the current place and the point in the record
        // is ignored.
        const Point start = now_.align & 1 ? Point{now_.x, now_.y} : at;
        cairo_save(cairo_);
        cairo_translate(cairo_, start.x, start.y);
        // Tenths of a degree, anticlockwise: 900 becomes minus a quarter turn, as Cairo's positive
        // angles go clockwise where y points down.
        cairo_rotate(cairo_, font.turn * -std::numbers::pi / 1800);
        colour(now_.text_colour);
        // The shift for the alignment comes after the turn, so it runs along the text and not
        // along the page.
        cairo_move_to(cairo_,
                      across == 6   ? -line.x_advance / 2
                      : across == 2 ? -line.x_advance
                                    : 0,
                      down == 24  ? 0
                      : down == 8 ? -cell.descent
                                  : cell.ascent);
        cairo_show_text(cairo_, utf8.c_str());
        cairo_restore(cairo_);
        cairo_new_path(cairo_);
    }

    // A picture of the file: its header and pixels stand at offsets that the step names.
    void picture(const Entry& step, u64 header_at, const RECT& area)
    {
        const u64 header = step.at<u32>(header_at), header_size = step.at<u32>(header_at + 4);
        const u64 pixels = step.at<u32>(header_at + 8), pixel_size = step.at<u32>(header_at + 12);
        const uchar *info = step.part(header, header_size), *bits = step.part(pixels, pixel_size);
        // In area, right and bottom hold a width and a depth, not edges. Zero in either would give
        // a scale that cannot be inverted.
        if (!info || !bits || !header_size || !area.right || !area.bottom) return;
        std::vector<uchar> joined(info, info + header_size);  // as one block, its size can be checked
        joined.insert(joined.end(), bits, bits + pixel_size);
        Picture image;
        if (!pf_dib_bytes(joined.data(), joined.size()) ||
            !picture_of_dib(joined.data(), joined.size(), joined.data() + header_size, image)) {
            return;
        }
        cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, image.width, image.depth);
        // There is no data if Cairo could not make the surface; the picture is then left out.
        if (uchar* rows = cairo_image_surface_get_data(surface)) {
            for (i32 y = 0; y < image.depth; ++y) {
                // Copied row by row, since Cairo decides how far apart its rows stand.
                std::memcpy(rows + i64(y) * cairo_image_surface_get_stride(surface),
                            image.pixels.data() + i64(y) * image.width, size_t(image.width) * 4);
            }
            // Cairo must be told that the pixels were written past it, or it may draw from what it
            // knew before.
            cairo_surface_mark_dirty(surface);
            cairo_save(cairo_);
            cairo_translate(cairo_, area.left, area.top);
            // One picture pixel becomes area / image units: 50 pixels on a width of 200 are drawn
            // 4 units wide each. A negative width or depth mirrors the picture.
            cairo_scale(cairo_, double(area.right) / image.width, double(area.bottom) / image.depth);
            cairo_set_source_surface(cairo_, surface, 0, 0);
            cairo_paint(cairo_);
            cairo_restore(cairo_);
        }
        cairo_surface_destroy(surface);
    }

    // Makes a tool the current one of its kind; the two other kinds stay as they are.
    void select(u32 number)
    {
        if (number >> 31) {  // those every context has
            switch (number & 0xFF) {
                case 0:
                    now_.fill = {Tool::brush, 0xFFFFFFFF};
                    break;
                case 1:
                case 2:
                case 3:
                case 4:
                    // Numbers 1 to 4 go from light grey to black: 1 picks entry 0, 4 picks entry
                    // 3.
                    now_.fill = {Tool::brush,
                                 opaque | std::array<u32, 4>{0xC0C0C0, 0x808080, 0x404040, 0}[(number & 7) - 1]};
                    break;
                case 5:
                    now_.fill.visible = false;
                    break;
                case 6:
                case 7:
                    // 7 is odd and gives the black pen, 6 the white one.
                    now_.line = {Tool::pen, number & 1 ? opaque : 0xFFFFFFFF};
                    break;
                case 8:
                    now_.line.visible = false;
                    break;
                default:
                    break;
            }
            return;
        }
        const auto found = tools_.find(number);
        // A number that was never made, or was dropped, changes nothing. Otherwise the tool is
        // copied, so dropping or remaking the number later leaves the current tool as it is.
        if (found == tools_.end()) return;
        (found->second.kind == Tool::pen     ? now_.line
         : found->second.kind == Tool::brush ? now_.fill
                                             : now_.text) = found->second;
    }

    void make_font(const Entry& step)
    {
        Tool font{Tool::font};
        font.height = step.number(12);
        font.turn = step.number(20);
        font.weight = step.number(28);
        font.italic = step.at<uchar>(32);
        for (u64 i = 0; i < 32; ++i) {
            // The name has up to 32 units of 16 bits and ends early at a zero; a name that fills
            // all 32 needs none.
            const char32_t c = step.at<u16>(40 + i * 2);
            if (!c) break;
            append_utf8(font.face, c);
        }
        // A number that is used again simply gets the new tool.
        tools_[step.at<u32>(8)] = font;
    }

    void world(const Entry& step, bool modify)
    {
        cairo_matrix_t m;
        const auto f = [&](u64 at) { return double(step.at<float>(at)); };
        // The file's six floats stand in the very order Cairo takes them: two for x, two for y,
        // then the shift.
        cairo_matrix_init(&m, f(8), f(12), f(16), f(20), f(24), f(28));
        // Setting is treated as mode 4, which replaces the matrix. Mode 1 resets it, 2 applies the
        // new matrix before the old one and 3 after it.
        const u32 how = modify ? step.at<u32>(32) : 4;
        if (how == 1)
            cairo_matrix_init_identity(&now_.world);
        else if (how == 2)
            cairo_matrix_multiply(&now_.world, &m, &now_.world);
        else if (how == 3)
            cairo_matrix_multiply(&now_.world, &now_.world, &m);
        else
            now_.world = m;
    }

    void step(u32 kind, const Entry& s)
    {
        // Units are renewed before each step, so a change of window, view or world takes effect
        // with the next one. While a path is open they stay as they were when it began. Cairo
        // holds path points already transformed, so later units do not move a finished path.
        if (!in_path_) use_units();
        switch (kind) {
            case steps::curves:
            case steps::short_curves:
                return points(s, kind == steps::short_curves, true, false, false);
            case steps::polygon:
            case steps::short_polygon:
                return points(s, kind == steps::short_polygon, false, false, true);
            case steps::lines:
            case steps::short_lines:
                return points(s, kind == steps::short_lines, false, false, false);
            case steps::curves_on:
            case steps::short_curves_on:
                return points(s, kind == steps::short_curves_on, true, true, false);
            case steps::lines_on:
            case steps::short_lines_on:
                return points(s, kind == steps::short_lines_on, false, true, false);
            case steps::many_lines:
            case steps::short_many_lines:
                return many(s, kind == steps::short_many_lines, false);
            case steps::many_polygons:
            case steps::short_many_polygons:
                return many(s, kind == steps::short_many_polygons, true);
            case steps::window_size:
                now_.window_w = s.number(8), now_.window_d = s.number(12);
                return;
            case steps::window_place:
                now_.window_x = s.number(8), now_.window_y = s.number(12);
                return;
            case steps::view_size:
                now_.view_w = s.number(8), now_.view_d = s.number(12);
                return;
            case steps::view_place:
                now_.view_x = s.number(8), now_.view_y = s.number(12);
                return;
            case steps::filling:
                now_.winding = s.number(8) == 2;
                return;
            case steps::text_alignment:
                now_.align = s.at<u32>(8);
                return;
            case steps::text_colour:
                // The highest byte of the file's colour is no part of the colour and is cut off
                // first.
                now_.text_colour = pixel_of(s.at<u32>(8) & 0xFFFFFF);
                return;
            case steps::move_to:
                now_.x = s.number(8), now_.y = s.number(12);
                // Outside a path the place is only remembered; go_on moves there when something is
                // drawn from it.
                if (in_path_) cairo_move_to(cairo_, now_.x, now_.y);
                return;
            case steps::save:
                // Bounds the memory that a file full of saves can take; further ones are ignored.
                if (saved_.size() < 256) saved_.push_back(now_);
                return;
            case steps::restore:
                // The number is negative and counts back from the newest: -1 takes back one state,
                // -3 takes three and ends with the third. The clamp turns zero and positive
                // numbers into -1 and makes the change of sign safe from overflow.
                for (i32 n = -std::clamp(s.number(8), -256, -1); n && !saved_.empty(); --n) {
                    now_ = saved_.back();
                    saved_.pop_back();
                }
                return;
            case steps::set_world:
            case steps::change_world:
                return world(s, kind == steps::change_world);
            case steps::select_tool:
                return select(s.at<u32>(8));
            case steps::make_pen:
            case steps::make_wide_pen: {
                Tool pen{Tool::pen};
                // The two kinds of pen differ only in where their fields stand: style at 12 or 28,
                // width four bytes on, colour at 24 or 40.
                const u64 at = kind == steps::make_pen ? 12 : 28;
                // The low four bits are the line style, and 5 draws nothing. The other styles are
                // all drawn as solid lines.
                pen.visible = (s.at<u32>(at) & 0xF) != 5;
                pen.width = std::abs(double(s.number(at + 4)));
                pen.colour = pixel_of(s.at<u32>(kind == steps::make_pen ? 24 : 40) & 0xFFFFFF);
                tools_[s.at<u32>(8)] = pen;
                return;
            }
            case steps::make_brush: {
                Tool brush{Tool::brush};
                // Style 1 is the empty brush. Any other, hatched ones too, fills evenly with its
                // colour.
                brush.visible = s.at<u32>(12) != 1;
                brush.colour = pixel_of(s.at<u32>(16) & 0xFFFFFF);
                tools_[s.at<u32>(8)] = brush;
                return;
            }
            case steps::drop_tool:
                tools_.erase(s.at<u32>(8));
                return;
            case steps::ellipse:
                return ellipse(s, Round::whole);
            case steps::rectangle:
            case steps::round_rectangle:
                return rectangle(s, kind == steps::round_rectangle);
            case steps::arc:
            case steps::chord:
            case steps::pie:
                return ellipse(s, kind == steps::arc ? Round::arc : kind == steps::chord ? Round::chord : Round::pie);
            case steps::line_to: {
                const Point to = point(s, 8, false);
                begin();
                // Must come before the next line, which overwrites the place that the line starts
                // from.
                go_on();
                cairo_line_to(cairo_, now_.x = to.x, now_.y = to.y);
                return paint(false, true);
            }
            case steps::begin_path:
                cairo_new_path(cairo_);
                in_path_ = true;
                return;
            case steps::end_path:
                // Only the flag falls; the gathered path stays in Cairo for the fill or draw step
                // that follows. Until the flag is down, paint would ignore such a step.
                in_path_ = false;
                return;
            case steps::close_path:
                cairo_close_path(cairo_);
                return;
            case steps::fill_path:
            case steps::fill_and_draw_path:
            case steps::draw_path:
                return paint(kind != steps::draw_path, kind != steps::fill_path);
            case steps::drop_path:
                in_path_ = false;
                cairo_new_path(cairo_);
                return;
            case steps::copy_picture:
            case steps::stretch_picture:
                // 84 is where the picture's offsets and sizes begin. Place and size on the page
                // stand together at 24 to 36, while the kind below keeps the size apart at 72.
                return picture(s, 84, {s.number(24), s.number(28), s.number(32), s.number(36)});
            case steps::picture_on_device:
                return picture(s, 48, {s.number(24), s.number(28), s.number(72), s.number(76)});
            case steps::make_font:
                return make_font(s);
            case steps::text:
            case steps::wide_text:
                return text(s, kind == steps::wide_text);
            default:
                return;
        }
    }

    cairo_t* cairo_;
    // Only a reference: the file must outlive the player.
    const Metafile& file_;
    cairo_matrix_t base_;
    State now_;
    std::vector<State> saved_;
    // Keyed by the numbers that the file itself gives its tools.
    std::map<u32, Tool> tools_;
    bool in_path_ = false;
};

// Fits the bounds into width by depth, with their top left corner at the origin: with bounds from
// 100 to 300 and a width of 400, x = 150 comes to 100. Bounds are never empty, as
// SetEnhMetaFileBits refuses such files.
void play_into(cairo_t* cairo, const Metafile& file, double width, double depth)
{
    const RECT& bounds = file.bounds;
    cairo_scale(cairo, width / (bounds.right - bounds.left), depth / (bounds.bottom - bounds.top));
    cairo_translate(cairo, -double(bounds.left), -double(bounds.top));
    Player(cairo, file).play();
}

}  // namespace
}  // namespace pf

using namespace pf;

HENHMETAFILE SetEnhMetaFileBits(u32 size, const void* data)
{
    auto file = std::make_shared<Metafile>();
    const auto* bytes = static_cast<const uchar*>(data);
    file->bytes.assign(bytes, bytes + size);
    const Entry header(bytes, size);
    // The header names the last column and row that still belong to the drawing, hence the 1: 0 to
    // 99 is 100 wide. In 64 bits the sum cannot overflow.
    const i64 right = i64(header.number(16)) + 1, bottom = i64(header.number(20)) + 1;
    const i64 width = right - header.number(8), depth = bottom - header.number(12);
    // A file too short for these fields reads as zeros and fails here as well. The limits on right
    // and bottom make the later narrowing to i32 exact.
    if (header.at<u32>(0) != 1 || header.at<u32>(40) != 0x464D4520 || width <= 0 || depth <= 0 || width > 100'000 ||
        depth > 100'000 || right > INT32_MAX || bottom > INT32_MAX) {
        return HENHMETAFILE(fail(ERROR_BAD_ARGUMENT));
    }
    file->bounds = {header.number(8), header.number(12), i32(right), i32(bottom)};
    return add(std::move(file));
}

i32 DeleteEnhMetaFile(HENHMETAFILE file) { return close_handle<Metafile>(file); }

i32 pf_metafile_bounds(HENHMETAFILE handle, RECT* bounds)
{
    const auto file = get<Metafile>(handle);
    if (!file) return 0;
    *bounds = file->bounds;
    return 1;
}

// A page gets the drawing steps themselves and so stays sharp at any size. Any other target gets a
// picture that is drawn aside first and then blended in.
i32 pf_metafile_draw(HENHMETAFILE handle, HDC to, i32 x, i32 y, i32 width, i32 depth)
{
    const auto file = get<Metafile>(handle);
    const auto dc = file ? get<Dc>(to) : nullptr;
    if (!dc) return 0;
    // Nothing to draw, or more than a picture may hold, counts as done and leaves the target as it
    // was.
    if (width <= 0 || depth <= 0 || i64(width) * depth > 100'000'000) return 1;
    const Target target = target_of(*dc);
    if (target.page) {
        page_play(*target.page, target.clip.get(), x, y,
                  [&](cairo_t* cairo) { play_into(cairo, *file, width, depth); });
        return 1;
    }
    // A new surface is fully transparent, so the target shows through wherever the file draws
    // nothing.
    cairo_surface_t* image = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, depth);
    cairo_t* cairo = cairo_create(image);
    play_into(cairo, *file, width, depth);
    cairo_destroy(cairo);
    // Cairo may hold drawing back; the pixels are complete only after this.
    cairo_surface_flush(image);
    Picture picture{width, depth, std::vector<u32>(size_t(width) * size_t(depth))};
    if (const uchar* rows = cairo_image_surface_get_data(image)) {
        for (i32 row = 0; row < depth; ++row) {
            const auto* from = reinterpret_cast<const u32*>(rows + i64(row) * cairo_image_surface_get_stride(image));
            u32* line = picture.pixels.data() + i64(row) * width;
            for (i32 i = 0; i < width; ++i) {
                const u32 a = from[i] >> 24;
                // Nothing was drawn here: the picture already holds 0, and the division below
                // needs a value above zero.
                if (!a) continue;
                const auto whole = [&](int shift) {
                    // Cairo stores colours multiplied by their alpha, and this takes that back:
                    // with alpha 128 a stored 64 becomes 64 * 255 / 128 = 127. The min keeps a
                    // channel from spilling into the next.
                    return std::min((from[i] >> shift & 255) * 255 / a, 255u) << shift;
                };
                line[i] = a << 24 | whole(16) | whole(8) | whole(0);
            }
        }
        put_picture(target, picture, x, y, Mix::alpha);
    }
    cairo_surface_destroy(image);
    return 1;
}
