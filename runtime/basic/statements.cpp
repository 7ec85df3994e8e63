// Statements and declarations of a script.
#include "compiler.h"
#include "guards.h"
#include <algorithm>
#include <span>

using namespace program;

namespace
{

// A type name counts as one only when another name follows, see statement().
constexpr std::pair<const char*, Type> types[] = {
    {"VOID", t_void},   {"CHAR", t_char},         {"BYTE", t_uchar},    {"UCHAR", t_uchar},
    {"WORD", t_word},   {"UNSIGNED", t_unsigned}, {"LWORD", t_lword},   {"DOUBLEINT", t_doubleint},
    {"FLOAT", t_float}, {"DOUBLE", t_double},     {"STRING", t_string}, {"BUFFER", t_buffer},
};
// These can't be labels, so a line "ELSE:" is read as a statement.
constexpr const char* keywords[] = {"IF",    "ELSE",     "WHILE", "ENDWHILE", "FOR",    "NEXT",
                                    "BREAK", "CONTINUE", "GOTO",  "CALL",     "RETURN", "END"};
// An instruction has 24 bits for its number, so addresses below 1 << 23 fit as jump targets.
constexpr u32 most_data = 4 << 20, most_code = 1 << 23, usual_text = 255;

bool is_keyword(const std::string& name)
{
    return std::find(std::begin(keywords), std::end(keywords), name) != std::end(keywords);
}

}  // namespace

// _DONE is declared before the first line, so scripts can use it without declaring it.
Compiler::Compiler(u16 database, std::vector<program::Fault>& faults)
    : out_(std::make_shared<Program>()), faults_(faults), names_(database)
{
    out_->database = database;
    declare("_DONE", t_word, 0, 0);
}

// May be called for several texts before finish(). They share variables and labels, and a loop may
// stay open from one to the next.
void Compiler::add(std::string_view text)
{
    for (const Statements& statements : read_lines(text)) line(statements);
}

// To be called once, behind the last add(). Jumps can lead forward, so labels are resolved only
// now. The program comes back even when there were faults, so the caller has to look at those.
std::shared_ptr<Program> Compiler::finish()
{
    const auto fault = [&](u32 line, const std::string& text, const std::string& reason) {
        if (faults_.size() < most_faults) faults_.push_back({line, text, reason});
    };
    for (const Loop& loop : loops_)
        fault(out_->line_at(loop.start), loop.counts ? "for" : "while",
              loop.counts ? "This loop has no next." : "This loop has no endwhile.");
    // Stops a run that falls off the last line, and gives a label at the very end an instruction
    // to stand on.
    statement_ = emit(Op::end);
    const auto label = [&](const std::string& name, u32 line) {
        const auto found = labels_.find(name);
        if (found == labels_.end()) fault(line, name, "There is no label \"" + name + "\".");
        return found == labels_.end() ? 0 : found->second;
    };
    // Has to come before the sections: the entries of SCREEN are read out of the patched jumps.
    for (const Jump& jump : jumps_) patch(jump.word, label(jump.label, jump.line));
    for (const auto& [section, name] : sections_) {
        const u32 at = label(name, 0);
        if (section == "HEADER") out_->header = at;
        if (section == "FOOTER") out_->footer = at;
        if (section == "FINISH") out_->finish = at;
        if (section != "SCREEN" || !at) continue;
        // Behind its label stand nothing but gotos, each a statement of two words.
        for (u32 pc = at;
             pc + 1 < here() && Op(out_->code[pc] & 255) == Op::statement && Op(out_->code[pc + 1] & 255) == Op::jump;
             pc += 2)
            out_->entries.push_back(out_->code[pc + 1] >> 8);
    }
    return out_;
}

// ---- Words

const Word& Compiler::word(size_t ahead) const
{
    // Looking past the end gives the last word again, so callers may look ahead freely. There must
    // be at least one word.
    return source_.words[std::min(source_.at + ahead, source_.words.size() - 1)];
}

