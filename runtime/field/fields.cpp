// Texts and fixed values of a record in memory.
#include "target.h"
#include "print.h"

using namespace books;

// The handle is only tested, not followed: null means the current screen, anything else its
// parent. Number 1 gives a record only on the screen "DIRECTORY"; the result is null there
// otherwise, and also when there is no such screen.
MMD* record_of_screen(const MMD* which, i32 number)
{
    const PWS* pws = krt_pws();
    if (which && pws) pws = pws->parentPWS;
    if (!pws) return nullptr;
    const bool is_list = number != 1 || !std::strcmp(reinterpret_cast<const char*>(pws->ScreenName), "DIRECTORY");
    return is_list ? pws->screenRCD : nullptr;
}

namespace
{

// Callers get a pointer they could write through, so this is put back to nothing each time.
uchar* nothing()
{
    // One buffer for each thread, so another thread cannot clear it in between. Two calls on one
    // thread return the same address.
    static thread_local uchar empty[16];
    std::memset(empty, 0, sizeof empty);
    return empty;
}

// A line ends at a separator or, for the last one, at the 0 that closes the field.
u32 text_length(const uchar* text)  // of one line
{
    const uchar* end = text;
    while (*end && *end != 255) ++end;
    return u32(end - text);
}

// A report reads the answers on its screen while its print thread, or the reader of its first pages, changes others
// there: what somebody may be reading stays where it is.
bool move_behind(const Target& record, u32 place, i64 count)
{
    // Only records of a screen can be refused, and only while the print thread is on. On false
    // nothing was moved, so callers must not write as if there were room.
    if (record.is_screens())
        if (const run_static* run = krt_pws()->stt; run && run->ptr_thread_on && !leave_to_readers(record.get()))
            return false;
    return shift(record.get(), place, count);
}

// The value takes the bytes from end - width up to end in the fixed part, which follows the RCD.
// If all of them exist, the pointer leads into the record itself; otherwise to a copy, and writing
// there does not reach the record.
uchar* fixed_value(const Target& record, u32 end, u32 width)
{
    const u32 size = record.empty() ? 0 : record.rcd().RCD_fixsiz;
    if (end <= size && end >= width) return record.bytes() + sizeof(RCD) + end - width;
    static thread_local uchar values[8][8];
    static thread_local u32 next;
    // Eight buffers are used in turn, so a caller can hold several such values at once; the ninth
    // call reuses the first buffer.
    uchar* value = values[next++ % 8];
    const u64 known = record.empty() ? 0 : image::fixed(record.bytes(), end, std::min<u32>(width, 8));
    std::memcpy(value, &known, 8);
    return value;
}

void put_fixed(const Target& record, u32 end, u32 width, const void* value)
{
    uchar bytes[8];
    // A value of no bytes or more than 8 is ignored, as is an end beyond 65535.
    if (!width || width > sizeof bytes || end > 65535) return;
    std::memcpy(bytes, value, width);
    const u32 size = record.empty() ? 0 : record.rcd().RCD_fixsiz;
    // The fixed part grows up to the new end, pushing fields and links back. Its size is changed
    // only after the room was really opened.
    if (end > size) {
        if (!move_behind(record, u32(sizeof(RCD)) + size, end - size)) return;
        record.rcd().RCD_fixsiz = end;
    }
    // With end 2 and width 4, cut is 2: the last two bytes of the value go to bytes 0 and 1, and
    // the first two are left out.
    const u32 cut = width > end ? width - end : 0;  // bytes that would stand before the fixed part
    std::memcpy(record.bytes() + sizeof(RCD) + end + cut - width, bytes + cut, width - cut);
}

// ---- Lines

struct Line {
    // Also filled when the field is missing: its place then tells where the field has to be
    // inserted.
    image::Element field;
    u32 place = 0;    // where it begins
    u32 missing = 0;  // separators to be added before it exists
    bool exists = false;
};

Line find_line(const Target& record, u16 field, u32 line)
{
    const image::Element element = find_element(record, image::field, field);
    if (!element.found) return {element, 0, line ? line - 1 : 0, false};
    krt_core* core = record.get()->MMD_core;
    const uchar* bytes = record.bytes();
    const bool remembers = core->kind == Kind::record;
    Places::Place* known = remembers && core->places ? core->places->find(image::field, field) : nullptr;

    u32 at = element.data(), here = 1;
    if (known && known->line / 2 < line) at = known->at, here = known->line;  // nearer than the beginning
    for (; here > line; --here) {
        const void* mark = memrchr(bytes + element.data(), 255, at - 1 - element.data());
        at = mark ? u32(static_cast<const uchar*>(mark) - bytes) + 1 : element.data();
    }
    const u32 end = element.next() - 1;  // its closing 0
    while (here < line) {
        const void* mark = std::memchr(bytes + at, 255, end - at);
        // No further separator: here and at now describe the last line, which the code below
        // relies on.
        if (!mark) break;
        at = u32(static_cast<const uchar*>(mark) - bytes) + 1;
        ++here;
    }
    // The first four lines are quickly found and not remembered. If there is no memory for the
    // places, the search still works, only from the beginning each time.
    if (here > 4 && remembers) {  // also the last one, behind which lines are added one after the other
        if (!core->places) core->places = new (std::nothrow) Places;
        if (!known && core->places) known = core->places->keep(image::field, field, element);
        if (known) known->line = here, known->at = at;
    }
    if (here < line) return {element, end, line - here, false};
    return {element, at, 0, true};
}

// Needed whenever line numbers no longer fit the remembered place, as after replacing the whole
// text or inserting a line.
void forget_lines(const Target& record, u16 field)
{
    if (Places* const places = record.get()->MMD_core->places) places->drop(Places::index_of(image::field, field));
}

// Copied bytewise, because a head can stand at any address in the image.
void set_length(const Target& record, u32 head, u32 length)
{
    std::memcpy(record.bytes() + head + offsetof(image::Head, length), &length, sizeof length);
}

// Empty lines at the end are not kept, so a field without text takes no room at all.
void drop_empty_end(const Target& record, u16 field)
{
    const image::Element element = find_element(record, image::field, field);
    if (!element.found) return;
    const uchar* text = record.bytes() + element.data();
    // The length counts the closing 0, which is left out here. For "a\xFF\xFF" used goes from 3 to
    // 1, so two separators go; when it reaches 0, head and closing 0 go as well.
    u32 used = element.length - 1;
    while (used && text[used - 1] == 255) --used;
    if (!used)
        move_behind(record, element.place, -i64(element.next() - element.place));
    else if (used < element.length - 1) {
        const u32 gone = element.length - 1 - used;
        move_behind(record, element.data() + used, -i64(gone));
        set_length(record, element.place, used + 1);
    }
}

// Puts bytes in place of so many at that place of a field, which is made when it is missing.
bool exchange(const Target& record, u16 number, const image::Element& field, u32 place, u32 old, const void* bytes,
              u32 size)
{
    // The prompt is marked only if something really changes; putting the same bytes again leaves
    // it unmarked.
    if (!field.found || size != old || std::memcmp(record.bytes() + place, bytes, size))
        mark_prompt(record.get(), number);
    if (!field.found) {
        // A new field needs its head, the text and one byte more for the closing 0, which is
        // counted in its length.
        const image::Head head{image::field, number, size + 1};
        if (!move_behind(record, field.place, i64(sizeof head) + size + 1)) return false;
        std::memcpy(record.bytes() + field.place, &head, sizeof head);
        std::memcpy(record.bytes() + field.data(), bytes, size);
        return true;
    }
    const u32 length = field.length;
    if (size != old) {
        // Opened or closed behind the first bytes, so that lines known to begin here still do.
        if (!move_behind(record, place + std::min(size, old), i64(size) - old)) return false;
        // Replacing "cat" by "horses" opens 3 bytes behind the first 3, and a length of 4 becomes
        // 7.
        set_length(record, field.place, u32(length + size - old));
    }
    std::memcpy(record.bytes() + place, bytes, size);
    return true;
}

// Texts that lie in the record itself would move under our hands.
class Taken
{
public:
    // The copy must be made before the record is changed; after a move the old pointer could show
    // other bytes.
    Taken(const void* text, size_t size) : text_(static_cast<const char*>(text), size) {}
    const char* data() const { return text_.data(); }
    u32 size() const { return u32(text_.size()); }

private:
    std::string text_;
};

void put_line(MMD* handle, i32 field, u32 line, const Taken& text)
{
    const Target record(handle, field);
    if (!record || field < 0 || field > 65535) return;
    const u16 number = u16(field);
    const Line at = find_line(record, number, line);
    if (!at.exists) {
        // An empty text on a line that does not exist would only be dropped again, so nothing is
        // written.
        if (!text.size()) return;
        std::string longer(at.missing, char(255));
        longer.append(text.data(), text.size());
        exchange(record, number, at.field, at.place, 0, longer.data(), u32(longer.size()));
        return;
    }
    const u32 old = text_length(record.bytes() + at.place);
    exchange(record, number, at.field, at.place, old, text.data(), text.size());
    // Emptying the last line can also uncover empty lines in front of it.
    if (!text.size()) drop_empty_end(record, number);
}

void put_whole(MMD* handle, i32 field, const Taken& text, bool raw = false)
{
    const Target record(handle, field);
    if (!record || field < 0 || field > 65535) return;
    const u16 number = u16(field);
    const Line at = find_line(record, number, 1);
    if (!at.exists) {
        if (text.size()) exchange(record, number, at.field, at.place, 0, text.data(), text.size());
    } else {
        exchange(record, number, at.field, at.field.data(), at.field.length - 1, text.data(), text.size());
        forget_lines(record, number);
    }
    // Raw bytes keep a 255 at their end, since there it is data and not an empty line.
    if (!raw && !record.empty()) drop_empty_end(record, number);
}

void insert_line(MMD* handle, i32 field, u32 line, ctext source)
{
    if (!line) line = 1;
    // Taken first, since the source may lie in the record that is about to move.
    const Taken text(source, source.line().size());
    {
        const Target record(handle, field);
        if (!record || field < 0 || field > 65535) return;
        const Line at = find_line(record, u16(field), line);
        if (at.exists) {
            std::string longer(text.data(), text.size());
            longer += char(255);
            exchange(record, u16(field), at.field, at.place, 0, longer.data(), u32(longer.size()));
            forget_lines(record, u16(field));
            return;
        }
    }
    // Behind the end nothing has to move down, so inserting is an ordinary put, and an empty text
    // adds nothing.
    put_line(handle, field, line, text);
}

}  // namespace

