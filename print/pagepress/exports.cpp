// Reports on their way to paper, screen and files.
#include "exports.h"
#include "print.h"
#include "screen.h"

// The part of the report area that may be painted; kept until the painter has deleted it.
void set_clip_rgn_report()
{
    PWS* pws = krt_pws();
    if (pws->clip_region) return;
    pcoord label{}, value{};
    peekscreenarrays(&label, &value);
    pws->clip_region = CreateRectRgn(value.x + value.left_margin, value.y + value.top_margin,
                                     value.x + value.w - value.right_margin, value.y + value.d - value.bottom_margin);
}

// No report has locked titles before one runs.
void show_locked_title(ushort) {}

static const krt_export table[] = {SERVICE(27, set_clip_rgn_report), SERVICE(39, show_locked_title)};
EXPORTS("pagepress", 78, 78, table)
