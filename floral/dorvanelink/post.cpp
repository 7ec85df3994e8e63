#include "post.h"
#include <sstream>
#include "entries.h"
#include "mail.h"
#include "new_files.h"
#include "partners.h"
#include "readers.h"
#include "rec/item_po.h"
#include "rec/name.h"
#include "sending.h"
#include "unseen.h"
#include "walk.h"

namespace partners
{

namespace
{

using namespace rec;

std::string file_of(u16 dbcur, const std::string& id) { return exchange_folder(dbcur) + id; }

DMA record_with(u16 dbcur, const std::string& id)
{
    return find_text(dbcur, Record(ixopen(dbcur, message::file, 1)), id.c_str());
}

DMA write_record(u16 dbcur, const std::string& id, u16 kind, u16 state, DMA partner, ctext name, ctext about,
                 ctext why = nullptr)
{
    const DMA known = record_with(dbcur, id);
    MMD* const record = known ? rcredl(dbcur, known) : rcalc(dbcur, message::file);
    if (!record) return 0;
    fdput(record, message::id, 1, id.c_str());
    fdputf(record, message::name, 1, name);
    fdputf(record, message::about, 1, about);
    fdputf(record, message::why, 1, why);
    rlput(record, message::partner, 1, partner);
    fixput<u16>(record, message::kind, kind);
    fixput<u16>(record, message::state, state);
    if (!known) fixput<u32>(record, message::since, u32(now()));
    return rcwrtd(dbcur, record);
}

// ---- Sending. One thread at a time: two would overtake each other.

i32 sending;
std::map<DMA, u32> pauses;  // minutes until a partner is tried again; under the lock above

struct Waiting {
    DMA record;
    u32 next_try;
};

// The oldest message to that partner that lies at this computer: none goes before it.
std::optional<Waiting> oldest(u16 dbcur, DMA partner)
{
    const Record index(ixopen(dbcur, message::file, 2));
    for (Walk found(dbcur, index, u16(message::s_waiting), partner); const DMA at : found)
        if (const Record record(rcred(dbcur, at)); record && !lies_elsewhere(dbcur, record))
            return Waiting{at, fixget<u32>(record, message::next_try)};
    return {};
}

// The last message of that name to the same partner, perhaps from another computer: an older one would take its place there.
DMA newest_of(u16 dbcur, DMA address, MMD* waiting)
{
    const Record index(ixopen(dbcur, message::file, 3));
    const std::string name = document::text_in(waiting, message::name);
    uchar key[64];
    std::memset(key, 0xFF, sizeof key);
    for (DMA at = ixstep(dbcur, index, key, -1); at && at != address; at = ixstep(dbcur, index, key, -1)) {
        const Record newer(rcred(dbcur, at));
        const u16 state = newer ? fixget<u16>(newer, message::state) : u16(0);
        if ((state == message::s_waiting || state == message::s_sent) &&
            document::text_in(newer, message::name) == name &&
            rlget(newer, message::partner, 1) == rlget(waiting, message::partner, 1))
            return at;
    }
    return address;
}

std::vector<DMA> partners_waiting(u16 dbcur)
{
    std::vector<DMA> all;
    const Record index(ixopen(dbcur, message::file, 2));
    Walk found(dbcur, index, u16(message::s_waiting));
    for (const DMA at : found) {
        (void)at;
        const DMA partner = found.column<DMA>(1);
        if (all.empty() || all.back() != partner) all.push_back(partner);
    }
    return all;
}

bool goes_on() { return gbl->quit != 3; }

// What the user reads while he waits for a message to be sent.
class Told
{
public:
    Told(u16 kind, MMD* partner)
    {
        constexpr struct {
            u16 kind;
            const char* words;
        } known[] = {{message::k_items, "inventory update"},
                     {message::k_customer, "customer update"},
                     {message::k_order, "purchase order update"},
                     {message::k_photo, "photo update"},
                     {message::k_labels, "label print job"}};
        for (const auto& [number, words] : known)
            if (number == kind && krt_pws()->app_handle) {
                const std::string name = document::text_in(partner, name::full_name);
                msg_window((" \xFE  Sending " + std::string(words) + " to " + name + " by FTP  \xFE ").c_str(), 0, 0,
                           0);
                is_shown_ = true;
            }
    }
    ~Told()
    {
        if (is_shown_) unhelp();
    }
    Told(const Told&) = delete;
    Told& operator=(const Told&) = delete;

private:
    bool is_shown_ = false;
};

// Empty = it has arrived.
std::string send(u16 dbcur, MMD* record)
{
    const std::string id = document::text_in(record, message::id), path = file_of(dbcur, id);
    const Record name(rcred(dbcur, rlget(record, message::partner, 1)));
    if (!name) return "the partner is no longer on file";
    const Address to = address_of(name);
    if (to.server.empty()) return "the partner has no FTP line";
    if (to.is_unknown_here) return "its password was typed at another computer: type the FTP line again here";
    const std::string remote = document::text_in(record, message::name);
    const pf_sending file{to.server.c_str(), to.user.c_str(), to.password.c_str(),
                          path.c_str(),      remote.c_str(),  goes_on};
    char why[200] = "";
    const Told told(fixget<u16>(record, message::kind), name);
    return pf_send(&file, why, sizeof why) ? "" : why;
}

// An order may be made void before it is on its way: no nursery is to grow for nobody.
bool is_cancelled(u16 dbcur, MMD* waiting)
{
    if (fixget<u16>(waiting, message::kind) != message::k_order) return false;
    const DMA order = order_numbered(dbcur, document::text_in(waiting, message::about));
    const Record record(rcred(dbcur, order));
    return !record || fixget<u16>(record, item_po::status) & item_po::f_void;
}

constexpr u32 longest_pause = 60;  // minutes

// In a commit of its own. False: the message waits, or another station that has the record is sending it.
bool send_one(u16 dbcur, DMA address, std::string& why)
{
    Record record(rcredl(dbcur, address));
    if (!record || fixget<u16>(record, message::state) != message::s_waiting) return false;
    if (newest_of(dbcur, address, record) != address || is_cancelled(dbcur, record))
        return rcdel(dbcur, record.release()), krt_commit() != 0;
    const DMA partner = rlget(record, message::partner, 1);
    why = send(dbcur, record);
    const bool has_arrived = why.empty();
    if (has_arrived) {
        pauses.erase(partner);
        fixput<u16>(record, message::state, message::s_sent);
    } else {
        u32& minutes = pauses[partner];
        minutes = minutes ? std::min(minutes * 2, longest_pause) : 1;
        fixput<u32>(record, message::next_try, u32(now()) + minutes * 60);
    }
    fdputf(record, message::why, 1, why.c_str());
    rcwrtd(dbcur, record.release());
    krt_commit();
    return has_arrived;
}

std::string send_all_to(u16 dbcur, DMA partner, bool at_once)
{
    std::string why;
    while (const auto next = oldest(dbcur, partner)) {
        const i64 wait = next->next_try - now();
        if (!at_once && wait > 0 && wait <= longest_pause * 60) break;  // more is left of a clock that was wrong
        if (!goes_on() || !send_one(dbcur, next->record, why)) break;
    }
    return why;
}

}  // namespace

bool lies_elsewhere(u16 dbcur, MMD* waiting)
{
    return _access(file_of(dbcur, document::text_in(waiting, message::id)).c_str(), 0) != 0;
}

bool post(u16 dbcur, const Outgoing& letter)
{
    const std::string id = new_id();
    pf_new_folder(exchange_folder(dbcur).c_str());
    if (write_file_whole(file_of(dbcur, id), letter.bytes) &&
        write_record(dbcur, id, letter.kind, message::s_waiting, letter.partner, letter.name.c_str(),
                     letter.about.c_str()))
        return true;
    ::message(MSGF_WARNING, "The disk is full. Nothing was filed.");
    return false;
}

void send_waiting(u16 dbcur)
{
    const LockWord lock(sending);
    for (const DMA partner : partners_waiting(dbcur)) send_all_to(dbcur, partner, false);
}

bool send_now(u16 dbcur, DMA partner)
{
    krt_commit();
    std::string why;
    {
        const LockWord lock(sending);
        why = send_all_to(dbcur, partner, true);
        if (why.empty() && goes_on() && oldest(dbcur, partner)) why = "another station is sending to this partner";
    }
    if (!why.empty())
        krt_tell_user(("FTP: An error occurred while sending file\r" + why + ". It will be sent later.").c_str());
    return why.empty();
}

// A sent message can be sent again for a month. Files without a record belong to messages that were never committed.
static bool is_forgotten(u16 dbcur, const std::string& id, i64 changed)
{
    constexpr i64 hour = 3600, month = 30 * 24 * hour;
    const Record record(rcred(dbcur, record_with(dbcur, id)));
    if (!record) return now() - changed > hour;  // another station may be about to commit it
    return fixget<u16>(record, message::state) != message::s_waiting && now() - changed > month;
}

void drop_forgotten_files(u16 dbcur)
{
    WIN32_FIND_DATAA found;
    const std::string folder = exchange_folder(dbcur);
    const HANDLE search = FindFirstFileA((folder + "*").c_str(), &found);
    if (!search) return;
    do {
        const std::string name = found.cFileName;
        const bool is_ours = name.size() == 32 && name.find_first_not_of("0123456789ABCDEF") == name.npos;
        i64 changed = 0;
        pf_file_info((folder + name).c_str(), nullptr, &changed);
        if (is_ours && is_forgotten(dbcur, name, changed)) delete_file((folder + name).c_str());
    } while (FindNextFileA(search, &found));
    FindClose(search);
}

// Through to the disk: the record that names it may be there after a power cut.
bool write_file_whole(const std::string& path, const std::string& bytes)
{
    const HANDLE file = open_file(path.c_str(), 4);
    if (file == INVALID_HANDLE) return false;
    const bool is_whole = write_file(file, bytes.data(), u32(bytes.size())) == i32(bytes.size()) && pf_commit(file);
    CloseHandle(file);
    return is_whole;
}

std::string bytes_of(const std::string& path, u32 most)
{
    std::string bytes;
    const HANDLE file = pf_open_plain(path.c_str());
    if (file == INVALID_HANDLE) return bytes;
    if (const u32 size = GetFileSize(file, nullptr); size <= most) bytes.resize(size);
    if (read_file(file, bytes.data(), u32(bytes.size())) != i32(bytes.size())) bytes.clear();
    CloseHandle(file);
    return bytes;
}

namespace
{

// A message that is sent once more has a number of its own: the partner would take it for the one he has.
void send_as_new(u16 dbcur, MMD* sent)
{
    Outgoing again{fixget<u16>(sent, message::kind), rlget(sent, message::partner, 1),
                   document::text_in(sent, message::name), document::text_in(sent, message::about),
                   bytes_of(file_of(dbcur, document::text_in(sent, message::id)))};
    if (again.bytes.empty())
        return void(::message(MSGF_NOTE, "It was sent long ago, or from another computer. File its document again."));
    Arrived as_read;
    if (read(again.bytes, 0, as_read) && as_read.fields) again.bytes = written(again.kind, as_read.fields);
    if (post(dbcur, again)) send_now(dbcur, again.partner);
}

void take_again(u16 dbcur, DMA address, MMD* aside)
{
    const std::string name = document::text_in(aside, message::name), folder = updates_folder();
    const std::string kept = exchange_folder(dbcur) + "ASIDE\\" + document::text_in(aside, message::id);
    if (folder.empty() || bytes_of(kept).empty() || !CopyFileA(kept.c_str(), (folder + name).c_str(), 1))
        return void(::message(MSGF_NOTE, "It can't be taken again: there is a file of that name."));
    if (MMD* const record = rcredl(dbcur, address)) rcdel(dbcur, record);
    if (krt_commit()) delete_file(kept.c_str());
}

}  // namespace

void send_again(u16 dbcur, DMA address)
{
    const Record record(rcred(dbcur, address));
    if (!record) return;
    const u16 state = fixget<u16>(record, message::state);
    if (fixget<u16>(record, message::kind) == message::k_letter)
        return mail_again(document::text_in(record, message::about));
    if (state == message::s_waiting) {
        if (lies_elsewhere(dbcur, record)) return void(::message(MSGF_NOTE, words_of_elsewhere));
        send_now(dbcur, rlget(record, message::partner, 1));
    }
    if (state == message::s_sent) {
        const DMA newest = newest_of(dbcur, address, record);
        return newest == address ? send_as_new(dbcur, record) : send_again(dbcur, newest);
    }
    if (state == message::s_aside) take_again(dbcur, address, record);
    if (state == message::s_accepted) make_nursery_so();
    if (state == message::s_offered)
        take_prices(dbcur, address, bytes_of(file_of(dbcur, document::text_in(record, message::id))));
}

bool was_done(u16 dbcur, const Arrived& arrived)
{
    const Record known(rcred(dbcur, record_with(dbcur, arrived.id)));
    if (!known) return false;
    const u16 state = fixget<u16>(known, message::state);
    return state == message::s_done || state == message::s_accepted || state == message::s_offered;
}

bool keep_as(u16 dbcur, const Arrived& arrived, u16 state, DMA partner, ctext about, ctext why)
{
    return write_record(dbcur, arrived.id, arrived.kind, state, partner, nullptr, about, why);
}

bool keep_bytes(u16 dbcur, const Arrived& arrived)
{
    fdput(arrived.fields, id_field, 1, arrived.id.c_str());
    pf_new_folder(exchange_folder(dbcur).c_str());
    return write_file_whole(file_of(dbcur, arrived.id), written(arrived.kind, arrived.fields));
}

void keep_aside(u16 dbcur, const std::string& id, u16 kind, const std::string& file_name, const char* why)
{
    write_record(dbcur, id, kind, message::s_aside, 0, file_name.c_str(), nullptr, why);
}

void keep_letter(u16 dbcur, const std::string& to, const std::string& about, const std::string& why)
{
    const u16 state = why.empty() ? message::s_sent : message::s_aside;
    write_record(dbcur, new_id(), message::k_letter, state, 0, to.c_str(), about.c_str(), why.c_str());
}

static std::string id_of(const std::string& what, const std::string& key) { return "=" + what + "/" + key; }

std::vector<std::string> remembered(u16 dbcur, const std::string& what, const std::string& key)
{
    const Record record(rcred(dbcur, record_with(dbcur, id_of(what, key))));
    std::istringstream all(record ? document::text_in(record, message::about) : "");
    std::vector<std::string> numbers;
    for (std::string one; std::getline(all, one, '|');) numbers.push_back(one);
    return numbers;
}

bool remember(u16 dbcur, const std::string& what, const std::string& key, const std::string& number)
{
    std::string all;
    for (const std::string& known : remembered(dbcur, what, key)) {
        if (known == number) return true;
        all += known + '|';
    }
    return write_record(dbcur, id_of(what, key), message::k_step, message::s_done, 0, nullptr, (all + number).c_str());
}

}  // namespace partners
