// Screens that list many varieties: PRICES, DISCOUNTS, PLANNED. Nothing is kept of the list itself.
#pragma once
#include "varietybook.h"

namespace varietybook
{

// Columns of a list, from the one that names the variety to the last.
struct Sheet {
    u16 first, last;

    struct Row {
        DMA variety = 0;
        std::vector<std::string> texts;
    };
    std::vector<Row> rows() const;
    void put(const std::vector<Row>& rows) const;
    size_t place(u16 column) const { return size_t(column - first); }
};

// Conditions as people type them: "OATS AND !WINTER OR BARLEY".
class Condition
{
public:
    explicit Condition(ctext typed);
    template <class Holds>  // whether one word holds
    bool met(Holds holds) const
    {
        if (terms_.empty()) return true;
        return std::any_of(terms_.begin(), terms_.end(), [&](const std::vector<Word>& all) {
            return std::all_of(all.begin(), all.end(), [&](const Word& w) { return holds(w.text) != w.is_excluded; });
        });
    }

private:
    struct Word {
        std::string text;
        bool is_excluded;
    };
    std::vector<std::vector<Word>> terms_;
};

VarietybookStatic& block_of(PWS* pws);  // on any screen
bool is_screen(const char* name);       // as its name begins
bool may_change_varieties();            // else told
void mark_changed();                    // what was typed is another text
void leave_unless_changed();
bool user_leaves_changes(PWS* pws);  // what was typed here, when there is any

// All of them are written in one piece. change answers why one stays as it is, "" when it was changed; those that other
// users hold are named, too. Answers the rows that stay on the list; all of them when nothing could be written.
std::vector<Sheet::Row> change_all(const std::vector<Sheet::Row>& rows,
                                   const std::function<std::string(MMD* variety, Sheet::Row& row)>& change);

void select_varieties();
void sort_prices();
void recalculate();
void file_prices();

void start_planned();
void fill_planned();
void file_planned();
void enter_planned_variety();
void sort_planned();

void enter_line_account();
void enter_fee_table();
void enter_line_variety();

}  // namespace varietybook
