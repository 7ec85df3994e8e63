// The host and what carries the libraries: the process with its windows, dispatch of entry functions, buffers and
// waits, messages and questions, menus, task names, and the programs that print and list.
//
// Every function works on the calling thread's workspace. Texts are single bytes; 255 parts lines, 254 pieces.
#pragma once
#include <cstddef>
#include <utility>
#include "types.h"
#include "platform.h"
#include "text.h"
#include "data.h"

// ---- Libraries. The first file of each one, exports.cpp, tells in krt_exports what it offers (exports.h helps)

enum : u8 { VALUE_NONE = 0, VALUE_WHOLE = 1, VALUE_DECIMAL = 2, VALUE_TEXT = 3 };
struct krt_value {  // of a script; records travel as their handle numbers
    u8 kind;
    u32 size;  // room for so many characters
    union {
        i64 whole;
        double decimal;
        uchar* text;
    };
};
struct krt_call {
    u16 count;
    krt_value argument[16], result;
};
using krt_script_fn = void (*)(krt_call&);
struct krt_export {
    u16 ordinal;  // never changes: stored screens hold it
    const char* name;
    void (*fn)();
    bool entry;            // takes no arguments: screens and the Task line may call it
    krt_script_fn script;  // call from scripts, null = none
};
struct krt_library {
    const char* name;  // lower case
    const char* version;
    u16 tile, slot;  // slot in GBL exception_address, 0 = none
    void (*attach)();
    const krt_export* exports;
    u16 count;
};

struct krt_trace {  // where a thread is, for the log after a fault
    PWS* pws;
    u16 marker, depth, function[100], position[100];
};
enum : u16 { TRACE_WAITING = 0xFFFF, TRACE_WORKING = 2 };

// Trace numbers of threads that have no function of their own
enum : u32 { TRACE_LOOP = 1, TRACE_START = 2, TRACE_PRINTER_LIST = 3, TRACE_FILING = 253, TRACE_SCREEN, TRACE_PROGRAM };

enum : u32 {             // commands to the host, sent with send_message
    HOST_CREATE = 200,   // the screen's window, sent to template_handle
    HOST_CLOSE = 202,    // closes it and clears app_handle
    HOST_FORWARD = 206,  // brings it to the front
    HOST_CURSOR = 207,   // mouse cursor = value
    HOST_PRESENT = 212,  // shows the back buffer again
    HOST_CARET = 213,    // looks at the request for the caret now
    HOST_FORGET = 214,   // the workspace is about to be freed
};

struct tooltip_static {  // between a pick list and the entry that knows more about its lines
    DMA record;          // address of the line, halved
    uchar text[10001];
};

