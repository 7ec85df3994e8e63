// Operators, by their rank.
#include "compiler.h"

using namespace program;

namespace
{

// The depth bounds the recursion of unary() and nested() before it can exhaust the machine's
// stack. The length only caps the size that is noted for joined texts.
constexpr u32 deepest = 150, longest_text = 4096;

struct Operator {
    const char* sign;
    int level;  // 0 binds least
    Compare compare = is_equal;
};
// binary() sends levels below this one to shortcut() and those above to calculate(). The number 6
// in calculate() and the 3 in Compiler::restart() depend on the same table, so a new level means
// changing them too.
constexpr int comparing = 2;
constexpr Operator operators[] = {
    {"OR", 0},
    {"AND", 1},
    {"=", comparing, is_equal},
    {"==", comparing, is_equal},
    {"#", comparing, is_different},
    {"<", comparing, is_less},
    {">", comparing, is_greater},
    {"<=", comparing, is_not_greater},
    {">=", comparing, is_not_less},
    {"|", 3},
    {"&", 4},
    {"<<", 5},
    {">>", 5},
    {"+", 6},
    {"-", 6},
    {"*", 7},
    {"/", 7},
    {"%", 7},
};
constexpr int tightest = 7;

const Operator* operator_at(const Word& word, int level)
{
    for (const Operator& known : operators)
        if (known.level == level && word.is(known.sign)) return &known;
    return nullptr;
}

}  // namespace

// Counts the nesting for as long as it lives, also when a refusal unwinds the stack. If the
// constructor refuses, its destructor doesn't run, which is why it counts only after the test.
struct Compiler::Deeper {
    explicit Deeper(Compiler& compiler) : compiler_(compiler)
    {
        if (compiler_.depth_ >= deepest) throw Refused("The expression is nested too deeply.");
        ++compiler_.depth_;
    }
    ~Deeper() { --compiler_.depth_; }
    Compiler& compiler_;
};

// Each level first reads an operand of the next tighter one, then goes on as long as its own
// operators follow. In 1 + 2 * 3 level 6 takes the 1 and the +, and its right side, read at level
// 7, takes 2 * 3 whole. The loop groups from the left: 9 - 3 - 2 is 4.
Typed Compiler::binary(int level)
{
    if (level > tightest) return unary();
    Typed left = binary(level + 1);
    while (const Operator* found = operator_at(word(), level)) {
        take();
        if (left.kind() == none) throw Refused(std::string("There is no value in front of \"") + found->sign + "\".");
        if (level < comparing)
            left = shortcut(found->sign, left, level);
        else if (level == comparing)
            left = compare(found->compare, left, level);
        else
            left = calculate(found->sign, left, level);
    }
    return left;
}

Typed Compiler::shortcut(const std::string& sign, Typed left, int level)
{
    truth(left);
    // The jump is emitted before the right side and gets its target behind it, so the right side
    // is skipped once the left has decided. Both sides are made truth values first, and the result
    // is a word either way.
    const u32 known = emit(sign == "AND" ? Op::and_else : Op::or_else);
    Typed right = binary(level + 1);
    truth(right);
    patch(known);
    return {t_word, 2};
}

Typed Compiler::compare(Compare how, Typed left, int level)
{
    Typed right = binary(level + 1);
    if (left.kind() == text && right.kind() == text) {
        emit(Op::compare_text, how);
    } else {
        // Unless both are whole or both are texts, they are compared as reals: the text "12"
        // equals the number 12.
        const Kind kind = left.kind() == whole && right.kind() == whole ? whole : real;
        // The right value already lies on top, so the left one is converted one place below it.
        convert(left, kind, 1);
        convert(right, kind);
        emit(kind == whole ? Op::compare : Op::compare_real, how);
    }
    return {t_word, 2};
}

