// Plays days at the screen: play FILE.day [--out FOLDER] [--clean]
//
// The folder keeps the company as the day has left it. With --clean it is gone, unless something did not hold: all days
// together would leave 9 GB.
//
// A day is a text of what a person does and sees, one line each. It stops at the first line that does not hold and
// tells what was expected, what was there, and where a picture of the screen lies.
#include "../platform/codepage.h"
#include "play/books.h"
#include "play/detours.h"
#include "play/headings.h"
#include "play/lists.h"
#include "play/paper.h"
#include "play/partner.h"
#include "play/slips.h"
#include "play/system.h"
#include "play/till.h"
#include "controls.h"
#include "one_day.h"
#include "rec/ar.h"
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <random>
#include <set>
#include <unistd.h>

namespace
{

constexpr int left_out = 77;  // exit code

class Day
{
public:
    explicit Day(const std::string& folder) : system_(&at("", folder)) {}
    void play(const std::string& written);
    std::string with_addresses(std::string line);
    void finish();
    std::string picture();

private:
    struct Spot {
        int x, y, prompt, line;
    };

    void company(std::string_view rest);
    void station(const std::string& user);
    void partner(std::string_view rest);
    void go_to(const std::string& place);
    void server(std::string_view how);
    void started(std::string_view part);
    void sign_in();
    void open(const std::string& name);
    void type(std::string_view rest);
    void key(std::string_view name);
    void keys(std::string_view text);
    void rush(std::string_view rest);
    void click(std::string_view rest);
    void click_right(const std::string& label);
    void drag(std::string_view rest);
    void wheel(std::string_view rest);
    void expect(std::string_view rest);
    void answer(const std::string& letter);
    void random(std::string_view rest);
    void lists(std::string_view rest);
    void slips(std::string_view rest);
    void detours(std::string_view rest);
    void headings(std::string_view rest);
    void field(std::string_view rest);

    void settle();
    void press(int code, int bits = 0);
    Spot spot(const std::string& label);
    void mouse(int code, int x, int y);
    void click_at(int x, int y);
    bool at(const Spot& wanted);
    template <class Test>
    void wait_for(const std::string& expected, const std::string& question, Test holds);

    System& at(const std::string& user, const std::string& folder);

    std::map<std::string, std::unique_ptr<System>> stations_;  // by the user who sits there; "" is the first one
    System* system_;
    Books books_;
    Paper paper_;
    Till till_;
    PartnerServer server_{build_folder() + "/partner_tools"};
    std::string user_ = "A", copied_;
    bool goes_on_ = false;  // what the last key began has no end yet
    bool shaking_ = false;  // the pointer moves by a pixel while its button is down
};

std::string_view word(std::string_view& rest)
{
    while (rest.starts_with(' ')) rest.remove_prefix(1);
    const std::string_view first = rest.substr(0, rest.find(' '));
    rest.remove_prefix(std::min(rest.size(), first.size() + 1));
    return first;
}

std::string lower(std::string_view text)
{
    std::string made(text);
    for (char& c : made) c = char(std::tolower(uchar(c)));
    return made;
}

// "Ctrl+C", "F10", "Shift+Tab", "x"
std::optional<std::pair<int, int>> find_code(std::string_view name)
{
    static const std::map<std::string, int> moves = {{"left", 0}, {"right", 1}, {"up", 2},   {"down", 3}, {"home", 4},
                                                     {"end", 5},  {"pgup", 6},  {"pgdn", 7}, {"ins", 8},  {"del", 9}};
    static const std::map<std::string, int> plain = {
        {"enter", 13}, {"tab", 9}, {"backspace", 8}, {"esc", 27}, {"space", 32}};
    int bits = 0;
    std::string rest = lower(name);
    for (const auto& [held, bit] : {std::pair{"ctrl+", 1}, {"shift+", 2}, {"alt+", 4}})
        if (rest.starts_with(held)) {
            bits |= bit;
            rest.erase(0, std::strlen(held));
        }
    const int column = bits & 2 ? 1 : bits & 1 ? 2 : bits & 4 ? 3 : 0;
    constexpr int first_move[] = {300, 439, 451, 463}, first_key[] = {311, 327, 343, 359};
    if (const auto move = moves.find(rest); move != moves.end())
        return {{first_move[column] + move->second + (column && move->second > 3), bits}};
    if (const auto known = plain.find(rest); known != plain.end()) return {{known->second, bits}};
    if (rest.size() > 1 && rest[0] == 'f' && std::isdigit(uchar(rest[1])))
        return {{first_key[column] + std::atoi(rest.c_str() + 1) - 1, bits}};
    if (rest.size() != 1) return {};
    if (bits & 1 && std::isalpha(uchar(rest[0]))) return {{rest[0] - 'a' + 1, bits}};
    static const std::map<char, int> reckons = {{'*', 0x6A}, {'+', 0x6B}, {'-', 0x6D}, {'.', 0x6E}, {'/', 0x6F}};
    if (const auto sign = reckons.find(rest[0]); bits == 1 && sign != reckons.end()) return {{sign->second, bits}};
    return {{uchar(name.back()), bits}};
}

std::pair<int, int> code_of(std::string_view name)
{
    if (const auto known = find_code(name)) return *known;
    throw Miss{"a key", "there is no key " + std::string(name)};
}

// "NM -40,0": the way from the middle stands behind the name.
std::string take_offset(std::string_view name, int& dx, int& dy)
{
    const size_t blank = name.rfind(' ');
    if (blank != name.npos && std::sscanf(std::string(name.substr(blank)).c_str(), "%d,%d", &dx, &dy) == 2)
        name = name.substr(0, blank);
    return std::string(name);
}

}  // namespace

