// What seed costs, and costs that turn out to be others than were posted.
#include <cmath>
#include <numeric>
#include "on_file.h"
#include "rights.h"
#include "units.h"
#include "walk.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_po.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "rec/variety.h"

constexpr u16 event_corrected = 0x8001;  // in the audit log

static i64 number(MMD* record, int field, u16 line = 1) { return s8btd(fdget(record, field, line)); }
static i64 sum(const Worth& worth) { return std::accumulate(worth.begin(), worth.end(), i64(0)); }
static void put_number(MMD* record, int field, u16 line, i64 value)
{
    fdputf(record, field, line, std::to_string(value).c_str());
}

// ---- Lots and varieties

void GetLotCost(u16 dbcur, MMD* given, DMA address, double* cost, ctext unit, ctext package)
{
    if (!cost) return;
    const Record read(given || !address ? nullptr : rcred(dbcur, address));
    MMD* const record = given ? given : read.get();
    if (!record) return;
    const std::string letter(unit.line().substr(0, 1));
    const Measure in{letter.empty() ? uchar(0) : uchar(letter[0]), std::string(package.line())};
    const Record master(is_lot(record) ? nullptr
                                       : rcredf(dbcur, rlget(record, rec::variety::master, 1), gbl->invfile[dbcur]));
    MMD* const priced = master ? master.get() : record;
    const InStock stock = in_stock(dbcur, priced);
    const bool is_a_lot = is_lot(priced);
    *cost = double(number(priced, is_a_lot ? rec::lot::unit_cost : rec::variety::unit_cost));
    if (const Ratio each = is_a_lot ? costs_in_basis(stock, priced, in) : pieces(stock, in, {}); each)
        *cost *= double(static_cast<long double>(each.over) / static_cast<long double>(each.under));
}

GL own_account_of(u16 dbcur, const Seed& seed, SeedAccount which)
{
    const u16 line = u16(which);
    const Record named(rcredf(dbcur, seed.variety, gbl->invfile[dbcur])),
        master(named ? rcredf(dbcur, rlget(named, rec::variety::master, 1), gbl->invfile[dbcur]) : nullptr);
    GL account{};
    const auto take = [&](MMD* record, u16 accounts, u16 centres) {
        if (!record || account.gl) return;
        account.gl = krt_link_on_file(record, accounts, line);
        account.pc1 = account.gl ? rlget(record, centres, line) : 0;
    };
    if (const Record lot(which == SeedAccount::sale ? nullptr : rcredf(dbcur, seed.lot, gbl->lotfile[dbcur])); lot) {
        take(lot, rec::lot::account, rec::lot::pc1);
        take(Record(rcredf(dbcur, rlget(lot, rec::lot::master, 1), gbl->lotfile[dbcur])), rec::lot::account,
             rec::lot::pc1);
    }
    take(master ? master : named, rec::variety::account, rec::variety::pc1);
    return account;
}

GL account_of(u16 dbcur, const Seed& seed, SeedAccount which, const GL& sale)
{
    static constexpr int usual[] = {rec::company::l_inventory, rec::company::l_cost_of_goods, rec::company::l_income};
    const GL own = own_account_of(dbcur, seed, which);
    if (own.pc1) return own;
    GL account = sale;
    account.gl = own.gl;
    const Record company(account.gl ? nullptr : rcone(dbcur, rec::one::company));
    if (!company) return account;
    const u16 line = u16(usual[u16(which) - 1]);
    account.gl = rlget(company, rec::company::accounts, line);
    if (!account.pc1) account.pc1 = rlget(company, rec::company::accounts, u16(line + 1));
    return account;
}

// What is left of a lot may stand on another stock account by now: there it comes back.
GL account_as_sold(u16 dbcur, MMD* invoice, u16 line, SeedAccount which, const Seed& before)
{
    const Record entry(rcred(dbcur, rlget(invoice, rec::seed_si::journal, 1)));
    const auto posted = [&](int field) {
        const u16 own = u16(std::max<i64>(number(invoice, field, line), 0));
        const auto at = [&](int part) { return entry && own ? rlget(entry, u16(rec::tj::account + part), own) : 0; };
        return GL{at(0), at(1), at(2), at(3), at(4), at(5)};
    };
    const Seed seed{rlget(invoice, rec::seed_si::variety, line), rlget(invoice, rec::seed_si::lot, line)};
    if (before.variety && (before.variety != seed.variety || before.lot != seed.lot))
        return account_of(dbcur, before, which, posted(rec::seed_si::income_line));
    GL own = posted(which == SeedAccount::cost ? rec::seed_si::cost_line : rec::seed_si::stock_line);
    if (!own.gl) return account_of(dbcur, seed, which, posted(rec::seed_si::income_line));  // it had cost nothing
    if (which == SeedAccount::stock || !krt_is_on_file(dbcur, own.gl)) own.gl = account_of(dbcur, seed, which).gl;
    return own;
}

