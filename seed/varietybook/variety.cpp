// A variety as a whole: its table of prompts, an empty one, one from file, and what filing it does to others.
#include "varietybook.h"
#include "../../trade/seed/varieties.h"
#include "walk.h"
#include "rec/company.h"
#include "rec/labels.h"
#include "rec/lot.h"
#include "rec/one.h"

using namespace document;
namespace rv = rec::variety;

namespace varietybook
{

// Has no field to be shown from. Show_stock puts the sums on the screen, and search_own answers
// when they are searched for.
static constexpr Slot counted{As::nothing, Find::own};  // and never typed
// A list of linked documents that is searched through the relation named here, while show_stock
// does the showing.
static constexpr Slot documents_of(u16 relation) { return {As::nothing, Find::documents, relation}; }
// Accounts are shown by show_accounts, apart from the other rows, which is why they are marked as
// nothing here.
static constexpr Slot own_account{As::nothing, Find::own_accounts};

// Ties the prompts of the screen to the fields of the record. A name is followed by the number of
// its prompt and, after a plus, by how many prompts with further links lie behind it: T1:129+5
// covers 129 to 134, and T2 begins at 135. Ini maps this table before anything is shown, and
// showing as master and the test for changes both walk the same rows, so a prompt that is added
// here takes part in them as well.
static constexpr Prompt prompts[] = {
    {"NO:9", &kept_pmt::p_NO, slots::once_on_file(slots::text(rv::number))},
    {"KD:10", slots::text(rv::kind)},
    {"CT:11", slots::text(rv::category)},
    {"NM:12", slots::text(rv::name)},
    {"13:13", slots::text(rv::t_13)},
    {"14:14", slots::text(rv::t_14)},
    {"15:15", slots::text(rv::t_15)},
    {"UM:16", slots::own()},
    {"P2:17", slots::text(rv::package2)},
    {"FL:18", &kept_pmt::p_FL, slots::status()},
    {"AV:20", counted},
    {"CM:22", counted},
    {"CN:23", counted},
    {"RJ:24", counted},
    {"NS:25", counted},
    {"OH:27", counted},
    {"PO:29", documents_of(rv::expecting)},
    {"SO:36", documents_of(rv::committing)},
    {"LT:42", documents_of(rv::lots)},
    {"MV:76", slots::seed(rv::master, 0)},
    {"UC:78", slots::prices(rv::unit_cost)},
    {"80:80", slots::text(rv::t_80)},
    {"82:82", {As::text, Find::day, rv::t_82}},
    {"83:83", slots::text(rv::t_83)},
    {"84:84", slots::numbers(rv::t_84)},
    {"SC:86", slots::numbers(rv::seed_count)},
    {"87:87", slots::text(rv::t_87)},
    {"88:88", slots::text(rv::t_88)},
    {"LP:89", slots::text(rv::lot_po)},
    {"PK:90", slots::text(rv::package)},
    {"91:91", slots::text(rv::t_91)},
    {"92:92", slots::text(rv::t_92)},
    {"LB:93", slots::text(rv::lot_ub)},
    {"TX:94", slots::amount(rv::tax_rate)},
    {"95:95", slots::count(rv::t_95)},
    {"96:96", slots::text(rv::t_96)},
    {"97:97", slots::text(rv::t_97)},
    {"98:98", slots::text(rv::t_98)},
    {"99:99", slots::text(rv::t_99)},
    {"CR:100", slots::text(rv::commission_rate)},
    {"CA:101+1", own_account},
    {"PP:103", slots::numbers(rv::price_percent)},
    {"PL:104", slots::text(rv::price_level)},
    {"PX:105", slots::text(rv::price_check)},
    {"PR:106", slots::prices(rv::price)},
    {"PU:108", slots::text(rv::price_unit)},
    {"PB:109", slots::numbers(rv::price_break)},
    {"SD:110", slots::prices(rv::standard_cost)},
    {"112:112", slots::text(rv::t_112)},
    {"PH:113", slots::text(rv::photos)},
    {"RV:114", slots::seed(rv::t_114, 0)},
    {"LN:116", slots::text(rv::label_name)},
    {"CO:117", slots::text(rv::comments)},
    {"LA:118", slots::text(rv::lot_ua)},
    {"119:119", slots::text(rv::t_119)},
    {"120:120", slots::text(rv::t_120)},
    {"121:121", slots::text(rv::t_121)},
    {"122:122", slots::text(rv::t_122)},
    {"123:123", slots::text(rv::t_123)},
    {"124:124", slots::numbers(rv::t_124)},
    {"TA:125", slots::text(rv::trait_a)},
    {"TR:126", slots::text(rv::trait)},
    {"TB:127", slots::text(rv::trait_b)},
    {"TF:128", slots::secret(rv::trait_fees)},
    {"T1:129+5", own_account},
    {"T2:135+5", own_account},
    {"TZ:141", Slot{}},
    {"TV:142", Slot{}},
    {"V1:145+1", slots::seed(rv::t_145, rv::t_146)},
    {"V2:149+1", slots::seed(rv::t_149, rv::t_150)},
    {"152:152", slots::text(rv::t_152)},
    {"OT:153", slots::text(rv::order_text)},
    {"M1:157+5", own_account},
    {"M2:163+5", own_account},
    {"DT:184", slots::text(rv::discount_text)},
    {"DN:185", slots::numbers(rv::discount_number)},
    {"DA:186", slots::numbers(rv::discount_amount)},
    {"DG:188+1", own_account},
    {"A1:190+1", own_account},
    {"A2:192+1", own_account},
    {"A3:194+1", own_account},
    {"YR:197", slots::once(slots::text(rv::plan_year))},
    {"Y2:198", slots::once(slots::text(rv::plan_2))},
    {"Y1:199", slots::once(slots::text(rv::plan_1))},
    {"Y3:200", slots::once(slots::text(rv::plan_3))},
    {"YD:201", slots::once(slots::text(rv::detail_year))},
    {"Z1:202", slots::once(slots::text(rv::detail_1))},
    {"Z2:203", slots::once(slots::text(rv::detail_2))},
};
PROMPTS(prompts)

static constexpr Kind varieties = {
    .screen = "INVENTORY",
    .file_name = "INVENTORY",
    .title = "Variety",
    .menu_title = "Variety",
    .number_word = "variety",
    .described = " - ",
    .print_kind = 4,
    .right = rights::items,
    .file = &GBL::invfile,
    .index = &GBL::invix1,
    .number = rv::number,
    .status = {.codes = rv::codes},
    .in_company_money = true,
    .taken = Taken::quietly,
    .background = sizeof(VarietybookStatic),
};

Variety::Variety(PWS* p) : On(varieties, p) {}

// Sets up a second variety on another workspace with the copy as its block. The cast holds only
// because the copy is a VarietybookStatic. The new object works on it by pointer, so the copy must
// outlive it.
std::unique_ptr<Kept> Variety::over(PWS* own, kept_static& copy) const
{
    own->Varietybook = static_cast<VarietybookStatic*>(&copy);
    return std::make_unique<Variety>(own);
}

// The first letter decides. This one and is_not_off differ for a value that begins with neither Y
// nor N: here it counts as off, there as on. Which of them is called thus sets the default.
bool is_on(MMD* company, const char* setting)
{
    uchar value[100];
    return ucl(get_pref(company, -1, setting, value))[0] == 'Y';
}
bool is_not_off(MMD* company, const char* setting)
{
    uchar value[100];
    return ucl(get_pref(company, -1, setting, value))[0] != 'N';
}

// What bags are labelled with: the forms of the installation, and those of the company.
static void offer_labels(u16 dbcur)
{
    constexpr u16 empty = 1, add = 8;
    // The descriptions stand in a column of their own, ten behind the first value.
    constexpr int words = rec::labels::value + 10;
    // Emptied first, or the list would grow by the same labels each time the screen starts.
    load_listbox(empty, at_label, reinterpret_cast<const uchar*>(""));
    const auto offer = [](const std::string& name, const std::string& about) {
        const std::string row = name + (about.empty() ? "" : "; - {" + about + "}");
        load_listbox(add, at_label, reinterpret_cast<const uchar*>(row.c_str()));
    };
    const Record labels(rcone(dbcur, rec::one::labels));
    // The record of the installation may be missing; the company's own labels are offered all the
    // same.
    for (u16 line = 1; labels && line <= fdlin(labels, rec::labels::name); ++line)
        offer(text_in(labels, rec::labels::name, line), text_in(labels, words, line));
    for (Walk all(dbcur, gbl->labelix5[dbcur]); const DMA address : all)
        if (const Record label(rcred(dbcur, address)); label) offer(text_in(label, 2), text_in(label, 3));
}

// Prepares the screen in a fixed order: the block, then the table of prompts, then what
// put_defaults will need, and only then begin.
void ini()
{
    PWS* const pws = krt_pws();
    VarietybookStatic& own = block_in(pws, &PWS::Varietybook, "9.0(A)", "VARIETYBOOK");
    // The block is set up even where another screen runs this; all that follows is for the
    // variety's own screen.
    if (cmpb(get_screen_name(0), varieties.screen) != 0) return;
    if (!start(pws, own, varieties.right)) return;
    Variety m(pws);
    map_prompts(m, prompts);
    own.photos.page = own.photos.shown = 0;
    own.comments_open = 0;
    constexpr int lines[] = {rec::company::l_inventory, rec::company::l_cost_of_goods, rec::company::l_income};
    // Looked up once here and kept in the block, so that put_defaults can offer the accounts for
    // each new variety without reading them again.
    for (size_t i = 0; i < std::size(lines); ++i) own.usual[i] = company_account(own.company_defaults, lines[i]);
    GetModscreenCounter(pws->G_dbapl, "inventory", "LF", 0, own.filter, 99);
    offer_labels(pws->G_dbapl);
    begin(m);
    pws->DatePrompt = m.pmt.p_DATE;
    const PWS* const parent = pws->parentPWS;
    // Goes on only if no variety was opened, and the screen above was adding by hand and left a
    // text behind.
    if (own.record || !parent || gbl->G_rcusr != HAND_ADD || !parent->G_arg[0]) return;
    set(at_number, parent->G_arg);  // which was looked for in vain where this screen was opened
    // The number was put there by the program and not typed, so the change has to be noted by
    // hand.
    own.changed = 1;
}

// The variety under which stock is kept: the master of a substitute, otherwise the variety itself.
// A link to a master that can't be read is ignored, and the variety then stands for itself.
DMA Variety::stock() const
{
    const DMA master = own_.record ? rlget(own_.record, rv::master, 1) : 0;
    return master && Record(rcredf(dbcur, master, file())) ? master : own_.address;
}

// ---- An empty one

void Variety::put_defaults()
{
    // The block outlives the single variety, so what belongs to the one before is cleared here.
    photos().forget();
    own_.trait_line = 0;
    own_.empty_lots = own_.sweeps = 0;
    set(at_filter, own_.filter);
    constexpr u16 accounts[] = {at_account1, at_account2, at_account3};
    for (size_t i = 0; i < std::size(accounts); ++i) {
        const GL& usual = own_.usual[i];
        // The company needn't have set all three; a prompt without a usual account stays as it is.
        if (!usual.gl) continue;
        set_link(accounts[i], 0, account_text(usual).c_str(), usual.gl);
        // The profit centre is a link on the prompt directly behind the account.
        rlput(nullptr, u16(accounts[i] + 1), 1, usual.pc1);
    }
}

// The line of the open trait is kept in the block and not in a prompt, so it has to be carried
// over separately. The argument must be a Variety, like the one that over makes.
void Variety::recall(const Kept& typed) { own_.trait_line = static_cast<const Variety&>(typed).own_.trait_line; }

// It has no lots yet, nobody waits for it, and nothing is planned with it.
void Variety::keep_copy()
{
    const auto empty = [](u16 from, u16 to) {
        // Both ends are included, and links are emptied with the texts, as a link left behind
        // would still tie the copy to the lots and documents of the original.
        for (u16 p = from; p <= to; ++p) {
            fdput(nullptr, p, 0, "");
            empty_relation(nullptr, p);
        }
    };
    // Ends at the last of the five columns that show_stock fills for the orders.
    empty(at_available, u16(at_orders + 4));
    empty(at_booked, at_last_of_lots);
    empty(at_substitutes, at_substitutes);
    // A quantity on hand that was typed for the original must not count as typed for the copy.
    own_.typed_on.reset(at_on_hand);
    own_.empty_lots = own_.sweeps = 0;
}

// ---- In lists

std::string described(MMD* variety, MMD* company)
{
    // With the kind Corn and the category Hybrid this gives Hybrid Corn, or Corn, Hybrid if the
    // company puts the category last. Without a category, or with SHOWCATEGORY set to N, it is
    // just Corn.
    const std::string kind = text_in(variety, rv::kind), category = text_in(variety, rv::category);
    if (category.empty() || !is_not_off(company, "SHOWCATEGORY")) return kind;
    return is_on(company, "CATEGORYLAST") ? kind + ", " + category : category + " " + kind;
}

// List_row must hand over its values in the order of these columns.
PickList Variety::make_list() const
{
    return PickList(pws, {{"Number", COL_ID, 100},
                          {"Description", COL_TEXT, 300},
                          {"On Hand", COL_QUANTITY, 150},
                          {"Available", COL_QUANTITY, 150}});
}

// Shows all four decimals and the unit in which the variety is stocked, unlike the namesake in the
// lists of orders, which shows two and no unit.
static std::string quantity_text(i64 quantity, DMA variety)
{
    const uchar unit[] = {measure_of({variety}).unit, 0};
    uchar digits[32], text[60];
    using_(59, "###,###,###,###^#### !", text, s8dtb(quantity, digits, 31), unit, nullptr);
    return reinterpret_cast<const char*>(rmvled(text));
}

// Of what isn't stocked nobody is told what is promised or to come.
SeedCount Variety::count_of(DMA variety, ctext codes) const
{
    // Both are zeroed in the count itself, so that whatever is worked out from it later, such as
    // the available quantity, leaves them out, too.
    SeedCount count = count_seed(dbcur, {variety}, {});
    if (CheckFlagString(codes, not_followed)) count.committed = count.expected = 0;
    return count;
}

// The list, the search and the screen all take the quantity from here and so agree. With 300 free
// and 200 expected it is 500 if the company shows what is expected, otherwise 300.
i64 Variety::available(const SeedCount& count) const
{
    const i64 free = count.available();
    return is_on(own_.company_defaults, "SHOWEXPECTED") ? free + count.expected : free;
}

// Counts under the address of the row itself, without going through stock for a master.
void Variety::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const variety = filed.document;
    const SeedCount count = count_of(address, fdget(variety, rv::codes, 1));
    const std::string text = described(variety, own_.company_defaults) + " - " + text_in(variety, rv::name);
    list.add(address, {fdget(variety, rv::number, 1), text.c_str(), quantity_text(count.on_hand, address).c_str(),
                       quantity_text(available(count), address).c_str()});
}

