// Reads the texts of screens and menus.
#include <filesystem>
#include "screen_builder.h"
#include "own_attributes.h"

namespace
{
// The third word of a prompt line picks one of these rows, and read_value then sets picture,
// action bits and allowed signs together. The options behind it are read later, so a "picture=" or
// "allowed=" on the same line replaces what the row gave.
struct value_kind {
    const char* name;
    const char* picture;
    u64 action;
    const char* allowed = "";  // other signs would take the place of digits
};
// read_value compares the whole word with these names before it tries to read a size. A new name
// here therefore takes precedence over the forms with digits, "x" and "~".
constexpr value_kind kinds[] = {
    {"money", ">###|,###|,###.##", PA_NUMBER | PA_DECIMALS_2},
    {"price", ">###|,###.####", PA_NUMBER | PA_DECIMALS_4},
    {"percent", ">####.####", PA_NUMBER | PA_DECIMALS_4},
    {"quantity", ">**********", PA_NUMBER, "0123456789.-"},
    {"date", "##/##/####", PA_DATE},
    {"date6", "##/##/##", PA_DATE},
    {"time", "##:##*", u64(PAH_TIME), "0123456789"},
    {"yes_no", "*", PA_YES_NO},
    {"phone", "(###) ###-####", 0, "0123456789"},
    {"ssn", "###-##-####", 0, "0123456789"},
};

// read_option ORs the bits into the action of the prompt. The words may stand in any order and be
// combined, but no word takes a bit away again.
struct attribute {
    const char* name;
    u64 bits;
};
// A row may set several bits. "opens_list" also carries PA_LISTBOX, so that every test for a
// listbox, like the one in read_prompt that adds the list_box function, holds for it, too.
constexpr attribute attributes[] = {
    {"full_ends", PA_FULL_ENDS},
    {"display", PA_DISPLAY},
    {"secret", PA_SECRET | PA_STARS},
    {"upper", PA_UPPER},
    {"capitals", PA_CAPITAL_WORDS},
    {"sentences", PA_CAPITAL_SENTENCES},
    {"required", PA_REQUIRED},
    {"read_only", PA_READ_ONLY},
    {"skip", PA_SKIP},
    {"hidden", PA_VANISHED},
    {"listbox", PA_LISTBOX},
    {"opens_list", PA_LISTBOX | PA_OPENS_LIST},
    {"figure", u64(PAH_FIGURE)},
    {"password", u64(PAH_PASSWORD)},
    {"number", PA_NUMBER},
    {"help_on_entry", PA_HELP},
    {"by_line", PA_BY_LINE},
    {"rows", PA_LIST_ROW},
    {"text", u64(PAH_JOIN_LINES) | PA_CONTROL | PA_BY_LINE | PA_KEEP_CURSOR},
    {"no_bar", PA_NO_BAR},
    {"decimals_1", PA_DECIMALS_1},
    {"decimals_2", PA_DECIMALS_2},
    {"decimals_3", PA_DECIMALS_3},
    {"decimals_4", PA_DECIMALS_4},
    {"markup", u64(PAH_MARKUP)},
    {"code", u64(PAH_CODE)},
    {"year", u64(PAH_YEAR)},
    {"no_redisplay", PA_NO_REDISPLAY},
};
}  // namespace

// Who finds no room for 10000 pieces can't file what he has received.
static void check_room(const prompt_text& p, int shown)
{
    // An amount such as 10,000.00 takes nine characters with its comma and point.
    constexpr int digits_of_quantity = 6, characters_of_money = 9;
    // The bits must be complete here: read_prompt calls this after the options and after
    // use_as_told, which may still turn the prompt into a mere display.
    const bool typed = (p.action & PA_NUMBER) && !(p.action & (PA_DISPLAY | PA_READ_ONLY));
    // words.at(2) is reached for typed numbers alone. PA_NUMBER comes from the third word or a
    // later one, so the third word exists by then.
    if (!typed || p.at.words.at(2) == "percent" || p.caption.find('%') != std::string::npos) return;
    // Without a point find gives npos, and the whole picture counts as units.
    const std::string units = p.picture.substr(0, p.picture.find('.'));
    // Commas, bars and ">" are no room for digits. The "price" picture ">###|,###.####" has six
    // places before its point and passes; ">###.####" with four decimals has three and is refused.
    const auto digits = std::count_if(units.begin(), units.end(), [](char c) { return c == '#' || c == '*'; });
    if ((p.action & PA_DECIMALS_4) && digits < digits_of_quantity)
        throw refused(p.at, "has room for " + std::to_string(digits) + " digits only");
    // Zero means that the line has no "shown=", and then the width follows from the picture.
    if (shown && shown < characters_of_money) throw refused(p.at, "is too narrow for an amount");
}

