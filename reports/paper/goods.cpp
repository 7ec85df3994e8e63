// Orders, quotes and invoices with the goods on them: what stands on their lines, and what all of it comes to.
#include "../../document/links.h"
#include "../../trade/box_words.h"
#include "../../trade/priced_lines.h"
#include "paper.h"
#include "get.h"
#include "print.h"
#include "../../document/history.h"
#include "rec/ar.h"
#include "rec/aux.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/item_si.h"
#include "rec/seed_po.h"
#include "rec/so.h"

using namespace trade;

namespace
{

// Reads an order, quote or invoice into one sheet per thread, from which forms then fetch texts
// and cents by number. goods_of and goods_to_pack fill it through read_goods, drop the lines that
// their reader should not see, and return how many are left; the functions that read the sheet
// show whatever was loaded last. Orders get their tax from the customer's terms, while invoices
// take amounts, tax and payments from what was posted. The functions behind them answer single
// questions about totals, postings, list prices, stock and the user's rights, and leave the sheet
// as it was.
struct Line {
    std::string item, quantity, left, price, place, account, unit, marks;
    std::vector<std::string> words;
    i64 amount = 0;
    bool is_kit = false, is_taxed = false;
};
// The word is not owned: it points to literals, which outlive the sheet.
struct Tender {  // at the counter
    const char* word;
    i64 cents;
};
struct Sheet {
    std::vector<Tender> tenders;
    std::vector<Line> lines;
    std::vector<std::string> ship_to;
    std::string their_order, terms, ship_via, salesman, tax_words, paid_words, open_words;
    // All in cents. For orders paid stays 0, so that what is open equals the total.
    i64 sum = 0, tax = 0, total = 0, paid = 0;
};
thread_local Sheet sheet;  // of the document that is printed now

// Whole cents have two decimals, others as many as they need.
std::string price_text(i64 price)
{
    // A price of zero is printed as nothing, so remarks and parts without a price leave their
    // column empty.
    if (!price) return "";
    const bool is_whole = price % cent == 0;
    // Prices count hundredths of a cent: 12500 is whole cents, becomes 125 and prints as 1.25,
    // while 12550 keeps four decimals as 1.2550.
    std::string text(ctext(using_(40, is_whole ? "###,###,###^##" : "###,###,###^####", nullptr,
                                  std::to_string(is_whole ? price / cent : price).c_str(), nullptr))
                         .line());
    // Only prices with a fraction of a cent come here, so a digit other than 0 stands in the last
    // two decimals and stops the cut: 1.2550 becomes 1.255, and never 1.
    if (!is_whole) text.erase(text.find_last_not_of('0') + 1);
    text.erase(0, text.find_first_not_of(' '));
    return text;
}

std::string number_text(const uchar* quantity)
{
    // Blank and 0 are kept apart: blank marks a remark, 0 is a quantity of goods.
    return is_blank(quantity) ? "" : quantity_text(quantity_in(quantity));
}

int counted_in(const Printed& p, const DocumentSlots& at)  // field
{
    // A slot of 0 means that this kind of document has no such field; then the ordered quantity
    // counts. read_goods may have put the open quantity into the slot, and this follows it.
    return at.quantity ? at.quantity : ordered_of(at, p.record);
}

// Who buys hay checks his bills by the scale tickets.
std::string load_of(MMD* sale, const DocumentSlots& at, u16 line)
{
    if (!at.ticket) return "";
    const std::string ticket = text_in(sale, at.ticket, line);
    const Record stack = at.stack ? linked(get_thread_dbcur(), sale, at.stack, line) : Record();
    std::string load = ticket.empty() ? "" : "Ticket " + ticket;
    // Either part may be missing: "Ticket 512, stack 7", "Ticket 512" or "Stack 7".
    if (stack) load += (load.empty() ? "Stack " : ", stack ") + text_in(stack, known_by);
    return load;
}

// For which the price is: ten of 5LB, or one of them.
std::string bag_of(MMD* document, const DocumentSlots& at, u16 line)
{
    const std::string unit = at.package ? text_in(document, at.unit, line) : "";
    if (unit != "U" && unit != "E") return "";
    std::string bag = text_in(document, at.package, line);
    bag.resize(std::min(bag.find(':'), bag.size()));  // without its place
    // For unit U the package itself is the answer; for E it has to be split below to get at one
    // bag of it.
    if (unit != "E" || bag.empty()) return bag;
    uchar each[100];
    to_packages(0, bag.c_str(), each);
    // What stands behind the slash is the single bag. Without a slash find gives npos, npos + 1 is
    // 0, and the whole text is kept.
    return std::string(ctext(each).line()).substr(ctext(each).line().find('/') + 1);
}

// Who ships a thousand pounds as they are has shipped less than was ordered by what is alive.
std::string counted_as(const Printed& p, u16 line)
{
    namespace po = rec::seed_po;
    const std::string mark =
        DatabaseIsSeedCompany() && is_of(p, &GBL::pofile) ? text_in(p.record, po::pls_mark, line) : "";
    // A mark with a point in front is answered before the factor is looked at, so no percentage is
    // printed for it.
    if (mark.empty() || mark.starts_with('.')) return mark.empty() ? "" : "Pure live seed";
    const i64 live = s8btd(fdget(p.record, po::pls_factor, line));  // of that lot: it is ordered as it is
    // The factor is a share of one: 0.85 is printed as 85 %. Without a factor there is nothing to
    // say.
    return live ? "Priced by pure live seed, " + quantity_text(live * 100) + " %" : "";
}

// A grower signs how his price is found, also where no number says it yet.
std::string price_agreed(const Printed& p, u16 line)
{
    if (!DatabaseIsSeedCompany() || std::string_view(p.word) != "Grower contract") return "";
    const std::string words = text_in(p.record, rec::seed_po::cost_text, line);
    // A text of digits, points, commas, dollar signs and blanks only repeats the price column,
    // provided that a price is on file. So "4.50" is left out beside a unit cost and printed
    // without one, and "market less 5" is printed in both cases.
    const bool is_number = words.find_first_not_of("0123456789.,$ ") == words.npos,
               has_price = s8btd(fdget(p.record, rec::seed_po::unit_cost, line));
    return words.empty() || (is_number && has_price) ? "" : "Price: " + words;
}

// In which bags a vendor or grower of seed sends it and when, unless the head says so for all.
std::string how_it_comes(const Printed& p, const DocumentSlots& at, u16 line)
{
    namespace po = rec::seed_po;
    if (!DatabaseIsSeedCompany() || !is_of(p, &GBL::pofile)) return "";
    // read_line prints the bag on a line of its own, so the package is named here only where
    // bag_of finds none.
    std::string words = bag_of(p.record, at, line).empty() ? text_in(p.record, po::package, line) : "";
    words.resize(std::min(words.find(':'), words.size()));
    const auto add = [&words](const std::string& text) { words += (words.empty() || text.empty() ? "" : ", ") + text; };
    const std::string ships = text_in(p.record, po::line_ship_date, line);  // a day, a range or a month
    std::string digits = ships;
    std::erase(digits, '/');
    // Only digits are left of a day once its slashes are gone. Whatever else was typed, such as a
    // range or the name of a month, gives 0 and is printed as it stands.
    const u16 day = digits.find_first_not_of("0123456789") == digits.npos ? dttos(digits.c_str()) : u16(0);
    // A day that equals the ship date of the head is not repeated; text that is no day can't be
    // compared and is printed.
    if (!ships.empty() && (!day || day != dttos(fdget(p.record, po::ship_date, 1))))
        add((std::string_view(p.word) == "Grower contract" ? "Delivery " : "Ships ") + (day ? short_date(day) : ships));
    add(text_in(p.record, po::order_text, line));
    return words;
}

// Reads all of a line but its price and amount, which put_prices adds later because a kit's price
// can depend on the lines around it.
Line read_line(const Printed& p, const DocumentSlots& at, u16 line)
{
    const u16 dbcur = get_thread_dbcur();
    Line read;
    if (const Record item = linked(dbcur, p.record, at.item, line); item) read.item = text_in(item, rec::inv::number);
    read.quantity = number_text(fdget(p.record, counted_in(p, at), line));
    if (!read.quantity.empty())  // remarks have none, and nothing is left of them
        read.left = number_text(fdget(p.record, at.open ? at.open : at.ordered, line));
    const u16 column = DatabaseIsSeedCompany() || is_of(p, &GBL::pifile) ? 20 : 30;  // lots or accounts stand beside it
    // Breaks at a number of letters and also at a measured width. Ten columns are an inch, so 20
    // letters get at most 1.9 inches and 30 letters 2.9, which keeps wide letters out of the next
    // column.
    read.words = broken(without_box_codes(text_in(p.record, at.description, line)), column, u16(column - 1));
    if (const std::string load = load_of(p.record, at, line); !load.empty()) read.words.push_back(load);
    if (const Record place = at.location ? linked(dbcur, p.record, at.location, line) : Record())
        read.place = text_in(place, rec::aux::number);
    if (at.marks) read.marks = text_in(p.record, at.marks, line);
    if (at.unit) read.unit = text_in(p.record, at.unit, line);
    if (const std::string bag = bag_of(p.record, at, line); !bag.empty()) read.words.push_back(bag);
    if (const std::string live = counted_as(p, line); !live.empty()) read.words.push_back(live);
    if (const std::string price = price_agreed(p, line); !price.empty()) read.words.push_back(price);
    if (const std::string how = how_it_comes(p, at, line); !how.empty()) read.words.push_back(how);
    read.is_taxed = at.taxable && is_taxed(fdget(p.record, at.taxable, line));
    // The document's line holds the number of its line in the posted entry. 0 means that there is
    // no entry or that this line was not posted, and the account stays empty.
    const u16 posted = at.line && p.entry ? u16(sbtol(fdget(p.record, at.line, line))) : u16(0);
    if (const Record account = posted ? linked(dbcur, p.entry, rec::tj::account, posted) : Record())
        read.account = text_in(account, rec::gl::number);
    return read;
}

// Parts of a kit that is priced by them have their prices in its own.
SalesTotals put_prices(const Printed& p, const DocumentSlots& at)
{
    std::vector<LineValues> values;
    for (u16 line = 1; line <= sheet.lines.size(); ++line) {
        // Slots that this kind of document lacks are 0 and count as a price of 0.
        const auto price_in = [&](int field) { return UnitPrice(field ? s8btd(fdget(p.record, field, line)) : 0); };
        const UnitPrice price = price_in(at.price);
        const uchar* quantity = fdget(p.record, counted_in(p, at), line);
        // A blank quantity is replaced by none only if the line has no price either; beside a
        // price, quantity_in decides what a blank one means.
        values.push_back({price || !is_blank(quantity) ? quantity_in(quantity) : Quantity(), price, 0,
                          price_in(at.part_price), at.code ? *fdget(p.record, at.code, line) : uchar(0),
                          sheet.lines[line - 1u].is_taxed});
    }
    // add_up may write prices back through its second function, so the prices are put on the sheet
    // only after it has run. It counts lines from 1, the vector from 0.
    const SalesTotals totals = add_up(
        u16(values.size()), [&](u16 line) { return values[line - 1u]; },
        [&](u16 line, UnitPrice price) { values[line - 1u].price = price; });
    bool in_kit = false;
    for (size_t i = 0; i < values.size(); ++i) {
        sheet.lines[i].is_kit = values[i].code == KIT;
        const bool is_part = in_kit && values[i].code == PART_PRICED;
        // A kit opens a run that lasts as long as priced parts follow. With kit, part, part, plain
        // line, part, the first two parts are skipped, and the last one shows its own price
        // because the plain line has ended the run.
        in_kit = is_part || values[i].code == KIT;
        // A skipped part keeps an empty price and an amount of 0. goods_of relies on that 0 when
        // it folds lines away.
        if (is_part) continue;
        sheet.lines[i].price = price_text(values[i].price);
        sheet.lines[i].amount = price_of_all(values[i].price, values[i].quantity);
    }
    // The total starts without tax; put_order_tax adds it, and put_posted replaces the total by
    // the posted one.
    sheet.sum = sheet.total = totals.sum;
    return totals;
}

// Who is exempt reads no rate.
std::string words_of_tax(i64 tax, i64 rate) { return tax && rate ? "Tax " + quantity_text(rate) + " %" : "Tax"; }

void put_order_tax(const Printed& p, const SalesTotals& totals)
{
    const u16 dbcur = get_thread_dbcur();
    const DMA name = rlget(p.record, rec::so::customer, 1);
    const Record record(rcredf(dbcur, name, gbl->namefile[dbcur]));
    const Record customer = record ? linked(dbcur, record, rec::name::customer) : Record();
    SalesTerms terms{};
    terms.read(dbcur, name, customer);
    // An order has no posted tax to read, so it is worked out from the taxable lines at the rate
    // of the terms just read.
    sheet.tax = totals.tax(terms.tax_rate);
    sheet.total = sheet.sum + sheet.tax;
    sheet.tax_words = words_of_tax(sheet.tax, terms.tax_rate);
}

// What was paid of the invoice: at once, and by receipts or other screens.
void put_tenders(const Printed& p)
{
    static constexpr const char* words[] = {"Cash", "Check", "Card", "Debit card", "Gift certificate"};
    i64 handed_over = 0;
    for (u16 line = 1; line <= fdlin(p.record, rec::item_si::tender_amount); ++line) {
        const i64 cents = s8btd(fdget(p.record, rec::item_si::tender_amount, line));
        const auto kind = size_t(std::max(sbtol(fdget(p.record, rec::item_si::tender_kind, line)), 0));
        // A kind below 0 was raised to 0 and reads "Cash"; one beyond the list takes its last
        // word. Lines without an amount are no tenders.
        if (cents) sheet.tenders.push_back({words[std::min(kind, std::size(words) - 1)], cents});
        handed_over += cents;
    }
    const Invoice invoice = read_invoice(get_thread_dbcur(), p.record->MMD_RCD->RCD_mlDMA);
    if (!invoice || invoice.flags() & rec::doc::f_credit_memo || sheet.total <= 0) return;
    // Takes off what the tenders above already show, but no more than was posted as cash: with
    // 5000 paid, 3000 on the cash line and 3500 handed over, 2000 was paid by other means. Needs
    // sheet.paid from put_posted.
    const i64 already = sheet.paid - std::min(invoice.entry_amount(rec::item_si::cash_line), handed_over);
    if (already > 0) sheet.tenders.push_back({"Paid already", already});
}

// What was posted. A credit has its amounts against the entry's signs, and is used up instead of paid.
void put_posted(const Printed& p, const DocumentSlots& at)
{
    const Invoice invoice = read_invoice(get_thread_dbcur(), p.record->MMD_RCD->RCD_mlDMA);
    // Without an invoice the sheet keeps the sum of its lines as total, and no words for payments.
    if (!invoice) return;
    const bool is_credit = invoice.flags() & rec::doc::f_credit_memo;
    const i64 sign = is_credit ? -1 : 1;
    const bool is_returned = is_credit && !invoice.purchase;  // what came back stands below 0 on file
    for (u16 line = 1; is_returned && line <= sheet.lines.size(); ++line) {
        const uchar* moved = fdget(p.record, at.quantity, line);
        // A return of 3 is on file as -3 and is printed as 3. Blank remarks are passed over, so
        // that they don't turn into a quantity.
        if (!is_blank(moved)) sheet.lines[line - 1u].quantity = quantity_text(-quantity_in(moved));
    }
    for (u16 line = 1; line <= sheet.lines.size(); ++line) {  // a discount stands in the amount alone
        const u16 posted = u16(sbtol(fdget(p.record, at.line, line)));
        if (!posted || !p.entry) continue;
        const i64 cents = s8btd(fdget(p.entry, rec::tj::amount, posted));
        Line& read = sheet.lines[line - 1u];
        // Sales are posted below 0, purchases above. A sale of 10000 that was posted as -9000
        // gives 9000, so 1000 is off.
        const i64 off = read.amount - (invoice.purchase ? sign * cents : -sign * cents);
        read.amount -= off;
        // off is in cents and price_text wants hundredths of them: 1000 becomes 100000 and prints
        // as "Discount 10.00". Parts of a kit without a price get no such words, as their amount
        // on the sheet began at 0.
        if (!invoice.purchase && off > 0 && read.amount >= 0 && !read.price.empty())
            read.words.push_back("Discount " + price_text(off * 100));
    }
    // The sign turns a credit's amounts around, so that total, paid and what is left of it read as
    // positive numbers.
    sheet.total = sign * invoice.total();
    sheet.paid = sign * invoice.paid();
    sheet.paid_words = is_credit ? "Used" : "Paid";
    sheet.open_words = is_credit                  ? "Left"
                       : invoice.purchase         ? "To pay"
                       : sheet.total < sheet.paid ? "In your favor"
                                                  : "Please pay";
    if (invoice.purchase) {
        const i64 freight = invoice.entry_amount(at.freight), tax = invoice.entry_amount(at.tax);
        sheet.tax = sign * (freight + tax);
        // Forms have one place for both, so the words tell which of them the amount holds; with
        // neither, they say "Freight" beside 0.
        sheet.tax_words = !tax ? "Freight" : !freight ? "Tax" : "Freight and tax";
        return;
    }
    // A tax that was typed over does not follow from the usual rate.
    SalesTotals posted;
    // Must follow the loop over the lines: it needs the amounts as posted, after discounts.
    for (const Line& line : sheet.lines) posted.taxable += line.is_taxed ? line.amount : 0;
    SalesTerms usual{};
    usual.read_tax(get_thread_dbcur(), invoice.name(), 0, 0);
    const i64 rate = tax_rate_of(p.record, usual.tax_rate);
    sheet.tax = -sign * invoice.entry_amount(at.tax);
    // The rate is named only if it leads to the posted tax. At 6 % on 10000 a posted 600 reads
    // "Tax 6 %", but a typed 500 only "Tax".
    sheet.tax_words = words_of_tax(sheet.tax, posted.tax(rate) == sheet.tax ? rate : 0);
}

// Nothing lists the invoices of an order; it is one of its customer's newest.
DMA newest_invoice(DMA order)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredf(dbcur, order, gbl->sofile[dbcur]));
    if (!record) return 0;
    const std::vector<DMA> entries = journal_of(dbcur, rlget(record, rec::so::customer, 1), 1000);
    // Walks from the end of the journal, so the first invoice that names this order and is not
    // void wins; a voided one gives way to the one before it.
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const Record posted(rcredf(dbcur, *entry, rec::tj::file));
        const DMA document = posted ? rlget(posted, rec::tj::document, 1) : 0;
        const Record invoice(rcredf(dbcur, document, gbl->sifile[dbcur]));
        if (invoice && rlget(invoice, rec::item_si::order, 1) == order && !is_void(document)) return document;
    }
    return 0;
}

