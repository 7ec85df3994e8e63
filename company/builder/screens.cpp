#include "screens.h"
#include "functions.h"
#include "rec/dd.h"
#include "rec/screen.h"
#include "slots.h"
#include <filesystem>
#include <map>
#include <set>

namespace
{
// The grid, in pixels of the design size. One type size: captions and values share it.
constexpr int screen_width = 780, screen_depth = 510;
constexpr int unit = 8;        // a character
constexpr int list_unit = 7;   // in a list, where room is short
constexpr int row_pitch = 23;  // a row with its gap
constexpr int box_depth = 20;
constexpr int line_depth = 18;  // within a list or a text of several lines
constexpr int header_depth = 40;
constexpr int first_row = header_depth + 10;
constexpr int keys_depth = 24;
constexpr int tabs_depth = 22;
constexpr int bar_width = 17;
constexpr int value_indent = 3;  // a value keeps off the frame around it

struct box {
    int x = 0, y = 0, w = 0, d = 0, top = 0, bottom = 0, left = 0, right = 0;
    u64 attr = 0, attr_lit = 0;
    int size = 0;
    u32 style = 0;
    int indent = 0;  // of the text
    bool empty() const { return !w || !d; }
};

struct prompt_text {
    source_line at;
    int number = 0;
    std::string label, caption, picture, preset, help, next, page, opens, picture_name, allowed, exits, key_map;
    u64 action = 0;
    int group = 0, text_width = 0, lines = 1, most_lines = 0;
    bool decoration = false;  // background, panels: others may lie on it
    box caption_box, value_box;
    std::vector<function_entry> functions;
};

struct value_kind {
    const char* name;
    const char* picture;
    u64 action;
};
constexpr value_kind kinds[] = {
    {"money", ">###|,###|,###.##", PA_NUMBER | PA_DECIMALS_2},
    {"price", ">###|,###.####", PA_NUMBER | PA_DECIMALS_4},
    {"percent", ">####.####", PA_NUMBER | PA_DECIMALS_4},
    {"quantity", ">**********", PA_NUMBER},
    {"date", "##/##/####", PA_DATE},
    {"date6", "##/##/##", PA_DATE},
    {"time", "##:##*", u64(PAH_TIME)},
    {"yes_no", "*", PA_YES_NO},
    {"phone", "(###) ###-####", 0},
    {"ssn", "###-##-####", 0},
};

struct attribute {
    const char* name;
    u64 bits;
};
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
    {"no_redisplay", PA_NO_REDISPLAY},
};

// Frames: one thin line around a field, none around captions.
constexpr u64 field_frame = 0xA140, left_edge = 0x8000;
constexpr u64 thumb_frame = BOXH_GRADIENT | BOX_BUTTON | BOX_DEEP | BOX_NO_HOVER;
constexpr u64 button_frame = BOX_BUTTON, button_lit = BOX_BUTTON | 0x1E0000;  // all edges under the pointer
constexpr u64 dark_line_below = 0x88ull << 32;

class screen_builder
{
public:
    explicit screen_builder(const std::string& path) : lines_(read_source(path)) {}
    built_screen build();

private:
    std::vector<source_line> lines_;
    std::map<int, prompt_text> prompts_;
    int given_ = 7;
    std::vector<function_entry> functions_;
    std::string name_, title_, needs_, start_;
    const record_layout* shown_record_ = nullptr;  // of a screen whose prompts are the slots of a record
    u16 flags_ = 0;
    bool is_merged_ = false;
    int width_ = screen_width, depth_ = screen_depth;

    // Where the next prompt goes
    int column_ = 2, caption_width_ = 14;
    double row_ = 0;
    int top_ = first_row;  // of the first row on every page
    std::string page_;
    prompt_text* last_ = nullptr;

    // The list being laid out: its columns share their lines
    bool in_list_ = false;
    int list_x_ = 0, list_y_ = 0, list_lines_ = 0, leader_ = 0;

