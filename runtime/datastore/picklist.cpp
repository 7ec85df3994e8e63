// Pick lists. The caller hands over row by row while the list, the screen DIRECTORY, already runs on a thread and in a
// workspace of its own: the user can page and choose from the first row on.
#include <unordered_map>
#include "picklist.h"
#include "table.h"
#include "scanner.h"
#include "unseen.h"
#include "waiting_events.h"
#include "screen.h"
#include "keyentry.h"
#include "rec/screen.h"

namespace
{

// Lists of a whole company have hundreds of thousands, so the texts lie one behind the other, each with its closing 0.
struct Row {
    DMA value, part[3];
    std::string texts;

    const char* text(u32 column) const
    {
        const char* at = texts.c_str();
        while (column--) at += std::strlen(at) + 1;
        return at;
    }
};

// What the caller's thread and the list's thread share. Each map has one at most.
struct Listed {
    i32 word = 0;  // around everything below that both use
    PWS* caller = nullptr;
    dirmap* map = nullptr;
    std::string stood;                         // in the caller's field
    char scan_lead = 0;                        // when that takes scanned codes
    bool asks = false;                         // which of several was meant by what he has typed there
    bool unasked = false;                      // an entry has brought it up, no key and no "*"
    std::atomic<PWS*> list = nullptr;          // the running screen
    std::vector<std::pair<u32, Row>> arrived;  // with their places, until the list takes them
    std::unordered_map<DMA, u32> places;
    u32 count = 0;
    bool complete = false, done = false, awaited = false;
    std::vector<Row> rows;  // the list's thread alone

