// Screens whose prompts are the slots of a record.
#include "card.h"
#include "../../document/master.h"
#include "picklist.h"
#include "postings.h"
#include "rec/aux.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/tj.h"
#include "rec/one.h"
#include "rec/screen.h"
#include "rec/users.h"

using namespace document;

namespace
{

// Each row gives the screen's name without blanks, the file of its records, the single record used
// where there is no file, the right it asks for and whether it is only read. "INVENTORYAUX" is the
// screen, "INVENTORY AUX" the file. Code that needs a file number must first see that the file is
// not null.
constexpr CardKind kinds[] = {
    {"GL", "GL", 0, rights::accounts, false},
    {"NAME", "NAME", 0, rights::customers, false},
    {"INVENTORY", "INVENTORY", 0, rights::items, false},
    {"INVENTORYAUX", "INVENTORY AUX", 0, rights::parts, false},
    {"PJ", "PJ", 0, rights::time_tickets, true},
    {"TJ", "TJ", 0, rights::journal, true},
    {"SI", "SI", 0, rights::sales_invoices, true},
    {"SO", "SO", 0, rights::sales_orders, true},
    {"SALESCONTRACT", "SALES CONTRACT", 0, rights::sales_orders, true},
    {"DEFAULTS", nullptr, rec::one::company, rights::installation, false},
    {"PREFERENCES", nullptr, rec::one::company, rights::installation, false},
    {"USERS", nullptr, rec::one::users, rights::installation, false},
};

const CardKind* kind_of_screen()
{
    // White space goes and capitals come before the comparison, so names in the table must be
    // written that way. A screen that is not listed gives null, and start() then refuses it.
    uchar name[100];
    ucl(rmvwhite(cpn(get_screen_name(0), name, 99)));
    for (const CardKind& kind : kinds)
        if (cmpb(name, kind.screen) == 0) return &kind;
    return nullptr;
}

// Calls the visitor for prompts whose label describes a slot, in the order of their numbers. A
// visitor cannot end the walk: its return only goes on to the next prompt, so a search must
// remember that it has found something.
template <class Visit>
void for_each_slot(PWS* pws, Visit visit)
{
    for (u16 p = 2; p <= pws->maxprompt; ++p) {
        const CardSlot slot = slot_of_label(fdget(pws->screenMMD, rec::screen::label, p));
        if (slot.kind) visit(p, slot);
    }
}

// The first matching prompt wins; 0 means that the screen has none.
u16 prompt_with(char kind, u16 number)
{
    u16 found = 0;
    PWS* pws = krt_pws();
    for_each_slot(pws, [&](u16 p, const CardSlot& slot) {
        if (!found && slot.kind == kind && slot.number == number) found = p;
    });
    return found;
}

// A label holds the place as a positive number, while fixed parts of a record lie at negative
// places: "B12:4" reads four bytes at -12. One and two bytes are read without a sign, four with
// one, and any other width is read as eight.
i64 fixed_value(MMD* record, const CardSlot& slot)
{
    const i32 place = -i32(slot.number);
    switch (slot.width) {
        case 1:
            return fixget<u8>(record, place);
        case 2:
            return fixget<u16>(record, place);
        case 4:
            return fixget<i32>(record, place);
        default:
            return fixget<i64>(record, place);
    }
}

}  // namespace

// Passwords are typed anew and never shown; the record keeps their hash.
static bool is_password(const CardKind& kind, const CardSlot& slot)
{
    if (slot.kind != 'F') return false;
    if (kind.singleton == rec::one::users) return slot.number == rec::users::password;
    return kind.singleton == rec::one::company && slot.number == rec::company::values &&
           slot.line == rec::company::l_supervisor;
}

CardSlot slot_of_label(ctext label)
{
    const std::string text(label.line());
    CardSlot slot{};
    // The second character must be a digit, because strtoul would also take blanks or a sign.
    if (text.size() < 2 || !std::isdigit(uchar(text[1])) || !std::strchr("FRB", text[0])) return slot;
    char* end = nullptr;
    slot.number = u16(std::strtoul(text.c_str() + 1, &end, 10));
    if (*end == '.' || *end == ':') {
        const bool line = *end == '.';
        (line ? slot.line : slot.width) = u16(std::strtoul(end + 1, &end, 10));
    }
    slot.letters = *end == 'A';
    if (slot.letters) ++end;
    // Nothing may be left over, the number may not be 0, and a width belongs to B and to B alone:
    // "B12" and "F3:2" are both turned down.
    if (*end || !slot.number || (text[0] == 'B') != (slot.width != 0)) return CardSlot{};
    slot.kind = text[0];
    return slot;
}

