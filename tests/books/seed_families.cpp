// Sub-lots and their masters, changed in any way: whoever has prices or tests of his own keeps them, the others have
// their master's, and what the screen shows is what an invoice asks. Read and weighed here without the programs' help.
#include <cmath>
#include <optional>
#include "accounting.h"
#include "agreement.h"
#include "seed_day.h"
#include "rec/lot.h"
#include "rec/variety.h"

namespace
{

struct Price {
    std::string level;
    double from, cents;  // pounds, and for one of them
    bool is_of_a_pound, is_of_a_bag;
};
struct Card {
    std::vector<Price> prices;
    std::string germination, purity;  // all that was tested
    double on_hand = 0;               // pounds
    double live = 0;                  // percent that is pure and germinates
    bool is_clear = true;             // in weights alone, with bags of a known size
};

bool is_bag(const std::string& unit) { return unit.size() > 1 || unit == "U" || unit == "E"; }

double pounds(const std::string& unit, const std::string& package)
{
    if (is_bag(unit)) {
        const std::string& bag = unit.size() > 1 ? unit : package;
        return bag.ends_with("LB") ? std::atof(bag.c_str()) : 0;
    }
    return unit.empty() || unit == "L" ? 1 : unit == "K" ? 1000 / 453.5924 : unit == "B" ? 60 : 0;
}

bool is_alike(const Card& one, const Card& other)  // but for what counting in other bags rounds
{
    return std::ranges::equal(one.prices, other.prices, [](const Price& a, const Price& b) {
        return a.level == b.level && std::abs(a.from - b.from) <= 60 && std::abs(a.cents - b.cents) <= 0.02;
    });
}

std::string told_of(const Card& card)
{
    std::string text;
    for (const Price& price : card.prices)
        text += " " + price.level + std::to_string(price.cents) + " from " + std::to_string(price.from);
    return text;
}

// The highest beginning that he reaches, of his level or of none; a price for a pound comes before that of a bag, or of
// another weight, unless that begins later and is cheaper, and his own before one for everybody that is no cheaper. Whom
// none fits pays what others ask: the master, then the variety.
std::optional<double> asked(const Card& card, const std::string& level, double quantity)
{
    std::vector<Price> reached;
    for (const Price& price : card.prices)
        if ((price.level.empty() || price.level == level) && price.from <= quantity) reached.push_back(price);
    for (const std::string& whose : {std::string(), level}) {
        const auto is_his = [&](const Price& one) { return one.level == whose && one.is_of_a_pound; };
        const auto pound =
            std::ranges::max_element(reached, {}, [&](const Price& one) { return is_his(one) ? one.from : -1.0; });
        if (pound == reached.end() || !is_his(*pound)) continue;
        std::erase_if(reached, [&, its = *pound](const Price& one) {
            return one.level == whose && !one.is_of_a_pound &&
                   (one.is_of_a_bag || one.from <= its.from || one.cents >= its.cents);
        });
    }
    const auto highest = [&](auto rank) { return std::ranges::max_element(reached, {}, rank); };
    const auto own = highest([](const Price& one) { return std::pair(!one.level.empty(), one.from); });
    if (own != reached.end() && !own->level.empty())
        std::erase_if(reached, [his = own->cents](auto& one) { return one.level.empty() && one.cents >= his; });
    const auto best = highest([](const Price& one) { return std::pair(one.from, !one.level.empty()); });
    return best != reached.end() ? std::optional(best->cents) : std::nullopt;
}

class Family
{
public:
    Family(SeedDay& day, DMA variety, std::map<DMA, std::string> lots)
        : day_(day),
          variety_(variety),
          name_(line_of(Record(rcred(0, variety)), rec::variety::number)),
          lots_(std::move(lots)),
          at_(day.clerk("lotbook", "LOT"))
    {
    }

