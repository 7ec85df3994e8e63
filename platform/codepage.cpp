// The system's single bytes, and Unicode outside.
#include "codepage.h"
#include "utf8.h"
#include <algorithm>

namespace pf
{
namespace
{

// Indexed by byte - 128. The 129th element is the terminating zero of the literal.
constexpr char16_t high[129] =
    u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐"
    u"└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0";

// A character lost from or added to the literal would shift those after it. The no-break space,
// last in the table, must therefore stand at index 127.
static_assert(high[127] == 0xA0);

// Characters that people type and paste, and the byte that reads the same.
constexpr struct {
    // Searched only after the exact table has failed, so é keeps its own byte 130 while ē falls
    // back to a plain e.
    std::u16string_view characters;
    char plain;
} near_forms[] = {
    {u"ÀÁÂÃĀĂĄ", 'A'},
    {u"ãāăą", 'a'},
    {u"ĆĈĊČ", 'C'},
    {u"ćĉċč", 'c'},
    {u"ĎĐÐ", 'D'},
    {u"ďđð", 'd'},
    {u"ÈÊËĒĔĖĘĚ", 'E'},
    {u"ēĕėęě", 'e'},
    {u"ĜĞĠĢ", 'G'},
    {u"ĝğġģ", 'g'},
    {u"ĤĦ", 'H'},
    {u"ĥħ", 'h'},
    {u"ÌÍÎÏĨĪĬĮİ", 'I'},
    {u"ĩīĭįı", 'i'},
    {u"Ĵ", 'J'},
    {u"ĵ", 'j'},
    {u"Ķ", 'K'},
    {u"ķ", 'k'},
    {u"ĹĻĽĿŁ", 'L'},
    {u"ĺļľŀł", 'l'},
    {u"ŃŅŇ", 'N'},
    {u"ńņň", 'n'},
    {u"ÒÓÔÕØŌŎŐ", 'O'},
    {u"õøōŏő", 'o'},
    {u"ŔŖŘ", 'R'},
    {u"ŕŗř", 'r'},
    {u"ŚŜŞŠȘ", 'S'},
    {u"śŝşšș", 's'},
    {u"ŢŤŦȚ", 'T'},
    {u"ţťŧț", 't'},
    {u"ÙÚÛŨŪŬŮŰŲ", 'U'},
    {u"ũūŭůűų", 'u'},
    {u"Ŵ", 'W'},
    {u"ŵ", 'w'},
    {u"ÝŶŸ", 'Y'},
    {u"ýŷ", 'y'},
    {u"ŹŻŽ", 'Z'},
    {u"źżž", 'z'},
    {u"\u2018\u2019\u201A\u201B\u2032\u00B4", '\''},
    {u"\u201C\u201D\u201E\u201F\u2033", '"'},
    {u"\u2010\u2011\u2012\u2013\u2014\u2015\u2212", '-'},
    {u"\u00A0\u2002\u2003\u2007\u2009\u202F", ' '},
    {u"\u2022", '*'},
    {u"\u00D7", 'x'},
    {u"\u2026", '.'},
};

}  // namespace

// Byte 129 gives high[1], which is ü. A result of 0 tells the caller that there is nothing to
// show, which also holds for byte 0.
char32_t unicode(uchar byte)
{
    if (byte >= 128) return high[byte - 128];
    if (byte == 127) return u'⌂';
    if (byte == cut_mark) return u'\u2026';
    return byte >= 32 ? byte : 0;
}

// The eight pairs listed are the accented letters whose capital has a byte too. Others, such as à,
// come back unchanged, so a text keeps its length.
uchar upper(uchar byte)
{
    if (byte < 128) return byte >= 'a' && byte <= 'z' ? uchar(byte - 32) : byte;
    switch (byte) {
        case 129:
            return 154;  // ü
        case 130:
            return 144;  // é
        case 132:
            return 142;  // ä
        case 134:
            return 143;  // å
        case 135:
            return 128;  // ç
        case 145:
            return 146;  // æ
        case 148:
            return 153;  // ö
        case 164:
            return 165;  // ñ
        default:
            return byte;
    }
}

// Each following byte carries six bits, and the first one tells by its high bits how many follow.
// U+20A7 becomes E2 82 A7: 2 from the top four bits, 2 from the middle six, 27 hex from the last
// six.
void append_utf8(std::string& text, char32_t c)
{
    if (c < 0x80) {
        text += char(c);
    } else if (c < 0x800) {
        text += {char(0xC0 | c >> 6), char(0x80 | (c & 63))};
    } else if (c < 0x10000) {
        text += {char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 63)), char(0x80 | (c & 63))};
    } else {
        text += {char(0xF0 | c >> 18), char(0x80 | (c >> 12 & 63)), char(0x80 | (c >> 6 & 63)), char(0x80 | (c & 63))};
    }
}

