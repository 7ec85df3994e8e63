// Calls of the runtime's functions and of those that a script declares.
#include "compiler.h"
#include "exports.h"

using namespace program;

namespace
{

// The letters in arguments are read by Compiler::arguments: w, d and t ask for a whole number, a
// real or a text, n for a text or a bare 0, and x takes the value as it is. Behind ? the values
// may be left out, and * repeats the last letter.
struct NativeFunction {
    std::string_view name;
    Kind result;
    const char* arguments;
};
// The position in this table is the function's Native number, as call() casts the index and
// native() looks the result up by it. The order has to stay that of the enumeration.
constexpr NativeFunction natives[] = {
#define N(name, result, arguments) {#name, result, arguments},
    PROGRAM_NATIVES(N)
#undef N
};

Typed type_of(Kind kind)
{
    return kind == whole  ? Typed{t_doubleint, 8}
           : kind == real ? Typed{t_double, 8}
           : kind == text ? Typed{t_string, 255}
                          : Typed{};
}

// The runtime's functions come first. Those of programs that take nothing work on their screen, as keys call them.
const krt_export* find_exported(const std::string& name)
{
    // Libraries are asked from tile 200 down to 1, so of two functions with the same name the one
    // on the higher tile wins. Tiles below 128 count as programs unless they are among the
    // services, and the entry functions of programs are passed over.
    constexpr u16 services[] = {40, 45, 66, 78, 81}, runtime = 128, last = 200;
    for (u16 tile = last; tile; --tile) {
        const krt_library* library = krt_library_of_tile(tile);
        const bool is_program =
            tile < runtime && std::find(std::begin(services), std::end(services), tile) == std::end(services);
        for (u16 i = 0; library && i < library->count; ++i) {
            const krt_export& offered = library->exports[i];
            if (offered.script && !(is_program && offered.entry) && !cmpbn(offered.name, name.c_str())) return &offered;
        }
    }
    return nullptr;
}

// The function itself is asked: it is called with asks_kind as the kind of its result and fills in
// the kinds of its arguments and result. Without a function the zeroed question comes back.
krt_call kinds_of(krt_script_fn function)
{
    krt_call question{};
    question.result.kind = script::asks_kind;
    if (function) function(question);
    return question;
}

}  // namespace

// The opening bracket has been taken by named_value(); whichever branch compiles the call must
// take the closing one. Special forms go first because their arguments can't be read by a list of
// kinds, and natives hide exported functions of the same name. Natives before first_by_name can't
// be reached by name.
Typed Compiler::call(const std::string& name)
{
    Typed result;
    if (special(name, result)) return result;
    for (u32 i = first_by_name; i < std::size(natives); ++i)
        if (capitals(natives[i].name) == name) return native(Native(i), arguments(natives[i].arguments));
    return exported(name);
}

// Words that look like functions, but whose arguments are no plain values.
bool Compiler::special(const std::string& name, Typed& result)
{
    constexpr std::pair<const char*, Type> casts[] = {
        {"WORD", t_word},           {"UNSIGNED", t_unsigned}, {"LWORD", t_lword},   {"CHAR", t_char},
        {"DOUBLEINT", t_doubleint}, {"FLOAT", t_float},       {"DOUBLE", t_double}, {"BYTE", t_uchar}};
    for (const auto& [text, type] : casts)
        if (name == text) {
            result = narrowed(type);
            return true;
        }
    // CHANGED with a single whole number, as in CHANGED(1), is the switch; with anything else it
    // asks whether an expression has changed. Both words are looked at before either is taken.
    const bool is_switch = word().sort == Word::whole && word(1).is(")");
    if (name == "STR") {
        result = expression();
        convert(result, text);
        expect(")");
    } else if (name == "AS_SIGNS") {
        result = expression();
        convert(result, text);
        expect(")");
        emit(Op::as_signs);
    } else if (name == "SIZEOF") {
        const Variable* found = variable(this->name("a variable"));
        if (!found) throw Refused("Only a variable has a size.");
        emit(Op::room, u32(found - out_->variables.data()));
        expect(")");
        result = {t_lword, 4};
    } else if (name == "CHANGED" && is_switch) {
        result = native(native_set_changed, arguments("w"));
    } else if (name == "CHANGED" || name == "OLD") {
        result = memory(name == "OLD" ? Op::old : Op::changed);
    } else if (name == "CHR") {
        result = first_letter();
    } else if (name == "EOR") {
        if (word().sort != Word::reference) throw Refused("eor() asks for the lines of a field or relation.");
        result = reference(std::string(take().text), Use::is_behind);
        expect(")");
    } else if (name == "FIND_DMA") {
        result = address();
    } else if (name == "OPEN_SELECT") {
        result = open_select();
    } else if (name == "RESTART") {
        result = restart();
    } else if (name == "TMPIDX") {
        result = temporary_index();
    } else if (name == "USING") {
        result = text_by_mask();
    } else {
        // HOLD_CHANGED only leaves a mark on the program here. It is then compiled like any other
        // function, hence the false.
        if (name == "HOLD_CHANGED") out_->tells_records = true;
        return false;
    }
    return true;
}

