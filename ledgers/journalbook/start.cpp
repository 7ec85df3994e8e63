// Starting one of the three journal screens.
#include "journalbook.h"

using namespace document;

static constexpr LabelOf<gjs_pmt> labels[] = {
    {"#", &gjs_pmt::p_POUND}, {"RE", &gjs_pmt::p_RE}, {"AC", &gjs_pmt::p_AC},   {"DR", &gjs_pmt::p_DR},
    {"CR", &gjs_pmt::p_CR},   {"DS", &gjs_pmt::p_DS}, {"QU", &gjs_pmt::p_QU},   {"QO", &gjs_pmt::p_QO},
    {"IN", &gjs_pmt::p_IN},   {"UP", &gjs_pmt::p_UP}, {"TD", &gjs_pmt::p_TD},   {"TC", &gjs_pmt::p_TC},
    {"BB", &gjs_pmt::p_BB},   {"UC", &gjs_pmt::p_UC}, {"JAM", &gjs_pmt::p_JAM}, {"JBD", &gjs_pmt::p_JBD}};

static constexpr FieldOf<gjs_pmt> fields[] = {{&gjs_pmt::p_DS, rec::gj::description},
                                              {&gjs_pmt::p_RE, rec::gj::reverse_on},
                                              {&gjs_pmt::p_JAM, rec::gj::bill_amount},
                                              {&gjs_pmt::p_JBD, rec::gj::bill_date}};

static bool types_numbers() { return gbl->G_environment & ENV_TYPED_JOURNAL_NUMBERS && block()->gj_ic == GJ_PLAIN; }

static Counter counter(const Posting&)
{
    static constexpr const char* names[] = {"gj", "ic", "invjob"};
    return {types_numbers() ? "" : names[block()->gj_ic], "no", nullptr, nullptr};
}

static void put_defaults(Posting& m) { stodt2000(m.block.screen_date, m.block.dateS); }

static std::string described_by(const Posting& m) { return short_date(dttos(text_of(m.pmt.p_DT))); }

static u16 links_behind(const Posting& m)
{
    const gjs_pmt& p = block()->pmt;
    return m.pws->G_prompt == p.p_AC ? 5 : m.pws->G_prompt == p.p_IN ? 3 : 0;
}

// What a copy gives to a job has not been billed yet.
static void forget_billing()
{
    const u16 billed = block()->pmt.p_JBD;
    const LineRun column{billed, billed};
    for (u16 line = on_screen(billed) ? line_count(column) : u16(0); line; --line) clear_line(column, line);
}

static void keep_copy(Posting& m)
{
    constexpr u32 copied = 0xB8;
    set(block()->pmt.p_RE, "");
    set(m.pmt.p_FL, flagtb(btflag(text_of(m.pmt.p_FL)) & copied));
    forget_billing();
}

// Any amount of the entry; credits as they are typed.
static i32 search_own(Posting& m, const Filed& filed, u16 prompt_number)
{
    KeyTest key(m.block.sr, m.dbcur);
    const i64 sign = prompt_number == block()->pmt.p_CR ? -1 : 1;
    return KeyTest::any_of(filed.entry ? fdlin(filed.entry, rec::tj::amount) : u16(0), [&](u16 line) {
        return key.number(filed.entry ? sign * s8btd(fdget(filed.entry, rec::tj::amount, line)) : 0);
    });
}

// Documents of the mill number their entries themselves, and are looked at there.
static bool is_hidden(const Posting& m, MMD* document)
{
    uchar key[64] = {};
    keytext(fdget(document, rec::gj::number, 1), key, 20);
    return ixexac(m.dbcur, gbl->procix1[m.dbcur], key) != 0;
}

static std::vector<u16> touched(const Posting&)
{
    const gjs_pmt& p = block()->pmt;
    std::vector<u16> prompts;
    for (u16 i = 0; on_screen(p.p_IN) && i < 4; ++i) prompts.push_back(u16(p.p_IN + i));
    if (block()->gj_ic == GJ_JOBS) prompts.push_back(u16(p.p_AC + 5));
    return prompts;
}

