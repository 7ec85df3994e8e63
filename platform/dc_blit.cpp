// Copies between contexts: plain, stretched, translucent, with a colour left out.
#include "draw.h"

namespace pf
{
namespace
{

// A text belongs to the area if its middle line lies inside and it overlaps from left to right.
// With y 10 and depth 16 the middle is 18: an area starting at 18 has it, one ending at 18 does
// not. Thus areas stacked on each other don't both claim a text. The result holds copies, which
// stay good when the surface's own list changes.
std::vector<PaintedText> texts_in(const Surface& surface, const RECT& area)
{
    std::vector<PaintedText> found;
    for (const PaintedText& text : surface.noted) {
        const i32 middle = text.y + text.depth / 2;
        if (middle >= area.top && middle < area.bottom && text.edges.front() < area.right &&
            text.edges.back() > area.left)
            found.push_back(text);
    }
    return found;
}

// Texts travel with their pixels: what comes back from under a message box is readable again.
void copy_texts(const std::vector<PaintedText>& from, Surface& to, const RECT& piece, i32 dx, i32 dy)
{
    // The old notes describe pixels that have just been overwritten.
    hide_texts(to, piece);
    for (const PaintedText& text : from) {
        PaintedText copy = text;
        copy.x += dx;
        copy.y += dy;
        // Edges are positions on the surface, not widths, so they move along with x.
        for (i32& edge : copy.edges) edge += dx;
        const i32 middle = copy.y + copy.depth / 2;
        // The list was gathered for the whole area, but this call handles one piece of the clip;
        // texts of the other pieces are left to their own calls.
        if (middle < piece.top || middle >= piece.bottom) continue;
        bool any = false;
        for (size_t i = 0; i < copy.visible.size(); ++i) {
            // A character counts as visible if its centre is in the piece. With edges 10 and 18
            // the centre is 14, so a piece that begins at 15 hides it. There is one more edge than
            // there are characters. A text with no visible character left is not noted.
            const i32 x = (copy.edges[i] + copy.edges[i + 1]) / 2;
            if (x < piece.left || x >= piece.right) copy.visible[i] = false;
            any |= copy.visible[i];
        }
        if (any) to.noted.push_back(std::move(copy));
    }
}

void copy_area(const Surface& from, Surface& to, const RECT& piece, i32 dx, i32 dy)  // to = from + (dx, dy)
{
    const i32 width = piece.right - piece.left;
    // Stays empty when both surfaces use the same number of bytes per pixel; rows are then moved
    // directly. Otherwise each row passes through this buffer as 32-bit pixels.
    std::vector<u32> line(from.bytes == to.bytes ? 0 : size_t(width));
    // Moving down within one surface starts at the bottom. With dy 1 from the top, row 0 would
    // overwrite row 1 before row 1 was read, and its content would repeat all the way down.
    // Sideways overlap within a row is handled by memmove.
    const bool upwards = &from == &to && dy > 0;
    for (i32 i = 0; i < piece.bottom - piece.top; ++i) {
        const i32 y = upwards ? piece.bottom - 1 - i : piece.top + i;
        if (line.empty()) {
            std::memmove(to.row(y) + i64(piece.left) * to.bytes, from.row(y - dy) + i64(piece.left - dx) * from.bytes,
                         size_t(width) * size_t(to.bytes));
        } else {
            read_row(from, piece.left - dx, y - dy, width, line.data());
            write_row(to, piece.left, y, width, line.data());
        }
    }
}

// Both stores are locked in the order of their addresses, so that two copies in opposite directions don't wait
// for each other.
template <class Work>
void with_both(Surface& a, Surface& b, Work&& work)
{
    // One surface is locked once only; the branches below are for two different ones.
    if (&a == &b) {
        Pixels one(a);
        work();
    } else if (std::less<>()(&a, &b)) {
        Pixels first(a), second(b);
        work();
    } else {
        Pixels first(b), second(a);
        work();
    }
}

void move_pixels(const Target& from, const Target& to, const RECT& wanted, i32 dx, i32 dy)
{
    with_both(*from.surface, *to.surface, [&] {
        Surface &source = *from.surface, &target = *to.surface;
        // Everything is in target coordinates: the source's bounds are shifted by (dx, dy), so
        // each pixel left in the area exists on both sides.
        const RECT area = common(common(wanted, target.bounds()), moved(source.bounds(), dx, dy));
        if (is_empty(area)) return;
        // Collected before anything is copied, because copy_texts removes notes from the target,
        // which may be this same surface.
        const std::vector<PaintedText> texts = texts_in(source, moved(area, -dx, -dy));
        const Clip whole = {area};
        // Without a clip the whole area serves as the single piece, so the loops below need no
        // special case.
        const Clip& clip = to.clip ? *to.clip : whole;
        if (&source == &target && clip.size() > 1) {  // one piece could overwrite what another still needs
            // The area is first saved with its corner at (0, 0). Source column area.left - dx
            // lands in column 0, and adding area.left on the way back puts it where it belongs.
            Surface copy(area.right - area.left, area.bottom - area.top);
            copy_area(source, copy, copy.bounds(), dx - area.left, dy - area.top);
            for (const RECT& part : clip) {
                const RECT piece = common(area, part);
                if (!is_empty(piece)) copy_area(copy, target, piece, area.left, area.top);
            }
        } else {
            for (const RECT& part : clip) {
                const RECT piece = common(area, part);
                if (!is_empty(piece)) copy_area(source, target, piece, dx, dy);
            }
        }
        RECT all = {};
        for (const RECT& part : clip) {
            const RECT piece = common(area, part);
            if (is_empty(piece)) continue;
            if (note_texts) copy_texts(texts, target, piece, dx, dy);
            all = around(all, piece);
        }
        target.touched(all);
    });
}

// With over = 80FFFFFF on solid black, a is 128, rest is 127 and sum 255. Each channel becomes
// (255 * 128 + 127) / 255 = 128, giving FF808080. The added sum / 2 rounds to the nearest value.
u32 mixed(u32 under, u32 over)  // colours as they stand, each weighted by its own alpha
{
    const u32 a = over >> 24, rest = (under >> 24) * (255 - a) / 255, sum = a + rest;
    // A solid pixel replaces what is under it. The second test catches two fully transparent
    // pixels, where the division would be by zero.
    if (a == 255 || !sum) return over;
    const auto channel = [&](int shift) {
        return ((over >> shift & 255) * a + (under >> shift & 255) * rest + sum / 2) / sum << shift;
    };
    return sum << 24 | channel(16) | channel(8) | channel(0);
}

// Averages along one direction: each target pixel takes the part of the source that it covers.
struct Span {
    // The first source pixel covered; the weights belong to it and the ones that follow it.
    i32 first;
    std::vector<u32> weights;  // of 65,536
};

// From 3 pixels to 2, target 0 covers units 0 to 3, where a source pixel is 2 units wide. Source 0
// gives 2 of the 3 units, weight 43,690, and source 1 gets the remaining 21,846. When enlarging, a
// target pixel that lies within one source pixel has a single full weight.
std::vector<Span> spans(i32 from, i32 to)
{
    std::vector<Span> all(size_t(std::max(to, 0)));
    for (i32 i = 0; i < to; ++i) {
        const i64 start = i64(i) * from, end = start + from;  // in 1/to of a source pixel
        Span& span = all[size_t(i)];
        span.first = i32(start / to);
        u32 left = 65536;
        for (i64 pixel = span.first; pixel * to < end; ++pixel) {
            const i64 part = std::min(end, (pixel + 1) * to) - std::max(start, pixel * to);
            // The last pixel takes whatever is left, so the weights add up to exactly 65,536
            // despite the divisions. Otherwise even areas would come out slightly darker.
            const u32 weight = (pixel + 1) * to >= end ? left : u32(part * 65536 / from);
            span.weights.push_back(weight);
            left -= weight;
        }
    }
    return all;
}

// Samples at the centre of each target pixel, hence the doubled numbers: from 4 to 2 pixels, x = 0
// reads column 1 and x = 1 reads column 3. No new colours arise, so a key colour stays exact.
Picture nearest(const Picture& picture, i32 width, i32 depth)
{
    Picture made{width, depth, std::vector<u32>(size_t(width) * size_t(depth))};
    for (i32 y = 0; y < depth; ++y) {
        // The division must come before the multiplication by the width: it yields a whole row
        // number, which then becomes an offset.
        const u32* from = picture.pixels.data() + (i64(y) * 2 + 1) * picture.depth / (i64(depth) * 2) * picture.width;
        u32* to = made.pixels.data() + i64(y) * width;
        for (i32 x = 0; x < width; ++x) to[x] = from[(i64(x) * 2 + 1) * picture.width / (i64(width) * 2)];
    }
    return made;
}

struct Sum {  // of pixels, each colour by its opacity
    u64 alpha, red, green, blue;
};

// Colours are weighted by opacity as well as by coverage, so the colour hidden in a transparent
// pixel does not bleed into its neighbours.
Sum sum_of(const u32* pixel, const std::vector<u32>& weights)
{
    Sum sum{};
    for (const u32 across : weights) {
        const u64 weight = u64(*pixel >> 24) * across;
        sum.alpha += weight;
        sum.red += (*pixel >> 16 & 255) * weight;
        sum.green += (*pixel >> 8 & 255) * weight;
        sum.blue += (*pixel & 255) * weight;
        ++pixel;
    }
    return sum;
}

u32 mean_of(const Sum& sum)
{
    // Fully transparent, and there is nothing to divide by.
    if (!sum.alpha) return 0;
    const auto channel = [&](u64 value) { return u32(std::min<u64>((value + sum.alpha / 2) / sum.alpha, 255)); };
    // The alpha sum is still scaled by 65,536, while the colours are divided by that sum and need
    // no scale. The limits of 255 catch what rounding may add.
    return u32(std::min<u64>((sum.alpha + 32768) >> 16, 255)) << 24 | channel(sum.red) << 16 | channel(sum.green) << 8 |
           channel(sum.blue);
}

// Works in two steps: each source row is averaged across into "line", then the lines are added up
// by their weights down. Weights are needed only per column and per row, not per pair. Both sizes
// must be positive, which scale_to sees to.
Picture averaged(const Picture& picture, i32 width, i32 depth)
{
    Picture made{width, depth, {}};
    made.pixels.reserve(size_t(width) * size_t(depth));
    const std::vector<Span> columns = spans(picture.width, width), rows = spans(picture.depth, depth);
    std::vector<Sum> line(columns.size()), sums(columns.size());
    // Neighbouring target rows can share a source row: from 3 rows to 2, row 1 ends the first span
    // and begins the second. It is then summed only once. -1 matches no row.
    i32 done = -1;  // source row now in "line"
    for (const Span& covered : rows) {
        std::fill(sums.begin(), sums.end(), Sum{});
        i32 row = covered.first;
        for (const u32 down : covered.weights) {
            const u32* from = picture.pixels.data() + i64(row) * picture.width;
            for (size_t x = 0; x < line.size() && row != done; ++x)
                line[x] = sum_of(from + columns[x].first, columns[x].weights);
            done = row++;
            for (size_t x = 0; x < line.size(); ++x) {
                // The product carries both weights; the shift brings it back to a scale of 65,536,
                // which mean_of expects.
                sums[x].alpha += line[x].alpha * down >> 16;
                sums[x].red += line[x].red * down >> 16;
                sums[x].green += line[x].green * down >> 16;
                sums[x].blue += line[x].blue * down >> 16;
            }
        }
        for (const Sum& sum : sums) made.pixels.push_back(mean_of(sum));
    }
    return made;
}

}  // namespace

// Takes a copy under the surface's lock, so the caller can work on it without holding the lock. An
// empty or too large area gives an empty picture, which put_picture ignores.
Picture picture_of(Surface& surface, const RECT& area)
{
    Picture picture{area.right - area.left, area.bottom - area.top, {}};
    if (is_empty(area) || i64(picture.width) * picture.depth > 100'000'000) return {};
    // Parts of the area beyond the surface stay solid black.
    picture.pixels.assign(size_t(picture.width) * size_t(picture.depth), opaque);
    const Pixels pixels(surface);
    const RECT inside = common(area, pixels->bounds());
    for (i32 y = inside.top; y < inside.bottom && inside.left < inside.right; ++y) {
        u32* line = picture.pixels.data() + i64(y - area.top) * picture.width + (inside.left - area.left);
        read_row(*pixels, inside.left, y, inside.right - inside.left, line);
        if (!pixels->alpha) {
            // Without an alpha channel the top byte says nothing about opacity. Left alone, it
            // could make pixels vanish in mixed or in averaged.
            for (i32 x = 0; x < inside.right - inside.left; ++x) line[x] |= opaque;
        }
    }
    return picture;
}

// Changes the picture in place. Sizes that are zero, negative or too large leave it empty, so
// nothing is drawn afterwards.
void scale_to(Picture& picture, i32 width, i32 depth, i32 mode)
{
    if (width <= 0 || depth <= 0 || picture.pixels.empty() || i64(width) * depth > 100'000'000) {
        picture = {};
        return;
    }
    if (width == picture.width && depth == picture.depth) return;
    picture = mode == HALFTONE ? averaged(picture, width, depth) : nearest(picture, width, depth);
}

void put_picture(const Target& target, const Picture& picture, i32 left, i32 top, Mix mix, u32 key)
{
    const RECT area = {left, top, left + picture.width, top + picture.depth};
    if (picture.pixels.empty()) return;
    if (target.page) {
        page_picture(*target.page, target.clip.get(), picture, area, mix, key);
        return;
    }
    std::vector<u32> line(size_t(picture.width));
    paint(target, area, [&](Surface& surface, const RECT& piece) {
        const i32 count = piece.right - piece.left;
        // Lets mixed treat the background as solid when the surface stores no alpha.
        const u32 solid = surface.alpha ? 0 : opaque;
        for (i32 y = piece.top; y < piece.bottom; ++y) {
            const u32* from = picture.pixels.data() + i64(y - top) * picture.width + (piece.left - left);
            if (mix == Mix::copy) {
                write_row(surface, piece.left, y, count, from);
                continue;
            }
            read_row(surface, piece.left, y, count, line.data());
            for (i32 x = 0; x < count; ++x) {
                if (mix == Mix::alpha) {
                    // Brackets around the background only: the picture's own alpha decides how
                    // much of it shows through.
                    line[size_t(x)] = mixed(line[size_t(x)] | solid, from[x]);
                } else if ((from[x] ^ key) & 0xFFFFFF) {
                    // The comparison above ignores the top byte. Pixels of the key colour are
                    // skipped, and the buffer writes back what was read there before.
                    line[size_t(x)] = from[x] | opaque;
                }
            }
            write_row(surface, piece.left, y, count, line.data());
        }
        // Only a plain copy covers the old texts completely; with the other two they may still
        // show through, so their notes stay.
        if (mix == Mix::copy) hide_texts(surface, piece);
    });
}

// The picture is the caller's own and may come back scaled or empty.
void put_stretched(const Target& target, Picture& picture, const RECT& area, i32 mode, Mix mix, u32 key)
{
    if (target.page) {  // the printer scales: a page at its resolution would be a hundred megabytes
        if (!picture.pixels.empty()) page_picture(*target.page, target.clip.get(), picture, area, mix, key);
        return;
    }
    scale_to(picture, area.right - area.left, area.bottom - area.top, mode);
    put_picture(target, picture, area.left, area.top, mix, key);
}

}  // namespace pf

