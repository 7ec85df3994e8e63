// Deliveries of safflower, typed line by line for many growers at once: each becomes a load on the open receiver of his
// contract. Nothing moves yet; the screen of receivers does that, when somebody has looked at it.
#include "settleup.h"
#include "expects.h"
#include "picklist.h"
#include "walk.h"
#include "../../document/making.h"
#include "../../document/said.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace settleup
{

using namespace document;
namespace po = rec::seed_po;
namespace ps = rec::process;

namespace
{

enum : u16 {
    day = 9,
    variety = 10,
    lot_column = 11,
    contract_column = 12,
    grower = 13,
    moisture = 14,
    dirt = 15,
    full = 16,
    empty = 17,
    quantity = 18,
    clean = 19,
    last_column = 20
};

struct Copied {
    u16 prompt;
    int field;
};
constexpr Copied copied[] = {{14, ps::moisture}, {15, ps::dockage},      {16, ps::gross},
                             {17, ps::tare},     {19, ps::out_quantity}, {20, ps::pallet}};

u16 lines()
{
    u16 last = 0;
    for (u16 column = contract_column; column <= last_column; ++column)
        last = std::max({last, fdlin(nullptr, column), rllin(nullptr, column)});
    return last;
}

// Neither void nor closed nor paid.
bool is_open(MMD* receiver)
{
    constexpr u16 over = ps::f_void | ps::f_closed | ps::f_paid | ps::f_template;
    return receiver && !(fixget<u16>(receiver, ps::status) & over);
}

// False: somebody has it, and was named.
bool find_open(u16 dbcur, DMA contract, Record& open)
{
    for (Walk all(dbcur, gbl->procix4[dbcur], contract); const DMA address : all) {
        if (!is_open(Record(rcredf(dbcur, address, ps::file)))) continue;
        if (!hold_other(dbcur, address, open)) return false;
        if (is_open(open)) return true;  // nor was it paid while it was waited for
        open.reset();
    }
    return true;
}

void add_load(MMD* receiver, u16 line, u16 on)
{
    u16 load = 1;
    for (const Copied& one : copied) load = std::max<u16>(load, u16(fdlin(receiver, one.field) + 1));
    load = std::max<u16>(load, u16(fdlin(receiver, ps::t_wt) + 1));
    if (fdlin(receiver, ps::out_quantity) == 0 && is_blank(fdget(receiver, ps::t_wt, 1))) load = 1;
    fdput(receiver, ps::t_wt, load, text_of(lot_column, line));
    rlput(receiver, ps::contract, load, rlget(nullptr, contract_column, line));
    // Else it follows the day of the receiver, also when that is put right.
    if (on != fixget<u16>(receiver, ps::date) || fdlin(receiver, ps::load_date))
        fdput(receiver, ps::load_date, load, stodt(on));
    for (const Copied& one : copied) {
        const std::string typed = text_in(nullptr, one.prompt, line);
        const bool is_percent = one.prompt == moisture || one.prompt == dirt;
        fdput(receiver, one.field, load, (is_percent ? seed::percent_on_file(typed) : typed).c_str());
    }
    if (is_blank(text_of(empty, line)) && !is_blank(text_of(quantity, line))) fdput(receiver, ps::tare, load, "0");
}

// It stands in the general journal under its own number, with an entry that has no lines yet.
bool make_receiver(u16 dbcur, MMD* contract, u16 line, u16 on, std::string& number)
{
    Making making(dbcur, places::processes);
    MMD* const receiver = making.record();
    fdput(receiver, ps::codes, 1, "6,G");  // received, in process
    fixput<u16>(receiver, ps::date, on);
    fixput<u16>(receiver, ps::status, ps::f_receiver);
    add_load(receiver, line, on);
    if (!making.keep()) return false;
    number = making.number();
    Making in_journal(dbcur, places::journal_documents, making.address());
    fixput<u16>(in_journal.record(), rec::seed_gj::status, rec::seed_gj::f_transfer | rec::seed_gj::f_text_only);
    const Heading heading{dbcur, on, TJ_JOURNAL, rlget(contract, po::vendor, 1), 0};
    if (!in_journal.post(JournalMap(), heading) || !in_journal.keep(number.c_str())) return false;
    rlput(receiver, ps::gj, 1, in_journal.address());
    return making.write() != 0;
}

bool file_line(u16 dbcur, u16 line, u16 on, std::string& number)
{
    const Record contract(rcredf(dbcur, rlget(nullptr, contract_column, line), po::file));
    if (!contract) return false;
    Record open;
    bool written;
    {
        const OnePiece filing;
        if (!find_open(dbcur, contract->MMD_RCD->RCD_mlDMA, open)) return false;
        if (open) {
            number = text_in(open, ps::number);
            add_load(open, line, on);
            written = rcwrt(dbcur, open) != 0;
        } else {
            written = make_receiver(dbcur, contract, line, on, number);
        }
    }
    open.reset();
    if (written && commits()) return true;
    krt_rollback();
    return false;
}

}  // namespace

void SafIni()
{
    if (may_start(krt_pws(), rights::processing)) set(day, stodt2000(gbl->G_sys_date));
}

void SafClear()
{
    if (lines() && !user_abandons()) return;
    for (u16 column = variety; column <= last_column; ++column) {
        fdput(nullptr, column, 0, "");
        empty_relation(nullptr, column);
    }
    set(day, stodt2000(gbl->G_sys_date));
    go_to(krt_pws(), variety);  // the lots of the lines are its lots
}

void SafQuit()
{
    if (!lines() || user_abandons()) leave_screen(krt_pws());
}

// Another one than the first line's: a lot that isn't there yet is asked about where it is typed.
static void enter_lot_of_line(PWS* pws)
{
    const u16 line = pws->G_fldlin;
    DMA chosen = rlget(nullptr, variety, 1), its = 0;
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || !chosen) return;
    const bool looks = only_looks(pws);
    const std::string before(ctext(pws->G_old_kout).line());
    take_star(pws);
    getvarietybook(LK_THIS_ONLY | LK_EMPTY_OK, &chosen, &its, "", 0, 0, nullptr);
    if (looks && !its) return set_line(lot_column, line, before.c_str());
    if (const Record lot(rcredf(pws->G_dbapl, its, rec::lot::file)); lot) {
        set_line(lot_column, line, text_in(lot, rec::lot::number).c_str());
        if (line == 1) rlput(nullptr, lot_column, 1, its);
    }
}

