// The customer's history: every invoice, receipt and open order with its figures, on page 5 and for reports.
#include "../../trade/goods.h"
#include "../../trade/invoices.h"
#include "../../document/history.h"
#include "custledger.h"
#include "layouts.h"
#include "walk.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gj.h"
#include "rec/gl.h"
#include "rec/pi.h"
#include "rec/item_si.h"
#include "rec/so.h"

using namespace trade;

namespace
{

// The history stands on the last page. SnapShot compares the page with the first number, turn_page
// hands on the second.
constexpr u16 HISTORY_PAGE = 5, PAGES = 5;
// Limit for the screen only; the reports ask for the whole journal, so their figures can differ
// from page 5 for a customer with more entries than this.
constexpr size_t NEWEST_ENTRIES = 1001;

// Sales and cost are both kept as positive sums, and the margin is worked out only when shown. So
// margins of single invoices can be added up without rounding each one.
struct Margin {
    i64 sales = 0, cost = 0;
    void add(const Margin& other)
    {
        sales += other.sales;
        cost += other.cost;
    }
    bool known() const { return sales || cost; }
    // Tenths of a percent; nothing where there is nothing to divide by.
    std::string text() const
    {
        const i64 divisor = sales > cost ? sales : cost;
        // The divisor can be zero although something is known: sales of 0 with a cost of -50 make
        // 0 the larger of the two.
        if (!known() || !divisor) return "";
        // The smaller is set against the larger. Sales 200 and cost 150 give 150000 / 200 = 750,
        // so 1000 - 750 = 250, a margin of 25.0 percent. Sales 150 and cost 200 give 750 - 1000 =
        // -250, a loss.
        i64 part = (sales > cost ? cost : sales) * 1000;
        s8dvr(&part, divisor);
        return number_text(sales > cost ? 1000 - part : part - 1000);
    }
};

// Of the flagged figures the first is a count of invoices; the other three are sums of money.
struct History : Dealings {
    Margin all, this_year, last_year;
    i64 flagged = 0, flagged_sum = 0, flagged_this_year = 0, flagged_last_year = 0;
};

// Takes journal entries one by one through add() and gathers both the totals and the rows of the
// page. The dates are held by reference, so the Today given to the constructor must outlive the
// tally. The percentage says from which share on an invoice counts as paid: the screen gives 100,
// the reports 98.
class Tally
{
public:
    Tally(u16 dbcur, DMA name, const Today& dates, int paid_percent)
        : dbcur_(dbcur),
          dates_(dates),
          paid_percent_(paid_percent),
          types_(dbcur),
          at_(document_slots(dbcur, rec::si::file))
    {
        history.balance.name = name;
    }

    History history;
    std::vector<HistoryRow> rows;

    void add(DMA address)
    {
        const Record entry(rcred(dbcur_, address));
        if (!entry || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void) return;
        const DMA link = rlget(entry, rec::tj::document, 1);
        const Record document(rcred(dbcur_, link));
        if (!document) return;
        const u16 kind = fixget<u16>(entry, rec::tj::kind);
        // Where the status stands depends on the kind of document; journals share the slot of
        // receipts here. The void bit tested next is the same one for all kinds.
        const int status = kind == rec::tj::k_sales      ? at_.status
                           : kind == rec::tj::k_purchase ? int(rec::pi::status)
                                                         : int(rec::cr::status);
        if (fixget<u16>(document, status) & rec::cr::f_void) return;
        bool touched = false;
        // Comes before the kinds are told apart, so that an entry that gets no row, such as a
        // purchase, still passes through the balance.
        const i64 receivable = history.balance.add(entry, types_, rec::gl::f_receivable, 1, &touched);
        HistoryRow row{0, fixget<u16>(entry, rec::tj::date), "", "", "", link};
        if (kind == rec::tj::k_sales && fixget<u16>(entry, rec::tj::flags) & rec::tj::f_second) {
            // Of a layaway only the deposit is in the books; what was sold stands in the entry that waits.
            const Record sale(rcred(dbcur_, rlget(document, POSTED_ENTRIES, 1)));
            // Without the waiting entry the row keeps its kind of 0 and is dropped below.
            if (sale) add_invoice(sale, document, row);
        } else if (kind == rec::tj::k_sales)
            add_invoice(entry, document, row);
        else if (kind == rec::tj::k_receipt && touched)
            add_receipt(document, receivable, row);
        else if (kind == rec::tj::k_journal)
            add_other(entry, document, row);
        // Kind 0 means that no branch took the entry: a purchase, say, or a receipt that did not
        // touch receivables.
        if (!row.kind) return;
        end_remark(row.remark);
        rows.push_back(std::move(row));
    }

private:
    void add_other(MMD* entry, MMD* document, HistoryRow& row)
    {
        row.kind = 'G';
        row.number = text_in(document, rec::gj::number);
        row.remark = text_in(document, rec::gj::description);
        row.amount = number_text(posted_amount({document, entry}, rec::gj::line, 1));
    }

