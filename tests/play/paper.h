// What the headless printer has put out, read back as anybody could read it.
#pragma once
#include <string>
#include <string_view>
#include <vector>

class Paper
{
public:
    // The rest of a line "expect paper": "~ text", "2 ~ text" on page 2, "3 pages"; "without text", on the one that was
    // looked at last. Throws a Miss.
    void expect(const std::string& folder, std::string_view wanted);
    static void expect_file(const std::string& folder, std::string_view wanted);
    void expect_none(const std::string& folder);          // since the last time
    static void refuse(const std::string& folder, bool);  // the printer takes nothing, or everything again

private:
    std::string seen_;  // the newest document that was looked for
};

// Cents that a query finds in a company's file, one a row, as people write them: 1,234.56. Throws a Miss.
std::vector<std::string> amounts_in(const std::string& file, const std::string& query);
