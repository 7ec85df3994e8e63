// The lot as a whole: its table of prompts, how its screen starts, an empty one, and what lists say of it.
#include "lotbook.h"
#include "../../trade/goods.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/screen.h"
#include "rec/variety.h"

using namespace document;

namespace lotbook
{

namespace rl = rec::lot;
using P = Prompts;

// Gives a slot only its Find half and leaves the other at As::nothing, unlike days below, which
// pairs a way to find with As::text. Rows with Find::own carry 0 for the field, since search_own
// tells those apart by prompt number; the Find::own_decimals rows need the real field, because
// search_own reads it from slot.at.
static constexpr Slot shown_as(Find find, int at) { return {As::nothing, find, at}; }
static constexpr Slot text(int field) { return slots::text(field); }
static constexpr Slot numbers(int field) { return slots::numbers(field); }
// The two halves differ on purpose: the field goes to the screen as plain text but is searched as
// a day.
static constexpr Slot days(int field) { return {As::text, Find::day, field}; }
static constexpr Slot name(u16 relation) { return slots::name(relation); }

// Lists of tests run over neighbouring numbers: TG to GG, TP to UG.
static constexpr Prompt prompts[] = {
    {"NM:9", &P::p_NO, text(rl::number)},
    {"IN:10", &P::p_IN, shown_as(Find::item, rl::variety)},
    {"OH:24", &P::p_OH, slots::once(shown_as(Find::own, 0))},
    {"UM:25", &P::p_UM, shown_as(Find::own, 0)},
    {"MD", &P::p_MD},
    {"HP:27", &P::p_HP, shown_as(Find::text, rl::package)},
    {"OQ", &P::p_OQ, slots::once()},
    {"SC:33", &P::p_SC, slots::once(shown_as(Find::own, 0))},
    {"QD:122", &P::p_QD, slots::once(shown_as(Find::text, rl::sub_package))},
    {"LQ:123", &P::p_LQ, slots::once(shown_as(Find::number, rl::sub_quantity))},
    {"PV", &P::p_PV, slots::once()},
    {"PP", &P::p_PP, shown_as(Find::number, rl::pls)},
    {"EX", &P::p_EX, slots::once()},
    {"CM", &P::p_CM, slots::once()},
    {"GERM?", &P::p_GERM},
    {"FL:55", &P::p_FL, slots::status()},
    {"WA:58", &P::p_WA, text(rl::warehouse)},
    {"LS", text(rl::place)},

    {"PR:81", &P::p_PR, shown_as(Find::number, rl::cost_0)},
    {"CN:83", &P::p_CN, shown_as(Find::number, rl::cost_1)},
    {"FI:87", &P::p_FI, shown_as(Find::number, rl::cost_2)},
    {"MI:89", &P::p_MI, shown_as(Find::number, rl::cost_3)},
    {"DI:99", &P::p_DI, shown_as(Find::number, rl::cost_4)},
    {"OV:101", &P::p_OV, shown_as(Find::number, rl::cost_5)},
    {"TT", &P::p_TT, shown_as(Find::number, rl::cost_6)},
    {"RO", &P::p_RO, shown_as(Find::number, rl::cost_7)},
    {"TE", &P::p_TE, shown_as(Find::number, rl::cost_8)},
    {"PK", &P::p_PK, shown_as(Find::number, rl::cost_9)},
    {"HA", &P::p_HA, shown_as(Find::number, rl::cost_10)},
    {"MC", &P::p_MC, shown_as(Find::number, rl::cost_11)},
    {"AC:108", &P::p_AC, shown_as(Find::number, rl::other_costs)},
    {"AD:110", &P::p_AD, text(rl::other_cost_texts)},
    {"MA", &P::p_MA},
    {"UC:113", &P::p_UC, shown_as(Find::number, rl::unit_cost)},
    {"CU:115", &P::p_CU, text(rl::cost_basis)},

    {"MS:12", &P::p_MS, slots::own()},
    {"OL:44", &P::p_OL, slots::own()},
    {"MPL", &P::p_MPL},
    {"FPL", &P::p_FPL},
    {"MOL", &P::p_MOL},
    {"BRL", &P::p_BRL, slots::once()},
    {"SO:19", &P::p_SO, name(rl::source)},
    {"GW:14", &P::p_GW, name(rl::grower)},
    {"OW:21", &P::p_OW, name(rl::owner)},
    {"LO:47", &P::p_LO, name(rl::location)},
    {"C3", &P::p_C3, name(rl::t_c3)},
    {"G1+5", &P::p_G1},
    {"G2+5", &P::p_G2},
    {"G3+5", &P::p_G3},
    {"CS:68", &P::p_CS, slots::once(shown_as(Find::documents, rl::committing))},
    {"CA", &P::p_CA, slots::once()},
    {"CQ", &P::p_CQ, slots::once()},
    {"GCT", &P::p_GCT, slots::once()},
    {"FC", &P::p_FC, text(rl::t_fc)},
    {"DR", &P::p_DR, slots::once(text(rl::history_date))},
    {"RE:63", &P::p_RE, slots::once(shown_as(Find::documents, rl::history))},

    {"SP:76", &P::p_SP, numbers(rl::price)},
    {"PM:73", &P::p_PM, numbers(rl::price_percent)},
    {"PL:74", &P::p_PL, text(rl::price_level)},
    {"LV:75", &P::p_LV, text(rl::price_check)},
    {"UP:78", &P::p_UP, text(rl::price_unit)},
    {"QB:79", &P::p_QB, numbers(rl::price_break)},
    {"DC:202", &P::p_DC, slots::once(days(rl::t_dc))},
    {"PC", &P::p_PC, slots::once(numbers(rl::t_pc))},
    {"CC", &P::p_CC, slots::once(numbers(rl::t_cc))},
    {"VA", &P::p_VA, slots::once()},

    {"TG", &P::p_TG},
    {"TN", &P::p_TN, text(rl::germ_test)},
    {"DT:135", &P::p_GD, days(rl::germ_date)},
    {"PE:128", &P::p_PE, shown_as(Find::own_decimals, rl::germination)},
    {"HS:130", &P::p_HS, shown_as(Find::own_decimals, rl::hard_seed)},
    {"24", &P::p_24, shown_as(Find::own_decimals, rl::germ_24)},
    {"CG", &P::p_CG, shown_as(Find::own_decimals, rl::germ_cg)},
    {"HG", &P::p_HG, shown_as(Find::own_decimals, rl::germ_hg)},
    {"SG", &P::p_SG, slots::quantities(rl::germ_sg)},
    {"DG", &P::p_DG, slots::quantities(rl::germ_dg)},
    {"NT:136", days(rl::t_nt)},
    {"LT:145", text(rl::t_lt)},
    {"VI:138", text(rl::t_vi)},
    {"SN:147", text(rl::t_sn)},
    {"BI:148", text(rl::t_bi)},
    {"QT:139", text(rl::t_qt)},
    {"TQ", text(rl::cleanout)},
    {"GO", text(rl::t_go)},
    {"MO", text(rl::t_mo)},
    {"PT", text(rl::t_pt)},
    {"OI", text(rl::t_oi)},
    {"GC", text(rl::t_gc)},
    {"GG", &P::p_GG, text(rl::germ_pdf)},
    {"TP", &P::p_TP, slots::once()},
    {"PS", &P::p_PS, text(rl::purity_test)},
    {"PD:155", &P::p_PD, days(rl::purity_date)},
    {"PU:156", &P::p_PU, numbers(rl::purity)},
    {"PH", &P::p_PH, text(rl::t_ph)},
    {"OC:158", &P::p_OC, numbers(rl::other_crop)},
    {"IR:159", &P::p_IR, numbers(rl::inert)},
    {"WS:160", &P::p_WS, numbers(rl::weed_seed)},
    {"C", &P::p_C, numbers(rl::component)},
    {"MT:164", text(rl::notes)},
    {"AP:165", text(rl::t_ap)},
    {"DP:166", text(rl::t_dp)},
    {"OT:167", text(rl::t_ot)},
    {"TC", text(rl::t_tc)},
    {"EL", text(rl::t_el)},
    {"OP", text(rl::t_op)},
    {"UL", text(rl::t_ul)},
    {"UG", &P::p_UG, text(rl::purity_pdf)},
    {"ON", &P::p_ON},
    {"OS", &P::p_OS},
    {"IS", &P::p_IS},
    {"IP", &P::p_IP},
    {"CW", &P::p_CW},
    {"CP", &P::p_CP},
    {"WN", &P::p_WN},
    {"WP", &P::p_WP},
    {"SW", &P::p_SW},
    {"PW", &P::p_PW},
    {"PG", &P::p_PG},
    {"RD", &P::p_RD},
    {"RP", &P::p_RP},
    {"ONM:208", &P::p_ONM, text(rl::d_on)},
    {"OSM:209", &P::p_OSM, text(rl::d_os)},
    {"ISM:212", &P::p_ISM, text(rl::d_is)},
    {"IPM:213", &P::p_IPM, text(rl::d_ip)},
    {"CWM:216", &P::p_CWM, text(rl::d_cw)},
    {"CPM:217", &P::p_CPM, text(rl::d_cp)},
    {"WNM:220", &P::p_WNM, text(rl::d_wn)},
    {"WPM:221", &P::p_WPM, text(rl::d_wp)},
    {"SWM:222", &P::p_SWM, text(rl::d_sw)},
    {"PWM:223", &P::p_PWM, text(rl::d_pw)},
    {"PGM", &P::p_PGM, text(rl::d_pg)},
    {"RDM", &P::p_RDM, text(rl::d_rd)},
    {"RPM", &P::p_RPM, text(rl::d_rp)},
    {"MN:233", text(rl::t_mn)},
    {"MP:234", &P::p_MP, numbers(rl::mix_purity)},
    {"MG:235", &P::p_MG, numbers(rl::mix_germination)},

    {"CO:56", &P::p_CO, text(rl::comments)},
    {"BC:303", &P::p_BC},
    {"CT:43", &P::p_CT, text(rl::coating_code)},
    {"CZ:42", &P::p_CZ, text(rl::coating)},
    {"TR:37", &P::p_TR, text(rl::treatment)},
    {"CE", &P::p_CE, text(rl::certificate)},
    {"UA:31", &P::p_UA, text(rl::t_ua)},
    {"UB:32", &P::p_UB, text(rl::t_ub)},
    {"PO", &P::p_PO, text(rl::t_po)},
    {"AI:59", text(rl::t_ai)},
    {"SH:60", text(rl::t_sh)},
    {"BN:61", text(rl::t_bn)},
    {"SL:16", text(rl::t_sl)},
    {"OR:17", text(rl::t_or)},
    {"T1:38", text(rl::t_t1)},
    {"ML:45", text(rl::t_ml)},
    {"RS:35", text(rl::t_rs)},
    {"BS:36", text(rl::size)},
    {"OD", text(rl::t_od)},
    {"BR", text(rl::t_br)},
    {"CF", text(rl::t_cf)},
    {"DF", text(rl::t_df)},
    {"IV", text(rl::t_iv)},
    {"PY", text(rl::t_py)},
    {"ED", text(rl::t_ed)},
    {"TD", text(rl::t_td)},
    {"PA", text(rl::t_pa)},
    {"BL", text(rl::t_bl)},
    {"SA", text(rl::t_sa)},
    {"EA", text(rl::t_ea)},
    {"HT", text(rl::t_ht)},
    {"AV", text(rl::t_av)},
    {"GU", text(rl::t_gu)},
    {"AS", text(rl::t_as)},
    {"BG", text(rl::t_bg)},
    {"MM", text(rl::t_mm)},
    {"DM", text(rl::t_dm)},
    {"GEN", text(rl::t_gen)},
    {"FD", text(rl::t_fd)},
    {"FM", text(rl::t_fm)},
    {"FND", text(rl::t_fnd)},
    {"PRI", text(rl::priming)},
    {"WM", &P::p_WM, text(rl::t_wm)},
    {"BLR", &P::p_BLR, text(rl::t_blr)},
    {"PSE", &P::p_PSE, text(rl::t_pse)},
    {"EC", &P::p_EC, text(rl::t_ec)},
    {"SAL", &P::p_SAL, text(rl::t_sal)},
    {"GP", &P::p_GP, text(rl::photos)},
    {"#", &P::p_POUND},
    {"X1", &P::p_X1},
    {"X2", &P::p_X2},
    {"X3", &P::p_X3},
};
PROMPTS(prompts)

static constexpr Kind lots = {
    .screen = "LOT",
    .file_name = "LOT",
    .title = "Lot",
    .menu_title = "Lot",
    .number_word = "lot",
    .taken_word = "Lot",
    .print_kind = 4,
    .right = rights::parts,
    .file = &GBL::lotfile,
    .index = &GBL::lotix1,
    .number = rl::number,
    .number_length = 40,
    .status = {.codes = rl::codes},
    .in_company_money = true,
    .user = rl::user,
    .taken = Taken::quietly,
    .background = sizeof(LotbookStatic),
};

Lot::Lot(PWS* p) : On(lots, p) {}

// Builds a second Lot on another block, so that one lot can be held beside the one on the screen.
// The cast is unchecked: the copy must really be a LotbookStatic. Only its address is kept, so it
// has to live as long as the Lot returned here.
std::unique_ptr<Kept> Lot::over(PWS* own, kept_static& copy) const
{
    // Set before the Lot is made, so that the new Lot starts from a PWS that already leads to the
    // copy.
    own->Lotbook = static_cast<LotbookStatic*>(&copy);
    return std::make_unique<Lot>(own);
}

// ---- Start

static Settings settings_of(MMD* company)
{
    // True when the first character of the preference is one of those in the second text. The test
    // for an empty value has to come first: strchr also finds the closing zero of a text, so an
    // unset preference would otherwise count as a yes.
    const auto begins = [company](const char* key, const char* with) {
        uchar value[100];
        return (get_pref(company, -1, key, value)[0] && strchr(with, value[0]) != nullptr);
    };
    // All starts as zero. That is what leaves tells_same_numbers off when neither of its keys is
    // set, and places empty for a user who isn't limited.
    Settings s{};
    s.counts_grams = begins("SC_IS_GR_K", "Y");
    // The middle one is turned round: the category is shown unless the preference begins with N or
    // n, so leaving it unset shows it. The other two are off until somebody says yes.
    s.naming = {begins("VARIETYFIRST", "Yy"), !begins("SHOWCATEGORY", "Nn"), begins("CATEGORYLAST", "Yy")};
    s.hides_dormant = begins("NEVERSHOWDORMANT", "Yy");
    s.warns = begins("LOTWARNINGS", "Yy");
    s.averages = begins("AVERAGETESTS", "Yy");
    uchar value[300];
    // One question under two spellings, asked without a company. The first key that has a value
    // decides, even with a no: "N" under the first and "Y" under the second gives false. Only a
    // capital Y is a yes.
    for (const char* const key : {"CHECK_FOR_DUP_LOTS", "CHECKFORDUPLOTS"})
        if (get_pref(nullptr, -1, key, value)[0]) {
            s.tells_same_numbers = value[0] == 'Y';
            break;
        }
    constexpr Right everything_of_seed{8, 0};
    // Only a user with the limited right gets a list of places, cut to 199 characters; for others
    // it stays empty.
    if (holds(everything_of_seed, RIGHT_LIMITED)) cpn(get_pref(company, -1, "LIMITLOCATION", value), s.places, 199);
    // Both separators are accepted in the preference, but one is left afterwards: "A;B" becomes
    // "A,B". The whole array is gone through, which changes nothing in an empty one.
    std::replace(std::begin(s.places), std::end(s.places), uchar(';'), uchar(','));
    return s;
}

// What a thousand seeds weigh is typed with four decimals.
static void count_in_grams(PWS* pws, u16 prompt_number)
{
    // Picture and action have to agree on the four decimals, and both are changed in the screen
    // document before pokescreenarrays is handed that document.
    fdput(pws->screenMMD, rec::screen::picture, prompt_number, ">###|,###|,###.####");
    fdput(pws->screenMMD, rec::screen::action, prompt_number, std::to_string(PA_NUMBER | PA_DECIMALS_4).c_str());
    const AtPrompt at(pws, prompt_number, 1);
    pokescreenarrays(pws->screenMMD);
}

// "ALF100.A9" was typed there, and there is no such lot yet.
static DMA variety_typed(u16 dbcur, const PWS* opener)
{
    // Without an opener this is an empty text, which has no point in it, so the answer is 0 and no
    // variety is looked for.
    const std::string typed(opener ? ctext(opener->G_kout).line() : std::string_view());
    const size_t point = typed.find('.');
    // Only what stands before the first point is looked up: "ALF100.A9" asks for "ALF100". A
    // number without a point names no variety and gives 0.
    return point == typed.npos ? 0 : find_text(dbcur, gbl->invix1[dbcur], typed.substr(0, point).c_str());
}

// Starts the screen in a fixed order: the block, the user's right, the prompt numbers, the
// settings, then begin. Only a lot that isn't on file goes on to be filled in beforehand, from
// what the opening screen and Seedfind hand over.
void ini()
{
    PWS* const pws = krt_pws();
    LotbookStatic& b = block_in(pws, &PWS::Lotbook, "9.0(A)", "LOTBOOK");
    const uchar* const name = get_screen_name(0);
    // Any other screen leaves here with its block in place and nothing else done.
    if (cmpb(name, "LOT") != 0 && cmpb(name, "QUALITY") != 0) return;
    const PWS* const parent = pws->parentPWS;
    const DMA handed = parent ? parent->G_SuperEditDMA.load() : 0;
    if (!start(pws, b, lots.right)) return;
    Lot m(pws);
    // Has to come before the lines that use b.pmt, such as count_in_grams, which needs the number
    // of the SC prompt.
    map_prompts(m, prompts);
    // The table leads "NM" to p_NO and "DT" to p_GD, so none of its rows fills these two members.
    b.pmt.p_DT = b.pmt.p_NM = 1;  // a lot has neither a day nor a party of its own
    b.settings = settings_of(b.company_defaults);
    if (b.settings.counts_grams) count_in_grams(pws, b.pmt.p_SC);
    begin(m);
    pws->DatePrompt = b.pmt.p_DATE;
    // A lot on file keeps what it says; everything below is for an empty one.
    if (b.record) return;
    std::string number;
    SeedLike made_of{};
    if (pws->Seedfind) {
        number = pws->Seedfind->new_lot;
        // The number and the seed it is made of are taken out of Seedfind as they are read, so the
        // next empty lot begun from there doesn't get them again.
        pws->Seedfind->new_lot[0] = 0;
        made_of = std::exchange(pws->Seedfind->made_of, {});
    }
    // A variety handed over goes before one named in the typed text, and it is used even when no
    // number came with it. With neither a variety nor a number, the lot starts blank but for what
    // propose adds.
    if (handed)
        m.begin_with(handed, number.c_str());
    else if (!number.empty())
        m.begin_with(variety_typed(m.dbcur, parent), number.c_str());
    // Without a Seedfind this is all zero and empty, and propose then sets nothing.
    m.propose(made_of);
}

// Fills an empty lot from the variety and number handed to it, either of which may be missing. The
// variety may be an alias: the lot is put under its master, as enter_variety does.
void Lot::begin_with(DMA handed, ctext number)
{
    const Record variety(handed ? rcredf(dbcur, seed::master_of(dbcur, handed), gbl->invfile[dbcur]) : nullptr);
    if (variety) take_variety(variety);
    // With a variety alone the lot isn't marked as changed, and is_coming stays as it was.
    if (!*number) return;
    set(p_.p_NO, number);
    // Marks the number as if the user had typed it. That alone doesn't make opens_another ask
    // before leaving, because it takes the number and the variety out of what counts as work.
    own_.typed_on.set(p_.p_NO);
    own_.changed = 1;
    constexpr u16 parent = 0xFFFF;
    // Is set only for a lot that was handed a number; put_defaults clears it again for the next
    // empty one.
    own_.is_coming = IsScreenName(parent, "PI") || IsScreenName(parent, "RECEIVER");
}

// A customer's seed stays his when it is cleaned, and what was rejected isn't for sale in new bags.
void Lot::propose(const SeedLike& seed)
{
    // The name is read only when there is a link and the screen has the prompt; a link whose name
    // is no longer on file is passed over.
    for (const auto& [column, link] : {std::pair{p_.p_SO, seed.source}, {p_.p_OW, seed.owner}, {p_.p_GW, seed.grower}})
        if (const Record name(link && on_screen(column) ? rcredf(dbcur, link, gbl->namefile[dbcur]) : nullptr); name) {
            // The full name goes to the prompt numbered one higher, so the two must stay
            // neighbours on the screen.
            set_name(column, 1, name);
            set(u16(column + 1), fdget(name, rec::name::full_name, 1));
        }
    // Empty texts are skipped, so a proposal never blanks what already stands there.
    for (const auto& [column, text] : {std::pair{p_.p_FL, seed.codes}, {p_.p_TR, seed.treatment}})
        if (*text && on_screen(column)) set(column, text);
}

// ---- An empty one

void Lot::put_defaults()
{
    own_.bad_variety = own_.bad_contract = 0;
    own_.purity_line = 1;
    own_.comments_from = own_.is_coming = 0;
    // Pounds without a package hold only until a variety is taken: take_variety sets the unit and
    // bags and then calls note_unit.
    own_.unit = 'L';
    own_.package[0] = 0;
    std::fill(std::begin(own_.of_master), std::end(own_.of_master), 0);
    photos().forget();
}

// Brings back from a kept lot only these four: the purity line, the unit, the package and what is
// noted of the master. Flags such as bad_variety and is_coming aren't carried over. The kept one
// must be a Lot, as over makes it, since the cast doesn't check.
void Lot::recall(const Kept& typed)
{
    const LotbookStatic& was = static_cast<const Lot&>(typed).own_;
    own_.purity_line = was.purity_line;
    own_.unit = was.unit;
    std::ranges::copy(was.package, own_.package);
    std::ranges::copy(was.of_master, own_.of_master);
}

// ---- In lists and searches

PickList Lot::make_list() const
{
    // list_row has to give its cells in this same order, three to a row.
    return PickList(pws, {{"Number", COL_TEXT, 150}, {"Inventory", COL_TEXT, 370}, {"On Hand", COL_MONEY, 160}}, 18);
}

void Lot::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const lot = filed.document;
    const Record variety = linked(dbcur, lot, rl::variety);
    // A lot whose variety can't be read still gets its row, with this cell left empty.
    const std::string about =
        variety ? text_in(variety, rec::variety::number) + "-" + seed::described(own_.settings.naming, variety) : "";
    const i64 on_hand = fixget<i64>(lot, rl::on_hand);
    // Two bytes, both zero: the unit is a single letter, and the second byte ends the text.
    uchar unit[2] = {};
    cvtuom(fixget<u16>(lot, rl::unit), unit);
    uchar quantity[100];
    // The first value is the colour mark, red for less than nothing on hand and empty otherwise;
    // the amount and the unit letter follow in the order of the picture.
    using_(99, "~###,###,###,###^#### !", quantity, on_hand < 0 ? "{{c=_red}}" : "", std::to_string(on_hand).c_str(),
           unit, nullptr);
    list.add(address, {fdget(lot, rl::number, 1), about.substr(0, 199).c_str(), rmvled(quantity)});
}

