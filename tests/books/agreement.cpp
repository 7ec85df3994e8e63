// Documents, their entries and the lists in which others name them.
#include "agreement.h"
#include "../../trade/orders.h"
#include "layouts.h"
#include "rec/broker_si.h"
#include "rec/inv.h"
#include "rec/job.h"
#include "rec/tt.h"

// Checks that the records of a company agree with one another: what documents, journal entries,
// postings, orders and lists say is worked out anew from one side and compared with the other. The
// checks return text, one line for a disagreement, and an empty string if there is none. Those of
// lists first gather who names whom in a Links map with take_links or by hand, then give it to
// list_fault, which strikes out what the records list. orders_fault needs a state that
// drawn_on_orders took earlier, and all_about turns a document into text that can be compared with
// a later one.
static_assert(rec::cd::line == rec::cr::line && rec::cd::document == rec::cr::document);
// Journal entries are read through relation 1 whatever the file of the document, so invoices and
// bills must keep theirs there.
static_assert(rec::item_si::journal == 1 && rec::item_pi::journal == 1 && rec::item_si::paid == rec::item_pi::paid);

// Any name but these three counts as general.
Edition edition()
{
    const std::string_view name = krt_edition(0).line();
    return name == "SEED"        ? Edition::seed
           : name == "HAY"       ? Edition::hay
           : name == "BROKERAGE" ? Edition::brokerage
                                 : Edition::general;
}

// Files whose documents must have journal entries. journal_fault walks these, so a file added here
// needs its entries in relation 1 and a status that status_of can find. Orders post nothing and
// stay out.
constexpr int posting[] = {rec::cd::file, rec::cr::file, rec::gj::file, rec::item_si::file, rec::item_pi::file};

// The brokerage keeps the status of its sales invoices in a place of its own; its bills have it
// where the other editions do.
static int status_of(int file)  // where it stands
{
    if (file == rec::item_si::file && edition() == Edition::brokerage) return rec::broker_si::status;
    return file == rec::item_si::file || file == rec::item_pi::file ? int(rec::item_si::status) : int(rec::cd::status);
}
// Lets status_of answer with one place for invoices and bills and with another for checks,
// receipts and entries.
static_assert(rec::item_si::status == rec::item_pi::status && rec::cd::status == rec::cr::status &&
              rec::cd::status == rec::gj::status);

// For the posting documents alone: status_of would read a record of another file at the place
// where checks have their status.
bool is_void(MMD* document) { return fixget<u16>(document, status_of(document->MMD_RCD->RCD_fl)) & rec::doc::f_void; }

// Kind and number for messages, but also the key by which doubles_fault tells documents apart. A
// quote and a sales order may thus have the same number without being doubles; changing the words
// for a kind changes what counts as twice.
std::string called(MMD* record)
{
    const int file = record->MMD_RCD->RCD_fl;
    const char* const kind = file == rec::cd::file                                               ? "check "
                             : file == rec::cr::file                                             ? "receipt "
                             : file == rec::gj::file                                             ? "entry "
                             : file == rec::item_si::file                                        ? "invoice "
                             : file == rec::item_pi::file                                        ? "bill "
                             : file == rec::item_po::file                                        ? "order "
                             : file != rec::item_so::file                                        ? ""
                             : fixget<u16>(record, rec::item_so::status) & rec::item_so::f_quote ? "quote "
                                                                                                 : "sales order ";
    // A bill has its number in a field of its own, the others in field 1. A file without a word
    // above gives just the number.
    return kind + line_of(record, file == rec::item_pi::file ? int(rec::item_pi::number) : 1);
}

