// Programs of the report language, as the compiler makes them and the machine carries them out.
//
// Code is a row of 32-bit words: the operation in the low 8 bits, its number above them. Everything that has a name in
// the text is a number here, so that nothing is looked up while a program runs. A compiled program is never written to:
// all runs of a process share it.
#pragma once
#include <memory>
#include <string>
#include <vector>
#include "workspace.h"

namespace program
{

enum Kind : u8 { none = VALUE_NONE, whole = VALUE_WHOLE, real = VALUE_DECIMAL, text = VALUE_TEXT };

enum Type : u8 {  // also the segment types of the temporary index
    t_void,
    t_char,
    t_uchar,
    t_word,
    t_unsigned,
    t_lword,
    t_doubleint,
    t_float,
    t_double,
    t_string,
    t_buffer,
    t_handle,
    t_line,
    t_database,
};
constexpr Kind kind_of(Type type)
{
    return type == t_void                         ? none
           : type == t_float || type == t_double  ? real
           : type == t_string || type == t_buffer ? text
                                                  : whole;
}
constexpr u32 width_of(Type type)
{
    constexpr u8 widths[] = {0, 1, 1, 2, 2, 4, 8, 4, 8, 0, 0, 8, 2, 4};
    return widths[type];
}

// Values stand on a stack. "a" is the number behind the operation.
enum class Op : u8 {
    statement,  // a new one begins
    small,
    number,
    fraction,
    literal,     // a itself, numbers[a], fractions[a], texts[a]
    load,        // variables[a]
    load_at,     // takes the subscript
    store,       // takes the value
    store_at,    // takes subscript and value
    room,        // declared length of variables[a], with the closing 0
    system,      // SYSTEM_
    set_system,  // takes the value
    subfield,    // line of the record that the index entry stands for

    // Conversions; a = 1: of the value below the last one
    whole_to_real,
    whole_to_text,
    real_to_whole,
    real_to_text,
    text_to_whole,
    text_to_real,
    narrow,  // to what type a can hold

    add,
    subtract,
    multiply,
    divide,
    remainder,
    negate,
    shift_left,
    shift_right,
    bits_and,
    bits_or,
    add_real,
    subtract_real,
    multiply_real,
    divide_real,
    remainder_real,
    negate_real,
    join,

    // a: COMPARE_
    compare,
    compare_real,
    compare_text,

    is_true,  // a = 1: the opposite
    is_true_real,
    is_true_text,

    jump,
    jump_if_false,
    and_else,  // false: leaves 0 and jumps, otherwise takes it away
    or_else,   // true: leaves 1 and jumps
    goes_on,   // takes counter, limit and step of a loop
    goes_on_real,
    call,
    back,
    end,

    from_to,   // part of a text: first and last character
    from_for,  // first character and length

    follow,        // takes a line: nodes[a] becomes the record that its link leads to
    field,         // takes a line: slots[a]
    set_field,     // takes line and value
    first_letter,  // of a field: byte 0 behind its last line, 255 for an empty line
    link,
    is_behind,     // whether a line is behind the last link
    record,        // address of nodes[a]
    prompt_value,  // takes line and prompt

    native,    // NATIVE_ a, then a Call
    function,  // functions[a], then a Call
    missing,   // texts[a]: a function that nobody provides

    changed,  // memories[a]; takes the value's text
    old,
    remember,  // like old, when the record is done

