// Shares of growers and landlords.
#include "growers.h"
#include "operation.h"
#include "../goods.h"
#include "plain_text.h"
#include "seasons.h"
#include "rec/process.h"
#include "rec/ap.h"
#include "rec/name.h"

namespace seed
{

using namespace document;
namespace po = rec::seed_po;

std::vector<GrowerShare> growers_on(MMD* contract, const GrowerSlots& slots)
{
    std::vector<GrowerShare> growers;
    for (u16 line = 1, last = rllin(contract, slots.names); line <= last; ++line)
        if (const DMA name = rlget(contract, slots.names, line))
            growers.push_back(
                {name, sbtol(fdget(contract, slots.share, line)), u16(sbtol(fdget(contract, slots.flags, line)))});
    return growers;
}

void store_growers(MMD* contract, std::span<const GrowerShare> growers, const GrowerSlots& slots)
{
    empty_relation(contract, slots.names);
    for (const int field : {slots.share, slots.flags}) fdput(contract, field, 0, "");
    u16 line = 0;
    for (const GrowerShare& grower : growers) {
        rlput(contract, slots.names, ++line, grower.name);
        if (grower.share) fdput(contract, slots.share, line, std::to_string(grower.share).c_str());
        fdput(contract, slots.flags, line, std::to_string(grower.flags).c_str());
    }
}

namespace
{

struct Mark {
    u16 GrowerPrompts::*prompt;
    u16 flag;
    const char *on, *off;
};
constexpr Mark marks[] = {{&GrowerPrompts::member, po::f_member, "M", ""},
                          {&GrowerPrompts::grower, po::f_grower, "G", "L"},
                          {&GrowerPrompts::deferred, po::f_deferred, "D", ""},
                          {&GrowerPrompts::price, po::f_contract_price, "C", "P"},
                          {&GrowerPrompts::gn, po::f_gn, "G", "N"}};

}  // namespace

void show_growers(u16 dbcur, std::span<const GrowerShare> growers, const GrowerPrompts& prompts)
{
    u16 line = 0;
    for (const GrowerShare& grower : growers) {
        ++line;
        const Record name(rcredf(dbcur, grower.name, rec::name::file));
        set_link(prompts.name, line, name ? fdget(name, rec::name::id, 1) : nullptr, grower.name);
        if (!on_screen(prompts.share)) return;
        if (grower.share) set_line(prompts.share, line, std::to_string(grower.share).c_str());
        for (const Mark& mark : marks)
            if (const u16 prompt = prompts.*mark.prompt; on_screen(prompt))
                set_line(prompt, line, grower.flags & mark.flag ? mark.on : mark.off);
    }
}

void propose_marks(MMD* vendor, const GrowerPrompts& prompts)
{
    const bool is_member = CheckFlagString(fdget(vendor, rec::ap::codes, 1), "F");
    const bool is_deferred = !is_blank(fdget(vendor, rec::ap::da, 1));
    if (on_screen(prompts.member)) {
        set_line(prompts.member, 1, is_member ? "M" : "");
        set_line(prompts.price, 1, is_member ? "P" : "");
    }
    if (on_screen(prompts.deferred)) set_line(prompts.deferred, 1, is_deferred ? "D" : "");
}

void show_second_grower(u16 dbcur, u16 name_prompt, u16 address_prompt)
{
    const Record name(rcredf(dbcur, rlget(nullptr, name_prompt, 2), rec::name::file));
    set(address_prompt, name ? address_line(name).c_str() : "");
}

std::vector<GrowerShare> growers_typed(const GrowerPrompts& prompts)
{
    std::vector<GrowerShare> growers;
    const bool has_shares = on_screen(prompts.share);
    for (u16 line = 1, last = has_shares ? rllin(nullptr, prompts.name) : u16(1); line <= last; ++line) {
        GrowerShare grower{rlget(nullptr, prompts.name, line)};
        if (!grower.name) continue;
        if (has_shares) grower.share = sbtol(text_of(prompts.share, line));
        for (const Mark& mark : marks) {
            const u16 prompt = prompts.*mark.prompt;
            const uchar typed = on_screen(prompt) ? text_of(prompt, line)[0] : uchar(0);
            // Who is not said to own the land grows on it.
            const bool is_on = mark.flag == po::f_grower ? typed != mark.off[0] : typed == uchar(mark.on[0]);
            if (has_shares && is_on) grower.flags |= mark.flag;
        }
        if (has_shares && !(grower.flags & po::f_member)) grower.flags |= po::f_contract_price;  // the pool is theirs
        growers.push_back(grower);
    }
    return growers;
}

std::string doubt_about_shares(std::span<const GrowerShare> growers)
{
    i32 total = 0;
    for (const GrowerShare& grower : growers) total += grower.share;
    if (total == whole_share || growers.empty() || (growers.size() == 1 && !total)) return {};
    if (!total) return "Who gets how much of this crop? Nobody has a share yet.";
    return "The shares are " + trade::quantity_text(i64(total) * 100) + " % together, not 100 %.";
}

void spread_shares(u16 prompt, u16 line)
{
    const auto at = [&](u16 n) { return sbtol(text_of(prompt, n)); };
    const auto put = [&](u16 n, i32 share) { set_line(prompt, n, std::to_string(share).c_str()); };
    if (at(line) < 0) put(line, 0);
    i32 total = 0;
    for (u16 n = 1, last = fdlin(nullptr, prompt); n <= last; ++n) total += at(n);
    if (total == whole_share) return;
    const u16 next = u16(line + 1);
    const i32 left = at(next) + whole_share - total;
    put(next, std::max(left, 0));
    if (left >= 0) return;
    const i32 first = at(1) + left;
    put(1, std::max(first, 0));
    if (first < 0) put(line, at(line) + first);  // more than there is
}

std::string figure_in(std::string words)
{
    std::erase(words, '%');
    words = trimmed(words);
    if (words.find('/') != words.npos) return with_decimals(words.find(' ') == words.npos ? "0 " + words : words);
    const size_t comma = words.find(',');
    const bool is_thousands = comma != words.npos && std::ranges::count_if(words.substr(comma + 1), isdigit) == 3;
    if (is_thousands) words.erase(comma, 1);
    std::ranges::replace(words, ',', '.');
    return words;
}

// The laboratory's slip says both: who types them once all trucks are weighed goes on to the dirt, not to the next truck.
void take_test(PWS* pws, u16 moisture, u16 dirt)
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    set_line(column, line, figure_in(text_in(nullptr, column, line)).c_str());
    const bool lacks_dirt = on_screen(dirt) && is_blank(text_of(dirt, line));
    if (column == moisture && lacks_dirt && pws->G_action == EXIT_ENTER) go_to(pws, dirt, line);
}

std::string percent_on_file(const std::string& typed)
{
    return typed.empty() || typed.find('.') != typed.npos ? typed : typed + ".";
}

// On a receiver all loads are of one contract.
DMA contract_of(MMD* process, u16 line)
{
    namespace pr = rec::process;
    if (Operation::on_made(process, line).leaves_contracts) return 0;
    const DMA own = rlget(process, pr::contract, line);
    return own || !(fixget<u16>(process, pr::status) & pr::f_receiver) ? own : rlget(process, pr::contract, 1);
}

}  // namespace seed
