// Typing seed: varieties, their lots, land and weeds, and the lists to choose from.
#include "accounting.h"
#include "lookup_fixture.h"
#include "seed.h"
#include "seedfind.h"
#include "numbered.h"
#include "rec/crop.h"
#include "rec/land.h"
#include "rec/lot.h"
#include "rec/variety.h"
#include "rec/weed.h"

class SeedEntry : public Prompt
{
protected:
    SeedEntry() { edition = "SEED"; }
    void SetUp() override
    {
        Prompt::SetUp();
        if (!pws->Seedfind) pws->Seedfind = static_cast<SeedfindStatic*>(std::calloc(1, sizeof(SeedfindStatic)));
        vernal = variety("1001", "ALFALFA", "VERNAL");
        ranger = variety("1002", "ALFALFA", "RANGER");
        oats = variety("OATS", "GRAIN", "");
        bags = variety("BAG", "SUPPLIES", "POLY");
        other = variety("HOUSE", "CLOVER", "HOUSE BRAND");
        change(other, [this](MMD* record) { rlput(record, rec::variety::master, 1, oats); });
        a1 = lot(vernal, "A1", "");
        old = lot(vernal, "A0", "DRM");
        b1 = lot(oats, "B1", "");
        same = lot(ranger, "B1", "RJT");
    }
    DMA variety(const char* number, const char* kind, const char* name)
    {
        return file(rec::variety::file,
                    {{rec::variety::number, number}, {rec::variety::kind, kind}, {rec::variety::name, name}});
    }
    DMA lot(DMA of, const char* number, const char* codes)
    {
        return file(rec::lot::file, {{rec::lot::number, number}, {rec::lot::codes, codes}},
                    [of](MMD* record) { rlput(record, rec::lot::variety, 1, of); });
    }
    void change(DMA address, const std::function<void(MMD*)>& how)
    {
        MMD* record = rcredl(db, address);
        how(record);
        rcwrtd(db, record);
    }
    std::string enter(u32 flags = 0, DMA given = 0)
    {
        found_variety = given;
        found_lot = 0;
        const DMA result = getvarietybook(flags | LK_NO_BOX, &found_variety, &found_lot, unit, 0, 0, package);
        EXPECT_EQ(result, found_variety);
        return number(found_variety) + "|" + number(found_lot);
    }
    DMA vernal = 0, ranger = 0, oats = 0, bags = 0, other = 0, a1 = 0, old = 0, b1 = 0, same = 0;
    DMA found_variety = 0, found_lot = 0;
    uchar package[100];
    const char* unit = "L";
};

