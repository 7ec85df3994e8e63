// Finding a name by ID, search name or postal code, directly or from a list.
#include "names.h"

namespace
{

// What one index yields for a key. Scanning ends at the second match, so count is 0, 1 or 2, and
// last is a clear answer when count is 1.
struct Hits {
    int count = 0;
    DMA last = 0;
};

// Holds the record itself against the key, since an index entry may carry fewer letters than were
// typed. which follows the order in match_name: 0 is the ID, 1 the search name, and a postal code
// is accepted as the index gives it.
bool is_meant(MMD* name, int which, const uchar* key)
{
    if (which > 1) return true;
    if (!which) return has_all_letters(fdget(name, rec::name::id, 1), 20, key);
    if (has_all_letters(fdget(name, rec::name::full_name, 1), 10, key)) return true;  // search names are mostly cut
    const u16 lines = fdlin(name, rec::name::search_names);
    for (u16 line = 1; line <= lines; ++line)
        if (has_all_letters(fdget(name, rec::name::search_names, line), 10, key)) return true;
    // A record without search name lines has nothing to compare, so the index is believed.
    return !lines;
}

// A number typed by the user is an ID: names found by it through their search name do not count as found.
Hits match_in(const NameSearch& search, MMD* index, int which, const uchar* key, DMA& candidate)
{
    Hits hits;
    Scan scan(search.dbcur, index, key);
    while (const DMA address = scan.next()) {
        const Record name(rcredf(search.dbcur, address, gbl->namefile[search.dbcur]));
        if (!name) break;
        if (!is_meant(name, which, key)) continue;
        // IDs are exempt from the role test. "mill" typed for a customer therefore still finds the
        // vendor MILL, and get_role can say what is wrong with it.
        if (which > 0 && search.kind && search.pws->gets->name_pass && !rlget(name, search.kind, 1)) continue;
        // Set before the number test, so the caller keeps an address even when hits ends up empty.
        candidate = address;
        const bool other_number =
            which == 1 && key[0] >= '0' && key[0] <= '9' && cmpbn(fdget(name, rec::name::id, 1), key) != 0;
        if (other_number) {
            // If "200" leads to ID 100 by way of its search name 200HUNDRED, the count starts
            // again from nothing and the name remains a candidate.
            hits = {};
            continue;
        }
        hits.last = address;
        if (++hits.count > 1) break;
    }
    return hits;
}

// Whole names, and names from each of their other words on.
constexpr u16 name_indexes[] = {4, 5};

// An index holds the first letters alone.
bool says(u16 dbcur, DMA address, const std::string& typed)
{
    const Record name(rcredf(dbcur, address, gbl->namefile[dbcur]));
    for (u16 line = 1; name && line <= fdlin(name, rec::name::full_name); ++line) {
        uchar letters[200] = {};
        // keytext brings the name into the form of the key. The zeroed buffer is one byte longer
        // than the limit, so strstr finds an end.
        keytext(fdget(name, rec::name::full_name, line), letters, 199);
        // Looks anywhere in the name, because the second index also leads to it from its later
        // words.
        if (std::strstr(reinterpret_cast<char*>(letters), typed.c_str())) return true;
    }
    return false;
}

// Many know a firm by its first word, while search names mostly begin with the last. A name typed in full is that one,
// also when others go on behind it. Whoever is found already counts no more.
int match_words(const NameSearch& search, const uchar* key, DMA& found)
{
    const std::string text(reinterpret_cast<const char*>(key));
    // Without a star find gives npos and typed equals text; the loop below uses that to tell a
    // whole name from a beginning.
    const std::string typed = text.substr(0, text.find('*'));
    int count = 0;
    for (const u16 number : name_indexes) {
        // A key without a star is compared with whole names alone. That is how "Harbor Light Inn"
        // gives 1001 and does not also count 1003, Harbor Light Inn Annex.
        if (number != name_indexes[0] && text == typed) break;
        const Record index(ixopen(search.dbcur, rec::name::file, number));
        Scan scan(search.dbcur, index, key);
        // Two different names already mean a list, so reading stops there.
        while (const DMA address = count < 2 ? scan.next() : 0)
            if (address != found && says(search.dbcur, address, typed)) {
                found = address;
                ++count;
            }
    }
    return count;
}

// A text that was shortened until something fits must still have a few letters to say the same.
bool asks_words(const uchar* key, bool shortened) { return !shortened || lenstr(key) > 4; }

DMA open_list(const NameSearch& search, const uchar* key, bool shortened)
{
    // The key replaces the text of the field, so the list starts from what finally fitted and not
    // from the longer text typed.
    cpn(key, search.pws->G_kout, 2049);
    return pick_name(search, search.pws->G_kout, shortened);
}

}  // namespace

