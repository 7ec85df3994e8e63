// Functions as people write them on screens, and as function lists hold them.
#pragma once
#include "workspace.h"
#include "guards.h"

struct Function {  // as one entry of a function list holds it
    i16 tile = 0;
    u32 entry = 0, when = 0;
    std::string argument;
};
constexpr i16 tile_screen = -1;

std::string_view trim(std::string_view text);
bool same_letters(std::string_view a, std::string_view b);
bool parse_when(std::string_view codes, u32& when);  // "fn2,en"

u16 find_screen(std::string_view name);                 // its number, 0 = there is none by that name
u16 find_screen_titled(std::string_view title);         // by what menu and heading call it
std::string choose_screen(std::string_view beginning);  // from a list of those that the user may open; "" = none
std::string choose_task(const std::vector<std::string>& names, const std::vector<std::string>& titles);
