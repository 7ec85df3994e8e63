// Typing a name, the list to choose from, and the box with its figures.
#include "lookup_fixture.h"
#include "rec/emp.h"

// Checks name entry from typed text to the record found, the text shown, the message, the cursor
// and the rows listed. SetUp files a small set of names whose IDs, search names, words and postal
// codes overlap on purpose, so that one text can fit several of them. The tests then type a text,
// call an entry point such as getar, getnam or showname, and compare what the fixture recorded.
// Adding or renaming a name here can change the row counts expected in the table.
class Names : public Prompt
{
protected:
    void SetUp() override
    {
        Prompt::SetUp();
        smith = name("SMITH", "John Smith", "SMITHJOHN", "93701", rec::name::customer);
        name("SMITHY", "Smithy Tools", "SMITHYTOOL", "93702", 0);
        name("MILL", "Valley Mill", "VALLEYMILL", "95202", rec::name::vendor);
        name("OLD", "Old Company", "OLDCOMPANY", "93709", 0, rec::name::f_inactive);
        name("100", "Hundred Flowers", "200HUNDRED", "90001", rec::name::customer);
        name("A/C", "Cool Air", "COOLAIR", "90003", 0);
        name("DAIRY", "Johnson Brothers", "JOHNSONBROS", "90002", rec::name::vendor);
        name("1001", "Harbor Light Inn", "INNHARBORL", "90004", rec::name::customer);
        name("1003", "Harbor Light Inn Annex", "ANNEXHARBO", "90006", rec::name::customer);
        // Its ID begins with INN, and so does the search name of 1001, INNHARBORL. IDs are tried
        // first, so "inn" gives INNKEEPER.
        name("INNKEEPER", "Dusty Road", "ROADDUSTY", "90007", rec::name::customer);
        name("1002", "Pier 39 Light-house Tours", "TOURSPIER3", "90005", rec::name::customer);
    }
    DMA name(const char* id, const char* full_name, const char* search, const char* code, u16 role, u16 flags = 0)
    {
        // A customer or vendor needs a record of its own to link to; with role 0 no part is filed
        // and no relation is set.
        const DMA part = role == rec::name::customer ? file(rec::ar::file, {{rec::ar::price_level, "A"}})
                         : role == rec::name::vendor ? file(rec::ap::file, {})
                                                     : 0;
        return file(rec::name::file,
                    {{rec::name::id, id},
                     {rec::name::full_name, full_name},
                     {rec::name::search_names, search},
                     {rec::name::city, "Fresno"},
                     {rec::name::state, "CA"},
                     {rec::name::postal_code, code}},
                    [&](MMD* record) {
                        if (role) rlput(record, role, 1, part);
                        // The role is written twice, as relation and as flag, because the entry
                        // checks the relation while the list also reads the flag word in its
                        // index.
                        if (role == rec::name::customer) flags |= rec::name::f_customer;
                        if (role == rec::name::vendor) flags |= rec::name::f_vendor;
                        fixput<u16>(record, rec::name::flags, flags);
                    });
    }
    DMA smith = 0;
};

TEST_F(Names, WhatIsTypedBecomesANameOrTheCursorStays)
{
    // kind decides between getar and getnam, picks names the row to choose, and listed is the
    // number of rows offered. "SMITH|" includes the end of the ID column, which tells SMITH from
    // SMITHY.
    const struct {
        const char *typed, *picks;
        u16 kind;
        const char *shown, *found, *told;
        bool stays;
        size_t listed;
    } cases[] = {
        {"smith", "", 1, "SMITH", "SMITH", "", false, 0},
        {"valley m", "", 0, "MILL", "MILL", "", false, 0},
        {"95202", "", 0, "MILL", "MILL", "", false, 0},
        {"johnson bros", "", 0, "DAIRY", "DAIRY", "", false, 0},  // longer than its key
        {"johnson brothers", "", 0, "DAIRY", "DAIRY", "", false, 0},
        {"johnsonbrook", "DAIRY", 0, "DAIRY", "DAIRY", "", false, 1},
        {"smi", "SMITHY", 0, "SMITHY", "SMITHY", "", false, 2},
        {"smith*", "", 0, "smith*", "", "?Name not found - add it now", true, 2},
        {"smith/c*", "SMITH|", 0, "SMITH", "SMITH", "", false, 2},
        {"a/c", "", 0, "A/C", "A/C", "", false, 0},  // an ID, no customer whose name begins with A
        {"old*", "", 0, "old*", "", "?Name not found - add it now", true, 0},
        {"old/x*", "OLD", 0, "OLD", "OLD", "", false, 1},
        {"annex", "", 1, "1003", "1003", "", false, 0},  // by any word, and by the whole name
        {"harbor", "1001", 1, "1001", "1001", "", false, 2},
        {"Harbor Light Inn", "", 1, "1001", "1001", "", false, 0},
        {"light-house tours", "", 1, "1002", "1002", "", false, 0},
        {"light", "1002", 1, "1002", "1002", "", false, 3},
        {"light*", "1001", 1, "1001", "1001", "", false, 3},
        {"39", "", 1, "39", "", "?Name not found - add it now", true, 1},  // a wrong ID is nobody's
        {"inn", "", 1, "INNKEEPER", "INNKEEPER", "", false, 0},            // the only one whose search name begins so
        {"harborview", "1001", 1, "1001", "1001", "", false, 2},
        {"zz", "", 0, "zz", "", "?Name not found - add it now", true, 0},
        {"mill", "", 1, "MILL", "MILL", "MILL is not a customer", true, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed);
        type(c.typed, c.picks);
        // Cases with a kind go through getar, so that its complaint is tested as well: "mill"
        // returns MILL, yet the cursor stays.
        EXPECT_EQ(number(c.kind ? getar() : getnam(0, 0)), c.found);
        EXPECT_EQ(shown(), c.shown);
        EXPECT_EQ(told, c.told);
        EXPECT_EQ(stays(), c.stays);
        EXPECT_EQ(rows.size(), c.listed);
    }
}

