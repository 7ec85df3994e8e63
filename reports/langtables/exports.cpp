// Tells the compiler of scripts which functions the runtime offers, and what its structures hold.
#include "exports.h"
#include "langtables.h"

namespace
{

struct Offered {
    const char* name;
    u8 kind;
};

// Straight from the tables that the libraries are called by, so that a declaration never differs from its function.
const std::vector<Offered>& offered_functions()
{
    static const std::vector<Offered> all = [] {
        constexpr u16 last_tile = 200;
        std::vector<Offered> found;
        for (u16 tile = 1; tile < last_tile; ++tile)
            if (const krt_library* library = krt_library_of_tile(tile))
                for (u16 i = 0; i < library->count; ++i) {
                    const krt_export& each = library->exports[i];
                    if (!each.script) continue;
                    krt_call question{};
                    question.result.kind = script::asks_kind;
                    each.script(question);
                    found.push_back({each.name, question.result.kind});
                }
        return found;
    }();
    return all;
}

}  // namespace

static void ini() { offered_functions(); }

void zel_func_decl(uchar* name)
{
    const std::string wanted(ctext(name).line());
    for (const Offered& offered : offered_functions()) {
        if (cmpbn(offered.name, wanted.c_str())) continue;
        constexpr std::pair<const char*, u16> types[] = {{"void", 0}, {"doubleint", 6}, {"double", 8}, {"string", 9}};
        const auto& [type, code] = types[offered.kind & 3];
        declare_function((std::string(type) + " " + offered.name + "()").c_str(), code, 1);
        return;
    }
    *name = 0;
}

static const krt_export table[] = {
    ENTRY(1, ini),
    SERVICE(2, zel_func_decl),
    SERVICE(101, member_kind),
    SERVICE(102, member_number),
    SERVICE(103, member_decimal),
    SERVICE(104, member_text),
};
EXPORTS("langtables", 72, 0, table)
