// A run: the program's main part opens the launch screen, whose keys start the printing.
#include "accounting.h"
#include "far_days.h"
#include "keyentry.h"
#include "machine.h"
#include "natives.h"
#include "programs.h"
#include "screen.h"
#include "printing.h"
#include "unseen.h"
#include "waiting_events.h"
#include "rec/screen.h"

using namespace program;

namespace
{

struct Registered {  // programs in C++
    std::string name;
    void (*run)();
};
i32 registered_lock;
std::vector<Registered>& registered()
{
    static std::vector<Registered> list;
    return list;
}

void (*find_registered(ctext name))()
{
    LockWord lock(registered_lock);
    for (const Registered& program : registered())
        if (!cmpbn(program.name.c_str(), name)) return program.run;
    return nullptr;
}

template <class Function>
Function* of_pages(const char* name)  // the print library needs this one to be there first
{
    return reinterpret_cast<Function*>(krt_find("pagepress", name));
}

void refuse(PWS* pws, const std::string& why)
{
    pws->childPWS = nullptr;
    if (pws->app_handle)
        message(MSGF_WARNING, why.c_str());
    else
        krt_tell_user(why.c_str());  // it was chosen in the menu
    gbl->G_rcusr1 = 1;
}

// The print context of a run. What the destination dialog has chosen in the caller's is taken over.
void take_destination(const run_static* from, run_static& to)
{
    if (!from) return;
    to.dest_bits = from->dest_bits;
    to.to_printer = from->to_printer;
    to.to_screen = from->to_screen;
    to.fit_mode = from->fit_mode;
    to.dev_font_size = from->dev_font_size;
    std::memcpy(to.ptr_name, from->ptr_name, sizeof to.ptr_name);
    std::memcpy(to.port_name, from->port_name, sizeof to.port_name);
    std::memcpy(to.dest_label, from->dest_label, sizeof to.dest_label);
    std::memcpy(to.dest_keys, from->dest_keys, sizeof to.dest_keys);
    std::memcpy(to.dev_face, from->dev_face, sizeof to.dev_face);
}

// The workspace works for this run until it ends, also when it ends in a fault.
class OwnContext
{
public:
    explicit OwnContext(PWS* pws) : pws_(pws), outer_(std::exchange(pws->stt, nullptr))
    {
        ini_G_run();
        if (pws->stt) take_destination(outer_, *pws->stt);
        pf_hold(give_back, this);
    }
    ~OwnContext()
    {
        pf_drop(this);
        give_back(this);
    }
    OwnContext(const OwnContext&) = delete;
    OwnContext& operator=(const OwnContext&) = delete;

private:
    static void give_back(void* context)
    {
        auto* own = static_cast<OwnContext*>(context);
        run_static* done = std::exchange(own->pws_->stt, own->outer_);
        if (!done || done->ptr_thread_on) return;  // its pages are still being printed while the system ends
        for (MMD* block : {done->env_MMD, done->pg_MMD, done->rd_MMD, done->wk1_MMD, done->wk2_MMD}) fremod(block);
        HeapFree(own->pws_->heap_handle, 0, done);
    }
    PWS* pws_;
    run_static* outer_;
};

void end_printing(Run& run, Ended ended)
{
    PWS* pws = krt_pws();
    if (ended == Ended::by_user) run.io->ptr_abort = 1;  // what was not printed by now is not wanted any more
    static const auto remove_cancel_button = of_pages<void()>("kill_print");
    run.io->keep_texts = 1;  // how it ended stays on the screen
    if (run.has_printed)
        print_step(get_thread_dbcur(), 3);
    else if (remove_cancel_button)
        remove_cancel_button();
    const bool is_whole = !run.io->ptr_abort && ended == Ended::whole;
    const bool is_on_paper = is_whole && run.io->to_printer && run.has_printed && !run.is_for_file;
    for (const ToMark& printed : run.documents)
        if (printed.mark && (is_on_paper || printed.is_on_paper)) printed.mark(printed.document);
    if (run.outcome) {
        run.outcome->is_on_paper = is_on_paper;
        run.outcome->is_whole = is_whole && run.has_printed;
    }
    run.documents.clear();
    run.held.clear();
    for (Current& current : run.nodes) current = {};
    constexpr char left = 3;  // by the reader of the view
    const bool was_seen = ended == Ended::whole && run.io->to_screen && run.io->ptr_abort == left;
    if (ended == Ended::by_user || run.io->ptr_abort) put_status(was_seen ? "" : "Report Terminated");
    if (!run.has_printed || !is_whole) pws->G_10control |= GC10_PRINT_ENDED;
    run.io->ptr_abort = 0;
    close_all_databases();  // other companies that the program has read; commits
}

// Whoever files a document and prints it in the same breath wants it on the paper.
void wait_for_filed()
{
    krt_wait_for_files();
    krt_end_read();
}

void run_main(const std::shared_ptr<const Program>& code, const std::shared_ptr<Outcome>& outcome = nullptr)
{
    PWS* pws = krt_pws();
    const OwnContext context(pws);
    Run run;
    run.outcome = outcome;
    run.io = pws->stt;
    MMD* before = run.io ? run.io->env_MMD : nullptr;
    if (!before || !load_program(run, code)) return refuse(pws, "There is no memory for the report.");
    fremod(before);
    run.print_from = ctext(pws->s_hot_print).line();
    run.print_to = ctext(pws->e_hot_print).line();
    // Who asks for papers by their name means all of them, whatever the screen behind shows.
    run.print_kind = run.print_from.empty() && pws->G_lastkey != KEY_PRINT ? u16(0) : pws->hot_print_type;
    payroll_check_for_admin();
    run.on_own_screen = false;
    wait_for_filed();
    const Ended ended = run_from(run, 1);
    if (run.has_printed)
        end_printing(run, ended);  // a program without a screen
    else if (ended == Ended::by_user)
        message(MSGF_NOTE, "Report Terminated");
}

struct Start {
    PWS* pws;
    std::shared_ptr<const Program> code;
    std::shared_ptr<Outcome> outcome;
    Hearing* hearing;  // of the thread that ordered the paper, and waits for it
};

// Nobody waits for a run that a fault has ended.
class Ending
{
public:
    explicit Ending(Outcome& outcome) : outcome_(outcome) { pf_hold(tell, &outcome_); }
    ~Ending()
    {
        pf_drop(&outcome_);
        tell(&outcome_);
    }
    Ending(const Ending&) = delete;
    Ending& operator=(const Ending&) = delete;

private:
    static void tell(void* outcome) { static_cast<Outcome*>(outcome)->has_ended = true; }
    Outcome& outcome_;
};

// The caller watches this workspace: it gets the program's screen, and then the keys that the caller had typed for it.
void run_on_thread(void* given)
{
    const std::unique_ptr<Start> start(static_cast<Start*>(given));
    const Ending ending(*start->outcome);
    krt_hear(start->hearing);
    run_main(start->code, start->outcome);
}

std::shared_ptr<Outcome> start_thread(PWS* pws, const std::shared_ptr<const Program>& code, bool behind)
{
    PWS* own = CreatePWS(pws);
    prepare_thread_screen(own);
    own->G_7control |= GC7_IN_PLACE;
    if (behind) own->G_12control |= GC12_BEHIND;
    own->G_10control &= ~(GC10_READY | GC10_PRINT_ENDED);
    cpn(pws->s_hot_print, own->s_hot_print, sizeof own->s_hot_print - 1);
    cpn(pws->e_hot_print, own->e_hot_print, sizeof own->e_hot_print - 1);
    own->hot_print_type = pws->hot_print_type;
    PutPWS(pws);
    if (!behind) krt_hand_keys(pws, own);  // else they are meant for what the user sees
    const auto outcome = std::make_shared<Outcome>();
    auto start = std::make_unique<Start>(Start{own, code, outcome, behind ? krt_hearing() : nullptr});
    if (!krt_thread(TRACE_PROGRAM, own, run_on_thread, start.get())) return nullptr;
    start.release();
    return outcome;
}

enum { entry_screen, entry_preload, entry_report };  // of the jump table

// F2 and F4 say themselves where the report goes; F3 has asked before.
bool choose_destination(Run& run, u16 key)
{
    static const auto set_up = of_pages<void(ctext)>("rpt_setup");
    const char* const ordered = run.outcome ? run.outcome->destination.c_str() : "";
    const char* destination = key == KEY_RUN ? "S" : key == KEY_TO_FILE ? "F" : ordered;
    if (*destination && set_up) {
        run.io->ptr_abort = 0;
        set_up(destination);
    }
    return !run.io->ptr_abort.exchange(0);
}

bool goes_on_unfiled(const Run& run)
{
    PWS* opener = krt_pws()->parentPWS;
    if (opener && opener->ScreenType & SCREEN_POPUP) opener = opener->parentPWS;  // which has only offered the form
    return !run.is_of_opener || !opener || !opener->screenMMD || prints_as_filed(opener);
}

void run_report(Run& run, u32 pc)
{
    run.has_printed = false;
    reset_ctrlc();  // an Esc that has closed a message was not for the report
    wait_for_filed();
    end_printing(run, run_from(run, pc));
    run.has_printed = false;
}

// A finger that comes down twice prints once.
void drop_pressed_again(PWS* pws, u16 key)
{
    const LockWord lock(pws->key_lock);
    while (pws->kput_ptr && pws->kchar_buf[0] == key) remove_event(pws, 0);
}

// The viewer lets a report run again for a spreadsheet while its first run waits: nothing of that one may change.
void run_again(const Run& first, run_static* io, u32 pc)
{
    MMD* shared_area = io->env_MMD;
    Run run;
    run.io = io;
    if (!load_program(run, first.program)) return;
    std::memcpy(run.area() + first_variable, shared_area->MMD_buf + first_variable,
                std::max(first.program->data_size, first_variable) - first_variable);
    run.selections.resize(first.selections.size());
    for (size_t i = 0; i < first.selections.size(); ++i) open_again(first.selections[i], run.selections[i]);
    run_report(run, pc);
    fremod(std::exchange(io->env_MMD, shared_area));
}

}  // namespace

