// Names that reports use for fields, from the record headers and the installation's own words.
#include "dictionary.h"
#include "slots.h"
#include "source.h"
#include "rec/repvar.h"
#include <filesystem>
#include <map>
#include <queue>

namespace rv = rec::repvar;

namespace
{
struct kind {
    const char* name;
    int type;
    const char* mask;
    bool multi, is_quantity = false;
};
constexpr char whole[] = "###,###,###", two[] = "###,###,###^##", four[] = "#,###,###^####";
constexpr kind kinds[] = {
    {"text", rv::t_string, "", false},
    {"lines", rv::t_string, "", true},
    {"quantity_lines", rv::t_string, "", true, true},
    {"phone_lines", rv::t_string, "'(   )   -   '", true},
    {"cents", rv::t_doubleint, two, false},
    {"cents_lines", rv::t_doubleint, two, true},
    {"price", rv::t_doubleint, four, false},
    {"price_lines", rv::t_doubleint, four, true},
    {"millionths", rv::t_doubleint, "###,###^######", false},
    {"rate", rv::t_word, "###^###", false},
    {"percent", rv::t_doubleint, four, false},
    {"percent_lines", rv::t_doubleint, four, true},
    {"date", rv::t_string, "' /  /   '", false},
    {"date_lines", rv::t_string, "' /  /   '", true},
    {"day", rv::t_date, "' /  /   '", false},
    {"byte", rv::t_byte, whole, false},
    {"word", rv::t_word, whole, false},
    {"year", rv::t_word, "####", false},
    {"lword", rv::t_lword, whole, false},
    {"doubleint", rv::t_doubleint, whole, false},
};

struct entry {
    std::string name, slot, expansion, description;
    const kind* how = &kinds[0];
    std::string target;  // of a relation
    bool is_relation = false, is_single = false, is_hidden = false, is_index = false;
    std::vector<std::string> paths;  // what a report reaches through it
};

struct file_text {
    source_line at;
    std::string name, title;
    std::vector<entry> variables;
    std::vector<std::vector<std::string>> ways;  // links from one to the next
    std::vector<source_line> lines;
    entry* slot_named(const std::string& slot);
};

const kind* kind_named(const std::string& name)
{
    for (const kind& k : kinds)
        if (name == k.name) return &k;
    return nullptr;
}

std::string capitals(std::string text)
{
    std::replace(text.begin(), text.end(), '_', ' ');
    ucl(reinterpret_cast<uchar*>(text.data()));
    return text;
}

std::string words(const std::string& name)  // "CREDIT LIMIT" as "Credit limit"
{
    std::string text = name;
    for (size_t i = 1; i < text.size(); ++i) text[i] = char(std::tolower(uchar(text[i])));
    return text;
}
}  // namespace

entry* file_text::slot_named(const std::string& slot)
{
    for (entry& v : variables)
        if (v.name == capitals(slot)) return &v;
    return nullptr;
}

// All slots of the layout, as what their place in the record says they are.
static file_text begin_file(const source_line& line)
{
    if (line.words.size() < 3) throw refused(line, "file NAME layout \"What it holds\"");
    file_text file;
    file.at = line;
    file.name = line.words[1];
    if (line.words.size() > 3) file.title = line.words[3];
    for (auto& [name, s] : layout_of(line.words[2]).slots) {
        entry v;
        v.name = capitals(name.substr(0, name.find_last_not_of('_') + 1));  // "to_" is a word of the language
        v.slot = (s.kind == slot::field ? "F" : s.kind == slot::relation ? "R" : "B") + std::to_string(abs(s.number));
        if (s.kind == slot::fixed) {
            v.slot += ":" + std::to_string(s.width);
            v.how = kind_named(s.width == 1 ? "byte" : s.width == 2 ? "word" : s.width == 4 ? "lword" : "doubleint");
        }
        v.is_relation = s.kind == slot::relation;
        file.variables.push_back(v);
    }
    auto place = [](const entry& v) {
        return std::pair(v.slot[0] == 'F' ? 0 : v.slot[0] == 'R' ? 1 : 2, atoi(&v.slot[1]));
    };
    std::sort(file.variables.begin(), file.variables.end(),
              [&](const entry& a, const entry& b) { return place(a) < place(b); });
    return file;
}

