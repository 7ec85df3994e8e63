// Links in the text of a prompt: lit under the pointer, and a click opens the screen of the record they name.
#include "painting/painting.h"
#include "host.h"
#include "print.h"
#include "walk.h"
#include "rec/one.h"
#include "rec/screen.h"

namespace
{
// One link as next_link reads it. The places are indexes into the text that was searched and mean
// nothing in another text; x1 and x2 stay unset until link_under_pointer measures them.
struct Link {
    i32 from, words_at, to;  // places in the line: the link's markup, its visible text, the end of that
    i32 x1, x2;              // on the window
    uchar kind[21], record[101], words[61];
};
}  // namespace

// The text that a link stands for: the group behind its code, or all words up to the next code. How wide the text may be
// is said between them.
static void find_words(const uchar* text, i32 at, Link& link)
{
    // Runs at least once to leave the link's own code, then again for each code directly behind it
    // that begins with "{{l". In "{{DD=TEST,5}}{more}", at starts at 5, the loop leaves it at 13,
    // words_at becomes 14 and to becomes 19, just behind the closing brace. Without a "}}" all of
    // them end at the terminator, so the words are empty.
    do {
        while (text[at] && !(text[at] == '}' && text[at + 1] == '}')) ++at;
        if (text[at]) at += 2;
    } while (text[at] == '{' && text[at + 1] == '{' && std::tolower(text[at + 2]) == 'l');
    const bool group = text[at] == '{' && text[at + 1] != '{';
    link.words_at = at + group;
    for (at = link.words_at; text[at] && text[at] != (group ? '}' : '{');) ++at;
    link.to = at + (group && text[at]);
}

// Measures from the start of the line up to end by putting a terminator there for a moment, so the
// text must be writable. The old character goes back before the return.
static i32 width_to(uchar* text, i32 end, pcoord* box)
{
    const uchar cut = std::exchange(text[end], 0);
    const i32 width = measure_text_xyz(1, text, box);
    text[end] = cut;
    return width;
}

// The next link at or behind a place in the line.
static bool next_link(uchar* text, i32 from, Link& link)
{
    // srhsn counts from 1 and gives 0 for "not found", hence the - 1 below. The second form is a
    // link inside another code, where ",DD=" follows other parts; whichever form comes first in
    // the line is taken.
    const int opened = srhsn(text + from, "{{DD"), inner = srhsn(text + from, ",DD=");
    if (!opened && !inner) return false;
    const bool first_form = opened && (!inner || opened < inner);
    link.from = from + (first_form ? opened : inner) - 1;
    // Both openings are four characters long, so one offset serves both. The first still has its
    // "=" ahead, which the loop skips; the second has it behind already.
    i32 spec = link.from + 4;
    while (text[spec] == '=' || text[spec] == ' ') ++spec;
    find_words(text, spec, link);

    i32 comma = spec;
    while (text[comma] && text[comma] != ',' && text[comma] != '}' && text[comma] != '{') ++comma;
    {
        const uchar cut = std::exchange(text[comma], 0);
        ucl(rmvwhite(cpn(text + spec, link.kind, 19)));
        text[comma] = cut;
    }
    // Without a comma the record starts on the brace or the terminator that ended the kind, so the
    // next loop stops at once and the record is empty. Further commas stay in the record for parse
    // to split.
    const i32 record = text[comma] == ',' ? comma + 1 : comma;
    i32 end = record;
    while (text[end] && text[end] != '}' && text[end] != '{') ++end;
    {
        const uchar cut = std::exchange(text[end], 0);
        cpn(text + record, link.record, 99);
        text[end] = cut;
    }
    // For a group the copied words include the closing brace. They serve to recognise the link
    // again, not for display.
    const uchar cut = std::exchange(text[link.to], 0);
    cpn(text + link.words_at, link.words, 59);
    text[link.to] = cut;
    return true;
}

// Fills link as it searches, so its contents count only when the result is true.
static bool link_under_pointer(PWS* pws, uchar* text, pcoord* box, Link& link)
{
    const i32 origin = box->x + box->left_margin + box->text_dx - pws->G_screen_margin, x = pws->G_mouse_x;
    for (i32 from = 0; next_link(text, from, link); from = std::max(link.to, from + 1)) {
        link.x1 = origin + width_to(text, link.words_at, box);
        link.x2 = origin + width_to(text, link.to, box) + std::max<i32>(box->x_center, 0) + 1;
        // Links come from left to right: one that ends before the pointer is passed over, and the
        // first that does not decides the answer. A pointer in the gap before it is on no link.
        if (x > link.x2) continue;
        return x >= link.x1;
    }
    return false;
}

