// Pictures by name: found in a database or a file, decoded once, kept at the size at which they are shown.
#include "painting.h"
#include "print.h"
#include "rec/dd.h"
#include "rec/picture.h"

// Turns a picture's name into an entry that holds its size and, where needed, its decoded form.
// load_bitmap builds a Wanted, looks it up with known and lets reuse adapt what is there;
// otherwise from_file or from_database makes an entry, and take_picture decodes the bytes and has
// set_show_size work out the shown size. Images from a database go into the table of the process,
// the others into the workspace's, where old entries make room for new ones. Prompts hold plain
// pointers to entries, so one they refer to must not be freed.
i32 bitmap_lock;

namespace
{
struct Option {
    uchar opacity = 0;
    bool coloured = false;
    COLORREF colour = 0;
};

struct Wanted {  // one request
    // The name keeps the path for opening; the base is what the tables and the database are
    // searched by.
    uchar name[300], base[200];
    u16 format, type;
    i32 x, y;
    u32 w, d;
    bool now, header_only, inches, unscaled;
    Option option;
};
}  // namespace

// Gives the whole name if it has no separator; C:\PICS\LOGO.BMP gives LOGO.BMP.
static uchar* after_separator(uchar* name)
{
    uchar* base = name;
    for (uchar* c = name; *c; ++c)
        if (*c == '\\' || *c == '/') base = c + 1;
    return base;
}

static bool is_file(const uchar* name) { return (name[0] && name[1] == ':') || srhm(name, "\\."); }

// "LOGO/T=RED" leaves red out, "LOGO/50" is half transparent.
static void take_option(uchar* name, Option& option)
{
    // The search starts at the dot, so that slashes between folders are not taken for an option:
    // C:/PICS/LOGO.BMP/50 becomes C:/PICS/LOGO.BMP with opacity 50. Without a dot it starts at the
    // beginning.
    uchar* from = name;
    while (*from && *from != '.') ++from;
    if (!*from) from = name;
    const int slash = srhc(from, '/');
    if (!slash) return;
    uchar* text = from + slash;
    // Cuts the option off the name, which from here on is used for opening and for the tables.
    text[-1] = 0;
    if (cmpbcn(text, "T=", 2) == 0) text += 2;
    if (*text == ' ') ++text;
    if (*text >= '0' && *text <= '9') {
        option.opacity = uchar(std::min<i32>(sbtos(text), 100));
    } else if (*text) {
        option.coloured = true;
        option.colour = trans_color(ucl(text));
    }
}

// The heap has to be the one from which the entry came: the workspace's for its own table, the
// process's for the shared one.
void free_picture(HANDLE heap, bitmap_c* b)
{
    if (!b) return;
    fremod(b->pixels);
    if (b->metafile) DeleteEnhMetaFile(b->metafile);
    if (b->scaled_image) image_free(b->scaled_image);
    if (b->image) image_free(b->image);
    if (!HeapFree(heap, 0, b)) message(MSGF_LOG, "HeapFree memory error.");
}

// ---- tables: decoded database pictures belong to the process, everything else to the workspace

static bool same_picture(const bitmap_c* b, const Wanted& want)
{
    return b->type == want.type && cmpbcn(b->name, want.base, 39) == 0;
}

static bitmap_c* known(const PWS* pws, const Wanted& want, bool& shared_entry)
{
    shared_entry = true;
    // Bases made from file names contain a dot and skip the shared table, which holds pictures of
    // databases.
    if (!srhc(want.base, '.'))
        for (u16 i = 0; i < gbl->bitmap_ctr; ++i)
            if (gbl->bitmaps[i] && same_picture(gbl->bitmaps[i], want)) return gbl->bitmaps[i];
    shared_entry = false;
    for (u16 i = 0; i < pws->max_bitmaps; ++i)
        if (same_picture(pws->bitmap_table[i], want)) return pws->bitmap_table[i];
    return nullptr;
}

static bool referred(const PWS* pws, const bitmap_c* b)
{
    for (u32 i = 1; i <= pws->maxprompt; ++i)
        if (const prompt_c* p = record_of(pws, i);
            p && std::find(p->pmt_bitmap, p->pmt_bitmap + 3, b) != p->pmt_bitmap + 3)
            return true;
    return false;
}

