// Sends files to a partner's server and fetches them.
#include "transfer.h"
#include "codepage.h"
#include "file.h"
#include "path.h"
#include "process.h"
#include <filesystem>
#include <unistd.h>

namespace pf
{
namespace
{

constexpr u32 longest_ms = 3600000;

struct Connection : Object {
    static constexpr Kind kind = Kind::connection;
    std::string server, user, password;
};

std::string escaped(std::string_view part)
{
    std::string result;
    for (const char c : part) {
        char code[4];
        std::snprintf(code, sizeof code, "%%%02X", uchar(c));
        result += std::isalnum(uchar(c)) || std::strchr("-._~", c) ? std::string(1, c) : code;
    }
    return result;
}

struct Place {
    std::string folder, name;  // the folder with its closing "/", escaped
};

Place place_of(TEXT remote)
{
    Place place;
    std::string path = to_utf8(static_cast<const char*>(remote));
    std::replace(path.begin(), path.end(), '\\', '/');
    std::erase_if(path, [](char c) { return uchar(c) < 32; });  // a line end would begin a command of its own
    std::string_view rest = path;
    while (!rest.empty()) {
        const size_t end = std::min(rest.find('/'), rest.size());
        const std::string_view part = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (part.empty() || part == "." || part == "..") continue;
        if (rest.empty())
            place.name = part;
        else
            place.folder += escaped(part) + "/";
    }
    return place;
}

u32 keep_copy(const Connection& to, const std::string& file, const Place& place)
{
    const std::string path = out_file("ftp/" + escaped(to.server) + "/" + place.folder + place.name);
    std::error_code error;
    std::filesystem::copy_file(file, path, std::filesystem::copy_options::overwrite_existing, error);
    return error ? u32(ERROR_NOT_ALLOWED) : 0;
}

// A partner may look at any moment, so the file gets its name when it is complete, if the server allows that.
u32 put(const Connection& to, const std::string& file, const Place& place)
{
    const std::string folder = "ftp://" + to.server + "/" + place.folder, passing = "~" + place.name + ".TMP";
    const std::string common = "user = " + option_text(to.user + ":" + to.password) +
                               "upload-file = " + option_text(file) +
                               "ssl\nsilent\nconnect-timeout = 30\nspeed-time = 60\nspeed-limit = 1\n";
    const std::string renamed = "url = " + option_text(folder + escaped(passing)) +
                                "quote = " + option_text("-RNFR " + passing) +
                                "quote = " + option_text("-RNTO " + place.name);
    if (!transfer(common + renamed, longest_ms)) return 0;
    return transfer(
        common + "url = " + option_text(folder + escaped(place.name)) + "quote = " + option_text("-*DELE " + passing),
        longest_ms);
}

}  // namespace

PrivateFile::PrivateFile() : path(settings().temp + "/send-XXXXXX")
{
    const int made = mkstemp(path.data());
    if (made >= 0) close(made);
}
PrivateFile::~PrivateFile() { unlink(path.c_str()); }

std::string option_text(std::string_view text)
{
    std::string result = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') result += '\\';
        if (c != '\n' && c != '\r') result += c;
    }
    return result + "\"\n";
}

u32 carried_out(const Command& command, u32 ms)
{
    std::string output;
    return read_program(command, output, ms) ? 0 : u32(ERROR_NOT_ALLOWED);
}

u32 transfer(const std::string& options, u32 ms)
{
    const PrivateFile file;
    if (!replace_whole(file.path, options, 0600)) return error_of_errno();
    return carried_out({"curl", "--config", file.path}, ms);
}

}  // namespace pf

using namespace pf;

HINTERNET InternetOpenA(TEXT, u32, TEXT, TEXT, u32) { return add(std::make_shared<Connection>()); }

HINTERNET InternetConnectA(HINTERNET session, TEXT server, u16, TEXT user, TEXT password, u32, u32, u64)
{
    if (!get<Connection>(session)) return 0;
    const auto text = [](TEXT given) { return given ? to_utf8(static_cast<const char*>(given)) : std::string(); };
    auto connection = std::make_shared<Connection>();
    connection->server = trimmed(text(server));
    if (connection->server.starts_with("ftp://")) connection->server.erase(0, 6);
    connection->user = text(user);
    connection->password = text(password);
    return add(std::move(connection));
}

i32 FtpPutFileA(HINTERNET handle, TEXT local, TEXT remote, u32, u64)
{
    const auto connection = get<Connection>(handle);
    if (!connection) return 0;
    const std::string file = resolve(local);
    const Place place = place_of(remote);
    if (file.empty()) return 0;
    if (place.name.empty() || connection->server.empty()) return fail(ERROR_BAD_ARGUMENT);
    const bool pretend = headless() && connection->server != "localhost";
    const u32 error = pretend ? keep_copy(*connection, file, place) : put(*connection, file, place);
    return error ? fail(error) : 1;
}

i32 InternetCloseHandle(HINTERNET any) { return close_handle<Connection>(any); }
