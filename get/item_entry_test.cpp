// Typing an item, its parts, and the list to choose from.
#include "lookup_fixture.h"

// Drives getinv the way a user at a prompt would: a test types a text, calls enter and compares
// what was found, shown, told and listed. SetUp files items whose numbers share a beginning or
// contain a dot, and parts with and without an owner. enter hands the address members to getinv
// and joins them as item|serial|lot|location, with nothing between the bars where there is no
// record. enter does not reset those members, so the order of calls within a test counts.
class Items : public Prompt
{
protected:
    void SetUp() override
    {
        Prompt::SetUp();
        drill = item("DRILL", "Cordless drill");
        item("HAMMER", "Claw hammer");
        item("HAMSTER", "Toy");
        item("M8", "Bolt");
        item("M8.5", "Thicker bolt");
        item("SAFE", "Safe with a number", rec::inv::f_needs_part);
        item("OLDSAW", "Bow saw", rec::inv::f_dormant);
        s1 = part("S1", rec::aux::f_serial, drill);
        // Flags of 0 make L7 a lot, the kind that is neither serial number nor location. S1 and L7
        // belong to DRILL; EAST and WEST are filed with owner 0, so they can go with other items
        // too, as in M8.5.EAST.
        l7 = part("L7", 0, drill);
        east = part("EAST", rec::aux::f_location, 0);
        west = part("WEST", rec::aux::f_location, 0);
    }
    DMA item(const char* number, const char* description, u16 flags = 0)
    {
        return file(rec::inv::file, {{rec::inv::number, number}, {rec::inv::description, description}},
                    [&](MMD* record) { fixput<u16>(record, rec::inv::flags, flags); });
    }
    DMA part(const char* number, u16 flags, DMA owner)
    {
        return file(rec::aux::file, {{rec::aux::number, number}}, [&](MMD* record) {
            fixput<u16>(record, rec::aux::flags, flags);
            rlput(record, rec::aux::item, 1, owner);
        });
    }
    // Quantities carry four decimals, so 4 pieces go in as 40000. A negative quantity takes stock
    // out and can leave a place below zero.
    void stock(DMA address, DMA location, i64 quantity)
    {
        DMA serial = 0, lot = 0;
        i64 cost = 100;
        quantity *= 10000;
        invmod(0, &address, &serial, &lot, &location, &quantity, nullptr, nullptr, &cost, nullptr, nullptr, 0);
        krt_commit();
    }
    std::string enter(u32 flags = 0, i64 quantity = 0)
    {
        quantity *= 10000;
        const DMA result = getinv(flags, &found, &serial, &lot, &location, &quantity);
        // getinv tells the item twice, as its result and through found. Both must agree, also when
        // nothing was found.
        EXPECT_EQ(result, found);
        return number(result) + "|" + number(serial) + "|" + number(lot) + "|" + number(location);
    }
    DMA drill = 0, s1 = 0, l7 = 0, east = 0, west = 0, found = 0, serial = 0, lot = 0, location = 0;
};

TEST_F(Items, WhatIsTypedBecomesAnItemWithItsParts)
{
    // HAM begins two items, so a row has to be picked, while HAMM fits HAMMER alone. M8.5 is an
    // item itself, so its dot does not split it, but M8.EAST is an item and a place. S1 brings its
    // owner DRILL along; EAST has no owner to bring and is refused alone.
    const struct {
        const char *typed, *picks;
        u32 flags;
        const char *shown, *found, *told;
        bool stays;
    } cases[] = {
        {"hammer", "", 0, "HAMMER", "HAMMER|||", "", false},
        {"hamm", "", 0, "HAMMER", "HAMMER|||", "", false},
        {"ham", "HAMSTER", 0, "HAMSTER", "HAMSTER|||", "", true},
        {"drill . s1", "", 0, "DRILL.S1", "DRILL|S1||", "", false},
        {"drill.east.l7.s1", "", 0, "DRILL.EAST.L7.S1", "DRILL|S1|L7|EAST", "", false},
        {"drill.l7.l7", "", 0, "DRILL.L7", "DRILL||L7|", "", false},
        {".s1", "", 0, "DRILL.S1", "DRILL|S1||", "", false},
        {"m8.5", "", 0, "M8.5", "M8.5|||", "", false},  // items of their own
        {"m8.5.east", "", 0, "M8.5.EAST", "M8.5|||EAST", "", false},
        {"m8.east", "", 0, "M8.EAST", "M8|||EAST", "", false},
        {"hammer.s1", "", 0, "HAMMER", "|||", "Wrong serial record. This serial number\nbelongs to item DRILL", true},
        {".east", "", 0, ".EAST", "|||EAST", "Auxiliary record may not be used alone", true},
        {"safe", "", 0, "SAFE", "|||",
         "This item needs its serial number, lot or location.\rType it behind the item: SAFE.S1, or SAFE.* for a list.",
         true},
        {"safe", "", LK_NO_RULES, "SAFE", "SAFE|||", "", false},
        {"zebra", "", 0, "zebra", "|||", "?Item not found - add it now", true},
        {"zebra", "", LK_SILENT, "ZEBRA", "|||", "", false},
        {"", "", LK_EMPTY_OK, "", "|||", "", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.typed) + " flags " + std::to_string(c.flags));
        type(c.typed, c.picks);
        EXPECT_EQ(enter(c.flags), c.found);
        EXPECT_EQ(shown(), c.shown);
        EXPECT_EQ(told, c.told);
        EXPECT_EQ(stays(), c.stays);
    }
}

