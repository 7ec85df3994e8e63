// Pictures decoded from records and files: BMP, JPEG and PNG.
#include "draw.h"
#include "file.h"
#include "settings.h"
#include <csetjmp>
#include <jpeglib.h>
#include <png.h>

namespace pf
{

// Decodes pictures and keeps them as images behind handles. image_load looks at the first bytes
// and picks load_png, load_jpeg or load_bmp; each has new_image make the memory, where pixels
// stand blue first, and add puts the result in the handle table. The calls that ask about an image
// look it up by get and return 0 or null when it is gone. png_of goes the other way, from a
// surface to the bytes of a PNG file.
bool picture_of_bmp(const uchar* bytes, u64 size, Picture& picture);

namespace
{

constexpr u64 most_pixels = 100'000'000;

// The device context works on store, and store on the memory of bytes. So bytes must keep its size
// after new_image, and dc goes first when the image ends.
struct Image : Object {
    static constexpr Kind kind = Kind::image;
    ~Image() override
    {
        if (dc) DeleteDC(dc);
    }
    std::vector<uchar> bytes;
    std::shared_ptr<Surface> store;
    HDC dc = 0;
    i32 lock = 0;
};

std::shared_ptr<Image> new_image(i32 width, i32 depth, i32 bits)
{
    if (width <= 0 || depth <= 0 || u64(width) * u64(depth) > most_pixels || (bits != 24 && bits != 32)) return nullptr;
    auto image = std::make_shared<Image>();
    // Rows are rounded up to four bytes: 5 pixels of 24 bits take 15, and (15 + 3) & ~3 = 16.
    const i64 pitch = (i64(width) * bits / 8 + 3) & ~i64(3);
    image->bytes.resize(size_t(pitch * depth));
    image->store = std::make_shared<Surface>(image->bytes.data(), width, depth, bits, pitch);
    image->store->alpha = bits == 32;
    return image;
}

struct JpegTrouble : jpeg_error_mgr {
    std::jmp_buf back;
};

// libjpeg reports damage by a jump, which must not pass objects that clean up after themselves.
bool read_jpeg(const uchar* bytes, u64 size, uchar*& rows, u32& width, u32& depth)
{
    jpeg_decompress_struct jpeg;
    JpegTrouble trouble;
    jpeg.err = jpeg_std_error(&trouble);
    trouble.error_exit = [](j_common_ptr info) { std::longjmp(static_cast<JpegTrouble*>(info->err)->back, 1); };
    trouble.output_message = [](j_common_ptr) {};
    // volatile, because it changes after setjmp: otherwise its value after the jump would be
    // undefined and free could get a wrong pointer.
    uchar* volatile made = nullptr;
    if (setjmp(trouble.back)) {
        jpeg_destroy_decompress(&jpeg);
        std::free(made);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, bytes, static_cast<unsigned long>(size));
    jpeg_read_header(&jpeg, TRUE);
    // libjpeg does not turn CMYK or YCCK into RGB, so it delivers inks and the loop further down
    // converts them.
    const bool inks = jpeg.jpeg_color_space == JCS_CMYK || jpeg.jpeg_color_space == JCS_YCCK;
    jpeg.out_color_space = inks ? JCS_CMYK : JCS_RGB;
    if (u64(jpeg.image_width) * jpeg.image_height > most_pixels) std::longjmp(trouble.back, 1);
    jpeg_start_decompress(&jpeg);
    width = jpeg.output_width;
    depth = jpeg.output_height;
    const u64 line = u64(width) * (inks ? 4 : 3);
    made = static_cast<uchar*>(std::malloc(line * depth));
    if (!made) std::longjmp(trouble.back, 1);
    while (jpeg.output_scanline < depth) {
        JSAMPROW row = made + line * jpeg.output_scanline;
        jpeg_read_scanlines(&jpeg, &row, 1);
    }
    const bool inverted = inks && jpeg.saw_Adobe_marker;
    jpeg_finish_decompress(&jpeg);
    jpeg_destroy_decompress(&jpeg);
    if (inks) {
        // Works in place: pixel i is written at i * 3 and read at i * 4, so going upwards no ink
        // is overwritten before its use. With the Adobe marker 255 means no ink: 200 and black 128
        // give 200 * 128 / 255 = 100; without it, 55 and black 127 give the same.
        for (u64 i = 0; i < u64(width) * depth; ++i) {
            const uchar* ink = made + i * 4;
            for (int c = 0; c < 3; ++c) {
                const int paper = inverted ? ink[c] : 255 - ink[c], black = inverted ? ink[3] : 255 - ink[3];
                made[i * 3 + u64(c)] = uchar(paper * black / 255);
            }
        }
    }
    rows = made;
    return true;
}

std::shared_ptr<Image> load_jpeg(const uchar* bytes, u64 size)
{
    uchar* rows = nullptr;
    u32 width = 0, depth = 0;
    if (!read_jpeg(bytes, size, rows, width, depth)) return nullptr;
    auto image = new_image(i32(width), i32(depth), 24);
    // Goes row by row because the JPEG rows are packed and those of the image padded to the pitch.
    // Red and blue change places.
    for (u32 y = 0; image && y < depth; ++y) {
        uchar* to = image->store->row(i32(y));
        const uchar* from = rows + u64(y) * width * 3;
        for (u32 x = 0; x < width; ++x, to += 3, from += 3) {
            to[0] = from[2];
            to[1] = from[1];
            to[2] = from[0];
        }
    }
    // Made by malloc in read_jpeg, and freed here also when new_image gave nothing.
    std::free(rows);
    return image;
}

std::shared_ptr<Image> load_png(const uchar* bytes, u64 size)
{
    png_image png = {};
    png.version = PNG_IMAGE_VERSION;
    std::shared_ptr<Image> image;
    if (png_image_begin_read_from_memory(&png, bytes, size_t(size))) {
        const bool alpha = png.format & PNG_FORMAT_FLAG_ALPHA;
        png.format = alpha ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR;
        // Keeps the casts to i32 in range; the product of both is tested by new_image.
        if (png.width <= most_pixels && png.height <= most_pixels) {
            image = new_image(i32(png.width), i32(png.height), alpha ? 32 : 24);
        }
        if (image && !png_image_finish_read(&png, nullptr, image->bytes.data(), i32(image->store->pitch), nullptr)) {
            image.reset();
        }
    }
    png_image_free(&png);
    return image;
}

std::shared_ptr<Image> load_bmp(const uchar* bytes, u64 size)
{
    Picture picture;
    if (!picture_of_bmp(bytes, size, picture)) return nullptr;
    auto image = new_image(picture.width, picture.depth, 24);
    for (i32 y = 0; image && y < picture.depth; ++y) {
        write_row(*image->store, 0, y, picture.width, picture.pixels.data() + i64(y) * picture.width);
    }
    return image;
}

}  // namespace

std::vector<uchar> png_of(Surface& surface)
{
    png_image png = {};
    png.version = PNG_IMAGE_VERSION;
    const Picture picture = [&] {
        RECT all;
        {
            const Pixels pixels(surface);
            all = pixels->bounds();
        }
        return picture_of(surface, all);
    }();
    png.width = u32(picture.width);
    png.height = u32(picture.depth);
    png.format = PNG_FORMAT_BGR;
    std::vector<uchar> rows;
    rows.reserve(picture.pixels.size() * 3);
    for (const u32 pixel : picture.pixels) {
        // The low byte is blue: 0x112233 goes out as 33, 22, 11 in hex, the order that
        // PNG_FORMAT_BGR names.
        rows.insert(rows.end(), {uchar(pixel), uchar(pixel >> 8), uchar(pixel >> 16)});
    }
    png_alloc_size_t size = 0;
    std::vector<uchar> file;
    // The first call has no buffer and only finds the size; the second writes the file and sets
    // size to the length used.
    if (png_image_write_to_memory(&png, nullptr, &size, 0, rows.data(), 0, nullptr)) {
        file.resize(size);
        png_image_write_to_memory(&png, file.data(), &size, 0, rows.data(), 0, nullptr);
        file.resize(size);
    }
    return file;
}

}  // namespace pf

