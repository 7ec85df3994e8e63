// What goes through the hands of a cashier, counted beside the books.
#include "cashier.h"
#include "accounting.h"
#include "audit.h"
#include "rec/company.h"
#include "rec/one.h"
#include "rec/item_si.h"

// ---- The processor: money that it has moved to the firm or put by for it, by what each payment is called

static std::map<std::string, i64> moved, put_by;
static std::string processor_fault;

// Rounded, not cut: 19.99 * 100 is a little under 1999 in a double and would lose a cent. Text
// that does not begin with a number gives 0.
static i64 cents_in(const char* dollars) { return std::llround(std::atof(dollars) * 100); }

// Plays the card processor: it reads the request, books the move in moved and answers in the same
// struct. fault() later holds the sum of moved against the card account.
static void process(card_request* r)
{
    const i64 cents = cents_in(r->amount), back = cents_in(r->cash_back);
    const std::string word = r->request, earlier = r->reference;
    // An amount that ends in 13 cents, such as 45.13, is declined before anything is booked, so
    // the sum in moved stays as it was.
    if (std::abs(cents) % 100 == 13) return void(cpn("DECLINED", reinterpret_cast<uchar*>(r->response), 9));
    // Positive is money for the firm. Cash back is charged on top: 20.00 with 5.00 back moves
    // 2500. A PREAUTH moves nothing here; it is only put by.
    i64 to_firm = word == "RETURN" ? -cents : word == "PREAUTH" || word == "ADJUSTMENT" ? 0 : cents + back;
    if (word == "VOID") {
        if (std::abs(moved[earlier]) != cents)
            processor_fault += "a payment of " + std::to_string(moved[earlier]) + " is void as " + r->amount + "\n";
        // What was moved is turned back, whatever amount the request names, so that payment and
        // void add up to 0. A return was booked as negative, hence the abs in the comparison.
        to_firm = -moved[earlier];
    }
    if (word == "FORCE" && cents > put_by[earlier])
        processor_fault += std::string(r->amount) + " is taken of " + std::to_string(put_by[earlier]) + " put by\n";
    // An ADJUSTMENT keeps the reference of its payment. The others are numbered by the entries in
    // moved, which never shrinks: after two comes R3.
    const std::string reference = word == "ADJUSTMENT" ? earlier : "R" + std::to_string(moved.size() + 1);
    // Even a move of 0 needs its entry: without it moved.size() would stay, and the next payment
    // would get the same reference.
    moved[reference] += to_firm;
    if (word == "PREAUTH") put_by[reference] = cents;
    cpn("ACCEPT", reinterpret_cast<uchar*>(r->response), 9);
    cpn(reference.c_str(), reinterpret_cast<uchar*>(r->reference), 19);
    cpn("VISA", reinterpret_cast<uchar*>(r->card_type), 19);
}

#pragma GCC visibility push(default)
void swiped_credit_sale(card_request* r) { process(r); }
void swiped_credit_refund(card_request* r) { process(r); }
void swiped_credit_void(card_request* r) { process(r); }
void swiped_credit_authorization(card_request* r) { process(r); }
void tip_adjust(card_request* r) { process(r); }
void swiped_debit_sale(card_request* r) { process(r); }
#pragma GCC visibility pop

// ---- The till

static DMA company_account(int line)
{
    const Record company(rcone(0, rec::one::company));
    return rlget(company, rec::company::accounts, u16(line));
}

static i64 balance_of(DMA account)
{
    krt_end_read();
    const Balances all = read_balances();
    const auto found = all.kept.find(account);
    return found == all.kept.end() ? 0 : found->second;
}

// The balances at the start are kept because fault() compares only what was added since. Members
// are initialized in the order of their declaration, so cash_ and card_ must stay declared before
// cash_before_ and card_before_.
Cashier::Cashier(u32 seed)
    : random_(seed),
      counter_("bloominvoice", "POS"),
      invoices_("bloominvoice", "SI"),
      receipts_("cashin", "CR"),
      cash_(company_account(rec::company::l_receipts_cash)),
      card_(company_account(rec::company::l_card)),
      cash_before_(balance_of(cash_)),
      card_before_(balance_of(card_))
{
}

