// Sizes of paper: by their names in the form's list, and as the numbers that drivers know them by.
#include "printers.h"

namespace
{

struct Known {
    const char* name;  // of a text in braces, "?" = any character
    Paper paper;
    i32 code;
};

// The first row that matches counts.
constexpr Known known[] = {
    {"{LET", {850, 1100}, 1},
    {"{LEG", {850, 1400}, 5},
    {"{T", {1100, 1700}, 3},
    {"{LED", {1700, 1100}, 4},
    {"{S", {550, 850}, 6},
    {"{EX", {750, 1050}, 7},
    {"{A3", {1169, 1654}, 8},
    {"{A4", {827, 1169}, 9},
    {"{A5", {583, 827}, 11},
    {"{B4", {984, 1394}, 12},
    {"{B5", {717, 1012}, 13},
    {"{FO", {850, 1300}, 14},
    {"{F???????L", {850, 1300}, 14},
    {"{F???????S", {850, 1200}, 40},
    {"{Q", {846, 1083}, 15},
    {"{1", {1000, 1400}, 16},
    {"{ENV #9", {388, 888}, 19},
    {"{ENV #10", {413, 950}, 20},
    {"{ENV #11", {450, 1038}, 21},
    {"{ENV #12", {450, 1100}, 22},
    {"{ENV #14", {500, 1150}, 23},
    {"{ENV D", {433, 866}, 27},
    {"{ENV C5", {638, 902}, 28},
    {"{ENV C3", {1276, 1803}, 29},
    {"{ENV C4", {902, 1276}, 30},
    {"{ENV C65", {449, 902}, 32},
    {"{ENV C6", {449, 638}, 31},
    {"{ENV B4", {984, 1390}, 33},
    {"{ENV B5", {693, 984}, 34},
    {"{ENV B6", {693, 492}, 35},
    {"{ENV I", {433, 906}, 36},
    {"{ENV M", {388, 750}, 37},
    {"{ENV P", {363, 650}, 38},
    {"{C ", {1800, 2400}, 24},
    {"{CH", {850, 700}, custom_paper},
    {"{D", {2400, 3600}, 25},
    {"{E ", {3600, 4800}, 26},
    {"{G", {1350, 1100}, 39},
};

bool begins(const std::string& text, std::string_view name)
{
    if (text.size() < name.size()) return false;
    for (size_t i = 0; i < name.size(); ++i)
        if (name[i] != '?' && name[i] != text[i]) return false;
    return true;
}

}  // namespace

i32 code_of_paper(i32 width, i32 length)
{
    for (const Known& size : known)
        if (size.paper.width == width && size.paper.length == length) return size.code;
    return custom_paper;
}

Paper paper_named(const std::string& name)
{
    std::string text = name;
    for (char& c : text) c = char(std::toupper(uchar(c)));
    for (const Known& size : known)
        if (begins(text, size.name)) return size.paper;
    return {};
}

// The list puts the name of a size into the prompt of the width.
void papersize_listbox()
{
    constexpr u16 width = 26, length = 27;
    const Paper paper = paper_named(text_of(nullptr, width, 1));
    fdput(nullptr, width, 1, sltob(paper.width));
    fdput(nullptr, length, 1, sltob(paper.length));
    for (const u16 shown : {width, length}) prompt(PF_VALUE, shown);
}
