// Entry of seed: "VARIETY", "VARIETY.LOT", ".LOT" or the beginning of a name becomes the variety and the lot it names.
#include <map>
#include "accounting.h"
#include "host.h"
#include "items.h"
#include "numbered.h"
#include "seed.h"
#include "seedfind.h"
#include "walk.h"
#include "rec/land.h"
#include "rec/lot.h"
#include "rec/variety.h"
#include "rec/weed.h"

namespace
{

// Turns the text of a seed prompt into a variety and a lot, and lets the user choose or add one
// where the text does not settle it. getvarietybook reads G_kout and gives it to SeedSearch, whose
// run splits it at the point and goes on to variety_named or lot_named. Lists keep a Found for
// each row in rows_, where the user's choice is looked up. Afterwards getvarietybook writes back
// the text, the result bits in gbl->G_rckav and the quantities in pws->Seedfind. Land and weeds
// take a shorter way through enter_numbered.
std::string line_of(MMD* record, int field) { return std::string(ctext(fdget(record, field, 1)).line()); }
bool has_code(MMD* lot, const char* codes) { return CheckFlagString(fdget(lot, rec::lot::codes, 1), codes); }

// Both addresses 0 mean that nothing was found or chosen. A variety without a lot is a full
// answer.
struct Found {
    DMA variety = 0, lot = 0;
    std::string package = {};  // with its place, when one was chosen
    explicit operator bool() const { return variety || lot; }
};

class SeedSearch
{
public:
    SeedSearch(PWS* pws, u32 flags, DMA given, DMA current_lot, bool wants_lots, bool wants_places, ctext unit)
        : pws_(pws),
          dbcur_(get_thread_dbcur()),
          flags_(flags),
          given_(given),
          current_lot_(current_lot),
          wants_lots_(wants_lots),
          wants_places_(wants_places),
          in_{*static_cast<const uchar*>(unit)}
    {
        // From here on unit 0 means that none was asked for, and the seed's own measure is used.
        if (in_.unit >= 254) in_.unit = 0;
        // The wanted package is good for one search: it is copied and then cleared, so that the
        // next entry does not prefer it as well.
        cpn(pws->Seedfind->package, package_, 39);
        pws->Seedfind->package[0] = 0;
        shows_dormant_ = pws->G_1control & GC1_SHOW_DORMANT;
    }

    Found run(std::string typed)
    {
        if (typed.ends_with("/*")) {  // the list of all there is, old lots too
            typed.erase(typed.size() - 2, 1);
            shows_dormant_ = true;
        }
        const size_t point = typed.find('.');
        // The prompt already stands for one variety, so a text without a point is read as a lot of
        // it.
        const bool one_variety = given_ && flags_ & (LK_THIS_ONLY | LK_ALONE);
        if (point == typed.npos && !one_variety) return variety_named(typed);
        const std::string lot = point == typed.npos ? typed : typed.substr(point + 1);
        // ".12" is lot 12 of the given variety, or of any variety if none is given. A plain "12"
        // gets here only when one_variety holds.
        if (point == 0 || point == typed.npos) return lot_named(one_variety || point == 0 ? given_ : 0, lot);
        const DMA variety = find_text(dbcur_, gbl->invix1[dbcur_], typed.substr(0, point).c_str());
        // The whole text is tried as a lot only when the part before the point is no variety, so a
        // variety 26 with a lot 15 wins over a lot called "26.15".
        if (!variety && find_text(dbcur_, gbl->lotix1[dbcur_], typed.c_str()))  // a lot that is called "26.15"
            return lot_named(one_variety ? given_ : 0, typed);
        // Here the line is bound to its variety, so the one typed before the point does not count.
        if (one_variety && flags_ & LK_THIS_ONLY) return lot_named(given_, lot);
        // If the variety is unknown, the search goes on with its name alone and the typed lot is
        // dropped.
        return variety ? lot_named(variety, lot) : variety_named(typed.substr(0, point));
    }

private:
    bool may_list() const { return !(flags_ & LK_NO_LIST) && pws_->G_action != EXIT_ESC; }

