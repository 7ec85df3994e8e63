// What becomes of a message that came in.
#pragma once
#include "messages.h"

namespace partners
{

enum class Reading : u8 { done, waits, refused, not_printed };  // the last two are put aside

Reading read_items(u16 dbcur, const Arrived& message);
Reading read_customer(u16 dbcur, const Arrived& message);
Reading read_reply(u16 dbcur, const Arrived& message);
Reading read_confirmations(u16 dbcur, const Arrived& message);
Reading read_label_job(u16 dbcur, const Arrived& message);
// A purchase order: offered to the user, and kept as accepted with its bytes. The run that makes the sales order ends in
// one commit with the reply.
Reading read_order(u16 dbcur, const Arrived& message);

// Files that are no messages. True: they have done their work.
bool import_label(u16 dbcur, std::string_view text);
bool start_fax_job(u16 dbcur, std::string_view bytes);

}  // namespace partners