static void read_slots(file_text& file, const source_line& line)
{
    file.lines.push_back(line);
    const std::string& word = line.words[0];
    bool links = word == "to" || word == "all";
    if (word == "index") {
        entry index;
        index.name = "INDEX " + line.words.at(1);
        index.slot = "I" + line.words.at(2);
        index.is_index = true;
        file.variables.push_back(index);
        return;
    }
    if (word == "way") {
        file.ways.emplace_back(line.words.begin() + 1, line.words.end());
        return;
    }
    if (word == "value") {
        entry value;
        value.name = capitals(line.words.at(1));
        value.how = kind_named(line.words.at(2));
        if (!value.how) throw refused(line, "unknown kind " + line.words[2]);
        value.expansion = rest_of(line, 3);
        entry* const slot =
            value.expansion.find("$FIELD$") == value.expansion.npos ? nullptr : file.slot_named(line.words[1]);
        if (slot) {
            slot->how = value.how;
            slot->expansion = value.expansion;
            return;
        }
        file.variables.push_back(value);
        return;
    }
    if (word == "run" || word == "named") {
        entry* v = file.slot_named(line.words.at(1));
        if (!v) throw refused(line, file.name + " has no slot " + line.words[1]);
        if (word == "named") {
            v->name = line.words.at(2);
            return;
        }
        entry first = *v;
        std::string letter = first.slot.substr(0, 1);
        int number = atoi(first.slot.c_str() + 1);
        v->name += " 1";
        for (int i = 1; i < number_of(line, line.words.at(2)); ++i) {
            entry next = first;
            next.name += " " + std::to_string(i + 1);
            next.slot = letter + std::to_string(number + i);
            file.variables.push_back(next);
        }
        return;
    }
    const kind* how = kind_named(word);
    if (!how && !links && word != "hidden") throw refused(line, "unknown word \"" + word + "\"");
    for (size_t i = links ? 2 : 1; i < line.words.size(); ++i) {
        entry* v = file.slot_named(line.words[i]);
        if (!v) throw refused(line, file.name + " has no slot " + line.words[i]);
        v->is_hidden = false;
        if (links) {
            v->target = line.words.at(1);
            v->is_single = word == "to";
        } else if (how) {
            v->how = how;
        } else {
            v->is_hidden = true;
        }
    }
}

// A report on one file may name those that its links lead to, by the shortest way: the line up to the last "->" is the
// way to the file named behind it. Behind "|" stands one that only counts where its link is named.
class path_finder
{
public:
    path_finder(std::vector<file_text>& files, file_text& from) : files_(files), from_(from), reached_{from.name} {}

    void find()
    {
        for (const auto& way : from_.ways) go_given_way(way);  // whose it is, before any other link of the kind
        open_.push({&from_, "", nullptr, 0});
        for (; !open_.empty(); open_.pop()) {
            const step at = open_.front();
            // What a record has once, before its lines; lines only of the report's own file.
            for (const bool single : {true, false})
                for (entry& link : at.file->variables)
                    if (link.is_relation && !link.is_hidden && link.is_single == single && (single || !at.first))
                        follow(at, link);
        }
    }

private:
    struct step {
        file_text* file;
        std::string way;
        entry* first;  // link on the way
        int links;
    };

    file_text* file_named(const std::string& name)
    {
        const auto found = std::find_if(files_.begin(), files_.end(), [&](const auto& f) { return f.name == name; });
        return found == files_.end() ? nullptr : &*found;
    }

    void go_given_way(const std::vector<std::string>& way)
    {
        step at{&from_, "", nullptr, 2};
        for (const std::string& name : way) {
            entry* link = at.file->slot_named(name);
            file_text* const target = link ? file_named(link->target) : nullptr;
            if (!target) throw refused(from_.at, at.file->name + " has no link " + name);
            at.way += link->name + " OF " + at.file->name + "->";
            if (!at.first) at.first = link;
            at.file = target;
        }
        at.first->paths.push_back(at.way + "ADDRESS OF " + at.file->name);
        reached_.push_back(at.file->name);
        open_.push(at);
    }

    void follow(const step& at, entry& link)
    {
        file_text* const target = file_named(link.target);
        if (!target) return;
        const std::string way = at.way + link.name + " OF " + at.file->name + "->";
        if (std::find(reached_.begin(), reached_.end(), target->name) != reached_.end()) {
            if (!at.first) link.paths.push_back("|" + way + "ADDRESS OF " + target->name);
            return;
        }
        reached_.push_back(target->name);
        const auto value = std::find_if(target->variables.begin(), target->variables.end(),
                                        [](const entry& v) { return v.slot == "F1"; });
        if (value == target->variables.end()) return;
        const std::string line = way + value->name + " OF " + target->name;
        if (line.size() > 79) return;
        entry* const first = at.first ? at.first : &link;
        first->paths.push_back(line);
        if (at.links < 2) open_.push({target, way, first, at.links + 1});
    }