// The state lives in a block that belongs to the screen and outlasts this object. The owner tells
// whether it was set up for this screen already; if so, the record, the lock and the place of the
// walk are kept, else all is zeroed.
Card::Card() : pws_(krt_pws()), block_(*pws_->gls)
{
    if (block_.owner == pws_) return;
    nulls(&block_, sizeof block_);
    block_.owner = pws_;
}

u16 Card::database() const { return block_.kind->singleton == rec::one::users ? gbl->G_kavlib : pws_->G_dbapl; }
u16 Card::file_number() const { return dadfil(pws_->G_dbapl, block_.kind->file); }

// The pointer is emptied as the record is freed, so a second release finds nothing to free. The
// lock flag goes too: whoever wants to keep it, as show() does, must save it first.
void Card::release()
{
    fremod(std::exchange(block_.record, nullptr));
    block_.locked = block_.changed = 0;
}

// False when the screen is not in the table or the user lacks the right. Otherwise the card begins
// with the single record, with the record that was handed over, or empty with perhaps a number
// filled in.
bool Card::start()
{
    block_.kind = kind_of_screen();
    if (!block_.kind) return false;
    // Who may only keep the settings could give himself every other right among the users.
    const int needed = block_.kind->singleton == rec::one::users ? RIGHT_FULL : RIGHT_USE;
    if (!may_start(pws_, block_.kind->right, needed)) return false;
    release();
    fremod(block_.sr.keyid);
    block_.sr.keyid = rctmp();
    search_setup(&block_.sr);
    if (!block_.kind->file) {
        show(0);
        return true;
    }
    const DMA handed = handed_record(pws_, block_.kind->file);
    if (handed) {
        show(handed);
        return true;
    }
    clear();
    const u16 number = prompt_with('F', 1);
    const bool is_missed = pws_->parentPWS && gbl->G_rcusr == HAND_ADD;  // where the opener was, waiting meanwhile
    // The screen's own argument comes first; that of the opener is used only when it is empty and
    // the opener waits for a new record.
    const uchar* const text = pws_->G_arg[0] || !is_missed ? pws_->G_arg : pws_->parentPWS->G_arg;
    if (*text && number) {
        set(number, text);
        // Set after clear(), which would reset it. The filled-in number counts as a change, so
        // file() writes the card even if nothing more is typed.
        block_.changed = 1;
    }
    return true;
}

// The caller owns what is returned, and null means that it could not be had. For a single record
// the address is ignored.
MMD* Card::read(DMA address, bool for_change)
{
    const CardKind& kind = *block_.kind;
    if (!kind.file) {
        Record stored(rcone(database(), kind.singleton));
        if (!for_change) return stored.release();
        if (!stored) return rconel(database(), kind.singleton);  // the first users or settings
        // The stored copy serves only to learn the address; the record is then read once more
        // under lock.
        return lock_for_change(database(), stored->MMD_RCD->RCD_mlDMA, kind.right);
    }
    if (for_change) return lock_for_change(pws_->G_dbapl, address, kind.right);
    return rcredf(pws_->G_dbapl, address, file_number());
}

void Card::show(DMA address)
{
    // Read before the old record is released: if the lock is refused, record and screen stay as
    // they were and only the flags fall. change() sees by the fallen lock flag that it failed.
    MMD* record = read(address, block_.locked);
    if (!record && block_.locked) {
        block_.locked = block_.changed = 0;
        return;
    }
    // release() clears the flag, but the record just read may be locked, so it is carried over.
    const u16 locked = block_.locked;
    release();
    block_.locked = locked;
    block_.record = record;
    block_.address = record ? record->MMD_RCD->RCD_mlDMA : 0;
    rcclr(nullptr);
    if (record) show_slots();
    if (record && record->MMD_RCD->RCD_fl == rec::tj::file) show_entry();
    name_window();
    pws_->G_2control |= GC2_RECORD_SHOWN;
    scrndspl(7);
}

// Among the open screens each tells which record it holds.
void Card::name_window()
{
    // A prompt labelled "!" gives the title if there is one, else the name of the screen. The
    // number is added behind it in brackets, but not for single records, which have none.
    const u16 head = pmtlbl("!"), number = prompt_with('F', 1);
    std::string title(ctext(head > 1 ? fdget(nullptr, head, 1) : pws_->ScreenName).line());
    if (block_.record && block_.kind->file && number) title += " (" + std::string(ctext(text_of(number)).line()) + ")";
    set_menu_text(title.c_str());
}

