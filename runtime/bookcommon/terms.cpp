// Payment terms: the text a clerk types ("2% 10 NET 30"), and the parsed form the programs compute with.
#include "bookcommon.h"

namespace
{

// Parses payment terms into flags, a discount and a number of days, writes them back as text, and
// computes due dates and discount rates from them. read_terms splits the text into words and goes
// through them from left to right; the first rule that fits takes one or more words, and words
// without a meaning are kept as free words. text_of builds the text from the same structure, and
// cvterms joins the two directions. The rules depend on their order, as the later ones would
// misread words that the earlier ones take.
struct Word {
    const char* text;
    u32 flags;
};

// CASH and CHECK both mean a cash sale, so that either of the two bits may be tested.
constexpr Word words[] = {
    {"CASH", TERMS_CASH | TERMS_CASH_SALE},
    {"CHECK", TERMS_CASH | TERMS_CASH_SALE | TERMS_CHECK},
    {"COD", TERMS_ON_RECEIPT},
    {"RECEIPT", TERMS_ON_RECEIPT},
    {"CC", TERMS_CARD},
    {"CARD", TERMS_CARD},
    {"DC", TERMS_DEBIT_CARD},
    {"GC", TERMS_GIFT_CARD},
    {"CRMEMO", TERMS_CREDIT_MEMO},
    {"CREDIT", TERMS_CREDIT_MEMO},
    {"DRMEMO", TERMS_DEBIT_MEMO},
    {"DEBIT", TERMS_DEBIT_MEMO},
    {"REPAIR", TERMS_REPAIR},
    {"LAYAWAY", TERMS_LAYAWAY},
};

// Shown in this order; each text once, whatever synonym was typed.
constexpr Word shown[] = {
    {"CHECK", TERMS_CHECK},   {"CASH", TERMS_CASH},       {"COD", TERMS_ON_RECEIPT},     {"CC", TERMS_CARD},
    {"DC", TERMS_DEBIT_CARD}, {"GC", TERMS_GIFT_CARD},    {"CRMEMO", TERMS_CREDIT_MEMO}, {"DRMEMO", TERMS_DEBIT_MEMO},
    {"REPAIR", TERMS_REPAIR}, {"LAYAWAY", TERMS_LAYAWAY},
};

constexpr u32 paid_at_once =
    TERMS_CASH | TERMS_CASH_SALE | TERMS_CHECK | TERMS_CARD | TERMS_DEBIT_CARD | TERMS_GIFT_CARD;

// An empty word is no number; read_terms relies on this when it looks past the last word.
bool is_number(const std::string& word)
{
    return !word.empty() && std::all_of(word.begin(), word.end(), [](char c) { return c >= '0' && c <= '9'; });
}

bool is_date(const std::string& word)
{
    const bool marked = word.find_first_of("/-") != std::string::npos;
    // A word without / or - must have 6 or 8 characters before it is tried as a date, so that "30"
    // remains a count of days.
    return (marked || word.size() == 6 || word.size() == 8) && dttos(word.c_str()) != 0;
}

// "N/30" and "NET30", as they stand on most invoices; empty = no such word.
std::string joined_days(const std::string& word)
{
    // NET is tested before N, which it also starts with. "N/30" gives start 1, then 2 behind the
    // slash, and "30"; "NOW" leaves "OW", which is no number.
    size_t start = word.starts_with("NET") ? 3 : word.starts_with("N") ? 1 : 0;
    if (start && start < word.size() && word[start] == '/') ++start;
    return start && is_number(word.substr(start)) ? word.substr(start) : std::string();
}

// Larger counts are held at 65535; a bare cast would turn 65566 into 30.
u16 days(const std::string& word) { return u16(std::min(std::strtoul(word.c_str(), nullptr, 10), 65535ul)); }

constexpr u32 whole = 10000;  // in hundredths of a percent

// "2%", "1.5%", "2%10", "2/10", "2%/10": percent, and the days behind it when they are there.
bool read_discount(const std::string& word, term_struct& terms)
{
    const size_t mark = word.find_first_of("%/");
    if (mark == std::string::npos || mark == 0) return false;
    // "%/" counts as one mark: in "2%/10" mark is 1 and last_mark 2, which leaves "2" and "10".
    const size_t last_mark = word.compare(mark, 2, "%/") == 0 ? mark + 1 : mark;
    const std::string percent = word.substr(0, mark), rest = word.substr(last_mark + 1);
    if (percent.find_first_not_of("0123456789.") != std::string::npos) return false;
    if (!rest.empty() && !is_number(rest)) return false;
    // "2%" may stand without days, "2/" may not.
    if (word[last_mark] == '/' && rest.empty()) return false;
    // The half rounds to the nearest hundredth: "1.5" gives 150.5 and is stored as 150. "100"
    // gives 10000.5 and passes the limit below, "101" does not.
    const double hundredths = std::strtod(percent.c_str(), nullptr) * 100 + 0.5;
    if (hundredths > whole + 1) return false;  // nobody gives more than the whole price
    terms.discount = u32(hundredths);
    terms.discount_days = rest.empty() ? 0 : days(rest);
    return true;
}

std::vector<std::string> split(const uchar* text)
{
    std::vector<std::string> parts;
    std::string word;
    for (;; ++text) {
        const uchar c = *text;
        // A semicolon ends the words, because what follows is the remark, which read_terms copies
        // separately. "2% 10,net 30;call" gives 2%, 10, NET and 30.
        if (c == 0 || c == 255 || c == ';' || c == ' ' || c == ',') {
            if (!word.empty()) parts.push_back(word);
            word.clear();
            if (c != ' ' && c != ',') return parts;
        } else {
            word += char(c >= 'a' && c <= 'z' ? c - 32 : c);
        }
    }
}

void set_due(const std::string& word, term_struct& terms)
{
    terms.terms_flags |= TERMS_NET;
    if (is_date(word)) {
        terms.terms_flags |= TERMS_FIXED_DATE;
        // day_count has two meanings: a day number when TERMS_FIXED_DATE is set, otherwise the
        // days after the invoice. Whoever reads it must look at the flag first.
        terms.day_count = dttos(word.c_str());
    } else {
        terms.day_count = days(word);
    }
}

bool names_due_day(const std::string& word) { return word == "NET" || word == "N" || word == "DUE"; }

// "2 %" is one word.
std::vector<std::string> joined_percents(std::vector<std::string> parts)
{
    // After an erase i stays, since the next word has moved into its place. A "%" at the very
    // start has nothing to join and remains a word.
    for (size_t i = 1; i < parts.size();)
        if (parts[i] != "%") {
            ++i;
        } else {
            if (parts[i - 1].back() != '%') parts[i - 1] += '%';
            parts.erase(parts.begin() + long(i));
        }
    return parts;
}

bool is_one_of(const std::string& word, std::initializer_list<const char*> all)
{
    return std::find(all.begin(), all.end(), word) != all.end();
}

// "50% down" is paid before, and "1.5% a month" comes on top: neither is taken off.
bool is_no_discount(const std::string& next, const std::string& behind)
{
    // IN alone is not enough, because "2% IN 10 DAYS" is a true discount; only "IN ADVANCE" rules
    // it out.
    return is_one_of(next, {"DOWN",    "DEPOSIT", "ADVANCE", "UPFRONT", "UP",      "PREPAID", "PREPAYMENT",
                            "WITH",    "ON",      "UPON",    "BEFORE",  "NOW",     "A",       "PER",
                            "MONTHLY", "LATE",    "FEE",     "CHARGE",  "FINANCE", "SERVICE", "INTEREST"}) ||
           (next == "IN" && behind == "ADVANCE");
}

// Cash that comes with the order or the goods is owed until then: so many words say so.
size_t cash_to_come(const std::string& word, const std::string& next, const std::string& behind)
{
    // Returns how many words the phrase takes, 3 or 0: "CASH ON DELIVERY" is 3, while CASH alone
    // is left to the table of words.
    if (!is_one_of(word, {"CASH", "CHECK", "COLLECT"})) return 0;
    const bool tells_time = is_one_of(behind, {"DELIVERY", "ADVANCE", "ORDER", "SHIPMENT", "ARRIVAL", "RECEIPT"});
    return tells_time && is_one_of(next, {"ON", "UPON", "IN", "WITH", "BEFORE"}) ? 3 : 0;
}

constexpr const char* on_receipt = "RECEIPT";

void read_terms(const uchar* text, term_struct& terms)
{
    std::memset(&terms, 0, sizeof terms);
    const std::vector<std::string> parts = joined_percents(split(text));
    // Gives an empty word past the end, so the rules can look ahead without checking bounds.
    const auto at = [&parts](size_t i) { return i < parts.size() ? parts[i] : std::string(); };
    std::string kept;
    const auto keep = [&kept](const std::string& word) {
        // A word that does not fit is dropped whole; the strict comparison leaves room for the
        // terminator that is copied at the end.
        if (kept.size() + word.size() + 1 < sizeof terms.words) kept += (kept.empty() ? "" : " ") + word;
    };
    for (size_t i = 0; i < parts.size(); ++i) {
        const std::string &word = parts[i], next = at(i + 1);
        // "Net cash 30 days" takes nothing off.
        const size_t due = i + (next == "CASH" ? 2 : 1);
        if (names_due_day(word) && (is_number(at(due)) || is_date(at(due)))) {
            set_due(at(due), terms);
            // i is set to the last word taken, and the loop steps past it.
            i = due;
            continue;
        }
        if (const std::string count = joined_days(word); !count.empty()) {
            set_due(count, terms);
            continue;
        }
        // A number alone is the days, too.
        if (is_number(word) && (next == "DAYS" || next == "DAY" || parts.size() == 1)) {
            set_due(word, terms);
            ++i;
            continue;
        }
        // "DUE 12/25" is a day, not 12 percent within 25 days.
        const bool is_day = i > 0 && names_due_day(parts[i - 1]) && word.find('/') != std::string::npos;
        // read_discount stands last because it writes into terms as soon as it succeeds.
        if (!is_day && !is_no_discount(next, at(i + 2)) && read_discount(word, terms)) {
            size_t last = i + 1;  // "2% cash discount within 10 days"
            while (is_one_of(at(last), {"CASH", "DISCOUNT", "IF", "PAID", "WITHIN", "IN"})) ++last;
            // Only a bare "2%" looks for its days further on; "2/10" has brought its own. Without
            // a number i stays, so the words passed over are still read by the other rules. "2% 10
            // NET 30" gives discount 200 and 10 days here, then NET with 30.
            if (word.back() != '%' || !is_number(at(last))) continue;
            terms.discount_days = days(at(last));
            i = last + (at(last + 1) == "DAYS");
            continue;
        }
        if (const size_t count = cash_to_come(word, next, at(i + 2))) {
            // Cash on delivery becomes the same flag as COD. The other phrases stay as free words,
            // since CASH from the table would mark the invoice as paid at once.
            if (at(i + 2) == "DELIVERY")
                terms.terms_flags |= TERMS_ON_RECEIPT;
            else
                for (size_t n = 0; n < count; ++n) keep(parts[i + n]);
            i += count - 1;
            continue;
        }
        // A customer who pays by "credit card" is sent invoices, not credit memos.
        if (next == "CARD" && (word == "CREDIT" || word == "DEBIT" || word == "GIFT")) {
            terms.terms_flags |= word == "CREDIT" ? TERMS_CARD : word == "DEBIT" ? TERMS_DEBIT_CARD : TERMS_GIFT_CARD;
            ++i;
            continue;
        }
        const Word* known =
            std::find_if(std::begin(words), std::end(words), [&](const Word& w) { return word == w.text; });
        if (known != std::end(words)) terms.terms_flags |= known->flags;
        // RECEIPT sets its flag and is kept as well, so that "DUE ON RECEIPT" comes back as it was
        // typed.
        if (known == std::end(words) || word == on_receipt) keep(word);
    }
    // Payment at once overrules days typed beside it: "CASH NET 30" keeps no NET and no days.
    if (terms.terms_flags & paid_at_once) {
        terms.terms_flags &= ~(TERMS_NET | TERMS_FIXED_DATE);
        terms.day_count = 0;
    }
    std::memcpy(terms.words, kept.c_str(), kept.size() + 1);
    const int remark = srhc(text, ';');
    if (remark) cpn(text + remark, terms.remark, sizeof terms.remark - 1);
}

std::string percent_text(u32 hundredths)
{
    char text[24];
    // The shorter format ignores the second number: 200 gives "2%", 205 "2.05%", and 150 first
    // "1.50", then "1.5%".
    std::snprintf(text, sizeof text, hundredths % 100 ? "%u.%02u" : "%u", hundredths / 100, hundredths % 100);
    std::string result = text;
    if (hundredths % 100 && result.back() == '0') result.pop_back();
    return result + "%";
}

// The words that mean something come first: a text that must be cut loses the free words before them.
std::string text_of(const term_struct& terms, size_t room)
{
    std::vector<std::string> parts;
    if (terms.discount || terms.discount_days) {
        parts.push_back(percent_text(terms.discount));
        if (terms.discount_days) parts.back() += " " + std::to_string(terms.discount_days);
    }
    if (terms.terms_flags & TERMS_FIXED_DATE)
        parts.push_back("NET " + std::string(reinterpret_cast<const char*>(stodt(terms.day_count))));
    else if (terms.terms_flags & TERMS_NET)
        parts.push_back("NET " + std::to_string(terms.day_count));
    std::string result;
    for (const std::string& part : parts) result += (result.empty() ? "" : " ") + part;
    const std::string free_words = reinterpret_cast<const char*>(terms.words);
    const std::string remark = terms.remark[0] ? ";" + std::string(reinterpret_cast<const char*>(terms.remark)) : "";
    const auto has_room = [&] { return result.size() + 1 + free_words.size() + remark.size() <= room; };
    // If RECEIPT stands among the free words and they fit so far, COD is left out below, as it
    // would say the same twice.
    const bool says_on_receipt = free_words.find(on_receipt) != free_words.npos && has_room();
    for (const Word& word : shown) {
        if (!(terms.terms_flags & word.flags) || (says_on_receipt && word.flags == TERMS_ON_RECEIPT)) continue;
        // CHECK sets the cash bit too, so only the more exact word is shown.
        if (word.flags == TERMS_CASH && terms.terms_flags & TERMS_CHECK) continue;
        result += (result.empty() ? "" : ",") + std::string(word.text);
    }
    if (!free_words.empty() && has_room()) result += (result.empty() ? "" : " ") + free_words;
    result += remark;
    if (result.size() > room) {
        // Cuts at the last separator within room: "NET 30;CALL FIRST" with room 10 becomes "NET
        // 30".
        const size_t end = result.find_last_of(" ,;", room);
        result.resize(end == std::string::npos ? room : end);
    }
    return result;
}

}  // namespace

