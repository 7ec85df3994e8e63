// Documents made at a Desk, where nobody sees the screens: desk COMPANY-FILE FOLDER. The exit code tells whether all
// held. With a day and the file that it has left, what the day types is entered here: both leave the same records.
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <sqlite3.h>
#include <sstream>
#include "../document/desk.h"
#include "books/audit.h"
#include "rec/ee.h"
#include "rec/morph.h"
#include "rec/screen.h"

namespace fs = std::filesystem;
using document::Desk;
GBL* gbl = KRT_get_global();

namespace
{

constexpr bool filed = true, refused = false;
int faults;
std::optional<Audit> audit;  // of the company as it came

void expect(const char* what, Desk& at, bool found, bool wanted, const char* reason = "")
{
    const std::string told = at.why(), wrong = audit->fault();
    if (found == wanted && told.find(reason) != told.npos && wrong.empty()) return;
    std::cout << what << ": " << (found ? "filed" : "refused") << ", told: " << told << wrong << "\n";
    ++faults;
}

bool mark(const char* name)
{
    MMD* const record = rcalc(0, rec::morph::file);
    fdput(record, rec::morph::name, 1, name);
    return rcwrtd(0, record);
}

bool is_marked(const char* name)
{
    for (DMA at = mlfirst(0, rec::morph::file); at; at = mlget(0, at))
        if (ctext(fdget(Record(rcred(0, at)), rec::morph::name, 1)).line() == name) return true;
    return false;
}

void sell(Desk& invoice, const char* customer, const char* item)
{
    invoice.enter(11, 1, customer);
    invoice.enter(31, 1, "1");
    invoice.enter(33, 1, item);
}

void order_and_invoice()
{
    Desk order("SO"), other("SO");
    order.enter(14, 1, "CHAPEL");
    order.enter(9, 1, "7-01");
    other.enter(14, 1, "BLOOMS");  // another one is under way at the same time
    order.enter(42, 1, "8");
    order.enter(38, 1, "ROSE");
    expect("an order", order, order.file(), filed);
    Desk invoice("SI");
    invoice.enter(12, 1, "7-01");
    expect("its invoice", invoice, invoice.file(), filed);
    invoice.enter(9, 1, "7101");
    expect("its end", invoice, invoice.end('D'), filed);
    invoice.enter(12, 1, "7-01");
    invoice.enter(9, 1, "7101");
    expect("it once more", invoice, invoice.file(), filed);
}

void refusals()
{
    Desk invoice("SI");
    sell(invoice, "HOTEL", "ROSE");
    expect("without their order number", invoice, invoice.file([] { return mark("LOST"); }), refused, "purchase order");
    invoice.press(KEY_CLEAR);
    sell(invoice, "CHAPEL", "ROSE");
    invoice.enter(40, 1, "0");
    expect("for nothing", invoice, invoice.file(), refused, "total is zero");
    invoice.agree_to("total is zero");
    expect("as agreed", invoice, invoice.file([] { return mark("KEPT"); }), filed);
    if (is_marked("LOST") || !is_marked("KEPT")) std::cout << "marks go their own way\n", ++faults;
}

void locks()
{
    Desk order("SO"), invoice("SI");
    order.enter(9, 1, "4001");
    order.enter(42, 2, "51");
    invoice.enter(12, 1, "4001");
    expect("an order that somebody holds", invoice, invoice.file(), refused, "locked");
    order.press(KEY_CLEAR);
    expect("changes that nobody gives up", invoice, invoice.file(), refused, "locked");
    order.agree_to("bandon");
    order.press(KEY_CLEAR);
    expect("given up", invoice, invoice.file(), filed);
}

// ---- The same as typed

// "5.50" as it is filed: with the decimals that its prompt implies.
std::string as_filed(const PWS* at, u16 prompt, const std::string& typed)
{
    const u32 action = u32(sbtol(fdget(at->screenMMD, rec::screen::action, prompt)));
    const int decimals = action & PA_DECIMALS_4 ? 4 : action & PA_DECIMALS_2 ? 2 : 0;
    if (!decimals) return typed;
    const size_t point = std::min(typed.find('.'), typed.size());
    std::string behind = typed.substr(std::min(point + 1, typed.size()));
    behind.resize(size_t(decimals), '0');
    return std::to_string(std::atoll((typed.substr(0, point) + behind).c_str()));
}

void enter(Desk& desk, const std::string& label, const std::string& text)
{
    const size_t point = std::min(label.find('.'), label.size());
    const u16 prompt = desk.labelled(label.substr(0, point).c_str());
    const int line = point < label.size() ? std::atoi(label.c_str() + point + 1) : 1;
    desk.enter(prompt, u16(line), as_filed(desk.workspace(), prompt, text).c_str());
}

void play(const char* day)
{
    std::ifstream file(day);
    std::optional<Desk> desk;
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        std::string what, label, text;
        words >> what >> label >> std::ws;
        std::getline(words, text);
        if (what == "open") desk.emplace(label.c_str());
        if (what == "type") enter(*desk, label, text);
        if (what == "key" && !desk->file()) {
            std::cout << line << " is refused: " << desk->why() << "\n";
            ++faults;
        }
        if (what == "close") desk.reset();
    }
}

using Rows = std::vector<std::string>;
Rows rows_of(const char* file, const std::string& query)
{
    Rows rows;
    sqlite3* database = nullptr;
    sqlite3_stmt* statement = nullptr;
    sqlite3_open_v2(file, &database, SQLITE_OPEN_READONLY, nullptr);
    sqlite3_prepare_v2(database, query.c_str(), -1, &statement, nullptr);
    while (sqlite3_step(statement) == SQLITE_ROW)
        rows.emplace_back(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0)));
    sqlite3_finalize(statement);
    sqlite3_close(database);
    return rows;
}

// But for the log of events, which tells the minute.
void compare(const char* typed, const std::string& entered)
{
    const std::string events = std::to_string(rec::ee::file);
    for (const std::string& query :
         {"select address || ' ' || file || ' ' || hex(image) from record where file <> " + events +
              " order by address",
          std::string("select * from (select entry || ' ' || account || ' ' || cents from posting) order by 1")}) {
        const Rows one = rows_of(typed, query), other = rows_of(entered.c_str(), query);
        for (size_t n = 0; n < std::max(one.size(), other.size()); ++n) {
            if (n < one.size() && n < other.size() && one[n] == other[n]) continue;
            std::cout << "typed:   " << (n < one.size() ? one[n] : "")
                      << "\nentered: " << (n < other.size() ? other[n] : "") << "\n";
            ++faults;
        }
    }
}

}  // namespace

int main(int count, char** arguments)
{
    if (count < 3) return 2;
    const fs::path folder = arguments[2];
    fs::remove_all(folder);
    fs::create_directories(folder);
    fs::copy_file(arguments[1], folder / "FLORAL.APL");
    gbl->G_sys_date = kav_date();
    gbl->G_dbapl = krt_open_database(("Z:" + (folder / "FLORAL.APL").string()).c_str(), 1);
    cpn("A", gbl->G_userID, 31);
    set_thread_dbcur(gbl->G_dbapl);
    CreatePWS(nullptr)->G_dbapl = gbl->G_dbapl;
    if (count > 4) {
        play(arguments[3]);
        krt_commit();
        compare(arguments[4], folder / "FLORAL.APL");
        return std::min(faults, 100);
    }
    audit.emplace();
    order_and_invoice();
    refusals();
    locks();
    return faults;
}
