// The devices of a till, as a day at the counter needs them: a pseudo-terminal stands for the customer's display, a raw
// print job for the drawer.
#pragma once
#include <string>
#include <string_view>
#include <thread>

class Till
{
public:
    ~Till();
    std::string open_pole();  // the port under which the system finds it
    void unplug_pole();
    void plug_pole();                                      // in again, at the same port
    void type_at_pole(const std::string& line);            // a terminal that stands there
    void send(const std::string& line);                    // a scale does so, whether anybody listens or not
    void send_on(const std::string& line);                 // again and again, as long as the till lasts
    void expect_on_pole(std::string_view part);            // what the customer reads now
    static void expect_drawer(const std::string& folder);  // opened since the last time

private:
    int pole_ = -1;
    std::jthread scale_;
    std::string socket_;  // a link: each time that it is plugged in it is another pseudo-terminal
    std::string shown_;
};
