// Serial ports: scales, pole displays, scanners and card readers.
#include "file.h"
#include <cerrno>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

namespace pf
{
namespace
{

constexpr struct {
    u32 baud;
    speed_t code;
} speeds[] = {
    {110, B110},       {300, B300},       {600, B600},       {1200, B1200},     {2400, B2400},
    {4800, B4800},     {9600, B9600},     {19200, B19200},   {38400, B38400},   {57600, B57600},
    {115200, B115200}, {230400, B230400}, {460800, B460800}, {921600, B921600},
};
constexpr tcflag_t sizes[] = {CS5, CS6, CS7, CS8};
constexpr u32 parity_none = 0, parity_odd = 1, parity_mark = 3, parity_space = 4;

}  // namespace

bool open_port(File& file, bool alone)
{
    if (alone && flock(file.number, LOCK_EX | LOCK_NB)) return fail(ERROR_IN_USE);
    if (!isatty(file.number)) return true;
    if (alone) ioctl(file.number, TIOCEXCL);
    termios line;
    if (tcgetattr(file.number, &line)) return fail(error_of_errno());
    cfmakeraw(&line);
    line.c_cflag |= CLOCAL | CREAD;
    line.c_cflag &= ~tcflag_t(CRTSCTS);
    line.c_iflag &= ~tcflag_t(IXON | IXOFF);
    line.c_cc[VMIN] = line.c_cc[VTIME] = 0;
    return !tcsetattr(file.number, TCSANOW, &line) || fail(error_of_errno());
}

bool is_unplugged(const File& port)
{
    pollfd state{port.number, POLLIN, 0};
    return poll(&state, 1, 0) > 0 && state.revents & (POLLHUP | POLLERR | POLLNVAL);
}

// A device that is switched off must not hold up the screen that writes to it.
i32 write_port(File& file, TEXT bytes, u32 count, u32* put)
{
    const u32 start = timeGetTime();
    u32 sum = 0;
    while (sum < count) {
        const ssize_t part = write(file.number, static_cast<const char*>(bytes) + sum, count - sum);
        if (part > 0) {
            sum += u32(part);
            continue;
        }
        const u32 gone = timeGetTime() - start;
        if ((part < 0 && errno != EAGAIN && errno != EINTR) || gone >= 500) break;
        pollfd ready{file.number, POLLOUT, 0};
        poll(&ready, 1, int(500 - gone));
    }
    if (put) *put = sum;
    return sum == count;
}

}  // namespace pf

using namespace pf;

i32 GetCommState(HANDLE handle, DCB* state)
{
    const auto file = get<File>(handle);
    if (!file || !file->port) return fail(ERROR_INVALID_HANDLE);
    termios line;
    *state = file->state;
    if (!isatty(file->number)) return 1;
    if (tcgetattr(file->number, &line)) return fail(error_of_errno());
    const speed_t code = cfgetospeed(&line);
    for (const auto& speed : speeds)
        if (speed.code == code) state->BaudRate = speed.baud;
    for (u32 i = 0; i < std::size(sizes); ++i)
        if ((line.c_cflag & CSIZE) == sizes[i]) state->ByteSize = 5 + i;
    state->StopBits = line.c_cflag & CSTOPB ? 2 : 0;
    const bool odd = line.c_cflag & PARODD;
    state->fParity = line.c_cflag & PARENB ? 1 : 0;
    state->Parity = !state->fParity ? parity_none : (line.c_cflag & CMSPAR ? (odd ? 3 : 4) : (odd ? 1 : 2));
    return 1;
}

i32 SetCommState(HANDLE handle, const DCB* given)
{
    const auto file = get<File>(handle);
    if (!file || !file->port) return fail(ERROR_INVALID_HANDLE);
    // Who wants no parity only takes the mark away. The port remembers the kind it had, even from an earlier run.
    DCB state = *given;
    if (!state.fParity) state.Parity = parity_none;
    const auto speed =
        std::find_if(std::begin(speeds), std::end(speeds), [&](const auto& s) { return s.baud == state.BaudRate; });
    if (speed == std::end(speeds) || state.ByteSize < 5 || state.ByteSize > 8 || state.Parity > parity_space)
        return fail(ERROR_BAD_ARGUMENT);
    file->state = state;
    if (!isatty(file->number)) return 1;
    termios line;
    if (tcgetattr(file->number, &line)) return fail(error_of_errno());
    cfsetispeed(&line, speed->code);
    cfsetospeed(&line, speed->code);
    line.c_cflag &= ~tcflag_t(CSIZE | CSTOPB | PARENB | PARODD | CMSPAR);
    line.c_cflag |= sizes[state.ByteSize - 5];
    if (state.StopBits) line.c_cflag |= CSTOPB;
    if (state.Parity) line.c_cflag |= PARENB;
    if (state.Parity == parity_odd || state.Parity == parity_mark) line.c_cflag |= PARODD;
    if (state.Parity >= parity_mark) line.c_cflag |= CMSPAR;
    return !tcsetattr(file->number, TCSANOW, &line) ? 1 : fail(error_of_errno());
}
