// The server at which partners leave files for each other, on this machine alone. Its parts are fetched into the build
// folder; where that can't be done, a day that needs it is left out.
#pragma once
#include <atomic>
#include <string>
#include <thread>
#include <sys/types.h>

struct LeftOut {  // the day can't be played here
    std::string why;
};

class PartnerServer
{
public:
    explicit PartnerServer(std::string tools) : tools_(std::move(tools)) {}
    ~PartnerServer();

    // Each login has a folder of its own, where it may write.
    void add_login(const std::string& name, const std::string& home);
    void start(const std::string& folder);
    void stop();
    void forget_next() { forgets_ = true; }  // the next file arrives, but its sender never hears of it
    int port();                              // known before it starts

private:
    void listen_there();
    void serve();
    void pass_on(int client);

    std::string tools_, users_, folder_;
    int port_ = 0, own_port_ = 0, listener_ = -1;
    pid_t process_ = 0;
    std::thread thread_;
    std::atomic<bool> forgets_ = false, ends_ = false;
};