// Closes the gap without changing the order, so that the table stays sorted by age. new_own relies
// on this to find the oldest, drop_last to find the newest.
static void drop_own(PWS* pws, u16 i)
{
    free_picture(pws->heap_handle, pws->bitmap_table[i]);
    std::copy(pws->bitmap_table + i + 1, pws->bitmap_table + pws->max_bitmaps, pws->bitmap_table + i);
    pws->bitmap_table[--pws->max_bitmaps] = nullptr;
}

// The block is zeroed, so handles and pixels that are never filled in are skipped by free_picture.
static bitmap_c* new_entry(HANDLE heap, const Wanted& want)
{
    auto* b = static_cast<bitmap_c*>(HeapAlloc(heap, HEAP_ZERO_MEMORY, sizeof(bitmap_c)));
    if (!b) return nullptr;
    cpn(want.base, b->name, 39);
    b->type = uchar(want.type);
    b->flags = PICTURE_READY;
    b->x_percent = b->y_percent = 100;
    return b;
}

// Pictures that prompts show stay; of the others the oldest makes room.
static bitmap_c* new_own(PWS* pws, const Wanted& want)
{
    if (pws->max_bitmaps == std::size(pws->bitmap_table)) {
        u16 i = 0;
        while (i < pws->max_bitmaps && referred(pws, pws->bitmap_table[i])) ++i;
        // Prompts refer to all entries, so none can go and the new picture is refused.
        if (i == pws->max_bitmaps) return nullptr;
        drop_own(pws, i);
    }
    bitmap_c* b = new_entry(pws->heap_handle, want);
    if (b) pws->bitmap_table[pws->max_bitmaps++] = b;
    return b;
}

// Nothing makes room here: once the table is full, further images are refused.
static bitmap_c* new_shared(const Wanted& want)
{
    if (gbl->bitmap_ctr >= std::size(gbl->bitmaps)) return nullptr;
    bitmap_c* b = new_entry(gbl->heap_handle, want);
    if (b) gbl->bitmaps[gbl->bitmap_ctr++] = b;
    return b;
}

// Takes back what new_own has just added. No other entry may be added in between, or the wrong one
// goes.
static void drop_last(PWS* pws)
{
    if (pws->max_bitmaps) drop_own(pws, u16(pws->max_bitmaps - 1));
}

// ---- sizes

static void resolution(const PWS* pws, i64& rx, i64& ry)
{
    rx = GetDeviceCaps(pws->hDC, LOGPIXELSX);
    ry = GetDeviceCaps(pws->hDC, LOGPIXELSY);
    // A device that reports no resolution is taken to have 96 dots per inch.
    if (!rx) rx = 96;
    if (!ry) ry = 96;
}

// The first test matters when neither context exists, as two zeros would be equal.
static bool on_printer(const PWS* pws) { return pws->hDC && pws->hDC == pws->G_printerDC; }

static void set_show_size(const PWS* pws, bitmap_c* b, const Wanted& want, bool reused)
{
    const bool paper = on_printer(pws) || (pws->hDC && pws->hDC == pws->measure_ptrDC);
    // The factor 10000 leaves a size as it is. With a resolution instead, sizes are
    // ten-thousandths of an inch: 20000 at 96 dots per inch is 96 * 20000 / 10000 = 192 pixels.
    i64 rx = 10000, ry = 10000, w = want.w, d = want.d;
    if ((want.inches || (paper && !reused)) && !(pws->G_4control & GC4_PIXEL_SIZES)) resolution(pws, rx, ry);
    const bool natural = !w && !d;
    if (natural) {
        w = b->width;
        d = b->depth;
    } else {
        const bool by_width = !d, by_depth = !w;
        // A picture without a width or depth has no proportions to keep. It becomes square, and
        // the divisions below are not reached with 0.
        if (by_width && !b->width) d = w;
        if (by_depth && !b->depth) w = d;
        if (by_width && b->width) {
            const i64 t = rx * w;
            // Width 50 for a picture of 200 by 100: t is 500000, so the depth is 500000 * 100 /
            // 200 / 10000 = 25.
            d = t * b->depth / b->width / 10000;
            w = t / 10000;
        } else if (by_depth && b->depth) {
            const i64 t = ry * d;
            w = t * b->width / b->depth / 10000;
            d = t / 10000;
        } else if ((pws->G_9control & GC9_LINES_AS_ARE) && pws->stt && pws->stt->scale_2) {
            d = i64(pws->stt->scale_1) * pws->stt->scale_2 * d / 10000;
            w = rx * 96 / 100 * w / 10000;
        } else {
            w = rx * w / 10000;
            d = ry * d / 10000;
        }
    }
    w = std::max<i64>(w, 1);
    d = std::max<i64>(d, 1);
    // The picture's own percentage applies at its natural size, the window's zoom to both: 200
    // wide at zoom 150 and 50 per cent gives 200 * 150 * 50 / 10000 = 150. A percentage of 0, as
    // centred pictures have, leaves out both.
    if (!want.unscaled && !on_printer(pws) && b->x_percent) {
        w = w * pws->x_adj * (natural ? b->x_percent : 100) / 10000;
        d = d * pws->y_adj * (natural ? b->y_percent : 100) / 10000;
    }
    b->show_width = i32(std::clamp<i64>(w, 1, 0xffff));
    b->show_depth = i32(std::clamp<i64>(d, 1, 0xffff));
}

