// Reads the records of a played company.
#include "books.h"
#include "../../company/builder/slots.h"
#include "../../company/builder/source.h"
#include "rec/doc.h"
#include "rec/ee.h"
#include "rec/gj.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/name.h"
#include "rec/pi.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"
#include "rec/tj.h"
#include <filesystem>
#include "system.h"

Books::~Books() { close(); }

void Books::open(const std::string& file)
{
    if (database_) return;
    set_headers_folder(source_folder() + "/include/rec");
    char name[600];
    pf_name(file.c_str(), name, sizeof name);
    if (!dbopn(name, &database_)) throw Miss{file, "it cannot be opened"};
    set_thread_dbcur(database_);
}

void Books::close()
{
    if (database_) dbcls(&database_);
    database_ = 0;
}

void Books::forget()
{
    close();
    audit_.reset();
}

// Fills the first column of the key from what a person would write.
static void fill_key(const IXD& index, const std::string& text, uchar* key)
{
    uchar* place = key + index.place[0];
    const u16 length = index.length[0];
    switch (index.type[0]) {
        case COLUMN_TEXT:
            return keytext(text.c_str(), place, length);
        case COLUMN_DATE: {
            const u16 day = dttos(text.c_str());
            return cpbuf(&day, place, sizeof day);
        }
        default: {
            const i64 number = std::atoll(text.c_str());
            cpbuf(&number, place, std::min<int>(length, sizeof number));
        }
    }
}

static std::string layout_name(std::string file)
{
    for (char& c : file) c = char(std::tolower(uchar(c)));
    std::erase(file, ' ');
    const std::string edition(krt_edition(0).line());
    const std::string begins = edition == "SEED"        ? "seed_"
                               : edition == "HAY"       ? "hay_"
                               : edition == "BROKERAGE" ? "broker_"
                                                        : "";
    if (!begins.empty() && std::filesystem::exists(source_folder() + "/include/rec/" + begins + file + ".h"))
        return begins + file;
    const std::pair<const char*, const char*> own[] = {{"SEED ar", "seed_customer"},
                                                       {"SEED inventory", "variety"},
                                                       {"SEED contract", "pcontract"},
                                                       {"BROKERAGE stack", "bstack"},
                                                       {"BROKERAGE haycontract", "hay_contract"}};
    for (const auto& [known, layout] : own)
        if (edition + " " + file == known) return layout;
    if (std::filesystem::exists(source_folder() + "/include/rec/item_" + file + ".h")) return "item_" + file;
    return file == "inventory" ? "inv" : file == "invaux" ? "aux" : file == "timeticket" ? "tt" : file;
}

DMA Books::find(const std::string& file, const std::string& key)
{
    const u16 number = dadfil(database_, file.c_str());
    if (!number) throw Miss{"a file " + file, "the company has none"};
    const Record index(ixopen(database_, number, 1));
    uchar wanted[300] = {};
    fill_key(*reinterpret_cast<const IXD*>(index->MMD_buf), key, wanted);
    if (const DMA found = ixexac(database_, index, wanted)) return found;

    // People know customers, vendors and employees by the ID of their name.
    for (const auto& [part, link] :
         {std::pair{"AR", rec::name::customer}, {"AP", rec::name::vendor}, {"EMP", rec::name::employee}})
        if (file == part) {
            const Record name(rcred(database_, find("NAME", key)));
            return name ? rlget(name, u16(link), 1) : 0;
        }
    return 0;
}

std::string Books::value(const std::string& file, const std::string& key, const std::string& slot_name)
{
    krt_end_read();
    const Record record(rcred(database_, find(file, key)));
    if (!record) throw Miss{file + " " + key, "there is no such record"};

    const size_t dot = slot_name.find('.');
    const u16 line = dot == slot_name.npos ? 1 : u16(std::atoi(slot_name.c_str() + dot + 1));
    const record_layout& layout = layout_of(layout_name(file));
    const auto found = layout.slots.find(slot_name.substr(0, dot));
    if (found == layout.slots.end()) throw Miss{"a slot " + slot_name + " of " + file, "there is none of that name"};
    const slot& at = found->second;
    if (at.kind == slot::relation) return std::to_string(rlget(record, u16(at.number), line));
    if (at.kind == slot::field) return std::string(ctext(fdget(record, at.number, line)).line());
    i64 value = 0;
    cpbuf(fdget(record, at.number, u16(at.width)), &value, std::min(at.width, 8));
    const int unused = (8 - at.width) * 8;  // fixed values are signed from 4 bytes on
    if (at.width >= 4 && at.width < 8) value = value << unused >> unused;
    return std::to_string(value);
}

