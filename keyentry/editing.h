// What the files of the field editor share: the field at work, what a key turned into, and the rules of its picture.
//
// Two cursors are kept, both counted from 1: INP cursor in the value (what was typed), INP slot_cursor in the display
// (the picture with the value in its slots). settle() brings the second in line after every change of the first.
#pragma once
#include <optional>
#include "internal.h"
#include "waiting_events.h"

struct Edit {
    PWS* pws;
    INP* f;
    keyentry_static* own;

    bool is(u32 option) const { return f->options & option; }
    bool is_high(u64 option) const { return f->options2 & u32(option >> 32); }
    bool at_right() const { return f->state & ED_RIGHT; }
    bool is_free_text() const { return f->state & ED_FREE_TEXT; }
    bool is_prompt_line() const { return f->value == pws->G_kout; }  // others than prompts are edited too
    int length() const { return len(f->value); }
};

// A column of accounts or items, where "*" lists what there is.
inline bool names_records(const Edit& e) { return e.f->exit_chars && srhc(e.f->exit_chars, KEY_STAR); }

inline bool is_phone(const Edit& e) { return e.f->picture && ctext(e.f->picture).line().starts_with("(###)"); }

// Figures, codes and names of records are replaced as a whole until one begins to correct them.
inline bool is_taken_whole(const Edit& e)
{
    return e.is(PA_NUMBER | PA_DATE | PA_UPPER) || e.is_high(PAH_TIME) || names_records(e);
}

constexpr u16 KCTRL_FUNCTION = 0x20;                         // in kctrl: a key that functions can be bound to
constexpr u16 TRACE_GETACHAR = 4512, TRACE_KEYENTRY = 4511;  // tile and ordinal

// What a key does to the field. Values below 100 are exit codes: the input ends with them.
using Action = u16;
constexpr Action REFUSED = 0, CHANGED = 100, MOVED = 101, TYPED = 102, NOTHING_MORE = 103;

// Cursor keys with Shift, Ctrl and Alt; their plain forms begin at KEY_LEFT
enum : u16 {
    KEY_SHIFT_RIGHT = KEY_SHIFT_LEFT + 1,
    KEY_SHIFT_UP,
    KEY_SHIFT_DOWN,
    KEY_SHIFT_TAB,
    KEY_SHIFT_HOME,
    KEY_SHIFT_END,
    KEY_SHIFT_PGUP,
    KEY_SHIFT_PGDN,
    KEY_SHIFT_BACKSPACE = KEY_SHIFT_LEFT + 11,
    KEY_CTRL_RIGHT = KEY_CTRL_LEFT + 1,
    KEY_CTRL_DOWN = KEY_CTRL_LEFT + 3,
    KEY_CTRL_TAB,
    KEY_CTRL_HOME,
    KEY_CTRL_END,
    KEY_CTRL_PGUP,
    KEY_CTRL_PGDN,
    KEY_CTRL_INS,
    KEY_CTRL_DEL,
    KEY_ALT_RIGHT = KEY_ALT_LEFT + 1,
    KEY_ALT_UP,
    KEY_ALT_DOWN,
    KEY_ALT_TAB,
};

inline bool take(control_word& word, u32 bits) { return word.fetch_and(~bits) & bits; }  // reads bits and clears them
void beep(const Edit& e);

// ---- positions.cpp: cursor, slots and markup
void settle(Edit& e);
void put_cursor(Edit& e, int cursor);
void cursor_to_end(Edit& e);
int value_column(const Edit& e, int position, int length);  // of a line of that length
int display_position(const Edit& e, int column);            // of the value being edited
int behind_codes(const Edit& e, int column);                // the character that is seen at a column
int previous_column(const Edit& e, int column);
bool cross_point(Edit& e, bool to_right);  // false = the cursor is not beside it
Action right(Edit& e);
Action left(Edit& e);
Action home(Edit& e);
Action end(Edit& e);
Action word_left(Edit& e);
Action word_right(Edit& e);

// ---- selection.cpp. G_drag_x1 with G_drag_line1 is where it began, G_drag_x2 with G_drag_line2 the end that moves
struct Selection {
    u16 prompt;
    i16 first_line, last_line, from, to;  // in order; from and to are display positions
    explicit operator bool() const { return prompt != 0; }
};
Selection selection_of(const PWS* pws);
void drop_selection(PWS* pws);
void anchor_selection(Edit& e);
void extend_selection(Edit& e);          // its moving end follows the cursor
Action extend_by_key(Edit& e, u16 key);  // Shift with Up, Down, PgUp, PgDn
bool remove_selected_text(Edit& e);      // inside the field's own line; false = nothing was selected there

