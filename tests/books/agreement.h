// The parts of an audit that need no memory of what stood there before. Each answers what does not agree.
#pragma once
#include "audit.h"
#include "stock.h"
#include "rec/cd.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gj.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/tj.h"

enum class Edition : u8 { general, seed, hay, brokerage };
Edition edition();  // some keep goods or invoices in another way

bool is_void(MMD* document);
// Lines of live checks and receipts that settle the document they name; cents signed as its own total.
void each_payment(const std::function<void(DMA payer, MMD* invoice, i64 cents)>& use);
bool settles(MMD* invoice, DMA account);  // a line of a payment that names the invoice and posts there
// What was put by for an invoice that is another's since: its receipt keeps the link, and pays nothing of it.
bool was_left_behind(DMA payer, MMD* invoice, DMA account);
std::string called(MMD* record);  // "check 1001"

using Links = std::map<DMA, std::multiset<DMA>>;  // by the record that has the list
void take_links(Links& links, DMA document, MMD* record, u16 relation);
// Others may be listed, too: a line without money still names its invoice.
std::string list_fault(int file, u16 relation, Links wanted, bool keeps_deleted = false, Links others = {});

std::string journal_fault();                    // documents, their entries, and the balances that follow
std::string order_lists_fault();                // in which items and jobs name documents
std::string payment_lists_fault();              // in which invoices name what paid and corrected them
std::string orders_fault(const Drawn& before);  // what came and went of them
std::string doubles_fault();                    // numbers that stand twice
