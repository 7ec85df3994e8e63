// A production contract: its table of prompts, from the record to the screen and back, and what it does to crops.
#include "cropdeals.h"
#include "../../document/lent.h"
#include "../../trade/goods.h"
#include "../../trade/seed/varieties.h"
#include "rec/crop.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace cropdeals
{

using namespace document;
using namespace slots;
namespace pc = rec::pcontract;
namespace rc = rec::crop;
namespace po = rec::seed_po;

static constexpr Slot linked_records(u16 relation) { return {As::nothing, Find::documents, relation}; }

static constexpr Prompt prompts[] = {
    {"NM:9", &Prompts::p_NO, text(pc::number)},
    {"DA:10", &Prompts::p_DT, day(pc::date)},
    {"VA:11+1", &Prompts::p_VA, {As::nothing, Find::seed, pc::variety}},
    {"GR:13+1", &Prompts::p_NM, {As::nothing, Find::name}},
    {"PU:22", &Prompts::p_PU, text(pc::t_pu)},
    {"WE:23", &Prompts::p_WE, text(pc::t_we)},
    {"OC:24", &Prompts::p_OC, text(pc::t_oc)},
    {"IN:25", &Prompts::p_IN, text(pc::t_in)},
    {"GE:26", &Prompts::p_GE, text(pc::t_ge)},
    {"EN:27", &Prompts::p_EN, text(pc::t_en)},
    {"NS:31", &Prompts::p_NS, count(pc::seasons)},
    {"QN:34", &Prompts::p_QN, quantities(pc::quantity)},
    {"AC:37", &Prompts::p_AC, quantities(pc::acres)},
    {"TE:45", text(pc::terms)},
    {"PR:47", text(pc::t_pr)},
    {"RE:52", text(pc::t_re)},
    {"CE:53", &Prompts::p_CE, text(pc::t_ce)},
    {"HP:56", &Prompts::p_HP, text(pc::package)},
    {"FL:62", &Prompts::p_ST, letters(pc::status)},
    {"CO:69", text(pc::comments)},
    {"PO:77", &Prompts::p_PO, linked_records(pc::orders)},
    {"#", &Prompts::p_POUND},
    {"T1", &Prompts::p_T1},
    {"T2", &Prompts::p_T2},
    {"T3", &Prompts::p_T3},
    {"T4", &Prompts::p_T4},
    {"SE", &Prompts::p_SE},
    {"FI", &Prompts::p_FI},
    {"AR", &Prompts::p_AR},
    {"PP", &Prompts::p_PP},
    {"PQ", &Prompts::p_PQ},
    {"CL", &Prompts::p_CL},
    {"AP", &Prompts::p_AP},
    {"AQ", &Prompts::p_AQ},
    {"CC", &Prompts::p_CC, linked_records(pc::customers)},
    {"PA?", &Prompts::p_PA},
    {"MF?", &Prompts::p_MF},
    {"GL?", &Prompts::p_GL},
    {"DF?", &Prompts::p_DF},
    {"MP?", &Prompts::p_MP},
    {"FS", &Prompts::p_FS, count(pc::first_season)},
    {"OR", &Prompts::p_OR, text(pc::t_or)},
    {"UM", &Prompts::p_UM, text(pc::unit)},
    {"CP", text(pc::t_cp)},
    {"SV", text(pc::ship_via)},
    {"FO", text(pc::fob)},
    {"ZO", text(pc::zone)},
    {"SS", text(pc::t_ss)},
    {"GA", text(pc::t_ga)},
    {"LT", text(pc::t_lt)},
    {"SN", &Prompts::p_SN, text(pc::t_sn)},
    {"PF", text(pc::t_pf)},
    {"CT", text(pc::t_ct)},
    {"PB", text(pc::t_pb)},
    {"ST", text(pc::t_st)},
    {"CN", text(pc::t_cn)},
    {"AT", text(pc::t_at)},
    {"LO", &Prompts::p_LO, text(pc::location)},
    {"FM", &Prompts::p_FM, name(pc::field_man)},
    {"CY", &Prompts::p_CY, text(pc::t_cy)},
    {"FD", &Prompts::p_FD, text(pc::land_number)},
    {"CF", &Prompts::p_CF, text(pc::t_cf)},
    {"UP", &Prompts::p_UP, text(pc::price)},
    {"CR", &Prompts::p_CR, once(linked_records(pc::crop))},
    {"YR", &Prompts::p_YR, numbers(pc::season)},
    {"EX", &Prompts::p_EX, numbers(pc::more_seasons)},
    {"FP", once(day(pc::t_fp))},
};
PROMPTS(prompts)

static constexpr Kind contracts = {
    .screen = "AP MULTI CONTRACT",
    .file_name = "CONTRACT",
    .title = "Production contract",
    .menu_title = "Production contract",
    .number_word = "contract",
    .right = rights::contracts,
    .file = &GBL::pcontfile,
    .index = &GBL::pcontix1,
    .number = pc::number,
    .date = pc::date,
    .party = pc::growers,
    .in_company_money = true,
    .background = sizeof(CropdealsStatic),
};

Contract::Contract(PWS* p) : On(contracts, p) {}

std::unique_ptr<Kept> Contract::over(PWS* worker, kept_static& copy) const
{
    worker->Cropdeals = static_cast<CropdealsStatic*>(&copy);
    return std::make_unique<Contract>(worker);
}

void ini()
{
    PWS* const pws = krt_pws();
    CropdealsStatic& b = block_in(pws, &PWS::Cropdeals, "8.3(A)", "CROPDEALS");
    if (!IsScreenName(0, contracts.screen) || !start(pws, b, contracts.right)) return;
    Contract m(pws);
    map_prompts(m, prompts);
    set_howpak_prompts(pws->G_dbapl, pws, b.pmt.p_HP, b.pmt.p_LO);
    begin(m);
}

// An order that names the contract lists itself there when it is filed.
void IsProductionLocked(u16, DMA contract) { lend_from_screens<Contract, &PWS::Cropdeals>(contract); }

void Contract::refresh()
{
    if (!own_.record || own_.locked) return;
    const std::string text = text_in(nullptr, pws->G_prompt, pws->G_fldlin);
    krt_end_read();  // the books as they are by now
    show(*this);
    cpn(text.c_str(), pws->G_arg, 99);
    pws->G_control = (pws->G_control & ~GC_CHANGED) | GC_STAY;
    pws->G_action = EXIT_NONE;
}

// ---- In lists

PickList Contract::make_list() const
{
    return PickList(pws, {{"Number", COL_ID, 75}, {"Date", COL_DATE, 60}, {"Description", COL_TEXT, 200}}, 24);
}

void Contract::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const contract = filed.document;
    const Record variety = linked(dbcur, contract, pc::variety);
    const std::string seasons = std::to_string(fixget<u16>(contract, pc::seasons));
    const Measure in = seed::agreed_in(contract, 1);
    const std::string text =
        (variety ? text_in(variety, rec::variety::name) + " " + text_in(variety, rec::variety::kind) + ", " : "") +
        seasons + " seasons @ " + text_in(contract, pc::quantity) + " " +
        (in.unit == 'L' ? "Lb" : seed::price_unit_of(in)) + " per season";
    list.add(address,
             {fdget(contract, pc::number, 1), short_date(fixget<u16>(contract, pc::date)).c_str(), text.c_str()});
}

