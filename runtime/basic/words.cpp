// Parts a line of script into words.
#include "words.h"

namespace
{

bool is_letter(char c) { return std::isalpha(uchar(c)) || c == '_'; }
bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Behind the quote that closes the text at "from", or the end of the line.
size_t behind_quoted(std::string_view line, size_t from)
{
    // A doubled quote stands for one quote inside the text, so the second is skipped with the
    // first. In "a""b" with its quotes, the pair at 2 and 3 is passed over and the quote at 5
    // closes, which gives 6.
    for (size_t i = from + 1; i < line.size(); ++i)
        if (line[i] == '"') {
            if (i + 1 == line.size() || line[i + 1] != '"') return i + 1;
            ++i;
        }
    return line.size();
}

// Behind a reference that begins at "from". "$$...$(line) of screen$" holds another one at its start.
size_t behind_reference(std::string_view line, size_t from)
{
    size_t start = from + 1;
    if (start < line.size() && line[start] == '$') {
        // A result of 0 covers both a missing "$" and one that follows at once, so an empty
        // reference counts as unclosed and takes the rest of the line.
        const size_t inner = closing_of(line.substr(start + 1), '$');
        if (!inner) return line.size();
        // inner counts from start + 1, so 2 more steps lead behind the "$" that closes the inner
        // reference. In $$A$(B)$ start goes from 1 to 4, and the outer "$" is then found at 7.
        start += inner + 2;
    }
    const size_t closing = closing_of(line.substr(start), '$');
    return closing ? start + closing + 1 : line.size();
}

std::string_view without_comment(std::string_view line)
{
    for (size_t i = 0; i < line.size(); ++i) {
        if (line[i] == '!') return line.substr(0, i);
        // A "!" within quotes or a reference begins no comment. The 1 is taken off because the
        // loop adds it again.
        if (line[i] == '"') i = behind_quoted(line, i) - 1;
        if (line[i] == '$') i = behind_reference(line, i) - 1;
    }
    return line;
}

std::string_view without_tag(std::string_view line)
{
    // A tag is "{", eight characters of any kind and "}", and counts only at the very start of the
    // line: "{ABCDEFGH}X" leaves "X", while "{ABC}X" stays whole.
    return line.size() >= 10 && line[0] == '{' && line[9] == '}' ? line.substr(10) : line;
}

}  // namespace

std::string capitals(std::string_view text)
{
    std::string result(text);
    for (char& c : result)
        if (c >= 'a' && c <= 'z') c = char(c - 'a' + 'A');
    return result;
}

// The result points into the caller's text and is good only as long as that text lives.
std::string_view trimmed(std::string_view text)
{
    while (!text.empty() && (text.front() == ' ' || text.front() == '\t')) text.remove_prefix(1);
    while (!text.empty() && (text.back() == ' ' || text.back() == '\t')) text.remove_suffix(1);
    return text;
}

size_t closing_of(std::string_view text, char closing)
{
    u32 brackets = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        // This test comes before the one that counts brackets down, so a ")" can close the search
        // itself. In "a(1))" the ")" at 3 only ends the inner pair, and the one at 4 is the
        // answer.
        if (c == closing && !brackets) return i;
        if (c == '"') {
            i = behind_quoted(text, i) - 1;
        } else if (c == '(') {
            ++brackets;
        } else if (c == ')' && brackets) {
            --brackets;
        }
    }
    return 0;
}

u32 Statements::line_at(u32 place) const
{
    u32 line = 0;
    for (const auto& [from, number] : parts)
        if (from <= place || !line) line = number;
    return line;
}

