// Indexes follow their records, in every edition.
#include "../record/company_fixture.h"
#include <random>
#include <set>
#include "rec/crop.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/repvar.h"
#include "rec/tj.h"
#include "table.h"

using Entries = std::multiset<std::string>;  // key and address

// Gives an entry as the bytes of its key with its eight address bytes behind them, since ixstep
// leaves both in the caller's buffer. At the end of the index ixstep gives address 0 and this
// becomes an empty string, which stops entries_of.
static std::string next_entry(u16 db, MMD* index, uchar* key, i32 step)
{
    const DMA address = ixstep(db, index, key, step);
    return address ? std::string(reinterpret_cast<char*>(key), index_sig(index) + 8) : std::string();
}

// The key buffer is the cursor: a step starts from what the step before wrote there. A multiset
// keeps doubles, so an entry that was filed twice shows in the comparisons.
static Entries entries_of(u16 db, MMD* index)
{
    Entries all;
    uchar key[64] = {};
    for (std::string entry; !(entry = next_entry(db, index, key, 1)).empty();) all.insert(entry);
    return all;
}

class Editions : public Company, public testing::WithParamInterface<const char*>
{
protected:
    void SetUp() override
    {
        edition = GetParam();
        Company::SetUp();
    }

    i32 any(i32 below) { return i32(random() % u32(below)); }

    // Whatever a program may have left in a record: texts, links and numbers of any kind.
    void scribble(MMD* record)
    {
        // Several of these meet rules of the index table: "0", "1" and "C" are codes that
        // line_done asks for, ",47" begins with the comma that customer_po passes over, and the
        // last is longer than a 20-byte text column even without its spaces.
        static constexpr const char* words[] = {
            "", "A", "b 1", ",47", "1,5", "C", "0", "1", "long words, cut somewhere"};
        for (i32 n = any(25); n; --n) fdput(record, 1 + any(90), u16(1 + any(3)), words[any(std::size(words))]);
        for (i32 n = any(12); n; --n)
            rlput(record, u16(1 + any(36)), u16(1 + any(3)), filed.empty() ? 0 : filed[size_t(any(i32(filed.size())))]);
        // The header at the front stays as it is. Of the fixed bytes behind it about one in three
        // gets a single random bit.
        for (u32 place = sizeof(RCD); place < record->MMD_RCD->RCD_fixsiz; ++place)
            if (!any(3)) record->MMD_buf[place] = uchar(1 << any(8));
    }

    std::mt19937 random{1};
    // Addresses of the records written in this test, also of those deleted since. scribble links
    // to them, so some links lead to a record that is gone.
    std::vector<DMA> filed;
};
INSTANTIATE_TEST_SUITE_P(Each, Editions, testing::Values("STANDARD", "FLORAL", "SEED", "HAY", "BROKERAGE"));

// Entries follow their records through every change, and end with them.
TEST_P(Editions, KeepTheirIndexesTrue)
{
    u16 indexes = 0;
    for (u16 file = 1; file <= 36; ++file) {
        const auto& own = books::indexes_of(books::edition_of(db), file);
        if (own.empty()) continue;
        const size_t before = filed.size();
        for (int n = 0; n < 20; ++n) {
            MMD* record = rcalc(db, file);
            ASSERT_TRUE(record) << file;
            scribble(record);
            filed.push_back(rcwrtd(db, record));
            ASSERT_TRUE(filed.back());
        }
        for (int n = 0; n < 20; ++n) {
            MMD* record = rcredl(db, filed[before + size_t(any(20))]);
            scribble(record);
            ASSERT_TRUE(rcwrtd(db, record));
        }
        std::vector<Entries> kept;
        for (const books::Index* index : own) {
            MMD* handle = ixopen(db, file, index->number);
            kept.push_back(entries_of(db, handle));  // in the thread's write set
            krt_release(handle);
        }
        ASSERT_EQ(krt_commit(), 1);
        for (size_t i = 0; i < own.size(); ++i) {
            SCOPED_TRACE("file " + std::to_string(file) + ", index " + std::to_string(own[i]->number));
            MMD* handle = ixopen(db, file, own[i]->number);
            EXPECT_EQ(entries_of(db, handle), kept[i]);
            reinx(db, file, "", own[i]->number);
            krt_commit();
            EXPECT_EQ(entries_of(db, handle), kept[i]);
            uchar key[64] = {};
            size_t backwards = 0;
            while (ixstep(db, handle, key, -1)) ++backwards;
            EXPECT_EQ(backwards, kept[i].size());
            if (!kept[i].empty()) {
                const std::string first = *kept[i].begin();
                // A key whose significant bytes are zeros throughout is not looked up: the first
                // other byte then lies in the address, at or past index_sig, or the search gives
                // npos.
                if (first.find_first_not_of('\0') < index_sig(handle)) {
                    EXPECT_TRUE(ixexac(db, handle, first.data()));
                }
            }
            krt_release(handle);
            ++indexes;
        }
        for (size_t n = before; n < filed.size(); ++n) rcdel(db, rcredl(db, filed[n]));
        krt_commit();
        for (const books::Index* index : own) {
            MMD* handle = ixopen(db, file, index->number);
            EXPECT_TRUE(entries_of(db, handle).empty()) << file << " " << index->number;
            krt_release(handle);
        }
    }
    // Without this the test would also pass if the table offered an edition next to nothing.
    EXPECT_GT(indexes, 30);
}

