// Keys to search with, and what satisfies them.
#include "../record/company_fixture.h"
#include "rec/gl.h"
#include "rec/job.h"
#include "rec/name.h"
#include "rec/si.h"
#include "rec/tj.h"

constexpr u16 prompt = 10;

// Gives each test an open company, a seat with its screen, and a search header made ready by
// search_setup. The tests then take the part of a program: type keys, start a group, fill a slot
// and ask mch.
class Search : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        seated = desk.pws;
        seated->heap_handle = HeapCreate(0, 5000, 0);
        seated->screenRCD = rctmp();
        // stkeyEX files its keys under the prompt of the seat, so tests change this to type
        // elsewhere.
        seated->G_prompt = prompt;
        seated->G_fldlin = 1;
        sr.keyid = rctmp();
        search_setup(&sr);
    }
    void TearDown() override
    {
        // The seat came from desk, which goes with the fixture, so the pointer is dropped at the
        // end.
        Company::TearDown();
        seated = nullptr;
    }

    // What every program's setkey does; `help` is what it adds to each key that is offered.
    template <class Help>
    void type(const char* text, u32 flags, u32 modifier, Help&& help)
    {
        // Keys left from an earlier text would otherwise be tested too, as one header serves many
        // cases.
        clrkey(&sr);
        stkeyEX(&sr, text, flags, modifier);
        uchar key[101];
        // The first call passes 0 and the later ones 1, until no key is left. `help` runs while a
        // key is on offer, which is when a program would resolve it.
        for (u16 again = 0; srch_keyEX(&sr, prompt, again, key, flags, modifier); again = 1) help();
    }
    void type(const char* text, u32 flags = 0, u32 modifier = 0)
    {
        type(text, flags, modifier, [] {});
    }
    // What every program's test does before it offers the values of a group.
    void start_group()
    {
        // This comes first because it settles the last key and may change its sign; only then is
        // key_modif worth reading. It also sets the places to 0, so mch_key_seg must follow.
        mch(&sr, MCH_START);
        sr.fldno = sr.keys[1];
        sr.key_mod = sr.key_modif[1];
        sr.mch_key_seg = 1;
        // mch leaves these two alone, and the case before may have set them.
        sr.flag = sr.mult = 0;
    }
    // An answer of 2 counts as found: no "not" key has refused, and no value is left.
    static bool taken(i32 answer) { return answer != 1 && answer != -1; }

    Desk desk;
    SRH sr{};
};

