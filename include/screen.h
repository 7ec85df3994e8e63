// The screen engine: workspaces and their threads, screens and their prompts, the functions that a screen names,
// and everything painted on a screen. All functions work on the calling thread's workspace unless they are handed
// another one. The current prompt and line (G_prompt, G_fldlin) are implicit arguments of the display services.
#pragma once
#include "workspace.h"

// What is painted of a prompt: for prompt, display_prompt and DisplayPrompt
enum prompt_flag : u32 {
    PF_SCREEN = 0x1,
    PF_VALUES = 0x2,  // with PF_VALUE or PF_LABEL: only the text
    PF_CURRENT = 0x4,
    PF_REPAINT = 0x8,
    PF_GROUP = 0x20,
    PF_READ_ONLY = 0x40,
    PF_EDITABLE = 0x80,
    PF_HIDE = 0x200,
    PF_PASS = 0x400,
    PF_ENTER = 0x800,
    PF_VALUE = 0x2000,
    PF_WITH_BAR = 0x4000,
    PF_LABEL = 0x10000,
    PF_CONTRAST = 0x100000,
    PF_NO_CONTRAST = 0x200000,
    PF_MAKE_CURRENT = 0x400000,
    PF_SHOW = 0x1000000
};
enum cycle_flag : u16 {
    CF_LABEL = 0x1,
    CF_VALUE = 0x2,
    CF_DEFAULTS = 0x4,
    CF_CURRENT = 0x8,
    CF_INPUT = 0x10,
    CF_LAYOUT = 0x20,
    CF_LINE_GIVEN = 0x40,
    CF_HIDE = 0x80,
    CF_SHOW = 0x100,
    CF_NAMES = 0x200,
    CF_ENLARGE = 0x400,
    CF_BAR = 0x800,
    CF_WHOLE = 0x1000,
    CF_GROUP_PASS = 0x4000,
    CF_TEXT_ONLY = 0x8000
};
enum box_flag : u32 {
    DP_LABEL = 0x1,
    DP_LIT = 0x8,
    DP_ANY_LIT = 0x818,
    DP_LINE = 0x40,
    DP_WHOLE = 0x1000,  // no inner field
    DP_FIELD = 0x2000,  // the inner area in the field colour, also on a gradient
    DP_GRADIENTS = 0x160000,
    DP_BASE = 0x40000,
    DP_VENEER = 0x100000,
    DP_FIELD_COLOUR = 0x80000
};

