// Handheld terminals with which packers scan the labels of boxes. All of them share one radio link at a serial port.
#include "terminals.h"
#include "../../document/kept.h"
#include "../../trade/orders.h"
#include "labels.h"
#include "partners.h"
#include "rec/inv.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

// ---- What they show: English, Spanish

struct Screen {
    const char *english, *spanish;
};

constexpr Screen menu = {
    "@C0@1,1,0, QUENVALE INVENTORY @2,1,0,  MAKE A SELECTION @3,1,0,1-ScanBox  3-CkLabel"
    "@4,1,1,2-ScanPlt  4-NotUsed",
    "@C0@1,1,0, QUENVALE OPCIONES @2,1,0,1-Marca Caja @3,1,0,2-Marca Tarima"
    "@4,1,1,3-Revisar Etiqueta"};
// Shown after a choice other than 1 to 4. It has the words of the menu behind other codes.
constexpr Screen menu_again = {
    "@C3@C4@V22@1,1,0, QUENVALE INVENTORY @2,1,0,  MAKE A SELECTION  @3,1,0,1-ScanBox  "
    "3-CkLabel@4,1,1,2-ScanPlt  4-NotUsed",
    "@C3@C4@V22@1,1,0, QUENVALE OPCIONES @2,1,0,1-Marca Caja @3,1,0,2-Marca Tarima"
    "@4,1,1,3-Revisar Etiqueta"};
constexpr Screen scan_box = {"@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,     SCAN BOXES @3,1,1,Scan Box:",
                             "@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,    MARCAR CAJAS @3,1,1,Marcar Caja:"};
constexpr Screen scan_pallet = {"@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,    SCAN PALLET @3,1,1,Scan Box:",
                                "@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,   MARCAR TARIMA @3,1,1,Marcar Caja:"};
constexpr Screen check_label = {"@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,     CHECK LABEL @3,1,1,Scan Box:",
                                "@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,  REVISAR ETIQUETA @3,1,1,Marcar Caja:"};
constexpr Screen already_scanned = {
    "@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,     SCAN BOXES @4,1,0,Box already scanned@3,1,1,Scan Box:",
    "@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,    MARCAR CAJAS @4,1,0,Caja Marcar@3,1,1,Marcar Caja:"};
constexpr Screen packer_of_order = {"@C4@1,1,0, QUENVALE INVENTORY @2,1,0,     SCAN BOXES @4,1,1,Scan Packer:",
                                    "@C4@1,1,0, QUENVALE INVENTORY @2,1,0,    MARCAR CAJAS @4,1,1,Scan Sp Packer:"};
constexpr Screen packer_of_invoice = {"@C4@1,1,0, QUENVALE INVENTORY @2,1,0,     SCAN BOXES @4,1,1,Scan Packer:",
                                      "@C4@1,1,0, QUENVALE INVENTORY @2,1,0,    MARCAR CAJAS @4,1,1,Marcar Empacador:"};
constexpr Screen no_document = {
    "@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,     SCAN BOXES @4,1,0,Not order/invoice@3,1,1,Scan Box:",
    "@C2@C3@C4@1,1,0, QUENVALE INVENTORY @2,1,0,    MARCAR CAJAS @4,1,0,No orden/recivo@3,1,1,Marcar Caja:"};
constexpr const char* other_truck = "@V26";

// ---- Boxes of orders and invoices

struct Kind {
    // The field numbers by which pack(), ship() and check() treat orders and invoices alike. Each
    // label picks one of the two kinds below.
    int box, packed, shipped, packer, ship_via;
    const Screen& ask_packer;
};
constexpr Kind of_order = {item_so::box,        item_so::box_packed, item_so::box_shipped,
                           item_so::box_packer, item_so::ship_via,   packer_of_order};
constexpr Kind of_invoice = {item_si::box,        item_si::box_packed, item_si::box_shipped,
                             item_si::box_packer, item_si::ship_via,   packer_of_invoice};