// Gives what stands behind "name=", so "preset=5" asked for "preset" gives "5". The result is
// empty when the word is another one and also when nothing follows the sign; callers can't tell
// these two apart.
static std::string option(const std::string& word, const char* name)
{
    std::string start = std::string(name) + "=";
    return word.rfind(start, 0) == 0 ? word.substr(start.size()) : std::string();
}

// Every prompt comes into being here, whether it is typed, a menu entry or a hidden link. A number
// can be used once: a second use is refused instead of overwriting the first prompt. The new
// prompt gets the page being read and becomes last_, to which indented lines belong.
prompt_text& screen_builder::add(const source_line& at, int number)
{
    if (prompts_.count(number)) throw refused(at, "prompt " + std::to_string(number) + " is there already");
    prompt_text& p = prompts_[number];
    p.at = at;
    p.number = number;
    // The prompt is already counted, so the first one gets 1. Numbers can be fixed in the text and
    // need not rise with it; target() goes by this order to find what stands below.
    p.order = int(prompts_.size());
    p.page = page_;
    last_ = &p;
    return p;
}

// Plain attributes are tried first, then words with an effect or a value of their own. "shown" and
// "beside" go back to read_prompt because they matter for width and place, which are settled when
// all options are read.
void screen_builder::read_option(prompt_text& p, const std::string& word, int& shown, bool& beside)
{
    for (auto& known : attributes)
        if (word == known.name) {
            p.action |= known.bits;
            return;
        }
    std::string value;
    if (word == "beside") {
        beside = true;
    } else if (!(value = option(word, "preset")).empty()) {
        p.preset = value;
    } else if (!(value = option(word, "next")).empty()) {
        p.next = value;
    } else if (!(value = option(word, "enter")).empty()) {
        p.enter = value;
    } else if (!(value = option(word, "filled")).empty()) {
        p.filled = value;
    } else if (!(value = option(word, "page")).empty()) {
        p.page = value;
    } else if (!(value = option(word, "allowed")).empty()) {
        p.allowed = value;
    } else if (!(value = option(word, "ends")).empty()) {
        p.exits = value;
    } else if (word == "paired") {  // its lines belong to those of the prompt beside it
        // The neighbour must have been read already. Both prompts take the number of the neighbour
        // as their group, so the pair is treated like the columns of one list wherever groups are
        // compared.
        prompt_text& other = prompts_.at(neighbour_of(p, false).number);
        p.group = other.group = other.number;
        p.is_paired = other.is_paired = true;
    } else if (word == "bare") {  // a mark of its own, without a frame around it
        p.is_bare = true;
    } else if (word == "ticked") {  // it shows marks, not text
        p.is_ticked = true;
    } else if (word == "lookup") {  // "*" asks for the list
        // This replaces the keys gathered so far, while "scale" adds to them. To have both,
        // "lookup" must stand before "scale".
        p.exits = "*";
    } else if (word == "scale") {  // Ctrl+S reads it
        // 'S' - '@' is 83 - 64 = 19, the control code of Ctrl+S.
        p.exits += 'S' - '@';
    } else if (!(value = option(word, "shown")).empty()) {
        shown = number_of(p.at, value);
    } else if (!(value = option(word, "lines")).empty()) {
        p.lines = number_of(p.at, value);
    } else if (!(value = option(word, "most")).empty()) {
        p.most_lines = number_of(p.at, value);
    } else if (!(value = option(word, "image")).empty()) {
        p.picture_name = value;
    } else if (!(value = option(word, "picture")).empty()) {
        p.picture = value;
    } else {
        // An option without its value, such as "next=", ends here as well, since option() returns
        // nothing for it.
        throw refused(p.at, "unknown word \"" + word + "\"");
    }
}

// 20 = so many characters; 20x3 = three lines of them; ~20 = text of any length in that room; or a kind.
void screen_builder::read_value(prompt_text& p, const std::string& word)
{
    for (auto& kind : kinds)
        if (word == kind.name) {
            p.picture = kind.picture;
            p.action |= kind.action;
            p.allowed = kind.allowed;
            return;
        }
    // The flag also serves as an offset of 0 or 1 below, to step over the "~".
    bool free_text = word[0] == '~';
    size_t by = word.find('x');
    // For "~20x3" the "x" is at 3, so two signs are taken from position 1: "20". For "20x3" they
    // are taken from position 0. Without an "x" the rest of the word is the number.
    int characters = number_of(p.at, word.substr(free_text, by == word.npos ? by : by - free_text));
    if (by != word.npos) p.lines = number_of(p.at, word.substr(by + 1));
    // Up to 40 characters on one line become as many asterisks; 41 characters or a second line
    // become free text, as if "~" had been written. A "lines=" among the options comes too late to
    // change this choice.
    p.picture = free_text || characters > 40 || p.lines > 1 ? "~" : std::string(size_t(characters), '*');
    // This width lasts for free text. For other pictures read_prompt measures the picture instead,
    // and "shown=" replaces both.
    p.text_width = characters * (in_list_ ? list_unit : unit);
}

