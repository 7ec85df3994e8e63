/*
 * Types one document into the system straight from top to bottom, and again in an order drawn by
 * chance, with mistakes on the way that are put right. The constructor draws a document from the
 * table and works out both what must stand in it at the end and the detours that lead there.
 * type_from_top() has to run first: it notes what the system shows for each entry, and
 * type_by_chance() retypes whatever differs from that. Lines go out through play_, answers come
 * back through ask_, and done_ keeps what was played.
 */
#include "headings.h"
#include "system.h"
#include <algorithm>

using namespace std::string_literals;

namespace
{

using Texts = std::vector<const char*>;

// The mistake is the text that follows the meant one in the list, so a heading with a single text
// is "mistaken" for itself. A label that starts with "+" stands on the next page; the sign itself
// is never typed.
struct Heading {
    const char* label;
    Texts texts;  // one is meant, another one a mistake
    enum { always, sometimes } typed = sometimes;
};

// With has_all_lines the lines are typed complete and in this order, and each heading takes its
// first text. Without it, one to three lines are drawn and the texts are drawn too. Lines may be
// empty only together with has_all_lines, as otherwise there is nothing to draw from.
struct Document {
    std::string company, screen;
    std::vector<Heading> headings;
    std::vector<Texts> lines;  // label, text, label, text
    bool has_all_lines = false;
};

// The first text of each list counts most: documents with has_all_lines mean that one, so it has
// to fit the first order number given beside it.
const Texts days = {"12/15/2026", "12/05/2026"}, customers = {"SMITH", "SCHOOL", "ALLIN", "CORNER"},
            vendors = {"MILL", "FREIGHT"}, terms = {"NET 15", "NET 10", "CASH"}, places = {"YARD", "DEPOT"},
            centers = {"20", "30"}, growers = {"VEND1", "GROW1", "MILL"}, farmers = {"FARM1", "FARM2"},
            dealers = {"CUST1", "ACMERTL", "GROW1"}, florists = {"BLOOMS", "CHAPEL", "SMITH"},
            dairies = {"DAIRY1", "DAIRY2"}, nurseries = {"01", "02"}, gardens = {"GARDENS", "SMITH", "ALLIN"};
// Every line needs at least two pairs, because the constructor looks at the fourth text of each to
// find kits. The item of a kit therefore has to be the second pair.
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
                         given_back = {{"QA", "4", "IN", "HAMMER"}, {"QA", "1", "IN", "SAW"}},
                         seed = {{"IN", "ALF200.B1", "QO", "3"},
                                 {"IN", "ALF100.A2", "QO", "120"},
                                 {"IN", "SAF1.D1", "QO", "40", "UP", "42"},
                                 {"IN", "PALLET", "QO", "2"},
                                 {"IN", "ADVICE", "QO", "1"}},
                         seed_bought = {{"IN", "ALF200.B1", "QR", "3"},
                                        {"IN", "ALF100.A2", "QR", "120", "UP", "2.5"},
                                        {"IN", "PALLET", "QR", "2"}},
                         flowers = {{"QO", "30", "IN", "ROSE"},   {"QO", "10", "IN", "TULIP"},
                                    {"QO", "2", "IN", "BOUQUET"}, {"QO", "3", "IN", "RIBBON", "UP", "0.50"},
                                    {"QO", "2", "IN", "ORCHID"},  {"QO", "1", "IN", "BOXF"}},
                         brokered = {{"QO", "10", "IN", "SPRING"},
                                     {"QO", "24", "IN", "PEONY", "UP", "2.80"},
                                     {"QO", "40", "IN", "IVY"},
                                     {"QO", "1", "IN", "CASE12"}},
                         grown = {{"QO", "50", "IN", "PEONY"}, {"QO", "20", "IN", "FERN"}},
                         hay_sold = {{"QO", "12", "SK", "S1", "UP", "180"}, {"QO", "2", "DS", "Scale", "UP", "15"}};

// Documents of one company have to stand together: the constructor finds the first of them and
// counts on from there.
const std::vector<Document> documents = {
    {"standard",
     "SI",
     {{"NM", customers, Heading::always},
      {"ST", places},
      {"SM", {"ADAMS", "BROWN"}},
      {"DT", days},
      {"TR", terms},
      {"XR", {"5", "7"}},
      {"+GP", centers}},
     sold},
    {"standard",
     "SI",
     {{"NM", customers}, {"SO", {"4101", "4102"}, Heading::always}, {"ST", places}, {"DT", days}},
     ordered,
     true},
    {"standard", "SO", {{"NM", customers, Heading::always}, {"ST", places}, {"DT", days}, {"TR", terms}}, sold},
    {"standard", "QUOTE", {{"NM", customers, Heading::always}, {"ST", places}, {"DT", days}, {"TR", terms}}, sold},
    {"standard",
     "SO",
     {{"QT", {"601", "602"}, Heading::always}, {"ST", places}, {"DT", days}},
     {{"QO", "5", "IN", "HAMMER"}, {"QO", "2", "IN", "SAW"}},
     true},
    {"standard", "PO", {{"NM", vendors, Heading::always}, {"DT", days}, {"TR", terms}}, bought},
    {"standard", "PI", {{"NM", vendors, Heading::always}, {"DT", days}, {"TR", terms}}, bought},
    {"standard", "PI", {{"NM", vendors}, {"PO", {"3101", "3102"}, Heading::always}, {"DT", days}}, ordered, true},
    {"standard", "CUSTNOTES", {{"NM", {"SMITH", "ALLIN"}, Heading::always}, {"DT", days}, {"PC", centers}}, given_back},
    {"standard",
     "CUSTNOTES",
     {{"NM", {"SMITH", "ALLIN"}, Heading::always}, {"TO", {"7101", "7102"}, Heading::always}, {"PC", centers}},
     given_back,
     true},
    {"standard",
     "VENDNOTES",
     {{"NM", vendors, Heading::always}, {"TO", {"P201", "P202"}, Heading::always}},
     given_back,
     true},
    {"standard",
     "SI",
     {{"NM", customers},
      {"SO", {"601/Q", "602/Q"}, Heading::always},
      {"ST", places},
      {"TR", terms},
      {"XR", {"5", "7"}}},
     {{"QO", "5", "IN", "HAMMER"}, {"QO", "2", "IN", "SAW"}},
     true},
    {"standard",
     "SI",
     {{"NM", customers},
      {"SO", {"4101", "4102"}, Heading::always},
      {"TR", terms},
      {"XR", {"5", "7"}},
      {"+GP", centers}},
     ordered,
     true},
    {"seed",
     "SI",
     {{"NM", dealers, Heading::always},
      {"ST", {"0012", "NORTH"}},
      {"SM", {"SELLER", "FIELD1"}},
      {"DT", days},
      {"TR", terms}},
     seed},
    {"seed",
     "SI",
     {{"NM", dealers, Heading::always}, {"SO", {"4101", "4102"}, Heading::always}, {"DT", days}, {"TR", terms}},
     {{"IN", "ALF200.B1", "QO", "3"}, {"IN", "SAF1.D1", "QO", "40"}},
     true},
    {"seed", "SO", {{"NM", dealers, Heading::always}, {"ST", {"0012", "NORTH"}}, {"DT", days}, {"TR", terms}}, seed},
    {"seed", "PO", {{"NM", growers, Heading::always}, {"ST", {"NORTH", "SOUTH"}}, {"DT", days}, {"TR", terms}}, seed},
    {"seed", "PI", {{"NM", growers, Heading::always}, {"DT", days}, {"TR", terms}}, seed_bought},
    {"seed", "PI", {{"NM", growers}, {"PO.1", {"S3101"}, Heading::always}, {"DT", days}}, {}, true},
    {"seed",
     "RECEIVER",
     {{"NA.1", {"GROW1", "GROW2"}, Heading::always}, {"DA", days}, {"PL", {"NORTH", "SOUTH"}}, {"PE", {"95", "90"}}},
     {{"IT", "ALF100.A6", "GW", "48000", "TW", "16000"}, {"IT", "ALF100.A6", "GW", "30000", "TW", "10000"}},
     true},
    {"seed",
     "RECEIVER",
     {{"GC", {"G601", "G602"}, Heading::always}, {"DA", days}},
     {{"IT", "ALF100.A6", "GW", "48000", "TW", "16000"}},
     true},
    {"floral",
     "SI",
     {{"NM", florists, Heading::always},
      {"ST", places},
      {"DT", days},
      {"TR", terms},
      {"XR", {"5", "7"}},
      {"+GP", centers}},
     flowers},
    {"floral",
     "SI",
     {{"NM", {"HOTEL", "BLOOMS"}, Heading::always},
      {"SO", {"4002", "4001"}, Heading::always},
      {"DT", days},
      {"TR", terms}},
     {{"QO", "30", "IN", "ROSE", "DS", "Roses for the lobby"}},
     true},
    {"floral", "SO", {{"NM", florists, Heading::always}, {"ST", places}, {"DT", days}, {"TR", terms}}, flowers},
    {"floral", "PO", {{"NM", vendors, Heading::always}, {"DT", days}, {"TR", terms}}, flowers},
    {"floral", "PI", {{"NM", vendors, Heading::always}, {"DT", days}, {"TR", terms}}, flowers},
    {"floral", "PI", {{"NM", vendors}, {"PO", {"3001"}, Heading::always}, {"DT", days}}, {}, true},
    {"floralbroker", "SI", {{"NM", gardens, Heading::always}, {"ST", places}, {"DT", days}, {"TR", terms}}, brokered},
    {"floralbroker",
     "SI",
     {{"NM", gardens, Heading::always}, {"SO", {"DV0980", "DV1001"}, Heading::always}, {"DT", days}, {"TR", terms}},
     {{"QO", "3", "IN", "CASE12"}},
     true},
    {"floralbroker", "SO", {{"NM", gardens, Heading::always}, {"ST", places}, {"DT", days}, {"TR", terms}}, brokered},
    {"floralbroker", "PO", {{"NM", nurseries, Heading::always}, {"DT", days}, {"TR", terms}}, brokered},
    {"floralbroker", "PI", {{"NM", nurseries, Heading::always}, {"DT", days}, {"TR", terms}}, brokered},
    {"floralnursery",
     "SI",
     {{"NM", {"DVFLORAL", "SMITH", "ALLIN"}, Heading::always}, {"DT", days}, {"TR", terms}},
     grown},
    {"floralnursery",
     "SO",
     {{"NM", {"DVFLORAL", "SMITH", "ALLIN"}, Heading::always}, {"DT", days}, {"TR", terms}},
     grown},
    {"hay",
     "SI",
     {{"NM", dairies, Heading::always}, {"DT", days}, {"TR", terms}, {"SM", {"ADAMS", "BROWN"}}},
     hay_sold},
    {"hay",
     "PI",
     {{"DT", days}, {"TR", terms}, {"NM.1", farmers, Heading::always}, {"TK.1", {"TRUCK1", "FREIGHT"}}},
     {{"TS", "S4", "BA", "10", "QR", "12000", "CT", "140", "HA", "20"}},
     true},
    {"haybroker",
     "PI",
     {{"NM", {"FARM1", "DAIRY2"}, Heading::always}, {"ST", {"H1", "B2"}}, {"DT", days}, {"TR", terms}},
     {{"BR", "10", "WB", "1200", "IN", "B1"}, {"QR", "8000", "DS", "Loose", "UP", "0.04"}},
     true},
};

// The label under which a document's number is read and typed again once it is filed.
const std::pair<std::string, std::string> numbers[] = {
    {"QUOTE", "QN"}, {"CUSTNOTES", "SI"}, {"VENDNOTES", "PI"}, {"RECEIVER", "PN"}};  // where it isn't the screen's name

}  // namespace