void Day::settle()
{
    system_->wait_until("settled");
    goes_on_ = false;
}

void Day::press(int code, int bits)
{
    settle();
    system_->command("key " + std::to_string(code) + " " + std::to_string(bits));
    settle();
}

// Things come a moment later than the key that asked for them.
template <class Test>
void Day::wait_for(const std::string& expected, const std::string& question, Test holds)
{
    std::string found;
    for (Patience patience; !patience.ends(); Sleep(5))
        if (holds(found = system_->ask(question))) return;
    throw Miss{expected, found.empty() ? "nothing" : found};
}

void Day::company(std::string_view rest)
{
    const std::string name(word(rest));
    std::string display, steps;  // "company standard on 1024x768", "... as B", "... after 300" steps of a clerk's work
    for (std::string_view how; !(how = word(rest)).empty();)
        (how == "on" ? display : how == "after" ? steps : user_) = word(rest);
    books_.forget();
    // The other stations have the former company open, and would come upon this one under its name.
    if (system_ == stations_[""].get())
        std::erase_if(stations_, [](const auto& place) { return !place.first.empty(); });
    system_->copy_company(name, display);
    if (!steps.empty()) system_->let_work(steps);
    system_->start();
    sign_in();
}

// "started xdg-open": the system has started that program, which a headless run only notes.
void Day::started(std::string_view part)
{
    std::string last;
    for (Patience patience; !patience.ends(); Sleep(5)) {
        std::ifstream log(system_->folder() + "/exec.log");
        for (std::string line; std::getline(log, line);) last = line;
        if (last.find(part) != last.npos) return;
    }
    throw Miss{"a program started with " + std::string(part), last.empty() ? "nothing" : last};
}

System& Day::at(const std::string& user, const std::string& folder)
{
    std::unique_ptr<System>& there = stations_[user];
    if (!there) there = std::make_unique<System>(folder);
    return *there;
}

// "station B": what follows happens where B works, on the same company as at the other stations; on a server he has a
// computer of his own. "station" alone leads back to the first.
void Day::station(const std::string& user)
{
    if (!std::exchange(goes_on_, false)) {  // else he waits for whoever works at the other station
        settle();
        system_->wait_until("written");  // he is done, also with what others wait for
    }
    const bool new_one = !stations_.contains(user);
    System& first = *stations_[""];
    system_ = &at(user, first.folder() + "/" + user);
    if (!new_one) return;
    system_->share_company(first);
    system_->start();
    user_ = user;
    sign_in();
}

// "partner floralnursery NUR": another company's own system, whose station has that ID. What follows happens there,
// until "at home"; "at partner" leads back.
void Day::partner(std::string_view rest)
{
    const std::string name(word(rest));
    system_ = &at("partner", stations_[""]->folder() + "/partner");
    books_.forget();
    system_->add_setting("station", "STATION ID = " + std::string(rest));
    system_->copy_company(name);
    system_->start();
    sign_in();
}

void Day::go_to(const std::string& place)
{
    if (!stations_.contains(place)) throw Miss{"a place where somebody works", place};
    system_ = stations_[place].get();
    books_.forget();
}

// "server on", "server off", "server forgets": the next file arrives, but its sender never hears of it.
void Day::server(std::string_view how)
{
    const std::string home = stations_[""]->folder();
    if (how == "off") return server_.stop();
    if (how == "forgets") return server_.forget_next();
    if (!std::filesystem::exists(home + "/server")) {
        server_.add_login("broker", home + "/DVN/DVFLORAL");
        server_.add_login("nursery", home + "/partner/DVN/01");
        server_.add_login("grower", home + "/DVN/01");  // where the day begins at the nursery
    }
    server_.start(home + "/server");
}

