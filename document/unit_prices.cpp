// Unit prices on prompts that show two, four or more decimals.
#include "unit_prices.h"
#include "kept.h"
#include "rec/screen.h"

namespace document
{

int price_decimals(u16 prompt_number)
{
    const u64 bits = action(prompt_number);
    return bits & PA_DECIMALS_2 ? 2 : bits & PA_DECIMALS_5 ? 5 : bits & PAH_DECIMALS_6 ? 6 : 4;
}

// By how much the prompt's number is larger than one with four decimals.
static i64 finer(u16 prompt_number)
{
    const int decimals = price_decimals(prompt_number);
    return decimals == 6 ? 100 : decimals == 5 ? 10 : 1;
}

bool shows_cents(u16 prompt_number) { return action(prompt_number) & PA_DECIMALS_2; }

// In another currency that prompt holds what the price is in the company's own. Columns that an edition has put there
// for itself, "#0" to "#9", have one behind them.
static u16 twin_of(u16 prompt_number)
{
    const PWS* const pws = krt_pws();
    const auto label = [pws](u16 at) { return fdget(pws->screenMMD, rec::screen::label, at); };
    u16 next = u16(prompt_number + 1);
    while (label(next)[0] == '#' && std::isdigit(label(next)[1])) ++next;
    // 0 tells the callers that no prompt can keep the exact price: a label means that the next one
    // has a use of its own.
    const bool is_free = !(pws->G_6control & GC6_FOREIGN_CURRENCY) && is_blank(label(next)) && next <= pws->maxprompt;
    return is_free ? next : u16(0);
}

UnitPrice price_at(u16 prompt_number, u16 line)
{
    const i64 shown = cents_at(prompt_number, line);
    if (!shows_cents(prompt_number)) return UnitPrice(share(shown, 1, finer(prompt_number)));
    const u16 twin = twin_of(prompt_number);
    const i64 filed = twin ? cents_at(twin, line) : 0;
    // The twin counts only while it comes to what is shown: 12345 behind 123 gives 12345. Behind a
    // newly typed 130 it is blanked, and 13000 comes back.
    if (filed && share(filed, 1, cent) == shown) return UnitPrice(filed);
    if (filed)
        set_line(twin, line, "");  // another one was typed: who types the old cents again means no more than them
    return UnitPrice(shown * cent);
}

void put_price(u16 prompt_number, u16 line, UnitPrice price, ctext zero)
{
    const bool rounds = shows_cents(prompt_number);
    // From four decimals to those of the prompt: 12345 becomes 123 where cents are shown, and
    // 1234500 where there are six.
    put_cents(prompt_number, line, rounds ? share(price, 1, cent) : price * finer(prompt_number), zero);
    // An old twin that comes to the same cents would otherwise bring its own price back in
    // price_at.
    if (const u16 twin = rounds ? twin_of(prompt_number) : u16(0); twin) set_line(twin, line, "");
}

UnitPrice filed_price(const uchar* filed)
{
    // With a point the text is a decimal number, as "1.2345"; without one it counts
    // ten-thousandths already, as "12345". Both give 12345.
    return UnitPrice(s8btd(srhc(filed, '.') ? rshift(filed, 4) : ctext(filed)));
}

bool has_new_minus(MMD* filed, int prices, u16 own)
{
    return !own || filed_price(fdget(filed, prices, own)) > UnitPrice();
}

void show_filed_price(u16 prompt_number, u16 line, const uchar* filed)
{
    // A UnitPrice ends at four decimals, so a longer text goes straight to the prompt and keeps
    // its fifth and sixth.
    if (const int decimals = price_decimals(prompt_number); decimals > 4 && srhc(filed, '.'))
        return set_line(prompt_number, line, rshift(filed, decimals));
    put_exact_price(prompt_number, line, filed_price(filed));
}

void put_exact_price(u16 prompt_number, u16 line, UnitPrice price)
{
    // This blanks the twin, so the exact price can only be written after it.
    put_price(prompt_number, line, price);
    const u16 twin = price && shows_cents(prompt_number) ? twin_of(prompt_number) : u16(0);
    if (twin) set_line(twin, line, std::to_string(price).c_str());
}

i64 amount_of(u16 prompt_number, u16 line, Quantity quantity)
{
    const i64 more = finer(prompt_number);
    // Finer prompts are multiplied from their own number, else digits past the fourth would be
    // lost. With six decimals 0.001250 is 1250 and a thousand pieces are 10'000'000; their product
    // divided by 100'000'000 makes 125 cents.
    return more == 1 ? price_of_all(price_at(prompt_number, line), quantity)
                     : share(cents_at(prompt_number, line), quantity, 1'000'000 * more);
}

void put_price_for(u16 prompt_number, u16 line, Cents amount, Quantity quantity)
{
    const i64 more = finer(prompt_number);
    if (more == 1) return put_exact_price(prompt_number, line, price_of_one(amount, quantity));
    // The same sum turned round: 125 cents for a thousand pieces give 1250 again.
    put_cents(prompt_number, line, share(amount, 1'000'000 * more, quantity), "0");
}

void take_sign(u16 amount, u16 price, u16 line, Quantity quantity)
{
    const i64 typed = cents_at(amount, line);
    // Minus two at 5.00 with 10.00 typed makes -10.00. At -5.00 the plus is right and stays, as
    // does a minus that was typed.
    if (quantity < Quantity() && typed > 0 && !(price_at(price, line) < UnitPrice())) put_cents(amount, line, -typed);
}

// On this screen only, not in its record on file.
void fit_price_decimals(Kept& m, u16 prompt_number)
{
    uchar wanted[100];
    get_pref(m.block.company_defaults, -1, "UNIT PRICE DECIMALS", wanted);
    const u64 bits = action(prompt_number);
    const bool more = wanted[0] == '4' && bits & PA_DECIMALS_2, fewer = wanted[0] == '2' && bits & PA_DECIMALS_4;
    if (!on_screen(prompt_number) || (!more && !fewer)) return;
    MMD* const record = m.pws->screenMMD;
    // The picture gains or loses two places. One shorter than two becomes empty, as its unsigned
    // size would wrap round below zero.
    std::string picture = text_in(record, rec::screen::picture, prompt_number);
    if (more)
        picture += "##";
    else
        picture.resize(std::max<size_t>(picture.size(), 2) - 2);
    // With one of the two bits set, flipping both swaps them and leaves the other actions as they
    // were.
    const u64 changed = bits ^ (PA_DECIMALS_2 | PA_DECIMALS_4);
    fdput(record, rec::screen::picture, prompt_number, picture.c_str());
    fdput(record, rec::screen::action, prompt_number, std::to_string(changed).c_str());
    const AtPrompt there(m.pws, prompt_number, 1);
    pokescreenarrays(record);
}

}  // namespace document
