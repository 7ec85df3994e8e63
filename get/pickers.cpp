// Choosing a font, and the styles a report is offered in.
#include "lookup.h"
#include "plain_text.h"
#include "rec/screen.h"

namespace
{

struct Family {
    std::string face, style;
    bool truetype;
};
// Travels through EnumFontFamiliesA as a number and is turned back into a reference in
// take_family. pattern is borrowed from getfont's buffer, which lives until the enumeration is
// over.
struct Families {
    const uchar* pattern;
    std::vector<Family> found;
};

i32 take_family(const ENUMLOGFONTA* font, const TEXTMETRICA*, u32 kind, i64 own)
{
    Families& families = *reinterpret_cast<Families*>(own);
    uchar face[40];
    // Compared in capitals, as the pattern is, while the list keeps the name as the system spells
    // it.
    ucl(cpn(reinterpret_cast<const uchar*>(font->elfLogFont.lfFaceName), face, 39));
    if (cmpbz(families.pattern, face) == 0)
        families.found.push_back({reinterpret_cast<const char*>(font->elfLogFont.lfFaceName),
                                  std::string(reinterpret_cast<const char*>(font->elfStyle)).substr(0, 15),
                                  (kind & 4) != 0});
    // Windows goes on to the next font as long as the callback returns nonzero.
    return 1;
}

}  // namespace

void getfont(void)
{
    PWS* pws = krt_pws();
    if (pws->G_action == EXIT_KEY || (!pws->G_kout[0] && !pws->G_lastkey)) return;
    const bool printer = pws->G_arg[0] == '1' && pws->G_printerDC;
    // If the user hasn't edited the field, the font already in it is dropped and the pattern
    // becomes "*", which lists the whole choice.
    if (!(pws->l_flag & ED_TOUCHED)) pws->G_kout[0] = 0;
    // A Windows face name has at most 31 characters; the star and the closing zero fit behind
    // them.
    uchar pattern[34];
    ucl(cpn(pws->G_kout, pattern, 31));
    if (!ends_in_star(pattern)) cpcat(32, pattern, "*", nullptr);
    Families families{pattern, {}};
    EnumFontFamiliesA(printer ? pws->G_printerDC : pws->screenDC, nullptr, take_family,
                      reinterpret_cast<i64>(&families));
    std::stable_sort(families.found.begin(), families.found.end(),
                     [](const Family& a, const Family& b) { return cmpbn(a.face.c_str(), b.face.c_str()) < 0; });
    // A screen in bars could not even be read to choose another one.
    if (!printer) std::erase_if(families.found, [](const Family& f) { return f.face.starts_with("BARS "); });
    LookupList list(pws, {{"Font Name", COL_TEXT, 120}, {"Style", COL_TEXT, 120}});
    // Rows are numbered from 1 because 0 means no choice. Sorting and erasing must be finished by
    // now, since chosen - 1 is used as an index into the same vector.
    DMA place = 0;
    for (const Family& family : families.found)
        list.add(++place,
                 {family.face.c_str(),
                  (family.truetype ? "{{b=truetype(1)}} " + family.style : "{{b=device(1)}} Regular").c_str()});
    const DMA chosen = list.choice();
    if (chosen) fdputf(nullptr, pws->G_prompt, pws->G_fldlin, families.found[chosen - 1].face.c_str());
    // Leaving the list without a font is treated as a bad entry.
    close_entry(pws, !chosen);
}

// ---- Report styles