    // Gives the empty result along with the message, so a caller can return it directly. Silent
    // lookups and keys that fetch nothing get no message.
    Found refused(const std::string& why)
    {
        if (!is_silent(flags_) && !fetches_nothing(pws_)) message(refusal, why.c_str());
        return {};
    }

    std::vector<DMA> lots_of(DMA variety, const std::string& pattern) const
    {
        // Preferred lots are kept apart and put in front at the end: the line's current lot and
        // those in the wanted package. Within both groups the order of the index remains.
        std::vector<DMA> lots, preferred;
        if (!variety) return lots;
        // Lots are filed under the master of a variety, so the address must go through master_of
        // before the walk.
        for (Walk all(dbcur_, gbl->lotix2[dbcur_], master_of(dbcur_, variety)); const DMA lot : all) {
            const Record record(rcredf(dbcur_, lot, gbl->lotfile[dbcur_]));
            if (!record || (!shows_dormant_ && has_code(record, "DRM"))) continue;
            uchar number[60];
            // A result other than 0 means that the lot's number does not fit the pattern. An empty
            // pattern lets every lot through.
            if (!pattern.empty() &&
                cmpbz(pattern.c_str(), ucl(rmvwhite(cpn(fdget(record, rec::lot::number, 1), number, 59)))))
                continue;
            const bool is_first = lot == current_lot_ ||
                                  (package_[0] && cmpbn(measure_of(dbcur_, record).package.c_str(), package_) == 0);
            (is_first ? preferred : lots).push_back(lot);
        }
        lots.insert(lots.begin(), preferred.begin(), preferred.end());
        return lots;
    }

    // ---- Varieties

    std::vector<DMA> varieties_called(const std::string& text) const
    {
        std::vector<DMA> found;
        // A text without wildcards is the beginning of a name: "RED" is searched as "RED*". A text
        // with "*" or "?" is used as typed.
        const std::string key = text.find_first_of("*?") == text.npos ? text + "*" : text;
        const bool all = key == "*";  // by their numbers
        // For "*" alone the index of numbers comes first, and the second index is read only if the
        // first gave nothing. Any other text goes through both name indexes.
        for (MMD* const index : {all ? gbl->invix1[dbcur_] : gbl->invix3[dbcur_], gbl->invix2[dbcur_]}) {
            if (all && !found.empty()) break;
            for (Scan scan(dbcur_, index, key.c_str()); const DMA address = scan.next();) {
                // A variety can turn up under more than one name, but it is listed once.
                if (std::find(found.rbegin(), found.rend(), address) == found.rend()) found.push_back(address);
                // A break by the user keeps the hits collected so far.
                if (ctrlc()) return found;
            }
        }
        return found;
    }

    Found variety_named(const std::string& typed)
    {
        const DMA exact = find_text(dbcur_, gbl->invix1[dbcur_], typed.c_str());
        if (exact) return offers_lots(exact) ? with_lot(exact) : Found{exact};
        // A prompt that may not list tells the user why; leaving with Esc ends the search without
        // a message.
        if (!may_list()) return flags_ & LK_NO_LIST ? refused("Variety not found.") : Found{};
        // A break left over from before would end the new scan at its first hit.
        reset_ctrlc();
        const std::vector<DMA> hits = varieties_called(typed);
        const bool is_asked_for = typed.find_first_of("*?") != typed.npos;
        // A single hit is taken without a list unless the user typed a wildcard or there are lots
        // to choose from.
        if (hits.size() == 1 && !is_asked_for && !(wants_lots_ && !lots_of(hits[0], "").empty())) return {hits[0]};
        if (!hits.empty()) return pick(hits, "", true);
        // Only when no variety fits may the text name a lot by itself.
        if (flags_ & LK_ALONE)
            if (const Found lot = lot_anywhere(typed)) return lot;
        return add_variety(typed);
    }

