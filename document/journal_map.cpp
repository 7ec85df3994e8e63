// What a document posts, line by line, and how funds share in the money it moved.
#include <cmath>
#include <numeric>
#include "posted.h"
#include "layouts.h"
#include "unwritten.h"

namespace document
{

u16 JournalMap::add(i64 amount, const GL& account, DMA owner)
{
    lines_.push_back({amount, account});
    owners_.push_back(owner);
    return u16(lines_.size());
}

void JournalMap::add(MMD* document, int field, u16 document_line, i64 amount, const GL& account, DMA owner)
{
    fdput(document, field, document_line, std::to_string(add(amount, account, owner)).c_str());
}

i64 JournalMap::sum() const
{
    i64 sum = 0;
    for (const TMS_line& line : lines_) sum += line.amount;
    return sum;
}

void JournalMap::turn_around()
{
    for (TMS_line& line : lines_) line.amount = -line.amount;
}

// Balances are kept as sums: one that went over the end of its number would never be right again.
static constexpr i64 most_cents = 1'000'000'000'000'000;

static bool is_too_large(const TMS_line& line) { return line.amount > most_cents || line.amount < -most_cents; }

DMA JournalMap::file(const Heading& heading, const Posted* m) const
{
    if (std::any_of(lines_.begin(), lines_.end(), is_too_large)) {
        fremod(heading.before);
        tell_unfiled(m, "An amount is larger than any money");
        return 0;
    }
    expects(!sum(), "an entry adds up to zero");
    expects(heading.day && heading.kind, "an entry has a day, and is of a kind");
    expects(heading.document, "an entry names its document");
    std::vector<TMS_line> lines = lines_;
    lines.push_back({0, GL{{END_OF_MAP}, 0, 0, 0, 0, 0}});
    TMS map{};
    map.name = heading.name;
    map.document = heading.document;
    map.flags = heading.flags;
    map.date = heading.day;
    map.type = heading.kind;
    map.lines = lines.data();
    map.previous = heading.before;
    const u16 dbcur = heading.dbcur;
    return trnfil_owned(dbcur, gbl->tjfile[dbcur], &map, owners_.data(), u16(owners_.size()));
}

FundShares JournalMap::funds_owing(u16 total) const
{
    if (!total || total > lines_.size()) return {};
    const auto& [all, owed] = line(total);
    if (owed.pc1) return {{owed.pc1, all}};
    FundShares shares;
    i64 of_none = all;
    for (size_t i = total; i < lines_.size(); ++i)
        if (const auto& [amount, own] = lines_[i]; amount && own.pc1 && own.gl == owed.gl) {
            shares[own.pc1] += amount;
            of_none -= amount;
        }
    if (of_none) shares[0] = of_none;
    return shares;
}

FundShares funds_owing(MMD* entry, u16 total)
{
    JournalMap filed;
    for (u16 line = 1; line <= fdlin(entry, rec::tj::amount); ++line)
        filed.add(s8btd(fdget(entry, rec::tj::amount, line)),
                  {{rlget(entry, rec::tj::account, line)}, rlget(entry, rec::tj::pc, line), 0, 0, 0, 0});
    return filed.funds_owing(total);
}

static i64 sum_of(const FundShares& shares)
{
    return std::accumulate(shares.begin(), shares.end(), i64(0),
                           [](i64 sum, const auto& share) { return sum + share.second; });
}

// The amount may be another one, but for the cent that somebody has to take.
static bool is_shared_alike(const FundShares& paid_by, const FundShares& now)
{
    const auto same_fund = [](const auto& a, const auto& b) { return a.first == b.first; };
    if (!std::equal(paid_by.begin(), paid_by.end(), now.begin(), now.end(), same_fund)) return false;
    const double scale = double(sum_of(now)) / double(sum_of(paid_by));
    return paid_by.size() < 2 || std::all_of(paid_by.begin(), paid_by.end(), [&](const auto& share) {
               return std::abs(double(share.second) * scale - double(now.at(share.first))) <= 1 + std::abs(scale);
           });
}

bool refuses_other_funds(const Posted& m, const FundShares& paid_by, const FundShares& now)
{
    if (paid_by == now || is_shared_alike(paid_by, now)) return false;
    tell_unfiled(&m, "Document is paid by other funds. You should un-pay it first");
    return true;
}

static u16 line_owed(const DocumentSlots& at, MMD* document)
{
    const i16 total = sbtos(fdget(document, at.total_line, 1));
    return u16(total > 0 || !at.cash_line ? total : sbtos(fdget(document, at.cash_line, 1)));
}

// Goods and their costs may be of any fund: nobody is paid for those.
void Posted::note_payers()
{
    paid_by.reset();
    const DocumentSlots& at = document_slots(dbcur, block.record->MMD_RCD->RCD_fl);
    if (block.entry && block.IsFundAccounting && at.payments && at.total_line && rllin(block.record, at.payments))
        paid_by = funds_owing(block.entry, line_owed(at, block.record));
}

static bool leaves_payer(const Posted& m, const JournalMap& map)
{
    if (!m.paid_by || m.has_new_owner) return false;
    MMD* const document = m.block.record;
    const DocumentSlots& at = document_slots(m.dbcur, document->MMD_RCD->RCD_fl);
    return refuses_other_funds(m, *m.paid_by, map.funds_owing(line_owed(at, document)));
}

DMA JournalMap::file(Posted& m, u16 day, u16 flags)
{
    const bool second = flags & TJ_SECOND;
    if (!second && leaves_payer(m, *this)) return 0;
    const Entries entries(m);
    if (!expects(entries.list(), "a document has a place for its entries")) return 0;
    const DMA document = entries.list()->MMD_RCD->RCD_mlDMA;
    Heading heading{m.dbcur, day, m.kind.entry_kind, rlget(nullptr, m.pmt.p_NM, 0), document, flags};
    JournalMap all = *this;  // no reversal turns that around
    if (!second) {
        m.post_further(all);
        heading.before = std::exchange(m.block.entry, nullptr);
    }
    const DMA entry = all.file(heading, &m);
    if (entry)
        rlput(entries.list(), POSTED_ENTRIES, second ? std::max<u16>(2, u16(entries.count() + 1)) : u16(1), entry);
    m.block.entry_address = entry;
    return entries.write() ? entry : 0;
}

// What is added to a document on file stands where its last line does, which says what all of it comes to. No other centre
// gets a part of it because a word was corrected.
static DMA centre_on_file(MMD* entry)
{
    const u16 lines = fdlin(entry, rec::tj::amount);
    for (u16 line = 1; line <= lines; ++line)
        if (!rlget(entry, rec::tj::pc, line)) return 0;
    return rlget(entry, rec::tj::pc, lines);
}

GL centres_of(const Posted& m)
{
    GL header{};
    if (on_screen(m.pmt.p_PC)) {
        DMA* const parts[] = {&header.pc1, &header.pc2, &header.pc3, &header.pc4, &header.job};
        for (u16 i = 0; i < std::size(parts); ++i) *parts[i] = rlget(nullptr, u16(m.pmt.p_PC + i), 0);
    }
    if (!header.pc1) header.pc1 = m.block.entry ? centre_on_file(m.block.entry) : gbl->G_default_PC.load();
    return header;
}

Placing::Placing(const Posted& m, const GL& total) : centres_(centres_of(m))
{
    const u16 head = m.pmt.p_PC;
    const bool is_typed = on_screen(head) && m.block.typed_on.test(head) && rlget(nullptr, head, 0);
    if (m.block.entry && is_typed) corrected_ = total.pc1;
}

GL with_centres(const GL& centres, GL account, DMA corrected)
{
    if (corrected && account.pc1 == corrected) account.pc1 = account.pc2 = account.pc3 = account.pc4 = 0;
    if (!account.pc1) account.pc1 = centres.pc1;
    if (!account.pc2) account.pc2 = centres.pc2;
    if (!account.pc3) account.pc3 = centres.pc3;
    if (!account.pc4) account.pc4 = centres.pc4;
    if (!account.job) account.job = centres.job;
    return account;
}

// ---- Funds

namespace
{

// Money that belongs to a fund but was posted on the same account without one.
class Moves
{
public:
    void add(DMA account, DMA fund, i64 amount)
    {
        for (Move& move : moves_)
            if (move.account == account && move.fund == fund) {
                move.amount += amount;
                return;
            }
        moves_.push_back({account, fund, amount});
    }