// The last word is not stepped over, so the position stays valid. The result points into
// source_.words and has to be copied before those are replaced.
const Word& Compiler::take()
{
    const Word& taken = word();
    if (source_.at + 1 < source_.words.size()) ++source_.at;
    return taken;
}

bool Compiler::take(const char* sign_or_name)
{
    if (!word().is(sign_or_name)) return false;
    take();
    return true;
}

// The exception ends the whole line; Compiler::line() turns it into a fault.
void Compiler::expect(const char* sign)
{
    if (!take(sign)) throw Refused(std::string("\"") + sign + "\" is missing.");
}

std::string Compiler::name(const char* what)
{
    if (word().sort != Word::name) throw Refused(std::string("The name of ") + what + " is missing.");
    return take().text;
}

// ---- Code

u32 Compiler::emit(Op op, u32 number)
{
    if (here() >= most_code) throw Refused("The program is too long.");
    // The operation fills the low 8 bits and the number the 24 above, so number 5 is stored as 5
    // << 8. The returned address is what patch() needs later.
    out_->code.push_back(u32(op) | number << 8);
    return here() - 1;
}

// Keeps the operation and replaces its number, for jumps emitted before their target was known.
void Compiler::patch(u32 at, u32 target) { out_->code[at] = (out_->code[at] & 255) | target << 8; }

// The jump goes out without a target, and finish() fills it in. The line is kept for the fault in
// case the label doesn't exist.
void Compiler::jump_to_label(Op op, const std::string& label)
{
    const u32 line = word().line;
    jumps_.push_back({emit(op), line, label});
}

void Compiler::push(i64 number)
{
    // Numbers from 0 to 8388607 travel inside the instruction. Negative and greater ones go into a
    // table.
    if (number >= 0 && number < 1 << 23) {
        emit(Op::small, u32(number));
        return;
    }
    // For a number that is already there emplace() changes nothing and hands back its old index,
    // so equal numbers share one entry.
    const auto [found, is_new] = numbers_.emplace(number, u32(out_->numbers.size()));
    if (is_new) out_->numbers.push_back(number);
    emit(Op::number, found->second);
}

// Equal texts share one entry, in the same way as the numbers.
u32 Compiler::keep_text(const std::string& text)
{
    const auto [found, is_new] = texts_.emplace(text, u32(out_->texts.size()));
    if (is_new) out_->texts.push_back(text);
    return found->second;
}

void Compiler::push(const std::string& text) { emit(Op::literal, keep_text(text)); }

// ---- Lines

void Compiler::line(const Statements& text)
{
    // A refusal can leave expand() between its push and its pop, so the height is restored in the
    // catch.
    const size_t expanded = expanded_.size();
    depth_ = 0;
    try {
        // The words start out empty: if read_words() refuses the text, the fault below takes its
        // line from the text instead of from a word.
        source_ = {text.text, {}, 0};
        source_.words = read_words(text);
        // A label emits nothing. It stands for the address of whatever comes next.
        if (is_label()) {
            const std::string label = take().text;
            if (!labels_.emplace(label, here()).second) throw Refused("There are two labels \"" + label + "\".");
            return;
        }
        statements();
        // statements() stops in front of an ELSE and if_() takes its own, so one that is left over
        // has no IF.
        if (take("ELSE")) throw Refused("This else has no if.");
    } catch (const Refused& refused) {
        expanded_.resize(expanded);
        // Further faults are dropped silently, but the remaining lines are still compiled.
        if (faults_.size() >= most_faults) return;
        const u32 number = source_.words.empty() ? text.line_at(0) : word().line;
        faults_.push_back({number, std::string(trimmed(text.text)), refused.what()});
    }
}

bool Compiler::is_label() const
{
    // Nothing may follow the colon: "A: B" is two statements, not a label with a statement.
    return word().sort == Word::name && word(1).is(":") && word(2).sort == Word::end && !is_keyword(word().text);
}