// In the company of the menu, in all companies, or in the installation; and its program is there, too.
static bool is_usable(const source_line& at, std::string name)
{
    // The menu may write the name with spaces; the file has underscores in their place.
    std::replace(name.begin(), name.end(), ' ', '_');
    const std::filesystem::path menu(at.file);
    // The folder above that of the menu holds "common" and "library". For a menu in firms/one
    // these are firms/common and firms/library.
    const std::filesystem::path all = menu.parent_path().parent_path();
    std::vector<std::string> folders = folders_of(menu.parent_path());
    folders.insert(folders.begin(), {all / "library", all / "common"});
    std::reverse(folders.begin(), folders.end());  // a company's own screen comes first
    for (const std::string& folder : folders)
        if (const std::string file = folder + "/" + name + ".screen"; std::filesystem::exists(file)) {
            // Building the screen to try it can change these global counters. They are kept here
            // and put back below, so that a trial doesn't count among what is missing in the menu
            // itself.
            int functions = missing_functions, programs = missing_programs;
            const built_screen built = build_screen(file);
            fremod(built.record);
            // The caption of the entry must be the title of the screen, letter for letter. An
            // entry that differs is refused, not dropped.
            if (built.title != at.words[1]) throw refused(at, "the screen itself is called \"" + built.title + "\"");
            missing_programs = programs;
            // exchange puts the old count back and returns the one after the build; if they are
            // equal, nothing was missing. The first file found decides: when a company's own
            // screen lacks a function, the common one is not tried in its stead.
            return std::exchange(missing_functions, functions) == functions;
        }
    return false;
}

// A menu offers nothing that does not work, and no heading without entries. Its first line stays: what a company adds
// comes in behind it.
static void drop_unusable(std::vector<source_line>& lines)
{
    // Reports are kept without a look at their files. Items with fewer than three words are kept
    // as well, so that menu_line can refuse them with a message.
    std::erase_if(lines, [](const source_line& line) {
        if (line.words[0] == "report") return false;
        if (line.words[0] != "item" || line.words.size() < 3 || is_usable(line, line.words[2])) return false;
        // It is enough that the variable is set, whatever its value. Then a missing screen stops
        // the build instead of leaving the menu.
        if (getenv("KAV_STRICT")) throw refused(line, "this screen is not there, or lacks its program");
        return true;
    });
    // Going backwards, an erased heading exposes the one before it: of two empty headings at the
    // end the last goes first, then the other is last and goes, too. The index stops at 2, so the
    // "screen" line and the one behind it are not touched.
    for (size_t i = lines.size(); i-- > 2;)
        if (lines[i].words[0] == "group" && (i + 1 == lines.size() || lines[i + 1].words[0] == "group"))
            lines.erase(lines.begin() + long(i));
}

// Menus are lists of screens under headings; the host shows them beside the open screens.
void screen_builder::menu_line(const source_line& line)
{
    // A report counts as an item here, too; the two differ in what they open and in the function
    // behind Enter.
    const bool is_report = line.words[0] == "report", is_item = is_report || line.words[0] == "item";
    if (line.words.size() < (is_item ? 3u : 2u))
        throw refused(line, "group \"Title\", item \"Title\" SCREEN or report \"Title\" NAME");
    flags_ |= SCRREC_MENU;
    prompt_text& p = add(line, next_number());
    p.caption = line.words[1];
    p.caption_box = {column_ * unit, top_ + int(row_ * row_pitch), 22 * unit, box_depth, 1, 1, is_item ? 12 : 2, 2};
    row_ += 1;
    if (is_item) {
        // An entry has both a text of what it opens and a function that does it. A heading gets
        // neither; PA_DISPLAY keeps it from being typed in.
        p.opens = (is_report ? "run  ) " : "screen  ) ") + line.words[2];
        p.functions.push_back(resolve_function(line, (is_report ? "when (en) run,run/" : "screen ") + line.words[2]));
    } else {
        p.action = PA_DISPLAY;
    }
}

