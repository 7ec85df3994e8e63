// The life of one item: bought, sold, brought back, sent back. What was typed wrong and is put right, void for a while, or
// deleted and typed anew, leaves the stock worth what it would be had all been typed right at first.
#include "lives.h"
#include <random>
#include "audit.h"
#include "../../company/builder/clerk.h"
#include "get.h"
#include "rec/inv.h"

namespace
{

// Draws a short random history of bills, sales and memos for one item, files it twice through the
// clerks' screens and compares the stock that results. life() gives both runs the same papers,
// each run with a new item of its own: the first is typed right, the second has a slip that the
// constructor of Life also puts right. Then the second run voids its papers in random order and
// must be left with nothing. The order of Kind is the index into desks and clerks_, and its last
// two are the memos.
enum class Kind : u8 { bill, sale, from_customer, to_vendor };
// any_papers() draws a slip as 1 + any(5), so none must stay first and a new slip needs a larger
// number there. Only price and quantity change what is typed; the others void or delete a paper
// with the right figures.
enum class Slip : u8 { none, price, quantity, was_void, typed_anew, typed_late };

struct Paper {
    Kind kind;
    i64 quantity, cost;  // pieces, and cents of one
    // 99 stands for no paper. At most six are drawn, so it lies beyond them all, and in until it
    // means that nothing is ever put right.
    size_t of;           // the sale or bill that it corrects
    Slip slip;
    size_t until;  // that many papers are there when it is put right
    i64 wrong;     // quantity or cost
};

struct Method {
    const char* name;
    int flags;
};
constexpr Method methods[] = {
    {"FIFO", 0}, {"LIFO", rec::inv::f_last_first}, {"AVERAGE", rec::inv::f_average}, {"LAST", rec::inv::f_unit_cost}};

// cost is null where the program types no cost on that screen; fill() then leaves it out.
struct Desk {
    const char *program, *screen, *quantity, *cost;
};
constexpr Desk desks[] = {{"billdesk", "PI", "QR", "UP"},
                          {"bloominvoice", "SI", "QO", nullptr},
                          {"custnotes", "CUSTNOTES", "QA", nullptr},
                          {"vendnotes", "VENDNOTES", "QA", "UC"}};

std::string add_item(const std::string& number, int flags)
{
    Record item(rcalc(0, rec::inv::file));
    fdput(item, rec::inv::number, 1, number.c_str());
    fdput(item, rec::inv::description, 1, number.c_str());
    fixput<u16>(item, rec::inv::flags, u16(flags));
    fixput<i64>(item, rec::inv::base_price, 300000);
    rlput(item, rec::inv::accounts, 1, account_numbered("1300"));
    rlput(item, rec::inv::accounts, 3, account_numbered("5000"));
    rlput(item, rec::inv::accounts, 5, account_numbered("4000"));
    rcwrtd(0, item.release());
    krt_commit();
    return number;
}

class Life
{
public:
    // papers is kept by reference and must outlive the Life. All filing is done here, so
    // afterwards each slip has been put right.
    Life(const std::vector<Paper>& papers, std::string item, bool slips)
        : papers_(papers), item_(std::move(item)), slips_(slips), numbers_(papers.size())
    {
        for (const Desk& desk : desks) clerks_.push_back(std::make_unique<Clerk>(desk.program, desk.screen));
        for (size_t n = 0; n < papers_.size(); ++n) {
            file(n, slips_);
            note();
            if (!slips_) continue;
            const Paper& p = papers_[n];
            if (p.slip == Slip::typed_anew) {
                end(n, 'D');
                file(n, false);
                note();
            }
            if (p.slip == Slip::was_void) end(n, 'V'), note();
            // until is an index: 2 means just after papers_[2] was filed. As k goes up, a wrong
            // bill is put right before the credits that took over its price and its until.
            for (size_t k = 0; k <= n; ++k)
                if (papers_[k].until == n) put_right(k), note();
        }
    }

    void end_all(std::mt19937& random)
    {
        std::vector<size_t> order(papers_.size());
        for (size_t n = 0; n < order.size(); ++n) order[n] = n;
        told += "---- all void\n";
        std::shuffle(order.begin(), order.end(), random);
        for (const size_t n : order) end(n, 'V'), note();
    }

