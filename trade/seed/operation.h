// What a process does to seed. The plant writes it in codes, "1,K": here they are read once, for the document and for
// each of its lines, and all rules ask these members.
#pragma once
#include <array>
#include <string>
#include <string_view>
#include "host.h"

#pragma GCC visibility push(default)
namespace seed
{

struct Operation {
    // What is done
    bool cleans = false, coats = false, cuts = false, grades = false, dumps = false, receives = false,
         relocates = false, repacks = false, samples = false, sizes = false, returns = false, cleans_again = false,
         adjusts = false, revalues = false, in_process = false, conditions = false, treats = false, is_other = false,
         labels = false, develops = false, ships = false, primes = false, goes_out = false;
    bool is_hidden = false;                 // a cross: only some may see it
    bool composes = false, blends = false;  // on screens of their own
    bool is_organic = false;
    // How it is counted
    bool only_commits = false;        // a line: its seed is promised, and stays
    bool posts_nothing = false;       // values are kept as words
    bool has_cost_all_same = false;   // although the document posts nothing
    bool stays = false;               // only the worth changes: the seed is in stock already
    bool spreads = false;             // what went in is shared out: over all that comes out, or over such lines
    bool takes_no_cost = false;       // a line that gets none of it
    bool leaves_contracts = false;    // nothing is received on them
    std::array<bool, 12> elements{};  // of the cost; the first one takes all of a line

    static Operation read(std::string_view codes);
    static Operation of(MMD* process);
    static Operation on_made(MMD* process, u16 line);  // what the codes of one that came out say, without its process
    Operation on_line(std::string_view codes) const;   // with those of a line

    bool keeps_lines() const;  // each line comes out of the one beside it, not of all
    bool shares_all() const { return spreads || composes || blends; }  // what went in, over all that comes out
    // its: the codes of a line alone.
    bool gives_share(const Operation& its) const { return (shares_all() || its.spreads) && !its.leaves_value(); }
    bool makes_history() const { return receives || blends; }
    bool makes_seed() const;    // something comes out, or all of it is lost; so where nobody says what is done
    bool keeps_weight() const;  // as much comes out as goes in
    int element() const;        // -1: none is named
    bool leaves_value() const { return takes_no_cost || posts_nothing; }  // of what went in: the other lines get it
    std::string described() const;                                        // "Clean,Treat"
    bool operator==(const Operation&) const = default;
};

bool has_code(std::string_view codes, std::string_view code);
std::string with_code(std::string_view codes, std::string_view code);  // once
std::string unknown_code(std::string_view codes);                      // the first one that does nothing here
const char* line_code(std::string_view codes);                         // with which a new line of such a process begins

}  // namespace seed
#pragma GCC visibility pop
