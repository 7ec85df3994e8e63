#include "company_fixture.h"
#include "rec/ar.h"
#include "rec/name.h"
#include "rec/tj.h"

static DMA file_name(u16 db, const char* id, const char* search = "")
{
    MMD* name = rcalc(db, rec::name::file);
    fdput(name, rec::name::id, 1, id);
    fdput(name, rec::name::search_names, 0, search);
    return rcwrtd(db, name);
}

TEST_F(Company, KeepsWhatWasFiled)
{
    const DMA address = file_name(db, "SMITH", "john\xFFsmith");
    ASSERT_TRUE(address);
    EXPECT_EQ(krt_commit(), 1);
    close();
    open();
    MMD* name = rcred(db, address);
    ASSERT_TRUE(name);
    EXPECT_EQ(text(name, rec::name::id), "SMITH");
    EXPECT_EQ(text(name, rec::name::search_names, 2), "smith");
    EXPECT_EQ(name->MMD_RCD->RCD_fl, rec::name::file);
    EXPECT_EQ(name->MMD_RCD->RCD_mlDMA, address);
    krt_release(name);
    EXPECT_EQ(rcredf(db, address, rec::ar::file), nullptr);
    EXPECT_EQ(rcred(db, address + 8), nullptr);
}

TEST_F(Company, FindsNamesByKey)
{
    GBL* gbl = KRT_get_global();
    file_name(db, "smith 2",
              "al\xFF"
              "bob");
    file_name(db, "ADAMS");
    const DMA jones = file_name(db, "Jones", "bob");
    for (bool committed : {false, true}) {
        if (committed) krt_commit();
        uchar key[64] = "adams";
        EXPECT_TRUE(ixexac(db, gbl->nameix1[db], key));
        EXPECT_EQ(ixexac(db, gbl->nameix1[db], "ADAM\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"), 0u);
        std::string order;
        std::memset(key, 0, sizeof key);
        while (const DMA address = ixstep(db, gbl->nameix1[db], key, 1)) {
            Record name(rcred(db, address));
            order += text(name, rec::name::id) + ",";
        }
        EXPECT_EQ(order, "ADAMS,Jones,smith 2,");
        std::memset(key, 0, sizeof key);
        order.clear();
        while (ixstep(db, gbl->nameix1[db], key, -1)) order += std::string(reinterpret_cast<char*>(key)) + ",";
        EXPECT_EQ(order, "SMITH2,JONES,ADAMS,");
        std::memset(key, 0, sizeof key);
        std::memcpy(key, "b", 1);
        EXPECT_TRUE(ixbest(db, gbl->nameix2[db], key));
        EXPECT_STREQ(reinterpret_cast<char*>(key), "BOB");
        EXPECT_FALSE(gbl->G_rckav & RES_EXACT);
        EXPECT_EQ(index_sub(gbl->nameix2[db], key), 1);
    }
    MMD* name = rcredl(db, jones);
    fdput(name, rec::name::id, 1, "ZELLER");
    rcwrtd(db, name);
    uchar key[64] = "JONES";
    EXPECT_EQ(ixexac(db, gbl->nameix1[db], key), 0u);
    std::memcpy(key, "ZELLER", 7);
    EXPECT_EQ(ixexac(db, gbl->nameix1[db], key), jones);
}
