// The life of whatever a screen keeps: a new record, one found again, held for change from the first edit on, filed,
// ended. A program declares its Kind and its table of prompts, and says in a class on top of Kept what is its own.
//
// "Add:" = no record and no lock; "Select:" = the record as read; "Change:" = the same, locked.
#pragma once
#include <optional>
#include <set>
#include <span>
#include <unordered_set>
#include "document.h"
#include "expects.h"
#include "keys.h"
#include "links.h"
#include "picklist.h"

#pragma GCC visibility push(default)
namespace document
{

// ---- What a program declares

// The status of records, and where they keep it: bits of a word, or codes of a field, "NDP,1", where all others are the
// clerk's and stay as he typed them.
struct Status {
    int at = 0;                          // fixed value of 16 bits; 0 = they have none
    int high = 0;                        // another one, for 16 bits above these
    int codes = 0;                       // the field, in place of both
    std::array<const char*, 4> marks{};  // its codes for STATUS_VOID and the three bits above it; null = there is none
    u32 once = 0;  // bits that tell what has happened, beside those that the system gives everywhere
    u32 of(MMD* record) const;
    void put(MMD* record, u32 bits) const;
    u32 read(ctext shown) const;           // as "FL" shows it
    std::string shown(MMD* record) const;  // there
    std::string without(ctext shown, u32 bits) const;
};
constexpr u16 STATUS_VOID = 0x1, STATUS_CLOSED = 0x2, STATUS_REFILED = 0x4;
constexpr u16 STATUS_KIND = 0x8;  // only of codes: which of the screens that share a file

enum class Taken : u8 { raised, quietly, refused };  // raised: and told so

struct Form {  // printed as soon as a document is filed, when the setting "PIM" has its letter
    char letter = 0;
    const char *name = "", *answers = "";  // one letter for each of its own questions
};

struct Kind {               // data only; one constant for each screen
    const char* screen;     // "PO"
    const char* file_name;  // in the audit log, and of what other screens hand down
    const char *title, *menu_title;
    const char* number_word = "document";  // what can't be blank
    const char* taken_word = "Document";   // whose number it was
    const char* numbered = " number ";     // between that word and the number
    const char* has_been_used = " has been used.\rAssigning ";
    const char* described = ", ";  // between number and description in the menu line
    u16 print_kind = HOT_DOCUMENT;
    std::array<Form, 4> forms{};
    Right right;
    int refile_right = RIGHT_CHANGE;
    int end_right = RIGHT_DELETE;  // any of them opens the question of the delete key
    db_file GBL::*file;
    db_index GBL::*index;
    int number = 1;
    int number_length = 20;  // as long as the index knows it
    Status status;
    int date = 0;                   // fixed value; 0: the program knows it from elsewhere
    u16 party = 0;                  // relation to whom it is about; the same
    u16 state_mask = 0, state = 0;  // records of a shared file that belong to this screen, by their status
    bool state_in_key = false;      // the index repeats the status in its last two bytes
    bool in_company_money = false;  // amounts typed in another currency are filed in the company's own
    int user = 0;                   // field of "#0"
    Taken taken = Taken::raised;    // a number that another record has
    u16 singleton = 0;              // the company's only record of its kind: always shown, never new or ended
    bool read_only = false;         // another program keeps it
    size_t background = 0;          // size of the static block: the clerk goes on while the record is written

