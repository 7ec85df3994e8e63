// A lot on its screen: what its record says, what its master says where it says nothing, and what follows from both.
#include "lotbook.h"
#include "../../trade/seed/varieties.h"
#include "../../trade/seed/germination.h"
#include "../../trade/goods.h"
#include "rec/ar.h"
#include "rec/name.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"
#include "rec/tj.h"
#include "rec/variety.h"

using namespace document;

namespace lotbook
{

namespace rl = rec::lot;

// ---- What a sub-lot shares with its master

struct Percentage {  // typed with its point, kept as hundredths
    u16 Prompts::*prompt;
    int field;
};
static constexpr Percentage percentages[] = {{&Prompts::p_PE, rl::germination},
                                             {&Prompts::p_HS, rl::hard_seed},
                                             {&Prompts::p_24, rl::germ_24},
                                             {&Prompts::p_CG, rl::germ_cg},
                                             {&Prompts::p_HG, rl::germ_hg}};

static std::string with_points(MMD* lot, int field)
{
    std::string text;
    for (u16 line = 1, last = fdlin(lot, field); line <= last; ++line) {
        if (line > 1) text += '\xFF';
        if (const uchar* const value = fdget(lot, field, line); !is_blank(value))
            text += reinterpret_cast<const char*>(rmvtrlz(decimal(value, 2)));
    }
    return text;
}

template <class Visit>
void Lot::each_shared(Visit visit) const
{
    for (const Mapped& row : std::span(own_.rows, own_.row_count))
        if (row.slot.as == As::text && seed::is_shared(row.slot.at)) visit(row.prompt, row.slot.at, false);
    for (const auto& [prompt_number, field] : percentages) visit(p_.*prompt_number, field, true);
    visit(p_.p_HP, int(rl::package), false);
}

static u32 hash_of(u16 prompt_number)
{
    return u32(std::hash<std::string_view>()(ctext(fdget(nullptr, prompt_number, 0)).whole())) | 1;
}

void Lot::note_masters(int field, u16 prompt_number) { own_.of_master[field] = hash_of(prompt_number); }

bool Lot::follows_master(int field, u16 prompt_number) const { return own_.of_master[field] == hash_of(prompt_number); }

// A master's price of a bag is none of a pound of this lot, nor of a smaller bag.
void Lot::say_unit_of(MMD* master)
{
    if (on_screen(p_.p_UP) &&
        seed::say_price_units(dbcur, own_.record, measure_of(dbcur, master), {nullptr, p_.p_SP, p_.p_UP}))
        note_masters(rl::price_unit, p_.p_UP);
}

void Lot::show_master()
{
    std::fill(std::begin(own_.of_master), std::end(own_.of_master), 0);
    const Record master = linked(dbcur, own_.record, rl::master);
    if (!master) return;
    set_link(p_.p_MS, 0, fdget(master, rl::number, 1), master->MMD_RCD->RCD_mlDMA);
    each_shared([&](u16 prompt_number, int field, bool is_percentage) {
        if (!on_screen(prompt_number)) return;
        if (const uchar* const own = fdget(nullptr, prompt_number, 0); *own) {
            if (list_of(prompt_number) && seed::is_left_out(own)) fdput(nullptr, prompt_number, 0, "");
            return;
        }
        if (!*fdget(master, field, 0)) return;
        const std::string text =
            is_percentage ? with_points(master, field) : std::string(ctext(fdget(master, field, 0)).whole());
        fdput(nullptr, prompt_number, 0, text.c_str());
        note_masters(field, prompt_number);
    });
    if (own_.of_master[rl::price]) say_unit_of(master);
    if (rlget(master, rl::variety, 1) != rlget(own_.record, rl::variety, 1))
        message(MSGF_NOTE | MSGF_LOG, "Master lot must be the same variety as this variety");
}

// What still stands there as the master said it goes on following him, also when he was changed meanwhile. But lists that
// differ stay whole, else a test would change its day or a price its customers with him. Nor does seed get into other bags
// because its lot gets another master.
void Lot::leave_to_master(MMD* lot) const
{
    const Record master = linked(dbcur, lot, rl::master);
    if (!master) return;
    std::set<u16> own_lists;
    std::vector<std::pair<u16, int>> like_his;
    const u16 without_price = on_screen(p_.p_SP) && !*fdget(lot, rl::price, 0) ? list_of(p_.p_SP) : u16(0);
    each_shared([&](u16 prompt_number, int field, bool) {
        const ctext own = fdget(lot, field, 0);
        if (!*own || !on_screen(prompt_number)) return;
        const u16 list = list_of(prompt_number);
        const bool follows = field != rl::package && follows_master(field, prompt_number),
                   is_left_out = list && (list == without_price || seed::is_left_out(own));
        if (follows || is_left_out || own.whole() == ctext(fdget(master, field, 0)).whole())
            like_his.emplace_back(list, field);
        else if (list)
            own_lists.insert(list);
    });
    for (const auto& [list, field] : like_his)
        if (!own_lists.contains(list)) fdput(lot, field, 0, "");
    fill_own_lists(lot);
    fdput(lot, rl::pls, 0, "");
}

// Whose prices or results are its own has none of its master's beside them, now or later. A blank is said; an empty
// column would be his.
void Lot::fill_own_lists(MMD* lot) const
{
    for (u16 line = 1; on_screen(p_.p_UP) && line <= fdlin(lot, rl::price); ++line)
        if (!is_blank(fdget(lot, rl::price, line)) && is_blank(fdget(lot, rl::price_unit, line)))
            fdput(lot, rl::price_unit, line, std::string{char(measure().unit)}.c_str());
    std::set<u16> lists;
    for (const auto& [prompt_number, field] :
         {std::pair{p_.p_SP, rl::price}, {p_.p_PE, rl::germination}, {p_.p_24, rl::germ_24}, {p_.p_PU, rl::purity}})
        if (on_screen(prompt_number) && *fdget(lot, field, 0)) lists.insert(list_of(prompt_number));
    lists.erase(0);
    each_shared([&](u16 prompt_number, int field, bool) {
        if (on_screen(prompt_number) && lists.contains(list_of(prompt_number)) && !*fdget(lot, field, 0))
            fdput(lot, field, 1, " ");
    });
}

// ---- Stock

static std::string letter_of(MMD* record, int unit)
{
    uchar letter[2] = {};
    cvtuom(fixget<u16>(record, unit), letter);
    return reinterpret_cast<char*>(letter);
}

void Lot::show_stock()
{
    MMD* const lot = own_.record;
    const std::string unit = letter_of(lot, rl::unit), shown = text_in(lot, rl::package_shown);
    set(p_.p_UM, unit.c_str());
    set(p_.p_HP, (shown.empty() ? text_in(lot, rl::package) : shown).c_str());
    if (const i64 count = fixget<u32>(lot, rl::seed_count))
        put_cents(p_.p_SC, 1, own_.settings.counts_grams ? share(grams_in_pounds, 1, count) : count);
    put_cents(p_.p_OH, 1, fixget<i64>(lot, rl::on_hand));
    fdput(nullptr, p_.p_QD, 0, fdget(lot, rl::sub_package, 0));
    fdput(nullptr, p_.p_LQ, 0, fdget(lot, rl::sub_quantity, 0));
}

void Lot::show_costs()
{
    MMD* const lot = own_.record;
    for (const auto& [prompt_number, field] : cost_prompts)
        if (const uchar* const cost = fdget(lot, field, 1); !is_blank(cost)) set(p_.*prompt_number, cost);
    fdput(nullptr, p_.p_AC, 0, fdget(lot, rl::other_costs, 0));
    set(p_.p_UC, fdget(lot, rl::unit_cost, 1));
    i64 others = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_AC); ++line) others += cents_at(p_.p_AC, line);
    put_cents(p_.p_MA, 1, others);
}