    std::atomic_ref<u16> state() const { return std::atomic_ref(map->state); }
    std::atomic_ref<u32> flags() const { return std::atomic_ref(map->flags); }
    // The caller is through with its rows, so the map may take the choice.
    bool is_filled() const { return complete || state().load() & DIR_FILLED; }
};

i32 lists_lock;
std::vector<std::shared_ptr<Listed>> lists;

template <class Test>
std::shared_ptr<Listed> find_list(Test&& is_meant)
{
    LockWord lock(lists_lock);
    const auto found = std::find_if(lists.begin(), lists.end(), [&](const auto& list) { return is_meant(*list); });
    return found == lists.end() ? nullptr : *found;
}

std::shared_ptr<Listed> list_of(const dirmap* map)
{
    return find_list([map](const Listed& list) { return list.map == map; });
}

void wake(const Listed& list)
{
    const PWS* screen = list.list;
    if (screen && screen->event_handle[0]) SetEvent(screen->event_handle[0]);
}

// Every caller waits for this mark, so it comes in every case.
void close(Listed& list, const Row* choice)
{
    LockWord lock(list.word);
    if (std::exchange(list.done, true)) return;
    list.map->dma = choice ? choice->value : 0;
    for (u32 i = 0; i < 3; ++i) list.map->part[i] = choice ? choice->part[i] : 0;
    if (list.awaited) list.caller->waiting_for_screen_exit = 0;
    list.flags().fetch_and(~DIR_OPEN);
    LockWord all(lists_lock);  // who sees the mark may open his next list at the same place, and must not find this one
    list.state().fetch_or(DIR_CHOSEN | DIR_CLOSED);  // in one step
    std::erase_if(lists, [&list](const auto& other) { return other.get() == &list; });
}

// The list runs beside its caller, whose own field is in the middle of its functions: what starting a screen empties is
// put back.
void open_screen(Listed& list)
{
    PWS* pws = list.caller;
    if (pws->G_2control & (GC2_STOP | GC2_CLOSE_ASKED)) return close(list, nullptr);  // its screen is being left
    const INP field = pws->aux_inp;
    const u16 wants_mouse = pws->G_want_mouse_msg, password = pws->G_prompt_pwd_ok;
    const std::string typed(reinterpret_cast<char*>(pws->G_kout));
    list.stood = ctext(pws->G_old_kout).line();
    list.scan_lead = scan_lead_at(pws, pws->G_prompt);
    list.asks = !(list.flags().load() & DIR_SEVERAL) && typed.find_first_not_of(".*") != typed.npos;
    const bool has_asked = pws->aux_inp.exit_code >= EXIT_CHAR || pws->kchar == KEY_STAR || typed.starts_with('*');
    list.unasked = !has_asked || list.flags().load() & DIR_UNASKED;
    const bool waits = pws->G_9control.fetch_and(~GC9_WAIT_CHILD) & GC9_WAIT_CHILD;
    screen(SCREEN_BY_NAME, 0, 0, "DIRECTORY");
    if (waits) pws->G_9control |= GC9_WAIT_CHILD;
    cpc(typed.c_str(), pws->G_kout, sizeof pws->G_kout - 1);
    pws->aux_inp = field;
    pws->G_want_mouse_msg = wants_mouse;
    pws->G_prompt_pwd_ok = password;
    constexpr u32 patience = 5000;
    for (u32 start = timeGetTime(); !list.list && !list.done && timeGetTime() - start < patience;) Sleep(1);
    if (!list.list) close(list, nullptr);
}

Row row_of(const dirmap& map)
{
    Row row{map.dma, {map.part[0], map.part[1], map.part[2]}, {}};
    for (u32 i = 0; i < std::min<u32>(map.columns, 8); ++i) row.texts.append(ctext(map.text[i]).line()) += '\0';
    row.texts.shrink_to_fit();
    return row;
}

// ---- How columns are shown and sorted

std::string shown(std::string text, u32 format)
{
    if (!(format & 0x1000) || (text.size() != 6 && text.size() != 8)) return text;
    if (text.find_first_not_of("0123456789") != text.npos) return text;
    return text.substr(0, 2) + "/" + text.substr(2, 2) + "/" + text.substr(4);
}

// Figures by their value, dates by their day, everything else by its letters.
i64 value_of(const std::string& text, u32 format)
{
    std::string digits;
    for (const char c : text)
        if (std::isdigit(uchar(c))) digits += c;
    if (format & 0x1000) return dttos(digits.c_str());
    const i64 value = s8btd(digits.c_str());
    return text.find('-') != text.npos || text.find('<') != text.npos ? -value : value;
}

// ---- The list's own screen

constexpr i32 margin = 10, gap = 6, most_lines = 16;

class ListScreen
{
public:
    ListScreen(PWS* pws, Listed& list) : pws_(pws), list_(list), table_(pws, columns())
    {
        title_ = ctext(list.map->title).line();
        table_.scan_lead = list.scan_lead;
        table_.came_unasked = list.unasked;
        table_.text = [this](u32 row, u32 column) {
            return shown(text_at(row, column), table_.columns[column].format);
        };
        table_.record = [this](u32 row) { return row_at(row).value; };
        table_.heading_clicked = [this](u32 column) { sort_by(column); };
        for (TableColumn& column : table_.columns)  // small windows shrink columns more than their letters
            if (!column.heading.empty()) column.width = std::max(column.width, table_.width_of(column.heading) + 11);
        table_.headings =
            std::any_of(table_.columns.begin(), table_.columns.end(), [](auto& c) { return !c.heading.empty(); });
        table_.row_depth = Table::depth_of_line();
    }

    // Before the window is made: as large as its rows want to be, and beside the field that it is for.
    void size_window()
    {
        await_first_rows();
        constexpr i32 likely_width = 240;  // of a column whose texts are still to come
        i32 width = gap * 3;
        for (u32 i = 0; i < table_.columns.size(); ++i)
            width += std::max(table_.columns[i].width, list_.map->width[i] ? 0 : likely_width * percent() / 100);
        width = std::max(width, table_.width_of(hint()) * 5 / 4);
        i32* place = pws_->popup_rect;
        const i32 lines = complete_ ? std::clamp<i32>(i32(rows_.size()), 1, most_lines) : most_lines;
        const i32 row_depth = table_.row_depth, around = first_row() + table_.headings * row_depth + foot();
        const i32 depth = around + lines * row_depth;
        RECT most{};
        GetClientRect(KRT_get_global()->mdiclient_handle, &most);
        width = std::min(width + 2 * margin, most.right);
        i32 x = (place[0] + place[2] - width) / 2, y = (place[1] + place[3] - depth) / 2,
            d = std::min(depth, most.bottom);
        i32 top_of_lines = 0;
        if (const RECT field = field_of_caller(top_of_lines); field.bottom) {
            constexpr i32 few_lines = 6;  // enough to scroll in, so that what stands above the field stays in view
            const i32 few = std::min(depth, around + few_lines * row_depth), under = most.bottom - field.bottom;
            // Above a line it lies on the lines before, not on the amount over them that one compares with.
            const i32 before = field.top - top_of_lines, over = before < few ? field.top : before;
            const bool above = under < few && over > under;
            d = std::min(depth, above ? over : under);
            d -= std::max(d - around, 0) % row_depth;  // whole rows
            x = field.left - margin;
            y = above ? field.top - d : field.bottom;
        }
        place[0] = std::clamp(x, 0, std::max(most.right - width, 0));
        place[1] = std::clamp(y, 0, std::max(most.bottom - d, 0));
        place[2] = place[0] + width;
        place[3] = place[1] + d;
    }

