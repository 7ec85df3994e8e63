// What a purchase of hay writes: an entry for each farmer and trucker, and the hay that went from stack to stack.
#include "balebuy.h"
#include "../../trade/payments.h"
#include "../../trade/stacks.h"
#include "rec/gl.h"
#include "rec/hay_pi.h"
#include "rec/name.h"

using namespace trade;

namespace balebuy
{

namespace hay = rec::hay_pi;

// ---- Before filing

bool HayPurchase::lacks_something(u16 line)
{
    const auto owes_nobody = [&](u16 column) {
        const Record name(rcredf(dbcur, rlget(nullptr, column, line), gbl->namefile[dbcur]));
        return name && !rlget(name, rec::name::vendor, 1) && !is_paid_at_once();
    };
    for (const u16 column : {p_.p_NM, p_.p_TK})
        if (lacks_link(column, line)) return refuse(*this, column, "Name error: not on file. * lists the names.", line);
    if (lacks_stack(*this, p_.p_IN, line) || lacks_stack(*this, p_.p_TS, line)) return true;
    if ((cents_at(p_.p_AM, line) || cents_at(p_.p_SF, line)) && !rlget(nullptr, p_.p_NM, line))
        return refuse(*this, p_.p_NM, "Name error: from whom it is bought is missing", line);
    if (cents_at(p_.p_HH, line) && !rlget(nullptr, p_.p_TK, line))
        return refuse(*this, p_.p_TK, "Name error: who hauled it is missing", line);
    for (const u16 column : {p_.p_NM, p_.p_TK})
        if (owes_nobody(column)) return refuse(*this, column, "Name is not a vendor", line);
    if (cents_at(p_.p_SF, line) && !own_.scalefee_gl.gl)
        return refuse(*this, p_.p_SF, "The setting SCALEFEE_GL names no account. Nothing was filed.", line);
    return lacks_account(*this, p_.p_AM, p_.p_AC, line);
}

// The farmer's ticket says 30.06 tons, and pounds are typed first. No bale is so light.
bool HayPurchase::is_too_light(u16 line)
{
    constexpr i64 lightest = 10;
    const i64 bales = s8btd(text_of(p_.p_BA, line)), pounds = cents_at(p_.p_QR, line);
    const bool is_typed = block.typed_on[p_.p_QR] || block.typed_on[p_.p_BA];
    if (!is_typed || pounds <= 0 || pounds >= bales * lightest) return false;
    const std::string all = std::to_string(bales) + " bales weigh " + std::to_string(pounds) + " pounds";
    if (user_agrees(("?" + all + " in all - file anyway").c_str())) return false;
    go_to(pws, p_.p_QR, line);
    return true;
}

// His price may have gone with another one's stack. Own hay that changes stacks has none, and where nobody is owed
// anything that is asked about the total.
bool HayPurchase::pays_farmer_nothing(u16 line)
{
    const DMA farmer = rlget(nullptr, p_.p_NM, line);
    const bool is_typed = block.typed_on[p_.p_NM] || block.typed_on[p_.p_IN] || block.typed_on[p_.p_QR];
    const bool sells = farmer && !rlget(nullptr, p_.p_IN, line) && cents_at(p_.p_QR, line) > 0;
    if (!is_typed || !sells || !cents_at(p_.p_TT, 0)) return false;
    for (u16 other = 1, last = lines(); other <= last; ++other) {
        const bool was_asked = other < line && cents_at(p_.p_QR, other) > 0;
        if (rlget(nullptr, p_.p_NM, other) == farmer && (was_asked || cents_at(p_.p_AM, other))) return false;
    }
    const Record name(rcredf(dbcur, farmer, gbl->namefile[dbcur]));
    if (user_agrees(("?" + text_in(name, rec::name::full_name) + " gets nothing for this hay - file anyway").c_str()))
        return false;
    go_to(pws, p_.p_CT, line);
    return true;
}

std::vector<DMA> HayPurchase::named() const
{
    std::vector<DMA> names;
    for (const u16 column : {p_.p_NM, p_.p_TK})
        for (u16 line = 1; line <= rllin(nullptr, column); ++line) names.push_back(rlget(nullptr, column, line));
    return names;
}

bool HayPurchase::refuses()
{
    if (Posted::refuses() || keeps_billed_lines(*this, billed_hay, billed_columns())) return true;
    const u16 last = lines();
    if (last > most_lines) return refuse(*this, p_.p_QR, "Invoice can't have more than 500 lines", most_lines);
    for (u16 line = 1; line <= last; ++line)
        if (lacks_something(line) || is_too_light(line) || pays_farmer_nothing(line)) return true;
    const bool moves_hay = rllin(nullptr, p_.p_IN) || rllin(nullptr, p_.p_TS);
    if (!rllin(nullptr, p_.p_NM) && !rllin(nullptr, p_.p_TK) && !moves_hay)
        return refuse(*this, p_.p_NM, "Name error: from whom it is bought is missing");
    show_totals();
    if (refuses_mark_of_paid(*this, is_paid_at_once())) return true;
    return lacks_total_account() || leaves_paid_names() || refuses_to_bill_twice(*this, head());
}

void HayPurchase::touches(Touched& t) const
{
    HayBill::touches(t);
    t.prompt(p_.p_TS);
}

// ---- Stacks

bool HayPurchase::move_stacks()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const i32 bales = i32(cents_at(p_.p_BA, line)), pounds = i32(cents_at(p_.p_QR, line));
        std::optional<i32> price;  // nothing for own hay that moves, or for a gift: the rest still costs what it did
        if (const i64 cents = cents_at(p_.p_CT, line)) price = i32(cents);
        if (!moved(move_hay(dbcur, {rlget(nullptr, p_.p_IN, line), -bales, -pounds, own_.address, {}}) &&
                   move_hay(dbcur, {rlget(nullptr, p_.p_TS, line), bales, pounds, own_.address, price})))
            return false;
    }
    return true;
}

