// Photos of an employee: the first one on the main page, and a page with one enlarged and the others beside it.
#include "print.h"
#include "rec/screen.h"
#include "staffbook.h"

using namespace trade;
namespace emp = rec::emp;

namespace staffbook
{

constexpr u16 PHOTO_PAGE = 5, MOST_PHOTOS = 14;

namespace
{

// A size of zero by zero stands for a picture that can't be shown.
struct Size {
    int w, h;
};

// Inside the frame of its prompt.
Size room_of(const PWS* pws, u16 prompt_number)
{
    using namespace rec::screen;
    // The screen keeps these measures as text, one set for each prompt. A prompt 200 wide with 3
    // taken at the left and 3 at the right has room for 194.
    const auto value = [&](int field) { return int(sbtos(fdget(pws->screenMMD, u16(field), prompt_number))); };
    return {value(value_w) - value(value_left) - value(value_right),
            value(value_d) - value(value_top) - value(value_bottom)};
}

// The full width is tried first, and the full height is taken if that comes out too tall. In a
// room of 100 by 100, a picture of 400 by 200 becomes 100 by 50, and one of 200 by 400 becomes 50
// by 100. Small pictures grow as well. The width of the picture must not be zero, which callers
// check first.
Size fitted(const Size& picture, const Size& room)
{
    const int height = picture.h * room.w / picture.w;
    if (room.h < height) return {room.h * picture.w / picture.h, room.h};
    return {room.w, height};
}

// Pictures are named inside text codes, where these signs end a name.
bool can_be_named(const std::string& path) { return path.find_first_of(",{}") == path.npos; }

// The cheap checks come first, so bitmap_wd is asked only about a file that exists and can be
// named. Callers take a zero in either measure as no picture.
Size size_of(const std::string& path)
{
    u16 w = 0, h = 0;
    if (path.empty() || !can_be_named(path) || _access(path.c_str(), 0) != 0) return {0, 0};
    bitmap_wd(path.c_str(), 0, 0, &w, &h);
    return {w, h};
}

}  // namespace

// The answer is empty both for an empty line and for a screen that doesn't have the prompt.
std::string Employee::photo(u16 line) const
{
    return on_screen(p_.p_PH) ? std::string(ctext(text_of(p_.p_PH, line)).line()) : "";
}

// A file that is gone leaves its place to the next one.
bool Employee::place_photo(u16 line, u16 prompt_number)
{
    const std::string path = photo(line);
    const Size picture = size_of(path);
    // On false the prompt keeps its old value. The caller either empties it or, as open_photo_page
    // does, offers the same place to the next photo.
    if (!on_screen(prompt_number) || picture.w <= 0 || picture.h <= 0) return false;
    const Size room = room_of(pws, prompt_number);
    // A margin of one is left on each side. Only the enlarged photo keeps its proportions: in a
    // frame of 102 by 82, a picture of 400 by 200 is shown there as 100 by 50, but in other places
    // it fills 100 by 80.
    const Size inside{room.w - 2, room.h - 2}, shown = prompt_number == p_.p_X2 ? fitted(picture, inside) : inside;
    set(prompt_number,
        ("{{b=" + path + ",wp=" + std::to_string(shown.w) + ",dp=" + std::to_string(shown.h) + "}}").c_str());
    prompt(PF_VALUE, prompt_number);
    return true;
}

void Employee::empty_small_photos()
{
    // While the photo page is open, is_pix is one more than the number of small photos placed.
    // With 4, the places p_X3 + 2, + 1 and + 0 are emptied in turn and is_pix ends at 1; with 0 or
    // 1 nothing happens.
    for (; own_.is_pix > 1; --own_.is_pix) {
        const u16 prompt_number = u16(p_.p_X3 + own_.is_pix - 2);
        set(prompt_number, "");
        prompt(PF_VALUE, prompt_number);
    }
}

void Employee::show_photo()
{
    // A nonzero is_pix means the photo is already in place, so the file isn't opened again. A
    // change to the list of photos resets it and makes the lines below look anew.
    if (pws->G_prompt == p_.p_PH && pws->G_control & GC_CHANGED) own_.is_pix = 0;
    if (own_.is_pix || !on_screen(p_.p_X1)) return;
    if (place_photo(1, p_.p_X1))
        own_.is_pix = 1;
    else
        set(p_.p_X1, "");
}

// ---- The photo page

static u16 photo_in_argument(const uchar* argument)
{
    static constexpr char places[] = "3456789ABCDEF";  // "X3" is the second one
    const char* const found = argument[0] == 'X' && argument[1] ? strchr(places, argument[1]) : nullptr;
    return found ? u16(found - places + 2) : u16(1);
}

// The place of a mode word is too narrow for the name of a printer.
static void resize_mode(PWS* pws, u16 prompt_number, int width)
{
    using namespace rec::screen;
    for (const int field : {value_w, text_width})
        fdput(pws->screenMMD, u16(field), prompt_number, std::to_string(width).c_str());
    // The new widths must be in the screen's record before pokescreenarrays reads it, and place
    // stands until the function ends, so the call runs at this prompt.
    const AtPrompt place(pws, prompt_number, 1);
    pokescreenarrays(pws->screenMMD);
}

static void name_printer(const emps_pmt& p)
{
    uchar text[200] = {};
    cpcat(199, text, "Printer Selected: ", get_current_printer_name(), nullptr);
    set(p.p_ATSIGN, text);
    prompt(PF_VALUE, p.p_ATSIGN);
}

void Employee::enlarge_photo()
{
    const u16 line = photo_in_argument(pws->G_arg);
    pws->G_2control |= GC2_OVER_BOX;
    if (photo(line).empty()) {
        message(MSGF_TIMED, "No photographs available for display");
        return;
    }
    // Only the first photo opens the page. The small ones are chosen when it is already open, so
    // for them just the enlarged picture changes.
    if (line == 1) open_photo_page();
    // print_emppix reads this line number later, to print the photo that was enlarged.
    own_.shown_photo = line;
    if (!place_photo(line, p_.p_X2)) set(p_.p_X2, "");
    stop_funcs();
}

void Employee::open_photo_page()
{
    // The way back is noted only once. If the page is opened again while it shows, is_page still
    // holds the page the user came from and not the photo page itself.
    if (!own_.is_page) {
        own_.is_page = page(0);
        own_.is_prompt = action(pws->G_prompt) & PA_LIST_ROW ? pws->last_prompt : pws->G_prompt;  // not on the button
    }
    constexpr int room_for_printer = 500;
    page(PHOTO_PAGE);
    // The width is read before the first resize and then kept; a later reading could give the 500
    // set below instead of the screen's own width.
    if (!own_.mode_width) own_.mode_width = sbtos(fdget(pws->screenMMD, rec::screen::value_w, p_.p_ATSIGN));
    resize_mode(pws, p_.p_ATSIGN, room_for_printer);
    // The mode word is saved before name_printer writes over it, and leave_photos puts it back.
    cpn(text_of(p_.p_ATSIGN), own_.statusS, 99);
    if (!get_current_printer_name()[0]) rpt_setup("D");
    name_printer(p_);
    empty_small_photos();
    own_.is_pix = 1;
    for (u16 line = 2; line <= MOST_PHOTOS; ++line)
        if (place_photo(line, u16(p_.p_X3 + own_.is_pix - 1))) ++own_.is_pix;
}

void Employee::leave_photos()
{
    // With these two keys the user stays, so the page and all that was saved for the way back
    // remain.
    if (pws->G_lastkey == KEY_PICKER || pws->G_lastkey == KEY_FILE_STAY) return;
    if (own_.is_page) {
        empty_small_photos();
        resize_mode(pws, p_.p_ATSIGN, own_.mode_width);
        set(p_.p_ATSIGN, own_.statusS);
        // The exchange fetches the old page and sets is_page to zero in one step. Zero means that
        // the photo page is closed, so the next opening notes its way back afresh.
        page(std::exchange(own_.is_page, u16(0)));
        if (!(action(own_.is_prompt) & (PA_LIST_ROW | PA_DISPLAY))) go_to(pws, own_.is_prompt);
        pws->G_mouse_prompt = 0;
    }
    stop_funcs();
}

void Employee::choose_printer()
{
    // The same key serves the whole screen: off the photo page it does what set_key does.
    if (page(0) != PHOTO_PAGE) {
        set_key(*this);
        return;
    }
    ptr_setup();
    name_printer(p_);
    stop_funcs();
}

void Employee::print_photo()
{
    if (page(0) != PHOTO_PAGE) {
        screen(SCREEN_BY_NAME, 0, 0, "hotemp_menu");
        return;
    }
    // The name of the form has to be in G_arg before run is called.
    cpn("emp_pix", pws->G_arg, 99);
    run();
    stop_funcs();
}

// ---- Choosing a file

void Employee::enter_photo()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_CHAR) {
        uchar chosen[1024] = {};
        browse_filename(chosen, sizeof chosen - 1, "", 2, "*");
        if (!chosen[0]) return;
        const std::string path = reinterpret_cast<char*>(chosen);
        // A file picked from the dialog was not typed, so the entry is marked as changed here,
        // before change_refused is asked.
        pws->G_control |= GC_CHANGED;
        if (change_refused(*this)) return;
        set_line(p_.p_PH, line, path.c_str());
        go_to(pws, p_.p_PH, u16(line + 1));
    } else if (change_refused(*this)) {
        return;
    }
    const std::string path = photo(line);
    if (!path.empty() && !can_be_named(path))
        message(MSGF_TIMED, "A photo with a comma or a brace in its name can't be shown");
    // Without this, show_photo would take the photo for already shown and return at once.
    own_.is_pix = 0;
    show_photo();
}

