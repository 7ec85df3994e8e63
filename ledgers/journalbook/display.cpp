// A filed journal entry on the screen and in lists.
#include "journalbook.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "rec/name.h"

using namespace trade;

namespace journalbook
{

namespace
{

void show_line(MMD* entry, u16 entry_line, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    GL account{};
    uchar text[40];
    GetRelGL(0, entry, rec::tj::account, entry_line, &account, text);  // nothing of an account that is gone
    put_account(p.p_AC, line, account, text);
    const i64 amount = s8btd(fdget(entry, rec::tj::amount, entry_line));
    const bool credit =
        Journal::started()->gj_ic == GJ_JOBS ? amount > 0 : amount < 0;  // the job takes what the account gives
    put_cents(credit ? p.p_CR : p.p_DR, line, std::abs(amount));
}

// Entries without a map of their lines show those of the journal one by one, on the side on which they would post the
// same again.
void show_lines(const Filed& filed)
{
    const u16 mapped = fdlin(filed.document, rec::gj::line);
    for (u16 line = 1; line <= mapped; ++line)
        if (const i16 number = sbtos(fdget(filed.document, rec::gj::line, line)); number > 0)
            show_line(filed.entry, u16(number), line);
    for (u16 line = 1; !mapped && line <= rllin(filed.entry, rec::tj::account); ++line)
        show_line(filed.entry, line, line);
}

void show_quantity(MMD* document, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    Quantity quantity(s8btd(fdget(document, rec::gj::quantity, line)));
    const u16 column = quantity < 0 && on_screen(p.p_QO) ? p.p_QO : p.p_QU;
    if (quantity) put_cents(column, line, i64(column == p.p_QO ? -quantity : quantity));
    if (!quantity) quantity = one_piece;
    const i64 amount = cents_at(p.p_DR, line) ? cents_at(p.p_DR, line) : cents_at(p.p_CR, line);
    put_cost(p.p_UP, line, price_of_one(amount, abs(quantity)));
    note_typed(p.p_UP, line);  // another quantity costs as much each
}

void show_item(Journal& m, MMD* document, u16 line)
{
    const Prompts& p = Journal::started()->pmt;
    const DMA address = rlget(document, rec::gj::item, line);
    const Record item(rcredf(m.dbcur, address, gbl->invfile[m.dbcur]));
    if (!item) return;
    DMA parts[3];
    for (u16 i = 0; i < 3; ++i) parts[i] = rlget(document, u16(rec::gj::serial + i), line);
    set_link(p.p_IN, line, item_text(m.dbcur, item, parts).c_str(), address);
    for (u16 i = 0; i < 3; ++i)
        if (parts[i]) rlput(nullptr, u16(p.p_IN + 1 + i), line, parts[i]);
}

}  // namespace

void Journal::show_own()
{
    const Filed filed{block.record, block.entry};
    load_defaults(p_.p_UC);
    if (filed.entry) {
        if (const Record name = show_posted_name(*this, filed)) show_name(name);
        show_lines(filed);
    }
    for (u16 line = 1; line <= fdlin(filed.document, rec::gj::quantity); ++line) show_quantity(filed.document, line);
    for (u16 line = 1; line <= rllin(filed.document, rec::gj::item); ++line) show_item(*this, filed.document, line);
    show_billed(filed.document, billed_goods, billed_columns());
    show_sums();
}

void Journal::list_row(PickList& list, DMA address, const Filed& filed)
{
    uchar amount[40] = {}, account[101] = {};
    std::string date, name;
    if (filed.entry) {
        GL parts;
        const Record record = name_of(dbcur, filed.entry);
        if (record) name = text_in(record, rec::name::full_name);
        date = short_date(fixget<u16>(filed.entry, rec::tj::date));
        trnaccount(filed.entry, 1, &parts, account, 100, nullptr, 0);
        using_(39, "###,###,###,###^##-", amount, fdget(filed.entry, rec::tj::amount, 1), nullptr);
    }
    const bool is_void = fixget<u16>(filed.document, rec::gj::status) & rec::gj::f_void;
    list.add(address, {date.c_str(), fdget(filed.document, rec::gj::number, 1), name.c_str(),
                       fdget(filed.document, rec::gj::description, 1), account,
                       is_void ? ctext("         **VOID**") : ctext(amount)});
}

}  // namespace journalbook