// The prompt must exist, as pmtrec is used without a check; print_link and follow_links test it
// before they get here.
static pcoord line_box(PWS* pws, u16 prompt, u16 line)
{
    prompt_c& p = *pws->pmtrec[prompt];
    pcoord box = p.value_box;
    if (p.lines > 1) {
        pcoord row;
        get_display_xywd(0, &p.value_box, p.lines, u16(std::max(line - top_line_of(pws, prompt) + 1, 1)), &row);
        row.left_margin = row.right_margin = 0;
        row.x_center = p.value_box.x_center;  // the text's indent; a row's own would be its middle
        row.y_center = p.value_box.y_center;
        row.text_dx = p.value_box.text_dx;
        row.text_dy = p.value_box.text_dy;
        row.font_flags = p.value_box.font_flags;
        row.font_flags_hi = p.value_box.font_flags_hi;
        box = row;
    }
    return box;
}

// The whole line is printed again, but only the link's span is let through.
static void print_link(PWS* pws, u16 prompt, u16 line, bool lit)
{
    static constexpr uchar lit_mark = 247;
    if (!record_of(pws, prompt) || (pws->G_8control & GC8_LINKS_ALONE)) return;
    uchar text[2050];
    cpn(fdget(nullptr, prompt, line), text, 1999);
    if (!*text) return;
    Link link;
    // The link is found again by the words and record that light stored, so those must be set
    // before this call. The mark takes the place of the first visible character, which is kept in
    // G_dd_savechar. Only the local copy of the text changes.
    if (lit) {
        for (i32 from = 0; next_link(text, from, link); from = std::max(link.to, from + 1)) {
            if (cmpb(link.words, pws->dd_text) || cmpb(link.record, pws->dd_record)) continue;
            pws->G_dd_savechar = std::exchange(text[link.words_at], lit_mark);
            break;
        }
    }
    pcoord box = line_box(pws, prompt, line);
    const prompt_c* p = record_of(pws, prompt);
    const pcolor& c = prompt == pws->G_prompt ? pws->G_mskp : pws->G_mskd;
    DrawingLock drawing(pws);
    WithBits flat(pws->G_2control, GC2_OVER_BOX | GC2_FLAT);
    WithBits runs(pws->G_4control, GC4_RUN_BACKGROUND);
    const LikeItsPrompt measures(pws, p);
    AtPrompt place(pws, prompt, line);
    // Across, the clip is the stored span of the link; down, it is the box of the line. All four
    // values return to what they were when the function ends.
    Keep<i16> x(pws->clip_x, pws->dd_x), y(pws->clip_y, i16(box.y)), w(pws->clip_w, pws->dd_w),
        d(pws->clip_d, i16(box.d));
    pcolor colours = c;
    if (is_report(p)) colours.rgb_text = gbl->G_colors[0], colours.rgb_bottom = gbl->G_colors[4];
    // Comes after the report's colours are chosen, so that the top takes the final bottom colour
    // and the background is even.
    colours.rgb_top = colours.rgb_bottom;
    static uchar any_text[] = "~";
    INP words{};
    words.picture = any_text;
    words.value = text;
    words.options = PA_DISPLAY;
    words.xyz = &box;
    words.rgb = &colours;
    Keep<i16> selection(pws->G_drag_x1, 0);
    save_font();
    keyentry(&words);
    restore_font();
}

static void unlight(PWS* pws)
{
    // A dd_x of 0 means that no span is remembered, as after open_screen, and then there is
    // nothing to print over.
    if (!(pws->G_2control & GC2_LINK_LIT) || !pws->dd_x) return;
    // Must come before the fields are cleared, because print_link clips to dd_x and dd_w.
    print_link(pws, pws->dd_prompt, pws->dd_line, false);
    pws->G_2control &= ~GC2_LINK_LIT;
    pws->G_1control &= ~GC1_IDLE_OFF;
    pws->dd_prompt = 0;
    pws->dd_x = pws->dd_y = 0;
    *pws->dd_record = 0;
}

