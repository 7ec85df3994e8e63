// What a journal entry posts, the stock it moves and the jobs it belongs to.
#include <set>
#include "../../document/proposals.h"
#include "../../trade/sold.h"
#include "journalbook.h"
#include "plain_text.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/job.h"
#include "rec/seed_gj.h"

using namespace trade;

namespace journalbook
{

namespace
{

constexpr u16 job_behind_account = 5;

i64 amount_at(u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    const i64 debit = cents_at(p.p_DR, line);
    return debit ? debit : -cents_at(p.p_CR, line);
}

// ---- Before filing

bool refuses_lines(Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    i64 difference = 0;
    for (u16 line = 1; line <= lines_used(); ++line) {
        const bool job_missing = Journal::started()->gj_ic == GJ_JOBS && rlget(nullptr, p.p_IN, line) &&
                                 !rlget(nullptr, u16(p.p_AC + job_behind_account), line);
        if (lacks_item(m, p.p_IN, line)) return true;
        // An item that was deleted by mistake leaves its quantity and amount: money would move without goods.
        if (Journal::started()->gj_ic != GJ_PLAIN && quantity_at(line) && !rlget(nullptr, p.p_IN, line))
            return refuse(m, p.p_IN, "Inventory error: * lists the items.", line);
        if (quantity_at(line) && lacks_part(goods_at(line)))
            return refuse(m, p.p_IN, part_is_required(goods_at(line)).c_str(), line);
        if (job_missing) return refuse(m, p.p_AC, "Job must be specified", line);
        for (const u16 column : {p.p_QU, p.p_QO})  // else goods would come back that the job is charged for
            if (Journal::started()->gj_ic == GJ_JOBS && cents_at(column, line) < 0)
                return refuse(m, column, "Quantity can't be negative", line);
        if (!amount_at(line)) continue;
        difference += amount_at(line);
        if (rlget(nullptr, p.p_AC, line)) continue;
        return refuse(m, p.p_AC, line == 1 ? account_error : "G/L account must be specified", line);
    }
    if (!difference || Journal::started()->gj_ic == GJ_JOBS || keeps_balances()) return false;
    return refuse(m, p.p_AC, "Entry is out of balance. If this is intentional,\rbalance into the SUSPENSE account");
}

// The money turns around on its day, but goods that came stay, and those that left are gone: the account would no
// longer say what they are worth.
bool leaves_goods_behind(Journal& m)
{
    const u16 column = Journal::started()->pmt.p_IN;
    for (u16 line = 1; line <= rllin(nullptr, column); ++line) {
        const Record item(rcredf(m.dbcur, rlget(nullptr, column, line), gbl->invfile[m.dbcur]));
        const bool moves =
            item && quantity_at(line) &&
            (!(fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock) || rllin(item, rec::inv::part));
        if (moves) return !user_agrees("?The reversal moves no goods, only their money - file anyway");
    }
    return false;
}

std::vector<Goods> goods_before(const Journal& m)
{
    return m.block.record && !m.is_void() ? m.goods_on_file() : std::vector<Goods>();
}

// Issued from another account, as from that of the job itself, they are gone, and the stock is worth what it was.
bool leaves_other_account(Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    for (u16 line = 1; line <= lines_used(); ++line) {
        const Goods goods = goods_at(line);
        if (!misses_stock_account(m.dbcur, goods, rlget(nullptr, p.p_AC, line))) continue;
        const Record item(rcredf(m.dbcur, goods.item, gbl->invfile[m.dbcur]));
        GL stock = account_of_item(item, stock_account, m.block.company_defaults, goods);
        stock.job = account_at(p.p_AC, line).job;
        const std::string question = "?The stock of " + text_in(item, rec::inv::number) + " stands on " +
                                     account_text(stock) +
                                     ". Posted elsewhere, that account no longer says what it is worth - file anyway";
        if (user_agrees(question.c_str())) return false;
        go_to(m.pws, p.p_AC, line);
        return true;
    }
    return false;
}

// A machine that was sold can't be used as well.
bool lacks_machine(const Journal& m)
{
    std::vector<Goods> now;
    for (u16 line = 1; line <= lines_used(); ++line)
        if (quantity_at(line)) now.push_back(goods_at(line));
    return std::ranges::any_of(missing_goods(goods_before(m), now, false), [](const Missing& one) {
        return one.is_serial && !one.is_there_twice &&
               !user_agrees(("?" + shortage_of(one) + " - file anyway").c_str());
    });
}

// What goods cost that leave before their first bill follows with that, as cost of sales: the job would have got them free.
bool waits_for_cost(Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    std::vector<Goods> free;
    u16 first = 0;
    for (u16 line = 1; line <= lines_used(); ++line) {
        if (quantity_at(line) >= 0 || amount_at(line)) continue;
        free.push_back(goods_at(line));
        if (!first) first = line;
    }
    if (free.empty()) return false;
    const std::string where = Journal::started()->gj_ic == GJ_JOBS ? "the job" : "this entry";
    for (const Missing& one : missing_goods(goods_before(m), free, true)) {
        const std::string question = "?" + shortage_of(one) + ". What they cost comes later, and not to " + where +
                                     ", unless you type it now - file anyway";
        if (!one.is_item || user_agrees(question.c_str())) continue;
        go_to(m.pws, p.p_UP, first);
        return true;
    }
    return false;
}

// What is made of other goods has no cost yet: that of the others stands on a line below, and whoever sells it would earn
// the whole price.
bool comes_for_nothing(const Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    if (Journal::started()->gj_ic != GJ_STOCK || m.block.record) return false;
    i64 left = 0;
    u16 free = 0;
    for (u16 line = lines_used(); line; --line) {
        const bool is_item = rlget(nullptr, p.p_IN, line);
        if (!is_item) left += amount_at(line);
        if (is_item && !amount_at(line) && !was_typed(p.p_DR, line) && quantity_at(line) > 0 &&
            comes_into_stock(m.dbcur, goods_at(line), account_at(p.p_AC, line).gl))
            free = line;
    }
    if (left <= 0 || !free) return false;
    const Record item(rcredf(m.dbcur, goods_at(free).item, gbl->invfile[m.dbcur]));
    const std::string question = "?" + text_in(item, rec::inv::number) +
                                 " would cost nothing. If it is made of the other goods, type " +
                                 trimmed(listed_amount(left)) + " as its debit - file anyway";
    if (user_agrees(question.c_str())) return false;
    go_to(m.pws, p.p_DR, free);
    return true;
}

// Where clerks number their entries themselves, a number that is taken is theirs to change.
bool number_is_taken(Journal& m)
{
    if (!(gbl->G_environment & ENV_TYPED_JOURNAL_NUMBERS) || m.block.record || Journal::started()->gj_ic != GJ_PLAIN)
        return false;
    return find_text(m.dbcur, m.index(), text_of(m.pmt.p_NO)) && refuse(m, m.pmt.p_NO, "Document number has been used");
}

// ---- Work in process

bool find_work_in_process(Journal& m)
{
    GL& account = Journal::started()->glwip;
    if (!account.gl) account = account_set_by(m.block.company_defaults, {"WIP G/L", "WIP GL"});
    if (account.gl) return true;
    message(MSGF_NOTE | MSGF_LOG, "The setting WIP GL names no account. Nothing was filed.");
    return false;
}

bool link_jobs(Journal& m)
{
    const u16 jobs = u16(Journal::started()->pmt.p_AC + job_behind_account);
    for (u16 line = 1; line <= rllin(nullptr, jobs); ++line)
        if (!list_in(m.dbcur, rlget(nullptr, jobs, line), rec::job::journals, m.block.address, true)) return false;
    return true;
}

// A job no longer lists an entry that became void or is charged to another one.
bool unlink_jobs(Journal& m)
{
    MMD* const entry = m.block.entry;
    std::set<DMA> jobs;
    for (u16 line = 1; entry && line <= rllin(entry, rec::tj::job); ++line)
        jobs.insert(rlget(entry, rec::tj::job, line));
    return std::all_of(jobs.begin(), jobs.end(),
                       [&m](DMA job) { return list_in(m.dbcur, job, rec::job::journals, m.block.address, false); });
}

// ---- Lines

void keep_number(MMD* document, u16 line, u16 entry_line)
{
    uchar text[12];
    fdput(document, rec::gj::line, line, sstob(i16(entry_line), text, 11));
}

// What a job gets is a debit there and leaves the line's account; what it gives back stands among the credits. Goods
// that cost nothing are posted, too: the entry says which job they went to.
void map_job_lines(Journal& m, JournalMap& map)
{
    const Prompts& p = Journal::started()->pmt;
    for (u16 line = 1; line <= lines_used(); ++line) {
        const i64 amount = amount_at(line);
        if (!amount && !rlget(nullptr, p.p_IN, line)) continue;
        const GL account = account_at(p.p_AC, line);
        GL work = account;
        work.gl = Journal::started()->glwip.gl;
        keep_number(m.block.record, line, map.add(-amount, account));
        map.add(amount, work);
    }
}

bool map_lines(Journal& m, JournalMap& map)
{
    const Prompts& p = Journal::started()->pmt;
    const u16 day = dttos(text_of(p.p_DT));
    const bool to_balance = keeps_balances();
    const u16 lines = lines_used();
    std::set<DMA> replaced;  // a balance that is split over several lines replaces the old one once
    for (u16 line = 1; line <= lines; ++line) {
        const GL account = account_at(p.p_AC, line);
        i64 amount = amount_at(line);
        const bool has_goods = rlget(nullptr, p.p_IN, line);  // worth what they cost, whatever was there before
        if (to_balance && !has_goods && account.gl && replaced.insert(account.gl).second) {
            i64 balance = 0, other = 0;
            get_gl_bal(0, 0, account.gl, 0, 0, day, &balance, &other);
            amount -= balance;
        }
        if (amount || account.gl) keep_number(m.block.record, line, map.add(amount, account));
    }
    if (!map.sum()) return true;
    GL suspense{};  // takes what the wanted balances leave over
    suspense.gl = rlget(m.block.company_defaults, rec::company::accounts, rec::company::l_suspense);
    if (!suspense.gl) {
        message(MSGF_NOTE | MSGF_LOG, "The company defaults name no suspense account. Nothing was filed.");
        return false;
    }
    keep_number(m.block.record, u16(lines + 1), map.add(-map.sum(), suspense));
    return true;
}

// "New cost": what is paid now is what the item costs from now on.
bool store_cost(Journal& m, DMA item, i64 cost)
{
    Record record;
    if (!hold_other(m.dbcur, item, record)) return false;
    if (!record || stock_flags(m.dbcur, record) & rec::inv::f_fixed_cost) return true;
    fixput<i64>(record, rec::inv::cost, cost);
    return rcwrt(m.dbcur, record) != 0;
}

// Without an amount only their number is corrected.
void take_cost(Goods& g, i64 amount)
{
    if (!g.quantity) return;
    g.cost = price_of_one(std::abs(amount), g.quantity);
    g.posted = g.quantity < 0 ? -std::abs(amount) : std::abs(amount);
}

bool move_stock(Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    const bool keeps_cost = text_of(p.p_UC)[0] == 'Y';
    std::vector<Goods> lines(lines_used());
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& g = lines[line - 1u];
        g.quantity = quantity_at(line);
        if (!g.quantity) continue;
        g = goods_at(line);
        take_cost(g, amount_at(line));
        if (g.item && keeps_cost && g.quantity > 0 && !store_cost(m, g.item, g.cost)) return false;
    }
    if (!exchange_goods(m.goods, lines)) return false;
    store_goods(m.block.record, entered_slots, lines);
    return true;
}

// A line without words of its own means the same as the one above it.
void store_descriptions(Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    uchar text[2050] = {};
    for (u16 line = 1; line <= fdlin(nullptr, p.p_AC); ++line) {
        if (is_blank(text_of(p.p_AC, line))) continue;
        if (!is_blank(text_of(p.p_DS, line))) cpn(text_of(p.p_DS, line), text, 2049);
        fdput(m.block.record, rec::gj::description, line, text);
    }
    store_billed(m.block.record, billed_goods, billed_columns());
}

}  // namespace

