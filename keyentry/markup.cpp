// A line of text with its markup: laid out, measured and painted.
#include "markup.h"

namespace
{

// Lays out one line of text in a single pass from left to right. run asks next_place for the next
// tab, {{code}} or {group}, lets paint_piece align and paint the plain text in front of it, and
// then carries out what was found. x_ is where the current piece begins and last_width_ what it
// took; advance or place_text must settle the two before anything else is placed. Marks for the
// selection go into text_ first, so later indexes count them while positions of the field do not.
// The same pass serves for measuring, and leaves its result in width_out.
thread_local i32 measuring_box = 0;  // boxes inside a box that is being measured stay without width

u32 first_flags(const INP* f) { return f->options & PA_DISPLAY ? f->xyz->font_flags : f->xyz->font_flags_hi; }

}  // namespace

// The screen, the field and the line are kept as pointers and must outlive the object; f->xyz and
// f->rgb are read without a check. text_ is a copy, because marks are inserted into it and blanks
// taken out. On the screen the text keeps one unit from the edge, to the left of it for ED_RIGHT;
// on the printer it starts at the edge.
Markup::Markup(PWS* pws, INP* f, const uchar* text, i16 y, pcoord* line)
    : pws_(pws),
      f_(f),
      own_(block_of(pws)),
      text_(text),
      line_(line),
      canvas_(pws, f),
      printer_(is_printer(pws, f->dc)),
      print_units_(printer_ || (pws->G_4control & GC4_FIT_PRINTER) ||
                   ((pws->G_3control & GC3_PRINTER_METRICS) && is_report_prompt(pws))),
      font_(f->xyz->font_no),
      size_(f->xyz->font_size),
      flags_(first_flags(f)),
      colour_(f->rgb->rgb_text),
      left_(left_of(*line) + (printer_              ? 0
                              : f->state & ED_RIGHT ? -1
                                                    : 1)),
      offset_(f->measure_only ? 0 : f->xyz->x_center),
      x_(offset_),
      first_y_(y),
      y_(y),
      rise_(f->measure_only ? 0 : f->xyz->y_center)
{
    // The highlight moves the text one unit right and down, see centre_vertically.
    if (pws->l_hilite && (u32(f->xyz->attr_hi) >> 31)) highlight_ = 1;
}

void markup_text(PWS* pws, INP* f, uchar* text, u16, i16 y, pcoord* line)
{
    pf_room(256 * 1024);  // a text can hold texts that are measured on the way, as deep as its writer likes
    Markup(pws, f, text, y, line).run();
}

// ---- the selection, whose ends become marks in the text

void Markup::choose_whole_value()
{
    const bool display_only =
        (f_->options & (PA_DISPLAY | PA_SECRET | PA_READ_ONLY)) && !(pws_->G_4control & GC4_MOUSE_HELP);
    // The whole value is chosen only on entry to a field that can be edited, before anything was
    // typed and while no mouse button is down.
    if (!f_->value || !*f_->value || text_.empty() || (f_->state & ED_TOUCHED) || display_only ||
        (pws_->G_2control & GC2_REPORT_VIEW) || (pws_->G_4control & GC4_NO_SELECT) ||
        (gbl->G_environment & ENV_NO_SELECT_ON_ENTRY) || pws_->G_lbuttondown) {
        return;
    }
    const uchar* mask = f_->slot_mask;
    const i32 masked = lenstr(mask), length = i32(text_.size());
    // Positions count from 1, the mask from 0. What lies behind the mask counts as a slot that is
    // not hidden.
    const auto is_slot = [&](i32 place) { return place > masked || (mask[place - 1] & SLOT); };
    const auto is_hidden = [&](i32 place) { return place <= masked && (mask[place - 1] & SLOT_HIDDEN); };
    // to is the position behind the last one chosen: a text of 5 characters gives 1 to 6. The
    // loops below then draw both ends in over hidden places, and the far end over literals.
    i32 from = 1, to = length + 1;
    if (f_->state & (ED_RIGHT | ED_PLACE_CURSOR)) {
        from = f_->pad_before + f_->lit_before + 1;
        while (from < to && (f_->state & ED_RIGHT) && !is_slot(from)) ++from;
    } else {
        f_->cursor = 1;
    }
    while (from < to && is_hidden(from)) ++from;
    while (to > from && !is_slot(to - 1)) --to;
    while (to > from && is_hidden(to - 1)) --to;
    pws_->G_drag_line1 = pws_->G_drag_line2 = i16(std::max<i32>(pws_->G_topline, 1) + f_->box_line - 1);
    // Stays 0 if nothing is left to choose, so that insert_selection does not take it for a
    // selection under way.
    pws_->G_drag_prompt = 0;
    pws_->G_drag_x1 = i16(from);
    pws_->G_drag_x2 = i16(to);
    if (from == to) return;
    // From now on insert_selection finds this selection under way and only marks it, instead of
    // choosing again.
    pws_->G_drag_prompt = pws_->G_prompt;
    mark_line();
}

