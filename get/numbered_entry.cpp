// Entry of a record by its number.
#include "numbered.h"
#include "lookup.h"
#include "walk.h"

namespace
{

// Looks up one typed number, first exactly, then as a beginning. what_ is a reference, so the
// Numbered must outlive the search; enter_numbered uses the object within a single expression.
class Search
{
public:
    Search(PWS* pws, u32 flags, const Numbered& what)
        : pws_(pws), flags_(flags), what_(what), index_(ixopen(what.dbcur, what.file, 1))
    {
    }

    DMA found()
    {
        uchar typed[202];
        ucl(rmvwhite(cpn(pws_->G_kout, typed, 200)));
        const bool may_list = !(flags_ & LK_NO_LIST);
        // Without a list a star has no special meaning, so even a pattern is then tried as an
        // exact number.
        if (!(may_list && is_pattern(typed)) && lenstr(typed) <= 20)
            if (const DMA exact = find_text(what_.dbcur, index_, typed)) return wanted(exact);
        return may_list && pws_->G_action != EXIT_ESC ? begins_so(typed) : refused("");
    }

private:
    DMA refused(const std::string& why)
    {
        const std::string unknown =
            what_.called + std::string(" not found. * lists them. New ones are made from the menu.");
        if (!is_silent(flags_)) message(refusal, (why.empty() ? unknown : why).c_str());
        return 0;
    }

    // An exact number is refused if its record can't be read or isn't wanted. why_not, where
    // given, supplies the reason; otherwise the general text is used.
    DMA wanted(DMA address)
    {
        const Record record(rcredf(what_.dbcur, address, what_.file));
        if (record && (!what_.is_wanted || what_.is_wanted(record))) return address;
        return refused(record && what_.why_not ? what_.why_not(record) : "");
    }

    DMA begins_so(uchar* typed)
    {
        // Must be asked before the star is added, or a plain beginning would look like a pattern.
        const bool is_asked_for = is_pattern(typed);
        if (!is_asked_for) cpcat(201, typed, "*", nullptr);
        std::vector<DMA> hits;
        reset_ctrlc();
        for (Scan scan(what_.dbcur, index_, typed); const DMA address = scan.next();) {
            const Record record(rcredf(what_.dbcur, address, what_.file));
            // Addresses are collected before a list exists, so that a single hit can be returned
            // without opening one.
            if (record && (!what_.is_wanted || what_.is_wanted(record))) hits.push_back(address);
            if (ctrlc()) break;
        }
        if (hits.empty()) return refused("");
        // If 1204 is the only number beginning with 12, "12" takes it at once, while "12*" still
        // shows the list.
        if (hits.size() == 1 && !is_asked_for) return hits.front();
        LookupList list(pws_, what_.columns);
        for (const DMA address : hits) {
            if (list.user_is_done()) break;
            const Record record(rcredf(what_.dbcur, address, what_.file));
            if (record) what_.row(list, address, record);
        }
        return list.choice();
    }

    PWS* pws_;
    u32 flags_;
    const Numbered& what_;
    const Record index_;
};

}  // namespace

DMA enter_numbered(u32 flags, const Numbered& what)
{
    PWS* const pws = krt_pws();
    gbl->G_rckav = 0;
    if (key_leads_elsewhere(pws)) return 0;
    turn_star_key_into_pattern(pws, flags, false);
    const bool is_empty = !pws->G_kout[0];
    const DMA found = is_empty ? 0 : Search(pws, flags, what).found();
    const Record record(rcredf(what.dbcur, found, what.file));
    // A beginning is replaced by the full number, in the buffer and on the screen, unless the
    // caller wants the text kept.
    if (record && !(flags & LK_KEEP_TEXT)) {
        const std::string number(ctext(fdget(record, 1, 1)).line());
        cpn(number.c_str(), pws->G_kout, 2049);
        fdput(nullptr, pws->G_prompt, pws->G_fldlin, number.c_str());
    }
    // An empty field under LK_EMPTY_OK sets neither bit: nothing was found and nothing is refused.
    if (record)
        gbl->G_rckav |= RES_FOUND;
    else if (!is_empty || !(flags & LK_EMPTY_OK))
        gbl->G_rckav |= RES_REFUSED;
    close_entry(pws, gbl->G_rckav & RES_REFUSED && !is_silent(flags));
    accept_as_enter(pws);
    return record ? found : 0;
}
