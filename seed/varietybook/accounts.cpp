// The accounts of a variety. Most prompts know the account and its first profit centre only: what else stands on file
// stays, as long as these two do.
#include "varietybook.h"
#include "rec/gl.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

namespace
{

struct AccountPlace {
    u16 prompt, relation;
    u16 line;    // of the relations; 0: as on the screen
    u16 behind;  // how many links the prompt has
};
constexpr AccountPlace places[] = {{at_account1, rv::account, 1, 1},
                                   {at_account2, rv::account, 2, 1},
                                   {at_account3, rv::account, 3, 1},
                                   {at_tax_account, rv::tax_account, 1, 1},
                                   {at_discount_account, rv::discount_account, 0, 1},
                                   {at_trait_account1, rv::trait_account1, 1, 5},
                                   {at_trait_account2, rv::trait_account2, 1, 5},
                                   {at_treatment_account1, rv::treatment_account1, 1, 5},
                                   {at_treatment_account2, rv::treatment_account2, 1, 5}};

const AccountPlace* place_of(u16 prompt)
{
    const auto* const found =
        std::find_if(std::begin(places), std::end(places), [prompt](auto& place) { return place.prompt == prompt; });
    return found == std::end(places) ? nullptr : found;
}

// The order matters: part i of an account is kept at relation + i in the record and at prompt + i
// on the screen. A place with `behind` 1 uses gl and pc1 of these on the screen, one with 5 uses
// all six.
constexpr DMA GL::*parts[] = {&GL::gl, &GL::pc1, &GL::pc2, &GL::pc3, &GL::pc4, &GL::job};

GL account_on(MMD* variety, u16 relation, u16 line)
{
    GL account{};
    for (u16 i = 0; i < std::size(parts); ++i) account.*parts[i] = rlget(variety, u16(relation + i), line);
    return account;
}

// A zero link is written only over a line that is already there. That clears an old profit centre
// or job, yet doesn't lengthen a relation that has nothing on this line.
void put_on(MMD* variety, u16 relation, u16 line, const GL& account)
{
    for (u16 i = 0; i < std::size(parts); ++i)
        if (account.*parts[i] || line <= rllin(variety, u16(relation + i)))
            rlput(variety, u16(relation + i), line, account.*parts[i]);
}

void put_links(const AccountPlace& place, u16 line, const GL& account)
{
    for (u16 i = 0; i <= place.behind; ++i) rlput(nullptr, u16(place.prompt + i), line, account.*parts[i]);
}

void show(const AccountPlace& place, u16 line, const GL& account)
{
    set_line(place.prompt, line, account_text(account).c_str());
    put_links(place, line, account);
}

// Parts beyond `behind` stay zero, so for a place with one link the result says nothing of pc2 to
// pc4 or the job; store_accounts fills them in from the file.
GL typed_on(const AccountPlace& place, u16 line)
{
    GL account{};
    for (u16 i = 0; i <= place.behind; ++i) account.*parts[i] = rlget(nullptr, u16(place.prompt + i), line);
    return account;
}

}  // namespace

void put_account_on(u16 prompt, u16 line, const GL& account)
{
    if (const AccountPlace* const place = place_of(prompt)) show(*place, line, account);
}

void Variety::show_accounts(MMD* variety)
{
    for (const AccountPlace& place : places) {
        // For a fixed place the loop counts the screen's single line, and place.line picks the
        // line to read from the record.
        const u16 last = place.line ? u16(1) : rllin(variety, place.relation);
        for (u16 line = 1; line <= last; ++line)
            if (const GL account = account_on(variety, place.relation, place.line ? place.line : line); account.gl)
                show(place, line, account);
    }
}