void Markup::mark_line()
{
    const i32 here = std::max<i32>(pws_->G_topline, 1) + f_->box_line - 1;
    i32 first = pws_->G_drag_line1, last = pws_->G_drag_line2;
    i32 from = pws_->G_drag_x1, to = std::max<i32>(pws_->G_drag_x2, 1);
    // A selection drawn upwards has its ends the wrong way round; line and position must be
    // swapped together.
    if (last < first) std::swap(first, last), std::swap(from, to);
    if (here < first || here > last) return;
    const i32 length = i32(text_.size()), scrolled = std::max<i32>(f_->first_shown, 1) - 1;
    // From a position in the field to an index in the shown text: with first_shown 3, position 5
    // is index 2. Ends scrolled out of sight land on the edge.
    const auto place = [&](i32 position) { return std::clamp(position - scrolled - 1, 0, length); };
    // Only the first and last line have ends of their own; a line between them is marked from its
    // first visible slot to its end.
    i32 begin = here == first ? place(from) : first_visible_slot(1, f_) - 1;
    i32 end = here == last ? place(to) : length;
    if (end < begin) std::swap(begin, end);
    begin = std::min(begin, length);
    // The far mark goes in first. The other order would move the far end by one.
    text_.insert(size_t(end), 1, MARK_SELECTION);
    text_.insert(size_t(begin), 1, MARK_SELECTION);
}

void Markup::insert_selection()
{
    // Marks belong to the screen only; in a measured or printed text they would be in the way.
    if (f_->measure_only || printer_ || text_.empty()) return;
    const bool under_way =
        !(pws_->G_3control & GC3_PRINTER_METRICS) && pws_->G_drag_x1 && pws_->G_drag_prompt == pws_->G_prompt;
    if (under_way)
        mark_line();
    else
        choose_whole_value();
}

// ---- finding the next place that is not plain text

size_t Markup::matching(size_t open, i32 depth) const
{
    // Counts braces from open on, with depth of them already open, and returns the index of the
    // one that closes the last: in "{a{b}c}", from 1 with depth 1, it is 6.
    for (size_t i = open; i < text_.size(); ++i) {
        if (text_[i] == '{') ++depth;
        if (text_[i] == '}' && !--depth) return i;
    }
    return Text::npos;
}

Markup::Place Markup::next_place(size_t from) const
{
    // Within a group only the part up to shown_end_ is looked at. The result never lies before
    // from, so a piece cannot get a negative length.
    const size_t end = std::max(group_end_ ? shown_end_ : text_.size(), from);
    // The characters of a barcode are data, and braces or tabs among them are no markup.
    for (size_t i = std::max(from, barcode_end_); i < end; ++i) {
        if (text_[i] == '\t') return {i, Kind::tab};
        // A backslash in front makes a brace a plain sign.
        if (text_[i] != '{' || (i && text_[i - 1] == '\\')) continue;
        if (i + 1 < text_.size() && text_[i + 1] == '{') {
            static constexpr uchar close[] = "}}";
            if (text_.find(close, i + 2) != Text::npos && matching(i + 2, 2) != Text::npos) return {i, Kind::code};
            // Without its end "{{" is plain text. The second brace is skipped too, or it would be
            // tried as the start of a group.
            ++i;
        } else if (matching(i + 1, 1) != Text::npos) {
            return {i, Kind::group};
        }
    }
    return group_end_ ? Place{end, Kind::group_end} : Place{end, Kind::end};
}

// ---- the pass

