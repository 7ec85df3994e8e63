// Rare cases of posting, each with its figures.
#include "corners.h"
#include <array>
#include "accounting.h"
#include "audit.h"
#include "stock.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/gj.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/printers.h"
#include "rec/item_pi.h"
#include "rec/rates.h"
#include "rec/item_si.h"
#include "rec/tj.h"
#include "rec/users.h"

namespace
{

// same() and told() add to it and go on, so that one run reports each case that differs.
// first_settings() and renamed_user() empty it first; corners() does not.
std::string faults;

void same(const std::string& what, const std::string& found, const std::string& wanted)
{
    if (found != wanted) faults += what + ":\n  found  " + found + "\n  wanted " + wanted + "\n";
}

void told(const std::string& what, const std::string& part)
{
    // Finds the words anywhere in answers.told. It must therefore be emptied before the key in
    // question, as file() does, or an older message would pass for the new one.
    if (answers.told.find(part) == std::string::npos)
        faults += what + ": \"" + part + "\" was not told, but\n" + answers.told;
}

std::string date(int day)
{
    // The buffer is local, but the std::string is made from it before the function returns, so
    // nothing points into it afterwards.
    uchar text[12];
    return reinterpret_cast<const char*>(stodt2000(u16(day), text));
}

// ---- The company

void set_company(int field, int line, const std::string& text)
{
    MMD* const company = rconel(1, rec::one::company);
    fdput(company, field, u16(line ? line : fdlin(company, field) + 1), text.c_str());
    rcwrtd(1, company);
    krt_commit();
}

void set_period(int first, int last)  // 0 = no limit
{
    set_company(rec::company::values, rec::company::l_period_start, first ? date(first) : "");
    set_company(rec::company::values, rec::company::l_period_end, last ? date(last) : "");
}

DMA name_called(const char* id)
{
    // Walks through the whole name file until the ID is equal, for which cmpb gives 0. An unknown
    // ID gives 0 as its address.
    for (DMA at = mlfirst(1, rec::name::file); at; at = mlget(1, at))
        if (!cmpb(fdget(Record(rcred(1, at)), rec::name::id, 1), id)) return at;
    return 0;
}

using Lines = std::vector<std::pair<const char*, i64>>;

// An invoice over these lines; a purchase's last one is freight when it is marked so.
void add_invoice(bool purchase, const char* number, const char* name, const Lines& lines, bool has_freight = false)
{
    // The invoice does not hold amounts of its own here. Its fields hold line numbers of the
    // journal entry, and the entry holds accounts and cents.
    const int own = purchase ? rec::item_pi::line : rec::item_si::income_line;
    Record invoice(rcalc(1, purchase ? rec::item_pi::file : rec::item_si::file));
    fdput(invoice, purchase ? rec::item_pi::number : rec::item_si::number, 1, number);
    fdput(invoice, purchase ? rec::item_pi::terms : rec::item_si::terms, 1, "NET 30");
    std::vector<TMS_line> map;
    i64 total = 0;
    const auto add = [&](const char* account, i64 cents) {
        // Appends a line to the entry and answers its number, counted from 1. The pointer into
        // map.back() is used at once, because the next push_back may move the whole vector.
        map.push_back({cents, {}});
        defaccount(account, &map.back().account);
        return std::to_string(map.size());
    };
    for (const auto& [account, cents] : lines) {
        const std::string at = add(account, cents);
        const bool freight = has_freight && map.size() == lines.size();
        fdput(invoice, freight ? rec::item_pi::freight_line : own, u16(freight ? 1 : map.size()), at.c_str());
        total += cents;
    }
    // The total takes the opposite sign, so that the entry adds up to 0: 6000 and 4000 on F1 give
    // -10000 on 2000.
    fdput(invoice, purchase ? rec::item_pi::total_line : rec::item_si::total_line, 1,
          add(purchase ? "2000" : "1200", -total).c_str());
    // Closes the map and must be the last thing appended: map.data() is taken right after it, and
    // a later push_back could leave that pointer behind.
    map.push_back({0, GL{{END_OF_MAP}, 0, 0, 0, 0, 0}});
    TMS entry{name_called(name),
              rcwrt(1, invoice),
              TJ_ORDINARY,
              u16(gbl->G_sys_date - 3),
              purchase ? TJ_PURCHASE : TJ_SALES,
              0,
              map.data(),
              nullptr};
    // Entry and invoice point to each other. So the invoice is written once to get an address for
    // the entry, then the entry, and then the invoice again with the address that trnfil()
    // answers.
    rlput(invoice, 1, 1, trnfil(1, gbl->tjfile[1], &entry));
    rcwrtd(1, invoice.release());
    krt_commit();
}

// ---- What is on file

MMD* filed(const Clerk& at, const std::string& number)
{
    // Ends the read under way before the lookup, so that what a key has just filed is found.
    // Callers put the answer into a Record, and it may be null.
    krt_end_read();
    return rcred(1, find_text(1, at.index(), number.c_str()));
}

// "6000.10:5000 1000:-5000"
std::string posted(const Clerk& at, const std::string& number, u16 which = 1)
{
    // Without a document the answer is "not filed", which cases of refusal wait for. A document
    // without an entry gives "" instead.
    const Record document(filed(at, number)), entry(document ? rcred(1, rlget(document, 1, which)) : nullptr);
    std::string text = document ? "" : "not filed";
    for (u16 line = 1; entry && line <= fdlin(entry, rec::tj::amount); ++line) {
        GL account{};
        uchar name[101];
        trnaccount(entry, line, &account, name, 100, nullptr, 0);
        text += (line > 1 ? " " : "") + std::string(reinterpret_cast<char*>(name)) + ":" +
                line_of(entry, rec::tj::amount, line);
    }
    return text;
}

// ---- Paying

struct Paid {
    const char *invoice = "", *amount = "", *account = "", *discount = "";
};

std::string file(Clerk& at)  // answers its number
{
    // The number is read before the key, which may clear the screen. Emptying answers.told lets a
    // following told() see just the messages of this filing.
    const std::string number = at.text("NO");
    answers.told.clear();
    at.press("file");
    return number;
}

void fill(Clerk& at, const char* name, const std::vector<Paid>& lines)
{
    // Tells a check from a receipt by whether the screen has a PI prompt; columns and functions
    // are chosen by that.
    const bool check = at.prompt("PI");
    at.press("clear");
    at.type("NM", 1, name, check ? "name" : "cashin_name");
    for (u16 line = 1; const Paid& paid : lines) {
        // The invoice goes first because it brings its own amount with it, as F2 shows, which is
        // paid in full without one. An amount typed afterwards replaces it: 5000 of the 10000 on
        // F1.
        if (*paid.invoice) at.type(check ? "PI" : "SI", line, paid.invoice, check ? "pi" : "si");
        if (*paid.amount) at.type("AM", line, paid.amount, "amount");
        if (*paid.account) at.type("IA", line, paid.account, "account");
        if (*paid.discount) at.type("DA", line, paid.discount, "amount");
        ++line;
    }
}

// ---- Closed months

void closed_months()
{
    const int today = gbl->G_sys_date;
    const auto write = [](Clerk& at, int day) {
        fill(at, "MILL", {{"", "1000", "6000"}});
        at.type("DT", 1, date(day), "date");
        return file(at);
    };
    const std::string rent = "6000:1000 1000:-1000";
    Clerk everything("cashout", "CD");
    // Filed while no period is set, since later the same date would be refused. It serves as the
    // old check below.
    const std::string old = write(everything, today - 20);
    set_period(today - 5, today + 5);
    gbl->G_environment |= ENV_STRICT_PERIODS;
    Clerk clerk("cashout", "CD");
    // Both ends belong to the period: 5 days before and after today are filed, 6 days are refused.
    for (const auto& [day, allowed] : {std::pair{-6, false}, {-5, true}, {5, true}, {6, false}}) {
        const std::string number = write(clerk, today + day);
        if (!allowed) told("a check outside", "Document date is outside current period");
        same("a check " + std::to_string(day) + " days from today", posted(clerk, number),
             allowed ? rent : "not filed");
    }

    // what was filed before can't be brought into the open month, nor made void by a date that was only typed
    clerk.show(old);
    clerk.type("DT", 1, date(today), "date");
    file(clerk);
    told("an old check", "Original document date is outside current period");
    clerk.show(old);
    clerk.type("DT", 1, date(today), "date");
    // The typed date lies in the open month, but the one on file does not, and that one must
    // decide. Status 0 below shows that the check was left alone.
    answers.told.clear();
    clerk.press("delet");
    told("an old check made void", "Date is outside current period");
    same("an old check made void", std::to_string(fixget<u16>(Record(filed(clerk, old)), rec::cd::status)), "0");

    // a date that was looked for is not that of the next check
    clerk.press("clear");
    // Taken from a cleared screen before the search, so that the comparison holds whatever date
    // the program proposes.
    const std::string of_the_next = clerk.text("DT");
    cpn(date(today - 20).c_str(), clerk.workspace()->G_kout, 20);
    clerk.press("date", KEY_F6 + KEY_SHIFT);
    clerk.press("clear");
    same("the date after a search", clerk.text("DT"), of_the_next);

    // journal entries are kept to a period only when it has a beginning
    Clerk journal("journalbook", "GJ");
    journal.type("AC", 1, "6000", "account");
    journal.type("DR", 1, "1000", "amount");
    journal.type("AC", 2, "1000", "account");
    // The date of the entry itself is not touched; RE alone lies outside and is enough to keep it
    // from being filed. Emptied, it lets the same lines through.
    journal.type("RE", 1, date(today - 20), "date");
    same("turned around in a closed month", posted(journal, file(journal)), "not filed");
    journal.type("RE", 1, "", "date");
    const std::string entry = file(journal);
    // Now the period has an end but no beginning. The entry lies behind that end and can still be
    // made void, which status 1 shows.
    set_period(0, today - 1);
    journal.show(entry);
    journal.press("delet");
    same("an entry behind the period", std::to_string(fixget<u16>(Record(filed(journal, entry)), rec::gj::status)),
         "1");
    set_period(today - 5, today + 5);

    gbl->G_modules[0] |= MOD0_PERIODS_RELAXED;
    same("relaxed periods", posted(clerk, write(clerk, today - 6)), rent);
    // The flags and the period are shared by the whole process. Left standing, they would refuse
    // dates in the cases that follow.
    gbl->G_modules[0] &= ~MOD0_PERIODS_RELAXED;
    gbl->G_environment &= ~ENV_STRICT_PERIODS;
    set_period(0, 0);
}

// ---- Funds: the cash of each is kept apart

void funds()
{
    set_company(rec::company::settings, 0, "FUND ACCOUNTING=yes");
    add_invoice(true, "F1", "MILL", {{"6000.10", 6000}, {"6000.20", 4000}});
    // The freight of F2 has no fund, so its 1000 is shared like the rest, 600 and 400, which makes
    // 6600 and 4400. That of F3 is charged to .30 and stays there.
    add_invoice(true, "F2", "MILL", {{"6000.10", 6000}, {"6000.20", 4000}, {"5100", 1000}}, true);
    add_invoice(true, "F3", "MILL", {{"6000.10", 6000}, {"6000.20", 4000}, {"5100.30", 1000}}, true);
    add_invoice(false, "F4", "SMITH", {{"4000.20", -6000}, {"4000.30", -4000}});
    Clerk checks("cashout", "CD"), receipts("cashin", "CR");
    // Each text begins with the plain posting; then each fund gets its share, and the plain
    // accounts give up the same sums. F1 was 6000 to 4000, so of 5000 paid with 100 discount .10
    // bears 3000 of the debt, 60 of the discount and 2940 of the cash, and .20 bears 2000, 40 and
    // 1960. In the first case the 500 without a fund stays in 1000: 10500 is paid, but 10000 is
    // moved.
    const struct {
        bool check;
        std::vector<Paid> lines;
        const char* posted;
    } cases[] = {
        {true,
         {{"", "6000", "6000.10"}, {"", "4000", "6000.20"}, {"", "500", "6000"}},
         "6000.10:6000 6000.20:4000 6000:500 1000:-10500 1000.10:-6000 1000.20:-4000 1000:10000"},
        {true,
         {{"", "6000", "6000.10", "100"}},
         "6000.10:6000 5200:-100 1000:-5900 1000.10:-5900 5200.10:-100 1000:5900 5200:100"},
        {true,
         {{"F1", "5000", "", "100"}},
         "2000:5000 5200:-100 1000:-4900 1000.10:-2940 2000.10:3000 1000.20:-1960 2000.20:2000 5200.10:-60 "
         "5200.20:-40 1000:4900 2000:-5000 5200:100"},
        {true,
         {{"F2"}},
         "2000:11000 1000:-11000 1000.10:-6600 2000.10:6600 1000.20:-4400 2000.20:4400 1000:11000 2000:-11000"},
        {true,
         {{"F3"}},
         "2000:11000 1000:-11000 1000.10:-6000 2000.10:6000 1000.20:-4000 2000.20:4000 1000.30:-1000 2000.30:1000 "
         "1000:11000 2000:-11000"},
        {false,
         {{"F4", "5000", "", "100"}},
         "1200:-5000 4100:100 1000:4900 1000.20:2940 1200.20:-3000 1000.30:1960 1200.30:-2000 4100.20:60 4100.30:40 "
         "1000:-4900 1200:5000 4100:-100"},
    };
    for (const auto& c : cases) {
        Clerk& at = c.check ? checks : receipts;
        fill(at, c.check ? "MILL" : "SMITH", c.lines);
        same("funds", posted(at, file(at)), c.posted);
    }
    // 60.00 and 40.00 of two funds, with 8.25 on what is taxed: each is owed its own, and nothing once it is paid.
    Clerk sales("bloominvoice", "SI");
    sales.press("clear");
    sales.type("NM", 1, "SMITH", "name");
    for (u16 line = 1;
         const auto& [cents, account, tax] : {std::tuple{"6000", "4000.20", "Y"}, {"4000", "4000.30", "N"}}) {
        sales.type("DS", line, "Work", "quantity");
        sales.type("AM", line, cents, "quantity");
        sales.type("AC", line, account, "account");
        // The line number rises in the last of the four calls, so that the cells before it go to
        // the same line.
        sales.type("TX", line++, tax, "quantity");
    }
    // 2200 takes the tax, 495 on the 6000 marked Y. Fund .20 is therefore owed 6495 and .30 its
    // bare 4000, together 10495.
    sales.type("TC", 1, "2200", "account");
    const std::string number = file(sales);
    same(
        "funds on an invoice", posted(sales, number),
        "4000.20:-6000 4000.30:-4000 2200:-495 1200:10495 2200.20:-495 1200.20:6495 1200.30:4000 2200:495 1200:-10495");
    // Paid holds bare pointers, so number must live until fill() has typed it.
    fill(receipts, "SMITH", {{number.c_str()}});
    same("funds of an invoice that is paid", posted(receipts, file(receipts)),
         "1200:-10495 1000:10495 1000.20:6495 1200.20:-6495 1000.30:4000 1200.30:-4000 1000:-10495 1200:10495");
    set_company(rec::company::settings, 0, "FUND ACCOUNTING=N");
}

// ---- A job and centers typed for a whole check stay with all it posts when it is filed again

void whole_check()
{
    Clerk clerk("cashout", "CD");
    fill(clerk, "MILL", {{"", "10000", "6000", "200"}});
    // Typed once, it must reach each account of the check: 6000, the discount in 5200 and the cash
    // in 1000. 10000 less 200 leaves 9800.
    clerk.type("PC", 1, ".10+J100", "account");
    const std::string number = file(clerk), wanted = "6000.10+J100:10000 5200.10+J100:-200 1000.10+J100:-9800";
    same("a check for a job", posted(clerk, number), wanted);
    clerk.show(number);
    clerk.type("MM", 1, "By mail", nullptr);
    file(clerk);
    same("the check filed again", posted(clerk, number), wanted);
}

// ---- Two vendors who number their bills alike

void same_number()
{
    // Both bills are called B1. For ALLIN the screen must find his own 2000 and not the 1000 of
    // MILL; it is negative because the firm owes it to him.
    add_invoice(true, "B1", "MILL", {{"6000", 1000}});
    add_invoice(true, "B1", "ALLIN", {{"6000", 2000}});
    Clerk receipts("cashin", "CR");
    fill(receipts, "ALLIN", {{"B1"}});
    same("a customer's own bill", receipts.text("AM"), "-2000");
}

// ---- Goods put by: what was paid for them leaves the profit center that took it

void layaway_of_a_branch()
{
    Clerk receipts("cashin", "CR");
    fill(receipts, "SMITH", {{"7006"}});
    receipts.type("PC", 1, "10", "account");
    // The 7000 comes into center 10 and leaves 2110.10 again in the same entry. The other 3000
    // stands in 2110 without a center, and both together take 10000 off 1200.
    same("the last of a layaway", posted(receipts, file(receipts)),
         "2110.10:-7000 1000.10:7000 2110:3000 1200:-3000 2110.10:7000 1200:-7000");
}

// ---- Checks that come again

void standing_checks()
{
    // A day that a month lacks becomes its last one, but is not forgotten: 31 gives February 29
    // and then March 31, and the yearly 29 returns in 2032. Without a day, M counts 30 days, from
    // January 31 to March 2. B steps by 14 days.
    const struct {
        const char *interval, *day, *first, *next;
    } cases[] = {
        {"M", "31", "01312028", "02292028 03312028 04302028 05312028"},
        {"M", "", "01012027", "01312027 03022027 04012027 05012027"},
        {"M", "5", "01202027", "02052027 03052027 04052027 05052027"},
        {"Q", "1", "01012027", "04012027 07012027 10012027 01012028"},
        {"Y", "1", "07012027", "07012028 07012029 07012030 07012031"},
        {"Y", "29", "02292028", "02282029 02282030 02282031 02292032"},
        {"B", "", "12242027", "01072028 01212028 02042028 02182028"},
    };
    const u16 today = gbl->G_sys_date;
    Clerk clerk("cashout", "CD");
    const auto end = [&](const std::string& number) {
        clerk.show(number);
        answers.ending = 'D';
        clerk.press("delet");
    };
    // The standing check called RENT goes first, so that the recurring key does not bring it in
    // place of the check of the case. Each case deletes its own for the same reason.
    end("RENT");
    for (const auto& c : cases) {
        fill(clerk, "MILL", {{"", "1000", "6000"}});
        clerk.type("DT", 1, c.first, "date");
        clerk.type("IV", 1, c.interval, nullptr);
        clerk.type("DY", 1, c.day, nullptr);
        const std::string original = file(clerk);
        std::string next;
        for (u16 last = dttos(c.first); next.size() < std::string_view(c.next).size();
             last = dttos(clerk.text("DT").c_str())) {
            // The clock is set 400 days behind the last date, more than the longest interval of
            // 366 days, so that the next check is due.
            gbl->G_sys_date = u16(last + 400);
            clerk.press("clear");
            clerk.press("recurring");
            next += (next.empty() ? "" : " ") + clerk.text("DT");
            const std::string number = file(clerk);
            // Shown again because the loop reads DT from the screen to learn the date from which
            // the next round counts.
            clerk.show(number);
        }
        same(std::string("every ") + c.interval + " on " + c.day, next, c.next);
        end(original);
    }
    gbl->G_sys_date = today;
}

// ---- A screen in euros of 1.25: the books stay in dollars, to the cent

void other_currency()
{
    MMD* const rates = rconel(1, rec::one::rates);
    fdput(rates, rec::rates::name, 0,
          "DOLLAR\xFF"
          "EURO");
    fdput(rates, rec::rates::rates, 2, "01012020=1.25");
    rcwrtd(1, rates);
    krt_commit();
    add_invoice(true, "E1", "MILL", {{"6000", 10001}, {"5100", 1000}}, true);
    add_invoice(false, "E2", "SMITH", {{"4000", -10008}});
    Clerk checks("cashout", "CD"), receipts("cashin", "CR");
    for (Clerk* at : {&checks, &receipts}) {
        cpn("EURO", at->workspace()->G_CurrentCurrency, 19);
        at->workspace()->G_6control |= GC6_FOREIGN_CURRENCY;
    }
    const auto amounts = [](const Clerk& at) { return at.text("AM") + " " + at.text("DA") + " " + at.text("NA"); };
    fill(checks, "MILL", {{"E1"}});
    checks.type("DP", 1, "20000", "amount");  // not on the freight
    // 11001 / 1.25 is 8800.8 and becomes 8801. The discount is 2 percent of the goods alone, 8001,
    // which gives 160; with the freight it would be 176.
    same("an invoice of 110.01", amounts(checks), "8801 160 8641");
    const std::string check = file(checks);
    // 8801 euro cents times 1.25 would be 11001.25; the books must keep the 11001 of the invoice.
    // The discount is 200, and the cash is what remains.
    same("a check in euros", posted(checks, check), "2000:11001 5200:-200 1000:-10801");
    checks.show(check);
    same("the check again", amounts(checks), "8801 160 8641");

    fill(receipts, "SMITH", {});
    receipts.type("RA", 1, "8000", "amount");
    receipts.type("SI", 2, "E2", "si");  // six cents short
    // 10008 / 1.25 is 8006.4, so 8006 is owed and 8000 comes in. The missing 6 are a discount,
    // posted as 8 so that 10000 and 8 make up the whole 10008.
    same("80.00 for an invoice of 100.08", amounts(receipts), "8006 6 8000");
    same("a receipt in euros", posted(receipts, file(receipts)), "1200:-10008 4100:8 1000:10000");
}

// ---- Goods that come and go: what is taken back was never there, and a corrected word moves nothing

void goods()
{
    const Keep ending(answers.ending);
    Clerk check("cashout", "CD"), stores("journalbook", "IC"), jobs("journalbook", "INVJOB");
    // Quantities and prices have four decimals, amounts two: 30000 at 70000 is 3 hammers at 7.00,
    // or 2100. The last column is a part of stock_lines() that must be there once the document is
    // filed.
    const struct {
        const char* what;
        Clerk& at;
        const char *column, *quantity, *item, *amount, *stands;
    } cases[] = {
        {"bolts bought dearly", check, "QU", "10000000", "BOLTS", "20000", "BOLTS 10000000@1600 BOLTS 10000000@1600"},
        {"hammers returned", check, "QU", "-200000", "HAMMER", "-12000", "HAMMER 300000@65000"},
        {"hammers bought", stores, "QU", "30000", "HAMMER", "2100", "HAMMER 30000@70000"},
        {"hammers issued", stores, "QO", "200000", "HAMMER", "", "HAMMER 300000@65000"},
        {"hammers for a job", jobs, "QO", "20000", "HAMMER", "", "HAMMER 180000@60000"},
    };
    // Differences between the stock and its account. There must be none at the start, and each
    // step below is compared with this state.
    const std::map<DMA, i64> opening = stock_without_account();
    same("the stock and its account", std::to_string(opening.size()), "0");
    for (const auto& c : cases) {
        const std::string before = stock_lines();
        c.at.press("clear");
        const bool pays = &c.at == &check;
        if (pays) c.at.type("NM", 1, "MILL", "name");
        c.at.type(c.column, 1, c.quantity, pays ? nullptr : "amount");
        c.at.type("IN", 1, c.item, pays ? "inv" : "inventory");
        if (*c.amount) c.at.type(pays ? "AM" : "DR", 1, c.amount, "amount");
        if (&c.at != &stores) c.at.type(pays ? "IA" : "AC", 1, pays ? "1300" : "1300+J100", "account");
        if (&c.at == &stores) c.at.type("AC", 2, "5900", "account");
        const std::string number = file(c.at), filed = stock_lines(), name = c.what;
        // The stock holds other goods too, so the wanted text is sought within it. Where it is
        // missing the two differ for certain, and same() serves to report them.
        if (filed.find(c.stands) == filed.npos) same(name, filed, c.stands);
        const auto agrees = [&] {
            faults += unlike((name + ": the stock's account").c_str(), stock_without_account(), opening);
        };
        agrees();
        c.at.show(number);
        c.at.type("DS", 1, "Other words", pays ? "did_it_change" : "amount");
        file(c.at);
        same(name + ", other words", stock_lines(), filed);
        // V gives the goods back, U takes them again and D removes the document for good, so it
        // has to come last. It also leaves the stock as the next case expects it. Here ending is
        // the answer to give and hides the Keep of that name.
        for (const auto& [ending, stands] : {std::pair{'V', &before}, {'U', &filed}, {'D', &before}}) {
            c.at.show(number);
            answers.ending = ending;
            c.at.press("delet");
            same(name + ", " + ending, stock_lines(), *stands);
            agrees();
        }
    }
}

void turn_counting(const char* number)  // whether somebody counts them
{
    // Flips the flag instead of setting it, so calls must come in pairs; an odd one would leave
    // the item uncounted for the cases that follow.
    Record item(rcredl(1, find_text(1, gbl->invix1[1], number)));
    fixput<u16>(item, rec::inv::flags, u16(fixget<u16>(item, rec::inv::flags) ^ rec::inv::f_no_stock));
    rcwrtd(1, item.release());
    krt_commit();
}

// Hammers are no longer counted when the account of some that came into stock is corrected: these leave it all the same.
void goods_no_longer_counted()
{
    Clerk check("cashout", "CD"), bill("billdesk", "PI"), memo("vendnotes", "VENDNOTES");
    const std::map<DMA, i64> opening = stock_without_account();
    const std::string before = stock_lines();
    const auto agrees = [&](const char* what) { faults += unlike(what, stock_without_account(), opening); };
    const auto buy = [](Clerk& at) {
        const bool pays = at.prompt("IA");
        at.press("clear");
        at.type("NM", 1, "MILL", pays ? "name" : "names");
        // Both mean four hammers at 6.00: the check takes the quantity with four decimals and the
        // sum of 2400, the bill a plain 4 and the price.
        at.type(pays ? "QU" : "QO", 1, pays ? "40000" : "4", pays ? nullptr : "quantity");
        at.type("IN", 1, "HAMMER", pays ? "inv" : "inventory");
        at.type(pays ? "AM" : "UP", 1, pays ? "2400" : "60000", pays ? "amount" : "quantity");
        return file(at);
    };
    for (Clerk* const at : {&check, &bill}) {
        const std::string number = buy(*at);
        agrees("hammers in stock");
        turn_counting("HAMMER");
        at->show(number);
        at->type(at == &check ? "IA" : "AC", 1, "5900", "account");
        file(*at);
        // Counting is turned on again before the stock is read, so that the comparison with before
        // is made in the same state.
        turn_counting("HAMMER");
        same("hammers for use", stock_lines(), before);
        agrees("hammers for use");
    }
    const std::string number = buy(bill), filled = stock_lines();
    turn_counting("HAMMER");
    memo.press("clear");
    memo.type("DC", 1, "CREDIT", "c_d_flag");
    memo.type("NM", 1, "MILL", "names");
    memo.type("TO", 1, number, "credit_invoice");
    memo.type("AC", 1, "5900", "account");
    file(memo);
    turn_counting("HAMMER");
    // Unlike in the loop above, the hammers stay. The memo credits 5900 and not the stock, so both
    // stock and account must be as after the purchase.
    same("hammers credited as costs", stock_lines(), filled);
    agrees("hammers credited as costs");
}

// Hammers that a job gives back and takes again, after the cheaper ones have left, cost what the others do. That nobody
// counts them any more changes nothing.
void goods_taken_again()
{
    const Keep ending(answers.ending);
    Clerk stores("journalbook", "IC"), jobs("journalbook", "INVJOB");
    const auto issue = [](Clerk& at, const char* quantity, u16 line, const char* account) {
        at.press("clear");
        at.type("QO", 1, quantity, "amount");
        at.type("IN", 1, "HAMMER", "inventory");
        at.type("AC", line, account, "account");
        return file(at);
    };
    const auto end = [](Clerk& at, const std::string& number, char how) {
        at.show(number);
        answers.ending = how;
        at.press("delet");
    };
    const std::string before = stock_lines(), issued = issue(jobs, "20000", 1, "1300+J100");
    end(jobs, issued, 'V');
    // Takes the 20 hammers at 6.00, the cheaper ones, so that the job finds only those at 6.50
    // when it takes its two again.
    const std::string left = issue(stores, "200000", 2, "5900");
    for (const bool are_counted : {true, false}) {
        if (!are_counted) turn_counting("HAMMER");
        end(jobs, issued, 'U');
        if (!are_counted) turn_counting("HAMMER");
        // Two hammers cost 1300 now instead of 1200. The lines for the job keep their 1200, and
        // the 100 more goes from 1300 to 5000.
        same(are_counted ? "hammers taken again" : "hammers taken again, no longer counted", posted(jobs, issued),
             "1300+J100:-1200 1350+J100:1200 5000:100 1300:-100");
        end(jobs, issued, 'V');
    }
    for (const auto& [at, number] : {std::pair{&jobs, issued}, {&stores, left}}) end(*at, number, 'D');
    same("hammers never taken", stock_lines(), before);
}

// ---- Goods that nobody found

void unknown_goods()
{
    Clerk stock("journalbook", "IC"), checks("cashout", "CD");
    stock.press("clear");
    stock.type("QU", 1, "10000", "amount");
    stock.type("IN", 1, "DRILL", "inventory");  // without its serial number
    stock.type("AC", 2, "5900", "account");
    same("an item without its serial number", posted(stock, file(stock)), "not filed");
    told("an item without its serial number", "Inventory error");
    fill(checks, "MILL", {{"", "1000", "6000"}});
    checks.type("IN", 1, "DRILL", "inv");
    same("a check for it", posted(checks, file(checks)), "not filed");
}

// ---- What is printed stands, but for those who may change it

void printed_checks()
{
    // Refuses this one right and grants the others, so that a refusal below can have no other
    // cause.
    answers.may = [](u32 area, int function, int bits) { return area != 2 || function != 18 || bits != 0x8000; };
    Clerk clerk("cashout", "CD");
    fill(clerk, "MILL", {{"", "1000", "6000"}});
    clerk.type("FL", 1, "6", "flag");
    const std::string number = file(clerk);
    for (const auto& [label, text, function] : {std::tuple{"AM", "2000", "amount"}, {"FL", "", "flag"}}) {
        clerk.show(number);
        // Emptied in each round, or the message about the amount would also pass for the one about
        // the flag.
        answers.told.clear();
        clerk.type(label, 1, text, function);
        told(std::string("a printed check's ") + label, "Can't change a printed check");
        same(std::string("a printed check's ") + label, clerk.text("AM") + " " + clerk.text("FL"), "1000 6");
    }
    clerk.show(number);
    // Making it void is still allowed, although amount and flag are closed to change.
    answers.ending = 'V';
    clerk.press("delet");
    same("a printed check made void", std::to_string(fixget<u16>(Record(filed(clerk, number)), rec::cd::status)), "65");
    answers.may = nullptr;
}

}  // namespace