// The place of a screen in this list is the kind the constructor takes, so a name may come more
// than once.
std::vector<std::string> Headings::screens(const std::string& company)
{
    std::vector<std::string> all;
    for (const Document& document : documents)
        if (document.company == company) all.push_back(document.screen);
    return all;
}

Headings::Headings(unsigned seed, const std::string& company, size_t kind, Play play, Ask ask)
    : dice_(seed), play_(std::move(play)), ask_(std::move(ask))
{
    // Nothing checks the kind here; it has to be less than the number of screens() for that
    // company, which also has to exist in the table.
    const Document& document = std::ranges::find(documents, company, &Document::company)[long(kind)];
    const auto own = std::ranges::find(numbers, document.screen, &std::pair<std::string, std::string>::first);
    number_ = own == std::end(numbers) ? document.screen : own->second;
    for (const auto& [label, texts, typed] : document.headings) {
        // A heading that isn't needed is left out half of the time, and then out of both ways, as
        // entries_ and parts_ are filled together.
        if (typed == Heading::sometimes && below(2)) continue;
        const size_t meant = document.has_all_lines ? 0 : below(texts.size());  // whose order it is doesn't change
        // The mistake wraps round: of three texts with the last one meant, (2 + 1) % 3 = 0 makes
        // the first one the mistake.
        const Entry right{label, texts[meant]}, wrong{label, texts[(meant + 1) % texts.size()]}, nothing{label, ""};
        entries_.push_back(right);
        // Each way ends with the right text. As a part is typed in its own order, the right text
        // is the last one typed for its label, whatever comes between.
        const std::vector<Entry> ways[] = {{right}, {wrong, right}, {right, wrong, right}, {right, nothing, right}};
        parts_.push_back(ways[below(std::size(ways))]);
    }
    std::vector<Texts> lines = document.lines;
    // Shuffled first and then cut, so that any of the lines may be among the one to three that
    // stay.
    if (!document.has_all_lines) {
        std::ranges::shuffle(lines, dice_);
        lines.resize(1 + below(std::min<size_t>(lines.size(), 3)));
    }
    // The parts of a kit stand below it.
    std::ranges::stable_partition(lines,
                                  [](const Texts& line) { return line[3] != "TOOLKIT"s && line[3] != "BOUQUET"s; });
    lines_ = lines.size();
    is_whole_ = document.has_all_lines;
    // The lines are one single part, and the last one: type_by_chance() knows them by that place.
    // Their cells keep their order, while headings may come between any two of them.
    std::vector<Entry>& cells = parts_.emplace_back();
    // The second line {"QO", "3", "IN", "PAINT"} becomes the entries QO.2 with 3 and IN.2 with
    // PAINT.
    for (size_t line = 0; line < lines.size(); ++line)
        for (size_t at = 0; at < lines[line].size(); at += 2)
            cells.push_back({lines[line][at] + ("." + std::to_string(line + 1)), lines[line][at + 1]});
    entries_.insert(entries_.end(), cells.begin(), cells.end());
}

