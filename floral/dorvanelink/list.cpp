// The list of all messages: what waits, was sent, was put aside, and why.
#include <span>
#include "../../document/document.h"
#include "entries.h"
#include "partners.h"
#include "post.h"
#include "rec/name.h"
#include "rec/item_po.h"
#include "rights.h"
#include "waiting_events.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

enum : u16 { p_WHEN = 4, p_WHOM, p_WHAT, p_STATE };
// Only lines that are shown count towards this limit; the walk in partners_setup begins at the end
// of the index, so the highest keys are the ones kept.
constexpr u16 most_shown = 500;

struct Named {
    u16 number;
    const char* words;
};
constexpr Named kinds[] = {{message::k_items, "Items"},      {message::k_order, "Order"},
                           {message::k_reply, "Answer"},     {message::k_customer, "Customer"},
                           {message::k_labels, "Labels"},    {message::k_confirmations, "Shipped"},
                           {message::k_photo, "Photo"},      {message::k_letter, "Letter"},
                           {message::k_label_text, "Label"}, {message::k_fax, "Fax"}};
constexpr Named states[] = {{message::s_waiting, "waiting"}, {message::s_sent, "sent"},
                            {message::s_offered, "offered"}, {message::s_accepted, "accepted"},
                            {message::s_done, "done"},       {message::s_aside, "put aside"}};

// A number that the table doesn't have gives "File" and not an empty cell.
std::string named(std::span<const Named> names, u16 number)
{
    for (const Named& name : names)
        if (name.number == number) return name.words;
    return "File";
}

std::string when(i64 seconds)
{
    const time_t at = seconds;
    tm parts{};
    localtime_r(&at, &parts);
    char text[30];
    strftime(text, sizeof text, "%m/%d %H:%M", &parts);
    return text;
}

// Without such an order the status is 0 and nothing is added. Accepted is tested first, so it wins
// if both flags are set.
std::string answer_to(u16 dbcur, const std::string& order)
{
    const Record record(rcred(dbcur, order_numbered(dbcur, order)));
    const u16 status = record ? fixget<u16>(record, item_po::status) : u16(0);
    return status & item_po::f_accepted ? ", accepted" : status & item_po::f_refused ? ", refused" : "";
}

// Fills one row. The message's address goes in as the link of the first column, and chosen reads
// it back from there; the other columns are plain words.
void show(u16 dbcur, u16 line, DMA address, MMD* record)
{
    document::set_link(p_WHEN, line, when(fixget<u32>(record, message::since)).c_str(), address);
    const Record partner(rcred(dbcur, rlget(record, message::partner, 1)));
    const std::string about = document::text_in(record, message::about);
    const std::string file = document::text_in(record, message::name);  // of a letter: its reader
    const bool is_letter = fixget<u16>(record, message::kind) == message::k_letter;
    document::set_line(p_WHOM, line, is_letter ? file.c_str() : document::text_in(partner, name::full_name).c_str());
    // What the message is about follows its kind, as in "Order DV1234"; if that is empty, the file
    // name stands in.
    const std::string what = named(kinds, fixget<u16>(record, message::kind));
    document::set_line(p_WHAT, line, (what + " " + (about.empty() ? file : about)).c_str());
    const u16 state_number = fixget<u16>(record, message::state);
    // Only a waiting message is asked whether it lies elsewhere, and those words then replace the
    // reason in its record.
    const std::string why = state_number == message::s_waiting && lies_elsewhere(dbcur, record)
                                ? words_of_elsewhere
                                : document::text_in(record, message::why);
    std::string state = named(states, state_number);
    // The partner's answer is looked up in the order itself, so a row can read "sent, accepted"
    // while the message's own state is still "sent".
    if (state_number == message::s_sent && fixget<u16>(record, message::kind) == message::k_order)
        state += answer_to(dbcur, about);
    document::set_line(p_STATE, line, (state + (why.empty() ? "" : ": " + why)).c_str());
}

