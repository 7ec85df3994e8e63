// The settings file of the installation, and how this run was started.
#pragma once
#include "platform.h"

namespace pf
{

struct IniLine {
    std::string section, key, value;  // as written, blanks and quotes taken off
};

struct Settings {
    std::string file, folder;  // the settings file, in the machine's form like every path here
    std::vector<IniLine> lines;
    std::string drives[26];  // empty = no such drive
    std::string documents, temp;
    std::string damage;  // what could not be read, for the person who starts the system

    const std::string* find(std::string_view section, std::string_view key) const;
};

const Settings& settings();
const Settings& load_settings();  // reads the file again

bool headless();                              // KAV_HEADLESS=1
std::string out_file(std::string_view name);  // below KAV_OUT, where a headless run leaves what it would have done
void log_line(std::string_view file, std::string_view line);

bool same_name(std::string_view a, std::string_view b);  // letter case ignored
std::string_view trimmed(std::string_view text);
std::vector<IniLine> parse_ini(std::string_view text, std::string* damage);
bool read_whole(const std::string& path, std::string& bytes);
std::string machine_folder_of_program();

}  // namespace pf