static void look_up(u16 prompt_number)
{
    const gjs_pmt& p = block()->pmt;
    if (prompt_number == p.p_NM) journalbook_name();
    if (prompt_number == p.p_IN) inventory();
    if (prompt_number == p.p_AC || prompt_number == p.p_PC) account();
}

static PickList make_list(PWS* pws)
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"No.", COL_ID, 70},
                          {"Name", COL_TEXT, 110},
                          {"Description", COL_TEXT, 150},
                          {"Account", COL_TEXT, 80},
                          {"Amount", COL_MONEY, 120}});
}

static PostingKind journal(const char* screen, const char* title, const Right& right, u16 state)
{
    return {
        .screen = screen,
        .file_name = "GJ",
        .title = title,
        .short_title = title,
        .number_word = "control",
        .taken_word = "Document",
        .has_been_used = " Has been used.\rAssigning ",
        .right = right,
        .void_right = RIGHT_VOID,
        .file = &GBL::gjfile,
        .index = &GBL::gjix1,
        .entry_kind = TJ_JOURNAL,
        .state_mask = rec::gj::f_transfer | rec::gj::f_invjob,
        .state = state,
        .user_field = rec::gj::user,
        .line_fields = {rec::gj::line, rec::gj::quantity, rec::gj::moved_at},
        .line_relations = {rec::gj::item, rec::gj::serial, rec::gj::lot, rec::gj::location},
        .search = {key_row(&gjs_pmt::p_RE, Compare::day, rec::gj::reverse_on),
                   key_row(&gjs_pmt::p_AC, Compare::account), key_row(&gjs_pmt::p_DR, Compare::own),
                   key_row(&gjs_pmt::p_CR, Compare::own), key_row(&gjs_pmt::p_DS, Compare::text, rec::gj::description),
                   key_row(&gjs_pmt::p_QU, Compare::number, rec::gj::quantity),
                   key_row(&gjs_pmt::p_IN, Compare::item, rec::gj::item)},
        .counter = counter,
        .put_defaults = put_defaults,
        .show_own = show_own,
        .described_by = described_by,
        .links_behind = links_behind,
        .refuses = refuses,
        .write_own = write_own,
        .take_back = take_back,
        .touched = touched,
        .keep_copy = keep_copy,
        .look_up = look_up,
        .search_own = search_own,
        .is_hidden = is_hidden,
        .make_list = make_list,
        .list_row = list_row,
    };
}

// Called as in the menu: three open screens with one name can't be told apart.
static const PostingKind kinds[] = {journal("GJ", "Journal", rights::journal, 0),
                                    journal("IC", "Inventory entries", rights::stock_entries, rec::gj::f_transfer),
                                    journal("INVJOB", "Items for jobs", rights::stock_entries, rec::gj::f_invjob)};

journalbook_static* block() { return krt_pws()->gjs; }

Posting entry()
{
    PWS* pws = krt_pws();
    return {kinds[pws->gjs->gj_ic], pws, pws->G_dbapl, *pws->gjs, pws->gjs->pmt};
}

void ini()
{
    PWS* pws = krt_pws();
    if (!pws->gjs) {
        pws->gjs = static_cast<journalbook_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(journalbook_static)));
        pws->gjs->glwip.gl = END_OF_MAP;
        version_error("9.0(A)", "JOURNALBOOK");
    }
    const uchar* const name = get_screen_name(0);
    const auto kind = std::find_if(std::begin(kinds), std::end(kinds),
                                   [name](const PostingKind& k) { return cmpb(name, k.screen) == 0; });
    if (kind == std::end(kinds)) return;
    journalbook_static& b = *pws->gjs;
    b.gj_ic = u16(kind - kinds);
    if (!start_posting(pws, b, kind->right)) return;
    Posting m = entry();
    map_prompts(m, b.pmt, labels, fields);
    begin_posting(m);
}

void clear()
{
    constexpr u16 kept = 7;  // what the installation shows there outlives the entry
    if (!block()) return;
    uchar text[100];
    cpn(text_of(kept), text, 99);
    Posting m = entry();
    document::clear(m);
    set(kept, text);
}

void savescreen()
{
    if (!block() || !block()->record) return;
    Posting m = entry();
    keep_as_new(m);
    forget_billing();
}
