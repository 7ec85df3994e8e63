// The books agree, whatever happens. The real programs run without windows on a company of their own; the exit code
// tells whether all held.
//   books steps|layaways|flowers|till|seed|hay|haybroker COUNT SEED [aloud|each]
//   books chains|lots|trucks COUNT SEED, books lives COUNT SEED [aloud]
//   books corners, books seed_corners, books beginning, books empty
//   books kill TIMES SEED [HOUSE], books clerks HOW_MANY SEED [HOUSE]: seed, hay, haybroker or floral
// tests/on_server.sh build/books ... does the same on a server: each clerk sits at a computer of his own, or with
// KAV_COMPUTERS=2 several share one.
#include <csignal>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sqlite3.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include "accounting.h"
#include "books/corners.h"
#include "books/day.h"
#include "books/cashier.h"
#include "books/histories.h"
#include "books/lives.h"
#include "books/seed_chain.h"
#include "books/seed_day.h"
#include "one_day.h"
#include "../runtime/record/databases.h"
#include "rec/cd.h"
#include "rec/cr.h"
#include "rec/gj.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/item_pi.h"
#include "rec/item_si.h"

namespace fs = std::filesystem;
GBL* gbl = KRT_get_global();
constexpr u16 library = 25;  // whatever company is open beside it
static fs::path folder, company_file;

static int report(const std::string& fault, const std::string& when)
{
    if (fault.empty()) return 0;
    std::cout << when << ":\n" << fault << "\nlast told: " << answers.told << "The company stays in " << folder << "\n";
    return 1;
}

// Balances made anew from the entries are those that were kept.
static std::string books_fault(const Audit& audit, Audit::Numbers numbers = Audit::Numbers::given)
{
    const std::string fault = audit.fault(numbers);
    const Balances before = read_balances();
    txjournal_rebuild(get_thread_dbcur());
    return fault + unlike("rebuilt balance", read_balances().kept, before.kept);
}

// ---- The company

static const bool on_server = std::getenv("KAV_ON_SERVER");

static std::string there(const fs::path& file)
{
    std::string name = file.stem();
    for (char& c : name) c = char(std::tolower(uchar(c)));
    return "server:" + name;
}

static fs::path at_this_computer(const fs::path& file)
{
    const char* const computers = std::getenv("KAV_COMPUTERS");
    const int computer = computers ? getpid() % std::atoi(computers) : getpid();
    const fs::path own = file.parent_path() / std::to_string(computer) / file.filename();
    fs::create_directories(own.parent_path());
    return own;
}

static void open_company(const fs::path& wanted)
{
    gbl->G_sys_date = kav_date();
    fs::path file = wanted;
    if (on_server) {
        const fs::path noted = wanted.parent_path() / "on server";
        std::string why;
        if (!fs::exists(noted) && !books::copy_books(wanted, there(wanted), true, why)) {
            std::cout << why << "\n";
            std::exit(3);
        }
        std::ofstream(noted) << " ";
        file = at_this_computer(wanted);
    }
    u16 company = 0;  // a server that is just starting lets nobody in
    for (u32 tries = 0; !company && tries < (on_server ? 100 : 1); ++tries) {
        if (tries) usleep(100000);
        company = krt_open_database(("Z:" + file.string()).c_str(), 1);
    }
    if (!company) {
        std::cout << krt_open_failure().line() << "\n";
        std::exit(3);
    }
    gbl->G_dbapl = company;
    cpn("CLERK", gbl->G_userID, 31);
    set_thread_dbcur(company);
}

// A hammer and two pounds of nails, or an orchid with two roses, put together when they are asked for.
static void add_kit()
{
    const auto item = [](const char* number) { return find_text(1, gbl->invix1[1], number); };
    Record kit(rcalc(0, rec::inv::file));
    fdput(kit, rec::inv::number, 1, "BOXED");
    fdput(kit, rec::inv::description, 1, "Hammer with nails");
    fixput<u16>(kit, rec::inv::flags, rec::inv::f_no_stock);
    fdput(kit, rec::inv::part_quantity, 1, "10000");
    fdput(kit, rec::inv::part_quantity, 2, "20000");
    rlput(kit, rec::inv::part, 1, item("HAMMER") ? item("HAMMER") : item("ORCHID"));
    rlput(kit, rec::inv::part, 2, item("NAILS") ? item("NAILS") : item("ROSE"));
    rlput(kit, rec::inv::accounts, 1, account_numbered("1300"));
    rcwrtd(0, kit.release());
    krt_commit();
}

