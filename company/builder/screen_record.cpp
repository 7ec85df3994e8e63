// Writes a screen down as the record that the runtime loads.
#include <sstream>
#include "rec/dd.h"
#include "rec/screen.h"
#include "screen_builder.h"

// Puts the prompts of a screen into one record, column by column: each attribute is a field, and
// each prompt has the line of its own number in it. Before that, two maps are worked out from the
// finished places and the reading order: where the cursor goes next, and what moves or grows in a
// taller window. Then record() walks the numbers from 1 to the highest and writes both along with
// the rest. Empty texts are left out, and so are zeros except in some fields of a box.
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
    // The order is that of the field lists in record(), and both must change together; the style
    // then fills places 11 and 12.
    const i64 values[] = {b.x, b.y, b.w, b.d, b.top, b.bottom, b.left, b.right, b.size, i64(b.attr), i64(b.attr_lit)};
    // Of these 11 values x, y and the two attributes are left out when they are 0; everything from
    // width to size is written even then, so a box without width gets a "0" there.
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

// Tab leads to what the eye reads next on the page, whatever its number; a list is left for what stands below it.
std::map<int, int> screen_builder::order_of_cursor() const
{
    std::map<std::string, std::map<int, const prompt_text*>> pages;  // as they stand in the text
    for (const auto& [number, p] : prompts_)
        for (size_t from = 0; p.is_typed && from <= p.page.size();) {  // first columns stand on several: "1,3"
            // "1,3" gives the pages "1" and "3"; a prompt without a page goes under "", as the
            // loop runs once even for an empty text.
            const size_t comma = std::min(p.page.find(',', from), p.page.size());
            pages[p.page.substr(from, comma - from)][p.order] = &p;
            from = comma + 1;
        }
    std::map<int, int> next;
    for (const auto& [page, typed] : pages)
        for (auto at = typed.begin(); at != typed.end(); ++at) {
            const prompt_text& p = *at->second;
            if (next.count(p.number)) continue;  // as on the page before
            // True for what lies outside the list of p. Without a list, or with lines that are
            // only paired, everything counts as outside, p itself too.
            const auto is_elsewhere = [&](const auto& other) {
                return !p.group || p.is_paired || other.second->group != p.group;
            };
            const auto is_next = [&](const auto& other) {  // what nobody types has no place on the way
                constexpr u64 only_clicked = PA_READ_ONLY | PA_SKIP;
                return is_elsewhere(other) && (other.second->action & only_clicked) != only_clicked;
            };
            // Columns follow one another by their numbers where the text has no other order. Behind a gap in them Enter
            // begins the next line, unless the text says where it goes.
            const auto column = std::next(at);
            if (column != typed.end() && !is_elsewhere(*column)) {
                // Steps over columns of the same list that nobody types in: from 10 past such an
                // 11 to 12. If 12 also comes next in the text, the numbers lead there already, and
                // the entry is free to name what follows the list.
                int by_number = p.number + 1;
                while (prompts_.count(by_number) && !prompts_.at(by_number).is_typed &&
                       prompts_.at(by_number).group == p.group)
                    ++by_number;
                // Where the numbers lead to another prompt, the next column is written out. At a
                // gap, where no prompt has that number, this is done only if the text gives Enter
                // a way.
                if (by_number != column->second->number &&
                    (prompts_.count(by_number) || !(p.enter + p.filled).empty())) {
                    next[p.number] = column->second->number;
                    continue;
                }
            }
            auto following = std::find_if(column, typed.end(), is_next);
            // Behind the last prompt the search starts again at the top of the page, so Tab goes
            // round.
            if (following == typed.end()) following = std::find_if(typed.begin(), typed.end(), is_next);
            // What Enter passes by is found by the numbers: only Tab stops there. Where they lead elsewhere nobody does.
            const auto by_number = std::find_if(prompts_.upper_bound(p.number), prompts_.end(),
                                                [](const auto& other) { return other.second.is_typed; });
            // A skipped prompt is kept only if the numbers lead to it too. Otherwise the search
            // goes on to the next one that is not skipped, this time without starting again at the
            // top.
            if (following != typed.end() && following->second->action & PA_SKIP &&
                (by_number == prompts_.end() || by_number->first != following->second->number))
                following = std::find_if(following, typed.end(), [&](const auto& other) {
                    return is_next(other) && !(other.second->action & PA_SKIP);
                });
            // A skipped prompt that still stands here is the next by number, so it gets no entry
            // and record() leaves the line empty.
            if (following != typed.end() && !(following->second->action & PA_SKIP))
                next[p.number] = following->second->number;
        }
    return next;
}

