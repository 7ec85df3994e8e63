// Documents that post to the journal: checks, receipts, journal entries and all that follow. They share one life:
// shown, held for change with their journal entry, filed in one piece, void, unvoid, deleted, found again. What
// differs stands in a PostingKind.
//
// Every such document keeps its number in field 1, its entries in relation 1 (the entry first, then an automatic
// reversal or the reversing entries of a void) and its flag word in the last two fixed bytes.
#pragma once
#include "document.h"
#include "goods.h"
#include "keys.h"
#include "picklist.h"
#include "rec/tj.h"

#pragma GCC visibility push(default)
namespace document
{

constexpr int POSTING_NUMBER = 1, POSTING_ENTRIES = 1, POSTING_STATUS = -2;
constexpr u16 POSTING_VOID = 0x1, POSTING_REFILED = 0x4;

struct posting_pmt : screen_pmt {  // prompts that all their screens have
    u16 p_VAR[10];                 // "#0" to "#9"
    u16 p_NO, p_DT, p_NM, p_FL, p_BV, p_PC;
};

// The block that the static blocks of the programs begin with.
struct posting_static {
    DMA documentDMA;  // 0 = a new one
    DMA lasttjDMA;
    MMD *documentMMD, *tjMMD;
    MMD* company_defaults;
    u16 plist[40], flist[40], NumPrompts;  // prompts that show fields as they stand
    u16 bad_name;
    u16 bad_account, ba_field, ba_line;  // an account that was refused, and where
    u16 altered;                         // filing replaces a document
    u16 savscreen, copyscreen;           // after filing: show it again, keep the values as a new one
    u16 locked;                          // "Change:"
    u16 screen_changed;
    u16 load_defs, screen_date;
    u16 big_void, big_void_on;  // the document is void; its mark is painted
    u16 ChangeTJ;               // may work outside the period
    u16 IsFundAccounting;
    u16 IsDeleting;             // what may no longer be changed can still be made void
    u16 searching;              // keys were just set: the next walk begins at the start
    std::bitset<512> typed_on;  // prompts on which the user typed since the screen was empty
    uchar header[100], dateS[10];
    uchar date_shown[10];  // dateS when the screen was emptied
    HotPrint hot_print;
    SRH sr;
};

enum class Fate : uchar { refiled = 'E', voided = 'V', unvoided = 'U', deleted = 'D' };

struct Posting;

struct Filed {  // a document as it stands on file
    MMD *document, *entry;
};

Record entry_of(u16 dbcur, MMD* document, u16 line = 1);  // its first journal entry, or another one
Record name_of(u16 dbcur, MMD* entry);
Record show_posted_name(const Posting& m, const Filed& filed);  // on "NM"; empty = it is nobody's

// Fields of a document name the lines of its entry. The amount of one, 0 = it has none.
i64 posted_amount(const Filed& filed, int field, u16 line);
void show_posted_account(const Filed& filed, int field, u16 line, u16 prompt, bool with_text = true);

// What a key typed on a prompt is compared with.
enum class Compare : u8 {
    text,       // field of the document, all lines
    number,     // whole numbers in a field
    date,       // of the entry
    day,        // date in a field
    name,       // of the entry
    address,    // field with a name and address; empty = those of the entry's name
    flags,      // of the document
    amounts,    // of the entry's lines that a field names; sign as the screen shows them
    account,    // of the entry's lines that a field names; 0 = all
    item,       // relation to an item, behind it its parts
    documents,  // relation to documents, by address or number
    own         // the program's own test
};
struct PostingRow {
    u16 posting_pmt::*prompt;
    Compare test;
    int slot = 0, sign = 1;
};
template <class Prompts>
constexpr PostingRow key_row(u16 Prompts::*prompt, Compare test, int slot = 0, int sign = 1)
{
    return {static_cast<u16 posting_pmt::*>(prompt), test, slot, sign};
}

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

// The running program's block as the shared steps see it.
struct Posting {
    const PostingKind& kind;
    PWS* pws;
    u16 dbcur;
    posting_static& block;
    posting_pmt& pmt;
    std::vector<Record>* held = nullptr;  // what a new document is about to change, locked and read
    std::vector<Goods> goods = {};        // moved by the lines on file, until the new lines are known

