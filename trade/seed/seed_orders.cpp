// Drawing on orders and contracts.
#include "seed_orders.h"
#include <algorithm>
#include <sstream>
#include "loads.h"
#include "on_file.h"
#include "../goods.h"
#include "../order_rest.h"
#include "varieties.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;
namespace po = rec::seed_po;
using trade::quantity_in;
using trade::quantity_text;

u16 lines_on(MMD* order)
{
    return std::max({fdlin(order, po::open_quantity), fdlin(order, po::description), fdlin(order, po::unit_cost),
                     rllin(order, po::variety)});
}

namespace
{

// The columns of an order. Carried texts may be columns or not: those that reach a line have one there.
constexpr int first_field = po::ordered, last_field = po::drawn;
constexpr int headings[] = {po::t_fr,          po::receipts_left,
                            po::comments,      po::invoice_text,
                            po::terms,         po::ship_via,
                            po::ship_date,     po::t_sp,
                            po::t_so,          po::t_bn,
                            po::fob,           po::t_cc,
                            po::crop_year,     po::vendor_account_no,
                            po::invoice_text2, po::grower_flags,
                            po::share,         po::codes,
                            po::t_sdt,         po::t_shd,
                            po::pdf_files};
constexpr u16 columns[] = {po::variety,    po::lot,      po::account,  po::pc1,         po::pc2,
                           po::pc3,        po::pc4,      po::job,      po::sales_order, po::pcontract,
                           po::stock_seed, po::drawn_on, po::producer, po::crop};
// Of these a part keeps what its line says.
constexpr int parts_fields[] = {po::description, po::unit_cost,      po::unit, po::order_text, po::pls_mark,
                                po::package,     po::line_ship_date, po::t_tt, po::t_ct,       po::pls_factor,
                                po::cost_text,   po::zone,           po::t_ph, po::changed_on, po::t_ce,
                                po::t_sq,        po::t_fh,           po::t_qr, po::line_no,    po::line_number};
constexpr u16 parts_links[] = {po::account, po::pc1,      po::pc2,       po::pc3,     po::pc4,
                               po::job,     po::drawn_on, po::pcontract, po::producer};

u16 database_of(MMD* record) { return record->MMD_dbID ? record->MMD_dbID : get_thread_dbcur(); }

bool is_exactly_yes(u16 dbcur, const char* key)
{
    uchar value[100];
    const Record company(rcone(dbcur, rec::one::company));
    return ctext(get_pref(company, -1, key, value)).whole() == "Y";
}

// What one turn over the lines lets through. Who finds nothing tries again with less.
struct Turn {
    bool named = false;   // only the line that the document names, whatever stands there
    bool no_lot = false;  // as if the document had none
    bool any_lot = false, any_date = false;
    bool other = false;   // another variety of the same kind
    bool beyond = false;  // also where nothing is open
    bool filled = false;  // what had been for any lot until others came
};
constexpr Turn of_receipts[] = {{},
                                {.no_lot = true},
                                {.beyond = true},
                                {.no_lot = true, .beyond = true},
                                {.other = true, .beyond = true},
                                {.beyond = true, .filled = true}};
constexpr Turn of_invoices[] = {{}, {.named = true}, {.any_lot = true, .other = true}};

// Lines of words alone count pieces. Of what has no quantity there, nothing has come.
i64 counted(const Seed& seed, i64 quantity, const Measure& from, const Measure& to)
{
    const bool is_alike = from.unit == to.unit && from.package == to.package && from.counts_live == to.counts_live;
    return is_alike || !seed.variety ? quantity : counted_in(seed, quantity, from, to);
}

// ---- What each document drew on a line

// In the line's own unit.
trade::DrawnBy drawn_on(MMD* order, u16 line) { return trade::drawn_by(order, po::drawn, line); }
void put_drawn(MMD* order, int field, u16 line, trade::DrawnBy drawn)
{
    std::erase_if(drawn, [](const auto& one) { return !one.second; });
    trade::put_drawn_by(order, field, line, drawn);
}

// 2: it names the seed as the document does, and counts it as that does. 1: it names it so.
int likeness(MMD* order, u16 line, const Seed& seed, const Measure& measure)
{
    if (rlget(order, po::variety, line) != seed.variety) return 0;
    const Measure in = order_measure(order, line);
    const bool has_bags = is_in_bags(in.unit);
    const bool is_alike = !has_bags || parted(in.package).package == parted(measure.package).package;
    return 1 + (in.unit == measure.unit && is_alike);
}

// As a date it may have been typed on its line, or above for all: "090127" is 09/01/27. "SEPTEMBER" is no date.
bool ships_on(MMD* order, u16 line, const std::string& ship_date)
{
    const std::string its = text_in(order, po::line_ship_date, line);
    const u16 day = dttos(its.c_str());
    return day ? day == dttos(ship_date.c_str()) : its == ship_date;
}

bool says_something(MMD* order, u16 line)  // what it costs will do
{
    return rlget(order, po::variety, line) || !is_blank(fdget(order, po::description, line)) ||
           !is_blank(fdget(order, po::unit_cost, line));
}

enum class Fit { no, wrong_lot, wrong_date, yes };

class Drawing
{
public:
    Drawing(MMD* order, Draws by, const std::string& answers, DMA document)
        : order_(order), dbcur_(database_of(order)), by_(by), answers_(answers), document_(document)
    {
    }