// ---- Showing

static bool learns(DMA crop_at, MMD* crop, MMD* contract)
{
    return crop && seed::learn_seasons(crop, crop_at, contract);
}

void Contract::touches_to_mend(Touched& t) const
{
    const Record contract(rcredf(dbcur, own_.address, file()));
    if (!contract) return;
    for (const DMA crop : seed::links_in(contract, pc::crop))
        if (learns(crop, Record(rcredf(dbcur, crop, rc::file)), contract)) t.address(crop);
}

bool Contract::mend()
{
    const Record contract(rcredf(dbcur, own_.address, file()));
    return !contract || std::ranges::all_of(seed::links_in(contract, pc::crop), [&](DMA address) {
        if (!learns(address, Record(rcredf(dbcur, address, rc::file)), contract)) return true;
        Record crop;
        return hold_other(dbcur, address, crop) && (!learns(address, crop, contract) || rcwrt(dbcur, crop));
    });
}

void Contract::show_own()
{
    MMD* const contract = own_.record;
    const std::vector<seed::GrowerShare> all = seed::growers_on(contract, seed::production_growers);
    seed::show_growers(dbcur, all, growers());
    for (u16 line = 1; line <= all.size(); ++line)
        if (const Record name(rcredf(dbcur, all[line - 1].name, rec::name::file)); name)
            set_line(u16(p_.p_NM + 1), line, fdget(name, rec::name::full_name, 1));
    const Record first = linked(dbcur, contract, pc::growers);
    set(p_.p_POUND, first ? address_line(first).c_str() : "");
    seed::show_variety(p_.p_VA, linked(dbcur, contract, pc::variety));
    seed::show_numbers(dbcur, contract, pc::customers, p_.p_CC);
}

