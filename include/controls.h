// Named bits of every control word, prompt attribute, lookup and message flag, and the codes of keys and
// of ended inputs. A bit is cleared by its reader unless its remark says otherwise; whoever saves one
// around a call restores that bit alone, because other threads set bits in the same word.
#pragma once
#include "types.h"

// G_control
constexpr u32 GC_REPAINT = 0x1;  // repaint the whole screen at the next turn
constexpr u32 GC_LEAVE = 0x10;   // leave the screen: every quit, an ini that refuses the start, popscreen
// The cursor stays in the field, or goes to G_prompt, G_fldlin when these were changed. Filing clears it at its end
constexpr u32 GC_STAY = 0x20;
constexpr u32 GC_LINE_BACK = 0x40;  // the next Enter or Down goes one line less; with GC_STAY around showgl and showinv
// A move by lines: prompts with PA_SKIP may take the cursor; one input edits a display-only prompt
constexpr u32 GC_LINE_MOVE = 0x80;
constexpr u32 GC_CALL_AGAIN = 0x100;      // call the same entry function again, with empty argument
constexpr u32 GC_OVERWRITE = 0x400;       // typing overwrites; stays for the workspace
constexpr u32 GC_LIBRARY_AFTER = 0x1000;  // after screen the library database is the thread's current one
constexpr u32 GC_RESERVED_4000 = 0x4000;  // reserved
constexpr u32 GC_START_AS_REPAINT =
    0x8000;                                // the next start painting is a repaint: the report asked for was not started
constexpr u32 GC_NUMBER_TEST = 0x10000;    // a journal number is being tested
constexpr u32 GC_BOX_SHOWN = 0x20000;      // a message box is on the screen; painting may be put off
constexpr u32 GC_SKIP_TURN = 0x40000;      // skip the rest of this turn; a move passes over the next prompt
constexpr u32 GC_KEEP_COLUMN = 0x80000;    // the next input keeps the value and the cursor's column
constexpr u32 GC_WORKER_WRITE = 0x100000;  // a filing worker writes; no effect
// Paged navigation (Alt+arrows, Ctrl+PgUp, PgDn, Tab): the exit code is fixed while a list runs
constexpr u32 GC_PAGED = 0x400000;
constexpr u32 GC_ADDING = 0x8000000;  // an add screen opened by a lookup is running
// No messages: questions answer their default, priv_ok only tests, missing labels and files are silent. Set around a
// call by whoever asks in order to decide
constexpr u32 GC_QUIET = 0x20000000;
constexpr u32 GC_CHANGED = 0x80000000;  // the data on the screen changed since it was shown

// G_1control

// Paged moves run leave and entry functions all the same; put aside while a list opens a screen
constexpr u32 GC1_PAGED_RUNS_LISTS = 0x2;
constexpr u32 GC1_FOLLOW_ON = 0x4;   // after this screen open the one named in G_arg
constexpr u32 GC1_COST_ONLY = 0x8;   // invmod only computes: no lock, nothing written
constexpr u32 GC1_F1_IS_KEY = 0x10;  // F1 ends the input (exit 14) instead of showing help
// Lookups do not offer to add a missing record. Programs set it after their start and clear it around the calls that
// may add
constexpr u32 GC1_NO_ADD_QUESTION = 0x20;
constexpr u32 GC1_SHOW_DORMANT = 0x40;    // dormant records and empty items are listed and accepted
constexpr u32 GC1_ITEMS_BOX = 0x200;      // item list with category "BOX" (typed "/B*")
constexpr u32 GC1_RESERVED_400 = 0x400;   // reserved
constexpr u32 GC1_RUN_KEY64 = 0x800;      // selects key-bound entries with key code 64
constexpr u32 GC1_NO_KEY_FUNCS = 0x2000;  // no key-press functions; the Task line's text is being resolved
// The screen has been painted, or starts without painting. An ini that shows a handed-down record paints and sets it
constexpr u32 GC1_PAINTED = 0x8000;
constexpr u32 GC1_ESC_LEAVES = 0x10000;        // Esc with a help box open leaves the field, not only the box
constexpr u32 GC1_HOME_END_HIT = 0x20000;      // Home or End was pressed
constexpr u32 GC1_NO_TASK_LINE = 0x40000;      // Shift+F1 does not open the Task line
constexpr u32 GC1_SKIP_ENTER_FUNCS = 0x80000;  // skip the next prompt-entry functions
constexpr u32 GC1_PROMPT_RAN = 0x100000;       // a prompt's functions ran already: skip the next run of its list
constexpr u32 GC1_ITEMS_CASE = 0x400000;       // item list with category "CASE" (typed "/C*")
constexpr u32 GC1_CARET_OFF = 0x1000000;       // the caret is not shown again
constexpr u32 GC1_SKIP_LIST = 0x2000000;       // skip the rest of the function list
constexpr u32 GC1_IDLE_OFF = 0x4000000;        // no idle functions; also while a link is lit
// The start was refused: the start list ends here. Set with GC_LEAVE by an ini without right or screen record
constexpr u32 GC1_START_REFUSED = 0x8000000;
constexpr u32 GC1_NO_RESTART = 0x10000000;    // "GO" and "LOGIN" are refused
constexpr u32 GC1_BOX_IN_PLACE = 0x20000000;  // a help box is repainted where it stands
constexpr u32 GC1_ROW_LEFT = 0x40000000;      // a row of a list was clicked; ends with the input
constexpr u32 GC1_KEEP_COST = 0x80000000;     // invmod gives back the caller's own cost unless it is 0

// G_2control

