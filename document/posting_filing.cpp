// Filing a document with its journal entry, in one piece, and ending it: void, unvoid, delete.
#include <set>
#include "posting.h"

namespace document
{

namespace
{

constexpr u16 EVENT_FILED = 1, EVENT_DELETED = 2, EVENT_VOIDED = 8, EVENT_UNVOIDED = 128;

std::string entry_name(const Posting& m) { return std::string("TJ of ") + m.kind.file_name; }

// ---- What may be filed

bool lock_was_broken(Posting& m)
{
    if (!m.block.locked || !WeBrokeLock(m.dbcur, m.block.documentDMA)) return false;
    m.block.locked = m.block.screen_changed = 0;
    show_posting(m);  // takes boxes away
    message(MSGF_NOTE | MSGF_LOG, "The lock on this record was lost. Nothing was filed.");
    return true;
}

bool may_file(Posting& m)
{
    if (may(m.kind.right, m.block.locked ? RIGHT_REFILE : RIGHT_ADD)) return true;
    message(MSGF_TIMED, "You have insufficient privileges for this function.\rNothing was filed.");
    m.pws->G_control |= GC_STAY;
    return false;
}

bool lacks_something(Posting& m)
{
    posting_static& block = m.block;
    const posting_pmt& pmt = m.pmt;
    if (ck_required()) return true;
    if (block.bad_name) return refuse(m, pmt.p_NM, "Name error");
    if (block.bad_account) return refuse(m, block.ba_field, "Account error", block.ba_line);
    if (is_blank(text_of(pmt.p_DT))) return refuse(m, pmt.p_DT, "Date error");
    if (m.is_void()) return refuse(m, pmt.p_NO, "Can't alter voided document");
    if (block.tjMMD && fixget<u16>(block.tjMMD, rec::tj::flags) & rec::tj::f_exported)
        return refuse(m, pmt.p_NO, "Transaction has been exported. You can't alter this document");
    if (btflag(text_of(pmt.p_FL)) & POSTING_VOID) return refuse(m, pmt.p_FL, "You must use F8 to void a document");
    if (m.kind.refuses(m)) return true;
    if (!is_blank(text_of(pmt.p_NO))) return false;
    const std::string text = std::string("Blank ") + m.kind.number_word + " number is not allowed";
    return refuse(m, pmt.p_NO, text.c_str());
}

bool is_in_period(u16 day)
{
    u16 end = 0;
    const u16 start = GetPeriodDates(&end);
    return day >= start && (!end || day <= end);
}

bool periods_are_strict(const Posting& m)
{
    return gbl->G_environment & ENV_STRICT_PERIODS && !(gbl->G_modules[0] & MOD0_PERIODS_RELAXED) && !m.block.ChangeTJ;
}

// Outside the period a document is refused, or the user answers for it.
bool period_allows(const Posting& m, u16 day, const char* what, const char* verb)
{
    if (is_in_period(day)) return true;
    const std::string text = std::string(what) + " is outside current period";
    if (periods_are_strict(m)) {
        message(MSGF_TIMED, text.c_str());
        return false;
    }
    return user_agrees((text + " - " + verb + " anyway").c_str());
}

bool period_allows_filing(const Posting& m)
{
    const u16 day = dttos(text_of(m.pmt.p_DT));
    if (!m.block.tjMMD || !is_in_period(day)) return period_allows(m, day, "Document date", "file");
    return period_allows(m, fixget<u16>(m.block.tjMMD, rec::tj::date), "Original document date", "file");
}

bool user_files_again(const Posting& m)
{
    return !m.block.locked || !(gbl->G_environment & ENV_ASK_REFILE) ||
           noyes(MSGF_BOX_STAYS | MSGF_QUESTION, "You've altered this record - refile anyway") & 0xFF;
}

// ---- Writing

// A document keeps the number shown to the clerk unless another one has it.
void claim_number(Posting& m, std::string& notice)
{
    uchar typed[22], number[102];
    rmvwhite(cpn(text_of(m.pmt.p_NO), typed, 20));
    cpn(typed, number, 99);
    const char* taken = nullptr;
    MMD* const shared = m.kind.shared_numbers ? m.kind.shared_numbers(m) : nullptr;
    for (bool changed = true; changed;) {
        changed = make_unique(m.dbcur, m.index(), m.block.documentDMA, number);
        if (changed && !taken) taken = m.kind.taken_word;
        if (shared && make_unique(m.dbcur, shared, 0, number)) {
            if (!taken) taken = m.kind.shared_word;
            changed = true;
        }
    }
    set(m.pmt.p_NO, number);
    if (!taken) return;
    notice = std::string(taken) + " number " + reinterpret_cast<char*>(typed) + m.kind.has_been_used +
             reinterpret_cast<char*>(number) + " instead.";
}

void empty_lines(const Posting& m)
{
    for (const int field : m.kind.line_fields) fddel(m.block.documentMMD, field, 0);
    for (const u16 relation : m.kind.line_relations)
        while (rllin(m.block.documentMMD, relation)) rldel(m.block.documentMMD, relation, 1);
}

// Everything the screen says, the entry, and what the document does to others. What the screen does not carry stays.
bool write_document(Posting& m, u16 flags)
{
    posting_static& block = m.block;
    MMD* const document = block.documentMMD;
    empty_lines(m);
    store_fields(document, block.plist, block.flist, block.NumPrompts);
    fixput<u16>(document, POSTING_STATUS, flags);
    block.documentDMA = rcwrt(m.dbcur, document);
    return block.documentDMA && m.kind.write_own(m) && rcwrt(m.dbcur, document);
}

// Holds an entry of the document; null when it has none there. False: another user has it, and was named.
bool hold_entry(const Posting& m, u16 line, MMD*& entry)
{
    entry = rcredlf(m.dbcur, rlget(m.block.documentMMD, POSTING_ENTRIES, line), gbl->tjfile[m.dbcur]);
    if (entry || !krt_locked_by()[0]) return true;
    tell_locked(krt_locked_by());
    return false;
}

// The entry leaves the books; second entries and reversals go.
bool unpost(Posting& m)
{
    posting_static& block = m.block;
    if (!block.tjMMD && !hold_entry(m, 1, block.tjMMD)) return false;
    if (block.tjMMD) trnunpost(m.dbcur, block.tjMMD);
    while (rllin(block.documentMMD, POSTING_ENTRIES) > 1) {
        MMD* second;
        if (!hold_entry(m, 2, second)) return false;
        trndel(m.dbcur, second);
        rldel(block.documentMMD, POSTING_ENTRIES, 2);
    }
    return true;
}

// Invoices, items and jobs that this document changes, or has changed as it stands on file. Clerks who pay the same
// invoices in different orders would wait for one another, so all of them are locked first, in one order.
class Touched
{
public:
    explicit Touched(const Posting& m)
    {
        std::set<DMA> links;
        if (m.kind.touched)
            for (const u16 prompt_number : m.kind.touched(m)) take_links(nullptr, prompt_number, links);
        for (const u16 relation : m.kind.line_relations)
            if (m.block.documentMMD) take_links(m.block.documentMMD, relation, links);
        const std::vector<DMA> in_order(links.begin(), links.end());
        krt_lock_ahead(m.dbcur, in_order.data(), u32(in_order.size()));
        for (const DMA link : in_order) {
            held_.emplace_back(rcredl(m.dbcur, link));
            if (held_.back() || !krt_locked_by()[0]) continue;
            locked_by_ = reinterpret_cast<const char*>(krt_locked_by());
            return;
        }
        lock_entries(m.dbcur);
    }

