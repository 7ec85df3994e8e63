// Entry functions that the screens of names offer alike.
#pragma once
#include "kept_entries.h"
#include "named.h"

// Gives each program argument-free static functions that act on the name Current returns. Those
// that go through Kept::run or run_unless_lost pass the document function as a template argument
// and leave the checks to the base, while browse, quit and next_role test for themselves before
// they touch a program. NamedEntriesOf supplies both template arguments from one program class.
template <auto Started, auto Current>
struct NamedEntries : KeptEntries<Started, Current> {
    using Kept = KeptEntries<Started, Current>;
    template <document::Browse Way>
    static void browse()
    {
        if (!Kept::may_run()) return;
        auto m = Current();
        document::browse_named(m, Way);
    }

    static void next() { browse<document::Browse::next>(); }
    static void previous() { browse<document::Browse::previous>(); }
    static void group() { browse<document::Browse::list>(); }
    static void clear() { Kept::template run_unless_lost<document::clear_named>(); }
    // Before anything is opened there is no name to leave, so only the screen itself is closed.
    static void quit()
    {
        if (Kept::opened())
            Kept::template run<document::leave_named>();
        else
            document::leave_screen(krt_pws());
    }
    static void file() { Kept::template run<document::file_named>(); }
    static void savefile() { Kept::template run<document::file_and_keep_named>(); }
    // The first argument is not used. A null result means that the program has not started, and
    // Current is not called then.
    static MMD* next_role(u16, u16 restart)
    {
        if (!Started()) return nullptr;
        auto m = Current();
        return document::next_role(m, restart);
    }

    static void link() { Kept::template run<document::enter_name_link>(); }
    // The cast picks the overload that takes a Named, as enter_account also has one for a bare
    // screen.
    static void account() { Kept::template run<static_cast<void (*)(document::Named&)>(document::enter_account)>(); }
    static void nameid() { Kept::template run<document::enter_id>(); }
    static void namefl() { Kept::template run<document::enter_full_name>(); }
    static void alpnam() { Kept::template run<document::enter_search_name>(); }
    static void state() { Kept::template run<document::enter_state>(); }
    static void zip() { Kept::template run<document::enter_zip>(); }
    static void address() { Kept::template run<document::enter_address>(); }
    static void expand() { Kept::template run<document::expand_comments>(); }
    static void shrink() { Kept::template run<document::shrink_comments>(); }
    static void important() { Kept::template run<document::toggle_important>(); }
    static void sort() { Kept::template run<document::sort_comments>(); }
};

template <class Program>
using NamedEntriesOf = NamedEntries<Program::started, program_on_screen<Program>>;
