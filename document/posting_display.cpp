// A posting document on its screen: empty, as it stands on file, and held for change.
#include "posting_writing.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/one.h"

namespace document
{

u16 Posting::status() const { return block.documentMMD ? fixget<u16>(block.documentMMD, POSTING_STATUS) : u16(0); }

void Posting::release_records()
{
    fremod(std::exchange(block.tjMMD, nullptr));
    fremod(std::exchange(block.documentMMD, nullptr));
}

void map_shared_labels(posting_pmt& prompts)
{
    static constexpr LabelOf<posting_pmt> labels[] = {{"NO", &posting_pmt::p_NO}, {"DT", &posting_pmt::p_DT},
                                                      {"NM", &posting_pmt::p_NM}, {"FL", &posting_pmt::p_FL},
                                                      {"BV", &posting_pmt::p_BV}, {"PC", &posting_pmt::p_PC}};
    map_head(prompts);
    map_labels(prompts, labels);
    map_user_fields('#', prompts.p_VAR);
}

void add_field(posting_static& block, u16 prompt_number, int field)
{
    if (block.NumPrompts == std::size(block.plist)) return;
    block.plist[block.NumPrompts] = prompt_number;
    block.flist[block.NumPrompts++] = u16(field);
}

// ---- Start and end

bool start_posting(PWS* pws, posting_static& block, const Right& right)
{
    if (!may_start(pws, right)) return false;
    if (holds(right, RIGHT_FULL)) pws->G_4control |= GC4_SYSOP;
    block.ChangeTJ = holds({1, 15}, RIGHT_FULL);
    if (!block.company_defaults) block.company_defaults = rcone(pws->G_dbapl, rec::one::company);
    title(block.company_defaults);
    uchar funds[100];
    block.IsFundAccounting = ucl(get_pref(block.company_defaults, 0, "FUND ACCOUNTING", funds))[0] == 'Y';
    return true;
}

bool is_of_screen(const Posting& m, DMA document)
{
    const Record record(rcredf(m.dbcur, document, m.file()));
    return record && (fixget<u16>(record, POSTING_STATUS) & m.kind.state_mask) == m.kind.state;
}

void begin_posting(Posting& m)
{
    posting_static& block = m.block;
    m.release_records();
    block.documentDMA = block.lasttjDMA = 0;
    m.pws->DatePrompt = m.pmt.p_DT;
    start_search(block.sr, m.pmt, block.header);
    clear_posting(m);
    if (gbl->G_environment & ENV_POSTING_BATCHES) batch(m.dbcur);
    block.hot_print = {};
    const DMA handed = handed_record(m.pws, m.kind.file_name);
    if (!handed || !is_of_screen(m, handed)) return;
    block.hot_print.keep(m.pws);
    open_posting(m, handed);
}

void take_void_mark_off(Posting& m)
{
    if (!std::exchange(m.block.big_void, u16(0)) || !std::exchange(m.block.big_void_on, u16(0))) return;
    vanish(i16(m.pmt.p_BV), 1);
    prompt(1, 0);  // it lay over many others
    if (m.pws->G_prompt) prompt(0x24, m.pws->G_prompt);
}

// It is painted when everything else has been, and again after whatever the user does on the screen.
static void want_void_mark(const Posting& m)
{
    m.block.big_void = 1;
    m.pws->scr_idle = 1;
    m.pws->G_10control |= GC10_INPUT_SEEN;
}

static void show_default_centre(const Posting& m)
{
    const DMA centre = gbl->G_default_PC;
    const Record account(rcredf(m.dbcur, centre, gbl->glfile[m.dbcur]));
    if (account && on_screen(m.pmt.p_PC)) set_link(m.pmt.p_PC, 0, fdget(account, rec::gl::number, 1), centre);
}

// The bar beside the lines follows the cursor. Other lines begin with the first, unless the cursor is among them.
static void rewind_lines(const Posting& m)
{
    PWS* const pws = m.pws;
    const auto list_of = [pws](u16 p) {
        return p <= pws->maxprompt && pws->pmtrec[p] ? pws->pmtrec[p]->group : u16(0);
    };
    for (u16 i = 0; i < m.block.NumPrompts; ++i) {
        const u16 column = m.block.plist[i];
        if (!on_screen(column) || !list_of(column)) continue;
        if (m.block.documentMMD && list_of(column) == list_of(pws->G_prompt)) return;
        const AtPrompt first(pws, column, 1);
        connect_scrollbar();
        return;
    }
}

void clear_posting(Posting& m)
{
    posting_static& block = m.block;
    const posting_pmt& pmt = m.pmt;
    unhelp();
    rcclr(nullptr);
    block.typed_on.reset();
    if (block.screen_date != gbl->G_sys_date) {
        block.screen_date = gbl->G_sys_date;
        stodt2000(block.screen_date, block.dateS);
    }
    take_void_mark_off(m);
    show_head(pmt, block.header, m.pws->G_CurrentCurrency);
    set(pmt.p_ATSIGN, "Add:");
    m.kind.put_defaults(m);
    cpn(block.dateS, block.date_shown, 9);
    set(pmt.p_DT, block.dateS);
    if (block.load_defs++) load_defaults(0);
    uchar number[102];
    set(pmt.p_NO, next_number(m.dbcur, m.kind.counter(m), number, 99));
    show_default_centre(m);
    m.pws->BaseCurrencyStored = 0;
    block.bad_name = block.bad_account = block.screen_changed = block.locked = 0;
    rewind_lines(m);
    set_menu_text(m.kind.title);
}

void clear_entry(Posting& m)
{
    drop_search(m.pws, m.block.sr);
    m.release_records();
    m.block.documentDMA = 0;
    if (PWS* parent = m.pws->parentPWS) parent->G_SuperEditPrompt = 0;
    clear_posting(m);
    page(1);
    cursor_after_filing(m.pws, m.pmt.p_NO);  // the next one begins with its number
}

void quit_posting(Posting& m)
{
    posting_static& block = m.block;
    if ((block.locked || block.screen_changed) && !user_leaves(m.pws, m.kind.look_up)) return;
    m.release_records();
    fremod(std::exchange(block.sr.keyid, nullptr));
    fremod(std::exchange(block.company_defaults, nullptr));
    WarnPWSLockSet();
    get_batch()[0] = 0;
    leave_screen(m.pws);
    block.hot_print.put_back(m.pws);
}

// ---- Display

static bool hold(Posting& m)
{
    posting_static& block = m.block;
    MMD* document = lock_for_change(m.dbcur, block.documentDMA, m.kind.right);
    if (!document) return false;
    m.release_records();
    block.documentMMD = document;
    if (hold_entry(m, 1, block.tjMMD)) return true;
    m.release_records();
    return false;
}

static bool read(Posting& m)
{
    posting_static& block = m.block;
    m.release_records();
    block.documentMMD = rcredf(m.dbcur, block.documentDMA, m.file());
    if (!block.documentMMD) {
        block.documentDMA = 0;
        return false;
    }
    block.tjMMD = entry_of(m.dbcur, block.documentMMD).release();
    return true;
}

static void show_records(Posting& m)
{
    posting_static& block = m.block;
    const posting_pmt& pmt = m.pmt;
    m.pws->BaseCurrencyStored = 0;
    const std::string currency = reinterpret_cast<const char*>(text_of(pmt.p_MULTICUR));
    rcclr(nullptr);
    show_head(pmt, block.header, currency.c_str());
    m.pws->G_2control |= GC2_RECORD_SHOWN;
    block.bad_name = block.bad_account = 0;
    if (const u16 flags = m.status()) set(pmt.p_FL, flagtb(flags));
    if (m.is_void())
        want_void_mark(m);
    else
        take_void_mark_off(m);
    block.lasttjDMA = rlget(block.documentMMD, POSTING_ENTRIES, 1);
    if (block.tjMMD) set(pmt.p_DT, stodt2000(fixget<u16>(block.tjMMD, rec::tj::date)));
    m.kind.show_own(m);
    show_fields(block.documentMMD, block.plist, block.flist, block.NumPrompts);
    FromBaseCurrency();
    rewind_lines(m);
    set(pmt.p_ATSIGN, block.locked ? "Change:" : "Select:");
    set_hot_print(m.pws, text_of(pmt.p_NO), HOT_DOCUMENT);
    uchar text[60];
    text[0] = 0;
    cpcat(40, text, m.kind.short_title, " (", text_of(pmt.p_NO), ", ", m.kind.described_by(m).c_str(), nullptr);
    cpcat(59, text, ")", nullptr);
    set_menu_text(text);
}

static void show_as_stored(Posting& m)
{
    if (!read(m)) return;
    m.block.typed_on.reset();  // what was typed is filed, or gone
    show_records(m);
}

void show_posting(Posting& m)
{
    posting_static& block = m.block;
    unhelp();
    if (!block.locked) return show_as_stored(m);
    if (hold(m))
        show_records(m);
    else
        block.screen_changed = block.locked = 0;
}

void open_posting(Posting& m, DMA document)
{
    m.release_records();
    m.block.documentDMA = document;
    m.block.locked = m.block.screen_changed = 0;
    m.pws->G_control &= ~GC_CHANGED;
    show_posting(m);
}

// ---- What is on file

Record entry_of(u16 dbcur, MMD* document, u16 line)
{
    return Record(rcredf(dbcur, rlget(document, POSTING_ENTRIES, line), gbl->tjfile[dbcur]));
}

Record name_of(u16 dbcur, MMD* entry)
{
    return Record(rcredf(dbcur, rlget(entry, rec::tj::name, 0), gbl->namefile[dbcur]));
}

Record show_posted_name(const Posting& m, const Filed& filed)
{
    Record name = name_of(m.dbcur, filed.entry);
    if (name) set_link(m.pmt.p_NM, 0, fdget(name, rec::name::id, 1), name->MMD_RCD->RCD_mlDMA);
    return name;
}

i64 posted_amount(const Filed& filed, int field, u16 line)
{
    const i16 number = sbtos(fdget(filed.document, field, line));
    return filed.entry && number > 0 ? s8btd(fdget(filed.entry, rec::tj::amount, u16(number))) : 0;
}

void show_posted_account(const Filed& filed, int field, u16 line, u16 prompt_number, bool with_text)
{
    const i16 number = sbtos(fdget(filed.document, field, line));
    if (number <= 0) return;
    GL account{};
    uchar text[101] = {};
    trnaccount(filed.entry, u16(number), &account, text, 100, nullptr, 0);
    if (with_text) set_line(prompt_number, line, text);
    put_account(prompt_number, line, account);
}

// ---- Change

bool begin_change(Posting& m)
{
    posting_static& block = m.block;
    PWS* pws = m.pws;
    if (!is_edit(pws)) return !block.documentMMD || block.locked;
    if (block.documentMMD && !block.IsDeleting && m.kind.is_final && m.kind.is_final(m)) {
        set_line(pws->G_prompt, pws->G_fldlin, pws->G_old_kout);
        pws->G_control &= ~GC_CHANGED;
        return false;
    }
    // A function that has led the cursor elsewhere began the change before it did.
    if (!(pws->G_control & GC_STAY) && pws->G_prompt < block.typed_on.size()) block.typed_on.set(pws->G_prompt);
    block.screen_changed = 1;
    if (!block.documentMMD) block.lasttjDMA = 0;  // its amounts lead to no entry yet, least of all to the last one's
    if (!block.documentMMD || block.locked) return true;
    const TypedPrompt typed(pws, m.kind.links_behind(m));
    block.locked = 1;
    show_posting(m);
    if (block.locked) {
        typed.put_back();
        block.screen_changed = 1;
        return true;
    }
    show_as_stored(m);  // and why it was refused stays on the screen
    if (!block.documentMMD) {
        clear_posting(m);
        tell_deleted();
    }
    pws->G_control &= ~GC_CHANGED;
    return false;
}

bool change_refused(Posting& m) { return m.pws->G_control & GC_CHANGED && !begin_change(m); }

void say_void(Posting& m)
{
    control_word& painting = m.pws->G_10control;
    if (!m.block.documentMMD || !m.block.big_void) {
        m.pws->scr_idle = 0;  // nobody is woken for nothing
        return;
    }
    if (!(painting & GC10_INPUT_SEEN)) return;
    painting |= GC10_STRIP_REVEAL;  // over the screen as it is without the mark, else it gets darker each time
    prompt(0x1000000, m.pmt.p_BV);
    painting &= ~(GC10_STRIP_REVEAL | GC10_INPUT_SEEN);
    if (prompt_c* const mark = m.pws->pmtrec[m.pmt.p_BV]) mark->vanished = 1;  // other paintings leave it out
    m.block.big_void_on = 1;
}

void show_entry(Posting& m)
{
    m.pws->G_SuperEditDMA = m.block.lasttjDMA;
    if (!m.block.lasttjDMA) return;
    gbl->G_rcusr = HAND_SHOW;
    screen(SCREEN_BY_NAME, 1, 0, "tj");
}

}  // namespace document