// An empty one has no kind and document 0. Callers must find that no record can be read for it
// before they use kind.
struct Box {
    const Kind* kind = nullptr;
    DMA document = 0;
    u16 line = 0;
};

// A number that was given up keeps its place.
bool is_box(MMD* record, const Kind& kind, u16 line)
{
    return line <= fdlin(record, kind.box) && document::text_in(record, kind.box, line) != "-";
}

Box labelled_box(u16 dbcur, const std::string& scanned)  // "SO DV1001:3"
{
    constexpr size_t number_at = 3;
    const size_t colon = scanned.find(':', number_at);
    // The test for a colon comes first: a text too short for one has none, so scanned[1] is not
    // reached.
    if (colon == scanned.npos || (scanned[1] != 'O' && scanned[1] != 'I')) return {};
    const std::string number = scanned.substr(number_at, colon - number_at);
    Box box{scanned[1] == 'O' ? &of_order : &of_invoice};
    box.document =
        box.kind == &of_order ? sale_numbered(dbcur, number) : find_text(dbcur, gbl->siix1[dbcur], number.c_str());
    // A text that is no number gives 0, and so does one below zero; both are refused below, as is
    // a line behind the last box.
    box.line = u16(std::clamp(std::atoi(scanned.c_str() + colon + 1), 0, 0xFFFF));
    const Record record(rcred(dbcur, box.document));
    return record && box.line && is_box(record, *box.kind, box.line) ? box : Box{};
}

bool is_marked(MMD* record, int field, u16 line) { return *fdget(record, field, line) == '.'; }

void keep_hash(u16 dbcur, DMA item, u16 line, const std::string& word, const std::string& behind)
{
    char hash[128];
    Record logins(rcredl(dbcur, item));
    // When the item is locked or no hash comes about, the word stays as it was typed in, and the
    // next login with it tries again.
    if (!logins || !pf_password_hash(word.c_str(), hash, sizeof hash - 1)) return;
    fdputf(logins, inv::codes, line, (hash + behind).c_str());
    rcwrtd(dbcur, logins.release());
    krt_commit();
}

// ---- One terminal

class Terminal
{
public:
    std::string answer(u16 dbcur, std::string typed);
    i64 silent_until = 0;  // ms; who has typed a wrong login waits for his answer
    std::string late_answer;

private:
    enum class State : u8 { unseen, login, menu, boxes, packer, pallet, check };

    std::string show(const Screen& screen) const { return is_spanish_ ? screen.spanish : screen.english; }
    std::string show(const Screen& screen, State next) { return state_ = next, show(screen); }
    std::string show_login(bool after_error);
    std::string log_in(u16 dbcur, const std::string& word);
    std::string choose(const std::string& choice);
    std::string pack(u16 dbcur, const std::string& scanned);
    std::string name_packer(u16 dbcur, const std::string& id);
    std::string ship(u16 dbcur, const std::string& scanned);
    std::string check(u16 dbcur, const std::string& scanned) const;

    State state_ = State::unseen;
    bool is_spanish_ = false, is_mixed_ = false;
    // The box whose packer is asked for. It is set by pack() and read by name_packer().
    Box last_;
    std::string pallet_;  // how its first box travels
};

std::string Terminal::show_login(bool after_error)
{
    state_ = State::login;
    return after_error ? "@C0@1,1,0, QUENVALE INVENTORY @V21@4,1,0,Login Error@2,1,1,   Enter Login:"
                       : "@C0@1,1,0, QUENVALE INVENTORY @2,1,1,   Enter Login:";
}

