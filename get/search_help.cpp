// Search help: from a prompt that names a record to the screen of that record, and back with the one chosen there.
#include "items.h"
#include "layouts.h"
#include "walk.h"
#include "rec/gj.h"
#include "rec/name.h"
#include "rec/tj.h"

namespace
{

// Opens the screen of the record that a prompt names and brings the record chosen there back into
// the prompt. The shelp_ functions with a kind go through superhelp, where target_of_kind turns
// typed text and link into a screen and a record. shelp_any starts from the linked record or the
// entry's argument instead. Both ways end in open, which hands the record over in G_SuperEditDMA,
// runs the other screen and reads the choice from the same field.
enum Kind : u16 {
    ACCOUNT = 1,
    ITEM,
    NAME,
    CUSTOMER,
    VENDOR,
    EMPLOYEE,
    PART,
    PURCHASE_INVOICE,
    INVOICE_OF_VENDOR,
    PURCHASE_ORDER,
    SALES_ORDER,
    CHECK,
    SALES_INVOICE,
    PAYCHECK,
    TIME_TICKET,
    RECEIPT,
    INVOICE_OF_CUSTOMER,
    JOURNAL,
    BY_TEXT = 0xFFFF
};

// By F1, by the key "Open", or by a double click.
bool asked_for_help(const PWS* pws)
{
    return pws->G_lastkey == KEY_F1 || pws->G_lastkey == KEY_F4 || pws->G_action == EXIT_SEARCH;
}

// F4 opens what the cursor stands on. Only where that is nothing does the screen's own F4 follow.
bool leaves_key_to_screen(PWS* pws)
{
    if (pws->G_lastkey != KEY_F4) return false;
    const bool is_empty = !pws->G_kout[0];
    // This side effect keeps the screen's own F4 from running as well, so the function may be
    // called only once it is clear that help is wanted.
    if (!is_empty) pws->stopfuncs = 1;
    return is_empty;
}

DMA linked_record(const PWS* pws) { return rlget(nullptr, pws->G_prompt, pws->G_fldlin); }

u16 file_of(u16 dbcur, DMA address)
{
    // A link whose record cannot be read gives file 0, which target_of_kind then compares with the
    // file numbers like any other.
    const Record record(rcred(dbcur, address));
    return record ? record->MMD_RCD->RCD_fl : 0;
}

std::string typed_text(const PWS* pws)
{
    // The text is cleaned in a copy, because G_kout must keep what the user typed. Anything behind
    // 99 characters is cut off.
    uchar text[100];
    return reinterpret_cast<char*>(ucl(rmvwhite(cpn(pws->G_kout, text, 99))));
}

DMA find(u16 dbcur, MMD* index, const std::string& text) { return find_text(dbcur, index, text.c_str()); }

// The first entry at or behind the text: a part is rarely typed whole.
DMA find_nearest(u16 dbcur, MMD* index, const std::string& text)
{
    uchar key[64] = {};
    keytext(text.c_str(), key, 20);
    // An empty text finds nothing here, instead of the first part of the index. The zeros behind
    // the 20 bytes of text put the key before the entries of every owner, so "S" leads to S1
    // whichever item S1 belongs to.
    return text.empty() || !index ? 0 : ixbest(dbcur, index, key);
}

// "ITEM.PART": the part of that item, else any of that number.
DMA find_part(u16 dbcur, const std::string& item, const std::string& part)
{
    const DMA owner = find(dbcur, gbl->invix1[dbcur], item);
    uchar key[64] = {};
    keytext(part.c_str(), key, 20);
    // The index orders parts by 20 bytes of number and then by the 8 bytes of the item's address.
    // For "DRILL.S1" the key is S1 followed by the address of DRILL, which tells it from an S1 of
    // another item.
    std::memcpy(key + 20, &owner, 8);
    MMD* index = gbl->invauxix1[dbcur];
    // Without a known item there is no owner to put in the key, so the exact lookup is left out
    // and the number alone decides.
    const DMA own = owner ? ixexac(dbcur, index, key) : 0;
    return own ? own : find(dbcur, index, part);
}

// Which of several documents with one number belongs to the name on the caller's screen.
DMA find_of_name(u16 dbcur, MMD* index, const std::string& text, DMA name)
{
    if (text.empty()) return 0;
    for (Walk documents(dbcur, index, ctext(text.c_str())); const DMA address : documents) {
        const Record document(rcred(dbcur, address));
        // The document's link in field 1 leads to its entry, and the entry holds the name. A
        // document that cannot be read gives address 0, fails the test below and lets the walk go
        // on to the next one.
        const Record entry(rcred(dbcur, document ? rlget(document, 1, 1) : 0));
        if (entry && rlget(entry, rec::tj::name, 1) == name) return address;
    }
    return 0;
}

// An empty screen means that nothing opens. A screen with record 0 opens without a record, and
// only then may the user's choice come back into the prompt.
struct Target {
    std::string screen;
    DMA record = 0;
};

Target target_of_kind(PWS* pws, u16 dbcur, u16 kind)
{
    // Without a point, find gives npos and "before" is the whole text. For "DRILL.S1" it is
    // "DRILL".
    const std::string text = typed_text(pws), before = text.substr(0, text.find('.'));
    const size_t point = text.find('.');
    const DMA linked = linked_record(pws);
    const u16 file = file_of(dbcur, linked);
    // The typed number comes first; the linked record serves when that number finds nothing.
    const auto by = [&](MMD* index) {
        const DMA found = find(dbcur, index, text);
        return found ? found : linked;
    };
    switch (kind) {
        case ACCOUNT:
            if (cmpbn(pws->G_arg, "job") == 0)
                return {"JOB", find(dbcur, gbl->jobix1[dbcur], text.substr(0, text.find('+')))};
            // What follows a "." or a "+" is not part of the account's number: "4000.10" and
            // "4000+J100" both look for 4000. A text that begins with the point keeps it, since
            // nothing would be left in front.
            return {"GL", find(dbcur, gbl->glix1[dbcur], (point == 0 ? text : before).substr(0, text.find('+')))};
        case ITEM:
        case PART:
            // The whole text must be tried before it is split, or "DRILL.8" would be taken for
            // part 8 of DRILL. Without a point this step is left out, as the last line of the case
            // does the same lookup.
            if (const DMA item = point == std::string::npos ? 0 : find(dbcur, gbl->invix1[dbcur], text))
                return {"INVENTORY", item};  // with a "." of its own
            if (point != std::string::npos)
                if (const DMA part = find_part(dbcur, before, text.substr(point + 1))) return {"INVENTORY AUX", part};
            // Only a prompt for parts looks for a part without a point in the text. A prompt for
            // items goes on to the item of that number.
            if (kind == PART && point == std::string::npos)
                return {"INVENTORY AUX", find_nearest(dbcur, gbl->invauxix1[dbcur], text)};
            return {"INVENTORY", find(dbcur, gbl->invix1[dbcur], before)};
        case NAME:
            return {"NAME", find(dbcur, gbl->nameix1[dbcur], text)};
        case CUSTOMER:
            return {"AR", find(dbcur, gbl->nameix1[dbcur], text)};
        case VENDOR:
            return {"AP", find(dbcur, gbl->nameix1[dbcur], text)};
        case EMPLOYEE:
            return {"EMP", find(dbcur, gbl->nameix1[dbcur], text)};
        case PURCHASE_INVOICE:
            return {linked && file == gbl->sifile[dbcur] ? "SI" : "PI", linked};
        case INVOICE_OF_VENDOR:
            // The caller's name must still stand in gbl->G_rcusr at this moment. The function open
            // puts HAND_SHOW into the same field and clears it afterwards.
            return {"PI", find_of_name(dbcur, gbl->piix4[dbcur], text, gbl->G_rcusr)};
        case INVOICE_OF_CUSTOMER:
            return {"SI", find_of_name(dbcur, gbl->siix1[dbcur], text, gbl->G_rcusr)};
        case PURCHASE_ORDER:
            return {"PO", linked};
        case SALES_ORDER: {
            const Record order(rcredf(dbcur, linked, gbl->sofile[dbcur]));
            return {order ? std::string(document_screen(dbcur, order).line()) : "SO", linked};
        }
        case CHECK: {
            // A link to something other than a check leads to the receipts. Without a link, a
            // number that no check has is looked for among the paychecks, and their screen opens
            // even if it is not there; an empty text opens CD.
            if (linked && file != gbl->cdfile[dbcur]) return {"CR", by(gbl->crix1[dbcur])};
            const DMA check = by(gbl->cdix1[dbcur]);
            return check || text.empty() ? Target{"CD", check} : Target{"PJ", find(dbcur, gbl->pjix1[dbcur], text)};
        }
        case SALES_INVOICE: {
            // The order matters: with no link there is no file to compare, and the invoice screen
            // opens empty. A linked sales invoice lets document_screen choose its screen.
            if (!linked || file == gbl->sifile[dbcur]) {
                const Record invoice(rcred(dbcur, linked));
                return {invoice ? std::string(document_screen(dbcur, invoice).line()) : "SI", linked};
            }
            return {file == gbl->crfile[dbcur] ? "CR" : "PI", linked};
        }
        case PAYCHECK:
            return {"PJ", find(dbcur, gbl->pjix1[dbcur], text)};
        case TIME_TICKET: {
            const DMA ticket = rlget(nullptr, pws->G_prompt, 0);
            return ticket ? Target{"TIMETICKET", ticket} : Target{};
        }
        case RECEIPT:
            if (linked && file != gbl->crfile[dbcur]) return {"CD", linked};
            return {"CR", by(gbl->crix1[dbcur])};
        case JOURNAL:
            return {"GJ", by(gbl->gjix1[dbcur])};
        default:
            return {};
    }
}

// Names without the asked role have a screen of their own.
void choose_name_screen(u16 dbcur, Target& target)
{
    const struct {
        const char* screen;
        u16 link;
    } roles[] = {{"AR", rec::name::customer}, {"AP", rec::name::vendor}, {"EMP", rec::name::employee}};
    for (const auto& role : roles) {
        // Without a record the asked role's screen stays, because there is no name whose role
        // could be looked up.
        if (target.screen != role.screen || !target.record) continue;
        const Record name(rcredf(dbcur, target.record, gbl->namefile[dbcur]));
        // A name with no customer link, asked for as "AR", opens on "NAME" instead.
        if (name && !rlget(name, role.link, 0)) target.screen = "NAME";
        return;
    }
}

// The text shown for a record chosen on the other screen: the entry's argument, without a "[...]" in front.
std::string shown_text(const PWS* pws)
{
    uchar text[1025];
    rmvwhite(cpn(pws->G_arg, text, 1023));
    // The positions count from 1, and 0 means that the character is absent. In "[x] Chosen" the
    // closing bracket is at 3, so text + 3 begins just behind it.
    const int open = srhc(text, '['), close = srhc(text, ']');
    return reinterpret_cast<char*>(text) + (open && close ? close : 0);
}

void open(PWS* pws, u16 dbcur, Target target, const std::string& text)
{
    if (target.screen.empty()) return;
    choose_name_screen(dbcur, target);
    // The other screen works with the same PWS, so the two hot_print texts are kept here and put
    // back after it closes.
    uchar from[100], to[100];
    cpn(pws->s_hot_print, from, 99);
    cpn(pws->e_hot_print, to, 99);
    // The bit is remembered because the other screen may clear it. It is only ever set again
    // below, not cleared.
    const u32 hidden = pws->G_3control & GC3_HIDE_FIGURES;
    pws->G_lbuttondown = 0;
    pws->G_action = EXIT_NONE;
    pws->G_SuperEditPrompt = pws->G_prompt;
    pws->G_SuperEditLine = pws->G_fldlin;
    pws->G_SuperEditDMA = target.record;
    gbl->G_rcusr = HAND_SHOW;
    pws->G_9control |= GC9_WAIT_CHILD;
    const bool was_empty = !pws->G_kout[0];  // the other screen may fill it
    screen(SCREEN_BY_NAME, 1, 0, target.screen.c_str());
    cpn(from, pws->s_hot_print, 99);
    cpn(to, pws->e_hot_print, 99);
    pws->G_action = EXIT_NONE;
    pws->G_lastkey = 0;
    if (hidden) pws->G_3control |= GC3_HIDE_FIGURES;
    // The choice is taken and the field emptied in one step, so that a later call cannot mistake
    // it for its own.
    const DMA chosen = pws->G_SuperEditDMA.exchange(0);
    gbl->G_rcusr = 0;
    // Where a record was handed over, the user only went to look at it and the prompt stays as it
    // is. The same goes for leaving without a choice.
    if (target.record || !chosen) return;
    // Without a text of its own the prompt takes the record's number, whatever was typed before.
    const std::string shown = text.empty() ? number_of(dbcur, chosen) : text;
    fdputf(nullptr, pws->G_prompt, pws->G_fldlin, shown.c_str());
    rlput(nullptr, pws->G_prompt, pws->G_fldlin, chosen);
    pws->G_2control |= GC2_FILLED_BY_LIST;
    // The typing buffer is replaced only if it was empty or the record's number is to be shown.
    // Otherwise just the field and its link change.
    if (text.empty() || was_empty) {
        cpn(shown.c_str(), pws->G_kout, 2049);
        pws->G_6control |= GC6_RUN_LIST_TWICE;
    }
    gbl->G_rckav = 0;
}

// On the left is the text in the entry, on the right the screen it opens. Several texts may share
// a screen, as INVAUX and INVENTORYAUX do.
constexpr const char* screens_by_text[][2] = {{"AP", "AP"},
                                              {"AR", "AR"},
                                              {"EMP", "EMP"},
                                              {"NAME", "NAME"},
                                              {"CD", "CD"},
                                              {"CR", "CR"},
                                              {"GJ", "GJ"},
                                              {"GL", "GL"},
                                              {"JOB", "JOB"},
                                              {"INVENTORYAUX", "INVENTORY AUX"},
                                              {"IC", "IC"},
                                              {"PI", "PI"},
                                              {"PJ", "PJ"},
                                              {"PO", "PO"},
                                              {"INVAUX", "INVENTORY AUX"},
                                              {"SI", "SI"},
                                              {"SO", "SO"},
                                              {"TJ", "tj"},
                                              {"QUOTE", "QUOTE"},
                                              {"INVENTORY", "INVENTORY"},
                                              {"TT", "TIMETICKET"},
                                              {"TIMETICKET", "TIMETICKET"}};

}  // namespace