// A pick list or picker filled the prompt: count it as changed at the next entry
constexpr u32 GC2_FILLED_BY_LIST = 0x1;
// Run the prompt's and the screen's lists once more with list_type 3. Set by every routine that shows a document
constexpr u32 GC2_RECORD_SHOWN = 0x2;
constexpr u32 GC2_ITEM_GIVEN = 0x8;        // getinv reads *inv_DMA: only that item's serial numbers, lots and locations
constexpr u32 GC2_CLIP_BOX = 0x40;         // the help box is kept out of the clip region
constexpr u32 GC2_PRESS_OTHER = 0x80;      // repaint for a mouse press on another prompt
constexpr u32 GC2_PRESS_SAME = 0x100;      // repaint for a mouse press on the same prompt
constexpr u32 GC2_FLAT = 0x200;            // flat painting of a selected range or of links, no frames
constexpr u32 GC2_TEXT_ONLY = 0x400;       // text painted without its box
constexpr u32 GC2_PAINT_OFF = 0x800;       // painting is held back
constexpr u32 GC2_SINGLE_CLICKS = 0x1000;  // double clicks count as single ones
constexpr u32 GC2_OVER_BOX = 0x2000;       // text goes over a box already painted; also around photo prompts
// Stop the list, end the screen loop without the leave steps, end key waits; lookups fetch nothing
constexpr u32 GC2_STOP = 0x4000;
constexpr u32 GC2_RESTART = 0x8000;               // with GC2_STOP: back to sign-in
constexpr u32 GC2_DELETE_RUNNING = 0x10000;       // a driver deletes the shown document
constexpr u32 GC2_HOME_END_LEAVE = 0x20000;       // Home and End leave the field (exits 7, 10)
constexpr u32 GC2_WINDOW_READY = 0x40000;         // the screen's window exists
constexpr u32 GC2_KEEP_HELP = 0x80000;            // unhelp does nothing
constexpr u32 GC2_LABEL_PAINT = 0x100000;         // a caption or a lit group is being painted: no inner frames
constexpr u32 GC2_NO_FRAMES = 0x200000;           // no mouse-over borders
constexpr u32 GC2_REPORT_VIEW = 0x400000;         // the report area is shown: transparent painting, wide lines
constexpr u32 GC2_YESNO_SHOWN = 0x800000;         // a yes/no question with buttons 1000 and 1001 is on the screen
constexpr u32 GC2_MEASURING = 0x1000000;          // nothing is drawn
constexpr u32 GC2_LINK_LIT = 0x2000000;           // a link is lit under the pointer
constexpr u32 GC2_NO_SCREEN_MESSAGE = 0x4000000;  // no "?Can't find screen"
constexpr u32 GC2_REBUILD_PROMPTS = 0x8000000;    // the prompt records are to be built anew; a popup is being opened
// Leave the screen at the next turn (window closed, shut-down). A quit clears it around "Abandon your changes" and puts
// it back unless the user stays; lookups fetch nothing
constexpr u32 GC2_CLOSE_ASKED = 0x10000000;
constexpr u32 GC2_EXIT_NOTHING = 0x20000000;   // after the prompt's functions the exit code becomes 39
constexpr u32 GC2_LISTS_OFF = 0x40000000;      // function lists do nothing; the picture "~" is no free text
constexpr u32 GC2_SIZE_CHANGING = 0x80000000;  // a change of size is being worked out

// G_3control
constexpr u32 GC3_GROUP_LIGHTING = 0x1;   // the members of a group are being lit
constexpr u32 GC3_DRAGGING = 0x4;         // a selection is dragged; its lines are to be repainted
constexpr u32 GC3_KEEP_PROMPTS = 0x8;     // prompt records stay when drawing tools are released
constexpr u32 GC3_CATEGORY_ARG = 0x20;    // the item list shows only the category in G_arg
constexpr u32 GC3_MOVES_END_WAIT = 0x40;  // a mouse move ends wait_for_key
constexpr u32 GC3_REBUILD_FONTS = 0x100;  // rebuild the two system fonts; set while a prompt's help is shown
constexpr u32 GC3_AFTER_LINK = 0x400;     // a link was opened from a report view
// "Cancel Printing" is shown: the last prompt is its place, and clicks on it do not close a list box
constexpr u32 GC3_STATUS_BUTTON = 0x800;
constexpr u32 GC3_ARROWS_TO_SCREEN = 0x2000;  // arrow keys end the input (exit 51)
constexpr u32 GC3_KEYS_DONT_SKIP = 0x4000;    // lookups work also when a function key ended the input
constexpr u32 GC3_IN_PROMPT = 0x8000;         // prompt is at work
// The user may not see figures: prompts with PAH_FIGURE become display only, lists have no balance or pay column. Left
// behind by a refused quiet rights test; kept over screens opened from here
constexpr u32 GC3_HIDE_FIGURES = 0x10000;
constexpr u32 GC3_LISTS_RELOADED = 0x40000;      // the lists of another prompt were loaded: do not write the text back
constexpr u32 GC3_IDLE_OR_BAR = 0x80000;         // idle functions or a bar repaint run: an enlarged prompt stays
constexpr u32 GC3_BAR_PARTS = 0x100000;          // scroll bars are painted without their arrows
constexpr u32 GC3_ENLARGE = 0x400000;            // prompts are enlarged without input
constexpr u32 GC3_LBX_PRESSED = 0x800000;        // the list-box button is shown pressed
constexpr u32 GC3_LBX_ONLY = 0x1000000;          // paint only the list-box button
constexpr u32 GC3_NO_HOT_FRAMES = 0x2000000;     // no frames under the pointer
constexpr u32 GC3_OPEN_LISTBOX = 0x4000000;      // a list box is to open by itself
constexpr u32 GC3_CYCLE_NO_RELOAD = 0x8000000;   // a cycled value is not taken for a changed line
constexpr u32 GC3_VALUE_SET = 0x10000000;        // a function changed the line: reload G_kout, do not store it
constexpr u32 GC3_PRINTER_METRICS = 0x20000000;  // report prompts are measured like the printer
constexpr u32 GC3_DATES_UNCHECKED = 0x40000000;  // 8-digit dates are not checked
constexpr u32 GC3_RAW_MARKUP = 0x80000000;       // copy of raw_markup: cursor moves stop inside markup

// G_4control
constexpr u32 GC4_HELP_CLIPS = 0x1;  // a help box keeps itself out of the clip region
// The user holds right 0x8000 of the program's function (may change printed, closed or locked documents)
constexpr u32 GC4_SYSOP = 0x4;
constexpr u32 GC4_SYSOP_KEPT = 0x8;             // the same, put aside while a child screen runs
constexpr u32 GC4_BASE_COLORS = 0x10;           // colours of the background for this painting
constexpr u32 GC4_VENEER_COLORS = 0x20;         // colours of the veneer for this painting
constexpr u32 GC4_TOUCHED = 0x40;               // pictures in their touched form
constexpr u32 GC4_NO_SELECT = 0x80;             // no selection of the whole value on entry
constexpr u32 GC4_TEXT_AT_TOP = 0x100;          // text at the top of its line; for reports with page flag 0x1000
constexpr u32 GC4_FIT_PRINTER = 0x200;          // measure like the printer while a fit is worked out
constexpr u32 GC4_SERIAL_ONLY = 0x400;          // item entry takes only serial numbers
constexpr u32 GC4_LOT_ONLY = 0x800;             // item entry takes only lots
constexpr u32 GC4_LOCATION_ONLY = 0x1000;       // item entry takes only locations
constexpr u32 GC4_PRINT_UNITS = 0x8000;         // report positions are hundredths of an inch or of a millimetre
constexpr u32 GC4_DOUBLE_IS_RELEASE = 0x10000;  // with GC2_SINGLE_CLICKS: a double click counts as release
constexpr u32 GC4_RUN_BACKGROUND = 0x20000;     // background behind each run of text
// Help for the pointer's place is shown; selecting is allowed in display-only fields
constexpr u32 GC4_MOUSE_HELP = 0x80000;
constexpr u32 GC4_NEW_PROMPT = 0x100000;         // this turn entered another prompt
constexpr u32 GC4_PIXEL_SIZES = 0x200000;        // picture sizes are pixels
constexpr u32 GC4_BIG_PHOTO = 0x400000;          // a big photo is shown
constexpr u32 GC4_SECOND_PASS_ASKED = 0x800000;  // the page holds translucent lines that need a second pass
constexpr u32 GC4_TEXT_PASS = 0x1000000;         // the second pass runs: text without lines, boxes and pictures
constexpr u32 GC4_BOX_AT_RIGHT = 0x2000000;      // the item box goes to row 1, column 100

