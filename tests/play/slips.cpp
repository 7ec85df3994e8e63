#include "slips.h"
#include "system.h"
#include <algorithm>

namespace
{

struct Document {
    std::string company, screen, head;
    std::vector<std::string> lines;  // each part is left with Enter
};

const std::vector<Document> documents = {
    {"standard", "SI", "smith", {"2|hammer", "3|paint", "4|saw", "5|nails", "1||Sharpening|20"}},
    {"standard", "SO", "smith", {"2|hammer", "3|paint", "4|saw", "5|nails", "1||Sharpening|20"}},
    {"standard", "PI", "mill|V-8", {"2|hammer", "3|paint", "4|saw", "5|nails", "10||Roof|20"}},
    {"standard", "PO", "mill", {"2|hammer", "3|paint", "4|saw", "5|nails"}},
    {"standard", "GJ", "", {"6000|10|Rent", "5000|7|Goods", "6100|5|Freight"}},
    {"standard", "IC", "", {"2|hammer|", "3|paint|", "1|saw|"}},
    {"standard", "INVJOB", "", {"2|hammer|", "3|paint|", "1|saw|"}},
    {"standard", "CR", "smith|77|", {"7001", "|Scrap|30|4010", "7002"}},
    {"standard", "CD", "mill", {"P101", "P103", "|Freight|20|6000"}},
    {"seed", "RECEIVER", "grow1|", {"48000|16000", "30000|10000", "33000|11000"}},
    {"seed", "SI", "cust1", {"3|ALF200.B1", "2|ALF100.A2"}},
    {"seed", "SO", "cust1", {"alf100|3", "alf200|5"}},
    {"seed", "PO", "mill", {"ALF100|20||||", "ALF200|30||||"}},
    {"seed", "PI", "vend1|V-8", {"ALF100.A1|5||120", "ALF200.B1|300||2.5", "SOY9.E1|400||.8", "PALLET|4||9"}},
    {"hay",
     "PI",
     "farm1|V77|S1||10|12000||T77|delta|20",
     {"farm1|s4||8|9000||T78|delta|30", "farm2|S3||8|9000||T79|delta|30"}},
    {"hay", "SI", "oak", {"12||801|s1|Alfalfa|200", "10||802|s2|Oats|180", "1||||Hauling|90"}},
    {"haybroker", "CR", "oak||", {"7001", "|Scrap|30|4010"}},
    {"haybroker", "PI", "levee|V7|h1", {"10|1200|b1||T1", "8|1100|b2||T2"}},
};

std::string column_of(const std::string& place) { return place.substr(0, place.find('.')); }
std::string line_of(const std::string& place) { return place.substr(place.find('.')); }

}  // namespace

std::vector<std::string> Slips::screens(const std::string& company)
{
    std::vector<std::string> all;
    for (const Document& document : documents)
        if (document.company == company) all.push_back(document.screen);
    return all;
}

void Slips::choose(const std::string& company, const std::string& screen)
{
    const auto document = std::ranges::find_if(
        documents, [&](const Document& known) { return known.company == company && known.screen == screen; });
    if (document == documents.end()) throw Miss{"a document that is known", company + " " + screen};
    const auto add = [&](const std::string& parts) {
        for (size_t at = 0, end; at <= parts.size(); at = end + 1) {
            end = std::min(parts.find('|', at), parts.size());
            entries_.push_back({parts.substr(at, end - at), at == 0});
        }
    };
    add(document->head);
    head_ = entries_.size();
    std::vector<std::string> lines = document->lines;
    std::ranges::shuffle(lines, dice_);
    lines.resize(std::min<size_t>(lines.size(), 2 + below(3)));
    for (const std::string& line : lines) add(line);
}

void Slips::act(const std::string& line)
{
    done_.push_back(line);
    play_(line);
    for (int n = 0; n < 5 && !ask_("question").empty(); ++n) play_(done_.emplace_back("answer Y"));
}

std::string Slips::cursor() const
{
    std::string place = ask_("cursor");
    std::ranges::replace(place, ' ', '.');
    return place;
}

// In the columns of the lines, and in those beside them, where something may have gone astray.
std::vector<std::string> Slips::shown() const
{
    int first = 1000, last = 0;
    for (size_t at = head_; at < entries_.size(); ++at) {
        first = std::min(first, std::stoi(entries_[at].place));
        last = std::max(last, std::stoi(entries_[at].place));
    }
    std::vector<std::string> all;
    for (int prompt = first - 4; prompt < last + 5; ++prompt)
        for (int line = 1; line <= 6; ++line) {
            const std::string place = std::to_string(prompt) + "." + std::to_string(line),
                              text = ask_("value =" + place);
            const bool is_window = text.size() > 200;  // the prompt isn't shown
            const size_t start = text.find_first_not_of(" \r\n");  // numbers stand on the left where the cursor is
            if (start != text.npos && !is_window) all.push_back(place + " " + text.substr(start));
        }
    return all;
}

