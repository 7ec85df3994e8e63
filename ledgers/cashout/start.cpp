// Starting the check screen: its labels, the accounts checks are posted to, and the series of check numbers.
#include "cashout.h"
#include "rec/company.h"
#include "rec/screen.h"

using namespace document;

// Sets up the check screen and gives the posting code its table of callbacks, checks. ini makes
// the block for the PWS, leaves if another screen is open, maps these labels to prompt numbers,
// loads the company's accounts and then begins posting. The callbacks share that one block,
// reached through block(), so they need ini to have run first. The bank account in p_CC decides
// the series of check numbers: find_check_series stores it in the block, and counter reads it from
// there.
static constexpr LabelOf<cds_pmt> labels[] = {
    {"OO", &cds_pmt::p_OO}, {"CA", &cds_pmt::p_CA}, {"QU", &cds_pmt::p_QU}, {"IN", &cds_pmt::p_IN},
    {"PI", &cds_pmt::p_PI}, {"DS", &cds_pmt::p_DS}, {"AM", &cds_pmt::p_AM}, {"DP", &cds_pmt::p_DP},
    {"DA", &cds_pmt::p_DA}, {"NA", &cds_pmt::p_NA}, {"IA", &cds_pmt::p_IA}, {"CC", &cds_pmt::p_CC},
    {"CT", &cds_pmt::p_CT}, {"MM", &cds_pmt::p_MM}, {"IV", &cds_pmt::p_IV}, {"DY", &cds_pmt::p_DY},
    {"LI", &cds_pmt::p_LI}, {"DN", &cds_pmt::p_DN}, {"RD", &cds_pmt::p_RD}};

// Pairs a prompt with the one record field it stands for. Amounts, accounts and linked documents
// are not in this table.
static constexpr FieldOf<cds_pmt> fields[] = {
    {&cds_pmt::p_OO, rec::cd::name_block},   {&cds_pmt::p_QU, rec::cd::quantity},
    {&cds_pmt::p_DS, rec::cd::description},  {&cds_pmt::p_DP, rec::cd::disc_percent},
    {&cds_pmt::p_MM, rec::cd::memo},         {&cds_pmt::p_IV, rec::cd::interval},
    {&cds_pmt::p_DY, rec::cd::day_of_month}, {&cds_pmt::p_LI, rec::cd::last_used}};

// Reads the series at the moment of the call, so find_check_series must have run since the bank
// account last changed.
static Counter counter(const Posting&) { return {"cd", "no", nullptr, nullptr, block()->check_series}; }

// Some installations write checks and paychecks on the same paper.
static MMD* paychecks(const Posting& m)
{
    // Without the environment bit the answer is nullptr, meaning that no other index shares the
    // check numbers.
    return gbl->G_environment & ENV_CHECKS_WITH_PAYROLL ? gbl->pjix1[m.dbcur] : nullptr;
}

static void put_defaults(Posting&)
{
    // The order matters: the default cash account has to stand in p_CC before find_check_series,
    // which reads the account back from that prompt.
    cashout_static& b = *block();
    b.recurDMA = 0;
    take_vendor(b, nullptr);
    b.cash_shown = b.glcash;
    set_account(b.pmt.p_CC, 0, b.glcash);
    find_check_series();
}

// The counterpart of put_defaults: the account in cash_shown becomes the one that the next new
// check starts with.
static void keep_defaults(Posting&) { block()->glcash = block()->cash_shown; }

static std::string described_by(const Posting&) { return std::string(ctext(text_of(block()->pmt.p_OO)).line()); }

static u16 links_behind(const Posting& m)
{
    // Counts the links that belong to a prompt besides its own: 5 for an account, 4 for p_PC, 1
    // for p_IN. That one is the p_IN + 1 that touched names too.
    const cds_pmt& p = block()->pmt;
    const u16 prompt_number = m.pws->G_prompt;
    if (prompt_number == p.p_CC || prompt_number == p.p_IA || prompt_number == p.p_DN) return 5;
    return prompt_number == p.p_PC ? 4 : prompt_number == p.p_IN ? 1 : 0;
}

// The bank has it, or soon will, whatever flags are typed now.
static bool is_final(Posting& m)
{
    // Lets the change through if the check's status lacks the printed bit, or if the session has
    // the GC4_SYSOP bit; && binds tighter than ||, so these are two separate ways out.
    if (!(m.status() & rec::cd::f_printed) || m.pws->G_4control & GC4_SYSOP) return false;
    message(MSGF_NOTE | MSGF_LOG, "Can't change a printed check");
    return true;
}

