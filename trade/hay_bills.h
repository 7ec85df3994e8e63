// Purchase invoices of both hay editions: terms and accounts, and what farmers and truckers have got of them.
#pragma once
#include "owed_parts.h"
#include "bills.h"
#include "rec/doc.h"
#include "rec/hay_pi.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct hay_bill_pmt : posted_pmt {
    u16 p_HASH;  // the vendor's address
    u16 p_VI, p_TR, p_TN, p_FC, p_PD, p_FA, p_TT, p_PB;
    u16 p_IN, p_QR, p_DS, p_UP, p_AM, p_AC;  // columns of the lines
};

struct hay_bill_static : posted_static {
    PayableAccounts owed;
    GL line_gl, inventory_gl, freight_gl;  // of the next line; of hay from a stack; of hauling
    term_struct gblterms;
    i64 paid;   // by checks
    DMA whose;  // only his invoices are listed; 0 = all
};

// Their kind, without what each edition keeps in its own places.
inline constexpr Kind hay_purchases = [] {
    Kind own = purchase_bills;
    own.title = "Hay Purchase";
    return own;
}();
LineRun run_over(std::initializer_list<u16> columns);  // those that the screen has

class HayBill : public Posted
{
public:
    HayBill(const Kind& k, PWS* p, u16 db, hay_bill_static& b, hay_bill_pmt& prompts)
        : Posted(k, p, db, b, prompts), bill_(b), columns_(prompts)
    {
    }

    Counter counter() const override { return {"pi", "pi"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void put_defaults() override;
    void show_own() override;
    const char* says_nothing() const override;
    void touches(Touched& t) const override;
    void touches_when_deleted(Touched& t) const override;
    bool leave_others() override;
    bool is_hidden(MMD* bill) const override;
    bool has_effect() const override { return block.record && !is_void(); }
    void comes_back() override;
    bool objects(Fate fate) override;
    void keep_copy() override;
    i32 search_own(const Filed& filed, u16 prompt) override;
    std::vector<DMA> parties_of(const Filed& filed) const override;

    void read_accounts();  // of the company

    void enter_number();
    void enter_vendor_number() { trade::enter_vendor_number(*this, head()); }
    void enter_terms();
    void enter_account();

protected:
    virtual void show_totals() = 0;
    virtual std::vector<DMA> named() const = 0;  // on the screen, whose parts it is about
    virtual void terms_changed() {}

    // A sum that was typed stands, whatever the hay weighs, until somebody types a price. Of hay that nobody had weighed, as
    // of bales that were bought by the piece, there is no other, also on file.
    bool is_sum_agreed(u16 line, i64 pounds) const;
    // What somebody has said that hay costs, now or when it was filed, is no price of the stack it came from.
    bool is_agreed(u16 price, u16 line, i64 of_stack) const;
    // Of its pounds, or of the bales that nobody has weighed, for a sum that is typed without one.
    void take_sign(u16 column, u16 price, u16 bales, u16 line) const;
    bool is_paid_at_once() const { return bill_.gblterms.terms_flags & TERMS_CASH; }
    void take_terms(ctext terms);
    BillHead head() const { return {columns_.p_VI, columns_.p_NM}; }
    void change_terms(const std::string& terms);
    void take_party(MMD* vendor);  // null: he is none, and paid in cash
    // He has got money for this invoice: without him, that would have paid somebody else. Refused.
    bool leaves_paid_names();
    bool lacks_total_account();
    bool is_paid_to(DMA name) const { return paid_.contains(name); }  // by what was on file
    bool settle();  // what each of them had got covers his lines anew, whatever they come to now

    hay_bill_static& bill_;
    hay_bill_pmt& columns_;

private:
    std::map<DMA, i64> paid_by_checks() const;  // to each name, as on file

    std::map<DMA, i64> paid_;  // to each name, by what was on file
};

}  // namespace trade
#pragma GCC visibility pop
