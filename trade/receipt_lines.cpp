// Typing the lines of a receipt: their amounts, and the invoices that they pay.
#include "receipts.h"
#include "../document/proposals.h"
#include "rec/doc.h"
#include "rec/name.h"
#include "rec/si.h"

namespace trade::receipts
{

// ---- Amounts

void Receipt::did_it_change()
{
    if (begin_change(*this) && copy_line(*this, payments())) balance();
}

// What came pays more of its invoice with a discount beside it.
void Receipt::pay_with_discount(u16 line)
{
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
    const i64 came = cents_at(p_.p_NA, line), rest = hundred_percent - cents_at(p_.p_DP, line);
    if (!invoice || came <= 0 || rest <= 0) return;
    const i64 all = shown_for(*this, open_amount(*this, payments(), invoice) + worth_of(p_.p_AM, line));
    const i64 paid = pws->G_prompt == p_.p_DA ? came + cents_at(p_.p_DA, line) : share(came, hundred_percent, rest);
    put_cents(p_.p_AM, line, std::min(paid, all));
    keep_worth(*this, p_.p_AM, line);
}

// Another invoice, another discount or one line less change nothing about the money that a filed receipt says has come:
// what they leave of it becomes a rest. Only an amount that is corrected changes that.
void Receipt::correct_filed(u16 line, const std::function<void()>& change)
{
    const bool stays = block.record && !own_.fixed_cr_amount && cents_at(p_.p_NA, line);
    if (stays) own_.fixed_cr_amount = 1;
    change();
    if (stays) own_.fixed_cr_amount = keeps_rest();
}

void Receipt::enter_amount()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line(line);
    if (change_refused(*this)) return;
    if (column == p_.p_RA) return enter_received();
    if (refuse_line(*this, payments(), line)) return;
    take_sign(*this, payments(), line, column);
    if (column != p_.p_DP && column != p_.p_DA) return enter_money(column, line);
    correct_filed(line, [&] {
        if (own_.fixed_cr_amount && !was_typed(p_.p_AM, line)) pay_with_discount(line);
        enter_money(column, line);
    });
}

void Receipt::enter_received()
{
    own_.fixed_cr_amount = !is_blank(text_of(p_.p_RA));  // emptied, it follows from the lines again
    if (!own_.fixed_cr_amount && is_unapplied(1)) remove_line(p_.lines(), 1);
    keep_worth(*this, p_.p_RA, 0);
    balance();
}

// The other amounts of the line follow from the one that was typed.
void Receipt::enter_money(u16 column, u16 line)
{
    LineMoney money(*this, payments(), line, 0);
    const bool is_left = own_.fixed_cr_amount && is_unapplied(line);  // its net follows from the others
    if (column == p_.p_DP)
        take_percent(line);
    else if (column == p_.p_DA)
        money.from_discount();
    else if (column != p_.p_NA)
        money.from_amount();
    else if (!is_left)
        money.from_net();
    if (cents_at(p_.p_AM, line))
        take_account(line);
    else
        note_gone(p_.p_AM, line);  // or it would get back what it leaves
    const bool is_deposit = line == 1 && !rlget(nullptr, p_.p_SI, 1) && !is_unapplied(1);
    if (block.record && is_deposit && !block.typed_on.test(p_.p_RA)) receive_all();  // on file it is what came
    balance();
}

// ---- Invoices

namespace
{

std::string number_in_list(const Invoice& invoice)
{
    if (!invoice.purchase) return invoice.number();
    const char* mark = invoice.flags() & rec::doc::f_credit_memo  ? "{APCR:}"
                       : invoice.flags() & rec::doc::f_debit_memo ? "{APDR:}"
                                                                  : "{PI:}";
    return mark + invoice.number();
}

std::string description_in_list(const Invoice& invoice)
{
    return (invoice.is_layaway() ? "(LAYAWAY)-" : "") + invoice.description();
}

void take_customer(Posted& m, MMD* name)
{
    bring_name(m.pmt.p_NM, 0, name, rec::name::customer);
    show_customer(name);
    m.block.bad_name = 0;
}

void tell_owner(MMD* name)
{
    message(
        MSGF_TIMED,
        ("Invoice belongs to " + text_in(name, rec::name::id) + " - " + text_in(name, rec::name::full_name)).c_str());
}

// Nothing of a cash sale was ever owed, and nothing can be again.
constexpr char cash_sale[] =
    "This is a CASH invoice\rDid its check come back? Type that with a minus, without an invoice, from a customer on "
    "file: "
    "he owes it then.";

// Whoever is on the receipt. Empty: it can be paid.
std::string why_not_paid(u16 dbcur, const Invoice& invoice)
{
    if (!invoice) return "Invoice not found";
    if (invoice.is_void()) return "Invoice is voided";
    if (!Record(rcredf(dbcur, invoice.name(), gbl->namefile[dbcur]))) return "Invoice does not belong to customer";
    return invoice.total_line() ? "" : cash_sale;
}

bool may_be_paid(Receipt& m, const Invoice& invoice)
{
    if (const std::string reason = why_not_paid(m.dbcur, invoice); !reason.empty()) {
        message(invoice.is_void() ? MSGF_NOTE : MSGF_TIMED, reason.c_str());
        return false;
    }
    const DMA owner = invoice.name(), customer = rlget(nullptr, m.pmt.p_NM, 0);
    const Record name(rcredf(m.dbcur, owner, gbl->namefile[m.dbcur]));
    if (!customer)
        take_customer(m, name);
    else if (customer != owner)
        tell_owner(name);
    return customer == owner || !customer || m.pays_for_others();
}

}  // namespace

