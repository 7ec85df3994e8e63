// The table of handles: records, index handles and plain buffers. What a thread releases it uses again, oldest
// first, so that a text read from a record stays readable for a good while after its release.
#include "books.h"
#include "locks.h"

namespace books
{
namespace
{

// Hands out slots of one fixed table with memory for their bytes, and takes both back. Each slot
// has a core of the same index that holds the bytes; twins are further slots that share another
// slot's core, linked in a ring through MMD_twin. A released slot goes with its bytes to a list of
// the releasing thread, and from there back into use or to the shared list. An image that grows
// moves to new memory, while its old bytes stay readable for a time. Edits of a record also
// correct the places remembered in its core.
MMD table[handles];
krt_core cores[handles];
// Guards first_free and used only; the released lists need no lock, since each thread has its own.
i32 table_lock;
MMD* first_free;  // through MMD_next
u32 used = 1;     // number 0 means none

constexpr u32 kept_handles = 64, kept_bytes = 256 * 1024, kept_between_steps = 16 * 1024;

krt_core* own_core(MMD* handle) { return cores + (handle - table); }

void free_bytes(krt_core* core)
{
    std::free(core->bytes);
    core->bytes = nullptr;
    core->room = 0;
}

// Released handles and outgrown images of this thread.
struct Released {
    MMD *first = nullptr, *last = nullptr;
    u32 count = 0;
    u64 bytes = 0;
    struct Old {
        uchar* bytes;
        u32 room;
    };
    std::vector<Old> outgrown;
    u64 outgrown_bytes = 0;

    ~Released() { clear(); }

    void push(MMD* handle)
    {
        handle->MMD_next = nullptr;
        (last ? last->MMD_next : first) = handle;
        last = handle;
        ++count;
        // pop subtracts the same room again, so the room of a slot's own core must not change
        // while the slot is in the list.
        bytes += own_core(handle)->room;
    }

    MMD* pop()
    {
        MMD* handle = first;
        if (!handle) return nullptr;
        first = handle->MMD_next;
        if (!first) last = nullptr;
        --count;
        bytes -= own_core(handle)->room;
        return handle;
    }

    void give_back(MMD* handle)
    {
        free_bytes(own_core(handle));
        LockWord guard(table_lock);
        handle->MMD_next = first_free;
        first_free = handle;
    }

    // Keeps the old bytes of a moved image for those who still point into them. Above 1 MB the
    // oldest are freed until at most 512 KB are left, but the newest stays however large it is.
    void retire(uchar* old, u32 room)
    {
        if (!old) return;
        outgrown.push_back({old, room});
        outgrown_bytes += room;
        if (outgrown_bytes > kept_bytes * 4) {
            size_t gone = 0;
            for (; gone + 1 < outgrown.size() && outgrown_bytes > kept_bytes * 2; ++gone) {
                outgrown_bytes -= outgrown[gone].room;
                std::free(outgrown[gone].bytes);
            }
            outgrown.erase(outgrown.begin(), outgrown.begin() + gone);
        }
    }

    void drop_outgrown()
    {
        for (const Old& old : outgrown) std::free(old.bytes);
        outgrown.clear();
        outgrown_bytes = 0;
    }

