// What filing an order does to others: it draws on purchase contracts, and stands in the lists of varieties, production
// contracts and lots.
#include "growerorders.h"
#include "host.h"
#include "on_file.h"
#include "../../document/proposals.h"
#include "../../trade/goods.h"
#include "../../trade/seed/codes.h"
#include "../../trade/seed/paid_loads.h"
#include "../../trade/seed/growers_paid.h"
#include "../../trade/seed/sold_seed.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/process.h"
#include "rec/seed_pi.h"
#include "rec/variety.h"

namespace growerorders
{

using namespace document;
using seed::Draws, seed::SeedDraw;
using trade::quantity_in;
namespace po = rec::seed_po;

// ---- On which contracts an order draws

static SeedDraw draw_on_line(MMD* order, u16 line)
{
    SeedDraw draw{.seed = {rlget(order, po::variety, line), rlget(order, po::lot, line)},
                  .quantity = quantity_in(fdget(order, po::ordered, line)),
                  .measure = seed::order_measure(order, line),
                  .words = text_in(order, po::description, line),
                  .ship_date = text_in(order, po::line_ship_date, line),
                  .line = u16(sbtol(fdget(order, po::line_no, line)))};
    seed::draw_as_typed(draw);
    return draw;
}

SeedOrder::Drawn SeedOrder::drawn_by(MMD* order)
{
    Drawn drawn;
    if (!order || CheckFlagString(fdget(order, po::codes, 1), "0,C")) return drawn;
    for (u16 line = 1; line <= rllin(order, po::drawn_on); ++line) {
        const DMA contract = rlget(order, po::drawn_on, line);
        if (!contract) continue;
        std::vector<SeedDraw>& lines = drawn[contract];  // which lists the order also when it is for nothing yet
        if (SeedDraw draw = draw_on_line(order, line); draw.seed.variety || !draw.words.empty())
            lines.push_back(std::move(draw));
    }
    return drawn;
}

// 0: on none that is open.
u16 SeedOrder::contract_line(MMD* contract, const Seed& seed, u16 line) const
{
    const DMA address = contract->MMD_RCD->RCD_mlDMA;
    const Record typed = typed_order();
    std::vector<SeedDraw> before;
    for (u16 above = 1; above < line; ++above)
        if (rlget(typed, po::drawn_on, above) == address)
            if (SeedDraw draw = draw_on_line(typed, above); draw.seed.variety) before.push_back(std::move(draw));
    seed::draw(contract, Draws::order, before, std::string(before.size() * rllin(contract, po::variety), 'N'));
    SeedDraw draw = draw_on_line(typed, line);
    draw.seed = seed;
    if (!draw.quantity) draw.quantity = one_piece;  // not typed yet
    const u16 from = seed::line_drawn_on(contract, Draws::order, draw);
    return from && (draw.line || seed::is_line_open(contract, from)) ? from : u16(0);
}

static bool never_closes(MMD* order) { return order && CheckFlagString(fdget(order, po::codes, 1), "7"); }

// A production contract may stand, held for change, on the screen from which this order was opened.
void SeedOrder::free_production_contracts() const
{
    using LetGo = void (*)(u16 dbcur, DMA contract);
    const auto let_go = reinterpret_cast<LetGo>(krt_find("cropdeals", "IsProductionLocked"));
    if (!let_go) return;
    for (u16 line = 1; own_.record && line <= rllin(own_.record, po::pcontract); ++line)
        let_go(dbcur, rlget(own_.record, po::pcontract, line));
    for (u16 line = 1; on_screen(p_.p_PD) && line <= rllin(nullptr, p_.p_PD); ++line)
        let_go(dbcur, rlget(nullptr, p_.p_PD, line));
}

void SeedOrder::remember() const
{
    if (!before_ && own_.record) before_ = copy_of(own_.record);
}

Record SeedOrder::typed_order() const
{
    Record typed(rctmp());
    store_rows(*this, typed);
    fdput(typed, po::codes, 1, text_of(p_.p_FL));
    store_own(typed);
    return typed;
}

seed::Redrawing SeedOrder::drawing(MMD* now) const
{
    return {dbcur, Draws::order, own_.address, drawn_by(before_), drawn_by(now), !never_closes(now)};
}

void SeedOrder::ask_about_draws(MMD* now)
{
    seed::Redrawing all = drawing(now);
    remark(*this, all.ask(own_));
}

bool growers_wait(MMD* contract)
{
    const auto waits = reinterpret_cast<bool (*)(DMA, DMA)>(krt_find("settleup", "waits_for_money"));
    return contract && waits && waits(contract->MMD_RCD->RCD_mlDMA, 0);
}

static bool keeps_for_growers(MMD* contract, const char* verb)
{
    const std::string text = "Growers have delivered on it and wait for their money:\xFEnobody would pay them then. ";
    return growers_wait(contract) && !user_agrees((text + verb + " anyway").c_str());
}

// What has come on the order came of its contract, which would wait for it once more. staying: its seed is still ordered.
static bool keeps_for_contract(u16 dbcur, MMD* order, const char* verb, const std::set<u16>& staying = {})
{
    for (u16 line = 1; line <= rllin(order, po::drawn_on); ++line) {
        const Record contract = linked(dbcur, order, po::drawn_on, line);
        if (!contract || staying.contains(line) ||
            quantity_in(fdget(order, po::open_quantity, line)) >= quantity_in(fdget(order, po::ordered, line)))
            continue;
        const std::string text = "Seed has come on it, and contract " + text_in(contract, po::number) +
                                 " would wait for that again.\xFETo give up only the rest, order as much as came. ";
        return !user_agrees((text + verb + " anyway").c_str());
    }
    return false;
}

// What somebody has had for the crop is counted as long as the contract names him.
bool SeedOrder::forgets_payment(MMD* now) const
{
    if (!own_.record || !on_screen(p_.p_PA)) return false;
    const auto names = [](MMD* order, DMA payee) {
        const std::vector<seed::GrowerShare> growers = seed::growers_on(order);
        return std::ranges::find(growers, payee, &seed::GrowerShare::name) != growers.end();
    };
    std::vector<seed::GrowersStatement> paid = seed::statements_on(dbcur, own_.record);
    std::erase_if(paid, [&](const seed::GrowersStatement& one) {
        return !one.owed || !names(own_.record, one.payee) || names(now, one.payee);
    });
    if (paid.empty()) return false;
    const std::string name = text_in(Record(rcred(dbcur, paid.front().payee)), rec::name::id);
    return !user_agrees((name + " was paid for this crop by " + seed::numbers_of(dbcur, paid) +
                         ".\xFENobody would count that any more: void it first. File anyway")
                            .c_str());
}

std::vector<u16> SeedOrder::lines_on_file() const
{
    std::vector<u16> all(lines());
    for (u16 line = 1; line <= all.size(); ++line) all[line - 1u] = line_on_file(p_.p_IN, line);
    return all;
}

// Lines on file whose seed still stands there, also where it was typed anew.
std::set<u16> SeedOrder::lines_staying() const
{
    std::set<u16> staying;
    const std::vector<u16> on_file = lines_on_file();
    for (u16 line = 1; line <= on_file.size(); ++line)
        for (u16 was = 1; was <= rllin(own_.record, po::drawn_on); ++was)
            if (on_file[line - 1u] == was ||
                (!on_file[line - 1u] && rlget(nullptr, p_.p_IN, line) == rlget(own_.record, po::variety, was)))
                staying.insert(was);
    return staying;
}

// Growers are settled with once: another price or share counts when they are paid anew.
bool SeedOrder::comes_too_late(MMD* now) const
{
    if (!own_.record || !on_screen(p_.p_PA)) return false;
    const auto shares = [](MMD* order) {
        std::map<DMA, i64> parts;
        for (const seed::GrowerShare& one : seed::growers_on(order)) parts[one.name] += one.share;
        return parts;
    };
    bool is_agreed_anew = shares(own_.record) != shares(now);
    const std::vector<u16> on_file = lines_on_file();
    for (u16 was = 1; was <= rllin(own_.record, po::variety); ++was) {
        const auto line = u16(std::ranges::find(on_file, was) - on_file.begin() + 1);
        is_agreed_anew |= s8btd(fdget(own_.record, po::unit_cost, was)) != s8btd(fdget(now, po::unit_cost, line));
    }
    if (!is_agreed_anew) return false;
    std::vector<seed::GrowersStatement> paid = seed::statements_on(dbcur, own_.record);
    std::erase_if(paid, [](const seed::GrowersStatement& one) { return !one.settles(); });
    return seed::leaves_as_settled(seed::numbers_of(dbcur, paid), "file");
}

// What has come of any lot has a line of its own, and the price at which it came.
static std::string lots_at_former_price(u16 dbcur, MMD* before, MMD* now, const std::vector<u16>& on_file)
{
    const auto price_on = [](MMD* order, u16 line) { return s8btd(fdget(order, po::unit_cost, line)); };
    const auto counted_in = [](MMD* order, u16 line) {
        return text_in(order, po::unit, line) + text_in(order, po::package, line);
    };
    std::set<std::string> lots;
    for (u16 line = 1; before && line <= on_file.size(); ++line) {
        const u16 was = on_file[line - 1u];
        const DMA variety = was ? rlget(before, po::variety, was) : 0;
        if (!variety || rlget(before, po::lot, was) || rlget(now, po::variety, line) != variety ||
            price_on(now, line) == price_on(before, was) ||
            counted_in(now, line) != counted_in(before, was))  // converted, it is the same
            continue;
        for (u16 other = 1; other <= rllin(now, po::lot); ++other)
            if (const Seed seed{rlget(now, po::variety, other), rlget(now, po::lot, other)};
                seed.lot && seed.variety == variety && price_on(now, other) == price_on(before, was) &&
                quantity_in(fdget(now, po::open_quantity, other)) < quantity_in(fdget(now, po::ordered, other)))
                lots.insert(seed::seed_text(dbcur, seed));
    }
    if (lots.empty()) return "";
    return "Lots that have come keep their price, also for what is still to come of them: " + seed::named(lots) +
           ".\rIf the new one is for them, too, type it there.";
}

// Which truck goes into which lot is known later: one lot has one price.
static std::string varieties_at_two_prices(u16 dbcur, MMD* order)
{
    std::set<std::string> varieties;
    const auto counted_in = [order](u16 line) {
        return text_in(order, po::unit, line) + text_in(order, po::package, line);
    };
    for (u16 line = 1; order && line <= rllin(order, po::variety); ++line)
        for (u16 other = 1; other < line; ++other) {
            const DMA variety = rlget(order, po::variety, line);
            const i64 price = s8btd(fdget(order, po::unit_cost, line)),
                      others = s8btd(fdget(order, po::unit_cost, other));
            if (variety && variety == rlget(order, po::variety, other) && price && others && price != others &&
                !rlget(order, po::lot, line) && !rlget(order, po::lot, other) && counted_in(line) == counted_in(other))
                varieties.insert(seed::seed_text(dbcur, {variety, 0}));
        }
    return varieties.empty() ? ""
                             : "Two prices for " + seed::named(varieties) +
                                   ": all that comes into one lot gets that of the first load there.\r"
                                   "What is to get the other one has to come into another lot.";
}

bool has_come(MMD* order)
{
    for (u16 line = 1; line <= fdlin(order, po::ordered); ++line)
        if (quantity_in(fdget(order, po::open_quantity, line)) < quantity_in(fdget(order, po::ordered, line)))
            return true;
    return false;
}

// All had come, and now more is ordered: that is to come. Or no more is ordered than had come: it is closed, as by what
// brings the last of it. What growers will bring is an estimate, until they have brought it.
void SeedOrder::follow_rest()
{
    if (!own_.record) return;
    const Record now = typed_order();
    const bool was_closed = CheckFlagString(fdget(own_.record, po::codes, 1), "1"),
               had_rest = seed::has_open_lines(own_.record), has_rest = seed::has_open_lines(now),
               opens = was_closed && !had_rest && has_rest,
               closes = is_order() && !was_closed && has_come(own_.record) && had_rest && !has_rest;
    uchar codes[200];
    cpn(text_of(p_.p_FL), codes, sizeof codes - 1);
    if (opens ? !CheckFlagString(codes, "1") : !closes || CheckFlagString(codes, "0,1,7,C")) return;
    ClearFlagString(codes, opens ? "1" : "3");
    SetFlagString(codes, sizeof codes, opens ? "3" : "1");
    set_line(p_.p_FL, 1, codes);
}

// Cleaning was charged to the growers of then, by their shares of then, and stays so until its process is filed anew.
static std::string charges_of_former(u16 dbcur, MMD* contract, std::span<const seed::GrowerShare> now)
{
    const auto bears_alike = [](const seed::GrowerShare& a, const seed::GrowerShare& b) {
        return a.name == b.name && a.share == b.share;
    };
    if (!contract || std::ranges::equal(seed::growers_on(contract), now, bears_alike)) return "";
    std::string numbers;
    for (const DMA at : seed::receivers_of(dbcur, contract->MMD_RCD->RCD_mlDMA)) {
        const Record process(rcred(dbcur, at));
        if (fixget<u16>(process, rec::process::status) & rec::process::f_charges)
            numbers += (numbers.empty() ? "" : ", ") + text_in(process, rec::process::number);
    }
    return numbers.empty() ? ""
                           : numbers +
                                 " charged the former growers, or shares, for cleaning. Type Y there at \"Charge "
                                 "them\" again, and file it.";
}

bool SeedOrder::refuses()
{
    if (is_blank(text_of(p_.p_NM)) || !rlget(nullptr, p_.p_NM, 0))
        return refuse(*this, p_.p_NM,
                      is_contract() ? "Name error: the grower is missing" : "Name error: the vendor is missing");
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (lacks_link(p_.p_IN, line))
            return refuse(*this, p_.p_IN, "Inventory error: * lists the varieties. Without one, leave it empty.", line);
    for (const u16 contract : {p_.p_PC, p_.p_PD})
        for (u16 line = 1; on_screen(contract) && line <= fdlin(nullptr, contract); ++line)
            if (lacks_link(contract, line)) return refuse(*this, contract, "Contract not found", line);
    if (seed::refuses_words(*this, p_.p_FL) || has_others_contract()) return true;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const Seed seed = seed::linked_seed(p_.p_IN, line);
        if (seed.variety && refuses_strange_price(line, usual_cost(seed, measure_on(line)))) return true;
    }
    remember();
    free_production_contracts();
    follow_rest();
    const Record now = typed_order();
    const auto is_given_up = [](MMD* order) { return CheckFlagString(fdget(order, po::codes, 1), "0,C") != 0; };
    const bool gives_up = is_given_up(now);
    if ((own_.record && !is_given_up(own_.record) &&
         ((gives_up && keeps_for_growers(own_.record, "File")) ||
          keeps_for_contract(dbcur, own_.record, "File", gives_up ? std::set<u16>() : lines_staying()))) ||
        forgets_payment(now) || comes_too_late(now)) {
        pws->G_control |= GC_STAY;
        return true;
    }
    if (CheckFlagString(fdget(now, po::codes, 1), "1") && seed::has_open_lines(now))
        remark(*this, "You're closing a contract with remaining quantities.");
    if (on_screen(p_.p_PA)) {
        const std::vector<seed::GrowerShare> named = seed::growers_typed(growers());
        remark(*this, seed::doubt_about_shares(named));
        remark(*this, charges_of_former(dbcur, own_.record, named));
        remark(*this, lots_at_former_price(dbcur, own_.record, now, lines_on_file()));
        const std::string two_prices = varieties_at_two_prices(dbcur, now);
        if (two_prices != varieties_at_two_prices(dbcur, own_.record)) remark(*this, two_prices);
    }
    ask_about_draws(now);
    return false;
}