void Headings::act(const std::string& line)
{
    // Noted before it is played, so typed() has the line even if play_ throws.
    done_.push_back(line);
    play_(line);
    // One line may raise several questions in a row. Each is answered at once, N where it speaks
    // of "of their own" and Y otherwise, and the answers are noted as well. After five it stops,
    // so a question that keeps coming back can't hold it forever.
    std::string question;
    for (int n = 0; n < 5 && !(question = ask_("question")).empty(); ++n)  // he wants no further line
        play_(done_.emplace_back(question.find("of their own") == question.npos ? "answer Y" : "answer N"));
}

// Types one entry and sees to it that the next one starts on the first page again. "+GP" with 20
// becomes Ctrl+PgDn, "type GP 20" and Ctrl+PgUp.
void Headings::type(const Entry& entry)
{
    const bool is_behind = entry.label.starts_with('+');  // on the next page
    if (is_behind) act("key Ctrl+PgDn");
    act("type " + entry.label.substr(is_behind) + " " + entry.text);
    const std::string cursor = ask_("cursor"), address = ask_("place OO");  // whoever has no name is asked for it there
    // The blank in front of both makes the cursor's place count only as a whole word at the end of
    // the address. An empty cursor has to be ruled out, since a lone blank would match an empty
    // address.
    const bool is_asked = (" " + address).ends_with(" " + cursor) && !cursor.empty();
    if (is_behind || is_asked) act("key Ctrl+PgUp");
}

