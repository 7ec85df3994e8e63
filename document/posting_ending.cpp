// Ending a document: void, unvoid, delete.
#include "posting_writing.h"

namespace document
{

namespace
{

struct Ending {
    Fate fate;
    const char *verb, *mode;
    int right;
    u16 event;
};
constexpr Ending endings[] = {{Fate::voided, "void", "Voiding...", RIGHT_VOID, EVENT_VOIDED},
                              {Fate::unvoided, "unvoid", "Un-Voiding...", RIGHT_VOID, EVENT_UNVOIDED},
                              {Fate::deleted, "delete", "Deleting...", RIGHT_DELETE_POSTED, EVENT_DELETED}};

// The day on which the books would change, whatever date was typed since. Entries of the general journal are only kept
// to a period that has a beginning.
bool period_allows_ending(const Posting& m, const char* verb)
{
    if (m.kind.entry_kind == TJ_JOURNAL && !GetPeriodDates(nullptr)) return true;
    const u16 day = m.block.tjMMD ? fixget<u16>(m.block.tjMMD, rec::tj::date) : dttos(text_of(m.pmt.p_DT));
    return period_allows(m, day, "Date", verb);
}

// Null: the user thought better of it, or was refused.
const Ending* chosen_ending(Posting& m)
{
    const uchar answer = m.is_void() ? qud() : qvd();
    const auto ending =
        std::find_if(std::begin(endings), std::end(endings), [&](const Ending& e) { return uchar(e.fate) == answer; });
    if (ending == std::end(endings) || !may(m.kind.right, ending->right)) return nullptr;
    if (m.kind.objects && m.kind.objects(m, ending->fate)) return nullptr;
    return period_allows_ending(m, ending->verb) ? ending : nullptr;
}

bool make_void(Posting& m)
{
    MMD* const document = m.block.documentMMD;
    const u16 entries = rllin(document, POSTING_ENTRIES);
    for (u16 line = 1; line <= entries; ++line) {
        MMD* held;
        if (!hold_entry(m, line, held)) return false;
        const Record entry(held);
        const DMA reversal = entry ? trnreverse(m.dbcur, entry) : 0;
        if (!reversal) return false;
        rlput(document, POSTING_ENTRIES, u16(entries + line), reversal);
    }
    fixput<u16>(document, POSTING_STATUS, u16(m.status() | POSTING_VOID));
    return rcwrt(m.dbcur, document) != 0;
}

// Files the document again as it stands on the screen.
bool make_unvoid(Posting& m)
{
    show_posting(m);  // changes that were typed but never filed don't count
    if (!m.block.locked) return false;
    ScreenToBaseCurrency();
    const bool written = unpost(m) && write_document(m, u16(m.status() & ~POSTING_VOID));
    FromBaseCurrency();
    return written;
}

bool remove(Posting& m)
{
    fremod(std::exchange(m.block.tjMMD, nullptr));
    for (u16 line = 1; line <= rllin(m.block.documentMMD, POSTING_ENTRIES); ++line) {
        MMD* entry;
        if (!hold_entry(m, line, entry)) return false;
        trndel(m.dbcur, entry);
    }
    rcdel(m.dbcur, std::exchange(m.block.documentMMD, nullptr));
    return true;
}

bool carry_out(Posting& m, const Ending& ending)
{
    FileExceptionalEvent(m.block.documentMMD, nullptr, m.kind.file_name, ending.event);
    if (m.block.tjMMD) FileExceptionalEvent(m.block.tjMMD, nullptr, entry_name(m).c_str(), ending.event);
    bool done;
    {
        const Touched touched(m);
        if (!touched.all_held() || !take_back(m, ending.fate)) return false;
        done = ending.fate == Fate::voided ? make_void(m) : ending.fate == Fate::unvoided ? make_unvoid(m) : remove(m);
    }
    return done && commits();
}

// Nothing happened: a document that was only looked at is let go again.
void go_back(Posting& m)
{
    const WithBits keeps_reason(m.pws->G_2control, GC2_KEEP_HELP);
    m.block.locked = m.block.screen_changed = 0;
    m.block.typed_on.reset();
    show_posting(m);
}

}  // namespace

void end_posting(Posting& m)
{
    posting_static& block = m.block;
    if (!block.documentMMD || !may(m.kind.right, m.kind.void_right)) return;
    const bool was_held = block.locked;
    {
        const Keep is_deleting(block.IsDeleting, u16(1));
        begin_change(m);
    }
    if (!block.locked) return;  // another user has it, and was named
    const Ending* const ending = chosen_ending(m);
    if (!ending) {
        if (!was_held) go_back(m);
        return;
    }
    show_mode(m.pmt.p_ATSIGN, ending->mode);
    unhelp();
    if (!carry_out(m, *ending)) {
        give_up(m, true);
        go_back(m);
        return;
    }
    const WithBits keeps_notice(m.pws->G_2control, told_by_books(m));
    m.release_records();
    block.documentDMA = 0;
    clear_posting(m);
    page(1);
    cursor_after_filing(m.pws, m.pmt.p_NO);
}

}  // namespace document
