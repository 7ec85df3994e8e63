// Freight by a trucker's rates, quantities of boxes, bunches and stems, and a bill for the trucker.
#include <cmath>
#include <sstream>
#include "../../document/kept.h"
#include "../../trade/freight.h"
#include "../../trade/goods.h"
#include "accounting.h"
#include "entries.h"
#include "freight.h"
#include "freight_owed.h"
#include "on_file.h"
#include "partners.h"
#include "plain_text.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "run.h"
#include "sales_order.h"
#include "unseen.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

std::string packed(const std::string& text) { return capitals(without_blanks(text)); }

i64 hundredths(const std::string& typed) { return std::llround(sbtof(typed.c_str()) * 100); }

std::string text(u16 prompt, u16 line = 1) { return document::text_in(nullptr, prompt, line); }

// Whoever types into a document on file changes it: it is held and read again first, and only then reckoned with. False:
// somebody else has it, and it stands there as it is.
bool may_change(const char* program)
{
    const u32& control = krt_pws()->G_control;
    const bool is_typed = control & GC_CHANGED;
    if (is_typed) entrypoint(program, "did_it_change", "");
    return !is_typed || control & GC_CHANGED;
}

// A key that fills something in changes the document, too, though nothing was typed: F10 would else leave it as it was.
bool may_fill_in(const char* program)
{
    const WithBits changes(krt_pws()->G_control, GC_CHANGED);
    return may_change(program);
}

std::string or_one(const std::string& typed) { return typed.empty() ? "1" : typed; }

using Packing = std::array<std::string, 3>;  // boxes, bunches and stems as typed
using Counting = i64 (*)(const Packing&);

// Whether boxes, bunches and stems say how many are ordered. Where another number was typed, boxes alone tell only how many
// travel, and with the others it is asked about.
bool makes_quantity(const Packing& before, const Packing& now, Counting count, const std::string& quantity)
{
    const auto makes = [&](const Packing& packing) { return count(packing) * 100 == hundredths(quantity); };
    if (now == Packing()) return false;
    if (quantity.empty()) return true;
    if (makes(now)) return false;  // of what was ordered; less may have come
    if (before != Packing() && makes(before)) return true;
    if (now[1].empty() && now[2].empty()) return false;
    return document::user_agrees(
        ("Boxes, bunches and stems make " + std::to_string(count(now)) + ". Take that instead of " + quantity).c_str());
}

// Boxes, bunches and stems make a quantity, as if that had been typed. Who only doubles a line, or puts one in above, has
// counted nothing.
void enter_quantity(const char* program, u16 boxes, u16 column, u16 twin, Counting count)
{
    PWS* const pws = krt_pws();
    const u16 line = pws->G_fldlin;
    const Packing now = {text(boxes, line), text(u16(boxes + 1), line), text(u16(boxes + 2), line)};
    Packing before = now;
    before[size_t(pws->G_prompt - boxes)] = ctext(pws->G_old_kout).line();
    if (now != before) {
        const std::string ordered = text(column, line);
        if (!makes_quantity(before, now, count, ordered.empty() ? text(twin, line) : ordered)) return;
        for (const u16 of : {column, twin}) document::set_line(of, line, std::to_string(count(now)).c_str());
    }
    cpn(text(column, line).c_str(), pws->G_kout, 2049);
    const AtPrompt there(pws, column, line);
    entrypoint(program, "quantity", "");
}

}  // namespace

Rates rates_of(const std::vector<std::string>& notes)
{
    Rates rates;
    for (const std::string& note : notes) {
        const std::string words = packed(note);
        for (const auto& [word, rate] : {std::pair{"CUBE=", &rates.cube},
                                         {"BUCKET=", &rates.bucket},
                                         {"BOX=", &rates.box},
                                         {"SURCHARGE=", &rates.surcharge}}) {
            const size_t at = words.find(word);
            if (at == words.npos || *rate) continue;
            const size_t begin = at + strlen(word), end = words.find_first_not_of("0123456789.", begin);
            *rate = hundredths(words.substr(begin, end == words.npos ? end : end - begin));
        }
    }
    return rates;
}

