// The billing page: what was charged to the job and is not billed yet becomes a sales order.
#include <sstream>
#include "job.h"
#include "../../document/making.h"
#include "../../trade/orders.h"
#include "../../trade/priced_lines.h"
#include "plain_text.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/item_so.h"

using namespace trade;

namespace job
{

namespace
{

namespace rj = rec::job;

constexpr char chosen[] = "{{b=circle,w.14,d.14}}{{v3,h-10.5,b=dot_green,w.08,d.08}}",
               not_chosen[] = "{{b=circle,w.14,d.14}}";
constexpr char all_box[] = "{{c=black,bx16,14}}",
               all_checked[] = "{{c=black,bx16,14}}{{h-15,v4,b=checkmark,w.16,d.08}}";

bool shows(u16 prompt, const char* part, u16 line = 1) { return srhs(text_of(prompt, line), part) != 0; }
bool shows_billed(u16 prompt, u16 line) { return shows(prompt, "gray", line); }

}  // namespace

void Job::begin_billing()
{
    for (const u16 source : {p_.p_LAR, p_.p_INR, p_.p_PUR, p_.p_BIR}) set(source, chosen);
    set(p_.p_SA, all_box);
    own_.mark_count = 0;
}

// ---- Lines that the next order bills

static u32 content_of(const std::string& words, const std::string& quantity, const std::string& cost,
                      const std::string& to_bill)
{
    return make_hash((words + '\n' + quantity + '\n' + cost + '\n' + to_bill).c_str());
}

static Mark mark_of(const Charge& charge)
{
    return {charge.document, charge.line,
            content_of(charge.description, std::to_string(charge.quantity), std::to_string(charge.cost),
                       std::to_string(charge.to_bill))};
}

Mark Job::shown_at(u16 line) const
{
    const auto shown = [line](u16 column) { return text_in(nullptr, column, line); };
    return {rlget(nullptr, p_.p_BDC, line), u16(sbtol(text_of(p_.p_BLN, line))),
            content_of(shown(p_.p_BDS), shown(p_.p_BHR), shown(p_.p_BCS), shown(p_.p_BBA))};
}

bool Job::is_marked(const Mark& mark) const
{
    Mark* const end = own_.marks + own_.mark_count;
    return std::find(own_.marks, end, mark) != end;
}

void Job::make_room_for_marks()
{
    if (!own_.marks) own_.marks = static_cast<Mark*>(HeapAlloc(pws->heap_handle, 0, most_marks * sizeof(Mark)));
}

void Job::mark(const Mark& mark, bool on)
{
    if (is_marked(mark) == on) return;
    if (!on) {
        own_.mark_count = u32(std::remove(own_.marks, own_.marks + own_.mark_count, mark) - own_.marks);
        return;
    }
    make_room_for_marks();
    if (own_.mark_count < most_marks) own_.marks[own_.mark_count++] = mark;
}

bool Job::lists(Charge::Kind kind) const
{
    const u16 chosen_by[] = {p_.p_LAR, p_.p_INR, p_.p_PUR};
    return shows(chosen_by[kind], "dot");
}

void Job::fill_billing_lines(const std::vector<Charge>& charges)
{
    for (u16 line = rllin(nullptr, p_.p_BDC); line; --line) rlput(nullptr, p_.p_BDC, line, 0);
    for (const u16 column : {p_.p_BDT, p_.p_BLN, p_.p_BDC, p_.p_BDS, p_.p_BHR, p_.p_BCS, p_.p_BBA, p_.p_BBL})
        fdput(nullptr, column, 0, "");
    constexpr const char* names[] = {"Labr", "Invt", "Prch"};
    const bool lists_billed = shows(p_.p_BIR, "dot");
    {
        Columns columns;
        for (const Charge& charge : charges) {
            if (!lists(charge.kind) || (charge.billed_on && !lists_billed)) continue;
            columns.begin_row();
            columns.link(p_.p_BDC, charge.document);
            columns.add(p_.p_BDT, names[charge.kind]);
            columns.add(p_.p_BLN, std::to_string(charge.line));
            columns.add(p_.p_BDC, charge.caption);
            columns.add(p_.p_BDS, charge.description);
            columns.add(p_.p_BHR, std::to_string(charge.quantity));
            columns.add(p_.p_BCS, std::to_string(charge.cost));
            columns.add(p_.p_BBA, std::to_string(charge.to_bill));
            columns.add(p_.p_BBL, charge.billed_on ? billed_box : is_marked(mark_of(charge)) ? checked_box : open_box);
        }
    }
    pws->G_control &= ~GC_CHANGED;
}

// What the page bills has to stand on file.
void Job::fill_billing()
{
    if (would_lose()) file_and_keep(*this);
    fill_billing_lines(all_charges());
}

// ---- The mouse, or the space bar

void Job::unbill(u16 line)
{
    if (!holds(rights::jobs_billed, RIGHT_FULL)) {
        message(MSGF_TIMED, "You must have full privileges to un-bill a line");
        return;
    }
    constexpr u32 question = MSGF_PLACED | MSGF_BOX | MSGF_QUESTION;
    if (!(noyes(question, "Do you want to un-bill this line", 10, 20) & 0xFF) ||
        !(noyes(question, "This line will be un-billed immediately! Continue", 10, 20) & 0xFF))
        return;
    const u16 source_line = u16(sbtol(text_of(p_.p_BLN, line)));
    const Record source(rcredl(dbcur, rlget(nullptr, p_.p_BDC, line)));
    if (!source || !source_line) {
        if (krt_locked_by()[0]) tell_not_filed(krt_locked_by());
        return;
    }
    const std::vector<Charge> charges = all_charges();
    const auto charge = std::find_if(charges.begin(), charges.end(),
                                     [&](const Charge& c) { return c.billed_on && mark_of(c) == shown_at(line); });
    if (charge == charges.end()) {
        fill_billing_lines(charges);
        message(MSGF_TIMED, "This line was changed meanwhile. Nothing was filed.");
        return;
    }
    const BilledSlots& slots = billed_slots(dbcur, charge->kind);
    for (const int field : {slots.date, slots.reference}) fdput(source, field, source_line, "");
    rlput(source, slots.order, source_line, 0);
    if (rcwrt(dbcur, source) && commits()) fill_billing_lines(all_charges());  // with what has come on top since
}

void Job::toggle_line(u16 line)
{
    if (is_blank(text_of(p_.p_BBL, line))) return;
    if (shows_billed(p_.p_BBL, line)) return unbill(line);
    const bool on = !shows(p_.p_BBL, "check", line);
    mark(shown_at(line), on);
    set_line(p_.p_BBL, line, on ? checked_box : open_box);
}

// Marks and boxes are changed as a whole: one by one, thousands of lines would take seconds.
void Job::toggle_all()
{
    const bool on = !shows(p_.p_SA, "check");
    set(p_.p_SA, on ? all_checked : all_box);
    std::set<Mark> marks(own_.marks, own_.marks + own_.mark_count);
    const auto column = [](u16 prompt) {
        std::istringstream text{std::string(ctext(fdget(nullptr, prompt, 0)).whole())};
        std::vector<std::string> lines;
        for (std::string line; std::getline(text, line, '\xFF');) lines.push_back(line);
        return lines;
    };
    const std::vector<std::string> numbers = column(p_.p_BLN), words = column(p_.p_BDS), quantities = column(p_.p_BHR),
                                   costs = column(p_.p_BCS), amounts = column(p_.p_BBA);
    const auto at = [](const std::vector<std::string>& texts, size_t i) { return i < texts.size() ? texts[i] : ""; };
    Columns columns;
    u16 line = 0;
    for (std::string box : column(p_.p_BBL)) {
        ++line;
        if (!box.empty() && box != billed_box) {
            const size_t i = line - 1u;
            const Mark own{rlget(nullptr, p_.p_BDC, line), u16(std::stoul(numbers[i])),
                           content_of(at(words, i), at(quantities, i), at(costs, i), at(amounts, i))};
            if (!on) marks.erase(own);
            if (on && marks.size() < most_marks) marks.insert(own);
            box = marks.count(own) ? checked_box : open_box;
        }
        columns.begin_row();
        columns.add(p_.p_BBL, box);
    }
    make_room_for_marks();
    own_.mark_count = u32(std::copy(marks.begin(), marks.end(), own_.marks) - own_.marks);
}

void Job::toggle()
{
    const auto [prompt, line] = ticked_box(pws);
    if (prompt == p_.p_BBL) {
        toggle_line(line);
    } else if (prompt == p_.p_SA) {
        toggle_all();
    } else if (prompt == p_.p_LAR || prompt == p_.p_INR || prompt == p_.p_PUR || prompt == p_.p_BIR) {
        set(prompt, shows(prompt, "dot") ? not_chosen : chosen);
        set(p_.p_SA, all_box);
        fill_billing_lines(all_charges());
    } else {
        return;
    }
    pws->G_control &= ~GC_CHANGED;
    pws->G_control |= GC_STAY;
}

// ---- The order

namespace
{

constexpr u16 most_lines = 500;  // of any sales order

// A sales order under way, line by line.
class Bill
{
public:
    Bill(Making& order, const GL& income, DMA job, const SalesTerms& terms, const PriceQuestion& buyer)
        : order_(order), income_(income), job_(job), terms_(terms), buyer_(buyer)
    {
    }

