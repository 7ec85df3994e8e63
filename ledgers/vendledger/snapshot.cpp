// The vendor's history: purchases and payments with their figures, on page 3 and for reports.
#include "../../document/history.h"
#include "../../trade/payments.h"
#include "rec/cd.h"
#include "rec/doc.h"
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

class Tally
{
public:
    Tally(u16 dbcur, DMA name, const Today& dates, bool by_terms = false)
        : dbcur_(dbcur), dates_(dates), types_(dbcur), by_terms_(by_terms)
    {
        history.balance.name = name;
    }

    Dealings history;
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
        RunningBalance none{history.balance.name};
        const i64 payable = (voided ? none : history.balance).add(entry, types_, rec::gl::f_payable, -1, &touched);
        HistoryRow row{0, fixget<u16>(entry, rec::tj::date), "", "", "", link};
        switch (fixget<u16>(entry, rec::tj::kind)) {
            case rec::tj::k_purchase:
                if (!is_anothers(entry))
                    add_purchase(entry, voided, touched, row);
                else if (touched)
                    add_anothers_bill(entry, voided, payable, row);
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
        end_remark(row.remark);
        rows.push_back(std::move(row));
    }

private:
    bool is_anothers(MMD* entry) const { return rlget(entry, rec::tj::name, 1) != history.balance.name; }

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
        row.amount = number_text(-posted_amount({document, entry}, rec::gj::line, 1));
    }

    void add_disbursement(MMD* entry, MMD* check, bool voided, bool touched, HistoryRow& row)
    {
        if (touched && !voided) history.last_payment = row.date;
        row.kind = 'D';
        row.number = text_in(check, rec::cd::number);
        add_remark(row.remark, all_lines(check, rec::cd::description).c_str(), ",");
        if (voided) row.remark += "Void,";
        row.amount = number_text(posted_amount({check, entry}, rec::cd::cash_line, 1));
    }

    // A landlord's statement takes his part off what a crop had brought the grower.
    void add_anothers_bill(MMD* entry, bool voided, i64 payable, HistoryRow& row) const
    {
        const trade::Invoice bill = trade::read_posted(dbcur_, entry);
        if (!bill) return;
        row.kind = 'G';
        row.number = trade::number_of(bill);
        add_remark(row.remark, bill.description().c_str(), voided ? ",Void" : "");
        row.amount = number_text(payable);
    }

    void add_purchase(MMD* entry, bool voided, bool touched, HistoryRow& row)
    {
        const trade::Invoice bill = trade::read_posted(dbcur_, entry);
        if (!bill) return;
        row.kind = 'P';
        row.number = trade::number_of(bill);
        row.amount = number_text(bill.total());
        if (voided) row.remark += "Void,";
        if (!touched) row.remark += "Cash Purchase,";
        if (!voided) count_purchase(bill, row);
        const std::string words = all_lines(bill.record, bill.at->description);
        add_remark(row.remark, (words.empty() ? bill.description() : words).c_str(), ",");
    }

    void count_purchase(const trade::Invoice& bill, HistoryRow& row)
    {
        history.add_invoice(row.date);
        const i64 amount = bill.total();
        if (!amount) return;
        history.add_amount(amount);
        if (bill.flags() & rec::doc::f_credit_memo) return;  // nobody is late with what is owed to him
        i64 percent = bill.paid() * 100;
        s8dvr(&percent, amount);
        const bool is_paid = percent >= PAID_PERCENT;
        const u16 settled = is_paid ? last_payment(dbcur_, bill.record, bill.payments()) : dates_.today;
        history.add_payment(row, is_paid, percent != 0, settled, due_date(bill, row.date));
    }

    // On the screen the entry's own due date holds, which may have been agreed on; older entries take it from the
    // terms. Reports ask how well the terms themselves are kept.
    u16 due_date(const trade::Invoice& bill, u16 invoiced) const
    {
        const u16 due = by_terms_ ? u16(0) : fixget<u16>(bill.entry, rec::tj::due);
        return due ? due : u16(invoiced + days_allowed(bill.record, bill.at->terms, rec::pi::terms_code, invoiced));
    }

    u16 dbcur_;
    const Today& dates_;
    AccountTypes types_;
    const bool by_terms_;
};

}  // namespace

void VendorSnapshot()
{
    vendledger_static* b = Vendor::started();
    if (!b || page(0) != HISTORY_PAGE || b->IsSNAPSHOT) return;
    b->IsSNAPSHOT = 1;
    const u16 dbcur = krt_pws()->G_dbapl;
    const Today dates(dbcur);
    Tally walk(dbcur, b->address, dates);
    if (b->record)  // a new vendor has no history, also when it is a copy
        for (const DMA entry : journal_of(dbcur, b->address, NEWEST_ENTRIES)) walk.add(entry);
    const aps_pmt& p = b->pmt;
    b->IsPAID = walk.history.paid;
    show_rows({p.p_TP, p.p_SD, p.p_DO, p.p_RK, p.p_AM}, walk.rows);
    show_dealings({p.p_FT, p.p_HB, p.p_HI, p.p_AI, p.p_LI, p.p_LP, p.p_DP, p.p_DL, p.p_NI}, walk.history);
}

void Vendor::show_history() { VendorSnapshot(); }

void Vendor::turn_page()
{
    if (leave_enlarged_page(*this)) return;
    ::turn_page(PAGES);
    VendorSnapshot();
}

static std::string figure(u16 dbcur, DMA name, u16 which)
{
    const auto tally = [&] {
        const Today dates(dbcur);
        Tally walk(dbcur, name, dates, true);
        for (const DMA entry : journal_of(dbcur, name, size_t(-1))) walk.add(entry);
        return walk.history;
    };
    return kept_figures(dbcur, name, tally).figure(which);
}

uchar* RWVendorSnapshot(u16 dbcur, DMA nameDMA, u16 flg, uchar* data)
{
    return cpn(nameDMA ? figure(dbcur, nameDMA, flg).c_str() : "", data, 20);
}