    // What the document drew goes back where it was drawn.
    void give_back()
    {
        gave_back_ = CheckFlagString(fdget(order_, po::drawers, 1), std::to_string(document_).c_str());
        for (u16 line = 1, last = lines(); line <= last; ++line)
            if (const trade::DrawnBy drawn = drawn_on(order_, line); drawn.contains(document_))
                draw_on(line, -drawn.at(document_), document_);
    }

    // Also of one that found no line for its seed.
    void keep_document(bool draws)
    {
        const std::string own = std::to_string(document_);
        std::string all;
        std::istringstream known(text_in(order_, po::drawers));
        for (std::string one; std::getline(known, one, ',');)
            if (one != own) all += one + ",";
        if (draws) all += own + ",";
        fdput(order_, po::drawers, 1, all.substr(0, all.size() - !all.empty()).c_str());
    }

    void add(const SeedDraw& line)
    {
        line_ = &line;
        rest_ = line.quantity;
        taken_.clear();
        agreed_.clear();
        matched_ = uncounted_ = 0;
        variety_.reset(line.seed.variety ? rcredf(dbcur_, line.seed.variety, rec::variety::file) : nullptr);
        lot_.reset(line.seed.lot ? rcredf(dbcur_, line.seed.lot, rec::lot::file) : nullptr);
        if (!line.seed.variety && (by_ == Draws::receipt || (line.words.empty() && !line.line))) return;
        if (by_ == Draws::receipt && lot_ && CheckFlagString(fdget(lot_, rec::lot::codes, 1), "PRD"))
            return tell("Production Lot - contract quantity won't be affected");
        preferred_ = line.line && by_ != Draws::receipt ? line_numbered(order_, line.line) : u16(0);
        if (by_ == Draws::order)
            draw_as_order();
        else
            for (const Turn& turn : by_ == Draws::receipt ? std::span<const Turn>(of_receipts) : of_invoices)
                try_turn(turn);
        if (result.asks.empty()) part();
    }

    // Something is open again: what had come beyond other lines of such seed takes it.
    void place_beyond()
    {
        for (u16 line = 1, last = lines(); line <= last; ++line)
            for (u16 other = 1; other <= last && beyond(line) > 0; ++other)
                if (open(other) > 0 && may_stand_for(other, line))
                    move(line, other, std::min(beyond(line), open(other)));
    }

    // What was parted for a lot that has gone back, or for more of it than the corrected document has, is for any lot again.
    // A part with a price of its own waits for its lot: growers are paid by that.
    void free_lots(const std::set<DMA>& staying = {})
    {
        for (u16 line = lines(); line > 1; --line) {
            const u16 whole = whole_of(order_, line);
            const bool is_corrected = gave_back_ && drawn_on(order_, line).contains(document_);
            const i64 left = std::min(open(line), ordered(line));
            if (whole == line || left <= 0 || (left < ordered(line) && !is_corrected) ||
                staying.contains(lot_on(line)) ||
                !std::ranges::all_of(std::array{po::unit, po::package, po::unit_cost, po::cost_text},
                                     [&](int field) { return is_same_in(field, line, whole); }))
                continue;
            order_more(whole, left);
            order_more(line, -left);
            if (!ordered(line)) drop(line);
        }
        for (u16 line = 1, last = lines(); line <= last; ++line)
            if (!is_blank(fdget(order_, po::lot_given, line)) && open(line) > 0 && !staying.contains(lot_on(line))) {
                rlput(order_, po::lot, line, 0);
                fdput(order_, po::lot_given, line, "");
            }
    }

    void close(bool may_close, bool draws)
    {
        uchar codes[200] = "";
        std::snprintf(reinterpret_cast<char*>(codes), sizeof codes, "%s", text_in(order_, po::codes).c_str());
        const bool was_closed = CheckFlagString(codes, "1"), is_done = draws && is_complete();
        const bool closes = is_done && may_close && (by_ == Draws::order || !CheckFlagString(codes, "7"));
        if (closes) {
            SetFlagString(codes, sizeof codes, "1");
            ClearFlagString(codes, "3");
        } else if (was_closed && !is_done &&
                   (by_ == Draws::order ? gave_back_ : by_ == Draws::invoice && agrees(reopens_orders))) {
            ClearFlagString(codes, "1");
            SetFlagString(codes, sizeof codes, "3");
        }
        result.closed = CheckFlagString(codes, "1");
        result.stays_closed = by_ == Draws::receipt && result.closed && !is_complete();
        fdput(order_, po::codes, 0, codes);
    }

    u16 begun_on() const { return taken_.empty() ? u16(0) : taken_.front().line; }

