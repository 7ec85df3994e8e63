// What the libraries of the data layer share beneath their calls: what lies behind a handle.
#pragma once
#include "workspace.h"
#include "guards.h"
#include "image.h"

#pragma GCC visibility push(default)
namespace books
{

// An image as it is stored, kept beside a locked record: a write compares its keys with this one.
using Snapshot = std::shared_ptr<const std::string>;

struct Places;     // where lines were found last
struct Temporary;  // entries of a temporary index

enum class Kind : u8 { none, record, buffer, index };

}  // namespace books

// What twins share. Handles are the ways to it; the last one released frees it.
struct krt_core {
    i32 lock;      // held for the length of one call
    u32 room;      // bytes at the address
    uchar* bytes;  // stay behind a released handle, because callers may still read a text
    u16 handles;
    books::Kind kind;
    bool lasting;     // index handles of GBL outlive every release
    bool owner_gone;  // the handle whose place in the table this is was released before its twins
    struct {          // where the last element was found: all that stand before it have a lower order
        u32 place, order;
    } near;
    u32 stored_version;
    books::Snapshot stored;
    books::Places* places;
    books::Temporary* temporary;
};

namespace books
{

constexpr u32 handles = 10000;

MMD* new_handle(u32 bytes, Kind kind, PWS* owner);         // zero-filled; null = table full, or no memory
MMD* new_record(const void* image, u32 size, PWS* owner);  // a copy; null = the empty record
MMD* new_twin(MMD* first);
void trim();  // the thread's step is over: nobody reads its released records any more

// Opens (count above 0) or closes bytes of an image and corrects its sizes, not the length of an element around the
// place. The core's lock is held. False: no memory, nothing changed.
bool shift(MMD* record, u32 place, i64 count);
bool leave_to_readers(MMD* record);  // what was read from it until now stays as it is: others go on in a copy
void set_image(MMD* record, const uchar* bytes, u32 size);  // keeps address, file and layout of the target

// What is written to a screen's prompts is painted at the end of its turn.
inline void mark_prompt(const MMD* record, u32 prompt)
{
    PWS* pws = record->MMD_PWS;
    if (!pws || pws->screenRCD != record || prompt >= 8 * sizeof pws->redisplay_bits) return;
    pws->redisplay_bits[prompt / 8] |= uchar(1 << prompt % 8);
    pws->redisplay_bits[0] |= 1;
}

// The entries of a temporary index go with its handle.
void free_temporary(Temporary* index);

// Holds an image for one call.
class Hold
{
public:
    explicit Hold(krt_core* core) : word_(&core->lock)
    {
        for (int round = 0; pf_lock_try(word_) & 1; ++round) Sleep(round > 50);
    }
    ~Hold() { pf_lock_free(word_); }
    Hold(const Hold&) = delete;
    Hold& operator=(const Hold&) = delete;

private:
    i32* word_;
};

// Elements found before, and lines in them. Screen records hold hundreds of lines in each of eighty fields, read one by
// one.
struct Places {
    struct Place {
        u32 key;       // kind and number
        u32 element;   // place of its head; where it would stand when it is missing
        u32 line, at;  // and of one of its lines; 0 = it is missing
    } place[256];
    u64 used[4] = {};
    u32 relations = 0;  // where they begin, behind all fields; 0 = not known

    static u32 index_of(u8 kind, u16 number) { return (number + kind * 128u) % 256; }
    Place* find(u8 kind, u16 number)
    {
        const u32 i = index_of(kind, number);
        return used[i / 64] >> i % 64 & 1 && place[i].key == image::order(kind, number) ? place + i : nullptr;
    }
    Place* keep(u8 kind, u16 number, const image::Element& element)
    {
        const u32 i = index_of(kind, number);
        used[i / 64] |= u64(1) << i % 64;
        place[i] = {image::order(kind, number), element.place, element.found, element.data()};
        return place + i;
    }
    void drop(u32 i) { used[i / 64] &= ~(u64(1) << i % 64); }
};
void forget(krt_core* core);

}  // namespace books
#pragma GCC visibility pop
