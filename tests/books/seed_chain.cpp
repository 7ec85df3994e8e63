// Whole chains of seed: contract, load, advance, cleaning, treating, mixture, sale, return, settlement. Then somebody puts
// one of their documents right by mistake, and right again: nothing may tell of it.
#include "agreement.h"
#include "rights.h"
#include "seed_chain.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/process.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace
{

// A document as a clerk finds it again: program and screen open the right clerk, number shows the
// document. Apart from the number only pointers are kept, so the texts must be literals or outlive
// the paper.
struct Paper {
    const char *program, *screen;
    std::string number;
    struct Column {
        const char* label;
        u16 line;
        const char* function;
        // In whole numbers, what is left over is dropped: 130 makes 39000 of 30000. Where other is
        // given, percent is not used and stands at 0.
        u32 percent;                  // of what stands there
        const char* other = nullptr;  // or this in its place
    };
    std::vector<Column> columns;  // that somebody may mistype
};

using Picture = std::map<std::string, i64>;

// What accounts, people, lots and varieties have.
Picture picture()
{
    // Ended before anything is read, so that the look is a fresh one. Callers take one picture
    // before a disturbance and one after it, and hand both to unlike().
    krt_end_read();
    Picture all;
    for (const auto& [whose, balance] : read_balances().kept) {
        const Record record(rcred(0, whose));
        all[called(record) + " " + std::to_string(whose) + ": balance"] = balance;
    }
    // The address is part of the key, so two records of one name don't fall together. Worth stands
    // on several lines of a record and is summed up; a key that is new in the map starts at 0.
    const auto add = [&](int file, const char* what, int on_hand, int worth) {
        each(file, [&](DMA at, MMD* record) {
            const std::string name = std::string(what) + line_of(record, 1) + " " + std::to_string(at);
            all[name + ": on hand"] = fixget<i64>(record, on_hand);
            for (u16 line = 1; line <= fdlin(record, worth); ++line)
                all[name + ": worth"] += s8btd(fdget(record, worth, line));
        });
    };
    add(rec::lot::file, "lot ", rec::lot::on_hand, rec::lot::worth);
    add(rec::variety::file, "variety ", rec::variety::on_hand, rec::variety::worth);
    // An entry of 0 says the same as none, since unlike() reads a missing key as 0. What came into
    // being in between and is back at nothing is therefore no difference.
    std::erase_if(all, [](const auto& one) { return !one.second; });
    return all;
}

// Answers an empty text if both are alike, else a line for each key that differs, such as 500, was
// 480. Keys of either side count, so a balance that has vanished is found as well as one that is
// new.
std::string unlike(const Picture& found, const Picture& wanted)
{
    std::string fault;
    const auto at = [](const Picture& one, const std::string& key) { return one.contains(key) ? one.at(key) : 0; };
    Picture keys = found;
    keys.insert(wanted.begin(), wanted.end());
    for (const auto& [key, value] : keys)
        if (at(found, key) != at(wanted, key))
            fault +=
                "  " + key + " " + std::to_string(at(found, key)) + ", was " + std::to_string(at(wanted, key)) + "\n";
    return fault;
}

void file(Clerk& at)
{
    // The document may be written apart from the clerk. The screen is cleared only when no such
    // filing is left, and the open reading ended last, so that newest() can find the document
    // right after this.
    at.press("file");
    while (krt_files_apart()) Sleep(1);
    at.press("clear");
    krt_end_read();
}

// Takes the record with the highest address for the newest one. It has to be called before
// anything else is written to the same file, or it answers somebody else's number. An empty file
// gives an empty text.
std::string newest(int file, int number)
{
    std::string last;
    DMA address = 0;
    each(file, [&](DMA at, MMD* record) {
        if (at >= address) address = at, last = line_of(record, number);
    });
    return last;
}

// What the accounts had at the end of yesterday.
Picture closed_books()
{
    krt_end_read();
    Picture all;
    // Balances whose owner is not in the ledger's file give no record here and are passed over:
    // people, lots and varieties have no closed months to keep.
    for (const auto& [whose, balance] : read_balances().kept)
        if (const Record account(rcredf(1, whose, gbl->glfile[1])); account)
            all[called(account) + ": closed"] = krt_balance_on(1, whose, u16(gbl->G_sys_date - 1));
    return all;
}

// The date stands in the company's record and outlives the chain that wrote it, so
// within_closed_books() calls this a second time before it returns.
void begin_period(const std::string& day)
{
    const Record company(rconel(1, rec::one::company));
    fdput(company, rec::company::values, rec::company::l_period_start, day.c_str());
    rcwrt(1, company);
    krt_commit();
}

// Quantities are typed without their point and have four places: 3000 pounds become 30000000. On
// hand is kept in the same way, which is why it is divided by 10000 elsewhere.
std::string quantity(i64 whole) { return std::to_string(whole * 10000); }

// Of the paper only the number is used, so callers with a clerk at hand may leave the rest empty.
// The ending is set before the press, because the press asks for it; V makes the document void and
// U brings it back.
void end_as(Clerk& at, const Paper& paper, char ending)  // void, or back again
{
    at.show(paper.number);
    answers.ending = ending;
    at.press("delet");
    while (krt_files_apart()) Sleep(1);
    at.press("clear");
}

// The variety must exist already. The lot is written first, since rcwrt() tells the address that
// the variety has to list. Both go into one commit, so that lot and variety name each other or
// neither does.
DMA make_lot(const std::string& number, const char* variety = "ALF100")
{
    const DMA address = find_text(1, gbl->invix1[1], variety);
    const Record lot(rcalc(1, rec::lot::file));
    fdput(lot, rec::lot::number, 1, number.c_str());
    fdput(lot, rec::lot::package, 1, "50LB");
    rlput(lot, rec::lot::variety, 1, address);
    const DMA made = rcwrt(1, lot);
    const Record record(rcredl(1, address));
    rladdb(record, rec::variety::lots, 1, made);
    rcwrt(1, record);
    krt_commit();
    return made;
}

// run() enters the documents in their order and notes in papers_ those that can be put right. Then
// it disturbs and restores them, the last one first, and compares pictures. The lots are named by
// the number, so a number serves for one chain only.
class Chain
{
public:
    Chain(SeedDay& day, u32 number) : day_(day), number_(std::to_string(number)), is_closed_later_(number % 3 == 0) {}

    std::string run()
    {
        // The crop has come on its contract already: what is cleaned of it would be paid for twice.
        const bool leaves_users = day_.chance(30);  // alone: what they should cost is posted beside them
        // What was asked last stands at the end of answers.told, so the answer depends on that
        // end. The flag is captured as a copy because the function stays in answers after run()
        // has returned.
        answers.says_yes = [leaves_users] {
            return !answers.told.ends_with("Are you receiving against a contract/order\n") &&
                   !(leaves_users && answers.told.ends_with("Correct its cost there, too\n"));
        };
        // The clerk has every right asked for but the one that would limit him.
        answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
        answers.told.clear();
        // Each chain has lots of its own: chain 7 loads ALF100.L7, cleans it into ALF100.C7,
        // treats that into ALF100.T7 and mixes MIX1.X7.
        const std::string load = make_own("ALF100", "L"), clean = make_own("ALF100", "C"),
                          treated = make_own("ALF100", "T"), mixture = make_own("MIX1", "X");
        agree();
        receive(load);
        statements_ = pay("INDIRT");
        // 3000 to 4999 pounds go in and up to 199 are lost, so at least 2801 are clean. If the
        // treating is not short it takes 2499 at most, which leaves 302 for the sale below, where
        // 299 is the most.
        process("1,K", {load}, clean, 3000 + day_.any(2000));
        const bool is_short = day_.chance(30);  // more is treated than was cleaned
        process("I,K", {clean, "BAG50", "COAT1"}, treated, (is_short ? 4000 : 1500) + day_.any(1000));
        compose(mixture, treated, load);
        const std::string invoice = sell({mixture, clean}, 200 + day_.any(100));
        // At most 119 pounds come back, while at least 200 of each lot were sold. The amount is
        // kept in a member because credit_anew() must enter the same one again.
        credit_ = 20 + day_.any(100);
        // What comes back goes into a lot of its own or into the one it was sold from.
        const std::string returned = day_.chance(50) ? make_own("MIX1", "R") : mixture,
                          credit = sell({returned}, credit_, invoice);
        // The lot of returned seed has credit_ pounds, and 1 to credit_ of them are sold again, so
        // it may be emptied but not overdrawn.
        if (returned != mixture) sell({returned}, 1 + day_.any(credit_));
        settled_ = pay("LATER PAYMENTS");
        // C++ leaves open which side of the + runs first. That does no harm here, since each
        // function takes its own picture before it changes anything and compares with that one.
        if (const std::string fault = pay_anew() + credit_anew(returned, invoice, credit); !fault.empty())
            return "chain " + number_ + ", " + fault;
        // Must come before the loop: in a closed month only the load is put right, not the papers
        // made of it.
        if (is_closed_later_) return within_closed_books();
        for (size_t left = papers_.size(); left; --left)
            if (const std::string fault = mistype(papers_[left - 1]) + end(papers_[left - 1]); !fault.empty())
                return "chain " + number_ + ", " + fault;
        // Load, cleaning, treating, mixture and sale make five papers. With fewer, or if no grower
        // was paid, the comparisons above had too little to compare, and the silence would mean
        // nothing; so this is told as a fault.
        return papers_.size() < 5 || settled_.empty() || statements_.empty()
                   ? "chain " + number_ + " broke off:\n" + answers.told
                   : "";
    }

private:
    // All that was made of the crop was made and sold in a month that is over. Only its load is of today.
    std::string within_closed_books()
    {
        // From now on everything before today is closed: the cleaning of eight days ago, the
        // mixture, the sale and the credit of five days ago.
        begin_period(days_ago(0));
        // The last character's code is odd exactly when the number is. Of the chains that come
        // here, 3 and 9 have strict periods, while 6 and 12 have a clerk who declines.
        if (number_.back() % 2)
            gbl->G_environment |= ENV_STRICT_PERIODS;
        else  // nobody closes them: the clerk leaves them alone
            answers.says_yes = [] {
                // Cuts out the last line that was told. The search starts before the line break at
                // the very end; in "a\nb\n" it finds the first break and leaves "b\n". If there is
                // no earlier break, npos + 1 is 0 and the whole text is taken.
                const std::string asked = answers.told.substr(answers.told.rfind('\n', answers.told.size() - 2) + 1);
                return asked.find("before this period by") == asked.npos;
            };
        const Picture before = closed_books();
        std::string changed;
        // mistype() calls this after each filing, so the closed balances are compared while the
        // load is wrong, too, and not just when it is right again.
        seen_wrong_ = [&] { changed += unlike(closed_books(), before); };
        std::string fault = mistype(papers_.front()) + end(papers_.front()) + pay_anew();
        // Strict periods and the period's start are shared with whatever runs next, so both are
        // taken back before the result is answered, with or without a fault.
        gbl->G_environment &= ~ENV_STRICT_PERIODS;
        begin_period("");
        // The function refers to before and changed, which end with this call; it must not be left
        // behind in the member.
        seen_wrong_ = nullptr;
        fault += changed;
        return fault.empty() ? "" : "chain " + number_ + " in closed books, " + fault;
    }

    static std::string days_ago(int days) { return std::string(ctext(stodt2000(u16(gbl->G_sys_date - days))).line()); }

    // Screens differ in the label of their date; the prompt that is found decides. In chains that
    // are not closed later nothing is typed and the screen's own date stays.
    void date(Clerk& at, int days_before) const
    {
        const bool is_plant = at.prompt("DA");
        if (is_closed_later_) at.type(is_plant ? "DA" : "DT", 1, days_ago(days_before), is_plant ? nullptr : "date");
    }

    // The record is numbered L7 without its variety, while clerks type ALF100.L7. The answer is
    // what they type.
    std::string make_own(const char* variety, const char* kind)
    {
        make_lot(kind + number_, variety);
        return std::string(variety) + "." + kind + number_;
    }

    // If the filing was refused, the newest number is still that of the paper before, and nothing
    // is added. run() then finds fewer papers than it needs and reports the chain as broken off.
    void keep(const char* program, const char* screen, int records, int field, std::vector<Paper::Column> columns)
    {
        const std::string number = newest(records, field);
        if (papers_.empty() || papers_.back().number != number)
            papers_.push_back({program, screen, number, std::move(columns)});
    }

    void agree()
    {
        Clerk& at = day_.clerk("growerorders", "GROWER CONTRACT");
        at.press("clear");
        // Remembered for pay_anew(), which makes advances void only where the grower is not paid
        // at once.
        is_paid_at_once_ = day_.chance(50);
        at.type("NM", 1, is_paid_at_once_ ? "GROW1" : "GROW2", "name");
        at.type("PY", 1, "2026", nullptr);
        at.type("IN", 1, "ALF100.L" + number_, "inventory");
        at.type("QO", 1, "20000", "quantity");
        // Starting at 1000 keeps four digits behind the point, so the price lies between 1.1000
        // and 1.9999. With a bare random number 42 would become 1.42 and not 1.0042.
        at.type("CP", 1, "1." + std::to_string(1000 + day_.any(9000)), "quantity");
        file(at);
        contract_ = newest(rec::seed_po::file, rec::seed_po::number);
    }

    void receive(const std::string& lot)
    {
        Clerk& at = day_.clerk("conditioning", "RECEIVER");
        at.press("clear");
        at.type("GC", 1, contract_, "contract");
        at.type("PE", 1, std::to_string(900000 + day_.any(100000)), "cleanout");
        for (u16 line = 1, last = u16(1 + day_.any(2)); line <= last; ++line) {
            at.type("IT", line, lot, "inventory");
            // Gross is at least 20000 and tare at most 17999, so every truck brings something,
            // 2001 pounds or more. The mistake of 130 percent raises the gross and keeps it above
            // the tare.
            at.type("GW", line, std::to_string(20000 + day_.any(20000)), "gross_tare");
            at.type("TW", line, std::to_string(9000 + day_.any(9000)), "gross_tare");
            // The truck came nine days ago, a day before its crop is cleaned.
            if (is_closed_later_)
                at.type("LD", line, std::string(ctext(stodt(u16(gbl->G_sys_date - 9))).line()), nullptr);
        }
        file(at);
        keep("conditioning", "RECEIVER", rec::process::file, rec::process::number,
             {{"GW", 1, "gross_tare", 130}, {"IT", 1, "inventory", 0, "ALF100.A2"}});
    }

    // All who are due: the advance, or what is left of the price. Answers their statements.
    std::vector<std::string> pay(const char* screen)
    {
        // The bills that a payment makes are told from the older ones by their addresses: whatever
        // was not there before is new. The list is empty if nobody was due.
        std::set<DMA> before;
        each(rec::seed_pi::file, [&](DMA at, MMD*) { before.insert(at); });
        Clerk& at = day_.clerk("settleup", screen);
        at.press("clear");
        const bool settles = std::string(screen) != "INDIRT";
        // Written straight into the prompt and not typed. Settling needs the kind of payment, the
        // advance its rate, and this rate is the same in each call, so that advances paid anew
        // come to the same amount.
        fdput(nullptr, at.prompt(settles ? "KD" : "FR"), 1, settles ? "4" : advanced_.c_str());
        at.press("list_due");
        at.press("pay_due");
        krt_end_read();
        std::vector<std::string> made;
        each(rec::seed_pi::file, [&](DMA address, MMD* record) {
            if (!before.contains(address)) made.push_back(line_of(record, rec::seed_pi::number));
        });
        return made;
    }

    void end_bill(const std::string& number)
    {
        Clerk& at = day_.clerk("cropbills", "PI");
        at.show(number);
        answers.ending = 'V';
        at.press("delet");
        at.press("clear");
    }

    // Nor do credits: another one is entered.
    std::string credit_anew(const std::string& lot, const std::string& credited, const std::string& credit)
    {
        // Taken before the old credit is made void. The new one has the same lot, pounds and
        // invoice, so accounts and stock must end where they were, though the document is another
        // one.
        const Picture before = picture();
        answers.told.clear();
        Clerk& at = day_.clerk("bloominvoice", "SI");
        at.show(credit);
        answers.ending = 'V';
        at.press("delet");
        at.press("clear");
        sell({lot}, credit_, credited);
        const std::string fault = unlike(picture(), before);
        return fault.empty() ? "" : "credit entered anew:\n" + fault + answers.told;
    }

    // Statements don't come back: their growers are paid anew.
    std::string pay_anew()
    {
        const Picture before = picture();
        answers.told.clear();
        // The settlement is taken back before the advance and paid after it, in the order run()
        // made them. Both lists get the new numbers, so that a further call makes void what stands
        // now and not what is void already.
        for (const std::string& number : settled_) end_bill(number);
        const bool also_advances = !is_paid_at_once_ && day_.chance(50);  // a check for all of it pays them, too
        for (const std::string& number : also_advances ? statements_ : std::vector<std::string>()) end_bill(number);
        if (also_advances) statements_ = pay("INDIRT");
        settled_ = pay("LATER PAYMENTS");
        const std::string fault = unlike(picture(), before);
        return fault.empty() ? "" : "growers paid anew:\n" + fault + answers.told;
    }

    // The first of the used lots is the seed and takes the pounds; the others, such as bags and
    // coating, get 10 to 59. One lot comes out, with up to 199 pounds less than went in.
    void process(const char* codes, const std::vector<std::string>& used, const std::string& made, i64 pounds)
    {
        Clerk& at = day_.clerk("conditioning", "PROCESS");
        at.press("clear");
        at.type("PR", 1, codes, "procflag");
        date(at, 8);
        for (u16 line = 1; line <= used.size(); ++line) {
            at.type("IF", line, used[line - 1u], "inventory");
            at.type("QF", line, quantity(line == 1 ? pounds : 10 + day_.any(50)), "quantity");
        }
        // The lines beside the further inputs are emptied, so that the first one is all that is
        // made.
        for (u16 line = 2; line <= used.size(); ++line) at.type("IT", line, "", "inventory");
        at.type("IT", 1, made, "inventory");
        at.type("QT", 1, quantity(pounds - day_.any(200)), "quantity");
        file(at);
        keep("conditioning", "PROCESS", rec::process::file, rec::process::number,
             {{"QF", 1, "quantity", 90}, {"QT", 1, "quantity", 80}, {"IT", 1, "inventory", 0, "ALF100.A5"}});
    }

    void compose(const std::string& product, const std::string& one, const std::string& other)
    {
        Clerk& at = day_.clerk("conditioning", "COMPOSE");
        at.press("clear");
        date(at, 7);
        at.type("IT", 1, product, "inventory");
        at.type("QT", 1, quantity(900), "quantity");
        at.type("IF", 1, one, "inventory");  // as much of each as the recipe says
        at.type("IF", 2, other, "inventory");
        file(at);
        keep("conditioning", "COMPOSE", rec::process::file, rec::process::number,
             {{"QT", 1, "quantity", 110}, {"IF", 1, "inventory", 0, "ALF100.A2"}});
    }

    // With an invoice in credited this is a credit against it, dated a day after the sale; the
    // pounds are typed without a sign in both cases. A credit is not kept among the papers,
    // because it can't be brought back once it is void.
    std::string sell(const std::vector<std::string>& lots, u32 pounds, const std::string& credited = "")
    {
        Clerk& at = day_.clerk("bloominvoice", "SI");
        at.press("clear");
        at.type("NM", 1, "CUST1", "name");
        if (!credited.empty()) at.type("TO", 1, credited, "credit_invoice");
        date(at, credited.empty() ? 6 : 5);
        for (u16 line = 1; line <= lots.size(); ++line) {
            at.type("IN", line, lots[line - 1u], "inventory");
            at.type("UM", line, "L", "quantity");
            at.type("QO", line, std::to_string(pounds), "quantity");
        }
        file(at);
        if (credited.empty()) keep("bloominvoice", "SI", rec::seed_si::file, 1, {{"QS", 1, "quantity", 70}});
        return newest(rec::seed_si::file, 1);
    }

    std::string mistype(const Paper& paper)
    {
        if (paper.columns.empty()) return "";
        const Paper::Column& column = day_.one_of(paper.columns);
        Clerk& at = day_.clerk(paper.program, paper.screen);
        const Picture before = picture();
        answers.told.clear();
        at.show(paper.number);
        // Read from the screen before anything is typed, and typed back just as it stood there.
        // With 80 percent a right 28000000 is first filed as 22400000 and then as 28000000 again.
        const std::string right = at.text(column.label, column.line);
        const std::string wrong =
            column.other ? column.other : std::to_string(s8btd(right.c_str()) * column.percent / 100);
        for (const std::string& typed : {wrong, right}) {
            // Shown anew for the second round, too, since file() has cleared the screen.
            at.show(paper.number);
            at.type(column.label, column.line, typed, column.function);
            file(at);
            if (seen_wrong_) seen_wrong_();
        }
        const std::string fault = unlike(picture(), before);
        return fault.empty() ? ""
                             : told(paper, std::string(column.label) + " " + wrong + " and " + right + " again", fault);
    }

    // Void and back must leave no trace in accounts, lots and varieties. There is one comparison,
    // after both; the void state itself is not judged.
    std::string end(const Paper& paper)
    {
        Clerk& at = day_.clerk(paper.program, paper.screen);
        const Picture before = picture();
        answers.told.clear();
        for (const char ending : {'V', 'U'}) {
            end_as(at, paper, ending);
        }
        const std::string fault = unlike(picture(), before);
        return fault.empty() ? "" : told(paper, "void and back", fault);
    }

    // Ends with all that the programs told since the caller emptied answers.told, so callers empty
    // it before they begin.
    static std::string told(const Paper& paper, const std::string& what, const std::string& fault)
    {
        return std::string(paper.screen) + " " + paper.number + ", " + what + ":\n" + fault + answers.told;
    }

    SeedDay& day_;
    const std::string number_;
    const bool is_closed_later_;
    std::function<void()> seen_wrong_;  // while a document is not as it was
    std::string contract_;
    bool is_paid_at_once_ = false;
    std::vector<Paper> papers_;
    u32 credit_ = 0;
    // Drawn once for the whole chain: 5000 to 7900 in steps of 100. It needs day_, which is
    // declared above it and so is set first.
    const std::string advanced_ = std::to_string(5000 + 100 * day_.any(30));
    std::vector<std::string> statements_, settled_;
};

// One lot that is bought, sold, given back and sold out, on days in any order: whatever is put right is as it was.
class OneLot
{
public:
    // Numbers 1, 4, 7 and so on also clean the lot between the other steps.
    OneLot(SeedDay& day, u32 number) : day_(day), lot_("Q" + std::to_string(number)), is_cleaned_(number % 3 == 1) {}

    std::string run()
    {
        answers.says_yes = [] { return true; };
        answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
        lot_address_ = make_lot(lot_);
        std::string fault;
        const u32 count = 2 + day_.any(4);
        for (u32 n = 0; n < count && fault.empty(); ++n) {
            answers.told.clear();
            // The first step is always a purchase. Later ones are drawn, and their dates lie up to
            // five days back in any order, so a sale may be dated before the purchase that covers
            // it.
            n == 0 || day_.chance(45) ? buy() : sell();
            fault = empty_fault();
            if (is_cleaned_ && fault.empty() && on_hand() > 100 && day_.chance(50)) clean(), fault = empty_fault();
        }
        // From the last paper to the first, until one leaves a fault. Each is back in its right
        // state before the next one is touched.
        for (size_t left = papers_.size(); left && fault.empty(); --left) fault = put_right(papers_[left - 1]);
        std::string told;
        for (const std::string& one : done_) told += "  " + one + "\n";
        return fault.empty() ? "" : "lot " + lot_ + "\n" + told + fault + answers.told;
    }

private:
    // What the lot has by now; an empty one is worth nothing.
    std::string empty_fault()
    {
        const Record lot(rcred(1, lot_address_));
        i64 worth = 0;
        for (u16 line = 1; line <= fdlin(lot, rec::lot::worth); ++line)
            worth += s8btd(fdget(lot, rec::lot::worth, line));
        const i64 there = fixget<i64>(lot, rec::lot::on_hand);
        // Writes into the last entry of done_, so a step has to be noted there before this is
        // called.
        done_.back() += "   -> " + std::to_string(there / 10000) + " " + std::to_string(worth);
        // Five purchases of 1000 pounds at 40000 come to 2000000 cents, so even with a quantity
        // mistyped by half the worth stays far below this.
        constexpr i64 absurd = 10'000'000;  // it never has that much
        // An empty lot may keep nothing, not even a cent. One that holds seed may be a cent below
        // zero from rounding. A lot that is oversold may have a worth below zero, as long as it is
        // not absurd.
        return (!there && worth) || (there > 0 && worth < -1) || std::abs(worth) > absurd
                   ? "a lot of " + std::to_string(there / 10000) + " is worth " + std::to_string(worth) + "\n"
                   : "";
    }
    static std::string days_ago(int days) { return std::string(ctext(stodt2000(u16(gbl->G_sys_date - days))).line()); }
    i64 on_hand() const { return fixget<i64>(Record(rcred(1, lot_address_)), rec::lot::on_hand) / 10000; }
    // 100 to 1000 in whole hundreds. It hides the function of the same name outside the class,
    // which adds the four places; clean() therefore writes ::quantity where it wants that one.
    std::string quantity() { return std::to_string(100 * (1 + day_.any(10))); }

    void buy()
    {
        const int days = int(day_.any(6));
        const i64 there = on_hand();
        // Seed goes back to the vendor as a purchase of less than nothing: no more than the first
        // purchase brought, and no more than is there now.
        const bool goes_back = first_bought_ && there > 0 && day_.chance(25), keeps_a_tenth = day_.chance(30);
        const std::string much = goes_back ? std::to_string(-std::min(there, first_bought_)) : quantity();
        // What goes back is credited at the first price or at nine tenths of it: 20000 gives
        // 18000. The vendor then keeps a tenth, and the lot must bear the difference.
        const u32 price = !goes_back      ? 20000 + 10000 * day_.any(3)
                          : keeps_a_tenth ? first_price_ / 10 * 9
                                          : first_price_;
        // While first_bought_ is 0 nothing can go back, so the quantity remembered here is above
        // zero.
        if (!first_bought_) first_bought_ = std::stoi(much), first_price_ = price;
        Clerk& at = day_.clerk("cropbills", "PI");
        at.press("clear");
        at.type("NM", 1, "VEND1", "name");
        at.type("DT", 1, days_ago(days), "date");
        at.type("IN", 1, "ALF100." + lot_, "inventory");
        at.type("QO", 1, much, "quantity");
        at.type("UP", 1, std::to_string(price), "quantity");
        file(at);
        const std::string number = newest(rec::seed_pi::file, rec::seed_pi::number);
        papers_.push_back({"cropbills", "PI", number, {{"QR", 1, "quantity", 150}, {"UP", 1, "quantity", 130}}});
        done_.push_back("PI " + number + " " + days_ago(days) + " " + much + " at " + std::to_string(price));
    }
    void sell()
    {
        const int days = int(day_.any(6));
        const std::string much = quantity();
        // The first SI among the papers is a sale and not a credit, since a credit is entered only
        // when one is there already. The screen is made a string so that texts are compared and
        // not pointers.
        const auto found =
            std::ranges::find_if(papers_, [](const Paper& one) { return one.screen == std::string("SI"); });
        const bool is_credit = found != papers_.end() && day_.chance(20);
        const std::string sold = is_credit ? found->number : "";
        Clerk& at = day_.clerk("bloominvoice", "SI");
        at.press("clear");
        at.type("NM", 1, "CUST1", "name");
        if (is_credit) at.type("TO", 1, sold, "credit_invoice");
        at.type("DT", 1, days_ago(days), "date");
        at.type("IN", 1, "ALF100." + lot_, "inventory");
        at.type("UM", 1, "L", "quantity");
        // A credit is for 100 pounds, the smallest quantity that a sale can have.
        at.type("QO", 1, is_credit ? "100" : much, "quantity");
        file(at);
        const std::string number = newest(rec::seed_si::file, 1);
        papers_.push_back({"bloominvoice", "SI", number, {}});
        // A credit keeps no columns, and by that put_right() knows to leave it alone.
        if (!is_credit) papers_.back().columns = {{"QS", 1, "quantity", 150}};
        done_.push_back("SI " + number + " " + days_ago(days) + " " + (is_credit ? "credit 100 of " + sold : much));
    }
    void clean()  // it stays where it is
    {
        // run() comes here only with more than 100 pounds on hand, so half of it is still 50 or
        // more.
        const i64 much = day_.chance(50) ? on_hand() : on_hand() / 2;
        Clerk& at = day_.clerk("conditioning", "PROCESS");
        at.press("clear");
        at.type("PR", 1, "1,K", "procflag");
        at.type("IF", 1, "ALF100." + lot_, "inventory");
        at.type("QF", 1, ::quantity(much), "quantity");
        // Nothing, a coating or seed of another lot goes in beside it, so that foreign cost comes
        // into the lot as well. The second product line is emptied, for all of it ends in the
        // first.
        const std::string beside = day_.one_of<std::string>({"", "COAT1", "ALF100.A5"});
        if (!beside.empty()) {
            at.type("IF", 2, beside, "inventory");
            at.type("QF", 2, ::quantity(20), "quantity");
            at.type("IT", 2, "", "inventory");
        }
        at.type("IT", 1, "ALF100." + lot_, "inventory");
        at.type("QT", 1, ::quantity(much * 9 / 10), "quantity");
        // Sometimes 10 pounds go off into another lot and must take their share of the worth with
        // them.
        if (day_.chance(30)) {
            at.type("IT", 2, "ALF100.A2", "inventory");
            at.type("QT", 2, ::quantity(10), "quantity");
        }
        file(at);
        const std::string number = newest(rec::process::file, rec::process::number);
        papers_.push_back({"conditioning", "PROCESS", number, {{"QF", 1, "quantity", 95}, {"QT", 1, "quantity", 80}}});
        done_.push_back("PROCESS " + number + " " + std::to_string(much));
    }
    std::string put_right(const Paper& paper)
    {
        const Picture before = picture();
        Clerk& at = day_.clerk(paper.program, paper.screen);
        std::string fault;
        for (const Paper::Column& column : paper.columns) {
            answers.told.clear();
            at.show(paper.number);
            const std::string right = at.text(column.label, column.line);
            const std::string wrong = std::to_string(s8btd(right.c_str()) * column.percent / 100);
            for (const std::string& typed : {wrong, right}) {
                at.show(paper.number);
                at.type(column.label, column.line, typed, column.function);
                file(at);
                done_.push_back(paper.number + " " + column.label + " " + typed);
                // Looked at after the wrong filing, too: the lot then differs from before, but
                // must not be worth something while it is empty. The full comparison has to wait
                // until the right value is back.
                if ((fault = empty_fault()).size()) return fault;
            }
            if (fault = unlike(picture(), before); fault.size()) return fault;
        }
        answers.told.clear();
        if (paper.columns.empty()) return "";  // credits don't come back
        for (const char ending : {'V', 'U'}) {
            end_as(at, paper, ending);
            done_.push_back(paper.number + " " + ending);
            if ((fault = empty_fault()).size()) return fault;
        }
        return unlike(picture(), before);
    }

    SeedDay& day_;
    const std::string lot_;
    const bool is_cleaned_;
    DMA lot_address_ = 0;
    i64 first_bought_ = 0;
    u32 first_price_ = 0;
    std::vector<Paper> papers_;
    std::vector<std::string> done_;
};

void answer_about_trucks()  // each brings all that it is for
{
    // Trucks and SharedCrop both start with this. It looks at the end of what was told, like the
    // answers of a chain, and replaces whatever the run before had set.
    answers.says_yes = [] { return !answers.told.ends_with("Will the rest come later\n"); };
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
    answers.told.clear();
}

// Seed that comes on trucks and is billed: whichever of these papers is put right, void or typed anew, and in whatever order,
// its lot costs what the bills say, and nothing is left where received seed waits for them.
class Trucks
{
public:
    Trucks(SeedDay& day, u32 number) : day_(day), lot_("T" + std::to_string(number)) {}

    std::string run()
    {
        answer_about_trucks();
        lot_address_ = make_lot(lot_);
        const Picture before = picture();
        const u32 loads = 1 + day_.any(3), bills = day_.chance(60) ? 1 : 2;
        u32 all = 0;
        const u32 usual = day_.any(3) * 10000;
        for (u32 n = 0; n < loads; ++n) all += load(100 * (2 + day_.any(5)), day_.chance(70) ? usual : 15000);
        for (u32 n = 0, left = all; n < bills; ++n) {
            // The last bill takes what is left. A first of two takes 100 up to 100 less than all:
            // of 600 it is 100 to 500. This needs at least 200 in all, which a single load already
            // brings.
            const u32 its = n + 1 == bills ? left : 100 * (1 + day_.any(left / 100 - 1));
            bill(its);
            left -= its;
        }
        // At least 100 pounds stay in the lot, so there is always a worth to compare.
        if (day_.chance(80)) sell(100 * (1 + day_.any(all / 100 - 1)));
        std::string fault = unlike_by_hand(before);
        for (u32 n = 0; n < 4 && fault.empty(); ++n) {
            answers.told.clear();
            disturb();
            if (day_.chance(40)) disturb();
            // Two remedies may be waiting, and either may go first. Each is copied and taken off
            // the list before it runs, since erasing it would destroy the function that is to be
            // called.
            while (!back_.empty()) {
                const size_t at = day_.any(u32(back_.size()));
                const auto put_right = back_[at];
                back_.erase(back_.begin() + i64(at));
                put_right();
            }
            fault = unlike_by_hand(before);
        }
        std::string told;
        for (const std::string& one : done_) told += "  " + one + "\n";
        return fault.empty() ? "" : "lot " + lot_ + "\n" + told + fault + answers.told;
    }

private:
    // Quantity and cost are what the truck should have, not what a mistake has made of it; the
    // remedies type them again from here. While is_busy is set, a remedy for it waits in back_.
    struct Truck {
        std::string number;
        u32 quantity, cost;
        bool is_busy = false;
    };
    struct Bill {
        std::string number;
        u32 quantity, price;
        bool is_busy = false;
    };

    void did(const std::string& what)
    {
        const Record lot(rcred(1, lot_address_));
        i64 worth = 0;
        for (u16 line = 1; line <= fdlin(lot, rec::lot::worth); ++line)
            worth += s8btd(fdget(lot, rec::lot::worth, line));
        done_.push_back(what + "   -> " + std::to_string(fixget<i64>(lot, rec::lot::on_hand) / 10000) + " " +
                        std::to_string(worth));
    }
    u32 load(u32 pounds, u32 cost)
    {
        Clerk& at = day_.clerk("conditioning", "PROCESS");
        at.press("clear");
        at.type("PR", 1, "6", "procflag");
        at.type("IT", 1, "ALF100." + lot_, "inventory");
        at.type("QT", 1, quantity(pounds), "quantity");
        // Without a cost the column is left alone, and the load comes in without one until it is
        // billed.
        if (cost) at.type("AT", 1, std::to_string(cost), "SpreadCosts");
        file(at);
        trucks_.push_back({newest(rec::process::file, rec::process::number), pounds, cost});
        did(trucks_.back().number + " brings " + std::to_string(pounds) + " at " + std::to_string(cost));
        return pounds;
    }
    void bill(u32 pounds)
    {
        const u32 price = 20000 + 1000 * day_.any(10);
        Clerk& at = day_.clerk("cropbills", "PI");
        at.press("clear");
        at.type("NM", 1, "VEND1", "name");
        at.type("IN", 1, "ALF100." + lot_, "inventory");
        at.type("QR", 1, std::to_string(pounds), "quantity");
        at.type("UP", 1, std::to_string(price), "quantity");
        file(at);
        bills_.push_back({newest(rec::seed_pi::file, rec::seed_pi::number), pounds, price});
        did(bills_.back().number + " bills " + std::to_string(pounds) + " at " + std::to_string(price));
    }
    void sell(u32 pounds)
    {
        Clerk& at = day_.clerk("bloominvoice", "SI");
        at.press("clear");
        at.type("NM", 1, "CUST1", "name");
        at.type("IN", 1, "ALF100." + lot_, "inventory");
        at.type("UM", 1, "L", "quantity");
        at.type("QO", 1, std::to_string(pounds), "quantity");
        file(at);
        sold_ += pounds;
        did("sells " + std::to_string(pounds));
    }
    void correct(bool is_bill, const std::string& number, const char* label, const std::string& text)
    {
        Clerk& at = is_bill ? day_.clerk("cropbills", "PI") : day_.clerk("conditioning", "PROCESS");
        at.show(number);
        at.type(label, 1, text, "quantity");
        file(at);
        did(number + " " + label + " " + text);
    }
    void end(bool is_bill, const std::string& number, char ending)
    {
        Clerk& at = is_bill ? day_.clerk("cropbills", "PI") : day_.clerk("conditioning", "PROCESS");
        end_as(at, Paper{.program = "", .screen = "", .number = number, .columns = {}}, ending);
        did(number + " " + ending);
    }

    // What is to be done until all is right again stands in back_.
    void disturb()
    {
        if (day_.chance(60)) {
            const size_t n = day_.any(u32(trucks_.size()));
            Truck& truck = trucks_[n];
            // A paper that is already disturbed is left as it is, so that two remedies don't meet
            // on one document. The second disturbance of a round may therefore do nothing.
            if (std::exchange(truck.is_busy, true)) return;
            switch (day_.any(3)) {
                case 0:
                    // One to five thirds of the right quantity: a truck of 300 is filed with 100
                    // to 500.
                    correct(false, truck.number, "QT", quantity(truck.quantity * (1 + day_.any(5)) / 3));
                    // The remedy keeps the index and not the reference, because a truck typed anew
                    // makes trucks_ grow and may move its elements.
                    back_.push_back([this, n] {
                        correct(false, trucks_[n].number, "QT", quantity(trucks_[n].quantity));
                        trucks_[n].is_busy = false;
                    });
                    return;
                case 1:
                    end(false, truck.number, 'V');
                    back_.push_back([this, n] {
                        end(false, trucks_[n].number, 'U');
                        trucks_[n].is_busy = false;
                    });
                    return;
                default:
                    end(false, truck.number, 'V');
                    back_.push_back([this, n] {
                        // Looked at before the load is entered: if a bill is still wrong or void
                        // at this moment, the worth is no longer compared for this lot, only its
                        // quantity and the waiting account.
                        has_come_later_ |= std::ranges::any_of(bills_, &Bill::is_busy);
                        load(trucks_[n].quantity, day_.chance(50) ? trucks_[n].cost : 0);
                        // load() has put the new truck at the end. It takes the place of the void
                        // one, so that indexes held by other remedies stay right, and it comes
                        // with is_busy off.
                        trucks_[n] = trucks_.back();
                        trucks_.pop_back();
                    });
            }
            return;
        }
        const size_t n = day_.any(u32(bills_.size()));
        Bill& its = bills_[n];
        if (std::exchange(its.is_busy, true)) return;
        switch (day_.any(4)) {
            case 0:
                // A changed price is no mistake to be undone: it becomes the right one, and the
                // calculation by hand uses it from now on. So nothing is put into back_.
                its.price = 20000 + 1000 * day_.any(10);
                correct(true, its.number, "UP", std::to_string(its.price));
                its.is_busy = false;
                return;
            case 1:
                correct(true, its.number, "QR", std::to_string(its.quantity * (1 + day_.any(3)) / 4));
                back_.push_back([this, n] {
                    correct(true, bills_[n].number, "QR", std::to_string(bills_[n].quantity));
                    bills_[n].is_busy = false;
                });
                return;
            default:
                end(true, its.number, 'V');
                back_.push_back([this, n] {
                    end(true, bills_[n].number, 'U');
                    bills_[n].is_busy = false;
                });
        }
    }

    std::string unlike_by_hand(const Picture& before)
    {
        // What the lot must have, from trucks, bills and sales alone. If 600 pounds came and are
        // billed at 20000, they cost 120000 cents; with 200 sold, 400 are left for 80000. It holds
        // only when back_ is empty, since the lists have the right values and not the mistyped
        // ones.
        i64 all = 0, cents = 0;
        for (const Truck& one : trucks_) all += one.quantity;
        for (const Bill& one : bills_) cents += i64(one.quantity) * one.price / 100;
        const i64 left = all - sold_, worth = cents * left / all;
        krt_end_read();
        const Record lot(rcred(1, lot_address_));
        i64 is = 0;
        for (u16 line = 1; line <= fdlin(lot, rec::lot::worth); ++line) is += s8btd(fdget(lot, rec::lot::worth, line));
        std::string fault;
        // The quantity must agree exactly; the worth may be 3 cents off, because programs round at
        // each step and this rounds at the end.
        if (fixget<i64>(lot, rec::lot::on_hand) != left * 10000 || (!has_come_later_ && std::abs(is - worth) > 3))
            fault = "  has " + std::to_string(fixget<i64>(lot, rec::lot::on_hand) / 10000) + " for " +
                    std::to_string(is) + ", by hand " + std::to_string(left) + " for " + std::to_string(worth) + "\n";
        // The space ends the account's number, so longer numbers that begin alike are not meant.
        for (const auto& [what, cents_now] : picture())
            if (what.starts_with("9990 ") && cents_now != (before.contains(what) ? before.at(what) : 0))
                fault += "  " + what + " " + std::to_string(cents_now) + "\n";
        return fault;
    }

    SeedDay& day_;
    const std::string lot_;
    DMA lot_address_ = 0;
    u32 sold_ = 0;
    bool has_come_later_ = false;  // than what was sold: without its bill a truck that is typed anew is another one
    std::vector<Truck> trucks_;
    std::vector<Bill> bills_;
    std::vector<std::function<void()>> back_;
    std::vector<std::string> done_;
};

// Growers who share a contract are paid by bills of their own, some for a little more or less than is theirs, and by a
// settlement. Whatever came in between, nothing is left where received seed waits for its money.
class SharedCrop
{
public:
    SharedCrop(SeedDay& day, u32 number) : day_(day), lot_("G" + std::to_string(number)) {}

    std::string run()
    {
        answer_about_trucks();
        begin();
        make_lot(lot_);
        agree();
        // Other runs may have left something in the account, so only the change since here counts.
        const i64 before = reserved();
        // One to three loads of 2000 to 10000 pounds, each followed by up to two bills. A last
        // load may come without bills, and the settlement has to deal with whatever is open.
        for (u32 n = 1 + day_.any(3); n; --n) {
            load(1000 * (2 + day_.any(9)));
            for (u32 bills = day_.any(3); bills; --bills) bill();
            if (!bills_.empty() && day_.chance(30)) put_right(day_.one_of(bills_));
        }
        if (day_.chance(30)) load(1000 * (2 + day_.any(9)));
        if (day_.chance(20)) pay("INDIRT");
        pay("LATER PAYMENTS");
        i64 left = reserved() - before;
        if (!left && day_.chance(50)) {  // statements don't come back: the growers are paid anew
            pay_anew();
            left = reserved() - before;
        }
        std::string told;
        for (const std::string& one : done_) told += "  " + one + "\n";
        return left ? "lot " + lot_ + "\n" + told + "  leaves " + std::to_string(left) + "\n" + answers.told : "";
    }

private:
    static void begin()
    {
        const Record company(rconel(1, rec::one::company));
        const u16 last = fdlin(company, rec::company::settings);
        // The setting stays in the company's record for later runs, so it is added only if it is
        // not there yet. The early way out gives the record back unchanged.
        for (u16 line = 1; line <= last; ++line)
            if (line_of(company, rec::company::settings, line) == "RECEIVERHASCOSTS=Y") return krt_rollback();
        fdput(company, rec::company::settings, u16(last + 1), "RECEIVERHASCOSTS=Y");
        rcwrt(1, company);
        krt_commit();
    }
    static i64 reserved()
    {
        krt_end_read();
        i64 cents = 0;
        // Added up from the journal itself and not taken from a kept balance. Void entries don't
        // count. Accounts and amounts belong together by their line.
        each(rec::tj::file, [&](DMA, MMD* entry) {
            if (fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void) return;
            for (u16 line = 1; line <= rllin(entry, rec::tj::account); ++line)
                if (rlget(entry, rec::tj::account, line) == account_numbered("2020"))
                    cents += s8btd(fdget(entry, rec::tj::amount, line));
        });
        return cents;
    }
    void did(const std::string& what) { done_.push_back(what + "   -> " + std::to_string(reserved())); }
    void agree()
    {
        const DMA known = find_text(1, gbl->poix1[1], "G601");
        const Record from(rcred(1, known));
        const Record own = document::copy_of(from);
        // The copy keeps the terms and the growers' shares, but needs its own number and none of
        // the old contract's documents or crop, or else seed of other runs would count for it.
        fdput(own, rec::seed_po::number, 1, lot_.c_str());
        while (rllin(own, rec::seed_po::documents)) rldel(own, rec::seed_po::documents, 1);
        for (const u16 relation : {rec::seed_po::pcontract, rec::seed_po::crop}) rlput(own, relation, 1, 0);
        own->MMD_RCD->RCD_mlDMA = 0;
        rcwrt(1, own);
        krt_commit();
    }
    void load(u32 pounds)
    {
        Clerk& at = day_.clerk("conditioning", "RECEIVER");
        at.press("clear");
        answers.row = 1000;  // another truck
        at.type("GC", 1, lot_, "contract");
        // The answers are shared by all steps, so the row is set for this one prompt and put back
        // at once.
        answers.row = 0;
        at.type("IT", 1, "ALF100." + lot_, "inventory");
        // The truck weighs 16000 empty, so exactly the given pounds come in, as came_ counts them.
        at.type("GW", 1, std::to_string(16000 + pounds), "gross_tare");
        at.type("TW", 1, "16000", "gross_tare");
        file(at);
        came_ += pounds;
        did("comes " + std::to_string(pounds));
    }
    void bill()
    {
        const bool is_growers = day_.chance(70);
        i64& billed = is_growers ? growers_ : owners_;
        // The grower has six tenths of the crop and the landlord four. After 5000 pounds the
        // grower may bill 3000, less what was billed before; if that was too much, nothing is
        // billed until more has come.
        const i64 left = came_ * (is_growers ? 6 : 4) / 10 - billed;
        if (left <= 0) return;
        // In thousandths of what is left. 1050 bills 3150 where 3000 are due, 985 bills 2955, and
        // the exact share is there twice so that it comes up more often.
        static const std::vector<i64> parts = {1000, 1000, 1003, 1017, 1050, 985, 500, 300};
        const i64 much = left * day_.one_of(parts) / 1000;
        billed += much;
        Clerk& at = day_.clerk("cropbills", "PI");
        at.press("clear");
        at.type("NM", 1, is_growers ? "GROW1" : "LAND1", "name");
        at.type("IN", 1, "ALF100." + lot_, "inventory");
        at.type("QR", 1, std::to_string(much), "quantity");
        at.type("UP", 1, day_.chance(70) ? "21000" : "20000", "quantity");
        file(at);
        bills_.push_back(newest(rec::seed_pi::file, rec::seed_pi::number));
        did(std::string(is_growers ? "grower" : "landlord") + " bills " + std::to_string(much) + " of " +
            std::to_string(left) + ": " + bills_.back());
    }
    // Either void and back, or another price that stays. The second is not undone, since the
    // waiting account must come out even at whatever price the bill has.
    void put_right(const std::string& number)
    {
        Clerk& at = day_.clerk("cropbills", "PI");
        if (day_.chance(50)) {
            for (const char ending : {'V', 'U'})
                end_as(at, Paper{.number = number}, ending), did(number + " " + ending);
            return;
        }
        at.show(number);
        at.type("UP", 1, day_.chance(50) ? "22000" : "19000", "quantity");
        file(at);
        did(number + " costs something else");
    }
    void pay(const char* screen)
    {
        Clerk& at = day_.clerk("settleup", screen);
        at.press("clear");
        const bool settles = std::string(screen) != "INDIRT";
        fdput(nullptr, at.prompt(settles ? "KD" : "FR"), 1, settles ? "4" : "5000");
        at.press("list_due");
        // Read before the payment, so that the report shows who was listed as due when it was
        // made.
        std::string listed;
        for (u16 line = 1; !at.text("NM", line).empty(); ++line)
            listed += " " + at.text("NM", line) + " " + at.text("LF", line);
        at.press("pay_due");
        did(screen + listed);
    }

    void pay_anew()
    {
        // First all are collected and then made void, so that the file isn't changed while it is
        // being walked through. What was paid is compared as text: 4 passes, 3 and an empty one
        // don't.
        std::vector<std::string> made;
        each(rec::seed_pi::file, [&](DMA, MMD* bill) {
            const Record order(rcred(1, rlget(bill, rec::seed_pi::order, 4)));
            if (line_of(bill, rec::seed_pi::paid_as, 1) > "3" && order && line_of(order, rec::seed_po::number) == lot_)
                made.push_back(line_of(bill, rec::seed_pi::number));
        });
        for (const std::string& number : made)
            end_as(day_.clerk("cropbills", "PI"), Paper{.number = number}, 'V'), did(number + " V");
        // A grower's own bill may change between the two settlements, and the second must take
        // that into account.
        if (!bills_.empty() && day_.chance(50)) put_right(day_.one_of(bills_));
        pay("LATER PAYMENTS");
    }

    SeedDay& day_;
    const std::string lot_;
    // In pounds: what came in all, and what grower and landlord have billed of it, corrections of
    // price left aside.
    i64 came_ = 0, growers_ = 0, owners_ = 0;
    std::vector<std::string> bills_;
    std::vector<std::string> done_;
};

}  // namespace

// An empty answer means that nothing was wrong. Here and in the three below the number names the
// lots, so it should differ from call to call.
std::string seed_shared(SeedDay& day, u32 number) { return SharedCrop(day, number).run(); }

std::string seed_trucks(SeedDay& day, u32 number) { return Trucks(day, number).run(); }

std::string seed_lot(SeedDay& day, u32 number) { return OneLot(day, number).run(); }

std::string seed_chain(SeedDay& day, u32 number) { return Chain(day, number).run(); }