bool SeedOrder::objects(Fate)
{
    const bool is_given_up = CheckFlagString(fdget(own_.record, po::codes, 1), "0,C");
    if (keeps_for_growers(own_.record, "Delete") || (!is_given_up && keeps_for_contract(dbcur, own_.record, "Delete")))
        return true;
    remember();
    free_production_contracts();
    ask_about_draws(nullptr);
    return false;
}

// Others may have drawn since he was asked: another line would be taken than the one he agreed to.
bool SeedOrder::is_overtaken() const
{
    remember();
    const Record now = typed_order();
    seed::Redrawing all = drawing(now);
    all.take_answers(own_.answers);
    return all.is_overtaken("Contract");
}

// What came, or was ordered, on a contract before that named its seed. It counts from then on, unless the clerk has said
// how much is still to come.
std::vector<SeedOrder::Found> SeedOrder::found_now(MMD* contract) const
{
    std::vector<Found> found;
    if (!before_) return found;
    const std::set<DMA> named = seed::links_in(before_, po::variety);
    bool names_more = false;
    for (u16 line = 1; line <= rllin(contract, po::variety); ++line)
        names_more |= !named.contains(rlget(contract, po::variety, line)) &&
                      text_in(contract, po::ordered, line) == text_in(contract, po::open_quantity, line);
    if (!names_more) return found;
    const auto add = [&](Draws by, DMA document, Drawn drawn) {
        const std::vector<SeedDraw>& lines = drawn[own_.address];
        if (!lines.empty() && seed::found_nothing(before_, document)) found.push_back({by, document, lines});
    };
    for (const DMA order : seed::links_in(before_, po::documents))
        add(Draws::order, order, drawn_by(Record(rcredf(dbcur, order, file()))));
    for (const DMA receiver : seed::receivers_of(dbcur, own_.address))
        add(Draws::receipt, receiver, seed::loads_drawn(Record(rcred(dbcur, receiver))));
    return found;
}

