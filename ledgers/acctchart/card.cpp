// Screens whose prompts are the slots of a record, whatever file it belongs to.
#include <map>
#include <set>
#include "acctchart.h"
#include "belongings.h"
#include "../../document/named.h"
#include "../../document/posted.h"
#include "../../trade/goods.h"
#include "../../trade/payroll.h"
#include "../../trade/pricing.h"
#include "../../trade/sales_terms.h"
#include "../../trade/stacks.h"
#include "plain_text.h"
#include "rec/aux.h"
#include "rec/bstack.h"
#include "rec/company.h"
#include "rec/ff.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/pi.h"
#include "rec/screen.h"
#include "rec/tj.h"
#include "rec/users.h"
#include "sealed.h"
#include "seed.h"
#include "stacks.h"

using namespace trade;

// The file and index are pointers to members of GBL, not their values, which lets the table below
// be constant. Null for both means that the file is found by file_name when a card needs it.
static constexpr Kind card_of(const char* screen, const char* file_name, const char* title, Right right,
                              db_file GBL::*file, db_index GBL::*index, bool read_only = false)
{
    Kind kind{.screen = screen, .file_name = file_name, .title = title, .menu_title = title};
    kind.right = right;
    kind.file = file;
    kind.index = index;
    kind.taken = Taken::refused;
    kind.print_kind = 0;
    kind.read_only = read_only;
    return kind;
}
// The screen's name fills in for the file's as well, since a singleton's file is taken from its
// record. A singleton other than 0 is what turns off numbers, browsing and deleting in the code
// below.
static constexpr Kind settings_of(const char* screen, const char* title, u16 singleton)
{
    Kind kind = card_of(screen, screen, title, rights::installation, nullptr, nullptr);
    kind.singleton = singleton;
    return kind;
}
constexpr bool looked_at = true;  // documents of other programs

// kind_of_screen gives out pointers into this table and the blocks hold on to them, so it has to
// be static. The first column is the screen's name without blanks, the second the file's:
// "INVENTORYAUX" beside "INVENTORY AUX".
static constexpr Kind cards[] = {
    card_of("GL", "GL", "Account", rights::accounts, &GBL::glfile, &GBL::glix1),
    card_of("NAME", "NAME", "Name", rights::names, &GBL::namefile, &GBL::nameix1),
    card_of("INVENTORY", "INVENTORY", "Item", rights::items, &GBL::invfile, &GBL::invix1),
    card_of("INVENTORYAUX", "INVENTORY AUX", "Part", rights::parts, &GBL::invauxfile, &GBL::invauxix1),
    card_of("FF", "FF", "Statement", rights::accounts, &GBL::fffile, &GBL::ffix1),
    card_of("BUDGET", "BUDGET", "Schedule", rights::accounts, &GBL::budgetfile, &GBL::budgetix1),
    card_of("PJ", "PJ", "Paycheck", rights::time_tickets, &GBL::pjfile, &GBL::pjix1, looked_at),
    card_of("TJ", "TJ", "Journal entry", rights::journal, &GBL::tjfile, &GBL::tjix1, looked_at),
    card_of("SI", "SI", "Invoice", rights::sales_invoices, &GBL::sifile, &GBL::siix1, looked_at),
    card_of("SO", "SO", "Order", rights::sales_orders, &GBL::sofile, &GBL::soix1, looked_at),
    card_of("BLEND", "PROCESS", "Blend", rights::processing, &GBL::procfile, &GBL::procix1, looked_at),
    card_of("SALESCONTRACT", "SALES CONTRACT", "Contract", rights::sales_orders, &GBL::scontfile, &GBL::scontix1),
    card_of("LAND", "LAND", "Land", rights::crops, &GBL::landfile, &GBL::landix1),
    card_of("WEED", "WEED", "Weed", rights::parts, &GBL::weedfile, &GBL::weedix1),
    card_of("REGISTRY", "REGISTRY", "Composition", rights::processing, nullptr, nullptr, looked_at),
    card_of("STACK", "STACK", "Stack", rights::items, nullptr, nullptr),
    card_of("HAYCONTRACT", "HAY CONTRACT", "Hay contract", rights::purchase_orders, nullptr, nullptr),
    // Where an edition has no program of its own for them yet
    card_of("PO", "PO", "Order", rights::purchase_orders, &GBL::pofile, &GBL::poix1, looked_at),
    card_of("CD", "CD", "Check", rights::checks, &GBL::cdfile, &GBL::cdix1, looked_at),
    card_of("CR", "CR", "Receipt", rights::receipts, &GBL::crfile, &GBL::crix1, looked_at),
    settings_of("DEFAULTS", "Company defaults", rec::one::company),
    settings_of("PREFERENCES", "Company settings", rec::one::company),
    settings_of("USERS", "Users and groups", rec::one::users),
};

static const Kind* kind_of_screen()
{
    uchar name[100];
    ucl(rmvwhite(cpn(get_screen_name(0), name, 99)));
    for (const Kind& kind : cards)
        if (cmpb(name, kind.screen) == 0) return &kind;
    return nullptr;
}

// ---- Slots

static CardSlot slot_of_label(ctext label)
{
    const std::string text(label.line());
    CardSlot slot{};
    if (text.size() < 2 || !std::isdigit(uchar(text[1])) || !std::strchr("FRBN", text[0])) return slot;
    char* end = nullptr;
    slot.number = u16(std::strtoul(text.c_str() + 1, &end, 10));
    if (*end == '.' || *end == ':') {
        const bool line = *end == '.';
        (line ? slot.line : slot.width) = u16(std::strtoul(end + 1, &end, 10));
    }
    slot.letters = *end == 'A';
    if (slot.letters) ++end;
    // Anything left over, as in "F3x", makes it an ordinary label. So does "B20" without a width
    // or "F3:4" with one: fixed values need a width, and the other kinds mustn't have one.
    if (*end || !slot.number || (text[0] == 'B') != (slot.width != 0)) return CardSlot{};
    slot.kind = text[0];
    return slot;
}

// The labels are read when the screen starts; a row keeps what they said.
static Slot kept_as(const CardSlot& slot, Find find)
{
    // A fixed place is kept negative, as the field functions want it: "B20:4" becomes -20. The
    // rest goes into parts in the order in which slot_of takes it out again.
    const int at = slot.kind == 'B' ? -int(slot.number) : int(slot.number);
    return {As::nothing, find, at, {slot.line, slot.width, slot.letters, u16(slot.kind)}};
}
static CardSlot slot_of(const Mapped& row)
{
    const auto& [line, width, letters, kind] = row.slot.parts;
    return {char(kind), u16(std::abs(row.slot.at)), line, width, letters != 0};
}

template <class Visit>
static void for_each_slot(const kept_static& block, Visit visit)
{
    // Goes through the rows in the order of the prompts, as map_slots adds them. A return inside
    // the visitor ends that slot alone, so visitors that look for one thing keep a flag and test
    // it.
    for (u16 i = 0; i < block.row_count; ++i) visit(block.rows[i].prompt, slot_of(block.rows[i]));
}

