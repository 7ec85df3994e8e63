// What programs of the seed and hay editions ask of the life that all records share.
#include "making.h"
#include "doubled_line.h"
#include "photos.h"
#include "proposals.h"
#include "program_fixture.h"
#include "rec/gj.h"
#include "rec/gl.h"
#include "rec/dd.h"
#include "rec/lot.h"
#include "rec/modification.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/tj.h"
#include "rec/variety.h"

using namespace document;

namespace
{

template <class Block>
struct Program : Visible {  // with a screen on which nothing stands yet
    Program()
    {
        edition = "SEED";
        labels = {"NO", "FL", "DT", "@", "!", "IN"};
    }
    template <class Kind>
    void start(std::span<const Prompt> table)
    {
        m = std::make_unique<Kind>(pws, block);
        map_prompts(*m, table);
        begin(*m);
    }
    DMA make(u16 file, const char* number) const
    {
        MMD* record = rcalc(db, file);
        fdput(record, 1, 1, number);
        const DMA address = rcwrtd(db, record);
        krt_commit();
        return address;
    }
    Record on_file(DMA address) const
    {
        krt_end_read();
        return Record(rcred(db, address));
    }
    Block block{};
    std::unique_ptr<Kept> m;
};

class Listed : public Kept  // what these tests don't look at
{
public:
    using Kept::Kept;
    Counter counter() const override { return {}; }
    PickList make_list() const override { return PickList(pws, {}); }
    void list_row(PickList&, DMA, const Filed&) override {}
    void look_up(u16) override {}
};

// ---- Varieties: codes among which some are the system's

struct plain_static : kept_static {
    kept_pmt pmt;
};
constexpr Prompt variety_prompts[] = {
    {"NO", &kept_pmt::p_NO, slots::text(rec::variety::number)},
    {"FL", &kept_pmt::p_FL, slots::status()},
};
constexpr Kind varieties = {.screen = "VARIETY",
                            .file_name = "INVENTORY",
                            .title = "Variety",
                            .menu_title = "Variety",
                            .file = &GBL::invfile,
                            .index = &GBL::invix1,
                            .status = {.codes = rec::variety::codes, .marks = {"0", "1", "RF"}},
                            .taken = Taken::quietly,
                            .background = sizeof(plain_static)};
struct Variety : Listed {
    Variety(PWS* p, plain_static& b) : Listed(varieties, p, p->G_dbapl, b, b.pmt) {}
    std::unique_ptr<Kept> over(PWS* own, kept_static& copy) const override
    {
        return std::make_unique<Variety>(own, static_cast<plain_static&>(copy));
    }
};

struct Varieties : Program<plain_static> {
    void SetUp() override
    {
        Program::SetUp();
        start<Variety>(variety_prompts);
    }
    std::string codes_of(const char* number) const
    {
        return text(on_file(find_text(db, gbl->invix1[db], number)), rec::variety::codes);
    }
};

}  // namespace

TEST_F(Varieties, CodesStayAsTypedButForThoseOfTheSystem)
{
    type(*m, "NO", "CLOVER17");
    type(*m, "FL", "NDP,1,DRM");
    file(*m);
    EXPECT_EQ(codes_of("CLOVER17"), "NDP,1,DRM") << told;

    document::open(*m, m->numbered("CLOVER17"));
    EXPECT_EQ(shown("FL"), "NDP,1,DRM");
    EXPECT_EQ(m->status(), STATUS_CLOSED);
    type(*m, "FL", "NDP,1,CHM");
    file(*m);
    EXPECT_EQ(codes_of("CLOVER17"), "NDP,1,CHM,RF");

    document::open(*m, m->numbered("CLOVER17"));
    copy_shown(*m);
    EXPECT_EQ(shown("FL"), "NDP,CHM");
    type(*m, "NO", "CLOVER17");
    told.clear();
    file(*m);
    EXPECT_EQ(codes_of("CLOVER18"), "NDP,CHM") << "a used number is raised";
    EXPECT_EQ(told, "");
}

TEST_F(Varieties, ALentLockComesBackWithWhatWasTypedMeanwhile)
{
    type(*m, "NO", "CLOVER40");
    type(*m, "FL", "NDP");
    file(*m);
    const DMA clover = m->numbered("CLOVER40");
    document::open(*m, clover);
    type(*m, "FL", "CHM");
    lend_lock(*m);
    EXPECT_FALSE(m->block.locked);
    {
        const Record lot_screen(rcredl(db, clover));
        ASSERT_TRUE(lot_screen);
        fdput(lot_screen, rec::variety::number, 1, "CLOVER41");
        rcwrt(db, lot_screen);
        krt_commit();
    }
    EXPECT_EQ(shown("FL"), "CHM");
    file(*m);
    EXPECT_EQ(codes_of("CLOVER41"), "CHM,RF") << told;
}

