// Files that people name.
#pragma once
#include <algorithm>
#include <string>
#include "platform.h"
#include "text.h"
#include "workspace.h"

// A name alone stands in the company's folder, not wherever the program was started.
inline std::string full_path(const std::string& name)
{
    if (name.empty() || name.find_first_of(":\\/") != name.npos) return name;
    return std::string(ctext(gbl->G_homedrive).line()) + std::string(ctext(gbl->G_kavpath).line()) + name;
}

inline std::string found_at(const char* file)  // as people look for it with other programs
{
    char path[1024];
    const u32 length = pf_path(file, 1, path, sizeof path);
    const auto is_plain = [](char c) { return static_cast<unsigned char>(c) < 128; };  // a message has no other bytes
    return length && std::all_of(path, path + length, is_plain) ? std::string(path, length) : file;
}