std::string name_in(const Printed& p, u16 relation)
{
    const Record name = relation ? linked(get_thread_dbcur(), p.record, relation) : Record();
    return name ? text_in(name, rec::name::full_name) : "";
}

bool is_marked(const Line& line, const char* any_of) { return line.marks.find_first_of(any_of) != std::string::npos; }

// Fills the sheet in a fixed order: lines first, since pricing needs their tax marks and their
// number, then prices, then tax or posted amounts, which start from the priced sums. The sheet is
// cleared at the start, so nothing of the document before it remains.
void read_goods(DMA document, bool only_open = false)
{
    sheet = {};
    const Printed p = read_document(document);
    DocumentSlots at = slots_of(p);
    // For an address that is no such document the sheet stays empty, and callers count 0 lines.
    if (!at.number) return;
    // Swapping the slot is enough to have everything below count and price what is still open. It
    // has to happen before the lines are counted and read.
    if (only_open) at.quantity = open_of(at, p.record);
    // A line may consist of a description alone or of an item alone, so the longest of these
    // fields decides how many there are.
    const u16 lines = std::max({fdlin(p.record, counted_in(p, at)), fdlin(p.record, at.price),
                                fdlin(p.record, at.description), rllin(p.record, at.item)});
    for (u16 line = 1; line <= lines; ++line) sheet.lines.push_back(read_line(p, at, line));
    sheet.ship_to = ship_lines(p);
    sheet.their_order = text_in(p.record, at.their_number);
    if (sheet.their_order.starts_with(',')) sheet.their_order.erase(0, 1);  // as seed houses keep it
    sheet.terms = text_in(p.record, at.terms);
    // Cuts the terms at the mark: "Net 30,CRMEMO" becomes "Net 30". Without a mark the length
    // stays the same.
    for (const char* memo : {",CRMEMO", ",DRMEMO"})  // the sheet's title says so
        sheet.terms.resize(std::min(sheet.terms.find(memo), sheet.terms.size()));
    sheet.ship_via = text_in(p.record, at.ship_via);
    sheet.salesman = name_in(p, at.salesman);
    const SalesTotals totals = put_prices(p, at);
    if (is_of(p, &GBL::sofile))
        put_order_tax(p, totals);
    else
        put_posted(p, at);
    // Comes last because it compares the tenders with the total and the payments that put_posted
    // has set.
    if (is_of(p, &GBL::sifile)) put_tenders(p);
}

