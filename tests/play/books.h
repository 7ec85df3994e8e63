// What the company file holds, read beside the running system as a second station would.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>
#include "../books/audit.h"

class Books
{
public:
    ~Books();
    void open(const std::string& file);
    void close();
    void forget();  // another company takes its place
    std::string value(const std::string& file, const std::string& key, const std::string& slot);
    // Each part of each record that isn't empty, but for who changed what and when. Of entries only what they add up to,
    // where documents may have been corrected.
    std::vector<std::string> all(bool are_corrected);
    bool knows_company() const { return audit_.has_value(); }
    void remember(const std::string& delivered);                          // all was right in that file
    std::string unbalanced() const;                                       // what does not agree; empty = all does
    std::uint64_t find(const std::string& file, const std::string& key);  // its address; 0 = there is none

private:
    unsigned short database_ = 0;
    std::optional<Audit> audit_;
};
