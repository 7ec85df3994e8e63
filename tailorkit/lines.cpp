// Lines that TORNEL sells. The program's own item step comes first; then what makes no full case gets its own line. The
// same holds when another quantity was typed.
#include "tailorkit.h"
#include "../document/doubled_line.h"
#include "../document/proposals.h"
#include "../trade/sales_blocks.h"

using namespace trade;

namespace tailorkit
{

namespace
{

struct Desk {
    const char* program;
    const kept_static& block;
    const sales_pmt& columns;

    u16 shipped() const { return columns.p_ND; }
};

class Lines
{
public:
    explicit Lines(const Desk& desk) : desk_(desk), c_(desk.columns), pws_(krt_pws()), line_(pws_->G_fldlin) {}
    void enter();

private:
    Record item_on(u16 line) const
    {
        const DMA link = rlget(nullptr, c_.p_IN, line);
        return Record(link ? rcredf(pws_->G_dbapl, link, gbl->invfile[pws_->G_dbapl]) : nullptr);
    }
    // As if a value had been typed there; the cursor stays where the item step has sent it.
    void run_column(u16 column, u16 line) const
    {
        const AtPrompt there(pws_, column, line);
        const Keep arrived(pws_->G_action, decltype(pws_->G_action)(EXIT_NONE));
        const u32 control = pws_->G_control & GC_STAY;
        entrypoint(desk_.program, "quantity", "");
        pws_->G_control = (pws_->G_control & ~GC_STAY) | control;
    }
    void put_quantities(u16 line, i64 ordered, i64 open) const
    {
        set_line(c_.p_QO, line, quantity_text(ordered).c_str());
        if (on_screen(desk_.shipped())) set_line(desk_.shipped(), line, quantity_text(open).c_str());
    }
    bool has_agreed_price() const;
    void split_cases();
    void tell_cost_of_kit() const;

    const Desk& desk_;
    const sales_pmt& c_;
    PWS* const pws_;
    const u16 line_;
};

// Typed, or as an order on file says: by its level it would cost something else.
bool Lines::has_agreed_price() const
{
    if (was_typed(c_.p_UP, line_)) return true;
    const std::string price = text_in(nullptr, c_.p_UP, line_);
    run_column(c_.p_PC, line_);
    if (text_in(nullptr, c_.p_UP, line_) == price) return false;
    set_line(c_.p_UP, line_, price.c_str());
    return true;
}

// Whole cases stay on the line; the rest goes below it, with all that was said of the goods.
void Lines::split_cases()
{
    const Record item = item_on(line_);
    const bool counts = !is_blank(text_of(c_.p_QO, line_)) && is_blank(text_of(c_.p_KT, line_));
    if (!item || !(gbl->G_environment & ENV_STOCK_CHECK) || !counts) return;
    const i64 pack = pack_size_of(item), quantity = quantity_in(text_of(c_.p_QO, line_));
    if (pack <= 0 || quantity % pack == 0) return;
    message(MSGF_ATTENTION | MSGF_TIMED, "Broken case");
    const i64 full = full_cases(quantity, pack) * pack;
    if (!full) return;
    const u16 priced_by = has_agreed_price() ? c_.p_UP : c_.p_PC;  // less than a case may cost more
    for (const LineRun& run : sold_columns(desk_.block, c_)) double_columns(desk_.block, run, line_);
    const u16 rest = u16(line_ + 1);
    const i64 broken = quantity - full;  // some of an order may have gone out already
    const i64 open = on_screen(desk_.shipped()) ? quantity_in(text_of(desk_.shipped(), line_)) : quantity;
    const i64 open_of_rest = std::clamp<i64>(open, std::min<i64>(broken, 0), std::max<i64>(broken, 0));
    put_quantities(line_, full, open - open_of_rest);
    put_quantities(rest, broken, open_of_rest);
    for (const u16 line : {line_, rest}) run_column(priced_by, line);
    if (pws_->G_prompt == c_.p_QO && pws_->G_fldlin == rest) ++pws_->G_fldlin;  // where the next one is typed
}

// Its parts leave the shelf, and each of them costs what it costs.
void Lines::tell_cost_of_kit() const
{
    const Record item = text_of(c_.p_KT, line_)[0] == KIT ? item_on(line_) : Record();
    if (item && fixget<i64>(item, rec::inv::cost))
        message(MSGF_TIMED, "Kit has a cost which will NOT be used.\xFE"
                            "Cost of individual items will be used.");
}

void Lines::enter()
{
    const DMA before = rlget(nullptr, c_.p_IN, line_);
    if (pws_->G_prompt != c_.p_QO) entrypoint(desk_.program, "inventory", "standard");
    const DMA now = rlget(nullptr, c_.p_IN, line_);
    if (!now || pws_->G_action == EXIT_DELETE_LINE) return;
    if (now != before && on_screen(c_.p_UC)) tell_cost_of_kit();
    split_cases();
}

}  // namespace

void inventory_invoicedesk_tornel()
{
    if (const auto* block = krt_pws()->sis) Lines({"invoicedesk", *block, block->pmt}).enter();
}
void inventory_orderdesk_tornel()
{
    if (const auto* block = krt_pws()->sos) Lines({"orderdesk", *block, block->pmt}).enter();
}
void inventory_quote_tornel()
{
    if (const auto* block = krt_pws()->qus) Lines({"quote", *block, block->pmt}).enter();
}

}  // namespace tailorkit