// The cursor's line can be 0, but lines are counted from 1.
DMA chosen()
{
    const PWS* const pws = krt_pws();
    return rlget(nullptr, p_WHEN, std::max<u16>(pws->G_fldlin, 1));
}

}  // namespace

void partners_look()
{
    // Each thread keeps its own time, and draws the list again at most every two seconds. The
    // unsigned difference stays right when the clock runs over to 0.
    static thread_local u32 last;
    if (timeGetTime() - last < 2000) return;
    last = timeGetTime();
    partners_setup();
}

// New messages come in above, and others are taken out: the cursor goes along with its own, which F5 would send.
static void follow(DMA message, u16 lines)
{
    PWS* const pws = krt_pws();
    const u16 before = std::max<u16>(pws->G_fldlin, 1);
    u16 now = 1;
    while (now <= lines && rlget(nullptr, p_WHEN, now) != message) ++now;
    // The message is gone: the cursor keeps its line number, or goes to the last line if the list
    // became shorter. An empty list counts as one line.
    if (now > lines) now = std::min(before, std::max<u16>(lines, 1));
    // At most one of the two loops runs, as the first ends with both numbers equal.
    for (; now > before; --now) queue_event(pws, KEY_DOWN);
    for (; now < before; ++now) queue_event(pws, KEY_UP);
}

// Fills the list anew and keeps the cursor on its message. The message must be read before the
// columns are cleared, because its link is in one of them.
void partners_setup()
{
    const u16 dbcur = get_thread_dbcur();
    const DMA at_cursor = chosen();
    const Record index(ixopen(dbcur, message::file, 3));
    uchar key[64];
    // A key of all 0xFF lies behind the others, so stepping by -1 begins with the last entry. The
    // same key then holds the place from step to step.
    std::memset(key, 0xFF, sizeof key);
    u16 line = 0;
    for (u16 column = p_WHEN; column <= p_STATE; ++column) fdput(nullptr, column, 0, "");
    for (DMA at = ixstep(dbcur, index, key, -1); at && line < most_shown; at = ixstep(dbcur, index, key, -1)) {
        const Record record(rcred(dbcur, at));
        // Steps are passed over before the line is counted, so they leave no gaps.
        if (record && fixget<u16>(record, message::kind) != message::k_step) show(dbcur, ++line, at, record);
    }
    for (u16 column = p_WHEN; column <= p_STATE; ++column) prompt(PF_VALUE, column);
    // No message was under the cursor, as when the list is first filled, so there is nothing to
    // follow.
    if (!at_cursor) return;
    prompt(PF_CURRENT | PF_GROUP, krt_pws()->G_prompt);  // its line is marked
    follow(at_cursor, line);
}

// The document that the message is about.
void partners_open()
{
    // A number with "-" is looked up among purchase orders only for the role DV; for others, and
    // without "-", it is a sales order. Nothing opens when the message or its document isn't
    // found.
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcred(dbcur, chosen()));
    if (!record) return;
    const std::string about = document::text_in(record, message::about);
    const bool is_purchase = about.find('-') != about.npos && has_role("DV");
    MMD* const index = is_purchase ? gbl->poix1[dbcur] : gbl->soix1[dbcur];
    const DMA found = find_text(dbcur, index, about.c_str());
    if (!found) return;
    // The screen is opened by name only, so the address has to be in place before the call.
    krt_pws()->G_SuperEditDMA = found;
    screen(SCREEN_BY_NAME, 1, 0, is_purchase ? "PO" : "SO");
}

// What waits goes now, what was sent goes as a new message, what was put aside is taken once more.
void partners_again()
{
    // The right is tested first, since sending can't be taken back; afterwards the list is filled
    // again to show the new state.
    if (!document::may(rights::sales_orders, RIGHT_CHANGE)) return;
    send_again(get_thread_dbcur(), chosen());
    partners_setup();
}

}  // namespace partners
