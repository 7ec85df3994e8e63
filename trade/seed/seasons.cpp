// Seasons of crops, and of the contracts under which they grow.
#include "seasons.h"
#include <regex>
#include "../goods.h"
#include "varieties.h"
#include "plain_text.h"
#include "rec/crop.h"
#include "rec/pcontract.h"

namespace seed
{

using namespace document;
namespace rc = rec::crop;
namespace pc = rec::pcontract;

i64 Season::pounds() const { return share(acres, rate, 10000); }

namespace
{

std::string year_text(u16 year) { return year ? std::to_string(year) : ""; }

bool has_year(std::span<const Season> seasons, u16 year)
{
    return std::ranges::find(seasons, year, &Season::year) != seasons.end();
}

i64 decimals_at(MMD* record, int field, u16 line)  // 4 of them
{
    return trade::decimals_in(fdget(record, field, line));
}

// What crops and contracts say alike, each in its own slots.
class Lines
{
public:
    virtual ~Lines() = default;
    virtual Season at(u16 line) const = 0;
    virtual u16 count() const = 0;
    virtual void put(u16 line, const Season& season) = 0;

    std::vector<Season> all() const
    {
        std::vector<Season> seasons;
        for (u16 line = 1, last = count(); line <= last; ++line) seasons.push_back(at(line));
        return seasons;
    }
    // false: what it said itself stays
    bool follow(DMA other, std::span<const Season> said, bool drops)
    {
        bool changed = false;
        const auto set = [&](u16 line, const Season& now) {
            if (line <= count() && at(line) == now) return;
            put(line, now);
            changed = true;
        };
        for (u16 line = 1; drops && line <= count(); ++line) {
            Season own = at(line);
            if (own.other != other || has_year(said, own.year)) continue;
            own.other = 0;
            set(line, own);
        }
        for (const Season& season : said) {
            const u16 line = place_of(season.year, other);
            Season now = line <= count() ? at(line) : Season{};
            now.year = season.year;
            now.other = other;
            now.acres = season.acres;
            if (!now.rate) now.rate = season.rate;
            set(line, now);
        }
        return changed;
    }

private:
    u16 place_of(u16 year, DMA other) const
    {
        const std::vector<Season> own = all();
        for (const Season wanted : {Season{year, 0, 0, other}, Season{0, 0, 0, other}, Season{year, 0, 0, 0}})
            for (size_t i = 0; i < own.size(); ++i)
                if (own[i].year == wanted.year && own[i].other == wanted.other) return u16(i + 1);
        return u16(own.size() + 1);
    }
};

class CropLines final : public Lines
{
public:
    explicit CropLines(MMD* crop) : crop_(crop) {}
    u16 count() const override
    {
        return std::max({fdlin(crop_, rc::season), fdlin(crop_, rc::acres), rllin(crop_, rc::contract)});
    }
    Season at(u16 line) const override
    {
        return {u16(sbtol(fdget(crop_, rc::season, line))), s8btd(fdget(crop_, rc::acres, line)),
                s8btd(fdget(crop_, rc::rate, line)), rlget(crop_, rc::contract, line)};
    }
    void put(u16 line, const Season& season) override
    {
        fdput(crop_, rc::season, line, year_text(season.year).c_str());
        fdput(crop_, rc::acres, line, std::to_string(season.acres).c_str());
        if (season.rate) fdput(crop_, rc::rate, line, std::to_string(season.rate).c_str());
        rlput(crop_, rc::contract, line, season.other);
    }

private:
    MMD* const crop_;
};

class ContractLines final : public Lines
{
public:
    explicit ContractLines(MMD* contract) : contract_(contract) {}
    u16 count() const override
    {
        return std::max({fdlin(contract_, pc::season), fdlin(contract_, pc::acres), fdlin(contract_, pc::quantity),
                         rllin(contract_, pc::crop)});
    }
    Season at(u16 line) const override
    {
        const i64 acres = decimals_at(contract_, pc::acres, line) / 100;
        return {year_at(line), acres, share(pounds_at(line), 1, acres), rlget(contract_, pc::crop, line)};
    }
    void put(u16 line, const Season& season) override
    {
        if (!fdlin(contract_, pc::season)) name_years();
        fdput(contract_, pc::season, line, year_text(season.year).c_str());
        fdput(contract_, pc::acres, line, trade::quantity_text(season.acres * 100).c_str());
        rlput(contract_, pc::crop, line, season.other);
        if (is_blank(fdget(contract_, pc::quantity, line)) && season.pounds()) {
            take_from_others(season);
            put_pounds(line, season.pounds() * 10000);
        }
    }

private:
    i64 pounds_at(u16 line) const  // 4 decimals
    {
        const Seed seed{rlget(contract_, pc::variety, 1), 0};
        return counted_in(seed, decimals_at(contract_, pc::quantity, line), agreed_in(contract_, line), {'L'});
    }
    void put_pounds(u16 line, i64 pounds)
    {
        const Seed seed{rlget(contract_, pc::variety, 1), 0};
        const i64 quantity = counted_in(seed, pounds, {'L'}, agreed_in(contract_, line));
        fdput(contract_, pc::quantity, line, trade::quantity_text(quantity).c_str());
    }

