// Old lines of a document against its new ones, order by order.
#include "redrawing.h"
#include <sstream>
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

DrawResult Redrawing::draw_on(MMD* order, const Exchange& exchange) const
{
    if (exchange.before == exchange.now) return {};
    return draw(order, by_, exchange.now, exchange.answers, may_close_, document_);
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
            if (!result.asks.empty()) {
                const bool is_about_all = result.asks == reopens_orders;
                const char answer = is_about_all && reopens                                       ? reopens
                                    : yesno(MSGF_BOX | MSGF_QUESTION, result.asks.c_str()) & 0xFF ? 'Y'
                                                                                                  : 'N';
                if (is_about_all) reopens = answer;
                exchange.answers += answer;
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

// "YN;" for each order, in their order.
std::string Redrawing::answers() const
{
    std::string answers;
    for (const auto& [order, exchange] : all_) answers += exchange.answers + ";";
    return answers;
}

void Redrawing::take_answers(ctext answers)
{
    std::istringstream all{std::string(answers.whole())};
    for (auto& [order, exchange] : all_) std::getline(all, exchange.answers, ';');
}

bool Redrawing::is_overtaken(const char* word)
{
    for (auto& [address, exchange] : all_) {
        const Record order(rcredf(dbcur_, address, gbl->pofile[dbcur_])), copy = copy_of(order);
        if (!copy || draw_on(copy, exchange).asks.empty()) continue;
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

Record order_without(u16 dbcur, DMA address, Draws by, DMA document)
{
    Record order(rcredf(dbcur, address, rec::seed_po::file));
    if (order && document) draw(order, by, {}, "N", false, document);
    return order;
}

}  // namespace seed