// The journal by account is what the ledger says: each entry once an account, by its days, wherever one begins.
TEST_F(Company, PostingsStandByTheirAccounts)
{
    const auto account = [&](DMA at, const char* number) {
        MMD* record = at ? rcredl(db, at) : rcalc(db, rec::gl::file);
        fdput(record, rec::gl::number, 1, number);
        return rcwrtd(db, record);
    };
    const DMA cash = account(0, "1000"), income = account(0, "4000");
    // Puts an entry into the ledger with one row an account, lines numbered from 1. Posting an
    // entry again replaces its rows, and an empty list takes it out of the journal, as with gone
    // below.
    const auto post = [&](DMA entry, u16 day, std::vector<DMA> accounts) {
        if (!entry) entry = rcwrtd(db, rcalc(db, rec::tj::file));
        std::vector<POSTING> rows;
        for (const DMA at : accounts)
            rows.push_back({.account = at, .line = u16(rows.size() + 1), .day = day, .cents = 1});
        krt_post(db, entry, rows.data(), u32(rows.size()));
        return entry;
    };
    const DMA late = post(0, 300, {cash, income, cash}), early = post(0, 299, {income, cash}),
              gone = post(0, 1, {cash});
    post(gone, 1, {});
    ASSERT_EQ(krt_commit(), 1);

    MMD* order = ixopen(db, rec::tj::file, 6);
    ASSERT_TRUE(order);
    const auto walk = [&](const char* from, i32 step) {
        std::vector<DMA> found;
        uchar key[64] = {};
        keytext(from, key, 20);
        // A step of 0 stops at the first entry at or after the key, so a walk from "1001" begins
        // with account 4000.
        for (DMA at = ixstep(db, order, key, *from ? 0 : step); at; at = ixstep(db, order, key, step))
            found.push_back(at);
        return found;
    };
    const std::vector<DMA> all = {early, late, early, late};
    EXPECT_EQ(walk("", 1), all);
    EXPECT_EQ(walk("", -1), std::vector<DMA>(all.rbegin(), all.rend()));
    EXPECT_EQ(walk("1001", 1), (std::vector<DMA>{early, late}));
    uchar key[64] = {};
    keytext("1000", key, 20);
    EXPECT_EQ(ixexac(db, order, key), early);
    ixstep(db, order, key, 0);
    EXPECT_EQ(index_sub(order, key), 2);
    krt_commit();  // the walk has lost its place in the file, and goes on by its key
    EXPECT_EQ(ixstep(db, order, key, 1), late);
    EXPECT_EQ(index_sub(order, key), 1);

    // Day 298 puts late before early, and the new number puts cash behind 4000, without early
    // being posted again.
    post(late, 298, {cash, income});
    account(cash, "9000");
    ASSERT_EQ(krt_commit(), 1);
    EXPECT_EQ(walk("", 1), (std::vector<DMA>{late, early, late, early}));
    EXPECT_EQ(walk("9000", 1), (std::vector<DMA>{late, early}));
    krt_release(order);
}

// A crop is also found by its grower's name. It learns of a new one when it is written again, and forgets the old one.
TEST_F(Company, WordsOfLinkedRecordsChangeWithTheNextWrite)
{
    const std::string seeds = "Z:" + (folder / "SEEDS.APL").string();
    u16 seed = 0;
    ASSERT_TRUE(krt_create_database(seeds.c_str(), "SEED"));
    ASSERT_TRUE(dbopn(seeds.c_str(), &seed));
    MMD* grower = rcalc(seed, rec::name::file);
    fdput(grower, rec::name::search_names, 1, "SMITH");
    MMD* crop = rcalc(seed, rec::crop::file);
    fdput(crop, rec::crop::number, 1, "2026-1");
    rlput(crop, rec::crop::grower, 1, rcwrt(seed, grower));
    const DMA address = rcwrtd(seed, crop);
    krt_commit();
    const auto found = [&](const char* word) {
        uchar key[64] = {};
        keytext(word, key, 20);
        return ixexac(seed, KRT_get_global()->cropix2[seed], key) != 0;
    };
    for (const char* name : {"JONES", "SMITH"}) {
        fdput(grower, rec::name::search_names, 1, name);
        rcwrt(seed, grower);
        krt_commit();
        // The crop's own fields do not change here; writing it again is what makes linked_text
        // read the grower's present name.
        rcwrtd(seed, rcredl(seed, address));
        EXPECT_EQ(krt_commit(), 1) << told;
        EXPECT_EQ(found("SMITH"), !std::strcmp(name, "SMITH")) << name;
        EXPECT_EQ(found("JONES"), !std::strcmp(name, "JONES")) << name;
    }
    // The grower changes once more, but the crop is deleted without a write in between. The entry
    // for SMITH must go although the grower no longer bears that name.
    fdput(grower, rec::name::search_names, 1, "ADAMS");
    rcwrtd(seed, grower);
    rcdel(seed, rcredl(seed, address));
    krt_commit();
    EXPECT_FALSE(found("SMITH"));
    dbcls(&seed);
}