// Tries the key on IDs, search names and postal codes, then on the words of full names, and widens
// it for another round if nothing fits. RES_FOUND is set just for a single match with the text
// unshortened. An address returned without that bit is a guess, which getnam refuses unless its
// flags allow it. A result of 0 means nobody, or a list left without a choice.
DMA match_name(const NameSearch& search, const uchar* text)
{
    MMD* const indexes[] = {gbl->nameix1[search.dbcur], gbl->nameix2[search.dbcur], gbl->nameix3[search.dbcur]};
    uchar key[202];
    cpn(text, key, 199);
    const bool may_list = search.pws->G_action != EXIT_ESC && !(search.flags & LK_NO_LIST);
    DMA candidate = 0;
    for (bool shortened = false;;) {
        for (int i = 0; i < 3; ++i) {
            if (!indexes[i]) continue;
            const Hits hits = match_in(search, indexes[i], i, key, candidate);
            // One match for a shortened key is not proof: "johnsonbrook" fits Johnson Brothers
            // after letters are cut, so the user has to choose from a list of one.
            if (hits.count == 1 && !shortened) {
                gbl->G_rckav |= RES_FOUND;
                return hits.last;
            }
            if (hits.count > 0) {
                if (may_list) return open_list(search, key, shortened);
                if (shortened) return 0;  // somebody else's name
                // Several IDs settle nothing when no list may open, so for i = 0 the loop goes on
                // to search names.
                if (i > 0) return candidate;
            } else if ((search.flags & LK_FIRST_INDEX || candidate) && i > 0) {
                // LK_FIRST_INDEX ends the search here, with or without a candidate. A candidate
                // can be one that match_in discounted for its number, and it goes back without
                // RES_FOUND.
                return candidate;
            }
        }
        DMA named = 0;
        if (const int count = may_list && asks_words(key, shortened) ? match_words(search, key, named) : 0) {
            // "39" occurs in one name, Pier 39 Light-house Tours, but it opens the list and is not
            // taken outright.
            const bool sure = count == 1 && !shortened && !std::isdigit(key[0]);  // a number may be a mistyped ID
            if (!sure) return open_list(search, key, shortened);
            gbl->G_rckav |= RES_FOUND;
            return named;
        }
        const int size = lenstr(key);
        // Without a list to choose from nobody is guessed: a sale to CASH is none to Mr. Cashman.
        if (size == 0 || key[1] == '*' || search.flags & LK_NO_LIST) return candidate;
        // Two letters and a star are the shortest key worth a list: "SM*" has size 3 and its star
        // at key[2].
        if (srhc(key, '*') && size <= 3) {
            return key[2] == '*' && may_list ? open_list(search, key, shortened) : candidate;
        }
        if (!widen(key, shortened)) return candidate;
    }
}

namespace
{

constexpr char star_mark[] = "{{s=24,v5,c=red}}*{{s=,v-5,c=}}";

struct RoleBits {
    u16 has, inactive;
};

// The fourth kind has no flag bits. With has at 0, role_fits lets its names through and consider
// decides from the record.
RoleBits role_bits(u16 kind)
{
    using namespace rec::name;
    switch (kind) {
        case NAME_CUSTOMER:
            return {f_customer, f_inactive_customer};
        case NAME_VENDOR:
            return {f_vendor, f_inactive_vendor};
        case NAME_EMPLOYEE:
            return {f_employee, f_inactive_employee};
        default:
            return {0, 0};
    }
}

// With the asked kind first, the list is filled in two passes: the names that have the role, then the others.
enum class Pass { all, with_role, without_role };

bool is_inactive(const NameSearch& search, MMD* name)
{
    if (search.inactive_too) return false;
    const u16 flags = fixget<u16>(name, rec::name::flags);
    // With a kind asked, its own bit counts: a firm inactive as a vendor is still offered as a
    // customer. Without one the general bit applies.
    const u16 bit = search.kind ? role_bits(search.kind).inactive : u16(rec::name::f_inactive);
    return flags & bit || cmpbn(fdget(name, rec::name::user + 3, 1), "INACTIVE") == 0;
}

bool is_hidden_employee(MMD* name)
{
    const DMA employee = rlget(name, rec::name::employee, 1);
    return employee && gbl->G_1control & GBL1_PAYROLL_RESTRICTED && !payroll_clerk_allowed(employee);
}

// Fills the list from several indexes, passes and widened keys. Rows from earlier calls stay, so
// fill can be repeated and skips addresses already listed.
class NameList
{
public:
    NameList(const NameSearch& search, LookupList& list) : search_(search), list_(list) {}

