// What is typed on the first pages: numbers and names of jobs, the customer, the account, the estimate.
#include "job.h"
#include "../../document/attachments.h"
#include "../../document/doubled_line.h"
#include "../../trade/goods.h"
#include "../../trade/orders.h"
#include "rec/ar.h"
#include "rec/inv.h"
#include "rec/name.h"

using namespace trade;

namespace job
{

namespace rj = rec::job;

void Job::look_up(u16 prompt)
{
    if (prompt == p_.p_IN) enter_item();
    if (prompt == p_.p_GL) enter_account();
    if (prompt == p_.p_MJ) enter_number();
    if (prompt == p_.p_NM || prompt == p_.p_LO || prompt == p_.p_AR || prompt == p_.p_GC || prompt == p_.p_ST)
        enter_name();
}

// ---- Other jobs

// Accounts know jobs as "+J100", and list them.
bool Job::take_job(DMA& found)
{
    const u16 prompt = pws->G_prompt;
    take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    const std::string asked = typed.starts_with('+') ? typed : "+" + typed;
    cpn(asked.c_str(), pws->G_kout, 2048);
    GL reference{};
    getgl(LK_EMPTY_OK | LK_NO_RULES | LK_KEEP_TEXT | LK_NO_BOX, &reference);
    found = reference.job;
    const Record job(found ? rcredf(dbcur, found, file()) : nullptr);
    if (!job) return false;
    pws->G_control &= ~GC_STAY;
    cpn(fdget(job, rj::number, 1), pws->G_kout, 2048);
    set_line(prompt, pws->G_fldlin, pws->G_kout);
    return true;
}

void Job::enter_master()
{
    const u16 title = u16(p_.p_MJ + 1);
    const DMA before = rlget(nullptr, p_.p_MJ, 1);
    const auto put = [&](DMA master) {
        const Record job(master ? rcredf(dbcur, master, file()) : nullptr);
        set_link(p_.p_MJ, 0, job ? ctext(fdget(job, rj::number, 1)) : "", job ? master : 0);
        set(title, job ? ctext(fdget(job, rj::title, 1)) : "");
    };
    const bool looks = only_looks(pws);
    if (!looks && !pws->G_kout[0]) return put(0);
    DMA master;
    if (!take_job(master)) {
        put(before);
        return hold_refused_entry(pws);
    }
    if (master == own_.address) {
        message(MSGF_NOTE | MSGF_LOG, "You can't reference this job. Select a different job number");
        put(before);
        return go_to(pws, p_.p_MJ);
    }
    const Record job(rcredf(dbcur, master, file()));
    const DMA customer = rlget(nullptr, p_.p_NM, 0);
    if (customer && rlget(job, rj::customer, 1) != customer) message(MSGF_TIMED, "This job has a different customer");
    put(master);
}

void Job::enter_number()
{
    if (leads_elsewhere(pws)) return;
    if (pws->G_prompt == p_.p_MJ) {
        if (!change_refused(*this)) enter_master();
        return;
    }
    const bool looks = only_looks(pws);
    const std::string typed(ctext(pws->G_kout).line());
    if (!looks && typed.find('*') == typed.npos && !typed.starts_with('+')) {
        if (typed.find('+') != typed.npos) message(MSGF_NOTE, "Plus is not allowed in the job number");
        if (typed.find('.') != typed.npos) message(MSGF_NOTE, "Dot is not allowed in the job number");
        return document::enter_number(*this);
    }
    DMA chosen;
    if (take_job(chosen)) return document::enter_number(*this);
    pws->G_control &= ~GC_CHANGED;  // nobody was chosen: the number stays
    set(p_.p_NO, pws->G_old_kout);
}

// ---- Names

bool Job::may_charge(MMD* customer)
{
    const u16 flags = fixget<u16>(customer, rec::ar::flags);
    if (flags & rec::ar::f_cash_only) {
        message(MSGF_NOTE | MSGF_ATTENTION, "Customer may not charge on account.\nThis will be a CASH sale.");
        return true;
    }
    if (!(flags & rec::ar::f_hold)) return true;
    if (holds(rights::jobs_billed, RIGHT_FULL))
        return noyes(MSGF_BOX | MSGF_QUESTION | MSGF_ATTENTION,
                     "?Customer has a hold on all activity.\xFE"
                     "Are you authorized to proceed?") &
               0xFF;
    message(MSGF_NOTE | MSGF_ATTENTION,
            "Customer has a hold on all activity.\nType the supervisor password to proceed.");
    return sv_password();
}

void Job::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 prompt = pws->G_prompt;
    if (prompt != p_.p_NM) {
        DMA chosen;
        if (document::enter_name(pws, LK_EMPTY_OK, 0, chosen) == Entry::only_looked || prompt == p_.p_ST) return;
        const Record name(chosen ? rcredf(dbcur, chosen, gbl->namefile[dbcur]) : nullptr);
        return set(u16(prompt + 1), name ? ctext(fdget(name, rec::name::full_name, 1)) : "");
    }
    Record name;
    const Entry entry = enter_party(*this, 0, 1, name);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    set(u16(prompt + 1), name ? ctext(fdget(name, rec::name::full_name, 1)) : "");
    if (!name) return;
    const Record customer = linked(dbcur, name, rec::name::customer);
    if (!customer) message(MSGF_TIMED | MSGF_ATTENTION, "Name is not a customer");
    if (customer && may_charge(customer)) return;
    own_.bad_name = 1;
    go_to(pws, prompt);
}

