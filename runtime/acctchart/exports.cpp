// What acctchart offers to screens and other libraries.
#include "exports.h"
#include "card.h"

// Offers card screens a table of numbered entries. The state stays in the program's gls block,
// made on first use, while a Card is built anew for each call. ini starts a card unconditionally;
// the other entries reach a Card only once the block has a kind, so ini must come first.
void ini_G_acctchart(void)
{
    PWS* pws = krt_pws();
    // Flag 8 zeroes the memory, so kind is null and the entries stay idle until a card has
    // started.
    if (!pws->gls) pws->gls = static_cast<acctchart_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(acctchart_static)));
}

// Every card screen starts with ini; on other screens the entries do nothing.
static void with_card(void (*step)(Card&))
{
    ini_G_acctchart();
    Card card;
    if (krt_pws()->gls->kind) step(card);
}

static void ini()
{
    ini_G_acctchart();
    Card().start();
}
// The key "Find" runs setkey and next, as on all screens.
static bool is_finding() { return krt_pws()->G_action == EXIT_KEY && krt_pws()->G_lastkey == KEY_F6 + KEY_SHIFT; }
static void next()
{
    with_card([](Card& c) { is_finding() ? c.find() : c.browse(1); });
}
static void previous()
{
    with_card([](Card& c) { c.browse(-1); });
}
static void group()
{
    with_card([](Card& c) { c.list(); });
}
static void setkey()
{
    // On the Find key the next entry does the whole search, so the typed lookup must not run
    // before it.
    if (!is_finding()) with_card([](Card& c) { c.find_typed(); });
}
static void clear()
{
    with_card([](Card& c) { c.begin_next(); });
}
static void view()
{
    with_card([](Card&) { vue(&krt_pws()->gls->sr); });
}
static void delet()
{
    with_card([](Card& c) { c.remove(); });
}
static void file()
{
    with_card([](Card& c) { c.file(); });
}
static void did_it_change()
{
    with_card([](Card& c) { c.change(); });
}
static void linked()
{
    with_card([](Card& c) { c.link(krt_pws()->G_arg); });
}
static void quit()
{
    ini_G_acctchart();
    // A child's copied block has a kind too; comparing the owner keeps it from leaving its
    // parent's card.
    if (krt_pws()->gls->owner == krt_pws() && krt_pws()->gls->kind)
        Card().leave();
    else
        document::leave_screen(krt_pws());
}

static const krt_export table[] = {
    SERVICE(1, ini_G_acctchart),
    ENTRY(11, ini),
    ENTRY(12, next),
    ENTRY(13, previous),
    ENTRY(14, group),
    ENTRY(15, setkey),
    ENTRY(16, clear),
    ENTRY(17, view),
    ENTRY(18, delet),
    ENTRY(19, quit),
    ENTRY(20, file),
    ENTRY(21, did_it_change),
    ENTRY(22, linked),
};
EXPORTS("acctchart", 153, 153, table)
