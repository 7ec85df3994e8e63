// Invoices and memos: what each says, and what is left of it.
#include <set>
#include "invoices.h"
#include "../document/history.h"
#include "goods.h"
#include "plain_text.h"
#include "rec/ar.h"
#include "rec/doc.h"
#include "rec/item_si.h"
#include "rec/name.h"
#include "rec/pi.h"
#include "rec/si.h"
#include "walk.h"

namespace trade
{

static_assert(rec::si::terms_code == rec::pi::terms_code);

// Each of several vendors has his own money.
u16 Invoice::flags() const
{
    const u16 all = fixget<u16>(record, at->status);
    if (parts.empty()) return all;
    return u16((all & ~rec::doc::f_paid) | (total() == paid() ? rec::doc::f_paid : 0));
}
bool Invoice::is_layaway() const { return flags() & at->layaway; }
bool Invoice::is_on_hold() const
{
    const u16 hold = gbl->G_modules[1] & MOD1_HOLD_IS_200 ? 0x200 : 0x80;
    return !is_layaway() && flags() & hold;
}
bool Invoice::is_memo() const { return flags() & rec::doc::f_memo; }
i64 Invoice::paid() const
{
    i64 paid = parts.empty() ? fixget<i64>(record, at->paid) : 0;
    for (const OwedPart& part : parts) paid += part.paid;
    return paid;
}
DMA Invoice::name() const { return rlget(entry, rec::tj::name, 0); }
u16 Invoice::date() const { return fixget<u16>(entry, rec::tj::date); }
u16 due_day(MMD* document, const DocumentSlots& at, u16 invoiced)
{
    if (const u16 agreed = at.due ? fixget<u16>(document, at.due) : u16(0)) return agreed;
    return u16(invoiced + days_allowed(document, at.terms, rec::si::terms_code, invoiced));
}
u16 Invoice::due() const { return due_day(record, *at, date()); }
std::string Invoice::text(int field) const { return field ? text_in(record, field) : ""; }
std::string Invoice::number() const { return text(at->number); }
std::string Invoice::vendor_number() const
{
    const bool is_his = parts.empty() || (parts.front().line == 1 && !parts.front().is_hauling);
    return purchase && is_his ? text(at->their_number) : "";
}
std::string Invoice::description() const  // of the first line, and by their tickets all loads; of a vendor's his own
{
    const u16 first = parts.empty() ? u16(1) : parts.front().line;
    std::string words = words_of(record, *at, first);
    if (!at->ticket || !words.starts_with("Ticket ")) return words;
    std::set<std::string> known{"", text_in(record, at->ticket, first)};
    const auto add = [&](u16 line) {
        const std::string ticket = text_in(record, at->ticket, line);
        if (known.insert(ticket).second) words += ", " + ticket;
    };
    for (const OwedPart& part : parts) add(part.line);
    for (u16 line = 2; parts.empty() && line <= fdlin(record, at->ticket); ++line) add(line);
    return words;
}

std::string Invoice::terms() const
{
    const std::string words = text(at->terms);
    uchar text[101];
    return words.empty() ? reinterpret_cast<char*>(termtb(fixget<u32>(record, rec::si::terms_code), text)) : words;
}

bool Invoice::is_void() const
{
    if (flags() & rec::doc::f_void) return true;
    return !is_layaway() && fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void;
}

u16 Invoice::total_line() const
{
    if (at->owes_parts) return parts.empty() ? u16(0) : parts.front().payable;
    const i16 line = sbtos(fdget(record, at->total_line, 1));
    return line > 0 ? u16(line) : u16(0);
}

GL Invoice::account() const
{
    GL account{};
    uchar text[101];
    if (const u16 line = total_line()) trnaccount(entry, line, &account, text, 100, nullptr, 0);
    return account;
}

i64 Invoice::entry_amount(int field) const
{
    const bool has_one_entry = !at->owes_parts || rllin(record, POSTED_ENTRIES) == 1;
    const i16 line = field && has_one_entry ? sbtos(fdget(record, field, 1)) : i16(0);
    return line > 0 ? s8btd(fdget(entry, rec::tj::amount, u16(line))) : 0;
}

// A trucker of the brokerage has agreed on a discount himself.
i64 Invoice::freight() const
{
    i64 freight = entry_amount(at->freight);
    for (const OwedPart& part : parts)
        if (part.is_hauling && !at->on_vendors_terms) freight += part.owed;
    return freight;
}

i64 Invoice::total() const
{
    i64 owed = 0;
    for (const OwedPart& part : parts) owed += part.owed;
    if (at->owes_parts) return owed;
    const i64 total = posted_total({record, entry});
    return purchase ? -total : total;
}

i64 Invoice::cash() const
{
    const i64 cash = entry_amount(at->cash_line);
    return purchase ? -cash : cash;
}

// False: it is another kind of document.
static bool recognise(u16 dbcur, Invoice& invoice)
{
    const u16 file = invoice.record->MMD_RCD->RCD_fl;
    invoice.purchase = file == gbl->pifile[dbcur];
    invoice.at = &document_slots(dbcur, file);
    if (!invoice.purchase) return file == gbl->sifile[dbcur];
    if (invoice.at->owes_parts) invoice.parts = parts_of(dbcur, invoice.record);
    return true;
}

// Of the name, else of the first one who is still to be paid.
static void keep_part(std::vector<OwedPart>& parts, DMA name)
{
    const auto is_his = [&](const OwedPart& part) { return part.name == name; };
    const auto is_open = [](const OwedPart& part) { return part.paid != part.owed; };
    if (parts.empty()) return;
    if (std::none_of(parts.begin(), parts.end(), is_his)) {
        const auto open = std::find_if(parts.begin(), parts.end(), is_open);
        name = (open == parts.end() ? parts.begin() : open)->name;
    }
    std::erase_if(parts, [&](const OwedPart& part) { return part.name != name; });
}

DMA recognise_for(u16 dbcur, DMA name, Invoice& invoice)
{
    if (!recognise(dbcur, invoice)) return 0;
    keep_part(invoice.parts, name);
    return invoice.parts.empty() ? rlget(invoice.record, POSTED_ENTRIES, 1) : invoice.parts.front().entry;
}

Invoice read_invoice(u16 dbcur, DMA address)
{
    Invoice invoice;
    invoice.record.reset(rcred(dbcur, address));
    if (invoice.record && recognise(dbcur, invoice)) invoice.entry = entry_of(dbcur, invoice.record);
    return invoice;
}

Invoice read_posted(u16 dbcur, MMD* entry)
{
    const DMA own = entry->MMD_RCD->RCD_mlDMA;
    Invoice invoice;
    invoice.record.reset(rcred(dbcur, rlget(entry, rec::tj::document, 1)));
    if (!invoice.record || !recognise(dbcur, invoice)) return {};
    std::erase_if(invoice.parts, [own](const OwedPart& part) { return part.entry != own; });
    invoice.entry.reset(rcred(dbcur, own));
    return invoice;
}

std::vector<DMA> entries_for(u16 dbcur, MMD* document, DMA name)
{
    std::vector<DMA> entries;
    if (document->MMD_RCD->RCD_fl == gbl->pifile[dbcur] && owes_in_parts(dbcur))
        for (const OwedPart& part : parts_of(dbcur, document))
            if (part.name == name) entries.push_back(part.entry);
    if (entries.empty()) entries.push_back(rlget(document, POSTED_ENTRIES, 1));
    return entries;
}

Invoice read_invoice(const Posted& m, DMA address)
{
    Invoice invoice;
    invoice.record.reset(rcred(m.dbcur, address));
    const DMA entry = invoice.record ? recognise_for(m.dbcur, rlget(nullptr, m.pmt.p_NM, 0), invoice) : 0;
    if (entry) invoice.entry.reset(rcredf(m.dbcur, entry, gbl->tjfile[m.dbcur]));
    return invoice;
}

std::string number_of(const Invoice& invoice)
{
    const std::string vendors = invoice.vendor_number();
    return vendors.empty() ? invoice.number() : vendors;
}

i64 left_by_memos(const Kept& m, const Invoice& invoice, const std::function<i64(const Invoice&)>& amount)
{
    i64 left = amount(invoice);
    for (u16 line = 1; line <= rllin(invoice.record, invoice.memos()); ++line) {
        const Invoice memo = read_invoice(m.dbcur, rlget(invoice.record, invoice.memos(), line));
        if (memo && memo.address() != m.block.address) left += amount(memo);
    }
    return left;
}

i64 paid_with(const Invoice& i, DMA certificate)
{
    i64 paid = 0;
    const int sign = i.flags() & rec::doc::f_credit_memo ? -1 : 1;
    for (u16 line = 1; !i.purchase && !i.is_void() && line <= rllin(i.record, rec::item_si::lot); ++line) {
        const DMA own = rlget(i.record, rec::item_si::lot, line);
        const i64 amount = own ? sign * posted_amount({i.record, i.entry}, rec::item_si::income_line, line) : 0;
        if (amount <= 0 || (certificate && own != certificate)) continue;
        const u16 dbcur = get_thread_dbcur();
        const Record item(rcredf(dbcur, rlget(i.record, rec::item_si::item, line), gbl->invfile[dbcur]));
        if (is_certificate(item)) paid += amount;
    }
    return sign * paid;
}

i64 standing_total(const Invoice& i) { return i.is_void() ? 0 : i.total(); }
static i64 standing_worth(const Invoice& i) { return standing_total(i) + paid_with(i, 0); }

// Goods that come back piece by piece are rounded each time: nobody is asked about such a cent.
static i64 may_be_credited(const Kept& m, const Invoice& invoice, i64 (*amount)(const Invoice&))
{
    return std::max<i64>(left_by_memos(m, invoice, amount), 0) + rllin(invoice.record, invoice.memos());
}

bool refuses_overpaid(Kept& m, u16 total, u16 paid, i64 paid_before)
{
    const i64 more = std::abs(paid_before + cents_at(paid, 0)) - std::abs(cents_at(total, 0));
    if (more <= 0 || !m.block.typed_on[paid]) return false;
    const std::string much = trimmed(listed_amount(more, "###,###,###^##"));
    if (user_agrees(("?That is " + much + " more than it comes to, and stays on the account - file anyway").c_str()))
        return false;
    go_to(m.pws, paid);
    return true;
}

static bool refuses_credits(const Invoice& invoice)
{
    return !user_agrees(("?More is credited than invoice " + number_of(invoice) + " comes to - file anyway").c_str());
}

const char* why_not_credited(const Invoice& invoice)
{
    return invoice.is_void()      ? "Invoice is void"
           : invoice.is_layaway() ? "This layaway has its goods still here. Change or void it instead."
                                  : nullptr;
}

bool refuses_too_much_credit(const Kept& m, const Invoice& invoice, i64 credited, i64 to_certificates)
{
    if (const char* const why = m.block.record ? nullptr : why_not_credited(invoice)) {  // any more
        message(MSGF_TIMED, why);
        return true;
    }
    const bool is_too_much =
        credited > may_be_credited(m, invoice, standing_total) ||
        (to_certificates && credited + to_certificates > may_be_credited(m, invoice, standing_worth));
    return is_too_much && refuses_credits(invoice);
}

bool refuses_less_than_credited(const Kept& m, i64 total, i64 by_certificates)
{
    const Invoice invoice = m.block.record ? read_invoice(m.dbcur, m.block.address) : Invoice();
    if (!invoice || !rllin(invoice.record, invoice.memos())) return false;
    const auto is_too_little = [&](i64 (*amount)(const Invoice&), i64 now) {
        const i64 less = amount(invoice) - now;
        return less > 0 && less > may_be_credited(m, invoice, amount);
    };
    return (is_too_little(standing_total, total) || is_too_little(standing_worth, total + by_certificates)) &&
           refuses_credits(invoice);
}

bool has_memos(const Kept& m)
{
    const Invoice invoice = read_invoice(m.dbcur, m.block.address);
    for (u16 line = 1; invoice && line <= rllin(invoice.record, invoice.memos()); ++line) {
        const Invoice memo = read_invoice(m.dbcur, rlget(invoice.record, invoice.memos(), line));
        if (memo && memo.is_memo() && !memo.is_void()) return true;
    }
    return false;
}

// Without it, what was credited for it is given for nothing.
bool refuses_to_leave_memos(const Kept& m)
{
    return has_memos(m) && !user_agrees("Document was credited. You should void its memos first. Continue");
}

i64 owed_now(const Kept& m)
{
    const DMA address = rlget(nullptr, m.pmt.p_NM, 0);
    const Record name(address ? rcred(m.dbcur, address) : nullptr);
    const Record customer = linked(m.dbcur, name, rec::name::customer);
    return customer ? fixget<i64>(customer, rec::ar::balance) : 0;
}

DMA bill_numbered(u16 dbcur, ctext number, DMA name, bool may_be_memo)
{
    DMA first = 0;
    for (MMD* const index : {gbl->piix1[dbcur], gbl->piix4[dbcur]})
        for (Walk bills(dbcur, index, number); const DMA address : bills) {
            if (!first) first = address;
            const Invoice bill = read_invoice(dbcur, address);
            if (bill && bill.name() == name && (may_be_memo || !bill.is_memo())) return address;
        }
    return first;
}

u16 line_agreed(MMD* agreed, u16 items, int prices, u16 column, u16 line)
{
    const DMA item = rlget(nullptr, column, line);
    if (!agreed || !item) return 0;
    u16 above = 0;
    for (u16 other = 1; other < line; ++other) above += rlget(nullptr, column, other) == item;
    return line_behind(rllin(agreed, items), above, [&](u16 at) {
        return rlget(agreed, items, at) == item && !is_blank(fdget(agreed, prices, at));
    });
}

}  // namespace trade
