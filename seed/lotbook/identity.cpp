// What a lot is called, which variety it is of, and the lots it comes from. Each of these prompts may lead to another
// lot that is on file.
#include "lotbook.h"
#include "../../document/unit_prices.h"
#include "../../trade/seed/codes.h"
#include "rec/variety.h"

using namespace document;

namespace lotbook
{

namespace rl = rec::lot;

void Lot::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_IN) enter_variety();
    for (const u16 lot : {p_.p_MS, p_.p_MPL, p_.p_FPL, p_.p_MOL, p_.p_OL, p_.p_BRL})
        if (prompt_number == lot) enter_other_lot();
    for (const u16 name : {p_.p_SO, p_.p_GW, p_.p_OW, p_.p_LO, p_.p_C3})
        if (prompt_number == name) enter_name();
    for (const u16 account : {p_.p_G1, p_.p_G2, p_.p_G3})
        if (prompt_number == account) enter_account();
}

DMA Lot::choose_seed(u32 flags, DMA in_variety, DMA& lot) const
{
    const WithBits old_ones(pws->G_1control, own_.settings.hides_dormant ? 0 : GC1_SHOW_DORMANT);
    DMA variety = in_variety;
    getvarietybook(flags | LK_NO_BOX, &variety, &lot, "", 0, 0, nullptr);
    return variety;
}

// In place of what stands on the screen. True also when the user would rather keep that.
bool Lot::opens_another(DMA lot)
{
    if (!lot || lot == own_.address) return false;
    const u16 prompt_number = pws->G_prompt;
    std::bitset<512> typed = own_.typed_on;
    for (const u16 names_it : {p_.p_NO, p_.p_IN, prompt_number}) typed.reset(names_it);  // that is no work
    pws->G_control &= ~GC_CHANGED;
    if ((own_.locked || typed.any()) && !user_abandons())
        set(prompt_number, pws->G_old_kout);
    else
        document::open(*this, lot);
    return true;
}

// ---- The number

void Lot::enter_number()
{
    if (leads_elsewhere(pws) || is_looked_for(*this)) return;
    wait_for_filing(*this);  // it may be the one that was filed just now
    const bool asks = take_star(pws);
    uchar typed[2050];
    rmvwhite(cpn(pws->G_kout, typed, 2049));
    if (!typed[0]) return;
    std::string number = reinterpret_cast<char*>(typed);
    if (begins_in_variety(number)) return;
    // A lot may have a point in its number: only what names a variety is none of it.
    const size_t point = number.find('.');
    DMA found = 0,
        named = point == number.npos ? 0 : find_text(dbcur, gbl->invix1[dbcur], number.substr(0, point).c_str());
    if (variety() && !asks) {
        if (named && seed::is_same_variety(dbcur, named, variety())) {
            number.erase(0, point + 1);
            named = 0;
        }
        found = numbered_within(dbcur, index(), number.c_str(), variety());
    }
    const bool names_another = named || (!variety() && point != number.npos);
    if (!found && (asks || names_another || number.find('*') != number.npos)) {
        cpn(number.c_str(), pws->G_kout, 2049);
        const WithBits only_those_on_file(pws->G_1control, GC1_NO_ADD_QUESTION);  // a new one is begun here
        choose_seed(LK_ALONE | LK_EMPTY_OK, variety(), found);
        if (!found) {  // nothing was chosen
            pws->G_control &= ~GC_CHANGED;
            set(p_.p_NO, pws->G_old_kout);
            return hold_refused_entry(pws);
        }
    }
    if (found == own_.address && found) {  // its own number again is no change
        pws->G_control &= ~GC_CHANGED;
        set(p_.p_NO, fdget(own_.record, rl::number, 1));
        return;
    }
    if (opens_another(found) || change_refused(*this)) return;
    set(p_.p_NO, number.c_str());
    if (own_.record) seed::tell_number_changes();
    if (own_.settings.tells_same_numbers) tell_same_numbers(number.c_str());
}