void krt_program(ctext name, void (*run)())
{
    LockWord lock(registered_lock);
    registered().push_back({std::string(name.line()), run});
}

static u32 version_of(DMA document)
{
    const Record record(rcred(get_thread_dbcur(), document));
    return record ? record->MMD_age : 0;
}

void krt_when_printed(void (*mark)(DMA), DMA document)
{
    Run* run = current_run();
    if (!run) return;
    const run_static& io = *run->io;
    run->documents.push_back(
        {mark, document, io.spool_lines / std::max<u32>(io.pg_lines, 1) + 1, version_of(document)});
}

// What is printed from the viewer may have been looked at for an hour.
ushort krt_page_holds(u32 page)
{
    const Run* run = current_run();
    krt_end_read();  // else it sees the books as they were then
    return !run || std::all_of(run->documents.begin(), run->documents.end(), [page](const ToMark& shown) {
        return shown.page != page || shown.version == version_of(shown.document);
    });
}

// The viewer sends single pages to a printer. The run has ended by then, and waits for the view to be left.
void krt_page_printed(u32 page)
{
    Run* run = current_run();
    if (!run) return;
    for (ToMark& document : run->documents) document.is_on_paper |= document.page == page;
}

void ini_G_run()
{
    PWS* pws = krt_pws();
    if (pws->stt) return;
    auto* made = static_cast<run_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(run_static)));
    if (!made) return;
    made->env_MMD = getmod(first_variable + 16);
    pws->stt = made;
}

