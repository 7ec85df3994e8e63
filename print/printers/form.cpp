// The printer form: one definition, filled in from the printer in force, and what its buttons do.
#include "installed_printers.h"
#include "printers.h"

// Shows one printer definition as a form and carries out its buttons. load_checks makes sure that
// a printer is chosen, then fill_form loads the definition on line gbl->ptr_number and shows it.
// From then on the typed values live in the prompts, until button_release saves them or puts them
// in force for this run; the latter goes through apply_form, which writes them to the list. This
// table ties each prompt to its field in the list and in the stored record. The state in
// printers_static can be shared with the parent workspace, so a choice made here holds there too.
const Kept kept_values[19] = {
    {on_form::description, listed::description, rec::printers::description, "Printer description: "},
    {on_form::device, listed::device, rec::printers::device, "Windows printer name: "},
    {on_form::station, listed::station, rec::printers::station, "Station ID: "},
    {on_form::width, listed::width, rec::printers::width, "Paper width: "},
    {on_form::length, listed::length, rec::printers::length, "Paper length: "},
    {on_form::top, listed::top, rec::printers::top, "Top margin: "},
    {on_form::bottom, listed::bottom, rec::printers::bottom, "Bottom margin: "},
    {on_form::left, listed::left, rec::printers::left, "Left margin: "},
    {on_form::right, listed::right, rec::printers::right, "Right margin: "},
    {on_form::copies, listed::copies, rec::printers::copies, "Copies: "},
    {0, listed::attributes, rec::printers::attributes, "Attributes: "},
    {on_form::lines_per_inch, listed::lines_per_inch, rec::printers::lines_per_inch, "Lines per inch: "},
    {on_form::pitch, listed::pitch, rec::printers::pitch, "Pitch: "},
    {on_form::bin, listed::bin, rec::printers::bin, "Paper bin: "},
    {on_form::font, listed::font, rec::printers::font, "Font: "},
    {on_form::font_size, listed::font_size, rec::printers::font_size, "Font size: "},
    {on_form::quality, listed::quality, rec::printers::quality, "Font quality: "},
    {on_form::font_width, listed::font_width, rec::printers::font_width, "Font width: "},
    {on_form::font_weight, listed::font_weight, rec::printers::font_weight, "Font weight: "},
};

