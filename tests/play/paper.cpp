// Reads what was printed: the text of pages in PDF files.
#include "paper.h"
#include "system.h"
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <regex>
#include <tuple>
#include <utility>
#include <vector>
#include <sqlite3.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

constexpr int pause_us = 10'000;

std::string newest(const std::string& folder)
{
    std::string found;
    std::error_code none;
    for (const auto& entry : fs::directory_iterator(folder + "/print", none))
        if (entry.path().extension() == ".pdf") found = std::max(found, entry.path().string());
    return found;
}

using Text = std::unique_ptr<FILE, int (*)(FILE*)>;
Text text_of(const std::string& file, const char* how)
{
    return {popen(("pdftotext " + std::string(how) + " '" + file + "' - 2>/dev/null").c_str(), "r"), pclose};
}

// A page each; runs of blanks count as one. They are read anew when the file has changed.
const std::vector<std::string>& pages_of(const std::string& file)
{
    static std::vector<std::string> pages;
    static std::tuple<std::string, fs::file_time_type, std::uintmax_t> read;
    std::error_code none;
    const std::tuple now(file, fs::last_write_time(file, none), fs::file_size(file, none));
    if (now == read) return pages;
    read = now;
    pages.assign(1, "");
    const Text text = text_of(file, "-layout");
    for (int c; text && (c = std::fgetc(text.get())) != EOF;) {
        if (c == '\f')
            pages.emplace_back();
        else if (c != ' ' || (!pages.back().empty() && pages.back().back() != ' ' && pages.back().back() != '\n'))
            pages.back() += char(c);
    }
    pages.pop_back();
    return pages;
}

struct Word {
    double left, top, right, bottom;
    std::string text;
};

// The words of each page, in points; at the end of a page stands its size without a text.
std::vector<Word> words_of(const std::string& file)
{
    std::vector<Word> words;
    const Text text = text_of(file, "-bbox");
    Word page{};
    char line[5000], shown[5000];
    while (text && std::fgets(line, sizeof line, text.get())) {
        Word w{};
        if (std::sscanf(line, " <page width=\"%lf\" height=\"%lf\"", &page.right, &page.bottom) == 2) continue;
        if (std::strstr(line, "</page>")) words.push_back(page);
        if (std::sscanf(line, " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\">%4999[^<]", &w.left, &w.top,
                        &w.right, &w.bottom, shown) == 5)
            w.text = shown, words.push_back(w);
    }
    return words;
}

// Whatever a day looks for, on its papers no word lies over another one or beside the sheet, and no figure runs into
// the next one.
void expect_in_place(const std::string& file)
{
    static const std::regex run_together(R"([0-9]{4,},[0-9]{3}|\.[0-9]+[.,][0-9]|[0-9]/[0-9]{4}[0-9A-Za-z])");
    const auto refuse = [&](const std::string& what) { throw Miss{"words in their places in " + file, what}; };
    const std::vector<Word> words = words_of(file);
    for (auto page = words.begin(); page != words.end();) {
        const auto end = std::find_if(page, words.end(), [](const Word& w) { return w.text.empty(); });
        for (auto a = page; a != end; ++a) {
            if (a->left < 0 || a->right > end->right || a->bottom > end->bottom + 1)
                refuse(a->text + " beside the sheet");
            if (std::regex_search(a->text, run_together)) refuse(a->text);
            for (auto b = a + 1; b != end; ++b) {
                const double across = std::min(a->right, b->right) - std::max(a->left, b->left);
                const double down = std::min(a->bottom, b->bottom) - std::max(a->top, b->top);
                if (across > 1 && down > .3 * std::min(a->bottom - a->top, b->bottom - b->top))
                    refuse(a->text + " over " + b->text);
            }
        }
        page = end == words.end() ? end : end + 1;
    }
}

// An amount alone is not the end of a larger one, nor the same one owed the other way.
bool stands_on(const std::string& page, std::string_view text)
{
    constexpr std::string_view figures = "0123456789,.-";
    const bool is_amount = text.find_first_not_of(figures) == text.npos;
    for (size_t at = page.find(text); at != page.npos; at = page.find(text, at + 1))
        if (!is_amount || !at || figures.find(page[at - 1]) == figures.npos) return true;
    return false;
}

}  // namespace

