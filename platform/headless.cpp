// Windows without a screen: commands from a file press keys and take pictures.
#include "headless.h"
#include "codepage.h"
#include "path.h"
#include "thread.h"
#include "window.h"
#include "workspace.h"
#include <deque>
#include <fcntl.h>
#include <fstream>

namespace pf
{
namespace
{

// Plays the user when nobody sits at a screen. start_script runs read_script on a thread of its
// own; it passes each line to pf_test_command, which picks the matching pf_test_ call, and a line
// unknown there goes to the function set by pf_test_extend. Keys, mouse, size, shots and texts go
// to meant_window: the window chosen by pf_test_window, else the active one, else the desktop.
// Answers queue up under answers_lock until prepared_answer hands them out, oldest first.
SpinLock answers_lock;
std::deque<std::string> answers;
std::atomic<HWND> meant = 0;  // by the command "window"; 0 = the active one
std::atomic<pf_test_more> more = nullptr;

// Goes depth first, last child first, and tests a window after its children, so an inner window
// wins over an outer one of the same title. Null when none matches.
WindowRef find_titled(const WindowRef& from, std::string_view title)
{
    for (size_t n = from->children.size(); n-- > 0;)
        if (WindowRef found = find_titled(from->children[n], title)) return found;
    return same_name(from->title, title) ? from : nullptr;
}

WindowRef meant_window()
{
    Tree held(tree);
    // A chosen window that has since been closed is no longer found by look, so the active one
    // takes its place although meant keeps the old number.
    for (const HWND handle : {meant.load(), desk.active})
        if (auto w = std::static_pointer_cast<Window>(look(handle, Kind::window))) return w;
    return desk.root;
}

// Cuts the first word off line: "size 640 480" returns "size" and leaves "640 480"; an empty line
// gives an empty word. Both views point into the caller's text, which must outlive them.
std::string_view next_word(std::string_view& line)
{
    line = trimmed(line);
    const size_t end = std::min(line.find(' '), line.size());
    const std::string_view word = line.substr(0, end);
    line = end < line.size() ? line.substr(end + 1) : std::string_view();
    return word;
}

i32 number(std::string_view word) { return std::atoi(std::string(word).c_str()); }

// Names of pictures and lists are the machine's own, or count from the folder of the run's output.
std::string file_of(TEXT name)
{
    const std::string given = static_cast<const char*>(name);
    return given[0] == '/' ? given : out_file(given);
}

// One command a line; the answer to each, "ok", "no" or what was asked, goes to KAV_ANSWER when that is set.
u32 read_script(void* path)
{
    std::ifstream script(static_cast<const char*>(path));
    const char* told = std::getenv("KAV_ANSWER");
    const int out = told && *told ? open(told, O_WRONLY | O_CLOEXEC) : -1;
    std::string line;
    std::vector<char> answer(1 << 20);
    while (std::getline(script, line)) {
        answer[0] = 0;
        i32 done = pf_test_command(line.c_str());
        if (const pf_test_more own = more; done < 0 && own) done = own(line.c_str(), answer.data(), u32(answer.size()));
        if (out < 0) continue;
        std::string reply = answer[0] ? answer.data() : done > 0 ? "ok" : "no";
        // Each reply is one line, so that a reader can match replies with commands; line feeds
        // inside it become carriage returns.
        std::replace(reply.begin(), reply.end(), '\n', '\r');
        reply += '\n';
        [[maybe_unused]] const ssize_t written = write(out, reply.data(), reply.size());
    }
    if (out >= 0) close(out);
    return 0;
}

}  // namespace

bool prepared_answer(std::string& answer)
{
    std::lock_guard held(answers_lock);
    if (answers.empty()) return false;
    answer = std::move(answers.front());
    answers.pop_front();
    return true;
}

void start_script()
{
    // Static, because the thread still reads the path after this function has returned.
    static std::string path;
    const char* given = std::getenv("KAV_SCRIPT");
    if (!given || !*given) return;
    path = given;
    CloseHandle(CreateThread(nullptr, 0, read_script, path.data(), 0, nullptr));
}

}  // namespace pf