// Open invoices of every customer and vendor, some with terms discounts.
static void add_invoices()
{
    add_kit();
    static const char* const terms[] = {"NET 30", "2 % 10 NET 30", "1 % 20 NET 45"};
    const DMA receivable = account_numbered("1200"), payable = account_numbered("2000"),
              income = account_numbered("4000"), expense = account_numbered("6000");
    u32 number = 0;
    for (DMA name = mlfirst(0, rec::name::file); name; name = mlget(0, name)) {
        const Record who(rcred(0, name));
        for (const bool purchase : {false, true}) {
            if (!rlget(who, purchase ? rec::name::vendor : rec::name::customer, 1)) continue;
            for (u32 n = 0; n < 6; ++n, ++number) {
                const i64 cents = 1000 + number * 1237 % 30000;
                Record invoice(rcalc(0, purchase ? rec::item_pi::file : rec::item_si::file));
                fdput(invoice, purchase ? rec::item_pi::number : rec::item_si::number, 1,
                      ("T" + std::to_string(100 + number)).c_str());
                fdput(invoice, purchase ? rec::item_pi::terms : rec::item_si::terms, 1, terms[n % 3]);
                fdput(invoice, purchase ? rec::item_pi::line : rec::item_si::income_line, 1, "1");
                fdput(invoice, purchase ? rec::item_pi::total_line : rec::item_si::total_line, 1, "2");
                TMS_line lines[3]{};
                lines[0] = {purchase ? cents : -cents, GL{{purchase ? expense : income}, 0, 0, 0, 0, 0}};
                lines[1] = {purchase ? -cents : cents, GL{{purchase ? payable : receivable}, 0, 0, 0, 0, 0}};
                lines[2].account.gl = END_OF_MAP;
                TMS map{name,
                        rcwrt(0, invoice),
                        TJ_ORDINARY,
                        u16(kav_date() - n),
                        purchase ? TJ_PURCHASE : TJ_SALES,
                        0,
                        lines,
                        nullptr};
                rlput(invoice, 1, 1, trnfil(1, gbl->tjfile[1], &map));
                rcwrtd(0, invoice.release());
            }
        }
    }
    krt_commit();
}

// Goods put by, some with a deposit: the invoice waits outside the books, the deposit stands on the layaway account.
static void add_layaways()
{
    const DMA receivable = account_numbered("1200"), layaway = account_numbered("2110"),
              income = account_numbered("4000"), cash = account_numbered("1000");
    u32 number = 0;
    for (DMA name = mlfirst(0, rec::name::file); name; name = mlget(0, name)) {
        if (!rlget(Record(rcred(0, name)), rec::name::customer, 1)) continue;
        for (u32 n = 0; n < 8; ++n, ++number) {
            const i64 cents = 1000 + number * 1237 % 20000, deposit = number % 3 ? cents / 4 : 0;
            Record invoice(rcalc(0, rec::item_si::file));
            fdput(invoice, rec::item_si::number, 1, ("Y" + std::to_string(100 + number)).c_str());
            fdput(invoice, rec::item_si::terms, 1, "LAYAWAY");
            fdput(invoice, rec::item_si::income_line, 1, "1");
            fdput(invoice, rec::item_si::total_line, 1, "2");
            if (deposit) fdput(invoice, rec::item_si::cash_line, 1, "3");
            fixput<u16>(invoice, rec::item_si::status, rec::item_si::f_layaway);
            fixput<i64>(invoice, rec::item_si::paid, deposit);
            const DMA address = rcwrt(0, invoice);
            const auto file = [&](u16 flags, std::vector<TMS_line> lines) {
                lines.push_back({0, GL{{END_OF_MAP}, 0, 0, 0, 0, 0}});
                TMS map{name, address, flags, u16(kav_date() - n), TJ_SALES, 0, lines.data(), nullptr};
                rlput(invoice, 1, u16(rllin(invoice, 1) + 1), trnfil(1, gbl->tjfile[1], &map));
            };
            const auto line = [](i64 amount, DMA on) { return TMS_line{amount, GL{{on}, 0, 0, 0, 0, 0}}; };
            std::vector<TMS_line> sale = {line(-cents, income), line(cents - deposit, receivable)};
            if (deposit) sale.push_back(line(deposit, layaway));
            file(TJ_ORDINARY | TJ_OUT_OF_BOOKS, sale);
            if (deposit) file(TJ_ORDINARY | TJ_SECOND, {line(deposit, cash), line(-deposit, layaway)});
            rcwrtd(0, invoice.release());
        }
    }
    krt_commit();
}