    void run()
    {
        use_rows(0);
        light_what_stood();
        paint();
        for (;;) {
            if (take_rows()) show_rows();
            const u16 key = named_below(next_event(pws_, 100));
            if (was_given_up()) return close(list_, nullptr);
            if (has_new_size()) paint();
            if (key == MOUSE_RIGHT && pws_->parentPWS && *pws_->parentPWS->tooltip_owner) {
                explain();
                continue;
            }
            if (key && key != KEY_ESC) wait_for_rows([&] { return rows_.empty(); });
            if (key == KEY_ENTER && pws_->kctrl & KEY_ENDS_CODE) wait_for_rows([] { return true; });
            const std::string unknown = table_.unknown;
            const Table::Answer answer = table_.take_key(key);
            if (is_text(key))
                wait_for_rows([&] {
                    if (table_.missed) table_.look_for_typed();
                    return table_.missed;
                });
            if (answer == Table::scanned) {
                const std::vector<InputEvent> code = led_code(table_.scan_lead, table_.unknown);
                scanned_.insert(scanned_.end(), code.begin(), code.end());
                if (!list_.asks) return leave(nullptr);
                MessageBeep(0);
            }
            if (unknown != table_.unknown) paint_foot();
            if (answer == Table::elsewhere && files(key)) {
                queue_event(list_.caller, key);
                return leave(nullptr);
            }
            if (answer == Table::nothing || answer == Table::elsewhere || answer == Table::scanned) continue;
            if (answer == Table::left) return leave(nullptr);
            const Row row = row_at(table_.current);
            if (list_.flags().load() & DIR_SEVERAL) {
                if (!hand_over(row, answer == Table::chosen)) return close(list_, nullptr);
            } else if (answer == Table::chosen) {
                return leave(&row);
            }
        }
    }

private:
    bool files(u16 key) const
    {
        constexpr u16 keys[] = {KEY_FILE, KEY_FILE_STAY, KEY_FILE_CTRL, KEY_FILE_COPY};
        return list_.flags().load() & DIR_COMES_BACK && std::ranges::find(keys, key) != std::end(keys);
    }

    // Who looks for another lot of a variety, or for its neighbour, begins where he is. "ALF200.B1" stands under ALF200.
    void light_what_stood()
    {
        const std::string& stood = list_.stood;
        if (stood.empty()) return;
        for (const std::string& text : {stood, stood.substr(0, stood.find('.'))})
            for (u32 line = 0; line < rows_.size(); ++line)
                if (!text.empty() && !cmpbn(text.c_str(), row_at(line).text(0))) return void(table_.current = line);
    }

    // Short lists are complete at once, and then their height is known.
    void await_first_rows()
    {
        constexpr u32 patience = 60;
        const u32 since = timeGetTime();
        while (take_rows(), !complete_ && rows_.size() <= u32(most_lines) && timeGetTime() - since < patience) Sleep(1);
    }

    // The line in which the caller's cursor stands, on the display, and where the first one does; empty when it is in
    // none.
    RECT field_of_caller(i32& top_of_lines) const
    {
        PWS* caller = list_.caller;
        const prompt_c* field = caller->G_prompt <= 512 ? caller->pmtrec[caller->G_prompt] : nullptr;
        if (!field || !field->value_box.w || !caller->app_handle || caller->G_11control & GC11_TASK_LINE) return {};
        const pcoord& box = field->value_box;
        const prompt_c* leader = field->group <= 512 ? caller->pmtrec[field->group] : nullptr;
        const i32 top = std::max<i32>((field->group && leader ? leader : field)->topline, 1);
        const i32 lines = std::max<i32>(field->lines, 1), row = std::clamp(caller->G_fldlin - top, 0, lines - 1);
        POINT window{}, screens{};
        ScreenToClient(caller->app_handle, &window);
        ScreenToClient(KRT_get_global()->mdiclient_handle, &screens);
        const i32 x = screens.x - window.x + box.x, y = screens.y - window.y + box.y;
        top_of_lines = y;
        return {x, y + row * box.d / lines, x + box.w, y + (row + 1) * box.d / lines + 1};
    }