static u16 lines_used(const Clerk& at, const char* column)
{
    u16 line = 0;
    while (!at.text(column, u16(line + 1)).empty()) ++line;
    return line;
}

static bool is_cash_or_check(const std::string& by) { return by.empty() || by == "0" || by == "1"; }

// Of the tenders on the screen. What was only authorized stands among them, without an amount.
static i64 handed_over(const Clerk& at)
{
    i64 sum = 0;
    // Goes to the last line, not to the first empty one as lines_used() does: a line without an
    // amount may stand before others that count.
    for (u16 line = 1, last = fdlin(nullptr, at.prompt("TE")); line <= last; ++line)
        if (is_cash_or_check(at.text("BY", line))) sum += at.cents("TE", line);
    return sum;
}

static i64 handed_over(MMD* sale)
{
    i64 sum = 0;
    for (u16 line = 1; sale && line <= fdlin(sale, rec::item_si::tender_amount); ++line)
        if (is_cash_or_check(line_of(sale, rec::item_si::tender_kind, line)))
            sum += s8btd(fdget(sale, rec::item_si::tender_amount, line));
    return sum;
}

static DMA sale_numbered(const std::string& number) { return find_text(1, gbl->siix1[1], number.c_str()); }

static bool is_put_by(const std::string& number)
{
    const Record sale(rcred(1, sale_numbered(number)));
    return sale && fixget<u16>(sale, rec::item_si::status) & rec::item_si::f_layaway;
}

// What the cashier reads that he must give out of the drawer.
static i64 told_to_give(size_t from)
{
    // Reading starts at from, where the output of the present key begins, so that earlier change
    // is not counted again. cents_in() stops at the first character behind the number, so the text
    // that follows does no harm.
    i64 sum = 0;
    for (const std::string before : {"Change due:  $", "Cash Back Due:\r\r$"})
        for (size_t at = answers.told.find(before, from); at != std::string::npos;
             at = answers.told.find(before, at + 1))
            sum += cents_in(answers.told.c_str() + at + before.size());
    return sum;
}

void Cashier::show(const std::string& number)
{
    number.empty() ? counter_.press("clear") : counter_.show(number);
    shown_ = number.empty() ? 0 : handed_over(counter_);
}

void Cashier::ring_up(const char* key)
{
    const std::string number = counter_.text("NO");
    last_ += std::string(", ") + key;
    const size_t told = answers.told.size();
    const bool may_move = counter_.block().changed || std::string_view(key) != "file";
    counter_.press(key);
    if (answers.told.find("not filed yet") != std::string::npos)
        faults_ += last_ + ": a card was charged for nothing\n";
    const DMA address = sale_numbered(number);
    // An address still at the counter means that the key was refused. Where the test gets that
    // far, sales_[number] also enters a new sale in the list from which any_sale() picks.
    if (counter_.block().address || !address || !may_move || sales_[number].is_void) return;  // or refused
    // With 5000 of tenders on file, none shown before and 800 told as change, 4200 has come into
    // the drawer.
    const i64 taken = handed_over(Record(rcred(1, address))) - shown_ - told_to_give(told);
    Sale& sale = sales_[number];
    sale.cash += taken;
    drawer_ += taken;
    if (std::string_view(key) != "credit_void") return;
    // The cash leaves the drawer but stays noted in sale.cash, so that end() can put the same sum
    // back when the void is undone.
    sale.is_void = true;
    drawer_ -= sale.cash;
}

void Cashier::fill_line(Clerk& at, u16 line)
{
    static const char* const items[] = {"HAMMER", "PAINT", "NAILS", "BOOK"};
    const bool at_counter = &at == &counter_;
    if (!at_counter) at.type("QO", line, "1", "quantity");
    at.type("IN", line, items[any(4)], "inventory");
    if (chance(40)) at.type("QS", line, (chance(15) ? "-" : "") + std::to_string(1 + any(4)), "quantity");
    if (chance(15)) at.type("UP", line, std::to_string(any(200000)), "quantity");
}