// Forms count in 16 bits, so a longer list is reported as 32767 lines instead of a negative
// number.
i16 lines_read() { return i16(std::min<size_t>(sheet.lines.size(), INT16_MAX)); }

}  // namespace

// As the customer reads them: one line may stand for many, and parts of a kit may be folded away.
i16 goods_of(DMA document)
{
    read_goods(document);
    // Sums were made before this and still include the lines that go. A line marked "-" goes only
    // if it has no amount, so no money vanishes from the printed column with it.
    std::erase_if(sheet.lines,
                  [](const Line& line) { return is_marked(line, "HR") || (is_marked(line, "-") && !line.amount); });
    return lines_read();
}

// What is to be put into boxes for an order: what is still to come, or what its newest invoice ships. Kits are picked as
// their parts; whoever unpacks them has ordered bouquets, and no roses.
i16 goods_to_pack(DMA order, i16 is_invoiced, i16 by_place)
{
    const DMA document = is_invoiced ? newest_invoice(order) : order;
    sheet = {};
    // The sheet was emptied just before, so a finished document leaves no lines of an earlier one
    // to be read.
    if (is_over(read_document(document))) return 0;
    read_goods(document);
    std::erase_if(sheet.lines, [=](const Line& line) { return (by_place && line.is_kit) || is_marked(line, "SR"); });
    // Must come before the next step, which drops lines by their quantity: of 10 ordered with 4
    // left, 4 are packed, and a line with 0 left goes.
    if (!is_invoiced)
        for (Line& line : sheet.lines) line.quantity = line.left;
    std::erase_if(sheet.lines, [=](const Line& line) {  // remarks are read by whoever packs
        return (by_place || !line.item.empty()) && (line.quantity.empty() || line.quantity == "0");
    });
    // Places are compared as text, so A10 comes before A2. Lines of one place keep their order on
    // the document.
    if (by_place)
        std::stable_sort(sheet.lines.begin(), sheet.lines.end(),
                         [](const Line& a, const Line& b) { return a.place < b.place; });
    return lines_read();
}