// "24X12X12", and no other words.
static bool is_box(const std::string& text)
{
    if (text.starts_with("BUCKET") || text.starts_with("BOX")) return true;
    int sides[3] = {};
    return std::sscanf(text.c_str(), "%dX%dX%d", &sides[0], &sides[1], &sides[2]) == 3;
}

i64 freight_of_box(const Rates& rates, const std::string& box, std::string& missing)
{
    if (box.starts_with("BUCKET") || box.starts_with("BOX")) {
        const bool is_bucket = box.starts_with("BUCKET");
        const i64 rate = is_bucket ? rates.bucket : rates.box;
        if (!rate)
            missing = std::string("No freight rate for \"") + (is_bucket ? "BUCKET" : "BOX") + "\" for this trucker.";
        return rate;
    }
    i64 inches = 1;
    size_t at = 0;
    for (int side = 0; side < 3; ++side) {
        inches *= std::clamp<i64>(std::atoll(box.c_str() + std::min(at, box.size())), 0, 10000);
        at = box.find('X', at);
        at = at == box.npos ? box.size() : at + 1;
    }
    const i64 cubic_feet = (inches * 10000 / 1728 + 50) / 100;
    return (cubic_feet * rates.cube + 50) / 100;
}

// "Truck" means nobody, though the system files Swift Trucking under TRUCKINGSW.
bool has_words(const std::string& name, const std::string& said)
{
    std::istringstream words(capitals(said));
    for (std::string word; words >> word;)
        if ((" " + capitals(name) + " ").find(" " + word + " ") == name.npos) return false;
    return true;
}

// Known by his search name, by words of his name, or by his ID.
DMA trucker(u16 dbcur, ctext ship_via)
{
    constexpr size_t longest = 10;  // of what a name is searched by
    const std::string said(trimmed(ship_via.line())), called = packed(said);
    DMA found = 0;
    const auto is_he = [&](MMD* name, const uchar* key) {
        const auto search = reinterpret_cast<const char*>(key);
        const std::string full = document::text_in(name, name::full_name);
        const bool is_his = called.substr(0, longest) == std::string(search, strnlen(search, longest)) ||
                            packed(full).starts_with(called) || has_words(full, said);
        return is_his && (found = name->MMD_RCD->RCD_mlDMA);
    };
    each_name(dbcur, said.c_str(), is_he);
    const size_t last_word = said.find_last_of(' ');
    if (!found && last_word != said.npos) each_name(dbcur, said.substr(last_word + 1).c_str(), is_he);
    if (found) return found;
    const DMA by_id = said.empty() ? 0 : name_with_id(dbcur, called.c_str());
    const Record him(by_id ? rcred(dbcur, by_id) : nullptr);
    return him && rlget(him, name::vendor, 1) ? by_id : 0;
}

i64 product(i64 a, i64 b, i64 c) { return a * b * c / 1'000'000; }

DMA account_of_services(u16 dbcur, DMA vendor, u16 company_line)
{
    const Record name(rcred(dbcur, vendor)), role(rcred(dbcur, rlget(name, name::vendor, 1)));
    if (const DMA own = krt_link_on_file(role, ap::expense_account, 1)) return own;
    return rlget(Record(rcone(dbcur, one::company)), company::accounts, company_line);
}

// ---- On sales orders of a nursery

void order_freight()
{
    const DMA customer = rlget(nullptr, prompt::customer, 0);
    if (!customer || customer == broker(get_thread_dbcur()) || ctext(krt_pws()->G_kout).line().empty()) return;
    ::message(MSGF_TIMED, "Only a broker is charged this. Others pay freight on a line of its own.");
}

