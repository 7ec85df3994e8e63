// The nursery tells the broker what it has shipped.
#include "../../document/kept.h"
#include "entries.h"
#include "partners.h"
#include "rights.h"
#include "post.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

enum : u16 { p_ORDER = 4, p_DATE, p_TOTAL, p_CUSTOMER, p_SEARCH, p_SHIP_TO, p_MARK, p_FIRST, p_SECOND, p_THIRD };

i64 order_total(MMD* order, i64 tax_rate)
{
    constexpr i64 decimals = 1'000'000, all = 1'000'000;
    i64 sum = 0, taxed = 0;
    for (u16 line = 1; line <= std::max(fdlin(order, item_so::ordered), fdlin(order, item_so::unit_price)); ++line) {
        const i64 price = s8btd(fdget(order, item_so::unit_price, line));
        const i64 amount = document::share(quantity_at(order, item_so::ordered, line), price, decimals);
        sum += amount;
        if (cmpbcn(fdget(order, item_so::taxable, line), "Y", 1) == 0) taxed += amount;
    }
    return sum + document::share(taxed, tax_rate, all);
}

void show(u16 dbcur, u16 line, DMA address, MMD* order, i64 tax_rate)
{
    const auto set = [line](u16 prompt, const std::string& text) { document::set_line(prompt, line, text.c_str()); };
    const Record customer(rcred(dbcur, rlget(order, item_so::customer, 1)));
    const Record ship_to(rcred(dbcur, rlget(order, item_so::ship_to, 1)));
    document::set_link(p_ORDER, line, fdget(order, item_so::number, 1), address);
    set(p_DATE, document::short_date(fixget<u16>(order, item_so::date)));
    set(p_TOTAL, std::to_string(order_total(order, tax_rate)));
    set(p_CUSTOMER, document::text_in(customer, name::full_name));
    set(p_SEARCH, document::text_in(customer, name::search_names));
    set(p_SHIP_TO, document::text_in(ship_to, name::full_name));
}

bool is_marked(u16 line) { return cmpb(fdget(nullptr, p_MARK, line), "X") == 0; }

bool is_typed(u16 line)
{
    return std::ranges::any_of(std::array{p_MARK, p_FIRST, p_SECOND, p_THIRD},
                               [line](u16 column) { return !document::is_blank(document::text_of(column, line)); });
}

}  // namespace

// All that are open and not confirmed: one that isn't shipped would hide the rest. The broker waits for word of his
// orders also when they were invoiced first.
void ship_con_setup()
{
    if (!document::may_start(krt_pws(), rights::sales_orders, RIGHT_USE)) return;
    const u16 dbcur = get_thread_dbcur();
    const Record company(rcone(dbcur, one::company));
    const i64 tax_rate = s8btd(fdget(company, company::values, company::l_tax_rate));
    const DMA to = broker(dbcur);
    constexpr u16 not_wanted = item_so::f_void | item_so::f_quote | item_so::f_confirmed;
    u16 line = 0;
    Walk all(dbcur, gbl->soix1[dbcur]);
    for (const DMA at : all) {
        const u16 status = all.column<u16>(1);
        if (status & not_wanted) continue;
        const Record order(rcred(dbcur, at));
        if (order && (!(status & item_so::f_closed) || (to && rlget(order, item_so::customer, 1) == to)))
            show(dbcur, ++line, at, order, tax_rate);
    }
}

// Marks and message are one commit: it waits when it can't be sent now.
void ship_con_file()
{
    PWS* const pws = krt_pws();
    const u16 dbcur = get_thread_dbcur();
    if (!document::may(rights::sales_orders, RIGHT_CHANGE)) return;
    const DMA to = broker(dbcur);
    const Record fields(rctmp());
    std::string first;
    u16 reported = 0;
    for (u16 line = 1; *document::text_of(p_ORDER, line); ++line) {
        if (!is_marked(line) && is_typed(line)) {
            ::message(MSGF_TIMED, "Type X where an order has been shipped. Nothing was filed.");
            return krt_rollback();
        }
        if (!is_marked(line)) continue;
        const std::string number = document::text_in(nullptr, p_ORDER, line);
        const bool is_brokers = document::text_in(nullptr, p_SEARCH, line).starts_with("DVFLORAL");
        if (is_brokers && !to) {
            ::message(0, no_broker);
            return krt_rollback();
        }
        Record order(rcredl(dbcur, rlget(nullptr, p_ORDER, line)));
        if (!order) {
            document::tell_locked(krt_locked_by());
            return krt_rollback();
        }
        fixput<u16>(order, item_so::status, u16(fixget<u16>(order, item_so::status) | item_so::f_confirmed));
        rcwrtd(dbcur, order.release());
        if (!is_brokers) continue;
        if (!reported++) first = number;
        fdputf(fields, 4, reported, number.c_str());
        for (const u16 value : {p_FIRST, p_SECOND, p_THIRD})
            fdputf(fields, value, reported, document::text_of(value, line));
    }
    if (reported) {
        const std::string name = "updates/C" + file_safe(own_code(dbcur)) + new_id().substr(0, 8) + ".KAV";
        if (!post(dbcur, {message::k_confirmations, to, name, first, written(message::k_confirmations, fields)}))
            return krt_rollback();
    }
    if (!krt_commit()) return;  // what was marked stays on the screen
    if (reported) {
        msg_window(" Marking Orders as Confirmed ", 0, 0, 0);
        send_now(dbcur, to);
        unhelp();
    }
    pws->G_control |= GC_LEAVE;
}

void ship_con_quit()
{
    bool is_begun = false;
    for (u16 line = 1; *document::text_of(p_ORDER, line); ++line) is_begun |= is_typed(line);
    if (!is_begun || document::user_abandons()) krt_pws()->G_control |= GC_LEAVE;
}

}  // namespace partners