std::optional<i64> ask_new_cost(const std::string& what, i64 cost, const char* shown)
{
    if (noyes(MSGF_BOX, ("Change " + what + " cost to " + shown).c_str()) & 0xFF) return cost;
    uchar reply[40] = {};
    query(MSGF_BOX, "Enter new cost or [Esc] without changing", 0, 0, reply, 39, "0123456789.");
    rmvwhite(reply);
    return reply[0] ? std::optional<i64>(fixed_point(reply, 4)) : std::nullopt;
}

// The elements grow with the whole; what rounding leaves is conditioning, or was paid for the seed.
static void put_lot_cost(u16 dbcur, MMD* lot, i64 cost)
{
    constexpr int elements = 12;  // the other costs stay
    const Worth before = costs_by_element(dbcur, lot);
    const i64 was = sum(before);
    Worth now = before;
    for (int i = 0; was && i < elements; ++i) now[size_t(i)] = times(before[size_t(i)], {cost, was}).value_or(0);
    const i64 rest = cost - sum(now);
    now[now[1] ? 1 : 0] += rest;
    for (int i = 0; i < elements; ++i)
        if (now[size_t(i)] != before[size_t(i)]) put_cost(dbcur, lot, i, UnitPrice(now[size_t(i)]));
}

void CorrectLot(DMA address, double new_cost)
{
    const u16 dbcur = get_thread_dbcur();
    if (!priv_ok(8, 11, 4)) return;
    const WithBits after_click(krt_pws()->G_6control, GC6_WAIT_BUTTON);
    const bool has_lot = bool(Record(address ? rcredf(dbcur, address, gbl->lotfile[dbcur]) : nullptr));
    const i64 told = std::llround(new_cost * 10000);
    const std::string shown = reinterpret_cast<char*>(decimal(std::to_string(told).c_str(), 4));
    const std::optional<i64> cost = ask_new_cost(has_lot ? "lot" : "variety", told, shown.c_str());
    Record record;
    if (!cost || hold_seed(dbcur, address, record) != Held::yes) return;
    const Record before(rcalc(dbcur, record->MMD_RCD->RCD_fl));
    rccpy(record, before);
    if (has_lot)
        put_lot_cost(dbcur, record, *cost);
    else
        put_cost(dbcur, record, 0, UnitPrice(*cost));
    if (rcwrt(dbcur, record)) FileExceptionalEvent(before, record, has_lot ? "LOT" : "SEED INVENTORY", event_corrected);
}

// ---- Lines of documents: the entry and the seed's worth change alike. Worth is negative where seed leaves.

namespace
{

class Correction
{
public:
    explicit Correction(u16 dbcur) : dbcur_(dbcur) {}

    bool hold(DMA document, u16 entry_relation, bool stands)
    {
        stands_ = stands;
        if (hold_seed(dbcur_, document, document_) != Held::yes) return false;
        if (hold_seed(dbcur_, rlget(document_, entry_relation, 1), entry_) != Held::yes) return false;
        before_.reset(rcalc(dbcur_, document_->MMD_RCD->RCD_fl));
        rccpy(document_, before_);
        return true;
    }
    MMD* document() const { return document_; }

    // What went for nothing has no posting yet.
    void add_line(int field, u16 line, const GL& account)
    {
        const u16 own = u16(std::max(fdlin(entry_, rec::tj::amount), rllin(entry_, rec::tj::account)) + 1);
        put_number(entry_, rec::tj::amount, own, 0);
        rlput(entry_, rec::tj::account, own, account.gl);
        const DMA behind[] = {account.pc1, account.pc2, account.pc3, account.pc4, account.job};
        for (u16 i = 0; i < std::size(behind); ++i) rlput(entry_, u16(rec::tj::pc + i), own, behind[i]);
        put_number(document_, field, line, own);
    }