// ---- Functions that scripts and other screens call, also where their program never started or was left

std::string every_function(const Programs& programs)
{
    const Balances before = read_balances();
    for (const auto& [program, screen] : programs) {
        const krt_library* const library = krt_library_named(program);
        const auto call_all = [&](auto prepare) {
            for (u16 n = 0; n < library->count; ++n)
                for (const u16 prompt : {0, 1, 30}) {
                    const std::string_view name(library->exports[n].name);
                    // Prepared anew for each call, because the function before may have left
                    // another workspace, screen or prompt behind.
                    PWS* const pws = prepare();
                    pws->G_prompt = prompt;
                    pws->G_fldlin = prompt ? 1 : 0;
                    // Exports that are no entries and do not end in _mmd expect arguments, which
                    // this loop has not got. Those in _mmd are called with 1 and 1, and the record
                    // they answer is released.
                    const bool takes_values = !library->exports[n].entry && !name.ends_with("_mmd");
                    const bool waits = name == "view" || name == "browse_application" || name == "PrintEDIReport";
                    if (waits || takes_values) continue;  // for a window to be closed
                    if (!name.ends_with("_mmd"))
                        library->exports[n].fn();
                    else if (MMD* first = reinterpret_cast<MMD* (*)(u16, u16)>(library->exports[n].fn)(1, 1))
                        fremod(first);
                }
        };
        // A workspace made without a program. The Clerk is opened only after this round, so the
        // functions first run without a screen of theirs.
        PWS* const elsewhere = CreatePWS(nullptr);
        raise_use(elsewhere);
        call_all([&] {
            PutPWS(elsewhere);
            set_thread_dbcur(elsewhere->G_dbapl = 1);
            return elsewhere;
        });
        Clerk clerk(program, screen);
        for (const char* state : {"clear", "quit"})
            call_all([&] {
                clerk.press(state);
                return clerk.workspace();
            });
    }
    // The calls have no wanted results of their own: they have to come back, and no balance may
    // have moved.
    return unlike("nothing was typed: balance", read_balances().kept, before.kept);
}

