// The table behind every handle of the platform layer. A handle is a slot number with a running count, so the
// number of a thing that is gone is recognised instead of reaching whatever took its place.
#pragma once
#include "platform.h"

namespace pf
{

enum class Kind : u8 {
    none,
    thread,
    event,
    file,  // and ports
    search,
    process,
    module,
    heap,
    block,  // clipboard memory
    window,
    cursor,
    dc,
    bitmap,
    brush,
    pen,
    font,
    region,
    image,
    metafile,
    printer,
    connection,
};

// What a handle stands for. A class names its kind in "static constexpr Kind kind" and is made by
// std::make_shared: whoever still uses the object keeps it alive after its handle was closed.
struct Object {
    virtual ~Object() = default;
    virtual void closed() {}  // the handle has just been closed: wake those who wait
};

HANDLE enter(std::shared_ptr<Object> object, Kind kind);            // 0 = table full
std::shared_ptr<Object> look(HANDLE handle, Kind kind);             // null = gone or of another kind
std::shared_ptr<Object> take_out(HANDLE handle, Kind kind);         // and closes it; Kind::none = any
Kind kind_of(HANDLE handle);                                        // Kind::none = gone
std::vector<std::pair<HANDLE, std::shared_ptr<Object>>> all(Kind);  // those open now

template <class T>
HANDLE add(std::shared_ptr<T> object)
{
    return enter(std::move(object), T::kind);
}

// The object of a handle; null, with the error set, when there is none.
template <class T>
std::shared_ptr<T> get(HANDLE handle)
{
    auto object = std::static_pointer_cast<T>(look(handle, T::kind));
    if (!object) SetLastError(ERROR_INVALID_HANDLE);
    return object;
}

template <class T>
i32 close_handle(HANDLE handle)
{
    if (take_out(handle, T::kind)) return 1;
    SetLastError(ERROR_INVALID_HANDLE);
    return 0;
}

inline i32 fail(u32 error)  // "return fail(ERROR_NO_FILE);"
{
    SetLastError(error);
    return 0;
}
u32 error_of_errno();  // errno as one of the codes of this layer

// The short lock inside this layer, for a few instructions that cannot fault.
class SpinLock
{
public:
    void lock()
    {
        while (taken_.exchange(true, std::memory_order_acquire)) wait();
    }
    void unlock() { taken_.store(false, std::memory_order_release); }

private:
    static void wait();
    std::atomic<bool> taken_ = false;
};

}  // namespace pf
