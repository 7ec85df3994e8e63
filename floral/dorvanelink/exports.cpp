// What dorvanelink offers to screens and other libraries: the link between a florist's broker and its nurseries.
#include "duties.h"
#include "entries.h"
#include "exports.h"
#include "labels.h"
#include "mail.h"
#include "partners.h"
#include "sending.h"

using namespace partners;

// Sends at once, tells a failure, and keeps nothing.
static void send_ftp(ctext local, ctext remote, ctext server, ctext user, ctext password)
{
    const pf_sending file{server, user, password, local, remote, nullptr};
    char why[200];
    if (!pf_send(&file, why, sizeof why))
        message(4, ("FTP: An error occurred while sending file\r" + std::string(why)).c_str());
}

static const krt_export table[] = {
    ENTRY(1, nursery_po_setup),   ENTRY(2, make_nursery_po),   ENTRY(3, make_nursery_so),
    ENTRY(4, nursery_email_side), ENTRY(5, nursery_idle_func), ENTRY(6, ini_popup_1),
    ENTRY(7, accept_popup_1),     ENTRY(8, partial_popup_1),   ENTRY(9, nursery_so_to_si_setup),
    ENTRY(10, quit_popup_1),      ENTRY(11, ini_popup_2),      ENTRY(12, popup_2_dots),
    ENTRY(13, accept_popup_2),    ENTRY(14, pay_on_receipt),   ENTRY(15, quit_popup_2),
    SERVICE(16, send_ftp),        ENTRY(17, ini_popup_3),      ENTRY(18, accept_popup_3),
    ENTRY(19, ini_popup_4),       ENTRY(20, accept_popup_4),   ENTRY(21, make_label_printjob),
    ENTRY(22, ship_con_setup),    ENTRY(23, ship_con_file),    ENTRY(24, ship_con_quit),
    SERVICE(25, email_document),  ENTRY(26, ini_dorvanelink),  ENTRY(27, put_id_on_po),
    ENTRY(28, po_qty_cols),       ENTRY(29, pi_qty_cols),      ENTRY(30, pi_order),
    ENTRY(31, make_freight_pi),   ENTRY(32, calc_freight),     ENTRY(33, partners_setup),
    ENTRY(34, partners_open),     ENTRY(35, partners_again),   ENTRY(36, popup_work),
    ENTRY(37, partners_look),     ENTRY(38, fill_labels),      SERVICE(39, count_labels),
    SERVICE(40, label_words),     SERVICE(41, recipe_title),   SERVICE(42, count_recipe),
    SERVICE(43, recipe_words),    SERVICE(44, received_mail),  ENTRY(45, order_freight),
};
EXPORTS("dorvanelink", 125, 125, table)
