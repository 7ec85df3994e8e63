// A screen on its way from the one who opens it to the thread that runs it.
#pragma once
#include "internal.h"

struct Handoff {
    PWS* parent;
    MMD* record;
    uchar name[80];
    u16 flags;         // SCREEN_, with what the record adds; the new workspace's ScreenType
    bool keeps_run;    // the report run handed down stays
    bool keeps_sysop;  // the user's higher right is put aside for the caller
    results words;
};

// Gives the screen to a free thread, or to a new one, and returns when that has taken it over. False = all are busy.
bool hand_to_pool(const Handoff& screen);

void fresh_value_record(PWS* pws);
bool run_guarded(void (*body)());            // an error in a screen ends that screen alone; false = there was one
void close_window(PWS* pws, HWND next = 0);  // returns when it is gone, and "next" in front
void release_waiting_parent(PWS* pws);

// Members of GBL that belong to one starting screen at a time: version answers, the text of the next window.
class StartLock
{
public:
    StartLock();

private:
    OwnerLock lock_;
};