// "ALF100.N5" on an empty screen, where no such lot is on file.
bool Lot::begins_in_variety(const std::string& typed)
{
    const size_t point = typed.find('.');
    if (!is_new() || variety() || !point || point + 1 >= typed.size() || typed.find_first_of("*?") != typed.npos)
        return false;
    const DMA address = seed::master_of(dbcur, find_text(dbcur, gbl->invix1[dbcur], typed.substr(0, point).c_str()));
    const Record of(rcredf(dbcur, address, gbl->invfile[dbcur]));
    if (!of || numbered_within(dbcur, index(), typed.c_str() + point + 1, address)) return false;
    take_variety(of);
    set(p_.p_NO, typed.c_str() + point + 1);
    return true;
}

void Lot::tell_same_numbers(ctext number) const
{
    const std::string heading = "Lot #" + std::string(number.line()) + " has already been used with these varieties:\r";
    std::string text = heading;
    for (Walk same(dbcur, index(), number); const DMA lot : same) {
        const Record variety(lot == own_.address ? nullptr : rcredf(dbcur, same.column<DMA>(1), gbl->invfile[dbcur]));
        if (variety)
            text += text_in(variety, rec::variety::number) + "-" + text_in(variety, rec::variety::kind) + "," +
                    text_in(variety, rec::variety::name) + "\r";
    }
    if (text != heading) message(MSGF_NOTE | MSGF_LOG, text.substr(0, 499).c_str());
}

const char* Lot::taken_by(ctext number) const
{
    const DMA other = numbered_within(dbcur, index(), number, variety());
    return other && other != own_.address ? kind.taken_word : nullptr;
}

Counter Lot::counter() const
{
    const bool is_filing = own_.address != 0;
    return is_filing && has_typed(p_.p_NO) ? Counter() : Counter("lot", "nm");  // one typed by hand is no next one
}

// ---- The variety

// One that is only another name has no lots: whoever looks for them finds those of its master.
void Lot::enter_variety()
{
    if (leads_elsewhere(pws) || is_looked_for(*this)) return;
    const DMA before = variety();
    const bool looks = only_looks(pws);
    take_star(pws);
    DMA lot = 0;
    const DMA named = choose_seed(LK_EMPTY_OK, 0, lot), chosen = seed::master_of(dbcur, named);
    const bool is_same = !is_new() && !own_.bad_variety && chosen && (lot ? lot == own_.address : chosen == before);
    if ((!chosen && looks) || is_same) {  // no change
        if (is_same) pws->G_control &= ~GC_CHANGED;
        const Record kept(rcredf(dbcur, before, gbl->invfile[dbcur]));
        return set_link(p_.p_IN, 1, kept ? ctext(fdget(kept, rec::variety::number, 1)) : "", before);
    }
    if (lot && opens_another(lot)) return;
    if (change_refused(*this)) return;
    own_.bad_variety = 0;
    const Record record(rcredf(dbcur, chosen, gbl->invfile[dbcur]));
    if (!record) {
        own_.bad_variety = 1;
        set(u16(p_.p_IN + 1), "");
        rlput(nullptr, p_.p_IN, 1, 0);
        return;
    }
    if (opens_another(numbered_within(dbcur, index(), text_of(p_.p_NO), chosen))) return;
    if (named != chosen) message(MSGF_NOTE | MSGF_LOG, "This is an alias (daughter) variety.");
    if (is_moved_to(record)) take_variety(record);
}

// Its seed, and every document line of it, goes along when it is filed.
bool Lot::is_moved_to(MMD* chosen)
{
    const DMA address = chosen->MMD_RCD->RCD_mlDMA, stands_in = is_new() ? 0 : rlget(own_.record, rl::variety, 1);
    if (!stands_in || stands_in == address) return true;
    if (pws->G_4control & GC4_SYSOP) {
        message(MSGF_NOTE | MSGF_LOG, "You are assigning this lot to a different variety.");
        keep_account({address, rlget(nullptr, p_.p_MS, 0)});
        return true;
    }
    message(MSGF_NOTE | MSGF_LOG,
            "You are attempting to assign this lot to a different variety.\rYou must be a SYSOP to perform this "
            "function.");
    own_.bad_variety = 1;
    rlput(nullptr, p_.p_IN, 1, address);
    return false;
}