// Seasons that don't say it are as the first one, also when that has been taken out.
struct SaidOnce {
    u16 Prompts::*column;
    int field;
};
static constexpr SaidOnce said_once[] = {{&Prompts::p_UP, pc::price}, {&Prompts::p_UM, pc::unit}};

// Seasons beyond those of the contract are not shown, and go when it is filed.
void Contract::shown()
{
    MMD* const contract = own_.record;
    rlput(nullptr, p_.p_CF, 0, rlget(contract, pc::t_cf_name, 1));
    seed::show_numbers(dbcur, contract, pc::crop, p_.p_CR);
    if (is_blank(text_of(p_.p_YR)))
        for (const seed::Season& season : seed::seasons_of_contract(contract))
            set_line(p_.p_YR, u16(fdlin(nullptr, p_.p_YR) + 1), std::to_string(season.year).c_str());
    for (u16 line = seasons(); line; --line) {
        const auto year = u16(sbtol(text_of(p_.p_YR, line)));
        if (year && !seed::runs_in(contract, year)) remove_season(line);
    }
    for (const auto& [column, field] : said_once)
        if (on_screen(p_.*column) && is_blank(text_of(p_.*column, 1)) && seasons())
            set_line(p_.*column, 1, text_in(contract, field).c_str());
    std::vector<DMA> orders;
    for (u16 line = 1; line <= rllin(contract, pc::orders); ++line) orders.push_back(rlget(contract, pc::orders, line));
    show_orders(orders);
}

std::vector<DMA> Contract::parties_of(const Filed& filed) const
{
    std::vector<DMA> parties{party_of(filed)};
    for (u16 line = 2; line <= rllin(filed.document, kind.party); ++line)
        parties.push_back(rlget(filed.document, kind.party, line));
    return parties;
}

std::string Contract::described_by() const { return name_on(p_.p_POUND); }

// ---- Its seasons

std::array<u16, 6> Contract::season_columns() const { return {p_.p_CR, p_.p_YR, p_.p_AC, p_.p_QN, p_.p_UM, p_.p_UP}; }

u16 Contract::seasons() const
{
    u16 last = 0;
    for (const u16 column : season_columns())
        if (on_screen(column)) last = std::max({last, fdlin(nullptr, column), rllin(nullptr, column)});
    return last;
}

void Contract::remove_season(u16 line)
{
    for (const u16 column : season_columns())
        if (on_screen(column)) remove_line({column, column}, line);
}

// A clerk who types seasons need not say again from when on, and how many.
void Contract::number_seasons()
{
    const u16 last = seasons();
    const bool are_counted = is_blank(text_of(p_.p_YR)) && fdlin(nullptr, p_.p_YR) <= 1;
    const i32 first = sbtol(text_of(p_.p_FS));
    for (u16 line = 1; are_counted && first && line <= last; ++line)
        set_line(p_.p_YR, line, std::to_string(first + line - 1).c_str());
    i32 from = first, to = 0;
    for (u16 line = 1; line <= last; ++line) {
        const i32 year = sbtol(text_of(p_.p_YR, line));
        if (year && (!from || (!first && year < from))) from = year;
        to = std::max(to, year);
    }
    if (!first && from) set(p_.p_FS, std::to_string(from).c_str());
    if (from && to >= from && !sbtol(text_of(p_.p_NS))) set(p_.p_NS, std::to_string(to - from + 1).c_str());
}