    DrawResult result;

private:
    u16 lines() const { return lines_on(order_); }
    i64 ordered(u16 line) const { return quantity_in(fdget(order_, po::ordered, line)); }
    i64 open(u16 line) const { return quantity_in(fdget(order_, po::open_quantity, line)); }
    i64 beyond(u16 line) const { return trade::decimals_in(fdget(order_, po::beyond, line)); }
    i64 came(u16 line) const { return trade::came_of(ordered(line), {open(line), beyond(line)}); }
    void put_came(u16 line, i64 quantity)
    {
        const auto [open, beyond] = trade::rest_of(ordered(line), quantity);
        fdput(order_, po::open_quantity, line, quantity_text(open).c_str());
        fdput(order_, po::beyond, line, beyond ? quantity_text(beyond).c_str() : "");
    }
    void order_more(u16 line, i64 quantity)
    {
        const i64 its = came(line);
        fdput(order_, po::ordered, line, quantity_text(ordered(line) + quantity).c_str());
        put_came(line, its);
    }
    void draw_on(u16 line, i64 quantity, DMA document)
    {
        trade::DrawnBy drawn = drawn_on(order_, line);
        drawn[document] += quantity;
        put_drawn(order_, po::drawn, line, drawn);
        put_came(line, came(line) + quantity);
        result.changed = true;
    }
    void move(u16 from, u16 to, i64 quantity)
    {
        for (const auto& [document, drawn] : drawn_on(order_, from)) {
            const i64 its = std::clamp<i64>(drawn, 0, quantity);
            draw_on(from, -its, document);
            draw_on(to, its, document);
            quantity -= its;
        }
    }

    // Of one that was deleted, any will do.
    DMA lot_on(u16 line) const { return krt_link_on_file(order_, po::lot, line); }

    bool is_same_in(int field, u16 line, u16 other) const
    {
        return text_in(order_, field, line) == text_in(order_, field, other);
    }

    bool was_for_any_lot(u16 line) const
    {
        return !lot_on(line) || !is_blank(fdget(order_, po::lot_given, line)) ||
               !is_blank(fdget(order_, po::parted, line));
    }

    // Growers bring the lot that was agreed; for others any will do.
    bool may_stand_for(u16 line, u16 other) const
    {
        const DMA variety = rlget(order_, po::variety, line);
        return line != other && is_same_in(po::unit, line, other) && is_same_in(po::package, line, other) &&
               is_same_variety(dbcur_, variety, rlget(order_, po::variety, other)) &&
               (variety || is_same_in(po::description, line, other)) &&
               (by_ != Draws::receipt || was_for_any_lot(line) || lot_on(line) == lot_on(other));
    }

    bool agrees(const std::string& question)
    {
        if (asked_ < answers_.size()) return answers_[asked_++] == 'Y';
        result.asks = question;
        return false;
    }
    void tell(const std::string& words) { result.tells += (result.tells.empty() ? "" : "\r") + words; }

    // ---- Which lines

    bool lot_fits(u16 line, const Turn& turn) const
    {
        if (turn.any_lot || (turn.filled && was_for_any_lot(line))) return true;
        const DMA lot = lot_on(line);
        const bool any_will_do = by_ == Draws::invoice || (by_ == Draws::order && preferred_);
        return turn.no_lot || !line_->seed.lot ? !lot
                                               : is_same_seed(dbcur_, line_->seed.lot, lot) || (!lot && any_will_do);
    }

    bool is_same_kind(u16 line)
    {
        const Record other = linked(dbcur_, order_, po::variety, line);
        if (!other || !variety_) return false;
        const auto kind = [&](MMD* variety) {
            const std::string name = by_ == Draws::invoice ? ", " + text_in(variety, rec::variety::name) : "";
            return squeezed(text_in(variety, rec::variety::kind) + name);
        };
        if (kind(variety_) != kind(other)) return false;
        if (by_ == Draws::invoice) return true;
        const std::string own = text_in(variety_, rec::variety::name), its = text_in(other, rec::variety::name);
        if (const auto known = agreed_.find(line); known != agreed_.end()) return known->second;
        if (by_ == Draws::receipt)
            return agreed_[line] =
                       agrees("Attempting to match process lines with purchase order.\xFE{{a0}}Variety {{c=blue}}" +
                              own + "{{a=,c=}} not found on order, but\xFE{{a0}}Specie {{c=blue}}" + kind(other) +
                              " (" + its + "){{a=,c=}} matches. Adjust it");
        if (open(line) <= 0) return false;
        return agreed_[line] = agrees(
                   "Attempting to match purchase order lines with purchase contract.\xFEInsufficient {{c=blue}}" + own +
                   "{{c=}} found on order, but\xFESpecie {{c=blue}}" + text_in(other, rec::variety::kind) + " (" + its +
                   "){{c=}} matches. Adjust it");
    }

    Fit fit(u16 line, const Turn& turn)
    {
        if (by_ != Draws::receipt && CheckFlagString(fdget(order_, po::line_codes, line), "C")) return Fit::no;
        if (turn.named) return line == preferred_ ? Fit::yes : Fit::no;
        const DMA variety = rlget(order_, po::variety, line);
        if (!is_same_variety(dbcur_, variety, line_->seed.variety)) {
            if (!turn.other || !variety || !line_->seed.variety || !is_same_kind(line)) return Fit::no;
        } else if (!lot_fits(line, turn)) {
            return Fit::wrong_lot;
        }
        if (by_ == Draws::order && !turn.any_date && !ships_on(order_, line, line_->ship_date)) return Fit::wrong_date;
        const bool is_worded_so = !line_->words.empty() && text_in(order_, po::description, line) == line_->words;
        return variety || is_worded_so ? Fit::yes : Fit::no;
    }

    // ---- How much

    // What was ordered in words counts as its bill does, which took it over: ten are ten bags, and no ten pounds.
    Measure measure_there(u16 line) const
    {
        const bool in_words = !rlget(order_, po::variety, line) && is_blank(fdget(order_, po::unit, line));
        return in_words ? line_->measure : order_measure(order_, line);
    }

