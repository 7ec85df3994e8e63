// Entry functions that every posting program offers alike. Block answers its static block, null until its screen has
// started; Program the document on the screen.
#pragma once
#include "exports.h"
#include "posting.h"

// Gives a posting program static functions without a document argument, so that they can be
// exported by ordinal. Those that act on a document go through with(), which does nothing while
// Block() is null and otherwise gets a Posting from Program() for that one call. quit and
// next_document test Block() themselves, since they still have something to do or to answer
// without it. The macros at the end expect the program to name its own instance Shared.
template <auto Block, auto Program>
struct PostingEntries {
    // The step is a plain function pointer, so a lambda given here can't capture anything.
    static void with(void (*step)(document::Posting&))
    {
        if (!Block()) return;
        document::Posting m = Program();
        step(m);
    }

    static void next()
    {
        with([](document::Posting& m) { browse(m, document::Browse::next); });
    }
    static void previous()
    {
        with([](document::Posting& m) { browse(m, document::Browse::previous); });
    }
    static void group()
    {
        with([](document::Posting& m) { browse(m, document::Browse::list); });
    }
    static void setkey() { with(document::set_key); }
    static void clear() { with(document::clear_entry); }
    static void view()
    {
        with([](document::Posting& m) { list_matches(m, !m.block.documentMMD); });
    }
    static void delet() { with(document::end_posting); }
    static void quit()
    {
        // Without a block there is no document to quit, but the user must still get off the
        // screen.
        if (Block())
            with(document::quit_posting);
        else
            document::leave_screen(krt_pws());
    }
    static void file() { with(document::file_posting); }
    static void savefile() { with(document::save_and_keep); }
    static void number() { with(document::enter_number); }
    static void date() { with(document::enter_date); }
    static void flag() { with(document::enter_flags); }
    static void did_it_change()
    {
        with([](document::Posting& m) { begin_change(m); });
    }
    static void superedit_tj() { with(document::show_entry); }
    static void say_void() { with(document::say_void); }
    static MMD* next_document(u16 dbcur, u16 restart)  // for reports, which may be about another company
    {
        if (!Block()) return nullptr;
        document::Posting m = Program();
        // Zero keeps the company of the screen. Set before the walk starts, since next_match reads
        // with m.dbcur.
        if (dbcur) m.dbcur = dbcur;
        return m.index() ? next_match(m, restart) : nullptr;
    }
};

#define POSTING_ENTRY(ordinal, function) ENTRY_AS(ordinal, #function, Shared::function)
// ini is not taken from Shared: the program must have its own in scope. Functions without an
// ordinal here, such as savefile or date, must be listed by the program.
#define STANDARD_POSTING_ENTRIES                                                                            \
    ENTRY(1, ini), POSTING_ENTRY(2, next), POSTING_ENTRY(3, previous), POSTING_ENTRY(4, group),             \
        POSTING_ENTRY(5, setkey), POSTING_ENTRY(6, clear), POSTING_ENTRY(7, view), POSTING_ENTRY(8, delet), \
        POSTING_ENTRY(9, quit), POSTING_ENTRY(10, file), POSTING_ENTRY(11, number)