void SeedOrder::touches(Touched& t) const
{
    for (u16 line = 1; line <= rllin(own_.record, po::drawn_on) && own_.record; ++line)
        seed::touch_draw(t, dbcur, rlget(own_.record, po::drawn_on, line));
    for (u16 line = 1; on_screen(p_.p_PC) && line <= rllin(nullptr, p_.p_PC); ++line)
        seed::touch_draw(t, dbcur, rlget(nullptr, p_.p_PC, line));
    if (own_.record) seed::touch_varieties(t, dbcur, own_.record, po::variety);
    seed::touch_varieties(t, dbcur, nullptr, p_.p_IN);
    for (u16 line = 1, lots = u16(p_.p_IN + 1); line <= rllin(nullptr, lots); ++line)
        if (const Record lot(rcredf(dbcur, rlget(nullptr, lots, line), rec::lot::file)); lot)
            t.address(rlget(lot, rec::lot::variety, 1));
    t.relation(own_.record, po::pcontract);
    t.prompt(p_.p_PD);
    if (is_order()) return;
    t.relation(own_.record, po::lot);
    t.prompt(u16(p_.p_IN + 1));
    remember();
    for (const Found& one : found_now(typed_order()))
        for (const SeedDraw& line : one.lines) t.address(line.seed.lot);
}

