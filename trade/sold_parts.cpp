// Serial numbers, lots and locations: which of an item's are sold.
#include "priced_lines.h"
#include "../document/proposals.h"
#include "invoices.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/item_si.h"
#include <limits>
#include <set>

namespace trade
{

namespace
{

// Lets a clerk pick which serial numbers, lots or locations of an item a line sells, and keeps
// account of gift certificates, which are lots whose stock is money. parts_of gathers what can be
// sold, choose_parts lets the clerk take from it, and sell_part writes each taken part on a line
// of its own. Certificates pay with negative amounts, and a credit gives back money before it
// gives back certificates. Cents are multiplied by 100 where they meet prices or stock, which have
// 4 decimals.
struct Part {
    DMA address;
    u16 kind;     // bits of its record
    i64 on_hand;  // 4 decimals
};

// The serial flag is tested first and decides alone; what has neither flag counts as a lot. The
// result is the offset of the link behind p_IN and, less one, the index into part_words.
u16 prompts_behind(const Part& part)  // the item: its serial number, lot, location
{
    return part.kind & rec::aux::f_serial ? 1 : part.kind & rec::aux::f_location ? 3 : 2;
}

constexpr const char* part_words[] = {", SN:", ", Lot:", ", Loc:"};  // in the order of the prompts behind the item

// A number that was added as its goods came often names no item: any may bear it. It is this item's where it has stock.
void add_stocked_parts(u16 dbcur, DMA address, std::vector<Part>& parts)
{
    const Record item(rcredf(dbcur, address, gbl->invfile[dbcur]));
    // Marks the border in the list: parts before it came with their quantity and keep it, those
    // added from here on are summed over the stock lines.
    const size_t own = parts.size();
    for (u16 line = 1; item && line <= fdlin(item, rec::inv::stock_quantity); ++line) {
        const i64 quantity = s8btd(fdget(item, rec::inv::stock_quantity, line));
        DMA at = 0;
        for (const int link : {rec::inv::stock_serial, rec::inv::stock_lot, rec::inv::stock_location})
            if (!at) at = rlget(item, link, line);
        const auto listed = std::find_if(parts.begin(), parts.end(), [at](const Part& p) { return p.address == at; });
        if (listed != parts.end()) {
            if (size_t(listed - parts.begin()) >= own) listed->on_hand += quantity;
            continue;
        }
        const Record part(at ? rcredf(dbcur, at, gbl->invauxfile[dbcur]) : nullptr);
        // A record that can't be read counts as dormant, and so is skipped like one that names an
        // item of its own.
        const u16 kind = part ? fixget<u16>(part, rec::aux::flags) : rec::aux::f_dormant;
        if (!(kind & rec::aux::f_dormant) && !rlget(part, rec::aux::item, 0)) parts.push_back({at, kind, quantity});
    }
    // Only now are the sums complete: stock lines of -2 and 5 leave 3 of a number, though the
    // first alone would have thrown it out.
    parts.erase(std::remove_if(parts.begin() + own, parts.end(), [](const Part& p) { return p.on_hand <= 0; }),
                parts.end());
}

// Those that are there. A place may be empty and still be named.
std::vector<Part> parts_of(u16 dbcur, DMA item)
{
    constexpr uchar dormant = 0x1, location = 0x8;
    std::vector<Part> parts;
    for (Walk own(dbcur, gbl->invauxix4[dbcur], item); const DMA at : own) {
        const uchar kind = own.column<uchar>(1);
        // The index column already tells what is dormant, so those records are not read.
        const Record part(kind & dormant ? nullptr : rcredf(dbcur, at, gbl->invauxfile[dbcur]));
        if (!part) continue;
        const i64 on_hand = parts_on_hand(part);
        if (on_hand > 0 || kind & location) parts.push_back({at, fixget<u16>(part, rec::aux::flags), on_hand});
    }
    // Goes last, because it has to see which parts are listed already.
    add_stocked_parts(dbcur, item, parts);
    return parts;
}

std::string shown_quantity(i64 quantity)
{
    // Two of the 4 decimals are dropped: 12.5 is held as 125000 and shown from 1250. Zero stays
    // blank.
    return quantity ? listed_amount(share(quantity, 1, 100), "########^##") : "";
}

}  // namespace

// Of a lot as many as are still wanted, and no more than it has.
void PricedLines::sell_part(u16 line, DMA address, i64 quantity)
{
    const Record record(rcredf(m_.dbcur, address, gbl->invauxfile[m_.dbcur]));
    const Record item = item_at(line);
    if (!record || !item) return;
    const Part part{address, fixget<u16>(record, rec::aux::flags), quantity};
    for (const u16 column : {c_.p_QO, c_.p_ND})
        if (on_screen(column)) set_line(column, line, quantity_text(quantity).c_str());
    std::string words = text_in(nullptr, c_.p_DS, line);
    if (words == words_for(item, line)) words = text_in(item, rec::inv::description);  // without the part before
    // One of the three links is set and the other two are cleared, so a lot chosen after a serial
    // number does not leave both on the line.
    for (u16 i = 1; i <= 3; ++i) rlput(nullptr, u16(c_.p_IN + i), line, i == prompts_behind(part) ? address : 0);
    const std::string name = text_in(record, rec::aux::number);
    set_line(c_.p_IN, line, (text_in(item, rec::inv::number) + "." + name).c_str());
    // Cuts at the first mark of each kind, so "Saw, SN:12" ends as "Saw, Lot:7"; whatever stood
    // behind the mark goes too. Without a mark, find gives npos and the words stay whole.
    for (const char* const word : part_words) words = words.substr(0, words.find(word));
    set_line(c_.p_DS, line, (words + part_words[prompts_behind(part) - 1u] + name).c_str());
    item_placed(line, item, {});  // each may cost something else
    show_amount(line);
}

// Another serial number, lot or place is named where the one before was, among whatever else the clerk has written.
void PricedLines::name_parts_again(u16 line, std::span<const DMA> before)
{
    std::string words = text_in(nullptr, c_.p_DS, line);
    // before must hold one link for each prompt behind the item, in the same order, as both are
    // read by the same index.
    for (u16 i = 0; i < m_.links_behind(c_.p_IN); ++i) {
        const DMA now = rlget(nullptr, u16(c_.p_IN + 1 + i), line);
        // Gives the two ways a part may be written, in a fixed order, so that an old wording is
        // replaced by the new one of the same kind. No part gives empty strings, and the old
        // mention is then deleted.
        const auto names = [&](DMA address) -> std::array<std::string, 2> {
            const Record part(address ? rcredf(m_.dbcur, address, gbl->invauxfile[m_.dbcur]) : nullptr);
            if (!part) return {};
            return {part_words[i] + text_in(part, rec::aux::number), part_in_words(i, part)};
        };
        if (now == before[i]) continue;
        const auto was = names(before[i]), is = names(now);
        for (size_t way = 0; way < was.size(); ++way) {
            // An empty wording would be found at position 0, so it is treated as not found.
            const size_t at = was[way].empty() ? words.npos : words.find(was[way]);
            const size_t end = at + was[way].size();
            // The match must end at a comma or at the end of the text, or SN:12 would be replaced
            // inside SN:123.
            if (at != words.npos && (end == words.size() || words[end] == ',')) words.replace(at, end - at, is[way]);
        }
    }
    set_line(c_.p_DS, line, words.c_str());
}

void PricedLines::choose_parts(u16 line)
{
    unhelp();
    const DMA item = rlget(nullptr, c_.p_IN, line);
    if (!item) return void(message(MSGF_TIMED, "You must specify an item first"));
    std::vector<Part> parts = parts_of(m_.dbcur, item);
    std::erase_if(parts, [&](const Part& part) {  // each machine is sold once
        // Only serial numbers are barred by other lines; a lot or location may stand on several.
        for (u16 other = 1; part.kind & rec::aux::f_serial && other <= rllin(nullptr, u16(c_.p_IN + 1)); ++other)
            if (other != line && rlget(nullptr, u16(c_.p_IN + 1), other) == part.address) return true;
        return false;
    });
    if (parts.empty()) return void(message(MSGF_NOTE | MSGF_LOG, "No serial/lot/location numbers found"));

    // Read once, because sell_part overwrites this field with the quantity of the first part,
    // while still_wanted needs the whole order up to the last message.
    const i64 ordered = quantity_in(text_of(c_.p_QO, line));
    std::vector<std::pair<DMA, i64>> taken;
    const auto still_wanted = [&] {
        i64 rest = ordered;
        for (const auto& [part, quantity] : taken) rest -= quantity;
        return rest;
    };
    const std::string words = text_in(nullptr, c_.p_DS, line) + " - " + text_in(nullptr, c_.p_IN, line);
    PickList list(m_.pws, {{"Serial/Lot #", COL_TEXT, 140},
                           {"Available", COL_QUANTITY, 90},
                           {"Taken", COL_QUANTITY, 70},
                           {"Description", COL_TEXT, 180}});
    list.set_title(("Select " + quantity_text(ordered) + ": " + words).c_str());
    list.take_several();
    const auto show = [&](const Part& part, i64 quantity) {
        const Record record(rcredf(m_.dbcur, part.address, gbl->invauxfile[m_.dbcur]));
        if (record)
            list.add(part.address, {fdget(record, rec::aux::number, 1), shown_quantity(part.on_hand).c_str(),
                                    shown_quantity(quantity).c_str(), fdget(record, rec::aux::description, 1)});
    };
    for (const Part& part : parts) show(part, 0);
    list.choose([&](DMA chosen, bool is_taken) {
        // What was taken from this part before is dropped first, so that choosing it again doesn't
        // reduce what is still wanted by its own old quantity.
        std::erase_if(taken, [chosen](const auto& t) { return t.first == chosen; });
        const auto part =
            std::find_if(parts.begin(), parts.end(), [chosen](const Part& p) { return p.address == chosen; });
        if (is_taken && part != parts.end()) {
            // A serial number gives one piece, a stocked part what it has, and an empty location
            // all that is ordered. With 5 ordered, a lot of 3 gives 3, and a lot of 4 after it
            // gives the 2 still wanted.
            const i64 room = part->kind & rec::aux::f_serial ? one_piece : part->on_hand > 0 ? part->on_hand : ordered;
            taken.emplace_back(chosen, std::min(room, still_wanted()));
        }
        // A part just taken is the last in taken, so back() is its quantity.
        if (part != parts.end()) show(*part, is_taken ? taken.back().second : 0);
        return still_wanted() > 0;
    });
    for (size_t i = 0; i < taken.size(); ++i) {
        const u16 own = u16(line + i);
        if (i) copy_line(u16(own - 1));
        sell_part(own, taken[i].first, taken[i].second);
    }
    show_total();
    if (taken.empty() || still_wanted() <= 0) return;
    const std::string chosen = quantity_text(ordered - still_wanted()) + " of " + quantity_text(ordered);
    message(MSGF_TIMED, ("Only " + chosen + " chosen. Sell the rest on another line.").c_str());
}

// What stays here this time needs no serial number yet.
bool PricedLines::lacks_part(u16 line) const { return counted(line) && trade::lacks_part(linked_goods(c_.p_IN, line)); }

void PricedLines::ask_parts(u16 line)
{
    if (!lacks_part(line)) return;
    choose_parts(line);
    // The clerk may have left the list without a choice, so the line is tested again before the
    // cursor is sent back to the item.
    if (!lacks_part(line)) return;
    const char* const wanted = "Choose the serial number, lot or location that is sold.";
    message(MSGF_NOTE | MSGF_LOG, part_is_required(linked_goods(c_.p_IN, line), wanted).c_str());
    go_to(m_.pws, c_.p_IN, line);
}

// ---- Gift certificates

i64 PricedLines::left_of_certificate(u16 line, const std::vector<Goods>& before, bool is_credit) const
{
    // Finds what the certificate can still bear for this line, with 4 decimals: its stock, changed
    // by the goods in before and by the other lines on the screen, but not by this line. With
    // 500000 on hand and another line of a sale paying 20.00 (-2000 cents), 300000 is left.
    const Record item = item_at(line);
    const DMA address = rlget(nullptr, u16(c_.p_IN + 2), line);
    const Record certificate(rcredf(m_.dbcur, address, gbl->invauxfile[m_.dbcur]));
    // The largest number stands for no limit, which holds for other items and for credits that
    // name no certificate.
    if (!is_certificate(item) || (is_credit && !certificate)) return std::numeric_limits<i64>::max();
    if (!certificate) return 0;  // nobody could tell how often it has paid
    i64 left = parts_on_hand(certificate);
    for (const Goods& g : before)
        if (g.lot == address) left += share(g.quantity, g.price, one_piece);
    for (u16 n = 1; n <= rllin(nullptr, c_.p_IN); ++n)
        if (n != line && rlget(nullptr, u16(c_.p_IN + 2), n) == address)
            left += cents_at(c_.p_XP, n) * (is_credit ? -100 : 100);
    return std::max<i64>(left, 0);
}

bool PricedLines::refuses_spent_credit(const std::vector<Goods>& before)
{
    // Lines without a limit get the largest number from left_of_certificate and so pass. The first
    // line beyond its limit is refused, and later ones are not looked at.
    for (u16 line = 1, last = rllin(nullptr, c_.p_IN); line <= last; ++line)
        if (const i64 left = left_of_certificate(line, before, true); left < cents_at(c_.p_XP, line) * 100)
            return refuse(m_, c_.p_UP, certificate_left(left).c_str(), line);
    return false;
}

i64 PricedLines::paid_by_certificate(u16 line) const
{
    // A certificate pays where its amount is negative: -2500 cents pay 2500. One that is being
    // sold has a positive amount and counts as 0.
    const i64 paid = -cents_at(c_.p_XP, line);
    return paid > 0 && is_certificate(item_at(line)) ? paid : 0;
}

i64 PricedLines::paid_by_certificates() const
{
    i64 paid = 0;
    for (u16 line = 1, last = lines(); line <= last; ++line) paid += paid_by_certificate(line);
    return paid;
}

u16 PricedLines::pay_less_by_certificate(i64 less)
{
    // Works from the last line up and returns the topmost line it changed, or 0. To take off 3000
    // cents where the last line pays 2000 and the one above it 5000, the last falls to 0 and the
    // other to 4000.
    u16 line = u16(lines() + 1), first = 0;
    while (less > 0 && --line) {
        const i64 own = std::min(less, paid_by_certificate(line));
        if (!own) continue;
        // Where the quantity is negative, amount and price have opposite signs, so the price must
        // move down for the amount to move up.
        put_price(line, UnitPrice(price_at(line) + (counted(line) < 0 ? -own : own) * 100));
        put_cents(c_.p_XP, line, cents_at(c_.p_XP, line) + own);
        less -= own;
        first = line;
    }
    return first;
}

// What no other memo has given back to it. What the clerk has typed stays.
void PricedLines::give_back_to_certificates(const Invoice& sale)
{
    std::set<DMA> known;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const DMA certificate = rlget(nullptr, u16(c_.p_IN + 2), line);
        if (!certificate || cents_at(c_.p_XP, line) > 0 || was_typed(c_.p_UP, line) || was_typed(c_.p_XP, line) ||
            !is_certificate(item_at(line)))
            continue;
        // What is left is reckoned for the sale as a whole, so the first line of a certificate
        // gets all of it and a later one gets 0, or it would be given back twice.
        const i64 left = known.insert(certificate).second ? left_to_certificate(sale, certificate) : 0;
        put_price(line, UnitPrice(-left * 100));
        put_cents(c_.p_XP, line, -left);
    }
}

