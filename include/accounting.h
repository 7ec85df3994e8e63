// The books and what stands around them: posting documents to the journal, balances, payment terms, document
// numbers, periods, the void questions, the audit log, sales tax, cards, and the services of the seed and hay
// editions. Functions work for the calling thread's workspace and, where no database is passed, for its G_dbapl.
//
// Money is in cents, debit positive. A null uchar* answers a result text of the thread. Sizes count characters
// without the closing 0 unless told otherwise.
#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include "types.h"
#include "text.h"

struct GL {  // an account with its profit centres; a part counts only while the one before it is set
    union {
        DMA gl;  // all ones: end of a map, or not looked up yet
        DMA acctchart;
    };
    DMA pc1, pc2, pc3, pc4, job;
};
struct TMS_line {
    doubleint amount;
    GL account;
};
struct TMS {             // a journal entry on its way to trnfil
    DMA name, document;  // name record; the document that posts
    u16 flags, date, type, spare;
    TMS_line* lines;  // ends with a line whose account.gl is all ones
    MMD* previous;    // the document's old entry when it is filed again, else null
};
static_assert(sizeof(GL) == 48 && sizeof(TMS_line) == 56 && sizeof(TMS) == 40);
constexpr DMA END_OF_MAP = ~DMA(0);

enum : u16 {  // flag word of a journal entry
    TJ_OUT_OF_BOOKS = 0x1,
    TJ_PAID = 0x2,
    TJ_REVERSED = 0x4,
    TJ_ORDINARY = 0x8,
    TJ_SECOND = 0x10,     // deposit, automatic reversal, reversing entry
    TJ_EXPORTED = 0x8000  // its document may no longer change
};
enum : u16 {  // TMS.type, the kind of the document
    TJ_CHECK = 1,
    TJ_RECEIPT = 2,
    TJ_SALES = 4,
    TJ_PURCHASE = 5,
    TJ_JOURNAL = 6
};

struct term_struct {    // payment terms in parsed form
    u32 discount;       // hundredths of a percent
    u16 discount_days;  // 0 = no limit
    uchar words[24];    // words without a meaning, kept for the text
    u16 day_count;      // days allowed, or a day number with TERMS_FIXED_DATE
    u32 terms_flags;    // TERMS_
    uchar remark[64];   // text behind ";"
};
static_assert(sizeof(term_struct) == 100 && offsetof(term_struct, day_count) == 30 &&
              offsetof(term_struct, terms_flags) == 32);
enum : u32 {
    TERMS_CASH = 0x1,  // always together with TERMS_CASH_SALE
    TERMS_ON_RECEIPT = 0x2,
    TERMS_NET = 0x4,
    TERMS_CARD = 0x8,  // on purchase documents: the alternate account
    TERMS_CHECK = 0x10,
    TERMS_CREDIT_MEMO = 0x200,
    TERMS_REPAIR = 0x800,
    TERMS_DEBIT_MEMO = 0x1000,
    TERMS_LAYAWAY = 0x4000,
    TERMS_FIXED_DATE = 0x100000,
    TERMS_DEBIT_CARD = 0x200000,
    TERMS_GIFT_CARD = 0x2000000,
    TERMS_CASH_SALE = 0x20000000
};

#pragma pack(push, 1)
struct card_request {  // zeroed for each request, wiped after it
    char response[10], address[60], amount[12], gap1[20], cash_back[10], gap2[22], clerk[20], gap3[30], merchant_id[20],
        market_type[4], password[20], invoice[20], gap4[104], request[30], user_id[20], gap5[20], reference[20],
        postal_code[10], card_number[20], card_type[20], expiry[10], card_holder[60], gap6[30], register_id[10],
        gap7[80];
};
#pragma pack(pop)
static_assert(sizeof(card_request) == 682 && offsetof(card_request, clerk) == 134 &&
              offsetof(card_request, invoice) == 228 && offsetof(card_request, request) == 352 &&
              offsetof(card_request, register_id) == 592);

using seedcost = double[13];  // cost elements of a lot

