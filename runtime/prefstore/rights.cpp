// Who may do what. Users hold their own grants and those of their groups.
#include "text.h"
#include "guards.h"
#include "rights.h"
#include "rec/one.h"
#include "rec/users.h"

static constexpr u32 system_area = 0x10000000;
static constexpr u32 full_rights = 0x8000;
static constexpr u32 limited = 0x100;  // a limit is no right: nobody gets it by having all others

static bool is_member(MMD* users, u16 group, std::string name)
{
    std::string members(ctext(fdget(users, rec::users::members, group)).line());
    std::replace(members.begin(), members.end(), '/', ',');
    ucl(reinterpret_cast<uchar*>(members.data()));
    ucl(reinterpret_cast<uchar*>(name.data()));
    return CheckFlagString(members.c_str(), name.c_str());
}

// The user's line and those of his groups, groups within groups included, each once.
static std::vector<u16> lines_of(MMD* users, ctext user)
{
    std::vector<u16> lines;
    u16 own = fdfnd(users, rec::users::name, user);
    if (own) lines.push_back(own);
    for (size_t i = 0; i < lines.size(); ++i) {
        std::string name(ctext(fdget(users, rec::users::name, lines[i])).line());
        for (u16 group = 1; group <= fdlin(users, rec::users::name); ++group)
            if (*fdget(users, rec::users::kind, group) == 'G' && is_member(users, group, name) &&
                std::find(lines.begin(), lines.end(), group) == lines.end())
                lines.push_back(group);
    }
    return lines;
}

static bool is_granted(std::string_view grants, u32 areas, int function, u32 bits)
{
    while (!grants.empty()) {
        size_t end = std::min(grants.find(char(254)), grants.size());
        std::string grant(grants.substr(0, end));
        grants.remove_prefix(std::min(end + 1, grants.size()));

        char* rest;
        u32 area = u32(strtoul(grant.c_str(), &rest, 0));
        if (*rest++ != ',') continue;
        bool every = *rest == '*';
        int granted = every ? (++rest, 0) : int(strtol(rest, &rest, 0));
        if (*rest++ != ',') continue;
        u32 held = u32(strtoul(rest, nullptr, 0));
        if ((area & areas) && (every || granted == function) && (held & bits)) return true;
    }
    return false;
}

// An installation without users is open to everybody. One that has them stays closed while they can't be read.
static Record read_users(bool& open)
{
    static std::atomic<bool> known;
    Record users(rcone(gbl->G_kavlib, rec::one::users));
    if (users) known = true;
    open = !users && !known;
    return users;
}

static bool may(u32 areas, int function, u32 bits)
{
    bool open;
    const Record users = read_users(open);
    if (!users) return open && bits & ~limited;
    for (u16 line : lines_of(users, gbl->G_userID)) {
        std::string_view grants = ctext(fdget(users, rec::users::grants, line)).line();
        if (is_granted(grants, areas, function, bits)) return true;
        if ((bits & ~limited) && is_granted(grants, system_area, 0, full_rights)) return true;
    }
    return false;
}

int has_administrator(MMD* users)
{
    for (u16 user = 1; user <= fdlin(users, rec::users::name); ++user) {
        const ctext name = fdget(users, rec::users::name, user);
        if (name.line().empty() || *fdget(users, rec::users::kind, user) == 'G') continue;
        for (u16 line : lines_of(users, name))
            if (is_granted(ctext(fdget(users, rec::users::grants, line)).line(), system_area, 0, full_rights)) return 1;
    }
    return 0;
}

int priv_ok(u32 areas, int function, int bits)
{
    if (may(areas, function, u32(bits))) return 1;
    if (!(krt_pws()->G_control & GC_QUIET)) message(MSGF_TIMED, why_refused());
    return 0;
}

int user_password_ok(ctext user, ctext password)
{
    bool open;
    const Record users = read_users(open);
    if (!users) return open;
    u16 line = *user ? fdfnd(users, rec::users::name, user) : u16(0);  // a line without a name is nobody's
    if (line && *fdget(users, rec::users::kind, line) != 'G') {
        std::string kept(ctext(fdget(users, rec::users::password, line)).line());
        std::string typed(password.line());
        if (kept.empty() ? typed.empty() : pf_password_ok(typed.c_str(), kept.c_str())) return 1;
    }
    pause_ms(1000);  // guessing takes time, and a wrong name takes as long as a wrong password
    return 0;
}
