// Settings of a company, of the installation and of each user, as lines KEY=value.
#include "text.h"
#include "guards.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/one.h"
#include "sealed.h"

using rec::company::settings;

// Gives the number of the line that sets key, or 0 when none does. value_of reads by this number
// and fddel removes by it, so it holds until the lines of that record change. A zero byte behind a
// line ends the search; any other byte there is skipped as the line break.
static u16 line_of(MMD* record, const std::string& key)
{
    u16 found = 0;  // the last one counts
    const uchar* text = fdget(record, settings, 1);
    for (u16 line = 1;; ++line) {
        const std::string_view setting = ctext(text).line();
        // Nothing but blanks may stand before the sign. For key PORT, "PORT  =1" has its sign at 6
        // and counts; "PORTS=1" has an S at 4 and does not. A line shorter than the key gives
        // npos.
        const size_t sign = setting.find_first_not_of(' ', key.size());
        if (sign != setting.npos && setting[sign] == '=' && !cmpbcn(key.c_str(), text, int(key.size()))) found = line;
        text += setting.size();
        if (!*text++) return found;
    }
}

// The line must hold a '='; the callers have made sure of that. Blanks before the value go if one
// stands before the sign as well: "KEY =  x" gives "x", "KEY=  x" keeps both.
static std::string value_of(MMD* record, u16 line)
{
    std::string_view text = ctext(fdget(record, settings, line)).line();
    const size_t sign = text.find('=');
    std::string value(text.substr(sign + 1));
    if (sign && text[sign - 1] == ' ') value.erase(0, value.find_first_not_of(' '));  // "KEY = value"
    std::replace(value.begin(), value.end(), char(254), char(255));
    return value;
}

// Passwords stand beside the settings file, sealed for the account that runs the system.
static std::string secrets_file()
{
    char path[600] = "", name[600] = "";
    if (const char* own = getenv("KAV_SETTINGS"))
        pf_name(own, name, sizeof name);
    else
        pf_program_folder(path, sizeof path);
    std::string folder = *name ? std::string(name) : std::string(path) + "\\";
    // Cuts off the file name behind the last separator. The program folder was given a separator
    // above, or its last part would be cut off too.
    folder.resize(folder.find_last_of("\\/") + 1);
    return folder + "secrets.ini";
}

static bool is_secret(const std::string& key)
{
    return key.size() >= 8 && cmpbn(key.c_str() + key.size() - 8, "PASSWORD") == 0;
}

// Secrets are filed under this text, so those of a company are found again as long as its line in
// G_pathnamesMMD reads the same.
static std::string section_of(ushort dbcur)
{
    if (dbcur == gbl->G_kavlib) return "installation";
    return std::string(ctext(gbl->G_pathnamesMMD ? fdget(gbl->G_pathnamesMMD, 1, dbcur) : nullptr).line());
}

// Tells sealed values from plain ones. With another mark here, kept_secret would take the values
// filed so far for plain passwords and seal them once more.
constexpr const char* sealed_mark = "sealed:";

static bool keep_secret(const std::string& section, const std::string& key, const std::string& value)
{
    char sealed[1000];
    if (!pf_seal(value.c_str(), sealed, sizeof sealed)) return false;
    // An empty value goes without the mark, so kept_secret returns it as it is and has nothing to
    // unseal.
    const std::string kept = value.empty() ? "" : sealed_mark + std::string(sealed);
    return WritePrivateProfileStringA(section.c_str(), key.c_str(), kept.c_str(), secrets_file().c_str());
}

static std::string kept_secret(const std::string& section, const std::string& key)
{
    char value[1000] = "", plain[400] = "";
    GetPrivateProfileStringA(section.c_str(), key.c_str(), "", value, sizeof value, secrets_file().c_str());
    if (!std::string_view(value).starts_with(sealed_mark)) {  // from before they were sealed
        if (*value) keep_secret(section, key, value);
        return value;
    }
    if (!pf_unseal(value + strlen(sealed_mark), plain, sizeof plain))
        message(MSGF_NOTE | MSGF_LOG,
                ("The setting " + key + " was kept on another computer.\rType it again in the company's settings.")
                    .c_str());
    const std::string found = plain;
    explicit_bzero(plain, sizeof plain);
    return found;
}

void krt_own_secret(TEXT section, TEXT key, BUF to, u32 size)
{
    std::string found = kept_secret(static_cast<const char*>(section), static_cast<const char*>(key));
    cpc(found.c_str(), static_cast<uchar*>(to), int(size) - 1);
    explicit_bzero(found.data(), found.size());
}

