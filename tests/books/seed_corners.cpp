// What hardly ever happens with varieties: many empty lots, a lot filed from the screen of its variety, history that is
// purged, and varieties of another company.
#include "corners.h"
#include <filesystem>
#include "agreement.h"
#include "rights.h"
#include "seed.h"
#include "../../seed/varietybook/services.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/seed_customer.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace
{

std::string faults;

void same(const std::string& what, const std::string& found, const std::string& wanted)
{
    if (found != wanted) faults += what + ":\n  found  " + found + "\n  wanted " + wanted + "\n";
}
void same(const std::string& what, double found, double wanted)
{
    same(what, std::to_string(found), std::to_string(wanted));
}

template <class Function>
Function* service(const char* name)
{
    return reinterpret_cast<Function*>(krt_find("varietybook", name));
}

DMA variety_called(const char* number) { return find_text(1, gbl->invix1[1], number); }

std::string on_file(DMA record, int field, u16 line = 1)
{
    krt_end_read();
    return line_of(Record(rcred(1, record)), field, line);
}

Clerk& desk()
{
    static Clerk clerk("varietybook", "INVENTORY");
    return clerk;
}

void file_and_wait()
{
    desk().press("file");
    desk().show("ADVICE");
}

// ---- Lots that nobody needs

DMA make_lot(DMA variety, int number, i64 on_hand)
{
    Record lot(rcalc(1, rec::lot::file));
    fdput(lot, rec::lot::number, 1, ("E" + std::to_string(number)).c_str());
    fixput<i64>(lot, rec::lot::on_hand, on_hand);
    if (on_hand) {
        fdput(lot, rec::lot::sub_package, 1, "L:HERE");
        fdput(lot, rec::lot::sub_quantity, 1, std::to_string(on_hand).c_str());
    }
    rlput(lot, rec::lot::variety, 1, variety);
    return rcwrtd(1, lot.release());
}

void many_empty_lots()
{
    constexpr u16 lots = 12;
    Record variety(rcalc(1, rec::variety::file));
    fdput(variety, rec::variety::number, 1, "EMPTY");
    const DMA address = rcwrt(1, variety);
    DMA first = 0, full = 0;
    for (u16 n = 1; n <= lots; ++n) {
        const DMA lot = make_lot(address, n, n == lots ? 50000 : 0);
        rlput(variety, rec::variety::lots, n, lot);
        if (n == 1) first = lot;
        full = lot;
    }
    fixput<i64>(variety, rec::variety::on_hand, 50000);
    rcwrtd(1, variety.release());
    krt_commit();

    answers.says_yes = [] { return !answers.told.ends_with("flag them as dormant\n"); };
    desk().show("EMPTY");
    desk().type("KD", 1, "CLOVER", nullptr);
    file_and_wait();
    same("empty lots that stay", on_file(first, rec::lot::codes), "");
    answers.says_yes = nullptr;
    desk().show("EMPTY");
    desk().type("KD", 1, "RYE", nullptr);
    file_and_wait();
    same("an empty lot", on_file(first, rec::lot::codes), "DRM");
    same("one with seed", on_file(full, rec::lot::codes), "");
    krt_end_read();
    same("lots that are left", rllin(Record(rcred(1, address)), rec::variety::lots), 1);
}

// ---- A lot is filed from the screen of its variety, which is being changed

void lent_while_it_is_changed()
{
    const DMA variety = variety_called("ALF200");
    desk().show("ALF200");
    desk().type("NM", 2, "Sun", nullptr);
    desk().type("PR", 2, "1234", "price_pc");
    service<decltype(varietybook::IsVarietyLocked)>("IsVarietyLocked")(variety);
    {
        Clerk other("varietybook", "INVENTORY");
        other.show("ALF200");
        other.type("CT", 1, "PASTURE", nullptr);
        other.press("file");
        other.show("ADVICE");
    }
    same("what was typed", desk().text("NM", 2), "Sun");
    file_and_wait();
    same("the name", on_file(variety, rec::variety::name, 2), "Sun");
    same("the price", on_file(variety, rec::variety::price, 2), "1234");
    same("what another one changed", on_file(variety, rec::variety::category), "PASTURE");
}

// ---- What sales ask

void allocation()
{
    DMA customer = 0;
    for (DMA at = mlfirst(1, rec::name::file); at; at = mlget(1, at))
        if (line_of(Record(rcred(1, at)), rec::name::id) == "CUST1") customer = at;
    Record allocations(rcredl(1, rlget(Record(rcred(1, customer)), 1, 1)));
    const u16 behind = u16(rllin(allocations, rec::seed_customer::alloc_variety) + 1);
    rlput(allocations, rec::seed_customer::alloc_variety, behind, variety_called("ALF100"));  // the first one counts
    rcwrtd(1, allocations.release());
    krt_commit();
    double committed = -1, shipped = -1, allocated = 0;
    uchar unit[2] = {};
    const auto ask = service<decltype(varietybook::GetAllocation)>("GetAllocation");
    ask(variety_called("ALF100"), nullptr, customer, &committed, &shipped, &allocated, unit, 0);
    same("allocated", allocated, 200);
    same("on his orders", committed, 4);
    same("in", reinterpret_cast<char*>(unit), "U");
    ask(variety_called("ALF200"), nullptr, customer, &committed, &shipped, &allocated, unit, 0);
    same("without an allocation", allocated, -1);
    uchar stocked[] = "xx";
    service<decltype(varietybook::GetPrimaryUoM)>("GetPrimaryUoM")(variety_called("ALF100"), nullptr, stocked, nullptr);
    same("its unit alone", double(ctext(stocked).line().size()), 1);
}

void trait()
{
    constexpr int zone = 300, trait = 310, treatment = 330, coating = 350, name = 371;
    Clerk& at = desk();
    at.press("clear");
    for (DMA who = mlfirst(1, rec::name::file); who; who = mlget(1, who))
        if (line_of(Record(rcred(1, who)), rec::name::id) == "CUST1") rlput(nullptr, name, 1, who);
    const Record soybeans(rcred(1, variety_called("SOY9")));
    service<decltype(varietybook::GetTrait)>("GetTrait")(soybeans, 369, 370, name, 2, zone, trait, treatment, coating,
                                                         0, 0, 0, nullptr);
    const auto shown = [](int prompt) { return std::string(ctext(fdget(nullptr, u16(prompt), 2)).line()); };
    same("trait", shown(trait), "GLY-7");
    same("zone", shown(zone), "EAST");
    same("fee", shown(trait + 1), "8500");
    same("second fee", shown(trait + 8), "1500");
    same("its account", rlget(nullptr, trait + 9, 2) == account_numbered("2200"), true);
    for (int prompt = zone; prompt <= name; ++prompt) {
        fdput(nullptr, u16(prompt), 0, "");
        while (const u16 last = rllin(nullptr, u16(prompt))) rldel(nullptr, u16(prompt), last);
    }
}

// ---- History that is purged

void balance_forward()
{
    const DMA alfalfa = variety_called("ALF100");
    const i64 before = count_seed(1, {alfalfa}, {}).on_hand, in_june = count_seed(1, {alfalfa}, {.day = 46000}).on_hand;
    const auto entries = [] {
        std::vector<DMA> all;
        for (DMA at = mlfirst(1, rec::seed_gj::file); at; at = mlget(1, at)) all.push_back(at);
        return all;
    };
    const size_t stood_there = entries().size();
    const auto purge = service<decltype(varietybook::SedPurgeInv)>("SedPurgeInv");
    purge({u16(kav_date()), account_numbered("1300"), 2, "Balance forward", 0, 1});
    krt_commit();
    same("mode 2", entries().size(), stood_there);
    purge({u16(kav_date()), account_numbered("1300"), 0, "Balance forward", 0, 1});
    krt_commit();
    krt_end_read();
    same("entries", entries().size(), stood_there + 1);
    if (entries().size() == stood_there) {
        faults += answers.told;
        return;
    }
    const Record entry(rcred(1, entries().back())), journal(rcred(1, rlget(entry, rec::seed_gj::tj, 1)));
    const u16 lines = fdlin(entry, rec::seed_gj::description);
    same("its last line", line_of(entry, rec::seed_gj::description, lines), "Balance forward");
    i64 sum = 0;
    for (u16 line = 1; line <= fdlin(journal, rec::tj::amount); ++line)
        sum += s8btd(fdget(journal, rec::tj::amount, line));
    same("its amounts", double(sum), 0);
    same("on hand", double(count_seed(1, {alfalfa}, {}).on_hand), double(before));
    same("on hand in June", double(count_seed(1, {alfalfa}, {.day = 46000}).on_hand), double(in_june));
}

// ---- Varieties of another company

void remove_other()
{
    for (const char* const file : {"YES.APL", "YES.APL-wal", "YES.APL-shm", "YES.locks"}) std::filesystem::remove(file);
}

void other_company()  // called what the clerk answers
{
    remove_other();
    u16 other = 0;
    if (!krt_create_database("YES.APL", "SEED") || !dbopn("YES.APL", &other)) {
        faults += "no other company\n";
        return;
    }
    for (const char* const number : {"ALF100", "IMPORTED"}) {
        Record variety(rcalc(other, rec::variety::file));
        fdput(variety, rec::variety::number, 1, number);
        fdput(variety, rec::variety::kind, 1, "THEIRS");
        fdput(variety, rec::variety::price, 1, "999");
        fixput<i64>(variety, rec::variety::on_hand, 777);
        rlput(variety, rec::variety::master, 1, 5000);
        rcwrtd(other, variety.release());
    }
    krt_commit();
    dbcls(&other);
    desk().press("clear");
    desk().press("ImportVariety");
    remove_other();
    krt_end_read();
    same("ours", on_file(variety_called("ALF100"), rec::variety::kind), "ALFALFA");
    const Record imported(rcred(1, variety_called("IMPORTED")));
    if (!imported) {
        faults += "nothing was imported\n" + answers.told;
        return;
    }
    same("kind", line_of(imported, rec::variety::kind), "THEIRS");
    same("price", line_of(imported, rec::variety::price), "");
    same("on hand", double(fixget<i64>(imported, rec::variety::on_hand)), 0);
    same("master", double(rlget(imported, rec::variety::master, 1)), 0);
    same("account", rlget(imported, rec::variety::account, 1) == account_numbered("1300"), true);
}

// ---- A lot on the line of a screen that knows its prompts by number

void lot_on_a_line()
{
    Clerk clerk("lotbook", "LOT");
    clerk.type("GW", 1, "ALF100.A1", "GetLot");  // prompt 14
    const auto shown = [&](u16 prompt) { return line_of(clerk.workspace()->screenRCD, prompt); };
    same("lot", shown(14), "A1");
    same("variety", shown(15), "ALF100");
    same("places", shown(16), "NORTH,SOUTH");
    same("on hand", shown(18), "3500");
    same("available", shown(19), "2800");
    same("unit", shown(20), "U");
    same("germination", shown(21), "96.5");

    const DMA variety = variety_called("ALF100"), master = rlget(clerk.workspace()->screenRCD, 14, 1);
    const DMA part = make_lot(variety, 99, 0);
    Record lot(rcredl(1, part)), of(rcredl(1, variety));
    rlput(lot, rec::lot::master, 1, master);
    rlput(of, rec::variety::lots, u16(rllin(of, rec::variety::lots) + 1), part);
    rcwrtd(1, lot.release());
    rcwrtd(1, of.release());
    krt_commit();
    clerk.type("GW", 1, "ALF100.E99", "GetLot");
    same("part of it", shown(14), "E99");
    same("germination of its master", shown(21), "96.5");
}

// ---- A lot was sold in a month that is over, to the last bag, when its costs change

void sold_in_closed_books()
{
    const DMA variety = variety_called("ALF100"), lot = make_lot(variety, 70, 0), costs = account_numbered("5000");
    Record record(rcredl(1, lot)), of(rcredl(1, variety));
    fdput(record, rec::lot::package, 1, "50LB");
    rlput(of, rec::variety::lots, u16(rllin(of, rec::variety::lots) + 1), lot);
    rcwrtd(1, record.release());
    rcwrtd(1, of.release());
    krt_commit();
    const u16 today = gbl->G_sys_date;
    const auto date = [today](int days) { return std::string(ctext(stodt2000(u16(today - days))).line()); };
    const auto begin_period = [](const std::string& day) {
        const Record company(rconel(1, rec::one::company));
        fdput(company, rec::company::values, rec::company::l_period_start, day.c_str());
        rcwrt(1, company);
        krt_commit();
    };
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
    Clerk bills("cropbills", "PI"), sales("bloominvoice", "SI"), journal("journalbook", "GJ");
    const auto file = [](Clerk& at) {
        const std::string number = at.text("NO");
        at.press("file");
        while (krt_files_apart()) Sleep(1);
        return number;
    };
    const auto type = [&date](Clerk& at, const char* name, const char* quantity, const std::string& credited = {}) {
        at.press("clear");
        at.type("NM", 1, name, "name");
        if (!credited.empty()) at.type("TO", 1, credited, "credit_invoice");
        at.type("DT", 1, date(0), "date");
        at.type("IN", 1, "ALF100.E70", "inventory");
        at.type("UM", 1, "L", "quantity");
        at.type("QO", 1, quantity, "quantity");
    };
    type(bills, "VEND1", "10");
    bills.type("RD", 1, date(9), nullptr);
    bills.type("UP", 1, "1000000", "quantity");
    const std::string bill = file(bills);
    type(sales, "CUST1", "10");
    sales.type("DT", 1, date(5), "date");
    const std::string sale = file(sales);
    krt_end_read();
    const i64 sold = krt_balance(1, costs), sold_then = krt_balance_on(1, costs, u16(today - 1));
    begin_period(date(0));
    gbl->G_environment |= ENV_STRICT_PERIODS;

    const auto expect = [&](const char* what, i64 more) {
        krt_end_read();
        i64 worth = 0;
        for (u16 element = 1; element <= 13; ++element)
            worth += s8btd(fdget(Record(rcred(1, lot)), rec::lot::worth, element));
        same(std::string(what) + ": the empty lot", double(worth), 0);
        same(std::string(what) + ": costs", double(krt_balance(1, costs) - sold), double(more));
        same(std::string(what) + ": then", double(krt_balance_on(1, costs, u16(today - 1))), double(sold_then));
    };
    const auto end = [&](const std::string& number, char ending) {
        bills.show(number);
        answers.ending = ending;
        bills.press("delet");
        krt_end_read();
    };
    for (const auto& [price, more] : {std::pair{"1500000", 50000}, {"1000000", 0}, {"1300000", 30000}}) {
        bills.show(bill);
        bills.type("UP", 1, price, "quantity");
        file(bills);
        expect(price, more);
    }
    const Record on_file(rcred(1, find_text(1, gbl->piix1[1], bill.c_str())));
    same("journal documents", rllin(on_file, rec::seed_pi::later_costs), 1);
    const DMA posted = rlget(on_file, rec::seed_pi::later_costs, 1);
    journal.show(line_of(Record(rcred(1, posted)), 1));
    answers.ending = 'V';
    journal.press("delet");
    expect("its journal document stays", 30000);

    type(bills, "VEND1", "1");  // the trucker's
    bills.type("AM", 1, "20000", "quantity");
    bills.type("LC", 1, "FE", nullptr);
    const std::string freight = file(bills);
    expect("freight", 50000);
    end(freight, 'V');
    expect("freight, void", 30000);
    end(freight, 'U');
    expect("freight, back", 50000);
    end(freight, 'D');
    expect("freight, deleted", 30000);
    for (const char ending : {'V', 'U'}) end(bill, ending);
    expect("void and back", 30000);
    gbl->G_modules[0] |= MOD0_PERIODS_RELAXED;  // the month is opened again
    for (const auto& [ending, more] : {std::pair{'V', -100000}, {'U', 30000}}) {
        sales.show(sale);
        answers.ending = ending;
        sales.press("delet");
        krt_end_read();
        same(std::string("the sale ended by ") + ending, double(krt_balance(1, costs) - sold), more);
    }
    gbl->G_modules[0] &= ~MOD0_PERIODS_RELAXED;
    expect("sale void and back", 30000);
    type(sales, "CUST1", "10", sale);
    file(sales);
    krt_end_read();
    same("all came back", double(krt_balance(1, costs) - sold), -70000);  // at what it had left
    gbl->G_environment &= ~ENV_STRICT_PERIODS;
    begin_period("");
}

// ---- Another program knows by now what seed has cost

void costs_from_elsewhere()
{
    Clerk clerk("cropbills", "PI");
    const auto correct = [&](int kind, DMA document, u16 line, const char* cost) {
        const std::string argument = "SEED\xFF" + std::to_string(document) + "\xFF" + std::to_string(kind) + "\xFF" +
                                     std::to_string(line) + "\xFF" + cost;
        cpc(argument.c_str(), clerk.workspace()->G_arg, 99);
        clerk.press("FixSeedCost");
        krt_commit();
    };
    const auto posted = [](DMA document, int lines) {
        const Record bill(rcred(1, document)), entry(rcred(1, rlget(bill, 1, 1)));
        return double(s8btd(fdget(entry, rec::tj::amount, u16(sbtol(fdget(bill, lines, 1))))));
    };
    const DMA bill = find_text(1, gbl->piix1[1], "P502"), sale = find_text(1, gbl->siix1[1], "7003");
    clerk.press("clear");
    correct(1, bill, 1, "1300000");  // five bags, of which some were sold since
    same("bill", posted(bill, rec::seed_pi::entry), 65000);
    same("owed", posted(bill, rec::seed_pi::total_entry), -65000);
    same("sold", posted(sale, rec::seed_si::cost_line), 55000);
    correct(4, sale, 1, "1000000");
    same("corrected", posted(sale, rec::seed_si::cost_line), 50000);
    correct(7, bill, 1, "1");  // there is no such kind
    same("bill again", posted(bill, rec::seed_pi::entry), 65000);

    // Work that costs less than its bill said makes nothing in stock cheaper, also where some was typed there.
    desk().show("ADVICE");
    desk().type("OH", 1, "3000000", "price_pc");
    file_and_wait();
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    clerk.type("IN", 1, "ADVICE", "inventory");
    clerk.type("QO", 1, "12", "quantity");
    clerk.type("UP", 1, "700000", "quantity");
    clerk.press("file");
    clerk.wait_for_filing("billdesk_mmd");
    krt_end_read();
    DMA work = 0;
    each(rec::seed_pi::file, [&work](DMA at, MMD*) { work = std::max(work, at); });
    correct(1, work, 1, "30000");
    same("work", posted(work, rec::seed_pi::entry), 3600);
}

}  // namespace

std::string seed_corners()
{
    for (const auto corner : {many_empty_lots, lent_while_it_is_changed, allocation, trait, balance_forward,
                              lot_on_a_line, sold_in_closed_books, costs_from_elsewhere, other_company}) {
        answers = {};
        corner();
    }
    faults += every_function({{"conditioning", "PROCESS"},
                              {"conditioning", "RECEIVER"},
                              {"conditioning", "COMPOSE"},
                              {"cropbills", "PI"},
                              {"partnerfeed", "EDI"}});
    return faults;
}
