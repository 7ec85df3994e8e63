// Which entry of the menu somebody means, there and on the Task line.
#include "menu.h"
#include "plain_text.h"

namespace mainmenu
{

static bool begins(const std::string& text, const std::string& with)
{
    return capitals(text).starts_with(capitals(with));
}

static bool has_word(const std::string& name, const std::string& with)
{
    for (size_t blank = name.find(' '); blank != name.npos; blank = name.find(' ', blank + 1))
        if (begins(name.substr(blank + 1), with)) return true;
    return false;
}

size_t entry_called(const std::vector<const Called*>& choices, const std::string& text, size_t first)
{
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

ctext menu_task(ctext words)
{
    const std::shared_ptr<const Contents> menu = contents();
    std::vector<const Called*> choices;
    for (const Entry& entry : menu->entries)
        if (!entry.code.empty()) choices.push_back(&entry);
    const size_t found = entry_called(choices, std::string(words.line()), 0);
    if (found == choices.size()) return "";
    const bool is_report = static_cast<const Entry*>(choices[found])->opens.starts_with("run ");
    return cpn(((is_report ? "run " : "") + choices[found]->code).c_str(), krt_result_text(), 99);
}
