// Employees: screen EMP.
#pragma once
#include "../../document/named.h"
#include "../../document/photos.h"
#include "../../trade/payroll.h"
#include "rec/emp.h"

struct emps_pmt : document::named_pmt {
    u16 p_SS, p_FLAGS, p_MS, p_WI, p_DE, p_EX, p_94, p_EI, p_Y1;  // person, withholding
    u16 p_PR, p_SL, p_UP, p_PE, p_PS, p_HD, p_CA;                 // pay
    u16 p_YG, p_YP, p_YB, p_YI, p_YE, p_YN;                       // this year
    u16 p_GD, p_TG, p_DF, p_DQ, p_DW, p_TX, p_DC, p_DG, p_CG;     // payroll accounts, deductions
    u16 p_WC, p_WR, p_WGL, p_DD4, p_DD5;                          // wage codes, direct deposit
    u16 p_CD, p_CI, p_EC, p_PH, p_X1, p_X2, p_X3;                 // comments, photos
};

struct staffbook_static : document::named_static {
    emps_pmt pmt;
    u16 decimals;      // of pay rates
    u16 rate_setting;  // what the company says of them
    u16 id_is_ssn;     // employees are known by their social-security number
    document::photo_static photos;
};

namespace staffbook
{

class Employee final : public document::On<document::Named, &PWS::emps>
{
public:
    explicit Employee(PWS* pws);

    bool for_list = false;  // who has left stands in none

    void look_up(u16 prompt) override;
    document::Counter counter() const override;
    bool may_be_mine(const uchar* key) const override;
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;
    void put_defaults() override;
    void put_further_defaults() override;
    void put_role_defaults() override;
    void show_role() override;
    void shown() override;
    void write_role() override;
    void show_history() override {}
    i64 balance(MMD*) const override { return 0; }
    std::vector<document::CommentList> lists() const override;
    u16 expand_source(u16 page) const override;
    u16 page_of(u16 source) const override;
    bool lacks_more() override;
    bool asks_new_role() const override { return false; }
    bool asks_twice() const override { return false; }
    void keep_copy() override;

    // Prompts
    void enter_id();  // or the social-security number
    void enter_exemption();
    void enter_account();
    void enter_deduction();
    void enter_deposit();
    void enter_wage_code();
    void add_up_year();
    void go_to_payroll();
    void turn_page();

    document::Photos photos();

private:
    bool takes_id_from(const uchar* typed);
    void warn_of_same_ssn();
    void put_accounts();
};

void ini_G_staffbook();

#pragma GCC visibility push(default)
// What the form of photos prints: the enlarged one, as wide as the form says.
uchar* print_emppix(uchar* out, uchar* size, uchar* work);
#pragma GCC visibility pop

// A code of the company's table, chosen from the list of those that begin as typed; empty = none.
std::optional<trade::WageCode> pick_wage_code(PWS* pws, ctext typed);

}  // namespace staffbook