// Compares what can't be read from a single field: the unit, the accounts and the sums. Each is
// worked out from the record just as it is for the screen, and then given to the key.
i32 Variety::search_own(const Filed& filed, u16 prompt)
{
    MMD* const variety = filed.document;
    KeyTest key(own_.sr, dbcur);
    if (prompt == at_unit) {
        const uchar unit[] = {measure_of({variety->MMD_RCD->RCD_mlDMA}).unit, 0};
        return key.text(unit, 1);
    }
    // Has to come before the count, which is of no use for an account. It relies on the prompts of
    // the sums lying below the first account.
    if (prompt >= at_tax_account) return find_account(variety, prompt);
    const SeedCount count = count_of(variety->MMD_RCD->RCD_mlDMA, fdget(variety, rv::codes, 1));
    const std::pair<u16, i64> quantities[] = {{at_available, available(count)},      {at_committed, count.committed},
                                              {at_consigned, count.consigned},       {at_rejected, count.rejected},
                                              {at_not_for_sale, count.not_for_sale}, {at_on_hand, count.on_hand}};
    for (const auto& [at, quantity] : quantities)
        if (at == prompt) return key.number(quantity);
    // Reached only for a prompt that none of the cases above knows.
    return 1;
}

std::string Variety::described_by() const
{
    return text_in(own_.record, rv::kind) + " " + text_in(own_.record, rv::name);
}

