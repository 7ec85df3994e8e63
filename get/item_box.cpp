// The box that shows an item with its stock by serial number, lot and location, its prices and notes.
#include "items.h"

namespace
{

struct Slot {
    DMA serial, lot, location;
    i64 quantity;
    bool committed;  // ordered without a location: taken from nowhere yet
};
constexpr size_t table_rows = 6;

struct Stock {
    std::vector<Slot> slots;
    i64 rest = 0, on_hand = 0, coming = 0, available = 0;

    void add(const Slot& line)
    {
        for (Slot& slot : slots) {
            if (slot.serial != line.serial || slot.lot != line.lot || slot.location != line.location ||
                slot.committed != line.committed)
                continue;
            slot.quantity += line.quantity;
            return;
        }
        if (slots.size() < table_rows)
            slots.push_back(line);
        else
            rest += line.quantity;
    }
};

// "12.5"; below zero red and in brackets.
std::string quantity(i64 value, const char* before)
{
    const std::string digits =
        reinterpret_cast<const char*>(decimal(std::to_string(value < 0 ? -value : value).c_str(), 4));
    uchar text[40];
    rmvtrlz(cpn(digits.c_str(), text, 39));
    const std::string shown = value ? reinterpret_cast<char*>(text) : "0";
    const std::string at(before);
    if (value >= 0) return at.empty() ? shown : "{{" + at + "}}" + shown;
    return "{{" + (at.empty() ? "" : at + ",") + "c=ired}}<" + shown + ">{{c=}}";
}

Stock stock_of(const ItemSearch& s, MMD* item, const ItemParts& parts)
{
    Stock stock;
    const bool as_amount = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount;
    if (as_amount) {
        const Record lot(rcredf(s.dbcur, parts.lot, gbl->invauxfile[s.dbcur]));
        stock.on_hand = lot ? parts_on_hand(lot) : 0;
    } else {
        const u16 lines = fdlin(item, rec::inv::stock_quantity);
        for (u16 line = 1; line <= lines; ++line) {
            const Slot slot{rlget(item, rec::inv::stock_serial, line), rlget(item, rec::inv::stock_lot, line),
                            rlget(item, rec::inv::stock_location, line), stock_quantity(item, line), false};
            if (!parts.fits(slot.serial, slot.lot, slot.location)) continue;
            stock.on_hand += slot.quantity;
            stock.add(slot);
        }
    }
    stock.available = stock.on_hand;
    visit_orders(s.dbcur, item, orders_out, [&](MMD* order, u16 line, i64 ordered) {
        const Slot slot{rlget(order, orders_out.serial, line), rlget(order, orders_out.lot, line),
                        rlget(order, orders_out.location, line), -ordered, !rlget(order, orders_out.location, line)};
        if (!parts.fits(slot.serial, slot.lot, slot.location)) return;
        stock.available -= ordered;
        if (!as_amount) stock.add(slot);
    });
    visit_orders(s.dbcur, item, orders_in, [&](MMD* order, u16 line, i64 ordered) {
        if (parts.fits(rlget(order, orders_in.serial, line), rlget(order, orders_in.lot, line),
                       rlget(order, orders_in.location, line)))
            stock.coming += ordered;
    });
    stock.available += stock.coming;
    return stock;
}

std::string stock_text(u16 dbcur, const Stock& stock)
{
    const bool table = std::any_of(stock.slots.begin(), stock.slots.end(),
                                   [](const Slot& slot) { return slot.serial || slot.lot || slot.location; });
    std::string text;
    if (table) {
        text = "\xFE{{a=0}}S/N{{100}}Lot{{160}}Location{{240}}Quantity{{x0,y19,hl300}}";
        for (const Slot& slot : stock.slots)
            text += "\xFE{{l97}}" + number_of(dbcur, slot.serial) + "{{100,l57}}" + number_of(dbcur, slot.lot) +
                    "{{160,l77}}" + (slot.committed ? "[Committed]" : number_of(dbcur, slot.location)) +
                    quantity(slot.quantity, "240");
        if (stock.rest) text += "\xFE..." + quantity(stock.rest, "240");
        text += "{{x237,y19,hl63}}";
    }
    text += table ? "\xFE{{168}}{On Hand:}{{240}}" : "\xFE{On Hand:}{{x66}} ";
    text += quantity(stock.on_hand, "");
    // The list of items counts only what is there: the difference is told here.
    if (stock.coming)
        text += (table ? "\xFE{{168}}{Ordered:}{{240}}" : "\xFE{Ordered:}{{x66}} ") + quantity(stock.coming, "");
    text += table ? "\xFE{{168}}{Available:}{{240}}" : "\xFE{Available:}{{x66}} ";
    return text + quantity(stock.available, "");
}

std::string price_text(MMD* item)
{
    if (!*fdget(item, rec::inv::price_level, 0) && !*fdget(item, rec::inv::price_break, 0)) return "";
    std::string text = "\xFE[line]\xFE{{a=0}}Code{{46,a=0}}Break{{100,a=0}}Price";
    for (u16 line = 1; line <= 10 && !ctext(fdget(item, rec::inv::price, line)).line().empty(); ++line) {
        i64 from = s8btd(fdget(item, rec::inv::price_break, line)), price = s8btd(fdget(item, rec::inv::price, line));
        s8dvr(&from, 100);
        s8dvr(&price, 100);
        uchar code[10], row[100];
        cpn(fdget(item, rec::inv::price_level, line), code, 9);
        using_(99, "\xFE{{10}}//{{36}}######{{d116}}###,###^##", row, code, std::to_string(from).c_str(),
               std::to_string(price).c_str(), nullptr);
        text += reinterpret_cast<char*>(row);
    }
    return text;
}

std::string notes_text(MMD* item)
{
    uchar rest[401], line[90];
    replace(cpc(fdget(item, rec::inv::notes, 0), rest, 400), 255, ' ');
    std::string text;
    while (*linebreakxc(1, rest, 40, line, rest)) text += "\xFE" + std::string(reinterpret_cast<char*>(line));
    return text;
}

// Numbers and descriptions of the parts, for the heading.
void add_parts(u16 dbcur, const ItemParts& parts, std::string& numbers, std::string& descriptions)
{
    for (const DMA address : {parts.serial, parts.lot, parts.location}) {
        const Record part(rcredf(dbcur, address, gbl->invauxfile[dbcur]));
        if (!part) continue;
        numbers += "." + std::string(ctext(fdget(part, rec::aux::number, 1)).line());
        const std::string description(ctext(fdget(part, rec::aux::description, 1)).line());
        if (!description.empty()) descriptions += (descriptions.empty() ? "" : ", ") + description;
    }
}

}  // namespace