TEST_F(Search, TextsNumbersDatesAndFlags)
{
    // Names the member of SRH that takes the value and, with it, the mode mch is called with.
    enum Slot { text, lines, number, decimal, day, flags, codes };
    const struct {
        const char* typed;
        Slot slot;
        const char* value;
        bool found;
    } cases[] = {
        {"boi", text, "Boise", true},
        {"boi", text, "New Boise", false},
        {"=boi", text, "Boise", false},
        {"=boise", text, "Boise", true},
        {"b*se", text, "Boise", true},
        {"b?ise", text, "Boise", true},
        {"!boi", text, "Boise", false},
        {"!boi", text, "Twin Falls", true},
        {"boi|twin", text, "Twin Falls", true},
        {"a to c", text, "Boise", true},
        {"a to b", text, "Boise", false},
        {"<c", text, "Boise", true},
        {"two", lines, "one\xFFtwo", true},
        {"!two", lines, "one\xFFtwo", false},
        {"three", lines, "one\xFFtwo", false},
        {"500", number, "500", true},
        {"5.", number, "500", true},
        {">=5.00", number, "499", false},
        {"4.5 to 5.5", number, "500", true},
        {"!5", number, "500", false},
        {"<>5", number, "501", true},
        {">500", number, "50001", true},
        {">500", number, "50000", false},
        {"100 TO 200", number, "20000", true},
        {"<0", number, "-1", true},
        {"500", decimal, "5.00", true},
        {"5|7", decimal, "7", true},
        {"5|7", decimal, "6", false},
        {"10/15/26", day, "101526", true},
        {">10/15/26", day, "101526", false},
        {"100126 TO 103126", day, "101526", true},
        {"!100126 TO 103126", day, "101526", false},
        {"0,A", flags, "0,2,A", true},
        {"0B", flags, "0,2,A", false},
        {"0!2", flags, "0,2,A", false},
        {"!3", flags, "0,2,A", true},
        {"cust", codes, "vendor,customer", true},
        {"emp", codes, "vendor,customer", false},
    };
    for (const auto& c : cases) {
        // 0x200000 gives the keys two decimals, so "500" typed plainly means 5.00 and ">500" means
        // above 500.00.
        type(c.typed, c.slot == number || c.slot == decimal ? PA_NUMBER | 0x200000
                      : c.slot == day                       ? u32(PA_DATE)
                      : c.slot == flags                     ? u32(SEARCH_LETTERS)
                                                            : 0);
        // Must come before a slot is filled, since MCH_START empties them all.
        start_group();
        uchar value[100];
        cpc(c.value, value, 99);
        u16 mode = MCH_TEXT;
        switch (c.slot) {
            case lines:
                // Lets the value be read as several lines, parted by byte 255.
                sr.mult = 1;
                [[fallthrough]];
            case text:
                sr.st_test = value;
                break;
            case number:
                // Here the value has its decimals in it already: 500 is 5.00.
                sr.di_test = s8btd(value), mode = MCH_NUMBER;
                break;
            case decimal:
                // The value is written with its point, and flag 0x10 has it shifted by the
                // decimals of the key, which makes 500 of "5.00".
                sr.st_test = value, sr.flag = 0x10, mode = MCH_NUMBER;
                break;
            case day:
                sr.lo_test = dttos(value), mode = MCH_DATE;
                break;
            case flags:
                // The slot is a short, and mch reads it back without a sign.
                sr.sh_test = i16(btflag(value)), mode = MCH_FLAGS;
                break;
            case codes:
                sr.st_test = value, mode = MCH_CODES;
                break;
        }
        EXPECT_EQ(taken(mch(&sr, mode)), c.found) << c.typed << " in " << c.value;
    }
}

TEST_F(Search, NotKeysWantToSeeEveryLine)
{
    const auto offer = [&](std::vector<const char*> values) {
        // Each list of values begins a new group, so a hit from the list before does not count.
        start_group();
        i32 answer = 1;
        for (const char* value : values) {
            uchar line[40];
            sr.st_test = cpn(value, line, 39);
            // With 2 the text is taken as a single line, and the other lines follow in calls of
            // their own.
            sr.mult = 2;
            // A program stops at 0 or below, so a hit that came too early would hide the lines
            // behind it.
            if ((answer = mch(&sr, MCH_TEXT)) <= 0) break;
        }
        return taken(answer);
    };
    type("!hay");
    EXPECT_TRUE(offer({"corn", "beans"}));
    EXPECT_FALSE(offer({"corn", "hay"}));
    type("corn|!hay");
    // "corn" satisfies the group, yet the answer is 2 and not 0, so "hay" is still offered and
    // refuses.
    EXPECT_FALSE(offer({"corn", "hay"}));
    type("beans");
    EXPECT_TRUE(offer({"corn", "beans"}));
    // The hit of the line above must not be remembered here.
    EXPECT_FALSE(offer({"corn"}));
}

TEST_F(Search, KeysOfSeveralPromptsStandInGroups)
{
    stkeyEX(&sr, "a|b", 0u);
    seated->G_prompt = 11;
    stkeyEX(&sr, "c", 0u);
    seated->G_prompt = prompt;
    stkeyEX(&sr, "d", 0u);  // in place of the first two
    // "a" and "b" are gone and "d" stands behind "c": a prompt typed again moves its group to the
    // end.
    EXPECT_EQ(sr.tot_keys, 2);
    EXPECT_EQ(sr.keys[1], 11);
    EXPECT_EQ(sr.keys[2], prompt);
    // The place that became free is cleared, not just left out of the count.
    EXPECT_EQ(sr.keys[3], 0);
    // An empty text takes the keys of its prompt away and leaves those of prompt 11.
    stkeyEX(&sr, "", 0u);
    EXPECT_EQ(sr.tot_keys, 1);
    EXPECT_EQ(clrkey(&sr), 0);
    EXPECT_EQ(sr.tot_keys, 0);
}