TEST_F(Company, PatternsFindKeys)
{
    const u16 file = dadfil(db, "NAME");
    // Keys lose their spaces and end after 20 characters, so the long name stands as
    // LOSTRIVERDAIRYFARMS2. B* comes before BAKER because the code of the star is below that of
    // the letter A.
    for (const char* id : {"ADAMS", "ALDEN", "BAKER", "BAXTER", "B*", "LOST RIVER DAIRY FARMS 200"}) {
        MMD* name = rcalc(db, file);
        fdput(name, 1, 1, id);
        rcwrtd(db, name);
    }
    const std::pair<const char*, const char*> cases[] = {{"A*", "ADAMS ALDEN "},
                                                         {"?A*ER", "BAKER BAXTER "},
                                                         {"baker", "BAKER "},
                                                         {"BA?ER", "BAKER "},
                                                         {"Z*", ""},
                                                         {"lost river dairy farms 200", "LOSTRIVERDAIRYFARMS2 "},
                                                         {"*", "ADAMS ALDEN B* BAKER BAXTER LOSTRIVERDAIRYFARMS2 "}};
    for (const auto& [pattern, found] : cases) {
        WILD scan{};
        scan.index = KRT_get_global()->nameix1[db];
        std::strcpy(reinterpret_cast<char*>(scan.key), pattern);
        std::string seen;
        while (idxwld(db, &scan)) seen += std::string(reinterpret_cast<char*>(scan.entry)) + " ";
        EXPECT_EQ(seen, found) << pattern;
    }
}

TEST_F(Company, TemporaryIndexesSortBySignedAddresses)
{
#pragma pack(push, 1)
    // The bytes of this structure are the key, 8 + 8 + 2 = 18 of them, with the record's address
    // right behind. Unpacked, position would start at 24 instead of 18.
    struct Key {
        DMA variety, lot;
        u16 line;
        DMA position;
    };
#pragma pack(pop)
    MMD* index = ixtmp(COLUMN_ADDRESS, 8, COLUMN_ADDRESS, 8, COLUMN_WORD, 2, 0);
    ASSERT_TRUE(index);
    EXPECT_EQ(index_sig(index), 18);
    for (const Key& key : {Key{8, 16, 2, 96}, Key{8, 16, 1, 104}, Key{8, 0, 1, 112}, Key{16, 24, 1, 120}})
        ixela(db, index, &key);
    // Address columns are signed, so -1 sorts before lot 0; unsigned it would sort behind the
    // lots.
    Key at{8, DMA(-1), 0, 0};  // before the variety's first
    EXPECT_EQ(ixstep(db, index, &at, 1), 112u);
    at = {8, 15, 0xFFFF, 0};
    EXPECT_EQ(ixstep(db, index, &at, 1), 104u);
    EXPECT_EQ(ixstep(db, index, &at, 1), 96u);
    // at now holds the entry found last, {8, 16, 2, 96}, address and all, and that is the one
    // taken out.
    const Key gone = at;
    ixeld(db, index, &gone);
    at = {8, 16, 0, 0};
    EXPECT_EQ(ixbest(db, index, &at), 104u);
    EXPECT_EQ(ixstep(db, index, &at, 1), 120u);
    EXPECT_EQ(ixstep(db, index, &at, 1), 0u);
    EXPECT_EQ(at.variety, 16u);  // unchanged at the end
    ixdel(index);
}

TEST_F(Company, ReportVariablesAreLookedUpInADatabaseOfTheirOwn)
{
    kavdad(23);
    GBL* gbl = KRT_get_global();
    // fill_indexes puts index 1 of the lookup edition here, though its row in the table names no
    // member.
    ASSERT_TRUE(gbl->db_ix1[23]);
    MMD* variable = rcalc(23, dadfil(23, "REP VARS"));
    ASSERT_TRUE(variable);
    fdput(variable, 1, 1, "TOTAL");
    const DMA address = rcwrtd(23, variable);
    ASSERT_TRUE(address);
    krt_commit();
    EXPECT_EQ(entries_of(23, gbl->db_ix1[23]).size(), 1u);
    kavdad(23);  // there already
    EXPECT_EQ(entries_of(23, gbl->db_ix1[23]).size(), 1u);
    rcdel(23, rcredl(23, address));
    krt_commit();
}
