// Filing a document with its journal entry, in one piece.
#include "posting_writing.h"

namespace document
{

namespace
{

// ---- What may be filed

bool lock_was_broken(Posting& m)
{
    // Only a document under change has a lock to lose, so a new one passes without a question to
    // WeBrokeLock.
    if (!m.block.locked || !WeBrokeLock(m.dbcur, m.block.documentDMA)) return false;
    // browse asks the user before it leaves a locked or changed screen. With both marks off, the
    // document that is shown again counts as merely looked at.
    m.block.locked = m.block.screen_changed = 0;
    show_posting(m);  // takes boxes away
    message(MSGF_NOTE | MSGF_LOG, "The lock on this record was lost. Nothing was filed.");
    return true;
}

bool may_file(Posting& m)
{
    // A lock is enough to tell a refiling from a new document, since file_posting doesn't come
    // here with a stored one that is unlocked, unless the screen is to be copied.
    if (may(m.kind.right, m.block.locked ? RIGHT_REFILE : RIGHT_ADD)) return true;
    message(MSGF_TIMED, "You have insufficient privileges for this function.\rNothing was filed.");
    m.pws->G_control |= GC_STAY;
    return false;
}

// The name was on file when it was typed; money would be booked to nobody.
bool is_deleted_meanwhile(const Posting& m)
{
    // A screen without a name prompt and a document without a linked name both give 0 here and
    // pass.
    const DMA name = on_screen(m.pmt.p_NM) ? rlget(nullptr, m.pmt.p_NM, 0) : 0;
    return name && !Record(rcredf(m.dbcur, name, gbl->namefile[m.dbcur]));
}

// Answers true at the first check that fails, after refuse has put the cursor on the prompt and
// shown why. The program's own refusals come after the shared ones, and the blank number comes
// last.
bool lacks_something(Posting& m)
{
    posting_static& block = m.block;
    const posting_pmt& pmt = m.pmt;
    if (ck_required()) return true;
    if (block.bad_name || is_deleted_meanwhile(m)) return refuse(m, pmt.p_NM, "Name error");
    if (block.bad_account) return refuse(m, block.ba_field, "Account error", block.ba_line);
    if (!dttos(text_of(pmt.p_DT))) return refuse(m, pmt.p_DT, "Date error");
    if (m.is_void()) return refuse(m, pmt.p_NO, "Can't alter voided document");
    // & binds tighter than &&, so the flag is read only where there is an entry.
    if (block.tjMMD && fixget<u16>(block.tjMMD, rec::tj::flags) & rec::tj::f_exported)
        return refuse(m, pmt.p_NO, "Transaction has been exported. You can't alter this document");
    if (btflag(text_of(pmt.p_FL)) & POSTING_VOID) return refuse(m, pmt.p_FL, "You must use F8 to void a document");
    if (m.kind.refuses(m)) return true;
    if (!is_blank(text_of(pmt.p_NO))) return false;
    const std::string text = std::string("Blank ") + m.kind.number_word + " number is not allowed";
    return refuse(m, pmt.p_NO, text.c_str());
}

bool user_files_again(const Posting& m)
{
    // The question is put only for a locked, stored document, and only where the environment asks
    // for it. Just the low byte of the answer counts.
    return !m.block.locked || !(gbl->G_environment & ENV_ASK_REFILE) ||
           noyes(MSGF_BOX_STAYS | MSGF_QUESTION, "You've altered this record - refile anyway") & 0xFF;
}

// ---- Writing

// A document keeps the number shown to the clerk unless another one has it.
void claim_number(Posting& m, std::string& notice)
{
    // typed stays as the clerk entered it, without white space, for the notice. number is the one
    // that may change below.
    uchar typed[22], number[102];
    rmvwhite(cpn(text_of(m.pmt.p_NO), typed, 20));
    cpn(typed, number, 99);
    const char* taken = nullptr;
    MMD* const shared = m.kind.shared_numbers ? m.kind.shared_numbers(m) : nullptr;
    // A number changed for one index may clash in the other, so the loop ends only after a round
    // that changes nothing. Say 100 is taken in the own file and becomes 101, which is taken among
    // the shared ones and becomes 102: another round must then find 102 free in both.
    for (bool changed = true; changed;) {
        changed = make_unique(m.dbcur, m.index(), m.block.documentDMA, number);
        if (changed && !taken) taken = m.kind.taken_word;
        if (shared && make_unique(m.dbcur, shared, 0, number)) {
            if (!taken) taken = m.kind.shared_word;
            changed = true;
        }
    }
    set(m.pmt.p_NO, number);
    // taken still holds the word for the first clash, which is the one about the number as it was
    // typed.
    if (!taken) return;
    notice = std::string(taken) + " number " + reinterpret_cast<char*>(typed) + m.kind.has_been_used +
             reinterpret_cast<char*>(number) + " instead.";
}

void log_refiled(const Posting& m, MMD* old_document, MMD* old_entry)
{
    FileExceptionalEvent(old_document, m.block.documentMMD, m.kind.file_name, EVENT_FILED);
    // Read anew through the document, so that the log sets the entry as it is now beside the copy
    // from before.
    const Record entry = entry_of(m.dbcur, m.block.documentMMD);
    if (old_entry && entry) FileExceptionalEvent(old_entry, entry, entry_name(m).c_str(), EVENT_FILED);
}

bool write(Posting& m, std::string& notice)
{
    posting_static& block = m.block;
    const bool existing = block.documentMMD != nullptr;
    // The copies must be made before take_back, unpost and write_document change the records,
    // since the log needs the former state.
    const Record old_document = copy_of(block.documentMMD), old_entry = copy_of(block.tjMMD);
    block.altered = existing;
    bool written;
    {
        Touched touched(m);
        // No record has been written yet, so this way out goes without give_up.
        if (!touched.all_held()) return false;
        const Keep held(m.held, existing ? nullptr : &touched.records());
        // Held from the search for a free number until the document is written and the counter
        // moved. Otherwise another station could take the same number in between.
        const NumberingLock numbers(m.dbcur, m.file());
        // A new document starts with an empty record and address 0. An entry still in the block
        // can't belong to it and is freed.
        if (!existing) {
            block.documentMMD = rcalc(m.dbcur, m.file());
            block.documentDMA = 0;
            fremod(std::exchange(block.tjMMD, nullptr));
        }
        claim_number(m, notice);
        // Until FromBaseCurrency the screen holds converted amounts. A return between the two
        // would leave them there.
        ScreenToBaseCurrency();
        const u16 flags = u16(btflag(text_of(m.pmt.p_FL)) | m.kind.state | (existing ? POSTING_REFILED : 0));
        // An old document is undone first, what it did to others before its own entry, and only
        // then written again. && stops at the first step that fails; a new document skips both
        // undoing steps.
        written = (!existing || (take_back(m, Fate::refiled) && unpost(m))) && write_document(m, flags);
        FromBaseCurrency();
        if (written && existing) log_refiled(m, old_document, old_entry);
        // The counter moves only after the document is written, so a failed attempt uses up no
        // number, and a refiled document leaves the counter alone.
        if (written && !existing) {
            move_counter(m.dbcur, m.kind.counter(m), text_of(m.pmt.p_NO));
            m.release_records();  // a lock that ends with the commit need not be told to others first
        }
    }                                // the locks stand until the commit, which frees all of them in one turn
    written = written && commits();  // before the screen is cleared
    // A commit that fails is given up just like a step that failed before it.
    if (!written) give_up(m, existing);
    return written;
}

// ---- Afterwards

void offer_copy(Posting& m)
{
    // This must come first, since it cuts the values loose from the stored document. It leaves the
    // date as it was, so the default date is set afterwards.
    keep_as_new(m);
    set(m.pmt.p_DT, m.block.dateS);
    m.kind.keep_copy(m);
}

// Answers whether the screen was left for the one that opened it.
bool leave_or_clear(Posting& m, DMA filed)
{
    // Copied before after_filing or the clearing can change the prompt, since hand_back needs the
    // number.
    uchar number[102];
    cpn(text_of(m.pmt.p_NO), number, 99);
    m.release_records();
    if (filed && m.kind.after_filing) m.kind.after_filing(m);
    // hand_back is called for KEY_FILE_STAY too; that key only keeps the screen open afterwards.
    if (hand_back(m.pws, number, filed) && m.pws->G_lastkey != KEY_FILE_STAY) {
        m.block.documentDMA = 0;
        rcclr(nullptr);
        quit_posting(m);
        return true;
    }
    m.block.documentDMA = 0;
    clear_posting(m);
    return false;
}

}  // namespace

// The values stay and become a new document, with a number of its own.
void keep_as_new(Posting& m)
{
    posting_static& block = m.block;
    m.release_records();
    // Address 0 stands for a document that isn't on file, and without a lock may_file asks for the
    // right to add.
    block.documentDMA = block.lasttjDMA = 0;
    block.locked = 0;
    take_void_mark_off(m);
    set(m.pmt.p_ATSIGN, "Add:");
    uchar number[102];
    set(m.pmt.p_NO, next_number(m.dbcur, m.kind.counter(m), number, 99));
    set(m.pmt.p_FL, flagtb(btflag(text_of(m.pmt.p_FL)) & ~u32(POSTING_VOID | POSTING_REFILED)));
    // The values aren't on file yet, so browse must ask before it drops them.
    block.screen_changed = 1;
    // With the date marked as typed, something_typed is true and enter_number asks before another
    // document replaces the copy.
    block.typed_on.set(m.pmt.p_DT);
    set_menu_text(m.kind.title);
}

// The answer is true in every case, so a check can report and return in one statement. The page is
// turned first, since the prompt may be on another one.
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
    u32 told = 0;
    // A stored document without a lock has no changes to write. It skips the checks and the
    // writing, but can still be copied, shown again or handed back.
    const bool unchanged = block.documentMMD && !block.locked;
    const bool copies_void = m.is_void() && block.copyscreen;  // the stored one is never written again
    if (!unchanged && !copies_void) {
        if (!may_file(m) || lock_was_broken(m) || lacks_something(m)) return;
        // The user is asked last, so that nobody confirms a refiling that the other two tests
        // would refuse.
        if (!CanWeFile(m.dbcur) || !period_allows_filing(m) || !user_files_again(m)) {
            m.pws->G_control |= GC_STAY;
            return;
        }
        show_mode(m.pmt.p_ATSIGN, "Filing...");
        unhelp();
        if (!write(m, notice)) {
            set(m.pmt.p_ATSIGN, block.altered ? "Change:" : "Add:");
            m.pws->G_control |= GC_STAY;
            return;
        }
        told = told_by_books(m);
    }
    // Kept aside, since a copy or a cleared screen sets documentDMA to 0.
    const DMA filed = block.documentDMA;
    block.screen_changed = block.locked = 0;
    set_hot_print(m.pws, text_of(m.pmt.p_NO), HOT_DOCUMENT);
    {
        // The braces limit the bits to the time in which the screen is redrawn or cleared. told is
        // 0 if nothing was written.
        const WithBits keeps_notice(m.pws->G_2control, told);
        if (block.copyscreen)
            offer_copy(m);
        else if (block.savscreen)
            show_posting(m);
        else if (leave_or_clear(m, filed))
            return;
        page(1);
    }
    cursor_after_filing(m.pws, m.pmt.p_NO);
    if (!notice.empty()) message(MSGF_TIMED, notice.c_str());
}

void save_and_keep(Posting& m)
{
    // If both marks are set, copyscreen wins in file_posting and the values become a new document;
    // savscreen alone shows the filed one again. Both are taken back after a refusal too, or the
    // next plain filing would keep its screen.
    m.block.savscreen = 1;
    m.block.copyscreen = wants_copy(m.pws);
    file_posting(m);
    m.block.savscreen = m.block.copyscreen = 0;
}

}  // namespace document
