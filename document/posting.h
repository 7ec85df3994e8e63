// Documents that post to the journal: checks, receipts, journal entries and all that follow. Beside the life of whatever
// is kept (kept.h) they have an entry in the books, periods, and void and unvoid. What differs stands in a PostingKind.
//
// Every such document keeps its number in field 1, its entries in relation 1 (the entry first, then an automatic
// reversal or the reversing entries of a void) and its flag word in the last two fixed bytes.
#pragma once
#include "goods.h"
#include "kept.h"
#include "rec/tj.h"

#pragma GCC visibility push(default)
namespace document
{

constexpr int POSTING_NUMBER = 1, POSTING_ENTRIES = 1, POSTING_STATUS = -2;

struct posting_pmt : kept_pmt {
    u16 p_BV, p_PC;
};

struct posting_static : kept_static {
    DMA lasttjDMA;
    MMD* tjMMD;
    u16 big_void, big_void_on;  // the document is void; its mark is painted
    u16 ChangeTJ;               // may work outside the period
    u16 IsFundAccounting;
};

Record entry_of(u16 dbcur, MMD* document, u16 line = 1);  // its first journal entry, or another one
Record name_of(u16 dbcur, MMD* entry);

// Fields of a document name the lines of its entry. The amount of one, 0 = it has none.
i64 posted_amount(const Filed& filed, int field, u16 line);
void show_posted_account(const Filed& filed, int field, u16 line, u16 prompt, bool with_text = true);

// How a prompt is searched.
using Compare = Find;
struct PostingRow {
    u16 posting_pmt::*prompt;
    Slot slot;
    int sign;
};
template <class Prompts>
constexpr PostingRow key_row(u16 Prompts::*prompt, Compare test, int at = 0, int sign = 1)
{
    const u16 parts = test == Find::item ? u16(at + 1) : u16(0);
    return {static_cast<u16 posting_pmt::*>(prompt), {As::nothing, test, at, {parts}}, sign};
}

struct Posting;

// A program leaves out whatever has a default here that fits.
struct PostingKind {
    const char* screen;     // "CD"
    const char* file_name;  // in the audit log; its journal entries "TJ of ..."
    const char *title, *short_title;
    const char* number_word;            // "check": what can't be blank
    const char* taken_word;             // "Disbursement": whose number it was
    const char* shared_word = nullptr;  // ... when it was one of shared_numbers
    const char* has_been_used;
    Right right;
    int void_right;  // bits that open the void question
    db_file GBL::*file;
    db_index GBL::*index;
    u16 entry_kind;                 // TJ_
    u16 state_mask = 0, state = 0;  // documents of a shared file that belong to this screen
    int user_field;                 // of "#0"
    std::vector<int> line_fields;   // filing makes these slots anew from the screen
    std::vector<u16> line_relations;
    std::vector<PostingRow> search;  // beside number, date, name and flags

    Counter (*counter)(const Posting&);
    MMD* (*shared_numbers)(const Posting&) = nullptr;  // index of other documents with the same numbers
    void (*put_defaults)(Posting&);                    // on an empty screen
    void (*keep_defaults)(Posting&) = nullptr;         // as they were then: what was typed was only looked for
    void (*show_own)(Posting&);                        // from document and entry, before the plain fields
    std::string (*described_by)(const Posting&);       // behind its number in the menu line
    u16 (*links_behind)(const Posting&);               // prompts behind the current one whose links are typed with it
    bool (*is_final)(Posting&) = nullptr;              // may no longer be changed; told so
    bool (*refuses)(Posting&);                         // before filing; told why, and the cursor placed
    bool (*write_own)(Posting&);                       // the document's slots, its entry and what it does to others
    bool (*take_back)(Posting&, Fate);                 // what it did to others, before its entry leaves the books
    std::vector<u16> (*touched)(const Posting&) = nullptr;  // prompts whose links name what filing changes
    bool (*objects)(Posting&, Fate) = nullptr;  // the program's own questions before a void, unvoid or delete
    void (*keep_copy)(Posting&);                // what a copy leaves out
    void (*after_filing)(Posting&) = nullptr;   // on paper, for instance
    void (*resolve_key)(Posting&, u16 prompt) = nullptr;
    void (*look_up)(u16 prompt) = nullptr;  // the name, account, item or document typed under the cursor
    i32 (*search_own)(Posting&, const Filed&, u16 prompt) = nullptr;
    bool (*is_hidden)(const Posting&, MMD* document) = nullptr;  // from browsing
    PickList (*make_list)(PWS*);
    void (*list_row)(Posting&, PickList&, DMA address, const Filed&);
};

struct KindOfPosting {  // made before the life that refers to it
    const Kind as_kept_;
};

// The running program's document as the shared steps see it.
struct Posting final : private KindOfPosting, Kept {
    Posting(const PostingKind& k, PWS* p, u16 db, posting_static& b, posting_pmt& prompts);

