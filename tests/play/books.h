// What the company file holds, read beside the running system as a second station would.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

class Books
{
public:
    ~Books();
    void open(const std::string& file);
    void close();
    std::string value(const std::string& file, const std::string& key, const std::string& slot);
    std::string unbalanced();  // what does not add up; empty = all does
    std::uint64_t find(const std::string& file, const std::string& key);  // its address; 0 = there is none

private:
    unsigned short database_ = 0;
    std::optional<std::int64_t> stock_worth_;  // beside what documents moved
};