// A user's rights are words, parted by blanks, where people read them.
std::string Card::exchanged(const CardSlot& slot, const uchar* text, uchar from, uchar to) const
{
    // On file the rights are parted by character 254, on the screen by blanks. The sign to be put
    // in also tells the direction: a blank asks for words to read, the other for the form on file.
    // Any other field passes unchanged.
    std::string copy(reinterpret_cast<const char*>(text));
    if (block_.kind->singleton == rec::one::users && slot.number == rec::users::grants) {
        std::replace(copy.begin(), copy.end(), char(from), char(to));
        return to == ' ' ? rights_in_words(copy) : rights_on_file(copy);
    }
    return copy;
}

// Passwords are not on the screen, but its lines move: their links tell where each one's password stands.
static void link_passwords(u16 prompt_number, u16 lines)
{
    for (u16 line = 1; line <= lines; ++line) rlput(nullptr, prompt_number, line, line);
}

static void move_passwords(MMD* record, u16 field, u16 prompt_number)
{
    std::vector<std::string> kept{""};  // a new line has none
    for (u16 line = 1; line <= fdlin(record, field); ++line)
        kept.emplace_back(ctext(fdget(record, field, line)).line());
    fddel(record, field, 0);
    const u16 lines = rllin(nullptr, prompt_number);
    for (u16 line = 1; line <= lines; ++line) {
        const DMA stood = rlget(nullptr, prompt_number, line);
        if (stood < kept.size()) fdput(record, field, line, kept[stood].c_str());
    }
    link_passwords(prompt_number, lines);  // filing may have to be tried again
}

void Card::show_slots()
{
    MMD* const record = block_.record;
    const u16 dbcur = database();
    // Three kinds of slot are filled from the record: text, links shown by the first field of the
    // record they lead to, and values at fixed places. store_slots() goes the other way, so both
    // must change together.
    for_each_slot(pws_, [&](u16 p, const CardSlot& slot) {
        if (is_password(*block_.kind, slot)) {
            // Only a prompt for the whole field needs links; a password at one fixed line cannot
            // move.
            if (!slot.line) link_passwords(p, fdlin(record, slot.number));
            return;
        }
        if (slot.kind == 'F') {
            if (slot.line)
                fdputf(nullptr, p, 0, fdget(record, slot.number, slot.line));
            else
                fdput(nullptr, p, 0, exchanged(slot, fdget(record, slot.number, 0), 254, ' ').c_str());
        } else if (slot.kind == 'R') {
            for (u16 line = slot.line ? slot.line : 1; line <= rllin(record, slot.number); ++line) {
                const DMA link = rlget(record, slot.number, line);
                const Record other(rcred(dbcur, link));
                const u16 shown = slot.line ? 1 : line;
                if (other) set_link(p, shown, fdget(other, 1, 1), link);
                if (slot.line) break;
            }
        } else {
            const i64 value = fixed_value(record, slot);
            // Zero leaves the prompt blank instead of showing a 0 or a date.
            if (!value) return;
            uchar text[80];
            if (slot.letters)
                set(p, flagtb(u32(value), text));
            else if (action(p) & PA_DATE)
                set(p, stodt2000(u16(value)));
            else
                set(p, s8dtb(value, text, 40));
        }
    });
}

// What an entry did, as bookkeepers read it.
void Card::show_entry()
{
    if (fixget<u16>(block_.record, rec::tj::flags) & rec::tj::f_void) set(pmtlbl("ST"), "VOID");
    const u16 names = pmtlbl("NM"), debits = pmtlbl("DR"), credits = pmtlbl("CR");
    for (u16 line = 1; line <= rllin(block_.record, rec::tj::account); ++line) {
        const Record account(rcred(pws_->G_dbapl, rlget(block_.record, rec::tj::account, line)));
        if (account) set_line(names, line, fdget(account, rec::gl::description, 1));
        // The sign decides the column and is then dropped: -2500 stands as 2500 among the credits,
        // 2500 among the debits. The amount is shown even if its account cannot be read.
        const i64 cents = s8btd(fdget(block_.record, rec::tj::amount, line));
        set_line(cents < 0 ? credits : debits, line, std::to_string(std::abs(cents)).c_str());
    }
}