// ---- On purchase orders

// Why F7 does nothing.
static void tell_why(const char* text) { ::message(MSGF_TIMED, text); }

void calc_freight()
{
    enum : u16 { p_SHIP_VIA = 21, p_BOXES = 29, p_ITEM = 34, p_BOX = 39, p_FREIGHT = 51 };
    const u16 dbcur = get_thread_dbcur();
    if (cmpbn(get_screen_name(0), "PO")) return;
    const Record carrier(rcred(dbcur, trucker(dbcur, document::text_of(p_SHIP_VIA))));
    if (!carrier) return tell_why("Ship via names the trucker whose rates count");
    std::vector<std::string> notes;
    for (u16 line = 1; line <= fdlin(carrier, name::notes); ++line)
        notes.push_back(document::text_in(carrier, name::notes, line));
    const Rates rates = rates_of(notes);
    if (!rates.cube && !rates.bucket && !rates.box)
        return tell_why("This trucker's notes tell no rates: BOX=3, BUCKET=2 or CUBE=1.25");
    u16 first = 1;
    while (first <= fdlin(nullptr, p_BOXES) && text(p_BOXES, first).empty()) ++first;
    if (first > fdlin(nullptr, p_BOXES)) return tell_why("How many boxes travel? That stands under Boxes.");
    if (!may_fill_in("bloombuy")) return;
    i64 total = 0;
    for (u16 line = first; line <= fdlin(nullptr, p_BOXES); ++line) {
        if (text(p_BOXES, line).empty()) continue;  // words between the flowers
        if (text(p_BOX, line).empty()) {
            const Record item(rcred(dbcur, rlget(nullptr, p_ITEM, line)));
            document::set_line(p_BOX, line, packed(document::text_in(item, inv::unit)).c_str());
        }
        const std::string box = packed(text(p_BOX, line));
        std::string missing;
        const bool has_size = is_box(box);
        if (!has_size) missing = "Box dimensions missing on line " + std::to_string(line);
        const i64 each = has_size ? freight_of_box(rates, box, missing) : 0;
        if (!missing.empty()) {
            message(0, missing.c_str());
            continue;
        }
        const i64 freight = each * s8btd(text(p_BOXES, line).c_str());
        total += freight + (freight * rates.surcharge + 5000) / 10000;
    }
    if (total) document::set(p_FREIGHT, std::to_string(total).c_str());
}

void po_qty_cols()
{
    enum : u16 { p_A = 29, p_QUANTITY = 32, p_OPEN };
    if (!may_change("bloombuy")) return;
    enter_quantity("bloombuy", p_A, p_QUANTITY, p_OPEN, [](const Packing& typed) {
        const auto& [a, b, c] = typed;
        const bool is_alone = a.empty() && b.empty();  // it is the quantity
        return product(hundredths(or_one(a)), hundredths(or_one(b)), hundredths(or_one(is_alone ? c : "")));
    });
    const u16 line = krt_pws()->G_fldlin;
    const std::string stems = text(u16(p_A + 2), line);
    if (krt_pws()->G_prompt == p_A + 2 && !stems.empty() &&
        (!text(p_A, line).empty() || !text(u16(p_A + 1), line).empty()))
        tell_why(
            ("Ordered are " + text(p_QUANTITY, line) + ", of " + stems + " stems each: the cost is for one of them")
                .c_str());
}

void put_id_on_po()
{
    constexpr u16 p_ORDERED_BY = 15;
    document::set(p_ORDERED_BY, gbl->G_userID);
}

// ---- On purchase invoices

