// Stacks of either hay edition: found by their number, and changed by what was bought.
#include "stacks.h"
#include "rec/bstack.h"
#include "rec/name.h"
#include "rec/stack.h"

// Looks up stacks for a user's entry and keeps their amounts and prices in step with purchases. A
// lookup picks the list for the edition and hands it to enter_numbered. Changes run through
// change_stack, which reads the record for change, applies a function and writes it back. Each
// stack has two parallel lists, invoices and the price found before each; from these a purchase
// can be filed late, corrected or taken back without losing the current price. The shared fields
// must sit at the same place in both layouts, as adjust_hay and add mix their names.
static_assert(rec::stack::file == rec::bstack::file && rec::stack::number == rec::bstack::number &&
              rec::stack::bales == rec::bstack::bales && rec::stack::pounds == rec::bstack::pounds);

namespace
{

std::string line_of(MMD* record, int field, u16 line = 1)
{
    return std::string(ctext(fdget(record, field, line)).line());
}

std::string name_at(u16 dbcur, MMD* stack, u16 relation)
{
    // A link that leads to no name record gives an empty text, which whose turns into "somebody
    // else".
    const Record name(rcredf(dbcur, rlget(stack, relation, 1), gbl->namefile[dbcur]));
    return name ? line_of(name, rec::name::full_name) : "";
}

std::string money(i64 cents)
{
    uchar number[32], text[40];
    s8dtb(cents, number, 31);
    return reinterpret_cast<char*>(rmvled(using_(39, "###,###,###^##", text, number, nullptr)));
}

// Millionths of the currency unit per pound, as people know it: money per ton.
i64 broker_ton_price(MMD* stack) { return i64(fixget<i32>(stack, rec::bstack::price)) * 2000 / 10000; }

// A stack that names nobody may be anybody's.
bool fits(MMD* stack, u16 relation, DMA wanted)
{
    const DMA named = rlget(stack, relation, 1);
    return !wanted || !named || named == wanted;
}

std::string whose(u16 dbcur, MMD* stack, const StackFilter& filter)
{
    // The farmer is tested first: if he fits, the customer is named as the one in the way.
    const u16 relation = fits(stack, rec::stack::farmer, filter.farmer) ? rec::stack::customer : rec::stack::farmer;
    const std::string owner = name_at(dbcur, stack, relation);
    return "Stack " + line_of(stack, rec::stack::number) + " belongs to " + (owner.empty() ? "somebody else" : owner);
}

Numbered hay_stacks(u16 dbcur, const StackFilter& filter)
{
    // The functions below hold copies of dbcur and the filter, because they are called after this
    // one has returned.
    return {.dbcur = dbcur,
            .file = rec::stack::file,
            .called = "Stack",
            .columns = {{"Stack", COL_TEXT, 80},
                        {"Farmer", COL_TEXT, 150},
                        {"Customer", COL_TEXT, 150},
                        {"Bales", COL_MONEY, 60},
                        {"Pounds", COL_MONEY, 80},
                        {"Per ton", COL_MONEY, 80}},
            .row =
                [dbcur](PickList& list, DMA address, MMD* stack) {
                    // The cells follow the order of the columns above. The converted texts last
                    // only until this statement ends.
                    list.add(address,
                             {fdget(stack, rec::stack::number, 1), name_at(dbcur, stack, rec::stack::farmer).c_str(),
                              name_at(dbcur, stack, rec::stack::customer).c_str(),
                              std::to_string(fixget<i32>(stack, rec::stack::bales)).c_str(),
                              std::to_string(fixget<i32>(stack, rec::stack::pounds)).c_str(),
                              money(fixget<i32>(stack, rec::stack::ton_price)).c_str()});
                },
            .is_wanted =
                [filter](MMD* stack) {
                    return fits(stack, rec::stack::farmer, filter.farmer) &&
                           fits(stack, rec::stack::customer, filter.customer) &&
                           fits(stack, rec::stack::contract, filter.contract);
                },
            .why_not = [dbcur, filter](MMD* stack) { return whose(dbcur, stack, filter); }};
}

Numbered broker_stacks(u16 dbcur)
{
    // No is_wanted is set, so no filter narrows this list. A price of 50000 per pound shows as
    // 50000 * 2000 / 10000 = 10000 cents per ton.
    return {.dbcur = dbcur,
            .file = rec::bstack::file,
            .called = "Stack",
            .columns = {{"Stack", COL_TEXT, 80},
                        {"Description", COL_TEXT, 220},
                        {"Bales", COL_MONEY, 60},
                        {"Pounds", COL_MONEY, 80},
                        {"Per ton", COL_MONEY, 80}},
            .row = [](PickList& list, DMA address, MMD* stack) {
                list.add(address, {fdget(stack, rec::bstack::number, 1), fdget(stack, rec::bstack::description, 1),
                                   std::to_string(fixget<i32>(stack, rec::bstack::bales)).c_str(),
                                   std::to_string(fixget<i32>(stack, rec::bstack::pounds)).c_str(),
                                   money(broker_ton_price(stack)).c_str()});
            }};
}

u16 place_of(MMD* stack, DMA invoice)
{
    for (u16 line = 1; line <= rllin(stack, rec::stack::invoices); ++line)
        if (rlget(stack, rec::stack::invoices, line) == invoice) return line;
    // Lines count from 1, which leaves 0 free to mean "not listed".
    return 0;
}

// One that is corrected, or comes back, stands where it was: before those that were filed since.
u16 list_invoice(MMD* stack, DMA invoice)
{
    using namespace rec::stack;
    const u16 listed = rllin(stack, invoices);
    u16 line = 1;
    while (line <= listed && rlget(stack, invoices, line) < invoice) ++line;
    if (line > listed) {
        rlput(stack, invoices, line, invoice);
    } else {
        rladdb(stack, invoices, line, invoice);
        // The prices must move down with the invoices, or each later invoice would be paired with
        // its neighbour's price. The new blank line means that no price is kept yet.
        fdaddb(stack, price_before, line);
    }
    return line;
}

// The next purchase that has set a price; 0: that was the last one.
u16 next_priced(MMD* stack, u16 line)
{
    using namespace rec::stack;
    const u16 listed = rllin(stack, invoices);
    // The search starts after the given line and passes over invoices that were listed without a
    // price.
    do ++line;
    while (line <= listed && line_of(stack, price_before, line).empty());
    return line <= listed ? line : u16(0);
}

// What it had cost is kept for when the purchase is taken back. The last one says what it costs.
void list_purchase(MMD* stack, const HayMove& move)
{
    using namespace rec::stack;
    // Example: at 9000, invoice 10 sets 10000 and invoice 30 sets 12000, so 9000 and 10000 are
    // kept. Invoice 20 then comes in at 11000: it takes over 10000 as its own price before,
    // invoice 30 now keeps 11000, and the stack still costs 12000.
    u16 line = place_of(stack, move.invoice);
    if (!line && move.invoice) line = list_invoice(stack, move.invoice);
    // Without a price the invoice is listed all the same, but its blank line keeps it out of the
    // chain of prices.
    if (!move.price) return;
    const u16 next = line ? next_priced(stack, line) : u16(0);
    const std::string found = next ? line_of(stack, price_before, next) : std::to_string(fixget<i32>(stack, ton_price));
    // Only a blank line is filled, so an invoice that is corrected keeps the price it first found.
    if (line && line_of(stack, price_before, line).empty()) fdput(stack, price_before, line, found.c_str());
    if (next)
        fdput(stack, price_before, next, std::to_string(*move.price).c_str());
    else
        fixput<i32>(stack, ton_price, *move.price);
}

// The price goes with the last purchase, unless another one was typed since. What an earlier one had found is what the
// next of them would have found without it.
void drop_purchase(MMD* stack, const HayMove& move)
{
    using namespace rec::stack;
    const u16 line = place_of(stack, move.invoice);
    // An invoice that is not listed leaves the prices alone; the caller has already changed the
    // amounts.
    if (!line) return;
    const std::string before = line_of(stack, price_before, line);
    // Both the kept price and the next priced line are needed before the deletions below shift the
    // lines. Taking back invoice 20 from the example gives invoice 30 its 10000 again.
    const u16 next = next_priced(stack, line);
    if (!before.empty() && next)
        fdput(stack, price_before, next, before.c_str());
    else if (!before.empty() && move.price && fixget<i32>(stack, ton_price) == *move.price)
        fixput<i32>(stack, ton_price, i32(s8btd(before.c_str())));
    // Both lists lose the same line, so they stay parallel.
    rldel(stack, invoices, line);
    fddel(stack, price_before, line);
}

}  // namespace