std::string Headings::shown(const Entry& entry) const
{
    // Asks by the label without its "+", and without turning the page.
    return ask_("value " + entry.label.substr(entry.label.starts_with('+')));
}

void Headings::type_from_top()
{
    for (const Entry& entry : entries_) type(entry);
    // Read only when everything is typed, because a later entry may change what an earlier one
    // shows.
    for (Entry& entry : entries_) entry.shown = shown(entry);
    // Besides what was typed, two days and five columns of each line are kept: with two lines that
    // makes 2 + 5 * 2 = 12 entries. Their text is whatever the system shows, so that type() can
    // put it back later.
    for (const char* const day : {"SD", "CD"}) agreed_.push_back({day, ""});
    for (size_t line = 1; line <= lines_; ++line)
        for (const char* const column : {"PC.", "HC.", "UP.", "AC.", "TX."})
            agreed_.push_back({column + std::to_string(line), ""});
    for (Entry& entry : agreed_) entry.text = entry.shown = shown(entry);
    // Everything is read before this files the document; type_by_chance() compares at the same
    // point, before its own last F10.
    act("key F10");
}

// What he has typed about somebody else may be gone with him: he looks it over before he files it. What was agreed on a
// document on file is, whoever it is for.
void Headings::type_by_chance(bool is_filed_before)
{
    done_.clear();
    // For each part, the place of the entry that is typed next. What is typed before filing isn't
    // typed again by the draw further down.
    std::vector<size_t> next(parts_.size());
    // Files the document with only the first step of each heading, which may be the mistake, and
    // leaves the other steps for afterwards. The lines and a QT heading are typed to their end at
    // once.
    if (is_filed_before) {
        for (size_t part = 0; part < parts_.size(); ++part) {
            const bool is_said_once =
                part + 1 == parts_.size() || parts_[part][0].label == "QT";  // an order of its own
            for (size_t last = is_said_once ? parts_[part].size() : 1; next[part] < last;)
                type(parts_[part][next[part]++]);
        }
        // The number has to be read before F10, as it is what calls the document up again
        // afterwards.
        const std::string number = ask_("value " + number_);
        act("key F10");
        act("type " + number_ + " " + number);
    }
    size_t left = 0;
    for (size_t part = 0; part < parts_.size(); ++part) left += parts_[part].size() - next[part];
    for (; left > 0; --left) {
        // Draws one of all the steps left, so a part with more left comes up more often. With 2, 0
        // and 3 left, a draw of 3 passes the first part (3 - 2 = 1), passes the finished second
        // one and stops at the third.
        size_t at = below(left), part = 0;
        while (at >= parts_[part].size() - next[part]) at -= parts_[part].size() - next[part], ++part;
        type(parts_[part][next[part]++]);
    }
    // Goes from top to bottom once more and retypes only what shows something other than it did in
    // type_from_top(). An entry put right here may change a later one, which is why each is asked
    // for at its turn.
    for (const Entry& entry : entries_)
        if (shown(entry) != entry.shown) type(entry);
    // Only a document that was on file has to keep what was agreed; otherwise those fields aren't
    // looked at.
    if (is_filed_before)
        for (const Entry& entry : agreed_)
            if (shown(entry) != entry.shown) type(entry);
    // Where a document has its lines complete, whatever stands in the line below them is taken
    // out: with two lines that is IN.3. The same place is asked again after each removal, at most
    // five times. A document typed without lines keeps all it has.
    const std::string behind = "IN." + std::to_string(lines_ + 1);
    for (int n = 0;
         is_whole_ && lines_ && n < 5 && ask_("value " + behind).find_first_not_of(" \r\n") != std::string::npos; ++n) {
        act("click " + behind);
        act("key Ctrl+Del");
    }
    act("key F10");
}

std::string Headings::typed() const
{
    std::string all;
    // Answers given by act() are among them, in the order played, each on its own line.
    for (const std::string& line : done_) all += line + "\n";
    return all;
}