namespace
{
namespace bill
{
enum : u16 {
    p_NUMBER = 9,
    p_VENDOR,
    p_ORDER = 12,
    p_TERMS = 14,
    p_THEIR_NUMBER = 18,
    p_SHIP_VIA,
    p_A = 24,
    p_B,
    p_C,
    p_ORDERED,
    p_RECEIVED,
    p_DESCRIPTION = 33,
    p_AMOUNT = 36,
    p_ACCOUNT,
    p_FREIGHT = 44,
    p_TRUCKERS = 75
};
}

constexpr char has_bill[] = "The freight of this delivery has a bill already. ";

std::string paid_by(const std::string& check, const std::string& order)
{
    return check.empty() ? "" : "Check " + check + " has paid the freight of order " + order + ". ";
}
}  // namespace

// Typed by hand, it is for what came last of the order, and for what its user says.
static bool is_truckers_to_ask(const FreightOfSale& all, const std::string& order)
{
    const Freight* const own = all.of_order();
    if (!own) return true;
    const std::string why = paid_by(own->check, order) + (all.is_weekly && own->has_truckers_bill ? has_bill : "");
    if (!why.empty() && !document::user_agrees((why + "Is this a further bill for it").c_str())) return false;
    if (own->bills.empty()) return true;
    std::vector<std::string> bills = all.asked_with(own, "This bill is for the goods of " + own->bills.back() + ". ");
    bills.insert(bills.begin(), own->bills.back());
    document::set(bill::p_TRUCKERS, trade::naming(bills).c_str());
    return true;
}

// A receipt may have paid the trucker before he, or the nursery, asks it.
void pi_order()
{
    const std::string order = text(bill::p_ORDER);
    if (order == ctext(krt_pws()->G_old_kout).line()) return;  // all stays as it was billed
    const u16 dbcur = get_thread_dbcur();
    const bool is_truckers = !text(bill::p_TRUCKERS).empty();
    const FreightOfSale all(dbcur, is_truckers ? rlget(nullptr, bill::p_VENDOR, 0) : 0, order, text(bill::p_NUMBER));
    const Freight* const own = all.of_bill();
    const bool is_to_ask = is_truckers ? is_truckers_to_ask(all, order) : !own || own->check.empty();
    if (is_to_ask) entrypoint("billdesk", "take_freight", "");
    if (is_to_ask || !is_truckers) return;
    document::set_link(bill::p_ORDER, 0, "", 0);
    document::set(bill::p_TRUCKERS, "");
}

void pi_qty_cols()
{
    if (!may_change("billdesk")) return;
    enter_quantity("billdesk", bill::p_A, bill::p_ORDERED, bill::p_RECEIVED, [](const Packing& typed) {
        const auto& [a, b, c] = typed;
        return product(hundredths(or_one(a)), hundredths(or_one(b)), hundredths(or_one(c)));
    });
}

namespace
{

// The trucker's bill opens for the user, filled in; he looks at it and files it.
class FreightBill : public Run
{
public:
    void work() override;

    std::string number;               // of the bill for the goods
    std::vector<std::string> others;  // and of those whose freight is on it, too
    std::string trucker, amount, terms, their_number, ship_via;
    std::vector<std::string> words;  // line by line
    DMA order = 0;
    std::string order_number;

private:
    void fill(document::Desk& desk) const;
};

void FreightBill::fill(document::Desk& desk) const
{
    if (text(bill::p_NUMBER) == number) {  // that bill isn't filed yet: the next one is this
        uchar next[32] = {};
        cpn(number.c_str(), next, sizeof next);
        desk.enter(bill::p_NUMBER, 1, incdoc(next));
    }
    if (!trucker.empty()) desk.enter(bill::p_VENDOR, 1, trucker.c_str());
    for (const auto& [at, value] :
         {std::pair{bill::p_TERMS, &terms}, {bill::p_THEIR_NUMBER, &their_number}, {bill::p_SHIP_VIA, &ship_via}})
        if (!value->empty()) desk.enter(at, 1, value->c_str());
    for (u16 line = 1; line <= words.size(); ++line)
        document::set_line(bill::p_DESCRIPTION, line, words[line - 1u].c_str());
    desk.enter(bill::p_AMOUNT, 1, amount.c_str());
    const Record account(rcred(dbcur, account_of_services(dbcur, desk.link(bill::p_VENDOR), company::l_freight)));
    desk.enter(bill::p_ACCOUNT, 1, fdget(account, 1, 1));
    if (!order) return;
    document::set_link(bill::p_ORDER, 0, order_number.c_str(), order);  // whose freight is asked here, and nowhere else
    std::vector<std::string> bills = others;
    bills.insert(bills.begin(), number);
    document::set(bill::p_TRUCKERS, trade::naming(bills).c_str());
}

void FreightBill::work()
{
    PWS* const shown = open_for_user("PI");
    if (!shown) return krt_tell_user("The freight bill can't be opened now.");
    document::at_screen(shown, [this](document::Desk& desk) { fill(desk); });
    document::at_screen(asked_by, [](document::Desk& desk) {
        if (desk.text(bill::p_FREIGHT).empty()) return;
        desk.enter(bill::p_FREIGHT, 1, "");
        // It waits here until he comes back from that bill.
        errmsg(MSGF_BOX | MSGF_NOTE, "The freight is left to its own bill. F10 files this one without it");
    });
}

}  // namespace