void Compiler::statements()
{
    // The ELSE is left in place for the if_() that called this. Empty statements between colons
    // are allowed.
    while (word().sort != Word::end && !word().is("ELSE")) {
        if (take(":")) continue;
        statement();
        if (word().sort != Word::end && !word().is("ELSE") && !word().is(":"))
            throw Refused("\"" + word().text + "\" was not expected here.");
    }
}

void Compiler::statement()
{
    // Op::statement opens the code of a statement. while_() uses its address as the start of the
    // loop, and finish() looks for it when it gathers the entries.
    statement_ = emit(Op::statement);
    // A new row is added only when the line changes, so several statements of one line share a
    // row.
    if (out_->lines.empty() || out_->lines.back().line != word().line) out_->lines.push_back({statement_, word().line});
    if (take("??")) return print();
    if (word().sort == Word::name) {
        // Without a name behind it the word is no declaration and goes on to the tests below.
        for (const auto& [text, type] : types)
            if (word().is(text) && word(1).sort == Word::name) {
                take();
                return declare(type);
            }
        if (take("IF")) return if_();
        if (take("WHILE")) return while_();
        if (take("ENDWHILE")) return endwhile();
        if (take("FOR")) return for_();
        if (take("NEXT")) return next();
        if (take("BREAK")) return leave(false);
        if (take("CONTINUE")) return leave(true);
        if (take("GOTO")) return jump_to_label(Op::jump, name("the label"));
        if (take("CALL")) return jump_to_label(Op::call, name("the label"));
        if (take("RETURN")) return void(emit(Op::back));
        if (take("END")) return void(emit(Op::end));
        // Only the label's name is noted, and finish() looks it up, so the label may come later. A
        // second HEADER(x) replaces the first. Anything but this exact form of four words is read
        // as an ordinary statement.
        for (const char* section : {"HEADER", "FOOTER", "FINISH", "SCREEN"})
            if (word().is(section) && word(1).is("(") && word(2).sort == Word::name && word(3).is(")")) {
                sections_[section] = word(2).text;
                source_.at += 4;
                return;
            }
    }
    if (is_assignment()) return assign();
    expression();
}

// ---- Assignments

bool Compiler::is_assignment() const
{
    // Looks ahead without taking a word or emitting code, so statement() can still choose the
    // other way.
    if (word().sort == Word::reference) return word(1).is("=");
    if (word().sort != Word::name) return false;
    size_t ahead = 1;
    // Skips the index up to its matching bracket. In "A(B(1))=2" the count goes 1, 2, 1, 0, and
    // the word behind is the "=".
    if (word(1).is("("))
        for (u32 open = 0; word(ahead).sort != Word::end; ++ahead) {
            if (word(ahead).is("(")) ++open;
            if (word(ahead).is(")") && !--open) {
                ++ahead;
                break;
            }
        }
    return word(ahead).is("=");
}

void Compiler::assign()
{
    // The target comes first, because the index of an element or the line of a field must be
    // pushed ahead of the value.
    const Target to = target();
    expect("=");
    store(to, expression());
}

// Takes the words left of the "=" and tells where the value goes. For elements and fields it also
// emits code, so it must be called just once for an assignment.
Compiler::Target Compiler::target()
{
    if (word().sort == Word::reference) return field_target();
    const std::string name = this->name("a variable");
    if (name == "_SUBFIELD") return {Target::subfield, 0, {t_word, 2}};
    // Among the system values just these four can be set.
    constexpr std::pair<const char*, System> assignable[] = {
        {"_ENVIRONMENT", system_flags}, {"_CENTER", system_center}, {"_ROW", system_row}, {"_PAGE", system_page}};
    for (const auto& [text, number] : assignable)
        if (name == text) return {Target::system, number, {t_lword, 4}};
    const Variable* found = variable(name);
    if (!found) throw Refused("\"" + name + "\" can't be given a value.");
    // Number and type are copied before expression() runs, because the pointer would not survive a
    // growing of the variables.
    const u32 number = u32(found - out_->variables.data());
    const Typed type{found->type, found->size};
    if (!take("(")) return {Target::variable, number, type};
    if (!found->count) throw Refused("\"" + name + "\" is no array.");
    Typed place = expression();
    convert(place, whole);
    expect(")");
    return {Target::element, number, type};
}