    std::vector<file_text>& files_;
    file_text& from_;
    std::vector<std::string> reached_;
    std::queue<step> open_;
};

static void write(u16 dbcur, const file_text& file, const entry& v)
{
    MMD* record = rcalc(dbcur, rv::file);
    fdput(record, rv::file_name, 1, file.name.c_str());
    fdput(record, rv::file_title, 1, file.title.c_str());
    fdput(record, rv::variable, 1, v.name.c_str());
    const std::string description = v.description.empty() ? words(v.name) : v.description;
    fdput(record, rv::title, 1, description.c_str());
    fdput(record, rv::description, 1, description.c_str());
    fdput(record, rv::slot, 1, v.slot.c_str());
    if (!v.is_relation && *v.how->mask) fdput(record, rv::mask, 1, v.how->mask);
    if (v.is_relation ? !v.is_single : v.how->multi) fdput(record, rv::multi, 1, "Y");
    if (!v.is_relation && v.how->is_quantity) fdput(record, rv::quantity, 1, "Y");
    for (size_t i = 0; i < v.paths.size(); ++i) fdput(record, rv::targets, u16(i + 1), v.paths[i].c_str());
    fixput<u16>(record, rv::type, u16(v.is_relation ? rv::t_relation : v.how->type));
    if (!v.expansion.empty()) fdput(record, rv::expansion, 1, v.expansion.c_str());
    fixput<u16>(record, rv::flags, v.is_index ? rv::f_hidden : rv::f_in_force);
    if (!rcwrtd(dbcur, record)) throw refused(file.at, "the dictionary cannot be written");
}

// "CA", "DOC RCD", "T AI" and "T 88" say little of what they hold.
static std::string label_in(const std::string& name)
{
    for (const char* const before : {"T ", "D ", "DOC "})
        if (name.starts_with(before)) return name.substr(std::strlen(before));
    return name.size() == 2 ? name : "";
}

// What is only called by the label or number of its prompt is described as on its screen: "Aisle".
static void describe(file_text& file, const std::string& folder)
{
    const std::string screen = folder + "/" + file.name + ".screen";
    if (!std::filesystem::exists(screen)) return;
    std::map<std::string, std::string> captions;
    for (const source_line& line : read_source(screen)) {
        if (line.indented || line.words.size() < 2) continue;
        std::stringstream prompt(line.words[0].substr(0, line.words[0].find('+')));  // "AI:59+1"
        for (std::string called; std::getline(prompt, called, ':');) captions.emplace(called, line.words[1]);
    }
    for (entry& v : file.variables)
        if (const auto found = captions.find(label_in(v.name)); found != captions.end() && !found->second.empty())
            v.description = found->second;
}

// A file of the own text takes the place of the common one, or adds to it as "more"; a company without the file has no
// names for it.
void build_dictionary(u16 dbcur, const std::vector<std::string>& paths)
{
    std::vector<file_text> files;
    for (const std::string& path : paths) {
        if (!std::filesystem::exists(path)) continue;
        for (const source_line& line : read_source(path)) {
            if (line.indented) {
                if (files.empty()) throw refused(line, "belongs to no file");
                read_slots(files.back(), line);
                continue;
            }
            file_text file = begin_file(line);
            const auto known =
                std::find_if(files.begin(), files.end(), [&](const file_text& f) { return f.name == file.name; });
            if (line.words[0] == "more") {
                if (known == files.end()) throw refused(line, "nothing is known of " + file.name + " yet");
                file.title = known->title;
                for (const source_line& before : known->lines) read_slots(file, before);
            }
            if (known != files.end()) files.erase(known);
            files.push_back(std::move(file));
        }
    }
    std::erase_if(files, [&](const file_text& file) { return !dadfil(dbcur, file.name.c_str()); });
    for (const std::string& path : paths)
        for (file_text& file : files) describe(file, std::filesystem::path(path).parent_path());
    for (file_text& from : files) path_finder(files, from).find();
    for (const file_text& file : files)
        for (const entry& v : file.variables)
            if (!v.is_hidden) write(dbcur, file, v);
}
