// Orders of partners: first listed, so that somebody looks at them, then made sales orders.
#include "partnerfeed.h"
#include <set>
#include "../../document/making.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/seed/priced_seed.h"
#include "../../trade/seed/seed_orders.h"
#include "../../trade/seed/shipped_seed.h"
#include "../../trade/seed/varieties.h"
#include "locked.h"
#include "plain_text.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/seed_so.h"
#include "rec/variety.h"
#include "walk.h"

namespace partnerfeed
{

using namespace document;
using trade::quantity_text;
namespace so = rec::seed_so;

// They get numbers of their own, where the company keeps some.
static constexpr Place seed_orders{.file = &GBL::sofile,
                                   .index = &GBL::soix1,
                                   .number = so::number,
                                   .counter_of = "edi",
                                   .counter_name = "so",
                                   .further_counters = {{{"so", "on"}, {"so", "so"}}}};

namespace
{

// ---- Who is meant

std::string without_zeros(const std::string& id) { return id.substr(std::min(id.find_first_not_of('0'), id.size())); }

// 0 stands for "nobody" in all these searches. The ID is sought in capitals, and an empty one
// isn't sought at all.
DMA by_id(u16 dbcur, const std::string& id)
{
    return id.empty() ? 0 : find_text(dbcur, gbl->nameix1[dbcur], capitals(id).c_str());
}

// Search names are sought by their first ten characters. Several names may share one; the first
// that the walk meets is taken.
DMA by_search_name(u16 dbcur, const std::string& id)
{
    if (id.empty()) return 0;
    for (Walk same(dbcur, gbl->nameix2[dbcur], ctext(capitals(id.substr(0, 10)).c_str())); const DMA name : same)
        return name;
    return 0;
}

// The ID as it was sent goes first, then the same without leading zeros: "000123" is tried as
// "000123" and then as "123", both times as an ID before it is tried as a search name. An ID of
// nothing but zeros becomes empty and finds nobody the second time.
DMA submitter(u16 dbcur, const std::string& id)
{
    for (const std::string& as : {id, without_zeros(id)}) {
        if (const DMA name = by_id(dbcur, as)) return name;
        if (const DMA name = by_search_name(dbcur, as)) return name;
    }
    return 0;
}

// Tries the whole ID, then what stands behind its first nine characters: "1234567890042" leaves
// "0042". If the ID begins with a zero, both are tried again without the leading zeros, which
// moves the cut: "0123456789042" gives "9042" first and "042" after that. With nine characters or
// fewer no store number is left, and the whole ID alone is sought.
DMA ship_to(u16 dbcur, const std::string& id)
{
    constexpr size_t store = 9;  // behind the number of the chain
    for (const std::string& as : {id, id.starts_with('0') ? without_zeros(id) : std::string()}) {
        if (const DMA name = by_id(dbcur, as)) return name;
        const std::string own = as.size() > store ? as.substr(store) : "";
        if (const DMA name = by_id(dbcur, own)) return name;
        if (const DMA name = by_search_name(dbcur, own)) return name;
    }
    return 0;
}

// Some say by whom it was ordered; his name has the partner's ID among its notes.
DMA ordered_by(u16 dbcur, const std::string& id, const Partner* partner)
{
    // For partners without this rule nobody is found here by design, so callers must not report
    // that as an error.
    if (!partner || !(partner->rules & ship_to_by_notes)) return 0;
    for (const std::string& as : {id, id.starts_with('0') ? without_zeros(id) : std::string()}) {
        // The note must hold "QS:" and the ID, compared in capitals. Even a name found directly by
        // its ID has to pass this test.
        const auto bears = [&](DMA address) {
            const Record name(address ? rcredf(dbcur, address, rec::name::file) : nullptr);
            const std::vector<std::string> notes = name ? texts_in(name, rec::name::notes) : std::vector<std::string>();
            return std::ranges::any_of(
                notes, [&](const std::string& note) { return capitals(note).find("QS:" + capitals(as)) != note.npos; });
        };
        // An empty ID would leave "QS:" alone to look for, which fits the note of any partner's
        // ID.
        if (as.empty()) continue;
        if (const DMA name = by_id(dbcur, as); bears(name)) return name;
        for (Walk same(dbcur, gbl->nameix2[dbcur], ctext(capitals(as.substr(0, 10)).c_str())); const DMA name : same)
            if (bears(name)) return name;
    }
    return 0;
}

// The ID is the fifth element, counting the segment's own name as the first. Whoever receives the
// goods (ST) is sought as a store; others go through the notes, with "ZQ" added first for partners
// whose IDs end that way there.
DMA named_on(u16 dbcur, const Segment& n1, const Partner* partner)
{
    std::string id = without_blanks(n1[5]);
    if (n1[2] == "ST") return ship_to(dbcur, id);
    if (partner && partner->rules & ends_in_zq) id += "ZQ";
    return ordered_by(dbcur, id, partner);
}

// Blanks are dropped and letters made capitals before the search, so "alf 100" finds ALF100.
DMA variety_of(u16 dbcur, const std::string& part)
{
    const std::string number = capitals(without_blanks(part));
    return number.empty() ? 0 : find_text(dbcur, gbl->invix1[dbcur], number.c_str());
}

// ---- Numbers under which partners have ordered before; another partner may use the same

DMA order_of(u16 dbcur, const std::string& number, DMA customer)
{
    // make() files the number behind a comma, so one leading comma is taken off before comparing.
    // Void orders are passed over: their number may be used again.
    for (Walk same(dbcur, gbl->soix5[dbcur], ctext(number.c_str())); const DMA address : same) {
        const Record order(rcredf(dbcur, address, so::file));
        const bool stands = order && !(fixget<u16>(order, so::status) & so::f_void);
        std::string own = order ? text_in(order, so::customer_po) : "";
        if (own.starts_with(',')) own.erase(0, 1);
        if (stands && own == number && rlget(order, so::customer, 1) == customer) return address;
    }
    return 0;
}

// What a reference adds to it, and where.
std::string order_number(const Transaction& one)
{
    std::string number;
    // BEG sets the number, at most 39 characters of it, and references behind it add to it: PO1001
    // with a PS reference "B2" becomes PO1001B, and for partners whose references extend it the
    // whole text is added. The list, the comparison with the list and the order itself all take
    // the number from here, so they agree.
    for (const Segment& s : one.segments) {
        if (s.is("BEG")) number = s[4].substr(0, 39);
        if (!s.is("REF")) continue;
        if (s[2] == "PS")
            number += s[3].substr(0, 1);
        else if (one.partner && one.partner->rules & references_extend)
            number += s[3];
    }
    return number;
}

// Takes one blank out of a pair until no pair is left: three blanks need two rounds. The text gets
// shorter each time, so the loop ends.
std::string with_single_blanks(std::string text)
{
    for (size_t at; (at = text.find("  ")) != text.npos;) text.erase(at, 1);
    return text;
}

// Whether the text was a number is not passed on. A PO1 whose quantity or price is none already
// has a fault from read_x12, and such orders are turned away before anything is reckoned.
i64 figure(const std::string& text)
{
    bool is_number = false;
    return decimal_in(text, is_number);
}

// ---- In the list

i64 worth_of(const Transaction& one)
{
    // The partner's own prices count here, not ours: 40 at 25.00 are 100000 cents. The sum serves
    // as a check on the file later, so it must not depend on our records.
    i64 cents = 0;
    for (const Segment& s : one.segments)
        if (s.is("PO1")) cents += price_of_all(UnitPrice(figure(s[5])), Quantity(figure(s[3])));
    return cents;
}

// What somebody has looked at is made, not what stands there meanwhile, or in another file.
bool is_as_listed(const Transaction& one, u16 line)
{
    // The comma at the end closes a number that stands last in the summary. With the comma sought
    // as well, PO100 isn't taken for PO1001.
    const std::string listed = text_in(nullptr, summary_column, line) + ",";
    return listed.find("PO#: " + order_number(one) + ",") != listed.npos &&
           s8btd(text_of(amount_column, line)) == worth_of(one);
}

// One row of the list. Its kind is "PO", "Unknown" or "Refused", and create_orders goes on with
// "PO" alone; the remarks are told once the whole file has been listed.
struct Listed {
    std::string kind, sender, summary;
    i64 cents = 0;
    std::vector<std::string> remarks;
};

// Refusals come first, from the file's own faults to the customer to the number; what follows them
// merely adds remarks. The set holds the numbers met so far in this file, by customer, and is
// filled here.
Listed describe(u16 dbcur, const Transaction& one, std::set<std::pair<DMA, std::string>>& numbers)
{
    Listed row{.kind = one.is_order ? "PO" : "Unknown", .sender = {}, .summary = {}, .remarks = {}};
    const DMA customer = submitter(dbcur, one.submitter);
    const Record name(customer ? rcredf(dbcur, customer, rec::name::file) : nullptr);
    row.sender = name ? text_in(name, rec::name::full_name) : one.submitter;
    const auto say = [&row](const char* what, const std::string& text) {
        row.summary += (row.summary.empty() ? "" : ", ") + std::string(what) + text;
    };
    // Whatever has been gathered is thrown away: the reason takes the place of the summary, and
    // the worth goes back to 0.
    const auto refuse = [&](const std::string& why) {
        row.kind = "Refused";
        row.summary = why;
        row.cents = 0;
        row.remarks = {why};
        return row;
    };
    if (!one.is_order) return row;
    if (!one.fault.empty()) return refuse(one.fault);
    if (!name) return refuse("Can't find submitter name ID " + one.submitter);
    const std::string number = order_number(one);
    if (number.empty()) return refuse("Line " + std::to_string(one.line) + ": the customer's order number is missing");
    // order_of looks among the orders on file, the set among those listed before. A number that
    // comes twice in one file is thus listed the first time and refused the second.
    if (order_of(dbcur, number, customer) || !numbers.insert({customer, number}).second)
        return refuse("Customer PO " + number + " already exists");
    for (const Segment& s : one.segments) {
        if (s.is("BEG")) say("PO#: ", number);
        if (s.is("DTM")) say("Expected Delivery: ", date_shown(s[3]));
        if (s.is("FOB")) say("Ship From: ", with_single_blanks(s[4]));
        if (s.is("PID")) say("Desc: ", s[6]);
        if (s.is("N1") && (s[2] == "ST" || s[2] == "OB")) {
            const Record whom(rcredf(dbcur, named_on(dbcur, s, one.partner), rec::name::file));
            // An OB that isn't found is remarked on just for partners whose names are found by
            // notes; for others ordered_by doesn't search at all.
            if (whom)
                say("Ship To: ", text_in(whom, rec::name::full_name) + "/" + text_in(whom, rec::name::address) + "/" +
                                     text_in(whom, rec::name::city));
            else if (s[2] == "ST" || (one.partner && one.partner->rules & ship_to_by_notes))
                row.remarks.push_back("Line " + std::to_string(s.line) + ": Can't find ship-to name ID " + s[5]);
        }
        if (!s.is("PO1")) continue;
        const i64 quantity = figure(s[3]), price = figure(s[5]);
        const std::string part = our_part(s, one.partner);
        say("Qty: ", quantity_text(quantity) + ", Price: " + trimmed(listed_amount(share(price, 1, 100))) +
                         ", Cust Part: " + s[8].substr(0, 19) + ", Our Part: " + part);
        // An unknown variety doesn't refuse the order. It is made all the same, and take_line
        // leaves that line without a variety and without a price.
        if (!variety_of(dbcur, part))
            row.remarks.push_back("Line " + std::to_string(s.line) + ": Variety " + part + " not found");
    }
    row.cents = worth_of(one);
    return row;
}

// Texts stay within what the list and the record hold.
std::string cut(const std::string& text) { return text.substr(0, 1900); }

// ---- Sales orders

class Ordering
{
public:
    // Keeps a reference to the transaction and a bare pointer to the company's record, so both
    // must outlive it.
    Ordering(u16 dbcur, const Transaction& one, MMD* company)
        : dbcur_(dbcur),
          one_(one),
          rules_(one.partner ? one.partner->rules : u32(no_rule)),
          company_(company),
          making_(dbcur, seed_orders),
          order_(making_.record())
    {
    }

