// What a line to the server costs people who file: exchanges and time of each thing they do, against bare exchanges of
// the same number; and stations that file in the same moment.
//   tests/on_server.sh build/server_bench [MICROSECONDS each way] [STATIONS]
#include <condition_variable>
#include <deque>
#include <poll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include "../runtime/record/databases.h"
#include "accounting.h"
#include "rec/cr.h"
#include "rec/name.h"
#include "rec/si.h"
#include "open_invoices.h"

namespace books
{
extern std::atomic<u32> all_exchanges;
}
GBL* gbl = KRT_get_global();

namespace
{

constexpr u32 documents = 60;

// ---- A line that takes its time

struct Piece {
    Clock::time_point due;
    std::string bytes;
};

void carry(int from, int to, std::chrono::microseconds delay)
{
    struct Way {
        std::deque<Piece> pieces;
        std::mutex guard;
        std::condition_variable more;
        void put(Piece piece)
        {
            std::lock_guard hold(guard);
            pieces.push_back(std::move(piece));
            more.notify_one();
        }
    };
    const auto way = std::make_shared<Way>();
    std::thread([=] {
        char buffer[65536];
        for (ssize_t got; (got = read(from, buffer, sizeof buffer)) > 0;)
            way->put({Clock::now() + delay, {buffer, size_t(got)}});
        way->put({});
    }).detach();
    std::thread([=] {
        prctl(PR_SET_TIMERSLACK, 1);
        for (;;) {
            std::unique_lock hold(way->guard);
            way->more.wait(hold, [&] { return !way->pieces.empty(); });
            const Piece piece = std::move(way->pieces.front());
            way->pieces.pop_front();
            hold.unlock();
            if (piece.bytes.empty()) break;
            std::this_thread::sleep_until(piece.due);
            if (write(to, piece.bytes.data(), piece.bytes.size()) < 0) break;
        }
        shutdown(to, SHUT_RDWR);
    }).detach();
}

sockaddr_un socket_in(const fs::path& folder)
{
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::strncpy(address.sun_path, (folder / ".s.PGSQL.5432").c_str(), sizeof address.sun_path - 1);
    return address;
}

pid_t start_line(const fs::path& here, const fs::path& server, std::chrono::microseconds delay)
{
    fs::create_directories(here);
    const int in = socket(AF_UNIX, SOCK_STREAM, 0);
    const sockaddr_un at = socket_in(here), there = socket_in(server);
    if (bind(in, reinterpret_cast<const sockaddr*>(&at), sizeof at) || listen(in, 200)) _exit(3);
    return at_station([=] {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        for (int client; (client = accept(in, nullptr, nullptr)) >= 0;) {
            const int out = socket(AF_UNIX, SOCK_STREAM, 0);
            if (connect(out, reinterpret_cast<const sockaddr*>(&there), sizeof there)) _exit(3);
            carry(client, out, delay);
            carry(out, client, delay);
        }
    });
}

// ---- The figures

struct Figure {
    std::vector<double> ms;
    std::vector<u32> exchanges;
    template <class Work>
    void time(Work&& work)
    {
        const u32 before = books::all_exchanges;
        const auto begin = Clock::now();
        work();
        ms.push_back(ms_since(begin));
        exchanges.push_back(books::all_exchanges - before);
    }
    void print(const char* what)
    {
        std::sort(ms.begin(), ms.end());
        std::sort(exchanges.begin(), exchanges.end());
        std::printf("  %-36s %3u exchanges %7.2f ms (a tenth below %.2f)\n", what, exchanges[exchanges.size() / 2],
                    ms[ms.size() / 2], ms[ms.size() / 10]);
    }
};

void must_be_filed(Clerk& clerk)
{
    if (clerk.workspace()->G_control & GC_STAY) std::printf("not filed: %s\n", answers.told.c_str()), _exit(2);
    answers.told.clear();
}

void figures(const fs::path& company)
{
    open_company(company);
    Figure bare, opens, shows, next, fills, files;
    for (u32 n = 0; n < 100; ++n) bare.time([] { krt_end_read(), rcone(0, 1); });
    Clerk clerk("cashin", "CR");
    std::vector<std::string> numbers;
    for (u32 n = 0; n < documents; ++n) {
        fills.time([&] {
            for (u32 i = 0; i < lines; ++i) clerk.type("SI", u16(i + 1), invoice_number(n, i), "si");
        });
        files.time([&] { clerk.press("file"); });
        must_be_filed(clerk);
    }
    for (DMA at = mlfirst(0, rec::cr::file); at; at = mlget(0, at))
        numbers.push_back(std::string(ctext(fdget(Record(rcred(0, at)), rec::cr::number, 1)).line()));
    for (u32 n = 0; n < 30; ++n) {
        clerk.press("clear");
        shows.time([&] { clerk.type("NO", 1, numbers[numbers.size() - 1 - n], "number"); });
    }
    for (u32 n = 0; n < 20; ++n) next.time([&] { clerk.press("next", 0); });
    for (u32 n = 0; n < 20; ++n) opens.time([&] { Clerk another("cashin", "CR"); });
    bare.print("asks for news");
    opens.print("opens a screen");
    shows.print("shows a receipt over ten invoices");
    next.print("goes on to the next");
    fills.print("types ten invoices");
    files.print("files them");
    std::fflush(stdout);
}

struct Moment {
    std::atomic<u32> ready;
    std::atomic<bool> go;
    double ms[200];
};

void in_one_moment(const fs::path& folder, u32 stations)
{
    auto* moment =
        static_cast<Moment*>(mmap(nullptr, sizeof(Moment), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    std::vector<pid_t> all;
    for (u32 n = 0; n < stations; ++n) {
        all.push_back(at_station([&, n] {
            const fs::path own = folder / std::to_string(n) / "BENCH.APL";
            fs::create_directories(own.parent_path());
            open_company(own);
            Clerk clerk("cashin", "CR");
            clerk.type("SI", 1, invoice_number(n % documents, n / documents), "si");
            clerk.type("AM", 1, "1", "amount");
            ++moment->ready;
            while (!moment->go) usleep(200);
            const auto begin = Clock::now();
            clerk.press("file");
            moment->ms[n] = ms_since(begin);
            must_be_filed(clerk);
            krt_commit();
        }));
    }
    for (u32 waited = 0; moment->ready < stations && waited < 120000; ++waited) usleep(1000);
    usleep(200000);
    moment->go = true;
    bool well = true;
    for (const pid_t one : all) {
        int state = 0;
        waitpid(one, &state, 0);
        well &= !state;
    }
    std::sort(moment->ms, moment->ms + stations);
    std::printf("%u stations in one moment: half of them after %.0f ms, the last one after %.0f%s\n", stations,
                moment->ms[stations / 2], moment->ms[stations - 1], well ? "" : "; some failed");
}

}  // namespace

int main(int count, char** arguments)
{
    const char *const server = std::getenv("KAV_ON_SERVER"), *const settings = std::getenv("KAV_SETTINGS");
    if (!server || !settings) return std::puts("Not measured: it needs tests/on_server.sh"), 0;
    const std::chrono::microseconds one_way(count > 1 ? std::atoi(arguments[1]) : 250);
    const u32 stations = count > 2 ? u32(std::atoi(arguments[2])) : 20;
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const fs::path folder = folder_with_company("server"), start = folder / "BENCH.APL";
    fs::rename(folder / "START.APL", start);
    int state = 0;
    waitpid(at_station([&] { open_company(start), add_invoices(documents), krt_close_databases(); }), &state, 0);
    const fs::path slow = fs::path(server).parent_path() / "line", made = folder / "MADE.APL";
    const pid_t line = start_line(slow, server, one_way);
    std::string why;
    if (!books::copy_books(start, made, true, why)) return std::puts(why.c_str()), 2;
    for (const bool is_slow : {false, true}) {
        std::ofstream(settings) << "[server]\naddress = postgresql://books@/postgres?host=" << server << "\n";
        fs::remove(start);
        fs::copy_file(made, start);
        if (!books::copy_books(start, "server:bench", true, why)) return std::puts(why.c_str()), 2;
        if (is_slow)
            std::ofstream(settings) << "[server]\naddress = postgresql://books@/postgres?host=" << slow.string()
                                    << "\n";
        std::printf(is_slow ? "over a line of %.1f ms:\n" : "at the server:\n", double(one_way.count()) * 2 / 1000);
        waitpid(at_station([&] { figures(start); }), &state, 0);
        if (state) break;
    }
    if (!state && stations) in_one_moment(folder, std::min(stations, 200u));
    kill(line, SIGKILL);
    std::fflush(stdout);
    _exit(state != 0);
}