// A password found in a record is moved out of it.
static std::string secret(ushort dbcur, MMD* record, const std::string& key)
{
    const std::string section = section_of(dbcur);
    u16 line = record ? line_of(record, key) : u16(0);
    if (!line) return kept_secret(section, key);

    std::string found = value_of(record, line);
    // Filed first, deleted after: if filing fails, the password stays in the record and is still
    // returned.
    if (!keep_secret(section, key, found)) return found;
    if (MMD* stored = rconel(dbcur, rec::one::company)) {
        // Searched again, because the stored record may have other lines than the one handed in.
        if (u16 place = line_of(stored, key)) fddel(stored, settings, place);
        rcwrtd(dbcur, stored);
    }
    return found;
}

// Settings that were typed are never filed with their passwords, which no program may ask for in a long time.
int take_out_passwords(MMD* record)
{
    const std::string section = section_of(record->MMD_dbID);
    for (u16 line = 1; line <= fdlin(record, settings);) {
        std::string key(ctext(fdget(record, settings, line)).line());
        const size_t sign = key.find('=');
        key.resize(sign == key.npos ? 0 : key.find_last_not_of(' ', sign - 1) + 1);
        if (!is_secret(key)) {
            ++line;
            continue;
        }
        // On failure this line and those after it are still in the record, while passwords before
        // it are already out.
        if (!keep_secret(section, key, value_of(record, line))) return 0;
        // The next line moves up to this number, so the count stays.
        fddel(record, settings, line);
    }
    return 1;
}

// ---- Partners

static std::string key_of_partner(std::string_view server, std::string_view user)
{
    // Both parts are joined in capitals, with '_' for other characters, so that no '=' gets into a
    // key of the ini file: "ab.c" and "d=e" give "partner AB.CD_E PASSWORD".
    std::string key = "partner ";
    for (const std::string_view part : {server, user})
        for (const char c : part)
            key += std::isalnum(uchar(c)) || c == '.' || c == '-' ? char(std::toupper(uchar(c))) : '_';
    return key + " PASSWORD";
}

static bool is_address(const std::string& line)
{
    return !cmpbcn(line.c_str(), "FTP", 3) || !cmpbcn(line.c_str(), "SFTP", 4);
}

bool take_out_partner_passwords(MMD* name)
{
    using rec::name::email;
    for (u16 line = 1; line <= fdlin(name, email); ++line) {
        std::string text(ctext(fdget(name, email, line)).line());
        const size_t user = text.find(','), password = user == text.npos ? user : text.find(',', user + 1);
        // A star means that the password was moved before. Taking it again would write the star
        // over the one that is kept.
        if (!is_address(text) || password == text.npos || text.substr(password) == ",*") continue;
        const size_t server = std::min(text.find_first_not_of(":/\\", text.find_first_of(":/\\")), user);
        const std::string key =
            key_of_partner(text.substr(server, user - server), text.substr(user + 1, password - user - 1));
        if (!keep_secret(section_of(name->MMD_dbID), key, text.substr(password + 1))) return false;
        fdputf(name, email, line, (text.substr(0, password) + ",*").c_str());
        explicit_bzero(text.data(), text.size());
    }
    return true;
}

// False when nothing sealed is kept or it can't be unsealed; unlike kept_secret it takes no plain
// text and shows no message. Capitals aside, the server must be spelt as it was in the address.
bool partner_password(u16 dbcur, TEXT server, TEXT user, BUF to, u32 size)
{
    const std::string key = key_of_partner(static_cast<const char*>(server), static_cast<const char*>(user));
    char kept[1000] = "";
    GetPrivateProfileStringA(section_of(dbcur).c_str(), key.c_str(), "", kept, sizeof kept, secrets_file().c_str());
    return std::string_view(kept).starts_with(sealed_mark) && pf_unseal(kept + strlen(sealed_mark), to, size);
}

static std::string look_up(ushort dbcur, MMD* record, const std::string& key)
{
    if (is_secret(key)) return secret(dbcur, record, key);
    u16 line = record ? line_of(record, key) : u16(0);
    return line ? value_of(record, line) : std::string();
}

// Looks in the record's company, then in the installation. Without a record the user's own line
// comes first, "USER/KEY" in the installation's settings, then the company of this thread. An
// empty value counts as not set, so "KEY=" passes the question on.
uchar* get_pref(MMD* record, int, ctext key, uchar* buffer, int max)
{
    std::string name(key.line()), value;
    Record installation(rcone(gbl->G_kavlib, rec::one::company));
    if (record) {
        value = look_up(record->MMD_dbID, record, name);
    } else {
        std::string own = std::string(ctext(gbl->G_userID).line()) + "/" + name;
        value = look_up(gbl->G_kavlib, installation, own);
        if (value.empty()) {
            ushort dbcur = get_thread_dbcur();
            value = look_up(dbcur, Record(rcone(dbcur, rec::one::company)), name);
        }
    }
    if (value.empty()) value = look_up(gbl->G_kavlib, installation, name);
    uchar* const told = cpc(value.c_str(), buffer ? buffer : krt_result_text(), max);
    if (is_secret(name)) explicit_bzero(value.data(), value.size());
    return told;
}
