// What a warehouse tells becomes documents of the plant: what it received comes into stock, what it shipped is promised.
#include <array>
#include <map>
#include <set>
#include "partnerfeed.h"
#include "../../document/making.h"
#include "../../trade/goods.h"
#include "../../trade/seed/came_before.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/deliveries.h"
#include "../../trade/seed/later_costs.h"
#include "../../trade/seed/seed_lines.h"
#include "../../trade/seed/varieties.h"
#include "company_files.h"
#include "plain_text.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/variety.h"
#include "walk.h"
#include "warehouse.h"

namespace partnerfeed
{

using namespace document;
namespace ps = rec::process;
namespace gj = rec::seed_gj;

namespace
{

struct Found {
    Seed seed;
    std::string place;  // in the lot: its package, and where it lies
    i64 quantity;
    const Shipped* line;  // of the file
};

struct Accounts {
    GL stock, cost, income, clearing;  // of the company
};

Accounts accounts_of(u16 dbcur)
{
    const Record company(rcone(dbcur, rec::one::company));
    using namespace rec::company;
    return {company_account(company, l_inventory), company_account(company, l_cost_of_goods),
            company_account(company, l_income), company_account(company, l_clearing)};
}

DMA variety_numbered(u16 dbcur, const std::string& number)
{
    return find_text(dbcur, gbl->invix1[dbcur], number.c_str());
}

DMA lot_numbered(u16 dbcur, DMA variety, const std::string& number)
{
    const DMA master = variety ? seed::master_of(dbcur, variety) : 0;
    return master ? numbered_within(dbcur, gbl->lotix1[dbcur], number.c_str(), master) : 0;
}

// ---- A document and its twin in the journal

class Document
{
public:
    Document(u16 dbcur, const Accounts& accounts, const char* words, const char* codes, const std::string& mark)
        : dbcur_(dbcur),
          accounts_(accounts),
          process_(dbcur, places::processes),
          in_journal_(dbcur, places::journal_documents, process_.write()),
          step_(dbcur)
    {
        MMD* const process = process_.record();
        fdput(process, ps::codes, 1, codes);
        fdput(process, ps::description, 1, words);
        fixput<u16>(process, ps::date, gbl->G_sys_date);
        MMD* const journal = in_journal_.record();
        fdput(journal, gj::description, 1, words);
        fdput(journal, gj::file_mark, 1, mark.c_str());
        fixput<u16>(journal, gj::status, gj::f_transfer);
    }

    template <class Line>
    void remember(const Line& line);  // of the file
    bool add_received(const Seed& seed, const Received& row);
    void add_shipped(const Found& one);
    // All lines at once: what a place lacks isn't taken from the one above it while its own seed stands below.
    bool move_received() { return step_.write(true); }
    bool keep(const std::string& wished,
              seed::LaterCosts* later = nullptr);  // the caller commits, and gives all back when it fails
    std::string number() const { return process_.number(); }
    MMD* process() const { return process_.record(); }

private:
    void add_to_journal(const Seed& seed, i64 quantity, const std::string& unit, const std::string& package);
    GL account_of(const Seed& seed) const
    {
        const GL own = own_account_of(dbcur_, seed, SeedAccount::stock);
        return own.gl ? own : accounts_.stock;
    }
    void put_account(u16 relation, const GL& account)
    {
        rlput(process_.record(), relation, line_, account.gl);
        rlput(process_.record(), u16(relation + 1), line_, account.pc1);
    }

