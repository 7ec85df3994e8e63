// Credit and debit memos: they correct what a customer owes or what a vendor is owed, alone or for one of his invoices.
// Both ledgers share their life; each program says what its lines and totals are besides.
//
// On the screen all amounts are positive. On file customers' credit memos and vendors' debit memos are negative.
#pragma once
#include "payments.h"
#include "priced_lines.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "rec/item_si.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct memo_pmt : sales_pmt {
    u16 p_POUND;                 // the address of whom it is for
    u16 p_DC, p_TO;              // credit or debit; the invoice that it corrects
    u16 p_PD, p_GT, p_TT, p_TN;  // paid; the sum; what of it stands on account, and on which
};

struct memo_static : posted_static {
    GL total_account, usual_account;  // of the company
    GL line_account;                  // of lines that have no other
    term_struct payment;              // when it is due
    u16 is_debit;                     // the memo on the screen, and the next one
    DMA lines_of;                     // the invoice that has brought the lines
};

// What the memos of both ledgers are.
constexpr Kind memo_kind(u16 state, int status)
{
    return {.number_word = "memo",
            .refile_right = RIGHT_REFILE,
            .end_right = RIGHT_VOID,
            .status = {.at = status, .once = ~u32(rec::doc::f_memo)},
            .state_mask = rec::doc::f_memo,
            .state = state,
            .in_company_money = true};
}

struct MemoLedger {  // where it keeps its memos, and what it calls things
    Kind credit, debit;
    bool purchases;
    u16 role;                                   // of the name; 1 = customer, 2 = vendor
    int ordered, quantity, description, price;  // fields, line by line
    int line, total_line;                       // those that name lines of the entry
    int cash_line;                              // 0: vendors give no cash
    int terms, company_terms;                   // field; line of the company's values
    int due;                                    // fixed value
    u16 memos;                                  // relation
    GoodsSlots goods;
    const char *invoice, *party;  // "purchase invoice", "vendor"
    u16 payments() const { return purchases ? rec::pi::payments : rec::item_si::payments; }
};

class Memo : public MovingDocument
{
public:
    Memo(const MemoLedger& ledger, PWS* pws, u16 db, memo_static& block, memo_pmt& prompts);
    u16 sort_prompt() const override { return pmt.p_DC; }

    const MemoLedger& ledger;
    memo_static& block;
    memo_pmt& pmt;

    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void show_own() override;
    std::string described_by() const override;
    bool refuses() override;
    const char* why_name_refused() const override;
    const char* says_nothing() const override;
    void touches(Touched& t) const override;
    void touches_when_deleted(Touched& t) const override;
    bool leave_others() override { return leave_payments(*this, ledger.payments()); }
    void empty_lines() override;
    bool write_own() override;
    bool take_back(Fate fate) override;
    const GoodsSlots* goods_slots() const override { return &ledger.goods; }
    bool objects(Fate fate) override;
    void resolve_key(u16 prompt) override;
    i32 search_own(const Filed& filed, u16 prompt) override;

    // Prompts and keys
    void enter_number();
    void enter_kind();
    void enter_name();
    void enter_invoice();
    void enter_account();
    void become(bool debit);

protected:
    // What a program says
    virtual u16 used_lines() const = 0;
    virtual bool brings_lines(const Invoice& invoice) = 0;  // in place of those of another one
    virtual void drop_lines() = 0;
    virtual void take_party(MMD* party, DMA before) = 0;  // what was agreed with the customer or vendor
    virtual GL account_with(MMD* party) const = 0;        // on which he owes, or is owed
    virtual void show_totals(bool keeps_tax = false) = 0;
    virtual void copy_line(const Filed& invoice, u16 from, u16 to);  // of the invoice that is corrected
    virtual void copy_rest(const Filed& invoice, u16 last);
    virtual void follow_invoice(const Invoice&) {}  // whose lines were typed before it was named
    virtual void show_line(const Filed&, u16) {}
    virtual Goods goods_at(u16 line) const;
    virtual UnitPrice cost_on(const Filed& filed, u16 line) const = 0;  // of one of the goods, as the line said
    virtual i64 given_in_cash() const { return 0; }
    virtual i64 given_to_certificates() const { return 0; }  // beside the total
    virtual void post_goods(JournalMap&, u16, const Goods&) {}
    virtual void post_totals(JournalMap& map);
    virtual bool allows_account(u16 prompt, u32 type);  // else told why

    void take_terms(const std::string& agreed);  // of whom it is for; a filed one keeps its own while it is his
    bool stays_on_accounts(DMA before) const;    // a filed one, while it is his or corrects his invoice
    i64 owed() const { return block.is_debit ? 1 : -1; }                // it raises or lowers what is owed
    i64 stored() const { return ledger.purchases ? -owed() : owed(); }  // its amounts and quantities on file
    void post(JournalMap& map, int field, u16 line, i64 amount, const GL& account);
    Invoice credited() const;
    std::vector<Goods> goods_typed() const;
    std::vector<Goods> goods_on_file() const;
    std::vector<Goods> goods_invoiced() const;

private:
    bool lacks_name();
    bool refuses_too_much_credit() const;
    void show_kind();
    void show_invoices();
    DMA pick_invoice(const std::string& begins);
    DMA choose_invoice(const std::string& begins);  // once it is known whose
    DMA find_invoice(const std::string& number);
    bool may_correct(const Invoice& invoice);
    bool has_lines() const;
    void copy_invoice(const Invoice& invoice);
    std::vector<Goods> goods_to_move(const std::vector<Goods>& invoiced) const;
    void store_quantities(const std::vector<Goods>& moved);
    void post_lines(JournalMap& map, const std::vector<Goods>& moved, const std::vector<Goods>& invoiced);
    bool store_paid();  // whether it is settled
    void store_terms(const Invoice& corrected);

    Placing placed_;
    i64 paid_by_others_ = 0;  // receipts and checks; the rest was cash
};

void choose_memo(PWS* pws, memo_static& block, const MemoLedger& ledger);  // credit or debit, when the screen starts

// A new memo from a menu or key, before the screen starts or while it is empty.
template <class Program>
void start_memo(memo_static& block, bool debit)
{
    if (!block.row_count)
        block.is_debit = debit;
    else if (!block.record)
        Program(krt_pws()).become(debit);
}

constexpr char too_many_memo_lines[] = "Invoice can't have more than 500 lines";

}  // namespace trade
#pragma GCC visibility pop
