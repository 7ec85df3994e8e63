// The work list of a job: rows that it gathers first, and deletes or prints afterwards.
#include <cstdarg>
#include "host.h"
#include "guards.h"

namespace
{

struct WorkList {
    std::vector<std::pair<u16, u16>> columns;  // types and lengths
    std::vector<std::string> rows;
};
thread_local WorkList work;  // a job runs on the thread of its screen

}  // namespace

void put_work_row(const void* first, ...)
{
    va_list rest;
    va_start(rest, first);
    if (!first) {
        work = {};
        constexpr int end = 1;
        for (int type = va_arg(rest, int); type != end; type = va_arg(rest, int))
            work.columns.emplace_back(u16(type), u16(va_arg(rest, int)));
        va_end(rest);
        return;
    }
    std::string row;
    for (const void* part = first; part; part = va_arg(rest, const void*))
        row.append(static_cast<const char*>(part), size_t(va_arg(rest, int)));
    va_end(rest);
    work.rows.push_back(std::move(row));
}

// Each row ends with the address of its record. One that somebody has open stays for the next time.
u32 purge_listed()
{
    const u16 dbcur = get_thread_dbcur();
    u32 gone = 0;
    for (const std::string& row : std::exchange(work, {}).rows) {
        DMA address = 0;
        if (row.size() >= sizeof address)
            std::memcpy(&address, row.data() + row.size() - sizeof address, sizeof address);
        Record record(address ? rcredl(dbcur, address) : nullptr);
        if (!record) continue;
        rcdel(dbcur, record.release());
        ++gone;
    }
    return gone;
}
