// The texts that companies are made from: lines of words, quoted where they hold blanks, "//" begins a remark.
#pragma once
#include <stdexcept>
#include <string>
#include <vector>

struct source_line {
    std::string file;
    int number = 0;
    bool indented = false;  // belongs to the line above
    std::string text;
    std::vector<std::string> words;
};

// A text that cannot be right ends the build; nothing half made is left behind.
struct refused : std::runtime_error {
    refused(const source_line& at, const std::string& what)
        : std::runtime_error(at.file + ":" + std::to_string(at.number) + ": " + what)
    {
    }
    using std::runtime_error::runtime_error;
};

std::vector<source_line> read_source(const std::string& path);
std::vector<source_line> read_screen(const std::string& path);  // with what it takes over from another one
std::vector<std::string> files_in(const std::string& folder, const std::string& ending);
// What all companies have alike stands in "common"; a company's own file of that name takes its place. Those whose names
// begin with "floral" stand on that one, too.
std::vector<std::string> folders_of(const std::string& source);
// Of several folders, the last one is the company's own. Its text takes the place of a common one of that name; what it
// can't use at all stands in its "without.txt".
std::vector<std::string> texts_of(const std::vector<std::string>& folders, const std::string& below,
                                  const std::string& ending);
int number_of(const source_line& at, const std::string& word);

// The text behind the first n words, as it stands.
std::string rest_of(const source_line& line, size_t n);
