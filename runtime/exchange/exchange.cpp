// Records hold the base currency. A screen in another currency keeps, behind each money prompt, its twin: the base
// value x 1,000,000. Both trade places before a record is built from the screen and again afterwards, so that typed
// amounts never drift by rounding.
#include "text.h"
#include "guards.h"
#include "rec/one.h"
#include "rec/rates.h"
#include "rec/screen.h"

using i128 = __int128;
static constexpr i64 rate_one = 100000000;  // rates have up to 8 decimals
static constexpr i64 twin_scale = 1000000;

// From state_screen to state_base and back the prompts and twins only trade places; a rate is
// needed for a fresh screen or an empty twin. In state_fresh FromBaseCurrency takes the prompts as
// base amounts, whereas ScreenToBaseCurrency takes them as amounts in the screen's currency.
enum { state_fresh, state_screen, state_base };  // BaseCurrencyStored: what the money prompts hold

// Rounds halves away from zero: 5 / 2 gives 3 and -5 / 2 gives -3. The divisor must be positive. A
// result too large for 64 bits is held at the limit instead of wrapping, which is why some callers
// divide by 1.
static i64 divide(i128 value, i128 divisor)
{
    i128 half = divisor / 2;
    i128 result = (value < 0 ? value - half : value + half) / divisor;
    constexpr i128 limit = 0x7FFFFFFFFFFFFFFF;
    return i64(std::clamp(result, -limit, limit));
}

static bool is_foreign(PWS* pws) { return pws->G_6control & GC6_FOREIGN_CURRENCY; }

// The last rate on or before the day; 0 = none.
static i64 rate_on(MMD* rates, u16 currency, ushort day)
{
    // The text is a row of date=rate entries divided by character 254, and the dates must ascend.
    // With 1.1 from day 10 and 1.2 from day 20, day 15 gives 1.1 and day 5 gives 0.
    i64 rate = 0;
    std::string dated(ctext(fdget(rates, rec::rates::rates, currency)).line());
    for (size_t at = 0; at < dated.size();) {
        size_t end = std::min(dated.find(char(254), at), dated.size()), equals = dated.find('=', at);
        // An entry without '=' is skipped: the next '=' then lies behind its end or is not found
        // at all.
        if (equals < end) {
            ushort from = dttos(dated.substr(at, equals - at).c_str());
            // Stops at the first later date, so an entry out of order behind it would not be seen.
            if (from > day) break;
            rate = fixed_point(dated.substr(equals + 1, end - equals - 1).c_str(), 8);
        }
        at = end + 1;
    }
    return rate;
}

static i64 current_rate(ushort dbcur, ushort day, ctext currency, uchar* symbol)
{
    Record rates(rcone(dbcur, rec::one::rates));
    u16 line = rates ? fdfnd(rates, rec::rates::name, currency) : u16(0);
    if (symbol) cpn(line ? ctext(fdget(rates, rec::rates::symbol, line)) : ctext(), symbol, 9);
    return line == 1 ? rate_one : line ? rate_on(rates, line, day) : 0;
}

static ushort document_day(PWS* pws, ushort day = 0)
{
    // The day given comes first, then the date on the screen, then the system date when both are
    // 0.
    if (!day && pws->DatePrompt > 1) day = dttos(fdget(nullptr, pws->DatePrompt, 1));
    return day ? day : ushort(gbl->G_sys_date);
}

static i64 convert(i64 amount, i64 rate, bool to_base)
{
    // Without a rate the amount passes unchanged, which looks like a rate of one. Whoever must not
    // go on that way has to ask has_rate() first.
    if (!rate) return amount;
    // A rate is the worth of one foreign unit in base currency: at 0.92, which is held as
    // 92,000,000, 1000 foreign become 920 base and 920 base become 1000. The product is formed in
    // 128 bits, as 64 would overflow for amounts above some 92 billion.
    return to_base ? divide(i128(amount) * rate, rate_one) : divide(i128(amount) * rate_one, rate);
}

