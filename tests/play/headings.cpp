#include "headings.h"
#include "system.h"
#include <algorithm>

using namespace std::string_literals;

namespace
{

using Texts = std::vector<const char*>;

struct Heading {
    const char* label;
    Texts texts;  // one is meant, another one a mistake
    enum { always, sometimes } typed = sometimes;
};

struct Document {
    std::string screen;
    std::vector<Heading> headings;
    std::vector<Texts> lines;  // label, text, label, text
    bool has_all_lines = false;
};

const Texts days = {"12/15/2026", "12/05/2026"}, customers = {"SMITH", "SCHOOL", "ALLIN", "CORNER"},
            terms = {"NET 15", "NET 10", "CASH"}, places = {"YARD", "DEPOT"}, centers = {"20", "30"};
const std::vector<Texts> sold = {{"QO", "12", "IN", "HAMMER"},
                                 {"QO", "3", "IN", "PAINT"},
                                 {"QO", "2", "IN", "SAW"},
                                 {"QO", "5", "IN", "SAW", "UP", "14"},
                                 {"QO", "2", "IN", "TOOLKIT"},
                                 {"QO", "1", "DS", "Sharpening", "UP", "20"},
                                 {"QO", "1", "IN", "HAMMER", "AC", "4000+J100"}},
                         bought = {{"QO", "12", "IN", "HAMMER"},
                                   {"QO", "3", "IN", "PAINT"},
                                   {"QO", "2", "IN", "SAW", "AC", "6000+J100"},
                                   {"QO", "1", "DS", "Sharpening", "UP", "20", "AC", "6000"}},
                         ordered = {{"QO", "6", "IN", "HAMMER"}, {"QO", "2", "IN", "SAW"}},
                         given_back = {{"QA", "4", "IN", "HAMMER"}, {"QA", "1", "IN", "SAW"}};

const std::vector<Document> documents = {
    {"SI",
     {{"NM", customers, Heading::always},
      {"ST", places},
      {"SM", {"ADAMS", "BROWN"}},
      {"DT", days},
      {"TR", terms},
      {"XR", {"5", "7"}},
      {"+GP", centers}},
     sold},
    {"SI", {{"NM", {"SMITH"}}, {"SO", {"4101", "4102"}, Heading::always}, {"ST", places}, {"DT", days}}, ordered, true},
    {"SO", {{"NM", customers, Heading::always}, {"ST", places}, {"DT", days}, {"TR", terms}}, sold},
    {"QUOTE", {{"NM", customers, Heading::always}, {"ST", places}, {"DT", days}, {"TR", terms}}, sold},
    {"SO",
     {{"QT", {"601", "602"}, Heading::always}, {"ST", places}, {"DT", days}},
     {{"QO", "5", "IN", "HAMMER"}, {"QO", "2", "IN", "SAW"}},
     true},
    {"PO", {{"NM", {"MILL", "FREIGHT"}, Heading::always}, {"DT", days}, {"TR", terms}}, bought},
    {"PI", {{"NM", {"MILL", "FREIGHT"}, Heading::always}, {"DT", days}, {"TR", terms}}, bought},
    {"PI", {{"NM", {"MILL"}}, {"PO", {"3101", "3102"}, Heading::always}, {"DT", days}}, ordered, true},
    {"CUSTNOTES", {{"NM", customers, Heading::always}, {"DT", days}, {"PC", centers}}, given_back},
    {"CUSTNOTES",
     {{"NM", {"SMITH"}, Heading::always}, {"TO", {"7101", "7102"}, Heading::always}, {"PC", centers}},
     given_back,
     true},
    {"VENDNOTES", {{"NM", {"MILL"}, Heading::always}, {"TO", {"P201", "P202"}, Heading::always}}, given_back, true},
    {"SI",
     {{"NM", {"SMITH"}},
      {"SO", {"601/Q", "602/Q"}, Heading::always},
      {"ST", places},
      {"TR", terms},
      {"XR", {"5", "7"}}},
     {{"QO", "5", "IN", "HAMMER"}, {"QO", "2", "IN", "SAW"}},
     true},
    {"SI",
     {{"NM", {"SMITH"}},
      {"SO", {"4101", "4102"}, Heading::always},
      {"TR", terms},
      {"XR", {"5", "7"}},
      {"+GP", centers}},
     ordered,
     true},
};

}  // namespace