TEST_F(Names, WithoutAListOnlyWhoIsMeantIsFound)
{
    type("mill");
    EXPECT_EQ(number(getnam(LK_NO_LIST, 0)), "MILL");
    // Three letters of MILL would do where a list may open; with LK_NO_LIST the key is not widened
    // and the result is 0.
    type("mil");
    EXPECT_EQ(getnam(LK_NO_LIST, 0), 0u);
}

TEST_F(Names, TheListMarksTheAskedKindAndPutsItFirst)
{
    type("smith/c*");
    getnam(0, 0);
    ASSERT_EQ(rows.size(), 2u);
    // The second column holds the mark. SMITH is a customer and has it, SMITHY has no role and
    // leaves the column empty, but is still listed in the second pass.
    EXPECT_TRUE(rows[0].starts_with("SMITH|{{")) << rows[0];
    EXPECT_TRUE(rows[1].starts_with("SMITHY||")) << rows[1];
}

TEST_F(Names, AMissingNameIsAddedAndTaken)
{
    type("jones");
    try_again = true;
    handed_back = smith;
    // The new name comes back through the same call, and the AR window is expected because a
    // customer was asked for.
    EXPECT_EQ(getar(), smith);
    EXPECT_EQ(opened, "AR");
    EXPECT_FALSE(stays()) << "a name just filed needs no second Enter";
    handed_back = 0;
}

TEST_F(Names, WhoClosesTheWholeWindowOverTheListAddsNobody)
{
    type("smith*");
    // Set before the call, so the list ends without a choice. In the table the same "smith*" leads
    // to the question about adding; here nothing may be told.
    KRT_get_global()->quit = 1;
    EXPECT_EQ(getnam(0, 0), 0u);
    KRT_get_global()->quit = 0;
    EXPECT_EQ(told, "");
}

TEST_F(Names, TheBoxShowsFiguresOnRequest)
{
    type("smith");
    getnam(LK_DETAILS, 1);
    EXPECT_NE(box.find("John Smith"), std::string::npos);
    EXPECT_NE(box.find("Fresno, CA 93701"), std::string::npos);
    EXPECT_NE(box.find("Price code: A"), std::string::npos);
    EXPECT_NE(box.find("[ No current balance ]"), std::string::npos);
    // A text that fits nobody must leave the box empty, without a question and without a list.
    type("(ALL)");
    showname();
    EXPECT_EQ(box, "");
    type("smith");
    showname();
    EXPECT_NE(box.find("John Smith"), std::string::npos);
    EXPECT_EQ(shown(), "smith") << "report selections keep what was typed";
    // Shortened to "valley" this would reach Valley Mill, but showname passes LK_NO_LIST, which
    // rules out shortening.
    type("valleyview");
    showname();
    EXPECT_EQ(box, "") << "the mill is somebody else";
}

// Everybody can ask for this box on the Task line.
TEST_F(Names, OnlyPayrollSeesSocialSecurityNumbers)
{
    const DMA employee = file(rec::emp::file, {{rec::emp::ssn, "555010001"}});
    file(rec::name::file, {{rec::name::id, "ADAMS"}, {rec::name::full_name, "Alice Adams"}},
         [&](MMD* record) { rlput(record, rec::name::employee, 1, employee); });
    type("adams");
    showname_staffbook();
    EXPECT_NE(box.find("555-01-0001"), std::string::npos);
    // Without the right the box still opens with the name; the number alone is left out.
    has_rights = 0;
    type("adams");
    showname_staffbook();
    has_rights = 1;
    EXPECT_NE(box.find("Alice Adams"), std::string::npos);
    // Looking for the last four digits finds the number with or without its dashes.
    EXPECT_EQ(box.find("0001"), std::string::npos);
}
