// The real system, headless, in a process of its own on a fresh copy of a company.
#pragma once
#include <chrono>
#include <string>
#include <vector>
#include <sys/types.h>

std::string source_folder();
std::string build_folder();

// How long something may take that a day waits for. Only time in which the machine was free for it counts: where eight
// programs share a processor, eight seconds are one.
class Patience
{
public:
    explicit Patience(double seconds = 8) : left_(seconds), seen_(Clock::now()) {}
    bool ends();

private:
    using Clock = std::chrono::steady_clock;
    double left_;
    Clock::time_point seen_;
};

class System
{
public:
    explicit System(std::string folder) : folder_(std::move(folder)) {}
    ~System() { cut(); }

    void turn_database(const std::string& how);  // the server that the company is on; see tests/own_server.sh
    void add_setting(const std::string& section, const std::string& line)
    {
        settings_ += "[" + section + "]\n" + line + "\n";
    }
    // Made by the builder when that has not been done yet; shown on a display of this size, as "1024x768".
    void copy_company(const std::string& name, const std::string& display = "");
    void let_work(const std::string& steps);    // what a clerk files by chance, before anybody signs in
    void share_company(const System& other);    // another station on the same files
    void add_company(const std::string& file);  // as it was made, beside the one that is open
    void renew_screens();                       // as a new version does, also while people work
    void start();
    void keep_busy(int ms) const;  // the company's file, as a slow disk does
    void fill_disk(bool full);     // no file can grow, or all can again
    void fall_asleep(bool does) const;  // or wake
    void leave();                  // as a user who closes the frame
    void cut();                    // at once, as a power cut would

    // One command of a scripted run, or several lines at once. The answer, to the last one, is what follows "=", or
    // empty; false = refused.
    bool command(const std::string& line, std::string* answer = nullptr);
    std::string ask(const std::string& line);
    void wait_until(const std::string& state);  // "settled", "written"; whoever waits in vain sees what is there

    const std::string& folder() const { return folder_; }
    std::string company_file() const { return company_folder_ + "/" + company_; }
    std::string delivered_company() const;  // a copy of it as it was in the beginning

private:
    std::string read_line();
    bool has_ended();

    std::string folder_, company_folder_, company_, unread_;
    std::string settings_;  // of the workstation, beyond the usual ones
    pid_t process_ = 0;
    bool may_end_ = false;  // it was asked to, and gives no more answers once it has
    int status_ = 0;
    int commands_ = -1, answers_ = -1;
};

struct Miss {  // the day does not go on as it should
    std::string expected, found;
};