    void add_receipt(MMD* receipt, i64 receivable, HistoryRow& row)
    {
        // Each receipt overwrites the date, so the one added last decides, and the order of the
        // add() calls matters.
        history.last_payment = row.date;
        row.kind = 'R';
        row.number = text_in(receipt, rec::cr::number);
        row.remark = "Ck#:" + text_in(receipt, rec::cr::customer_check) + ",";
        // A receipt lowers what the customer owes, so its posting to receivables is negative; the
        // sign is turned to show money received as positive.
        row.amount = number_text(-receivable);
    }

    // A date on the first day of this year belongs to this year; one before the first day of last
    // year goes into neither sum.
    void add_to_year(u16 date, i64 amount, i64& this_year, i64& last_year) const
    {
        if (date >= dates_.this_year)
            this_year += amount;
        else if (date >= dates_.last_year)
            last_year += amount;
    }

    // The row gets its kind, number and amount first, because the steps after that may leave
    // early: a layaway, an invoice of nothing and one paid in cash each stop at a different point.
    void add_invoice(MMD* entry, MMD* invoice, HistoryRow& row)
    {
        const Filed sale{invoice, entry};
        const i64 amount = posted_total(sale);
        row.kind = 'I';
        row.number = text_in(invoice, at_.number);
        row.amount = number_text(amount);
        if (fixget<u16>(invoice, at_.status) & at_.layaway) return add_words(invoice, row);  // nothing is sold yet
        history.add_invoice(row.date);
        if (fixget<u16>(invoice, at_.status) & rec::item_si::f_flagged) {
            ++history.flagged;
            history.flagged_sum += amount;
            add_to_year(row.date, amount, history.flagged_this_year, history.flagged_last_year);
        }
        // Stands before the test for a zero amount, since an invoice that comes to nothing can
        // still have cost. The zero test in turn must stay ahead of add_payment, which divides by
        // the amount.
        add_margin(entry, invoice, row.date);
        if (!amount) return;
        history.add_amount(amount);
        // The cash line covers the whole amount, so it was paid at the sale and there is no due
        // date to measure against.
        if (posted_amount(sale, at_.cash_line, 1) == amount) {
            row.remark += "Paid,";
            history.paid = true;
            return;
        }
        const bool is_credit = fixget<u16>(invoice, at_.status) & rec::doc::f_credit_memo;
        if (!is_credit) add_payment(invoice, amount, row);  // nobody is late with what he has to his credit
        add_words(invoice, row);
    }

    void add_words(MMD* invoice, HistoryRow& row) const
    {
        for (u16 line = 1; line <= 2; ++line) add_remark(row.remark, words_of(invoice, at_, line).c_str(), ", ");
    }

    static bool is_freight(const uchar* description)
    {
        return cmpbcn(description, "FREIGHT", 7) == 0 || cmpbcn(description, "SHIPPING", 8) == 0;
    }

