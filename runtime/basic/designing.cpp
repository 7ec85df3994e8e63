// Single lines, as the report designer tries them out while its user types. What a workspace has declared stays known
// until its user leaves the designer.
#include "compiler.h"
#include "guards.h"

namespace
{

struct Designing {
    std::string declarations;
    Typed last;
};
i32 designing_lock;
std::map<const PWS*, Designing>& designing()
{
    static std::map<const PWS*, Designing> all;
    return all;
}

}  // namespace

Typed Compiler::single(std::string_view text)
{
    depth_ = 0;
    source_ = {std::string(text), {}, 0};
    source_.words = read_words({source_.text, {{0, 1}}});
    Typed value;
    if (word(1).sort == Word::name && word().sort == Word::name)
        statements();  // a type and the names that have it
    else
        value = expression();
    if (word().sort != Word::end) throw Refused("\"" + word().text + "\" was not expected here.");
    return value;
}

u16 cmpil(u16 db, ctext text, u16)
{
    const PWS* pws = krt_pws();
    Designing known;
    {
        LockWord lock(designing_lock);
        known = designing()[pws];
    }
    const std::string line(text.whole());
    std::string fault;
    known.last = {};
    try {
        std::vector<program::Fault> faults;
        Compiler compiler(db, faults);
        compiler.add(known.declarations);
        known.last = compiler.single(line);
        if (known.last.type == program::t_void) known.declarations += line + "\n";
    } catch (const Refused& refused) {
        fault = refused.what();
    }
    {
        LockWord lock(designing_lock);
        designing()[pws] = known;
    }
    if (!fault.empty()) message(MSGF_WARNING, (line + "\xFE" + fault).c_str());
    return !fault.empty();
}

void wi_type_size(u16* type, u16* size)
{
    LockWord lock(designing_lock);
    const Typed& last = designing()[krt_pws()].last;
    *type = last.type;
    *size = u16(last.size);
}

void release_compiler()
{
    LockWord lock(designing_lock);
    designing().erase(krt_pws());
}

// "INDEX n OF f", "FIELD n OF f", "RELATION n OF f", "PROMPT n OF screen": their number
u16 doldol(u16 db, ctext text)
{
    const std::string written = capitals(trimmed(text.line()));
    const size_t blank = written.find(' ');
    const std::string kind = written.substr(0, blank);
    std::string_view name, owner;
    if (blank == written.npos || !split_of(std::string_view(written).substr(blank), name, owner)) return 0;
    Names names(db);
    const std::string file(owner), wanted(name);
    if (kind == "INDEX") return names.index(file, wanted);
    if (kind == "PROMPT") return u16(std::max(std::atoi(wanted.c_str()), 0));
    const Named found = names.find(file, wanted);
    const char place = kind == "FIELD" ? 'F' : kind == "RELATION" ? 'R' : '\0';
    return found.place == place && place ? u16(found.number) : u16(0);
}

void declare_function(ctext text, u16, u16)
{
    LockWord lock(designing_lock);
    designing()[krt_pws()].declarations += std::string(text.line()) + "\n";
}