Typed Compiler::native(Native native, const Arguments& given)
{
    emit_call(Op::native, native, given);
    return type_of(natives[native].result);
}

// Its place among the functions that the program calls.
u32 Compiler::number_of(const std::string& name, const krt_export* function)
{
    // If the name is known, emplace keeps the old number and ignores the size offered. A new name
    // gets the current size and is appended at once, which keeps map and vector in step.
    const auto [known, is_new] = functions_.emplace(name, u32(out_->functions.size()));
    if (is_new) out_->functions.push_back({name, function ? function->script : nullptr});
    return known->second;
}

// A function that is declared but not found still gets a number, with a null pointer for its code.
// Only a name that is neither declared nor found is refused.
Typed Compiler::exported(const std::string& name)
{
    const auto declared = declared_.find(name);
    const auto known = functions_.find(name);
    u32 number = known == functions_.end() ? 0 : known->second;
    if (known == functions_.end()) {
        const krt_export* found = find_exported(name);
        if (!found && declared == declared_.end()) throw Refused("There is no function \"" + name + "\".");
        number = number_of(name, found);
    }
    const krt_script_fn function = out_->functions[number].call;
    const krt_call kinds = kinds_of(function);
    // The leading ? lets a script leave out values from any place on, since the function tells
    // kinds but not how many values it needs. A first argument that is a text gives "?nxx...". The
    // x* at the end lets surplus values through to the clearer refusal below.
    std::string taken = "?";
    for (const krt_value& value : kinds.argument) taken += value.kind == VALUE_TEXT ? 'n' : 'x';
    const Arguments given = arguments((taken + "x*").c_str());
    // The arguments have been compiled and checked all the same. What is emitted carries the name,
    // and the declaration alone decides the type of the result.
    if (!function) {
        emit(Op::missing, keep_text(name));
        return declared->second == t_void ? Typed{} : Typed{declared->second, 255};
    }
    if (given.types.size() > std::size(krt_call{}.argument)) throw Refused("A function takes at most 16 values.");
    emit_call(Op::function, number, given);
    Typed result = type_of(Kind(kinds.result.kind));
    // The declaration changes only the kind. A text result declared as a word becomes t_doubleint
    // of size 8, as convert() yields it; where the kinds agree, the type from type_of() stays.
    if (declared != declared_.end() && declared->second != t_void && result.kind() != none)
        convert(result, kind_of(declared->second));
    return result;
}

// _PWS.ScreenName, record.MMD_RCD.RCD_fl: read by name as the program runs. The stack holds what names the structure.
Typed Compiler::member(const std::string& root)
{
    // The dots between members are kept, the first one is not: .MMD_RCD.RCD_fl becomes
    // MMD_RCD.RCD_fl.
    std::string path;
    while (take(".")) path += (path.empty() ? "" : ".") + name("a member");
    // Being static, the pointer is looked up on the first call only, and a null is kept just as
    // well.
    static const auto kind_of_member = reinterpret_cast<u16 (*)(ctext, ctext)>(krt_find("langtables", "member_kind"));
    const Kind kind = kind_of_member ? Kind(kind_of_member(root.c_str(), path.c_str())) : none;
    if (kind == none) throw Refused(path + " can't be resolved.");
    const std::string reader = kind == text ? "MEMBER_TEXT" : kind == real ? "MEMBER_DECIMAL" : "MEMBER_NUMBER";
    const u32 number = number_of(reader, find_exported(reader));
    // The caller has already pushed the handle, or 0 for _PWS and _GBL. With root and path on top,
    // the stack matches the three types listed in the call below.
    push(root);
    push(path);
    emit_call(Op::function, number, {{{t_doubleint, 8}, {t_string, 64}, {t_string, 255}}, 0});
    return type_of(kind);
}

// ---- Arguments

