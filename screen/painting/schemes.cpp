// The built-in colours, the schemes that companies keep in record 9, and the list that offers them.
#include "painting.h"
#include "rec/colours.h"
#include "rec/screen.h"

namespace
{
// Builds the standard colours once, puts them back where they have changed, and finds named
// schemes in the databases. set_system_colors is the way in for a given name: it first restores
// the standard and then lets getcolor lay the scheme over it. getcolor either applies a name or
// offers the matching ones in a list and puts the chosen name into the field. Both go through
// visit_schemes, so they see the databases in the same order. Colours are held in gbl and shared;
// web turns 0xRRGGBB into the platform's order, 0x1F66B1 into 0xB1661F.
constexpr COLORREF web(u32 rgb) { return (rgb & 0xff) << 16 | (rgb & 0xff00) | rgb >> 16; }

// A pale sheet, white fields, dark text; blue marks the one place where the cursor is.
constexpr COLORREF sheet = web(0xF4F6F8), ink = web(0x1F2A35), quiet_ink = web(0x45525F), paper = web(0xFFFFFF),
                   read_only = web(0xE9EDF1), rule = web(0xB4BEC8), accent = web(0x1F66B1), heading_ink = web(0x1C4266),
                   row_bar = web(0xD6E6F7), note = web(0xFFFBE8), face_low = web(0xE1E7ED);

// Names its target by member pointer, so that one table serves to fill the sets, to copy them and
// to compare them. The copies in color_scheme go by the index in this table.
struct set_row {
    pcolor GBL::*set;
    COLORREF fill, bottom, top, text, separator;
};
constexpr set_row sets[] = {
    {&GBL::G_base_patd, sheet, sheet, sheet, heading_ink, rule},
    {&GBL::G_base_mskd, sheet, sheet, sheet, ink, rule},
    {&GBL::G_button_disp, face_low, face_low, paper, ink, rule},
    {&GBL::G_toolbar_disp, sheet, sheet, sheet, ink, rule},
    {&GBL::G_toolbar_pmt, row_bar, row_bar, row_bar, ink, rule},
    {&GBL::G_scrollbar_disp, web(0xE3E8ED), web(0xCDD5DD), web(0xE9EDF1), ink, rule},
    {&GBL::G_veneer_patd, web(0xE9EDF1), web(0xE9EDF1), web(0xE9EDF1), ink, rule},
    {&GBL::G_veneer_mskd, web(0xE9EDF1), web(0xE9EDF1), web(0xE9EDF1), ink, rule},
    {&GBL::G_patd, sheet, sheet, sheet, quiet_ink, rule},
    {&GBL::G_patp, sheet, sheet, sheet, accent, rule},
    {&GBL::G_mskd, sheet, paper, paper, ink, web(0xE3E8ED)},
    {&GBL::G_mskp, sheet, paper, accent, ink, web(0xE3E8ED)},
    {&GBL::G_mskrev, row_bar, row_bar, row_bar, ink, web(0xC3D8EE)},
    {&GBL::G_athelp, heading_ink, note, paper, ink, rule},
};

// Derives the edge colours from text, top and bottom, which must be set before. draw_thin_lines
// replaces some of them, so it has to run after this.
void shade(pcolor& c)
{
    c.rgb_text_hi = rgb_adjust(c.rgb_text, 25);
    c.rgb_top40 = rgb_adjust(c.rgb_top, 40);
    c.rgb_top30 = rgb_adjust(c.rgb_top, 30);
    c.rgb_top20 = rgb_adjust(c.rgb_top, 20);
    c.rgb_bottom40 = rgb_adjust(c.rgb_bottom, -40);
    c.rgb_bottom30 = rgb_adjust(c.rgb_bottom, -30);
    c.rgb_bottom20 = rgb_adjust(c.rgb_bottom, -20);
}

// Fills each set from its row, then overrides the fields and last the lines. The order counts:
// shade would otherwise write over the line colours.
void mix_colours()
{
    for (const set_row& row : sets) {
        pcolor& c = gbl->*row.set;
        c = {};
        c.rgb_fill = row.fill;
        c.rgb_bottom = row.bottom;
        c.rgb_top = row.top;
        c.rgb_text = row.text;
        c.rgb_separator = row.separator;
        shade(c);
    }
    // Fields take the paper colour inside, in place of the sheet colour that the table gave as
    // their fill.
    for (pcolor* c : {&gbl->G_mskd, &gbl->G_mskp}) {
        c->rgb_mask = c->rgb_edit_fill = c->rgb_fill = paper;
        c->rgb_mask20 = c->rgb_ro_fill = read_only;
    }
    gbl->G_mskrev.rgb_mask = gbl->G_mskrev.rgb_mask20 = row_bar;
    // The top colour of G_mskp is the accent in the table, and from there it reaches the lines and
    // the caption edge of the current field.
    draw_thin_lines(gbl->G_mskd, gbl->G_mskp, gbl->G_patp, rule);
}
}  // namespace