using namespace pf;

u32 image_load(const void* data, u64 size)
{
    const auto* bytes = static_cast<const uchar*>(data);
    std::shared_ptr<Image> image;
    // The length is tested first, so that short data is not read past its end. What is neither PNG
    // nor JPEG goes to load_bmp, which may still refuse it.
    if (size > 8 && !std::memcmp(bytes, "\x89PNG", 4)) {
        image = load_png(bytes, size);
    } else if (size > 4 && bytes[0] == 0xFF && bytes[1] == 0xD8) {
        image = load_jpeg(bytes, size);
    } else if (size > 14) {
        image = load_bmp(bytes, size);
    }
    return image ? add(std::move(image)) : HANDLE(fail(ERROR_BAD_ARGUMENT));
}

u32 image_load_file(TEXT name)
{
    char path[4096];
    std::string bytes;
    // All three failures are reported as ERROR_NO_FILE, an open company included; bytes that
    // cannot be decoded get ERROR_BAD_ARGUMENT from image_load.
    if (!pf_path(name, 0, path, sizeof path) || is_open_company(path) || !read_whole(path, bytes))
        return HANDLE(fail(ERROR_NO_FILE));
    return image_load(bytes.data(), bytes.size());
}

u32 image_create(i32 width, i32 depth, i32 bits)
{
    auto image = new_image(width, depth, bits);
    return image ? add(std::move(image)) : HANDLE(fail(ERROR_BAD_ARGUMENT));
}

void image_free(u32 image) { close_handle<Image>(image); }

i32 image_width(u32 image)
{
    const auto found = get<Image>(image);
    return found ? found->store->width : 0;
}

i32 image_depth(u32 image)
{
    const auto found = get<Image>(image);
    return found ? found->store->depth : 0;
}

i32 image_bits(u32 image)
{
    const auto found = get<Image>(image);
    return found ? found->store->bytes * 8 : 0;
}

i32 image_pitch(u32 image)
{
    const auto found = get<Image>(image);
    return found ? i32(found->store->pitch) : 0;
}

// The pointer does not keep the image alive, so it must not be used after image_free.
uchar* image_pixels(u32 image)
{
    const auto found = get<Image>(image);
    return found ? found->bytes.data() : nullptr;
}

HDC image_dc(u32 image)
{
    const auto found = get<Image>(image);
    if (!found) return 0;
    // Without the lock two threads could each make a device context, and the destructor would
    // delete only the one stored last.
    const Locked guard(found->lock);
    if (!found->dc) found->dc = dc_on(found->store);
    return found->dc;
}

i32 image_draw(u32 image, HDC handle, i32 x, i32 y, i32 width, i32 depth)
{
    const auto found = get<Image>(image);
    const auto dc = found ? get<Dc>(handle) : nullptr;
    if (!dc) return 0;
    Picture picture = picture_of(*found->store, found->store->bounds());
    put_stretched(target_of(*dc), picture, {x, y, x + width, y + depth}, dc->stretch_mode,
                  found->store->alpha ? Mix::alpha : Mix::copy);
    return 1;
}