    Record take_held(DMA address);  // empty when it isn't among them
    u16 file() const { return (KRT_get_global()->*kind.file)[dbcur]; }
    MMD* index() const { return (KRT_get_global()->*kind.index)[dbcur]; }
    u16 status() const;  // flag word of the document on file, 0 = a new one
    bool is_void() const { return status() & POSTING_VOID; }
    void release_records();
};

// ---- Start and end
void map_shared_labels(posting_pmt& prompts);
void add_field(posting_static& block, u16 prompt, int field);
// A program lists what its screen has beside the prompts that all have.
template <class Prompts, size_t Labels, size_t Fields>
void map_prompts(Posting& m, Prompts& prompts, const LabelOf<Prompts> (&labels)[Labels],
                 const FieldOf<Prompts> (&fields)[Fields])
{
    map_shared_labels(prompts);
    map_labels(prompts, labels);
    m.block.NumPrompts = 0;
    add_field(m.block, prompts.p_NO, POSTING_NUMBER);
    for (const FieldOf<Prompts>& f : fields) add_field(m.block, prompts.*f.prompt, f.field);
    for (u16 d = 0; d < 10; ++d) add_field(m.block, prompts.p_VAR[d], m.kind.user_field + d);
}
bool start_posting(PWS* pws, posting_static& block, const Right& right);  // false: the screen leaves
void begin_posting(Posting& m);  // after prompts and accounts: search, empty screen, the document handed down
void clear_posting(Posting& m);  // "Add:" with the next number
void clear_entry(Posting& m);    // and drops the search
void quit_posting(Posting& m);

// ---- Display and change
void open_posting(Posting& m, DMA document);  // from file, in place of what the screen shows
void show_posting(Posting& m);
bool is_of_screen(const Posting& m, DMA document);  // screens that share a file show their own documents only
bool begin_change(Posting& m);                      // did_it_change; false when it was refused
// Functions of a prompt run ahead of the screen's did_it_change. Those that move the cursor or fill other prompts
// begin the change themselves, else reading the record again would undo them. True when it was refused.
bool change_refused(Posting& m);
bool something_typed(const Posting& m, u16 besides);  // what would be lost, but for one prompt
void say_void(Posting& m);
void take_void_mark_off(Posting& m);
void show_entry(Posting& m);  // the journal entry, on its screen

// ---- Prompts. An unknown name or a refused account is not filed: it is kept in mind until another one is typed.
void enter_number(Posting& m);
void enter_date(Posting& m);
void enter_flags(Posting& m);
Entry enter_party(Posting& m, u32 flags, u16 kind, Record& name);  // whom the document is about
Record enter_posted_account(Posting& m, GL& account);              // its record, when one was chosen
void refuse_account(Posting& m, u16 prompt, u16 line);             // and empties the links
void mark_bad_account(Posting& m, u16 prompt, u16 line);
bool choose_centre(Posting& m, GL& account);  // typed on "PC"

// ---- Filing
bool refuse(Posting& m, u16 prompt, const char* text, u16 line = 1);  // always true
bool is_closed(const Posting& m, u16 day);                            // for this user
void file_posting(Posting& m);
void save_and_keep(Posting& m);
void keep_as_new(Posting& m);  // the values on the screen
void end_posting(Posting& m);  // delet: void, unvoid or delete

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

// ---- Search
void set_key(Posting& m);
MMD* next_match(Posting& m, u16 restart);
void browse(Posting& m, Browse way);

}  // namespace document
#pragma GCC visibility pop
