// The list of chosen orders: filled, walked through and changed.
#include "order_picks.h"
#include "../include/proposals.h"
#include "rec/name.h"
#include "rec/one.h"

namespace trade
{

// Keeps a list of chosen orders in the screen's own record and carries them towards billing.
// select() walks the order file, and listed() turns an order that passes the tests into a Picked;
// write_list() spreads the Picked values over fields and relations, one line for an order, and
// read_list() gathers them again. open_order() copies one order's lines into the entry area, and
// store_order() puts them back if block.edited is set, so it must run before another order is
// opened or the list is read. Purchase and sales orders are both read through rec::item_so, which
// holds only while these field numbers agree.
static_assert(rec::item_po::date == rec::item_so::date && rec::item_po::vendor == rec::item_so::customer &&
              rec::item_po::last_invoice == rec::item_so::last_invoice &&
              rec::item_po::f_closed == rec::item_so::f_closed);

// Two orders with two lines each are kept in one field as a1 FE a2 FF b1 FE b2. Splitting at FF
// gives the orders, and splitting one of those at FE gives its lines.
constexpr char line_end = '\xFF', line_in_list = '\xFE';  // lines of an order are lesser parts of its line in the list

// There is always at least one part, even for an empty text, so callers may take [0] unasked. Each
// mark adds one part, so a mark at the end leaves an empty last part.
static std::vector<std::string> parted(const std::string& text, char mark)
{
    std::vector<std::string> parts(1);
    for (const char c : text)
        if (c == mark)
            parts.emplace_back();
        else
            parts.back() += c;
    return parts;
}

// No texts and one empty text both give an empty string. The number of orders can't be told from a
// field, which is why block.count is kept beside it.
static std::string joined(const std::vector<std::string>& parts)
{
    std::string text;
    for (size_t i = 0; i < parts.size(); ++i) text += (i ? std::string(1, line_end) : std::string()) + parts[i];
    return text;
}

static std::string exchanged(std::string text, char from, char to)
{
    std::replace(text.begin(), text.end(), from, to);
    return text;
}

// In the list an order's lines are parted by FE, since FF parts the orders there. In a record of
// its own they become real lines again.
void OrderPicks::store_text(MMD* invoice, int field, const Picked& picked, int from) const
{
    fdput(invoice, field, 0, exchanged(text(picked, from), line_in_list, line_end).c_str());
}

std::vector<std::string> OrderPicks::lines_of(const std::string& text) { return parted(text, line_in_list); }

// ---- Start and end

bool start_picks(PWS* pws, picks_static& block, const Right& right) { return start(pws, block, right, RIGHT_ADD); }

void begin_picks(OrderPicks& m)
{
    m.pws->DatePrompt = m.pmt.p_DT;
    m.pws->BaseCurrencyStored = 0;
    if (gbl->G_environment & ENV_POSTING_BATCHES) batch(m.dbcur);
    m.empty_screen();
}

void OrderPicks::empty_screen()
{
    // Read before rcclr empties the record, as is the heading below: the day that was typed
    // outlasts the clearing, and today's date stands in only where there was none.
    const std::string day(ctext(text_of(day_prompt())).line());
    cpn(text_of(pmt.p_BANG), block.header, 99);
    rcclr(nullptr);
    stodt2000(gbl->G_sys_date, block.dateS);
    show_head(pmt, block.header, pws->G_CurrentCurrency);
    set(pmt.p_ED, block.dateS);
    set(day_prompt(), day.empty() ? ctext(block.dateS) : ctext(day.c_str()));
    uchar number[102];
    set(pmt.p_SI, next_number(dbcur, counter(), number, 99));
    block.party = block.shown_party = block.item = 0;
    block.count = block.at = block.edited = 0;
}

// With no orders listed it agrees at once and asks nothing.
bool OrderPicks::user_drops_lines(const char* question)
{
    const auto agrees = [&] { return user_abandons(MSGF_PLACED | MSGF_BOX | MSGF_QUESTION, question, 10, 30); };
    const auto enters = [this](u16 p) { look_up(p); };
    return !block.count || user_leaves(pws, enters, agrees);
}

void OrderPicks::clear()
{
    // The literal is split after \xFE because the C of "Clear" is a hex digit, too, and would be
    // read as part of the escape.
    if (!user_drops_lines("There are item lines!\xFE"
                          "Clear anyway"))
        return;
    empty_screen();
    show_area(true);
    go_to(pws, first_prompt());
}

void OrderPicks::quit()
{
    if (!user_drops_lines("There are item lines!\xFE"
                          "Quit anyway")) {
        pws->G_control |= GC_STAY;
        return;
    }
    // The pointer is set to null in the same step as the record is freed, so that nothing finds
    // the freed record through the block.
    fremod(std::exchange(block.company_defaults, nullptr));
    WarnPWSLockSet();
    get_batch()[0] = 0;
    leave_screen(pws);
}

// ---- The list in the screen's record

std::vector<Picked> OrderPicks::read_list() const
{
    // An order's data lie in three places under its number in the list: line n of each text field,
    // line n of each head relation, and a block of relations of its own for the links of its
    // lines.
    const PickPlaces& p = picks.places;
    std::vector<Picked> list(block.count);
    for (int field = p.first_text; field <= p.last_text; ++field) {
        const std::vector<std::string> texts = parted(std::string(ctext(fdget(nullptr, field, 0)).whole()), line_end);
        // A field may have fewer lines than there are orders. It is filled up with empty texts, so
        // that every Picked has one for each field.
        for (size_t i = 0; i < list.size(); ++i) list[i].texts.push_back(i < texts.size() ? texts[i] : "");
    }
    for (u16 number = 1; number <= list.size(); ++number) {
        Picked& picked = list[number - 1u];
        for (const u16 relation : p.heads) picked.heads.push_back(rlget(nullptr, relation, number));
        for (u16 i = 0; i < p.block; ++i) {
            // Numbers start at 1, so with p.block 4 the first order has relations first_block + 4
            // to + 7 and the second + 8 to + 11. write_list, open_order and store_order reckon in
            // the same way, and must change together.
            const u16 relation = u16(p.first_block + number * p.block + i);
            std::vector<DMA>& links = picked.links.emplace_back(rllin(nullptr, relation));
            for (u16 line = 1; line <= links.size(); ++line) links[line - 1u] = rlget(nullptr, relation, line);
        }
    }
    return list;
}

static void put_links(u16 relation, const std::vector<DMA>& links)
{
    empty_relation(nullptr, relation);
    for (u16 line = 1; line <= links.size(); ++line)
        if (links[line - 1u]) rlput(nullptr, relation, line, links[line - 1u]);
}

// Replaces the whole list. It takes a copy because propose_numbers works on the list before
// anything is written.
void OrderPicks::write_list(std::vector<Picked> list)
{
    propose_numbers(list);
    const PickPlaces& p = picks.places;
    const auto column = [&list](auto value) {
        std::vector<std::string> texts;
        for (const Picked& picked : list) texts.push_back(value(picked));
        return joined(texts);
    };
    for (int field = p.first_text; field <= p.last_text; ++field)
        fdput(nullptr, field, 0, column([&](const Picked& o) { return text(o, field); }).c_str());
    for (size_t i = 0; i < p.heads.size(); ++i) {
        std::vector<DMA> links;
        for (const Picked& picked : list) links.push_back(picked.heads[i]);
        put_links(p.heads[i], links);
    }
    // Runs to the greater of the old and the new count, so block.count must still be the old one
    // here. When 5 orders become 3, the blocks of 4 and 5 are emptied, and no later order takes
    // over their links.
    for (u16 number = 1; number <= std::max<size_t>(list.size(), block.count); ++number)
        for (u16 i = 0; i < p.block; ++i)
            put_links(u16(p.first_block + number * p.block + i),
                      number <= list.size() ? list[number - 1u].links[i] : std::vector<DMA>());
    block.count = u16(list.size());

    std::vector<std::pair<u16, int>> shown = list_columns();
    shown.insert(shown.end(), {{pmt.p_LD, p.date}, {pmt.p_DE, p.words}, {pmt.p_IT, p.total}});
    // A row on the screen has room for one line of each order, so only the first is shown. The
    // full texts are in the fields written above.
    for (const auto& [prompt_number, field] : shown)
        fdput(nullptr, prompt_number, 0, column([&](const Picked& o) { return lines_of(text(o, field))[0]; }).c_str());
    // A party whose record can't be read gives an empty text, which still takes up its line.
    // Otherwise the names below would move up to the wrong orders.
    fdput(nullptr, pmt.p_NA, 0, column([&](const Picked& o) {
                                    const Record name(rcredf(dbcur, o.party(), gbl->namefile[dbcur]));
                                    return name ? text_in(name, rec::name::full_name) : std::string();
                                }).c_str());
    show_sum();
}

// Adds up the totals as they are shown, over block.count lines. Both the column and the count must
// be up to date before it is called.
void OrderPicks::show_sum()
{
    i64 sum = 0;
    for (u16 number = 1; number <= block.count; ++number) sum += s8btd(text_of(pmt.p_IT, number));
    put_cents(pmt.p_GT, 0, sum);
}

// ---- The lines of one order

void OrderPicks::empty_lines_area()
{
    const auto empty = [](u16 prompt_number) {  // also of who has said what there: the next order's lines are others
        set(prompt_number, "");
        fdput(nullptr, proposals_of(prompt_number), 0, "");
    };
    for (const auto& [prompt_number, field] : columns()) empty(prompt_number);
    for (const u16 prompt_number : links()) {
        empty(prompt_number);
        // The texts alone are not enough: a link left behind would join the lines of the next
        // order.
        put_links(prompt_number, {});
    }
}

// Only the texts of columns() and the links are filled in. The other texts and the heads stay
// empty, so the result must not replace a whole order in the list. The links come in the order of
// links(), which is also their order in the block.
Picked OrderPicks::read_lines() const
{
    const PickPlaces& p = picks.places;
    Picked picked;
    picked.texts.resize(size_t(p.last_text - p.first_text + 1));
    picked.heads.resize(p.heads.size());
    for (const auto& [prompt_number, field] : columns())
        put_text(picked, field,
                 exchanged(std::string(ctext(fdget(nullptr, prompt_number, 0)).whole()), line_end, line_in_list));
    for (const u16 prompt_number : links()) {
        std::vector<DMA>& own = picked.links.emplace_back(rllin(nullptr, prompt_number));
        for (u16 line = 1; line <= own.size(); ++line) own[line - 1u] = rlget(nullptr, prompt_number, line);
    }
    return picked;
}

// Fills the entry area from the list without storing what was there, so callers store first if it
// matters. Number 0 leaves the area empty, with no order open.
void OrderPicks::open_order(u16 number)
{
    const PickPlaces& p = picks.places;
    const std::string day(ctext(text_of(day_prompt())).line());  // it may be that of the order which is shown, too
    empty_lines_area();
    block.at = number;
    // What is loaded now is what the list holds, so there is nothing to put back until a line is
    // changed.
    block.edited = 0;
    set(pmt.p_ORDER, "");
    set(pmt.p_ATSIGN, "");
    // The day may have been emptied along with the columns. With no order to bring its own, the
    // one that was there is put back.
    if (!number) return set(day_prompt(), day.c_str());
    for (const auto& [prompt_number, field] : columns())
        fdput(nullptr, prompt_number, 0, exchanged(shown_text(field), line_in_list, line_end).c_str());
    const std::vector<u16> prompts = links();
    for (u16 i = 0; i < prompts.size(); ++i) {
        const u16 relation = u16(p.first_block + number * p.block + i);
        // The line number is kept and empty links are skipped, so each link stays beside the text
        // that it belongs to.
        for (u16 line = 1; line <= rllin(nullptr, relation); ++line)
            if (const DMA link = rlget(nullptr, relation, line)) rlput(nullptr, prompts[i], line, link);
    }
    // The item's text is made anew from its record and from the three relations that follow p_IN.
    // Where the record can't be read, the line is left as it is.
    for (u16 line = 1; line <= rllin(nullptr, pmt.p_IN); ++line) {
        const Record item(rcredf(dbcur, rlget(nullptr, pmt.p_IN, line), gbl->invfile[dbcur]));
        DMA parts[3];
        for (u16 i = 0; i < 3; ++i) parts[i] = rlget(nullptr, u16(pmt.p_IN + 1 + i), line);
        if (item) set_line(pmt.p_IN, line, item_text(dbcur, item, parts).c_str());
    }
    for (u16 line = 1; line <= rllin(nullptr, pmt.p_AC); ++line)
        set_line(pmt.p_AC, line, account_text(account_at(pmt.p_AC, line)).c_str());
    block.shown_party = rlget(nullptr, p.heads[1], number);
    set(pmt.p_ORDER, shown_text(p.number).c_str());
    order_opened();
}

// What was changed on the lines goes back to the list. An item that isn't known would be billed as the one that stood
// there before, or as nothing.
bool OrderPicks::store_order()
{
    if (!block.at) return true;
    // Checked even if nothing was edited, and before the mark is taken back below: a refused order
    // keeps its changes marked. On false, callers must stay with this order.
    for (u16 line = 1; line <= fdlin(nullptr, pmt.p_IN); ++line)
        if (lacks_item(*this, pmt.p_IN, line)) {
            show_area(false);
            return false;
        }
    // Takes the mark back and reads it in one step. An unchanged order ends here, with nothing
    // written.
    if (!std::exchange(block.edited, u16(0))) return true;
    const PickPlaces& p = picks.places;
    const Picked lines = read_lines();
    for (const auto& [prompt_number, field] : columns()) fdput(nullptr, field, block.at, text(lines, field).c_str());
    for (u16 i = 0; i < lines.links.size(); ++i) put_links(u16(p.first_block + block.at * p.block + i), lines.links[i]);
    // Only the columns for date and words are shown anew. The total needs nothing here, as
    // lines_changed has kept it up at each change.
    set_line(pmt.p_LD, block.at, shown_text(p.date).c_str());
    set_line(pmt.p_DE, block.at, lines_of(shown_text(p.words))[0].c_str());
    return true;
}

void OrderPicks::lines_changed(i64 total)
{
    block.edited = 1;
    put_cents(pmt.p_IT, block.at, total);
    set_line(pmt.p_DE, block.at, text_in(nullptr, pmt.p_DS, 1).c_str());
    // The stored total is copied from the text just shown, so that both are written alike. The sum
    // comes after, since it reads that column.
    fdput(nullptr, picks.places.total, block.at, text_of(pmt.p_IT, block.at));
    show_sum();
}

void OrderPicks::clear_price(u16 line)
{
    for (const u16 gone : {pmt.p_UP, pmt.p_XP}) set_line(gone, line, "");
    show_total();
}

// Nothing typed means none where something was to go. Lines without a quantity are one piece of work.
void OrderPicks::take_quantity(u16 line) const
{
    if (is_blank(text_of(pmt.p_QO, line)) && !is_blank(pws->G_old_kout)) set_line(pmt.p_QO, line, "0");
}

void OrderPicks::enter_account()
{
    const u16 line = pws->G_fldlin;
    GL account;
    // The namespace has to be named: inside this method the bare name would find the method
    // itself.
    if (document::enter_account(*this, account) == Entry::chosen) take_account(line, account);
    block.edited = 1;
}

// ---- Which orders

// Standing orders come up for their cycle, ">30" for all that come up every 30 days or less often, never twice a day.
bool OrderPicks::is_due(MMD* order, u16 day, const std::string& wanted) const
{
    const std::string own = text_in(order, picks.orders.cycle);
    // With no cycle asked for, only orders without one come up; with one asked for, only orders
    // that have one.
    if (wanted.empty() || own.empty()) return wanted.empty() && own.empty();
    const bool at_least = wanted[0] == '>';
    const std::string code = wanted.substr(at_least ? 1 : 0);
    const i64 every = cycle_days(own), last = fixget<u16>(order, rec::item_so::last_invoice);
    // ">0" and a bare ">" both count as at least 1 day. Without ">" it stays 0, which means that
    // no least is asked for.
    const i64 least = at_least ? std::max<i64>(s8btd(code.c_str()), 1) : 0;
    if (last == day) return false;
    // Last billed on day 1000 with a cycle of 30 days, an order comes up from day 1030 on.
    const bool has_passed = last + every <= day;
    // The same code as the order's own is a match, with or without ">". A cycle that gives no
    // number of days has no date to wait for, so it comes up unless it was billed on that very
    // day.
    if (!cmpbn(code.c_str(), own.c_str()) && code.size() == own.size())
        return (!every || has_passed) && (!least || every >= least);
    // The code differs, so only ">" can still match: ">30" takes an order of 60 days once they
    // have passed, and a plain "30" doesn't.
    return least && every && every >= least && has_passed;
}

constexpr u16 customer = 1;  // a role

// One invoice is made of it all the same. Where the next delivery was moved behind that day, nothing has gone out then.
bool OrderPicks::was_left_out(MMD* order, u16 day) const
{
    // Asks whether a second turn has come as well. Billed on day 100 with a cycle of 7, an order
    // was due on 107; on 113 nothing is left out, on 114 one turn is. An order never billed counts
    // from its ship date, and without that it is never reported.
    const i64 every = cycle_days(text_in(order, picks.orders.cycle)),
              last = fixget<u16>(order, rec::item_so::last_invoice),
              ships = fixget<u16>(order, rec::item_so::ship_date), was_due = last ? last + every : ships;
    const bool was_moved = last && role() == customer && ships >= was_due + every;
    return every && was_due && was_due + every <= day && !was_moved;
}

// Customers order their wedding in December, and are billed when they have it. A hotel that closes over Christmas has its
// standing order moved behind that.
bool OrderPicks::ships_later(MMD* order, u16 day) const
{
    constexpr u16 week = 7;
    const i64 ships = fixget<u16>(order, rec::item_so::ship_date);
    if (role() != customer) return false;
    // Never billed, it must ship more than a week ahead: for day 100, a ship date of 107 isn't
    // later yet, and 108 is.
    if (!fixget<u16>(order, rec::item_so::last_invoice)) return ships > day + week;
    const i64 every = cycle_days(text_in(order, picks.orders.cycle));
    // A standing order must be a full cycle ahead, and a week at least. With 30 days and day 100
    // that is from 130 on; one of 2 days needs 107.
    return every && ships >= day + std::max<i64>(every, week);
}

// Says nothing of an order without a customer, so that select can count those. If block.party is
// set they fail here, as their party is 0. An empty party or type takes all.
bool OrderPicks::is_open(MMD* order, u16 last_day, u16 day, const std::string& cycle) const
{
    const DMA party = rlget(order, rec::item_so::customer, 1);
    const std::string type = text_in(nullptr, pmt.p_IV);
    return (!block.party || party == block.party) && fixget<u16>(order, rec::item_so::date) <= last_day &&
           (type.empty() || type == text_in(order, picks.type)) && is_due(order, day, cycle) && takes(order);
}

bool OrderPicks::is_wanted(MMD* order, u16 last_day, u16 day, const std::string& cycle) const
{
    return rlget(order, rec::item_so::customer, 1) && is_open(order, last_day, day, cycle);
}

Picked OrderPicks::listed(MMD* order, DMA at, u16 day)
{
    // The entry area is emptied and given this order's party before take_order is called, so
    // nothing of the order before gets in. Whatever was open is lost: an order must be opened
    // again afterwards.
    empty_lines_area();
    block.shown_party = rlget(order, rec::item_so::customer, 1);
    Picked picked = take_order(order);
    picked.heads[0] = at;
    picked.heads[1] = block.shown_party;
    put_text(picked, picks.places.number, text_in(order, kind.number));
    uchar date[12];
    put_text(picked, picks.places.date, reinterpret_cast<char*>(stodt2000(day, date)));
    put_text(picked, picks.places.open,
             exchanged(std::string(ctext(fdget(order, picks.orders.open, 0)).whole()), line_end, line_in_list));
    // The age of the record as it was read goes with the list.
    put_text(picked, picks.places.version, std::to_string(order->MMD_age));
    return picked;
}

// Reads the order again and asks anew whether it is wanted, by the day that it was listed with and
// not the one on the screen now. On false, picked is left as it was.
bool OrderPicks::list_anew(Picked& picked)
{
    const DMA at = picked.order();
    const u16 day = day_of(picked);
    const Record order(rcredf(dbcur, at, file()));
    if (!order || !is_wanted(order, dttos(text_of(pmt.p_ED)), day, text_in(nullptr, pmt.p_CYCLE))) return false;
    picked = listed(order, at, day);
    return true;
}

void OrderPicks::begin_as_of_now()
{
    uchar today[10];
    // Only an empty list is moved to a new day, as listed orders carry the day they were chosen
    // for.
    if (block.count || !cmpb(stodt2000(gbl->G_sys_date, today), block.dateS)) return;
    const u16 typed = pws->G_control & GC_CHANGED ? pws->G_prompt : u16(0);
    // Only a day that still shows the old date is changed. One that was set to something else
    // stays, and so does the one just typed, even if it equals the old date.
    for (const u16 day : {pmt.p_ED, day_prompt()})
        if (day != typed && !cmpb(text_of(day), block.dateS)) set(day, today);
    cpn(today, block.dateS, 9);
}

namespace
{

struct Noticed {                   // while orders were listed
    bool leaves_standing = false;  // whoever doesn't ask for them would forget them
    size_t nameless = 0;           // nor does anybody else bill these
    std::string left_out;          // the first one that has not been billed each time
    std::string later;             // ordered in advance, and listed all the same

