/*
 * Keeps a second list beside a column, whose text tells for a line who put there what stands in
 * it: a mark for typed or taken out, or a copy of the proposed text itself. The questions compare
 * that note with the column as it is now, and proposals ask them before they write. A note of a
 * proposal has to follow the change that it describes. The links of the same list hold filed line
 * numbers, apart from the notes.
 */
#include "proposals.h"

namespace document
{

static constexpr char typed[] = {said_by_typing, 0}, gone[] = "\x02", before_it[] = "\x03";

static std::string noted(u16 column, u16 line) { return text_in(nullptr, proposals_of(column), line); }
static std::string said(u16 column, u16 line)
{
    // A note may go on after \x03 with the text before a conversion. Without that mark find gives
    // npos, and substr takes all of it.
    const std::string all = noted(column, line);
    return all.substr(0, all.find(before_it));
}
static void say(u16 column, u16 line, ctext who) { fdput(nullptr, proposals_of(column), line, who); }
static bool is_empty(u16 column, u16 line) { return is_blank(text_of(column, line)); }

bool was_typed(u16 column, u16 line) { return !is_empty(column, line) && said(column, line) == typed; }
bool was_emptied(u16 column, u16 line) { return is_empty(column, line) && !said(column, line).empty(); }

// The text is kept, not a mark: whatever else writes there, as pasted lines do, has proposed nothing.
bool was_proposed(u16 column, u16 line)
{
    return !is_empty(column, line) && said(column, line) == text_in(nullptr, column, line);
}

bool is_proposal(u16 column, u16 line, bool is_usual)
{
    return is_empty(column, line) || was_proposed(column, line) || (is_usual && !was_typed(column, line));
}

bool was_typed_before(u16 column, u16 line)
{
    const PWS* const pws = krt_pws();
    return pws->G_fldlin == line && is_blank(pws->G_old_kout) && was_typed(column, line);
}

void note_typed(u16 column, u16 line) { say(column, line, typed); }
void note_proposed(u16 column, u16 line) { say(column, line, text_in(nullptr, column, line).c_str()); }
void note_gone(u16 column, u16 line) { say(column, line, gone); }
bool is_gone(u16 column, u16 line) { return is_empty(column, line) && said(column, line) == gone; }
void forget_who_said(u16 column, u16 line)
{
    if (fdlin(nullptr, proposals_of(column)) >= line) say(column, line, "");
}

void note_converted(u16 column, u16 line, ctext from)
{
    // said() drops an earlier original, so there is one at most: the typed mark, \x03, "12.50".
    // Noting typed or proposed replaces the whole entry, so this has to come after them.
    say(column, line, (said(column, line) + before_it + std::string(from.whole())).c_str());
}

std::string converted_from(u16 column, u16 line)
{
    const std::string all = noted(column, line);
    const size_t mark = all.find(before_it);
    return mark == all.npos ? "" : all.substr(mark + 1);
}

void note_filed_lines(u16 column)
{
    for (u16 line = 1, last = lines_in_list(column); line <= last; ++line) rlput(nullptr, proposals_of(column), line, line);
}

u16 line_on_file(u16 column, u16 line) { return u16(rlget(nullptr, proposals_of(column), line)); }

void propose(u16 column, u16 line, ctext text)
{
    if (!on_screen(column) || !is_proposal(column, line)) return;
    set_line(column, line, text);
    // Read back from the column after set_line, so the note matches the text as it stands there,
    // in whatever form.
    note_proposed(column, line);
}

void propose_account(u16 column, u16 line, const GL& account)
{
    // Text without a linked account gives way even if it was typed.
    if (rlget(nullptr, column, line) && !is_proposal(column, line)) return;
    set_account(column, line, account);
    note_proposed(column, line);
}

void stay_with_job(u16 column, u16 line, DMA job)
{
    GL account = account_at(column, line);
    if (!job || !account.gl || account.job) return;
    account.job = job;
    propose_account(column, line, account);
}

}  // namespace document
