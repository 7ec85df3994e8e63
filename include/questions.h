// What forms and lists ask before they print, and where it stands on their launch screens: one below the other.
#pragma once
#include <algorithm>
#include "controls.h"

struct QuestionKind {
    std::string_view name;
    const char* mask;
    int width;
    u64 action;
};
constexpr QuestionKind question_kinds[] = {
    {"text", "********************", 160, 0},
    {"lot", "*********************************************************", 460, PA_UPPER},
    {"letter", "*", 20, PA_UPPER},
    {"date", "##/##/####", 90, PA_DATE},
    {"day", "##/##/####", 90, PA_DATE | PA_REQUIRED},
    {"yes_no", "*", 20, PA_YES_NO | PA_UPPER},
    {"number", "******", 60, PA_NUMBER},
    {"code", "********************", 160, PA_UPPER}};

// Null: there is no such kind.
inline const QuestionKind* question_kind(std::string_view name)
{
    const auto* found = std::find_if(std::begin(question_kinds), std::end(question_kinds),
                                     [name](const QuestionKind& kind) { return kind.name == name; });
    return found == std::end(question_kinds) ? nullptr : found;
}

struct QuestionPlace {
    explicit constexpr QuestionPlace(int number) : y(150 + (number - 1) * 25), help_y(y + 30) {}  // the first is 1
    int y, help_y;
    static constexpr int caption_x = 60, caption_width = 120, value_x = 190, help_x = 200, depth = 18;
};
