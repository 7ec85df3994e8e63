// Companies on their way: copybooks [--replace] FROM TO, each a file or server:NAME; copybooks --check FILE.
#include <filesystem>
#include <iostream>
#include "../runtime/record/databases.h"

static int tell(const std::string& why)
{
    std::cerr << why << (why.ends_with('.') ? "\n" : ".\n");
    return 1;
}

static std::string whole(const std::string& name)
{
    return name.starts_with("server:") ? name : std::filesystem::absolute(name).lexically_normal().string();
}

int main(int count, char** arguments)
{
    std::vector<std::string> names(arguments + 1, arguments + count);
    const bool checks = std::erase(names, "--check"), replaces = std::erase(names, "--replace");
    if (names.size() != (checks ? 1u : 2u))
        return tell(
            "copybooks [--replace] FROM TO   copies a company; each is a file, or server:NAME\n"
            "copybooks --check FILE          looks for damage");
    if (checks) {
        const std::string found = books::check_books(whole(names[0]));
        if (!found.empty()) return tell(names[0] + " is damaged: " + found);
        std::cout << names[0] << " is sound.\n";
        return 0;
    }
    std::string why;
    if (!books::copy_books(whole(names[0]), whole(names[1]), replaces, why))
        return tell(names[0] + " was not copied to " + names[1] + ": " + why);
    if (!why.empty()) return tell(names[0] + " was copied to " + names[1] + " as this computer last saw it: " + why), 0;
    std::cout << names[0] << " was copied to " << names[1] << ".\n";
    return 0;
}
