// The files of a company by name. Numbers are the same in every company and never change: locks are made from them.
#include "databases.h"

using namespace books;

namespace
{

// A mask has one bit for each edition, at the place of the edition's number. A file that comes
// with several editions joins their masks with |.
constexpr u8 plain = 1 << standard | 1 << floral, in_seed = 1 << seed, in_hay = 1 << hay | 1 << brokerage,
             company = plain | in_seed | in_hay;

// One row for each file. The member points to the array in GBL that holds this file's number for
// each open company, and is null where no such array is filled. The mask is a u8, so it has room
// for edition numbers 0 to 7 only.
struct File {
    u16 number;
    const char *name, *other;
    db_file GBL::*member;
    u8 of_editions;
};
constexpr File files[] = {
    {1, "DD", nullptr, nullptr, company},
    {2, "REP VARS", nullptr, nullptr, company | 1 << lookup},
    {3, "GL", nullptr, &GBL::glfile, company},
    {4, "NAME", nullptr, &GBL::namefile, company},
    {5, "AR", nullptr, &GBL::arfile, company},
    {6, "AP", nullptr, &GBL::apfile, company},
    {7, "EMP", nullptr, &GBL::empfile, company},
    {8, "TIMETICKET", nullptr, &GBL::ttfile, company},
    {9, "JOB", nullptr, &GBL::jobfile, company},
    {10, "MORPH", nullptr, &GBL::morphfile, company},
    {11, "EE", nullptr, &GBL::eefile, company},
    {12, "FF", nullptr, &GBL::fffile, company},
    {13, "BUDGET", nullptr, &GBL::budgetfile, company},
    {14, "TJ", nullptr, &GBL::tjfile, company},
    {15, "GJ", "JOURNALBOOK", &GBL::gjfile, company},
    {16, "CD", "CASHOUT", &GBL::cdfile, company},
    {17, "CR", "CASHIN", &GBL::crfile, company},
    {18, "PJ", nullptr, &GBL::pjfile, company},
    {19, "SI", nullptr, &GBL::sifile, company},
    {20, "PI", nullptr, &GBL::pifile, company},
    {21, "SO", nullptr, &GBL::sofile, company},
    {22, "PO", nullptr, &GBL::pofile, company},
    {23, "INVENTORY", nullptr, &GBL::invfile, company},
    {24, "INVENTORY AUX", "INVAUX", &GBL::invauxfile, plain | in_hay},
    {25, "LOT", nullptr, &GBL::lotfile, in_seed},
    {26, "CROP", nullptr, &GBL::cropfile, in_seed},
    {27, "LAND", nullptr, &GBL::landfile, in_seed},
    {28, "WEED", nullptr, &GBL::weedfile, in_seed},
    {29, "CONTRACT", nullptr, &GBL::pcontfile, in_seed},
    {30, "SALES CONTRACT", nullptr, &GBL::scontfile, in_seed},
    {31, "PROCESS", nullptr, &GBL::procfile, in_seed},
    {32, "REGISTRY", nullptr, &GBL::registryfile, in_seed},
    {33, "STACK", nullptr, nullptr, in_hay},
    {34, "HAY CONTRACT", nullptr, nullptr, 1 << brokerage},
    {35, "RECOM", nullptr, nullptr, 1 << floral},
    {36, "MESSAGE", nullptr, nullptr, 1 << floral},
};

// The range is checked before the shift, so the value editions itself belongs to no file.
// fill_files counts on that when a company closes.
bool has(const File& file, u16 edition) { return edition < editions && file.of_editions & 1 << edition; }

}  // namespace

// Sets the numbers of one company slot when it opens and clears them when it closes. A file that
// the edition lacks gets 0 as well, so nothing stays from a company that had the slot before:
// in_seed has no INVENTORY AUX, and its invauxfile becomes 0.
void books::fill_files(u16 dbcur, bool open)
{
    GBL* global = KRT_get_global();
    const u16 edition = open ? edition_of(dbcur) : u16(editions);
    for (const File& file : files)
        if (file.member) (global->*file.member)[dbcur] = has(file, edition) ? file.number : 0;
}

// Finds a file's number by either of its names, or gives 0 if this company's edition has no such
// file. CASHOUT and CD both give 16.
u16 dadfil(u16 dbcur, ctext name)
{
    // Both names go through keytext with the same width, so the 20 bytes compared below have the
    // same form.
    uchar wanted[21], known[21];
    keytext(name, wanted, 20);
    const u16 edition = edition_of(dbcur);
    for (const File& file : files)
        for (const char* text : {file.name, file.other}) {
            if (!text || !has(file, edition)) continue;
            keytext(text, known, 20);
            if (!std::memcmp(wanted, known, 20)) return file.number;
        }
    return 0;
}

// Gives the first name only, so 16 comes back as CD even if it was found as CASHOUT. An unknown
// number, or a file of another edition, gives an empty text and not null.
const uchar* dadname(u16 dbcur, u16 number)
{
    const u16 edition = edition_of(dbcur);
    for (const File& file : files)
        if (file.number == number && has(file, edition)) return reinterpret_cast<const uchar*>(file.name);
    return reinterpret_cast<const uchar*>("");
}
