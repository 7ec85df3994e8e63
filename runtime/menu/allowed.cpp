// What whoever is signed in may open.
#include "menu.h"
#include "named_records.h"
#include "paper_rights.h"
#include "plain_text.h"
#include "rec/report.h"

namespace mainmenu
{

// A screen that stands here asks for that right when it starts; any other one is shown to everybody, and says itself
// who may use it.
constexpr struct {
    const char* screen;
    Right right;
} asked[] = {
    {"AR", rights::customers},
    {"AP", rights::vendors},
    {"EMP", rights::employees},
    {"NAME", rights::names},
    {"QUOTE", rights::quotes},
    {"SO", rights::sales_orders},
    {"POS", rights::counter_sales},
    {"SI", rights::sales_invoices},
    {"SALESPICK", {4, 28}},
    {"CUSTNOTES", rights::customer_memos},
    {"CR", rights::receipts},
    {"PO", rights::purchase_orders},
    {"GROWERCONTRACT", rights::purchase_orders},
    {"RFQ", rights::purchase_orders},
    {"BUYPICK", {2, 29}},
    {"PI", rights::purchase_invoices},
    {"VENDNOTES", rights::vendor_memos},
    {"CD", rights::checks},
    {"INVENTORY", rights::items},
    {"IC", rights::stock_entries},
    {"INVJOB", rights::stock_entries},
    {"LOT", rights::parts},
    {"QUALITY", rights::parts},
    {"CROP", rights::crops},
    {"LAND", rights::crops},
    {"APMULTICONTRACT", rights::contracts},
    {"PROCESS", rights::processing},
    {"RECEIVER", rights::processing},
    {"COMPOSE", rights::processing},
    {"SAFRECEIVER", rights::processing},
    {"JOB", rights::jobs},
    {"TIMETICKET", rights::time_tickets},
    {"GL", rights::accounts},
    {"GJ", rights::journal},
    {"FF", rights::accounts},
    {"BUDGET", rights::accounts},
    {"DEFAULTS", rights::installation},
    {"PREFERENCES", rights::installation},
    {"USERS", rights::installation},
};

static bool may_open_screen(const std::string& name)
{
    std::string code = capitals(name);
    std::erase(code, ' ');
    for (const auto& [screen, right] : asked)
        if (code == screen) return may_use(right);
    return true;
}

// A list says in its program whose files it reads: "priv_ok(1L<<2,0,32)"; a form names its documents in place of the 0.
static bool may_run_report(const std::string& name)
{
    const u16 db = gbl->G_dbacc;
    const Record report(rcred(db, record_named(db, rec::dd::k_report, name.c_str())));
    if (!report) return true;
    const std::string program(ctext(fdget(report, rec::report::program, 0)).whole());
    const size_t test = program.find("priv_ok(1L<<");
    int area = 0, function = 0, bits = 0;
    return test == program.npos || std::sscanf(&program[test], "priv_ok(1L<<%d,%d,%d)", &area, &function, &bits) != 3 ||
           may_print(1u << (area & 31), function);
}

bool may_open(const Entry& entry)
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    return entry.opens.starts_with("run ") ? may_run_report(entry.code) : may_open_screen(entry.code);
}

}  // namespace mainmenu