    const std::string& compare();  // what they want at another price than ours, and at which
    // False: it was refused, and nothing of it stays.
    bool make(const std::string& wished, bool again);  // again: the customer has ordered under this number before
    std::string number() const { return making_.number(); }
    const std::string& unpriced() const { return unpriced_; }

private:
    void add_comment(u16 line, const std::string& text)
    {
        fdput(order_, so::description, line, cut(text_in(order_, so::description, line) + text).c_str());
    }
    void read(const Segment& s);
    void take_line(const Segment& s);
    const Segment* pack_behind(const Segment& ordered) const;
    std::string packed_as(DMA variety, const std::string& package, const Segment* s) const;
    void take_pack(const Segment& s);
    void take_reference(const Segment& s);
    void split_by_store(const Segment& s);
    void put_quantity(u16 line, i64 quantity);
    void name_store(const std::string& id);
    UnitPrice list_price(const Seed& seed, i64 quantity, const Measure& in) const;
    void take_terms();
    void finish();
    Seed seed_on(u16 line) const { return {rlget(order_, so::variety, line), 0}; }

    const u16 dbcur_;
    const Transaction& one_;
    const u32 rules_;
    MMD* const company_;
    Making making_;
    // This is the record inside making_ and must stay declared behind it, because members are set
    // up in the order of their declaration.
    MMD* const order_;
    DMA customer_ = 0;
    u16 line_ = 1;  // the first one has the comment
    // Taken for list prices; read() may change it at an N1, with effect on the lines that follow.
    std::string price_level_ = "D";
    trade::SalesTerms terms_{};
    // Set by a 4C reference that starts with "RD"; cases read after it keep our package.
    bool keeps_packs_ = false;
    std::string unpriced_;
};

// The quantity and the one first ordered are kept alike while the order is being built, also when
// a line is split or packed anew.
void Ordering::put_quantity(u16 line, i64 quantity)
{
    for (const int field : {so::quantity, so::first_ordered})
        fdput(order_, field, line, quantity_text(quantity).c_str());
}

// A store can be named by a reference and by an N1. The first one stays, and the comment doesn't
// say it twice.
void Ordering::name_store(const std::string& id)
{
    const std::string comment = capitals(text_in(order_, so::description));
    if (comment.find("FOR STORE #") == comment.npos) add_comment(1, ", For store # " + id);
}

// Cases, a weight ("LB", or "CW", a hundred of them), and else single bags.
static Measure counted_as(const std::string& said, const std::string& package)
{
    // A hundredweight counts as a package of 100LB, so 40 CW are 80 bags of 50LB.
    if (said == "CA") return {'U', package};
    if (said == "CW") return {'U', "100LB"};
    const uchar unit = seed::unit_typed(said);
    return {unit && unit != 'U' ? unit : uchar('E'), package};
}

// As on orders that are typed.
UnitPrice Ordering::list_price(const Seed& seed, i64 quantity, const Measure& in) const
{
    // Without a usual price the result is 0. Any price the partner names then differs from ours
    // and is left out.
    return seed::usual_price(dbcur_, terms_, price_level_.c_str(), seed, quantity, in).value_or(UnitPrice());
}

// Must come before the first PO1, since list_price reckons with these terms; finish() asks them
// about tax.
void Ordering::take_terms()
{
    const Record name(rcredf(dbcur_, customer_, rec::name::file)),
        customer = name ? linked(dbcur_, name, rec::name::customer) : Record();
    terms_.read(dbcur_, customer_, customer);
}

// Turns the partner's quantity and price into our package, then compares with our price for just
// that quantity. If they differ, the line is filed with no price, and the reason is kept in
// unpriced_ for whoever must settle it.
void Ordering::take_line(const Segment& s)
{
    ++line_;
    const std::string part = our_part(s, one_.partner);
    const DMA named = variety_of(dbcur_, part);
    const Record variety(rcredf(dbcur_, named, rec::variety::file)), stocked = seed::stocked_variety(dbcur_, named);
    i64 quantity = figure(s[3]);
    UnitPrice price(figure(s[5]));
    std::string words = part, package;
    const auto shown = [](i64 one) { return trimmed(listed_amount(share(one, 1, 100))); };
    // The text is put together before the price is set to 0, or it would show 0 as the partner's
    // price.
    const auto leave_out_price = [&](const std::string& why) {
        unpriced_ += (unpriced_.empty() ? "" : "; ") + part + " at " + shown(price) + ", " + why;
        price = 0;
    };
    if (variety) {
        if (rules_ & names_variety)
            words = text_in(variety, rec::variety::name) + " " + text_in(variety, rec::variety::kind);
        package = text_in(stocked, rec::variety::package2);
        if (package.empty()) package = text_in(stocked, rec::variety::package);
        const Seed seed{variety->MMD_RCD->RCD_mlDMA, 0};
        const bool in_cases = s[4] == "CA";
        // The PO4 behind the line is looked up ahead of its turn, because our price has to be that
        // of the case the partner means. When read() comes to that PO4, take_pack changes the line
        // only if the package still differs.
        if (in_cases) package = packed_as(seed.variety, package, pack_behind(s));  // his own cases, not ours
        // Such partners count pounds where we count bags: 2000 at 0.50 become 40 bags of 50LB at
        // 25.00.
        const bool in_pounds = !in_cases && rules_ & counts_pounds && package == "50LB";
        const Measure sold{'U', package}, own = in_pounds ? Measure{'L', package} : counted_as(s[4], package);
        quantity = counted_in(seed, quantity, own, sold);
        price = cost_in(seed, price, own, sold).value_or(UnitPrice());
        if (const UnitPrice ours = list_price(seed, quantity, sold); price != ours)
            leave_out_price("ours is " + shown(ours));
        rlput(order_, so::variety, line_, seed.variety);
        fdput(order_, so::package, line_, package.c_str());
    } else if (price) {  // renamed, perhaps, since the file was listed
        leave_out_price("no variety of ours");
    }
    fdput(order_, so::description, line_, words.c_str());
    fdput(order_, so::unit, line_, "U");
    put_quantity(line_, quantity);
    fdput(order_, so::unit_price, line_, std::to_string(price).c_str());
    const GL income = company_account(company_, rec::company::l_income);
    rlput(order_, so::account, line_, income.gl);
    rlput(order_, so::pc1, line_, income.pc1);
}

// What a line that has been ordered is packed in stands behind it.
const Segment* Ordering::pack_behind(const Segment& ordered) const
{
    // Works by address, so the line must be an element of the transaction's own list, not a copy.
    // Other segments in between, a PID for instance, are skipped; if another PO1 comes first, this
    // line has no pack.
    const Segment* const end = one_.segments.data() + one_.segments.size();
    const Segment* const found =
        std::find_if(&ordered + 1, end, [](const Segment& s) { return s.is("PO1") || s.is("PO4"); });
    return found != end && found->is("PO4") ? found : nullptr;
}

// A case may hold another number of bags than ours: then it is packed anew.
std::string Ordering::packed_as(DMA variety, const std::string& package, const Segment* s) const
{
    if (!s || rules_ & keeps_package || keeps_packs_) return package;
    // The third element goes before the second, which is read when the third is empty. Dividing
    // whole numbers drops any fraction of a piece.
    i64 pack = figure((*s)[3].empty() ? (*s)[2] : (*s)[3]) / one_piece;
    // Here 50 means the pounds in one bag, not fifty bags.
    if (rules_ & counts_pounds && pack == 50) pack = 1;
    uchar weight[100] = "";
    const double held = to_packages(variety, package.c_str(), weight);
    if (pack <= 0 || double(pack) == held) return package;
    // What stands before the slash is taken off to get the single bag. From "10/5LB" comes "5LB",
    // so a pack of 12 gives "12/5LB" and a pack of 1 plain "5LB".
    std::string single = reinterpret_cast<char*>(weight);
    single.erase(0, single.find('/') == single.npos ? 0 : single.find('/') + 1);
    return pack >= 2 ? std::to_string(pack) + "/" + single : single;
}

void Ordering::take_pack(const Segment& s)
{
    const Seed seed = seed_on(line_);
    if (!seed.variety) return;
    const std::string before = text_in(order_, so::package, line_), package = packed_as(seed.variety, before, &s);
    if (package == before) return;
    // Goes by way of the single bag, which is the same in both packages: 12 cases of "10/5LB" are
    // 120 bags, or 10 cases of "12/5LB", and a price of 10.00 goes by 1.00 a bag to 12.00. A step
    // that can't be converted gives 0.
    const auto anew = [&](auto convert, auto value) {
        const auto single = convert(value, Measure{'U', before}, Measure{'E', before}).value_or(decltype(value){});
        return convert(single, Measure{'E', package}, Measure{'U', package}).value_or(decltype(value){});
    };
    const auto count = [&](i64 value, const Measure& from, const Measure& to) {
        return converted(seed, value, from, to);
    };
    const auto price = [&](UnitPrice one, const Measure& from, const Measure& to) {
        return cost_in(seed, one, from, to);
    };
    const i64 quantity = anew(count, i64(trade::quantity_in(fdget(order_, so::quantity, line_))));
    // The new package may not divide evenly, 400 bags into cases of 12 for instance, so the
    // quantity is brought to whole pieces.
    put_quantity(line_, share(quantity, 1, one_piece) * one_piece);
    fdput(order_, so::unit_price, line_,
          std::to_string(anew(price, filed_price(fdget(order_, so::unit_price, line_)))).c_str());
    fdput(order_, so::package, line_, package.c_str());
}

void Ordering::take_reference(const Segment& s)
{
    // The first branch that fits wins, so a PS reference is filed on its own even for partners
    // whose references extend the number.
    if (s[2] == "PS")
        fdput(order_, so::customer_po, 2, s[3].substr(0, 1).c_str());
    else if (rules_ & references_extend)
        return;  // they belong to the number
    else if (rules_ & ship_to_by_notes && s[2] == "4C")
        keeps_packs_ = s[3].starts_with("RD");
    else if (s[2] == "ST")
        name_store(without_blanks(s[3]));
    else
        fdput(order_, so::customer_po, 2, order_number(one_).c_str());
}

void Ordering::split_by_store(const Segment& s)
{
    // Before the first PO1 line_ is still 1, the line of the comment, and there is nothing to
    // split.
    if (!(rules_ & splits_by_store) || line_ < 2) return;
    const Seed seed = seed_on(line_);
    const std::string package = text_in(order_, so::package, line_);
    const std::string words = text_in(order_, so::description, line_);
    i64 rest = trade::quantity_in(fdget(order_, so::quantity, line_));
    // Stores and quantities come in pairs from the fourth element on. Of 40 ordered with 15 and 25
    // to two stores, the line keeps 15, a new one takes 25, and the rest is 0. With 15 and 20, the
    // remaining 5 stay on a third line that names no store.
    for (size_t n = 4; n + 1 <= s.elements.size() && !s[n + 1].empty(); n += 2) {
        const i64 wanted = figure(s[n + 1]),
                  quantity = counted_in(seed, wanted, counted_as(s[2], package), {'U', package});
        put_quantity(line_, quantity);
        // A store that isn't found still stands in the description, so the split isn't lost.
        if (const DMA store = by_id(dbcur_, s[n].substr(0, 20))) rlput(order_, so::store, line_, store);
        fdput(order_, so::description, line_, (words + (words.empty() ? "" : ", ") + "store " + s[n]).c_str());
        rest -= quantity;
        if (rest <= 0) return;
        // The new line repeats all that was settled for the old one except the store, and line_
        // moves on with it: the next PO1 is put behind the split lines.
        const u16 from = line_++;
        for (const int field : {so::unit, so::package, so::unit_price})
            fdput(order_, field, line_, text_in(order_, field, from).c_str());
        fdput(order_, so::description, line_, words.c_str());
        for (const u16 relation : {so::variety, so::account, so::pc1})
            rlput(order_, relation, line_, rlget(order_, relation, from));
        put_quantity(line_, rest);
    }
}

void Ordering::read(const Segment& s)
{
    if (s.is("BEG")) fixput<u16>(order_, so::date, day_of(s[6]));
    // The day on which they cancel what hasn't come isn't the one on which they want it.
    const bool is_too_late = s[2] == "001" && fixget<u16>(order_, so::delivery_date);
    if (s.is("DTM") && !is_too_late) fixput<u16>(order_, so::delivery_date, day_of(s[3]));
    if (s.is("FOB"))
        for (const int field : {so::fob, so::fob2}) fdput(order_, field, 0, with_single_blanks(s[4]).c_str());
    if (s.is("PID") && !s[6].empty()) add_comment(line_, ", " + s[6]);
    if (s.is("N1") && (s[2] == "ST" || s[2] == "OB")) {
        if (s[2] == "OB" && !(rules_ & ship_to_by_notes))
            name_store(without_blanks(s[5]) + (rules_ & ends_in_zq ? "ZQ" : ""));
        const DMA whom = named_on(dbcur_, s, one_.partner);
        // An ST that isn't found empties the ship-to, while an OB that isn't found leaves what an
        // earlier N1 has put there.
        if (whom || s[2] == "ST") rlput(order_, so::ship_to, 1, whom);
        const Record name(rules_ & ship_to_by_notes ? rcredf(dbcur_, whom, rec::name::file) : nullptr);
        if (name) price_level_ = text_in(name, rec::name::full_name).find("RDC") == std::string::npos ? "D" : "R";
    }
    if (s.is("PO1")) take_line(s);
    if (s.is("PO4")) take_pack(s);
    if (s.is("REF")) take_reference(s);
    if (s.is("SDQ")) split_by_store(s);
}

// Runs after all segments: it needs both dates and the last line, and fills the carrier only where
// it is still blank.
void Ordering::finish()
{
    constexpr u16 days_on_the_way = 5, received = 24;
    const Record name(rcredf(dbcur_, customer_, rec::name::file));
    rlput(order_, so::customer, 1, customer_);
    if (const Record customer = name ? linked(dbcur_, name, rec::name::customer) : Record(); customer) {
        if (is_blank(fdget(order_, so::ship_via, 1)))
            fdput(order_, so::ship_via, 0, fdget(customer, rec::ar::ship_via, 1));
        fdput(order_, so::terms, 0, fdget(customer, rec::ar::terms, 1));
        rlput(order_, so::salesman, 1, rlget(customer, rec::ar::salesman, 1));
    }
    const u16 ordered = fixget<u16>(order_, so::date), delivered = fixget<u16>(order_, so::delivery_date);
    // Five days before delivery, but not before the order: ordered on day 100, delivery on 110
    // ships on 105 and delivery on 103 ships on 100. Without a delivery date the day of the order
    // is taken, which also keeps the subtraction from going below zero.
    fixput<u16>(order_, so::ship_date,
                delivered > days_on_the_way ? std::max(u16(delivered - days_on_the_way), ordered) : ordered);
    for (u16 line = 2; terms_.usual_tax() == 'N' && line <= line_; ++line) fdput(order_, so::taxable, line, "N");
    const GL receivable = company_account(company_, rec::company::l_receivable);
    rlput(order_, so::receivable, 1, receivable.gl);
    rlput(order_, so::receivable, 2, receivable.pc1);
    fixput<u16>(order_, so::status, received);
    // What follows is for one client alone, and its FOB text replaces what an FOB segment has
    // said.
    if (!QuenvaleClient("STELLHOFF")) return;
    if (!(rules_ & references_extend)) rlput(order_, so::t_16, 1, by_id(dbcur_, "3327"));
    if (!rlget(order_, so::salesman, 1)) rlput(order_, so::salesman, 1, by_id(dbcur_, "3163"));
    fdput(order_, so::fob, 0, "Shipping Point");
    if (name) fdput(order_, so::name_text, 0, fdget(name, rec::name::full_name, 1));
}

// Builds the whole order in memory and writes nothing. The customer comes first because the terms
// hang on him, and the prices on the terms. Call it once for an Ordering: lines, comments and
// unpriced_ would run on from the first time. make() calls it itself.
const std::string& Ordering::compare()
{
    customer_ = submitter(dbcur_, one_.submitter);
    take_terms();
    for (const Segment& s : one_.segments) read(s);
    return unpriced_;
}

bool Ordering::make(const std::string& wished, bool again)
{
    const std::string number = order_number(one_);
    // The number and the first words of the comment go in before the segments are read, since
    // those add to the comment.
    fdput(order_, so::customer_po, 1, ("," + number).c_str());
    fdput(order_, so::description, 1, ((rules_ & freight_class ? "NMFC 173310; PO# " : "PO# ") + number).c_str());
    compare();
    finish();
    // Whoever makes orders of the same seed at the same moment waits here, and nowhere later.
    Touched touched;
    const auto seed_of_order = [this](Touched& t) { seed::touch_varieties(t, dbcur_, order_, so::variety); };
    if (!touched.hold(dbcur_, seed_of_order)) return false;
    const NumberingLock numbers(dbcur_, gbl->sofile[dbcur_]);
    // create_orders has looked before, but without the lock; it may have been written since. If
    // the user has agreed to use the number again, the search is left out.
    if (!again && order_of(dbcur_, number, customer_)) return false;  // another station reads the same file
    // The first step that fails ends the chain, and the order is then reported as not written.
    return making_.write() && seed::list_committed(dbcur_, order_, true) && making_.commit(wished.c_str());
}

}  // namespace

// Lists each transaction of the file and writes no order. Orders that can be made are built once
// on trial, so that differing prices are told before anybody agrees to them.
void read_orders()
{
    PWS* const pws = krt_pws();
    if (leads_elsewhere(pws)) return;
    if (!is_blank(text_of(kind_column))) return void(message(MSGF_TIMED, "Item lines already exist"));
    const std::string name = typed_file(orders_prompt, "EDI import filename not specified");
    std::string text;
    if (name.empty() || !read_file(name, "EDI import file not found", text)) return;
    // A new list hasn't been printed yet; create_orders offers to print it as long as this is
    // false.
    summary_printed = false;
    const std::vector<Transaction> all = read_x12(text);
    const Record company(rcone(pws->G_dbapl, rec::one::company));
    if (all.empty()) message(MSGF_NOTE | MSGF_LOG, "This file holds no orders: none of its lines begins with ST.");
    std::set<std::pair<DMA, std::string>> numbers;
    std::vector<std::string> remarks;
    u16 line = 0;
    for (const Transaction& one : all) {
        Listed row = describe(pws->G_dbapl, one, numbers);
        // The choice between the two gives a string of its own. That matters, because compare()
        // returns a reference into an Ordering that is gone at the end of this statement.
        const std::string unpriced = row.kind == "PO" ? Ordering(pws->G_dbapl, one, company).compare() : "";
        if (!unpriced.empty())
            row.remarks.push_back("PO #" + order_number(one) +
                                  " has other prices than ours, and its order will have none there: " + unpriced + ".");
        set_line(kind_column, ++line, row.kind.c_str());
        set_line(sender_column, line, row.sender.c_str());
        set_line(summary_column, line, cut(row.summary).c_str());
        set_line(amount_column, line, std::to_string(row.cents).c_str());
        // With the sequence, create_orders finds the transaction when it reads the file again; the
        // number and the worth then show whether it is still the same one.
        set_line(sequence_column, line, std::to_string(one.sequence).c_str());
        remarks.insert(remarks.end(), row.remarks.begin(), row.remarks.end());
        // Stops short of 65535, where a line number of 16 bits would start again at 0.
        if (line == 0xFFF0) break;
    }
    show_list_total();
    tell(remarks);
}

// Reads the file a second time and makes the listed orders from it, one by one. What is wrong with
// one of them becomes a remark, and the next one is still tried.
void create_orders()
{
    if (!may(rights::sales_orders, RIGHT_ADD)) return;
    PWS* const pws = krt_pws();
    const u16 dbcur = pws->G_dbapl;
    if (!(noyes(MSGF_PLACED | MSGF_BOX, "Create transactions", 12, 30) & 0xFF)) return;
    const std::string name = typed_file(orders_prompt, "EDI import filename not specified");
    std::string text;
    if (name.empty() || !read_file(name, "EDI import file not found", text)) return;
    const std::vector<Transaction> all = read_x12(text);
    const Record company(rcone(dbcur, rec::one::company));
    std::vector<std::string> remarks;
    std::set<std::pair<DMA, std::string>> numbers;
    u16 made = 0;
    reset_ctrlc();
    // An interrupt takes effect between two orders; those made before it stay.
    for (u16 line = 1; line <= fdlin(nullptr, kind_column) && !ctrlc(); ++line) {
        const size_t sequence = size_t(sbtol(text_of(sequence_column, line)));
        if (text_in(nullptr, kind_column, line) != "PO") continue;
        // The order of these tests matters: 0 and anything beyond the end must be ruled out before
        // the sequence is used as an index.
        if (!sequence || sequence > all.size() || !all[sequence - 1].is_order || !all[sequence - 1].fault.empty() ||
            !is_as_listed(all[sequence - 1], line)) {
            remarks.push_back("The file has changed since it was read. Line " + std::to_string(line) +
                              " of the list was left out.");
            continue;
        }
        const Transaction& one = all[sequence - 1];
        const DMA customer = submitter(dbcur, one.submitter);
        const std::string number = order_number(one);
        if (!customer) {
            remarks.push_back("Can't find submitter name ID " + one.submitter);
            continue;
        }
        // The list has refused numbers already on file, so this finds orders made since then. The
        // user decides; if he declines, the order is left out without a remark.
        const bool again = order_of(dbcur, number, customer) || !numbers.insert({customer, number}).second;
        if (again && !user_agrees(("PO #" + number + " has been used before.\xFEProcess new order anyway").c_str()))
            continue;
        hilite(kind_column, line);
        Ordering ordering(dbcur, one, company);
        // The number typed at the prompt is for the first order that gets made. If that one fails,
        // the next order is offered the same number; later ones ask for none.
        if (!ordering.make(made ? "" : text_in(nullptr, next_prompt), again)) {
            remarks.push_back("PO #" + number + " could not be written" +
                              since_locked(krt_locked_by(), "the customer or a variety"));
        } else {
            ++made;
            if (!ordering.unpriced().empty())
                remarks.push_back("Order " + ordering.number() + " lacks a price: " + ordering.unpriced() + ".");
        }
        lolite(kind_column, line);
    }
    if (!summary_printed && yesno(MSGF_PLACED | MSGF_BOX, "Print EDI transaction summary now", 12, 20) & 0xFF)
        print_summary();
    clear();
    // The count goes in front of the remarks, and is told even when nothing was made.
    remarks.insert(remarks.begin(), std::to_string(made) + (made == 1 ? " order was made." : " orders were made."));
    tell(remarks);
}

}  // namespace partnerfeed