// ---- preparing

static void dib_size(const void* header, i32& w, i32& d)
{
    const auto* h = static_cast<const BITMAPINFOHEADER*>(header);
    // The old core header has 16-bit sizes in other places, so its length decides how to read it.
    if (h->biSize == sizeof(BITMAPCOREHEADER)) {
        w = static_cast<const BITMAPCOREHEADER*>(header)->bcWidth;
        d = static_cast<const BITMAPCOREHEADER*>(header)->bcHeight;
    } else {
        w = h->biWidth & 0xffff;
        // A negative height means that the rows run from top to bottom; it is no less a height.
        d = std::abs(h->biHeight) & 0xffff;
    }
}

// A 24-bit copy at the size at which it is shown.
static bool prepare_dib(PWS* pws, bitmap_c* b, const void* header)
{
    BITMAPINFO format{};
    format.bmiHeader.biSize = sizeof(BITMAPINFOHEADER);
    format.bmiHeader.biWidth = b->show_width;
    format.bmiHeader.biHeight = b->show_depth;
    format.bmiHeader.biPlanes = 1;
    format.bmiHeader.biBitCount = 24;
    void* section_pixels = nullptr;
    const HBITMAP section = CreateDIBSection(pws->hDC, &format, 0, &section_pixels, 0, 0);
    if (!section) return false;
    const HANDLE before = SelectObject(gbl->auxDC, section);
    SetStretchBltMode(gbl->auxDC, COLORONCOLOR);
    // Windows stretches the picture and converts its colours while copying, so the source may have
    // another depth of colour.
    StretchDIBits(gbl->auxDC, 0, 0, b->show_width, b->show_depth, 0, 0, b->width, b->depth, pf_dib_pixels(header),
                  static_cast<const BITMAPINFO*>(header), 0, SRCCOPY);
    // Rows are filled up to a multiple of 4 bytes: 5 pixels are 15 bytes and take 16.
    const u32 size = u32((b->show_width * 3 + 3) & ~3) * u32(b->show_depth);
    b->pixels = getmod(size);
    if (b->pixels) {
        b->pixels->MMD_flag = MMDF_PICTURE;
        // The pixels belong to the section and vanish with it, so they are copied before it is
        // deleted.
        std::memcpy(b->pixels->MMD_buf, section_pixels, size);
    }
    // A bitmap cannot be deleted while it is selected into a context.
    SelectObject(gbl->auxDC, before);
    DeleteObject(section);
    return b->pixels;
}

static bool prepare_metafile(bitmap_c* b, const void* data, u32 size, RECT& bounds)
{
    // The handle is kept in the entry even if the bounds fail, so that free_picture releases it.
    b->metafile = SetEnhMetaFileBits(size, data);
    return b->metafile && pf_metafile_bounds(b->metafile, &bounds);
}