    std::string change()
    {
        const std::map<DMA, Card> before = cards();
        const DMA lot = day_.chance(20) ? 0 : std::next(lots_.begin(), day_.any(u32(lots_.size())))->first;
        std::map<DMA, Card> wanted = before;
        const bool is_filed = lot ? change_lot(lot, wanted[lot]) : change_variety();
        const std::map<DMA, Card> now = cards();
        for (const auto& [one, card] : now) {
            compare(one, card, wanted.at(one), now);
            if (is_filed && !card.prices.empty() && card.is_clear) sell(one, card);
        }
        at_.press("clear");
        return told_;
    }

private:
    void show(DMA lot) const
    {
        at_.press("clear");
        at_.type("IN", 1, name_, "inventory");
        at_.type("NM", 1, lots_.at(lot), "number");
    }

    std::string package() const
    {
        const Record master(rcred(0, at_.link("MS", 0))), variety(rcred(0, variety_));
        for (const std::string& text :
             {at_.text("HP"), line_of(master, rec::lot::package), line_of(variety, rec::variety::package2)})
            if (!text.empty()) return text;
        return line_of(variety, rec::variety::package);
    }

    Card card() const
    {
        Card card;
        const std::string unit = at_.text("UM"), bag = package();
        card.on_hand = double(at_.cents("OH", 1)) / 10000 * pounds(unit, bag);
        card.live = double(at_.cents("PP", 1)) / 100;
        card.is_clear = pounds(unit, bag) != 0;
        for (u16 line = 1; line <= 5; ++line) {
            for (const char* const column : {"DT", "PE", "HS", "129", "CG"})
                card.germination += at_.text(column, line) + "|";
            for (const char* const column : {"PD", "PU", "OC", "WS", "IR"}) card.purity += at_.text(column, line) + "|";
            const i64 price = at_.cents("SP", line);
            const std::string in = at_.text("UP", line);
            const double weight = pounds(in.empty() ? unit : in, bag);
            card.is_clear &= weight != 0 || !price;
            if (price && weight)
                card.prices.push_back({at_.text("PL", line), double(at_.cents("QB", line)) * weight,
                                       double(price) / weight / 100, std::abs(weight - 1) < 1e-6,
                                       is_bag(in.empty() ? unit : in)});
        }
        return card;
    }

    std::map<DMA, Card> cards() const
    {
        std::map<DMA, Card> all;
        for (const auto& [lot, number] : lots_) {
            show(lot);
            all[lot] = card();
        }
        return all;
    }

    void type(Clerk& at, u32 percent, const char* label, u16 line, const std::string& text, const char* function)
    {
        if (!day_.chance(percent)) return;
        at.type(label, line, text, function);
        told_ += " " + std::string(label) + "." + std::to_string(line) + "=" + text;
    }

    bool change_lot(DMA lot, Card& typed)
    {
        show(lot);
        told_ = "changes " + name_ + "." + lots_.at(lot);
        type(at_, 30, "UM", 1, std::string(1, "LUKB"[day_.any(4)]), "unit_of_measure");
        type(at_, 30, "HP", 1, day_.one_of<std::string>({"25LB", "50LB", "100LB", "", ""}), "unit_of_measure");
        const u16 line = at_.text("SP").empty() ? u16(1) : u16(1 + day_.any(2));
        if (day_.chance(40)) {
            type(at_, 100, "SP", line, std::to_string(10000 + day_.any(3000000)), "price_pc");
            type(at_, 30, "PL", line, day_.one_of<std::string>({"", "D", "R"}), nullptr);
            type(at_, 30, "QB", line, day_.one_of<std::string>({"", "200", "5000"}), nullptr);
            type(at_, 30, "UP", line, day_.one_of<std::string>({"", "L", "U", "25LB"}), nullptr);
        }
        type(at_, 20, "PE", 1, std::to_string(60 + day_.any(30)), "germ_pure");
        if (!at_.text("PE").empty()) type(at_, 10, "HS", 1, std::to_string(day_.any(9)), "germ_pure");
        type(at_, 15, "PU", 1, std::to_string(9000 + day_.any(900)), "germ_pure");
        type(at_, 25, "MS", 1, day_.chance(80) ? lots_.begin()->second : "", "from_lot");
        type(at_, 20, "CO", 1, "Keep dry", nullptr);
        Card now = card();
        now.is_clear &= typed.is_clear;  // else his first package says how large the bags have always been
        at_.press("file");
        if (!at_.text("IN").empty()) return false;  // refused
        typed = now;
        return true;
    }