    u16 entry_kind = 0;                   // TJ_, of documents that post
    std::span<const int> line_fields;     // filing makes these anew from the screen
    std::span<const u16> line_relations;  // the same; whatever they name changes along
};

// How a value stands in the record, and with it how it is shown, stored and looked for.
enum class As : u8 {
    nothing,   // the program's own matter
    text,      // field, all lines
    prices,    // the same, of unit prices, which a screen may show in cents
    day,       // fixed value
    letters,   // the same, its bits as letters
    amount,    // fixed value of 32 bits
    count,     // the same, 16 bits without a sign
    name,      // link, shown by the name's ID
    names,     // the same, line by line
    item,      // links line by line: item, serial number, lot, location
    seed,      // links line by line: variety, and the lot behind it
    account,   // lines 1 to 6 of one relation
    accounts,  // line by line: account and profit centre 1 in pairs, the other centres and the job on their own
};
// What a key typed on a prompt is compared with.
enum class Find : u8 {
    nothing,    // told so
    text,       // field, all lines
    number,     // whole numbers in a field
    prices,     // the same, with the decimals of the prompt
    decimals,   // numbers with a point in a field
    date,       // of the record
    day,        // dates in a field
    fixed_day,  // the same in a fixed value
    name,       // whom the record is about
    link,       // another name
    names,      // any of them
    codes,      // letters, separated by commas
    address,    // field with a name and address; empty = those of the name
    flags,
    amounts,        // of the entry's lines that a field names; sign as the screen shows them
    account,        // of the entry's lines that a field names; 0 = all
    kept_account,   // relation, as As::account
    kept_accounts,  // relations, as As::accounts
    item,           // relation to an item, and to its parts
    seed,           // relation to a variety, and to its lot
    documents,      // relation to documents, by address or number
    user,           // "#0" to "#9"
    letters,        // bits of a fixed value
    amount,         // fixed value, as As::amount
    count,          // the same, as As::count
    own,            // the program's own test
    own_letters,    // the same, with letters as keys
    own_items,      // the same, with items as keys
    own_accounts,   // with accounts
    own_decimals    // with numbers that have a point
};

// What belongs to this record alone, or to one line of it, since it tells what has happened to it.
enum class Once : u8 {
    no,
    by_record,
    by_line,
    on_file  // who makes the next one like the one he has just filed keeps it
};

struct Slot {
    As as = As::nothing;
    Find find = Find::nothing;
    int at = 0;
    std::array<u16, 4> parts{};  // relations behind the first one; 0 = that part has no place
    bool beside = false;         // in the record that stands beside the one on the screen
    int sign = 1;                // of amounts, as the screen shows them
    bool in_columns = false;     // of accounts: profit centre 1 has a relation of its own, too
    u16 job = 0;                 // then this one keeps the job; 0: there is none
    Once once = Once::no;        // a copy begins without it
};
namespace slots  // of a program's table
{
constexpr Slot text(int field) { return {As::text, Find::text, field}; }
constexpr Slot numbers(int field) { return {As::text, Find::number, field}; }
constexpr Slot prices(int field) { return {As::prices, Find::prices, field}; }
constexpr Slot quantities(int field) { return {As::text, Find::decimals, field}; }  // as typed, with their point
constexpr Slot day(int fixed) { return {As::day, Find::fixed_day, fixed}; }
constexpr Slot amount(int fixed) { return {As::amount, Find::amount, fixed}; }
constexpr Slot count(int fixed) { return {As::count, Find::count, fixed}; }
constexpr Slot name(u16 relation) { return {As::name, Find::link, relation}; }
constexpr Slot documents(u16 relation) { return {As::nothing, Find::documents, relation}; }  // filed by the program
constexpr Slot names(u16 relation) { return {As::names, Find::names, relation}; }
constexpr Slot codes(int field) { return {As::text, Find::codes, field}; }
constexpr Slot letters(int fixed) { return {As::letters, Find::letters, fixed}; }
constexpr Slot secret(int field) { return {As::text, Find::nothing, field}; }  // nobody finds it out by searching
constexpr Slot own() { return {As::nothing, Find::own}; }
constexpr Slot user(int first, int digit) { return {As::text, Find::user, first + digit, {u16(first)}}; }
constexpr Slot beside(Slot slot)
{
    slot.beside = true;
    return slot;
}
constexpr Slot once(Slot slot = {})
{
    slot.once = Once::by_record;
    return slot;
}
constexpr Slot once_on_file(Slot slot)
{
    slot.once = Once::on_file;
    return slot;
}
constexpr Slot once_a_line(Slot slot = {})  // so does a line that is doubled
{
    slot.once = Once::by_line;
    return slot;
}
constexpr Slot item(u16 relation, u16 serial, u16 lot = 0, u16 location = 0)
{
    return {As::item, Find::item, relation, {serial, lot, location}};
}
// Written slots::seed where trade/seed is used, too: that is a namespace.
constexpr Slot seed(u16 variety, u16 lot) { return {As::seed, Find::seed, variety, {lot}}; }
constexpr Slot account(u16 relation) { return {As::account, Find::kept_account, relation}; }
constexpr Slot accounts(u16 pairs, u16 centre2, u16 centre3, u16 centre4, u16 job)
{
    return {As::accounts, Find::kept_accounts, pairs, {centre2, centre3, centre4, job}};
}
constexpr Slot account_columns(u16 first, u16 job = 0)
{
    Slot slot = accounts(first, u16(first + 1), u16(first + 2), u16(first + 3), u16(first + 4));
    slot.in_columns = true;
    slot.job = job;
    return slot;
}
constexpr Slot status() { return {As::nothing, Find::flags}; }
}  // namespace slots

struct kept_pmt : screen_pmt {  // prompts that all their screens have
    u16 p_VAR[10];              // "#0" to "#9"
    u16 p_NO, p_DT, p_NM, p_FL;
};

// One prompt of a screen: its label, written as for the company builder ("IN:31+3": three prompts behind it hold links
// of the same line), the member that keeps its number where code needs it, and its slot. Last comes what holds on every
// screen, in the builder's words: "display", "ends=+" (keys that end an entry), "runs=date" (when it has changed).
struct Prompt {
    const char* label;
    u16 kept_pmt::*member = nullptr;
    Slot slot{};
    const char* use = "";