void enter_lot()
{
    PWS* const pws = krt_pws();
    if (pws->G_prompt == lot_column) return enter_lot_of_line(pws);
    const u16 dbcur = pws->G_dbapl;
    SettleupStatic& b = block();
    DMA chosen = rlget(nullptr, variety, 1), its = 0;
    if (enters_nothing(pws)) return;
    const bool looks = only_looks(pws);
    const std::string before(ctext(pws->G_old_kout).line());
    take_star(pws);
    getvarietybook(0, &chosen, &its, "", 0, 0, nullptr);
    if (looks && !its && !before.empty()) return set_line(variety, 1, before.c_str());
    const Record record(its ? rcredf(dbcur, chosen, rec::variety::file) : nullptr),
        lot(rcredf(dbcur, its, rec::lot::file));
    if (record && lot) {
        cpn(seed::squeezed(text_in(record, rec::variety::kind)).c_str(), b.variety_name, 99);
        set_link(variety, 1, reinterpret_cast<const char*>(b.variety_name), chosen);
        set_link(lot_column, 1, fdget(lot, rec::lot::number, 1), its);
    }
    if (rlget(nullptr, lot_column, 1)) return;
    message(MSGF_LOG, "Select a lot");
    pws->G_control |= GC_STAY;
}

static bool is_for(u16 dbcur, MMD* contract, const std::string& wanted)
{
    for (u16 line = 1; line <= rllin(contract, po::variety); ++line)
        if (const Record one(rcredf(dbcur, rlget(contract, po::variety, line), rec::variety::file));
            one && seed::squeezed(text_in(one, rec::variety::kind)) == wanted)
            return true;
    return false;
}

// Those under which it may still come, the last one first.
static DMA choose_contract(PWS* pws, const std::string& wanted)
{
    const u16 dbcur = pws->G_dbapl;
    std::vector<std::pair<u16, DMA>> open;  // by day
    reset_ctrlc();
    for (Walk all(dbcur, gbl->poix1[dbcur]); const DMA address : all) {
        if (ctrlc()) break;
        const Record contract(rcredf(dbcur, address, po::file));
        if (contract && is_settled_for(contract) && !CheckFlagString(fdget(contract, po::codes, 1), "1") &&
            is_for(dbcur, contract, wanted))
            open.emplace_back(fixget<u16>(contract, po::date), address);
    }
    std::ranges::stable_sort(open, std::greater(), &std::pair<u16, DMA>::first);
    PickList list(
        pws,
        {{"Date", COL_DATE, 70}, {"Contract", COL_ID, 90}, {"Name", COL_TEXT, 200}, {"Qty Remaining", COL_TEXT, 110}},
        24);
    for (const auto& [day, address] : open)
        if (const Record contract(rcredf(dbcur, address, po::file)); contract)
            list.add(address, {short_date(day).c_str(), fdget(contract, po::number, 1),
                               linked_name(dbcur, contract, po::vendor).c_str(),
                               (text_in(contract, po::open_quantity) + " " + text_in(contract, po::unit)).c_str()});
    if (!list.empty()) return list.choice();
    message(MSGF_NOTE, wanted.empty() ? "Type the variety first: * lists its open contracts" : "No open contracts");
    return 0;
}

