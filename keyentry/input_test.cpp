// What keys do to the value of a field.
#include "own_attributes.h"
#include "typing_fixture.h"

using typing_test::Typing;

// The point is not stored with an amount: 12.50 is filed as "1250", and the last two digits are
// always the decimals.
constexpr u32 cents = PA_NUMBER | PA_DECIMALS_2;

// One row is one visit to a field: the picture and old value are set up, the keys are pressed, and
// value, cursor and exit code are compared. Members from options on have defaults, so a plain row
// can stop after its exit code.
struct Case {
    const char *picture, *before, *keys, *after;
    // The cursor counts from 1 and counts places of the value, not literals of the picture: ten
    // digits in "(###) ###-####" leave it at 11, not at 15.
    u16 cursor, exit;
    u32 options = 0;
    // Attributes from the upper half of the 64-bit set, such as PAH_TIME. They stand apart from
    // options because the field keeps them in a second 32-bit word.
    u64 high = 0;
    const char* allowed = nullptr;
};

// Keys beyond the picture's room are dropped, so "abcdef" in three places leaves "abc". With
// PA_FULL_ENDS the third letter itself ends the field, which is why that row has no Enter.
// Insertion is on at the start of each row; after <^q> typed letters overwrite, so XY takes the
// place of "ab" and the c remains.
static const Case plain[] = {
    // the first key replaces what was there; a cursor key keeps it
    {"**********", "OLD", "new<enter>", "new", 4, EXIT_ENTER},
    {"**********", "OLD", "<right>X<enter>", "OXLD", 3, EXIT_ENTER},
    {"**********", "OLD", "<end>ER<enter>", "OLDER", 6, EXIT_ENTER},
    {"**********", "OLD", "<esc>", "OLD", 1, EXIT_ESC},
    {"**********", "", "abc<left><left><del><enter>", "ac", 2, EXIT_ENTER},
    {"**********", "", "abc<bs><bs>x<tab>", "ax", 3, EXIT_NEXT},
    {"**********", "", "abc<home>x<end><right>", "xabc", 5, EXIT_NEXT},
    {"**********", "", "abc<home><left>", "abc", 1, EXIT_BACK},
    {"********************", "", "one two three<^left><^left>X<enter>", "one Xtwo three", 6, EXIT_ENTER},
    {"***", "", "abcdef<enter>", "abc", 4, EXIT_ENTER},
    {"***", "", "abc", "abc", 4, EXIT_ENTER, PA_FULL_ENDS},
    {"**********", "", "abcdef<home><right><right><^y><enter>", "ab", 3, EXIT_ENTER},
    {"**********", "", "abc<home><^q>XY<enter>", "XYc", 3, EXIT_ENTER},
    {"~", "", "any text, at length<enter>", "any text, at length", 20, EXIT_ENTER},
    {"**********", "OLD", "x<enter>", "OLD", 1, EXIT_ENTER, PA_READ_ONLY},
    {"**********", "", "ab<f10>", "ab", 3, EXIT_KEY},
};

// A character that doesn't fit the next place is dropped and the following one is tried there.
// With "1ab2c34" in "@@-###" the 1 is refused by a letter place, a and b are taken, 2 is taken, c
// is refused by a digit place, and 3 and 4 complete "ab234". Where a list of allowed characters is
// given, it has to admit the character as well.
static const Case pictures[] = {
    {"(###) ###-####", "", "2065551234<enter>", "2065551234", 11, EXIT_ENTER},
    {"(###) ###-####", "", "1-206-555-1234<enter>", "2065551234", 11, EXIT_ENTER, 0, 0, "0123456789"},
    {"(###) ###-####", "", "206-55a5<enter>", "206555", 7, EXIT_ENTER, 0, 0, "0123456789"},
    {"@@-###", "", "1ab2c34<enter>", "ab234", 6, EXIT_ENTER},
    {"@@-###", "", "ab12<home>c<enter>", "ab12", 1, EXIT_ENTER},  // would push a letter among the digits
    {"**********", "", "aXb1<enter>", "ab", 3, EXIT_ENTER, 0, 0, "abc"},
    {"*", "OLD", "x<enter>", "OLD", 1, EXIT_ENTER, 0, 0, "abc"},  // a refused first key leaves the value
};