// ---- Tests

void Lot::show_tests()
{
    MMD* const lot = own_.record;
    for (const auto& [prompt_number, field] : percentages)
        if (const std::string text = with_points(lot, field); !text.empty())
            fdput(nullptr, p_.*prompt_number, 0, text.c_str());
    for (const auto& [marks, field] : {std::pair{p_.p_TG, rl::germ_check}, {p_.p_TP, rl::purity_check}})
        for (u16 line = 1; line <= fdlin(lot, field); ++line)
            if (!is_blank(fdget(lot, field, line))) set_line(marks, line, seed::check_mark);
    if (const uchar* const live = fdget(lot, rl::pls, 1); !is_blank(live)) set(p_.p_PP, live);
}

void Lot::write_tests(MMD* lot) const
{
    for (const auto& [prompt_number, field] : percentages) {
        fdput(lot, field, 0, "");
        for (u16 line = 1; line <= fdlin(nullptr, p_.*prompt_number); ++line) {
            const std::string whole(ctext(rshift(text_of(p_.*prompt_number, line), 2)).line());
            if (!whole.empty()) fdput(lot, field, line, whole.substr(0, whole.find('.')).c_str());
        }
    }
    for (const auto& [marks, field] : {std::pair{p_.p_TG, rl::germ_check}, {p_.p_TP, rl::purity_check}}) {
        fdput(lot, field, 0, "");
        for (u16 line = 1; line <= fdlin(nullptr, marks); ++line)
            if (!is_blank(text_of(marks, line))) fdput(lot, field, line, ".");
    }
    fdput(lot, rl::pls, 0, text_of(p_.p_PP));
}