    Found add_variety(const std::string& typed)
    {
        if (!may_ask_to_add(pws_, flags_)) return refused("Variety not found. * lists them.");
        // A user who declines gets no message, since the question has already said that the
        // variety is missing.
        if (!wants_to_add(pws_, flags_, "?Variety not found - add it now")) return {};
        return {add_on_screen(pws_, "INVENTORY", typed.c_str())};
    }

    // Who moves seed must say of which lot.
    bool offers_lots(DMA variety) const
    {
        // The list of lots comes up only if lots are wanted, the caller asks for lot warnings, a
        // list is allowed and the entry was touched. Going through an unchanged line thus does not
        // ask again.
        if (!wants_lots_ || !(flags_ & LK_LOT_WARNINGS) || !may_list() || !(pws_->l_flag & ED_TOUCHED)) return false;
        const Record record(rcredf(dbcur_, variety, gbl->invfile[dbcur_]));
        return record && !CheckFlagString(fdget(record, rec::variety::codes, 1), "NSD") &&
               !lots_of(variety, "").empty();
    }

    Found with_lot(DMA variety)
    {
        const Found found = pick({variety}, "", true);
        // Closing the list without a choice keeps the variety that was typed exactly.
        return found ? found : Found{variety};
    }

    // ---- Lots

    Found lot_anywhere(const std::string& number)
    {
        std::vector<DMA> lots;
        // Several varieties may have a lot of this number. One hit is taken at once, more are put
        // into a list.
        for (Walk all(dbcur_, gbl->lotix1[dbcur_], ctext(number.c_str())); const DMA lot : all) lots.push_back(lot);
        if (lots.empty()) return {};
        if (lots.size() == 1) return of_lot(lots[0]);
        return may_list() ? pick_lots(lots) : Found{};
    }

    Found of_lot(DMA lot) const
    {
        const Record record(rcredf(dbcur_, lot, gbl->lotfile[dbcur_]));
        return record ? Found{rlget(record, rec::lot::variety, 1), lot} : Found{};
    }

    Found lot_named(DMA variety, const std::string& number)
    {
        // An empty number or one with a wildcard asks for a list, not for one certain lot.
        const bool is_asked_for = number.empty() || number.find_first_of("*?") != number.npos;
        if (!variety && !is_asked_for) {
            if (const Found lot = lot_anywhere(number)) return lot;
            return refused("Lot " + number + " not found.");
        }
        if (!variety) return may_list() ? pick_lots(lots_called(number)) : Found{};
        if (!is_asked_for) {
            // The key joins the number with the master's address, so a lot of the same number
            // under another variety is not hit. The result keeps the variety as entered, not its
            // master.
            Walk exact(dbcur_, gbl->lotix1[dbcur_], ctext(number.c_str()), master_of(dbcur_, variety));
            for (const DMA lot : exact) return {variety, lot};
        }
        if (!may_list()) return refused("Lot " + number + " not found.");
        // "12" becomes "12*" and an empty number becomes "*", while "12*" stays as it is. The star
        // at the end is what the message below takes off again.
        const std::string pattern = number.ends_with('*') ? number : number + "*";
        // The lots are counted before the list is made, so that an empty list does not open.
        if (!lots_of(variety, pattern).empty()) return pick({variety}, pattern, false);
        if (!is_asked_for) return add_lot(variety, number);
        const std::string start = pattern.substr(0, pattern.size() - 1);
        return refused("This variety has no lots" +
                       (start.empty() ? "." : " that begin with " + start + ". * alone lists all."));
    }

    std::vector<DMA> lots_called(const std::string& pattern) const
    {
        std::vector<DMA> lots;
        for (Scan scan(dbcur_, gbl->lotix1[dbcur_], pattern.empty() ? "*" : pattern.c_str());
             const DMA lot = scan.next();)
            lots.push_back(lot);
        return lots;
    }