// Capitals depend on what stands before the letter. For words a comma is enough, so "inc" becomes
// "Inc"; for sentences a period needs a blank behind it, so "a.b" becomes "A.b". A yes/no place
// ignores x, takes 0 as N, and lets a second answer replace the first although the place is full.
// Stars are a matter of display: the value keeps the text itself.
static const Case letters[] = {
    {"**********", "", "smith<enter>", "SMITH", 6, EXIT_ENTER, PA_UPPER},
    {"********************", "", "green valley,inc<enter>", "Green Valley,Inc", 17, EXIT_ENTER, PA_CAPITAL_WORDS},
    {"********************", "", "go. now! a.b<enter>", "Go. Now! A.b", 13, EXIT_ENTER, PA_CAPITAL_SENTENCES},
    {"@", "N", "xy<enter>", "Y", 2, EXIT_ENTER, PA_YES_NO},
    {"@", "Y", "0<enter>", "N", 2, EXIT_ENTER, PA_YES_NO},
    {"@", "", "yn<enter>", "N", 2, EXIT_ENTER, PA_YES_NO},
    {"**********", "", "secret<enter>", "secret", 7, EXIT_ENTER, PA_SECRET | PA_STARS},
};

// Without a typed point the digits are the lowest ones of the amount: "12" means 0.12, and "1" is
// padded to "01". A typed point fixes the units, so "12." becomes "1200" and "12.5" becomes
// "1250". A minus is accepted in front or behind and is filed in front. In rows with two Enters
// the first entry is refused and the next typing starts afresh, so nothing of "1,5" is left in
// "1.5".
static const Case numbers[] = {
    {">#######.##", "", "12<enter>", "12", 3, EXIT_ENTER, cents},
    {">#######.##", "", "1<enter>", "01", 3, EXIT_ENTER, cents},
    {">#######.##", "", "12.<enter>", "1200", 3, EXIT_ENTER, cents},
    {">#######.##", "", "12.5<enter>", "1250", 4, EXIT_ENTER, cents},
    {">#######.##", "", "12.505<enter>", "1250", 5, EXIT_ENTER, cents},  // a third decimal must not move the point
    {">#######.##", "", ".5<enter>", "50", 2, EXIT_ENTER, cents},
    {">#######.##", "500", "12.50<enter>", "1250", 5, EXIT_ENTER, cents},
    {">#######.##", "", "-12.50<enter>", "-1250", 6, EXIT_ENTER, cents},
    {">#######.##", "", "12.50-<enter>", "-1250", 6, EXIT_ENTER, cents},
    {">#######.##", "", "1234<bs><bs>5<enter>", "125", 4, EXIT_ENTER, cents},
    {">#######.##", "", "12x,.5<enter>", "1250", 4, EXIT_ENTER, cents},
    {">#######.##", "", "1.250,00<enter>7.25,<enter>", "725", 4, EXIT_ENTER, cents},
    // half a piece is no twelve; a comma between thousands is none of its business
    {">**********", "7", "1/2<enter><enter>", "", 1, EXIT_ENTER, PA_NUMBER, 0, "0123456789.-"},
    {">**********", "", "1/2<enter>.5<enter>", ".5", 3, EXIT_ENTER, PA_NUMBER, 0, "0123456789.-"},
    {">**********", "", "1,5<enter>1.5<enter>", "1.5", 4, EXIT_ENTER, PA_NUMBER, 0, "0123456789.-"},
    {">**********", "", ",5<enter>.5<enter>", ".5", 3, EXIT_ENTER, PA_NUMBER, 0, "0123456789.-"},
    {">**********", "", "12,345,678.5<enter>", "12345678.5", 11, EXIT_ENTER, PA_NUMBER, 0, "0123456789.-"},
    {">**********", "", "1.250,00<enter>1250<enter>", "1250", 5, EXIT_ENTER, PA_NUMBER, 0, "0123456789.-"},
    {">**********", "", "1,<bs>25<enter>", "25", 3, EXIT_ENTER, PA_NUMBER, 0, "0123456789.-"},
    {">####", "", "007<enter>", "7", 2, EXIT_ENTER, PA_NUMBER},
    {">####", "", "1.5<enter>", "15", 3, EXIT_ENTER, PA_NUMBER, 0, "0123456789"},
    {">**********", "", "0.2.5<enter>", "0.25", 5, EXIT_ENTER, PA_NUMBER},  // decimals of its own
};

