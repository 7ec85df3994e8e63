// What is told about a record that could not be written.
#pragma once
#include "kept.h"

namespace document
{

// "Nothing could be written. ..." says why, where that is known: who works on elsewhere was not asked to try again.
inline std::string with_reason(std::string text, const std::string& why)
{
    return why.empty() ? text : text.insert(text.find('.'), ": " + why);
}

// Why it isn't filed. What is filed behind the screen comes back to that with its reason; without one m is null.
void tell_unfiled(const Kept* m, const std::string& why);

}  // namespace document
