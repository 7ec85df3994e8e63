// Files, settings files, processes and the C library's helpers.
#include "file.h"
#include "new_files.h"
#include "path.h"
#include "process.h"
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

// A folder shared by another machine can be written, but the rights of its files may belong to who connected it.
static bool rights_of_another = false;
// Takes the place of the C library's function for the whole test program, so the code under test
// calls it too. Normally it passes the call to the kernel by syscall, because calling fchmod by
// name would end up here again. With the flag set it refuses with EPERM.
extern "C" int fchmod(int file, mode_t mode) noexcept
{
    if (!rights_of_another) return int(syscall(SYS_fchmod, file, mode));
    errno = EPERM;
    return -1;
}

namespace
{

// A machine of its own: drive C and T below a fresh folder, and its settings file.
class Files : public testing::Test
{
protected:
    // The root is made canonical because path() compares it with resolved paths, and a temporary
    // folder reached through a link would not match. The environment must be set before
    // load_settings reads it. COM2 stands for a plain file that a test has to write first.
    void SetUp() override
    {
        std::string made = (fs::temp_directory_path() / "kav-files-XXXXXX").string();
        ASSERT_TRUE(mkdtemp(made.data()));
        root = fs::canonical(made);
        fs::create_directories(root / "c/Data Files/in");
        fs::create_directories(root / "t");
        write(root / "kavren.ini",
              "; one machine\n[drives]\nC = c\nT=t\n[folders]\ndocuments = c/Data Files\ntemp = t\n"
              "[programs]\nSCALC.EXE = /bin/true --calc\nGONE.EXE = /no/such\n[devices]\nCOM2 = t/scale\n");
        setenv("KAV_SETTINGS", (root / "kavren.ini").c_str(), 1);
        setenv("KAV_OUT", (root / "out").c_str(), 1);
        pf::load_settings();
    }
    void TearDown() override { fs::remove_all(root); }

    static void write(const fs::path& path, std::string_view text) { std::ofstream(path) << text; }
    // A missing file reads as "(missing)", so it can be told from an empty one.
    static std::string read(const fs::path& path)
    {
        std::string text;
        return pf::read_whole(path, text) ? text : "(missing)";
    }
    // Gives the path relative to root, so the expected values don't depend on the random folder
    // name. Failure gives "".
    std::string path(const char* name, i32 create = 0)
    {
        char result[500];
        return pf_path(name, create, result, sizeof result) ? fs::path(result).lexically_relative(root).string() : "";
    }
    fs::path root;
};

}  // namespace

// Goes through spellings of a name: other case, either slash, a short form like "datafi~1", and
// ".." that stops at the top of the drive. "t:new.txt" is asked for twice, and the second answer
// is empty because create permits a missing last part but doesn't make the file. In
// "C:\nowhere\x.txt" the folder is missing, which create doesn't excuse.
TEST_F(Files, NamesFindTheirFiles)
{
    write(root / "c/Data Files/Sales.TXT", "");
    write(root / "c/Data Files/Caf\xC3\xA9 list.txt", "");
    const struct {
        const char *name, *path;
        i32 create = 0;
    } cases[] = {
        {"C:\\Data Files\\Sales.TXT", "c/Data Files/Sales.TXT"},
        {"c:/data files//SALES.txt", "c/Data Files/Sales.TXT"},
        {"\\data files\\sales.txt", "c/Data Files/Sales.TXT"},
        {"C:\\..\\..\\data files\\.\\in\\..\\sales.txt", "c/Data Files/Sales.TXT"},
        {"C:\\datafi~1\\in\\", "c/Data Files/in"},
        {"C:\\Data Files\\caf\x90 LIST.txt", "c/Data Files/Caf\xC3\xA9 list.txt"},  // É in the code page
        {"t:new.txt", "t/new.txt", 1},
        {"t:new.txt", ""},
        {"C:\\data files\\SALES.txt", "c/Data Files/Sales.TXT", 1},
        {"C:\\nowhere\\x.txt", "", 1},
        {"Q:\\x", "", 1},
        {"", ""},
        {"com2", "t/scale"},
        {"\\\\.\\COM2", "t/scale"},
    };
    for (const auto& c : cases) EXPECT_EQ(path(c.name, c.create), c.path) << c.name;

    char name[300];
    ASSERT_TRUE(pf_name((root / "c/Data Files/Sales.TXT").c_str(), name, sizeof name));
    EXPECT_STREQ(name, "C:\\Data Files\\Sales.TXT");
    EXPECT_EQ(SHGetFolderPathA(0, 5, 0, 0, name), 0);
    EXPECT_STREQ(name, "C:\\Data Files");
    // The temporary folder is drive T itself, so its name already ends in a backslash and must not
    // get a second one.
    GetTempPathA(sizeof name, name);
    EXPECT_STREQ(name, "T:\\");
}