Numbered stacks_on_file(u16 dbcur, const StackFilter& filter)
{
    const bool is_brokerage = cmpb(krt_edition(dbcur), "BROKERAGE") == 0;
    return is_brokerage ? broker_stacks(dbcur) : hay_stacks(dbcur, filter);
}

DMA find_stack(u16 dbcur, u32 flags, const StackFilter& filter)
{
    return enter_numbered(flags, stacks_on_file(dbcur, filter));
}

std::string whose_stack(u16 dbcur, DMA address, const StackFilter& filter)
{
    const Record stack(rcredf(dbcur, address, rec::stack::file));
    // An empty text means no objection: the stack fits, or there is none. The null test must come
    // first, as is_wanted reads the record.
    return !stack || hay_stacks(dbcur, filter).is_wanted(stack) ? "" : whose(dbcur, stack, filter);
}

i32 ton_price_before(MMD* stack, DMA invoice)
{
    // In the example of list_purchase, invoice 30 gives 10000. An invoice that is zero, unlisted
    // or without a kept price gives the current price.
    const u16 line = invoice ? place_of(stack, invoice) : u16(0);
    const std::string before = line ? line_of(stack, rec::stack::price_before, line) : "";
    return before.empty() ? fixget<i32>(stack, rec::stack::ton_price) : i32(s8btd(before.c_str()));
}

