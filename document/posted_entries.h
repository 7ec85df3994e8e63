// Entry functions that every program whose documents post offers alike, beside those of kept_entries.h.
#pragma once
#include "kept_entries.h"
#include "posted.h"

template <auto Block, auto Program>
struct PostedEntries : KeptEntries<Block, Program> {
    using Kept = KeptEntries<Block, Program>;
    static void quit()
    {
        if (Kept::opened())
            Kept::template run<document::leave_posted>();
        else
            document::leave_screen(krt_pws());
    }
    static void date() { Kept::template run<document::enter_date>(); }
    static void flag() { Kept::template run<document::enter_flags>(); }
    static void superedit_tj() { Kept::template run<document::show_entry>(); }
    static void say_void() { Kept::template run<document::say_void>(); }
};

template <class Program>
using PostedEntriesOf = PostedEntries<Program::started, program_on_screen<Program>>;

#define STANDARD_POSTED_ENTRIES STANDARD_ENTRIES, SHARED_ENTRY(11, number)