// ---- From file

void Variety::show_own() { set(at_filter, own_.filter); }

// A substitute shows what its master is, under its own name; what is planned of it is its own, too.
static bool is_own_of_substitute(const Mapped& row)
{
    constexpr int own_fields[] = {
        rv::number, rv::kind,      rv::category, rv::name,   rv::comments, rv::label_name,  rv::t_92,     rv::t_13,
        rv::photos, rv::plan_year, rv::plan_1,   rv::plan_2, rv::plan_3,   rv::detail_year, rv::detail_1, rv::detail_2};
    // The numbers in the list are field numbers. In other rows the same member may hold the number
    // of a relation, which could happen to be equal to one of them, so only rows of text and
    // prices are compared.
    const bool is_field = row.slot.as == As::text || row.slot.as == As::prices;
    return row.prompt == at_master || row.prompt == at_codes ||
           (is_field && std::ranges::find(own_fields, row.slot.at) != std::end(own_fields));
}

// True if the variety has a master and something was typed that belongs to the master. A new price
// on a substitute gives true, a new name false. The quantity on hand is left out of the test.
bool Variety::changes_what_is_masters() const
{
    // Read from the screen, so a master that was entered but not yet filed counts already.
    return rlget(nullptr, at_master, 1) &&
           std::any_of(own_.rows, own_.rows + own_.row_count, [this](const Mapped& row) {
               return own_.typed_on[row.prompt] && row.prompt != at_on_hand && !is_own_of_substitute(row);
           });
}