    i64 in_measure_of(u16 line, i64 quantity) const
    {
        return counted(line_->seed, quantity, line_->measure, measure_there(line));
    }

    bool takes_all_open(u16 line) const
    {
        Measure there = measure_there(line);
        if (line_->measure.live) there.live = line_->measure.live;
        return line_->seed.variety && takes_all(line_->seed, open(line), there, rest_, line_->measure, 1);
    }

    void take(u16 line, const Turn& turn)
    {
        const i64 wanted = takes_all_open(line) ? open(line) : in_measure_of(line, rest_),
                  amount = turn.beyond || wanted < 0 ? wanted : std::clamp<i64>(open(line), 0, wanted);
        if (!wanted) return void(uncounted_ = line);
        if (!matched_) matched_ = line;
        if (!amount) return;
        draw_on(line, amount, document_);
        taken_.push_back({line, amount});
        rest_ = left_of_load(rest_, amount, wanted);
    }

    // Answers what refused the first line that was refused for its lot or date only.
    Fit scan(u16 first, const Turn& turn)
    {
        Fit refused = Fit::no;
        for (const int alike : {2, 1, 0})  // the same seed may stand there under two names, or in two kinds of bags
            for (u16 line = first, last = lines(); line <= last && rest_ && result.asks.empty(); ++line) {
                if (likeness(order_, line, line_->seed, line_->measure) != alike) continue;
                const Fit found = fit(line, turn);
                if (found == Fit::yes)
                    take(line, turn);
                else if (refused == Fit::no)
                    refused = found;
            }
        return refused;
    }

    // What was parted from the preferred line for the same lot comes before it.
    void take_preferred(u16 first, const Turn& turn)
    {
        u16 end = first;
        while (!is_blank(fdget(order_, po::parted, u16(end + 1)))) ++end;
        for (u16 line = end; line >= first && rest_; --line)
            if ((line == first || rlget(order_, po::lot, line) == line_->seed.lot) && fit(line, turn) == Fit::yes)
                take(line, turn);
    }

    // ---- Receipts and invoices

    void try_turn(Turn turn)
    {
        if (!rest_ || !result.asks.empty()) return;
        if (turn.named && matched_) return;  // what stands there now is another seed, which came on a line of its own
        const size_t before = taken_.size();
        if (by_ == Draws::invoice && !turn.named && !turn.other && preferred_) take_preferred(preferred_, turn);
        scan(1, turn);
        if (by_ != Draws::receipt || turn.beyond || taken_.size() == before) return;
        turn.beyond = true;  // more came than was ordered of this
        scan(1, turn);
    }

    // ---- Orders

    void draw_as_order()
    {
        Turn turn;
        for (const bool beyond : {false, true}) {
            if (beyond) {
                if (!result.asks.empty() || rest_ <= 0) return;
                if (!uncounted_ || matched_)
                    tell("Quantity of " + seed_named(turn.any_lot) + " on order greater than contract");
                turn.beyond = true;
            }
            do {
                if (preferred_ && !is_same_variety(dbcur_, rlget(order_, po::variety, preferred_), line_->seed.variety))
                    preferred_ = 0;
                if (preferred_) take_preferred(preferred_, turn);
                refused_ = scan(std::max<u16>(preferred_, 1), turn);
            } while (rest_ && result.asks.empty() && relax(turn));
        }
    }

    // What stood in the way first goes first.
    bool relax(Turn& turn)
    {
        if (refused_ == Fit::wrong_date) return turn.any_date = true;
        if (refused_ == Fit::wrong_lot) {  // what is for any lot is more its own than what is for another one
            (turn.no_lot ? turn.any_lot : turn.no_lot) = true;
            return true;
        }
        if (preferred_) {
            preferred_ = 0;
            return true;
        }
        if (turn.other || !is_exactly_yes(dbcur_, "NOSPECIEMATCH")) return false;
        return turn.other = turn.any_date = turn.any_lot = true;
    }

    std::string seed_named(bool without_lot) const
    {
        const std::string lot = lot_ && !without_lot ? "." + text_in(lot_, rec::lot::number) : "";
        return (variety_ ? text_in(variety_, rec::variety::number) : "") + lot;
    }

    // ---- What came beyond the order

    void keep_beyond()
    {
        if (uncounted_ && !matched_ && rest_ > 0)
            return tell(seed_named(true) + " is counted otherwise on " + text_in(order_, po::number) +
                        ", and nobody knows\rhow much of that this is: what is open there stays.");
        if (by_ != Draws::invoice || rest_ <= 0) return;
        const std::string number = text_in(order_, po::number);
        std::string seed = line_->words;
        if (variety_)
            seed = text_in(variety_, rec::variety::kind) + ", " + text_in(variety_, rec::variety::name) +
                   (lot_ ? " (Lot: " + text_in(lot_, rec::lot::number) + ")" : "");
        if (!matched_) return tell(seed + "\rnot found on order " + number);
        const u16 line = whole_of(order_, matched_);  // on which more is ordered
        draw_on(line, in_measure_of(line, rest_), document_);
        tell("Quantity of " + seed + "\ron invoice greater than on order " + number);
    }

    // ---- A line without lot gets the one that came

