// A prompt with its box in a window of its own, and a person's keys, as the host queues them.
#pragma once
#include <gtest/gtest.h>
#include <thread>
#include "editing.h"
#include "rec/screen.h"

namespace typing_test
{

// Gives each test a window state with three prompts, the second carrying the field, and plays
// typed keys into keyentry. A test puts a picture and a value, calls press with the keys as text,
// then looks at the exit code and at value(). keyentry runs on the test's own thread while a
// second thread queues the events; they meet at the queue under key_lock and at is_over.
constexpr u16 CTRL = 1, SHIFT = 2, ALT = 4;

// "<name>" is a key, "<^name>" with Ctrl, "<+name>" with Shift; the rest is typed as it stands.
inline std::vector<InputEvent> keys_of(std::string_view text)
{
    static const std::map<std::string_view, u16> names = {
        {"left", KEY_LEFT},   {"right", KEY_RIGHT}, {"up", KEY_UP},        {"down", KEY_DOWN}, {"home", KEY_HOME},
        {"end", KEY_END},     {"pgup", KEY_PGUP},   {"pgdn", KEY_PGDN},    {"ins", KEY_INS},   {"del", KEY_DEL},
        {"enter", KEY_ENTER}, {"tab", KEY_TAB},     {"bs", KEY_BACKSPACE}, {"esc", KEY_ESC},   {"f1", KEY_F1},
        {"f9", KEY_F9},       {"f10", KEY_F10},
    };
    std::vector<InputEvent> keys;
    for (size_t i = 0; i < text.size(); ++i) {
        // A '<' with no '>' behind it is typed as a plain character.
        const size_t end = text[i] == '<' ? text.find('>', i) : text.npos;
        if (end == text.npos) {
            keys.push_back({uchar(text[i]), 0});
            continue;
        }
        std::string_view name = text.substr(i + 1, end - i - 1);
        u16 bits = 0;
        // Prefixes add up, and '!' stands for Alt. The last character is never taken as a prefix,
        // so "<+>" is the plus key itself.
        for (; name.size() > 1 && (name[0] == '^' || name[0] == '+' || name[0] == '!'); name.remove_prefix(1))
            bits |= name[0] == '^' ? CTRL : name[0] == '+' ? SHIFT : ALT;
        // An unknown name of more than one character makes at() throw, so a misspelt key does not
        // pass unnoticed.
        u16 key = name.size() == 1 ? uchar(name[0]) : names.at(name);
        // Ctrl with a letter gives its control code: 'c' is 99, and 99 & 31 is 3.
        if (bits & CTRL && name.size() == 1 && std::isalpha(uchar(name[0]))) key &= 31;
        if (key >= KEY_LEFT && key <= KEY_DEL && bits) {
            // The codes with a modifier leave out offset 4, so the fifth key of the row goes to
            // offset 5. Shift wins over Ctrl, and Ctrl over Alt.
            constexpr u16 places[] = {0, 1, 2, 3, 5, 6, 7, 8, 9, 10};
            const u16 first = bits & SHIFT ? KEY_SHIFT_LEFT : bits & CTRL ? KEY_CTRL_LEFT : KEY_ALT_LEFT;
            key = u16(first + places[key - KEY_LEFT]);
        }
        keys.push_back({key, bits});
        i = end;
    }
    return keys;
}

class Typing : public ::testing::Test
{
protected:
    void SetUp() override
    {
        ready_process();
        pws = CreatePWS(nullptr);
        pws->screenDC = pws->hDC = context();
        pws->memDC = context();
        pws->measure_scrDC = CreateCompatibleDC(pws->screenDC);
        pws->x_adj = pws->y_adj = 100;
        pws->screenMMD = rctmp();
        pws->screenRCD = rctmp();
        pws->screen_painted = 1;
        pws->G_sc_page = 1;
        pws->G_fldlin = pws->G_topline = 1;
        pws->G_want_mouse_msg = 1;
        cpn("ARIAL", pws->font_names[0], 31);
        if (!pws->event_handle[0]) pws->event_handle[0] = CreateEventA(nullptr, 0, 0, nullptr);
        // Prompts at 30, 60 and 90; the field sits on the middle one and so has a neighbour on
        // either side.
        for (u16 n = 1; n <= 3; ++n) add_prompt(u16(n * 30), 1);
        pws->G_prompt = 2;
        field = INP{};
        // The field works directly on the buffer in pws and on this object's picture, so both must
        // outlive it.
        field.value = pws->G_kout;
        field.picture = picture;
        field.xyz = &pws->pmtrec[2]->value_box;
        field.rgb = &colours;
        field.box_lines = field.box_line = 1;
        *pws->G_kout = 0;
    }

