// The vendor's history: purchases and payments with their figures, on page 3 and for reports.
#include "../../document/history.h"
#include "rec/cd.h"
#include "rec/gj.h"
#include "rec/gl.h"
#include "rec/pi.h"
#include "vendledger.h"

using namespace document;

namespace
{

constexpr u16 HISTORY_PAGE = 3, PAGES = 3;
constexpr size_t NEWEST_ENTRIES = 1001;
constexpr int PAID_PERCENT = 98;

struct History {
    RunningBalance payable;
    i64 purchases = 0, purchase_sum = 0, highest_purchase = 0, days_to_pay = 0, days_late = 0;
    u16 first_purchase = 0, last_purchase = 0, last_payment = 0;
    bool paid = false;
};

class Tally
{
public:
    Tally(u16 dbcur, DMA name, const Today& dates, bool by_terms = false)
        : dbcur_(dbcur), dates_(dates), types_(dbcur), by_terms_(by_terms)
    {
        history.payable.name = name;
    }

    History history;
    std::vector<HistoryRow> rows;

    // A voided document is listed as such and counts in no figure.
    void add(DMA address)
    {
        const Record entry(rcred(dbcur_, address));
        if (!entry) return;
        const u16 flags = fixget<u16>(entry, rec::tj::flags);
        const bool voided = flags & rec::tj::f_void;
        if (voided && (!(flags & rec::tj::f_reversed) || flags & rec::tj::f_second)) return;
        const DMA link = rlget(entry, rec::tj::document, 1);
        const Record document(rcred(dbcur_, link));
        if (!document) return;
        bool touched = false;
        RunningBalance none{history.payable.name};
        const i64 payable = (voided ? none : history.payable).add(entry, types_, rec::gl::f_payable, -1, &touched);
        HistoryRow row{0, fixget<u16>(entry, rec::tj::date), "", "", "", link};
        switch (fixget<u16>(entry, rec::tj::kind)) {
            case rec::tj::k_purchase:
                add_purchase(entry, document, voided, touched, row);
                break;
            case rec::tj::k_disbursement:
                if (!touched && is_anothers(entry)) return;
                add_disbursement(entry, document, voided, touched, row);
                if (is_anothers(entry)) row.amount = number_text(payable);  // his part of the check
                break;
            case rec::tj::k_journal:
                if (touched) add_other(entry, document, voided, row);
                break;
        }
        if (!row.kind) return;
        while (!row.remark.empty() && (row.remark.back() == ',' || row.remark.back() == ' ')) row.remark.pop_back();
        rows.push_back(std::move(row));
    }

private:
    bool is_anothers(MMD* entry) const { return rlget(entry, rec::tj::name, 1) != history.payable.name; }

    static std::string all_lines(MMD* record, int field)
    {
        std::string lines = reinterpret_cast<const char*>(fdget(record, field, 0));
        std::replace(lines.begin(), lines.end(), '\xFF', ' ');
        return lines;
    }

    void add_other(MMD* entry, MMD* document, bool voided, HistoryRow& row)
    {
        row.kind = 'G';
        row.number = text_in(document, rec::gj::number);
        row.remark = text_in(document, rec::gj::description) + (voided ? ",Void" : "");
        row.amount = number_text(-amount_of_line(entry, fdget(document, rec::gj::line, 1)));
    }

    void add_disbursement(MMD* entry, MMD* check, bool voided, bool touched, HistoryRow& row)
    {
        if (touched && !voided) history.last_payment = row.date;
        row.kind = 'D';
        row.number = text_in(check, rec::cd::number);
        add_remark(row.remark, all_lines(check, rec::cd::description).c_str(), ",");
        if (voided) row.remark += "Void,";
        row.amount = number_text(amount_of_line(entry, fdget(check, rec::cd::cash_line, 1)));
    }

    void add_purchase(MMD* entry, MMD* invoice, bool voided, bool touched, HistoryRow& row)
    {
        const i64 amount = -amount_of_line(entry, fdget(invoice, rec::pi::total_line, 1));
        row.kind = 'P';
        row.number = text_in(invoice, rec::pi::vendor_number);
        if (row.number.empty()) row.number = text_in(invoice, rec::pi::number);
        row.amount = number_text(amount);
        if (voided) row.remark += "Void,";
        if (!touched) row.remark += "Cash Purchase,";
        if (!voided) count_purchase(entry, invoice, amount, row);
        add_remark(row.remark, all_lines(invoice, rec::pi::description).c_str(), ",");
    }

    void count_purchase(MMD* entry, MMD* invoice, i64 amount, HistoryRow& row)
    {
        if (!history.first_purchase) history.first_purchase = row.date;
        history.last_purchase = row.date;
        ++history.purchases;
        if (!amount) return;
        history.highest_purchase = std::max(history.highest_purchase, amount);
        history.purchase_sum += amount;
        add_payment(entry, invoice, amount, row);
    }

