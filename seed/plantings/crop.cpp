// A crop: its table of prompts, from the record to the screen and back, and what filing it does to others.
#include "plantings.h"
#include "../../trade/goods.h"
#include "../../trade/seed/varieties.h"
#include "rec/crop.h"
#include "rec/land.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/variety.h"

namespace plantings
{

using namespace document;
using namespace slots;
namespace rc = rec::crop;

// Keeps a crop on its screen and in its file. ini ties the table of prompts to a Crop, whose
// methods show the record, test what was typed and write it back. Contracts and land are records
// of their own that also know the crop: touches names those concerned, write_own tells them after
// the links of the crop are stored, and take_back undoes that when a crop is deleted. Notes are
// shown merged with those of the land, and filed without them.
static constexpr Slot linked_records(u16 relation) { return {As::nothing, Find::documents, relation}; }

// The last seven notes have no member of their own and are reached as p_N1 plus 1 to 7, so 47 to
// 54 have to stay consecutive and in this order. The fields rc::note_1 and rec::land::note_1 are
// counted on in the same way.
static constexpr Prompt prompts[] = {
    {"AD:8", &Prompts::p_AD},
    {"NO:9", &Prompts::p_NO, text(rc::number)},
    {"GR:10", &Prompts::p_NM, {As::name, Find::name, rc::grower}},
    {"11:11?", text(rc::t_11)},
    {"VA:12", &Prompts::p_VA, {As::nothing, Find::seed, rc::variety}},
    {"DV:13", &Prompts::p_DV, own()},
    {"14:14?", text(rc::t_14)},
    {"15:15?", text(rc::t_15)},
    {"LA:16", &Prompts::p_LA, linked_records(rc::land)},
    {"SE:17", &Prompts::p_SE, numbers(rc::season)},
    {"AC:18", &Prompts::p_AC, numbers(rc::acres)},
    {"RA:19", &Prompts::p_RA, numbers(rc::rate)},
    {"CT:20", &Prompts::p_CT, linked_records(rc::contract)},
    {"TA:21", &Prompts::p_TA},
    {"TQ:22", &Prompts::p_TQ},
    {"23:23?", text(rc::t_23)},
    {"24:24?", once(day(rc::t_24))},
    {"25:25?", once(day(rc::t_25))},
    {"FM:26?", name(rc::field_man)},
    {"27:27?", text(rc::t_27)},
    {"FL:28", letters(rc::status)},
    {"PL:29?", text(rc::place)},
    {"31:31?", &Prompts::p_31, text(rc::t_31)},
    {"32:32?", text(rc::t_32)},
    {"35:35?", text(rc::t_35)},
    {"36:36?", text(rc::t_36)},
    {"37:37?", text(rc::t_37)},
    {"40:40?", text(rc::t_40)},
    {"41:41?", &Prompts::p_41, linked_records(rc::t_41)},
    {"42:42?", text(rc::t_42)},
    {"CO:44", text(rc::comments)},
    {"N1:47", &Prompts::p_N1, own()},
    {"N2:48", own()},
    {"N3:49", own()},
    {"N4:50", own()},
    {"N5:51", own()},
    {"N6:52", own()},
    {"N7:53", own()},
    {"N8:54", own()},
};
PROMPTS(prompts)

static constexpr Kind crops = {
    .screen = "CROP",
    .file_name = "CROP",
    .title = "Crop",
    .menu_title = "Crop",
    .number_word = "crop",
    .right = rights::crops,
    .file = &GBL::cropfile,
    .index = &GBL::cropix1,
    .number = rc::number,
    .party = rc::grower,
    .taken = Taken::refused,
};

Crop::Crop(PWS* p) : On(crops, p) {}

void ini()
{
    PWS* const pws = krt_pws();
    PlantingsStatic& b = block_in(pws, &PWS::Plantings, "9.0(A)", "PLANTINGS");
    if (!IsScreenName(0, crops.screen) || !start(pws, b, crops.right)) return;
    // map_prompts fills the p_ members by which the methods find their fields, so it has to come
    // before begin.
    Crop m(pws);
    map_prompts(m, prompts);
    begin(m);
    const PWS* const parent = pws->parentPWS;
    // The number is taken over from the opener only for a crop that isn't filed yet, and only if
    // the opener came here to add one.
    if (b.record || !parent || gbl->G_rcusr != HAND_ADD || !parent->G_arg[0]) return;
    set(b.pmt.p_NO, parent->G_arg);  // which was looked for in vain where this screen was opened
}

// ---- In lists

PickList Crop::make_list() const
{
    // list_row hands over its texts in the order of these columns; a change here needs the same
    // change there.
    return PickList(pws,
                    {{"Crop ID", COL_ID, 90},
                     {"Plant", COL_TEXT, 200},
                     {"Location", COL_TEXT, 200},
                     {"Grower", COL_TEXT, 200},
                     {"Acres", COL_QUANTITY, 90}},
                    24);
}

static std::string joined(std::initializer_list<std::string> parts)
{
    std::string text;
    // Empty parts leave no comma behind: "Corn", "" and "North" give "Corn, North".
    for (const std::string& part : parts)
        if (!part.empty()) text += (text.empty() ? "" : ", ") + part;
    return text;
}

void Crop::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const crop = filed.document;
    const Record variety = linked(dbcur, crop, rc::variety), land = linked(dbcur, crop, rc::land);
    const std::string acres = text_in(crop, rc::acres);
    const std::string plant =
        variety ? joined({text_in(variety, rec::variety::kind), text_in(variety, rec::variety::name)}) : "";
    const std::string place = joined({land ? text_in(land, rec::land::location) : "",
                                      land ? text_in(land, rec::land::location2) : "", text_in(crop, rc::place)});
    // Acres are kept with two implied decimals, and the factor adds two more for quantity_text:
    // 12.50 acres go from 1250 to 125000. Without acres the column stays blank and doesn't show a
    // 0.
    list.add(address,
             {fdget(crop, rc::number, 1), plant.c_str(), place.c_str(), linked_name(dbcur, crop, rc::grower).c_str(),
              acres.empty() ? "" : trade::quantity_text(s8btd(acres.c_str()) * 100).c_str()});
}

