// What goes to a florist's partners and comes from them. A message is written with what it tells, or with what it does.
#pragma once

namespace rec::message
{
constexpr int file = 36;

// Fields
constexpr int id = 1;     // 32 hexadecimal digits by chance; the receiver keeps it, so nothing happens twice
constexpr int name = 2;   // of its file at the partner, with the folder there
constexpr int why = 3;    // it still waits, or was put aside
constexpr int about = 4;  // number of the document

// Relations
constexpr int partner = 1;  // link NAME

// Fixed values and their widths
constexpr int kind = -2, kind_w = 2, state = -4, state_w = 2;
constexpr int since = -8, since_w = 4, next_try = -12, next_try_w = 4;  // seconds

// Kinds; the first six as they travel
constexpr int k_items = 1, k_order = 2, k_reply = 3, k_customer = 4, k_labels = 5, k_confirmations = 6;
constexpr int k_photo = 7, k_letter = 8;
constexpr int k_step = 9;                     // of a run that must not happen twice
constexpr int k_label_text = 10, k_fax = 11;  // files that are no messages

// States
constexpr int s_waiting = 1, s_sent = 2, s_offered = 3, s_accepted = 4, s_done = 5, s_aside = 6;
}  // namespace rec::message