namespace
{

struct Style {
    std::string name, description, owner, allowed, refused;
};

// "KEY=...@|value|"
std::string value_behind(const std::string& line)
{
    // From "KEY=...@|Wide paper|" the part behind the @ is taken, one bar is removed at either
    // end, and "Wide paper" is left. A line without @ gives an empty value.
    const size_t at = line.find('@');
    std::string value = at == std::string::npos ? "" : line.substr(at + 1);
    if (!value.empty() && value.front() == '|') value.erase(0, 1);
    if (!value.empty() && value.back() == '|') value.pop_back();
    return trimmed(value);
}

std::string plain(const std::string& text)
{
    std::string copy = text;
    ucl(rmvwhite(reinterpret_cast<uchar*>(copy.data())));
    // rmvwhite shortens the text in place without changing the string's size. Returning c_str()
    // cuts the copy at the new end, which the comparisons rely on.
    return copy.c_str();
}

void take_key(Style& style, const std::string& line)
{
    const struct {
        const char* key;
        std::string Style::*member;
    } keys[] = {{"FORM_DESCRIPTION_RW=", &Style::description},
                {"FORM_OWNER_RW=", &Style::owner},
                {"WHO_CAN_RW=", &Style::allowed},
                {"WHO_CANT_RW=", &Style::refused}};
    const std::string start = plain(line);
    // The first value that isn't empty wins; a repeated key in the same section changes nothing.
    for (const auto& row : keys)
        if (start.compare(0, std::strlen(row.key), row.key) == 0 && (style.*row.member).empty())
            style.*row.member = value_behind(line);
}

// Collects the sections headed with the report's name, a slash and a style name. The name is
// compared in capitals without white space, so report has to be passed in that form.
std::vector<Style> read_styles(SEQ* file, const std::string& report)
{
    std::vector<Style> styles;
    bool inside = false;
    uchar line[4096];
    while (sreadl(file, line, sizeof line - 1) >= 0) {
        std::string text = reinterpret_cast<char*>(line);
        if (text[0] != '[') {
            // inside is true only after a style was pushed, so back() has an element.
            if (inside) take_key(styles.back(), text);
            continue;
        }
        text = text.substr(0, text.find(';'));
        const size_t slash = text.find('/');
        // From the 200th style on, further headings turn inside off, so their keys can't end up in
        // the last style kept.
        inside = slash != std::string::npos && plain(text.substr(0, slash)) == report && styles.size() < 200;
        if (!inside) continue;
        Style style;
        style.name = trimmed(text.substr(slash + 1, text.find(']') - slash - 1));
        // A heading with nothing behind its slash is no style, and its lines are skipped.
        inside = !style.name.empty();
        if (inside) styles.push_back(style);
    }
    return styles;
}

bool names_user(const std::string& list, const uchar* user)
{
    uchar users[1001];
    // Works on a copy, since groups are resolved into users within the buffer and slashes become
    // the commas that CheckFlagString is given.
    ucl(cpn(list.c_str(), users, 1000));
    ResolveUserGroup(users, 1000);
    return CheckFlagString(replace(users, '/', ','), user);
}

// An empty list restricts nobody. A user named in both lists is refused.
bool may_use(const Style& style, const uchar* user)
{
    if (!style.allowed.empty() && !names_user(style.allowed, user)) return false;
    return style.refused.empty() || !names_user(style.refused, user);
}

}  // namespace

// Offers the report's permitted styles in a screen field, sorted by name. Returns -1 if the style
// file can't be opened, which leaves the field as it was, and 0 otherwise, even with no style to
// offer.
i16 FillStyleBox(ctext report, ushort style_prompt)
{
    PWS* pws = krt_pws();
    uchar user[100] = {}, path[1024] = {};
    globalbase_vars(37, user);
    globalbase_vars(23, path);
    ucl(user);
    std::string file_name = reinterpret_cast<char*>(path);
    const size_t folder = file_name.find_last_of("\\/:");
    // The search for the point starts at the last folder mark, so "C:\V1.2\REPORTS" becomes
    // "C:\V1.2\REPORTS.INI" and the folder's own point is left alone.
    const size_t point = file_name.find('.', folder == std::string::npos ? 0 : folder);
    file_name = file_name.substr(0, point) + ".INI";
    pws->G_10control |= GC10_STYLE_FILE;
    SEQ* file = sopenr(file_name.c_str());
    if (!file) return -1;
    std::vector<Style> styles = read_styles(file, std::string(report.line()));
    sclose(file);
    std::vector<std::string> lines;
    for (const Style& style : styles) {
        if (!may_use(style, user)) continue;
        std::string line = style.name;
        if (!style.description.empty())
            line += "; - " + style.description + (style.owner.empty() ? "" : " [" + style.owner + "]");
        lines.push_back(line);
    }
    std::stable_sort(lines.begin(), lines.end(),
                     [](const std::string& a, const std::string& b) { return cmpb(a.c_str(), b.c_str()) < 0; });
    std::string choices;
    for (const std::string& line : lines)
        if (choices.size() + line.size() < 3999) choices += (choices.empty() ? "" : "\xFE") + line;
    fdput(pws->screenMMD, rec::screen::preset, style_prompt, choices.c_str());
    prompt_c* record = style_prompt && style_prompt <= 512 ? pws->pmtrec[style_prompt] : nullptr;
    // The field becomes a list box just when there is something to choose; a prompt that already
    // has either bit is left unchanged.
    if (record && !lines.empty() && !(record->action & (PA_LISTBOX | PA_OPENS_LIST)))
        record->action |= PA_LISTBOX | PA_OPENS_LIST;
    return 0;
}