i32 Crop::search_own(const Filed& filed, u16 prompt_number)
{
    KeyTest test(own_.sr, dbcur);
    if (prompt_number == p_.p_DV) {
        const Record variety = linked(dbcur, filed.document, rc::variety);
        return test.text(variety ? fdget(variety, rec::variety::name, 1) : ctext(""), 1);
    }
    // Whatever isn't DV counts as a note here. Its distance from p_N1 finds the matching field
    // both in the crop and in the land.
    const int note = prompt_number - p_.p_N1;
    const i32 found = test.text(fdget(filed.document, rc::note_1 + note, 0), 1);
    const Record land = linked(dbcur, filed.document, rc::land);
    // The note of the land is put to the same test only if that of the crop gave more than 0.
    // Otherwise, or without land, the result for the crop stands.
    return found > 0 && land ? test.text(fdget(land, rec::land::note_1 + note, 0), 1) : found;
}

// ---- Notes: what the land says about itself, and what is said about this crop

static std::string first_word(const std::string& line)
{
    // Up to the first blank, or the whole line if there is none, as find then gives npos. ucl is
    // used on both sides of the comparison in begins_alike.
    uchar word[200];
    cpn(line.substr(0, line.find(' ')).c_str(), word, 199);
    return reinterpret_cast<char*>(ucl(word));
}

static bool begins_alike(const std::string& of_land, const std::string& own)
{
    uchar text[1000];
    cpn(own.c_str(), text, 999);
    // The first word of the land's line is looked for anywhere in the own line, not just at its
    // beginning. An empty line of the land fits whatever comes, so its place can be filled.
    return of_land.empty() ||
           std::string_view(reinterpret_cast<char*>(ucl(text))).find(first_word(of_land)) != std::string_view::npos;
}