Typed Compiler::calculate(const std::string& sign, Typed left, int level)
{
    Typed right = binary(level + 1);
    // One text is enough to make + a joining: "AB" + 5 gives a text of at most 2 + 20 characters,
    // 20 being what convert() notes for a number.
    if (sign == "+" && (left.kind() == text || right.kind() == text)) {
        convert(left, text, 1);
        convert(right, text);
        emit(Op::join);
        return {t_string, std::min(left.size + right.size, longest_text)};
    }
    constexpr std::pair<const char*, std::pair<Op, Op>> known[] = {
        {"+", {Op::add, Op::add_real}},
        {"-", {Op::subtract, Op::subtract_real}},
        {"*", {Op::multiply, Op::multiply_real}},
        {"/", {Op::divide, Op::divide_real}},
        {"%", {Op::remainder, Op::remainder_real}},
        {"&", {Op::bits_and, Op::bits_and}},
        {"|", {Op::bits_or, Op::bits_or}},
        {"<<", {Op::shift_left, Op::shift_left}},
        {">>", {Op::shift_right, Op::shift_right}},
    };
    // Levels 3 to 5 work on bits and turn reals and texts into whole numbers. From level 6 on, two
    // texts are calculated as reals, except for the joining above.
    const bool is_bits = level < 6;
    const Kind kind = is_bits || (left.kind() == whole && right.kind() == whole) ? whole : real;
    convert(left, kind, 1);
    convert(right, kind);
    for (const auto& [text, ops] : known)
        if (sign == text) emit(kind == whole ? ops.first : ops.second);
    if (kind == real) return {t_double, 8};
    // The wider operand gives the type: a word plus a t_doubleint is a t_doubleint of size 8.
    return left.size > right.size ? left : right;
}

Typed Compiler::unary()
{
    const Deeper deeper(*this);
    // In front of a value # negates its truth; between two values it is the comparison. They can't
    // be confused, as binary() looks for an operator only after a complete operand. The sign binds
    // tighter than any operator, so # a = b compares the negated a with b.
    if (take("#")) {
        Typed value = unary();
        truth(value, true);
        return {t_word, 2};
    }
    if (!take("-")) return primary();
    // A negative number becomes one constant. With a bracket behind it, as in -12[1;1], the part
    // has to be cut from 12 first and negated afterwards.
    if (word().sort == Word::whole && !word(1).is("[")) {
        push(-take().number);
        return {t_lword, 4};
    }
    Typed value = unary();
    if (value.kind() == text) convert(value, real);
    if (value.kind() == none) throw Refused("There is no value behind \"-\".");
    emit(value.kind() == whole ? Op::negate : Op::negate_real);
    return value;
}

Typed Compiler::primary()
{
    Typed value;
    switch (word().sort) {
        case Word::whole:
            // The type is chosen before take() moves on: 32767 is a word, 32768 a t_doubleint.
            value = std::abs(word().number) < 32768 ? Typed{t_word, 2} : Typed{t_doubleint, 8};
            push(take().number);
            break;
        case Word::fraction:
            // The code holds the index that the fraction gets in the next line, so emitting comes
            // before appending.
            emit(Op::fraction, u32(out_->fractions.size()));
            out_->fractions.push_back(take().decimal);
            value = {t_double, 8};
            break;
        case Word::quoted:
            value = {t_string, u32(word().text.size())};
            push(take().text);
            break;
        case Word::reference:
            value = reference(std::string(take().text), Use::value);
            break;
        case Word::name:
            value = named_value();
            break;
        default:
            if (!take("("))
                throw Refused(word().sort == Word::end ? "A value is missing."
                                                       : "\"" + word().text + "\" stands where a value is missing.");
            value = expression();
            expect(")");
    }
    while (word().is("[")) value = part_of(value);
    return value;
}

// s[a,b] from the a-th to the b-th character, s[a;n] n characters
Typed Compiler::part_of(Typed from)
{
    // The conversion has to come before the bounds are compiled, while the value still lies on top
    // of the stack. The size returned is that of the whole text, an upper limit for the part.
    convert(from, text);
    expect("[");
    Typed first = expression();
    convert(first, whole);
    const bool is_length = take(";");
    if (!is_length) expect(",");
    Typed second = expression();
    convert(second, whole);
    expect("]");
    emit(is_length ? Op::from_for : Op::from_to);
    return from;
}

Typed Compiler::named_value()
{
    const std::string name = take().text;
    if (const Variable* found = variable(name)) {
        const u32 number = u32(found - out_->variables.data());
        const Typed type{found->type, found->size};
        // A plain variable followed by a bracket is not loaded but goes on to call(), so a
        // function may share its name. For an array the bracket is always the subscript.
        if (!found->count && !word().is("(")) {
            emit(Op::load, number);
            if (!word().is(".")) return type;
            // The value just loaded serves as the handle that member() expects beneath the two
            // names. For _PWS and _GBL a 0 takes its place.
            Typed handle = type;
            convert(handle, whole);
            return member(name);
        }
        if (found->count) {
            expect("(");
            Typed place = expression();
            convert(place, whole);
            expect(")");
            emit(Op::load_at, number);
            return type;
        }
    }
    if (take("(")) return call(name);
    if (word().is(".") && (name == "_PWS" || name == "_GBL")) {
        push(0);
        return member(name);
    }
    if (name[0] == '_') return system_value(name);
    throw Refused("\"" + name + "\" is not known.");
}