    Found add_lot(DMA variety, const std::string& number)
    {
        if (!may_ask_to_add(pws_, flags_)) return refused("Lot " + number + " not found. * lists them.");
        if (!wants_to_add(pws_, flags_, "?Lot not found - add it now")) return {};
        cpn(number.c_str(), reinterpret_cast<uchar*>(pws_->Seedfind->new_lot), 39);
        const std::string typed(ctext(pws_->G_kout).line());
        // G_kout is only lent to the LOT screen: the user's own text is saved above and put back
        // once the screen returns.
        cpn((number_of(dbcur_, variety) + "." + number).c_str(), pws_->G_kout, 2049);  // its screen reads it there
        const DMA lot = add_on_screen(pws_, "LOT", number.c_str(), 1);
        cpn(typed.c_str(), pws_->G_kout, 2049);
        pws_->Seedfind->new_lot[0] = 0;
        const Found added = of_lot(lot);
        // If the new lot was filed under the same master, the variety that the user entered stays.
        // Otherwise the one chosen on the screen counts, and if no lot was filed the result is
        // empty.
        return added && added.variety == master_of(dbcur_, variety) ? Found{variety, lot} : added;
    }

    // ---- The list: each variety, below it its lots, and what is free of them

    LookupList make_list() const
    {
        // Each row has to give its seven cells in this order, or quantities land under the wrong
        // heading.
        return LookupList(pws_, {{"Variety", COL_TEXT, 110},
                                 {"Name", COL_TEXT, 180},
                                 {"Lot", COL_TEXT, 110},
                                 {"Package", COL_TEXT, 90},
                                 {"On Hand", COL_MONEY, 90},
                                 {"Available", COL_MONEY, 90},
                                 {"In", COL_TEXT, 40}});
    }

    // A lot stands below each of its variety's names, and has a row for each of its places.
    DMA add_choice(DMA address, const Found& found)
    {
        // A taken key moves up by 2 to the power of 48: with 5000 in use, the next row gets
        // 281474976715656. Such a key only finds its entry in rows_ and must not be read as a
        // record's address.
        constexpr DMA next = DMA(1) << 48;
        while (!rows_.try_emplace(address, found).second) address += next;
        return address;
    }

    // Lots are counted like their variety, so that they add up to what it has.
    Measure shown_in(const Seed& seed) const
    {
        const Measure own = measure_of(seed), wanted = in_.unit ? in_ : measure_of({seed.variety});
        // The 10000 is a trial amount; what counts is whether the conversion works at all. If it
        // does not, the seed is shown in its own measure.
        return converted(seed, 10000, own, wanted) ? wanted : own;
    }
    static std::string sign_of(const Measure& in) { return {char(in.unit)}; }

    void add_variety_row(LookupList& list, DMA address)
    {
        const Record record(rcredf(dbcur_, address, gbl->invfile[dbcur_]));
        if (!record) return;
        const Measure in = shown_in({address});
        const SeedCount count = count_seed(dbcur_, {address}, {.in = in, .only_free = true});
        list.add(add_choice(address, {address}),
                 {fdget(record, rec::variety::number, 1), described(record).c_str(), "", "",
                  quantity_text(count.on_hand).c_str(), quantity_text(count.available()).c_str(), sign_of(in).c_str()});
    }

    static std::string described(MMD* variety)
    {
        const std::string kind = line_of(variety, rec::variety::kind), name = line_of(variety, rec::variety::name);
        // The comma stands only between two texts that are both there, so a variety without a kind
        // shows just its name.
        return kind + (kind.empty() || name.empty() ? "" : ", ") + name;
    }