// "Water: none since May" takes the place of the land's "Water: from the canal".
static std::string merged(std::vector<std::string> lines, const std::vector<std::string>& own)
{
    // Goes forward only, so own lines have to follow the order of the land's. With "Water: from
    // the canal" and "Soil: clay", an own "Soil: loam" passes the first and replaces the second.
    // An own line that fits nothing moves at to the end, and those after it are added there too.
    size_t at = 0;
    for (const std::string& line : own) {
        while (at < lines.size() && !begins_alike(lines[at], line)) ++at;
        if (at == lines.size()) lines.emplace_back();
        lines[at++] = line;
    }
    std::string text;
    // The addresses are compared, not the texts, so a line equal to the first still gets its
    // separator. With no lines of the land, as in write_own, this just joins the own ones.
    for (const std::string& line : lines) text += (&line == lines.data() ? "" : "\xFF") + line;
    return text;
}

static std::vector<std::string> notes_of(MMD* land, int note)
{
    return land ? texts_in(land, rec::land::note_1 + note) : std::vector<std::string>{};
}

void Crop::show_notes(MMD* land, const Notes& own)
{
    for (u16 i = 0; i < note_count; ++i) fdput(nullptr, p_.p_N1 + i, 0, merged(notes_of(land, i), own[i]).c_str());
}

// The way back from show_notes: for each line of the land, one equal line is taken off the
// screen's, and what remains is the crop's own. If "Water: from the canal" and "Gate is locked"
// are shown and the land says the first, "Gate is locked" is left. Filing the land's lines too
// would keep them in the crop after the land has changed them.
Notes Crop::notes_without(MMD* land) const
{
    Notes own;
    for (u16 i = 0; i < note_count; ++i) {
        own[i] = texts_in(nullptr, p_.p_N1 + i);
        for (const std::string& line : notes_of(land, i))
            if (const auto same = std::ranges::find(own[i], line); same != own[i].end()) own[i].erase(same);
    }
    return own;
}

// ---- Showing

bool Crop::learn_seasons(MMD* crop) const
{
    // A set, so that a contract that stands on several lines is read and asked once.
    std::set<DMA> contracts;
    for (u16 line = 1; crop && line <= rllin(crop, rc::contract); ++line)
        contracts.insert(rlget(crop, rc::contract, line));
    bool learns = false;
    for (const DMA address : contracts)
        if (const Record contract(rcredf(dbcur, address, gbl->pcontfile[dbcur])); contract)
            learns |= seed::learn_seasons(crop, own_.address, contract);
    return learns;
}

void Crop::touches_to_mend(Touched& t) const
{
    // Learns on a copy that is thrown away, just to find out whether mend will have something to
    // write.
    const Record as_filed(rcredf(dbcur, own_.address, file()));
    if (learn_seasons(as_filed)) t.address(own_.address);
}

bool Crop::mend()
{
    Record crop;
    // Fails only if the record can't be held or written. A crop that is gone, or that learns
    // nothing, counts as mended.
    return hold_other(dbcur, own_.address, crop) && (!crop || !learn_seasons(crop) || rcwrt(dbcur, crop));
}

void Crop::show_own()
{
    MMD* const crop = own_.record;
    if (const Record grower = linked(dbcur, crop, rc::grower)) set(p_.p_AD, address_line(grower).c_str());
    if (const Record variety = linked(dbcur, crop, rc::variety)) seed::show_variety(p_.p_VA, variety);
    for (const auto& [relation, column] : {std::pair{rc::land, p_.p_LA}, {rc::contract, p_.p_CT}, {rc::t_41, p_.p_41}})
        seed::show_numbers(dbcur, crop, u16(relation), column);
    Notes own;
    for (u16 i = 0; i < note_count; ++i) own[i] = texts_in(crop, rc::note_1 + i);
    // Comes with the land as it is now, so that changes in its notes show up in the crop without
    // the crop being filed again.
    show_notes(linked(dbcur, crop, rc::land), own);
}

