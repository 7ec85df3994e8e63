// Lines priced for their customer.
#include "priced_lines.h"
#include "client_prices.h"
#include "../document/doubled_line.h"
#include "../document/proposals.h"
#include "party_heads.h"
#include "sold.h"
#include "layouts.h"
#include "rec/aux.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"

namespace trade
{

// ---- Whose lines they are

DMA PricedLines::party() const { return rlget(nullptr, c_.p_NM, 0); }

Record PricedLines::customer() const { return partner_of(m_.dbcur, party(), rec::name::customer); }

void PricedLines::show_one_time_address(u16 address, u16 shown) const
{
    if (party()) return;
    std::string text(ctext(text_of(address)).whole());
    for (size_t at; (at = text.find('\xFF')) != text.npos;) text.replace(at, 1, ", ");
    set(shown, text.c_str());
}

Record PricedLines::item_at(u16 line) const
{
    const DMA link = DatabaseIsSeedCompany() ? 0 : rlget(nullptr, c_.p_IN, line);  // there it names a variety
    return Record(link ? rcredf(m_.dbcur, link, gbl->invfile[m_.dbcur]) : nullptr);
}

// ---- Prices and amounts

Quantity PricedLines::counted(u16 line) const { return quantity_in(text_of(c_.p_QO, line)); }
Quantity PricedLines::priced_for(u16 line) const
{
    return is_blank(text_of(c_.p_QO, line)) ? counted(line) : quantity_in(text_of(c_.p_QO, line));
}
UnitPrice PricedLines::price_at(u16 line) const { return document::price_at(c_.p_UP, line); }
void PricedLines::put_price(u16 line, UnitPrice price, ctext zero) { document::put_price(c_.p_UP, line, price, zero); }

void PricedLines::show_amount(u16 line)
{
    if (!on_screen(c_.p_XP)) return;
    const bool counts = m_.pws->G_prompt == c_.p_QO || m_.pws->G_prompt == c_.p_ND;
    if (counts && was_typed_before(c_.p_XP, line)) return price_from_amount(line);
    put_cents(c_.p_XP, line, price_of_all(price_at(line), counted(line)));
    note_proposed(c_.p_XP, line);
}

void PricedLines::price_from_amount(u16 line)
{
    const Quantity quantity = counted(line);
    take_sign(c_.p_XP, c_.p_UP, line, quantity);
    put_exact_price(c_.p_UP, line, price_of_one(cents_at(c_.p_XP, line), paid_for(quantity, text_of(c_.p_QO, line))));
}

void PricedLines::take_amount(u16 line)
{
    price_from_amount(line);
    show_amount(line);
    note_typed(c_.p_XP, line);
}

void PricedLines::propose_price(u16 line, UnitPrice price)
{
    put_price(line, price);
    note_proposed(c_.p_UP, line);
}

void PricedLines::place_price(u16 line, const PriceAnswer& answer)
{
    const uchar code = text_of(c_.p_KT, line)[0];
    if (code == PART_PRICED)
        put_cost(c_.p_KP, line, answer.price, "0");
    else if (code == KIT && !answer.price && !answer.is_listed)
        set_line(c_.p_UP, line, "");  // its parts say what it costs
    else if (code != PART_OF_WHOLE)
        propose_price(line, answer.price);
}

Goods PricedLines::leaving(u16 line) const
{
    Goods goods = linked_goods(c_.p_IN, line, m_.links_behind(c_.p_IN));
    goods.quantity = -counted(line);
    return goods;
}

// The other centres and the job come from where the first one does.
static GL completed(GL account, const GL& from)
{
    if (!account.gl) account.gl = from.gl;
    return account.pc1 ? account : with_centres(from, account);
}

GL PricedLines::income_of_line(u16 line, GL account) const
{
    account = completed(account, terms_.customer_income);
    if (!account.pc1) account.pc1 = centre_of_parts(leaving(line));
    return completed(account, terms_.income);
}

void PricedLines::set_line_account(u16 line, const GL& account)
{
    set_account(c_.p_AC, line, terms_.masked(account));
    note_proposed(c_.p_AC, line);
}

// What is in a kit is sold on the kit's line.
u16 PricedLines::sold_on(u16 line) const
{
    if (rlget(nullptr, c_.p_AC, line)) return line;
    while (line > 1 && is_kit_part(text_of(c_.p_KT, line)[0])) --line;
    return line;
}

std::array<PricedLines::GoodsColumn, 2> PricedLines::goods_columns() const
{
    return {{{c_.p_HC, cost_account}, {c_.p_HI, stock_account}}};
}

GL PricedLines::goods_account(MMD* item, const GoodsColumn& of, u16 line) const
{
    const GL sale = account_at(c_.p_AC, sold_on(line));
    return terms_.masked(account_of_item(item, of.of, m_.block.company_defaults, leaving(line), sale));
}

std::optional<GL> PricedLines::usual_goods_account(const GoodsColumn& of, u16 line) const
{
    const Record item = item_at(line);
    return item ? std::optional(goods_account(item, of, line)) : std::nullopt;
}

// Cost and stock stand where the sale does, and go along when that is said later.
void PricedLines::put_income(u16 line, const GL& account)
{
    std::vector<std::pair<u16, GoodsColumn>> following;
    for (u16 own = line; own == line || is_kit_part(text_of(c_.p_KT, own)[0]); ++own)
        for (const GoodsColumn& of : goods_columns())
            if (const std::optional<GL> usual = usual_goods_account(of, own);
                usual && account_text(account_at(of.column, own)) == account_text(*usual))
                following.emplace_back(own, of);
    put_account(c_.p_AC, line, account);
    for (const auto& [own, of] : following) put_goods_account(of.column, own, *usual_goods_account(of, own));
}

const TornelSteps* PricedLines::client() const
{
    if (!client_) client_ = tornel_steps();
    return *client_;
}

bool PricedLines::leaves_to_client(void (*TornelSteps::*step)()) const
{
    if (!client() || !is_blank(m_.pws->G_arg)) return false;
    (client()->*step)();
    return true;
}

PriceAnswer PricedLines::answer_for(u16 line, MMD* item, Quantity quantity) const
{
    return answer_for(line, item, quantity, text_of(c_.p_PC, line));
}

PriceAnswer PricedLines::answer_for(u16 line, MMD* item, Quantity quantity, ctext level) const
{
    const Record buyer = customer();
    const PriceQuestion asked{
        m_.dbcur, item, buyer, std::string(level.line()), quantity, terms_.after_discount, dttos(text_of(c_.p_DT))};
    SoldGroups only_now;
    if (client())
        return client()->price_line_tornel(
            {asked, c_, line, party(), terms_.price_level, groups_ ? *groups_ : only_now});
    PriceAnswer answer = price_for(asked);
    if (!was_typed(c_.p_PC, line)) give_back_as_paid(line, item, answer);
    return answer;
}

// Another item is sold for the same job, or for none: the job that was typed last is for the lines below it.
void PricedLines::set_income_account(u16 line, const PriceAnswer& answer)
{
    const GL before = account_at(c_.p_AC, line);
    GL account = income_of_line(line, answer.income);
    if (before.gl) account.job = before.job;
    set_line_account(line, account);
}

// The price, cost, account and tax of an item on a line. What was typed there by hand is replaced only when the item is
// new.
void PricedLines::price_line(u16 line, MMD* item, bool is_new)
{
    if (is_blank(text_of(c_.p_PC, line))) set_line(c_.p_PC, line, terms_.price_level);
    const Quantity quantity = priced_for(line);
    const PriceAnswer answer = answer_for(line, item, quantity);
    if (answer.is_special && is_new) message(MSGF_TIMED | MSGF_NOTE, "Using Special Price for this customer.");
    if (answer.level != text_in(nullptr, c_.p_PC, line)) {
        set_line(c_.p_PC, line, answer.level.c_str());
        note_proposed(c_.p_PC, line);
    }
    place_price(line, answer);

    const uchar code = text_of(c_.p_KT, line)[0];
    const bool priced_with_kit = code == PART_OF_WHOLE || code == PART_PRICED;
    if (on_screen(c_.p_UC) && (is_new || !was_typed(c_.p_UC, line))) {
        const bool costs_elsewhere = code == PART_OF_WHOLE || code == KIT;  // with its kit, or its parts
        const UnitPrice cost = costs_elsewhere ? UnitPrice() : cost_of(leaving(line));
        if (cost || (is_new && code != PART_OF_WHOLE)) put_cost(c_.p_UC, line, cost, "0");
        note_proposed(c_.p_UC, line);
    }
    if (!priced_with_kit && (is_new || !rlget(nullptr, c_.p_AC, line))) set_income_account(line, answer);
    if (!priced_with_kit && (is_new || is_blank(text_of(c_.p_TX, line)))) {
        const char letter[] = {taxed(terms_, item, answer), 0};
        set_line(c_.p_TX, line, letter);
        note_proposed(c_.p_TX, line);
    }
    item_placed(line, item, answer);
    show_amount(line);
    warn_of_shortage(item, quantity);
}

void PricedLines::price_again(u16 line)
{
    const Record item = item_at(line);
    const Keep same_item(is_priced_again_, true);
    if (item) price_line(line, item, false);
    if (m_.pws->G_prompt == c_.p_PC) warn_of_price_as_level(c_.p_PC, c_.p_UP, line);
}

char PricedLines::usual_tax(u16 line) const
{
    if (const Record item = item_at(line)) return taxed(terms_, item, answer_for(line, item, counted(line)));
    return is_paid_ahead(line) ? 'N' : terms_.usual_tax();
}

// A deposit is no sale, and lowers none where it is taken off. What follows on the next line is a sale again.
bool PricedLines::is_paid_ahead(u16 line) const
{
    return account_type(m_.dbcur, rlget(nullptr, c_.p_AC, line)) & rec::gl::f_prepayment;
}

void PricedLines::tax_as_booked(u16 line, const std::function<void()>& book)
{
    const bool was_usual = !rlget(nullptr, c_.p_IN, line) && is_taxed_as_usual(line);
    book();
    if (!was_usual || is_taxed_as_usual(line)) return;
    set_line(c_.p_TX, line, "");
    give_defaults(line);
    show_total();
}

GL PricedLines::usual_income(u16 line) const
{
    const Record item = item_at(line);
    const PriceAnswer answer = item ? answer_for(line, item, counted(line)) : PriceAnswer();
    return terms_.masked(income_of_line(line, answer.income));
}

bool PricedLines::is_taxed_as_usual(u16 line) const
{
    return !was_typed(c_.p_TX, line) && text_of(c_.p_TX, line)[0] == u8(usual_tax(line));
}

// What comes from file would pass for usual once somebody was named for a moment for whom it is: who pays no tax, say.
void PricedLines::keep_said(u16 column, u16 line)
{
    if (m_.block.record && !is_blank(text_of(column, line))) note_typed(column, line);
}

bool PricedLines::tax_elsewhere(const std::function<void()>& go_elsewhere)
{
    SoldGroups groups;
    const Keep counted(groups_, &groups);
    std::vector<u16> usual;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (is_taxed_as_usual(line))
            usual.push_back(line);
        else
            keep_said(c_.p_TX, line);
    go_elsewhere();
    bool has_changed = false;
    for (const u16 line : usual) {
        const std::string before = text_in(nullptr, c_.p_TX, line);
        set_line(c_.p_TX, line, "");
        give_defaults(line);
        has_changed |= text_in(nullptr, c_.p_TX, line) != before;
    }
    return has_changed;
}

std::vector<PricedLines::UsualLine> PricedLines::usual_lines() const
{
    std::vector<UsualLine> usual(lines());
    SoldGroups groups;
    const Keep counted(groups_, &groups);
    for (u16 line = 1; line <= usual.size(); ++line) {
        UsualLine& own = usual[line - 1u];
        own.tax = is_taxed_as_usual(line);
        own.account = !was_typed(c_.p_AC, line) && rlget(nullptr, c_.p_AC, line) &&
                      account_text(account_at(c_.p_AC, line)) == account_text(usual_income(line));
        own.was_usual = m_.block.record && has_usual_price(line);
        if (m_.block.record) continue;  // prices were agreed
        const std::optional<std::string> level = usual_level(line);
        own.level = !was_typed(c_.p_PC, line) && level && !cmpb(text_of(c_.p_PC, line), level->c_str());
        const bool is_unsaid =
            is_blank(text_of(c_.p_PC, line));  // what is made like a seed order, which keeps no level
        own.price = own.level || is_unsaid ? has_usual_price(line) : bears_own_price(line);
    }
    return usual;
}

// What he pays at the level that was typed for this line.
bool PricedLines::bears_own_price(u16 line) const
{
    const Record item = was_typed(c_.p_PC, line) ? item_at(line) : Record();
    return item && bears_price(line, answer_for(line, item, priced_for(line)).price);
}

bool PricedLines::has_usual_price(u16 line) const
{
    const Record item = item_at(line);
    if (!item) return false;
    return bears_price(line, answer_for(line, item, priced_for(line), ctext(terms_.price_level)).price);
}

std::optional<std::string> PricedLines::usual_level(u16 line) const
{
    const Record item = item_at(line);
    if (!item) return {};
    return answer_for(line, item, priced_for(line), ctext(terms_.price_level)).level;
}

void PricedLines::price_usual_lines(const std::vector<UsualLine>& before)
{
    SoldGroups groups;
    const Keep counted(groups_, &groups);
    for (u16 line = 1; line <= before.size(); ++line) {
        const UsualLine& own = before[line - 1u];
        if (own.tax)
            set_line(c_.p_TX, line, "");
        else
            keep_said(c_.p_TX, line);
        if (own.price) {
            if (own.level) set_line(c_.p_PC, line, "");
            price_again(line);
        } else if (own.level) {  // a price that was typed stays
            set_line(c_.p_PC, line, usual_level(line).value_or("").c_str());
        }
        if (own.account)
            put_sale(line, usual_income(line));
        else
            keep_said(c_.p_AC, line);
        if (own.tax) give_defaults(line);
    }
    for (u16 line = 1; line <= before.size(); ++line)
        if (before[line - 1u].was_usual && !has_usual_price(line)) return tell_prices_stay(line);
}

void PricedLines::tell_prices_stay(u16 line) const
{
    const std::string level = on_screen(c_.p_PC) ? usual_level(line).value_or("") : "";
    message(MSGF_TIMED, ("Prices stay as they were filed." +
                         (level.empty() ? "" : " For this customer's, type " + level + " under Level."))
                            .c_str());
}

void PricedLines::follow_day(const std::string& before)
{
    const std::string now = text_in(nullptr, c_.p_DT);
    if (m_.block.record || !lines() || dttos(before.c_str()) == dttos(now.c_str())) return;
    set(c_.p_DT, before.c_str());
    const std::vector<UsualLine> usual = usual_lines();
    set(c_.p_DT, now.c_str());
    price_usual_lines(usual);
    show_total();
}

i64 PricedLines::in_stock(MMD* item) const { return pieces_in_stock(item); }

void PricedLines::warn_of_shortage(MMD* item, Quantity quantity)
{
    if (!(gbl->G_environment & ENV_STOCK_CHECK) || !may_run_out(item) || m_.pws->G_auto_mode) return;
    if (takes_back() || quantity <= in_stock(item)) return;
    terms_.keep_short(item->MMD_RCD->RCD_mlDMA);
    message(MSGF_ATTENTION | MSGF_TIMED, "Insufficient quantity on hand");
}

i64 PricedLines::tax_by_rate() const
{
    SalesTotals totals;
    for (u16 line = 1; line <= fdlin(nullptr, c_.p_XP); ++line)
        if (is_taxed(text_of(c_.p_TX, line))) totals.taxable += cents_at(c_.p_XP, line);
    return totals.tax(terms_.tax_rate);
}

bool PricedLines::copies_typed_tax(i64 tax) const { return std::abs(tax - tax_by_rate()) > 1; }

// ---- Lines among others

static std::array<LineRun, 2> filled_columns(const kept_static& block, const sales_pmt& c)
{
    const std::span rows(block.rows, block.row_count);
    const auto links_behind = [rows](u16 column) {
        const auto row = std::ranges::find(rows, column, &Mapped::prompt);
        return row == rows.end() ? u16(0) : row->links_behind;
    };
    LineRun run{0xFFFF, 0};
    for (const u16 column :
         {c.p_QO, c.p_ND, c.p_IN, c.p_DS, c.p_UP, c.p_UC, c.p_XP, c.p_AC, c.p_TX, c.p_BOX, c.p_BOXED, c.p_MARK}) {
        if (!on_screen(column)) continue;
        run.first = std::min(run.first, column);
        run.last = std::max(run.last, u16(column + links_behind(column)));
    }
    LineRun kits{std::min(c.p_KT, c.p_KP), std::max(c.p_KT, c.p_KP)};
    if (c.p_PC > run.last) kits.first = std::min(kits.first, c.p_PC);   // memos have the levels there, too
    if (kits.first > run.first && kits.last < run.last) kits = {1, 0};  // nothing besides
    return {run, kits};
}

std::vector<LineRun> sold_columns(const kept_static& block, const sales_pmt& c)
{
    const auto [run, kits] = filled_columns(block, c);
    return whole_lines({run, kits});
}

u16 PricedLines::lines() const
{
    u16 count = 0;
    for (const LineRun& run : filled_columns(m_.block, c_)) count = std::max(count, line_count(run));
    return count;
}

void PricedLines::insert_line(u16 line)
{
    for (const LineRun& run : runs()) open_line(run, line);
}

void PricedLines::delete_line(u16 line)
{
    for (const LineRun& run : runs()) remove_line(run, line);
}

void PricedLines::empty_line(u16 line)
{
    for (const LineRun& run : runs()) clear_line(run, line);
}

void PricedLines::drop_lines()
{
    for (u16 line = lines(); line; --line) delete_line(line);
}

bool PricedLines::brings_lines(MMD* named, ctext number, DMA& lines_of, const std::string& document)
{
    const auto drop = [this](u16 line) {
        remove_parts(line);
        delete_line(line);
    };
    return trade::brings_lines(named, number, lines_of, {lines(), c_.p_IN, c_.p_DS, c_.p_KT, drop}, document);
}

void PricedLines::drop_card_words()
{
    for (u16 line = lines(); line; --line) {
        const std::string words = text_in(nullptr, c_.p_DS, line);
        const auto begins = [&words](const char* beginning) { return words.starts_with(beginning); };
        if (!rlget(nullptr, c_.p_IN, line) && std::ranges::any_of(card_words, begins)) delete_line(line);
    }
}

void PricedLines::copy_line(u16 line)
{
    for (const LineRun& run : runs()) double_columns(m_.block, run, line);
}

// What is opened among a kit's parts is one of them, whatever is typed there: those below it go on with the kit.
bool PricedLines::opens_part()
{
    PWS* const pws = m_.pws;
    const u16 line = pws->G_fldlin;
    const std::vector<LineRun> all = runs();
    const bool is_among = std::ranges::any_of(
        all, [pws](const LineRun& run) { return pws->G_prompt >= run.first && pws->G_prompt <= run.last; });
    const uchar code[] = {text_of(c_.p_KT, line)[0], 0};
    u16 kit = line;  // a part that was short when its kit went stands alone
    while (kit > 1 && is_kit_part(text_of(c_.p_KT, kit)[0])) --kit;
    const bool is_part = kit != line && text_of(c_.p_KT, kit)[0] == KIT;
    if (pws->G_action != EXIT_SPLIT_LINE || !is_among || !is_part || lines() >= most_) return false;
    pws->G_action = EXIT_NOTHING;
    pws->G_control |= GC_STAY;
    for (const LineRun& run : all) open_line(run, line);
    set_line(c_.p_KT, line, code);
    return true;
}

void PricedLines::double_line()
{
    if (opens_part()) return show_total();
    const std::vector<LineRun> all = runs();
    if (std::ranges::none_of(all, [this](const LineRun& run) { return wants_double(m_.pws, run); })) return;
    const u16 line = m_.pws->G_fldlin;
    u16 fresh = u16(line + 1);  // a kit goes with its parts, as many and at the same prices
    while (text_of(c_.p_KT, line)[0] == KIT && is_kit_part(text_of(c_.p_KT, fresh)[0])) ++fresh;
    const u16 copied = u16(fresh - line);
    if (lines() + copied > most_) {
        message(MSGF_TIMED, too_many_);
        return show_total();
    }
    for (u16 i = 0; i < copied; ++i) {
        for (const LineRun& run : all) copy_columns(m_.block, run, u16(line + i), u16(fresh + i));
        drop_machine(u16(fresh + i));
    }
    show_total();
}

// Another one may stand elsewhere.
void PricedLines::drop_machine(u16 line)
{
    const Goods machine = linked_goods(c_.p_IN, line, m_.links_behind(c_.p_IN));
    const Record item = machine.serial ? item_at(line) : Record();
    if (!item) return;
    DMA parts[] = {0, 0, usual_place()};
    for (u16 i = 0; i < m_.links_behind(c_.p_IN); ++i) rlput(nullptr, u16(c_.p_IN + 1 + i), line, parts[i]);
    set_line(c_.p_IN, line, item_text(m_.dbcur, item, parts).c_str());
    name_parts_again(line, std::array{machine.serial, machine.lot, machine.place});
}

bool PricedLines::is_beyond_last(u16 line)
{
    if (line <= most_) return false;
    message(MSGF_TIMED, too_many_);
    empty_line(line);
    go_to(m_.pws, m_.pws->G_prompt, most_);
    return true;
}

bool has_bare_quantity(const Kept& m, u16 quantity, u16 item, u16 words, u16 amount, u16 last, u16 stack)
{
    for (u16 line = 1; line <= last; ++line) {
        if (!decimals_in(text_of(quantity, line)) || m.block.sure) continue;
        const bool is_hay = on_screen(stack) && !is_blank(text_of(stack, line));  // its words say which, as "Alfalfa"
        const bool says_more =
            !is_blank(text_of(item, line)) || (!is_blank(text_of(words, line)) && !is_hay) || cents_at(amount, line);
        if (says_more) continue;
        const std::string lacks = is_hay ? " has no price" : " has only a quantity";
        if (user_agrees(("?Line " + std::to_string(line) + lacks + " - file anyway").c_str())) continue;
        go_to(m.pws, quantity, line);
        return true;
    }
    return false;
}

void count_single(const Kept& m, std::initializer_list<u16> quantities, u16 item, u16 price)
{
    for (u16 line = 1, last = rllin(nullptr, item); line <= last; ++line) {
        const auto is_said = [line](u16 of) { return on_screen(of) && !is_blank(text_of(of, line)); };
        if (!rlget(nullptr, item, line) || std::ranges::any_of(quantities, is_said)) continue;
        const Record named(rcredf(m.dbcur, rlget(nullptr, item, line), gbl->invfile[m.dbcur]));
        if (!named) continue;
        const bool is_remark = fixget<u16>(named, rec::inv::flags) & rec::inv::f_no_stock && !price_at(price, line);
        for (const u16 quantity : quantities)
            if (on_screen(quantity) && !is_remark) set_line(quantity, line, "1");
    }
}

bool PricedLines::refuses_lines(u16 stack)
{
    const u16 worth = on_screen(c_.p_XP) ? c_.p_XP : c_.p_UP;
    if ((lines() > most_ && refuse(m_, c_.p_QO, too_many_, most_)) ||
        has_bare_quantity(m_, c_.p_QO, c_.p_IN, c_.p_DS, worth, lines(), stack))
        return true;
    count_single(m_, {c_.p_QO, c_.p_ND}, c_.p_IN, c_.p_UP);
    return false;
}

void PricedLines::give_defaults(u16 line)
{
    if (text_of(c_.p_KT, line)[0] == PART_PRICED) return;  // its kit has them
    const Record item = item_at(line);
    if (!rlget(nullptr, c_.p_AC, line)) set_account(c_.p_AC, line, usual_income(line));
    if (!is_blank(text_of(c_.p_TX, line))) return;
    const char tax[] = {usual_tax(line), 0};
    set_line(c_.p_TX, line, tax);
}

void PricedLines::take_out(u16 line)
{
    if (text_of(c_.p_KT, line)[0] == KIT) remove_parts(line);
    UsualPrices usual = are_priced_together() ? usual_prices(line) : UsualPrices();
    for (const u16 gone : {c_.p_QO, c_.p_ND, c_.p_UP, c_.p_UC, c_.p_XP, c_.p_KP})
        if (on_screen(gone)) set_line(gone, line, "");
    if (text_of(c_.p_KT, line)[0] == LINE_BOX) set_line(c_.p_KT, line, "");  // those below it move up
    rlput(nullptr, c_.p_IN, line, 0);
    follow_prices(usual, Sold::less);
    show_total();
}

// ---- What is typed

// With the machine, lot or place that was chosen, unless the firm wants none of them read.
std::string PricedLines::words_for(MMD* item, u16 line) const
{
    std::string words = text_in(item, rec::inv::description);
    for (u16 i = 0; !words.empty() && i < m_.links_behind(c_.p_IN); ++i)
        if (const Record part(rcredf(m_.dbcur, rlget(nullptr, u16(c_.p_IN + 1 + i), line), gbl->invauxfile[m_.dbcur]));
            part)
            words += part_in_words(i, part);
    return words;
}

std::string PricedLines::part_in_words(u16 behind, MMD* part) const
{
    static constexpr const char* settings[] = {"SERIAL IN DESCRIPTION", "LOT IN DESCRIPTION",
                                               "LOCATION IN DESCRIPTION"};
    uchar wanted[100];
    if (std::toupper(get_pref(nullptr, -1, settings[behind], wanted)[0]) == 'N') return {};
    const std::string name = text_in(part, rec::aux::description);
    return ", " + (name.empty() ? text_in(part, rec::aux::number) : name);
}

u16 PricedLines::take_item(MMD* item, u16 line)
{
    if (text_of(c_.p_KT, line)[0] == LINE_BOX) {  // it isn't one any more
        set_line(c_.p_KT, line, "");
        for (const u16 column : {c_.p_QO, c_.p_ND})
            if (on_screen(column) && was_proposed(column, line)) set_line(column, line, "");
    }
    const uchar code = code_in(text_of(c_.p_KT, line));
    set_line(c_.p_DS, line, words_for(item, line).c_str());
    if (code == PART_OF_WHOLE || code == LINE_BY_HAND) return line;
    const bool is_kit = fixget<u16>(item, rec::inv::flags) & rec::inv::f_kit;
    if (code == KIT) {
        remove_parts(line);
        if (!is_kit) set_line(c_.p_KT, line, "");
    } else if (is_kit && !code) {
        set_line(c_.p_KT, line, "1");
    }
    price_line(line, item, true);
    if (const UnitPrice agreed = std::exchange(agreed_in_words_, UnitPrice())) {
        put_price(line, agreed);
        note_typed(c_.p_UP, line);
        show_amount(line);
    }
    return is_kit ? expand_kit(item, line) : line;
}

u16 PricedLines::lacks(MMD* item, u16 line) const
{
    const bool asks_price = fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_price;
    const bool asks_words = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_ask_description;
    const bool is_in_kit = code_in(text_of(c_.p_KT, line));
    if ((!price_at(line) && !is_in_kit) || (asks_price && !was_typed(c_.p_UP, line))) return c_.p_UP;
    if (is_blank(text_of(c_.p_DS, line)) || (asks_words && !was_typed(c_.p_DS, line))) return c_.p_DS;
    return rlget(nullptr, c_.p_AC, line) || is_in_kit ? u16(0) : c_.p_AC;
}

void PricedLines::go_on_from_item(MMD* item, u16 line, u16 last)
{
    PWS* const pws = m_.pws;
    for (u16 open = 1; open <= last; ++open)  // the clerk chooses among what a kit may hold
        if (srhm(text_of(c_.p_IN, open), "*?")) return go_to(pws, c_.p_IN, open);
    const u16 next = is_counted(line) ? lacks(item, line) : u16(0);
    if (next) return go_to(pws, next, line);
    go_to(pws, c_.p_QO, is_counted(line) ? u16(last + 1) : line);  // who packs a box comes to its first item before
}

bool PricedLines::is_counted(u16 line) const
{
    return !is_blank(text_of(c_.p_QO, line)) || (on_screen(c_.p_ND) && !is_blank(text_of(c_.p_ND, line)));
}

void PricedLines::go_on_from_words(u16 line)
{
    if (m_.pws->G_action == EXIT_ENTER && !is_blank(text_of(c_.p_DS, line)) && is_blank(text_of(c_.p_UP, line)) &&
        !(is_kit_part(text_of(c_.p_KT, line)[0]) && rlget(nullptr, c_.p_IN, line)))
        go_to(m_.pws, c_.p_UP, line);
}

bool PricedLines::asks_behind_quantity(u16 line)
{
    const bool is_new = m_.pws->G_action == EXIT_ENTER && is_blank(m_.pws->G_old_kout) && !line_on_file(c_.p_IN, line);
    const Record item = is_new ? item_at(line) : Record();
    const u16 next = item ? lacks(item, line) : u16(0);
    if (next) go_to(m_.pws, next, line);
    return next;
}

// What somebody has typed is complete with its quantity: the next line begins behind it and its parts.
void PricedLines::go_on_from_quantity(u16 line)
{
    if (asks_behind_quantity(line)) return;
    const bool is_new = is_blank(m_.pws->G_old_kout) || was_typed(c_.p_IN, line) || was_typed(c_.p_DS, line);
    const bool is_complete = rlget(nullptr, c_.p_IN, line) || (!is_blank(text_of(c_.p_DS, line)) && price_at(line));
    if (m_.pws->G_action != EXIT_ENTER || !is_new || !is_complete) return;
    do ++line;
    while (is_kit_part(text_of(c_.p_KT, line)[0]));
    go_to(m_.pws, c_.p_QO, line);
}

void PricedLines::enter_item(u32 lookup_flags)
{
    PWS* const pws = m_.pws;
    const u16 line = pws->G_fldlin, behind = m_.links_behind(c_.p_IN);
    if (pws->G_action == EXIT_DELETE_LINE || is_beyond_last(line)) return;  // nobody asks what an unknown one is
    for (u16 i = 0; i <= behind; ++i) before_[i] = rlget(nullptr, u16(c_.p_IN + i), line);
    const DMA stood = m_.block.refused_item.stood_on(pws, before_[0]);
    UsualPrices usual = are_priced_together() ? usual_prices(line) : UsualPrices();
    const Record item_before = item_at(line);
    const bool had_usual_words = item_before && text_in(nullptr, c_.p_DS, line) == words_for(item_before, line);
    std::vector<GoodsColumn> following;  // the goods, when they leave from another place
    for (const GoodsColumn& of : goods_columns())
        if (item_before &&
            account_text(account_at(of.column, line)) == account_text(goods_account(item_before, of, line)))
            following.push_back(of);
    Goods goods;
    Record item;
    const Entry entry = trade::enter_item(pws, lookup_flags | LK_EMPTY_OK | LK_DETAILS, behind, goods, item);
    if (entry == Entry::only_looked) return;
    m_.block.refused_item.note(pws, entry, stood);
    if (entry == Entry::refused) return;
    const bool goes_on = pws->G_action == EXIT_ENTER;
    if (!item) {
        if (item_before) note_proposed(c_.p_UP, line);  // it was for that one
        give_defaults(line);
        show_total();
        if (goes_on) go_to(pws, c_.p_DS, line);
        return;
    }
    if (behind == 3 && !goods.place) {
        goods.place = usual_place();
        rlput(nullptr, u16(c_.p_IN + 3), line, goods.place);
    }
    DMA parts[] = {goods.serial, goods.lot, goods.place};
    set_line(c_.p_IN, line, item_text(m_.dbcur, item, std::span(parts, behind)).c_str());
    if (goods.item != before_[0]) note_typed(c_.p_IN, line);  // also where he has chosen it from a list
    if (opens_box(item, line)) return;
    if (goods.item == stood)
        for (const GoodsColumn& of : following) put_goods_account(of.column, line, goods_account(item, of, line));
    u16 last = line;
    const bool was_item = stood || was_proposed(c_.p_UP, line) || !is_blank(text_of(c_.p_KT, line));
    const Keep agreed(agreed_in_words_, was_item ? UnitPrice() : price_at(line));
    if (goods.item != stood || is_blank(text_of(c_.p_DS, line)))
        last = take_item(item, line);
    else if (had_usual_words)
        set_line(c_.p_DS, line, words_for(item, line).c_str());
    else
        name_parts_again(line, std::span(before_).subspan(1));
    usual.of_lines.clear();
    follow_prices(usual, Sold::more, line, last);
    show_total();
    if (goes_on) go_on_from_item(item, line, last);
}

void PricedLines::follow_kit(u16 part, i64) { set_line(c_.p_ND, part, text_in(nullptr, c_.p_QO, part).c_str()); }

std::map<u16, i64> PricedLines::parts_with(u16 kit, i64 now, i64 before) const
{
    std::map<DMA, i64> machines;
    const auto machine_on = [this](u16 part) {
        return rlget(nullptr, u16(c_.p_IN + 1), part) ? rlget(nullptr, c_.p_IN, part) : 0;
    };
    const auto ordered = [this](u16 part) { return quantity_in(text_of(c_.p_QO, part)); };
    u16 last = kit;
    while (is_kit_part(text_of(c_.p_KT, u16(last + 1))[0])) {
        ++last;
        if (const DMA item = machine_on(last)) machines[item] += ordered(last);
    }
    for (auto& [item, pieces] : machines) {  // those that are here go with the first kits
        const i64 in_each = (std::abs(pieces) + std::abs(before) - 1) / std::abs(before);
        pieces = in_each * now;
    }
    std::map<u16, i64> parts;
    for (u16 part = u16(kit + 1); part <= last; ++part) {
        const DMA item = machine_on(part);
        if (!item || now > before) {
            parts[part] = share(ordered(part), now, before);
            continue;
        }
        parts[part] = std::min<i64>(ordered(part), machines[item]);
        machines[item] -= parts[part];
    }
    return parts;
}

// Of more kits there are more parts. A line typed among parts is one of them.
void PricedLines::quantity_typed(u16 line, i64 before)
{
    const uchar next = text_of(c_.p_KT, u16(line + 1))[0];
    if (is_blank(text_of(c_.p_KT, line)) && line > 1 && is_kit_part(next)) {
        const uchar code[] = {next, 0};
        set_line(c_.p_KT, line, code);
    }
    const i64 now = quantity_in(text_of(c_.p_QO, line));
    if (text_of(c_.p_KT, line)[0] == KIT && !before && now) renew_parts(line);
    if (text_of(c_.p_KT, line)[0] == KIT && before && before != now)
        for (const auto& [part, wanted] : parts_with(line, now, before)) {
            if (is_blank(text_of(c_.p_QO, part))) continue;
            const i64 ordered = quantity_in(text_of(c_.p_QO, part));
            set_line(c_.p_QO, part, quantity_text(wanted).c_str());
            if (text_of(c_.p_KT, part)[0] == PART_PRICED) follow_quantity(part, ordered, wanted);
            if (on_screen(c_.p_ND) && !is_blank(text_of(c_.p_ND, part))) follow_kit(part, ordered);
            show_amount(part);  // some are paid besides
        }
    follow_quantity(line, before, now);
    show_amount(line);
}

bool PricedLines::bears_price(u16 line, UnitPrice price) const
{
    if (was_typed(c_.p_UP, line)) return false;  // whoever typed the usual one means it, too
    if (text_of(c_.p_KT, line)[0] == PART_PRICED) return cost_at(c_.p_KP, line) == price;
    return price_at(line) == (shows_cents(c_.p_UP) ? share(price, 1, 100) * 100 : price);
}

PricedLines::UsualPrices PricedLines::usual_prices(u16 changing) const
{
    UsualPrices usual;
    const Keep counted(groups_, &usual.groups);
    const auto price_of = [this](u16 line, MMD* item) { return answer_for(line, item, priced_for(line)).price; };
    if (const Record item = item_at(changing)) usual.of_lines[changing] = price_of(changing, item);
    for (u16 line = 1, last = lines(); are_priced_together() && !usual.groups && line <= last; ++line)
        if (const Record item = item_at(line)) price_of(line, item);  // adds up what all of them sell
    return usual;
}

// Who takes more pays less. A price that was typed or agreed stays.
void PricedLines::follow_prices(UsualPrices& before, Sold now, u16 first_new, u16 last_new)
{
    SoldGroups groups;
    const bool together = before.groups.has_value();
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const auto known = before.of_lines.find(line);
        const bool is_new = line >= first_new && line <= last_new;
        const Record item = !is_new && (together || known != before.of_lines.end()) ? item_at(line) : Record();
        if (!item) continue;
        const auto answer_by = [&](SoldGroups& sold) {
            const Keep counted(groups_, &sold);
            return answer_for(line, item, priced_for(line));
        };
        const PriceAnswer answer = answer_by(groups);
        if (bears_price(line, answer.price) || is_agreed(line, now)) continue;
        const UnitPrice usual = known == before.of_lines.end() ? answer_by(before.groups).price : known->second;
        if (answer.price == usual || !bears_price(line, usual)) continue;
        set_line(c_.p_PC, line, answer.level.c_str());
        place_price(line, answer);
        show_amount(line);
    }
}

void PricedLines::follow_quantity(u16 line, i64 before, i64 now)
{
    const Record item = item_at(line);
    if (!item) return;
    const std::string typed = text_in(nullptr, c_.p_QO, line);
    set_line(c_.p_QO, line, quantity_text(before).c_str());
    UsualPrices usual = usual_prices(line);
    set_line(c_.p_QO, line, typed.c_str());
    follow_prices(usual, std::abs(now) < std::abs(before) ? Sold::less : Sold::more);
    warn_of_shortage(item, Quantity(now));
}

}  // namespace trade
