// Fields, fixed values and links in a record's image.
#include <gtest/gtest.h>
#include <random>
#include "../record/company_fixture.h"

// What a record should hold: texts by field and line, links by relation, and the fixed part.
struct Model {
    // Line n stands at index n - 1. A number that was never used simply has an empty list, as a
    // missing field has no lines.
    std::map<int, std::vector<std::string>> fields;
    std::map<int, std::vector<DMA>> links;
    // Records drop empty lines and links 0 at the end, so the model must do the same after every
    // change or the counts would differ.
    template <class T>
    static void trim(std::vector<T>& list)
    {
        while (!list.empty() && list.back() == T()) list.pop_back();
    }
    template <class T>
    static void put(std::vector<T>& list, size_t line, const T& value)
    {
        if (line > list.size()) list.resize(line);
        list[line - 1] = value;
        trim(list);
    }
    // Within the list the old line moves down by one; behind the end inserting is the same as
    // putting.
    template <class T>
    static void insert(std::vector<T>& list, size_t line, const T& value)
    {
        if (line > list.size())
            put(list, line, value);
        else
            list.insert(list.begin() + long(line) - 1, value);
        trim(list);
    }
    template <class T>
    static void erase(std::vector<T>& list, size_t line)
    {
        if (line <= list.size()) list.erase(list.begin() + long(line) - 1);
        trim(list);
    }
};

// fdget returns a pointer into the whole field, so the text has to be cut at the first separator
// before it is compared.
static std::string line_text(const uchar* text) { return std::string(ctext(text).line()); }

// Random steps are made on a record and on the model alike and compared after each one. The fixed
// seed makes a failure repeatable.
TEST(Field, HoldsWhatWasPutInAnyOrder)
{
    std::mt19937 random(7);
    const auto pick = [&](u32 n) { return u32(random() % n); };
    for (int round = 0; round < 20; ++round) {
        Record record(rctmp());
        Model model;
        for (int step = 0; step < 3000; ++step) {
            // Odd rounds use the neighbouring numbers 2 to 7, even rounds 2 to 652 in steps of
            // 130.
            const int field = int(pick(6)) * (round % 2 ? 1 : 130) + 2;
            // Every third round spreads over 60 lines instead of 12, so that places remembered far
            // into a field are used as well.
            const u16 line = u16(1 + pick(round % 3 ? 12 : 60));
            auto& lines = model.fields[field];
            auto& links = model.links[field];
            std::string text(pick(3) ? pick(30) : 0, char('a' + pick(26)));
            const DMA link = pick(3) ? DMA(pick(1000)) * 8 : 0;
            switch (pick(12)) {
                case 0:
                case 1:
                case 2:
                    fdput(record, field, line, text.c_str()), Model::put(lines, line, text);
                    break;
                case 3:
                    fdaddb(record, field, line, text.c_str()), Model::insert(lines, line, text);
                    break;
                case 4:
                    fdadda(record, field, line, text.c_str()), Model::insert(lines, line + 1u, text);
                    break;
                case 5:
                    fddel(record, field, line), Model::erase(lines, line);
                    break;
                case 6: {  // a line copied out of the record itself
                    const u16 from = u16(1 + pick(12));
                    // The model's text is copied first, because the put may change the very line
                    // it came from. A source line that does not exist reads as empty.
                    const std::string copy = from <= lines.size() ? lines[from - 1] : "";
                    fdput(record, field, line, fdget(record, field, from));
                    Model::put(lines, line, copy);
                    break;
                }
                case 7:
                    rlput(record, u16(field), line, link), Model::put(links, line, link);
                    break;
                case 8:
                    rladdb(record, u16(field), line, link), Model::insert(links, line, link);
                    break;
                case 9:
                    rladda(record, u16(field), line, link), Model::insert(links, line + 1u, link);
                    break;
                case 10:
                    rldel(record, u16(field), line), Model::erase(links, line);
                    break;
                case 11: {
                    // Values 8 bytes wide end at 8 to 36 and overlap. They are not compared here;
                    // they make the fixed part grow, which moves all fields and links behind it.
                    const u64 value = random();
                    fdput(record, -int(8 + 4 * pick(8)), 8, &value);
                    break;
                }
            }
            ASSERT_TRUE(image::sound(record->MMD_buf, record->MMD_RCD->RCD_siz));
            const auto& now = model.fields[field];
            ASSERT_EQ(fdlin(record, field), now.size());
            // Looks up to two lines behind the end, where an empty text is expected.
            const u16 look = u16(1 + pick(u32(now.size() + 2)));
            ASSERT_EQ(line_text(fdget(record, field, look)), look <= now.size() ? now[look - 1] : "");
        }
        for (const auto& [field, lines] : model.fields)
            for (size_t line = 1; line <= lines.size(); ++line)
                ASSERT_EQ(line_text(fdget(record, field, u16(line))), lines[line - 1]);
        for (const auto& [relation, links] : model.links) {
            ASSERT_EQ(rllin(record, u16(relation)), links.size());
            for (size_t line = 1; line <= links.size(); ++line)
                ASSERT_EQ(rlget(record, u16(relation), u16(line)), links[line - 1]);
        }
    }
}