    void add_margin(MMD* entry, MMD* invoice, u16 date)
    {
        Margin margin;
        // A line may have a cost without a sale or the reverse, so the longer of the two columns
        // sets the end.
        const u16 lines = std::max(fdlin(invoice, at_.line), fdlin(invoice, at_.cost));
        for (u16 line = 1; line <= lines; ++line) {
            if (is_freight(fdget(invoice, at_.description, line))) continue;
            // Sales are posted as credits, with a minus, and cost as debits. Postings of -200 and
            // 150 therefore become sales 200 and cost 150. Freight lines are left out of both.
            margin.sales -= posted_amount({invoice, entry}, at_.line, line);
            margin.cost += posted_amount({invoice, entry}, at_.cost, line);
        }
        history.all.add(margin);
        if (date >= dates_.this_year)
            history.this_year.add(margin);
        else if (date >= dates_.last_year)
            history.last_year.add(margin);
    }

    // With 9800 paid of 10000 the percentage is 98: paid for the reports, still open for the
    // screen. At 100 percent the amounts themselves are compared too, so that a rounded percentage
    // cannot pass an invoice with a few cents missing. Absolute values are used so that the sign
    // does not matter there.
    void add_payment(MMD* invoice, i64 amount, HistoryRow& row)
    {
        const i64 paid = fixget<i64>(invoice, at_.paid);
        i64 percent = paid * 100;
        s8dvr(&percent, amount);
        const bool is_paid = percent >= paid_percent_ && (paid_percent_ < 100 || std::abs(paid) >= std::abs(amount));
        // An unpaid invoice is measured up to today, so its delay grows until the payment comes.
        const u16 settled = is_paid ? last_payment(dbcur_, invoice, at_.payments) : dates_.today;
        history.add_payment(row, is_paid, paid != 0, settled, due_day(invoice, at_, row.date));
    }

    u16 dbcur_;
    const Today& dates_;
    int paid_percent_;
    AccountTypes types_;
    const DocumentSlots& at_;
};

// ---- Open orders and quotes

struct OpenOrder {
    const DocumentSlots& slots;
    DMA address;
    // Not owned: the Record in visit_open_orders frees it after the visit, so a visitor must copy
    // what it wants to keep, as order_row does.
    MMD* record;
    bool quote;