using namespace pf;

i32 BitBlt(HDC handle, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, u32)
{
    // The source is looked up only if the target exists, so the one test below covers both
    // handles.
    const auto dc = get<Dc>(handle), source = dc ? get<Dc>(from) : nullptr;
    if (!source) return 0;
    const Target to = target_of(*dc), seen = target_of(*source);
    if (!seen.surface) return fail(ERROR_BAD_ARGUMENT);  // a printed page cannot be read
    if (to.page) {
        // A page takes pictures, not pixels of a surface, so the part is copied out first and
        // noted texts do not travel with it.
        put_picture(to, picture_of(*seen.surface, {from_x, from_y, from_x + width, from_y + depth}), x, y, Mix::copy);
    } else {
        // Takes offsets, not positions: copying from x 5 to x 20 is a move by 15.
        move_pixels(seen, to, {x, y, x + width, y + depth}, x - from_x, y - from_y);
    }
    return 1;
}

// The stretched part of another context's pixels, put here in one of three ways.
static i32 stretch(HDC handle, const RECT& area, HDC from, const RECT& part, Mix mix, u32 key)
{
    const auto dc = get<Dc>(handle), source = dc ? get<Dc>(from) : nullptr;
    if (!source) return 0;
    const Target to = target_of(*dc), seen = target_of(*source);
    if (!seen.surface) return fail(ERROR_BAD_ARGUMENT);
    // A copy, so source and target may be the same surface and overlap. The source's lock is
    // released before the target is painted, so no order of locks is needed here.
    Picture picture = picture_of(*seen.surface, part);
    const i32 mode = mix == Mix::key ? i32(COLORONCOLOR) : dc->stretch_mode;  // averages would blur what is left out
    put_stretched(to, picture, area, mode, mix, key);
    return 1;
}

