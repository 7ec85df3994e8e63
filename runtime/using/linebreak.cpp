// Cuts long texts into lines that fit.
#include "text.h"
#include "guards.h"
#include "keyentry.h"

// A line ends before a carriage return or a byte of 254 or 255. A line feed alone does not end it.
static std::string_view first_line(std::string_view text)
{
    size_t end = 0;
    while (end < text.size() && uchar(text[end]) != 13 && uchar(text[end]) < 254) ++end;
    return text.substr(0, end);
}

// Places where a text may be cut: not inside markup.
static std::vector<size_t> cuts(std::string_view line)
{
    // Each place is the offset just behind a character or a closed {{...}}, so "{{c=red}}ab" gives
    // 9, 10 and 11. An opening {{ without its end counts as ordinary characters.
    std::vector<size_t> places;
    for (size_t i = 0; i < line.size();) {
        size_t end = line.substr(i, 2) == "{{" ? line.find("}}", i) : line.npos;
        i = end == line.npos ? i + 1 : end + 2;
        places.push_back(i);
    }
    return places;
}

template <class Fits>
static uchar* break_line(ctext source, int width, uchar* part, uchar* rest, Fits fits)
{
    // Works on a copy, because callers may pass the same buffer as source and rest, as the test
    // does.
    std::string text(source.whole());
    std::string_view line = first_line(text);
    size_t size = line.size(), next = size;
    // A carriage return with its line feed is one break. Two marks in a row leave an empty line
    // between them.
    if (next < text.size()) next += text.compare(next, 2, "\r\n") == 0 ? 2 : 1;

    // A limit in bytes, whatever fits() says; markup counts towards it.
    size_t room = size_t(std::max(width, 1)) * 2;
    if (size > room || !fits(line)) {
        size_t longest = 0, blank = 0;
        for (size_t cut : cuts(line)) {
            if (cut > room || !fits(line.substr(0, cut))) {
                // The blank that no longer fits is still a good place to cut: "quickest way" at
                // width 8 gives "quickest".
                if (line[cut - 1] == ' ') blank = cut - 1;
                break;
            }
            longest = cut;
            if (line[cut - 1] == ' ') blank = cut - 1;
        }
        // Not even the first piece fits. Something must be taken all the same, or a caller's loop
        // would not advance.
        if (!longest) longest = std::min(room, cuts(line)[0]);
        size = next = blank ? blank : longest;
    }
    while (next < text.size() && text[next] == ' ') ++next;

    std::string first(line.substr(0, size));
    // Callers go on until nothing comes; an empty line in the middle is not the end.
    if (first.empty() && next < text.size()) first = " ";
    cpc(text.c_str() + next, rest, int(text.size() - next));
    return cpc(first.c_str(), part, int(first.size()));
}

uchar* linebreakxc(int, ctext source, int width, uchar* part, uchar* rest)
{
    return break_line(source, width, part, rest, [&](std::string_view line) {
        int shown = 0;
        for (size_t i = 0; i < line.size();) {
            size_t end = line.substr(i, 2) == "{{" ? line.find("}}", i) : line.npos;
            if (end == line.npos) ++shown;
            i = end == line.npos ? i + 1 : end + 2;
        }
        return shown <= width;
    });
}

uchar* linebreakx(int device, ctext source, int width, uchar* part, uchar* rest)
{
    return break_line(source, width, part, rest, [&](std::string_view line) {
        return measure_text(device, std::string(line).c_str(), "", 0, 0, 0) <= width;
    });
}