bool Lot::is_averaged(u16 dates, u16 line) const
{
    if (!own_.settings.averages || (dates != p_.p_GD && dates != p_.p_PD)) return false;
    const u16 names = dates == p_.p_GD ? p_.p_TN : p_.p_PS;
    const std::string name = text_in(nullptr, names, line);
    const size_t point = name.find('.');
    return point != name.npos && std::ranges::count(texts_in(nullptr, names), name.substr(0, point));
}

// The newest result counts, and of one day the average. A sample that is still out, or was looked at for something else,
// says nothing yet.
std::tuple<bool, int, bool> Lot::order_of(u16 dates, u16 line) const
{
    const auto lacks = [&](u16 result) { return is_blank(text_of(result, line)); };
    const bool says_nothing =
        dates == p_.p_GD ? lacks(p_.p_PE) && lacks(p_.p_HS) && lacks(p_.p_24) : dates == p_.p_PD && lacks(p_.p_PU);
    return {says_nothing, -int(dttos(text_of(dates, line))), is_averaged(dates, line)};
}

u16 Lot::newest(u16 dates) const
{
    u16 found = 1;
    for (u16 line = 2; line <= fdlin(nullptr, dates); ++line)
        if (order_of(dates, line) < order_of(dates, found)) found = line;
    return found;
}

void Lot::show_pure_live() { show_pure_live(newest(p_.p_GD), newest(p_.p_PD)); }

void Lot::show_pure_live(u16 test, u16 purity)
{
    constexpr i64 all = 10000;
    const auto percent = [](u16 column, u16 line) {
        const i64 value = fixed_point(text_of(column, line), 4);
        return share(value, 1, 100);
    };
    i64 live = percent(p_.p_PE, test) + percent(p_.p_HS, test);
    if (!live) live = percent(p_.p_24, test);
    i64 pure = cents_at(p_.p_PU, purity);
    if (!pure) pure = cents_at(p_.p_PU, 1);
    const i64 both = (live ? live : all) * (pure ? pure : all);
    put_cents(p_.p_PP, 1, share(both, 1, all));
    if (on_screen(p_.p_GERM)) set(p_.p_GERM, seed::GerminationLimits(own_.company_defaults).shown(live).c_str());
    put_cents(p_.p_PV, 1, share(cents_at(p_.p_OH, 1), both, all * all));
}

void Lot::show_live_quantity() { put_cents(p_.p_PV, 1, share(cents_at(p_.p_OH, 1), cents_at(p_.p_PP, 1), 10000)); }

// ---- Other records