    void post(JournalMap& map) const
    {
        for (const Move& move : moves_)
            if (move.amount) map.add(move.amount, {{move.account}, move.fund, 0, 0, 0, 0});
        Moves back;
        for (const Move& move : moves_) back.add(move.account, 0, -move.amount);
        for (const Move& move : back.moves_)
            if (move.amount) map.add(move.amount, {{move.account}, 0, 0, 0, 0, 0});
    }

private:
    struct Move {
        DMA account, fund;
        i64 amount;
    };
    std::vector<Move> moves_;  // in the order of first appearance
};

struct Weight {
    DMA fund;
    i64 amount;
};

// As the invoice has shared out what is owed of it; empty: it hasn't.
std::vector<Weight> funds_owed(MMD* entry, i16 total)
{
    std::vector<Weight> weights;
    if (total <= 0) return weights;
    const DMA account = rlget(entry, rec::tj::account, u16(total));
    i64 rest = s8btd(fdget(entry, rec::tj::amount, u16(total)));
    for (u16 line = u16(total + 1); line <= fdlin(entry, rec::tj::amount); ++line) {
        const DMA fund = rlget(entry, rec::tj::pc, line);
        if (!fund || rlget(entry, rec::tj::account, line) != account) continue;
        const i64 amount = s8btd(fdget(entry, rec::tj::amount, line));
        weights.push_back({fund, amount});
        rest -= amount;
    }
    if (!weights.empty() && rest) weights.push_back({0, rest});
    return weights;
}

// The funds of an invoice's own lines. Freight and tax without a fund follow them in proportion; freight that has one
// is paid by that.
std::vector<Weight> weights_on(MMD* invoice, const DocumentSlots& at, const Record& entry, i16 total, bool is_own)
{
    std::vector<Weight> weights;
    if (!entry) return weights;
    const auto fund_of = [&](int number) { return number > 0 ? rlget(entry, rec::tj::pc, u16(number)) : DMA(0); };
    const auto amount_of = [&](i16 number) { return s8btd(fdget(entry, rec::tj::amount, u16(number))); };
    if (fund_of(total)) return weights;
    if (const std::vector<Weight> owed = funds_owed(entry, total); !owed.empty()) return owed;
    if (is_own && rllin(invoice, POSTED_ENTRIES) > 1) return {{fund_of(1), amount_of(total)}};
    for (u16 line = 1; line <= fdlin(invoice, at.line); ++line) {
        const i16 number = sbtos(fdget(invoice, at.line, line));
        if (number > 0) weights.push_back({fund_of(number), amount_of(number)});
    }
    const i16 freight = at.freight ? sbtos(fdget(invoice, at.freight, 1)) : i16(0);
    if (const DMA fund = fund_of(freight)) weights.push_back({fund, amount_of(freight)});
    return weights;
}

std::vector<Weight> weights_of(u16 dbcur, const FundedLine& paid)
{
    const Record invoice(rcred(dbcur, paid.document));
    if (!invoice) return {};
    const DocumentSlots& at = document_slots(dbcur, invoice->MMD_RCD->RCD_fl);
    if (paid.owed.empty())
        return weights_on(invoice, at, entry_of(dbcur, invoice), sbtos(fdget(invoice, at.total_line, 1)), false);
    std::vector<Weight> all;  // a farmer may have brought hay for several funds
    for (const auto& [entry, total] : paid.owed)
        for (const Weight& one : weights_on(invoice, at, Record(rcred(dbcur, entry)), i16(total), true))
            all.push_back(one);
    return all;
}

// Cuts an amount by weight so that the pieces add up to it, to the cent. With what was cut before they add up, too.
template <class Take>
void cut(i64 amount, const std::vector<Weight>& weights, Take take, i64 before = 0)
{
    i64 total = 0, passed = 0, given = 0;
    for (const Weight& weight : weights) total += weight.amount;
    if (!total) return;
    const auto passed_of = [&](i64 all) { return i64(std::round(double(all) * double(passed) / double(total))); };
    for (const Weight& weight : weights) {
        passed += weight.amount;
        const i64 so_far = passed_of(before + amount) - passed_of(before);
        if (weight.fund) take(weight.fund, so_far - given);
        given = so_far;
    }
}

// Freight is paid for what comes, not for what goes back beside it.
std::vector<Weight> carried(std::vector<Weight> lines, i64 freight)
{
    const auto goes_back = [freight](const Weight& line) { return (line.amount < 0) != (freight < 0); };
    if (!std::ranges::all_of(lines, goes_back)) std::erase_if(lines, goes_back);
    return lines;
}

// Money beside a document's own lines belongs to their funds, and so does what is owed in all.
struct Shares {
    Moves moves;
    std::vector<Weight> owed;

