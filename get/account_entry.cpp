// Account entry: what a clerk typed becomes an account, profit centres and a job, or the cursor stays.
#include "lookup.h"
#include "rec/gl.h"
#include "rec/job.h"

namespace
{

constexpr u32 not_postable = rec::gl::f_dormant | rec::gl::f_not_postable;

struct Entry {
    PWS* pws;
    u16 dbcur;
    u32 flags;
    bool bad = false;
};

u32 type_of(MMD* account) { return fixget<u32>(account, rec::gl::type); }
bool shows_dormant(const PWS* pws) { return pws->G_1control & GC1_SHOW_DORMANT; }

// Which records of the account file a part of the text may name.
struct Wanted {
    bool centres, accounts;
    bool allows(u32 type) const { return type & rec::gl::f_profit_centre ? centres : accounts; }
};

Wanted wanted_by_match(const Entry& e)
{
    const bool centres = e.pws->gets->pc_mode != 0;
    return {centres, !centres};
}

Wanted wanted_by_list(const Entry& e)
{
    if (e.pws->gets->pc_mode) return {true, false};
    const bool alone = e.flags & LK_ALONE;
    return {alone, !(alone && e.flags & LK_ONLY_PROFIT_CENTRES)};
}

// ---- Lists

bool shows_balances(PWS* pws)
{
    const bool hidden = pws->G_3control & GC3_HIDE_FIGURES;
    bool allowed;
    {
        const WithBits quiet(pws->G_control, GC_QUIET);
        allowed = may_use(rights::accounts);
    }
    if (!hidden) pws->G_3control &= ~GC3_HIDE_FIGURES;
    return allowed && !hidden;
}

std::string balance_text(i64 cents)
{
    uchar number[32], text[40];
    s8dtb(cents < 0 ? -cents : cents, number, sizeof number - 1);
    rmvled(using_(39, "###,###,###,###^##", text, number, nullptr));
    const std::string shown = reinterpret_cast<char*>(text);
    return cents < 0 ? "<" + shown + ">" : shown;
}

void list_account(LookupList& list, DMA address, MMD* account, bool balances)
{
    uchar description[60];
    description[0] = 0;
    cpcat(59, description, type_of(account) & rec::gl::f_dormant ? "[DORMANT] " : "",
          fdget(account, rec::gl::description, 1), nullptr);
    uchar number[40];
    cpn(fdget(account, rec::gl::number, 1), number, 39);
    if (balances)
        list.add(address, {number, description, balance_text(fixget<i64>(account, rec::gl::balance)).c_str()});
    else
        list.add(address, {number, description});
}

// Fills in what one index offers; false when the user needs no more rows.
bool list_accounts_of(const Entry& e, LookupList& list, MMD* index, const uchar* key, bool balances)
{
    const Wanted wanted = wanted_by_list(e);
    const bool both = wanted.centres && wanted.accounts;
    Scan scan(e.dbcur, index, key);
    while (const DMA address = scan.next()) {
        if (list.user_is_done()) return false;
        if (list.lists(address)) continue;
        const Record account(rcredf(e.dbcur, address, gbl->glfile[e.dbcur]));
        if (!account) continue;
        const u32 type = type_of(account);
        if (type & rec::gl::f_dormant && !shows_dormant(e.pws)) continue;
        if (!wanted.allows(type)) {
            // Numbers with a "." come first: no centre follows an account there. Names stand mixed.
            if (wanted.centres && !both && index == gbl->glix1[e.dbcur]) break;
            continue;
        }
        list_account(list, address, account, balances);
    }
    return true;
}

DMA pick_account(const Entry& e, const uchar* text)
{
    uchar key[202];
    cpn(text, key, 199);
    if (!ends_in_star(key)) cpcat(200, key, "*", nullptr);
    const bool balances = shows_balances(e.pws);
    const ListedColumn number{"Account", COL_TEXT, 140}, description{"Description", COL_TEXT, 260};
    LookupList list = balances ? LookupList(e.pws, {number, description, {"Balance", COL_MONEY, 140}})
                               : LookupList(e.pws, {number, description});
    MMD* const indexes[] = {gbl->glix1[e.dbcur], gbl->glix2[e.dbcur]};
    for (bool shortened = false;;) {
        for (MMD* index : indexes) {
            const uchar* wanted = index == indexes[1] && key[0] == '.' ? key + 1 : key;
            if (!list_accounts_of(e, list, index, wanted, balances)) return list.choice();
        }
        if (!list.empty() || key[0] == '*' || !widen(key, shortened)) return list.choice();
    }
}

DMA pick_job(const Entry& e, const uchar* text)
{
    uchar key[202];
    cpn(text, key, 199);
    if (!ends_in_star(key)) cpcat(200, key, "*", nullptr);
    LookupList list(e.pws, {{"Number", COL_TEXT, 140}, {"Description", COL_TEXT, 300}});
    for (bool shortened = false;;) {
        const bool both = key[0] && key[1];
        for (MMD* index : {gbl->jobix1[e.dbcur], both ? gbl->jobix2[e.dbcur] : nullptr}) {
            Scan scan(e.dbcur, index, key);
            while (const DMA address = scan.next()) {
                if (list.user_is_done()) return list.choice();
                if (list.lists(address)) continue;
                const Record job(rcredf(e.dbcur, address, gbl->jobfile[e.dbcur]));
                if (!job) continue;
                uchar number[30], title[100];
                cpn(fdget(job, rec::job::number, 1), number, 29);
                cpn(fdget(job, rec::job::title, 1), title, 99);
                list.add(address, {number, title});
            }
        }
        if (!list.empty() || key[0] == '*' || !widen(key, shortened)) return list.choice();
    }
}

// ---- Direct match

enum class Hits { none, one, several };
struct Found {
    Hits hits = Hits::none;
    DMA address = 0;
};

// The second index holds descriptions, and profit centres by their bare number too.
bool is_meant(MMD* account, const uchar* key)
{
    const uchar* number = fdget(account, rec::gl::number, 1);
    return has_all_letters(fdget(account, rec::gl::description, 1), 10, key) ||
           (*number == '.' && has_all_letters(number + 1, 10, key));
}

Found match_accounts(const Entry& e, MMD* index, const uchar* key, bool by_number)
{
    const Wanted wanted = wanted_by_match(e);
    Found found;
    Scan scan(e.dbcur, index, key);
    while (const DMA address = scan.next()) {
        const Record account(rcredf(e.dbcur, address, gbl->glfile[e.dbcur]));
        if (!account) break;
        const u32 type = type_of(account);
        if ((type & rec::gl::f_dormant && !shows_dormant(e.pws)) || !wanted.allows(type)) continue;
        if (!by_number && !is_meant(account, key)) continue;
        if (by_number && cmpb(fdget(account, rec::gl::number, 1), key) == 0) return {Hits::one, address};
        if (found.hits == Hits::one) return {Hits::several, 0};
        found = {Hits::one, address};
    }
    return found;
}

Found match_jobs(const Entry& e, MMD* index, const uchar* key, bool by_number)
{
    Found found;
    Scan scan(e.dbcur, index, key);
    while (const DMA address = scan.next()) {
        const Record job(rcredf(e.dbcur, address, gbl->jobfile[e.dbcur]));
        if (!job) break;
        if (!has_all_letters(fdget(job, by_number ? rec::job::number : rec::job::title, 1), 20, key)) continue;
        if (found.hits == Hits::one) return {Hits::several, 0};
        found = {Hits::one, address};
    }
    return found;
}

struct Kind {
    Found (*match)(const Entry&, MMD*, const uchar*, bool);
    DMA (*pick)(const Entry&, const uchar*);
    MMD* index[2];
    bool by_bare_number;  // the second index holds profit centres without their "."
};

Kind account_kind(u16 dbcur) { return {match_accounts, pick_account, {gbl->glix1[dbcur], gbl->glix2[dbcur]}, true}; }
Kind job_kind(u16 dbcur) { return {match_jobs, pick_job, {gbl->jobix1[dbcur], gbl->jobix2[dbcur]}, false}; }

DMA match_directly(const Entry& e, const Kind& kind, const uchar* text)
{
    uchar key[202];
    cpn(text, key, 199);
    for (bool shortened = false;;) {
        for (int i = 0; i < 2; ++i) {
            const uchar* wanted = i == 1 && kind.by_bare_number && key[0] == '.' ? key + 1 : key;
            const Found found = kind.match(e, kind.index[i], wanted, i == 0);
            if (found.hits == Hits::none) {
                if (e.flags & LK_FIRST_INDEX) return 0;
                continue;
            }
            if (found.hits == Hits::one && !shortened) {
                gbl->G_rckav |= RES_FOUND;
                return found.address;
            }
            if (e.pws->G_action == EXIT_ESC || e.flags & LK_NO_LIST) return 0;
            return kind.pick(e, key);
        }
        if (!widen(key, shortened)) return 0;
    }
}

DMA resolve(const Entry& e, const Kind& kind, const uchar* text)
{
    if (e.flags & LK_NO_LIST || !is_pattern(text)) return match_directly(e, kind, text);
    return e.pws->G_action == EXIT_ESC ? 0 : kind.pick(e, text);
}

// ---- The parts of an account text

// Finds one part and puts its number in place of what was typed. Silent checks leave an unknown text alone.
DMA find_account(const Entry& e, uchar* text)
{
    get_static& state = *e.pws->gets;
    state.added_dma = 0;
    if (e.pws->G_action == EXIT_ESC && !(e.flags & LK_NO_LIST) && is_pattern(text)) return 0;
    DMA address = resolve(e, account_kind(e.dbcur), text);
    if (fetches_nothing(e.pws))
        address = 0;
    else if (!address && wants_to_add(e.pws, e.flags, "?Account not found - add it now"))
        address = state.added_dma = add_on_screen(e.pws, "GL", text);
    const Record account(rcredf(e.dbcur, address, gbl->glfile[e.dbcur]));
    if (!account) {
        if (!is_silent(e.flags)) text[0] = 0;
        return 0;
    }
    if (!state.pc_mode) state.acct_flags = type_of(account);
    cpn(fdget(account, rec::gl::number, 1), text, 100);
    return address;
}

DMA find_job(const Entry& e, uchar* text)
{
    const DMA address = resolve(e, job_kind(e.dbcur), text);
    const Record job(rcredf(e.dbcur, address, gbl->jobfile[e.dbcur]));
    if (job) cpn(fdget(job, rec::job::number, 1), text, 150);
    return job ? address : 0;
}

struct Parts {
    uchar account[102] = {}, centre[4][102] = {}, job[152] = {};
};

// "4000.10.3+J77": account, profit centres with their ".", job behind the "+".
void split(const uchar* typed, Parts& parts)
{
    uchar text[2050];
    cpn(typed, text, 2049);
    ucl(rmvwhite(text));
    if (const int plus = srhc(text, '+')) {
        cpn(text + plus, parts.job, 151);
        text[plus - 1] = 0;
    }
    const std::string rest = reinterpret_cast<char*>(text);
    size_t point = rest.find('.');
    cpn(rest.substr(0, point).c_str(), parts.account, 101);
    for (int i = 0; i < 4 && point != std::string::npos; ++i) {
        const size_t next = rest.find('.', point + 1);
        cpn(rest.substr(point, next - point).c_str(), parts.centre[i], 101);
        point = next;
    }
}

void find_parts(Entry& e, Parts& parts, GL* gl)
{
    const bool strict = !is_silent(e.flags);
    e.pws->gets->pc_mode = 0;  // this screen may have been opened while another one adds a profit centre
    if (parts.account[0]) {
        gl->gl = find_account(e, parts.account);
        if (!gl->gl && strict) e.bad = true;
    }
    DMA* const centres[] = {&gl->pc1, &gl->pc2, &gl->pc3, &gl->pc4};
    e.pws->gets->pc_mode = 1;
    for (int i = 0; i < 4; ++i) {
        if (!parts.centre[i][0]) continue;
        *centres[i] = find_account(e, parts.centre[i]);
        if (*centres[i] || !strict) continue;
        parts.centre[i][0] = 0;
        e.bad = true;
    }
    e.pws->gets->pc_mode = 0;
    if (!parts.job[0]) return;
    gl->job = find_job(e, parts.job);
    if (gl->job) return;
    parts.job[0] = 0;
    e.bad = true;
    if (strict) message(refusal, "Job not found");  // else the entry would go on without it, unseen by a quick typist
}

void write_back(const Entry& e, const Parts& parts)
{
    uchar text[102];
    text[0] = 0;
    cpcat(101, text, parts.account, parts.centre[0], parts.centre[1], parts.centre[2], parts.centre[3],
          parts.job[0] ? "+" : "", parts.job, nullptr);
    if (ends_in_star(text)) text[lenstr(text) - 1] = 0;
    if ((!text[0] && !e.bad) || e.flags & LK_KEEP_TEXT) return;
    fdput(nullptr, e.pws->G_prompt, e.pws->G_fldlin, text);
}

// ---- Rules between account and profit centres

bool allows_centres(u16 dbcur, const GL* gl)
{
    const Record account(rcredf(dbcur, gl->gl, gbl->glfile[dbcur]));
    bool restricted = false;
    for (u16 line = 1; const DMA allowed = rlget(account, rec::gl::allowed_pcs, line); ++line) {
        restricted = true;
        if (allowed == gl->pc1 || allowed == gl->pc2 || allowed == gl->pc3 || allowed == gl->pc4) return true;
    }
    return !restricted;
}

bool breaks_rule(const Entry& e, const GL* gl)
{
    if (e.flags & LK_NO_RULES) return false;
    const u32 type = e.pws->gets->acct_flags;
    if (!gl->gl) {
        if (!gl->pc1 || e.flags & LK_ALONE) return false;
        message(refusal, "Profit center may not be used alone");
        return true;
    }
    if (!gl->pc1) {
        if (type & rec::gl::f_needs_pc) {
            message(refusal, "Profit/cost center required");
            return true;
        }
        if (!(type & not_postable)) return false;
        message(refusal, "This account is non-postable");
        return true;
    }
    if (allows_centres(e.dbcur, gl)) return false;
    message(refusal, "Profit center may not be used with this account");
    return true;
}

// ---- The box that says what was found

void show_box(const Entry& e, const GL* gl)
{
    uchar box[500];
    box[0] = 0;
    bool is_plain = true;
    std::string note;
    for (const DMA address : {gl->gl, gl->pc1, gl->pc2, gl->pc3, gl->pc4}) {
        const Record account(rcredf(e.dbcur, address, gbl->glfile[e.dbcur]));
        if (!account) continue;
        const u32 type = type_of(account);
        is_plain = is_plain && !(type & (rec::gl::f_dormant | not_postable));
        cpcat(499, box, fdget(account, rec::gl::number, 1), " - ", type & rec::gl::f_dormant ? "[DORMANT] " : "",
              fdget(account, rec::gl::description, 1), type & not_postable ? "  !Non-postable" : "", "\xFE", nullptr);
        note = ctext(fdget(account, rec::gl::note, 1)).line();
    }
    const Record job(rcredf(e.dbcur, gl->job, gbl->jobfile[e.dbcur]));
    if (job) cpcat(499, box, fdget(job, rec::job::number, 1), " - ", fdget(job, rec::job::title, 1), "\xFE", nullptr);
    cpcat(499, box, note.c_str(), nullptr);
    for (int size = lenstr(box); size && box[size - 1] == 254; --size) box[size - 1] = 0;
    const bool only_names = gl->gl && !gl->pc1 && !gl->job && note.empty() && is_plain;
    if (only_names && heading_names_lines(e.pws)) return;
    if (box[0]) errmsg(e.flags | MSGF_BOX_STAYS, box, 0, 0, "", "");
}

// Nothing found counts as refused unless the caller takes an empty entry or a profit centre alone.
bool is_refused(u32 flags, const GL* gl)
{
    if (is_silent(flags)) return false;
    if (!(flags & (LK_EMPTY_OK | LK_NO_RULES | LK_ALONE))) return true;
    return !gl->pc1 && flags & LK_ALONE && !(flags & (LK_EMPTY_OK | LK_NO_RULES));
}

}  // namespace