// What is void has left the books, and its reversing entries leave nothing of it on any day.
static std::string void_fault(MMD* document)
{
    const u16 company = get_thread_dbcur();
    // Cents by account over all entries of the document, the first one and its reversals together.
    // If an entry put 500 on one account and -500 on another, the reversal must bring -500 and
    // 500, so that both come to 0.
    std::map<DMA, i64> left;
    const int file = document->MMD_RCD->RCD_fl;
    // The brokerage takes what it has bought and paid out of the books without a reversal.
    const bool is_alone = edition() == Edition::brokerage && (file == rec::item_pi::file || file == rec::cd::file);
    for (u16 at = 1; at <= rllin(document, 1); ++at) {
        const DMA address = rlget(document, 1, at);
        const Record entry(rcred(company, address));
        POSTING row;
        // Room for one row is enough, as a single posting is already a fault.
        if (krt_postings(company, address, 0, 0, &row, 1)) return called(document) + " is void and in the books\n";
        // An entry that is gone is passed over here; journal_fault reports it by what remains in
        // its set of named entries.
        for (u16 line = 1; entry && !is_alone && line <= fdlin(entry, rec::tj::amount); ++line)
            left[rlget(entry, rec::tj::account, line)] += s8btd(fdget(entry, rec::tj::amount, line));
    }
    for (const auto& [account, cents] : left)
        if (cents) return called(document) + " is void, and its reversal leaves " + std::to_string(cents) + "\n";
    return {};
}

// Nothing that stands in the books may hang in the air, and nothing may be missing there.
std::string journal_fault()
{
    const u16 company = get_thread_dbcur();
    std::string fault;
    // Entries that documents lay claim to. The first pass fills the set, the second takes out each
    // entry it meets: one that isn't in it belongs to no document, and what is left at the end was
    // named but no longer exists. So the documents must be walked before the entries.
    std::set<DMA> named;  // by their documents
    for (const int file : posting)
        each(u16(file), [&](DMA, MMD* document) {
            if (!rllin(document, 1)) fault += called(document) + " is half filed: it has no journal entry\n";
            for (u16 line = 1; line <= rllin(document, 1); ++line)
                if (!named.insert(rlget(document, 1, line)).second)
                    fault += "two documents share entry " + std::to_string(rlget(document, 1, line)) + "\n";
            if (is_void(document)) fault += void_fault(document);
        });
    // Summed from the posting rows, not from the entries, so that the kept balances are held
    // against what was really posted. That rows and entries match is tested row by row below.
    std::map<DMA, i64> balances;
    std::vector<POSTING> rows(4096);
    each(rec::tj::file, [&](DMA at, MMD* entry) {
        i64 sum = 0;
        const u16 lines = fdlin(entry, rec::tj::amount);
        for (u16 line = 1; line <= lines; ++line) sum += s8btd(fdget(entry, rec::tj::amount, line));
        if (sum) fault += "entry " + std::to_string(at) + " is out of balance by " + std::to_string(sum) + "\n";
        if (!named.erase(at)) fault += "entry " + std::to_string(at) + " belongs to no document\n";
        const u32 count = krt_postings(company, at, 0, 0, rows.data(), u32(rows.size()));
        const bool counts = !(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void);
        // A void entry must have no postings left, any other as many as it has lines.
        bool same = count == (counts ? lines : 0u);
        for (u32 i = 0; i < count; ++i) {
            const POSTING& row = rows[i];
            // A posting with a party counts twice, for its account and for the party, since both
            // have a balance.
            balances[row.account] += row.cents;
            if (row.party) balances[row.party] += row.cents;
            // The row says which line of the entry it came from; account and cents must be those
            // of that line.
            same &= row.account == rlget(entry, rec::tj::account, row.line) &&
                    row.cents == s8btd(fdget(entry, rec::tj::amount, row.line));
        }
        if (!same) fault += "entry " + std::to_string(at) + " stands otherwise in the books\n";
    });
    for (const DMA entry : named) fault += "entry " + std::to_string(entry) + " is gone, its document is there\n";
    // A vendor who was deleted for all that leaves his postings behind.
    std::erase_if(balances, [&](const auto& b) { return !b.second || !Record(rcred(company, b.first)); });
    return fault + unlike("kept balance", read_balances().kept, balances);
}

// ---- Lists in which records name the documents that name them

void take_links(Links& links, DMA document, MMD* record, u16 relation)
{
    // A set, so that a document counts once however many of its lines name the same record: links
    // 70, 0, 70 give one mention under 70, and the 0 of a line that names nothing is dropped. A
    // second call for the same document with another relation adds a second mention, as the
    // documents in Links are a multiset.
    std::set<DMA> others;
    for (u16 line = 1; line <= rllin(record, relation); ++line) others.insert(rlget(record, relation, line));
    others.erase(0);
    for (const DMA other : others) links[other].insert(document);
}

