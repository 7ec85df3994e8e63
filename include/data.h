// The company's books: records in memory and on disk, locks, ordered keys, open databases, pick lists, typed
// search keys, text files. Offered by the libraries field, record, index, datastore, search, seqfiles, globalbase.
//
// dbcur is the number of an open database, 0 the thread's current one. A null record means the running screen of
// the calling thread (field p and relation p belong to prompt p), parent_screen the screen that opened it. Prompt 1
// holds no data, save on the screen DIRECTORY. Nothing fails on a null handle, address 0 or a line that does not
// exist: it answers 0, null or an empty text and writes nothing.
//
// Text is single bytes; 255 parts the lines of a field, 254 parts pieces inside a line. Lines count from 1, line 0
// is the whole field.
//
// All that one entry function writes lands together or not at all: writes stay in the thread's write set, which only
// this thread reads, until its outermost entry function returns or is about to wait.
#pragma once
#include <cstddef>
#include <cstring>
#include <type_traits>
#include "types.h"
#include "platform.h"
#include "text.h"
#include "accounting.h"

// ---- Records in memory

#pragma pack(push, 1)
struct RCD {         // first 24 bytes of every record's image; elements and a closing 0 byte follow the fixed part
    u32 RCD_siz;     // bytes of the image
    u32 RCD_fixsiz;  // of the fixed part
    DMA RCD_mlDMA;   // own address, 0 = new
    u16 RCD_fl;      // file number, 0 = scratch
    u16 RCD_id;      // version of the layout
    u32 RCD_el;      // place of the closing 0
};
struct IXD {  // buffer of an index handle
    DMA reserved;
    u16 file, number, columns;
    u64 forms;  // the data layer's own
    u16 key_size;
    u16 type[16], length[16], place[16];  // COLUMN_
};
#pragma pack(pop)
static_assert(sizeof(RCD) == 24 && offsetof(IXD, key_size) == 22);

enum : u16 {  // columns of keys, as the types of report variables
    COLUMN_BYTE = 1,
    COLUMN_WORD = 2,
    COLUMN_LONG = 3,
    COLUMN_DOUBLEINT = 4,
    COLUMN_TEXT = 8,
    COLUMN_DATE = 10,
    COLUMN_ADDRESS = 11,
    COLUMN_LINE = 12,  // number of the line that made the entry
};

struct krt_core;
struct MMD {          // handle of a record, an index or a plain buffer
    u32 MMD_handle;   // its number for scripts
    u16 MMD_keysize;  // index handles: length of the key
    MMD* MMD_twin;    // another locked handle on the same image
    MMD* MMD_next;
    void* MMD_MOD;
    uchar* MMD_buf;
    RCD* MMD_RCD;        // the same place, read as a record
    u16 MMD_flag;        // MMDF_
    u16 MMD_dbID;        // database it was read from
    u32 MMD_age;         // version that was read
    PWSSTRUCT* MMD_PWS;  // owner
    i32 MMD_lock;        // 1 while it holds a record lock
    krt_core* MMD_core;  // the data layer's own
};
inline MMD* const parent_screen = reinterpret_cast<MMD*>(~std::uintptr_t(0));

struct WILD {  // wild-card scan; the caller sets index and key and zeroes state
    MMD* index;
    u16 state;
    uchar key[260];
    uchar entry[260];  // key and position of the match
};

struct POSTING {  // row of the ledger
    DMA entry, account, party, job, document;
    u16 line, kind, day;
    i64 cents;
};

struct dirmap {  // pick list
    u32 flags;   // DIR_
    u16 state, columns, lines;
    DMA dma, part[3];
    uchar title[80], heading[8][40];
    u16 width[8];
    u32 format[8];  // COL_
    uchar text[8][400];
    HANDLE event;
};

