// Cards: accounts, names, items, journal entries and the company's own settings, each shown as it stands. The labels of
// such a screen are its table of prompts; they name the slots of the record:
//   F3      field 3            F2.11    its line 11
//   R3      link 3, shown by the number of the record it names
//   B20:4   fixed value        B20:4A   the same as flag letters; a date prompt shows a day
#pragma once
#include "../../document/kept.h"

struct acctchart_static : document::kept_static {
    document::kept_pmt pmt;
    const document::Kind* kind;
    PWS* owner;  // children get a byte copy of the block: what it names belongs to their parent
};

struct CardSlot {
    char kind;  // F, R, B; N = the next number of a document, which stands elsewhere; 0 = no slot
    u16 number, line, width;
    bool letters;
};

class Card final : public document::On<document::Kept, &PWS::gls>
{
public:
    explicit Card(PWS* pws);
    static void start(PWS* pws, acctchart_static& block);
    static acctchart_static* started();  // null on screens of other programs, which have such a block, too

    document::Counter counter() const override { return {}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    u16 file() const override;
    MMD* index() const override;
    MMD* make_record() const override;
    void show_own() override;
    void touches(document::Touched& t) const override;
    std::string described_by() const override;
    bool is_final() override { return kind.read_only; }
    bool refuses() override;
    bool write_own() override;
    bool hold_beside() override;
    const document::Ending* choose_ending() override;
    void log_refiled(MMD* old_record, MMD* old_beside) const override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    u16 cursor() const override;

    // What the keys and prompts of its screen run
    void change();
    void keep();
    void remove();
    void begin_next();
    void begin_line();
    void take_key();  // or shows the record whose number was typed
    void walk(document::Browse way);
    void link(ctext file);  // a prompt that names another record

private:
    std::string described(MMD* record) const;  // in lists
    void link_name(u16 role);
    void map_slots();
    void begin_card();
    void take_name();
    bool names_unknown();
    bool codes_unknown();
    bool rights_unknown();
    bool names_user_twice();
    DMA next_by_date(i32 step) const;
    std::string exchanged(const CardSlot& slot, const uchar* text, uchar from, uchar to) const;
    void show_entry();
    void store_slots();
    bool keep_next_numbers() const;
    void go_on_as_own_id();

    std::string own_id_;        // another one, which the user has given himself
    mutable Record by_number_;  // of a file that the process keeps no index of
};

// A user's rights, parted by blanks
std::string rights_in_words(const std::string& grants);
std::string rights_on_file(const std::string& words);
std::string unknown_right(const std::string& words);  // the first one; empty = all are known

bool may_change_debts(u16 dbcur, DMA account, u32 before);  // entries on it are posted anew; false: told why not
u32 debts_on(u16 dbcur, DMA account);                       // whether it is payable or receivable
const char* why_it_stays(u16 dbcur, MMD* record);           // null: nothing needs it
bool is_in_stock(MMD* item);

const document::Counter::Place* counter_of(const CardSlot& slot);  // null: it is none
std::string next_number_of(u16 dbcur, const document::Counter::Place& counter);
bool keep_next_number(u16 dbcur, const document::Counter::Place& counter, ctext typed);
// Those that name an account, profit center or schedule as it was called, and the settings that name an account; false:
// one can't be written now, told why.
bool statements_follow(u16 dbcur, MMD* record, const std::string& before);
// The formula of a statement whose line, or column, "at" is opened or taken out (by -1)
std::string with_cells_moved(const std::string& formula, bool are_columns, int at, int by);