    prompt_text& add(const source_line& at, int number);
    int next_number() { return ++given_; }  // behind all numbers that the text fixes
    void background(const source_line& at);
    void heading(const source_line& at);
    void read_line(const source_line& line);
    void read_continuation(const source_line& line);
    void read_prompt(const source_line& line);
    void read_value(prompt_text& p, const std::string& word);
    void read_option(prompt_text& p, const std::string& word, int& shown, bool& beside);
    std::string slot_label(const source_line& at, const std::string& name) const;
    void place(prompt_text& p, bool beside);
    void place_in_list(prompt_text& p);
    void end_list(const source_line& at);
    void panel(const source_line& line);
    void button(const source_line& line);
    void menu_line(const source_line& line);
    void usual_keys(const source_line& line);
    void tabs(const source_line& line);
    void keys();
    void check() const;
    MMD* record();
    struct link_slot {
        source_line at;
        int number, group;
        std::string label;
    };
    std::vector<link_slot> slots_;
    void add_slots();
    std::vector<source_line> keys_;  // function keys shown at the bottom
};
}  // namespace

static std::string option(const std::string& word, const char* name)
{
    std::string start = std::string(name) + "=";
    return word.rfind(start, 0) == 0 ? word.substr(start.size()) : std::string();
}

prompt_text& screen_builder::add(const source_line& at, int number)
{
    if (prompts_.count(number)) throw refused(at, "prompt " + std::to_string(number) + " is there already");
    prompt_text& p = prompts_[number];
    p.at = at;
    p.number = number;
    p.page = page_;
    last_ = &p;
    return p;
}

// Prompt 1 holds no data on any screen: it is the sheet on which the others lie.
void screen_builder::background(const source_line& at)
{
    prompt_text& sheet = add(at, 1);
    sheet.label = "!B";
    sheet.caption = " ";
    sheet.picture = " ";
    sheet.action = PA_DISPLAY;
    sheet.decoration = true;
    sheet.caption_box = {0, 0, width_, depth_};
    sheet.value_box = {0, 0, width_, depth_};
    if (!(flags_ & SCRREC_POPUP)) return;
    // A popup takes its size from prompt 2, which also shows its title.
    prompt_text& frame = add(at, 2);
    frame.label = "!H";
    frame.caption = title_;
    frame.action = PA_DISPLAY;
    frame.decoration = true;
    frame.caption_box = {0, 0, width_, header_depth, 2, 2, 14, 2};
    frame.value_box = {0, header_depth, width_, depth_ - header_depth};
    frame.caption_box.size = 22;
    last_ = nullptr;
}

// The same head on every screen: title, mode, currency, date and time. Programs write into it by these labels.
void screen_builder::heading(const source_line& at)
{
    struct part {
        int number;
        const char *label, *picture;
        int x, w, size;
        u64 action;
    };
    const part parts[] = {
        {3, "!", "~", 12, 300, 22, 0}, {4, "@", "~", 440, 90, 0, 0},  {5, "@D", "##/##/####", 620, 90, 0, PA_DATE},
        {6, "@T", "~", 712, 60, 0, 0}, {7, "#M", "~", 534, 80, 0, 0},
    };
    prompt_text& strip = add(at, 2);
    strip.label = "!H";
    strip.caption = " ";
    strip.action = PA_DISPLAY;
    strip.page.clear();
    strip.decoration = true;
    strip.caption_box = {0, 0, width_, header_depth};
    strip.caption_box.attr = strip.caption_box.attr_lit = BOX_BOTTOM;
    for (auto& part : parts) {
        prompt_text& p = add(at, part.number);
        p.label = part.label;
        p.picture = part.picture;
        p.action = part.action | PA_DISPLAY;
        p.page.clear();
        p.decoration = true;
        int depth = part.size ? 28 : box_depth;
        p.value_box = {part.x, (header_depth - depth) / 2, part.w, depth, 1, 1, 2, 2};
        p.value_box.size = part.size;
        p.text_width = part.w - 4;
        if (part.number == 3) p.preset = title_;
    }
    last_ = nullptr;
}

// About as wide as the text is painted in the system's font.
static int text_pixels(const std::string& text)
{
    int width = 0;
    for (char c : text)
        width += strchr("ijl.,:;'| !", c) ? 4
                 : strchr("ftr()-/+", c)  ? 5
                 : strchr("mwMW%", c)     ? 13
                 : isupper(uchar(c))      ? 10
                                          : 8;
    return width;
}