namespace
{

// A prompt that holds X or nothing, and the attribute bit it stands for.
struct Box {
    u16 prompt;
    u32 bit;
};
// Read in both directions: show_values sets the boxes from the bits, attributes_of_form collects
// the bits from the boxes. A line added here works for both.
constexpr Box boxes[] = {
    {on_form::is_default, PTR_DEFAULT},
    {on_form::bold, PTR_BOLD},
    {on_form::underline, PTR_UNDERLINE},
    {on_form::italic, PTR_ITALIC},
    {on_form::portrait, PTR_PORTRAIT},
    {on_form::landscape, PTR_LANDSCAPE},
    {on_form::fit, PTR_FIT},
    {on_form::text_only, 0x2000},
    {on_form::one_pass, PTR_ONE_PASS},
};

void check(u16 prompt, bool on) { show(prompt, on ? "X" : ""); }

// Zero means not given, and shows the preset text instead.
std::string number(i32 value, const char* preset) { return value ? std::to_string(value) : preset; }

bool is_box(u16 prompt)
{
    // These two boxes have no attribute bit and so don't stand in the table.
    return prompt == on_form::all_stations || prompt == on_form::hidden ||
           std::any_of(std::begin(boxes), std::end(boxes), [&](const Box& box) { return box.prompt == prompt; });
}

// Paper that no definition tells is what the printer starts with.
void find_paper(printers_static& p)
{
    // A field that begins with 0, such as the "00" show_values displays for a missing size, was
    // filled in on purpose. An empty one wasn't, and only then is the printer asked.
    const auto given = [](int field) { return *fdget(gbl->printer_list, field, gbl->ptr_number) == '0'; };
    if ((p.page_length && p.page_width) || given(listed::length) || given(listed::width)) return;
    const auto* info = static_cast<const PRINTER_INFO_2A*>(p.info);
    const DEVMODEA* usual = info ? info->pDevMode : nullptr;
    p.page_length = 1100;
    p.page_width = 850;
    // 1 is letter, which the two presets already describe; 5 is legal, with the same width but
    // 1400 long.
    if (!usual || usual->dmPaperSize == 1) return;
    if (usual->dmPaperSize == 5) {
        p.page_length = 1400;
    } else if (usual->dmPaperLength && usual->dmPaperWidth) {
        // From tenths of a millimetre to hundredths of an inch: an A4 sheet of 2970 by 2100
        // becomes 1169 by 826.
        p.page_length = u16(usual->dmPaperLength * 100 / 254);
        p.page_width = u16(usual->dmPaperWidth * 100 / 254);
    }
}

void show_values(PWS* pws)
{
    const printers_static& p = *pws->ptrs;
    const std::string own_station = reinterpret_cast<char*>(gbl->G_station_id);
    if (*p.device_name) show(on_form::device, p.device_name);
    show(on_form::description, p.description);
    // A definition without a station is offered this computer's ID, unless the box for all
    // stations is checked; then the prompt stays empty.
    show(on_form::station,
         *p.station_id || is_checked(on_form::all_stations) ? std::string(p.station_id) : own_station);
    const u32 a = p.attributes;
    // Bits go before numbers, in the same order as in apply_choice, so the form shows what will be
    // printed with.
    const i32 pitch = a & PTR_CPI_12 ? 12 : a & PTR_CPI_15 ? 15 : a & PTR_CPI_17 ? 17 : p.pitch;
    const i32 lines = a & PTR_LPI_8 ? 8 : a & PTR_LPI_10 ? 10 : p.lpi;
    show(on_form::pitch, number(pitch, "10"));
    show(on_form::lines_per_inch, number(lines, "6"));
    for (const Box& box : boxes) check(box.prompt, a & box.bit);
    // Should both bits be set, landscape wins.
    if (a & PTR_LANDSCAPE) check(on_form::portrait, false);
    show(on_form::length, number(p.page_length, "00"));
    show(on_form::width, number(p.page_width, "00"));
    show(on_form::bin, p.paper_bin);
    show(on_form::font, p.font_name);
    show(on_form::font_size, number(p.font_size, ""));
    // What a margin of 0 shows: nothing at all for a line marked as saved, a quarter of an inch
    // for one that isn't.
    const char* margin = *fdget(gbl->printer_list, listed::saved, gbl->ptr_number) == '1' ? "00" : "25";
    show(on_form::top, number(pws->G_printer_top_margin, margin));
    show(on_form::bottom, number(pws->G_printer_bottom_margin, margin));
    show(on_form::left, number(pws->G_printer_left_margin, margin));
    show(on_form::right, number(pws->G_printer_right_margin, margin));
    show(on_form::copies, number(p.copies, "1"));
    show(on_form::quality, number(p.font_quality, "3"));
    show(on_form::font_width, number(p.font_width, "5"));
    show(on_form::font_weight, number(p.font_weight, "5"));
    const std::string device = without_session(p.device_name);
    // The bars on both sides make only whole names match: "|Laser|" isn't found in "|Laser 2|".
    check(on_form::hidden, !device.empty() && srhsn(hidden_printers().c_str(), ("|" + device + "|").c_str()));
}

// What the form says becomes the printer in force, until the program ends.
void apply_form(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    // Held to the end, because the list is read and changed in several steps that belong together.
    const ListLock lock;
    MMD* list = gbl->printer_list;
    const u16 line = gbl->ptr_number;
    put_text(p.description, shown(on_form::description).c_str(), 39);
    p.page_length = u16(sbtol(shown(on_form::length).c_str()));
    p.page_width = u16(sbtol(shown(on_form::width).c_str()));
    p.attributes = attributes_of_form();
    if (p.attributes & PTR_DEFAULT) {
        // There is one default printer at most, so the bit is taken from each line first; this
        // printer's own line gets it back with its attributes below.
        for (u16 other = 1; other <= lines_of_list(); ++other) {
            const i32 bits = sbtol(fdget(list, listed::attributes, other));
            if (u32(bits) & PTR_DEFAULT) fdput(list, listed::attributes, other, sltob(i32(u32(bits) & ~PTR_DEFAULT)));
        }
    }
    // Without a list line only the state of the workspace takes the values.
    if (!line) return;
    // The attributes have no prompt of their own and are written below from the collected bits.
    for (const Kept& value : kept_values)
        if (value.prompt) fdput(list, value.in_list, line, shown(value.prompt).c_str());
    // Replaces the text of the prompt, which the loop has just written, with the name held in the
    // state.
    fdput(list, listed::device, line, p.device_name);
    if (!*fdget(list, listed::name, line)) fdput(list, listed::name, line, p.device_name);
    fdput(list, listed::attributes, line, sltob(i32(p.attributes)));
    // From now on show_values takes a margin of 0 for a chosen one and shows "00".
    fdput(list, listed::saved, line, "1");
    u32 id = u32(sbtol(fdget(list, listed::id, line)));
    // The default printer is remembered by its ID, so a line without one gets it before the test
    // below.
    if (!id) fdput(list, listed::id, line, sltob(i32(id = new_printer_id())));
    if (is_checked(on_form::is_default))
        put_default_printer(id);
    else if (id == gbl->default_printerID)
        put_default_printer(0);
    gbl->printers_sorted = 0;
}

void set_station()
{
    if (!may_administer()) {
        message(MSGF_TIMED | MSGF_NOTE, "You can't set or change Workstation ID unless you have SYSOP privilege.");
        return;
    }
    // An empty ID is called "blank" in the question and stored empty again below. Typing the word
    // blank therefore clears the ID as well.
    const auto or_blank = [](std::string id) { return id.empty() ? std::string("blank") : id; };
    const std::string id = or_blank(shown(on_form::station));
    const std::string now = or_blank(reinterpret_cast<char*>(gbl->G_station_id));
    const std::string question = "Current ID is {" + now + "}. Set the ID of this computer to {" + id + "}";
    if (!noyes(MSGF_PLACED | MSGF_QUESTION | 0x400, question.c_str(), 10, 4)) return;
    const std::string stored = id == "blank" ? "" : id;
    put_station_setting("STATION ID", stored.c_str());
    // The copy in memory has to follow the stored setting before the list is loaded again, as the
    // station decides which printers are on it.
    cpn(stored.c_str(), gbl->G_station_id, 31);
    const ListLock lock;
    reload_list();  // another station has other printers
}

void step(PWS* pws, i32 by)
{
    printers_static& p = *pws->ptrs;
    const i32 line = p.own_line + by, last = lines_of_list();
    if (line < 1 || line > last) {
        gbl->ptr_number = u16(std::clamp(line, 1, std::max(last, 1)));
        return;
    }
    gbl->ptr_number = p.own_line = u16(line);
    fill_form(pws);
    p.def_loaded = 1;
}

// False = the list was left without a choice: the form keeps what was typed.
bool choose_on_form(printers_static& p)
{
    uchar text[200] = {}, before[260];
    // The name is emptied before the selection, so that an empty one afterwards shows that nothing
    // replaced it; then the old name returns.
    cpn(p.printer_name, before, 259);
    *p.printer_name = 0;
    const Keep from_setup(p.from_setup, u16(1));
    const bool chosen = select_printer(text, 0) != Choice::none;
    if (!*p.printer_name) put_text(p.printer_name, before, 259);
    return chosen;
}

void pick_definition(PWS* pws)
{
    pws->ptrs->open_device = 1;
    if (choose_on_form(*pws->ptrs)) fill_form(pws);
}

// Another printer for the definition on the form, which keeps its description.
void pick_device(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    const std::string description = shown(on_form::description);
    // fill_form resets new_def, but a definition that is still new has to stay so when only its
    // device changes.
    const Keep is_new(p.new_def), by_station(p.by_station, u16(1));
    if (!choose_on_form(p)) return;
    fill_form(pws);
    // Filling the form has brought in the chosen printer's description; one that was typed before
    // goes back over it.
    if (description.empty()) return;
    put_text(p.description, description.c_str(), 39);
    show(on_form::description, description);
    prompt_value(on_form::description);
}

// Two-sided, colour, quality: what only the driver knows.
void open_driver(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    if (!p.info) return;
    const std::string device = shown(on_form::device);
    // The size is asked first, as in settings_of, because the driver's private part differs from
    // driver to driver.
    std::vector<char> room(size_t(std::max(DocumentPropertiesA(0, p.printer, device.c_str(), nullptr, nullptr, 0), 0)) +
                           sizeof(DEVMODEA));
    auto* settings = reinterpret_cast<DEVMODEA*>(room.data());
    DocumentPropertiesA(0, p.printer, device.c_str(), settings, nullptr, DM_OUT_BUFFER);
    constexpr u32 ask = DM_OUT_BUFFER | DM_IN_BUFFER | DM_IN_PROMPT;
    // 1 is OK in the driver's dialog. After Cancel or a failure the context keeps its settings.
    if (DocumentPropertiesA(pws->app_handle, p.printer, device.c_str(), settings, settings, ask) != 1) return;
    if (!pws->G_printerDC) return;
    // Stock objects take the place of the pen, brush and font in use, so none of the workspace's
    // own is still selected at the reset.
    for (const i32 stock : {BLACK_PEN, WHITE_BRUSH, SYSTEM_FONT}) SelectObject(pws->G_printerDC, GetStockObject(stock));
    // The settings go into the present context only; nothing here writes them to the definition.
    ResetDCA(pws->G_printerDC, settings);
}

void cycle(u16 prompt, u16& value, std::initializer_list<u16> steps)
{
    const u16 now = u16(sbtol(shown(prompt).c_str()));
    const u16* at = std::find(steps.begin(), steps.end(), now);
    // The last step leads back to the first, and so does a number that isn't among them: for the
    // pitch 12 becomes 15, while 17 and 11 both become 10.
    value = at == steps.end() || at + 1 == steps.end() ? *steps.begin() : at[1];
    show(prompt, std::to_string(value));
    prompt_value(prompt);
}

void press_prompt(PWS* pws, u16 prompt)
{
    printers_static& p = *pws->ptrs;
    const bool turned = prompt == on_form::pitch || prompt == on_form::lines_per_inch;
    if (turned) {
        const u16 how = pws->G_action;
        // Just passing through the field must not change its value, so these exits count only
        // together with key_press.
        if ((how < EXIT_DOWN || how == EXIT_DRAG) && !p.key_press) return;
        if (prompt == on_form::pitch)
            cycle(prompt, p.pitch, {10, 12, 15, 17});
        else
            cycle(prompt, p.lpi, {6, 8, 10});
        return;
    }
    if (!is_box(prompt)) return;
    if (pws->G_action == EXIT_RELEASE) check(prompt, !is_checked(prompt));  // a click; a typed X stands already
    const bool on = is_checked(prompt);
    if (prompt == on_form::portrait || prompt == on_form::landscape) {  // paper that doesn't lie stands
        // One of the two is always checked. Clearing either box ends in portrait, so only checking
        // landscape turns the paper.
        const bool lies = on && prompt == on_form::landscape;
        check(on_form::landscape, lies);
        check(on_form::portrait, !lies);
        prompt_value(on_form::landscape);
        prompt_value(on_form::portrait);
    }
    p.attributes = attributes_of_form();
    prompt_value(prompt);
}

// Every sheet would come out empty.
bool margins_cover_paper()
{
    const auto size = [](u16 prompt) { return sbtol(shown(prompt).c_str()); };
    i32 down = size(on_form::length), across = size(on_form::width);
    // With a size left at 0 there is nothing to compare the margins with.
    if (!down || !across) return false;  // the printer's own
    if (is_checked(on_form::landscape)) std::swap(down, across);
    // Equality counts as covered: 600 and 500 on a length of 1100 leave nothing to print on.
    return size(on_form::top) + size(on_form::bottom) >= down || size(on_form::left) + size(on_form::right) >= across;
}

void put_in_force(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    p.attributes = 0;
    // A printer that isn't on the list yet gets a new line behind the last one.
    if (!gbl->ptr_number) gbl->ptr_number = u16(lines_of_list() + 1);
    // Must come before apply_form, which copies this name into the list.
    put_text(p.device_name, shown(on_form::device).c_str(), 259);
    apply_form(pws);
    const Keep from_setup(p.from_setup, u16(1));
    uchar text[200];
    cpn(full_name(p).c_str(), text, 198);
    // Chosen again through the usual way, now that the current line holds the values of the form.
    ptr_select(text, CHOOSE_CURRENT, 0, 0);
}

}  // namespace