    static HDC context()
    {
        // A new memory context has a bitmap of one pixel; a larger one is needed to draw on.
        const HDC dc = CreateCompatibleDC(0);
        SelectObject(dc, CreateCompatibleBitmap(dc, 600, 200));
        SetBkMode(dc, TRANSPARENT);
        return dc;
    }

    static void ready_process()
    {
        setenv("KAV_HEADLESS", "1", 0);  // also when started by hand: no display serves the clipboard
        // The globals are set up once per process; the heap handle shows that it has been done.
        if (gbl->heap_handle) return;
        gbl->heap_handle = HeapCreate(0, 0, 0);
        gbl->threadID[0] = 0xFFFFFFFF;
        gbl->G_colors[4] = 0xFFFFFF;
        gbl->G_colors[1] = 0x404040;
        cpn("ARIAL", gbl->G_system_font, 31);
        cpn("ARIAL", gbl->G_system_mask_font, 31);
        gbl->G_font_size = gbl->G_mask_font_size = 16;
        gbl->G_sys_date = dttos("12152013");
        gbl->auxDC = context();
    }

    void add_prompt(u16 y, u16 lines)
    {
        auto* p = static_cast<prompt_c*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(prompt_c)));
        p->value_box = {};
        p->value_box.x = 100, p->value_box.y = y, p->value_box.w = 300, p->value_box.d = u16(20 * lines);
        p->value_box.font_size = 16;
        p->lines = lines;
        p->maxlines = -1;
        // Counted up first, so prompts are numbered from 1.
        pws->pmtrec[++pws->maxprompt] = p;
    }

    void queue(InputEvent key)
    {
        // A full queue is tried again. The lock is released before the wait so that the reader can
        // take events out, and is_over ends the wait when nobody reads any more.
        for (;;) {
            {
                LockWord lock(pws->key_lock);
                if (add_event(pws, key)) break;
            }
            Sleep(0);
            if (is_over) return;
        }
        SetEvent(pws->event_handle[0]);
    }

    // Presses the keys; whatever ends the input earlier leaves the rest.
    u16 press(std::string_view text)
    {
        remove_keystrokes();
        const std::vector<InputEvent> keys = keys_of(text);
        is_over = false;
        std::thread person([&] {
            for (const InputEvent& key : keys) queue(key);
            // Waits at least about three seconds for the field to be left, then fails the test and
            // asks for a stop, so that press does not hang.
            for (int i = 0; i < 3000 && !is_over; ++i) Sleep(1);
            if (is_over) return;
            ADD_FAILURE() << "the field was not left";
            pws->G_2control |= GC2_STOP;
        });
        keyentry(&field);
        // Set before join, since the other thread waits for it.
        is_over = true;
        person.join();
        remove_keystrokes();
        pws->G_2control &= ~GC2_STOP;
        return field.exit_code;
    }

    std::string value() const { return reinterpret_cast<const char*>(field.value); }
    void put(const char* text) { cpn(text, field.value, KEYENTRY_TEXT); }
    void put_picture(const char* text) { cpn(text, picture, sizeof picture - 1); }

    PWS* pws = nullptr;
    // Written by the test's thread and read by the one that types.
    std::atomic<bool> is_over = false;
    INP field{};
    uchar picture[600] = {};
    pcolor colours{};
};

}  // namespace typing_test