#pragma GCC visibility push(default)
extern "C" {
extern const krt_library krt_exports;

// ---- kavren: process and windows
void send_message(HWND window, PWS* pws, u32 message, u32 code, u64 value);  // returns when it is carried out
void post_message(HWND window, PWS* pws, u32 message, u32 code, u64 value);
void lock_thread_pool(u16 on);  // around every change of the pool members of GBL; not nested
void idle_lock(void);           // a screen has ended: the host forgets its workspace
void get_new_dc(PWS* pws);      // a fresh hDC for the same window
void protect_screens(HDC dc, HDC memory);
void change_caret(void);  // after a request in GBL; other threads then wait until its flag is clear
void delete_PWS_from_window(PWS* pws, u16 later);
ctext get_current_version(void);
i32 krt_host_start(i32 argc, char** argv);  // the whole life of the process; its exit code

// ---- corelink: dispatch
void* krt_find(ctext library, ctext name);            // any export, null = none; cast to its signature
const krt_library* krt_library_named(ctext library);  // loads it; null = there is none
const krt_library* krt_library_of_tile(u16 tile);
void tile(PWS* pws);                                         // runs the function in G_tileno and G_entryno
int entrypoint(ctext program, ctext entry, ctext argument);  // runs it by name; 0 = ran
krt_trace* trace_setup(u16 function);
bool krt_thread(u32 function, PWS* pws, void (*body)(void*), void* arg);  // a worker; false = no thread
bool krt_files_apart();        // what a clerk has filed is still being written, while he goes on
bool krt_wait_for_files();     // until that has ended, for some seconds at most; false = there was nothing
bool krt_works_apart();        // any thread that krt_thread began is still at it
void krt_hand_over(PWS* pws);  // leaves this thread's result words for that workspace

// ---- corelink: buffers
MMD* getmod(u32 bytes);  // zero-filled; null when memory is short
void fremod(MMD* handle);
void track_MMDs(void);
void check_MMD_chain(void);
void dump_old_MMDs(void);
void dump_MMDs_from_this_db(u16 dbcur);
u16 test_MMD_leaks(void);
u16 test_heap_leaks(void);
u16 test_PWS(void);
u16 test_cookies(void);
u16 test_connection(void);

// ---- corelink: time. Waits for the user or another thread commit what this thread has written
void pause_(u32 hundredths);
void pause_ms(u32 ms);
void pause_ms_safe(u32 ms);           // also delivers window messages on the message-loop thread
bool krt_wait(HANDLE event, i32 ms);  // -1 = without limit; false when time is up or the process ends

// ---- corelink: databases, files, painting
u16 otherlib(ctext name, u16 number, u16 length);
void reg_screen_tracker(u16 flag, ctext name);         // 0 registers a running screen, 1 unregisters it
u16 krt_running_screen(u16 n, uchar* name, u32 size);  // the n-th registered one, 0 = no more
ctext browse_filename(uchar* result, u32 size, ctext start, u16 kind, ctext filter);
MMD* pshpop(u16 flag, MMD* image, i32 y, i32 x, i32 w, i32 d);  // saves pixels of the window, or puts them back
void inval_rect(i32 x, i32 y, i32 w, i32 d);
void TransBlt(HDC dc, i32 x, i32 y, i32 w, i32 d, const uchar* pixels, u32 colour);
void outpos(i32 row, i32 col);
void outstr(ctext text);

// ---- corelink: 64-bit numbers
doubleint s8btd(ctext text);
uchar* s8dtb(doubleint value, uchar* text, u32 size);
doubleint s8dvr(doubleint* value, doubleint divisor);  // in place, halves away from zero
void bpt(u16 code);

// ---- error: messages and questions; flags MSGF_
void ini_G_error(void);
u16 message(u32 flags, ctext text);
MMD* errmsg(u32 flags, ctext text, u16 row = 0, u16 col = 0, ctext reply = nullptr, ctext keys = nullptr);
u16 noyes(u32 flags, ctext text, u16 row = 0, u16 col = 0);  // preset answer no; nonzero = yes
u16 yesno(u32 flags, ctext text, u16 row = 0, u16 col = 0);
uchar* query(u32 flags, ctext text, u16 row, u16 col, uchar* reply, u32 size, ctext allowed);
void msg_window(ctext text, u16 row = 0, u16 col = 0, u16 seconds = 2);
u16 kaverr(u32 flags, u16 row, u16 col, ctext text, u16 a = 0, u16 b = 0);
u16 do_hotdata(u16 show);
void version_error(ctext version, ctext module);
void noerrormsg_on(void);
void noerrormsg_off(void);
void message_window(u16 window, ctext text);  // window 0 = the log
u16 message_window_ini(void);
void message_window_reset(u16 window);
i32 exception_trap(u32 code, void* pointers);

// ---- menu, tooltip, mousekit, autofill, kavini, debug, pipe
void build_menu(void);
void set_menu_text(ctext text);
void ini_G_tooltip(void);
void set_function(u16 key);
void start_auto_data(void);
void set_palette_entry(u16 index, u16 r, u16 g, u16 b);
u32 change_palette(const u32* colours, u32 n, u32 other);
void set_palette(void);
void debug_setup(void);
u16 client_server_interface(void* request);

// ---- funcnames: a written function becomes the numbers of a function list
u16 func_resolve(ctext text, u16* source, i16* tile, u32* entry, u32* when, uchar* argument, u16, u16);
// For a screen with a window of its own: per cent of the design size, and lines that its lists have more
void krt_opening_scale(u16* across, u16* down, u16* lines);
ctext krt_screen_name(ctext name);               // the name under which that screen is filed

// ---- run, reportrunner: programs that list and print
void run(void);
void krt_program(ctext name, void (*run)());
void krt_when_printed(void (*mark)(DMA), DMA document);  // for the running report: called when it is on paper
void basic(void);
void run_remove(void);
void runcode(void);
void ini_G_run(void);
MMD* get_select_index(u16 selection);
void put_prompt(u16 prompt, ctext text);
void put_status(ctext text);
void put_pageno(ctext text);
u16 datefunc(u16 operation, u16 day);
void globalbase_vars(u16 item, uchar* buffer);
DMA find_gl(ctext number);  // addresses, 0 = none
DMA find_inv(ctext number);
DMA find_name(ctext id);
DMA find_ap(ctext id);
DMA find_ar(ctext id);
DMA find_emp(ctext id);
void put_work_row(const void* first, ...) __attribute__((sentinel));
u32 purge_listed();  // deletes the records whose addresses end the rows of the work list; answers how many

// ---- basic, langtypes, langcompile: the compiler
u16 cmpil(u16 db, ctext text, u16 mode);  // 0 = sound
void wi_type_size(u16* type, u16* size);
u16 doldol(u16 db, ctext text);
u16 find_closing(ctext text, uchar closing);
u32 emit_operand(u16 type, u16 size);
void set_compile_mode(u16 mode);
void set_compile_error(u16 window, u16 on);
void release_compiler(void);
void declare_function(ctext text, u16 type, u16);
}
#pragma GCC visibility pop

// Stands at the start of a traced function: after a fault the log tells which functions were under way.
class krt_frame
{
public:
    explicit krt_frame(u16 function) : trace_(trace_setup(function)) {}
    ~krt_frame()
    {
        if (!trace_ || !trace_->depth) return;
        --trace_->depth;
        if (trace_->depth < 100) trace_->marker = trace_->position[trace_->depth];
    }
    krt_frame(const krt_frame&) = delete;
    krt_frame& operator=(const krt_frame&) = delete;
    void at(u16 marker)
    {
        if (trace_) trace_->marker = marker;
    }

private:
    krt_trace* trace_;
};
