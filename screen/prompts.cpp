// From a screen record to prompts. Each field of the record is a column in which line k belongs to prompt k; the
// engine decodes all of them once, when a screen starts or its window changes its size.
#include "internal.h"

// Fills a window's prompt slots from the columns of a screen record and looks prompts up by number
// or label. A full load runs from nullscreenarrays into Arrays::build, which clears the slots,
// reads the actions before the steps that depend on them, then reads boxes and the other columns,
// adds scroll bars and scales. pokescreenarrays rereads the current prompt alone. They share the
// window's state: pmtrec holds the slots, maxprompt counts them, x_adj and y_adj are the scale in
// percent. The last functions copy defaults from the record into the data.
constexpr u16 most_prompts = 510;
// Two more than most_prompts, which leaves room for the pair of bars that add_bars appends: 510
// prompts and bars 511 and 512.
constexpr u16 last_slot = 512;

namespace
{
// Fields of a box, in the order of pcoord.
struct BoxFields {
    // These are field numbers in the record, not values. Both tables below are filled by position,
    // so a member moved here must move in them too.
    i32 x, y, w, d, top, bottom, left, right, cx, cy, size, font, attr, attr_lit, style, style_lit;
};
constexpr BoxFields caption_fields = {
    rec::screen::caption_x,        rec::screen::caption_y,        rec::screen::caption_w,
    rec::screen::caption_d,        rec::screen::caption_top,      rec::screen::caption_bottom,
    rec::screen::caption_left,     rec::screen::caption_right,    rec::screen::caption_cx,
    rec::screen::caption_cy,       rec::screen::caption_size,     rec::screen::caption_font,
    rec::screen::caption_attr,     rec::screen::caption_attr_lit, rec::screen::caption_style,
    rec::screen::caption_style_lit};
constexpr BoxFields value_fields = {
    rec::screen::value_x,    rec::screen::value_y,        rec::screen::value_w,     rec::screen::value_d,
    rec::screen::value_top,  rec::screen::value_bottom,   rec::screen::value_left,  rec::screen::value_right,
    rec::screen::value_cx,   rec::screen::value_cy,       rec::screen::value_size,  rec::screen::value_font,
    rec::screen::value_attr, rec::screen::value_attr_lit, rec::screen::value_style, rec::screen::value_style_lit};

// What a scroll bar holds in text_dx and text_dy of its two boxes. Clearing a slot wipes it and no
// column is read into it, so it is carried over a rebuild here.
struct SavedBar {
    u16 prompt;
    i16 range[2], place[2];
};

class Arrays
{
public:
    Arrays(PWS* pws, MMD* record) : pws(pws), record(record) {}
    void build();

private:
    PWS* pws;
    MMD* record;
    std::array<SavedBar, 100> bars;
    size_t bar_count = 0;

    // False means that a new slot could not be allocated.
    bool clear_slot(u16 prompt);
    void save_bar(u16 prompt, const prompt_c& p);
    void read_boxes(const BoxFields& fields, pcoord prompt_c::*box, u16 font, u16 system_size);
    void read_rest();
    void add_bars();
    void fit_login();
    void restore_bars();
    template <class Take>
    void each(i32 field, Take&& take)
    {
        // Stops at the end of the column, so prompts behind it keep the zero that clear_slot left.
        // The slots up to maxprompt must exist, as they are dereferenced without a test.
        Column column(record, field);
        for (u16 i = 1; i <= pws->maxprompt && !column.ended(); ++i) take(*pws->pmtrec[i], column.next());
    }
};
}  // namespace

// A negative number wraps, -1 to 65535; signed members such as maxlines cast it back with i16.
static u16 number(const uchar* line) { return u16(sbtos(line)); }
// No box is that high: more would be painted for ever.
static u16 lines_of(const uchar* line) { return std::min<u16>(number(line), 1000); }
static u32 flags(const uchar* line) { return u32(sbtol(line)); }
static u64 word(const uchar* line) { return u64(s8btd(line)); }

// "2,3" and "10,12" are lists of pages.
static uchar page_of(const uchar* line)
{
    // srhc counts from 1, so the comma of "2,3" is at 2 and that of "10,12" at 3. The 255 just
    // marks a list: its pages stay in the record and have to be looked up there.
    const int length = len(line), comma = srhc(line, ',');
    return length >= 3 && (comma == 2 || comma == 3) ? 255 : uchar(number(line));
}

