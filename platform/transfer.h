// Sending files away with the program "curl". What it is told stands in a file that only this user can read: command
// lines are open to everybody on the machine.
#pragma once
#include "platform.h"

namespace pf
{

struct PrivateFile {  // goes with the block
    PrivateFile();
    ~PrivateFile();
    PrivateFile(const PrivateFile&) = delete;
    PrivateFile& operator=(const PrivateFile&) = delete;
    std::string path;
};

std::string option_text(std::string_view text);                    // as a value of an option
u32 carried_out(const std::vector<std::string>& command, u32 ms);  // 0 = ended well in time
u32 transfer(const std::string& options, u32 ms);

}  // namespace pf