Invoice Receipt::invoice_numbered(const std::string& number, u16)
{
    DMA found = find_text(dbcur, gbl->siix1[dbcur], number.c_str());
    const DMA customer = rlget(nullptr, pmt.p_NM, 0);
    if (!found && customer) found = bill_numbered(dbcur, number.c_str(), customer);  // a customer who is a vendor too
    return read_invoice(*this, found);
}

bool Receipt::place_alone(const Invoice& invoice, u16 line, bool)
{
    if (!may_be_paid(*this, invoice)) return false;
    const DMA before = rlget(nullptr, p_.p_SI, line);
    if (before != invoice.address() || !is_money_said(line)) {
        const bool is_another = before && before != invoice.address();
        if (is_another) drop_companions(payments(), line);
        if (is_another || !was_typed(p_.p_DS, line)) set_line(p_.p_DS, line, invoice.description().c_str());
        put_account(p_.p_IA, line, GL{});
        trade::give_account(payments(), line, invoice, own_.glar);
        pay_named(invoice, line);
    }
    set_link(p_.p_SI, line, number_of(invoice).c_str(), invoice.address());
    placed(invoice, line);
    return true;
}

u16 Receipt::place(const Invoice& invoice, u16 line, bool)
{
    if (!place_alone(invoice, line)) return 0;
    const u16 last = place_memos(invoice, line);
    if (line == 1 || !drop_balance()) return last;  // what he owes includes this invoice
    move_cursor(-1);
    return u16(last - 1);
}

OpenDocuments Receipt::open_documents() const
{
    return {.kind = TJ_SALES,
            .other_kind = lists_bills() ? u16(TJ_PURCHASE) : u16(0),
            .memos_first = !document_slots(dbcur, rec::si::file).line_paid,
            .number = number_in_list,
            .number_on_line = number_of,
            .description = description_in_list,
            .date = [](const Invoice& invoice) { return invoice.date(); },
            .date_heading = "Date",
            .balance_mask = "##,###,###,###^##"};
}

std::string Receipt::why_refused(u16 line)
{
    const std::string reason = why_not_paid(dbcur, invoice_numbered(text_in(nullptr, p_.p_SI, line), line));
    return reason.empty() ? "Invoice does not belong to customer" : reason;
}

void Receipt::enter_invoice()
{
    if (block.record && change_refused(*this)) return;
    correct_filed(pws->G_fldlin, [this] { PayingDocument::enter_invoice(); });
}

void Receipt::drop_line(u16 line)
{
    if (!begin_change(*this)) return;
    correct_filed(line, [&] {
        const bool was_rest = is_unapplied(line);
        for (const u16 column : {p_.p_AM, p_.p_NA, p_.p_DS}) set_line(column, line, "");
        set_link(p_.p_SI, line, "", 0);
        if (was_rest && !keeps_rest()) own_.fixed_cr_amount = 0;  // only without that has less come
        balance();
    });
}

u16 Receipt::take_number(const std::string& number, u16 line)
{
    const Invoice invoice = invoice_numbered(number, line);
    if (!invoice) message(MSGF_TIMED, "Invoice not found");
    return invoice ? place(invoice, line, false) : u16(0);
}

// Without an invoice the first line takes what the customer owes.
void Receipt::pay_on_account(u16 line)
{
    if (rlget(nullptr, p_.p_SI, line)) rlput(nullptr, p_.p_SI, line, 0);
    if (!goes_on(pws) || own_.fixed_cr_amount || line != 1 || cents_at(p_.p_AM, 1)) return;
    own_.custbal = owed_by(*this, rlget(nullptr, p_.p_NM, 0));  // he may have paid since he was typed
    if (!own_.custbal || pays_documents(payments()) || !begin_change(*this)) return;  // that includes those invoices
    put_worth(*this, p_.p_AM, 1, own_.custbal);
    note_proposed(p_.p_AM, 1);
    const GL usual = own_.Rglcustgross;
    if (is_for_customers(*this, usual.gl)) set_account(p_.p_IA, 1, where_owed(*this, payments(), usual));
    take_account(1);
    LineMoney(*this, payments(), 1, 0).from_amount();
    balance();
}

// The customer may be corrected when his invoices are on the lines already.
void tell_invoice_of_another(Posted& m, DMA customer)
{
    for (u16 line = 1; line <= rllin(nullptr, Receipt::started()->pmt.p_SI); ++line) {
        const Invoice invoice = read_invoice(m, rlget(nullptr, Receipt::started()->pmt.p_SI, line));
        if (!invoice || invoice.name() == customer) continue;
        const Record owner(rcredf(m.dbcur, invoice.name(), gbl->namefile[m.dbcur]));
        if (owner) return tell_owner(owner);
    }
}

}  // namespace trade::receipts
