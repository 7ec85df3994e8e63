// The companies of a combined statement, each in a database of its own.
#include <algorithm>
#include "ledgerreports.h"

namespace statements
{

namespace
{

// Opens the database behind each company of a statement and turns a choice of companies into their
// numbers. Companies count from 1 along the lines of the company list; without a list there is
// one, held in the statement's own database.
constexpr int file_name = 1, password = 2;  // fields of the list, a line for each company
constexpr std::string_view this_company = "(THIS COMPANY)";

}  // namespace

u16 companies(const finance_struct& fs) { return fs.company_list ? fs.company_count : u16(1); }

// Returns 0 for a line marked with "!" or a database that cannot be opened, and then leaves
// current_company as it was.
u16 open_company(finance_struct& fs, u16 company)
{
    u16 database = fs.database;
    if (fs.company_list) {
        const std::string path = text_in(fs.company_list, file_name, company, 79);
        if (path.starts_with('!')) return 0;
        if (path == this_company) {
            krt_pws()->G_dbapl = database = 1;
        } else if (!(database = open_database(path.c_str(), text_in(fs.company_list, password, company, 39).c_str()))) {
            return 0;
        }
    }
    fs.current_company = company;
    return database;
}

std::vector<u16> chosen_companies(const finance_struct& fs, std::string_view choice, bool* all)
{
    if (all) *all = false;
    if (!fs.company_list) return {1};
    std::vector<u16> chosen;
    // An empty choice still gives one empty part and so means all companies. With three in the
    // list, "3,1,9" gives 3 and 1 in that order and drops 9.
    for (const std::string& part : parts_of(without_blanks(std::string(choice)), ','))
        if (part.empty() || part == "*") {
            if (all) *all = true;
            for (u16 company = 1; company <= fs.company_count; ++company) chosen.push_back(company);
        } else if (const i32 company = sbtol(part.c_str()); company > 0 && company <= fs.company_count) {
            chosen.push_back(u16(company));
        }
    return chosen;
}

}  // namespace statements
