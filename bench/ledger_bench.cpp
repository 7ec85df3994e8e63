// The screens of a company of 100,000 customers and 1,000,000 journal entries, as a clerk meets them: from the key to
// the painted screen. The company is made once and kept in the build folder.
#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include "../runtime/menu/menu.h"
#include "accounting.h"
#include "get.h"
#include "keyentry.h"
#include "rec/ar.h"
#include "rec/ff.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/screen.h"
#include "rec/item_si.h"

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

namespace
{

constexpr u32 customers = 100'000, entries = 1'000'000, busy_entries = 2'000;
constexpr u16 company = 1;
const char* const words[] = {"Harbor", "Valley", "Cedar",  "Summit",  "Prairie", "Golden", "River",   "Stone",
                             "Willow", "Canyon", "Meadow", "Orchard", "Bridge",  "Copper", "Juniper", "Falcon"};
const char* const trades[] = {"Hardware", "Nursery", "Feed", "Bakery", "Paper", "Tools", "Florist", "Transport"};

fs::path build_folder()
{
    const char* given = std::getenv("KAV_BUILD");
    return given && *given ? given : "build";
}
const fs::path folder = fs::absolute(build_folder() / "large"), grown = folder / "grown";

std::string id_of(u32 number)
{
    char id[21];
    std::snprintf(id, sizeof id, "C%07u", number);
    return id;
}

DMA add_customer(u32 number)
{
    const std::string word = words[number % 16], trade = trades[number / 16 % 8];
    Record name(rcalc(company, rec::name::file)), customer(rcalc(company, rec::ar::file));
    fdput(name, rec::name::id, 1, id_of(number).c_str());
    fdput(name, rec::name::full_name, 1, (word + " " + trade + " " + std::to_string(number)).c_str());
    fdput(name, rec::name::search_names, 1, (word + trade + std::to_string(number)).c_str());
    fdput(name, rec::name::address, 1, (std::to_string(number % 900 + 1) + " Main Street").c_str());
    fdput(name, rec::name::city, 1, "Fresno");
    fdput(name, rec::name::state, 1, "CA");
    fdput(name, rec::name::postal_code, 1, std::to_string(90000 + number % 6000).c_str());
    fixput<u16>(name, rec::name::flags, rec::name::f_customer);
    const DMA address = rcwrt(company, name);
    fdput(customer, rec::ar::search_names, 0, fdget(name, rec::name::search_names, 0));
    fdput(customer, rec::ar::terms, 1, "NET 30");
    rlput(customer, rec::ar::name, 1, address);
    rlput(name, rec::name::customer, 1, rcwrtd(company, customer.release()));
    rcwrtd(company, name.release());
    return address;
}

DMA account(const char* number)
{
    for (DMA at = mlfirst(company, rec::gl::file); at; at = mlget(company, at))
        if (!cmpb(fdget(Record(rcred(company, at)), rec::gl::number, 1), number)) return at;
    return 0;
}

void add_invoice(u32 number, DMA customer, DMA receivable, DMA income)
{
    const i64 cents = 1000 + number * 37 % 90000;
    Record invoice(rcalc(company, rec::item_si::file));
    fdput(invoice, rec::item_si::number, 1, std::to_string(1'000'000 + number).c_str());
    fdput(invoice, rec::item_si::terms, 1, "NET 30");
    fdput(invoice, rec::item_si::income_line, 1, "1");
    fdput(invoice, rec::item_si::total_line, 1, "2");
    TMS_line lines[3]{};
    lines[0] = {-cents, GL{income, 0, 0, 0, 0, 0}};
    lines[1] = {cents, GL{receivable, 0, 0, 0, 0, 0}};
    lines[2].account.gl = END_OF_MAP;
    const u16 day = u16(kav_date() - number * 700ull / entries);
    TMS map{customer, rcwrt(company, invoice), TJ_ORDINARY, day, TJ_SALES, 0, lines, nullptr};
    rlput(invoice, rec::item_si::journal, 1, trnfil(company, KRT_get_global()->tjfile[company], &map));
    rcwrtd(company, invoice.release());
}

void grow()
{
    set_thread_dbcur(company);
    std::puts("Filing 100,000 customers and 1,000,000 invoices ...");
    std::vector<DMA> names;
    for (u32 n = 0; n < customers; ++n) {
        names.push_back(add_customer(n));
        if (n % 2000 == 1999) krt_commit();
    }
    const DMA receivable = account("1200"), income = account("4000");
    for (u32 n = 0; n < entries; ++n) {
        const bool busy = n % (entries / busy_entries) == 0;  // one customer buys every day
        add_invoice(n, names[busy ? 500 : n * 7919ull % customers], receivable, income);
        if (n % 2000 == 1999) krt_commit();
    }
    krt_commit();
    std::ofstream(grown) << "whole";
}

// ---- The clerk

PWS* waiting_screen(const char* name)  // for keys
{
    for (PWS* pws = KRT_get_global()->firstPWS; pws; pws = pws->nextPWS)
        if (pws->in_wait && !std::strcmp(reinterpret_cast<char*>(pws->ScreenName), name)) return pws;
    return nullptr;
}

PWS* screen_named(const char* name)
{
    for (int i = 0; i < 20'000; ++i, Sleep(1))
        if (PWS* const pws = waiting_screen(name)) return pws;
    std::printf("no screen %s\n", name);
    std::fflush(stdout);
    _exit(1);
}

u16 prompt_of(PWS* pws, const char* label)
{
    const u16 last = fdlin(pws->screenMMD, rec::screen::label);
    for (u16 n = 1; n <= last; ++n)
        if (!cmpb(fdget(pws->screenMMD, rec::screen::label, n), label)) return n;
    return 0;
}

std::string shown(PWS* pws, const char* label, u16 line = 1)
{
    return reinterpret_cast<const char*>(fdget(pws->screenRCD, prompt_of(pws, label), line));
}

void type(const std::string& text)
{
    for (char c : text) pf_test_key(uchar(c), 0);
}

// Milliseconds from the key until what is looked for stands there and the screen waits again.
double time_key(u32 key, u32 bits, const std::function<bool()>& holds)
{
    const auto begin = Clock::now();
    pf_test_key(key, bits);
    while (!holds())
        if (Clock::now() - begin > std::chrono::seconds(10)) return 1e9;
    return std::chrono::duration<double, std::milli>(Clock::now() - begin).count();
}

// A list is as high as its rows, so a full page has text on the last one.
bool shows_page(const PWS* list)
{
    const prompt_c* const rows = list && list->app_handle ? list->pmtrec[1] : nullptr;
    if (!rows || rows->lines < 5) return false;
    const pcoord& box = rows->value_box;
    const RECT last_row{box.x, box.y + box.d * (rows->lines - 1) / rows->lines, box.x + box.w, box.y + box.d};
    char text[200] = {};
    return pf_test_text_in(list->app_handle, &last_row, text, sizeof text) && *text;
}

bool all_fast = true;
void tell(const char* what, std::vector<double> times, double limit)
{
    std::sort(times.begin(), times.end());
    const double middle = times[times.size() / 2];
    std::printf("%-44s %8.3f ms  (at most %g)%s\n", what, middle, limit, middle > limit ? "  TOO SLOW" : "");
    all_fast &= middle <= limit;
}

void must(bool holds, const char* what)
{
    if (!holds) std::printf("not so: %s\n", what);
    all_fast &= holds;
}

void close_list(const PWS* screen)
{
    pf_test_key(KEY_ESC, 0);
    const auto stands = [&] { return screen->childPWS && screen->childPWS->app_handle; };
    for (int i = 0; i < 10'000 && stands(); ++i) Sleep(1);
    must(!stands(), "the list has closed");
}

u32 megabytes_in_use()
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmRSS:")) return u32(std::atoi(line.c_str() + 6) / 1024);
    return 0;
}

Clock::time_point started, first_screen;

void measure()
{
    tell("from the start to the first screen",
         {std::chrono::duration<double, std::milli>(first_screen - started).count()}, 1000);
    std::vector<double> by_id, by_name, list, history;
    set_thread_dbcur(company);
    for (const bool by_search_name : {false, true}) {
        std::vector<double> found;
        for (u32 n = 3; n < customers; n += customers / 200) {
            uchar key[64]{};
            keytext(by_search_name ? words[n % 16] : id_of(n).c_str(), key, by_search_name ? 10 : 20);
            MMD* index = by_search_name ? KRT_get_global()->nameix2[company] : KRT_get_global()->nameix1[company];
            const auto begin = Clock::now();
            const Record name(rcred(company, ixbest(company, index, key)));
            found.push_back(std::chrono::duration<double, std::milli>(Clock::now() - begin).count());
        }
        tell(by_search_name ? "the record behind the beginning of a name" : "the record behind an ID", found, 1);
    }
    const DMA receivable = account("1200");
    std::vector<double> balance;
    for (u16 days = 0; days < 20; ++days) {
        const auto begin = Clock::now();
        krt_balance_on(company, receivable, u16(kav_date() - days));
        balance.push_back(std::chrono::duration<double, std::milli>(Clock::now() - begin).count());
    }
    tell("the balance on a day, of 1,000,000 postings", balance, 5);
    const auto make_statement =
        reinterpret_cast<i16 (*)(DMA, u16, ctext, ctext)>(krt_find("ledgerreports", "statement"));
    std::vector<double> statements;
    for (DMA form = mlfirst(company, rec::ff::file); form; form = mlget(company, form)) {
        const auto begin = Clock::now();
        make_statement(form, kav_date(), "", "");
        statements.push_back(std::chrono::duration<double, std::milli>(Clock::now() - begin).count());
    }
    tell("a statement of all accounts, this year and last", statements, 1000);
    std::vector<double> year;
    for (u16 back = 0; back < 20; ++back) {
        const auto begin = Clock::now();
        for (u16 month = 1; month <= 12; ++month)
            krt_balance_on(company, receivable, u16(kav_date() - back - month * 30));
        year.push_back(std::chrono::duration<double, std::milli>(Clock::now() - begin).count());
    }
    tell("the balances of the twelve months before", year, 50);
    krt_commit();

    PWS* ledger = screen_named("AR");
    const auto wait_for = [&](const std::function<bool()>& holds) {
        for (int i = 0; i < 10'000 && !(holds() && ledger->in_wait); ++i) Sleep(1);
    };
    const auto clear = [&] {
        pf_test_key(KEY_F6, 0);
        wait_for([&] { return shown(ledger, "NM").empty(); });
    };
    for (u32 n = 11; n < customers; n += customers / 50) {
        clear();
        type(id_of(n));
        Sleep(20);
        by_id.push_back(time_key(KEY_ENTER, 0, [&] { return ledger->in_wait && !shown(ledger, "NM").empty(); }));
    }
    tell("an ID, to its customer on the screen", by_id, 16);

    for (u32 n = 11; n < customers; n += customers / 20) {
        clear();
        const u16 name = prompt_of(ledger, "NM");
        while (ledger->G_prompt != name) {
            pf_test_key(KEY_DOWN, 0);
            Sleep(20);
        }
        type(std::string(words[n % 16]) + " " + trades[n / 16 % 8] + " " + std::to_string(n));
        Sleep(20);
        by_name.push_back(
            time_key(KEY_F6 + KEY_SHIFT, 0, [&] { return ledger->in_wait && shown(ledger, "ID") == id_of(n); }));
    }
    tell("a name, looked for among all customers", by_name, 50);

    for (int n = 0; n < 10; ++n) {
        clear();
        list.push_back(time_key(KEY_F5 + KEY_SHIFT, 0, [&] { return shows_page(ledger->childPWS); }));
        Sleep(100);
        close_list(ledger);
    }
    tell("the list of customers, to its first page", list, 50);

    for (int n = 0; n < 10; ++n) {
        clear();
        type(id_of(500));
        pf_test_key(KEY_ENTER, 0);
        wait_for([&] { return !shown(ledger, "NM").empty(); });
        for (u16 next = 2; next < 5; ++next) {
            pf_test_key(KEY_CTRL_LEFT + 8, 0);
            wait_for([&] { return ledger->G_sc_page == next; });
        }
        Sleep(20);
        history.push_back(
            time_key(KEY_CTRL_LEFT + 8, 0, [&] { return ledger->in_wait && !shown(ledger, "AM").empty(); }));
    }
    pf_test_shot((folder / "history.png").c_str());
    tell("the history of a customer with 2,000 invoices", history, 200);
    const u32 memory = megabytes_in_use();
    std::printf("%-44s %4u MB\n", "memory after all that", memory);
    must(memory <= 150, "at most 150 MB");
}

void measure_opening()
{
    std::vector<double> opening;
    for (int n = 0; n < 20; ++n) {
        pf_test_key(KEY_ESC, 0);
        for (int i = 0; i < 10'000 && waiting_screen("AR"); ++i) Sleep(1);
        Sleep(100);
        const auto begin = Clock::now();
        menu_open("AR");
        while (!waiting_screen("AR") && Clock::now() - begin < std::chrono::seconds(10)) {}
        opening.push_back(std::chrono::duration<double, std::milli>(Clock::now() - begin).count());
    }
    tell("the customers' screen, from the menu", opening, 16);
}

// A receipt from the customer with 2,000 open invoices.
void measure_receipts()
{
    std::vector<double> list;
    PWS* receipt = screen_named("CR");
    const auto go_to = [&](const char* label) {
        const u16 prompt = prompt_of(receipt, label);
        for (int i = 0; i < 50 && receipt->G_prompt != prompt; ++i, Sleep(20)) pf_test_key(KEY_DOWN, 0);
    };
    go_to("NM");
    std::vector<double> words_found;
    for (int n = 0; n < 10; ++n) {
        type(trades[n % 8]);
        Sleep(20);
        words_found.push_back(time_key(KEY_ENTER, 0, [&] { return shows_page(receipt->childPWS); }));
        close_list(receipt);
        const auto is_asked = [&] {
            return receipt->G_8control & GC8_QUESTION_WAITS && pf_test_waits(receipt->event_handle[0]);
        };
        for (int i = 0; i < 10'000 && !is_asked(); ++i) Sleep(1);
        pf_test_key('N', 0);  // no name is added
        for (int i = 0; i < 10'000 && (receipt->G_8control & GC8_QUESTION_WAITS || !receipt->in_wait); ++i) Sleep(1);
        pf_test_key(KEY_HOME, 0);
        pf_test_key(KEY_SHIFT_LEFT + 6, 0);
    }
    tell("names by their second word, to the first page", words_found, 50);
    type(id_of(500));
    pf_test_key(KEY_ENTER, 0);
    for (int i = 0; i < 10'000 && shown(receipt, "OO").empty(); ++i) Sleep(1);
    for (int n = 0; n < 10; ++n) {
        go_to("SI");
        Sleep(20);
        list.push_back(time_key('*', 0, [&] { return shows_page(receipt->childPWS); }));
        if (!n) pf_test_shot((folder / "invoices.png").c_str());
        close_list(receipt);
    }
    tell("a customer's open invoices, to the first page", list, 50);
}

}  // namespace

int main(int count, char** arguments)
{
    const fs::path made = fs::absolute(build_folder() / "company");
    if (!fs::exists(grown)) {
        if (!fs::exists(made / "STANDARD.APL"))
            return std::fputs("play a day first: it builds the companies\n", stderr), 1;
        fs::remove_all(folder);
        fs::create_directories(folder);
        for (const char* file : {"LIBRARY.APL", "STANDARD.APL"}) fs::copy_file(made / file, folder / file);
    }
    std::ofstream(folder / "kavren.ini") << "[drives]\nC = " << folder.string()
                                         << "\n[databases]\n25 = C:\\LIBRARY.APL\n1 = C:\\STANDARD.APL\n";
    setenv("KAV_HEADLESS", "1", 1);
    setenv("KAV_SCRIPT", (folder / "begin").c_str(), 1);
    setenv("KAV_SETTINGS", (folder / "kavren.ini").c_str(), 1);
    setenv("KAV_OUT", folder.c_str(), 1);
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    struct Work {
        const char* screen;
        void (*run)();
    };
    std::vector<Work> all{{"AR", measure}, {"AR", measure_opening}, {"CR", measure_receipts}};
    if (!fs::exists(grown)) all.insert(all.begin(), {"AR", grow});
    bool well = true;
    for (const Work& work : all) {
        std::ofstream(folder / "begin") << "settled 9000\ntext A\nkey 13\nkey 13\nsettled 9000\nopen " << work.screen
                                        << "\n";
        started = Clock::now();
        const pid_t system = fork();
        if (!system) {
            std::thread clerk([&work] {
                screen_named(work.screen);
                first_screen = Clock::now();
                Sleep(500);  // until its window is in front
                work.run();
                std::fflush(stdout);
                _exit(!all_fast);
            });
            return krt_host_start(count, arguments);
        }
        int state = 0;
        waitpid(system, &state, 0);
        well &= state == 0;
    }
    return !well;
}
