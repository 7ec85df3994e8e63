// The way of a cost through the stock: seed that was bought turns out to cost more, or less, when some of it is sold
// already, or made into something else. Whoever took of it since takes on his part, at the average that a lot has; and
// so does what was made of it, or came back into another lot. A void document remembers its part, for when it comes back.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include "moving_average.h"
#include "seed_lines.h"

#pragma GCC visibility push(default)
namespace seed
{

using Came = std::map<When, i64>;                    // how much by which load, in whatever it is counted
When load_on(MMD* process, u16 line);                // all that comes out of others is one
std::string name_of_load(const When& load);          // wherever it stands by now
When load_named(const std::string& name, When own);  // own: without a name
Came by_load(const Came& came, i64 cents);           // shared out, to the last cent
std::string came_text(const Came& came);             // as a grower's statement remembers it
Came came_of(MMD* bill, u16 line);                   // as it remembers it
Came ran_by_load(MMD* bill, u16 line, i64 cents);    // of what that line brought

Worth spread_like(i64 cents, const Worth& like);
DMA stock_of(u16 dbcur, const Seed& seed);  // a lot, or bags and chemicals that stand in none

class CostRuns
{
public:
    // filed: says itself what it costs. While it comes back, no lot has its seed yet.
    // before: as it is on file, while its lines are written anew.
    explicit CostRuns(u16 dbcur, DMA filed = 0, bool comes_back = false, MMD* before = nullptr)
        : dbcur_(dbcur), filed_(filed), comes_back_(comes_back), before_(before)
    {
    }
    CostRuns(CostRuns&&) = default;
    // Documents before that day stay as they are, too, like those of closed books.
    void leave_before(u16 first_open) { first_open_ = first_open; }
    void leave_out(DMA document) { left_out_ = document; }  // it names other lots already than it has taken from

    // So much more, or less, came than documents say by now. Asked before the lot changes.
    void add(const Seed& seed, const Heaps& more);
    void add_money(const Seed& seed, const std::map<When, Worth>& more);     // by the loads for which it is
    void exchange(const Seed& seed, const Heaps& before, const Heaps& now);  // all that a document brought, and brings
    // So much comes into a lot from which more was taken than it had: who took that is told what it costs.
    void add_missing(const Seed& seed, const Heaps& more);
    // What a grower's statement, or a trucker's bill, made seed cost where that went: it ends, or comes back.
    void add_remembered(MMD* bill, bool ends);
    void add_sold(MMD* invoice, const std::vector<SeedMove>& before);  // which was corrected, and is written
    // The filed document has taken other seed until now, or none. Asked once the lot has changed.
    void take_otherwise(const Seed& seed, std::span<const SeedMove> before);
    // All of it, until now; or that for which no bill has brought such costs yet. Below 0: for which one has.
    Came came_to(const Seed& seed, const Worth& such = {});
    // What a line would cost, had it taken so much from the beginning. Nothing: that isn't told by moves.
    std::optional<Worth> cost_had_it_taken(const SeedMove& line, i64 quantity);
    // The same of a lot that was named since, in place of another one. Below 0: what comes back.
    std::optional<Worth> cost_had_it_named(const Seed& seed, i64 quantity, const SeedMove& in_place_of);
    // What comes back of a sale, while others lack seed of that lot.
    std::optional<Worth> cost_while_short(const Seed& seed, i64 quantity, DMA sold);
    // The same where nobody says of which sale, and nothing is left: what the last of it has come to cost.
    std::optional<Worth> cost_of_last(const Seed& seed, i64 quantity);

    Heap price_of_missing(const Seed& seed);