static bool change_stack(u16 dbcur, DMA address, const std::function<void(MMD*)>& change)
{
    // No stack named means nothing to change, which counts as success.
    if (!address) return true;
    const Record stack(rcredlf(dbcur, address, rec::stack::file));
    // A failed read is a failure only if somebody holds the record; a stack that is not there
    // counts as done.
    if (!stack) return !krt_locked_by()[0];
    change(stack);
    return rcwrt(dbcur, stack) != 0;
}

static void add(MMD* stack, i32 bales, i32 pounds)
{
    fixput<i32>(stack, rec::stack::bales, fixget<i32>(stack, rec::stack::bales) + bales);
    fixput<i32>(stack, rec::stack::pounds, fixget<i32>(stack, rec::stack::pounds) + pounds);
}

bool move_hay(u16 dbcur, const HayMove& move)
{
    return change_stack(dbcur, move.stack, [&](MMD* stack) {
        add(stack, move.bales, move.pounds);
        list_purchase(stack, move);
    });
}

bool take_back_hay(u16 dbcur, const HayMove& move)
{
    // The move carries the amounts as they were bought, and the signs turn here: 50 bales taken
    // back add -50.
    return change_stack(dbcur, move.stack, [&](MMD* stack) {
        add(stack, -move.bales, -move.pounds);
        drop_purchase(stack, move);
    });
}

bool adjust_hay(u16 dbcur, DMA stack, i32 bales, i32 pounds, bool may_use_up)
{
    return change_stack(dbcur, stack, [&](MMD* changed) {
        add(changed, bales, pounds);
        const u16 flags = fixget<u16>(changed, rec::bstack::flags);
        // This reads the count after the change: 10 bales less 10 is used up. Without may_use_up
        // the flags then stay as they were, while a count above zero clears the mark in either
        // case.
        const bool is_used_up = fixget<i32>(changed, rec::bstack::bales) <= 0;
        if (!is_used_up || may_use_up)
            fixput<u16>(changed, rec::bstack::flags,
                        u16(is_used_up ? flags | rec::bstack::f_used_up : flags & ~rec::bstack::f_used_up));
    });
}
