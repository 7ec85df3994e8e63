// The skeleton of every program that keeps records: starting a screen, prompts and record slots, asking before
// something is lost, numbering, handing a record to the screen that opened this one. A program brings its tables,
// its rules and its arithmetic.
#pragma once
#include <functional>
#include "pch.h"
#include "accounting.h"
#include "figures.h"
#include "get.h"
#include "keyentry.h"
#include "rights.h"
#include "screen.h"

#pragma GCC visibility push(default)
namespace document
{

// ---- Rights

bool may(const Right& right, int bits);    // a refusal is shown
bool holds(const Right& right, int bits);  // silent

// ---- Screen start

// False, and the screen closes, when the user lacks the right or the screen has no record.
bool may_start(PWS* pws, const Right& right, int bits = RIGHT_USE);

// A program's static block in the workspace, made zeroed by its first screen there.
template <class Block>
Block& block_in(PWS* pws, Block* PWS::*place, ctext version, ctext library)
{
    if (!(pws->*place)) {
        pws->*place = static_cast<Block*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(Block)));
        version_error(version, library);
    }
    return *(pws->*place);
}

// Labels of a program's screen and the members that keep their prompt numbers. A label that the screen lacks reads
// as prompt 1, which holds no data; whoever works on prompts behind a label asks on_screen first.
template <class Prompts>
struct LabelOf {
    const char* text;
    u16 Prompts::*prompt;
};
template <class Prompts, size_t N>
void map_labels(Prompts& prompts, const LabelOf<Prompts> (&labels)[N])
{
    const WithBits quiet(krt_pws()->G_5control, GC5_QUIET_LABELS);
    for (const LabelOf<Prompts>& label : labels) prompts.*label.prompt = pmtlbl(label.text);
}
constexpr bool on_screen(u16 prompt) { return prompt > 1; }

struct screen_pmt {  // what stands at the head of every screen
    u16 p_BANG, p_DATE, p_TIME, p_ATSIGN, p_MULTICUR;
};
void map_head(screen_pmt& prompts);
void map_user_fields(char mark, u16 (&prompts)[10]);  // "#0" to "#9"
void show_head(const screen_pmt& prompts, ctext header, ctext currency);

// The record that the opening screen handed down, when it is of that file; the hand-over is taken either way.
DMA handed_record(PWS* pws, ctext file);

// The hot-print range of the opening screen, kept while this one shows a record of its own.
struct HotPrint {
    uchar from[100], to[100];
    u16 type;
    bool kept;
    void keep(const PWS* pws);
    void put_back(PWS* pws);  // or empties the range when nothing was kept
};
void set_hot_print(PWS* pws, ctext text, u16 type, u16 file);
constexpr u16 HOT_DOCUMENT = 1, HOT_NAME = 2;

// VOID across the page, as long as the document is. It is painted when everything else has been, and again after
// whatever the user does on the screen.
struct VoidMark {
    u16 prompt;
    u16 &is_void, &is_painted;  // in the program's block
    void put(PWS* pws, bool on) const;
    void paint(PWS* pws) const;
};

// ---- Prompts

void set(u16 prompt, ctext text);  // whole prompt, one line of text
void set_line(u16 prompt, u16 line, ctext text);
void set_link(u16 prompt, u16 line, ctext text, DMA link);
void set_name(u16 prompt, u16 line, MMD* name);       // its ID
Record keep_name(u16 dbcur, u16 prompt, DMA before);  // who stood there, when another one was refused; null: nobody
// The same of somebody who comes with his order, and whom nobody types.
void bring_name(u16 prompt, u16 line, MMD* name, u16 role);
const uchar* text_of(u16 prompt, u16 line = 1);
std::string text_in(MMD* record, int field, u16 line = 1);
std::vector<std::string> texts_in(MMD* record, int field);  // line by line
// In lists
std::string short_date(u16 day);
std::string listed_amount(i64 cents, const char* picture = "#########^##");
// The text ends at once, or another line (255) or subfield (254) begins. Bytes below are accented letters.
inline bool is_blank(const uchar* text) { return text[0] == 0 || text[0] >= 254; }
void show_mode(u16 prompt, const char* mode);    // "Add:", "Filing..."
void go_to(PWS* pws, u16 prompt, u16 line = 1);  // the cursor, after this function
void begin_pages(PWS* pws);                      // at the first one, each from its top
struct Box {
    u16 prompt, line;
};
Box ticked_box(const PWS* pws);     // under the cursor when a key ticks it, else under the mouse
bool take_star(PWS* pws);           // a "*" typed alone or behind a text asks for the list; true when it did
void hold_refused_entry(PWS* pws);  // after a lookup: the key that ended an unknown entry files nothing
void hold_warned_entry(PWS* pws);   // after a change of it that no notice tells, as warned.h says
// "*" on a value that nobody touched, or where it was taken out, only looks at the list. It has emptied the prompt; when
// the list is left without a choice, the links behind the prompt bring the value back.
inline bool only_looks(const PWS* pws)
{
    return pws->G_lastkey == KEY_STAR && (!(pws->l_flag & ED_TOUCHED) || is_blank(pws->G_kout));
}

