// Reads records written as text and files them, documents with what they post.
#include "records.h"
#include "accounting.h"
#include "slots.h"
#include "rec/dd.h"
#include "rec/gl.h"
#include "rec/one.h"

namespace
{
// Turns texts into records of a company in two stages. The constructor of the builder reads all
// files into a list of texts, with an index by kind and name. Then write() goes over that list
// three times: it files bare records to get their addresses, fills their slots, and posts the
// entries of documents. The order matters, as a link is the address of its target and a posting
// needs the accounts of its lines. At the end the journal is rebuilt and the accounts must add up
// to zero.
struct record_text {
    source_line at;
    std::string space, name;  // namespace of its layout; what other records call it
    const record_layout* layout;
    std::vector<source_line> slots;
    int singleton = 0;
    // Stays 0 until write() has filed the bare record; links read it from here.
    DMA address = 0;
};

// What a document posts in one entry of the journal.
struct entry_text {
    source_line at;
    u16 day = 0, flags = TJ_ORDINARY;
    DMA name = 0;
    std::vector<TMS_line> lines;
};
}  // namespace

// Kinds with one record each: they need no name, get no address and are not in known_, so neither
// a link nor "more" can reach them.
static const std::map<std::string, int> singletons = {
    {"labels", rec::one::labels},     {"colours", rec::one::colours}, {"company", rec::one::company},
    {"printers", rec::one::printers}, {"rates", rec::one::rates},     {"charges", rec::one::charges},
    {"users", rec::one::users},
};

// Spaces around a part go, empty parts stay: "A | | B" gives "A", "" and "B". An empty text gives
// one empty part, so the result is never empty.
static std::vector<std::string> parts_of(const std::string& text, const std::string& separator)
{
    std::vector<std::string> parts;
    for (size_t i = 0;;) {
        size_t end = std::min(text.find(separator, i), text.size());
        std::string part = text.substr(i, end - i);
        part.erase(0, std::min(part.find_first_not_of(' '), part.size()));
        part.erase(part.find_last_not_of(' ') + 1);
        parts.push_back(part);
        if (end == text.size()) return parts;
        i = end + separator.size();
    }
}

static int year_of(const source_line& at, const std::string& word)  // "[YEAR+1]"
{
    // "[YEAR+1]" has 8 characters, so 2 are taken from index 5 on: "+1". "[YEAR]" has 6 and adds
    // nothing.
    const int more = word.size() > 6 ? number_of(at, word.substr(5, word.size() - 6)) : 0;
    return atoi(reinterpret_cast<const char*>(stodt2000(dtexptos("[TODAY]"))) + 4) + more;
}

// "[TODAY-30]" anywhere in a text becomes MMDDYYYY, "[TODAY]6" MMDDYY, "[YEAR+1]" the next year.
static std::string with_dates(const source_line& at, std::string text)
{
    for (size_t open; (open = text.find('[')) != text.npos;) {
        size_t close = text.find(']', open);
        if (close == text.npos) throw refused(at, "a date is not closed");
        if (text.compare(open, 5, "[YEAR") == 0) {
            const std::string year = std::to_string(year_of(at, text.substr(open, close + 1 - open)));
            text.replace(open, close + 1 - open, year);
            continue;
        }
        ushort day = dtexptos(text.substr(open, close - open + 1).c_str());
        if (!day) throw refused(at, "no date: " + text.substr(open, close - open + 1));
        // The 6 is only a mark and goes with the date: "[TODAY]6" is replaced over all its 8
        // characters.
        bool short_year = close + 1 < text.size() && text[close + 1] == '6';
        const uchar* date = short_year ? stodt(day) : stodt2000(day);
        text.replace(open, close - open + 1 + short_year, reinterpret_cast<const char*>(date));
    }
    return text;
}

// Names add their bits, as in "f_hold f_cash_only", while a number or a date replaces what came
// before it. A name in the record's own layout wins over the shared one; what is neither name nor
// date must be a number.
static i64 fixed_value(const record_text& record, const source_line& at, const std::string& text)
{
    i64 value = 0;
    for (const std::string& word : parts_of(text, " ")) {
        if (word.empty()) continue;
        // Invoices and memos share the bits of "doc".
        const std::map<std::string, int>&own = record.layout->constants, &shared = layout_of("doc").constants;
        if (auto bit = own.find(word); bit != own.end())
            value |= bit->second;
        else if (auto common = shared.find(word); common != shared.end())
            value |= common->second;
        else if (word[0] == '[')
            value = word.starts_with("[YEAR") ? year_of(at, word) : dtexptos(word.c_str());
        else
            value = number_of(at, word);
    }
    return value;
}

