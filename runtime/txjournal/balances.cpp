// Balances stand in no record: they are put in when one is read, and what a program writes there is never read.
#include <unordered_set>
#include "txjournal.h"

// All rows at once: asked for page by page, each page would pass over those before it again.
static std::vector<POSTING> postings_of_job(u16 dbcur, DMA job)
{
    std::vector<POSTING> rows(64);
    for (;;) {
        const u32 got = krt_postings(dbcur, 0, job, 0, rows.data(), u32(rows.size()));
        if (got < rows.size()) {
            rows.resize(got);
            return rows;
        }
        rows.resize(rows.size() * 4);
    }
}

static void fill_purchases(u16 dbcur, MMD* job)
{
    std::vector<DMA> documents;
    std::unordered_set<DMA> known;
    for (const POSTING& row : postings_of_job(dbcur, job->MMD_RCD->RCD_mlDMA))
        if (row.kind == rec::tj::k_purchase && known.insert(row.document).second) documents.push_back(row.document);
    rlput(job, rec::job::purchases, 0, 0);
    while (rllin(job, rec::job::purchases)) rldel(job, rec::job::purchases, 1);
    for (size_t i = 0; i < documents.size(); ++i) rlput(job, rec::job::purchases, u16(i + 1), documents[i]);
}

void txjournal_fill(u16 dbcur, u16 file, MMD* record)
{
    const DMA address = record->MMD_RCD->RCD_mlDMA;
    if (file == rec::job::file) {
        fill_purchases(dbcur, record);
        return;
    }
    const i64 balance = krt_balance(dbcur, address);
    if (file == rec::gl::file) {
        fixput(record, rec::gl::balance, balance);
        fixput(record, rec::gl::balance2, balance);
    } else if (file == rec::ar::file) {
        fixput(record, rec::ar::balance, balance);
    } else if (file == rec::ap::file) {
        fixput(record, rec::ap::balance, balance);
    }
}

uchar* get_batch(void) { return krt_pws()->batch_text; }

void batch(u16)
{
    uchar* text = get_batch();
    if (text[0]) return;
    cpcat(100, text, gbl->G_userID, " ", stodt2000(gbl->G_sys_date), nullptr);
}
