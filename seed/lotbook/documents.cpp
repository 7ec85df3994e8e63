// The documents on which a lot stands. When it moves to another variety, their lines go along.
#include "lotbook.h"
#include "../../trade/seed/recounting.h"
#include "../../trade/seed/seed_orders.h"
#include "../../trade/seed/shipped_seed.h"
#include "../../trade/seed/sold_seed.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_si.h"
#include "rec/seed_so.h"
#include "rec/variety.h"

using namespace document;

namespace lotbook
{

// Gathers the documents that name one lot under one variety, then works on that set. The
// constructor fills found_ once; touch, move_to and recount all go over it. Lot::touches uses it
// to announce what a filing will change, and Lot::write_own recounts first and moves afterwards,
// while the lines still name the old variety.
struct Columns {  // of a file's lines
    int file;
    u16 variety, lot;
};
// A process stands here twice, since its lines name a lot both going in and coming out. Purchase
// orders are missing because move hands them to seed::move_lot.
static constexpr Columns columns[] = {{rec::seed_so::file, rec::seed_so::variety, rec::seed_so::lot},
                                      {rec::seed_pi::file, rec::seed_pi::variety, rec::seed_pi::lot},
                                      {rec::seed_si::file, rec::seed_si::variety, rec::seed_si::lot},
                                      {rec::seed_gj::file, rec::seed_gj::variety, rec::seed_gj::lot},
                                      {rec::process::file, rec::process::in_variety, rec::process::in_lot},
                                      {rec::process::file, rec::process::out_variety, rec::process::out_lot}};

// Lines may name the variety by one of its other names.
Documents::Documents(u16 dbcur, DMA lot, DMA variety)
    : dbcur_(dbcur), lot_(lot), varieties_(seed::names_of(dbcur, variety))
{
    // The index walks below may meet the same document again; the set keeps it once.
    found_ = seed::documents_with(dbcur, {variety, lot});
    for (const DMA name : varieties_)
        for (MMD* const index : {gbl->poix4[dbcur], gbl->soix4[dbcur]})
            for (Walk lines(dbcur, index, name, lot); const DMA order : lines) found_.insert(order);
    const Record record(rcredf(dbcur, lot, gbl->lotfile[dbcur]));
    // Without a lot on file the null record ends both loops before rllin is asked. Empty links are
    // passed over.
    for (const u16 relation : {rec::lot::committing, rec::lot::history})  // processes that take it
        for (u16 line = 1; record && line <= rllin(record, relation); ++line)
            if (const DMA document = rlget(record, relation, line)) found_.insert(document);
}

void Documents::touch(Touched& t) const
{
    for (const DMA address : found_) {
        t.address(address);
        seed::touch_committed(t, dbcur_, address);
        if (Record(rcredf(dbcur_, address, gbl->pofile[dbcur_]))) seed::touch_draw(t, dbcur_, address);
    }
}

bool Documents::move_to(DMA variety) const
{
    for (const DMA address : found_) {
        Record document;
        // A failed hold ends the whole move, whereas a hold that succeeds without a record only
        // skips that address.
        if (!hold_other(dbcur_, address, document)) return false;
        if (document && !move(document, variety)) return false;
    }
    return true;
}

bool Documents::move(MMD* document, DMA variety) const
{
    const u16 file = document->MMD_RCD->RCD_fl;
    // Taken before any line is changed: the words and lists further down need the variety that
    // each line named until now.
    const Record before = copy_of(document);
    const bool is_sale = file == rec::seed_so::file;
    // The sale leaves the committed list while it still names the old variety, and returns after
    // it is written with the new one.
    if (is_sale && !seed::list_committed(dbcur_, document, false)) return false;
    if (file == rec::seed_po::file) seed::move_lot(document, lot_, variety);
    for (const Columns& of : columns)
        for (u16 line = 1; of.file == file && line <= rllin(document, of.variety); ++line) {
            const DMA named = rlget(document, of.variety, line);
            if (std::find(varieties_.begin(), varieties_.end(), named) == varieties_.end()) continue;
            if (rlget(document, of.lot, line) == lot_) rlput(document, of.variety, line, variety);
        }
    // Zero means that the document is no order, and the loop below doesn't run.
    const u16 ordered = is_sale ? rec::seed_so::variety : file == rec::seed_po::file ? rec::seed_po::variety : u16(0);
    for (u16 line = 1; ordered && line <= rllin(document, ordered); ++line)
        seed::follow_words(dbcur_, document, line, rlget(before, ordered, line));
    if (!rcwrt(dbcur_, document)) return false;
    if (is_sale) return seed::list_committed(dbcur_, document, true);
    if (file == rec::seed_po::file) return seed::list_expected(dbcur_, document, before);
    if (file != rec::process::file) return true;  // that stands where it stood
    return seed::list_promised(dbcur_, before, document, document->MMD_RCD->RCD_mlDMA);
}

bool Documents::recount(MMD* before, MMD* now) const
{
    return seed::recount_moves(dbcur_, found_, {varieties_[0], lot_}, measure_of(dbcur_, before), now);
}

}  // namespace lotbook