    bool change_variety()
    {
        told_ = "changes " + name_;
        Clerk& at = day_.clerk("varietybook", "INVENTORY");
        at.show(name_);
        type(at, 30, "UM", 1, day_.one_of<std::string>({"L", "U", "K"}), nullptr);
        type(at, 60, "P2", 1, day_.one_of<std::string>({"25LB", "50LB", "100LB"}), nullptr);
        type(at, 30, "PK", 1, day_.one_of<std::string>({"25LB", "50LB", "100LB"}), nullptr);
        at.press("file");
        at.press("clear");
        at.show("ADVICE");  // waits for it
        at.press("clear");
        return true;
    }

    void wrong(DMA lot, const std::string& what)
    {
        day_.wrong("after someone " + told_ + ", " + name_ + "." + lots_.at(lot) + " " + what);
    }

    void compare(DMA lot, const Card& card, const Card& stood, const std::map<DMA, Card>& now)
    {
        const Record record(rcred(0, lot));
        const auto master = now.find(rlget(record, rec::lot::master, 1));
        const auto wanted = [&](int field) -> const Card& {
            return master == now.end() || *fdget(record, field, 0) ? stood : master->second;
        };
        if (stood.is_clear && card.is_clear && std::abs(stood.on_hand - card.on_hand) > 0.1)
            wrong(lot, "has " + std::to_string(card.on_hand) + " pounds and not " + std::to_string(stood.on_hand));
        const double sold_as = GetLotPLS(lot) * 100;  // 0: nobody has tested it
        if (sold_as != 0 && master != now.end() && std::abs(sold_as - card.live) > 0.015)
            wrong(lot, "shows " + std::to_string(card.live) + " % alive and goes with " + std::to_string(sold_as));
        const Card& priced = wanted(rec::lot::price);
        if (priced.is_clear && card.is_clear && !is_alike(card, priced))
            wrong(lot, "has the prices" + told_of(card) + " instead of" + told_of(priced));
        for (const auto& [tests, field] :
             {std::pair{&Card::germination, rec::lot::germination}, {&Card::purity, rec::lot::purity}})
            if (card.*tests != wanted(field).*tests)
                wrong(lot, "has the tests " + card.*tests + " instead of " + wanted(field).*tests);
    }

    void sell(DMA lot, const Card& card)
    {
        Clerk& at = day_.clerk("bloominvoice", "SI");
        at.press("clear");
        at.type("IN", 1, name_ + "." + lots_.at(lot), "inventory");
        at.type("UM", 1, "L", "quantity");
        for (const char* const level : {"D", "R"})
            for (const int quantity : {50, 5000000}) {
                at.type("QO", 1, std::to_string(quantity), "quantity");
                at.type("PC", 1, level, "quantity");
                const double found = double(at.cents("UP", 1)) / 100;
                const std::optional<double> right = asked(card, level, quantity);
                if (right && std::abs(found - *right) > 0.02)
                    wrong(lot, "costs " + std::to_string(found) + " cents and not " + std::to_string(*right) + " at " +
                                   level + " for " + std::to_string(quantity) + " pounds");
            }
        at.press("clear");
    }

    SeedDay& day_;
    const DMA variety_;
    const std::string name_;
    const std::map<DMA, std::string> lots_;
    Clerk& at_;  // who looks after the lots
    std::string told_;
};

std::string change(SeedDay& day)
{
    std::map<DMA, std::map<DMA, std::string>> lots;
    std::vector<DMA> varieties;  // those with more lots come more often
    each(rec::lot::file, [&](DMA at, MMD* lot) {
        varieties.push_back(rlget(lot, rec::lot::variety, 1));
        lots[varieties.back()][at] = line_of(lot, rec::lot::number);
    });
    const DMA variety = day.one_of(varieties);
    return Family(day, variety, lots[variety]).change();
}

const SeedMove changing("lots, families", change);

}  // namespace
