// What a document says at its head as the record of whoever it is about has it: where goods go and how, who has sold them.
#pragma once
#include "../document/kept.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct PartyHead {
    u16 prompt;
    std::string text;
    DMA link = 0;
};
using PartyHeads = std::vector<PartyHead>;

PartyHead head_name(u16 dbcur, u16 prompt, MMD* party, u16 relation);  // null: he is none
Record partner_of(u16 dbcur, DMA name, u16 role);                      // the customer or vendor of that name
DMA usual_place(u16 dbcur, DMA customer);                              // of what he orders without naming one; 0: none

// Whoever is typed once more, also after a slip, is who he was: what his document says at its head stays, whether somebody
// has typed it or his order had agreed on it.
bool is_agreed_with(const Kept& m);
void agree_with(const Kept& m);
// his: terms, as his record has them now. Where a new document has those that it had before, it is false once more: he is
// taken anew, with all that was typed.
bool is_agreed_with(const Kept& m, u16 terms, const std::string& his);
void agree_with(const Kept& m, u16 terms, const std::string& his, const PartyHeads& heads = {});
// What else a new document has from his record is as that says now.
void follow_record(const Kept& m, const PartyHeads& now);

// Another one is named. What was typed or agreed otherwise stays, also on file; the rest never was the new one's.
void take_heads(const Kept& m, const PartyHeads& before, const PartyHeads& now);
void forget_apart(u16 column);  // on file it may have been an order's

// Another order is named, or another quote: what the one before had said goes with it. What was typed stays, and on file all
// but what it says.
void forget_heads(const Kept& m, const PartyHeads& usual, const PartyHeads& said = {});
// Of what the wrong contract, crop or field had said, too, only that goes which stands there still.
void leave_heads(const Kept& m, const PartyHeads& said);

// What is put by, or paid at once because the clerk has said so, stays that, whoever it is about. All that he has said
// stays unless it was about somebody else. Empty: on his terms.
std::string settled_on(const Kept& m, u16 terms);
// The same for whichever order it is on, unless the one before had said so. Terms that the clerk has read off a vendor's
// bill stay, too: its discount would be lost.
bool is_settled_beside(const Kept& m, u16 terms, DMA former_order);
// Where only the same order, or whose it is, is named once more, what was typed since then, or filed, stays.
bool stays_beside(const Kept& m, MMD* order, DMA former_order, u16 prompt);

// Typed since the screen was empty, and not emptied again.
bool is_said(const Kept& m, u16 prompt);

// False: nobody has typed any. Those that were meant to say a day, and say none, are told: "NETT 30" is due at once.
bool enters_terms(Kept& m, u16 prompt);

// When an invoice is due by its terms, from that day on, as long as nobody has typed another day.
void show_due(const Kept& m, u16 due, const term_struct& terms, u16 invoiced);
// On file stands another day than the terms say: it was agreed, and stays when only the invoice's own is corrected.
bool is_due_as_agreed(const Kept& m, u16 due, const term_struct& terms, u16 invoiced);

// Where goods go to is left empty when it is a place of the customer who was named by mistake, also when it was typed.
void leave_places(const Kept& m, u16 ship_to, MMD* now);

// An address for this once is that of whoever it was typed for.
void leave_address(const Kept& m, u16 address);

// What comes back had counted for whoever sold it, and not for the one who usually sells to this customer.
void name_seller(const Kept& m, u16 salesman, MMD* sale);

struct CustomerHead {  // prompts
    u16 ship_via, ship_to, salesman;
    u16 their_order = 0;  // under his number: nobody else's
};
PartyHeads customer_heads(u16 dbcur, const CustomerHead& head, MMD* customer, MMD* company = nullptr);

PartyHead head_of_user(u16 dbcur, u16 salesman);  // who types it has sold it; empty: he is no employee
// A salesman who sees his own sales only would never see again what he has agreed on with whom nobody else serves.
PartyHeads agreed_heads(const Kept& m, const CustomerHead& head, MMD* customer);

struct OrderHead : CustomerHead {
    u16 terms, receivable;
};
// What was agreed with the customer becomes the order's or quote's, in place of what was agreed with the one before.
// usual: the account of those who have none of their own.
void take_order_customer(const Kept& m, const OrderHead& head, const GL& usual, MMD* customer);

}  // namespace trade
#pragma GCC visibility pop
