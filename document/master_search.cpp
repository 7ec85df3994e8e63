// Finding customers, vendors and employees: keys typed on the screen, and browsing by name.
#include "master.h"
#include "picklist.h"
#include "rec/gl.h"

namespace document
{

namespace
{

// One Test compares one typed key with the name and role records that the block holds at that
// moment. The row's test chooses the way of comparing, its slot the field or relation. The role
// may be missing, as browsing on page 1 also tests names without it, so each use of recordMMD has
// a value for null.
class Test
{
public:
    Test(Master& m, const SearchRow& row) : m_(m), row_(row), sr_(m.block.sr), key_(sr_, m.dbcur) {}

    i32 run()
    {
        MMD* const role = m_.block.recordMMD;
        switch (row_.test) {
            case Tests::name_text:
                return key_.text(fdget(m_.block.nameMMD, row_.slot, 1), 1);
            case Tests::text:
                return key_.text(role ? fdget(role, row_.slot, 1) : nullptr, 1);
            case Tests::codes:
                return key_.text(role ? fdget(role, row_.slot, 1) : nullptr, 0, MCH_CODES);
            case Tests::number:
                return numbers();
            case Tests::amount:
                // Without a role the balance counts as 0, so a key for 0 is compared with such
                // names, too.
                return key_.number(role ? m_.kind.balance(role) : 0);
            case Tests::flags:
                return key_.flags(role ? fixget<u16>(role, row_.slot) : u16(0));
            case Tests::date:
                return key_.date(role ? fixget<u16>(role, row_.slot) : u16(0));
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
    i32 numbers()
    {
        MMD* const role = m_.block.recordMMD;
        // Every line of the field is compared, and one that fits is enough. Without a role there
        // are 0 lines, and the lambda has its own guard, so it may be called even then.
        return KeyTest::any_of(role ? fdlin(role, row_.slot) : u16(0),
                               [&](u16 line) { return key_.number(role ? s8btd(fdget(role, row_.slot, line)) : 0); });
    }

    i32 names()
    {
        MMD* const role = m_.block.recordMMD;
        // Works as numbers() does, but over the lines of a relation: what is compared is the
        // address of the linked name, not its text.
        return KeyTest::any_of(role ? rllin(role, u16(row_.slot)) : u16(0),
                               [&](u16 line) { return key_.name(role ? rlget(role, u16(row_.slot), line) : 0); });
    }

    // A key that begins with "." means the profit centre alone.
    i32 account()
    {
        MMD* const role = m_.block.recordMMD;
        DMA account = role ? rlget(role, u16(row_.slot), 1) : 0, centre = role ? rlget(role, u16(row_.slot), 2) : 0;
        const uchar* key = sr_.schkey_ptr + sr_.schkey_offset;
        // A key by address is two addresses of 8 bytes, the account and behind it the centre. A
        // half that is all zero asks for nothing, so the record's own address is replaced by 0 on
        // that side and can't count against the key.
        if (key_.by_address()) {
            static constexpr uchar none[8] = {};
            sr_.dma1_test = std::memcmp(key, none, 8) ? account : 0;
            sr_.dma2_test = std::memcmp(key + 8, none, 8) ? centre : 0;
            return mch(&sr_, MCH_ADDRESS);
        }
        const bool centre_only = key[0] == '.';
        // Assigned for each text key, not only for one with a ".", because sr_ outlives this Test
        // and would carry the setting into the next comparison.
        sr_.bump_key = centre_only;
        i32 result = 1;
        // With a leading "." the account's place is taken by 0, which leaves only the centre to
        // compare.
        for (const DMA address : {centre_only ? 0 : account, centre}) {
            const Record record(rcredf(m_.dbcur, address, gbl->glfile[m_.dbcur]));
            if (!record) continue;
            // Above 0 means not found yet. The number is tried first, then the description, then
            // the same for the centre. If the account's description gives 0, that result stands
            // and the centre isn't compared; if no record can be read, the result stays 1.
            if (result > 0) result = key_.text(fdget(record, rec::gl::number, 1), 0);
            if (result > 0) result = key_.text(fdget(record, rec::gl::description, 1), 1);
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
        // Each role adds its own comma and the last one is dropped here: a vendor who is also an
        // employee gives "vendor,employee". A name without roles is compared as an empty text.
        if (!names.empty()) names.pop_back();
        return key_.text(reinterpret_cast<const uchar*>(names.c_str()), 0, MCH_CODES);
    }

    Master& m_;
    const SearchRow& row_;
    // A reference to the block's own search state: dma1_test, dma2_test and bump_key are set
    // through it. It has to be declared before key_, which is built from it.
    SRH& sr_;
    KeyTest key_;
};

const SearchRow* row_of(const Master& m, u16 prompt_number)
{
    const SearchRow* const end = m.kind.search + m.kind.search_rows;
    // The first row for a prompt counts; a second one for the same prompt would not be reached.
    const SearchRow* found =
        std::find_if(m.kind.search, end, [&](const SearchRow& row) { return row.prompt == prompt_number; });
    return found == end ? nullptr : found;
}

i32 test_user_field(Master& m, u16 prompt_number)
{
    u16 kind = 0;
    uchar text[2000] = {};
    SRH* sr = &m.block.sr;
    // The role's user fields are asked before those of the name, and a result other than 0 ends
    // the search.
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
    return satisfies_keys(m.block.sr, [&](u16 prompt_number) -> i32 {
        // A row of the table goes before a user field. For user fields the result is turned round:
        // what test_user_field reports as nonzero becomes 0 here, and 0 becomes 1.
        if (const SearchRow* row = row_of(m, prompt_number)) return Test(m, *row).run();
        return test_user_field(m, prompt_number) ? 0 : 1;
    });
}

static void take_key(Master& m)
{
    const u16 prompt_number = m.pws->G_prompt;
    if (!can_be_searched(m, prompt_number)) return;
    u32 flags = 0, modifier = 0;
    if (const SearchRow* row = row_of(m, prompt_number)) {
        if (row->test == Tests::name_link) flags |= SEARCH_NAME;
        if (row->test == Tests::flags || row->test == Tests::codes) flags |= SEARCH_LETTERS;
        if (row->test == Tests::account) modifier = SEARCH_ACCOUNT;
        // Among the tests of the program's own, only those with slot 0 are taken as items. A user
        // field has no row and keeps both flags and modifier at 0.
        if (row->test == Tests::own && !row->slot) modifier = SEARCH_ITEM;
    }
    take_key(m.pws, m.block.sr, flags, modifier, {m.kind.user_prompts, m.kind.own_user_field}, [&] {
        if (m.kind.offer_key) m.kind.offer_key(m, prompt_number);
    });
}

void set_key(Master& m)
{
    set_keys(m.pws, m.block, !m.block.nameMMD, [&] { take_key(m); });
}

// Looks at the name held in the block, so it may be asked only while nameMMD is there.
static bool is_hidden(const Master& m) { return is_hidden_employee(m.block.nameMMD) || belongs_to_other_salesman(m); }

// Each record once: entries of further search names are passed over.
MMD* next_match(Master& m, u16 restart)
{
    master_static& block = m.block;
    MMD* index = m.index();
    // With restart 0 the walk goes on behind the key of the last call, which stays in index_key.
    // Any other value empties that key and clears an old interruption, which would end the loop
    // below before its first step.
    if (restart) {
        nulls(block.sr.index_key, sizeof block.sr.index_key);
        reset_ctrlc();
        block.subnum_offset = is_subnum(index);
        if (restart == 0xFFFF) return nullptr;  // only back to the start
    }
    // An interruption ends the walk with nullptr, just as the end of the index does.
    while (!ctrlc()) {
        block.recordDMA = ixstep(m.dbcur, index, block.sr.index_key, 1);
        if (!block.recordDMA) return nullptr;
        if (index_sub(index, block.sr.index_key) > 1) continue;
        fremod(block.recordMMD);
        fremod(block.nameMMD);
        // Cleared at once, because the role may turn out unreadable below. The next round would
        // then free the same name a second time.
        block.nameMMD = nullptr;
        block.recordMMD = rcredf(m.dbcur, block.recordDMA, m.file());
        if (!block.recordMMD) continue;
        block.nameMMD = rcredf(m.dbcur, rlget(block.recordMMD, 1, 0), gbl->namefile[m.dbcur]);
        // The name is checked first, since both matches_keys and is_hidden read from it.
        const bool matches = block.nameMMD && matches_keys(m, 0) && !is_hidden(m);
        fremod(std::exchange(block.nameMMD, nullptr));
        // The role passes to the caller, who has to free it. The block gives up its pointer, so
        // the next call doesn't free it as well.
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
    // The headings must stay in step with the values that list_name adds: seven on page 1, five on
    // the others.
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
    // On these pages find_name has already passed over names without the flag of the role, so the
    // mark is set without a test. Should the role itself be unreadable, the balance is listed as
    // 0.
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

// The name found, or chosen from the list; 0 = none.
DMA find_name(Master& m, Browse way, bool from_shown)
{
    const bool first_page = page(0) == 1;
    // Without a list, the first name that matches is returned. With one, the walk runs to its end
    // and the user chooses afterwards.
    const std::unique_ptr<PickList> list(way == Browse::list ? new PickList(make_list(m, first_page)) : nullptr);
    SRH& sr = m.block.sr;
    IndexWalk walk(m.pws, m.dbcur, gbl->nameix1[m.dbcur], sr, way, text_of(m.pmt.p_ID), from_shown, list.get());
    while (const DMA name = walk.next()) {
        // In this index the flags of the name stand behind 20 bytes of ID. Reading them from the
        // key passes over names without the role before any record is read.
        u16 flags;
        std::memcpy(&flags, sr.index_key + 20, 2);
        if (!first_page && !(flags & m.kind.role)) continue;
        m.block.nameDMA = name;
        m.block.nameMMD = rcredf(m.dbcur, name, gbl->namefile[m.dbcur]);
        if (!m.block.nameMMD) continue;
        m.block.recordDMA = rlget(m.block.nameMMD, m.kind.link, 0);
        // May stay null on page 1, where names without the role are wanted, too. The tests are
        // prepared for that.
        m.block.recordMMD = rcredf(m.dbcur, m.block.recordDMA, m.file());
        const bool matches = matches_keys(m, 0) && !is_hidden(m);
        // The row is taken from the records held, so it has to be added before they are released.
        if (matches && list) list_name(m, *list, first_page);
        m.release_records();
        if (matches && !list) return name;
    }
    return list && !list->empty() ? list->choice() : 0;
}

}  // namespace

void browse(Master& m, Browse way)
{
    master_static& block = m.block;
    // Read and cleared in one step, so that one request to search counts for one browse only.
    const bool new_search = std::exchange(block.searching, u16(0));
    const bool typed_keys = new_search && !block.nameMMD;  // what stands on the screen is what to look for
    if (!typed_keys && (block.locked || block.screen_changed) && !block.ScreenDidntReallyChange &&
        !user_leaves(m.pws, m.kind.look_up))
        return;
    shrink_comments(m);
    // With typed keys both flags stay as they are, because the screen may yet become a new name if
    // nothing is found.
    if (!typed_keys) block.screen_changed = block.locked = 0;
    show_mode(m.pmt.p_ATSIGN, "Searching...");
    // Has to be worked out before release_records, since it asks whether a name is held.
    const bool from_shown = block.nameMMD && !new_search && way != Browse::list;
    m.release_records();
    if (const DMA found = find_name(m, way, from_shown)) {
        show_found(m, found);
        return;
    }
    m.no_record();
    if (typed_keys) {  // it may have been a new name after all
        clrkey(&block.sr);
        set(m.pmt.p_ATSIGN, "Add:");
    } else {
        clear_master(m);
    }
    // The next walk is not to go on from where this one ran out.
    nulls(block.sr.index_key, sizeof block.sr.index_key);
    tell_end(way == Browse::previous);
}

}  // namespace document
