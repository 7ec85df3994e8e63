// Item entry: "ITEM", "ITEM.SERIAL", "ITEM.LOT.LOCATION" or ".SERIAL" becomes the records it names.
#include "items.h"

namespace
{

constexpr u16 further_keys_that_lead_elsewhere[] = {333, 365};

bool leads_elsewhere(const PWS* pws)
{
    if (key_leads_elsewhere(pws)) return true;
    if (pws->G_action != EXIT_KEY || pws->G_3control & GC3_KEYS_DONT_SKIP) return false;
    return pws->G_lastkey == further_keys_that_lead_elsewhere[0] ||
           pws->G_lastkey == further_keys_that_lead_elsewhere[1];
}

bool ends_with(const std::string& text, const char* end)
{
    const size_t size = std::strlen(end);
    return text.size() >= size && text.compare(text.size() - size, size, end) == 0;
}

// The "*" key asks for the list. "/" in front of it also lists dormant and empty items, "/B" and "/C" boxes and cases.
void take_list_key(PWS* pws, u32 flags, bool& show_dormant)
{
    if (pws->G_lastkey != KEY_STAR || flags & LK_NO_LIST) return;
    std::string text = reinterpret_cast<char*>(pws->G_kout);
    if (!(pws->l_flag & ED_TOUCHED)) {
        const bool part = text[0] == '.' &&
                          (flags & LK_ALONE || pws->G_4control & (GC4_SERIAL_ONLY | GC4_LOT_ONLY | GC4_LOCATION_ONLY));
        text = part ? "." : "";
    }
    pws->G_1control &= ~GC1_ITEMS_BOX;
    const bool starred = ends_with(text, "*");
    if (starred) text.pop_back();
    if (ends_with(text, "/")) {
        text.pop_back();
        show_dormant = true;
    } else if (ends_with(text, "/B") || ends_with(text, "/C")) {
        pws->G_1control |= text.back() == 'B' ? GC1_ITEMS_BOX : GC1_ITEMS_CASE;
        text.resize(text.size() - 2);
    }
    cpn((text + "*").c_str(), pws->G_kout, 2049);
    if (starred) return;
    pws->G_lastkey = 0;
    pws->G_action = EXIT_ENTER;
}

// ---- Search by text

// A gift certificate's number counts as it is: the money on a similar one is somebody else's.
bool names_certificate(const ItemSearch& s)
{
    const Record item(s.parts() ? rcredf(s.dbcur, s.state().owner_item, gbl->invfile[s.dbcur]) : nullptr);
    return item && fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount;
}

class TextSearch
{
public:
    TextSearch(const ItemSearch& search, const uchar* text)
        : s_(search), filter_(category_filter(search.pws)), is_certificate_(names_certificate(search))
    {
        cpn(text, key_, 40);
        owner_ = search.parts() ? search.state().owner_item : 0;
    }

    DMA run()
    {
        const u16 db = s_.dbcur;
        MMD* const indexes[] = {s_.parts() ? gbl->invauxix1[db] : gbl->invix1[db],
                                s_.parts() ? gbl->invauxix2[db] : gbl->invix2[db],
                                s_.parts() ? gbl->invauxix3[db] : gbl->invix3[db]};
        uchar typed[42];
        cpn(key_, typed, 40);
        for (;;) {
            for (int i = 0; i < (is_certificate_ ? 1 : 3); ++i) {
                if (!indexes[i]) continue;
                const int hits = scan(indexes[i], i);
                if (!hits) {
                    if (s_.flags & LK_FIRST_INDEX) return 0;
                    continue;
                }
                if (hits == 1 && !several_places_) {
                    if (!widened_) gbl->G_rckav |= RES_FOUND;
                    return candidate_;
                }
                if (s_.pws->G_action == EXIT_ESC || s_.flags & LK_NO_LIST) return 0;
                return pick_item(s_, key_, false);
            }
            if (ends_in_star(key_) && !widened_ && is_described()) return pick_item(s_, key_);
            if (!is_certificate_ && next_key()) continue;
            if (!mismatch_ || IsScreenName(0, "PI")) return 0;
            message(refusal, "Item number doesn't match");
            mismatch_ = widened_ = several_places_ = false;  // the same text once more, for any item
            owner_ = s_.state().owner_item = 0;
            cpn(typed, key_, 40);
        }
    }

private:
    // Who types "claw" means the claw hammer.
    bool is_described() const
    {
        WILD wild{};
        wild.index = s_.parts() ? nullptr : gbl->invix4[s_.dbcur];
        if (!wild.index || s_.pws->G_action == EXIT_ESC || s_.flags & LK_NO_LIST) return false;
        cpn(key_, wild.key, 20);
        return idxwld(s_.dbcur, &wild) != 0;
    }

