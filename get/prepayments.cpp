// Money that a customer paid in advance and that is not applied yet, looked for while the clerk goes on typing.
#include "lookup.h"
#include "walk.h"
#include "rec/cr.h"
#include "rec/gl.h"
#include "rec/tj.h"

namespace
{

// Gathers the numbers of a customer's receipts that still hold an unapplied prepayment and tells
// them in one message. FindPrepayReceipts packs the data base and the customer into a Task for a
// thread of its own; search walks the customer's receipt entries there and stays silent when it
// finds none.
struct Task {
    u16 dbcur;
    DMA customer;
};

bool is_open_prepayment(u16 dbcur, MMD* receipt, MMD* entry, u16 line)
{
    // The receipt's line holds the number of the entry's line it was posted to, so 0 or less means
    // no posting. A document linked to the same line means that the money is applied.
    const i32 posting = sbtol(fdget(receipt, rec::cr::line, line));
    if (posting <= 0 || rlget(receipt, rec::cr::document, line)) return false;
    const Record account(rcredf(dbcur, rlget(entry, rec::tj::account, u16(posting)), gbl->glfile[dbcur]));
    return account && fixget<u32>(account, rec::gl::type) & rec::gl::f_prepayment;
}

std::string receipts_with_prepayments(u16 dbcur, DMA customer)
{
    std::string numbers;
    for (Walk receipts(dbcur, gbl->tjix3[dbcur], u16(rec::tj::k_receipt), customer); const DMA address : receipts) {
        const Record entry(rcred(dbcur, address));
        if (!entry || fixget<u16>(entry, rec::tj::flags) & (rec::tj::f_void | rec::tj::f_second)) continue;
        const Record receipt(rcred(dbcur, rlget(entry, rec::tj::document, 0)));
        if (!receipt || fixget<u16>(receipt, rec::cr::status) & rec::cr::f_no_prepayment) continue;
        for (u16 line = 1; line <= fdlin(receipt, rec::cr::line); ++line)
            if (is_open_prepayment(dbcur, receipt, entry, line))
                numbers +=
                    (numbers.empty() ? "" : ", ") + std::string(ctext(fdget(receipt, rec::cr::number, 1)).line());
    }
    return numbers.substr(0, 99);
}

void search(void* argument)
{
    const std::unique_ptr<Task> task(static_cast<Task*>(argument));
    const std::string numbers = receipts_with_prepayments(task->dbcur, task->customer);
    if (!numbers.empty()) message(MSGF_NOTE | MSGF_LOG, ("Customer has prepayments on receipt(s) " + numbers).c_str());
}

}  // namespace

void FindPrepayReceipts(PWS* pws, DMA customer)
{
    auto* task = new Task{pws->G_dbapl, customer};
    // Once the thread runs, search owns the task and frees it; only a failed start leaves that to
    // this function.
    if (!krt_thread(3110, pws, search, task)) delete task;
}