TEST_F(Search, NamesAndDocumentsBecomeAddresses)
{
    MMD* name = rcalc(db, rec::name::file);
    fdput(name, rec::name::id, 1, "101");
    fdput(name, rec::name::full_name, 1, "Smith Seed");
    const DMA smith = rcwrtd(db, name);
    type("101", SEARCH_NAME);
    start_group();
    // A plain "equal" without KEY_PATTERN shows that the number was found and the key now holds an
    // address.
    ASSERT_EQ(sr.key_mod, KEY_EQUAL);
    sr.dma1_test = smith;
    EXPECT_EQ(mch(&sr, MCH_ADDRESS), 0);
    start_group();
    // Any other address will do, as it is only compared and no record is read.
    sr.dma1_test = smith + 8;
    EXPECT_EQ(mch(&sr, MCH_ADDRESS), 1);

    type("smi", SEARCH_NAME);  // no such number: a text that the names begin with
    start_group();
    ASSERT_EQ(sr.key_mod, KEY_EQUAL | KEY_PATTERN);
    uchar full[] = "Smith Seed";
    sr.st_test = full;
    EXPECT_EQ(mch(&sr, MCH_TEXT), 0);

    // "jon" is no number, so the address found for 101 is turned back into the full name, and the
    // value must fit that whole.
    type("101|jon", SEARCH_NAME);  // together they are compared as texts
    start_group();
    ASSERT_NE(sr.key_mod, KEY_EQUAL);
    sr.st_test = full;
    EXPECT_EQ(mch(&sr, MCH_TEXT), 0);

    // The program resolves numbers of its documents and does not call again.
    stkeyEX(&sr, "5001", 0u);
    uchar key[101];
    ASSERT_TRUE(srch_keyEX(&sr, prompt, 0, key, 0u));
    EXPECT_STREQ(reinterpret_cast<char*>(sr.ck_ptr), "5001");
    const DMA invoice = 8000;
    // Address and size together tell settle that the key was resolved. Nothing is asked after
    // this, so the MCH_START in start_group has to take them over.
    std::memcpy(sr.ck_key, &invoice, sizeof invoice);
    sr.ck_addsize = 8;
    start_group();
    ASSERT_EQ(sr.key_mod, KEY_EQUAL);
    sr.dma1_test = invoice;
    EXPECT_EQ(mch(&sr, MCH_ADDRESS), 0);
}

TEST_F(Search, AccountsOfAJournalEntry)
{
    const auto account = [&](const char* number, const char* text) {
        MMD* gl = rcalc(db, rec::gl::file);
        fdput(gl, rec::gl::number, 1, number);
        fdput(gl, rec::gl::description, 1, text);
        return rcwrtd(db, gl);
    };
    // A profit centre is a record of the same file as the accounts; its number begins with a
    // point.
    const DMA cash = account("1000", "Cash"), sales = account("4000", "Sales"), north = account(".N", "North");
    MMD* entry = rcalc(db, rec::tj::file);
    rlput(entry, rec::tj::account, 1, cash);
    rlput(entry, rec::tj::account, 2, sales);
    rlput(entry, rec::tj::pc, 2, north);
    MMD* job = rcalc(db, rec::job::file);
    fdput(job, rec::job::number, 1, "J7");
    rlput(entry, rec::tj::job, 2, rcwrtd(db, job));
    Record invoice(rcalc(db, rec::si::file));
    rlput(invoice, 1, 1, rcwrtd(db, entry));
    fdput(invoice, 11, 1, "2");  // line 1 of the invoice posted line 2 of the entry
    const struct {
        const char* typed;
        u16 field;
        bool found;
    } cases[] = {{"4000", 11, true},    {"1000", 11, false},  {"1000", 0, true},     {"sal", 11, true},
                 {"4000.n", 11, true},  {"1000.n", 0, false}, {".n", 11, true},      {".x", 11, false},
                 {"!4000", 11, false},  {"!1000", 11, true},  {"4000+j7", 11, true}, {"4000.n+j7", 11, true},
                 {"1000+j7", 0, false}, {"+j7", 0, true},     {"!+j7", 11, false},   {"4000+j9", 11, false}};
    for (const auto& c : cases) {
        type(c.typed, 0, SEARCH_ACCOUNT);
        start_group();
        EXPECT_EQ(taken(mch_gl(db, &sr, invoice, 1, c.field)), c.found) << c.typed << " " << c.field;
    }
}
