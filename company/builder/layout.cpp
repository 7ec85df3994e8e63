// Gives every prompt of a screen text its place, and keeps them from overlapping.
#include <set>
#include "screen_builder.h"

// Prompt 1 holds no data on any screen: it is the sheet on which the others lie.
void screen_builder::background(const source_line& at)
{
    prompt_text& sheet = add(at, 1);
    sheet.label = "!B";
    sheet.caption = " ";
    sheet.action = PA_DISPLAY;
    sheet.decoration = true;
    sheet.caption_box = {0, 0, width_, depth_};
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

// The same head on every screen: title and date, and below them one line that tells what goes on. Programs write into
// it by these labels.
void screen_builder::heading(const source_line& at)
{
    constexpr int date_width = 90, currency_width = 80;
    const int first = at.words.size() > 1 ? number_of(at, at.words[1]) : 2;  // where other prompts have these numbers
    prompt_text& strip = add(at, first);
    strip.label = "!H";
    strip.caption = " ";
    strip.action = PA_DISPLAY;
    strip.page.clear();
    strip.decoration = true;
    strip.caption_box = {0, 0, width_, header_depth};
    head_text(at, first + 1, "!", {12, 2, width_ - 3 * unit - date_width - currency_width - 12, 26}, 22).preset =
        title_;
    head_text(at, first + 2, "@", {14, status_row, mode_width, box_depth});
    prompt_text& date = head_text(at, first + 3, "@D", {width_ - 2 * unit - date_width, 5, date_width, box_depth});
    date.picture = "##/##/####";
    date.action |= PA_DATE;
    prompt_text& time =
        head_text(at, first + 4, "@T", {});  // a time that stands still is none, also when programs show it
    time.action |= PA_VANISHED;
    time.picture = " ";
    head_text(at, first + 5, "#M", {date.value_box.x - currency_width, 5, currency_width, box_depth});
    top_ += status_gap;
    last_ = nullptr;
    has_heading_ = true;
}

prompt_text& screen_builder::head_text(const source_line& at, int number, const char* label, box where, int size)
{
    prompt_text& p = add(at, number);
    p.label = label;
    p.picture = "~";
    p.action = PA_DISPLAY;
    p.page.clear();
    p.decoration = true;
    p.value_box = where;
    p.value_box.top = p.value_box.bottom = 1;
    p.value_box.left = p.value_box.right = 2;
    p.value_box.size = size;
    p.text_width = std::max(where.w - 4, 0);
    return p;
}

// Beside the mode stands what the current line is about.
void screen_builder::status_line()
{
    const int x = 14 + mode_width;
    head_text(lines_[0], next_number(), "@L", {x, status_row, width_ - x - 2 * unit, box_depth});
}

// About as wide as the text is painted in the system's font.
int text_pixels(const std::string& text)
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

int picture_pixels(const std::string& picture)
{
    int width = 0;
    for (char c : picture) width += c == '#' || c == '*' ? unit : c == '>' || c == '|' ? 0 : text_pixels({c});
    return width;
}

// Figures stand at the right edge: they keep off the frame there.
static void keep_off_frame(prompt_text& p) { p.value_box.indent = p.picture[0] == '>' ? -value_indent : value_indent; }

const prompt_text& screen_builder::neighbour_of(const prompt_text& p, bool may_be_button) const
{
    const prompt_text* before = nullptr;
    for (const auto& [number, other] : prompts_)
        if (other.order < p.order && !other.decoration && (may_be_button || !other.value_box.empty()) &&
            (!before || other.order > before->order))
            before = &other;
    if (!before) throw refused(p.at, "nothing to stand beside");
    return *before;
}

void screen_builder::place(prompt_text& p, bool beside)
{
    int x = column_ * unit, y;
    if (beside) {
        const box& neighbour = neighbour_of(p, false).value_box;
        y = neighbour.y;
        x = neighbour.x + neighbour.w + unit;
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
    const bool at_right = p.picture[0] == '>';
    int width = std::max(p.text_width, text_pixels(p.caption)) + (p.action & PA_DATE ? 16 : at_right ? 13 : 10);
    p.lines = list_lines_;
    if (!(p.action & PA_LIST_ROW)) p.action |= PA_BY_LINE;  // rows that are typed
    if (!leader_) leader_ = p.number;
    p.group = leader_;
    if (!p.caption.empty()) p.caption_box = {list_x_, list_y_, width, box_depth, 1, 1, 4, 2};
    if (at_right) {  // a heading ends where its figures do
        p.caption_box.style = align_right;
        p.caption_box.w -= 2 * value_indent;
    }
    p.value_box = {list_x_, list_y_ + box_depth, width, list_lines_ * line_depth + 2, 1, 1, 1, 1};
    keep_off_frame(p);
    list_x_ += width;
}

// The columns of a list are counted from its leader on, wherever that stands.
// Answers whether that is another list, whose lines go on here.
bool screen_builder::lead_as_told()
{
    const int before = leader_;
    for (const auto& [number, p] : prompts_)
        if (!led_by_.empty() && p.label == led_by_) leader_ = number;
    if (leader_ == before) return false;
    const bool goes_on = prompts_.at(leader_).group != before;
    for (auto& [number, p] : prompts_)
        if (p.group == before) p.group = leader_;
    for (link_slot& slot : slots_)
        if (slot.group == before) slot.group = leader_;
    return goes_on;
}

// A list ends with the bar that scrolls it.
// A line goes as a whole, whichever column the cursor is in: what one of them is told of it, all are.
void screen_builder::share_deletion(int leader)
{
    constexpr u32 deleted = when_exit(EXIT_DELETE_LINE);
    const auto events = [](const function_entry& f) { return u32(std::atoi(f.when.c_str())); };
    const auto hears = [&](const function_entry& f) { return (events(f) & deleted) != 0; };
    std::vector<prompt_text*> columns;
    const function_entry* told = nullptr;
    for (auto& [number, p] : prompts_) {
        if (number != leader && p.group != leader) continue;
        const auto own = std::ranges::find_if(p.functions, hears);
        if (own == p.functions.end())
            columns.push_back(&p);
        else if (!told)
            told = &*own;
    }
    if (!told) return;
    for (prompt_text* const p : columns) {
        const auto same = std::ranges::find_if(p->functions, [&](const function_entry& f) {
            return f.tile == told->tile && f.entry == told->entry && f.argument == told->argument;
        });
        if (same == p->functions.end())
            p->functions.push_back({told->tile, told->entry, told->argument, std::to_string(deleted), told->written});
        else if (!same->when.empty())
            same->when = std::to_string(i32(events(*same) | deleted));
    }
}

// A list may show its first columns on several pages, and beside them others on each one.
void screen_builder::turn_list()
{
    list_right_ = std::max(list_right_, list_x_);
    list_x_ = column_ * unit;
    for (const auto& [number, p] : prompts_)
        if ((number == leader_ || p.group == leader_) && !p.value_box.empty() &&
            CheckFlagString(p.page.c_str(), page_.c_str()))
            list_x_ = std::max(list_x_, p.value_box.x + p.value_box.w);
}

// One bar scrolls the list on all of its pages: where a page's own columns would end before it, they share what is left.
void screen_builder::reach_bar()
{
    std::map<std::string, std::vector<prompt_text*>> own;  // of each page, from left to right
    for (auto& [number, p] : prompts_)
        if ((number == leader_ || p.group == leader_) && !p.value_box.empty() && p.page.find(',') == p.page.npos)
            own[p.page].push_back(&p);
    for (auto& [page, columns] : own) {
        std::ranges::sort(columns, {}, [](const prompt_text* p) { return p->value_box.x; });
        const box last = columns.back()->value_box;
        int left = list_x_ - last.x - last.w, moved = 0;
        for (size_t i = 0; i < columns.size(); ++i) {
            prompt_text& p = *columns[i];
            const int share = left / int(columns.size() - i);
            for (box* const b : {&p.caption_box, &p.value_box}) {
                if (b->empty()) continue;
                b->x += moved;
                b->w += share;
            }
            p.text_width += share;
            moved += share;
            left -= share;
        }
    }
}

void screen_builder::end_list(const source_line& at)
{
    if (!in_list_) throw refused(at, "no list is open");
    list_x_ = std::max(std::exchange(list_right_, 0), list_x_);
    in_list_ = false;
    if (!leader_) return;  // a screen like another one has left out all of its columns
    reach_bar();
    const int depth = list_lines_ * line_depth + 2, y = list_y_ + box_depth;
    row_ += double(box_depth + depth + 6) / row_pitch;
    below_list_ = row_ + 0.5;
    if (lead_as_told()) return void(leader_ = 0);
    // Programs open and close lines over the whole run of numbers up to an end that is told: none is left out. Without
    // one, or with an end that stands "apart", a list has its columns and what is linked behind them.
    const bool is_told = at.words.size() > 1, is_run = is_told && at.words.back() != "apart";
    const int number = is_told ? number_of(at, at.words[1]) : next_number();
    for (int n = leader_ + 1; is_run && n < number; ++n) slots_.push_back({at, n, leader_, "", true});
    prompt_text& bar = add(at, number);
    bar.caption = " ";
    bar.picture = " ";
    bar.action = PA_CONTROL | PA_LIST_ROW | u64(PAH_SCROLL_BAR);
    bar.group = leader_;
    bar.page = prompts_.at(leader_).page;
    bar.caption_box = {list_x_, y, bar_width, depth, bar_width, bar_width};
    bar.value_box = {list_x_ + 1, y + bar_width, bar_width - 2, std::min(30, depth - 2 * bar_width), 16, 16, 9, 9};
    bar.value_box.attr = bar.value_box.attr_lit = thumb_frame;
    share_deletion(leader_);
    leader_ = 0;
}

constexpr int ctrl_pgup = 458, ctrl_pgdn = 459, ctrl_del = 461;

// A key in the row above the usual ones; answers where the next one goes.
int screen_builder::place_key(const source_line& at, const std::string& caption, int key, int x, bool right)
{
    prompt_text& p = add(at, next_number());
    p.caption = caption;
    p.action = PA_LIST_ROW;  // picked, never typed into
    const int width = text_pixels(p.caption) + 13;
    p.caption_box = {right ? x - width : x, depth_ - 2 * keys_depth - 6, width, box_depth + 2, 1, 1, 6, 2};
    p.caption_box.attr = button_frame;
    p.caption_box.attr_lit = button_lit;
    p.key_map = std::to_string(key);
    return right ? p.caption_box.x - 5 : x + width + 5;
}

// What else is done with a document and its lines, by keys that nobody would guess. A click does the same.
void screen_builder::line_keys(const source_line& at)
{
    constexpr int ctrl_b = 2, ctrl_g = 7, alt_f10 = KEY_F1 + 9 + KEY_ALT;
    const auto unnamed = [&](std::string_view key) {  // there is no room for it below, but it works
        return std::find_if(lines_.begin(), lines_.end(), [&](const source_line& line) {
            return line.words[0] == "key" && line.words[1] == key && line.words[2].empty();
        });
    };
    const bool names_pages = at.words.size() > 2;
    int left = place_key(at, "Alt+F10 File and copy", alt_f10, 2 * unit);
    if (unnamed("fn3") != lines_.end()) left = place_key(at, "F3 Print", KEY_F1 + 2, left);
    if (const auto entry = unnamed("fn4"); entry != lines_.end()) {
        left = place_key(at, "F4 Entry", KEY_F1 + 3, left);
        last_->key_map.clear();  // on a name the key opens his own screen
        last_->functions.push_back(resolve_function(*entry, "when (lu) " + entry->words[3]));
    }
    place_key(at, "Ctrl+PgDn " + (names_pages ? at.words[2] : "More fields"), ctrl_pgdn, left);
    last_->label = more_fields;
    hide_if_unnamed(*last_);
    int right = width_ - 3 * unit;
    right = place_key(at, "Ctrl+Del Delete line", ctrl_del, right, true);
    right = place_key(at, "Ctrl+G Copy line", ctrl_g, right, true);
    place_key(at, "Ctrl+B Insert line", ctrl_b, right, true);
    const Keep<std::string> second(page_, "2");
    left = place_key(at, "Ctrl+PgUp " + (names_pages ? at.words[1] : "First page"), ctrl_pgup, 2 * unit);
    last_->label = first_page;
    hide_if_unnamed(*last_);
    if (at.words.size() < 4) return;
    place_key(at, "Ctrl+PgDn " + at.words[3], ctrl_pgdn, left);
    const Keep<std::string> third(page_, "3");
    place_key(at, "Ctrl+PgUp " + at.words[2], ctrl_pgup, 2 * unit);
}

// What stands on the pages before and behind this one: without tabs nobody would look for it.
void screen_builder::page_keys(const source_line& at)
{
    const std::vector<std::string>& names = at.words;  // behind the word itself, so that page 1 is the first
    if (names.size() < 3) throw refused(at, "page_keys \"First page\" \"Second page\"");
    for (size_t page = 1; page < names.size(); ++page) {
        const Keep<std::string> own(page_, std::to_string(page));
        int x = 2 * unit;
        if (page > 1) x = place_key(at, "Ctrl+PgUp " + names[page - 1], ctrl_pgup, x);
        if (page + 1 < names.size()) place_key(at, "Ctrl+PgDn " + names[page + 1], ctrl_pgdn, x);
    }
}

// A report on the screen: the titles that stay, its lines, and the bars that move them across and down. Below them
// stand the keys that work there.
void screen_builder::report_view(const source_line& at)
{
    if (at.words.size() < 2) throw refused(at, "report_view number");
    const int x = 2 * unit, y = top_ + int(row_ * row_pitch), across = width_ - 4 * unit - bar_width,
              down = depth_ - 2 * keys_depth - 14 - bar_width - y;
    int number = number_of(at, at.words[1]);
    const auto text = [&](const char* label, int depth) {
        prompt_text& p = add(at, number++);
        p.label = label;
        p.picture = "~";
        p.action = PA_DISPLAY;
        p.decoration = true;                              // the titles take the upper part of what the lines have
        p.lines = 2;                                      // as many as fit, once it is known how high they are
        p.value_box = {x, y, across, depth, 1, 1, 5, 1};  // where the titles begin
        p.text_width = across - 2;
    };
    text("@S", 4);
    text("@R", down);
    const auto bar = [&](u64 kind, const box& track, const box& thumb) {
        prompt_text& p = add(at, number++);
        p.caption = p.picture = " ";
        p.action = PA_CONTROL | u64(PAH_SCROLL_BAR) | kind;
        p.caption_box = track;
        p.value_box = thumb;
        p.value_box.attr = p.value_box.attr_lit = thumb_frame;
    };
    constexpr int w = bar_width, thumb = 30;
    bar(PA_INSERT, {x, y + down, across, w, 0, 0, w, w}, {x + w, y + down + 1, thumb, w - 2, 9, 9, 16, 16});
    bar(0, {x + across, y, w, down, w, w}, {x + across + 1, y + w, w - 2, thumb, 16, 16, 9, 9});
    int left = 2 * unit;
    const std::pair<const char*, int> keys[] = {{"F6 Search", KEY_F6},
                                                {"F7 Next match", KEY_F7},
                                                {"F8 Match before", KEY_F8},
                                                {"F10 Spreadsheet", KEY_F10},
                                                {"F11 Document", KEY_F11},
                                                {"F12 Mail", KEY_F12},
                                                {"Shift+F12 PDF", KEY_F12 + KEY_SHIFT}};
    for (const auto& [caption, key] : keys) left = place_key(at, caption, key, left);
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
            const prompt_text& before = neighbour_of(p, true);
            const box& neighbour = before.value_box.empty() ? before.caption_box : before.value_box;
            p.caption_box.x = neighbour.x + neighbour.w + unit;
            p.caption_box.y = neighbour.y - (before.value_box.empty() ? 0 : 2);
            return;
        }
    row_ += 1.3;
}

// What stands on the pages, by name: a click leads there. The shown page's own tab is marked.
static bool offers(const std::string& library, std::string_view entry)
{
    const krt_library* program = krt_library_named(library.c_str());
    return program && std::any_of(program->exports, program->exports + program->count,
                                  [&](const krt_export& e) { return e.name && entry == e.name; });
}

void screen_builder::tabs(const source_line& line)
{
    if (line.words.size() < 4) throw refused(line, "tabs library \"Page 1\" \"Page 2\" ...");
    top_ += tabs_depth;
    int x = 2 * unit - 4;
    const size_t pages = line.words.size() - 2;
    const std::string turns = line.words[1] + (offers(line.words[1], "NextPage") ? ",NextPage/" : ",pg_updn/");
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
            p.caption_box = {x, status_row + box_depth + 1, width, tabs_depth, 2, 2, 8, 2};
            p.caption_box.attr = shown ? dark_line_below : button_frame;
            p.caption_box.attr_lit = shown ? dark_line_below : button_lit;
            if (!shown) p.functions.push_back(resolve_function(line, "when (lu) " + turns + std::to_string(page)));
        }
        x += width + 2;
    }
}