void superhelp(ushort dbcur, ushort kind)
{
    PWS* pws = krt_pws();
    // This kind asks for no key and looks up nothing: the caller must have put the record into
    // G_SuperEditDMA beforehand.
    if (kind == BY_TEXT) {
        for (const auto& row : screens_by_text)
            if (cmpb(pws->G_kout, row[0]) == 0) open(pws, dbcur, {row[1], pws->G_SuperEditDMA}, shown_text(pws));
        return;
    }
    // The key is tested first, because leaves_key_to_screen may set stopfuncs.
    if (!asked_for_help(pws) || leaves_key_to_screen(pws)) return;
    open(pws, dbcur, target_of_kind(pws, dbcur, kind), shown_text(pws));
}

static void help(u16 kind) { superhelp(krt_pws()->G_dbapl, kind); }

void shelp_acctchart(void) { help(ACCOUNT); }
void shelp_inv(void) { help(ITEM); }
void shelp_name(void) { help(NAME); }
void shelp_cust(void) { help(CUSTOMER); }
void shelp_vend(void) { help(VENDOR); }
void shelp_staffbook(void) { help(EMPLOYEE); }
void shelp_invaux(void) { help(PART); }
void shelp_billdesk(void) { help(PURCHASE_INVOICE); }
void shelp_piv(void) { help(INVOICE_OF_VENDOR); }
void shelp_buyorders(void) { help(PURCHASE_ORDER); }
void shelp_orderdesk(void) { help(SALES_ORDER); }
void shelp_cashout(void) { help(CHECK); }
void shelp_invoicedesk(void) { help(SALES_INVOICE); }
void shelp_pj(void) { help(PAYCHECK); }
void shelp_timecards(void) { help(TIME_TICKET); }
void shelp_cashin(void) { help(RECEIPT); }
void shelp_siv(void) { help(INVOICE_OF_CUSTOMER); }
void shelp_journalbook(void) { help(JOURNAL); }