    // How much larger than designed the screen below is shown, and so the list.
    i32 percent() const { return pws_->parentPWS && pws_->parentPWS->x_adj ? i32(pws_->parentPWS->x_adj) : 100; }

    std::vector<TableColumn> columns()
    {
        std::vector<TableColumn> made;
        for (u32 i = 0; i < std::min<u32>(list_.map->columns, 8); ++i)
            made.push_back({std::string(ctext(list_.map->heading[i]).line()), list_.map->format[i],
                            i32(list_.map->width[i]) * percent() / 100});
        if (made.empty()) made.push_back({"", COL_TEXT, 300});
        return made;
    }

    // Keys may come before the rows that they mean, and the next key may choose one. Not for ever: who fills the list
    // may be held up by a question.
    template <class Missing>
    void wait_for_rows(Missing&& missing)
    {
        for (const u32 since = timeGetTime();
             missing() && !complete_ && !was_given_up() && timeGetTime() - since < 2000; Sleep(1))
            if (take_rows()) show_rows();
    }

    // Ditto marks mean the row above, which stands elsewhere once the list is sorted.
    const char* whole_text(u32 row, u32 column) const
    {
        while (row && !std::strcmp(rows_[row].text(column), "\" \"")) --row;
        return rows_[row].text(column);
    }
    const char* text_at(u32 line, u32 column) const
    {
        return sorted_by_ < 0 ? rows_[line].text(column) : whole_text(order_[line], column);
    }

    const Row& row_at(u32 line) const { return rows_[sorted_by_ < 0 ? line : order_[line]]; }

    // Only what is new: a list that took all its rows again and again would be the slower the longer it gets.
    bool take_rows()
    {
        std::vector<std::pair<u32, Row>> arrived;
        {
            LockWord lock(list_.word);
            if (list_.arrived.empty() && list_.complete == complete_) return false;
            arrived.swap(list_.arrived);
            complete_ = list_.complete;
        }
        u32 unchanged = u32(rows_.size());
        for (auto& [place, row] : arrived) {
            if (place == rows_.size()) {
                rows_.push_back(std::move(row));
                continue;
            }
            rows_[place] = std::move(row);
            unchanged = std::min(unchanged, place);
        }
        use_rows(unchanged);
        return true;
    }

    void use_rows(u32 unchanged)
    {
        for (u32 i = 0; i < table_.columns.size(); ++i) fit(i, unchanged);
        if (sorted_by_ >= 0) sort(unchanged);
        table_.rows = u32(rows_.size());
    }

    // The lit row stays lit.
    void sort(u32 unchanged)
    {
        const u32 lit = table_.current < order_.size() ? order_[table_.current] : table_.current;
        const u32 column = u32(sorted_by_), format = table_.columns[column].format;
        const bool by_value = format & (0x1000 | 0x4000 | 0x10000);
        if (unchanged < order_.size()) unchanged = 0;  // rows among the sorted ones have other texts now
        order_.resize(unchanged);
        values_.resize(unchanged);
        if (!unchanged) texts_.clear();
        for (u32 row = unchanged; row < rows_.size(); ++row) {
            const char* text = whole_text(row, column);
            order_.push_back(row);
            values_.push_back(by_value ? value_of(text, format) : i64(texts_.size()));
            if (!by_value) texts_.append(text) += '\0';
        }
        const auto before = [&](u32 a, u32 b) {
            if (down_) std::swap(a, b);
            if (by_value) return values_[a] < values_[b];
            return cmpbn(texts_.data() + values_[a], texts_.data() + values_[b]) < 0;
        };
        std::stable_sort(order_.begin() + unchanged, order_.end(), before);
        std::inplace_merge(order_.begin(), order_.begin() + unchanged, order_.end(), before);
        const auto place = std::find(order_.begin(), order_.end(), lit);
        if (place != order_.end()) table_.current = u32(place - order_.begin());
    }

    // A column without a width takes what its texts need.
    void fit(u32 column, u32 unchanged)
    {
        TableColumn& c = table_.columns[column];
        if (list_.map->width[column]) return;
        c.width = std::max(c.width, table_.width_of(c.heading) + 14);
        for (u32 row = unchanged; row < rows_.size(); ++row)
            c.width = std::max(c.width, table_.width_of(shown(rows_[row].text(column), c.format)) + 14);
    }

