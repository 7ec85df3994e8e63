// Sends files to a partner's server.
#include "transfer.h"
#include "codepage.h"
#include "file.h"
#include "path.h"
#include "process.h"
#include "sending.h"
#include <curl/curl.h>
#include <filesystem>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <pwd.h>
#include <sstream>
#include <sys/stat.h>
#include <unistd.h>

namespace pf
{
namespace
{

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
    std::string plain_folder;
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
            place.folder += escaped(part) + "/", place.plain_folder += std::string(part) + "/";
    }
    return place;
}

std::string text_of(TEXT given) { return given ? to_utf8(static_cast<const char*>(given)) : std::string(); }

// ---- Servers. Who they are is kept at the first contact: another one under that name later gets nothing.

std::string list_of_servers(const char* name)
{
    if (headless()) return out_file(name);
    const char* const own = getenv("XDG_DATA_HOME");
    const passwd* const account = getpwuid(getuid());
    const std::string folder = own && *own == '/' ? own : account ? account->pw_dir + std::string("/.local/share") : "";
    std::error_code none;
    std::filesystem::create_directories(folder + "/quenvale", none);
    return folder + "/quenvale/" + name;
}

std::string key_of(X509* certificate)
{
    uchar hash[EVP_MAX_MD_SIZE];
    u32 size = 0;
    if (!certificate || !X509_pubkey_digest(certificate, EVP_sha256(), hash, &size)) return "";
    std::string text;
    for (u32 i = 0; i < size; ++i) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", hash[i]);
        text += digits;
    }
    return text;
}

struct Transfer {  // one try
    std::string host;
    bool (*goes_on)() = nullptr;
    bool is_other_server = false;
};

bool is_known(const Transfer& to, const std::string& key)
{
    static std::mutex one_at_a_time;
    const std::lock_guard lock(one_at_a_time);
    const std::string path = list_of_servers("known_servers");
    std::string known;
    read_whole(path, known);
    std::istringstream lines(known);
    for (std::string host, kept; lines >> host >> kept;)
        if (host == to.host) return kept == key;
    return replace_whole(path, known + to.host + " " + key + "\n", 0600);
}

int check_certificate(X509_STORE_CTX* chain, void* given)
{
    auto& to = *static_cast<Transfer*>(given);
    X509* const own = X509_STORE_CTX_get0_cert(chain);
    const std::string name = to.host.substr(0, to.host.find(':')), key = key_of(own);
    const bool is_vouched_for = X509_verify_cert(chain) == 1 && X509_check_host(own, name.c_str(), 0, 0, nullptr) == 1;
    if (is_vouched_for || (!key.empty() && is_known(to, key))) {
        X509_STORE_CTX_set_error(chain, X509_V_OK);
        return 1;
    }
    to.is_other_server = true;
    return 0;
}

CURLcode set_up_certificates(CURL*, void* context, void* to)
{
    SSL_CTX_set_cert_verify_callback(static_cast<SSL_CTX*>(context), check_certificate, to);
    return CURLE_OK;
}

int check_ssh_key(CURL*, const curl_khkey*, const curl_khkey*, curl_khmatch match, void* given)
{
    if (match == CURLKHMATCH_OK) return CURLKHSTAT_FINE;
    if (match == CURLKHMATCH_MISSING) return CURLKHSTAT_FINE_ADD_TO_FILE;
    static_cast<Transfer*>(given)->is_other_server = true;
    return CURLKHSTAT_REJECT;
}

// ---- Sending