    constexpr Prompt(const char* written, Slot s) : label(written), slot(s) {}
    template <class Prompts>
    constexpr Prompt(const char* written, u16 Prompts::*p, Slot s = {}, const char* everywhere = "")
        : label(written), member(static_cast<u16 kept_pmt::*>(p)), slot(s), use(everywhere)
    {
    }
};

// Behind a program's table: the company builder refuses a screen that lacks one of these prompts, has it elsewhere, or
// uses it otherwise.
#define PROMPTS(table)                                                                 \
    extern "C" [[gnu::visibility("default")]] const char* krt_prompt_label(u16 number) \
    {                                                                                  \
        return number < std::size(table) ? table[number].label : nullptr;              \
    }                                                                                  \
    extern "C" [[gnu::visibility("default")]] const char* krt_prompt_use(u16 number)   \
    {                                                                                  \
        return number < std::size(table) ? table[number].use : nullptr;                \
    }

struct Mapped {  // a prompt of the running screen
    u16 prompt, links_behind;
    Slot slot;
    bool only_shown = false;  // the cursor gets there to look for a value, not to change one
};

// The record of one kind that bears the number, where several kinds share a file.
DMA numbered_as(u16 dbcur, MMD* index, ctext number, u16 state_mask, u16 state);
// The record that bears the number within another one, as a lot's is unique only within its variety.
DMA numbered_within(u16 dbcur, MMD* index, ctext number, DMA other);

// ---- The block that the static blocks of all programs begin with

class Filing;  // of the record before, in the background

struct kept_static {
    PWS* screen;  // that has started it; null = the user lacks the right
    DMA address;  // 0 = a new one
    MMD* record;  // null = a new one
    MMD* company_defaults;
    Mapped* rows;  // on the workspace's heap
    u16 row_count, rows_held;
    u16 bad_name;
    u16 bad_account, ba_field, ba_line;  // what was refused, and where
    u16 altered;                         // filing replaces a record
    u16 savscreen, copyscreen;           // after filing: show it again, keep the values as a new one
    u16 locked;                          // "Change:"
    u16 lent;                            // its lock, to a record that was opened from here
    u16 changed;
    u16 load_defs, screen_date;
    u16 sure;                   // nobody is asked whether to file again
    u16 IsDeleting;             // what may no longer be changed can still be ended
    u32 number_time;            // when the next number was last looked up
    u32 filed_at;               // when the clerk was last told that something is filed; in ms
    u32 version;                // of the record that the screen says, once its lock went through other hands; else 0
    u16 searching;              // keys were just set: the next walk begins at the start
    size_t nothing_yet;         // what a new one says before there is anything to lose
    std::bitset<512> typed_on;  // prompts on which the user typed since the screen was empty
    DMA agreed_with;            // whose terms and ways it has, also while his name is being typed anew; 0: nobody's yet
    struct {
        u16 column, line;
        DMA link;
    } left;  // whose link was taken out last, also by a slip
    RefusedItem refused_item;
    uchar remarks[1000];  // what came up while it was checked
    uchar header[100], dateS[10];
    uchar date_shown[10];  // dateS when the screen was emptied
    HotPrint hot_print;
    SRH sr;
    Filing* filing;
};

// ---- The life

struct Filed {  // a record as it stands on file, and its journal entry when it has one
    MMD *document, *entry;
};

enum class Fate : uchar { refiled = 'E', voided = 'V', unvoided = 'U', deleted = 'D' };
struct Ending {
    Fate fate;
    const char *verb, *mode;
    int right;
    u16 event;  // in the audit log
};
extern const Ending deletes;

// What changes along with a record. Clerks who file in different orders would wait for one another, so all of it is
// locked first, in one order.
class Touched
{
public:
    using List = std::function<void(Touched&)>;
    using Along = std::function<void(std::set<DMA>& links)>;  // adds what changes with those, though nobody names it