std::vector<std::string> Headings::screens()
{
    std::vector<std::string> all;
    for (const Document& document : documents) all.push_back(document.screen);
    return all;
}

Headings::Headings(unsigned seed, size_t kind, Play play, Ask ask)
    : dice_(seed), play_(std::move(play)), ask_(std::move(ask))
{
    const Document& document = documents[kind];
    for (const auto& [label, texts, typed] : document.headings) {
        if (typed == Heading::sometimes && below(2)) continue;
        const size_t meant = document.has_all_lines ? 0 : below(texts.size());  // whose order it is doesn't change
        const Texts& others = texts.size() > 1 ? texts : label == "NM"s ? customers : texts;
        const Entry right{label, texts[meant]}, wrong{label, others[(meant + 1) % others.size()]}, nothing{label, ""};
        entries_.push_back(right);
        const std::vector<Entry> ways[] = {{right}, {wrong, right}, {right, wrong, right}, {right, nothing, right}};
        parts_.push_back(ways[below(std::size(ways))]);
    }
    std::vector<Texts> lines = document.lines;
    if (!document.has_all_lines) {
        std::ranges::shuffle(lines, dice_);
        lines.resize(1 + below(std::min<size_t>(lines.size(), 3)));
    }
    // The parts of a kit stand below it.
    std::ranges::stable_partition(lines, [](const Texts& line) { return line[3] != "TOOLKIT"s; });
    lines_ = lines.size();
    is_whole_ = document.has_all_lines;
    std::vector<Entry>& cells = parts_.emplace_back();
    for (size_t line = 0; line < lines.size(); ++line)
        for (size_t at = 0; at < lines[line].size(); at += 2)
            cells.push_back({lines[line][at] + ("." + std::to_string(line + 1)), lines[line][at + 1]});
    entries_.insert(entries_.end(), cells.begin(), cells.end());
}

void Headings::act(const std::string& line)
{
    done_.push_back(line);
    play_(line);
    std::string question;
    for (int n = 0; n < 5 && !(question = ask_("question")).empty(); ++n)  // he wants no further line
        play_(done_.emplace_back(question.find("of their own") == question.npos ? "answer Y" : "answer N"));
}

void Headings::type(const Entry& entry)
{
    const bool is_behind = entry.label.starts_with('+');  // on the next page
    if (is_behind) act("key Ctrl+PgDn");
    act("type " + entry.label.substr(is_behind) + " " + entry.text);
    const std::string cursor = ask_("cursor"), address = ask_("place OO");  // whoever has no name is asked for it there
    const bool is_asked = (" " + address).ends_with(" " + cursor) && !cursor.empty();
    if (is_behind || is_asked) act("key Ctrl+PgUp");
}

std::string Headings::shown(const Entry& entry) const
{
    return entry.label.starts_with('+') ? "" : ask_("value " + entry.label);
}

void Headings::type_from_top()
{
    for (const Entry& entry : entries_) type(entry);
    for (Entry& entry : entries_) entry.shown = shown(entry);
    act("key F10");
}

// What he has typed about somebody else may be gone with him: he looks it over before he files it.
void Headings::type_by_chance()
{
    done_.clear();
    size_t left = 0;
    for (const std::vector<Entry>& part : parts_) left += part.size();
    for (std::vector<size_t> next(parts_.size()); left > 0; --left) {
        size_t at = below(left), part = 0;
        while (at >= parts_[part].size() - next[part]) at -= parts_[part].size() - next[part], ++part;
        type(parts_[part][next[part]++]);
    }
    for (const Entry& entry : entries_)
        if (shown(entry) != entry.shown) type(entry);
    const std::string behind = "IN." + std::to_string(lines_ + 1);
    for (int n = 0; is_whole_ && n < 5 && ask_("value " + behind).find_first_not_of(" \r\n") != std::string::npos;
         ++n) {
        act("click " + behind);
        act("key Ctrl+Del");
    }
    act("key F10");
}

std::string Headings::typed() const
{
    std::string all;
    for (const std::string& line : done_) all += line + "\n";
    return all;
}