using namespace pf;

void pf_test_extend(pf_test_more commands) { more = commands; }

i32 pf_test_command(TEXT text)
{
    const std::string_view whole = static_cast<const char*>(text);
    if (whole.starts_with("text ")) return pf_test_text(whole.data() + 5);  // blanks at the end are typed, too
    std::string_view line = trimmed(whole);
    if (line.empty()) return 1;
    const std::string_view word = next_word(line);
    const std::string rest(line);
    if (word == "window") return pf_test_window(rest.c_str());
    if (word == "key") {
        const std::string_view code = next_word(line);
        return pf_test_key(u32(number(code)), u32(number(next_word(line))));
    }
    if (word == "mouse") {
        // Read into variables one after another, because the order of several next_word calls
        // among the arguments of one call would be open. "mouse 1 10 20" gives code 1, x 10, y 20.
        const i32 code = number(next_word(line)), x = number(next_word(line)), y = number(next_word(line));
        return pf_test_mouse(u32(code), x, y);
    }
    if (word == "size") {
        const i32 width = number(next_word(line)), depth = number(next_word(line));
        return pf_test_size(width, depth);
    }
    if (word == "answer") return pf_test_answer(rest.c_str());
    if (word == "clipboard") return pf_test_clipboard(rest.c_str());
    if (word == "memory") return pf_test_memory(u32(number(line)));
    if (word == "idle") return pf_test_idle(u32(number(line)));
    if (word == "shot") return pf_test_shot(rest.c_str());
    if (word == "texts") return pf_test_texts(rest.c_str());
    if (word == "quit") return pf_test_quit();
    // Unlike 0 for a failure, this tells read_script to try the added commands.
    return -1;
}

i32 pf_test_window(TEXT title)
{
    const std::string_view name = static_cast<const char*>(title);
    Tree held(tree);
    if (name.empty()) {
        meant = 0;
        return 1;
    }
    const WindowRef found = name == "*" ? desk.root : desk.root ? find_titled(desk.root, name) : nullptr;
    if (found) meant = found->handle;
    return found != nullptr;
}

// Sent, not posted: when the call returns, the key is where the system's own keys would be. A text comes as fast as from
// a scanner, everything else is pressed by hand.
static i32 press(u32 code, u32 held, u32 ms_since_last)
{
    static std::atomic<u32> clock = 0;
    const WindowRef to = meant_window();
    if (!to) return 0;
    note_key(code);
    const u32 bits = held | end_of_code(code, clock += ms_since_last);
    // A window chosen by pf_test_window gets the key directly, active or not. If it is gone,
    // meant_window returned another one and the key takes the way to the active window.
    if (meant == to->handle)
        SendMessageA(to->handle, PFM_KEY, code, bits);
    else
        on_display([=] { key_to_active(code, bits); }, true);
    return 1;
}

i32 pf_test_key(u32 code, u32 bits) { return press(code, bits, 1000); }

i32 pf_test_text(TEXT typed)
{
    const char* const first = static_cast<const char*>(typed);
    // The first byte is stamped 1000 ms after the key before it, the others 1 ms apart: from clock
    // 5000, "AB" gets 6000 and 6001. The clock is only counted up, nothing waits.
    for (const char* c = first; *c; ++c)
        if (!press(uchar(*c), 0, c == first ? 1000 : 1)) return 0;
    return 1;
}

i32 pf_test_mouse(u32 code, i32 x, i32 y)
{
    const WindowRef to = meant_window();
    if (!to) return 0;
    if (to == desk.root) {  // of the whole desktop: captions and borders feel it, too
        on_display([=] { mouse_event(code, x, y); }, true);
        return 1;
    }
    note_mouse(code);
    {
        Tree held(tree);
        const RECT client = on_frame(*to);
        // x and y count from the client area, the pointer from the desktop: a client area at (100,
        // 50) and a point (10, 5) give (110, 55).
        desk.pointer = {client.left + x, client.top + y};
    }
    SendMessageA(to->handle, PFM_MOUSE, code, pack(x, y));
    return 1;
}