const char* goods_text(i16 line, i16 what)
{
    if (line <= 0) {
        const std::string* const of_all[] = {&sheet.their_order, &sheet.terms,      &sheet.ship_via,  &sheet.salesman,
                                             &sheet.tax_words,   &sheet.paid_words, &sheet.open_words};
        return on_paper(what > 0 && size_t(what) <= std::size(of_all) ? *of_all[what - 1] : "");
    }
    const Line* read = at_line(sheet.lines, line);
    if (!read) return "";
    const std::string* const of_line[] = {&read->item,  &read->quantity, &read->left, &read->price,
                                          &read->place, &read->account,  &read->unit};
    return on_paper(what > 0 && size_t(what) <= std::size(of_line) ? *of_line[what - 1] : "");
}

const char* ship_line(i16 line) { return line_on_paper(sheet.ship_to, line); }

const char* goods_words(i16 line, i16 part)
{
    const Line* read = at_line(sheet.lines, line);
    return read ? line_on_paper(read->words, part) : "";
}

i64 goods_cents(i16 line, i16 what)
{
    if (const Line* read = at_line(sheet.lines, line)) return read->amount;
    // A line that doesn't exist is worth 0. Without this check a form that reads one line too many
    // would get the sums of the document.
    if (line > 0) return 0;
    // The fifth is what is open: 10600 in total less 4000 paid gives 6600.
    const i64 sums[] = {sheet.sum, sheet.tax, sheet.total, sheet.paid, sheet.total - sheet.paid};
    return what > 0 && size_t(what) <= std::size(sums) ? sums[what - 1] : 0;
}