// The keys of every program that keeps records, so that they are the same everywhere.
void screen_builder::usual_keys(const source_line& line)
{
    if (line.words.size() < 2) throw refused(line, "keys library [shown]");
    const std::string& library = line.words[1];
    const bool only_shown = line.words.back() == "shown";  // what other programs keep
    flags_ |= SCRREC_NO_ESC;                               // the program asks before typed work is lost
    const struct {
        const char *key, *caption, *entry;
    } usual[] = {
        {"fn6", "Clear", "clear"},     {"fn8", "Delete", "delet"}, {"fn10", "File", "file"},
        {"sf3", "Back", "previous"},   {"sf4", "Next", "next"},    {"sf5", "List", "group"},
        {"sf6", "Find", "setkey"},     {"fn9", "Leave", "quit"},   {"sf10", "", "file"},
        {"cf10", "", "savefile"},      {"af10", "", "savefile"},   {"cf6", "", "view"},
        {"af6", "Copy", "savescreen"}, {"es", "", "quit"},
    };
    for (auto& key : usual) {
        const bool optional = std::string_view(key.entry).starts_with("save");
        if (optional && !offers(library, key.entry)) continue;
        if (only_shown && (optional || !strcmp(key.entry, "file") || !strcmp(key.entry, "delet"))) continue;
        source_line one = line;
        const bool is_voided = key.key == std::string("fn8") && is_document_;
        one.words = {"key", key.key, is_voided ? "Void" : key.caption, library + "," + key.entry};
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

// Searches, macros and other programs know some prompts by their number.
std::string screen_builder::what_lacks(const std::string& wanted) const
{
    const size_t end = wanted.find_first_of(":+?", 1), colon = wanted.find(':', 1);
    const std::string label = wanted.substr(0, end);
    const auto found = std::find_if(prompts_.begin(), prompts_.end(), [&](auto& p) { return p.second.label == label; });
    if (found == prompts_.end()) return wanted.back() == '?' ? "" : "the program looks for a prompt " + label;
    const int number = colon == wanted.npos ? 0 : atoi(wanted.c_str() + colon + 1);
    if (!number || number == found->first) return "";
    return "prompt " + label + " is known as number " + std::to_string(number);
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
            const bool is_menu = flags_ & SCRREC_MENU;  // shown as a list that scrolls
            if (!is_menu && (b->x + b->w > width_ || b->y + b->d > depth_)) fault(p.at, "stands outside the screen");
            for (auto& [other_number, other] : prompts_) {
                if (other_number <= number || other.decoration || (other.action & PA_VANISHED) || !same_page(p, other))
                    continue;
                if (overlap(*b, other.caption_box) || overlap(*b, other.value_box))
                    fault(other.at, "lies on \"" + p.caption + "\" of line " + std::to_string(p.at.number));
            }
        }
    }
    for (const function_entry& function : functions_)
        if (function.written.find("(so)") != std::string::npos && function.written.find(",ini") != std::string::npos)
            for (const std::string& label : labels_of_program(library_of(function.written)))
                if (const std::string missing = what_lacks(label); !missing.empty()) fault(lines_[0], missing);
    if (!faults.empty()) throw refused(faults);
}