    void add_later(const std::string& number)
    {
        // Once more than 50 characters are there, " ..." takes the place of the next number, and
        // its presence then keeps out all that follow.
        if (!later.ends_with(" ...")) later += later.size() > 50 ? " ..." : (later.empty() ? " " : ", ") + number;
    }
    std::string told(bool lists_none) const;
};

std::string Noticed::told(bool lists_none) const
{
    std::string all;
    const auto add = [&all](const std::string& line) { all += (all.empty() ? "" : "\n") + line; };
    if (!left_out.empty())
        add("Order " + left_out + " was due more than once, and is billed once.\n" +
            "F6 and an earlier Invoice date bill the time before.");
    else if (leaves_standing)
        add(lists_none && !nameless ? "Only standing orders are due: type >0 at Cycle."
                                    : "Standing orders are due, too: >0 at Cycle lists them.");
    if (!later.empty()) add("Not to be shipped for a week or more:" + later + "\nF8 takes an order out of the list.");
    if (nameless == 1) add("1 order has no customer on file: bill it on Invoices.");
    if (nameless > 1) add(std::to_string(nameless) + " orders have no customer on file: bill them on Invoices.");
    // The plain answer is given only if none of the remarks above has explained the empty list.
    return all.empty() && lists_none ? "There are no such orders" : all;
}

}  // namespace

void OrderPicks::select()
{
    // May change both dates, so it comes before they are read below.
    begin_as_of_now();
    if (block.count)
        return message(MSGF_TIMED, "F10 files these orders, or F6 clears them, before others are listed."), void();
    constexpr size_t most = 2900;  // as many as the record has room for
    constexpr u16 open = 0;
    show_mode(pmt.p_ATSIGN, "Selecting...");
    const u16 last_day = dttos(text_of(pmt.p_ED)), day = dttos(text_of(day_prompt()));
    period_date(text_of(day_prompt()));
    const std::string cycle = text_in(nullptr, pmt.p_CYCLE);
    std::vector<Picked> list;
    Noticed noticed;
    // A key pressed earlier would otherwise end the walk at its first order. If it is pressed
    // during the walk, the orders found so far are still listed.
    reset_ctrlc();
    for (Walk orders(dbcur, index(), open); const DMA at : orders) {
        if (ctrlc() || list.size() == most) break;
        const Record order(rcredf(dbcur, at, file()));
        if (!order) continue;
        if (!is_open(order, last_day, day, cycle)) {
            // Asked only if no cycle was typed, and only until one is found. ">0" tests whether
            // the order would have come up as a standing one.
            noticed.leaves_standing =
                noticed.leaves_standing || (cycle.empty() && is_wanted(order, last_day, day, ">0"));
            continue;
        }
        if (!rlget(order, rec::item_so::customer, 1)) {
            ++noticed.nameless;
            continue;
        }
        list.push_back(listed(order, at, day));
        const std::string number = text_in(order, kind.number);
        if (noticed.left_out.empty() && was_left_out(order, day)) noticed.left_out = number;
        if (ships_later(order, day)) noticed.add_later(number);
    }
    write_list(list);
    set(pmt.p_ATSIGN, "");
    // listed() has used the entry area for each order, so it must be filled anew from the list, or
    // emptied if there is none.
    list.empty() ? open_order(0) : go_to_list(1);
    if (const std::string told = noticed.told(list.empty()); !told.empty()) message(MSGF_TIMED, told.c_str());
    if (list.size() == most) message(0, "No more than 2900 orders are listed at once. Select again for the rest.");
}

// ---- List and lines

void OrderPicks::show_area(bool in_list)
{
    vanish(i16(pmt.p_F1), in_list ? -1 : 1);  // a window of another size reads it again
    vanish(i16(pmt.p_F2), in_list ? 1 : -1);
}

void OrderPicks::go_to_list(u16 number)
{
    if (number != block.at && !store_order()) return;
    // The order that is open already isn't loaded again, as that would drop changes not yet
    // stored. A blank p_ORDER means that none is shown.
    if (number != block.at || is_blank(text_of(pmt.p_ORDER))) open_order(number);
    show_area(true);
    go_to(pws, pmt.p_LD, number);
}

void OrderPicks::light_order(u16 number)
{
    go_to(pws, pmt.p_LD, number);
    redisplay();
    prompt(PF_CURRENT | PF_GROUP, pmt.p_LD);
}

void OrderPicks::move()
{
    if (!block.count) return;
    // Signed numbers, because a page up may go below the first line: from 3 with 10 rows it gives
    // -7, which is brought to 1 at the end. The page has at least one row, so that the cursor
    // moves at all.
    const i32 page_rows = std::max<i32>(sbtos(fdget(pws->screenMMD, 36, pmt.p_LD)), 1), at = block.at,
              last = block.count;
    i32 wanted = at;
    switch (pws->G_action) {
        case EXIT_ENTER:
        case EXIT_DOWN:
        case EXIT_NEXT:
        case EXIT_ALT_DOWN:
        case EXIT_ALT_RIGHT:
        case EXIT_BAR_DOWN:
            wanted = at + 1;
            break;
        case EXIT_UP:
        case EXIT_BACK:
        case EXIT_ALT_UP:
        case EXIT_ALT_LEFT:
        case EXIT_BAR_UP:
            wanted = at - 1;
            break;
        case EXIT_FIRST:
            wanted = 1;
            break;
        case EXIT_LAST:
            wanted = last;
            break;
        case EXIT_PGUP:
        case EXIT_BAR_PGUP:
            wanted = at - page_rows;
            break;
        case EXIT_PGDN:
        case EXIT_BAR_PGDN:
            wanted = at + page_rows;
            break;
        case EXIT_THUMB:
            wanted = pws->G_fldlin;  // the cursor went with the bar
            break;
        default:
            return;
    }
    // The key is used up here, so that it doesn't move the cursor a second time.
    pws->G_action = EXIT_NONE;
    go_to_list(u16(std::clamp(wanted, 1, last)));
}

void OrderPicks::leave_hilited()
{
    const u16 line = pws->G_last_mouse_line;
    if (is_in_list(pws->G_last_mouse_prompt) && line && line <= block.count) go_to_list(line);
}

void OrderPicks::mouse_click()
{
    if (block.count && !is_in_list(pws->G_last_mouse_prompt)) show_area(false);
}

bool OrderPicks::has_none() const
{
    if (!block.count) message(MSGF_TIMED, "No orders are listed. F5 selects them.");
    return !block.count;
}

void OrderPicks::toggle()
{
    pws->G_control |= GC_STAY;
    if (has_none()) return;
    if (!is_in_list(pws->G_prompt)) return go_to_list(std::max<u16>(block.at, 1));
    show_area(false);
    go_to(pws, pmt.p_QO);
}

void OrderPicks::remove()
{
    pws->G_control |= GC_STAY;
    if (has_none()) return;
    // Outside the list nothing is removed: before p_QO the cursor goes to the list, and from there
    // on the price of the line is cleared.
    if (!is_in_list(pws->G_prompt))
        return pws->G_prompt < pmt.p_QO ? go_to_list(std::max<u16>(block.at, 1)) : clear_price(pws->G_fldlin);
    std::vector<Picked> list = read_list();
    list.erase(list.begin() + (block.at - 1));
    // The order that followed now has the same number. Removing the last of 3 gives 2, and
    // removing the only one gives 0.
    const u16 next = std::min<u16>(block.at, u16(list.size()));
    write_list(list);
    // Must come before go_to_list. The entry area still holds the removed order, and its changes
    // would be stored in the one that took its place, or stay on the screen under the same number.
    open_order(next);
    if (next) return go_to_list(next);
    show_area(true);
    go_to(pws, first_prompt());
}

void OrderPicks::resort()
{
    pws->G_control |= GC_STAY;
    // The open order is stored first, since the list is read back from the record.
    if (has_none() || !store_order()) return;
    show_mode(pmt.p_ATSIGN, "Resorting...");
    std::vector<std::pair<std::string, Picked>> sorted;
    for (Picked& picked : read_list()) {
        const Record name(rcredf(dbcur, picked.party(), gbl->namefile[dbcur]));
        sorted.emplace_back(name ? text_in(name, rec::name::search_names) : "", std::move(picked));
    }
    // Orders of one name keep their sequence among themselves. Those without a name record are
    // sorted by an empty name.
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const auto& a, const auto& b) { return cmpb(a.first.c_str(), b.first.c_str()) > 0; });
    std::vector<Picked> list;
    for (auto& [name, picked] : sorted) list.push_back(std::move(picked));
    write_list(list);
    // The cursor keeps its line and not its order: another one may stand there now, so the entry
    // area is loaded again.
    open_order(block.at);
    go_to_list(block.at);
}