// On an empty card it can be typed into, to look for it.
static bool is_only_shown(const kept_static& block, u16 prompt_number)
{
    // map_slots sets the mark from what the prompt was at the start. store_slots asks for it;
    // otherwise a key typed there to look for a card would be filed as a value.
    return std::any_of(block.rows, block.rows + block.row_count,
                       [&](const Mapped& row) { return row.prompt == prompt_number && row.only_shown; });
}

static u16 prompt_with(const kept_static& block, char kind, u16 number, u16 line = 0)  // 0: any
{
    // The first prompt that fits wins. Screens may leave slots out, so 0 has to be expected.
    // Places of fixed values are negative in the record's constants and are passed with the sign
    // turned.
    u16 found = 0;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        if (!found && slot.kind == kind && slot.number == number && (!line || slot.line == line)) found = p;
    });
    return found;
}

// Entries have no number: when, for whom and how much tells them apart.
static std::string entry_in_words(u16 dbcur, MMD* entry)
{
    // Debits are positive and credits negative, so a balanced entry would add up to nothing. The
    // debits alone give its size: 5000, -3000 and -2000 count as 5000 cents.
    i64 cents = 0;
    for (u16 line = 1; line <= fdlin(entry, rec::tj::amount); ++line)
        cents += std::max<i64>(s8btd(fdget(entry, rec::tj::amount, line)), 0);
    const Record name = document::linked(dbcur, entry, rec::tj::name);
    std::string words = short_date(fixget<u16>(entry, rec::tj::date));
    if (name) words += " " + text_in(name, rec::name::id);
    return words + " " + trimmed(listed_amount(cents, "###,###,###^##-"));
}

// Purchase invoices begin with the number that their vendor gave them.
static std::string called(u16 dbcur, MMD* record)
{
    const u16 file = record->MMD_RCD->RCD_fl;
    if (file == rec::tj::file) return entry_in_words(dbcur, record);
    return text_in(record, file == rec::pi::file ? rec::pi::number : known_by);
}

static i64 fixed_value(MMD* record, const CardSlot& slot)
{
    // Widths 1 and 2 are read unsigned, 4 and 8 signed: two bytes full of ones are 65535, not -1.
    // exceeds_slot uses the same casts and has to change with these.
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

// Passwords are typed anew and never shown; the record keeps their hash.
static bool is_password(const Kind& kind, const CardSlot& slot)
{
    // With users the whole field holds hashes, one a line; with the company it is one line among
    // other values. show_own and store_slots tell the two apart by slot.line: without a line, the
    // hashes move with their users.
    if (slot.kind != 'F') return false;
    if (kind.singleton == rec::one::users) return slot.number == rec::users::password;
    return kind.singleton == rec::one::company && slot.number == rec::company::values &&
           slot.line == rec::company::l_supervisor;
}

// A user's rights are words, parted by blanks, where people read them.
std::string Card::exchanged(const CardSlot& slot, const uchar* text, uchar from, uchar to) const
{
    // On file, character 254 stands where the screen has a blank. The target tells the direction:
    // to a blank for showing, to 254 for filing, each with its own translation of the words. Other
    // fields pass unchanged.
    std::string copy(reinterpret_cast<const char*>(text));
    if (kind.singleton == rec::one::users && slot.number == rec::users::grants) {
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
    std::vector<std::string> kept = texts_in(record, field);
    kept.insert(kept.begin(), "");  // a new line has none
    fddel(record, field, 0);
    const u16 lines = rllin(nullptr, prompt_number);
    for (u16 line = 1; line <= lines; ++line) {
        const DMA stood = rlget(nullptr, prompt_number, line);
        if (stood < kept.size()) fdput(record, field, line, kept[stood].c_str());
    }
}

void Card::show_own()
{
    MMD* const record = block.record;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        if (is_password(kind, slot)) {
            if (!slot.line) link_passwords(p, fdlin(record, rec::users::name));
            return;
        }
        // Asked before the kind of slot, since the next number stands in another record than the
        // one shown.
        if (const Counter::Place* const counter = counter_of(slot)) {
            set(p, next_number_of(dbcur, *counter).c_str());
        } else if (slot.kind == 'F') {
            if (slot.line)
                fdputf(nullptr, p, 0, fdget(record, slot.number, slot.line));
            else
                fdput(nullptr, p, 0, exchanged(slot, fdget(record, slot.number, 0), 254, ' ').c_str());
        } else if (slot.kind == 'R') {
            // With a line of its own the slot shows that link on the prompt's first line and
            // stops: "R3.2" takes the second link. Without one, the prompt's lines run beside
            // those of the record. A link whose record can't be read is left out.
            for (u16 line = slot.line ? slot.line : 1; line <= rllin(record, slot.number); ++line) {
                const DMA link = rlget(record, slot.number, line);
                const Record other(rcred(dbcur, link));
                const u16 shown = slot.line ? 1 : line;
                if (other) set_link(p, shown, called(dbcur, other).c_str(), link);
                if (slot.line) break;
            }
        } else {
            const i64 value = fixed_value(record, slot);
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
    if (kind.file == &GBL::tjfile) show_entry();
}

// What an entry did, as bookkeepers read it.
void Card::show_entry()
{
    if (fixget<u16>(block.record, rec::tj::flags) & rec::tj::f_void) set(pmtlbl("ST"), "VOID");
    // These prompts are found by their labels, which name no slot, so the loop over the slots in
    // show_own doesn't reach them.
    const u16 names = pmtlbl("NM"), debits = pmtlbl("DR"), credits = pmtlbl("CR");
    for (u16 line = 1; line <= rllin(block.record, rec::tj::account); ++line) {
        const Record account(rcred(dbcur, rlget(block.record, rec::tj::account, line)));
        if (account) set_line(names, line, fdget(account, rec::gl::description, 1));
        const i64 cents = s8btd(fdget(block.record, rec::tj::amount, line));
        // The sign picks the column and is then dropped: -1250 stands as 1250 among the credits,
        // on the line of its account.
        set_line(cents < 0 ? credits : debits, line, std::to_string(std::abs(cents)).c_str());
    }
}

void Card::store_slots()
{
    MMD* const record = block.record;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        // Prompts that merely show something are passed over, or text composed for display would
        // be filed. Next numbers belong to other records; keep_next_numbers writes them.
        if (action(p) & PA_DISPLAY || is_only_shown(block, p) || slot.kind == 'N') return;
        if (slot.kind == 'F') {
            if (is_password(kind, slot)) {
                // Comes before the typed ones are hashed: moving empties the field, and a new hash
                // put there earlier would be lost.
                if (!slot.line) move_passwords(record, slot.number, p);
                for (u16 line = 1; line <= fdlin(nullptr, p); ++line) {
                    uchar hash[128];
                    const std::string typed(ctext(text_of(p, line)).line());
                    // The screen can't show the old password, so an empty line means that it
                    // stays.
                    if (!typed.empty() && pf_password_hash(typed.c_str(), hash, sizeof hash - 1))
                        fdput(record, slot.number, slot.line ? slot.line : line, hash);
                }
            } else if (slot.line) {
                fdputf(record, slot.number, slot.line, fdget(nullptr, p, 1));
            } else {
                fdput(record, slot.number, 0, exchanged(slot, fdget(nullptr, p, 0), ' ', 254).c_str());
            }
        } else if (slot.kind == 'R') {
            // Runs to the longer of the two lists. If the record has three links and the screen
            // two, the third line is written over as well instead of keeping its old link.
            const u16 last = slot.line ? 1 : std::max(rllin(nullptr, p), rllin(record, slot.number));
            for (u16 line = 1; line <= last; ++line)
                rlput(record, slot.number, slot.line ? slot.line : line, rlget(nullptr, p, line));
        } else {
            const uchar* text = text_of(p);
            // Letters, days and plain numbers are told apart in the same order as in show_own. The
            // bytes are taken from the start of the i64, so on a little-endian machine a slot of
            // two bytes gets the low 16 bits.
            const i64 value = slot.letters ? i64(btflag(text)) : action(p) & PA_DATE ? dttos(text) : s8btd(text);
            fdput(record, -i32(slot.number), slot.width, &value);
        }
    });
}

// What a key typed there is compared with.
static Find find_in(const Kind& kind, u16 prompt_number, const CardSlot& slot)
{
    // Settings are a single record, and a hash can't be compared with what is typed.
    if (kind.singleton || is_password(kind, slot)) return Find::nothing;
    const u32 bits = action(prompt_number);
    // search_own passes letters on as 16 bits, so wider slots are left out: their upper flags
    // would be cut off.
    if (slot.kind == 'B' && slot.letters) return slot.width > 2 ? Find::nothing : Find::own_letters;
    if (slot.kind == 'B') return bits & PA_DATE ? Find::fixed_day : Find::own;
    if (slot.kind != 'F') return Find::nothing;
    if (slot.line) return Find::own;
    constexpr u32 numbers = PA_NUMBER | PA_DECIMALS_1 | PA_DECIMALS_2 | PA_DECIMALS_3 | PA_DECIMALS_4 | PA_DECIMALS_5;
    return bits & PA_DATE ? Find::day : bits & numbers ? Find::number : Find::text;
}

void Card::map_slots()
{
    map_head(pmt);
    block.row_count = 0;
    // Starts at 2, which leaves 1 free to stand for a prompt that the screen hasn't got. p_NO
    // falls back to it, too.
    for (u16 p = 2; p <= pws->maxprompt; ++p) {
        const CardSlot slot = slot_of_label(fdget(pws->screenMMD, rec::screen::label, p));
        if (!slot.kind) continue;
        const Find find = find_in(kind, p, slot);
        // Marks values that can be looked for but not filed. Read-only kinds need no mark, since
        // keep returns before it files anything of theirs.
        const bool only_shown = !kind.read_only && find != Find::nothing && action(p) & (PA_DISPLAY | PA_READ_ONLY);
        add_row(*this, {p, 0, kept_as(slot, find), only_shown});
    }
    pmt.p_DT = pmt.p_NM = pmt.p_FL = 1;  // no card has them
    pmt.p_NO = kind.singleton ? u16(1) : std::max(prompt_with(block, 'F', u16(kind.number)), u16(1));
}

i32 Card::search_own(const Filed& filed, u16 prompt_number)
{
    // Stays 1 where the prompt is no slot. Letters are asked first: such a slot is a fixed value
    // as well and would otherwise be compared as a number.
    i32 result = 1;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        if (p != prompt_number) return;
        KeyTest key(block.sr, dbcur);
        result = slot.letters       ? key.flags(u16(fixed_value(filed.document, slot)))
                 : slot.kind == 'B' ? key.number(fixed_value(filed.document, slot))
                                    : key.text(fdget(filed.document, slot.number, slot.line), 0);
    });
    return result;
}

