// One wait for a key.
#pragma once
#include "editing.h"
#include "print.h"
#include "unseen.h"

struct KeyWait {
    PWS* pws;
    keyentry_static* own;
    INP* field;

    u16 next();

private:
    bool is_stopped() const;
    void carry_out_menu();
    void idle();
    bool has_work() const;
    void open_to_others(bool on);
    void wait_a_moment();
    bool repeats(u16& key);
    bool take_typed(u16& key);
    void take_over_macro_key(u16& key);
    bool take_from_macro(u16& key);
    u16 receive();
    void give_to_screen(u16 key);
    void keep_or_drop_selection(u16& key);

    // mouse.cpp. false = the event is dealt with, and the wait goes on
    bool resolve_mouse(u16& key);
    bool before_mouse(u16& key);
    bool flip_answer();
    void drop_pressed_selection();
    void repaint_unselected(u16 pmt);
    bool answer_by_button(u16 spot, i16 code);
    bool released(u16& key);
};
