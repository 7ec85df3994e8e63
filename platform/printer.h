// The printers of this machine: queues of the printing system, and the layer's own.
#pragma once
#include "handles.h"

namespace pf
{

struct Destination {
    enum Form { queue, pdf, folder } form;
    std::string name, target;  // a PDF printer's ini file; a folder
};
std::vector<Destination> destinations();
std::string default_destination();  // a name; "" = no printer at all

struct Printer : Object {
    static constexpr Kind kind = Kind::printer;
    Destination to;
};

}  // namespace pf