void enter_contract()
{
    PWS* const pws = krt_pws();
    const u16 dbcur = pws->G_dbapl, line = pws->G_fldlin;
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE) return;
    const std::string wanted = reinterpret_cast<const char*>(block().variety_name);
    take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    const bool lists = typed.ends_with('*');
    const DMA found = lists           ? choose_contract(pws, wanted)
                      : typed.empty() ? 0
                                      : find_text(dbcur, gbl->poix1[dbcur], typed.c_str());
    if (lists && !found) {  // what stood there stays
        const Record before(rcredf(dbcur, rlget(nullptr, contract_column, line), po::file));
        set_line(contract_column, line, before ? text_in(before, po::number).c_str() : "");
        return go_to(pws, contract_column, line);
    }
    rlput(nullptr, contract_column, line, 0);
    const Record contract(rcredf(dbcur, found, po::file));
    if (!contract) {
        set_link(grower, line, "", 0);
        if (!typed.empty()) message(MSGF_TIMED, "Contract not found");
        return;
    }
    if (!is_for(dbcur, contract, wanted)) {
        message(MSGF_LOG, ("Contract doesn't contain " + wanted).c_str());
        pws->G_control |= GC_STAY;
        return;
    }
    set_link(contract_column, line, fdget(contract, po::number, 1), found);
    set_link(grower, line, linked_name(dbcur, contract, po::vendor).c_str(), found);
    if (line > 1 && is_blank(text_of(lot_column, line)))
        set_line(lot_column, line, text_in(nullptr, lot_column).c_str());
}

static i64 weight_at(u16 column, u16 line) { return s8btd(text_of(column, line)); }
static void put_weight(u16 column, u16 line, i64 weight)
{
    set_line(column, line, weight ? std::to_string(weight).c_str() : "");
    prompt(PF_VALUE, column);
}

// The slip of another scale may say nothing but the load: then a truck without its own weight bears that.
static void follow_load(u16 line, i64 before)
{
    const i64 load = weight_at(quantity, line), loaded = weight_at(full, line), own = weight_at(empty, line);
    if (is_blank(text_of(empty, line)) && loaded == before)
        put_weight(full, line, load);
    else if (load && loaded >= load)
        put_weight(empty, line, loaded - load);
    else if (load)
        put_weight(full, line, own + load);
}

void enter_safflower_day()
{
    PWS* const pws = krt_pws();
    warn_of_year(pws, dttos(pws->G_kout));
}

// Load and clean pounds follow from the scale and the tests; who types them himself does so afterwards.
void enter_safflower_weight()
{
    PWS* const pws = krt_pws();
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE || !(pws->G_control & GC_CHANGED)) return;
    if (column == moisture || column == dirt) seed::take_test(pws, moisture, dirt);
    if (column == quantity) follow_load(line, s8btd(pws->G_old_kout));
    if (column == full || column == empty) {
        const i64 load = weight_at(full, line) - weight_at(empty, line);
        if (is_blank(text_of(full, line)) || is_blank(text_of(empty, line)) || load <= 0) return;
        put_weight(quantity, line, load);
    }
    const auto percent = [line](u16 test) {
        const uchar* const typed = text_of(test, line);
        return is_blank(typed) ? 0 : i32(fixed_point(typed, 2));
    };
    constexpr i64 pound = 10000;
    i32 pounds = i32(weight_at(quantity, line) / pound);
    if (pounds <= 0 && column != quantity) return;
    GetSafflowerCleaning(&pounds, percent(moisture), percent(dirt), nullptr, nullptr);
    put_weight(clean, line, pounds * pound);
}

// What is on file leaves the screen: who presses the key again would have it there twice.
void FileSafReceiver()
{
    PWS* const pws = krt_pws();
    const u16 dbcur = pws->G_dbapl, on = dttos(text_of(day));
    if (!may(rights::processing, RIGHT_ADD)) return;
    block();
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (!s8btd(text_of(quantity, line)) || rlget(nullptr, contract_column, line)) continue;
        message(MSGF_LOG, "Contract must be specified");
        pws->G_control |= GC_STAY;
        return go_to(pws, contract_column, line);
    }
    if (!on || !period_allows(on, "Receiving date", "file")) return;
    const std::string lot = text_in(nullptr, lot_column);
    const DMA its = rlget(nullptr, lot_column, 1);
    size_t filed = 0;
    std::string number, last_number;
    for (u16 line = 1; line <= lines();) {
        if (!rlget(nullptr, contract_column, line)) {
            ++line;
            continue;
        }
        if (!file_line(dbcur, line, on, number)) break;  // the user knows why; it stays, and those behind it
        last_number = number;
        ++filed;
        remove_line({lot_column, last_column}, line);
    }
    set_link(lot_column, 1, lot.c_str(), its);              // for the next ones
    if (filed && !lines()) go_to(pws, contract_column, 1);  // else the next truck's contract is typed into the last bin
    if (filed)
        say_filed((filed == 1 ? "1 load noted on" : std::to_string(filed) + " loads noted, the last one on") +
                  (" receiver " + last_number) +
                  (filed == 1 ? ". It counts once that is filed on \"Receiver\"."
                              : ". They count once they are filed on \"Receiver\"."));
    else if (!lines())
        message(MSGF_TIMED, "No loads were typed");
}

}  // namespace settleup
