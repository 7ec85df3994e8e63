// The fonts of the screens and of the company's reports, each with a sample.
#include "printers.h"
#include "rights.h"
#include "screen.h"

namespace
{

enum : u16 { screen_face = 4, screen_size, caption_face, caption_size, report_face, report_size, samples };

constexpr const char* usual_face = "ARIAL";
constexpr u16 usual_size = 16;

void sample(u16 line)
{
    const u16 face_prompt = u16(screen_face + 2 * (line - 1));
    const std::string face = shown(face_prompt);
    std::string text;
    if (!face.empty()) {
        i32 size = sbtol(shown(u16(face_prompt + 1)).c_str());
        if (!size) size = 12;
        const i32 dots = GetDeviceCaps(krt_pws()->screenDC, LOGPIXELSY);
        if (face_prompt == report_face) size = size * (dots * 100 / 72) / 100;  // points
        text = "{{s=" + std::to_string(size) + ",f=" + face + "}}0123,AaBbCcDdEeFfGgHhIiJjKkLlMmNnOoPp";
    }
    fdput(nullptr, samples, line, text.substr(0, 139).c_str());
}

// Whoever types 160 for 16 would find no screen and no report legible any more, nor would anybody else of his company.
bool are_sizes_legible(PWS* pws)
{
    for (const u16 prompt : {screen_size, caption_size, report_size}) {
        const std::string size = shown(prompt);
        const i32 dots = sbtol(size.c_str());
        if (size.empty() || (dots >= 8 && dots <= 24)) continue;
        message(MSGF_NOTE, prompt == report_size ? "Reports can be read with sizes from 8 to 24."
                                                 : "Screens can be read with sizes from 8 to 24.");
        pws->G_prompt = prompt;
        pws->G_control |= GC_STAY;
        return false;
    }
    return true;
}

std::string face_or_usual(u16 prompt)
{
    const std::string face = shown(prompt);
    return face.empty() ? usual_face : face;
}

}  // namespace

void display_fonts()
{
    const Record company(rcone(0, rec::one::company));
    const auto value = [&](int line) {
        return company ? text_of(company, rec::company::values, u16(line)) : std::string();
    };
    show(screen_face, value(rec::company::l_screen_font));
    show(caption_face, value(rec::company::l_mask_font));
    show(report_face, value(rec::company::l_report_font));
    const std::string sizes = value(rec::company::l_screen_sizes);
    const size_t comma = std::min(sizes.find(','), sizes.size());
    show(screen_size, sizes.substr(0, comma));
    show(caption_size, comma < sizes.size() ? sizes.substr(comma + 1) : "");
    show(report_size, value(rec::company::l_report_size));
    for (u16 line = 1; line <= 3; ++line) sample(line);
}

void show_font()
{
    const u16 prompt_now = krt_pws()->G_prompt;
    sample(prompt_now <= screen_size ? 1 : prompt_now <= caption_size ? 2 : 3);
    prompt(PF_SCREEN | PF_VALUES, samples);
}

void file_fonts()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    // The Task line runs this on any screen, whose fields are no fonts; and these are the letters of the whole firm.
    if (cmpb(get_screen_name(0), "FONTS")) return;
    if (!priv_ok(rights::installation.area, rights::installation.function, RIGHT_CHANGE)) {
        pws->G_control |= GC_STAY;
        return;
    }
    if (!are_sizes_legible(pws)) return;
    Record company(hold_for_company(rec::one::company));
    if (!company) return;
    const auto put = [&](int line, const std::string& text) {
        fdput(company, rec::company::values, u16(line), text.c_str());
    };
    // A size for the captions alone would be read as that of the screens: theirs stands in front of it.
    const std::string captions = shown(caption_size);
    std::string screens = shown(screen_size);
    if (screens.empty() && !captions.empty())
        screens = std::to_string(gbl->G_font_size ? gbl->G_font_size : usual_size);
    put(rec::company::l_screen_font, shown(screen_face));
    put(rec::company::l_mask_font, shown(caption_face));
    put(rec::company::l_screen_sizes, (captions.empty() ? screens : screens + "," + captions).substr(0, 19));
    put(rec::company::l_report_font, shown(report_face));
    put(rec::company::l_report_size, shown(report_size));
    if (!rcwrtd(0, company.release()) || !krt_commit()) return;  // what he chose stays on the screen

    const auto size_or_usual = [](const std::string& text, u16 preset) {
        const i32 size = sbtol(text.c_str());
        return size > 0 ? u16(size) : preset;
    };
    cpn(face_or_usual(screen_face).c_str(), gbl->G_system_font, 31);
    cpn(face_or_usual(caption_face).c_str(), gbl->G_system_mask_font, 31);
    gbl->G_font_size = size_or_usual(screens, usual_size);
    gbl->G_mask_font_size = size_or_usual(captions, usual_size);
    set_report_font(face_or_usual(report_face).c_str(), size_or_usual(shown(report_size), 12), pws->ptrs->device_name);
    pws->G_control |= GC_LEAVE;
}