    void show_rows()
    {
        const DrawingLock lock(pws_);
        table_.go_to(table_.current);
        table_.paint();
        paint_foot();
    }

    bool has_new_size()
    {
        RECT window{};
        GetClientRect(pws_->app_handle, &window);
        return window.right != window_.right || window.bottom != window_.bottom;
    }

    void paint()
    {
        GetClientRect(pws_->app_handle, &window_);
        const DrawingLock lock(pws_);
        const COLORREF sheet = pws_->G_patd.rgb_fill, edge = pws_->G_mskd.rgb_bottom40;
        table_.fill(0, 0, window_.right, window_.bottom, edge);
        table_.fill(1, 1, window_.right - 2, window_.bottom - 2, sheet);
        if (!title_.empty())
            table_.write(title_, margin + 2, margin, window_.right - 2 * margin, pws_->G_mskd.rgb_text, sheet);
        const i32 y = first_row(), room = window_.bottom - foot() - y;
        const i32 lines = std::max(room / table_.row_depth - table_.headings, 1), width = window_.right - 2 * margin;
        table_.place(margin + 1, y + 1, width - 2, lines);
        const RECT area = table_.area();
        table_.fill(margin, y, width, area.bottom - area.top + 2, edge);
        table_.go_to(table_.current);
        table_.paint();
        name_rows(area);
        paint_foot();
        force_display(pws_);
    }

    // What stands above and below the rows and their headings.
    i32 first_row() const { return margin + (title_.empty() ? 0 : table_.row_depth + gap / 2); }
    i32 foot() const { return table_.row_depth + margin + 2; }

    std::string hint() const
    {
        return list_.flags().load() & DIR_SEVERAL ? "Enter take   Shift+Enter give back   Esc done"
                                                  : "Enter choose   Esc leave";
    }

    i32 hint_y() const { return window_.bottom - table_.row_depth - margin / 2; }

    // Who has a mouse alone presses the words that name a key: else he could not leave without a choice.
    u16 named_below(u16 key) const
    {
        if (key != MOUSE_PRESS || pws_->G_mouse_y < hint_y() || !table_.unknown.empty()) return key;
        const std::string words = hint();
        const i32 x = pws_->G_mouse_x - margin - 2;
        if (x >= table_.width_of(words.substr(0, words.rfind("Esc"))) && x < table_.width_of(words)) return KEY_ESC;
        return x >= 0 && x < table_.width_of(words.substr(0, words.find("   "))) ? u16(KEY_ENTER) : key;
    }

    void paint_foot()
    {
        const DrawingLock lock(pws_);
        const COLORREF sheet = pws_->G_patd.rgb_fill, quiet = pws_->G_patd.rgb_text;
        const i32 y = hint_y(), width = window_.right - 2 * margin;
        table_.fill(margin, y, width, table_.row_depth, sheet);
        if (!table_.unknown.empty())
            table_.write((scanned_.empty() ? "Not found: " : "Choose first. This waits: ") + table_.unknown, margin + 2,
                         y, width * 4 / 5, pws_->G_mskd.rgb_text, sheet);
        else
            table_.write(hint(), margin + 2, y, width * 4 / 5, quiet, sheet);
        table_.write(std::to_string(rows_.size()) + (complete_ ? "" : " ..."), margin + width * 4 / 5, y, width / 5 - 2,
                     quiet, sheet, true);
    }

    // The rows are lines of the screen's first prompts, so that whoever looks for a place on it finds them.
    void name_rows(const RECT& area)
    {
        const i32 from = area.top + (table_.headings ? table_.row_depth : 0);
        i32 x = area.left;
        for (u32 i = 0; i < table_.columns.size(); ++i) {
            prompt_c* prompt = pws_->pmtrec[i + 1];
            if (!prompt) return;
            prompt->action = PA_DISPLAY | PA_LIST_ROW;
            prompt->group = 1;
            prompt->lines = u16(table_.lines);
            prompt->label_box = {};
            prompt->value_box = {};
            prompt->value_box.x = u16(x);
            prompt->value_box.y = u16(from);
            prompt->value_box.w = u16(table_.columns[i].width);
            prompt->value_box.d = u16(area.bottom - from);
            x += table_.columns[i].width;
        }
        pws_->pmtrec[1]->topline = u16(table_.top + 1);
    }

