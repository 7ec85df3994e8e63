/*
 * Carries changed user IDs from the list of users to where the old ones still stand: member lists,
 * settings, printers and search names. The constructor must run while the record holds the list on
 * file. follow_in_groups comes once the record holds the new list, and builds called_now_, the map
 * from old ID to new. follow_elsewhere and id_now merely read that map, so before that call no ID
 * counts as changed. A failure ends the round with false.
 */
#include "belongings.h"
#include <set>
#include "../../document/links.h"
#include "../../document/named.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/printers.h"
#include "rec/users.h"

using namespace document;

Belongings::Belongings(MMD* users)
    : users_(users), names_(texts_in(users, rec::users::name)), lists_(texts_in(users, rec::users::members))
{
}

// An ID that isn't in the map, an empty one and one that kept its name all give null. Callers test
// for null first, then for the empty text of an ID that is gone.
const std::string* Belongings::id_now(const std::string& before) const
{
    const auto known = called_now_.find(before);
    return known == called_now_.end() || before.empty() || known->second == before ? nullptr : &known->second;
}

// ---- Groups

static std::vector<std::string> names_in(std::string list)
{
    ucl(reinterpret_cast<uchar*>(list.data()));
    // Starts with one name, so callers may take front() even of an empty list. Blanks inside a
    // name stay: "A B, C /D" gives "A B", "C" and "D".
    std::vector<std::string> names(1);
    for (const char c : list)
        if (c == ',' || c == '/')
            names.emplace_back();
        else if (c != ' ' || !names.back().empty())
            names.back() += c;
    for (std::string& name : names) name.erase(name.find_last_not_of(' ') + 1);
    return names;
}

void Belongings::follow_in_groups(u16 passwords)
{
    if (!passwords) return;
    const u16 lines = rllin(nullptr, passwords);
    // Each old ID is first entered as gone; lines that still have a link then put in the name they
    // hold now. With A and B on file and A's line deleted, link 2 remains: A stays empty and B
    // maps to its present name.
    for (const std::string& name : names_) called_now_[name];
    for (u16 line = 1; line <= lines; ++line)
        if (const DMA stood = rlget(nullptr, passwords, line); stood && stood <= names_.size())
            called_now_[names_[stood - 1]] = text_in(users_, rec::users::name, line);
    // A second round, since a member list may name a user whose line comes further down.
    for (u16 line = 1; line <= lines; ++line)
        if (const DMA stood = rlget(nullptr, passwords, line); stood && stood <= lists_.size())
            follow_in(line, names_in(lists_[stood - 1]));
}

// Whoever has been typed there since is meant by the ID that he has now.
void Belongings::follow_in(u16 line, const std::vector<std::string>& before)
{
    std::string list;
    bool is_other = false;
    for (const std::string& name : names_in(text_in(users_, rec::users::members, line))) {
        // If B became C and a new B was typed into a group that had no B on file, that group keeps
        // B.
        const std::string* const other = std::ranges::find(before, name) != before.end() ? id_now(name) : nullptr;
        const std::string& now = other ? *other : name;
        is_other |= other != nullptr;
        if (!now.empty()) list += (list.empty() ? "" : ",") + now;
    }
    if (is_other) fdput(users_, rec::users::members, line, list.c_str());
}

// ---- Settings, printers, documents

bool Belongings::follow_in_settings() const
{
    return mend_only(gbl->G_kavlib, rec::one::company, [this](MMD* record) {
        bool is_changed = false;
        for (u16 line = fdlin(record, rec::company::settings); line; --line) {
            const std::string text = text_in(record, rec::company::settings, line);
            // With B now called C, "B/X=1" becomes "C/X=1". In "X=B/1" the "=" comes first, so the
            // line names no user and is left alone.
            const size_t behind = text.find_first_of("/=");
            if (behind == text.npos || text[behind] == '=') continue;
            const std::string* const now = id_now(names_in(text.substr(0, behind)).front());
            if (!now) continue;
            is_changed = true;
            if (now->empty())
                fddel(record, rec::company::settings, line);
            else
                fdputf(record, rec::company::settings, line, (*now + text.substr(behind)).c_str());
        }
        return is_changed;
    });
}

bool Belongings::follow_at_printers(u16 dbcur) const
{
    return mend_only(dbcur, rec::one::printers, [this](MMD* record) {
        using namespace rec::printers;
        bool is_changed = false;
        for (u16 line = fdlin(record, default_key); line; --line) {
            const std::string* const now = id_now(names_in(text_in(record, default_key, line)).front());
            if (!now) continue;
            is_changed = true;
            if (!now->empty()) fdput(record, default_key, line, now->c_str());
            // The three fields run side by side; a line taken out of one alone would pair the
            // others wrongly.
            for (const int field : {default_key, default_id, default_station})
                if (now->empty()) fddel(record, field, line);
        }
        return is_changed;
    });
}

// Customers and vendors are only found by such a word.
bool Belongings::follow_as_salesmen(u16 dbcur) const
{
    using namespace rec::name;
    // Addresses are gathered first, so that no walk through the index is under way while search
    // names change.
    std::set<DMA> found;
    for (const std::string& before : names_)
        if (id_now(before))
            for (Walk same(dbcur, gbl->nameix2[dbcur], ctext(before.c_str())); const DMA at : same) found.insert(at);
    for (const DMA at : found) {
        const Record shown(rcred(dbcur, at));
        const u16 roles = fixget<u16>(shown, flags);
        const std::vector<std::string> words = texts_in(shown, search_names);
        if (roles & (f_customer | f_vendor) && !(roles & f_employee)) continue;
        if (std::ranges::none_of(words, [this](const std::string& word) { return id_now(word); })) continue;
        Record name;
        if (!hold_other(dbcur, at, name)) return false;
        for (u16 line = fdlin(name, search_names); line; --line) {
            const std::string* const now = id_now(text_in(name, search_names, line));
            if (now && now->empty())
                fddel(name, search_names, line);
            else if (now)
                fdput(name, search_names, line, now->c_str());
        }
        if (!name) continue;
        if (!rcwrt(dbcur, name)) return false;
        keep_search_names(dbcur, name, 0);
    }
    return true;
}

bool Belongings::follow_elsewhere() const
{
    if (std::ranges::none_of(names_, [this](const std::string& name) { return id_now(name); })) return true;
    if (!follow_in_settings()) return false;
    for (u16 db = 1; db < db_slots; ++db)
        if (gbl->nameix2[db] && !(follow_at_printers(db) && follow_as_salesmen(db))) return false;
    return true;
}