const char* Journal::says_nothing() const
{
    if (keeps_balances()) return nullptr;  // a balance of nothing is one
    for (u16 line = lines_used(); line; --line)
        if (cents_at(p_.p_DR, line) || cents_at(p_.p_CR, line) || quantity_at(line)) return nullptr;
    return "Entry total is zero";
}

bool Journal::refuses()
{
    if (Posted::refuses()) return true;
    const u16 back = p_.p_RE;
    const u16 reversed_on = dttos(text_of(back));
    if (reversed_on && is_closed(reversed_on)) return refuse(*this, back, "Reversing date must be after date");
    // "0101" typed in December is the January that is long over.
    if (reversed_on && reversed_on < dttos(text_of(pmt.p_DT)) &&
        !user_agrees("?Reversal is dated before the entry - file anyway")) {
        go_to(pws, back);
        return true;
    }
    if (refuses_lines(*this) || number_is_taken(*this) || keeps_billed_lines(*this, billed_goods, billed_columns()) ||
        leaves_other_account(*this) || lacks_machine(*this) || waits_for_cost(*this) || comes_for_nothing(*this))
        return true;
    if (!reversed_on || !leaves_goods_behind(*this)) return false;
    go_to(pws, back);
    return true;
}

bool Journal::write_own()
{
    JournalMap map;
    store_descriptions(*this);
    if (own_.gj_ic == GJ_JOBS) {
        if (!find_work_in_process(*this) || !link_jobs(*this)) return false;
        map_job_lines(*this, map);
    } else if (!map_lines(*this, map)) {
        return false;
    }
    if (!move_stock(*this)) return false;
    if (!map.file(*this, dttos(text_of(p_.p_DT)))) return false;
    const u16 reversed_on = dttos(text_of(p_.p_RE));
    if (!reversed_on) return true;
    map.turn_around();
    return map.file(*this, reversed_on, TJ_ORDINARY | TJ_SECOND) != 0;
}

