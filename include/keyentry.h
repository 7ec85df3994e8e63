// Everything typed, and every text shown: the field editor, the wait for keys, keystroke macros, help boxes, and
// text with inline markup, painted or measured. All functions work on the calling thread's workspace unless they are
// handed another one.
#pragma once
#include "workspace.h"

enum barcode_kind : u16 { UPC_A, UPC_E, EAN_8, EAN_13, CODE39, CODE_2OF5, POSTNET, CODE128, CODEPDF417, BARCODE_KINDS };
struct barcode_setting {
    uchar barcode_size[4];  // "" = this kind has no font
    uchar barcode_font[30];
};

// The library's block in each workspace (member inps). A child workspace begins with a copy of its parent's.
struct keyentry_static {
    INP* current_inp;         // the field being edited; valid while current_pws is this workspace
    PWS* current_pws;         // a child's copy still names its parent
    i16 help_prompt;          // prompt whose help is shown, 0 = none
    u16 help_state;           // F1 presses in this field
    i16 mouse_key;            // 1 = the last key came from the mouse
    i16 raw_markup;           // markup is shown and edited as written
    i16 raw_markup_by_field;  // for one field only
    i16 caret_prompt;         // last caret placement
    i16 caret_line;
    i16 caret_y_last;
    i16 check_prompt;  // prompt during check_for_key
    i16 calc_op;       // pending operator of the calculator: 0 + - * / 187 (=)
    i16 caret_slot_last;
    i16 fkey_mark;     // the last key was one that functions can be bound to
    i16 pending_char;  // second character of one key press, inserted behind the first
    i16 sel_repaint_guard;
    i16 date_len;               // 6 or 8: the date that a calculation started from
    shared<uchar> calc_active;  // [host] reads
    shared<uchar> calc_end;     // [host] Ctrl went up: the next operator ends the calculation
    uchar key_to_screen;        // each key goes to the screen's functions
    uchar wide_report;          // the line belongs to a report view, which scrolls sideways
    shared<uchar> break_f2, break_f3, break_f4, break_f9, break_esc;  // [host] pressed, ahead of the queue
    uchar check_only;                         // check_for_key runs: mouse events stay as they are
    uchar home_again;                         // Home of the window menu counts twice
    uchar new_text;                           // the text of a macro begins: it replaces the line
    u16 emptied_above, emptied_at;            // lines emptied above the cursor with its own, the first from a column
    u16 clicked_prompt, clicked_line;         // the field in which the last click was, until the next key
    u32 last_idle, last_repeat, last_double;  // times, in ms
    u16 left_by_half;                         // "1p" has left its field: the last key of it
    u16 editing;                              // fields being edited, one inside the other
    HWND caret_window;                        // where the caret was made, and how high
    u16 caret_made;
    barcode_setting barcodes[BARCODE_KINDS];
    uchar work_area[2049];  // slot mask of the field being edited
    struct {
        i32 x, y, w, d;
    } print_box;  // area covered by text that was not painted on the window
    struct {
        i32 top, left, right, bottom;
    } field_clip;
    INP saved_inp;   // push_inp_vals
    PWS* saved_pws;  // whose descriptor that is
};

// The message or help box over a screen: buffer of G_hlpmsgMMD, made by the error library, taken away by unhelp.
struct help_box {
    i32 x, y, w, d;
    HDC box_dc, save_dc;  // the box itself; the pixels under it, which painters keep current
    HBITMAP box_bitmap, save_bitmap;
    HANDLE box_old, save_old;  // what the bitmaps displaced
    MMD* extra[3];             // released with the box
};

#pragma GCC visibility push(default)
extern "C" {

void ini_G_keyentry(void);

// ---- one field: value, picture and options in, value and exit code out. Paints only with PA_DISPLAY
void keyentry(INP* field);
void push_inp_vals(PWS* pws, uchar* picture, uchar* value, uchar* slot_mask, uchar* display);  // 2,050 bytes each
void pop_inp_vals(PWS* pws, uchar* picture, uchar* value, uchar* slot_mask, uchar* display);   // pairs do not nest
void copy_to_clipboard(INP* field, ushort mode);  // 0 copies, 1 cuts, 2 deletes the selection
void copy_from_clipboard(ushort mode);            // 0 inserts, 1 inserts in every line, 2 overwrites

// ---- keys
ushort getachar(INP* field);   // waits; the drawing lock is held on return
ushort keyentry_kbhit(void);   // a character typed while the screen was busy, 0 = none
ushort check_for_key(void);    // never waits
ushort wait_for_key(void);     // any key; 0 at once while a macro runs
void jiggle_mouse(void);       // hot spots and cursor follow the mouse without a move
void remove_keystrokes(void);  // forgets what is queued
ushort is_spec_key(void);      // 1 Shift, 2 Ctrl, 4 Alt held with the last key

// ---- breaking off a long run
ushort ctrlc(void);  // nonzero = the user asked to stop, until reset_ctrlc
void reset_ctrlc(void);
ushort F2F3F4(void);  // one of these keys was pressed; forgets it

// ---- typing into another screen; null = the own workspace. Waits for room
void put_auto_data(PWS* pws, ctext text);
void put_auto_spec_key(PWS* pws, ushort key);  // KEY_, or KEY_TO_PROMPT, KEY_TO_LINE + n
void put_auto_wait(PWS* pws);
void remove_auto_spec_key(PWS* pws, ushort key, ushort reps);
void auto_mode_on(PWS* pws);
void krt_hand_keys(PWS* from, PWS* to);  // what is still queued for one screen goes to the other

// ---- caret and mouse cursor
void SetCaretPosKeyentry(void);
void CreateCaretKeyentry(ushort flag);
void ShowCaretKeyentry(ushort on);
void SetCursorKeyentry(HCURSOR cursor);

// ---- boxes over the screen
ushort put_message(u32 flags, ctext text);
MMD* help(void);  // of the current prompt; null = it has none
void unhelp(void);
void unhelp_notice(const MMD* box, unsigned number);  // only the box whose MMD_age is that number
void rehelp(void);
MMD* savehelp(void);  // keeps the pixels under the box for restorehelp
void restorehelp(MMD* saved);
void mousehelp(void);  // entry

// ---- texts with markup. Device: 0 the current one, 1 screen, 2 printer. Results are pixels
i32 print_text_xyz(ctext text, COLORREF fore, COLORREF back, pcoord* box);
i32 print_text(ctext text, ushort x, ushort y);
i32 measure_text(ushort device, ctext text, ctext fontname, ushort fontnum, ushort size, u32 flags);
i32 measure_text_xyz(ushort device, ctext text, pcoord* box);
void outcolor(ushort row, ushort col, uchar c, COLORREF fore, COLORREF back, ushort count);
void set_barcode_fonts(void);
}
#pragma GCC visibility pop
