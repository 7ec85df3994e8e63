// Which functions of a prompt run, and what they may change.
#include "engine_fixture.h"
#include <dlfcn.h>

using namespace engine_test;

// Stands before the dispatcher's own, so that a test can be the program whose functions are called.
static std::function<void(PWS*)> on_tile;
extern "C" void tile(PWS* pws)
{
    if (!on_tile) return reinterpret_cast<void (*)(PWS*)>(dlsym(RTLD_NEXT, "tile"))(pws);
    pws->tile_lock = 0;
    on_tile(pws);
}

static std::function<u16()> on_password;
extern "C" u16 sv_password(ctext) { return on_password(); }

struct Lists : Screen {
    std::vector<u16> called;
    std::string arguments;

    void SetUp() override
    {
        Screen::SetUp();
        build({{"A"}, {"B", 0, 0, PA_LIST_ROW}});
        pws->G_prompt = 2;
        on_tile = [this](PWS* p) {
            called.push_back(p->G_entryno);
            arguments += std::string(reinterpret_cast<const char*>(p->G_arg)) + ";";
        };
    }
    void TearDown() override
    {
        on_tile = nullptr;
        Screen::TearDown();
    }

    // One list entry for each when word; function numbers count from 1.
    std::vector<u16> run(const std::vector<u32>& whens, u16 exit, u16 type = 0, const char* args = "")
    {
        std::string sources, tiles, entries, words;
        for (size_t i = 0; i < whens.size(); ++i) {
            const char* part = i ? "\xFF" : "";
            sources += std::string(part) + "0";
            tiles += std::string(part) + "180";
            entries += part + std::to_string(i + 1);
            words += part + (whens[i] ? std::to_string(whens[i]) : std::string());
        }
        called.clear();
        arguments.clear();
        pws->exit_key = exit;
        pws->G_action = exit;
        ushort none;
        last = pmtfunc(sources.c_str(), tiles.c_str(), entries.c_str(), args, words.c_str(), type, &none);
        EXPECT_EQ(none, called.empty());
        return called;
    }
    ushort last = 0;
};
using Called = std::vector<u16>;

TEST_F(Lists, TheWhenWordChooses)
{
    pws->G_lastkey = KEY_F5;
    const struct {
        u32 when;
        u16 exit;
        u32 control;
        bool runs;
    } cases[] = {
        {when_exit(1), 1, 0, true},
        {when_exit(1), 2, 0, false},
        {WHEN_CHANGED, 2, GC_CHANGED, true},
        {WHEN_CHANGED, 2, 0, false},
        {WHEN_CHANGED, EXIT_IDLE, GC_CHANGED, false},
        {WHEN_CHANGED, EXIT_WHEEL_UP, GC_CHANGED, false},
        {when_exit(1) | WHEN2_CHANGED, 1, 0, false},
        {when_exit(1) | WHEN2_CHANGED | WHEN2_EMPTY, 1, 0, true},
        {0, 1, 0, true},
        {0, EXIT_IDLE, 0, false},
        {0, EXIT_MOVED, 0, false},
        {0, EXIT_RELEASE, 0, false},
        {0, EXIT_RELEASE, GC_CHANGED, true},
        {when_key(KEY_F5), EXIT_KEY, 0, true},
        {when_key(KEY_F6), EXIT_KEY, 0, false},
        {when_key(311 + 46), EXIT_IDLE, 0, true},
        {when_key(311 + 44), EXIT_NEXT_PAGE, 0, true},
        {when_key(311 + 63), EXIT_RIGHT, 0, true},
        {when_key(311 + 63), EXIT_RELEASE, 0, false},
        {when_key(311 + 77), EXIT_WHEEL_UP, 0, true},
        {when_key(311 + 75), EXIT_START, 0, true},
    };
    for (const auto& c : cases) {
        pws->G_control = c.control;
        EXPECT_EQ(run({c.when}, c.exit).size(), c.runs) << std::hex << c.when << " on exit " << std::dec << c.exit;
    }
}

TEST_F(Lists, ThePasswordIsAskedOnceForAChange)
{
    int asked = 0;
    u16 right = 1;
    on_password = [&] { return ++asked, right; };
    pws->pmtrec[2]->action = PAH_PASSWORD;
    value(2, 1, "new");
    cpn("old", pws->G_old_kout, 9);
    pws->G_control = GC_CHANGED;
    run({1}, EXIT_MOVED);
    EXPECT_EQ(asked, 0) << "while the text is being typed";
    EXPECT_EQ(run({1}, 1), Called{1});
    EXPECT_EQ(run({1}, 1), Called{1});
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(value(2, 1), "new");
    right = pws->G_prompt_pwd_ok = 0;
    EXPECT_EQ(run({1}, 1), Called{});
    EXPECT_EQ(run({1}, 1), Called{});
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(value(2, 1), "old");
}