    // A shorter key each time: "ABC", "ABC*", "AB*" ... until nothing is left to shorten.
    bool next_key()
    {
        const int size = lenstr(key_);
        if (!size || key_[1] == '*') return false;
        if (!srhc(key_, '*')) {
            key_[size] = '*';
            key_[size + 1] = 0;
            return true;
        }
        if (size < 3) return false;
        key_[size - 2] = '*';
        key_[size - 1] = 0;
        widened_ = several_places_ = true;
        return true;
    }

    static bool same_links(MMD* record, u16 relation)
    {
        const u16 lines = rllin(record, relation);
        for (u16 line = 2; line <= lines; ++line)
            if (rlget(record, relation, line) != rlget(record, relation, 1)) return false;
        return true;
    }

    bool is_meant(MMD* item, int which) const
    {
        const int slot = which == 0 ? rec::inv::number : which == 1 ? rec::inv::category : rec::inv::codes;
        for (u16 line = 1; line <= fdlin(item, slot); ++line)
            if (has_all_letters(fdget(item, slot, line), 20, key_)) return true;
        return false;
    }

    // 0, 1, or 2 for several.
    int scan(MMD* index, int which)
    {
        int hits = 0;
        WILD wild{};
        wild.index = index;
        cpn(key_, wild.key, 20);
        uchar wanted[20] = {};
        keytext(key_, wanted, sizeof wanted);
        while (const DMA address = idxwld(s_.dbcur, &wild)) {
            const Record record(rcredf(s_.dbcur, address, s_.file()));
            if (!record) break;
            if (s_.parts()) {
                const DMA of = rlget(record, rec::aux::item, 0);
                if (owner_ && of && of != owner_) {
                    mismatch_ = true;
                    continue;
                }
            } else if (which == 1 && !filter_.empty() &&
                       !srhsn(filter_.c_str(), fdget(record, rec::inv::category, 1))) {
                continue;
            }
            if (!s_.parts() && !is_meant(record, which)) continue;
            candidate_ = address;
            const bool exact = cmpbn(fdget(record, rec::inv::number, 1), key_) == 0;
            if (exact && which == 0) return 1;
            if (is_certificate_) continue;
            const bool whole_key = std::memcmp(wild.entry, wanted, sizeof wanted) == 0;  // a scanned part number
            if (!exact && !whole_key && !s_.parts() &&
                (!same_links(record, rec::inv::stock_location) || !same_links(record, rec::inv::stock_lot)))
                several_places_ = true;
            if (++hits == 2) break;
        }
        return hits;
    }

