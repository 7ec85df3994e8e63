// Bitmap pictures: headers and pixels as stored in records and files. Nothing in them is trusted.
#include "draw.h"

namespace pf
{
namespace
{

// Width and depth each fit in 32 bits, so their product cannot overflow i64 before it is compared
// with this limit.
constexpr i64 most_pixels = 100'000'000;

// What both header forms come down to. Depth is always positive here and top_first keeps the
// direction; before_pixels counts header, masks and colour table, and whole adds the rows.
struct Dib {
    i64 width = 0, depth = 0;
    bool top_first = false;
    u32 bits = 0, header = 0, colours = 0, colour_bytes = 4, masks[3] = {};
    u64 row = 0, before_pixels = 0, whole = 0;
};

// Checks only that the header itself, and the masks if there are any, lie within available. The
// colour table and the pixels are not checked here; callers compare whole, or before_pixels and
// row, with the bytes they have.
bool read_header(const void* bytes, u64 available, Dib& dib)
{
    if (available < 4) return false;
    const auto* at = static_cast<const uchar*>(bytes);
    std::memcpy(&dib.header, at, 4);
    u32 packing = 0, used = 0;
    if (dib.header == sizeof(BITMAPCOREHEADER)) {
        BITMAPCOREHEADER core;
        if (available < sizeof core) return false;
        std::memcpy(&core, at, sizeof core);
        dib.width = core.bcWidth;
        dib.depth = core.bcHeight;
        dib.bits = core.bcBitCount;
        dib.colour_bytes = 3;
    } else {
        BITMAPINFOHEADER info;
        if (dib.header < sizeof info || dib.header > 200 || available < dib.header) return false;
        std::memcpy(&info, at, sizeof info);
        dib.width = info.biWidth;
        // Widened first, because the lowest 32-bit number has no positive counterpart in 32 bits.
        dib.depth = std::abs(i64(info.biHeight));
        dib.top_first = info.biHeight < 0;
        dib.bits = info.biBitCount;
        packing = info.biCompression;
        used = info.biClrUsed;
    }
    if (dib.width <= 0 || dib.depth <= 0 || dib.width * dib.depth > most_pixels) return false;
    dib.before_pixels = dib.header;
    switch (dib.bits) {
        case 1:
        case 4:
        case 8:
            // Keeps the table within the 256 entries that picture_of_dib has room for.
            if (packing || used > 1u << dib.bits) return false;
            // Zero stands for a full table, so 4 bits without a count give 16 colours.
            dib.colours = used ? used : 1u << dib.bits;
            break;
        case 16:
        case 32:
            if (packing == 3) {  // the channels' places stand behind the short header, or in a longer one
                if (available < 52) return false;
                std::memcpy(dib.masks, at + 40, 12);
                if (dib.header == 40) dib.before_pixels += 12;
            } else if (packing) {
                return false;
            } else if (dib.bits == 16) {
                // Five bits for each channel. At 32 bits without masks they stay zero, and
                // picture_of_dib takes the pixel as it is.
                dib.masks[0] = 0x7C00, dib.masks[1] = 0x3E0, dib.masks[2] = 0x1F;
            }
            [[fallthrough]];
        case 24:
            if (dib.bits == 24 && packing) return false;
            if (used > 4096) return false;
            dib.colours = used;  // only a hint for poorer displays
            break;
        default:
            return false;
    }
    dib.before_pixels += u64(dib.colours) * dib.colour_bytes;
    // Rows are padded to whole 4 bytes: 5 pixels of 24 bits are 120 bits, (120 + 31) / 32 = 4
    // units, so 16 bytes.
    dib.row = (u64(dib.width) * dib.bits + 31) / 32 * 4;
    dib.whole = dib.before_pixels + dib.row * u64(dib.depth);
    return true;
}

// Stretches a channel of any width to 0..255: with mask 0x7C00 the pixel 0x4000 gives 16, and 16 *
// 255 / 31 = 131.
u32 channel(u32 pixel, u32 mask)
{
    // Without a set bit the shift would be 32, which is undefined for a u32.
    if (!mask) return 0;
    const int shift = std::countr_zero(mask);
    return u32(u64((pixel & mask) >> shift) * 255 / (mask >> shift));
}

}  // namespace

// Takes available as the limit for the header alone. The caller must have made sure that the
// colour table and depth rows of pixels can be read.
bool picture_of_dib(const void* header, u64 available, const void* pixels, Picture& picture)
{
    Dib dib;
    if (!read_header(header, available, dib)) return false;
    picture = {i32(dib.width), i32(dib.depth), std::vector<u32>(size_t(dib.width * dib.depth))};
    // Indexes beyond a short table find 0 here.
    u32 colours[256] = {};
    const uchar* table = static_cast<const uchar*>(header) + dib.header;
    for (u32 i = 0; dib.bits <= 8 && i < dib.colours; ++i, table += dib.colour_bytes) {
        colours[i] = opaque | u32(table[2]) << 16 | u32(table[1]) << 8 | table[0];
    }
    const bool masked = dib.masks[0] | dib.masks[1] | dib.masks[2];
    for (i64 y = 0; y < dib.depth; ++y) {
        // Rows normally stand bottom first: with a depth of 3, the top line y = 0 is stored row 2.
        const uchar* from = static_cast<const uchar*>(pixels) + dib.row * u64(dib.top_first ? y : dib.depth - 1 - y);
        u32* to = picture.pixels.data() + y * dib.width;
        for (i64 x = 0; x < dib.width; ++x) {
            switch (dib.bits) {
                case 1:
                    // The leftmost pixel is the highest bit: x = 9 is bit 6 of byte 1.
                    to[x] = colours[from[x / 8] >> (7 - x % 8) & 1];
                    break;
                case 4:
                    to[x] = colours[from[x / 2] >> (x & 1 ? 0 : 4) & 15];
                    break;
                case 8:
                    to[x] = colours[from[x]];
                    break;
                case 24:
                    to[x] = opaque | u32(from[x * 3 + 2]) << 16 | u32(from[x * 3 + 1]) << 8 | from[x * 3];
                    break;
                default: {
                    u32 pixel = 0;
                    std::memcpy(&pixel, from + x * (dib.bits / 8), dib.bits / 8);
                    to[x] = opaque | (masked ? channel(pixel, dib.masks[0]) << 16 | channel(pixel, dib.masks[1]) << 8 |
                                                   channel(pixel, dib.masks[2])
                                             : pixel);
                }
            }
        }
    }
    return true;
}

bool picture_of_bmp(const uchar* bytes, u64 size, Picture& picture)
{
    Dib dib;
    if (size < 14 || bytes[0] != 'B' || bytes[1] != 'M' || !read_header(bytes + 14, size - 14, dib)) return false;
    u32 offset;
    std::memcpy(&offset, bytes + 10, 4);
    // An offset that points into the headers or the table is moved behind them; for 8 bits with a
    // short header and a full table that is 14 + 40 + 1024 = 1078.
    if (offset < 14 + dib.before_pixels) offset = u32(14 + dib.before_pixels);
    // The first test must come first, or size - offset would wrap round.
    if (offset > size || size - offset < dib.row * u64(dib.depth)) return false;
    return picture_of_dib(bytes + 14, size - 14, bytes + offset, picture);
}

}  // namespace pf

using namespace pf;

// Gives 0 both for a header that cannot be used and for a picture that is cut short.
u64 pf_dib_bytes(const void* header, u64 available)
{
    Dib dib;
    return read_header(header, available, dib) && dib.whole <= available ? dib.whole : 0;
}

// No length is known here, so the limit is switched off; the header must have been checked before,
// for instance with pf_dib_bytes.
const void* pf_dib_pixels(const void* header)
{
    Dib dib;
    return read_header(header, ~u64(0), dib) ? static_cast<const uchar*>(header) + dib.before_pixels : nullptr;
}