static i64 order_cents(DMA order, bool only_open)
{
    if (is_void(order)) return 0;
    // Puts the current sheet aside, since a form may ask for another document's total while it
    // prints its own lines. It is put back below.
    const Sheet shown = std::exchange(sheet, {});
    read_goods(order, only_open);
    const i64 total = sheet.total;
    sheet = shown;
    return total;
}

// Prices only what is still open on the order, and its tax with it; an order that is over has
// nothing open.
i64 open_cents(DMA order) { return is_over(read_document(order)) ? 0 : order_cents(order, true); }

i64 document_cents(DMA address)
{
    // Invoices give their posted total with the sign it has on file, whereas the sheet turns it
    // around for credits. Whatever is no invoice is added up line by line.
    if (const Invoice invoice = read_invoice(get_thread_dbcur(), address))
        return invoice.is_void() ? 0 : invoice.total();
    return order_cents(address, false);
}

// Where farmers and truckers have entries of their own, each line is posted in its farmer's.
static DMA entry_of_line(u16 dbcur, MMD* document, i16 line)
{
    if (owes_in_parts(dbcur) && document->MMD_RCD->RCD_fl == gbl->pifile[dbcur])
        for (const OwedPart& part : parts_of(dbcur, document))
            if (part.line == line && !part.is_hauling) return part.entry;
    return rlget(document, POSTED_ENTRIES, 1);
}