    void sort_by(u32 column)
    {
        down_ = sorted_by_ == i32(column) && !down_;
        if (sorted_by_ < 0) order_.clear();
        sorted_by_ = i32(column);
        sort(0);
        show_rows();
    }

    void explain()
    {
        if (table_.take_key(MOUSE_PRESS) == Table::elsewhere) return;
        const u16 line = u16(table_.current + 1);
        rlput(nullptr, 1, line, table_.current < rows_.size() ? row_at(table_.current).value : 0);
        pws_->rmouse_prompt = 1;
        pws_->rmouse_line = line;
        tooltip();
        paint();
    }

    // The program that opened the list has cleared its screen, or is to leave itself.
    bool was_given_up() const
    {
        return !(list_.flags().load() & DIR_OPEN) || list_.done || KRT_get_global()->quit == 3 ||
               list_.caller->G_2control & (GC2_STOP | GC2_CLOSE_ASKED);
    }

    void leave(const Row* row)
    {
        put_in_front(list_.caller, that_waited(std::exchange(scanned_, {})));
        // Where several are taken, this mark means one of them, and leaving shows by the list's end alone.
        if (!(list_.flags().load() & DIR_SEVERAL)) list_.state().fetch_or(DIR_CHOSEN);
        while (!list_.is_filled() && !was_given_up()) Sleep(1);
        close(list_, row);
    }

    // One of several choices: the caller takes it and clears the mark. False = it wants no more.
    bool hand_over(const Row& row, bool taken)
    {
        while (!list_.is_filled() && !was_given_up()) Sleep(1);
        list_.map->dma = row.value;
        std::copy(std::begin(row.part), std::end(row.part), list_.map->part);
        if (taken)
            list_.flags().fetch_or(DIR_TAKEN);
        else
            list_.flags().fetch_and(~DIR_TAKEN);
        list_.state().fetch_or(DIR_CHOSEN);
        while (list_.state().load() & DIR_CHOSEN && !was_given_up()) Sleep(1);
        return !was_given_up();  // who has all he wants closes the list before he clears the mark
    }

    PWS* pws_;
    Listed& list_;
    Table table_;
    std::vector<Row>& rows_ = list_.rows;
    std::vector<u32> order_;   // of the rows, when a heading was clicked
    std::vector<i64> values_;  // of the rows in the column that orders them: figures, or places in the texts
    std::string texts_;        // side by side, since comparing them where they lie takes three times as long
    std::string title_;
    std::vector<InputEvent> scanned_;  // is sold once it is known to whom
    RECT window_{};
    i32 sorted_by_ = -1;
    bool complete_ = false, down_ = false;
};

// The caller may have opened his next list while the screen of the last one still leaves. Null = no screen has it yet.
std::shared_ptr<Listed> list_on(const PWS* screen)
{
    const PWS* const caller = krt_pws()->parentPWS;
    return find_list([&](const Listed& list) { return caller && list.caller == caller && list.list == screen; });
}

}  // namespace

void directory_setup(dirmap* map)
{
    if (!map) return;
    if (const auto old = list_of(map)) {  // left open by a program that went on without it
        old->flags().fetch_and(~DIR_OPEN);
        wake(*old);
        close(*old, nullptr);
    }
    auto list = std::make_shared<Listed>();
    list->caller = krt_pws();
    list->map = map;
    std::atomic_ref(map->state).store(0);
    list->flags().fetch_or(DIR_SET_UP | DIR_OPEN);
    {
        LockWord lock(lists_lock);
        lists.push_back(list);
    }
}

DMA directory(dirmap* map)
{
    if (!map) return 0;
    if (krt_hearing()) {  // nobody could choose
        std::atomic_ref(map->state).fetch_or(DIR_CLOSED);
        return map->dma = 0;
    }
    std::shared_ptr<Listed> list = list_of(map);
    const u32 flags = std::atomic_ref(map->flags).load();
    if (std::atomic_ref(map->state).load() & DIR_CLOSED) return map->dma;
    if (!list || !(flags & DIR_OPEN)) {
        directory_setup(map);
        list = list_of(map);
    }
    const bool ends = flags & DIR_COMPLETE && !map->dma;
    {
        LockWord lock(list->word);
        if (list->done) return 0;
        if (ends) {
            list->complete = true;
        } else {
            Row row = row_of(*map);
            const auto [place, fresh] = list->places.try_emplace(row.value, list->count);
            const bool is_new = fresh || !row.value;
            list->arrived.emplace_back(is_new ? list->count++ : place->second, std::move(row));
        }
    }
    if (flags & DIR_FOR_PIPE) {  // another station shows it
        if (ends) close(*list, nullptr);
        return 0;
    }
    if (!list->list) open_screen(*list);
    if (!ends) return 0;
    LockWord lock(list->word);
    if (!list->done) list->caller->waiting_for_screen_exit = list->awaited = true;
    wake(*list);
    return 0;
}