// G_5control
constexpr u32 GC5_NO_ENLARGE = 0x1;            // prompts do not grow while typing
constexpr u32 GC5_PRESS_IS_ENTER = 0x40;       // the next mouse press counts as Enter
constexpr u32 GC5_TEST_COMPILE = 0x200;        // the compiler works out the type only
constexpr u32 GC5_ZONE_WHERE_NOTHING = 0x800;  // the zone is told also where nothing is hit (+ 0x10)
constexpr u32 GC5_CURSOR_ALONE = 0x1000;       // the mouse cursor is left as it is
// Filing or deleting has put the cursor on the number prompt: prompts with PA_SKIP are passed over once
constexpr u32 GC5_JUST_FILED = 0x2000;
constexpr u32 GC5_HOTDATA_CLOSING = 0x10000;    // link data close the help box
constexpr u32 GC5_NO_MOUSE_HELP = 0x20000;      // no help for mouse positions
constexpr u32 GC5_LISTBOX_CLOSED = 0x80000;     // do not open the list box again at once
constexpr u32 GC5_MARK_PROMPT1 = 0x100000;      // marks for exit 54 go to prompt 1
constexpr u32 GC5_CTRL_V_ESC = 0x200000;        // Ctrl-V ends the input like Esc and comes again as a macro key
constexpr u32 GC5_KEY_TO_SCREEN = 0x400000;     // a key goes to the screen's functions
constexpr u32 GC5_HELP_FOLLOWS = 0x800000;      // the help box goes when the cursor leaves its prompt
constexpr u32 GC5_BAR_USED = 0x2000000;         // a scroll bar or the wheel was used
constexpr u32 GC5_RESERVED_RESIZE = 0xC000000;  // reserved
constexpr u32 GC5_KEEP_FACE = 0x10000000;       // fixed-pitch fonts keep their face
constexpr u32 GC5_QUIET_LABELS = 0x40000000;    // pmtlbl on a missing label answers 1 without a message

// G_6control
// run the prompt-entry functions once in any case; the Esc that stops a macro is delivered as a key
constexpr u32 GC6_FORCE_ENTER_FUNCS = 0x4;
constexpr u32 GC6_WAIT_BUTTON = 0x8;         // keys wait while the left button is down
constexpr u32 GC6_CLICK_CARET = 0x20;        // the click only placed the caret
constexpr u32 GC6_PRINT_LINE = 0x40;         // a report line is drawn: text at the top
constexpr u32 GC6_RUN_LIST_TWICE = 0x400;    // run the prompt's list twice
constexpr u32 GC6_RESERVED_2000 = 0x2000;    // reserved
constexpr u32 GC6_PRINTER_SETUP = 0x20000;   // the viewer asked for the printer set-up
constexpr u32 GC6_CENTRE_PICTURE = 0x80000;  // pictures centred on the value box
constexpr u32 GC6_OPEN_PORT = 0x100000;      // printers 1 to 5 are opened as ports
constexpr u32 GC6_FULL_SIZE = 0x200000;      // the screen is always shown at 100 per cent
// The screen shows a second currency: each money prompt has a twin at prompt + 1
constexpr u32 GC6_FOREIGN_CURRENCY = 0x400000;
// No add-now question, no stock, credit and number messages (driven screens, imports)
constexpr u32 GC6_NO_ASKING = 0x800000;
constexpr u32 GC6_RESERVED_1000000 = 0x1000000;  // reserved
constexpr u32 GC6_HOT_TEXT = 0x2000000;          // hot text is under the pointer
// Functions run for a touched prompt: list_type 4, no password, no entry functions
constexpr u32 GC6_TOUCH_LISTS = 0x8000000;
constexpr u32 GC6_HOT_SILENT = 0x10000000;       // the next hot spot is taken over without repaint
constexpr u32 GC6_PAINT_STAYS_OFF = 0x20000000;  // GC2_PAINT_OFF outlives the whole-screen painting
constexpr u32 GC6_MENU_LEAVE = 0x40000000;       // the prompt being left under a menu is repainted
constexpr u32 GC6_STAY_NEXT = 0x80000000;        // becomes GC_STAY at the next turn

// G_7control
constexpr u32 GC7_PAINTING = 0x2;            // the whole screen is being painted
constexpr u32 GC7_IN_GET_KEYENTRY = 0x4;     // get_keyentry runs
constexpr u32 GC7_BAR_PAINT = 0x8;           // the bar of a list is being painted; enter the prompt lit
constexpr u32 GC7_TOOLTIP_PENDING = 0x10;    // the next tooltip is asked for by the click that closed this one
constexpr u32 GC7_RESERVED_20 = 0x20;        // reserved
constexpr u32 GC7_PREPARE_ONLY = 0x80;       // the field is prepared, not painted
constexpr u32 GC7_PROMPT_LOOP = 0x100;       // prompts are being painted one by one: no second pass, no bar changes
constexpr u32 GC7_KEEP_REPORT_CLIP = 0x200;  // the clip region of the report area stays
constexpr u32 GC7_HOLD_SCREEN = 0x400;       // screen does not return before it is clear
constexpr u32 GC7_REJECT_PAGE = 0x10000;     // the page just printed is dropped
constexpr u32 GC7_FIRST_COST = 0x40000;      // invmod starts from the unit cost of stock line 1
constexpr u32 GC7_IN_PLACE = 0x200000;       // the next screen runs in this workspace and thread
constexpr u32 GC7_INVALIDATE = 0x400000;     // each painted box is reported to the window
constexpr u32 GC7_POPUP = 0x2000000;         // popup screen
constexpr u32 GC7_QUIT_ASKS = 0x40000000;    // quit is asking
constexpr u32 GC7_MARKUP_OFF = 0x80000000;   // raw_markup was turned off for one key

