// Copying, cutting and pasting, also across the lines of a longer prompt. The line being edited stands in the field's
// value, the others in the record.
#include "editing.h"

constexpr size_t most_copied = 500'000;

static Edit edit_of(PWS* pws, INP* field) { return {pws, field, block_of(pws)}; }

static bool is_current(const Edit& e, int line)
{
    return line == std::max<int>(e.pws->G_fldlin, 1) || !e.is_prompt_line();
}

static std::string line_text(const Edit& e, u16 pmt, int line)
{
    const bool here = pmt == e.pws->G_prompt && is_current(e, line);
    return std::string(ctext(here ? e.f->value : fdget(nullptr, pmt, u16(line))).line());
}

// Lines that changed where the cursor is not, of one prompt.
struct Elsewhere {
    struct Line {
        u16 number;
        std::string before, now;
    };
    u16 pmt = 0;
    std::vector<Line> lines;
    std::string own;  // what the cursor's line got at the same time
};

// What a text stands for is looked up where the cursor is. Elsewhere the account or invoice of the old text must go.
static void store_line(Edit& e, u16 pmt, int line, const std::string& text, Elsewhere& changed)
{
    const bool here = pmt == e.pws->G_prompt && is_current(e, line);
    if (here) cpn((changed.own = text).c_str(), e.f->value, KEYENTRY_TEXT);
    if (!e.is_prompt_line()) return;
    if (std::string before = line_text(e, pmt, line); !here && text != before) {
        if (rlget(nullptr, pmt, u16(line))) rlput(nullptr, pmt, u16(line), 0);
        changed.pmt = pmt;
        changed.lines.push_back({u16(line), std::move(before), text});
    }
    fdputf(nullptr, pmt, u16(line), text.c_str());
}

// The screen reckons with every line that changed, as if each had been typed. Lines may be opened or closed over it.
static void tell_changes(Edit& e, const Elsewhere& changed)
{
    if (changed.lines.empty()) return;
    redisplay();               // a list of what may be meant opens below its line
    int moved = 0, above = 0;  // by how much the lines that follow have moved, and the cursor's own
    const auto own = std::to_array(e.pws->G_old_kout);
    const auto keep = [](u16 pmt, u16 line, const std::string& text) {  // a line above may have been balanced on it
        if (!text.empty() && text != ctext(fdget(nullptr, pmt, line)).line()) fdputf(nullptr, pmt, line, text.c_str());
    };
    for (const auto& [line, before, now] : changed.lines) {
        keep(changed.pmt, u16(std::max(line + moved, 1)), now);
        cpn(before.c_str(), e.pws->G_old_kout, KEYENTRY_TEXT);  // some reckon with what stood there
        moved += line_changed(changed.pmt, u16(std::max(line + moved, 1)));
        if (line < e.pws->G_fldlin) above = moved;
    }
    std::copy(own.begin(), own.end(), e.pws->G_old_kout);
    const int top = get_topline(e.pws->G_prompt);
    e.pws->G_fldlin = u16(std::max(e.pws->G_fldlin + above, 1));
    keep(e.pws->G_prompt, e.pws->G_fldlin, changed.own);
    e.f->last_line = i16(e.pws->G_fldlin);
    e.f->box_line = u16(std::clamp<int>(e.pws->G_fldlin - top + 1, 1, std::max<int>(e.f->box_lines, 1)));
    redisplay();
    cpn(fdget(nullptr, e.pws->G_prompt, e.pws->G_fldlin), e.f->value, KEYENTRY_TEXT);
    prepare_field(e.f, e.pws);
    settle(e);
}

static bool to_clipboard(PWS* pws, const std::string& text)
{
    const HGLOBAL block = GlobalAlloc(0x42, text.size() + 1);
    void* bytes = GlobalLock(block);
    if (!bytes) return false;
    memcpy(bytes, text.c_str(), text.size() + 1);
    GlobalUnlock(block);
    if (!OpenClipboard(pws->app_handle)) return false;
    EmptyClipboard();
    SetClipboardData(CF_TEXT, block);
    CloseClipboard();
    return true;
}