    void add_text(const std::string& text) { fdput(order_.record(), rec::item_so::description, ++line_, text.c_str()); }
    void skip_line() { ++line_; }
    void add(const std::string& text, UnitPrice price) { add(text, price, terms_.usual_tax()); }
    void add(const std::string& text, UnitPrice price, char tax)
    {
        add_text(text);
        fdput(order_.record(), rec::item_so::unit_price, line_, std::to_string(price).c_str());
        fdput(order_.record(), rec::item_so::taxable, line_, std::string(1, tax).c_str());
        rlput(order_.record(), rec::item_so::line_account, u16(2 * line_ - 1), income_.gl);
        if (income_.pc1) rlput(order_.record(), rec::item_so::line_account, u16(2 * line_), income_.pc1);
        rlput(order_.record(), rec::item_so::line_job, line_, job_);
    }
    void add(const Charge& charge)
    {
        const Quantity quantity = charge.quantity ? charge.quantity : one_piece;
        const UnitPrice price = price_of_one(charge.to_bill, quantity);
        const char tax = tax_on(charge, quantity);
        add(charge.description, price, tax);
        for (const int field : {rec::item_so::ordered, rec::item_so::open})
            fdput(order_.record(), field, line_, quantity_text(quantity).c_str());
        fdput(order_.record(), rec::item_so::unit_cost, line_,
              std::to_string(price_of_one(charge.cost, quantity)).c_str());
        put_billed(order_.record(), line_, charge.document, charge.reference,
                   {charge.quantity, charge.cost, charge.to_bill});
        const i64 cents = price_of_all(price, quantity);  // many cheap pieces may come to some less
        total_ += cents;
        if (tax == 'N') untaxed_ += cents;
    }
    // What is billed instead is taxed as what it stands for.
    void bring_to(i64 wanted)
    {
        const i64 more = wanted - total_, untaxed = total_ ? share(more, untaxed_, total_) : 0;
        if (untaxed != more || !untaxed) add("Progress billing", UnitPrice((more - untaxed) * cent));
        if (untaxed) add("Progress billing", UnitPrice(untaxed * cent), 'N');
    }
    u16 lines() const { return line_; }
    size_t room() const { return most_lines - line_; }

private:
    // Hours and goods are taxed as when they are sold without a job.
    char tax_on(const Charge& charge, Quantity quantity) const
    {
        const u16 dbcur = buyer_.dbcur;
        const Record item(charge.item ? rcredf(dbcur, charge.item, gbl->invfile[dbcur]) : nullptr);
        if (!item) return terms_.usual_tax();
        PriceQuestion asked = buyer_;
        asked.item = item;
        asked.quantity = abs(quantity);
        return taxed(terms_, item, price_for(asked));
    }