void show_item_box(const ItemSearch& s, DMA address, const ItemParts& parts)
{
    if (!address && !parts.any()) return;
    const Record item(rcredf(s.dbcur, address, gbl->invfile[s.dbcur]));
    std::string numbers, descriptions, text;
    if (item) {
        numbers = std::string(ctext(fdget(item, rec::inv::number, 1)).line());
        descriptions = std::string(ctext(fdget(item, rec::inv::description, 1)).line());
    }
    add_parts(s.dbcur, parts, numbers, descriptions);
    if (item) {
        text = "{{c=blue,a=0}}" + numbers + " - " + descriptions.substr(0, 99);
        if (!(fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock))
            text += stock_text(s.dbcur, stock_of(s, item, parts));
        if (s.flags & LK_DETAILS) text += price_text(item);
        text += notes_text(item);
    } else {
        text = "{{a=0}}" + numbers + "\xFE{{a=1}}" + descriptions.substr(0, 99);
    }
    u32 flags = (s.flags & ~(LK_NO_MARKUP_ITEMS | LK_NO_FILTER_ITEMS)) | MSGF_BOX_STAYS;
    const bool right = s.pws->G_4control & GC4_BOX_AT_RIGHT;
    if (right) flags |= MSGF_PLACED;
    errmsg(flags, text.substr(0, 999).c_str(), right ? 1 : 0, right ? 100 : 0, "", "");
}
