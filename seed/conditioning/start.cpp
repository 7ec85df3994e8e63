// The three screens of the plant: which records each of them shows, and an empty one.
#include "conditioning.h"
#include "../../document/history.h"
#include "../../document/proposals.h"
#include "../../trade/seed/varieties.h"
#include "places.h"
#include "rec/company.h"

namespace conditioning
{

using namespace document;
using namespace slots;
namespace pr = rec::process;

static constexpr Prompt prompts[] = {
    {"PN:9", &Prompts::p_NO, text(pr::number)},
    {"DA:10", &Prompts::p_DT, day(pr::date)},
    {"PR:11", &Prompts::p_PR, codes(pr::codes)},
    {"DE:13", &Prompts::p_DE, text(pr::description)},
    {"DO:15?", &Prompts::p_DO, text(pr::t_do)},
    {"SD:16?", &Prompts::p_SD, once(day(pr::t_sd))},
    {"FD:17?", &Prompts::p_FD, once(day(pr::t_fd))},
    {"FL:34", &Prompts::p_FL, status()},
    {"TC:36?", &Prompts::p_TC, own()},
    {"NA", &Prompts::p_NM, entry_name()},
    {"#", &Prompts::p_POUND},
    {"BV", &Prompts::p_BV},
    {"CO:118", &Prompts::p_CO, text(pr::comments)},
    // What goes in
    {"IF:68+1", &Prompts::p_IF, slots::seed(pr::in_variety, pr::in_lot)},
    {"U1:70", &Prompts::p_U1, text(pr::in_unit)},
    {"QF:71", &Prompts::p_QF, prices(pr::in_quantity)},
    {"FH:72", &Prompts::p_FH, {As::nothing, Find::text, pr::in_package}},
    {"FLO", &Prompts::p_FLO},
    {"AF:74", &Prompts::p_AF, prices(pr::in_cost)},
    {"XF", &Prompts::p_XF},
    {"G1:78+5", &Prompts::p_G1, account_columns(pr::in_offset, pr::in_offset + 5)},
    {"G2:84+5", &Prompts::p_G2, account_columns(pr::in_inventory, pr::in_inventory + 5)},
    {"CF:90", &Prompts::p_CF, codes(pr::in_codes)},
    // What comes out
    {"IT:92+1", &Prompts::p_IT, slots::seed(pr::out_variety, pr::out_lot)},
    {"U2:94", &Prompts::p_U2, text(pr::out_unit)},
    {"QT:95", &Prompts::p_QT, prices(pr::out_quantity)},
    {"TH:96", &Prompts::p_TH, {As::nothing, Find::text, pr::out_package}},
    {"TLO", &Prompts::p_TLO},
    {"AT:98", &Prompts::p_AT, prices(pr::out_cost)},
    {"XT", &Prompts::p_XT},
    {"G3:102+5", &Prompts::p_G3, account_columns(pr::out_inventory, pr::out_inventory + 5)},
    {"G4:108+5", &Prompts::p_G4, account_columns(pr::out_offset, pr::out_offset + 5)},
    {"CT:114", &Prompts::p_CT, codes(pr::out_codes)},
    {"GC:115", &Prompts::p_GC, once({As::nothing, Find::documents, pr::contract})},
    // Growers of the contract
    {"PA?", &Prompts::p_PA},
    {"MF?", &Prompts::p_MF},
    {"GL?", &Prompts::p_GL},
    {"DF?", &Prompts::p_DF},
    {"MP?", &Prompts::p_MP},
    {"GN?", &Prompts::p_GN},
    {"IP?", &Prompts::p_IP, numbers(pr::grower_price)},
    // Loads
    {"WT:170?", &Prompts::p_WT, text(pr::t_wt)},
    {"GW:174?", &Prompts::p_GW, own()},
    {"TW:175?", &Prompts::p_TW, own()},
    {"NW?", &Prompts::p_NW},
    {"GT?", &Prompts::p_GT},
    {"TT?", &Prompts::p_TT},
    {"NT?", &Prompts::p_NT},
    {"DK:177?", &Prompts::p_DK, quantities(pr::dockage)},
    {"MO:178?", &Prompts::p_MO, quantities(pr::moisture)},
    {"LD?", &Prompts::p_LD, once(text(pr::load_date))},
    {"BI?", &Prompts::p_BI, text(pr::pallet)},
    {"CA?", &Prompts::p_CA, once_a_line(secret(pr::came_as))},
    {"PL?", &Prompts::p_PL, text(pr::place)},
    {"PE?", &Prompts::p_PE},
    {"CP?", &Prompts::p_CP},
    // Cleaning
    {"TI?", &Prompts::p_TI, numbers(pr::total_in)},
    {"CL?", &Prompts::p_CL},
    {"DI?", &Prompts::p_DI, numbers(pr::difference)},
    {"SC?", &Prompts::p_SC, numbers(pr::screenings)},
    {"CD?", &Prompts::p_CD, text(pr::charge_code)},
    {"CW?", &Prompts::p_CW, numbers(pr::charge_pounds)},
    {"RA?", &Prompts::p_RA, numbers(pr::charge_rate)},
    {"CC?", &Prompts::p_CC, numbers(pr::charge)},
    {"TG?", &Prompts::p_TG},
    {"DR?", &Prompts::p_DR},
    {"CR?", &Prompts::p_CR},
    // Hours
    {"STM?", &Prompts::p_STM, text(pr::start_time)},
    {"ETM?", &Prompts::p_ETM, text(pr::end_time)},
    {"DN?", &Prompts::p_DN, text(pr::deduction)},
    {"ELT?", &Prompts::p_ELT},
    {"TTW?", &Prompts::p_TTW},
    {"PM?", &Prompts::p_PM},
    {"WH1?", &Prompts::p_WH1, text(pr::t_wh1)},
    {"LH?", &Prompts::p_LH, text(pr::hours)},
    {"TL?", &Prompts::p_TL, text(pr::hour_labels)},
    {"TMH?", &Prompts::p_TMH},
    {"CS1?", text(pr::t_cs1)},
    {"CS2?", &Prompts::p_CS2, text(pr::t_cs2)},
    // Further words
    {"TN?", &Prompts::p_TN, {As::nothing, Find::text, pr::templates}},
    {"TY?", &Prompts::p_TY, text(pr::type)},
    {"ST?", &Prompts::p_ST, name(pr::t_st)},
    {"SO?", &Prompts::p_SO, text(pr::sales_order)},
    {"SH?", &Prompts::p_SH, text(pr::t_sh)},
    {"DT?", &Prompts::p_DT2},
    {"PFD?", &Prompts::p_PFD, day(pr::t_pfd)},
    {"T1?", &Prompts::p_T1},
    {"GM?", &Prompts::p_GM},
    {"OP?", &Prompts::p_OP},
    {"QTO?", &Prompts::p_QTO, text(pr::t_qto)},
    {"QTB?", &Prompts::p_QTB, text(pr::t_qtb)},
    {"WH2?", &Prompts::p_WH2, text(pr::t_wh2)},
    {"PC?", text(pr::t_pc)},
    {"BX?", text(pr::t_bx)},
    {"WE?", text(pr::t_we)},
    {"OS?", text(pr::t_os)},
    {"PU?", text(pr::t_pu)},
    {"GE?", text(pr::t_ge)},
    {"SZ?", &Prompts::p_SZ, text(pr::t_sz)},
    {"TR?", &Prompts::p_TR, text(pr::t_tr)},
    {"CU?", text(pr::t_cu)},
    {"PT?", text(pr::t_pt)},
    {"PQ?", text(pr::t_pq)},
    {"DG?", text(pr::t_dg)},
    {"SI?", text(pr::t_si)},
    {"BW?", text(pr::t_bw)},
    {"AC?", text(pr::t_ac)},
    {"CH?", text(pr::t_ch)},
    {"SW?", text(pr::t_sw)},
    {"HM?", text(pr::t_hm)},
    {"FU?", text(pr::t_fu)},
    {"WD?", text(pr::t_wd)},
    {"NP?", text(pr::t_np)},
    {"RD?", text(pr::t_rd)},
    {"BT?", text(pr::t_bt)},
    {"BS?", text(pr::t_bs)},
    {"BL?", text(pr::t_bl)},
    {"SE?", text(pr::t_se)},
    {"SR?", text(pr::t_sr)},
    {"SV?", text(pr::t_sv)},
    {"CCD?", &Prompts::p_CCD, text(pr::t_ccd)},
    {"FI?", text(pr::t_fi)},
    {"PRI?", &Prompts::p_PRI, text(pr::t_pri)},
    {"TES?", text(pr::t_tes)},
};
PROMPTS(prompts)

const Side in = {&Prompts::p_IF, &Prompts::p_QF, &Prompts::p_U1, &Prompts::p_FH, &Prompts::p_FLO,
                 &Prompts::p_AF, &Prompts::p_XF, &Prompts::p_CF, &Prompts::p_G2, &Prompts::p_G1};
const Side out = {&Prompts::p_IT, &Prompts::p_QT, &Prompts::p_U2, &Prompts::p_TH, &Prompts::p_TLO,
                  &Prompts::p_AT, &Prompts::p_XT, &Prompts::p_CT, &Prompts::p_G3, &Prompts::p_G4};

// ---- Screens

static constexpr Kind kind_of(const char* screen, const char* title, const char* word)
{
    return {.screen = screen,
            .file_name = "PROCESS",
            .title = title,
            .menu_title = title,
            .number_word = word,
            .right = rights::processing,
            .end_right = RIGHT_VOID | RIGHT_DELETE_POSTED,
            .file = &GBL::procfile,
            .index = &GBL::procix1,
            .number = pr::number,
            .status = {pr::status},
            .date = pr::date,
            .in_company_money = true,
            .background = sizeof(ConditioningStatic),
            .entry_kind = TJ_JOURNAL};
}
static constexpr Kind kinds[] = {
    // in the order of Plant
    kind_of("PROCESS", "Process", "process"),
    kind_of("RECEIVER", "Receiver", "receiver"),
    kind_of("COMPOSE", "Composition", "process"),
};

static const Kind* kind_on(const PWS* pws)
{
    const auto is_here = [pws](const Kind& kind) { return cmpb(krt_screen_name(pws->ScreenName), kind.screen) == 0; };
    const auto* const found = std::ranges::find_if(kinds, is_here);
    return found == std::end(kinds) ? nullptr : found;
}

Process::Process(PWS* p) : On(*(kind_on(p) ? kind_on(p) : kinds), p) {}

bool Process::is_on(Plant screen) const { return kind.screen == kinds[size_t(screen)].screen; }

std::unique_ptr<Kept> Process::over(PWS* worker, kept_static& copy) const
{
    worker->Conditioning = static_cast<ConditioningStatic*>(&copy);
    return std::make_unique<Process>(worker);
}

Counter Process::counter() const
{
    if (is_on(Plant::receiver)) return {{"receiver", "pn"}, {"process", "pn"}, {"ic", "no"}, {"gj", "no"}};
    return {{"process", "pn"}, {"ic", "no"}, {"gj", "no"}};
}

void ini()
{
    PWS* const pws = krt_pws();
    ConditioningStatic& b = block_in(pws, &PWS::Conditioning, "9.0(A)", "CONDITIONING");
    const Kind* const kind = kind_on(pws);
    if (!kind || !start_posted(pws, b, kind->right)) return;
    Process m(pws);
    map_prompts(m, prompts);
    const auto setting = [&b](const char* key) {
        uchar value[200] = "";
        get_pref(b.company_defaults, -1, key, value);
        return std::string(ctext(value).whole());
    };
    const auto is_yes = [](const std::string& value) { return value.starts_with('Y') || value.starts_with('y'); };
    const auto account = [&b](const char* key) { return account_set_by(b.company_defaults, {key}); };
    b.stock = company_account(b.company_defaults, rec::company::l_inventory);
    b.offset = company_account(b.company_defaults, rec::company::l_clearing);
    b.breeding = account("PDGL");
    b.coating = account("COATGL");
    b.in_dirt = account("INDIRTGL");
    b.relocating = account("RELOCATEGL");
    b.reserve = account("RESERVEFORGROWERPAYABLES");
    b.sees_hidden = holds(kind->right, RIGHT_FULL);
    b.lets_quantity_open = is_yes(setting("PROCESSNOTOQTY"));
    b.receivers_have_costs = is_yes(setting("RECEIVERHASCOSTS"));
    b.has_standard_costs = is_yes(setting("STANDARD COST"));
    const std::string docks = setting("DOCKEXCESSMOISTURE");
    b.docks_moisture = !docks.starts_with('N') && !docks.starts_with('n');
    b.places[0] = 0;
    if (holds(kind->right, RIGHT_LIMITED)) {
        std::string places = setting("LIMITLOCATION");
        std::ranges::replace(places, ';', ',');
        cpn(places.c_str(), b.places, sizeof b.places - 1);
    }
    keep_types(pws, b.pmt.p_TY, b.types);
    set_howpak_prompts(m.dbcur, pws, b.pmt.p_FH, b.pmt.p_FLO);
    set_howpak_prompts(m.dbcur, pws, b.pmt.p_TH, b.pmt.p_TLO);
    begin_posted(m);
}

// ---- Which records

Plant home_of(MMD* process)
{
    const Operation operation = Operation::of(process);
    if (operation.blends) return Plant::blend;
    if (fixget<u16>(process, pr::status) & pr::f_receiver) return Plant::receiver;
    return operation.composes ? Plant::compose : Plant::process;
}

bool Process::is_hidden(MMD* process) const
{
    const Operation operation = Operation::of(process);
    if (operation.is_hidden && !own_.sees_hidden) return true;
    const Plant home = home_of(process);
    if (home == Plant::blend) return true;
    return !is_on(home) && !(is_on(Plant::receiver) && operation.receives && operation.in_process);
}

const char* Process::taken_by(ctext number) const
{
    if (const char* const own = Kept::taken_by(number)) return own;
    const DMA other = find_text(dbcur, gbl->gjix1[dbcur], number);
    return other && (!own_.record || other != entries_of(own_.record)) ? kind.taken_word : nullptr;
}

DMA Process::entries_of(MMD* process) const { return rlget(process, pr::gj, 1); }

// Numbers are shared with the general journal, whose documents have screens of their own.
void Process::enter_number()
{
    if (on_screen(p_.p_PA) && take_star(pws)) {
        const std::string chosen = choose_open_receipt();
        if (chosen.empty()) {
            message(MSGF_NOTE, "No open receivers");
            set(p_.p_NO, pws->G_old_kout);
            pws->G_control &= ~GC_CHANGED;
            return go_to(pws, p_.p_NO);
        }
        return go_on_with(chosen);
    }
    wait_for_filing(*this);
    const DMA found = numbered(pws->G_kout);
    const Record filed(found ? rcredf(dbcur, found, file()) : nullptr);
    const auto stays_as_it_was = [this] {
        pws->G_control &= ~GC_CHANGED;
        set(p_.p_NO, pws->G_old_kout);
        go_to(pws, p_.p_NO);
    };
    if (!filed) {
        const DMA other = find_text(dbcur, gbl->gjix1[dbcur], pws->G_kout);
        const Record entry(other ? rcredf(dbcur, other, gbl->gjfile[dbcur]) : nullptr);
        if (!entry) return document::enter_number(*this);  // it may ask for the list
        const bool is_transfer = fixget<u16>(entry, rec::gj::status) & rec::gj::f_transfer;
        message(MSGF_NOTE, is_transfer ? "Use the inventory transfer screen to view  this record"
                                       : "Use the general journal screen to view  this record");
        return stays_as_it_was();
    }
    if (found == own_.address || is_mine(*this, found)) return document::enter_number(*this);
    const Operation its = Operation::of(filed);
    if (its.is_hidden && !own_.sees_hidden) {
        message(MSGF_TIMED, "You are not authorized to view this process record");
        return stays_as_it_was();
    }
    static constexpr const char* screens[] = {"PROCESS", "RECEIVER", "COMPOSE", "BLEND"};
    stays_as_it_was();
    pws->G_SuperEditDMA = found;
    gbl->G_rcusr = HAND_SHOW;
    screen(SCREEN_BY_NAME, 1, 0, screens[size_t(home_of(filed))]);
    pws->G_action = EXIT_NONE;
    pws->G_lastkey = 0;
}

// The next truck of a receipt that is still open.
void Process::go_on_with(const std::string& number)
{
    const DMA found = numbered(number.c_str());
    const bool has_loads = own_.locked || lines(out);  // else only its grower or contract was typed, to find it by
    if (!found || (has_loads && !user_abandons())) return;
    document::open(*this, found);
    if (own_.record) go_to(pws, on_screen(p_.p_GW) ? p_.p_GW : p_.p_IT, u16(lines(out) + 1));
}

// ---- Pages, and what there is of a line's seed

void turn_page() { document::turn_page(4); }
void add_quickly() {}  // screens of old name it

// Its unit, and behind "P" how it is packed.
static void show_seed_on_line(bool with_package)
{
    PWS* const pws = krt_pws();
    const ConditioningStatic* const b = Process::started();
    if (!b) return;
    const bool goes_in = pws->G_prompt == b->pmt.p_IF;
    cpn(text_of(goes_in ? b->pmt.p_U1 : b->pmt.p_U2, pws->G_fldlin), pws->G_arg, 2);
    if (with_package) {
        pws->G_arg[2] = 'P';
        cpn(text_of(goes_in ? b->pmt.p_FH : b->pmt.p_TH, pws->G_fldlin), pws->G_arg + 3, 97);
    }
    showvarietybook();
}
void show_seed() { show_seed_on_line(false); }
void show_packed_seed() { show_seed_on_line(true); }

// ---- In lists

PickList Process::make_list() const
{
    return PickList(pws,
                    {{"Number", COL_ID, 100},
                     {"Date", COL_DATE, 70},
                     {"Description", COL_TEXT, 400},
                     {"Inventory", COL_TEXT, 100},
                     {"Quantity", COL_TEXT, 100}},
                    24);
}

void Process::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const process = filed.document;
    const Record entries(rcred(dbcur, entries_of(process)));
    const std::string number = text_in(process, pr::number);
    const bool is_amiss = entries && !(fixget<u16>(process, pr::status) & pr::f_void) && text_in(entries, 1) != number;
    const Record variety = linked(dbcur, process, pr::out_variety), lot = linked(dbcur, process, pr::out_lot);
    const std::string seed = variety ? text_in(variety, 1) + (lot ? "." + text_in(lot, 1) : "") : "";
    const i64 quantity = s8btd(fdget(process, pr::out_quantity, 1));
    const std::string made =
        quantity ? listed_amount(quantity / 100, "###,###,###,###^##") + " " + text_in(process, pr::out_unit) : "";
    list.add(address, {((is_amiss ? "*" : "") + number).c_str(), short_date(date_of(filed)).c_str(),
                       fdget(process, pr::description, 1), seed.c_str(), made.c_str()});
}

