#include "partners.h"
#include <cmath>
#include "../../document/kept.h"
#include "../../trade/party_heads.h"
#include "rec/company.h"
#include "rec/item_so.h"
#include "rec/name.h"
#include "rec/one.h"
#include "sealed.h"
#include "walk.h"

namespace partners
{

bool has_role(const char* letters) { return srhsn(gbl->G_station_id, letters) != 0; }

std::string setting(const char* key)
{
    uchar value[260];
    return reinterpret_cast<char*>(get_pref(nullptr, -1, key, value, sizeof value - 1));
}

Address address_of(MMD* name)
{
    Address address;
    for (u16 line = 1; line <= fdlin(name, rec::name::email); ++line) {
        std::string_view text = ctext(fdget(name, rec::name::email, line)).line();
        // "ftps://" and "sftp://" say how; for the plain form the server does.
        std::string scheme;
        for (const char* const known : {"ftps", "sftp", "ftp"})
            if (scheme.empty() && text.size() >= strlen(known) &&
                !cmpbcn(std::string(text).c_str(), known, int(strlen(known))))
                scheme = known;
        if (scheme.empty()) continue;
        text.remove_prefix(scheme.size());
        if (text.starts_with(':')) text.remove_prefix(1);
        while (text.starts_with('/') || text.starts_with('\\')) text.remove_prefix(1);
        std::string* const places[] = {&address.server, &address.user, &address.password};
        for (std::string* const place : places) {
            const size_t end = std::min(text.find(','), text.size());
            *place = std::string(text.substr(0, end)).substr(0, place == &address.password ? 999 : 99);
            text.remove_prefix(std::min(end + 1, text.size()));
        }
        while (address.server.ends_with('/') || address.server.ends_with('\\')) address.server.pop_back();
        if (address.password == "*") {  // it was sealed when the name was filed
            char password[400] = "";
            address.is_unknown_here = !partner_password(name->MMD_dbID, address.server.c_str(), address.user.c_str(),
                                                        password, sizeof password);
            address.password = password;
            explicit_bzero(password, sizeof password);
        }
        if (!address.server.empty() && scheme != "ftp") address.server.insert(0, scheme + "://");
        break;
    }
    return address;
}

bool is_ftp_line(const std::string& line)
{
    const size_t start = line.find_first_not_of(' ');
    if (start == line.npos) return false;
    const std::string text = line.substr(start);
    for (const char* const scheme : {"FTP", "SFTP"})
        if (text.size() > strlen(scheme) && !cmpbcn(text.c_str(), scheme, int(strlen(scheme)))) return true;
    return false;
}

i64 now() { return _time64(nullptr); }

DMA sale_numbered(u16 dbcur, const std::string& number)
{
    return document::numbered_as(dbcur, gbl->soix1[dbcur], number.c_str(), rec::item_so::f_quote, 0);
}
DMA order_numbered(u16 dbcur, const std::string& number) { return find_text(dbcur, gbl->poix1[dbcur], number.c_str()); }
DMA item_numbered(u16 dbcur, const std::string& number) { return find_text(dbcur, gbl->invix1[dbcur], number.c_str()); }

DMA broker(u16 dbcur)
{
    for (Walk found(dbcur, gbl->nameix2[dbcur], ctext("DVFLORAL")); const DMA at : found) return at;
    return 0;
}

DMA name_with_id(u16 dbcur, ctext id) { return id.line().empty() ? 0 : find_text(dbcur, gbl->nameix1[dbcur], id); }

i64 quantity_at(MMD* record, int field, u16 line) { return std::llround(sbtof(fdget(record, field, line)) * 10000); }

std::string own_code(u16 dbcur)
{
    const Record company(rcone(dbcur, rec::one::company));
    return document::text_in(company, rec::company::values, rec::company::l_own_id).substr(0, 9);
}

DMA own_name(u16 dbcur) { return name_with_id(dbcur, own_code(dbcur).c_str()); }

std::string id_of(u16 dbcur, DMA name) { return document::text_in(Record(rcred(dbcur, name)), rec::name::id); }
std::string name_of(u16 dbcur, DMA name) { return document::text_in(Record(rcred(dbcur, name)), rec::name::full_name); }

DMA receiver_of(u16 dbcur, MMD* order)
{
    if (const DMA named = rlget(order, rec::item_so::ship_to, 1)) return named;
    const DMA customer = rlget(order, rec::item_so::customer, 1), usual = trade::usual_place(dbcur, customer);
    return usual ? usual : customer;
}

void each_name(u16 dbcur, ctext key, const std::function<bool(MMD* name, const uchar* key)>& take)
{
    uchar at[64] = {}, wanted[64] = {};
    keytext(key, at, 10);
    std::memcpy(wanted, at, sizeof at);
    const size_t size = strnlen(reinterpret_cast<const char*>(wanted), 10);
    if (!size) return;
    DMA address = ixstep(dbcur, gbl->nameix2[dbcur], at, 0);
    for (; address && !std::memcmp(at, wanted, size); address = ixstep(dbcur, gbl->nameix2[dbcur], at, 1))
        if (const Record name(rcred(dbcur, address)); name && take(name, at)) return;
}

static std::string folder_of_updates(const char* below)
{
    std::string folder = setting("DVN UPDATES");
    while (folder.ends_with('\\') || folder.ends_with('/')) folder.pop_back();
    return folder.empty() ? folder : folder + below;
}

std::string updates_folder() { return folder_of_updates("\\UPDATES\\"); }
std::string photos_folder() { return folder_of_updates("\\PHOTOS\\"); }

std::string plain_name(const std::string& path)
{
    const std::string name = path.substr(path.find_last_of("\\/") + 1);
    return name.starts_with('.') ? "" : name;
}

std::string exchange_folder(u16 dbcur)
{
    std::string path(ctext(gbl->G_pathnamesMMD ? fdget(gbl->G_pathnamesMMD, 1, dbcur) : nullptr).line());
    path.resize(path.find_last_of("\\/") + 1);
    return path + "EXCHANGE\\";
}

}  // namespace partners
