// Open companies: their numbers, and what GBL knows of them.
#include "../record/databases.h"
#include "datastore.h"
#include <cstdlib>

using namespace books;

namespace
{

constexpr u16 last_company = 22, lookup_database = 23, library = 25;

i32 opening;                 // one database is opened or closed at a time
u32 opened[db_slots];        // how often
std::string scratch_folder;  // of the lookup database; gone with the process

struct Opened {  // by open_database
    PWS* pws;
    u16 number;
};
std::vector<Opened> by_path;  // under `opening`

std::string shown_name(const std::string& path)
{
    char name[260];
    return pf_name(path.c_str(), name, sizeof name) ? name : path;
}

std::string real_path(ctext name, bool create = false)
{
    char path[4096];
    if (!pf_path(name, create, path, sizeof path)) return {};
    if (char* real = realpath(path, nullptr)) {
        std::string found(real);
        std::free(real);
        return found;
    }
    return create ? path : std::string();
}

u16 number_of(const std::string& path)
{
    for (u16 number = 1; number < db_slots; ++number)
        if (opened[number] && company_path(number) == path) return number;
    return 0;
}

void count_databases()
{
    GBL* global = KRT_get_global();
    u16 count = 0, companies = 0;
    for (u16 number = 1; number < db_slots; ++number) {
        if (!opened[number]) continue;
        global->db_number[++count] = number;
        companies = u16(companies + (number <= last_company));
    }
    for (++count; count < db_slots; ++count) global->db_number[count] = 0;
    global->G_dbother = companies ? u16(companies - 1) : 0;
}

void first_company(u16 number, const std::string& path)
{
    GBL* global = KRT_get_global();
    const std::string name = shown_name(path);
    const size_t folder = name.find_last_of("\\:") + 1;
    global->G_dbacc = global->G_dbapl = number;
    cpn(name.substr(0, folder).c_str(), global->G_dbpath, sizeof global->G_dbpath - 1);
    cpn(name.substr(folder).c_str(), global->G_dbname, sizeof global->G_dbname - 1);
}

void publish(u16 number, const std::string& path)
{
    GBL* global = KRT_get_global();
    fill_files(number, true);
    fill_indexes(number);
    if (!global->G_pathnamesMMD) {
        global->G_pathnamesMMD = new_record(nullptr, 0, nullptr);
        global->G_pathnamesMMD->MMD_core->lasting = true;
    }
    fdput(global->G_pathnamesMMD, 1, number, shown_name(path).c_str());
    if (number == library) global->G_kavlib = number;
    if (!global->G_dbacc && number <= last_company) first_company(number, path);
    count_databases();
}

// Under `opening`, so what went wrong is told by the caller: the box waits for a key, and others go on meanwhile.
u16 open_as(const std::string& path, u16 number, std::string& why)
{
    if (const u16 known = number_of(path)) {
        ++opened[known];
        return known;
    }
    for (u16 free = 1; !number && free <= last_company; ++free)
        if (!opened[free]) number = free;
    why = "too many companies are open";
    if (!number || number >= db_slots || opened[number] || !open_company(number, path, why)) return 0;
    opened[number] = 1;
    publish(number, path);
    return number;
}

void close(u16 number)
{
    if (!opened[number] || --opened[number]) return;
    GBL* global = KRT_get_global();
    forget_indexes(number);
    fill_files(number, false);
    end_connections();  // last: the two above read the file once more, and only the last one to close it tidies up
    close_company(number);
    fdput(global->G_pathnamesMMD, 1, number, "");
    if (global->G_dbacc == number) global->G_dbacc = 0;
    if (global->G_dbapl == number) global->G_dbapl = 0;
    if (global->G_kavlib == number) global->G_kavlib = 0;
    count_databases();
}

thread_local std::string last_failure;

u16 refuse(const std::string& text)
{
    last_failure = text;
    message(MSGF_ERROR | MSGF_LOG, text.c_str());
    return 0;
}

const char* const edition_names[] = {"STANDARD", "FLORAL", "SEED", "HAY", "BROKERAGE", ""};

}  // namespace

// What is not on this computer may be on the server.
static std::string copy_from_server(const std::string& name, std::string& why)
{
    const std::string path = real_path(name.c_str(), true);
    return !path.empty() && follow_server(path, why) ? real_path(name.c_str()) : std::string();
}

