// Journal entries: screen GJ, with stock that comes and goes IC, with stock for jobs INVJOB.
#pragma once
#include "../../trade/goods.h"
#include "../../trade/billed.h"
#include "../../document/posted.h"
#include "rec/gj.h"

namespace journalbook
{

struct Prompts : document::posted_pmt {
    u16 p_POUND, p_RE, p_TD, p_TC, p_BB, p_UC;
    u16 p_AC, p_DR, p_CR, p_DS, p_QU, p_QO, p_IN, p_UP, p_JAM, p_JBD, p_JBR;  // columns of the lines
};

}  // namespace journalbook

enum : u16 { GJ_PLAIN, GJ_STOCK, GJ_JOBS };

struct journalbook_static : document::posted_static {
    journalbook::Prompts pmt;
    GL glwip;          // work in process; looked up when it is needed
    u16 gj_ic;         // which of the three screens
    u16 billed_whole;  // line whose amount to bill was typed before its quantity: it is for all of them
};

namespace journalbook
{

class Journal final : public document::On<trade::MovingDocument, &PWS::gjs>
{
public:
    explicit Journal(PWS* pws);

    document::Counter counter() const override;
    const char* taken_by(ctext number) const override;
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    bool is_hidden(MMD* document) const override;
    bool stays_as_filed() override;
    void put_defaults() override;
    void show_own() override;
    std::string described_by() const override;
    u16 links_behind(u16 prompt) const override;
    const char* says_nothing() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate fate) override;
    const trade::GoodsSlots* goods_slots() const override;
    bool objects(document::Fate fate) override;
    void keep_copy() override;
    i32 search_own(const document::Filed& filed, u16 prompt) override;

    void clear_entry();
    std::vector<trade::Goods> goods_on_file() const;  // with what was posted for them

    // Prompts
    void enter_name();
    void enter_day();
    void enter_account();
    void enter_amount();
    void enter_item();
    void take_before_opening(void (Journal::*enter)());
};

void ini();

trade::BilledColumns billed_columns();
u16 lines_used();
Quantity quantity_at(u16 line);   // negative when issued; 0 = none typed
trade::Goods goods_at(u16 line);  // item, its parts and the quantity
bool keeps_balances();            // "BB": the amounts typed are the balances the accounts shall have
void show_sums();
void show_name(MMD* name);

}  // namespace journalbook
