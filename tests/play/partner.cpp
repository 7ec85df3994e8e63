// Starts a server of files, and stands before it: a connection can be cut where a test wants it.
#include "partner.h"
#include "system.h"
#include <arpa/inet.h>
#include <csignal>
#include <crypt.h>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <grp.h>
#include <poll.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

constexpr const char* packages =
    "proftpd-core proftpd-mod-crypto libmemcached11 libmemcachedutil2 libhashkit2 libhiredis0.14 libpcre2-posix3 "
    "libsodium23";

void need_tools(const std::string& tools)
{
    fs::create_directories(tools);
    const int lock = open((tools + "/fetching").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    flock(lock, LOCK_EX);
    if (!fs::exists(tools + "/usr/sbin/proftpd")) {
        const std::string fetch = "cd '" + tools + "' && apt-get download " + packages +
                                  " >fetched.log 2>&1 && for p in *.deb; do dpkg-deb -x $p . || exit 1; done";
        if (std::system(fetch.c_str()))
            throw LeftOut{"there is no server of files here; see " + tools + "/fetched.log"};
    }
    close(lock);
}

sockaddr_in place(int port)
{
    sockaddr_in at{};
    at.sin_family = AF_INET;
    at.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    at.sin_port = htons(uint16_t(port));
    return at;
}

int bound(int port)
{
    const int made = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), on = 1;
    setsockopt(made, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    const sockaddr_in at = place(port);
    if (bind(made, reinterpret_cast<const sockaddr*>(&at), sizeof at)) throw Miss{"a free port", std::strerror(errno)};
    return made;
}

// None that a connection could get by itself while the server is off; and players at the same time have their own.
int free_port()
{
    static int next = 12000 + getpid() % 5000 * 4;
    for (int tries = 0;; ++tries) try {
            close(bound(next));
            return next++;
        } catch (const Miss&) {
            if (tries == 1000) throw;
            ++next;
        }
}

int connected(int port)
{
    const int made = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const sockaddr_in at = place(port);
    if (!connect(made, reinterpret_cast<const sockaddr*>(&at), sizeof at)) return made;
    close(made);
    return -1;
}

}  // namespace

PartnerServer::~PartnerServer() { stop(); }

int PartnerServer::port()
{
    if (!port_) port_ = free_port();
    return port_;
}

void PartnerServer::add_login(const std::string& name, const std::string& home)
{
    for (const char* below : {"/updates", "/photos"}) fs::create_directories(home + below);
    const char* const secret = crypt("secret", "$6$partners$");
    users_ += name + ":" + secret + ":" + std::to_string(getuid()) + ":" + std::to_string(getgid()) + "::" + home +
              ":/bin/sh\n";
}

void PartnerServer::start(const std::string& folder)
{
    if (process_) return;
    need_tools(tools_);
    folder_ = folder;
    fs::create_directories(folder);
    own_port_ = free_port();
    std::ofstream(folder + "/users") << users_;
    fs::permissions(folder + "/users", fs::perms::owner_read | fs::perms::owner_write);
    const passwd* const me = getpwuid(getuid());
    const group* const mine = getgrgid(getgid());
    std::ofstream(folder + "/proftpd.conf")
        << "User " << (me ? me->pw_name : "nobody") << "\nGroup " << (mine ? mine->gr_name : "nogroup")
        << "\nControlsEngine off\nServerType standalone\nDefaultAddress 127.0.0.1\nPort " << own_port_
        << "\nSocketBindTight on\nUseReverseDNS off\nDelayEngine off\nTransferLog none\nWtmpLog off\nPidFile " << folder
        << "/pid\nScoreboardFile " << folder << "/scoreboard\nSystemLog " << folder
        << "/log\nAuthOrder mod_auth_file.c\nAuthUserFile " << folder
        << "/users\nRequireValidShell off\nAllowOverwrite on\n"
        << (getuid() ? "" : "RootLogin on\n");
    process_ = fork();
    if (!process_) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        const std::string libraries = tools_ + "/usr/lib/x86_64-linux-gnu:" + tools_ + "/usr/lib";
        setenv("LD_LIBRARY_PATH", libraries.c_str(), 1);
        const int out = open((folder + "/out").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
        dup2(out, 1);
        dup2(out, 2);
        const std::string program = tools_ + "/usr/sbin/proftpd", settings = folder + "/proftpd.conf";
        execl(program.c_str(), program.c_str(), "-n", "-c", settings.c_str(), nullptr);
        _exit(127);
    }
    for (Patience patience;;) {
        if (const int there = connected(own_port_); there >= 0) {
            close(there);
            break;
        }
        if (patience.ends()) throw Miss{"a server of files", "it does not start; see " + folder + "/out"};
        usleep(50'000);
    }
    listen_there();
}

void PartnerServer::listen_there()
{
    listener_ = bound(port());
    listen(listener_, 8);
    ends_ = false;
    thread_ = std::thread([this] { serve(); });
}

void PartnerServer::stop()
{
    if (!process_) return;
    ends_ = true;
    thread_.join();
    close(listener_);
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
    process_ = 0;
}

void PartnerServer::serve()
{
    std::vector<std::thread> connections;
    while (!ends_) {
        pollfd next{listener_, POLLIN, 0};
        if (poll(&next, 1, 50) <= 0) continue;
        const int client = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        if (client >= 0) connections.emplace_back([this, client] { pass_on(client); });
    }
    for (std::thread& connection : connections) connection.join();
}

void PartnerServer::pass_on(int client)
{
    const int server = connected(own_port_);
    pollfd both[] = {{client, POLLIN, 0}, {server, POLLIN, 0}};
    bool is_cut = server < 0;
    while (!ends_ && !is_cut) {
        if (poll(both, 2, 50) <= 0) continue;
        for (const int from : {0, 1}) {
            if (!both[from].revents || is_cut) continue;
            char text[4096];
            const ssize_t got = read(both[from].fd, text, sizeof text);
            is_cut = got <= 0 || write(both[1 - from].fd, text, size_t(got)) != got;
            const bool names_it = !from && got >= 4 && !std::memcmp(text, "RNTO", 4);
            if (names_it && forgets_.exchange(false)) {
                is_cut = read(server, text, sizeof text) > 0;  // done there, and nobody hears of it
            }
        }
    }
    close(client);
    if (server >= 0) close(server);
}