std::string to_utf8(std::string_view bytes)
{
    std::string text;
    text.reserve(bytes.size());
    for (const char byte : bytes) {
        const char32_t character = unicode(uchar(byte));
        // Control bytes without a glyph, such as a line feed, go out under their own number and
        // are not lost.
        append_utf8(text, character ? character : char32_t(uchar(byte)));
    }
    return text;
}

// The text must not be empty. The character read is cut from its front, so a loop until empty ends
// even on damaged input: at least one byte goes each time.
char32_t next_character(std::string_view& utf8)
{
    const uchar first = uchar(utf8.front());
    utf8.remove_prefix(1);
    if (first < 0x80) return first;
    const size_t more = first >= 0xF0 && first < 0xF5 ? 3 : first >= 0xE0 ? 2 : 1;
    // C0 and C1 could only begin overlong forms, and 80 to BF are following bytes without a first
    // one. Only the one byte has been removed so far, so reading resumes right behind it.
    if (first < 0xC2 || first >= 0xF5 || utf8.size() < more) return 0xFFFD;
    // Keeps the payload of the first byte: five bits with one byte to follow, four with two, three
    // with three.
    char32_t character = first & (0x3Fu >> more);
    for (size_t i = 0; i < more; ++i) {
        const uchar byte = uchar(utf8[i]);
        if ((byte & 0xC0) != 0x80) return 0xFFFD;
        character = character << 6 | (byte & 63u);
    }
    utf8.remove_prefix(more);
    // The smallest character that needs each length. E0 80 80 would decode to 0, which is below
    // 0x800, and is therefore refused as overlong.
    static constexpr char32_t least[] = {0, 0x80, 0x800, 0x10000};
    return character < least[more] ? 0xFFFD : character;
}

// Tries the exact table first, then, if "near" is set, the look-alikes. Since 0 means failure,
// character 0 itself cannot be told from one without a byte.
uchar byte_of(char32_t character, bool near)
{
    if (character < 127) return uchar(character);
    // With "near", the no-break space is passed over here so that near_forms can turn it into an
    // ordinary blank.
    for (u32 i = 0; i < 128; ++i)
        if (high[i] == character && !(near && character == 0xA0)) return uchar(128 + i);
    if (character == U'⌂') return 127;
    // near_forms holds 16-bit units; a larger character would be cut by the cast below and could
    // match a wrong one.
    if (!near || character > 0xFFFF) return 0;
    if (character == 0x3BC) return 230;   // Greek mu for the micro sign
    if (character == 0x2126) return 234;  // ohm
    for (const auto& form : near_forms)
        if (form.characters.find(char16_t(character)) != std::u16string_view::npos) return uchar(form.plain);
    return 0;
}

// Web pages and address books hide them in a text: where a word may part, which way it runs, an accent by itself.
static bool is_unseen(char32_t c)
{
    static constexpr std::pair<char32_t, char32_t> ranges[] = {{0xAD, 0xAD},     {0x300, 0x36F},   {0x200B, 0x200F},
                                                               {0x202A, 0x202E}, {0x2060, 0x206F}, {0xFE00, 0xFE0F},
                                                               {0xFEFF, 0xFEFF}};
    return std::ranges::any_of(ranges, [c](const auto& range) { return c >= range.first && c <= range.second; });
}

// The order matters: unseen characters go first, so an e followed by a separate accent U+0301
// becomes a plain e and not "e?". Joined forms come before byte_of, which could give only one byte
// for the three dots.
std::string from_utf8(std::string_view utf8)
{
    // Printed documents join their letters.
    static constexpr std::pair<char32_t, std::string_view> joined[] = {
        {0x2026, "..."}, {0xFB00, "ff"}, {0xFB01, "fi"}, {0xFB02, "fl"}, {0xFB03, "ffi"}, {0xFB04, "ffl"}};
    std::string bytes;
    bytes.reserve(utf8.size());
    while (!utf8.empty()) {
        const char32_t character = next_character(utf8);
        if (is_unseen(character)) continue;
        const auto several = std::ranges::find(joined, character, &std::pair<char32_t, std::string_view>::first);
        if (several != std::end(joined)) {
            bytes += several->second;
            continue;
        }
        const uchar byte = byte_of(character, true);
        bytes += byte ? char(byte) : '?';
    }
    return bytes;
}

// Stops at the first character without an exact byte, and "bytes" then holds just the part before
// it. Damaged UTF-8 arrives as U+FFFD, which has no byte, so it is refused as well. An empty name
// succeeds.
bool name_from_utf8(std::string_view utf8, std::string& bytes)
{
    bytes.clear();
    while (!utf8.empty()) {
        const uchar byte = byte_of(next_character(utf8), false);
        if (!byte) return false;
        bytes += char(byte);
    }
    return true;
}

}  // namespace pf

std::string pf_utf8(std::string_view text) { return pf::to_utf8(text); }
