// Licensed traits, treatments and coatings: what a line of a sale takes from its variety, and the screens on which one
// variety shows all of its fees or discounts.
#include "many.h"
#include "services.h"
#include "rec/seed_customer.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

// These signs divide one line of the fee field, which is one table. Its entries hold a zone and
// two fees: N, FD, 5.00, FD, 1.25, FE, S, FD, 6.00, FD, 1.50 are two zones with their fees.
constexpr char between_entries = '\xFE', between_parts = '\xFD';

// ---- A line of a sale

// The zone in which a customer grows a trait, and the line on which he says so.
static std::pair<std::string, u16> zone_of(u16 dbcur, DMA name_address, const std::string& trait)
{
    const Record name(name_address ? rcred(dbcur, name_address) : nullptr);
    const Record customer = name ? linked(dbcur, name, 1) : Record();
    // The first line with this trait wins. Its number goes back with the zone, since GetTrait uses
    // it to pick the table of fees in the variety.
    for (u16 line = 1; customer && line <= fdlin(customer, rec::seed_customer::zone_trait); ++line)
        if (cmpbn(fdget(customer, rec::seed_customer::zone_trait, line), trait.c_str()) == 0)
            return {text_in(customer, rec::seed_customer::zone, line), line};
    return {};
}

// Parts count from 1. The callers take an empty result as the end of the text.
static std::string part_of(const std::string& text, int n, char sign)
{
    return reinterpret_cast<const char*>(GetSeg(text.c_str(), n, uchar(sign)));
}

// Looks up a zone in one table and returns its two fees, both empty if the zone isn't there. The
// search ends at the first empty entry, so entries must follow each other without a gap.
static std::array<std::string, 2> fees_in(MMD* variety, const std::string& zone, u16 table)
{
    const std::string entries = text_in(variety, rv::trait_fees, table);
    for (int n = 1; !part_of(entries, n, between_entries).empty(); ++n) {
        const std::string entry = part_of(entries, n, between_entries);
        if (part_of(entry, 1, between_parts) == zone)
            return {part_of(entry, 2, between_parts), part_of(entry, 3, between_parts)};
    }
    return {};
}

// An account takes six prompts, which explains the distances. With 30 as the first prompt, the
// fees are at 31 and 38 and their accounts at 32 to 37 and 39 to 44.
struct FeePrompts {  // of a line: two fees, and behind each its account
    u16 first;
    u16 fee(int n) const { return u16(first + (n ? 8 : 1)); }
    u16 account(int n) const { return u16(first + (n ? 9 : 2)); }
};

// A profit centre counts only behind the one before it; the job stands alone.
static void put_account_of(MMD* variety, int relation, u16 from, u16 prompt, u16 line)
{
    // Without the account itself, neither profit centres nor the job are copied.
    if (!rlget(variety, u16(relation), from)) return;
    constexpr u16 job = 5;
    for (u16 i = 0; i < job; ++i) {
        const DMA part = rlget(variety, u16(relation + i), from);
        // Stops at the first gap: if the account and the first profit centre are there but the
        // second is not, a third would not be copied. The job is looked at after the loop in
        // either case.
        if (!part) break;
        rlput(nullptr, u16(prompt + i), line, part);
    }
    if (const DMA own = rlget(variety, u16(relation + job), from)) rlput(nullptr, u16(prompt + job), line, own);
}

// Line is where the fees go on the sale, from is where the accounts stand in the variety. With
// from at zero the fees are still written, which empties them, but no accounts are copied.
static void put_fees(MMD* variety, const FeePrompts& to, u16 line, const std::array<std::string, 2>& fees, u16 from,
                     int account1, int account2)
{
    for (int n = 0; n < 2; ++n) {
        set_line(to.fee(n), line, fees[size_t(n)].c_str());
        if (from) put_account_of(variety, n ? account2 : account1, from, to.account(n), line);
    }
}

// The field numbers of one kind, so that put_chosen can serve both. The accounts are relations,
// each the first of six in a row.
struct Kept2 {  // treatments and coatings
    int name, fee1, fee2, account1, account2;
};
constexpr Kept2 treatments{rv::treatment, rv::treatment_fee1, rv::treatment_fee2, rv::treatment_account1,
                           rv::treatment_account2},
    coatings{rv::coating, rv::coating_fee1, rv::coating_fee2, rv::coating_account1, rv::coating_account2};