void Day::sign_in()
{
    wait_for("the sign-in", "screen", [](const std::string& name) { return name == "LOGIN"; });
    if (user_ == "nobody") return;
    type("ID " + user_);
    type("PW ");
    wait_for("the main menu after signing in as " + user_, "screen",
             [](const std::string& name) { return name == "MENU"; });
}

void Day::open(const std::string& name)
{
    if (system_->ask("screen") == "MENU")
        system_->command("open " + name);
    else {
        press(327, 2);  // Shift+F1, the Task line
        keys(name);
        press(13);
    }
    expect("screen " + name);
}

Day::Spot Day::spot(const std::string& label)
{
    const std::string found = system_->ask("place " + label);
    Spot at{};
    if (std::sscanf(found.c_str(), "%d %d %d %d", &at.x, &at.y, &at.prompt, &at.line) != 4)
        throw Miss{"a prompt " + label, "the screen " + system_->ask("screen") + " has none"};
    return at;
}

void Day::mouse(int code, int x, int y)
{
    system_->command("mouse " + std::to_string(code) + " " + std::to_string(x) + " " + std::to_string(y));
}

// An arrow that is held goes on and on, so the button is let go however long this player waits for the processor.
void Day::click_at(int x, int y)
{
    mouse(MOUSE_MOVE, x, y);
    settle();
    const auto event = [&](int code) {
        return "mouse " + std::to_string(code) + " " + std::to_string(x) + " " + std::to_string(y);
    };
    std::string pressed = event(MOUSE_PRESS) + "\nsettled 60\n";
    x += shaking_;
    if (shaking_) pressed += event(MOUSE_DRAG) + "\nsettled 60\n";
    system_->command(pressed + event(MOUSE_RELEASE));
    settle();
}

bool Day::at(const Spot& wanted)
{
    return system_->ask("cursor") == std::to_string(wanted.prompt) + " " + std::to_string(wanted.line);
}

// What stood in the prompt is replaced, as when a person marks it and types.
void Day::type(std::string_view rest)
{
    const std::string label(word(rest));
    settle();
    const Spot there = spot(label);
    if (!at(there)) click_at(there.x, there.y);
    if (!at(there)) throw Miss{"the cursor in " + label, "it is in " + system_->ask("cursor")};
    press(304);
    press(445, 2);
    if (rest.empty())
        press(309);
    else
        keys(rest);
    press(13);
}

// "key F2 ..." starts what goes on until somebody ends it.
void Day::key(std::string_view name)
{
    constexpr std::string_view going_on = " ...";
    const bool goes_on = name.ends_with(going_on);
    if (goes_on) name.remove_suffix(going_on.size());
    const auto [code, bits] = code_of(name);
    if (!goes_on) return press(code, bits);
    system_->command("key " + std::to_string(code) + " " + std::to_string(bits));
    goes_on_ = true;
    const u32 since = timeGetTime();
    for (Patience patience(1.5); !patience.ends() && timeGetTime() - since < 2000;) Sleep(10);
}

// A person types no faster than the queue of a screen takes it.
void Day::keys(std::string_view text)
{
    for (; !text.empty(); text.remove_prefix(std::min<size_t>(text.size(), 12))) {
        system_->command("text " + std::string(text.substr(0, 12)));
        settle();
    }
}

// "click NM", "click F10 File", "click NM -40,0" beside its middle, "click 300,20" on the window.
void Day::click(std::string_view rest)
{
    int x = 0, y = 0;
    settle();
    if (std::sscanf(std::string(rest).c_str(), "%d,%d", &x, &y) == 2) return click_at(x, y);
    x = 0;  // "26.1" is a prompt
    const Spot there = spot(take_offset(rest, x, y));
    click_at(there.x + x, there.y + y);
}

// "right NM": with the other button
void Day::click_right(const std::string& label)
{
    settle();
    const Spot there = spot(label);
    for (const int code : {MOUSE_MOVE, MOUSE_RIGHT, MOUSE_RIGHT_UP}) {
        mouse(code, there.x, there.y);
        settle();
    }
}

// "drag SB 0,40": pressed in the middle of a prompt, or of a scroll bar's thumb, and moved so far.
void Day::drag(std::string_view rest)
{
    int dx = 0, dy = 0;
    settle();
    const Spot from = spot(take_offset(rest, dx, dy));
    const auto event = [&](int code, int part) {
        mouse(code, from.x + dx * part / 4, from.y + dy * part / 4);
        settle();
    };
    event(MOUSE_MOVE, 0);
    event(MOUSE_PRESS, 0);
    for (int part = 1; part <= 4; ++part) event(MOUSE_DRAG, part);
    event(MOUSE_RELEASE, 4);
}