// G_8control
constexpr u32 GC8_EDITING = 0x1;          // the field editor waits for input
constexpr u32 GC8_POPUP_PLACED = 0x2;     // placement of a popup taken over
constexpr u32 GC8_PLACE_POPUP = 0x8;      // placement of a popup handed down
constexpr u32 GC8_SEND_481 = 0x10;        // queue key 481 before the next key
constexpr u32 GC8_SHIFT_PAGES = 0x20;     // Shift+PgUp and PgDn turn pages
constexpr u32 GC8_HOST_BUSY = 0x80;       // the host uses the workspace
constexpr u32 GC8_SKIP_THUMB = 0x100;     // the next set_thumb_position does nothing
constexpr u32 GC8_NO_CONTROLS = 0x200;    // scroll bars and controls are not painted
constexpr u32 GC8_RESIZING = 0x400;       // the screen is rebuilt for a new size
constexpr u32 GC8_STARTING = 0x1000;      // the screen starts; stays set for the main menu
constexpr u32 GC8_LINKS_ALONE = 0x10000;  // links are not repainted; set while a cost correction works
constexpr u32 GC8_NO_SCROLL = 0x20000;    // no further sideways scroll
constexpr u32 GC8_HOLD_LISTS = 0x80000;   // function lists wait until it is clear
constexpr u32 GC8_TIME_COLON = 0x100000;  // ":" or ";" was typed in a time field
constexpr u32 GC8_TIME_POINT = 0x200000;  // "." was typed in a time field
// A yes/no question waits: the driver answers "Y". A stop does not end the wait
constexpr u32 GC8_QUESTION_WAITS = 0x400000;
constexpr u32 GC8_SECOND_MOVES = 0x4000000;       // moves of a second selection are ordinary moves
constexpr u32 GC8_HAND_RUN_STATE = 0x8000000;     // the next screen takes over the report run stt
constexpr u32 GC8_PASTE_NO_STORE = 0x20000000;    // pasted lines are not stored; a stop does not end the wait
constexpr u32 GC8_KEEP_SEARCH = 0x40000000;       // the next clear of the program keeps the search keys
constexpr u32 GC8_HELP_UNPROTECTED = 0x80000000;  // the help box does not protect its pixels

// G_9control
constexpr u32 GC9_KEY92_SEEN = 0x2;               // an entry with key code 92 was met
constexpr u32 GC9_KEY92_RUN = 0x4;                // entries with key code 92 run
constexpr u32 GC9_MEASURE_CURRENT = 0x8;          // measure in the printer's own context
constexpr u32 GC9_GROUP_WHOLE = 0x10;             // groups are lit as a whole
constexpr u32 GC9_WHEEL = 0x20;                   // the move is two lines longer
constexpr u32 GC9_HEADER_WRITE = 0x100;           // a database header is written
constexpr u32 GC9_TEARDOWN = 0x200;               // the screen is being torn down: nothing is painted
constexpr u32 GC9_ENLARGING = 0x400;              // an enlarged prompt is being set up
constexpr u32 GC9_CURSOR_ALONE = 0x1000;          // as GC5_CURSOR_ALONE, for one call
constexpr u32 GC9_SHARE_ROUTINE = 0x4000;         // a child screen also takes the macro routine
constexpr u32 GC9_RELOAD_PICTURES = 0x8000;       // pictures are loaded afresh
constexpr u32 GC9_KEEP_CURRENT = 0x10000;         // the whole-screen painting keeps the current prompt
constexpr u32 GC9_PAINTED_ONCE = 0x20000;         // the screen has been painted once at this size
constexpr u32 GC9_BAR_ALONE = 0x40000;            // the bar of the list stays as it is
constexpr u32 GC9_VANISH_PAINT = 0x80000;         // a vanished prompt is painted over in the back buffer
constexpr u32 GC9_KEEP_ARRAYS = 0x100000;         // prompt records are not rebuilt
constexpr u32 GC9_SHRINKING = 0x200000;           // an enlarged prompt is being taken back
constexpr u32 GC9_NO_PAINT_RECT = 0x400000;       // paint_rect does not count
constexpr u32 GC9_THUMB_ONLY = 0x800000;          // a scroll bar's thumb is painted without storing its place
constexpr u32 GC9_WAIT_CHILD = 0x1000000;         // the next screen returns only when that screen has ended
constexpr u32 GC9_DATABASE_PICTURES = 0x4000000;  // only pictures of the databases, no files
constexpr u32 GC9_YIELD_PAINT = 0x8000000;        // another thread asks the painter to stop
constexpr u32 GC9_PAINT_YIELDED = 0x10000000;     // a painting with defaults was broken off
constexpr u32 GC9_LINES_AS_ARE = 0x40000000;      // lines are painted as they stand, without line limits
constexpr u32 GC9_PAINT_OFF = 0x80000000;         // with GC2_PAINT_OFF: stop_painting is in force

// G_10control, G_11control, G_12control
constexpr u32 GC10_HELP_DC_LENT = 0x1;      // under_hlpDC belongs to a help box
constexpr u32 GC10_FIT_WIDTH = 0x2;         // the picture is fitted to the width of the box
constexpr u32 GC10_FIT_DEPTH = 0x4;         // the picture is fitted to the depth of the box
constexpr u32 GC10_DIR_SERVER = 0x8;        // item list made for another station
constexpr u32 GC10_DIR_CLIENT = 0x10;       // item list asked from another station
constexpr u32 GC10_BUSY = 0x20;             // cleared before waits; no effect
constexpr u32 GC10_DRAW_TWICE = 0x40;       // the back buffer is drawn, not copied
constexpr u32 GC10_OTHER_PROMPT = 0x80;     // another prompt was entered: the caret goes to the text's start
constexpr u32 GC10_HELP_ONCE = 0x100;       // the help box is not shown again before each key
constexpr u32 GC10_NO_SUPERVISOR = 0x200;   // the terms entry asks no supervisor password
constexpr u32 GC10_RESERVED_1000 = 0x1000;  // reserved
constexpr u32 GC10_STRIP_REVEAL = 0x2000;   // a picture is revealed in strips (VOID mark)
// A key or the pointer arrived: the VOID mark is painted only then, and both bits cleared
constexpr u32 GC10_INPUT_SEEN = 0x4000;
constexpr u32 GC10_STYLE_FILE = 0x8000;    // the report-style file is read
constexpr u32 GC10_DEST_DIALOG = 0x10000;  // the printer chosen is not opened at once
constexpr u32 GC10_PRINT_ENDED = 0x20000;  // a print run has ended; the driver clears it first
constexpr u32 GC10_READY = 0x40000;        // the screen is painted and takes keys; the driver clears it before it types
constexpr u32 GC10_FREEING = 0x100000;     // the workspace is being freed
constexpr u32 GC10_HOTDATA = 0x400000;     // link data are being shown
constexpr u32 GC10_FREE_ASPECT = 0x800000;         // font of its own proportions; height 0 at size 0, else width 0
constexpr u32 GC10_ASPECT = 0x1000000;             // the font's height is corrected to its own proportions
constexpr u32 GC10_KEEP_BUTTON = 0x2000000;        // a whole painting keeps the state of the left button
constexpr u32 GC10_WIDTH_FREE = 0x4000000;         // font width 0
constexpr u32 GC10_QUARTER_HEIGHT = 0x8000000;     // a quarter of the font's height (stacked barcodes)
constexpr u32 GC10_CARET_KEEPS_LOCK = 0x80000000;  // waiting for the caret keeps DC_lock
// The child screen starts without painting; its own calls of screen only load the record
constexpr u32 GC11_LOAD_ONLY = 0x1;
constexpr u32 GC11_MACRO_NO_WAIT = 0x8;     // put_auto_wait does not wait
constexpr u32 GC11_TASK_LINE = 0x40;        // the Task line is open and takes a name
constexpr u32 GC12_START_BLANK = 0x1;       // the next whole-screen painting first fills the window with the background
constexpr u32 GC12_KEEP_PAGE_BLOCKS = 0x2;  // new page sizes keep the blocks of the page model
constexpr u32 GC12_DECIMAL_FILL =
    0x4;                           // numbers are typed from the right on this screen, whatever ENV_DECIMAL_FILL says