// The data area names its run: whoever has the print context finds it.
Run* current_run()
{
    const run_static* io = krt_pws()->stt;
    if (!io || !io->env_MMD || !io->env_MMD->MMD_buf) return nullptr;
    Run* run;
    std::memcpy(&run, io->env_MMD->MMD_buf + run_place, sizeof run);
    return run;
}

namespace
{

struct Named {  // in G_arg
    uchar name[100] = {};
    bool afresh;
    explicit Named(const PWS* pws)
    {
        cpn(pws->G_arg, name, 99);
        uchar* options = std::find(name, name + 99, 0xFE);
        afresh = *options && srhsn(options + 1, "-L");
        *options = 0;
    }
};

std::shared_ptr<const Program> code_named(PWS* pws, const Named& named, const Filed& filed)
{
    std::vector<Fault> faults;
    auto code = code_of(filed, named.afresh, faults);
    if (!code)
        refuse(pws, "The report " + std::string(ctext(named.name).line()) + " has faults.\xFE" + told_faults(faults));
    return code;
}

void tell_missing(PWS* pws, const Named& named)
{
    refuse(pws, "?Report " + std::string(ctext(named.name).line()) + " not found.");
}

}  // namespace

std::shared_ptr<Outcome> start_run(PWS* pws, bool behind)
{
    const Named named(pws);
    const Filed filed = find_filed(named.name);
    if (!filed.address) return tell_missing(pws, named), nullptr;
    const auto code = code_named(pws, named, filed);
    if (!code) return nullptr;
    auto outcome = start_thread(pws, code, behind);
    if (!outcome) refuse(pws, "The report can't be started now.");
    return outcome;
}