u16 krt_open_database(ctext name, u16 number)
{
    std::string path = real_path(name), why;
    std::string typed(name.line());
    if (path.empty() && typed.find('.', typed.find_last_of("\\/:") + 1) == typed.npos)
        path = real_path((typed += ".APL").c_str());
    if (path.empty()) path = copy_from_server(typed, why);
    if (path.empty())
        return refuse("Company file " + std::string(name.line()) + " not found." +
                      (why.empty() ? "" : " The server says: " + why + "."));
    u16 known;
    {
        LockWord guard(opening);
        known = open_as(path, number, why);
    }
    return known ? known : refuse("The company file " + shown_name(path) + " cannot be opened: " + why + ".");
}

ctext krt_open_failure() { return last_failure.c_str(); }

u16 dbopn(ctext path, u16* dbcur)
{
    const u16 number = krt_open_database(path, 0);
    if (dbcur) *dbcur = number;
    return number != 0;
}

u16 dbcls(u16* dbcur)
{
    if (!dbcur || !*dbcur || *dbcur >= db_slots) return 0;
    krt_commit();
    LockWord guard(opening);
    close(*dbcur);
    *dbcur = 0;
    return 1;
}

void krt_close_databases()
{
    LockWord guard(opening);
    for (u16 number = 1; number < db_slots; ++number)
        while (opened[number]) close(number);  // whoever had it open, too
}

u16 open_database(ctext path, ctext password)
{
    const u16 number = krt_open_database(path, 0);
    if (!number) return 0;
    const std::string kept = read_meta(number, "password"), typed(password.line());
    const bool right = kept.empty() || pf_password_ok(typed == "0" ? "" : typed.c_str(), kept.c_str());
    {
        LockWord guard(opening);
        if (right)
            by_path.push_back({krt_pws(), number});
        else
            close(number);
    }
    if (!right) {
        message(MSGF_ERROR, "That is not the password of this company.");
        return 0;
    }
    set_current_database(number);
    return number;
}

void close_all_databases()
{
    PWS* pws = krt_pws();
    krt_commit();
    {
        LockWord guard(opening);
        std::erase_if(by_path, [&](const Opened& database) {
            if (database.pws != pws) return false;
            close(database.number);
            return true;
        });
    }
    set_current_database(pws ? pws->G_dbapl : 0);
}

void close_database()
{
    krt_commit();
    end_connections();
}

u16 get_thread_dbcur() { return current_database(); }
void set_thread_dbcur(u16 dbcur) { set_current_database(dbcur); }

u16 krt_create_database(ctext name, ctext edition)
{
    const std::string wanted(edition.line());
    u16 number = 0;
    while (number < lookup && cmpbn(edition_names[number], wanted.c_str())) ++number;
    const std::string path = real_path(name, true);
    std::string why = "there is no such edition or folder";
    if (number == lookup || path.empty() || !make_company(path, Edition(number), why)) {
        const std::string text = "The company file " + std::string(name.line()) + " cannot be made: " + why + ".";
        message(MSGF_ERROR | MSGF_LOG, text.c_str());
        return 0;
    }
    return 1;
}

ctext krt_edition(u16 dbcur)
{
    const u16 edition = edition_of(dbcur);
    return edition_names[edition < lookup ? edition : u16(lookup)];
}

// The lookup database lives as long as the process.
void kavdad(u16 dbcur)
{
    if (dbcur != lookup_database) return;
    LockWord guard(opening);
    if (opened[lookup_database]) return;
    char folder[] = "/tmp/kavrenXXXXXX";
    if (!mkdtemp(folder)) return;
    scratch_folder = folder;
    const std::string path = scratch_folder + "/LOOKUP.APL";
    std::string why;
    if (make_company(path, lookup, why)) open_as(path, lookup_database, why);
}

static void remove_scratch() __attribute__((destructor));
static void remove_scratch()
{
    if (scratch_folder.empty()) return;
    for (const char* name : {"/LOOKUP.APL", "/LOOKUP.APL-wal", "/LOOKUP.APL-shm", "/LOOKUP.locks"})
        std::remove((scratch_folder + name).c_str());
    std::remove(scratch_folder.c_str());
}

u16 krt_set_password(u16 dbcur, ctext password)
{
    char kept[200] = {};
    const std::string typed(password.line());
    if (!typed.empty() && !pf_password_hash(typed.c_str(), kept, sizeof kept)) return 0;
    return write_meta(resolve(dbcur), "password", kept);
}

void ini_G_datastore()
{
    PWS* pws = krt_pws();
    if (pws && !pws->dbs)
        pws->dbs =
            static_cast<datastore_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(datastore_static)));
}