void Cashier::change_lines(Clerk& at)
{
    const u16 lines = lines_used(at, "IN");
    if (!lines || chance(30)) return fill_line(at, u16(lines_used(at, "DS") + 1));
    const u16 line = u16(1 + any(lines));
    if (chance(20)) return at.delete_line("AM", line, "quantity");
    if (chance(30)) return at.type("DS", line, "Other words", "quantity");
    at.type("QS", line, std::to_string(any(5)), "quantity");
}

// Some of it in cash or by check, the rest by "+", by card or owed; who says nothing pays in cash what it costs.
void Cashier::pay()
{
    static const char* const cards[] = {"credit_sale", "credit_sale", "debit_sale", "credit_authorize"};
    const i64 total = counter_.cents("GT", 1);
    const u16 line = u16(counter_.block().address ? lines_used(counter_, "TE") + 1 : 1);
    if (chance(40)) {
        const i64 open = std::abs(counter_.block().address ? counter_.cents("TT", 1) : total);
        // The + 1 lets the full sum come up and keeps any() from dividing by 0 when nothing is
        // open. With 4200 open it gives 0 to 4200, and in about three of ten cases up to 2999
        // more, so that some pay too much.
        const i64 cents = i64(any(u32(open) + 1)) + (chance(30) ? any(3000) : 0);
        counter_.type("TE", line, std::to_string(total < 0 ? -cents : cents), "by");
        if (chance(20)) counter_.type("BY", line, "1", "by");
    }
    if (chance(30)) counter_.sign("TE", u16(lines_used(counter_, "TE") + 1), '+', "by");
    if (chance(50)) return ring_up("file");
    counter_.type("CCN", 1, "4111111111111111", "card_number");
    if (chance(20)) counter_.type("CB", 1, std::to_string(any(5000)), nullptr);
    ring_up(total < 0 ? "credit_return" : cards[any(4)]);
}

void Cashier::sell()
{
    show("");
    last_ = "sell " + counter_.text("NO");
    if (chance(60)) counter_.type("NM", 1, chance(50) ? "SMITH" : "SCHOOL", "name");
    for (u16 line = 1, last = u16(1 + any(3)); line <= last; ++line) fill_line(counter_, line);
    if (chance(10)) counter_.type("TR", 1, "LAYAWAY", "terms");
    pay();
}

// Needs a sale on the list, as any(0) would divide by 0; step() sees to that by selling first.
// end() copies the number, since it erases the entry that owns the text.
const std::string& Cashier::any_sale() { return std::next(sales_.begin(), any(u32(sales_.size())))->first; }

void Cashier::correct()
{
    const std::string number = any_sale();
    last_ = "correct " + number;
    show(number);
    if (chance(70)) change_lines(counter_);
    // Asked before the terms change, which can empty the tenders. shown_ then becomes the net
    // cash: of 5000 handed over and 800 given back, 4200 goes off again and the sale stands at 0.
    const bool is_paid = lines_used(counter_, "TE");
    if (chance(10)) counter_.type("TR", 1, chance(50) ? "NET 30" : chance(50) ? "CHECK" : "CASH", "terms");
    // Who owes it after all has handed nothing over, and got nothing back.
    if (is_paid && !lines_used(counter_, "TE")) shown_ = sales_[number].cash;
    chance(60) ? pay() : ring_up(chance(20) ? "credit_adjust" : "file");
}

// The same again, for whoever pays it.
void Cashier::copy()
{
    const std::string number = any_sale();
    show(number);
    counter_.press("savefile", KEY_FILE_COPY);
    last_ = "copy " + number + " to " + counter_.text("NO");
    // show() has noted the tenders of the original. Left in, they would be taken off what the copy
    // is paid with.
    shown_ = 0;
    if (counter_.text("NO") != number && !counter_.block().address) pay();
}