// The columns that a selection takes of one of its lines.
struct Columns {
    size_t from, to;
};
static Columns selected_in(const Edit& e, const Selection& s, int line, const std::string& text)
{
    const int length = int(text.length());
    // A part of an amount is another one, and account 1000 in front of 6000 no third one.
    const bool one_thing = e.is(PA_NUMBER | PA_DATE) || names_records(e);
    const bool whole = s.first_line != s.last_line && one_thing;
    if (whole && (line < s.last_line || value_column(e, s.to, length) > 1)) return {0, text.length()};
    return {line == s.first_line ? size_t(value_column(e, s.from, length) - 1) : 0,
            line == s.last_line ? size_t(value_column(e, s.to, length) - 1) : text.length()};
}

// An amount goes with its point, which is not stored: 20008 would come back as 20,008.00.
static std::string part_of(const Edit& e, std::string text, Columns c)
{
    const size_t decimals = e.is(PA_NUMBER) ? size_t(decimals_of(e.f)) : 0, sign = text.starts_with('-');
    if (!decimals || text.length() == sign) return text.substr(c.from, c.to - c.from);
    if (const size_t length = text.length() - sign; length < decimals) {
        text.insert(sign, decimals - length, '0');
        c.to += decimals - length;
    }
    const size_t point = text.length() - decimals;
    std::string part = text.substr(c.from, c.to - c.from);
    if (c.from <= point && c.to > point) part.insert(point - c.from, 1, '.');
    return part;
}

static std::string selected_text(const Edit& e, const Selection& s)
{
    std::string all;
    for (int line = s.first_line; line <= s.last_line && all.size() < most_copied; ++line) {
        const std::string text = line_text(e, s.prompt, line);
        const Columns c = selected_in(e, s, line, text);
        if (c.to > c.from) all += part_of(e, text, c);
        const bool whole = c.from == 0 && c.to == text.length() && !text.empty();
        const bool begun = line < s.last_line || c.to > c.from;  // a last line without a selected character is none
        if (s.first_line != s.last_line ? begun : whole) all += "\r\n";
    }
    if (all.size() > most_copied) all.resize(most_copied);
    return all;
}

// Lines from the first that a selection takes to the cursor's own; 0 = it takes no several.
static u16 selected_above(const PWS* pws, const Selection& s)
{
    const bool several = s && s.prompt == pws->G_prompt && s.first_line != s.last_line;
    return several ? u16(std::max(std::max<int>(pws->G_fldlin, 1) - s.first_line, 0) + 1) : u16(0);
}

static Elsewhere remove_selection(Edit& e, const Selection& s)
{
    Elsewhere changed;
    if (s.first_line != s.last_line) _did_it_change();
    for (int line = s.first_line; line <= s.last_line; ++line) {
        std::string text = line_text(e, s.prompt, line);
        const Columns c = selected_in(e, s, line, text);
        if (c.to <= c.from) continue;
        if (s.prompt == e.pws->G_prompt && s.first_line == s.last_line && is_current(e, line)) {
            remove_columns(e, int(c.from) + 1, int(c.to) + 1);
            text = reinterpret_cast<const char*>(e.f->value);
        } else {
            text.erase(c.from, c.to - c.from);
        }
        store_line(e, s.prompt, line, text, changed);
    }
    return changed;
}

void copy_to_clipboard(INP* field, ushort mode)
{
    if (!field || !field->value) return;
    PWS* pws = krt_pws();
    Edit e = edit_of(pws, field);
    const Selection s = selection_of(pws);
    if (mode != 2) {
        LockWord lock(gbl->clipboard_lock);
        const std::string text(ctext(field->value).line());
        if (!s && text.empty()) return;  // what was copied before is worth more
        if (!to_clipboard(pws, s ? selected_text(e, s) : part_of(e, text, {0, text.length()}) + "\r")) return;
    }
    e.own->emptied_above = 0;
    if (!mode || !s) return;

    const int column = value_column(e, s.from, int(line_text(e, s.prompt, s.first_line).length()));
    const u16 above = selected_above(pws, s);
    const Elsewhere changed = remove_selection(e, s);
    drop_selection(pws);
    field->sel_first_line = field->sel_last_line = 0;
    tell_changes(e, changed);
    if (s.first_line != s.last_line) {
        const u16 state = field->state;
        prompt(PF_CURRENT | PF_VALUE, s.prompt);
        field->state = state;
    }
    put_cursor(e, is_current(e, s.first_line) || e.at_right() ? column : 1);
    e.own->emptied_above = above;
    e.own->emptied_at = u16(column);
}