// Order ignores case and goes by characters, not numbers: "a10" stands before "A2" because '1' is
// less than '2'. "A*.*" also fits "Awk", which has no dot, and the folder a3.kav is left out.
TEST_F(Files, SearchesListFilesOnlyInOrder)
{
    for (const char* name : {"b1.kav", "A2.KAV", "a10.KAV", "Awk", "c.txt"}) write(root / "t" / name, "");
    fs::create_directory(root / "t/a3.kav");
    const auto list = [](const char* pattern) {
        std::string names;
        WIN32_FIND_DATAA found;
        const HANDLE search = FindFirstFileA(pattern, &found);
        if (!search) return names;
        do names += std::string(found.cFileName) + ' ';
        while (FindNextFileA(search, &found));
        FindClose(search);
        return names;
    };
    EXPECT_EQ(list("T:\\A*.*"), "a10.KAV A2.KAV Awk ");
    EXPECT_EQ(list("t:*.kav"), "a10.KAV A2.KAV b1.kav ");
    EXPECT_EQ(list("T:\\?.TXT"), "c.txt ");
    EXPECT_EQ(list("T:\\*.lbl"), "");

    write(root / "t/kept.ini", "own");
    // On disk the backslashes are plain characters of one file name. Shown unchanged, it would
    // lead to kept.ini when given back, so the search shows underscores, and deleting by that name
    // must remove the odd file and leave "own" in the other.
    write(root / "t/X\\..\\kept.ini", "another's");
    EXPECT_EQ(list("T:\\X*.*"), "X_.._kept.ini ") << "who can put files here would name one that lies elsewhere";
    EXPECT_TRUE(DeleteFileA("T:\\X_.._kept.ini"));
    EXPECT_EQ(list("T:\\X*.*") + read(root / "t/kept.ini"), "own");
}

