// Lists that people design by chance: columns, conditions, order and sums. What each prints is worked out here once
// more, from the same files written out whole.
#pragma once
#include <random>
#include <string>
#include <vector>

class Lists
{
public:
    Lists(std::string folder, unsigned seed) : folder_(std::move(folder)), dice_(seed) {}
    std::vector<std::string> whole_files();  // lines of a day, like all that follow
    std::vector<std::string> next();
    void compare();  // the last one; throws Miss

private:
    enum class Kind { text, day, amount };
    struct Field {
        const char* name;
        Kind kind;
    };
    struct File {
        const char* name;
        std::vector<Field> fields;
        std::vector<std::vector<std::string>> rows;
    };
    struct Condition {
        size_t field;
        std::string how, value;
        bool is_or;  // what leads to the next one
    };
    using Row = std::vector<std::string>;

    void choose();
    size_t below(size_t end) { return dice_() % end; }
    static std::string value_for_order(Kind kind, const std::string& text);
    bool holds(const Condition& wanted, const Row& row) const;
    bool is_chosen(const Row& row) const;
    std::vector<Row> read(const std::string& name) const;
    std::string data(size_t field) const { return of(*file_, file_->fields[field]); }
    static std::string of(const File& file, const Field& field);
    std::vector<std::string> design(const std::string& name, const std::vector<std::string>& columns) const;
    std::vector<std::string> run(const std::string& name) const;
    std::vector<Row> wanted_rows() const;

    static std::vector<File> all_files();
    std::string folder_;
    std::mt19937 dice_;
    std::vector<File> files_ = all_files();
    File* file_ = nullptr;
    std::vector<size_t> columns_, order_;
    std::vector<Condition> conditions_;
    bool descends_ = false, adds_up_ = false;
    int number_ = 0;
};