    void follow(const TMS_line& beside, const std::vector<Weight>& lines)
    {
        if (beside.account.pc1) return owed.push_back({beside.account.pc1, beside.amount});
        i64 of_none = beside.amount;
        cut(beside.amount, lines, [&](DMA fund, i64 part) {
            moves.add(beside.account.gl, fund, part);
            owed.push_back({fund, part});
            of_none -= part;
        });
        owed.push_back({0, of_none});
    }

    void take_total(const TMS_line& total)
    {
        if (!total.account.pc1)
            cut(total.amount, owed, [&](DMA fund, i64 part) { moves.add(total.account.gl, fund, part); });
    }
};

}  // namespace

void add_fund_lines(Posted& m, JournalMap& map, const std::vector<FundedLine>& lines, const GL& cash)
{
    if (m.block.IsFundAccounting) add_fund_lines(m.dbcur, map, lines, cash);
}

void add_fund_lines(u16 dbcur, JournalMap& map, const std::vector<FundedLine>& lines, const GL& cash)
{
    if (cash.pc1) return;
    Moves moves;
    for (const FundedLine& line : lines) {
        const i64 loose_discount = line.discount_account.pc1 ? 0 : line.discount;
        if (const DMA fund = line.account.pc1) {
            moves.add(cash.gl, fund, -line.amount - line.discount);
            moves.add(line.discount_account.gl, fund, loose_discount);
            continue;
        }
        const std::vector<Weight> weights = weights_of(dbcur, line);
        const auto pay = [&](DMA fund, i64 part) {
            moves.add(cash.gl, fund, -part);
            moves.add(line.account.gl, fund, part);
        };
        cut(line.amount, weights, pay, line.before);
        cut(line.discount, weights, [&](DMA fund, i64 part) {
            moves.add(cash.gl, fund, -part);
            if (loose_discount) moves.add(line.discount_account.gl, fund, part);
        });
    }
    moves.post(map);
}

bool keeps_funds(MMD* company)
{
    uchar funds[100];
    return ucl(get_pref(company, 0, "FUND ACCOUNTING", funds))[0] == 'Y';
}

void add_fund_lines(u16 dbcur, JournalMap& map, MMD* company, MMD* invoice)
{
    if (!keeps_funds(company)) return;
    const DocumentSlots& at = document_slots(dbcur, invoice->MMD_RCD->RCD_fl);
    const auto named = [&](int field, u16 line) -> TMS_line {
        const i16 number = field ? sbtos(fdget(invoice, field, line)) : i16(0);
        return number > 0 ? map.line(u16(number)) : TMS_line{};
    };
    Shares shares;
    std::vector<Weight> all, taxed;
    for (u16 line = 1; line <= fdlin(invoice, at.line); ++line) {
        const TMS_line own = named(at.line, line);
        const DMA fund = own.account.pc1;
        all.push_back({fund, own.amount});
        const bool shares_tax = !at.taxable || is_taxed(fdget(invoice, at.taxable, line));
        taxed.push_back({fund, shares_tax ? own.amount : 0});
        for (const int field : {at.cost, at.stock})
            if (const TMS_line cost = named(field, line); fund && cost.amount && !cost.account.pc1)
                shares.moves.add(cost.account.gl, fund, cost.amount);
    }
    shares.owed = all;
    const TMS_line freight = named(at.freight, 1);
    shares.follow(freight, carried(all, freight.amount));
    shares.follow(named(at.tax, 1), taxed);
    for (const int field : {at.total_line, at.cash_line}) shares.take_total(named(field, 1));
    shares.moves.post(map);
}

void add_fund_lines(JournalMap& map, MMD* company, u16 total)
{
    if (!keeps_funds(company)) return;
    Shares shares;
    const auto is_own = [&map](u16 number) { return number == 1 || map.line(number).account.pc1; };
    for (u16 number = 1; number < total; ++number)
        if (is_own(number)) shares.owed.push_back({map.line(number).account.pc1, map.line(number).amount});
    const std::vector<Weight> lines = shares.owed;
    for (u16 number = 1; number < total; ++number)
        if (!is_own(number)) shares.follow(map.line(number), lines);
    shares.take_total(map.line(total));
    shares.moves.post(map);
}

}  // namespace document
