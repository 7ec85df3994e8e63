// How the names people and records use become the machine's paths, and back.
#pragma once
#include "settings.h"

namespace pf
{

// Empty = there is none, and the error is set. With "create" the last part may be missing.
std::string resolve(std::string_view name, bool create = false);
std::string resolve(TEXT name, bool create = false);

std::string name_of(const std::string& path);        // "X:\..."; empty = the code page cannot express it
std::string name_inside(const std::string& folder);  // the same, but never a bare drive
std::string device_of(std::string_view name);        // what the settings give for COM1, LPT1 ...; empty = no device

struct Entry {
    std::string name, path;  // as the system names it; the machine's own
    bool folder;
};
std::vector<Entry> entries_of(const std::string& folder);  // in byte order of the upper-cased names
bool fits_pattern(std::string_view name, std::string_view pattern);

u32 give_text(std::string_view text, BUF result, u32 size);  // the length; 0 when it does not fit whole

}  // namespace pf
