// The printers of this machine: queues of the printing system, and the layer's own.
#pragma once
#include "draw.h"

namespace pf
{

struct Destination {
    enum Form { queue, pdf, folder } form;
    std::string name, target;  // a queue's own name; a PDF printer's ini file; a folder
    std::string output = {};   // the file that a PDF printer was told when the document began
};
std::vector<Destination> destinations();
std::string default_destination();                             // "" = no printer at all
bool find_destination(TEXT name, Destination& found);          // letter case ignored; sets the error
std::vector<std::string> bins_of(const Destination& printer);  // paper sources; the first is the automatic choice
constexpr i32 automatic_bin = 7, first_bin = 256;

struct Printer : Object {
    static constexpr Kind kind = Kind::printer;
    Destination to;
    std::string raw;  // bytes for the device, since the document began
    bool open = false;
};

// A printer's context, from page to page.
struct Document : Page {
    ~Document() override;
    Destination to;
    DEVMODEA settings;
    std::string title, file;  // the pages so far
    cairo_surface_t* pdf = nullptr;
    FILE* out = nullptr;  // writes it
    SIZE sheet = {};      // hundredths of a millimetre, as the page is looked at
};

DEVMODEA usual_settings();
void fit_settings(const Destination& printer, DEVMODEA& settings);  // what the printer lacks becomes the nearest it has

// Hands a finished file over; 0 = the printer has taken it, else the error.
u32 deliver(const Destination& to, const std::string& file, const std::string& title, const DEVMODEA& settings);
u32 deliver_raw(const Destination& to, const std::string& file);
std::string pdf_output(const std::string& ini);
u32 print_to_pdf(const Destination& to, const std::string& file, const std::string& title);
u32 send_by_mail(const std::string& ini, const std::string& file, const std::string& name);  // 0 = sent, else the error

}  // namespace pf