std::string corners()
{
    // The cases share one company and leave documents behind, so the order counts. goods() needs a
    // stock that agrees with its account, and the functions are called when the other cases are
    // done.
    goods();
    goods_taken_again();
    goods_no_longer_counted();
    closed_months();
    funds();
    same_number();
    layaway_of_a_branch();
    whole_check();
    standing_checks();
    other_currency();
    unknown_goods();
    printed_checks();
    faults += every_function(
        {{"cashout", "CD"}, {"cashin", "CR"}, {"journalbook", "GJ"}, {"journalbook", "IC"}, {"journalbook", "INVJOB"}});
    return faults;
}

// A new company has no settings, and a new installation nobody whose password is asked.
std::string first_settings()
{
    faults.clear();
    const struct {
        const char* screen;
        u16 dbcur, record;
        std::vector<std::pair<const char*, const char*>> typed;
        int field;
        u16 line;
        const char* wanted;
    } cases[] = {
        {"DEFAULTS", 1, rec::one::company, {{"F2.17", "3000"}}, rec::company::values, 17, "3000"},
        {"USERS", gbl->G_kavlib, rec::one::users, {{"F1", "ANN"}, {"F4", "everything"}}, rec::users::name, 1, "ANN"}};
    for (const auto& c : cases) {
        answers.told.clear();
        Clerk at("acctchart", c.screen);
        at.press("ini");
        for (const auto& [label, text] : c.typed) at.type(label, 1, text, "did_it_change");
        at.press("file");
        krt_end_read();
        // Read from the library of the case: the users are kept in that of G_kavlib, not in
        // library 1.
        const std::string found = line_of(Record(rcone(c.dbcur, c.record)), c.field, c.line);
        same(std::string("the first record of ") + c.screen + " (" + answers.told + ")", found, c.wanted);
        at.press("quit");
    }
    return faults;
}

