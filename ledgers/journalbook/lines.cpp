// The lines of a journal entry: accounts, amounts that balance as they are typed, items with their cost.
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "journalbook.h"
#include "../../document/unit_prices.h"
#include "../../trade/sales_terms.h"
#include "plain_text.h"
#include "rec/aux.h"
#include "rec/company.h"
#include "rec/inv.h"
#include "rec/job.h"

using namespace trade;

namespace journalbook
{

namespace
{

constexpr u16 most_lines = 1000;

bool follows_the_clerk() { return QuenvaleClient("DVZ"); }  // the cursor stays where he put it, items aren't priced

bool is_stock_screen() { return Journal::started()->gj_ic != GJ_PLAIN; }

// ---- Balance

struct Sides {
    i64 debit, credit;
};

Sides sums(u16 lines, u16 without)
{
    const Prompts& p = Journal::started()->pmt;
    const PWS* pws = krt_pws();
    Sides sides{};
    for (u16 line = 1; line <= lines; ++line) {
        if (line == without) continue;
        const i64 times = pws->G_action == EXIT_COPY_ROW && pws->G_fldlin == line ? 2 : 1;  // as it will stand there
        sides.debit += times * cents_at(p.p_DR, line);
        sides.credit += times * cents_at(p.p_CR, line);
    }
    return sides;
}

LineRun columns()
{
    const Prompts& p = Journal::started()->pmt;
    return {p.p_AC, std::max({u16(p.p_IN + 3), p.p_UP, p.p_QO, p.p_JBD, p.p_JBR})};
}

bool has_amount(u16 line)
{
    return cents_at(Journal::started()->pmt.p_DR, line) || cents_at(Journal::started()->pmt.p_CR, line);
}

// A line can't balance itself, one that is about to be deleted balances nothing, and goods keep their cost.
u16 balancing_line(u16 current, bool deleted)
{
    const Prompts& p = Journal::started()->pmt;
    u16 last = lines_used();
    if (last > 1 && current < last && !has_amount(last)) --last;
    if (last == current || last == 1 || rlget(nullptr, p.p_IN, last)) ++last;
    return deleted && last == current ? u16(last + 1) : last;
}

// The last line takes what the others lack, so that an entry is typed from one side.
void balance(Journal& m, u16 current)
{
    const Prompts& p = Journal::started()->pmt;
    const u16 line = balancing_line(current, m.pws->G_action == EXIT_DELETE_LINE);
    if (Journal::started()->gj_ic == GJ_JOBS || keeps_balances() || !line || line > most_lines) return;
    const Sides others = sums(u16(std::max(lines_used(), line)), line);
    const i64 missing = others.credit - others.debit;
    put_cents(p.p_DR, line, std::max<i64>(missing, 0));
    put_cents(p.p_CR, line, std::max<i64>(-missing, 0));
    for (const u16 column : {p.p_DR, p.p_CR}) note_proposed(column, line);
    if (follows_the_clerk()) return;
    if (m.pws->G_action == EXIT_DELETE_LINE && line < current && is_blank(text_of(p.p_IN, current)))
        m.pws->G_action = EXIT_ENTER;
}

// Who types first what was counted in the till, and then that it is the balance, has an amount against it on the last
// line: no account is to have that. Behind it may stand accounts that are to come to 0, as those that are new since the
// last closing.
void leave_rest_to_suspense(Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    u16 line = lines_used();
    while (line > 1 && !has_amount(line)) --line;
    const u16 side = cents_at(p.p_DR, line) ? p.p_DR : p.p_CR;
    const Sides all = sums(line, 0);  // on file nobody knows who has said it, but it is what the others lacked
    if (!keeps_balances() || !has_amount(line) || !is_proposal(side, line, all.debit == all.credit)) return;
    if (change_refused(m)) return;
    if (rlget(nullptr, p.p_AC, line))
        message(MSGF_TIMED, "What is left over stands on suspense. Once it is filed, type this account in its place.");
    remove_line(columns(), line);
    show_sums();
}

// A closed year leaves nothing on its accounts. What its closing had moved is no balance of theirs: neither of the next
// year, on a copy, nor of its own, when work has come in late and the closing is done again.
void empty_last_closing(Journal& m)
{
    const Prompts& p = Journal::started()->pmt;
    if (!keeps_balances() || !(btflag(text_of(p.p_FL)) & rec::gj::f_left_out) || change_refused(m)) return;
    for (u16 line = 1; line <= lines_used(); ++line)
        for (const u16 side : {p.p_DR, p.p_CR})
            if (!was_typed(side, line)) set_line(side, line, "");
    show_sums();
}

// ---- Where a clerk goes on

// A job is given goods; on the other screens they come in.
u16 usual_quantity()
{
    return Journal::started()->gj_ic == GJ_JOBS ? Journal::started()->pmt.p_QO : Journal::started()->pmt.p_QU;
}

void after_amount(Journal& m, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    if (m.pws->G_action != EXIT_ENTER || m.pws->G_control & GC_STAY || follows_the_clerk()) return;
    if (!rlget(nullptr, p.p_AC, line))
        go_to(m.pws, p.p_AC, line);
    else if (is_stock_screen())
        go_to(m.pws, usual_quantity(), u16(line + 1));
    else
        go_to(m.pws, p.p_DS, line);
}

// What the stock is credited with has left it, unless somebody has counted what came.
void follow_side(const Journal& m, bool is_debit, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    const i64 quantity = quantity_at(line);
    if (Journal::started()->gj_ic != GJ_STOCK || !quantity || (quantity > 0) == is_debit) return;
    const u16 from = is_debit ? p.p_QO : p.p_QU, to = is_debit ? p.p_QU : p.p_QO;
    if (was_typed(from, line) || !comes_into_stock(m.dbcur, goods_at(line), account_at(p.p_AC, line).gl)) return;
    set_line(to, line, text_in(nullptr, from, line).c_str());
    set_line(from, line, "");
}

void take_side(Journal& m, u16 own, u16 other, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    const i64 amount = cents_at(own, line);
    if (!amount) {
        set_line(own, line, "");
        if (m.pws->G_action == EXIT_ENTER && !follows_the_clerk()) go_to(m.pws, other, line);
        return;
    }
    set_line(other, line, "");
    follow_side(m, own == p.p_DR, line);
    const Quantity quantity = quantity_at(line);
    if (quantity) {
        put_cost(p.p_UP, line, price_of_one(amount, abs(quantity)));
        // Else it is for all of them, however many those are.
        if (was_typed(p.p_QU, line) || was_typed(p.p_QO, line)) note_typed(p.p_UP, line);
    }
    after_amount(m, line);
}

void take_unit_price(Journal& m, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    const Quantity quantity = quantity_at(line);
    const i64 amount = price_of_all(cost_at(p.p_UP, line), quantity ? abs(quantity) : one_piece);
    const bool credit =
        Journal::started()->gj_ic == GJ_JOBS ? quantity > 0 : quantity < 0;  // a job is charged what is issued
    const u16 own = credit ? p.p_CR : p.p_DR, other = credit ? p.p_DR : p.p_CR;
    put_cents(own, line, amount);
    if (amount) set_line(other, line, "");
    if (m.pws->G_action == EXIT_ENTER) go_to(m.pws, own, line);
}

// Who types 75.00 as an amount reads so how that is typed. A margin is rarely so high, and has no cents.
void tell_margin(i64 cost, i64 typed, i64 amount)
{
    if (typed <= whole_share / 2 && typed % 100 == 0) return;
    const auto words = [](i64 cents) { return (cents < 0 ? "-" : "") + trimmed(listed_amount(std::abs(cents))); };
    message(MSGF_TIMED, ("A margin of " + words(typed) + " %: " + words(amount) + ". The amount of " + words(typed) +
                         " is typed as " + words(typed - cost) + "+")
                            .c_str());
}

// What the job is billed, from what the line costs: added to, a percentage, or the margin wanted. For goods that it
// gives back the customer gets as much, and the minus that stands there may be typed or not.
void take_job_amount(Journal& m, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    const i64 returned = cents_at(p.p_CR, line), cost = returned ? returned : cents_at(p.p_DR, line);
    const i64 stands = cents_at(p.p_JAM, line), typed = returned ? std::abs(stands) : stands;
    i64 amount = 0;
    switch (m.pws->G_lastkey) {
        case '+':
            amount = cost + typed;
            break;
        case '*':
            amount = share(cost, typed, 100);
            break;
        case '/':
            amount = share(cost, 100, typed);
            break;
        default:  // no price earns the whole of itself: from 100 on it is the amount
            amount = typed < whole_share ? share(cost, whole_share, whole_share - typed) : typed;
            if (cost && typed < whole_share) tell_margin(cost, typed, amount);
    }
    // "0*" is free of charge, not as it usually is
    put_cents(p.p_JAM, line, returned ? -amount : amount, cost ? "0" : "");
    const bool is_counted = was_typed(p.p_QU, line) || was_typed(p.p_QO, line) || line_on_file(p.p_JAM, line);
    Journal::started()->billed_whole = amount == typed && !is_counted ? line : u16(0);
}

// What such goods were charged to the job at when they went there last. Empty: they never did.
std::optional<i64> charged_before(const Journal& m, MMD* job, DMA item, Quantity issued)
{
    for (u16 n = rllin(job, rec::job::journals); n; --n) {
        const Record document(rcred(m.dbcur, rlget(job, rec::job::journals, n)));
        if (!document || document->MMD_RCD->RCD_mlDMA == m.block.address) continue;
        const Record entry = entry_of(m.dbcur, document);
        for (u16 line = rllin(document, rec::gj::item); line; --line) {
            const Quantity went(-s8btd(fdget(document, rec::gj::quantity, line)));
            if (went > 0 && rlget(document, rec::gj::item, line) == item &&
                account_posted({document, entry}, rec::gj::line, line).job == job->MMD_RCD->RCD_mlDMA)
                return share(s8btd(fdget(document, rec::gj::bill_amount, line)), issued, went);
        }
    }
    return {};
}

// Its customer pays for goods of a job what he pays on an invoice, and gets back what he was to pay for them.
i64 usual_bill(const Journal& m, MMD* item, u16 line, Quantity issued)
{
    const DMA job = account_at(Journal::started()->pmt.p_AC, line).job;
    const Record charged(job ? rcredf(m.dbcur, job, gbl->jobfile[m.dbcur]) : nullptr);
    if (charged && issued < 0)
        if (const auto before = charged_before(m, charged, item->MMD_RCD->RCD_mlDMA, issued)) return *before;
    const DMA customer = charged ? rlget(charged, rec::job::customer, 1) : 0;
    const u16 day = dttos(text_of(Journal::started()->pmt.p_DT));
    return price_of_all(price_on_invoice(m.dbcur, item, customer, issued, day).price, issued);
}

void propose_to_bill(const Journal& m, MMD* item, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    put_cents(p.p_JAM, line, usual_bill(m, item, line, -quantity_at(line)));
    note_proposed(p.p_JAM, line);
}

// Whether its customer is to pay something else for so many of them.
bool has_agreed_bill(const Journal& m, u16 line, Quantity issued)
{
    const u16 column = Journal::started()->pmt.p_JAM;
    const DMA address = rlget(nullptr, Journal::started()->pmt.p_IN, line);
    const Record item(issued && Journal::started()->gj_ic == GJ_JOBS ? rcredf(m.dbcur, address, gbl->invfile[m.dbcur])
                                                                     : nullptr);
    return item && !is_proposal(column, line, cents_at(column, line) == usual_bill(m, item, line, issued));
}

// What was agreed holds for each piece, however many they turn out to be.
void follow_agreed_bill(const Journal& m, u16 line, Quantity issued_before)
{
    const u16 column = Journal::started()->pmt.p_JAM;
    if (!has_agreed_bill(m, line, issued_before)) return note_proposed(column, line);
    if (Journal::started()->billed_whole == line) return void(Journal::started()->billed_whole = 0);
    put_cents(column, line, share(cents_at(column, line), -quantity_at(line), issued_before), "0");
    note_typed(column, line);
}

void price_again(Journal& m, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    if (is_blank(text_of(p.p_IN, line))) return;
    const Quantity before(s8btd(m.pws->G_old_kout));
    if (Journal::started()->gj_ic == GJ_JOBS) follow_agreed_bill(m, line, m.pws->G_prompt == p.p_QO ? before : -before);
    const AtPrompt place(m.pws, p.p_IN, line);
    uchar typed[2050];
    cpn(m.pws->G_kout, typed, 2049);
    cpn(text_of(p.p_IN, line), m.pws->G_kout, 2049);
    m.enter_item();
    cpn(typed, m.pws->G_kout, 2049);
    if (rlget(nullptr, p.p_IN, line)) m.pws->G_control &= ~GC_STAY;  // Enter goes on from the quantity
}

bool opens_line(const PWS* pws) { return pws->G_action == EXIT_SPLIT_LINE || pws->G_action == EXIT_COPY_ROW; }

// Opened, doubled or deleted: that is for amount, whatever column the cursor is in.
bool changes_whole_line(Journal& m)
{
    const PWS* const pws = m.pws;
    if (opens_line(pws)) m.enter_amount();
    return opens_line(pws) || pws->G_action == EXIT_DELETE_LINE || pws->G_action == EXIT_NOTHING;
}

bool beyond_last_line(Journal& m, u16 line)
{
    const bool opens = opens_line(m.pws);
    if ((opens ? lines_used() + 1 : line) <= most_lines) return false;
    message(MSGF_TIMED, "Journal entry can't have more than 1,000 lines");
    if (line > most_lines) clear_line(columns(), line);
    go_to(m.pws, m.pws->G_prompt, std::min(line, most_lines));
    if (opens) m.pws->G_action = EXIT_NOTHING;
    return true;
}

// Lines below that took its words when they were filed don't tell of what it never was.
void follow_words(u16 line, const std::string& before)
{
    const Prompts& p = Journal::started()->pmt;
    const std::string now = text_in(nullptr, p.p_DS, line);
    for (u16 below = u16(line + 1); !before.empty() && below <= lines_used(); ++below) {
        const bool took_them = !rlget(nullptr, p.p_IN, below) && text_in(nullptr, p.p_DS, below) == before;
        if (!took_them || was_typed(p.p_DS, below)) return;
        set_line(p.p_DS, below, now.c_str());
    }
}

}  // namespace

bool keeps_balances() { return text_of(Journal::started()->pmt.p_BB)[0] == 'X'; }

u16 lines_used()
{
    const Prompts& p = Journal::started()->pmt;
    u16 lines = 0;
    for (const u16 column : {p.p_AC, p.p_DR, p.p_CR, p.p_DS, p.p_QU, p.p_QO, p.p_IN})
        if (on_screen(column)) lines = std::max(lines, fdlin(nullptr, column));
    return lines;
}

Quantity quantity_at(u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    const i64 received = cents_at(p.p_QU, line);
    return Quantity(received || !on_screen(p.p_QO) ? received : -cents_at(p.p_QO, line));
}

Goods goods_at(u16 line)
{
    Goods goods = linked_goods(Journal::started()->pmt.p_IN, line);
    goods.quantity = quantity_at(line);
    return goods;
}

void show_sums()
{
    const Prompts& p = Journal::started()->pmt;
    const Sides all = sums(lines_used(), 0);
    put_cents(p.p_TD, 0, all.debit, "0");
    put_cents(p.p_TC, 0, all.credit, "0");
}

// Answers whether the entry has to be balanced anew.
static bool take_typed(Journal& m, u16 prompt_number, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    if (prompt_number == p.p_QU || prompt_number == p.p_QO) {
        if (Journal::started()->gj_ic == GJ_JOBS && cents_at(prompt_number, line) < 0) {
            message(MSGF_TIMED, "Quantity can't be negative");
            m.pws->G_control |= GC_STAY;
            return false;
        }
        const u16 other = prompt_number == p.p_QU ? p.p_QO : p.p_QU;
        if (on_screen(other) && cents_at(prompt_number, line)) set_line(other, line, "");  // it came or it went
        price_again(m, line);
        return false;
    }
    if (prompt_number == p.p_DS || prompt_number == p.p_JAM) {
        if (prompt_number == p.p_DS) follow_words(line, std::string(ctext(m.pws->G_old_kout).line()));
        if (prompt_number == p.p_JAM)
            take_job_amount(m, line);
        else if (m.pws->G_action == EXIT_ENTER && !is_stock_screen())
            go_to(m.pws, p.p_AC, u16(line + 1));
        show_sums();
        return false;
    }
    if (prompt_number == p.p_UP) take_unit_price(m, line);
    if (prompt_number == p.p_DR) take_side(m, p.p_DR, p.p_CR, line);
    if (prompt_number == p.p_CR) take_side(m, p.p_CR, p.p_DR, line);
    return true;
}

// The screen would double the billing of a job's line, too, and the same machine would leave twice.
static void double_goods_line(Journal& m)
{
    const u16 fresh = u16(m.pws->G_fldlin + 1);
    if (Journal::started()->gj_ic == GJ_PLAIN || m.pws->G_action != EXIT_COPY_ROW || !double_in_list(m)) return;
    drop_machine(m, Journal::started()->pmt.p_IN, fresh);
}

// A line that is opened or doubled in the middle of typing has first what was typed there. Afterwards it is no news.
void Journal::take_before_opening(void (Journal::*enter)())
{
    if (!opens_line(pws) || !cmpb(pws->G_kout, pws->G_old_kout)) return;
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    {
        const AtPrompt here(pws, prompt_number, line);
        const Keep action(pws->G_action, u16(EXIT_ENTER));
        (this->*enter)();
    }
    pws->G_control &= ~GC_STAY;  // the cursor goes where the opened line wants it
    cpn(text_of(prompt_number, line), pws->G_old_kout, 2049);
    cpn(pws->G_old_kout, pws->G_kout, 2049);
}

void Journal::enter_amount()
{
    take_before_opening(&Journal::enter_amount);
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (column == p_.p_BB) {
        leave_rest_to_suspense(*this);
        return empty_last_closing(*this);
    }
    if (pws->G_action == EXIT_KEY && pws->G_lastkey == KEY_PICKER) return;
    const bool on_side = pws->G_prompt == p_.p_DR || pws->G_prompt == p_.p_CR;
    if (on_side && pws->G_action == EXIT_ENTER && !(pws->G_control & GC_CHANGED)) {  // the amount is right as it is
        if (cents_at(pws->G_prompt, line)) after_amount(*this, line);
        return;
    }
    if (pws->G_action == EXIT_DELETE_LINE) {  // it still stands
        if (!begin_change(*this)) return;
        for (const u16 column : {p_.p_DR, p_.p_CR}) set_line(column, line, "");
        if (own_.ba_line == line) own_.bad_account = 0;
    } else {
        // A line that is only doubled counts twice from now on.
        const bool refused = opens_line(pws) ? !begin_change(*this) : change_refused(*this);
        if (refused || beyond_last_line(*this, line)) return;
        if (!opens_line(pws) && !take_typed(*this, column, line)) return;
    }
    balance(*this, line);  // the cursor may be on the next one by now
    show_sums();
    double_goods_line(*this);
}

// ---- Accounts

void Journal::enter_account()
{
    take_before_opening(&Journal::enter_account);
    if (leads_elsewhere(pws) || changes_whole_line(*this)) return;
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    GL account{};
    if (prompt_number == p_.p_PC) {  // of this workstation, for all that is typed from now on
        if (!choose_centre(*this, account)) return;
        gbl->G_default_PC = account.pc1;
        rlput(nullptr, p_.p_PC, 1, account.pc1);
        return;
    }
    if (change_refused(*this) || beyond_last_line(*this, line)) return;
    const u16 bad_before = std::exchange(own_.bad_account, u16(0));
    const Entry entry = document::enter_account(pws, LK_EMPTY_OK, account);
    if (entry == Entry::only_looked) {
        own_.bad_account = bad_before;
        return;
    }
    if (entry == Entry::refused || (account.pc1 && !account.gl)) {
        put_account(prompt_number, line, {});  // the amount typed next is none for the account that stood there before
        if (has_amount(line)) mark_bad_account(*this, prompt_number, line);
        return;
    }
    put_account(prompt_number, line, account);
    if (own_.gj_ic == GJ_JOBS && was_proposed(p_.p_JAM, line))
        if (const Record item(rcredf(dbcur, rlget(nullptr, p_.p_IN, line), gbl->invfile[dbcur])); item)
            propose_to_bill(*this, item, line);  // to the customer of this job
    if (line < most_lines) return;
    message(MSGF_NOTE | MSGF_LOG, "This is the last line allowed");
    go_to(pws, p_.p_DS);
}

// ---- Items

namespace
{

// The job of the line stays.
void take_stock_account(Journal& m, MMD* item, u16 line)
{
    GL account = account_of_item(item, stock_account, m.block.company_defaults, goods_at(line));
    account.job = account_at(Journal::started()->pmt.p_AC, line).job;
    set_account(Journal::started()->pmt.p_AC, line, account);
}

// What one entry takes from a shelf and puts on another one is worth there what it was here.
void keep_worth(u16 moved)
{
    const Prompts& p = Journal::started()->pmt;
    const u16 lines = lines_used();
    const auto other_line = [&](auto fits) {
        u16 line = 1;
        while (line <= lines && !(rlget(nullptr, p.p_IN, line) == rlget(nullptr, p.p_IN, moved) && fits(line))) ++line;
        return line <= lines ? line : u16(0);
    };
    const u16 from = other_line([](u16 line) { return quantity_at(line) < 0; }),
              to = quantity_at(moved) > 0 ? moved : other_line([](u16 line) { return quantity_at(line) > 0; });
    if (!from || !to) return;
    const i64 worth = share(cents_at(p.p_CR, from), quantity_at(to), -quantity_at(from));
    put_cents(p.p_DR, to, worth);
    put_cost(p.p_UP, to, price_of_one(worth, quantity_at(to)));
}

bool is_same_stock(const Goods& a, const Goods& b)
{
    const auto place = [](const Goods& g) { return g.place ? g.place : gbl->G_default_location; };
    return a.item == b.item && a.serial == b.serial && a.lot == b.lot && place(a) == place(b);
}

// Those of a line that leave as parts of its kits.
i64 taken_in_kits(const Goods& kits, const Goods& own)
{
    const u16 dbcur = get_thread_dbcur();
    Goods parts = kits;
    parts.item = own.item;
    if (kits.quantity >= 0 || kits.item == own.item || !is_same_stock(parts, own)) return 0;
    const Record kit(rcredf(dbcur, kits.item, gbl->invfile[dbcur]));
    if (!kit || !has_no_stock(kit)) return 0;
    i64 taken = 0;
    for (u16 part = 1; part <= rllin(kit, rec::inv::part); ++part)
        if (rlget(kit, rec::inv::part, part) == own.item)
            taken += share(s8btd(fdget(kit, rec::inv::part_quantity, part)), kits.quantity, one_piece);
    return taken;
}

// Cents that the goods of a line cost when they leave. What the entry on file has taken comes back first and leaves
// again at what it did, or at what its bill says by now; other lines of it take theirs before this one.
i64 cost_of_issued(const Journal& m, u16 line)
{
    const Goods own = goods_at(line);
    std::vector<Goods> filed;
    if (m.block.record && !m.is_void()) filed = m.goods_on_file();
    i64 in_kits = 0;  // more than have left already
    for (const Goods& g : filed) in_kits -= taken_in_kits(g, own);
    for (u16 other = 1; other <= lines_used(); ++other) in_kits += taken_in_kits(goods_at(other), own);
    std::erase_if(filed, [&own](const Goods& g) { return g.quantity >= 0 || !is_same_stock(g, own); });
    i64 before = std::min<i64>(in_kits, 0);
    for (u16 other = 1; other <= lines_used(); ++other) {
        const Goods g = other == line ? Goods() : goods_at(other);
        if (g.quantity >= 0 || !is_same_stock(g, own)) continue;
        const auto same = std::ranges::find(filed, g.quantity, &Goods::quantity);
        if (same == filed.end())
            before += g.quantity;
        else
            filed.erase(same);
    }
    const auto cost_of_first = [&](i64 quantity) {
        i64 cents = 0;
        for (const Goods& g : filed) {
            const i64 again = std::max<i64>(quantity, g.quantity);
            cents += cost_of_taken(g, -again);
            quantity -= again;
        }
        Goods more = own;
        more.quantity = Quantity(quantity);
        return cents + (quantity ? price_of_all(cost_of(more), Quantity(-quantity)) : 0);
    };
    return cost_of_first(before + own.quantity) - cost_of_first(before);
}

// At the item's cost, on the side where its goods come or go. A job is also billed for them.
void price_line(Journal& m, MMD* item, u16 line, bool is_bill_agreed)
{
    const Prompts& p = Journal::started()->pmt;
    if (!quantity_at(line)) put_cents(usual_quantity(), line, i64(one_piece));  // else money would move without goods
    i64 quantity = quantity_at(line);
    const i64 worth =
        quantity < 0 ? cost_of_issued(m, line) : price_of_all(cost_of(goods_at(line)), Quantity(quantity));
    s8dvr(&quantity, 100);
    const bool for_job = Journal::started()->gj_ic == GJ_JOBS;
    if (for_job && !is_bill_agreed) propose_to_bill(m, item, line);
    const bool debit = for_job ? quantity < 0 : quantity > 0;  // what is issued goes to the job
    const u16 own = debit ? p.p_DR : p.p_CR, other = debit ? p.p_CR : p.p_DR;
    put_cents(own, line, worth);
    note_proposed(own, line);
    set_line(other, line, "");
    put_cents(p.p_UP, line, share(worth, one_piece, std::abs(quantity)));
    note_proposed(p.p_UP, line);
    if (!for_job) keep_worth(line);
    if (m.pws->G_action != EXIT_DOWN) go_to(m.pws, own, line);
}

}  // namespace

void Journal::enter_item()
{
    take_before_opening(&Journal::enter_item);
    if (leads_elsewhere(pws) || changes_whole_line(*this) || change_refused(*this)) return;
    const u16 line = pws->G_fldlin;
    const DMA item_before = rlget(nullptr, p_.p_IN, line);
    const std::string words_before = text_in(nullptr, p_.p_DS, line);
    const GL account_before = account_at(p_.p_AC, line);
    const Quantity quantity_before = quantity_at(line);
    const bool comes_in = own_.gj_ic != GJ_JOBS && (quantity_before > 0 || (!item_before && !quantity_before));
    UnitPrice cost_before = comes_in && was_typed(p_.p_UP, line) ? cost_at(p_.p_UP, line) : UnitPrice();
    const i64 all_before = comes_in && !cost_before && was_typed(p_.p_DR, line) ? cents_at(p_.p_DR, line) : 0;
    const bool was_agreed = has_agreed_bill(*this, line, -quantity_before);
    Goods goods;
    const Record record = enter_goods(pws, LK_EMPTY_OK, 3, goods);
    if (!record) return;
    DMA parts[] = {goods.serial, goods.lot, goods.place};
    set_line(p_.p_IN, line, item_text(dbcur, record, parts).c_str());
    if (const uchar* text = fdget(record, rec::inv::description, 1); !is_blank(text)) set_line(p_.p_DS, line, text);
    if (item_before && goods.item != item_before) follow_words(line, words_before);
    take_stock_account(*this, record, line);
    if (follows_the_clerk()) {
        enter_amount();
        return;
    }
    const bool is_same = item_before && goods.item == item_before;
    price_line(*this, record, line, is_same && was_agreed);
    if (is_same && account_before.gl) set_account(p_.p_AC, line, account_before);
    if (is_same && !words_before.empty()) set_line(p_.p_DS, line, words_before.c_str());
    if (is_same && was_agreed) note_typed(p_.p_JAM, line);
    if (is_same || !item_before) {  // what was typed for it stays
        if (all_before) cost_before = price_of_one(all_before, quantity_at(line));
        if (cost_before) {
            put_cost(p_.p_UP, line, cost_before);
            put_cents(p_.p_DR, line, all_before ? all_before : price_of_all(cost_before, quantity_at(line)));
            note_typed(all_before ? p_.p_DR : p_.p_UP, line);
        }
    }
    balance(*this, line);
    show_sums();
}

// ---- Name and dates

void show_name(MMD* name) { set(Journal::started()->pmt.p_POUND, address_line(name).c_str()); }

void Journal::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 bad_before = std::exchange(own_.bad_name, u16(0));
    DMA chosen;
    const Entry entry = document::enter_name(pws, LK_EMPTY_OK | LK_NO_BOX, 0, chosen);
    if (entry == Entry::only_looked) {
        own_.bad_name = bad_before;
        return;
    }
    set(own_.pmt.p_POUND, "");
    if (!chosen) return;
    const Record name(rcredf(dbcur, chosen, gbl->namefile[dbcur]));
    if (name) {
        show_name(name);
        return;
    }
    pws->G_control |= GC_STAY;
    own_.bad_name = 1;
}

void Journal::enter_day()
{
    if (pws->G_prompt == p_.p_RE)
        change_refused(*this);
    else
        enter_date(*this);  // the entry of last month, kept for this one, may still bear its old reversing date
    if (!(pws->G_control & GC_CHANGED)) return;
    const u16 reversed_on = dttos(text_of(p_.p_RE));
    if (!reversed_on || reversed_on > dttos(text_of(p_.p_DT))) return;
    message(MSGF_TIMED, "Reversing date must be after date");
}

}  // namespace journalbook