    void give_lot(u16 line)
    {
        const Measure in = order_measure(order_, line);
        if (in.counts_live) fdput(order_, po::pls_mark, line, live_mark);
        if (!in.live) fdput(order_, po::pls_factor, line, "");  // that of a lot which has gone back
        rlput(order_, po::lot, line, line_->seed.lot);
        take_price_of_lot(line);
    }

    // Seed of one lot has one price, whichever truck has brought it.
    void take_price_of_lot(u16 line)
    {
        for (u16 other = 1, last = lines(); by_ == Draws::receipt && other <= last; ++other) {
            if (other == line || lot_on(other) != lot_on(line) || !is_same_in(po::unit, line, other)) continue;
            for (const int field : {po::unit_cost, po::cost_text})
                fdput(order_, field, line, text_in(order_, field, other).c_str());
            return;
        }
    }

    void part()
    {
        keep_beyond();
        if (taken_.empty() || !line_->seed.lot || !variety_) return;
        const auto [line, amount] = taken_[0];
        const Record stocked = stocked_variety(dbcur_, line_->seed.variety);
        const bool is_seed = !CheckFlagString(fdget(stocked, rec::variety::codes, 1), "NSD,NDP");
        if (lot_on(line) || amount <= 0 || !is_seed || !is_exactly_yes(dbcur_, "SPLITPOLINE")) return;
        // An invoice may bring something else on the line that it names: that has no such lot.
        const bool is_its_seed = is_same_variety(dbcur_, rlget(order_, po::variety, line), line_->seed.variety);
        if (!is_its_seed && (open(line) <= 0 || by_ == Draws::invoice)) return;
        if (open(line) <= 0) {
            fdput(order_, po::lot_given, line, std::to_string(line_->seed.lot).c_str());
            return give_lot(line);
        }
        const u16 own = u16(line + 1);
        make_room(own);
        for (const int field : parts_fields)
            if (const std::string text = text_in(order_, field, line); !text.empty())
                fdput(order_, field, own, text.c_str());
        for (const u16 relation : parts_links)
            if (const DMA link = rlget(order_, relation, line)) rlput(order_, relation, own, link);
        draw_on(line, -amount, document_);
        order_more(line, -amount);
        fdput(order_, po::ordered, own, quantity_text(amount).c_str());
        fdput(order_, po::open_quantity, own, quantity_text(amount).c_str());
        fdput(order_, po::parted, own, "1");
        draw_on(own, amount, document_);
        rlput(order_, po::variety, own, line_->seed.variety);
        give_lot(own);
    }

    template <class Use>
    static void each_column(Use use)  // of its lines
    {
        for (int field = first_field; field <= last_field; ++field)
            if (std::ranges::find(headings, field) == std::end(headings)) use(field, false);
        for (const u16 relation : columns) use(relation, true);
    }
    void make_room(u16 line)
    {
        each_column([&](int at, bool is_link) {
            if (is_link ? rllin(order_, u16(at)) >= line : fdlin(order_, at) >= line)
                is_link ? void(rladdb(order_, u16(at), line, 0)) : void(fdaddb(order_, at, line));
        });
    }
    void drop(u16 line)
    {
        each_column([&](int at, bool is_link) {
            if (is_link ? rllin(order_, u16(at)) >= line : fdlin(order_, at) >= line)
                is_link ? void(rldel(order_, u16(at), line)) : void(fddel(order_, at, line));
        });
    }

    // ---- Whether anything is still to come

    bool is_complete() const
    {
        const u16 last = by_ == Draws::order ? fdlin(order_, po::ordered) : lines();
        const bool has_seed = rllin(order_, po::variety) != 0;
        for (u16 line = 1; line <= last; ++line) {
            if (CheckFlagString(fdget(order_, po::line_codes, line), "C") || !says_something(order_, line))
                continue;  // given up, or empty
            const bool counts = by_ == Draws::order || !has_seed || rlget(order_, po::variety, line) ||
                                (by_ == Draws::receipt && !is_blank(fdget(order_, po::open_quantity, line)));
            const bool is_beyond = by_ == Draws::receipt && !is_blank(fdget(order_, po::beyond, line));
            if (counts && (open(line) > 0 || is_beyond)) return false;
        }
        return true;
    }

    struct Taken {
        u16 line;
        i64 amount;
    };
    MMD* const order_;
    const u16 dbcur_;
    const Draws by_;
    const std::string& answers_;
    const DMA document_;
    size_t asked_ = 0;
    const SeedDraw* line_ = nullptr;
    Record variety_, lot_;
    i64 rest_ = 0;
    u16 preferred_ = 0, matched_ = 0, uncounted_ = 0;
    Fit refused_ = Fit::no;
    bool gave_back_ = false;
    std::vector<Taken> taken_;
    std::map<u16, bool> agreed_;  // lines of another variety that the clerk was asked about
};

}  // namespace

bool SeedDraw::operator==(const SeedDraw& other) const
{
    const auto all = [](const SeedDraw& d) {
        return std::tie(d.seed.variety, d.seed.lot, d.quantity, d.measure.unit, d.measure.package,
                        d.measure.counts_live, d.words, d.ship_date, d.line);
    };
    return all(*this) == all(other);
}