    // What was invoiced of an order stands in the balance already.
    int quantity() const { return quote ? ordered_of(slots, record) : open_of(slots, record); }
    u16 lines() const { return std::max(fdlin(record, quantity()), fdlin(record, slots.price)); }
    i64 pieces(u16 line) const { return quantity_in(fdget(record, quantity(), line)); }  // a fee has no quantity
};

bool is_expired(MMD* order, u16 today)
{
    // Two limits, and the earlier one counts: a later expiry date does not keep a quote beyond 365
    // days. A quote of day 1000 still stands on day 1365 and is gone on day 1366.
    const u16 expires = fixget<u16>(order, rec::so::expires);
    return (expires && expires < today) || fixget<u16>(order, rec::so::date) + 365 < today;
}

template <class Visit>
void visit_open_orders(u16 dbcur, DMA name, Visit visit)
{
    const DocumentSlots& slots = document_slots(dbcur, rec::so::file);
    constexpr u16 status_column = 1;
    for (Walk orders(dbcur, gbl->soix2[dbcur], name); const DMA address : orders) {
        // The status in the index sorts out void and closed orders without reading their records.
        // The record is then asked again for void, and for the quote mark and dates.
        if (orders.column<u16>(status_column) & (rec::so::f_void | rec::so::f_closed)) continue;
        const Record order(rcredf(dbcur, address, gbl->sofile[dbcur]));
        if (!order) continue;
        const u16 status = fixget<u16>(order, slots.status);
        const bool quote = status & rec::so::f_quote;
        if (status & rec::so::f_void || (quote && is_expired(order, gbl->G_sys_date))) continue;
        visit(OpenOrder{slots, address, order, quote});
    }
}

// Prices and quantities have four implied decimals; the sum of the products is divided once.
i64 value_of(const OpenOrder& order)
{
    i64 value = 0;
    for (u16 line = 1, last = order.lines(); line <= last; ++line)
        value += order.pieces(line) * s8btd(fdget(order.record, order.slots.price, line));
    // Two factors with four decimals each make eight; taking away six leaves cents. Two pieces at
    // 1.50 are 20000 * 15000 = 300000000, which gives 300, or 3.00.
    s8dvr(&value, 1000000);
    return value;
}

HistoryRow order_row(u16 dbcur, const OpenOrder& order)
{
    HistoryRow row{order.quote ? 'Q' : 'O', fixget<u16>(order.record, rec::so::date), "", "", "", order.address};
    row.number = std::string(ctext(fdget(order.record, rec::so::number, 1)).line());
    Record ship_to(rcredf(dbcur, rlget(order.record, order.slots.ship_to, 1), gbl->namefile[dbcur]));
    // Without a ship-to name that can be read, the goods go to the customer himself.
    if (!ship_to) ship_to.reset(rcredf(dbcur, rlget(order.record, rec::so::customer, 1), gbl->namefile[dbcur]));
    row.remark = "Shipto: ";
    add_remark(row.remark, fdget(ship_to, rec::name::full_name, 1), ", ");
    for (u16 line = 1; line <= 2; ++line)
        add_remark(row.remark, fdget(order.record, order.slots.description, line), ", ");
    end_remark(row.remark);
    return row;
}

// ---- The page

void put_margin(u16 prompt_number, const Margin& margin)
{
    // The percentage belongs into the prompt right after that of the amount, so these prompts must
    // stay neighbours in the screen layout.
    if (on_screen(prompt_number)) show_figure(u16(prompt_number + 1), margin.text());
}

void show_figures(const ars_pmt& p, const History& h, i64 open_orders)
{
    show_dealings({p.p_FT, p.p_HB, p.p_HI, p.p_AI, p.p_LI, p.p_LP, p.p_DP, p.p_DL, p.p_NI}, h);
    show_figure(p.p_AP, quotient_text(h.all.sales - h.all.cost, h.invoices));
    show_figure(p.p_YP, amount_text(h.this_year.sales - h.this_year.cost));
    show_figure(p.p_PL, amount_text(h.last_year.sales - h.last_year.cost));
    put_margin(p.p_AP, h.all);
    put_margin(p.p_YP, h.this_year);
    put_margin(p.p_PL, h.last_year);
    show_figure(p.p_AF, quotient_text(h.flagged_sum, h.flagged));
    show_figure(p.p_YS, h.flagged_this_year ? number_text(h.flagged_this_year) : "");
    show_figure(p.p_LS, h.flagged_last_year ? number_text(h.flagged_last_year) : "");
    // The balance is read back from its prompt, not from the tally, so that prompt must be filled
    // before this runs.
    const i64 with_balance = open_orders + s8btd(text_of(p.p_CB));
    show_figure(p.p_SOT, open_orders ? number_text(open_orders) : "");
    show_figure(p.p_TTB, with_balance ? number_text(with_balance) : "");
    show_figure(p.p_C1, std::string(ctext(text_of(p.p_CL)).line()));
    show_figure(p.p_T1, std::string(ctext(text_of(p.p_TR)).line()));
}

}  // namespace

void SnapShot()
{
    custledger_static* b = Customer::started();
    // The figures are made once: the mark is set before the work starts, and later calls leave
    // here until it is taken back. Calls from other pages leave without setting it, so the first
    // arrival on page 5 still does the work.
    if (!b || page(0) != HISTORY_PAGE || b->IsSNAPSHOT) return;
    b->IsSNAPSHOT = 1;
    const u16 dbcur = krt_pws()->G_dbapl;
    const Today dates(dbcur);
    Tally walk(dbcur, b->address, dates, 100);
    i64 open_orders = 0;
    if (b->record) {  // a new customer has no history, also when it is a copy
        for (const DMA entry : journal_of(dbcur, b->address, NEWEST_ENTRIES)) walk.add(entry);
        visit_open_orders(dbcur, b->address, [&](const OpenOrder& order) {
            open_orders += value_of(order);
            walk.rows.push_back(order_row(dbcur, order));
        });
    }
    // Kept beyond this call, while the tally and its rows end with it.
    b->IsPAID = walk.history.paid;
    const ars_pmt& p = b->pmt;
    show_rows({p.p_TP, p.p_SD, p.p_DO, p.p_RK, p.p_AM}, walk.rows);
    show_figures(p, walk.history, open_orders);
}

