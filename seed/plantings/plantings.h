// What a grower sows, and where: the screen CROP. Its land lists it, and production contracts have its seasons.
#pragma once
#include "../../document/kept.h"
#include "../../trade/seed/seasons.h"

namespace plantings
{

constexpr u16 note_count = 8;
using Notes = std::array<std::vector<std::string>, note_count>;

struct Prompts : document::kept_pmt {
    u16 p_AD, p_VA, p_DV, p_LA, p_31, p_41;
    u16 p_SE, p_AC, p_RA, p_CT;  // season lines
    u16 p_TA, p_TQ;
    u16 p_N1;  // of eight notes: what the land says, and behind it the crop's own
};

}  // namespace plantings

struct PlantingsStatic : document::kept_static {
    plantings::Prompts pmt;
};

namespace plantings
{

using document::Fate, document::Filed, document::Touched;

class Crop final : public document::On<document::Kept, &PWS::Plantings>
{
public:
    explicit Crop(PWS* pws);

    document::Counter counter() const override { return {"crop", "in"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    void look_up(u16 prompt) override;
    void touches_to_mend(Touched& t) const override;
    bool mend() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(Touched& t) const override;
    bool write_own() override;
    bool take_back(Fate fate) override;
    void after_filing() override;
    i32 search_own(const Filed& filed, u16 prompt) override;

    void enter_grower();
    void enter_variety();
    void enter_land();
    void enter_contract();
    void enter_quantity();
    void double_line();  // adds up, too, when one is deleted

private:
    u16 seasons() const;
    void show_totals();
    void show_notes(MMD* land, const Notes& own);
    Notes notes_without(MMD* land) const;
    bool learn_seasons(MMD* crop) const;
    void store_contracts(MMD* crop) const;
    bool tell_contracts(const std::set<DMA>& contracts, MMD* crop) const;  // null: it ends
    bool belongs_to_grower(MMD* contract);
    bool is_of_variety(MMD* contract);
};

void ini();

}  // namespace plantings

// For lists: on which line of its contract a load of a receiver has grown, and the clean pounds of all its loads from there,
// with 4 decimals. They stand at the first one.
i16 harvested_on(DMA receiver, i16 load);
i64 harvested(DMA receiver, i16 load);
