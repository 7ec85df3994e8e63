// Letters to partners: a document is printed as text, which becomes the letter, and by the PDF printer, which sends it.
#pragma once
#include "text.h"

namespace partners
{

struct mail_block {  // a letter that was received
    char sender[64], recipient[64], blind_copies[512], subject[128], body[2080];
    u32 attachments;
    char attachment[6][200];
};
static_assert(sizeof(mail_block) == 4052);
mail_block* received_mail();  // for nursery_email_side

enum : u16 { MAIL_SALES_ORDER = 1, MAIL_PURCHASE_ORDER = 3 };
void email_document(ctext recipient, ctext blind_copies, ctext number, u16 mode, u16 as_pdf);
void mail_again(const std::string& order);  // to its customer

}  // namespace partners
