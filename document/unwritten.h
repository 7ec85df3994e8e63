// What is told about a record that could not be written.
#pragma once
#include <string>

namespace document
{

// "Nothing could be written. ..." says why, where that is known: who works on elsewhere was not asked to try again.
inline std::string with_reason(std::string text, const std::string& why)
{
    return why.empty() ? text : text.insert(text.find('.'), ": " + why);
}

}  // namespace document