// A new lot begins as its variety is usually kept, and not as the one that was typed first.
void Lot::take_variety(MMD* record)
{
    namespace rv = rec::variety;
    const auto offers = [this](MMD* variety) {
        const Seed seed{variety->MMD_RCD->RCD_mlDMA, 0};
        const std::string cost = text_in(variety, rv::unit_cost);
        const auto in_unit = cost_in(seed, UnitPrice(s8btd(cost.c_str())), {}, measure());
        return std::vector<std::pair<u16, std::string>>{
            {p_.p_PR, cost.empty() || !in_unit ? cost : std::to_string(i64(*in_unit))},
            {p_.p_HP, seed::usual_package(dbcur, seed)},
            {p_.p_UA, text_in(variety, rv::lot_ua)},
            {p_.p_UB, text_in(variety, rv::lot_ub)},
            {p_.p_PO, text_in(variety, rv::lot_po)}};
    };
    const auto unit_of = [this](MMD* variety) { return std::string(1, char(measure_of(dbcur, variety).unit)); };
    bool is_own_unit = false;  // a hundred bags typed by mistake under another variety don't become a hundred pounds
    if (const Record before(is_new() ? rcredf(dbcur, variety(), gbl->invfile[dbcur]) : nullptr); before) {
        for (const auto& [prompt_number, text] : offers(before))
            if (on_screen(prompt_number) && !has_typed(prompt_number) && text == text_in(nullptr, prompt_number))
                set(prompt_number, "");
        is_own_unit = text_in(nullptr, p_.p_UM) != unit_of(before);
        show_sum();
    }
    set_link(p_.p_IN, 1, fdget(record, rv::number, 1), record->MMD_RCD->RCD_mlDMA);
    set(u16(p_.p_IN + 1), seed::described(own_.settings.naming, record).c_str());
    if (!is_new()) return;
    own_.typed_on.set(p_.p_IN);
    if (!is_own_unit) set(p_.p_UM, unit_of(record).c_str());
    const bool costs_something = !is_blank(text_of(p_.p_UC));
    for (const auto& [prompt_number, text] : offers(record)) {
        const bool is_cost = prompt_number == p_.p_PR;
        if (!on_screen(prompt_number) || !is_blank(text_of(prompt_number)) || (is_cost && costs_something)) continue;
        set(prompt_number, text.c_str());
        if (is_cost) StoreBasePromptThenExchange(dbcur, 0, prompt_number, 1);
    }
    note_unit();
    set(p_.p_MD, caption_of(own_.unit));
    show_sum();
}

// ---- Other lots

void Lot::enter_other_lot()
{
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const DMA before = rlget(nullptr, column, line);
    const bool looks = only_looks(pws), has_star = take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    DMA lot = 0;
    if (!typed.empty()) {
        if (typed.find('.') == typed.npos) cpn(("." + typed).c_str(), pws->G_kout, 2049);
        const bool in_variety = column != p_.p_OL && column != p_.p_BRL;
        choose_seed(LK_ALONE | LK_THIS_ONLY | LK_EMPTY_OK, in_variety ? variety() : 0, lot);
    }
    if (!lot && (looks || has_star)) lot = before;
    const char* const refusal = why_not_related(column, lot);
    if (refusal) {
        message(MSGF_NOTE | MSGF_LOG, refusal);
        lot = 0;
    }
    const auto bags_now = [this] { return measure_of(dbcur, as_typed(measure())).package; };
    const std::string bags = column == p_.p_MS && !is_new() ? bags_now() : "";
    const std::string whole = lot ? lot_text(dbcur, lot) : "";
    const bool by_number = column == p_.p_MS || column == p_.p_OL;  // of the same variety, or known without it
    set_link(column, line, by_number ? whole.substr(whole.find('.') + 1).c_str() : whole.c_str(), lot);
    if (column != p_.p_MS || lot == before) return;
    keep_count_of(before);
    keep_account({variety(), lot});
    if (!is_new() && bags_now() != bags) stay_in(bags);
    const Record master(rcredf(dbcur, lot, file()));
    if (is_new()) return take_master(master);
    if (master) set(p_.p_PP, fdget(master, rl::pls, 1));  // what is on hand costs what it did
}

// Its seed doesn't change its bags. Those of which nobody had said how large they are counted as a pound.
void Lot::stay_in(const std::string& bags)
{
    const uchar unit = measure().unit;
    const bool counts_pounds = is_in_bags(unit) && fixget<i64>(own_.record, rl::on_hand);
    if (bags.empty() && !counts_pounds) return;
    set(p_.p_HP, bags.empty() ? "1LB" : bags.c_str());
    note_unit();
}

