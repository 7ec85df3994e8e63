// An input that a key has ended in the middle, as one that opens another screen does.
#pragma once
#include "painting/painting.h"

bool only_closed_box(const PWS* pws);  // Esc put a help text away: half a text is not looked up yet

class Typing
{
public:
    void ended(PWS* pws, u16 prompt, u16 line);  // as the editor left it
    void functions_ran(const PWS* pws);          // after a yes they have sent the cursor where the next entry begins
    void go_on(PWS* pws, u16 prompt, u16 line);  // where nothing has changed the text or moved the cursor

private:
    bool is_interrupted = false, is_asked = false, is_changed = false, is_untaken = false, is_resumed = false;
    u16 prompt = 0, line = 0, state = 0, column = 0;
    u16 locked = 0, drag_prompt = 0;
    i16 from = 0, to = 0, first_line = 0, last_line = 0;
    std::string text, before;  // what stood there when it was begun: programs reckon with the difference
};