    void post(i64 stock, i64 other, i64 worth)
    {
        if (!stands_) return;  // it is posted when it comes back
        const bool was_in_books = !(fixget<u16>(entry_, rec::tj::flags) & rec::tj::f_void);
        trnunpost(dbcur_, entry_);
        if (stock > 0) put_number(entry_, rec::tj::amount, u16(stock), worth);
        if (other > 0) put_number(entry_, rec::tj::amount, u16(other), -worth);
        if (was_in_books) trnpost(dbcur_, entry_);
    }

    // What the line moved is worth something else from now on.
    bool follow(const SeedSlots& slots, MMD* document, u16 line, i64 worth, const Worth* by_element)
    {
        std::vector<SeedMove> lines = seed_on(document, slots);
        if (line > lines.size()) return true;
        if (!lines[line - 1u].done.quantity && !by_element) return true;
        SeedMove& own = lines[line - 1u];
        SeedMove more = own;
        more.stays = true;
        more.posted = worth - sum(own.done.worth);
        const Record lot(stands_ || sum(own.done.worth) ? nullptr : rcred(dbcur_, own.seed.lot));
        const Worth like = lot ? worth_of(dbcur_, lot) : own.done.worth;
        std::copy(like.begin(), like.end(), more.shares);
        if (by_element) {
            more.done = {0, *by_element, own.done.place};
            SeedStep step(dbcur_);
            if (stands_ && !(step.repeat(more) && step.write())) return false;
        } else if (!stands_)
            more.done.worth = spread_over(*more.posted, more.shares);
        else if (!move_seed(dbcur_, more))
            return false;
        for (size_t i = 0; i < own.done.worth.size(); ++i) own.done.worth[i] += more.done.worth[i];
        store_seed(document, slots, lines);
        return true;
    }

    bool write(ctext name)
    {
        if (!rcwrt(dbcur_, document_)) return false;
        FileExceptionalEvent(before_, document_, name, event_corrected);
        return true;
    }

private:
    const u16 dbcur_;
    bool stands_ = true;
    Record document_, entry_, before_;
};

i64 amount_of(i64 quantity, i64 cost) { return times(quantity, {cost, 1000000}).value_or(0); }

}  // namespace

static bool correct_sale(u16 dbcur, DMA invoice, u16 line, i64 worth, const Worth* by_element = nullptr)
{
    Correction correction(dbcur);
    const Record read(rcred(dbcur, invoice));
    const bool stands = read && !(fixget<u16>(read, rec::seed_si::status) & rec::doc::f_void);
    if (!correction.hold(invoice, rec::seed_si::journal, stands)) return false;
    MMD* const document = correction.document();
    if (stands && number(document, rec::seed_si::stock_line, line) <= 0) {
        if (!worth) return true;
        for (const auto& [field, which] :
             {std::pair{rec::seed_si::cost_line, SeedAccount::cost}, {rec::seed_si::stock_line, SeedAccount::stock}})
            correction.add_line(field, line, account_as_sold(dbcur, document, line, which));
    }
    if (!correction.follow(seed_sold, document, line, worth, by_element)) {
        krt_rollback();
        return false;
    }
    correction.post(number(document, rec::seed_si::stock_line, line), number(document, rec::item_si::cost_line, line),
                    worth);
    return correction.write("SI");
}

static bool is_void(MMD* document, int status, int bit)
{
    if (!(fixget<u16>(document, status) & bit)) return false;
    message(MSGF_NOTE | MSGF_LOG, "Can't alter voided document");
    return true;
}

void CorrectSI(DMA invoice, u16 line, doubleint cost)
{
    const u16 dbcur = get_thread_dbcur();
    const Record read(invoice && line ? rcred(dbcur, invoice) : nullptr);
    if (!read || is_void(read, rec::seed_si::status, rec::doc::f_void)) return;
    const std::string typed(ctext(fdget(read, rec::seed_si::quantity, line)).line());
    const i64 quantity = typed.empty() ? 10000 : fixed_point(typed.c_str(), 4);
    correct_sale(dbcur, invoice, line, -amount_of(quantity, cost));
}

