// The least that a program needs: a workspace with a screen that nobody sees, and a clerk who types on it. For tests of
// what programs have in common, where no real one has it yet.
#pragma once
#include "../runtime/record/company_fixture.h"
#include "kept.h"
#include "rec/screen.h"

extern char ending;  // what the clerk answers: void, unvoid or delete
extern int questions;  // that he was asked, and answered No

struct Visible : Company {
    std::vector<const char*> labels;  // of the screen, from prompt 2 on
    PWS* pws = nullptr;

    void SetUp() override
    {
        Company::SetUp();
        if (!gbl->heap_handle) {
            gbl->heap_handle = HeapCreate(0, 0, 0);
            gbl->threadID[0] = 0xFFFFFFFF;
            gbl->tls_trace_handle = TlsAlloc();
        }
        gbl->G_dbapl = db;
        pws = CreatePWS(nullptr);
        raise_use(pws);
        pws->G_dbapl = db;
        pws->screenMMD = rctmp();
        pws->screenRCD = rctmp();
        for (u16 i = 0; i < labels.size(); ++i) fdput(pws->screenMMD, rec::screen::label, i + 2, labels[i]);
        pws->maxprompt = u16(labels.size() + 1);
        told.clear();
    }
    void TearDown() override
    {
        fremod(std::exchange(pws->screenMMD, nullptr));
        fremod(std::exchange(pws->screenRCD, nullptr));
        Company::TearDown();
    }

    void type(document::Kept& m, const char* label, const std::string& text, u16 line = 1) const
    {
        const u16 at = pmtlbl(label);
        pws->G_prompt = at;
        pws->G_fldlin = line;
        pws->G_action = EXIT_ENTER;
        pws->G_control |= GC_CHANGED;
        fdput(nullptr, at, line, text.c_str());
        document::begin_change(m);
        pws->G_control &= ~GC_CHANGED;
    }
    void file(document::Kept& m, u16 key = KEY_FILE) const
    {
        pws->G_control &= ~(GC_STAY | GC_CHANGED);
        pws->G_action = EXIT_KEY;
        pws->G_lastkey = i16(key);
        const Step step;
        if (key == KEY_FILE)
            document::file(m);
        else
            document::file_and_keep(m);
        document::wait_for_filing(m);
    }
    std::string shown(const char* label, u16 line = 1) const { return text(nullptr, pmtlbl(label), line); }
};