// Takes the name typed on the line of the sale, finds it among those of the variety, and puts its
// fees and accounts behind it.
static void put_chosen(MMD* variety, const Kept2& of, u16 prompt, u16 line)
{
    const std::string typed(ctext(text_of(prompt, line)).line());
    // Searches from the last line upwards, so of two lines with the same name the lower one
    // counts. Zero at the end means that nothing was typed or that the variety doesn't have it;
    // the fees are emptied then.
    u16 from = typed.empty() ? u16(0) : fdlin(variety, of.name);
    while (from && text_in(variety, of.name, from) != typed) --from;
    std::array<std::string, 2> fees;
    if (from) fees = {text_in(variety, of.fee1, from), text_in(variety, of.fee2, from)};
    put_fees(variety, {prompt}, line, fees, from, of.account1, of.account2);
}

// Another name of a variety has its master's fees and discounts.
static Record master_of(u16 dbcur, MMD* variety)
{
    // Callers must test the result, which is empty for a variety without a master that can be
    // read.
    return Record(rcredf(dbcur, rlget(variety, rv::master, 1), gbl->invfile[dbcur]));
}

// Fills in what one line of a sale takes from its variety: the trait, the customer's zone for it,
// the fees of that zone, and then the fees of the treatment and coating that are already typed on
// the line. The zone comes first because it selects the fees.
void GetTrait(MMD* variety, int end_user, int ship_to, int name, int item_line, int zone_prompt, int trait_prompt,
              int treatment_prompt, int coating_prompt, int, int, int, double*)
{
    if (!variety) return;
    const u16 line = u16(item_line), dbcur = krt_pws()->G_dbapl;
    const Record master = master_of(dbcur, variety);
    // From here on variety points into the master's record, which the local above keeps alive to
    // the end of the function.
    if (master) variety = master;
    const std::string trait(ctext(fdget(variety, rv::trait, 0)).whole());
    set_line(u16(trait_prompt), line, trait.c_str());
    if (!trait.empty()) {
        std::string zone;
        u16 table = 0;
        // The end user is asked first, then the ship-to, then the name of the sale, and the first
        // with a zone for the trait decides.
        for (const int who : {end_user, ship_to, name}) {
            if (!zone.empty()) break;
            const DMA asked = rlget(nullptr, u16(who), line);
            std::tie(zone, table) = zone_of(dbcur, asked ? asked : rlget(nullptr, u16(who), 1), trait);
        }
        if (!zone.empty()) set_line(u16(zone_prompt), line, zone.c_str());
        std::array<std::string, 2> fees = fees_in(variety, zone, table);
        if (fees[0].empty() && fees[1].empty()) fees = fees_in(variety, zone, 1);  // it has but one trait
        put_fees(variety, {u16(trait_prompt)}, line, fees, 1, rv::trait_account1, rv::trait_account2);
    }
    // These two don't depend on a trait and run for a variety without one as well.
    put_chosen(variety, treatments, u16(treatment_prompt), line);
    put_chosen(variety, coatings, u16(coating_prompt), line);
}

// ---- One variety on DISCOUNTS and TECH FEES

static void show_accounts_of(MMD* variety, int relation, u16 prompt)
{
    // Each line of the relation is read as a whole account and set from the given prompt on.
    for (u16 line = 1; line <= rllin(variety, u16(relation)); ++line) {
        GL account;
        GetRelGL(0, variety, u16(relation), line, &account, nullptr);
        set_account(prompt, line, account);
    }
}

static void show_columns(MMD* variety, std::initializer_list<std::pair<u16, int>> columns)
{
    for (const auto& [prompt, field] : columns) fdput(nullptr, prompt, 0, fdget(variety, field, 0));
}

static void show_discounts(MMD* variety)
{
    // Texts and links go first, because a variety with fewer lines would leave those of the one
    // shown before.
    for (u16 p = 19; p <= 28; ++p) {
        fdput(nullptr, p, 0, "");
        empty_relation(nullptr, p);
    }
    show_columns(variety,
                 {{14, rv::name}, {19, rv::discount_text}, {20, rv::discount_number}, {21, rv::discount_amount}});
    show_accounts_of(variety, rv::discount_account, 23);
}

// The first of these holds the tables just as they are filed, one to a line. The other two show
// the first and second entry of the table that is open.
constexpr u16 at_fee_tables = 22, at_first_zone = 35, at_second_zone = 36;