    void clear()
    {
        while (MMD* handle = pop()) give_back(handle);
        drop_outgrown();
    }
};
thread_local Released released;

MMD* free_handle()
{
    // Below these limits a released slot is left alone, so that its bytes stay readable; the
    // shared list and unused slots come first. When both are empty, the last line takes a released
    // slot all the same.
    if (released.count > kept_handles || released.bytes > kept_bytes) return released.pop();
    {
        LockWord guard(table_lock);
        if (MMD* handle = first_free) {
            first_free = handle->MMD_next;
            return handle;
        }
        if (used < handles) return table + used++;
    }
    return released.pop();
}

bool make_room(krt_core* core, u32 bytes)
{
    // Old memory is used again unless it is far too large: for 100 bytes anything up to 4496 will
    // do. Otherwise the content is lost, and 1000 bytes get a room of 1250.
    if (core->bytes && core->room >= bytes && core->room <= bytes * 4 + 4096) return true;
    std::free(core->bytes);
    const u32 room = std::max<u32>(256, bytes + bytes / 4);
    core->bytes = static_cast<uchar*>(std::malloc(room));
    core->room = core->bytes ? room : 0;
    return core->bytes;
}

// A handle with room for so many bytes, whose content is the caller's affair.
MMD* take_handle(u32 bytes, Kind kind, PWS* owner)
{
    MMD* handle = bytes <= image::largest ? free_handle() : nullptr;
    if (!handle) return nullptr;
    krt_core* core = own_core(handle);
    if (!make_room(core, bytes)) {
        released.give_back(handle);
        return nullptr;
    }
    core->handles = 1;
    core->kind = kind;
    core->lasting = core->owner_gone = false;
    core->near = {};
    core->stored_version = 0;
    *handle = MMD{.MMD_handle = u32(handle - table), .MMD_PWS = owner, .MMD_core = core};
    handle->MMD_RCD = reinterpret_cast<RCD*>(core->bytes);
    // The assignment above left MMD_buf null, so the slot counts as empty to other threads until
    // everything else in it is set.
    std::atomic_ref(handle->MMD_buf).store(core->bytes, std::memory_order_release);
    return handle;
}

// A handle without twins has a null MMD_twin and is visited once; otherwise the walk ends when the
// ring comes back to its start.
void for_twins(MMD* handle, auto&& work)
{
    MMD* twin = handle;
    do {
        work(twin);
        twin = twin->MMD_twin;
    } while (twin && twin != handle);
}

// room must not be less than the present one, because all of the old room is copied. Every twin
// has its own pointers to the bytes and gets the new ones here.
bool move_image(MMD* handle, u32 room)
{
    krt_core* core = handle->MMD_core;
    auto* moved = static_cast<uchar*>(std::malloc(room));
    if (!moved) return false;
    std::memcpy(moved, core->bytes, core->room);
    released.retire(core->bytes, core->room);
    core->bytes = moved;
    core->room = room;
    for_twins(handle, [&](MMD* twin) {
        twin->MMD_buf = moved;
        twin->MMD_RCD = reinterpret_cast<RCD*>(moved);
    });
    return true;
}

bool grow(MMD* handle, u64 bytes)
{
    if (bytes <= handle->MMD_core->room) return true;
    return bytes <= image::largest && move_image(handle, std::max<u32>(512, u32(bytes + bytes / 2)));
}

void start_image(uchar* bytes)
{
    const RCD empty{.RCD_siz = image::empty_size, .RCD_el = sizeof(RCD)};
    std::memcpy(bytes, &empty, sizeof empty);
    bytes[sizeof empty] = 0;
}

}  // namespace

MMD* new_handle(u32 bytes, Kind kind, PWS* owner)
{
    MMD* handle = take_handle(std::max<u32>(bytes, 64), kind, owner);
    if (handle) std::memset(handle->MMD_buf, 0, std::max<u32>(bytes, 64));
    return handle;
}

MMD* new_record(const void* image, u32 size, PWS* owner)
{
    MMD* handle = take_handle(std::max(size, image::empty_size), Kind::record, owner);
    if (!handle) return nullptr;
    if (image)
        std::memcpy(handle->MMD_buf, image, size);
    else
        start_image(handle->MMD_buf);
    return handle;
}

// The new slot enters the ring right behind first; if first was alone, the two then point at each
// other. The bytes in the new slot's own core stay there unused.
MMD* new_twin(MMD* first)
{
    MMD* handle = free_handle();
    if (!handle) return nullptr;
    MMD twin = *first;
    twin.MMD_handle = u32(handle - table);
    twin.MMD_twin = first->MMD_twin ? first->MMD_twin : first;
    twin.MMD_buf = nullptr;
    *handle = twin;
    // Last, since other threads walk through the table: what has bytes is whole.
    std::atomic_ref(handle->MMD_buf).store(first->MMD_buf, std::memory_order_release);
    first->MMD_twin = handle;
    ++first->MMD_core->handles;
    return handle;
}

// Ends the time for which released bytes stay readable: outgrown images go at once, and the oldest
// slots go back to the shared list until the rest hold no more than 16 KB.
void trim()
{
    released.drop_outgrown();
    while (released.bytes > kept_between_steps) released.give_back(released.pop());
}

void forget(krt_core* core)
{
    core->near = {};
    if (!core->places) return;
    std::fill(std::begin(core->places->used), std::end(core->places->used), 0);
    core->places->relations = 0;
}

static void move_places(Places& places, u32 place, i64 count)
{
    const u32 gone = count < 0 ? u32(place - count) : place;  // first byte behind what was closed
    for (u32 word = 0; word < std::size(places.used); ++word)
        for (u64 left = places.used[word]; left; left &= left - 1) {
            const u32 i = word * 64 + u32(std::countr_zero(left));
            Places::Place& known = places.place[i];
            // What is put where a missing element would stand may be that one, or have its place behind it.
            if (known.element >= gone && (known.line || count < 0 || known.element > place))
                known.element = u32(known.element + count), known.at = u32(known.at + count);
            else if (known.element >= place)
                places.drop(i);
            else if (known.line && known.at > place)
                known.line = 1, known.at = known.element + u32(sizeof(image::Head));
        }
    u32& relations = places.relations;
    if (relations >= gone && relations > place)
        relations = u32(relations + count);
    else if (relations >= place)
        relations = 0;
}

// Opens a gap of count zero bytes at place, or closes -count bytes there. With size 200, place 100
// and count -20, the 80 bytes from 120 on move to 100. The closing 0 byte moves along, so RCD_siz
// and RCD_el change by the same amount. When there is no room, false comes back and the content is
// unchanged.
bool shift(MMD* record, u32 place, i64 count)
{
    krt_core* core = record->MMD_core;
    RCD* rcd = record->MMD_RCD;
    if (!rcd->RCD_siz) start_image(record->MMD_buf);
    const u32 size = rcd->RCD_siz;
    if (count > 0 && !grow(record, u64(size) + u64(count))) return false;
    // grow may have moved the image, so the pointer from before is no longer the current one.
    rcd = record->MMD_RCD;
    uchar* bytes = record->MMD_buf;
    if (count > 0) {
        std::memmove(bytes + place + count, bytes + place, size - place);
        std::memset(bytes + place, 0, size_t(count));
    } else {
        std::memmove(bytes + place, bytes + place - count, size - place + count);
    }
    rcd->RCD_siz = u32(size + count);
    rcd->RCD_el = u32(rcd->RCD_el + count);
    if (core->near.place > place - std::min<i64>(count, 0))
        core->near.place = u32(core->near.place + count);
    else if (core->near.place >= place)  // what is put there may be the end of the element before it
        core->near = {};
    if (core->places) move_places(*core->places, place, count);
    return true;
}

// Changes made after this go to a fresh copy, while whoever still holds a pointer to the old bytes
// reads them unchanged until this thread drops them.
bool leave_to_readers(MMD* record) { return move_image(record, record->MMD_core->room); }

// Takes over another image but keeps the record's own RCD_mlDMA, RCD_fl and RCD_id. If there is no
// room for it, the old image stays and the caller is not told.
void set_image(MMD* record, const uchar* bytes, u32 size)
{
    if (!grow(record, size)) return;
    const RCD own = *record->MMD_RCD;
    std::memcpy(record->MMD_buf, bytes, size);
    RCD* rcd = record->MMD_RCD;
    rcd->RCD_mlDMA = own.RCD_mlDMA;
    rcd->RCD_fl = own.RCD_fl;
    rcd->RCD_id = own.RCD_id;
    forget(record->MMD_core);
}

void release(MMD* handle, bool keep_lock)
{
    if (handle < table + 1 || handle >= table + handles) return;
    krt_core* core = handle->MMD_core;
    if (!core || core->lasting) return;
    // The exchange lets only one of several releases go on. From here on the bytes can be reached
    // only through the core, as the drawing below is.
    if (!std::atomic_ref(handle->MMD_buf).exchange(nullptr)) return;  // released already
    if (handle->MMD_lock && !keep_lock) give_up_lock(handle);
    if (handle->MMD_flag & MMDF_DRAWING) {
        HANDLE drawing;
        std::memcpy(&drawing, core->bytes, sizeof drawing);
        if (drawing) DeleteObject(drawing);
    }

    Hold hold(core);
    if (handle->MMD_twin) {
        MMD* before = handle->MMD_twin;
        while (before->MMD_twin != handle) before = before->MMD_twin;
        // In a ring of two the one that remains is alone again and gets null instead of a link to
        // itself.
        before->MMD_twin = handle->MMD_twin == before ? nullptr : handle->MMD_twin;
    }
    handle->MMD_PWS = nullptr;
    handle->MMD_RCD = nullptr;
    handle->MMD_twin = nullptr;
    handle->MMD_flag = 0;
    handle->MMD_lock = 0;
    if (--core->handles) {
        // Were this slot pushed now, its next user would overwrite the core that the twins still
        // read.
        if (core == own_core(handle))
            core->owner_gone = true;  // its place serves the twins until they are gone too
        else
            released.push(handle);
        return;
    }
    core->stored = nullptr;
    delete std::exchange(core->places, nullptr);
    if (core->temporary) free_temporary(std::exchange(core->temporary, nullptr));
    core->kind = Kind::none;
    if (core != own_core(handle)) released.push(handle);
    // When a twin goes last after the owner, two slots become free: its own, pushed above, and the
    // owner's, which had waited. The bytes are not freed here, so that they stay readable.
    if (core == own_core(handle) || core->owner_gone) released.push(table + (core - cores));
}

MMD* handle_table() { return table; }

}  // namespace books

using namespace books;

MMD* krt_new_buffer(u32 bytes) { return new_handle(bytes, Kind::buffer, krt_pws()); }

void krt_release(MMD* handle) { release(handle, false); }

// Runs at load time, so that G_MMD_base is set before main begins.
__attribute__((constructor)) static void publish_table() { KRT_get_global()->G_MMD_base = handle_table(); }
