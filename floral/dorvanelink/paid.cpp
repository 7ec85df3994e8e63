#include "paid.h"
#include "post.h"
#include "rec/company.h"
#include "rec/one.h"
#include "walk.h"

namespace partners
{

using document::text_in;
using namespace rec;

std::string text_of_account(u16 dbcur, u16 company_line)
{
    const DMA at = rlget(Record(rcone(dbcur, one::company)), company::accounts, company_line);
    return text_in(Record(rcred(dbcur, at)), 1);
}

std::string words_of_sale(const std::string& order, const std::string& invoice)
{
    return order + (invoice.empty() ? "" : " invoice " + invoice) + ", PO: ";
}

void each_line(u16 dbcur, const std::vector<std::string>& checks,
               const std::function<void(const std::string& words, i64 amount)>& take)
{
    for (const std::string& number : checks) {
        const Paid own = check(dbcur, find_text(dbcur, gbl->cdix1[dbcur], number.c_str()));
        for (u16 line = 1; own && line <= fdlin(own.record, cd::description); ++line)
            take(text_in(own.record, cd::description, line), own.amount(cd::line, line));
    }
}

i64 had(u16 dbcur, const std::vector<std::string>& checks, const std::string& words)
{
    i64 sum = 0;
    each_line(dbcur, checks, [&](const std::string& said, i64 amount) { sum += said.starts_with(words) ? amount : 0; });
    return sum;
}

// The check's own words don't tell of which delivery it was: "400 30001".
i64 credit_borne(u16 dbcur, const std::string& sale, DMA nursery)
{
    i64 sum = 0;
    for (const std::string& one : remembered(dbcur, "CREDIT" + sale, key_of(nursery, 'N'))) {
        const size_t blank = one.find(' ');
        if (check(dbcur, find_text(dbcur, gbl->cdix1[dbcur], one.substr(blank + 1).c_str())))
            sum += s8btd(one.substr(0, blank).c_str());
    }
    return sum;
}

std::string check_for_freight(u16 dbcur, DMA trucker, const std::string& sale, const std::string& week)
{
    for (const std::string& number : remembered(dbcur, "FOR" + sale, key_of(trucker, 'F')))
        if (had(dbcur, {number}, words_of_sale(sale, week))) return number;
    return {};
}

}  // namespace partners
