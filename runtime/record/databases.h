// Opening and making company files, and how the index library tells which keys a record has.
#pragma once
#include "books.h"

#pragma GCC visibility push(default)
namespace books
{

enum Edition : u16 { standard, floral, seed, hay, brokerage, lookup, editions };

struct Entry {  // of an index: its number is file x 16 + number of the index
    u32 ix = 0;
    DMA address = 0;
    u8 length = 0;
    uchar key[59] = {};  // turned so that bytes compare as the columns do

    int compare(const Entry& other) const
    {
        if (ix != other.ix) return ix < other.ix ? -1 : 1;
        if (const int order = std::memcmp(key, other.key, std::min(length, other.length))) return order;
        if (length != other.length) return length < other.length ? -1 : 1;
        return address < other.address ? -1 : address > other.address;
    }
    bool operator<(const Entry& other) const { return compare(other) < 0; }
};

// ---- offered by record
bool open_company(u16 number, const std::string& path, std::string& why);
void close_company(u16 number);
bool make_company(const std::string& path, Edition edition, std::string& why);
bool follow_server(const std::string& path, std::string& why);  // makes a copy of the company of that name there
// From a file or "server:NAME" to another one, also while people work. Never over anything that is there, unless told.
// Done, and yet with a reason: the server didn't answer, so this is what the copy last had from there.
bool copy_books(const std::string& from, const std::string& to, bool replace, std::string& why);
std::string check_books(const std::string& path);  // what is damaged; empty = nothing
u16 edition_of(u16 dbcur);                         // editions = not open
bool is_open(u16 number);
std::string company_path(u16 number);
std::string read_meta(u16 dbcur, const char* name);
bool write_meta(u16 dbcur, const char* name, const std::string& value);
u16 current_database();  // of the thread
void set_current_database(u16 dbcur);
void end_connections();  // the thread's; what it has written is kept with them
u16 resolve(u16 dbcur);  // 0 = the thread's current one
bool rebuild_index(u16 dbcur, u16 file, u16 number);
i32 rebuilt_percent();  // of what an older company file lacks; -1 = none is being opened

// Texts as keys hold them; reads at most so many bytes.
void key_form(const uchar* text, u32 limit, uchar* key, u32 width);

// The nearest entry strictly behind (or before) a place; false = none.
bool next_entry(u16 dbcur, const Entry& place, bool back, Entry& found);
// The first entry whose key is not before this one.
bool first_entry(u16 dbcur, const Entry& key, Entry& found);

void fill_files(u16 dbcur, bool open);  // file numbers of GBL

// ---- offered by index. Some keys hold words of linked records, read through `linked` (null = gone).
using Linked = std::function<Snapshot(DMA)>;
void keys_of(u16 edition, u16 file, DMA address, const uchar* image, const Linked& linked, std::vector<Entry>& keys);
void fill_indexes(u16 dbcur);    // handles of GBL
void forget_indexes(u16 dbcur);  // before the database closes
constexpr u16 last_file = 36;
// Journal entries in the order of their accounts. It has no rows: what is in the books stands in the ledger, by account
// and day. So nothing is filed twice, and an account that gets another number takes its postings along.
constexpr u32 ledger_by_account = 14 * 16 + 6;
constexpr u32 layout_version = 15;  // raised whenever the table of indexes (add_since) or those of the ledger change
constexpr u32 first_with_stretches = 2;  // and with journal entries by profit centre
// Of what a server holds. Each copy has indexes of its own: when only these change, the server need not know.
constexpr u32 server_layout = 6;

}  // namespace books
#pragma GCC visibility pop
