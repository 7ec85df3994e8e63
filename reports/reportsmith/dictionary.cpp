// Reads the report dictionary of a company.
#include "dictionary.h"
#include "guards.h"

namespace rv = rec::repvar;

// The decimals are the '#' signs behind the first '^': "###^##" gives 2, and a mask without '^'
// gives 0.
u32 Variable::implied_decimals() const
{
    const size_t point = mask.find('^');
    return point == mask.npos ? 0 : u32(std::count(mask.begin() + long(point), mask.end(), '#'));
}

Dictionary::Dictionary(u16 database)
{
    for (DMA address = mlfirst(database, rv::file); address; address = mlget(database, address)) {
        const Record record(rcredf(database, address, rv::file));
        // Hidden values are left out here, so find() answers null for them. '&' binds tighter than
        // '||', so flags are read only from a record that is there.
        if (!record || fixget<u16>(record, rv::flags) & rv::f_hidden) continue;
        const auto text = [&record](int field, u16 line = 1) {
            return std::string(ctext(fdget(record, field, line)).line());
        };
        Variable v{.file = text(rv::file_name),
                   .file_title = text(rv::file_title),
                   .name = text(rv::variable),
                   .expansion = text(rv::expansion),
                   .title = text(rv::title),
                   .mask = text(rv::mask),
                   .description = text(rv::description),
                   .end_test = text(rv::end_test),
                   .hot_spot = text(rv::hot_spot),
                   .hot_screen = text(rv::hot_screen)};
        for (u16 line = 1; line <= fdlin(record, rv::targets); ++line) v.targets.push_back(text(rv::targets, line));
        for (u16 line = 1; line <= fdlin(record, rv::declarations); ++line)
            v.declarations.push_back(text(rv::declarations, line));
        v.type = fixget<u16>(record, rv::type);
        v.is_quantity = !text(rv::quantity).empty();
        const std::string multi = text(rv::multi);
        v.is_multi = !multi.empty() && multi[0] != 'N';
        // The key is in capitals because of_file() asks that way. It is made before push_back
        // takes the texts out of v.
        files_[capitals(v.file)].push_back(std::move(v));
    }
}

const std::vector<Variable>& Dictionary::of_file(const std::string& file) const
{
    // Handed out by reference, so it has to outlive the call.
    static const std::vector<Variable> none;
    const auto found = files_.find(capitals(file));
    return found == files_.end() ? none : found->second;
}

// The first match in the order of the chain wins. The pointer leads into this dictionary, so hold
// the shared one while using it.
const Variable* Dictionary::find(const std::string& file, const std::string& name) const
{
    const std::string wanted = capitals(name);
    for (const Variable& v : of_file(file))
        if (capitals(v.name) == wanted) return &v;
    return nullptr;
}

std::vector<std::string> Dictionary::files() const
{
    std::vector<std::string> names;
    for (const auto& [name, variables] : files_) names.push_back(name);
    return names;
}

std::string Dictionary::title_of(const std::string& file) const
{
    const std::vector<Variable>& variables = of_file(file);
    return variables.empty() ? "" : variables[0].file_title;
}

std::string Dictionary::path_between(const std::string& from, const std::string& to) const
{
    if (capitals(from) == capitals(to)) return from;
    const std::string wanted = " OF " + capitals(to);
    for (const Variable& v : of_file(from)) {
        if (!v.is_relation()) continue;
        for (const std::string& line : v.targets) {
            const std::string way = capitals(line);
            const size_t at = way.find(wanted), end = at + wanted.size();
            // The name has to end there: " OF NAM" is not accepted within " OF NAME". Lines that
            // begin with '|' are passed over.
            if (at == way.npos || way[0] == '|' || (end < way.size() && way[end] != '-' && way[end] != '|')) continue;
            const size_t arrow = way.rfind("->", at);
            // From "JOURNAL OF SI->FULL NAME OF NAME", asked for "NAME", this leaves "JOURNAL OF
            // SI". Asked for "SI", no arrow stands before the match, so the search goes on.
            if (arrow != way.npos) return line.substr(0, arrow);
        }
    }
    return {};
}

std::shared_ptr<const Dictionary> dictionary_of(u16 database)
{
    static i32 lock;
    static struct Kept {
        std::string company;
        u64 size = 0;
        DMA last = 0;
        std::shared_ptr<const Dictionary> names;
    } kept;
    const std::string company =
        std::to_string(database) + std::string(ctext(fdget(KRT_get_global()->G_pathnamesMMD, 1, database)).line());
    u64 size = 0;
    DMA last = 0;
    // The whole chain is walked at each call, before the lock is taken; its count and last address
    // are compared with the kept ones.
    for (DMA at = mlfirst(database, rv::file); at; at = mlget(database, at)) ++size, last = at;
    LockWord mine(lock);
    if (kept.company != company || kept.size != size || kept.last != last)
        kept = {company, size, last, std::make_shared<const Dictionary>(database)};
    // A copy of the shared pointer, made under the lock: who still holds an older dictionary keeps
    // it alive when another call replaces it.
    return kept.names;
}
