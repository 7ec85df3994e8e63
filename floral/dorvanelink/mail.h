// Letters to partners: a document is printed as text, which becomes the letter, and by the PDF printer, which sends it.
#pragma once
#include "text.h"

namespace partners
{

enum : u16 { MAIL_SALES_ORDER = 1, MAIL_PURCHASE_ORDER = 3 };
void email_document(ctext recipient, ctext blind_copies, ctext number, u16 mode, u16 as_pdf);

}  // namespace partners