    const ItemSearch& s_;
    std::string filter_;
    bool is_certificate_;
    uchar key_[44];
    DMA owner_, candidate_ = 0;
    bool widened_ = false, several_places_ = false, mismatch_ = false;
};

// Whoever sells a gift certificate knows only its number. Another clerk may have answered the same question first.
DMA add_certificate(const ItemSearch& s, const uchar* number)
{
    const std::string question = "?Gift certificate " + std::string(ctext(number).line()) + " is new - add it now";
    if (!wants_to_add(s.pws, s.flags, question.c_str()) || !has_right(rights::certificates, RIGHT_ADD)) return 0;
    if (const DMA known = TextSearch(s, number).run()) return known;
    const Record made(rcalc(s.dbcur, s.file()));
    if (!made) return 0;
    fdput(made, rec::aux::number, 1, number);
    rlput(made, rec::aux::item, 1, s.state().owner_item);
    return rcwrt(s.dbcur, made);
}

// One part of the text. What was typed becomes the number of the record found.
DMA look_up(const ItemSearch& s, uchar* text, int size)
{
    if (!(s.flags & LK_NO_LIST) && is_pattern(text) && s.pws->G_action == EXIT_ESC) return 0;
    DMA address = !(s.flags & LK_NO_LIST) && is_pattern(text) ? pick_item(s, text) : TextSearch(s, text).run();
    if (fetches_nothing(s.pws))
        address = 0;
    else if (!address && !is_pattern(text) && names_certificate(s))
        address = add_certificate(s, text);
    else if (!address &&
             wants_to_add(s.pws, s.flags,
                          s.parts() ? "?Aux item not found - add it now" : "?Item not found - add it now")) {
        const u16 mode = s.state().aux_mode;
        address = add_on_screen(s.pws, mode ? "INVENTORY AUX" : "INVENTORY", text);
        s.state().aux_mode = mode;
    }
    const Record record(rcredf(s.dbcur, address, s.file()));
    if (!record) {
        if (!is_silent(s.flags)) text[0] = 0;
        return 0;
    }
    cpn(fdget(record, rec::inv::number, 1), text, size);
    if (s.parts())
        s.state().owner_item = rlget(record, rec::aux::item, 0);
    else
        s.state().item_kind = fixget<u16>(record, rec::inv::flags);
    return address;
}

// ---- The parts behind the item

struct Entry {
    ItemSearch s;
    DMA item = 0;
    std::vector<DMA> found;  // parts in the order they were typed
    std::string text;
    bool bad = false;
};

constexpr size_t most_parts = 3;  // one for each kind

bool owner_fits(Entry& e)
{
    const DMA owner = e.s.state().owner_item;
    if (!owner || e.s.flags & LK_ALONE) return true;
    if (!e.item) {
        e.item = owner;
        e.text = number_of(e.s.dbcur, owner);
        return true;
    }
    if (e.item == owner) return true;
    std::string text = "Wrong serial record";
    const std::string number = number_of(e.s.dbcur, owner);
    if (!number.empty()) text += ". This serial number\nbelongs to item " + number.substr(0, 39);
    message(refusal, text.c_str());
    return false;
}

bool part_fits(const Entry& e, DMA part)
{
    const u32 flags = e.s.flags;
    if (!e.item) {
        if (!part || flags & (LK_ALONE | LK_NO_RULES)) return true;
        message(refusal, "Auxiliary record may not be used alone");
        return false;
    }
    if (!part) {
        if (!(e.s.state().item_kind & rec::inv::f_needs_part) || flags & LK_NO_RULES) return true;
        const std::string where = where_part_is_typed(number_of(e.s.dbcur, e.item));
        message(refusal, ("This item needs its serial number, lot or location.\rType it " + where).c_str());
        return false;
    }
    const Record record(rcredf(e.s.dbcur, part, gbl->invauxfile[e.s.dbcur]));
    const DMA of = rlget(record, rec::aux::item, 0);
    if (!(flags & LK_NO_RULES) && of && of != e.item)
        message(MSGF_OBJECTION, "Auxiliary record may not be used with this item");
    return !(gbl->G_rckav & RES_REFUSED);
}

void find_parts(Entry& e, std::string parts)
{
    get_static& state = e.s.state();
    state.aux_mode = 1;
    if (parts.empty() && e.item && !part_fits(e, 0)) {
        e.item = 0;
        e.bad = true;
    }
    while (!parts.empty() && e.found.size() < most_parts) {
        const size_t point = parts.find('.');
        uchar text[32];
        cpn(parts.substr(0, point).c_str(), text, 29);
        parts = point == std::string::npos ? "" : parts.substr(point + 1);
        if (!text[0]) continue;
        const DMA part = look_up(e.s, text, 29);
        if (!part && !is_silent(e.s.flags)) e.bad = true;
        if (part ? !owner_fits(e) : e.bad && names_certificate(e.s)) e.item = 0, e.bad = true;
        if (e.bad && !e.item) break;
        if (part && std::find(e.found.begin(), e.found.end(), part) == e.found.end()) {
            e.found.push_back(part);
            e.text += "." + std::string(reinterpret_cast<char*>(text));
        }
        if (!part_fits(e, part)) {
            e.item = 0;
            e.bad = true;
            break;
        }
    }
    state.aux_mode = 0;
}

// Where the item's number ends. Its own "." belong to it: "M8.5" is no part 5 of M8.
size_t end_of_item(u16 dbcur, const std::string& text)
{
    constexpr size_t longest = 20;
    for (size_t end = text.size(); end && end != std::string::npos; end = text.rfind('.', end - 1)) {
        uchar key[64] = {};
        keytext(text.substr(0, end).c_str(), key, longest);
        if (end <= longest && ixexac(dbcur, gbl->invix1[dbcur], key)) return end;
    }
    return text.find('.');
}

// What somebody else chose stays when the cursor only passes. Some fields show it without the "." in front.
bool stood_there(const PWS* pws)
{
    const uchar *typed = pws->G_kout, *before = pws->G_old_kout;
    if (typed[0] == '.' && before[0] != '.') ++typed;
    return rlget(nullptr, pws->G_prompt, pws->G_fldlin) && !cmpb(typed, before);
}

// Who types GIFT.25 and may not use certificates sells no GIFT without a number instead.
bool may_name_parts(const Entry& e)
{
    const WithBits quiet(e.s.pws->G_control, is_silent(e.s.flags) ? GC_QUIET : 0);
    return stood_there(e.s.pws) || may_use(rights::parts);
}

void split_and_find(Entry& e)
{
    PWS* pws = e.s.pws;
    uchar typed[200];
    ucl(rmvwhite(cpn(pws->G_kout, typed, 199)));
    std::string item = reinterpret_cast<char*>(typed), parts;
    if (item.find('.') != std::string::npos) {
        const size_t end = end_of_item(e.s.dbcur, item);
        if (end < item.size()) parts = item.substr(end + 1, 80);
        item.resize(end);
    }
    if (!parts.empty() && !may_name_parts(e)) {
        parts.clear();
        e.bad = !is_silent(e.s.flags);
        if (e.bad) return;
    }
    if (e.s.flags & LK_PART_ONLY) {
        if (parts.empty()) parts = item;
        item.clear();
    }
    get_static& state = e.s.state();
    state.aux_mode = 0;
    if (!item.empty()) {
        uchar text[82];
        cpn(item.c_str(), text, 80);
        e.item = look_up(e.s, text, 80);
        e.text = reinterpret_cast<char*>(text);
        if (!e.item && !is_silent(e.s.flags)) {
            e.bad = true;
            parts.clear();  // "2.5" without an item 2 names no part 5 to add
        }
    }
    if (pws->G_2control & GC2_ITEM_GIVEN && !e.item) e.item = state.aux_dir_item;
    state.aux_dir_item = state.owner_item = e.item;
    find_parts(e, parts);
    while (!e.text.empty() && e.text.back() == '*') e.text.pop_back();
}

std::string text_of(u16 dbcur, DMA item, const ItemParts& parts)
{
    std::string text = number_of(dbcur, item);
    for (const DMA part : {parts.serial, parts.lot, parts.location})
        if (part) text += "." + number_of(dbcur, part);
    return text;
}

void write_back(const Entry& e)
{
    if (!e.text.empty() && !(e.s.flags & LK_KEEP_TEXT))
        fdputf(nullptr, e.s.pws->G_prompt, e.s.pws->G_fldlin, e.text.c_str());
}

}  // namespace