// Whoever has typed a line too much takes it out again with the mouse, too, on each page that has lines and room for it.
void screen_builder::offer_deletion()
{
    const bool files = std::ranges::any_of(keys_, [](const source_line& key) { return key.words[1] == "fn10"; });
    if (!files || flags_ & SCRREC_POPUP) return;
    std::set<std::string> pages;
    for (auto& [number, p] : prompts_) {
        const bool is_column = p.group && !p.is_paired && p.is_typed && !(p.action & PA_READ_ONLY);
        if (!is_column || prompts_.at(p.group).action & (PA_DISPLAY | PA_READ_ONLY))
            continue;  // lines that are always there
        if (p.page.empty()) pages.insert("");
        for (const char page : p.page)
            if (page != ',') pages.insert(std::string(1, page));
    }
    for (const std::string& page : pages) {
        const Keep<std::string> own(page_, page);
        place_key(lines_[0], "Ctrl+Del Delete line", ctrl_del, width_ - 3 * unit, true);
        const prompt_text& key = *last_;
        const int number = key.number;
        const bool in_the_way = std::ranges::any_of(prompts_, [&](const auto& each) {
            const prompt_text& p = each.second;
            const bool is_there = p.number != number && !p.decoration && !(p.action & PA_VANISHED) && same_page(p, key);
            return is_there && (p.key_map == key.key_map || overlap(p.caption_box, key.caption_box) ||
                                overlap(p.value_box, key.caption_box));
        });
        if (!in_the_way) continue;
        prompts_.erase(number);
        given_ = number - 1;
    }
}
