// Finding posting documents: keys typed on the screen, and browsing by number.
#include <span>
#include "posting.h"
#include "rec/pi.h"
#include "rec/si.h"
#include <optional>
#include <unordered_set>

namespace document
{

namespace
{

// Finds documents that satisfy the search keys in block.sr, for a user who browses or picks from a
// list and for reports that take one match after another. set_key turns what is typed on a prompt
// into a key; browse leaves the walk to find_document, while next_match walks by itself. Both
// judge a document by satisfies, which sends each key through row_of to compare or to the user
// fields. For find_document, Narrowed first rules out what can be told without reading the
// document. The place in the index is kept in block.sr.index_key, which browse empties when it
// finds nothing.
Filed read_filed(const Posting& m, DMA address, Record& document, Record& entry)
{
    document.reset(rcredf(m.dbcur, address, m.file()));
    entry = document ? entry_of(m.dbcur, document) : Record();
    return {document, entry};
}

// An address on the document itself goes before that of the name's record. The parts of the latter
// are joined with 0xFF between them, so that the key is tested against all of them as one text.
i32 compare_address(const Posting& m, const Filed& filed, int field, KeyTest& key)
{
    if (*fdget(filed.document, field, 0)) return key.text(fdget(filed.document, field, 1), 1);
    const Record name(filed.entry ? rcred(m.dbcur, rlget(filed.entry, rec::tj::name, 0)) : nullptr);
    const AddressBlock address = address_of(name);
    const std::string lines = address.name + "\xFF" + address.street + "\xFF" + address.city;
    return key.text(reinterpret_cast<const uchar*>(lines.c_str()), 1);
}

// Answers 0 for a match and something else for none, as satisfies expects, so the 1 at the end
// means no match.
i32 compare(Posting& m, const Filed& filed, const PostingRow& row)
{
    KeyTest key(m.block.sr, m.dbcur);
    MMD* const document = filed.document;
    // For fields with several lines: one line that passes is enough.
    const auto each = [&](auto test) { return KeyTest::any_of(fdlin(document, row.slot), test); };
    switch (row.test) {
        case Compare::text:
            return key.text(fdget(document, row.slot, 1), 1);
        case Compare::number:
            return each([&](u16 line) { return key.number(s8btd(fdget(document, row.slot, line))); });
        case Compare::date:
            // The date is that of the journal entry. A document without one is compared as date 0
            // and not passed over.
            return key.date(filed.entry ? fixget<u16>(filed.entry, rec::tj::date) : u16(0));
        case Compare::day:
            return key.date(dttos(fdget(document, row.slot, 1)));
        case Compare::name:
            return key.name(filed.entry ? rlget(filed.entry, rec::tj::name, 1) : 0);
        case Compare::address:
            return compare_address(m, filed, row.slot, key);
        case Compare::flags:
            return key.flags(fixget<u16>(document, POSTING_STATUS));
        case Compare::amounts:
            // The row's sign turns the amount round before the test: with a sign of -1, a posted
            // -250 is compared as 250.
            return each([&](u16 line) { return key.number(row.sign * posted_amount(filed, row.slot, line)); });
        case Compare::account:
            return mch_gl(m.dbcur, &m.block.sr, document, POSTING_ENTRIES, u16(row.slot));
        case Compare::item:
            return mch_inv(m.dbcur, &m.block.sr, document, u16(row.slot), u16(row.slot + 1));
        case Compare::documents:
            return KeyTest::any_of(rllin(document, u16(row.slot)), [&](u16 line) {
                const DMA address = rlget(document, u16(row.slot), line);
                // A key that names a record is settled by the address alone. Only a typed text
                // needs the linked document to be read.
                if (key.by_address()) return key.address(address);
                const Record paid(rcred(m.dbcur, address));
                // The link may lead to either of two files that keep the number in different
                // fields, so the record's file decides. A record that can't be read gives a null
                // text.
                const bool purchase = paid && paid->MMD_RCD->RCD_fl == gbl->pifile[m.dbcur];
                return key.text(paid ? fdget(paid, purchase ? rec::pi::number : rec::si::number, 1) : nullptr, 1);
            });
        case Compare::own:
            return m.kind.search_own(m, filed, m.pmt.*row.prompt);
    }
    return 1;
}

// Rows name a prompt by a pointer to member, so one table serves programs with different prompt
// numbers. The shared rows come first and win over a program's row for the same prompt. Null means
// that the prompt is off the screen or in neither table; callers then try the user fields.
const PostingRow* row_of(const Posting& m, u16 prompt_number)
{
    static constexpr PostingRow shared[] = {{&posting_pmt::p_NO, Compare::text, POSTING_NUMBER},
                                            {&posting_pmt::p_DT, Compare::date},
                                            {&posting_pmt::p_NM, Compare::name},
                                            {&posting_pmt::p_FL, Compare::flags}};
    if (!on_screen(prompt_number)) return nullptr;
    for (const auto& rows : {std::span<const PostingRow>(shared), std::span<const PostingRow>(m.kind.search)})
        for (const PostingRow& row : rows)
            if (m.pmt.*row.prompt == prompt_number) return &row;
    return nullptr;
}

UserFields user_fields(const Posting& m) { return {m.pmt.p_VAR[0], m.kind.user_field}; }

// Without a document, as take_key calls it, this only tells whether the prompt is a user field;
// with one, whether that document matches. Nonzero means yes, the reverse of compare, so satisfies
// turns it round.
i32 test_user_field(Posting& m, MMD* document, u16 prompt_number)
{
    u16 kind = 0;
    uchar text[2000] = {};
    return is_var_prompt(&m.block.sr, 3, prompt_number, &kind, text, u16(m.kind.user_field), 0, document);
}

bool satisfies(Posting& m, const Filed& filed)
{
    return satisfies_keys(m.block.sr, [&](u16 prompt_number) -> i32 {
        if (const PostingRow* row = row_of(m, prompt_number)) return compare(m, filed, *row);
        return test_user_field(m, filed.document, prompt_number) ? 0 : 1;
    });
}

void take_key(Posting& m)
{
    const u16 prompt_number = m.pws->G_prompt;
    const PostingRow* const row = row_of(m, prompt_number);
    // A prompt that is neither in the tables nor a user field can't be searched for, so no key is
    // made of it.
    if (!row && !test_user_field(m, nullptr, prompt_number)) return;
    const Compare test = row ? row->test : Compare::text;
    const u32 flags = test == Compare::name ? u32(SEARCH_NAME) : test == Compare::flags ? u32(SEARCH_LETTERS) : 0;
    const u32 modifier = test == Compare::account ? u32(SEARCH_ACCOUNT) : test == Compare::item ? u32(SEARCH_ITEM) : 0;
    // Another overload, not a call to itself. The program's own treatment of the key goes along as
    // a callback.
    take_key(m.pws, m.block.sr, flags, modifier, user_fields(m), [&] {
        if (m.kind.resolve_key) m.kind.resolve_key(m, prompt_number);
    });
}

// Whether the entry of a shared file's index belongs to this screen, before any record is read.
bool is_of_screen(const Posting& m, const uchar* key)
{
    // Without a mask, each entry of the index belongs to this screen.
    if (!m.kind.state_mask) return true;
    u16 state;
    // The state is in the last two significant bytes of the key: with 24 of them, bytes 22 and 23.
    // It is copied because that place need not be aligned for a u16.
    std::memcpy(&state, key + index_sig(m.index()) - 2, 2);
    return (state & m.kind.state_mask) == m.kind.state;
}

// What can be known of the matches before any record is read: a large firm has a million documents.
class Narrowed
{
public:
    explicit Narrowed(Posting& m)
    {
        const SRH& sr = m.block.sr;
        // Without keys number_ stays empty and documents_ unset, and so nothing is ruled out.
        if (!sr.tot_keys) return;
        mch(&m.block.sr, MCH_START);
        // The data of the keys lie one after another in searchkey, and at is where those of key i
        // begin. If keys 1 and 2 have 8 and 5 bytes, key 2 begins at 8 and key 3 at 13. A 0 ends
        // the list.
        for (u32 i = 1, at = 0; i < std::size(sr.keys) && sr.keys[i]; at += sr.keysize[i++]) {
            // Neighbouring keys on the same prompt may be alternatives, so neither of them may
            // narrow the search alone.
            const auto same = [&](u32 other) { return other < std::size(sr.keys) && sr.keys[other] == sr.keys[i]; };
            const PostingRow* const row = row_of(m, sr.keys[i]);
            // Noted before the continue, since a key that can't narrow the search may still need
            // the entry when it is tested.
            about_entry_ |= row && is_about_entry(row->test);
            if (!row || same(i - 1) || same(i + 1) || (sr.key_modif[i] & 0xF) != KEY_EQUAL) continue;
            // take_name copies a whole DMA out of the data, so shorter data must not get there.
            if (row->test == Compare::name && !(sr.key_modif[i] & KEY_PATTERN) && sr.keysize[i] >= sizeof(DMA))
                take_name(m, sr.searchkey + at);
            else if (row->test == Compare::text && row->slot == POSTING_NUMBER)
                take_number(sr.searchkey + at);
        }
    }

