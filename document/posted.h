// Documents that post to the journal: checks, receipts, journal entries and all that follow. Beside the life of
// whatever is kept (kept.h) they have an entry in the books, periods, and void and unvoid.
// Relation 1 keeps their entries: the entry first, then an automatic reversal or the reversing entries of a void.
#pragma once
#include "kept.h"
#include "rec/tj.h"

#pragma GCC visibility push(default)
namespace document
{

constexpr u16 POSTED_ENTRIES = 1;

class JournalMap;

struct posted_pmt : kept_pmt {
    u16 p_BV, p_PC;
};

struct posted_static : kept_static {
    DMA entry_address;
    MMD* entry;
    u16 big_void, big_void_on;  // the document is void; its mark is painted
    u16 IsFundAccounting;
};

Record entry_of(u16 dbcur, MMD* document, u16 line = 1);  // its first journal entry, or another one
Record name_of(u16 dbcur, MMD* entry);

// Fields of a document name the lines of its entry. The amount of one, 0 = it has none.
i64 posted_amount(const Filed& filed, int field, u16 line);
i64 posted_total(const Filed& invoice);  // what is owed of it, and what was paid at once; of a purchase below nothing
GL account_posted(const Filed& filed, int field, u16 line);
void show_posted_account(const Filed& filed, int field, u16 line, u16 prompt, bool with_text = true);

// Slots of a program's table: what the entry says on the lines that a field names.
namespace slots
{
constexpr Slot entry_date() { return {As::nothing, Find::date}; }
constexpr Slot entry_name() { return {As::nothing, Find::name}; }
constexpr Slot amounts(int field, int sign = 1)
{
    Slot slot{As::nothing, Find::amounts, field};
    slot.sign = sign;
    return slot;
}
constexpr Slot posted_account(int field = 0) { return {As::nothing, Find::account, field}; }  // 0 = all lines
constexpr Slot goods(u16 relation) { return {As::nothing, Find::item, relation, {u16(relation + 1)}}; }
constexpr Slot address(int field) { return {As::text, Find::address, field}; }
}  // namespace slots

using FundShares = std::map<DMA, i64>;  // amounts by fund; 0: without one

class Posted : public Kept
{
public:
    Posted(const Kind& k, PWS* p, u16 db, posted_static& b, posted_pmt& prompts)
        : Kept(k, p, db, b, prompts), block(b), pmt(prompts)
    {
    }

    posted_static& block;
    posted_pmt& pmt;
    bool has_new_owner = false;         // who has paid nothing of it yet: payments stay with whom it was about before
    std::optional<FundShares> paid_by;  // what each fund owed of it when it was paid, while it is filed again

    bool posts() const override { return true; }
    bool is_void() const { return status() & STATUS_VOID; }

    // Programs that have rules of their own ask these, too.
    bool refuses() override;
    void touches(Touched& t) const override;

