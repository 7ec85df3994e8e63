// Requests that another station could answer. Every station reads the company's files itself.
#include "exports.h"

u16 client_server_interface(void*) { return 0; }

static const krt_export table[] = {SERVICE(1, client_server_interface)};
EXPORTS("pipe", 144, 144, table)
