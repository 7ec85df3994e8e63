// The slots of every record file by name. The headers in include/rec are the one place that tells them, so they are
// read as they stand: "Fields", "Relations" and "Fixed values" head their groups.
#pragma once
#include <map>
#include <string>

struct slot {
    enum { field, relation, fixed, constant } kind;
    int number;
    int width = 0;  // of a fixed value
};

struct record_layout {
    int file = 0;
    std::map<std::string, slot> slots;     // fields, relations and fixed values
    std::map<std::string, int> constants;  // f_, k_ and l_ names
};

// Namespace as in code: "ar", "seed_po". Throws when there is no such header.
const record_layout& layout_of(const std::string& space);
void set_headers_folder(const std::string& folder);