// ---- Lookups on the current prompt

// Keys that run, print, clear or leave are no entry, and the lookups look nothing up: what stands there stays.
bool leads_elsewhere(const PWS* pws);
bool goes_back(const PWS* pws);       // over a field in which nothing was typed
bool enters_nothing(const PWS* pws);  // any of these, or Esc

enum class Entry { chosen, none, refused, only_looked };  // only looked: the value stands as it was
constexpr int known_by = 1;                               // the field with which nearly all records begin
// What a lookup finds under the cursor becomes the link of its line.
Entry enter_linked(PWS* pws, const std::function<DMA()>& look_up, DMA& found);
Entry enter_name(PWS* pws, u32 flags, u16 kind, DMA& name);  // and links the prompt's line to it
Entry enter_account(PWS* pws, u32 flags, GL& account);       // the caller keeps it with put_account

// A wrong item that was refused: its line stands as it was agreed, and its own item, typed again, changes nothing there.
struct RefusedItem {
    u16 line;
    DMA item;
    DMA stood_on(const PWS* pws, DMA linked) const;  // the item of the line under the cursor, before it is entered
    void note(const PWS* pws, Entry entry, DMA stood);
};

// An account reference fills six prompts: account, four profit centres, job. In the record it is one relation.
void show_account(MMD* record, u16 relation, u16 prompt);
void store_account(MMD* record, u16 relation, u16 prompt);

bool lacks_link(u16 prompt, u16 line);  // a text that named nothing on file: no goods would move, nothing be paid
GL account_at(u16 prompt, u16 line);    // a part counts only while the one before it is set
void put_account(u16 prompt, u16 line, const GL& account);
void put_account(u16 prompt, u16 line, const GL& account, ctext text);
void set_account(u16 prompt, u16 line, const GL& account);  // and its text
GL company_account(MMD* company, int line);                 // of its defaults: account and profit centre 1
GL account_set_by(MMD* company, std::initializer_list<const char*> settings);  // by the first that names one
inline GL own_or_company(GL own, MMD* company, int line) { return own.gl ? own : company_account(company, line); }
std::string account_text(const GL& account);

i64 share(i64 part, i64 factor, i64 divisor);  // part x factor / divisor, rounded; divisor 0: 0
inline UnitPrice price_of_one(Cents amount, Quantity quantity) { return UnitPrice(share(amount, 1000000, quantity)); }
inline i64 price_of_all(UnitPrice price, Quantity quantity) { return share(price, quantity, 1000000); }
i64 cents_at(u16 prompt, u16 line);
void put_cents(u16 prompt, u16 line, Cents amount, ctext zero = "");

// Lines of a document run through neighbouring prompts: columns, their twins and the links behind them.
// The first column of the list in which a prompt stands, 0 = none: also on screens that nobody has painted.
u16 list_of(u16 prompt);
std::vector<u16> columns_of_list(u16 prompt);  // that the screen moves together, wherever they stand
u16 lines_in_list(u16 prompt);                 // as many as its longest column has

struct LineRun {
    u16 first, last;
};
u16 line_count(const LineRun& run);
// With the columns of their list that stand apart from them, as a firm's own do: these move with the line, too.
std::vector<LineRun> whole_lines(std::vector<LineRun> runs);
void clear_line(const LineRun& run, u16 line);
void remove_line(const LineRun& run, u16 line);  // later lines move up
void open_line(const LineRun& run, u16 line);    // an empty one in front of it
void make_room(const LineRun& run, u16 line);    // what stands there moves down

// Name, street, and city with state and postal code, as they stand on envelopes.
struct AddressBlock {
    std::string name, street, city;
};
std::string postal_code_on_paper(const std::string& code);  // 93701-1234
AddressBlock address_of(MMD* name, const char* behind_city = ", ", const char* behind_state = "  ");
std::string address_line(MMD* name);      // all of it, parted by commas
std::string name_on(u16 address_prompt);  // with which such a line begins

// Names shown line by line with their links.
void show_names(u16 dbcur, MMD* record, u16 relation, u16 prompt);
void store_links(MMD* record, u16 relation, u16 prompt);
void empty_relation(MMD* record, u16 relation);