uchar* fdget(MMD* handle, i32 field, u16 line)
{
    const Target record(handle, field);
    if (!record) return nothing();
    if (field < 0) return fixed_value(record, u32(-field), line);
    if (field > 65535) return nothing();
    const Line at = find_line(record, u16(field), std::max<u16>(line, 1));
    return at.exists ? record.bytes() + at.place : nothing();
}

void fdput(MMD* handle, i32 field, u16 line, const void* value)
{
    // Eight zero bytes serve both as an empty text and as the widest fixed value.
    static constexpr uchar none[8] = {};
    if (!value) value = none;
    if (field < 0) {
        const Target record(handle, field);
        if (record) put_fixed(record, u32(-field), line, value);
        return;
    }
    const auto* text = static_cast<const uchar*>(value);
    if (line)
        put_line(handle, field, line, Taken(text, text_length(text)));
    else
        put_whole(handle, field, Taken(text, std::strlen(static_cast<const char*>(value))));
}

void fdputf(MMD* handle, i32 field, u16 line, ctext source)
{
    if (field < 0) return;
    const Taken text(source, source.line().size());
    if (line)
        put_line(handle, field, line, text);
    else
        put_whole(handle, field, text);
}

void fdbin(MMD* handle, i32 field, const void* bytes, u32 size)
{
    if (bytes && field >= 0) put_whole(handle, field, Taken(bytes, size), true);
}