// ---- Its life, where it differs from the usual one

static u16 database_of(const PWS* pws)
{
    // The list of users comes from G_kavlib whatever database the screen works in. Other cards,
    // the company's settings among them, come from G_dbapl.
    return pws->gls->kind->singleton == rec::one::users ? gbl->G_kavlib : pws->G_dbapl;
}

// The kind is read from the block before anything else, so start has to have set it. dbcur is set
// here because the users' list may lie in another database than the screen's own.
Card::Card(PWS* p) : On(*p->gls->kind, p) { dbcur = database_of(p); }

u16 Card::file() const
{
    // Kinds with a member in GBL leave this to Kept, and those without one are looked up by name.
    // Settings take the number from their record; if that is missing, the result is 0.
    if (!kind.singleton) return kind.file ? Kept::file() : dadfil(dbcur, kind.file_name);
    const Record only(rcone(dbcur, kind.singleton));
    return only ? only->MMD_RCD->RCD_fl : u16(0);
}

MMD* Card::index() const
{
    if (kind.index) return Kept::index();
    // Opened at the first use; further calls on the same card find it in by_number_. That member
    // is mutable, since this method is const and still has to fill it.
    if (!by_number_) by_number_.reset(ixopen(dbcur, file(), 1));
    return by_number_;
}

MMD* Card::make_record() const { return kind.singleton ? rconel(dbcur, kind.singleton) : Kept::make_record(); }

void Card::start(PWS* pws, acctchart_static& block)
{
    // The kind comes first, because the constructor of Card reads it. A screen that fits no kind
    // keeps a null there and is left alone.
    block.kind = kind_of_screen();
    if (!block.kind) return;
    // Who may only keep the settings could give himself every other right among the users.
    const int needed = block.kind->singleton == rec::one::users ? RIGHT_FULL : RIGHT_USE;
    if (!may_start(pws, block.kind->right, needed)) {
        // Taken back, so that later calls find no kind instead of a card that was refused.
        block.kind = nullptr;
        return;
    }
    block.screen = pws;
    Card card(pws);
    card.map_slots();
    card.begin_card();
}

void Card::begin_card()
{
    begin(*this);
    if (kind.singleton) return begin_next();
    // begin may have opened a record already; then the argument must not be put over its number.
    if (block.record || !on_screen(pmt.p_NO)) return;
    const bool is_missed = pws->parentPWS && gbl->G_rcusr == HAND_ADD;  // where the opener was, waiting meanwhile
    // The screen's own argument goes first. The opener's is taken when there is none and the user
    // came to add a record. If that is empty, too, the card stays empty.
    const uchar* const text = pws->G_arg[0] || !is_missed ? pws->G_arg : pws->parentPWS->G_arg;
    if (!*text) return;
    // G_kout is where typed text is read from, so the argument is handled like a number that was
    // typed. Setting changed below keeps the card from counting as empty in keep.
    cpn(text, pws->G_kout, 2049);
    set(pmt.p_NO, text);
    take_name();
    block.changed = 1;
}

// A name typed in the place of its ID is the name, too.
void Card::take_name()
{
    // Does nothing on cards other than names, so callers needn't ask for the kind.
    if (kind.right == rights::names) take_typed_id(*this, prompt_with(block, 'F', rec::name::full_name));
}

// With its number, which stands on the first page. Settings are always there.
void Card::begin_next()
{
    if (!kind.singleton) return clear(*this);
    const Record only(rcone(dbcur, kind.singleton));
    if (only) open(*this, only->MMD_RCD->RCD_mlDMA);
}

// Whoever is new stands there: the first line is the owner's.
void Card::begin_line() { pws->G_fldlin = u16(fdlin(nullptr, cursor()) + 1); }

