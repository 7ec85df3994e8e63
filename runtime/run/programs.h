// Programs that users start by name: where they are filed, and their code, which all runs of the process share.
#pragma once
#include "program.h"

struct Filed {  // a report record, as the user knows it
    u16 database = 0;
    DMA address = 0;
};
Filed find_filed(ctext name);

// Compiled when it is first asked for, and again when its text has changed. Null: faults tell why.
std::shared_ptr<const program::Program> code_of(const Filed& filed, bool afresh, std::vector<program::Fault>& faults);

// The text of a program file replaces what was filed under its name. Null: nothing was changed, faults tell why.
DMA file_program(const std::string& path, std::vector<program::Fault>& faults);

std::string told_faults(const std::vector<program::Fault>& faults);

// Runs the program that G_arg names on a thread and in a workspace of its own, the child of the given one. Null: it did
// not start, and the user knows why.
struct Outcome;
std::shared_ptr<Outcome> start_run(PWS* pws, bool behind = false);  // without taking the user's screen away