    // Whose relation 1 holds the entries: the document, or one of the general journal that stands there for it, which
    // write_own makes before it posts. 0 = it has none yet.
    virtual DMA entries_of(MMD* document) const;
    // When it is made void: the entry on that line gets a reversal, else it leaves the books. Reversals stand behind all
    // entries, or in pairs, each behind its own.
    virtual bool reverses(u16) const { return true; }
    virtual bool reverses_in_pairs() const { return false; }
    virtual bool has_unvoid() const { return true; }
    virtual void comes_back() {}       // it is unvoided: what it did to others is done again as it was
    bool has_effect() const override;  // while its entry stands in the books: never taken back twice
    // What follows from its lines, and none of them says.
    virtual void post_further(JournalMap&) const {}
    void release() override;
    void read_beside() override;
    bool hold_beside() override;
    void forget_beside() override { block.entry_address = 0; }
    Record beside(MMD* document) const override;
    MMD* held_beside() const override { return block.entry; }
    u16 date_of(const Filed& filed) const override;
    DMA party_of(const Filed& filed) const override;
    i32 search_beside(const Filed& filed, const Mapped& row) override;
    std::optional<std::unordered_set<DMA>> about(DMA name) const override;
    bool period_allows_filing() override;
    void lock_further(const std::vector<Record>& held) override;
    void empty_lines() override;
    void note_payers();  // before its lines are made anew
    bool withdraw() override;
    void log_refiled(MMD* old_document, MMD* old_entry) const override;
    void log_ended(u16 event) const override;
    void put_further_defaults() override;
    void mark_void() override;
    const Ending* choose_ending() override;
    bool carry_out(const Ending& ending) override;
};

// ---- Start and end
bool start_posted(PWS* pws, posted_static& block, const Right& right);  // false: the screen leaves
void begin_posted(Posted& m);  // after prompts and accounts: search, empty screen, the document handed down
void leave_posted(Posted& m);

// ---- Display
Record show_posted_name(const Posted& m, const Filed& filed);  // on "NM"; empty = it is nobody's
void say_void(Posted& m);
void show_entry(Posted& m);  // the journal entry, on its screen

// ---- Prompts
void enter_date(Posted& m);
void enter_flags(Posted& m);
Record enter_posted_account(Posted& m, GL& account);  // its record, when one was chosen
bool choose_centre(Posted& m, GL& account);           // typed on "PC"

// ---- Filing
void warn_of_year(PWS* pws, u16 day);
bool is_closed(u16 day);  // for this user
u16 today_in_period();    // for what the system files itself
// Holds an entry of the document; null when it has none there. False: another user has it, and was named.
bool hold_entry(const Posted& m, u16 line, MMD*& entry);
bool delete_entries(Posted& m);  // and the document that stands in the journal for it

// The record that lists the entries of the one on the screen. Another one than that is held, and written on its own.
class Entries
{
public:
    explicit Entries(const Posted& m);
    MMD* list() const { return list_; }  // null = there is none yet, or another user has it, and was named
    bool stand_elsewhere() const { return bool(other_); }
    u16 count() const { return list_ ? rllin(list_, POSTED_ENTRIES) : u16(0); }
    bool write() const { return !other_ || rcwrt(dbcur_, other_); }
    MMD* take() { return other_.release(); }  // to delete it

private:
    const u16 dbcur_;
    Record other_;
    MMD* list_;
};
bool period_allows(u16 day, const char* what, const char* verb);
bool day_allows_run(u16 day, const char* what, const char* verb);  // the same for many at once, which no slip may date

struct Heading {  // of an entry
    u16 dbcur, day, kind;
    DMA name, document;
    u16 flags = TJ_ORDINARY;
    MMD* before = nullptr;  // the document's old entry; it is taken
};

// The amounts and accounts of a document on their way to the journal.
class JournalMap
{
public:
    // Number of the line in the entry. The owner is the name whose invoice it settles, when the document has another.
    u16 add(i64 amount, const GL& account, DMA owner = 0);
    // The same, and the document's line keeps that number.
    void add(MMD* document, int field, u16 document_line, i64 amount, const GL& account, DMA owner = 0);
    i64 sum() const;
    const TMS_line& line(u16 number) const { return lines_[number - 1u]; }
    FundShares funds_owing(u16 total) const;  // how they share in what that line says
    void turn_around();                       // for an automatic reversal
    // Files the entry as the document's first, or with TJ_SECOND its second; 0 = refused, and the user knows.
    DMA file(Posted& m, u16 day, u16 flags = TJ_ORDINARY);
    DMA file(const Heading& heading, const Posted* m = nullptr) const;  // null: a document without a screen

private:
    std::vector<TMS_line> lines_;
    std::vector<DMA> owners_;
};
// What an account lacks follows from the document's profit centre, then from the workstation's.
GL centres_of(const Posted& m);
GL with_centres(const GL& centres, GL account, DMA corrected = 0);
// The accounts of one document as it posts them. When another centre was typed on its head since, those follow that had
// the former one, as the account of its total has.
class Placing
{
public:
    Placing() = default;
    Placing(const Posted& m, const GL& total);
    GL operator()(const GL& account) const { return with_centres(centres_, account, corrected_); }

private:
    GL centres_{};
    DMA corrected_ = 0;
};

// What a line of a check or receipt posted; amounts as they stand in the entry.
struct FundedLine {
    GL account;
    i64 amount;
    GL discount_account;
    i64 discount;
    DMA document;
    // Where each vendor has entries of his own, those of the name that is paid, and their lines that say what he is owed.
    std::vector<std::pair<DMA, u16>> owed = {};
    i64 before = 0;  // what others have paid of that
};
// Each fund (profit centre 1) gets its share of the money that moved on a cash account without one.
void add_fund_lines(Posted& m, JournalMap& map, const std::vector<FundedLine>& lines, const GL& cash);
void add_fund_lines(u16 dbcur, JournalMap& map, const std::vector<FundedLine>& lines, const GL& cash);

bool keeps_funds(MMD* company);
FundShares funds_owing(MMD* entry, u16 total);
// A payment took its money from the funds by their shares of that day, and by those they must still owe what it paid.
bool refuses_other_funds(const Posted& m, const FundShares& paid_by, const FundShares& now);
// The same for an invoice: what a fund has sold is owed to it, and its tax and costs are its own.
void add_fund_lines(u16 dbcur, JournalMap& map, MMD* company, MMD* invoice);
void add_fund_lines(JournalMap& map, MMD* company, u16 total);  // the same, for one line, which comes first

}  // namespace document
#pragma GCC visibility pop
