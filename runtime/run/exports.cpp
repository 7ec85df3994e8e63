// Runs the programs that list and print: those written in C++ register under the name that users and screens know.
#include "exports.h"
#include "machine.h"
#include "screen.h"

namespace
{

struct Program {
    std::string name;
    void (*run)();
};
i32 programs_lock;
std::vector<Program>& programs()
{
    static std::vector<Program> list;
    return list;
}

void (*find_program(ctext name))()
{
    LockWord lock(programs_lock);
    for (const Program& program : programs())
        if (!cmpbn(program.name.c_str(), name)) return program.run;
    return nullptr;
}

}  // namespace

void krt_program(ctext name, void (*run)())
{
    LockWord lock(programs_lock);
    programs().push_back({std::string(name.line()), run});
}

void run()
{
    PWS* pws = krt_pws();
    uchar name[100];
    cpn(pws->G_arg, name, 99);
    *std::find(name, name + 99, 0xFE) = 0;  // options follow
    if (void (*program)() = find_program(name)) return program();
    gbl->G_rcusr1 = 1;
    pws->childPWS = nullptr;
    uchar text[140] = {};
    cpcat(139, text, "?Report ", name, " not found.", nullptr);
    message(MSGF_WARNING, text);
}

constexpr u32 PROMPT_VALUE = 0x2008;  // repaints the value alone

void put_prompt(u16 prompt_no, ctext text)
{
    PWS* pws = krt_pws();
    const AtPrompt here(pws, prompt_no, 1);
    fdputf(nullptr, prompt_no, 1, text);
    prompt(PROMPT_VALUE, prompt_no);
}

void ini_G_run()
{
    PWS* pws = krt_pws();
    if (pws->stt) return;
    auto* made = new Run;
    made->env_MMD = getmod(program::first_variable + 16);
    pws->stt = made;
}

Run* current_run() { return static_cast<Run*>(krt_pws()->stt); }

static const krt_export table[] = {ENTRY(1, run), SERVICE(4, put_prompt), ENTRY(14, runcode), ENTRY(25, ini_G_run)};
EXPORTS("run", 130, 130, table)
