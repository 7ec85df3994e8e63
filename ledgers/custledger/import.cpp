// Customers taken over from another company.
#include "custledger.h"

using namespace document;

namespace
{

// The other company stays open for the length of the import.
class OtherCompany
{
public:
    // The current company is noted before the other one is opened, so that the destructor can go
    // back to it.
    explicit OtherCompany(const std::string& path) : own_(krt_pws()->G_dbapl)
    {
        if (!dbopn(path.c_str(), &number_)) number_ = 0;
    }
    ~OtherCompany()
    {
        // Runs on every way out of the import, early returns included. Zero means that nothing was
        // opened, so there is nothing to close, but the own company is made current in either
        // case.
        if (number_) dbcls(&number_);
        set_thread_dbcur(own_);
    }
    u16 number() const { return number_; }

private:
    u16 own_, number_ = 0;
};

void clear_links(MMD* record)
{
    constexpr u16 last_relation = 40;
    for (u16 relation = 1; relation <= last_relation; ++relation) empty_relation(record, relation);
}

// Links are addresses of the other company and mean nothing here, nor do roles that the name had there.
bool copy_customer(u16 dbcur, MMD* other_name, MMD* other_customer)
{
    Record name(rcalc(dbcur, gbl->namefile[dbcur])), customer(rcalc(dbcur, gbl->arfile[dbcur]));
    if (!name || !customer) return false;
    rccpy(other_name, name);
    rccpy(other_customer, customer);
    // Must stay between the copying and the rlput calls below: those put in links of this company,
    // which the clearing could wipe out again.
    clear_links(name);
    clear_links(customer);
    const u16 kept = rec::name::f_inactive_customer | rec::name::f_inactive;
    // Two inactive marks survive from the other company, and the customer mark is added; the other
    // bits are dropped.
    fixput<u16>(name, rec::name::flags, u16((fixget<u16>(name, rec::name::flags) & kept) | rec::name::f_customer));
    // Only the name and the customer are taken over, without invoices or receipts, so there is
    // nothing here that a balance could rest on.
    fixput<i64>(customer, rec::ar::balance, 0);
    fixput<i64>(customer, rec::ar::spare_amount, 0);
    // The two records point at each other, so the name is written twice: first to get the address
    // that the customer must carry, then again with the link back to the customer.
    const DMA name_address = rcwrt(dbcur, name);
    rlput(customer, rec::ar::name, 1, name_address);
    const DMA address = rcwrtd(dbcur, customer.release());
    rlput(name, rec::name::customer, 1, address);
    // The second writing of the name is tried only when both addresses are there, and the commit
    // only after that. Any failure rolls back both records, so no half customer stays behind.
    const bool is_written = name_address && address && rcwrtd(dbcur, name.release()) && krt_commit();
    if (!is_written) krt_rollback();
    return is_written;
}

bool is_known(u16 dbcur, ctext id) { return find_text(dbcur, gbl->nameix1[dbcur], id) != 0; }

}  // namespace

void ImportCustomers()
{
    const u16 dbcur = krt_pws()->G_dbapl;
    if (!may(customers.right, RIGHT_ADD)) return;
    uchar typed[200] = {};
    query(MSGF_PLACED | MSGF_TYPED | MSGF_BOX,
          "Enter database name including path: ~                                        ", 0, 0, typed,
          sizeof typed - 1, "");
    if (!typed[0]) return;
    const OtherCompany other(reinterpret_cast<char*>(typed));
    if (!other.number() || other.number() == dbcur) return;
    const u16 from = other.number();
    reset_ctrlc();
    uchar key[64] = {};
    DMA last = 0;
    u32 taken_over = 0;
    while (const DMA address = ixstep(from, gbl->arix1[from], key, 1)) {
        if (ctrlc()) break;
        // The same address twice in a row is one customer met again under a further key.
        if (index_sub(gbl->arix1[from], key) > 1 || address == last) continue;
        last = address;
        const Record customer(rcredf(from, address, gbl->arfile[from]));
        const Record name(rcredf(from, customer ? rlget(customer, rec::ar::name, 0) : 0, gbl->namefile[from]));
        // Held to the end of this pass, so that the look for the id and the writing of the new
        // name form one step for other clerks.
        const NumberingLock names(dbcur, gbl->namefile[dbcur]);  // another clerk may be adding one
        if (!name || is_known(dbcur, fdget(name, rec::name::id, 1))) continue;
        errmsg(MSGF_PLACED | MSGF_BOX, fdget(name, rec::name::id, 1));
        // Customers copied before the failure stay, as each was committed on its own, and the
        // closing message counts them.
        if (!copy_customer(dbcur, name, customer)) break;
        ++taken_over;
    }
    unhelp();
    message(MSGF_TIMED, ("Customers taken over: " + std::to_string(taken_over)).c_str());
}