TEST_F(Files, ReadWriteCutAndCopy)
{
    const HANDLE file = CreateFileA("T:\\a.txt", FILE_READ | FILE_WRITE, 0, nullptr, FILE_EMPTY, 0, 0);
    ASSERT_NE(file, INVALID_HANDLE);
    u32 count = 0;
    EXPECT_TRUE(WriteFile(file, "0123456789", 10, &count, nullptr));
    // Position 4 of ten bytes becomes the new end and leaves "0123". The size is asked for again
    // after the refused second opening, which must not have emptied the file.
    EXPECT_EQ(pf_seek(file, 4, 0), 4);
    EXPECT_TRUE(SetEndOfFile(file));
    const auto write_anew = [](const char* name) {
        return CreateFileA(name, FILE_READ | FILE_WRITE, 0, nullptr, FILE_EMPTY, 0, 0);
    };
    EXPECT_EQ(write_anew("T:\\a.txt"), INVALID_HANDLE) << "its lines would mix with those of the first one";
    // No descriptor of this process has this file, so its first 15 bytes alone get it refused for
    // writing. Deleting it is still allowed.
    write(root / "t/other.apl", "SQLite format 3, of a company that is open elsewhere");
    EXPECT_EQ(write_anew("T:\\other.apl"), INVALID_HANDLE);
    EXPECT_EQ(CreateFileA("T:\\other.apl", FILE_READ | FILE_WRITE, 0, nullptr, FILE_MUST_EXIST, 0, 0), INVALID_HANDLE)
        << "a list is written beside it first, and would take its place";
    EXPECT_TRUE(DeleteFileA("T:\\other.apl"));
    EXPECT_EQ(GetFileSize(file, nullptr), 4u);
    EXPECT_TRUE(CloseHandle(file));
    EXPECT_FALSE(ReadFile(file, nullptr, 1, &count, nullptr));
    EXPECT_EQ(CreateFileA("T:\\b.txt", FILE_READ, 0, nullptr, FILE_MUST_EXIST, 0, 0), INVALID_HANDLE);

    EXPECT_TRUE(pf_new_file("T:\\new.txt"));
    EXPECT_FALSE(pf_new_file("T:\\new.txt")) << "another station's";
    // Two levels are missing here, and the name ends in a backslash. The next call finds its
    // folder in place and must succeed all the same.
    EXPECT_TRUE(pf_new_folder("T:\\exchange\\aside\\"));
    EXPECT_TRUE(pf_new_folder("T:\\exchange"));
    EXPECT_TRUE(fs::is_directory(root / "t/exchange/aside"));
    fs::remove_all(root / "t/exchange");
    EXPECT_TRUE(DeleteFileA("T:\\new.txt"));

    fs::create_symlink(root / "t/a.txt", root / "t/photo.jpg");
    EXPECT_EQ(pf_open_plain("T:\\photo.jpg"), INVALID_HANDLE) << "whoever put it there would read what it leads to";
    const HANDLE plain = pf_open_plain("T:\\a.txt");
    EXPECT_EQ(GetFileSize(plain, nullptr), 4u);
    // Deleting the link must leave a.txt, which the copies below still need.
    EXPECT_TRUE(CloseHandle(plain) && DeleteFileA("T:\\photo.jpg"));

    write(root / "t/scale", "12 lb");
    const HANDLE scale = CreateFileA("COM2", FILE_READ | FILE_WRITE, 0, nullptr, FILE_MUST_EXIST, 0, 0);
    char line[20];
    EXPECT_TRUE(ReadFile(scale, line, sizeof line, &count, nullptr));
    EXPECT_EQ(count, 5u);
    EXPECT_FALSE(ReadFile(scale, line, sizeof line, &count, nullptr)) << "nothing has come since";
    // The second value switches parity on and the third names its kind. With 1 the kind 2 comes
    // back, with 0 it reads as 0. The order matters: the second round has to clear what the first
    // one set.
    for (const u32 parity : {1u, 0u}) {
        const DCB wanted{9600, parity, 2, 7, 0};
        DCB state{};
        EXPECT_TRUE(SetCommState(scale, &wanted) && GetCommState(scale, &state));
        EXPECT_EQ(state.Parity, parity * 2);
    }
    EXPECT_TRUE(CloseHandle(scale) && DeleteFileA("T:\\scale"));

    write(root / "t/b.txt", "old");
    EXPECT_FALSE(CopyFileA("T:\\A.TXT", "T:\\B.TXT", 1));
    EXPECT_EQ(read(root / "t/b.txt"), "old");
    EXPECT_TRUE(CopyFileA("T:\\A.TXT", "T:\\B.TXT", 0));
    EXPECT_EQ(read(root / "t/b.txt"), "0123");
    // An ordinary copy must survive refused rights, but a password must not be written to a file
    // whose rights can't be narrowed. The flag holds for the whole process, so it is cleared
    // before the next step.
    rights_of_another = true;
    EXPECT_TRUE(CopyFileA("T:\\A.TXT", "T:\\B.TXT", 0));
    EXPECT_FALSE(WritePrivateProfileStringA("Parameters", "Email Password", "secret", "T:\\b.txt"));
    rights_of_another = false;
    EXPECT_TRUE(pf_replace("T:\\a.txt", "T:\\b.txt"));
    EXPECT_FALSE(DeleteFileA("T:\\a.txt"));
    EXPECT_TRUE(DeleteFileA("T:\\B.txt"));
    EXPECT_TRUE(fs::is_empty(root / "t")) << "no temporary file stays behind";
}