void Compiler::store(const Target& target, Typed value)
{
    // The value is brought to the kind of the target first, as the store instructions are chosen
    // by place and not by type.
    convert(value, target.type.kind());
    switch (target.sort) {
        case Target::variable:
            emit(Op::store, target.number);
            return;
        case Target::element:
            emit(Op::store_at, target.number);
            return;
        case Target::system:
            emit(Op::set_system, target.number);
            return;
        case Target::subfield:
            // The 1 marks writing; reference() emits the same operation without it to read.
            emit(Op::subfield, 1);
            return;
        case Target::field:
            emit(Op::set_field, target.number);
            return;
    }
}

// ---- Declarations

void Compiler::declare(Type type)
{
    // In "STRING A(10)[30], F()" A becomes an array of 10 texts of size 30, while F is a function:
    // its result type is noted and it gets no room. VOID is good for functions only.
    do {
        const std::string name = this->name("a variable");
        u32 count = 0, size = usual_text;
        bool is_function = false;
        const auto number = [&](const char* closing) {
            // Limiting the number here lets it fit a u32, and keeps the product of count and width
            // in declare() within 64 bits.
            if (word().sort != Word::whole || word().number < 1 || word().number > most_data)
                throw Refused("The size of \"" + name + "\" must be a number from 1 up.");
            const u32 value = u32(take().number);
            expect(closing);
            return value;
        };
        if (take("(")) {
            is_function = take(")");
            if (!is_function) count = number(")");
        }
        if (take("[")) size = number("]");
        if (is_function)
            declared_[name] = type;
        else if (type == t_void)
            throw Refused("\"" + name + "\" can't hold nothing.");
        else
            declare(name, type, count, size);
    } while (take(","));
}

// Declared again it may grow: its place is found through the table, so code made before knows the new one.
u32 Compiler::declare(const std::string& name, Type type, u32 count, u32 size)
{
    const bool is_text = kind_of(type) == text;
    // A size in brackets counts for texts only. Numbers have the width of their type.
    if (!is_text) size = width_of(type);
    const auto found = variables_.find(name);
    if (found != variables_.end()) {
        const Variable& old = out_->variables[found->second];
        // The two negations compare array with plain variable, not the counts themselves: an array
        // may come back with another count.
        if (old.type != type || !old.count != !count) throw Refused("\"" + name + "\" was declared as something else.");
        if (size <= old.size && count <= old.count) return found->second;
        // Neither measure shrinks: 5 texts of 30 declared again as 3 of 40 become 5 of 40.
        size = std::max(size, old.size);
        count = std::max(count, old.count);
    }
    // At least one byte more than the size, rounded to an even number: 30 and 31 both take 32, and
    // 255 takes 256.
    const u32 width = is_text ? (size + 2) & ~1u : size;
    u32& end = out_->data_size;
    u32 place = std::max(end, first_variable);
    // Numbers start at a multiple of their width: from 21 a width of 4 moves on to 24.
    if (!is_text) place = (place + width - 1) / width * width;
    // Multiplied in 64 bits, since count and width may each be in the millions. The min() keeps
    // the subtraction from going below zero.
    if (u64(width) * std::max(count, 1u) > most_data - std::min(place, most_data))
        throw Refused("The variables take too much room.");
    end = place + width * std::max(count, 1u);
    const Variable made{name, type, place, size, count};
    if (found != variables_.end()) {
        // A variable that grew keeps its number and gets a new place at the end. Its old room
        // isn't used again.
        out_->variables[found->second] = made;
        return found->second;
    }
    out_->variables.push_back(made);
    return variables_[name] = u32(out_->variables.size() - 1);
}