static fs::path make_company(const std::string& names = "standard")
{
    const fs::path build = fs::read_symlink("/proc/self/exe").parent_path();
    folder = fs::temp_directory_path() / ("books-" + std::to_string(getpid()));
    fs::remove_all(folder);  // of a failed one that had the same process id
    fs::create_directories(folder);
    if (std::system(("'" + (build / "builder").string() + "' '" + folder.string() + "' " + names).c_str()))
        std::exit(3);
    company_file = folder / (names == "floral"      ? "FLORAL.APL"
                             : names == "seed"      ? "SEED.APL"
                             : names == "hay"       ? "HAY.APL"
                             : names == "haybroker" ? "HAYBROKER.APL"
                                                    : "STANDARD.APL");
    return company_file;
}

// Programs never delete what is there once.
static void take_out(const fs::path& file, int singleton)
{
    sqlite3* database = nullptr;
    const std::string text = "delete from record where address = " + std::to_string(8 * singleton);
    if (sqlite3_open(file.c_str(), &database) || sqlite3_exec(database, text.c_str(), nullptr, nullptr, nullptr))
        std::exit(3);
    sqlite3_close(database);
}

static size_t documents_on_file()
{
    size_t count = 0;
    for (const int file : {rec::cd::file, rec::cr::file, rec::gj::file})
        for (DMA at = mlfirst(0, u16(file)); at; at = mlget(0, at)) ++count;
    return count;
}

// ---- Trials

static int steps(Day::Trade trade, u32 count, u32 seed, const std::string& how)
{
    const bool aloud = how == "aloud", each = how == "each";  // else every hundred steps are looked at together
    open_company(make_company(trade == Day::Trade::flowers ? "floral" : "standard"));
    trade == Day::Trade::layaways ? add_layaways() : add_invoices();
    const Audit audit;
    Histories histories;
    Day day(seed, trade);
    for (u32 n = 1; n <= count; ++n) {
        day.step();
        if (aloud) std::cout << n << " " << day.last() << "\n" << answers.told;
        if (n % 100 && n != count && !aloud && !each) continue;
        if (report(day.fault() + books_fault(audit) + histories.fault(),
                   "after step " + std::to_string(n) + ", " + day.last()))
            return 1;
    }
    std::cout << count << " steps, " << day.filed() << " documents on file: the books agree\n";
    return 0;
}

static int till(u32 count, u32 seed, const std::string& how)
{
    open_company(make_company());
    const Audit audit;
    Cashier day(seed);
    for (u32 n = 1; n <= count; ++n) {
        day.step();
        if (how == "aloud") std::cout << n << " " << day.last() << "\n" << answers.told;
        if (n % 10 && n != count && how.empty()) continue;
        if (report(day.fault() + books_fault(audit), "after step " + std::to_string(n) + ", " + day.last())) return 1;
    }
    std::cout << count << " steps, " << day.filed() << " sales: the drawer and the cards agree with the books\n";
    return 0;
}

// Nothing is wrong where nothing is.
static int empty_books()
{
    folder = fs::temp_directory_path() / ("books-" + std::to_string(getpid()));
    fs::create_directories(folder);
    for (const char* const edition : {"STANDARD", "FLORAL", "SEED", "HAY", "BROKERAGE"}) {
        const fs::path file = folder / (std::string(edition) + ".APL");
        if (!krt_create_database(("Z:" + file.string()).c_str(), edition)) return 1;
        open_company(file);
        const Audit audit;
        if (report(audit.fault(Audit::Numbers::typed), edition)) return 1;
        u16 company = 1;
        dbcls(&company);
    }
    return 0;
}