bool SeedOrder::draw_anew(MMD* order)
{
    const Drawn now = drawn_by(order);
    std::set<DMA> others;  // a void one is listed, too
    for (u16 line = 1; before_ && line <= rllin(before_, po::drawn_on); ++line)
        others.insert(rlget(before_, po::drawn_on, line));
    seed::Redrawing all = drawing(order);
    all.take_answers(own_.answers);
    const bool drawn = all.carry_out([&](const seed::Redrawing::On& on) {
        others.erase(on.order);
        return (!on.changed || rcwrt(dbcur, on.record)) &&
               list_in(dbcur, on.order, po::documents, own_.address, now.contains(on.order));
    });
    return drawn && std::ranges::all_of(others, [&](DMA contract) {
               return !contract || list_in(dbcur, contract, po::documents, own_.address, false);
           });
}

// Others name this one as long as it names them.
static bool follow_links(u16 dbcur, MMD* before, MMD* order, u16 relation, u16 listed_in, DMA own)
{
    std::set<DMA> all, now;
    for (u16 line = 1; before && line <= rllin(before, relation); ++line) all.insert(rlget(before, relation, line));
    for (u16 line = 1; order && line <= rllin(order, relation); ++line) now.insert(rlget(order, relation, line));
    all.insert(now.begin(), now.end());
    return std::ranges::all_of(
        all, [&](DMA other) { return !other || list_in(dbcur, other, listed_in, own, now.contains(other)); });
}