    const u16 dbcur_;
    const Accounts& accounts_;
    Making process_, in_journal_;
    JournalMap map_;
    SeedStep step_;
    std::vector<SeedMove> received_, shipped_;
    u16 line_ = 0;
};

void Document::add_to_journal(const Seed& seed, i64 quantity, const std::string& unit, const std::string& package)
{
    MMD* const journal = in_journal_.record();
    const u16 row = u16(2 * line_ - 1);
    rlput(journal, gj::variety, row, seed.variety);
    rlput(journal, gj::lot, row, seed.lot);
    fdput(journal, gj::quantity, row, std::to_string(quantity).c_str());
    fdput(journal, gj::unit, row, unit.c_str());
    fdput(journal, gj::package, row, package.c_str());
    const GL stock = account_of(seed);  // stands first where seed comes, and second where it leaves
    map_.add(journal, gj::entry, row, 0, quantity < 0 ? accounts_.clearing : stock);
    map_.add(journal, gj::entry, u16(row + 1), 0, quantity < 0 ? stock : accounts_.clearing);
}

template <class Line>
void Document::remember(const Line& line)
{
    MMD* const journal = in_journal_.record();
    const std::string marks = mark_of_line(line) + "/" + mark_of_load(line);
    fdput(journal, gj::file_mark, u16(fdlin(journal, gj::file_mark) + 1), marks.c_str());
}

// Nobody knows yet what it costs.
bool Document::add_received(const Seed& seed, const Received& row)
{
    MMD* const process = process_.record();
    const i64 quantity = row.quantity;
    const std::string& said = row.package;
    const Measure in = said.empty() ? measure_of(seed) : Measure{'U', said};
    const std::string unit(1, char(in.unit)), &package = in.package;
    ++line_;
    fdput(process, ps::out_quantity, line_, std::to_string(quantity).c_str());
    fdput(process, ps::out_unit, line_, unit.c_str());
    fdput(process, ps::out_package, line_, package.c_str());
    rlput(process, ps::out_variety, line_, seed.variety);
    rlput(process, ps::out_lot, line_, seed.lot);
    put_account(ps::out_inventory, account_of(seed));
    put_account(ps::out_offset, accounts_.clearing);
    add_to_journal(seed, quantity, unit, package);
    SeedMove move{.seed = seed, .quantity = quantity, .measure = in, .posted = 0};
    const bool moves = step_.move(move);
    received_.push_back(move);
    return moves;
}

// It stays in stock until its invoice is written.
void Document::add_shipped(const Found& one)
{
    MMD* const process = process_.record();
    ++line_;
    fdput(process, ps::in_quantity, line_, std::to_string(one.quantity).c_str());
    const i64 cost = unit_cost_of(one.seed, {'U', one.place});
    fdput(process, ps::in_cost, line_, cost ? std::to_string(cost).c_str() : "");
    fdput(process, ps::in_unit, line_, "U");
    fdput(process, ps::in_package, line_, one.place.c_str());
    fdput(process, ps::in_codes, line_, "CMT");
    rlput(process, ps::in_variety, line_, one.seed.variety);
    rlput(process, ps::in_lot, line_, one.seed.lot);
    put_account(ps::in_offset, accounts_.clearing);
    put_account(ps::in_inventory, account_of(one.seed));
    add_to_journal(one.seed, -one.quantity, "U", one.place);
    shipped_.push_back({.seed = one.seed});
}

bool Document::keep(const std::string& wished, seed::LaterCosts* later)
{
    MMD *const process = process_.record(), *const journal = in_journal_.record();
    store_seed(process, seed_made, received_);
    store_seed(process, seed_used, shipped_);
    const DMA own = process_.address();
    if (!in_journal_.post(map_, {dbcur_, gbl->G_sys_date, TJ_JOURNAL, 0, 0})) return false;
    rlput(process, ps::gj, 1, journal->MMD_RCD->RCD_mlDMA);
    if (!process_.keep(wished.c_str()) || !in_journal_.keep(process_.number().c_str())) return false;
    if (later && !(later->settle(process) && process_.write())) return false;
    for (const SeedMove& line : received_)
        if (!seed::in_history(dbcur_, line.seed.lot, own, gbl->G_sys_date, "/" + process_.number(), true)) return false;
    return seed::list_promised(dbcur_, nullptr, process, own);
}

// ---- A file is known by what it says: each of its documents bears its mark, and below that those of its lines

std::string part_of_file(const std::string& mark, size_t part) { return mark + ":" + std::to_string(part); }

// The whole file, or a part of it.
bool is_of_file(const std::string& its, const std::string& mark) { return its == mark || its.starts_with(mark + ":"); }

struct OfFile {  // a document that is not void
    std::string number, mark;
    struct Line {
        std::string mark, load;
    };
    std::vector<Line> lines;
};

// Those of this file, and others with one of its lines. Their lots may have got other numbers and varieties since.
template <class Line>
std::vector<OfFile> made_of_files(u16 dbcur, std::span<const Line> rows, const std::string& file)
{
    std::set<std::string> marks{file.substr(0, file.find(':'))};
    for (const Line& row : rows)
        if (!row.variety.empty()) marks.insert({mark_of_line(row), mark_of_load(row)});
    std::vector<OfFile> all;
    std::set<DMA> seen;
    for (const std::string& mark : marks) {
        for (Walk documents(dbcur, gbl->gjix4[dbcur], mark.c_str()); const DMA address : documents) {
            const Record journal(seen.insert(address).second ? rcredf(dbcur, address, gj::file) : nullptr);
            if (!journal || fixget<u16>(journal, gj::status) & gj::f_void) continue;
            OfFile& one = all.emplace_back(text_in(journal, gj::number), text_in(journal, gj::file_mark));
            for (u16 line = 2; line <= fdlin(journal, gj::file_mark); ++line) {
                const std::string marks_there = text_in(journal, gj::file_mark, line);
                const size_t slash = std::min(marks_there.find('/'), marks_there.size());
                one.lines.push_back(
                    {marks_there.substr(0, slash), marks_there.substr(std::min(slash + 1, marks_there.size()))});
            }
        }
    }
    return all;
}

std::string listed(const std::set<std::string>& numbers)  // "P8006, P8007"
{
    std::string all;
    for (const std::string& number : numbers) all += (all.empty() ? "" : ", ") + number;
    return all;
}

std::set<std::string> taken_as(std::span<const OfFile> made, const std::string& mark)
{
    std::set<std::string> numbers;
    for (const OfFile& one : made)
        if (is_of_file(one.mark, mark)) numbers.insert(one.number);
    return numbers;
}

// Two trucks with the same seed have files that say the same: only the clerk knows whether it is the one that he has read.
// Where nobody can answer it is.
bool is_another_load(const char* done, const std::set<std::string>& before)
{
    const std::string text =
        "?This was " + std::string(done) + " already, as " + listed(before) + ".\rIs this the file of another load";
    return noyes(MSGF_BOX | MSGF_QUESTION, text.c_str()) & 0xFF;
}

// Lines that came with another file: with this one, say, when it had broken off on its way. Those that said another
// quantity there may have been corrected since.
class KnownLines
{
public:
    template <class Line>
    KnownLines(std::span<const OfFile> made, std::span<const Line> rows, const std::string& file)
    {
        std::vector<std::pair<OfFile::Line, const OfFile*>> came;
        for (const OfFile& one : made)
            for (const OfFile::Line& line : one.lines)
                if (!is_of_file(one.mark, file)) came.emplace_back(line, &one);
        const auto find = [&](Some& found, std::string OfFile::Line::*which, auto mark_of_it) {
            for (const Line& row : rows) {
                if (row.variety.empty() || same_.lines.contains(row.line)) continue;
                const std::string mark = mark_of_it(row);
                const auto its = std::ranges::find_if(came, [&](auto& one) { return one.first.*which == mark; });
                if (its == came.end()) continue;
                found.lines.insert(row.line);
                found.documents.insert(its->second->number);
                came.erase(its);  // two loads that are alike are two lines
            }
        };
        find(same_, &OfFile::Line::mark, [](const Line& row) { return mark_of_line(row); });
        find(changed_, &OfFile::Line::load, [](const Line& row) { return mark_of_load(row); });
    }
    bool contains(const Row& row) const { return same_.lines.contains(row.line); }
    bool empty() const { return same_.lines.empty(); }
    std::string told(const char* done) const { return told(same_, done, " already"); }
    bool has_changed() const { return !changed_.lines.empty(); }
    std::string told_changed(const char* done) const
    {
        return told(changed_, done, changed_.lines.size() == 1 ? " with another quantity" : " with other quantities");
    }

private:
    struct Some {
        std::set<u32> lines;
        std::set<std::string> documents;
    };
    // "2 lines of this file were taken in already, as P8005"
    static std::string told(const Some& some, const char* done, const char* how)
    {
        return std::to_string(some.lines.size()) +
               (some.lines.size() == 1 ? " line of this file was " : " lines of this file were ") + done + how +
               ", as " + listed(some.documents);
    }

