// Entry functions that every program which keeps records offers alike. Started answers its static block, null until
// there is one; Current the record on the screen.
#pragma once
#include "exports.h"
#include "kept.h"

template <auto Started, auto Current>
struct KeptEntries {
    // The Task line runs any entry on any screen. Only the program's own has asked for the right to see its records.
    static auto opened()
    {
        auto* const block = Started();
        return block && block->screen == krt_pws() ? block : nullptr;
    }
    static bool may_run()  // whoever lacks the right is told
    {
        if (opened()) return true;
        if (Started() && !(krt_pws()->G_1control & GC1_START_REFUSED)) document::may(Current().kind.right, RIGHT_USE);
        return false;
    }
    template <auto Step>
    static void run()  // a function over the record, or a member of the program's class
    {
        if (!may_run()) return;
        auto m = Current();
        std::invoke(Step, m);
    }
    template <auto Step>
    static void photos()  // of programs that have some
    {
        if (!may_run()) return;
        auto m = Current();
        std::invoke(Step, m.photos());
    }
    template <auto Step>
    static void run_unless_lost()  // the same for a key that drops what was typed: asked first
    {
        if (!may_run()) return;
        auto m = Current();
        if (document::gives_up(m)) std::invoke(Step, m);
    }
    template <document::Browse Way>
    static void browse()
    {
        if (!may_run()) return;
        auto m = Current();
        document::browse(m, Way);
    }

    static void next() { browse<document::Browse::next>(); }
    static void previous() { browse<document::Browse::previous>(); }
    static void group() { browse<document::Browse::list>(); }
    static void setkey() { run<document::set_key>(); }
    static void clear() { run_unless_lost<static_cast<void (*)(document::Kept&)>(document::clear)>(); }
    static void view()
    {
        if (!may_run()) return;
        auto m = Current();
        list_matches(m, !m.block.record);
    }
    static void delet() { run<static_cast<void (*)(document::Kept&)>(document::end)>(); }
    static void quit()
    {
        if (opened())
            run<document::leave>();
        else
            document::leave_screen(krt_pws());
    }
    static void file() { run<document::file>(); }
    static void savefile() { run<document::file_and_keep>(); }
    static void savescreen() { run<document::copy_shown>(); }
    static void number() { run<document::enter_number>(); }
    static void did_it_change()
    {
        if (!may_run()) return;
        auto m = Current();
        if (!document::begin_change(m)) return;
        if constexpr (requires { m.double_line(); }) m.double_line();
    }
    static MMD* next_record(u16 dbcur, u16 restart)  // for reports, which may be about another company
    {
        if (!Started()) return nullptr;
        auto m = Current();
        if (dbcur) m.dbcur = dbcur;
        return m.index() ? document::next_match(m, restart) : nullptr;
    }
};

template <class Program>
Program program_on_screen()
{
    return Program(krt_pws());
}
template <class Program>  // over its own block, as document::On
using KeptEntriesOf = KeptEntries<Program::started, program_on_screen<Program>>;

#define SHARED_ENTRY(ordinal, function) ENTRY_AS(ordinal, #function, Shared::function)
#define STANDARD_ENTRIES                                                                                              \
    ENTRY(1, ini), SHARED_ENTRY(2, next), SHARED_ENTRY(3, previous), SHARED_ENTRY(4, group), SHARED_ENTRY(5, setkey), \
        SHARED_ENTRY(6, clear), SHARED_ENTRY(7, view), SHARED_ENTRY(8, delet), SHARED_ENTRY(9, quit),                 \
        SHARED_ENTRY(10, file)