i32 Process::search_own(const Filed& filed, u16 prompt_number)
{
    MMD* const process = filed.document;
    KeyTest key(own_.sr, dbcur);
    if (prompt_number == p_.p_TC) {
        i64 clean = 0;
        for (u16 line = 1; line <= fdlin(process, pr::out_quantity); ++line)
            clean += s8btd(fdget(process, pr::out_quantity, line));
        return key.number(share(clean, 1, 10000));
    }
    const int field = prompt_number == p_.p_GW ? pr::gross : pr::tare;
    return KeyTest::any_of(fdlin(process, field),
                           [&](u16 line) { return key.number(s8btd(fdget(process, field, line)) / 10000); });
}

// ---- An empty one

void Process::propose_days()
{
    for (const u16 proposed :
         {p_.p_DT2, is_on(Plant::compose) ? p_.p_PFD : u16(0), is_on(Plant::compose) ? p_.p_SD : u16(0)})
        if (on_screen(proposed)) set(proposed, own_.dateS);
}

void Process::put_defaults()
{
    own_.answers[0] = 0;
    own_.was_clean = 0;
    std::ranges::fill(own_.weighed, 0);
    if (is_on(Plant::compose)) set(p_.p_PR, "CMP");
    propose_days();
    if (on_screen(p_.p_TG)) propose_charge_accounts();
    part_labels();
    offer_types();
    show_fraction_prompt();
}

