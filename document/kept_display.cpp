// A record on its screen: empty, as it stands on file, and held for change.
#include "kept.h"
#include "doubled_line.h"
#include "far_days.h"
#include "proposals.h"
#include "rec/name.h"
#include "rec/company.h"
#include "rec/one.h"
#include "rec/screen.h"
#include "waiting_events.h"

namespace document
{

u16 Kept::file() const { return (KRT_get_global()->*kind.file)[dbcur]; }
MMD* Kept::make_record() const { return rcalc(dbcur, file()); }
MMD* Kept::index() const { return (KRT_get_global()->*kind.index)[dbcur]; }

void Kept::release() { fremod(std::exchange(block.record, nullptr)); }

u16 Kept::date_of(const Filed& filed) const { return kind.date ? fixget<u16>(filed.document, kind.date) : u16(0); }
DMA Kept::party_of(const Filed& filed) const { return kind.party ? rlget(filed.document, kind.party, 1) : 0; }

// "Add:" = no record and no lock, "Select:" = a record, "Change:" = its lock.
static void expect_state(const Kept& m, u32 unwritten)
{
    const kept_static& block = m.block;
    expects(krt_unwritten() == unwritten, "showing writes nothing");
    expects(!block.record == !block.address, "a record on the screen has an address");
    expects(block.record || !block.locked, "only a record is locked");
    const MMD* const beside = m.held_beside();
    expects(!block.locked || (block.record->MMD_lock && (!beside || beside->MMD_lock)), "what is changed is held");
}

// ---- Start and end

bool start(PWS* pws, kept_static& block, const Right& right, int bits)
{
    block.screen = may_start(pws, right, bits) ? pws : nullptr;
    if (!block.screen) return false;
    if (holds(right, RIGHT_FULL)) pws->G_4control |= GC4_SYSOP;
    if (!block.company_defaults) block.company_defaults = rcone(pws->G_dbapl, rec::one::company);
    title(block.company_defaults);
    return true;
}

bool is_mine(const Kept& m, DMA address)
{
    const Record record(rcredf(m.dbcur, address, m.file()));
    return record && (m.kind.status.of(record) & m.kind.state_mask) == m.kind.state && !m.is_hidden(record);
}

void begin(Kept& m)
{
    kept_static& block = m.block;
    m.release();
    block.address = 0;
    m.forget_beside();
    m.pws->DatePrompt = m.pmt.p_DT;
    start_search(block.sr, m.pmt, block.header);
    empty_screen(m);
    block.hot_print = {};
    if (m.kind.print_kind == HOT_DOCUMENT) set_hot_print(m.pws, "", HOT_DOCUMENT, m.file());  // not all of them
    const DMA handed = handed_record(m.pws, m.kind.file_name);
    if (!handed || !is_mine(m, handed)) return;
    block.hot_print.keep(m.pws);
    open(m, handed);
}

// What is only shown can be looked for on an empty screen: a click leads there, and it looks so also where it is empty.
void open_shown(const Kept& m, bool open)
{
    for (u16 i = 0; i < m.block.row_count; ++i) {
        const u16 n = m.block.rows[i].prompt;
        prompt_c* const p = m.block.rows[i].only_shown ? m.pws->pmtrec[n] : nullptr;
        const i64 usual = p ? s8btd(fdget(m.pws->screenMMD, rec::screen::action, n)) : 0;
        if (usual & PA_READ_ONLY) {  // the cursor gets there always
            p->action = open ? p->action & ~u64(PA_READ_ONLY) : p->action | PA_READ_ONLY;
            continue;
        }
        if (!p || open == !(p->action & PA_DISPLAY)) continue;
        p->action = open ? (p->action & ~u64(PA_DISPLAY)) | PA_SKIP : p->action | PA_DISPLAY;
        m.pws->redisplay_bits[n / 8] |= uchar(1 << n % 8);
        m.pws->redisplay_bits[0] |= 1;
    }
}

static bool only_shown(const Kept& m, u16 prompt_number)
{
    return std::any_of(m.block.rows, m.block.rows + m.block.row_count,
                       [&](const Mapped& row) { return row.only_shown && row.prompt == prompt_number; });
}

// A number, a date and names are looked for, too; whatever else was typed begins a record.
static bool begins_record(const Kept& m)
{
    const auto is_key = [&](u16 p) {
        const auto names = [p](const Mapped& row) { return row.prompt == p && row.slot.find == Find::name; };
        return p == m.pmt.p_NO || p == m.pmt.p_DT || only_shown(m, p) ||
               std::any_of(m.block.rows, m.block.rows + m.block.row_count, names);
    };
    for (u16 p = 1; p < m.block.typed_on.size(); ++p)
        if (m.block.typed_on[p] && !is_key(p)) return true;
    return m.block.record || m.block.locked;
}

// Typed among the values of a record it would look like one of them.
static bool is_out_of_place(const Kept& m, u16 prompt_number)
{
    return only_shown(m, prompt_number) && begins_record(m);
}

// Whoever typed money there relies on it: what he sells on account would be filed as paid.
static void tell_not_taken() { message(MSGF_TIMED, "Not taken: this is only shown. F1 there says more."); }

void forget_shown_keys(Kept& m)
{
    bool forgets = false;
    for (u16 p = 1; !m.block.record && p < m.block.typed_on.size(); ++p)
        if (m.block.typed_on[p] && only_shown(m, p)) {
            forgets |= !is_blank(text_of(p));
            set(p, "");
            m.block.typed_on.reset(p);
        }
    if (forgets) tell_not_taken();
}

void empty_screen(Kept& m)
{
    open_shown(m, true);
    kept_static& block = m.block;
    const kept_pmt& pmt = m.pmt;
    const u32 unwritten = krt_unwritten();
    unhelp();
    rcclr(nullptr);
    block.typed_on.reset();
    block.agreed_with = 0;
    block.left = {};
    block.refused_item = {};
    if (block.screen_date != gbl->G_sys_date) {
        block.screen_date = gbl->G_sys_date;
        stodt2000(block.screen_date, block.dateS);
    }
    m.mark_void();
    show_head(pmt, block.header, m.pws->G_CurrentCurrency);
    set(pmt.p_ATSIGN, m.kind.read_only ? "Select:" : "Add:");
    m.put_defaults();
    cpn(block.dateS, block.date_shown, 9);
    set(pmt.p_DT, block.dateS);
    if (block.load_defs++) load_defaults(0);
    uchar number[102];
    set(pmt.p_NO, next_number(m.dbcur, m.counter(), number, 99));
    propose_behind_filing(m);
    m.put_further_defaults();
    m.pws->BaseCurrencyStored = 0;
    block.bad_name = block.bad_account = block.changed = block.locked = block.lent = 0;
    set_menu_text(m.block.header);
    nothing_to_lose(m);
    expect_state(m, unwritten);
}

// As when the screen was opened: numbers are proposed, so a document begins with whom it is about.
u16 Kept::cursor() const
{
    const u16 first = fixget<u16>(pws->screenMMD, rec::screen::start);
    return on_screen(first) ? first : pmt.p_NO;
}

// Where the cursor was on the pages of one record says nothing of the next: its lines begin at the first.
void begin_pages(PWS* pws)
{
    page(1);
    nulls(pws->pageprompt, sizeof pws->pageprompt);
}

// A slip goes with what is given up: the next one would be filed a year back. In a stack of old ones each begins with
// the date of the one filed before.
static void forget_far_date(Kept& m)
{
    if (is_far_from_today(dttos(m.block.dateS))) cpn(m.block.date_shown, m.block.dateS, 9);
}

void clear(Kept& m)
{
    forget_far_date(m);
    drop_search(m.pws, m.block.sr);
    m.release();
    m.block.address = 0;
    m.block.filed_at = 0;
    if (PWS* parent = m.pws->parentPWS) parent->G_SuperEditPrompt = 0;
    empty_screen(m);
    begin_pages(m.pws);
    cursor_after_filing(m.pws, m.cursor());
    bring_back_unfiled(m);
}

void Kept::begin_anew() { clear(*this); }

// Without its number, which is typed to find a record, and without what has a default.
static size_t texts_of_new(const Kept& m)
{
    const u16 number = m.kind.number ? m.pmt.p_NO : u16(0);
    size_t texts = 0;
    for (u16 p = 1; p <= m.pws->maxprompt; ++p) {
        const ctext shown(fdget(nullptr, p, 0));
        const std::string_view text = shown.whole();
        if (text.find_first_not_of(" .0") == text.npos) continue;  // a total of no lines
        if (p == number || action(p) & PA_DISPLAY) continue;
        if (!is_blank(fdget(m.pws->screenMMD, rec::screen::preset, p))) continue;  // comes after the start
        texts = (texts + p) * 31 + std::hash<std::string_view>()(text);
    }
    return texts;
}

void nothing_to_lose(Kept& m) { m.block.nothing_yet = texts_of_new(m); }
bool says_nothing_yet(const Kept& m) { return !m.block.record && m.block.nothing_yet == texts_of_new(m); }

bool gives_up(Kept& m)
{
    const bool loses = m.would_lose() && !says_nothing_yet(m);
    if (loses && !user_leaves(m.pws, [&m](u16 p) { m.look_up(p); })) return false;
    take_what_waited(m.pws);
    return true;
}

bool leave(Kept& m)
{
    kept_static& block = m.block;
    if (!gives_up(m)) return false;
    if (!wait_for_filing(m) && gbl->quit != 3) {
        clear(m);
        return false;
    }
    m.release();
    fremod(std::exchange(block.sr.keyid, nullptr));
    fremod(std::exchange(block.company_defaults, nullptr));
    WarnPWSLockSet();
    leave_screen(m.pws);
    block.hot_print.put_back(m.pws);
    return true;
}

// ---- Display

static bool was_filed_since_shown(const Kept& m, MMD* on_file)
{
    if (!m.block.record || m.block.record->MMD_age != on_file->MMD_age) return m.block.record;
    const MMD* const beside = m.held_beside();
    const Record beside_now = beside ? m.beside(on_file) : Record();
    return beside_now && beside_now->MMD_age != beside->MMD_age;
}

static void put_on_screen(Kept& m);

// Seen: the screen as it was before anybody typed, where somebody else has filed the record since.
static bool hold(Kept& m, Record* seen)
{
    wait_for_filing(m);
    MMD* const record = lock_for_change(m.dbcur, m.block.address, m.kind.right);
    if (!record) return false;
    if (seen && was_filed_since_shown(m, record)) {
        put_on_screen(m);
        *seen = Record(rctmp());
        rccpy(nullptr, *seen);
    }
    m.release();
    m.block.record = record;
    if (m.hold_beside()) return true;
    m.release();
    return false;
}

bool hold(Kept& m) { return hold(m, nullptr); }

bool read(Kept& m)
{
    kept_static& block = m.block;
    wait_for_filing(m);
    m.release();
    block.record = rcredf(m.dbcur, block.address, m.file());
    if (!block.record) {
        block.address = 0;
        return false;
    }
    m.read_beside();
    return true;
}

static void put_on_screen(Kept& m)
{
    kept_static& block = m.block;
    const kept_pmt& pmt = m.pmt;
    block.version = 0;
    block.left = {};
    m.pws->BaseCurrencyStored = 0;
    const std::string currency = reinterpret_cast<const char*>(text_of(pmt.p_MULTICUR));
    open_shown(m, false);
    rcclr(nullptr);
    show_head(pmt, block.header, currency.c_str());
    m.pws->G_2control |= GC2_RECORD_SHOWN;
    block.bad_name = block.bad_account = 0;
    if (const std::string status = m.kind.status.shown(block.record); !status.empty()) set(pmt.p_FL, status.c_str());
    m.mark_void();
    const Filed filed{block.record, m.held_beside()};
    if (const u16 date = m.date_of(filed)) set(pmt.p_DT, stodt2000(date));
    m.show_own();
    show_rows(m, block.record);
    m.shown();
    if (m.kind.in_company_money) FromBaseCurrency();
    set(pmt.p_ATSIGN, block.locked ? "Change:" : "Select:");
    if (m.kind.print_kind) set_hot_print(m.pws, m.printed_as().c_str(), m.kind.print_kind, m.file());
    if (m.kind.singleton) return set_menu_text(m.block.header);  // it has no number
    const std::string number(ctext(text_of(pmt.p_NO)).line()), about = m.described_by();
    if (number.empty() && about.empty()) return set_menu_text(m.block.header);
    constexpr size_t room = 58;  // of a title, less its last bracket
    std::string text = std::string(ctext(m.block.header).whole()) + " (" + number +
                       (number.empty() || about.empty() ? "" : m.kind.described) + about;
    if (text.size() > room) text.replace(room - 3, text.npos, "...");
    set_menu_text((text + ")").c_str());
}

static void show_record(Kept& m)
{
    const u32 unwritten = krt_unwritten();
    put_on_screen(m);
    expect_state(m, unwritten);
}

static void mend_first(Kept& m)
{
    if (m.worker || krt_unwritten()) return;  // as part of what is being written it is shown as it stands
    Touched touched;
    if (!touched.hold_if_free(m.dbcur, [&m](Touched& t) { m.touches_to_mend(t); })) return;
    bool is_mended;
    {
        const OnePiece mending;
        is_mended = m.mend();
    }
    if (!is_mended || !krt_commit()) krt_rollback();
}

static void show_as_stored(Kept& m)
{
    wait_for_filing(m);
    mend_first(m);
    if (!read(m)) return;
    m.block.typed_on.reset();  // what was typed is filed, or gone
    show_record(m);
    m.block.agreed_with = on_screen(m.pmt.p_NM) ? rlget(nullptr, m.pmt.p_NM, 0) : 0;
}

static void show(Kept& m, Record* seen)
{
    kept_static& block = m.block;
    unhelp();
    if (!block.locked) return show_as_stored(m);
    if (hold(m, seen))
        show_record(m);
    else
        block.changed = block.locked = 0;
}

void show(Kept& m) { show(m, nullptr); }

void open(Kept& m, DMA record)
{
    forget_far_date(m);
    m.release();
    m.block.address = record;
    m.block.locked = m.block.changed = m.block.lent = 0;
    m.pws->G_control &= ~GC_CHANGED;
    show(m);
}

// ---- Who may see it

bool sees_own_sales_only(MMD* company_defaults, const Right& right)
{
    uchar limited[100];
    get_pref(company_defaults, -1, "LSV", limited);
    return ucl(limited)[0] == 'Y' && holds(right, RIGHT_LIMITED);
}

bool is_sold_by_others(u16 dbcur, MMD* record, u16 salesman)
{
    const Record name = linked(dbcur, record, salesman);
    return !name || !fdfnd(name, rec::name::search_names, gbl->G_userID);
}

// ---- Change

void lend_lock(Kept& m)
{
    if (!m.block.record || !m.block.locked || !read(m)) return;
    m.block.locked = 0;
    m.block.lent = 1;
    show_mode(m.pmt.p_ATSIGN, "Select:");
}

// Whoever typed into one column of a list may have moved the lines of all of them.
static std::bitset<512> typed_with_their_lists(const Kept& m)
{
    const std::bitset<512>& typed = m.block.typed_on;
    std::bitset<512> all, lists;
    for (u16 p = 1; p < typed.size(); ++p) {
        if (!typed[p]) continue;
        for (u16 behind = 0; behind <= m.links_behind(p); ++behind) all.set(size_t(p + behind));
        if (const u16 list = list_of(p); list < lists.size()) lists.set(list);
    }
    lists.reset(0);
    for (u16 p = 1; p < all.size(); ++p)
        if (const u16 list = list_of(p); list < lists.size() && lists[list]) all.set(p);
    return all;
}

bool takes_lock_again(Kept& m)
{
    kept_static& block = m.block;
    if (!block.lent) return true;
    const Record before(rctmp());
    rccpy(nullptr, before);
    const std::bitset<512> typed = typed_with_their_lists(m);
    block.lent = 0;
    block.locked = 1;
    show(m);
    if (!block.locked) {  // another user has it, and was named: later it may be free
        block.lent = block.changed = 1;
        return false;
    }
    for (u16 p = 1; p < typed.size(); ++p) {
        if (!typed[p]) continue;
        for (const u16 column : {p, proposals_of(p)}) {
            fdput(nullptr, column, 0, fdget(before, column, 0));
            empty_relation(nullptr, column);
            for (u16 line = 1; line <= rllin(before, column); ++line)
                rlput(nullptr, column, line, rlget(before, column, line));
        }
    }
    block.changed = 1;
    return true;
}

// A function that has led the cursor elsewhere began the change before it did.
static bool is_where_typed(const Kept& m)
{
    return !(m.pws->G_control & GC_STAY) && m.pws->G_prompt < m.block.typed_on.size();
}

// Runs again behind the function of a prompt, which may have proposed something where nothing was typed.
static void note_entry(const Kept& m)
{
    const u16 column = m.pws->G_prompt, line = m.pws->G_fldlin;
    if (!is_where_typed(m) || only_moves_lines(m.pws) || is_blank(text_of(column, line))) return;
    const bool is_as_typed = text_in(nullptr, column, line) == ctext(m.pws->G_kout).line();
    if (is_as_typed || !was_proposed(column, line)) note_typed(column, line);
}

// Nothing of it is entered: no line goes, no key files what is left, and what was typed for the next field is for none.
static void refuse_outdated(Kept& m)
{
    PWS* const pws = m.pws;
    m.block.locked = m.block.changed = 0;
    show(m);
    forget_typed_ahead(pws);
    tell_filed_meanwhile(MSGF_NOTE);  // the next figure would be typed where this one was refused
    pws->G_action = EXIT_NOTHING;
    pws->G_control = (pws->G_control & ~GC_CHANGED) | GC_STAY;
    stop_funcs();
}

// Whoever left an empty screen open overnight begins the next morning on that day, and with the tax rate that is typed by
// then.
static void begin_as_of_now(Kept& m)
{
    kept_static& block = m.block;
    if (block.record || block.typed_on.any()) return;
    Record company(rcone(m.pws->G_dbapl, rec::one::company));
    const auto says = [](MMD* record) { return ctext(fdget(record, rec::company::values, 0)).whole(); };
    const bool says_other = company && block.company_defaults && says(company) != says(block.company_defaults);
    if (!says_other && block.screen_date == gbl->G_sys_date) return;
    const TypedPrompt typed(m.pws, m.links_behind(m.pws->G_prompt));
    set_line(m.pws->G_prompt, m.pws->G_fldlin, m.pws->G_old_kout);
    if (says_nothing_yet(m)) {
        if (says_other && wait_for_filing(m))  // the last one still reads it
            fremod(std::exchange(block.company_defaults, company.release()));
        empty_screen(m);
    }
    typed.put_back();
}

static bool takes_change(Kept& m)
{
    kept_static& block = m.block;
    PWS* pws = m.pws;
    if (!is_edit(pws) && !(pws->G_control & GC_CHANGED)) return !block.record || block.locked;
    if (block.lent) {
        const TypedPrompt typed(pws, m.links_behind(pws->G_prompt));
        if (!takes_lock_again(m)) return false;
        typed.put_back();
    }
    if (bring_back_unfiled(m)) {
        pws->G_control &= ~GC_CHANGED;
        return false;
    }
    const bool is_astray = is_out_of_place(m, pws->G_prompt);
    if (is_astray || (block.record && !block.IsDeleting && (m.stays_as_filed() || m.is_final()))) {
        set_line(pws->G_prompt, pws->G_fldlin, pws->G_old_kout);
        pws->G_control &= ~GC_CHANGED;
        if (is_astray) {
            pws->G_control |= GC_STAY;
            tell_not_taken();
            stop_funcs();  // a key that files must not go on without it
        }
        return false;
    }
    begin_as_of_now(m);
    if (is_where_typed(m)) block.typed_on.set(pws->G_prompt);
    if (pws->G_action == EXIT_DELETE_LINE) block.left = {};  // with all that it had brought
    if (begins_record(m)) forget_shown_keys(m);
    block.changed = 1;
    if (!block.record) {
        m.forget_beside();  // its amounts lead to no entry yet, least of all to the last one's
        if (m.kind.print_kind) set_hot_print(pws, "", m.kind.print_kind, m.file());  // nor has it a paper
    }
    if (!block.record || block.locked) {
        note_entry(m);
        return true;
    }
    const TypedPrompt typed(pws, m.links_behind(pws->G_prompt));
    Record seen;
    block.locked = 1;
    {
        const WithBits stays(pws->G_2control, keeps_box(pws));
        show(m, &seen);
    }
    const bool stands = !seen || typed.stands_as_in(seen);
    if (block.locked && !stands && !block.IsDeleting) return refuse_outdated(m), false;
    if (block.locked) {
        if (stands) typed.put_back();
        note_entry(m);
        block.changed = 1;
        return true;
    }
    show_as_stored(m);  // and why it was refused stays on the screen
    if (!block.record) {
        empty_screen(m);
        tell_deleted();
    }
    pws->G_control &= ~GC_CHANGED;
    return false;
}

bool begin_change(Kept& m)
{
    if (takes_change(m)) return true;
    if (m.pws->G_action == EXIT_DELETE_LINE) m.pws->G_action = EXIT_NOTHING;  // the line stays, too
    return false;
}

bool asks_by_sign(const PWS* pws)
{
    return pws->G_action == EXIT_CHAR && (pws->G_lastkey == '+' || pws->G_lastkey == '-');
}

bool change_refused(Kept& m)
{
    if (only_moves_lines(m.pws)) return true;
    return (m.pws->G_control & GC_CHANGED || asks_by_sign(m.pws)) && !begin_change(m);
}

}  // namespace document