static int house_by_chance(const std::string& house, u32 count, u32 seed, const std::string& how)
{
    open_company(make_company(house));
    const Audit audit;
    Histories histories;
    SeedDay day(seed, house.c_str());
    for (u32 n = 1; n <= count; ++n) {
        day.step();
        if (how == "aloud") std::cout << n << " " << day.last() << "\n" << answers.told;
        const std::string seen = day.fault();
        audit.watch();
        if (n % 20 && n != count && how.empty() && seen.empty()) continue;
        if (report(seen + books_fault(audit, Audit::Numbers::typed) + histories.fault(),
                   "after step " + std::to_string(n) + ", " + day.last()))
            return 1;
    }
    std::cout << count << " steps, " << day.done() << " of them did something: the books agree\n";
    return 0;
}

// Screens that were closed are freed as time goes by, and no clock ticks here.
static void free_what_was_left()
{
    gbl->time_seconds = gbl->time_seconds + 100;
    CleanupPWS();
}

static int chains(u32 count, u32 seed)
{
    open_company(make_company("seed"));
    const Audit audit;
    for (u32 n = 0; n < count; ++n) {
        free_what_was_left();
        SeedDay day(seed + n);
        const std::string fault = seed_chain(day, seed + n);
        if (report(fault + books_fault(audit, Audit::Numbers::typed), "seed " + std::to_string(seed + n))) return 1;
    }
    std::cout << count << " chains: whatever is corrected back is as it was\n";
    return 0;
}

static int lots(std::string (*trial)(SeedDay&, u32), u32 count, u32 seed)
{
    open_company(make_company("seed"));
    const Audit audit;
    u32 failed = 0;
    for (u32 n = 0; n < count; ++n) {
        free_what_was_left();
        SeedDay day(seed + n);
        const std::string fault = trial(day, seed + n);
        if (!fault.empty()) std::cout << "seed " << seed + n << ": " << fault << "\n", ++failed;
    }
    std::cout << failed << " of " << count << " lots are not as they were\n";
    return failed || report(books_fault(audit, Audit::Numbers::typed), "lots put right");
}

static int lives(u32 count, u32 seed, const std::string& how)
{
    open_company(make_company());
    const Audit audit;
    u32 failed = 0;
    for (u32 n = 0; n < count; ++n) {
        free_what_was_left();
        const std::string fault = life(seed + n, how == "aloud");
        if (!fault.empty()) std::cout << fault, ++failed;
    }
    std::cout << failed << " of " << count << " lives are not as they were\n";
    return failed || report(books_fault(audit), "goods put right");
}

// ---- Clerks at stations of their own

static pid_t start_station(const std::string& work, u32 count, u32 seed, const std::string& house)
{
    const pid_t station = fork();
    if (station) return station;
    const std::string program = fs::read_symlink("/proc/self/exe");
    execl(program.c_str(), "books", work.c_str(), std::to_string(count).c_str(), std::to_string(seed).c_str(),
          company_file.c_str(), house.c_str(), nullptr);
    _exit(127);
}

// Whatever comes to a clerk's mind, also with what the others have filed.
static bool work_on(auto& day, u32 count, bool may_be_refused)
{
    // Who gives a paid sale to another customer changes its receipts, too, and who changes one of them the sale: they wait
    // for each other, until one of them is told. Nobody here keeps an invoice for himself, so that is rare.
    constexpr u32 most_refused = 2;
    u32 refused = 0;
    for (u32 n = 0; n < count; ++n) {
        day.step();
        if (may_be_refused || answers.told.find("locked. Nothing was filed") == std::string::npos) continue;
        std::cout << day.last() << ":\n" << answers.told;
        if (++refused > most_refused) return false;
    }
    return true;
}

static bool work_on(u32 count, u32 seed, const std::string& house)
{
    const bool may_be_refused = house == "seed";  // orders there wait for lots, and lots for orders
    const auto join = [&](auto day) {
        day.join();
        return work_on(day, count, may_be_refused);
    };
    if (house == "floral") return join(Day(seed, Day::Trade::flowers));
    return house.empty() ? join(Day(seed)) : join(SeedDay(seed, house.c_str()));
}

// Two at each station, since people keep several screens open.
static int work(u32 count, u32 seed, const std::string& house)
{
    bool well = false;
    std::thread second([&] {
        set_thread_dbcur(1);
        well = work_on(count, seed + 1000, house);
        close_database();
    });
    const bool first = work_on(count, seed, house);
    second.join();
    return !(first && well);
}

