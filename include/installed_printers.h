// The printers that the system has, and the one it calls its default.
#pragma once
#include <cstring>
#include <string>
#include <vector>
#include "accounting.h"
#include "platform.h"

inline std::vector<std::string> system_printers()
{
    constexpr u32 all = PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS;
    u32 needed = 0, count = 0;
    EnumPrintersA(all, nullptr, 4, nullptr, 0, &needed, &count);
    std::vector<char> room(needed + sizeof(PRINTER_INFO_4A));
    if (!EnumPrintersA(all, nullptr, 4, room.data(), u32(room.size()), &needed, &count)) return {};
    std::vector<std::string> names;
    for (u32 n = 0; n < count; ++n) names.emplace_back(reinterpret_cast<PRINTER_INFO_4A*>(room.data())[n].pPrinterName);
    return names;
}

inline std::string system_default_printer()
{
    char device[300];
    GetProfileStringA("windows", "device", ",,,", device, sizeof device);
    return std::string(device, std::strcspn(device, ","));
}

// Printers that this station leaves out: "|Front desk||Warehouse|".
inline std::string hidden_printers()
{
    std::vector<uchar> names(20'000);  // a house may have a hundred
    return reinterpret_cast<char*>(get_station_setting("HIDE PRINTERS", names.data(), u16(names.size() - 1)));
}
