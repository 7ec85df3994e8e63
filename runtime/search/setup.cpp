// From what the user typed on a prompt to keys, with the program's help.
#include "keys.h"
#include "rec/name.h"
#include "rec/screen.h"
#include "screen.h"

using namespace search;

namespace
{

constexpr u32 text_room = 260, value_room = most_links * sizeof(DMA);

// The text and the value of the key that is being offered, beside the header.
uchar* workplace(SRH* sr)
{
    if (!sr->cooked_key)
        sr->cooked_key =
            static_cast<uchar*>(HeapAlloc(krt_pws()->heap_handle, HEAP_ZERO_MEMORY, text_room + value_room));
    return sr->cooked_key;
}

DMA exact(db_index GBL::*index, std::string_view text)
{
    uchar key[64] = {};
    keytext(std::string(text).c_str(), key, 40);
    const u16 dbcur = get_thread_dbcur();
    return dbcur < db_slots ? ixexac(dbcur, (KRT_get_global()->*index)[dbcur], key) : 0;
}

// "number" or "number.part": an account with its profit centre, an item with a serial number, lot or location.
bool resolve_pair(std::string_view text, db_index GBL::*first, Links& found, DMA (*part_of)(DMA, std::string_view))
{
    const size_t point = text.find('.', 1);
    found[0] = exact(first, text);
    if (found[0] || point == text.npos) return found[0];
    found[0] = exact(first, text.substr(0, point));
    found[1] = found[0] ? part_of(found[0], text.substr(point)) : 0;
    return found[1];
}

DMA profit_centre(DMA, std::string_view text) { return exact(&GBL::glix1, text); }

DMA part_of_item(DMA item, std::string_view text)
{
    const GBL* global = KRT_get_global();
    const u16 dbcur = get_thread_dbcur();
    text.remove_prefix(1);
    uchar key[64] = {};
    if (MMD* lots = global->lotix1[dbcur]) {
        keytext(std::string(text).c_str(), key, 40);
        std::memcpy(key + 40, &item, sizeof item);
        return ixexac(dbcur, lots, key);
    }
    keytext(std::string(text).c_str(), key, 20);
    std::memcpy(key + 20, &item, sizeof item);
    return ixexac(dbcur, global->invauxix1[dbcur], key);
}

// The record linked to the prompt counts as long as its text was not changed.
bool linked(u16 prompt, u16 line, std::string_view text, u32 parts, Links& found)
{
    if (upper(ctext(fdget(nullptr, prompt, line)).line()) != text) return false;
    for (u32 i = 0; i < parts; ++i) found[i] = rlget(nullptr, u16(prompt + i), line);
    return found[0];
}

// "5000+J100" is an account with a job; "+J100" stands for all of the job's.
bool resolve_job(std::string_view text, size_t plus, Links& found)
{
    found[2] = exact(&GBL::jobix1, text.substr(plus + 1));
    return found[2] && (!plus || resolve_pair(text.substr(0, plus), &GBL::glix1, found, profit_centre));
}

bool resolve(const Key& key, u32 flags, u32 modifier, Links& found)
{
    const std::string_view text(key.data.data(), key.data.size() - 1);
    const PWS* pws = krt_pws();
    if (flags & SEARCH_NAME)
        return linked(key.prompt, pws->G_fldlin, text, 1, found) || (found[0] = exact(&GBL::nameix1, text));
    if (modifier & SEARCH_ACCOUNT) {
        if (text.starts_with('.')) return false;  // a profit centre alone is looked for by its text
        if (const size_t plus = text.find('+'); plus != text.npos) return resolve_job(text, plus, found);
        return linked(key.prompt, pws->G_fldlin, text, 2, found) ||
               resolve_pair(text, &GBL::glix1, found, profit_centre);
    }
    if (modifier & SEARCH_ITEM)
        return linked(key.prompt, pws->G_fldlin, text, 2, found) ||
               resolve_pair(text, &GBL::invix1, found, part_of_item);
    return false;
}

}  // namespace

void search_setup(SRH* sr)
{
    if (!sr) return;
    MMD* keyid = sr->keyid;
    const u16 exclam = sr->exclam_pmt, atsign = sr->atsign_pmt;
    uchar* cooked = sr->cooked_key;
    std::memset(static_cast<void*>(sr), 0, sizeof *sr);
    sr->keyid = keyid;
    sr->exclam_pmt = exclam;
    sr->atsign_pmt = atsign;
    sr->cooked_key = cooked;
    sr->schkey_ptr = sr->searchkey;
    sr->ini = 1;
}