    Making& order_;
    const GL income_;
    const DMA job_;
    const SalesTerms& terms_;
    const PriceQuestion buyer_;
    u16 line_ = 0;
    i64 total_ = 0, untaxed_ = 0;
};

// The document says on which order its line was billed, and when. Somebody else may have billed it meanwhile.
bool mark_billed(u16 dbcur, const Charge& charge, DMA order, const uchar* today)
{
    MMD* held = nullptr;
    if (TestLock(dbcur, charge.document, 1, nullptr, 0, &held)) return false;  // whoever has it was waited for before
    const Record source(held);
    const BilledSlots& slots = billed_slots(dbcur, charge.kind);
    if (rlget(source, slots.order, charge.line) != charge.last_order) return false;
    fdput(source, slots.date, charge.line, today);
    rlput(source, slots.order, charge.line, order);
    fdput(source, slots.reference, charge.line, charge.reference.c_str());
    return rcwrt(dbcur, source) != 0;
}

}  // namespace

bool Job::asks_for_amount(i64& wanted)
{
    const bool is_any_marked = ctext(fdget(nullptr, p_.p_BBL, 0)).whole().find(checked_box) != std::string_view::npos;
    if (!is_any_marked && !(noyes(MSGF_PLACED | MSGF_BOX | MSGF_QUESTION,
                                  "You haven't selected anything to bill. Continue anyway", 10, 20) &
                            0xFF))
        return false;
    uchar reply[13] = {};  // more digits than these are no amount
    query(MSGF_BOX, "Enter new billing amount or [Enter] without changing", 0, 0, reply, sizeof reply - 1,
          "0123456789.");
    wanted = fixed_point(reply, 2);
    return pws->l_keyhit != KEY_ESC;
}

std::string Job::write_order(MMD* name, std::vector<Charge> charges, i64 wanted)
{
    namespace so = rec::item_so;
    const DMA customer = name->MMD_RCD->RCD_mlDMA;
    uchar expected[102], today[10];
    next_number(dbcur, {"so", "so"}, expected, 99);
    stodt2000(gbl->G_sys_date, today);
    Making order(dbcur, places::sales_orders);
    const DMA address = order.write();
    MMD* const record = order.record();
    fixput<u16>(record, so::date, gbl->G_sys_date);
    fixput<u16>(record, so::ship_date, gbl->G_sys_date);
    fixput<u16>(record, so::status, so::f_progress);
    rlput(record, so::customer, 1, customer);
    const Record buyer = linked(dbcur, name, rec::name::customer);
    if (buyer) fdput(record, so::terms, 1, terms_of_order(buyer).c_str());
    const GL owed = agreed_account(buyer, rec::ar::receivable_account,
                                   company_account(own_.company_defaults, rec::company::l_receivable));
    rlput(record, so::total_account, 1, owed.gl);
    if (owed.pc1) rlput(record, so::total_account, 2, owed.pc1);
    rlput(record, so::billing_job, 1, own_.address);

    SalesTerms terms{};
    terms.read(dbcur, customer, buyer);
    terms.read_tax(dbcur, customer, 0, gbl->G_sys_date);
    Bill bill(order, company_account(own_.company_defaults, rec::company::l_income), own_.address, terms,
              {dbcur, nullptr, buyer, reinterpret_cast<const char*>(terms.price_level), 0, terms.after_discount,
               gbl->G_sys_date});
    bill.add_text("Job Number: " + text_in(own_.record, rj::number) + ", " + text_in(own_.record, rj::title));
    for (u16 line = 1; line <= fdlin(own_.record, rj::description); ++line)
        bill.add_text(text_in(own_.record, rj::description, line));
    bill.skip_line();
    std::string left_out;
    const size_t room = bill.room() - (wanted ? 2 : 0);
    if (charges.size() > room) {
        left_out = std::to_string(charges.size() - room) + " lines found no room on this order. Bill them on another.";
        charges.resize(room);
    }
    bool bills_any = charges.empty();
    for (Charge& charge : charges) {
        if (charge.reference.empty()) charge.reference = std::to_string(address) + "." + std::to_string(bill.lines());
        const bool is_marked = mark_billed(dbcur, charge, address, today);
        if (is_marked)
            bill.add(charge);
        else
            left_out = charge.caption + " is held by another user. It was not billed.";
        bills_any |= is_marked;
    }
    if (!bills_any && !wanted) return left_out;
    if (wanted) bill.bring_to(wanted);
    // Told later, since the job is shown anew and takes boxes away.
    if (!list_in(dbcur, own_.address, rj::sales_orders, address, true) || !order.commit())
        return "The sales order could not be written. Nothing was filed.";
    if (!left_out.empty() || order.number() == reinterpret_cast<char*>(expected)) return left_out;
    return "Document number " + std::string(reinterpret_cast<char*>(expected)) + " has been used.\rAssigning " +
           order.number() + " instead.";
}

// Before they are read for the order: nobody bills or changes them in between. There is no room on it for more.
void Job::hold_marked() const
{
    std::set<DMA> changing{own_.address};
    for (const Charge& charge : marked_charges())
        if (lists(charge.kind) && changing.size() <= most_lines) changing.insert(charge.document);
    const std::vector<DMA> in_order(changing.begin(), changing.end());
    krt_lock_ahead(dbcur, in_order.data(), u32(in_order.size()));
    krt_end_read();
}

std::vector<Charge> Job::marked_charges() const
{
    std::vector<Charge> charges = all_charges();
    std::erase_if(charges, [this](const Charge& c) { return c.billed_on || !is_marked(mark_of(c)); });
    return charges;
}

static std::string spoken(i64 cents) { return trimmed(listed_amount(cents, "###,###,###^##")); }

// What was lowered since it was billed is given back, and the clerk may have marked it among many others. True: he
// thinks better of it.
bool Job::keeps_amounts() const
{
    i64 given_back = 0;
    for (const Charge& charge : marked_charges())
        if (charge.is_rest && lists(charge.kind)) given_back -= std::min<i64>(charge.to_bill, 0);
    if (!given_back) return false;
    return !user_agrees(
        ("?Lines that were lowered since they were billed give back " + spoken(given_back) + " - bill them so")
            .c_str());
}

// Who had billed 1,000.00 ahead, and bills all of the work in the end, asks his customer for both. What he has put on the
// work that an order bills is his profit.
std::string Job::billed_beyond() const
{
    constexpr i64 rounding = 100;  // cents that lines of many cheap pieces may add up to
    i64 ahead = 0;
    for (u16 n = 1; n <= rllin(nullptr, p_.p_SO); ++n) {
        const Record order(rcredf(dbcur, rlget(nullptr, p_.p_SO, n), gbl->sofile[dbcur]));
        if (order && !rllin(order, rec::item_so::billed_source)) ahead += cents_at(p_.p_BA, n);
    }
    const i64 more = std::min(ahead, cents_at(p_.p_AP, 0) - std::max(cents_at(p_.p_PL, 0), cents_at(p_.p_AC, 0)));
    if (more < rounding) return "";
    return "This job is billed " + spoken(more) +
           " more than it comes to.\rWhat was billed ahead isn't taken off by itself.";
}

void Job::make_order()
{
    if (!may(rights::sales_orders, RIGHT_ADD)) return;
    if (would_lose()) file_and_keep(*this);
    if (!own_.record || would_lose()) return;
    const DMA customer = rlget(nullptr, p_.p_NM, 0);
    const Record name(customer ? rcredf(dbcur, customer, gbl->namefile[dbcur]) : nullptr);
    if (!name) {
        message(MSGF_TIMED, "Customer is required");
        return;
    }
    i64 wanted = 0;
    if (!asks_for_amount(wanted) || keeps_amounts()) return;
    hold_marked();
    uchar user[101];
    MMD* job = nullptr;
    if (TestLock(dbcur, own_.address, 1, user, 100, &job)) {
        if (cmpb(user, "[deleted]") != 0) return tell_not_filed(user);
        clear(*this);
        return tell_deleted();
    }
    const Record held(job);
    if (rlget(held, rj::customer, 1) != customer) {
        open(*this, own_.address);
        message(MSGF_TIMED, "This job was given to another customer meanwhile. Nothing was filed.");
        return;
    }
    std::vector<Charge> charges = marked_charges();
    const bool is_any_gone = charges.size() < own_.mark_count;
    std::erase_if(charges, [this](const Charge& c) { return !lists(c.kind); });  // only what the user sees is billed
    if (is_any_gone) {  // the order would lack them without a word
        open(*this, own_.address);
        message(MSGF_TIMED, "Lines that you marked were billed or changed meanwhile. Nothing was filed.");
        return;
    }
    show_mode(p_.p_ATSIGN, "Filing...");
    std::string notice = write_order(name, std::move(charges), wanted);
    open(*this, own_.address);
    if (notice.empty() && !wanted) notice = billed_beyond();
    if (!notice.empty()) message(MSGF_TIMED, notice.c_str());
}

// ---- Pages

void Job::turn_page()
{
    constexpr u16 pages = billing_page;
    const u16 shown = page(0);
    const bool next = pws->G_action == EXIT_NEXT_PAGE || pws->G_action == EXIT_PGDN;
    const bool previous = pws->G_action == EXIT_PREV_PAGE || pws->G_action == EXIT_PGUP;
    if (shown > pages) return shown == comments_page ? close_comments() : close_details();
    u16 wanted = u16(std::clamp<i32>(sbtol(pws->G_arg), 1, pages));
    if (next) wanted = shown >= pages ? u16(1) : u16(shown + 1);
    if (previous) wanted = shown <= 1 ? pages : u16(shown - 1);
    if (wanted == billing_page) {
        fill_billing();
        if (would_lose()) return;  // it can't be filed as it is, and the user was told
    }
    page(wanted);
    pws->G_action = EXIT_NONE;
}

void Job::open_comments()
{
    if (own_.expanded) return close_comments();
    own_.expanded = p_.p_PT;
    const u16 line = pws->G_fldlin, top = get_topline(p_.p_PT);
    const std::string text(ctext(fdget(nullptr, p_.p_PT, 0)).whole());
    fdput(nullptr, p_.p_PTX, 0, text.c_str());
    hide_prompt(p_.p_TIME);
    page(comments_page);
    if (line) pws->G_fldlin = line;
    if (top) put_topline(p_.p_PTX, top);
}

void Job::close_comments()
{
    const Keep no_run(pws->G_lastkey, decltype(pws->G_lastkey)(0));  // F2 runs nothing here, what was typed counts
    const std::string text(ctext(fdget(nullptr, p_.p_PTX, 0)).whole());
    if (own_.expanded && text != ctext(fdget(nullptr, p_.p_PT, 0)).whole() && begin_change(*this))
        fdput(nullptr, p_.p_PT, 0, text.c_str());
    show_prompt(p_.p_TIME);
    page(first_page);
    own_.expanded = 0;
    pws->G_fldlin = 1;
    put_topline(p_.p_PTX, 0);
    pws->G_action = EXIT_NONE;
}

}  // namespace job