// "wheel down LI"
void Day::wheel(std::string_view rest)
{
    const bool up = word(rest) == "up";
    settle();
    const Spot there = spot(std::string(rest));
    mouse(up ? MOUSE_WHEEL_UP : MOUSE_WHEEL_DOWN, there.x, there.y);
    settle();
}

// "rush Shift+F1|ar|Enter|smith": keys and texts by somebody who waits for nothing, and may close it all with "quit".
// "click NM" and "double NM" among them mean where that was in the beginning.
void Day::rush(std::string_view rest)
{
    settle();
    std::vector<std::string_view> parts;
    std::vector<Spot> places;
    while (!rest.empty()) {
        const std::string_view part = parts.emplace_back(rest.substr(0, rest.find('|')));
        rest.remove_prefix(std::min(rest.size(), part.size() + 1));
        int x = 0, y = 0;
        const bool clicks = part.starts_with("click ") || part.starts_with("double ");
        Spot& place = places.emplace_back(clicks ? spot(take_offset(part.substr(part.find(' ') + 1), x, y)) : Spot{});
        place.x += x;
        place.y += y;
    }
    for (size_t n = 0; n < parts.size(); ++n) {
        const std::string_view part = parts[n];
        if (const Spot& there = places[n]; there.prompt) {
            for (const int code : {MOUSE_MOVE, MOUSE_PRESS, MOUSE_RELEASE}) mouse(code, there.x, there.y);
            if (part.starts_with("double "))
                for (const int code : {MOUSE_DOUBLE, MOUSE_RELEASE}) mouse(code, there.x, there.y);
            mouse(MOUSE_MOVE, 0, 0);  // the hand is elsewhere when the screen looks
            continue;
        }
        if (part == "quit")
            system_->command("quit");
        else if (const auto known = find_code(part))
            system_->command("key " + std::to_string(known->first) + " " + std::to_string(known->second));
        else
            system_->command("text " + std::string(part));
    }
    settle();
}

void Day::expect(std::string_view rest)
{
    const std::string whole(rest);
    const std::string what(word(rest));
    if (what == "screen") {
        const auto plain = [](std::string_view name) {
            std::string made = lower(name);
            std::erase(made, ' ');
            return made;
        };
        const std::string wanted = plain(rest);
        return wait_for("the screen " + std::string(rest), "screen",
                        [&](const std::string& name) { return plain(name) == wanted; });
    }
    if (what == "pole") return till_.expect_on_pole(rest.substr(std::min<size_t>(rest.size(), 2)));
    if (what == "drawer") return Till::expect_drawer(system_->folder());
    if (what == "paper") return paper_.expect(system_->folder(), rest);
    if (what == "sum") {  // "expect sum SELECT": each amount that the company's file gives stands on paper
        for (const std::string& amount : amounts_in(system_->company_file(), std::string(rest)))
            paper_.expect(system_->folder(), " ~ " + amount);
        return;
    }
    if (what == "file") return Paper::expect_file(system_->folder(), rest);
    if (whole == "no paper") return paper_.expect_none(system_->folder());
    if (whole == "no message") {  // a notice goes by itself: later it would look as if it had never come
        settle();
        std::string told;
        for (u32 since_key = 0; since_key < 500 && !(told = system_->ask("message")).empty(); since_key += 20)
            Sleep(20);
        if (!told.empty()) throw Miss{"no message", told};
        return;
    }
    if (what == "message")
        return wait_for("a message with \"" + std::string(rest) + "\"", "told", [&](std::string text) {
            std::replace(text.begin(), text.end(), '\r', ' ');
            return !text.empty() && text.find(rest) != text.npos;
        });
    if (whole == "cut text" || whole == "no cut text") {  // on the page that is shown, dots where there is no room
        settle();
        return wait_for(whole, "cut", [&](const std::string& found) { return found.empty() == (what == "no"); });
    }
    if (what == "cursor") {
        settle();
        const Spot wanted = spot(std::string(rest));
        return wait_for("the cursor in " + std::string(rest), "cursor", [&](const std::string&) { return at(wanted); });
    }
    if (what == "colour") {  // "expect colour 451,254 ecbcbc", for what is a picture
        const std::string spot(word(rest)), wanted(rest);
        return wait_for("the colour " + wanted + " at " + spot, "colour " + spot,
                        [&](const std::string& found) { return found == wanted; });
    }
    const bool partly = rest.starts_with("~ ");
    const std::string wanted(partly ? rest.substr(2) : rest);
    settle();
    spot(what);
    wait_for(what + " shows " + (partly ? "~ " : "") + "\"" + wanted + "\"", "value " + what, [&](std::string text) {
        std::replace(text.begin(), text.end(), '\r', ' ');
        while (text.ends_with(' ')) text.pop_back();
        text.erase(0, text.find_first_not_of(' '));  // figures stand at the right
        return partly ? text.find(wanted) != text.npos : text == wanted;
    });
}

