// Files for other programs, which read letters beyond ASCII as UTF-8.
#pragma once
#include <string>
#include "platform.h"

[[gnu::visibility("default")]] std::string pf_utf8(std::string_view text);