DMA getinv(u32 flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* quantity)
{
    PWS* pws = krt_pws();
    if (!pws->gets) ini_G_get();
    Entry e{{pws, get_thread_dbcur(), flag}};
    gbl->G_rckav = 0;
    bool show_dormant = false;
    ItemParts parts{};
    if (!leads_elsewhere(pws)) {
        take_list_key(pws, flag, show_dormant);
        const WithBits dormant(pws->G_1control, show_dormant ? GC1_SHOW_DORMANT : 0);
        pws->gets->owner_item = 0;
        pws->gets->aux_dir_item = pws->G_2control & GC2_ITEM_GIVEN && item ? *item : 0;
        if (pws->G_kout[0]) {
            split_and_find(e);
            write_back(e);
            if (!e.item && !(flag & (LK_ALONE | LK_NO_RULES))) gbl->G_rckav |= RES_REFUSED;
        } else if (!(flag & LK_EMPTY_OK)) {
            gbl->G_rckav |= RES_REFUSED;
        }
        close_entry(pws, gbl->G_rckav & RES_REFUSED || e.bad);
        parts = by_kind(e.s.dbcur, e.found);
        const bool listed = gbl->G_rckav & RES_LISTED;
        const i64 wanted = quantity ? *quantity : 0;
        if ((wanted > 0 || parts.any()) && pick_stock_line(e.s, e.item, parts, wanted) && e.item) {
            e.text = text_of(e.s.dbcur, e.item, parts);
            cpn(e.text.c_str(), pws->G_kout, 2049);
            write_back(e);
        }
        if (!(flag & LK_NO_BOX)) show_item_box(e.s, e.item, parts);
        // An item from the list may still get its serial number or lot. A chosen stock line is complete.
        if (listed)
            pws->G_control |= GC_STAY;
        else
            gbl->G_rckav &= ~u64(RES_LISTED);
    }
    // A line that gets another item is priced anew: callers clear the mark before they ask.
    if (e.item && !is_silent(flag) && e.item != rlget(nullptr, pws->G_prompt, pws->G_fldlin))
        pws->G_control |= GC_CHANGED;
    if (item) *item = e.item;
    if (serial) *serial = parts.serial;
    if (lot) *lot = parts.lot;
    if (location) *location = parts.location;
    accept_as_enter(pws);
    return e.item;
}

void showinv(void)
{
    show_typed("", [](PWS* pws) {
        const WithBits everything(pws->G_1control, GC1_NO_ADD_QUESTION | GC1_SHOW_DORMANT);
        DMA item, serial, lot, location;
        getinv(LK_SILENT | (pws->G_arg[0] ? 0 : LK_DETAILS), &item, &serial, &lot, &location, nullptr);
    });
}

uchar* dspinventory(DMA item, DMA serial, DMA lot, DMA location, uchar* text)
{
    return cpn(text_of(krt_pws()->G_dbapl, item, {serial, lot, location}).c_str(), text, 39);
}