TEST_F(Varieties, ProgramsThatDriveTheScreenAreAskedNothing)
{
    type(*m, "NO", "CLOVER50");
    file(*m);
    gbl->G_environment |= ENV_ASK_REFILE;
    for (const bool driven : {false, true}) {
        questions = 0;
        document::open(*m, m->numbered("CLOVER50"));
        type(*m, "FL", "NDP");
        pws->G_auto_mode = driven ? 10 : 0;
        file(*m);
        EXPECT_EQ(questions, driven ? 0 : 1);
        EXPECT_EQ(codes_of("CLOVER50").starts_with("NDP"), driven) << told;
        questions = 0;
        EXPECT_EQ(user_agrees("Total is zero - file anyway"), driven);
        EXPECT_EQ(user_abandons(), driven);
        EXPECT_EQ(questions, driven ? 0 : 2);
        pws->G_auto_mode = 0;
    }
    gbl->G_environment &= ~ENV_ASK_REFILE;
}

TEST_F(Varieties, AStatusHas32Bits)
{
    constexpr Status status{.at = -14, .high = -22};
    const Record bill(rcalc(db, 20));
    status.put(bill, 0x80000203);
    EXPECT_EQ(status.of(bill), 0x80000203);
    EXPECT_EQ(fixget<u16>(bill, -14), 0x203);
    EXPECT_EQ(status.shown(bill), "0,1,9,V");
}

TEST_F(Varieties, TheCounterThatGaveTheNumberMoves)
{
    const auto keep = [&](const char* screen, const char* next) {
        MMD* counters = rcalc(db, rec::dd::file);
        fdput(counters, rec::dd::name, 1, screen);
        fixput<u16>(counters, rec::dd::kind, rec::dd::k_modification);
        fdput(counters, rec::modification::label, 1, "NO");
        fdput(counters, rec::modification::counters, 1, next);
        rcwrtd(db, counters);
        krt_commit();
    };
    keep("IC", "500");
    keep("GJ", "900");
    constexpr Counter counter{{"receiver", "pn"}, {"process", "pn"}, {"ic", "no"}, {"gj", "no"}};
    uchar next[102];
    EXPECT_STREQ(reinterpret_cast<char*>(next_number(db, counter, next, 99)), "500");
    move_counter(db, counter, "500");
    EXPECT_STREQ(reinterpret_cast<char*>(next_number(db, counter, next, 99)), "501");
    EXPECT_STREQ(reinterpret_cast<char*>(next_number(db, {"gj", "no"}, next, 99)), "900");
}

TEST_F(Varieties, PhotosStandBesideTheEnlargedOne)
{
    const std::string picture = "Z:" + std::string(std::getenv("KAV_SOURCE")) + "/company/screen.png";
    const std::string files[] = {picture, "Z:/gone.png", "Z:/analysis.pdf", picture};
    const u16 paths = u16(pmtlbl("IN") + 2), first = u16(paths + 1), large = u16(paths + 2), beside = u16(paths + 3);
    for (u16 line = 1; line <= 4; ++line) set_line(paths, line, files[line - 1].c_str());
    photo_static state{};
    Photos photos(*m, state,
                  {.page = 5,
                   .paths = paths,
                   .first = first,
                   .large = large,
                   .beside = beside,
                   .first_beside = 1,
                   .most = 15,
                   .printer = pmtlbl("@"),
                   .icon = "pdf_logo.bmp"});
    const auto file_on = [](u16 prompt) {
        const std::string code = text(nullptr, prompt);
        return code.empty() ? code : code.substr(4, code.find(',') - 4);
    };
    photos.show();
    EXPECT_EQ(file_on(first), picture);
    photos.enlarge();
    EXPECT_EQ(file_on(large), picture);
    EXPECT_EQ(file_on(beside), picture);
    EXPECT_EQ(file_on(u16(beside + 1)), "") << "a click on a place asks for the photo of that line";
    EXPECT_EQ(file_on(u16(beside + 2)), "pdf_logo.bmp");
    EXPECT_EQ(file_on(u16(beside + 3)), picture);
    photos.leave();
    EXPECT_EQ(file_on(beside), "");
    EXPECT_EQ(shown("@"), "Add:");
}