static int picture_pixels(const std::string& picture)
{
    int width = 0;
    for (char c : picture) width += c == '#' || c == '*' ? unit : c == '>' || c == '|' ? 0 : text_pixels({c});
    return width;
}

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
    } else if (!(value = option(word, "page")).empty()) {
        p.page = value;
    } else if (!(value = option(word, "allowed")).empty()) {
        p.allowed = value;
    } else if (!(value = option(word, "ends")).empty()) {
        p.exits = value;
    } else if (word == "lookup") {  // "*" asks for the list
        p.exits = "*";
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
            return;
        }
    bool free_text = word[0] == '~';
    size_t by = word.find('x');
    int characters = number_of(p.at, word.substr(free_text, by == word.npos ? by : by - free_text));
    if (by != word.npos) p.lines = number_of(p.at, word.substr(by + 1));
    p.picture = free_text || characters > 40 || p.lines > 1 ? "~" : std::string(size_t(characters), '*');
    p.text_width = characters * (in_list_ ? list_unit : unit);
}

// Figures stand at the right edge: they keep off the frame there.
static void keep_off_frame(prompt_text& p) { p.value_box.indent = p.picture[0] == '>' ? -value_indent : value_indent; }

void screen_builder::place(prompt_text& p, bool beside)
{
    int x = column_ * unit, y;
    if (beside) {
        const prompt_text* before = nullptr;
        for (auto& [number, other] : prompts_)
            if (&other != &p && !other.decoration && !other.value_box.empty() && other.at.number < p.at.number &&
                (!before || other.at.number > before->at.number))
                before = &other;
        if (!before) throw refused(p.at, "nothing to stand beside");
        y = before->value_box.y;
        x = before->value_box.x + before->value_box.w + unit;
        int caption = p.caption.empty() ? 0 : text_pixels(p.caption) + 10;
        if (caption) p.caption_box = {x, y, caption, box_depth, 1, 1, 2, 2};
        x += caption;
    } else {
        y = top_ + int(row_ * row_pitch);
        if (!p.caption.empty() && !caption_width_) {  // above the value
            p.caption_box = {x, y, text_pixels(p.caption) + 10, box_depth, 1, 1, 2, 2};
            y += box_depth;
            row_ += double(box_depth) / row_pitch;
        } else if (!p.caption.empty())
            p.caption_box = {x, y, caption_width_ * unit - 4, box_depth, 1, 1, 2, 2};
        x += caption_width_ * unit;
        row_ += 1 + double((p.lines - 1) * line_depth) / row_pitch;
    }
    if (p.picture.empty()) return;
    int depth = p.lines > 1 ? p.lines * line_depth + 2 : box_depth;
    p.value_box = {x, y, p.text_width + 12, depth, 1, 1, 1, 1};
    keep_off_frame(p);
    if (p.action & PA_LISTBOX) p.value_box.w += 14, p.value_box.right = 16;
}

void screen_builder::place_in_list(prompt_text& p)
{
    int width = std::max(p.text_width, text_pixels(p.caption)) + (p.action & PA_DATE ? 16 : 10);
    p.lines = list_lines_;
    if (!(p.action & PA_LIST_ROW)) p.action |= PA_BY_LINE;  // rows that are typed
    if (!leader_) leader_ = p.number;
    p.group = leader_;
    if (!p.caption.empty()) p.caption_box = {list_x_, list_y_, width, box_depth, 1, 1, 4, 2};
    p.value_box = {list_x_, list_y_ + box_depth, width, list_lines_ * line_depth + 2, 1, 1, 1, 1};
    keep_off_frame(p);
    list_x_ += width;
}

// A list ends with the bar that scrolls it.
void screen_builder::end_list(const source_line& at)
{
    if (!in_list_) throw refused(at, "no list is open");
    in_list_ = false;
    if (!leader_) throw refused(at, "a list without columns");
    // Lines are opened and closed over the whole run of numbers, so none is left out.
    int last = leader_;
    for (auto& [n, column] : prompts_)
        if (column.group == leader_) last = std::max(last, n);
    for (int n = leader_ + 1; n < last; ++n) slots_.push_back({at, n, leader_, ""});
    int number = at.words.size() > 1 ? number_of(at, at.words[1]) : next_number();
    prompt_text& bar = add(at, number);
    int depth = list_lines_ * line_depth + 2, y = list_y_ + box_depth;
    bar.caption = " ";
    bar.picture = " ";
    bar.action = PA_CONTROL | PA_LIST_ROW | u64(PAH_SCROLL_BAR);
    bar.group = leader_;
    bar.caption_box = {list_x_, y, bar_width, depth, bar_width, bar_width};
    bar.value_box = {list_x_ + 1, y + bar_width, bar_width - 2, 30, 16, 16, 9, 9};
    bar.value_box.attr = bar.value_box.attr_lit = thumb_frame;
    row_ += double(box_depth + depth + 6) / row_pitch;
    leader_ = 0;
}