// The words are lines of an item of their own; behind a word stands the language of who logs in with it. People type
// them there, and the first login leaves only what tells whether a word is right.
std::string Terminal::log_in(u16 dbcur, const std::string& word)
{
    const DMA item = item_numbered(dbcur, item_of_logins);
    const Record logins(rcred(dbcur, item));
    // The first empty line ends the list, so words behind a gap are not found. An empty word skips
    // the loop.
    for (u16 line = 1; !word.empty(); ++line) {
        const std::string written = document::text_in(logins, inv::codes, line);
        if (written.empty()) break;
        const size_t english = written.find(" E"),
                     spanish = english == written.npos ? written.find(" S") : written.npos;
        // What isn't found is npos, the greatest value, so the minimum is where the word ends:
        // "rose S" gives "rose" and Spanish, and "rose" alone is taken whole, in English.
        const size_t end = std::min({written.size(), english, spanish});
        const std::string known = written.substr(0, end);
        const bool is_clear = known == word;
        if (!is_clear && !(known.starts_with('$') && pf_password_ok(word.c_str(), known.c_str()))) continue;
        // The language behind the word is written back with the hash, or the next login would lose
        // it.
        if (is_clear) keep_hash(dbcur, item, line, word, written.substr(end));
        is_spanish_ = spanish != std::string::npos;
        return show(menu, State::menu);
    }
    constexpr u32 pause = 1000;
    // Only a wrong word costs a second. Link::take() sees silent_until and holds the answer back,
    // and serve_terminals() sends it when the time is over; nothing sleeps here, so other
    // terminals go on.
    if (!word.empty()) silent_until = i64(timeGetTime()) + pause;
    return show_login(!word.empty());
}

std::string Terminal::choose(const std::string& choice)
{
    // Each choice from the menu begins a new pallet, so that its first box sets how it travels.
    pallet_.clear();
    if (choice == "1") return show(scan_box, State::boxes);
    if (choice == "2") return show(scan_pallet, State::pallet);
    if (choice == "3") return show(check_label, State::check);
    return show(choice == "4" ? menu : menu_again);
}

// A document that a clerk holds just now isn't found: the box is scanned again.
std::string Terminal::pack(u16 dbcur, const std::string& scanned)
{
    const Box box = labelled_box(dbcur, scanned);
    // Locked from here to the write, so that two terminals can't overwrite each other's marks. The
    // record must be tested before box.kind is used, which is null for a label that wasn't
    // understood.
    Record record(rcredl(dbcur, box.document));
    if (!record) return show(no_document);
    // A standing order is packed again and again with the same labels. A box of it that is already
    // marked as shipped begins the next delivery, where another order would answer that it was
    // scanned.
    const bool comes_again = box.kind == &of_order && trade::is_standing(record, trade::sales_orders) &&
                             is_marked(record, box.kind->shipped, box.line);
    if (comes_again)
        trade::begin_delivery(record);
    else if (is_marked(record, box.kind->packed, box.line))
        return show(already_scanned);
    fdputf(record, box.kind->packed, box.line, ".");
    if (!rcwrtd(dbcur, record.release()) || !krt_commit()) return show(no_document);
    // Set only when the mark is committed. After a failure the terminal stays with the boxes and
    // no packer is asked for.
    last_ = box;
    return show(box.kind->ask_packer, State::packer);
}

std::string Terminal::name_packer(u16 dbcur, const std::string& id)
{
    // An unknown packer, or a document that is locked now, leaves the field as it was; the
    // terminal goes on to the next box either way.
    if (name_with_id(dbcur, id.c_str()))
        if (Record record(rcredl(dbcur, last_.document)); record) {
            fdputf(record, last_.kind->packer, last_.line, id.c_str());
            rcwrtd(dbcur, record.release());
            krt_commit();
        }
    return show(scan_box, State::boxes);
}

