// What was typed into the prompts of a search becomes keys, with their signs and ranges.
#include "keys.h"
#include "ranges.h"
#include "rec/name.h"

namespace search
{

constexpr u32 most_keys = 50, most_data = sizeof SRH::searchkey;

// How a key's array members hold what Key tells.
constexpr u8 joined = 1, was_bare = 2, kind_shift = 4;

// The arrays count from 1 and the vector from 0, so key i becomes keys[i - 1]. The data lie end to
// end in searchkey, and only the sizes tell where each begins: after sizes 4 and 3 the third key
// starts at 7.
std::vector<Key> load(const SRH* sr)
{
    std::vector<Key> keys;
    u32 at = 0;
    for (u32 i = 1; i <= sr->tot_keys && i <= most_keys; ++i) {
        const uchar form = sr->key_boole[i];
        keys.push_back({key_prompt(*sr, i), sr->key_modif[i], bool(form & joined), bool(form & was_bare),
                        Kind(form >> kind_shift), sr->tame_len[i],
                        std::string(reinterpret_cast<const char*>(sr->searchkey) + at, sr->keysize[i])});
        at += sr->keysize[i];
    }
    return keys;
}

// All keys are written anew, because a text that changed its length moves the data of those behind
// it. The keys must own their data, as those of load do, since searchkey is cleared first.
void store(SRH* sr, const std::vector<Key>& keys)
{
    std::memset(sr->keys, 0, sizeof sr->keys);
    std::memset(sr->key_boole, 0, sizeof sr->key_boole);
    std::memset(sr->searchkey, 0, sizeof sr->searchkey);
    sr->schkey_ptr = sr->searchkey;
    u32 i = 0, at = 0;
    for (const Key& key : keys) {
        // keysize is one byte, hence 255. Storing ends at the first key that does not fit, even if
        // a later one would.
        if (i == most_keys || at + key.data.size() > most_data || key.data.size() > 255) {
            message(MSGF_TIMED, "Too many search keys: the last ones do not count.");
            break;
        }
        ++i;
        sr->keys[i] = uchar(key.prompt);
        sr->key_modif[i] = uchar(key.modif);
        // keys[i] has room for prompts up to 255. Higher bits move down six places, 256 becoming
        // 4, and further_prompts picks what is kept of them.
        sr->key_boole[i] = uchar((key.with_last ? joined : 0) | (key.bare ? was_bare : 0) |
                                 (key.prompt >> 6 & further_prompts) | u8(key.kind) << kind_shift);
        sr->tame_len[i] = key.decimals;
        sr->keysize[i] = uchar(key.data.size());
        std::memcpy(sr->searchkey + at, key.data.data(), key.data.size());
        at += u32(key.data.size());
    }
    sr->tot_keys = sr->tot_srchkeys = u16(i);
}

bool begins_sign(u16 modif) { return (modif & 0xF) == KEY_EQUAL || (modif & 0xF) == KEY_NOT_EQUAL; }

std::string upper(std::string_view text)
{
    std::string capitals(text);
    ucl(reinterpret_cast<uchar*>(capitals.data()));
    return capitals;
}

// On a mismatch the last * takes one more character and the rest of the pattern is tried again
// from there; earlier stars need no second try. "B*SE" on "BOISE": S fails at O and at I, then S
// and E fit. The whole text must be used up, so "BOI" does not match "BOISE" but "BOI*" does.
bool matches(std::string_view pattern, std::string_view text)
{
    size_t p = 0, t = 0, star = pattern.npos, from = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            from = t;
        } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == text[t])) {
            ++p;
            ++t;
        } else if (star != pattern.npos) {
            p = star + 1;
            t = ++from;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*') ++p;
    return p == pattern.size();
}

// ---- What the user typed

namespace
{

std::string_view trim(std::string_view text)
{
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    return text;
}

u16 opposite(u16 sign)
{
    switch (sign) {
        case KEY_BELOW:
            return KEY_NOT_BELOW;
        case KEY_NOT_BELOW:
            return KEY_BELOW;
        case KEY_ABOVE:
            return KEY_NOT_ABOVE;
        case KEY_NOT_ABOVE:
            return KEY_ABOVE;
        case KEY_EQUAL:
            return KEY_NOT_EQUAL;
        default:
            return KEY_EQUAL;
    }
}

u16 take_sign(std::string_view& text)
{
    // The signs of two characters come first, or "<=5" would be taken for "<" with the text "=5".
    const struct {
        std::string_view typed;
        u16 sign;
    } signs[] = {{"<>", KEY_NOT_EQUAL}, {"<=", KEY_NOT_ABOVE}, {">=", KEY_NOT_BELOW},
                 {"<", KEY_BELOW},      {">", KEY_ABOVE},      {"=", KEY_EQUAL}};
    for (const auto& [typed, sign] : signs)
        if (text.starts_with(typed)) {
            text = trim(text.substr(typed.size()));
            return sign;
        }
    return 0;
}

u8 decimals_of(u32 flags)
{
    // One decimal is 0x100000, two are 0x200000, and so on up to five; the lowest bit set wins.
    for (u8 n = 1; n <= 5; ++n)
        if (flags & 0x80000u << n) return n;
    return 0;
}

}  // namespace

