// Growers and landlords who share a contract, line by line: on seed contracts, production contracts and receivers.
#pragma once
#include <span>
#include "../../document/document.h"
#include "rec/pcontract.h"
#include "rec/seed_po.h"

#pragma GCC visibility push(default)
namespace seed
{

constexpr i32 whole_share = 10000;

struct GrowerShare {
    DMA name = 0;
    i32 share = 0;  // 100 % = 10,000; 0: none was typed, which is all of it where there is nobody else
    u16 flags = 0;  // rec::seed_po::f_member and on
    bool operator==(const GrowerShare&) const = default;
};

struct GrowerSlots {
    u16 names;
    int share, flags;
};
constexpr GrowerSlots contract_growers = {rec::seed_po::vendor, rec::seed_po::share, rec::seed_po::grower_flags};
constexpr GrowerSlots production_growers = {rec::pcontract::growers, rec::pcontract::share,
                                            rec::pcontract::grower_flags};

std::vector<GrowerShare> growers_on(MMD* contract, const GrowerSlots& slots = contract_growers);
void store_growers(MMD* contract, std::span<const GrowerShare> growers, const GrowerSlots& slots = contract_growers);

// Their prompts on a screen: "NM" or "NA", "PA", "MF", "GL", "DF", "MP" and "GN", a letter for each mark. A screen without
// shares has the first one only.
struct GrowerPrompts {
    u16 name, share, member, grower, deferred, price, gn;
};
void show_growers(u16 dbcur, std::span<const GrowerShare> growers, const GrowerPrompts& prompts);
// What is known of the first one: whether he is a member, and is paid later.
void propose_marks(MMD* vendor, const GrowerPrompts& prompts);
// While the first one is taken out: whom it is with then.
void show_second_grower(u16 dbcur, u16 name_prompt, u16 address_prompt);
std::vector<GrowerShare> growers_typed(const GrowerPrompts& prompts);

// For whoever files it, since the crop is paid months later. Empty: all of it belongs to somebody.
std::string doubt_about_shares(std::span<const GrowerShare> growers);

std::string figure_in(std::string words);  // "9,5", "9 1/2" and "9.5%" are 9.5, "9,000" is 9000
void take_test(PWS* pws, u16 moisture, u16 dirt);
std::string percent_on_file(const std::string& typed);  // without a point they are tenths there

DMA contract_of(MMD* process, u16 line);  // on which it was received

// After a share was typed on a line: all of them are 10,000 together, and none is below 0.
void spread_shares(u16 share_prompt, u16 line);

}  // namespace seed
#pragma GCC visibility pop