struct SRH {  // search keys typed on a screen; readable by scripts
    u16 ini, tot_keys, tot_srchkeys, boole, k_boole, k_type, k_size, k_modif, beg_set, mch_fldno, mch_multi_and, mch_kc,
        mch_l, mch_base, sav_lp, date_pmt, time_pmt, multicurr_pmt, page_pmt;
    MMD* keyid;
    u16 exclam_pmt, atsign_pmt;
    uchar index_key[260];  // place of the walk: key and position
    uchar keys[52], key_modif[52], key_boole[52], tame_len[52], mch_good[32], keysize[52];  // keys count from 1
    uchar searchkey[512];
    u16 schkey_offset, mch_key_seg, fldno;
    uchar *ck_ptr, *schkey, *ptr, *abptr, *ck_key;
    u16 key_mod, ck_addsize, flag, bump_key;
    uchar* st_test;
    u16 mult;
    i16 sh_test;
    i32 lo_test;
    i64 di_test;
    DMA dma1_test, dma2_test, dma3_test, dma4_test, dma5_test;
    GL gl_test;
    uchar *schkey_ptr, *cooked_key;
    uchar search_decm[40];
};
// Scripts know a key's prompt as one byte. Of screens with more than 255 prompts the rest stands beside its form.
constexpr u8 further_prompts = 0xC;
constexpr u16 most_searched_prompts = 1023;
inline u16 key_prompt(const SRH& sr, u32 key)  // 0 behind the last one
{
    return u16(sr.keys[key] | (sr.key_boole[key] & further_prompts) << 6);
}
enum : u16 {  // key_modif and key_mod
    KEY_BELOW = 1,
    KEY_NOT_ABOVE = 2,
    KEY_ABOVE = 3,
    KEY_NOT_BELOW = 4,
    KEY_EQUAL = 5,
    KEY_NOT_EQUAL = 6,
    KEY_PATTERN = 0x10,  // added
};
enum : u32 {  // flags of stkeyEX beside the prompt's action word & PA_SEARCH_MASK
    SEARCH_NAME = 0x2000000,
    SEARCH_LETTERS = 0x4000000,
    SEARCH_ACCOUNT = 0x80,  // in modifier
    SEARCH_ITEM = 0x400,
};
enum : u16 {  // mode of mch: what the test slot holds
    MCH_START = 0,
    MCH_WORD = 2,  // sh_test or lo_test
    MCH_DATE = 3,
    MCH_NUMBER = 4,  // di_test or st_test
    MCH_TEXT = 8,
    MCH_FLAGS = 14,
    MCH_FLAGS_LONG = 15,
    MCH_ADDRESS = 16,
    MCH_ACCOUNT = 17,
    MCH_CODES = 18,
    MCH_AGAIN = 0xFFFF,
};

struct SEQ;  // open text file

