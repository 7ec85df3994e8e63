// Runs the programs that list and print: the filed ones, written in the report language, and those written in C++,
// which register under the name that users and screens know.
#include "exports.h"
#include "machine.h"
#include "natives.h"
#include "printing.h"
#include "rights.h"
#include "screen.h"

constexpr u32 PROMPT_VALUE = 0x2008;  // repaints the value alone

void put_prompt(u16 prompt_no, ctext text)
{
    PWS* pws = krt_pws();
    const AtPrompt here(pws, prompt_no, 1);
    fdputf(nullptr, prompt_no, 1, text);
    prompt(PROMPT_VALUE, prompt_no);
}

// The documents that the caller wants to see on paper: the first and the last number.
static ctext print_from() { return current_run() ? current_run()->print_from.c_str() : ""; }
static ctext print_to() { return current_run() ? current_run()->print_to.c_str() : ""; }
// Whether they are of that file: the number of a check is no invoice. Names are called alike wherever they stand.
static int prints_from(ctext file)
{
    constexpr u16 names = 2;
    Run* run = current_run();
    if (!run || run->print_from.empty()) return 0;
    if ((run->print_kind & 0xFF) == names) return !cmpbn(file, "NAME");
    if (run->print_kind >= of_any_file) return 1;
    run->is_of_opener = run->print_kind >> 8 == dadfil(get_thread_dbcur(), file);
    return run->is_of_opener;
}
// Whether the screen behind shows a document of that file that has no paper yet, since it is not filed.
static int is_unfiled(ctext file)
{
    const Run* run = current_run();
    return run && run->print_from.empty() && run->print_kind >> 8 == dadfil(get_thread_dbcur(), file);
}

// The Task line runs any entry. Programs do whatever they say, so only who may do everything files them from there.
static void file_by_hand()
{
    if (priv_ok(rights::installation.area, rights::installation.function, RIGHT_FULL)) run_remove();
}

static const krt_export table[] = {
    ENTRY(1, run),
    ENTRY(2, basic),
    SERVICE(4, put_prompt),
    ENTRY(14, runcode),
    ENTRY_AS(23, "run_remove", file_by_hand),
    ENTRY(25, ini_G_run),
    SERVICE(101, krt_program),
    SERVICE(102, print_from),
    SERVICE(103, print_to),
    SERVICE(104, print_form),
    SERVICE(105, put_launch_prompt),
    SERVICE(106, put_screen_title),
    SERVICE(107, prints_from),
    SERVICE(108, krt_page_printed),
    SERVICE(109, krt_page_holds),
    SERVICE(110, is_unfiled),
};
EXPORTS("run", 130, 130, table)