static uchar fill_character(const uchar* line)
{
    // A blank line means no fill character, which is 0. After a backslash comes the character's
    // code as a number; otherwise the first character itself is taken.
    if (!has_words(line)) return 0;
    return *line == '\\' ? uchar(sbotos(line + 1)) : *line;
}

bool Arrays::clear_slot(u16 prompt)
{
    // A reference to the table's entry, so that an allocation below lands in the table. A slot
    // once allocated is reused at the same address by later builds.
    prompt_c*& p = pws->pmtrec[prompt];
    if (!p) {
        p = static_cast<prompt_c*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(prompt_c)));
        return p;
    }
    // The action is still that of the former build here, so this must come before the wipe.
    if (is_bar(p->action)) save_bar(prompt, *p);
    // The wipe would lose these pointers, so the images are handed to pshpop first.
    for (MMD*& image : p->saved_images)
        if (image) pshpop(17, std::exchange(image, nullptr), 0, 0, 0, 0);
    *p = {};
    return true;
}

void Arrays::save_bar(u16 prompt, const prompt_c& p)
{
    // Bars beyond the hundredth are not saved and start from zero after the rebuild.
    if (bar_count == bars.size()) return;
    bars[bar_count++] = {
        prompt, {p.label_box.text_dx, p.label_box.text_dy}, {p.value_box.text_dx, p.value_box.text_dy}};
}

void Arrays::restore_bars()
{
    for (size_t i = 0; i < bar_count; ++i) {
        const SavedBar& bar = bars[i];
        prompt_c* p = record_of(pws, bar.prompt);
        // The record may have changed since the save: a slot that held a bar can now be an
        // ordinary prompt, whose text offsets must not be overwritten.
        if (!p || !is_bar(p->action)) continue;
        p->label_box.text_dx = bar.range[0];
        p->label_box.text_dy = bar.range[1];
        p->value_box.text_dx = bar.place[0];
        p->value_box.text_dy = bar.place[1];
    }
}

// Sizes are kept in sixteenths of the system's.
static uchar font_size(u16 system_size, u16 sixteenths)
{
    // With a system size of 12, 20 sixteenths give 240 / 16 = 15. Zero stands for the system's own
    // size.
    return uchar(sixteenths ? system_size * sixteenths / 16 : system_size);
}

void Arrays::read_boxes(const BoxFields& f, pcoord prompt_c::*box, u16 font, u16 system_size)
{
    const i32 sized[] = {f.w, f.d, f.top, f.bottom, f.left, f.right};
    u16 pcoord::*const members[] = {&pcoord::w,           &pcoord::d,
                                    &pcoord::top_margin,  &pcoord::bottom_margin,
                                    &pcoord::left_margin, &pcoord::right_margin};
    for (int m = 0; m < 6; ++m) {
        Column column(record, sized[m]);
        const u16 preset = number(fdget(record, sized[m], 1));
        for (u16 i = 1; i <= pws->maxprompt; ++i) {
            const uchar* line = column.next();
            pws->pmtrec[i]->*box.*members[m] = has_words(line) ? number(line) : preset;
        }
    }
    // These columns advance side by side, one next() per prompt and column. A skipped or doubled
    // call would shift that column against the prompts from there on.
    Column x(record, f.x), y(record, f.y), cx(record, f.cx), cy(record, f.cy), size(record, f.size),
        face(record, f.font), attr(record, f.attr), lit(record, f.attr_lit), style(record, f.style),
        style_lit(record, f.style_lit);
    const uchar preset_size = font_size(system_size, number(fdget(record, f.size, 1)));
    const u64 preset_attr = word(fdget(record, f.attr, 1)), preset_lit = word(fdget(record, f.attr_lit, 1));
    const u32 preset_style = flags(fdget(record, f.style, 1)), preset_style_lit = flags(fdget(record, f.style_lit, 1));
    auto or_preset = [](auto value, auto preset) { return value ? value : preset; };
    for (u16 i = 1; i <= pws->maxprompt; ++i) {
        pcoord& b = pws->pmtrec[i]->*box;
        b.x = number(x.next());
        b.y = number(y.next());
        b.x_center = i16(number(cx.next()));
        b.y_center = i16(number(cy.next()));
        // The line is needed twice and next() moves on, so it is kept.
        const uchar* sixteenths = size.next();
        b.font_size = has_words(sixteenths) ? font_size(system_size, number(sixteenths)) : preset_size;
        const uchar* name = face.next();
        b.font_no = has_words(name) ? add_font(name) : uchar(font);
        b.attr = or_preset(word(attr.next()), preset_attr);
        b.attr_hi = or_preset(word(lit.next()), preset_lit);
        b.font_flags = or_preset(flags(style.next()), preset_style);
        b.font_flags_hi = or_preset(flags(style_lit.next()), preset_style_lit);
    }
}