// Fills an entry from a picture's bytes; false = damaged or not to be shown.
static bool take_picture(PWS* pws, bitmap_c* b, const Wanted& want, const void* data, u32 size)
{
    const uchar form = b->format & 3;
    if (form == PICTURE_IMAGE) {
        // from_file has loaded the image already and passes no data; this test keeps it from being
        // loaded again.
        if (!b->image) b->image = image_load(data, size);
        if (!b->image) return false;
        b->width = image_width(b->image);
        b->depth = image_depth(b->image);
    } else if (form == PICTURE_METAFILE) {
        RECT bounds{};
        if (!prepare_metafile(b, data, size, bounds)) return false;
        // Both edges belong to the bounds: 0 to 99 is a width of 100.
        b->width = bounds.right - bounds.left + 1;
        b->depth = bounds.bottom - bounds.top + 1;
    } else {
        if (size < sizeof(BITMAPINFOHEADER) || (!want.header_only && !pf_dib_bytes(data, size))) return false;
        dib_size(data, b->width, b->depth);
    }
    set_show_size(pws, b, want, false);
    // Measuring ends here without pixels. A later request to show a bitmap finds none in the
    // entry, and reuse has it loaded again.
    if ((pws->G_2control & GC2_MEASURING) || want.header_only) return true;
    if (form == PICTURE_DIB) {
        // Painted at once, the bytes go straight to the context and no pixels are kept; otherwise
        // a copy at the shown size is made.
        if (!want.now) return prepare_dib(pws, b, data);
        StretchDIBits(pws->hDC, want.x, want.y, b->show_width, b->show_depth, 0, 0, b->width, b->depth,
                      pf_dib_pixels(data), static_cast<const BITMAPINFO*>(data), 0, SRCCOPY);
    } else if (want.now && on_printer(pws)) {
        if (form == PICTURE_IMAGE)
            image_draw(b->image, pws->hDC, want.x, want.y, b->show_width, b->show_depth);
        else
            pf_metafile_draw(b->metafile, pws->hDC, want.x, want.y, b->show_width, b->show_depth);
    }
    return true;
}

// ---- sources

static MMD* find_record(PWS* pws, const Wanted& want)
{
    uchar name[50];
    cpn(want.base, name, 49);
    rmvled(name);
    const int length = len(name);
    if (!length || length > 30) return nullptr;
    for (u16 db = otherlib(nullptr, pws->G_dbapl ? 1 : 24, 0); db; db = otherlib(nullptr, u16(db + 1), 0)) {
        // The key is 30 bytes of name, 2 of record kind and 2 of picture type.
        uchar key[260] = {};
        keytext(name, key, 30);
        const u16 kind = rec::dd::k_picture, type = want.type;
        cpbuf(&kind, key + 30, 2);
        cpbuf(&type, key + 32, 2);
        // ixbest puts the key it found in place of the one asked for, so the comparison needs a
        // copy.
        uchar wanted[34];
        cpbuf(key, wanted, 34);
        const DMA found = ixbest(db, gbl->db_ix1[db], key);
        if (!found || cmpbuf(key + 30, wanted + 30, 4)) continue;
        const int key_length = int(strnlen(reinterpret_cast<const char*>(wanted), 30));
        // A longer name in the index is accepted if the rest starts with a bracket or a slash:
        // LOGO finds LOGO/50, but not LOGOS.
        const uchar behind = key_length < 30 ? key[key_length] : 0;
        if (cmpbuf(key, wanted, key_length) || (behind && !std::strchr("([/", behind))) continue;
        return rcredf(db, found, 1);
    }
    return nullptr;
}

