// A program's text as lines and words.
#pragma once
#include "program.h"

struct Refused : std::runtime_error {  // what is wrong with a line
    using std::runtime_error::runtime_error;
};

struct Word {
    enum Sort : u8 { end, name, whole, fraction, quoted, reference, sign } sort = end;
    std::string text;  // names in capitals; signs as written; of a reference what stands between its "$"
    i64 number = 0;
    double decimal = 0;
    u32 from = 0, to = 0, line = 0;  // place in the statement line, line of the text

    bool is(const char* sign_or_name) const { return (sort == sign || sort == name) && text == sign_or_name; }
};

struct Statements {  // one line of statements, with those that "&" ties to it
    std::string text;
    std::vector<std::pair<u32, u32>> parts;  // where each line of the text begins, and its number
    u32 line_at(u32 place) const;
};

std::vector<Statements> read_lines(std::string_view text);
std::vector<Word> read_words(const Statements& line);

// Where the bracket or "$" stands that closes what begins at the start of the text, 0 = nowhere.
size_t closing_of(std::string_view text, char closing);

std::string capitals(std::string_view text);
std::string_view trimmed(std::string_view text);