void Day::answer(const std::string& letter)
{
    wait_for("a question", "question", [](const std::string& text) { return !text.empty(); });
    system_->command("text " + letter);
    settle();
}

// The first program that an error has stopped, as the log tells it.
static std::string program_stopped(const std::string& folder)
{
    std::ifstream log(folder + "/kavren.log");
    for (std::string line; std::getline(log, line);)
        if (line.find("was stopped by an error") != line.npos) return line;
    return "";
}

// "random 2000 7 AR AP": so many keys and clicks by chance, always the same for one seed, on these screens.
void Day::random(std::string_view rest)
{
    const int count = std::atoi(std::string(word(rest)).c_str());
    std::mt19937 dice(std::atoi(std::string(word(rest)).c_str()));
    std::vector<std::string> screens;
    while (!rest.empty()) screens.emplace_back(word(rest));
    const auto below = [&](int end) { return int(dice() % unsigned(end)); };
    static constexpr char letters[] = "abcehimnorstyANSY0123459*?.,-+/ {}[\\\"";
    static constexpr int keys[] = {13, 13, 13, 9, 9, 8, 27};
    for (int n = 0; n < count; ++n) {
        if (n % 60 == 59) {  // what was copied elsewhere
            std::string junk;
            for (int left = below(400); left > 0; --left) junk += below(12) ? char(32 + below(224)) : "\r\t"[below(2)];
            system_->command("clipboard " + junk);
            system_->command("key 22 1");
        }
        const int kind = below(20);
        if (kind < 10)
            system_->command("key " + std::to_string(letters[below(sizeof letters - 1)]) + " 0");
        else if (kind < 14)
            system_->command("key " + std::to_string(keys[below(std::size(keys))]) + " 0");
        else if (kind < 16)
            system_->command("key " + std::to_string(300 + below(10)) + " 0");
        else if (kind < 17)
            system_->command("key " + std::to_string(311 + below(64)) + " 0");
        else if (kind < 18)
            system_->command("key " + std::to_string(439 + below(36)) + " 0");
        else {
            const int x = below(780), y = below(540), slips = below(4);  // by nothing, a pixel, a row or anywhere
            const int to_x = slips == 3 ? below(780) : x + (slips == 1),
                      to_y = slips == 3 ? below(540) : y + 18 * (slips == 2);
            const bool is_right = x % 4 == 0;  // the button
            mouse(MOUSE_MOVE, x, y);
            mouse(is_right ? MOUSE_RIGHT : MOUSE_PRESS, x, y);
            if (slips) mouse(MOUSE_DRAG + is_right, to_x, to_y);
            mouse(is_right ? MOUSE_RIGHT_UP : MOUSE_RELEASE, to_x, to_y);
        }
        if (n % 10 != 9) continue;
        if (!system_->command("settled 60000"))  // screens wait 5 s for a record that another one holds
            throw Miss{"a system that goes on", "it hangs after " + std::to_string(n + 1) + " keys and clicks"};
        if (system_->ask("screen") == "MENU") system_->command("open " + screens[size_t(below(int(screens.size())))]);
    }
    if (const std::string stopped = program_stopped(system_->folder()); !stopped.empty())
        throw Miss{"programs that go on", stopped};
}

// "lists 20 7": so many reports by chance, designed and run, each compared with the files.
void Day::lists(std::string_view rest)
{
    const int count = std::atoi(std::string(word(rest)).c_str());
    Lists made(system_->folder(), unsigned(std::atoi(std::string(word(rest)).c_str())));
    for (const std::string& line : made.whole_files()) play(line);
    for (int n = 0; n < count; ++n) {
        const std::vector<std::string> lines = made.next();
        try {
            for (const std::string& line : lines) play(line);
            made.compare();
        } catch (const Miss&) {
            for (const std::string& line : lines) std::cerr << line << "\n";
            throw;
        }
    }
}