    bool is_past(const uchar* key, bool back) const
    {
        // Only as many bytes as number_ has are compared. With "12" a walk forward goes through
        // 12, 120 and 129 and is past at 13; a walk back is past at 11. An empty number_ is equal
        // to any key, so the walk is never past.
        const int order = std::memcmp(key, number_.data(), number_.size());
        return back ? order < 0 : order > 0;
    }
    bool may_match(const uchar* key, DMA document) const
    {
        // Unset documents_ means that no name narrows the search; an empty set means that the name
        // has no documents, and nothing may match.
        return !std::memcmp(key, number_.data(), number_.size()) && (!documents_ || documents_->contains(document));
    }
    const std::string& number() const { return number_; }
    bool needs_entry() const { return about_entry_; }  // a second record for each document

private:
    // Keep this in step with compare. find_document reads the entry before the test only if this
    // says so, and a test that needs it but isn't listed would find none. own is listed because a
    // program's search_own is given the entry too.
    static bool is_about_entry(Compare test)
    {
        switch (test) {
            case Compare::date:
            case Compare::name:
            case Compare::address:
            case Compare::amounts:
            case Compare::own:
                return true;
            default:
                return false;
        }
    }

    void take_name(const Posting& m, const uchar* data)
    {
        constexpr size_t very_many = 20000;  // then the walk over all is as quick
        DMA name;
        std::memcpy(&name, data, sizeof name);
        if (!Record(rcredf(m.dbcur, name, gbl->namefile[m.dbcur]))) return;  // a text
        uchar key[64] = {}, wanted[10];
        // The index key begins with two bytes for the kind of entry and eight for the name. ixstep
        // moves key along, so wanted keeps these ten bytes to tell where the entries of this name
        // end.
        std::memcpy(key, &m.kind.entry_kind, 2);
        std::memcpy(key + 2, &name, 8);
        std::memcpy(wanted, key, sizeof wanted);
        std::unordered_set<DMA> found;
        MMD* const index = gbl->tjix3[m.dbcur];
        for (DMA entry = ixstep(m.dbcur, index, key, 0); entry && !std::memcmp(key, wanted, sizeof wanted);
             entry = ixstep(m.dbcur, index, key, 1)) {
            // documents_ stays unset here, so the name rules out nothing and is tested on each
            // document instead.
            if (found.size() == very_many) return;
            found.insert(rlget(Record(rcred(m.dbcur, entry)), rec::tj::document, 1));
        }
        // Set only after the whole walk, since half a set would hide documents that match.
        documents_ = std::move(found);
    }

