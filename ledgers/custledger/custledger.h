// The customer master: screen AR.
#pragma once
#include "../../document/master.h"
#include "rec/ar.h"

struct ars_pmt : document::master_pmt {
    u16 p_PERCENT, p_S1, p_S2, p_S3, p_S4, p_PR, p_TR, p_SV, p_CA, p_RP, p_SR, p_PC, p_DI, p_CB, p_CL, p_CC, p_GL, p_SH,
        p_SM, p_CF, p_TA, p_IN, p_DE, p_PX, p_IT, p_RE, p_LO, p_TY, p_PD, p_OV, p_OD, p_GM;
    u16 p_FT, p_AM, p_DO, p_TP, p_SD, p_RK, p_HB, p_HI, p_AI, p_AP, p_YP, p_PL, p_LI, p_LP, p_DP, p_DL, p_NI, p_AF,
        p_YS, p_LS, p_SOT, p_T1, p_TTB, p_C1;  // the snapshot page
    u16 p_AR, p_VM, p_CY, p_RX, p_UN, p_QU, p_PW;
    u16 p_CD, p_CS, p_ADT, p_CX;                                                      // comment list
    u16 p_CRX, p_RCD, p_RCB, p_RVD, p_RVB, p_EXD, p_RND, p_DOC, p_STA, p_COM, p_PDF;  // document list
};

struct custledger_static : document::master_static {
    ars_pmt pmt;
    uchar homestate[4];
};

extern const document::MasterKind customers;
custledger_static* block();  // null until the screen has started
document::Master master();
void show_snapshot(document::Master& m);
