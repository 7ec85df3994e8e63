// Names of files, fields and indexes, from the dictionary.
#include "names.h"
#include "rec/repvar.h"
#include "words.h"

namespace rv = rec::repvar;
using namespace program;

namespace
{

// read() zeroes it before filling it in, so no byte is left undefined when the struct goes to
// ixexac().
struct DictionaryKey {  // first index of the report variables
    uchar file[20], variable[30];
    u16 flags;
};

// A stored type that is not listed here reads as a string.
Type type_of(u16 stored)
{
    switch (stored) {
        case rv::t_byte:
            return t_uchar;
        case rv::t_word:
            return t_word;
        case rv::t_lword:
            return t_lword;
        case rv::t_doubleint:
        case rv::t_relation:
            return t_doubleint;
        case rv::t_float:
            return t_float;
        case rv::t_double:
            return t_double;
        case rv::t_buffer:
            return t_buffer;
        case rv::t_date:
            return t_unsigned;
        default:
            return t_string;
    }
}

// "F12", "R3", "B8:2"
void read_place(const char* text, Named& named)
{
    char* end;
    named.place = *text;
    // "B8:2" gives place B, number 8 and width 2. An empty text gives place 0, and strtol then
    // starts on the end mark instead of behind it.
    named.number = i32(std::strtol(text + (*text ? 1 : 0), &end, 10));
    if (*end == ':') named.width = u16(std::strtol(end + 1, nullptr, 10));
    // Fixed values carry negative numbers: "B8:2" ends as -8, just as the name "-8" does in
    // find().
    if (named.place == 'B') named.number = -named.number;
}

}  // namespace

// The scan runs to the end, so the last " OF " outside brackets wins. Both results are views into
// the text, which must outlive them. The owner has to come in empty, because the answer is read
// from it.
bool split_of(std::string_view text, std::string_view& name, std::string_view& owner)
{
    u32 brackets = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '(') ++brackets;
        if (text[i] == ')' && brackets) --brackets;
        if (brackets || i + 4 > text.size() || capitals(text.substr(i, 4)) != " OF ") continue;
        name = trimmed(text.substr(0, i));  // a name may have one, too: DAY OF MONTH
        owner = trimmed(text.substr(i + 4));
    }
    return !owner.empty();
}

Names::Names(u16 database)
    : database_(database), dictionary_(ixopen(database, rv::file, 1), [](MMD* index) { fremod(index); })
{
}

u16 Names::file(const std::string& name) const { return dadfil(database_, name.c_str()); }

// Without a dictionary or a matching record the untouched Named comes back, and its place 0 means
// unknown.
Named Names::read(const std::string& file, const std::string& name, u16 flags) const
{
    Named named;
    if (!dictionary_) return named;
    DictionaryKey key{};
    keytext(file.c_str(), key.file, sizeof key.file);
    keytext(name.c_str(), key.variable, sizeof key.variable);
    key.flags = flags;
    const DMA address = ixexac(database_, dictionary_.get(), &key);
    MMD* record = address ? rcredf(database_, address, rv::file) : nullptr;
    if (!record) return named;
    read_place(reinterpret_cast<const char*>(fdget(record, rv::slot, 1)), named);
    u16 type;
    // Copied by bytes, since a field inside a record need not be aligned for a u16.
    std::memcpy(&type, fdget(record, rv::type, rv::type_w), sizeof type);
    named.type = named.place == 'R' ? t_doubleint : type_of(type);
    named.expansion = ctext(fdget(record, rv::expansion, 1)).line();
    fremod(record);
    return named;
}

// A number in place of the name is the slot itself, a negative one stands for a fixed value.
Named Names::find(const std::string& file, const std::string& name)
{
    // The line break keeps "AB" with "C" apart from "A" with "BC".
    const std::string key = file + '\n' + name;
    const auto found = known_.find(key);
    if (found != known_.end()) return found->second;
    Named named;
    char* end;
    const long number = std::strtol(name.c_str(), &end, 10);
    // "12" becomes F 12 and stays a string, "-8" becomes B -8 as a word of two bytes. "0" and
    // "12A" are looked up as names.
    if (number && !*end) {
        named.is_slot = true;
        named.place = number > 0 ? 'F' : 'B';
        named.number = i32(number);
        if (number < 0) {
            named.type = t_word;
            named.width = 2;
        }
    } else {
        named = read(file, name, rv::f_in_force);
    }
    // Unknown names are kept as well, so the dictionary is asked once for a pair.
    known_.emplace(key, named);
    return named;
}

u16 Names::index(const std::string& file, const std::string& name)
{
    char* end;
    const long number = std::strtol(name.c_str(), &end, 10);
    // Numbers from 1 to 99 are taken as they stand. Other names need an entry "INDEX name" with
    // place I, or the result is 0, which number_of() refuses.
    if (number > 0 && number < 100 && !*end) return u16(number);
    const Named named = read(file, "INDEX " + name, rv::f_hidden);
    return named.place == 'I' ? u16(named.number) : u16(0);
}