// The number of variables so far makes the name new at each call. It is meant for numeric types,
// whose size declare() works out itself.
u32 Compiler::hidden(Type type) { return declare("." + std::to_string(out_->variables.size()), type, 0, 0); }

// ---- Conditions and loops

void Compiler::if_()
{
    // An IF inside an IF comes back here through statements(), so the limit keeps one long line
    // from using up the stack.
    constexpr u32 deepest = 500;
    const Keep<u32> inside(conditions_, conditions_ + 1);
    if (conditions_ > deepest) throw Refused("Too many conditions stand in one line.");
    const size_t loops = loops_.size();
    Typed condition = expression();
    truth(condition);
    // A false condition jumps to the ELSE part, or behind everything if there is none. The end of
    // the true part needs its own jump over the ELSE part. An ELSE goes to the innermost IF still
    // without one, as that asks first.
    const u32 otherwise = emit(Op::jump_if_false);
    statements();
    if (take("ELSE")) {
        const u32 behind = emit(Op::jump);
        patch(otherwise);
        statements();
        patch(behind);
    } else {
        patch(otherwise);
    }
    // A loop that both begins and ends inside the condition is fine, as the number of open loops
    // is then the same again.
    if (loops_.size() != loops) throw Refused("A loop can't begin or end inside a condition.");
}

void Compiler::while_()
{
    // Opened before the condition is compiled: if that is refused, the ENDWHILE still finds its
    // loop and isn't reported as well. The loop starts at this statement, so the condition is
    // worked out anew on each turn.
    loops_.push_back({false, statement_, {}, {}, 0, 0, 0});
    Typed condition = expression();
    truth(condition);
    loops_.back().ends.push_back(emit(Op::jump_if_false));
}

void Compiler::endwhile()
{
    if (loops_.empty() || loops_.back().counts) throw Refused("This endwhile has no while.");
    // CONTINUE goes back to the condition. BREAK and a false condition must land behind this jump,
    // so they are patched after it is emitted.
    patch(emit(Op::jump), loops_.back().start);
    for (const u32 word : loops_.back().turns) patch(word, loops_.back().start);
    for (const u32 word : loops_.back().ends) patch(word);
    loops_.pop_back();
}

// The counter runs beside the variable in its full width: a word that counts to its greatest number ends there.
void Compiler::for_()
{
    // The start stays 0 until the head is complete. If the head is refused, next() sees the 0 and
    // closes the loop without counting code.
    loops_.push_back({true, 0, {}, {}, 0, 0, 0});
    const Target counted = target();
    if (counted.sort != Target::variable) throw Refused("A loop counts with a plain variable.");
    const Kind kind = counted.type.kind();
    if (kind == text) throw Refused("A loop counts with a number.");
    const Type type = kind == real ? t_double : t_doubleint;
    const u32 counter = hidden(type), limit = hidden(type), step = hidden(type);
    // Start, limit and step are worked out once, ahead of the loop, so later changes to what they
    // were made from have no effect.
    const auto keep = [&](u32 place, Typed value) {
        convert(value, kind);
        emit(Op::store, place);
    };
    expect("=");
    keep(counter, expression());
    expect("TO");
    keep(limit, expression());
    if (take("STEP")) {
        keep(step, expression());
    } else {
        push(1);
        keep(step, {t_word, 2});
    }
    Loop& loop = loops_.back();
    loop.variable = counted.number;
    loop.counter = counter;
    loop.step = step;
    // next() jumps back here, behind the code that sets the counter, limit and step.
    loop.start = emit(Op::statement);
    for (const u32 value : {counter, limit, step}) emit(Op::load, value);
    emit(kind == real ? Op::goes_on_real : Op::goes_on);
    loop.ends.push_back(emit(Op::jump_if_false));
    // The variable gets its value only after the test, so when the loop ends it isn't overwritten
    // with the value that failed.
    emit(Op::load, counter);
    emit(Op::store, counted.number);
}

