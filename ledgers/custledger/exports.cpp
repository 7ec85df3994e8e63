// What custledger offers to screens and other libraries.
#include "exports.h"
#include "entries.h"

using namespace document;

// The Task line runs any entry on any screen. These show customers, so the screen that asks for the right has started.
static bool is_started()
{
    if (!block()) return false;
    if (cmpb(get_screen_name(0), customers.screen) == 0) return !(krt_pws()->G_1control & GC1_START_REFUSED);
    may(customers.right, RIGHT_USE);
    return false;
}

static void with_master(void (*step)(Master&))
{
    if (!is_started()) return;
    Master m = master();
    step(m);
}

static void next()
{
    with_master([](Master& m) { browse(m, Browse::next); });
}
static void previous()
{
    with_master([](Master& m) { browse(m, Browse::previous); });
}
static void group()
{
    with_master([](Master& m) { browse(m, Browse::list); });
}
static void setkey() { with_master(set_key); }
static void clear() { with_master(clear_entry); }
static void view()
{
    with_master([](Master& m) { list_matches(m, !m.block.nameMMD); });
}
static void file() { with_master(file_master); }
static void savefile() { with_master(save_and_keep); }
static void savescreen()
{
    with_master([](Master& m) {
        if (m.block.nameMMD) keep_as_new(m);
    });
}
static void quit()
{
    if (!block()) return leave_screen(krt_pws());
    Master m = master();
    quit_master(m);
}
static void did_it_change()
{
    with_master([](Master& m) {
        const ars_pmt& p = block()->pmt;
        begin_change(m, {p.p_GL, p.p_TA, p.p_AR});
    });
}
static void delet()
{
    with_master([](Master& m) {
        const ars_pmt& p = block()->pmt;
        delete_master(m, {p.p_GL, p.p_TA, p.p_AR});
    });
}

static void arname()
{
    with_master([](Master& m) { enter_name_link(m, true); });
}
static void account()
{
    with_master([](Master& m) { enter_account(m, LK_EMPTY_OK | LK_ALONE); });
}
static void terms()
{
    with_master([](Master&) { enter_terms(block()->pmt.p_TR); });
}
static void nameid() { with_master(enter_id); }
static void namefl() { with_master(enter_full_name); }
static void alpnam() { with_master(enter_search_name); }
static void state() { with_master(enter_state); }
static void zip() { with_master(enter_zip); }
static void address() { with_master(enter_address); }

static void expand() { with_master(expand_comments); }
static void shrink() { with_master(shrink_comments); }
static void ToggleImportant() { with_master(toggle_important); }
static void SortComments() { with_master(sort_comments); }

template <void (*Step)()>
static void if_started()
{
    if (is_started()) Step();
}

static MMD* custledger_mmd(u16, u16 restart)
{
    if (!block()) return nullptr;
    Master m = master();
    return next_match(m, restart);
}

static const krt_export table[] = {
    ENTRY(1, ini),
    ENTRY(2, next),
    ENTRY(3, previous),
    ENTRY(4, group),
    ENTRY(5, setkey),
    ENTRY(6, clear),
    ENTRY(7, view),
    ENTRY(8, delet),
    ENTRY(9, quit),
    ENTRY(10, file),
    ENTRY(11, arname),
    ENTRY(12, account),
    ENTRY(13, terms),
    ENTRY(14, savescreen),
    ENTRY(15, savefile),
    ENTRY(16, nameid),
    ENTRY(17, namefl),
    ENTRY(18, alpnam),
    ENTRY(19, state),
    ENTRY(20, zip),
    ENTRY(21, address),
    ENTRY(22, did_it_change),
    ENTRY_AS(23, "inv_exception", if_started<inv_exception>),
    ENTRY_AS(24, "pc_exception", if_started<pc_exception>),
    ENTRY_AS(25, "location", if_started<location>),
    ENTRY_AS(26, "custledger_hot_inventory", if_started<custledger_hot_inventory>),
    ENTRY(27, ImportCustomers),
    ENTRY(28, SnapShot),
    ENTRY(29, pg_updn),
    ENTRY_AS(30, "expand_comments", expand),
    ENTRY_AS(31, "shrink_comments", shrink),
    SERVICE(32, custledger_mmd),
    ENTRY(33, ToggleImportant),
    ENTRY(34, SortComments),
    ENTRY_AS(35, "creditPDF", if_started<creditPDF>),
    SERVICE(36, RWSnapShot),
};
EXPORTS("custledger", 3, 3, table)
