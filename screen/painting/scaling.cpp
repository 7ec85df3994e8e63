// A decoded picture at another size: made smaller by averaging areas, larger by the platform's stretcher.
#include "painting.h"

namespace
{
// Gives a picture a second image at the wanted size and keeps it beside the original in the same
// bitmap_c. Plain shrinking is averaged here in whole numbers, with shares counted in parts of
// 8192; enlarging, forced stretching, a change of bits and opacity go through the platform's
// HALFTONE stretching. Opacity is worked in afterwards, because it changes the scaled pixels in
// place.
constexpr u32 one = 8192;  // a whole pixel of the result
}

// Adds one share to a byte, rounded by half of 8192 and held at 255. A value of 255 with weight
// 4096 adds (1044480 + 4096) / 8192 = 128. The result image must start as zeros, since shares are
// only ever added.
static void add(uchar& byte, u32 value, u32 weight)
{
    byte = uchar(std::min(byte + (value * weight + 4096) / one, 255u));
}

// Each source pixel covers a part of one result pixel and may spill over to the right and below.
static void average(u32 source, u32 result, u32 bytes)
{
    const u32 w = u32(image_width(source)), d = u32(image_depth(source));
    // The share of a result pixel that one source pixel covers; 200 pixels shrunk to 100 give
    // 4096. It must not exceed 8192, because a source pixel is spread over two result pixels at
    // most in each direction.
    const u32 mx = u32(image_width(result)) * one / w, my = u32(image_depth(result)) * one / d;
    // When both shares are below 500, a weight is 30 at most and rounding tells heavily, so 12 is
    // added to each. White counts as 258 or 259 to make up for what rounding down loses; add stops
    // it at 255.
    const u32 bias = mx < 500 && my < 500 ? 12 : 0, white = bytes == 4 ? 258 : 259;
    const i64 from_pitch = image_pitch(source), to_pitch = image_pitch(result);
    const uchar* from = image_pixels(source);
    uchar* to = image_pixels(result);
    const uchar* last = to + to_pitch * image_depth(result);
    u32 ty = 0;
    for (u32 row = 0; row < d; ++row, from += from_pitch) {
        const u32 over_y = ty + my > one && row + 1 < d ? ty + my - one : 0;
        u32 tx = 0;
        uchar* at = to;
        for (u32 column = 0; column < w; ++column) {
            const uchar* p = from + column * bytes;
            // From 90 to 37 pixels mx is 3367. The third column starts at 6734 and ends at 10101,
            // so 1909 goes to the right and 1458 stays. The last column has no neighbour and keeps
            // everything.
            const u32 over_x = tx + mx > one && column + 1 < w ? tx + mx - one : 0;
            const u32 in_x = mx - over_x, in_y = my - over_y;
            // A fully clear pixel adds nothing, so the colour hidden in it doesn't tint its
            // neighbours.
            if (bytes == 3 || p[3]) {
                const bool is_white = p[0] == 255 && p[1] == 255 && p[2] == 255;
                for (u32 c = 0; c < bytes; ++c) {
                    const u32 value = is_white && c < 3 ? white : p[c];
                    add(at[c], value, bias + in_x * in_y / one);
                    if (over_x) add(at[bytes + c], value, bias + over_x * in_y / one);
                    if (over_y && at + to_pitch + bytes <= last)
                        add(at[to_pitch + c], value, bias + over_y * in_x / one);
                    if (over_x && over_y && at + to_pitch + 2 * bytes <= last)
                        add(at[to_pitch + bytes + c], value, bias + over_x * over_y / one);
                }
            }
            tx += mx;
            // Reaching 8192 exactly also moves on, though nothing spilled over: two shares of 4096
            // fill one pixel and the third begins the next.
            if (tx >= one && column + 1 < w) tx -= one, at += bytes;
        }
        ty += my;
        if (ty >= one && row + 1 < d) ty -= one, to += to_pitch;
    }
}

static void make_translucent(const PWS* pws, const bitmap_c* b)
{
    // Without the first test, two missing device contexts would be equal and count as a printer.
    const bool paper = pws->hDC && pws->hDC == pws->G_printerDC;
    const bool has_holes = image_bits(b->image) == 32;  // they stay as clear as they are
    uchar* row = image_pixels(b->scaled_image);
    for (i32 y = 0; y < image_depth(b->scaled_image); ++y, row += image_pitch(b->scaled_image))
        for (uchar *p = row, *end = row + 4 * image_width(b->scaled_image); p < end; p += 4) {
            // Only a source of 32 bits has an alpha worth reading; others count as solid.
            const u32 opacity = u32(b->opacity) * (has_holes ? p[3] : 255) / 255;
            if (!paper) {
                p[3] = uchar(opacity * 255 / 100);
                continue;
            }
            p[3] = 255;  // paper has no colour below: the picture itself grows lighter
            // At half opacity 100 becomes 100 + 156 * 50 / 100 = 178. A fully clear pixel comes to
            // 256, hence the limit: it prints white.
            for (u32 c = 0; c < 3; ++c) p[c] = uchar(std::min(p[c] + (256 - p[c]) * (100 - opacity) / 100, 255u));
        }
}

void scale_bitmap(bitmap_c* b, u32 width, u32 depth)
{
    if (!b || !b->image) return;
    PWS* pws = krt_pws();
    width = std::max(width, 1u);
    depth = std::max(depth, 1u);
    if (b->scaled_image) image_free(std::exchange(b->scaled_image, 0));
    const bool alpha = image_bits(b->image) == 32 || b->opacity;
    b->scaled_image = image_create(i32(width), i32(depth), alpha ? 32 : 24);
    if (!b->scaled_image) return;
    const bool larger = i32(width) > b->width || i32(depth) > b->depth;
    // Averaging needs equal bits and a result no larger on either side, so all other cases are
    // stretched. Opacity forces 32 bits, which make_translucent relies on when it steps by four
    // bytes.
    if ((b->flags & PICTURE_STRETCH) || b->opacity || larger || image_bits(b->image) != image_bits(b->scaled_image)) {
        const HDC dc = image_dc(b->scaled_image);
        SetStretchBltMode(dc, HALFTONE);
        image_draw(b->image, dc, 0, 0, i32(width), i32(depth));
        if (b->opacity) make_translucent(pws, b);
    } else {
        average(b->image, b->scaled_image, alpha ? 4 : 3);
    }
    b->scaled_width = i32(width);
    b->scaled_depth = i32(depth);
}