    std::vector<Record>& records() { return held_; }
    bool all_held() const
    {
        if (locked_by_.empty()) return true;
        tell_not_filed(locked_by_.c_str());
        return false;
    }

private:
    // Paying an invoice marks its entry too.
    void lock_entries(u16 dbcur) const
    {
        std::vector<DMA> entries;
        for (const Record& record : held_) {
            const u16 file = record ? record->MMD_RCD->RCD_fl : u16(0);
            if (file && (file == gbl->sifile[dbcur] || file == gbl->pifile[dbcur]))
                entries.push_back(rlget(record, POSTING_ENTRIES, 1));
        }
        krt_lock_ahead(dbcur, entries.data(), u32(entries.size()));
    }
    static void take_links(MMD* record, u16 relation, std::set<DMA>& links)
    {
        for (u16 line = 1; line <= rllin(record, relation); ++line)
            if (const DMA link = rlget(record, relation, line)) links.insert(link);
    }

    std::vector<Record> held_;
    std::string locked_by_;
};

bool in_books(const Posting& m)
{
    return m.block.tjMMD && !(fixget<u16>(m.block.tjMMD, rec::tj::flags) & rec::tj::f_void);
}

// What the document did to others is undone only while its entry stands in the books: never twice.
bool take_back(Posting& m, Fate fate) { return !in_books(m) || m.kind.take_back(m, fate); }

// As on file, held again for the next try; the prompts keep what was typed.
void give_up(Posting& m, bool existing)
{
    krt_rollback();
    m.release_records();
    if (existing) {
        m.block.documentMMD = lock_for_change(m.dbcur, m.block.documentDMA, m.kind.right);
        m.block.locked = m.block.documentMMD != nullptr;
        if (m.block.locked)
            m.block.tjMMD = rcredlf(m.dbcur, rlget(m.block.documentMMD, POSTING_ENTRIES, 1), gbl->tjfile[m.dbcur]);
    } else {
        m.block.documentDMA = 0;
    }
}

// What could not be written stays on the screen. Whoever refuses earlier says why.
bool commits()
{
    if (krt_commit()) return true;
    message(MSGF_SERIOUS | MSGF_TIMED | MSGF_LOG, "The document could not be written. Nothing was filed.");
    return false;
}

void log_refiled(const Posting& m, MMD* old_document, MMD* old_entry)
{
    FileExceptionalEvent(old_document, m.block.documentMMD, m.kind.file_name, EVENT_FILED);
    const Record entry = entry_of(m.dbcur, m.block.documentMMD);
    if (old_entry && entry) FileExceptionalEvent(old_entry, entry, entry_name(m).c_str(), EVENT_FILED);
}

bool write(Posting& m, std::string& notice)
{
    posting_static& block = m.block;
    const bool existing = block.documentMMD != nullptr;
    const Record old_document = copy_of(block.documentMMD), old_entry = copy_of(block.tjMMD);
    block.altered = existing;
    bool written;
    {
        Touched touched(m);
        if (!touched.all_held()) return false;
        const Keep held(m.held, existing ? nullptr : &touched.records());
        const NumberingLock numbers(m.dbcur, m.file());
        if (!existing) {
            block.documentMMD = rcalc(m.dbcur, m.file());
            block.documentDMA = 0;
            fremod(std::exchange(block.tjMMD, nullptr));
        }
        claim_number(m, notice);
        ScreenToBaseCurrency();
        const u16 flags = u16(btflag(text_of(m.pmt.p_FL)) | m.kind.state | (existing ? POSTING_REFILED : 0));
        written = (!existing || (take_back(m, Fate::refiled) && unpost(m))) && write_document(m, flags);
        FromBaseCurrency();
        if (written && existing) log_refiled(m, old_document, old_entry);
        if (written && !existing) {
            move_counter(m.dbcur, m.kind.counter(m), text_of(m.pmt.p_NO));
            m.release_records();  // a lock that ends with the commit need not be told to others first
        }
    }                                // the locks stand until the commit, which frees all of them in one turn
    written = written && commits();  // before the screen is cleared
    if (!written) give_up(m, existing);
    return written;
}

// ---- Afterwards

void offer_copy(Posting& m)
{
    keep_as_new(m);
    set(m.pmt.p_DT, m.block.dateS);
    m.kind.keep_copy(m);
}

// Answers whether the screen was left for the one that opened it.
bool leave_or_clear(Posting& m, DMA filed)
{
    uchar number[102], date[10];
    cpn(text_of(m.pmt.p_NO), number, 99);
    cpn(text_of(m.pmt.p_DT), date, 9);
    m.release_records();
    if (filed && m.kind.after_filing) m.kind.after_filing(m);
    if (hand_back(m.pws, number, filed) && m.pws->G_lastkey != KEY_FILE_STAY) {
        m.block.documentDMA = 0;
        rcclr(nullptr);
        quit_posting(m);
        return true;
    }
    m.block.documentDMA = 0;
    clear_posting(m);
    if (m.kind.keeps_date && date[0]) set(m.pmt.p_DT, date);
    return false;
}

}  // namespace

Record Posting::take_held(DMA address)
{
    if (held)
        for (Record& record : *held)
            if (record && record->MMD_RCD->RCD_mlDMA == address) return std::move(record);
    return {};
}

// The values stay and become a new document, with a number of its own.
void keep_as_new(Posting& m)
{
    posting_static& block = m.block;
    m.release_records();
    block.documentDMA = block.lasttjDMA = 0;
    block.locked = 0;
    take_void_mark_off(m);
    set(m.pmt.p_ATSIGN, "Add:");
    uchar number[102];
    set(m.pmt.p_NO, next_number(m.dbcur, m.kind.counter(m), number, 99));
    set(m.pmt.p_FL, flagtb(btflag(text_of(m.pmt.p_FL)) & ~u32(POSTING_VOID | POSTING_REFILED)));
    block.screen_changed = 1;
    block.typed_on.set(m.pmt.p_DT);
    set_menu_text(m.kind.title);
}

bool is_closed(const Posting& m, u16 day) { return day < GetPeriodDates(nullptr) && periods_are_strict(m); }

bool refuse(Posting& m, u16 prompt_number, const char* text, u16 line)
{
    page(ck_whichpage(prompt_number));
    go_to(m.pws, prompt_number, line);
    message(MSGF_TIMED, text);
    return true;
}

void file_posting(Posting& m)
{
    posting_static& block = m.block;
    std::string notice;  // shown last, since a cleared screen takes boxes away
    const bool unchanged = block.documentMMD && !block.locked;
    const bool copies_void = m.is_void() && block.copyscreen;  // the stored one is never written again
    if (!unchanged && !copies_void) {
        if (!may_file(m) || lock_was_broken(m) || lacks_something(m)) return;
        if (!CanWeFile(m.dbcur) || !period_allows_filing(m) || !user_files_again(m)) {
            m.pws->G_control |= GC_STAY;
            return;
        }
        show_mode(m.pmt.p_ATSIGN, "Filing...");
        if (!write(m, notice)) {
            set(m.pmt.p_ATSIGN, block.altered ? "Change:" : "Add:");
            m.pws->G_control |= GC_STAY;
            return;
        }
    }
    const DMA filed = block.documentDMA;
    block.screen_changed = block.locked = 0;
    set_hot_print(m.pws, text_of(m.pmt.p_NO), HOT_DOCUMENT);
    if (block.copyscreen)
        offer_copy(m);
    else if (block.savscreen)
        show_posting(m);
    else if (leave_or_clear(m, filed))
        return;
    page(1);
    cursor_after_filing(m.pws, m.pmt.p_NO);
    if (!notice.empty()) message(MSGF_TIMED, notice.c_str());
}

void save_and_keep(Posting& m)
{
    m.block.savscreen = 1;
    m.block.copyscreen = wants_copy(m.pws);
    file_posting(m);
    m.block.savscreen = m.block.copyscreen = 0;
}

// ---- Void, unvoid, delete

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
    if (!carry_out(m, *ending)) {
        give_up(m, true);
        go_back(m);
        return;
    }
    m.release_records();
    block.documentDMA = 0;
    clear_posting(m);
    page(1);
    cursor_after_filing(m.pws, m.pmt.p_NO);
}

}  // namespace document
