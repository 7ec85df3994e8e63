// Typing an account, and how references to one are shown and kept.
#include "lookup_fixture.h"

class Accounts : public Prompt
{
protected:
    void SetUp() override
    {
        Prompt::SetUp();
        const DMA north = account(".10", "North", rec::gl::f_profit_centre);
        south = account(".20", "South", rec::gl::f_profit_centre);
        account("4000", "Sales");
        account("4010", "Freight charged");
        account("1300", "Stock", rec::gl::f_needs_pc);
        account("6000", "Heading", rec::gl::f_not_postable);
        account("7000", "Old bank", rec::gl::f_dormant);
        file(rec::gl::file, {{rec::gl::number, "5000"}, {rec::gl::description, "Wages"}},
             [&](MMD* record) { rlput(record, rec::gl::allowed_pcs, 1, south); });
        file(rec::job::file, {{rec::job::number, "J77"}, {rec::job::title, "New roof"}});
        file(rec::job::file, {{rec::job::number, "J78"}, {rec::job::title, "New roof on the old barn"}});
        EXPECT_TRUE(north);
    }
    DMA account(const char* number, const char* description, u32 type = 0)
    {
        return file(rec::gl::file, {{rec::gl::number, number}, {rec::gl::description, description}},
                    [&](MMD* record) { fixput<u32>(record, rec::gl::type, type); });
    }
    DMA south = 0;
};

TEST_F(Accounts, WhatIsTypedBecomesAnAccountOrTheCursorStays)
{
    const struct {
        const char *typed, *picks;
        u32 flags;
        const char *shown, *account, *told;
        bool stays, listed;
    } cases[] = {
        {"4000", "", 0, "4000", "4000", "", false, false},
        {" 4000 . 10 + j77", "", 0, "4000.10+J77", "4000", "", false, false},
        {"sales", "", 0, "4000", "4000", "", false, false},
        {"freight charged", "", 0, "4010", "4010", "", false, false},
        {"freight charges", "4010", 0, "4010", "4010", "", false, true},  // alike in the letters of the index
        {"4000+new roof on the old barn", "", 0, "4000+J78", "4000", "", false, false},
        {"4000+new roof on the old barge", "", 0, "4000", "4000", "Job not found", true, true},
        {"40", "4010", 0, "4010", "4010", "", false, true},
        {"4019", "4010", 0, "4010", "4010", "", false, true},
        {"4000.south", "", 0, "4000.20", "4000", "", false, false},
        {"5000.20", "", 0, "5000.20", "5000", "", false, false},
        {"5000.10", "", 0, "5000.10", "", "Profit center may not be used with this account", true, false},
        {"1300", "", 0, "1300", "", "Profit/cost center required", true, false},
        {"1300", "", LK_NO_RULES, "1300", "1300", "", false, false},
        {"6000", "", 0, "6000", "", "This account is non-postable", true, false},
        {"7000", "", 0, "", "", "?Account not found - add it now", true, false},
        {"4000.99", "", 0, "4000", "4000", "?Account not found - add it now", true, true},
        {".10", "", 0, ".10", "", "Profit center may not be used alone", true, false},
        {".10", "", LK_ALONE | LK_EMPTY_OK, ".10", "", "", false, false},
        {"", "", LK_EMPTY_OK, "", "", "", false, false},
        {"", "", 0, "", "", "", true, false},
        {"9", "", LK_SILENT, "9", "", "", false, false},
    };
    pws->gets->pc_mode = 1;  // as copied from a screen that waits for a profit centre to be added
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.typed) + " flags " + std::to_string(c.flags));
        type(c.typed, c.picks);
        GL gl;
        EXPECT_EQ(number(getgl(c.flags, &gl)), c.account);
        EXPECT_EQ(shown(), c.shown);
        EXPECT_EQ(told, c.told);
        EXPECT_EQ(stays(), c.stays);
        EXPECT_EQ((gbl->G_rckav & RES_LISTED) != 0, c.listed);
    }
}

TEST_F(Accounts, TheBoxNamesEveryPart)
{
    type("4000.10+J77");
    GL gl;
    getgl(0, &gl);
    EXPECT_EQ(box, "4000 - Sales\xFE.10 - North\xFEJ77 - New roof");
}

TEST_F(Accounts, ListsShowAccountsOrCentres)
{
    GL gl;
    type("*");
    getgl(0, &gl);
    EXPECT_EQ(rows.size(), 5u) << "neither centres nor dormant accounts";
    EXPECT_TRUE(stays());
    type(".*", ".20");
    getgl(LK_ALONE | LK_EMPTY_OK, &gl);
    EXPECT_EQ(rows.size(), 2u);
    EXPECT_EQ(gl.pc1, south);
    EXPECT_EQ(shown(), ".20");
}

TEST_F(Accounts, AMissingAccountIsAddedAndTaken)
{
    type("8000");
    handed_back = account("8000", "Interest");
    type("8100");
    try_again = true;
    GL gl;
    EXPECT_EQ(getgl(0, &gl), handed_back);
    EXPECT_EQ(opened, "GL");
    EXPECT_EQ(shown(), "8000");
    EXPECT_FALSE(stays());
    handed_back = 0;
}

TEST_F(Accounts, TextsAndRecordsKeepReferences)
{
    GL gl, again;
    uchar shown[40];
    const DMA sales = defaccount("4000.10.20+J77", &gl);
    EXPECT_EQ(number(sales), "4000");
    EXPECT_STREQ(reinterpret_cast<char*>(dspaccount(&gl, shown, sizeof shown)), "4000.10.20+J77");
    EXPECT_STREQ(reinterpret_cast<char*>(dspaccount(&gl, shown, 7)), "4000.1");
    const Record record(rctmp());
    for (u16 flag = 0; flag < 3; ++flag) {
        PutRelGL(flag, record, 10, 2, &gl);
        PutSubrelGL(flag, record, 20, 2, &gl);
        const char* expected[] = {"4000.10.20+J77", "4000.10.20", "4000.10"};
        EXPECT_STREQ(reinterpret_cast<char*>(GetRelGL(flag, record, 10, 2, &again, shown)), expected[flag]);
        EXPECT_STREQ(reinterpret_cast<char*>(GetSubrelGL(flag, record, 20, 2, &again, shown)), expected[flag]);
    }
    rlput(record, 20, 7, 8000000);  // deleted since
    GetSubrelGL(0, record, 20, 2, &again, nullptr);
    EXPECT_EQ(again.gl, 0u);
    gl.pc1 = 0;  // what stands behind a missing centre goes with it
    EXPECT_STREQ(reinterpret_cast<char*>(dspaccount(&gl, shown, sizeof shown)), "4000+J77");
    EXPECT_EQ(gl.pc2, 0u);
    gl = {south, 0, 0, 0, 0, 0};  // a centre in the account's place
    EXPECT_STREQ(reinterpret_cast<char*>(dspaccount(&gl, shown, sizeof shown)), ".20");
    EXPECT_EQ(gl.pc1, south);
}
