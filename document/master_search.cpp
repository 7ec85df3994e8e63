// Finding customers, vendors and employees: keys typed on the screen, and browsing by name.
#include "master.h"
#include "picklist.h"
#include "rec/gl.h"

namespace document
{

namespace
{

constexpr u16 user_fields = 10;

// Hands one value after the other to the search library until it has decided: 0 satisfied, above 0 not with this value.
class Test
{
public:
    Test(Master& m, const SearchRow& row) : m_(m), row_(row), sr_(m.block.sr) {}

    i32 run()
    {
        MMD* const role = m_.block.recordMMD;
        switch (row_.test) {
            case Tests::name_text:
                return text(fdget(m_.block.nameMMD, row_.slot, 1), 1, MCH_TEXT);
            case Tests::text:
                return text(role ? fdget(role, row_.slot, 1) : nullptr, 1, MCH_TEXT);
            case Tests::codes:
                return text(role ? fdget(role, row_.slot, 1) : nullptr, 0, MCH_CODES);
            case Tests::number:
                return numbers();
            case Tests::amount:
                return number(role ? m_.kind.balance(role) : 0);
            case Tests::flags:
                sr_.sh_test = role ? fixget<i16>(role, row_.slot) : 0;
                return mch(&sr_, MCH_FLAGS);
            case Tests::date:
                sr_.lo_test = role ? fixget<u16>(role, row_.slot) : 0;
                return mch(&sr_, MCH_DATE);
            case Tests::name_link:
                return names();
            case Tests::account:
                return account();
            case Tests::roles:
                return roles();
            case Tests::own:
                return m_.kind.search_own(m_, row_.prompt);
        }
        return 0;
    }

private:
    // mult 1: all lines of the field count
    i32 text(const uchar* value, u16 mult, u16 mode)
    {
        uchar copy[2000];
        cpc(value, copy, 1999);
        sr_.st_test = copy;
        sr_.mult = mult;
        return mch(&sr_, mode);
    }

    i32 number(i64 value)
    {
        sr_.di_test = value;
        return mch(&sr_, MCH_NUMBER);
    }

    i32 numbers()  // any line will do
    {
        MMD* const role = m_.block.recordMMD;
        i32 result = number(role ? s8btd(fdget(role, row_.slot, 1)) : 0);
        for (u16 line = 2; role && line <= fdlin(role, row_.slot) && result > 0; ++line)
            result = number(s8btd(fdget(role, row_.slot, line)));
        return result;
    }

    bool by_address() const
    {
        return (sr_.key_mod & 0xF) == KEY_EQUAL || (sr_.key_mod & 0xF) == KEY_NOT_EQUAL ? !(sr_.key_mod & KEY_PATTERN)
                                                                                        : false;
    }

    i32 names()  // any of them will do
    {
        MMD* const role = m_.block.recordMMD;
        const u16 lines = role ? rllin(role, u16(row_.slot)) : u16(0);
        i32 result = name(role ? rlget(role, u16(row_.slot), 1) : 0);
        for (u16 line = 2; line <= lines && result > 0; ++line) result = name(rlget(role, u16(row_.slot), line));
        return result;
    }

    i32 name(DMA link)
    {
        if (by_address()) {
            sr_.dma1_test = link;
            return mch(&sr_, MCH_ADDRESS);
        }
        const Record record(rcredf(m_.dbcur, link, gbl->namefile[m_.dbcur]));
        const i32 result = text(fdget(record, rec::name::full_name, 1), 1, MCH_TEXT);
        return result > 0 ? text(fdget(record, rec::name::search_names, 1), 1, MCH_TEXT) : result;
    }

    // A key that begins with "." means the profit centre alone.
    i32 account()
    {
        MMD* const role = m_.block.recordMMD;
        DMA account = role ? rlget(role, u16(row_.slot), 1) : 0, centre = role ? rlget(role, u16(row_.slot), 2) : 0;
        const uchar* key = sr_.schkey_ptr + sr_.schkey_offset;
        if (by_address()) {
            static constexpr uchar none[8] = {};
            sr_.dma1_test = std::memcmp(key, none, 8) ? account : 0;
            sr_.dma2_test = std::memcmp(key + 8, none, 8) ? centre : 0;
            return mch(&sr_, MCH_ADDRESS);
        }
        const bool centre_only = key[0] == '.';
        sr_.bump_key = centre_only;
        i32 result = 1;
        for (const DMA address : {centre_only ? 0 : account, centre}) {
            const Record record(rcredf(m_.dbcur, address, gbl->glfile[m_.dbcur]));
            if (result > 0) result = text(fdget(record, rec::gl::number, 1), 0, MCH_TEXT);
            if (result > 0) result = text(fdget(record, rec::gl::description, 1), 1, MCH_TEXT);
        }
        return result;
    }

