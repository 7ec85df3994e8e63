// Photos of a record: the first one on its main page, and a page with one enlarged and the others beside it. A program
// with photos says where they stand and lets its exports run the steps: Shared::photos<&Photos::show>.
#pragma once
#include "kept.h"

#pragma GCC visibility push(default)
namespace document
{

struct PhotoPlaces {
    u16 page;                    // with the enlarged one
    u16 paths;                   // prompt with the names of the files, line by line
    u16 first, large, beside;    // prompts of pictures; further small ones stand behind "beside"
    u16 first_beside, most;      // the photo that stands there, and how many of all have a place
    u16 printer;                 // prompt that names it on that page
    const char *form, *menu;     // what the hot-print key prints there, and what it opens elsewhere
    const char* icon = nullptr;  // of a PDF, which is read with its own program; null: there are only pictures
    bool in_folder = false;      // files are chosen there, and named without it
};

struct photo_static {
    u16 shown;                // pictures on the screen: the first photo, and the small ones on the photo page
    u16 page, prompt;         // to return to from the photo page; 0 = it isn't open
    u16 enlarged;             // line of the one that is
    i16 printer_width;        // of its place before the photo page was opened
    uchar in_its_place[100];  // what stood there
};

class Photos
{
public:
    Photos(Kept& m, photo_static& state, const PhotoPlaces& places) : m_(m), state_(state), p_(places) {}

    void forget();       // another record is coming
    void show_record();  // as soon as its paths stand on the screen
    void show();
    void enlarge();  // the one that the argument names: "X4"
    void leave();
    void enter();
    void print();
    void choose_printer();                            // elsewhere the same key sets a search key
    bool place(const std::string& file, u16 prompt);  // false: it can't be shown

private:
    std::string path(u16 line) const;
    bool place(u16 line, u16 prompt) { return place(path(line), prompt); }
    void open_page();
    void empty_small_ones();
    void name_printer();

    Kept& m_;
    photo_static& state_;
    const PhotoPlaces p_;
};

// What a form of photos prints, as wide as it says; a tall picture is made to fit the sheet. The buffers answer width
// and height.
uchar* print_photo(const std::string& name, uchar* out, uchar* size, uchar* work);

}  // namespace document
#pragma GCC visibility pop
