// A written function becomes the numbers of a function list.
#include "funcnames.h"
#include <sstream>

// Turns a written function into a library number, an entry, event bits and an argument. In
// resolve, the words "when" and "run" fix the form. Other text is tried as a screen, then as
// "program,entry", then as an entry of a few common libraries. If that fails, func_resolve tries
// again with the name that the menu has for the words, and last looks for a screen with that
// heading. The caller's variables are written only on success.
std::string_view trim(std::string_view text)
{
    const size_t first = text.find_first_not_of(' ');
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

bool same_letters(std::string_view a, std::string_view b)
{
    // Given both ends of both texts, std::equal also compares lengths, so a mere beginning does
    // not match. The casts keep letters above 127 from reaching toupper as negative numbers.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return std::toupper(uchar(x)) == std::toupper(uchar(y)); });
}

namespace
{

// A blank or a bracket must follow, so "running" does not count as "run", and neither does "run"
// alone.
bool starts_with_word(std::string_view text, std::string_view word)
{
    return text.size() > word.size() && same_letters(text.substr(0, word.size()), word) &&
           (text[word.size()] == ' ' || text[word.size()] == '(');
}

const krt_export* entry_named(const krt_library* library, std::string_view name)
{
    // A null library skips the loop and finds nothing, so callers may pass on the result of
    // krt_library_named unchecked.
    for (u16 i = 0; library && i < library->count; ++i)
        if (library->exports[i].entry && same_letters(library->exports[i].name, name)) return &library->exports[i];
    return nullptr;
}

bool take(const krt_library* library, std::string_view name, Function& result)
{
    const krt_export* found = entry_named(library, trim(name));
    if (!found) return false;
    result.tile = i16(library->tile);
    // The ordinal from the table, not the position in it.
    result.entry = found->ordinal;
    return true;
}

// "program,entry" or "program,entry/argument"
bool program_entry(std::string_view text, Function& result)
{
    const size_t comma = text.find(',');
    if (comma == text.npos) return false;
    // Searched from the comma on, and only the first slash parts: "Debug, debug_setup / a/b" has
    // the entry "debug_setup" and the argument "a/b". Without a slash the entry runs to the end of
    // the text.
    const size_t slash = std::min(text.find('/', comma), text.size());
    if (slash < text.size()) result.argument = trim(text.substr(slash + 1));
    const std::string program(trim(text.substr(0, comma)));
    return take(krt_library_named(program.c_str()), text.substr(comma + 1, slash - comma - 1), result);
}

bool when_line(std::string_view text, Function& result)
{
    const size_t open = text.find('('), close = text.find(')');
    if (open == text.npos || close == text.npos || close < open) return false;
    // Only the form "program,entry" may follow the brackets, not a screen or "run".
    return parse_when(text.substr(open + 1, close - open - 1), result.when) &&
           program_entry(text.substr(close + 1), result);
}

bool run_line(std::string_view text, Function& result)
{
    // Skips "run" and the character after it, which starts_with_word has made sure is there. All
    // the rest is the argument, blanks and commas included.
    result.argument = trim(text.substr(4));
    return take(krt_library_named("run"), "run", result);
}

bool screen_name(std::string_view text, Function& result)
{
    const u16 number = find_screen(text);
    // Set even when no screen was found. The later attempts in resolve overwrite both numbers when
    // they succeed.
    result.tile = tile_screen;
    result.entry = number;
    return number;
}

// By its heading, for those that no menu has. What a menu calls so may be a report that runs on such a screen.
bool screen_title(std::string_view text, Function& result)
{
    // Screens without a heading have an empty title, so empty text would match the first of them.
    const u16 number = text.empty() ? u16(0) : find_screen_titled(text);
    if (!number) return false;
    result.tile = tile_screen;
    result.entry = number;
    return true;
}

bool global_function(std::string_view text, Function& result)
{
    // The order decides when two of these libraries have an entry of the same name.
    for (const char* library : {"get", "printers", "keyentry", "screen"})
        if (take(krt_library_named(library), text, result)) return true;
    return false;
}

// Typed as in the menu, where the beginning of a word will do. Of several that have the word, one is chosen.
std::string menu_words(const std::string& text, bool& is_left)
{
    // Looked up on the first call and kept from then on. Without that entry, no task is found.
    static const auto menu_task = reinterpret_cast<ctext (*)(ctext)>(krt_find("menu", "menu_task"));
    std::istringstream tasks(menu_task ? std::string(menu_task(text.c_str()).whole()) : std::string());
    std::vector<std::string> names, titles;
    for (std::string task; std::getline(tasks, task);) {
        const size_t tab = std::min(task.find('\t'), task.size());
        names.push_back(task.substr(0, tab));
        // With no tab the title is empty. The limit matters, since substr throws for a start
        // beyond the end.
        titles.push_back(task.substr(std::min(tab + 1, task.size())));
    }
    if (names.size() < 2) return names.empty() ? "" : names[0];
    const std::string chosen = choose_task(names, titles);
    // Tells the caller that the user closed the list, which is different from finding no task.
    is_left = chosen.empty();
    return chosen;
}

bool resolve(std::string_view text, Function& result)
{
    if (starts_with_word(text, "when")) return when_line(text, result);
    if (starts_with_word(text, "run")) return run_line(text, result);
    // Screens come first, so a screen hides a library entry of the same name.
    return screen_name(text, result) || program_entry(text, result) || global_function(text, result);
}

}  // namespace

u16 func_resolve(ctext given, u16* source, i16* tile, u32* entry, u32* when, uchar* argument, u16, u16)
{
    std::string text(trim(given.line()));
    if (!text.empty() && text.back() == '*') {
        // "cust*" asks for a choice among the screens whose name or title fits "cust".
        text = choose_screen(trim(std::string_view(text).substr(0, text.size() - 1)));
        if (text.empty()) return 0;
    }
    Function result;
    bool is_left = false;  // nothing was chosen
    // The order counts: menu_words sets is_left before it is read here, so after a list was left,
    // no heading is searched.
    if (text.empty() || (!resolve(text, result) && !resolve(menu_words(text, is_left), result) &&
                         (is_left || !screen_title(text, result)))) {
        // No warning for empty text, for a list that the user left, or for a "when" line.
        if (!text.empty() && !is_left && !starts_with_word(text, "when"))
            message(MSGF_WARNING, ("?Task not found: " + text).c_str());
        return 0;
    }
    if (source) *source = 0;
    if (tile) *tile = result.tile;
    if (entry) *entry = result.entry;
    if (when) *when = result.when;
    if (argument) cpn(result.argument.c_str(), argument, 99);
    return 1;
}
