// Where finished documents go: a queue, a folder, or the file and the mail that the PDF printer's ini file names.
#include "codepage.h"
#include "file.h"
#include "path.h"
#include "printer.h"
#include "process.h"
#include "sending.h"
#include "transfer.h"
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace pf
{
namespace
{

constexpr u32 queue_ms = 15000, mail_ms = 120000;

bool copy_whole(const std::string& from, const std::string& to, u32 mode)
{
    std::string bytes;
    return read_whole(from, bytes) && replace_whole(to, bytes, mode);
}

// print/001.pdf and on: whatever printer was chosen, a run without a display keeps its documents.
u32 keep(const std::string& file, const char* form)
{
    for (u32 number = 1; number < 1000; ++number) {
        char name[20];
        std::snprintf(name, sizeof name, form, number);
        const std::string path = out_file(name);
        const int made = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (made < 0) continue;
        ::close(made);
        return copy_whole(file, path, 0600) ? 0 : error_of_errno();
    }
    return ERROR_DISK_FULL;
}

// A document's name may hold anything; a file's may not.
std::string file_name(const std::string& title)
{
    std::string name = trimmed(title).empty() ? std::string("Document") : std::string(trimmed(title));
    for (char& c : name)
        if (uchar(c) < 32 || std::strchr("\\/:*?\"<>|", c)) c = '-';
    if (name[0] == '.') name[0] = '-';
    return name.substr(0, 100);
}

// Earlier documents of that name stay, also one that another station writes into the folder at the same moment: only
// one of them can make the file. It is there when it is whole, so that nobody who is killed leaves an empty one.
u32 copy_to_new(const std::string& file, const std::string& folder, const std::string& title, const char* extension,
                std::string* made = nullptr)
{
    std::string bytes;
    if (!read_whole(file, bytes)) return error_of_errno();
    const std::string name = folder + "/" + to_utf8(file_name(title));
    for (u32 number = 1;; ++number) {
        const std::string path = name + (number > 1 ? " (" + std::to_string(number) + ")" : "") + extension;
        if (!access(path.c_str(), F_OK)) continue;
        if (write_new(path, bytes, 0644)) {
            if (made) *made = path;
            return 0;
        }
        if (errno != EEXIST) return error_of_errno();
    }
}

std::string parameter(const std::string& ini, const char* key)
{
    char value[1000];
    GetPrivateProfileStringA("Parameters", key, "", value, sizeof value, ini.c_str());
    return value;
}

void add_option(Command& command, const std::string& option)
{
    command.push_back("-o");
    command.push_back(option);
}

std::string base64(std::string_view bytes)
{
    constexpr char signs[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const size_t count = std::min<size_t>(3, bytes.size() - i);
        u32 group = 0;
        for (size_t k = 0; k < 3; ++k) group = group << 8 | (k < count ? uchar(bytes[i + k]) : 0u);
        for (size_t k = 0; k < 4; ++k) text += k <= count ? signs[group >> (18 - 6 * k) & 63] : '=';
        if (i % 57 == 54) text += "\r\n";
    }
    return text;
}

std::string encoded(const std::string& text)  // for a header line
{
    std::string header;
    const std::string utf8 = to_utf8(text);
    for (size_t i = 0; i < utf8.size();) {
        size_t count = std::min<size_t>(42, utf8.size() - i);
        while (count > 1 && i + count < utf8.size() && (uchar(utf8[i + count]) & 0xC0) == 0x80) --count;
        header += (header.empty() ? "=?UTF-8?B?" : "\r\n =?UTF-8?B?") + base64(utf8.substr(i, count)) + "?=";
        i += count;
    }
    return header;
}

std::string address(std::string text)  // one line, and nothing that could end it
{
    std::erase_if(text, [](char c) { return uchar(c) < 33 || c == '<' || c == '>' || c == '"' || uchar(c) > 126; });
    return text;
}

// "a@b.example,c@d.example": the server takes each by itself, or refuses the whole letter.
std::vector<std::string> addresses(const std::string& list)
{
    std::vector<std::string> all;
    for (size_t at = 0; at < list.size();) {
        const size_t end = std::min(list.find_first_of(",; ", at), list.size());
        if (std::string one = address(list.substr(at, end - at)); one.find('@') != one.npos) all.push_back(one);
        at = end + 1;
    }
    return all;
}

std::string date_line()
{
    const time_t now = time(nullptr);
    tm parts{};
    localtime_r(&now, &parts);
    char text[60];
    strftime(text, sizeof text, "Date: %a, %d %b %Y %H:%M:%S %z\r\n", &parts);
    return text;
}

std::string text_letter(const pf_letter& of, const std::string& from, const std::string& to)
{
    const auto text = [](TEXT given) { return std::string(given ? static_cast<const char*>(given) : ""); };
    return date_line() + "From: <" + from + ">\r\nTo: <" + to + ">\r\nSubject: " + encoded(text(of.subject)) +
           "\r\nMIME-Version: 1.0\r\nContent-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: base64" +
           "\r\n\r\n" + base64(to_utf8(text(of.body))) + "\r\n";
}

std::string letter(const std::string& ini, const std::string& file, std::string name, const std::string& from,
                   const std::vector<std::string>& to)
{
    std::string pages, body;
    read_whole(file, pages);
    const std::string text = resolve(ini.substr(0, ini.find_last_of("\\/") + 1) + "utilit~1\\email.txt");
    if (!text.empty()) read_whole(text, body);
    name = file_name(name);
    std::string readers;
    for (const std::string& one : to) readers += (readers.empty() ? "<" : ", <") + one + ">";
    const std::string part = "=_quenvale_part";
    return date_line() + "From: <" + from + ">\r\nTo: " + readers +
           "\r\nSubject: " + encoded(parameter(ini, "Email Subject")) +
           "\r\nMIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=\"" + part + "\"\r\n\r\n--" + part +
           "\r\nContent-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: base64\r\n\r\n" +
           base64(to_utf8(body)) + "\r\n--" + part + "\r\nContent-Type: application/pdf; name=\"" + address(name) +
           "\"\r\nContent-Disposition: attachment; filename=\"" + address(name) +
           "\"\r\nContent-Transfer-Encoding: base64\r\n\r\n" + base64(pages) + "\r\n--" + part + "--\r\n";
}

}  // namespace

std::string pdf_output(const std::string& ini) { return parameter(ini, "Output File"); }

u32 send_by_mail(const std::string& ini, const std::string& file, const std::string& name)
{
    const std::string from = address(parameter(ini, "Email From Address")),
                      server = address(parameter(ini, "Email Server"));
    std::vector<std::string> to = addresses(parameter(ini, "Email Recipient Address"));
    if (to.empty()) return ERROR_BAD_ARGUMENT;
    const std::string text = letter(ini, file, name, from, to);
    if (headless()) {
        const PrivateFile kept;
        return replace_whole(kept.path, text, 0600) ? keep(kept.path, "mail/%03u.eml") : error_of_errno();
    }
    const PrivateFile mail;
    std::string options = "url = " + option_text("smtp://" + server) + "ssl\nmail-from = " + option_text(from) +
                          "upload-file = " + option_text(mail.path) + "connect-timeout = 30\nsilent\n";
    for (const std::string& copy : addresses(parameter(ini, "Email BCC"))) to.push_back(copy);
    for (const std::string& one : to) options += "mail-rcpt = " + option_text(one);
    const std::string user = to_utf8(parameter(ini, "Email User Name"));
    if (!user.empty()) options += "user = " + option_text(user + ":" + to_utf8(parameter(ini, "Email Password")));
    return replace_whole(mail.path, text, 0600) ? transfer(options, mail_ms) : error_of_errno();
}

u32 print_to_pdf(const Destination& to, const std::string& file, const std::string& title)
{
    const std::string& ini = to.target;
    std::string target;
    if (to.output.empty()) {
        if (const u32 error = copy_to_new(file, settings().documents, title, ".pdf", &target)) return error;
    } else {
        target = resolve(to.output, true);
        if (target.empty()) return GetLastError();
        if (!copy_whole(file, target, 0644)) return error_of_errno();
    }
    if (parameter(ini, "Email") == "1") {
        const std::string answer =
            std::to_string(send_by_mail(ini, file, from_utf8(target.substr(target.rfind('/') + 1))));
        WritePrivateProfileStringA("Parameters", "SMTP Return Code", answer.c_str(), ini.c_str());
    }
    if (parameter(ini, "Autolaunch") == "1")
        CreateProcessA("", ("\"/o\" \"" + name_of(target) + "\"").c_str(), nullptr, nullptr, 0, 0, nullptr, nullptr,
                       nullptr, nullptr);
    return 0;
}

u32 deliver(const Destination& to, const std::string& file, const std::string& title, const DEVMODEA& settings)
{
    if (headless()) {
        const u32 error = keep(file, "print/%03u.pdf");
        if (error || to.form != Destination::pdf) return error;
    }
    if (to.form == Destination::pdf) return print_to_pdf(to, file, title);
    if (to.form == Destination::folder) {
        if (headless()) return 0;
        const std::string folder = resolve(to.target);
        if (folder.empty()) return GetLastError();
        return copy_to_new(file, folder, title, ".pdf");
    }
    Command command{"lp", "-s", "-d", to.target, "-t", to_utf8(title), "-n", std::to_string(settings.dmCopies)};
    if (settings.dmCollate) add_option(command, "collate=true");
    add_option(command, "print-quality=" + std::to_string(settings.dmPrintQuality <= -4   ? 5
                                                          : settings.dmPrintQuality == -3 ? 4
                                                                                          : 3));
    // By this form a queue looks for its own paper of that size first. "Custom" would ask for a special one.
    char media[60];
    std::snprintf(media, sizeof media, "media=custom_page_%.1fx%.1fmm", settings.dmPaperWidth / 10.0,
                  settings.dmPaperLength / 10.0);
    add_option(command, media);
    const auto bins = bins_of(to);
    const size_t bin = size_t(settings.dmDefaultSource - first_bin + 1);
    if (settings.dmDefaultSource >= first_bin && bin < bins.size()) add_option(command, "InputSlot=" + bins[bin]);
    std::string_view own = settings.pfOptions;
    while (!(own = trimmed(own)).empty()) {
        const size_t end = std::min(own.find(' '), own.size());
        add_option(command, std::string(own.substr(0, end)));
        own.remove_prefix(end);
    }
    command.insert(command.end(), {"--", file});
    return carried_out(command, queue_ms);
}

u32 deliver_raw(const Destination& to, const std::string& file)
{
    if (headless()) return keep(file, "print/%03u.raw");
    if (to.form == Destination::queue)
        return carried_out({"lp", "-s", "-d", to.target, "-o", "raw", "--", file}, queue_ms);
    const std::string folder = to.form == Destination::folder ? resolve(to.target) : settings().documents;
    if (folder.empty()) return GetLastError();
    return copy_to_new(file, folder, "Device", ".raw");
}

}  // namespace pf

using namespace pf;

i32 pf_send_letter(const pf_letter* given)
{
    const auto text = [](TEXT of) { return std::string(of ? static_cast<const char*>(of) : ""); };
    const std::string from = address(text(given->from)), to = address(text(given->to));
    if (to.find('@') == to.npos) return 0;
    const PrivateFile mail;
    if (!replace_whole(mail.path, text_letter(*given, from, to), 0600)) return 0;
    if (headless()) return !keep(mail.path, "mail/%03u.eml");
    std::string options = "url = " + option_text("smtp://" + address(text(given->server))) +
                          "ssl\nmail-from = " + option_text(from) + "mail-rcpt = " + option_text(to) +
                          "upload-file = " + option_text(mail.path) + "connect-timeout = 30\nsilent\n";
    if (!text(given->user).empty())
        options += "user = " + option_text(to_utf8(text(given->user)) + ":" + to_utf8(text(given->password)));
    return !transfer(options, mail_ms);
}