// ---- Lots: long numbers, each once in its variety

namespace
{

constexpr Prompt lot_prompts[] = {{"NO", &kept_pmt::p_NO, slots::text(rec::lot::number)},
                                  {"IN", {As::nothing, Find::nothing}}};
constexpr Kind lots = {.screen = "LOT",
                       .file_name = "LOT",
                       .title = "Lot",
                       .menu_title = "Lot",
                       .file = &GBL::lotfile,
                       .index = &GBL::lotix1,
                       .number_length = 40};
struct Lot : Listed {
    Lot(PWS* p, plain_static& b) : Listed(lots, p, p->G_dbapl, b, b.pmt) {}
    const char* taken_by(ctext number) const override
    {
        const DMA other = numbered_within(dbcur, index(), number, rlget(nullptr, pmtlbl("IN"), 1));
        return other && other != block.address ? "Lot" : nullptr;
    }
    bool write_own() override
    {
        rlput(block.record, rec::lot::variety, 1, rlget(nullptr, pmtlbl("IN"), 1));
        return true;
    }
};
struct Lots : Program<plain_static> {
    void SetUp() override
    {
        Program::SetUp();
        start<Lot>(lot_prompts);
    }
    std::string file_in(DMA variety, const char* number)
    {
        type(*m, "NO", number);
        rlput(nullptr, pmtlbl("IN"), 1, variety);
        file(*m);
        std::string numbers;
        krt_end_read();
        for (DMA lot = mlfirst(db, rec::lot::file); lot; lot = mlget(db, lot)) {
            const Record record = on_file(lot);
            if (rlget(record, rec::lot::variety, 1) == variety) numbers += text(record, rec::lot::number) + " ";
        }
        return numbers;
    }
};

}  // namespace

TEST_F(Lots, NumbersAreUniqueWithinTheirVariety)
{
    const DMA alfalfa = make(rec::variety::file, "ALFALFA"), clover = make(rec::variety::file, "CLOVER");
    const std::string number = "2026-NORTH-FIELD-LOWER-SILO-17";
    EXPECT_EQ(file_in(alfalfa, number.c_str()), number + " ") << told;
    EXPECT_EQ(file_in(clover, number.c_str()), number + " ");
    EXPECT_EQ(told, "");
    EXPECT_EQ(file_in(alfalfa, number.c_str()), number + " 2026-NORTH-FIELD-LOWER-SILO-18 ");
    EXPECT_NE(told.find(number + " has been used.\rAssigning 2026-NORTH-FIELD-LOWER-SILO-18"), told.npos) << told;
}

TEST_F(Lots, AreMadeWithoutAScreenToo)
{
    const DMA alfalfa = make(rec::variety::file, "ALFALFA"), clover = make(rec::variety::file, "CLOVER");
    for (const auto& [variety, number] : {std::pair{alfalfa, "2026-NORTH-FIELD-LOWER-SILO-17"},
                                          {clover, "2026-NORTH-FIELD-LOWER-SILO-17"},
                                          {alfalfa, "2026-NORTH-FIELD-LOWER-SILO-18"}}) {
        Making lot(db, places::lots);
        rlput(lot.record(), rec::lot::variety, 1, variety);
        ASSERT_TRUE(lot.commit("2026-NORTH-FIELD-LOWER-SILO-17"));
        EXPECT_EQ(lot.number(), number);
    }
}

// ---- Orders: seed on lines, and something to mend before they are shown

namespace
{

constexpr Prompt order_prompts[] = {{"NO", &kept_pmt::p_NO, slots::text(rec::seed_po::number)},
                                    {"IN+1", slots::seed(rec::seed_po::variety, rec::seed_po::lot)}};
constexpr Kind orders = {.screen = "PO",
                         .file_name = "PO",
                         .title = "Order",
                         .menu_title = "Order",
                         .file = &GBL::pofile,
                         .index = &GBL::poix1,
                         .background = sizeof(plain_static)};
struct Order : Listed {
    Order(PWS* p, plain_static& b) : Listed(orders, p, p->G_dbapl, b, b.pmt) {}
    DMA mended = 0;  // the variety that lists the order when it is looked at
    bool fails = false;
    void touches_to_mend(Touched& t) const override { t.address(mended); }
    bool mend() override { return list_in(dbcur, mended, rec::variety::expecting, block.address, true) && !fails; }
    std::unique_ptr<Kept> over(PWS* own, kept_static& copy) const override
    {
        return std::make_unique<Order>(own, static_cast<plain_static&>(copy));
    }
};
struct Orders : Program<plain_static> {
    void SetUp() override
    {
        Program::SetUp();
        start<Order>(order_prompts);
        variety = make(rec::variety::file, "ALFALFA");
        lot = make(rec::lot::file, "N17");
    }
    DMA variety = 0, lot = 0;
};

}  // namespace