TEST_F(Lists, FunctionsSteerTheirList)
{
    const auto record = on_tile;
    auto once = [&](u16 number, auto&& what) {
        on_tile = [=, done = false](PWS* p) mutable {
            record(p);
            if (p->G_entryno == number && !std::exchange(done, true)) what(p);
        };
    };
    EXPECT_EQ(run({1, 1, 1}, 1, 1), Called{1});
    once(2, [](PWS* p) { ::set(p->G_control, GC_CALL_AGAIN); });
    EXPECT_EQ(run({1, 1, 1}, 1, 0,
                  "A/B\xFF"
                  "C/D"),
              (Called{1, 2, 2, 3}));
    EXPECT_EQ(arguments,
              "A\xFF"
              "B;C\xFF"
              "D;;;");
    once(2, [](PWS* p) { ::set(p->G_1control, GC1_SKIP_LIST); });
    EXPECT_EQ(run({1, 1, 1}, 1), (Called{1, 2}));
    EXPECT_EQ(last, 1);
    EXPECT_EQ(std::exchange(pws->skipfuncs, u16(0)), 1);
    once(1, [](PWS*) { stop_funcs(); });
    EXPECT_EQ(run({1, 1}, 1), Called{1});
    pws->stopfuncs = 0;
    once(1, [](PWS* p) { ::set(p->G_2control, GC2_STOP); });
    EXPECT_EQ(run({1, 1}, 1), Called{1});
    EXPECT_EQ(last, 0);
}

TEST_F(Lists, AFunctionMayRunLists)
{
    bool inside = false;
    on_tile = [&](PWS* p) {
        called.push_back(p->G_entryno);
        if (!std::exchange(inside, true)) pmtfunc("0", "180", "9", "", "1", 0, nullptr);
    };
    EXPECT_EQ(run({1, 1}, 1), (Called{1, 9, 2}));
}

TEST_F(Lists, HalfAnEntryCallsNothing)
{
    ushort none = 0;
    pws->G_action = pws->exit_key = 1;
    pmtfunc(
        "0\xFF"
        "0\xFF"
        "0",
        "180\xFF"
        "180",
        "5", "", "", 0, &none);
    EXPECT_EQ(called, Called{5});
    called.clear();
    pmtfunc(
        "0\xFF"
        "0\xFF"
        "0",
        "180\xFF"
        "180\xFF"
        "180",
        "-5\xFF"
        "16389\xFF"
        "16389",
        "", "", 0, &none);
    EXPECT_EQ(called, (Called{5, 5, 5}));
}

// A list longer than its buffer ends between two entries, in all five buffers at the same one.
TEST_F(Lists, LongListsKeepWholeEntries)
{
    std::string sources, tiles, entries, whens;
    for (int i = 0; i < 40; ++i) {
        sources += "0\xFE";
        tiles += "180\xFE";
        entries += std::to_string(100 + i) + "\xFE";
        whens += "33562624\xFE";
    }
    set(rec::screen::p_sources, 2, sources);
    set(rec::screen::p_tiles, 2, tiles);
    set(rec::screen::p_entries, 2, entries);
    set(rec::screen::p_whens, 2, whens);
    loadpmtfuncs(pws->screenMMD);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(pws->pmt_tiles)).substr(0, 8),
              "180\xFF"
              "180\xFF");
    std::string words(reinterpret_cast<char*>(pws->pmt_whens));
    EXPECT_EQ((words.size() + 1) % 9, 0u) << "the last when word is cut";
}

TEST_F(Lists, NothingToDoOnLeavingIsRemembered)
{
    run({1}, EXIT_MOVED);
    EXPECT_EQ(pws->pmtrec[2]->no_exit_funcs & 1, 1);
}

TEST_F(Lists, IdleFunctionsRestWhenTheyDoNothing)
{
    cpn("0", pws->scr_sources, 9);
    cpn("180", pws->scr_tiles, 9);
    cpn("7", pws->scr_entries, 9);
    cpn(std::to_string(when_key(311 + 46)).c_str(), pws->scr_whens, 19);
    pws->scr_idle = pws->pmt_idle = 1;
    gbl->gbl_idle = 0;
    pws->G_action = 4;
    EXPECT_EQ(idlefunc(), 1);
    EXPECT_EQ(called, Called{7});
    EXPECT_EQ(pws->G_action, 4);
    cpn("1", pws->scr_whens, 19);
    EXPECT_EQ(idlefunc(), 0);
}

TEST_F(Lists, APromptsFunctionsLeaveTheCursorAlone)
{
    set(rec::screen::p_sources, 3, "0");
    set(rec::screen::p_tiles, 3, "180");
    set(rec::screen::p_entries, 3, "4");
    set(rec::screen::p_whens, 3, std::to_string(when_exit(1)));
    pws->pmtrec[3]->action = 0;
    pws->G_action = 1;
    EXPECT_EQ(pmt_exec(3, 1, 0), 0);
    EXPECT_EQ(called, Called{4});
    EXPECT_EQ(pws->G_prompt, 2);
    on_tile = [](PWS* p) {
        p->G_prompt = 1;
        ::set(p->G_control, GC_STAY);
    };
    pmt_exec(3, 1, 0);
    EXPECT_EQ(pws->G_prompt, 1);
}