// The amount is changed in place as well as returned. On a screen in base currency it stays as it
// is and the symbol comes back empty.
doubleint ExchangeCurrency(ushort dbcur, ushort day, ctext currency, doubleint* amount, uchar* symbol, int to_base)
{
    PWS* pws = krt_pws();
    if (symbol) *symbol = 0;
    if (!is_foreign(pws)) return *amount;
    if (!*currency) currency = pws->G_CurrentCurrency;
    i64 rate = current_rate(dbcur, document_day(pws, day), currency, symbol);
    return *amount = convert(*amount, rate, to_base != 0);
}

static i64 amount_at(int prompt, int line) { return s8btd(fdget(nullptr, prompt, u16(line))); }

static void put_amount(int prompt, int line, i64 amount) { fdput(nullptr, prompt, u16(line), sdtob(amount)); }

static bool is_empty(int prompt, int line) { return ctext(fdget(nullptr, prompt, u16(line))).line().empty(); }

// For a prompt that holds a foreign amount. It is scaled before it is converted, so the twin keeps
// six more decimals: 100 at 0.92345678 gives 92,345,678 and not 92,000,000.
static void store_twin(int prompt, int line, i64 rate)
{
    if (is_empty(prompt, line))
        fdput(nullptr, prompt + 1, u16(line), "");
    else
        put_amount(prompt + 1, line, convert(divide(i128(amount_at(prompt, line)) * twin_scale, 1), rate, true));
}

static void keep_and_show(int prompt, int line, i64 rate)
{
    if (is_empty(prompt, line)) return;
    i64 base = amount_at(prompt, line);
    put_amount(prompt + 1, line, divide(i128(base) * twin_scale, 1));
    put_amount(prompt, line, convert(base, rate, false));
}

static void trade_places(int prompt, int line)
{
    if (is_empty(prompt, line) && is_empty(prompt + 1, line)) return;
    // Both are read before either is written. A prompt of 1000 with a twin of 920,000,000 becomes
    // 920 with 1,000,000,000, and a second call restores the first pair.
    i64 shown = amount_at(prompt, line), kept = amount_at(prompt + 1, line);
    put_amount(prompt, line, divide(kept, twin_scale));
    put_amount(prompt + 1, line, divide(i128(shown) * twin_scale, 1));
}

void StoreBasePrompt(ushort dbcur, ushort day, int prompt, int line)
{
    PWS* pws = krt_pws();
    if (is_foreign(pws) && prompt > 1)
        store_twin(prompt, line, current_rate(dbcur, document_day(pws, day), pws->G_CurrentCurrency, nullptr));
}

void StoreBasePromptThenExchange(ushort dbcur, ushort day, int prompt, int line)
{
    PWS* pws = krt_pws();
    if (is_foreign(pws) && prompt > 1)
        keep_and_show(prompt, line, current_rate(dbcur, document_day(pws, day), pws->G_CurrentCurrency, nullptr));
}

// A money prompt is one whose neighbour carries its label with "$" behind it.
static std::vector<int> money_prompts(PWS* pws)
{
    std::vector<int> prompts;
    int labels = pws->screenMMD ? fdlin(pws->screenMMD, rec::screen::label) : 0;
    // Stops one short of the last label because each prompt is compared with the one behind it;
    // "Cost" counts if the next label is "Cost$".
    for (int prompt = 2; prompt < labels; ++prompt) {
        std::string label(ctext(fdget(pws->screenMMD, rec::screen::label, u16(prompt))).line());
        if (!label.empty() &&
            cmpb(fdget(pws->screenMMD, rec::screen::label, u16(prompt + 1)), (label + "$").c_str()) == 0)
            prompts.push_back(prompt);
    }
    return prompts;
}

template <class Change>
static void each_amount(PWS* pws, Change change)
{
    for (int prompt : money_prompts(pws)) {
        // A prompt and its twin may have different numbers of lines; the longer one decides, so
        // that no amount is left behind on either side.
        int lines = std::max(fdlin(nullptr, prompt), fdlin(nullptr, prompt + 1));
        for (int line = 1; line <= lines; ++line) change(prompt, line);
    }
}

void FromBaseCurrency()
{
    PWS* pws = krt_pws();
    if (!is_foreign(pws) || pws->BaseCurrencyStored == state_screen) return;
    // Coming back from the base state needs no rate: the twins hold what was shown, and the typed
    // amounts return as they were.
    if (pws->BaseCurrencyStored == state_base) {
        each_amount(pws, trade_places);
    } else {
        i64 rate = current_rate(pws->G_dbapl, document_day(pws), pws->G_CurrentCurrency, nullptr);
        each_amount(pws, [&](int prompt, int line) { keep_and_show(prompt, line, rate); });
    }
    pws->BaseCurrencyStored = state_screen;
}

