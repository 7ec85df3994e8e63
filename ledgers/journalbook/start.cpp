// Starting one of the three journal screens.
#include "journalbook.h"

using namespace trade;

namespace journalbook
{

using namespace slots;

static constexpr Prompt prompts[] = {
    {"NO:9", &Prompts::p_NO, text(rec::gj::number)},
    {"DT:11", &Prompts::p_DT, entry_date()},
    {"NM:10", &Prompts::p_NM, entry_name()},
    {"FL:13", &Prompts::p_FL, status()},
    {"BV", &Prompts::p_BV},
    {"PC", &Prompts::p_PC},
    {"#", &Prompts::p_POUND},
    {"RE:12", &Prompts::p_RE, {As::text, Find::day, rec::gj::reverse_on}},
    {"AC:18+4", &Prompts::p_AC, posted_account()},
    {"DR:23", &Prompts::p_DR, own()},
    {"CR:24", &Prompts::p_CR, own()},
    {"DS:25", &Prompts::p_DS, text(rec::gj::description)},
    {"QU:26", &Prompts::p_QU, {As::nothing, Find::number, rec::gj::quantity}},
    {"QO?", &Prompts::p_QO},
    {"IN:27+3", &Prompts::p_IN, goods(rec::gj::item)},
    {"UP", &Prompts::p_UP},
    {"TD", &Prompts::p_TD},
    {"TC", &Prompts::p_TC},
    {"BB", &Prompts::p_BB},
    {"UC", &Prompts::p_UC},
    {"JAM?", &Prompts::p_JAM, numbers(rec::gj::bill_amount)},
    {"JBD?", &Prompts::p_JBD, once_a_line({As::nothing, Find::day, rec::gj::bill_date})},
    {"JBR?", &Prompts::p_JBR, once_a_line()},
};
PROMPTS(prompts)

static bool types_numbers()
{
    return gbl->G_environment & ENV_TYPED_JOURNAL_NUMBERS && Journal::started()->gj_ic == GJ_PLAIN;
}

Counter Journal::counter() const
{
    static constexpr const char* names[] = {"gj", "ic", "invjob"};
    return types_numbers() ? Counter() : Counter(names[own_.gj_ic], "no");
}

// Processing shares its numbers. An entry with one of those would be taken for the processing's own, and hidden.
const char* Journal::taken_by(ctext number) const
{
    if (const char* const own = Kept::taken_by(number)) return own;
    return find_text(dbcur, gbl->procix1[dbcur], number) ? kind.taken_word : nullptr;
}

void Journal::put_defaults()
{
    stodt2000(block.screen_date, block.dateS);
    own_.billed_whole = 0;
}

std::string Journal::described_by() const { return short_date(dttos(text_of(pmt.p_DT))); }

u16 Journal::links_behind(u16 column) const
{
    return column == p_.p_AC ? 5 : column == p_.p_IN ? 3 : 0;  // the job of an account stands behind the amounts
}

trade::BilledColumns billed_columns()
{
    const Prompts& p = Journal::started()->pmt;
    return {p.p_JBD, p.p_JBR, p.p_AC};
}

// Filed and copied it is of today, and turned around on another day. Else the old one is a reminder: who types the next
// month's date is told.
void Journal::keep_copy()
{
    if (own_.copyscreen) set(p_.p_RE, "");
}

// Any amount of the entry; credits as they are typed.
i32 Journal::search_own(const Filed& filed, u16 prompt_number)
{
    KeyTest key(block.sr, dbcur);
    const i64 sign = prompt_number == p_.p_CR ? -1 : 1;
    return KeyTest::any_of(filed.entry ? fdlin(filed.entry, rec::tj::amount) : u16(0), [&](u16 line) {
        return key.number(filed.entry ? sign * s8btd(fdget(filed.entry, rec::tj::amount, line)) : 0);
    });
}

// Documents of the mill number their entries themselves, and are looked at there.
bool Journal::is_hidden(MMD* document) const
{
    return find_text(dbcur, gbl->procix1[dbcur], fdget(document, rec::gj::number, 1)) != 0;
}

void Journal::touches(Touched& t) const
{
    Posted::touches(t);
    for (u16 i = 0; on_screen(p_.p_IN) && i < 4; ++i) t.prompt(u16(p_.p_IN + i));
    if (own_.gj_ic == GJ_JOBS) t.prompt(u16(p_.p_AC + 5));
}

void Journal::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_name();
    if (prompt_number == p_.p_IN) enter_item();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_PC) enter_account();
}

PickList Journal::make_list() const
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"No.", COL_ID, 70},
                          {"Name", COL_TEXT, 110},
                          {"Description", COL_TEXT, 150},
                          {"Account", COL_TEXT, 80},
                          {"Amount", COL_MONEY, 120}});
}

static constexpr int line_fields[] = {rec::gj::line, rec::gj::quantity, rec::gj::moved_at};
static constexpr u16 line_relations[] = {rec::gj::item, rec::gj::serial, rec::gj::lot, rec::gj::location,
                                         rec::gj::moved};

constexpr u32 copied = 0xB8;  // letters

static constexpr Kind journal(const char* screen, const char* title, const Right& right, u16 state)
{
    return {
        .screen = screen,
        .file_name = "GJ",
        .title = title,
        .menu_title = title,
        .number_word = "control",
        .has_been_used = " Has been used.\rAssigning ",
        .right = right,
        .refile_right = RIGHT_REFILE,
        .end_right = RIGHT_VOID,
        .file = &GBL::gjfile,
        .index = &GBL::gjix1,
        .number = rec::gj::number,
        .status = {.at = rec::gj::status, .once = ~copied},
        .state_mask = rec::gj::f_transfer | rec::gj::f_invjob,
        .state = state,
        .state_in_key = true,
        .in_company_money = true,
        .user = rec::gj::user,
        .entry_kind = TJ_JOURNAL,
        .line_fields = line_fields,
        .line_relations = line_relations,
    };
}

// Called as in the menu: three open screens with one name can't be told apart.
static constexpr Kind kinds[] = {journal("GJ", "Journal", rights::journal, 0),
                                 journal("IC", "Inventory entries", rights::stock_entries, rec::gj::f_transfer),
                                 journal("INVJOB", "Items for jobs", rights::stock_entries, rec::gj::f_invjob)};

Journal::Journal(PWS* p) : On(kinds[p->gjs->gj_ic], p) {}

void ini()
{
    PWS* pws = krt_pws();
    journalbook_static& b = block_in(pws, &PWS::gjs, "9.0(A)", "JOURNALBOOK");
    const uchar* const name = get_screen_name(0);
    const auto kind =
        std::find_if(std::begin(kinds), std::end(kinds), [name](const Kind& k) { return cmpb(name, k.screen) == 0; });
    if (kind == std::end(kinds)) return;
    b.gj_ic = u16(kind - kinds);
    if (!start_posted(pws, b, kind->right)) return;
    Journal m(pws);
    map_prompts(m, prompts);
    begin_posted(m);
}

void Journal::clear_entry()
{
    constexpr u16 kept = 7;  // what the installation shows there outlives the entry
    uchar text[100];
    cpn(text_of(kept), text, 99);
    document::clear(*this);
    set(kept, text);
}

}  // namespace journalbook