    void add_lot_rows(LookupList& list, DMA variety, DMA lot)
    {
        const Record record(rcredf(dbcur_, lot, gbl->lotfile[dbcur_]));
        const Record of(rcredf(dbcur_, variety, gbl->invfile[dbcur_]));
        if (!record || !of) return;
        const Measure in = shown_in({variety, lot});
        const SeedCount count = count_seed(dbcur_, {variety, lot}, {.in = in, .only_free = true});
        const std::string number = (has_code(record, "DRM") ? "[DORMANT] " : "") + line_of(record, rec::lot::number);
        // With no place or one place the lot gets a single row, and the one place goes along with
        // it as the package. With three places there are four rows: the whole lot without a
        // package, then one for each place.
        const u16 places = wants_places_ ? fdlin(record, rec::lot::sub_package) : u16(0);
        const Found whole{variety, lot, places == 1 ? line_of(record, rec::lot::sub_package) : ""};
        list.add(add_choice(lot, whole),
                 {fdget(of, rec::variety::number, 1), described(of).c_str(), number.c_str(),
                  measure_of(dbcur_, record).package.c_str(), quantity_text(count.on_hand).c_str(),
                  quantity_text(count.available()).c_str(), sign_of(in).c_str()});
        for (u16 line = 1; places > 1 && line <= places; ++line) {
            const std::string place(ctext(fdget(record, rec::lot::sub_package, line)).line());
            const i64 there = s8btd(fdget(record, rec::lot::sub_quantity, line));
            const Measure as_there = in_.unit ? Measure{in.unit, place} : in;  // asked for in bags: in those there
            // These rows use the lot's address again, so add_choice gives each a key of its own.
            list.add(add_choice(lot, {variety, lot, place}),
                     {"", "", "", place.c_str(), quantity_text(counted_in({variety, lot}, there, {}, as_there)).c_str(),
                      "", sign_of(in).c_str()});
        }
    }

    Found pick(const std::vector<DMA>& varieties, const std::string& pattern, bool varieties_too)
    {
        LookupList list = make_list();
        for (const DMA variety : varieties) {
            // The user can choose while the list still fills, and the remaining counts are then
            // not made.
            if (list.user_is_done() || ctrlc()) break;
            if (varieties_too) add_variety_row(list, variety);
            if (!wants_lots_) continue;
            for (const DMA lot : lots_of(variety, pattern)) {
                if (list.user_is_done()) break;
                add_lot_rows(list, variety, lot);
            }
        }
        // A choice that has no entry, such as leaving the list, makes the map give an empty Found.
        return rows_[list.choice()];
    }

    Found pick_lots(const std::vector<DMA>& lots)
    {
        LookupList list = make_list();
        for (const DMA lot : lots) {
            if (list.user_is_done() || ctrlc()) break;
            add_lot_rows(list, of_lot(lot).variety, lot);
        }
        return rows_[list.choice()];
    }

    PWS* pws_;
    u16 dbcur_;
    u32 flags_;
    // The variety and the lot that the line had before this entry, each 0 if there was none.
    DMA given_, current_lot_;
    bool wants_lots_, wants_places_, shows_dormant_;
    Measure in_;
    // Up to 39 characters and the closing zero; an empty text means that no package is preferred.
    uchar package_[40];
    std::map<DMA, Found> rows_;
};

std::string text_of(u16 dbcur, const Found& found, bool lot_alone)
{
    const std::string lot = found.lot ? "." + number_of(dbcur, found.lot) : "";
    // The short form ".LOT" serves lines whose variety is given anyway. Without a lot the
    // variety's number is written even there.
    return lot_alone && found.lot ? lot : number_of(dbcur, found.variety) + lot;
}

void show_seed_box(u32 flags, u16 dbcur, const Found& found, const Measure& in)
{
    const Record variety(rcredf(dbcur, found.variety, gbl->invfile[dbcur]));
    if (!variety) return;
    const SeedCount count = count_seed(dbcur, {found.variety, found.lot}, {.in = in});
    // The quantities are counted in the asked unit, or in the seed's own if that is 0, and the
    // sign must follow the same rule.
    const char unit = char(in.unit ? in.unit : measure_of({found.variety, found.lot}).unit);
    std::string text = "{{c=blue,a=0}}" + text_of(dbcur, found, false) + " - " + line_of(variety, rec::variety::kind) +
                       " " + line_of(variety, rec::variety::name);
    for (const auto& [label, quantity] : {std::pair{"On Hand", count.on_hand},
                                          {"Committed", count.committed},
                                          {"Expected", count.expected},
                                          {"Available", count.available()}})
        text += "\xFE{" + std::string(label) + ":}{{x76}} " + quantity_text(quantity) + " " + unit;
    // Lookup flags and message flags share one word, so these three are taken out before errmsg
    // reads it.
    errmsg((flags & ~(LK_LOT_WARNINGS | LK_ONLY_PROFIT_CENTRES | LK_THIS_ONLY)) | MSGF_BOX_STAYS,
           text.substr(0, 999).c_str(), 0, 0, "", "");
}

void leave_quantities(PWS* pws, u16 dbcur, const Found& found)
{
    // Without a lot an empty count is left, so that the figures of the lot entered before do not
    // remain.
    const SeedCount count =
        found.lot ? count_seed(dbcur, {found.variety, found.lot}, {.only_free = true}) : SeedCount{};
    pws->Seedfind->on_hand = count.on_hand;
    pws->Seedfind->available = count.available();
}

}  // namespace