constexpr u32 GC12_PRESSED = 0x8;  // a key or button was pressed: the notice that was up goes

// GBL G_control, G_1control
constexpr u32 GBL_MENU_UP = 0x1;                // the main menu runs
constexpr u32 GBL_MENU_BUILT = 0x8;             // the main menu's window is shown
constexpr u32 GBL_SHOW_LINKED = 0x4;            // a search-help entry opens the screen of a linked record
constexpr u32 GBL_END_MENU = 0x10;              // ends the main menu
constexpr u32 GBL_NO_KEY_FUNCS = 0x200;         // no key-press functions anywhere
constexpr u32 GBL_LAUNCH_DESIGNER = 0x800;      // the launch-screen designer has its form open
constexpr u32 GBL_TASK_LINE_OPEN = 0x10000;     // a Task line is open; no second one
constexpr u32 GBL_MACRO_WORKER = 0x1000000;     // a macro worker runs: macro mode stays on while its buffer is empty
constexpr u32 GBL_CLEAN_AGAIN = 0x20000000;     // another clean-up pass: more than 100 workspaces, or the process ends
constexpr u32 GBL1_PAYROLL_RESTRICTED = 0x400;  // the user may see only some employees: ask payroll_clerk_allowed

// G_environment, G_modules
constexpr u32 ENV_NO_AUTO_CAPS = 0x20;                // no automatic capitals
constexpr u32 ENV_NO_BEEP = 0x200;                    // no beep
constexpr u32 ENV_ASK_REFILE = 0x800;                 // ask before a changed record is filed again
constexpr u32 ENV_DECIMAL_FILL = 0x1000;              // numbers are typed from the right
constexpr u32 ENV_ALPHA_NAME_A = 0x20000;             // first style of search names
constexpr u32 ENV_ASKED_KIND_FIRST = 0x40000;         // name lists show the asked kind first
constexpr u32 ENV_NO_SELECT_ON_ENTRY = 0x200000;      // a field's value is not selected on entry
constexpr u32 ENV_TYPED_JOURNAL_NUMBERS = 0x1000000;  // the user types journal numbers
constexpr u32 ENV_POSTING_BATCHES = 0x2000000;        // a posting batch is opened with the screen
constexpr u32 ENV_STRICT_PERIODS = 0x4000000;         // dates outside the period are refused, not asked about
constexpr u32 ENV_CHECKS_WITH_PAYROLL = 0x8000000;    // checks and paychecks share their numbers
constexpr u32 ENV_STOCK_CHECK = 0x10000000;           // warnings about missing stock; case quantities
constexpr u32 MOD0_AUX_AND_KITS = 0x40000;            // serial numbers, lots, locations and kits are in use
constexpr u32 MOD0_PERIODS_RELAXED = 0x10000000;  // overrules ENV_STRICT_PERIODS; a changed date asks nothing further
constexpr u32 MOD1_HOLD_IS_200 = 0x80;            // the hold bit of documents is 0x200, not 0x80
constexpr u32 MOD1_CURSOR_TO_PRICE = 0x8000;      // after an item the cursor goes to the price

// Hand-over between screens
constexpr u32 SCREEN_BY_NAME = 0x1;  // how the screen is named
constexpr u32 SCREEN_BY_NUMBER = 0x2;
constexpr u32 SCREEN_BY_ADDRESS = 0x4;
constexpr u32 SCREEN_FROM_LIST = 0x8;         // opened by a function list (tile -2); no effect
constexpr u32 SCREEN_PROGRAM = 0x10;          // start an outside program
constexpr u32 SCREEN_LOAD_ONLY = 0x20;        // only load the record into screenMMD
constexpr u32 SCREEN_WAIT = 0x80;             // return when the screen has ended
constexpr u32 SCREEN_KEEP_RUN = 0x100;        // keep the report run handed down
constexpr u32 SCREEN_MENU = 0x400;            // menu; set by screen from the record
constexpr u32 SCREEN_POPUP = 0x4000;          // popup; set by screen from the record
constexpr u32 SCREEN_NO_POPUP_MENU = 0x2000;  // a popup record does not become a popup menu

// Lookups
constexpr u32 LK_PART_ONLY = 0x1;  // getinv: the text names serial numbers, lots or locations only
// The box also shows price breaks; price code, balance, credit limit and discount of a name
constexpr u32 LK_DETAILS = 0x2;
// The second part may stand alone: a profit centre without account; a lot or location without item, "." stays in front;
// a lot number without variety
constexpr u32 LK_ALONE = 0x8;
constexpr u32 LK_CLOSED = 0x20;      // closed crops too; getcrop sets it itself from "/C"
constexpr u32 LK_KEEP_TEXT = 0x100;  // the found text is not written back into the prompt
// Rules that reject a found record are not applied; nothing found does not hold the cursor
constexpr u32 LK_NO_RULES = 0x800;
constexpr u32 LK_THIS_ONLY = 0x1000;     // only lots of the variety passed in
constexpr u32 LK_EMPTY_OK = 0x2000;      // an empty text is accepted
constexpr u32 LK_NO_BOX = 0x10000;       // no information box
constexpr u32 LK_NO_LIST = 0x20000;      // exact or nothing: "*" and "?" are plain characters, no pick list
constexpr u32 LK_FIRST_INDEX = 0x40000;  // give up after the first index without a hit
constexpr u32 LK_SILENT = 0x62800;       // 0x40000, 0x20000, 0x2000 and 0x800 together: a check that rejects nothing
constexpr u32 LK_NO_MARKUP_ITEMS = 0x8000000;       // the item list leaves out items with inv::f_markup
constexpr u32 LK_NO_FILTER_ITEMS = 0x10000000;      // the item list leaves out items with inv::f_filter
constexpr u32 LK_NO_CUSTOMERS = 0x20000000;         // the name list leaves out customers
constexpr u32 LK_LOT_WARNINGS = 0x40000000;         // warnings about the chosen lot
constexpr u32 LK_ONLY_PROFIT_CENTRES = 0x80000000;  // with LK_ALONE in getgl; no effect elsewhere
// Set (else the word is 0) before a prompt's functions run: this input changed the field
constexpr u32 RES_CHANGED = 0x1;
// Found at once, or chosen; a list left without choice clears it and the upper 32 bits
constexpr u32 RES_FOUND = 0x1000;
constexpr u32 RES_LISTED = 0x2000;      // a pick list was shown; after getinv: another item, price the line again
constexpr u32 RES_WRONG_ROLE = 0x4000;  // with 0x8000: the name lacks the asked role (customer, vendor, employee)
// The entry was refused; also after an objection (MSGF_OBJECTION) that the user left with Esc
constexpr u32 RES_REFUSED = 0x8000;
constexpr u32 RES_NOT_ADDED = 0x10000;   // what was missing was to be added on its own screen, and was not
constexpr u32 RES_EXACT = 0x40000000;  // the last ixbest met its key exactly