TEST_F(Items, TheListShowsDormantItemsOnlyOnRequest)
{
    type("oldsaw");
    pws->G_lastkey = KEY_STAR;
    enter();
    EXPECT_EQ(rows.size(), 0u);
    // The star key alone leaves the dormant item out; the slash behind the text brings it in,
    // marked as dormant. The bit must be clear afterwards, or later lists would show dormant items
    // unasked.
    type("old/");
    pws->G_lastkey = KEY_STAR;
    enter();
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_TRUE(rows[0].starts_with("OLDSAW|[DORMANT] Bow saw")) << rows[0];
    EXPECT_FALSE(pws->G_1control & GC1_SHOW_DORMANT);
}

TEST_F(Items, AScannedPartNumberIsTheItemWhereverItsStockLies)
{
    Record record(rcredl(db, drill));
    fdput(record, rec::inv::codes, 1, "012345678905");
    fdput(record, rec::inv::codes, 2, "CORDLESS-DRILL-18V-BLUE");
    rcwrtd(db, record.release());
    stock(drill, east, 4);
    stock(drill, west, 8);
    type("012345678905");
    EXPECT_EQ(enter(), "DRILL|||");
    EXPECT_EQ(rows.size(), 0u);
    EXPECT_FALSE(stays());
    type("cordless-drill-18v-blue");
    EXPECT_EQ(enter(), "DRILL|||");
    EXPECT_EQ(rows.size(), 0u);
    // Both numbers begin with the same 20 letters, CORDLESS-DRILL-18V-B. A match that far must not
    // pass for the item: it is offered as a row and nothing is found.
    type("cordless-drill-18v-black");  // the same in the letters that keys hold
    EXPECT_EQ(enter(), "|||");
    EXPECT_EQ(rows.size(), 1u);
}

TEST_F(Items, AnotherItemTypedOnALineIsToldToItsCaller)
{
    for (const auto& [typed, another] : {std::pair{"hammer", true}, {"HAMMER", false}, {"drill", true}}) {
        SCOPED_TRACE(typed);
        type(typed);
        enter();
        EXPECT_EQ((pws->G_control & GC_CHANGED) != 0, another);
        // Puts the found item on the line, where the next turn is measured against it: HAMMER
        // after hammer is no change, drill after HAMMER is one.
        rlput(nullptr, pws->G_prompt, 1, found);
    }
}

TEST_F(Items, AStockLineIsChosenWhenOnePlaceDoesNotHoldEnough)
{
    stock(drill, east, 4);
    stock(drill, west, 8);
    type("drill.west");
    EXPECT_EQ(enter(0, 8), "DRILL|||WEST");
    EXPECT_EQ(rows.size(), 0u);
    // 8 less 20 leaves -12 at WEST. A shortage must not open a list as long as no quantity is
    // wanted.
    stock(drill, west, -20);
    type("drill.west");
    pws->G_2control &= ~GC2_FILLED_BY_LIST;
    EXPECT_EQ(enter(), "DRILL|||WEST");
    EXPECT_FALSE(pws->G_2control & GC2_FILLED_BY_LIST) << "a list opened, though no quantity is wanted";
    stock(drill, west, 20);
    // WEST is back at 8 and EAST has 4, so neither covers 10 and both are listed. WEST may still
    // be picked; the shortage is told, but the line is left.
    type("drill", "||WEST");
    EXPECT_EQ(enter(0, 10), "DRILL|||WEST");
    EXPECT_EQ(rows.size(), 2u);
    EXPECT_EQ(told, "Insufficient quantity");
    EXPECT_EQ(shown(), "DRILL.WEST");
    EXPECT_FALSE(stays());
    EXPECT_NE(box.find("{On Hand:}"), std::string::npos);
}