// The bits of a slot which tell how often a document was filed, when for the first time, or where another one lies.
static int marks_in(const std::string& record, int slot)
{
    constexpr int all = 0xff, again = rec::doc::f_refiled;
    static const std::map<std::pair<int, int>, int> marks = {
        {{rec::si::file, rec::item_si::status + 1}, again},
        {{rec::si::file, rec::item_si::order_date}, all},
        {{rec::si::file, rec::item_si::order_date + 1}, all},
        {{rec::pi::file, rec::pi::status + 1}, again},
        {{rec::so::file, rec::item_so::status + 1}, again | rec::item_so::f_backordered},
        {{rec::so::file, rec::seed_so::status + 1}, again},
        {{rec::po::file, rec::item_po::status + 1}, again},
        {{rec::po::file, rec::seed_po::codes}, all},
        {{rec::gj::file, rec::gj::status + 1}, again},
        {{rec::process::file, rec::process::status + 1}, again},
        {{rec::process::file, rec::process::came_as}, all},
        {{rec::so::file, rec::item_so::drawn}, all},
        {{rec::po::file, rec::seed_po::drawn}, all},
        {{rec::po::file, rec::seed_po::drawers}, all}};
    const auto found = marks.find({std::atoi(record.c_str()), slot});
    return found == marks.end() ? 0 : found->second;
}

std::vector<std::string> Books::all(bool are_corrected)
{
    krt_end_read();
    std::map<DMA, std::string> names;  // wherever they lie
    for (u16 file = 3; file < 120; ++file)
        for (DMA at = file == rec::ee::file ? 0 : mlfirst(database_, file), n = 1; at; at = mlget(database_, at), ++n)
            names[at] = std::to_string(file) + "#" + std::to_string(n);
    const std::string entries = std::to_string(rec::tj::file) + "#";
    std::map<std::string, i64> sums;
    std::vector<std::string> all;
    for (const auto& [address, name] : names) {
        const Record record(rcred(database_, address));
        if (are_corrected && name.starts_with(entries)) {
            if (fixget<u16>(record, rec::tj::flags) & rec::tj::f_void) continue;
            for (u16 line = 1; line <= fdlin(record, rec::tj::amount); ++line) {
                std::string about = "on " + std::to_string(fixget<u16>(record, rec::tj::date)) + " for " +
                                    names[rlget(record, rec::tj::name, 1)] + ":";
                for (const int link : {rec::tj::account, rec::tj::job})
                    about += " " + names[rlget(record, u16(link), line)];
                sums[about] += s8btd(fdget(record, rec::tj::amount, line));
            }
            continue;
        }
        const auto add = [&](const char* kind, int slot, const std::string& what) {
            all.push_back(name + " " + kind + " " + std::to_string(slot) + ": " + what);
        };
        for (int field = 1; field <= 160; ++field)
            if (const std::string text(ctext(fdget(record, field, 0)).whole()); !text.empty() && !marks_in(name, field))
                add("field", field, text);
        for (u16 relation = 1; relation <= 70; ++relation) {
            std::string links;
            for (u16 line = 1; line <= rllin(record, relation); ++line)
                links += names[rlget(record, relation, line)] + " ";
            if (!links.empty() && !(are_corrected && links.starts_with(entries))) add("relation", relation, links);
        }
        for (int place = 1; place <= 120; ++place)
            if (const int byte = *fdget(record, -place, 1) & ~marks_in(name, -place))
                add("byte", place, std::to_string(byte));
    }
    for (const auto& [about, cents] : sums)
        if (cents) all.push_back(about + " " + std::to_string(cents));
    return all;
}

void Books::remember(const std::string& delivered)
{
    close();
    open(delivered);
    audit_.emplace();
    close();
}

std::string Books::unbalanced() const { return audit_->fault(Audit::Numbers::typed); }
