// Finding records: keys typed on the screen, and browsing by number.
#include "kept.h"

namespace document
{

namespace
{

const Mapped* row_of(const Kept& m, u16 prompt_number)
{
    for (u16 i = 0; on_screen(prompt_number) && i < m.block.row_count; ++i) {
        const Mapped& row = m.block.rows[i];
        if (row.prompt == prompt_number && row.slot.find != Find::nothing) return &row;
    }
    return nullptr;
}

// A number without a point is a whole one; else its last digits would be taken for decimals.
std::string with_points(std::string_view typed)
{
    std::string text;
    bool in_number = false, has_point = false;
    for (size_t i = 0; i <= typed.size(); ++i) {
        const char c = i < typed.size() ? typed[i] : ' ';
        const bool goes_on = std::isdigit(u8(c)) || (c == '.' && !has_point);
        if (in_number && !goes_on && !has_point) text += '.';
        has_point = goes_on && (has_point || c == '.');
        in_number = goes_on && (in_number || std::isdigit(u8(c)));
        if (i < typed.size()) text += c;
    }
    return text;
}

void take_key(Kept& m)
{
    const u16 prompt_number = m.pws->G_prompt;
    const Mapped* const row = row_of(m, prompt_number);
    if (!row) return;
    u32 flags = 0, modifier = 0;
    switch (row->slot.find) {
        case Find::name:
        case Find::link:
        case Find::names:
            flags = SEARCH_NAME;
            break;
        case Find::flags:
        case Find::codes:
        case Find::letters:
        case Find::own_letters:
            flags = SEARCH_LETTERS;
            break;
        case Find::account:
        case Find::kept_account:
        case Find::kept_accounts:
        case Find::own_accounts:
            modifier = SEARCH_ACCOUNT;
            break;
        case Find::item:
        case Find::seed:
        case Find::own_items:
            modifier = SEARCH_ITEM;
            break;
        case Find::decimals:
        case Find::own_decimals:
            flags = PA_DECIMALS_4;
            fdput(m.block.sr.keyid, 1, prompt_number,
                  with_points(ctext(text_of(prompt_number, m.pws->G_fldlin)).line()).c_str());
            break;
        default:
            break;
    }
    take_key(m.pws, m.block.sr, flags, modifier, UserFields{m.pmt.p_VAR[0], m.kind.user},
             [&] { m.resolve_key(prompt_number); });
}

// What can be known of the matches before any record is read: a large firm has a million documents.
class Narrowed
{
public:
    explicit Narrowed(Kept& m)
    {
        const SRH& sr = m.block.sr;
        if (!sr.tot_keys) return;
        mch(&m.block.sr, MCH_START);
        for (u32 i = 1, at = 0; i < std::size(sr.keys) && key_prompt(sr, i); at += sr.keysize[i++]) {
            const auto same = [&](u32 other) {
                return other < std::size(sr.keys) && key_prompt(sr, other) == key_prompt(sr, i);
            };
            const Mapped* const row = row_of(m, key_prompt(sr, i));
            if (!row || same(i - 1) || same(i + 1) || (sr.key_modif[i] & 0xF) != KEY_EQUAL) continue;
            if (row->slot.find == Find::name && !(sr.key_modif[i] & KEY_PATTERN) && sr.keysize[i] >= sizeof(DMA))
                take_name(m, sr.searchkey + at);
            else if (row->slot.find != Find::text || row->slot.beside)
                continue;
            else if (row->slot.at == m.kind.number)
                number_ = beginning(sr.searchkey + at);
            else
                take_beginning(m, row->slot.at, beginning(sr.searchkey + at));
        }
        if (records_ && records_->size() <= few) put_in_order(m);
    }

