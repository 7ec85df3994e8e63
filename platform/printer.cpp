// Printers of this machine and what they can do.
#include "printer.h"
#include "codepage.h"
#include "process.h"
#include "file.h"
#include "settings.h"
#include <mutex>
#include <unistd.h>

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
    if (!is_installed(command[0]) || !read_program(command, text, 3000)) return lines;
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
            list.push_back(
                {is_folder ? Destination::folder : Destination::pdf, from_utf8(line.key), from_utf8(target)});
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

bool find_destination(TEXT name, Destination& found)
{
    for (Destination& printer : destinations()) {
        if (!name || !same_name(printer.name, static_cast<const char*>(name))) continue;
        found = std::move(printer);
        return true;
    }
    return fail(ERROR_NO_PRINTER);
}

// A queue names its sources in a line "InputSlot/Media Source: *Auto Tray1 Manual".
static std::vector<std::string> ask_for_bins(const Destination& printer)
{
    std::vector<std::string> bins{"Automatic"};
    for (const std::string& line : output_lines({"lpoptions", "-p", printer.target, "-l"})) {
        if (!line.starts_with("InputSlot")) continue;
        std::string_view rest = std::string_view(line).substr(std::min(line.find(": "), line.size() - 1) + 1);
        while (!(rest = trimmed(rest)).empty()) {
            const size_t end = std::min(rest.find(' '), rest.size());
            std::string_view bin = rest.substr(0, end);
            rest.remove_prefix(end);
            if (bin.starts_with('*')) bin.remove_prefix(1);
            if (!same_name(bin, "Auto")) bins.emplace_back(bin);
        }
    }
    return bins;
}

// A printer that sleeps answers late, or only once it has been asked. Whoever has heard how many bins there are gets no
// more of them with the next call: that had no room for them.
std::vector<std::string> bins_of(const Destination& printer)
{
    if (printer.form != Destination::queue) return {"Automatic"};
    struct Bins {
        std::vector<std::string> names;
        u32 used = 0;
    };
    static std::map<std::string, Bins> all;
    const auto bins = [&]() -> Bins& { return all[printer.target]; };
    {
        std::lock_guard guard(known_mutex);
        const u32 now = timeGetTime();
        if (!bins().names.empty() && now - std::exchange(bins().used, now) < fresh_ms) return bins().names;
    }
    std::vector<std::string> names = ask_for_bins(printer);
    std::lock_guard guard(known_mutex);
    if (names.size() > 1 || bins().names.empty()) bins().names = std::move(names);
    bins().used = timeGetTime();
    return bins().names;
}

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
    auto printer = std::make_shared<Printer>();
    *handle = 0;
    if (!find_destination(name, printer->to)) return 0;
    *handle = add(std::move(printer));
    return *handle != 0;
}

i32 ClosePrinter(HANDLE printer) { return close_handle<Printer>(printer); }

i32 GetPrinterA(HANDLE handle, u32, BUF buffer, u32 size, u32* needed)
{
    const auto printer = get<Printer>(handle);
    if (!printer) return 0;
    *needed = sizeof(PRINTER_INFO_2A) + sizeof(DEVMODEA);
    if (size < *needed) return fail(ERROR_BAD_ARGUMENT);
    auto* record = static_cast<PRINTER_INFO_2A*>(buffer);
    record->pDevMode = reinterpret_cast<DEVMODEA*>(record + 1);
    *record->pDevMode = usual_settings();
    return 1;
}

i32 DeviceCapabilitiesA(TEXT name, TEXT, u32 what, BUF buffer, const DEVMODEA*)
{
    Destination printer;
    if (!find_destination(name, printer)) return -1;
    const auto bins = bins_of(printer);
    constexpr size_t name_size = 24;
    for (size_t i = 0; buffer && i < bins.size(); ++i) {
        if (what == DC_BINNAMES)
            std::snprintf(static_cast<char*>(buffer) + i * name_size, name_size, "%s", bins[i].c_str());
        else if (what == DC_BINS)
            static_cast<u16*>(buffer)[i] = u16(i ? first_bin + i - 1 : automatic_bin);
    }
    return what == DC_BINS || what == DC_BINNAMES ? i32(bins.size()) : 0;
}

// ---- Bytes that only the device understands: opening a drawer, cutting a receipt

u32 StartDocPrinterA(HANDLE handle, u32, const void*)
{
    const auto printer = get<Printer>(handle);
    if (!printer) return 0;
    printer->raw.clear();
    printer->open = true;
    return 1;
}

i32 StartPagePrinter(HANDLE handle) { return get<Printer>(handle) != nullptr; }
i32 EndPagePrinter(HANDLE handle) { return get<Printer>(handle) != nullptr; }

i32 WritePrinter(HANDLE handle, TEXT bytes, u32 count, u32* put)
{
    const auto printer = get<Printer>(handle);
    if (put) *put = 0;
    if (!printer) return 0;
    if (!printer->open) return fail(ERROR_BAD_ARGUMENT);
    printer->raw.append(static_cast<const char*>(bytes), count);
    if (put) *put = count;
    return 1;
}

i32 EndDocPrinter(HANDLE handle)
{
    const auto printer = get<Printer>(handle);
    if (!printer) return 0;
    if (!std::exchange(printer->open, false)) return fail(ERROR_BAD_ARGUMENT);
    const std::string bytes = std::exchange(printer->raw, {});
    if (bytes.empty()) return 1;
    std::string file = settings().temp + "/print-XXXXXX";
    const int made = mkstemp(file.data());
    if (made < 0) return fail(error_of_errno());
    close(made);
    const u32 error = replace_whole(file, bytes, 0600) ? deliver_raw(printer->to, file) : error_of_errno();
    unlink(file.c_str());
    return error ? fail(error) : 1;
}
