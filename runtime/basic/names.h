// What programs call the files, fields and links of a company: its report dictionary.
#pragma once
#include <map>
#include "program.h"

struct Named {
    char place = 0;  // F field, R relation, B fixed value, I index; 0 = unknown
    i32 number = 0;
    u16 width = 0;
    program::Type type = program::t_string;
    bool is_slot = false;   // called by its number
    std::string expansion;  // expression that makes the value; $FIELD$ in it is what the record holds
};

class Names
{
public:
    explicit Names(u16 database);
    u16 file(const std::string& name) const;  // 0 = the company has none
    Named find(const std::string& file, const std::string& name);
    u16 index(const std::string& file, const std::string& name);

private:
    Named read(const std::string& file, const std::string& name, u16 flags) const;
    u16 database_;
    std::shared_ptr<MMD> dictionary_;
    std::map<std::string, Named> known_;
};

// "FIELD n OF f", "INDEX n OF f": the parts around " OF ", without blanks at their ends. False when there is none.
bool split_of(std::string_view text, std::string_view& name, std::string_view& owner);