// Overwrites, on the screen only, each prompt that a substitute doesn't keep for itself. Rows
// marked as nothing are skipped, since shown fills them from the master's record afterwards.
void Variety::show_as_master(MMD* master)
{
    for (const Mapped& row : std::span(own_.rows, own_.row_count)) {
        if (row.slot.as == As::nothing || is_own_of_substitute(row)) continue;
        fdput(nullptr, row.prompt, 0, "");
        // Starts with the prompt itself and goes on to those behind it: for V1:145+1, links are
        // emptied on 145 and 146.
        for (u16 behind = 0; behind <= row.links_behind; ++behind) empty_relation(nullptr, u16(row.prompt + behind));
        show_row(*this, master, row);
    }
    // The codes on the screen are still those of the substitute. ALI is added to a copy of them,
    // and the prompt is rewritten only if SetFlagString reports success.
    uchar codes[500];
    cpn(text_of(at_codes), codes, 499);
    if (SetFlagString(codes, 499, "ALI")) set(at_codes, codes);
}

void Variety::show_related()
{
    // These links are taken from the screen, where show_as_master may have put those of the
    // master. The name goes into the column next to each link.
    for (const u16 column : {at_related, at_parts1, at_parts2})
        for (u16 line = 1; line <= rllin(nullptr, column); ++line)
            if (const Record other(rcredf(dbcur, rlget(nullptr, column, line), file())); other)
                set_line(u16(column + 1), line, fdget(other, rv::name, 1));
    // The substitutes come from the variety's own record, even if the rest of the screen shows its
    // master.
    for (u16 line = 1; line <= rllin(own_.record, rv::substitutes); ++line)
        if (const Record other = linked(dbcur, own_.record, rv::substitutes, line); other)
            set_link(at_substitutes, line, fdget(other, rv::number, 1), other->MMD_RCD->RCD_mlDMA);
}

