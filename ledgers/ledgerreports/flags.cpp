// Letters that tell how a line is chosen, added up and printed. Those behind "LEVEL n" hold for that report level only.
#include "ledgerreports.h"

using namespace statements;

// Gathers the flag letters of a line, leaving out those meant for another report level than the
// one on the screen, and has btflag turn them into bits. The helpers below it fetch field text,
// split lists, renew buffers and find the finance_struct that belongs to the running process.
u32 line_flag(ctext text) { return btflag(letters_at_level(text.line()).c_str()); }

namespace statements
{

// Letters before the first "LEVEL" are kept at every level. At level 3, "AB LEVEL 2 CD LEVEL 3 E"
// keeps AB and E; a level number with no blank and letters behind it adds nothing.
std::string letters_at_level(std::string_view whole)
{
    constexpr std::string_view word = "LEVEL";
    constexpr int report_level = 6;  // on the statement's screen
    size_t at = whole.find(word);
    std::string letters(whole.substr(0, at));
    if (at == whole.npos) return letters;
    const i16 level = sbtos(fdget(nullptr, report_level, 1));
    while (at != whole.npos) {
        const size_t from = at + word.size();
        at = whole.find(word, from);
        const std::string part = trimmed(whole.substr(from, at == whole.npos ? at : at - from));
        const size_t number_end = part.find(' ');
        if (number_end != part.npos && sbtos(part.substr(0, number_end).c_str()) == level)
            letters += part.substr(number_end);
    }
    return letters;
}

std::string letters_of_line(MMD* form, u16 line) { return letters_at_level(text_in(form, rec::ff::line_flags, line)); }

std::string text_in(MMD* record, i32 field, u16 line, size_t most)
{
    return record ? std::string(ctext(fdget(record, field, line)).line().substr(0, most)) : std::string();
}

// Empty parts are kept: "1,,2" gives three parts, and an empty text gives one empty part.
std::vector<std::string> parts_of(std::string_view text, char separator)
{
    std::vector<std::string> parts;
    for (size_t from = 0; from <= text.size();) {
        const size_t to = std::min(text.find(separator, from), text.size());
        parts.emplace_back(text.substr(from, to - from));
        from = to + 1;
    }
    return parts;
}

bool is_flag(ctext flags, char letter) { return flags.line().find(letter) != std::string_view::npos; }

// The old buffer goes first, so the bytes must not lie inside it. Without bytes or memory the
// buffer ends up null.
void replace_buffer(MMD*& buffer, const void* bytes, size_t size)
{
    fremod(std::exchange(buffer, nullptr));
    if (!bytes || !(buffer = getmod(u32(std::max<size_t>(size, 8))))) return;
    std::memcpy(buffer->MMD_buf, bytes, size);
}

finance_struct& own_statement()
{
    PWS* pws = krt_pws();
    if (!pws->fs || pws->fs->owner != pws) {  // a child begins with its parent's pointers
        pws->fs = static_cast<finance_struct*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(finance_struct)));
        pws->fs->owner = pws;
        // Row 0 is a real row, so the zeroed memory cannot stand for "no row yet".
        pws->fs->last_row = pws->fs->row_cursor = -1;
    }
    return *pws->fs;
}

}  // namespace statements