// The margins of a scroll bar's value box are its whole length but four pixels: the thumb.
static void make_thumb(prompt_c& p)
{
    if (!is_bar(p.action)) return;
    // A bar 200 wide gets 196 for both margins. They are set in unscaled pixels and scaled later
    // with the box.
    if (is_horizontal(p.action))
        p.value_box.left_margin = p.value_box.right_margin = u16(p.value_box.w - 4);
    else if (is_coupled(p.action))
        p.value_box.top_margin = p.value_box.bottom_margin = u16(p.value_box.d - 4);
}

// Reads the plain columns, then fills in what a zero cannot mean. Actions and boxes must have been
// read, since the loop at the end changes boxes according to the action.
void Arrays::read_rest()
{
    namespace f = rec::screen;
    each(f::top_line, [](prompt_c& p, const uchar* line) { p.topline = number(line); });
    // "1" gives 1, a leading minus 255, and everything else, an empty line included, 0.
    each(f::vanished, [](prompt_c& p, const uchar* line) { p.vanished = *line == '1' ? 1 : *line == '-' ? 255 : 0; });
    each(f::page, [](prompt_c& p, const uchar* line) { p.page = page_of(line); });
    each(f::text_width, [](prompt_c& p, const uchar* line) { p.hsize = number(line); });
    each(f::lines_shown, [](prompt_c& p, const uchar* line) { p.lines = lines_of(line); });
    each(f::lines_max, [](prompt_c& p, const uchar* line) { p.maxlines = i16(number(line)); });
    each(f::next, [](prompt_c& p, const uchar* line) { p.next_prompt = number(line); });
    each(f::fill, [](prompt_c& p, const uchar* line) { p.fill_char = fill_character(line); });
    each(f::bitmap_w, [](prompt_c& p, const uchar* line) { p.aux1 = number(line); });
    each(f::bitmap_d, [](prompt_c& p, const uchar* line) { p.aux2 = number(line); });
    for (u16 i = 1; i <= pws->maxprompt; ++i) {
        prompt_c& p = *pws->pmtrec[i];
        p.level = pws->level;
        // 255 marks a list of pages here; counted as a page it would raise the number of pages to
        // 255.
        if (p.page != 255)
            pws->G_sc_maxpages = std::max(pws->G_sc_maxpages, p.page);  // a start function may turn pages
        // Columns that are blank or too short leave 0; a prompt has at least one line.
        if (!p.lines) p.lines = 1;
        if (!p.maxlines) p.maxlines = -1;
        // The line count follows the window's height: 10 lines at 50 percent become 5, and one
        // line at 30 percent is held at 1 instead of falling to 0.
        if (p.action & PAH_FULL_DEPTH) {
            p.lines = u16(std::max(percent(p.lines, pws->y_adj), 1));
            p.value_box.font_flags |= 0x20000;
            p.value_box.font_flags_hi |= 0x20000;
        }
        make_thumb(p);
    }
}

// Two scroll bars that appear when something does not fit; one more slot ends the run of prompts.
void Arrays::add_bars()
{
    // Menus get no bars. Their maxprompt stays at the number of prompts read.
    if (pws->G_mouse_menu || (fixget<u16>(record, rec::screen::flags) & SCRREC_POPUP_MENU)) return;
    const u64 kinds[] = {PA_INSERT, PA_LIST_ROW};
    for (u64 kind : kinds) {
        const u16 bar = u16(pws->maxprompt + 1);
        // build has cleared the slot after the last prompt, but not the one for the second bar. If
        // memory runs out, maxprompt counts just the bars that were finished.
        if (!clear_slot(bar)) return;
        pws->pmtrec[bar]->action = PA_CONTROL | PAH_SCROLL_BAR | PA_VANISHED | kind;
        pws->pmtrec[bar]->lines = 1;
        // Raised after the slot is ready, so loops up to maxprompt do not meet a null pointer.
        pws->maxprompt = bar;
    }
    // At 512 no slot is left for an end mark; action() then relies on maxprompt to refuse higher
    // numbers.
    if (pws->maxprompt < last_slot) clear_slot(u16(pws->maxprompt + 1));
}

