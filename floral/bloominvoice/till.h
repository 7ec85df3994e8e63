// How a sale is paid: in cash, by card and on account, in any mixture; and what the customer sees of it on his display.
#pragma once
#include "../../document/posted.h"

struct invoicedesk_static;

namespace bloominvoice
{

class Invoice;
struct Charge;
struct Prompts;

constexpr char authorized[] = ";PRE-AUTH";  // behind the terms, until a sale takes what was put by on the card

struct Tender {
    char kind;
    u16 line;  // of the answer
    i64 cents;
    std::vector<u16> lines;  // typed for it
};
bool is_card(char kind_of_tender);

class Till
{
public:
    explicit Till(Invoice& invoice);

    void enter_tender();
    bool double_tender();          // when the clerk asked for it
    void take_tenders(i64 total);  // what is paid of it, and what is owed or given back
    i64 handed_over() const;       // at the counter, but for the change he got
    void map_tenders(document::JournalMap& map);
    void follow_terms();
    void correct_kind();
    void forget_given_back();
    void end_sale();

    // The lines of what was handed over
    char kind_of_tender(u16 line) const;
    i64 paid_by(char kind) const;
    u16 next_tender() const;
    Tender tender_for(char kind) const;

    // On file
    void show_tender();
    void keep_charge(const Charge& charge);
    void take_off_deposit(MMD* put_by);
    i64 charged_on_file() const;
    bool is_card_void() const;
    bool is_authorized() const;

    bool refuses_debt();   // of who may not owe anything
    bool refuses_minus();  // on a sale, or none on what is given back

    void show_line_on_pole(u16 line);
    void show_total_on_pole();
    void show_idle_pole();

private:
    i64 tender_on_file(u16 line) const;
    i64 change_on_file() const;

    Invoice& m_;
    invoicedesk_static& own_;
    const Prompts& p_;
};

void open_drawer();
void open_drawer_by_key();       // told when there is none
std::string dollars(i64 cents);  // "1250.00"

}  // namespace bloominvoice