std::string Terminal::ship(u16 dbcur, const std::string& scanned)
{
    const Box box = labelled_box(dbcur, scanned);
    Record record(rcredl(dbcur, box.document));
    if (!record) return show(no_document);
    const std::string travels = document::text_in(record, box.kind->ship_via);
    // The first readable box decides for the pallet, even one that was shipped before. Later boxes
    // that travel otherwise set is_mixed_.
    if (pallet_.empty()) pallet_ = travels;
    if (is_marked(record, box.kind->shipped, box.line)) return show(already_scanned);
    is_mixed_ |= travels != pallet_;
    // A box can come onto a pallet without having been scanned by itself, so shipping marks it as
    // packed as well.
    fdputf(record, box.kind->packed, box.line, ".");
    fdputf(record, box.kind->shipped, box.line, ".");
    if (!rcwrtd(dbcur, record.release()) || !krt_commit()) return show(no_document);
    std::string shown = show(scan_pallet);
    // Taking the flag clears it in the same step, so the warning is shown once and the next box is
    // judged anew.
    if (std::exchange(is_mixed_, false)) shown.insert(0, other_truck);
    return shown;
}

std::string Terminal::check(u16 dbcur, const std::string& scanned) const
{
    const Box box = labelled_box(dbcur, scanned);
    const Record record(rcred(dbcur, box.document));
    if (!record) return show(no_document);
    const u16 boxes = fdlin(record, box.kind->box);
    bool is_whole = true;
    // Lists the boxes without the given mark, and clears is_whole if there are any. Both calls
    // must therefore be made before the head of the screen is chosen.
    const auto missing = [&](int mark) -> std::string {
        constexpr size_t room = 39;
        std::string list;
        u16 count = 0, all = 0;
        for (u16 line = 1; line <= boxes; ++line) {
            // Given-up numbers count neither as missing nor in all. With boxes 1 to 5, of which 4
            // is given up and 2 and 5 lack the mark, all is 4 and the list reads 2,5.
            if (!is_box(record, *box.kind, line)) continue;
            ++all;
            if (is_marked(record, mark, line)) continue;
            ++count;
            list += std::to_string(line) + ",";
        }
        if (!count) return is_spanish_ ? " No Faltan" : " None Missing";
        is_whole = false;
        if (count == all) return is_spanish_ ? " Todos Faltan" : " All Are Missing";
        list.resize(std::min(list.size(), room));
        if (list.ends_with(',')) list.pop_back();
        return list;
    };
    const std::string packed = missing(box.kind->packed), shipped = missing(box.kind->shipped);
    std::string shown = is_whole ? "27@C2@C3@C4@2,1,0," : "28@C2@C3@C4@2,1,0,";
    shown += (is_spanish_ ? "Empacar:" : "Pack:") + packed;
    shown += (is_spanish_ ? "@3,1,0,Mandado:" : "@3,1,0,Ship:") + shipped;
    return shown += is_spanish_ ? "@4,1,1,Caja Falta [Enter]" : "@4,1,1,Box missing [Enter]";
}

std::string Terminal::answer(u16 dbcur, std::string typed)
{
    constexpr char noise = 14, restart = 15, restart_too = 22;
    const char first = typed.empty() ? char(0) : typed[0];
    if (first == noise) return {};
    // The cast keeps letters above 127 from counting as negative where char is signed. An empty
    // message has first = 0 and is no text.
    const bool is_text = uchar(first) >= ' ' && first != '?';
    // At the login these characters are only cut off, and what follows is tried as the word. In
    // any other state they lead back to the login, with an error if something was typed behind
    // them.
    if (first == restart || first == restart_too) {
        if (state_ != State::login) return show_login(typed.size() > 1);
        typed.erase(0, 1);
        return log_in(dbcur, typed);
    }
    if (state_ == State::login) return log_in(dbcur, typed);
    // After a start the station doesn't know what a terminal was doing, so its first text is
    // answered with the login and an error.
    if (state_ == State::unseen) return show_login(is_text);
    if (!is_text) {
        // An empty entry steps back: from the menu to the login, from the packer to the boxes
        // without naming one, and from the others to the menu.
        if (state_ == State::menu) return log_in(dbcur, typed);
        return state_ == State::packer ? show(scan_box, State::boxes) : show(menu, State::menu);
    }
    switch (state_) {
        case State::boxes:
            return pack(dbcur, typed);
        case State::packer:
            return name_packer(dbcur, typed);
        case State::pallet:
            return ship(dbcur, typed);
        case State::check:
            return check(dbcur, typed);
        default:
            return choose(typed);
    }
}

