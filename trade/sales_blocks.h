// The blocks of the programs that sell, since the lines of some clients are entered by functions of their own.
#pragma once
#include "priced_lines.h"

// ---- Invoices

namespace bloominvoice
{

struct Prompts : trade::sales_pmt {  // p_ND: how many are shipped now; p_XP: what they come to
    u16 p_POUND;                     // the customer's address
    u16 p_PERCENT;                   // the page
    u16 p_OO, p_SV, p_PO, p_TR, p_SO, p_SM, p_ST, p_TO, p_OD, p_SD, p_DD, p_RE, p_OB, p_FO, p_T1;
    u16 p_TN, p_TT, p_TC, p_TA, p_CC, p_CA, p_GT, p_PD, p_XR, p_CU, p_CT, p_CR, p_SID;
    u16 p_FP;                                                           // column of the lines
    u16 p_TK, p_SK;                                                     // the same: ticket and stack of hay
    u16 p_SF, p_XD, p_S2;                                               // the same: who has shipped it
    u16 p_TE, p_CH, p_AN, p_BY, p_BN, p_CS;                             // how it is paid at the counter
    u16 p_SU, p_CD, p_DI, p_UD, p_DP, p_OP, p_DN;                       // of the counter's screen
    u16 p_CCT, p_CCN, p_CN, p_EX, p_CV, p_ZC, p_AD, p_CTR, p_XC, p_CB;  // of a card
};

}  // namespace bloominvoice

struct invoicedesk_static : document::posted_static {
    bloominvoice::Prompts pmt;
    trade::SalesTerms terms;
    GL receivable, receivable2, cash, card, tax, layaway;  // the company's
    term_struct payment;                                   // terms, as typed
    uchar owed_on[101];                                    // those of what is not paid at once; empty: his usual ones
    i64 credit_limit, balance;                             // of the customer; 0 = no limit
    i64 paid;                                              // by receipts, or as the clerk has typed it
    DMA place;                                             // from which he is usually served
    DMA allowed;                                           // he is on hold, and may buy this time
    u16 paid_typed;                                        // the clerk says how much was paid
    u16 number_typed;                                      // the number no longer follows the counter
    u16 cash_only;                                         // CASH_
    u16 po_required, credit_warned, limit_salesman, pos_mode;
    u16 has_started;        // and nothing was told yet of payments that stand in no invoice
    u16 was_sold;           // this screen has filed it
    i64 change;             // that he gets back then
    u16 scanning;           // the next item comes from the scanner
    u16 declined;           // the last card was
    u16 sells_seed;         // varieties and lots, where others have items
    u64 order_as_taken;     // 0 = none was taken over
    DMA lines_of;           // the order that has brought the lines
    uchar card_number[40];  // until the processor is asked
    uchar charge[20];       // name of the payment that this invoice files
};

// ---- Sales orders

namespace bloomorders
{

struct Prompts : trade::sales_pmt {
    u16 p_POUND;    // the customer's address
    u16 p_PERCENT;  // the page
    u16 p_OO, p_PO, p_SM, p_ST, p_BR, p_SV, p_TR, p_FR, p_NC, p_SD, p_CD, p_LI, p_TA, p_QT, p_SU, p_SX, p_GT;
    u16 p_MA, p_SF, p_XD, p_S2;  // columns: where the goods of a line come from
    u16 p_JBR;                   // column, hidden: what the line bills that was charged to a job
};

}  // namespace bloomorders

struct orderdesk_static : document::kept_static {
    bloomorders::Prompts pmt;
    trade::SalesTerms terms;
    GL receivable;              // of orders whose customer has no account of his own
    i64 credit_limit, balance;  // 0 = no limit
    DMA place;                  // from which he is usually served
    u16 limit_salesman;         // the user sees the orders of his own salesmen only
    u16 po_required, credit_warned, box_pricing;
    u16 written;         // now, and not only looked at: it goes to the printer
    u64 quote_as_taken;  // 0 = none was taken over
    u16 sells_seed;      // varieties and lots, where others have items
};

// ---- Quotes

namespace quote
{

struct Prompts : trade::sales_pmt {
    u16 p_POUND;    // the customer's address
    u16 p_PERCENT;  // the page
    u16 p_OO, p_PO, p_SM, p_ST, p_EX, p_NC, p_TR, p_SV, p_SO, p_GT, p_TT, p_TP, p_TA;
    u16 p_PP;  // column of the profit
};

}  // namespace quote

struct quote_static : document::kept_static {
    quote::Prompts pmt;
    trade::SalesTerms terms;
    GL receivable;       // account of the total
    u16 limit_salesman;  // the user sees the quotes of his own salesmen only
};