// Other screens paint with these colours meanwhile, so only what differs is written.
void color_scheme(u16)
{
    const PWS* pws = krt_pws();
    // A session that has its own caption fill, or is applying colours just now, leaves the shared
    // standard alone.
    if (pws->colors_applying || pws->G_patd.rgb_fill) return;
    static i32 lock;
    static bool mixed;
    static pcolor standard[std::size(sets)];
    // Held over both the first mixing and the comparison, so no thread can compare with copies
    // that are still being made.
    const LockWord guard(lock);
    if (!std::exchange(mixed, true)) {
        mix_colours();
        // The copies are taken after mix_colours has finished, so they contain the line colours
        // too.
        for (size_t i = 0; i < std::size(sets); ++i) standard[i] = gbl->*sets[i].set;
    }
    for (size_t i = 0; i < std::size(sets); ++i) {
        pcolor& colours = gbl->*sets[i].set;
        if (std::memcmp(&colours, &standard[i], sizeof colours) != 0) colours = standard[i];
    }
}

// One line around fields and buttons, in the cursor's colour where the cursor is.
void draw_thin_lines(pcolor& shown, pcolor& lit, pcolor& lit_caption, COLORREF line)
{
    shown.rgb_bottom40 = shown.rgb_top30 = line;
    lit.rgb_bottom40 = lit.rgb_top30 = lit_caption.rgb_top30 = lit.rgb_top;
    shown.rgb_text_hi = lit.rgb_text_hi = lit.rgb_top;  // links under the pointer
    for (pcolor* c : {&gbl->G_button_disp, &gbl->G_scrollbar_disp}) {
        c->rgb_top40 = c->rgb_bottom40 = line;
        c->rgb_top30 = c->rgb_top20 = c->rgb_top;
        c->rgb_bottom30 = c->rgb_bottom20 = c->rgb_bottom;
    }
}

// Returns 0 when no name was given and otherwise what getcolor answers, 1 for a scheme that was
// not found. While colours are being applied only the brushes are seen to.
u16 set_system_colors(ctext colors, u16 pmt)
{
    PWS* pws = krt_pws();
    u16 result = 0;
    if (!pws->colors_applying) {
        color_scheme(0);
        // Static, because gbl->specific_color goes on pointing to the name after the return.
        static uchar name[80];
        gbl->specific_color = cpn(colors, name, 79);
        if (*name) {
            Keep<u16> on_screen(pws->scheme_pmt, pmt);
            result = getcolor();
        }
    }
    // Made once, after the scheme has been dealt with, so that they take its bottom colours; later
    // calls keep the brushes they find.
    if (!gbl->base_window_brush) gbl->base_window_brush = CreateSolidBrush(gbl->G_base_mskd.rgb_bottom);
    if (!gbl->base_frame_brush) gbl->base_frame_brush = CreateSolidBrush(gbl->G_base_patd.rgb_bottom);
    return result;
}

// Calls visit(record, line) for every scheme of every database, company first, until it answers true.
template <class Visit>
static bool visit_schemes(const PWS* pws, Visit&& visit)
{
    // Lines count from 1, and only those marked V2 are passed on. An answer of true ends the whole
    // search, not just this database.
    const auto in_database = [&](u16 db) {
        Record schemes(db ? rcone(db, 9) : nullptr);
        if (!schemes) return false;
        for (u16 i = 1, count = fdlin(schemes, rec::colours::name); i <= count; ++i)
            if (cmpb(fdget(schemes, rec::colours::version, i), "V2") == 0 && visit(schemes.get(), i)) return true;
        return false;
    };
    if (in_database(pws->G_dbapl)) return true;
    // The walk stops at G_dbacc, which gets its turn afterwards, and skips G_dbapl, which had its
    // own already. Thus neither is visited twice by these steps.
    for (u16 db = otherlib(nullptr, 2, 0); db && db != gbl->G_dbacc; db = otherlib(nullptr, u16(db + 1), 0))
        if (db != pws->G_dbapl && in_database(db)) return true;
    if (gbl->G_dbacc != pws->G_dbapl && in_database(gbl->G_dbacc)) return true;
    return gbl->G_kavlib && in_database(25);
}

