// Finding characters and parts in texts.
#include "letters.h"

static int position(size_t place) { return place == std::string_view::npos ? 0 : int(place) + 1; }

// The byte 255 ends a line, so looking for it finds that end, and nothing in the last line.
static int line_end(ctext text)
{
    int n = len(text);
    return text[n] == 255 ? n + 1 : 0;
}

int srhc(ctext text, uchar c) { return c == 255 ? line_end(text) : position(text.line().find(char(c))); }

int srhbc(ctext text, uchar c) { return c == 255 ? line_end(text) : position(text.line().rfind(char(c))); }

// The search would find an empty part at the very start of a text, so a part without characters is
// answered with 0 first.
int srhs(ctext text, ctext part) { return *part == 0 || *part == 255 ? 0 : position(text.line().find(part.line())); }

static bool begins_with(std::string_view text, std::string_view part)
{
    if (part.size() > text.size()) return false;
    // The casts keep characters from 128 up from becoming negative indexes where char is signed.
    for (size_t i = 0; i < part.size(); ++i)
        if (letters.upper[uchar(text[i])] != letters.upper[uchar(part[i])]) return false;
    return true;
}

static int find_letters(std::string_view text, std::string_view part)
{
    if (part.empty()) return 0;
    // The sum stands on the left because text.size() - part.size() would wrap to a huge number
    // when the text is the shorter one.
    for (size_t i = 0; i + part.size() <= text.size(); ++i)
        if (begins_with(text.substr(i), part)) return int(i) + 1;
    return 0;
}

int srhsn(ctext text, ctext part) { return find_letters(text.line(), part.line()); }

int srhm(ctext text, ctext set) { return position(text.line().find_first_of(set.line())); }

int countch(ctext text, uchar c)
{
    std::string_view line = text.line();
    return int(std::count(line.begin(), line.end(), char(c)));
}

// Walks the record's image: the header, the fixed part, then kind (1 field, 2 relation), number, length, bytes.
int srhs_MMD(MMD* record, ctext term, int mark)
{
    std::string_view wanted = term.line();
    if (!record || !record->MMD_RCD || wanted.empty()) return 0;
    const uchar* at = record->MMD_buf + sizeof(RCD) + record->MMD_RCD->RCD_fixsiz;
    const uchar* end = record->MMD_buf + record->MMD_RCD->RCD_siz;
    // An entry's head takes 7 bytes: one for the kind, two for the number, four for the length.
    // The first entry that is not a field ends the walk, so relations are not searched.
    while (at + 7 <= end && *at == 1) {
        u32 size;
        // The length can lie at an odd address, so it is copied out instead of read in place.
        memcpy(&size, at + 3, sizeof size);
        at += 7;
        if (size > size_t(end - at)) return 0;
        // The length counts one closing byte, which is left out; a length of 0 must not wrap.
        std::string_view field(reinterpret_cast<const char*>(at), size ? size - 1 : 0);
        for (size_t start = 0; start <= field.size();) {
            size_t stop = std::min(field.find(char(255), start), field.size());
            std::string_view line = field.substr(start, stop - start);
            // With 0x2 in mark a line has to begin with the term, otherwise the term may stand
            // anywhere in it.
            if (mark & 0x2 ? begins_with(line, wanted) : find_letters(line, wanted) != 0) return 1;
            start = stop + 1;
        }
        at += size;
    }
    return 0;
}