#pragma GCC visibility push(default)
extern "C" {

// ---- workspaces and the threads bound to them
PWS* CreatePWS(PWS* parent);  // binds the calling thread; null = a root workspace
void PutPWS(PWS* pws);        // binds the calling thread to another workspace
void CleanupPWS(void);        // frees idle workspaces, at most every two seconds

// The lock of the thread registry and of GBL trace_table: 1 takes it, 0 frees it. For a few instructions only. A
// thread that ends takes itself out of the registry.
void krt_lock_threads(ushort on);

// ---- opening screens
void screen(ushort flags, ushort database, u32 number, ctext name);  // SCREEN_
void screen_zel(ushort flags, ushort database, u32 number,
                ctext name);                                          // from report scripts: hands the run down, waits
void force_display(PWS* pws);                                         // shows the window's pixels again
void prepare_thread_screen(PWS* pws);                                 // readies a workspace that no pool thread runs
void scrnexec(void);                                                  // runs the loaded screen until it is left
void popscreen(void);                                                 // entry: leaves the screen at the next turn
void do_task(ushort dbcur);                                           // entry: the Task line on its own
ushort jmpscreen(ushort row, ushort col, ushort width, ushort type);  // the Task line; 0 = leave the screen

// ---- screen records and prompts
void ini_G_screen(void);
void nullscreenarrays(MMD* record);  // builds all prompts from the record
void pokescreenarrays(MMD* record);  // refreshes the current prompt
void peekscreenarrays(pcoord* label, pcoord* value);
void null_pageline(void);
void load_screen_mods(ctext name);             // merges the installation's own changes into the record
ushort pmtlbl(ctext label);                    // prompt with that label, 0 = none
ushort pmtlbl_ext(u32 which, ctext label);     // 0 this screen, -1 the parent's
u64 action(ushort pmt);                        // PA_, PAH_; 0 for prompts that do not exist
void store_defaults(ushort pmt, ctext value);  // unless the prompt has a default
void load_defaults(ushort pmt);                // 0 = all empty prompts

// ---- function lists
ushort pmtfunc(ctext sources, ctext tiles, ctext entries, ctext args, ctext whens, ushort type, ushort* result);
void loadscrfuncs(MMD* record);
void loadpmtfuncs(MMD* record);
void scr_exec(ushort exit);
ushort pmt_exec(ushort pmt, ushort line, u32 action);
ushort keypress_when(void);
ushort idlefunc(void);
void _did_it_change(void);  // marks the data as changed and runs the screen's list
void stop_funcs(void);      // the running list ends behind the current function
uchar* get_keyentry(ushort pmt);
void sreentryfncOBS(void);

// ---- pages, overlays, questions about screens
void swap_page(ushort page);
void swap_page_3(ushort page);
ushort ck_whichpage(ushort pmt);
void set_prompt_page(ushort pmt, ushort page);
ushort get_pmt_level(ushort pmt);
uchar* get_screen_name(i16 which);  // 0 own, 1 child, -1 parent, -2 its parent
u32 get_rowcol(void);
void to_last_prompt(void);
void push_ovl_screen(MMD* saved);
void pop_ovl_screen(void);
void menu(void);  // entry: goes to the prompt whose caption has the typed letter

// ---- painting screens and prompts
ushort scr_disply(ushort flags);
void scrndspl(ushort flags);  // 7 = everything
ushort display_prompt(ushort flags);
void DisplayPrompt(u32 flags, pcoord* box, pcolor* colours, ctext text, ushort pmt, ushort line);
void prompt(u32 flags, ushort pmt);
void hide_prompt(ushort pmt);
void show_prompt(ushort pmt);
void vanish(i16 pmt, i16 which);  // 1 hides for good, -1 shows again
void VanishPrompt(ushort pmt);
void display_patch_text(ushort pmt);
void redisplay(void);    // prompts marked in redisplay_bits
void blankscreen(void);  // the next whole painting starts blank
void force_paint_invalid(void);
void get_display_xywd(DMA unused, pcoord* box, ushort lines, ushort line, pcoord* out);  // box of one line
void put_topline(ushort pmt, ushort line);
ushort get_topline(ushort pmt);
void tooltip(void);  // entry
void mouse_highlight(ushort on);
void paint_under_msg(u32 top, u32 bottom, u32 left, u32 right);
ushort ck_required(void);  // first required prompt that is empty, told to the user
void hilite(ushort pmt, ushort line);
void lolite(ushort pmt, ushort line);
void hi_lo_bar(ushort on, ushort flags);
void stayfield(void);  // entry

// ---- colours
u32 trans_color(ctext text);
uchar* color_name(u32 colour);
COLORREF rgb_adjust(COLORREF rgb, i16 percent);
void load_screen_features(MMD* record, ushort field);
void load_current_colors(void);
void put_color(ushort line, MMD* record);
void color_scheme(ushort unused);
ushort set_system_colors(ctext name, ushort pmt);
ushort getcolor(void);
void PutPatch(ushort pmt, ctext caption);
void parse_color_attr(ctext text, PWS* pws);

// ---- fonts, pens, brushes, lines; the lock around all drawing of a workspace
i16 lock_DC(PWS* pws);  // one try: 0 taken, -1 this thread has it already, 1 another thread has it
ushort want_font(HDC hdc, u32 rgb, uchar font, u32 flags, ushort size, ushort depth);
uchar add_font(ctext name);
HBRUSH want_brush(u32 rgb);
HPEN want_pen(u32 rgb, ushort width);
void zap_current_pen(void);
void save_current_pen(ushort restore);
void save_font(void);
ushort restore_font(void);
void get_font_info(uchar* face, ushort* font, u32* flags, ushort* size, u32* rgb);
HFONT set_outtrm_font(void);
void test_font_size(void);
void font_adjust(void);
void draw_line(i16 thickness, i16 x1, i16 y1, i16 x2, i16 y2);
void draw_line_transparent(i16 width, i16 x1, i16 y1, i16 x2, i16 y2, i16 alpha, u32 rgb);
void h_3d_line(ushort flags, i16 x1, i16 y1, i16 x2, i16 y2);
void v_3d_line(ushort flags, i16 x1, i16 y1, i16 x2, i16 y2);
void stop_painting(void);
void start_painting(void);
void paint_invalid(void);
void release_prompt_tools(void);

// ---- pictures and wallpaper
ushort paint_bitmap(ctext name, ushort x, ushort y, u32 w, u32 d, ushort flags);
void display_bitmap(ushort pmt, ushort type);
void setup_bitmaps(MMD* record);
void pokebitmaparrays(MMD* record);
void zap_bitmap(void);
ushort unhot_bitmap(void);
ushort paint_background_bitmap(ctext name, ushort x, ushort y, u32 w, u32 d);
ushort paint_frame_bitmap(ctext name, ushort x, ushort y, u32 w, u32 d);
void display_wallpaper(ushort pmt, ushort flags);
bitmap_c* load_bitmap(PWS* pws, ctext name, ushort format, ushort type, i16 x, i16 y, u32 w, u32 d, ushort flags);
bitmap_c* bitmap_wd(ctext name, ushort format, ushort type, ushort* width, ushort* depth);
void scale_bitmap(bitmap_c* picture, u32 width, u32 depth);
void release_bitmaps(void);

// ---- push buttons and scroll bars
ushort button(BS* button);  // handle of a new button, key of an updated one
void display_button(ushort handle, ushort state);
pcoord* get_button_xyz(ushort handle);  // null = no such button
void kill_button(ushort handle);
ushort make_scrollbar(ushort on, ushort horizontal, ushort x, ushort y, ushort length, ushort thickness);
void set_scrollbar_range(ushort pmt, i32 range);
void set_thumb_position(ushort pmt, i32 position, i32 range);
i32 get_thumb_range(ushort pmt);
i32 get_thumb_position(ushort pmt);
void connect_scrollbar(void);
void vert_scrollbar_block(void);
void do_scrollbar(ushort pmt, ushort part);
void drag_thumb(ushort pmt);

// ---- mouse, window size
u32 is_hot_spot(ushort* zone);  // low word prompt or button, high word line
ushort standard_mouse(ushort* pmt, ushort* line);
ushort touching_lbx_button(ushort pmt, ushort line);
void paint_lbx_button(ushort pressed, ushort pmt, ushort line);
void auto_list_box(void);
void resize_repaint(u32 flags);
void shrink_big_prompt(void);
void prompt_mouse_turnon(ushort flags, ushort pmt);
void hot_spot_onoff(ushort flags, pcoord* box, pcolor* colours, ushort pmt, ushort line, ushort last);
}
#pragma GCC visibility pop

struct button_c {
    pcoord box;
    u16 btn_key;
    uchar btn_level, btn_rows, btn_row, btn_state;
    u32 btn_flags;
    MMD *btn_saved, *btn_texts;
};

// ---- prompts as they stand
inline prompt_c* record_of(const PWS* pws, u32 prompt)
{
    return prompt > 0 && prompt <= 512 ? pws->pmtrec[prompt] : nullptr;
}
inline bool is_bar(u64 action) { return (action & PA_CONTROL) && (action & PAH_SCROLL_BAR); }
inline bool is_push_button(const prompt_c* p)  // a caption that can be pressed; cursor and typing pass it by
{
    return p && (p->action & PA_LIST_ROW) && (p->label_box.attr & BOX_BUTTON) && !is_bar(p->action);
}