// Strikes out one mention in wanted for each line a record lists; lines without a mention and
// mentions without a line are faults. What others holds may be listed but need not be. With
// keeps_deleted, surplus lines pass and only missing ones are reported. Both maps come by value
// because they are used up, so a caller can give the same ones for two files; targets that are not
// in this file are never looked at.
std::string list_fault(int file, u16 relation, Links wanted, bool keeps_deleted, Links others)
{
    const u16 company = get_thread_dbcur();
    std::string fault;
    each(file, [&](DMA at, MMD* record) {
        std::multiset<DMA>& documents = wanted[at];
        for (u16 line = 1; line <= rllin(record, relation); ++line) {
            const DMA listed = rlget(record, relation, line);
            // Finds one mention, and the erase below takes just that one. With one mention of 5, a
            // list of 5 and 5 fails on the second line.
            const auto found = documents.find(listed);
            // Opened merely to name it in the message, and so only if the line has no mention in
            // wanted.
            const Record document(found == documents.end() && listed ? rcred(company, listed) : nullptr);
            if (found != documents.end())
                documents.erase(found);
            else if (const auto other = others[at].find(listed); other != others[at].end())
                others[at].erase(other);
            else if (!keeps_deleted)
                fault += called(record) + " lists " + (document ? called(document) : "what is gone") +
                         ", which does not name it, or twice\n";
        }
        // What is left was named by a document but stands on no line of the record.
        for (const DMA missing : documents)
            fault += called(record) + " does not list " + called(Record(rcred(company, missing))) + "\n";
    });
    return fault;
}

// Of each item as much is to come, and to go, as the open orders that name it still lack.
static std::string expected_fault()
{
    std::map<DMA, i64> found, wanted;
    const std::tuple<int, int, u16, int> files[] = {
        {rec::item_po::file, rec::item_po::open, rec::item_po::item, rec::inv::on_order},
        {rec::item_so::file, rec::item_so::open, rec::item_so::item, rec::inv::on_sales_order}};
    std::string fault;
    for (const auto& [file, open, items, expected] : files) {
        // Both maps serve the two kinds of order in turn and must not carry quantities from one to
        // the other.
        found.clear(), wanted.clear();
        each(u16(file), [&](DMA, MMD* order) {
            // Purchase orders go through this test as well, with the place and the bits named for
            // sales orders.
            if (fixget<u16>(order, rec::item_so::status) &
                (rec::item_so::f_void | rec::item_so::f_closed | rec::item_so::f_quote))
                return;
            // Lines without an item are ordered in words and count for none. A line that got more
            // than was ordered counts as 0, not against its neighbours: 5 and -2 still open of one
            // item make 5.
            for (u16 line = 1; line <= rllin(order, items); ++line)
                if (const DMA item = rlget(order, items, line))
                    wanted[item] += std::max<i64>(typed_quantity(line_of(order, open, line)), 0);
        });
        each(rec::inv::file, [&](DMA at, MMD* item) { found[at] = s8btd(fdget(item, expected, 1)); });
        fault += unlike(file == rec::item_po::file ? "ordered quantity" : "quantity on sales orders", found, wanted);
    }
    return fault;
}

