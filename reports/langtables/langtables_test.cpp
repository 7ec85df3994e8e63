// What scripts can name of the runtime, and that they reach nothing which is gone.
#include "../../runtime/record/company_fixture.h"
#include "langtables.h"

struct Names : Company {};

TEST_F(Names, MembersAreFoundThroughTheirStructures)
{
    const struct {
        const char *root, *path;
        u16 kind;
    } cases[] = {
        {"_PWS", "ScreenName", VALUE_TEXT},
        {"_pws", "screenmmd.mmd_rcd.rcd_fl", VALUE_WHOLE},
        {"_GBL", "G_dbapl", VALUE_WHOLE},
        {"invoice", "MMD_RCD.RCD_fl", VALUE_WHOLE},
        {"_PWS", "ScreenNam", VALUE_NONE},
        {"_PWS", "screenMMD.RCD_fl", VALUE_NONE},
        {"_GBL", "ScreenName", VALUE_NONE},
        {"_PWS", "", VALUE_NONE},
    };
    for (const auto& c : cases) EXPECT_EQ(member_kind(c.root, c.path), c.kind) << c.root << "." << c.path;
}

TEST_F(Names, ARecordThatIsGoneHasNoMembers)
{
    constexpr u16 file = 15;
    MMD* record = rcalc(0, file);
    ASSERT_TRUE(record);
    const i64 handle = record->MMD_handle;
    EXPECT_EQ(member_number(handle, "invoice", "MMD_RCD.RCD_fl"), file);
    for (const i64 other : {i64(0), i64(-1), i64(9'999'999)})
        EXPECT_EQ(member_number(other, "invoice", "MMD_RCD.RCD_fl"), 0) << other;
    fremod(record);
    EXPECT_EQ(member_number(handle, "invoice", "MMD_RCD.RCD_fl"), 0);
}

TEST_F(Names, OnlyWholeNamesOfFunctionsAreDeclared)
{
    const std::pair<const char*, bool> cases[] = {
        {"fdget", true}, {"stodt2000", true}, {"fdge", false}, {"screen_", false}, {"", false}};
    for (const auto& [name, is_known] : cases) {
        uchar asked[40];
        cpn(name, asked, 39);
        zel_func_decl(asked);
        EXPECT_STREQ(reinterpret_cast<char*>(asked), is_known ? name : "") << name;
    }
}
