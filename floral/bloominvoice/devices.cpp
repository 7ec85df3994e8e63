// What stands on a counter: receipt printer, cash drawer and the customer's display. They are spoken to on threads of
// their own, since one that is missing, slow or switched off holds up no sale.
#include <mutex>
#include "bloominvoice.h"
#include "platform.h"
#include "print.h"
#include "printing.h"

using namespace trade;

namespace bloominvoice
{

// ---- The customer's display

// The newest text is the only one that still counts.
struct PoleLine {
    // Held for each look at or change of waiting, port and is_writing, but not while the port is
    // written to, so a slow display can't stop a sale.
    std::mutex lock;
    std::string waiting;
    HANDLE port = INVALID_HANDLE;
    // True from the moment a sender claims the writing until the writer finds nothing waiting; so
    // no more than one thread writes at a time.
    bool is_writing = false;
};

// Takes whatever text is newest, leaves the slot empty, writes, and looks again until nothing is
// left.
static u32 write_pole(void* argument)
{
    auto& line = *static_cast<PoleLine*>(argument);
    for (;;) {
        std::string text;
        HANDLE port;
        {
            const std::lock_guard held(line.lock);
            text = std::exchange(line.waiting, {});
            port = line.port;
            // Seen and cleared under one lock: a text that came in between would find is_writing
            // still true, start no thread and be left lying.
            if (text.empty()) {
                line.is_writing = false;
                return 0;
            }
        }
        u32 put;
        WriteFile(port, text.data(), u32(text.size()), &put, nullptr);
    }
}

// Leaves the text for the writer and starts one if none is running. If A is being written while B
// and then C arrive, C replaces B and the display gets A and C.
static void send_to_pole(HANDLE port, const std::string& text)
{
    static PoleLine& line = *new PoleLine;  // outlives the threads that write
    {
        const std::lock_guard held(line.lock);
        line.waiting = text;
        line.port = port;
        // The old value counts: if it was true, the running writer will look once more and find
        // this text.
        if (std::exchange(line.is_writing, true)) return;
    }
    if (const HANDLE thread = CreateThread(nullptr, 0, write_pole, &line, 0, nullptr)) {
        CloseHandle(thread);
        return;
    }
    // No thread came about, so the claim is taken back; otherwise no later text would ever start
    // one.
    const std::lock_guard held(line.lock);
    line.is_writing = false;
}

enum class Side { left, right };
// Exactly width characters: longer text loses its end, shorter text gets blanks. Side says where
// the text stands, so "Total" at width 8 on the right has three blanks before it. Cutting first
// keeps the subtraction from going below zero.
static std::string padded(std::string text, size_t width, Side side)
{
    text.resize(std::min(text.size(), width));
    text.insert(side == Side::left ? text.size() : 0, width - text.size(), ' ');
    return text;
}

static std::string price_on_pole(i64 cents)
{
    uchar digits[32], text[40];
    rmvwhite(using_(39, "$$###,###,###^##", text, s8dtb(cents, digits, 31), nullptr));
    return reinterpret_cast<char*>(text);
}

void show_on_pole(PWS* pws, const std::string& upper, const std::string& lower)
{
    printers_static* const p = pws->ptrs;
    if (!p || !p->pole_port || p->pole_port == INVALID_HANDLE) return;
    // The same two rows again send nothing, so callers needn't remember what is shown.
    if (upper == p->pole_last1 && lower == p->pole_last2) return;
    cpn(upper.c_str(), reinterpret_cast<uchar*>(p->pole_last1), sizeof p->pole_last1 - 1);
    cpn(lower.c_str(), reinterpret_cast<uchar*>(p->pole_last2), sizeof p->pole_last2 - 1);
    const auto codes = [](const uchar* bytes, u16 count) {
        return std::string(reinterpret_cast<const char*>(bytes), count);
    };
    std::string text = codes(p->pd1_codes, p->pd1_len) + codes(p->pd4_codes, p->pd4_len) +
                       codes(p->pd5_codes, p->pd5_len) + upper + lower;
    // Only two rows carry text; the others are filled with blanks, 40 of them for 4 rows of 20.
    if (p->pole_rows > 2) text.append(size_t(p->pole_rows - 2) * p->pole_cols, ' ');
    send_to_pole(p->pole_port, text);
}

static size_t pole_width(const PWS* pws) { return pws->ptrs ? std::min<size_t>(pws->ptrs->pole_cols, 41) : 0; }

void Till::show_line_on_pole(u16 line)
{
    const std::string words = text_in(nullptr, p_.p_DS, line), quantity = text_in(nullptr, p_.p_ND, line);
    if (words.empty()) return;
    // price_at counts in hundredths of a cent: 125000 becomes 1250 cents, which is 12.50.
    const std::string price = price_on_pole(share(m_.price_at(line), 1, 100));
    const size_t width = pole_width(m_.pws);
    show_on_pole(m_.pws, padded(words, width, Side::left),
                 padded(quantity.empty() ? price : quantity + " @ " + price, width, Side::right));
}

void Till::show_total_on_pole()
{
    const size_t width = pole_width(m_.pws);
    const i64 tax = cents_at(p_.p_TA, 0);
    show_on_pole(m_.pws, padded(tax ? "Sales Tax " + price_on_pole(tax) : "", width, Side::right),
                 padded("Total " + price_on_pole(cents_at(p_.p_GT, 0)), width, Side::right));
}

void Till::show_idle_pole()
{
    // Needed here because the idle texts are read from ptrs before show_on_pole could check it.
    if (!m_.pws->ptrs) return;
    const size_t width = pole_width(m_.pws);
    show_on_pole(m_.pws, padded(m_.pws->ptrs->pole_idle1, width, Side::left),
                 padded(m_.pws->ptrs->pole_idle2, width, Side::left));
}

// ---- The drawer, which the receipt printer opens

struct Kick {
    // Copies, so the thread needs nothing of the station's settings once open_drawer has returned.
    std::string printer, codes;
};

static u32 kick_drawer(void* argument)
{
    // The thread owns the order from here, and it is freed on each way out.
    const std::unique_ptr<Kick> kick(static_cast<Kick*>(argument));
    HANDLE printer = 0;
    if (!OpenPrinterA(kick->printer.c_str(), &printer, nullptr)) return 0;
    u32 put;
    if (StartDocPrinterA(printer, 1, nullptr)) {
        StartPagePrinter(printer);
        WritePrinter(printer, kick->codes.data(), u32(kick->codes.size()), &put);
        EndPagePrinter(printer);
        EndDocPrinter(printer);
    }
    ClosePrinter(printer);
    return 0;
}

void open_drawer()
{
    const printers_static* const p = krt_pws()->ptrs;
    if (!p || !p->drawer_len) return;
    // The length is given because the codes may contain zero bytes.
    auto kick = std::make_unique<Kick>(
        Kick{p->pos_printer, std::string(reinterpret_cast<const char*>(p->drawer_codes), p->drawer_len)});
    const HANDLE thread = CreateThread(nullptr, 0, kick_drawer, kick.get(), 0, nullptr);
    if (!thread) return;
    // Given up only once the thread runs; if it can't be started, the order is still freed here.
    kick.release();
    CloseHandle(thread);
}

void open_drawer_by_key()
{
    const printers_static* const p = krt_pws()->ptrs;
    // Whoever presses the key is told why nothing happens, where open_drawer just returns.
    if (!p || !p->drawer_len) return void(message(MSGF_TIMED, "This station has no drawer that opens by itself"));
    open_drawer();
}

// ---- Paper

const char* form_of_invoice(const PWS* pws) { return pws->ptrs && pws->ptrs->receipt_form ? "pos_40" : "iat115"; }

// Without one that is filed the form would print them all, and there is no page on which that could be seen before.
void print_invoice()
{
    PWS* const pws = krt_pws();
    if (!pws->s_hot_print[0])
        return void(message(MSGF_TIMED, "Nothing to print: a sale has its paper once it is filed"));
    if (prints_as_filed(pws)) print_form(form_of_invoice(pws));
}

}  // namespace bloominvoice