    as_signs,  // braces of a text are signs on paper, no codes
    mask,      // takes a mask and a values
    print,     // rpt_mode a, then the place of the item
};

enum Compare : u8 { is_equal, is_different, is_less, is_greater, is_not_greater, is_not_less };

// Words behind a call: how many arguments, which of them are variables that the function may change, and their kinds.
struct Call {
    u32 count, variables, kinds[2];
    Kind kind(u32 i) const { return Kind(kinds[i / 16] >> (i % 16 * 2) & 3); }
};
constexpr u32 call_words = sizeof(Call) / sizeof(u32), call_arguments = 32;

enum System : u8 {
    system_flags,
    system_center,
    system_row,
    system_bodylength,
    system_page,
    system_database,
    system_database_id,
    system_today,
};

// Functions of the language: name, result, arguments. w d t: whole, decimal, text; x: any, as it is; "?": from here on
// they may be left out; "*": more of the last one
#define PROGRAM_NATIVES(N)          \
    N(open_selection, whole, "wwt") \
    N(index_columns, none, "w*")    \
    N(index_row, none, "x*")        \
    N(index_drop, none, "")         \
    N(key_part, text, "ww")         \
    N(set_changed, none, "w")       \
    N(character, text, "w")         \
    N(first_character, text, "t")   \
    N(pagelength, none, "w")        \
    N(bodylength, none, "w")        \
    N(pagewidth, none, "w")         \
    N(linefeed, none, "w")          \
    N(formfeed, none, "w")          \
    N(strsiz, none, "w")            \
    N(close_select, none, "w")      \
    N(reverse, none, "w")           \
    N(restart, none, "w?x")         \
    N(select, whole, "w")           \
    N(dma, whole, "ww")             \
    N(get_file_id, whole, "w")      \
    N(find_mmd, whole, "w")         \
    N(hold_changed, none, "?w")     \
    N(len, whole, "t")              \
    N(ltrim, text, "t")             \
    N(rtrim, text, "t")             \
    N(instr, whole, "tt")           \
    N(srhs, whole, "tt")            \
    N(jdate, whole, "t")            \
    N(stodt, text, "w")             \
    N(screen, none, "www?t")        \
    N(repaint, none, "w")           \
    N(fdput, none, "wwwt")          \
    N(put_scr_title, none, "t")     \
    N(put_scr_pmt, none, "w?t*")    \
    N(rpt_dest, whole, "")          \
    N(lock_title, none, "tw")       \
    N(ptr_set_string, none, "t")    \
    N(of_account, none, "wt")

enum Native : u8 {
#define N(name, result, arguments) native_##name,
    PROGRAM_NATIVES(N)
#undef N
};
constexpr Native first_by_name = native_pagelength;  // the compiler writes those above in place of other words

struct Variable {
    std::string name;
    Type type;
    u32 place, size, count;  // size: bytes, of a text its greatest length; count 0 = no array
};

// A record that values are read from: the current one of a file, or what a link of another node leads to.
struct Node {
    i32 parent;  // -1 = current record of the file
    u16 relation, file;
};

struct Slot {
    u32 node;
    i32 number;  // field, relation, or negative: fixed value
    u16 width;
    Type type;
    bool is_link;
};

struct Function {
    std::string name;
    krt_script_fn call;
};

struct Line {  // of the text, by the first word that was made from it
    u32 pc, line;
};

struct Program {
    std::string name, title;
    std::vector<u32> code = {0};  // a return to 0 leaves the machine
    std::vector<i64> numbers;
    std::vector<double> fractions;
    std::vector<std::string> texts;
    std::vector<Variable> variables;
    std::vector<Node> nodes;
    std::vector<Slot> slots;
    std::vector<u16> files;    // whose values the text names; what the dictionary makes of those may lie in others
    bool names_slots = false;  // by their numbers: also those that the dictionary hides
    std::vector<Function> functions;
    std::vector<Line> lines;
    std::vector<u32> entries;  // jump table of the launch screen
    u32 memories = 0;          // values kept from record to record
    u32 data_size = 0;
    u32 header = 0, footer = 0, finish = 0;  // sections
    bool tells_records = false;              // it says itself where a new record begins
    u16 database = 0;                        // whose files it names

    u32 line_at(u32 pc) const
    {
        u32 line = 0;
        for (const Line& known : lines)
            if (known.pc <= pc) line = known.line;
        return line;
    }
};

// Places in a program's data area: pg_env first, then the printed item, its position, the variables.
constexpr u32 item_place = 512, item_size = 8000, position_place = item_place + item_size, first_variable = 8520;

struct Fault {
    u32 line;
    std::string text, reason;
};
constexpr size_t most_faults = 50;

// Null with faults. Never throws, whatever the text is.
[[gnu::visibility("default")]] std::shared_ptr<const Program> compile(u16 database, std::string_view text,
                                                                      std::vector<Fault>& faults);

}  // namespace program