void Customer::show_history() { SnapShot(); }

void Customer::turn_page()
{
    if (leave_enlarged_page(*this)) return;
    // The page must be turned before SnapShot, which looks at the page now showing and does
    // nothing unless it is the history.
    document::turn_page(PAGES);
    SnapShot();
}

// ---- For reports and scripts

namespace
{

double orders_with_tax(u16 dbcur, DMA name)
{
    double total = 0;
    visit_open_orders(dbcur, name, [&](const OpenOrder& order) {
        MMD* const r = order.record;
        const DocumentSlots& slots = order.slots;
        const DMA ship_to = rlget(r, slots.ship_to, 1);
        // Below zero means not asked yet. The rate is looked up at the first taxed line and kept
        // for the rest of the order, as customer, ship-to and date are the same for all its lines.
        // An order without taxed lines does not ask at all.
        double rate = -1;
        for (u16 line = 1, last = order.lines(); line <= last; ++line) {
            const double value = double(order.pieces(line)) / one_piece * sbtof(fdget(r, slots.price, line)) / 100.0;
            total += value;
            if (!is_taxed(fdget(r, slots.taxable, line))) continue;
            if (rate < 0)
                rate =
                    GetTaxratesRate(dbcur, name, ship_to, fixget<u16>(r, rec::so::date), nullptr, nullptr, nullptr, 0);
            // The rate is a fraction: a line worth 10000 at 0.08 adds 800 on top of its value.
            total += rate * value;
        }
    });
    return total;
}

std::string figure(u16 dbcur, DMA name, u16 which)
{
    // Only the recipe is made here; kept_figures decides about running it and holds the result
    // that h refers to. Today must live inside, next to the tally that refers to it.
    const auto tally = [&] {
        const Today dates(dbcur);
        Tally walk(dbcur, name, dates, 98);
        for (const DMA entry : journal_of(dbcur, name, size_t(-1))) walk.add(entry);
        return walk.history;
    };
    const History& h = kept_figures(dbcur, name, tally);
    // The numbers are those that reports pass to RWSnapShot, so they must not be given a new
    // meaning. Numbers not listed go to the figures shared through Dealings.
    switch (which) {
        case 7:
            return quotient_text(h.all.sales - h.all.cost, h.invoices);
        case 8:
            return h.all.text();
        case 9:
            return number_text(h.this_year.sales - h.this_year.cost);
        case 10:
            return h.this_year.text();
        case 11:
            return number_text(h.last_year.sales - h.last_year.cost);
        case 12:
            return h.last_year.text();
        case 16:
            return quotient_text(h.flagged_sum, h.flagged);
        case 17:
            return h.flagged_this_year ? number_text(h.flagged_this_year) : "";
        case 18:
            return h.flagged_last_year ? number_text(h.flagged_last_year) : "";
        // Open orders are not part of History, so this one is worked out anew at each call.
        case 19: {
            const double total = orders_with_tax(dbcur, name);
            return total != 0 ? reinterpret_cast<const char*>(sftob(total)) : "";
        }
        default:
            return h.figure(which);
    }
}

}  // namespace

uchar* RWSnapShot(u16 dbcur, DMA nameDMA, u16 flg, uchar* data)
{
    // No name gives an empty text. The figure is copied into the caller's buffer, at most 20
    // characters of it, before the string that holds it goes away.
    return cpn(nameDMA ? figure(dbcur, nameDMA, flg).c_str() : "", data, 20);
}
