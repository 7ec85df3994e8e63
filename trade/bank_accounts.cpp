/*
 * Keeps the choice of bank accounts on a screen's prompt in step with the accounts on file. The
 * choices are one text in the preset of the loaded screen record, "number;description" each,
 * parted by \xFE; both public functions read it afresh. Renewing swaps entries where they stand,
 * so the others keep their places. Renew before asking for a place, since places are found by the
 * number alone.
 */
#include "bank_accounts.h"
#include <sstream>
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/one.h"
#include "rec/screen.h"

namespace trade
{

static std::vector<std::string> listed_on(u16 prompt)  // "1000;Cash in bank"
{
    std::vector<std::string> choices;
    std::istringstream list{std::string(ctext(fdget(krt_pws()->screenMMD, rec::screen::preset, prompt)).line())};
    for (std::string choice; std::getline(list, choice, '\xFE');) choices.push_back(choice);
    return choices;
}

static std::string number_in(const std::string& choice) { return choice.substr(0, choice.find(';')); }

// That could stand there, too: the usual one first, and not that of cards.
static std::vector<std::string> others_on_file(u16 dbcur, const GL& usual, std::span<const std::string> listed)
{
    const DMA of_cards = company_account(Record(rcone(dbcur, rec::one::company)), rec::company::l_card).gl;
    std::vector<std::string> others;
    const auto add = [&](DMA at) {
        const Record account(rcredf(dbcur, at, rec::gl::file));
        // The usual bank is taken even if it isn't marked as cash; the others have to be.
        if (!account || (at != usual.gl && !(fixget<u32>(account, rec::gl::type) & rec::gl::f_cash))) return;
        const std::string choice = text_in(account, rec::gl::number) + ";" + text_in(account, rec::gl::description);
        if (std::ranges::find(listed, choice) == listed.end()) others.push_back(choice);
    };
    add(usual.gl);
    uchar key[64] = {};
    for (DMA at = ixstep(dbcur, gbl->glix1[dbcur], key, 0); at; at = ixstep(dbcur, gbl->glix1[dbcur], key, 1))
        if (at != usual.gl && at != of_cards) add(at);
    return others;
}

void renew_bank_accounts(u16 dbcur, u16 prompt, const GL& usual)
{
    const std::vector<std::string> choices = listed_on(prompt);
    const Record bank(rcredf(dbcur, usual.gl, rec::gl::file));
    const bool is_new = bank && std::ranges::find(choices, text_in(bank, rec::gl::number), number_in) == choices.end();
    const auto gives_way = [&](const std::string& choice) {
        // Compares addresses to know the first choice, so gives_way must be handed the elements of
        // choices themselves; a copy would not match.
        return (is_new && &choice == &choices.front()) ||
               !find_text(dbcur, gbl->glix1[dbcur], number_in(choice).c_str());
    };
    if (std::ranges::none_of(choices, gives_way)) return;
    const std::vector<std::string> others = others_on_file(dbcur, usual, choices);
    size_t next = 0;
    std::string now;
    // With A, B, C listed, B gone and X on file, this gives A, X, C. Once the others run out, the
    // old entry stays.
    for (const std::string& choice : choices)
        now += (now.empty() ? "" : "\xFE") + (gives_way(choice) && next < others.size() ? others[next++] : choice);
    fdputf(krt_pws()->screenMMD, rec::screen::preset, prompt, now.c_str());
}

u16 place_of_bank_account(u16 prompt, const GL& account)
{
    const std::vector<std::string> choices = listed_on(prompt);
    const auto at = std::ranges::find(choices, account_text(account), number_in);
    // Places count from 1, which leaves 0 for "not listed".
    return at == choices.end() ? u16(0) : u16(at - choices.begin() + 1);
}

}  // namespace trade
