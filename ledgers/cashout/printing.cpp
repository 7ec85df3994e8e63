// Checks that are printed as soon as they are filed, on the form that the print key uses too.
#include "cashout.h"
#include "printing.h"

using namespace document;

namespace cashout
{

void Check::after_filing()
{
    uchar wanted[100];
    if (block.savscreen || !srhc(get_pref(nullptr, -1, "PIM", wanted), '1') || print_form("iat116")) return;
    message(MSGF_NOTE | MSGF_LOG, "The check is filed, but was not printed.");
}

}  // namespace cashout