void Compiler::next()
{
    if (loops_.empty() || !loops_.back().counts) throw Refused("This next has no for.");
    const Loop& loop = loops_.back();
    // CONTINUE lands on the counting code, not at the start, or the loop would stand still.
    for (const u32 word : loop.turns) patch(word);
    if (loop.start) {
        // Counting goes on from the variable, so a change made to it in the loop counts. The sum
        // goes to the wide counter: a byte at 255 gives 256 there and doesn't fall back to 0.
        emit(Op::load, loop.variable);
        emit(Op::load, loop.step);
        emit(kind_of(out_->variables[loop.counter].type) == real ? Op::add_real : Op::add);
        emit(Op::store, loop.counter);
        patch(emit(Op::jump), loop.start);
    }
    for (const u32 word : loop.ends) patch(word);
    loops_.pop_back();
}

void Compiler::leave(bool turn)
{
    // CONTINUE is gathered under turns and BREAK under ends. The end of the innermost loop patches
    // both.
    if (loops_.empty()) throw Refused("Here is no loop.");
    (turn ? loops_.back().turns : loops_.back().ends).push_back(emit(Op::jump));
}

// ---- Printing

// What records hold is text, whatever people typed there. Everything else may bring codes along.
void Compiler::printed_value()
{
    const size_t first = source_.at;
    Typed value = expression();
    if (value.kind() != text) return convert(value, text);
    // The words that expression() took, looked at afterwards. "Name: " + a reference gets
    // Op::as_signs; with a variable or a function among them, or "{{" in a quoted text, the value
    // is printed without it.
    const std::span<const Word> words(source_.words.data() + first, source_.at - first);
    const auto is_record_text = [](const Word& w) {
        return w.sort == Word::reference || (w.sort == Word::quoted && w.text.find("{{") == w.text.npos) || w.is("+") ||
               w.is("OLD") || w.is("(") || w.is(")");
    };
    const auto is_reference = [](const Word& w) { return w.sort == Word::reference; };
    if (std::any_of(words.begin(), words.end(), is_reference) &&
        std::all_of(words.begin(), words.end(), is_record_text))
        emit(Op::as_signs);
}

// ??[row,column]"mask",value,value;
void Compiler::print()
{
    u32 mode = 0;
    if (take("[")) {
        do {
            Typed place = expression();
            convert(place, whole);
        } while (++mode < 2 && take(","));
        expect("]");
    }
    // The comma makes the text a mask. It is pushed first and the values follow, so Op::mask is
    // told how many there are.
    if (word().sort == Word::quoted && word(1).is(",")) {
        push(take().text);
        u32 values = 0;
        while (take(",")) {
            printed_value();
            if (++values > call_arguments) throw Refused("A line has at most 32 values.");
        }
        emit(Op::mask, values);
    } else if (word().sort == Word::quoted &&
               (word(1).sort == Word::end || word(1).is(";") || word(1).is(":") || word(1).is("ELSE"))) {
        std::string plain;
        const std::string& written = take().text;
        // A lone text loses its backslashes here: a pair gives one backslash, "\x" gives "x", and
        // one at the very end stays.
        for (size_t i = 0; i < written.size(); ++i)
            if (written[i] != '\\' || i + 1 == written.size())
                plain += written[i];
            else
                plain += written[++i];
        push(plain);
    } else {
        printed_value();
    }
    if (take(";")) mode |= 0x10;
    emit(Op::print, mode);
    // A bare word behind the instruction, not packed by emit(). Whatever steps through the code
    // has to count it as part of the print.
    out_->code.push_back(item_place);
}
