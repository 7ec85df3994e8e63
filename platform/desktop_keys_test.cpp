// What the keys of a real keyboard mean, whatever is printed on it.
#include <gtest/gtest.h>
#include <SDL.h>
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

}  // namespace