// All pay the same invoice, one piece after the other.
static int pay(u32 count)
{
    Clerk clerk("cashin", "CR");
    for (u32 filed = 0, refused = 0; filed < count;) {
        clerk.press("clear");
        clerk.type("NM", 1, "SMITH", "cashin_name");
        clerk.type("SI", 1, "7002", "si");
        clerk.type("AM", 1, "1", "amount");
        answers.told.clear();
        clerk.press("file");
        if (!(clerk.workspace()->G_control & GC_STAY)) {
            ++filed;
        } else if (++refused == 20 * count) {
            std::cout << "a receipt is not filed:\n" << answers.told;
            return 1;
        }
    }
    return 0;
}

static Audit::Numbers open_for_all(const std::string& house)
{
    open_company(make_company(house.empty() ? "standard" : house));
    if (!house.empty() && house != "floral") return Audit::Numbers::typed;
    add_invoices();
    return Audit::Numbers::without_gaps;
}

static int kill_stations(u32 times, std::mt19937& random, const std::string& house)
{
    const Audit::Numbers numbers = open_for_all(house);
    const Audit audit;
    const auto last_written = [] {
        if (on_server) krt_end_read(), documents_on_file();
        return fs::last_write_time((on_server ? at_this_computer(company_file) : company_file).string() + "-wal");
    };
    for (u32 n = 1; n <= times; ++n) {
        krt_end_read();
        const auto before = last_written();
        const pid_t station = start_station("work", 1000000, random(), house);
        for (u32 ms = 0; last_written() == before && ms < 10000; ++ms) usleep(1000);
        usleep(random() % 50000);
        ::kill(station, SIGKILL);
        waitpid(station, nullptr, 0);
        if (on_server) usleep(300000);  // what it had sent may land a moment later
        if (report(books_fault(audit, numbers), "after kill " + std::to_string(n))) return 1;
    }
    std::cout << "killed " << times << " times, " << documents_on_file() << " documents on file: the books agree\n";
    u16 company = 1;
    dbcls(&company);
    return 0;
}

static std::string ended_badly(const std::vector<pid_t>& stations)
{
    constexpr u32 longest_ms = 300'000;  // a slow machine needs a minute and more
    std::string fault;
    u32 ms = 0;
    for (const pid_t station : stations) {
        int state = 0;
        for (; !waitpid(station, &state, WNOHANG); usleep(1000))
            if (++ms > longest_ms) ::kill(station, SIGKILL);
        if (WIFSIGNALED(state) && WTERMSIG(state) == SIGKILL)
            fault += "a clerk waited too long\n";
        else if (state)
            fault += "a clerk was turned away, or his program broke down\n";
    }
    return fault;
}