// Read from the screen, from the prompt after the variety that take_variety fills, and not from
// the record.
std::string Lot::described_by() const { return std::string(ctext(text_of(u16(p_.p_IN + 1))).line()); }

// The same number stands under several varieties, one behind the other.
std::string Lot::place_in_index() const
{
    // The filed variety goes first: while another one is typed but not yet filed, the index still
    // has the lot under the old one.
    const DMA of = own_.record ? rlget(own_.record, rl::variety, 1) : variety();
    // The raw bytes of the address follow the number, as the index has the variety for its second
    // column. Two lots "N5" under different varieties thus differ only in this tail, and the place
    // is that of the right one.
    return Kept::place_in_index() + std::string(reinterpret_cast<const char*>(&of), sizeof of);
}

// Tests a filed lot against the search key for prompts whose value has to be worked out or read in
// a form of its own. It reads the filed document and not the screen.
i32 Lot::search_own(const Filed& filed, u16 prompt_number)
{
    MMD* const lot = filed.document;
    KeyTest key(own_.sr, dbcur);
    const auto text = [&](const std::string& value) {
        return key.text(reinterpret_cast<const uchar*>(value.c_str()), 1);
    };
    // A related lot is compared by its own number, without the variety before it. Where there is
    // no such lot the key is tested against an empty text.
    const auto number_of = [&](u16 relation) {
        const Record other = linked(dbcur, lot, relation);
        return other ? text_in(other, rl::number) : "";
    };
    if (prompt_number == p_.p_MS) return text(number_of(rl::master));
    if (prompt_number == p_.p_OL) return text(number_of(rl::other_lot));
    if (prompt_number == p_.p_OH) return key.number(fixget<i64>(lot, rl::on_hand));
    if (prompt_number == p_.p_SC) return key.number(fixget<u32>(lot, rl::seed_count));
    if (prompt_number == p_.p_UM) {
        uchar unit[2] = {};
        cvtuom(fixget<u16>(lot, rl::unit), unit);
        return key.text(unit, 1);
    }
    // What is left are rows of the prompt table whose field holds decimals, such as PE or HS. A
    // lot may have several tests, one to a line, and one that fits is enough: with 85 and 92 on
    // file, either may answer the key.
    for (const Mapped& row : std::span(own_.rows, own_.row_count))
        if (row.prompt == prompt_number)
            return KeyTest::any_of(fdlin(lot, row.slot.at),
                                   [&](u16 line) { return key.decimals(decimal(fdget(lot, row.slot.at, line), 2)); });
    // A prompt with neither a case above nor a row in the table gets this answer whatever the key
    // holds.
    return 1;
}

}  // namespace lotbook