TEST_F(SeedEntry, WhatIsTypedBecomesAVarietyAndItsLot)
{
    const struct {
        const char *typed, *picks;
        u32 flags;
        const char *shown, *found, *told;
        bool stays;
    } cases[] = {
        {"1001.a1", "", 0, "1001.A1", "1001|A1", "", false},
        {"1001", "", 0, "1001", "1001|", "", false},
        {"1001", "1001|ALFALFA, VERNAL|A1", LK_LOT_WARNINGS, "1001.A1", "1001|A1", "", false},  // of which lot?
        {"1001", "", LK_LOT_WARNINGS, "1001", "1001|", "", false},
        {"alf", "1001|ALFALFA, VERNAL|A1", 0, "1001.A1", "1001|A1", "", false},
        {"alf", "", 0, "alf", "|", "", true},
        {"poly", "", 0, "BAG", "BAG|", "", false},
        {".a1", "", 0, "1001.A1", "1001|A1", "", false},
        {".b1", "1002", 0, "1002.B1", "1002|B1", "", false},  // two have that number
        {"house.b1", "", 0, "HOUSE.B1", "HOUSE|B1", "", false},
        {"1001.", "1001|ALFALFA, VERNAL|A1", 0, "1001.A1", "1001|A1", "", false},
        {"1001.zz", "", 0, "1001.zz", "|", "?Lot not found - add it now", true},
        {"zebra", "", 0, "zebra", "|", "?Variety not found - add it now", true},
        {"zebra", "", LK_SILENT, "zebra", "|", "", false},
        {"", "", LK_EMPTY_OK, "", "|", "", false},
        {"", "", 0, "", "|", "", true},
        {"1002.b1", "", LK_LOT_WARNINGS, "1002.B1", "1002|B1", "Lot B1 is rejected.", false},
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

TEST_F(SeedEntry, LotsOfOneVarietyAlone)
{
    type("a1");
    EXPECT_EQ(enter(LK_THIS_ONLY | LK_ALONE, vernal), "1001|A1");
    EXPECT_EQ(shown(), ".A1");
    type(".b1");
    EXPECT_EQ(enter(LK_THIS_ONLY | LK_ALONE | LK_EMPTY_OK, vernal), "|");
    type("*", "");
    enter(LK_ALONE, vernal);
    EXPECT_EQ(rows.size(), 1u) << "dormant ones are listed only when they are asked for";
    type("/*", "");
    enter(LK_ALONE, vernal);
    EXPECT_EQ(rows.size(), 2u);
}

TEST_F(SeedEntry, ListsShowWhatThereIsInTheWantedUnit)
{
    change(a1, [this](MMD* record) {
        fdput(record, rec::lot::package, 1, "50LB");
        put_on_hand(db, record, 20000000);
        fdput(record, rec::lot::sub_package, 1, "50LB:EAST");
        fdput(record, rec::lot::sub_quantity, 1, "5000000");
        fdput(record, rec::lot::sub_package, 2, "50LB:WEST");
        fdput(record, rec::lot::sub_quantity, 2, "15000000");
    });
    type("1001.*", "||||50LB:WEST");
    picks = "|||50LB:WEST";
    EXPECT_EQ(enter(), "1001|A1");
    EXPECT_EQ(std::string(reinterpret_cast<char*>(package)), "50LB:WEST");
    ASSERT_EQ(rows.size(), 3u);
    EXPECT_EQ(rows[0], "1001|ALFALFA, VERNAL|A1|50LB|2,000.00|2,000.00|L");
    EXPECT_EQ(pws->Seedfind->on_hand, 20000000);

    change(a1, [](MMD* record) { fdput(record, rec::lot::sub_package, 2, "25LB:WEST"); });
    type("1001.*", "");
    unit = "U";
    enter();
    ASSERT_EQ(rows.size(), 3u);
    EXPECT_EQ(rows[1], "|||50LB:EAST|10.00||U");
    EXPECT_EQ(rows[2], "|||25LB:WEST|60.00||U") << "in the bags that lie there";
}

TEST_F(SeedEntry, LandAndWeeds)
{
    const DMA field = file(rec::land::file, {{rec::land::number, "F7"}, {rec::land::location, "North"}});
    file(rec::weed::file, {{rec::weed::name, "THISTLE"}});
    type("f7");
    EXPECT_EQ(getland(LK_EMPTY_OK, 0), field);
    type("f8");
    EXPECT_EQ(getland(LK_EMPTY_OK, 0), DMA(0));
    EXPECT_TRUE(stays());
    type("this");
    EXPECT_EQ(number(getweed(LK_EMPTY_OK | LK_NO_BOX)), "THISTLE");
    type("Dodder");
    EXPECT_EQ(getweed(LK_EMPTY_OK | LK_NO_BOX), DMA(0));
    EXPECT_EQ(told, "") << "the test may say so all the same";
    EXPECT_FALSE(stays());
}

TEST_F(SeedEntry, CropsAreKnownByAnyOfTheirWords)
{
    const DMA canal = file(rec::land::file, {{rec::land::number, "F7"}, {rec::land::location, "North"}});
    const auto crop = [&](const char* number, DMA of, u16 status) {
        const DMA made = file(rec::crop::file, {{rec::crop::number, number}, {rec::crop::acres, "3850"}});
        change(made, [&](MMD* record) {
            rlput(record, rec::crop::variety, 1, of);
            rlput(record, rec::crop::land, 1, canal);
            fixput<u16>(record, rec::crop::status, status);
        });
        return made;
    };
    const DMA first = crop("300", vernal, 0), second = crop("3011", 0, 0), closed = crop("302", vernal, 1);
    const auto find = [&](const char* typed, DMA variety = 0) {
        type(typed);
        told.clear();
        return getcrop(LK_EMPTY_OK | LK_NO_BOX, 0, variety, 0);
    };
    EXPECT_EQ(find("300"), first);
    EXPECT_EQ(find("302/c"), closed);
    EXPECT_NE(find("302"), closed);
    EXPECT_EQ(find("301"), second) << "as it begins";
    EXPECT_EQ(find("3011", vernal), DMA(0));
    EXPECT_NE(told.find("Variety on crop record doesn't match"), std::string::npos) << told;
    EXPECT_TRUE(stays());
    EXPECT_EQ(find(""), DMA(0));
    EXPECT_FALSE(stays());
    type("*", "3011");
    EXPECT_EQ(getcrop(LK_EMPTY_OK | LK_NO_BOX, 0, 0, 0), second);
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0], "300|VERNAL ALFALFA|North||38.5");
}
