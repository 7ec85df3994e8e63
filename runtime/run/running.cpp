// A program from its loading until it has ended, been stopped by a fault or broken off by its user.
#include "keyentry.h"
#include "machine.h"

using namespace program;

bool load_program(Run& run, std::shared_ptr<const Program> program)
{
    MMD* data = getmod(std::max(program->data_size, first_variable) + 16);
    if (!data) return false;
    if (run.io->env_MMD) std::memcpy(data->MMD_buf, run.io->env_MMD->MMD_buf, sizeof(pg_env));
    const Run* self = &run;
    std::memcpy(data->MMD_buf + run_place, &self, sizeof self);
    run.io->env_MMD = data;
    run.program = std::move(program);
    run.io->code = const_cast<u32*>(run.program->code.data());
    run.stack = std::make_unique_for_overwrite<Value[]>(stack_size);
    run.nodes.clear();
    run.nodes.resize(run.program->nodes.size());
    run.memories.assign(run.program->memories, {});
    static const auto limits_sales = reinterpret_cast<i16 (*)()>(krt_find("paper", "limits_sales"));
    static const auto may_see = reinterpret_cast<i16 (*)(DMA)>(krt_find("paper", "may_see"));
    run.may_see = limits_sales && limits_sales() ? may_see : nullptr;
    pg_env& page = run.page();
    page.hdr_code = run.program->header;
    page.ftr_code = run.program->footer;
    page.end_code = run.program->finish;
    return true;
}

void stop(Run& run, const std::string& why)
{
    if (run.stopped) return;
    run.stopped = true;
    const std::string where = "Line " + std::to_string(run.program->line_at(run.io->pc ? run.io->pc - 1 : 0)) +
                              " of the report " + run.program->name + ": " + why;
    message(MSGF_WARNING, where.c_str());
}

// Also when its screen or the session is to end. Without a window no key comes here: then Esc counts wherever it was
// pressed.
bool user_breaks(Run& run)
{
    if (run.broken_off) return true;
    const GBL* gbl = KRT_get_global();
    const PWS* pws = krt_pws();
    run.broken_off = gbl->quit == 3 || gbl->restart || pws->G_2control & (GC2_STOP | GC2_CLOSE_ASKED) || ctrlc() ||
                     (!pws->app_handle && GetAsyncKeyState(VK_ESCAPE));
    if (run.broken_off) run.stopped = true;
    return run.broken_off;
}

// The main part waits meanwhile for the screen whose keys call the other parts.
Ended run_from(Run& run, u32 pc)
{
    run_static& io = *run.io;
    const Keep depth(io.run_depth), top(io.arg_top), code(io.pc);
    const Keep stopped(run.stopped, false), broken(run.broken_off, false);
    u32 calls[return_stack];
    std::memcpy(calls, io.run_stack, sizeof calls);
    io.run_depth = io.arg_top = return_stack;
    io.run_stack[--io.run_depth] = 0;
    io.run_guard = 100;
    io.pc = pc;
    ++io.busy;
    runcode();
    --io.busy;
    std::memcpy(io.run_stack, calls, sizeof calls);
    if (run.broken_off) reset_ctrlc();  // the key has done its work
    return run.broken_off ? Ended::by_user : run.stopped ? Ended::by_fault : Ended::whole;
}