u16 in_dir(dirmap* map, DMA value)
{
    const auto list = list_of(map);
    if (!list || !value) return 0;
    LockWord lock(list->word);
    return list->places.contains(value);
}

// ---- Entry functions of the screen DIRECTORY

void directory_ready()
{
    PWS* pws = krt_pws();
    const auto list = list_on(nullptr);
    if (!list || !pws->screenMMD) {
        pws->G_control |= GC_LEAVE;
        return;
    }
    // Prompts without anything of their own to paint: the list shows its rows in their places.
    rcclr(pws->screenMMD);
    fixput<u16>(pws->screenMMD, rec::screen::flags, SCRREC_POPUP);
    fdputf(pws->screenMMD, rec::screen::name, 1, *list->map->title ? list->map->title : ctext("List"));
    for (u16 i = 1; i <= 8; ++i) {
        const std::string label = "C" + std::to_string(i);
        fdput(pws->screenMMD, rec::screen::label, i, label.c_str());
        fdput(pws->screenMMD, rec::screen::caption, i, " ");
        fdput(pws->screenMMD, rec::screen::action, i, "2");
    }
    nullscreenarrays(pws->screenMMD);
    list->list = pws;  // the caller goes on with its rows meanwhile
    // Its letters will be as large as those of the screen below, and so its rows.
    if (const PWS* below = pws->parentPWS; below && below->font_size_adj) {
        pws->font_width_adj = pws->font_height_adj = 100;
        pws->font_size_adj = below->font_size_adj;
    }
    ListScreen(pws, *list).size_window();
}

void directory_pick()
{
    PWS* pws = krt_pws();
    if (const auto list = list_on(pws)) ListScreen(pws, *list).run();
    pws->G_control |= GC_LEAVE;
}

void directory_quit()
{
    if (const auto list = list_on(krt_pws())) close(*list, nullptr);
}

// ---- For lists that others paint

void directory_display()
{
    PWS* pws = krt_pws();
    if (!pws->bar_on || !pws->bar_line) return;
    const WithBits painting(pws->G_7control, GC7_BAR_PAINT);
    const AtPrompt place(pws, pws->G_prompt, u16(pws->bar_line));
    hi_lo_bar(0, 0x1A00);
    hi_lo_bar(1, 0x1A00);
}

void move_dir_line(pcoord* box, pcolor* high, pcolor* low, u16 line)
{
    PWS* pws = krt_pws();
    const auto list = std::find_if(std::begin(pws->buttons), std::end(pws->buttons),
                                   [&](const button_c* button) { return button && &button->box == box; });
    if (!high || !low || list == std::end(pws->buttons) || !(*list)->btn_texts) return;
    std::vector<std::string> rows(1);
    const u16 slot = u16(list - std::begin(pws->buttons) + 1);
    for (const char c : ctext(fdget((*list)->btn_texts, 1, slot)).line())
        if (uchar(c) == 254 || c == '\r')
            rows.emplace_back();
        else
            rows.back() += c;
    Table table(pws, {});
    const i32 depth = box->d - box->top_margin - box->bottom_margin;
    table.row_depth = std::max(depth / std::max<i32>((*list)->btn_rows, 1), 1);
    const DrawingLock lock(pws);
    for (u32 row = 0; row < rows.size(); ++row) {
        const pcolor& colours = row + 1 == line ? *high : *low;
        const i32 y = box->y + box->top_margin + i32(row) * table.row_depth;
        table.fill(box->x + 1, y, box->w - 2, table.row_depth, colours.rgb_mask);
        table.write(rows[row], box->x + box->left_margin, y, box->w - box->left_margin - box->right_margin,
                    colours.rgb_text, colours.rgb_mask);
    }
}