    // False when the user needs no more rows.
    bool fill(MMD* index, bool first_index, bool only_index, const uchar* key, Pass pass)
    {
        Scan scan(search_.dbcur, index, key);
        while (const DMA address = scan.next()) {
            // An interrupted scan returns true and keeps its rows; false is reserved for the user
            // being done, on which pick_name returns at once.
            if (ctrlc()) return true;
            if (list_.user_is_done()) return false;
            // When one index is walked from end to end, a name with several search lines is taken
            // at the first of them.
            if (only_index && index_sub(index, scan.entry()) > 1) continue;
            if (first_index && kind_ && !role_fits(index, scan.entry(), pass)) continue;
            if (list_.lists(address)) continue;
            const Record name(rcredf(search_.dbcur, address, gbl->namefile[search_.dbcur]));
            if (name) consider(address, name, pass);
        }
        return true;
    }

private:
    // The flag word in the index spares reading records that can't be listed.
    bool role_fits(MMD* index, const uchar* entry, Pass pass) const
    {
        const RoleBits bits = role_bits(kind_);
        if (!bits.has || index != gbl->nameix2[search_.dbcur]) return true;
        u16 flags;
        // The flag word lies at byte 12 of entries in nameix2, hence the index test above. memcpy
        // reads it whatever its alignment.
        std::memcpy(&flags, entry + 12, 2);
        if (search_.kind && !search_.inactive_too && flags & bits.inactive) return false;
        return pass == Pass::all || (pass == Pass::with_role) == ((flags & bits.has) != 0);
    }

    void consider(DMA address, MMD* name, Pass pass)
    {
        if (is_inactive(search_, name)) return;
        bool marked = false;
        if (kind_) {
            const bool of_fourth_kind = cmpb(fdget(name, rec::name::user + 1, 1), "Y") == 0;
            const bool linked = rlget(name, kind_, 1) != 0;
            if (kind_ != NAME_FOURTH || of_fourth_kind) {
                // The relation in the record has the last word on the pass, also for indexes whose
                // entries carry no flags.
                if (pass != Pass::all && (pass == Pass::with_role) != linked) return;
                marked = linked;
            } else {
                marked = true;
            }
            if (marked && search_.kind && is_hidden_employee(name)) return;
        }
        if (search_.flags & LK_NO_CUSTOMERS && rlget(name, rec::name::customer, 1)) return;
        uchar street[100], full_name[100];
        cpn(fdget(name, rec::name::full_name, 1), full_name, 99);
        cpn(fdget(name, rec::name::address, 1), street, 99);
        list_.add(address, {fdget(name, rec::name::id, 1), marked ? star_mark : "", full_name, street,
                            fdget(name, rec::name::city, 1), fdget(name, rec::name::state, 1),
                            fdget(name, rec::name::postal_code, 1)});
    }

    // search_ must stay declared ahead of kind_, whose initializer reads it; members are
    // initialized in order of declaration.
    const NameSearch& search_;
    const u16 kind_ = search_.kind ? search_.kind : search_.listed_first;
    LookupList& list_;
};

}  // namespace

// Lists the names that begin with the text and returns the one chosen. Each round runs the passes
// over the indexes; if the list is still empty, the key is widened and the round repeated. A
// caller that has already cut the text passes shortened, so that very short keys are not looked up
// as words.
DMA pick_name(const NameSearch& search, const uchar* text, bool shortened)
{
    PWS* pws = search.pws;
    uchar key[42];
    cpn(text, key, 39);
    // The limits leave room for the star: 39 characters from the text, 40 with it, in a buffer of
    // 42.
    if (!ends_in_star(key)) cpcat(40, key, "*", nullptr);
    LookupList list(pws, {{"ID No.", COL_ID, 100},
                          {"", COL_TEXT, 24},
                          {"Name", COL_TEXT, 250},
                          {"Address", COL_TEXT, 150},
                          {"City", COL_TEXT, 100},
                          {"St", COL_TEXT, 42},
                          {"Zip", COL_TEXT, 65}});
    NameList names(search, list);
    // Search names come first here, unlike in match_name, because fill filters by role and flags
    // on the first index.
    MMD* const indexes[] = {gbl->nameix2[search.dbcur], gbl->nameix1[search.dbcur], gbl->nameix3[search.dbcur]};
    const bool two_passes = (search.kind || search.listed_first) && pws->gets->name_pass;
    const bool asked_kind_only = search.kind && lookup_settings().asked_kind_only;
    const WithBits keep_selection(pws->G_4control, GC4_NO_SELECT, false);
    for (;;) {
        const bool everything = key[0] == '*';
        for (const Pass pass : {Pass::with_role, Pass::without_role}) {
            if (pass == Pass::without_role && (!two_passes || asked_kind_only)) break;
            // A lone star fits all entries, so one index is enough.
            for (int i = 0; i < (everything ? 1 : 3); ++i)
                if (indexes[i] && !names.fill(indexes[i], i == 0, everything, key, two_passes ? pass : Pass::all))
                    return list.choice();
            for (const u16 number : name_indexes) {
                if (everything || !asks_words(key, shortened)) break;
                const Record index(ixopen(search.dbcur, rec::name::file, number));
                if (index && !names.fill(index, false, false, key, two_passes ? pass : Pass::all)) return list.choice();
            }
        }
        // Widening stops at two letters and a star; a shorter key would bring up names that have
        // little to do with the text.
        if (!list.empty() || lenstr(key) <= 3 || everything || key[1] == '*' || !widen(key, shortened)) break;
    }
    if (list.empty() && may_ask_to_add(pws, search.flags)) return 0;  // the question says enough
    return list.choice();
}