const GoodsSlots* Journal::goods_slots() const { return &entered_slots; }

std::vector<Goods> Journal::goods_on_file() const
{
    const Filed filed{block.record, block.entry};
    const bool mapped = fdlin(filed.document, rec::gj::line);
    std::vector<Goods> lines = goods_on(filed.document, entered_slots);
    for (u16 line = 1; line <= lines.size(); ++line) {
        Goods& g = lines[line - 1u];
        const i64 amount =
            mapped ? posted_amount(filed, rec::gj::line, line) : s8btd(fdget(filed.entry, rec::tj::amount, line));
        take_cost(g, amount);
    }
    return lines;
}

bool Journal::take_back(Fate fate)
{
    if (own_.gj_ic == GJ_JOBS && !unlink_jobs(*this)) return false;
    std::vector<Goods> lines = goods_on_file();
    if (fate != Fate::refiled) return take_back_all(lines);
    goods = std::move(lines);
    return true;
}

// What sold or used seed costs by now follows from its bill, and so do its lots. So it is with what other goods cost.
bool Journal::stays_as_filed()
{
    const bool is_of_seed = block.record && fdlin(block.record, rec::seed_gj::moved);
    if (is_of_seed) message(MSGF_TIMED, "It says what sold or used seed costs by now. Correct the bill of that seed.");
    const bool is_of_goods = block.record && says_later_cost(block.record);
    if (is_of_goods) message(MSGF_TIMED, "It says what goods cost by now. Correct their bill.");
    return is_of_seed || is_of_goods;
}

bool Journal::objects(Fate fate)
{
    return stays_as_filed() || (!is_void() && stays_as_billed(dbcur, block.record, billed_goods, fate));
}

}  // namespace journalbook