    void take_number(const uchar* data)
    {
        const std::string_view typed = ctext(data).line();
        uchar key[21] = {};
        // Only what stands before the first * or ? must begin the number: "12*5" passes on "12",
        // while "*5" passes on an empty text.
        keytext(std::string(typed.substr(0, typed.find_first_of("*?"))).c_str(), key, 20);
        number_ = reinterpret_cast<char*>(key);
    }

    std::optional<std::unordered_set<DMA>> documents_;  // of the name that is looked for
    std::string number_;                                // how the number begins
    bool about_entry_ = false;
};

// Search keys are not looked up. What the prompt names stays linked while its text is looked for, and then stands there
// again: else a check to one payee would be filed under the name of another.
class KeyOnLookup
{
public:
    explicit KeyOnLookup(Posting& m) : m_(m), prompt_(m.pws->G_prompt), line_(m.pws->G_fldlin)
    {
        const PostingRow* const row = row_of(m, prompt_);
        const auto is = [row](Compare test) { return row && row->test == test; };
        const bool looked_up = is(Compare::name) || is(Compare::account) || is(Compare::item) || is(Compare::documents);
        // In these cases links_ stays empty, and the destructor changes nothing.
        if (!looked_up || m.block.documentMMD || !(m.pws->G_control & GC_CHANGED)) return;
        // links_behind counts the prompts after this one, hence <=: with 4, five links are set
        // aside. Zeros are stored too, so that the index in links_ stays the distance from the
        // prompt.
        for (u16 i = 0; i <= m.kind.links_behind(m); ++i) {
            links_.push_back(rlget(nullptr, u16(prompt_ + i), line_));
            if (links_.back()) rlput(nullptr, u16(prompt_ + i), line_, 0);
        }
    }
    ~KeyOnLookup()
    {
        if (links_.empty()) return;
        set_line(prompt_, line_, m_.pws->G_old_kout);
        for (size_t i = 0; i < links_.size(); ++i)
            if (links_[i]) rlput(nullptr, u16(prompt_ + i), line_, links_[i]);
        // The prompt holds its former value again, so it must not count as typed or changed.
        m_.block.typed_on.reset(prompt_);
        m_.pws->G_control &= ~GC_CHANGED;
    }

private:
    Posting& m_;
    u16 prompt_, line_;
    std::vector<DMA> links_;
};

}  // namespace

void set_key(Posting& m)
{
    // This needs a name to live until set_keys is done; its destructor then puts the old text and
    // links back.
    const KeyOnLookup typed(m);
    set_keys(m.pws, m.block, !m.block.documentMMD, [&] { take_key(m); });
}

// Walks on records of its own: a report must not change what the screen files next.
MMD* next_match(Posting& m, u16 restart)
{
    // Keeps the place between calls, so each call goes on behind the last match until restart
    // empties it.
    uchar* const key = m.block.sr.index_key;
    if (restart) {
        nulls(key, sizeof m.block.sr.index_key);
        reset_ctrlc();
    }
    // A user who breaks off also gets null, so the caller can't tell this from the end of the
    // matches.
    while (!ctrlc()) {
        const DMA address = ixstep(m.dbcur, m.index(), key, 1);
        if (!address) return nullptr;
        Record document, entry;
        const Filed filed = read_filed(m, address, document, entry);
        // The caller gets the record and must free it. Those that don't match are freed at each
        // turn.
        if (document && satisfies(m, filed)) return document.release();
    }
    return nullptr;
}

// The document found, or chosen from the list; 0 = none.
static DMA find_document(Posting& m, Browse way, bool from_shown)
{
    // Without a list the first match is the answer; with one, the matches are gathered and the
    // user chooses at the end.
    const std::unique_ptr<PickList> list(way == Browse::list ? new PickList(m.kind.make_list(m.pws)) : nullptr);
    IndexWalk walk(m.pws, m.dbcur, m.index(), m.block.sr, way, text_of(m.pmt.p_NO), from_shown, list.get());
    uchar* const key = m.block.sr.index_key;
    const bool back = way == Browse::previous;
    const Narrowed narrowed(m);
    // A walk forward from the very start can begin at the numbers looked for and spare all those
    // before them.
    if (!back && !key[0]) cpn(narrowed.number().c_str(), key, 20);
    while (const DMA address = walk.next()) {
        if (narrowed.is_past(key, back)) break;
        // These tests need only the index key and the address, so a document that fails them costs
        // no read.
        if (!is_of_screen(m, key) || !narrowed.may_match(key, address)) continue;
        const Record document(rcredf(m.dbcur, address, m.file()));
        if (!document || (m.kind.is_hidden && m.kind.is_hidden(m, document))) continue;
        Record entry = narrowed.needs_entry() ? entry_of(m.dbcur, document) : Record();
        if (!satisfies(m, {document, entry})) continue;
        if (!list) return address;
        // The list's row is given the entry even if no key was about it.
        if (!entry) entry = entry_of(m.dbcur, document);
        m.kind.list_row(m, *list, address, {document, entry});
    }
    return list && !list->empty() ? list->choice() : 0;
}

void browse(Posting& m, Browse way)
{
    posting_static& block = m.block;
    // Cleared as it is read, so that the next browse goes on from the document found.
    const bool new_search = std::exchange(block.searching, u16(0));
    const bool typed_keys = new_search && !block.documentMMD;  // what stands on the screen is what to look for
    if (!typed_keys && (block.locked || block.screen_changed) && !user_leaves(m.pws, m.kind.look_up)) return;
    if (typed_keys) {  // else the next document would bear the date and account of those that were looked for
        cpn(block.date_shown, block.dateS, 9);
        if (m.kind.keep_defaults) m.kind.keep_defaults(m);
    }
    show_mode(m.pmt.p_ATSIGN, "Searching...");
    // Worked out before release_records lets go of the document.
    const bool from_shown = block.documentMMD && !new_search && way != Browse::list;
    m.release_records();
    block.locked = block.screen_changed = 0;
    if (const DMA found = find_document(m, way, from_shown)) {
        open_posting(m, found);
        return;
    }
    block.documentDMA = 0;
    if (typed_keys) {  // it may have been a new one after all
        clrkey(&block.sr);
        set(m.pmt.p_ATSIGN, "Add:");
    } else {
        m.pws->G_8control |= GC8_KEEP_SEARCH;
        clear_entry(m);
    }
    // The walk has moved this key. Emptied, it lets the next search start afresh.
    nulls(block.sr.index_key, sizeof block.sr.index_key);
    tell_end(way == Browse::previous);
}

}  // namespace document
