// What is typed on the prompts that all screens of records have: number, names, accounts.
#include "posted.h"
#include "rec/name.h"
#include "rec/screen.h"

namespace document
{

// Works on a copy, so the marks in the block stay as they are. The prompt given as besides and the
// sort prompt don't count, but a locked document counts as typed even when no mark is left. Both
// numbers must be below 512, or reset throws.
bool something_typed(const Kept& m, u16 besides)
{
    std::bitset<512> typed = m.block.typed_on;
    typed.reset(besides);
    typed.reset(m.sort_prompt());
    return m.block.locked || typed.any();
}

// "*" asks for the list, as in every field that names something.
static bool asks_for_list(Kept& m)
{
    if (cmpb(m.pws->G_kout, "*") != 0) return false;
    // The star is undone before the list opens: the old text is back in the prompt and the change
    // flag is cleared. True only says that the star was dealt with, not that a record was chosen.
    m.pws->G_control &= ~GC_CHANGED;
    set(m.pmt.p_NO, m.pws->G_old_kout);
    browse(m, Browse::list);
    if (!m.block.record) m.pws->G_control |= GC_STAY;  // who has left the list begins a new one at its first field
    return true;
}

// A number that isn't found stays as typed with GC_CHANGED still set, so it can become the number
// of a new record; only read-only kinds complain. A number that is found clears the flag before
// the open record gives way to it.
void enter_number(Kept& m)
{
    PWS* pws = m.pws;
    if (asks_for_list(m)) return;
    wait_for_filing(m);  // it may be the one that was filed just now
    const DMA found = m.numbered(pws->G_kout);
    if (!found && m.kind.read_only && !is_blank(pws->G_kout))
        message(MSGF_TIMED,
                (std::string(m.kind.title) + " " + text_in(nullptr, m.pmt.p_NO) + " is not on file").c_str());
    if (!found) return;
    if (found == m.block.address) {  // its own number again is no change
        pws->G_control &= ~GC_CHANGED;
        return;
    }
    if (!is_mine(m, found)) return;
    pws->G_control &= ~GC_CHANGED;
    // The number prompt is left out because typing this very number has marked it. If the user
    // wants to keep the other input, the old number returns and nothing is opened.
    if (something_typed(m, m.pmt.p_NO) && !user_abandons()) {
        set(m.pmt.p_NO, pws->G_old_kout);
        return;
    }
    open(m, found);
}

void enter_number_unless(Kept& m, const std::function<const char*(MMD* filed)>& why_not)
{
    PWS* const pws = m.pws;
    wait_for_filing(m);
    const DMA found = m.numbered(pws->G_kout);
    // The reason is asked only for a record other than the open one. An unknown number, or the
    // record's own, leaves filed null and goes on to enter_number, which looks it up again. The
    // record is held until the return, so why_not may give back text that lies in it.
    const Record filed(found && found != m.block.address ? rcredf(m.dbcur, found, m.file()) : nullptr);
    const char* const reason = filed ? why_not(filed) : nullptr;
    if (!reason) return enter_number(m);
    message(MSGF_NOTE | MSGF_LOG, reason);
    pws->G_control &= ~GC_CHANGED;
    set(m.pmt.p_NO, pws->G_old_kout);
    go_to(pws, m.pmt.p_NO);
}

void refresh_number(Kept& m)
{
    // A proposed number may change only while the record is new, nobody has typed a number and the
    // cursor is elsewhere.
    if (!m.block.record && !m.block.typed_on[m.pmt.p_NO] && m.pws->G_prompt != m.pmt.p_NO) show_next_number(m);
}

void show_next_number(Kept& m)
{
    constexpr u32 seconds_between = 2;
    kept_static& block = m.block;
    const auto now = u32(_time64(nullptr));
    // With number_time at 100, a call at 102 returns and one at 103 asks the counter again. A
    // clock that was set back, with now below number_time, doesn't hold it up.
    if (now >= block.number_time && now - block.number_time <= seconds_between) return;
    block.number_time = now;
    uchar next[102];
    next_number(m.dbcur, m.counter(), next, 99);
    if (!next[0] || !cmpb(next, text_of(m.pmt.p_NO))) return;
    set(m.pmt.p_NO, next);
    prompt(PF_VALUE, m.pmt.p_NO);
}

bool is_finding_key(u16 key) { return key == KEY_F6 + KEY_SHIFT || key == KEY_F6 + KEY_CTRL; }

bool is_looked_for(const Kept& m) { return is_finding_key(u16(m.pws->G_lastkey)) && !m.block.record; }

bool is_looked_for(const Kept& m, u16 words, u16 price)
{
    if (!is_looked_for(m)) return false;
    const u16 column = m.pws->G_prompt, line = m.pws->G_fldlin;
    // The column under the cursor never counts as words, as its text may be the one being looked
    // for. On the price column, words in the same line make this false; on other columns a price
    // that isn't zero does so too.
    const bool has_words = column != words && !is_blank(text_of(words, line));
    return !has_words && (column == price || !cents_at(price, line));
}

DMA link_left(const Kept& m)
{
    const u16 column = m.pws->G_prompt, line = m.pws->G_fldlin;
    auto& left = m.block.left;
    if (const DMA now = rlget(nullptr, column, line)) left = {column, line, now};
    return left.column == column && left.line == line ? left.link : 0;
}

// The mark for a bad name is cleared first, put back if the user only looked and set if the name
// is unknown. A name refused for its role alone is still read and reported as chosen. Callers must
// test name as well, since it is null when the record can't be read.
Entry enter_party(Kept& m, u32 flags, u16 kind, Record& name)
{
    if (is_looked_for(m)) return Entry::only_looked;  // also those on hold, and without a word about it
    const u16 bad_before = std::exchange(m.block.bad_name, u16(0));
    DMA chosen;
    const Entry entry = enter_name(m.pws, flags | LK_EMPTY_OK, kind, chosen);
    const bool is_unknown = entry == Entry::refused && !(gbl->G_rckav & RES_WRONG_ROLE);
    if (entry == Entry::only_looked) m.block.bad_name = bad_before;
    if (is_unknown) m.block.bad_name = 1;
    if (entry == Entry::only_looked || is_unknown) return entry;
    if (!chosen) return Entry::none;
    name.reset(rcredf(m.dbcur, chosen, gbl->namefile[m.dbcur]));
    if (name) {  // also one of another role: the key that ended the entry counts
        m.pws->G_control &= ~GC_STAY;
        m.pws->stopfuncs = 0;
    } else {
        m.pws->G_control |= GC_STAY;
    }
    return Entry::chosen;
}

// The role serves twice: as the kind of name to ask for and as the relation that leads from the
// name to the partner. Looking only leaves the address alone; every other result rewrites or
// empties it.
Record enter_partner(Kept& m, u16 role, const char* word, u16 address_prompt, Record& name)
{
    if (enter_party(m, LK_NO_BOX, role, name) == Entry::only_looked) return {};
    set(address_prompt, name ? address_line(name).c_str() : "");
    if (!name) return {};
    Record partner = linked(m.dbcur, name, role);
    if (partner) return partner;
    message(MSGF_TIMED, (std::string("Name must be a ") + word).c_str());
    set(address_prompt, "");
    m.block.bad_name = 1;
    go_to(m.pws, m.pmt.p_NM);
    return {};
}

void keep_currency(Kept& m)
{
    if (!change_refused(m)) StoreBasePrompt(m.dbcur, dttos(text_of(m.pmt.p_DT)), m.pws->G_prompt, m.pws->G_fldlin);
}

// The next one of the day begins with the date that was typed last.
void enter_own_day(Kept& m)
{
    if (is_looked_for(m) || change_refused(m)) return;
    const uchar* const typed = m.pws->G_kout;
    if (!check_date(typed)) return;
    const bool is_its_date = m.pws->G_prompt == m.pmt.p_DT;
    if (is_its_date) stodt2000(dttos(typed), m.block.dateS);
    period_date(typed);
    // Others, as of delivery, may well be far away, but not long over.
    if (is_its_date || dttos(typed) < gbl->G_sys_date) warn_of_year(m.pws, dttos(typed));
}

void take_days_along(const Kept& m, const std::string& before, std::initializer_list<u16> proposed)
{
    // Only prompts that still show the earlier date follow. With 03/01 changed to 03/08, one
    // showing 03/01 moves along and one showing 03/15 stays. A prompt number of 0 is skipped.
    for (const u16 other : proposed)
        if (other && text_in(nullptr, other) == before) set(other, m.block.dateS);
}

// An old one that is corrected gives the next one no date.
void enter_order_day(Kept& m, std::initializer_list<u16> proposed)
{
    // Must be copied first, because enter_own_day overwrites dateS.
    const std::string before(ctext(m.block.dateS).line());
    enter_own_day(m);
    if (m.block.record)
        cpn(before.c_str(), m.block.dateS, 9);
    else
        take_days_along(m, before, proposed);
}

Entry enter_account(Kept& m, GL& account)
{
    const u16 column = m.pws->G_prompt, line = m.pws->G_fldlin;
    const u16 bad_before = std::exchange(m.block.bad_account, u16(0));
    account = {};
    const Entry entry = enter_account(m.pws, LK_EMPTY_OK, account);
    if (entry == Entry::only_looked) m.block.bad_account = bad_before;
    if (entry == Entry::none) put_account(column, line, {});
    // A choice without a main account is treated like a refusal: the prompt is emptied, the place
    // marked and the cursor sent back.
    if (entry != Entry::refused && (entry != Entry::chosen || account.gl)) return entry;
    refuse_account(m, column, line);
    go_to(m.pws, column, line);
    return Entry::refused;
}

void offer_places(Kept& m, u16 prompt_number, MMD* party, u16 relation)
{
    const u16 places = party ? rllin(party, relation) : u16(0);
    std::string choices;
    // The list is built only for two or more places, as in "A; - {North}", with \xFE before each
    // further one. Otherwise the empty text is written, which removes the choices of the party
    // before.
    for (u16 line = 1; places > 1 && line <= places; ++line) {
        const Record place = linked(m.dbcur, party, relation, line);
        if (!place) continue;
        if (!choices.empty()) choices += '\xFE';
        choices += text_in(place, rec::name::id) + "; - {" + text_in(place, rec::name::full_name) + "}";
    }
    if (on_screen(prompt_number)) fdput(m.pws->screenMMD, rec::screen::preset, prompt_number, choices.c_str());
}

void mark_bad_account(Kept& m, u16 prompt_number, u16 line)
{
    m.block.bad_account = 1;
    m.block.ba_field = prompt_number;
    m.block.ba_line = line;
}

void refuse_account(Kept& m, u16 prompt_number, u16 line)
{
    mark_bad_account(m, prompt_number, line);
    put_account(prompt_number, line, {});  // not the one that stood there before
}

}  // namespace document