// Here digits without a point are whole units: "12" is filed as "1200". The point is also a stop
// of its own for the cursor, since the place between 2 and 3 of "1234" exists on both sides of it.
// Two steps right from the start a 5 goes in before the point and gives "12534"; after a third
// step it overwrites the first decimal and gives "1254".
static const Case whole_units[] = {
    {">#######.##", "", "12<enter>", "1200", 3, EXIT_ENTER, cents},
    {">#######.##", "", "12.5<enter>", "1250", 4, EXIT_ENTER, cents},
    {">#######.##", "", "1,500<enter>", "150000", 5, EXIT_ENTER, cents},
    {">#######.##", "", "1,5<enter>1.5<enter>", "150", 3, EXIT_ENTER, cents},
    {">#######.##", "", "1.250,00<enter>1,250.00<enter>", "125000", 7, EXIT_ENTER, cents},
    {">#######.##", "", "0.07<enter>", "07", 3, EXIT_ENTER, cents},
    {">#######.##", "5000", "7<enter>", "700", 2, EXIT_ENTER, cents},
    {">#######.##", "", "-3.25<enter>", "-325", 5, EXIT_ENTER, cents},
    // whatever is corrected, what stood behind the point stays there
    {">#######.##", "", "12.56<bs><enter>", "1250", 4, EXIT_ENTER, cents},
    {">#######.##", "", "12.56<bs><bs>7<enter>", "1270", 4, EXIT_ENTER, cents},
    {">#######.##", "", "12.<bs>3<enter>", "12300", 4, EXIT_ENTER, cents},
    {">#######.##", "", "12.5<home>3<enter>", "31250", 2, EXIT_ENTER, cents},
    {">#######.##", "1234", "<end>9<enter>", "1234", 5, EXIT_ENTER, cents},
    {">#######.##", "1234", "<end><left>9<enter>", "1239", 5, EXIT_ENTER, cents},
    {">#######.##", "1234", "<home><right><right>5<enter>", "12534", 4, EXIT_ENTER, cents},
    {">#######.##", "1234", "<home><right><right><right>5<enter>", "1254", 4, EXIT_ENTER, cents},
    {">#######.##", "1234", "<end><left><left>5<enter>", "1254", 4, EXIT_ENTER, cents},
    {">#######.##", "1234", "<end><left><left><left>5<enter>", "12534", 4, EXIT_ENTER, cents},
    {">#######.##", "1234", "<end><+left><+left>5<enter>", "1250", 4, EXIT_ENTER, cents},
    {">#######.##", "1234", "<end><+left><+left><del><enter>", "1200", 3, EXIT_ENTER, cents},
    {">#######.##", "1234", "<home><+end>5<enter>", "500", 2, EXIT_ENTER, cents},
    {">#######.##", "1234", "<home><right><^y><enter>", "100", 2, EXIT_ENTER, cents},
    {">#######.##", "-1234", "<home>5<enter>", "-51234", 3, EXIT_ENTER, cents},  // 5-1234 would be filed as 5 cents
};

// The letter for morning or afternoon finds its own place wherever the picture has it, and
// completes the entry without Enter: "7:30a" gives "A730" in one picture, "7:30p" gives "0730P" in
// the other. Hour 25 and minute 75 are refused, and the next digits replace them.
static const Case times[] = {
    {">@##:##", "", "7:30a", "A730", 5, EXIT_ENTER, 0, PAH_TIME},
    {">@##:##", "", "7.30<enter>", "730", 4, EXIT_ENTER, 0, PAH_TIME},
    {">@##:##", "A730", "<end>p", "P730", 5, EXIT_ENTER, 0, PAH_TIME},
    {">@##:##", "", "1130<enter>", "1130", 5, EXIT_ENTER, 0, PAH_TIME},
    {"##:##*", "", "7:30p", "0730P", 5, EXIT_ENTER, 0, PAH_TIME},
    {"##:##*", "", "9<enter>", "0900", 2, EXIT_ENTER, 0, PAH_TIME},
    {"##:##*", "", "2500<enter>0775<enter>1730<enter>", "1730", 5, EXIT_ENTER, 0, PAH_TIME},
    {"****", "", "26<enter>", "2026", 3, EXIT_ENTER, 0, PAH_YEAR},
};

// The last date typed is December 15, 2013.
static const Case dates[] = {
    {"##/##/####", "", "5<enter>", "12052013", 2, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "1105<enter>", "11052013", 5, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "110514<enter>", "11052014", 7, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "0229<enter>", "02282013", 5, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "02/29/2012<enter>", "02292012", 9, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "02311999<enter>", "02281999", 9, EXIT_ENTER, PA_DATE},
    {"##/##/##", "", "12/15/2026<enter>", "121526", 7, EXIT_ENTER, PA_DATE},
    {"##/##/##", "", "12/15/2612<enter>", "121526", 7, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "1/5<enter>", "01052013", 4, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "1/15/2014<enter>", "01152014", 9, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "12.5.2014<enter>", "12052014", 9, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "-12-/5<enter>", "12052013", 4, EXIT_ENTER, PA_DATE},
    {"##/##/##", "", "115<enter>", "110513", 4, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "00<enter>7<enter>", "12072013", 2, EXIT_ENTER, PA_DATE},  // no such day: the cursor stays
    {"##/##/####", "", "139999<enter><esc>", "", 1, EXIT_ESC, PA_DATE},           // half a date would be filed as none
    {"##/##/####", "", "1301<enter><esc>", "", 1, EXIT_ESC, PA_DATE},             // there is no month 13
    {"##/##/####", "", "131<enter>", "01312013", 4, EXIT_ENTER, PA_DATE},
    {"##/##/####", "", "1<esc>", "12012013", 2, EXIT_ESC, PA_DATE},
    {"", "", "131<enter>", "01312013", 4, EXIT_ENTER, PA_DATE},  // the screen has none
};