// The sign-in screen fills its window, whatever size that has.
void Arrays::fit_login()
{
    // cmpbn gives nonzero for a difference, so every other screen leaves here with its scale
    // unchanged.
    if (!pws->app_handle || cmpbn(pws->ScreenName, "LOGIN")) return;
    RECT area{};
    GetClientRect(pws->app_handle, &area);
    // A minimized window has an empty client area, which would give a scale of 0, and a regular
    // size of 0 would divide by zero.
    if (!area.right || !area.bottom || !gbl->regular_width || !gbl->regular_depth) return;
    // A client area 1200 wide on a regular width of 800 gives 150.
    pws->x_adj = u16(area.right * 100 / gbl->regular_width);
    pws->y_adj = u16(area.bottom * 100 / gbl->regular_depth);
}

static u16 scaled(i32 value, i32 by) { return u16(percent(value, by)); }

static u16 scaled_margin(u16 margin, i32 by, bool one_stays)
{
    // A margin that exists does not scale away: 3 at 30 percent would be 0.9 and becomes 1. With
    // one_stays, a margin of 1 also does not grow, whatever the scale.
    if (!margin || (one_stays && margin == 1)) return margin;
    return margin * by < 100 ? 1 : scaled(margin, by);
}

static void scale_box(pcoord& b, i32 h, i32 v)
{
    // Edges are scaled, not lengths, so rounding does not add up between neighbours. At 150
    // percent x 100 and w 50 give 150 and 225, hence a width of 75. The new x and y wait in locals
    // because the old ones are still needed for the far edges.
    const u16 x = scaled(b.x, h), y = scaled(b.y, v);
    if (b.w) b.w = u16(scaled(b.x + b.w, h) - x);
    // Measured by the last row, not by the row after it: y 40 and d 21 at 50 percent give rows 20
    // to 30, a depth of 11. A depth of 0 stays 0.
    if (b.d) b.d = u16(scaled(b.y + b.d - 1, v) - y + 1);
    b.x = x;
    b.y = y;
    b.x_center = i16(percent(b.x_center, h));
    b.y_center = i16(percent(b.y_center, v));
    b.left_margin = scaled_margin(b.left_margin, h, true);
    b.right_margin = scaled_margin(b.right_margin, h, true);
    b.top_margin = scaled_margin(b.top_margin, v, false);
    b.bottom_margin = scaled_margin(b.bottom_margin, v, false);
}

// Rows between the caption's lower edge and the value's top; negative where the boxes overlap or
// stand side by side.
static i32 gap_between(const prompt_c& p) { return p.value_box.y - p.label_box.y - p.label_box.d; }

static void scale_prompt(const PWS* pws, prompt_c& p)
{
    const i32 h = pws->x_adj, v = pws->y_adj, gap = gap_between(p);
    const bool lowered = is_coupled(p.action) && p.label_box.top_margin;  // the arrow's frame stays one pixel
    // The extra pixel is taken off before scaling and put back after: a margin of 17 at 200
    // percent goes 16, 32, 33.
    p.label_box.top_margin -= lowered;
    scale_box(p.label_box, h, v);
    if (p.label_box.top_margin) p.label_box.top_margin += lowered;
    scale_box(p.value_box, h, v);
    // Scaling by last rows can open a gap. At 200 percent a caption with y 0 and d 11 becomes 21
    // deep while a value at 11 moves to 22. The value is pulled up to 21 and made one row deeper,
    // so its lower edge stays.
    if (gap == 0 && gap_between(p) == 1) {  // joined boxes stay joined
        --p.value_box.y;
        ++p.value_box.d;
    }
    // A gap may shrink but does not grow; the caption takes the surplus. With the same caption and
    // a value at 13, the gap goes from 2 to 5, and the caption grows from 21 to 24.
    if (gap >= 0 && gap_between(p) > gap) p.label_box.d = u16(p.label_box.d + gap_between(p) - gap);
    p.hsize = scaled(p.hsize, h);
}

