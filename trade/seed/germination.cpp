#include "germination.h"
#include "../../document/document.h"
#include "rec/lot.h"

namespace seed
{

using namespace document;

// Of the newest test. What a lot doesn't say, its master says for it.
i64 germination_of(u16 dbcur, MMD* lot)
{
    if (!lot) return 0;
    const Record master(rcredf(dbcur, rlget(lot, rec::lot::master, 1), gbl->lotfile[dbcur]));
    const auto newest = [&](int field) {
        const bool is_own = !master || *fdget(lot, field, 0);
        return s8btd(fdget(is_own ? lot : master.get(), field, 1));
    };
    const i64 usual = newest(rec::lot::germination) + newest(rec::lot::hard_seed);
    return usual ? usual : newest(rec::lot::germ_24);
}

GerminationLimits::GerminationLimits(MMD* company_defaults)
{
    for (const auto& [key, limit] : {std::pair{"GERMGREEN", &green_}, {"GERMYELLOW", &gold_}}) {
        uchar value[100];
        if (const i64 wanted = sbtos(get_pref(company_defaults, -1, key, value)))
            *limit = wanted <= 100 ? wanted * 100 : wanted;  // percent
    }
}

std::string GerminationLimits::shown(i64 germination) const
{
    if (!germination) return "";
    const char* const colour = germination >= green_ ? "green" : germination >= gold_ ? "gold" : "red";
    return "{{c=" + std::string(colour) + "}}" + std::to_string(share(germination, 1, 100));
}

}  // namespace seed
