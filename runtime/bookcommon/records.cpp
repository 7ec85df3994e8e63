// Questions about the running screen and about records, and the way from a link to the screen that shows it.
#include "bookcommon.h"
#include "layouts.h"
#include "rec/gj.h"
#include "rec/name.h"
#include "rec/tj.h"
#include "rec/company.h"

// Tells or changes what the running screen shows, tests which file a record belongs to, and opens
// the screen that fits a link. Most functions work on the workspace from krt_pws and the database
// it has selected. do_drilldown reads the record behind a link, picks the screen by the record's
// file and contents, and leaves the address in the workspace for that screen.
u16 page(u16 n)
{
    PWS* pws = krt_pws();
    if (n == 0) return pws->G_sc_page ? pws->G_sc_page : 1;
    swap_page(n);
    return n;
}

void title(MMD* company)
{
    if (!company || !gbl->frame_handle) return;
    const ctext name = fdget(company, rec::company::values, rec::company::l_company_name);
    pf_window_title(gbl->frame_handle, std::string(name.line()).c_str());  // the other values stand behind it
}

void title_pf(void)
{
    const Record company(rcone(krt_pws()->G_dbapl, rec::one::company));
    title(company);
}

u16 IsScreenName(u16 which, ctext name, u16)
{
    const PWS* pws = krt_pws();
    // 0xFFFF asks about the parent screen; a screen without a parent answers 0.
    if (which == 0xFFFF) pws = pws->parentPWS;
    if (!pws) return 0;
    uchar shown[100];
    // The first name is copied before krt_screen_name is called again, so the comparison holds
    // even if both calls share one result text.
    cpn(krt_screen_name(pws->ScreenName), shown, sizeof shown - 1);
    return cmpb(shown, krt_screen_name(name)) == 0;
}

u16 IsFromFile(DMA address, MMD* record, ctext file)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    const u16 wanted = dadfil(dbcur, file);
    if (!wanted) return 0;
    // Without an address the record in hand is judged; with one, that record is read and the one
    // in hand is ignored.
    if (!address) return record && record->MMD_RCD->RCD_fl == wanted;
    const Record read(rcredf(dbcur, address, wanted));
    return read.get() != nullptr;
}

u16 get_file_id(MMD* record) { return record ? record->MMD_RCD->RCD_fl : 0; }

// Words that stand before or behind a person's or a firm's name and say nothing about how it sorts.
void lodapp(uchar* list)
{
    static constexpr const char* appendages[] = {
        "MR F", "MRS F", "MS F",  "DR F",   "MR. F", "MRS. F", "MS. F",  "DR. F",   "THE F", " JR ",  " JR. ",
        " SR ", " SR. ", " INC ", " INC. ", " CO ",  " CO. ",  " CORP ", " CORP. ", " LLC ", " LTD ", " LTD. "};
    nulls(list, 484);
    for (const char* text : appendages) {
        const int size = len(text);
        cpn(text, list, size);
        // The texts are packed, each with its own terminator: "MR F" takes bytes 0 to 4 and "MRS
        // F" starts at 5. The caller's list must have 484 bytes.
        list += size + 1;
    }
}

void random_(u16 digits, ctext low, ctext high)
{
    PWS* pws = krt_pws();
    if (!pws->random_seed) pws->random_seed = timeGetTime() * 2654435761u + GetCurrentThreadId() + 1;
    uchar number[21];
    const int count = std::min<int>(digits, 20);
    for (int i = 0; i < count; ++i) {
        pws->random_seed = pws->random_seed * 1664525u + 1013904223u;
        // The digit comes from the upper bits, as the low bits of such a generator repeat after a
        // few steps.
        number[i] = uchar('0' + (pws->random_seed >> 16) % 10);
    }
    number[count] = 0;
    pws->random_scr[0] = 0;
    cpcat(sizeof pws->random_scr - 1, pws->random_scr, low, number, high, nullptr);
}

namespace
{

template <class T>
T fixed(MMD* record, int slot)
{
    return fixget<T>(record, -slot);
}

const char* screen_of_name(MMD* record)
{
    // The order decides: a name that is both customer and vendor opens as a customer.
    if (rlget(record, rec::name::customer, 0)) return "AR";
    if (rlget(record, rec::name::vendor, 0)) return "AP";
    if (rlget(record, rec::name::employee, 0)) return "EMP";
    return "NAME";
}

const char* screen_of_journal(MMD* record)
{
    const u16 status = fixed<u16>(record, rec::gj::status);
    if (status & rec::gj::f_invjob) return "INVJOB";
    return status & rec::gj::f_transfer ? "IC" : "GJ";
}

// Files whose records are shown by the screen of their own name need no row.
ctext screen_of(u16 dbcur, MMD* record)
{
    const u16 file = record->MMD_RCD->RCD_fl;
    if (file == rec::name::file) return screen_of_name(record);
    if (file == rec::gj::file) return screen_of_journal(record);
    return document_screen(dbcur, record);
}

}  // namespace

// A journal entry stands for the document that posted it.
void do_drilldown(ctext link)
{
    const int place = srhs(link, "LINKID=");
    // place counts from 1, so place + 6 skips the seven characters of "LINKID="; without that mark
    // the whole text is read as the number.
    const uchar* digits = static_cast<const uchar*>(link) + (place ? place + 6 : 0);
    PWS* pws = krt_pws();
    const u16 dbcur = pws->G_dbapl;
    DMA address = DMA(s8btd(digits));
    Record record(rcred(dbcur, address));
    if (record && record->MMD_RCD->RCD_fl == rec::tj::file) {
        address = rlget(record, rec::tj::document, 0);
        record.reset(rcred(dbcur, address));
    }
    if (!record) return;
    uchar name[100];
    cpn(screen_of(dbcur, record), name, sizeof name - 1);
    // The name has been copied by now, so the record can be let go before the other screen runs.
    record.reset();
    pws->G_SuperEditDMA = address;
    gbl->G_rcusr = HAND_SHOW;
    screen(SCREEN_BY_NAME, 1, 0, name);
}
