// What the keys of a real keyboard mean, whatever is printed on it.
#include <gtest/gtest.h>
#include <SDL.h>
#include "waiting_events.h"
#include "window.h"

namespace
{

TEST(DesktopKeys, MeanTheSameOnEveryKeyboard)
{
    constexpr u32 shift = 2, ctrl = 1, types = 0;
    static constexpr struct {
        i32 key;
        u32 held_keys, bits, code;
    } cases[] = {
        {SDLK_KP_PERIOD, KMOD_NUM, 0, '.'},  // a German one types a comma here: 12,50 would be 1250
        {SDLK_KP_PERIOD, 0, 0, 309},
        {SDLK_KP_4, KMOD_NUM, 0, types},
        {SDLK_KP_4, 0, 0, 300},
        {SDLK_KP_4, KMOD_NUM | KMOD_LSHIFT, shift, 439},  // as on every other program's number pad
        {SDLK_KP_4, KMOD_NUM | KMOD_LCTRL, ctrl, 0x64},
        {SDLK_KP_PERIOD, KMOD_NUM | KMOD_LCTRL, ctrl, 0x6E},
        {SDLK_PLUS, KMOD_LCTRL, ctrl, 0x6B},  // where "+" has a key of its own, 5 + 3 would be 53
        {SDLK_q, KMOD_RALT | KMOD_LCTRL, ctrl, types},
    };
    for (const auto& each : cases)
        EXPECT_EQ(pf::key_code(each.key, each.held_keys, each.bits), each.code)
            << SDL_GetKeyName(each.key) << " with " << each.held_keys;
}

TEST(DesktopKeys, TellAScannerFromAHand)
{
    static constexpr struct {
        const char* typed;
        u32 between_keys, before_enter;
        u16 length, may_be_amount = 0;
        u32 last_key = KEY_ENTER;
    } cases[] = {
        {"0123456789012", 8, 8, 13},
        {"NAILS", 40, 40, 5, KEY_ENDS_AMOUNT},
        {"125", 8, 40, 3, KEY_ENDS_AMOUNT},
        {"NAILS", 90, 90, 0},
        {"NAILS", 8, 200, 0},      // the code was read, and somebody presses Enter
        {"aaaaaaaa", 33, 300, 0},  // held down
        {"12", 20, 20, 0},
        {"0123456789012", 8, 8, 13, 0, KEY_TAB},
        {"SMITH", 40, 40, 0, 0, KEY_TAB},  // a quick hand goes on to the next field
    };
    u32 now = 0;
    for (const auto& each : cases) {
        now += 1000;
        const auto press = [&now](u32 key, u32 pause) { return u16(pf::end_of_code(key, now += pause)); };
        for (const char* c = each.typed; *c; ++c) EXPECT_EQ(press(uchar(*c), each.between_keys), 0u);
        const u16 bits = press(each.last_key, each.before_enter);
        EXPECT_EQ(length_of_code(bits), each.length) << each.typed;
        EXPECT_EQ(bits & KEY_ENDS_AMOUNT, each.may_be_amount) << each.typed;
        EXPECT_EQ(press(KEY_ENTER, 8), 0u) << "only the one behind the code";
    }
}

}  // namespace
