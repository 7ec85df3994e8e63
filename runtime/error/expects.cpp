// What must hold ends a test and is logged once in the product.
#include "expects.h"
#include <execinfo.h>
#include <set>
#include <unistd.h>

// Only tests and the builder of the companies are told where the source is.
static bool is_test()
{
    static const bool test = std::getenv("KAV_SOURCE") != nullptr;
    return test;
}

bool expects(bool holds, const char* what, std::source_location place)
{
    if (holds) return true;
    const std::string text =
        std::string(place.file_name()) + ":" + std::to_string(place.line()) + ": expected that " + what;
    if (is_test()) {
        std::fprintf(stderr, "%s\n", text.c_str());
        void* callers[40];
        backtrace_symbols_fd(callers, backtrace(callers, int(std::size(callers))), STDERR_FILENO);
        std::abort();
    }
    static i32 lock = 0;
    static std::set<std::string> told;
    const LockWord alone(lock);
    if (told.insert(text).second) message_window(0, text.c_str());
    return false;
}
