// Makes the demonstration companies from their texts: builder OUTPUT_FOLDER [company ...]
// With --screens before the folder, companies that are there get the present screens and keep their books.
//
// "library" becomes LIBRARY.APL, what the installation has once: menus, sign-in, set-up screens, users, pictures.
// Every other folder beside this file becomes a company of that name.
#include <chrono>
#include <filesystem>
#include <optional>
#include "builder/dictionary.h"
#include "builder/forms.h"
#include "builder/functions.h"
#include "builder/invoices.h"
#include "builder/pictures.h"
#include "builder/records.h"
#include "builder/screens.h"
#include "builder/seed_stock.h"
#include "builder/slots.h"
#include "rec/dd.h"
#include "rec/report.h"
#include "rec/repvar.h"

namespace fs = std::filesystem;

static std::string edition_of(const std::string& company)
{
    if (company == "haybroker") return "BROKERAGE";
    if (company.starts_with("floral")) return "FLORAL";
    for (const char* const other : {"FLORAL", "SEED", "HAY"})
        if (!cmpbn(company.c_str(), other)) return other;
    return "STANDARD";  // and firms that have steps of their own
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

// "old" are the records of screens and programs that new ones take the place of, by their names.
static void build_screens(u16 dbcur, const std::string& source, const std::map<std::string, DMA>& old = {})
{
    const auto replace = [&](const std::string& name) {
        const auto found = old.find(name);
        if (found == old.end()) return;
        MMD* record = rcredl(dbcur, found->second);
        if (!record) throw refused("somebody holds " + name);
        rcdel(dbcur, record);
    };
    const bool is_library = fs::path(source).filename() == "library";
    std::map<std::string, std::string> screens;
    for (const std::string& screen : texts_of(folders_of(source), "", ".screen"))
        screens[fs::path(screen).filename()] = screen;
    std::string faults;  // of all screens at once
    for (auto& [file_name, screen] : screens) {
        missing_functions = missing_programs = 0;
        try {
            built_screen built = build_screen(screen);
            if (missing_programs) {  // nobody could even leave it
                fremod(built.record);
                continue;
            }
            replace(built.name);
            if (!rcwrtd(dbcur, built.record)) throw refused("cannot write the screen " + built.name);
        } catch (const refused& fault) {
            faults += std::string(fault.what()) + "\n";
        }
    }
    if (!faults.empty()) throw refused(faults);
    if (!is_library) return;
    for (const krt_library* library : all_libraries()) replace(library->name);
    build_programs(dbcur);
}

static std::string company_file(const std::string& source)
{
    std::string file = fs::path(source).filename().string() + ".APL";
    ucl(reinterpret_cast<uchar*>(file.data()));
    return file;
}

static u16 open_company(const std::string& path)
{
    char place[600];
    pf_name(path.c_str(), place, sizeof place);
    u16 dbcur = 0;
    if (!dbopn(place, &dbcur)) throw refused("cannot open " + path);
    set_thread_dbcur(dbcur);
    return dbcur;
}

static u16 create_company(const std::string& path, const std::string& source)
{
    char place[600];
    pf_name(path.c_str(), place, sizeof place);
    if (!krt_create_database(place, edition_of(fs::path(source).filename()).c_str()))
        throw refused("cannot make " + path);
    return open_company(path);
}

static void build_names(u16 dbcur, const std::string& source)
{
    std::vector<std::string> texts;
    for (const std::string& folder : folders_of(source)) texts.push_back(folder + "/dictionary.txt");
    build_dictionary(dbcur, texts);
}

// Forms are compiled with names that are on file. Books in use change as a whole or not at all, so what they will be
// called is written into a company of its own first.
class NewNames
{
public:
    NewNames(const std::string& source, const fs::path& output) : folder_(output / "names.making")
    {
        fs::remove_all(folder_);
        fs::create_directories(folder_);
        database_ = create_company(folder_ / company_file(source), source);
        build_names(database_, source);
        krt_commit();
    }
    ~NewNames()
    {
        dbcls(&database_);
        fs::remove_all(folder_);
    }
    NewNames(const NewNames&) = delete;
    NewNames& operator=(const NewNames&) = delete;
    u16 database() const { return database_; }

private:
    const fs::path folder_;
    u16 database_ = 0;
};

// A report that a user has filed keeps its path, and its place.
static void renew_reports(u16 dbcur, const std::string& source, u16 names, const std::string& output)
{
    std::vector<DMA> old;
    for (const u16 file : {u16(rec::repvar::file), u16(rec::dd::file)})
        for (DMA address = mlfirst(dbcur, file); address; address = mlget(dbcur, address)) {
            const Record record(rcred(dbcur, address));
            const bool is_ours =
                file == rec::repvar::file ||
                (fixget<u16>(record, rec::dd::kind) == rec::dd::k_report && !*fdget(record, rec::report::path, 1));
            if (record && is_ours) old.push_back(address);
        }
    for (const DMA address : old) {
        MMD* record = rcredl(dbcur, address);
        if (!record) throw refused("somebody holds a report");
        rcdel(dbcur, record);
    }
    build_names(dbcur, source);
    build_forms(dbcur, names, folders_of(source));
    build_lists(dbcur, names, folders_of(source), output);
}

// Books outlive the texts of their screens: they get the new ones and keep everything else.
static void renew_screens(const std::string& source, const std::string& output)
{
    Step step;
    const std::string company = fs::path(output) / company_file(source);
    std::optional<NewNames> names;
    if (fs::path(source).filename() != "library") names.emplace(source, output);
    u16 dbcur = open_company(company);
    std::map<std::string, DMA> old;
    for (DMA address = mlfirst(dbcur, rec::dd::file); address; address = mlget(dbcur, address)) {
        const Record record(rcred(dbcur, address));
        if (!record) throw refused("cannot read the screens of " + company);
        const u16 kind = fixget<u16>(record, rec::dd::kind);
        if (kind == rec::dd::k_screen || kind == rec::dd::k_program)
            old[std::string(ctext(fdget(record, rec::dd::name, 1)).line())] = address;
    }
    try {
        build_screens(dbcur, source, old);
        if (names) renew_reports(dbcur, source, names->database(), output);
    } catch (const refused&) {
        krt_rollback();  // all of the new screens or none
        throw;
    }
    if (!krt_commit()) throw refused("cannot write " + company);
    close_database();
    dbcls(&dbcur);
}

static void build_company(const std::string& source, const std::string& output)
{
    Step step;
    const std::string name = fs::path(source).filename();
    // Made aside: whoever uses the old one is not disturbed, and a text that is refused leaves it as it was.
    fs::path making = fs::path(output) / (name + ".making");
    fs::remove_all(making);
    fs::create_directories(making);
    const std::string being_made = making / company_file(source);

    u16 dbcur = create_company(being_made, source);

    build_screens(dbcur, source);
    build_pictures(dbcur, source + "/pictures");
    const std::vector<std::string> folders = folders_of(source);
    build_records(dbcur, folders);
    const std::string edition = edition_of(name);
    if (edition == "SEED") stock_seed(dbcur);
    if (name != "library") {
        build_names(dbcur, source);
        krt_commit();
        build_forms(dbcur, dbcur, folders);
        build_lists(dbcur, dbcur, folders, making);
        krt_commit();
        if (edition != "SEED" && edition != "BROKERAGE") file_invoices(dbcur);  // whose invoices are others
    }
    if (!krt_commit()) throw refused("cannot write " + being_made);
    close_database();
    dbcls(&dbcur);
    for (auto& made : fs::directory_iterator(making)) {
        const fs::path place = fs::path(output) / made.path().filename();
        if (place.extension() != ".R$G" || !is_revised(place)) fs::rename(made, place);
    }
    fs::remove_all(making);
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
    const bool only_screens = count > 1 && !strcmp(arguments[1], "--screens");
    if (only_screens) ++arguments, --count;
    if (count < 2 || arguments[1][0] == '-') {
        fprintf(stderr, "builder [--screens] OUTPUT_FOLDER [company ...]\n");
        return 2;
    }
    GBL* process = KRT_get_global();  // what the host does for screens
    process->heap_handle = HeapCreate(0, 0, 0);
    process->threadID[0] = 0xFFFFFFFF;
    try {
        prepare_process();
        const char* repository = getenv("KAV_SOURCE");
        fs::path texts = fs::path(repository ? repository : ".") / "company";
        if (!fs::exists(texts / "common"))
            throw refused(texts.string() +
                          " has no companies: start this in the project's root, or name that in KAV_SOURCE");
        set_headers_folder((texts.parent_path() / "include/rec").string());
        fs::create_directories(arguments[1]);
        std::vector<std::string> companies(arguments + 2, arguments + count);
        if (companies.empty())
            for (auto& entry : fs::directory_iterator(texts))
                if (entry.is_directory() && entry.path().filename() != "builder" && entry.path().filename() != "common")
                    companies.push_back(entry.path().filename().string());
        for (const std::string& company : companies)
            (only_screens ? renew_screens : build_company)((texts / company).string(),
                                                           fs::absolute(arguments[1]).string());
    } catch (const std::exception& problem) {
        fprintf(stderr, "%s\n", problem.what());
        return 1;
    }
    return 0;
}
