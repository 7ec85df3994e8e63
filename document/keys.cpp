// Compares what a record holds with what was typed to find it.
#include "keys.h"
#include "plain_text.h"
#include "rec/gl.h"
#include "rec/name.h"

namespace document
{

// Compares one text with the current key. The copy holds at most 1999 characters and lives only
// during this call, so st_test has to be set again before each mch that reads it. A null value is
// passed in where there is no record to read.
i32 KeyTest::text(const uchar* value, u16 mult, u16 mode)
{
    uchar copy[2000];
    cpc(value, copy, 1999);
    sr_.st_test = copy;
    sr_.mult = mult;
    return mch(&sr_, mode);
}

i32 KeyTest::number(i64 value)
{
    sr_.di_test = value;
    return mch(&sr_, MCH_NUMBER);
}

i32 KeyTest::decimals(const uchar* value)
{
    uchar copy[40];
    cpn(value, copy, 39);
    sr_.st_test = copy;
    sr_.flag = 0x10;  // scaled as the key is
    return mch(&sr_, MCH_NUMBER);
}

// A key that can be compared by address needs no reads. Otherwise the number and description of
// each part are tried in turn for as long as the result stays above zero, so the first hit ends
// the reading. A part that is zero or can't be read leaves the result as it was.
i32 KeyTest::account(const GL& account)
{
    if (by_address()) {
        sr_.gl_test = account;
        return mch(&sr_, MCH_ACCOUNT);
    }
    // A key such as ".20" is meant for the centres alone: the account's own number counts as 0
    // here and is passed over.
    const bool only_centre = sr_.searchkey[sr_.schkey_offset] == '.';
    i32 result = text(nullptr, 1);
    for (const DMA part : {only_centre ? 0 : account.gl, account.pc1, account.pc2, account.pc3, account.pc4}) {
        const Record record(part && result > 0 ? rcredf(dbcur_, part, gbl->glfile[dbcur_]) : nullptr);
        if (record) result = text(fdget(record, rec::gl::number, 1), 1);
        if (record && result > 0) result = text(fdget(record, rec::gl::description, 1), 1);
    }
    return result;
}

i32 KeyTest::date(u16 day)
{
    sr_.lo_test = day;
    return mch(&sr_, MCH_DATE);
}

i32 KeyTest::flags(u32 bits)
{
    sr_.lo_test = i32(bits);
    return mch(&sr_, MCH_FLAGS_LONG);
}

i32 KeyTest::address(DMA link)
{
    sr_.dma1_test = link;
    return mch(&sr_, MCH_ADDRESS);
}

// Only plain equal and not-equal keys compare addresses; ranges and patterns need the text itself.
bool KeyTest::by_address() const
{
    const u16 kind = sr_.key_mod & 0xF;
    return (kind == KEY_EQUAL || kind == KEY_NOT_EQUAL) && !(sr_.key_mod & KEY_PATTERN);
}

// Tries the full name first, then for a pattern the rest of the name from each later word on, and
// last the search names. With "Anna Maria Berg" that is the whole, "Maria Berg" and "Berg".
i32 KeyTest::name(DMA link)
{
    if (by_address()) return address(link);
    const Record record(rcredf(dbcur_, link, gbl->namefile[dbcur_]));
    const uchar* const full_name = record ? fdget(record, rec::name::full_name, 1) : nullptr;
    i32 result = text(full_name, 1);
    if (result <= 0 || !record) return result;
    if (sr_.key_mod & KEY_PATTERN)  // any word finds him, as it does where names are entered
        for (const uchar* word = full_name; result > 0 && *(word = next_word(word));) result = text(word, 0);
    return result > 0 ? text(fdget(record, rec::name::search_names, 1), 1) : result;
}

// Replaces a typed number by the address of its record. The first index that holds the number
// wins, so their order matters. False means that none has it, and ck_addsize then stays 0.
bool resolve_number(SRH& sr, u16 dbcur, std::initializer_list<MMD*> indexes)
{
    sr.ck_addsize = 0;
    if (sr.key_mod != KEY_EQUAL && sr.key_mod != KEY_NOT_EQUAL) return true;  // a range or a pattern of numbers
    for (MMD* index : indexes) {
        uchar key[64] = {};
        cpn(sr.ck_ptr, key, 20);
        const DMA found = ixexac(dbcur, index, key);
        if (!found) continue;
        std::memcpy(sr.ck_key, &found, sizeof found);
        sr.ck_addsize = sizeof found;
        return true;
    }
    return false;
}

void start_search(SRH& sr, const screen_pmt& prompts, uchar (&header)[100])
{
    // A new record, because take_key prefers text held in keyid to what is on the screen: keys
    // left there would be taken again.
    fremod(sr.keyid);
    sr.keyid = rctmp();
    sr.exclam_pmt = prompts.p_BANG;
    sr.atsign_pmt = prompts.p_ATSIGN;
    if (is_blank(text_of(prompts.p_BANG))) load_defaults(prompts.p_BANG);  // not painted yet
    cpn(text_of(prompts.p_BANG), header, 99);
    search_setup(&sr);
    nulls(sr.index_key, sizeof sr.index_key);
}

// GC8_KEEP_SEARCH spares the keys once only: it is cleared here either way.
void drop_search(PWS* pws, SRH& sr)
{
    if (!(pws->G_8control & GC8_KEEP_SEARCH)) {
        clrkey(&sr);
        std::atomic_ref<u32>(pws->dirmap.flags).fetch_and(~DIR_OPEN);
    }
    pws->G_8control &= ~GC8_KEEP_SEARCH;
}

IndexWalk::IndexWalk(PWS* pws, u16 dbcur, MMD* index, SRH& sr, Browse way, const std::string& place, DMA on_file,
                     const PickList* list)
    : pws_(pws),
      dbcur_(dbcur),
      index_(index),
      key_(sr.index_key),
      list_(list),
      back_(way == Browse::previous),
      at_key_(!on_file && !back_)
{
    // Without a record or a number to start from, the walk begins at whatever index_key already
    // holds, unless a list is built.
    const bool from_number = on_file || (back_ && !sr.tot_keys);
    if (list || from_number) nulls(key_, sizeof sr.index_key);
    if (from_number) std::memcpy(key_, place.data(), place.size());
    if (on_file) {
        const size_t whole = size_t(index_sig(index));
        // With number 20 bytes long and index key 22, going on fills the last two bytes and the
        // address with 255, past every entry of that number; going back leaves them 0 with address
        // 1, before them all.
        const DMA record = whole == place.size() ? on_file : back_ ? 1 : ~DMA(0);  // others may have the same key
        std::memcpy(key_ + whole, &record, 8);
        if (!back_ && whole > place.size()) std::memset(key_ + place.size(), 255, whole - place.size());
    }
    reset_ctrlc();
}

DMA IndexWalk::next()
{
    // Only the first step forward may return the entry at the key itself. The step also moves
    // key_, which is the caller's index_key.
    const DMA address = ixstep(dbcur_, index_, key_, back_ ? -1 : std::exchange(at_key_, false) ? 0 : 1);
    if (!address) return 0;
    const bool breaks_off = ctrlc(), is_done = list_ && list_->user_is_done();
    if (breaks_off && !is_done) pws_->G_action = EXIT_KEY;
    return breaks_off || is_done ? 0 : address;
}

void tell_end(bool back)
{
    message(MSGF_TIMED, back ? "At beginning of file - no more matches" : "At end of file - no more matches");
}

void take_key(PWS* pws, SRH& sr, u32 flags, u32 modifier, const UserFields& fields,
              const std::function<void()>& resolve)
{
    const u16 prompt_number = pws->G_prompt;
    const bool is_user_field = fields.has(prompt_number);
    flags |= u32(action(prompt_number)) & PA_SEARCH_MASK;
    uchar text[102];
    cpn(fdget(sr.keyid, 1, prompt_number), text, 101);
    if (!text[0]) ucl(cpn(text_of(prompt_number, pws->G_fldlin), text, 101));
    if (is_user_field) {
        u16 decimals = 0;
        uchar prepared[102] = {};
        is_var_prompt(&sr, 1, prompt_number, &decimals, prepared, u16(fields.field), 0, nullptr);
        if (decimals >= 1 && decimals <= 5) flags |= PA_DECIMALS_1 << (decimals - 1);
    }
    if (!text[0]) cpn(fdget(sr.keyid, 1, prompt_number), text, 101);
    stkeyEX(&sr, text, flags, modifier);
    uchar key[520] = {};
    for (u16 more = srch_keyEX(&sr, prompt_number, 0, key, flags, modifier); more;
         more = srch_keyEX(&sr, prompt_number, 1, key, flags, modifier)) {
        u16 kind = 0;
        // Runs once for each key, before the next is split off, as it works on the key that sr
        // holds at that moment.
        resolve();
        if (is_user_field && !is_var_prompt(&sr, 2, prompt_number, &kind, text, u16(fields.field), 0, nullptr))
            sr.ck_addsize = 0;
    }
}

}  // namespace document