static bool is_scaled(const PWS* pws) { return pws->x_adj != 100 || pws->y_adj != 100; }

static void take_system_font(PWS* pws)
{
    // Done once per window: a first font name that is already filled ends it.
    if (!pws->font_names[0][0]) {
        cpn(gbl->G_system_font, pws->font_names[0], 31);
        ucl(pws->font_names[0]);
        zap_current_pen();
        want_font(pws->hDC, gbl->G_colors[0], 0, 0, gbl->G_font_size, 0);
    }
}

void Arrays::build()
{
    namespace f = rec::screen;
    // A prompt may have a picture and no caption, so the longer column decides.
    const u16 count = std::min(std::max(fdlin(record, f::caption), fdlin(record, f::picture)), most_prompts);
    pws->maxprompt = count;
    // Slots of a former build stay allocated, but with maxprompt 0 action() does not reach them.
    if (!count) return;
    // A scale of 0 in either direction resets both to 100.
    if (!pws->x_adj || !pws->y_adj) pws->x_adj = pws->y_adj = 100;
    // One slot more than there are prompts, as an empty end mark. On failure maxprompt falls back
    // to the slots that are ready, and nothing is read into them.
    for (u16 i = 1; i <= count + 1; ++i)
        if (!clear_slot(i)) {
            pws->maxprompt = u16(i - 1);
            message(MSGF_LOG, "Out of prompt memory in NULLSCREENARRAYS");
            return;
        }
    take_system_font(pws);
    // Written into the record itself, so caption 1 names the system font whatever stood there.
    fdput(record, f::caption_font, 1, gbl->G_system_font);

    pws->pmt_required = 0;
    // First of the columns: the thumb, full depth, and scaling all test the action.
    each(f::action, [this](prompt_c& p, const uchar* line) {
        p.action = word(line);
        if (p.action & PA_REQUIRED) pws->pmt_required = 1;
    });
    each(f::group, [](prompt_c& p, const uchar* line) { p.group = number(line); });
    pws->label_font = add_font(gbl->G_system_font);
    pws->value_font = add_font(gbl->G_system_mask_font);
    read_boxes(caption_fields, &prompt_c::label_box, pws->label_font, gbl->G_font_size);
    read_boxes(value_fields, &prompt_c::value_box, pws->value_font, gbl->G_mask_font_size);
    read_rest();
    // After the columns, so that no line of the record is read into a bar's slot.
    add_bars();
    fit_login();
    // Compares unscaled numbers, so it must run before scaling. The lower edge stays at 40.
    if (prompt_c* heading = record_of(pws, 2); heading && heading->label_box.y == 2 && heading->label_box.d == 38) {
        heading->label_box.y = 0;
        heading->label_box.d = 40;
    }
    // Works on freshly read boxes; running it twice on the same ones would scale them twice.
    if (is_scaled(pws))
        for (u16 i = 1; i <= pws->maxprompt; ++i) scale_prompt(pws, *pws->pmtrec[i]);
    if (pws->app_handle) {
        // Put back afterwards, so a change made during setup_bitmaps does not reach the caller.
        const u64 handed = gbl->G_rcusr;
        setup_bitmaps(record);
        gbl->G_rcusr = handed;
    }
    restore_bars();
    nulls(pws->pageprompt, sizeof pws->pageprompt);
    nulls(pws->pageline, sizeof pws->pageline);
    // Slot 1 exists because count is not 0 here.
    pws->cur_label_box = &pws->pmtrec[1]->label_box;
    pws->cur_value_box = &pws->pmtrec[1]->value_box;
}

void nullscreenarrays(MMD* record)
{
    PWS* pws = krt_pws();
    if (!record || !record->MMD_buf || has(pws->G_9control, GC9_KEEP_ARRAYS)) return;
    InUse use(pws);
    // Comes before the build, which reads its sizes from this record.
    stretch_lists(pws, record, pws->more_lines);
    Arrays(pws, record).build();
}

void null_pageline(void)
{
    PWS* pws = krt_pws();
    nulls(pws->pageline, sizeof pws->pageline);
}

namespace
{
// One prompt's line of the record, or line 1 where that is empty.
struct Line {
    MMD* record;
    u16 prompt;
    const uchar* operator()(i32 field) const { return fdget(record, field, prompt); }
    // The same rule as the presets in read_boxes, for a single prompt.
    const uchar* or_first(i32 field) const
    {
        const uchar* own = (*this)(field);
        return has_words(own) ? own : fdget(record, field, 1);
    }
};
}  // namespace