// ---- What is typed above the list

void OrderPicks::enter_party()
{
    DMA chosen = 0;
    enter_name(pws, LK_EMPTY_OK, role(), chosen);
    if (gbl->G_rckav & RES_WRONG_ROLE) {
        message(MSGF_TIMED, picks.nobody);
        // A name of the wrong role is taken off the prompt, too. Otherwise it would still be shown
        // while block.party is 0 and select takes orders of all parties.
        set_link(pws->G_prompt, 0, "", 0);
        chosen = 0;
    }
    block.party = chosen;
}

void OrderPicks::enter_number()
{
    // This only tells the user; the number is kept, and the orders are numbered from it all the
    // same.
    if (numbered_as(dbcur, (KRT_get_global()->*picks.invoices.index)[dbcur], pws->G_kout, 0, 0))
        message(MSGF_TIMED, "Invoice number has been used");
    if (!block.count || !store_order()) return;
    write_list(read_list());  // each with the number that it gets now
}

void OrderPicks::stay_in_column()
{
    const u16 line = pws->G_fldlin;
    // Goes one line past the last, where a new one can be typed: with 4 lines, from 4 to 5 but no
    // further.
    if (pws->G_action == EXIT_DOWN && line <= fdlin(nullptr, pws->G_prompt)) go_to(pws, pws->G_prompt, u16(line + 1));
    if (pws->G_action == EXIT_UP && line > 1) go_to(pws, pws->G_prompt, u16(line - 1));
}

}  // namespace trade
