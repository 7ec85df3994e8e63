// The speed of posting, through the real programs on a company of its own: a receipt over ten invoices and an invoice
// of ten lines against one SQLite transaction that writes the same rows, and stations that file as fast as they can.
#include <algorithm>
#include <cstring>
#include <sys/mman.h>
#include "accounting.h"
#include "rec/ar.h"
#include "rec/cr.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/si.h"
#include "rec/item_so.h"
#include "open_invoices.h"
#include "rows.h"

// Compares the speed of filing documents with that of writing their bare rows, and counts how many
// documents several stations file together. main prepares one company with open invoices and
// stock, and the trials work on copies of it. A Paper says which program to run, how to fill its
// screen and which limits hold. A fill function types, then time_filing presses the key and
// measures. rows_of plays the documents once beforehand to learn their rows, which a Floor writes
// again without the programs.
GBL* gbl = KRT_get_global();

namespace
{

constexpr u32 documents = 1000, seconds = 5;

constexpr const char* goods_sold[] = {"HAMMER", "NAILS", "BOLTS", "PAINT"};

void fill_shelves()
{
    for (const char* const number : goods_sold) {
        Record item(rcredl(0, find_text(0, gbl->invix1[1], number)));
        fdput(item, rec::inv::stock_quantity, 1, "100000000000");
        rcwrtd(0, item.release());
    }
    krt_commit();
}

// Counts through a connection of its own, so it sees what has been committed to the company,
// whichever process did it.
u32 on_file(const fs::path& path, int file)
{
    File company(path);
    sqlite3_stmt* count = company.prepare("select count(*) from record where file = ?");
    sqlite3_bind_int(count, 1, file);
    sqlite3_step(count);
    const u32 found = u32(sqlite3_column_int(count, 0));
    sqlite3_finalize(count);
    return found;
}

// ---- Filing

// What is filed, and what a clerk types for it.
struct Paper {
    // program and screen start the Clerk; name and whole are only for the printed figures.
    const char *program, *screen, *name, *whole;
    int file;
    void (*fill)(Clerk&, u32 number);  // ten lines
    // What the stations file in stations_together, and whose rows rows_alone writes.
    void (*fill_short)(Clerk&, u32 number);
    u32 at_least;           // a second, by the stations together
    u32 count = documents;  // that are compared with their rows
};

// Pays the ten invoices that add_invoices made for this number: 3 gives T10030 to T10039. Numbers
// from 1000 on begin again with the first receipt.
void fill_receipt(Clerk& clerk, u32 number)
{
    for (u32 line = 0; line < lines; ++line)
        clerk.type("SI", u16(line + 1), invoice_number(number % documents, line), "si");
}

// It pays one cent of an invoice.
void fill_short_receipt(Clerk& clerk, u32 number)
{
    // The invoices are of 1000 cents or more, so one cent leaves this one open and it can be paid
    // again when the numbers come round.
    clerk.type("SI", 1, invoice_number(number % documents, 0), "si");
    clerk.type("AM", 1, "1", "amount");
}

// Odd numbers sell to SMITH, even ones to SCHOOL. The goods start at a place that moves with the
// number: number 3 with two lines sells PAINT and HAMMER.
void sell(Clerk& clerk, u32 number, u32 count)
{
    clerk.type("NM", 1, number % 2 ? "SMITH" : "SCHOOL", "name");
    for (u32 line = 0; line < count; ++line) {
        clerk.type("QO", u16(line + 1), "1", "quantity");
        clerk.type("IN", u16(line + 1), goods_sold[(number + line) % std::size(goods_sold)], "inventory");
    }
}
void fill_invoice(Clerk& clerk, u32 number) { sell(clerk, number, lines); }
void fill_short_invoice(Clerk& clerk, u32 number) { sell(clerk, number, 2); }

constexpr Paper receipt = {"cashin",      "CR",         "receipt",          "a receipt over ten invoices",
                           rec::cr::file, fill_receipt, fill_short_receipt, 100};
constexpr Paper invoice = {"bloominvoice", "SI",         "invoice",          "an invoice of ten lines",
                           rec::si::file,  fill_invoice, fill_short_invoice, 500};

// The number is not used, so all memos are alike.
void fill_memo(Clerk& clerk, u32)
{
    constexpr u16 long_lines = 200;
    clerk.type("NM", 1, "SMITH", "names");
    for (u16 line = 1; line <= long_lines; ++line) {
        clerk.type("DS", line, "Came late", nullptr);
        clerk.type("AM", line, "1000", "quantity");
    }
}
// No stations file memos, so the rate is 0. The last figure replaces the usual 1000 documents by
// 200, as each has 200 lines.
constexpr Paper memo = {"custnotes", "CUSTNOTES", "memo", "a memo of 200 lines", rec::si::file, fill_memo,
                        fill_memo,   0,           200};

// Times the key press alone. told is emptied first, so that what is printed belongs to this
// document. GC_STAY afterwards means that it was not filed, and the process ends with status 2
// instead of counting a refusal as a quick filing.
double time_filing(Clerk& clerk)
{
    answers.told.clear();
    const auto begin = Clock::now();
    clerk.press("file");
    const double time = ms_since(begin);
    if (!(clerk.workspace()->G_control & GC_STAY)) return time;
    std::printf("A document was not filed:\n%s\n", answers.told.c_str());
    _exit(2);
}

// The result of one station, which lies in memory shared with the process that adds them up.
// longest is in ms.
struct Station {
    u32 filed;
    double longest;
};

void file_for_a_while(const fs::path& company, const Paper& paper, u32 stations, u32 number, Station& station)
{
    open_company(company);
    Clerk clerk(paper.program, paper.screen);
    // The clock is read before a document is begun, so the last one may end after the five seconds
    // and still counts.
    for (const auto begin = Clock::now(); ms_since(begin) < seconds * 1000; ++station.filed) {
        // Gives the stations different numbers: of four, station 1 takes 1, 5, 9 and so on.
        paper.fill_short(clerk, station.filed * stations + number);
        station.longest = std::max(station.longest, time_filing(clerk));
    }
}

// ---- The figures

void record(const fs::path& company, const Paper& paper, void (*fill)(Clerk&, u32))
{
    File file(company);
    open_company(company);
    Clerk clerk(paper.program, paper.screen);
    for (u32 n = 0; n < paper.count; ++n) {
        fill(clerk, n);
        time_filing(clerk);
        krt_end_read();
        // Marks where the document ends, after the program's read has been closed, so that
        // written[n] holds the rows of document n alone.
        file.run(note_end);
    }
}

std::vector<std::vector<Change>> rows_of(const fs::path& start, const Paper& paper, void (*fill)(Clerk&, u32))
{
    return rows_written(start, [&](const fs::path& company) { record(company, paper, fill); });
}

// Plays the documents twice: once to learn their rows, then on a fresh copy for the measure. Both
// copies come from the same start, so the rows fit the floor as they fitted there.
bool against_floor(const fs::path& start, const Paper& paper)
{
    const auto written = rows_of(start, paper, paper.fill);
    // Named after the screen, so receipts, invoices and memos do not meet in one folder.
    const fs::path folder = start.parent_path() / paper.screen, ours = folder / "OURS.APL",
                   floor = folder / "FLOOR.APL";
    fs::create_directories(folder);
    for (const fs::path& copy : {ours, floor}) fs::copy_file(start, copy);
    open_company(ours);
    Clerk clerk(paper.program, paper.screen);
    Floor bare(floor);
    Times filing, alone;
    for (u32 n = 0; n < paper.count; ++n) {
        // Typing is done before the clock starts; only the filing is set against the rows.
        paper.fill(clerk, n);
        filing.take([&] { time_filing(clerk); });
        alone.take([&] { bare.write(written[n]); });
    }
    std::printf("%s (at most 1.3 times its rows):\n", paper.whole);
    // The row count handed on is that of a document from the middle of the run, number 500 of
    // 1000.
    return compare(filing, alone, written[paper.count / 2].size()) <= 1.3;
}

// How many a second as many processes write that know nothing but the rows.
u32 rows_alone(const fs::path& start, const Paper& paper, u32 stations)
{
    const auto written = rows_of(start, paper, paper.fill_short);
    const fs::path floor = start.parent_path() / "BARE.APL";
    fs::copy_file(start, floor, fs::copy_options::overwrite_existing);
    const auto begin = Clock::now();
    std::vector<pid_t> running;
    for (u32 n = 0; n < stations; ++n)
        running.push_back(at_station([&, n] {
            Floor bare(floor);
            // Deals the documents out: of eight processes, number 1 writes 1, 9, 17 and so on, and
            // none is written twice.
            for (size_t i = n; i < written.size(); i += stations) bare.write(written[i]);
        }));
    std::for_each(running.begin(), running.end(), wait_for);
    // Starting the processes is part of the time. 1000 documents in 2000 ms make 500 a second.
    return u32(1000 * double(written.size()) / ms_since(begin));
}

bool stations_together(const fs::path& company, const Paper& paper, u32 stations)
{
    // What a station writes into ordinary memory would stay in its own process, so the results lie
    // in a shared mapping. It begins as zeros, which is where filed and longest have to start.
    auto* all = static_cast<Station*>(
        mmap(nullptr, stations * sizeof(Station), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const u32 before = on_file(company, paper.file);
    std::vector<pid_t> running;
    for (u32 n = 0; n < stations; ++n)
        running.push_back(at_station([&, n] { file_for_a_while(company, paper, stations, n, all[n]); }));
    // The results are complete only when all stations have ended.
    std::for_each(running.begin(), running.end(), wait_for);
    u32 filed = 0;
    double longest = 0;
    for (u32 n = 0; n < stations; ++n) {
        filed += all[n].filed;
        longest = std::max(longest, all[n].longest);
    }
    std::printf("%u stations on one company: %u %ss a second (at least %u), the slowest after %.0f ms\n", stations,
                filed / seconds, paper.name, paper.at_least, longest);
    // The company must have grown by exactly what the stations counted, so a document that was
    // reported as filed and is not there fails the trial, however good the rate.
    const bool all_there = on_file(company, paper.file) == before + filed;
    if (!all_there) std::puts("Some are missing.");
    // The division drops the remainder: 2499 invoices in 5 seconds count as 499 and fall short of
    // 500.
    return all_there && filed / seconds >= paper.at_least;
}

// ---- Orders that become invoices

constexpr u32 orders = 1000;

void add_orders()
{
    namespace so = rec::item_so;
    const std::vector<DMA> customers = names_with(rec::name::customer);
    for (const DMA name : customers) {  // orders of those who may not buy stay in the list
        // Goes from the name through its customer link to the record that holds the limit and the
        // flags.
        const Record role(rcredl(0, rlget(Record(rcred(0, name)), rec::name::customer, 1)));
        fdput(role, rec::ar::credit_limit, 1, "");
        fixput<u16>(role, rec::ar::flags, 0);
        rcwrt(0, role);
    }
    std::vector<DMA> goods;
    for (const char* const number : goods_sold) goods.push_back(find_text(0, gbl->invix1[1], number));
    const DMA income = account_numbered("4000"), receivable = account_numbered("1200");
    for (u32 n = 0; n < orders; ++n) {
        Record order(rcalc(0, so::file));
        fdput(order, so::number, 1, ("Z" + std::to_string(10000 + n)).c_str());
        fixput<u16>(order, so::date, kav_date());
        rlput(order, so::customer, 1, customers[n % customers.size()]);
        rlput(order, so::total_account, 1, receivable);
        fdput(order, so::invoices_left, 1, "-1");
        for (u16 line = 1; line <= lines; ++line) {
            // Ordered and open are equal, so nothing of the order has been delivered yet.
            for (const int field : {so::ordered, so::open}) fdput(order, field, line, "1");
            fdput(order, so::description, line, "Goods");
            fdput(order, so::price_level, line, "A");
            fdput(order, so::unit_price, line, "12500");
            fdput(order, so::taxable, line, "N");
            rlput(order, so::item, line, goods[line % goods.size()]);
            rlput(order, so::line_account, u16(2 * line - 1), income);
        }
        rcwrtd(0, order.release());
    }
    krt_commit();
}

bool orders_to_invoices(const fs::path& company)
{
    open_company(company);
    add_orders();
    Clerk clerk("salespick", "SALESPICK");
    const auto begin = Clock::now();
    clerk.press("select");
    const double selecting = ms_since(begin);
    const auto filing = Clock::now();
    clerk.press("file");
    // In ms for one order: 3000 ms for all 1000 give 3, which is 333 a second and within the limit
    // of 3.33.
    const double each = ms_since(filing) / orders;
    // An empty first SO field after filing is taken as the sign that no order is left.
    const bool all_made = clerk.text("SO").empty();
    std::printf("invoices of %u orders: listed in %.0f ms, %.0f a second (at least 300)%s\n", orders, selecting,
                1000 / each, all_made ? "" : ", some are left");
    return all_made && each <= 1000 / 300.0;
}

// ---- An item that is bought and sold all year

// Bolts have one average cost, whatever bills they came on.
bool busy_item(const fs::path& company)
{
    constexpr u32 moves = 5000, at_first = 100;
    open_company(company);
    Record bolts(rcredl(0, find_text(0, gbl->invix1[1], "BOLTS")));
    fdput(bolts, rec::inv::stock_quantity, 1, "1000000");
    rcwrtd(0, bolts.release());
    krt_commit();
    Clerk bills("billdesk", "PI"), sales("bloominvoice", "SI");
    const auto sell_bolts = [&sales] {
        sales.type("NM", 1, "SMITH", "name");
        sales.type("QO", 1, "9", "quantity");
        sales.type("IN", 1, "BOLTS", "inventory");
        return time_filing(sales);
    };
    // Averages of the first and the last 100 of the 2500 sales, built up by adding a hundredth of
    // each time; the sales between them add nothing.
    double first = 0, last = 0;
    // Each round buys ten and sells nine, so the stock grows by one and sales do not run it down.
    for (u32 n = 0; n < moves / 2; ++n) {
        bills.type("NM", 1, "MILL", "names");
        bills.type("QR", 1, "10", "quantity");
        bills.type("IN", 1, "BOLTS", "inventory");
        // The price goes from 1200 to 1249 and begins again, so the bills keep bringing other
        // costs into the average.
        bills.type("UP", 1, std::to_string(1200 + n % 50), "quantity");
        time_filing(bills);
        // Only the sale is timed; the time of the bill before it is dropped.
        const double time = sell_bolts();
        (n < at_first ? first : last) += n < at_first || n >= moves / 2 - at_first ? time / at_first : 0;
    }
    std::printf("an item of %u moves: a sale is filed in %.2f ms, %.2f at first (at most twice that)\n", moves, last,
                first);
    return last <= first * 2;
}

}  // namespace

int main()
{
    // Lines go out as soon as they end, so little waits in the buffer when other processes are
    // started or _exit is called.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const fs::path folder = folder_with_company("posting"), start = folder / "START.APL";
    wait_for(at_station([&] {
        open_company(start);
        add_invoices(documents);
        fill_shelves();
    }));
    // Empties the write-ahead log into START.APL, because the copies below take only that file.
    File(start).run("pragma wal_checkpoint(truncate)");
    // Trials that change a company get their own copy, so START.APL stays as it was prepared for
    // the comparisons further down.
    for (const char* name : {"SHARED.APL", "ORDERS.APL"}) fs::copy_file(start, folder / name);
    const fs::path shared = folder / "SHARED.APL";
    fs::copy_file(start, folder / "BUSY.APL");
    const bool is_quick = holds([&] { return busy_item(folder / "BUSY.APL"); });
    const bool picks = holds([&] { return orders_to_invoices(folder / "ORDERS.APL"); });
    // Both runs, and the one with invoices after them, use the same company one after another;
    // each counts anew what is on file before it starts.
    const bool few = stations_together(shared, receipt, 4), many = stations_together(shared, receipt, 16);
    const bool sold = stations_together(shared, invoice, 8);
    // Printed for comparison with the rate of the stations; it has no part in the result.
    std::printf("(the rows of such invoices alone, by 8 processes: %u a second)\n", rows_alone(start, invoice, 8));
    const bool pays = holds([&] { return against_floor(start, receipt); });
    const bool sells = holds([&] { return against_floor(start, invoice); });
    const bool gives_back = holds([&] { return against_floor(start, memo); });
    fs::remove_all(folder);
    std::fflush(stdout);
    // Status 0 needs all eight results. They were kept in variables, so one that failed did not
    // stop the later trials.
    _exit(!(is_quick && picks && few && many && sold && pays && sells && gives_back));
}
