// The one place that knows how the system's bytes (code page 437) read as Unicode.
#pragma once
#include "platform.h"

namespace pf
{

constexpr uchar cut_mark = 31;  // "..." in one glyph, where a text is cut; no stored text holds it
char32_t unicode(uchar byte);   // 0 = no glyph: bytes 1 to 30
uchar upper(uchar byte);       // letters with and without accent
std::string to_utf8(std::string_view bytes);
void append_utf8(std::string& text, char32_t character);
char32_t next_character(std::string_view& utf8);  // 0xFFFD for damaged bytes

// 0 = the character has no byte. "near" accepts the plain form of accented letters, quotes, dashes and blanks.
uchar byte_of(char32_t character, bool near);
std::string from_utf8(std::string_view utf8);              // as pasted: "?" for what has no byte
bool name_from_utf8(std::string_view utf8, std::string&);  // exactly, or false

}  // namespace pf