// Changes only the record in memory; write() puts it on file. Prompts that merely display are
// passed over, so what the record holds for them is kept.
void Card::store_slots()
{
    MMD* const record = block_.record;
    for_each_slot(pws_, [&](u16 p, const CardSlot& slot) {
        if (action(p) & PA_DISPLAY) return;
        if (slot.kind == 'F') {
            if (is_password(*block_.kind, slot)) {
                // The hashes must be on their new lines before typed passwords are stored, else a
                // new one would be moved or overwritten by an old one.
                if (!slot.line) move_passwords(record, slot.number, p);
                for (u16 line = 1; line <= fdlin(nullptr, p); ++line) {
                    uchar hash[128];
                    const std::string typed(ctext(text_of(p, line)).line());
                    // An empty line leaves the hash as it is, since the screen never showed that a
                    // password is there. The same holds if hashing fails.
                    if (!typed.empty() && pf_password_hash(typed.c_str(), hash, sizeof hash - 1))
                        fdput(record, slot.number, slot.line ? slot.line : line, hash);
                }
            } else if (slot.line) {
                fdputf(record, slot.number, slot.line, fdget(nullptr, p, 1));
            } else {
                fdput(record, slot.number, 0, exchanged(slot, fdget(nullptr, p, 0), ' ', 254).c_str());
            }
        } else if (slot.kind == 'R') {
            const u16 last = slot.line ? 1 : std::max(rllin(nullptr, p), rllin(record, slot.number));
            for (u16 line = 1; line <= last; ++line)
                rlput(record, slot.number, slot.line ? slot.line : line, rlget(nullptr, p, line));
        } else {
            const uchar* text = text_of(p);
            // Letters are tried before dates and dates before numbers, as in show_slots(), so a
            // value is read in the form in which it was shown.
            const i64 value = slot.letters ? i64(btflag(text)) : action(p) & PA_DATE ? dttos(text) : s8btd(text);
            fdput(record, -i32(slot.number), slot.width, &value);
        }
    });
}

void Card::clear()
{
    release();
    // The address must go with the record: is_sound() takes a number found at this address for the
    // card's own, and a new card has to count every hit as a duplicate.
    block_.address = 0;
    rcclr(nullptr);
    load_defaults(0);
    name_window();
}

// The first change locks the record and reads it again; what is being typed stays.
void Card::change()
{
    if (!is_edit(pws_) || block_.kind->read_only) return;
    block_.changed = 1;
    // A new card has no record to lock, and a locked one needs no second lock: then only the mark
    // of the change was needed.
    if (!block_.record || block_.locked) return;
    // Taken before show() clears the screen, and put back at the end.
    const TypedPrompt typed(pws_, 0);
    // show() hands this flag to read(), so it must be set first to get the record under lock.
    block_.locked = 1;
    show(block_.address);
    if (!block_.locked) {
        // The lock was refused. The card is read again without it, and what was typed is given up.
        show(block_.address);
        return;
    }
    // show() has reset the mark by way of release(), so it is set again.
    block_.changed = 1;
    typed.put_back();
}

// An unknown number that was left as it was would be filed as none.
bool Card::names_unknown()
{
    bool unknown = false;
    for_each_slot(pws_, [&](u16 p, const CardSlot& slot) {
        if (slot.kind != 'R' || unknown || action(p) & PA_DISPLAY) return;
        // The cursor goes to the first unknown number; later prompts and lines are not looked at
        // once one is found.
        for (u16 line = 1; line <= fdlin(nullptr, p) && !unknown; ++line) {
            unknown = lacks_link(p, line);
            if (unknown) go_to(pws_, p, line);
        }
    });
    if (unknown) message(MSGF_TIMED, "Number not found");
    return unknown;
}

// A right that was misspelt would be none.
bool Card::rights_unknown()
{
    const u16 grants = prompt_with('F', rec::users::grants);
    for (u16 line = 1; line <= fdlin(nullptr, grants); ++line) {
        const std::string unknown = unknown_right(std::string(ctext(text_of(grants, line)).line()));
        if (unknown.empty()) continue;
        message(MSGF_TIMED, ("There is no right \"" + unknown + "\". F1 tells which there are.").c_str());
        go_to(pws_, grants, line);
        return true;
    }
    return false;
}

// True when the card may be filed. Otherwise the user has been told why. Single records have no
// number, so for them only links and, among users, rights are tested.
bool Card::is_sound()
{
    if (names_unknown()) return false;
    if (block_.kind->singleton == rec::one::users && rights_unknown()) return false;
    if (!block_.kind->file) return true;
    const u16 number_prompt = prompt_with('F', 1);
    const auto refuse = [&](const char* text) {
        message(MSGF_TIMED, text);
        go_to(pws_, number_prompt);
        return false;
    };
    uchar number[64], key[64] = {};
    cpn(text_of(number_prompt), number, 20);
    if (!number[0]) return refuse("A number is needed.");
    if (block_.kind->right == rights::accounts) {
        const u16 type_prompt = prompt_with('B', u16(-rec::gl::type));
        const bool centre = btflag(text_of(type_prompt)) & rec::gl::f_profit_centre;
        // Refuses both ways: ".10" without the type of a profit center, and "10" with it.
        if (centre != (number[0] == '.'))
            return refuse("The number of a profit center, and no other, begins with \".\".");
        // The search starts behind the first character, so the leading "." of a profit center
        // passes while "100.2" is refused. Only new accounts are tested; one that is on file may
        // keep its number.
        if (!block_.record && std::strpbrk(reinterpret_cast<char*>(number) + 1, ".+"))  // none could post to it
            return refuse("\".\" and \"+\" stand between the numbers of an account, its profit centers and its job.");
    }
    const Record index(ixopen(pws_->G_dbapl, file_number(), 1));
    keytext(number, key, 20);
    const DMA other = ixexac(pws_->G_dbapl, index, key);
    // A card on file finds itself under its own number, which is no duplicate. A new card has
    // address 0, so for it any record found is one.
    if (other && other != block_.address) return refuse("This number is used already.");
    return ck_required() == 0;
}