DrawResult draw(MMD* order, Draws by, std::span<const SeedDraw> lines, const std::string& answers, bool may_close,
                DMA document)
{
    Drawing drawing(order, by, answers, document);
    drawing.give_back();
    std::set<DMA> lots;
    for (const SeedDraw& line : lines) lots.insert(line.seed.lot);
    drawing.free_lots(lots);
    for (const SeedDraw& line : lines) {
        drawing.add(line);
        if (!drawing.result.asks.empty()) return drawing.result;
    }
    if (document) drawing.keep_document(!lines.empty());
    drawing.place_beyond();
    drawing.free_lots();
    drawing.close(may_close, !lines.empty() || by == Draws::invoice);
    return drawing.result;
}

u16 line_drawn_on(MMD* order, Draws by, const SeedDraw& line)
{
    const Record copy = copy_of(order);
    const std::string no_answers;
    Drawing drawing(copy, by, no_answers, 0);
    drawing.add(line);
    return drawing.begun_on();
}

bool found_nothing(MMD* order, DMA document)
{
    if (!CheckFlagString(fdget(order, po::drawers, 1), std::to_string(document).c_str())) return false;
    for (u16 line = 1; line <= fdlin(order, po::drawn); ++line)
        if (drawn_on(order, line).contains(document)) return false;
    return true;
}

Measure order_measure(MMD* order, u16 line)
{
    Measure in = measure_in(order, po::unit, po::package, line);
    const std::string mark = text_in(order, po::pls_mark, line);
    const i64 factor = rlget(order, po::lot, line) ? s8btd(fdget(order, po::pls_factor, line)) : 0;
    in.counts_live = mark.starts_with(live_mark) || (!mark.empty() && !factor);
    if (!mark.empty() && !in.counts_live) in.live = factor;
    return in;
}

UnitPrice cost_agreed(MMD* order, u16 line, UnitPrice cost, const Seed& seed, const Measure& in)
{
    const Measure ordered = order_measure(order, line);
    const bool is_other_lot = ordered.live && !in.counts_live && seed.lot != rlget(order, po::lot, line);
    if (const i64 live = is_other_lot ? pure_live_of(seed.lot) : 0) cost = UnitPrice(share(cost, live, ordered.live));
    return cost_in(seed, cost, ordered, in).value_or(UnitPrice());
}

void draw_as_typed(SeedDraw& line)
{
    if (line.measure.counts_live || !line.measure.live) return;
    line.quantity = share(line.quantity, line.measure.live, 10000);
    line.measure.counts_live = true;
}

// Orders that draw on another one keep the numbers of its lines where others have their own.
static u16 own_number(MMD* order, u16 line)
{
    const u16 typed = rlget(order, po::drawn_on, line) ? u16(0) : u16(sbtol(fdget(order, po::line_no, line)));
    return typed ? typed : u16(sbtol(fdget(order, po::line_number, line)));
}

u16 number_of(MMD* order, u16 line)
{
    if (const u16 own = own_number(order, line)) return own;
    u16 number = 0;
    for (u16 i = 1; i <= line; ++i) number = u16(number + is_blank(fdget(order, po::parted, i)));
    return number;
}

u16 line_numbered(MMD* order, u16 number)
{
    const u16 last = lines_on(order);
    for (u16 line = 1; line <= last; ++line)
        if (own_number(order, line) == number) return line;
    for (u16 line = 1; line <= last; ++line)
        if (number_of(order, line) == number) return line;
    return 0;
}

bool is_line_open(MMD* order, u16 line)
{
    return quantity_in(fdget(order, po::open_quantity, line)) > 0 && says_something(order, line) &&
           !CheckFlagString(fdget(order, po::line_codes, line), "C");
}

bool has_open_lines(MMD* order)
{
    const bool has_seed = rllin(order, po::variety) != 0;
    for (u16 line = lines_on(order); line; --line)
        if (is_line_open(order, line) && (!has_seed || rlget(order, po::variety, line))) return true;
    return false;
}

u16 whole_of(MMD* order, u16 part)
{
    while (part > 1 && !is_blank(fdget(order, po::parted, part))) --part;
    return part;
}

std::vector<u16> lines_for(u16 dbcur, MMD* order, const Seed& seed, Lines which, const Measure& counted_in)
{
    enum { its_lot, its_family, any_lot, another };
    std::array<std::vector<u16>, another + 1> found;
    for (u16 line = 1; order && line <= rllin(order, po::variety); ++line) {
        if (!is_same_variety(dbcur, rlget(order, po::variety, line), seed.variety)) continue;
        if (which == Lines::open && !is_line_open(order, line)) continue;
        const DMA lot = krt_link_on_file(order, po::lot, line);
        const bool is_its = !seed.lot || lot == seed.lot;
        found[is_its                               ? its_lot
              : !lot                               ? any_lot
              : is_same_seed(dbcur, seed.lot, lot) ? its_family
                                                   : another]
            .push_back(line);
    }
    const auto best = std::ranges::find_if(found, [](const auto& lines) { return !lines.empty(); });
    if (best == found.end()) return {};
    const auto alike = [&](u16 line) { return likeness(order, line, seed, counted_in); };
    const int most = alike(*std::ranges::max_element(*best, {}, alike));
    std::erase_if(*best, [&](u16 line) { return alike(line) < most; });
    return *best;
}

