// On an empty screen an amount or a date may be what to look for.
#include "editing.h"
#include "ranges.h"
#include "screen.h"

static bool is_empty_screen(PWS* pws)
{
    const WithBits quiet(pws->G_5control, GC5_QUIET_LABELS);
    const u16 mode = pmtlbl("@");
    return mode > 1 && !cmpb(fdget(nullptr, mode, 1), "Add:");
}

static std::string with(std::string_view text, size_t at, std::string_view more)
{
    std::string joined(text.substr(0, at));
    joined += more;
    joined += text.substr(at);
    return joined;
}

// Behind a sign numbers are read as they are written, so what was typed gets the point that it was shown with.
static std::string as_written(const Edit& e)
{
    std::string text(ctext(e.f->value).line());
    const int decimals = decimals_of(e.f);
    const bool has_decimals = e.f->state & ED_DECIMALS || fixed_decimals(e.pws, e.f);
    if (has_decimals && decimals && int(text.size()) >= decimals)
        return with(text, text.size() - size_t(decimals), ".");
    return text;
}

std::optional<Action> type_range(Edit& e, u16 c)
{
    const bool begun = is_range(e.f->value), is_sign = c < 128 && RANGE_SIGNS.find(char(c)) != RANGE_SIGNS.npos;
    if (!e.is(PA_NUMBER | PA_DATE) || !e.is_prompt_line() || e.is_high(PAH_TIME)) return {};
    if (!begun && ((!is_sign && (c != ' ' || !e.length())) || !is_empty_screen(e.pws))) return {};

    std::string text = begun ? std::string(ctext(e.f->value).line()) : as_written(e);
    size_t at = begun ? std::min<size_t>(text.size(), std::max<size_t>(e.f->cursor, 1) - 1) : text.size();
    if (c < 128 && strchr(" TtOo", c)) {  // the word comes whole, also for who types its letters
        if (at >= RANGE_WORD.size() && text.substr(0, at).ends_with(RANGE_WORD)) {
            if (c == 'T' || c == 't') note_unit(e);  // 12 T are tons
            if (c == 'O' || c == 'o') forget_refused();
            return CHANGED;
        }
        if (c != ' ') return REFUSED;
        text = with(text, at, RANGE_WORD);
        at += RANGE_WORD.size();
    } else if (is_sign || (c < 128 && strchr("0123456789./-", c))) {
        text = with(text, at++, std::string(1, char(c)));
    } else {
        return REFUSED;
    }
    cpn(text.c_str(), e.f->value, KEYENTRY_TEXT);
    prepare_field(e.f, e.pws);
    put_cursor(e, int(at) + 1);
    return CHANGED;
}

// The other way round: what is no range any more is kept as digits.
static void keep(Edit& e, std::string text, size_t at)
{
    const size_t decimals = e.is(PA_NUMBER) && !is_range(text.c_str()) ? size_t(decimals_of(e.f)) : 0;
    const size_t point = std::min(text.find('.'), text.size());
    if (decimals && !text.empty() && (point < text.size() || fills_decimals(e.pws))) {
        text.erase(point, 1);
        text.resize(point + decimals, '0');
        at = e.f->state & ED_DECIMALS ? text.size() : point;
    }
    cpn(text.c_str(), e.f->value, KEYENTRY_TEXT);
    prepare_field(e.f, e.pws);
    put_cursor(e, int(at) + 1);
}

// A blank behind an amount, and no other one: he has typed the amount.
void end_half_range(Edit& e)
{
    std::string text(ctext(e.f->value).line());
    if (!e.is(PA_NUMBER | PA_DATE) || !text.ends_with(RANGE_WORD)) return;
    text.resize(text.size() - RANGE_WORD.size());
    keep(e, text, text.size());
}

// The word goes as it came: whole.
bool delete_from_range(Edit& e, int column)
{
    std::string text(ctext(e.f->value).line());
    size_t from = size_t(column) - 1, count = 1;
    if (!e.is(PA_NUMBER | PA_DATE) || !is_range(text.c_str()) || column < 1 || from >= text.size()) return false;
    for (size_t at = 0; (at = text.find(RANGE_WORD, at)) != text.npos; at += RANGE_WORD.size())
        if (from >= at && from < at + RANGE_WORD.size()) from = at, count = RANGE_WORD.size();
    text.erase(from, count);
    keep(e, text, from);
    return true;
}