// The number of a fixed value is the place where it ends, not where it begins: -4 with two bytes
// covers bytes 2 and 3.
TEST(Field, FixedValuesEndAtTheirName)
{
    Record record(rctmp());
    fixput<u16>(record, -4, 0x1234);
    fixput<i64>(record, -16, -5);
    EXPECT_EQ(fixget<u16>(record, -4), 0x1234);
    EXPECT_EQ(fixget<i64>(record, -16), -5);
    // The value ending farthest out decides the size: -16 makes 16 bytes.
    EXPECT_EQ(record->MMD_RCD->RCD_fixsiz, 16u);
    // Bytes 0 and 1 were never written and are 0; the u16 fills the upper half.
    EXPECT_EQ(fixget<u32>(record, -4), 0x12340000u);
    EXPECT_EQ(fixget<u32>(record, -2), 0u);  // would begin before the fixed part
    EXPECT_EQ(fixget<i64>(record, -100), 0);
    fixput<u16>(record, -2, 0xFFFF);
    // Only the two bytes inside the fixed part are read; the two that would stand before it count
    // as 0.
    EXPECT_EQ(fixget<u32>(record, -2), 0xFFFF0000u);
}

// Counts stop at 65534, so that a loop with a u16 line running up to the count can end; with 65535
// the line would wrap to 0 and go on.
TEST(Field, LinesCanBeWalkedHoweverManyThereAre)
{
    for (const size_t lines : {65535, 65536, 70000}) {
        Record record(rctmp());
        fdput(record, 1, 0, (std::string(lines - 1, char(255)) + "x").c_str());
        rlput(record, 1, 65535, 16);
        EXPECT_EQ(fdlin(record, 1), 65534);
        EXPECT_EQ(rllin(record, 1), 65534);
    }
}

TEST(Field, WalksLinksOfOneRelationOrAll)
{
    Record record(rctmp());
    rlput(record, 3, 2, 16);
    rlput(record, 3, 3, 24);
    rlput(record, 9, 1, 32);
    // Relation and line are copies that rlgt moves on from call to call. End is set together with
    // the last link, so that link is still collected.
    const auto walk = [&](u16 relation, u16 line) {
        std::vector<DMA> found;
        for (u16 end = 0; !end;) found.push_back(rlgt(record, &relation, &line, &end));
        return found;
    };
    EXPECT_EQ(walk(0, 0), (std::vector<DMA>{0, 16, 24, 32}));
    EXPECT_EQ(walk(3, 2), (std::vector<DMA>{16, 24}));
    u16 end = 0;
    // A 0 with end 0 is a stored link; a 0 with end 1 means there is no such line.
    EXPECT_EQ(rlget_s(record, 3, 1, &end), 0u);
    EXPECT_EQ(end, 0);
    EXPECT_EQ(rlget_s(record, 3, 4, &end), 0u);
    EXPECT_EQ(end, 1);
}