bool SeedOrder::keep_lists(MMD* order)
{
    const DMA own = own_.address;
    const auto has = [order](const char* codes) { return order && CheckFlagString(fdget(order, po::codes, 1), codes); };
    if (has("C")) empty_relation(order, po::pcontract);
    MMD* const contract = has("0,C") ? nullptr : order;
    return (order ? seed::list_expected(dbcur, order, before_) : seed::unlist_expected(dbcur, own_.record)) &&
           follow_links(dbcur, before_, order, po::pcontract, rec::pcontract::orders, own) &&
           (is_order() || follow_links(dbcur, before_, contract, po::lot, rec::lot::contracts, own));
}

// Whether the screen has said what the order keeps there.
bool SeedOrder::is_typed(int number, bool is_link) const
{
    if (is_link && number >= po::account && number <= po::job) return true;
    if (!is_link && (number == po::package || (number == po::cost_text && is_order()))) return true;
    return std::any_of(own_.rows, own_.rows + own_.row_count, [&](const Mapped& row) {
        const Slot& slot = row.slot;
        if (is_link && slot.as == As::seed) return number == slot.at || number == slot.parts[0];
        const bool keeps_links = slot.find == Find::documents || slot.find == Find::names;
        return slot.at == number && is_link == keeps_links;
    });
}

