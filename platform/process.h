// Outside programs. Nothing goes through a shell.
#pragma once
#include "platform.h"

namespace pf
{

using Command = std::vector<std::string>;  // the program first, everything in the machine's form

// Starts it without open files of ours; 0 = done, else the error. With a time the result also tells, within that
// time, whether it ended well.
u32 start_program(const Command& command, u32 wait_ms = 0);
bool read_program(const Command& command, std::string& output, u32 wait_ms);  // false = failed, or too slow
bool is_installed(const std::string& program);

}  // namespace pf