    i64 worth() const
    {
        krt_end_read();
        return worth_in_books(Record(rcred(0, find_text(0, gbl->invix1[1], item_.c_str()))).get());
    }
    i64 pieces() const
    {
        krt_end_read();
        const Record item(rcred(0, find_text(0, gbl->invix1[1], item_.c_str())));
        i64 count = 0;
        for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
            count += s8btd(fdget(item, rec::inv::stock_quantity, line));
        // Quantities have four decimals, so 100000 is 10 pieces. The lines are summed first, as
        // the division cuts off fractions.
        return count / 10000;
    }
    std::string told;

private:
    void note() { told += "   " + std::to_string(pieces()) + " for " + std::to_string(worth()) + "\n"; }
    void fill(Clerk& at, const Desk& desk, const Paper& p, bool wrong)
    {
        const i64 quantity = wrong && p.slip == Slip::quantity ? p.wrong : p.quantity,
                  cost = wrong && p.slip == Slip::price ? p.wrong : p.cost;
        at.type(desk.quantity, 1, std::to_string(quantity), "quantity");
        if (at.text("IN").empty()) at.type("IN", 1, item_, "inventory");
        // The field gets hundredths of a cent: a cost of 1000 is typed as 100000.
        if (desk.cost) at.type(desk.cost, 1, std::to_string(cost * 100), "quantity");
        told += std::string(desk.screen) + " " + std::to_string(quantity) + " at " + std::to_string(cost) + "\n";
    }

    void file(size_t n, bool wrong)
    {
        const Paper& p = papers_[n];
        const Desk& desk = desks[size_t(p.kind)];
        Clerk& at = *clerks_[size_t(p.kind)];
        at.press("clear");
        const bool from_vendor = p.kind == Kind::bill || p.kind == Kind::to_vendor, is_memo = p.kind > Kind::sale;
        if (is_memo) at.type("DC", 1, "CREDIT", "c_d_flag");
        at.type("NM", 1, from_vendor ? "MILL" : "SMITH", p.kind == Kind::sale ? "name" : "names");
        if (is_memo && p.of < n) at.type("TO", 1, numbers_[p.of], "credit_invoice");
        fill(at, desk, p, wrong);
        answers.told.clear();
        numbers_[n] = at.text("NO");
        at.press("file");
        static const std::string raised = "Assigning ";
        // The number on the screen before filing holds unless the answers tell of another. Of
        // "Assigning 1002 to" the word 1002 is taken; later credits, corrections and endings find
        // the paper by it.
        if (const size_t at_word = answers.told.rfind(raised); at_word != std::string::npos) {
            const size_t number = at_word + raised.size();
            numbers_[n] = answers.told.substr(number, answers.told.find(' ', number) - number);
        }
        told += "  " + numbers_[n] + " " + answers.told;
    }

    void put_right(size_t n)
    {
        const Paper& p = papers_[n];
        if (p.slip == Slip::was_void) return end(n, 'U');
        if (p.slip == Slip::typed_late) return end(n, 'D'), file(n, false);
        if (p.slip != Slip::price && p.slip != Slip::quantity) return;
        Clerk& at = *clerks_[size_t(p.kind)];
        at.show(numbers_[n]);
        told += "right: " + numbers_[n] + " ";
        const Desk& desk = desks[size_t(p.kind)];
        // desk.cost can't be null here: any_papers() leaves a price slip only on bills and on the
        // vendors' credits for them.
        if (p.slip == Slip::price)
            at.type(desk.cost, 1, std::to_string(p.cost * 100), "quantity");
        else
            at.type(p.kind == Kind::sale ? "QS" : desk.quantity, 1, std::to_string(p.quantity), "quantity");
        answers.told.clear();
        at.press("file");
        told += answers.told;
    }

    void end(size_t n, char how)
    {
        Clerk& at = *clerks_[size_t(papers_[n].kind)];
        at.show(numbers_[n]);
        // Has to be set before the key is pressed. V voids the paper, U takes that back and D
        // deletes it.
        answers.ending = how;
        answers.told.clear();
        at.press("delet");
        told += std::string(1, how) + " " + numbers_[n] + " " + answers.told + "\n";
    }