// A plain variable is handed over itself: the function may write into it.
void Compiler::argument(Arguments& list, char kind)
{
    // The limit follows from emit_call(): two words with two bits a kind hold 32 kinds, and the
    // mask of variables has 32 bits.
    if (list.types.size() >= call_arguments) throw Refused("A function takes at most 32 values.");
    take("&");
    const size_t first = source_.at;
    const Variable* found = word().sort == Word::name ? variable(word().text) : nullptr;
    Typed value = expression();
    size_t length = source_.at - first;
    // An element such as A(I+1) counts as one word, so that it too can be handed over itself. In
    // A(1)+B(2) the first subscript closes before the last word, the length stays as it was, and
    // the sum is passed as a mere value.
    if (found && found->count && length > 3) {  // one subscript, closed by the last bracket
        size_t i = first + 1, open = 0;
        for (; i < source_.at; ++i) {
            if (source_.words[i].is("(")) ++open;
            if (source_.words[i].is(")") && !--open) break;
        }
        length = i + 1 == source_.at ? 1 : length;
    }
    const Word& start = source_.words[first];
    if (kind == 'n') kind = length == 1 && start.sort == Word::whole && !start.number ? 'x' : 't';  // 0: no text
    const Kind wanted = kind == 'w' ? whole : kind == 'd' ? real : kind == 't' ? text : value.kind();
    if (value.kind() == none) throw Refused("A value is missing: the function gives none.");
    // The bit is set only if no conversion follows, for a converted value is no longer the
    // variable. The second argument sets bit 1, which is 2.
    if (found && length == 1 && value.kind() == wanted) list.variables |= 1u << list.types.size();
    convert(value, wanted);
    list.types.push_back(value);
}

// Up to the closing bracket.
Compiler::Arguments Compiler::arguments(const char* kinds)
{
    Arguments list;
    bool may_end = false;
    char last = 'x';
    while (!word().is(")")) {
        // Once ? has been passed, the list may end anywhere. A * is not stepped over, so every
        // further value is taken with the last letter: "w*" needs one whole number and allows
        // more.
        if (*kinds == '?') {
            may_end = true;
            ++kinds;
        }
        if (!*kinds) throw Refused("The function takes fewer values.");
        if (*kinds != '*') last = *kinds++;
        if (!list.types.empty()) expect(",");
        argument(list, last);
    }
    take();
    if (*kinds && *kinds != '?' && *kinds != '*' && !may_end) throw Refused("The function takes more values.");
    return list;
}

void Compiler::emit_call(Op op, u32 number, const Arguments& list)
{
    // Four words follow the operation: the count, the mask of variables and two words of kinds.
    // The third argument has its kind in bits 4 and 5 of the first word, the seventeenth in bits 0
    // and 1 of the second. Whatever reads the code must know this layout.
    emit(op, number);
    Call call{u32(list.types.size()), list.variables, {0, 0}};
    for (u32 i = 0; i < call.count; ++i) call.kinds[i / 16] |= u32(list.types[i].kind()) << (i % 16 * 2);
    out_->code.insert(out_->code.end(), {call.count, call.variables, call.kinds[0], call.kinds[1]});
}

// ---- Special forms

Typed Compiler::narrowed(Type type)
{
    Typed value = expression();
    expect(")");
    convert(value, kind_of(type));
    // t_doubleint and t_double are the types that convert() itself yields, so there is nothing to
    // cut.
    if (type != t_doubleint && type != t_double) emit(Op::narrow, type);
    return {type, width_of(type)};
}

// chr() of a field tells an empty line from the end.
Typed Compiler::first_letter()
{
    // The test needs the closing bracket right behind the reference; a longer expression that
    // begins with one is compiled as an ordinary value.
    if (word().sort == Word::reference && word(1).is(")") && word().text[0] != '$') {
        const Typed letter = reference(std::string(take().text), Use::first_letter);
        expect(")");
        return letter;
    }
    Arguments list;
    argument(list, 'x');
    expect(")");
    if (list.types[0].kind() == real) convert(list.types[0], whole);
    native(list.types[0].kind() == text ? native_first_character : native_character, list);
    return {t_string, 1};
}

Typed Compiler::address()
{
    Typed found;
    // A reference that stands alone gives its address. Anything else is calculated and taken as
    // the address itself.
    if (word().sort == Word::reference && word(1).is(")")) {
        found = reference(std::string(take().text), Use::address);
    } else {
        found = expression();
        convert(found, whole);
    }
    expect(")");
    return found;
}