static void resolve_key(Posting& m, u16 prompt_number)
{
    // Only a key for the purchase prompt is resolved, with two indexes of the current database;
    // other keys stay as typed.
    if (prompt_number != block()->pmt.p_PI) return;
    resolve_number(m.block.sr, m.dbcur, {gbl->piix1[m.dbcur], gbl->piix4[m.dbcur]});
}

static void look_up(u16 prompt_number)
{
    const cds_pmt& p = block()->pmt;
    if (prompt_number == p.p_NM) name();
    if (prompt_number == p.p_IN) inv();
    if (prompt_number == p.p_PI) pi();
    if (prompt_number == p.p_CC || prompt_number == p.p_IA || prompt_number == p.p_PC) account();
}

// Serves the row for p_NA, the only one in the search table marked Compare::own. It names no
// record field, so match_nets gets the whole layout from payments() instead; the prompt number is
// not needed.
static i32 search_own(Posting& m, const Filed& filed, u16) { return match_nets(m, payments(), filed); }

static std::vector<u16> touched(const Posting&)
{
    const cds_pmt& p = block()->pmt;
    // The cast keeps all three elements u16: p_IN + 1 is an int, and the vector's element type
    // could not be deduced from a mix.
    return on_screen(p.p_IN) ? std::vector{p.p_PI, p.p_IN, u16(p.p_IN + 1)} : std::vector{p.p_PI};
}

static PickList make_list(PWS* pws)
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"Check", COL_TEXT, 90},
                          {"Name", COL_TEXT, 140},
                          {"Description", COL_TEXT, 190},
                          {"Net", COL_MONEY, 90}});
}

// The prompts are given as pointers to members because their numbers are known only after ini has
// mapped the labels. Designated initializers must keep the order in which PostingKind declares its
// members, so a new entry can't simply go at the end.
const PostingKind checks = {
    .screen = "CD",
    .file_name = "CD",
    .title = "Cash Disbursement",
    .short_title = "Cash Disb",
    .number_word = "check",
    .taken_word = "Disbursement",
    .shared_word = "Paycheck",
    .has_been_used = " has been used.\rAssigning ",
    .right = rights::checks,
    .void_right = RIGHT_VOID,
    .file = &GBL::cdfile,
    .index = &GBL::cdix1,
    .entry_kind = TJ_CHECK,
    .user_field = rec::cd::user,
    .line_fields = {rec::cd::line, rec::cd::disc_line, rec::cd::cash_line, rec::cd::moved_at},
    .line_relations = {rec::cd::document, rec::cd::item, rec::cd::serial},
    .search = {key_row(&cds_pmt::p_PI, Compare::documents, rec::cd::document),
               key_row(&cds_pmt::p_OO, Compare::address, rec::cd::name_block),
               key_row(&cds_pmt::p_QU, Compare::number, rec::cd::quantity),
               key_row(&cds_pmt::p_IN, Compare::item, rec::cd::item),
               key_row(&cds_pmt::p_DS, Compare::text, rec::cd::description),
               key_row(&cds_pmt::p_AM, Compare::amounts, rec::cd::line),
               key_row(&cds_pmt::p_DP, Compare::number, rec::cd::disc_percent),
               key_row(&cds_pmt::p_DA, Compare::amounts, rec::cd::disc_line, -1), key_row(&cds_pmt::p_NA, Compare::own),
               key_row(&cds_pmt::p_CA, Compare::amounts, rec::cd::cash_line, -1),
               key_row(&cds_pmt::p_IA, Compare::account, rec::cd::line),
               key_row(&cds_pmt::p_CC, Compare::account, rec::cd::cash_line)},
    .counter = counter,
    .shared_numbers = paychecks,
    .put_defaults = put_defaults,
    .keep_defaults = keep_defaults,
    .show_own = show_own,
    .described_by = described_by,
    .links_behind = links_behind,
    .is_final = is_final,
    .refuses = refuses,
    .write_own = write_own,
    .take_back = take_back,
    .touched = touched,
    .objects = objects,
    .keep_copy = keep_copy,
    .after_filing = print_at_once,
    .resolve_key = resolve_key,
    .look_up = look_up,
    .search_own = search_own,
    .make_list = make_list,
    .list_row = list_row,
};

cashout_static* block() { return krt_pws()->cds; }

Posting check()
{
    // Dereferences pws->cds, so it may be called only once ini has made the block.
    PWS* pws = krt_pws();
    return {checks, pws, pws->G_dbapl, *pws->cds, pws->cds->pmt};
}

