// What a grower's line says besides: crop, stock seed, pool, for which sales order, and its weight from a scale.
#include "growerorders.h"
#include "../../document/attachments.h"
#include "host.h"
#include "rec/crop.h"
#include "rec/lot.h"
#include "rec/seed_so.h"

namespace growerorders
{

using namespace document;

// Handlers for columns of an order line. Crop, stock seed and sales order are looked up from what
// was entered, and set_link then puts a text and a record's address into the column; address 0
// means no record stands behind the text. They return early when nothing is entered, the line is
// being deleted or a change is refused. The pool follows from another column, and the PDF column
// holds only a file name.
void SeedOrder::enter_crop()
{
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    using Lookup = DMA(u32 flags, DMA grower, DMA variety, u16 crop_year);
    // Found by name at run time, so the compiler can't check the signature. If it is null, the
    // line is treated as if no crop had been found.
    const auto getcrop = reinterpret_cast<Lookup*>(krt_find("plantings", "getcrop"));
    take_star(pws);
    const u16 year = on_screen(p_.p_PY) ? u16(sbtol(text_of(p_.p_PY))) : u16(0);
    const DMA found =
        getcrop ? getcrop(LK_EMPTY_OK, rlget(nullptr, p_.p_NM, 0), rlget(nullptr, p_.p_IN, line), year) : 0;
    const Record crop(found ? rcredf(dbcur, found, rec::crop::file) : nullptr);
    set_link(column, line, crop ? fdget(crop, rec::crop::number, 1) : nullptr, crop ? found : 0);
}

void SeedOrder::enter_stock_seed()
{
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const DMA variety = rlget(nullptr, p_.p_IN, line);
    const std::string typed(ctext(pws->G_kout).line());
    // The line's own variety goes into the lookup, which may replace it.
    DMA found = variety, lot = 0;
    take_star(pws);
    getvarietybook(LK_EMPTY_OK | LK_ALONE, &found, &lot, "", 0, 0, nullptr);
    // What matches neither lot nor variety stays as plain words.
    if (!lot && !found) return set_link(column, line, typed.c_str(), 0);
    const Record record(lot ? rcredf(dbcur, lot, rec::lot::file) : nullptr);
    // Lot 123 is written as ".123"; a variety without a lot empties the column.
    set_link(column, line, record ? ("." + text_in(record, rec::lot::number)).c_str() : "", lot);
    // A mismatch only warns: the link is already set.
    if (!variety || !found || seed::is_same_variety(dbcur, found, variety)) return;
    message(MSGF_NOTE, "Stockseed variety doesn't match the variety on this line");
    go_to(pws, column, line);
}

// A member's seed goes into the pool.
void SeedOrder::enter_pool()
{
    if (pws->G_action == EXIT_DELETE_LINE || change_refused(*this) || !on_screen(p_.p_MP)) return;
    // Any other first letter clears the pool column.
    const bool is_member = text_of(pws->G_prompt, pws->G_fldlin)[0] == 'M';
    set_line(p_.p_MP, pws->G_fldlin, is_member ? "P" : "");
}

void SeedOrder::enter_sales_order()
{
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    leave_number_typed();
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const std::string typed(ctext(pws->G_kout).line());
    const DMA found = typed.empty() ? 0 : find_text(dbcur, gbl->soix1[dbcur], typed.c_str());
    const Record order(found ? rcredf(dbcur, found, rec::seed_so::file) : nullptr);
    const std::string customer = order ? linked_name(dbcur, order, rec::seed_so::customer) : "";
    // Number 4711 becomes "4711, " and the customer's name, cut to 99 characters; an unknown
    // number stays without a link.
    set_link(column, line, (typed + (customer.empty() ? "" : ", " + customer)).substr(0, 99).c_str(),
             order ? found : 0);
    if (!order && !typed.empty()) message(MSGF_TIMED, "Sales order not found");
}

// "*" picks a file; a double click shows the one that the line names.
void SeedOrder::enter_pdf()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_SEARCH) return show_attachment(text_in(nullptr, p_.p_PDF, line), true);
    if (pws->G_action != EXIT_CHAR || pws->G_lastkey != KEY_STAR) return;
    const std::string file = pick_attachment("PDF");
    if (file.empty()) return;
    pws->G_control |= GC_CHANGED;
    // The name is stored only if begin_change agrees.
    if (begin_change(*this)) fdaddb(nullptr, p_.p_PDF, line, file.c_str());
}

}  // namespace growerorders
