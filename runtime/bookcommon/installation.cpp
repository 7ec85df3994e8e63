// What kind of installation and which user this is, and the settings of the workstation.
#include "bookcommon.h"
#include "rec/emp.h"

u16 QuenvaleClient(ctext code)
{
    uchar client[100];
    get_pref(nullptr, 0, "QUENVALE CLIENT", client);
    // Without a client setting the answer is 0, whatever the code.
    return client[0] && cmpbn(client, code) == 0;
}

static u16 edition_is(const char* edition) { return cmpb(krt_edition(krt_pws()->G_dbapl), edition) == 0; }

u16 DatabaseIsSeedCompany(void) { return edition_is("SEED"); }
u16 IsBrokerInvoiceLayout(void) { return edition_is("BROKERAGE"); }

// Companies are always made in their newest form, so no maintenance step is ever pending.
u16 CheckDBFlag(u16, ctext) { return 1; }

static bool quietly_allowed(u32 area, int function, int bits)
{
    // Stays in force until priv_ok has answered, since the question is asked by the program and
    // not by something the user chose.
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    return priv_ok(area, function, bits) != 0;
}

constexpr u32 AREA_PAYROLL = 16;
constexpr int FUNCTION_EMPLOYEES = 6;

// Sets or clears the flag anew at each call, so a restriction from an earlier call doesn't linger.
// The privilege is asked for only if the company's setting begins with Y.
void payroll_check_for_admin(void)
{
    PWS* pws = krt_pws();
    uchar limited[100];
    {
        const Record company(rcone(pws->G_dbapl, rec::one::company));
        get_pref(company, 0, "PAYROLL CLERK LIMIT", limited);
    }
    const bool restricted =
        (limited[0] == 'Y' || limited[0] == 'y') && !quietly_allowed(AREA_PAYROLL, FUNCTION_EMPLOYEES, 0x8000);
    if (restricted)
        gbl->G_1control |= GBL1_PAYROLL_RESTRICTED;
    else
        gbl->G_1control &= ~GBL1_PAYROLL_RESTRICTED;
}

// Whoever has the privilege may see every employee. Others need their user ID among the search
// names of the employee's record, and a record that can't be read gives 0.
u16 payroll_clerk_allowed(DMA employee)
{
    if (quietly_allowed(AREA_PAYROLL, FUNCTION_EMPLOYEES, 0x8000)) return 1;
    const u16 dbcur = krt_pws()->G_dbapl;
    const Record record(rcredf(dbcur, employee, gbl->empfile[dbcur]));
    return record && fdfnd(record, rec::emp::search_names, gbl->G_userID) != 0;
}

static const uchar* settings_file()
{
    // Each thread has its own path. The next call in the same thread writes over it.
    static thread_local uchar path[1024];
    pf_settings_file(path, sizeof path);
    return path;
}

uchar* get_station_setting(ctext key, uchar* out, u16 max)
{
    // Windows counts the closing zero in the size, so "out" needs room for max + 1 bytes. A
    // missing key gives an empty text.
    GetPrivateProfileStringA("station", key, "", out, max + 1u, settings_file());
    return out;
}

void put_station_setting(ctext key, ctext value)
{
    // A null value makes Windows delete the key, so storing an empty text removes the setting.
    WritePrivateProfileStringA("station", key, *value ? static_cast<const uchar*>(value) : nullptr, settings_file());
}