    const std::vector<Paper>& papers_;
    const std::string item_;
    const bool slips_;
    std::vector<std::string> numbers_;
    std::vector<std::unique_ptr<Clerk>> clerks_;
};

// Keeps the history possible when typed right: there never falls below zero, and a credit takes no
// more than is left of its paper. left runs parallel to all, so whatever is added to one needs its
// number in the other.
std::vector<Paper> any_papers(std::mt19937& random, u32 slips)
{
    const auto any = [&random](u32 below) { return i64(random() % below); };
    std::vector<Paper> all = {{Kind::bill, 10, 1000, 99, Slip::none, 99, 0}};
    std::vector<i64> left = {10};  // of each paper, that may go back
    i64 there = 10;
    for (u32 n = 2 + u32(any(4)); n; --n) {
        Paper p{Kind(any(4)), 1 + any(12), 500 + 100 * any(15), 99, Slip::none, 99, 0};
        if (p.kind == Kind::sale) p.quantity = std::min(p.quantity, there);
        if (p.kind > Kind::sale) {
            const Kind corrected = p.kind == Kind::to_vendor ? Kind::bill : Kind::sale;
            for (size_t k = 0; k < all.size(); ++k)
                if (all[k].kind == corrected && left[k]) p.of = k;
            if (p.of == 99) continue;
            p.quantity = std::min(p.quantity, left[p.of]);
            // Of a bill of 10 with 8 sold, 10 are left but only 2 are there, so at most 2 go back,
            // at the price of the bill.
            if (p.kind == Kind::to_vendor) p.quantity = std::min(p.quantity, there), p.cost = all[p.of].cost;
            left[p.of] -= p.quantity;
        }
        if (p.quantity <= 0) continue;
        there += p.kind == Kind::bill || p.kind == Kind::from_customer ? p.quantity : -p.quantity;
        all.push_back(p);
        left.push_back(p.quantity);
    }
    for (; slips; --slips) {
        const size_t at = size_t(any(u32(all.size())));
        Paper& p = all[at];
        p.slip = Slip(1 + any(5));
        if (p.slip == Slip::price && p.kind != Kind::bill) p.slip = Slip::was_void;
        p.until = at + size_t(any(u32(all.size() - at)));
        // A price of 1000 becomes 10000 or 100, a quantity of 4 becomes 5 or 6.
        p.wrong = p.slip == Slip::price ? (any(2) ? p.cost * 10 : p.cost / 10) : p.quantity + (any(2) ? 1 : 2);
        const bool takes_what_is_there = p.slip == Slip::was_void || p.slip == Slip::quantity;
        if (takes_what_is_there) p.until = at;  // else others leave in their place
        if (p.slip == Slip::typed_late && p.kind == Kind::sale) p.slip = Slip::typed_anew;
        // A bill at 1 with credits of vendors at 2 and 3 is deleted and typed anew after 3, before
        // any other kind of paper follows.
        if (p.slip == Slip::typed_late)
            for (p.until = at; p.until + 1 < all.size() && all[p.until + 1].kind == Kind::to_vendor;) ++p.until;
        if (p.slip != Slip::price || any(3) == 0) continue;
        for (size_t k = at + 1; k <= p.until; ++k)  // a credit has the price of its bill
            if (all[k].kind == Kind::to_vendor && all[k].of == at) {
                all[k].wrong = p.wrong;
                all[k].slip = Slip::price;
                all[k].until = p.until;
            }
    }
    return all;
}

}  // namespace

std::string life(u32 seed, bool aloud)
{
    std::string fault;
    for (const Method& method : methods) {
        // Seeded anew, so that each method has to cost the same papers.
        std::mt19937 random(seed);
        const std::vector<Paper> papers = any_papers(random, 1);
        const std::string name = method.name + std::to_string(seed);
        Life right(papers, add_item(name + "A", method.flags), false),
            slips(papers, add_item(name + "B", method.flags), true);
        const i64 more = slips.worth() - right.worth();
        std::string own;
        // A worth that is off by up to 5 passes; the pieces must agree exactly.
        if (std::abs(more) > 5 || slips.pieces() != right.pieces())
            own += name + " is worth " + std::to_string(slips.worth()) + " in place of " +
                   std::to_string(right.worth()) + "\n";
        slips.end_all(random);
        // Here nothing may remain, neither above nor below zero.
        if (slips.worth() || slips.pieces())
            own += name + ": " + std::to_string(slips.pieces()) + " for " + std::to_string(slips.worth()) +
                   " are left of nothing\n";
        if (aloud || !own.empty()) fault += own;
        // With aloud there is text even when all is well, so only without it does an empty answer
        // mean no fault.
        if (aloud) fault += right.told + "---- with a slip\n" + slips.told + "\n";
    }
    return fault;
}
