// Vendors: screen AP.
#pragma once
#include "../../document/named.h"
#include "rec/ap.h"

struct aps_pmt : document::named_pmt {
    u16 p_TR, p_RT, p_VF, p_SH, p_GL, p_AP, p_VC, p_CD, p_CX;
    u16 p_FT, p_AM, p_DO, p_TP, p_SD, p_RK, p_HB, p_HI, p_AI, p_LI, p_LP, p_DP, p_DL, p_NI;  // the history page
};

struct vendledger_static : document::named_static {
    aps_pmt pmt;
};

class Vendor final : public document::On<document::Named, &PWS::aps>
{
public:
    explicit Vendor(PWS* pws);

    void look_up(u16 prompt) override;
    const char* wrong_type(u16 prompt, u32 type) const override;
    bool refuses() override;
    void put_role_defaults() override;
    void show_role() override;
    void write_role() override;
    void show_history() override;
    i64 balance(MMD* vendor) const override;
    std::vector<document::CommentList> lists() const override;
    u16 expand_source(u16 page) const override;
    u16 page_of(u16 source) const override;

    void enter_terms();
    void turn_page();
};

void ini_G_vendledger();
void VendorSnapshot();
#pragma GCC visibility push(default)
extern "C" uchar* RWVendorSnapshot(u16 dbcur, DMA nameDMA, u16 flg, uchar* data);
#pragma GCC visibility pop