// ".number", ".values.l_state", ".type/letters" name a slot of the record that the screen shows.
std::string screen_builder::slot_label(const source_line& at, const std::string& name) const
{
    // The "record" line must come before the first prompt that names a slot.
    if (!shown_record_) throw refused(at, "no record is named whose slot this is");
    bool letters = name.ends_with("/letters");
    // For ".type/letters" the slash is at 5, and four signs from position 1 give "type". Without a
    // slash the count is huge, and substr takes all that is left.
    std::string slot_name = name.substr(1, name.find('/') - 1), line;
    if (size_t point = slot_name.find('.'); point != name.npos) {
        line = slot_name.substr(point + 1);
        slot_name.resize(point);
    }
    auto found = shown_record_->slots.find(slot_name);
    if (found == shown_record_->slots.end()) throw refused(at, "the record has no slot " + slot_name);
    const slot& s = found->second;
    // Fixed slots carry their position as a negative number. With number -12 and width 4 the label
    // is "B12:4", or "B12:4A" when letters are asked for.
    if (s.kind == slot::fixed)
        return "B" + std::to_string(-s.number) + ":" + std::to_string(s.width) + (letters ? "A" : "");
    std::string label = (s.kind == slot::relation ? "R" : "F") + std::to_string(s.number);
    if (line.empty()) return label;
    // The line may be a constant of the record or a number, with something added. If l_state is 5
    // and the slot "values" is an ordinary one with number 7, ".values.l_state+1" becomes "F7.6".
    size_t plus = line.find('+');
    auto constant = shown_record_->constants.find(line.substr(0, plus));
    int number = constant != shown_record_->constants.end() ? constant->second : number_of(at, line.substr(0, plus));
    if (plus != line.npos) number += number_of(at, line.substr(plus + 1));
    return label + "." + std::to_string(number);
}

// Turns the links noted while reading into hidden prompts. It has to run when all lines are read,
// because a visible prompt may take the number of a link, and the link then gives way.
void screen_builder::add_slots()
{
    // What is linked behind a column first: a run of numbers takes only what is left.
    std::ranges::stable_partition(slots_, [](const link_slot& slot) { return !slot.is_free; });
    for (const link_slot& slot : slots_) {
        // A number in use is left as it is, also when an earlier link of this loop took it. It is
        // an error if both sides belong to lists and the lists differ; a group of 0 on either side
        // is no conflict.
        if (const auto there = prompts_.find(slot.number); there != prompts_.end()) {
            const prompt_text& p = there->second;
            if (p.group && slot.group && p.group != slot.group)
                throw refused(slot.at, "number " + std::to_string(slot.number) + " belongs to two lists; it is " +
                                           (p.label.empty() ? "a column" : p.label) + " of another");
            continue;
        }
        prompt_text& p = add(slot.at, slot.number);
        p.label = slot.label;
        // add() has given it the page that was read last, but a link belongs to no page in
        // particular.
        p.page.clear();
        p.action = PA_DISPLAY | PA_VANISHED;
        p.group = slot.group;
        p.decoration = true;
    }
}

// What a program says of a prompt holds on all its screens, and none says otherwise.
void screen_builder::use_as_told(prompt_text& p)
{
    // uses_ is filled by look_ahead, so it is complete before the first prompt is read. A label
    // that is not in it stays as the screen wrote it.
    const auto told = uses_.find(p.label);
    if (told == uses_.end()) return;
    // A use is a single phrase: "display", or "ends=" with keys, or "runs=" with a function. At
    // most one of the steps below therefore has an effect.
    const std::string &use = told->second, keys = option(use, "ends"), function = option(use, "runs");
    if (use == "display") p.action |= PA_DISPLAY;
    for (const std::string& word : p.at.words)
        if (!keys.empty() && word.starts_with("ends="))
            throw refused(p.at, "its program says which keys end it: " + keys);
    // Added, not assigned: what "lookup" and "scale" have set stays in force. This is why the
    // options have to be read first.
    p.exits += keys;
    if (!function.empty()) p.functions.push_back(resolve_function(p.at, "when (ch) " + program_ + "," + function));
}

// False if the program names a function for this prompt and the line calls that same program.
// Calls into other libraries may stand beside it. It needs last_, which read_continuation has
// checked.
bool screen_builder::runs_as_told(const source_line& line) const
{
    const auto told = uses_.find(last_->label);
    const bool is_named = told != uses_.end() && !option(told->second, "runs").empty();
    return !is_named || library_of(line.text) != program_;
}