TEST(Field, ReadsPartsOfALine)
{
    const auto* text = reinterpret_cast<const uchar*>(
        "a\xFE"
        "b\xFF"
        "c\xFF"
        "d");
    // Without further arguments one separator is skipped. A mark of 0 also stands for 255, and
    // asking for more parts than there are ends at the closing 0.
    EXPECT_STREQ(reinterpret_cast<char*>(fdsub(text)),
                 "c\xFF"
                 "d");
    EXPECT_STREQ(reinterpret_cast<char*>(fdsub(text, 0, 2)), "d");
    EXPECT_STREQ(reinterpret_cast<char*>(fdsub(text, 0, 3)), "");
    EXPECT_STREQ(reinterpret_cast<char*>(fdsub(text, 254)),
                 "b\xFF"
                 "c\xFF"
                 "d");
}

TEST(Field, OpensAndClosesBytesOfALine)
{
    Record record(rctmp());
    fdput(record, 5, 0, "one\xFFtwo");
    fdput(record, 6, 1, "next");
    const u32 place = u32(fdget(record, 5, 2) - record->MMD_buf);
    // One byte is opened in front of "two" and made a separator by hand, which gives the lines
    // "one", "" and "two". Since the record was not told of this through fdput, fdrclr has to
    // forget the remembered lines.
    rcxpd(record, place, 1);
    record->MMD_buf[place] = 255;
    fdrclr(record);
    EXPECT_EQ(fdlin(record, 5), 3);
    EXPECT_EQ(line_text(fdget(record, 5, 3)), "two");
    rcxpd(record, place, -1);
    EXPECT_EQ(line_text(fdget(record, 5, 2)), "two");
    EXPECT_EQ(line_text(fdget(record, 6, 1)), "next");
    // A place behind the image and a closing of 100 bytes must both leave field 6 readable.
    rcxpd(record, record->MMD_RCD->RCD_siz + 50, 9);
    rcxpd(record, place, -100);
    EXPECT_EQ(line_text(fdget(record, 6, 1)), "next");
}

// Message bodies come from other machines: whatever stands in them, nothing outside the buffer is touched.
TEST(Field, ForgedImagesStayInTheirBuffer)
{
    std::mt19937 random(3);
    Record good(rctmp());
    fdput(good, 2, 0, "some\xFFtext");
    rlput(good, 4, 3, 8000);
    fixput<u32>(good, -8, 77);
    const u32 size = good->MMD_RCD->RCD_siz;
    for (int round = 0; round < 20000; ++round) {
        Record forged(krt_new_buffer(size));
        std::memcpy(forged->MMD_buf, good->MMD_buf, size);
        // The limit is drawn anew on each pass, so one to three bytes are changed. About one in
        // five of them becomes 255, the separator.
        for (u32 i = 0; i <= random() % 3; ++i) forged->MMD_buf[random() % size] = uchar(random() % 5 ? random() : 255);
        // Results are not compared, since a forged image may give anything. Reading, writing,
        // deleting and copying only have to get through it.
        fdget(forged, 2, 2);
        rlget(forged, 4, 3);
        fixget<i64>(forged, -9);
        fdput(forged, 3, 1, "x");
        fddel(forged, 2, 1);
        rccpy(forged, good);
        // The good record is built again with the same contents, because the next round copies as
        // many bytes from it as were counted before the loop.
        rcclr(good);
        fdput(good, 2, 0, "some\xFFtext");
        rlput(good, 4, 3, 8000);
        fixput<u32>(good, -8, 77);
    }
}
