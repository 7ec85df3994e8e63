// Reads what the system sends to the devices of a till.
#include "till.h"
#include "system.h"
#include <cstdlib>
#include <filesystem>
#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

constexpr int pause_us = 100'000;

Till::~Till()
{
    scale_ = {};
    if (pole_ >= 0) close(pole_);
    if (!socket_.empty()) unlink(socket_.c_str());
}

std::string Till::open_pole()
{
    socket_ = std::filesystem::temp_directory_path().string() + "/pole-" + std::to_string(getpid());
    plug_pole();
    return socket_;
}

void Till::plug_pole()
{
    pole_ = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (pole_ < 0 || grantpt(pole_) || unlockpt(pole_)) throw Miss{"a pseudo-terminal", "there is none"};
    unlink(socket_.c_str());
    if (symlink(ptsname(pole_), socket_.c_str())) throw Miss{"a link " + socket_, "it can't be made"};
}

void Till::unplug_pole()
{
    close(pole_);
    pole_ = -1;
}

void Till::type_at_pole(const std::string& line)
{
    termios now{};
    for (Patience patience; !tcgetattr(pole_, &now) && now.c_lflag & ECHO && !patience.ends();)
        usleep(pause_us);  // not open yet
    send(line);
}

void Till::send(const std::string& line)
{
    const std::string whole = line + "\r";
    if (write(pole_, whole.data(), whole.size()) != ssize_t(whole.size()))
        throw Miss{"a terminal", "it is switched off"};
}

// At 9600 baud, so whoever begins to listen does so anywhere in a line.
void Till::send_on(const std::string& line)
{
    close(open(socket_.c_str(), O_RDWR | O_NOCTTY));  // from now on it tells whether somebody listens
    scale_ = std::jthread([pole = pole_, whole = line + "\r\n"](const std::stop_token& ends) {
        for (size_t at = 0; !ends.stop_requested(); at = (at + 1) % whole.size(), usleep(1000)) {
            pollfd heard{pole, POLLOUT, 0};
            if (poll(&heard, 1, 0) > 0 && !(heard.revents & POLLHUP) && write(pole, &whole[at], 1) < 0) return;
        }
    });
}

void Till::expect_on_pole(std::string_view part)
{
    for (Patience patience; !patience.ends(); usleep(pause_us)) {
        char text[4096];
        for (ssize_t got; (got = read(pole_, text, sizeof text)) > 0;) shown_.append(text, size_t(got));
        if (shown_.find(part) == shown_.npos) continue;
        shown_.clear();
        return;
    }
    throw Miss{"on the customer's display: " + std::string(part), shown_};
}

void Till::expect_drawer(const std::string& folder)
{
    namespace fs = std::filesystem;
    for (Patience patience; !patience.ends(); usleep(pause_us)) {
        std::error_code none;
        for (const auto& entry : fs::directory_iterator(folder + "/print", none))
            if (entry.path().extension() == ".raw") {
                fs::rename(entry.path(), entry.path().string() + ".seen");
                return;
            }
    }
    throw Miss{"an open drawer", "it is closed"};
}