// A new contract, as the copy of one that has run out, is for as many seasons from there on. One on file leaves behind
// those that are over.
void Contract::enter_first_season()
{
    if (is_looked_for(*this) || change_refused(*this) || own_.record || rllin(nullptr, p_.p_CR)) return;
    const i32 before = sbtol(pws->G_old_kout), now = sbtol(text_of(p_.p_FS));
    if (!before || !now || sbtol(text_of(p_.p_YR, 1)) != before) return;
    for (u16 line = 1, last = seasons(); line <= last; ++line)
        if (const i32 year = sbtol(text_of(p_.p_YR, line)))
            set_line(p_.p_YR, line, std::to_string(year + now - before).c_str());
}

void Contract::keep_said_once() const
{
    if (!own_.record) return;
    const std::vector<seed::Season> before = seed::seasons_of_contract(own_.record);
    const auto same = std::ranges::find(before, u16(sbtol(text_of(p_.p_YR, 1))), &seed::Season::year);
    const auto line = u16(same - before.begin() + 1);
    if (same == before.end() || line == 1) return;
    for (const auto& [column, field] : said_once)
        if (on_screen(p_.*column) && is_blank(text_of(p_.*column, 1)) && is_blank(fdget(own_.record, field, line)))
            set_line(p_.*column, 1, text_in(own_.record, field).c_str());
}

bool Contract::lacks_season()
{
    std::set<std::pair<DMA, i32>> known;
    std::string beyond;
    const i32 first = sbtol(text_of(p_.p_FS)), end = first + sbtol(text_of(p_.p_NS)) + sbtol(text_of(p_.p_EX));
    for (u16 line = 1, last = seasons(); line <= last; ++line) {
        const i32 year = sbtol(text_of(p_.p_YR, line));
        const DMA crop = rlget(nullptr, p_.p_CR, line);
        if (lacks_link(p_.p_CR, line)) return refuse(*this, p_.p_CR, "Crop not found. * lists them.", line);
        if (!year) return refuse(*this, p_.p_YR, "Which season is it?", line);
        if (crop && !known.insert({crop, year}).second)
            return refuse(*this, p_.p_YR, "This season of the crop stands on another line", line);
        if (year < first || year >= end) beyond += (beyond.empty() ? "" : ", ") + std::to_string(year);
    }
    if (!beyond.empty()) remark(*this, "The contract doesn't run in " + beyond + ": that season was left out.");
    return false;
}

// ---- Filing

bool Contract::refuses()
{
    if (is_blank(text_of(p_.p_NO))) return refuse(*this, p_.p_NO, "Number error");
    if (lacks_link(p_.p_VA, 1)) return refuse(*this, p_.p_VA, "Variety error");
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_CC); ++line)
        if (lacks_link(p_.p_CC, line)) return refuse(*this, p_.p_CC, "Contract not found", line);
    for (u16 line = 1; on_screen(p_.p_UM) && line <= fdlin(nullptr, p_.p_UM); ++line)
        if (const std::string unit = text_in(nullptr, p_.p_UM, line); !unit.empty() && !seed::unit_typed(unit))
            return refuse(*this, p_.p_UM, seed::no_unit, line);
    if (own_.typed_on[p_.p_HP] && !is_package(text_in(nullptr, p_.p_HP)))
        return refuse(*this, p_.p_HP, seed::no_package);
    for (u16 line = 1; own_.typed_on[p_.p_UP] && line <= fdlin(nullptr, p_.p_UP); ++line)
        if (const std::string words = text_in(nullptr, p_.p_UP, line);
            words.find_first_of("123456789") != words.npos && !seed::price_said(words, {'L'}).price)
            remark(*this, words + ": " + seed::no_price);
    number_seasons();
    keep_said_once();
    if (lacks_season()) return true;
    if (on_screen(p_.p_PA)) remark(*this, seed::doubt_about_shares(seed::growers_typed(growers())));
    remark(*this, orders_left_behind());
    return false;
}

void Contract::touches(Touched& t) const
{
    t.relation(own_.record, pc::crop);
    t.prompt(p_.p_CR);
}

static void drop_other_seasons(MMD* contract)
{
    const Record before = copy_of(contract);
    for (u16 line = u16(seed::seasons_of_contract(contract).size()); line; --line) {
        if (seed::runs_in(contract, u16(sbtol(fdget(contract, pc::season, line))))) continue;
        for (const int field : {pc::season, pc::acres, pc::quantity, pc::unit, pc::price})
            if (fdlin(contract, field) >= line) fddel(contract, field, line);
        if (rllin(contract, pc::crop) >= line) rldel(contract, pc::crop, line);
    }
    for (const auto& [column, field] : said_once)
        if (is_blank(fdget(contract, field, 1)) && !is_blank(fdget(before, field, 1)))
            fdput(contract, field, 1, fdget(before, field, 1));
}