std::vector<Key> parse(std::string_view typed, u16 prompt, u32 flags, u32 modifier)
{
    std::vector<Key> keys;
    const bool letters = flags & SEARCH_LETTERS,
               linked = flags & SEARCH_NAME || modifier & (SEARCH_ACCOUNT | SEARCH_ITEM);
    const u8 decimals = decimals_of(flags);
    // The order matters: a linked field stays text even if its flags speak of a date or number,
    // and decimals alone make a number.
    const Kind kind = letters                         ? Kind::letters
                      : linked                        ? Kind::text
                      : flags & PA_DATE               ? Kind::date
                      : flags & PA_NUMBER || decimals ? Kind::number
                                                      : Kind::text;
    const bool written = is_range(std::string(typed).c_str());  // "500" is 5.00 as the field keeps it, ">500" is not
    const auto add = [&](std::string_view text, u16 sign, bool with_last, bool bare) {
        text = trim(text);
        if (text.empty()) return;
        // The point tells typed_number later to add the decimals. With two of them "100 TO 200" is
        // kept as "100." and "200." and means 10000 to 20000, while a plain "500" stays 500, which
        // is 5.00.
        const bool whole = written && kind == Kind::number && decimals && text.find('.') == text.npos;
        Key key{prompt, sign, with_last, bare, kind, decimals, upper(text) + (whole ? "." : "") + '\0'};
        const bool pattern = text.find_first_of("*?") != text.npos;
        // Whoever types * or ? has said where the text may go on, so the key is no longer bare and
        // settle adds no * of its own.
        if (kind == Kind::text && pattern && begins_sign(sign)) key.modif |= KEY_PATTERN, key.bare = false;
        keys.push_back(std::move(key));
    };
    while (!typed.empty()) {
        const size_t bar = std::min(typed.find('|'), typed.size());
        std::string_view part = trim(typed.substr(0, bar));
        typed.remove_prefix(std::min(bar + 1, typed.size()));
        if (letters) {  // "0A!3": these must be set, and those must not
            // "0A!3" gives two keys, and "!3" only the second, because add drops empty texts.
            const size_t negative = std::min(part.find('!'), part.size());
            add(part.substr(0, negative), KEY_EQUAL, false, false);
            if (negative < part.size()) add(part.substr(negative + 1), KEY_NOT_EQUAL, false, false);
            continue;
        }
        const bool negative = part.starts_with('!');
        if (negative) part = trim(part.substr(1));
        const size_t range = upper(part).find(" TO ");
        if (range != part.npos && range) {
            // "4 to 6" becomes "not below 4" and, joined to it, "not above 6": both must hold. "!4
            // to 6" becomes "below 4" and "above 6" as separate alternatives, since no value could
            // be both.
            add(part.substr(0, range), negative ? KEY_BELOW : KEY_NOT_BELOW, false, false);
            add(part.substr(range + 4), negative ? KEY_ABOVE : KEY_NOT_ABOVE, !negative, false);
            continue;
        }
        const u16 sign = take_sign(part);
        // An exclamation mark is no sign here: "!boi" is "not equal" but still bare, so it refuses
        // all that begins with BOI. "!<5" turns into "not below 5".
        add(part, negative ? opposite(sign ? sign : u16(KEY_EQUAL)) : sign ? sign : u16(KEY_EQUAL), false, !sign);
    }
    return keys;
}

// ---- Keys that programs resolve

namespace
{

// A key on a linked record beside a pattern: both are then compared as texts.
std::string text_of_link(const std::string& data)
{
    DMA address = 0;
    std::memcpy(&address, data.data(), std::min(data.size(), sizeof address));
    Record record(rcred(0, address));
    // A record that cannot be read leaves an empty text, which as a pattern fits only an empty
    // value.
    if (!record) return std::string(1, '\0');
    const bool name = record->MMD_RCD->RCD_fl == rec::name::file;
    return upper(ctext(fdget(record, name ? rec::name::full_name : 1, 1)).line()) + '\0';
}

}  // namespace

void settle(SRH* sr)
{
    // Taking the number out makes a second call do nothing, so a key is settled once for each time
    // it is offered.
    const u16 offered = std::exchange(sr->sav_lp, 0);
    if (!offered || offered > sr->tot_keys) return;
    std::vector<Key> keys = load(sr);
    Key& key = keys[offered - 1];
    key.modif = sr->key_mod;
    if (sr->ck_addsize && key.kind != Kind::number && key.kind != Kind::date) {
        key.kind = Kind::address;
        // The program found addresses, and they replace the typed text, at most as many as Links
        // holds.
        key.data.assign(reinterpret_cast<const char*>(sr->ck_key), std::min<u16>(sr->ck_addsize, sizeof(Links)));
    } else if (key.kind == Kind::text || key.kind == Kind::address) {
        key.kind = Kind::text;
        key.data = std::string(ctext(sr->ck_ptr).line().substr(0, 200)) + '\0';
        // Left as it was typed. With a plain "equal" programs would take the key for an address.
        if (begins_sign(key.modif) && !(key.modif & KEY_PATTERN)) {
            key.modif |= KEY_PATTERN;
            // The * goes before the closing 0: "SMI" becomes "SMI*" and fits "SMITH SEED".
            if (key.bare) key.data.insert(key.data.size() - 1, "*");
        }
    }
    bool mixed = false, address = false;
    for (const Key& other : keys)
        if (other.prompt == key.prompt) (other.kind == Kind::address ? address : mixed) = true;
    // Only after the last key is it known whether the prompt has both sorts. For "101|jon" the
    // address found for 101 then gives way to the full name of that record.
    if (mixed && address && offered == sr->tot_keys)
        for (Key& other : keys)
            if (other.prompt == key.prompt && other.kind == Kind::address) {
                other.data = text_of_link(other.data);
                other.kind = Kind::text;
                other.modif |= KEY_PATTERN;
            }
    store(sr, keys);
}

}  // namespace search
