// What receipts have paid for a layaway waits on an account of its own until the goods are handed over.
#pragma once
#include "../document/posted.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// Whether money that a receipt has on this account was put by for the invoice.
bool was_put_by(u16 dbcur, MMD* invoice, MMD* receipt, DMA account, DMA layaway);
// All that receipts have put by for it, with the profit centers and jobs under which it stands.
std::vector<TMS_line> put_by(u16 dbcur, MMD* invoice, DMA layaway);
std::vector<TMS_line> added_lines(JournalMap& map, u16 behind);  // those of a map behind that line
// Money that moves from one account to another for an invoice, in the funds that have sold it.
std::vector<TMS_line> fund_lines(Posted& m, DMA invoice, const TMS_line& from, const GL& to);
void append(MMD* entry, const TMS_line& line);  // to its lines
// The layaway on the screen is given up, or comes back: what receipts have put by for it is the customer's until then, and
// stands in his balance. False: another user holds one of them.
bool move_money_put_by(Posted& m, bool is_given_up);

struct Deposit {  // that was given with a layaway
    DMA name;
    u16 day;
    i64 cents;
    std::vector<TMS_line> money;  // empty = there is none
};
Deposit deposit_on(u16 dbcur, const Filed& layaway, const GL& usual);
// The deposit becomes a receipt of its own, on its own day, once the goods are handed over.
bool file_deposit(Posted& m, MMD* invoice, const Deposit& d, const GL& waits_on);

struct OwnReceipt {  // that nobody has typed
    DMA name;
    u16 day;
    std::string words;  // of its first line, and of every other one behind it
    std::vector<TMS_line> lines, money;
    DMA invoice;                        // that the first line pays, where there is money
    std::vector<TMS_line> shares = {};  // of its funds
};
DMA file_receipt(u16 dbcur, const OwnReceipt& r);  // 0 = it could not be written

}  // namespace trade
#pragma GCC visibility pop