// What the copies have become is what a new one is.
static std::string unlike_server(const fs::path& file)
{
    if (!on_server) return "";
    krt_end_read();
    documents_on_file();  // whoever reads has the news
    const std::string fresh = file.string() + ".new";
    std::string fault;
    if (!books::copy_books(there(file), fresh, true, fault)) return "no copy: " + fault + "\n";
    for (const auto& copy : fs::recursive_directory_iterator(file.parent_path())) {
        if (copy.path().filename() != file.filename() || copy.path() == file) continue;
        if (copy.path() != at_this_computer(file)) continue;  // others are behind until somebody reads there
        sqlite3* both = nullptr;
        sqlite3_open_v2(copy.path().c_str(), &both, SQLITE_OPEN_READWRITE, nullptr);
        sqlite3_db_config(both, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        sqlite3_exec(both, ("attach '" + fresh + "' as new").c_str(), nullptr, nullptr, nullptr);
        for (const std::string table : {"record", "posting", "balance where cents <> 0", "stretch where cents <> 0"}) {
            const std::string sql =
                "select (select count(*) from (select * from main." + table + " except select * from new." + table +
                ")) + (select count(*) from (select * from new." + table + " except select * from main." + table + "))";
            sqlite3_stmt* rows = nullptr;
            sqlite3_prepare_v2(both, sql.c_str(), -1, &rows, nullptr);
            const int count = sqlite3_step(rows) == SQLITE_ROW ? sqlite3_column_int(rows, 0) : -1;
            if (count) fault += std::to_string(count) + " rows of the copy differ from the server's: " + table + "\n";
            sqlite3_finalize(rows);
        }
        sqlite3_close(both);
    }
    return fault;
}

static int pay_together(u32 stations, const Audit& audit)
{
    constexpr u32 payments = 50;
    const auto paid = [] {
        i64 all = 0;
        for (const auto& invoice : payments_on_file()) all += invoice.second;
        return all;
    };
    const size_t documents = documents_on_file();
    const i64 before = paid();
    std::vector<pid_t> running;
    for (u32 n = 0; n < stations; ++n) running.push_back(start_station("pay", payments, n, ""));
    std::string fault = ended_badly(running);
    krt_end_read();
    if (documents_on_file() != documents + stations * payments) fault += "receipts are missing\n";
    if (paid() != before + stations * payments) fault += "payments are missing\n";
    return report(fault + books_fault(audit, Audit::Numbers::without_gaps), "one invoice paid by all");
}

static int together(u32 stations, u32 seed, const std::string& house)
{
    constexpr u32 steps = 200;
    const Audit::Numbers numbers = open_for_all(house);
    const Audit audit;
    if (house.empty() && pay_together(stations, audit)) return 1;
    std::vector<pid_t> running;
    for (u32 n = 0; n < stations; ++n) running.push_back(start_station("work", steps, seed + n, house));
    std::string fault = ended_badly(running);
    krt_end_read();
    fault += unlike_server(company_file);
    if (report(fault + books_fault(audit, numbers), "everybody at everything")) return 1;
    std::cout << stations << " clerks, " << documents_on_file() << " documents on file: the books agree\n";
    return 0;
}

int main(int argc, char** argv)
{
    keep_one_day(KAV_TEST_DAY);
    const std::string trial = argc > 1 ? argv[1] : "";
    const u32 count = argc > 2 ? u32(std::atoi(argv[2])) : 0, seed = argc > 3 ? u32(std::atoi(argv[3])) : 1;
    const std::string fourth = argc > 4 ? argv[4] : "";
    int failed = 2;
    if (trial == "steps") failed = steps(Day::Trade::everything, count, seed, fourth);
    if (trial == "layaways") failed = steps(Day::Trade::layaways, count, seed, fourth);
    if (trial == "flowers") failed = steps(Day::Trade::flowers, count, seed, fourth);
    if (trial == "empty") failed = empty_books();
    if (trial == "seed" || trial == "hay" || trial == "haybroker") failed = house_by_chance(trial, count, seed, fourth);
    if (trial == "chains") failed = chains(count, seed);
    if (trial == "lots") failed = lots(seed_lot, count, seed);
    if (trial == "shared") failed = lots(seed_shared, count, seed);
    if (trial == "trucks") failed = lots(seed_trucks, count, seed);
    if (trial == "lives") failed = lives(count, seed, fourth);
    if (trial == "till") failed = till(count, seed, fourth);
    if (trial == "corners") {
        open_company(make_company());
        const Audit audit;
        const std::string faults = corners() + background();
        failed = report(faults + books_fault(audit), "rare things");
    }
    if (trial == "seed_corners") {
        open_company(make_company("seed"));
        const Audit audit;
        const std::string faults = seed_corners();
        failed = report(faults + books_fault(audit, Audit::Numbers::typed), "rare things of a seed house");
    }
    if (trial == "beginning") {
        const fs::path company = make_company("standard library"), installation = folder / "LIBRARY.APL";
        take_out(company, rec::one::company);
        take_out(installation, rec::one::users);
        open_company(company);
        krt_open_database(("Z:" + installation.string()).c_str(), library);
        const std::string settings = first_settings();
        failed = report(settings + renamed_user(), "a new company");
    }
    if (trial == "kill") {
        std::mt19937 random(seed);
        constexpr u32 at_once = 20;  // then a new company, since checking a large one takes long
        failed = 0;
        for (u32 n = 0; n < count && !failed; n += at_once)
            failed = kill_stations(std::min(at_once, count - n), random, fourth);
    }
    if (trial == "clerks") failed = together(count, seed, fourth);
    if ((trial == "work" || trial == "pay") && argc > 4) {
        open_company(fourth);
        failed = trial == "pay" ? pay(count) : work(count, seed, argc > 5 ? argv[5] : "");
    }
    std::cout.flush();
    if (!failed && !folder.empty()) fs::remove_all(folder);
    _exit(failed);  // nothing waits for threads of the system
}