std::vector<Statements> read_lines(std::string_view text)
{
    std::vector<Statements> lines;
    bool goes_on = false;
    u32 number = 0;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of("\n\xFF"), text.size());
        std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        // Counted before empty lines are dropped, so that the numbers stay those of the text.
        ++number;
        if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
        // The tag goes first because it is looked for at index 0. The comment goes before the "&"
        // is looked for, so that "A = 1 & ! more" still ties the next line to it.
        line = trimmed(without_comment(without_tag(line)));
        // An empty or comment line leaves goes_on as it is and so may stand between two tied
        // lines.
        if (line.empty()) continue;
        if (!goes_on) lines.emplace_back();
        Statements& whole = lines.back();
        goes_on = line.back() == '&';
        if (goes_on) line.remove_suffix(1);
        whole.parts.emplace_back(u32(whole.text.size()), number);
        whole.text += line;
        // The space keeps the words of tied lines apart: "A=1&" and "+2" become "A=1 +2 ", with
        // parts at 0 and 4.
        whole.text += ' ';
    }
    return lines;
}

// Each turn of the loop takes one word and leaves i behind it. What can't be read throws Refused,
// so the caller gets either all words or none.
std::vector<Word> read_words(const Statements& line)
{
    const std::string& text = line.text;
    std::vector<Word> words;
    for (size_t i = 0; i < text.size();) {
        const char c = text[i];
        if (c == ' ' || c == '\t') {
            ++i;
            continue;
        }
        Word word;
        word.from = u32(i);
        word.line = line.line_at(u32(i));
        if (is_letter(c)) {
            word.sort = Word::name;
            while (i < text.size() && (is_letter(text[i]) || is_digit(text[i]))) ++i;
            word.text = capitals(std::string_view(text).substr(word.from, i - word.from));
            if (word.text.size() > 64) throw Refused("A name has at most 64 characters.");
        } else if (is_digit(c) || (c == '.' && i + 1 < text.size() && is_digit(text[i + 1]))) {
            word.sort = Word::whole;
            // Only the first point belongs to the number: "1.2.3" gives "1.2" and then ".3".
            while (i < text.size() && (is_digit(text[i]) || (text[i] == '.' && word.sort == Word::whole)))
                if (text[i++] == '.') word.sort = Word::fraction;
            word.text = text.substr(word.from, i - word.from);
            word.decimal = std::strtod(word.text.c_str(), nullptr);
            word.number = std::strtoll(word.text.c_str(), nullptr, 10);
            // The suffix is passed over and isn't part of the text, though "to" lies behind it.
            if (i < text.size() && (text[i] == 'L' || text[i] == 'l')) ++i;
        } else if (c == '"') {
            word.sort = Word::quoted;
            const size_t end = behind_quoted(text, i);
            // behind_quoted also gives the size when no quote closes. Lines from read_lines end in
            // a space, so there an unclosed text shows by its last character.
            if (end == text.size() && text[end - 1] != '"') throw Refused("A text lacks its closing quote.");
            for (++i; i + 1 < end; ++i) {
                word.text += text[i];
                if (text[i] == '"') ++i;
            }
            i = end;
        } else if (c == '$') {
            word.sort = Word::reference;
            i = behind_reference(text, i);
            // Fewer than 3 characters would be two "$" with nothing between them.
            if (text[i - 1] != '$' || i < word.from + 3) throw Refused("A reference lacks its closing $.");
            word.text = text.substr(word.from + 1, i - word.from - 2);
        } else {
            word.sort = Word::sign;
            const std::string two = text.substr(i, 2);
            // Other pairs come out as two signs, "<>" as "<" and ">". At the end of the text "two"
            // holds one character and matches none.
            const bool is_double =
                two == "==" || two == "<=" || two == ">=" || two == "<<" || two == ">>" || two == "??";
            word.text = is_double ? two : std::string(1, c);
            i += word.text.size();
        }
        word.to = u32(i);
        words.push_back(std::move(word));
    }
    // The list closes with a word of sort "end", even for an empty line, so a reader can tell the
    // end by the word itself. It carries the number of the last line.
    Word end;
    end.from = end.to = u32(text.size());
    end.line = line.line_at(end.from);
    words.push_back(end);
    return words;
}