    // On the screen the entry's own due date holds, which may have been agreed on; older entries take it from the
    // terms. Reports ask how well the terms themselves are kept.
    u16 due_date(MMD* entry, MMD* invoice, u16 invoiced) const
    {
        if (by_terms_) return u16(invoiced + days_allowed(invoice, rec::pi::terms, rec::pi::terms_code, invoiced));
        if (const u16 due = fixget<u16>(entry, rec::tj::due)) return due;
        uchar terms_text[200], date[9];
        cpn(fdget(invoice, rec::pi::terms, 1), terms_text, 199);
        if (!terms_text[0]) termtb(fixget<u32>(invoice, rec::pi::terms_code), terms_text);
        term_struct terms;
        cvterms(0, terms_text, &terms, nullptr, 0);
        return dttos(get_duedate(&terms, cpn(stodt2000(invoiced), date, 8)));
    }

    void add_payment(MMD* entry, MMD* invoice, i64 amount, HistoryRow& row)
    {
        i64 percent = fixget<i64>(invoice, rec::pi::paid) * 100;
        s8dvr(&percent, amount);
        history.paid = percent >= PAID_PERCENT;
        row.remark += history.paid ? "Paid," : percent ? "Partially paid," : "Unpaid,";
        const u16 settled = history.paid ? document::last_payment(dbcur_, invoice, rec::pi::payments) : dates_.today;
        if (row.date > settled) return;
        history.days_to_pay += settled - row.date;
        const u16 due = due_date(entry, invoice, row.date);
        if (row.date == settled || due >= settled) return;
        history.days_late += settled - due;
        document::mark_late(row.remark, history.paid);
    }

    u16 dbcur_;
    const Today& dates_;
    AccountTypes types_;
    const bool by_terms_;
};

void put(u16 prompt_number, const std::string& text)
{
    if (on_screen(prompt_number)) set(prompt_number, text.c_str());
}

}  // namespace

void VendorSnapshot()
{
    vendledger_static* b = started();
    if (!b || page(0) != HISTORY_PAGE || b->IsSNAPSHOT) return;
    b->IsSNAPSHOT = 1;
    const u16 dbcur = krt_pws()->G_dbapl;
    const Today dates(dbcur);
    Tally walk(dbcur, b->address, dates);
    if (b->record)  // a new vendor has no history, also when it is a copy
        for (const DMA entry : journal_of(dbcur, b->address, NEWEST_ENTRIES)) walk.add(entry);
    const History& h = walk.history;
    const aps_pmt& p = b->pmt;
    b->IsPAID = h.paid;
    show_rows({p.p_TP, p.p_SD, p.p_DO, p.p_RK, p.p_AM}, walk.rows);
    put(p.p_FT, date_text(h.first_purchase));
    put(p.p_HB, amount_text(h.payable.highest));
    put(p.p_HI, amount_text(h.highest_purchase));
    put(p.p_AI, quotient_text(h.purchase_sum, h.purchases));
    put(p.p_LI, date_text(h.last_purchase));
    put(p.p_LP, date_text(h.last_payment));
    put(p.p_DP, h.days_to_pay ? quotient_text(h.days_to_pay * 100, h.purchases) : "");
    put(p.p_DL, h.days_late ? quotient_text(h.days_late * 100, h.purchases) : "");
    put(p.p_NI, h.purchases ? number_text(h.purchases) : "");
}

void Vendor::show_history() { VendorSnapshot(); }

void Vendor::turn_page()
{
    if (leave_enlarged_page(*this)) return;
    ::turn_page(PAGES);
    VendorSnapshot();
}

namespace
{

// A report asks for one figure after the other; the walk is kept for a moment, never longer, since postings change it.
const History& history_of(u16 dbcur, DMA name)
{
    static thread_local KeptFor<History>* kept;
    if (!kept) kept = new KeptFor<History>;
    if (kept->holds(dbcur, name)) return kept->value;
    const Today dates(dbcur);
    Tally walk(dbcur, name, dates, true);
    for (const DMA entry : journal_of(dbcur, name, size_t(-1))) walk.add(entry);
    return kept->keep(dbcur, name, walk.history);
}

std::string figure(u16 dbcur, DMA name, u16 which)
{
    const History& h = history_of(dbcur, name);
    switch (which) {
        case 1:
            return date_text(h.first_purchase);
        case 2:
            return date_text(h.last_purchase);
        case 3:
            return number_text(h.payable.highest);
        case 4:
            return number_text(h.highest_purchase);
        case 5:
            return quotient_text(h.purchase_sum, h.purchases);
        case 6:
            return number_text(h.purchases);
        case 13:
            return date_text(h.last_payment);
        case 14:
            return quotient_text(h.days_to_pay * 100, h.purchases);
        case 15:
            return quotient_text(h.days_late * 100, h.purchases);
        default:
            return "";
    }
}

}  // namespace

uchar* RWVendorSnapshot(u16 dbcur, DMA nameDMA, u16 flg, uchar* data)
{
    return cpn(nameDMA ? figure(dbcur, nameDMA, flg).c_str() : "", data, 20);
}