bool Slips::is_in_lines(const std::string& place) const
{
    return std::any_of(entries_.begin() + long(head_), entries_.end(),
                       [&](const Entry& entry) { return column_of(entry.place) == column_of(place); });
}

// He sees where the cursor is, and clicks on what he types next if that is elsewhere.
size_t Slips::look(size_t next)
{
    while (next < entries_.size() && entries_[next].text.empty()) ++next;
    if (next < entries_.size() && cursor() != entries_[next].place) click(entries_[next].place);
    return next;
}

void Slips::type_again(size_t at)
{
    if (entries_[at].text.empty() || entries_[at].place == cursor()) return;
    click(entries_[at].place);
    type(entries_[at]);
}

// What happens before that entry, and which one is typed next.
size_t Slips::slip(size_t next)
{
    const Entry& entry = entries_[next];
    switch (below(10)) {
        case 0: {  // he looks at another column of the line
            const std::string other = column_of(entries_[head_ + below(entries_.size() - head_)].place);
            if (other == column_of(entry.place)) return next;
            click(other + line_of(entry.place));
            click(entry.place);
            break;
        }
        case 1:
            if (next > head_) type_again(head_ + below(next - head_));
            break;
        case 2:
            type_again(below(head_));
            break;
        case 3:  // passed, and filled in behind the next one
            if (next + 1 >= entries_.size() || entries_[next + 1].begins_line || entry.text.empty()) return next;
            act("key Tab");
            if (cursor() != entries_[next + 1].place) click(entries_[next + 1].place);
            type(entries_[next + 1]);
            if (cursor() != entry.place) click(entry.place);
            type(entry);
            return look(next + 2);
        case 4:
            act("key Shift+Tab");
            if (is_in_lines(cursor()))
                act(entry.begins_line ? "key Enter" : "key Tab");
            else
                click(entry.place);
            break;
        case 5: {  // the line is taken out, and typed once more
            size_t first = next;
            while (!entries_[first].begins_line) --first;
            if (first == next) return next;
            act("key Ctrl+Del");
            return look(first);
        }
        case 6:  // a key too many, and back
            if (entry.text.empty()) return next;
            act("key Enter");
            act("key Shift+Tab");
            if (cursor() != entry.place) click(entry.place);
            break;
        case 7:
            if (entry.text.empty()) return next;
            act("key Tab");
            act("key Tab");
            click(entry.place);
            break;
        case 8:  // typed, and looked back before Enter
            if (entry.text.empty() || entry.begins_line) return next;
            act("keys " + entry.text);
            act("key Shift+Tab");
            act("key Tab");
            if (cursor() == entry.place) act("key Enter");
            return look(next + 1);
        default: {
            act("key Up");
            const auto above = std::ranges::find(entries_, cursor(), &Entry::place);
            if (above < entries_.begin() + long(next) && !above->text.empty())
                type(*above);
            else
                click(entry.place);
        }
    }
    return look(next);
}

void Slips::type_with_slips()
{
    std::vector<size_t> when;
    for (size_t n = 1 + below(3); n > 0; --n) when.push_back(head_ + below(entries_.size() - head_));
    for (size_t next = 0; next < entries_.size() && done_.size() < 100;) {
        const auto now = std::ranges::find(when, next);
        if (now == when.end()) {
            next = look(next);
            if (next < entries_.size()) type(entries_[next++]);
        } else {
            when.erase(now);
            next = slip(next);
        }
    }
}

void Slips::give_up()
{
    play_("key F6");
    if (!ask_("question").empty()) play_("answer Y");
}

std::string Slips::compare(const std::string& company, const std::string& screen)
{
    choose(company, screen);
    for (Entry& entry : entries_) {
        entry.place = cursor();
        type(entry);
    }
    const std::vector<std::string> plain = shown();
    give_up();
    done_.clear();
    std::vector<std::string> found;
    try {
        type_with_slips();
        found = shown();
        if (found == plain) give_up();
    } catch (const Miss& miss) {  // it has led to another screen
        found.push_back(miss.expected + ": " + miss.found);
    }
    if (found == plain) return "";
    std::string told;
    for (const std::string& line : done_) told += line + "\n";
    const auto tell = [&told](const char* what, const std::vector<std::string>& all,
                              const std::vector<std::string>& other) {
        for (const std::string& text : all)
            if (!std::ranges::count(other, text)) told += what + text + "\n";
    };
    tell("# not there: ", plain, found);
    tell("# found: ", found, plain);
    return told;
}