// Without a temp entry in the settings, load_settings chooses a folder below TMPDIR and has to
// hold a lock on it. flock conflicts between two separate openings even within one process, so the
// test can play the one who tidies up.
TEST_F(Files, NobodyClearsTheTemporaryFolderAway)
{
    write(root / "kavren.ini", "[drives]\nC = c\n");
    const char* before = std::getenv("TMPDIR");
    // Copied because setenv may make the pointer from getenv stale; afterwards before only tells
    // whether the variable was set.
    const std::string old = before ? before : "";
    setenv("TMPDIR", root.c_str(), 1);
    const int folder = open(pf::load_settings().temp.c_str(), O_RDONLY | O_DIRECTORY);
    before ? setenv("TMPDIR", old.c_str(), 1) : unsetenv("TMPDIR");
    ASSERT_GE(folder, 0);
    EXPECT_EQ(flock(folder, LOCK_EX | LOCK_NB), -1) << "who tidies up asks in this way";
    close(folder);
}

// Section and key are found in any case, and the same key in [Other] stays untouched. A line break
// in a value becomes a blank, or "Email=1" would turn into a key of its own. A null value removes
// the key, and a new one goes behind the last of its section, before the blank line.
TEST_F(Files, IniKeepsEveryOtherLine)
{
    const fs::path file = root / "t/pdf.ini";
    write(file,
          "; keep\r\n[Other]\r\nOutput File=x\r\n\r\n[Parameters]\r\nOutput File = \"a b\" "
          "\r\nQuiet=1\r\n\r\n[Last]\r\n");
    const auto get = [](const char* key) {
        char value[50];
        GetPrivateProfileStringA("PARAMETERS", key, "none", value, sizeof value, "T:\\pdf.ini");
        return std::string(value);
    };
    EXPECT_EQ(get("output file"), "a b");
    EXPECT_EQ(get("missing"), "none");
    EXPECT_TRUE(WritePrivateProfileStringA("Parameters", "OUTPUT FILE", "C:\\x.pdf", "T:\\pdf.ini"));
    EXPECT_TRUE(WritePrivateProfileStringA("parameters", "Subject", "two\nEmail=1", "T:\\pdf.ini"));
    EXPECT_TRUE(WritePrivateProfileStringA("Parameters", "Quiet", nullptr, "T:\\pdf.ini"));
    EXPECT_EQ(
        read(file),
        "; keep\r\n[Other]\r\nOutput File=x\r\n\r\n[Parameters]\r\nOUTPUT FILE=C:\\x.pdf\r\nSubject=two Email=1\r\n"
        "\r\n[Last]\r\n");
    struct stat info;
    // Reading strips the quotes around "a b" above, yet a value with blanks and quotes of its own
    // has to come back whole.
    EXPECT_TRUE(WritePrivateProfileStringA("Parameters", "SMTP Password", " \"s\" ", "T:\\pdf.ini"));
    EXPECT_EQ(get("SMTP PASSWORD"), " \"s\" ");
    ASSERT_EQ(stat(file.c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0600u) << "others must not read the password";
}

// Two stations set keys of one file at the same time; neither change may be lost.
TEST_F(Files, TwoProcessesShareAnIni)
{
    const auto set_keys = [](char who) {
        for (int i = 0; i < 100; ++i) {
            const std::string key = who + std::to_string(i);
            if (!WritePrivateProfileStringA("Parameters", key.c_str(), "1", "T:\\shared.ini")) return 1;
        }
        return 0;
    };
    const pid_t child = fork();
    // _exit leaves the child without running the parent's exit handlers or writing its buffered
    // output a second time.
    if (!child) _exit(set_keys('a'));
    EXPECT_EQ(set_keys('b'), 0);
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    // 100 keys from either process, "a0" to "a99" and "b0" to "b99", make 200; a lost change would
    // leave fewer.
    EXPECT_EQ(pf::parse_ini(read(root / "t/shared.ini"), nullptr).size(), 200u);
}

// With KAV_HEADLESS set, commands are expected in exec.log instead of being run. Unquoted names
// with blanks are joined to the file that exists, SCALC.EXE is found by its last part although
// there is no drive D, and a document goes to xdg-open. An unknown program must leave no log.
TEST_F(Files, ProgramsAndTheirArguments)
{
    setenv("KAV_HEADLESS", "1", 1);
    write(root / "c/my tool.sh", "#!/bin/sh\n");
    write(root / "c/Data Files/a b.pdf", "%PDF");
    const std::string c = (root / "c").string(), pdf = "\"" + c + "/Data Files/a b.pdf\"";
    const struct {
        const char* command;
        std::string logged;
    } cases[] = {
        {"scalc.exe C:\\data files\\a b.pdf", "/bin/true --calc " + pdf},
        {"\"D:\\office\\SCALC.EXE\" one \"two three\"", "/bin/true --calc one \"two three\""},
        {"C:\\my tool.sh 7", "\"" + c + "/my tool.sh\" 7"},
        {" \"C:\\data files\\a b.pdf\"", "xdg-open " + pdf},
        {" C:\\data files\\a b.PDF", "xdg-open " + pdf},
        {"nothing.exe $(touch x)", "(missing)"},
    };
    for (const auto& known : cases) {
        // Removed before each case, or a command that logs nothing would show the line of the one
        // before.
        fs::remove(root / "out/exec.log");
        EXPECT_EQ(WinExec(known.command, 1) > 31, known.logged != "(missing)");
        EXPECT_EQ(read(root / "out/exec.log"), known.logged + (known.logged == "(missing)" ? "" : "\n"));
    }
    fs::remove(root / "out/exec.log");
    EXPECT_TRUE(CreateProcessA("", "\"/o\" \"C:\\Data Files\\a b.pdf\"", nullptr, nullptr, 0, 0, nullptr, nullptr,
                               nullptr, nullptr));
    EXPECT_EQ(read(root / "out/exec.log"), "xdg-open " + pdf + "\n");
    EXPECT_EQ(pf::start_program({"/bin/sh", "-c", "exit 3"}, 5000) != 0, true);
    EXPECT_EQ(pf::start_program({"/bin/true"}, 5000), 0u);
}

// The comparison looks at the tens alone, so 12, 11 and 13 are equal and must keep the order in
// which they were given; the same goes for 22 and 21, and for 31 and 32.
TEST(Clib, SortKeepsEqualRowsAndStaysInside)
{
    int rows[] = {31, 12, 22, 11, 32, 21, 13};
    pf_sort(rows, std::size(rows), sizeof *rows, [](const void* a, const void* b) {
        return *static_cast<const int*>(a) / 10 - *static_cast<const int*>(b) / 10;
    });
    EXPECT_EQ(std::vector(std::begin(rows), std::end(rows)), (std::vector{12, 11, 13, 22, 21, 31, 32}));

    std::vector<uchar> many(1000, 7);
    // Equal elements are called smaller whichever way they are asked, which no order can satisfy.
    // The sort still has to end and stay within the array: a foreign byte moved in would show up
    // among the sevens.
    pf_sort(many.data(), many.size(), 1,
            [](const void* a, const void*) { return *static_cast<const uchar*>(a) == 7 ? -1 : 9; });
    EXPECT_EQ(many, std::vector<uchar>(1000, 7)) << "a comparison that contradicts itself";
}

// Two hashes of one password differ, so a check has to go through pf_password_ok and not compare
// texts. Case counts, an empty hash fits no password, not even an empty one, and a password kept
// as plain text is refused.
TEST(Clib, Passwords)
{
    char kept[120], other[120];
    ASSERT_TRUE(pf_password_hash("Tulip 7", kept, sizeof kept));
    ASSERT_TRUE(pf_password_hash("Tulip 7", other, sizeof other));
    EXPECT_STRNE(kept, other);
    EXPECT_TRUE(pf_password_ok("Tulip 7", kept));
    EXPECT_FALSE(pf_password_ok("tulip 7", kept));
    EXPECT_FALSE(pf_password_ok("", ""));
    EXPECT_FALSE(pf_password_ok("Tulip 7", "Tulip 7"));
}