// ---- pasting

// What parts the digits of a telephone number is no part of it.
static bool may_be_left_out(const Edit& e, uchar c)
{
    if (c < ' ') return true;
    if (c >= '0' && c <= '9') return false;
    if (e.is_high(PAH_TIME)) return true;
    const uchar* mask = e.f->slot_mask;
    if (e.is_free_text() || !mask || !*mask) return false;
    for (; *mask; ++mask)
        if ((*mask & SLOT) && (*mask & 7) != (SLOT_DIGIT & 7)) return false;
    return true;
}

// Each character passes the rules that typed ones pass, and nothing that stands behind the cursor is lost. False = the
// field doesn't take the whole text.
static bool type_text(Edit& e, std::string_view text)
{
    const u32 insert = e.f->options & PA_INSERT;
    e.f->options |= PA_INSERT;
    if (!e.is(PA_SECRET)) e.f->state |= ED_TOUCHED;  // nobody sees an old password in front of the new one
    bool fits = true;
    for (const char c : text) {
        const Action action = type_character(e, uchar(c), CLIPBOARD);
        if (action == TYPED) fits = insert_character(e, e.pws->l_chr);
        if (action == REFUSED) fits = may_be_left_out(e, uchar(c));
        if (!fits) break;
    }
    e.f->options = (e.f->options & ~PA_INSERT) | insert;
    return fits;
}

class Paste
{
public:
    Paste(Edit& e, ushort mode) : e(e), pws(e.pws), mode(mode) {}

    // False = it was no text for this field, which is as it was.
    bool run(std::string_view text)
    {
        std::vector<std::string> pieces = pieces_of(text);
        const bool parts = parts_text();
        has_whole_lines_ = !parts && pieces.size() > 1 && pieces.back().empty();
        if (has_whole_lines_) pieces.pop_back();
        for (std::string& piece : pieces) {
            if (!joins_cells(piece)) return false;
            if (!is_whole() || piece.find_first_not_of(" \t") == piece.npos) continue;
            const std::optional<std::string> typed = as_typed(e, piece);
            if (!typed) return false;
            piece = *typed;
        }
        Unchanged before(e);
        const Selection s = selection_of(pws);
        u16 lines = std::exchange(e.own->emptied_above, 0);
        if (const u16 selected = selected_above(pws, s)) {
            lines = selected;
            over_ = s;
        }
        goes_back_ = lines;
        above_ = std::max(lines - 1, 0);
        const bool selected = s && s.prompt == pws->G_prompt && s.first_line == s.last_line;
        if (!selected) drop_selection(pws);
        if (selected) {
            const std::string own = line_text(e, pws->G_prompt, s.first_line);
            const Columns c = selected_in(e, s, s.first_line, own);
            is_over_all_ = !own.empty() && c.from == 0 && c.to == own.length();
        }
        bool taken;
        if (pieces.size() == 1 && !(goes_back_ && has_whole_lines_)) {
            if (is_whole()) begin_anew();
            if (mode == 2) e.f->value[column() - 1] = 0;
            taken = type_text(e, pieces[0]);
        } else if (!e.is_prompt_line() || most_lines() == 1) {
            taken = false;
        } else {
            remove_selected_text(e);
            taken = parts ? into_text(pieces) : into_lines(pieces);
        }
        if (!taken) before.restore();
        if (taken && replaces()) e.own->emptied_above = lines;  // the key that is held puts them there again
        drop_selection(pws);
        return taken;
    }

    // A text that stays in the cursor's line is as typed: a number that is looked up with it changes nothing.
    bool changes_other_lines(std::string_view text) const
    {
        if (!e.is_prompt_line() || most_lines() == 1) return false;
        const size_t end = text.find('\r');
        const bool has_more = text.find_first_not_of("\r\n", end) != text.npos;
        return (end != text.npos && (has_more || parts_text())) || e.own->emptied_above ||
               selected_above(pws, selection_of(pws));
    }

    const Elsewhere& changed() const { return changed_; }

private:
    Edit& e;
    PWS* pws;
    const ushort mode;
    Elsewhere changed_;
    bool has_whole_lines_ = false;  // the last one, too, takes the place of what stood there
    bool goes_back_ = false;        // between what is left of lines that were emptied, or are selected
    int above_ = 0;                 // so many lines above the cursor they begin
    Selection over_{};              // which they replace
    bool is_over_all_ = false;      // of the cursor's line: the others give way as that does

