// Entry functions of the module's screens and of those it works with. Each file of the module holds its own.
#pragma once

namespace partners
{

// orders_in.cpp: a purchase order of the broker becomes a sales order
void make_nursery_so();

// nursery_orders.cpp: a sales order becomes purchase orders to the nurseries
void nursery_po_setup();
void make_nursery_po();
void ini_popup_1();
void accept_popup_1();
void partial_popup_1();
void quit_popup_1();

// conversion.cpp, popups.cpp: a sales order becomes an invoice, papers and labels
void nursery_so_to_si_setup();
void ini_popup_2();
void popup_2_dots();
void accept_popup_2();
void quit_popup_2();
void ini_popup_3();
void accept_popup_3();
void ini_popup_4();
void accept_popup_4();

// payments.cpp
void pay_on_receipt();

// freight.cpp
void put_id_on_po();
void po_qty_cols();
void pi_qty_cols();
void pi_order();
void make_freight_pi();
void calc_freight();
void order_freight();

// confirmations.cpp
void ship_con_setup();
void ship_con_file();
void ship_con_quit();

// label_jobs.cpp
void make_label_printjob();

// list.cpp: what waits, was sent, was put aside
void partners_setup();
void partners_look();  // while its user waits
void partners_open();
void partners_again();

// mail.cpp
void nursery_email_side();

void popup_work();  // run.cpp

}  // namespace partners