    bool empty() const;
    std::string users() const;                             // documents whose cost changes: "7003, P8004"
    std::string former_users() const;                      // those of them that are older than this period
    std::string closed() const { return named(closed_); }  // those that stay, since the books of their time are closed
    void touches(Touched& t) const;
    // False: another user holds one of them, and was named. What documents of closed books should bear is posted today,
    // in a document of its own, which the cause lists: a bill or process that is about to be written.
    bool carry_out(MMD* cause) const;
    static std::string named(const std::set<std::string>& numbers);  // as many as a question has room for

private:
    struct Part {
        SeedMove line;
        Worth worth;
        bool stays = false;  // its document does
    };
    using Line = std::pair<DMA, std::pair<const SeedSlots*, u16>>;
    struct Told {  // a move, with what its document says of it
        SeedMove move;
        DMA filed;                // as When
        bool comes_back;          // all of it, by the same process
        bool passes_on;           // and something that comes out bears its cost
        bool is_void, is_sealed;  // in books that nobody opens again
        u16 posted, received;     // days; 0: none
        When made;                // what came out
        bool is_found;            // by a count: nobody has carried that
        DMA contract;             // on which it was received, or which it pays
        DMA credited;             // of what comes back, whose sale it was
        bool has_credits;         // of what was sold, some came back
        Came ran, paid;           // of money without seed: for how much of each load, and its cents
    };
    struct Paid {
        Worth worth{};
        DMA contract = 0;         // for which that was; 0: nobody says
        DMA since = being_filed;  // the first document that has paid
        i64 quantity = 0;         // for so much
        DMA came_on = 0;          // the contract of a load that is there
    };
    using Money = std::map<When, Paid>;  // by load; growers' loads for which nobody has paid are there, too
    struct History;
    struct Makers;
    struct Time {
        bool is_closed, is_former;
    };
    struct Taker {
        const SeedMove* move;
        Taking taking;
        bool is_closed;  // the books of its time are
        bool passes_on;  // what it bears: processes, and sales of which some came back
    };
    struct Rest {  // of an empty lot: which taking has it
        size_t last = 0;
        Worth worth{};
    };
    struct Stock {
        DMA address = 0;
        Seed seed;
        Heaps came, more;                         // as it is on file; and what changes of it
        std::shared_ptr<const History> history;   // on file; others may look at the same
        std::deque<Told> own;                     // of the document that is being written anew
        std::vector<std::pair<Line, When>> made;  // what came out of other lots, whose cost may change
        Money money, more_money;                  // for what came, alike
        std::map<When, Worth> along;              // freight on the bills of what came: part of that
        std::set<When> found;                     // by counts
        std::deque<Taker> takers, back;           // back: in the same lot at once
        std::deque<Bears> before;
        Rest rest_before;
        Worth lost{};                // that is posted
        bool is_taken_anew = false;  // by the document that is filed: how much is left isn't known yet
    };
    static std::vector<const Taking*> takings_of(const Stock& stock);
    Stock& stock(const Seed& seed);
    Bears bears_among(const Seed& seed, const Taking& another);  // behind those that were filed before it
    Bears come_back(const Seed& seed, i64 quantity, DMA sold);
    static Line line_of(const SeedMove& move);
    static Told told_of(u16 dbcur, const SeedMove& move, MMD* document);
    std::shared_ptr<const History> history_of(const Seed& seed, MMD* record) const;
    static bool leaves(const Stock& stock, const When& load);
    Rest rest_of_empty(Heap rest, std::span<const Taking* const> takings, std::span<const Worth> costs) const;
    static void add_money(Money& money, const When& load, const Paid& more);
    static Heap* in_place_of(const When& left, const Paid& paid, Heaps& came, const Money& money);
    static Heaps with_money(Heaps came, const Money& money);
    std::vector<std::pair<const Stock*, const Told*>> paid_for_what_leaves() const;
    bool remember_what_left(MMD* cause) const;
    static Worth later_cost_in(const Stock& stock, const SeedMove& move);
    void add_move(Stock& stock, const Told& told, Heap& first);
    bool is_written_anew(DMA document) const;
    bool is_closed_on(const Told& told);
    std::string users_among(const std::set<DMA>* documents) const;
    void run(const Seed& seed);
    std::set<DMA> bear(Stock& stock);  // documents that pass on what they bear
    void tell_who_brings_back(const Stock& stock, const Heaps& came, std::set<DMA>& documents);
    std::vector<Seed> pass_on(DMA document);                                  // to other lots
    std::vector<Seed> share_out(MMD* process);                                // to what was made
    std::vector<Seed> give_back(MMD* invoice, std::vector<SeedMove> before);  // to what a customer returned
    void come_to_own_lot(const SeedMove& sold);
    bool put(const SeedMove& line, const Worth& worth, bool stays);
    bool post_later_costs(MMD* cause) const;