std::string Process::described_by() const
{
    return text_in(nullptr, p_.p_DE) + seed::later_documents(dbcur, own_.record);
}

u16 Process::cursor() const { return is_on(Plant::receiver) ? p_.p_NM : Kept::cursor(); }

// What has happened to it stays behind, and so does the contract on which it was received.
void Process::keep_copy()
{
    constexpr u32 advanced = pr::f_closed | pr::f_advanced | pr::f_paid;  // to the growers of the one it was
    const u32 bits = typed_status(*this);
    set(p_.p_FL, flagtb(bits & ~(bits & pr::f_paid ? advanced : pr::f_advanced)));
    propose_days();
    for (u16 line = 1, last = on_screen(p_.p_LD) ? lines(out) : u16(0); line <= last; ++line)
        if (seed_at(out, line).variety) propose(p_.p_LD, line, stodt(dttos(text_of(p_.p_DT))));
    for (u16 line = 1, last = lines(out); line <= last; ++line) begin_load(line);
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = lines(*side); line <= last; ++line) show_cost_of_today(*side, line);
    follow_costs();
    follow_lines();
    // A contract tells who shares it, and a copy begins without one.
    if (!is_on(Plant::receiver) || !on_screen(p_.p_GL) || is_blank(text_of(p_.p_GL))) return;
    for (u16 grower = std::max<u16>(rllin(nullptr, p_.p_NM), 1); grower > 1; --grower)
        for (const u16 column : columns_of_list(p_.p_NM)) remove_line({column, column}, grower);
    for (const u16 told : {p_.p_PA, p_.p_GL, p_.p_MF, p_.p_MP, p_.p_DF, p_.p_GN})
        if (on_screen(told)) set(told, "");
    message(MSGF_TIMED, "Growers are paid by contract: name that of the new load.");
}

}  // namespace conditioning