TEST_F(Orders, SeedStandsOnLinesWithItsLot)
{
    type(*m, "NO", "3101");
    type(*m, "IN", "ALFALFA.N17");
    const u16 column = pmtlbl("IN");
    for (const u16 line : {1, 3}) rlput(nullptr, column, line, variety);
    rlput(nullptr, u16(column + 1), 1, lot);
    file(*m);
    document::open(*m, m->numbered("3101"));
    EXPECT_EQ(shown("IN"), "ALFALFA.N17") << told;
    EXPECT_EQ(shown("IN", 3), "ALFALFA");
    EXPECT_EQ(rlget(nullptr, u16(column + 1), 1), lot);

    const auto finds = [&](const char* key) {
        clear(*m);
        type(*m, "IN", key);
        set_key(*m);
        const Record found(next_match(*m, 1));
        return found != nullptr;
    };
    EXPECT_TRUE(finds("ALFALFA"));
    EXPECT_TRUE(finds("N17"));
    EXPECT_FALSE(finds("CLOVER"));
}

TEST_F(Orders, WhatIsProposedFollowsUntilSomebodyTypes)
{
    const u16 column = pmtlbl("IN");
    const LineRun run{column, column};
    propose(column, 1, "ALFALFA");
    propose(column, 1, "CLOVER");
    EXPECT_EQ(shown("IN"), "CLOVER");
    type(*m, "IN", "CORN", 2);
    open_line(run, 1);
    copy_columns(m->block, run, 3, 4);
    for (const u16 line : {2, 3, 4}) propose(column, line, "WHEAT");
    EXPECT_EQ(shown("IN", 2), "WHEAT");
    EXPECT_EQ(shown("IN", 3), "CORN");
    EXPECT_EQ(shown("IN", 4), "CORN") << "a typed value is doubled with its line";
    remove_line(run, 2);
    EXPECT_TRUE(was_typed(column, 2));
    cpn("WHEAT", pws->G_kout, 99);
    propose(column, 5, "WHEAT");
    type(*m, "IN", "WHEAT", 5);
    EXPECT_TRUE(was_typed(column, 5)) << "whoever types what was proposed means it";
    set_line(column, 5, "");
    propose(column, 5, "OATS");
    EXPECT_EQ(shown("IN", 5), "OATS") << "an empty one says nothing";

    type(*m, "NO", "3105");
    rlput(nullptr, column, 2, variety);
    file(*m);
    document::open(*m, m->numbered("3105"));
    propose(column, 2, "OATS");
    EXPECT_EQ(shown("IN", 2), "ALFALFA") << "what is on file was agreed";
}

TEST_F(Orders, AVarietyIsHeldWithoutThem)
{
    const DMA order = make(rec::seed_po::file, "3101");
    ASSERT_TRUE(list_in(db, variety, rec::variety::expecting, order, true));
    krt_commit();
    Touched touched;
    ASSERT_TRUE(touched.hold(db, [&](Touched& t) { t.address(variety); }));
    EXPECT_EQ(touched.records().size(), 1u) << "the order of another clerk is locked as well";
}

// As many as all screens together may have open.
TEST_F(Orders, AsManyAreHeldAsTheSalesOfABusyLot)
{
    std::vector<DMA> sales(10500);
    for (DMA& sale : sales) {
        MMD* const record = rcalc(db, rec::seed_po::file);
        fdput(record, 1, 1, "3101");
        sale = rcwrtd(db, record);
    }
    krt_commit();
    Touched touched;
    ASSERT_TRUE(
        touched.hold(db, [&](Touched& t) { std::ranges::for_each(sales, [&](DMA sale) { t.address(sale); }); }));
    const Record last(rcredl(db, sales.back()));
    ASSERT_TRUE(last && copy_of(last)) << "there is no room left to work with them";
    fdput(last, 1, 1, "3102");
    EXPECT_TRUE(rcwrt(db, last));
    krt_commit();
    EXPECT_EQ(text_in(on_file(sales.back()), 1), "3102");
}