bool HayPurchase::take_back_stacks()
{
    MMD* const bill = own_.record;
    for (u16 line = std::max(rllin(bill, hay::from_stack), rllin(bill, hay::to_stack)); line; --line) {
        const i32 bales = i32(s8btd(fdget(bill, hay::bales, line))),
                  pounds = i32(s8btd(fdget(bill, hay::pounds, line)));
        std::optional<i32> price;
        if (const uchar* text = fdget(bill, hay::ton_price, line); !is_blank(text)) price = i32(s8btd(text));
        if (!moved(take_back_hay(dbcur, {rlget(bill, hay::to_stack, line), bales, pounds, own_.address, price}) &&
                   take_back_hay(dbcur, {rlget(bill, hay::from_stack, line), -bales, -pounds, own_.address, {}})))
            return false;
    }
    return true;
}

// ---- Entries

static void add_shares(FundShares& all, const FundShares& more)
{
    for (const auto& [fund, amount] : more) all[fund] += amount;
}

bool HayPurchase::file_entry(const JournalMap& map, u16 payable, DMA name)
{
    const u16 flags = u16(TJ_ORDINARY | (is_paid_at_once() ? TJ_PAID : 0));
    add_shares(owed_by_[name], map.funds_owing(payable));
    const DMA entry = map.file({dbcur, dttos(text_of(p_.p_DT)), kind.entry_kind, name, own_.address, flags,
                                std::exchange(own_.entry, nullptr)});
    if (!entry) return false;
    const u16 place = u16(rllin(own_.record, POSTED_ENTRIES) + 1);
    rlput(own_.record, POSTED_ENTRIES, place, entry);
    if (place == 1) own_.entry_address = entry;
    return true;
}

// Whoever is named has an entry, also where nothing is owed: it keeps his name.
bool HayPurchase::post_farmer(u16 line)
{
    JournalMap map;
    const i64 amount = cents_at(p_.p_AM, line), fee = cents_at(p_.p_SF, line);
    if (const GL account = account_at(p_.p_AC, line); must_be_posted(own_.record, line, amount, account))
        map.add(own_.record, hay::entry, line, amount, placed_(account));
    if (fee) map.add(-fee, placed_(own_.scalefee_gl));
    map.add(own_.record, hay::payable_entry, line, -map.sum(), placed_(account_at(p_.p_TN, 0)));
    const u16 payable = u16(sbtos(fdget(own_.record, hay::payable_entry, line)));
    add_fund_lines(map, own_.company_defaults, payable);
    return file_entry(map, payable, rlget(nullptr, p_.p_NM, line));
}

bool HayPurchase::post_trucker(u16 line)
{
    const DMA trucker = rlget(nullptr, p_.p_TK, line);
    if (!trucker) return true;
    JournalMap map;
    const i64 amount = cents_at(p_.p_HH, line);
    map.add(own_.record, hay::haul_entry, line, amount, placed_(account_at(p_.p_FC, 0)));
    const u16 payable = map.add(-amount, placed_(account_at(p_.p_TN, 0)));
    add_fund_lines(map, own_.company_defaults, payable);
    return file_entry(map, payable, trucker);
}

bool HayPurchase::leaves_payer()
{
    const auto is_left = [this](const auto& paid) {
        return refuses_other_funds(*this, paid.second, owed_by_[paid.first]);
    };
    return std::any_of(paid_by_.begin(), paid_by_.end(), is_left);
}

bool HayPurchase::write_own()
{
    owed_by_.clear();
    MMD* const bill = own_.record;
    placed_ = Placing(*this, account_at(p_.p_TN, 0));
    empty_relation(bill, POSTED_ENTRIES);
    store_linked(bill, hay::from_stack, p_.p_IN);
    store_linked(bill, hay::to_stack, p_.p_TS);
    store_billed(bill, billed_hay, billed_columns());
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (rlget(nullptr, p_.p_NM, line) && !post_farmer(line)) return false;
    for (u16 line = 1, last = rllin(nullptr, p_.p_TK); line <= last; ++line)
        if (!post_trucker(line)) return false;
    const bool only_moves_hay = !rllin(bill, POSTED_ENTRIES);  // an entry of nothing keeps its day and account
    if (only_moves_hay && !post_farmer(1)) return false;
    return !leaves_payer() && settle() && move_stacks();
}

bool HayPurchase::take_back(Fate fate)
{
    if (fate == Fate::refiled) comes_back();
    paid_by_.clear();
    if (fate != Fate::refiled || !keeps_funds(own_.company_defaults)) return take_back_stacks();
    for (const OwedPart& part : parts_of(dbcur, own_.record))
        if (const Record entry(is_paid_to(part.name) ? rcred(dbcur, part.entry) : nullptr); entry)
            add_shares(paid_by_[part.name], funds_owing(entry, part.payable));
    return take_back_stacks();
}

}  // namespace balebuy
