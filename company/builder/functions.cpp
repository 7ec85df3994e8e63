#include "functions.h"
#include <dlfcn.h>
#include <filesystem>
#include <map>

static std::string library_folder()
{
    char folder[600] = "", path[600] = "";
    pf_program_folder(folder, sizeof folder);
    pf_path(folder, 0, path, sizeof path);
    return std::string(path) + "/lib";
}

static const krt_library* library_named(const std::string& name)
{
    static std::map<std::string, const krt_library*> known;
    auto [place, added] = known.emplace(name, nullptr);
    if (added)
        if (void* library = dlopen((library_folder() + "/lib" + name + ".so").c_str(), RTLD_LAZY | RTLD_LOCAL))
            place->second = static_cast<const krt_library*>(dlsym(library, "krt_exports"));
    return place->second;
}

std::vector<const krt_library*> all_libraries()
{
    std::vector<const krt_library*> libraries;
    for (const std::string& file : files_in(library_folder(), ".so")) {
        std::string name = std::filesystem::path(file).stem().string().substr(3);
        if (const krt_library* library = library_named(name)) libraries.push_back(library);
    }
    return libraries;
}

struct when_code {
    const char* code;
    u32 bits;
};
static constexpr u32 key_code(u32 k) { return WHEN_KEY | k << 25; }
static constexpr when_code when_codes[] = {
    {"en", when_exit(1)},  {"dn", when_exit(2)},     {"up", when_exit(3)},      {"tb", when_exit(4)},
    {"bt", when_exit(5)},  {"es", when_exit(6)},     {"hm", when_exit(7)},      {"pu", when_exit(8)},
    {"pd", when_exit(9)},  {"ed", when_exit(10)},    {"dl", when_exit(11)},     {"sp", when_exit(12)},
    {"xc", when_exit(13)}, {"ch", WHEN_CHANGED},     {"nc", WHEN_UNCHANGED},    {"ne", WHEN_TYPED},
    {"em", WHEN_EMPTY},    {"ch2", WHEN2_CHANGED},   {"nc2", WHEN2_UNCHANGED},  {"ne2", WHEN2_TYPED},
    {"em2", WHEN2_EMPTY},  {"so", WHEN_SCREEN_OPEN}, {"sc", WHEN_SCREEN_CLOSE}, {"pe", WHEN_PROMPT_ENTRY},
    {"lc", key_code(47)},  {"lu", key_code(60)},     {"rc", key_code(63)},      {"ru", key_code(28)},
    {"dc", key_code(31)},  {"id", key_code(46)},     {"tk", key_code(45)},      {"ldr", key_code(65)},
    {"ar", key_code(70)},  {"kp", key_code(69)},     {"lb", key_code(72)},      {"lx", key_code(73)},
    {"sb", key_code(71)},  {"mv", key_code(74)},     {"sn", key_code(75)},      {"wu", key_code(77)},
    {"wd", key_code(78)},
};

static u32 when_bits(const source_line& at, const std::string& code)
{
    for (auto& known : when_codes)
        if (code == known.code) return known.bits;
    static const std::map<std::string, int> shifts = {{"fn", 0}, {"sf", 16}, {"cf", 32}, {"af", 48}};
    auto shift = shifts.find(code.substr(0, 2));
    int key = shift == shifts.end() ? 0 : atoi(code.c_str() + 2);
    if (key < 1 || key > 16) throw refused(at, "unknown event \"" + code + "\"");
    return key_code(u32(key - 1 + shift->second));
}

static u32 read_when(const source_line& at, const std::string& codes)
{
    u32 bits = 0;
    for (size_t i = 0; i < codes.size();) {
        size_t end = std::min(codes.find(',', i), codes.size());
        u32 code = when_bits(at, codes.substr(i, end - i));
        if (bits & code & WHEN_KEY) throw refused(at, "only one key or mouse event a function");
        bits |= code;
        i = end + 1;
    }
    return bits;
}

int screen_number(const std::string& name)
{
    std::string key = name;
    std::erase(key, ' ');
    ucl(reinterpret_cast<uchar*>(key.data()));
    return int(make_hash(key.c_str()) % 32000) + 1;
}

function_entry resolve_function(const source_line& at, const std::string& written)
{
    function_entry result;
    result.written = written;
    std::string text = written;
    if (text.rfind("when", 0) == 0) {
        size_t open = text.find('('), close = text.find(')');
        if (open == text.npos || close == text.npos) throw refused(at, "when (events) library,function");
        std::string codes = text.substr(open + 1, close - open - 1);
        std::erase(codes, ' ');
        result.when = std::to_string(i32(read_when(at, codes)));
        text.erase(0, text.find_first_not_of(' ', close + 1));
    }
    if (text.rfind("screen ", 0) == 0) {
        result.tile = "-1";
        result.entry = std::to_string(screen_number(text.substr(7)));
        return result;
    }

    size_t comma = text.find(','), slash = std::min(text.find('/'), text.size());
    if (comma == text.npos || comma > slash) throw refused(at, "library,function expected in \"" + text + "\"");
    std::string library = text.substr(0, comma), name = text.substr(comma + 1, slash - comma - 1);
    result.argument = slash < text.size() ? text.substr(slash + 1) : "";
    const krt_library* exports = library_named(library);
    for (u16 i = 0; exports && i < exports->count; ++i) {
        const krt_export& function = exports->exports[i];
        if (name != function.name) continue;
        if (!function.entry) throw refused(at, name + " of " + library + " is no entry function");
        result.tile = std::to_string(exports->tile);
        result.entry = std::to_string(function.ordinal);
        return result;
    }
    if (!exports && getenv("KAV_UNFINISHED")) {
        fprintf(stderr, "%s:%d: left out, there is no library %s\n", at.file.c_str(), at.number, library.c_str());
        result.tile = "0";  // skipped by the dispatcher
        return result;
    }
    throw refused(at, exports ? library + " has no function " + name : "there is no library " + library);
}