    bool parts_text() const { return e.is(PA_CONTROL) && e.is_high(PAH_JOIN_LINES); }

    // Two amounts or dates don't make one: what is pasted replaces the whole.
    bool is_whole() const { return e.is(PA_NUMBER | PA_DATE) && !e.is_high(PAH_TIME); }
    bool replaces() const { return is_whole() || names_records(e) || is_over_all_; }  // what stands in each line

    void begin_anew()
    {
        drop_selection(pws);
        *e.f->value = 0;
        e.f->state &= u16(~ED_DECIMALS);
        put_cursor(e, 1);
    }

    // Cells beside one another in a spreadsheet. Lot B1 and a quantity of 6 aren't lot B16.
    bool joins_cells(std::string& row) const
    {
        row.erase(row.find_last_not_of('\t') + 1);
        row.erase(0, row.find_first_not_of('\t'));
        if (row.find('\t') != row.npos && names_records(e)) return false;
        std::ranges::replace(row, '\t', ' ');
        return true;
    }

    static std::vector<std::string> pieces_of(std::string_view text)
    {
        std::vector<std::string> pieces;
        for (;;) {
            const size_t end = text.find('\r');
            pieces.emplace_back(text.substr(0, end));
            if (end == text.npos) return pieces;
            text.remove_prefix(end + 1);
            if (!text.empty() && text[0] == '\n') text.remove_prefix(1);
        }
    }

    int column() const { return std::clamp<int>(e.f->cursor, 1, e.length() + 1); }

    u16 most_lines() const
    {
        const prompt_c* p = pws->G_prompt <= 512 ? pws->pmtrec[pws->G_prompt] : nullptr;
        if (!p) return 1;
        return p->maxlines > 0 ? u16(p->maxlines) : p->lines > 1 || p->group ? u16(0xFFFF) : u16(1);
    }

    // Another line, edited by the rules of this field; none = it doesn't take the text.
    std::optional<std::string> typed_into(const std::string& line, int at, std::string_view piece)
    {
        uchar value[KEYENTRY_TEXT + 1];
        cpn(line.c_str(), value, KEYENTRY_TEXT);
        INP field = *e.f;
        field.value = value;
        field.state &= u16(~ED_DECIMALS);
        Edit other{pws, &field, e.own};
        put_cursor(other, at);
        if (!type_text(other, piece)) return std::nullopt;
        return reinterpret_cast<char*>(value);
    }

    // What one of the lines keeps, and where the pasted text goes in it.
    std::pair<std::string, int> room_in(int line, bool cuts) const
    {
        std::string text = line_text(e, pws->G_prompt, line);
        const int here = std::max<int>(pws->G_fldlin, 1), first = here - above_;
        const int last = over_ ? over_.last_line : above_ ? here : most_lines();  // of those that were emptied
        int at = replaces() ? 1 : column();
        if (goes_back_ && !replaces()) {
            at = line > first ? 1 : over_ ? value_column(e, over_.from, int(text.length())) : e.own->emptied_at;
            if (over_ && line <= last) {
                const Columns c = selected_in(e, over_, line, text);
                if (c.to > c.from) text.erase(c.from, c.to - c.from);
            }
            cuts = line > last && cuts;
        }
        if (cuts) text.resize(std::min(text.length(), size_t(at - 1)));
        return {text, std::min(at, int(text.length()) + 1)};
    }

    // Line by line below one another; what stood behind the column is replaced, save in the last line.
    bool into_lines(const std::vector<std::string>& pieces)
    {
        const int here = std::max<int>(pws->G_fldlin, 1), first = here - above_, behind = first + int(pieces.size());
        if (behind - 1 > most_lines()) return false;
        if (replaces() && here < behind) begin_anew();
        if (!replaces() && over_ && !above_) put_cursor(e, value_column(e, over_.from, e.length()));
        std::vector<std::string> made;
        for (size_t k = above_ ? 0 : 1; k < pieces.size(); ++k) {
            const bool cuts = replaces() || mode == 2 || (mode == 0 && (has_whole_lines_ || k + 1 < pieces.size()));
            const auto [line, at] = room_in(first + int(k), cuts);
            const auto typed = typed_into(line, at, pieces[k]);
            if (!typed) return false;
            made.push_back(*typed);
        }
        if (!above_) {
            if (mode != 1) e.f->value[column() - 1] = 0;
            if (!type_text(e, pieces[0])) return false;  // the cursor goes behind it
            made.insert(made.begin(), reinterpret_cast<const char*>(e.f->value));
        }
        for (size_t k = 0; k < made.size(); ++k) store(first + int(k), made[k]);
        if (above_) put_cursor(e, e.length() + 1);
        return true;
    }

