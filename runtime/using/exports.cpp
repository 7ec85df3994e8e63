// What using offers to screens and other libraries.
#include "exports.h"

// Scripts hand over up to 13 values; the first missing one ends them.
static void script_using(krt_call& c)
{
    const uchar* value[13] = {};
    for (u16 i = 3; i < c.count && i < 16 && c.argument[i].kind == VALUE_TEXT; ++i) value[i - 3] = c.argument[i].text;
    uchar* target = c.argument[2].kind == VALUE_TEXT ? c.argument[2].text : nullptr;
    int max = int(c.argument[0].whole);
    if (target) max = std::min(max, int(c.argument[2].size));
    c.result = {};
    c.result.kind = VALUE_TEXT;
    c.result.text = using_(max, c.argument[1].text, target, value[0], value[1], value[2], value[3], value[4], value[5],
                           value[6], value[7], value[8], value[9], value[10], value[11], value[12], nullptr);
}

static const krt_export table[] = {
    {101, "using", reinterpret_cast<void (*)()>(using_), false, script_using},
    SERVICE(102, linebreakxc),
    SERVICE(103, linebreakx),
};
EXPORTS("using", 161, 161, table)