bool is_form(const PWS* pws) { return !cmpbn(pws->ScreenName, form_name); }
std::string shown(u16 prompt) { return text_of(nullptr, prompt, 1); }
void show(u16 prompt, const std::string& text) { fdput(nullptr, prompt, 1, text.c_str()); }
void prompt_value(u16 shown) { prompt(PF_VALUE, shown); }
bool is_checked(u16 prompt) { return shown(prompt) == "X"; }

u32 check_of_form()
{
    std::string all;
    // Needs the prompts from description to font_size to be numbered in a row. The line break
    // keeps neighbours apart, or "ab" and "c" would give the same hash as "a" and "bc".
    for (u16 prompt = on_form::description; prompt <= on_form::font_size; ++prompt) all += shown(prompt) + '\n';
    return make_hash(all.c_str());
}

u32 attributes_of_form()
{
    u32 bits = 0;
    for (const Box& box : boxes)
        if (is_checked(box.prompt)) bits |= box.bit;
    return attributes_of(bits, sbtol(shown(on_form::pitch).c_str()), sbtol(shown(on_form::lines_per_inch).c_str()));
}

void fill_form(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    if (!gbl->ptr_number) gbl->ptr_number = 1;
    // With keep_screen set, the values in the state are shown as they are and not read from the
    // list again.
    if (!p.keep_screen) {
        load_definition(pws, false);
        p.new_def = 0;
    }
    // After the definition, since the bins are those of the device it names.
    load_bins(pws);
    p.def_loaded = 1;
    find_paper(p);
    show_values(pws);
    scrndspl(7);
    pws->G_1control |= GC1_PAINTED;
    // Taken right after filling, this is the mark of an untouched form; a later check that differs
    // means that something was changed.
    p.screen_check = check_of_form();
    p.screen_loaded = 1;
}

