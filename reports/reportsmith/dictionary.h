// What reports may call the data of a company: its files, their values and the links between them.
#pragma once
#include <memory>
#include "definition.h"
#include "rec/repvar.h"

struct Variable {
    std::string file, file_title, name, expansion, title, mask, description, end_test, hot_spot, hot_screen;
    std::vector<std::string> targets;            // of a link: ways to other files, "JOURNAL OF SI->FULL NAME OF NAME"
    std::vector<std::string> declarations;       // that the expansion needs
    u16 type = 0;                                // rec::repvar::t_
    bool is_multi = false, is_quantity = false;  // a quantity is a text: "10" would stand before "8"

    bool is_relation() const { return type == rec::repvar::t_relation; }
    bool is_day() const { return type == rec::repvar::t_date; }
    bool is_date() const { return mask.find(" /  /") != mask.npos; }  // stored as text or as a day number
    bool tells_day() const { return is_day() || is_date(); }
    bool is_number() const { return is_quantity || (type >= rec::repvar::t_byte && type <= rec::repvar::t_double); }
    u32 implied_decimals() const;
};

class Dictionary
{
public:
    explicit Dictionary(u16 database);
    const Variable* find(const std::string& file, const std::string& name) const;  // null = unknown
    const std::vector<Variable>& of_file(const std::string& file) const;
    std::vector<std::string> files() const;
    std::string title_of(const std::string& file) const;  // "Customers"
    // The links that lead from one file to another, up to the last "->"; the file itself when they are the same.
    std::string path_between(const std::string& from, const std::string& to) const;

private:
    std::map<std::string, std::vector<Variable>> files_;
};

// Read once; again when the company's dictionary has changed.
std::shared_ptr<const Dictionary> dictionary_of(u16 database);

// What the rights of a user leave him when he writes a report.
bool may_write_reports();
bool may_replace_forms();  // what the company's documents are printed with
bool may_report_on(const std::string& file);
std::string not_allowed_on(const std::string& file);