TEST_F(Orders, WhatMustFollowIsMendedBeforeTheyAreShown)
{
    const DMA order = make(rec::seed_po::file, "3101");
    auto& program = static_cast<Order&>(*m);
    const auto listed = [&] { return rllin(on_file(variety), rec::variety::expecting); };
    program.mended = variety;
    program.fails = true;
    document::open(*m, order);
    EXPECT_EQ(shown("NO"), "3101");
    EXPECT_EQ(listed(), 0);

    program.fails = false;
    PWS* const other = CreatePWS(nullptr);  // somebody at another screen has it
    raise_use(other);
    set_thread_dbcur(db);
    Record theirs(rcredl(db, variety));
    PutPWS(pws);
    document::open(*m, order);
    EXPECT_EQ(shown("NO"), "3101");
    EXPECT_EQ(listed(), 0);
    EXPECT_EQ(told, "") << "it can wait";
    PutPWS(other);
    theirs.reset();
    PutPWS(pws);
    document::open(*m, order);
    EXPECT_EQ(listed(), 1);
    EXPECT_FALSE(m->block.locked);
}

// ---- Processing: its entries stand in a document of the general journal, with which it shares its numbers

namespace
{

struct load_static : posted_static {
    posted_pmt pmt;
};
constexpr Prompt load_prompts[] = {{"NO", &posted_pmt::p_NO, slots::text(rec::process::number)},
                                   {"DT", &posted_pmt::p_DT, slots::entry_date()},
                                   {"FL", &posted_pmt::p_FL, slots::status()}};
constexpr Kind loads = {.screen = "PROCESS",
                        .file_name = "PROCESS",
                        .title = "Load",
                        .menu_title = "Load",
                        .file = &GBL::procfile,
                        .index = &GBL::procix1,
                        .status = {rec::process::status},
                        .background = sizeof(load_static),
                        .entry_kind = TJ_JOURNAL};

struct Posting {  // plain data, since the program goes on in the background
    DMA seed, cash;
    i64 cents;         // of the load, and half as much for cleaning it
    bool in_pairs;     // how its entries leave the books
    u16 not_reversed;  // from this line on
};
Posting posted;

class Load final : public Posted
{
public:
    Load(PWS* p, load_static& b) : Posted(loads, p, p->G_dbapl, b, b.pmt) {}
    Counter counter() const override { return {}; }
    PickList make_list() const override { return PickList(pws, {}); }
    void list_row(PickList&, DMA, const Filed&) override {}
    void look_up(u16) override {}
    DMA entries_of(MMD* load) const override { return rlget(load, rec::process::gj, 1); }
    u16 numbering_file() const override { return gbl->gjfile[dbcur]; }
    const char* taken_by(ctext number) const override
    {
        if (const char* const own = Kept::taken_by(number)) return own;
        const DMA other = find_text(dbcur, gbl->gjix1[dbcur], number);
        return other && (!block.record || other != entries_of(block.record)) ? "Journal entry" : nullptr;
    }
    bool reverses(u16 line) const override { return !posted.not_reversed || line < posted.not_reversed; }
    bool reverses_in_pairs() const override { return posted.in_pairs; }
    bool write_own() override
    {
        if (!entries_of(block.record)) {
            Making in_journal(dbcur, places::journal_documents, block.address);
            if (!in_journal.keep(text_of(pmt.p_NO))) return false;
            rlput(block.record, rec::process::gj, 1, in_journal.address());
        }
        const auto post = [this](i64 cents, u16 flags) {
            JournalMap map;
            map.add(cents, {{posted.seed}, 0, 0, 0, 0, 0});
            map.add(-cents, {{posted.cash}, 0, 0, 0, 0, 0});
            return map.file(*this, dttos(text_of(pmt.p_DT)), flags) != 0;
        };
        return post(posted.cents, TJ_ORDINARY) && post(posted.cents / 2, TJ_SECOND);
    }
    std::unique_ptr<Kept> over(PWS* own, kept_static& copy) const override
    {
        return std::make_unique<Load>(own, static_cast<load_static&>(copy));
    }
};

struct Loads : Program<load_static> {
    void SetUp() override
    {
        Program::SetUp();
        posted = {make(rec::gl::file, "1300"), make(rec::gl::file, "1000"), 1000, false, 0};
        start<Load>(load_prompts);
    }
    void file_load(const char* number)
    {
        type(*m, "NO", number);
        type(*m, "DT", "11052026");
        file(*m);
    }
    void end_as(char fate)
    {
        ending = fate;
        const Step step;
        end(*m);
    }
    // How many entries the journal's document has, and what the seed is worth.
    std::string books_of(const char* number) const
    {
        krt_end_read();
        const Record load = on_file(find_text(db, gbl->procix1[db], number));
        const Record list = load ? on_file(rlget(load, rec::process::gj, 1)) : Record();
        return (list ? text(list, rec::gj::number) + ", " + std::to_string(rllin(list, POSTED_ENTRIES)) + " entries, "
                     : std::string("none, ")) +
               std::to_string(krt_balance(db, posted.seed));
    }
};

}  // namespace

