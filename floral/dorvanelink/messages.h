// Messages between partners, as bytes. Nothing here reads or writes a record of the company.
//
// An image holds the fields of one temporary record. Of what comes from outside only these fields are taken, never
// links: they are addresses in another company.
#pragma once
#include "../../document/document.h"
#include "rec/message.h"

namespace partners
{

constexpr i32 id_field = 200;  // rec::message::id travels in it
constexpr size_t largest_message = 4u << 20;
constexpr u16 most_lines = 500;

enum : i32 {  // fields of an order, in a message or on its way to the screen; from f_item on some go by line
    f_number = 1,
    f_bill_to,
    f_date,
    f_ships,
    f_ship_to,
    f_their_number,
    f_customer,
    f_routing,
    f_carrier,
    f_item,
    f_quantity,
    f_price,  // for one, with its point
    f_notes,
    f_ship_from,
    f_second_source,
    f_flags,
    f_ship_to_name,
    f_words,
    f_nursery,
    f_cross_dock,
    f_arrives,
    f_reference,
    f_freight = 24,
    f_popup_text,
    // Who doesn't know these passes them over
    f_cycle = 201,  // of a standing order
    f_part          // Y: the line is a flower of the bouquet above it
};

std::string new_id();

std::string written(u16 kind, MMD* fields);           // header and image
std::string written_reply(ctext order, char letter);  // 'A' accepted

struct Arrived {
    u16 kind = 0;
    Record fields;      // of a reply: none
    std::string order;  // of a reply, as its sender numbers it, and how it stands there
    char letter = 0;
    std::string id;  // what came without one is known by its bytes and the date of its file
    std::string text(i32 field, u16 line = 1) const { return document::text_in(fields, field, line); }
};
bool read(std::string_view bytes, i64 sent, Arrived& message);  // false: it is none, or damaged

// "DV1234-07" gives "1234": part of the names of all files that belong to an order. Numbers of another kind stand there
// whole: cut short, two of them would be one file.
std::string order_part(ctext number);
std::string file_safe(std::string_view number);  // letters, digits and "-"
std::string with_point(i64 four_decimals);       // 12500 is "1.25"

// A field travels as one line; its lines are joined by "^" or by 254.
constexpr char by_caret = '^', by_mark = char(254);
std::string joined(MMD* record, i32 field, char mark);
void put_parted(MMD* record, i32 field, std::string_view text, char mark);  // and back
std::vector<std::string> parts(std::string_view text, char mark);

}  // namespace partners