void Lot::show_others()
{
    MMD* const lot = own_.record;
    for (const u16 name : {p_.p_GW, p_.p_SO, p_.p_LO, p_.p_OW})
        if (const DMA address = rlget(nullptr, name, 0); address && on_screen(name))
            if (const Record record(rcredf(dbcur, address, gbl->namefile[dbcur])); record)
                set(u16(name + 1), fdget(record, rec::name::full_name, 1));
    if (const Record variety = linked(dbcur, lot, rl::variety); variety) {
        set_link(p_.p_IN, 1, fdget(variety, rec::variety::number, 1), variety->MMD_RCD->RCD_mlDMA);
        set(u16(p_.p_IN + 1), seed::described(own_.settings.naming, variety).c_str());
    }
    if (const Record other = linked(dbcur, lot, rl::other_lot); other)
        set_link(p_.p_OL, 1, fdget(other, rl::number, 1), other->MMD_RCD->RCD_mlDMA);
    const auto show_lots = [&](u16 prompt_number, u16 relation) {
        for (u16 line = 1; line <= rllin(lot, relation); ++line)
            if (const DMA address = rlget(lot, relation, line))
                set_link(prompt_number, line, lot_text(dbcur, address).c_str(), address);
    };
    show_lots(p_.p_MPL, rl::parent1);
    show_lots(p_.p_FPL, rl::parent2);
    show_lots(p_.p_MOL, rl::mother);
    show_lots(p_.p_BRL, rl::children);
    for (u16 line = 1; line <= 3; ++line) {
        GL account{};
        account.gl = rlget(lot, rl::account, line);
        account.pc1 = rlget(lot, rl::pc1, line);
        if (account.gl) set_account(account_prompt(p_, line), 1, account);
    }
}

std::string lot_text(u16 dbcur, DMA address)
{
    const Record lot(rcredf(dbcur, address, gbl->lotfile[dbcur]));
    if (!lot) return "";
    const Record variety = linked(dbcur, lot, rl::variety);
    return (variety ? text_in(variety, rec::variety::number) + "." : "") + text_in(lot, rl::number);
}

// A process is about whom its entry in the books names.
static std::string customer_of(u16 dbcur, MMD* document, bool is_order)
{
    if (is_order) return linked_name(dbcur, document, rec::seed_so::customer);
    const Record entries = linked(dbcur, document, rec::process::gj), entry = linked(dbcur, entries, rec::seed_gj::tj);
    return entry ? linked_name(dbcur, entry, rec::tj::name) : "";
}

// Who has promised seed of it: a line for each document, in the lot's own unit.
void Lot::show_documents()
{
    MMD* const lot = own_.record;
    fdput(nullptr, p_.p_RE, 0, fdget(lot, rl::history_text, 0));
    for (u16 line = 1; line <= rllin(lot, rl::history); ++line)
        rlput(nullptr, p_.p_RE, line, rlget(lot, rl::history, line));
    for (u16 line = 1; line <= rllin(lot, rl::contracts); ++line)
        if (const Record contract = linked(dbcur, lot, rl::contracts, line); contract)
            set_link(p_.p_GCT, line, fdget(contract, rec::seed_po::number, 1), contract->MMD_RCD->RCD_mlDMA);
    std::vector<std::pair<DMA, i64>> uses;
    i64 expected = 0, committed = 0;
    each_use(dbcur, {rlget(lot, rl::variety, 1), own_.address}, {}, [&](const SeedUse& use) {
        (use.expected ? expected : committed) += use.quantity;
        if (use.expected) return true;
        const auto same =
            std::find_if(uses.begin(), uses.end(), [&](auto& other) { return other.first == use.document; });
        if (same == uses.end())
            uses.emplace_back(use.document, use.quantity);
        else
            same->second += use.quantity;
        return true;
    });
    put_cents(p_.p_EX, 1, expected);
    put_cents(p_.p_CM, 1, committed);
    u16 line = 0;
    for (const auto& [address, quantity] : uses) {
        const Record document(quantity ? rcred(dbcur, address) : nullptr);
        if (!document) continue;
        const bool is_order = get_file_id(document) == gbl->sofile[dbcur];
        const char* const kind = is_order                                                          ? ""
                                 : CheckFlagString(fdget(document, rec::process::codes, 1), "0,B") ? " [Bln]"
                                                                                                   : " [Prc]";
        set_link(p_.p_CS, ++line, (text_in(document, known_by) + kind).c_str(), address);
        set_line(p_.p_CA, line, customer_of(dbcur, document, is_order).c_str());
        put_cents(p_.p_CQ, line, quantity);
    }
}