const char* given_first(ctext text, ctext otherwise)
{
    return on_paper(std::string((is_blank(text) ? otherwise : text).line()));
}

const char* without_goods(ctext quantity, ctext text)
{
    // Only remarks have a blank quantity, so text beside goods, even 0 of them, is left out.
    return on_paper(is_blank(quantity) ? std::string(text.line()) : "");
}

const char* posted_party(ctext posted, i16 line, DMA address, i16 what)
{
    const u16 dbcur = get_thread_dbcur();
    const Record document(rcred(dbcur, address));
    return document && sbtol(posted) ? owed_party(entry_of_line(dbcur, document, line), 1, what) : "";
}

i64 posted_cents(ctext posted, i16 line, DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record document(rcred(dbcur, address));
    // The number of the line within its entry, not on the document; 0 means that it was not
    // posted.
    const u16 place = u16(sbtol(posted));
    if (!document || !place || is_void(address)) return 0;
    const Record own(rcredf(dbcur, entry_of_line(dbcur, document, line), gbl->tjfile[dbcur]));
    return own ? s8btd(fdget(own, rec::tj::amount, place)) : 0;
}

i64 line_total(ctext quantity, i64 price) { return price_of_all(UnitPrice(price), quantity_in(quantity)); }

const char* tender_text(i16 line)
{
    const Tender* tender = at_line(sheet.tenders, line);
    return tender ? tender->word : "";
}