// Prompt, box, editor and printer attributes
constexpr u32 PA_FULL_ENDS = 0x1;        // the character that fills the field ends the input
constexpr u32 PA_DISPLAY = 0x2;          // display only
constexpr u32 PA_SECRET = 0x4;           // blanks instead of characters
constexpr u32 PA_UPPER = 0x8;            // capitals
constexpr u32 PA_CAPITAL_WORDS = 0x10;   // words begin with a capital
constexpr u32 PA_INSERT = 0x20;          // typing inserts; bar: horizontal
constexpr u32 PA_REQUIRED = 0x40;        // must be filled (ck_required)
constexpr u32 PA_DATE = 0x80;            // date
constexpr u32 PA_NO_REDISPLAY = 0x100;   // left out by repaints
constexpr u32 PA_YES_NO = 0x200;         // Y or N
constexpr u32 PA_NUMBER = 0x400;         // number
constexpr u32 PA_READ_ONLY = 0x800;      // the cursor enters, typing changes nothing
constexpr u32 PA_HELP = 0x1000;          // help on entry
constexpr u32 PA_KEEP_CURSOR = 0x2000;   // value and cursor column are kept on entry
constexpr u32 PA_LIST_ROW = 0x4000;      // row cell of a list; bar: vertical, coupled to its group
constexpr u32 PA_TAB_INSERTS = 0x8000;   // Tab inserts blanks; bar: not coupled; with 0x4000 a menu entry
constexpr u32 PA_SKIP = 0x10000;         // passed over by Enter and Tab; bar: reversed
constexpr u32 PA_VANISHED = 0x20000;     // hidden
constexpr u32 PA_BY_LINE = 0x40000;      // moves go by line
constexpr u32 PA_OPENS_LIST = 0x80000;   // its list box opens by itself; load_defaults(0) leaves it out
constexpr u32 PA_DECIMALS_1 = 0x100000;  // implied decimals, one bit each
constexpr u32 PA_DECIMALS_2 = 0x200000;
constexpr u32 PA_DECIMALS_3 = 0x400000;
constexpr u32 PA_DECIMALS_4 = 0x800000;
constexpr u32 PA_DECIMALS_5 = 0x1000000;
constexpr u32 PA_LISTBOX = 0x2000000;            // has a list-box button, takes no default
constexpr u32 PA_STARS = 0x4000000;              // with 0x4: stars; no copying
constexpr u32 PA_CAPITAL_SENTENCES = 0x8000000;  // sentences begin with a capital
constexpr u32 PA_CONTRAST = 0x10000000;          // text colour kept apart from the fill
constexpr u32 PA_NO_CARET = 0x20000000;          // no caret
constexpr u32 PA_NO_BAR = 0x40000000;            // its group never takes the highlight bar
constexpr u32 PA_CONTROL = 0x80000000;           // control, or line of a multi-line text
constexpr u64 PAH_TIME = 0x1ull << 32;           // time
constexpr u64 PAH_SCROLL_BAR = 0x2ull << 32;     // scroll bar; elsewhere: no rule under the first line
constexpr u64 PAH_PLUS_POINT = 0x4ull << 32;     // "+" and "." jump behind the next such character
constexpr u64 PAH_MARKUP = 0x8ull << 32;         // markup is edited as written
// A change asks for the supervisor password (in INP options2 the bit means no contrast)
constexpr u64 PAH_PASSWORD = 0x10ull << 32;
constexpr u64 PAH_TEXT_AT_TOP = 0x40ull << 32;       // text at the top of its lines
constexpr u64 PAH_FRAME_OUT = 0x2000ull << 32;       // frame one pixel further right
constexpr u64 PAH_REPORT_VIEW = 0x8000ull << 32;     // painted as report area
constexpr u64 PAH_FIGURE = 0x80000ull << 32;         // display only while GC3_HIDE_FIGURES
constexpr u64 PAH_DECIMALS_6 = 0x100000ull << 32;    // six implied decimals
constexpr u64 PAH_FULL_DEPTH = 0x200000ull << 32;    // the number of lines follows the window
constexpr u64 PAH_JOIN_LINES = 0x10000000ull << 32;  // multi-line text: Enter splits, Del and Backspace join lines

// Message flags
constexpr u32 MSGF_GO_ON = 0x2;   // message: the caller does not wait
constexpr u32 MSGF_HIDDEN = 0x2;  // query: hidden input, stars
constexpr u32 MSGF_LOG = 0x4;     // also to the log; refusals carry it too
// Style, one of the four. errmsg and kaverr wait for a key with it (callers run unhelp right behind it)
constexpr u32 MSGF_ERROR = 0x10;
constexpr u32 MSGF_QUESTION = 0x20;
constexpr u32 MSGF_WARNING = 0x30;
constexpr u32 MSGF_NOTE = 0x40;
constexpr u32 MSGF_TYPED = 0x200;  // query: typed answer
// For errmsg, without MSGF_ERROR: the caller goes on; the box stays until the cursor leaves the prompt
constexpr u32 MSGF_BOX = 0x400;
constexpr u32 MSGF_BOX_STAYS = 0xC00;  // the same, until unhelp or, when it only tells, a moment after the next key
// Message: an objection; with Enter the entry stands, with Esc it is refused (RES_REFUSED)
constexpr u32 MSGF_OBJECTION = 0x800;
constexpr u32 MSGF_PRESET = 0x800;         // query: the reply holds a preset answer
constexpr u32 MSGF_PIXELS = 0x80000;       // row and column are pixels
constexpr u32 MSGF_PLACED = 0x100000;      // row and column are given (otherwise, and with 0, 0, the box is centred)
constexpr u32 MSGF_SERIOUS = 0x800000;     // serious: beep and log
constexpr u32 MSGF_ATTENTION = 0x1000000;  // red title
constexpr u32 MSGF_TIMED = 0x2000000;      // notice, shown for 3 seconds or until the next key; the caller goes on
// One-letter answer with buttons of the caller: G_button_callback is called with G_kill_buttons clear to make them, set
// to remove them
constexpr u32 MSGF_BUTTONS = 0x4000000;
// Help of the current prompt, from the screen record; sets GC1_F1_IS_KEY when F1 pressed again belongs to the box
constexpr u32 MSGF_PROMPT_HELP = 0x20000D04;

