// A screen on its way from the one who opens it to the thread that runs it.
#pragma once
#include "internal.h"

struct Handoff {
    PWS* parent;
    MMD* record;
    uchar name[80];
    u16 flags;         // SCREEN_, with what the record adds; the new workspace's ScreenType
    bool keeps_run;    // the report run handed down stays
    bool keeps_sysop;  // the user's higher right is remembered for the caller
    results words;
    std::atomic<bool> pending;  // until the thread has copied all of the above
};
extern Handoff handoff;  // under screen_lock

constexpr u16 pool_size = 100;
bool hand_to_pool();  // wakes a free thread or starts one; false = all are busy
bool is_record_of_menu(const uchar* name);

// pool.cpp
void fresh_value_record(PWS* pws);
void run_guarded(void (*body)());  // an error in a screen ends that screen alone
void close_window(PWS* pws);       // and waits until it is gone
void release_waiting_parent(PWS* pws);