// The second field of most records tells what they are. That of schedules holds days.
static bool is_described_by_day(const kept_static& block)
{
    const u16 described = prompt_with(block, 'F', 2);
    return described && action(described) & PA_DATE;
}

std::string Card::described_by() const
{
    // Settings have no description, and a day in field 2 would tell nothing by itself. Both give
    // an empty text, as does a screen without that field.
    const u16 described = kind.singleton || is_described_by_day(block) ? u16(0) : prompt_with(block, 'F', 2);
    return described ? std::string(ctext(text_of(described)).line()) : "";
}

// Whoever it is paid to, or works for us, is more than a name.
bool Card::hold_beside()
{
    if (kind.right != rights::names || may_change_name(dbcur, block.record)) return true;
    tell_not_yours();
    return false;
}

// Settings have no number to start at, and their p_NO is merely 1, so the first slot on the screen
// is taken instead.
u16 Card::cursor() const { return kind.singleton && block.row_count ? block.rows[0].prompt : pmt.p_NO; }

static u16 prompt_of_value(const Card& card, u16 value)  // of the company's
{
    // Gives 0 on cards that aren't the company's. Several checks below rely on that as their test
    // of the kind and return at once when they get it.
    return card.kind.singleton == rec::one::company ? prompt_with(card.block, 'F', rec::company::values, value)
                                                    : u16(0);
}

static bool is_state(const Card& card, u16 prompt_number)
{
    const bool is_name = card.kind.file == &GBL::namefile;
    return prompt_number ==
           (is_name ? prompt_with(card.block, 'F', rec::name::state) : prompt_of_value(card, rec::company::l_state));
}

// The formulas of a statement name its lines by their numbers, and its columns by letters.
static void formulas_follow(const Card& card)
{
    using namespace rec::ff;
    const PWS* const pws = card.pws;
    const u16 exit = pws->G_action;
    const bool is_copied = exit == EXIT_COPY_ROW, is_gone = exit == EXIT_DELETE_LINE;
    if (card.kind.file != &GBL::fffile || !(is_copied || is_gone || exit == EXIT_SPLIT_LINE)) return;
    const auto list_of = [pws](u16 p) { return p && pws->pmtrec[p] ? pws->pmtrec[p]->group : u16(0); };
    const auto is_in_list_with = [&](int field) {
        const u16 list = list_of(pws->G_prompt);
        return list && list_of(prompt_with(card.block, 'F', u16(field))) == list;
    };
    // Prompts of one list share a group. Whether a line moved among the statement's lines or among
    // its columns follows from which formula prompt is in that group; a list with neither leaves
    // the formulas alone.
    const bool are_columns = is_in_list_with(column_formula);
    if (!are_columns && !is_in_list_with(formula)) return;
    for (const int field : {formula, column_formula, reg_target, reg_formula}) {
        const u16 p = prompt_with(card.block, 'F', u16(field));
        for (u16 line = 1; line <= fdlin(nullptr, p); ++line)
            set_line(
                p, line,
                with_cells_moved(text_in(nullptr, p, line), are_columns, pws->G_fldlin + is_copied, is_gone ? -1 : 1)
                    .c_str());
    }
}

void Card::change()
{
    const bool is_changed = begin_change(*this);
    if (kind.read_only) block.changed = 0;  // it can only be looked for
    if (is_changed && is_state(*this, pws->G_prompt)) document::take_state(pws);
    if (is_changed) formulas_follow(*this);
    // Stays 0 on cards other than items and where the screen shows no price levels. Both steps
    // below hang on it.
    const u16 levels = kind.file == &GBL::invfile ? prompt_with(block, 'F', rec::inv::price_level) : u16(0);
    if (is_changed && levels && pws->G_prompt == levels)
        warn_of_price_as_level(levels, prompt_with(block, 'F', rec::inv::price), pws->G_fldlin);
    // A new base price is handed on to the list of prices. The record still holds the old one
    // here, as the slots are not stored before filing.
    if (is_changed && levels && pws->G_prompt == prompt_with(block, 'B', u16(-rec::inv::base_price)))
        take_price_along(block.record, pws->G_prompt, levels, prompt_with(block, 'F', rec::inv::price));
}

void Card::keep()
{
    // An open record, a marked change or a prompt that was typed on each make the card worth
    // filing. Without this test an untouched empty card would be refused for lacking a number.
    const bool is_empty = !block.record && !block.changed && block.typed_on.none();
    if (kind.read_only || is_empty) return;
    const Keep stays(block.savscreen, u16(kind.singleton != 0));
    document::file(*this);
    // Has to follow the filing: write_own, run on this same card, leaves the new ID in own_id_.
    go_on_as_own_id();
}

void Card::remove()
{
    if (!kind.read_only && !kind.singleton) end(*this);
}

// ---- Filing

// An unknown number that was left as it was would be filed as none.
bool Card::names_unknown()
{
    bool unknown = false;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        if (slot.kind != 'R' || action(p) & PA_DISPLAY) return;
        // Stops at the first number that has text but no link. The answer of refuse becomes the
        // result, so one line is complained of at a time.
        for (u16 line = 1; line <= fdlin(nullptr, p) && !unknown; ++line)
            unknown = lacks_link(p, line) && refuse(*this, p, "Number not found", line);
    });
    return unknown;
}

// Whether a link names a profit center; empty: either, or no account at all.
static std::optional<bool> names_centre(const Kind& kind, const CardSlot& slot)
{
    // One test of slot.number serves the company and items alike, so both must keep their accounts
    // in the same link.
    static_assert(rec::company::accounts == rec::inv::accounts);
    const bool is_behind_account = kind.singleton == rec::one::company || kind.file == &GBL::invfile;
    if (is_behind_account && slot.number == rec::company::accounts) return slot.line % 2 == 0;
    const bool is_centre = slot.number == rec::gl::allowed_pcs || slot.number == rec::gl::sched_pc_link;
    if (kind.file == &GBL::glfile && is_centre) return true;
    if (kind.file == &GBL::invauxfile && slot.number == rec::aux::profit_centre) return true;
    return {};
}

// Nothing could be posted there.
static bool mixes_up_centres(Card& card)
{
    bool mixes = false;
    for_each_slot(card.block, [&](u16 p, const CardSlot& slot) {
        // Links that may name either are passed over, as are lines whose record can't be read.
        // names_unknown runs before this and has dealt with numbers that have no link.
        const std::optional<bool> wanted = slot.kind == 'R' ? names_centre(card.kind, slot) : std::nullopt;
        for (u16 line = 1; wanted && !mixes && line <= rllin(nullptr, p); ++line)
            if (const Record named(rcred(card.dbcur, rlget(nullptr, p, line))); named)
                mixes = (fixget<u32>(named, rec::gl::type) & rec::gl::f_profit_centre) != u32(*wanted) &&
                        refuse(card, p,
                               *wanted ? "This is an account. The number of a profit center begins with \".\"."
                                       : "This is a profit center. An account belongs here.",
                               line);
    });
    return mixes;
}

