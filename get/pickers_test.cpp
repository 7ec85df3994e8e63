// Lists of styles that a user may choose from.
#include <fstream>
#include "lookup_fixture.h"
#include "rec/screen.h"

// Checks that FillStyleBox offers Anna just those styles of the customer list that are open to
// her. The globalbase_vars defined here supplies the path and the user's name, so each lookup
// takes both from the test, and styles() reads the filled box back as one line of text.
static std::string style_file;

extern "C" [[gnu::visibility("default")]] void globalbase_vars(u16 item, uchar* buffer)
{
    cpn(item == 23 ? style_file.c_str() : item == 37 ? "ANNA" : "", buffer, 199);
}

class Styles : public Prompt
{
};

TEST_F(Styles, OnlyThoseThatTheUserMayUseAreOffered)
{
    const auto styles = [&] {
        const i16 result = FillStyleBox("[CUSTOMERLIST", 7);
        std::string list =
            result < 0 ? "none" : std::string(ctext(fdget(pws->screenMMD, rec::screen::preset, 7)).line());
        std::replace(list.begin(), list.end(), '\xFE', '|');
        return list;
    };
    style_file = "Z:" + (folder / "styles.txt").string();
    EXPECT_EQ(styles(), "none");
    std::ofstream(folder / "styles.INI") << "[Customer List/Short]\r\n"
                                            "FORM_DESCRIPTION_RW=@|one line each|\r\n"
                                            "FORM_OWNER_RW=@|Anna|\r\n"
                                            "[Vendor List/Long]\r\n"
                                            "[Customer List/Balances] ; for the books\r\n"
                                            "WHO_CAN_RW=@|anna/bert|\r\n"
                                            "[Customer List/Wages]\r\n"
                                            "WHO_CAN_RW=@|bert|\r\n"
                                            "[Customer List/Private]\r\n"
                                            "WHO_CANT_RW=@|ANNA|\r\n"
                                            "[Customer List/ ]\r\n";
    // The vendor's style belongs to another list, Wages admits only bert, Private shuts ANNA out
    // and the last name is blank. Balances comes first although the file names Short before it.
    EXPECT_EQ(styles(), "Balances|Short; - one line each [Anna]");
}