static u32 debts_on(u16 dbcur, DMA account)
{
    // Only the two flags for payable and receivable are kept, so that other changes of the type do
    // not make write() post everything anew. 0 when there is no such record.
    const Record record(rcredf(dbcur, account, rec::gl::file));
    return record ? fixget<u32>(record, rec::gl::type) & (rec::gl::f_payable | rec::gl::f_receivable) : 0;
}

// Who owes and who is owed follows from an account's type when an entry is posted: those already on it are posted anew,
// all of them or none.
static bool move_debts(u16 dbcur, DMA account)
{
    constexpr u32 most = 4000;  // each is locked until all are written
    std::vector<DMA> entries(most + 1);
    // One more than the limit is asked for: 4001 entries tell that there are too many without
    // counting them all.
    entries.resize(krt_entries_on(dbcur, account, entries.data(), most + 1));
    if (entries.size() > most) {
        message(MSGF_TIMED, "Account has too many transactions for another type. Nothing was filed.");
        krt_rollback();
        return false;
    }
    for (const DMA address : entries) {
        const Record entry(rcredl(dbcur, address));
        if (!entry || !(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void))
            trnpost(dbcur, entry);  // tells who holds it
        // An entry held by somebody else ends the work, and write() then does not commit. One that
        // cannot be read though nobody holds it is passed over.
        if (!entry && krt_locked_by()[0]) return false;
    }
    return true;
}

// True when the record is on file. What could not be written stays on the screen.
bool Card::write()
{
    const u16 dbcur = database(), file = block_.record->MMD_RCD->RCD_fl;
    // Kept for two uses: it is 0 for a new card, to which nothing can have been posted, and it is
    // put back when filing fails.
    const DMA before = block_.address;
    // Must be read before the record is written, because the comparison below reads the type from
    // file again.
    const u32 debts = debts_on(dbcur, before);
    store_slots();
    if (block_.kind->singleton == rec::one::users && !has_administrator(block_.record)) {
        message(MSGF_TIMED, "A user must keep the right \"everything\" to change this list.");
        return false;
    }
    const bool is_safe = block_.kind->singleton != rec::one::company || take_out_passwords(block_.record);
    // Address 0 stands for failure, also when the company's passwords could not be taken out; the
    // record is then not written at all.
    block_.address = is_safe ? rcwrt(dbcur, block_.record) : 0;
    if (block_.address && file == rec::name::file) keep_search_names(dbcur, block_.record, 0);
    const bool refused = before && debts_on(dbcur, before) != debts && !move_debts(dbcur, before);
    // The commit comes last, after the record, its search names and the entries posted anew, so
    // these are filed together.
    if (block_.address && !refused && krt_commit()) return true;
    block_.address = before;
    // move_debts() has told its own reason, so this message is for the other failures.
    if (!refused) message(MSGF_SERIOUS | MSGF_LOG, "The record could not be written. Nothing was filed.");
    return false;
}

void Card::file()
{
    if (block_.kind->read_only) return;
    // A card without changes writes nothing, yet goes on below: its number is still handed back
    // and the next card begun.
    if (block_.changed) {
        if (!may(block_.kind->right, block_.record ? RIGHT_CHANGE : RIGHT_ADD) || !is_sound()) {
            pws_->G_control |= GC_STAY;
            return;
        }
        // A new card gets its record only now, after the checks; a single record is read under
        // lock instead.
        if (!block_.record) block_.record = block_.kind->file ? rcalc(database(), file_number()) : read(0, true);
        if (!block_.record || !write()) {
            pws_->G_control |= GC_STAY;
            return;
        }
    }
    const DMA filed = block_.address;
    const u16 number_prompt = prompt_with('F', 1);
    // The number is taken from the screen while it still stands there, since begin_next() clears
    // it.
    const std::string number(ctext(text_of(number_prompt)).line());
    release();
    if (!block_.kind->file) {
        show(0);
        return;
    }
    // The record is handed back whichever key was used; the key only decides whether the screen
    // closes. As release() has cleared both flags, leave() asks nothing.
    if (hand_back(pws_, number.c_str(), filed) && pws_->G_lastkey != KEY_FILE_STAY) {
        leave();
        return;
    }
    begin_next();
}