TEST_F(Loads, EntriesStandInTheJournalsDocument)
{
    make(rec::gj::file, "800");
    file_load("800");
    EXPECT_EQ(books_of("801"), "801, 2 entries, 1500") << told;
    const DMA load = m->numbered("801"), list = rlget(on_file(load), rec::process::gj, 1);

    document::open(*m, load);
    EXPECT_EQ(shown("DT"), "11052026");
    posted.cents = 3000;
    type(*m, "DT", "11062026");
    file(*m);
    EXPECT_EQ(books_of("801"), "801, 2 entries, 4500") << told;
    EXPECT_EQ(rlget(on_file(load), rec::process::gj, 1), list) << "the journal keeps the document";

    document::open(*m, load);
    end_as('V');
    EXPECT_EQ(books_of("801"), "801, 4 entries, 0") << told;
    EXPECT_EQ(fixget<u16>(on_file(list), rec::gj::status), STATUS_VOID);
    document::open(*m, load);
    end_as('U');
    EXPECT_EQ(books_of("801"), "801, 2 entries, 4500") << told;
    document::open(*m, load);
    end_as('D');
    EXPECT_EQ(books_of("801"), "none, 0") << told;
    EXPECT_FALSE(on_file(list));
}

TEST_F(Loads, AreMadeWithoutAScreenToo)
{
    make(rec::gj::file, "800");
    Making load(db, places::processes);
    ASSERT_TRUE(load.keep("800"));
    EXPECT_EQ(load.number(), "801") << "the journal has that one";
    Making in_journal(db, places::journal_documents, load.address());
    ASSERT_TRUE(in_journal.commit(load.number().c_str()));
    EXPECT_EQ(in_journal.number(), "801");
}

TEST_F(Loads, AreOfTheDayOnWhichSomebodyBegins)
{
    clear(*m);  // the screen stands open overnight
    const u16 today = gbl->G_sys_date;
    gbl->G_sys_date = u16(today + 1);
    type(*m, "FL", "5");
    EXPECT_EQ(dttos(shown("DT").c_str()), today + 1);
    EXPECT_EQ(shown("FL"), "5");
    gbl->G_sys_date = u16(today + 2);
    type(*m, "FL", "7");
    EXPECT_EQ(dttos(shown("DT").c_str()), today + 1) << "what was begun stays as it is";
    gbl->G_sys_date = today;
}

TEST_F(Loads, LeaveTheBooksAsTheirProgramSays)
{
    const auto entries = [&] {  // in their order: entry, its reversal, entry that only left the books
        const Record list = on_file(rlget(on_file(m->numbered("5")), rec::process::gj, 1));
        std::string kinds;
        for (u16 line = 1; line <= rllin(list, POSTED_ENTRIES); ++line) {
            const Record entry = on_file(rlget(list, POSTED_ENTRIES, line));
            const bool is_reversed = fixget<u16>(entry, rec::tj::flags) & rec::tj::f_reversed;
            kinds += s8btd(fdget(entry, rec::tj::amount, 1)) < 0 ? 'r' : is_reversed ? 'e' : 'u';
        }
        return kinds;
    };
    struct Way {
        bool in_pairs;
        u16 not_reversed;
        const char* stand;
    };
    file_load("5");
    for (const Way way : {Way{false, 0, "eerr"}, Way{true, 0, "erer"}, Way{false, 2, "er"}, Way{false, 1, "u"}}) {
        posted.in_pairs = way.in_pairs;
        posted.not_reversed = way.not_reversed;
        document::open(*m, m->numbered("5"));
        end_as('V');
        EXPECT_EQ(entries(), way.stand) << told;
        EXPECT_EQ(krt_balance(db, posted.seed), 0);
        document::open(*m, m->numbered("5"));
        end_as('U');
        EXPECT_EQ(books_of("5"), "5, 2 entries, 1500") << told;
    }
}
