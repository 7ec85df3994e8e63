// Filing a record with all that changes along, in one piece. Until the first write everything may refuse or ask; from
// there to the commit nothing does.
#include "locked.h"
#include "on_file.h"
#include "unseen.h"
#include "unwritten.h"
#include "kept.h"
#include "on_server.h"
#include "plain_text.h"
#include "printing.h"
#include "rec/screen.h"
#include "said.h"
#include "scanner.h"
#include "waiting_events.h"

namespace document
{

// ---- Others that change with it

void Touched::address(DMA link)
{
    if (link) links_.insert(link);
}

void Touched::relation(MMD* record, u16 number)
{
    for (u16 line = 1; record && line <= rllin(record, number); ++line) address(rlget(record, number, line));
}

void Touched::prompt(u16 number)
{
    for (u16 line = 1; on_screen(number) && line <= rllin(nullptr, number); ++line)
        address(rlget(nullptr, number, line));
}

// Nobody has the record then: what stands in place of a user is in brackets.
static bool is_server_away() { return krt_locked_by()[0] == '['; }

// "This record" would be taken for the document on the screen, and nobody would know what to let go of.
static void tell_held_one(u16 dbcur, const std::vector<DMA>& links)
{
    if (is_server_away()) return tell_not_filed(krt_locked_by());
    uchar user[101] = {};
    const auto is_held = [&](DMA link) {
        return TestLock(dbcur, link, 0, user, 100, nullptr) && cmpb(user, "[deleted]") != 0;
    };
    // Others file with some of them in this moment. In the way was one that somebody keeps on his screen.
    const auto is_kept = [&](DMA link) {
        for (u32 times = 0; times < 3; ++times) {
            if (!is_held(link)) return false;
            krt_end_read();
            Sleep(20);
        }
        return is_held(link);
    };
    const auto found = std::find_if(links.begin(), links.end(), is_kept);
    const Record held(found != links.end() ? rcred(dbcur, *found) : nullptr);
    const std::string number = held ? text_in(held, 1) : "";  // what every kind of record is known by
    if (number.empty()) return tell_not_filed(krt_locked_by());
    message(MSGF_TIMED, locked_by(user, "Nothing was filed.", number.c_str()).c_str());
}

bool Touched::hold_listed(u16 dbcur, bool tells)
{
    const std::vector<DMA> in_order(links_.begin(), links_.end());
    krt_lock_ahead(dbcur, in_order.data(), u32(in_order.size()));
    // All records of all screens share one table: what a lot costs may be corrected on ten thousand at once. The lock
    // stands also without its record, which is read again when its turn comes.
    constexpr size_t most_open = 4000;
    for (auto link = in_order.begin(); link != in_order.end() && !krt_locked_by()[0]; ++link) {
        Record record(rcredl(dbcur, *link));
        if (held_.size() < most_open) held_.push_back(std::move(record));
    }
    std::reverse(held_.begin(), held_.end());  // the last lock is given back first: there it is looked for
    if (!krt_locked_by()[0]) return true;
    if (tells) tell_held_one(dbcur, in_order);
    return false;
}

bool Touched::has_all(const List& list, const Along& along) const
{
    Touched now;
    list(now);
    if (along) along(now.links_);
    return std::includes(links_.begin(), links_.end(), now.links_.begin(), now.links_.end());
}

// An order may have got other lines until it was held. Taken later, out of turn, their items would be waited for by
// somebody who keeps all the others.
bool Touched::hold(u16 dbcur, const List& list, const Along& along, bool tells)
{
    for (;;) {
        const u32 reading = krt_reading(dbcur);
        list(*this);
        if (along) along(links_);
        if (!hold_listed(dbcur, tells)) return false;
        if (krt_reading(dbcur) == reading || has_all(list, along)) return true;
        links_.clear();
        held_.clear();
        if (!krt_unwritten()) krt_commit();  // which ends the locks taken ahead
    }
}

bool Touched::hold_if_free(u16 dbcur, const List& list)
{
    list(*this);
    const auto is_free = [dbcur](DMA link) {
        uchar user[101];
        return !TestLock(dbcur, link, 0, user, 100, nullptr);
    };
    return !links_.empty() && std::all_of(links_.begin(), links_.end(), is_free) && hold(dbcur, list, {}, false);
}

Record Kept::take_held(DMA address)
{
    if (held)
        for (Record& record : *held)
            if (record && record->MMD_RCD->RCD_mlDMA == address) return std::move(record);
    return {};
}

bool write_record(Kept& m, u32 flags)
{
    kept_static& block = m.block;
    m.empty_lines();
    m.make_beside();
    store_rows(m, block.record);
    if (m.kind.status.codes && on_screen(m.pmt.p_FL)) fdput(block.record, m.kind.status.codes, 1, text_of(m.pmt.p_FL));
    m.kind.status.put(block.record, flags);
    const DMA written = rcwrt(m.dbcur, block.record);
    if (!written) return false;  // it keeps its place: without one it would be filed a second time
    block.address = written;
    return m.write_own() && rcwrt(m.dbcur, block.record);
}

namespace
{

// ---- What may be filed

// A computer that sleeps, or has lost its line, loses its locks. Where somebody else has filed the record since, what the
// screen says is older: F10 pressed once more would undo his work.
bool was_filed_meanwhile(Kept& m)
{
    const u32 known = std::exchange(m.block.version, 0);
    if (!m.block.locked || !known || m.block.record->MMD_age == known) return false;
    m.block.locked = m.block.changed = 0;
    show(m);  // takes boxes away
    tell_filed_meanwhile(MSGF_TIMED);
    return true;
}

bool lock_was_broken(Kept& m)
{
    if (was_filed_meanwhile(m)) return true;
    // Somebody had what belongs to it when it could not be filed. Without that it would be made a second time.
    if (m.block.locked && !m.held_beside() && !m.hold_beside()) return true;
    const MMD* const beside = m.held_beside();
    const bool is_lost =
        WeBrokeLock(m.dbcur, m.block.address) || (beside && WeBrokeLock(m.dbcur, beside->MMD_RCD->RCD_mlDMA));
    if (!m.block.locked || !is_lost) return false;
    m.block.locked = m.block.changed = 0;
    show(m);  // takes boxes away
    message(MSGF_NOTE | MSGF_LOG, "The lock on this record was lost. Nothing was filed.");
    return true;
}

bool may_file(Kept& m)
{
    if (may(m.kind.right, m.block.locked ? m.kind.refile_right : int(RIGHT_ADD))) return true;
    message(MSGF_TIMED, why_refused("You have insufficient privileges for this function.\rNothing was filed."));
    return false;
}

bool is_deleted(u16 dbcur, DMA link) { return !krt_is_on_file(dbcur, link); }

// What it is called that the text of a prompt stands for. Null: it names no record. Accounts that follow from an item
// or an amount are nobody's to mend on this screen.
const char* named_on(const Mapped& row)
{
    if (action(row.prompt) & PA_VANISHED) return nullptr;
    switch (row.slot.find) {
        case Find::item:
        case Find::own_items:
        case Find::seed:
            return "Inventory";
        case Find::name:
        case Find::names:
        case Find::link:
            return "Name";
        case Find::account:
        case Find::kept_account:
        case Find::kept_accounts:
        case Find::own_accounts:
            return "Account";
        case Find::nothing:
            return row.links_behind ? "Account" : nullptr;  // a profit centre
        default:
            return nullptr;
    }
}

// Seed whose lot is gone shows only its variety. Where it has moved, its money would stay on no lot.
bool hides_lot(const Mapped& row, u16 behind, u16 line)
{
    return row.slot.as == As::seed && behind && !srhc(text_of(row.prompt, line), '.');
}

// All of it was on file when it was typed. Without what another station has deleted since, the document would be on no
// job or posted to suspense. What was gone before the record was opened is no longer shown, and keeps nobody from filing.
bool names_deleted_ones(Kept& m)
{
    std::set<DMA> known;  // to be there
    for (const Mapped& row : std::span(m.block.rows, m.block.row_count)) {
        const char* const called = named_on(row);
        for (u16 behind = 0; called && behind <= m.links_behind(row.prompt); ++behind)
            for (u16 line = 1, place = u16(row.prompt + behind), last = rllin(nullptr, place); line <= last; ++line) {
                const DMA link = rlget(nullptr, place, line);
                if (!link || known.contains(link)) continue;
                const std::string typed(ctext(text_of(row.prompt, line)).line());
                const bool hides = hides_lot(row, behind, line);
                if (typed.empty() || (hides && !m.posts())) continue;
                if (!is_deleted(m.dbcur, link)) {
                    known.insert(link);
                    continue;
                }
                const std::string told =
                    called + (hides ? " error: The lot of \"" + typed + "\" was deleted. Type another one."
                                    : " error: \"" + typed + "\" names what was deleted meanwhile");
                return refuse(m, row.prompt, told.c_str(), line);
            }
    }
    return false;
}

// A number that is too large for its slot would be kept as another one.
const Mapped* find_too_large(const Kept& m)
{
    const auto is_kept = [](const Mapped& row) {
        const i64 typed = s8btd(text_of(row.prompt));
        if (row.slot.as == As::amount) return typed == i32(typed);
        return row.slot.as != As::count || typed == u16(typed);
    };
    const Mapped *const rows = m.block.rows, *const end = rows + m.block.row_count;
    const Mapped* const found = std::find_if_not(rows, end, is_kept);
    return found == end ? nullptr : found;
}

bool has_unknown_flags(Kept& m)
{
    const auto is_refused = [&m](const Mapped& row) {
        return row.slot.as == As::letters && on_screen(row.prompt) && refuses_flags(m, row.prompt);
    };
    return std::any_of(m.block.rows, m.block.rows + m.block.row_count, is_refused) ||
           (on_screen(m.pmt.p_FL) && !m.kind.status.codes &&
            refuses_flags(m, m.pmt.p_FL, m.kind.status.high ? 'V' : 'F'));
}

// F10 was pressed once more than it was meant. Programs may have filled the screen, which is no typing.
bool is_untouched(const Kept& m)
{
    return !m.block.record && !m.block.changed && !something_typed(m, 0) && !m.pws->G_auto_mode && !krt_hearing();
}

// A finger that comes down twice. What is typed behind it would answer whatever is asked about an empty record.
bool was_pressed_twice(const Kept& m)
{
    constexpr u32 between = 1000;
    return m.block.filed_at && timeGetTime() - m.block.filed_at < between && is_untouched(m) && says_nothing_yet(m);
}

// F10 on a screen that was hardly begun. Goods may be given away, and orders need no prices.
bool is_empty_by_mistake(Kept& m)
{
    const char* what = m.says_nothing();
    if (!what && is_untouched(m)) what = "Nothing was typed";
    return what && !m.block.sure && !user_agrees((std::string("?") + what + " - file anyway").c_str());
}

// Orders are made void by their flag. That takes the right that the delete key asks for, too.
bool voids_without_right(Kept& m)
{
    const bool voids = m.block.record && m.kind.end_right & RIGHT_VOID && typed_status(m) & ~m.status() & STATUS_VOID;
    return voids && !holds(m.kind.right, m.kind.end_right) && refuse(m, m.pmt.p_FL, why_refused());
}

bool lacks_something(Kept& m)
{
    kept_static& block = m.block;
    block.remarks[0] = 0;
    if (ck_required()) return true;
    if (const Mapped* row = find_too_large(m)) return refuse(m, row->prompt, "There is no room for this number");
    const DMA name = on_screen(m.pmt.p_NM) ? rlget(nullptr, m.pmt.p_NM, 0) : 0;
    if (block.bad_name || (name && is_deleted(m.dbcur, name))) return refuse(m, m.pmt.p_NM, m.why_name_refused());
    if (block.bad_account) return refuse(m, block.ba_field, account_error, block.ba_line);
    if (names_deleted_ones(m) || has_unknown_flags(m) || voids_without_right(m) || m.refuses()) return true;
    if (!m.kind.singleton && is_blank(text_of(m.pmt.p_NO))) {
        const std::string text = std::string("Blank ") + m.kind.number_word + " number is not allowed";
        return refuse(m, m.pmt.p_NO, text.c_str());
    }
    return is_empty_by_mistake(m);
}

bool user_files_again(const Kept& m)
{
    return m.block.sure || !m.block.locked || !(gbl->G_environment & ENV_ASK_REFILE) ||
           (m.pws->G_auto_mode && !krt_hearing()) ||  // a program that drives the screen means it
           noyes(MSGF_BOX_STAYS | MSGF_QUESTION, "You've altered this record - refile anyway") & 0xFF;
}

// ---- Writing

bool takes_back(Kept& m, Fate fate) { return !m.has_effect() || m.take_back(fate); }

// A record keeps the number shown to the clerk unless another one has it.
void claim_number(Kept& m, std::string& notice)
{
    uchar typed[102], number[102];
    rmvwhite(cpn(text_of(m.pmt.p_NO), typed, m.kind.number_length));
    cpn(typed, number, 99);
    const char* taken = nullptr;
    raise_until_free(number, m.kind.number_length, [&](const uchar* wanted) {
        const char* const whose = m.taken_by(wanted);
        if (!taken) taken = whose;
        return whose != nullptr;
    });
    set(m.pmt.p_NO, number);
    if (!taken || m.kind.taken == Taken::quietly) return;
    notice = std::string(taken) + m.kind.numbered + reinterpret_cast<char*>(typed) + m.kind.has_been_used +
             reinterpret_cast<char*>(number) + " instead.";
}

}  // namespace

static Touched::Along along_with(const Kept& m)
{
    return [&m](std::set<DMA>& links) { m.touches_along(links); };
}

// The counter is moved under the numbering lock. Asked for together, both cost one turn of a server.
static void lock_numbers(const Kept& m)
{
    const DMA both[] = {NumberingLock::of(m.numbering_file()), m.counter().record(m.dbcur)};
    if (both[1]) krt_lock_ahead(m.dbcur, both, 2);
}

static bool write_marks(Kept& m)
{
    const Record old_record = copy_of(m.block.record);
    m.mark();
    bool written = rcwrt(m.dbcur, m.block.record) != 0;
    if (written) m.log_refiled(old_record, nullptr);
    written = written && commits();
    if (!written) give_up(m, true);
    return written;
}

bool write(Kept& m, std::string& notice)
{
    if (m.only_marks()) return write_marks(m);
    kept_static& block = m.block;
    const bool existing = block.record != nullptr;
    const Record old_record = copy_of(block.record), old_beside = copy_of(m.held_beside());
    block.altered = existing;
    bool written;
    {
        Touched touched;
        const auto list = [&m](Touched& t) { m.touches(t); };
        // 1. Others that change along: touches, touches_along; lock_further.
        if (!touched.hold(m.dbcur, list, along_with(m))) return false;
        if (m.is_overtaken() || names_deleted_ones(m)) return false;  // while it was waited for
        m.lock_further(touched.records());
        // 2. The number: taken_by.
        const Keep held(m.held, existing ? nullptr : &touched.records());
        if (!existing && krt_on_server(m.dbcur)) lock_numbers(m);
        const NumberingLock numbers(m.dbcur, m.numbering_file());
        if (!existing) {
            m.release();
            block.record = m.make_record();
            block.address = 0;
        }
        if (m.kind.taken != Taken::refused) claim_number(m, notice);
        expects(m.kind.taken == Taken::refused || !m.taken_by(text_of(m.pmt.p_NO)), "the number is free");
        if (m.worker) accept(m, notice);
        if (m.kind.in_company_money) ScreenToBaseCurrency();
        const u32 typed = typed_status(m) & ~u32(m.kind.state_mask);
        const u32 flags = typed | m.kind.state | (existing ? STATUS_REFILED : 0);
        {
            // 3. What stands on file: has_effect, take_back, withdraw. 4. What the screen says: empty_lines, make_beside,
            // the rows, write_own.
            const OnePiece filing;
            written = (!existing || (takes_back(m, Fate::refiled) && m.withdraw())) && write_record(m, flags);
        }
        if (m.kind.in_company_money) FromBaseCurrency();
        // 5. The audit log, or the counter.
        if (written && existing) m.log_refiled(old_record, old_beside);
        if (written && !existing) {
            move_counter(m.dbcur, m.counter(), text_of(m.pmt.p_NO));
            m.release();  // a lock that ends with the commit need not be told to others first
        }
    }                                // the locks stand until the commit, which frees all of them in one turn
    written = written && commits();  // before the screen is cleared
    if (!written) give_up(m, existing);
    return written;
}

namespace
{

// ---- Afterwards

// What went to suspense must be read, and a cleared screen takes boxes away. The bits that keep one which came up while
// the record was written.
u32 told_while_writing(const Kept& m) { return m.pws->G_hlpmsgMMD ? GC2_KEEP_HELP : 0; }

void become_copy(Kept& m)
{
    m.block.left = {};
    m.begin_copy();
    keep_as_new(m);
}

void offer_copy(Kept& m)
{
    become_copy(m);
    set(m.pmt.p_DT, m.block.dateS);
    m.keep_copy();
}

// Answers whether the screen was left for the one that opened it.
bool leave_or_clear(Kept& m, DMA filed)
{
    const std::string text = m.handed_back();
    const u16 behind = m.link_handed_back();
    m.release();
    if (filed) {
        for (const Form& form : m.kind.forms) print_if_wanted(m, form);
        m.after_filing();
    }
    if (hand_back(m.pws, text.c_str(), filed, behind) && m.pws->G_lastkey != KEY_FILE_STAY) {
        m.block.address = 0;
        rcclr(nullptr);
        leave(m);
        return true;
    }
    m.block.address = 0;
    const WithBits keeps_notice(m.pws->G_2control, told_while_writing(m));  // that it was not printed
    empty_screen(m);
    return false;
}

}  // namespace

const char* Kept::taken_by(ctext number) const
{
    const DMA other = find_text(dbcur, index(), number);
    return other && other != block.address ? kind.taken_word : nullptr;
}

std::string Kept::handed_back() const { return Kept::printed_as(); }
std::string Kept::printed_as() const { return std::string(ctext(text_of(pmt.p_NO)).line()); }

void Kept::log_refiled(MMD* old_record, MMD*) const
{
    FileExceptionalEvent(old_record, block.record, kind.file_name, EVENT_FILED);
}

// What could not be written stays on the screen. Whoever refuses earlier says why.
bool commits()
{
    if (krt_commit()) return true;
    if (is_server_away()) return tell_not_filed(krt_locked_by()), false;
    message(MSGF_SERIOUS | MSGF_TIMED | MSGF_LOG, with_reason(document_unwritten, krt_why_unwritten()).c_str());
    return false;
}

void give_up(Kept& m, bool existing)
{
    krt_rollback();
    // Nobody may get at them in between: what others did there would be undone by what the screen still says. And a
    // server that is away would not give them again.
    std::vector<DMA> kept;
    for (const MMD* const record : {m.block.record, m.held_beside()})
        if (existing && record && record->MMD_lock) kept.push_back(record->MMD_RCD->RCD_mlDMA);
    for (const DMA address : kept) rcdlok(m.dbcur, address);
    if (existing && m.block.record) m.block.version = m.block.record->MMD_age;
    m.release();
    if (existing) {
        m.block.record = lock_for_change(m.dbcur, m.block.address, m.kind.right);
        m.block.locked = m.block.record != nullptr;
        if (m.block.locked) m.hold_beside();
    } else {
        m.block.address = 0;
    }
    for (const DMA address : kept) rcdunlok(m.dbcur, address);
    m.give_up_own();
}

// Filed again, a document stays linked to seed that was deleted. A copy has what its screen shows: the variety, of any lot.
static void forget_gone_seed(const Kept& m, const Mapped& row)
{
    for (u16 place = row.prompt; place <= row.prompt + row.links_behind; ++place)
        for (u16 line = 1; line <= rllin(nullptr, place); ++line)
            if (const DMA link = rlget(nullptr, place, line); link && is_deleted(m.dbcur, link))
                rlput(nullptr, place, line, 0);
}

// The values stay and become a new record, with a number of its own.
void keep_as_new(Kept& m)
{
    kept_static& block = m.block;
    m.release();
    block.address = 0;
    m.forget_beside();
    block.locked = 0;
    m.mark_void();
    set(m.pmt.p_ATSIGN, "Add:");
    uchar number[102];
    set(m.pmt.p_NO, next_number(m.dbcur, m.counter(), number, 99));
    const Status& status = m.kind.status;  // of codes all those are dropped that the system gives
    const u32 dropped = status.once | STATUS_VOID | STATUS_REFILED | (status.codes ? STATUS_CLOSED : 0);
    set(m.pmt.p_FL, status.without(text_of(m.pmt.p_FL), dropped).c_str());
    for (const Mapped& row : std::span(block.rows, block.row_count)) {
        if (row.slot.as == As::seed) forget_gone_seed(m, row);
        if (row.slot.once == Once::no || (row.slot.once == Once::on_file && block.copyscreen)) continue;
        for (u16 column = row.prompt; column <= row.prompt + row.links_behind; ++column) {
            fdput(nullptr, column, 0, "");
            empty_relation(nullptr, column);
        }
    }
    block.typed_on.reset();  // that was agreed on the old one
    block.changed = 1;
    if (on_screen(m.pmt.p_DT)) block.typed_on.set(m.pmt.p_DT);
    set_menu_text(m.block.header);
}

void copy_shown(Kept& m)
{
    if (!m.block.record || m.stays_as_filed()) return;
    become_copy(m);
    m.keep_copy();
    if (m.kind.print_kind) set_hot_print(m.pws, "", m.kind.print_kind, m.file());  // the old one isn't meant any more
    if (on_screen(m.pmt.p_DT) && cmpb(text_of(m.pmt.p_DT), m.block.dateS))
        message(MSGF_TIMED, ("Still dated " + short_date(dttos(text_of(m.pmt.p_DT)))).c_str());
}

bool refuse(Kept& m, u16 prompt_number, const char* text, u16 line)
{
    page(ck_whichpage(prompt_number));
    go_to(m.pws, prompt_number, line);
    message(MSGF_TIMED, text);
    return true;
}

static std::string remarks_of(const Kept& m) { return reinterpret_cast<const char*>(m.block.remarks); }

void remark(Kept& m, const std::string& text)
{
    uchar* const remarks = m.block.remarks;
    const std::string before = remarks_of(m);
    cpn((before + (before.empty() || text.empty() ? "" : "\r") + text).c_str(), remarks, sizeof m.block.remarks - 1);
}

bool lacks_item(Kept& m, u16 prompt_number, u16 line)
{
    return lacks_link(prompt_number, line) &&
           refuse(m, prompt_number, "Inventory error: * lists the items. Without one, leave it empty.", line);
}

bool lacks_account(Kept& m, u16 amount, u16 account, u16 line)
{
    return cents_at(amount, line) && !rlget(nullptr, account, line) &&
           refuse(m, account, account_error, line ? line : u16(1));
}

u32 typed_status(const Kept& m) { return m.kind.status.read(text_of(m.pmt.p_FL)); }

// A word would be taken letter by letter, each as a flag of its own: "LABOR" makes an item a kit.
bool refuses_flags(Kept& m, u16 prompt_number, uchar last)
{
    const std::string text(ctext(text_of(prompt_number)).line());
    for (size_t at = 0, end; at < text.size(); at = end + 1) {
        end = std::min(text.find_first_of(", ", at), text.size());
        const std::string word = text.substr(at, end - at);
        const uchar highest = word.size() > 1 ? 'F' : last;
        const auto is_flag = [highest](char c) {
            return std::isdigit(uchar(c)) || (std::toupper(c) >= 'A' && std::toupper(c) <= highest);
        };
        if (!std::all_of(word.begin(), word.end(), is_flag))
            return refuse(m, prompt_number, ("\"" + word + "\" is no flag. F1 tells which there are.").c_str());
    }
    return false;
}

// "M; - {month}" is meant by M, "month" and "monthly".
static std::string code_of_choice(std::string_view choices, const std::string& typed)
{
    constexpr std::string_view before_words = "; - {";
    std::string found;
    u16 known = 0, begun = 0;
    while (!choices.empty()) {
        const std::string one = capitals(choices.substr(0, choices.find('\xFE')));
        choices.remove_prefix(std::min(choices.size(), one.size() + 1));
        const size_t end = one.find(before_words);
        if (end == one.npos) continue;
        ++known;
        const std::string code = one.substr(0, end),
                          words = one.substr(end + before_words.size(), one.size() - end - before_words.size() - 1);
        if (typed == code || typed == words || typed == words + "LY") return code;
        if (!words.starts_with(typed)) continue;
        found = code;
        ++begun;
    }
    return !known ? typed : begun == 1 ? found : "";  // what has no words is a proposal
}

bool refuses_choice(Kept& m, u16 prompt_number)
{
    const std::string typed = trimmed(ctext(text_of(prompt_number)).line());
    if (!on_screen(prompt_number) || typed.empty() || !m.block.typed_on.test(prompt_number)) return false;
    const std::string code =
        code_of_choice(ctext(fdget(m.pws->screenMMD, rec::screen::preset, prompt_number)).line(), capitals(typed));
    if (code.empty())
        return refuse(m, prompt_number,
                      ("\"" + typed + "\" is none of the choices. Ctrl and the arrow down shows them.").c_str());
    set(prompt_number, code.c_str());
    return false;
}

bool may_be_filed(Kept& m)
{
    if (may_file(m) && !lock_was_broken(m) && !lacks_something(m) && CanWeFile(m.dbcur) && m.period_allows_filing())
        return true;
    m.pws->G_control |= GC_STAY;
    return false;
}

bool is_printed_at_once(char letter)
{
    uchar wanted[100];
    return letter && srhc(get_pref(nullptr, -1, "PIM", wanted), uchar(letter));
}

// A document that did not come out stays filed.
bool print_if_wanted(const Kept& m, const Form& form, ctext number)
{
    if (!is_printed_at_once(form.letter)) return false;
    HotPrint own;
    own.keep(m.pws);
    if (*number) set_hot_print(m.pws, number, HOT_DOCUMENT, m.file());
    const bool is_printed = print_form(form.name, form.answers);
    own.put_back(m.pws);
    if (is_printed) return true;
    tell_for_sure(std::string("The ") + m.kind.number_word + " is filed, but was not printed.");
    return false;
}

static std::string filed_name(const Kept& m)
{
    const std::string_view word = m.kind.number_word;
    std::string text = word == "document" || word == "control" ? m.kind.title : std::string(word);
    text[0] = char(std::toupper(uchar(text[0])));
    if (on_screen(m.pmt.p_NO)) text += " " + std::string(ctext(text_of(m.pmt.p_NO)).line());
    return text;
}

// Who types another number over it means a new record, as often as not, and finds the old one no more.
static std::string number_on_file(const Kept& m)
{
    return m.block.record && on_screen(m.pmt.p_NO) ? text_in(m.block.record, m.kind.number) : "";
}

static std::string told_as_renumbered(const Kept& m, const std::string& before)
{
    return before.empty() || cmpb(before.c_str(), text_of(m.pmt.p_NO)) == 0 ? "" : ". It was " + before;
}

void say_filed(const std::string& words)
{
    const WithBits quiet(krt_pws()->G_5control, GC5_QUIET_LABELS);
    const u16 place = pmtlbl("@L");
    if (place <= 1 || words.empty()) return;
    set_line(place, 1, words.c_str());
    set_line(place, 2, std::to_string(krt_pws()->G_prompt).c_str());  // as long as the cursor stays there
}

// What was scanned before he had answered a question is sold with the record that stays.
static void forget_next_record(PWS* pws)
{
    std::vector<InputEvent> scanned;
    if (scan_lead_at(pws, pws->G_prompt)) scanned = take_what_waited(pws);
    forget_typed_ahead(pws);
    put_in_front(pws, std::move(scanned));
}

void file(Kept& m)
{
    kept_static& block = m.block;
    std::string notice;  // shown last, since a cleared screen takes boxes away
    u32 told = 0;
    bool is_on_file = true;
    if (was_pressed_twice(m) || !takes_lock_again(m)) {
        m.pws->G_control |= GC_STAY;
        return;
    }
    const std::string before = number_on_file(m);
    const bool unchanged = m.is_as_filed();
    const bool copies_void = m.status() & STATUS_VOID && block.copyscreen;  // the stored one is never written again
    if (!unchanged && !copies_void) {
        forget_shown_keys(m);
        if (!may_be_filed(m) || !user_files_again(m)) {
            m.pws->G_control |= GC_STAY;
            return forget_next_record(m.pws);
        }
        show_mode(m.pmt.p_ATSIGN, "Filing...");
        unhelp();
        const bool existing = block.record != nullptr;
        // Whoever files for another program, or wants it on paper, goes on only with what is on file.
        const bool in_background = m.kind.background && wait_for_filing(m) && !krt_hearing();
        const bool waits = block.savscreen || std::ranges::any_of(m.kind.forms, is_printed_at_once, &Form::letter) ||
                           opener_waits(m.pws);
        is_on_file = !in_background || waits;
        if (!(in_background ? file_in_background(m, waits, notice) : write(m, notice))) {
            if (!m.pws->G_hlpmsgMMD) message(MSGF_TIMED | MSGF_LOG, document_unwritten);  // nobody has said why
            if (!was_filed_meanwhile(m)) set(m.pmt.p_ATSIGN, existing ? "Change:" : "Add:");
            m.pws->G_control |= GC_STAY;
            return forget_next_record(m.pws);
        }
        told = told_while_writing(m);
        if (const std::string remarks = remarks_of(m); !remarks.empty())
            notice += (notice.empty() ? "" : "\r") + remarks;
    }
    cpn(block.dateS, block.date_shown, 9);
    const DMA filed = is_on_file ? block.address : 0;
    const std::string done = unchanged || copies_void ? "" : filed_name(m), renumbered = told_as_renumbered(m, before);
    block.changed = block.locked = 0;
    if (m.kind.print_kind) set_hot_print(m.pws, m.printed_as().c_str(), m.kind.print_kind, m.file());
    {
        const WithBits keeps_notice(m.pws->G_2control, told);
        if (block.copyscreen)
            offer_copy(m);
        else if (block.savscreen)
            show(m);
        else if (leave_or_clear(m, filed))
            return;
        const WithBits keeps_remark(m.pws->G_2control, told_while_writing(m));  // on the copy
        begin_pages(m.pws);
    }
    cursor_after_filing(m.pws, m.cursor());
    if (!done.empty())
        say_filed(done + (is_soon_filed(m) ? " filed" : " is being filed") + renumbered + m.told_as_filed());
    if (!notice.empty()) message(MSGF_TIMED, notice.c_str());
    bring_back_unfiled(m);
    block.filed_at = timeGetTime();
}

void file_and_keep(Kept& m)
{
    m.block.savscreen = 1;
    m.block.copyscreen = wants_copy(m.pws);
    if (!m.block.copyscreen || !m.stays_as_filed()) file(m);
    m.block.savscreen = m.block.copyscreen = 0;
}

// ---- Ending

void Kept::log_ended(u16 event) const { FileExceptionalEvent(block.record, nullptr, kind.file_name, event); }

const Ending deletes = {Fate::deleted, "delete", "Deleting...", RIGHT_DELETE, EVENT_DELETED};

const Ending* Kept::choose_ending()
{
    if (qd() != uchar(deletes.fate) || !may(kind.right, deletes.right) || objects(deletes.fate)) return nullptr;
    return &deletes;
}

bool Kept::carry_out(const Ending&)
{
    rcdel(dbcur, std::exchange(block.record, nullptr));
    return true;
}

static bool end_as(Kept& m, const Ending& ending)
{
    m.log_ended(ending.event);
    bool done;
    {
        Touched touched;
        const auto list = [&](Touched& t) {
            m.touches(t);
            if (ending.fate == Fate::deleted) m.touches_when_deleted(t);
        };
        if (!touched.hold(m.dbcur, list, along_with(m))) return false;
        m.lock_further(touched.records());
        const OnePiece taking_back;
        done = (ending.fate != Fate::deleted || m.leave_others()) && takes_back(m, ending.fate) && m.carry_out(ending);
    }
    return done && commits();
}

// Nothing happened: a record that was only looked at is let go again.
static void go_back(Kept& m)
{
    const WithBits keeps_reason(m.pws->G_2control, GC2_KEEP_HELP);
    m.block.locked = m.block.changed = 0;
    m.block.typed_on.reset();
    show(m);
}

void end(Kept& m)
{
    kept_static& block = m.block;
    if (!block.record) return void(message(MSGF_TIMED, "It isn't on file yet. F6 clears the screen."));
    if (!may(m.kind.right, m.kind.end_right)) return;
    const bool was_held = block.locked;
    {
        const Keep is_deleting(block.IsDeleting, u16(1));
        begin_change(m);
    }
    if (!block.locked) return;  // another user has it, and was named
    block.remarks[0] = 0;
    const Ending* const ending = m.choose_ending();
    if (!ending) {
        if (!was_held) go_back(m);
        return;
    }
    show_mode(m.pmt.p_ATSIGN, ending->mode);
    unhelp();
    if (!end_as(m, *ending)) {
        give_up(m, true);
        go_back(m);
        return;
    }
    const WithBits keeps_notice(m.pws->G_2control, told_while_writing(m));
    const std::string done = filed_name(m);
    m.release();
    block.address = 0;
    empty_screen(m);
    begin_pages(m.pws);
    cursor_after_filing(m.pws, m.cursor());
    say_filed(done + (ending->fate == Fate::voided     ? " is void"
                      : ending->fate == Fate::unvoided ? " is no longer void"
                                                       : " deleted"));
    if (block.remarks[0]) message(MSGF_TIMED, remarks_of(m).c_str());
}

}  // namespace document