u16 clrkey(SRH* sr)
{
    if (!sr) return 0;
    sr->sav_lp = 0;
    store(sr, {});
    if (sr->keyid) rcclr(sr->keyid);
    return 0;
}

void stkeyEX(SRH* sr, ctext text, u32 flags, u32 modifier)
{
    if (!sr) return;
    settle(sr);
    const u16 prompt = krt_pws()->G_prompt;
    const std::string typed(text.line());
    std::vector<Key> keys = load(sr);
    std::erase_if(keys, [&](const Key& key) { return key.prompt == prompt; });
    if (prompt && prompt <= most_searched_prompts) {
        const std::vector<Key> fresh = parse(typed, prompt, flags, modifier);
        keys.insert(keys.end(), fresh.begin(), fresh.end());
    }
    store(sr, keys);
    if (!sr->keyid) return;
    fdput(sr->keyid, 1, prompt, "");  // a text prepared for this key has done its work
    fdput(sr->keyid, typed_texts, prompt, typed.c_str());
}

u16 srch_keyEX(SRH* sr, u16 prompt, u16 again, uchar* buffer, u32 flags, u32 modifier)
{
    if (!sr) return 0;
    const u16 before = again ? sr->sav_lp : 0;
    settle(sr);
    const std::vector<Key> keys = load(sr);
    u16 next = before;
    while (next < keys.size() && keys[next].prompt != prompt) ++next;
    if (next == keys.size()) return 0;
    const Key& key = keys[next];

    uchar* text = workplace(sr);
    uchar* value = text + text_room;
    std::memset(value, 0, value_room);
    cpn(key.data.c_str(), text, 200);
    if (buffer) cpn(key.data.c_str(), buffer, 99);
    sr->sav_lp = u16(next + 1);
    sr->key_mod = key.modif;
    sr->ck_ptr = text;
    sr->ck_key = value;
    sr->ck_addsize = 0;
    Links found = {};
    if (key.kind == Kind::number || key.kind == Kind::date) {
        sr->ck_addsize = 8;
    } else if (begins_sign(key.modif) && !(key.modif & KEY_PATTERN) && resolve(key, flags, modifier, found)) {
        std::memcpy(value, found, sizeof found);
        sr->ck_addsize = found[2] ? 24 : modifier & (SEARCH_ACCOUNT | SEARCH_ITEM) ? 16 : 8;
    }
    return 1;
}

i32 is_var_prompt(SRH* sr, u16 mode, u16 prompt, u16* kind, void*, u16 first, u32, MMD* record)
{
    PWS* pws = krt_pws();
    if (kind) *kind = 0;
    if (!sr || !pws->screenMMD) return 0;
    const std::string label(ctext(fdget(pws->screenMMD, rec::screen::label, prompt)).line());
    if (label.size() != 2 || (label[0] != '#' && label[0] != '=') || label[1] < '0' || label[1] > '9') return 0;
    if (record && (record->MMD_RCD->RCD_fl == rec::name::file) != (label[0] == '=')) return 0;
    const u64 attributes = action(prompt);
    u16 decimals = 0;
    for (u16 n = 1; n <= 5; ++n)
        if (attributes & 0x80000u << n) decimals = n;
    if (kind) *kind = decimals;
    const bool number = attributes & PA_NUMBER || decimals;
    if (mode == 1) {
        const std::string typed(ctext(fdget(nullptr, prompt, std::max<u16>(pws->G_fldlin, 1))).line());
        if (sr->keyid) fdput(sr->keyid, 1, prompt, upper(typed).c_str());
        return 1;
    }
    if (mode == 2) return number && sr->ck_ptr && srhm(sr->ck_ptr, "0123456789");
    if (!record || sr->fldno != prompt) return 1;
    const u16 field = u16(first + label[1] - '0');
    sr->st_test = fdget(record, field, 1);
    sr->mult = 1;
    sr->flag = number;
    if (attributes & PA_DATE) sr->lo_test = dttos(sr->st_test);
    const i32 answer = mch(sr, attributes & PA_DATE ? MCH_DATE : number ? MCH_NUMBER : MCH_TEXT);
    return answer == 1 || answer == -1 ? 0 : 2;
}
