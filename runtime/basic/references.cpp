// "CREDIT LIMIT OF CUSTOMER": what a script reads and writes in records and on screens.
#include "compiler.h"

using namespace program;

namespace
{

constexpr char as_stored = '\1';  // in front of a reference: the value itself, not what the dictionary makes of it
// Added to the prompts of RG_REPORT, so prompt 1 there is pushed as 33.
constexpr i64 launch_prompts = 32;

// Takes the word off the front only if a blank and more text follow. When it answers false the
// text is unchanged, so callers can try one word after the other.
bool take_word(std::string_view& text, std::string_view word)
{
    if (text.size() <= word.size() || capitals(text.substr(0, word.size())) != word || text[word.size()] != ' ')
        return false;
    const std::string_view rest = trimmed(text.substr(word.size()));
    // In "FIELD OF CUSTOMER" the word is itself the name that is looked for, so it must stay.
    if (capitals(rest.substr(0, 3)) == "OF ") return false;  // a variable of that name
    text = rest;
    return true;
}

// "A(1) OF B->C OF D": takes "A(1) OF B"
std::string_view take_step(std::string_view& text)
{
    // An arrow inside brackets belongs to the line expression of a step and doesn't end the step.
    u32 brackets = 0;
    for (size_t i = 0; i + 1 < text.size(); ++i) {
        if (text[i] == '(') ++brackets;
        if (text[i] == ')' && brackets) --brackets;
        if (brackets || text[i] != '-' || text[i + 1] != '>') continue;
        const std::string_view step = text.substr(0, i);
        text.remove_prefix(i + 2);
        return trimmed(step);
    }
    // The last step empties the text, which is how follow() knows that it has arrived.
    return trimmed(std::exchange(text, {}));
}

// The search ignores case, so "from" must be given in capitals. Both strings are changed alike to
// keep their positions equal, and the search goes on behind what was put in, so a replacement is
// not replaced again.
void replace_all(std::string& text, std::string_view from, const std::string& to)
{
    std::string large = capitals(text);
    for (size_t at = 0; (at = large.find(from, at)) != large.npos; at += to.size()) {
        text.replace(at, from.size(), to);
        large.replace(at, from.size(), to);
    }
}

}  // namespace

// Emits the code for one reference and tells the type and width of what it leaves. The order of
// the cases matters: prompts, SUBFIELD and SYSTEM have no record behind them and must be dealt
// with before place.node is used.
Typed Compiler::reference(std::string text, Use use)
{
    const bool is_stored = text[0] == as_stored;
    std::string_view rest = trimmed(std::string_view(text).substr(is_stored));
    if (!rest.empty() && rest[0] == '$') return prompt_value(rest);
    if (capitals(rest) == "SUBFIELD") {
        emit(Op::subfield);
        return {t_word, 2};
    }
    if (capitals(rest.substr(0, 7)) == "PROMPT " || capitals(rest.substr(0, 6)) == "INDEX ") return number_of(rest);
    if (!take_word(rest, "FIELD")) take_word(rest, "RELATION");
    const Place place = follow(rest);
    if (place.file == "SYSTEM") return expand(place);
    const bool is_link = place.named.place == 'R';
    // The address of a plain field is that of the record it stands in. A link goes on below,
    // because its own value is asked for.
    if (use == Use::address && !is_link) {
        emit(Op::record, place.node);
        return {t_doubleint, 8};
    }
    // The stored form must skip this, or the reference that expand() puts in for $FIELD$ would be
    // expanded without end.
    if (use == Use::value && !is_stored && !place.named.expansion.empty()) return expand(place);
    if (use == Use::first_letter && !place.named.place && place.named.expansion.find("(MULTI") != std::string::npos)
        return first_letter_of_line(place);
    if (!place.named.place) {
        // ADDRESS without an entry in the dictionary means the address of the record itself. That
        // holds for reading a value only.
        if (place.name != "ADDRESS" || use != Use::value)
            throw Refused("\"" + place.name + "\" is nothing that " + place.file + " has.");
        emit(Op::record, place.node);
        return {t_doubleint, 8};
    }
    // The line number has to be pushed before the instruction that works on the slot.
    line_of(place);
    if (use == Use::is_behind) {
        emit(Op::is_behind, slot(place));
        return {t_word, 2};
    }
    if (use == Use::first_letter && !is_link) {
        emit(Op::first_letter, slot(place));
        return {t_string, 1};
    }
    emit(is_link ? Op::link : Op::field, slot(place));
    // The slot's type counts, not the dictionary's, because slot() makes a text of line -1.
    const Type type = out_->slots.back().type;
    return {type, kind_of(type) == program::text ? 255 : width_of(type)};
}

