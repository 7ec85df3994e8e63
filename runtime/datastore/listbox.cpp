// The choices of a prompt, shown below its line. They stand in the screen record: "code; - {text}", parted by byte 254.
#include "table.h"
#include "scanner.h"
#include "waiting_events.h"
#include "plain_text.h"
#include "rec/screen.h"

namespace
{

// A heading travels in the same text as the choices: load_listbox puts this byte in front, and Box
// takes it off again.
constexpr char heading_mark = 1;  // in front of the choice that is a heading
constexpr u32 most_lines = 12;

std::vector<std::string> choices_of(PWS* pws, u16 prompt)
{
    std::vector<std::string> choices;
    std::string_view text = ctext(fdget(pws->screenMMD, rec::screen::preset, prompt)).line();
    while (!text.empty()) {
        // Without a further separator find gives npos, and the rest of the text is the last
        // choice. Empty parts are dropped, so two separators in a row make no blank row.
        const size_t end = std::min(text.find('\xFE'), text.size());
        if (end) choices.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return choices;
}

std::string code_of(const std::string& choice) { return trimmed(std::string_view(choice).substr(0, choice.find(';'))); }

// A choice may place its parts itself: "BOX12;{{x70,l180}}12 x 12{{r270}}1.5".
bool places_itself(const std::string& choice) { return choice.find(";{{") != choice.npos; }

// "L;- {large}" gives "large": the dash goes first, then the braces. A choice that places itself
// gives nothing here, as its whole text goes into the first column.
std::string explanation_of(const std::string& choice)
{
    const size_t end = choice.find(';');
    if (places_itself(choice)) return {};
    if (end == choice.npos) return {};
    std::string text = trimmed(std::string_view(choice).substr(end + 1));
    if (text.starts_with('-')) text = trimmed(std::string_view(text).substr(1));
    if (text.size() > 1 && text.front() == '{' && text.back() == '}') text = text.substr(1, text.size() - 2);
    return text;
}

// Shows a prompt's choices in a Table over the screen. The constructor reads them, makes the
// present value current and fixes the place; run() saves what lies beneath, paints, takes keys and
// puts it back. Ask empty() first, for run() uses the current row. table_.text holds this, so a
// Box must stay where it was made.
class Box
{
public:
    Box(PWS* pws, u16 prompt, u16 line)
        : pws_(pws), choices_(choices_of(pws, prompt)), table_(pws, {{}, {.quiet = true}})
    {
        if (!choices_.empty() && choices_[0][0] == heading_mark) {
            table_.columns[0].heading = choices_[0].substr(1);
            table_.headings = true;
            choices_.erase(choices_.begin());
        }
        table_.row_depth = Table::depth_of_line();
        table_.scan_lead = scan_lead_at(pws, prompt);
        table_.rows = u32(choices_.size());
        table_.text = [this](u32 row, u32 column) {
            const std::string& choice = choices_[row];
            if (column) return explanation_of(choice);
            // "BOX12;{{x70,l180}}12 x 12" becomes "BOX12{{x70,l180}}12 x 12": the semicolon goes,
            // the placing marks stay.
            return places_itself(choice) ? code_of(choice) + choice.substr(choice.find(';') + 1) : code_of(choice);
        };
        const std::string now = trimmed(ctext(fdget(nullptr, prompt, line)).line());
        for (u32 i = 0; i < choices_.size(); ++i)
            if (!cmpbn(code_of(choices_[i]).c_str(), now.c_str())) table_.current = i;
        lay_out(prompt, line);
    }

    bool empty() const { return choices_.empty(); }

    // Sets choice only when it returns EXIT_LIST_CHOSEN.
    u16 run(std::string& choice)
    {
        const RECT rows = table_.area();
        const RECT window = client_area();
        // One pixel more on each side than the table. Fill and restore below must use the same
        // rectangle.
        MMD* const below =
            pshpop(0, nullptr, rows.top - 1, rows.left - 1, rows.right - rows.left + 2, rows.bottom - rows.top + 2);
        {
            const DrawingLock lock(pws_);
            table_.fill(rows.left - 1, rows.top - 1, rows.right - rows.left + 2, rows.bottom - rows.top + 2,
                        pws_->G_mskp.rgb_bottom40);
            table_.go_to(table_.current);
            table_.paint();
            force_display(pws_);
        }
        u16 exit = EXIT_ESC;
        for (bool open = true; open;) {
            const u16 key = next_event(pws_, 1000);
            // With no key in hand, a stop or a wish to close ends the list as Esc does.
            if (!key && (pws_->G_2control & (GC2_STOP | GC2_CLOSE_ASKED))) break;
            switch (table_.take_key(key)) {
                case Table::chosen:
                case Table::given_back:
                    choice = code_of(choices_[table_.current]);
                    exit = EXIT_LIST_CHOSEN;
                    open = false;
                    break;
                case Table::scanned:
                    put_in_front(pws_, led_code(table_.scan_lead, table_.unknown));
                    open = false;
                    break;
                case Table::left:
                    open = false;
                    break;
                case Table::elsewhere:  // the click or key works again where the list was
                    queue_event(pws_, key);
                    exit = key >= MOUSE_PRESS ? EXIT_ESC : EXIT_HOT_LEFT;
                    open = false;
                    break;
                default:
                    break;
            }
        }
        if (const RECT now = client_area(); now.right != window.right || now.bottom != window.bottom)
            pshpop(17, below, 0, 0, 0, 0);  // all was painted anew, and lies elsewhere
        else if (below)
            pshpop(13, below, rows.top - 1, rows.left - 1, rows.right - rows.left + 2, rows.bottom - rows.top + 2);
        force_display(pws_);
        return exit;
    }

private:
    RECT client_area() const
    {
        RECT area{};
        GetClientRect(pws_->app_handle, &area);
        return area;
    }

    // Below the line, or above it when there is more room; never narrower than the field.
    void lay_out(u16 prompt, u16 line)
    {
        i32 widths[2] = {table_.headings ? table_.width_of(table_.columns[0].heading) : 0, 0};
        for (u32 row = 0; row < table_.rows; ++row)
            for (u32 column = 0; column < 2; ++column)
                widths[column] = std::max(widths[column], table_.width_of(table_.text(row, column)));
        for (u32 column = 0; column < 2; ++column)
            table_.columns[column].width = widths[column] ? widths[column] + 16 : 0;

        const prompt_c* field = pws_->pmtrec[prompt];
        pcoord box = field->value_box;
        if (field->lines > 1) {
            const AtPrompt place(pws_, prompt, line);
            const u16 group = field->group ? field->group : prompt;
            const u16 top = pws_->pmtrec[group] ? std::max<u16>(pws_->pmtrec[group]->topline, 1) : u16(1);
            pcoord whole = field->value_box;
            get_display_xywd(0, &whole, 0xFFFF, u16(line - top + 1), &box);
        }
        const RECT window = client_area();
        const i32 headings = table_.headings, depth = table_.row_depth;
        // In a window 400 high, with a field at 300, 20 deep, and rows of 20, 3 lines fit under
        // and 14 over. Ten choices therefore go above, starting at 300 - 200 - 1 = 99.
        const i32 under = (window.bottom - box.y - box.d - 4) / depth, over = (box.y - 4) / depth;
        const i32 wanted = i32(std::clamp<u32>(table_.rows, 1, most_lines)) + headings;
        const bool above = under < wanted && over > under;
        // The inner max keeps the upper bound from falling below the lower, which std::clamp does
        // not allow; one choice is shown even where there is no room.
        const i32 lines = std::clamp(wanted, 1 + headings, std::max(above ? over : under, 1 + headings)) - headings;
        const i32 bar = table_.rows > u32(lines) ? 16 : 0;
        const i32 width = std::min(std::max<i32>(table_.columns[0].width + table_.columns[1].width + bar, box.w - 2),
                                   window.right - 4);
        const i32 x = std::clamp(box.x + 1, 2, std::max(window.right - width - 2, 2));
        const i32 all = (lines + headings) * depth;
        table_.place(x, above ? box.y - all - 1 : box.y + box.d + 1, width, lines);
    }

    PWS* pws_;
    std::vector<std::string> choices_;
    Table table_;
};

}  // namespace

// Bit 0x1 starts afresh, otherwise text is added to what is there; 0x20 adds a heading, 0x4 or 0x8
// choices parted by byte 255. Load the heading first, as Box looks for it in the first choice
// alone.
void load_listbox(u16 operation, u16 prompt, const uchar* text)
{
    PWS* pws = krt_pws();
    if (!pws->screenMMD || !prompt) return;
    std::string choices;
    if (!(operation & 0x1)) choices = ctext(fdget(pws->screenMMD, rec::screen::preset, prompt)).line();
    const auto add = [&](std::string_view choice) {
        if (choice.empty() || choice == std::string_view(&heading_mark, 1)) return;
        if (!choices.empty()) choices += '\xFE';
        choices += choice;
    };
    std::string_view lines = ctext(text).whole();
    if (operation & 0x20) {
        add(heading_mark + std::string(ctext(text).line()));
    } else if (operation & (0x4 | 0x8)) {
        while (!lines.empty()) {
            const size_t end = std::min(lines.find('\xFF'), lines.size());
            add(lines.substr(0, end));
            lines.remove_prefix(std::min(end + 1, lines.size()));
        }
    }
    fdput(pws->screenMMD, rec::screen::preset, prompt, choices.c_str());
}

// Takes its request from G_listbox_prompt and G_listbox_multiline, and answers through
// aux_inp.exit_code.
void list_box()
{
    PWS* pws = krt_pws();
    const u16 prompt = pws->G_listbox_prompt, line = std::max<u16>(pws->G_listbox_multiline, 1);
    u16 exit = EXIT_ESC;
    std::string choice;
    if (prompt && prompt <= 512 && pws->pmtrec[prompt] && pws->screenMMD) {
        unhelp();
        Box box(pws, prompt, line);
        const bool lists_all = srhc(fdget(pws->screenMMD, rec::screen::exits, prompt), KEY_STAR);
        if (!box.empty())
            exit = box.run(choice);
        else if (lists_all)  // none are proposed
            put_auto_spec_key(pws, KEY_STAR);
    }
    if (exit == EXIT_LIST_CHOSEN) {
        fdput(nullptr, prompt, line, choice.c_str());
        rlput(nullptr, prompt, line, 0);  // the new text names no record yet
        // When this line is the one being edited, the input buffer must follow, or it would keep
        // the old text.
        if (prompt == pws->G_prompt && line == pws->G_fldlin) cpn(choice.c_str(), pws->G_kout, sizeof pws->G_kout - 1);
        pws->G_control |= GC_CHANGED;
        const AtPrompt place(pws, prompt, line);
        display_prompt(CF_LABEL | CF_VALUE);
    }
    // Left by Esc, the list has nothing to report: the key must not leave the screen as well.
    pws->aux_inp.exit_code = exit == EXIT_ESC ? u16(EXIT_NOTHING) : exit;
    pws->G_listbox_lastprompt = prompt;
    pws->G_listbox_lastline = line;
    // Clears the request, so a call without a new one shows nothing.
    pws->G_listbox_prompt = pws->G_listbox_multiline = 0;
}