std::string order_lists_fault()
{
    const u16 company = get_thread_dbcur();
    Links items, parts, ordered_for, billed, charged, sold_items, sold_parts;
    // The job is taken before the status is looked at, since its list names closed and void orders
    // and quotes too; items and parts list an order only while it is open.
    each(rec::item_so::file, [&](DMA at, MMD* order) {
        take_links(billed, at, order, rec::item_so::billing_job);
        if (fixget<u16>(order, rec::item_so::status) &
            (rec::item_so::f_void | rec::item_so::f_closed | rec::item_so::f_quote))
            return;
        take_links(sold_items, at, order, rec::item_so::item);
        // Serials, lots and locations are gathered apart first, as their records share one list. A
        // record that an order names through two of these relations would otherwise get two
        // mentions, and list_fault would want the order listed twice.
        Links own;
        for (const u16 relation : {rec::item_so::serial, rec::item_so::lot, rec::item_so::location})
            take_links(own, at, order, relation);
        for (const auto& part : own) sold_parts[part.first].insert(at);
    });
    each(rec::item_po::file, [&](DMA at, MMD* order) {
        // As with sales orders, jobs take the order whatever its status, items and parts only an
        // open one.
        take_links(ordered_for, at, order, rec::item_po::line_job);
        if (fixget<u16>(order, rec::item_po::status) & (rec::item_po::f_void | rec::item_po::f_closed)) return;
        take_links(items, at, order, rec::item_po::item);
        Links own;
        for (const u16 relation : {rec::item_po::serial, rec::item_po::lot, rec::item_po::location})
            take_links(own, at, order, relation);
        for (const auto& part : own) parts[part.first].insert(at);
    });
    each(rec::gj::file, [&](DMA at, MMD* document) {
        // The jobs stand on the lines of the entry, not on the document, yet it is the document
        // that they list. An entry that is gone is left to journal_fault.
        const Record entry(rcred(company, rlget(document, rec::gj::journal, 1)));
        if (entry && fixget<u16>(document, rec::gj::status) & rec::gj::f_invjob && !is_void(document))
            take_links(charged, at, entry, rec::tj::job);
    });
    Links worked;
    each(rec::tt::file, [&](DMA at, MMD* ticket) { take_links(worked, at, ticket, rec::tt::line_job); });
    // The two lists of orders that jobs keep may hold more than the orders now name, hence the
    // true; for journals and tickets a surplus line is a fault.
    return expected_fault() + list_fault(rec::inv::file, rec::inv::orders_in, items) +
           list_fault(rec::aux::file, rec::aux::orders_in, parts) +
           list_fault(rec::inv::file, rec::inv::orders_out, sold_items) +
           list_fault(rec::aux::file, rec::aux::orders_out, sold_parts) +
           list_fault(rec::job::file, rec::job::purchase_orders, ordered_for, true) +
           list_fault(rec::job::file, rec::job::sales_orders, billed, true) +
           list_fault(rec::job::file, rec::job::journals, charged) +
           list_fault(rec::job::file, rec::job::tickets, worked);
}

std::string payment_lists_fault()
{
    Links paid, corrected;
    each_payment([&](DMA payer, MMD* invoice, i64) {  // a sales invoice lists each line that paid it
        std::multiset<DMA>& payers = paid[invoice->MMD_RCD->RCD_mlDMA];
        // A check that pays one bill on two lines stands once in the list of the bill, a receipt
        // that pays one invoice on two lines stands twice in that of the invoice.
        if (invoice->MMD_RCD->RCD_fl == rec::item_si::file || !payers.contains(payer)) payers.insert(payer);
    });
    // A void memo still says what it was for, but no invoice lists it.
    static_assert(rec::item_si::status == rec::item_pi::status);
    // The relation is used both ways: a memo has its invoice there, and an invoice its memos. One
    // map can thus hold what both kinds of record should list.
    for (const auto& [file, relation] :
         {std::pair{rec::item_si::file, rec::item_si::memos}, {rec::item_pi::file, rec::item_pi::memos}})
        each(file, [&](DMA at, MMD* memo) {
            const DMA invoice = rlget(memo, u16(relation), 1);
            if (!(fixget<u16>(memo, rec::item_si::status) & rec::doc::f_memo) || !invoice) return;
            corrected[at].insert(invoice);
            if (!is_void(memo)) corrected[invoice].insert(at);
        });
    // Documents that payments not void name on their lines, whether or not each_payment gave them
    // as payers. list_fault gets these as others: an invoice may list such a payment but isn't
    // blamed if it doesn't.
    Links named;
    for (const int file : {rec::cd::file, rec::cr::file})
        each(file, [&](DMA at, MMD* payment) {
            for (u16 line = 1; !is_void(payment) && line <= rllin(payment, rec::cd::document); ++line)
                named[rlget(payment, rec::cd::document, line)].insert(at);
        });
    // One map serves invoices and bills, as list_fault looks up only the records of the file it
    // walks and works on a copy.
    return list_fault(rec::item_si::file, rec::item_si::memos, corrected) +
           list_fault(rec::item_pi::file, rec::item_pi::memos, corrected) +
           list_fault(rec::item_si::file, rec::item_si::payments, paid, false, named) +
           list_fault(rec::item_pi::file, rec::item_pi::payments, paid, false, named);
}