// A null pointer for the lot or the package also tells the search not to offer lots or places. The
// unit must point to at least one character, where the closing zero of an empty text means no
// unit.
DMA getvarietybook(u32 flags, DMA* variety, DMA* lot, ctext unit, DMA, DMA, uchar* package)
{
    PWS* const pws = krt_pws();
    if (!pws->gets) ini_G_get();
    if (!pws->Seedfind) ini_seedfind();
    const u16 dbcur = get_thread_dbcur();
    const DMA given = variety ? *variety : 0;
    gbl->G_rckav = 0;
    // This return comes before the addresses are written, so the caller's variety and lot keep
    // their values.
    if (key_leads_elsewhere(pws)) return given;  // nothing was entered: the line stays as it is
    turn_star_key_into_pattern(pws, flags, false);
    uchar typed[200];
    ucl(rmvwhite(cpn(pws->G_kout, typed, 199)));
    Found found;
    SeedSearch search(pws, flags, given, lot ? *lot : 0, lot, package, unit);
    if (typed[0]) {
        if (krt_wait_for_files()) krt_end_read();  // who files a variety or a lot names it in the next moment
        found = search.run(reinterpret_cast<char*>(typed));
    }
    // The key that ended the entry can still cancel it, and then even a good match is dropped.
    if (fetches_nothing(pws)) found = {};
    if (found) {
        gbl->G_rckav |= RES_FOUND;
        const std::string text = text_of(dbcur, found, given && flags & (LK_ALONE | LK_THIS_ONLY));
        cpn(text.c_str(), pws->G_kout, 2049);
        if (!(flags & LK_KEEP_TEXT)) fdputf(nullptr, pws->G_prompt, pws->G_fldlin, text.c_str());
        // The link of the prompt still holds the former variety here, so a difference means that
        // the entry changed.
        if (found.variety != rlget(nullptr, pws->G_prompt, pws->G_fldlin) && !is_silent(flags))
            pws->G_control |= GC_CHANGED;
    } else if ((typed[0] && !(flags & LK_NO_RULES)) || !(flags & (LK_EMPTY_OK | LK_NO_RULES))) {
        // With LK_NO_RULES nothing is refused. Otherwise a typed text that found nothing is, and
        // an empty entry too unless LK_EMPTY_OK allows it.
        gbl->G_rckav |= RES_REFUSED;
    }
    close_entry(pws, gbl->G_rckav & RES_REFUSED);
    const u32 result = gbl->G_rckav;  // boxes and counting ask indexes, too
    leave_quantities(pws, dbcur, found);
    if (found && !(flags & LK_NO_BOX)) show_seed_box(flags, dbcur, found, {*static_cast<const uchar*>(unit)});
    if (const Record record(found.lot && flags & LK_LOT_WARNINGS ? rcred(dbcur, found.lot) : nullptr); record)
        LotWarnings(record);
    gbl->G_rckav = result;
    // When nothing was found, the caller's addresses become 0 and do not keep the former seed.
    if (variety) *variety = found.variety;
    if (lot) *lot = found.lot;
    if (package) cpn(found.package.c_str(), package, 39);
    accept_as_enter(pws);
    return found.variety;
}

