// Text files.
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>
#include "data.h"

// Tries the text file functions on real files. Each test gets a folder with the process number in
// its name, made before it and removed after it, so runs side by side don't meet. write puts bytes
// down without the library, so that the reading tests decide their own line ends, and lines_of
// reads a file back as one string with a bar behind each line.
class TextFiles : public testing::Test
{
protected:
    void SetUp() override { std::filesystem::create_directories(folder); }
    void TearDown() override { std::filesystem::remove_all(folder); }
    std::string name(const char* file) const { return "Z:" + (folder / file).string(); }
    void write(const char* file, std::string_view text) const
    {
        std::ofstream(folder / file, std::ios::binary) << text;
    }

    std::filesystem::path folder = std::filesystem::temp_directory_path() / ("texts" + std::to_string(getpid()));
};

// size may be 100 at most, as line has one byte more for the closing null. The file is closed
// here, so callers can pass a fresh sopenr.
static std::string lines_of(SEQ* file, u32 size = 100)
{
    std::string lines;
    uchar line[101];
    for (i32 length; (length = sreadl(file, line, size)) >= 0;) {
        EXPECT_EQ(size_t(length), std::strlen(reinterpret_cast<char*>(line)));
        lines += std::string(reinterpret_cast<char*>(line)) + "|";
    }
    sclose(file);
    return lines;
}

TEST_F(TextFiles, ReadLinesWithAnyEnd)
{
    // The lone '\r' ends "three" and the "\r\n" behind it ends an empty line.
    write("a.txt", "one\r\ntwo\nthree\r\r\nfive\n\nlast");
    EXPECT_EQ(lines_of(sopenr(name("a.txt").c_str())), "one|two|three||five||last|");
    EXPECT_EQ(lines_of(sopenr(name("a.txt").c_str()), 3), "one|two|thr||fiv||las|");
    // With 8191 the '\r' is the last byte of the first buffer, so the '\n', or the 'n' to be
    // handed back, comes from the second.
    for (const int before : {8190, 8191, 8192}) {  // an end that lies across two reads
        const std::string long_line(size_t(before), 'x');
        write("b.txt", long_line + "\r\nnext\r");
        EXPECT_EQ(lines_of(sopenr(name("b.txt").c_str()), 1), "x|n|") << before;
        write("b.txt", long_line + "\rnext");
        EXPECT_EQ(lines_of(sopenr(name("b.txt").c_str()), 4), "xxxx|next|") << before;
    }
    EXPECT_EQ(sopenr(name("none.txt").c_str()), nullptr);
    uchar line[4];
    EXPECT_EQ(sreadl(nullptr, line, 3), -1);
}

TEST_F(TextFiles, FindAPlaceToReadFrom)
{
    // Three characters of "[Prices]" lie in the first buffer and five in the second.
    const std::string before(8189, '-');
    write("a.txt", before + "[Prices]\r\nBOX 12\r\nbox 14\r\n");
    SEQ* file = sopenr(name("a.txt").c_str());
    uchar line[100];
    // The failed search must leave the file at its start, or the next one would find nothing.
    EXPECT_EQ(sfind(file, "[prices]"), 0);
    ASSERT_EQ(sfindn(file, "[prices]"), 1);
    sreadl(file, line, 99);
    EXPECT_STREQ(reinterpret_cast<char*>(line), "[Prices]");
    ASSERT_EQ(sfind(file, "box"), 1);
    sreadl(file, line, 99);
    EXPECT_STREQ(reinterpret_cast<char*>(line), "box 14");
    // The file stays at its end, hence the -1 below.
    EXPECT_EQ(sfind(file, "box"), 0);
    EXPECT_EQ(sreadl(file, line, 99), -1);
    sclose(file);
}

TEST_F(TextFiles, AreWrittenCopiedAndListed)
{
    SEQ* file = sopenw(name("new.txt").c_str());
    ASSERT_TRUE(file);
    EXPECT_EQ(swritel(file, "first"), 5);
    EXPECT_EQ(swritel(file, ""), 0);
    sclose(file);
    EXPECT_TRUE(copyfile(name("new.txt").c_str(), name("copy.TXT").c_str()));
    EXPECT_FALSE(copyfile(name("none.txt").c_str(), name("copy.TXT").c_str()));
    EXPECT_EQ(lines_of(sopenr(name("copy.TXT").c_str())), "first||");
    EXPECT_TRUE(slookup(name("copy.TXT").c_str()));
    EXPECT_FALSE(slookup(name("none.txt").c_str()));
    // This file must not show up in the list, while copy.TXT must, in spite of its capitals.
    write("other.csv", "");
    std::set<std::string> found;
    for (const uchar* next = dir_first(name("*.txt").c_str()); *next; next = dir_next())
        found.insert(reinterpret_cast<const char*>(next));
    EXPECT_EQ(found, (std::set<std::string>{"copy.TXT", "new.txt"}));
    EXPECT_STREQ(reinterpret_cast<char*>(dir_first(name("*.doc").c_str())), "");
}
