// What growers are to deliver over several seasons, and how they share it: the screen AP MULTI CONTRACT. Crops have the
// same seasons; the orders and grower contracts of each year name it.
#pragma once
#include "../../document/kept.h"
#include "../../trade/party_heads.h"
#include "../../trade/seed/growers.h"
#include "../../trade/seed/seasons.h"

namespace cropdeals
{

struct Prompts : document::kept_pmt {
    u16 p_POUND, p_VA, p_CF, p_CE, p_ST, p_NS, p_FS, p_EX, p_HP, p_LO, p_CY, p_FD, p_SN, p_FM, p_CC;
    u16 p_PA, p_MF, p_GL, p_DF, p_MP;              // beside the growers
    u16 p_CR, p_YR, p_AC, p_QN, p_UM, p_UP;        // its seasons
    u16 p_PU, p_WE, p_OC, p_IN, p_GE, p_EN, p_OR;  // usual for the variety
    u16 p_PO, p_SE, p_FI, p_AR, p_PP, p_PQ, p_CL, p_AP, p_AQ;
    u16 p_T1, p_T2, p_T3, p_T4;  // season by season
};

}  // namespace cropdeals

struct CropdealsStatic : document::kept_static {
    cropdeals::Prompts pmt;
};

namespace cropdeals
{

using document::Fate, document::Filed, document::Touched;

class Contract final : public document::On<document::Kept, &PWS::Cropdeals>
{
public:
    explicit Contract(PWS* pws);

    document::Counter counter() const override { return {"ap multi contract", "nm"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    void touches_to_mend(Touched& t) const override;
    bool mend() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    std::vector<DMA> parties_of(const Filed& filed) const override;  // all growers and landlords
    bool refuses() override;
    void touches(Touched& t) const override;
    void touches_when_deleted(Touched& t) const override;
    bool leave_others() override;
    bool write_own() override;
    bool take_back(Fate fate) override;
    void begin_copy() override { own_.left = {p_.p_CR, 1, rlget(nullptr, p_.p_CR, 1)}; }  // the new one is for another
    void keep_copy() override;
    std::unique_ptr<Kept> over(PWS* worker, document::kept_static& copy) const override;

    void enter_number();
    void enter_name();
    void enter_share();
    void enter_flags();
    void enter_variety();
    void enter_first_season();
    void enter_order();
    void enter_customer_contract();
    void enter_crop();
    void enter_measure();
    void refresh();
    void make_grower_contract();  // of the next season that has none

private:
    seed::GrowerPrompts growers() const { return {p_.p_NM, p_.p_PA, p_.p_MF, p_.p_GL, p_.p_DF, p_.p_MP, 0}; }

    void take_usual_conditions(MMD* variety);
    void take_grower(u16 line, DMA name, DMA before);

    // Orders of each year that name it
    std::vector<DMA> orders_shown() const;
    std::string orders_left_behind() const;  // told
    void show_orders(const std::vector<DMA>& orders);
    void sum_up_orders();
    DMA choose_order();
    bool suits(MMD* order);
    void store_orders(MMD* contract) const;
    std::string next_season() const;

    // Seasons
    std::array<u16, 6> season_columns() const;
    u16 seasons() const;
    void remove_season(u16 line);
    void number_seasons();
    void keep_said_once() const;
    bool lacks_season();
    Measure agreed_in(u16 line) const { return seed::agreed_in(nullptr, line, p_.p_UM, p_.p_HP); }
    std::vector<seed::Season> seasons_of(MMD* crop) const;
    std::string brought(const seed::Season& season, const Measure& in) const;
    bool says_brought(const std::vector<seed::Season>& sown, u16 line, const Measure& in) const;  // the line does
    void take_seasons(MMD* crop, u16 line, DMA former);
    trade::PartyHeads said_by(MMD* crop) const;
    void take_what_is_empty(MMD* crop, u16 line);
    void leave_crop(DMA address, u16 line) const;
    bool is_of_other_grower(MMD* crop);
    void say_bags(MMD* contract, DMA variety_before) const;
    bool tell_crops(const std::set<DMA>& crops, MMD* contract) const;  // null: it ends
};

void ini();
void IsProductionLocked(u16 dbcur, DMA contract);

}  // namespace cropdeals