i64 tender_cents(i16 line)
{
    if (const Tender* tender = at_line(sheet.tenders, line)) return tender->cents;
    i64 sum = 0;
    for (const Tender& each : sheet.tenders) sum += line ? 0 : each.cents;
    return sum;
}

const char* till_printer()
{
    const printers_static* own = krt_pws()->ptrs;
    return own ? on_paper(own->pos_printer) : "";
}

i16 is_single_label() { return has_single_labels(krt_pws()->ptrs); }

// What has no price of its own costs what its flowers do, and many of them may be cheaper.
static UnitPrice listed_price(u16 dbcur, MMD* item, const std::string& level, Quantity quantity, u16 depth = 0)
{
    // The limit also ends a kit that contains itself: below sixteen levels a part costs 0.
    constexpr u16 no_day = 0, deepest_kit = 16;  // a list outlives a sale
    if (!item || depth > deepest_kit) return 0;
    UnitPrice price = trade::price_for({.dbcur = dbcur,
                                        .item = item,
                                        .customer = nullptr,
                                        .level = level,
                                        .quantity = quantity,
                                        .after_discount = trade::undiscounted,
                                        .day = no_day})
                          .price;
    if (price || !(fixget<u16>(item, rec::inv::flags) & rec::inv::f_kit)) return price;
    for (u16 n = 1; n <= rllin(item, rec::inv::part); ++n) {
        const i64 each = s8btd(fdget(item, rec::inv::part_quantity, n));
        // Parts are priced by how many the whole sale takes: 10 bouquets of 12 roses ask for the
        // price of 120 roses.
        const Quantity parts(share(each, quantity, one_piece));
        const Record part(rcredf(dbcur, rlget(item, rec::inv::part, n), KRT_get_global()->invfile[dbcur]));
        const UnitPrice of_part = listed_price(dbcur, part, level, parts, u16(depth + 1));
        // The sum is for one kit, so it takes the parts of one: 12 roses at 0.50 and a vase at
        // 2.00 make 8.00, however many kits are sold.
        price = UnitPrice(price + share(of_part, each, one_piece));
    }
    return price;
}