// ---- On paper

// The form runs in a workspace of its own, opened from that of the employee.
static const PWS* workspace_of_employee()
{
    const PWS* pws = krt_pws();
    while (pws && !pws->emps) pws = pws->parentPWS;
    // The answer is null when no workspace up the chain has an employee.
    return pws;
}

// The form says how wide; a tall picture is made to fit the sheet. The buffers answer width and height.
uchar* print_emppix(uchar* out, uchar* size, uchar* work)
{
    // Emptied first, so each early return prints nothing.
    out[0] = 0;
    const PWS* const pws = workspace_of_employee();
    if (!pws || !on_screen(pws->emps->pmt.p_PH)) return out;
    const u16 line = std::max<u16>(pws->emps->shown_photo, 1);
    const std::string path(ctext(fdget(pws->screenRCD, pws->emps->pmt.p_PH, line)).line());
    const Size picture = size_of(path);
    if (picture.w <= 0 || picture.h <= 0) return out;
    constexpr i64 highest = 10'000;  // thousandths of an inch
    // Size comes in with inches and is turned into thousandths: 5 gives 5000. A picture of 200 by
    // 600 would then be 15000 high, so the height becomes 10000 and the width 200 * 10000 / 600 =
    // 3333.
    i64 width = s8btd(rshift(size, 3)), height = width * picture.h / picture.w;
    if (height > highest) {
        height = highest;
        width = picture.w * highest / picture.h;
    }
    const auto put_inches = [](i64 thousandths, uchar* text) {
        // Adding 1000 keeps the leading zeros of the fraction: 2050 leaves 50, which becomes 1050,
        // and without its first digit gives "2.050".
        const std::string digits = std::to_string(thousandths % 1000 + 1000);
        cpn((std::to_string(thousandths / 1000) + "." + digits.substr(1)).c_str(), text, 7);
    };
    put_inches(width, size);
    put_inches(height, work);
    cpcat(299, out, "{{b=", path.c_str(), ",w=", size, ",d=", work, "}}", nullptr);
    return out;
}

}  // namespace staffbook
