// Lists of codes parted by commas. Only a whole member counts: "PD" is neither "P" nor "D".
#include "letters.h"
#include "rec/one.h"
#include "rec/users.h"

// Tests, adds and removes codes in lists, and turns user groups into their members. any_member
// walks a list for all of them: it trims each member, skips empty ones and stops once the callback
// accepts; callbacks that want every member return false. The flag functions compare through
// has_member, where capitals matter. ResolveUserGroup collects names through add_members, which
// calls itself for groups within groups.
static std::string_view trim(std::string_view text)
{
    while (!text.empty() && is_blank(uchar(text.front()))) text.remove_prefix(1);
    while (!text.empty() && is_blank(uchar(text.back()))) text.remove_suffix(1);
    return text;
}

// Hands over each member until one is accepted.
template <class Accept>
static bool any_member(std::string_view list, const char* separators, Accept accept)
{
    for (;;) {
        size_t end = list.find_first_of(separators);
        std::string_view member = trim(list.substr(0, end));
        if (!member.empty() && accept(member)) return true;
        if (end == list.npos) return false;
        list.remove_prefix(end + 1);
    }
}

static bool has_member(std::string_view list, std::string_view code)
{
    return any_member(list, ",", [&](std::string_view member) { return member == code; });
}

// One shared code is enough: list "A,B" with codes "C, B" gives 1.
int CheckFlagString(ctext list, ctext codes)
{
    std::string_view members = list.line();
    return any_member(codes.line(), ",", [&](std::string_view code) { return has_member(members, code); });
}

// max leaves out the closing null: "A,B" and "CD" need 3 + 1 + 2 = 6. An empty code, one already
// there or one without room gives 0 and leaves the list as it was.
int SetFlagString(uchar* list, int max, ctext code)
{
    std::string_view members = ctext(list).line(), added = trim(code.line());
    size_t comma = members.empty() ? 0 : 1;
    if (added.empty() || has_member(members, added) || members.size() + comma + added.size() > size_t(max)) return 0;
    if (comma) list[members.size()] = ',';
    put(added, list + members.size() + comma, max);
    return 1;
}

// The new list is built aside because the members are views into the old one. It can't be longer,
// so it fits. "A, B,,C" without "B" becomes "A,C"; if nothing is removed, blanks stay too.
int ClearFlagString(uchar* list, ctext codes)
{
    std::string kept;
    bool changed = false;
    std::string_view unwanted = codes.line();
    any_member(ctext(list).line(), ",", [&](std::string_view member) {
        if (has_member(unwanted, member)) {
            changed = true;
        } else {
            if (!kept.empty()) kept += ',';
            kept += member;
        }
        return false;
    });
    if (changed) put(kept, list, int(kept.size()));
    return changed;
}

// A group that stands within itself, directly or by way of others, is resolved once.
static void add_members(MMD* users, std::string_view list, std::vector<std::string>& seen, std::string& result)
{
    any_member(list, ",/", [&](std::string_view name) {
        // Names are compared in capitals but listed as typed.
        std::string key(name);
        ucl(reinterpret_cast<uchar*>(key.data()));
        if (std::find(seen.begin(), seen.end(), key) != seen.end()) return false;
        // Noted before the group is opened, so a group that leads back to itself finds its own
        // name and stops.
        seen.push_back(key);
        u16 line = users ? fdfnd(users, rec::users::name, key.c_str()) : u16(0);
        if (line && *fdget(users, rec::users::kind, line) == 'G') {
            std::string members(ctext(fdget(users, rec::users::members, line)).line());
            add_members(users, members, seen, result);
        } else {
            if (!result.empty()) result += ',';
            result += name;
        }
        return false;
    });
}

uchar* ResolveUserGroup(uchar* list, int max)
{
    Record users(rcone(KRT_get_global()->G_kavlib, rec::one::users));
    std::vector<std::string> seen;
    std::string result;
    add_members(users, ctext(list).line(), seen, result);
    return put(result, list, max);
}
