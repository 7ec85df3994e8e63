// Old lines of a document against its new ones, order by order.
#include "redrawing.h"
#include "rec/seed_po.h"

namespace seed
{

using namespace document;

Redrawing::Redrawing(u16 dbcur, Draws by, DMA document, const Drawn& before, const Drawn& now, bool may_close)
    : dbcur_(dbcur), by_(by), document_(document), may_close_(may_close)
{
    for (const auto& [order, lines] : before) all_[order].before = lines;
    for (const auto& [order, lines] : now) all_[order].now = lines;
}

DrawResult Redrawing::draw_on(MMD* order, Exchange& exchange) const
{
    exchange.unanswered = nullptr;
    if (exchange.before == exchange.now) return {};
    DrawResult result;
    if (!exchange.before.empty()) {
        result = give_back(order, by_, exchange.before, exchange.back, document_);
        if (!result.asks.empty()) exchange.unanswered = &exchange.back;
    }
    const bool asks_to_open = by_ == Draws::invoice;  // all of it has come on another order, or not at all
    if (exchange.unanswered || (exchange.now.empty() && !asks_to_open)) return result;
    const std::vector<DrawResult::Place> former = std::move(result.given_back_to);
    result = draw(order, by_, exchange.now, exchange.anew, may_close_, document_, former);
    if (!result.asks.empty()) exchange.unanswered = &exchange.anew;
    return result;
}

std::string Redrawing::ask(Answered& clerk)
{
    std::string remarks;
    char reopens = 0;  // one answer for all of its orders
    const auto remark = [&](const std::string& words) { remarks += (remarks.empty() ? "" : "\r") + words; };
    for (auto& [address, exchange] : all_) {
        const Record order(rcredf(dbcur_, address, gbl->pofile[dbcur_]));
        for (;;) {
            const Record copy = copy_of(order);
            const DrawResult result = copy ? draw_on(copy, exchange) : DrawResult();
            if (exchange.unanswered) {
                const bool is_about_all = result.asks == reopens_orders;
                const char answer = is_about_all && reopens                                       ? reopens
                                    : yesno(MSGF_BOX | MSGF_QUESTION, result.asks.c_str()) & 0xFF ? 'Y'
                                                                                                  : 'N';
                if (is_about_all) reopens = answer;
                *exchange.unanswered += answer;
                continue;
            }
            if (result.stays_closed && !exchange.before.empty())  // the rest may never come
                remark("Contract " + text_in(order, rec::seed_po::number) +
                       " stays closed. Is more to come, take 1 out of its codes.");
            if (!result.tells.empty()) remark(result.tells);
            break;
        }
    }
    cpn(answers().c_str(), clerk.answers, sizeof clerk.answers - 1);
    return remarks;
}

// "Y,YN;" for each order, in their order.
std::string Redrawing::answers() const
{
    std::string answers;
    for (const auto& [order, exchange] : all_) answers += exchange.back + "," + exchange.anew + ";";
    return answers;
}

void Redrawing::take_answers(ctext answers)
{
    std::string rest(answers.whole());
    for (auto& [order, exchange] : all_)
        for (const auto& [part, end] : {std::pair{&exchange.back, ','}, std::pair{&exchange.anew, ';'}}) {
            const size_t length = std::min(rest.find(end), rest.size());
            *part = rest.substr(0, length);
            rest.erase(0, length + 1);
        }
}

bool Redrawing::is_overtaken(const char* word)
{
    for (auto& [address, exchange] : all_) {
        const Record order(rcredf(dbcur_, address, gbl->pofile[dbcur_])), copy = copy_of(order);
        if (copy) draw_on(copy, exchange);
        if (!exchange.unanswered) continue;
        const std::string text =
            word + (" " + text_in(order, 1)) + " has changed meanwhile. Nothing was filed: file it again.";
        message(MSGF_TIMED, text.c_str());
        return true;
    }
    return false;
}

static std::set<DMA> lots_on(MMD* order)
{
    std::set<DMA> lots;
    for (u16 line = 1; line <= rllin(order, rec::seed_po::lot); ++line)
        lots.insert(rlget(order, rec::seed_po::lot, line));
    return lots;
}

bool Redrawing::carry_out(const std::function<bool(const On&)>& then)
{
    for (auto& [address, exchange] : all_) {
        Record order;
        if (!hold_other(dbcur_, address, order)) return false;
        if (!order) continue;
        const Record before = copy_of(order);
        draw_on(order, exchange);
        if (!then({address, order, exchange.before != exchange.now}) || !list_expected(dbcur_, order, before))
            return false;
        std::set<DMA> changed;  // lines without a lot take the one that came, and lose it when that is taken back
        std::ranges::set_symmetric_difference(lots_on(before), lots_on(order), std::inserter(changed, changed.end()));
        if (!list_lots(dbcur_, order, changed)) return false;
    }
    return true;
}

Record order_without(u16 dbcur, DMA address, Draws by, const Drawn& drawn, DMA document)
{
    Record order(rcredf(dbcur, address, rec::seed_po::file));
    const auto its = drawn.find(address);
    if (order && its != drawn.end())
        give_back(order, by, its->second, std::string(its->second.size() + 1, 'Y'), document);
    return order;
}

}  // namespace seed