// The rows of a table share one fixture and one field, so whatever a row may change has to be set
// again before the next one.
struct Table : Typing {
    // The array is taken by reference so that its length is deduced, and a row can be added
    // without a count to adjust.
    template <size_t N>
    void check(const Case (&cases)[N])
    {
        for (const Case& c : cases) {
            // A failure would otherwise show only the line in this loop; the trace tells which row
            // it was.
            SCOPED_TRACE(std::string(c.picture) + " \"" + c.before + "\" " + c.keys);
            put_picture(c.picture);
            put(c.before);
            uchar list[80];
            field.allowed_chars = c.allowed ? cpn(c.allowed, list, 79) : nullptr;
            field.options = c.options | PA_INSERT;
            field.options2 = u32(c.high >> 32);
            // Each row begins as if the field had just been entered, not where the previous row
            // left the cursor.
            field.cursor = field.slot_cursor = field.exit_code = 0;
            // The flags for a touched and a changed field live in l_flag and G_control. Left over
            // from the row before, they would make this row's first key count as a later one.
            pws->l_flag = pws->l_edit = 0;
            pws->G_control = 0;
            pws->G_drag_x1 = 0;
            // Set for each row, because a date typed in one row would otherwise complete those of
            // the next. It is written month, day, year; the ninth byte is the terminator.
            cpn("12152013", pws->l_date, 9);
            EXPECT_EQ(press(c.keys), c.exit);
            EXPECT_EQ(value(), c.after);
            EXPECT_EQ(field.cursor, c.cursor);
        }
    }
};

TEST_F(Table, TextIsTypedAndCorrected) { check(plain); }
TEST_F(Table, PicturesTakeOnlyWhatFits) { check(pictures); }
TEST_F(Table, LettersAndAnswers) { check(letters); }
TEST_F(Table, AmountsComeInFromTheRight) { check(numbers); }
TEST_F(Table, AmountsInWholeUnits)
{
    // The setting has to outlive the check, as every row of the table is typed under it.
    WithBits setting(gbl->G_environment, ENV_DECIMAL_FILL);
    check(whole_units);
}
TEST_F(Table, Times) { check(times); }
// One number is a day and takes month and year from the last date: "5" gives "12052013". "131"
// can't begin with month 13 and is read as 1/31. A day past the end of its month is drawn back, so
// "0229" becomes February 28 in 2013 but stays in 2012.
TEST_F(Table, DatesAreCompletedFromTheLastOne) { check(dates); }

// A text that outgrows its box goes on in the prompt's larger one.
TEST_F(Typing, ALongTextEnlargesItsPrompt)
{
    // The screen's settings for a larger box, written as text; the width of 400 is what the field
    // must have at the end.
    const struct {
        int field;
        const char* text;
    } large[] = {{rec::screen::big_picture, "~"},  {rec::screen::big_length, "300"},  {rec::screen::big_value_x, "10"},
                 {rec::screen::big_value_y, "60"}, {rec::screen::big_value_w, "400"}, {rec::screen::big_value_d, "40"}};
    for (const auto& l : large) fdput(pws->screenMMD, l.field, 2, l.text);
    put_picture("~");
    // Sixty is wide enough for "short" and too narrow for the second text, so only the second one
    // may enlarge the prompt.
    pws->pmtrec[2]->value_box.w = 60;
    pws->G_window_w = 600;
    pws->G_big_pmtno = 2;
    pws->G_is_big_pmt = 60;
    field.options = PA_INSERT;
    press("short<enter>");
    EXPECT_EQ(pws->big_prompt, 0);
    press("a text of some length<enter>");
    EXPECT_EQ(value(), "a text of some length");
    EXPECT_EQ(pws->big_prompt, 2);
    EXPECT_EQ(field.xyz->w, 400);
    // Enter leaves the prompt enlarged, as the check of big_prompt shows, so it is put back by
    // hand.
    shrink_big_prompt();
}