class record_builder
{
public:
    // Reading files nothing, so a text refused here leaves the company as it was.
    record_builder(u16 dbcur, const std::vector<std::string>& folders) : dbcur_(dbcur)
    {
        for (const std::string& folder : folders)
            for (const std::string& file : files_in(folder, ".records")) read(file);
    }
    void write()
    {
        for (record_text& record : records_)  // links need the address first
            if (!record.singleton) {
                // Records may name one another in a circle or further down, so each first gets an
                // address with nothing in its slots.
                MMD* bare = rcalc(dbcur_, u16(record.layout->file));
                record.address = rcwrtd(dbcur_, bare);
                if (!record.address) throw refused(record.at, "cannot be written");
            }
        for (record_text& record : records_) fill(record);
        ini_G_txjournal();
        // Posting waits until every record is filled, so an entry never meets an account or a name
        // that is still bare.
        for (record_text& record : records_) post(record);
        txjournal_rebuild(dbcur_);  // as a check: what was posted one by one must come out again
        // The two sides of an entry carry opposite signs, so the balances must cancel out to 0.
        // Only accounts from the texts are counted.
        i64 sum = 0;
        for (const record_text& record : records_)
            if (record.space == "gl") {
                MMD* account = rcred(dbcur_, record.address);
                sum += fixget<i64>(account, rec::gl::balance);
                fremod(account);
            }
        if (sum) throw refused("the accounts are out of balance by " + std::to_string(sum));
    }

private:
    void read(const std::string& file)
    {
        const source_line* table = nullptr;
        std::vector<source_line> lines = read_source(file);
        for (source_line& line : lines) {
            if (!line.indented) {
                table = line.words[0] == "table" ? &line : nullptr;
                if (line.words[0] == "more")
                    current_ = record_named(line, rest_of(line, 1));
                else if (!table)
                    begin(line, line.words[0], line.words.size() > 1 ? line.words[1] : "");
            } else if (table) {
                row(*table, line);
            } else {
                if (records_.empty()) throw refused(line, "belongs to no record");
                records_[current_].slots.push_back(line);
            }
        }
    }

    // A row of a table is a record whose slots are named by the head of the table.
    void row(const source_line& table, const source_line& line)
    {
        // The head has two words in front, "table" and the kind: "table gl number description
        // type" has 5 words and so takes rows of up to 3.
        if (line.words.size() + 2 > table.words.size()) throw refused(line, "more columns than the table has");
        begin(line, table.words.at(1), line.words[0]);
        for (size_t i = 0; i < line.words.size(); ++i) {
            // A "-" leaves the slot as it is; a column headed "." fills none, which lets the first
            // column only name the record.
            if (line.words[i] == "-" || table.words[i + 2] == ".") continue;
            source_line slot = line;
            slot.words = {table.words[i + 2], line.words[i]};
            slot.text = slot.words[0] + " " + slot.words[1];
            records_.back().slots.push_back(slot);
        }
    }

    // A name must be new within its kind. A singleton may stand several times; each text then goes
    // into the same record, in the order read.
    void begin(const source_line& line, const std::string& space, const std::string& name)
    {
        record_text record;
        record.at = line;
        record.space = space;
        record.name = name;
        record.layout = &layout_of(space);
        auto singleton = singletons.find(space);
        if (singleton != singletons.end())
            record.singleton = singleton->second;
        else if (name.empty())
            throw refused(line, "file and name of the record");
        else if (!known_.emplace(space + " " + name, records_.size()).second)
            throw refused(line, name + " stands twice");
        current_ = records_.size();
        records_.push_back(std::move(record));
    }

    size_t record_named(const source_line& at, const std::string& name) const
    {
        auto found = known_.find(name);
        if (found == known_.end()) throw refused(at, "there is no record " + name);
        return found->second;
    }

    // 0 stands for no link. Addresses exist only after the first pass of write(), so this must not
    // be called while reading.
    DMA link(const source_line& at, const std::string& target) const
    {
        if (target.empty() || target == "-") return 0;
        return records_[record_named(at, target)].address;
    }