// The company's; what it lacks is the line's own, as it was posted before.
static GL discount_account(u16 line)
{
    // Starts from the account posted on this line and replaces the two parts separately. With a
    // company account of gl 4900 and no pc1, a line posted to gl 5000 with pc1 12 gives gl 4900
    // with pc1 12.
    GL account = account_at(block()->pmt.p_DN, line);
    const GL& company = block()->glpdisc;
    if (company.gl) account.gl = company.gl;
    if (company.pc1) account.pc1 = company.pc1;
    return account;
}

Payments payments()
{
    // Built afresh on each call from the current prompt numbers. The discount account is passed as
    // a function because it can differ from line to line, the layaway account as the value ini
    // loaded.
    const cds_pmt& p = block()->pmt;
    return {.pays_purchases = true,
            .run = p.lines(),
            .documents = p.p_PI,
            .amounts = p.p_AM,
            .percents = p.p_DP,
            .discounts = p.p_DA,
            .nets = p.p_NA,
            .accounts = p.p_IA,
            .cash = p.p_CC,
            .discount_account = discount_account,
            .layaway_account = block()->gllay,
            .told_beyond_last_line = {MSGF_TIMED, "Disbursement can't have more than 500 lines"}};
}

// The accounts in the list of the bank-account prompt have check numbers of their own, in its order.
static u16 place_in_list(const std::string& list, const std::string& wanted)
{
    // Returns the place counted from 1, or 0 if the account is not listed or wanted is empty. For
    // the entries "1010;Main" and "1020;Payroll", wanted "1020" gives 2.
    u16 place = 0;
    for (size_t start = 0; start < list.size() && !wanted.empty();) {
        // The last entry has no separator behind it; find then gives npos, which is cut to the
        // list's length, and start moves past the end to finish the loop.
        const size_t end = std::min(list.find('\xFE', start), list.size());
        const std::string choice = list.substr(start, end - start);
        ++place;
        // Only the text before the semicolon counts. An entry without one is compared whole, as
        // substr accepts npos.
        if (choice.substr(0, choice.find(';')) == wanted) return place;
        start = end + 1;
    }
    return 0;
}

// A profit center behind the account, typed or taken over from the check, is the same paper in the printer.
void find_check_series()
{
    const u16 bank = block()->pmt.p_CC;
    const std::string list(ctext(fdget(krt_pws()->screenMMD, rec::screen::preset, bank)).line());
    const GL account = account_at(bank, 0);
    block()->check_series = place_in_list(list, account_text(account));
    // The full account is tried first, so an entry that names a profit center wins over the bare
    // account. If neither is listed, the series stays 0.
    if (!block()->check_series)
        block()->check_series = place_in_list(list, account_text({{account.gl}, 0, 0, 0, 0, 0}));
}

void take_number_of_account(Posting& m)
{
    // Must come before next_number: counter takes the series from the block, and the old one would
    // give a number of another bank account.
    find_check_series();
    uchar number[102];
    next_number(m.dbcur, m.kind.counter(m), number, 99);
    // If no number came back, the one on the screen is left alone.
    if (number[0]) set(m.pmt.p_NO, number);
}

void ini()
{
    PWS* pws = krt_pws();
    // The block is made once per PWS and kept, even if the screen turns out to be another one. The
    // flag given to HeapAlloc asks for zeroed memory, so its fields start at 0.
    if (!pws->cds) {
        pws->cds = static_cast<cashout_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(cashout_static)));
        version_error("9.0(A)", "CASHOUT");
    }
    if (cmpb(get_screen_name(0), checks.screen) != 0) return;
    cashout_static& b = *pws->cds;
    if (!start_posting(pws, b, checks.right)) return;
    Posting m = check();
    // From here on the members of b.pmt hold prompt numbers; callbacks that compare with them need
    // this done first.
    map_prompts(m, b.pmt, labels, fields);
    uchar listed[100];
    // Allowed unless the setting begins with N, so an empty setting allows it.
    b.allow_si = ucl(get_pref(b.company_defaults, 0, "ALLOWSIONCD", listed))[0] != 'N';
    // Loaded before posting begins, since put_defaults copies glcash to the screen and payments()
    // hands on the other two.
    b.glcash = company_account(b.company_defaults, rec::company::l_cash);
    b.glpdisc = company_account(b.company_defaults, rec::company::l_purchase_discount);
    b.gllay = company_account(b.company_defaults, rec::company::l_layaway);
    begin_posting(m);
}