// The first word is a label with an optional ":number" and "+links"; caption, value and options
// follow. The steps build on each other: options and the program's word settle the action, this
// settles room and width, and the width is needed to place the prompt. Frame, links and is_typed
// come last because they depend on the box and group that placing gives.
void screen_builder::read_prompt(const source_line& line)
{
    // A slot is read as a prompt without a label, under "-", and gets its label afterwards. The
    // steps in between, such as use_as_told, see an empty label.
    if (line.words[0][0] == '.' && line.words[0].size() > 1) {
        source_line named = line;
        named.words[0] = "-";
        read_prompt(named);
        last_->label = slot_label(line, line.words[0]);
        return;
    }
    const std::string& name = line.words[0];
    // The search for "+" begins at 1, so that a sign in front stays part of the label. "AB:12+2"
    // gives label "AB", number 12 and two links behind it, which take 13 and 14.
    size_t colon = name.find(':'), plus = name.find('+', 1);
    std::string label = name.substr(0, std::min(colon, plus));
    if (name == "+-" || label == "-") label = name == "+-" ? name : "";
    int number = colon == name.npos ? next_number() : number_of(line, name.substr(colon + 1, plus - colon - 1));
    int behind = plus == name.npos || name == "+-" ? 0 : number_of(line, name.substr(plus + 1));

    prompt_text& p = add(line, number);
    p.label = label;
    if (line.words.size() > 1) p.caption = line.words[1];
    if (line.words.size() > 2 && line.words[2] != "-") read_value(p, line.words[2]);
    int shown = 0;
    bool beside = false;
    for (size_t i = 3; i < line.words.size(); ++i) read_option(p, line.words[i], shown, beside);
    use_as_told(p);
    check_room(p, shown);
    // "shown=" goes before the picture, and free text keeps the width from read_value. Within a
    // list the measured pixels are scaled to the narrower or wider list unit; multiplying first
    // avoids losing the fraction.
    if (shown)
        p.text_width = shown * (in_list_ ? list_unit : unit);
    else if (p.picture != "~")
        p.text_width = picture_pixels(p.picture) * (in_list_ ? list_unit : unit) / unit;
    if (!shown && (p.action & PA_UPPER) && p.text_width <= 12 * unit) p.text_width += p.text_width / 5;  // capitals
    // It gets no box and no place, but within a list it still has to belong to the group, or
    // add_slots could not tell whose number it holds.
    if (p.picture.empty() && p.caption.empty() && (p.action & PA_VANISHED)) {  // keeps links only
        p.decoration = true;
        if (in_list_) p.group = leader_;
    } else if (in_list_)
        place_in_list(p);
    else
        place(p, beside);
    // From here on the width is what the finished box leaves inside its margins, not what was
    // asked for.
    p.text_width = p.value_box.empty() ? 0 : p.value_box.w - p.value_box.left - p.value_box.right - 2 * value_indent;
    if (!p.caption_box.empty() || !p.value_box.empty()) p.value_box.attr = p.value_box.attr_lit = field_frame;
    // This must follow the line that gives the frame to every prompt with a box.
    if (p.is_bare) p.value_box.attr = p.value_box.attr_lit = 0;
    if (in_list_ && p.number != leader_) p.value_box.attr = p.value_box.attr_lit = field_frame & ~left_edge;

    if (p.action & PA_LISTBOX) p.functions.push_back(resolve_function(line, "when (lb) datastore,list_box"));

    // Slots behind an account or an item: links without a box of their own; other prompts may stand on their numbers.
    // Behind an amount stands what it is in the company's own currency.
    bool is_amount = behind == 1 && (p.action & PA_DECIMALS_2 || line.words.at(2) == "price");
    // They are noted, not added: a later line may claim one of these numbers for a visible prompt.
    // The extra label, "AB$" for "AB", is given when a single link stands behind an amount or
    // price.
    for (int i = 1; i <= behind; ++i) slots_.push_back({line, number + i, p.group, is_amount ? label + "$" : ""});
    // For "AB:12+2" this is 14, the last number that the line reserves.
    given_ = std::max(given_, number + behind);
    // Indented lines that follow must reach this prompt, whatever placing it has done to last_.
    last_ = &p;
    hide_if_unnamed(p);
    // target() relies on this to find a column where the cursor can go. It is set after
    // hide_if_unnamed, since a hidden prompt is not typed in. PA_SKIP matters in lists alone.
    p.is_typed = !p.value_box.empty() && !(p.action & (PA_DISPLAY | PA_LIST_ROW | PA_VANISHED)) &&
                 !(p.group && p.action & PA_SKIP);
}

// A firm's own fields stay away until it has named them.
void screen_builder::hide_if_unnamed(prompt_text& p) const
{
    // The flag drops a leading "#". Label "#12" with the caption "Field 12" still has its default
    // name and is hidden; any other caption shows it.
    const std::string number = p.label.substr(p.label.starts_with('#'));
    const bool is_nameless = !number.empty() && isdigit(uchar(number[0])) && p.caption == "Field " + number;
    if (is_nameless || ((p.label == more_fields || p.label == first_page) && !has_second_page_))
        p.action |= PA_VANISHED;
}