    void fill(const record_text& record)
    {
        MMD* to = record.singleton ? rconel(dbcur_, u16(record.singleton)) : rcredl(dbcur_, record.address);
        if (!to) throw refused(record.at, "cannot be locked");
        if (record.space == "modification") {  // shares its file with the screens
            fdput(to, rec::dd::name, 1, record.name.c_str());
            fixput<u16>(to, rec::dd::kind, rec::dd::k_modification);
        }
        for (const source_line& line : record.slots)
            if (!is_posting(line)) put(record, line, to);
        if (!rcwrtd(dbcur_, to)) throw refused(record.at, "cannot be written");
    }

    // These three words belong to post() and are kept from put(), so a slot with such a name
    // cannot be filled by a text.
    static bool is_posting(const source_line& line)
    {
        return line.words[0] == "posted" || line.words[0] == "post" || line.words[0] == "void";
    }

    // "4000.20+J100": account, profit centre, job
    GL account(const source_line& at, const std::string& text) const
    {
        // In "4000.20+J100" point is 4 and plus is 7. A missing mark moves to the end of its part,
        // so "4000" has both at 4 and gets neither profit centre nor job; a point behind the plus
        // belongs to the job.
        size_t plus = std::min(text.find('+'), text.size()), point = std::min(text.find('.'), plus);
        GL account{};
        account.gl = link(at, "gl " + text.substr(0, point));
        // The point stays in the name: the profit centre of "4000.20" is the record "gl .20".
        if (point < plus) account.pc1 = link(at, "gl " + text.substr(point, plus - point));
        if (plus < text.size()) account.job = link(at, "job " + text.substr(plus + 1));
        return account;
    }

    entry_text begin_entry(const source_line& line) const
    {
        entry_text entry;
        entry.at = line;
        if (line.words.size() < 2) throw refused(line, "posted [DATE] name WORD");
        entry.day = dtexptos(line.words[1].c_str());
        for (size_t i = 2; i < line.words.size(); ++i) {
            const std::string& word = line.words[i];
            if (word == "name" && i + 1 < line.words.size())
                entry.name = link(line, "name " + line.words[++i]);
            else if (word == "paid")
                entry.flags |= TJ_PAID;
            else if (word == "out")
                entry.flags |= TJ_OUT_OF_BOOKS;
            else if (word == "second")
                entry.flags |= TJ_SECOND;
            else
                throw refused(line, "unknown word \"" + word + "\"");
        }
        return entry;
    }

    DMA file_entry(const record_text& record, entry_text& entry) const
    {
        static const std::map<std::string, u16> kinds = {
            {"cd", TJ_CHECK}, {"cr", TJ_RECEIPT}, {"si", TJ_SALES}, {"pi", TJ_PURCHASE}, {"gj", TJ_JOURNAL}};
        // Without an underscore find() gives npos, and npos + 1 is 0, so "pi" is taken whole;
        // otherwise what follows the first underscore counts.
        auto kind = kinds.find(record.space.substr(record.space.find('_') + 1));  // of whatever edition
        if (kind == kinds.end()) throw refused(entry.at, record.space + " posts nothing");
        i64 sum = 0;
        for (const TMS_line& line : entry.lines) sum += line.amount;
        if (sum) throw refused(entry.at, "out of balance by " + std::to_string(sum));
        // The map holds a pointer to the lines and no count, so a last line marks the end. It is
        // added before data() is taken, since adding may move the lines.
        TMS_line last{};
        last.account.gl = END_OF_MAP;
        entry.lines.push_back(last);
        TMS map{};
        map.name = entry.name;
        map.document = record.address;
        map.flags = entry.flags;
        map.date = entry.day;
        map.type = kind->second;
        map.lines = entry.lines.data();
        DMA filed = trnfil(dbcur_, journal_file(), &map);
        if (!filed) throw refused(entry.at, "cannot be posted");
        return filed;
    }
    u16 journal_file() const { return KRT_get_global()->tjfile[dbcur_]; }