// With its number, which stands on the first page.
void Card::begin_next()
{
    clear();
    if (!block_.kind->file) return;
    page(1);
    cursor_after_filing(pws_, prompt_with('F', 1));
}

static bool is_in_stock(MMD* item)
{
    // Lines are not added up: 5 on one and -5 on another still count as stock.
    for (u16 line = 1; line <= fdlin(item, rec::inv::stock_quantity); ++line)
        if (s8btd(fdget(item, rec::inv::stock_quantity, line))) return true;
    return false;
}

static bool is_centre_posted(u16 dbcur, DMA centre)
{
    constexpr u16 by_centre = 4;
    // The key begins with the address of the center, the rest being zero; a single entry found is
    // enough.
    const Record index(ixopen(dbcur, rec::tj::file, by_centre));
    uchar key[64] = {};
    std::memcpy(key, &centre, sizeof centre);
    return ixexac(dbcur, index, key) != 0;
}

// Without it, journal entries would lead nowhere, the accounts would no longer add up to zero, or the inventory account
// would hold the worth of goods that nobody lists.
static const char* why_it_stays(u16 dbcur, MMD* record)
{
    // Gives the reason to show, or null when the record may be deleted. What is asked depends on
    // the file: entries and the suspense account for accounts, quantities for items and parts,
    // roles and then entries for names.
    const DMA address = record->MMD_RCD->RCD_mlDMA;
    if (record->MMD_RCD->RCD_fl == rec::gl::file) {
        const bool is_centre = fixget<u32>(record, rec::gl::type) & rec::gl::f_profit_centre;
        if (krt_is_posted(dbcur, address) || (is_centre && is_centre_posted(dbcur, address)))
            return "Account has transactions. Can't delete.";
        // What other deleted accounts were to take goes there.
        const Record company(rcone(dbcur, rec::one::company));
        const bool is_suspense = company && rlget(company, rec::company::accounts, rec::company::l_suspense) == address;
        return is_suspense ? "Account is the company's suspense account. Can't delete." : nullptr;
    }
    if (record->MMD_RCD->RCD_fl == rec::inv::file)
        return is_in_stock(record) ? "Item is in stock. Can't delete." : nullptr;
    if (record->MMD_RCD->RCD_fl == rec::aux::file)
        return parts_on_hand(record) ? "Item is in stock. Can't delete." : nullptr;
    if (record->MMD_RCD->RCD_fl != rec::name::file) return nullptr;
    for (const u16 role : {rec::name::customer, rec::name::vendor, rec::name::employee})
        if (rlget(record, role, 1)) return "Name belongs to a customer, vendor or employee. Can't delete.";
    uchar key[64] = {};
    std::memcpy(key, &address, sizeof address);
    return ixexac(dbcur, gbl->tjix1[dbcur], key) ? "Name has transactions. Can't delete." : nullptr;
}

void Card::remove()
{
    if (block_.kind->read_only || !block_.kind->file || !block_.record || !may(block_.kind->right, RIGHT_DELETE))
        return;
    const auto stays = [this] {
        const char* reason = why_it_stays(pws_->G_dbapl, block_.record);
        if (reason) message(MSGF_TIMED, reason);
        return reason != nullptr;
    };
    // Asked before the record is locked, so a plain refusal leaves the card as it is.
    if (stays()) return;
    // change() sets the mark itself, so what stood there before must be remembered to know what to
    // go back to.
    const bool was_changed = block_.changed;
    change();
    if (!block_.locked) return;
    // Somebody may post to it while the question is up.
    if (noyes(MSGF_BOX, "Delete this record") & 0xFF && !stays()) {
        // The block lets go of the pointer first, so that the release in begin_next() does not
        // touch a deleted record.
        rcdel(pws_->G_dbapl, std::exchange(block_.record, nullptr));
        begin_next();
    } else if (!was_changed) {  // it is only looked at, as before
        // The flags are cleared before show(), which would otherwise lock the record again. A card
        // that had changes keeps them and its lock.
        block_.locked = block_.changed = 0;
        show(block_.address);
    }
}

// What cards name. The list of any other file could show what not everybody may see: of employees, their SS numbers.
static bool is_linked_file(ctext file)
{
    constexpr const char* files[] = {"GL", "NAME", "INVENTORY", "INVENTORY AUX", "BUDGET"};
    return std::any_of(std::begin(files), std::end(files), [&](const char* known) { return !cmpb(known, file); });
}