#pragma GCC visibility push(default)
extern "C" {

// ---- txjournal: what a document posts. Balances follow from the entries on file; no program stores one
void ini_G_txjournal(void);
DMA trnfil(u16 dbcur, u16 file, TMS* map);  // files the entry; with "previous" under its old address
// As trnfil. owners[n - 1], when not 0, is the name whose invoice line n of the map settles: his balance moves, not
// that of the entry's name.
DMA trnfil_owned(u16 dbcur, u16 file, TMS* map, const DMA* owners, u16 count);
void trnunpost(u16 dbcur, MMD* entry);  // out of the books; buffer and lock stay with the caller
void trnpost(u16 dbcur, MMD* entry);    // back in, as the buffer now reads
DMA trnreverse(u16 dbcur, MMD* entry);  // voids; the address of the reversing entry
void trndel(u16 dbcur, MMD* entry);     // deletes and releases it
void batch(u16 dbcur);                  // opens a posting batch
uchar* get_batch(void);                 // its text, writable, 100 bytes
void txjournal_rebuild(u16 dbcur);      // makes all balances anew from the journal
void txjournal_fill(u16 dbcur, u16 file, MMD* record);
// As what is posted on it counts: rec::gl::type. 0 = there is none.
u32 account_type(u16 dbcur, DMA account);

// ---- bookcommon: flag letters "0" to "9", "A" to "V" for bits 0 to 31
u32 btflag(ctext codes);
uchar* flagtb(u32 bits, uchar* out = nullptr);  // 64 bytes

// ---- bookcommon: payment terms. size counts the closing 0
uchar* cvterms(u16 mode, ctext text, term_struct* terms, uchar* out, u16 size);  // 0 reads the text, 1 writes it
inline term_struct terms_in(ctext text)
{
    term_struct terms;
    cvterms(0, text, &terms, nullptr, 0);
    return terms;
}
inline u32 terms_flags(ctext text) { return terms_in(text).terms_flags; }
uchar* termtb(u32 code, uchar* out = nullptr);              // 40 bytes
uchar* get_duedate(const term_struct* terms, uchar* date);  // in place of the invoice date
void calc_discount(const term_struct* terms, ctext invoice_date, ctext payment_date, double* rate);

// ---- bookcommon: document numbers, dates, periods
uchar* incdoc(uchar* number);  // the next one, in place
u16 check_date(ctext date);    // 0 = no date; told to the user unless empty
void period_date(ctext date);  // warns when it is outside the period
void after_date(void);         // the same for the current prompt
u16 GetPeriodDates(u16* end = nullptr);
u16 kav_date(void);
u16 kav_time(void);
uchar* string_time(void);

// ---- bookcommon: questions and the audit log
uchar qvd(uchar* answer = nullptr);  // 'V' void, 'D' delete, 'Q' quit
uchar qud(uchar* answer = nullptr);  // 'U' unvoid, 'D', 'Q'
uchar qd(uchar* answer = nullptr);
u16 sv_password(ctext title = nullptr);
void FileExceptionalEvent(MMD* old, MMD* now, ctext tag, u16 operation);

// ---- bookcommon: installation, users, workstation settings
u16 QuenvaleClient(ctext code);
u16 DatabaseIsSeedCompany(void);
u16 IsBrokerInvoiceLayout(void);
u16 CheckDBFlag(u16 dbcur, ctext name);
void payroll_check_for_admin(void);
u16 payroll_clerk_allowed(DMA employee);
uchar* get_station_setting(ctext key, uchar* out, u16 max);
void put_station_setting(ctext key, ctext value);  // "" removes

// ---- bookcommon: screens, files, small things
u16 page(u16 n);  // 0 = which page is shown
void title(MMD* company);
void title_pf(void);
u16 IsScreenName(u16 which, ctext name, u16 = 0);  // 0 the running screen, 0xFFFF its parent
u16 IsFromFile(DMA address, MMD* record, ctext file);
u16 get_file_id(MMD* record);
void lodapp(uchar* list);  // 484 bytes of name appendages
void random_(u16 digits, ctext low, ctext high);
uchar* fortran(ctext expression);  // "" after an error, which was told
void get_weight(uchar* value, uchar* unit);
void do_drilldown(ctext link);

// ---- rebook, statcalc, acctchart, taxrates
void get_gl_bal(u16, u16, DMA account, DMA, DMA, u16 day, doubleint* balance, doubleint* other);
void statcalc_clear_MMD(void);
void ini_G_acctchart(void);
double GetTaxratesRate(u16 dbcur, DMA customer, DMA shipto, u16 day, GL* account, u16* exempt, uchar* district,
                       u16 max);

// ---- cardpay: returns when the answer stands in response; "ACCEPT" or anything else
void init_cc_client(void);
void swiped_credit_sale(card_request* request);
void swiped_credit_refund(card_request* request);
void swiped_credit_void(card_request* request);
void swiped_credit_authorization(card_request* request);
void tip_adjust(card_request* request);
void swiped_debit_sale(card_request* request);
void credit_setup(card_request* request);

// ---- seedfind: units and packages. Converts in place; what is not given is null or 0
void ini_seedfind(void);
void to_uom(doubleint* quantity, ctext from, ctext to, doubleint* price, DMA lot, DMA, MMD* record,
            doubleint* seed_count, ctext from_package, ctext to_package, doubleint factor);
void to_uomf(double* quantity, ctext from, ctext to, double* price, DMA lot, DMA, MMD* record, double* seed_count,
             ctext from_package, ctext to_package, double factor);
void ConvertErrorOff(void);
void ConvertErrorOn(void);
void ToLotUOMf(double* quantity, ctext unit, MMD*, DMA lot, DMA, ctext package);
void FromLotUOMf(double* quantity, ctext unit, MMD*, DMA lot, DMA, ctext package);
void FromLotCostf(double* cost, double* price, ctext unit, ctext package, DMA lot, ctext price_package);
doubleint to_lot_uom(doubleint quantity, ctext unit, doubleint* cost, DMA lot, MMD*, ctext lot_unit);
doubleint from_lot_uom(doubleint quantity, ctext unit, doubleint* cost, DMA lot, MMD*, ctext package);
double to_packages(DMA variety, ctext package, uchar* each_weight);
uchar ParseHowpak(ctext package);
uchar* NormalizeHowpak(uchar* package, MMD* lot);
void cvtuom(u16 word, uchar* letter);
void set_howpak_prompts(u16 dbcur, PWS* pws, u16 package, u16 location);

// ---- seedfind: lookups on the current prompt; flags LK_, results RES_
DMA getvarietybook(u32 flags, DMA* variety, DMA* lot, ctext unit, DMA customer, DMA, uchar* package);
void showvarietybook(void);
void LotWarnings(MMD* lot);
DMA getland(u32 flags, DMA);
DMA getweed(u32 flags);

// ---- seedfind: quantities, costs, dates
void seedinvmod(u32 flags, DMA* variety, DMA* lot, double* quantity, const seedcost* in, seedcost* out, ctext text,
                ctext unit, ctext package);
void PureliveToBulk(DMA lot, MMD*, doubleint* quantity, doubleint* price, doubleint factor);
void BulkToPurelive(DMA lot, MMD*, doubleint* quantity, doubleint* price, doubleint factor);
void PureliveToBulkf(DMA lot, MMD*, double* quantity, double* price, double factor);
void BulkToPurelivef(DMA lot, MMD*, double* quantity, double* price, double factor);
double GetLotPLS(DMA lot);
u16 GetStandardCost(DMA variety, DMA lot, double* cost);
u16 GetCropYear(u16 day, void* = nullptr, void* = nullptr);
int CompareCropYearToDocYear(int year, DMA address, MMD* document, int line);  // 0: the same, or nobody can tell
u16 InterpretShipdte(u16 flags, u16 document_date, uchar* text, u16* from, u16* to, ctext number);
void CorrectSI(DMA invoice, u16 line, doubleint cost);
// "Change purchase cost to 12.50": "No" asks for another one; Esc changes nothing.
std::optional<i64> ask_new_cost(const std::string& what, i64 cost, const char* shown);
void CorrectIC(u16 dbcur, DMA journal, u16 line, doubleint cost);

// ---- seedfind: grower prices, from company settings; 0 = none
double GetContractPrice(DMA lot, u32 flags, u16, ctext crop, double* price, DMA);
void GetRetainsPercent(double* dichondra, double* other);
void GetEarlySignup(double* rate, double* second);
double GetZone(ctext zone);
i32 get_halstro_grower_price(DMA lot, u16 member, u16, u16);
void GetSafflowerCleaning(i32* pounds, i32 moisture, i32 dockage, double* drying, double* scalping);

// ---- balefind, brokerfind: stacks of hay
void ini_G_balefind(void);
void ini_G_brokerfind(void);
DMA getstack(PWS* pws, u16 dbcur, u32 flags, DMA contract, DMA farmer, DMA dairy);
DMA brokerfind_getstack(u32 flags, DMA, DMA, DMA);
void stackmod(u16 dbcur, DMA stack, i32 bales, i32 pounds, u16 which, doubleint* price, DMA invoice, u16 source);
void adjust_stack(u16 dbcur, DMA stack, i32 bales, i32 pounds);
}
#pragma GCC visibility pop

inline DMA getstack(u32 flags, DMA a = 0, DMA b = 0, DMA c = 0) { return brokerfind_getstack(flags, a, b, c); }