bool Card::codes_unknown()
{
    bool unknown = false;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        // A field with a list of choices must hold one of them, and letters must be known flags.
        // Prompts for display are spared the second test. The first failure keeps both from
        // running again.
        if (slot.kind == 'F' && action(p) & PA_LISTBOX && !unknown) unknown = refuses_choice(*this, p);
        if (slot.letters && !(action(p) & PA_DISPLAY) && !unknown)
            unknown = refuses_flags(*this, p, slot.width == 4 ? 'V' : 'F');
    });
    return unknown;
}

// Its slot would keep another number.
static bool exceeds_slot(Card& card)
{
    bool exceeds = false;
    for_each_slot(card.block, [&](u16 p, const CardSlot& slot) {
        if (exceeds || slot.kind != 'B' || slot.letters || action(p) & (PA_DISPLAY | PA_DATE)) return;
        // Casts the number to what the slot can hold and compares. In two bytes 70000 would become
        // 4464 and -1 would become 65535, so both are refused. Letters and days are left out.
        const i64 typed = s8btd(text_of(p));
        const i64 kept = slot.width == 1   ? i64(u8(typed))
                         : slot.width == 2 ? i64(u16(typed))
                         : slot.width == 4 ? i64(i32(typed))
                                           : typed;
        exceeds = kept != typed && refuse(card, p, "There is no room for this number");
    });
    return exceeds;
}

// A right that was misspelt would be none.
bool Card::rights_unknown()
{
    const u16 grants = prompt_with(block, 'F', rec::users::grants);
    for (u16 line = 1; line <= fdlin(nullptr, grants); ++line) {
        const std::string unknown = unknown_right(std::string(ctext(text_of(grants, line)).line()));
        if (unknown.empty()) continue;
        return refuse(*this, grants, ("There is no right \"" + unknown + "\". F1 tells which there are.").c_str(),
                      line);
    }
    return false;
}

// Who signs in is the first of that name: the second could never do so, and would have the other one's rights.
bool Card::names_user_twice()
{
    const u16 names = prompt_with(block, 'F', rec::users::name);
    std::set<std::string> known;
    for (u16 line = 1; line <= fdlin(nullptr, names); ++line) {
        const std::string name(ctext(text_of(names, line)).line());
        // Empty lines may repeat. insert reports false for a name that is in the set already, so
        // the later of the two lines is pointed at. The comparison is exact: names that differ in
        // case count as two.
        if (name.empty() || known.insert(name).second) continue;
        return refuse(*this, names, ("\"" + name + "\" stands here twice.").c_str(), line);
    }
    return false;
}

// A new clerk typed over him would have his rights, and he couldn't sign in.
static bool gives_up_own_id(Card& card)
{
    const u16 names = prompt_with(card.block, 'F', rec::users::name),
              moved = prompt_with(card.block, 'F', rec::users::password);
    const std::string own(ctext(gbl->G_userID).line());
    const std::vector<std::string> before = texts_in(card.block.record, rec::users::name);
    const auto stood = std::ranges::find(before, own);
    if (stood == before.end()) return false;
    std::string now;
    for (u16 line = 1; line <= rllin(nullptr, moved); ++line)
        if (rlget(nullptr, moved, line) == DMA(stood - before.begin() + 1)) now = text_in(nullptr, names, line);
    if (now == own) return false;
    const std::string what = now.empty() ? "You can't sign in as " + own + " any more"
                                         : "From now on you sign in as " + now + ", no longer as " + own;
    if (user_agrees(("?" + what + " - file anyway").c_str())) return false;
    go_to(card.pws, names);
    return true;
}

static bool leaves_stock_behind(Card& card)
{
    MMD* const item = card.block.record;
    if (!item || item->MMD_RCD->RCD_fl != rec::inv::file || !is_in_stock(item)) return false;
    const u16 flags = prompt_with(card.block, 'B', u16(-rec::inv::flags));
    const u32 now = flags ? btflag(text_of(flags)) : 0;
    // True when the flag is set now and wasn't on file: the old flags are masked out. An item that
    // had it before raises no question.
    if (now & ~fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock &&
        !user_agrees("?Some of it is in stock, and would stay there: what is sold no longer leaves it - file anyway")) {
        page(ck_whichpage(flags));
        go_to(card.pws, flags);
        return true;
    }
    const u16 account = prompt_with(card.block, 'R', rec::inv::accounts, 1);
    const Record company(rcone(card.dbcur, rec::one::company));
    // An item without an account of its own posts to the company's. Both sides are resolved this
    // way, so the comparison is between the accounts really posted to, not between an empty link
    // and a number.
    const auto posts_to = [&company](DMA own) {
        return own ? own : company_account(company, rec::company::l_inventory).gl;
    };
    const DMA before = posts_to(rlget(item, rec::inv::accounts, 1));
    if (!account || !trade::leaves_stock_behind(card.dbcur, before, posts_to(rlget(nullptr, account, 0)))) return false;
    go_to(card.pws, account);
    return true;
}

// One that is over before it begins, or lacks a day, would never count.
static bool is_never_on_sale(Card& card)
{
    const kept_static& block = card.block;
    if (card.kind.file != &GBL::invfile) return false;
    const u16 price = prompt_with(block, 'F', rec::inv::sale_price),
              from = prompt_with(block, 'F', rec::inv::sale_from), to = prompt_with(block, 'F', rec::inv::sale_to);
    // Only a sale that was typed on now is asked about; an old one doesn't hold up later changes
    // to the item.
    const bool is_typed = block.typed_on[price] || block.typed_on[from] || block.typed_on[to];
    const u16 first = dttos(text_of(from)), last = dttos(text_of(to));
    // A day of 0 is a missing one. A sale of a single day passes, as last equals first. The cursor
    // goes to the first day if that is missing, otherwise to the last.
    if (!price || !from || !to || !is_typed || !s8btd(text_of(price)) || (first && last >= first)) return false;
    const char* const why =
        first && last ? "?The sale ends before it begins - file anyway" : "?A sale price needs both days - file anyway";
    if (user_agrees(why)) return false;
    go_to(card.pws, first ? to : from);
    return true;
}

// Its flag stands on another page than its parts.
static bool keeps_parts_in_stock(Card& card)
{
    const kept_static& block = card.block;
    if (card.kind.file != &GBL::invfile) return false;
    const u16 parts = prompt_with(block, 'R', rec::inv::part), flags = prompt_with(block, 'B', u16(-rec::inv::flags));
    if (!parts || !flags || !(block.typed_on[parts] || block.typed_on[flags])) return false;
    if (btflag(text_of(flags)) & (rec::inv::f_kit | rec::inv::f_no_stock)) return false;
    // Looks for a part that is itself kept in stock. If there is none, nothing would stay behind,
    // and the question is left out.
    bool in_stock = false;
    for (u16 line = 1; line <= rllin(nullptr, parts); ++line)
        if (const Record part(rcred(card.dbcur, rlget(nullptr, parts, line))); part)
            in_stock |= !(fixget<u16>(part, rec::inv::flags) & rec::inv::f_no_stock);
    if (!in_stock || user_agrees("?It isn't flagged as a kit: its parts stay in stock when it is sold - file anyway"))
        return false;
    page(ck_whichpage(flags));
    go_to(card.pws, flags);
    return true;
}