// Mode 0 parses text into terms first; in other modes terms must already be filled and text is not
// read. Without out or size it does no more than that.
uchar* cvterms(u16 mode, ctext text, term_struct* terms, uchar* out, u16 size)
{
    if (mode == 0) read_terms(text, *terms);
    if (!out || !size) return out;
    const std::string shown_text = text_of(*terms, size - 1u);
    std::memcpy(out, shown_text.c_str(), shown_text.size() + 1);
    return out;
}

uchar* termtb(u32 code, uchar* out)
{
    if (!out) out = krt_result_text();
    *out = 0;
    if (!code) return out;
    term_struct terms{};
    terms.day_count = u16(code);
    // The upper half of code holds the flags, the lower half the days: 30 alone gives "NET 30".
    // Days imply NET unless a flag says paid at once.
    terms.terms_flags = code >> 16;
    if (terms.day_count && !(terms.terms_flags & paid_at_once)) terms.terms_flags |= TERMS_NET;
    return cvterms(1, "", &terms, out, 40);
}

uchar* get_duedate(const term_struct* terms, uchar* date)
{
    const u16 invoiced = dttos(date);
    u16 due = invoiced;
    if (terms->terms_flags & TERMS_FIXED_DATE)
        due = terms->day_count;
    else if (!(terms->terms_flags & (TERMS_CASH | TERMS_ON_RECEIPT | TERMS_CARD)))
        due = u16(std::min(65535, invoiced + terms->day_count));
    // An invoice date that cannot be read is left as it stands, unless the terms name a fixed
    // date, which needs none.
    if (invoiced || terms->terms_flags & TERMS_FIXED_DATE) cpn(stodt2000(due), date, 8);
    return date;
}

void calc_discount(const term_struct* terms, ctext invoice_date, ctext payment_date, double* rate)
{
    *rate = 0;
    if (!terms->discount) return;
    const int waited = int(dttos(payment_date)) - int(dttos(invoice_date));
    // The last day still counts: with 10 days, a payment after 10 gets the discount and after 11
    // does not. Zero days means no limit. A discount of 200 becomes the rate 0.02.
    if (terms->discount_days && waited > terms->discount_days) return;
    *rate = terms->discount / double(whole);
}