    // A longer text is parted at the cursor: its front stays with the first piece, its rest follows the last.
    bool into_text(const std::vector<std::string>& pieces)
    {
        const std::string line(ctext(e.f->value).line());
        const size_t at = size_t(column() - 1);
        if (fdlin(nullptr, pws->G_prompt) + pieces.size() - 1 > most_lines()) return false;
        std::vector<std::string> made;
        for (size_t k = 0; k < pieces.size(); ++k) {
            const std::string front = k ? "" : line.substr(0, at), rest = k + 1 < pieces.size() ? "" : line.substr(at);
            const auto typed = typed_into(front + rest, int(front.length()) + 1, pieces[k]);
            if (!typed) return false;
            made.push_back(*typed);
        }
        u16 place = std::max<u16>(pws->G_fldlin, 1);
        for (size_t k = 0; k + 1 < made.size(); ++k) fdaddb(nullptr, pws->G_prompt, place++, made[k].c_str());
        pws->G_fldlin = place;
        cpn(made.back().c_str(), e.f->value, KEYENTRY_TEXT);
        put_cursor(e, int(made.back().length() - (line.length() - at)) + 1);
        fdputf(nullptr, pws->G_prompt, place, e.f->value);
        return true;
    }

    void store(int line, const std::string& text)
    {
        if (pws->G_8control & GC8_PASTE_NO_STORE) {
            if (is_current(e, line)) cpn(text.c_str(), e.f->value, KEYENTRY_TEXT);
        } else {
            store_line(e, pws->G_prompt, line, text, changed_);
        }
    }
};

void copy_from_clipboard(ushort mode)
{
    PWS* pws = krt_pws();
    keyentry_static* own = block_of(pws);
    INP* field = own->current_pws == pws && own->current_inp ? own->current_inp : &pws->aux_inp;
    if (!field->value || (field->options & PA_READ_ONLY) || !IsClipboardFormatAvailable(CF_TEXT)) return;
    std::string text;
    {
        LockWord lock(gbl->clipboard_lock);
        if (!OpenClipboard(pws->app_handle)) return;
        const HGLOBAL block = GetClipboardData(CF_TEXT);
        if (const void* bytes = GlobalLock(block)) text = static_cast<const char*>(bytes);
        GlobalUnlock(block);
        CloseClipboard();
    }
    if (text.empty()) return;
    Edit e = edit_of(pws, field);
    settle(e);
    const bool stores = e.is_prompt_line() && !(pws->G_8control & GC8_PASTE_NO_STORE);
    const bool was_changed = pws->G_control & GC_CHANGED;
    Paste paste(e, mode);
    if (stores && paste.changes_other_lines(text)) {
        if (pws->G_control & GC_CHANGED) fdputf(nullptr, pws->G_prompt, pws->G_fldlin, field->value);
        _did_it_change();
        if (!(pws->G_control & GC_CHANGED)) return;  // refused, and told why
    }
    const u16 line = pws->G_fldlin;
    if (!paste.run(text)) {
        if (!was_changed) pws->G_control &= ~GC_CHANGED;
        beep(e);
        message(MSGF_TIMED, "What was copied does not fit here. Nothing was pasted.");
        return;
    }
    if (stores) pws->G_control |= GC_CHANGED;
    field->sel_first_line = field->sel_last_line = 0;
    tell_changes(e, paste.changed());
    if (stores && (pws->G_fldlin != line || text.find('\r') != text.npos)) {
        const u16 state = field->state;
        prompt(PF_CURRENT | PF_VALUE, pws->G_prompt);
        field->state = state;
        field->box_line = u16(std::max(pws->G_fldlin - get_topline(pws->G_prompt) + 1, 1));
    }
}
