// Runs that are told what to do: by the test calls, or by the file or pipe KAV_SCRIPT.
#pragma once
#include "platform.h"

namespace pf
{

void start_script();
bool prepared_answer(std::string& answer);  // for the next box, picker or printer dialog; false = none

}  // namespace pf