// A quiet frame with a title around what belongs together.
void screen_builder::panel(const source_line& line)
{
    if (line.words.size() < 4) throw refused(line, "panel \"Title\" characters rows");
    prompt_text& p = add(line, next_number());
    p.caption = line.words[1].empty() ? " " : line.words[1];
    p.action = PA_DISPLAY;
    p.decoration = true;
    p.caption_box = {column_ * unit - 8,
                     top_ + int(row_ * row_pitch) - 4,
                     number_of(line, line.words[2]) * unit,
                     int(number_of(line, line.words[3]) * row_pitch),
                     2,
                     2,
                     8,
                     2};
}

void screen_builder::button(const source_line& line)
{
    if (line.words.size() < 2) throw refused(line, "button \"Caption\"");
    prompt_text& p = add(line, next_number());
    p.caption = line.words[1];
    p.action = PA_LIST_ROW;  // picked, never typed into
    bool in_row = line.words.back() == "beside";
    int width = std::max(text_pixels(p.caption) + 24, (in_row ? 10 : 15) * unit);
    p.caption_box = {(column_ + caption_width_) * unit, top_ + int(row_ * row_pitch), width, box_depth + 4, 2, 2, 6, 2};
    p.caption_box.attr = button_frame;
    p.caption_box.attr_lit = button_lit;
    for (size_t i = 2; i < line.words.size(); ++i)
        if (line.words[i] == "beside") {
            const prompt_text* before = nullptr;
            for (auto& [number, other] : prompts_)
                if (&other != &p && !other.decoration && other.at.number < line.number &&
                    (!before || other.at.number > before->at.number))
                    before = &other;
            if (!before) throw refused(line, "nothing to stand beside");
            const box& neighbour = before->value_box.empty() ? before->caption_box : before->value_box;
            p.caption_box.x = neighbour.x + neighbour.w + unit;
            p.caption_box.y = neighbour.y - (before->value_box.empty() ? 0 : 2);
            return;
        }
    row_ += 1.3;
}

// In the company of the menu, in all companies, or in the installation.
static bool has_screen(const source_line& at, std::string name)
{
    std::replace(name.begin(), name.end(), ' ', '_');
    std::filesystem::path folder = std::filesystem::path(at.file).parent_path();
    for (const char* place : {".", "../common", "../library"})
        if (exists(folder / place / (name + ".screen"))) return true;
    return false;
}

// Menus are lists of screens under headings; the host shows them beside the open screens.
void screen_builder::menu_line(const source_line& line)
{
    bool is_item = line.words[0] == "item";
    if (line.words.size() < (is_item ? 3u : 2u)) throw refused(line, "group \"Title\" or item \"Title\" SCREEN");
    flags_ |= SCRREC_MENU;
    if (is_item && !has_screen(line, line.words[2])) {
        if (getenv("KAV_STRICT")) throw refused(line, "there is no screen " + line.words[2]);
        return;
    }
    prompt_text& p = add(line, next_number());
    p.caption = line.words[1];
    p.caption_box = {column_ * unit, top_ + int(row_ * row_pitch), 22 * unit, box_depth, 1, 1, is_item ? 12 : 2, 2};
    row_ += 1;
    if (is_item) {
        p.opens = "screen  ) " + line.words[2];
        p.functions.push_back(resolve_function(line, "screen " + line.words[2]));
    } else {
        p.action = PA_DISPLAY;
    }
}

// ".number", ".values.l_state", ".type/letters" name a slot of the record that the screen shows.
std::string screen_builder::slot_label(const source_line& at, const std::string& name) const
{
    if (!shown_record_) throw refused(at, "no record is named whose slot this is");
    bool letters = name.ends_with("/letters");
    std::string slot_name = name.substr(1, name.find('/') - 1), line;
    if (size_t point = slot_name.find('.'); point != name.npos) {
        line = slot_name.substr(point + 1);
        slot_name.resize(point);
    }
    auto found = shown_record_->slots.find(slot_name);
    if (found == shown_record_->slots.end()) throw refused(at, "the record has no slot " + slot_name);
    const slot& s = found->second;
    if (s.kind == slot::fixed)
        return "B" + std::to_string(-s.number) + ":" + std::to_string(s.width) + (letters ? "A" : "");
    std::string label = (s.kind == slot::relation ? "R" : "F") + std::to_string(s.number);
    if (line.empty()) return label;
    size_t plus = line.find('+');
    auto constant = shown_record_->constants.find(line.substr(0, plus));
    int number = constant != shown_record_->constants.end() ? constant->second : number_of(at, line.substr(0, plus));
    if (plus != line.npos) number += number_of(at, line.substr(plus + 1));
    return label + "." + std::to_string(number);
}