// An indented line adds to the prompt read last: help, a choice, or else a function.
void screen_builder::read_continuation(const source_line& line)
{
    const std::string& word = line.words[0];
    if (!last_) throw refused(line, "belongs to no prompt");
    if (word == "help") {
        last_->help += (last_->help.empty() ? "" : "\xFE") + rest_of(line, 1);
    } else if (word == "choice") {
        if (line.words.size() > 2 && !(last_->action & PA_LISTBOX))
            throw refused(line, "only a listbox has choices; here they would be the first values");
        // Choices are collected in the preset, separated by \xFE. A choice "A" with the text
        // "Active" becomes "A; - {Active}".
        last_->preset += (last_->preset.empty() ? "" : "\xFE") + line.words.at(1);
        if (line.words.size() > 2) last_->preset += "; - {" + line.words[2] + "}";
    } else {
        const std::string written = rest_of(line, 0);
        if (!runs_as_told(line)) throw refused(line, "its program says what runs there");
        last_->functions.push_back(resolve_function(line, written));
        // The flags are raised and never lowered here, so one matching line among several is
        // enough. explain_kinds chooses the help for lists by them.
        for (const char* const names : {"shelp_cust", "shelp_vend", "shelp_name"})
            last_->is_name |= written.find(names) != written.npos;
        last_->is_account |= written.find("shelp_acctchart") != written.npos;
        const std::string by_click = "when (dc) ";  // what a double click opens, F4 opens, too
        // "when (dc) get,shelp_..." is filed a second time with its first ten signs replaced by
        // "when (fn4) ".
        if (written.starts_with(by_click + "get,shelp_"))
            last_->functions.push_back(resolve_function(line, "when (fn4) " + written.substr(by_click.size())));
    }
}

// Lines work in the order of the text: page, column, row and list set a state that holds for the
// prompts behind them. Indentation is looked at first, so an indented "page" is not a page. A word
// that is not known here begins a prompt, and so these words can't serve as bare labels.
void screen_builder::read_line(const source_line& line)
{
    const std::vector<std::string>& words = line.words;
    const std::string& word = words[0];
    auto value = [&](size_t i) { return number_of(line, i < words.size() ? words[i] : ""); };
    if (line.indented) {
        read_continuation(line);
    } else if (word == "popup") {
        flags_ |= SCRREC_POPUP;
        width_ = value(1), depth_ = value(2);
    } else if (word == "no_esc") {
        flags_ |= SCRREC_NO_ESC;
    } else if (word == "merged") {  // into the main menu, without its first line
        is_merged_ = true;
        add(line, next_number()).caption = title_;
    } else if (word == "needs") {
        needs_ = rest_of(line, 1);
    } else if (word == "start") {
        start_ = words.at(1);
    } else if (word == "heading") {
        heading(line);
    } else if (word == "page") {
        page_ = words.at(1) == "all" ? "" : words[1];
        // A new page starts at the top, and "below" must not refer to a list of the page before.
        row_ = below_list_ = 0;
        if (in_list_) turn_list();
    } else if (word == "column") {
        column_ = value(1), caption_width_ = value(2);
        // Rows are read as fractions: "2.5" is halfway between two. "below" continues under the
        // list that ended last, and without a fourth word the column begins at the top.
        row_ = words.size() <= 3 ? 0 : words[3] == "below" ? below_list_ : atof(words[3].c_str());
    } else if (word == "row") {
        row_ = atof(words.at(1).c_str());
    } else if (word == "gap") {
        row_ += words.size() > 1 ? atof(words[1].c_str()) : 0.5;
    } else if (word == "list") {
        // A quarter of a row as distance, unless the list begins at the top. It has to be added
        // before list_y_ is computed.
        if (row_ > 0) row_ += 0.25;
        in_list_ = true;
        list_lines_ = value(1);
        led_by_ = words.size() > 2 ? words[2] : "";
        list_x_ = column_ * unit;
        list_y_ = top_ + int(row_ * row_pitch);
    } else if (word == "end") {
        end_list(line);
    } else if (word == "line_keys") {
        line_keys(line);
    } else if (word == "page_keys") {
        page_keys(line);
    } else if (word == "report_view") {
        report_view(line);
    } else if (word == "panel") {
        panel(line);
    } else if (word == "button" || word.rfind("button:", 0) == 0) {
        button(line);
    } else if (word == "numbers") {  // from there on
        // "numbers 20" makes 19 the last one given. It can only move forward, never back into
        // numbers already reserved.
        given_ = std::max(given_, value(1) - 1);
    } else if (word == "void_mark") {  // over everything, while a void document is shown
        is_document_ = true;
        prompt_text& p = add(line, next_number());
        p.label = "BV";
        p.caption = " ";
        p.picture_name = "bigvoid";
        p.action = PA_DISPLAY | PA_VANISHED;
        p.decoration = true;
        p.caption_box = {130, 150, 2, 2};
        p.caption_box.attr = p.caption_box.attr_lit = u64(1) << 32;  // only its picture is painted
    } else if (word == "group" || word == "item" || word == "report") {
        menu_line(line);
    } else if (word == "record") {
        // The address is kept for slot_label, so the layout must stay in place while the screen is
        // read.
        shown_record_ = &layout_of(words.at(1));
    } else if (word == "tabs") {
        tabs(line);
    } else if (word == "keys") {
        usual_keys(line);
    } else if (word == "key") {
        // Kept until all lines are read; keys() is called after that, and explain_kinds looks here
        // for "sf6".
        keys_.push_back(line);
    } else if (word == "when") {
        // The first change reads the record again. Behind a click or a key that leads away it would lose what is typed.
        const bool is_change = line.text.starts_with("when (ch) ");
        // Each change goes to the very front, so of two such lines the later one in the text runs
        // first. The others keep their order.
        functions_.insert(is_change ? functions_.begin() : functions_.end(), resolve_function(line, line.text));
    } else {
        read_prompt(line);
    }
}