void Markup::run()
{
    f_->sel_state = 0;
    f_->caret_placed = 0;
    f_->hidden_before = f_->drawn_before = 0;
    insert_selection();
    // Shown raw, the text is one run with its codes visible, and each tab stands as a tilde.
    if (own_->raw_markup) {
        std::replace(text_.begin(), text_.end(), uchar('\t'), uchar('~'));
        centre_vertically();
        last_width_ = paint_run(text_);
        f_->width_out = i16(x_ + last_width_);
        return;
    }
    static constexpr uchar code[] = "{{";
    // Without codes the line is centred once as a whole, blanks at its end not counted: a text 60
    // wide in a line of 200 begins at 70. For a text of blanks alone npos + 1 is 0, and nothing is
    // measured. With codes, align centres piece by piece.
    if ((flags_ & ALIGN_CENTRE) && !f_->measure_only && text_.find(code) == Text::npos) {
        const size_t last = text_.find_last_not_of(' ');
        x_ = offset_ + line_->w / 2 - measure(text_.substr(0, last + 1)) / 2;
        centred_whole_ = true;
    }
    for (size_t at = 0;;) {
        while (at < text_.size() && text_[at] == '\t' && (!group_end_ || at < shown_end_)) ++at, ++tabs_;
        const Place next = next_place(at);
        paint_piece(at, next.at, next.kind == Kind::end);
        if (next.kind == Kind::end) break;
        if (next.kind == Kind::tab) {
            advance();
            // The tab itself is not skipped: the loop at the top counts it together with those
            // that follow, and paint_piece turns the count into a distance.
            at = next.at;
        } else if (next.kind == Kind::code) {
            // In "{{ab}}" the first closing brace is at 4, the elements are "ab", and the text
            // goes on at 6.
            const size_t close = text_.find(uchar('}'), next.at);
            std::string elements(text_.begin() + i64(next.at) + 2, text_.begin() + i64(close));
            elements.resize(std::min<size_t>(elements.size(), 299));
            at = std::min(close + 2, text_.size());
            read_code(elements, at);
        } else if (next.kind == Kind::group) {
            advance();
            open_group(next.at);
            at = next.at + 1;
        } else {
            advance();
            // Goes on behind the closing brace; what stands between shown_end_ and it is passed
            // over unpainted.
            at = group_end_ + 1;
            close_group();
        }
    }
    // what is painted next is another text
    if (fitted_) end_fit();
    if (opaque_) background(TRANSPARENT);
    i32 width = x_ + last_width_;
    // When nothing was painted last, the width of a text of several lines counts instead of the
    // bare x_.
    if (!last_width_ && link_ == Link::none && lines_width_) width = lines_width_;
    // width_out has 16 bits, and a wider text must not turn negative.
    f_->width_out = i16(std::min(width, 32767));
    pws_->G_rotate = 0;
}

void Markup::advance()
{
    // Clearing the width keeps a second call from adding it again.
    x_ += last_width_;
    last_width_ = 0;
}

void Markup::paint_piece(size_t from, size_t to, bool last)
{
    if (!f_->measure_only && from < to) align(from, to);
    draw_pending_lines();
    if (from == to && !tabs_ && !picture_.on) {
        if (last) {  // the caret of an empty field, or behind the last code
            centre_vertically();
            last_width_ += paint_run({});
        }
        return;
    }
    // Must come before the tabs, which set the caret from text_x_ and text_y_.
    centre_vertically();
    if (tabs_) paint_tabs();
    // The field has just been scrolled by one character, so the piece is not painted in this pass.
    if (scrolls(from, to)) return;
    if (picture_.on) draw_pending_picture();
    if (from == to && !last) return;
    Text piece = text_.substr(from, to - from);
    if (print_units_) {  // on pages a backslash only says that the brace behind it is a sign
        // From the back, so that erasing does not shift the places still to be looked at.
        for (size_t i = piece.size(); i > 1; --i)
            if (piece[i - 2] == '\\' && (piece[i - 1] == '{' || piece[i - 1] == '}')) piece.erase(i - 2, 1);
    }

    // Positions of the field that lie in front of this piece: those of codes don't count, marks have none.
    const i32 start = i32(from) - i32(std::count(text_.begin(), text_.begin() + i64(from), MARK_SELECTION));
    i32 hidden = 0;
    for (i32 i = 0; i < start && f_->slot_mask && f_->slot_mask[i]; ++i)
        hidden += (f_->slot_mask[i] & SLOT_HIDDEN) != 0;
    f_->hidden_before = u16(hidden);
    f_->drawn_before = u16(std::max(start - hidden, 0));

    static constexpr uchar line_break[] = "\r\n";
    if (piece.find(line_break) != Text::npos)
        paint_lines(std::move(piece));
    else
        last_width_ = paint_run(std::move(piece));
}