// What G_rcusr and G_rcusr1 carry from one screen to the next
constexpr u64 HAND_ADD = 2;   // the screen is opened to add a record
constexpr u64 HAND_SHOW = 4;  // a document is handed to the screen being opened
constexpr u64 HAND_CROP = 12345;

// Flag word of a screen record
constexpr u16 SCRREC_NO_ESC = 0x1;  // Esc does not leave
constexpr u16 SCRREC_POPUP = 0x2;
constexpr u16 SCRREC_POPUP_MENU = 0x10;  // also no automatic scroll bars
constexpr u16 SCRREC_MENU = 0x20;

// Records in memory: MMD_flag
constexpr u16 MMDF_DRAWING = 0x40;   // the first word of the buffer is a drawing object, deleted with the handle
constexpr u16 MMDF_PICTURE = 0x800;  // picture buffer
constexpr u16 MMDF_SCREEN = 0x1000;  // record of a running or starting screen

// Pick lists: flags, state and column formats
constexpr u32 DIR_COMPLETE = 0x100;    // last call, dma 0
constexpr u32 DIR_FOR_PIPE = 0x200;    // serves another station's request and is not shown
constexpr u32 DIR_SEVERAL = 0x400;     // several choices, one after the other
constexpr u32 DIR_COMES_BACK = 0x800;  // after each choice, until the user leaves it: F10 does, and files
constexpr u32 DIR_SET_UP = 0x20000;    // filled in by the caller, not yet opened
constexpr u32 DIR_OPEN = 0x8000000;    // a list is open; a program's clear closes it unless GC8_KEEP_SEARCH
constexpr u32 DIR_TAKEN = 0x80000000;  // with DIR_SEVERAL: taken, not given back
constexpr u16 DIR_CHOSEN = 0x2;        // state: the user chose or left, stop adding
constexpr u16 DIR_FILLED = 0x4;        // state: set by the caller when filling has ended
constexpr u16 DIR_CLOSED = 0x8;        // state: the choice is in dma; the caller polls for it, then clears state
constexpr u32 COL_TEXT = 18;
constexpr u32 COL_MARK = 34;
constexpr u32 COL_ID = 0x812;
constexpr u32 COL_DATE = 0x1022;
constexpr u32 COL_MONEY = 0x4882;
constexpr u32 COL_QUANTITY = 0x10842;

// All four bits: a prompt painted straight on the wallpaper
constexpr u32 PA_ON_WALLPAPER = 0x80000016;
// The part of the action word that goes into search keys
constexpr u32 PA_SEARCH_MASK = 0x1F00480;

// State of the field editor (INP state, kept in l_flag)
constexpr u16 ED_DECIMALS = 0x2;  // typing behind the point
constexpr u16 ED_TOUCHED = 0x4;   // the user has begun to type; lookups then keep the text in front of "*"
constexpr u16 ED_RIGHT = 0x8;
constexpr u16 ED_BOX_CLOSED = 0x10;
constexpr u16 ED_PLACE_CURSOR = 0x20;
constexpr u16 ED_FREE_TEXT = 0x40;
constexpr u16 ED_EDGES = 0x180;
constexpr u16 ED_MOUSE_IN = 0x200;
constexpr u16 ED_SELECT_WORD = 0x400;
constexpr u16 ED_SELECT_LINE = 0x800;
constexpr u16 ED_SELECT_ALL = 0x1000;
constexpr u16 ED_PLACE_CARET = 0x2000;
constexpr u16 ED_SCROLLED = 0x4000;

// Display attributes of a box: low half, then high half
constexpr u64 BOX_TOP = 0x20000;  // edges, lit under the pointer
constexpr u64 BOX_BOTTOM = 0x40000;
constexpr u64 BOX_LEFT = 0x80000;
constexpr u64 BOX_RIGHT = 0x100000;
constexpr u64 BOX_GAP_1 = 0xA00000;  // pixels between lines
constexpr u64 BOX_GAP_2 = 0x3000000;
constexpr u64 BOX_DEEP = 0x4000000;
constexpr u64 BOX_NO_HOVER = 0x8000000;
constexpr u64 BOX_BUTTON = 0x40000000;
constexpr u64 BOXH_NO_FRAME = 0x1ull << 32;
constexpr u64 BOXH_BANNER = 0x4000ull << 32;
constexpr u64 BOXH_GRADIENT = 0x8000ull << 32;
constexpr u64 BOXH_TOOLBAR = 0x40000ull << 32;

// Flags of a push button (BS flags)
constexpr u32 BTN_LIST = 0x10;   // rows to choose from
constexpr u32 BTN_SAVE = 0x100;  // keeps the pixels under it
constexpr u32 BTN_DIRECTORY = 0x200;
constexpr u32 BTN_HOT_SPOT = 0x400;  // only lit, never painted
constexpr u32 BTN_MODE4 = 0x1000;
constexpr u32 BTN_UNSCALED = 0x8000;
constexpr u32 BTN_FRAME = 0x40000000;

// Printer attributes (G_printer_attributes, and the attributes of a printer definition)
constexpr u32 PTR_BOLD = 0x1;
constexpr u32 PTR_UNDERLINE = 0x2;
constexpr u32 PTR_ITALIC = 0x4;
constexpr u32 PTR_PORTRAIT = 0x8;
constexpr u32 PTR_FIXED = 0x10;  // fixed pitch, set by the report
constexpr u32 PTR_CPI_12 = 0x20;
constexpr u32 PTR_CPI_15 = 0x40;
constexpr u32 PTR_CPI_17 = 0x80;
constexpr u32 PTR_DEFAULT = 0x100;
constexpr u32 PTR_LPI_8 = 0x200;
constexpr u32 PTR_LPI_10 = 0x400;
constexpr u32 PTR_LANDSCAPE = 0x800;
constexpr u32 PTR_PLAIN = 0x1000;     // plain layout
constexpr u32 PTR_ONE_PASS = 0x4000;  // no second pass
constexpr u32 PTR_FIT = 0x80000000;   // fit to the page

