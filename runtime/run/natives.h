// Functions of the language; their arguments have the kinds that program.h tells.
#pragma once
#include "machine.h"

#define RUN_NATIVE(name) void name(Run& run, Value* values, const program::Call& call, Value& result)
RUN_NATIVE(open_selection);
RUN_NATIVE(close_select);
RUN_NATIVE(reverse);
RUN_NATIVE(restart);
RUN_NATIVE(select);
RUN_NATIVE(read_record);
RUN_NATIVE(file_of_selection);
RUN_NATIVE(key_part);
RUN_NATIVE(of_account);
#undef RUN_NATIVE
void open_again(const Selection& from, Selection& to);

// The launch screen, which a program builds itself: its title, its prompts and the keys that start a run.
void put_screen_title(ctext title);
void put_screen_prompt(const Value* values, u32 count);  // prompt, then the fields of the screen record
void put_launch_prompt(i32 number, const char* const* texts);
void put_launch_keys(u16 last_prompt);