    void prompt(u16 number);                 // what its lines are linked to
    void relation(MMD* record, u16 number);  // the same on file
    void address(DMA link);
    // All that the functions list. False: another user has one, and was named.
    bool hold(u16 dbcur, const List& list, const Along& along = {}, bool tells = true);
    // The same where it can wait: nobody is told, nor waited for. False also when there is nothing to hold.
    bool hold_if_free(u16 dbcur, const List& list);
    std::vector<Record>& records() { return held_; }

private:
    bool hold_listed(u16 dbcur, bool tells);
    bool has_all(const List& list, const Along& along) const;
    std::set<DMA> links_;
    std::vector<Record> held_;
};

// A record at work on its screen, made for one entry function over the static block. What a program says is asked so:
//
//   an empty screen   mark_void, put_defaults, counter, put_further_defaults
//   found             may_be_mine, is_hidden, beside and search_own for its keys; make_list and list_row in a list
//   shown             touches_to_mend, mend; read_beside, show_own, its rows, shown, described_by
//   its first edit    is_final, links_behind, hold_beside; then it is shown again
//   filed             is_as_filed: that was all. Else it may refuse and ask: refuses, says_nothing, period_allows_filing
//                     only_marks: mark puts them there, and that was all
//     written         touches, touches_along: locked. is_overtaken, lock_further, taken_by
//                     what stands on file goes: has_effect, take_back, withdraw
//                     what the screen says comes: empty_lines, make_beside, its rows, write_own; log_refiled
//     afterwards      handed_back, after_filing, cursor; keep_copy where it stays as a new one
//   ended             choose_ending with objects: asks. log_ended, touches, touches_when_deleted: locked
//                     leave_others when it is deleted, has_effect, take_back, carry_out
//
// From touches on nobody is asked, since others wait for what is locked.
class Kept
{
public:
    Kept(const Kind& k, PWS* p, u16 db, kept_static& b, kept_pmt& prompts)
        : kind(k), pws(p), dbcur(db), block(b), pmt(prompts)
    {
    }
    Kept(const Kept&) = delete;
    virtual ~Kept() = default;

    const Kind& kind;
    PWS* const pws;
    u16 dbcur;
    kept_static& block;
    kept_pmt& pmt;
    std::vector<Record>* held = nullptr;  // what a new record is about to change, locked and read
    Filing* worker = nullptr;             // that writes this copy of a screen

    virtual u16 file() const;
    virtual MMD* make_record() const;
    virtual MMD* index() const;
    u32 status() const { return kind.status.of(block.record); }  // on file; 0 = a new one
    Record take_held(DMA address);                               // empty when it isn't among them
    virtual std::string place_in_index() const;                  // of what the screen shows: its key
    DMA numbered(ctext number) const;  // this screen's own, where others of the file may bear the same number

    // What a program says. Only these four have no default.
    virtual Counter counter() const = 0;
    virtual PickList make_list() const = 0;
    virtual void list_row(PickList& list, DMA address, const Filed& filed) = 0;
    virtual void look_up(u16 prompt) = 0;  // the name, account or item typed under the cursor