// How an input ended: aux_inp.exit_code = G_action, exit_key, the argument of scr_exec
enum : u16 {
    EXIT_NONE = 0,  // nothing to report
    EXIT_ENTER = 1,
    EXIT_DOWN = 2,
    EXIT_UP = 3,
    EXIT_NEXT = 4,  // Tab, or Right at the end
    EXIT_BACK = 5,  // Shift+Tab, or Left at the start
    EXIT_ESC = 6,
    EXIT_FIRST = 7,  // Ctrl+Home
    EXIT_PGUP = 8,
    EXIT_PGDN = 9,
    EXIT_LAST = 10,  // Ctrl+End
    EXIT_DELETE_LINE = 11,
    EXIT_SPLIT_LINE = 12,
    EXIT_CHAR = 13,  // a character of the prompt's exit list, in G_lastkey
    EXIT_KEY = 14,   // a function key, in G_lastkey
    EXIT_HELP = 15,  // F1 inside the editor
    EXIT_JOIN_LINE = 16,
    EXIT_ALT_UP = 17,
    EXIT_ALT_DOWN = 18,
    EXIT_ALT_RIGHT = 19,
    EXIT_ALT_LEFT = 20,
    EXIT_COPY_ROW = 21,   // doubles the line in the whole group
    EXIT_COPY_LINE = 22,  // doubles the line in this prompt
    EXIT_NEXT_PAGE = 23,
    EXIT_PREV_PAGE = 24,
    EXIT_IDLE = 25,
    EXIT_TASK = 26,     // a line from the Task line
    EXIT_PRESS = 27,    // left button down
    EXIT_RELEASE = 28,  // left button up
    EXIT_RIGHT = 29,
    EXIT_RIGHT_UP = 30,
    EXIT_HOT_LEFT = 31,  // a lit picture was left
    EXIT_524 = 32,
    EXIT_SEARCH = 33,  // double click, F1 a second time, "!": search help or drill-down
    EXIT_RIGHT_DOUBLE = 34,
    EXIT_DRAG = 35,
    EXIT_RIGHT_DRAG = 36,
    EXIT_527 = 37,
    EXIT_528 = 38,
    EXIT_NOTHING = 39,  // do nothing at all
    EXIT_THUMB = 40,
    EXIT_BAR_UP = 41,
    EXIT_BAR_DOWN = 42,
    EXIT_BAR_LEFT = 43,
    EXIT_BAR_RIGHT = 44,
    EXIT_BAR_PGUP = 45,
    EXIT_BAR_PGDN = 46,
    EXIT_BAR_PGLEFT = 47,
    EXIT_BAR_PGRIGHT = 48,
    EXIT_SNAP_BACK = 49,
    EXIT_KEYPRESS = 50,
    EXIT_ARROW = 51,
    EXIT_LISTBOX = 52,
    EXIT_LIST_CHOSEN = 53,
    EXIT_MOVED = 54,  // pointer moved or prompt left
    EXIT_START = 55,  // screen start
    EXIT_WHEEL_UP = 56,
    EXIT_WHEEL_DOWN = 57,
    EXIT_FIND = 58,
    EXIT_LEAVE_PENDING = 59  // a leave that still has to be carried out
};

// When word of a function list
constexpr u32 when_exit(u16 exit) { return 1u << (exit - 1); }  // exits 1 to 13
constexpr u32 WHEN_KEY = 0x2000;                                // with the key less KEY_F1 in bits 25 to 31
constexpr u32 when_key(u16 key) { return WHEN_KEY | u32(key - 311) << 25; }
constexpr u32 WHEN_CHANGED = 0x4000;
constexpr u32 WHEN_UNCHANGED = 0x8000;
constexpr u32 WHEN_TYPED = 0x10000;
constexpr u32 WHEN_EMPTY = 0x20000;
constexpr u32 WHEN2_CHANGED = 0x40000;  // a second condition
constexpr u32 WHEN2_UNCHANGED = 0x80000;
constexpr u32 WHEN2_TYPED = 0x100000;
constexpr u32 WHEN2_EMPTY = 0x200000;
constexpr u32 WHEN_SCREEN_OPEN = 0x400000;
constexpr u32 WHEN_SCREEN_CLOSE = 0x800000;
constexpr u32 WHEN_PROMPT_ENTRY = 0x1000000;

// Keys (kchar, G_lastkey, l_keyhit, put_auto_spec_key)
enum : u16 {
    KEY_BACKSPACE = 8,
    KEY_TAB = 9,
    KEY_ENTER = 13,
    KEY_ESC = 27,
    KEY_STAR = 42,  // asks for the pick list of the typed text
    KEY_PLUS = 43,
    KEY_LEFT = 300,
    KEY_RIGHT,
    KEY_UP,
    KEY_DOWN,
    KEY_HOME,
    KEY_END,
    KEY_PGUP,
    KEY_PGDN,
    KEY_INS,
    KEY_DEL,
    KEY_F1 = 311,
    KEY_F2,
    KEY_F3,
    KEY_F4,
    KEY_F5,
    KEY_F6,
    KEY_F7,
    KEY_F8,
    KEY_F9,
    KEY_F10,
    KEY_F11,
    KEY_F12,
    KEY_F13,
    KEY_F14,
    KEY_F15,
    KEY_F16,
    KEY_SHIFT = 16,  // added to a function key
    KEY_CTRL = 32,
    KEY_ALT = 48,
    KEY_SHIFT_LEFT = 439,  // first of the twelve cursor keys with Shift, Ctrl, Alt
    KEY_CTRL_LEFT = 451,
    KEY_ALT_LEFT = 463,
    KEY_480 = 480,
    KEY_481 = 481,
    KEY_RESIZE = 482,  // from the host: the window has a new size, the key wait calls resize_repaint and goes on
    MOUSE_PRESS = 501,
    MOUSE_RIGHT = 503,
    MOUSE_RELEASE = 504,
    MOUSE_RIGHT_UP = 506,
    MOUSE_DOUBLE = 507,
    MOUSE_RIGHT_DOUBLE = 509,
    MOUSE_MOVE = 510,
    MOUSE_HOT_LEFT = 523,
    MOUSE_DRAG = 525,
    MOUSE_WHEEL_UP = 530,
    MOUSE_WHEEL_DOWN = 531,
    KEY_TO_PROMPT = 1024,  // + n, in macros only
    KEY_TO_LINE = 2048
};

// What the programs mean by a key
enum : u16 {
    KEY_RUN = 312,  // run to the screen; with the next two never an edit: lookups and checks return at once
    KEY_PRINT = 313,
    KEY_TO_FILE = 314,
    KEY_PICKER = 315,  // list or picker
    KEY_CLEAR = 316,
    KEY_PRINT_NOW = 317,
    KEY_DELETE = 318,
    KEY_QUIT = 319,  // leave, break a long job
    KEY_FILE = 320,
    KEY_ALPHA_NAME = 321,
    KEY_TASK_LINE = 327,
    KEY_FILE_STAY = 336,  // file and stay, also when the screen was opened from another; or file and run
    KEY_FILE_CTRL = 352,
    KEY_FILE_COPY = 368  // file, then "Copy this record"
};

// Lookups do nothing after such a key unless GC3_KEYS_DONT_SKIP is set
constexpr bool key_passes_by(u16 key)
{
    return key == KEY_RUN || key == KEY_PRINT || key == KEY_CLEAR || (key >= 329 && key <= 332) || key == 362;
}