i64 list_price(DMA address, ctext level, i16 quantity)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, address, KRT_get_global()->invfile[dbcur]));
    if (item && fixget<u16>(item, rec::inv::flags) & rec::inv::f_dormant) return 0;  // nobody is offered it
    // Forms ask in whole pieces, prices go by fractions of them, hence the factor. An unknown item
    // gets 0 from listed_price.
    return listed_price(dbcur, item, std::string(level.line()), Quantity(quantity * one_piece));
}

i64 stock_cents(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, address, KRT_get_global()->invfile[dbcur]));
    return item ? worth_in_books(item) : 0;
}

i64 stock_on_hand(DMA address)
{
    const u16 dbcur = get_thread_dbcur();
    const Record item(rcredf(dbcur, address, KRT_get_global()->invfile[dbcur]));
    i64 quantity = 0;
    // The stock stands in several lines that are added up; an unknown item has none and gives 0.
    for (u16 line = item ? fdlin(item, rec::inv::stock_quantity) : u16(0); line; --line)
        quantity += s8btd(fdget(item, rec::inv::stock_quantity, line));
    return quantity;
}

// Whether anything of what was sold, and of those who buy, is not for this user's eyes.
i16 limits_sales()
{
    const Record company(rcone(get_thread_dbcur(), rec::one::company));
    return company && std::ranges::any_of(
                          std::array{rights::customers, rights::sales_invoices, rights::sales_orders, rights::quotes},
                          [&](const Right& right) { return sees_own_sales_only(company, right); });
}

i16 may_see(DMA document)
{
    const u16 dbcur = get_thread_dbcur();
    if (const Record name(rcredf(dbcur, document, KRT_get_global()->namefile[dbcur])); name) {
        // A name is judged by its customer, through a second call with his address; a name that is
        // no customer's is open to the user.
        const DMA customer = rlget(name, rec::name::customer, 1);
        return !customer || may_see(customer);
    }
    if (const Record customer(rcredf(dbcur, document, rec::ar::file)); customer) {
        const Record company(rcone(dbcur, rec::one::company));
        return !sees_own_sales_only(company, rights::customers) ||
               !is_sold_by_others(dbcur, customer, rec::ar::salesman);
    }
    const Printed p = read_document(document);
    const bool is_invoice = is_of(p, &GBL::sifile);
    // Only sales documents are limited by salesman; any other address is answered with yes.
    if (!is_invoice && !is_of(p, &GBL::sofile)) return true;
    // Quotes and orders share a file, and only the flag tells them apart, but each has a right of
    // its own.
    const bool is_quote = !is_invoice && p.status & rec::so::f_quote;
    const Right& right = is_invoice ? rights::sales_invoices : is_quote ? rights::quotes : rights::sales_orders;
    const Record company(rcone(dbcur, rec::one::company));
    return !sees_own_sales_only(company, right) || !is_sold_by_others(dbcur, p.record, slots_of(p).salesman);
}