void Markup::paint_lines(Text piece)
{
    static constexpr uchar line_break[] = "\r\n";
    // The height of the first line is the step for all of them.
    const i32 step = measure_height(piece.substr(0, piece.find(line_break)));
    i32 widest = 0;
    const i32 top = text_y_;
    // from may equal the size, so a break at the very end still gives an empty last line. Without
    // a further break, to is the size and from passes it, which ends the loop.
    for (size_t from = 0; from <= piece.size();) {
        const size_t to = std::min(piece.find(line_break, from), piece.size());
        widest = std::max(widest, paint_run(piece.substr(from, to - from)));
        text_y_ += step;
        from = to + 2;
    }
    // Three lines with a step of 12 have moved text_y_ by 36, and y_ goes down by 24.
    y_ += text_y_ - step - top;  // what follows stands beside the last line
    last_width_ = widest;
    lines_width_ = widest + x_;
}

i32 Markup::paint_run(Text run)
{
    // draw_text_run gets only a pointer, so the end must be marked by a 0.
    run += uchar(0);
    return draw_text_run(f_, pws_, run.data(), text_x_ + x_, text_y_, flags_, colour_, font_, size_, &budget_, line_);
}

void Markup::centre_vertically()
{
    // Uses font_result, the height of the font asked for last. In a line at 10 that is 20 deep, a
    // font of 13 gets y = 10 + 10 - 7 = 13.
    i32 y = y_;
    if (!(pws_->G_6control & GC6_PRINT_LINE) && !((pws_->G_4control & GC4_TEXT_AT_TOP) && y_given_)) {
        y = top_of(*line_) + line_->d / 2 - (f_->font_result + 1) / 2;
        if (!(pws_->G_9control & GC9_LINES_AS_ARE)) y = std::max(y, 0);
        if (pws_->G_3control & GC3_PRINTER_METRICS) y = std::max(y, top_of(*line_));  // tall bars go down, as on paper
    }
    text_x_ = left_ + highlight_;
    text_y_ = y + highlight_ + rise_;
}

void Markup::align(size_t from, size_t to)
{
    // Only the first piece is set to the right, measured with all that follows it and without the
    // outer blanks; later pieces simply go on from there.
    if ((flags_ & ALIGN_RIGHT) && first_piece_) {
        Text rest = text_.substr(from);
        rest.erase(std::min(rest.find_last_not_of(' ') + 1, rest.size()));
        rest.erase(0, std::min(rest.find_first_not_of(' '), rest.size()));
        x_ = offset_ + line_->w + line_->right_margin - measure(rest);
    } else if ((flags_ & ALIGN_CENTRE) && !centred_whole_) {
        // Centred by itself, since codes may have put the pieces in different places.
        x_ = offset_ + line_->w / 2 - measure(text_.substr(from, to - from)) / 2;
    }
    first_piece_ = false;
}

// Stops lie every six units of an unscaled screen.
void Markup::paint_tabs()
{
    constexpr i32 stop = 6;
    const i32 scale = scale_across(pws_);
    // Stops are reckoned unscaled: x_ 15 at a scale of 150 is 10, so the next stop, 12, is 2 away.
    // Standing on a stop, a tab still goes a full 6.
    const i32 here = std::max(x_, 0) * 100 / scale;
    const i32 first = stop - here % stop;
    const i32 before = f_->drawn_before, cursor = f_->cursor;
    // The caret falls among the tabs and no run of text would place it, so it is done here, once
    // per pass.
    if (!(f_->options & PA_DISPLAY) && !f_->caret_placed && cursor >= before && cursor <= before + tabs_) {
        const i32 k = std::max(cursor - before, 1);
        const i32 passed = k < 2 ? 0 : first + stop * (k - 2);
        // The height is made odd or even like the depth of the line, so that the caret can stand
        // exactly in its middle.
        i32 height = pws_->caret_height;
        if ((line_->d - height) & 1) ++height;
        pws_->caret_height = u16(std::clamp(height, 0, std::max(line_->d - 2, 0)));
        pws_->G_caret_x = i16(text_x_ + x_ + scale * passed / 100 - 1);
        const bool at_top = (pws_->G_6control & GC6_PRINT_LINE) || ((pws_->G_4control & GC4_TEXT_AT_TOP) && y_given_);
        const i32 y = top_of(*line_) + line_->d / 2 - pws_->caret_height / 2;
        pws_->G_caret_y = i16(at_top ? text_y_ + 2 : y < 0 ? highlight_ + rise_ : y);
        f_->slot_cursor = f_->cursor;
        SetCaretPosKeyentry();
        f_->caret_placed = 1;
    }
    // Two tabs from 10 make 2 + 6 = 8 units, 12 when scaled by 150, and x_ goes from 15 to 27.
    x_ += (first + stop * (tabs_ - 1)) * scale / 100;
    tabs_ = 0;
}