// Among all invoices what is paid at once is one amount.
void Cashier::correct_elsewhere()
{
    const bool is_new = chance(30);
    if (is_new) {
        invoices_.press("clear");
        invoices_.type("NM", 1, "SMITH", "name");
    } else {
        invoices_.show(any_sale());
    }
    const std::string number = invoices_.text("NO");
    last_ = (is_new ? "sell on SI " : "correct on SI ") + number;
    // CA is read before and after the change, both times before the key that files. Once the
    // invoice is on file, the difference is what the drawer gains or loses.
    const i64 before = invoices_.cents("CA", 1);
    change_lines(invoices_);
    if (chance(20)) invoices_.type("TR", 1, chance(50) ? "NET 30" : "CASH", "terms");
    const i64 after = invoices_.cents("CA", 1);
    invoices_.press("file");
    if (invoices_.block().address || !sale_numbered(number) || sales_[number].is_void) return;
    sales_[number].cash += after - before;
    drawer_ += after - before;
}

void Cashier::take_receipt()
{
    const std::string number = any_sale();
    last_ = "a receipt for " + number;
    receipts_.press("clear");
    receipts_.type("NM", 1, "SMITH", "cashin_name");
    receipts_.type("SI", 1, number, "si");
    if (chance(50)) receipts_.type("AM", 1, std::to_string(any(3000)), "amount");
    const std::string receipt = receipts_.text("NO");
    const i64 cents = receipts_.link("CC", 1) == cash_ ? receipts_.cents("RA", 1) : 0;
    const bool was_put_by = is_put_by(number);
    receipts_.press("file");
    // Who gets his goods has paid for them by a receipt: its money stays when the sale ends.
    if (was_put_by && !is_put_by(number)) sales_[number].cash = 0;
    if (find_text(1, gbl->crix1[1], receipt.c_str())) drawer_ += cents;
}

void Cashier::end()
{
    const std::string number = any_sale();
    Sale& sale = sales_[number];
    show(number);
    if (!sale.is_void && chance(50)) {
        last_ = "void the card of " + number;
        answers.ending = 'V';
        return ring_up("credit_void");
    }
    answers.ending = chance(20) ? 'D' : sale.is_void ? 'U' : 'V';
    last_ = std::string(1, answers.ending) + " " + number;
    counter_.press("delet");
    if (counter_.block().address) return;
    if (answers.ending == 'D') {
        if (!sale.is_void) drawer_ -= sale.cash;
        sales_.erase(number);
        return;
    }
    sale.is_void = !sale.is_void;
    drawer_ += sale.is_void ? -sale.cash : sale.cash;
}

void Cashier::step()
{
    answers.told.clear();
    for (Clerk* const at : {&counter_, &invoices_, &receipts_})
        if (at->block().locked) at->press("clear");
    // Whose card stays charged, or counts although it was declined, has been warned.
    answers.says_yes = [] {
        // Cuts out the last line told, which is the question. Starting at size() - 2 skips a line
        // break at the very end: of two lines "a" and "b" it leaves "b". Without an earlier break,
        // npos + 1 is 0 and the whole text is taken.
        const std::string asked = answers.told.substr(answers.told.rfind('\n', answers.told.size() - 2) + 1);
        return (asked.find("card") == std::string::npos && asked.find("un-pay") == std::string::npos) ||
               asked.find("too much") != std::string::npos;
    };
    const u32 what = any(100);
    if (sales_.empty() || what < 40)
        sell();
    else if (what < 70)
        correct();
    else if (what < 74)
        copy();
    else if (what < 80)
        correct_elsewhere();
    else if (what < 87)
        take_receipt();
    else
        end();
}

std::string Cashier::fault() const
{
    const auto differs = [](const char* what, i64 counted, i64 booked) {
        return counted == booked ? std::string()
                                 : std::string(what) + " has " + std::to_string(counted) + ", its account says " +
                                       std::to_string(booked) + "\n";
    };
    i64 by_card = 0;
    for (const auto& payment : moved) by_card += payment.second;
    return faults_ + processor_fault + differs("the drawer", drawer_, balance_of(cash_) - cash_before_) +
           differs("the card processor", by_card, balance_of(card_) - card_before_);
}
