// Numbers for objects; one that is gone is never taken for another.
#include "handles.h"
#include <cerrno>
#include <mutex>
#include <sched.h>

namespace pf
{
namespace
{

// Keeps a table of shared objects and hands out numbers for them. enter takes a free slot, raises
// its count and builds the handle from both; look and kind_of compare that count under the slot's
// own lock, and take_out empties the slot and queues it for reuse. Slots live in chunks that are
// made on demand and stay in place, so a slot's address can be used without holding a lock. The
// rest turns errno and error codes into the layer's own codes and texts.
constexpr u32 slot_bits = 20, slots = 1u << slot_bits, chunk = 4096;
// 2048 counts fit above the 20 slot bits: slot 5 at count 3 gives 3 << 20 | 5 = 3145733. After
// 2048 uses of one slot its numbers repeat.
constexpr u32 counts = 1u << (31 - slot_bits);  // the top bit stays clear

struct Slot {
    SpinLock lock;
    Kind kind = Kind::none;
    u16 count = 0;
    u32 next_free = 0;
    std::shared_ptr<Object> object;
};

std::atomic<Slot*> chunks[slots / chunk];
SpinLock free_lock;
u32 first_free = 0, last_free = 0, used = 1;  // slot 0 stays empty: handle 0 = none

Slot* slot_of(HANDLE handle)
{
    if (handle >> 31) return nullptr;
    const u32 number = handle & (slots - 1);
    Slot* part = chunks[number / chunk].load(std::memory_order_acquire);
    return part && number ? part + number % chunk : nullptr;
}

// The slot freed longest ago comes first, so that a number returns as late as possible.
u32 free_slot()
{
    std::lock_guard guard(free_lock);
    if (first_free) {
        const u32 number = first_free;
        first_free = slot_of(number)->next_free;
        if (!first_free) last_free = 0;
        return number;
    }
    return used < slots ? used++ : 0;
}

void release_slot(u32 number)
{
    // Cleared before the slot joins the queue; done afterwards, it could cut off a slot that
    // another thread has just linked behind it.
    slot_of(number)->next_free = 0;
    std::lock_guard guard(free_lock);
    (last_free ? slot_of(last_free)->next_free : first_free) = number;
    last_free = number;
}

Slot& make_slot(u32 number)
{
    std::atomic<Slot*>& part = chunks[number / chunk];
    if (!part.load(std::memory_order_acquire)) {
        Slot* made = new Slot[chunk];
        Slot* none = nullptr;
        // Two threads may make the same chunk at once. The exchange lets one win, the other
        // deletes its own, and both go on with the one in the table.
        if (!part.compare_exchange_strong(none, made, std::memory_order_acq_rel)) delete[] made;
    }
    return part.load(std::memory_order_acquire)[number % chunk];
}

}  // namespace

void SpinLock::wait() { sched_yield(); }

HANDLE enter(std::shared_ptr<Object> object, Kind kind)
{
    const u32 number = free_slot();
    if (!number) return fail(ERROR_NO_MEMORY);
    Slot& slot = make_slot(number);
    std::lock_guard guard(slot.lock);
    slot.object = std::move(object);
    slot.kind = kind;
    // The first user of a slot gets count 1. After 2047 comes 0, which still gives no zero handle
    // because the slot number is at least 1.
    slot.count = u16((slot.count + 1) % counts);
    return u32(slot.count) << slot_bits | number;
}

std::shared_ptr<Object> look(HANDLE handle, Kind kind)
{
    Slot* slot = slot_of(handle);
    if (!slot) return nullptr;
    std::lock_guard guard(slot->lock);
    if (slot->kind != kind || slot->count != handle >> slot_bits) return nullptr;
    return slot->object;
}

Kind kind_of(HANDLE handle)
{
    Slot* slot = slot_of(handle);
    if (!slot) return Kind::none;
    std::lock_guard guard(slot->lock);
    return slot->count == handle >> slot_bits ? slot->kind : Kind::none;
}

std::shared_ptr<Object> take_out(HANDLE handle, Kind kind)
{
    Slot* slot = slot_of(handle);
    if (!slot) return nullptr;
    std::shared_ptr<Object> object;
    {
        std::lock_guard guard(slot->lock);
        const bool fits = slot->kind != Kind::none && (kind == Kind::none || slot->kind == kind);
        if (!fits || slot->count != handle >> slot_bits) return nullptr;
        slot->kind = Kind::none;
        object = std::move(slot->object);
    }
    // The number goes back only when the slot is empty and unlocked. closed() then runs with no
    // slot lock held, so it may use the handle table itself.
    release_slot(handle & (slots - 1));
    object->closed();
    return object;
}

std::vector<std::pair<HANDLE, std::shared_ptr<Object>>> all(Kind kind)
{
    std::vector<std::pair<HANDLE, std::shared_ptr<Object>>> list;
    free_lock.lock();
    const u32 end = used;
    free_lock.unlock();
    for (u32 number = 1; number < end; ++number) {
        Slot* slot = slot_of(number);
        // used grows before make_slot has run, so a number below end may have no chunk yet.
        if (!slot) continue;
        slot->lock.lock();
        const HANDLE handle = u32(slot->count) << slot_bits | number;
        const bool fits = slot->kind == kind;
        // Let go first, as look takes the same lock and would wait for itself for ever. A handle
        // closed in between makes look return null and drops out of the list.
        slot->lock.unlock();
        if (auto object = fits ? look(handle, kind) : nullptr) list.emplace_back(handle, std::move(object));
    }
    return list;
}

u32 error_of_errno()
{
    switch (errno) {
        case ENOENT:
            return ERROR_NO_FILE;
        case ENOTDIR:
            return ERROR_NO_FOLDER;
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR:
            return ERROR_NOT_ALLOWED;
        case EBUSY:
        case ETXTBSY:
            return ERROR_IN_USE;
        case ENOSPC:
        case EDQUOT:
        case EFBIG:
            return ERROR_DISK_FULL;
        case ENOMEM:
        case EMFILE:
        case ENFILE:
            return ERROR_NO_MEMORY;
        default:
            return ERROR_BAD_ARGUMENT;
    }
}

}  // namespace pf

namespace
{
thread_local u32 last_error = 0;
}

u32 GetLastError() { return last_error; }
void SetLastError(u32 code) { last_error = code; }

u32 pf_error_text(u32 code, BUF text, u32 size)
{
    static constexpr struct {
        u32 code;
        const char* text;
    } texts[] = {
        {0, "No error"},
        {ERROR_NO_FILE, "The file was not found"},
        {ERROR_NO_FOLDER, "The folder was not found"},
        {ERROR_NOT_ALLOWED, "Not allowed"},
        {ERROR_INVALID_HANDLE, "It is no longer open"},
        {ERROR_NO_MEMORY, "Not enough memory"},
        {ERROR_IN_USE, "In use by someone else"},
        {ERROR_BAD_ARGUMENT, "Not possible"},
        {ERROR_DISK_FULL, "The disk is full"},
        {ERROR_CANCELLED, "Cancelled"},
        {ERROR_NO_PRINTER, "There is no such printer"},
    };
    // The return value is the full length of the text, even when size cut it short.
    for (const auto& known : texts)
        if (known.code == code) return u32(std::snprintf(static_cast<char*>(text), size, "%s", known.text));
    return u32(std::snprintf(static_cast<char*>(text), size, "Error %u", code));
}
