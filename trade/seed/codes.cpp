#include "codes.h"
#include "plain_text.h"

namespace seed
{

using namespace document;

constexpr size_t longest_code = 3;

bool refuses_words(Kept& m, u16 prompt)
{
    if (!on_screen(prompt) || !m.block.typed_on.test(prompt)) return false;
    const std::string text(ctext(text_of(prompt)).line());
    for (size_t at = 0, end; at < text.size(); at = end + 1) {
        end = std::min(text.find(',', at), text.size());
        const std::string word = trimmed(text.substr(at, end - at));
        if (word.size() <= longest_code && word.find(' ') == word.npos) continue;
        if (m.block.record && CheckFlagString(fdget(m.block.record, u16(m.kind.status.codes), 1), word.c_str()))
            continue;
        if (!user_agrees(("\"" + word + "\" is no code, and changes nothing. File anyway").c_str()))
            return refuse(m, prompt, "F1 tells which codes there are. Between two of them stands a comma.");
    }
    return false;
}

bool says_none(std::string_view words)
{
    const std::string all = capitals(trimmed(words)), first = all.substr(0, all.find(' '));
    for (const char* const none : {"NONE", "NO", "NOT", "N/A", "-"})
        if (first == none) return true;
    return all.starts_with("UNTR") || all.starts_with("UNCO") || all.starts_with("UNCE");
}

void tell_number_changes() { message(MSGF_TIMED, "What stands here gets this number. A new one begins with F6."); }

}  // namespace seed