void screen_builder::add_slots()
{
    for (const link_slot& slot : slots_) {
        if (prompts_.count(slot.number)) continue;
        prompt_text& p = add(slot.at, slot.number);
        p.label = slot.label;
        p.page.clear();
        p.action = PA_DISPLAY | PA_VANISHED;
        p.group = slot.group;
        p.decoration = true;
    }
}

void screen_builder::read_prompt(const source_line& line)
{
    if (line.words[0][0] == '.' && line.words[0].size() > 1) {
        source_line named = line;
        named.words[0] = "-";
        read_prompt(named);
        last_->label = slot_label(line, line.words[0]);
        return;
    }
    const std::string& name = line.words[0];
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
    if (shown)
        p.text_width = shown * (in_list_ ? list_unit : unit);
    else if (p.picture != "~")
        p.text_width = picture_pixels(p.picture) * (in_list_ ? list_unit : unit) / unit;
    if (!shown && (p.action & PA_UPPER) && p.text_width <= 12 * unit) p.text_width += p.text_width / 5;  // capitals
    if (p.picture.empty() && p.caption.empty() && (p.action & PA_VANISHED)) {  // keeps links only
        p.decoration = true;
        if (in_list_) p.group = leader_;
    } else if (in_list_)
        place_in_list(p);
    else
        place(p, beside);
    p.text_width = p.value_box.empty() ? 0 : p.value_box.w - p.value_box.left - p.value_box.right - 2 * value_indent;
    if (!p.caption_box.empty() || !p.value_box.empty()) p.value_box.attr = p.value_box.attr_lit = field_frame;
    if (in_list_ && p.number != leader_) p.value_box.attr = p.value_box.attr_lit = field_frame & ~left_edge;

    if (p.action & PA_LISTBOX) p.functions.push_back(resolve_function(line, "when (lb) datastore,list_box"));

    // Slots behind an account or an item: links without a box of their own; other prompts may stand on their numbers.
    // Behind an amount stands what it is in the company's own currency.
    bool is_amount = behind == 1 && (p.action & PA_DECIMALS_2);
    for (int i = 1; i <= behind; ++i) slots_.push_back({line, number + i, p.group, is_amount ? label + "$" : ""});
    given_ = std::max(given_, number + behind);
    last_ = &p;
}

void screen_builder::read_continuation(const source_line& line)
{
    const std::string& word = line.words[0];
    if (!last_) throw refused(line, "belongs to no prompt");
    if (word == "help") {
        last_->help += (last_->help.empty() ? "" : "\xFE") + rest_of(line, 1);
    } else if (word == "choice") {
        last_->preset += (last_->preset.empty() ? "" : "\xFE") + line.words.at(1);
        if (line.words.size() > 2) last_->preset += "; - {" + line.words[2] + "}";
    } else {
        last_->functions.push_back(resolve_function(line, rest_of(line, 0)));
    }
}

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
        row_ = 0;
    } else if (word == "column") {
        column_ = value(1), caption_width_ = value(2);
        row_ = words.size() > 3 ? atof(words[3].c_str()) : 0;
    } else if (word == "row") {
        row_ = atof(words.at(1).c_str());
    } else if (word == "gap") {
        row_ += words.size() > 1 ? atof(words[1].c_str()) : 0.5;
    } else if (word == "list") {
        if (row_ > 0) row_ += 0.25;
        in_list_ = true;
        list_lines_ = value(1);
        list_x_ = column_ * unit;
        list_y_ = top_ + int(row_ * row_pitch);
    } else if (word == "end") {
        end_list(line);
    } else if (word == "panel") {
        panel(line);
    } else if (word == "button" || word.rfind("button:", 0) == 0) {
        button(line);
    } else if (word == "numbers") {  // from there on
        given_ = std::max(given_, value(1) - 1);
    } else if (word == "void_mark") {  // over everything, while a void document is shown
        prompt_text& p = add(line, next_number());
        p.label = "BV";
        p.caption = " ";
        p.picture_name = "bigvoid";
        p.action = PA_DISPLAY | PA_VANISHED;
        p.decoration = true;
        p.caption_box = {130, 150, 2, 2};
    } else if (word == "group" || word == "item") {
        menu_line(line);
    } else if (word == "record") {
        shown_record_ = &layout_of(words.at(1));
    } else if (word == "tabs") {
        tabs(line);
    } else if (word == "keys") {
        usual_keys(line);
    } else if (word == "key") {
        keys_.push_back(line);
    } else if (word == "when") {
        functions_.push_back(resolve_function(line, line.text));
    } else {
        read_prompt(line);
    }
}