// A picture field whose value outgrows its box shows the end that is being typed.
bool Markup::scrolls(size_t from, size_t to)
{
    const i32 room = right_of(*line_) - left_;
    if (from == to || f_->measure_only || (f_->state & ED_FREE_TEXT) || !f_->max_chars || f_->dc == pws_->G_printerDC ||
        room <= 0 || f_->text_limit <= 0 || (f_->options & PA_DISPLAY) || (f_->state & ED_RIGHT)) {
        return false;
    }
    Text part = text_.substr(from, to - from);
    if (part.size() > f_->lit_before) part.erase(0, f_->lit_before);
    part += uchar(0);
    fit_text_to_width(part.data(), pws_, f_, std::min(room, f_->text_limit));
    // Enough fits if the shown part reaches the cursor. With first_shown 1, cursor 12 and room for
    // 10 characters, 10 is less than 11, and first_shown becomes 2. One pass scrolls by one place
    // only.
    if (lenstr(part.data()) >= f_->cursor - f_->first_shown || f_->first_shown >= f_->cursor) return false;
    ++f_->first_shown;
    f_->state |= ED_SCROLLED;
    return true;
}

// ---- after a code: where the text behind it begins

void Markup::place_text(const Code& code, size_t from)
{
    Text next;
    // Here the start depends on the width of what follows, so that is measured ahead: up to the
    // next code, or for decimals up to the point, so that the points stand below each other.
    if (code.go == Go::right || code.go == Go::centre || code.go == Go::decimal) {
        static constexpr uchar open[] = "{{";
        size_t end = std::min(text_.find(open, std::max(from, barcode_end_)), text_.size());
        if (code.go == Go::decimal) end = std::min(text_.find(uchar('.'), from), end);
        next = text_.substr(from, end - from);
        if (code.go != Go::decimal) next.erase(std::min(next.find_last_not_of(' ') + 1, next.size()));
        if (code.go == Go::right) {
            const size_t blanks = std::min(next.find_first_not_of(' '), next.size());
            next.erase(0, blanks);
            text_.erase(from, blanks);
            // The blanks were taken out of text_ itself, so the ends stored as indexes move with
            // it. A 0 means that there is none and must stay 0.
            for (size_t* place : {&barcode_end_, &group_end_, &shown_end_}) *place -= *place ? blanks : 0;
        }
        // What is painted will be cut to the budget, so the width must be that of the cut text.
        if (budget_ && code.go != Go::decimal) {
            next += uchar(0);
            fit_text_to_width(next.data(), pws_, f_, budget_);
            next.resize(size_t(lenstr(next.data())));
        }
        if (code.stacked)
            next.erase(std::min(next.find(uchar('-')), next.size()));  // all rows are as long as the first
    }
    const auto width = [&] {
        // A width given by the code comes first, then that of the text; without text it is that of
        // the line or box just asked for.
        if (code.fit.width) return code.fit.width;
        if (!next.empty() && code.barcode) return canvas_.width(next.data(), i32(next.size()));  // bars are no markup
        if (!next.empty()) return measure(next);
        return across_.on ? across_.length : box_.on ? box_.width : down_.on ? down_.thickness : 0;
    };
    switch (code.go) {
        case Go::on:
            x_ += last_width_;
            break;
        case Go::to:
            x_ = code.place + offset_;
            // After a jump to a fixed place, align may set the text to the right once more.
            first_piece_ = true;
            break;
        case Go::by:
            x_ += last_width_ + code.place;
            break;
        case Go::decimal:
            x_ = code.place + offset_ - (next.empty() ? 0 : measure(next));
            break;
        case Go::right:
            // With place 300 and a width of 80 the text begins at 220; centred, at 260.
            x_ = code.place + offset_ - width();
            break;
        case Go::centre:
            x_ = code.place + offset_ - width() / 2;
            break;
    }
    // The old width has been added or given up by now; left standing, the next advance would count
    // it again.
    last_width_ = 0;
}

