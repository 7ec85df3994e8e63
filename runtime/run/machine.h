// A running program: its data area, records and selections, and the machine that carries its code out.
#pragma once
#include "guards.h"
#include "print.h"
#include "program.h"

union Number {
    i64 whole;
    double real;
};
struct Value {
    Number number;
    const char* text;  // ended by 0, good until the next statement
    u32 size;
    u32 variable, place;  // where it was read from
};

inline std::string_view view(const Value& value) { return {value.text, value.size}; }

// Texts of the statement under way.
class Texts
{
public:
    struct Mark {
        size_t block = 0, used = 0;
    };
    char* take(size_t size);
    Mark mark() const { return at_; }
    void release(Mark mark) { at_ = mark; }

private:
    struct Block {
        std::unique_ptr<char[]> bytes;
        size_t size;
    };
    std::vector<Block> blocks_;
    Mark at_;
};

struct Current {  // record of a node
    DMA address = 0;
    Record record;
};

struct Selection {
    u16 database = 0, file = 0;  // it stays in the company in which it was opened
    u32 node = 0;
    Record index;
    bool is_open = false, is_temporary = false, backwards = false, at_value = false;
    DMA address = 0;         // without an index: the last record
    std::vector<DMA> filed;  // those still to come, when they are read backwards
    u32 row = 0;             // of the temporary index
    uchar key[320]{};        // of the last entry, and its position
    std::string account;     // the journal is read by its postings alone, in key form
    u16 order = 0;           // else by this index
};

// Rows are filled as they come and sorted once, when somebody begins to read them.
class TemporaryIndex
{
public:
    struct Column {
        program::Type type;
        u32 size, place;   // as the program states them
        u32 from, length;  // in a row
    };
    void define(const Value* values, u32 count);
    void add(const Value* values, const program::Call& call);
    void sort();
    u32 rows() const { return u32(addresses_.size()); }
    DMA address(u32 row) const { return addresses_[order_[row]]; }
    u32 first_at_least(const Value& value, program::Kind kind) const;
    const Column* column_at(u32 place) const;
    std::string value(u32 row, const Column& column) const;
    i32 line(u32 row) const;      // 0 = no column tells it
    u16 database(u32 row) const;  // the same

private:
    void put(const Column& column, const Value& value, program::Kind kind, char* to) const;
    i32 number(u32 row, program::Type of) const;
    const char* bytes(u32 row) const { return filed(order_[row]); }
    const char* filed(u32 row) const { return blocks_[row / rows_in_block].get() + row % rows_in_block * size_t(width_); }
    std::vector<Column> columns_;
    u32 width_ = 0;
    static constexpr u32 rows_in_block = 4096;  // none is moved when more come
    std::vector<std::unique_ptr<char[]>> blocks_;
    std::vector<DMA> addresses_;
    std::vector<u32> order_;
};

struct Memory {  // CHANGED(x), OLD(x)
    std::string last, present;
    u64 record = 0;
    bool has_present = false, has_last = false;
};

struct Outcome {  // for who waits for a run on another thread
    std::atomic<bool> is_on_paper = false, is_whole = false, has_ended = false;
    std::string destination;  // as for rpt_setup; empty = where F3 sends it
};

struct ToMark {         // a document, when a printer has taken its page
    void (*mark)(DMA);  // null: it has no mark
    DMA document;
    u32 page, version;
    bool is_on_paper = false;  // printed from the viewer
};

constexpr u16 of_any_file = 0xFF00;  // in the kind of what is to be printed
constexpr u32 stack_size = 16384, return_stack = 64;

struct Run {
    run_static* io = nullptr;  // print context of the workspace; another one while the viewer runs the report again
    std::shared_ptr<const program::Program> program;
    std::unique_ptr<Value[]> stack;  // large, and hardly used: nothing of it is cleared
    u32 top = 0;
    Texts texts;
    std::vector<Current> nodes;
    std::vector<Selection> selections;
    TemporaryIndex rows;
    std::vector<Memory> memories;
    std::vector<Record> held;  // records that the program knows by their handles
    std::string titles[20], print_from, print_to;
    u16 print_kind = 0;  // of what stands between these two; the upper byte is its file
    u64 record_number = 1;
    bool everything_changed = false;
    i32 subfield = 1;
    u32 polled = 0, current_selection = 0;
    bool stopped = false;     // by a fault of the program
    bool broken_off = false;  // by its user
    bool has_printed = false, has_launch_keys = false;
    bool on_own_screen = true;      // else that of whoever started it, where it writes nothing
    bool is_of_opener = false;      // prints the document on the screen behind
    bool is_for_file = false;       // asked for as a file: no document counts as printed by it
    u16 day_told = 0;  // of a question: far from today
    i16 (*may_see)(DMA) = nullptr;  // where a salesman is limited to his own sales
    std::shared_ptr<Outcome> outcome;
    std::vector<ToMark> documents;

    uchar* area() const { return io->env_MMD->MMD_buf; }
    pg_env& page() const { return *reinterpret_cast<pg_env*>(area()); }
};

Run* current_run();  // of the calling thread's workspace
void krt_page_printed(u32 page);
ushort krt_page_holds(u32 page);  // 0: a document on it was changed since
constexpr u32 run_place = 504;    // in the data area, behind pg_env: the address of the run
// Gives the run a data area of its own, with the page as it is set; false = no memory.
bool load_program(Run& run, std::shared_ptr<const program::Program> program);
enum class Ended { whole, by_fault, by_user };
Ended run_from(Run& run, u32 pc);             // until it returns or is stopped
void stop(Run& run, const std::string& why);  // tells the user where and why
bool user_breaks(Run& run);

// The print library takes printed items and the ends of pages.
extern void (*print_step)(u16 database, u16 what);

using NativeCall = void (*)(Run& run, Value* values, const program::Call& call, Value& result);
extern const NativeCall native_functions[];

Value text_value(Run& run, std::string_view text);
int order_of_texts(std::string_view a, std::string_view b);
i64 whole_of(std::string_view text);
bool is_part(std::string_view part, std::string_view text);  // letter case ignored
double real_of(std::string_view text);
std::string text_of(double value);
void make_current(Run& run, u32 node, DMA address, MMD* record);
// What the user may see of it. Null: it is gone, or hidden from him.
enum class Reached { by_walk, by_link };
MMD* record_seen(const Run& run, DMA address, u16 file, Reached how);
