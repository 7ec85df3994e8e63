#include "duties.h"
#include "entries.h"
#include "messages.h"
#include "partners.h"
#include "post.h"
#include "readers.h"
#include "run.h"
#include "terminals.h"
#include "new_files.h"
#include "rec/name.h"
#include "rec/item_po.h"
#include "walk.h"

namespace partners
{

namespace
{

using namespace rec;

constexpr i64 broker_rhythm = 3000, answer_time = 1800, growing_time = 60;  // seconds

struct State {  // of this station; its thread alone works with it
    bool has_begun = false, takes_files = false;
    i64 last_look = 0, last_check = 0, last_entered = 0;
    std::map<std::string, i64> stuck;  // files that are dealt with and can't be deleted, by name and time
} state;

// True also when the clock was set back since then: nothing would come for as long.
bool has_passed(i64 since, i64 seconds)
{
    const i64 gone = now() - since;
    return gone < 0 || gone >= seconds;
}

// ---- Orders that no nursery has confirmed

void warn_about(u16 dbcur, DMA address)
{
    Record order(rcredl(dbcur, address));
    if (!order) return;  // somebody works on it: next time
    const u16 status = fixget<u16>(order, item_po::status);
    if (status & (item_po::f_warned | item_po::f_void)) return;
    fixput<u16>(order, item_po::status, u16(status | item_po::f_warned));
    const std::string number = document::text_in(order, item_po::number);
    const Record vendor(rcred(dbcur, rlget(order, item_po::vendor, 1)));
    const std::string name = document::text_in(vendor, name::full_name);
    if (!rcwrtd(dbcur, order.release()) || !krt_commit()) return;
    krt_tell_user(("PO #" + number + " to " + name + "\rhas not been confirmed after 1/2 hour.").c_str());
}

// An order is closed by its bill, which is filed as it is sent: that says nothing about its answer.
void check_unconfirmed(u16 dbcur)
{
    constexpr u16 open = 0, closed = 1, not_answered = 0;
    std::vector<DMA> late;
    for (const u16 state : {open, closed}) {
        Walk waiting(dbcur, gbl->poix3[dbcur], state, not_answered);
        for (const DMA at : waiting)
            if (i64(waiting.column<u32>(2)) + answer_time < now()) late.push_back(at);
    }
    for (const DMA order : late) warn_about(dbcur, order);
}

// ---- Files

// Which kinds a station takes. One that only faxes does it for others, too.
bool is_for_us(u16 kind)
{
    const bool nursery = has_role("NUR"), broker_station = has_role("DV");
    if (!nursery && !broker_station) return true;
    const bool from_nursery = kind == message::k_reply || kind == message::k_confirmations;
    return from_nursery ? broker_station : nursery;
}

Reading take(u16 dbcur, const Arrived& arrived)
{
    switch (arrived.kind) {
        case message::k_items:
            return read_items(dbcur, arrived);
        case message::k_customer:
            return read_customer(dbcur, arrived);
        case message::k_order:
            return read_order(dbcur, arrived);
        case message::k_reply:
            return read_reply(dbcur, arrived);
        case message::k_confirmations:
            return read_confirmations(dbcur, arrived);
        case message::k_labels:
            return read_label_job(dbcur, arrived);
        default:
            return Reading::refused;
    }
}

struct Incoming {
    std::string path, name, bytes;
    i64 changed = 0;
    bool is_named(const char* ending) const { return srhsn(name.c_str(), ending); }
};

// A partner's server may be unable to rename what is whole. Its clock may be another one.
bool still_grows(const Incoming& file) { return std::abs(now() - file.changed) < growing_time; }

// A newer one that came under the same name while this one was dealt with is another message, and stays.
bool is_still(const Incoming& file) { return bytes_of(file.path, largest_message) == file.bytes; }

// Nobody can read it: it moves out of the way of the others, and the list tells. It moves as it is: a link among them
// would be copied as what it leads to.
void put_aside(u16 dbcur, const Incoming& file, u16 kind, const char* why)
{
    const std::string folder = exchange_folder(dbcur) + "ASIDE\\";
    const std::string id = new_id();
    pf_new_folder(folder.c_str());
    if (!is_still(file) || !pf_replace(file.path.c_str(), (folder + id).c_str())) return;
    keep_aside(dbcur, id, kind, file.name, why);
    if (!krt_commit()) pf_replace((folder + id).c_str(), file.path.c_str());
}

// True: the file has done its work and goes.
bool take_message(u16 dbcur, const Incoming& file)
{
    Arrived arrived;
    if (!read(file.bytes, file.changed, arrived)) {
        if (!still_grows(file)) put_aside(dbcur, file, 0, "it is no message, or damaged");
        return false;
    }
    if (!is_for_us(arrived.kind)) return put_aside(dbcur, file, arrived.kind, "it is not for this station"), false;
    // Another station may have found it, too. An order waits for its user meanwhile, and is locked when he has answered.
    std::optional<document::NumberingLock> alone;
    if (arrived.kind != message::k_order) alone.emplace(dbcur, message::file);
    if (was_done(dbcur, arrived)) return true;
    const Reading how = take(dbcur, arrived);
    if (how == Reading::refused) put_aside(dbcur, file, arrived.kind, "nobody here sent for it");
    if (how == Reading::of_others) put_aside(dbcur, file, arrived.kind, "an order of somebody else has its number");
    if (how == Reading::not_printed) put_aside(dbcur, file, arrived.kind, "it did not get on paper");
    if (how != Reading::done) return krt_rollback(), false;
    return krt_unwritten() ? krt_commit() != 0 : true;
}

// Tried once: whatever stood against it would do so every second.
bool take_fax_job(u16 dbcur, const Incoming& file)
{
    if (file.bytes.size() < fax_job_size && still_grows(file)) return false;
    if (start_fax_job(dbcur, file.bytes)) return true;
    put_aside(dbcur, file, message::k_fax, "it is no fax job, or did not get on paper");
    return false;
}

bool take_file(u16 dbcur, Incoming& file)
{
    file.bytes = bytes_of(file.path, largest_message);
    if (file.bytes.empty()) {
        if (!still_grows(file)) put_aside(dbcur, file, 0, "it is empty or too large, or can't be read");
        return false;
    }
    if (has_role("FAX") && (file.name[0] | 0x20) == 'f') return take_fax_job(dbcur, file);
    if (file.is_named(".LBL")) return import_label(dbcur, file.bytes);
    return take_message(dbcur, file);
}

void remove(const Incoming& file)
{
    if (is_still(file) && !DeleteFileA(file.path.c_str())) state.stuck[file.name] = file.changed;
}

void look_into(u16 dbcur, const std::string& folder)
{
    std::vector<std::string> names;
    for (const char* const pattern : {"A*.*", "B*.*", "F*.*", "*.KAV", "*.ITR", "*.LBL"}) {
        if (*pattern == 'F' && !has_role("FAX")) continue;
        WIN32_FIND_DATAA found;
        const HANDLE search = FindFirstFileA((folder + pattern).c_str(), &found);
        if (!search) continue;
        do {
            const std::string name = found.cFileName;
            if (std::ranges::find(names, name) == names.end()) names.push_back(name);
        } while (FindNextFileA(search, &found));
        FindClose(search);
    }
    for (const std::string& name : names) {
        Incoming file{folder + name, name, {}, 0};
        pf_file_info(file.path.c_str(), nullptr, &file.changed);
        const auto known = state.stuck.find(name);
        if (known != state.stuck.end() && known->second == file.changed) continue;
        bool is_done;
        {
            const document::OwnStep step;  // one that is refused takes none of the others along
            is_done = take_file(dbcur, file);
        }
        if (is_done) remove(file);
        if (gbl->quit) return;
    }
}

void begin_once()
{
    if (std::exchange(state.has_begun, true)) return;
    state.takes_files = !updates_folder().empty();
}

// Orders that were accepted before the last power cut, or while something stood against entering them.
void enter_accepted()
{
    constexpr i64 until_next_try = 600;
    if (!has_role("NUR") || !(lacks_items() || has_passed(state.last_entered, until_next_try))) return;
    state.last_entered = now();
    make_nursery_so();
}

void look_for_files(u16 dbcur)
{
    begin_once();
    const bool is_broker = has_role("DV");
    if (!has_passed(state.last_look, 1)) return;
    state.last_look = now();
    if (is_broker) {
        if (!has_passed(state.last_check, broker_rhythm + 1)) return;
        state.last_check = now();
    }
    if (state.takes_files) look_into(dbcur, updates_folder());
    enter_accepted();
    if (is_broker) check_unconfirmed(dbcur);  // what was answered is no longer among them
}

bool looks_for_files() { return has_role("DV") || has_role("NUR") || has_role("FAX"); }

// Each duty has a thread of its own: while an order waits for its user's answer, packers go on.
template <void (*work)(u16)>
void all_day(void*)
{
    const u16 dbcur = get_thread_dbcur();
    while (!gbl->quit) {
        work(dbcur);
        pause_ms(100);
        krt_end_read();
    }
}

void send_all(void*)
{
    const u16 dbcur = get_thread_dbcur();
    drop_forgotten_files(dbcur);
    while (!gbl->quit) {
        send_waiting(dbcur);
        krt_end_read();
        for (int n = 0; n < 20 && !gbl->quit; ++n) pause_ms(100);
    }
}

bool begin_thread(void (*body)(void*))
{
    PWS* const before = krt_pws();
    PWS* const own = CreatePWS(nullptr);
    own->G_dbapl = before->G_dbapl ? before->G_dbapl : gbl->G_dbapl;
    prepare_thread_screen(own);
    PutPWS(before);
    return krt_thread(TRACE_PROGRAM, own, body, nullptr);
}

}  // namespace

void nursery_idle_func()
{
    PWS* const pws = krt_pws();
    const u16 dbcur = pws->G_dbapl ? pws->G_dbapl : get_thread_dbcur();
    if (pws->G_is_zel) return;
    if (has_role("RL")) serve_terminals(dbcur);
    if (has_role("ITR")) import_order_page(dbcur);
    if (looks_for_files()) look_for_files(dbcur);
}

void ini_dorvanelink()
{
    static std::atomic<bool> has_begun;
    const bool serves = has_role("RL"), imports = has_role("ITR"), looks = looks_for_files();
    if (!(serves || imports || looks) || ctext(krt_edition(0)).line() != "FLORAL" || has_begun.exchange(true)) return;
    if (serves) begin_thread(all_day<serve_terminals>);
    if (imports) begin_thread(all_day<import_order_page>);
    if (looks) begin_thread(all_day<look_for_files>);
    begin_thread(send_all);
}

}  // namespace partners
