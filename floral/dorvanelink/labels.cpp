/*
 * Fixed answers for label work: reading always waits, import and fax starts return false, printing
 * does nothing.
 */
#include "entries.h"
#include "readers.h"

namespace partners
{

Reading read_label_job(u16, const Arrived&) { return Reading::waits; }
bool import_label(u16, std::string_view) { return false; }
bool start_fax_job(u16, std::string_view) { return false; }

void make_label_printjob() {}

}  // namespace partners