Typed Compiler::system_value(const std::string& name)
{
    constexpr std::pair<const char*, Type> segments[] = {
        {"_WORD", t_word},     {"_LWORD", t_lword},   {"_DOUBLEINT", t_doubleint},
        {"_FLOAT", t_float},   {"_DOUBLE", t_double}, {"_STRING", t_string},
        {"_BUFFER", t_buffer}, {"_SUBNUM", t_line},   {"_DBNUM", t_database}};
    for (const auto& [text, type] : segments)
        if (name == text) {
            // These names are constants: the number of the type itself is pushed, and the result
            // is a word.
            push(type);
            return {t_word, 2};
        }
    constexpr std::pair<const char*, System> values[] = {
        {"_ENVIRONMENT", system_flags},      {"_CENTER", system_center}, {"_ROW", system_row},
        {"_BODYLENGTH", system_bodylength},  {"_PAGE", system_page},     {"_DBAPL", system_database},
        {"_DATABASE_ID", system_database_id}};
    for (const auto& [text, number] : values)
        if (name == text) {
            emit(Op::system, number);
            return {t_lword, 4};
        }
    if (name == "_SUBFIELD") {
        emit(Op::subfield);
        return {t_word, 2};
    }
    if (name != "_KEY") throw Refused("\"" + name + "\" is not known.");
    // The columns of a key are values of their own: a part of it is the column that stands there.
    Arguments part;
    if (take("[")) {
        // The first value may be closed by a semicolon or a comma, the second only by the bracket.
        // Without brackets 1 and 1 are pushed instead, so _KEY alone means the same as _KEY[1;1].
        for (const char* closing : {";", "]"}) {
            part.types.push_back(expression());
            convert(part.types.back(), whole);
            if (!(closing[0] == ';' && take(","))) expect(closing);
        }
    } else {
        push(1);
        push(1);
        part.types.assign(2, {t_word, 2});
    }
    return native(native_key_part, part);
}

// Changes the value on the stack and its description together; below says how many values lie
// above it. Nothing is emitted if the kind is right already, so callers may convert without asking
// first.
void Compiler::convert(Typed& from, Kind to, u32 below)
{
    const Kind kind = from.kind();
    if (kind == none) throw Refused("A value is missing: the function gives none.");
    if (kind == to) return;
    if (to == real) emit(kind == whole ? Op::whole_to_real : Op::text_to_real, below);
    if (to == whole) emit(kind == real ? Op::real_to_whole : Op::text_to_whole, below);
    if (to == text) emit(kind == whole ? Op::whole_to_text : Op::real_to_text, below);
    from = to == real ? Typed{t_double, 8} : to == whole ? Typed{t_doubleint, 8} : Typed{t_string, 20};
}

void Compiler::truth(Typed& value, bool opposite)
{
    if (value.kind() == none) throw Refused("A value is missing: the function gives none.");
    emit(value.kind() == whole ? Op::is_true : value.kind() == real ? Op::is_true_real : Op::is_true_text, opposite);
    value = {t_word, 2};
}

// An expression that stands in another text: a subscript inside a reference, or what the dictionary puts in its place.
Typed Compiler::nested(const std::string& text)
{
    const Deeper deeper(*this);
    // The line is read before the source is exchanged, so that the words of the inner text carry
    // the line of the outer one. The outer source returns only when the inner text has been used
    // up to its end.
    const u32 line = word().line;
    Source outer = std::exchange(source_, {text, {}, 0});
    source_.words = read_words({text, {{0, line}}});
    const Typed value = expression();
    if (word().sort != Word::end) throw Refused("\"" + word().text + "\" was not expected in \"" + text + "\".");
    source_ = std::move(outer);
    return value;
}

// Gives null for an unknown name. The pointer leads into a vector and holds only until a variable
// is added to it.
const Variable* Compiler::variable(const std::string& name) const
{
    const auto found = variables_.find(name);
    return found == variables_.end() ? nullptr : &out_->variables[found->second];
}