#pragma GCC visibility push(default)
extern "C" {

GBL* KRT_get_global();  // one structure a process, there before any library loads

// ---- field: texts. A negative field -k names the fixed value that ends at byte k; its width stands in place of the
// line. A pointer into a record stays readable while the step lasts; copy what must outlive a change of the record.
uchar* fdget(MMD* record, i32 field, u16 line);                       // never null; the following lines stand behind it
void fdput(MMD* record, i32 field, u16 line, const void* value);      // line 0: whole text
void fdputf(MMD* record, i32 field, u16 line, ctext source);          // the source is one line, also with line 0
u16 fdlin(MMD* record, i32 field);                                    // number of lines
void fddel(MMD* record, i32 field, u16 line);                         // later lines move up
void fdaddb(MMD* record, i32 field, u16 line, ctext text = nullptr);  // a new line before line n
void fdadda(MMD* record, i32 field, u16 line, ctext text = nullptr);  // behind it
uchar* fdsub(const uchar* text, u32 mark = 0, u32 n = 1);             // the n-th part behind this one; mark 0 = 255
u16 fdfnd(MMD* record, i32 field, ctext text);                    // first line equal to the text, letter case ignored
void fdbin(MMD* record, i32 field, const void* bytes, u32 size);  // raw bytes, 0 and 255 included

// ---- field: links
DMA rlget(MMD* record, u16 relation, u16 line);              // line 0 = line 1
DMA rlget_s(MMD* record, u16 relation, u16 line, u16* end);  // *end = 1 past the last link
void rlput(MMD* record, u16 relation, u16 line, DMA link);
u16 rllin(MMD* record, u16 relation);
void rldel(MMD* record, u16 relation, u16 line);  // later links move up
void rladdb(MMD* record, u16 relation, u16 line, DMA link);
void rladda(MMD* record, u16 relation, u16 line, DMA link);
u16 krt_lines(MMD* record, u16 first, u16 last);            // of the longest field or relation of these numbers
DMA rlgt(MMD* record, u16* relation, u16* line, u16* end);  // the link there, then steps on; relation 0: all

MMD* hndl(MMD* record, i32 field);              // the record that holds a field
void fdrclr(MMD* record = 0, i32 field = 0);    // before an image is edited directly
void rcxpd(MMD* record, u32 place, i32 count);  // opens or closes bytes inside an element of the image

// ---- record: reading. Every buffer is released with fremod, which also ends its lock
MMD* rcred(u16 dbcur, DMA address);
MMD* rcredf(u16 dbcur, DMA address, u16 file);  // null also when it is of another file
MMD* rcredl(u16 dbcur, DMA address);            // locked for update; waits up to 5 seconds
MMD* rcredlf(u16 dbcur, DMA address, u16 file);
// Takes the locks of many records in one turn, all or none, for the rcredl that follow, and waits while others let go
// of theirs. They stand until the commit. Who has kept one all the time is named by krt_locked_by.
void krt_lock_ahead(u16 dbcur, const DMA* addresses, u32 count);
const uchar* krt_locked_by();      // who was in the way at the thread's last refusal, "" = the record is gone
MMD* rcone(u16 dbcur, u16 n);      // singleton, null when never written
MMD* rconel(u16 dbcur, u16 n);     // locked for change, made when missing
DMA mlfirst(u16 dbcur, u16 file);  // every record of a file in the order of filing
DMA mlget(u16 dbcur, DMA after);

// ---- record: making and writing
MMD* rcalc(u16 dbcur, u16 file);  // new and empty; the first write gives its address
MMD* rctmp();                     // scratch record of no file
void rccpy(MMD* from, MMD* to);   // address, file and lock of the target stay
void rcclr(MMD* record);
DMA rcwrt(u16 dbcur, MMD* record);   // keeps buffer and lock; 0 = not written
DMA rcwrtd(u16 dbcur, MMD* record);  // then releases
void rcdel(u16 dbcur, MMD* record);  // deletes the record and releases the buffer

// A step is one outermost entry function or task of a worker. Its Step object, below, commits when it ends.
i32 krt_commit();     // writes what the thread has gathered in one transaction: 0 = nothing was written
void krt_rollback();  // the step has failed: nothing of it is kept, its locks are freed, its further writes answer 0
void krt_end_read();  // before every pause: the thread then sees what others wrote
u32 krt_unwritten();  // 0 = the thread has nothing to commit; otherwise another number after each write
u32 krt_begin_step();
i32 krt_end_step(u32 outer);

// ---- record: locks. They belong to the workspace of the calling thread; one given up after a write ends with the
// commit
u16 TestLock(u16 dbcur, DMA address, u16 keep, uchar* user, u32 size, MMD** to);  // 0 = ours; never waits
u16 WeBrokeLock(u16 dbcur, DMA address);                                          // 1 = a lock we took is gone
void rcdlok(u16 dbcur, DMA address, u32 none = 0);
void rcdunlok(u16 dbcur, DMA address, u32 none = 0);
void WarnPWSLockSet();  // frees what the workspace still holds: end of every quit, and before a workspace is freed

// ---- record: handles. getmod and fremod of the dispatcher stand on these
MMD* krt_new_buffer(u32 bytes);  // zero-filled, owned by the calling workspace; null when the table is full
void krt_release(MMD* handle);   // a record with its lock, a buffer, an index handle. Null is harmless

// ---- record: the ledger's tables, for the journal library alone
void krt_post(u16 dbcur, DMA entry, const POSTING* rows, u32 count);  // in place of the entry's rows; entry 0: all
i64 krt_balance(u16 dbcur, DMA record);
i64 krt_balance_on(u16 dbcur, DMA account, u16 day);
u16 krt_is_posted(u16 dbcur, DMA account);  // whether any line in the books is on it
u32 krt_postings(u16 dbcur, DMA entry, DMA job, u32 from, POSTING* rows, u32 size);
void krt_after_read(void (*fill)(u16 dbcur, u16 file, MMD* record));  // derived values of GL, AR, AP and JOB records

// ---- record: raw files, closed with CloseHandle
HANDLE open_file(ctext name, u32 mode);  // 0, 2 read; +4 create or empty; +16 open elsewhere too; +32 a port
i32 read_file(HANDLE file, void* buffer, u32 bytes);  // true count, -1 failed
i32 write_file(HANDLE file, const void* buffer, u32 bytes);
i64 lseek_file(HANDLE file, i64 place, u32 from = 0);  // from 0 start, 1 here, 2 end
i32 truncate_file(HANDLE file);
i32 delete_file(ctext name);
void ststs(ctext value);

// ---- index: a key buffer holds the key and, behind index_sig bytes, the position: a record address, 1 = just before
// the entries of this key, all ones = behind them. New code gives it 64 bytes
DMA ixexac(u16 dbcur, MMD* index, const void* key);      // first entry equal in every column the key fills
DMA ixbest(u16 dbcur, MMD* index, void* key);            // first entry at or after the key; sets RES_EXACT
DMA ixstep(u16 dbcur, MMD* index, void* key, i32 step);  // 0 at or after the key, 1 next, -1 previous
DMA idxwld(u16 dbcur, WILD* scan);                       // next match of a pattern
u16 index_sig(MMD* index);                               // length of the key
u16 is_subnum(MMD* index);                               // place of the line number in the key, 0 = none
u16 index_sub(MMD* index, const void* key);
void keytext(ctext text, uchar* key, u32 width);  // as keys hold texts: capitals, no blanks, cut, padded with zeros
MMD* ixopen(u16 dbcur, u16 file, u16 n);          // own handle on the n-th index of a file
MMD* ixtmp(u16 type, u16 length, ...);            // temporary index; pairs ended by 0
void ixela(u16 dbcur, MMD* index, const void* key);
void ixeld(u16 dbcur, MMD* index, const void* key);
void ixdel(MMD* index);
void reinx(u16 dbcur, u16 file, ctext name, u16 n);
void kavdad(u16 dbcur);  // makes the lookup database 23 when it is missing
uchar* kavin();
void kavout(const void* bytes = nullptr, u32 size = 0);

// ---- datastore: open databases
u16 get_thread_dbcur();
void set_thread_dbcur(u16 dbcur);
u16 dbopn(ctext path, u16* dbcur);  // nonzero = open
u16 dbcls(u16* dbcur);
u16 krt_open_database(ctext path,
                      u16 number);  // under that number, 0 = the next free one; 0 = failed, the user knows why
ctext krt_open_failure(void);       // what the calling thread was last told about a file that did not open
u16 krt_set_password(u16 dbcur, ctext password);  // "" = none
u16 open_database(ctext path, ctext password);    // number, 0 = failed; becomes the thread's current one
void close_all_databases();
void krt_close_databases();  // all of the process, before it ends: the last station leaves whole company files
void close_database();       // ends the thread's connections
u16 krt_create_database(ctext path, ctext edition);  // STANDARD FLORAL SEED HAY BROKERAGE; nonzero = made
ctext krt_edition(u16 dbcur);
u16 dadfil(u16 dbcur, ctext name);  // number of a file, 0 = the database lacks it
const uchar* dadname(u16 dbcur, u16 file);

// ---- datastore: pick lists and list boxes
void directory_setup(dirmap* list);
DMA directory(dirmap* list);  // adds the row in text and dma; never waits
u16 in_dir(dirmap* list, DMA value);
void directory_display();
void move_dir_line(pcoord* box, pcolor* high, pcolor* low, u16 line);
void load_listbox(u16 operation, u16 prompt, const uchar* text);  // 1 empty, 0x20 heading, 4 or 8 add
void list_box();

// ---- search: setup in ini, keys from each prompt, then a test for every record
void search_setup(SRH* search);
void stkeyEX(SRH* search, ctext text, u32 flags, u32 modifier = 0);
u16 srch_keyEX(SRH* search, u16 prompt, u16 again, uchar* key, u32 flags, u32 modifier = 0);
i32 mch(SRH* search, u16 mode);  // 0 satisfied, 1 not with this value, 2 so far, -1 refused
i32 mch_gl(u16 dbcur, SRH* search, MMD* document, u16 relation, u16 field);
i32 mch_inv(u16 dbcur, SRH* search, MMD* document, u16 items, u16 parts);
i32 is_var_prompt(SRH* search, u16 mode, u16 prompt, u16* kind, void* text, u16 first, u32 none, MMD* record);
u16 clrkey(SRH* search);
void vue(SRH* search);

// ---- seqfiles: text files
SEQ* sopenr(ctext name);
SEQ* sopenw(ctext name);
i32 sreadl(SEQ* file, uchar* line, u32 size);  // length, -1 = end of the file
i32 swritel(SEQ* file, ctext line);            // -1 = disk full
void sclose(SEQ* file);
i32 sfind(SEQ* file, ctext text);  // moves to the next occurrence; 0 = none
i32 sfindn(SEQ* file, ctext text);
u16 slookup(ctext name);  // nonzero = exists
i32 copyfile(ctext from, ctext to);
uchar* dir_first(ctext pattern);  // names of files, "" at the end
uchar* dir_next();
u16 GetRegistry(u16 dbcur, DMA* entry, u32 none, DMA product, ctext key, u32 none2);

// ---- start of a root workspace
void ini_G_datastore();
void ini_G_index();
void ini_G_record();
void ini_G_seqfiles();
}
#pragma GCC visibility pop

