// The vendor master: screen AP.
#pragma once
#include "../../document/master.h"
#include "rec/ap.h"

struct aps_pmt : document::master_pmt {
    u16 p_S1, p_S2, p_S3, p_S4, p_PR, p_TN, p_TR, p_SV, p_CA, p_RT, p_VF, p_CB, p_OI, p_GL, p_VC, p_IN, p_SH, p_OD,
        p_AP, p_DA, p_AT, p_RE, p_CD, p_CX, p_FO;
    u16 p_FT, p_AM, p_DO, p_TP, p_SD, p_RK, p_HB, p_HI, p_AI, p_LI, p_LP, p_DP, p_DL, p_NI;  // the snapshot page
};

struct vendledger_static : document::master_static {
    aps_pmt pmt;
};

extern const document::MasterKind vendors;
vendledger_static* block();  // null until the screen has started
document::Master master();

void ini_G_vendledger();
void put_defaults(document::Master& m);
void VendorSnapshot();
void pg_updn();
#pragma GCC visibility push(default)
extern "C" uchar* RWVendorSnapshot(u16 dbcur, DMA nameDMA, u16 flg, uchar* data);
#pragma GCC visibility pop
