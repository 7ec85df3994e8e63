// A screen as text becomes a screen record. Geometry follows from rows and columns.
#pragma once
#include "source.h"

struct MMD;

struct built_screen {
    std::string name;
    MMD* record;
};
built_screen build_screen(const std::string& path);
