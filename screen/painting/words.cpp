// What a person reads where the record has a letter.
#include "painting.h"
#include "rec/screen.h"

// Choices stand as "M; - {month}", parted by byte 254.
static std::string_view word_for(std::string_view choices, uchar letter)
{
    constexpr std::string_view before = "; - {";
    while (!choices.empty()) {
        const std::string_view one = choices.substr(0, choices.find('\xFE'));
        choices.remove_prefix(std::min(choices.size(), one.size() + 1));
        if (one.size() > before.size() + 2 && uchar(one[0]) == letter && one.substr(1).starts_with(before))
            return one.substr(1 + before.size(), one.size() - before.size() - 2);
    }
    return {};
}

// Until the cursor comes, where the choices of the prompt say what its letters mean.
static void say_choice(const PWS* pws, u16 prompt, uchar (&text)[2050])
{
    if (*fdget(pws->screenMMD, rec::screen::picture, prompt) != '~') return;
    const char* preset = reinterpret_cast<const char*>(fdget(pws->screenMMD, rec::screen::preset, prompt));
    const std::string_view choices(preset, strcspn(preset, "\xFF"));
    std::string words;
    for (const char letter : ctext(text).line()) {
        const std::string_view word = word_for(choices, uchar(letter));
        if (word.empty()) return;  // a number, or something of the user's own
        words += (words.empty() ? "" : ", ") + std::string(word);
    }
    cpn(words.c_str(), text, 2049);
}

// What adds, what changes and what only looks can be told apart from afar.
static void colour_mode(uchar (&text)[2050])
{
    const std::string mode(ctext(text).line());
    const char* const colour = mode == "Add:" ? "green" : mode == "Change:" ? "dkred" : "dkblue";
    cpn(("{{c=" + std::string(colour) + "}}" + mode).c_str(), text, 2049);
}

void say_in_words(const PWS* pws, u16 prompt, uchar (&text)[2050])
{
    const prompt_c* p = record_of(pws, prompt);
    if (!p || !*text) return;
    if (p->action & PA_LISTBOX)
        say_choice(pws, prompt, text);
    else if (is_on_sheet(p) && ctext(fdget(pws->screenMMD, rec::screen::label, prompt)).line() == "@")
        colour_mode(text);
}
