// Search keys typed on the prompts of a screen.
//
// Keys of one prompt stand together. Alternatives ("A|B") begin anew, the two ends of a range ("A TO B") belong to
// one. Each key's data have room for two addresses or for the text with a "*" more.
#include "search.h"
#include "rec/screen.h"

namespace
{

constexpr u16 most_keys = 39;
constexpr u16 room_for_addresses = 16;

struct Typed {
    u16 modifier;
    bool with_last;  // must hold together with the key before it
    std::string text;
};

std::string trimmed(std::string text)
{
    const size_t first = text.find_first_not_of(' ');
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

// Plain words mean "begins so", numbers and dates mean themselves.
Typed one_key(std::string text, bool by_value, bool with_last)
{
    text = trimmed(text);
    const bool is_not = !text.empty() && text[0] == '!';
    if (is_not) text = trimmed(text.substr(1));
    const struct {
        const char* sign;
        u16 modifier, opposite;
    } signs[] = {{"<=", KEY_NOT_ABOVE, KEY_ABOVE},
                 {">=", KEY_NOT_BELOW, KEY_BELOW},
                 {"<", KEY_BELOW, KEY_NOT_BELOW},
                 {">", KEY_ABOVE, KEY_NOT_ABOVE},
                 {"=", KEY_EQUAL, KEY_NOT_EQUAL}};
    for (const auto& sign : signs) {
        const size_t size = std::strlen(sign.sign);
        if (text.compare(0, size, sign.sign) != 0) continue;
        return {is_not ? sign.opposite : sign.modifier, with_last, trimmed(text.substr(size))};
    }
    u16 modifier = is_not ? KEY_NOT_EQUAL : KEY_EQUAL;
    if (!by_value) {
        modifier |= KEY_PATTERN;
        if (text.find_first_of("*?") == std::string::npos) text += "*";
    }
    return {modifier, with_last, text};
}

std::vector<Typed> read_keys(const std::string& text, bool by_value)
{
    std::vector<Typed> keys;
    for (size_t start = 0; start <= text.size();) {
        const size_t bar = std::min(text.find('|', start), text.size());
        const std::string part = text.substr(start, bar - start);
        start = bar + 1;
        if (trimmed(part).empty()) continue;
        const size_t to = part.find(" TO ");
        if (to == std::string::npos) {
            keys.push_back(one_key(part, by_value, false));
            continue;
        }
        keys.push_back({KEY_NOT_BELOW, false, trimmed(part.substr(0, to))});
        keys.push_back({KEY_NOT_ABOVE, true, trimmed(part.substr(to + 4))});
    }
    return keys;
}

u8 decimals_of(u32 flags)
{
    for (u8 n = 1; n <= 5; ++n)
        if (flags & PA_DECIMALS_1 << (n - 1)) return n;
    return 0;
}

u16 offset_of(const SRH* sr, u16 key)
{
    u16 offset = 0;
    for (u16 i = 1; i < key; ++i) offset = u16(offset + sr->keysize[i]);
    return offset;
}

void drop_keys_of(SRH* sr, u16 prompt)
{
    for (u16 i = 1; i < most_keys && sr->keys[i];) {
        if (sr->keys[i] != prompt) {
            ++i;
            continue;
        }
        const u16 offset = offset_of(sr, i), size = sr->keysize[i];
        std::memmove(sr->searchkey + offset, sr->searchkey + offset + size, sizeof sr->searchkey - offset - size);
        for (u16 k = i; k < most_keys; ++k) {
            sr->keys[k] = sr->keys[k + 1];
            sr->key_modif[k] = sr->key_modif[k + 1];
            sr->key_boole[k] = sr->key_boole[k + 1];
            sr->keysize[k] = sr->keysize[k + 1];
            sr->search_decm[k] = k + 1 < most_keys ? sr->search_decm[k + 1] : 0;
        }
        --sr->tot_keys;
    }
}

void add_key(SRH* sr, u16 prompt, const Typed& key, u8 decimals)
{
    u16 i = 1;
    while (sr->keys[i]) ++i;
    const u16 offset = offset_of(sr, i), size = u16(std::max<size_t>(key.text.size() + 2, room_for_addresses));
    if (i >= most_keys || offset + size > sizeof sr->searchkey || size > 255) return;
    std::memset(sr->searchkey + offset, 0, size);
    std::memcpy(sr->searchkey + offset, key.text.c_str(), key.text.size());
    sr->keys[i] = uchar(prompt);
    sr->key_modif[i] = uchar(key.modifier);
    sr->key_boole[i] = key.with_last;
    sr->keysize[i] = uchar(size);
    sr->search_decm[i] = decimals;
    ++sr->tot_keys;
}

}  // namespace

void search_setup(SRH* sr)
{
    MMD* const keyid = sr->keyid;
    const u16 heading = sr->exclam_pmt, mode = sr->atsign_pmt;
    std::memset(static_cast<void*>(sr), 0, sizeof *sr);
    sr->keyid = keyid;
    sr->exclam_pmt = heading;
    sr->atsign_pmt = mode;
    sr->schkey_ptr = sr->searchkey;
}

u16 clrkey(SRH* sr)
{
    search_setup(sr);
    if (sr->keyid) rcclr(sr->keyid);
    return 0;
}

void stkeyEX(SRH* sr, ctext text, u32 flags, u32)
{
    const u16 prompt = krt_pws()->G_prompt;
    take_offered(sr);
    sr->schkey_ptr = sr->searchkey;
    drop_keys_of(sr, prompt);
    uchar typed[256];
    ucl(cpn(text, typed, 255));
    if (sr->keyid) fdputf(sr->keyid, 1, prompt, typed);
    const bool by_value = flags & (PA_DATE | PA_NUMBER | SEARCH_LETTERS) || decimals_of(flags);
    for (const Typed& key : read_keys(reinterpret_cast<char*>(typed), by_value))
        add_key(sr, prompt, key, decimals_of(flags));
}

// ---- Keys offered to the program, which may put an address in place of the text

// What the program left after the last offer counts from now on.
void take_offered(SRH* sr)
{
    const u16 key = std::exchange(sr->k_type, u16(0));
    if (!key) return;
    const bool address = sr->ck_addsize >= 8;
    sr->key_modif[key] = uchar(address ? sr->key_mod & ~KEY_PATTERN : sr->key_mod);
    if (address || !sr->k_modif) return;
    // An account or name that no record stands for stays what was typed, as the beginning of a text.
    const u16 kind = sr->key_mod & 0xF;
    if (kind != KEY_EQUAL && kind != KEY_NOT_EQUAL) return;
    sr->key_modif[key] |= KEY_PATTERN;
    uchar* data = sr->ck_key;
    const int size = lenstr(data);
    if (size && !srhm(data, "*?") && size + 2 <= sr->keysize[key]) data[size] = '*';
}

namespace
{

// The record linked to the prompt while its text is still the one shown, else the record of exactly that number.
u16 resolve(u16 prompt, const std::string& typed, u32 flags, u32 modifier, DMA found[2])
{
    PWS* pws = krt_pws();
    const u16 dbcur = pws->G_dbapl;
    const bool name = flags & SEARCH_NAME, account = modifier & SEARCH_ACCOUNT, item = modifier & SEARCH_ITEM;
    if (!name && !account && !item) return 0;
    std::string text = typed;
    while (!text.empty() && text.back() == '*') text.pop_back();
    found[0] = found[1] = 0;
    if (text.empty() || text.find_first_of("*?") != std::string::npos) return 0;
    if (cmpbn(fdget(nullptr, prompt, pws->G_fldlin), text.c_str()) == 0) {
        found[0] = rlget(nullptr, prompt, pws->G_fldlin);
        if (!name) found[1] = rlget(nullptr, u16(prompt + 1), pws->G_fldlin);
    }
    if (found[0] || found[1]) return name ? 8 : 16;
    if (account) {
        GL gl;
        defaccount(text.c_str(), &gl);
        found[0] = gl.gl;
        found[1] = gl.pc1;
        return found[0] || found[1] ? 16 : 0;
    }
    uchar key[64] = {};
    keytext(text.c_str(), key, 20);
    found[0] = ixexac(dbcur, name ? gbl->nameix1[dbcur] : gbl->invix1[dbcur], key);
    return found[0] ? (name ? 8 : 16) : 0;
}

}  // namespace

u16 srch_keyEX(SRH* sr, u16 prompt, u16 again, uchar* key, u32 flags, u32 modifier)
{
    const u16 last = again ? sr->mch_kc : 0;
    take_offered(sr);
    for (u16 i = u16(last + 1); i < most_keys && sr->keys[i]; ++i) {
        if (sr->keys[i] != prompt) continue;
        uchar* data = sr->searchkey + offset_of(sr, i);
        const std::string text = reinterpret_cast<char*>(data);
        sr->mch_kc = sr->k_type = i;
        sr->k_modif = flags & SEARCH_NAME || modifier & (SEARCH_ACCOUNT | SEARCH_ITEM);
        sr->key_mod = sr->key_modif[i];
        sr->ck_ptr = sr->ck_key = data;
        sr->ck_addsize = 0;
        if (key) cpn(text.c_str(), key, 255);
        const u16 kind = sr->key_mod & 0xF;
        DMA found[2];
        if (kind == KEY_EQUAL || kind == KEY_NOT_EQUAL) sr->ck_addsize = resolve(prompt, text, flags, modifier, found);
        if (sr->ck_addsize) {
            std::memset(data, 0, sr->keysize[i]);
            std::memcpy(data, found, sr->ck_addsize);
        }
        return 1;
    }
    sr->mch_kc = 0;
    return 0;
}