void make_freight_pi()
{
    const u16 dbcur = get_thread_dbcur();
    if (is_somebody_at_work()) return stop_funcs();
    const Record carrier(rcred(dbcur, trucker(dbcur, document::text_of(bill::p_SHIP_VIA))));
    const DMA address = carrier ? carrier->MMD_RCD->RCD_mlDMA : 0;
    const std::string order = text(bill::p_ORDER);
    const FreightOfSale all(dbcur, address, order, text(bill::p_NUMBER));
    const Freight* const own = all.of_bill();
    const std::string question =
        (own ? paid_by(own->check, order) + (own->has_truckers_bill ? has_bill : "") : "") +
        (carrier ? "Create a freight purchase invoice for " + document::text_in(carrier, name::full_name)
                 : "Create a purchase invoice for freight");
    if (!(yesno(MSGF_BOX, question.c_str()) & 0xFF)) return;
    const std::vector<std::string> others = carrier ? all.asked_with(own) : std::vector<std::string>();
    stop_funcs();
    auto run = std::make_unique<FreightBill>();
    run->others = others;
    run->trucker = document::text_in(carrier, name::id).substr(0, 9);
    run->order = rlget(nullptr, bill::p_ORDER, 1);
    run->order_number = text(bill::p_ORDER);
    run->amount = text(bill::p_FREIGHT);  // that of the order, unless the trucker has asked another one
    if (const i64 agreed = trade::freight_to_come(dbcur, Record(rcred(dbcur, run->order)));
        run->amount.empty() && agreed)
        run->amount = std::to_string(agreed);
    if (const i64 more = trade::freight_to_come(dbcur, others, 0))
        run->amount = std::to_string(s8btd(run->amount.c_str()) + more);
    const std::string vendor = text(bill::p_VENDOR);
    const Record from(rcred(dbcur, name_with_id(dbcur, vendor.c_str())));
    run->number = text(bill::p_NUMBER);
    run->terms = text(bill::p_TERMS);
    run->their_number = text(bill::p_THEIR_NUMBER);
    run->ship_via = text(bill::p_SHIP_VIA);
    run->words = {"Freight for PI# " + run->number + ", Vendor: " + vendor + " - " +
                  (from ? document::text_in(from, name::full_name) : vendor)};
    if (!others.empty()) run->words.push_back("and for PI# " + trade::naming(others));
    for (u16 line = 1; line <= fdlin(nullptr, bill::p_DESCRIPTION); ++line)
        if (const std::string goods = text(bill::p_DESCRIPTION, line); !goods.empty())
            run->words.push_back(("Freight - " + goods).substr(0, 99));
    begin(std::move(run));
}

}  // namespace partners
