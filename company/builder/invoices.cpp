// Invoices and memos go through the programs that file them, so that they carry all that those note.
#include "invoices.h"
#include <map>
#include "clerk.h"
#include "accounting.h"
#include "rec/doc.h"
#include "rec/item_si.h"
#include "rec/tj.h"
#include "source.h"

GBL* gbl = KRT_get_global();

namespace
{

using Amounts = std::map<DMA, i64>;  // by account

Amounts posted_by(u16 dbcur, MMD* invoice)
{
    Amounts posted;
    for (u16 n = 1; n <= rllin(invoice, rec::item_si::journal); ++n) {
        const Record entry(rcred(dbcur, rlget(invoice, rec::item_si::journal, n)));
        for (u16 line = 1; line <= rllin(entry, rec::tj::account); ++line)
            posted[rlget(entry, rec::tj::account, line)] += s8btd(fdget(entry, rec::tj::amount, line));
    }
    std::erase_if(posted, [](const auto& sum) { return !sum.second; });
    return posted;
}

}  // namespace

void file_invoices(u16 dbcur)
{
    gbl->G_dbapl = dbcur;
    cpn("DEMO", gbl->G_userID, 31);
    std::vector<DMA> written;
    for (DMA address = mlfirst(dbcur, rec::item_si::file); address; address = mlget(dbcur, address))
        written.push_back(address);
    if (written.empty()) return;
    Clerk invoices("bloominvoice", "SI"), memos("custnotes", "CUSTNOTES");
    for (const DMA address : written) {
        const Record invoice(rcred(dbcur, address));
        const u16 status = fixget<u16>(invoice, rec::item_si::status);
        if (status & rec::doc::f_void) continue;
        const std::string number = document::text_in(invoice, rec::item_si::number);
        const Amounts wanted = posted_by(dbcur, invoice);
        Clerk& clerk = status & (rec::doc::f_credit_memo | rec::doc::f_debit_memo) ? memos : invoices;
        clerk.show(number);
        clerk.type("DS", 1, clerk.text("DS"), nullptr);
        answers.told.clear();
        clerk.press("file");
        const bool is_filed = !(clerk.workspace()->G_control & GC_STAY);
        if (!is_filed || posted_by(dbcur, Record(rcred(dbcur, address))) != wanted)
            throw refused("invoice " + number + " is not filed as it is written\n" + answers.told);
        Record filed(rcredl(dbcur, address));  // nobody has corrected it
        fixput<u16>(filed, rec::item_si::status, u16(fixget<u16>(filed, rec::item_si::status) & ~rec::doc::f_refiled));
        if (!rcwrtd(dbcur, filed.release())) throw refused("invoice " + number + " cannot be written");
    }
}
