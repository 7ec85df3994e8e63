// Documents made at a Desk, where nobody sees the screens: desk COMPANY-FILE FOLDER. The exit code tells whether all
// held.
#include <filesystem>
#include <iostream>
#include <optional>
#include "../document/desk.h"
#include "books/audit.h"
#include "rec/morph.h"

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

void mark(const char* name)
{
    MMD* const record = rcalc(0, rec::morph::file);
    fdput(record, rec::morph::name, 1, name);
    rcwrtd(0, record);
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
    expect("without their order number", invoice, invoice.file([] { mark("LOST"); }), refused, "purchase order");
    invoice.press(KEY_CLEAR);
    sell(invoice, "CHAPEL", "ROSE");
    invoice.enter(40, 1, "0");
    expect("for nothing", invoice, invoice.file(), refused, "total is zero");
    invoice.agree_to("total is zero");
    expect("as agreed", invoice, invoice.file([] { mark("KEPT"); }), filed);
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
    audit.emplace();
    order_and_invoice();
    refusals();
    locks();
    return faults;
}
