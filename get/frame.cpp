// The library's block in a workspace, and the settings of the lookups.
#include "lookup.h"

static bool begins_with(const char* key, uchar letter)
{
    uchar value[100];
    get_pref(nullptr, 0, key, value);
    return value[0] == letter;
}

// Read for each list: companies have settings of their own, and who changes one sees it in the next list.
LookupSettings lookup_settings()
{
    LookupSettings settings{};
    get_pref(nullptr, 0, "INVENTORY CATEGORY KEY", settings.category_key, sizeof settings.category_key - 1);
    settings.hide_empty = begins_with("DIR ZERO ON HAND", 'N');
    settings.floral_list = begins_with("DIR FLOWER", 'Y');
    settings.asked_kind_only = begins_with("CVE ONLY", 'Y');
    return settings;
}

void ini_G_get(void)
{
    PWS* pws = krt_pws();
    if (pws->gets) return;
    pws->gets = static_cast<get_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(get_static)));
    version_error("9.0(A)", "GET");
}

void AdjustJob(...) {}
