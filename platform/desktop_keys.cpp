// Keys that mean the same on every keyboard.
#include "window.h"
#include <SDL.h>

namespace pf
{
namespace
{

// Shift chooses the column before Ctrl, Ctrl before Alt; the bits tell the rest.
u32 column(u32 plain, u32 shift, u32 ctrl, u32 alt, u32 bits)
{
    return bits & 2 ? shift : bits & 1 ? ctrl : bits & 4 ? alt : plain;
}

}  // namespace

u32 key_code(i32 key, u32 held_keys, u32 bits)
{
    static constexpr struct {
        SDL_Keycode key;
        u16 place;  // among Left, Right, Up, Down, (Tab), Home ... Del
    } moves[] = {{SDLK_LEFT, 0}, {SDLK_RIGHT, 1},  {SDLK_UP, 2},       {SDLK_DOWN, 3},   {SDLK_HOME, 4},
                 {SDLK_END, 5},  {SDLK_PAGEUP, 6}, {SDLK_PAGEDOWN, 7}, {SDLK_INSERT, 8}, {SDLK_DELETE, 9}};
    static constexpr SDL_Keycode keypad[] = {SDLK_KP_4, SDLK_KP_6, SDLK_KP_8, SDLK_KP_2, SDLK_KP_7,
                                             SDLK_KP_1, SDLK_KP_9, SDLK_KP_3, SDLK_KP_0, SDLK_KP_PERIOD};
    const bool numbers = held_keys & KMOD_NUM && (bits & 3) != 2;  // Shift turns them off
    for (const auto& move : moves)
        if (key == move.key || (!numbers && key == keypad[move.place])) {
            const u32 held = move.place + (move.place > 3 ? 1u : 0u);  // Tab stands between in the other columns
            return column(300u + move.place, 439 + held, 451 + held, 463 + held, bits);
        }
    if (key >= SDLK_F1 && key <= SDLK_F12) {
        const u32 n = u32(key - SDLK_F1);
        return column(311 + n, 327 + n, 343 + n, 359 + n, bits);
    }
    if (key >= SDLK_F13 && key <= SDLK_F16) {
        const u32 n = u32(key - SDLK_F13) + 12;
        return column(311 + n, 327 + n, 343 + n, 359 + n, bits);
    }
    // Some keyboards type a comma here, and 12,50 would become 1250.
    if (key == SDLK_KP_PERIOD && !(bits & 1)) return '.';
    switch (key) {
        case SDLK_RETURN:
        case SDLK_KP_ENTER:
            return 13;
        case SDLK_TAB:
            return 9;
        case SDLK_BACKSPACE:
            return 8;
        case SDLK_ESCAPE:
            return 27;
        case SDLK_PAUSE:
            return bits & 1 ? 3 : 0;
    }
    if (!(bits & 1) || held_keys & KMOD_RALT) {
        if ((bits & 5) == 4 && key >= ' ' && key < 127) return u32(key);  // Alt with a character types nothing
        return 0;
    }
    if (key >= 'a' && key <= 'z') return u32(key - 'a' + 1);
    if (key >= '0' && key <= '9') return u32(key);
    static constexpr struct {
        SDL_Keycode key;
        u16 code;
    } calculator[] = {{SDLK_KP_1, 0x61},     {SDLK_KP_2, 0x62},      {SDLK_KP_3, 0x63},        {SDLK_KP_4, 0x64},
                      {SDLK_KP_5, 0x65},     {SDLK_KP_6, 0x66},      {SDLK_KP_7, 0x67},        {SDLK_KP_8, 0x68},
                      {SDLK_KP_9, 0x69},     {SDLK_KP_0, 0x60},      {SDLK_KP_MULTIPLY, 0x6A}, {SDLK_KP_PLUS, 0x6B},
                      {SDLK_KP_MINUS, 0x6D}, {SDLK_KP_PERIOD, 0x6E}, {SDLK_KP_DIVIDE, 0x6F},   {SDLK_PLUS, 0x6B},
                      {SDLK_EQUALS, 0xBB},   {SDLK_MINUS, 0xBD},     {SDLK_PERIOD, 0xBE},      {SDLK_SLASH, 0xBF}};
    for (const auto& each : calculator)
        if (key == each.key) return each.code;
    return 0;
}

}  // namespace pf