static bitmap_c* from_database(PWS* pws, const Wanted& want)
{
    Record record(find_record(pws, want));
    if (!record) return nullptr;
    const u16 format = want.format ? want.format : fixget<u16>(record, rec::picture::format);
    // The format decides the table, and with it what happens on failure: an image's entry stays,
    // any other is dropped again.
    bitmap_c* b = (format & 3) == PICTURE_IMAGE ? new_shared(want) : new_own(pws, want);
    if (!b) return nullptr;
    b->format = uchar(format);
    b->x_offset = fixget<u16>(record, rec::picture::x);
    b->y_offset = fixget<u16>(record, rec::picture::y);
    // A scale of 0 or above 200 counts as 100.
    const auto scale = [](u16 v) { return v == 0 || v > 200 ? 100 : i32(v); };
    const bool centred = pws->G_6control & GC6_CENTRE_PICTURE;
    b->x_percent = centred ? 0 : scale(fixget<u16>(record, rec::picture::scale_x));
    b->y_percent = centred ? 0 : scale(fixget<u16>(record, rec::picture::scale_y));
    uchar colour[60];
    b->trans_color = trans_color(ucl(cpn(fdget(record, rec::picture::transparent, 1), colour, 59)));
    const u32 size = fixget<u32>(record, rec::picture::size);
    if ((format & 3) == PICTURE_IMAGE && (srhsn(want.base, "OCEAN") || srhsn(want.base, ".JPG")))
        b->flags |= PICTURE_STRETCH;
    const uchar* data = fdget(record, rec::picture::image, 0);
    // The size comes from the record itself. It is limited to the bytes between the picture's
    // start and the record's end, so that a wrong one does not lead past the buffer.
    const i64 before = data - record->MMD_buf, whole = record->MMD_RCD->RCD_siz;
    const u32 held = before > 0 && before < whole ? u32(whole - before) : 0;  // 0 = it has no picture
    if (take_picture(pws, b, want, data, std::min(size, held))) return b;
    if ((format & 3) != PICTURE_IMAGE) {
        drop_last(pws);
        return nullptr;
    }
    return nullptr;  // its entry stays, so that nobody decodes the damaged image again
}

// Tries the name as given, then its last part in the program's folder, then in the database
// folder. If all three fail, the caller gets INVALID_HANDLE.
static HANDLE open_picture(const uchar* name)
{
    HANDLE file = open_file(name, 0);
    if (file != INVALID_HANDLE) return file;
    uchar part[80], path[300] = {};
    const int separator = srhbc(name, '\\'), drive = srhbc(name, ':');
    cpn(name + (separator ? separator : drive), part, 79);
    cpcat(299, path, gbl->G_homedrive, gbl->G_kavpath, part, nullptr);
    file = open_file(path, 0);
    if (file != INVALID_HANDLE) return file;
    *path = 0;
    cpcat(299, path, gbl->G_dbpath, part, nullptr);
    return open_file(path, 0);
}

static bitmap_c* from_bmp_file(PWS* pws, const Wanted& want)
{
    const HANDLE file = open_picture(want.name);
    if (file == INVALID_HANDLE) return nullptr;
    constexpr u32 file_header = 14;
    const u32 size = GetFileSize(file, nullptr);
    // The upper limit also catches a failed GetFileSize, whose 0xFFFFFFFF lies above it.
    Record data(size > file_header && size < 400'000'000 ? getmod(size) : nullptr);
    const bool whole = data && read_file(file, data->MMD_buf, size) == i32(size);
    CloseHandle(file);
    if (!whole) return nullptr;
    // The entry is made after the whole file has been read, so a missing or cut file pushes no
    // other picture out of the table.
    bitmap_c* b = new_own(pws, want);
    if (!b) return nullptr;
    b->format = PICTURE_DIB;
    b->trans_color = want.option.colour;
    b->opacity = want.option.opacity;
    Wanted complete = want;
    complete.header_only = false;  // the file is read whole, so that the picture can be painted later
    // A bitmap file starts with a header of 14 bytes; what follows has the form in which a
    // database holds a bitmap.
    if (take_picture(pws, b, complete, data->MMD_buf + file_header, size - file_header)) return b;
    drop_last(pws);
    return nullptr;
}

static bitmap_c* from_file(PWS* pws, const Wanted& want)
{
    if (srhsn(want.name, ".BMP")) return from_bmp_file(pws, want);
    const u32 image = image_load_file(want.name);
    if (!image) return nullptr;
    bitmap_c* b = new_own(pws, want);
    if (!b) {
        // No entry has taken over the image yet, so it has to be freed here.
        image_free(image);
        return nullptr;
    }
    b->format = PICTURE_IMAGE;
    b->image = image;
    b->trans_color = want.option.colour;
    b->opacity = want.option.opacity;
    if (srhsn(want.name, ".JPG")) b->flags |= PICTURE_STRETCH;
    // The result can be ignored: with the image already in the entry, take_picture has no way to
    // fail.
    take_picture(pws, b, want, nullptr, 0);
    return b;
}

// ---- requests