static void light(PWS* pws, u16 prompt, u16 line, const Link& link)
{
    const pcoord box = line_box(pws, prompt, line);
    // At least 1, since 0 in dd_x stands for "no link" in unlight.
    const i16 x = i16(std::max(link.x1, 1)), y = i16(box.y);
    // The pointer is still on the same link; without this, every mouse move would print it again.
    if (pws->dd_x == x && pws->dd_y == y && cmpb(pws->dd_text, link.words) == 0) return;
    // The old link is printed plain while the dd_ fields still describe it; the lines below
    // overwrite them.
    unlight(pws);
    constexpr i32 right_end = 602;
    pws->dd_x = x;
    pws->dd_y = y;
    // Ends the span at column 602 plus the screen margin. With a margin of 0, x = 500 and x2 =
    // 700, the width is min(200, 102) = 102. To the right of that limit one column remains.
    pws->dd_w = i16(std::min(link.x2 - x, std::max(right_end - x + pws->G_screen_margin, 1)));
    pws->dd_prompt = prompt;
    pws->dd_line = line;
    cpn(link.kind, pws->dd_screen, 19);
    cpn(link.record, pws->dd_record, 99);
    cpn(link.words, pws->dd_text, 59);
    pws->G_1control |= GC1_IDLE_OFF;
    pws->G_2control |= GC2_LINK_LIT;
    print_link(pws, prompt, line, true);
}

// ---- opening

static void remember_visit(PWS* pws, u64 link)
{
    if (!pws->stt) return;
    u64* end = pws->stt->visited + pws->stt->visited_count;
    // A link is stored once, and when the array is full a new one is dropped silently.
    if (std::find(pws->stt->visited, end, link) != end || pws->stt->visited_count >= std::size(pws->stt->visited))
        return;
    *end = link;
    ++pws->stt->visited_count;
}

namespace
{
struct Target {
    DMA record;
    u16 db, prompt, line;
};
}  // namespace

static Target parse(PWS* pws)
{
    Target t{};
    const uchar* at = pws->dd_record;
    const auto next = [&] {
        while (*at && *at != ',') ++at;
        if (*at) ++at;
        while (*at == ' ') ++at;
        return at;
    };
    t.record = DMA(s8btd(at));
    t.db = u16(sbtos(next()));
    t.prompt = u16(sbtos(next()));
    t.line = u16(sbtos(next()));
    // Points into dd_record and is no copy. open_screen later clears only the first byte of
    // dd_record, which leaves the arguments readable.
    pws->dd_args = next();
    return t;
}

static bool flagged(MMD* record, i32 field, ctext codes)
{
    return record && CheckFlagString(fdget(record, field, 1), codes);
}

// Which screen shows the record: one kind of link, named by program or screen, may mean several.
static void classify(PWS* pws, DMA& address, u16 db)
{
    uchar* kind = pws->dd_screen;
    // Everything below compares with the translated name and writes its result back into
    // dd_screen. If the record can't be read, this name stands.
    cpn(krt_screen_name(kind), kind, 19);
    const auto is = [&](const char* name) { return cmpb(kind, name) == 0; };
    const auto becomes = [&](const char* name) { cpn(name, kind, 20); };
    const Record record(rcred(db, address));
    if (!record) return;
    const u16 file = record->MMD_RCD->RCD_fl;

    static constexpr struct {
        const char* kind;
        u16 relation;
    } parties[] = {{"AR", 1}, {"AP", 2}, {"EMP", 3}};
    for (const auto& party : parties) {
        if (!is(party.kind)) continue;
        // A record from another file leads to the party through its first relation, so the address
        // changes as well. A name record without the relation for this kind keeps its address and
        // opens as "NAME".
        if (file != gbl->namefile[db])
            address = rlget(record, 1, 1);
        else if (!rlget(record, party.relation, 1))
            becomes("NAME");
        return;
    }
    constexpr u16 memo_marks = 0x120;
    const auto is_memo = [&] { return (fixget<u16>(record, 14) & memo_marks) != 0; };
    if (is("PI")) {
        if (file == gbl->pifile[db] && is_memo()) becomes("VENDNOTES");
    } else if (is("SI")) {
        if (file == gbl->sifile[db] && is_memo()) becomes("CUSTNOTES");
    } else if (is("CONTRACT")) {
        becomes(file == gbl->pcontfile[db] ? "AP MULTI CONTRACT" : "SALES CONTRACT");
    } else if (is("PO")) {
        if (flagged(record, 78, "5")) becomes("GROWER CONTRACT");
    } else if (is("GJ") || is("IC")) {
        // Holds the record found by the lookup until the flag has been read, as shown then points
        // into it.
        Record process;
        MMD* shown = record;
        if (!IsFromFile(db, record, "PROCESS")) {
            // The record is not a process itself, so the text of its field 1 is looked up in the
            // process index. Without a match, both kind and address stay as they are.
            const DMA found = find_text(db, gbl->procix1[db], fdget(record, 1, 1));
            if (!found) return;
            process.reset(rcred(db, found));
            address = found;
            shown = process;
        }
        becomes(flagged(shown, 69, "0,B") ? "BLEND" : "PROCESS");
    }
}

