// What string offers to screens and other libraries.
#include "exports.h"

// Scripts hand over any number of parts.
static void script_cpcat(krt_call& c)
{
    // When only kinds are asked for, arguments 1 to 15 are marked as texts.
    if (c.result.kind == script::asks_kind)
        for (u16 i = 1; i < 16; ++i) c.argument[i].kind = VALUE_TEXT;
    // The result is the target itself, as with cpcat, which returns the text it adds to.
    c.result = c.argument[1];
    if (c.result.kind != VALUE_TEXT) return;
    // A script may name a larger max than its text has room for; the smaller of the two holds.
    int max = std::min(int(c.argument[0].whole), int(c.argument[1].size));
    // The number of parts is known only when the call runs, so they are added one by one, each
    // cpcat finding the end of the text anew. The first argument that is no text ends the joining.
    for (u16 i = 2; i < c.count && c.argument[i].kind == VALUE_TEXT; ++i)
        cpcat(max, c.result.text, c.argument[i].text, nullptr);
}

// They may leave out the text that is to be changed, or ask for more characters than it has room for.
template <auto Function, u16 Count = 0>
static void changed(krt_call& c)
{
    static uchar nothing[1];
    // A question about kinds goes to the usual caller, since no text has been handed over that
    // could be checked.
    if (c.result.kind == script::asks_kind) return script::caller<Function>(Function)(c);
    // Without a text to change the function isn't called, and the script gets an empty text.
    if (!c.count || c.argument[0].kind != VALUE_TEXT) {
        c.result.kind = VALUE_TEXT;
        c.result.text = nothing;
        return;
    }
    // Count is the place of the argument that says how many characters to write; 0 means that the
    // function has none to limit. Asking fill for 500 in a text of size 80 gives 80.
    if (Count) {
        krt_value& count = c.argument[Count];
        count.whole = std::min(script::number<i64>(count), i64(c.argument[0].size));
        // The limited number was stored as a whole one, so the kind must say so too.
        count.kind = VALUE_WHOLE;
    }
    script::caller<Function>(Function)(c);
}
// Puts the plain function beside the caller that checks its first argument for scripts.
#define CHANGES(entry, name)                                                   \
    {                                                                          \
        entry, #name, reinterpret_cast<void (*)()>(name), false, changed<name> \
    }

// Three entries are written out because CHANGES can't express them: cpcat takes any number of
// parts, and fill and _chars need their count limited, in argument 1 and 2. Functions with CHANGES
// write into their first argument or point into it, so a script must hand over a text there.
static const krt_export table[] = {
    SERVICE(101, cpn),
    SERVICE(102, cpc),
    {103, "cpcat", reinterpret_cast<void (*)()>(cpcat), false, script_cpcat},
    SERVICE(9, cpbuf),
    SERVICE(104, nulls),
    {105, "fill", reinterpret_cast<void (*)()>(fill), false, changed<fill, 1>},
    {106, "_chars", reinterpret_cast<void (*)()>(_chars), false, changed<_chars, 2>},
    SERVICE(107, len),
    SERVICE(108, lenstr),
    CHANGES(109, fndend),
    SERVICE(110, sinstr),
    SERVICE(111, GetSeg),
    SERVICE(112, cmpb),
    SERVICE(113, cmpbn),
    SERVICE(114, cmpbc),
    SERVICE(115, cmpbcn),
    SERVICE(116, cmpbuf),
    SERVICE(117, cmpbz),
    SERVICE(118, srhc),
    SERVICE(119, srhbc),
    SERVICE(120, srhs),
    SERVICE(121, srhsn),
    SERVICE(122, srhm),
    SERVICE(123, countch),
    SERVICE(124, srhs_MMD),
    CHANGES(125, ucl),
    CHANGES(126, lcs),
    CHANGES(127, rmvwhite),
    CHANGES(128, rmvled),
    CHANGES(129, rmvtrl),
    CHANGES(130, rmvnan),
    CHANGES(131, rmvnnm),
    CHANGES(132, rmvchr),
    CHANGES(133, rmvtrlz),
    CHANGES(134, replace),
    CHANGES(135, scrnch),
    SERVICE(136, insert),
    SERVICE(137, CheckFlagString),
    CHANGES(138, SetFlagString),
    CHANGES(139, ClearFlagString),
    CHANGES(140, ResolveUserGroup),
    SERVICE(141, sbtos),
    SERVICE(142, sbtol),
    SERVICE(143, sbtof),
    SERVICE(144, sstob),
    SERVICE(145, sltob),
    SERVICE(146, sdtob),
    SERVICE(147, sftobr),
    SERVICE(148, sftob),
    SERVICE(149, rshift),
    SERVICE(150, decimal),
    SERVICE(151, negstring),
    SERVICE(152, numval),
    SERVICE(153, sbotos),
    SERVICE(154, sbxtos),
    SERVICE(155, make_hash),
    SERVICE(156, numtowords),
    SERVICE(157, dttos),
    SERVICE(158, stodt),
    SERVICE(159, stodt2000),
    SERVICE(160, dtexptos),
    SERVICE(161, tmtos),
    SERVICE(162, stotm),
};
EXPORTS("string", 149, 149, table)
