// Filing, copying and deleting a customer, vendor or employee together with the shared name record.
#include "history.h"
#include "master.h"
#include "rec/gl.h"

namespace document
{

namespace
{

constexpr u16 EVENT_FILED = 1, EVENT_DELETED = 2;
constexpr u16 every_role[] = {rec::name::customer, rec::name::vendor, rec::name::employee};

// The page is turned before the cursor moves, since the prompt may be on another one. The result
// is true in every case, so that lacks_something can return it directly.
bool refuse(Master& m, u16 prompt_number, const char* text)
{
    page(ck_whichpage(prompt_number));
    go_to(m.pws, prompt_number);
    errmsg(MSGF_BOX | MSGF_ERROR, text);
    return true;
}

// True means that filing must stop; the cursor then stands where refuse put it. ck_required runs
// either before or after the other tests, as the kind asks, and the first failure ends the search
// so that the user gets one message at a time.
bool lacks_something(Master& m)
{
    const master_static& block = m.block;
    const master_pmt& pmt = m.pmt;
    if (m.kind.checks_screen_first && ck_required()) return true;
    if (block.bad_account) return refuse(m, block.bad_account, "?Account error");
    if (is_blank(text_of(pmt.p_ID))) return refuse(m, pmt.p_ID, "?Name ID error");
    if (block.bad_name) return refuse(m, block.bad_name, "?Name error: this one is not on file");
    if (is_blank(text_of(pmt.p_NM))) return refuse(m, pmt.p_NM, "?Name error: the name is missing");
    if (is_blank(text_of(pmt.p_AL))) return refuse(m, pmt.p_AL, "?Search name error");
    return !m.kind.checks_screen_first && ck_required();
}

// ---- Names that look alike

std::string letters_of(const uchar* text)
{
    // Both sides of a comparison go through the same reduction, so they differ only in what it
    // leaves over. The text is cut at 199 characters and returned as a string, because plain ends
    // with the call.
    uchar plain[200];
    return reinterpret_cast<char*>(ucl(rmvnan(cpn(text, plain, 199))));
}

// Either sign is enough: the same first line of the name, or the same first four characters of the
// reduced address. Two empty addresses agree as well.
bool looks_alike(const Master& m, MMD* other)
{
    if (letters_of(fdget(other, rec::name::full_name, 1)) == letters_of(text_of(m.pmt.p_NM))) return true;
    const std::string street = letters_of(fdget(other, rec::name::address, 1));
    return street.substr(0, 4) == letters_of(text_of(m.pmt.p_AD)).substr(0, 4);
}

bool user_files_twin(MMD* other)
{
    using namespace rec::name;
    uchar text[400] = {};  // the question at the end must not be cut off
    cpcat(399, text, "THIS POSSIBLE DUPLICATE ALREADY EXISTS:\xFE", nullptr);
    for (const int field : {id, full_name, address})
        if (!is_blank(fdget(other, field, 1))) cpcat(399, text, "    ", fdget(other, field, 1), "\xFE", nullptr);
    if (!is_blank(fdget(other, city, 1)))
        cpcat(399, text, "    ", fdget(other, city, 1), ", ", fdget(other, state, 1), " ", fdget(other, postal_code, 1),
              "\xFE", nullptr);
    cpcat(399, text,
          "\xFE"
          "File this name anyway",
          nullptr);
    // The answer is in the low byte of the result; the rest is masked off here and in the other
    // questions.
    return noyes(MSGF_BOX, text) & 0xFF;
}

// Goes through the names whose search key agrees in its first 10 bytes with the one on the screen
// and asks about each that looks alike. The first no ends it with true, and file_master then
// writes nothing.
bool is_declined_twin(const Master& m)
{
    MMD* index = gbl->nameix2[m.dbcur];
    uchar wanted[16] = {}, key[64] = {};
    keytext(text_of(m.pmt.p_AL), wanted, 10);
    std::memcpy(key, wanted, 10);
    // ixstep writes the key it found back into key, which is why the wanted bytes are kept apart
    // and compared after each step. The walk ends at the first key with another beginning.
    for (DMA address = ixstep(m.dbcur, index, key, 0); address && std::memcmp(key, wanted, 10) == 0;
         address = ixstep(m.dbcur, index, key, 1)) {
        // A record being filed again would otherwise be reported as its own duplicate.
        if (address == m.block.nameDMA) continue;
        const Record other(rcredf(m.dbcur, address, gbl->namefile[m.dbcur]));
        if (other && looks_alike(m, other) && !user_files_twin(other)) return true;
    }
    return false;
}

// ---- Writing

void build(Master& m)
{
    // Both records must exist by now; write allocates the ones that are lacking. The lists are
    // split at NumNamePrompts in the same way as in show_records.
    master_static& block = m.block;
    store_fields(block.nameMMD, block.plist, block.flist, block.NumNamePrompts);
    store_fields(block.recordMMD, block.plist + block.NumNamePrompts, block.flist + block.NumNamePrompts,
                 u16(block.NumPrompts - block.NumNamePrompts));
    // The role is added with OR so that other roles stay: flags of 1 and a role of 4 give 5.
    // delete_master takes the bit out again.
    fixput<u16>(block.nameMMD, rec::name::flags, u16(fixget<u16>(block.nameMMD, rec::name::flags) | m.kind.role));
    m.kind.build_own(m);
}

// A name never takes an ID that another one has; the clerk hears which one it got.
void claim_id(Master& m, std::string& notice)
{
    uchar typed[22], id[102];
    rmvwhite(cpn(text_of(m.pmt.p_ID), typed, 20));
    // make_unique changes id in place, so typed keeps the old one for the notice. The result goes
    // back to the prompt, from which build stores it; this must therefore run before build.
    cpn(typed, id, 99);
    if (make_unique(m.dbcur, gbl->nameix1[m.dbcur], m.block.nameDMA, id))
        notice = "ID " + std::string(ctext(typed).line()) + " has been used.\rAssigning " +
                 std::string(ctext(id).line()) + " instead.";
    set(m.pmt.p_ID, id);
}

// Who becomes a customer again, or was billed before he was one, owes what his entries say from the first day on.
bool take_over_entries(const Master& m)
{
    // Customers are followed on receivable and vendors on payable accounts; for another role
    // owed_on is 0.
    const u32 owed_on = m.kind.link == rec::name::customer ? rec::gl::f_receivable
                        : m.kind.link == rec::name::vendor ? rec::gl::f_payable
                                                           : 0;
    AccountTypes types(m.dbcur);
    for (const DMA address : journal_of(m.dbcur, m.block.nameDMA, size_t(-1))) {
        bool concerns_him = false;
        // Each entry is first read without a lock, just to see whether it concerns this name. Only
        // those that do are locked, which keeps the others free for other users.
        const Record seen(rcred(m.dbcur, address));
        if (seen) RunningBalance().add(seen, types, owed_on, 1, &concerns_him);
        if (!concerns_him) continue;
        const Record entry(rcredl(m.dbcur, address));
        // An entry that cannot be had stops the whole filing: write rolls back rather than leave a
        // balance that lacks it.
        if (!entry) return false;
        if (!(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void)) trnpost(m.dbcur, entry);
    }
    return true;
}

bool write_records(Master& m)
{
    master_static& block = m.block;
    // Must be noted before recordDMA is overwritten below, or a new role would look like an old
    // one and its entries would not be taken over.
    const bool new_role = !block.recordDMA;
    // The two records point at each other, so a new name is written twice: once to get an address
    // for the role's link, and again at the end with the link to the role. A name on file already
    // has its address and skips the first write.
    if (!block.nameDMA && !(block.nameDMA = rcwrt(m.dbcur, block.nameMMD))) return false;
    rlput(block.recordMMD, 1, 1, block.nameDMA);
    block.recordDMA = rcwrt(m.dbcur, block.recordMMD);
    rlput(block.nameMMD, m.kind.link, 1, block.recordDMA);
    keep_search_names(m.dbcur, block.nameMMD, m.kind.link);
    return block.recordDMA && rcwrt(m.dbcur, block.nameMMD) && (!new_role || take_over_entries(m));
}

// Asked before anything is written; a no leaves the screen as it is.
bool user_changes_existing(const Master& m)
{
    // A null recordMMD here means that the name is on file without this role.
    if (!m.block.recordMMD && is_of_other_ledger(m, m.block.nameMMD)) {
        tell_other_ledger(m, m.block.nameMMD);
        return false;
    }
    uchar text[200] = {}, role[40];
    lcs(cpn(m.kind.title, role, 39));
    cpcat(199, text, "This existing name is not ", m.kind.article, " ", role, ". Do you\rwant to make a new ", role,
          " record", nullptr);
    if (!m.block.recordMMD && !(noyes(MSGF_BOX_STAYS | MSGF_QUESTION, text) & 0xFF)) return false;
    // The second question depends on a setting in G_environment; without it the refiling goes on
    // unasked.
    return !(gbl->G_environment & ENV_ASK_REFILE) ||
           noyes(MSGF_BOX_STAYS | MSGF_QUESTION, "You've altered this record - refile anyway") & 0xFF;
}

bool lock_was_broken(Master& m)
{
    if (!m.block.locked) return false;
    if (!WeBrokeLock(m.dbcur, m.block.recordDMA) && !WeBrokeLock(m.dbcur, m.block.nameDMA)) return false;
    message(MSGF_NOTE | MSGF_LOG, "The lock on this record was lost. Nothing was filed.");
    // With locked at 0 show_master reads the stored records again, which replaces what was typed
    // on the screen.
    m.block.locked = m.block.screen_changed = 0;
    show_master(m);
    return true;
}

// The records as they are on file, held again for the next try; the prompts keep what was typed.
void take_back(Master& m, bool existing)
{
    m.release_records();
    // An existing name is locked again and locked tells whether that worked. A new one loses its
    // address, so that the next try allocates and writes it from the start.
    if (existing)
        m.block.locked = hold_for_change(m);
    else
        m.no_record();
    message(MSGF_SERIOUS | MSGF_TIMED | MSGF_LOG, "The record could not be written. Nothing was filed.");
}

// True when the records are on file. A failed write leaves everything typed on the screen.
bool write(Master& m, std::string& notice)
{
    master_static& block = m.block;
    // Has to be settled before rcalc fills nameMMD, since a null pointer is what marks a new name.
    const bool existing = block.nameMMD != nullptr;
    // build changes the records in place, so the event needs copies of the old state taken now.
    const Record old_name = copy_of(block.nameMMD), old_record = copy_of(block.recordMMD);
    block.altered = existing;
    // Held until the method returns, so the ID found by claim_id is still covered while the
    // records are written and committed.
    const NumberingLock names(m.dbcur, gbl->namefile[m.dbcur]);
    if (!existing) {
        block.nameMMD = rcalc(m.dbcur, gbl->namefile[m.dbcur]);
        block.nameDMA = 0;
    }
    claim_id(m, notice);
    // Needed for a new name and also for a name on file that is getting this role for the first
    // time.
    if (!block.recordMMD) block.recordMMD = rcalc(m.dbcur, m.file());
    build(m);
    if (!write_records(m)) {
        krt_rollback();
        take_back(m, existing);
        return false;
    }
    if (existing) {
        FileExceptionalEvent(old_name, block.nameMMD, "NAME", EVENT_FILED);
        FileExceptionalEvent(old_record, block.recordMMD, m.kind.screen, EVENT_FILED);
    } else {
        // The counter moves only for a new name, and by the ID really filed, which claim_id may
        // have changed. A failed write has returned before this point and uses up no number.
        move_counter(m.dbcur, {m.kind.screen, "id", "name", "id"}, text_of(m.pmt.p_ID));
    }
    if (krt_commit()) return true;  // before the screen is cleared: what could not be written stays on it
    take_back(m, existing);
    return false;
}

void offer_copy(Master& m)
{
    // The flags go first because the copy is a new entry of its own; its later filing must not be
    // taken for another save-and-keep.
    m.block.copyscreen = m.block.savscreen = 0;
    keep_as_new(m);
}

}  // namespace

// Copies the search names from the name record into its other roles, so they stay alike. The role
// named by written is left out because its caller has just written it.
void keep_search_names(u16 dbcur, MMD* name, u16 written)
{
    // Same order as every_role, since one index serves both: customer with arfile, vendor with
    // apfile, employee with empfile.
    const db_file GBL::*files[] = {&GBL::arfile, &GBL::apfile, &GBL::empfile};
    for (size_t i = 0; i < std::size(every_role); ++i) {
        if (every_role[i] == written) continue;
        const DMA address = rlget(name, every_role[i], 0);
        if (!address) continue;
        Record role(rcredlf(dbcur, address, (gbl->*files[i])[dbcur]));
        // A role that cannot be read with a lock is passed over, and the filing goes on without
        // it.
        if (!role) continue;
        fdput(role, 1, 0, fdget(name, rec::name::search_names, 0));
        // release hands the record over to rcwrtd, so Record does not free it as well.
        rcwrtd(dbcur, role.release());
    }
}

void file_master(Master& m)
{
    master_static& block = m.block;
    const master_pmt& pmt = m.pmt;
    std::string notice;  // shown last, since a cleared screen takes boxes away
    // Without changes nothing is written, but the steps after this block still run: the record is
    // released, handed back or cleared away.
    if (block.screen_changed) {
        // A name that gets a new role is an addition too.
        if (!may(m.kind.right, block.locked && block.recordMMD ? RIGHT_CHANGE : RIGHT_ADD)) {
            message(MSGF_TIMED, "You have insufficient privileges for this function.\rNothing was filed.");
            m.pws->G_control |= GC_STAY;
            return;
        }
        // Comes before the other checks: with the lock gone, the typed values would be laid over a
        // record that someone else may have changed.
        if (lock_was_broken(m)) return;
        shrink_comments(m);
        // The required prompts are checked before the search for twins, which needs the search
        // name, the name and the address.
        if (lacks_something(m) || is_declined_twin(m)) return;
        if (block.nameMMD && !user_changes_existing(m)) {
            m.pws->G_control |= GC_STAY;
            return;
        }
        show_mode(pmt.p_ATSIGN, "Filing...");
        if (!write(m, notice)) {
            set(pmt.p_ATSIGN, block.altered ? "Change:" : "Add:");
            m.pws->G_control |= GC_STAY;
            return;
        }
    }
    uchar id[102];
    // The ID and the address are saved now, because the steps below clear the screen and the
    // record that hold them.
    cpn(text_of(pmt.p_ID), id, 99);
    const DMA filed = block.nameDMA;
    m.release_records();
    block.screen_changed = block.locked = 0;
    set_hot_print(m.pws, filed ? id : ctext(""), HOT_NAME);
    if (block.savscreen) {
        if (block.copyscreen) {
            offer_copy(m);
        } else {
            block.savscreen = 0;
            // locked is 0 here, so the record just filed is read back from the file for display.
            show_master(m);
        }
    } else {
        // If the opener takes the name, this screen closes, unless the key used was the one for
        // staying. Otherwise it is cleared for the next entry.
        if (hand_back(m.pws, id, filed) && m.pws->G_lastkey != KEY_FILE_STAY) {
            m.no_record();
            quit_master(m);
            return;
        }
        m.no_record();
        clear_master(m);
    }
    page(1);
    cursor_after_filing(m.pws, pmt.p_ID);
    if (!notice.empty()) message(MSGF_TIMED, notice.c_str());
}

void save_and_keep(Master& m)
{
    m.block.savscreen = 1;
    m.block.copyscreen = wants_copy(m.pws);
    file_master(m);
    // file_master can return early with the flags still set; a later ordinary filing would then
    // behave like this one.
    m.block.savscreen = m.block.copyscreen = 0;
}

// The values stay and become a new record, with an ID of its own and no balance.
void keep_as_new(Master& m)
{
    m.release_records();
    // With pointers and addresses gone, write finds no existing name and creates one instead of
    // changing the record that was copied.
    m.no_record();
    m.block.locked = 0;
    // Together these two make quit_master ask before the copy is thrown away, even if nothing more
    // is typed.
    m.block.screen_changed = 1;
    m.block.ScreenDidntReallyChange = 0;
    set(m.pmt.p_ATSIGN, "Add:");
    uchar id[102];
    set(m.pmt.p_ID, next_number(m.dbcur, {m.kind.screen, "id", "name", "id"}, id, 99));
    set(pmtlbl("CB"), "");
    set(m.pmt.p_OL, "");
    set_menu_text(m.block.header);
    m.block.IsSNAPSHOT = 0;
    m.kind.show_history();  // it has none yet
}

// ---- Deleting

namespace
{

bool has_other_role(const Master& m)
{
    return std::any_of(std::begin(every_role), std::end(every_role),
                       [&](u16 role) { return role != m.kind.link && rlget(m.block.nameMMD, role, 1); });
}

bool has_transactions(const Master& m)
{
    uchar key[64] = {};
    std::memcpy(key, &m.block.nameDMA, 8);
    DMA found = 0;
    const DMA entry = ixstep(m.dbcur, gbl->tjix1[m.dbcur], key, 0);
    // The step may land on an entry of another name, so finding one is not enough: the first 8
    // bytes of the key it returned must still be this name's address.
    std::memcpy(&found, key, 8);
    return entry && found == m.block.nameDMA;
}

// Also who never was a customer may have been paid. A name with another role stays in any case.
bool must_stay(const Master& m)
{
    // With another role the name record is kept and its transactions still have an owner, so there
    // is no need to refuse.
    if (has_other_role(m) || !has_transactions(m)) return false;
    uchar text[200] = {};
    cpcat(199, text, "?", m.kind.title, " has transactions. Can't delete.", nullptr);
    errmsg(MSGF_BOX | MSGF_ERROR, text);
    return true;
}

// Questions come before the first write: nothing may stay half deleted while a user thinks.
bool user_deletes(const Master& m, bool& name_too)
{
    if (must_stay(m)) return false;
    uchar text[200] = {}, role[40];
    // A name with transactions and no other role was stopped above, so this wording is met only
    // where another role keeps the name.
    if (m.block.recordMMD && has_transactions(m))
        cpcat(199, text, "?", m.kind.title, " has transactions. Delete anyway", nullptr);
    else
        cpn("Delete this record", text, 199);
    if (!(noyes(MSGF_BOX, text) & 0xFF)) return false;
    text[0] = 0;
    lcs(cpn(m.kind.title, role, 39));
    cpcat(199, text, "This ", role, " will be DELETED! Are you sure", nullptr);
    if (!(noyes(MSGF_BOX, text) & 0xFF)) return false;
    // With another role the question is left out and name_too stays false, as the caller set it.
    if (!has_other_role(m)) {
        text[0] = 0;
        cpcat(199, text, m.kind.title, " information is deleted.\xFE", "Delete name information also", nullptr);
        name_too = yesno(MSGF_BOX, text) & 0xFF;
    }
    return !must_stay(m);  // somebody may have posted to it while the questions were up
}

}  // namespace

void delete_master(Master& m, std::initializer_list<u16> accounts)
{
    master_static& block = m.block;
    if (!may(m.kind.right, RIGHT_DELETE) || !block.nameMMD) return;
    // Tells a lock the user already had from one taken just for the deletion; after a no, only the
    // latter is given up and the record shown again for reading.
    const u16 was_locked = block.locked;
    begin_change(m, accounts);
    if (!block.locked) return;  // another user has it, and was named
    bool name_too = false;
    if (!user_deletes(m, name_too)) {
        block.locked = was_locked;
        if (!was_locked) {
            block.screen_changed = 0;
            show_master(m);
        }
        return;
    }
    show_mode(m.pmt.p_ATSIGN, "Deleting...");
    if (block.recordMMD) {
        FileExceptionalEvent(block.recordMMD, nullptr, m.kind.screen, EVENT_DELETED);
        // exchange empties the pointer as the record is handed over, so a later release_records
        // does not free it a second time.
        rcdel(m.dbcur, std::exchange(block.recordMMD, nullptr));
    }
    if (name_too) {
        FileExceptionalEvent(block.nameMMD, nullptr, "NAME", EVENT_DELETED);
        rcdel(m.dbcur, std::exchange(block.nameMMD, nullptr));
    } else {
        // The name stays but loses both signs of the role: the link becomes 0 and the bit is
        // masked out, so flags of 5 without a role of 4 leave 1.
        rlput(block.nameMMD, m.kind.link, 1, 0);
        fixput<u16>(block.nameMMD, rec::name::flags, u16(fixget<u16>(block.nameMMD, rec::name::flags) & ~m.kind.role));
        rcwrtd(m.dbcur, std::exchange(block.nameMMD, nullptr));
    }
    m.no_record();
    clear_master(m);
    page(1);
    cursor_after_filing(m.pws, m.pmt.p_ID);
}

}  // namespace document