// What was deleted since it was typed is named no more.
static void forget_deleted(u16 dbcur, MMD* order, u16 relation)
{
    for (u16 line = 1; line <= rllin(order, relation); ++line)
        if (const DMA other = rlget(order, relation, line); other && !krt_is_on_file(dbcur, other))
            rlput(order, relation, line, 0);
}

bool SeedOrder::write_own()
{
    MMD* const order = own_.record;
    store_own(order);
    if (!is_order() && !is_contract() && !CheckFlagString(text_of(p_.p_FL), "5")) {  // what was asked for is ordered
        uchar codes[200];
        cpn(fdget(order, po::codes, 1), codes, sizeof codes - 1);
        ClearFlagString(codes, "5,C");
        fdput(order, po::codes, 1, codes);
    }
    for (const u16 relation : {po::drawn_on, po::pcontract}) forget_deleted(dbcur, order, u16(relation));
    if (before_)
        seed::follow_lines(before_, order, lines_on_file(),
                           [this](int number, bool is_link) { return is_typed(number, is_link); });
    seed::draw(order, seed::Draws::receipt, {}, "", false);  // more is ordered: what had come beyond it finds its line
    for (const Found& one : found_now(order)) {              // whether another variety will do was asked when it came
        const std::string refused(one.lines.size() * rllin(order, po::variety), 'N');
        seed::draw(order, one.by, one.lines, refused, true, one.document);
    }
    if (!own_.altered && is_blank(fdget(order, po::receipts_left, 1))) fdput(order, po::receipts_left, 0, "-1");
    for (u16 line = 1; line <= fdlin(order, po::pls_mark); ++line) {
        const DMA lot = is_blank(fdget(order, po::pls_mark, line)) ? 0 : rlget(order, po::lot, line);
        if (!lot || !is_blank(fdget(order, po::pls_factor, line))) continue;
        if (const i64 factor = seed::pure_live_of(lot))
            fdput(order, po::pls_factor, line, std::to_string(factor).c_str());
    }
    return keep_lists(order) && draw_anew(order);
}

// Filed again, only what differs is given back: by write_own.
bool SeedOrder::take_back(Fate fate)
{
    remember();
    return fate != Fate::deleted || (keep_lists(nullptr) && draw_anew(nullptr));
}

// ---- Orders that drew on it draw on nothing when it is gone, and invoices are for no order

void SeedOrder::touches_when_deleted(Touched& t) const { t.relation(own_.record, po::documents); }

bool SeedOrder::leave_others()
{
    for (u16 i = 1; i <= rllin(own_.record, po::documents); ++i)
        for (const u16 relation : {po::drawn_on, rec::seed_pi::order})
            if (!forget_in(dbcur, rlget(own_.record, po::documents, i), u16(relation), own_.address)) return false;
    return true;
}

}  // namespace growerorders