// What the user is typing, which outlives the re-reading of the record when its edit begins.
class TypedPrompt
{
public:
    TypedPrompt(PWS* pws, u16 links_behind);  // and the links of the prompts behind it
    // The text, or the whole line of a list, says the same on the screen now: what was typed there belongs there still.
    bool stands_as_in(MMD* seen) const;
    void put_back() const;

private:
    PWS* pws_;
    u16 prompt_, line_;
    bool in_list_ = false;
    std::string text_;
    std::vector<DMA> links_;
};

// ---- Editing

bool is_edit(const PWS* pws);  // running, printing and filing to a file are no edits

// Locks a record for change and answers it; null when the right is missing or another user has it, who is named.
void tell_not_yours();  // no right to change it
MMD* lock_for_change(u16 dbcur, DMA address, const Right& right);
void tell_locked(ctext user);
void tell_not_filed(ctext user);              // since that user has a record that would change, too
void tell_deleted();                          // by another user, while it was looked at
void tell_filed_meanwhile(u32 flags);         // the same; it is shown anew
void forget_typed_ahead(PWS* pws);            // the record that was to be filed stays
void tell_for_sure(const std::string& what);  // also to whom closes the window

Record copy_of(MMD* record);  // for the audit log; empty for null

bool user_agrees(ctext question);  // to what is unusual
bool user_abandons();              // "Abandon your changes"; a no also calls off a shut-down
bool user_abandons(u32 flags, ctext question, u16 row = 0, u16 col = 0);
// The same for keys that lead away: who stays has entered what was typed last. agrees puts another question.
bool user_leaves(PWS* pws, const std::function<void(u16 prompt)>& look_up, const std::function<bool()>& agrees = {});

// Leaves the screen and lets go of the screen that opened it.
void leave_screen(PWS* pws);

// Gives the filed record to the prompt from which this screen was opened, or to the links so many prompts behind it.
// False when nothing waits for it.
bool hand_back(PWS* pws, ctext text, DMA address, u16 behind = 0);
bool opener_waits(const PWS* pws);

bool wants_copy(PWS* pws);  // of the record that is filed and stays on the screen
void cursor_after_filing(PWS* pws, u16 prompt);

// ---- Numbers

// The lock of a file's numbering: no second user gets the number before this one is on file.
class NumberingLock
{
public:
    static constexpr DMA of(u16 file) { return DMA(file) * 8 + 1016; }
    NumberingLock(u16 dbcur, u16 file) : dbcur_(dbcur), address_(of(file)) { rcdlok(dbcur_, address_); }
    ~NumberingLock() { rcdunlok(dbcur_, address_); }
    NumberingLock(const NumberingLock&) = delete;
    NumberingLock& operator=(const NumberingLock&) = delete;

private:
    u16 dbcur_;
    DMA address_;
};

// Where the next number stands: in the first of these places that keeps one. {"cr", "no"} or {{"po", "po"}, {"ic", "no"}}.
class Counter
{
public:
    struct Place {
        const char *screen, *label;
        int subfield = 0;
    };
    constexpr Counter() = default;  // none: numbers are typed
    constexpr Counter(const char* screen, const char* label, int subfield = 0) : places_{{{screen, label, subfield}}} {}
    constexpr Counter(std::initializer_list<Place> places) { std::copy(places.begin(), places.end(), places_.begin()); }

    const Place* giving(u16 dbcur, uchar* number, int max) const;  // and its number; null, and none
    DMA record(u16 dbcur) const;                                   // that holds it; 0 = none

private:
    std::array<Place, 4> places_{};
};
uchar* next_number(u16 dbcur, const Counter& counter, uchar* buffer, int max);
void move_counter(u16 dbcur, const Counter& counter, ctext filed);  // the place that gave it
// Numbers typed far ahead of the counter, or behind it, leave it where it is. The buffer has 102 bytes.
bool follows_counter(ctext current, ctext filed, uchar* next);

// The next number that indexes, which know so much of it, tell from this one: a long one gives up a letter for its digits.
void raise_number(uchar* number, size_t known);
// Raises a number until it is free; true when it was changed. The buffer needs room to grow.
template <class IsTaken>
bool raise_until_free(uchar* number, size_t known, IsTaken is_taken)
{
    bool is_raised = false;
    for (; is_taken(number); is_raised = true) raise_number(number, known);
    return is_raised;
}
// The same until no other record of the index has it; true when it was changed. The buffer needs room to grow.
bool make_unique(u16 dbcur, MMD* index, DMA own, uchar* number);

}  // namespace document
#pragma GCC visibility pop
