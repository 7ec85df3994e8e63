/*
 * Checks how moves of hay change the bales, pounds, ton price and invoice list of stack records,
 * and how a stack is found from what is typed. The fixture files the records and reads a stack
 * back as four numbers. The tests of moves hand the same HayMove first to move_hay and later to
 * take_back_hay, then compare those numbers with the ones at the start. The lookup test fills the
 * prompt before it calls find_stack, then looks at the answer, the prompt's text and the message.
 */
#include "../../get/lookup_fixture.h"
#include <random>
#include "rec/stack.h"
#include "stacks.h"

class Stacks : public Prompt
{
protected:
    Stacks() { edition = "HAY"; }

    DMA stack(const char* number, DMA farmer = 0, i32 price = 15000)
    {
        return file(rec::stack::file, {{rec::stack::number, number}}, [&](MMD* record) {
            rlput(record, rec::stack::farmer, 1, farmer);
            fixput<i32>(record, rec::stack::bales, 100);
            fixput<i32>(record, rec::stack::pounds, 80000);
            fixput<i32>(record, rec::stack::ton_price, price);
        });
    }
    std::array<i32, 4> state(DMA address) const  // bales, pounds, price, invoices
    {
        const Record record(rcred(db, address));
        return {fixget<i32>(record, rec::stack::bales), fixget<i32>(record, rec::stack::pounds),
                fixget<i32>(record, rec::stack::ton_price), rllin(record, rec::stack::invoices)};
    }
    DMA name(const char* id) { return file(rec::name::file, {{rec::name::id, id}, {rec::name::full_name, id}}); }
};

// Purchases are filed, corrected and taken back in any order, some with two lines: a stack costs what the last of them
// says, and in the end each is as it was.
TEST_F(Stacks, are_as_before_when_every_purchase_is_taken_back)
{
    std::mt19937 random(7);
    for (int round = 0; round < 40; ++round) {
        const DMA field = stack(("F" + std::to_string(round)).c_str());
        const DMA yard = stack(("Y" + std::to_string(round)).c_str(), 0, 9000);
        std::vector<std::vector<HayMove>> live;
        // Lines are taken back last first, the reverse of their filing. A failed ASSERT_TRUE
        // leaves only this lambda; the test goes on.
        const auto undo = [&](size_t which) {
            for (auto move = live[which].rbegin(); move != live[which].rend(); ++move)
                ASSERT_TRUE(take_back_hay(db, *move));
        };
        const auto take_back = [&](size_t which) {
            undo(which);
            live.erase(live.begin() + i64(which));
        };
        for (DMA invoice = 501; invoice < 512; ++invoice) {
            if (!live.empty() && random() % 3 == 0) take_back(random() % live.size());
            std::vector<HayMove> moves;
            for (u32 line = 0; line <= random() % 2; ++line) {
                const i32 bales = i32(random() % 50), pounds = bales * 800;
                moves.push_back({field, -bales, -pounds, invoice, {}});
                moves.push_back({yard, bales, pounds, invoice, i32(10000 + 100 * (random() % 5))});
            }
            for (const HayMove& move : moves) ASSERT_TRUE(move_hay(db, move));
            live.push_back(moves);
            const size_t corrected = random() % live.size();
            undo(corrected);
            for (const HayMove& move : live[corrected]) ASSERT_TRUE(move_hay(db, move));
            // The newest invoice has the highest number and must set the price, even when the
            // correction above has just refiled an older one.
            EXPECT_EQ(state(yard)[2], *moves.back().price);
            // Both lines of a purchase carry the same invoice, which must be listed once.
            EXPECT_EQ(size_t(state(yard)[3]), live.size());
        }
        while (!live.empty()) take_back(random() % live.size());
        EXPECT_EQ(state(field), (std::array{100, 80000, 15000, 0})) << round;
        EXPECT_EQ(state(yard), (std::array{100, 80000, 9000, 0})) << round;
    }
}

TEST_F(Stacks, keep_a_price_that_was_typed_since)
{
    const DMA yard = stack("YARD", 0, 9000);
    const HayMove bought{yard, 10, 8000, 501, 10000};
    move_hay(db, bought);
    const Record record(rcredl(db, yard));
    // 12000 is neither the first price, 9000, nor the purchase's 10000, so the last check shows
    // which one survived.
    fixput<i32>(record, rec::stack::ton_price, 12000);
    rcwrt(db, record);
    take_back_hay(db, bought);
    EXPECT_EQ(state(yard), (std::array{100, 80000, 12000, 0}));
}

TEST_F(Stacks, are_found_by_number_beginning_or_list_among_those_of_a_farmer)
{
    const DMA green = name("GREEN"), brown = name("BROWN");
    const DMA s1 = stack("S1", green), s2 = stack("S2", brown), nobodys = stack("NORTH");
    const struct {
        const char *typed, *choice;
        DMA farmer, found;
        const char* told;
    } cases[] = {
        {"s1", "", 0, s1, ""},          {"S1", "", brown, 0, "belongs to GREEN"},
        {"NO", "", green, nobodys, ""}, {"X", "", 0, 0, "not found"},
        {"S", "S2", 0, s2, ""},         {"*", "", 0, 0, ""},
        {"S", "", green, s1, ""},
    };
    for (const auto& c : cases) {
        type(c.typed, c.choice);
        EXPECT_EQ(find_stack(db, LK_EMPTY_OK, {0, c.farmer, 0}), c.found) << c.typed;
        EXPECT_EQ(shown(), c.found ? number(c.found) : c.typed);
        EXPECT_EQ(stays(), !c.found) << c.typed;
        // An empty text is found at position 0 of any string, so cases without a message accept
        // whatever was told.
        EXPECT_NE((told + box).find(c.told), std::string::npos) << told << box;
    }
}
