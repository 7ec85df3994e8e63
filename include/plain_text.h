// Texts that people and files hold, on their way to being compared or printed. Letters with accents are capitals by
// ucl() only.
#pragma once
#include <cctype>
#include <string>
#include <string_view>

inline std::string trimmed(std::string_view text)  // without the blanks around it
{
    const size_t first = text.find_first_not_of(' ');
    return first == text.npos ? std::string() : std::string(text.substr(first, text.find_last_not_of(' ') - first + 1));
}

inline std::string without_blanks(std::string text)
{
    std::erase(text, ' ');
    return text;
}

inline std::string plain_figure(std::string text)  // "1,200" and "$3.10", as they are counted
{
    std::erase_if(text, [](char sign) { return sign == ',' || sign == '$'; });
    return text;
}

inline std::string capitals(std::string_view text)  // a to z
{
    std::string result(text);
    for (char& c : result)
        if (c >= 'a' && c <= 'z') c = char(c - 'a' + 'A');
    return result;
}

inline std::string with_braces(std::string_view text)  // which are signs on paper, too, and begin no code
{
    std::string escaped;
    for (const char c : text) {
        if (c == '{' || c == '}') escaped += '\\';
        escaped += c;
    }
    return escaped;
}

// Behind the one at this place, also in the next lines of a field: there the first one doesn't count.
inline const unsigned char* next_word(const unsigned char* at)
{
    const auto is_letter = [](unsigned char c) { return std::isalnum(c) || (c >= 128 && c != 255) || c == '\''; };
    while (*at) {
        const unsigned char before = *at++;
        if (before != 255 && !is_letter(before) && is_letter(*at)) return at;
    }
    return at;
}