// ---- All of them

struct Link {  // of the station's thread alone
    HANDLE port = INVALID_HANDLE;
    u32 last_try = 0;
    std::string begun;  // a line whose end is still to come
    // Found by the character that begins each message: 0 to 9, then A for 10 up to G for 16.
    std::array<Terminal, 17> terminals;

    void open();
    void send(size_t terminal, const std::string& screen) const;
    void take(u16 dbcur, const std::string& line);
};

// Also when somebody has pulled the cable, and puts it back, or plugs it in after the station has started.
void Link::open()
{
    constexpr u32 as_port = 32, baud = 57600, bits = 8, pause = 2000;
    // At most one try in two seconds, as serve_terminals() calls this whenever the port is closed.
    // The unsigned difference stays right when the clock wraps around.
    if (last_try && timeGetTime() - last_try < pause) return;
    last_try = timeGetTime();
    const std::string name = setting("RADIO LINK PORT");
    port = name.empty() ? INVALID_HANDLE : open_file(name.c_str(), as_port);
    DCB state{};
    if (port == INVALID_HANDLE || !GetCommState(port, &state)) return;
    state.BaudRate = baud;
    state.ByteSize = bits;
    state.fParity = state.Parity = 0;
    SetCommState(port, &state);
}

void Link::send(size_t terminal, const std::string& screen) const
{
    constexpr char end = 4;
    if (screen.empty()) return;
    std::string bytes(1, char(terminal < 10 ? '0' + terminal : 'A' + terminal - 10));
    bytes += screen;
    bytes += end;
    u32 put = 0;
    WriteFile(port, bytes.data(), u32(bytes.size()), &put, nullptr);
}

void Link::take(u16 dbcur, const std::string& line)
{
    if (line.empty()) return;
    // The reverse of what send() writes: C is 12. A character below 0 turns into a huge number and
    // is refused by the next test.
    const size_t number = size_t(line[0] >= 'A' ? line[0] - 'A' + 10 : line[0] - '0');
    if (number >= terminals.size()) return;
    Terminal& terminal = terminals[number];
    // What is typed during the wait after a wrong login is dropped, not kept for later.
    if (terminal.silent_until) return;
    const std::string screen = terminal.answer(dbcur, line.substr(1));
    if (terminal.silent_until)
        terminal.late_answer = screen;
    else
        send(number, screen);
}

}  // namespace

void serve_terminals(u16 dbcur)
{
    constexpr size_t longest = 200;
    // Kept between calls and never deleted, so half-read lines and the state of each terminal
    // outlast a closed port.
    static Link& link = *new Link;
    if (link.port == INVALID_HANDLE) link.open();
    if (link.port == INVALID_HANDLE) return;
    // Late answers leave only from here, so this function has to be called again and again, also
    // when nobody types.
    for (size_t n = 0; n < link.terminals.size(); ++n) {
        Terminal& one = link.terminals[n];
        if (!one.silent_until || i64(timeGetTime()) < one.silent_until) continue;
        one.silent_until = 0;
        link.send(n, one.late_answer);
    }
    char bytes[200];
    u32 got = 0;
    while (ReadFile(link.port, bytes, sizeof bytes, &got, nullptr) && got)
        for (const char c : std::string_view(bytes, got)) {
            if (c == '\r')
                link.take(dbcur, std::exchange(link.begun, {}));
            else if (link.begun.size() < longest)
                link.begun += c;
        }
    // The handle is marked as closed in the same step, and the next call tries to open the port
    // again.
    if (!got && GetLastError()) CloseHandle(std::exchange(link.port, INVALID_HANDLE));
}

}  // namespace partners
