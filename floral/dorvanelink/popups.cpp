// Popups of the way from an order to its invoice: which steps are taken, and which labels are printed.
#include "conversion.h"
#include "entries.h"
#include "messages.h"
#include "partners.h"
#include "../../document/kept.h"
#include "rec/inv.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

enum : u16 {
    p_ORDER = 3,
    p_STEP,
    p_ITEM,
    p_FIRST_STEP = 5,
    p_COUNT = 6,
    p_LABEL = 10,
    p_CHOSEN_ITEMS = 13,
    p_LAST_STEP
};
constexpr const char *chosen_dot = "{{b=dot_green,h1,w=.146}}", *other_dot = "{{b=dot_gray,h1,w=.146}}";

bool is_chosen(u16 prompt) { return srhsn(document::text_of(prompt), "GREEN"); }

void show_dot(u16 at, bool chosen)
{
    document::set(at, chosen ? chosen_dot : other_dot);
    prompt(PF_VALUE, at);
}

void leave() { krt_pws()->G_control |= GC_LEAVE; }

// Flags of the order that say what it doesn't need.
u16 unwanted_steps(u16 dbcur, const std::string& number)
{
    const DMA address = sale_numbered(dbcur, number);
    const Record order(rcred(dbcur, address));
    uchar letters[64] = {};
    if (order) flagtb(fixget<u16>(order, item_so::status), letters);
    constexpr struct {
        char letter;
        Conversion::Option option;
    } known[] = {{'7', Conversion::item_labels}, {'8', Conversion::box_labels}, {'9', Conversion::print_lading}};
    u16 steps = 0;
    for (const auto& [letter, option] : known)
        if (srhc(letters, uchar(letter))) steps |= u16(1 << option);
    return steps;
}

}  // namespace

void ini_popup_2()
{
    const Conversion* const run = run_of_popup<Conversion>();
    if (!run) return leave();
    document::set(p_ORDER, run->order_number.c_str());
    const std::string usual = setting("INI SO SI POPUP");
    const u16 unwanted = unwanted_steps(run->dbcur, run->order_number);
    for (u8 option = 0; option < Conversion::options; ++option) {
        const bool begins = option < Conversion::chosen_items &&
                            (usual.empty() || usual.find(char('1' + option)) != usual.npos) &&
                            !(unwanted >> option & 1);
        show_dot(u16(p_FIRST_STEP + option), begins);
    }
}

// A click on a step, or its number, switches it.
void popup_2_dots()
{
    u16 at = krt_pws()->G_prompt;
    if (at == p_STEP) {
        const uchar digit = *document::text_of(p_STEP);
        if (digit < '0' || digit > '9') return;
        at = digit == '0' ? u16(p_LAST_STEP) : u16(p_STEP + digit - '0');
        document::set(p_STEP, "");
        document::go_to(krt_pws(), p_STEP);
    }
    if (at < p_FIRST_STEP || at > p_LAST_STEP) return;
    const bool chosen = !is_chosen(at);
    show_dot(at, chosen);
    if (at < p_CHOSEN_ITEMS || !chosen) return;
    for (u16 other = p_FIRST_STEP; other < p_CHOSEN_ITEMS; ++other) show_dot(other, false);
}

void accept_popup_2()
{
    if (Conversion* const run = run_of_popup<Conversion>()) {
        for (u8 option = 0; option < Conversion::options; ++option)
            run->wants[option] = is_chosen(u16(p_FIRST_STEP + option));
        run->answer = 'A';
    }
    leave();
}

void quit_popup_2()
{
    if (Conversion* const run = run_of_popup<Conversion>()) run->answer = 'R';
    reset_ctrlc();
    leave();
}

// ---- Items

void ini_popup_3()
{
    const Conversion* const run = run_of_popup<Conversion>();
    if (!run) return leave();
    document::set(p_ORDER, run->order_number.c_str());
    u16 line = 0;
    for (const Component& one : run->labelled.components) {
        const Record item(rcred(run->dbcur, one.item));
        const std::string words = document::text_in(item, inv::description) + " (" + std::to_string(one.quantity) + ")";
        document::set_line(p_ITEM, ++line, words.substr(0, 199).c_str());
        document::set_line(p_LABEL, line, one.label.c_str());
    }
}

namespace
{

// What was typed beside the lines, up to the first without an entry. A blank passes one over.
template <class Each>
void each_entry(const Each& take)
{
    for (u16 line = 1; *document::text_of(p_COUNT, line) && *document::text_of(p_COUNT, line) != 255; ++line)
        if (const std::string entry = document::text_in(nullptr, p_COUNT, line);
            uchar(entry[0]) < 128 && s8btd(entry.c_str()))
            take(line, entry);
}

}  // namespace

void accept_popup_3()
{
    if (Conversion* const run = run_of_popup<Conversion>())
        each_entry([&](u16 line, const std::string& count) {
            if (line > run->labelled.components.size()) return;
            const Component& one = run->labelled.components[line - 1u];
            run->chosen.push_back({one.item, line, count, document::text_in(nullptr, p_LABEL, line), one.cd});
        });
    leave();
}

// ---- Boxes, each with its line of the order

void ini_popup_4()
{
    const Conversion* const run = run_of_popup<Conversion>();
    if (!run) return leave();
    document::set(p_ORDER, run->order_number.c_str());
    u16 line = 0;
    for (const Boxed& box : run->labelled.boxes) {
        const Record item(rcred(run->dbcur, box.item));
        const std::string words =
            document::text_in(item, inv::description) + "  (" + std::to_string(box.quantity) + ")";
        document::set_line(p_ITEM, ++line, words.substr(0, 99).c_str());
    }
}

void accept_popup_4()
{
    if (Conversion* const run = run_of_popup<Conversion>())
        each_entry([&](u16 line, const std::string& count) {
            if (line > run->labelled.boxes.size()) return;
            const Boxed& box = run->labelled.boxes[line - 1u];
            run->chosen.push_back({box.item, box.line, count, "", ""});
        });
    leave();
}

}  // namespace partners