int is_given_up(void* given, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
{
    const auto& to = *static_cast<Transfer*>(given);
    return to.goes_on && !to.goes_on();
}

struct Address {
    std::string scheme, host;
    bool is_ssh() const { return scheme == "sftp"; }
};

Address address_of(std::string server)
{
    Address to{"ftp", std::string(trimmed(server))};
    if (const size_t end = to.host.find("://"); end != to.host.npos) {
        to.scheme = to.host.substr(0, end);
        for (char& c : to.scheme) c = char(std::tolower(uchar(c)));
        to.host.erase(0, end + 3);
    }
    return to;
}

class Put
{
public:
    Put(const pf_sending& what, const Address& to, const Place& place)
        : handle_(curl_easy_init(), curl_easy_cleanup),
          file_(std::fopen(resolve(what.file).c_str(), "rbe"), std::fclose),
          to_(to),
          place_(place),
          user_(text_of(what.user)),
          password_(text_of(what.password)),
          transfer_{to.host, what.goes_on}
    {
    }

    bool run()
    {
        if (!handle_ || !file_) return false;
        const std::string passing = "~" + place_.name + ".TMP";
        code_ = put_as(passing, renames(passing));
        if (code_ != CURLE_QUOTE_ERROR) return code_ == CURLE_OK;
        code_ = put_as(place_.name, {removal_of(passing)});  // the server knows no other names for a file
        return code_ == CURLE_OK;
    }

    std::string why() const
    {
        if (transfer_.is_other_server) return "another server answers there";
        switch (code_) {
            case CURLE_COULDNT_RESOLVE_HOST:
                return "there is no server of that name";
            case CURLE_COULDNT_CONNECT:
                return "the server doesn't answer";
            case CURLE_LOGIN_DENIED:
                return "login denied";
            case CURLE_OPERATION_TIMEDOUT:
                return "the server has stopped answering";
            case CURLE_REMOTE_ACCESS_DENIED:
            case CURLE_REMOTE_FILE_NOT_FOUND:
                return "the login has no such folder there";
            case CURLE_USE_SSL_FAILED:
                return "the server offers no encryption";
            case CURLE_ABORTED_BY_CALLBACK:
                return "given up";
            default:
                return *reason_ ? reason_ : curl_easy_strerror(code_);
        }
    }

private:
    using Commands = std::vector<std::string>;

    // A partner may look at any moment, so the file gets its name when it is complete.
    Commands renames(const std::string& passing) const
    {
        const std::string folder = plain_folder();
        if (!to_.is_ssh()) return {"RNFR " + passing, "RNTO " + place_.name};
        return {"*rm \"" + folder + place_.name + "\"",
                "rename \"" + folder + passing + "\" \"" + folder + place_.name + "\""};
    }
    std::string removal_of(const std::string& name) const
    {
        return to_.is_ssh() ? "*rm \"" + plain_folder() + name + "\"" : "*DELE " + name;
    }
    std::string plain_folder() const { return place_.plain_folder; }

    CURLcode put_as(const std::string& name, const Commands& afterwards)
    {
        CURL* const h = handle_.get();
        std::rewind(file_.get());
        curl_easy_reset(h);
        const auto set = [h](auto option, auto value) { curl_easy_setopt(h, option, value); };
        const std::string scheme = to_.is_ssh() ? "sftp://" : "ftp://", home = to_.is_ssh() ? "/~/" : "/";
        const std::string url = scheme + to_.host + home + place_.folder + escaped(name);
        struct stat state {
        };
        fstat(fileno(file_.get()), &state);
        set(CURLOPT_URL, url.c_str());
        set(CURLOPT_USERNAME, user_.c_str());
        set(CURLOPT_PASSWORD, password_.c_str());
        set(CURLOPT_UPLOAD, 1L);
        set(CURLOPT_READDATA, file_.get());
        set(CURLOPT_INFILESIZE_LARGE, curl_off_t(state.st_size));
        set(CURLOPT_ERRORBUFFER, reason_);
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_CONNECTTIMEOUT, 30L);
        set(CURLOPT_SERVER_RESPONSE_TIMEOUT, 60L);
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);  // it would wait for ever for a server that has died
        set(CURLOPT_LOW_SPEED_TIME, 60L);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, is_given_up);
        set(CURLOPT_XFERINFODATA, &transfer_);
        const std::string known_hosts = list_of_servers("known_hosts");
        if (to_.is_ssh()) {
            set(CURLOPT_SSH_KNOWNHOSTS, known_hosts.c_str());
            set(CURLOPT_SSH_KEYFUNCTION, check_ssh_key);
            set(CURLOPT_SSH_KEYDATA, &transfer_);
        } else if (to_.scheme == "ftps") {
            set(CURLOPT_USE_SSL, long(CURLUSESSL_ALL));
            set(CURLOPT_SSL_VERIFYHOST, 0L);  // the name is looked at below, with the key
            set(CURLOPT_SSL_CTX_FUNCTION, set_up_certificates);
            set(CURLOPT_SSL_CTX_DATA, &transfer_);
        } else {
            set(CURLOPT_USE_SSL, long(CURLUSESSL_TRY));
            set(CURLOPT_SSL_VERIFYPEER, 0L);
            set(CURLOPT_SSL_VERIFYHOST, 0L);
        }
        curl_slist* list = nullptr;
        for (const std::string& command : afterwards) list = curl_slist_append(list, command.c_str());
        set(CURLOPT_POSTQUOTE, list);
        const CURLcode code = curl_easy_perform(h);
        curl_slist_free_all(list);
        return code;
    }

    const std::unique_ptr<CURL, void (*)(CURL*)> handle_;
    const std::unique_ptr<FILE, int (*)(FILE*)> file_;
    const Address to_;
    const Place place_;
    const std::string user_, password_;
    Transfer transfer_;
    CURLcode code_ = CURLE_READ_ERROR;
    char reason_[CURL_ERROR_SIZE] = "";
};