void move_lot(MMD* order, DMA lot, DMA variety)
{
    const bool is_contract = CheckFlagString(fdget(order, po::codes, 1), "5");
    for (u16 line = 1; line <= rllin(order, po::lot); ++line) {
        if (rlget(order, po::lot, line) != lot) continue;
        if (!is_contract && text_in(order, po::lot_given, line) == std::to_string(lot)) {
            rlput(order, po::lot, line, 0);
            fdput(order, po::lot_given, line, "");
            continue;
        }
        rlput(order, po::variety, line, variety);
    }
}

// A substitute stands in the lists of its master.
static std::set<DMA> varieties_on(u16 dbcur, MMD* order, bool only_open)
{
    std::set<DMA> all;
    for (u16 line = 1, last = rllin(order, po::variety); line <= last; ++line)
        if (!only_open || quantity_in(fdget(order, po::open_quantity, line)))
            if (const DMA variety = rlget(order, po::variety, line)) all.insert(master_of(dbcur, variety));
    return all;
}

void touch_varieties(Touched& t, u16 dbcur, MMD* record, u16 relation)
{
    for (u16 line = 1, last = rllin(record, relation); line <= last; ++line)
        t.address(master_of(dbcur, rlget(record, relation, line)));
}

void touch_draw(Touched& t, u16 dbcur, DMA address)
{
    t.address(address);
    const Record order(address ? rcredf(dbcur, address, po::file) : nullptr);
    if (!order) return;
    touch_varieties(t, dbcur, order, po::variety);
    t.relation(order, po::lot);
}

bool list_expected(u16 dbcur, MMD* order, MMD* before)
{
    const bool is_open = !CheckFlagString(fdget(order, po::codes, 1), "0,1,C");
    const std::set<DMA> expected = is_open ? varieties_on(dbcur, order, true) : std::set<DMA>();
    std::set<DMA> all = varieties_on(dbcur, order, false);
    if (before) all.merge(varieties_on(dbcur, before, false));
    return std::ranges::all_of(all, [&](DMA variety) {
        return list_in(dbcur, variety, rec::variety::expecting, order->MMD_RCD->RCD_mlDMA, expected.contains(variety));
    });
}

bool unlist_expected(u16 dbcur, MMD* order)
{
    return std::ranges::all_of(varieties_on(dbcur, order, false), [&](DMA variety) {
        return list_in(dbcur, variety, rec::variety::expecting, order->MMD_RCD->RCD_mlDMA, false);
    });
}

bool list_lots(u16 dbcur, MMD* order, const std::set<DMA>& lots)
{
    const uchar* const codes = fdget(order, po::codes, 1);
    if (!CheckFlagString(codes, "5") || CheckFlagString(codes, "0,C")) return true;
    std::set<DMA> named;
    for (u16 line = 1; line <= rllin(order, po::lot); ++line) named.insert(rlget(order, po::lot, line));
    return std::ranges::all_of(lots, [&](DMA lot) {
        return !lot || list_in(dbcur, lot, rec::lot::contracts, order->MMD_RCD->RCD_mlDMA, named.contains(lot));
    });
}

static i64 taken_of(MMD* order, u16 line)  // without what came beyond
{
    return quantity_in(fdget(order, po::ordered, line)) - quantity_in(fdget(order, po::open_quantity, line));
}

// For each line where it stood before; 0: it is new.
static std::vector<u16> places_before(MMD* before, MMD* order, const std::vector<u16>& on_file)
{
    const auto lines = [](MMD* of) {
        return std::max({fdlin(of, po::ordered), fdlin(of, po::description), rllin(of, po::variety)});
    };
    const auto is_same = [&](u16 was, u16 line) {
        return rlget(before, po::variety, was) == rlget(order, po::variety, line);
    };
    const u16 old_last = lines(before), last = lines(order);
    std::vector<u16> places(last);
    // Where only what came still stands, its variety was corrected.
    for (u16 line = 1; line <= std::min<size_t>(last, on_file.size()); ++line)
        if (const u16 was = on_file[line - 1u]; was && was <= old_last)
            if (const i64 came = taken_of(before, was); is_same(was, line) || (came && came == taken_of(order, line)))
                places[line - 1u] = was;
    // What was taken out has been typed again.
    for (u16 line = 1; line <= last; ++line)
        for (u16 was = 1; was <= old_last && !places[line - 1u] && rlget(order, po::variety, line); ++was)
            if (is_same(was, line) && !std::ranges::count(places, was)) places[line - 1u] = was;
    return places;
}

// The last of it got the lot that came. When more is wanted, any lot will do for that, as before.
static void free_given_lots(MMD* before, MMD* order, const std::vector<u16>& places)
{
    for (u16 line = 1; line <= places.size(); ++line) {
        const u16 was = places[line - 1u];
        const std::string given = text_in(order, po::lot_given, line);
        if (!was || given.empty() || quantity_in(fdget(before, po::open_quantity, was)) > 0 ||
            quantity_in(fdget(order, po::open_quantity, line)) <= 0)
            continue;
        if (std::to_string(rlget(order, po::lot, line)) == given) rlput(order, po::lot, line, 0);
        fdput(order, po::lot_given, line, "");
    }
}