// "PROMPT n OF screen", "INDEX n OF file"
Typed Compiler::number_of(std::string_view text)
{
    std::string_view name, owner;
    const bool is_prompt = take_word(text, "PROMPT");
    if (!is_prompt) take_word(text, "INDEX");
    if (!split_of(text, name, owner)) throw Refused("\"" + std::string(text) + "\" lacks its \"of\".");
    // "01" gives 1. A prompt that isn't a number gives 0 and is refused below, unless the launch
    // prompts were added.
    i64 number = std::strtol(std::string(name).c_str(), nullptr, 10);
    if (is_prompt && capitals(owner) == "RG_REPORT") number += launch_prompts;
    if (!is_prompt) number = names_.index(capitals(owner), capitals(name));
    if (number < 1) throw Refused("\"" + std::string(name) + "\" is not known in " + std::string(owner) + ".");
    push(number);
    return {t_word, 2};
}

// "$prompt 01 of rg_report$(line) of screen": what stands there
Typed Compiler::prompt_value(std::string_view text)
{
    // In "$prompt 1 of x$(2) of s" the closing sign is found at 13, so the prompt is the 13
    // characters behind the first sign and the rest starts at 15. The min() keeps substr() from
    // throwing when nothing follows.
    const size_t end = closing_of(text.substr(1), '$');
    const std::string_view prompt = trimmed(text.substr(1, end)),
                           rest = trimmed(text.substr(std::min(end + 2, text.size())));
    const size_t closing = !rest.empty() && rest[0] == '(' ? closing_of(rest.substr(1), ')') : 0;
    if (closing) {
        Typed line = nested(std::string(rest.substr(1, closing)));
        convert(line, whole);
    } else {
        push(1);
    }
    if (capitals(prompt.substr(0, 7)) != "PROMPT ") throw Refused("Only prompts have a value on the screen.");
    number_of(prompt);
    emit(Op::prompt_value);
    return {t_string, 255};
}

// All links but the last name lead from record to record.
Compiler::Place Compiler::follow(std::string_view text)
{
    Place place{};
    bool is_first = true;
    while (true) {
        const std::string_view step = take_step(text);
        std::string_view name, owner;
        if (!split_of(step, name, owner)) throw Refused("\"" + std::string(step) + "\" lacks its \"of\".");
        // Saved now, because the lookup below overwrites the link that led here.
        const i32 relation = place.named.number;
        place.file = capitals(owner);
        place.line.clear();
        const size_t bracket = name.find('(');
        // "A(3)" is split into the name "A" and the line "3".
        if (bracket != name.npos && name.back() == ')') {
            place.line = name.substr(bracket + 1, name.size() - bracket - 2);
            name = trimmed(name.substr(0, bracket));
        }
        place.name = capitals(name);
        // SYSTEM is no file, so the place goes back without a node.
        if (is_first && place.file == "SYSTEM") return place;
        place.node = is_first ? root(place.file) : child(place.node, relation, place.file);
        if (!is_first) emit(Op::follow, place.node);
        place.named = names_.find(place.file, place.name);
        if (text.empty()) {
            // Only what the script names itself is noted, not what an expansion of the dictionary
            // brings along.
            if (expanded_.empty()) {
                out_->files.push_back(out_->nodes[place.node].file);
                out_->names_slots |= place.named.is_slot;
            }
            return place;
        }
        if (place.named.place != 'R') throw Refused("\"" + place.name + "\" of " + place.file + " is no link.");
        line_of(place);
        is_first = false;
    }
}