    Some same_, changed_;
};

// A file that corrects another one takes its place, and another load comes on top: only the clerk knows which it is.
bool is_refused_as_changed(const KnownLines& known, const char* done, const char* question)
{
    if (!known.has_changed()) return false;
    const std::string told = known.told_changed(done);
    if (user_agrees(("?" + told + question).c_str())) return false;
    tell({told + ". Nothing was " + done + " now. If this file corrects that, void that first, and read it again."});
    return true;
}

// ---- Receiving

const char* crop_of(const std::string& letter)
{
    constexpr std::pair<char, const char*> crops[] = {
        {'A', "Alfalfa"}, {'B', "Soybeans"}, {'C', "Corn"}, {'S', "Sorghum"}};
    for (const auto& [sign, name] : crops)
        if (letter.starts_with(sign)) return name;
    return "";
}

DMA make_variety(u16 dbcur, const Received& row, const Accounts& accounts)
{
    using namespace rec::variety;
    const Record made(rcalc(dbcur, gbl->invfile[dbcur]));
    fdput(made, number, 1, row.variety.c_str());
    fdput(made, rec::variety::kind, 1, crop_of(row[1]));
    fdput(made, name, 1, row[6].c_str());
    if (!row[28].empty()) fdput(made, name, 2, row[28].c_str());
    fdput(made, package2, 1, row.package.c_str());
    fixput<u16>(made, unit, unit_word('U'));
    u16 line = 0;
    for (const GL& one : {accounts.stock, accounts.cost, accounts.income}) {
        rlput(made, account, ++line, one.gl);
        rlput(made, pc1, line, one.pc1);
    }
    return rcwrt(dbcur, made);
}

std::string test_date(const std::string& text)
{
    const u16 day = dttos(text.c_str());
    return day ? std::string(ctext(stodt2000(day)).line()) : "";
}

DMA make_lot(u16 dbcur, DMA variety, const Received& row)
{
    using namespace rec::lot;
    const Record made(rcalc(dbcur, gbl->lotfile[dbcur]));
    bool is_number = false;
    const i64 germinates = decimal_in(row[32], is_number);
    uchar marks[100] = "";
    if (row[41].starts_with('C')) SetFlagString(marks, sizeof marks, "CRT");
    if (!row[42].empty() && !seed::says_none(row[42])) {
        SetFlagString(marks, sizeof marks, "TRT");
        fdput(made, treatment, 1, row[42].c_str());
    }
    const std::pair<int, std::string> texts[] = {
        {number, row.lot},
        {package, row.package},
        {t_rs, row[29]},
        {germination, is_number ? std::to_string(share(germinates, 1, 100)) : ""},
        {germ_date, test_date(row[33])},
        {t_od, row[40]},
        {codes, reinterpret_cast<char*>(marks)}};
    for (const auto& [field, text] : texts)
        if (!text.empty()) fdput(made, field, 1, text.c_str());
    fixput<u16>(made, unit, unit_word('U'));
    const DMA master = seed::master_of(dbcur, variety);
    rlput(made, rec::lot::variety, 1, master);
    const DMA lot = rcwrt(dbcur, made);
    return lot && list_in(dbcur, master, rec::variety::lots, lot, true, true) ? lot : 0;
}

// Who works with it is named in the box that tells what became of the file: one of its own would be hidden by that.
template <class Row>
bool hold_seed(Touched& touched, u16 dbcur, std::span<const Row> rows, std::vector<std::string>& remarks,
               std::span<const seed::Waiting> bills = {})
{
    const auto named = [&](Touched& t) {
        for (const Row& row : rows) {
            const DMA variety = variety_numbered(dbcur, row.variety);
            if (!variety) continue;
            t.address(seed::master_of(dbcur, variety));
            t.address(lot_numbered(dbcur, variety, row.lot));
        }
        for (const seed::Waiting& one : bills) t.address(one.bill);
    };
    if (touched.hold(dbcur, named, {}, false)) return true;
    remarks.push_back("User " + std::string(ctext(krt_locked_by()).line()) + " is changing seed that the file names.");
    return false;
}

struct Part {  // of a file
    std::vector<Received> rows;
    std::string mark;
    std::set<std::string> before = {};       // documents that have brought it, or a load like it
    bool comes = true;                       // now
    std::vector<seed::Waiting> billed = {};  // lines of bills that wait for its seed
};

SeedMove load_of(u16 dbcur, const Received& row)
{
    const DMA variety = variety_numbered(dbcur, row.variety);
    return {.seed = {variety, lot_numbered(dbcur, variety, row.lot)},
            .quantity = row.quantity,
            .measure = row.package.empty() ? Measure() : Measure{'U', row.package}};
}

// Up to 50 lines, with the varieties and lots that nobody had yet: all of it, or nothing.
bool receive(u16 dbcur, const Part& part, const Accounts& accounts, std::vector<std::string>& remarks)
{
    const std::span<const Received> rows = part.rows;
    if (rows.empty()) return true;
    Touched touched;
    if (!hold_seed(touched, dbcur, rows, remarks, part.billed)) return false;
    const NumberingLock one_by_one(dbcur, gbl->gjfile[dbcur]);  // another station may read the same file
    const std::set<std::string> before = taken_as(made_of_files(dbcur, rows, part.mark), part.mark);
    if (!part.comes || before != part.before) {
        remarks.push_back("This was taken in already, as " + listed(before) + ", and not again.");
        return true;
    }
    std::vector<SeedMove> loads;
    for (const Received& row : rows) loads.push_back(load_of(dbcur, row));
    Document document(dbcur, accounts, "Receiver", "6", part.mark);
    seed::LaterCosts later(dbcur, document.process(), nullptr, loads);
    std::set<std::string> made;  // lots: one may be there by another number
    for (const Received& row : rows) {
        DMA variety = variety_numbered(dbcur, row.variety);
        if (!variety) variety = make_variety(dbcur, row, accounts);
        DMA lot = lot_numbered(dbcur, variety, row.lot);
        if (variety && !lot) {
            lot = make_lot(dbcur, variety, row);
            made.insert(row.variety + "." + row.lot);
        }
        if (!lot || !document.add_received({variety, lot}, row)) return false;
        document.remember(row);
    }
    if (!document.move_received() || !document.keep("", &later) ||
        !seed::name_receiver(dbcur, part.billed, document.number()) || !commits()) {
        krt_rollback();
        return false;
    }
    remarks.push_back("Receiver " + document.number() + ": " + std::to_string(rows.size()) +
                      (rows.size() == 1 ? " line" : " lines") +
                      (made.empty() ? "" : (made.size() == 1 ? ", new lot " : ", new lots ") + seed::named(made)));
    return true;
}

// A file that had broken off goes on where it did. False: it is one that was taken in.
bool choose_parts(std::vector<Part>& parts)
{
    size_t most = 0;
    std::set<std::string> before;
    for (const Part& part : parts) {
        most = std::max(most, part.before.size());
        before.insert(part.before.begin(), part.before.end());
    }
    const auto came = [most](const Part& part) { return part.before.size() == most; };
    if (!most) return true;
    if (std::ranges::all_of(parts, came)) return is_another_load("taken in", before);
    for (Part& part : parts) part.comes = !came(part);
    return true;
}

bool means_a_bag(const std::string& package)
{
    constexpr std::string_view words[] = {"BAG", "BAGS", "BG", "BGS", "SACK", "SACKS", "UNIT", "UNITS"};
    return std::ranges::count(words, seed::squeezed(package));
}

// A word like "BAG" is what a warehouse calls the bags that the lot is packed in, or a new one of its variety.
void size_bags(u16 dbcur, std::vector<Received>& rows)
{
    for (Received& row : rows) {
        const DMA variety = variety_numbered(dbcur, row.variety), lot = lot_numbered(dbcur, variety, row.lot);
        const bool says_none = row.package.empty();
        const uchar unit = variety ? measure_of({variety, lot}).unit : uchar('L');
        if (says_none ? !variety || lot : !seed::why_no_package(row.package, unit)) continue;
        const std::string usual = variety && (says_none || means_a_bag(row.package))
                                      ? seed::usual_package(dbcur, {variety, lot})
                                      : std::string();
        if (!usual.empty() && is_package(usual))
            row.package = usual;
        else if (!says_none && row.fault.empty())
            row.fault = "Line " + std::to_string(row.line) + " says \"" + row.package +
                        "\", and nobody knows how much is in that";
    }
}

}  // namespace

void take_in()
{
    if (!may(rights::processing, RIGHT_ADD)) return;
    constexpr size_t most_lines = 50;
    const u16 dbcur = krt_pws()->G_dbapl;
    const std::string name = typed_file(receiving_prompt, "Receiving filename is required");
    std::string text;
    if (name.empty() || !read_file(name, "Import file not found", text)) return;
    std::vector<Received> rows = read_received(text);
    size_bags(dbcur, rows);
    std::vector<std::string> remarks;
    for (const Received& row : rows)
        if (!row.fault.empty()) remarks.push_back(row.fault);
    if (!remarks.empty()) {
        remarks.insert(remarks.begin(), "Nothing was taken in. Mend the file, and read it again.");
        return tell(remarks);
    }
    const Accounts accounts = accounts_of(dbcur);
    const std::string mark = mark_of(rows);
    std::vector<Part> parts;
    const std::vector<OfFile> made = made_of_files<Received>(dbcur, rows, mark);
    for (size_t from = 0; from < rows.size(); from += most_lines) {
        const std::span part = std::span(rows).subspan(from, std::min(most_lines, rows.size() - from));
        parts.push_back({{part.begin(), part.end()}, part_of_file(mark, parts.size() + 1)});
        parts.back().before = taken_as(made, parts.back().mark);
    }
    if (!choose_parts(parts)) return;
    std::vector<Received> open;
    for (const Part& part : parts)
        if (part.comes) open.insert(open.end(), part.rows.begin(), part.rows.end());
    const KnownLines known(made, std::span<const Received>(open), mark);
    if (is_refused_as_changed(known, "taken in", " - take this in, too")) return;
    if (!known.empty() && !user_agrees(("?" + known.told("taken in") + " - take that in again").c_str())) {
        for (Part& part : parts) std::erase_if(part.rows, [&](const Received& row) { return known.contains(row); });
        remarks.push_back(known.told("taken in") + ", and not again.");
    }
    std::map<std::string, std::set<u32>> came;  // lines, by what has brought their seed
    std::set<DMA> rests;                        // lots that were asked about
    std::erase_if(open, [&](const Received& row) { return known.contains(row); });
    std::vector<SeedMove> loads;
    for (const Received& row : open) loads.push_back(load_of(dbcur, row));
    for (const Received& row : open) {
        const SeedMove& load = loads[size_t(&row - open.data())];
        const std::set<std::string> its = seed::billed_ahead(dbcur, load, {}, 0).bills;
        if (!its.empty()) came["bill " + listed(its)].insert(row.line);
        if (!its.empty() || !load.seed.lot) continue;
        const i64 quantity = stocked(load);
        const std::vector<seed::Waiting> billed = rests.insert(load.seed.lot).second
                                                      ? seed::agreed_rest(dbcur, load.seed.lot, quantity, {}, 0)
                                                      : std::vector<seed::Waiting>();
        const std::string other =
            billed.empty() ? seed::came_otherwise(dbcur, load, loads, gbl->G_sys_date, true, 0) : "";
        if (!other.empty()) came["receiver " + other].insert(row.line);
        for (Part& part : parts)
            if (std::ranges::count(part.rows, row.line, &Received::line))
                std::ranges::copy(billed, std::back_inserter(part.billed));
    }
    for (const auto& [documents, lines] : came) {
        const std::string told = "Seed of " + std::to_string(lines.size()) + (lines.size() == 1 ? " line" : " lines") +
                                 " of this file has come with " + documents + " already";
        if (user_agrees(("?" + told + " - take that in again").c_str())) continue;
        for (Part& part : parts)
            std::erase_if(part.rows, [&](const Received& row) { return lines.contains(row.line); });
        remarks.push_back(told + ", and was not taken in again.");
    }
    for (const Part& part : parts) {
        if (receive(dbcur, part, accounts, remarks)) continue;
        remarks.push_back("From line " + std::to_string(part.rows.front().line) +
                          " on nothing was taken in. Read the file again: what stands before it is not taken twice.");
        break;
    }
    if (rows.empty())
        remarks.push_back("This file names no seed.");
    else if (remarks.back().starts_with("Receiver"))
        remarks.push_back("DONE!");
    tell(remarks);
}

// ---- Shipping

namespace
{

class Allocation
{
public:
    explicit Allocation(u16 dbcur) : dbcur_(dbcur) {}

