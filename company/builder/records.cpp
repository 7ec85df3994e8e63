#include "records.h"
#include "slots.h"
#include "rec/dd.h"
#include "rec/one.h"

namespace
{
struct record_text {
    source_line at;
    std::string space, name;  // namespace of its layout; what other records call it
    const record_layout* layout;
    std::vector<source_line> slots;
    int singleton = 0;
    DMA address = 0;
};
}  // namespace

static const std::map<std::string, int> singletons = {
    {"labels", rec::one::labels},     {"colours", rec::one::colours}, {"company", rec::one::company},
    {"printers", rec::one::printers}, {"rates", rec::one::rates},     {"charges", rec::one::charges},
    {"users", rec::one::users},
};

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

// "[TODAY-30]" anywhere in a text becomes MMDDYYYY, "[TODAY]6" MMDDYY.
static std::string with_dates(const source_line& at, std::string text)
{
    for (size_t open; (open = text.find('[')) != text.npos;) {
        size_t close = text.find(']', open);
        if (close == text.npos) throw refused(at, "a date is not closed");
        ushort day = dtexptos(text.substr(open, close - open + 1).c_str());
        if (!day) throw refused(at, "no date: " + text.substr(open, close - open + 1));
        bool short_year = close + 1 < text.size() && text[close + 1] == '6';
        const uchar* date = short_year ? stodt(day) : stodt2000(day);
        text.replace(open, close - open + 1 + short_year, reinterpret_cast<const char*>(date));
    }
    return text;
}

static i64 fixed_value(const record_text& record, const source_line& at, const std::string& text)
{
    i64 value = 0;
    for (const std::string& word : parts_of(text, " ")) {
        if (word.empty()) continue;
        auto bit = record.layout->constants.find(word);
        if (bit != record.layout->constants.end())
            value |= bit->second;
        else if (word[0] == '[')
            value = dtexptos(word.c_str());
        else
            value = number_of(at, word);
    }
    return value;
}

class record_builder
{
public:
    record_builder(u16 dbcur, const std::vector<std::string>& folders) : dbcur_(dbcur)
    {
        for (const std::string& folder : folders)
            for (const std::string& file : files_in(folder, ".records")) read(file);
    }
    void write()
    {
        for (record_text& record : records_)  // links need the address first
            if (!record.singleton) {
                MMD* bare = rcalc(dbcur_, u16(record.layout->file));
                record.address = rcwrtd(dbcur_, bare);
                if (!record.address) throw refused(record.at, "cannot be written");
            }
        for (record_text& record : records_) fill(record);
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
        if (line.words.size() + 2 > table.words.size()) throw refused(line, "more columns than the table has");
        begin(line, table.words.at(1), line.words[0]);
        for (size_t i = 0; i < line.words.size(); ++i) {
            if (line.words[i] == "-" || table.words[i + 2] == ".") continue;
            source_line slot = line;
            slot.words = {table.words[i + 2], line.words[i]};
            slot.text = slot.words[0] + " " + slot.words[1];
            records_.back().slots.push_back(slot);
        }
    }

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
        for (const source_line& line : record.slots) put(record, line, to);
        if (!rcwrtd(dbcur_, to)) throw refused(record.at, "cannot be written");
    }

    // "values.l_state" and "user.3" name one line; a number behind the point or a line's constant.
    void put(const record_text& record, const source_line& line, MMD* to)
    {
        std::string name = line.words[0], text = rest_of(line, 1);
        size_t point = name.find('.');
        int at = 0, run = 0;
        if (point != name.npos) {
            std::string part = name.substr(point + 1);
            name.resize(point);
            auto constant = record.layout->constants.find(part);
            at = constant != record.layout->constants.end() ? constant->second : number_of(line, part);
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
            for (size_t i = 0; i < targets.size(); ++i)
                rlput(to, u16(s.number + run), u16((at ? at : 1) + int(i)), link(line, targets[i]));
        } else {
            std::string joined;
            for (const std::string& part : parts_of(with_dates(line, text), "|"))
                joined += "\xFF" + (part == "-" ? std::string() : part);
            joined.erase(0, 1);
            std::replace(joined.begin(), joined.end(), '^', char(254));
            fdput(to, s.number + run, u16(at), joined.c_str());
        }
    }

    u16 dbcur_;
    std::vector<record_text> records_;
    size_t current_ = 0;
    std::map<std::string, size_t> known_;
};

void build_records(u16 dbcur, const std::vector<std::string>& folders) { record_builder(dbcur, folders).write(); }
