// An invoice or memo that was paid, and is changed or ended after that. "payments" is its relation that lists them.
#pragma once
#include "../document/posted.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

bool has_other_name(const Posted& m);                  // than on file
bool becomes_anothers(const Posted& m, u16 payments);  // and was paid for the one on file
// The payments stay on file, and their money with who had paid or got it, for no document. False: another user holds one.
bool leave_payments(const Posted& m, u16 payments);
bool leave_former_owner(Posted& m, Fate fate, u16 payments);  // the same, where it becomes another's

bool user_changes_paid();  // asks
// Terms that say "cash" now, or no longer, where others have paid: the money would move a second time, or stay on the wrong
// account. Refused; the old ones hold.
bool refuses_terms(bool was_paid_at_once, bool is_paid_at_once, bool has_payments);
// Another name, account or profit center would leave its payments behind. Asked about.
bool refuses_to_leave_payer(const Posted& m, u16 payments, u16 total_account, const GL& owed_on);
bool refuses_mark_of_paid(Posted& m, bool is_paid);  // typed among its flags, while it stays open

// Whether every line of a receipt that names the sales invoice has paid it: the invoice lists it once for each that did,
// whatever the accounts are used for by now.
bool all_lines_paid(MMD* invoice, MMD* receipt);

}  // namespace trade
#pragma GCC visibility pop
