// What the journal says about a name: its entries, newest on top, and the figures made from them.
#pragma once
#include "document.h"
#include "rec/tj.h"

#pragma GCC visibility push(default)
namespace document
{

// The entries of a name from the oldest to the newest, those of others who have settled his documents among them; with
// a limit only the newest ones.
std::vector<DMA> journal_of(u16 dbcur, DMA name, size_t most);
bool has_entries(u16 dbcur, DMA name);

// In whose balance a line of an entry counts: his whose document it settles, else his whom the entry is about.
DMA counted_for(MMD* entry, u16 line);

// Amount of the posting line whose number a document keeps as text; 0 without one.
i64 amount_of_line(MMD* entry, ctext line_number);

// Types of accounts, each read once.
class AccountTypes
{
public:
    explicit AccountTypes(u16 dbcur) : dbcur_(dbcur) {}
    u32 of(DMA account);

private:
    u16 dbcur_;
    std::unordered_map<DMA, u32> known_;
};

// Sum of an entry's lines for a name on accounts of a type, and how high the running balance rose.
struct RunningBalance {
    DMA name = 0;
    i64 balance = 0, highest = 0;
    i64 add(MMD* entry, AccountTypes& types, u32 type, int sign, bool* touched);
};

// Date of the newest of the payments linked to an invoice, 0 = none can be read.
u16 last_payment(u16 dbcur, MMD* invoice, u16 payments);
// Days until an invoice is due, by its terms: the fields of their text and code.
int days_allowed(MMD* invoice, int terms, int terms_code, u16 invoiced);

struct HistoryRow {
    char kind;
    u16 date;
    std::string number, remark, amount;
    DMA document;
};
struct HistoryPrompts {
    u16 kind, date, number, remark, amount;
};
void show_rows(const HistoryPrompts& prompts, const std::vector<HistoryRow>& oldest_first);

std::string number_text(i64 value);
std::string amount_text(i64 value);               // "" for nothing
std::string date_text(u16 day);                   // "" for no day
std::string quotient_text(i64 value, i64 count);  // rounded; "" for no count
void add_remark(std::string& remark, ctext text, const char* separator);
void mark_late(std::string& remark, bool paid);  // behind "Paid," or "Unpaid,"

// Page keys turn the page; any other call names the page in its argument.
void turn_page(u16 pages);

// The figures of one name, kept for a moment.
template <class T>
struct KeptFor {
    T value{};

    bool holds(u16 dbcur, DMA name) const
    {
        return name_ == name && company_ == path_of(dbcur) && timeGetTime() - since_ < 2000;
    }
    const T& keep(u16 dbcur, DMA name, const T& figures)
    {
        company_ = path_of(dbcur);
        name_ = name;
        since_ = timeGetTime();
        return value = figures;
    }

private:
    static std::string path_of(u16 dbcur)
    {
        return std::string(ctext(fdget(KRT_get_global()->G_pathnamesMMD, 1, dbcur)).line());
    }
    std::string company_;
    DMA name_ = 0;
    u32 since_ = 0;
};

struct Today {
    u16 today, this_year, last_year;  // day numbers; the years' first days
    explicit Today(u16 dbcur);
};

}  // namespace document
#pragma GCC visibility pop