// Whoever types how somebody's name begins, and not its last word, is told that there is no such name.
constexpr const char* names_are_found =
    "* lists what there is. There, type how the name begins.\xFEHere a person's last name is enough.";
constexpr const char* accounts_are_found =
    "* lists what there is.\xFEWhere a profit center is required, it follows behind a point: 6010.10";

// What a caption means is the same on all screens.
static const char* meaning_of(const std::string& caption)
{
    static constexpr const char* known[][2] = {
        {"Ship via", "How the goods travel: UPS, TRUCK, PICKED UP."},
        {"Terms", "NET 30, 2% 10 NET 30, CASH, ON RECEIPT"},
        {"Their order", "The number that his own order has. It stands on our papers."},
        {"Their number", "The number on the vendor's own paper."},
        {"Ordered by", "Who has ordered it, and can be asked."},
        {"State", "Two letters: CA"},
        {"Zip", "It knows its city and state."},
        {"Country", "Empty for our own: it stands on letters that go abroad."},
        {"FOB", "Up to where the seller bears costs and risks: FACTORY, OAKLAND."},
        {"Price level", "A, B or another that the items have prices for."},
        {"Invoice type", "A word of your own, by which orders are selected when they are billed."},
        {"Group 1", "A word of your own: lists can be limited to those that have it."},
        {"Group 2", "A word of your own: lists can be limited to those that have it."},
        {"Group 3", "A word of your own: lists can be limited to those that have it."},
        {"Group 4", "A word of your own: lists can be limited to those that have it."}};
    for (const auto& [name, text] : known)
        if (caption == name) return text;
    // Seven signs are "Field " and one more, as in "Field 7".
    if (caption.size() == 7 && caption.starts_with("Field "))
        return "For whatever you want to keep here. Your own lists can show it.";
    return nullptr;
}

// F1 has an answer in every field: how its kind is typed stands below what the screen itself says.
void screen_builder::explain_kinds()
{
    // Whether Shift+F6 may be promised depends on a "key" line that names it.
    const bool is_found = std::any_of(keys_.begin(), keys_.end(), [](auto& key) { return key.words[1] == "sf6"; });
    for (auto& [number, p] : prompts_) {
        if (p.value_box.empty() || p.action & PA_LIST_ROW || p.decoration) continue;
        if (p.action & PA_DISPLAY) {  // the cursor gets there on an empty screen only, to look for it
            if (is_found && p.help.empty() && !p.caption.empty())
                p.help = "Shown, not filed. Shift+F6 finds what is typed here.";
            continue;
        }
        if (p.action & PA_READ_ONLY) {
            const bool opens = std::any_of(p.functions.begin(), p.functions.end(),
                                           [](auto& f) { return f.written.find("get,shelp") != f.written.npos; });
            if (p.help.empty()) p.help = opens ? "F4 or a double click opens it." : "Shown, not typed.";
            continue;
        }
        // Nothing general can be said of such letters, so the screen must explain them itself. A
        // listbox is exempt, for its choices are seen.
        if (p.help.empty() && (p.caption == "Flags" || p.caption == "Codes") && !(p.action & PA_LISTBOX))
            throw refused(p.at, "nobody knows these letters: a help line says what they mean");
        // The general meaning of a caption never replaces a help line of the screen.
        if (const char* const meaning = p.help.empty() ? meaning_of(p.caption) : nullptr) p.help = meaning;
        // A help that has "* " in it already explains the list, and the standard sentence would
        // say it twice.
        const bool has_list = p.exits.find('*') != p.exits.npos, is_told = p.help.find("* ") != p.help.npos;
        // The first case that fits wins, so a date with a list is explained as a list. "Any text"
        // is left for prompts without any help: "Terms" has its meaning by now and gets nothing
        // more, while a date with help still gets the sentence on dates.
        const char* const how = has_list               ? is_told        ? ""
                                                         : p.is_name    ? names_are_found
                                                         : p.is_account ? accounts_are_found
                                                                        : "* lists what there is."
                                : p.action & PA_DATE   ? "15 is the 15th of this month."
                                : p.action & PA_NUMBER ? "Hold Ctrl to calculate. 3 * 12.5 and Enter leave 37.50."
                                : p.action & PA_LISTBOX
                                    ? "Ctrl and the arrow down, or a click on the arrow, shows the choices."
                                : p.action & PA_YES_NO ? "Y for yes, N for no."
                                : !p.help.empty()      ? ""
                                : is_found             ? "Any text. Shift+F6 finds what is typed here."
                                                       : "Any text.";
        if (*how) p.help += (p.help.empty() ? "" : "\xFE") + std::string(how);
    }
}

