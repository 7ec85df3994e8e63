// Buttons of the questions that this library asks. The question calls for them, and again to have them taken away.
#include "internal.h"

namespace
{

// Shows the buttons of a question: two functions fill a small table and hand it to show_buttons,
// which keeps the handles in pws->stt->btn_handles. A call first takes away the buttons that are
// there, so with G_kill_buttons set the same call does nothing but remove them. While stt is null
// nothing happens.
struct Button {
    const char* caption;
    u16 key, x, y, w, d;
    bool is_pressed;
};

void show_buttons(const Button* buttons, u32 count)
{
    PWS* pws = krt_pws();
    if (!pws->stt) return;
    auto& handles = pws->stt->btn_handles;
    for (u16& handle : handles)
        if (const u16 old = std::exchange(handle, u16(0))) kill_button(old);
    if (pws->G_kill_buttons) return;
    for (u32 i = 0; i < std::min<u32>(count, std::size(handles)); ++i) {
        BS face{};
        face.x = buttons[i].x, face.y = buttons[i].y, face.w = buttons[i].w, face.d = buttons[i].d;
        face.key = buttons[i].key;
        face.flags = buttons[i].is_pressed ? BTN_MODE4 : 0;
        face.text = reinterpret_cast<const uchar*>(buttons[i].caption);
        handles[i] = button(&face);
    }
}

}  // namespace

void dest_buttons()
{
    const PWS* pws = krt_pws();
    if (!pws->stt) return;
    Button buttons[4];
    u32 count = 0;
    for (const char* letter = pws->stt->dest_keys; *letter && count < 4; ++letter, ++count) {
        const char* caption = *letter == 'F'   ? "[{F}]ile"
                              : *letter == 'P' ? "[{P}]rinter"
                              : *letter == 'S' ? "[{S}]creen"
                                               : nullptr;
        // An unknown letter ends the row, so letters behind it get no button either.
        if (!caption) break;
        // Buttons stand side by side, 60 wide, at 174, 234 and so on; the one for query_key looks
        // pressed.
        buttons[count] = {caption, u16(*letter), u16(174 + 60 * count), 272, 60, 25, pws->stt->query_key == *letter};
    }
    show_buttons(buttons, count);
}

void okcancel_buttons()
{
    const Button buttons[] = {{"[{O}]K", 'O', 114, 172, 56, 36, true}, {"[{C}]ancel", 'C', 170, 172, 56, 36, false}};
    show_buttons(buttons, 2);
}