    const u16 dbcur_;
    const DMA filed_;
    const bool comes_back_;
    MMD* const before_;
    DMA left_out_ = 0;
    u16 first_open_ = 0;
    std::map<u16, Time> days_;
    std::set<DMA> former_;  // documents of former periods whose books are open
    std::map<Line, Part> parts_;
    std::map<DMA, std::pair<Seed, Worth>> lost_;  // by empty lots, beside what is posted
    std::map<DMA, Stock> stocks_;
    std::shared_ptr<Makers> makers_;
    std::set<std::string> closed_;
};

// Whoever changes what others have taken seed for is asked first, and most of all in a former period: most houses never
// close their books. His document remembers the answer, for when it is filed again, becomes void or comes back.
struct FormerPeriods {
    u16 left_before;  // what left before that day keeps its cost, and the difference is posted today
    u16 answered_in;  // the period that began then

    static FormerPeriods of(MMD* document);
    void remember(MMD* document) const;
    // "Seed of this invoice", and "since": null where only former periods are asked about. The first of the runs tells who
    // has taken of it.
    void ask(const char* what, const char* when, std::span<const CostRuns> runs);
};

// What a line has come to cost, beside what it did to its lot, since the books of its time were closed. As the lot has it:
// below nothing for who took of it.
Worth later_cost(u16 dbcur, const SeedMove& line);
Worth later_cost_while_void(u16 dbcur, const SeedMove& line);  // with which it returns
// Of a sale or process that becomes void, or returns: that goes along. False: another user holds a lot, and was named.
bool take_later_costs(u16 dbcur, MMD* document, bool ends);
// Of a sale on which other lots are typed, or whose lines stand elsewhere by now. What a lot is no longer charged with, it
// has again.
bool move_later_costs(u16 dbcur, std::span<const SeedMove> before, std::span<const SeedMove> now);
// The first line with such a cost whose lot stands nowhere by now. Null: there is none.
const SeedMove* left_with_later_cost(u16 dbcur, std::span<const SeedMove> before, std::span<const SeedMove> now);

// Journal documents by which a bill or process has changed what seed of closed books costs: " - J1003, J1004".
std::string later_documents(u16 dbcur, MMD* document);

// Lines on which another quantity or place is typed by now cost what they would have from the beginning, whatever the lot
// has come to cost since. What came back does so at what it cost then.
void cost_as_taken(u16 dbcur, std::span<const SeedMove> before, std::vector<SeedMove>& now);
// What comes back costs what it left at, where its invoice is known. Else it costs what its lot does; a new one, what such
// seed usually does.
void cost_as_sold(u16 dbcur, DMA invoice, std::vector<SeedMove>& back);
// Others have sold more of a lot than there was. What a sale no longer takes is theirs, until it takes that again. They
// have the rest of the cost, too, once the lot is empty.
bool share_missing(u16 dbcur, MMD* invoice, std::span<const SeedMove> before, std::span<const SeedMove> now);
// An invoice on which another lot is typed by now: what came back of it costs what that does.
bool sell_anew(u16 dbcur, MMD* invoice, const std::vector<SeedMove>& before);

}  // namespace seed
#pragma GCC visibility pop