// "slips 20 7 standard SO": so many documents by chance, each also with slips that are put right. Without a screen on all
// that are known of that company.
void Day::slips(std::string_view rest)
{
    const int count = std::atoi(std::string(word(rest)).c_str());
    const unsigned seed = unsigned(std::atoi(std::string(word(rest)).c_str()));
    const std::string name(word(rest));
    int failed = 0;
    bool is_open = false;
    for (const std::string& screen : rest.empty() ? Slips::screens(name) : std::vector{std::string(rest)}) {
        if (is_open) press(319);
        for (int n = 0; n < count; ++n) {
            if (!is_open) company(name);
            if (!is_open || !n) open(screen);
            Slips typist(
                seed + unsigned(n), [this](const std::string& line) { play(line); },
                [this](const std::string& question) { return system_->ask(question); });
            const std::string unlike = typist.compare(name, screen);
            is_open = unlike.empty();
            if (is_open) continue;
            ++failed;
            std::cerr << "company " << name << "\nopen " << screen << "\n" << unlike << "\n";
        }
    }
    if (failed) throw Miss{"documents that say the same with slips", std::to_string(failed) + " don't"};
}

// "detours 20 7": so many processes by chance on the screen in front, each typed straight and by detours.
void Day::detours(std::string_view rest)
{
    const int count = std::atoi(std::string(word(rest)).c_str());
    const unsigned seed = unsigned(std::atoi(std::string(word(rest)).c_str()));
    for (int n = 0; n < count; ++n) {
        Detours clerk(
            seed + unsigned(n), [this](const std::string& line) { play(line); },
            [this](const std::string& question) { return system_->ask(question); });
        clerk.compare();
    }
}

// "headings 20 7": so many documents by chance on the company as it stands, each also with its heading typed in another
// order, or put right on file, and both filed.
void Day::headings(std::string_view rest)
{
    namespace fs = std::filesystem;
    const int count = std::atoi(std::string(word(rest)).c_str());
    const unsigned seed = unsigned(std::atoi(std::string(word(rest)).c_str()));
    const std::string file = system_->company_file(), before = file + ".before",
                      name = lower(fs::path(file).stem().string());
    const std::vector<std::string> screens = Headings::screens(name);
    books_.close();
    system_->leave();
    fs::copy_file(file, before, fs::copy_options::overwrite_existing);
    int failed = 0;
    for (unsigned n = seed; n < seed + unsigned(count); ++n) {
        const size_t kind = n % screens.size();
        if (!rest.empty() && rest != std::to_string(kind)) continue;
        const bool is_corrected = n / screens.size() % 2;
        Headings clerk(
            n, name, kind, [this](const std::string& line) { play(line); },
            [this](const std::string& question) { return system_->ask(question); });
        std::vector<std::string> filed[2];
        for (const bool by_chance : {false, true}) {
            books_.close();
            system_->cut();
            for (const char* const beside : {"-wal", "-shm"}) fs::remove(file + beside);
            fs::remove(fs::path(file).replace_extension(".locks"));  // the kernel may free those of the dead a bit later
            fs::copy_file(before, file, fs::copy_options::overwrite_existing);
            system_->start();
            sign_in();
            open(screens[kind]);
            try {
                by_chance ? clerk.type_by_chance(is_corrected) : clerk.type_from_top();
                settle();
                system_->wait_until("written");
                books_.open(file);
                filed[by_chance] = books_.all(is_corrected);
            } catch (const Miss& miss) {
                filed[by_chance] = {miss.expected + ": " + miss.found};
            }
        }
        if (filed[0] == filed[1]) continue;
        ++failed;
        std::cerr << "== " << n << " kind " << kind << "\nopen " << screens[kind] << "\n" << clerk.typed();
        for (const bool by_chance : {false, true}) {
            const std::set<std::string> other(filed[!by_chance].begin(), filed[!by_chance].end());
            for (const std::string& part : filed[by_chance])
                if (!other.contains(part)) std::cerr << (by_chance ? "# found: " : "# not there: ") << part << "\n";
        }
    }
    if (failed) throw Miss{"documents that say the same", std::to_string(failed) + " don't"};
}

// Some programs write while their clerk goes on.
template <class Check>
static void once_written(Check check)
{
    for (Patience patience;;) try {
            return check();
        } catch (const Miss&) {
            if (patience.ends()) throw;
            Sleep(20);
        }
}

void Day::field(std::string_view rest)
{
    const std::string file(word(rest)), key(word(rest)), slot(word(rest)), wanted(rest);
    settle();
    once_written([&] {
        books_.open(system_->company_file());
        if (const std::string found = books_.value(file, key, slot); found != wanted)
            throw Miss{file + " " + key + " " + slot + " holds \"" + wanted + "\"", "\"" + found + "\""};
    });
}

std::string Day::picture()
{
    const std::string file = system_->folder() + "/miss.png";
    system_->command("window *");
    system_->command("shot " + file);
    return file;
}