    const PostingKind& kind;
    posting_static& block;
    posting_pmt& pmt;
    std::vector<Goods> goods = {};  // moved by the lines on file, until the new lines are known

    bool is_void() const { return status() & STATUS_VOID; }
    void release_records() { release(); }

    Counter counter() const override { return kind.counter(*this); }
    PickList make_list() const override { return kind.make_list(pws); }
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    const char* taken_by(ctext number) const override;
    bool is_hidden(MMD* document) const override { return kind.is_hidden && kind.is_hidden(*this, document); }
    void put_defaults() override { kind.put_defaults(*this); }
    void keep_defaults() override;
    void show_own() override { kind.show_own(*this); }
    std::string described_by() const override { return kind.described_by(*this); }
    u16 links_behind(u16) const override { return kind.links_behind(*this); }
    bool is_final() override { return kind.is_final && kind.is_final(*this); }
    bool refuses() override;
    void touches(Touched& t) const override;
    bool write_own() override { return kind.write_own(*this); }
    bool take_back(Fate fate) override;
    bool objects(Fate fate) override { return kind.objects && kind.objects(*this, fate); }
    void keep_copy() override { kind.keep_copy(*this); }
    void after_filing() override;
    void resolve_key(u16 prompt) override;
    i32 search_own(const Filed& filed, u16 prompt) override;

    void release() override;
    void read_beside() override;
    bool hold_beside() override;
    void forget_beside() override { block.lasttjDMA = 0; }
    Record beside(MMD* document) const override { return entry_of(dbcur, document); }
    MMD* held_beside() const override { return block.tjMMD; }
    u16 date_of(const Filed& filed) const override;
    DMA party_of(const Filed& filed) const override;
    i32 search_beside(const Filed& filed, const Mapped& row) override;
    std::optional<std::unordered_set<DMA>> about(DMA name) const override;
    bool period_allows_filing() override;
    void lock_further(const std::vector<Record>& held) override;
    void empty_lines() override;
    bool withdraw() override;
    void log_refiled(MMD* old_document, MMD* old_entry) const override;
    void log_ended(u16 event) const override;
    void put_further_defaults() override;
    void mark_void() override;
    const Ending* choose_ending() override;
    bool carry_out(const Ending& ending) override;
};

// ---- Start and end
void map_shared_labels(Posting& m);
// A program lists what its screen has beside the prompts that all have.
template <class Prompts, size_t Labels, size_t Fields>
void map_prompts(Posting& m, Prompts& prompts, const LabelOf<Prompts> (&labels)[Labels],
                 const FieldOf<Prompts> (&fields)[Fields])
{
    map_labels(prompts, labels);
    map_shared_labels(m);
    for (const FieldOf<Prompts>& f : fields) add_row(m, {prompts.*f.prompt, 0, {As::text, Find::nothing, f.field}, 1});
}
bool start_posting(PWS* pws, posting_static& block, const Right& right);  // false: the screen leaves
void begin_posting(Posting& m);  // after prompts and accounts: search, empty screen, the document handed down
void quit_posting(Posting& m);

// ---- Display
Record show_posted_name(const Posting& m, const Filed& filed);  // on "NM"; empty = it is nobody's
void say_void(Posting& m);
void show_entry(Posting& m);  // the journal entry, on its screen

// ---- Prompts
void enter_date(Posting& m);
void enter_flags(Posting& m);
Record enter_posted_account(Posting& m, GL& account);  // its record, when one was chosen
bool choose_centre(Posting& m, GL& account);           // typed on "PC"

// ---- Filing
bool is_closed(const Posting& m, u16 day);  // for this user
// Holds an entry of the document; null when it has none there. False: another user has it, and was named.
bool hold_entry(const Posting& m, u16 line, MMD*& entry);
bool period_allows(const Posting& m, u16 day, const char* what, const char* verb);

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
    i64 sum() const;
    void turn_around();  // for an automatic reversal
    // Files the entry as the document's first, or its second; 0 = refused, and the user knows.
    DMA file(Posting& m, u16 day, bool second = false);
    DMA file(const Heading& heading) const;  // of a document without a screen

private:
    std::vector<TMS_line> lines_;
    std::vector<DMA> owners_;
};
// What an account lacks follows from the document's profit centre, then from the workstation's.
GL centres_of(const Posting& m);
GL with_centres(const GL& centres, GL account);

// What a line of a check or receipt posted; amounts as they stand in the entry.
struct FundedLine {
    GL account;
    i64 amount;
    GL discount_account;
    i64 discount;
    DMA document;
};
// Each fund (profit centre 1) gets its share of the money that moved on a cash account without one.
void add_fund_lines(Posting& m, JournalMap& map, const std::vector<FundedLine>& lines, const GL& cash);

}  // namespace document
#pragma GCC visibility pop