// Leaves unscaled numbers in the box; pokescreenarrays scales them once both boxes are read.
static void refresh_box(const Line& line, const BoxFields& f, pcoord& b, u16 font)
{
    b.x = number(line(f.x));
    b.y = number(line(f.y));
    b.w = number(line.or_first(f.w));
    b.d = number(line.or_first(f.d));
    b.top_margin = number(line.or_first(f.top));
    b.bottom_margin = number(line.or_first(f.bottom));
    b.left_margin = number(line.or_first(f.left));
    b.right_margin = number(line.or_first(f.right));
    b.x_center = i16(number(line(f.cx)));
    b.y_center = i16(number(line(f.cy)));
    const u16 size = number(line.or_first(f.size));
    b.font_size = uchar(size ? size : gbl->G_font_size);
    const uchar* face = line(f.font);
    b.font_no = has_words(face) ? add_font(face) : uchar(font);
    const u64 attr = word(line(f.attr)), lit = word(line(f.attr_lit));
    b.attr = attr ? attr : word(fdget(line.record, f.attr, 1));
    b.attr_hi = lit ? lit : word(fdget(line.record, f.attr_lit, 1));
}

// Refreshes the current prompt in place, without clearing the slot, so members not read here, such
// as level and next_prompt, keep their values.
void pokescreenarrays(MMD* record)
{
    namespace f = rec::screen;
    PWS* pws = krt_pws();
    prompt_c* p = record_of(pws, pws->G_prompt);
    if (!p || !record || !record->MMD_buf) return;
    const Line line{record, pws->G_prompt};
    p->action = word(line(f::action));
    p->group = number(line(f::group));
    refresh_box(line, caption_fields, p->label_box, pws->label_font);
    refresh_box(line, value_fields, p->value_box, pws->value_font);
    p->topline = number(line(f::top_line));
    p->vanished = number(line(f::vanished)) == 1 ? 1 : 255;
    p->page = page_of(line(f::page));
    p->hsize = number(line(f::text_width));
    p->lines = std::max<u16>(lines_of(line(f::lines_shown)), 1);
    p->maxlines = i16(number(line(f::lines_max)));
    p->fill_char = fill_character(line(f::fill));
    // A blank or zero size leaves the one the prompt already has.
    if (const u16 w = number(line(f::bitmap_w))) p->aux1 = w;
    if (const u16 d = number(line(f::bitmap_d))) p->aux2 = d;
    // What scale_prompt changes was reread above, so the scale is not applied a second time.
    if (is_scaled(pws)) scale_prompt(pws, *p);
}

void peekscreenarrays(pcoord* label, pcoord* value)
{
    PWS* pws = krt_pws();
    const prompt_c* p = record_of(pws, pws->G_prompt);
    if (!p) return;
    // Hands out copies; either pointer may be null. Without a current prompt neither is written.
    if (label) *label = p->label_box;
    if (value) *value = p->value_box;
}

u64 action(ushort pmt)
{
    PWS* pws = krt_pws();
    // A slot above maxprompt can still exist from a larger screen or as the end mark, so the
    // number is checked first.
    const prompt_c* p = pmt <= pws->maxprompt ? record_of(pws, pmt) : nullptr;
    return p ? p->action : 0;
}

u16 prompt_with_label(MMD* record, ctext label)
{
    // Nine characters count: "1234567890" finds the label "123456789". The record's labels are
    // compared as they stand, so they must be in capitals.
    uchar capitals[10];
    ucl(cpn(label, capitals, 9));
    const std::string_view wanted = ctext(capitals).line();
    Column labels(record, rec::screen::label);
    for (u16 i = 1; !labels.ended(); ++i) {
        const std::string_view line = ctext(labels.next()).line();
        // The label must end where the wanted one does, at the line's end or at a separator of 254
        // or above. So "AMOUNT" passes over "AMOUNTS". The first match wins.
        if (line.starts_with(wanted) && (line.size() == wanted.size() || uchar(line[wanted.size()]) >= 254)) return i;
    }
    return 0;
}

