#include "printer.h"
#include "codepage.h"
#include "process.h"
#include "settings.h"
#include <mutex>

namespace pf
{
namespace
{

constexpr std::string_view usual_pdf = "PDF995", usual_ini = "C:\\pdf995\\res\\pdf995.ini";
constexpr u32 fresh_ms = 5000;

struct Known {
    std::vector<Destination> all;
    std::string first;
    u32 time = 0;
    bool there = false;
};
std::mutex known_mutex;  // never held while a program runs or a fault can strike
Known known;

std::vector<std::string> output_lines(const Command& command)
{
    std::vector<std::string> lines;
    std::string text;
    if (is_installed(command[0]) && !read_program(command, text, 3000)) return lines;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        if (end) lines.push_back(text.substr(0, end));
        text.erase(0, end + 1);
    }
    return lines;
}

void add_own(std::vector<Destination>& list)
{
    for (const IniLine& line : settings().lines) {
        if (!same_name(line.section, "printers")) continue;
        const size_t comma = std::min(line.value.find(','), line.value.size());
        const std::string_view form = trimmed(std::string_view(line.value).substr(0, comma));
        const std::string target(trimmed(std::string_view(line.value).substr(std::min(comma + 1, line.value.size()))));
        const bool is_folder = same_name(form, "folder");
        if (is_folder || same_name(form, "pdf"))
            list.push_back({is_folder ? Destination::folder : Destination::pdf, from_utf8(line.key), target});
    }
    const auto is_pdf = [](const Destination& d) { return d.form == Destination::pdf; };
    if (std::none_of(list.begin(), list.end(), is_pdf))
        list.push_back({Destination::pdf, std::string(usual_pdf), std::string(usual_ini)});
}

Known look_around()
{
    Known found;
    found.there = true;
    found.time = timeGetTime();
    if (headless()) {
        found.all.push_back({Destination::folder, "TEST", ""});
    } else {
        for (const std::string& name : output_lines({"lpstat", "-e"}))
            found.all.push_back({Destination::queue, from_utf8(name), name});
        for (const std::string& line : output_lines({"lpstat", "-d"}))
            if (const size_t colon = line.find(": "); colon != line.npos)
                found.first = from_utf8(line.substr(colon + 2));
    }
    add_own(found.all);
    if (found.first.empty()) found.first = found.all[0].name;
    return found;
}

Known current()
{
    {
        std::lock_guard guard(known_mutex);
        if (known.there && timeGetTime() - known.time < fresh_ms) return known;
    }
    Known found = look_around();
    std::lock_guard guard(known_mutex);
    return known = std::move(found);
}

}  // namespace

std::vector<Destination> destinations() { return current().all; }
std::string default_destination() { return current().first; }

}  // namespace pf

using namespace pf;

i32 EnumPrintersA(u32, TEXT, u32, BUF buffer, u32 size, u32* needed, u32* count)
{
    const auto list = destinations();
    u64 bytes = 0;
    for (const Destination& to : list) bytes += sizeof(PRINTER_INFO_4A) + to.name.size() + 1;
    *needed = u32(bytes);
    *count = 0;
    if (size < bytes) return fail(ERROR_BAD_ARGUMENT);
    auto* record = static_cast<PRINTER_INFO_4A*>(buffer);
    char* text = reinterpret_cast<char*>(record + list.size());
    for (const Destination& to : list) {
        record[(*count)++].pPrinterName = text;
        text = std::copy_n(to.name.c_str(), to.name.size() + 1, text);
    }
    return 1;
}

i32 OpenPrinterA(TEXT name, HANDLE* handle, const void*)
{
    for (const Destination& to : destinations()) {
        if (!same_name(to.name, static_cast<const char*>(name))) continue;
        auto printer = std::make_shared<Printer>();
        printer->to = to;
        *handle = add(std::move(printer));
        return *handle != 0;
    }
    *handle = 0;
    return fail(ERROR_NO_PRINTER);
}

i32 ClosePrinter(HANDLE printer) { return close_handle<Printer>(printer); }
