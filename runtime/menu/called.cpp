// Which entry of the menu somebody means, there and on the Task line.
#include "menu.h"
#include "plain_text.h"
#include <sstream>

namespace mainmenu
{

// Compares in capitals, so neither side's case matters.
static bool begins(const std::string& text, const std::string& with)
{
    return capitals(text).starts_with(capitals(with));
}

// Looks only behind blanks, as entry_called has tried the beginning of the name before. The whole
// rest of the name is compared, so "on h" is found in "Lots on hand".
static bool has_word(const std::string& name, const std::string& with)
{
    for (size_t blank = name.find(' '); blank != name.npos; blank = name.find(' ', blank + 1))
        if (begins(name.substr(blank + 1), with)) return true;
    return false;
}

// Tries one rule after the other over all choices, so a better kind of match further down wins
// over a weaker one nearer to "first". A single letter counts only as a beginning: the passes for
// whole names and for words within are left out.
size_t entry_called(const std::vector<const Called*>& choices, const std::string& text, size_t first)
{
    // With three choices and first = 2 the order is 2, 0, 1. Without choices the loop doesn't run,
    // so there is no division by zero, and the size returned means "none".
    const auto next = [&](auto is_meant) {
        for (size_t n = 0; n < choices.size(); ++n)
            if (const size_t each = (first + n) % choices.size(); is_meant(*choices[each])) return each;
        return choices.size();
    };
    const auto is_whole = [&](const std::string& name) { return name.size() == text.size() && begins(name, text); };
    size_t found = text.size() < 2 ? choices.size() : next([&](const Called& entry) { return is_whole(entry.text); });
    if (found == choices.size() && text.size() > 1)
        found = next([&](const Called& entry) { return is_whole(entry.code); });
    if (found == choices.size()) found = next([&](const Called& entry) { return begins(entry.text, text); });
    if (found == choices.size()) found = next([&](const Called& entry) { return begins(entry.code, text); });
    if (found == choices.size() && text.size() > 1)
        found = next([&](const Called& entry) { return has_word(entry.text, text); });
    return found;
}

}  // namespace mainmenu

using namespace mainmenu;

// "statement" and "statements" are the same word.
static bool is_same_word(const std::string& name, const std::string& typed)
{
    const std::string a = capitals(name), b = capitals(typed);
    return a == b || a + "S" == b || a == b + "S";
}

// A whole word says which entry is meant only where no other one has it, too.
static std::vector<const Called*> entries_with(const std::vector<const Called*>& choices, const std::string& word)
{
    std::vector<const Called*> found;
    for (const Called* entry : choices) {
        // A caption that is the word itself settles the matter, so the empty result sends
        // menu_task on to entry_called.
        if (is_same_word(entry->text, word)) return {};
        std::istringstream names(entry->text + " " + entry->code);
        for (std::string name; names >> name;)
            if (is_same_word(name, word)) {
                found.push_back(entry);
                // An entry counts once, even if the word is in both its name and its code.
                break;
            }
    }
    return found;
}

ctext menu_task(ctext words)
{
    // Held to the end, because choices, open and meant point into its entries.
    const std::shared_ptr<const Contents> menu = contents();
    std::vector<const Called*> choices, open;
    for (const Entry& entry : menu->entries)
        if (!entry.code.empty()) {
            choices.push_back(&entry);
            if (entry.shown) open.push_back(&entry);
        }
    const std::string typed(words.line());
    std::vector<const Called*> meant = entries_with(open, typed);
    // Only several shown entries with the same word are offered together. Otherwise entry_called
    // decides among all that have a code, hidden ones too.
    if (meant.size() < 2) {
        const size_t found = entry_called(choices, typed, 0);
        if (found == choices.size()) return "";
        meant = {choices[found]};
    }
    std::string tasks;
    for (const Called* entry : meant) {
        const bool is_report = static_cast<const Entry*>(entry)->opens.starts_with("run ");
        tasks += (tasks.empty() ? "" : "\n") + std::string(is_report ? "run " : "") + entry->code;
        // Typing "lots" with "Lots on hand" (LOH) and the report "Lots sold" (LSO) gives two
        // lines: LOH, tab, Lots on hand; then run LSO, tab, Lots sold.
        if (meant.size() > 1) tasks += "\t" + entry->text;
    }
    return cpn(tasks.c_str(), krt_result_text(), 4000);
}