    // Gathers first and writes after: the entries, and for each field the numbers of its lines. A
    // record without "posted" is left before it is locked. Then the entries are filed and their
    // addresses kept in the document, in the order of the text.
    void post(const record_text& record)
    {
        std::vector<entry_text> entries;
        std::map<std::string, std::string> numbers;  // of the posting lines, by field
        bool is_void = false;
        for (const source_line& line : record.slots) {
            const std::string& word = line.words[0];
            if (word == "posted") {
                entries.push_back(begin_entry(line));
            } else if (word == "void") {
                is_void = true;
            } else if (word == "post") {
                if (entries.empty() || line.words.size() < 3) throw refused(line, "post field account cents");
                std::string& kept = numbers[line.words[1]];
                if (!kept.empty()) kept += '\xFF';
                if (line.words[2] == "-") continue;
                if (line.words.size() < 4) throw refused(line, "post field account cents");
                std::vector<TMS_line>& lines = entries.back().lines;
                lines.push_back({number_of(line, line.words[3]), account(line, line.words[2])});
                // Numbers start at 1, as the line is already in, and start again with each
                // "posted". With 10000 under "line" and then -10000 under "total_line" the two
                // fields get "1" and "2".
                kept += std::to_string(lines.size());
            }
        }
        if (entries.empty()) return;
        MMD* document = rcredl(dbcur_, record.address);
        const auto& slots = record.layout->slots;
        int journal = slots.at(slots.contains("journal") ? "journal" : "tj").number;
        for (auto& [field, lines] : numbers) {
            auto found = record.layout->slots.find(field);
            if (field != "-" && found == record.layout->slots.end())
                throw refused(record.at, record.space + " has no slot " + field);
            if (field != "-") fdput(document, found->second.number, 0, lines.c_str());
        }
        u16 next = 0;
        for (entry_text& entry : entries) rlput(document, u16(journal), ++next, file_entry(record, entry));
        if (is_void) {
            // The entry must be filed and linked first, as the reversal is made from the one at
            // place 1. It goes behind all others, so with one entry it becomes number 2.
            MMD* entry = rcredl(dbcur_, rlget(document, u16(journal), 1));
            rlput(document, u16(journal), ++next, trnreverse(dbcur_, entry));
            fremod(entry);
        }
        if (!rcwrtd(dbcur_, document)) throw refused(record.at, "cannot be written");
    }

    // "values.l_state" and "user.3" name one line; a number behind the point or a line's constant.
    void put(const record_text& record, const source_line& line, MMD* to)
    {
        std::string name = line.words[0], text = rest_of(line, 1);
        size_t point = name.find('.');
        int at = 0, run = 0;
        const bool adds = name.ends_with(".more");
        if (point != name.npos) {
            std::string part = name.substr(point + 1);
            name.resize(point);
            auto constant = record.layout->constants.find(part);
            at = adds ? 0 : constant != record.layout->constants.end() ? constant->second : number_of(line, part);
        }
        size_t plus = name.find('+');
        if (plus != name.npos) {
            run = number_of(line, name.substr(plus + 1));
            name.resize(plus);
        }
        auto found = record.layout->slots.find(name);
        if (found == record.layout->slots.end()) throw refused(line, record.space + " has no slot " + name);
        const slot& s = found->second;

        if (s.kind == slot::fixed) {
            i64 value = fixed_value(record, line, text);
            fdput(to, s.number, u16(s.width), &value);
        } else if (s.kind == slot::relation) {
            std::vector<std::string> targets = parts_of(text, "|");
            // Targets take lines one after the other: from ".3" two of them go to 3 and 4, and
            // without a line they start at 1.
            for (size_t i = 0; i < targets.size(); ++i)
                rlput(to, u16(s.number + run), u16((at ? at : 1) + int(i)), link(line, targets[i]));
        } else {
            std::string joined;
            for (const std::string& part : parts_of(with_dates(line, text), "|"))
                joined += "\xFF" + (part == "-" ? std::string() : part);
            joined.erase(0, 1);
            // The column is read whole and written back whole, with the new lines behind the old.
            if (adds) joined = reinterpret_cast<const char*>(fdget(to, s.number, 0)) + ("\xFF" + joined);
            // The pairs go first, or each "^^" would turn into two marks of the "^" kind: "A^B^^C"
            // gets 254 behind A and 253 behind B.
            for (size_t pair; (pair = joined.find("^^")) != joined.npos;) joined.replace(pair, 2, "\xFD");
            std::replace(joined.begin(), joined.end(), '^', char(254));
            fdput(to, s.number + run, u16(at), joined.c_str());
        }
    }

    u16 dbcur_;
    std::vector<record_text> records_;
    // An index and not a pointer, since records_ may move as it grows.
    size_t current_ = 0;
    std::map<std::string, size_t> known_;
};

void build_records(u16 dbcur, const std::vector<std::string>& folders) { record_builder(dbcur, folders).write(); }