void Paper::expect(const std::string& folder, std::string_view wanted)
{
    constexpr std::string_view without = "without ";
    if (wanted.starts_with(without)) {
        for (const std::string& page : pages_of(seen_))
            if (stands_on(page, wanted.substr(without.size()))) throw Miss{"a paper " + std::string(wanted), page};
        return;
    }
    size_t page = 0;
    while (!wanted.empty() && wanted[0] >= '0' && wanted[0] <= '9') {
        page = page * 10 + size_t(wanted[0] - '0');
        wanted.remove_prefix(1);
    }
    const bool counts = wanted == " pages" || wanted == " page";
    const std::string_view text = wanted.substr(std::min(wanted.find("~ "), wanted.size() - 2) + 2);
    std::string found;
    for (Patience patience; !patience.ends(); usleep(pause_us)) {
        const std::string file = newest(folder);
        if (file.empty()) continue;
        const std::vector<std::string>& pages = pages_of(file);
        if (!pages.empty() && std::exchange(seen_, file) != file) expect_in_place(file);
        found = "in " + file + "\n";
        if (counts && pages.size() == page) return;
        if (counts) found += std::to_string(pages.size()) + " pages";
        for (size_t i = 0; !counts && i < pages.size(); ++i) {
            if (page && page != i + 1) continue;
            if (stands_on(pages[i], text)) return;
            found += pages[i];
        }
    }
    throw Miss{"on paper: " + std::string(counts ? std::to_string(page) + " pages" : text), found};
}

// "prices.csv ~ HAMMER": a file for another program, in the folder of the company or in one below it.
void Paper::expect_file(const std::string& folder, std::string_view wanted)
{
    const size_t mark = std::min(wanted.find(" ~ "), wanted.size());
    const std::string path = folder + "/" + std::string(wanted.substr(0, mark));
    const std::string_view text = wanted.substr(std::min(mark + 3, wanted.size()));
    std::string found = "there is no such file";
    for (Patience patience; !patience.ends(); usleep(pause_us)) {
        std::ifstream in(path, std::ios::binary);
        if (!in) continue;
        found.assign(std::istreambuf_iterator<char>(in), {});
        if (found.find(text) != found.npos) return;
    }
    throw Miss{"in " + path + ": " + std::string(text), found.substr(0, 3000)};
}

void Paper::expect_none(const std::string& folder)
{
    usleep(100'000);  // what is still printed has come by then
    if (const std::string file = newest(folder); file != seen_) throw Miss{"no paper", file};
}

// What should be its folder is a file: nothing can be put there, whoever tries.
void Paper::refuse(const std::string& folder, bool refuses)
{
    const fs::path print = folder + "/print", aside = folder + "/print.aside";
    if (refuses) {
        if (fs::exists(print)) fs::rename(print, aside);
        if (std::FILE* file = std::fopen(print.c_str(), "w")) std::fclose(file);
    } else {
        fs::remove(print);
        if (fs::exists(aside)) fs::rename(aside, print);
    }
}

static std::string written_amount(long long cents)
{
    std::string digits = std::to_string(cents < 0 ? -cents : cents);
    while (digits.size() < 3) digits.insert(0, "0");
    digits.insert(digits.size() - 2, ".");
    for (size_t at = digits.size() - 3; at > 3; at -= 3) digits.insert(at - 3, ",");
    return (cents < 0 ? "-" : "") + digits;
}

std::vector<std::string> amounts_in(const std::string& file, const std::string& query)
{
    sqlite3* company = nullptr;
    sqlite3_stmt* statement = nullptr;
    std::vector<std::string> amounts;
    if (sqlite3_open_v2(file.c_str(), &company, SQLITE_OPEN_READONLY, nullptr) == SQLITE_OK &&
        sqlite3_prepare_v2(company, query.c_str(), -1, &statement, nullptr) == SQLITE_OK)
        while (sqlite3_step(statement) == SQLITE_ROW)
            amounts.push_back(written_amount(sqlite3_column_int64(statement, 0)));
    const std::string fault = amounts.empty() ? sqlite3_errmsg(company) : "";
    sqlite3_finalize(statement);
    sqlite3_close(company);
    if (amounts.empty()) throw Miss{query, fault};
    return amounts;
}
