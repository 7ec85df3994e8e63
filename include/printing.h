// Documents that go to the printer as soon as they are filed, and other forms that a program prints.
#pragma once
#include <string>
#include <vector>
#include "types.h"
#include "text.h"

// G_12control: works for another screen, so its window stays hidden until it has something to say.
constexpr u32 GC12_BEHIND = 0x10;

struct FormValue {  // for a prompt of the form's launch screen
    u16 prompt, line;
    std::string text;
};

#pragma GCC visibility push(default)
extern "C" {
// Prints the documents of the workspace's hot-print range with a form, as somebody would who opens it and presses F3.
// The thread waits until the form's window is gone. "answers" has a letter for each question behind the range.
// False: not everything is on paper.
bool print_form(ctext form, ctext answers = nullptr);
// What stands there was typed, or changed, and isn't filed: whoever prints or sends it would give out another one than he sees.
bool shows_unfiled(PWS* screen);
bool prints_as_filed(PWS* screen);  // its user is asked whether he means that one all the same
}
// The same with values of the launch screen: only those that differ from what stands there are given. The destination
// is written as for rpt_setup: "P;NAME" a printer, "F;PATH" a file, "S" the screen; empty = the usual printer.
bool print_form_with(ctext form, const std::vector<FormValue>& values, const std::string& destination = {});
#pragma GCC visibility pop