// Completes the screen once a variety is read. The master's values must be in place before
// show_related, which reads links from the screen, while accounts and stock take the master's
// record directly.
void Variety::shown()
{
    const DMA home = stock();
    const Record master(home != own_.address ? rcredf(dbcur, home, file()) : nullptr);
    // Points into the local above if there is a master, so it must not be kept beyond this call.
    MMD* const shown = master ? master.get() : own_.record;
    if (master) show_as_master(master);
    uchar unit[3] = {};
    cvtuom(fixget<u16>(shown, rv::unit), unit);
    set(at_unit, unit);
    show_accounts(shown);
    show_related();
    show_stock(home, shown);
    open_trait(1);
    photos().show_record();
    constexpr u16 most_names = 20;
    // Both messages only inform; the variety stays open and as it is.
    if (fdlin(own_.record, rv::name) > most_names) message(MSGF_TIMED, "Variety field has more than 20 lines");
    if (CheckFlagString(text_of(at_codes), "NDP") && inventory_account())
        message(MSGF_TIMED, "This item is non-depleting but posts to inventory GL - select different account(s)");
}

// ---- Links that programs outside leave to others: whoever waits for a lot waits for its variety, too

static std::vector<DMA> unlisted(u16 dbcur, DMA variety, MMD* record)
{
    // Gathers the documents that wait for a lot of the variety but are not listed with the variety
    // itself. If the variety lists A, one lot lists A and B, another B and C, and C doesn't name
    // the variety, only B is returned.
    std::vector<DMA> known, missing;
    // A document that names a substitute counts as well, since the comparison is made with the
    // master of what is named.
    const auto is_own = [=](DMA named) { return seed::master_of(dbcur, named) == variety; };
    for (u16 line = 1; line <= rllin(record, rv::committing); ++line)
        known.push_back(rlget(record, rv::committing, line));
    for (u16 line = 1; line <= rllin(record, rv::lots); ++line) {
        const Record lot(rcredf(dbcur, rlget(record, rv::lots, line), gbl->lotfile[dbcur]));
        // The link must hold in both directions; a lot that names another variety is passed over.
        if (!lot || rlget(lot, rec::lot::variety, 1) != variety) continue;
        for (u16 n = 1; n <= rllin(lot, rec::lot::committing); ++n) {
            const DMA document = rlget(lot, rec::lot::committing, n);
            if (!document || std::find(known.begin(), known.end(), document) != known.end()) continue;
            // Noted before the document is even read, so that one on several lots is examined and
            // returned only once.
            known.push_back(document);
            const Record waits(rcred(dbcur, document));
            if (waits && names(dbcur, waits, is_own)) missing.push_back(document);
        }
    }
    return missing;
}

// Announces the variety only if there is something to add. Mend then writes to this same record.
void Variety::touches_to_mend(Touched& t) const
{
    const Record variety(rcredf(dbcur, own_.address, file()));
    if (variety && !unlisted(dbcur, own_.address, variety).empty()) t.address(own_.address);
}

bool Variety::mend()
{
    const Record variety(rcredf(dbcur, own_.address, file()));
    // Worked out anew from the file. The list is complete before the first link is written, so the
    // writing doesn't disturb the search. The first link that is refused ends the work with false.
    for (const DMA document : unlisted(dbcur, own_.address, variety))
        if (!list_in(dbcur, own_.address, rv::committing, document, true)) return false;
    return true;
}

}  // namespace varietybook
