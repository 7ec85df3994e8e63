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
// "open orders": what no journal entry tells; or null. Only those of a customer, vendor or employee where a role is told.
const char* open_documents_of(u16 dbcur, DMA name, u16 role = 0);
// In these relations of other customers, or of other vendors; or of kits, if it is an item.
bool is_on_cards(u16 dbcur, u16 file, std::initializer_list<u16> relations, DMA named);
bool is_needed_by_others(u16 dbcur, DMA name);

// In whose balance a line of an entry counts: his whose document it settles, else his whom the entry is about.
DMA counted_for(MMD* entry, u16 line);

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
void end_remark(std::string& remark);  // no separator stays at its end
void show_figure(u16 prompt, const std::string& text);

// What all invoices of a customer or vendor come to.
struct Dealings {
    RunningBalance balance;
    i64 invoices = 0, sum = 0, highest = 0, days_to_pay = 0, days_late = 0;
    u16 first = 0, last = 0, last_payment = 0;  // days
    bool paid = false;                          // the last one

    void add_invoice(u16 day);
    void add_amount(i64 amount);
    // Settled: when it was paid, else today.
    void add_payment(HistoryRow& row, bool is_paid, bool is_partly_paid, u16 settled, int due);
    std::string figure(u16 which) const;  // as reports number them
};
struct DealingsPrompts {
    u16 first, highest_balance, highest, average, last, last_payment, days_to_pay, days_late, invoices;
};
void show_dealings(const DealingsPrompts& prompts, const Dealings& of);

// Page keys turn the page; any other call names the page in its argument.
void turn_page(u16 pages);

// Figures of a name. A report asks for one after the other, so they are kept for a moment; never longer, since postings
// change them.
template <class Make>
const auto& kept_figures(u16 dbcur, DMA name, Make make)
{
    struct Last {
        std::string company;
        DMA name = 0;
        decltype(make()) figures{};
        u32 since = 0;
    };
    static thread_local Last* kept;
    if (!kept) kept = new Last;
    const std::string company(ctext(fdget(KRT_get_global()->G_pathnamesMMD, 1, dbcur)).line());
    if (kept->name != name || kept->company != company || timeGetTime() - kept->since >= 2000)
        *kept = {company, name, make(), timeGetTime()};
    return kept->figures;
}

struct Today {
    u16 today, this_year, last_year;  // day numbers; the years' first days
    explicit Today(u16 dbcur);
};

}  // namespace document
#pragma GCC visibility pop
