// Documents that go to the printer as soon as they are filed.
#pragma once
#include "types.h"
#include "text.h"

// G_12control: works for another screen, so its window stays hidden until it has something to say.
constexpr u32 GC12_BEHIND = 0x10;

#pragma GCC visibility push(default)
extern "C" {
// Prints the documents of the workspace's hot-print range with a form, as somebody would who opens it and presses F3.
// The thread waits until the form's window is gone. "answers" has a letter for each question behind the range.
// False: not everything is on paper.
bool print_form(ctext form, ctext answers = nullptr);
}
#pragma GCC visibility pop