bool Contract::tell_crops(const std::set<DMA>& crops, MMD* contract) const
{
    const std::vector<seed::Season> all = contract ? seed::seasons_of_contract(contract) : std::vector<seed::Season>{};
    const auto takes_over = [&](MMD* crop) {  // what it lacks
        bool changed = false;
        if (const DMA man = rlget(contract, pc::field_man, 1); man && !rlget(crop, rc::field_man, 1)) {
            rlput(crop, rc::field_man, 1, man);
            changed = true;
        }
        if (!is_blank(fdget(contract, pc::t_ce, 1)) && is_blank(fdget(crop, rc::t_15, 1))) {
            fdput(crop, rc::t_15, 0, fdget(contract, pc::t_ce, 0));
            changed = true;
        }
        return changed;
    };
    return std::ranges::all_of(crops, [&](DMA address) {
        Record crop;
        if (!hold_other(dbcur, address, crop)) return false;
        if (!crop) return true;
        const std::vector<seed::Season> its = seed::seasons_with(all, address);
        bool changed = seed::follow_contract(crop, own_.address, its);
        if (!its.empty()) changed |= takes_over(crop);
        return !changed || rcwrt(dbcur, crop) != 0;
    });
}

// Bags of no size are as large as such seed has them. In a later season it may be packed otherwise.
void Contract::say_bags(MMD* contract, DMA variety_before) const
{
    const DMA variety = rlget(contract, pc::variety, 1);
    const bool says_none = is_blank(fdget(contract, pc::package, 1)),
               is_for_other = !says_none && !own_.typed_on[p_.p_HP] && variety_before &&
                              !seed::is_same_variety(dbcur, variety, variety_before);
    if (is_for_other || (says_none && is_in_bags(seed::agreed_in(contract, 1).unit)))
        fdput(contract, pc::package, 1, seed::usual_package(dbcur, {variety}).c_str());
}

bool Contract::write_own()
{
    MMD* const contract = own_.record;
    std::set<DMA> crops = seed::links_in(contract, pc::crop);
    const DMA variety_before = rlget(contract, pc::variety, 1);
    empty_relation(contract, pc::variety);
    if (const DMA variety = rlget(nullptr, p_.p_VA, 0)) rlput(contract, pc::variety, 1, variety);
    if (on_screen(p_.p_PA))
        seed::store_growers(contract, seed::growers_typed(growers()), seed::production_growers);
    else
        rlput(contract, pc::growers, 1, rlget(nullptr, p_.p_NM, 1));
    rlput(contract, pc::t_cf_name, 1, rlget(nullptr, p_.p_CF, 0));
    store_links(contract, pc::customers, p_.p_CC);
    empty_relation(contract, pc::crop);
    for (u16 line = 1; line <= rllin(nullptr, p_.p_CR); ++line)
        if (const DMA crop = rlget(nullptr, p_.p_CR, line)) rlput(contract, pc::crop, line, crop);
    drop_other_seasons(contract);
    say_bags(contract, variety_before);
    store_orders(contract);
    const std::set<DMA> now = seed::links_in(contract, pc::crop);
    crops.insert(now.begin(), now.end());
    return tell_crops(crops, contract);
}

// Filed again, write_own puts right what differs.
bool Contract::take_back(Fate fate)
{
    return fate != Fate::deleted || tell_crops(seed::links_in(own_.record, pc::crop), nullptr);
}

void Contract::touches_when_deleted(Touched& t) const { t.relation(own_.record, pc::orders); }

bool Contract::leave_others()
{
    return std::ranges::all_of(seed::links_in(own_.record, pc::orders),
                               [&](DMA order) { return forget_in(dbcur, order, po::pcontract, own_.address); });
}

// What grows under the old one doesn't grow under its copy, too; nor has that any orders.
void Contract::keep_copy()
{
    constexpr u32 kept = 0xff1a;
    set(p_.p_ST, flagtb(btflag(text_of(p_.p_ST)) & kept));
    show_orders({});
}

}  // namespace cropdeals