// The file whose records a prompt names stands beside the function that looks them up.
static std::string file_named_at(const PWS* pws, u16 prompt_number)
{
    // The arguments are parted by character 254. Of "X", the separator and "NAME", the first part
    // ends at 1 and is no linked file; the second runs from 2 to the end and is returned. Empty
    // when no part names such a file.
    const std::string arguments(ctext(fdget(pws->screenMMD, rec::screen::p_args, prompt_number)).line());
    for (size_t start = 0; start <= arguments.size();) {
        const size_t end = std::min(arguments.find('\xFE', start), arguments.size());
        const std::string file = arguments.substr(start, end - start);
        if (is_linked_file(file.c_str())) return file;
        start = end + 1;
    }
    return "";
}

// Keys that lead away pass by the lookup of the number typed last: who stays has entered it.
bool Card::user_goes()
{
    return user_leaves(pws_, [this](u16 prompt_number) {
        const std::string file = file_named_at(pws_, prompt_number);
        if (!file.empty()) link(file.c_str());
    });
}

void Card::leave()
{
    // A lock alone also asks, because the record would otherwise be left held. When the user
    // stays, nothing has been released yet.
    if ((block_.locked || block_.changed) && !user_goes()) return;
    release();
    fremod(std::exchange(block_.sr.keyid, nullptr));
    WarnPWSLockSet();
    leave_screen(pws_);
}

// A walk goes on from the record on the screen, however it came there.
void Card::walk_from_shown(MMD* index, bool by_date, i32 step)
{
    uchar* key = block_.sr.index_key;
    nulls(key, sizeof block_.sr.index_key);
    // The address follows the key in the index. 1 stands before the records of the same number and
    // the highest value behind them, so a step in either direction does not land on the record
    // already shown.
    DMA position = step < 0 ? 1 : ~DMA(0);
    if (by_date) {
        const u16 day = fixget<u16>(block_.record, rec::tj::date);
        std::memcpy(key, &day, sizeof day);
        // Many entries share a day, so here the exact address is needed to go on from this one.
        position = block_.address;
    } else {
        keytext(fdget(block_.record, 1, 1), key, 20);
        // If the index compares more than the 20 bytes of the number, the rest is filled up for a
        // step forward; with zeros the shown record could come again.
        if (step > 0 && index_sig(index) > 20) std::memset(key + 20, 255, size_t(index_sig(index) - 20));
    }
    std::memcpy(key + index_sig(index), &position, sizeof position);
}

// The card reads again as it is on file, and other users may change it, also when nothing else is chosen then.
bool Card::gives_up_changes()
{
    if (!block_.locked && !block_.changed) return true;
    if (!user_goes()) return false;
    block_.locked = block_.changed = 0;
    block_.record ? show(block_.address) : clear();
    return true;
}

void Card::browse(i32 step)
{
    if (!block_.kind->file || !gives_up_changes()) return;
    // Journal entries are walked by date, other files by number.
    const bool by_date = file_number() == gbl->tjfile[pws_->G_dbapl];
    const Record index(ixopen(pws_->G_dbapl, file_number(), by_date ? 2 : 1));
    // On an empty card the walk goes on from the key that the last step left in the block.
    if (block_.record) walk_from_shown(index, by_date, step);
    const DMA next = ixstep(pws_->G_dbapl, index, block_.sr.index_key, step);
    if (next) {
        show(next);
        return;
    }
    message(MSGF_TIMED, step < 0 ? "At beginning of file - no more matches" : "At end of file - no more matches");
    // With the key emptied, the next step forward begins at the first record again.
    nulls(block_.sr.index_key, sizeof block_.sr.index_key);
    clear();
}

void Card::list()
{
    if (!block_.kind->file || !gives_up_changes()) return;
    choose([](MMD*) { return true; });
}

// What was typed on an empty card is looked for: numbers by their beginning, other texts anywhere in theirs.
void Card::find()
{
    // A card that holds a record has nothing to search by, so the whole list is shown.
    if (!block_.kind->file || block_.record) return list();
    struct Wanted {
        u16 field, line;
        std::string text;
    };
    std::vector<Wanted> wanted;
    for_each_slot(pws_, [&](u16 p, const CardSlot& slot) {
        std::string text(ctext(text_of(p)).line());
        ucl(reinterpret_cast<uchar*>(text.data()));
        if (slot.kind == 'F' && !text.empty()) wanted.push_back({slot.number, slot.line, text});
    });
    choose([&](MMD* record) {
        return std::all_of(wanted.begin(), wanted.end(), [&](const Wanted& w) {
            std::string text(ctext(fdget(record, w.field, w.line)).whole());
            ucl(reinterpret_cast<uchar*>(text.data()));
            const size_t at = text.find(w.text);
            // "10" finds the number "1042" but not "210", while in another field "ROOM 10" matches
            // too. Both sides are in capitals, and all texts typed must match.
            return at == 0 || (at != text.npos && w.field != 1);
        });
    });
}

