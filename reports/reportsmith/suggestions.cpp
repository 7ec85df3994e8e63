// What the designer fills in where nobody has typed a mask or a title.
#include "generator.h"
#include "points.h"

std::string usual_mask(bool is_text) { return is_text ? "`" + std::string(20, ' ') + "`" : "#,###,###.##"; }

// As they were typed, 2.5 or 10. Spreadsheets add up what ends at its column.
const std::string quantity_mask = "`" + std::string(6, ' ') + "`";

bool prints_figures(const std::string& mask) { return holds(mask, "#") || mask == quantity_mask; }

constexpr char figures[] = "0123456789.", signs[] = " +-*/()", no_name[] = "0123456789. +-*/()";

std::string value_in(const std::string& text)
{
    for (size_t from = 0; (from = text.find_first_not_of(no_name, from)) != text.npos;) {
        const size_t to = std::min(text.find_first_of(signs, from), text.size());
        const size_t next = text.find_first_not_of(' ', to);
        if (next == text.npos || text[next] != '(') return capitals(text.substr(from, to - from));
        from = to;
    }
    return "";
}

// A total looks like what it adds up.
static std::string mask_of_total(const Definition& report, const std::string& text)
{
    const std::string wanted = value_in(text);
    if (wanted.empty()) return usual_mask(false);
    const size_t by = text.find('/');  // the share of one sum in another is no amount, unlike the average of a count
    const std::string divisor = by == text.npos ? "" : trimmed(text.substr(by + 1));
    if (divisor.find_first_of(figures) != 0 && holds(mask_of_total(report, divisor), "^")) return usual_mask(false);
    std::string mask;
    const auto look_in = [&](const Lines& lines, u16 names, u16 masks) {
        for (size_t line = 1; mask.empty() && line <= lines.count(names); ++line) {
            if (capitals(trimmed(lines.at(names, line))) != wanted) continue;
            const std::string& whole = lines.at(masks, line);
            if (const auto fields = fields_of(whole); !fields.empty())
                mask = whole.substr(fields[0].from, fields[0].width());
        }
    };
    look_in(report, rgp_body_total_names, rgp_body_mask);
    for (const Lines& subtotal : report.subtotals) look_in(subtotal, rgp_sub_total_names, rgp_sub_mask);
    return mask.empty() ? usual_mask(false) : mask;
}

// Whether DATA becomes a text, DATA = "LARGE": those of the condition are not printed.
static bool gives_text(const std::string& text)
{
    for (size_t at = text.find('"'); at != text.npos; at = text.find('"', at + 1))
        if (is_given_to_data(text, at)) return true;
    return false;
}

// How a value is printed that is worked out, or has no mask in the dictionary.
std::string Resolver::suggested_mask(const std::string& text, const Places& found, const Wanted& wanted)
{
    const bool names_day = wanted.value && wanted.value->tells_day();
    if (is_statement(text) && gives_text(text) && !names_day) return usual_mask(true);
    const bool begins_with_day = names_day || wanted.steps.back().file == system_values;  // today, less when it was due
    if (begins_with_day && !is_read_alone(text, found[0]) && !is_later_day(text))
        return "###,###";  // from one day to another
    for (const Working& working : workings_of(text)) {
        if (names_day || working.from > found[0].first || working.to <= found[0].first) continue;
        for (const auto& place : found)  // a quantity times a price is a number like the price
            if (const Variable* value = known(text, place).value;
                working.decimals && value && value->implied_decimals() == working.decimals)
                return value->mask;
        if (working.is_worked) return usual_mask(false);
    }
    const bool is_text = wanted.value && wanted.value->type == rec::repvar::t_string && wanted.value->mask.empty();
    if (is_text) return wanted.value->is_quantity ? quantity_mask : usual_mask(true);
    if (wanted.value && !wanted.value->mask.empty()) return wanted.value->mask;
    const bool is_day =
        holds(text, "DATE") || (wanted.steps.back().file == system_values &&
                                (is_all_of(text, found[0].first, found[0].second) || is_later_day(text)));
    return is_day ? "' /  /   '" : usual_mask(false);
}

static u16 mask_beside(u16 prompt)
{
    return prompt == rgp_header_data     ? u16(rgp_header_mask)
           : prompt == rgp_body_data     ? u16(rgp_body_mask)
           : prompt == rgp_sub_data_item ? u16(rgp_sub_mask)
                                         : u16(0);
}

// An empty mask and an empty title take what the dictionary knows of the value.
void Resolver::suggest(u16 prompt, size_t line)
{
    const u16 mask = mask_beside(prompt);
    const std::string text = marked(report_.at(prompt, line));
    auto found = references_in(text);
    if (is_statement(text) && !found.empty()) {
        std::erase_if(found, [&text](const auto& place) { return !is_given_to_data(text, place.first); });
        if (mask && found.empty() && report_.at(mask, line).empty())
            report_.put(mask, line, usual_mask(gives_text(text)));
    }
    if (mask == rgp_sub_mask && found.empty() && !trimmed(text).empty() && number_in(report_.at(rgp_sub_col, line)) &&
        report_.at(mask, line).empty())  // else it would not be printed
        report_.put(mask, line, mask_of_total(report_, text));
    if (!mask || found.empty()) return;
    Wanted wanted = known(text, found[0]);
    if (wanted.steps.empty()) return;
    const std::string title = wanted.value ? wanted.value->title : "";
    if (is_read_alone(text, found[0])) name_record(wanted);
    if (report_.at(mask, line).empty()) report_.put(mask, line, suggested_mask(text, found, wanted));
    if (prompt == rgp_body_data && report_.at(rgp_body_title, line).empty() && wanted.value)
        report_.put(rgp_body_title, line, title);
}

// Other data than before: what was suggested for those, and nobody has changed, makes room.
void Resolver::forget_suggested(u16 prompt, size_t line, const std::string& before)
{
    const u16 mask = mask_beside(prompt);
    if (!mask || trimmed(before).empty() || before == report_.at(prompt, line)) return;
    std::vector<std::pair<u16, u16>> suggested = {{mask, prompt == rgp_sub_data_item ? rgp_sub_justify : 0}};
    if (prompt == rgp_body_data)
        suggested = {{mask, rgp_data_justification}, {rgp_body_title, rgp_title_justification}};
    Definition then = report_;
    then.put(prompt, line, before);
    for (const auto& [place, side] : suggested) then.put(place, line, "");
    Resolver(names_, then).suggest(prompt, line);
    const bool was_figure = prints_figures(then.at(mask, line));
    for (const auto& [place, side] : suggested) {
        if (report_.at(place, line) != then.at(place, line)) continue;
        report_.put(place, line, "");
        if (side && was_figure && report_.at(side, line) == "R") report_.put(side, line, "");
    }
}