// What a run without a display leaves of it, unless it talks to a server of a test.
bool keep_copy(const Address& to, const std::string& file, const Place& place)
{
    const std::string path = out_file("ftp/" + escaped(to.host) + "/" + place.folder + place.name);
    std::error_code error;
    std::filesystem::copy_file(file, path, std::filesystem::copy_options::overwrite_existing, error);
    return !error;
}

bool put(const pf_sending& what, std::string& why)
{
    const std::string file = resolve(what.file);
    const Address to = address_of(text_of(what.server));
    const Place place = place_of(what.remote);
    if (file.empty() || access(file.c_str(), R_OK))
        why = "the file is not there";
    else if (place.name.empty() || to.host.empty())
        why = "there is no address to send it to";
    else if (to.scheme != "ftp" && to.scheme != "ftps" && to.scheme != "sftp")
        why = "nothing is sent by " + to.scheme;
    else if (headless() && to.host.substr(0, to.host.find(':')) != "localhost") {
        if (keep_copy(to, file, place)) return true;
        why = "no copy could be kept";
    } else {
        Put one(what, to, place);
        if (one.run()) return true;
        why = one.why();
    }
    return false;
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
    const auto text = [](TEXT given) { return std::string(given ? static_cast<const char*>(given) : ""); };
    auto connection = std::make_shared<Connection>();
    connection->server = text(server);
    connection->user = text(user);
    connection->password = text(password);
    return add(std::move(connection));
}

i32 FtpPutFileA(HINTERNET handle, TEXT local, TEXT remote, u32, u64)
{
    const auto to = get<Connection>(handle);
    if (!to) return 0;
    const pf_sending file{to->server.c_str(), to->user.c_str(), to->password.c_str(), local, remote, nullptr};
    std::string why;
    return put(file, why) ? 1 : fail(ERROR_NOT_ALLOWED);
}

i32 InternetCloseHandle(HINTERNET any) { return close_handle<Connection>(any); }

i32 pf_send(const pf_sending* file, BUF why, u32 size)
{
    std::string reason;
    if (put(*file, reason)) return 1;
    reason = from_utf8(reason);
    std::snprintf(static_cast<char*>(why), size, "%s", reason.c_str());
    return 0;
}