// "lines" are those below: they begin at the column that stands first, whichever that is in this company, or where the
// whole screen begins.
std::string screen_builder::target(const prompt_text& from, const std::string& label) const
{
    const bool is_next = label == "next_line";  // of its own list
    if (label != "lines" && !is_next) return label;
    if (!is_next)
        for (const auto& [number, p] : prompts_)
            if (p.group && p.label == start_) return start_;
    // The earliest in the text wins, not the lowest number. For "lines" it must come after the
    // prompt that asks; for "next_line" it may be any column of the same list, also one before it.
    const prompt_text* first = nullptr;
    for (const auto& [number, p] : prompts_)
        if (p.group && p.is_typed && !(p.action & PA_SKIP) &&
            (is_next ? p.group == from.group : p.order > from.order) && (!first || p.order < first->order))
            first = &p;
    if (!first) throw refused(from.at, "there are no lines below");
    return first->label;
}

// What the text says further down counts from its first line on: the program, a second page, and the numbers it fixes.
void screen_builder::look_ahead()
{
    // Runs over the raw lines before any of them is read in earnest, because the first prompt
    // already needs these answers: its number, its program's uses and whether a second page
    // exists.
    std::string on_page;
    for (const source_line& line : lines_) {
        const std::string& word = line.words[0];
        if (!line.indented && line.text.starts_with("when (so) ") && line.text.ends_with(",ini"))
            program_ = library_of(line.text);
        if (word == "page") on_page = line.words.at(1);
        const bool is_prompt = !line.indented && line.words.size() > 2 && word != "column";
        // Lines that begin with "#" don't make a second page by themselves.
        has_second_page_ |= on_page == "2" && is_prompt && word[0] != '#';
        // A heading reserves its number and the five behind it.
        if (word == "heading" && line.words.size() > 1) given_ = std::max(given_, number_of(line, line.words[1]) + 5);
        if (word == "end" && line.words.size() > 1) given_ = std::max(given_, number_of(line, line.words[1]));
        const size_t colon = line.indented ? word.npos : word.find(':');
        if (colon == word.npos) continue;
        const size_t plus = word.find('+', colon);
        const int behind = plus == word.npos ? 0 : atoi(word.c_str() + plus + 1);
        // For "AB:12+2" atoi stops at the "+" and gives 12, and the two links make it 14. A word
        // without digits behind its colon counts as 0 and changes nothing.
        given_ = std::max(given_, atoi(word.c_str() + colon + 1) + behind);
    }
    uses_ = uses_of_program(program_);
}

built_screen screen_builder::build()
{
    if (lines_.empty() || lines_[0].words[0] != "screen" || lines_[0].words.size() < 3)
        throw refused(lines_.empty() ? source_line() : lines_[0], "begins with: screen NAME \"Title\"");
    name_ = lines_[0].words[1];
    title_ = lines_[0].words[2];
    size_t first = 1;
    // Size and flags of a popup must be known before background() runs, and these lines can stand
    // at the top alone to be in time for it.
    while (first < lines_.size() && (lines_[first].words[0] == "popup" || lines_[first].words[0] == "no_esc"))
        read_line(lines_[first++]);
    look_ahead();
    const bool is_menu = std::ranges::any_of(
        lines_, [](const source_line& line) { return line.words[0] == "group" || line.words[0] == "merged"; });
    if (is_menu) {
        // The lines before "first" are no items or headings, so nothing in front of it is erased
        // and the index stays right.
        drop_unusable(lines_);
        given_ = 0;  // every line is an entry
    } else {
        background(lines_[0]);
    }
    for (; first < lines_.size(); ++first) read_line(lines_[first]);
    if (in_list_) throw refused(lines_.back(), "the list is not ended");
    keys();
    offer_deletion();
    if (has_heading_) status_line();
    // target() has to see all prompts with their groups and is_typed, so this can't be done while
    // reading. When a prompt has both, "filled" comes before "enter".
    for (auto& [number, p] : prompts_) {  // behind what else Enter does there
        if (!p.filled.empty())
            p.functions.push_back(resolve_function(p.at, "when (en) screen,go_on_filled/" + target(p, p.filled)));
        if (!p.enter.empty())
            p.functions.push_back(resolve_function(p.at, "when (en) screen,go_on/" + target(p, p.enter)));
    }
    // The links come after everything that may add a visible prompt, and before the record is
    // made, which would otherwise lack them.
    add_slots();
    explain_kinds();
    check();
    return {name_, title_, record()};
}

// Each call has a builder of its own. is_usable can therefore build another screen while a menu is
// being read, without disturbing it.
built_screen build_screen(const std::string& path) { return screen_builder(path).build(); }
