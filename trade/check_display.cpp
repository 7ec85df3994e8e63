// A filed check on the screen and in lists.
#include "checks.h"
#include "rec/ap.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/name.h"

namespace trade::checks
{

namespace
{

void show_item(Posted& m, MMD* document, u16 line)
{
    const u16 prompt_number = Check::started()->pmt.p_IN;
    const DMA item = rlget(document, rec::cd::item, line), serial = rlget(document, rec::cd::serial, line);
    const Record record(rcredf(m.dbcur, item, gbl->invfile[m.dbcur]));
    if (!record) return;
    std::string text = text_in(record, rec::inv::number);
    const Record part(rcredf(m.dbcur, serial, gbl->invauxfile[m.dbcur]));
    if (part) text += "+" + text_in(part, rec::aux::number);
    set_link(prompt_number, line, text.c_str(), item);
    if (part) rlput(nullptr, u16(prompt_number + 1), line, serial);
}

}  // namespace

void take_payee(Posted& m, DMA address)
{
    cashout_static& b = *Check::started();
    const Record payee(rcredf(m.dbcur, address, gbl->namefile[m.dbcur]));
    take_vendor(b, nullptr);
    if (!payee) return;
    set_link(b.pmt.p_NM, 0, fdget(payee, rec::name::id, 1), address);
    const Record vendor(rcredf(m.dbcur, rlget(payee, rec::name::vendor, 0), gbl->apfile[m.dbcur]));
    take_vendor(b, vendor);
    const Record receiver(vendor ? rcredf(m.dbcur, rlget(vendor, rec::ap::remit_to, 0), gbl->namefile[m.dbcur])
                                 : nullptr);
    show_payee(receiver ? receiver : payee);
}

void show_like(Posted& m, const Filed& filed)
{
    const Prompts& p = Check::started()->pmt;
    take_payee(m, rlget(filed.entry, rec::tj::name, 0));
    show_payments(payments(), filed);
    for (u16 line = 1; line <= rllin(filed.document, rec::cd::item); ++line) show_item(m, filed.document, line);
    for (u16 line = 1; on_screen(p.p_DN) && line <= fdlin(filed.document, rec::cd::disc_line); ++line)
        show_posted_account(filed, rec::cd::disc_line, line, p.p_DN, false);
    put_cents(p.p_CA, 0, -posted_amount(filed, rec::cd::cash_line, 1), "0");
    set(p.p_CT, numtowords(decimal(text_of(p.p_CA), 2)));
}

void Check::show_own()
{
    MMD* const document = block.record;
    own_.recurDMA = 0;
    if (const u16 day = fixget<u16>(document, rec::cd::reconciled_on)) set(p_.p_RD, stodt2000(day));
    for (u16 line = 1; line <= rllin(document, rec::cd::document); ++line) {
        const Invoice paid = read_invoice(dbcur, rlget(document, rec::cd::document, line));
        if (paid.record) set_link(p_.p_PI, line, invoice_number(paid).c_str(), paid.address());
    }
    if (block.entry) show_like(*this, {document, block.entry});
}

void Check::list_row(PickList& list, DMA address, const Filed& filed)
{
    const ListedPayment listed = listed_payment(*this, payments(), filed);
    list.add(address, {listed.date.c_str(), fdget(filed.document, rec::cd::number, 1), listed.name.c_str(),
                       fdget(filed.document, rec::cd::description, 1), listed.net.c_str()});
}

}  // namespace trade::checks