i32 StretchBlt(HDC dc, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, i32 from_width,
               i32 from_depth, u32 how)
{
    // Without scaling, BitBlt can move the pixels directly and takes the noted texts along, which
    // a picture does not.
    if (width == from_width && depth == from_depth) return BitBlt(dc, x, y, width, depth, from, from_x, from_y, how);
    return stretch(dc, {x, y, x + width, y + depth}, from, {from_x, from_y, from_x + from_width, from_y + from_depth},
                   Mix::copy, 0);
}

i32 TransparentBlt(HDC dc, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, i32 from_width,
                   i32 from_depth, COLORREF left_out)
{
    return stretch(dc, {x, y, x + width, y + depth}, from, {from_x, from_y, from_x + from_width, from_y + from_depth},
                   Mix::key, pixel_of(left_out));
}

// Opacity comes from the source pixels alone; the last argument is not used.
i32 AlphaBlend(HDC dc, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, i32 from_width,
               i32 from_depth, u32)
{
    return stretch(dc, {x, y, x + width, y + depth}, from, {from_x, from_y, from_x + from_width, from_y + from_depth},
                   Mix::alpha, 0);
}

i32 StretchDIBits(HDC handle, i32 x, i32 y, i32 width, i32 depth, i32 from_x, i32 from_y, i32 from_width,
                  i32 from_depth, const void* pixels, const BITMAPINFO* format, u32, u32)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    Picture whole;
    if (!picture_of_dib(format, ~u64(0), pixels, whole)) return fail(ERROR_BAD_ARGUMENT);
    const RECT part =
        common({from_x, from_y, from_x + from_width, from_y + from_depth}, {0, 0, whole.width, whole.depth});
    // Nothing to draw is no error.
    if (is_empty(part)) return 1;
    Picture picture{part.right - part.left, part.bottom - part.top, {}};
    // The part was limited to the bitmap, so one of equal size must be the whole, and its pixels
    // can be moved instead of copied.
    if (picture.width == whole.width && picture.depth == whole.depth) {
        picture = std::move(whole);
    } else {
        for (i32 row = part.top; row < part.bottom; ++row) {
            const u32* line = whole.pixels.data() + i64(row) * whole.width;
            picture.pixels.insert(picture.pixels.end(), line + part.left, line + part.right);
        }
    }
    put_stretched(target_of(*dc), picture, {x, y, x + width, y + depth}, dc->stretch_mode, Mix::copy);
    return 1;
}

i32 ScrollDC(HDC handle, i32 dx, i32 dy, const RECT* area, const RECT* clip, HRGN, RECT* uncovered)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const Target target = target_of(*dc);
    if (!target.surface) return fail(ERROR_BAD_ARGUMENT);
    RECT inside = area ? *area : everywhere;
    if (clip) inside = common(inside, *clip);
    // Keeps the pixels whose old and new places both lie inside. With rows 0 to 100 and dy 10 the
    // goal is rows 10 to 100, read from 0 to 90, and rows 0 to 10 are reported as uncovered.
    const RECT goal = common(inside, moved(inside, dx, dy));
    move_pixels(target, target, goal, dx, dy);
    if (uncovered) {
        *uncovered = inside;
        // The limit matters when the distance exceeds the height: the whole rectangle is then
        // uncovered, but no more than that.
        if (dy > 0) uncovered->bottom = std::min(inside.bottom, inside.top + dy);
        if (dy < 0) uncovered->top = std::max(inside.top, inside.bottom + dy);
        if (!dy && dx > 0) uncovered->right = std::min(inside.right, inside.left + dx);
        if (!dy && dx < 0) uncovered->left = std::max(inside.left, inside.right + dx);
    }
    return 1;
}