// His settings and his printer go with him when he gets another ID, and leave with him.
std::string renamed_user()
{
    faults.clear();
    const u16 library = gbl->G_kavlib;
    Record settings(rconel(library, rec::one::company)), printers(rconel(1, rec::one::printers));
    fdputf(settings, rec::company::settings, 1, "ANN/PDF FOLDER=C:\\ANN");
    rcwrtd(library, settings.release());
    // Key and ID are two fields that belong together by line, so a user who leaves must vanish
    // from both.
    fdput(printers, rec::printers::default_key, 0, "ANN");
    fdput(printers, rec::printers::default_id, 0, "1002");
    rcwrtd(1, printers.release());
    krt_commit();
    const auto file = [](std::vector<std::pair<u16, const char*>> names) {
        Clerk at("acctchart", "USERS");
        at.press("ini");
        for (const auto& [line, name] : names) {
            at.type("F1", line, name, "did_it_change");
            if (*name) at.type("F4", line, "everything", "did_it_change");
        }
        at.press("file");
        krt_end_read();
        at.press("quit");
    };
    const auto of_his = [&] {
        return line_of(Record(rcone(library, rec::one::company)), rec::company::settings, 1) + " " +
               line_of(Record(rcone(1, rec::one::printers)), rec::printers::default_key, 1) +
               line_of(Record(rcone(1, rec::one::printers)), rec::printers::default_id, 1);
    };
    file({{1, "BEA"}});
    same("what was ANN's", of_his(), "BEA/PDF FOLDER=C:\\ANN BEA1002");
    file({{1, ""}, {2, "ANN"}});
    same("what was BEA's", of_his(), " ");
    return faults;
}
