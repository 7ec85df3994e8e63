// One program for all screens that show a record as it is: accounts, names, items, journal entries, and the
// company's own settings. The labels of such a screen name the slots of the record:
//   F3      field 3            F2.11    its line 11
//   R3      link 3, shown by the number of the record it names
//   B20:4   fixed value        B20:4A   the same as flag letters; a date prompt shows a day
#pragma once
#include "../../document/document.h"

struct CardSlot {
    char kind;  // F, R, B; 0 = no slot
    u16 number, line, width;
    bool letters;
};
CardSlot slot_of_label(ctext label);

// rights_words.cpp: a user's rights, parted by blanks
std::string rights_in_words(const std::string& grants);
std::string rights_on_file(const std::string& words);
std::string unknown_right(const std::string& words);  // the first one; empty = all are known

struct CardKind {
    const char* screen;
    const char* file;  // null = a singleton
    u16 singleton;
    Right right;
    bool read_only;  // the documents of other programs are only looked at here
};

struct acctchart_static {
    const CardKind* kind;
    MMD* record;
    DMA address;
    u16 locked, changed;
    PWS* owner;  // children get a byte copy of the block: what it names belongs to their parent
    uchar header[100];
    SRH sr;
};

class Card
{
public:
    Card();
    bool start();
    void show(DMA address);
    void clear();
    void begin_next();
    void change();
    void file();
    void remove();
    void leave();
    void browse(i32 step);
    void list();
    void find();
    void find_typed();
    void link(ctext file);

private:
    u16 file_number() const;
    void release();
    void name_window();
    void show_slots();
    void show_entry();
    std::string exchanged(const CardSlot& slot, const uchar* text, uchar from, uchar to) const;
    void store_slots();
    bool write();
    bool gives_up_changes();
    bool user_goes();
    bool names_unknown();
    bool rights_unknown();
    bool is_sound();
    void choose(const std::function<bool(MMD*)>& is_wanted);
    void walk_from_shown(MMD* index, bool by_date, i32 step);
    MMD* read(DMA address, bool for_change);
    u16 database() const;

    PWS* pws_;
    acctchart_static& block_;
};
