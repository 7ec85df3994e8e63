// A filed receipt on the screen and in lists.
#include "receipts.h"
#include "rec/pi.h"
#include "rec/si.h"

namespace trade::receipts
{

std::string shown_number(const Invoice& invoice)
{
    if (!invoice.purchase) return invoice.number();
    return "{PI:}" + number_of(invoice);
}

static void show_documents(Posted& m)
{
    const Prompts& p = Receipt::started()->pmt;
    MMD* const document = m.block.record;
    for (u16 line = 1; line <= rllin(document, rec::cr::document); ++line) {
        const Invoice paid = read_invoice(m, rlget(document, rec::cr::document, line));
        if (paid.record) set_link(p.p_SI, line, shown_number(paid).c_str(), paid.address());
    }
}

void Receipt::show_own()
{
    const Filed filed{block.record, block.entry};
    if (const u16 day = fixget<u16>(filed.document, rec::cr::reconciled_on)) set(p_.p_RD, stodt2000(day));
    show_documents(*this);
    own_.fixed_cr_amount = 0;
    if (!filed.entry) return;
    show_customer(show_posted_name(*this, filed));
    show_payments(payments(), filed);
    set_line(p_.p_DS, 1, fdget(filed.document, rec::cr::description, 1));
    own_.fixed_cr_amount = keeps_rest();
    put_cents(p_.p_RT, 0, total_of(p_.p_NA), "0");
    put_cents(p_.p_RA, 0, posted_amount(filed, rec::cr::cash_line, 1), "0");
    for (u16 line = 1; line <= fdlin(filed.document, rec::cr::disc_line); ++line) {
        const i16 number = sbtos(fdget(filed.document, rec::cr::disc_line, line));
        if (number <= 0) continue;
        GL account{};
        uchar text[101];
        trnaccount(filed.entry, u16(number), &account, text, 100, nullptr, 0);
        keep_discount_account(line, account);
    }
}

void Receipt::list_row(PickList& list, DMA address, const Filed& filed)
{
    const ListedPayment listed = listed_payment(*this, payments(), filed);
    list.add(address, {listed.date.c_str(), fdget(filed.document, rec::cr::number, 1),
                       fdget(filed.document, rec::cr::customer_check, 1), listed.name.c_str(),
                       fdget(filed.document, rec::cr::description, 1), listed.net.c_str()});
}

}  // namespace trade::receipts