// What stands on the pages, by name: a click leads there. The shown page's own tab is marked.
void screen_builder::tabs(const source_line& line)
{
    if (line.words.size() < 4) throw refused(line, "tabs library \"Page 1\" \"Page 2\" ...");
    top_ += tabs_depth;
    int x = 2 * unit - 4;
    const size_t pages = line.words.size() - 2;
    for (size_t page = 1; page <= pages; ++page) {
        const std::string& title = line.words[page + 1];
        const int width = text_pixels(title) + 16;
        std::string others;
        for (size_t other = 1; other <= pages + 1; ++other)
            if (other != page) others += (others.empty() ? "" : ",") + std::to_string(other);
        for (const bool shown : {true, false}) {
            prompt_text& p = add(line, next_number());
            p.page = shown ? std::to_string(page) : others;
            p.caption = title;
            p.action = shown ? PA_DISPLAY : PA_LIST_ROW;  // picked, never typed into
            p.caption_box = {x, header_depth + 2, width, tabs_depth, 2, 2, 8, 2};
            p.caption_box.attr = shown ? dark_line_below : button_frame;
            p.caption_box.attr_lit = shown ? dark_line_below : button_lit;
            if (!shown)
                p.functions.push_back(
                    resolve_function(line, "when (lu) " + line.words[1] + ",pg_updn/" + std::to_string(page)));
        }
        x += width + 2;
    }
}

static bool offers(const std::string& library, std::string_view entry)
{
    const krt_library* program = krt_library_named(library.c_str());
    return program && std::any_of(program->exports, program->exports + program->count,
                                  [&](const krt_export& e) { return e.name && entry == e.name; });
}

// The keys of every program that keeps records, so that they are the same everywhere.
void screen_builder::usual_keys(const source_line& line)
{
    if (line.words.size() < 2) throw refused(line, "keys library");
    const std::string& library = line.words[1];
    flags_ |= SCRREC_NO_ESC;  // the program asks before typed work is lost
    const struct {
        const char *key, *caption, *entry;
    } usual[] = {
        {"fn6", "Clear", "clear"}, {"fn8", "Delete", "delet"}, {"fn10", "File", "file"},  {"sf3", "Back", "previous"},
        {"sf4", "Next", "next"},   {"sf5", "List", "group"},   {"sf6", "Find", "setkey"}, {"fn9", "Leave", "quit"},
        {"sf10", "", "file"},      {"cf10", "", "savefile"},   {"af10", "", "savefile"},  {"cf6", "", "view"},
        {"es", "", "quit"},
    };
    for (auto& key : usual) {
        if (key.entry == std::string("savefile") && !offers(library, key.entry)) continue;
        source_line one = line;
        one.words = {"key", key.key, key.caption, library + "," + key.entry};
        if (key.key == std::string("sf6")) one.words.push_back(library + ",next");
        keys_.push_back(one);
    }
}

// The keys that work, named where people look for them; a click does the same. "fn10" is F10, "sf4" Shift+F4.
void screen_builder::keys()
{
    int x = 2 * unit;
    for (const source_line& line : keys_) {
        if (line.words.size() < 4) throw refused(line, "key fn10 \"File\" library,function");
        const std::string& code = line.words[1];
        const char* shift = code[0] == 's' ? "Shift+F" : code[0] == 'c' ? "Ctrl+F" : code[0] == 'a' ? "Alt+F" : "F";
        for (size_t i = 3; i < line.words.size(); ++i)
            functions_.push_back(resolve_function(line, "when (" + code + ") " + line.words[i]));
        if (line.words[2].empty()) continue;
        prompt_text& p = add(line, next_number());
        p.page.clear();
        p.caption = shift + code.substr(2) + " " + line.words[2];
        p.action = PA_LIST_ROW;  // picked, never typed into
        int width = text_pixels(p.caption) + 13;
        p.caption_box = {x, depth_ - keys_depth - 4, width, keys_depth, 2, 2, 6, 2};
        p.caption_box.attr = button_frame;
        p.caption_box.attr_lit = button_lit;
        const int first = code[0] == 's'   ? KEY_F1 + KEY_SHIFT
                          : code[0] == 'c' ? KEY_F1 + KEY_CTRL
                          : code[0] == 'a' ? KEY_F1 + KEY_ALT
                                           : KEY_F1;
        p.key_map = std::to_string(first + number_of(line, code.substr(2)) - 1);  // a click types it
        x += width + 5;
    }
}