i64 PricedLines::left_to_certificate(const Invoice& sale, DMA certificate) const
{
    const auto paid = [certificate](const Invoice& i) { return paid_with(i, certificate); };
    return std::max<i64>(left_by_memos(m_, sale, paid), 0);
}

i64 PricedLines::take_off_money_first(const Invoice& sale, i64 total)
{
    // Certificates get back only what the money left of the sale can't cover. With 70.00 left and
    // a memo of 60.00 after 30.00 by certificate, the certificate falls by 10.00 to 20.00 and the
    // memo rises to 70.00. If the memo already exceeds what is left, nothing changes.
    const i64 given = sale ? paid_by_certificates() : 0;
    if (given) pay_less_by_certificate(left_by_memos(m_, sale, standing_total) - total);
    return given ? total + given - paid_by_certificates() : total;
}

u16 PricedLines::add_certificates_of(const Invoice& sale, i64 total)
{
    namespace si = rec::item_si;
    if (!sale || why_not_credited(sale)) return 0;
    const Invoice filed = m_.block.record ? read_invoice(m_.dbcur, m_.block.address) : Invoice();
    // The part of the total that goes beyond the money left of the sale: a total of 90.00 with
    // 70.00 left gives certificates up to 20.00.
    i64 beyond = total - std::max<i64>(left_by_memos(m_, sale, standing_total), 0);
    if (filed && total <= -standing_total(filed)) return 0;  // it was agreed so
    const u16 above = lines();
    std::set<DMA> known;
    // Certificates already on the screen are known from the start and get no second line.
    for (u16 line = 1; line <= above; ++line) known.insert(rlget(nullptr, u16(c_.p_IN + 2), line));
    for (u16 from = 1; beyond > 0 && from <= rllin(sale.record, si::lot); ++from) {
        const DMA certificate = rlget(sale.record, si::lot, from);
        // The insertion also fails for a certificate that the sale names twice; its rest covers
        // the whole sale and may be used once.
        const i64 own = known.insert(certificate).second ? std::min(beyond, left_to_certificate(sale, certificate)) : 0;
        const Record item(own ? rcredf(m_.dbcur, rlget(sale.record, si::item, from), gbl->invfile[m_.dbcur]) : nullptr);
        const Record part(item ? rcredf(m_.dbcur, certificate, gbl->invauxfile[m_.dbcur]) : nullptr);
        if (!part) continue;
        const u16 line = u16(lines() + 1);
        for (const u16 column : {c_.p_QO, c_.p_ND})
            if (on_screen(column)) set_line(column, line, "1");
        set_link(c_.p_IN, line, (text_in(item, rec::inv::number) + "." + text_in(part, rec::aux::number)).c_str(),
                 item->MMD_RCD->RCD_mlDMA);
        rlput(nullptr, u16(c_.p_IN + 2), line, certificate);
        take_item(item, line);
        // Price and amount are written after take_item, so that they stand whatever it has filled
        // in.
        put_price(line, UnitPrice(-own * 100));
        put_cents(c_.p_XP, line, -own);
        beyond -= own;
    }
    return lines() > above ? u16(above + 1) : u16(0);
}

const char* PricedLines::says_nothing_of(i64 total, const char* is_zero) const
{
    if (total < 0 && takes_back()) return "With a minus, this credit charges the customer";
    // A total of zero needs no remark when certificates have paid; nullptr means there is nothing
    // to say.
    return total || paid_by_certificates() ? nullptr : is_zero;
}

std::string PricedLines::certificate_left(i64 left)
{
    // left has 4 decimals, as quantities have, and is not in cents; hence quantity_text.
    return "Gift Certificate has only $" + quantity_text(left) + " remaining";
}

}  // namespace trade