// "@(NAME SCHOOL)" is the address of that record, as links hold it.
std::string Day::with_addresses(std::string line)
{
    if (const size_t at = line.find("@port"); at != line.npos) line.replace(at, 5, std::to_string(server_.port()));
    for (size_t at; (at = line.find("@(")) != line.npos;) {
        const size_t end = line.find(')', at), gap = line.find(' ', at);
        if (end == line.npos || gap > end) throw Miss{"@(FILE KEY)", line};
        books_.open(system_->company_file());
        const DMA found = books_.find(line.substr(at + 2, gap - at - 2), line.substr(gap + 1, end - gap - 1));
        line.replace(at, end + 1 - at, std::to_string(found));
    }
    return line;
}

void Day::play(const std::string& written)
{
    const std::string line = with_addresses(written);
    std::string_view rest = line;
    const std::string_view what = word(rest);
    if (what == "company") return company(rest);
    if (what == "setting")
        return system_->add_setting("station", std::string(rest));  // "setting CC TEST = Y"; before it
    if (what == "pole" && rest == "unplugged") return till_.unplug_pole();
    if (what == "pole" && rest == "plugged in") return till_.plug_pole();  // again
    if (what == "terminal") return till_.type_at_pole(std::string(rest));  // "terminal 3SO DV1001:2": 3 scans that
    if (what == "scale") {  // "scale 48000 L", read by the next Ctrl+S; "scale 48000 L ..." is sent again and again
        const bool goes_on = rest.ends_with(" ...");
        if (goes_on) rest.remove_suffix(4);
        return goes_on ? till_.send_on(std::string(rest)) : till_.send(std::string(rest));
    }
    if (what == "pole") return system_->add_setting("devices", std::string(rest) + " = " + till_.open_pole());
    if (what == "file") {  // "file credit.pdf" lies in the company's folder from now on; "file OTHER.APL" is a company,
                           // that of such a name where there is one
        if (rest.ends_with(".APL")) return system_->add_company(std::string(rest));
        const std::string path = system_->folder() + "/" + std::string(word(rest));
        if (rest.empty()) {
            std::ofstream(path) << "a file";
        } else {  // "file ROWS.TXT 120 A;;5": so many lines of these columns
            std::ofstream rows(path);
            const int count = std::atoi(std::string(word(rest)).c_str());
            std::string row(rest);
            std::ranges::replace(row, ';', '\t');
            for (int i = 0; i < count; ++i) rows << row << '\n';
        }
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
        return;
    }
    if (what == "pick") {  // "pick C:\\credit.pdf": what a person chooses in the next file picker
        system_->command("answer " + std::string(rest));
        return;
    }
    if (what == "copied") {  // in another program: "copied LINE" adds one, "copied" alone ends the text
        if (!rest.empty()) return void(copied_ += std::string(rest) + "\r");
        system_->command("clipboard " + std::exchange(copied_, {}));
        return;
    }
    if (what == "started") return started(rest);
    if (what == "disk") return system_->fill_disk(rest == "full");                        // "disk full", "disk free"
    if (what == "busy") return system_->keep_busy(std::atoi(std::string(rest).c_str()));  // "busy 1000": in ms
    if (what == "database") return system_->turn_database(std::string(rest));             // "database stop", "restart"
    if (what == "computer") {  // "computer sleeps", with its lid closed; "computer wakes"
        system_->fall_asleep(goes_on_ = rest == "sleeps");
        return;
    }
    if (what == "printer") return Paper::refuse(system_->folder(), rest == "refuses");  // "printer takes"
    if (what == "renew") return system_->renew_screens();
    if (what == "station") return station(std::string(rest));
    if (what == "partner") return partner(rest);
    if (what == "at") return go_to(rest == "home" ? "" : std::string(rest));
    if (what == "server") return server(rest);
    if (what == "open") return open(std::string(rest));
    if (what == "type") return type(rest);
    if (what == "row") {  // "row 1|bolt||12": each part is typed and left with Enter
        for (std::string_view left = rest;;) {
            keys(left.substr(0, left.find('|')));
            press(13);
            if (left.find('|') == left.npos) return;
            left.remove_prefix(left.find('|') + 1);
        }
    }
    if (what == "key") return key(rest);
    if (what == "keys") return keys(rest);
    if (what == "rush") return rush(rest);
    if (what == "burst" || what == "scan") {  // all at once, as a scanner types; "scan HAMMER": and Enter behind it
        settle();
        system_->command("text " + std::string(rest) + (what == "scan" ? "\r" : ""));
        return settle();
    }
    if (what == "shaking") {  // "shaking on", "shaking off"
        shaking_ = rest == "on";
        return;
    }
    if (what == "click") return click(rest);
    if (what == "right") return click_right(std::string(rest));
    if (what == "outside") {  // "outside 60,648": a click beside the screens, counted from the corner of the display
        system_->command("window *");
        click(rest);
        system_->command("window ");
        return;
    }
    if (what == "double") {  // a double click
        click(rest);
        const Spot there = spot(std::string(rest));
        mouse(MOUSE_DOUBLE, there.x, there.y);
        mouse(MOUSE_RELEASE, there.x, there.y);
        return settle();
    }
    if (what == "drag") return drag(rest);
    if (what == "wheel") return wheel(rest);
    if (what == "expect") return expect(rest);
    if (what == "answer") return answer(std::string(rest));
    if (what == "random") return random(rest);
    if (what == "lists") return lists(rest);
    if (what == "slips") return slips(rest);
    if (what == "detours") return detours(rest);
    if (what == "headings") return headings(rest);
    if (what == "field") return field(rest);
    if (what == "close") return press(319);
    if (what == "quit") {  // the close box of the whole window
        system_->command("quit");
        return;
    }
    if (what == "size") {  // "size 1200x700", the inner area of the screen in front
        const size_t by = rest.find('x');
        settle();
        system_->command("size " + std::string(rest.substr(0, by)) + " " +
                         std::string(rest.substr(std::min(by, rest.size() - 1) + 1)));
        Sleep(20);  // the window tells its screen, and that queues a key
        return settle();
    }
    if (what == "balanced") {
        settle();
        if (!books_.knows_company()) books_.remember(system_->delivered_company());
        return once_written([&] {
            books_.open(system_->company_file());
            if (const std::string wrong = books_.unbalanced(); !wrong.empty()) throw Miss{"balanced books", wrong};
        });
    }
    if (what == "shot") {
        settle();
        system_->command("window *");
        const bool done = system_->command("shot " + std::string(rest));
        system_->command("window ");
        if (!done) throw Miss{"a picture " + std::string(rest), "it could not be written"};
        return;
    }
    if (what == "kill") {
        books_.close();
        system_->cut();
        system_->start();
        return sign_in();
    }
    throw Miss{"a line that a day knows", "\"" + std::string(what) + "\""};
}