// ---- Orders and what was invoiced of them

// Items and the one that stands for their whole category: what is ordered of that goes as any of them.
static std::map<DMA, DMA> heads_of_categories()
{
    // Numbers must all be known before the second pass, since the item that stands for a category
    // may come after those in it. It is the item whose number is the name of the category; a
    // category without such an item leaves its items out of the result.
    std::map<std::string, DMA> numbers;
    each(rec::inv::file, [&](DMA at, MMD* item) { numbers[line_of(item, rec::inv::number)] = at; });
    std::map<DMA, DMA> heads;
    each(rec::inv::file, [&](DMA at, MMD* item) {
        const std::string category = line_of(item, rec::inv::category);
        if (const auto head = numbers.find(category); !category.empty() && head != numbers.end())
            heads[at] = head->second;
    });
    return heads;
}

static void add_drawn(Drawn& all, const trade::OrderKind& kind, int invoices, int moved, int words, u16 items,
                      u16 order_link)
{
    // By order and goods, with goods 0 for what is ordered in words. Lines of an order that count
    // as the same goods are added up, and so are the invoices drawn on it.
    Drawn of_kind;
    const std::map<DMA, DMA> heads = heads_of_categories();
    const auto counted_as = [&heads](DMA item) {
        const auto head = heads.find(item);
        return head == heads.end() ? item : head->second;
    };
    each(kind.file, [&](DMA at, MMD* order) {
        const bool is_quote =
            kind.file == rec::item_so::file && fixget<u16>(order, rec::item_so::status) & rec::item_so::f_quote;
        if (is_quote || !line_of(order, kind.cycle).empty()) return;  // the same goods each time
        for (u16 line = 1; line <= fdlin(order, kind.ordered); ++line) {
            // Makes the key even if nothing was ordered on the line, so that the invoices below
            // find these goods on the order.
            DrawnItem& item = of_kind[{at, counted_as(rlget(order, kind.lists.item, line))}];
            const i64 ordered = typed_quantity(line_of(order, kind.ordered, line));
            // Ordered 10 with 4 open gives 6 gone; with -2 open, 12 are gone, as more came than
            // was ordered.
            if (ordered > 0) item.gone += ordered - typed_quantity(line_of(order, kind.open, line));
        }
    });
    const int price = document_slots(get_thread_dbcur(), u16(invoices)).price;
    each(u16(invoices), [&](DMA, MMD* invoice) {
        const DMA order = rlget(invoice, order_link, 1);
        // A line may have nothing but words or a price, so the longest of the four columns sets
        // the number of lines.
        const u16 lines =
            std::max({fdlin(invoice, moved), rllin(invoice, items), fdlin(invoice, words), fdlin(invoice, price)});
        for (u16 line = 1; order && !is_void(invoice) && line <= lines; ++line) {
            DMA goods = counted_as(rlget(invoice, items, line));
            // An item that isn't on the order goes to its words if it has any, as it may have been
            // named only when it was invoiced.
            if (!of_kind.contains({order, goods}) && of_kind.contains({order, 0})) goods = 0;  // ordered in words
            // An item that the order has neither by name nor in words was added on the invoice and
            // doesn't draw on the order.
            if (!goods || of_kind.contains({order, goods}))
                of_kind[{order, goods}].invoiced += std::max<i64>(typed_quantity(line_of(invoice, moved, line)), 0);
        }
    });
    // merge leaves alone a key that is already there, but the two kinds share none, an order being
    // in one file or the other.
    all.merge(of_kind);
}

Drawn drawn_on_orders()
{
    using namespace rec;
    Drawn all;
    add_drawn(all, trade::sales_orders, item_si::file, item_si::shipped, item_si::description, item_si::item,
              item_si::order);
    add_drawn(all, trade::purchase_orders, item_pi::file, item_pi::received, item_pi::description, item_pi::item,
              item_pi::order);
    return all;
}