void Lot::shown()
{
    show_stock();
    show_tests();
    show_costs();
    show_others();
    show_master();
    const Measure now = measure();
    own_.unit = now.unit;
    cpn(now.package.c_str(), own_.package, 99);
    set(p_.p_MD, caption_of(now.unit));
    const bool has_master = rlget(own_.record, rl::master, 1) != 0;
    const bool is_tested = *fdget(nullptr, p_.p_PE, 0) || *fdget(nullptr, p_.p_24, 0) || *fdget(nullptr, p_.p_PU, 0);
    if (has_master && !is_tested) put_cents(p_.p_PP, 1, seed::pure_live_of(own_.address));  // as it was typed there
    if ((!has_master || !is_tested) && cents_at(p_.p_PP, 1))
        show_live_quantity();
    else
        show_pure_live();
    show_documents();
    show_in_packages(now.package);
    for (u16 line = 1, last = std::max(fdlin(nullptr, p_.p_PC), fdlin(nullptr, p_.p_CC)); line <= last; ++line)
        put_cents(p_.p_VA, line, cents_at(p_.p_PC, line) - cents_at(p_.p_CC, line));
    if (on_screen(p_.p_GERM))
        set(p_.p_GERM,
            seed::GerminationLimits(own_.company_defaults).shown(seed::germination_of(dbcur, own_.record)).c_str());
    own_.purity_line = std::clamp<u16>(own_.purity_line, 1, std::max<u16>(fdlin(nullptr, p_.p_PD), 1));
    show_details(own_.purity_line);
    photos().show_record();
    if (own_.settings.warns && !own_.locked) LotWarnings(own_.record);
}

// ---- Lines of tests, by their days

std::vector<u16> Lot::columns_beside(u16 column) const
{
    std::vector<u16> columns;
    const u16 list = on_screen(column) ? list_of(column) : u16(0);
    for (u16 n = 2; list && n <= pws->maxprompt; ++n)
        if (list_of(n) == list) columns.push_back(n);
    return columns;
}

void Lot::sort_lines(u16 dates, bool newest_first) const
{
    const std::vector<u16> columns = columns_beside(dates);
    u16 lines = 0;
    for (const u16 column : columns) lines = std::max(lines, fdlin(nullptr, column));
    std::vector<u16> order(lines);
    std::vector<std::tuple<bool, int, bool>> places(lines);
    for (u16 i = 0; i < lines; ++i) {
        order[i] = i;
        places[i] = order_of(dates, u16(i + 1));
        if (!newest_first) std::get<int>(places[i]) *= -1;
    }
    std::ranges::stable_sort(order, {}, [&places](u16 i) { return places[i]; });
    if (std::is_sorted(order.begin(), order.end())) return;
    for (const u16 column : columns) {
        std::vector<std::pair<std::string, DMA>> kept(lines);
        for (u16 i = 0; i < lines; ++i)
            kept[i] = {std::string(ctext(text_of(column, u16(i + 1))).line()), rlget(nullptr, column, u16(i + 1))};
        for (u16 i = 0; i < lines; ++i) {
            const auto& [text, link] = kept[order[i]];
            set_link(column, u16(i + 1), text.c_str(), link);
        }
    }
}

void Lot::empty_lines()
{
    for (const u16 dates : {p_.p_GD, p_.p_PD, p_.p_DC}) sort_lines(dates, true);
    sort_lines(p_.p_DR, false);
}

}  // namespace lotbook