static bitmap_c* reuse(PWS* pws, bitmap_c* b, const Wanted& want, bool shared_entry)
{
    if (want.now) {
        if ((b->format & 3) != PICTURE_IMAGE || !on_printer(pws) || !b->image) return nullptr;
        if (b->scaled_image) image_free(std::exchange(b->scaled_image, 0));
        if (want.w || want.d) set_show_size(pws, b, want, true);
        image_draw(b->image, pws->hDC, want.x, want.y, b->show_width, b->show_depth);
        return b;
    }
    if (b->format != PICTURE_DIB) {
        // These are scaled when they are drawn, so a new size is all they need.
        set_show_size(pws, b, want, true);
        return b;
    }
    // The pixels were made for this size. It is noted before set_show_size overwrites it, so that
    // a change can be seen.
    const i32 w = b->show_width, d = b->show_depth;
    set_show_size(pws, b, want, true);
    if (w == b->show_width && d == b->show_depth && b->pixels && !(pws->G_9control & GC9_RELOAD_PICTURES)) return b;
    // The outdated entry goes before its successor is made, unless a prompt still points to it.
    if (!shared_entry && !referred(pws, b)) {
        const auto at = std::find(pws->bitmap_table, pws->bitmap_table + pws->max_bitmaps, b);
        if (at != pws->bitmap_table + pws->max_bitmaps) drop_own(pws, u16(at - pws->bitmap_table));
    }
    return nullptr;
}

bitmap_c* load_bitmap(PWS* pws, ctext name, u16 format, u16 type, i16 x, i16 y, u32 w, u32 d, u16 flags)
{
    if ((gbl->nosplash & 1) && cmpb(name, "OCEAN") == 0) return nullptr;
    DrawingLock drawing(pws);
    Wanted want{};
    want.format = format;
    want.type = type & 0x1f;
    want.unscaled = type & 0x20;
    want.w = w;
    want.d = d;
    want.now = flags & 0x1;
    want.header_only = flags & 0x2;
    want.inches = flags & 0x4;
    // Positions follow the zoom on the screen, but not on paper.
    want.x = on_printer(pws) ? x : percent(x, pws->x_adj);
    want.y = on_printer(pws) ? y : percent(y, pws->y_adj);
    cpn(name, want.name, 299);
    take_option(want.name, want.option);
    if (!want.option.coloured) want.option.colour = gbl->G_colors[on_printer(pws) ? 4 : 3];
    // Files of one name in two folders are two pictures, and none of them stands in for one of a database.
    if (is_file(want.name)) cpcat(199, want.base, sltob(i32(make_hash(name))), ".", nullptr);
    // For a file this comes after the hash and a dot. The hash stands in front so that it survives
    // the cut to 39 characters.
    cpcat(199, want.base, after_separator(want.name), nullptr);

    bool shared_entry;
    if (bitmap_c* b = known(pws, want, shared_entry)) {
        // A shared entry without an image is one that could not be decoded; it is not tried again.
        if (shared_entry && !b->image) return nullptr;
        if (bitmap_c* again = reuse(pws, b, want, shared_entry)) return again;
    }
    return is_file(want.name) ? from_file(pws, want) : from_database(pws, want);
}

// Asks for the header alone, so an entry may be left without pixels. The sizes are the picture's
// own, not the shown ones, and 0 if there is no picture. Type 0 counts as 1.
bitmap_c* bitmap_wd(ctext name, u16 format, u16 type, u16* width, u16* depth)
{
    bitmap_c* b = load_bitmap(krt_pws(), name, format, type ? type : u16(1), 0, 0, 0, 0, 0x2);
    if (width) *width = b ? u16(b->width) : u16(0);
    if (depth) *depth = b ? u16(b->depth) : u16(0);
    return b;
}

void release_bitmaps()
{
    PWS* pws = krt_pws();
    // The prompts' pointers are cleared before the entries are freed, so that none is left
    // pointing at freed memory. Shared images stay for other workspaces.
    for (u32 i = 1; i <= pws->maxprompt; ++i)
        if (prompt_c* p = record_of(pws, i)) std::fill_n(p->pmt_bitmap, 3, nullptr);
    while (pws->max_bitmaps) drop_last(pws);
    fremod(std::exchange(pws->bitmapnameMMD, nullptr));
}
