// Customers: screen AR.
#pragma once
#include "../../document/named.h"
#include "rec/ar.h"

// Declares what the customer screen works with: the prompt numbers, the block that holds them, and
// the class that acts on them. custledger_static keeps an ars_pmt next to the state of the
// session, and Customer overrides the steps of the common Named document where customers differ.
// ini prepares the block and starts a Customer on it.
struct ars_pmt : document::named_pmt {
    u16 p_PR, p_TR, p_SV, p_CA, p_PC, p_CL, p_CC, p_GL, p_SH, p_SM, p_TA, p_IN, p_DE, p_PX, p_LO, p_TY, p_AR;
    u16 p_FT, p_AM, p_DO, p_TP, p_SD, p_RK, p_HB, p_HI, p_AI, p_AP, p_YP, p_PL, p_LI, p_LP, p_DP, p_DL, p_NI, p_AF,
        p_YS, p_LS, p_SOT, p_T1, p_TTB, p_C1;                                         // the history page
    u16 p_CD, p_CS, p_ADT, p_CX;                                                      // comment list
    u16 p_CRX, p_RCD, p_RCB, p_RVD, p_RVB, p_EXD, p_RND, p_DOC, p_STA, p_COM, p_PDF;  // document list
};

struct custledger_static : document::named_static {
    ars_pmt pmt;
    // Set once by ini; Customer::is_hidden and tell_hidden both go by it.
    u16 limitsalesmanview;  // this user sees the customers of his own salesmen only
};

extern const document::Kind customers;

// Bound to the block at PWS::ars, so the state lives there rather than in the object.
class Customer final : public document::On<document::Named, &PWS::ars>
{
public:
    explicit Customer(PWS* pws);

    void look_up(u16 prompt) override;
    bool is_hidden(MMD* name) const override;
    void tell_hidden() override;
    const char* wrong_type(u16 prompt, u32 type) const override;
    void put_role_defaults() override;
    void show_role() override;
    bool lacks_more() override;
    void write_role() override;
    void show_history() override;
    i64 balance(MMD* customer) const override;
    std::vector<document::CommentList> lists() const override;
    u16 expand_source(u16 page) const override;
    u16 page_of(u16 source) const override;
    void resolve_key(u16 prompt) override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;

    // Prompts
    void enter_terms();
    void enter_special_price();  // item, category or product line
    void tell_earlier_price(u16 line);
    void enter_price_level();
    void enter_location();
    void open_item();
    void open_document();
    void turn_page();

private:
    void show_special_prices();
    void write_special_prices();
};

// Showing, writing and code_text's callers must agree on this. Only capitals count: 'c' would be
// an item.
inline bool is_code(uchar kind) { return kind == 'C' || kind == 'P'; }  // else a special price is for an item
std::string code_text(uchar kind, ctext code);

void ini();
void ImportCustomers();
void SnapShot();
#pragma GCC visibility push(default)
// C linkage and default visibility keep the plain name visible outside the library.
extern "C" uchar* RWSnapShot(u16 dbcur, DMA nameDMA, u16 flg, uchar* data);
#pragma GCC visibility pop