void run()
{
    PWS* pws = krt_pws();
    const Named named(pws);
    const bool apart = pws->launch_run.exchange(0);
    if (const Filed filed = find_filed(named.name); filed.address) {
        if (apart)
            start_run(pws);
        else if (const auto code = code_named(pws, named, filed)) {
            reset_ctrlc();
            run_main(code);
        }
        return;
    }
    if (void (*program)() = find_registered(named.name)) return program();
    tell_missing(pws, named);
}

// Lists look back: 1231 typed in January is next December, and the list would be that of today. The key that ended the entry
// would print before anybody has read it; pressed once more, it means that day.
static void tell_far_day(PWS* pws, Run& run)
{
    if (!(sbtol(fdget(pws->screenMMD, rec::screen::action, pws->G_prompt)) & PA_DATE)) return;
    const u16 day = dttos(fdget(nullptr, pws->G_prompt, 1));
    if (std::exchange(run.day_told, day) == day || day < gbl->G_sys_date || !is_far_from_today(day)) return;
    message(MSGF_TIMED, far_from_today(day).c_str());
    const u16 key = u16(pws->G_lastkey);
    if (pws->G_action != EXIT_KEY || (key != KEY_RUN && key != KEY_PRINT && key != KEY_TO_FILE)) return;
    pws->G_control |= GC_STAY;
    stop_funcs();
}

// Entry of the launch screen: the number in G_arg is that of a line in the program's jump table.
void basic()
{
    PWS* pws = krt_pws();
    Run* run = current_run();
    if (!run) return;
    run->on_own_screen = true;
    const i64 number = whole_of(ctext(pws->G_arg).line());
    const auto& entries = run->program->entries;
    if (number < 0 || number >= i64(entries.size())) return;
    const u32 pc = entries[size_t(number)];
    if (pws->stt != run->io) return run_again(*run, pws->stt, pc);
    if (number == entry_report) {
        const u16 key = u16(pws->G_lastkey);
        run->is_for_file = key == KEY_TO_FILE;
        if (!goes_on_unfiled(*run))
            end_printing(*run, Ended::by_user);
        else if (!ck_required() && choose_destination(*run, pws->G_lastkey))
            run_report(*run, pc);
        else
            pws->G_10control |= GC10_PRINT_ENDED;
        return drop_pressed_again(pws, key);
    }
    run->has_launch_keys = number != entry_screen;
    if (number > entry_report) tell_far_day(pws, *run);
    if (number == entry_screen) cpn(run->program->name.c_str(), pws->ScreenName, 80);  // callers wait for that name
    run_from(*run, pc);
    if (!run->has_launch_keys) put_launch_keys(0);  // a program that asks for nothing
}

// Files the program whose path stands in G_arg. What was filed before stays when there are faults.
void run_remove()
{
    PWS* pws = krt_pws();
    std::string path(ctext(pws->G_arg).line());
    if (path.size() > 2 && (path.ends_with("/D") || path.ends_with("/d"))) path.resize(path.size() - 2);
    std::vector<Fault> faults;
    gbl->G_rcusr1 = file_program(path, faults) ? 0 : 1;
    if (!faults.empty()) message(MSGF_WARNING, told_faults(faults).c_str());
}