void ScreenToBaseCurrency()
{
    PWS* pws = krt_pws();
    if (!is_foreign(pws) || pws->BaseCurrencyStored == state_base) return;
    i64 rate = current_rate(pws->G_dbapl, document_day(pws), pws->G_CurrentCurrency, nullptr);
    each_amount(pws, [&](int prompt, int line) {
        // Only an empty twin is worked out here. An amount changed over a filled twin needs
        // StoreBasePrompt() first, or the trade would put the old base amount in its place.
        if (is_empty(prompt + 1, line)) store_twin(prompt, line, rate);
        trade_places(prompt, line);
    });
    pws->BaseCurrencyStored = state_base;
}

static bool has_rate(ushort dbcur, ctext currency, ushort day)
{
    if (current_rate(dbcur, day, currency, nullptr)) return true;
    uchar text[200] = "";
    message(MSGF_TIMED, cpcat(199, text, "There is no exchange rate for ", currency, " on ",
                              using_(10, "' /  /   '", nullptr, stodt2000(day), nullptr), ".", nullptr));
    return false;
}

int CanWeFile(ushort dbcur)
{
    PWS* pws = krt_pws();
    // The rate is looked up only for a foreign screen, and has_rate() also tells the user when
    // there is none.
    return !is_foreign(pws) || has_rate(dbcur, pws->G_CurrentCurrency, document_day(pws));
}

// The name as filed; empty when the company has no such currency.
static std::string known_currency(MMD* rates, ctext typed)
{
    u16 line = rates ? fdfnd(rates, rec::rates::name, typed) : u16(0);
    return line ? std::string(ctext(fdget(rates, rec::rates::name, line)).line()) : std::string();
}

void NewCurrency()
{
    PWS* pws = krt_pws();
    Record rates(rcone(pws->G_dbapl, rec::one::rates));
    if (rates) cpn(fdget(rates, rec::rates::name, 1), pws->G_BaseCurrency, 19);

    uchar typed[40];
    rmvtrl(rmvled(cpn(pws->G_kout, typed, 39)));
    // Nothing typed means back to the base currency.
    std::string currency = *typed ? known_currency(rates, typed) : std::string(ctext(pws->G_BaseCurrency).line());
    bool to_base = currency.empty() || cmpbn(currency.c_str(), pws->G_BaseCurrency) == 0;
    // This and the next two refusals come before any amount is touched, so the screen keeps its
    // currency and its figures.
    if (*typed && currency.empty()) {
        message(MSGF_TIMED, "This currency is not on file.");
        pws->G_control |= GC_STAY;
        return;
    }
    if (!to_base && money_prompts(pws).empty()) {
        message(MSGF_TIMED, "This screen works in the base currency only.");
        pws->G_control |= GC_STAY;
        return;
    }
    if (!to_base && !has_rate(pws->G_dbapl, currency.c_str(), document_day(pws))) {
        pws->G_control |= GC_STAY;
        return;
    }

    // Must run while the current currency is still the old one, since its rate may be needed to
    // bring the amounts back to base.
    ScreenToBaseCurrency();
    // After the trade the twins hold amounts in the old currency, which mean nothing in the new
    // one.
    for (int prompt : money_prompts(pws)) fdput(nullptr, prompt + 1, 0, "");
    cpn(currency.c_str(), pws->G_CurrentCurrency, 19);
    // Makes FromBaseCurrency() convert at the new rate instead of trading with the twins just
    // emptied.
    pws->BaseCurrencyStored = state_fresh;
    if (to_base) {
        pws->G_6control &= ~GC6_FOREIGN_CURRENCY;
    } else {
        // Set before the call, which returns at once on a screen that is not foreign.
        pws->G_6control |= GC6_FOREIGN_CURRENCY;
        FromBaseCurrency();
    }
    cpn(currency.c_str(), pws->G_kout, 19);
    pws->G_control |= GC_REPAINT;
}
