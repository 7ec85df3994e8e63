// Hours of people and machines: when work began and ended, what it comes to, and how much was done in an hour.
#include "conditioning.h"

namespace conditioning
{

using namespace document;

constexpr int day_of_minutes = 24 * 60;
constexpr u16 midnight = day_of_minutes;  // no minutes at all are no time

static i64 hours_of(int minutes) { return share(minutes, 100, 60); }  // two decimals

// "0130" is an hour and a half.
static int minutes_in(const std::string& text)
{
    if (text.size() < 2) return 0;
    const auto number = [&](size_t from, size_t length) { return std::atoi(text.substr(from, length).c_str()); };
    const size_t minutes = text.size() - 2, hours = minutes >= 2 ? minutes - 2 : 0;
    return number(hours, minutes - hours) * 60 + number(minutes, 2);
}

// "Foreman/12.50": who works, and what an hour costs.
void Process::part_labels() const
{
    for (u16 line = 1; on_screen(p_.p_TL) && on_screen(p_.p_CS2) && line <= fdlin(nullptr, p_.p_TL); ++line) {
        const std::string text = text_in(nullptr, p_.p_TL, line);
        const size_t slash = text.find('/');
        if (text.empty()) return;
        if (slash == text.npos) continue;
        const size_t end = text.find_last_not_of(' ', slash ? slash - 1 : 0),
                     rate = std::min(text.find_first_not_of(' ', slash + 1), text.size());
        set_line(p_.p_TL, line, text.substr(0, slash ? end + 1 : 0).c_str());
        set_line(p_.p_CS2, line, rshift(text.substr(rate).c_str(), 2));
    }
}

// A text that is not there is no time; midnight is one.
void Process::show_hours() const
{
    i64 total = 0;
    for (u16 line = 1; on_screen(p_.p_STM) && line <= std::max(fdlin(nullptr, p_.p_STM), fdlin(nullptr, p_.p_ETM));
         ++line) {
        const uchar *const start = text_of(p_.p_STM, line), *const end = text_of(p_.p_ETM, line);
        std::string shown;
        if (!is_blank(start) && !is_blank(end)) {
            const uchar* const off = text_of(p_.p_DN, line);
            int minutes = tmtos(end) - tmtos(start) - (is_blank(off) ? 0 : tmtos(off));
            if (minutes < 0) minutes += day_of_minutes;  // past midnight
            total += hours_of(minutes);
            shown = std::to_string(hours_of(minutes));
        }
        if (on_screen(p_.p_ELT)) set_line(p_.p_ELT, line, shown.c_str());
    }
    if (on_screen(p_.p_TTW)) set(p_.p_TTW, total ? std::to_string(total).c_str() : "");
    int minutes = 0;
    for (u16 line = 1; on_screen(p_.p_LH) && line <= fdlin(nullptr, p_.p_LH); ++line)
        minutes += minutes_in(text_in(nullptr, p_.p_LH, line));
    if (on_screen(p_.p_TMH)) set(p_.p_TMH, minutes ? std::to_string(hours_of(minutes)).c_str() : "");
    show_speed();
}

// How much came out in an hour.
void Process::show_speed() const
{
    const i64 hours = on_screen(p_.p_TTW) ? s8btd(text_of(p_.p_TTW)) : 0, made = number_at(out.quantity, 1);
    if (on_screen(p_.p_PM) && hours && made) set(p_.p_PM, std::to_string(made / hours / 100).c_str());
}

void Process::enter_time()
{
    if (pws->G_action == EXIT_DELETE_LINE || is_looked_for(*this) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column != p_.p_LH) {
        const u16 key = pws->G_lastkey;
        const bool is_break = column == p_.p_DN;  // 30: half an hour, at no time of the day
        std::string typed(ctext(pws->G_kout).line());
        if (pws->G_action == EXIT_CHAR && (key == '+' || key == '-') && !is_break) {
            typed = reinterpret_cast<const char*>(ucl(string_time()));  // "10:42AM"
            std::erase(typed, ':');
            if (!typed.empty()) typed.pop_back();
            for (char& c : typed) c = char(std::tolower(uchar(c)));
        } else if (!typed.empty() && std::isdigit(uchar(typed.back()))) {
            typed.insert(0, typed.size() < 4 ? 4 - typed.size() : 0, '0');
            const bool is_said = key == 'a' || key == 'A' || key == 'p' || key == 'P';
            if (!is_break)
                typed += is_said ? char(std::tolower(int(key))) : std::atoi(typed.c_str()) < 1200 ? 'a' : 'p';
        }
        if (!typed.empty()) {
            const u16 minutes = tmtos(typed.c_str());
            set_line(column, line, is_break ? ctext(typed.c_str()) : ctext(stotm(minutes ? minutes : midnight)));
        }
        if (on_screen(p_.p_WH1) && line > 1 && is_blank(text_of(p_.p_WH1, line)))
            set_line(p_.p_WH1, line, text_in(nullptr, p_.p_WH1, u16(line - 1)).c_str());
        if (pws->G_action == EXIT_CHAR) pws->G_action = EXIT_ENTER;
    }
    show_hours();
}

}  // namespace conditioning