static std::string with_signs(std::string text, char from, char to)
{
    std::replace(text.begin(), text.end(), from, to);
    return text;
}

// Turns the parts of an entry into lines. An entry of N, 5.00 and 1.25 shows the zone on the first
// line of its column and the two fees on the lines below. Enter_fee_table does the reverse.
static void open_fee_table(u16 line)
{
    const std::string table = text_in(nullptr, at_fee_tables, line);
    for (const auto& [prompt, n] : {std::pair{at_first_zone, 1}, {at_second_zone, 2}})
        fdput(nullptr, prompt, 0, with_signs(part_of(table, n, between_entries), between_parts, '\xFF').c_str());
}

static void show_fees(MMD* variety)
{
    for (u16 p = 19; p <= at_fee_tables; ++p) fdput(nullptr, p, 0, "");
    // These prompts are the two accounts, six prompts each, and they have links to clear besides
    // their texts.
    for (u16 p = 23; p <= 34; ++p) {
        fdput(nullptr, p, 0, "");
        empty_relation(nullptr, p);
    }
    show_columns(
        variety,
        {{14, rv::name}, {19, rv::trait_a}, {20, rv::trait}, {21, rv::trait_b}, {at_fee_tables, rv::trait_fees}});
    show_accounts_of(variety, rv::trait_account1, 23);
    show_accounts_of(variety, rv::trait_account2, 29);
    // Must come after show_columns, since the table is read back from the prompt on the screen and
    // not from the record.
    open_fee_table(1);
}

// Serves two kinds of prompts. On those up to 23 it opens the table of the line the cursor is on
// and remembers that line; on the others it joins the two columns and writes them back to the line
// remembered.
void enter_fee_table()
{
    PWS* const pws = krt_pws();
    VarietybookStatic& block = block_of(pws);
    if (pws->G_prompt <= 23) {
        block.trait_line = pws->G_fldlin;
        return open_fee_table(pws->G_fldlin);
    }
    const auto column = [](u16 prompt) {
        return with_signs(std::string(ctext(fdget(nullptr, prompt, 0)).whole()), '\xFF', between_parts);
    };
    // The remembered line is still zero if no line has been entered, and the table that show_fees
    // opened then is the first.
    set_line(at_fee_tables, std::max<u16>(block.trait_line, 1),
             (column(at_first_zone) + between_entries + column(at_second_zone)).c_str());
}

// The variety of a line, on whatever screen lists some.
void enter_line_variety()
{
    PWS* const pws = krt_pws();
    if (enters_nothing(pws)) return;
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin, dbcur = pws->G_dbapl;
    DMA address = 0;
    {
        // The inner braces limit the bit to the lookup, so that dormant varieties are offered here
        // and what follows runs without it.
        const WithBits old_ones(pws->G_1control, GC1_SHOW_DORMANT);
        getvarietybook(LK_EMPTY_OK | LK_NO_BOX, &address, nullptr, "", 0, 0, nullptr);
    }
    // An address of zero is written, too; that is how a line is emptied.
    rlput(nullptr, prompt, line, address);
    hold_refused_entry(pws);
    const Record variety(rcredf(dbcur, address, gbl->invfile[dbcur]));
    constexpr u16 of_structure = 13;
    // Only the prompt that selects the variety for the whole screen goes on to fill the rest.
    // Elsewhere the link on the line is all that is needed.
    if (!variety || prompt != of_structure) return;
    const Record master = master_of(dbcur, variety);
    // Fees and discounts are kept with the master. The pointer is good only while both records
    // above are held.
    MMD* const shown = master ? master.get() : variety.get();
    if (is_screen("DISCOUNTS")) show_discounts(shown);
    const bool only_shows = is_screen("TECHFEES") || is_screen("TECH FEES");  // nothing is filed there
    if (only_shows) show_fees(shown);
    // Both screens have just put the master's name here; it is replaced by that of the variety
    // that was chosen.
    fdput(nullptr, 14, 0, fdget(variety, rv::name, 0));
    block_of(pws).list_changed = !only_shows;
    redisplay();
}

void enter_line_account()
{
    PWS* const pws = krt_pws();
    if (enters_nothing(pws)) return;
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    GL account{};
    const Entry entry = enter_account(pws, LK_EMPTY_OK, account);
    // Any result but a mere look is written, with the account starting out as all zeros.
    if (entry != Entry::only_looked) put_account(prompt, line, account);
}

}  // namespace varietybook
