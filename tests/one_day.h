// A test has a date of its own, and ends on it: whatever waits for a time would wait for a day if midnight came between.
#pragma once
#include <cstdio>
#include <cstdlib>
#include <ctime>

// For this process and all that it starts. In the last hour of the day their clocks are two hours slow.
inline void keep_one_day(const char* date)
{
    setenv("KAV_TODAY", date, 0);
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    if (local.tm_hour < 23) return;
    const long west = 2 * 60 - local.tm_gmtoff / 60;
    char zone[40];
    std::snprintf(zone, sizeof zone, "TEST%s%ld:%02ld", west < 0 ? "-" : "", std::labs(west) / 60,
                  std::labs(west) % 60);
    setenv("TZ", zone, 1);
    tzset();
}