void Crop::shown() { show_totals(); }

std::string Crop::described_by() const { return name_on(p_.p_AD); }

u16 Crop::seasons() const
{
    // The longest of the three columns counts, so that refuses also gets to a line with a contract
    // but no season.
    return std::max({fdlin(nullptr, p_.p_SE), fdlin(nullptr, p_.p_AC), fdlin(nullptr, p_.p_CT)});
}

void Crop::show_totals()
{
    i64 acres = 0, pounds = 0;
    for (u16 line = 1, last = seasons(); line <= last; ++line) {
        const i64 sown = s8btd(text_of(p_.p_AC, line));
        acres += sown;
        pounds += sown * s8btd(text_of(p_.p_RA, line));
    }
    put_cents(p_.p_TA, 0, acres);
    // Two decimals times two decimals make four, and the hundredth brings them back to two: 12.50
    // acres at 80.00 are 1250 * 8000 = 10000000, then 100000, shown as 1000.00. It is taken of the
    // sum, so that what is rounded is rounded once.
    put_cents(p_.p_TQ, 0, share(pounds, 1, 100));
}

// ---- Filing

bool Crop::refuses()
{
    if (taken_by(text_of(p_.p_NO))) return refuse(*this, p_.p_NO, "Crop number has been used");
    if (lacks_link(p_.p_VA, 1)) return refuse(*this, p_.p_VA, "Variety not found. * lists them.");
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_LA); ++line)
        if (lacks_link(p_.p_LA, line)) return refuse(*this, p_.p_LA, "Land not found. * lists it.", line);
    // Pairs of contract and season: the same contract may stand on several lines as long as their
    // seasons differ.
    std::set<std::pair<DMA, std::string>> known;
    for (u16 line = 1, last = seasons(); line <= last; ++line) {
        if (lacks_link(p_.p_CT, line)) return refuse(*this, p_.p_CT, "Contract not found. * lists them.", line);
        const DMA contract = rlget(nullptr, p_.p_CT, line);
        const std::string season = text_in(nullptr, p_.p_SE, line);
        if (contract && season.empty()) return refuse(*this, p_.p_SE, "Which season of the contract is it?", line);
        if (contract && !known.insert({contract, season}).second)
            return refuse(*this, p_.p_SE, "This season of the contract stands on another line", line);
        // Only a remark, since store_contracts leaves out the link of such a line by the same test
        // and files the rest.
        if (const Record deal(rcred(dbcur, contract)); deal && !seed::runs_in(deal, u16(sbtol(season.c_str()))))
            remark(*this, "Contract " + text_in(deal, rec::pcontract::number) + " doesn't run in " + season +
                              ". The line is filed without it.");
    }
    return false;
}

void Crop::touches(Touched& t) const
{
    // Takes the links as filed and those on the screen, since a land or contract that was taken
    // off the crop changes as well. These are the two relations through which write_own writes to
    // other records.
    for (const auto& [relation, column] : {std::pair{rc::land, p_.p_LA}, {rc::contract, p_.p_CT}}) {
        t.relation(own_.record, u16(relation));
        t.prompt(column);
    }
}

// Lines without a contract grow under that of the line above them.
void Crop::store_contracts(MMD* crop) const
{
    empty_relation(crop, rc::contract);
    // With contract A on the line of 2025, none on 2026 and B on 2027, the line of 2026 is filed
    // under A if A runs in that year. A line without a season gets no link, but its contract still
    // holds for the lines below.
    DMA last = 0;
    std::set<std::pair<DMA, u16>> known;
    for (u16 line = 1; line <= seasons(); ++line) {
        const auto year = u16(sbtol(text_of(p_.p_SE, line)));
        if (const DMA own = rlget(nullptr, p_.p_CT, line)) last = own;
        const Record contract(year ? rcred(dbcur, last) : nullptr);
        // insert comes last, so a year is taken up only if the contract runs in it. refuses tests
        // the contracts that were typed; this also keeps an inherited one from getting the same
        // year twice.
        if (contract && seed::runs_in(contract, year) && known.insert({last, year}).second)
            rlput(crop, rc::contract, line, last);
    }
}

