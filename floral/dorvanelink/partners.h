// Who our partners are, and which part this station plays.
#pragma once
#include "../../document/document.h"

namespace partners
{

// Letters in the station's ID: "DV" broker, "NUR" nursery, "FAX", "RL" terminals, "ITR" order pages, "ASI" invoices.
bool has_role(const char* letters);

struct Address {  // a name's line "FTP://server,user,password"
    std::string server, user, password;
    bool is_unknown_here = false;  // the password was typed at another computer
};
Address address_of(MMD* name);
bool is_ftp_line(const std::string& line);

// 0 = there is none, also for an empty number.
DMA sale_numbered(u16 dbcur, const std::string& number);   // a sales order, and no quote
DMA order_numbered(u16 dbcur, const std::string& number);  // at a nursery
DMA item_numbered(u16 dbcur, const std::string& number);

i64 now();                              // seconds
DMA broker(u16 dbcur);                  // 0 = there is no DVFLORAL
DMA name_with_id(u16 dbcur, ctext id);  // 0 = none
std::string own_code(u16 dbcur);        // of this installation, as a nursery
DMA own_name(u16 dbcur);
std::string id_of(u16 dbcur, DMA name);
std::string name_of(u16 dbcur, DMA name);
DMA receiver_of(u16 dbcur, MMD* sales_order);  // who gets its goods: its customer, if it names no place
// Those whose search names begin so, until "take" has found enough.
void each_name(u16 dbcur, ctext key, const std::function<bool(MMD* name, const uchar* key)>& take);
i64 quantity_at(MMD* record, int field, u16 line);  // with four decimals
constexpr char no_broker[] =
    "DV Rivuvu name record not found.\rAdd it now, with correct FTP address,\rlogin and password in the email field.";

// Where files come in, where they wait, and where those lie that nobody could read. With their closing "\".
std::string setting(const char* key);
std::string updates_folder();  // empty = this station takes none
std::string photos_folder();
std::string exchange_folder(u16 dbcur);           // beside the company
std::string plain_name(const std::string& path);  // a file's own: nothing from outside leaves a folder. Empty = refused

}  // namespace partners