// ---- fonts and widths

bool Markup::colours_stay() const { return (f_->options & PA_CONTRAST) && !(f_->options2 & u32(PAH_PASSWORD >> 32)); }

u16 Markup::request_font()
{
    // The room for the font is what the margins leave, less 2: a depth of 30 with margins of 4
    // gives 20.
    const i32 depth = f_->measure_only ? 0 : std::max(line_->d - 2 * line_->bottom_margin - 2, 0);
    const u16 height = want_font(f_->dc, colour_, uchar(font_), flags_ & ~FIXED_PITCH, size_, u16(depth));
    // centre_vertically reads this, so a change of font must come through here before the next
    // piece is painted.
    f_->font_result = i16(height);
    return height;
}

// A font asked for by its own proportions keeps them at every size: its height is brought nearer step by step.
void Markup::keep_proportions()
{
    // Average width in thousandths of the height: 7 by 16 gives 437.
    const auto proportion = [&] {
        request_font();
        TEXTMETRICA metrics{};
        GetTextMetricsA(f_->dc, &metrics);
        return metrics.tmAveCharWidth * 1000 / std::max(metrics.tmHeight, 1);
    };
    pws_->font_height_adj = 100;
    i32 own;
    {
        // The font's own proportion is taken with free width and no size; both settings come back
        // at the end of the block, before the rounds below.
        const WithBits free_width(pws_->G_10control, GC10_WIDTH_FREE);
        const Keep any_size(size_, u16(0));
        // At least 1, because it is divided by.
        own = std::max(proportion(), 1);
    }
    for (int round = 0; round < 6; ++round) {
        // The error in percent, of which a third is corrected in each round: 460 against 400 is 15
        // too much, and the adjustment goes from 100 to 105.
        const i32 wrong = proportion() * 100 / own - 100;
        pws_->font_height_adj = i16(std::clamp(pws_->font_height_adj + wrong / 3, 1, 1000));
    }
}

i32 Markup::measure(const Text& text) const
{
    if (text.empty()) return 0;
    Text plain = text;
    // Marks take no room and must not be measured.
    std::erase(plain, MARK_SELECTION);
    if (link_ != Link::none) std::replace(plain.begin(), plain.end(), MARK_LIT_LINK, pws_->G_dd_savechar);
    // Measuring selects fonts of its own; the one in force is still the current one afterwards.
    const Keep current(pws_->cur_font), last(pws_->last_font);
    const Keep result(f_->font_result);
    return measure_as(pws_, printer_ ? 2 : 1, plain.c_str(), font_, size_, flags_);
}

i32 Markup::measure_height(const Text& text) const
{
    SIZE size{};
    GetTextExtentPoint32A(f_->dc, text.data(), i32(text.size()), &size);
    return size.cy;
}

i32 Markup::measure_box(size_t text_behind) const
{
    // A text being measured can hold a box that would be measured in turn; the inner one gets 0,
    // which ends the nesting after one level.
    if (measuring_box) return 0;
    const Keep nested(measuring_box, 1);
    // The text is measured under the prompt G_p_RSP; the screen's own comes back on return.
    const Keep prompt(pws_->G_prompt, pws_->G_p_RSP);
    Text rest = text_.substr(text_behind);
    rest.erase(std::min(rest.find_last_not_of(' ') + 1, rest.size()));
    // Multiplied in 64 bits, so that a large factor does not overflow: 6000 gives a margin of 30.
    // It is added even when there is no text.
    const i32 margin = print_units_ ? i32(i64(pws_->G_horz_pix_cvt) * 50 / 10000) : 0;
    return (rest.empty() ? 0 : measure_as(pws_, printer_ ? 2 : 1, rest.c_str(), 0xFFFE, 0, 0)) + margin;
}