bool Crop::tell_contracts(const std::set<DMA>& contracts, MMD* crop) const
{
    // A null crop leaves no seasons, and so each contract is told that the crop has none under it;
    // take_back relies on that.
    const std::vector<seed::Season> all = crop ? seed::seasons_of_crop(crop) : std::vector<seed::Season>{};
    return std::ranges::all_of(contracts, [&](DMA address) {
        Record contract;
        // Held before it is changed, and written only if follow_crop has changed something. An
        // address of 0 or a contract that is gone counts as done; the first that can't be held or
        // written ends the loop with false.
        return !address ||
               (hold_other(dbcur, address, contract) &&
                (!contract || !seed::follow_crop(contract, own_.address, seed::seasons_with(all, address)) ||
                 rcwrt(dbcur, contract)));
    });
}

bool Crop::write_own()
{
    MMD* const crop = own_.record;
    if (taken_by(text_of(p_.p_NO))) {  // filed by somebody else since it was asked for
        message(MSGF_TIMED, "Crop number has been used");
        return false;
    }
    // Taken before the links are overwritten below. Contracts and land that the crop is about to
    // leave would otherwise not hear of it and go on listing it.
    std::set<DMA> contracts = seed::links_in(crop, rc::contract), land = seed::links_in(crop, rc::land);
    empty_relation(crop, rc::variety);
    if (const DMA variety = rlget(nullptr, p_.p_VA, 0)) rlput(crop, rc::variety, 1, variety);
    store_links(crop, rc::land, p_.p_LA);
    store_links(crop, rc::t_41, p_.p_41);
    store_contracts(crop);
    // Has to come after store_links, because linked looks the land up in the crop, and its notes
    // have to be those of the land now chosen.
    const Notes notes = notes_without(linked(dbcur, crop, rc::land));
    for (u16 i = 0; i < note_count; ++i) fdput(crop, rc::note_1 + i, 0, merged({}, notes[i]).c_str());
    // Old and new together, so that both the contracts left and those joined are told.
    contracts.merge(seed::links_in(crop, rc::contract));
    const std::set<DMA> now = seed::links_in(crop, rc::land);
    land.insert(now.begin(), now.end());
    return tell_contracts(contracts, crop) && std::ranges::all_of(land, [&](DMA one) {
               // Each land, old or new, is told whether it is still among the crop's: one that was
               // left drops the crop from its list, the others keep or get it.
               return list_in(dbcur, one, rec::land::crops, own_.address, now.contains(one), true);
           });
}

// Filed again, write_own puts right what differs.
bool Crop::take_back(Fate fate)
{
    if (fate != Fate::deleted) return true;
    // The contracts get no seasons from this crop any more, and each land takes it off its list.
    // As in write_own, the land isn't touched if a contract fails.
    return tell_contracts(seed::links_in(own_.record, rc::contract), nullptr) &&
           std::ranges::all_of(seed::links_in(own_.record, rc::land),
                               [&](DMA one) { return list_in(dbcur, one, rec::land::crops, own_.address, false); });
}

// The contract from which this screen was opened takes the seasons over.
void Crop::after_filing()
{
    // Without a waiting opener there is nobody to hand over to. G_rcusr1 is set before the call,
    // so that what runs in it already finds HAND_CROP there.
    if (!opener_waits(pws)) return;
    gbl->G_rcusr1 = HAND_CROP;
    krt_hand_over(pws->parentPWS);
}

}  // namespace plantings
