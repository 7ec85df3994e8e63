// Pictures of a company: every .png file of a folder, under its file's name.
#pragma once
#include <string>
#include "types.h"

void build_pictures(u16 dbcur, const std::string& folder);
