// Entry of a crop.
#include "numbered.h"
#include "lookup.h"
#include "seed.h"
#include "rec/crop.h"
#include "rec/land.h"
#include "rec/name.h"
#include "rec/variety.h"

namespace
{

namespace rc = rec::crop;

std::string line_of(MMD* record, int field) { return record ? std::string(ctext(fdget(record, field, 1)).line()) : ""; }

std::string joined(std::initializer_list<std::string> parts, const char* between)
{
    std::string text;
    for (const std::string& part : parts)
        if (!part.empty()) text += (text.empty() ? "" : between) + part;
    return text;
}

std::string place_of(MMD* crop, MMD* land)
{
    return joined({line_of(land, rec::land::location), line_of(land, rec::land::location2), line_of(crop, rc::place)},
                  ", ");
}

class CropSearch
{
public:
    CropSearch(PWS* pws, u32 flags, DMA grower, DMA variety)
        : pws_(pws), flags_(flags), dbcur_(get_thread_dbcur()), grower_(grower), variety_(variety)
    {
    }

    DMA run(uchar* typed)
    {
        if (!(flags_ & LK_NO_LIST) && is_pattern(typed)) return pws_->G_action == EXIT_ESC ? 0 : listed(typed);
        uchar key[202];
        cpn(typed, key, 199);
        bool shortened = false;
        do {
            for (const u16 number : {u16(1), u16(2)}) {
                const std::vector<DMA> hits = matches(key, number);
                if (hits.empty() || (hits.size() > 1 && may_not_list())) continue;
                if (hits.size() > 1 || shortened) return may_not_list() ? 0 : listed(key);
                gbl->G_rckav |= RES_FOUND;
                is_found_ = true;
                return suits(hits.front()) ? hits.front() : 0;
            }
        } while (!(flags_ & LK_FIRST_INDEX) && widen(key, shortened));
        return 0;
    }

    bool is_found() const { return is_found_; }  // though it may not suit, or have been left in the list

private:
    bool may_not_list() const { return pws_->G_action == EXIT_ESC || flags_ & LK_NO_LIST; }
    Record open_one(DMA address) const
    {
        Record crop(rcredf(dbcur_, address, gbl->cropfile[dbcur_]));
        if (crop && fixget<u16>(crop, rc::status) & rc::f_closed && !(flags_ & LK_CLOSED)) crop.reset();
        return crop;
    }

    // A figure names a crop by the whole of its number, or it would find whatever land has it, too.
    std::vector<DMA> matches(const uchar* key, u16 index) const
    {
        std::vector<DMA> hits;
        reset_ctrlc();
        for (Scan scan(dbcur_, index == 1 ? gbl->cropix1[dbcur_] : gbl->cropix2[dbcur_], key);
             const DMA address = scan.next();) {
            if (ctrlc()) break;
            if (std::ranges::find(hits, address) != hits.end()) continue;
            const Record crop = open_one(address);
            if (!crop || (index == 2 && std::isdigit(key[0]) && cmpb(fdget(crop, rc::number, 1), key) != 0)) continue;
            hits.push_back(address);
        }
        return hits;
    }

    bool is_of_variety(MMD* crop) const  // under whatever name
    {
        const DMA its = rlget(crop, rc::variety, 1);
        return !variety_ || its == variety_ || master_of(dbcur_, its) == master_of(dbcur_, variety_);
    }

    bool suits(DMA address) const
    {
        const Record crop(rcredf(dbcur_, address, gbl->cropfile[dbcur_]));
        if (!is_of_variety(crop)) {
            if (!is_silent(flags_)) message(MSGF_TIMED, "Variety on crop record doesn't match");
            return false;
        }
        return !grower_ || rlget(crop, rc::grower, 1) == grower_ || is_silent(flags_) ||
               noyes(MSGF_QUESTION | MSGF_BOX, "Grower on crop record doesn't match. Select this crop record anyway") &
                   0xFF;
    }

    void add_row(PickList& list, DMA address, MMD* crop) const
    {
        const Record variety(rcred(dbcur_, rlget(crop, rc::variety, 1))), land(rcred(dbcur_, rlget(crop, rc::land, 1))),
            grower(rcred(dbcur_, rlget(crop, rc::grower, 1)));
        const i64 acres = s8btd(fdget(crop, rc::acres, 1));
        list.add(address,
                 {fdget(crop, rc::number, 1),
                  joined({line_of(variety, rec::variety::name), line_of(variety, rec::variety::kind)}, " ").c_str(),
                  place_of(crop, land).c_str(), line_of(grower, rec::name::full_name).c_str(),
                  acres ? sftob(double(acres) / 100, nullptr, 20, 2) : nullptr});
    }