i32 pf_test_size(i32 width, i32 depth)
{
    const WindowRef to = meant_window();
    if (!to || width < 1 || depth < 1) return 0;
    // width and depth are those of the client area, so the outer size changes by the difference:
    // 300 inside and 310 outside become 400 and 410. The captured references need on_display to
    // return only when the work is done.
    on_display(
        [&] {
            const RECT client = to->client();
            RECT outer = to->outer;
            outer.right += width - (client.right - client.left);
            outer.bottom += depth - (client.bottom - client.top);
            set_outer(to, outer);
        },
        true);
    return 1;
}

i32 pf_test_answer(TEXT answer)
{
    std::lock_guard held(answers_lock);
    answers.emplace_back(static_cast<const char*>(answer));
    return 1;
}

// Waits until nothing has stirred for ms: with 200 and the last stir 150 ago, about 50 more. Each
// new stir starts the wait again, without a limit.
i32 pf_test_idle(u32 ms)
{
    while (timeGetTime() - last_stir() < ms) Sleep(1);
    return 1;
}

i32 pf_test_shot(TEXT file)
{
    const WindowRef w = meant_window();
    if (!w) return 0;
    std::vector<uchar> bytes;
    if (w == desk.root) {  // all that a person sees
        on_display(
            [&bytes] {
                renew_captions();
                Surface whole(desk.width, desk.depth);
                compose(whole, whole.bounds());
                bytes = png_of(whole);
            },
            true);
    } else
        bytes = png_of(*w->store);
    std::ofstream out(file_of(file), std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    return out.good();
}

i32 pf_test_texts(TEXT file)
{
    const WindowRef w = meant_window();
    if (!w) return 0;
    std::ofstream out(file_of(file));
    for (const PaintedText& text : w->store->texts()) {
        const i32 width = text.edges.empty() ? 0 : text.edges.back() - text.edges.front();
        char place[80];
        std::snprintf(place, sizeof place, "%d\t%d\t%d\t%06X\t", text.x, text.y, width, text.colour);
        out << place << text.face << '\t' << text.bytes << '\n';
    }
    return out.good();
}

// Rows are parted by line feeds; a wide gap inside a row becomes one blank.
u32 pf_test_text_in(HWND handle, const RECT* area, BUF text, u32 size)
{
    const WindowRef w = window(handle);
    if (!w || !size) return 0;
    std::string read;
    i32 row = 0, end = 0;
    for (const PaintedText& painted : w->store->texts()) {
        const i32 middle = painted.y + painted.depth / 2;
        if (middle < area->top || middle >= area->bottom) continue;
        for (size_t n = 0; n < painted.bytes.size(); ++n) {
            const i32 x = painted.edges[n], next = painted.edges[n + 1];
            // A character counts when its centre lies in the area, right edge excluded: from x 10
            // to 18 the centre is 14, inside for a left edge of 14, outside for a right edge of
            // 14.
            if (!painted.visible[n] || x + (next - x) / 2 < area->left || x + (next - x) / 2 >= area->right) continue;
            // At depth 16 a step of 9 between middles starts a new row, 8 does not. In a row,
            // after an end at 40, a start at 43 gives a blank, 42 none. Texts come in stored order
            // and are not sorted by place.
            if (!read.empty() && std::abs(middle - row) > painted.depth / 2)
                read += '\n';
            else if (!read.empty() && x > end + 2 && read.back() != ' ')
                read += ' ';
            read += painted.bytes[n];
            row = middle;
            end = next;
        }
    }
    // One byte stays for the closing zero; a longer text is cut.
    const size_t length = read.copy(static_cast<char*>(text), size - 1);
    static_cast<char*>(text)[length] = 0;
    return u32(length);
}

i32 pf_test_quit()
{
    HWND root;
    {
        Tree held(tree);
        root = desk.root ? desk.root->handle : 0;
    }
    post(root, PFM_CLOSE, 0, 0);
    return root != 0;
}
