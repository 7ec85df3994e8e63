// The column of marks beside the lines: which of them open or fold a part of the invoice, and one line in place of
// many, for customers who needn't read what a bouquet is made of.
#include "bloominvoice.h"
#include "outline.h"
#include "rec/inv.h"

using namespace trade;

namespace bloominvoice
{

constexpr u16 on_caption = 3;  // where the mouse was
constexpr const char *opens = "+", *folded = "-", *hidden = "H", *summary = "S", *reversal = "R";

Outline::Outline(Invoice& invoice) : m_(invoice), own_(*invoice.pws->sis), p_(own_.pmt) {}

bool Outline::is_marked(u16 line, const char* mark) const { return CheckFlagString(text_of(p_.p_MARK, line), mark); }

void Outline::mark(u16 line, const char* added, const char* removed)
{
    uchar marks[41];
    cpn(text_of(p_.p_MARK, line), marks, 40);
    if (removed) ClearFlagString(marks, removed);
    for (const char* one = added; one && *one; ++one) SetFlagString(marks, 40, std::string(1, *one).c_str());
    set_line(p_.p_MARK, line, marks);
}

// Nothing, open, folded, in turn. Below an open line, and on top, nothing is left to open.
void Outline::turn_mark(u16 line)
{
    const bool was_open = is_marked(line, opens), was_folded = is_marked(line, folded);
    const bool may_open = line > 1 && !is_marked(u16(line - 1), opens);
    const char* const now = was_open ? folded : was_folded ? nullptr : may_open ? opens : folded;
    mark(line, now, "+,-");
    if (now == folded && is_marked(u16(line + 1), opens)) mark(u16(line + 1), nullptr, "+,-");
}

// ---- One line for a group of them

bool Outline::is_in_group(u16 line) const { return !is_blank(text_of(p_.p_DS, line)) || rlget(nullptr, p_.p_IN, line); }

// How many of the whole a group is; 0: the clerk has given up.
Quantity Outline::ask_group(u16 group, u16 first) const
{
    const char* const end = group == 2 ? "nd" : group == 3 ? "rd" : "st";
    const std::string question = "How many items does the " + std::to_string(group) + end + " group represent: ";
    for (;;) {
        uchar typed[21];
        cpn(quantity_text(m_.counted(first)).c_str(), typed, 20);
        const uchar* const answer = query(MSGF_TYPED | MSGF_PRESET, question.c_str(), 0, 0, typed, 20, "");
        if (!answer || is_blank(typed)) return 0;
        if (const Quantity quantity = quantity_in(typed); quantity > 0) return quantity;
    }
}

std::string Outline::words_in_group(u16 line, i64 part) const
{
    const Record item = m_.item_at(line);
    std::string unit = item ? text_in(item, rec::inv::unit) : "";
    std::transform(unit.begin(), unit.end(), unit.begin(), [](char c) { return char(std::tolower(u8(c))); });
    return quantity_text(part) + " " + (unit.empty() ? "ea" : unit) + " " +
           (item ? text_in(item, rec::inv::number) : text_in(nullptr, p_.p_DS, line));
}

void Outline::put_summary(u16 line, const Group& group, i64 amount, const char* marks)
{
    const GL account = account_at(p_.p_AC, group.first);
    for (const u16 column : {p_.p_QO, p_.p_ND}) set_line(column, line, quantity_text(group.quantity).c_str());
    m_.put_price(line, price_of_one(amount, group.quantity));
    put_cents(p_.p_XP, line, amount);
    set_account(p_.p_AC, line, account);
    set_line(p_.p_TX, line, text_in(nullptr, p_.p_TX, group.first).c_str());
    mark(line, marks, nullptr);
}

// Only figures tell them apart: nobody has called the group otherwise.
static bool reads_alike(std::string one, std::string other)
{
    for (std::string* const words : {&one, &other})
        std::erase_if(*words, [](char c) { return isdigit(uchar(c)) || c == '.'; });
    return one == other;
}

// The group keeps its amounts; the line below it says them in one, and the next one takes them back, which leaves the
// total alone.
void Outline::sum_up(const Group& group)
{
    i64 amount = 0;
    std::string words;
    for (u16 line = group.first; line <= group.last; ++line) {
        amount += cents_at(p_.p_XP, line);
        if (!is_blank(text_of(p_.p_DS, line)))
            words +=
                (words.empty() ? "" : ", ") + words_in_group(line, share(m_.counted(line), one_piece, group.quantity));
    }
    const u16 line = u16(group.last + 1);
    words.resize(std::min<size_t>(words.size(), 1999));
    if (const std::string now = text_in(nullptr, p_.p_DS, line); now.empty() || reads_alike(now, words))
        set_line(p_.p_DS, line, words.c_str());
    put_summary(line, group, amount, "S");
    put_summary(u16(line + 1), group, -amount, "R-");
}

void Outline::fold_group(const Group& group)
{
    for (u16 line = group.first; line <= group.last; ++line) mark(line, "H-", nullptr);
    m_.insert_line(u16(group.last + 1));
    sum_up(group);
}

void Outline::follow_detail()
{
    for (u16 line = 2; on_screen(p_.p_MARK) && line <= fdlin(nullptr, p_.p_MARK); ++line) {
        if (!is_marked(line, summary)) continue;
        Group group{line, u16(line - 1), m_.counted(line)};
        while (group.first > 1 && is_marked(u16(group.first - 1), hidden)) --group.first;
        if (group.first < line) sum_up(group);
    }
}

void Outline::hide_detail()
{
    std::vector<Group> groups;
    for (u16 line = 1, last = m_.lines(); line <= last; ++line) {
        if (!is_in_group(line)) continue;
        Group group{line, line, 0};
        while (is_in_group(u16(group.last + 1))) ++group.last;
        group.quantity = ask_group(u16(groups.size() + 1), line);
        if (!group.quantity) return;
        groups.push_back(group);
        line = group.last;
    }
    if (m_.lines() + 2 * groups.size() > most_lines) return void(m_.is_beyond_last(most_lines + 1));
    for (size_t i = groups.size(); i-- > 0;) fold_group(groups[i]);  // from below: the lines above stay where they are
}

void Outline::show_detail()
{
    for (u16 line = m_.lines(); line; --line) {
        if (is_marked(line, hidden)) mark(line, nullptr, "H,-");
        if (is_marked(line, reversal)) m_.empty_line(line);
        if (is_marked(line, summary)) m_.delete_line(line);
    }
}

void Outline::enter()
{
    if (!on_screen(p_.p_MARK) || m_.pws->G_prompt != p_.p_MARK || m_.pws->G_mouse_prompt != p_.p_MARK) return;
    if (m_.pws->where_click != on_caption) {
        if (!begin_change(m_)) return;
        turn_mark(m_.pws->G_fldlin);
    } else {
        uchar allowed[100];
        if (get_pref(own_.company_defaults, -1, "ALLOW ORDER SUMMARY", allowed)[0] != 'Y') return;
        const bool is_hidden_now = ctext(fdget(nullptr, p_.p_MARK, 0)).whole().find('H') != std::string_view::npos;
        if (!noyes(MSGF_BOX | MSGF_QUESTION, is_hidden_now ? "Show invoice detail" : "Hide invoice detail")) return;
        if (!begin_change(m_)) return;
        is_hidden_now ? show_detail() : hide_detail();
        m_.show_total();
    }
    prompt(PF_VALUE, p_.p_MARK);
    m_.pws->G_control |= GC_STAY;
}

}  // namespace bloominvoice
