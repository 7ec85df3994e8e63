// What becomes of a message that came in.
#pragma once
#include "../../document/desk.h"
#include "messages.h"

namespace partners
{

enum class Reading : u8 { done, waits, refused, of_others, not_printed };  // from the third on they are put aside

Reading read_items(u16 dbcur, const Arrived& message);
void take_prices(u16 dbcur, DMA record, const std::string& bytes);  // of its items, when its user says so
// Of an item that has kept its own prices, as the broker sent it last: not every order names its prices.
std::string offered_price(u16 dbcur, const std::string& item);
Reading read_customer(u16 dbcur, const Arrived& message);
// Both companies number their names from 1001. Where the broker's ID belongs to somebody else here, his is "DV1001".
std::string id_here(u16 dbcur, const std::string& sent);
Reading read_reply(u16 dbcur, const Arrived& message);
Reading read_confirmations(u16 dbcur, const Arrived& message);
Reading read_label_job(u16 dbcur, const Arrived& message);
// A purchase order: offered to the user, and kept as accepted with its bytes. The run that makes the sales order ends in
// one commit with the reply.
Reading read_order(u16 dbcur, const Arrived& message);
bool lacks_items();  // one that was accepted at this station
// An order that comes again gets these lines in place of those it had.
void enter_lines(document::Desk& desk, const Arrived& order);

// Files that are no messages. True: they have done their work.
bool import_label(u16 dbcur, std::string_view text);
constexpr size_t fax_job_size = 60;
bool start_fax_job(u16 dbcur, std::string_view bytes);

}  // namespace partners
