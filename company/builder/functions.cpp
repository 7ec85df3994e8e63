// Function names in screen texts become the numbers that stored screens hold.
#include "functions.h"
#include <dlfcn.h>
#include <filesystem>

std::vector<const krt_library*> all_libraries()
{
    char folder[600] = "", path[600] = "";
    pf_program_folder(folder, sizeof folder);
    pf_path(folder, 0, path, sizeof path);
    std::vector<const krt_library*> libraries;
    for (const std::string& file : files_in(std::string(path) + "/lib", ".so")) {
        std::string name = std::filesystem::path(file).stem().string().substr(3);
        if (const krt_library* library = krt_library_named(name.c_str())) libraries.push_back(library);
    }
    return libraries;
}

static std::vector<std::string> told_by_program(const std::string& library, const char* name)
{
    if (library.empty() || !krt_library_named(library.c_str())) return {};
    void* const handle = dlopen(("lib" + library + ".so").c_str(), RTLD_NOW | RTLD_NOLOAD);
    const auto tell = handle ? reinterpret_cast<const char* (*)(u16)>(dlsym(handle, name)) : nullptr;
    std::vector<std::string> texts;
    for (u16 n = 0; tell && tell(n); ++n) texts.emplace_back(tell(n));
    return texts;
}

std::vector<std::string> labels_of_program(const std::string& library)
{
    return told_by_program(library, "krt_prompt_label");
}

std::map<std::string, std::string> uses_of_program(const std::string& library)
{
    const std::vector<std::string> labels = labels_of_program(library),
                                   uses = told_by_program(library, "krt_prompt_use");
    std::map<std::string, std::string> known;
    for (size_t n = 0; n < uses.size(); ++n)
        if (!uses[n].empty()) known[labels[n].substr(0, labels[n].find_first_of(":+?", 1))] = uses[n];
    return known;
}

int screen_number(const std::string& name)
{
    std::string key = name;
    std::erase(key, ' ');
    ucl(reinterpret_cast<uchar*>(key.data()));
    return int(make_hash(key.c_str()) % 16000) + 1;  // function lists keep 14 bits
}

int missing_functions = 0, missing_programs = 0;

// Without what a screen does when it starts and when it is left, people would be caught in it.
static bool is_vital(const std::string& written)
{
    const std::string events = written.substr(0, written.find(')'));
    return events.find("so") != events.npos || events.find("es") != events.npos || events.find("fn9") != events.npos;
}

std::string library_of(const std::string& written)
{
    size_t end = written.rfind(','), start = written.find_last_of(" )", end);
    return end == written.npos ? std::string() : written.substr(start + 1, end - start - 1);
}

function_entry resolve_function(const source_line& at, const std::string& written)
{
    function_entry result;
    result.written = written;
    if (written.rfind("screen ", 0) == 0) {
        result.tile = "-1";
        result.entry = std::to_string(screen_number(written.substr(7)));
        return result;
    }
    bool has_events = written.rfind("when", 0) == 0;
    u16 source;
    i16 tile;
    u32 entry, when;
    uchar argument[100];
    if (func_resolve((has_events ? written : "when () " + written).c_str(), &source, &tile, &entry, &when, argument, 0,
                     0)) {
        result.tile = std::to_string(tile);
        result.entry = std::to_string(entry);
        result.argument = reinterpret_cast<const char*>(argument);
        if (when) result.when = std::to_string(i32(when));
        return result;
    }
    if (!getenv("KAV_STRICT")) {
        ++missing_functions;
        missing_programs += is_vital(written) || !krt_library_named(library_of(written).c_str());
        result.tile = "0";
        return result;
    }
    throw refused(at, "no such function or event: " + written);
}
