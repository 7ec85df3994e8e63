// What screens that list many varieties have in common.
#include "many.h"
#include "expects.h"

using namespace document;

namespace varietybook
{

// What the list screens remember between two calls is in this block, such as list_changed, the
// year and the order of sorting.
VarietybookStatic& block_of(PWS* pws) { return block_in(pws, &PWS::Varietybook, "9.0(A)", "VARIETYBOOK"); }

// The screen's name is put into capitals first, so the beginning asked for must be in capitals as
// well.
bool is_screen(const char* name)
{
    uchar own[100];
    ucl(cpn(get_screen_name(0), own, 99));
    return std::string_view(reinterpret_cast<char*>(own)).starts_with(name);
}

bool may_change_varieties() { return may(rights::items, RIGHT_CHANGE); }

// ---- The list

std::vector<Sheet::Row> Sheet::rows() const
{
    // The links to varieties decide how many rows there are. A column with fewer lines leaves the
    // other texts empty, and one with more has the surplus ignored.
    std::vector<Row> all(rllin(nullptr, first));
    for (size_t i = 0; i < all.size(); ++i) {
        all[i].variety = rlget(nullptr, first, u16(i + 1));
        all[i].texts.resize(size_t(last - first) + 1);
    }
    for (u16 column = first; column <= last; ++column) {
        const std::string_view text = ctext(fdget(nullptr, column, 0)).whole();
        for (size_t from = 0, line = 0; from <= text.size() && line < all.size(); ++line) {
            const size_t end = std::min(text.find('\xFF', from), text.size());
            all[line].texts[place(column)] = text.substr(from, end - from);
            from = end + 1;
        }
    }
    // Rows without a variety go after the texts are dealt out. Dropped earlier, they would shift
    // the texts of all rows below.
    std::erase_if(all, [](const Row& row) { return !row.variety; });
    return all;
}

// The reverse of rows(). Each row must have a text for every column, and none may contain the byte
// FF, which parts the lines.
void Sheet::put(const std::vector<Row>& rows) const
{
    for (u16 column = first; column <= last; ++column) {
        std::string all;
        for (size_t i = 0; i < rows.size(); ++i) all += (i ? "\xFF" : "") + rows[i].texts[place(column)];
        fdput(nullptr, column, 0, all.c_str());
    }
    empty_relation(nullptr, first);
    for (size_t i = 0; i < rows.size(); ++i) rlput(nullptr, first, u16(i + 1), rows[i].variety);
}

Condition::Condition(ctext typed)
{
    // Parts are trimmed and empty ones dropped, so each word below has a first character to look
    // at.
    const auto parted = [](const std::string& text, const std::string& by) {
        std::vector<std::string> parts;
        for (size_t from = 0, end; from <= text.size(); from = end + by.size()) {
            end = std::min(text.find(by, from), text.size());
            uchar part[100];
            rmvled(rmvtrl(cpn(text.substr(from, end - from).c_str(), part, 99)));
            if (part[0]) parts.emplace_back(reinterpret_cast<char*>(part));
        }
        return parts;
    };
    std::string text(typed.line());
    ucl(reinterpret_cast<uchar*>(text.data()));
    // OR and the comma mean the same, and AND binds closer. "OATS AND !WINTER OR BARLEY" becomes
    // two terms: OATS without WINTER, and BARLEY. The text is in capitals by now, so "or" is found
    // too.
    for (size_t at; (at = text.find(" OR ")) != text.npos;) text.replace(at, 4, ",");
    for (const std::string& term : parted(text, ",")) {
        std::vector<Word>& words = terms_.emplace_back();
        for (const std::string& word : parted(term, " AND ")) {
            const bool is_excluded = word[0] == '!' || word[0] == '#';
            words.push_back({word.substr(is_excluded), is_excluded});
        }
    }
}

// ---- Changes

void mark_changed()
{
    PWS* const pws = krt_pws();
    // Sets the mark but doesn't take it back when the old text is typed again.
    if (cmpb(pws->G_kout, pws->G_old_kout) != 0) block_of(pws).list_changed = 1;
}

bool user_leaves_changes(PWS* pws)
{
    // The question is asked only when something was changed.
    return !block_of(pws).list_changed || noyes(MSGF_QUESTION, "Screen changed - quit anyway") & 0xFF;
}

void leave_unless_changed()
{
    PWS* const pws = krt_pws();
    if (!user_leaves_changes(pws)) return;
    block_of(pws).list_changed = 0;
    popscreen();
}

std::vector<Sheet::Row> change_all(const std::vector<Sheet::Row>& rows,
                                   const std::function<std::string(MMD* variety, Sheet::Row& row)>& change)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    std::vector<Sheet::Row> staying;
    std::string told;
    bool written = true;
    {
        const OnePiece filing;
        // A copy of the row, as change may alter it, while the rows handed in are answered
        // untouched when filing fails.
        for (Sheet::Row row : rows) {
            uchar user[101] = {};
            MMD* held = nullptr;
            std::string why;
            if (TestLock(dbcur, row.variety, 1, user, 100, &held)) {
                // A variety that has been deleted meanwhile leaves the list without a word.
                if (cmpb(user, "[deleted]") == 0) continue;
                why = "user " + std::string(ctext(user).line()) + " has it";
            }
            const Record variety(held);
            if (variety) why = change(variety, row);
            if (why.empty()) {
                // After the first failure no more is written, and all of it is rolled back below.
                written = written && rcwrt(dbcur, variety);
                continue;
            }
            // The message names the first ten; further ones stay on the list all the same.
            if (staying.size() < 10) told += "\r" + row.texts[0] + ": " + why;
            staying.push_back(std::move(row));
        }
    }
    if (!written || !commits()) {
        krt_rollback();
        return rows;
    }
    if (!staying.empty()) message(MSGF_NOTE | MSGF_ATTENTION, ("Not filed, and still on the list:" + told).c_str());
    return staying;
}

}  // namespace varietybook
