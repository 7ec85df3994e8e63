// The workspace's block of the library datastore: the pick list or list box that is running. Scripts read it by name.
#pragma once
#include "workspace.h"

struct datastore_static {
    MMD* listboxMMD;
    u16 init, dbnew, mouse_x, mouse_y, save_motion, dir_button, quit_button, up_button, down_button, mouse_on_bottom,
        mouse_on, checked_for_space, button1, button2, button3, button4, button5, button6, scrollbar, dir_x, dir_y,
        dir_w, dir_d, just_painted_dir, thin_scrollbar, is_listbox, listbox_lastline, linedepth, scrollbar_delayed,
        did_scrollbar, last_db_handle, dir_lock, dir_pt_lineno, dir_pt_maxline;
    i32 last_thumb, svr_totlines;
    struct dirmap *g_dr, *dir_dr;
    u32 dir_sort_flag, dir_sort_flag2, cookie;
};