namespace
{

// True as soon as one of the bits is set, not only when all are.
bool has(MMD* record, int slot, u16 bits) { return fixget<u16>(record, slot) & bits; }

std::string journal_screen(MMD* record)
{
    // A journal marked both ways counts as a transfer, because that bit is tested first.
    return has(record, rec::gj::status, rec::gj::f_transfer) ? "IC"
           : has(record, rec::gj::status, rec::gj::f_invjob) ? "INVJOB"
                                                             : "GJ";
}

constexpr int process_codes = 69;  // field

std::string processing_screen(MMD* record)
{
    const uchar* codes = fdget(record, process_codes, 0);
    return CheckFlagString(codes, "0,B") ? "BLEND" : CheckFlagString(codes, "CMP") ? "COMPOSE" : "PROCESS";
}

// The screen of a linked record; the entry's argument may ask for the screen without the record.
Target target_of_link(u16 dbcur, DMA linked, const std::string& argument)
{
    const Record record(rcred(dbcur, linked));
    // With a link that cannot be read shelp_any stops; it does not fall back on the argument.
    if (!record) return {};
    const std::string file = reinterpret_cast<const char*>(dadname(dbcur, record->MMD_RCD->RCD_fl));
    if (file == "NAME") {
        const bool role = argument == "AR" || argument == "AP" || argument == "EMP";
        return {role ? argument : "NAME", linked};
    }
    // A linked GL record with the argument "GL" gives the screen with record 0. shelp_any then
    // goes on to target_of_argument, where the typed text may name another account.
    if (file == "GL" || file == "INVENTORY") return {file, argument == file ? 0 : linked};
    // This must come before the loop, which would send every PO to the screen that document_screen
    // names.
    if (file == "PO" && argument == "GROWERCONTRACT") return {argument, linked};
    for (const char* document : {"PO", "SO", "PI", "SI"})
        if (file == document) return {std::string(document_screen(dbcur, record).line()), linked};
    if (file == "GJ") return {journal_screen(record), linked};
    if (file == "PROCESS") return {processing_screen(record), linked};
    if (file == "CONTRACT") return {"APMULTICONTRACT", linked};
    if (file == "TJ") return {"tj", linked};
    for (const char* own :
         {"CD", "CR", "PJ", "TIMETICKET", "JOB", "LOT", "CROP", "LAND", "SALES CONTRACT", "STACK", "HAY CONTRACT"})
        if (file == own) return {file, linked};
    return {};
}

// Nothing linked: the argument names the screen, and the typed text may name the record.
Target target_of_argument(u16 dbcur, const std::string& argument, const std::string& text)
{
    // The first two letters of the argument choose the index, so "INVENTORY" is searched through
    // invix1. No two rows begin alike, hence at most one lookup is made.
    const struct {
        const char* begins;
        db_index GBL::*index;
    } rows[] = {{"AP", &GBL::nameix1}, {"AR", &GBL::nameix1}, {"EM", &GBL::nameix1}, {"NA", &GBL::nameix1},
                {"CD", &GBL::cdix1},   {"CR", &GBL::crix1},   {"GJ", &GBL::gjix1},   {"GL", &GBL::glix1},
                {"IN", &GBL::invix1},  {"PI", &GBL::piix1},   {"PJ", &GBL::pjix1},   {"PO", &GBL::poix1},
                {"SI", &GBL::siix1},   {"SO", &GBL::soix1}};
    // The argument is the screen's name even if no row fits it or the text finds nothing.
    Target target{argument, 0};
    if (argument.empty() || text.empty()) return target;
    std::string number = text;
    const size_t point = text.find('.');
    if (point != std::string::npos && point > 0) {
        if (argument.compare(0, 2, "GL") == 0) number = text.substr(point);
        if (argument.compare(0, 2, "IN") == 0) number = text.substr(point + 1);
    }
    for (const auto& row : rows) {
        if (argument.compare(0, 2, row.begins) != 0) continue;
        target.record = find(dbcur, (gbl->*row.index)[dbcur], number);
        const Record record(rcred(dbcur, target.record));
        if (record && argument == "GJ" && has(record, rec::gj::status, rec::gj::f_transfer)) target.screen = "IC";
    }
    return target;
}

}  // namespace

void shelp_any(void)
{
    PWS* pws = krt_pws();
    if (!asked_for_help(pws)) return;
    // Unlike the help by kind, this one keeps F4 from the screen even when the entry is empty.
    if (pws->G_lastkey == KEY_F4) pws->stopfuncs = 1;
    const u16 dbcur = pws->G_dbapl;
    uchar text[1025];
    const std::string argument = reinterpret_cast<char*>(ucl(rmvwhite(cpn(pws->G_arg, text, 1023))));
    Target target;
    if (const DMA linked = linked_record(pws)) {
        // The bit holds for this block only: the screen of the linked record opens with it, while
        // the search by argument below runs without it.
        const WithBits linked_screen(gbl->G_control, GBL_SHOW_LINKED);
        target = target_of_link(dbcur, linked, argument);
        if (target.screen.empty()) return;
        if (target.record) {
            open(pws, dbcur, target, argument);
            return;
        }
    }
    open(pws, dbcur, target_of_argument(dbcur, argument, typed_text(pws)), argument);
}
