// What partners send: orders of retail chains become sales orders, files of a warehouse documents of the plant. Screen EDI,
// whose prompts go by number.
#pragma once
#include "../../document/document.h"
#include "x12.h"

namespace partnerfeed
{

enum : u16 {
    header_prompt = 3,
    mode_prompt,
    date_prompt,
    time_prompt,
    orders_prompt = 9,  // name of the file
    next_prompt = 11,   // number of the next sales order
    kind_column,
    sender_column,
    summary_column,
    amount_column,
    sequence_column,
    total_prompt = 18,
    shipping_prompt = 20,
    export_prompt = 22,
    receiving_prompt = 24,
    shipping_button = 26,
    receiving_button = 27,
};

constexpr Right own_right{4, 0};

// All of a file; empty, and told so, when it can't be read.
bool read_file(const std::string& name, const char* not_found, std::string& text);
std::string typed_file(u16 prompt, const char* missing);  // its whole name; empty: told so, and the cursor is there

void tell(const std::vector<std::string>& remarks);  // in one box

void ini();
void quit();
void clear();
void remove_line();
void show_list_total();
void browse_application();
void print_summary();
void toggle_file();

void read_orders();    // into the list
void create_orders();  // of what stands there

void take_in();   // what the warehouse has received
void send_out();  // what it has shipped; or the former, as the buttons say

extern bool summary_printed;  // of the list on the screen

}  // namespace partnerfeed
