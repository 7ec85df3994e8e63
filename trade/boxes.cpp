// Goods that are sold in boxes, by the pallet, or by what they have in common: lines that open a box and share its
// price, tags that stand for all the lots on a pallet, and an item that stands for its whole category.
#include "box_words.h"
#include "priced_lines.h"
#include "../document/proposals.h"
#include "rec/aux.h"
#include "rec/inv.h"

namespace trade
{

constexpr const char* boxes = "BOX";  // their category

static bool is_box(MMD* item) { return text_in(item, rec::inv::category) == boxes; }

// ---- Boxes

// Where a box begins that is typed on a line: above the whole kit, when it is typed among the parts of one.
static u16 top_of_box(u16 codes, u16 line)
{
    const auto code_at = [codes](u16 at) { return text_of(codes, at)[0]; };
    if (code_at(line) == LINE_BOX) return line;
    u16 top = line;
    if (line > 1 && code_at(line) != KIT && is_kit_part(code_at(u16(line + 1)))) --top;
    while (top > 1 && is_kit_part(code_at(top))) --top;
    return top;
}

// What stood on the line goes into the box; an empty line becomes its first one. Of a kit all parts go along.
bool PricedLines::opens_box(MMD* item, u16 line)
{
    if (!on_screen(c_.p_BOX) || !is_box(item)) return false;
    const DMA link = rlget(nullptr, c_.p_IN, line);
    const u16 box = top_of_box(c_.p_KT, line);
    if (text_of(c_.p_KT, line)[0] != LINE_BOX && before_[0] && before_[0] != link) {
        insert_line(box);
        const Record packed(rcred(m_.dbcur, before_[0]));
        std::array<DMA, 3> parts{before_[1], before_[2], before_[3]};
        set_line(c_.p_IN, u16(line + 1), packed ? item_text(m_.dbcur, packed, parts).c_str() : "");
        for (u16 i = 0; i < 4; ++i) rlput(nullptr, u16(c_.p_IN + i), u16(line + 1), before_[i]);
        set_link(c_.p_IN, box, fdget(item, rec::inv::number, 1), link);
    } else if (box != line) {
        delete_line(line);
        insert_line(box);
        set_link(c_.p_IN, box, fdget(item, rec::inv::number, 1), link);
    }
    set_line(c_.p_KT, box, "6");
    for (const u16 column : {c_.p_QO, c_.p_ND}) {
        if (!on_screen(column)) continue;
        set_line(column, box, "1");
        note_proposed(column, box);
    }
    price_line(box, item, true);
    show_total();
    if (m_.pws->G_action == EXIT_ENTER) go_to(m_.pws, c_.p_IN, u16(box + 1));
    return true;
}

// Boxes are numbered from the top. If the customer wants it so, their price is part of what each thing in them costs.
void PricedLines::place_boxes()
{
    if (!on_screen(c_.p_BOX)) return;
    if (on_screen(c_.p_BOXED)) fdput(nullptr, c_.p_BOXED, 0, fdget(nullptr, c_.p_UP, 0));
    if (ctext(fdget(nullptr, c_.p_KT, 0)).whole().find(char(LINE_BOX)) == std::string_view::npos) {
        fddel(nullptr, c_.p_BOX, 0);
        return;
    }
    const u16 count = lines();
    const auto opens = [this](u16 line) { return text_of(c_.p_KT, line)[0] == LINE_BOX; };
    u16 box = 0;
    i64 share_of_one = 0;
    for (u16 line = 1; line <= count; ++line) {
        if (opens(line)) {
            const Record item = item_at(line);
            std::string words(box_stands_out);
            words += "----------BOX " + std::to_string(++box) + "----------";
            words += box_stands_out_no_more;
            if (item) words += " " + text_in(item, rec::inv::description);
            set_line(c_.p_DS, line, words.c_str());
            i64 packed = 0;
            for (u16 n = u16(line + 1); n <= count && !opens(n) && rlget(nullptr, c_.p_IN, n); ++n)
                packed += quantity_in(text_of(c_.p_QO, n));
            share_of_one = shares_boxes() ? share(price_at(line), one_piece, packed) : 0;
        }
        const bool is_inside = box && rlget(nullptr, c_.p_IN, line);
        if (!is_inside) share_of_one = 0;
        set_line(c_.p_BOX, line, is_inside ? std::to_string(box).c_str() : "");
        if (!on_screen(c_.p_BOXED)) continue;
        if (opens(line) || !share_of_one) continue;
        const i64 price = price_at(line) + share_of_one;
        put_cents(c_.p_BOXED, line, shows_cents(c_.p_UP) ? share(price, 1, 100) : price);
    }
}

void PricedLines::choose_box()
{
    const u16 line = m_.pws->G_fldlin;
    PickList list(
        m_.pws,
        {{"BoxCode", COL_ID, 90}, {"Dimensions", COL_TEXT, 220}, {"Weight", COL_MONEY, 70}, {"Cost", COL_MONEY, 80}});
    constexpr char picture[] = "###,###^##";
    for (Walk all(m_.dbcur, gbl->invix2[m_.dbcur], ctext(boxes)); const DMA address : all) {
        const Record item(rcredf(m_.dbcur, address, gbl->invfile[m_.dbcur]));
        if (!item) continue;
        list.add(address, {fdget(item, rec::inv::number, 1), fdget(item, rec::inv::description, 1),
                           listed_amount(s8btd(fdget(item, rec::inv::weight, 1)), picture).c_str(),
                           listed_amount(share(usual_price(m_.dbcur, item), 1, 100), picture).c_str()});
    }
    const DMA chosen = list.empty() ? 0 : list.choice();
    const Record box(chosen ? rcred(m_.dbcur, chosen) : nullptr);
    if (!box || !begin_change(m_)) return;
    for (u16 i = 0; i < 4; ++i) before_[i] = rlget(nullptr, u16(c_.p_IN + i), line);
    set_link(c_.p_IN, line, fdget(box, rec::inv::number, 1), chosen);
    m_.pws->G_action = EXIT_ENTER;
    opens_box(box, line);
}

// ---- Pallets

struct OnPallet {
    DMA record;
    i64 quantity;
};
// Items or their lots that stand on the pallet with this tag.
static std::vector<OnPallet> on_pallet(u16 dbcur, MMD* index, const std::string& tag, int quantities)
{
    std::vector<OnPallet> all;
    constexpr size_t most_lots = 10;
    for (Walk found(dbcur, index, ctext(tag.c_str())); const DMA address : found) {
        const Record record(rcred(dbcur, address));
        if (record) all.push_back({address, s8btd(fdget(record, quantities, found.column<u16>(1)))});
        if (all.size() == most_lots) break;
    }
    return all;
}

// "+" is the next tag after the one above, "57" the same one with another end.
static std::string whole_tag(PWS* pws, u16 column, u16 line)
{
    const std::string above = line > 1 ? text_in(nullptr, column, u16(line - 1)) : "";
    std::string typed(ctext(pws->G_kout).line());
    if (typed.empty() && asks_by_sign(pws) && !above.empty()) {
        uchar next[100];
        typed = reinterpret_cast<char*>(incdoc(cpn(above.c_str(), next, 90)));
        pws->G_action = EXIT_ENTER;
    } else if (!typed.empty() && typed.size() < above.size()) {
        typed = above.substr(0, above.size() - typed.size()) + typed;
    }
    set_line(column, line, typed.c_str());
    return typed;
}

// The lots on a pallet, one a line, until what is wanted has been found. What it lacks waits for the next tag.
void PricedLines::take_lots(std::span<const std::pair<DMA, i64>> lots, MMD* item, u16 line)
{
    const u16 tags = m_.pws->G_prompt;
    const auto place = [&](DMA lot, i64 quantity) {
        const bool has_usual_words = text_in(nullptr, c_.p_DS, line) == words_for(item, line);
        DMA parts[] = {0, lot};
        set_link(c_.p_IN, line, item_text(m_.dbcur, item, parts).c_str(), item->MMD_RCD->RCD_mlDMA);
        rlput(nullptr, u16(c_.p_IN + 2), line, lot);
        for (const u16 column : {c_.p_QO, c_.p_ND})
            if (on_screen(column)) set_line(column, line, quantity_text(quantity).c_str());
        if (is_blank(text_of(c_.p_DS, line))) take_item(item, line);
        if (has_usual_words) set_line(c_.p_DS, line, words_for(item, line).c_str());
        item_placed(line, item, {});  // each may cost something else
        show_amount(line);
    };
    const auto go_on = [&] {  // with all that was agreed
        copy_line(line++);
        set_line(tags, line, "");
    };
    const bool takes_all = is_blank(text_of(c_.p_QO, line));
    i64 rest = takes_all ? Quantity() : quantity_in(text_of(c_.p_QO, line));
    for (size_t i = 0; i < lots.size() && (takes_all || !i || rest > 0); ++i) {
        if (i) go_on();
        const i64 taken = takes_all ? lots[i].second : std::min(rest, lots[i].second);
        place(lots[i].first, taken);
        rest -= taken;
    }
    if (takes_all || rest <= 0) return;
    go_on();
    place(0, rest);
    go_to(m_.pws, tags, line);
}

void PricedLines::enter_pallet()
{
    PWS* const pws = m_.pws;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (leads_elsewhere(pws) || change_refused(m_)) return;
    const std::string tag = whole_tag(pws, column, line);
    if (tag.empty()) return;
    const auto refuse_it = [&](const char* why) {
        message(MSGF_TIMED, why);
        set_line(column, line, "");
        go_to(pws, column, line);
    };
    const DMA wanted = rlget(nullptr, c_.p_IN, line), wanted_lot = rlget(nullptr, u16(c_.p_IN + 2), line);
    const auto items = on_pallet(m_.dbcur, gbl->invix5[m_.dbcur], tag, rec::inv::pallet_quantity);
    const auto found =
        std::find_if(items.begin(), items.end(), [&](const OnPallet& p) { return !wanted || p.record == wanted; });
    if (items.empty()) return refuse_it("Pallet is empty");
    if (found == items.end()) return refuse_it("Pallet doesn't contain this item");
    if (found->quantity <= 0) return refuse_it("Pallet is empty");
    std::vector<std::pair<DMA, i64>> lots;
    i64 sum = 0;
    for (const OnPallet& lot : on_pallet(m_.dbcur, gbl->invauxix5[m_.dbcur], tag, rec::aux::pallet_quantity)) {
        sum += lot.quantity;
        if (!wanted_lot || lot.record == wanted_lot) lots.emplace_back(lot.record, lot.quantity);
    }
    if (lots.empty()) return refuse_it(wanted_lot ? "Pallet doesn't contain this lot" : "Pallet tag has no lot");
    if (wanted_lot && lots[0].second > found->quantity) return refuse_it("Pallet tag has invalid lot quantity");
    if (!wanted_lot && sum != found->quantity)
        return refuse_it("This pallet tag's lot quantities\rdon't equal its item quantity");
    const Record item(rcred(m_.dbcur, found->record));
    take_lots(lots, item, line);
    show_total();
}

// ---- Categories

bool leads_category(MMD* item)
{
    const std::string category = text_in(item, rec::inv::category);
    return !category.empty() && !cmpbn(category.c_str(), fdget(item, rec::inv::number, 1));
}

bool stands_for(MMD* ordered, MMD* item)
{
    return leads_category(ordered) && text_in(ordered, rec::inv::category) == text_in(item, rec::inv::category);
}

DMA leader_of(u16 dbcur, MMD* item)
{
    const DMA address = find_text(dbcur, gbl->invix1[dbcur], text_in(item, rec::inv::category).c_str());
    const Record leader(address ? rcredf(dbcur, address, rec::inv::file) : nullptr);
    return leader && stands_for(leader, item) ? address : 0;
}

std::vector<PricedLines::Member> PricedLines::members_of(MMD* head) const
{
    const std::string category = text_in(head, rec::inv::category);
    std::vector<Member> members;
    for (Walk all(m_.dbcur, gbl->invix2[m_.dbcur], ctext(category.c_str())); const DMA address : all) {
        const bool is_head = address == head->MMD_RCD->RCD_mlDMA;
        const Record member(is_head ? nullptr : rcredf(m_.dbcur, address, gbl->invfile[m_.dbcur]));
        if (!member) continue;
        i64 left = in_stock(member);
        for (u16 n = 1; n <= rllin(nullptr, c_.p_IN); ++n)
            if (rlget(nullptr, c_.p_IN, n) == address) left -= quantity_in(text_of(c_.p_QO, n));
        members.push_back({address, std::max<i64>(left, 0), 0});  // some are sold before their bill comes
    }
    return members;
}

// In whole pieces. What rounding leaves goes to the last one, and what it lacks comes from the largest.
void PricedLines::share_out(std::vector<Member>& members, i64 wanted, i64 available)
{
    i64 rest = wanted;
    for (Member& member : members) {
        member.quantity = share(share(wanted, member.available, available), 1, one_piece) * one_piece;
        rest -= std::max<i64>(member.quantity, 0);
    }
    std::erase_if(members, [](const Member& member) { return member.quantity <= 0; });
    if (members.empty()) return;
    i64& last = members.back().quantity;
    last += rest;
    if (last > 0) return;
    const i64 missing = one_piece - std::exchange(last, one_piece);
    std::ranges::max_element(members, {}, &Member::quantity)->quantity -= missing;
}

// On the terms of the line, which is a copy of the one that named the category.
void PricedLines::place_as_agreed(MMD* member, u16 line, bool has_usual_words)
{
    if (has_usual_words) set_line(c_.p_DS, line, words_for(member, line).c_str());
    for (const GoodsColumn& of : goods_columns())
        if (on_screen(of.column)) put_account(of.column, line, {}, "");
    item_placed(line, member, {});
    note_proposed(c_.p_XP, line);  // a sum that was typed was for all of them
    show_amount(line);
}

// So many of any of them, by what there is of each. Empty: there are none, and the user knows it.
std::vector<PricedLines::Member> PricedLines::shares_of(MMD* head, i64 wanted) const
{
    std::vector<Member> members = members_of(head);
    i64 available = 0;
    for (const Member& member : members) available += member.available;
    if (available <= 0 && wanted && (wanted < 0) != takes_back())  // they come back to where none is left
        for (Member& member : members) available += member.available = one_piece;
    if (!members.empty() && (available <= 0 || !wanted)) {
        message(MSGF_ATTENTION | MSGF_TIMED, "Insufficient quantity on hand");
        return {};
    }
    share_out(members, std::abs(wanted), available);
    for (Member& member : members)
        if (wanted < 0) member.quantity = -member.quantity;
    return members;
}

u16 PricedLines::share_out_category(u16 line, Shared terms)
{
    const Record item = item_at(line);
    if (!item || !leads_category(item)) return 0;
    const i64 ordered = quantity_in(text_of(c_.p_QO, line));
    const bool is_all = !on_screen(c_.p_ND) || is_blank(text_of(c_.p_ND, line));
    const i64 wanted = is_all ? ordered : quantity_in(text_of(c_.p_ND, line));  // some may be shipped later
    if (ordered && !wanted) return 0;
    const std::vector<Member> members = shares_of(item, wanted);
    const bool is_agreed = terms == Shared::as_agreed,
               has_usual_words = text_in(nullptr, c_.p_DS, line) == words_for(item, line);
    const std::string code = text_in(nullptr, c_.p_KT, line);  // in a kit all of them are its parts
    i64 rest = is_agreed && on_screen(c_.p_XP) ? cents_at(c_.p_XP, line) : 0;
    const u16 first = line;
    for (const Member& own : members) {
        const bool is_last = &own == &members.back();
        if (line != first && is_agreed) copy_line(u16(line - 1));
        if (line != first && !is_agreed) {
            insert_line(line);
            set_line(c_.p_KT, line, code.c_str());
        }
        const Record member(rcred(m_.dbcur, own.item));
        for (u16 part = 1; part < 4; ++part) rlput(nullptr, u16(c_.p_IN + part), line, 0);
        set_link(c_.p_IN, line, fdget(member, rec::inv::number, 1), own.item);
        const i64 later = is_last ? std::max<i64>(ordered - wanted, 0) : 0;
        for (const auto& [column, more] : {std::pair{c_.p_QO, later}, {c_.p_ND, i64(0)}})
            if (on_screen(column)) set_line(column, line, quantity_text(own.quantity + more).c_str());
        if (is_agreed)
            place_as_agreed(member, line, has_usual_words);
        else
            take_item(member, line);
        if (rest && is_last) put_cents(c_.p_XP, line, rest);  // all of them cost what any did
        if (rest) rest -= cents_at(c_.p_XP, line);
        ++line;
    }
    if (!members.empty()) note_followers(first, u16(line - 1));
    return u16(members.size());
}

// The customer was told what any of them costs. What went as it was ordered left no stock, and comes back to none.
void PricedLines::share_out_ordered(std::initializer_list<MMD*> invoices)
{
    std::set<DMA> went_as_ordered;
    for (MMD* const invoice : invoices)
        for (u16 line = 1; invoice && line <= rllin(invoice, rec::item_si::item); ++line)
            went_as_ordered.insert(rlget(invoice, rec::item_si::item, line));
    for (u16 line = 1, taken = 1; line <= rllin(nullptr, c_.p_IN); line = u16(line + taken)) {
        const bool is_ordered =
            quantity_in(text_of(c_.p_QO, line)) && !went_as_ordered.contains(rlget(nullptr, c_.p_IN, line));
        taken = std::max<u16>(is_ordered ? share_out_category(line, Shared::as_agreed) : u16(0), 1);
    }
}

}  // namespace trade