    // Of what was agreed for the season, the first field has all, and the next one brings what that doesn't.
    void take_from_others(const Season& season)
    {
        const DMA own = contract_->MMD_RCD->RCD_mlDMA;
        i64 brought = season.pounds() * 10000;
        for (u16 line = 1, last = count(); line <= last && brought > 0; ++line) {
            const DMA crop_at = rlget(contract_, pc::crop, line);
            if (!crop_at || crop_at == season.other || year_at(line) != season.year) continue;
            const Record crop(rcredf(get_thread_dbcur(), crop_at, rc::file));
            if (!crop) continue;
            const std::vector<Season> sown = seasons_with(seasons_of_crop(crop), own);
            const auto same = std::ranges::find(sown, season.year, &Season::year);
            if (same == sown.end() || !same->pounds()) continue;
            const i64 agreed = pounds_at(line);
            const i64 taken = std::min(agreed - same->pounds() * 10000, brought);
            if (taken <= 0) continue;
            put_pounds(line, agreed - taken);
            brought -= taken;
        }
    }
    void name_years()  // lines without a year count from the first one, but not beside others that have theirs
    {
        const std::vector<Season> own = all();
        for (size_t i = 0; i < own.size(); ++i)
            fdput(contract_, pc::season, u16(i + 1), year_text(own[i].year).c_str());
    }
    u16 year_at(u16 line) const
    {
        const auto typed = u16(sbtol(fdget(contract_, pc::season, line)));
        if (typed || fdlin(contract_, pc::season)) return typed;
        return u16(fixget<u16>(contract_, pc::first_season) + line - 1);
    }
    MMD* const contract_;
};

}  // namespace

std::vector<Season> seasons_of_crop(MMD* crop) { return CropLines(crop).all(); }
std::vector<Season> seasons_of_contract(MMD* contract) { return ContractLines(contract).all(); }

std::vector<Season> seasons_with(std::vector<Season> all, DMA other)
{
    std::erase_if(all, [other](const Season& season) { return season.other != other || !season.year; });
    return all;
}

Measure agreed_in(MMD* contract, u16 season, int unit, int package)
{
    const u16 said = is_blank(fdget(contract, unit, season)) ? u16(1) : season;
    return {measure_in(contract, unit, package, said).unit, text_in(contract, package)};
}

Measure agreed_in(MMD* contract, u16 season) { return agreed_in(contract, season, pc::unit, pc::package); }

// "2 1/4" is 2.25, and not 21/4; "1/2" alone is a half, and no one for a bag of two.
std::string with_decimals(std::string words)
{
    static const std::regex part(" *[0-9]/([2-9]|1[0-6]) *%? *");
    if (std::regex_match(words, part)) words = "0 " + trimmed(words);
    static const std::regex fraction("([0-9]{1,9}) +([0-9]{1,9})/([1-9][0-9]{0,8})");
    for (std::smatch found; std::regex_search(words, found, fraction);) {
        const i64 rest = share(std::stoll(found[2]), 10000, std::stoll(found[3]));
        words = found.prefix().str() + trade::quantity_text(std::stoll(found[1]) * 10000 + rest) + found.suffix().str();
    }
    return words;
}

PriceSaid price_said(const std::string& words, const Measure& in)
{
    const std::string written = with_decimals(words);
    static const std::regex two_numbers("[0-9.] +[0-9.][^,]*$");
    if (std::regex_search(written, two_numbers)) return {{}, in};  // "2 10"
    std::string text = without_blanks(written);
    for (size_t comma = 0; (comma = text.find(',', comma)) != text.npos; ++comma)
        if (std::ranges::count_if(text.substr(comma + 1, 3), isdigit) == 3) text.erase(comma, 1);  // 1,250.00
    const size_t comma = text.rfind(',');
    if (comma != text.npos && text.find_first_of("$.", comma) == text.npos) return {{}, in};  // "2,10", "POOL, 26"
    text.erase(0, comma + 1);
    std::erase(text, '$');
    const size_t end = std::min(text.find_first_not_of("0123456789."), text.size());
    const bool has_slash = text.substr(end).starts_with('/');
    const std::string of = text.substr(end + has_slash);
    if (std::count(text.begin(), text.begin() + ptrdiff_t(end), '.') > 1) return {{}, in};
    const std::optional<Measure> its = measure_typed(in, of);
    if (!its || (of.size() == 1 && !has_slash)) return {{}, in};  // "85c" are cents, not for a hundred thousand seeds
    return {UnitPrice(trade::decimals_in(ctext(text.substr(0, end).c_str()))), *its};
}

bool runs_in(MMD* contract, u16 year)
{
    const int first = fixget<u16>(contract, pc::first_season);
    const int seasons = fixget<u16>(contract, pc::seasons) + sbtol(fdget(contract, pc::more_seasons, 1));
    return year >= first && year < first + seasons;
}

bool follow_crop(MMD* contract, DMA crop, std::span<const Season> said)
{
    return ContractLines(contract).follow(crop, said, true);
}

bool follow_contract(MMD* crop, DMA contract, std::span<const Season> said)
{
    return CropLines(crop).follow(contract, said, true);
}

bool learn_seasons(MMD* crop, DMA crop_at, MMD* contract)
{
    std::vector<Season> lacks = seasons_with(seasons_of_contract(contract), crop_at);
    const DMA own = contract->MMD_RCD->RCD_mlDMA;
    const std::vector<Season> has = seasons_with(seasons_of_crop(crop), own);
    std::erase_if(lacks,
                  [&](const Season& season) { return !runs_in(contract, season.year) || has_year(has, season.year); });
    return CropLines(crop).follow(own, lacks, false);
}

}  // namespace seed
