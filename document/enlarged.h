// A text of several lines that has a page of its own to be read and written on.
#pragma once
#include "kept.h"

#pragma GCC visibility push(default)
namespace document
{

struct EnlargedText {
    u16 text, large;  // prompts
    u16 page;         // on which the large one stands
};
// from: the page to return to; 0 while it isn't open. The same key opens and closes it.
void enlarge(Kept& m, const EnlargedText& what, u16& from);
void put_enlarged(Kept& m, const EnlargedText& what, u16& from);  // back in its place

}  // namespace document
#pragma GCC visibility pop
