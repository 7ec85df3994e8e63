// What was filed last, told beside the mode of a screen.
#pragma once
#include <string>

#pragma GCC visibility push(default)
namespace document
{

void say_filed(const std::string& words);  // "Invoice 7101 filed", until the cursor goes on

}
#pragma GCC visibility pop
