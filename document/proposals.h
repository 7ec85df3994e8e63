// Who has said what stands in a column, line by line, since the record came on the screen. What the system has proposed
// follows whatever it came from; what somebody has typed stays. Of what was agreed or filed nobody knows it any more.
#pragma once
#include "document.h"
#include "../include/proposals.h"

#pragma GCC visibility push(default)
namespace document
{

bool was_typed(u16 column, u16 line);
bool was_emptied(u16 column, u16 line);  // something had stood there, and somebody wants nothing
bool was_proposed(u16 column, u16 line);
// Whether another proposal may take its place. Filed values may where they say what is usual: so they were proposed.
bool is_proposal(u16 column, u16 line, bool is_usual = false);
// It stood there before what is typed now, in whose place there was nothing: who says what all of them come to, and then
// how many they are, has told what one costs.
bool was_typed_before(u16 column, u16 line);
void propose(u16 column, u16 line, ctext text);
void propose_account(u16 column, u16 line, const GL& account);
void stay_with_job(u16 column, u16 line, DMA job);  // whatever else is bought or sold on that line
void note_typed(u16 column, u16 line);
void note_proposed(u16 column, u16 line);  // what stands there now, as a price that was converted
// Of a line that is being taken out, and still stands.
void note_gone(u16 column, u16 line);
bool is_gone(u16 column, u16 line);
void forget_who_said(u16 column, u16 line);
// What somebody had said before the system put it in another way, until somebody says something else.
void note_converted(u16 column, u16 line, ctext from);
std::string converted_from(u16 column, u16 line);
// The line of the record that stands there, wherever it was moved, and whatever was typed on it since. 0 = a new one.
void note_filed_lines(u16 column);
u16 line_on_file(u16 column, u16 line);

}  // namespace document
#pragma GCC visibility pop
