// Calls entry functions by name or number.
#include "corelink.h"

namespace
{

// An entry function's writes land together when the outermost one returns. A fault runs no destructors, and then
// nothing of the step may land.
class EntryStep
{
public:
    EntryStep() : outer_(krt_begin_step()) { pf_hold(give_up, mark()); }
    ~EntryStep()
    {
        pf_drop(mark());
        krt_end_step(outer_);
    }

private:
    static void give_up(void* mark)
    {
        krt_rollback();
        krt_end_step(u32(reinterpret_cast<std::uintptr_t>(mark) >> 1));
    }
    void* mark() const { return reinterpret_cast<void*>(std::uintptr_t(outer_) * 2 + 1); }
    u32 outer_;
};

void call(const krt_export& function)
{
    EntryStep step;
    function.fn();
}

using CalcLine = uchar* (*)(PWS*, u16);

}  // namespace

void tile(PWS* pws)
{
    const u16 number = u16(pws->G_tileno), entry = pws->G_entryno;
    const krt_library* library = krt_library_of_tile(number);
    const krt_export* found = find_export(library, entry);
    const bool is_task = found && !std::strcmp(found->name, "do_task");
    pws->tile_lock = 0;  // the function may run function lists itself
    if (is_task) {
        EntryStep step;
        do_task(pws->G_dbapl);
    } else if (found && found->entry) {
        call(*found);
    } else {
        char text[60];
        std::snprintf(text, sizeof text, "Function %d,%u is not available", i16(number), entry);
        message(MSGF_WARNING, text);
    }
}

int entrypoint(ctext program, ctext entry, ctext argument)
{
    const krt_library* library = krt_library_named(program);
    if (!library) return 1;
    const std::string_view name = entry.line();
    if (name.empty()) return 0;
    PWS* pws = krt_pws();
    if (!cmpbn(entry, "calc_line") && !cmpbn(program, "invoicedesk")) {
        const krt_export* line = find_export(library, "calc_line_invoicedesk");
        if (line) reinterpret_cast<CalcLine>(line->fn)(pws, pws->G_dbapl);
        return !line;
    }
    const krt_export* found = find_export(library, name);
    if (!found || !found->entry) return 1;

    const std::string before(reinterpret_cast<const char*>(pws->G_arg));
    std::string text(argument.whole().substr(0, sizeof pws->G_arg - 1));
    std::replace(text.begin(), text.end(), '/', '\xFF');
    std::memcpy(pws->G_arg, text.c_str(), text.size() + 1);
    call(*found);
    std::memcpy(pws->G_arg, before.c_str(), before.size() + 1);
    return 0;
}