static u64 count_lines(const Target& record, u16 field, const image::Element& element)
{
    // A length of 1 is just the closing 0 and counts as no line.
    if (!element.found || element.length < 2) return 0;
    krt_core* core = record.get()->MMD_core;
    const Places::Place* known =
        core->kind == Kind::record && core->places ? core->places->find(image::field, field) : nullptr;
    const uchar* const bytes = record.bytes();
    const u32 at = known ? known->at : element.data(), here = known ? known->line : 1;
    return here + u64(std::count(bytes + at, bytes + element.next() - 1, uchar(255)));
}

u16 fdlin(MMD* handle, i32 field)
{
    const Target record(handle, field);
    if (!record || record.empty() || field < 0 || field > 65535) return 0;
    return countable(count_lines(record, u16(field), find_element(record, image::field, u16(field))));
}

// Gives the longest count among fields and relations numbered first to last.
u16 krt_lines(MMD* handle, u16 first, u16 last)
{
    const Target record(handle, 0);
    if (!record || record.empty()) return 0;
    u64 lines = 0;
    for (const u8 kind : {image::field, image::relation})
        for (u32 place = find_element(record, kind, first).place; place < record.rcd().RCD_el;) {
            image::Head head;
            std::memcpy(&head, record.bytes() + place, sizeof head);
            // Elements stand in order of kind and number, so the first one outside the range ends
            // the walk.
            if (head.kind != kind || head.number > last) break;
            const image::Element element{place, head.length, true};
            lines = std::max(
                lines, kind == image::field ? count_lines(record, head.number, element) : element.length / sizeof(DMA));
            place = element.next();
        }
    return countable(lines);
}