// ---- operations.cpp: what keys do to the value
bool insert_character(Edit& e, uchar c);  // false = no room
void remove_columns(Edit& e, int from, int to);
Action delete_key(Edit& e);
Action backspace_key(Edit& e);
Action delete_to_end(Edit& e);
Action split_line(Edit& e);
Action toggle_overwrite(Edit& e);

// ---- characters.cpp: which characters a field takes, and as what
enum Source { KEYBOARD, CLIPBOARD };
Action type_character(Edit& e, u16 key, Source source = KEYBOARD);  // TYPED leaves the character in l_chr
// What was no number is told to the user, and what stood there is back. A unit alone falls away behind its number:
// that counts, once he has read it.
enum class Typed : u8 { refused, to_read, whole };
Typed take_as_typed(Edit& e, bool tells);
void note_lacking_room(const Edit& e);  // for what was typed
void note_unit(const Edit& e);          // a letter behind the number
void forget_refused();                  // some of it is typed anew
int decimals_of(const INP* f);
bool has_all_decimals(const Edit& e);              // the cursor stands behind the last one
bool fills_decimals(const PWS* pws);               // digits are units, else the last ones are decimals
int fixed_decimals(const PWS* pws, const INP* f);  // at the end of an amount that is typed in whole units

// ---- ranges.cpp
std::optional<Action> type_range(Edit& e, u16 c);  // into an amount or date that is looked for; none: it isn't
bool delete_from_range(Edit& e, int column);       // false: it is none
void end_half_range(Edit& e);                      // when its field is left

// What a refused character, or a refused text, must leave as it was.
class Unchanged
{
public:
    explicit Unchanged(Edit& e);
    void restore();

private:
    Edit& e_;
    const INP field_;
    uchar value_[KEYENTRY_TEXT + 1];
    u16 locked_, prompt_;
    i16 x1_;
};

// ---- dispatcher.cpp
Action dispatch_key(Edit& e);  // the key in kchar

// ---- caret.cpp
void place_caret(Edit& e);  // before a key: where mouse or column want it
void show_caret(Edit& e);

// ---- input.cpp
void edit_field(Edit& e);
void repaint(Edit& e);

// ---- dates.cpp
bool complete_date(Edit& e, bool tells = true);  // false = no such day, told to the user
bool complete_time(Edit& e, bool tells = true);
void complete_year(Edit& e);

// ---- pasted.cpp
std::optional<std::string> as_typed(const Edit& e,
                                    std::string_view pasted);  // into an amount or a date; none = neither

// ---- calculator.cpp
enum Calculated { NOT_FOR_IT, TYPE_IT, USED_UP, ENDED };
Calculated calculate(Edit& e, u16& key);
void end_reckoning(Edit& e);
bool is_quantity(const Edit& e);

// ---- keys.cpp and macros.cpp
bool take_queued_key(PWS* pws, InputEvent& taken, u16 only = 0);  // only = this key, when it comes next
bool is_key_queued(PWS* pws);
bool take_macro_key(PWS* pws, u16& key);
bool has_macro_keys(PWS* pws);
void forget_macro(PWS* pws);
void start_macro_worker(PWS* pws);
constexpr u16 KEY_NEW_TEXT = 0xFFFF;  // in macros: the text that follows replaces the line

// The line being edited, put back after something else was typed or shown.
class KeptLineEdit
{
public:
    explicit KeptLineEdit(PWS* pws) : pws_(pws) { memcpy(kept_, block(), sizeof kept_); }
    ~KeptLineEdit() { memcpy(block(), kept_, sizeof kept_); }
    KeptLineEdit(const KeptLineEdit&) = delete;
    KeptLineEdit& operator=(const KeptLineEdit&) = delete;

private:
    uchar* block() const { return reinterpret_cast<uchar*>(pws_) + offsetof(PWS, l_beg); }
    PWS* pws_;
    uchar kept_[offsetof(PWS, l_date) + sizeof(PWS::l_date) - offsetof(PWS, l_beg)];
};
