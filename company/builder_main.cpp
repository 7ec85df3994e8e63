// Makes the demonstration companies from their texts: builder OUTPUT_FOLDER [company ...]
//
// "library" becomes LIBRARY.APL, what the installation has once: menus, sign-in, set-up screens, users, pictures.
// Every other folder beside this file becomes a company of that name.
#include <chrono>
#include <filesystem>
#include "builder/dictionary.h"
#include "builder/functions.h"
#include "builder/pictures.h"
#include "builder/records.h"
#include "builder/screens.h"
#include "builder/slots.h"
#include "rec/dd.h"

namespace fs = std::filesystem;

static std::string edition_of(const std::string& company)
{
    if (company == "library") return "STANDARD";
    if (company == "broker") return "BROKERAGE";
    std::string edition = company;
    ucl(reinterpret_cast<uchar*>(edition.data()));
    return edition;
}

// Screens name libraries by tile; a program record tells the installation which are there.
static void build_programs(u16 dbcur)
{
    for (const krt_library* library : all_libraries()) {
        MMD* program = rcalc(dbcur, rec::dd::file);
        fdput(program, rec::dd::name, 1, library->name);
        fixput<u16>(program, rec::dd::kind, rec::dd::k_program);
        fixput<u16>(program, rec::dd::number, library->tile);
        if (!rcwrtd(dbcur, program)) throw refused(std::string("cannot write the program ") + library->name);
    }
}

static void build_company(const std::string& source, const std::string& output)
{
    Step step;
    std::string name = fs::path(source).filename().string(), file = name + ".APL";
    ucl(reinterpret_cast<uchar*>(file.data()));
    // Made aside: whoever uses the old one is not disturbed, and a text that is refused leaves it as it was.
    fs::path making = fs::path(output) / (name + ".making");
    fs::remove_all(making);
    fs::create_directories(making);
    std::string being_made = making / file;

    char place[600];
    pf_name(being_made.c_str(), place, sizeof place);
    u16 dbcur = 0;
    if (!krt_create_database(place, edition_of(name).c_str()) || !dbopn(place, &dbcur))
        throw refused("cannot make " + being_made);
    set_thread_dbcur(dbcur);

    // What all companies have alike stands in "common"; a company's own file of that name takes its place.
    std::string common = fs::path(source).parent_path() / "common";
    std::map<std::string, std::string> screens;
    if (name != "library")
        for (const std::string& screen : files_in(common, ".screen")) screens[fs::path(screen).filename()] = screen;
    for (const std::string& screen : files_in(source, ".screen")) screens[fs::path(screen).filename()] = screen;
    std::string faults;  // of all screens at once
    for (auto& [file_name, screen] : screens) {
        missing_functions = missing_programs = 0;
        try {
            built_screen built = build_screen(screen);
            if (missing_programs)  // nobody could even leave it
                fremod(built.record);
            else if (!rcwrtd(dbcur, built.record))
                throw refused("cannot write the screen " + built.name);
        } catch (const refused& fault) {
            faults += std::string(fault.what()) + "\n";
        }
    }
    if (!faults.empty()) throw refused(faults);
    if (name == "library") build_programs(dbcur);
    build_pictures(dbcur, source + "/pictures");
    std::vector<std::string> folders = {source};
    if (name != "library") folders.insert(folders.begin(), common);
    build_records(dbcur, folders);
    if (name != "library") {
        std::string own = source + "/dictionary.txt";
        build_dictionary(dbcur, fs::exists(own) ? own : common + "/dictionary.txt");
    }
    if (!krt_commit()) throw refused("cannot write " + being_made);
    close_database();
    dbcls(&dbcur);
    for (auto& made : fs::directory_iterator(making)) fs::rename(made, fs::path(output) / made.path().filename());
    fs::remove(making);
}

// What a workspace needs of the process; windows and keys are not wanted here.
static void prepare_process()
{
    GBL* gbl = KRT_get_global();
    gbl->threadID[0] = ~0u;
    gbl->heap_handle = HeapCreate(HEAP_GENERATE_EXCEPTIONS, 5000, 0);
    const time_t now = _time64(nullptr);
    tm local{};
    localtime_r(&now, &local);
    gbl->G_sys_date = u16((now + local.tm_gmtoff) / 86400 + 25568);  // day 1 is January 1, 1900
    all_libraries();                                                 // loads them: each fetches the process's state
}

int main(int count, char** arguments)
{
    if (count < 2) {
        fprintf(stderr, "builder OUTPUT_FOLDER [company ...]\n");
        return 2;
    }
    GBL* process = KRT_get_global();  // what the host does for screens
    process->heap_handle = HeapCreate(0, 0, 0);
    process->threadID[0] = 0xFFFFFFFF;
    try {
        prepare_process();
        const char* repository = getenv("KAV_SOURCE");
        fs::path texts = fs::path(repository ? repository : ".") / "company";
        set_headers_folder((texts.parent_path() / "include/rec").string());
        fs::create_directories(arguments[1]);
        std::vector<std::string> companies(arguments + 2, arguments + count);
        if (companies.empty())
            for (auto& entry : fs::directory_iterator(texts))
                if (entry.is_directory() && entry.path().filename() != "builder" && entry.path().filename() != "common")
                    companies.push_back(entry.path().filename().string());
        for (const std::string& company : companies)
            build_company((texts / company).string(), fs::absolute(arguments[1]).string());
    } catch (const std::exception& problem) {
        fprintf(stderr, "%s\n", problem.what());
        return 1;
    }
    return 0;
}