// Files and indexes are bare names, possibly with blanks: INVENTORY AUX by NUMBER
Typed Compiler::open_select()
{
    // The raw text is cut out instead of joining the words, because blanks within names count.
    const u32 from = word().from;
    while (!word().is(")") && word().sort != Word::end) take();
    const std::string written = capitals(trimmed(source_.text.substr(from, word().from - from)));
    expect(")");
    // The last BY divides, so a file name may contain one: A BY B BY C is the file A BY B with the
    // index C.
    const size_t by = written.rfind(" BY ");
    const std::string file(trimmed(std::string_view(written).substr(0, by)));
    const std::string index(by == written.npos ? "" : trimmed(std::string_view(written).substr(by + 4)));
    constexpr u32 temporary = 0xFFFF;
    const u16 number = names_.file(file);
    // 0 stands for no index when none was named, but for an unknown one when it was; the second
    // refusal below tells them apart.
    const u32 order = index.empty() ? 0 : index == "TEMP" ? temporary : names_.index(file, index);
    if (!number) throw Refused("There is no file \"" + file + "\".");
    if (!index.empty() && !order) throw Refused("The file " + file + " has no index \"" + index + "\".");
    root(file);
    if (expanded_.empty()) out_->files.push_back(number);  // its keys tell as much as its values
    push(number);
    push(order);
    push(file);
    return native(native_open_selection, {{{t_word, 2}, {t_word, 2}, {t_string, 20}}, 0});
}

// restart(h >= value): from the first entry whose first column is at least the value
Typed Compiler::restart()
{
    Arguments list;
    // Level 3 lies just above the comparisons, so reading h stops in front of >=. At level 2 the
    // whole of h >= value would become one truth value. This number has to follow the table of
    // operators.
    constexpr int behind_comparison = 3;
    list.types.push_back(binary(behind_comparison));
    convert(list.types[0], whole);
    if (take(">=") || take("=") || take("==") || take(",")) list.types.push_back(binary(behind_comparison));
    if (list.types.back().kind() == none) throw Refused("A value is missing: the function gives none.");
    expect(")");
    return native(native_restart, list);
}

// (0L,0L) drops it, (0L, type,size, ..., 0L) says what its columns hold, (&value,size, ..., &address,8, 0L) adds a row
Typed Compiler::temporary_index()
{
    // This must be seen before arguments() runs, since argument() drops the sign.
    if (word().is("&")) {
        const Arguments row = arguments("x*");
        // One pair, the address with its size and the final 0L make 5 values; each further pair
        // adds two, so the count is odd.
        if (row.types.size() < 5 || row.types.size() % 2 == 0)
            throw Refused("A row has pairs of value and size, then the address with its size, then 0L.");
        return native(native_index_row, row);
    }
    const Arguments columns = arguments("w*");
    if (columns.types.size() == 2) {
        emit_call(Op::native, native_index_drop, columns);
        return {};
    }
    // Here a 0L stands at both ends: one pair gives 4 values, two give 6, so the count is even.
    if (columns.types.size() < 4 || columns.types.size() % 2)
        throw Refused("An index has 0L, pairs of type and size, then 0L.");
    return native(native_index_columns, columns);
}

// CHANGED(x), OLD(x): values are kept by the text of the expression.
Typed Compiler::memory(Op op)
{
    const u32 from = word().from;
    Typed value = expression();
    std::string written = capitals(source_.text.substr(from, word().from - from));
    written.erase(std::remove(written.begin(), written.end(), ' '), written.end());
    // The key is the written text in capitals without blanks, so CHANGED(a + 1) and CHANGED(A+1)
    // share the place CA+1. The letter in front keeps OLD of the same expression apart.
    const auto [found, is_new] = memories_.emplace((op == Op::changed ? "C" : "O") + written, out_->memories);
    if (is_new) ++out_->memories;
    // With a second argument OLD becomes remember. That argument is a single word and is dropped.
    if (op == Op::old && take(",")) {
        take();
        op = Op::remember;
    }
    expect(")");
    // Values are kept as texts, so the result is turned back into the kind of the expression. The
    // type from before the conversion is returned, as it knows the size better.
    const Typed given = value;
    convert(value, text);
    emit(op, found->second);
    if (op == Op::changed) return {t_word, 2};
    convert(value, given.kind());
    return given;
}

// using(size, mask, target, value ..., 0L)
Typed Compiler::text_by_mask()
{
    Arguments list;
    for (const char kind : {'w', 't', 't'}) {
        argument(list, kind);
        if (!take(",")) break;
    }
    while (!word().is(")") && word().sort != Word::end) {
        // Only a 0 right in front of the closing bracket ends the list; one further forward is a
        // value like the others.
        if (word().sort == Word::whole && !word().number && word(1).is(")")) {
            take();
            break;
        }
        argument(list, 't');
        if (!take(",")) break;
    }
    expect(")");
    // Size, mask and target take three of the 16 places, which leaves 13.
    if (list.types.size() > 16) throw Refused("A mask takes at most 13 values here.");
    const krt_export* found = find_exported("USING");
    if (!found || list.types.size() < 3) throw Refused("using() needs a size, a mask and a variable.");
    emit_call(Op::function, number_of("USING", found), list);
    return {t_string, 255};
}