void showvarietybook(void)
{
    show_typed("", [](PWS* pws) {
        // Someone who only looks should see old lots too, and should not be asked to add what is
        // missing.
        const WithBits everything(pws->G_1control, GC1_NO_ADD_QUESTION | GC1_SHOW_DORMANT);
        DMA variety = 0, lot = 0;
        getvarietybook(LK_SILENT | LK_KEEP_TEXT, &variety, &lot, pws->G_arg, 0, 0, nullptr);
    });
}

static std::string weeds_that_stop_a_sale(MMD* lot)
{
    std::string weeds = lot ? line_of(lot, rec::lot::d_sw) : "";  // the newest analysis stands first
    // Each separator becomes two characters, so the search goes on two places further.
    for (size_t at = 0; (at = weeds.find('\xFE', at)) != weeds.npos; at += 2) weeds.replace(at, 1, ", ");
    return weeds;
}

void LotWarnings(MMD* lot)
{
    static constexpr std::pair<const char*, const char*> warnings[] = {{"RJT", "is rejected"},
                                                                       {"RTN", "was returned"},
                                                                       {"STP", "is not for sale"},
                                                                       {"STK", "is seedstock"},
                                                                       {"PRD", "is a production lot"}};
    std::string text;
    const auto add = [&](const std::string& meaning) {
        // The first finding opens the sentence and later ones join with "and", as in "Lot 12 is
        // rejected and is on hold." The user thus gets one message for the lot.
        text += (text.empty() ? "Lot " + line_of(lot, rec::lot::number) + " " : " and ") + meaning;
    };
    for (const auto& [code, meaning] : warnings)
        if (lot && has_code(lot, code)) add(meaning);
    // A release cancels the hold: a lot with both codes gets no warning for it.
    if (lot && has_code(lot, "HLD") && !has_code(lot, "RLS")) add("is on hold");
    if (const std::string weeds = weeds_that_stop_a_sale(lot); !weeds.empty())
        add("has " + weeds + ", which stops a sale");
    if (!text.empty()) message(MSGF_NOTE, (text + ".").c_str());
}

// ---- Land and weeds: known by their number or name alone

DMA getland(u32 flags, DMA)
{
    const u16 dbcur = get_thread_dbcur();
    // enter_numbered does the whole entry; given here are just the file, the headings and the
    // cells of a row, which must match the headings in number and order.
    return enter_numbered(
        flags, {.dbcur = dbcur,
                .file = gbl->landfile[dbcur],
                .called = "Land",
                .columns = {{"Land#", COL_TEXT, 110}, {"Location", COL_TEXT, 220}},
                .row = [](PickList& list, DMA address, MMD* land) {
                    list.add(address, {fdget(land, rec::land::number, 1), fdget(land, rec::land::location, 1)});
                }});
}

// The purity test may also name a weed that nobody has on file.
DMA getweed(u32 flags)
{
    PWS* const pws = krt_pws();
    const u16 dbcur = get_thread_dbcur();
    uchar typed[200];
    // One character less than the later limit of 199 leaves room for the star that is added below.
    ucl(rmvwhite(cpn(pws->G_kout, typed, 198)));
    const bool asks = pws->G_lastkey == KEY_STAR || is_pattern(typed);
    if (!asks && typed[0]) {
        cpcat(199, typed, "*", nullptr);
        // If no weed on file begins with the text, it is left alone as a name of its own: G_rckav
        // is 0, neither found nor refused. The star went only into the copy, so G_kout still holds
        // what was typed.
        if (!Scan(dbcur, gbl->weedix1[dbcur], typed).next()) {
            gbl->G_rckav = 0;
            return 0;
        }
    }
    const DMA weed = enter_numbered(flags, {.dbcur = dbcur,
                                            .file = gbl->weedfile[dbcur],
                                            .called = "Weed",
                                            .columns = {{"Weed", COL_TEXT, 200}},
                                            .row = [](PickList& list, DMA address, MMD* record) {
                                                list.add(address, {fdget(record, rec::weed::name, 1)});
                                            }});
    // An entry without a weed on file is allowed here, so GC_STAY must not remain set.
    if (!weed) pws->G_control &= ~GC_STAY;
    return weed;
}