// The journal's document has two lines for each of the process document: its seed stands on the first.
static bool correct_process(u16 dbcur, DMA journal, DMA address, u16 pair, i64 cost, i64 worth,
                            const Worth* by_element = nullptr)
{
    Correction correction(dbcur);
    Record process;
    if (hold_seed(dbcur, address, process) != Held::yes) return false;
    const bool stands = !(fixget<u16>(process, rec::process::status) & rec::process::f_void);
    if (!correction.hold(journal, rec::seed_gj::tj, stands)) return false;
    MMD* const document = correction.document();
    const u16 of_process = u16(pair / 2 + 1), used = rllin(process, rec::process::in_variety);
    const bool is_used = of_process <= used;
    const u16 own_line = is_used ? of_process : u16(of_process - used);
    if (!correction.follow(is_used ? seed_used : seed_made, process, own_line, worth, by_element)) {
        krt_rollback();
        return false;
    }
    put_number(process, is_used ? rec::process::in_cost : rec::process::out_cost, own_line, cost);
    put_number(document, rec::seed_gj::unit_cost, pair, cost);
    const i64 first = number(document, rec::seed_gj::entry, pair),
              second = number(document, rec::seed_gj::entry, u16(pair + 1));
    is_used ? correction.post(second, first, worth) : correction.post(first, second, worth);
    return rcwrt(dbcur, process) && correction.write("GJ");
}

void CorrectIC(u16 dbcur, DMA journal, u16 line, doubleint cost)
{
    const Record read(journal ? rcred(dbcur, journal) : nullptr);
    const u16 pair = line % 2 ? line : u16(line - 1);
    const DMA address = read ? find_text(dbcur, gbl->procix1[dbcur], fdget(read, rec::seed_gj::number, 1)) : 0;
    if (!line || !address || !rlget(read, rec::seed_gj::variety, pair) || !number(read, rec::seed_gj::entry, pair)) {
        message(MSGF_NOTE | MSGF_LOG, "Correct this entry on its own screen.");
        return;
    }
    if (is_void(Record(rcred(dbcur, address)), rec::process::status, rec::process::f_void)) return;
    correct_process(dbcur, journal, address, pair, cost, amount_of(number(read, rec::seed_gj::quantity, pair), cost));
}

bool add_worth(u16 dbcur, const SeedMove& line, const Worth& cost)
{
    const auto& [slots, address, at] = line.of;
    Worth more = cost;
    if (line.done.quantity < 0)
        for (i64& element : more) element = -element;
    const Record document(rcred(dbcur, address));
    const std::vector<SeedMove> lines = document ? seed_on(document, *slots) : std::vector<SeedMove>();
    if (at > lines.size()) return false;
    const i64 worth = sum(lines[at - 1u].done.worth) + sum(more);  // as it is by now
    if (slots == &seed_sold) return correct_sale(dbcur, address, at, worth, &more);
    const Record process(rcred(dbcur, address));
    if (!process || (slots != &seed_used && slots != &seed_made)) return false;
    const u16 before = slots == &seed_made ? rllin(process, rec::process::in_variety) : u16(0);
    const i64 unit_cost = line.quantity ? times(worth, {1000000, line.quantity}).value_or(0) : 0;
    return correct_process(dbcur, rlget(process, rec::process::gj, 1), address, u16(2 * (before + at) - 1), unit_cost,
                           worth, &more);
}

// ---- A variety's allocation counts in its own unit

void VendAllocation(DMA address, double* quantity, MMD* invoice, DMA invoice_address, ctext unit)
{
    const u16 dbcur = get_thread_dbcur();
    const Record read(invoice || !invoice_address ? nullptr : rcred(dbcur, invoice_address));
    MMD* const bought = invoice ? invoice : read.get();
    const Record company(rcone(dbcur, rec::one::company));
    const u16 last = company ? dttos(fdget(company, rec::company::values, rec::company::l_allocation_end)) : u16(0);
    if (!quantity || *quantity == 0 || !bought || !address || last <= 360) return;
    uchar first[12];
    stodt2000(u16(last - 360), first);
    first[2] = '0', first[3] = '1';
    const Record order(rcred(dbcur, rlget(bought, rec::seed_pi::order, 1))),
        entry(rcred(dbcur, rlget(bought, rec::seed_pi::tj, 1)));
    u16 day = order ? fixget<u16>(order, rec::seed_po::date) : u16(0);
    if (!day && entry) day = fixget<u16>(entry, rec::tj::date);
    if (day < dttos(first) || day > last) return;
    const Record variety(rcredf(dbcur, address, gbl->invfile[dbcur]));
    if (!variety) return;
    uchar own[2] = {};
    cvtuom(fixget<u16>(variety, rec::variety::unit), own);
    if (!unit.line().empty() && unit.line()[0] != char(own[0]))
        to_uomf(quantity, unit, own, nullptr, 0, 0, variety, nullptr, nullptr, nullptr, 0);
}
