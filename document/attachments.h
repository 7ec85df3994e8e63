// Files that records name: PDF documents, and pictures.
#pragma once
#include <string>
#include "types.h"

#pragma GCC visibility push(default)
namespace document
{

std::string pick_attachment(const char* extension);                          // "" = none
void show_attachment(const std::string& typed, bool is_always_pdf = false);  // the user is told when that fails

}  // namespace document
#pragma GCC visibility pop
