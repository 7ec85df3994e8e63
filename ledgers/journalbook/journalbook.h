// Journal entries: screen GJ, with stock that comes and goes IC, with stock for jobs INVJOB.
#pragma once
#include "../../document/posting.h"
#include "rec/gj.h"

struct gjs_pmt : document::posting_pmt {
    u16 p_POUND, p_RE, p_TD, p_TC, p_BB, p_UC;
    u16 p_AC, p_DR, p_CR, p_DS, p_QU, p_QO, p_IN, p_UP, p_JAM, p_JBD;  // columns of the lines
};

enum : u16 { GJ_PLAIN, GJ_STOCK, GJ_JOBS };

struct journalbook_static : document::posting_static {
    gjs_pmt pmt;
    GL glwip;   // work in process; all ones: not looked up yet
    u16 gj_ic;  // which of the three screens
};

journalbook_static* block();  // null until the screen has started
document::Posting entry();

u16 lines_used();
i64 quantity_at(u16 line);           // 4 implied decimals, negative when issued; 0 = none typed
document::Goods goods_at(u16 line);  // item, its parts and the quantity
bool keeps_balances();               // "BB": the amounts typed are the balances the accounts shall have
void show_sums();
void show_name(MMD* name);

// Steps of the PostingKind
void show_own(document::Posting& m);
bool refuses(document::Posting& m);
bool write_own(document::Posting& m);
bool take_back(document::Posting& m, document::Fate fate);
void list_row(document::Posting& m, PickList& list, DMA address, const document::Filed& filed);

// Entry functions
void ini();
void journalbook_name();
void account();
void amount();
void inventory();
void date();
void clear();
void savescreen();