void Variety::store_accounts()
{
    MMD* const variety = own_.record;
    for (const AccountPlace& place : places) {
        std::vector<GL> before;
        const u16 first = place.line ? place.line : u16(1),
                  last = place.line ? place.line : rllin(variety, place.relation);
        for (u16 line = first; line <= last; ++line) before.push_back(account_on(variety, place.relation, line));
        // The longer of screen and file is taken, so lines that are on file but no longer on the
        // screen are gone through as well. With three on file and two on the screen, the loop runs
        // to 3.
        const u16 lines = place.line ? u16(1) : std::max(rllin(nullptr, place.prompt), last);
        for (u16 line = 1; line <= lines; ++line) {
            GL account = typed_on(place, line);
            const auto same = std::find_if(before.begin(), before.end(), [&account](const GL& other) {
                return other.gl == account.gl && other.pc1 == account.pc1;
            });
            // Both gl and pc1 must match to bring back the parts the prompt can't show. Once
            // either is changed, put_on writes zeros over the old ones. Places with five links
            // skip this, as the screen holds their whole account.
            if (place.behind == 1 && account.gl && same != before.end()) account = *same;
            put_on(variety, place.relation, place.line ? place.line : line, account);
        }
    }
}

// A prompt outside the table gives 1 with no test made. The accounts are read from the record
// passed in, not from the screen.
i32 Variety::find_account(MMD* variety, u16 prompt)
{
    const AccountPlace* const place = place_of(prompt);
    if (!place) return 1;
    KeyTest key(own_.sr, dbcur);
    return KeyTest::any_of(place->line ? u16(1) : rllin(variety, place->relation), [&](u16 line) {
        return key.account(account_on(variety, place->relation, place->line ? place->line : line));
    });
}

// ---- Typed. What is never in stock posts to no account of goods.

static bool is_inventory(u16 dbcur, DMA account) { return account_type(dbcur, account) & rec::gl::f_inventory; }

// Gives the first of the three prompts whose account is an inventory one, or 0. It reads the
// screen, so accounts not yet stored count too.
u16 Variety::inventory_account() const
{
    for (const u16 prompt : {at_account1, at_account2, at_account3})
        if (is_inventory(dbcur, rlget(nullptr, prompt, 1))) return prompt;
    return 0;
}

void Variety::enter_account()
{
    const AccountPlace* const place = place_of(pws->G_prompt);
    if (!place || enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 line = pws->G_fldlin;
    // The mark is taken off before the entry is judged, and put back if the user only looked
    // something up, since then nothing has changed.
    const u16 bad_before = std::exchange(own_.bad_account, u16(0));
    const GL before = typed_on(*place, line);
    GL account{};
    const Entry entry = document::enter_account(pws, LK_EMPTY_OK, account);
    if (entry == Entry::only_looked) {
        own_.bad_account = bad_before;
        return show(*place, line, before);
    }
    if (entry == Entry::refused) {
        // The links are emptied so that the account entered earlier doesn't remain behind a text
        // that was refused.
        put_links(*place, line, {});
        return mark_bad_account(*this, place->prompt, line);
    }
    // Prompts numbered below at_account1 pass as stocked whatever the codes say, so the inventory
    // test is applied from at_account1 on.
    const bool is_stocked = !CheckFlagString(text_of(at_codes), "NDP") || place->prompt < at_account1;
    if (!is_stocked && is_inventory(dbcur, account.gl)) {
        mark_bad_account(*this, place->prompt, line);
        go_to(pws, place->prompt, line);
        message(MSGF_TIMED, "Non-depleting items must not post to inventory GL");
        return;
    }
    put_links(*place, line, account);
    // An account and its profit centre take two prompt numbers, hence the halving: at_account1
    // gives slot 0, a prompt two further on gives slot 1.
    if (place->prompt >= at_account1) own_.usual[(place->prompt - at_account1) / 2] = account;
}

// The same rule as in enter_account, tested from the other side: there the account is typed after
// the codes, here the codes are typed after the account.
void Variety::enter_codes()
{
    if (leads_elsewhere(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const u16 prompt = CheckFlagString(text_of(at_codes), "NDP") ? inventory_account() : u16(0);
    if (own_.bad_account && own_.ba_field >= at_account1 && !prompt) own_.bad_account = 0;
    if (!prompt) return;
    // The mark goes on the account while the cursor returns to the codes, because a change to
    // either one can settle the conflict.
    mark_bad_account(*this, prompt, 1);
    go_to(pws, at_codes);
    message(MSGF_TIMED, "Non-depleting items must not post to inventory GL - select different account(s)");
}

}  // namespace varietybook
