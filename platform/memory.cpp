// Private heaps and global blocks.
#include "handles.h"
#include "thread.h"
#include <cstdio>
#include <mutex>

namespace pf
{
namespace
{

// Owns every block it has handed out. The map tells its own blocks from foreign pointers, and the
// lock guards the map alone.
struct Heap : Object {
    static constexpr Kind kind = Kind::heap;
    bool raises = false;
    SpinLock lock;
    std::unordered_map<const void*, u64> sizes;

    ~Heap() override
    {
        // Frees what is still listed, so HeapFree must take a block off the list or it would be
        // freed twice.
        for (const auto& [block, size] : sizes) std::free(const_cast<void*>(block));
    }
};

struct Block : Object {
    static constexpr Kind kind = Kind::block;
    std::unique_ptr<uchar[]> bytes;
};

// Zero means that the real load is measured.
std::atomic<u32> pretended_load = 0;

}  // namespace
}  // namespace pf

using namespace pf;

HANDLE HeapCreate(u32 flags, u64, u64)
{
    auto heap = std::make_shared<Heap>();
    heap->raises = flags & HEAP_GENERATE_EXCEPTIONS;
    return add(std::move(heap));
}

void* HeapAlloc(HANDLE handle, u32 flags, u64 size)
{
    const auto heap = get<Heap>(handle);
    if (!heap) return nullptr;
    constexpr u64 too_much = u64(1) << 40;
    // Blocks come zeroed whatever the flags say. A size of 0 still gets one byte and so a pointer
    // of its own, while the map keeps the 0.
    void* block = size < too_much ? std::calloc(1, std::max<u64>(size, 1)) : nullptr;
    if (block) {
        std::lock_guard guard(heap->lock);
        heap->sizes.emplace(block, size);
        return block;
    }
    if (heap->raises || flags & HEAP_GENERATE_EXCEPTIONS) pf::raise(FAULT_NO_MEMORY);
    fail(ERROR_NO_MEMORY);
    return nullptr;
}

i32 HeapFree(HANDLE handle, u32, void* block)
{
    if (!block) return 1;
    const auto heap = get<Heap>(handle);
    if (!heap) return 0;
    {
        std::lock_guard guard(heap->lock);
        // A pointer this heap does not list, such as one freed before, is refused and never
        // reaches free.
        if (!heap->sizes.erase(block)) return fail(ERROR_BAD_ARGUMENT);
    }
    std::free(block);
    return 1;
}

// 0 stands for an unknown heap, an unknown block or a block of size 0.
u64 pf_heap_size(HANDLE handle, const void* block)
{
    const auto heap = get<Heap>(handle);
    if (!heap) return 0;
    std::lock_guard guard(heap->lock);
    const auto found = heap->sizes.find(block);
    return found == heap->sizes.end() ? 0 : found->second;
}

i32 HeapDestroy(HANDLE handle) { return close_handle<Heap>(handle); }

HGLOBAL GlobalAlloc(u32, u64 size)
{
    auto block = std::make_shared<Block>();
    // The extra byte gives even an empty block an address, and leaves a zero behind the contents.
    block->bytes.reset(new (std::nothrow) uchar[size + 1]());
    return block->bytes ? add(std::move(block)) : HGLOBAL(fail(ERROR_NO_MEMORY));
}

// Blocks never move, so nothing is counted and the pointer holds as long as the block does.
void* GlobalLock(HGLOBAL handle)
{
    const auto block = get<Block>(handle);
    return block ? block->bytes.get() : nullptr;
}

i32 GlobalUnlock(HGLOBAL handle) { return kind_of(handle) == Kind::block; }

// The file cache counts as free, else printing would be held up on a machine that is merely busy reading.
i32 GlobalMemoryStatusEx(MEMORYSTATUSEX* status)
{
    status->dwMemoryLoad = pretended_load;
    if (status->dwMemoryLoad) return 1;
    FILE* file = std::fopen("/proc/meminfo", "re");
    if (!file) return 0;
    u64 total = 0, available = 0;
    char line[200];
    while (std::fgets(line, sizeof line, file)) {
        unsigned long long number;
        if (std::sscanf(line, "MemTotal: %llu", &number) == 1) total = number;
        if (std::sscanf(line, "MemAvailable: %llu", &number) == 1) available = number;
    }
    std::fclose(file);
    // With 16000 in total and 4000 available this is 75. The min keeps the unsigned difference
    // from wrapping.
    status->dwMemoryLoad = total ? u32((total - std::min(available, total)) * 100 / total) : 0;
    return total != 0;
}

i32 pf_test_memory(u32 percent)
{
    pretended_load = percent;
    return 1;
}
