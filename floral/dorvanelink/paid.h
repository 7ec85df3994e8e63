// Receipts and checks, as far as they stand: both are kept alike.
#pragma once
#include "../../document/document.h"
#include "rec/cd.h"
#include "rec/cr.h"
#include "rec/tj.h"

namespace partners
{

class Paid
{
public:
    Paid(u16 dbcur, DMA at, u16 file)
        : record(rcredf(dbcur, at, file)), entry(record ? rcred(dbcur, rlget(record, rec::cr::journal, 1)) : nullptr)
    {
        static_assert(rec::cr::line == rec::cd::line && rec::cr::disc_line == rec::cd::disc_line &&
                      rec::cr::document == rec::cd::document && rec::cr::cash_line == rec::cd::cash_line &&
                      rec::cr::status == rec::cd::status && rec::cr::f_void == rec::cd::f_void);
    }
    explicit operator bool() const { return entry && !(fixget<u16>(record, rec::cr::status) & rec::cr::f_void); }
    u16 lines() const { return std::max(rllin(record, rec::cr::document), fdlin(record, rec::cr::line)); }
    DMA document(u16 line) const { return rlget(record, rec::cr::document, line); }
    i64 amount(int field, u16 line) const
    {
        const u16 at = place(field, line);
        return at ? s8btd(fdget(entry, rec::tj::amount, at)) : 0;
    }
    DMA account(int field, u16 line) const { return rlget(entry, rec::tj::account, place(field, line)); }

    const Record record, entry;

private:
    u16 place(int field, u16 line) const { return u16(s8btd(fdget(record, field, line))); }
};
inline Paid receipt(u16 dbcur, DMA at) { return {dbcur, at, gbl->crfile[dbcur]}; }
inline Paid check(u16 dbcur, DMA at) { return {dbcur, at, gbl->cdfile[dbcur]}; }

std::string text_of_account(u16 dbcur, u16 company_line);

// Under which is remembered what somebody has got of a step.
inline std::string key_of(DMA to, char step) { return std::to_string(to) + step; }

std::string words_of_sale(const std::string& order, const std::string& invoice);  // invoice: of a standing order
void each_line(u16 dbcur, const std::vector<std::string>& checks,
               const std::function<void(const std::string& words, i64 amount)>& take);  // of those that stand
i64 had(u16 dbcur, const std::vector<std::string>& checks, const std::string& words);   // in lines that begin so
i64 credit_borne(u16 dbcur, const std::string& sale, DMA nursery);  // on its checks, of what customers gave back
// The check by which receipts have paid him the freight of a sale, or of one week, which its invoice tells; empty: none stands.
std::string check_for_freight(u16 dbcur, DMA trucker, const std::string& sale, const std::string& week);

}  // namespace partners