// As many seeds go into a pound of it as before, whoever its master is now.
void Lot::keep_count_of(DMA address)
{
    const Record master(rcredf(dbcur, address, file()));
    const i64 count = master ? fixget<u32>(master, rl::seed_count) : 0;
    if (is_new() || !count || !is_blank(text_of(p_.p_SC)) || rlget(own_.record, rl::master, 1) != address) return;
    put_cents(p_.p_SC, 1, own_.settings.counts_grams ? share(grams_in_pounds, 1, count) : count);
    own_.typed_on.set(p_.p_SC);
}

// Its seed stays on the account on which it was bought, whatever its variety or master says from now on.
void Lot::keep_account(const Seed& now)
{
    if (is_new() || rlget(nullptr, p_.p_G1, 1) || !fixget<i64>(own_.record, rl::on_hand)) return;
    const GL stands = account_of(dbcur, {rlget(own_.record, rl::variety, 1), own_.address}, SeedAccount::stock);
    if (stands.gl != account_of(dbcur, now, SeedAccount::stock).gl) set_account(p_.p_G1, 1, stands);
}

const char* Lot::why_not_related(u16 column, DMA lot) const
{
    if (!lot) return nullptr;
    const Record other(rcredf(dbcur, lot, file()));
    const auto has = [&](u16 relation) { return other && rlget(other, relation, 1) != 0; };
    if (column == p_.p_MPL || column == p_.p_FPL) {
        const u16 beside = column == p_.p_MPL ? p_.p_FPL : p_.p_MPL;
        return rlget(nullptr, beside, 1) == lot ? "Parent lots can't be the same" : nullptr;
    }
    if (column == p_.p_MS) {
        if (lot == own_.address) return "Master lot can't reference itself";
        return why_no_sub_lot(lot);
    }
    if (column == p_.p_MOL) {
        if (lot == own_.address) return "We can't be our own mother lot";
        return has(rl::mother) ? "Mother lot can't be another child lot" : nullptr;
    }
    if (column != p_.p_BRL) return nullptr;
    if (lot == own_.address) return "We can't be our own mother lot";
    if (has(rl::children)) return "Mother lot can't be another child lot";
    return has(rl::mother) && rlget(other, rl::mother, 1) != own_.address ? "This lot has another mother lot" : nullptr;
}

// Null: it has none after all, and goes on without what he said.
void Lot::take_master(MMD* master)
{
    // The usual bags of the variety were only offered.
    const std::string bags = seed::package_of(dbcur, master);
    if (is_new() && !bags.empty() && !own_.typed_on[p_.p_HP]) {
        set(p_.p_HP, bags.c_str());
        note_unit();
    }
    set(p_.p_PP, master ? ctext(fdget(master, rl::pls, 1)) : "");
    const Record own = as_typed(measure());  // which may count in pounds what he counts in bags
    fdput(own, rl::cost_basis, 1, text_of(p_.p_CU));
    const auto is_free = [this](u16 column, int field) {  // also of what the master said that was typed first
        return !*fdget(nullptr, column, 0) || follows_master(field, column);
    };
    const auto take = [&](u16 column, int field) {
        if (!is_free(column, field)) return;
        fdput(nullptr, column, 0, "");
        if (!master || !*fdget(master, field, 0)) return;
        if (!is_new()) own_.typed_on.set(column);  // of a new one all is filed, and what was typed is looked for
        for (u16 line = 1; line <= fdlin(master, field); ++line) {
            const uchar* const cost = fdget(master, field, line);
            if (is_blank(cost)) continue;
            put_cost(column, line, cost_as_in(dbcur, own, master, UnitPrice(s8btd(cost))));
            StoreBasePromptThenExchange(dbcur, 0, column, line);
        }
        note_masters(field, column);
    };
    for (const auto& [column, field] : cost_prompts) take(p_.*column, field);
    if (is_free(p_.p_AC, rl::other_costs))
        fdput(nullptr, p_.p_AD, 0, master ? ctext(fdget(master, rl::other_cost_texts, 0)) : "");
    take(p_.p_AC, rl::other_costs);
    show_sum();
}

}  // namespace lotbook