void Day::finish()
{
    books_.close();
    for (auto& [user, there] : stations_) there->leave();

    // Whoever copies the company file while nobody works gets everything.
    namespace fs = std::filesystem;
    const std::string file = system_->company_file(), log = file + "-wal";
    if (fs::exists(log) && fs::file_size(log) && fs::last_write_time(log) > fs::last_write_time(file))
        throw Miss{file + " holds all that was filed", "the last of it stands in its log only"};
}

static int play(const std::string& file, std::istream& day_file, const std::string& out)
{
    Day day(out);
    std::string line;
    int number = 0;
    try {
        while (std::getline(day_file, line)) {
            ++number;
            while (line.ends_with(' ') && !line.starts_with("type")) line.pop_back();
            if (const size_t start = line.find_first_not_of(' '); start == line.npos || line[start] == '#') continue;
            day.play(pf::from_utf8(line));  // as the screens hold it
        }
        line = "(end)";
        day.finish();
    } catch (const Miss& miss) {
        std::cerr << file << ":" << number << ": " << line << "\n  expected: " << miss.expected
                  << "\n  found:    " << miss.found << "\n";
        try {
            std::cerr << "  picture:  " << day.picture() << "\n";
        } catch (const Miss&) {
        }
        return 1;
    } catch (const LeftOut& here) {
        std::cerr << file << " is left out: " << here.why << "\n";
        return left_out;
    } catch (const std::exception& problem) {
        std::cerr << file << ":" << number << ": " << line << "\n  " << problem.what() << "\n";
        return 1;
    }
    return 0;
}

int main(int count, char** arguments)
{
    keep_one_day(KAV_TEST_DAY);
    std::string file, out;
    bool is_clean = false;
    for (int n = 1; n < count; ++n)
        if (std::string_view(arguments[n]) == "--out" && n + 1 < count)
            out = arguments[++n];
        else if (std::string_view(arguments[n]) == "--clean")
            is_clean = true;
        else
            file = arguments[n];
    std::ifstream day_file(file);
    if (!day_file) {
        std::cerr << "play FILE.day [--out FOLDER] [--clean]\n";
        return 2;
    }
    if (out.empty()) out = "/tmp/play-" + std::to_string(getpid());
    if (out[0] != '/') {
        char here[4096];
        out = std::string(getcwd(here, sizeof here) ? here : "") + "/" + out;
    }
    if (std::filesystem::exists(out) && !std::filesystem::is_empty(out) &&
        !std::filesystem::exists(out + "/LIBRARY.APL")) {
        std::cerr << out << " holds other things, and would be emptied\n";
        return 2;
    }
    const int result = play(file, day_file, out);
    if (is_clean && !result) std::filesystem::remove_all(out);
    return result;
}