// The first scheme of that name wins, so a company's own scheme hides one of the same name in a
// later database. Answers false when there is none.
static bool apply_scheme(const PWS* pws, const uchar* wanted)
{
    return visit_schemes(pws, [&](MMD* schemes, u16 i) {
        if (cmpb(fdget(schemes, rec::colours::name, i), wanted)) return false;
        Record elements(rctmp());
        load_screen_features(elements, 1);
        for (u16 j = 1; j <= 26; ++j) fdput(elements, 2, j, fdget(schemes, rec::colours::element + j - 1, i));
        put_color(0, elements);
        return true;
    });
}

static std::vector<std::string> matching_schemes(PWS* pws)
{
    std::vector<std::string> names;
    visit_schemes(pws, [&](MMD* schemes, u16 i) {
        const ctext name = fdget(schemes, rec::colours::name, i);
        if (*name && cmpbz(pws->G_kout, name) == 0) names.emplace_back(name.line());
        // Always false, so that all databases are gone through. A name kept in several of them is
        // dropped to one after sorting, as unique only compares neighbours.
        return false;
    });
    std::sort(names.begin(), names.end(), [](const auto& a, const auto& b) { return cmpb(a.c_str(), b.c_str()) < 0; });
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

u16 getcolor()
{
    PWS* pws = krt_pws();
    const uchar* wanted = gbl->specific_color ? gbl->specific_color : krt_result_text();
    const bool star = pws->G_lastkey == KEY_STAR;
    // wanted points to this same text, so clearing it here also makes *wanted empty below, and the
    // star opens the list instead of applying the name.
    if (star && gbl->specific_color) *gbl->specific_color = 0;
    // With no name, no star and no wildcard in G_kout there is nothing to search for.
    if (!star && !*wanted && !srhm(pws->G_kout, "*?")) return 1;
    if (*wanted) return apply_scheme(pws, wanted) ? 0 : 1;

    dirmap& list = pws->G_dirmap;
    if (star) {
        // What stood in an untouched field is no search text, so all schemes are offered. A typed
        // "Bl" becomes "Bl*".
        if (!(pws->l_flag & ED_TOUCHED)) *pws->G_kout = 0;
        cpcat(2049, pws->G_kout, "*", nullptr);
        list = {};
        list.flags = DIR_SET_UP;
    }
    list.state = 0;
    cpn("Color Palette", list.title, 79);

    const std::vector<std::string> names = matching_schemes(pws);
    if (names.empty()) return 1;
    list.columns = 1;
    list.lines = 16;
    list.format[0] = COL_TEXT;
    for (u32 i = 0; i < names.size(); ++i) {
        cpn(names[i].c_str(), list.text[0], 399);
        // Entries count from 1, because 0 has to mean that nothing was chosen. For that reason dma
        // is set to 0 again after the last entry.
        list.dma = i + 1;
        directory(&list);
    }
    list.flags |= DIR_COMPLETE;
    list.dma = 0;
    directory(&list);
    // The loop waits for DIR_CLOSED to be set from outside it, so the state is read atomically;
    // without that the compiler could keep an old value. gbl->quit at 3 ends the wait as well.
    std::atomic_ref<u16> state(list.state);
    state |= DIR_FILLED;
    while (!(state & DIR_CLOSED) && gbl->quit != 3) pause_ms(1);
    const DMA chosen = list.dma;
    state = 0;
    pws->launch_run = 0;

    // The name is only put into the field and G_kout; no colours are applied here.
    if (chosen && chosen <= names.size()) {
        const char* name = names[chosen - 1].c_str();
        fdput(nullptr, pws->G_prompt, pws->G_fldlin, name);
        cpn(name, pws->G_kout, 2049);
    } else if (star && *pws->G_kout) {
        *fndend(pws->G_kout) = 0;
    }
    return 0;
}

// The text goes into the screen record first, since painting the label comes after it. Without a
// screen nothing happens.
void PutPatch(u16 pmt, ctext text)
{
    const PWS* pws = krt_pws();
    if (!pws->screenMMD) return;
    fdput(pws->screenMMD, rec::screen::caption, pmt, text);
    prompt(PF_LABEL, pmt);
}