// What is no longer open was invoiced, perhaps in words: its item was named later. More may be open: what a void invoice
// brought beyond the order counts again.
std::string orders_fault(const Drawn& before)
{
    std::string fault;
    std::map<DMA, i64> in_words;  // by order; what no words there have left open
    for (const auto& [key, item] : drawn_on_orders()) {
        const auto& [order, goods] = key;
        const auto then = before.find(key);
        // A gap between gone and invoiced that was there before is carried along, so that only
        // changes since then can fail. With 8 gone and 5 invoiced before, and 10 and 7 now,
        // invoiced becomes 10 and all is well.
        i64 invoiced = item.invoiced + (then == before.end() ? 0 : then->second.gone - then->second.invoiced);
        i64& rest = in_words[order];
        // The words of an order must come before its items, which use up this rest. The keys are
        // sorted so that goods 0 is first.
        if (!goods) rest = std::max<i64>(invoiced - item.gone, 0);
        // Say the words have 2 gone and 5 invoiced, a rest of 3. An item with 4 gone and 2
        // invoiced then takes 2 of it and comes out even, and 1 remains for the next item of the
        // order.
        if (const i64 named_later = goods ? std::clamp<i64>(item.gone - invoiced, 0, rest) : 0) {
            invoiced += named_later;
            rest -= named_later;
        }
        // Below 0, more is open than was ordered. Fewer gone than invoiced is allowed.
        if (item.gone < 0 || item.gone > invoiced)
            fault += called(Record(rcred(0, order))) + ", " + (goods ? line_of(Record(rcred(0, goods)), 1) : "words") +
                     ": " + std::to_string(item.gone) + " are no longer open, invoiced were " +
                     std::to_string(invoiced) + "\n";
    }
    return fault;
}

// ---- Numbers

std::string doubles_fault()
{
    std::string fault;
    // Invoices and bills are not looked at here.
    for (const int file : {rec::cd::file, rec::cr::file, rec::gj::file, rec::item_po::file, rec::item_so::file}) {
        std::set<std::string> seen;
        each(file, [&](DMA, MMD* document) {
            if (!seen.insert(called(document)).second) fault += called(document) + " stands twice\n";
        });
    }
    return fault;
}

// ---- What stands there

std::string all_about(DMA document)
{
    const u16 company = get_thread_dbcur();
    krt_end_read();
    std::string text;
    const auto add = [&](MMD* record, int words, u16 first_relation) {
        // Fields and relations beyond these are not compared; a record that grows past them needs
        // higher bounds.
        constexpr int fields = 30, relations = 14;
        for (int field = 1; field <= fields; ++field)
            if (field != words) text += std::string(ctext(fdget(record, field, 0)).whole()) + "|";
        for (u16 relation = first_relation; relation <= relations; ++relation, text += "|") {
            // Empty links wait here until a live one follows and are dropped if none does. Links
            // 0, 812, 0 come out as "0 812 ": gaps before a live link keep their place, those at
            // the end make no difference.
            std::string none;  // also where a link leads to what is gone
            for (u16 line = 1; line <= rllin(record, relation); ++line) {
                const DMA link = rlget(record, relation, line);
                if (link && Record(rcred(company, link)))
                    text += std::exchange(none, "") + std::to_string(link) + " ";
                else
                    none += "0 ";
            }
        }
    };
    const Record record(rcred(company, document));
    if (!record) return "nothing";
    const u16 file = record->MMD_RCD->RCD_fl;
    // For a document that posts, relation 1 is left out of the text and its entries are written
    // out below instead. Their addresses change when an entry is made anew, their contents should
    // not. Orders have no entries, so their relation 1 is compared like the rest.
    const bool posts = file != rec::item_po::file && file != rec::item_so::file;
    // The description is left out, so a change of wording there doesn't show. Checks, receipts and
    // purchase orders all use the place that checks have for it.
    add(record,
        file == rec::gj::file        ? int(rec::gj::description)
        : file == rec::item_pi::file ? int(rec::item_pi::description)
        : file == rec::item_si::file ? int(rec::item_si::description)
        : file == rec::item_so::file ? int(rec::item_so::description)
                                     : int(rec::cd::description),
        posts ? 2 : 1);
    for (u16 line = 1; posts && line <= rllin(record, 1); ++line)  // an automatic reversal is made anew
        if (const Record entry(rcred(company, rlget(record, 1, line))); entry) add(entry, 0, 1);
    // The stock is part of the text, so two texts of one document also differ when only the stock
    // has changed.
    return text + stock_lines();
}