    DMA listed(const uchar* typed)
    {
        uchar key[202];
        cpn(typed, key, 199);
        if (!ends_in_star(key)) cpcat(201, key, typed, "*", nullptr);
        LookupList list(pws_, {{"Crop ID", COL_ID, 90},
                               {"Plant", COL_TEXT, 200},
                               {"Location", COL_TEXT, 180},
                               {"Grower", COL_TEXT, 180},
                               {"Acres", COL_QUANTITY, 70}});
        bool shortened = false;
        do {
            for (Scan scan(dbcur_, gbl->cropix2[dbcur_], key); const DMA address = scan.next();) {
                if (ctrlc() || list.user_is_done()) break;
                if (!list.empty() && list.lists(address)) continue;
                const Record crop = open_one(address);
                if (!crop || (grower_ && rlget(crop, rc::grower, 1) != grower_) || !is_of_variety(crop)) continue;
                add_row(list, address, crop);
            }
        } while (list.empty() && !ctrlc() && widen(key, shortened));
        is_found_ = !list.empty();
        if (is_found_) return list.choice();
        message(MSGF_NOTE, "No crop records for that grower");
        return 0;
    }

    PWS* const pws_;
    const u32 flags_;
    const u16 dbcur_;
    const DMA grower_, variety_;
    bool is_found_ = false;
};

// Comments run on, in lines as wide as the box.
std::string comments_of(const char* heading, MMD* record, int field)
{
    std::string text;
    for (u16 line = 1; record && line <= fdlin(record, field); ++line) {
        std::string words(ctext(fdget(record, field, line)).line());
        words.erase(0, words.find_first_not_of(" \t"));
        words.erase(words.find_last_not_of(" \t") + 1);
        if (!words.empty()) text += (text.empty() ? "" : " ") + words;
    }
    if (text.empty()) return text;
    constexpr int width = 250;
    std::string box = std::string("\xFE") + heading;
    while (measure_text(1, text.c_str(), "", 0, 0, 0) >= width) {
        uchar part[802] = "", rest[802] = "";
        linebreakx(1, text.substr(0, 800).c_str(), width, part, rest);
        const std::string first(ctext(part).whole()), left(ctext(rest).whole());
        if (first.empty() || left.size() >= text.size()) break;
        box += "\xFE" + first;
        text = left;
    }
    return box + "\xFE" + text;
}

void show_crop_box(PWS* pws, u32 flags, MMD* crop)
{
    const u16 dbcur = get_thread_dbcur();
    const Record variety(rcred(dbcur, rlget(crop, rc::variety, 1))), land(rcred(dbcur, rlget(crop, rc::land, 1))),
        grower(rcred(dbcur, rlget(crop, rc::grower, 1)));
    const std::string plant = joined({line_of(variety, rec::variety::name), line_of(variety, rec::variety::kind)}, " ");
    const std::string text = joined({place_of(crop, land), plant, line_of(grower, rec::name::full_name)}, "\xFE") +
                             comments_of("Comments from field:", land, rec::land::comments) +
                             comments_of("Comments from crop:", crop, rc::comments);
    if (text.empty()) return;
    errmsg(flags | MSGF_BOX_STAYS, text.substr(0, 800).c_str(), 0, 0, "", "");
    if (pws->G_action != EXIT_ESC) return;
    pause_ms(1000);
    unhelp();
}

}  // namespace

DMA add_on_its_screen(ctext screen_name) { return add_on_screen(krt_pws(), screen_name); }

DMA getcrop(u32 flags, DMA grower, DMA variety, u16)
{
    PWS* const pws = krt_pws();
    const u16 dbcur = get_thread_dbcur();
    gbl->G_rckav = 0;
    if (key_leads_elsewhere(pws)) return 0;
    turn_star_key_into_pattern(pws, flags, false);
    uchar typed[202];
    ucl(rmvwhite(cpn(pws->G_kout, typed, 199)));
    std::string words(reinterpret_cast<char*>(typed));
    flags &= ~LK_CLOSED;
    if (words.ends_with("/C")) {
        flags |= LK_CLOSED;
        words.resize(words.size() - 2);
        cpn(words.c_str(), typed, 199);
    }
    CropSearch search(pws, flags, grower, variety);
    DMA found = words.empty() ? 0 : search.run(typed);
    if (!found && !words.empty() && !search.is_found() && wants_to_add(pws, flags, "Crop not found - add it now"))
        found = add_on_screen(pws, "CROP", words.c_str());
    const Record crop(rcredf(dbcur, found, gbl->cropfile[dbcur]));
    if (crop) {
        gbl->G_rckav |= RES_FOUND;
        const std::string number = line_of(crop, rc::number);
        cpn(number.c_str(), pws->G_kout, 2049);
        if (!(flags & LK_KEEP_TEXT)) fdput(nullptr, pws->G_prompt, pws->G_fldlin, number.c_str());
        if (!(flags & LK_NO_BOX)) show_crop_box(pws, flags & ~LK_CLOSED, crop);
    } else if (!(flags & LK_NO_RULES) && (!words.empty() || !(flags & LK_EMPTY_OK))) {
        gbl->G_rckav |= RES_REFUSED;
    }
    close_entry(pws, gbl->G_rckav & RES_REFUSED);
    accept_as_enter(pws);
    return crop ? found : 0;
}
