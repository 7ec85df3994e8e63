// The library's block in a workspace, and the settings of the lookups.
#include "lookup.h"

static bool begins_with(const char* key, uchar letter)
{
    uchar value[100];
    get_pref(nullptr, 0, key, value);
    return value[0] == letter;
}

static LookupSettings settings;
static std::atomic<bool> settings_read{false};
static i32 settings_lock;

static void read_settings()
{
    if (settings_read) return;
    const LockWord lock(settings_lock);
    if (settings_read) return;
    get_pref(nullptr, 0, "INVENTORY CATEGORY KEY", settings.category_key, sizeof settings.category_key - 1);
    settings.hide_empty = begins_with("DIR ZERO ON HAND", 'N');
    settings.floral_list = begins_with("DIR FLOWER", 'Y');
    settings.asked_kind_only = begins_with("CVE ONLY", 'Y');
    settings_read = true;
}

const LookupSettings& lookup_settings()
{
    read_settings();
    return settings;
}

void ini_G_get(void)
{
    PWS* pws = krt_pws();
    if (!pws->gets) {
        pws->gets = static_cast<get_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(get_static)));
        version_error("9.0(A)", "GET");
    }
    read_settings();
}

void AdjustJob(...) {}