static u16 look_up_label(PWS* screen, PWS* asking, ctext wanted)
{
    // The screen searched may be the parent's, but the quiet setting is taken from the window that
    // asks.
    if (!screen->screenMMD) return 0;
    if (const u16 prompt = prompt_with_label(screen->screenMMD, wanted)) return prompt;
    if (has(asking->G_5control, GC5_QUIET_LABELS)) return 1;  // prompt 1 holds no data
    uchar label[10], text[40];
    ucl(cpn(wanted, label, 9));
    empty(text);
    // At most 14 + 9 + 10 = 33 characters, within the limit of 39.
    cpcat(39, text, "?Screen label ", label, " not found", nullptr);
    message(MSGF_WARNING, text);
    return 0;
}

ushort pmtlbl(ctext label)
{
    PWS* pws = krt_pws();
    return look_up_label(pws, pws, label);
}

ushort pmtlbl_ext(u32 which, ctext label)
{
    PWS* pws = krt_pws();
    if (!which) return look_up_label(pws, pws, label);
    PWS* parent = pws->parentPWS;
    // All ones ask for the parent; any other nonzero number, or a missing parent, gives 0 without
    // a message.
    return which == 0xFFFFFFFF && parent ? look_up_label(parent, pws, label) : 0;
}

// "[#]" and "X.]" in place of a default keep every default away.
bool is_reserved_default(const uchar* preset)
{
    // The length is tested before the third character is read. "[TODAY]" passes as an ordinary
    // default, its third character being a letter.
    return !cmpbc(preset, "[#", 2) || (len(preset) >= 3 && preset[2] == ']');
}

void store_defaults(ushort pmt, ctext value)
{
    PWS* pws = krt_pws();
    if (!pmt || !pws->screenMMD || (action(pmt) & PA_LISTBOX) || !len(value)) return;
    // Changes the record, not the prompt's value, and just where no default stands yet.
    if (!has_words(fdget(pws->screenMMD, rec::screen::preset, pmt)))
        fdput(pws->screenMMD, rec::screen::preset, pmt, value);
}

static void take_default(PWS* pws, u16 pmt)
{
    std::string text(10000, '\0');
    auto* value = reinterpret_cast<uchar*>(text.data());
    cpn(fdget(pws->screenMMD, rec::screen::preset, pmt), value, 9999);
    // Within a column 255 ends a prompt's line, so a default of several lines keeps them apart
    // with 254. As a value of its own it needs 255 again. The copy keeps the record unchanged.
    replace(value, 254, 255);
    fdput(nullptr, pmt, 0, value);
}

void work_out_dates(u16 pmt)
{
    for (u16 line = 1; line <= fdlin(nullptr, pmt); ++line) {
        const uchar* text = fdget(nullptr, pmt, line);
        // A bracket marks an expression such as "[TODAY]", which is replaced by its date. Lines
        // without one stay as typed.
        if (srhc(text, '[')) fdput(nullptr, pmt, line, stodt2000(dtexptos(text)));
    }
}

void load_defaults(ushort pmt)
{
    PWS* pws = krt_pws();
    if (!pws->screenMMD) return;
    // A single prompt takes its default even over a value already there; the loop for 0 below
    // fills empty prompts.
    if (pmt) {
        const uchar* preset = fdget(pws->screenMMD, rec::screen::preset, pmt);
        if ((action(pmt) & PA_LISTBOX) || !has_words(preset) || is_reserved_default(preset)) return;
        take_default(pws, pmt);
        if (action(pmt) & PA_DATE) work_out_dates(pmt);
        return;
    }
    const u16 last = fdlin(pws->screenMMD, rec::screen::preset);
    for (u16 i = 1; i <= last; ++i) {
        const uchar* preset = fdget(pws->screenMMD, rec::screen::preset, i);
        if (!has_words(preset)) continue;
        // Ends the loop, so prompts behind this one get nothing, while those before it have been
        // served.
        if (is_reserved_default(preset)) return;
        const u64 a = action(i);
        if (a & (PA_LISTBOX | PA_OPENS_LIST)) continue;
        if (!*fdget(nullptr, i, 0)) take_default(pws, i);
        // Also runs where the value was already there, so a bracketed expression in it is worked
        // out as well.
        if (a & PA_DATE) work_out_dates(i);
    }
}

void ini_G_screen(void)
{
    PWS* pws = krt_pws();
    version_error("9.0(A)", "SCREEN");
    pws->screen_inited = 1;
    pws->screen_ctr = -1;
}