// What the dictionary makes of a value, with $FIELD$ for what the record holds. Its own file means this record there.
Typed Compiler::expand(const Place& place)
{
    constexpr std::pair<const char*, const char*> days[] = {{"TODAY", "datefunc(1,0)"},
                                                            {"LM SDATE", "datefunc(4,datefunc(1,0))"},
                                                            {"LM EDATE", "datefunc(5,datefunc(1,0))"}};
    if (place.file == "SYSTEM") {
        for (const auto& [name, expression] : days)
            if (place.name == name) {
                nested(expression);
                return {t_unsigned, 2};
            }
        throw Refused("\"" + place.name + "\" is nothing that SYSTEM has.");
    }
    const std::string line = place.line.empty() ? "1" : place.line;
    // The line is compiled once just so that follow() notes its files, then the code is cut off
    // again. In the expansion below expanded_ is no longer empty, and nothing would be noted.
    if (expanded_.empty() && line.find('$') != line.npos) {  // what the text itself names there counts as named
        const u32 start = here();
        line_of(place);
        out_->code.resize(start);
    }
    std::string text = place.named.expansion;
    replace_all(text, "$FIELD$", std::string("$") + as_stored + place.name + "(" + line + ") OF " + place.file + "$");
    replace_all(text, "(MULTI", "(" + line);
    // While this entry is on top, root() takes the file's name for this very node. If something is
    // refused before the pop, Compiler::line() cuts the stack back.
    expanded_.push_back({place.file, place.node});
    const Typed value = nested(text);
    expanded_.pop_back();
    return value;
}

// A value of each line ends with the lines that it is worked out from.
Typed Compiler::first_letter_of_line(const Place& place)
{
    const std::string& text = place.named.expansion;
    // Cuts out the reference around "(MULTI": from "$LINES(MULTI) OF ORDER$" it takes
    // "LINES(MULTI) OF ORDER". The caller has made sure that "(MULTI" is there.
    const size_t line = text.find("(MULTI"), from = text.rfind('$', line) + 1;
    std::string own = text.substr(from, text.find('$', line) - from);
    replace_all(own, "(MULTI", "(" + (place.line.empty() ? "1" : place.line));
    expanded_.push_back({place.file, place.node});
    const Typed letter = reference(own, Use::first_letter);
    expanded_.pop_back();
    return letter;
}

u32 Compiler::root(const std::string& file)
{
    // Only the innermost expansion is looked at. Other files get their usual root.
    if (!expanded_.empty() && expanded_.back().file == file) return expanded_.back().node;
    const u16 number = names_.file(file);
    if (!number) throw Refused("There is no file \"" + file + "\".");
    // A negative parent marks a root. References to the same file share one, and so speak of the
    // same record.
    for (u32 i = 0; i < out_->nodes.size(); ++i)
        if (out_->nodes[i].parent < 0 && out_->nodes[i].file == number) return i;
    out_->nodes.push_back({-1, 0, number});
    return u32(out_->nodes.size() - 1);
}

// The same link from the same parent to the same file gives the same node again. Nodes are named
// by index, which stays good when the vector grows.
u32 Compiler::child(u32 parent, i32 relation, const std::string& file)
{
    const u16 number = names_.file(file);
    if (!number) throw Refused("There is no file \"" + file + "\".");
    for (u32 i = 0; i < out_->nodes.size(); ++i) {
        const Node& node = out_->nodes[i];
        if (node.parent == i32(parent) && node.relation == relation && node.file == number) return i;
    }
    out_->nodes.push_back({i32(parent), u16(relation), number});
    return u32(out_->nodes.size() - 1);
}

void Compiler::line_of(const Place& place)
{
    if (place.line.empty()) return push(1);
    Typed line = nested(place.line);
    convert(line, whole);
}

// Line -1 is the whole field, as text.
u32 Compiler::slot(const Place& place)
{
    const bool is_whole = trimmed(place.line) == "-1";
    out_->slots.push_back({place.node, place.named.number, place.named.width, is_whole ? t_string : place.named.type,
                           place.named.place == 'R'});
    return u32(out_->slots.size() - 1);
}

Compiler::Target Compiler::field_target()
{
    // A copy, because the views below point into it while follow() compiles further text.
    std::string text = take().text;
    std::string_view rest = trimmed(text);
    if (!take_word(rest, "FIELD")) take_word(rest, "RELATION");
    const Place place = follow(rest);
    if (!place.named.place) throw Refused("\"" + place.name + "\" is nothing that " + place.file + " has.");
    // The line is pushed here, ahead of the value that assign() compiles next. No expansion is
    // used: what gets written is the stored field.
    line_of(place);
    const u32 number = slot(place);
    const Type type = out_->slots[number].type;
    return {Target::field, number, {type, width_of(type)}};
}