static bool overlap(const box& a, const box& b)
{
    return !a.empty() && !b.empty() && a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.d && b.y < a.y + a.d;
}

static bool same_page(const prompt_text& a, const prompt_text& b)
{
    return a.page.empty() || b.page.empty() || CheckFlagString(a.page.c_str(), b.page.c_str());
}

void screen_builder::check() const
{
    std::set<std::string> labels;
    std::string faults;  // all at once
    auto fault = [&](const source_line& at, const std::string& what) {
        faults += (faults.empty() ? "" : "\n") + std::string(refused(at, what).what());
    };
    for (auto& [number, p] : prompts_) {
        if (number > 508) fault(p.at, "more prompts than a screen holds");
        if (!p.label.empty() && !labels.insert(p.label).second) fault(p.at, "label " + p.label + " stands twice");
        if (p.label.size() > 9) fault(p.at, "label " + p.label + " is too long");
        if (p.decoration || (p.action & PA_VANISHED)) continue;
        if (p.caption[0] != '{' && text_pixels(p.caption) > p.caption_box.w + 4 && !p.caption_box.empty())
            fault(p.at, "\"" + p.caption + "\" is wider than its room");
        for (const box* b : {&p.caption_box, &p.value_box}) {
            if (b->x + b->w > width_ || b->y + b->d > depth_) fault(p.at, "stands outside the screen");
            for (auto& [other_number, other] : prompts_) {
                if (other_number <= number || other.decoration || (other.action & PA_VANISHED) || !same_page(p, other))
                    continue;
                if (overlap(*b, other.caption_box) || overlap(*b, other.value_box))
                    fault(other.at, "lies on \"" + p.caption + "\" of line " + std::to_string(p.at.number));
            }
        }
    }
    if (!faults.empty()) throw refused(faults);
}

static void put_text(MMD* record, int field, int line, const std::string& text)
{
    if (!text.empty()) fdput(record, field, u16(line), text.c_str());
}

static void put_number(MMD* record, int field, int line, i64 value)
{
    if (value) put_text(record, field, line, std::to_string(value));
}

// An empty line of a box column takes what prompt 1 has, so all that matters is written out.
static void put_box(MMD* record, int line, const box& b, const int (&fields)[13])
{
    const i64 values[] = {b.x, b.y, b.w, b.d, b.top, b.bottom, b.left, b.right, b.size, i64(b.attr), i64(b.attr_lit)};
    for (int i = 0; i < 11; ++i)
        if (values[i] || (i > 1 && i < 9)) put_text(record, fields[i], line, std::to_string(values[i]));
    put_number(record, fields[11], line, b.style);
    put_number(record, fields[12], line, b.style);
}

static void put_functions(MMD* record, const std::vector<function_entry>& functions, int first_field, int line)
{
    std::string columns[5];
    for (size_t i = 0; i < functions.size(); ++i) {
        const function_entry& f = functions[i];
        const std::string* parts[] = {nullptr, &f.tile, &f.entry, &f.argument, &f.when};
        for (int column = 0; column < 5; ++column)
            columns[column] += (i ? (line ? "\xFE" : "\xFF") : "") + (column ? *parts[column] : std::string("0"));
    }
    for (int column = 0; column < 5; ++column) put_text(record, first_field + column, line, columns[column]);
}