DMA getgl(u32 flag, GL* gl)
{
    PWS* pws = krt_pws();
    Entry e{pws, get_thread_dbcur(), flag};
    gbl->G_rckav = 0;
    *gl = {};
    if (key_leads_elsewhere(pws)) {
        accept_as_enter(pws);
        return 0;
    }
    turn_star_key_into_pattern(pws, flag, true);
    DMA result = 0;
    if (pws->G_kout[0]) {
        Parts parts;
        split(pws->G_kout, parts);
        find_parts(e, parts, gl);
        write_back(e, parts);
        if (breaks_rule(e, gl)) {
            e.bad = true;
        } else {
            if (!(flag & LK_NO_BOX)) show_box(e, gl);
            result = gl->gl;
        }
    } else if (!(flag & LK_EMPTY_OK)) {
        gbl->G_rckav |= RES_REFUSED;
    }
    if (!result && is_refused(flag, gl)) gbl->G_rckav |= RES_REFUSED;
    close_entry(pws, gbl->G_rckav & RES_REFUSED || e.bad);
    accept_as_enter(pws);
    return result;
}

static void show_account(PWS* pws)
{
    const WithBits stay(pws->G_control, GC_STAY | GC_LINE_BACK);
    GL gl;
    getgl(LK_SILENT, &gl);
}
void showgl(void) { show_typed("", show_account); }
void showjob(void) { show_typed("+", show_account); }
