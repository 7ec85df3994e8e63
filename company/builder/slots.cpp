// Learns from the record headers what a file's slots are called.
#include "slots.h"
#include "source.h"
#include <fstream>
#include <regex>

static std::string headers = "include/rec";

void set_headers_folder(const std::string& folder) { headers = folder; }

static record_layout read_layout(const std::string& space)
{
    std::ifstream in(headers + "/" + space + ".h");
    if (!in) throw refused("no record file is called " + space);
    record_layout layout;
    auto kind = slot::field;
    std::string line, statement;
    static const std::regex constant("(\\w+) = (-?(?:0x)?[0-9A-Fa-f]+)"), inherited("using namespace rec::(\\w+)");
    while (std::getline(in, line)) {
        if (line.rfind("// Fields", 0) == 0) kind = slot::field;
        if (line.rfind("// Relations", 0) == 0) kind = slot::relation;
        if (line.rfind("// Fixed", 0) == 0) kind = slot::fixed;
        if (line.rfind("// Lines", 0) == 0) kind = slot::constant;
        std::smatch found;
        if (std::regex_search(line, found, inherited)) layout = read_layout(found[1]);
        line.resize(std::min(line.find("//"), line.size()));
        if (statement.empty() && line.rfind("constexpr int ", 0) != 0) continue;
        statement += line;
        if (statement.find(';') == statement.npos) continue;
        for (std::sregex_iterator i(statement.begin(), statement.end(), constant), end; i != end; ++i) {
            std::string name = (*i)[1];
            int value = int(strtol((*i)[2].str().c_str(), nullptr, 0));
            if (value < 0) kind = slot::fixed;
            bool is_width = name.size() > 2 && name.compare(name.size() - 2, 2, "_w") == 0;
            auto fixed = layout.slots.find(name.substr(0, name.size() - 2));
            if (name == "file")
                layout.file = value;
            else if (is_width && fixed != layout.slots.end())
                fixed->second.width = value;
            else if (kind == slot::constant || (kind == slot::fixed && value >= 0))
                layout.constants[name] = value;
            else
                layout.slots[name] = {kind, value, 0};
        }
        statement.clear();
    }
    return layout;
}

const record_layout& layout_of(const std::string& space)
{
    static std::map<std::string, record_layout> known;
    auto found = known.find(space);
    return found != known.end() ? found->second : known.emplace(space, read_layout(space)).first->second;
}