MMD* screen_builder::record()
{
    using namespace rec::screen;
    MMD* screen = rcalc(0, rec::dd::file);
    fdput(screen, name, 1, name_.c_str());
    if (!needs_.empty()) fdput(screen, name, 2, ("DLL: " + needs_).c_str());
    fixput<u16>(screen, rec::dd::kind, rec::dd::k_screen);
    fixput<u16>(screen, rec::dd::number, u16(screen_number(name_)));
    fixput<u16>(screen, flags, flags_);
    put_functions(screen, functions_, sources, 0);
    for (size_t i = 0; i < functions_.size(); ++i) put_text(screen, function_text, int(i) + 1, functions_[i].written);

    constexpr int caption_fields[] = {caption_x,        caption_y,     caption_w,        caption_d,    caption_top,
                                      caption_bottom,   caption_left,  caption_right,    caption_size, caption_attr,
                                      caption_attr_lit, caption_style, caption_style_lit};
    constexpr int value_fields[] = {value_x,        value_y,     value_w,        value_d,    value_top,
                                    value_bottom,   value_left,  value_right,    value_size, value_attr,
                                    value_attr_lit, value_style, value_style_lit};
    std::map<std::string, int> labels;
    for (auto& [number, p] : prompts_)
        if (!p.label.empty()) labels[p.label] = number;
    auto prompt_labelled = [&](const source_line& at, const std::string& wanted) {
        if (!labels.count(wanted)) throw refused(at, "there is no prompt " + wanted);
        return labels[wanted];
    };

    int last = prompts_.rbegin()->first;
    for (int k = 1; k <= last; ++k) {
        auto found = prompts_.find(k);
        if (found == prompts_.end()) {  // a number that nothing stands for takes no cursor
            put_number(screen, action, k, PA_DISPLAY | PA_VANISHED);
            continue;
        }
        const prompt_text& p = found->second;
        put_text(screen, label, k, p.label);
        put_text(screen, caption, k, p.caption);
        put_text(screen, picture, k, p.picture);
        put_text(screen, preset, k, p.preset);
        put_text(screen, help, k, p.help);
        put_text(screen, rec::screen::page, k, p.page);
        put_text(screen, opens, k, p.opens);
        put_text(screen, allowed, k, p.allowed);
        put_text(screen, exits, k, p.exits);
        put_text(screen, key_map, k, p.key_map);
        put_text(screen, bitmap, k, p.picture_name);
        put_number(screen, action, k, i64(p.action));
        put_number(screen, group, k, p.group);
        put_number(screen, text_width, k, p.text_width);
        put_number(screen, lines_shown, k, p.lines > 1 ? p.lines : 0);
        put_number(screen, lines_max, k, p.most_lines ? p.most_lines : p.lines > 1 ? 0 : 1);
        put_box(screen, k, p.caption_box, caption_fields);
        put_box(screen, k, p.value_box, value_fields);
        put_number(screen, value_cx, k, p.value_box.indent);
        put_functions(screen, p.functions, p_sources, k);
        if (!p.next.empty()) put_number(screen, next, k, prompt_labelled(p.at, p.next));
    }
    if (is_merged_) put_text(screen, rec::screen::page, 2, "1");
    if (!start_.empty()) fixput<u16>(screen, start, u16(prompt_labelled(lines_[0], start_)));
    return screen;
}

built_screen screen_builder::build()
{
    if (lines_.empty() || lines_[0].words[0] != "screen" || lines_[0].words.size() < 3)
        throw refused(lines_.empty() ? source_line() : lines_[0], "begins with: screen NAME \"Title\"");
    name_ = lines_[0].words[1];
    title_ = lines_[0].words[2];
    size_t first = 1;
    while (first < lines_.size() && (lines_[first].words[0] == "popup" || lines_[first].words[0] == "no_esc"))
        read_line(lines_[first++]);
    bool is_menu = false;
    for (const source_line& line : lines_) {
        is_menu |= line.words[0] == "group";
        if (line.words[0] == "end" && line.words.size() > 1) given_ = std::max(given_, number_of(line, line.words[1]));
        size_t colon = line.indented ? line.words[0].npos : line.words[0].find(':');
        if (colon == line.words[0].npos) continue;
        int behind = 0, number = atoi(line.words[0].c_str() + colon + 1);
        size_t plus = line.words[0].find('+', colon);
        if (plus != line.words[0].npos) behind = atoi(line.words[0].c_str() + plus + 1);
        given_ = std::max(given_, number + behind);
    }
    if (is_menu)
        given_ = 0;  // every line is an entry
    else
        background(lines_[0]);
    for (; first < lines_.size(); ++first) read_line(lines_[first]);
    if (in_list_) throw refused(lines_.back(), "the list is not ended");
    keys();
    add_slots();
    check();
    return {name_, record()};
}

built_screen build_screen(const std::string& path) { return screen_builder(path).build(); }
