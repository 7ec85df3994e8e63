// The functions that a screen names, as "when (so) custledger,ini/arg" or "screen AR".
#pragma once
#include "source.h"
#include <map>

struct function_entry {
    std::string tile, entry, argument, when, written;
};

struct krt_library;
std::vector<const krt_library*> all_libraries();

// A function that no library offers yet is counted and left out: a screen may be ahead of its program.
extern int missing_functions, missing_programs;
// What the program behind a screen looks for, as "IN:31+3" or "PC?"; empty when it doesn't say.
std::vector<std::string> labels_of_program(const std::string& library);
// By label, how it uses them on every screen: "display", "ends=+" or "runs=date".
std::map<std::string, std::string> uses_of_program(const std::string& library);

std::string library_of(const std::string& written);  // "when (so) custledger,ini": custledger
function_entry resolve_function(const source_line& at, const std::string& written);

// Screens are opened by number from menus and lists: one number a name, the same in every company.
int screen_number(const std::string& name);
