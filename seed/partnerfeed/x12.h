// Purchase orders of retail partners as they send them: ANSI X12 850, a segment a line. Reading needs no company: what a
// file says is one thing, who is meant by it another.
#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>
#include "types.h"

namespace partnerfeed
{

// Who sends says things in his own way.
enum Rule : u32 {
    no_rule = 0,
    freight_class = 0x1,      // is written into the comment
    ship_to_by_notes = 0x2,   // "QS:" and the ID in the comments of a name
    references_extend = 0x4,  // the order's number
    keeps_package = 0x8,      // what a case holds is not told
    splits_by_store = 0x10,   // lines are for several stores
    names_variety = 0x20,     // on lines, in place of its number
    counts_pounds = 0x40,     // of packages of 50 pounds
    ends_in_zq = 0x80,        // IDs of those who order
};
struct Partner {
    const char *code, *qualifier;  // behind which our number of the seed stands
    u32 rules = no_rule;
};
extern const std::array<Partner, 18> partners;
const Partner* partner_named(std::string_view marker);  // null: the usual rules

struct Segment {
    u32 line = 0;                                   // of the file
    std::vector<std::string> elements;              // the first one names it
    const std::string& operator[](size_t n) const;  // counted from 1; empty where there is none
    bool is(std::string_view id) const { return (*this)[1] == id; }
};

// A transaction of the file: what stands between ST and SE.
struct Transaction {
    u32 sequence = 0, line = 0;  // the line on which it begins
    std::string submitter;       // ID
    const Partner* partner = nullptr;
    bool is_order = false;  // else another kind of message, which nobody here reads
    std::vector<Segment> segments;
    std::string fault;  // why it can't be read; empty = it can
};
std::vector<Transaction> read_x12(std::string_view text);

std::string our_part(const Segment& po1, const Partner* partner);
std::string date_shown(const std::string& date);         // "20140320" becomes 03/20/2014, "140320" 03/20/14
u16 day_of(const std::string& date);                     // 0: it is none
i64 decimal_in(std::string_view text, bool& is_number);  // 4 implied decimals

// Of outside texts only what a record may hold, and a person can read.
std::string readable(std::string_view text);

}  // namespace partnerfeed