void load_checks()
{
    PWS* pws = krt_pws();
    PWS* parent = pws->parentPWS;
    // Has to come before ini_G_printers, which allocates nothing once the pointer is set; the
    // other way round this workspace would get a state of its own first.
    if (parent && parent->ptrs) pws->ptrs = parent->ptrs;  // what is chosen here is for the screen below
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    if (!*p.printer_name || !p.open_device) {
        uchar text[200] = {};
        p.open_device = 1;
        // A current line is taken up again; without one the workspace's own printer is looked for.
        ptr_select(text, gbl->ptr_number ? CHOOSE_CURRENT : CHOOSE_OWN, 0, 0);
    }
    fill_form(pws);
}

void leave_form(PWS* pws)
{
    printers_static& p = *pws->ptrs;
    popscreen();
    // With screen_loaded cleared, the next button_release loads the form afresh.
    p.new_def = p.nav_prompt = p.screen_loaded = 0;
    p.def_loaded = 1;
}

void button_release()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    printers_static& p = *pws->ptrs;
    if (!p.screen_loaded) load_checks();
    // Copied first, because the argument is cleared before the button is carried out.
    const std::string what = reinterpret_cast<char*>(pws->G_arg);
    *pws->G_arg = 0;
    const u16 pressed = pws->G_prompt;
    bool chosen = false;
    if (what == "SETSTATION") {
        set_station();
    } else if ((what == "SAVE" || what == "TEMPORARY") && margins_cover_paper()) {
        // Tested ahead of both buttons, so neither branch below runs and the form stays open with
        // the values typed.
        message(MSGF_NOTE, "These margins leave no room on the paper.");
    } else if (what == "SAVE") {
        save_definition(pws);
    } else if (what == "QUIT" || pws->G_action == EXIT_ESC ||
               (pws->G_action == EXIT_KEY && pws->G_lastkey == KEY_QUIT)) {
        leave_form(pws);
        return;
    } else if (what == "TEMPORARY") {
        put_in_force(pws);
        leave_form(pws);
        chosen = true;
    } else if (what == "NEXT") {
        step(pws, 1);
    } else if (what == "PREV") {
        step(pws, -1);
    } else if (what == "RESET") {
        message(MSGF_TIMED, "Printer Def Reset");
        reset_form(pws);
    } else if (what == "DELETE") {
        delete_definition(pws);
        reset_form(pws);
    } else if (what == "OURDIR") {
        // The argument stands again while the list is open and is cleared afterwards.
        cpn("OURDIR", pws->G_arg, 20);
        pick_definition(pws);
        *pws->G_arg = 0;
        chosen = true;
    } else if (what == "WINDIR") {
        pick_device(pws);
        chosen = true;
    } else if (what == "OTHER") {
        open_driver(pws);
    } else {
        press_prompt(pws, pressed);
    }
    // PTR_FIXED belongs to the workspace and survives; the other bits come from the form.
    pws->G_printer_attributes = (pws->G_printer_attributes & PTR_FIXED) | p.attributes;
    if (chosen && *p.device_name) say_printer(full_name(p).substr(0, 79).c_str());
    // Only a printer really put in force leaves the form here. Refused margins leave chosen false,
    // so the form stays.
    if (what == "TEMPORARY" && chosen) return;
    pws->G_control |= GC_STAY;
    // The cursor returns to the typed prompt unless that one is for display only.
    if (!(action(on_form::typed) & PA_DISPLAY)) pws->G_prompt = on_form::typed;
}

void ptr_enter()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    // Remembered so that ptr_leave can return to this line, wherever the list has been moved to
    // meanwhile.
    pws->ptrs->own_line = gbl->ptr_number;
}

void ptr_leave()
{
    PWS* pws = krt_pws();
    if (pws->ptrs && pws->ptrs->own_line) gbl->ptr_number = pws->ptrs->own_line;
    forget_context(pws);
}