static void open_screen(PWS* pws, u16 prompt, u16 line)
{
    pws->G_1control &= ~GC1_IDLE_OFF;
    static constexpr uchar none[1] = {};
    pws->dd_args = none;
    // Between two calls of the editor, too, something is being typed.
    const Keep typing(pws->inps->editing, u16(pws->inps->editing + 1));
    if (cmpb(pws->dd_screen, "DO") == 0) {
        // The found place counts from 1 and "LINKID=" has seven characters, so the number starts
        // at index at + 6: found at the very start, at is 1 and the number is at index 7.
        if (const int at = srhsn(pws->dd_record, "LINKID=")) remember_visit(pws, u64(s8btd(pws->dd_record + at + 6)));
        do_drilldown(pws->dd_record);
        return;
    }
    const Target target = parse(pws);
    if (!target.record) return;
    const bool report = is_report(record_of(pws, prompt));
    const u16 own_db = pws->G_dbapl, thread_db = get_thread_dbcur();
    const u16 db = target.db ? otherlib(nullptr, target.db, 0) : own_db ? own_db : thread_db;
    if (target.db && db != target.db) return;  // that company is closed; the next one has other records there
    // A copy, because classify may replace it by a related record while the visit below is stored
    // under the number in the link.
    DMA address = target.record;
    classify(pws, address, db);
    pws->G_SuperEditDMA = address;
    pws->G_SuperEditLine = line;
    pws->G_SuperEditPrompt = prompt;
    if (report) remember_visit(pws, target.record);
    *pws->dd_record = 0;
    {
        Keep<u16> arrows(pws->G_want_arrow_msg, 0);
        Keep<u16> exit(pws->aux_inp.exit_code);
        WithBits lit(pws->G_2control, GC2_LINK_LIT | GC2_FLAT, false);
        WithBits f1(pws->G_1control, GC1_F1_IS_KEY, false);
        WithBits quiet(pws->G_2control, GC2_NO_SCREEN_MESSAGE);
        AtPrompt nowhere(pws, 0, 1);
        pws->G_lbuttondown = 0;
        set_thread_dbcur(db);
        pws->G_dbapl = db;
        gbl->G_rcusr = HAND_SHOW;
        pws->G_9control |= GC9_WAIT_CHILD;
        screen(SCREEN_BY_NAME, db, 0, pws->dd_screen);
        gbl->G_rcusr = 0;
    }
    // These two were set by plain assignment, so they are put back by hand, after the other screen
    // has returned.
    pws->G_dbapl = own_db;
    set_thread_dbcur(thread_db);
    // Forgets the span, so that a later unlight doesn't print the line again over the returned
    // screen.
    pws->dd_x = pws->dd_y = 0;
    *pws->G_arg = 0;
    if (report) {
        const bool closing = pws->G_2control & GC2_CLOSE_ASKED;  // it came while the other screen was open
        return put_auto_spec_key(pws, closing ? u16(KEY_QUIT) : u16(KEY_481));  // its viewer knows how it is painted
    }
    DrawingLock drawing(pws);
    constexpr u32 value = 0x2000;
    // Showing the value again must not move the typing position or change the editor's state.
    const Keep<u16> column(pws->l_edit), state(pws->l_flag);
    ::prompt(prompt == pws->G_prompt ? value | 4 : value, prompt);
}

// Returns true only when a click has been used up by a lit link. Otherwise it lights the link
// under the pointer or removes the light, and returns false. A click counts only in the prompt
// whose link is lit and while dd_record still holds something.
bool follow_links(PWS* pws, u16 prompt, u16 line)
{
    const prompt_c* p = record_of(pws, prompt);
    if (pws->l_keyhit == MOUSE_PRESS && (pws->G_2control & GC2_LINK_LIT) && p && pws->dd_prompt == prompt &&
        *pws->dd_record) {
        open_screen(pws, prompt, line);
        return true;
    }
    uchar text[2050];
    *text = 0;
    if (p && !is_bar(p->action)) cpn(fdget(nullptr, prompt, line), text, 1999);
    Link link;
    if (*text && srhsn(text, "DD")) {
        pcoord box = line_box(pws, prompt, line);
        // In a lambda so that the prompt's measures and place end before light runs; print_link
        // sets up its own.
        const bool is_on_link = [&] {
            const LikeItsPrompt measures(pws, p);
            const AtPrompt place(pws, prompt, line);
            return link_under_pointer(pws, text, &box, link);
        }();
        if (is_on_link) {
            light(pws, prompt, line, link);
            return false;
        }
    }
    unlight(pws);
    return false;
}