    virtual const char* taken_by(ctext number) const;      // whose it is; null = free
    virtual u16 numbering_file() const { return file(); }  // whose lock gives numbers, where files share one range
    virtual bool is_hidden(MMD*) const { return false; }
    virtual bool posts() const { return false; }   // it moves money, goods and seed
    virtual u16 sort_prompt() const { return 0; }  // says which sort is meant: nothing that could be lost
    // Before a record is shown: what has to follow from it or from others, in a commit of its own. Nothing touched, or
    // somebody else has it: that waits for the next time.
    virtual void touches_to_mend(Touched&) const {}
    virtual bool mend() { return true; }
    virtual void put_defaults() {}                           // on an empty screen
    virtual void keep_defaults() {}                          // as they were then: what was typed was only looked for
    virtual void show_own() {}                               // what no row holds, before the rows
    virtual void shown() {}                                  // sums of what now stands there
    virtual std::string described_by() const { return {}; }  // behind its number in the menu line
    virtual std::string printed_as() const;                  // what its forms are asked for
    virtual u16 links_behind(u16 prompt) const;              // prompts whose links are typed with it
    virtual bool is_final() { return false; }                // may no longer be changed; told so
    virtual bool only_marks() const { return false; }        // were typed: neither its entry nor others change
    virtual void mark() {}
    virtual bool stays_as_filed() { return false; }  // others made it so: neither changed nor copied; told so
    virtual bool refuses() { return false; }         // told why, and the cursor placed; asks whatever is to ask
    virtual const char* why_name_refused() const
    {
        return "Name error: not on file, or in another role. * lists the names.";
    }
    virtual const char* says_nothing() const { return nullptr; }  // its lines or its total: asked about
    virtual void touches(Touched&) const {}
    virtual void touches_along(std::set<DMA>&) const {}   // with what is touched: the parts of kits
    virtual void touches_when_deleted(Touched&) const {}  // beside those
    virtual bool write_own() { return true; }             // slots that no row holds, and what the record does to others
    virtual void give_up_own() {}                         // nothing was written: what that left on the screen goes
    virtual void recall(const Kept&) {}                   // it comes back later: what its block said of what was typed
    virtual bool take_back(Fate) { return true; }         // the same undone, from the record on file
    virtual bool leave_others() { return true; }          // those that name it, when it is deleted: also a void one
    virtual bool has_effect() const { return true; }      // else there is nothing to take back
    virtual bool objects(Fate) { return false; }          // questions before a record is ended
    virtual void begin_copy() {}                          // as that should find it, while its record is still there
    virtual void keep_copy() {}                           // what a copy leaves out
    virtual void after_filing() {}                        // before the screen is left or cleared
    virtual std::string told_as_filed() const { return {}; }  // behind its number, while the next one begins
    virtual std::string handed_back() const;                  // to the prompt from which this screen was opened
    virtual u16 link_handed_back() const { return 0; }        // so many prompts behind that one
    virtual u16 cursor() const;                               // where the next one begins
    virtual void resolve_key(u16) {}
    virtual i32 search_own(const Filed&, u16) { return 1; }
    // With Kind::background: the same program over a copy of its block, which it puts into the workspace. Its steps run
    // there as on the screen, but the clerk is gone: nobody is asked, and nothing is painted.
    virtual std::unique_ptr<Kept> over(PWS*, kept_static&) const { return nullptr; }

    // What a layer says: which records belong to this one.
    virtual bool would_lose() const { return block.locked || block.changed; }   // by going elsewhere
    virtual bool is_as_filed() const { return block.record && !block.locked; }  // filing has nothing to write
    virtual bool may_be_mine(const uchar* key) const;  // an index entry, before its record is read
    virtual void make_beside() {}                      // before its rows are stored
    virtual void begin_anew();                         // behind the last match
    virtual void release();
    virtual void read_beside() {}
    virtual bool hold_beside() { return true; }  // false: another user has it, and was named
    virtual void forget_beside() {}              // a new record leads to none yet
    virtual Record beside(MMD*) const { return {}; }
    virtual i32 search_beside(const Filed&, const Mapped&) { return 1; }
    // All records about a name, where an index tells so before any is read; none = it doesn't.
    virtual std::optional<std::unordered_set<DMA>> about(DMA) const { return {}; }
    virtual MMD* texts_of(int) const { return nullptr; }  // index of a field's lines, to be released; null = none
    virtual u16 date_of(const Filed& filed) const;
    virtual DMA party_of(const Filed& filed) const;
    virtual std::vector<DMA> parties_of(const Filed& filed) const { return {party_of(filed)}; }  // to be found by
    virtual bool period_allows_filing() { return true; }
    virtual bool is_overtaken() const { return false; }       // others have changed what was asked about; told so
    virtual void lock_further(const std::vector<Record>&) {}  // behind what changes along
    virtual void empty_lines() {}                             // filing makes them anew
    virtual bool withdraw() { return true; }                  // the entry leaves the books
    virtual MMD* held_beside() const { return nullptr; }
    virtual void log_refiled(MMD* old_record, MMD* old_beside) const;
    virtual void log_ended(u16 event) const;
    virtual void put_further_defaults() {}  // behind the number
    virtual void mark_void() {}             // or take the mark off
    virtual const Ending* choose_ending();  // null: the user thought better of it, or was refused
    virtual bool carry_out(const Ending& ending);
};

// A program's class over its own static block, which the workspace keeps at that place.
template <class Base, auto Place>
class On : public Base
{
public:
    using Block = std::remove_pointer_t<std::remove_reference_t<decltype(std::declval<PWS&>().*Place)>>;
    static Block* started() { return krt_pws()->*Place; }  // null until the screen has started

protected:
    template <class What>  // a Kind, or what tells the layer below about it
    On(const What& what, PWS* pws)
        : Base(what, pws, pws->G_dbapl, *(pws->*Place), (pws->*Place)->pmt), own_(*(pws->*Place)), p_(own_.pmt)
    {
    }