// Who closes December by "0101" has typed the first day of the year that ends.
static bool opens_periods_again(Card& card)
{
    const u16 from = prompt_of_value(card, rec::company::l_period_start);
    // The old start is read from the record, the new one from the screen. Without an old one
    // nothing was closed, and a later start closes more rather than opening anything.
    const u16 before =
        from ? dttos(fdget(card.block.record, rec::company::values, rec::company::l_period_start)) : u16(0);
    const u16 now = from ? dttos(text_of(from)) : u16(0);
    if (!before || now >= before) return false;
    // The last closed day is the one before the old start. If that was February 1 and January 1 is
    // typed, the question names January 1 to January 31; with no day typed it says all up to
    // January 31.
    const std::string last = short_date(u16(before - 1));
    const std::string what = now ? short_date(now) + " to " + last + " is" : "All up to " + last + " is";
    if (user_agrees(("?" + what + " open again - file anyway").c_str())) return false;
    page(ck_whichpage(from));
    go_to(card.pws, from);
    return true;
}

// In January the period begins with the new year, and its last day is still the old year's: every day would be outside it.
static bool ends_period_before(Card& card)
{
    const u16 from = prompt_of_value(card, rec::company::l_period_start),
              to = prompt_of_value(card, rec::company::l_period_end);
    if (!from || !to || !(card.block.typed_on[from] || card.block.typed_on[to])) return false;
    const u16 first = dttos(text_of(from)), last = dttos(text_of(to));
    // A missing end passes, and so does a period of one day. A missing start counts as 0, which no
    // last day is below.
    if (!last || last >= first || user_agrees("?The period ends before it begins - file anyway")) return false;
    page(ck_whichpage(to));
    go_to(card.pws, to);
    return true;
}

// Our papers would have no address.
static bool mistakes_own_id(Card& card)
{
    const u16 own = prompt_of_value(card, rec::company::l_own_id);
    if (!own || !card.block.typed_on[own] || is_blank(text_of(own))) return false;
    return !find_text(card.dbcur, gbl->nameix1[card.dbcur], text_of(own)) &&
           refuse(card, own, "Nobody under All names has this ID");
}

static bool keeps_stacks(const Kind& kind) { return cmpb(kind.screen, "STACK") == 0; }

// Everybody talks of hay by the ton: its price, or the dollars of a pound, would be proposed for all that is bought there.
static bool mistakes_ton_price(Card& card)
{
    if (!keeps_stacks(card.kind) || !IsBrokerInvoiceLayout()) return false;
    const u16 price = prompt_with(card.block, 'B', u16(-rec::bstack::price));
    if (!price || !card.block.typed_on[price]) return false;
    // A pound's price is counted in ten-thousandths of a cent, so 60 cents are 600000. No price
    // passes, as does one from 1 to 50 cents. Otherwise the question shows the ton: 600000 *
    // pounds_a_ton / 10000 makes 60 cents for each of its pounds.
    constexpr i64 a_cent = 10000, least = a_cent, most = 50 * a_cent;
    const i64 a_pound = s8btd(text_of(price));
    if (!a_pound || (a_pound >= least && a_pound <= most)) return false;
    const std::string a_ton = trimmed(listed_amount(a_pound * pounds_a_ton / a_cent, "###,###,###^##"));
    if (user_agrees(("?At so many cents a pound, a ton costs " + a_ton + " - file anyway").c_str())) return false;
    go_to(card.pws, price);
    return true;
}

bool Card::refuses()
{
    // These checks run while the record still holds what is on file, and several compare it with
    // the screen, so storing must not come first. The first true ends them, whether it is a
    // refusal or a question answered with no.
    if (refuses_tax_rate(*this, prompt_of_value(*this, rec::company::l_tax_rate)) || mistakes_own_id(*this)) return true;
    if (leaves_stock_behind(*this) || is_never_on_sale(*this) || keeps_parts_in_stock(*this) ||
        opens_periods_again(*this) || ends_period_before(*this) || mistakes_ton_price(*this))
        return true;
    if (names_unknown() || mixes_up_centres(*this) || codes_unknown() || exceeds_slot(*this)) return true;
    if (kind.singleton == rec::one::users && (rights_unknown() || names_user_twice() || gives_up_own_id(*this)))
        return true;
    if (kind.singleton) return false;
    uchar number[64], key[64] = {};
    cpn(text_of(pmt.p_NO), number, 20);
    if (!number[0]) return refuse(*this, pmt.p_NO, "A number is needed.");
    if (kind.right == rights::accounts) {
        const u16 type_prompt = prompt_with(block, 'B', u16(-rec::gl::type));
        const bool centre = btflag(text_of(type_prompt)) & rec::gl::f_profit_centre;
        // Works both ways: a profit center without the point is refused, and so is an account that
        // begins with one.
        if (centre != (number[0] == '.'))
            return refuse(*this, pmt.p_NO, "The number of a profit center, and no other, begins with \".\".");
        // Asked of new records alone, so an older number with such a sign can still be filed. The
        // first character is left out of the search, since a profit center begins with the point:
        // ".10" passes, "100.10" doesn't.
        if (!block.record && std::strpbrk(reinterpret_cast<char*>(number) + 1, ".+"))  // none could post to it
            return refuse(*this, pmt.p_NO,
                          "\".\" and \"+\" stand between the numbers of an account, its profit centers and its job.");
    }
    keytext(number, key, 20);
    const DMA other = ixexac(dbcur, index(), key);
    // To find the card's own record under its number is no clash; another address is.
    return other && other != block.address && refuse(*this, pmt.p_NO, "This number is used already.");
}

void Card::touches(Touched& t) const
{
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        // A counter lies in another record than the card's, and write_own changes it through
        // keep_next_numbers. Those that weren't typed on aren't named here, since they aren't
        // written.
        if (const Counter::Place* const counter = block.typed_on[p] ? counter_of(slot) : nullptr)
            t.address(Counter{*counter}.record(dbcur));
    });
}

// Of those that were typed: others may have been given since they were shown.
bool Card::keep_next_numbers() const
{
    bool kept = true;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        const Counter::Place* const counter = block.typed_on[p] && !is_blank(text_of(p)) ? counter_of(slot) : nullptr;
        // After one failure the && skips the rest. A prompt that was emptied leaves its counter as
        // it is.
        if (counter) kept = kept && keep_next_number(dbcur, *counter, text_of(p));
    });
    return kept;
}

