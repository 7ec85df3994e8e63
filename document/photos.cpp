// Showing the photos of a record, choosing their files, and putting one on paper.
#include "photos.h"
#include "attachments.h"
#include "print.h"
#include "rec/screen.h"

namespace document
{

namespace
{

struct Size {
    int w, h;
};

// Inside the frame of its prompt.
Size room_of(const PWS* pws, u16 prompt_number)
{
    using namespace rec::screen;
    const auto value = [&](int field) { return int(sbtos(fdget(pws->screenMMD, u16(field), prompt_number))); };
    return {value(value_w) - value(value_left) - value(value_right),
            value(value_d) - value(value_top) - value(value_bottom)};
}

Size fitted(const Size& picture, const Size& room)
{
    const int height = picture.h * room.w / picture.w;
    if (room.h < height) return {room.h * picture.w / picture.h, room.h};
    return {room.w, height};
}

// Pictures are named inside text codes, where these signs end a name.
bool can_be_named(const std::string& path) { return path.find_first_of(",{}") == path.npos; }

Size size_of(const std::string& path)
{
    u16 w = 0, h = 0;
    if (path.empty() || !can_be_named(path) || _access(path.c_str(), 0) != 0) return {0, 0};
    bitmap_wd(path.c_str(), 0, 0, &w, &h);
    return {w, h};
}

bool is_pdf(const std::string& path) { return path.size() > 4 && !cmpbn(path.substr(path.size() - 4).c_str(), ".PDF"); }

// A name alone is that of a file in the folder of photos.
std::string file_named(const std::string& name)
{
    const bool is_complete = name.empty() || name.find_first_of("\\/:") != name.npos || !gbl->photo_folder[0];
    return is_complete ? name : reinterpret_cast<const char*>(gbl->photo_folder) + ("\\" + name);
}

}  // namespace

std::string Photos::path(u16 line) const
{
    return on_screen(p_.paths) ? file_named(std::string(ctext(text_of(p_.paths, line)).line())) : "";
}

// False: there is no such file, and the place stays as it is.
bool Photos::place(const std::string& named, u16 prompt_number)
{
    const std::string shown = p_.icon && is_pdf(named) ? p_.icon : named;
    const bool is_icon = shown != named;
    const Size picture = is_icon ? Size{1, 1} : size_of(named);
    if (!on_screen(prompt_number) || picture.w <= 0 || picture.h <= 0) return false;
    const Size room = room_of(m_.pws, prompt_number);
    const Size inside{room.w - 6, room.h - 2};  // what stands in a frame begins a little behind it
    const Size size = prompt_number == p_.large ? fitted(picture, inside) : inside;
    set(prompt_number,
        ("{{b=" + shown + ",wp=" + std::to_string(size.w) + ",dp=" + std::to_string(size.h) + "}}").c_str());
    prompt(PF_VALUE, prompt_number);
    return true;
}

void Photos::empty_small_ones()
{
    for (; state_.shown > 1; --state_.shown) {
        const u16 prompt_number = u16(p_.beside + state_.shown - 2);
        set(prompt_number, "");
        prompt(PF_VALUE, prompt_number);
    }
}

void Photos::forget()
{
    state_.shown = 0;
    if (on_screen(p_.first)) set(p_.first, "");
}

void Photos::show_record()
{
    state_.shown = 0;
    if (state_.page)
        enlarge();
    else
        show();
}

void Photos::show()
{
    if (m_.pws->G_prompt == p_.paths && m_.pws->G_control & GC_CHANGED) state_.shown = 0;
    if (state_.shown || !on_screen(p_.first)) return;
    if (place(1, p_.first))
        state_.shown = 1;
    else
        set(p_.first, "");
}

// ---- The photo page

static u16 photo_in_argument(const uchar* argument, u16 first_beside)
{
    static constexpr char places[] = "3456789ABCDEF";  // "X3" is the first one that stands beside
    const char* const found = argument[0] == 'X' && argument[1] ? strchr(places, argument[1]) : nullptr;
    return found ? u16(found - places + first_beside) : u16(1);
}

// The place of a mode word is too narrow for the name of a printer.
static void resize(PWS* pws, u16 prompt_number, int width)
{
    using namespace rec::screen;
    for (const int field : {value_w, text_width})
        fdput(pws->screenMMD, u16(field), prompt_number, std::to_string(width).c_str());
    const AtPrompt at(pws, prompt_number, 1);
    pokescreenarrays(pws->screenMMD);
}

void Photos::name_printer()
{
    uchar text[200] = {};
    cpcat(199, text, "Printer Selected: ", get_current_printer_name(), nullptr);
    set(p_.printer, text);
    prompt(PF_VALUE, p_.printer);
}

void Photos::enlarge()
{
    PWS* const pws = m_.pws;
    const u16 line = photo_in_argument(pws->G_arg, p_.first_beside);
    const std::string named = path(line);
    pws->G_2control |= GC2_OVER_BOX;
    if (named.empty()) {
        message(MSGF_TIMED, "No photographs available for display");
        return;
    }
    const bool was_open = state_.page;
    if (line == 1) open_page();
    state_.enlarged = line;
    if (p_.icon && is_pdf(named) && was_open)
        show_attachment(named);
    else if (!place(line, p_.large))
        set(p_.large, "");
    stop_funcs();
}

void Photos::open_page()
{
    PWS* const pws = m_.pws;
    if (!state_.page) {
        state_.page = page(0);
        state_.prompt = action(pws->G_prompt) & PA_LIST_ROW ? pws->last_prompt : pws->G_prompt;  // not on the button
    }
    constexpr int room_for_printer = 500;
    page(p_.page);
    if (!state_.printer_width) state_.printer_width = sbtos(fdget(pws->screenMMD, rec::screen::value_w, p_.printer));
    resize(pws, p_.printer, room_for_printer);
    cpn(text_of(p_.printer), state_.in_its_place, 99);
    if (!get_current_printer_name()[0]) rpt_setup("D");
    name_printer();
    empty_small_ones();
    state_.shown = 1;
    for (u16 line = p_.first_beside; line <= p_.most; ++line) {  // a click there asks for the photo of that line
        const u16 beside = u16(line - p_.first_beside);
        if (place(line, u16(p_.beside + beside))) state_.shown = u16(beside + 2);
    }
    go_to(pws, p_.large);  // where Esc and Enter lead back
}

void Photos::leave()
{
    PWS* const pws = m_.pws;
    if (pws->G_lastkey == KEY_PICKER || pws->G_lastkey == KEY_FILE_STAY) return;
    if (state_.page) {
        empty_small_ones();
        resize(pws, p_.printer, state_.printer_width);
        set(p_.printer, state_.in_its_place);
        page(std::exchange(state_.page, u16(0)));
        if (!(action(state_.prompt) & (PA_LIST_ROW | PA_DISPLAY))) go_to(pws, state_.prompt);
        pws->G_mouse_prompt = 0;
    }
    stop_funcs();
}

void Photos::choose_printer()
{
    if (page(0) != p_.page) {
        set_key(m_);
        return;
    }
    ptr_setup();
    name_printer();
    stop_funcs();
}

void Photos::print()
{
    if (page(0) != p_.page) {
        screen(SCREEN_BY_NAME, 0, 0, p_.menu);
        return;
    }
    cpn(p_.form, m_.pws->G_arg, 99);
    run();
    stop_funcs();
}

// ---- Choosing a file

void Photos::enter()
{
    PWS* const pws = m_.pws;
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_CHAR) {
        uchar chosen[1024] = {};
        browse_filename(chosen, sizeof chosen - 1, "", p_.in_folder && gbl->photo_folder[0] ? 3 : 2, "*");
        if (!chosen[0]) return;
        const std::string named = reinterpret_cast<char*>(chosen);
        pws->G_control |= GC_CHANGED;
        if (change_refused(m_)) return;
        set_line(p_.paths, line, named.c_str());
        go_to(pws, p_.paths, u16(line + 1));
    } else if (change_refused(m_)) {
        return;
    }
    const std::string named = path(line);
    if (!named.empty() && !can_be_named(named))
        message(MSGF_TIMED, "A photo with a comma or a brace in its name can't be shown");
    state_.shown = 0;
    show();
}

// ---- On paper

uchar* print_photo(const std::string& name, uchar* out, uchar* size, uchar* work)
{
    out[0] = 0;
    const std::string path = file_named(name);
    const Size picture = size_of(path);
    if (picture.w <= 0 || picture.h <= 0) return out;
    constexpr i64 highest = 10'000;  // thousandths of an inch
    i64 width = fixed_point(size, 3), height = width * picture.h / picture.w;
    if (height > highest) {
        height = highest;
        width = picture.w * highest / picture.h;
    }
    const auto put_inches = [](i64 thousandths, uchar* text) {
        const std::string digits = std::to_string(thousandths % 1000 + 1000);
        cpn((std::to_string(thousandths / 1000) + "." + digits.substr(1)).c_str(), text, 7);
    };
    put_inches(width, size);
    put_inches(height, work);
    cpcat(299, out, "{{b=", path.c_str(), ",w=", size, ",d=", work, "}}", nullptr);
    return out;
}

}  // namespace document