void Job::enter_account()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    GL account;
    if (document::enter_account(*this, account) == Entry::chosen) put_account(p_.p_GL, 0, account);
}

// ---- The estimate

void Job::enter_amount()
{
    if (pws->G_action != EXIT_DELETE_LINE && change_refused(*this)) return;
    const u16 prompt = pws->G_prompt;
    if (prompt == p_.p_QO || prompt == p_.p_UP) return show_estimate();
    show_price();
}

void Job::show_price() { put_cents(p_.p_PL, 0, cents_at(p_.p_PA, 0) + cents_at(p_.p_CA, 0), "0"); }

void Job::show_estimate()
{
    i64 parts = 0, labour = 0, other = 0;
    std::string amounts;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_UP); ++line) {
        if (line > 1) amounts += '\xFF';
        if (is_blank(text_of(p_.p_UP, line))) continue;
        const i64 amount = share(quantity_in(text_of(p_.p_QO, line)), s8btd(text_of(p_.p_UP, line)), one_piece);
        amounts += std::to_string(amount);
        const DMA link = rlget(nullptr, p_.p_IN, line);
        const Record item(link ? rcredf(dbcur, link, gbl->invfile[dbcur]) : nullptr);
        const u16 flags = item ? fixget<u16>(item, rec::inv::flags) : u16(rec::inv::f_no_stock);
        (flags & rec::inv::f_labour ? labour : flags & rec::inv::f_no_stock ? other : parts) += amount;
    }
    fdput(nullptr, p_.p_XP, 0, amounts.c_str());
    for (i64* sum : {&parts, &labour, &other}) s8dvr(sum, 100);  // to the cent, so that what is shown adds up
    const std::pair<u16, i64> sums[] = {
        {p_.p_PAR, parts}, {p_.p_LAB, labour}, {p_.p_OTH, other}, {p_.p_EST, parts + labour + other}};
    for (const auto& [prompt, sum] : sums) put_cents(prompt, 0, sum, "0");
}

void Job::double_line()
{
    if (!wants_double(pws, {p_.p_QO, p_.p_XP})) return;
    double_columns(own_, {p_.p_QO, p_.p_XP}, pws->G_fldlin);
    show_estimate();
}

void Job::enter_item()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {  // it still stands
        if (!begin_change(*this)) return;
        set_line(p_.p_UP, line, "");
        return show_estimate();
    }
    if (enters_nothing(pws) || change_refused(*this)) return;
    Goods goods;
    Record item;
    if (trade::enter_item(pws, LK_EMPTY_OK | LK_NO_RULES | LK_NO_FILTER_ITEMS, 0, goods, item) == Entry::only_looked)
        return;
    if (item) set_line(p_.p_DS, line, fdget(item, rec::inv::description, 1));
    show_estimate();
    if (pws->G_action != EXIT_ENTER || (!item && !is_blank(text_of(p_.p_IN, line)))) return;
    const bool asks_price = item && fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_price;
    const bool has_price = s8btd(text_of(p_.p_UP, line)) != 0;
    go_to(pws, !item || (has_price && !asks_price) ? p_.p_DS : p_.p_UP, line);
}

// ---- The document file

void Job::open_document()
{
    if (pws->G_prompt != p_.p_PDF) return;
    const std::string typed(ctext(text_of(p_.p_PDF, pws->G_fldlin)).line());
    const bool asks_list = pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR;
    if (asks_list || (pws->G_action == EXIT_SEARCH && typed.empty())) {
        const std::string chosen = pick_attachment("");
        pws->G_control |= GC_STAY;
        if (chosen.empty())
            pws->G_control &= ~GC_CHANGED;  // a look at the files changes no job
        else if (begin_change(*this))
            set_line(p_.p_PDF, pws->G_fldlin, chosen.c_str());
    } else if (pws->G_action == EXIT_SEARCH) {
        show_attachment(typed);
    }
}

}  // namespace job