bool Card::write_own()
{
    // This and the other values from before the change must be read ahead of store_slots, which
    // overwrites them in the record. The steps at the end need them beside the new ones.
    const u32 debts = debts_on(dbcur, block.address);
    const bool is_company = kind.singleton == rec::one::company;
    const int decimals = is_company ? rate_setting(block.record) : 0;
    const bool is_users = kind.singleton == rec::one::users;
    std::optional<Belongings> belongings;
    // The constructor copies the names and member lists, so it has to see the record as it is on
    // file.
    if (is_users) belongings.emplace(block.record);
    const std::string called_before = text_in(block.record, known_by);
    const bool is_name = kind.right == rights::names;
    const PlaceNames places_before = is_name ? place_names(block.record) : PlaceNames();
    const u16 flags_before = is_name ? fixget<u16>(block.record, rec::name::flags) : u16(0);
    store_slots();
    if (is_name) {  // what else it is follows from its records, whatever letters were typed
        using namespace rec::name;
        // The user decides on these three flags and no others. If a customer is typed as inactive
        // and the letter for customer is left out, f_customer stays and f_inactive is added.
        constexpr u16 typed = f_inactive_vendor | f_inactive_customer | f_inactive;
        fixput<u16>(block.record, flags, u16((fixget<u16>(block.record, flags) & typed) | (flags_before & ~typed)));
    }
    if (belongings) belongings->follow_in_groups(prompt_with(block, 'F', rec::users::password));
    // Asked of the list as it would be filed, after the groups have followed, and before anything
    // outside this record is changed.
    if (is_users && !has_administrator(block.record)) {
        message(MSGF_TIMED, "A user must keep the right \"everything\" to change this list.");
        return false;
    }
    if (belongings && !belongings->follow_elsewhere()) return false;
    // Null when his ID stays, empty when he was taken out. Both leave own_id_ empty, and
    // go_on_as_own_id then does nothing.
    const std::string* const own = belongings ? belongings->id_now(std::string(ctext(gbl->G_userID).line())) : nullptr;
    own_id_ = own ? *own : "";
    if (is_company && !take_out_passwords(block.record)) return false;
    if (is_name && !take_out_partner_passwords(block.record)) return false;
    // Gets the setting from before and after the change, which is why the old one was read at the
    // top.
    if (is_company && !convert_pay_rates(dbcur, decimals, rate_setting(block.record))) return false;
    if (is_company ? !write_settings(dbcur, block.record) : !rcwrt(dbcur, block.record)) return false;
    if (!keep_next_numbers()) return false;
    if (is_name) {
        keep_search_names(dbcur, block.record, 0);
        // Other records still use the old ID, so the text from before the change is passed beside
        // the new record.
        if (!defaults_follow(dbcur, block.record, called_before)) return false;
        if (!places_follow(dbcur, block.record, places_before)) return false;
    }
    if (!statements_follow(dbcur, block.record, called_before)) return false;
    // Compares with the debts read at the top: by now the record says what the account has become.
    return may_change_debts(dbcur, block.address, debts);
}

// He goes on working: nobody has the ID with which he has signed in.
void Card::go_on_as_own_id()
{
    if (own_id_.empty() || block.changed) return;  // it is not filed
    cpn(own_id_.c_str(), gbl->G_userID, sizeof gbl->G_userID - 1);
    // The menu is looked up by name at run time; where it isn't found, the new ID is set and
    // nothing more is done.
    if (const auto menu = reinterpret_cast<void (*)()>(krt_find("menu", "contents_changed"))) menu();
}

// The settings hold passwords.
void Card::log_refiled(MMD* old_record, MMD* old_beside) const
{
    if (!kind.singleton) Kept::log_refiled(old_record, old_beside);
}

const Ending* Card::choose_ending()
{
    const auto stays = [this] {
        const char* const reason = why_it_stays(dbcur, block.record);
        if (reason) message(MSGF_TIMED, reason);
        return reason != nullptr;
    };
    // The reason is looked for before the question, so that nobody confirms what can't be done.
    // Only the low byte of the answer counts. Null leaves the record where it is.
    if (stays() || !(noyes(MSGF_BOX, "Delete this record") & 0xFF)) return nullptr;
    return stays() ? nullptr : &deletes;  // somebody may have posted to it while the question was up
}

// ---- Finding

PickList Card::make_list() const
{
    if (keeps_stacks(kind)) return PickList(pws, stacks_on_file(dbcur).columns);
    return PickList(pws, {{"Number", COL_TEXT, 140}, {"Description", COL_TEXT, 300}});
}

// Where no field describes them, by what they have posted, or by the first thing that is typed there.
std::string Card::described(MMD* record) const
{
    if (prompt_with(block, 'F', 2)) return text_in(record, 2);
    if (kind.read_only) {
        // A document with an entry is told by that entry's day, name and amount. Without one,
        // field 2 is read although the screen has no prompt for it.
        const Record entry = document::entry_of(dbcur, record);
        return entry ? entry_in_words(dbcur, entry) : text_in(record, 2);
    }
    std::string words;
    for_each_slot(block, [&](u16 p, const CardSlot& slot) {
        // The first slot that yields text wins; one that is empty on this record leaves words
        // empty, and the next is tried. The number is left out, since it has a column of its own.
        if (!words.empty() || action(p) & PA_DISPLAY || (slot.kind == 'F' && slot.number == kind.number)) return;
        if (slot.kind == 'F') words = text_in(record, slot.number);
        const Record other(slot.kind == 'R' ? rcred(dbcur, rlget(record, slot.number, 1)) : nullptr);
        if (other) words = called(dbcur, other);
    });
    return words;
}

void Card::list_row(PickList& list, DMA address, const Filed& filed)
{
    if (keeps_stacks(kind)) return stacks_on_file(dbcur).row(list, address, filed.document);
    const std::string words = described(filed.document);
    const std::string first_day = is_described_by_day(block) ? short_date(dttos(words.c_str())) : "";
    list.add(address, {fdget(filed.document, 1, 1), (first_day.empty() ? words : first_day).c_str()});
}

void Card::take_key()
{
    if (kind.singleton) return;
    // A finding key is taken at whatever prompt it was struck. Other keys matter at the number
    // alone.
    if (pws->G_action == EXIT_KEY && is_finding_key(pws->G_lastkey))
        set_key(*this);
    else if (pws->G_prompt == pmt.p_NO) {
        // Comes before take_name, so that an ID turned away here isn't taken for a new name.
        if (kind.right == rights::names && document::is_others_id(*this)) return;
        take_name();
        enter_number(*this);
    }
}

// Journal entries have no numbers that follow one another.
DMA Card::next_by_date(i32 step) const
{
    // This index is kept by day. The key holds the day and, at the place that index_sig gives, the
    // address of the entry. Without the address, entries of the same day couldn't be told apart
    // and a step might not get past them.
    const Record by_date(ixopen(dbcur, file(), 2));
    uchar key[64] = {};
    if (block.record) {
        const u16 day = fixget<u16>(block.record, rec::tj::date);
        std::memcpy(key, &day, sizeof day);
        std::memcpy(key + index_sig(by_date), &block.address, sizeof block.address);
    }
    return ixstep(dbcur, by_date, key, step);
}

void Card::walk(Browse way)
{
    if (kind.singleton) return;
    // Entries are walked by date unless a list is wanted or keys are set for a search; those go
    // through browse as on other cards.
    if (kind.file != &GBL::tjfile || way == Browse::list || block.sr.tot_keys) {
        // Kept beforehand, because browse may leave the card empty when the list is closed without
        // a choice.
        const DMA shown = block.address;
        browse(*this, way);
        if (way == Browse::list && shown && !block.record) open(*this, shown);  // nothing was chosen
        return;
    }
    const bool back = way == Browse::previous;
    if (const DMA next = next_by_date(back ? -1 : 1)) return open(*this, next);
    clear(*this);
    tell_end(back);
}

// ---- Links

