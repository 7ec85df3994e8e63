// Finds filed programs and keeps the compiled ones.
#include "programs.h"
#include "named_records.h"
#include "rec/report.h"

namespace
{

constexpr size_t most_kept = 200;
constexpr u16 first_library = 20;  // companies have lower numbers

struct Kept {
    std::string company, text;
    std::shared_ptr<const program::Program> code;
};
i32 kept_lock;
std::vector<Kept>& kept()  // the newest one is the last
{
    static std::vector<Kept> list;
    return list;
}

DMA find_in(u16 db, ctext name) { return record_named(db, rec::dd::k_report, name); }

std::string text_of_program(MMD* record) { return std::string(ctext(fdget(record, rec::report::program, 0)).whole()); }

std::string company_of(u16 db)
{
    return std::to_string(db) + std::string(ctext(fdget(KRT_get_global()->G_pathnamesMMD, 1, db)).line());
}

std::string name_of(const std::string& path)
{
    std::string name = path.substr(path.find_last_of(":\\/") + 1);
    name.resize(std::min(name.find('.'), name.size()));
    name.erase(std::remove(name.begin(), name.end(), ' '), name.end());
    for (char& c : name) c = char(std::toupper(uchar(c)));
    return name;
}

bool read_text(const std::string& path, std::string& text)
{
    const HANDLE file = open_file(path.c_str(), 0);
    if (file == 0xFFFFFFFF) return false;
    char block[16384];
    i32 size;
    while ((size = read_file(file, block, sizeof block)) > 0) text.append(block, size_t(size));
    CloseHandle(file);
    return size == 0;
}

// As a record keeps it: a line is a line, and no byte ends the text early.
std::string as_field(const std::string& text)
{
    std::string field;
    for (const char c : text)
        if (c == '\n')
            field += '\xFF';
        else if (c && c != '\r' && c != '\xFF')
            field += c;
    while (!field.empty() && field.back() == '\xFF') field.pop_back();
    return field;
}

}  // namespace

Filed find_filed(ctext name)
{
    GBL* gbl = KRT_get_global();
    const u16 current = get_thread_dbcur();
    if (const DMA address = find_in(current, name)) return {current, address};
    for (u16 db = 1; db < db_slots; ++db)
        if (db != current && (db >= first_library || db == gbl->G_kavlib))
            if (const DMA address = find_in(db, name)) return {db, address};
    return {};
}

std::shared_ptr<const program::Program> code_of(const Filed& filed, bool afresh, std::vector<program::Fault>& faults)
{
    const Record record(rcred(filed.database, filed.address));
    if (!record) return nullptr;
    const std::string text = text_of_program(record), company = company_of(get_thread_dbcur());
    {
        LockWord lock(kept_lock);
        const auto same = [&](const Kept& k) { return k.text == text && k.company == company; };
        const auto found = std::find_if(kept().begin(), kept().end(), same);
        if (found != kept().end() && !afresh) return found->code;
        if (found != kept().end()) kept().erase(found);
    }
    const auto code = program::compile(get_thread_dbcur(), text, faults);
    if (!code) return nullptr;
    const auto named = std::const_pointer_cast<program::Program>(code);  // nobody else knows it yet
    named->name = ctext(fdget(record, rec::report::name, 1)).line();
    named->title = ctext(fdget(record, rec::report::title, 1)).line();
    LockWord lock(kept_lock);
    if (kept().size() >= most_kept) kept().erase(kept().begin());
    kept().push_back({company, text, code});
    return code;
}

DMA file_program(const std::string& path, std::vector<program::Fault>& faults)
{
    std::string text;
    if (!read_text(path, text)) {
        faults.push_back({0, path, "The file can't be read."});
        return 0;
    }
    const u16 db = get_thread_dbcur();
    if (!program::compile(db, text, faults)) return 0;
    const std::string name = name_of(path);
    const DMA old = find_in(db, name.c_str());
    MMD* record = old ? rcredl(db, old) : rcalc(db, rec::report::file);
    if (record) {
        fdput(record, rec::report::name, 1, name.c_str());
        fdput(record, rec::report::name, 4, "RG REPORT");
        if (!*fdget(record, rec::report::title, 1)) fdputf(record, rec::report::title, 1, name.c_str());
        fdput(record, rec::report::program, 0, as_field(text).c_str());
        fdputf(record, rec::report::path, 1, path.c_str());
        fixput<u16>(record, rec::dd::kind, rec::dd::k_report);
        if (const DMA filed = rcwrtd(db, record)) return filed;
    }
    faults.push_back({0, name, old ? "Somebody else holds the report." : "The report can't be written."});
    return 0;
}

std::string told_faults(const std::vector<program::Fault>& faults)
{
    std::string told;
    for (const program::Fault& fault : faults) {
        if (!told.empty()) told += '\xFE';
        if (fault.line) told += "Line " + std::to_string(fault.line) + ": ";
        told += fault.reason;
        if (told.size() > 600) return told + "\xFE...";
    }
    return told;
}