    i32 roles()
    {
        std::string names;
        MMD* const name = m_.block.nameMMD;
        if (rlget(name, rec::name::vendor, 0)) names += "vendor,";
        if (rlget(name, rec::name::customer, 0)) names += "customer,";
        if (rlget(name, rec::name::employee, 0)) names += "employee,";
        if (!names.empty()) names.pop_back();
        return text(reinterpret_cast<const uchar*>(names.c_str()), 0, MCH_CODES);
    }

    Master& m_;
    const SearchRow& row_;
    SRH& sr_;
};

const SearchRow* row_of(const Master& m, u16 prompt_number)
{
    const SearchRow* const end = m.kind.search + m.kind.search_rows;
    const SearchRow* found =
        std::find_if(m.kind.search, end, [&](const SearchRow& row) { return row.prompt == prompt_number; });
    return found == end ? nullptr : found;
}

bool is_user_prompt(const Master& m, u16 prompt_number)
{
    return prompt_number >= m.kind.user_prompts && prompt_number < m.kind.user_prompts + user_fields;
}

i32 test_user_field(Master& m, u16 prompt_number)
{
    u16 kind = 0;
    uchar text[2000] = {};
    SRH* sr = &m.block.sr;
    i32 result = is_var_prompt(sr, 3, prompt_number, &kind, text, m.kind.own_user_field, 0, m.block.recordMMD);
    if (!result) result = is_var_prompt(sr, 3, prompt_number, &kind, text, rec::name::user, 0, m.block.nameMMD);
    return result;
}

bool can_be_searched(Master& m, u16 prompt_number)
{
    return row_of(m, prompt_number) || test_user_field(m, prompt_number);
}

}  // namespace

// Mode 1 asks whether the prompt under the cursor can't be searched, mode 0 whether the records held match all keys.
u16 matches_keys(Master& m, u16 mode)
{
    if (mode == 1) return !can_be_searched(m, m.pws->G_prompt);
    SRH& sr = m.block.sr;
    if (!sr.tot_keys) return 1;
    mch(&sr, MCH_START);
    for (u16 i = 1; i < std::size(sr.keys) && sr.keys[i];) {
        sr.fldno = sr.keys[i];
        sr.key_mod = sr.key_modif[i];
        sr.mch_key_seg = i;
        sr.flag = sr.mult = sr.bump_key = 0;
        if (const SearchRow* row = row_of(m, sr.fldno)) {
            const i32 result = Test(m, *row).run();
            if (result == 1 || result < 0) return 0;
        } else if (!test_user_field(m, sr.fldno)) {
            return 0;
        }
        for (; i < std::size(sr.keys) && sr.keys[i] == sr.fldno; ++i)
            sr.schkey_offset = u16(sr.schkey_offset + sr.keysize[i]);
    }
    return 1;
}

static void key_flags(Master& m, u32& flags, u32& modifier)
{
    const u16 prompt_number = m.pws->G_prompt;
    flags = u32(action(prompt_number)) & PA_SEARCH_MASK;
    modifier = 0;
    if (const SearchRow* row = row_of(m, prompt_number)) {
        if (row->test == Tests::name_link) flags |= SEARCH_NAME;
        if (row->test == Tests::flags || row->test == Tests::codes) flags |= SEARCH_LETTERS;
        if (row->test == Tests::account) modifier = SEARCH_ACCOUNT;
        if (row->test == Tests::own && !row->slot) modifier = SEARCH_ITEM;
    }
    if (!is_user_prompt(m, prompt_number)) return;
    u16 decimals = 0;
    uchar text[102] = {};
    is_var_prompt(&m.block.sr, 1, prompt_number, &decimals, text, m.kind.own_user_field, 0, nullptr);
    if (decimals >= 1 && decimals <= 5) flags |= PA_DECIMALS_1 << (decimals - 1);
}

static void take_key(Master& m)
{
    SRH* sr = &m.block.sr;
    const u16 prompt_number = m.pws->G_prompt;
    uchar text[102];
    cpn(fdget(sr->keyid, 1, prompt_number), text, 101);
    if (!text[0]) ucl(cpn(text_of(prompt_number, m.pws->G_fldlin), text, 101));
    u32 flags, modifier;
    key_flags(m, flags, modifier);
    if (!text[0]) cpn(fdget(sr->keyid, 1, prompt_number), text, 101);
    stkeyEX(sr, text, flags, modifier);
    uchar key[520] = {};
    for (u16 more = srch_keyEX(sr, prompt_number, 0, key, flags, modifier); more;
         more = srch_keyEX(sr, prompt_number, 1, key, flags, modifier)) {
        u16 kind = 0;
        if (m.kind.offer_key) m.kind.offer_key(m, prompt_number);
        if (is_user_prompt(m, prompt_number) &&
            !is_var_prompt(sr, 2, prompt_number, &kind, text, m.kind.own_user_field, 0, nullptr))
            sr->ck_addsize = 0;
    }
}

// On a screen without a record everything that was typed is looked for, else what stands under the cursor.
void set_key(Master& m)
{
    master_static& block = m.block;
    const u16 current = m.pws->G_prompt;
    const bool all_typed = !block.nameMMD && block.typed_on.any();
    if (all_typed) clrkey(&block.sr);
    for (u16 n = 1; n < block.typed_on.size(); ++n) {
        if (all_typed ? !block.typed_on[n] : n != current) continue;
        const AtPrompt place(m.pws, n, n == current ? m.pws->G_fldlin : u16(1));
        if (!matches_keys(m, 1)) take_key(m);
    }
    nulls(block.sr.index_key, sizeof block.sr.index_key);
    block.searching = block.sr.tot_keys != 0;
}

static bool is_hidden(const Master& m) { return is_hidden_employee(m.block.nameMMD) || belongs_to_other_salesman(m); }

// Each record once: entries of further search names are passed over.
MMD* next_match(Master& m, u16 restart)
{
    master_static& block = m.block;
    MMD* index = m.index();
    if (restart) {
        nulls(block.sr.index_key, sizeof block.sr.index_key);
        reset_ctrlc();
        block.subnum_offset = is_subnum(index);
        if (restart == 0xFFFF) return nullptr;  // only back to the start
    }
    while (!ctrlc()) {
        block.recordDMA = ixstep(m.dbcur, index, block.sr.index_key, 1);
        if (!block.recordDMA) return nullptr;
        if (index_sub(index, block.sr.index_key) > 1) continue;
        fremod(block.recordMMD);
        fremod(block.nameMMD);
        block.nameMMD = nullptr;
        block.recordMMD = rcredf(m.dbcur, block.recordDMA, m.file());
        if (!block.recordMMD) continue;
        block.nameMMD = rcredf(m.dbcur, rlget(block.recordMMD, 1, 0), gbl->namefile[m.dbcur]);
        const bool matches = block.nameMMD && matches_keys(m, 0) && !is_hidden(m);
        fremod(std::exchange(block.nameMMD, nullptr));
        if (matches) return std::exchange(block.recordMMD, nullptr);
        fremod(std::exchange(block.recordMMD, nullptr));
    }
    return nullptr;
}

// ---- Browsing

namespace
{

constexpr char star_mark[] = "{{c=red}}*{{c=}}";

// On page 1 every name, marked when it has the role; on the others the balances of those who have it.
PickList make_list(const Master& m, bool first_page)
{
    if (first_page)
        return PickList(m.pws, {{"ID No.", COL_ID, m.kind.list_width},
                                {"", COL_TEXT, 15},
                                {"Name", COL_TEXT, 150},
                                {"Address", COL_TEXT, 150},
                                {"City", COL_TEXT, 100},
                                {"St", COL_TEXT, 34},
                                {"Zip", COL_TEXT, 65}});
    return PickList(m.pws, {{"ID No.", COL_ID, m.kind.list_width},
                            {"", COL_TEXT, 15},
                            {"Name", COL_TEXT, 160},
                            {"City", COL_TEXT, 100},
                            {"Balance", COL_MONEY, 100}});
}

void list_name(const Master& m, PickList& list, bool first_page)
{
    using namespace rec::name;
    MMD* const name = m.block.nameMMD;
    if (first_page) {
        list.add(m.block.nameDMA,
                 {fdget(name, id, 1), m.block.recordMMD ? star_mark : "", fdget(name, full_name, 1),
                  fdget(name, address, 1), fdget(name, city, 1), fdget(name, state, 1), fdget(name, postal_code, 1)});
        return;
    }
    uchar number[32], text[40];
    s8dtb(m.block.recordMMD ? m.kind.balance(m.block.recordMMD) : 0, number, 31);
    list.add(m.block.nameDMA, {fdget(name, id, 1), star_mark, fdget(name, full_name, 1), fdget(name, city, 1),
                               using_(39, "###,###,###^##-", text, number, nullptr)});
}

void show_found(Master& m, DMA name)
{
    unhelp();
    m.release_records();
    m.block.nameDMA = name;
    m.block.recordDMA = 0;
    m.block.locked = m.block.screen_changed = 0;
    m.pws->G_control &= ~GC_CHANGED;
    show_master(m);
}

}  // namespace

void browse(Master& m, Browse way)
{
    master_static& block = m.block;
    PWS* pws = m.pws;
    const bool new_search = std::exchange(block.searching, u16(0));
    const bool typed_keys = new_search && !block.nameMMD;  // what stands on the screen is what to look for
    if (!typed_keys && (block.locked || block.screen_changed) && !block.ScreenDidntReallyChange && !user_abandons())
        return;
    shrink_comments(m);
    if (!typed_keys) block.screen_changed = block.locked = 0;
    show_mode(pws, m.pmt.p_ATSIGN, "Searching...");
    const bool first_page = page(0) == 1;
    const std::unique_ptr<PickList> list(way == Browse::list ? new PickList(make_list(m, first_page)) : nullptr);
    const bool from_shown = block.nameMMD && !new_search && !list;  // a list holds every match
    m.release_records();
    MMD* index = gbl->nameix1[m.dbcur];
    uchar* key = block.sr.index_key;
    if (from_shown || (way == Browse::previous && !block.sr.tot_keys)) {
        // A walk goes on from the name on the screen, whatever was looked at since.
        nulls(key, sizeof block.sr.index_key);
        keytext(text_of(m.pmt.p_ID), key, 20);
        const DMA behind = way == Browse::previous ? 1 : ~DMA(0);
        if (from_shown) std::memcpy(key + index_sig(index), &behind, 8);
        if (from_shown && way != Browse::previous) std::memset(key + 20, 255, size_t(index_sig(index) - 20));
    }
    if (list) nulls(key, sizeof block.sr.index_key);
    reset_ctrlc();
    bool at_key = !from_shown && way != Browse::previous;
    for (;;) {
        const DMA name = ixstep(m.dbcur, index, key, way == Browse::previous ? -1 : at_key ? 0 : 1);
        at_key = false;
        if (!name) break;
        if (ctrlc()) {
            if (!list || !list->user_is_done()) pws->G_action = EXIT_KEY;
            break;
        }
        if (list && list->user_is_done()) break;
        u16 flags;
        std::memcpy(&flags, key + 20, 2);
        if (!first_page && !(flags & m.kind.role)) continue;
        block.nameDMA = name;
        block.nameMMD = rcredf(m.dbcur, name, gbl->namefile[m.dbcur]);
        if (!block.nameMMD) continue;
        block.recordDMA = rlget(block.nameMMD, m.kind.link, 0);
        block.recordMMD = rcredf(m.dbcur, block.recordDMA, m.file());
        if (matches_keys(m, 0) && !is_hidden(m)) {
            if (!list) {
                show_found(m, name);
                return;
            }
            list_name(m, *list, first_page);
        }
        m.release_records();
    }
    m.release_records();
    if (list && !list->empty()) {
        if (const DMA chosen = list->choice()) {
            show_found(m, chosen);
            return;
        }
    }
    m.no_record();
    if (typed_keys) {  // it may have been a new name after all
        clrkey(&block.sr);
        set(m.pmt.p_ATSIGN, "Add:");
    } else {
        clear_master(m);
    }
    nulls(key, sizeof block.sr.index_key);
    message(MSGF_TIMED,
            way == Browse::previous ? "At beginning of file - no more matches" : "At end of file - no more matches");
}

}  // namespace document