void Card::choose(const std::function<bool(MMD*)>& is_wanted)
{
    PickList list(pws_, {{"Number", COL_TEXT, 140}, {"Description", COL_TEXT, 300}});
    const Record index(ixopen(pws_->G_dbapl, file_number(), 1));
    uchar key[64] = {};
    // ixstep moves the key on as it goes. The walk stops early once the user has chosen, so long
    // files need not be read to their end.
    while (const DMA address = ixstep(pws_->G_dbapl, index, key, 1)) {
        if (list.user_is_done()) break;
        const Record record(rcred(pws_->G_dbapl, address));
        if (record && is_wanted(record)) list.add(address, {fdget(record, 1, 1), fdget(record, 2, 1)});
    }
    if (list.empty()) {
        message(MSGF_TIMED, "At end of file - no more matches");
        return;
    }
    // Without a choice the card stays as it was.
    if (const DMA chosen = list.choice()) show(chosen);
}

// A number typed on an empty card, or over one that was only looked at, shows the record that has it.
void Card::find_typed()
{
    if (!block_.kind->file || (block_.record && block_.changed) || pws_->G_prompt != prompt_with('F', 1) ||
        !pws_->G_kout[0])
        return;
    const Record index(ixopen(pws_->G_dbapl, file_number(), 1));
    uchar key[64] = {};
    keytext(pws_->G_kout, key, 20);
    const DMA address = ixexac(pws_->G_dbapl, index, key);
    // An unknown number is no mistake here: it may be that of a new record.
    if (!address) return;
    show(address);
    pws_->G_control &= ~GC_CHANGED;  // nothing but its number was typed
}

// A prompt that names another record: its number, or "*" and the beginning of one for a list.
void Card::link(ctext file)
{
    if (leads_elsewhere(pws_) || !is_linked_file(file)) return;
    const u16 dbcur = pws_->G_dbapl, prompt_number = pws_->G_prompt, line = pws_->G_fldlin;
    const bool wants_list = pws_->G_lastkey == KEY_STAR;
    uchar typed[64] = {}, key[64] = {};
    // After "*" the text counts only if the user touched it; otherwise it is what stood there
    // before, and the whole list is wanted.
    if (!wants_list || pws_->l_flag & ED_TOUCHED) ucl(rmvwhite(cpn(pws_->G_kout, typed, 20)));
    if (!typed[0] && !wants_list) {
        // An emptied prompt loses its link as well, else the old record would still be filed.
        set_link(prompt_number, line, "", 0);
        return;
    }
    const Record index(ixopen(dbcur, dadfil(dbcur, file), 1));
    keytext(typed, key, 20);
    // "*" passes by the exact match, so that the list comes up even if the beginning is a number
    // itself.
    DMA found = wants_list ? 0 : ixexac(dbcur, index, key);
    if (!found) {
        PickList list(pws_, {{"Number", COL_TEXT, 140}, {"Description", COL_TEXT, 300}});
        const size_t size = size_t(lenstr(typed));
        // The first step may stop at the key itself, the later ones go beyond it. Numbers come in
        // order, so "10" lists 10, 100 and 1042 and ends at 11; with nothing typed, every key
        // fits.
        for (DMA next = ixstep(dbcur, index, key, 0); next && std::memcmp(key, typed, size) == 0;
             next = ixstep(dbcur, index, key, 1)) {
            if (list.user_is_done()) break;
            const Record record(rcred(dbcur, next));
            if (record) list.add(next, {fdget(record, 1, 1), fdget(record, 2, 1)});
        }
        if (list.empty())
            message(MSGF_TIMED, "At end of file - no more matches");
        else
            found = list.choice();
    }
    const Record record(rcred(dbcur, found));
    if (!record) {
        // What is typed no longer means what stood there; who only looked at the list finds it again.
        const DMA before = typed[0] ? 0 : rlget(nullptr, prompt_number, line);
        const Record kept(rcred(dbcur, before));
        set_link(prompt_number, line, kept ? fdget(kept, 1, 1) : typed, before);
        if (typed[0]) change();  // the functions that end here would have begun it
        go_to(pws_, prompt_number, line);
        hold_refused_entry(pws_);
        return;
    }
    // The prompt takes the number as it is on file, which after a choice from the list is more
    // than was typed.
    cpn(fdget(record, 1, 1), pws_->G_kout, 100);
    set_link(prompt_number, line, pws_->G_kout, found);
    pws_->G_control &= ~GC_STAY;
    // Goes on as if the number had been typed and entered.
    if (wants_list) pws_->G_action = EXIT_ENTER;
}
