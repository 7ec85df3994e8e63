// What was agreed with a vendor, and on which account we owe him.
#pragma once
#include <mutex>
#include "party_heads.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct Agreed {  // empty where he has nothing of his own
    std::string terms, ship_via;
    GL expense, payable;
};
Agreed agreed_with(MMD* vendor);
std::string terms_of(const Agreed& agreed, MMD* company);  // else the usual ones
GL usual_expense(const Agreed& agreed, MMD* company);      // of the next line: his, or everybody's

GL expense_of(u16 dbcur, DMA name, MMD* company);          // the same, of whoever bears that name
// What stands there is no more than such a line usually has: another proposal may take its place.
bool is_usual_account(u16 accounts, u16 line, const GL& usual);
// Another vendor is named: lines that say what is usual for the one before follow, but for those of goods and the like,
// which these columns name. What the clerk has typed stays.
void follow_expense(u16 accounts, std::initializer_list<u16> goods, const GL& before, const GL& now);

// What is taken off for money that he had before says nothing of the next lines.
bool takes_off_prepaid(MMD* account, i64 amount);

bool is_on_hold(u16 dbcur, DMA name);  // nothing is to be entered or paid for him
// Who may do so is asked; others are refused. False: he is left alone.
bool deals_despite_hold(MMD* vendor, const std::string& who = "");  // who: where several are dealt with at once

// The vendor of this station's last purchase, whom "+" names once more.
class LastVendor
{
public:
    void keep(MMD* name);
    void repeat(PWS* pws);

private:
    std::mutex lock_;
    std::string id_;
};

// Where the total of a purchase stands, by its terms.
struct PayableAccounts {
    GL payable, alternate, cash;

    void read(MMD* company, const Agreed& agreed = {});  // his own account goes before the company's
    GL& of(const term_struct& terms);
    static bool suits(u16 dbcur, const term_struct& terms, const GL& account);
    // The one just typed for the total doesn't suit these terms: told why, and another one is wanted.
    static bool refuses(Kept& m, const term_struct& terms, const GL& account);
    // What an order says counts as long as its terms are still the same: what is paid at once is not owed besides.
    const GL& of_order(u16 dbcur, const term_struct& terms, const GL& ordered)
    {
        return ordered.gl && suits(dbcur, terms, ordered) ? ordered : of(terms);
    }
};

// ---- What an order says at its head, as it was agreed with its vendor

struct VendorHead {
    u16 ship_to, terms, ship_via, owed_on;  // prompts
};
// Where the vendor delivers for us: one place is filled in, several are offered.
void offer_ship_to(Kept& order, const VendorHead& head, MMD* vendor);
PartyHeads vendor_heads(u16 dbcur, const VendorHead& head, MMD* vendor);
void read_terms(const VendorHead& head, term_struct& terms);  // as they are written everywhere
// On which account its total will be owed. Some have one of their own.
void show_owed(const VendorHead& head, const Agreed& agreed, const term_struct& terms, PayableAccounts& owed);
// In place of what was agreed with the one who stood there before.
Agreed take_vendor(Kept& order, const VendorHead& head, DMA before, MMD* vendor, term_struct& terms,
                   PayableAccounts& owed);

}  // namespace trade
#pragma GCC visibility pop
