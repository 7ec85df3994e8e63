// Data in plain words, "CREDIT LIMIT OF AR", and the script that fetches it.
#pragma once
#include "dictionary.h"

// Where the bracket, quote or "$" stands that closes the one at the start of the text, counted from 1; 0 = nowhere.
size_t match_pair(std::string_view text);

struct Complaint {  // what the user should mend, and where
    u16 prompt = 0;
    size_t line = 0;
    std::string text;
    size_t subtotal = 0;  // that it stands in
};
void place_in_subtotal(std::vector<Complaint>& complaints, size_t first, size_t subtotal);

// In a sort, a range or a comparison dates are day numbers; as a title or a value they are read by people.
enum class Use { printed, compared, linked };

constexpr char system_values[] = "SYSTEM";  // the file of what belongs to no record

struct Working;

class Resolver
{
public:
    Resolver(const Dictionary& names, Definition& report) : names_(names), report_(report) {}

    // Chooses the file to select from and fills all translations. False with complaints. The range of an order by days
    // lies between two of them.
    bool resolve_all(bool orders_by_day = false);
    // One line, as the user leaves it. An empty mask and title take what the dictionary suggests.
    std::string resolve_line(u16 prompt, size_t line);
    void suggest(u16 prompt, size_t line);
    void forget_suggested(u16 prompt, size_t line, const std::string& before);
    std::string advice(const std::string& column);               // on what would add up wrong, or empty
    std::vector<size_t> questions_for_days(bool orders_by_day);  // those whose answers records' days are compared with

    std::string marked(std::string_view text) const;  // puts "$" around every reference
    std::string translated(const std::string& text, Use use);

    const std::string& select_file() const { return select_file_; }
    void choose_select_file();
    std::vector<Complaint> complaints;

private:
    struct Step {
        std::string name, subscript, file;
        bool has_subscript = false;
    };
    struct Wanted {  // a reference taken apart
        std::vector<Step> steps;
        const Variable* value = nullptr;
        size_t question() const;  // which answer of the launch screen it is, or 0
    };
    bool is_own_name(const std::string& text) const;
    bool is_in_name(std::string_view text, size_t of) const;
    size_t phrase_start(const std::string& before, const std::string& file) const;
    size_t file_end(std::string_view text, size_t from, std::string& file) const;
    std::string reference(const std::string& text, Use use, bool stands_alone, bool is_named);
    void name_party_of_line(Wanted& wanted) const;
    struct Parted {  // a file whose records name several, and whose lines are the first one's
        const char *file, *names, *goods;
    };
    const Parted* parted_file(const Wanted& wanted) const;
    bool lists_goods(const Parted& parted);
    std::string posting_of_line(const Variable& posted) const;
    std::string address_in_letters(const std::string& whole) const;
    std::string of_screen(const Step& step, Use use, bool stands_alone);
    std::string of_system(const Step& step, Use use, bool stands_alone);
    std::string hot_spot(const Wanted& wanted, const std::string& way);
    bool take_apart(const std::string& text, Wanted& wanted);
    Wanted alone(const std::string& data);
    using Places = std::vector<std::pair<size_t, size_t>>;
    std::vector<Working> workings_of(const std::string& text);
    std::string with_points(std::string text);
    std::string suggested_mask(const std::string& text, const Places& found, const Wanted& wanted);
    std::string target(const std::string& typed, const Variable* with, bool is_day);
    std::string in_units_of(const Variable* with, const std::string& text, const std::string& translation);
    void name_record(Wanted& wanted) const;
    bool is_later_day(const std::string& text);
    Wanted known(const std::string& text, std::pair<size_t, size_t> place);
    void translate_lines(Lines& lines, u16 data, u16 translation, Use use);
    void complain(const std::string& text);
    void declare(const std::string& declaration);

    const Dictionary& names_;
    Definition& report_;
    std::string select_file_;
    size_t last_question_ = 0;  // whose answer is used
    u16 prompt_ = 0;            // being translated
    size_t line_ = 0;
};

std::string counts_again(const Dictionary& names, const std::string& file);  // and what is to be taken

// References in a text that are already between "$": their places, both included.
std::vector<std::pair<size_t, size_t>> references_in(std::string_view text);
bool is_all_of(const std::string& text, size_t from, size_t to);
bool is_given_to_data(const std::string& text, size_t at);
bool is_read_alone(const std::string& text, std::pair<size_t, size_t> place);
bool is_statement(const std::string& text);  // works with DATA in place of a value
bool is_keyword(const std::string& word);    // of a condition, in capitals
u16 typed_day(const std::string& text);       // 12/31/2026
// SUM of 5/100*SUM and of double(1/3)*SUM: what stands before a bracket is a function. Empty: nothing but figures.
std::string value_in(const std::string& text);
std::string usual_mask(bool is_text);        // of a value that has none of its own
extern const std::string quantity_mask;
bool prints_figures(const std::string& mask);
std::string with_data(const std::string& text, const std::string& variable, bool* replaced = nullptr);