// Fixed values by their constant, with the width of T: fixput<u16>(record, rec::ar::flags, 0).
template <class T>
T fixget(MMD* record, i32 place)
{
    T value;
    std::memcpy(&value, fdget(record, place < 0 ? place : -place, sizeof value), sizeof value);
    return value;
}
template <class T>
void fixput(MMD* record, i32 place, T value)
{
    fdput(record, place < 0 ? place : -place, sizeof value, &value);
}

// Callers that hold a whole action word pass it as it is.
template <class W>
requires(sizeof(W) == 8 && std::is_integral_v<W>) void stkeyEX(SRH* search, ctext text, W word)
{
    stkeyEX(search, text, u32(word), u32(u64(word) >> 32));
}
template <class W>
requires(sizeof(W) == 8 && std::is_integral_v<W>) u16 srch_keyEX(SRH* search, u16 prompt, u16 again, uchar* key, W word)
{
    return srch_keyEX(search, prompt, again, key, u32(word), u32(u64(word) >> 32));
}

// Stands around an outermost entry function or a worker's task, outside the fault guard: all that was written lands
// when it ends. Inside another step it does nothing.
class Step
{
public:
    Step() : outer_(krt_begin_step()) {}
    ~Step() { krt_end_step(outer_); }
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;

private:
    u32 outer_;
};
