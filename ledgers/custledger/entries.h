// The entry functions of the customer screen, reached through the export table only.
#pragma once
#include "custledger.h"

void make_block(PWS* pws);
void ini();
void put_defaults(document::Master& m);

void inv_exception();
void pc_exception();
void location();
void custledger_hot_inventory();
void creditPDF();
void ImportCustomers();
void SnapShot();
void pg_updn();
#pragma GCC visibility push(default)
extern "C" uchar* RWSnapShot(u16 dbcur, DMA nameDMA, u16 flg, uchar* data);
#pragma GCC visibility pop
