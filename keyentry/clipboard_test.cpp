// Selecting, copying and pasting in fields.
#include "typing_fixture.h"

using typing_test::Typing;

struct Clipboard : Typing {
    void SetUp() override
    {
        Typing::SetUp();
        put_picture("~");
        field.options = PA_INSERT | PA_KEEP_CURSOR;
        field.start_cursor = 1;
    }
    // Lines of the prompt; the second one is being edited.
    void lines(std::initializer_list<const char*> texts, u64 action = 0)
    {
        pws->pmtrec[2]->lines = 6;
        pws->pmtrec[2]->action = action;
        field.options |= u32(action);
        field.options2 = u32(action >> 32);
        field.box_lines = 6;
        u16 line = 0;
        for (const char* text : texts) fdputf(nullptr, 2, ++line, text);
        go_to(2);
    }
    void go_to(u16 line)
    {
        pws->G_fldlin = field.box_line = line;
        put(line_of(line).c_str());
    }
    std::string line_of(u16 line) const { return std::string(ctext(fdget(nullptr, 2, line)).line()); }
    std::string all() const
    {
        std::string text;
        for (u16 line = 1; line <= fdlin(nullptr, 2); ++line) text += (line > 1 ? "|" : "") + line_of(line);
        return text;
    }
    void select(i16 line1, i16 x1, i16 line2, i16 x2)
    {
        pws->G_drag_prompt = 2;
        pws->G_drag_line1 = line1, pws->G_drag_x1 = x1, pws->G_drag_line2 = line2, pws->G_drag_x2 = x2;
    }
    static std::string clipboard()
    {
        OpenClipboard(0);
        const void* bytes = GlobalLock(GetClipboardData(CF_TEXT));
        const std::string text = bytes ? static_cast<const char*>(bytes) : "";
        CloseClipboard();
        return text;
    }
};

TEST_F(Clipboard, KeysSelectCopyCutAndPaste)
{
    const struct {
        const char *before, *keys, *after, *copied;
    } cases[] = {
        {"one two", "<+right><+right><+right><^c><end><^v><enter>", "one twoone", "one"},
        {"one two", "<+end><^x><enter>", "", "one two\r\n"},
        {"one two", "<end><+left><+left><+left><^x><home><^v><enter>", "twoone ", "two"},
        {"one two", "<+right><+right><+right>1<enter>", "1 two", nullptr},
        {"one two", "<+right><+right><+right><+left><del><enter>", "e two", nullptr},
        {"one two", "<end><+^left><bs><enter>", "one ", nullptr},
        {"one two", "<home><+home>x<right><bs><enter>", "xne two", nullptr},  // Shift had selected nothing
        {"one two", "<^c><enter>", "one two", "one two\r\n"},                 // without a selection: the line
    };
    for (const auto& c : cases) {
        put(c.before);
        pws->G_drag_x1 = 0;
        field.start_cursor = 1;
        press(c.keys);
        EXPECT_EQ(value(), c.after) << c.keys;
        if (!c.copied) continue;
        EXPECT_EQ(clipboard(), c.copied) << c.keys;
    }
}