    void add(const Shipped& row);
    std::vector<Found> found;
    std::vector<std::string> answer;  // lines of the file that goes back
    u32 lacking = 0;                  // that are not there in full

private:
    const u16 dbcur_;
    std::map<std::pair<DMA, u16>, i64> taken_;  // by earlier lines, from a place of a lot
};

void Allocation::add(const Shipped& row)
{
    if (row.variety.empty()) return answer.push_back(row.text);
    const DMA variety = variety_numbered(dbcur_, row.variety), address = lot_numbered(dbcur_, variety, row.lot);
    const Record lot(rcredf(dbcur_, address, rec::lot::file));
    i64 rest = row.quantity;
    for (u16 line = 1; lot && rest > 0 && line <= fdlin(lot, rec::lot::sub_package); ++line) {
        const std::string place = text_in(lot, rec::lot::sub_package, line);
        const size_t colon = std::min(place.find(':'), place.size());
        const std::string package = place.substr(0, colon), kind = capitals(package);
        if (kind.find("BOX") != kind.npos || kind.find("MINI") != kind.npos) continue;
        const Seed seed{variety, address};
        const i64 there = s8btd(fdget(lot, rec::lot::sub_quantity, line));
        i64& gone = taken_[{address, line}];
        const i64 bags = counted_in(seed, there, {}, {'U', package});
        const i64 free = bags - bags % one_piece - gone, take = std::min(free, rest);  // nobody ships loose pounds
        if (take <= 0) continue;
        gone += take;
        rest -= take;
        found.push_back({seed, place, take, &row});
        answer.push_back(changed(
            row, {{4, std::to_string(take / one_piece)}, {6, colon < place.size() ? place.substr(colon + 1) : ""}}));
    }
    if (rest <= 0 && lot) return;
    answer.push_back(changed(row, {{10, "*"}}));
    ++lacking;
}

struct Answer {
    std::string name;
    bool replaces = false;     // the user has agreed to that
    bool is_in_doubt = false;  // another file has that name: nothing was done yet
};

bool write_answer(const std::string& name, const std::vector<std::string>& lines)
{
    SEQ* const file = sopenw(name.c_str());
    bool written = file != nullptr;
    for (const std::string& line : lines) written = written && swritel(file, line.c_str()) >= 0;
    if (file) sclose(file);
    return written;
}

std::string digits_of(const std::string& path)
{
    const size_t point = path.find_last_of("./\\");
    const bool has_ending = point != path.npos && path[point] == '.';
    const std::string name = has_ending ? path.substr(0, point) : path;
    std::string digits = name.substr(name.find_last_of("/\\") + 1);
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    return digits.substr(0, 18);
}

// All of it or nothing: where its seed lies is another question by the time that a rest of it would be read.
bool ship(u16 dbcur, std::span<const Shipped> rows, const std::string& mark, const std::set<std::string>& known,
          const std::string& wished, Answer& answer, std::vector<std::string>& remarks)
{
    constexpr size_t most_lines = 100;
    Touched touched;
    if (!hold_seed(touched, dbcur, rows, remarks)) return false;
    Allocation all(dbcur);
    for (const Shipped& row : rows) all.add(row);
    if (const std::set<std::string> before = taken_as(made_of_files(dbcur, rows, mark), mark); before != known) {
        remarks.push_back("This was shipped already, as " + listed(before) + ", and not again.");
        return true;
    }
    answer.is_in_doubt = !answer.replaces && slookup(answer.name.c_str());
    if (answer.is_in_doubt) return true;  // whoever is asked holds no seed meanwhile
    if (!write_answer(answer.name, all.answer)) {
        remarks.push_back("The answer could not be written.");
        return false;
    }
    const Accounts accounts = accounts_of(dbcur);
    std::vector<std::string> made;
    const Row* last = nullptr;  // which may leave from several places
    for (size_t from = 0; from < all.found.size(); from += most_lines) {
        Document document(dbcur, accounts, "Shipping Order", "SHP", part_of_file(mark, from / most_lines + 1));
        for (const Found& one : std::span(all.found).subspan(from, std::min(most_lines, all.found.size() - from))) {
            document.add_shipped(one);
            if (std::exchange(last, one.line) != one.line) document.remember(*one.line);
        }
        if (!document.keep(from ? "" : wished)) return false;
        made.push_back("Shipping Order " + document.number());
    }
    if (!made.empty() && !commits()) return false;
    remarks = std::move(made);
    if (!remarks.empty()) remarks.push_back("It stays committed until you void that. Do so when you invoice it.");
    if (all.lacking)
        remarks.push_back(std::to_string(all.lacking) + (all.lacking == 1 ? " line is" : " lines are") +
                          " not shipped in full: see * in the answer.");
    const bool ships_some = !remarks.empty();
    if (ships_some) remarks.push_back("The answer is in " + found_at(answer.name.c_str()));
    remarks.push_back(ships_some ? "DONE!" : "This file ships no seed.");
    return true;
}

bool is_on(u16 button) { return text_in(nullptr, button).find("dot") != std::string::npos; }

}  // namespace

void send_out()
{
    if (is_on(receiving_button)) return take_in();
    if (!is_on(shipping_button))
        return void(message(MSGF_NOTE | MSGF_LOG, "You must select either shipping or receiving"));
    if (!may(rights::processing, RIGHT_ADD)) return;
    const u16 dbcur = krt_pws()->G_dbapl;
    const std::string name = typed_file(shipping_prompt, "Import filename is required");
    Answer answer{name.empty() ? "" : typed_file(export_prompt, "Export filename is required")};
    std::string text;
    if (answer.name.empty() || !read_file(name, "Import file not found", text)) return;
    if (capitals(name) == capitals(answer.name))
        return void(message(MSGF_NOTE | MSGF_LOG, "The answer needs another name than the file that was shipped."));
    const std::vector<Shipped> rows = read_shipped(text);
    std::vector<std::string> remarks;
    for (const Shipped& row : rows)
        if (!row.fault.empty()) remarks.push_back(row.fault);
    if (!remarks.empty()) {
        remarks.insert(remarks.begin(), "Nothing was shipped. Mend the file, and read it again.");
        return tell(remarks);
    }
    const std::string mark = mark_of(rows);
    const std::span<const Shipped> lines = rows;
    const std::vector<OfFile> made = made_of_files(dbcur, lines, mark);
    const std::set<std::string> before = taken_as(made, mark);
    if (!before.empty() && !is_another_load("shipped", before)) return;
    const KnownLines known(made, lines, mark);
    if (is_refused_as_changed(known, "shipped", " - ship this, too")) return;
    if (!known.empty() && !user_agrees(("?" + known.told("shipped") + " - ship that again").c_str()))
        return tell({known.told("shipped") + ". Nothing was shipped now."});
    const auto is_shipped = [&] { return ship(dbcur, lines, mark, before, digits_of(name), answer, remarks); };
    bool is_done = is_shipped();
    if (answer.is_in_doubt) {
        const std::string file = found_at(answer.name.c_str()) + '\xFE';
        answer.replaces = user_agrees((file + "exists already. Replace it").c_str());
        if (!answer.replaces) return go_to(krt_pws(), export_prompt);
        is_done = is_shipped();
    }
    if (!is_done) {
        krt_rollback();
        remarks.push_back("Nothing was shipped. Read the file again.");
    }
    tell(remarks);
}

}  // namespace partnerfeed