    bool is_past(const uchar* key, bool back) const
    {
        const int order = std::memcmp(key, number_.data(), number_.size());
        return back ? order < 0 : order > 0;
    }
    bool may_match(const uchar* key, DMA record) const
    {
        return !std::memcmp(key, number_.data(), number_.size()) && (!records_ || records_->contains(record));
    }
    const std::string& number() const { return number_; }
    MMD* index(const Kept& m) const { return in_order_ ? in_order_.get() : m.index(); }  // that holds all of them

private:
    static constexpr size_t few = 5000, very_many = 20000;  // then the walk over all is as quick

    static std::string beginning(const uchar* data)  // as keys hold it
    {
        const std::string_view typed = ctext(data).line();
        uchar key[21] = {};
        keytext(std::string(typed.substr(0, typed.find_first_of("*?"))).c_str(), key, 20);
        return reinterpret_cast<char*>(key);
    }

    void take_name(const Kept& m, const uchar* data)
    {
        DMA name;
        std::memcpy(&name, data, sizeof name);
        if (Record(rcredf(m.dbcur, name, gbl->namefile[m.dbcur]))) records_ = m.about(name);  // else it is a text
    }

    void take_beginning(const Kept& m, int field, const std::string& text)
    {
        const Record index(records_ || text.empty() ? nullptr : m.texts_of(field));
        if (!index) return;
        std::unordered_set<DMA> found;
        uchar key[64] = {};
        std::memcpy(key, text.data(), text.size());
        for (DMA at = ixstep(m.dbcur, index, key, 0); at && !std::memcmp(key, text.data(), text.size());
             at = ixstep(m.dbcur, index, key, 1)) {
            if (found.size() == very_many) return;
            found.insert(at);
        }
        records_ = std::move(found);
    }

    // An index of their own, with the entries that the common one has for them.
    void put_in_order(const Kept& m)
    {
        constexpr size_t number_length = 20;
        IXD form;
        std::memcpy(&form, m.index()->MMD_buf, sizeof form);
        if (form.columns > 2 || form.length[0] != number_length) return;
        in_order_.reset(ixtmp(form.type[0], form.length[0], form.columns > 1 ? form.type[1] : 0, form.length[1], 0));
        for (const DMA address : *records_) {
            const Record record(rcredf(m.dbcur, address, m.file()));
            if (!record) continue;
            uchar key[64] = {}, number[number_length] = {};
            keytext(fdget(record, m.kind.number, 1), number, number_length);
            std::memcpy(key, number, number_length);
            DMA at = ixstep(m.dbcur, m.index(), key, 0);
            while (at && at != address && !std::memcmp(key, number, number_length))
                at = ixstep(m.dbcur, m.index(), key, 1);
            if (at == address) ixela(m.dbcur, in_order_, key);
        }
    }

    std::optional<std::unordered_set<DMA>> records_;  // of the name that is looked for, or whose text begins so
    Record in_order_;
    std::string number_;  // how the number begins
};

// The second record of each one is read when a key asks for it: most are refused by the first.
class Seen
{
public:
    Seen(const Kept& m, MMD* record) : m_(m), record_(record) {}
    Filed whole()
    {
        if (!beside_) beside_ = m_.beside(record_);
        return {record_, beside_};
    }
    Filed for_key(const Mapped& row)
    {
        return row.slot.beside || is_about_beside(row.slot.find) ? whole() : Filed{record_, beside_};
    }

private:
    static bool is_about_beside(Find find)
    {
        switch (find) {
            case Find::date:
            case Find::name:
            case Find::address:
            case Find::amounts:
            case Find::own:
                return true;
            default:
                return false;
        }
    }