void follow_drawn(MMD* before, MMD* order, const std::vector<u16>& on_file, const DrawnFields& at)
{
    const auto came_of = [&at](MMD* record, u16 line, i64 beyond) {
        return trade::came_of(quantity_in(fdget(record, at.ordered, line)),
                              {quantity_in(fdget(record, at.open, line)), beyond});
    };
    for (u16 line = 1; line <= on_file.size(); ++line) {
        const u16 was = on_file[line - 1u];
        if (!was) continue;
        const auto as_now = [&](i64 quantity) {
            return counted({rlget(order, at.variety, line), rlget(order, at.lot, line)}, quantity,
                           at.measure(before, was), at.measure(order, line));
        };
        const i64 came = as_now(came_of(before, was, trade::decimals_in(fdget(before, at.beyond, was))));
        const bool is_open = quantity_in(fdget(order, at.open, line)) > 0;
        const i64 left = is_open ? 0 : trade::rest_of(quantity_in(fdget(order, at.ordered, line)), came).beyond;
        fdput(order, at.beyond, line, left ? quantity_text(left).c_str() : "");
        trade::DrawnBy kept = trade::drawn_by(order, at.drawn, line);
        i64 too_many = 0;
        for (auto& [document, quantity] : kept) too_many += quantity = as_now(quantity);
        // Who says that less has come says so of the documents, too: it doesn't go back once more with them.
        const i64 is = came_of(order, line, left);
        too_many = is < came ? too_many - std::max<i64>(is, 0) : 0;
        for (auto& [document, quantity] : kept) {
            const i64 less = std::clamp<i64>(quantity, 0, std::max<i64>(too_many, 0));
            quantity -= less;
            too_many -= less;
        }
        if (!kept.empty()) put_drawn(order, at.drawn, line, kept);
    }
}

// A bill for a line that is gone would otherwise be for the one that stands in its place.
static void keep_numbers(MMD* before, MMD* order, const std::vector<u16>& places)
{
    const u16 last = std::max({fdlin(before, po::ordered), fdlin(before, po::description), rllin(before, po::variety)});
    bool all_stand = places.size() >= last && !fdlin(before, po::line_number);
    for (u16 line = 1; line <= last && all_stand; ++line) all_stand = places[line - 1u] == line;
    if (all_stand) return;
    u16 highest = u16(sbtol(fdget(before, po::last_number, 1)));
    for (u16 line = 1; line <= last; ++line) highest = std::max(highest, number_of(before, line));
    for (u16 line = 1; const u16 was : places)
        fdput(order, po::line_number, line++, std::to_string(was ? number_of(before, was) : ++highest).c_str());
    fdput(order, po::last_number, 1, std::to_string(highest).c_str());
}

// What came of a grower's lot counts for the line from which that was parted, when the clerk has taken it out.
static void follow_parts(MMD* before, MMD* order, const std::vector<u16>& places)
{
    if (!CheckFlagString(fdget(order, po::codes, 1), "5")) return;
    for (u16 was = 1, last = fdlin(before, po::parted); was <= last; ++was) {
        if (is_blank(fdget(before, po::parted, was)) || std::ranges::count(places, was)) continue;
        const auto now = std::ranges::find(places, whole_of(before, was));
        if (now == places.end()) continue;
        const u16 whole = u16(now - places.begin() + 1);
        trade::DrawnBy drawn = drawn_on(order, whole);
        for (const auto& [document, quantity] : drawn_on(before, was)) drawn[document] += quantity;
        put_drawn(order, po::drawn, whole, drawn);
    }
}

// A part whose other one was taken out stands for itself: it is no part of the line that is above it now.
static void free_parts(MMD* before, MMD* order, const std::vector<u16>& places)
{
    for (u16 line = 1; line <= places.size(); ++line) {
        if (is_blank(fdget(order, po::parted, line))) continue;
        const u16 whole = whole_of(order, line), was = places[line - 1u];
        if (whole == line || !was || places[whole - 1u] != whole_of(before, was)) fdput(order, po::parted, line, "");
    }
}

void follow_lines(MMD* before, MMD* order, const std::vector<u16>& on_file,
                  const std::function<bool(int number, bool is_link)>& is_typed)
{
    const std::vector<u16> places = places_before(before, order, on_file);
    for (int field = first_field; field <= last_field; ++field) {
        const bool is_heading = std::ranges::find(headings, field) != std::end(headings);
        const bool may_be_one = field >= po::t_ld && field <= po::t_prb;
        const u16 held = fdlin(before, field);
        if (is_heading || !held || (may_be_one && held == 1) || is_typed(field, false)) continue;
        fdput(order, field, 0, "");
        for (u16 line = 1; const u16 was : places) {
            if (const std::string text = was ? text_in(before, field, was) : ""; !text.empty())
                fdput(order, field, line, text.c_str());
            ++line;
        }
    }
    for (const u16 relation : columns) {
        if (!rllin(before, relation) || is_typed(relation, true)) continue;
        empty_relation(order, relation);
        for (u16 line = 1; const u16 was : places) {
            if (const DMA link = was ? rlget(before, relation, was) : 0) rlput(order, relation, line, link);
            ++line;
        }
    }
    keep_numbers(before, order, places);
    free_parts(before, order, places);
    follow_parts(before, order, places);
    follow_drawn(before, order, places,
                 {po::variety, po::lot, po::ordered, po::open_quantity, po::beyond, po::drawn, order_measure});
    free_given_lots(before, order, places);
}

}  // namespace seed