// Where a window has more room, the longest list or text of a page gets more lines; what stands below it moves down.
std::map<int, int> screen_builder::how_to_stretch() const
{
    using namespace rec::screen;
    // In pixels: 90 for a list, 108 for a text, and 600 - 48 - 6 = 546 for the keys.
    constexpr int short_list = 5 * line_depth, short_text = 6 * line_depth, keys = screen_depth - 2 * keys_depth - 6;
    std::map<int, int> how;
    // With an empty map record() writes no stretch at all, so popups, menus and screens of another
    // depth keep their layout.
    if (flags_ & (SCRREC_POPUP | SCRREC_MENU) || depth_ != screen_depth) return how;
    std::map<std::string, box> longest;  // of each page
    const auto pages_of = [](const prompt_text& p) {
        std::vector<std::string> pages;
        // The added comma makes an empty page give one empty name instead of none, so the first
        // element taken below is there.
        std::stringstream all(p.page + ",");
        for (std::string page; std::getline(all, page, ',');) pages.push_back(page);
        return pages;
    };
    for (const auto& [number, p] : prompts_)
        for (const std::string& page : pages_of(p)) {
            box& most = longest[page];
            const bool has_lines = p.lines > 1 && p.most_lines != 1 && !(p.action & PA_VANISHED);
            const int least = p.group && !p.is_paired ? short_list : short_text;
            if (has_lines && p.value_box.d >= least && p.value_box.d > most.d) most = p.value_box;
        }
    for (const auto& [number, p] : prompts_) {
        const box& list = longest[pages_of(p)[0]];
        // The bottom of the longest box, or 546 if the page has none. With a list from 100 to 280,
        // a box at 280 moves down, one that reaches from 150 to 280 grows, and a field 20 deep
        // that ends at 280 stays.
        const int end = list.empty() ? keys : list.y + list.d;
        const auto moves = [&](const box& b) { return !b.empty() && b.y >= end; };
        const auto grows = [&](const box& b) {
            return !b.empty() && b.y < end && b.y + b.d >= end && b.d >= short_list;
        };
        const bool value_grows = grows(p.value_box);
        int bits = (moves(p.caption_box) ? STRETCH_MOVE_CAPTION : 0) |
                   (grows(p.caption_box) ? STRETCH_GROW_CAPTION : 0) | (moves(p.value_box) ? STRETCH_MOVE_VALUE : 0) |
                   (value_grows ? STRETCH_GROW_VALUE : 0);
        if (value_grows && p.lines > 2 && p.most_lines != 1) bits |= STRETCH_LINES;
        how[number] = bits;
    }
    return how;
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
    // Gathered before the loop, as a prompt may name one with a higher number.
    std::map<std::string, int> labels;
    for (auto& [number, p] : prompts_)
        if (!p.label.empty()) labels[p.label] = number;
    auto prompt_labelled = [&](const source_line& at, const std::string& wanted) {
        if (!labels.count(wanted)) throw refused(at, "there is no prompt " + wanted);
        return labels[wanted];
    };

    const std::map<int, int> in_order = order_of_cursor(), stretches = how_to_stretch();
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
        // With 10 lines and no limit, 10 are shown and the maximum stays empty; a single line
        // leaves this empty and gets 1 as its maximum.
        put_number(screen, lines_shown, k, p.lines > 1 && p.most_lines != 1 ? p.lines : 0);  // else room for a picture
        put_number(screen, lines_max, k, p.most_lines ? p.most_lines : p.lines > 1 ? 0 : 1);
        put_box(screen, k, p.caption_box, caption_fields);
        put_box(screen, k, p.value_box, value_fields);
        put_number(screen, value_cx, k, p.value_box.indent);
        if (const auto how = stretches.find(k); how != stretches.end()) put_number(screen, stretch, k, how->second);
        // Marks are lower than letters.
        const bool is_ticked = p.is_ticked || (p.action & PA_READ_ONLY && p.exits == " ");
        if (p.is_bare || is_ticked) put_number(screen, value_cy, k, p.is_bare ? 2 : 4);
        put_functions(screen, p.functions, p_sources, k);
        // What the text says wins over the order worked out; a label that no prompt has is
        // refused.
        if (!p.next.empty())
            put_number(screen, next, k, prompt_labelled(p.at, p.next));
        else if (const auto following = in_order.find(k); following != in_order.end())
            put_number(screen, next, k, following->second);
    }
    // Comes after the loop, so that it replaces the page that prompt 2 has just been given.
    if (is_merged_) put_text(screen, rec::screen::page, 2, "1");
    if (!start_.empty()) fixput<u16>(screen, start, u16(prompt_labelled(lines_[0], start_)));
    return screen;
}
