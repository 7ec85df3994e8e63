// Functions that printed forms call: what stands on a document, and who it is for.
#include "exports.h"
#include "paper.h"

// Lists the functions that printed forms may call, pairing a written number with a function in
// each row. The numbers do not follow from the position: 43 is followed by 51, so a row can't be
// counted to find its number. Some functions depend on calls made before them. goods_of,
// goods_to_pack and charged_to load a document or a job into memory of the thread and return how
// many lines it has; goods_text, goods_words, goods_cents, ship_line, tender_text, charge_text and
// charge_cents then read from what was loaded last. Others, such as party_name or job_cents, take
// an address and stand alone.
static const krt_export table[] = {
    SERVICE(1, letterhead),       SERVICE(2, party_name),       SERVICE(3, address_line),  SERVICE(4, document_name),
    SERVICE(5, is_void),          SERVICE(6, lines_of),         SERVICE(7, line_text),     SERVICE(8, line_day),
    SERVICE(9, line_cents),       SERVICE(10, in_words),        SERVICE(11, open_on),      SERVICE(12, due_on),
    SERVICE(13, balance_on),      SERVICE(14, printed),         SERVICE(15, asked),        SERVICE(16, asked_text),
    SERVICE(17, is_asked_for),    SERVICE(18, money),           SERVICE(19, day_text),     SERVICE(20, owed_documents),
    SERVICE(21, owed_text),       SERVICE(22, owed_day),        SERVICE(23, owed_cents),   SERVICE(24, owed_since),
    SERVICE(25, name_line),       SERVICE(26, is_listed),       SERVICE(27, goods_of),     SERVICE(28, goods_text),
    SERVICE(29, goods_words),     SERVICE(30, goods_cents),     SERVICE(31, ship_line),    SERVICE(32, may_see),
    SERVICE(33, document_word),   SERVICE(34, goods_to_pack),   SERVICE(35, charged_to),   SERVICE(36, charge_kind),
    SERVICE(37, charge_text),     SERVICE(38, charge_cents),    SERVICE(39, bill_line),    SERVICE(40, label_line),
    SERVICE(41, tender_text),     SERVICE(42, tender_cents),    SERVICE(43, till_printer), SERVICE(51, worked_by),
    SERVICE(52, worked_text),     SERVICE(53, worked_hours),    SERVICE(54, hours_word),   SERVICE(55, hours_of_kind),
    SERVICE(56, owed_on),         SERVICE(57, document_number), SERVICE(58, list_price),   SERVICE(59, document_cents),
    SERVICE(60, limits_sales),    SERVICE(61, numbers_from),    SERVICE(62, sender_line),  SERVICE(63, shown),
    SERVICE(64, is_single_label), SERVICE(65, entry_document),  SERVICE(66, open_entry),   SERVICE(67, line_total),
    SERVICE(68, owed_entry),      SERVICE(69, entry_due),       SERVICE(70, stock_cents),  SERVICE(71, owed_part),
    SERVICE(72, owed_party),      SERVICE(73, job_cents),       SERVICE(74, posted_cents), SERVICE(75, stock_on_hand),
    SERVICE(76, open_cents),      SERVICE(77, line_words),      SERVICE(78, posted_party), SERVICE(79, counted),
    SERVICE(80, given_first),     SERVICE(81, postal_code),     SERVICE(82, joined),       SERVICE(83, without_goods),
};
// The table goes out whole under one name, so a new function for forms needs a row above.
EXPORTS("paper", 173, 0, table)
