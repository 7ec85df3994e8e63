// Parts a text into lines and words.
#include "source.h"
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>

static std::vector<std::string> split(const source_line& line)
{
    std::vector<std::string> words;
    const std::string& text = line.text;
    for (size_t i = 0; i < text.size();) {
        if (text[i] == ' ') {
            ++i;
        } else if (text[i] == '"') {
            size_t end = text.find('"', i + 1);
            if (end == text.npos) throw refused(line, "a quote is not closed");
            words.push_back(text.substr(i + 1, end - i - 1));
            i = end + 1;
        } else {
            size_t end = i;
            while (end < text.size() && text[end] != ' ') {
                if (text[end] == '"') end = std::min(text.find('"', end + 1), text.size() - 1);
                ++end;
            }
            words.push_back(text.substr(i, end - i));
            words.back().erase(std::remove(words.back().begin(), words.back().end(), '"'), words.back().end());
            i = end;
        }
    }
    return words;
}

static void drop_remark(std::string& text)
{
    bool quoted = false;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '"') quoted = !quoted;
        if (text.compare(i, 2, "//") == 0 && !quoted && (i == 0 || text[i - 1] == ' ')) text.resize(i);
    }
    text.resize(text.find_last_not_of(" \r") + 1);
}

std::vector<source_line> read_source(const std::string& path)
{
    std::ifstream in(path);
    if (!in) throw refused("cannot read " + path);
    std::vector<source_line> lines;
    std::string text;
    for (int number = 1; std::getline(in, text); ++number) {
        drop_remark(text);
        if (text.empty()) continue;
        source_line line;
        line.file = path;
        line.number = number;
        line.indented = text[0] == ' ';
        line.text = text;
        line.words = split(line);
        lines.push_back(std::move(line));
    }
    return lines;
}

static std::string label_of(const source_line& line)
{
    return line.indented ? "" : line.words[0].substr(0, line.words[0].find_first_of(":+", 1));
}

// What stands once on a screen: a prompt, by its label, or a function key. Words that lay it out come again.
static std::string stands_once(const source_line& line)
{
    if (line.words[0] == "gone") return line.words.at(1);
    const std::string label = label_of(line);
    if (label == "key") return line.words[1];
    if (label == "line_keys" || label == "tabs") return label;
    return label.empty() || label == "-" || std::islower(uchar(label[0])) ? "" : label;
}

// The line behind a prompt and what belongs to it.
static size_t end_of(const std::vector<source_line>& lines, size_t at)
{
    do ++at;
    while (at < lines.size() && lines[at].indented);
    return at;
}

static size_t find_label(const std::vector<source_line>& lines, const std::string& label)
{
    const auto found = std::find_if(lines.begin(), lines.end(), [&](auto& line) { return label_of(line) == label; });
    return size_t(found - lines.begin());
}

std::vector<source_line> read_screen(const std::string& path)
{
    std::vector<source_line> own = read_source(path);
    if (own.size() < 2 || own[1].words[0] != "like") return own;
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    std::vector<source_line> lines = read_screen((folder / rest_of(own[1], 1)).string());
    lines[0] = own[0];  // its own name and title
    for (size_t i = 2; i < own.size(); ++i)
        for (size_t at = 0; at < lines.size(); ++at)
            if (const std::string once = stands_once(own[i]); !once.empty() && once == stands_once(lines[at]))
                lines.erase(lines.begin() + long(at), lines.begin() + long(end_of(lines, at)));
    size_t at = lines.size();
    for (size_t i = 2; i < own.size(); ++i) {
        if (own[i].words[0] == "gone") continue;
        if (own[i].words[0] != "behind") {
            lines.insert(lines.begin() + long(at++), own[i]);
            continue;
        }
        const size_t anchor = find_label(lines, rest_of(own[i], 1));
        if (anchor == lines.size()) throw refused(own[i], "there is no such prompt");
        at = end_of(lines, anchor);
    }
    return lines;
}

std::vector<std::string> files_in(const std::string& folder, const std::string& ending)
{
    std::vector<std::string> files;
    if (std::filesystem::exists(folder))
        for (auto& entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == ending) files.push_back(entry.path().string());
    std::sort(files.begin(), files.end());
    return files;
}

std::vector<std::string> folders_of(const std::string& source)
{
    const std::filesystem::path own(source);
    const std::string name = own.filename();
    if (name == "library") return {source};
    std::vector<std::string> folders = {own.parent_path() / "common"};
    if (name.starts_with("floral") && name != "floral") folders.push_back(own.parent_path() / "floral");
    folders.push_back(source);
    return folders;
}

std::vector<std::string> texts_of(const std::vector<std::string>& folders, const std::string& below,
                                  const std::string& ending)
{
    std::map<std::string, std::string> paths;
    for (const std::string& folder : folders)
        for (const std::string& path : files_in(folder + below, ending))
            paths[std::filesystem::path(path).stem()] = path;
    const std::string unused = folders.back() + "/without.txt";
    if (std::filesystem::exists(unused))
        for (const source_line& line : read_source(unused))
            for (const std::string& name : line.words)
                if (paths.contains(name) && !paths[name].starts_with(folders.back())) paths.erase(name);
    std::vector<std::string> texts;
    for (const auto& [name, path] : paths) texts.push_back(path);
    return texts;
}

int number_of(const source_line& at, const std::string& word)
{
    char* end;
    long value = strtol(word.c_str(), &end, 0);
    if (word.empty() || *end) throw refused(at, "\"" + word + "\" is no number");
    return int(value);
}

std::string rest_of(const source_line& line, size_t n)
{
    size_t at = line.text.find_first_not_of(' ');
    while (n-- && at != line.text.npos) {
        at = line.text.find(' ', at);
        at = line.text.find_first_not_of(' ', at);
    }
    return at == line.text.npos ? std::string() : line.text.substr(at);
}