TEST_F(Clipboard, PastedTextIsTakenWholeOrRefused)
{
    const std::string endless(300'000, '7');
    const struct {
        const char *picture, *clipboard, *after;
        u32 options = 0;
    } cases[] = {
        {">#######.##", "1,234.50 USD", "123450", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "(500.00)", "-50000", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "500-", "-50000", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "100.0000", "10000", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "12.345", "", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "1.234,50", "", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "10 of 20", "", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", endless.c_str(), "", PA_NUMBER | PA_DECIMALS_2},
        {"##/##/####", "12/05/2013", "12052013", PA_DATE},
        {"##/##/####", "Jan 5, 2025", "01052025", PA_DATE},
        {"##/##/####", "2025-01-05", "01052025", PA_DATE},
        {"##/##/####", "13/05/2025", "", PA_DATE},
        {"(###) ###-####", "call 206 555 1234 now", "2065551234"},
        {"(###) ###-####", "+1 (206) 555 1234", "2065551234"},
        {"(###) ###-####", "206 555 1234 ext. 5", ""},
        {"*****", "longer than it", ""},
        {"**********", "de la cruz", "DE LA CRUZ", PA_UPPER},
        {"**********", "\tred\tblue\t", "red blue"},  // cells of a spreadsheet
    };
    for (const auto& c : cases) {
        pf_test_clipboard(c.clipboard);
        put_picture(c.picture);
        put("");
        field.options = PA_INSERT | c.options;
        press("<^v><enter>");
        EXPECT_EQ(value(), c.after) << c.picture << " " << c.clipboard;
    }
    put_picture("*****");
    put("abc");
    field.options = PA_INSERT | PA_KEEP_CURSOR;
    field.start_cursor = 2;
    for (const auto& [copied, after] : {std::pair{"12345", "abc"}, {"12", "a12bc"}}) {
        pf_test_clipboard(copied);
        press("<^v><enter>");
        EXPECT_EQ(value(), after);
    }
}

TEST_F(Clipboard, PastedTextTakesThePlaceOfTheOldValue)
{
    const struct {
        const char *picture, *before, *clipboard, *after;
        u32 options = 0;
    } cases[] = {
        {">#######.##", "10025", "$ 200.08", "20008", PA_NUMBER | PA_DECIMALS_2},  // a refused "$" keeps the selection
        {"(###) ###-####", "2065551234", "(415) 222 3333", "4152223333"},
        {"********", "old", "new", "new", PA_SECRET | PA_STARS},
    };
    for (const auto& c : cases) {
        pf_test_clipboard(c.clipboard);
        put_picture(c.picture);
        put(c.before);
        field.options = PA_INSERT | c.options;
        press("<^v><enter>");
        EXPECT_EQ(value(), c.after) << c.picture;
    }
}

TEST_F(Clipboard, AmountsAreCopiedWithTheirPoint)
{
    const struct {
        const char *value, *keys, *copied;
    } cases[] = {
        {"20008", "<^c><enter>", "200.08\r\n"},
        {"-7", "<^c><enter>", "-.07\r\n"},
        {"20008", "<home><+right><+right><+right><^c><enter>", "200"},
    };
    put_picture(">#######.##");
    for (const auto& c : cases) {
        put(c.value);
        field.options = PA_INSERT | PA_NUMBER | PA_DECIMALS_2;
        press(c.keys);
        EXPECT_EQ(clipboard(), c.copied) << c.keys;
    }
}

TEST_F(Clipboard, SecretsStayInTheirField)
{
    pf_test_clipboard("before");
    put("hidden");
    for (const u32 how : {u32(PA_SECRET), u32(PA_SECRET | PA_STARS)}) {
        field.options = PA_INSERT | PA_KEEP_CURSOR | how;
        press("<+end><^c><^x><enter>");
        EXPECT_EQ(clipboard(), "before");
        EXPECT_EQ(value(), "hidden");
    }
}

TEST_F(Clipboard, SelectionsOverSeveralLines)
{
    const struct {
        i16 line1, x1, line2, x2;
        const char *copied, *left;
    } cases[] = {
        {1, 1, 3, 6, "first\r\nsecond\r\nthird\r\n", "|||last"},
        {1, 5, 2, 3, "t\r\nse\r\n", "firs|cond|third|last"},
        {2, 3, 1, 5, "t\r\nse\r\n", "firs|cond|third|last"},
        {2, 2, 2, 4, "ec", "first|sond|third|last"},
    };
    for (const auto& c : cases) {
        lines({"first", "second", "third", "last"});
        select(c.line1, c.x1, c.line2, c.x2);
        press("<^c><esc>");
        EXPECT_EQ(clipboard(), c.copied);
        EXPECT_EQ(all(), "first|second|third|last");
        select(c.line1, c.x1, c.line2, c.x2);
        press("<^x><esc>");
        EXPECT_EQ(all(), c.left) << "from " << c.line1 << "," << c.x1;
        EXPECT_FALSE(selection_of(pws));
        fddel(nullptr, 2, 0);
    }
}

TEST_F(Clipboard, ALongLineIsKeptWhole)
{
    const std::string longer(2000, 'x');
    lines({"first", longer.c_str()});
    select(2, 1, 2, 11);
    press("<^x><esc>");
    EXPECT_EQ(value().size(), 1990u);
    EXPECT_EQ(line_of(2).size(), 1990u);
}

TEST_F(Clipboard, SeveralLinesArePasted)
{
    constexpr u64 text = u64(PAH_JOIN_LINES) | PA_CONTROL;
    const struct {
        const char* clipboard;
        u16 cursor;
        u64 action;
        const char* after;
        u16 cursor_after;
    } cases[] = {
        {"A\r\nB", 3, 0, "first|seA|thBird", 4},          // one below the other, in the same column
        {"A\r\nB", 3, text, "first|seA|Bcond|third", 2},  // a longer text makes room
        {"A\r\n\r\nB", 1, text, "first|A||Bsecond|third", 2},
        {"A\r\nB\r\n", 7, text, "first|secondA|B||third", 1},
        {"A\r\nB\r\n", 1, 0, "first|A|B", 2},      // whole lines take the place of whole lines
        {"A\r\n", 3, 0, "first|second|third", 4},  // typed into this line, which is stored when it is left
    };
    for (const auto& c : cases) {
        lines({"first", "second", "third"}, c.action);
        pf_test_clipboard(c.clipboard);
        field.start_cursor = i16(c.cursor);
        press("<^v><esc>");
        EXPECT_EQ(all(), c.after) << c.clipboard;
        EXPECT_EQ(field.cursor, c.cursor_after) << c.clipboard;
        fddel(nullptr, 2, 0);
        field.options2 = 0;
        field.options = PA_INSERT | PA_KEEP_CURSOR;
    }
}

TEST_F(Clipboard, AColumnIsPastedOverAnother)
{
    put_picture(">#######.##");
    lines({"100", "200", "300", "400"}, PA_NUMBER | PA_DECIMALS_2);
    rlput(nullptr, 2, 3, 77);
    pf_test_clipboard("11.50\r\n7.00\r\n1,300.75\r\n");
    press("<^v><esc>");
    EXPECT_EQ(all(), "100|1150|700|130075");
    EXPECT_EQ(rlget(nullptr, 2, 3), 0u) << "what the old text stood for";
}

TEST_F(Clipboard, AccountsArePastedOverOthers)
{
    uchar lists_by_star[] = "*";
    lines({"1400", "1000", "6000", "5000"});
    field.exit_chars = lists_by_star;
    pf_test_clipboard("1010\r\n6010");
    press("<^v><esc>");
    EXPECT_EQ(all(), "1400|1010|6010|5000");
    pf_test_clipboard("101\t0");  // with the figure that stood beside it
    press("<^v><esc>");
    EXPECT_EQ(all(), "1400|1010|6010|5000");
}

TEST_F(Clipboard, LinesOfATextAreSplitAndJoined)
{
    constexpr u64 text = u64(PAH_JOIN_LINES) | PA_CONTROL;
    const struct {
        u16 line, cursor;
        const char *keys, *after;
        u16 exit;
    } cases[] = {
        {2, 4, "<enter>", "first|sec|ond|third", EXIT_ENTER}, {2, 7, "<del><esc>", "first|secondthird", EXIT_ESC},
        {2, 1, "<bs><esc>", "firstsecond|third", EXIT_ESC},   {1, 1, "<bs><esc>", "first|second|third", EXIT_ESC},
        {3, 6, "<del><esc>", "first|second|third", EXIT_ESC},
    };
    for (const auto& c : cases) {
        lines({"first", "second", "third"}, text);
        go_to(c.line);
        field.start_cursor = i16(c.cursor);
        EXPECT_EQ(press(c.keys), c.exit);
        EXPECT_EQ(all(), c.after) << c.keys << " in " << c.line;
        fddel(nullptr, 2, 0);
    }
}