    Block& own_;
    const decltype(Block::pmt)& p_;
};

// ---- Start and end
bool start(PWS* pws, kept_static& block, const Right& right, int bits = RIGHT_USE);  // false: the screen leaves
void map_prompts(Kept& m, std::span<const Prompt> table);
void add_row(Kept& m, const Mapped& row);
void begin(Kept& m);            // after prompts and accounts: search, empty screen, the record handed down
void empty_screen(Kept& m);     // "Add:" with the next number
void clear(Kept& m);            // and drops the search
bool leave(Kept& m);            // false: the user stays
bool gives_up(Kept& m);         // what leaving, clearing or browsing would lose, if there is any; false: the user stays
void nothing_to_lose(Kept& m);  // in what stands on the screen of a new one
bool says_nothing_yet(const Kept& m);

// ---- Display and change
bool read(Kept& m);              // as it stands on file; false: it is gone
bool hold(Kept& m);              // for change; false: another user has it, and was named
void open(Kept& m, DMA record);  // from file, in place of what the screen shows
void show(Kept& m);
bool is_mine(const Kept& m, DMA record);  // screens that share a file show their own records only

void show_rows(const Kept& m, MMD* record);
void show_row(const Kept& m, MMD* record, const Mapped& row, u16 above = 0);  // below so many lines
void store_rows(const Kept& m, MMD* record);
i32 compare(Kept& m, const Filed& filed, const Mapped& row);  // with the keys of its prompt; answers as mch does
bool begin_change(Kept& m);                                   // did_it_change; false when it was refused
// Functions of a prompt run ahead of the screen's did_it_change. Those that move the cursor or fill other prompts
// begin the change themselves, else reading the record again would undo them. True when it was refused, and when nothing
// was typed there: a line is only opened or doubled.
bool change_refused(Kept& m);
// A record that was opened from this screen changes the one that is held here, as a lot does its variety. What was typed
// stays; the next edit, or filing, holds it again and shows what has become of the rest.
void lend_lock(Kept& m);
bool takes_lock_again(Kept& m);     // true also where it was not lent
bool asks_by_sign(const PWS* pws);  // "+" or "-" changes something, though it is not typed into the field
void forget_shown_keys(Kept& m);    // what was typed where values are only shown, to find a record by it
bool something_typed(const Kept& m, u16 besides);  // what would be lost, but for one prompt
bool is_finding_key(u16 key);                      // finds, or lists, what is typed on the screen
bool is_looked_for(const Kept& m);                 // on an empty screen a value may be what to look for
// Not on a line that has its words or price already: on a new document one works there.
bool is_looked_for(const Kept& m, u16 words, u16 price);
// What its line is linked to, or was before a slip: what that had brought is there still.
DMA link_left(const Kept& m);

// Users whose right is limited see only what their own salesmen have sold, where the company wants it so.
bool sees_own_sales_only(MMD* company_defaults, const Right& right);
inline bool sees_own_sales_only(const kept_static& block, const Right& right)
{
    return sees_own_sales_only(block.company_defaults, right);
}
bool is_sold_by_others(u16 dbcur, MMD* record, u16 salesman);  // relation

// ---- Prompts. An unknown name or a refused account is not filed: it is kept in mind until another one is typed.
void enter_number(Kept& m);
// The same where the file has records that are not for this screen, or not for this user: null, or why not.
void enter_number_unless(Kept& m, const std::function<const char*(MMD* filed)>& why_not);
void refresh_number(Kept& m);                                   // while nobody types: others file, too
void show_next_number(Kept& m);                                 // the same, whoever has typed
Entry enter_party(Kept& m, u32 flags, u16 kind, Record& name);  // whom the record is about
// The same as a customer (1) or vendor (2): his own record, with his address on a prompt. Empty: none, or told why not.
Record enter_partner(Kept& m, u16 role, const char* word, u16 address_prompt, Record& name);
void keep_currency(Kept& m);                                         // of the amount under the cursor
void enter_own_day(Kept& m);                                         // of a record without an entry
void enter_order_day(Kept& m, std::initializer_list<u16> proposed);  // ... with other days of an order or a quote
// Days that were proposed with the one before go along with the one that was typed.
void take_days_along(const Kept& m, const std::string& before, std::initializer_list<u16> proposed);
Entry enter_account(Kept& m, GL& account);           // the caller keeps a chosen one; others are seen to
void refuse_account(Kept& m, u16 prompt, u16 line);  // and empties the links
void mark_bad_account(Kept& m, u16 prompt, u16 line);
void offer_places(Kept& m, u16 prompt, MMD* party, u16 relation);   // to choose from, when he has several; null: none
std::string item_text(u16 dbcur, MMD* item, std::span<DMA> parts);  // "HAMMER.S1"; parts that are gone become 0

// ---- Filing
bool refuse(Kept& m, u16 prompt, const char* text, u16 line = 1);  // always true
void remark(Kept& m, const std::string& text);                     // told last, once it is filed or ended
constexpr char account_error[] = "Account error: * lists the accounts.";
bool lacks_item(Kept& m, u16 prompt, u16 line);  // what stands there names none; refused
// The amount would be posted to suspense; refused. line 0: it stands once on the screen.
bool lacks_account(Kept& m, u16 amount, u16 account, u16 line = 0);
u32 typed_status(const Kept& m);                            // on "FL"
bool refuses_flags(Kept& m, u16 prompt, uchar last = 'F');  // what was typed says more than letters up to that one
// What was typed is none of the choices that the prompt lists. Their words count, too, and become the code.
bool refuses_choice(Kept& m, u16 prompt);
bool may_be_filed(Kept& m);            // all that filing refuses or asks, for what can't be undone once it has begun
bool is_printed_at_once(char letter);  // what has this letter, by that setting
bool print_if_wanted(const Kept& m, const Form& form, ctext number = "");  // of another document
void file(Kept& m);
void file_and_keep(Kept& m);
void copy_shown(Kept& m);   // as a new one, without what has happened to it
void keep_as_new(Kept& m);  // the values on the screen
void end(Kept& m);          // the delete key

// In the background. Whatever shows, leaves or files the next one waits for the last.
bool wait_for_filing(Kept& m);        // false: it could not be written, and what was typed waits for an empty screen
bool bring_back_unfiled(Kept& m);     // true: there it is again
void propose_behind_filing(Kept& m);  // the number after that one, whose counter moves only when it is written

// Steps of it, for layers. Whatever answers false has told the user why.
constexpr u16 EVENT_FILED = 1, EVENT_DELETED = 2, EVENT_VOIDED = 8, EVENT_UNVOIDED = 128;  // in the audit log
bool write(Kept& m, std::string& notice);  // with all that changes along, in one piece
bool is_soon_filed(const Kept& m);
bool file_in_background(Kept& m, bool waits, std::string& notice);
void accept(Kept& m, const std::string& notice);  // locked and numbered: the clerk may go on
bool write_record(Kept& m, u32 flags);            // all that the screen says; what it does not carry stays
constexpr char document_unwritten[] = "The document could not be written. Nothing was filed.";
bool commits();
void give_up(Kept& m, bool existing);  // as on file, held again for the next try; the prompts keep what was typed

// ---- Search
bool satisfies(Kept& m, const Filed& filed);  // the keys of every prompt
void set_key(Kept& m);
void only_looked_for(Kept& m);  // what stands on an empty screen: nobody is asked before it goes
MMD* next_match(Kept& m, u16 restart);
void browse(Kept& m, Browse way);

}  // namespace document
#pragma GCC visibility pop
