// Where the libraries are. Runtime and services are there from the start, programs are opened on first use.
#include "corelink.h"
#include <dlfcn.h>
#include <unistd.h>

namespace
{

struct Known {
    const char* name;
    u16 tile;  // as stored screen records hold it
};
constexpr Known libraries[] = {
    {"vendledger", 1},     {"vendnotes", 2},       {"custledger", 3},     {"custnotes", 4},      {"cashout", 10},
    {"cashin", 18},        {"staffbook", 29},      {"ledgerreports", 33}, {"get", 40},           {"journalbook", 42},
    {"job", 43},           {"keyentry", 45},       {"buyorders", 64},     {"buypick", 65},       {"printers", 66},
    {"quote", 70},         {"langtables", 72},     {"reportsmith", 73},   {"pagepress", 78},     {"salespick", 80},
    {"screen", 81},        {"bloominvoice", 83},   {"bloomorders", 85},   {"tailorkit", 94},     {"timecards", 95},
    {"cropdeals", 102},    {"plantings", 104},     {"settleup", 108},     {"varietybook", 111},  {"lotbook", 112},
    {"cropbills", 113},    {"growerorders", 114},  {"conditioning", 115}, {"partnerfeed", 116},  {"bloombuy", 117},
    {"balecashin", 120},   {"brokercashout", 121}, {"brokercashin", 122}, {"balebuy", 123},      {"brokerbuy", 124},
    {"dorvanelink", 125},  {"kavren", 128},        {"run", 130},          {"reportrunner", 131}, {"basic", 132},
    {"corelink", 133},     {"error", 134},         {"menu", 135},         {"tooltip", 136},      {"mousekit", 137},
    {"autofill", 138},     {"debug", 139},         {"langtypes", 140},    {"langcompile", 141},  {"funcnames", 142},
    {"kavini", 143},       {"pipe", 144},          {"globalbase", 145},   {"record", 146},       {"field", 147},
    {"datastore", 148},    {"string", 149},        {"index", 150},        {"seqfiles", 151},     {"txjournal", 152},
    {"acctchart", 153},    {"seedfind", 154},      {"cardpay", 155},      {"bookcommon", 156},   {"exchange", 157},
    {"formcounters", 158}, {"prefstore", 159},     {"search", 160},       {"using", 161},        {"taxrates", 162},
    {"balefind", 163},     {"brokerfind", 164},    {"cropsales", 165},    {"cropjournal", 166},  {"growerprice", 167},
    {"acreage", 168},      {"weedtest", 169},      {"rebook", 170},       {"statcalc", 171},     {"billdesk", 172},
    {"paper", 173},
};

i32 loading;  // one library at a time
std::atomic<const krt_library*> loaded[256];
std::atomic<u32> loaded_count;

bool same(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return std::tolower(uchar(x)) == std::tolower(uchar(y)); });
}

// The folder that holds the libraries of this installation.
std::string library_folder()
{
    for (void* address : {reinterpret_cast<void*>(krt_find), reinterpret_cast<void*>(KRT_get_global)}) {
        Dl_info info;
        if (!dladdr(address, &info) || !info.dli_fname) continue;
        const std::string_view file = info.dli_fname;
        const size_t cut = file.rfind('/');
        if (cut != file.npos && file.substr(cut + 1, 3) == "lib") return std::string(file.substr(0, cut + 1));
    }
    return "./";
}

const krt_library* find_loaded(std::string_view name)
{
    for (u32 i = 0; i < loaded_count; ++i)
        if (same(loaded[i].load()->name, name)) return loaded[i];
    return nullptr;
}

const krt_library* take_in(void* handle, std::string_view name)
{
    const auto* library = handle ? static_cast<const krt_library*>(dlsym(handle, "krt_exports")) : nullptr;
    if (!library || !same(library->name, name) || loaded_count == std::size(loaded)) return nullptr;
    library->attach();
    loaded[loaded_count] = library;
    ++loaded_count;
    return library;
}

// Names come from screens and from the Task line: letters, digits and "_" lead to no other folder.
bool is_library_name(std::string_view name)
{
    return !name.empty() && name.size() < 40 &&
           std::all_of(name.begin(), name.end(), [](char c) { return std::isalnum(uchar(c)) || c == '_'; });
}

const krt_library* load(std::string_view given, int flags)
{
    if (!is_library_name(given)) return nullptr;
    LockWord lock(loading);
    if (const krt_library* library = find_loaded(given)) return library;
    std::string name(given);
    for (char& c : name) c = char(std::tolower(uchar(c)));
    const std::string path = library_folder() + "lib" + name + ".so";
    void* handle = dlopen(path.c_str(), flags | RTLD_NOW | RTLD_LOCAL);
    if (!handle && !(flags & RTLD_NOLOAD) && !access(path.c_str(), F_OK)) std::fprintf(stderr, "%s\n", dlerror());
    if (const krt_library* library = take_in(handle, name)) return library;
    return take_in(dlopen(nullptr, RTLD_NOW), name);  // linked into the executable itself
}

// Every library that was linked gets its load routine before anything runs.
__attribute__((constructor)) void attach_linked()
{
    for (const Known& known : libraries) load(known.name, RTLD_NOLOAD);
}

// The program that files purchase bills is another one in each edition.
std::string_view bill_program()
{
    const std::string_view edition = krt_edition(0).line();
    if (edition == "SEED") return "cropbills";
    if (edition == "HAY") return "balebuy";
    return edition == "BROKERAGE" ? "brokerbuy" : "billdesk";
}

std::string_view answering(std::string_view name)
{
    static constexpr std::pair<const char*, const char*> others[] = {
        {"invoicedesk", "bloominvoice"}, {"orderdesk", "bloomorders"}, {"cropsales", "seedfind"},
        {"growerprice", "seedfind"},     {"cropjournal", "seedfind"},  {"acreage", "seedfind"},
        {"weedtest", "seedfind"},
    };
    for (const auto& [asked, answers] : others)
        if (same(name, asked)) return answers;
    return same(name, "billdesk") ? bill_program() : name;
}

}  // namespace

const krt_library* krt_library_named(ctext name) { return load(answering(name.line()), 0); }

const krt_library* krt_library_of_tile(u16 tile)
{
    for (u32 i = 0; i < loaded_count; ++i)
        if (loaded[i].load()->tile == tile) return loaded[i];
    for (const Known& known : libraries)
        if (known.tile == tile) return load(known.name, 0);
    return nullptr;
}

const krt_export* find_export(const krt_library* library, std::string_view name)
{
    for (u16 i = 0; library && i < library->count; ++i)
        if (same(library->exports[i].name, name)) return &library->exports[i];
    return nullptr;
}

const krt_export* find_export(const krt_library* library, u16 ordinal)
{
    for (u16 i = 0; library && i < library->count; ++i)
        if (library->exports[i].ordinal == ordinal) return &library->exports[i];
    return nullptr;
}

void* krt_find(ctext library, ctext name)
{
    const krt_export* found = find_export(krt_library_named(library), name.line());
    return found ? reinterpret_cast<void*>(found->fn) : nullptr;
}
