// A program with the numbers of its screen's prompts. Lines that buy copy those of their columns when they are made: made
// before, they would show a record that is handed to the screen without its amounts.
#pragma once
#include "kept.h"

namespace document
{

template <class Program> Program numbered(PWS* pws, std::span<const Prompt> table)
{
    {
        Program without(pws);
        map_prompts(without, table);
    }
    return Program(pws);
}

}  // namespace document