    const Kept& m_;
    MMD* record_;
    Record beside_;
};

template <class FiledFor>  // what a key's prompt is compared with
bool satisfies_each(Kept& m, FiledFor filed_for)
{
    return satisfies_keys(m.block.sr, [&](u16 prompt_number) -> i32 {
        const Mapped* const row = row_of(m, prompt_number);
        return row ? compare(m, filed_for(*row), *row) : 1;
    });
}

bool satisfies(Kept& m, Seen& seen)
{
    return satisfies_each(m, [&](const Mapped& row) { return seen.for_key(row); });
}

// Search keys are not looked up. What the prompt names stays linked while its text is looked for, and then stands there
// again: else a check to one payee would be filed under the name of another.
class KeyOnLookup
{
public:
    explicit KeyOnLookup(Kept& m) : m_(m), prompt_(m.pws->G_prompt), line_(m.pws->G_fldlin)
    {
        const Mapped* const row = row_of(m, prompt_);
        if (!row || !is_looked_up(row->slot.find) || m.block.record || !(m.pws->G_control & GC_CHANGED)) return;
        for (u16 i = 0; i <= m.links_behind(prompt_); ++i) {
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
        m_.block.typed_on.reset(prompt_);
        m_.pws->G_control &= ~GC_CHANGED;
    }

private:
    static bool is_looked_up(Find find)
    {
        switch (find) {
            case Find::name:
            case Find::link:
            case Find::names:
            case Find::account:
            case Find::kept_account:
            case Find::kept_accounts:
            case Find::item:
            case Find::seed:
            case Find::own_items:
            case Find::own_accounts:
            case Find::documents:
                return true;
            default:
                return false;
        }
    }

    Kept& m_;
    u16 prompt_, line_;
    std::vector<DMA> links_;
};

}  // namespace

std::string Kept::place_in_index() const
{
    uchar key[101] = {};
    keytext(text_of(pmt.p_NO), key, kind.number_length);
    return std::string(reinterpret_cast<char*>(key), size_t(kind.number_length));
}

bool Kept::may_be_mine(const uchar* key) const
{
    if (!kind.state_in_key) return true;
    u16 state;
    std::memcpy(&state, key + index_sig(index()) - 2, 2);
    return (state & kind.state_mask) == kind.state;
}

DMA numbered_as(u16 dbcur, MMD* index, ctext number, u16 state_mask, u16 state)
{
    uchar wanted[22];
    rmvwhite(cpn(number, wanted, 20));
    if (!wanted[0]) return 0;
    for (Walk same(dbcur, index, ctext(wanted)); const DMA found : same)
        if ((same.column<u16>(1) & state_mask) == state) return found;
    return 0;
}

DMA numbered_within(u16 dbcur, MMD* index, ctext number, DMA other)
{
    uchar wanted[102];
    rmvwhite(cpn(number, wanted, 99));
    Walk same(dbcur, index, ctext(wanted), other);
    return wanted[0] ? *same.begin() : 0;
}

DMA Kept::numbered(ctext number) const
{
    if (kind.state_in_key) return numbered_as(dbcur, index(), number, kind.state_mask, kind.state);
    uchar key[102] = {};
    rmvwhite(cpn(number, key, kind.number_length));
    return key[0] ? ixexac(dbcur, index(), key) : 0;
}

bool satisfies(Kept& m, const Filed& filed)
{
    return satisfies_each(m, [&](const Mapped&) -> const Filed& { return filed; });
}

void set_key(Kept& m)
{
    const KeyOnLookup typed(m);
    const u16 current = m.pws->G_prompt;
    const bool went_on = !list_of(current) && is_blank(text_of(current, m.pws->G_fldlin));  // Enter, in an address
    const AtPrompt where_typed(m.pws, current, went_on ? u16(1) : m.pws->G_fldlin);
    set_keys(m.pws, m.block, !m.block.record, [&] { take_key(m); });
    if (m.block.sr.tot_keys || row_of(m, current) || is_blank(text_of(current, m.pws->G_fldlin))) return;
    message(MSGF_TIMED, "This field can't be searched");
    stop_funcs();  // the next record would look like a match
}

// Walks on records of its own: a report must not change what the screen files next.
MMD* next_match(Kept& m, u16 restart)
{
    wait_for_filing(m);
    uchar* const key = m.block.sr.index_key;
    if (restart) {
        nulls(key, sizeof m.block.sr.index_key);
        reset_ctrlc();
    }
    while (!ctrlc()) {
        const DMA address = ixstep(m.dbcur, m.index(), key, 1);
        if (!address) return nullptr;
        Record record(rcredf(m.dbcur, address, m.file()));
        if (!record || m.is_hidden(record)) continue;
        Seen seen(m, record);
        if (satisfies(m, seen)) return record.release();
    }
    return nullptr;
}

// Keys are taken from one line: who has typed more has begun an entry.
static bool has_further_lines(const Kept& m)
{
    for (u16 p = 1; p < m.block.typed_on.size(); ++p)
        for (u16 line = m.block.typed_on[p] ? fdlin(nullptr, p) : u16(0); line > 1; --line)
            if (!is_blank(text_of(p, line))) return true;
    return false;
}

// Hardly anybody looks for three things at once, besides their day: that is a new record, whose clerk hit Find for
// Clear, or looks for an item.
static bool is_begun(const Kept& m)
{
    std::bitset<512> typed = m.block.typed_on;
    typed.reset(m.pmt.p_NO).reset(m.pmt.p_DT);
    return typed.count() >= 3 || has_further_lines(m);
}

void only_looked_for(Kept& m)
{
    if (!is_begun(m)) nothing_to_lose(m);
}

// The record found, or chosen from the list; 0 = none.
static DMA find_record(Kept& m, Browse way, DMA from_shown, const std::string& place)
{
    const std::unique_ptr<PickList> list(way == Browse::list ? new PickList(m.make_list()) : nullptr);
    const Narrowed narrowed(m);
    IndexWalk walk(m.pws, m.dbcur, narrowed.index(m), m.block.sr, way, place, from_shown, list.get());
    uchar* const key = m.block.sr.index_key;
    const bool back = way == Browse::previous;
    if (!back && !key[0]) cpn(narrowed.number().c_str(), key, 20);
    while (const DMA address = walk.next()) {
        if (narrowed.is_past(key, back)) break;
        if (!m.may_be_mine(key) || !narrowed.may_match(key, address)) continue;
        const Record record(rcredf(m.dbcur, address, m.file()));
        if (!record || (m.kind.status.of(record) & m.kind.state_mask) != m.kind.state || m.is_hidden(record)) continue;
        Seen seen(m, record);
        if (!satisfies(m, seen)) continue;
        if (!list) return address;
        m.list_row(*list, address, seen.whole());
    }
    return list && !list->empty() ? list->choice() : 0;
}

void browse(Kept& m, Browse way)
{
    kept_static& block = m.block;
    wait_for_filing(m);
    const bool new_search = std::exchange(block.searching, u16(0));
    const bool typed_keys = new_search && !block.record;  // what stands on the screen is what to look for
    const u16 typed = typed_keys && block.changed;
    if (!typed_keys && !gives_up(m)) return;
    if (typed_keys) {  // else the next one would bear the date and account of those that were looked for
        cpn(block.date_shown, block.dateS, 9);
        m.keep_defaults();
    }
    show_mode(m.pmt.p_ATSIGN, "Searching...");
    const DMA from_shown = block.record && !new_search && way != Browse::list ? block.address : 0;
    const std::string place = m.place_in_index();  // which the record may have to say
    m.release();
    block.locked = block.changed = 0;
    const DMA found = find_record(m, way, from_shown, place);
    block.changed = typed;
    if (found && (!typed_keys || !is_begun(m) || gives_up(m))) return open(m, found);
    block.address = 0;
    if (typed_keys) {  // it may have been a new one after all
        clrkey(&block.sr);
        only_looked_for(m);
        set(m.pmt.p_ATSIGN, "Add:");
    } else {
        m.pws->G_8control |= GC8_KEEP_SEARCH;
        m.begin_anew();
    }
    nulls(block.sr.index_key, sizeof block.sr.index_key);
    if (!found) tell_end(way == Browse::previous);
}

}  // namespace document