void fddel(MMD* handle, i32 field, u16 line)
{
    if (!line) return fdput(handle, field, 0, "");
    const Target record(handle, field);
    if (!record || field < 0 || field > 65535) return;
    const Line at = find_line(record, u16(field), line);
    if (!at.exists) return;
    u32 place = at.place, old = text_length(record.bytes() + place);
    if (record.bytes()[place + old] == 255)
        ++old;
    else if (place > at.field.data())
        --place, ++old;  // the last line goes with the mark in front of it
    exchange(record, u16(field), at.field, place, old, "", 0);
    drop_empty_end(record, u16(field));
}

void fdaddb(MMD* record, i32 field, u16 line, ctext text) { insert_line(record, field, line, text); }
void fdadda(MMD* record, i32 field, u16 line, ctext text) { insert_line(record, field, u32(line) + 1, text); }

uchar* fdsub(const uchar* text, u32 mark, u32 n)
{
    if (!text) return nothing();
    // A mark of 0 stands for the line separator. The walk stops just behind the n-th mark, or at
    // the closing 0 if there are fewer.
    const uchar part = mark ? uchar(mark) : 255;
    for (; n && *text; ++text) n -= *text == part;
    return const_cast<uchar*>(text);
}

u16 fdfnd(MMD* handle, i32 field, ctext text)
{
    const std::string wanted(text.line());
    // Lines are tried in order, so the first of several equal ones is returned, and 0 if none
    // matches.
    const u16 lines = fdlin(handle, field);
    for (u16 line = 1; line <= lines; ++line)
        if (!cmpbn(fdget(handle, field, line), wanted.c_str())) return line;
    return 0;
}

MMD* hndl(MMD* record, i32) { return record_for(record, 0); }

// To be called after separators were written straight into the image; otherwise remembered places
// could name the wrong line.
void fdrclr(MMD* handle, i32)
{
    const Target record(handle, 0);
    if (record) forget(record.get()->MMD_core);
}