// People are found as on documents: by name, and by what they are to us.
static std::optional<u16> role_named(ctext file)
{
    // 0 stands for anybody and still is a role, so an optional is needed to tell it from a file
    // that holds no people. 1 and 2 also serve link_name as the number of the link that such a
    // name must have.
    constexpr std::pair<const char*, u16> roles[] = {{"NAME", 0}, {"CUSTOMER", 1}, {"VENDOR", 2}};
    for (const auto& [word, role] : roles)
        if (!cmpb(word, file)) return role;
    return {};
}

// What cards name. The list of any other file could show what not everybody may see: of employees, their SS numbers.
static bool is_linked_file(ctext file)
{
    constexpr const char* files[] = {"GL", "INVENTORY", "INVENTORY AUX", "BUDGET"};
    return role_named(file) ||
           std::any_of(std::begin(files), std::end(files), [&](const char* known) { return !cmpb(known, file); });
}

// The file whose records a prompt names stands beside the function that looks them up.
static std::string file_named_at(const PWS* pws, u16 prompt_number)
{
    const std::string arguments(ctext(fdget(pws->screenMMD, rec::screen::p_args, prompt_number)).line());
    // The arguments are parted by character 254, and the first that names a linked file is
    // returned. The end of the text counts as a mark, too, so the last argument isn't missed and
    // an empty text ends after one turn.
    for (size_t start = 0; start <= arguments.size();) {
        const size_t end = std::min(arguments.find('\xFE', start), arguments.size());
        const std::string file = arguments.substr(start, end - start);
        if (is_linked_file(file.c_str())) return file;
        start = end + 1;
    }
    return "";
}

void Card::look_up(u16 prompt_number)
{
    const std::string named = file_named_at(pws, prompt_number);
    if (!named.empty()) link(named.c_str());
}

void Card::link_name(u16 role)
{
    Record name;
    if (enter_party(*this, LK_NO_BOX, role, name) != Entry::chosen || !role || document::linked(dbcur, name, role))
        return;
    set_link(pws->G_prompt, pws->G_fldlin, fdget(name, rec::name::id, 1), 0);  // it can't be filed so
    message(MSGF_TIMED, role == 1 ? "Name must be a customer" : "Name must be a vendor");
    go_to(pws, pws->G_prompt, pws->G_fldlin);
}

static bool wants_centre(const Card& card, u16 prompt_number)
{
    bool wants = false;
    for_each_slot(card.block, [&](u16 p, const CardSlot& slot) {
        // Links to accounts and links that may name either both come out as false, so for them
        // link doesn't try a point in front.
        if (p == prompt_number && slot.kind == 'R') wants = names_centre(card.kind, slot).value_or(false);
    });
    return wants;
}

// Of a kit's part there is one until somebody says how many: without that five posies had taken one rose, at its price.
static void count_one(const Card& card, u16 part, u16 line)
{
    if (card.kind.file != &GBL::invfile || part != prompt_with(card.block, 'R', rec::inv::part)) return;
    const u16 quantity = prompt_with(card.block, 'F', rec::inv::part_quantity);
    if (quantity && is_blank(text_of(quantity, line))) set_line(quantity, line, std::to_string(one_piece).c_str());
}

// A prompt that names another record: its number, or "*" and the beginning of one for a list. That of a profit center
// also without its point, as wherever one is posted to.
void Card::link(ctext file)
{
    if (leads_elsewhere(pws) || !is_linked_file(file)) return;
    if (const auto role = role_named(file)) return link_name(*role);
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    const bool wants_list = pws->G_lastkey == KEY_STAR;
    uchar typed[64] = {}, key[64] = {};
    // A star at an untouched prompt leaves typed empty, and the list isn't narrowed to the number
    // that stands there. After typing, the star lists what begins with the typed text.
    if (!wants_list || pws->l_flag & ED_TOUCHED) ucl(rmvwhite(cpn(pws->G_kout, typed, 20)));
    // An emptied prompt loses its link as well, or the card would go on naming the old record.
    if (!typed[0] && !wants_list) {
        set_link(prompt_number, line, "", 0);
        return;
    }
    const Record index(ixopen(dbcur, dadfil(dbcur, file), 1));
    std::string wanted(reinterpret_cast<const char*>(typed));
    // ixstep puts the key it reaches into key, so this tests the latest find against the beginning
    // that is wanted. An empty beginning fits whatever is found.
    const auto begins_as_wanted = [&] { return std::memcmp(key, wanted.data(), wanted.size()) == 0; };
    // For a profit center "10" is first tried as ".10". The point stays if some number begins that
    // way; otherwise it is taken off and "10" is looked for as typed.
    if (wants_centre(*this, prompt_number) && typed[0] != '.') {
        wanted.insert(0, ".");
        keytext(wanted.c_str(), key, 20);
        if (!ixstep(dbcur, index, key, 0) || !begins_as_wanted()) wanted.erase(0, 1);  // an account, which F10 refuses
    }
    // Built anew, since the trial above may have left another key there.
    keytext(wanted.c_str(), key, 20);
    // A star skips the exact match: it asks for the list even if the number is complete.
    DMA found = wants_list ? 0 : ixexac(dbcur, index, key);
    bool has_none = false;
    if (!found) {
        PickList list(pws, {{"Number", COL_TEXT, 140}, {"Description", COL_TEXT, 300}});
        // Step 0 begins at the wanted key or the next one behind it, and step 1 goes on from
        // there. With "40" typed, 400 and 401 are listed and 41 ends the loop.
        for (DMA next = ixstep(dbcur, index, key, 0); next && begins_as_wanted(); next = ixstep(dbcur, index, key, 1)) {
            if (list.user_is_done()) break;
            const Record record(rcred(dbcur, next));
            if (record) list.add(next, {fdget(record, 1, 1), fdget(record, 2, 1)});
        }
        // Noted here, because a list that is closed without a choice also ends without a record,
        // and that must not be reported as a number not found.
        has_none = list.empty();
        if (!has_none) found = list.choice();
    }
    const Record record(rcred(dbcur, found));
    if (!record) {
        // What is typed no longer means what stood there; who only looked at the list finds it again.
        const DMA before = typed[0] ? 0 : rlget(nullptr, prompt_number, line);
        const Record kept(rcred(dbcur, before));
        // Typed text stays on the screen with a link of 0, to be put right. If nothing was typed,
        // the former number comes back with its link.
        set_link(prompt_number, line, kept ? fdget(kept, 1, 1) : typed, before);
        if (typed[0]) change();  // the functions that end here would have begun it
        go_to(pws, prompt_number, line);
        if (has_none) message(MSGF_TIMED, "Number not found");  // last: a record that is shown anew would hide it
        hold_refused_entry(pws);
        return;
    }
    cpn(fdget(record, 1, 1), pws->G_kout, 100);
    // Has to be asked before set_link writes the new link. Entering the same part again doesn't
    // count as new, so its quantity isn't touched.
    const bool is_new = rlget(nullptr, prompt_number, line) != found;
    set_link(prompt_number, line, pws->G_kout, found);
    if (is_new) count_one(*this, prompt_number, line);
    pws->G_control &= ~GC_STAY;
    if (wants_list) pws->G_action = EXIT_ENTER;
}
