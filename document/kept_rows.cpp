// The rows of a program's table: from the record to the screen and back.
#include "kept.h"
#include "proposals.h"
#include "unit_prices.h"
#include "rec/screen.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/lot.h"
#include "rec/pi.h"
#include "rec/si.h"
#include "rec/variety.h"

namespace document
{

// ---- Mapping

// A value that two prompts showed would be filed as the one that comes last.
static bool is_new(const kept_static& block, const Mapped& row)
{
    // Rows that hold nothing may repeat, as they are neither shown nor stored. The others clash if
    // they share the prompt, or all of as, at and beside. The number in at can't be compared
    // alone: depending on as it is a field, an offset or a relation.
    return std::none_of(block.rows, block.rows + block.row_count, [&row](const Mapped& other) {
        if (row.slot.as == As::nothing || other.slot.as == As::nothing) return false;
        const bool same = other.slot.as == row.slot.as && other.slot.at == row.slot.at;
        return other.prompt == row.prompt || (same && other.slot.beside == row.slot.beside);
    });
}

void add_row(Kept& m, const Mapped& row)
{
    kept_static& block = m.block;
    expects(is_new(block, row), "each prompt has one slot, and each slot one prompt");
    // The table grows from 64 to 128 to 256 rows and moves each time, so pointers to rows don't
    // outlast a call. For the same reason row must not refer to an element of the table itself: it
    // is read again after the old block was freed.
    if (block.row_count == block.rows_held) {
        const u16 more = u16(block.rows_held ? block.rows_held * 2 : 64);
        auto* const rows = static_cast<Mapped*>(HeapAlloc(m.pws->heap_handle, 8, more * sizeof(Mapped)));
        std::copy_n(block.rows, block.row_count, rows);
        if (block.rows) HeapFree(m.pws->heap_handle, 0, block.rows);
        block.rows = rows;
        block.rows_held = more;
    }
    block.rows[block.row_count++] = row;
}

// "IN:31+3": the label, and how many prompts behind it belong to its links.
static std::pair<std::string, u16> parted(std::string_view written)
{
    // Both searches begin at the second character, so a label may itself start with one of the
    // signs: "+A+2" gives "+A" and 2. Without any sign the whole text is the label and the count
    // is 0.
    const size_t end = written.find_first_of(":+?", 1);
    const size_t plus = written.find('+', 1);
    const u16 behind = plus == written.npos ? u16(0) : sbtos(std::string(written.substr(plus + 1)).c_str());
    return {std::string(written.substr(0, end)), behind};
}

void map_prompts(Kept& m, std::span<const Prompt> table)
{
    map_head(m.pmt);
    map_user_fields('#', m.pmt.p_VAR);
    // Only the count goes back to 0; the memory of the rows is used again.
    m.block.row_count = 0;
    {
        const WithBits quiet(m.pws->G_5control, GC5_QUIET_LABELS);
        for (const Prompt& row : table) {
            const auto [label, behind] = parted(row.label);
            const u16 number = pmtlbl(label.c_str());
            // The member gets its number even if the prompt isn't on the screen, while a row is
            // added only for prompts that are. Code that uses the member must therefore ask
            // on_screen itself.
            if (row.member) m.pmt.*row.member = number;
            // What a click changes is read-only, too, but written.
            const u64 shown = row.slot.as == As::nothing ? PA_DISPLAY | PA_READ_ONLY : PA_DISPLAY;
            const bool only_shown = row.slot.find != Find::nothing && action(number) & shown;
            if (on_screen(number)) add_row(m, {number, behind, row.slot, only_shown});
        }
    }
    for (u16 d = 0; m.kind.user && d < 10; ++d)
        if (on_screen(m.pmt.p_VAR[d])) add_row(m, {m.pmt.p_VAR[d], 0, slots::user(m.kind.user, d)});
}

// 0 stands both for a prompt without links behind it and for one that has no row.
u16 Kept::links_behind(u16 prompt_number) const
{
    for (u16 i = 0; i < block.row_count; ++i)
        if (block.rows[i].prompt == prompt_number) return block.rows[i].links_behind;
    return 0;
}

// ---- Showing

std::string item_text(u16 dbcur, MMD* item, std::span<DMA> parts)
{
    std::string text = text_in(item, rec::inv::number);
    // Writes back into parts: a part whose record can't be read becomes 0, so the caller can tell
    // which links still hold. Item 100 with only its second part, 7, on file gives "100.7", and
    // the first and third entry end as 0.
    for (DMA& part : parts) {
        const Record record(part ? rcredf(dbcur, part, gbl->invauxfile[dbcur]) : nullptr);
        if (record)
            text += "." + text_in(record, rec::aux::number);
        else
            part = 0;
    }
    return text;
}

static void show_items(const Kept& m, MMD* record, const Mapped& row, u16 above)
{
    for (u16 line = 1; line <= rllin(record, u16(row.slot.at)); ++line) {
        const DMA address = rlget(record, u16(row.slot.at), line);
        const Record item(address ? rcredf(m.dbcur, address, gbl->invfile[m.dbcur]) : nullptr);
        if (!item) continue;
        DMA parts[3];
        for (u16 i = 0; i < 3; ++i) parts[i] = row.slot.parts[i] ? rlget(record, row.slot.parts[i], line) : 0;
        set_link(row.prompt, u16(above + line), item_text(m.dbcur, item, parts).c_str(), address);
        // Runs after item_text, which has zeroed the dead parts, so only links to existing records
        // reach the prompts behind the item.
        for (u16 i = 0; i < 3; ++i)
            if (parts[i]) rlput(nullptr, u16(row.prompt + 1 + i), u16(above + line), parts[i]);
    }
}

struct PartOfAccount {
    DMA GL::*part;
    u16 relation, line;  // 0 = it is kept nowhere
};

static std::array<PartOfAccount, 6> parts_of(const Slot& slot, u16 line)
{
    const u16 at = u16(slot.at);
    const auto& [first, second, third, fourth] = slot.parts;
    if (slot.in_columns)
        return {{{&GL::gl, at, line},
                 {&GL::pc1, first, line},
                 {&GL::pc2, second, line},
                 {&GL::pc3, third, line},
                 {&GL::pc4, fourth, line},
                 {&GL::job, slot.job, line}}};
    return {{{&GL::gl, at, u16(2 * line - 1)},
             {&GL::pc1, at, u16(2 * line)},
             {&GL::pc2, first, line},
             {&GL::pc3, second, line},
             {&GL::pc4, third, line},
             {&GL::job, fourth, line}}};
}

// A profit centre counts only while the one before it is set.
static GL account_on(MMD* record, const Slot& slot, u16 line)
{
    GL account{};
    bool goes_on = true;
    for (const auto& [part, relation, at] : parts_of(slot, line)) {
        // The job is exempt from the chain: if the first centre is 0, the second to fourth are
        // skipped but the job is still read. A part without a relation is passed over and doesn't
        // break the chain. Without a main account the loop ends and everything stays 0.
        if (!relation || (!goes_on && part != &GL::job)) continue;
        account.*part = rlget(record, relation, at);
        goes_on = account.*part != 0;
        if (!account.gl) break;
    }
    return account;
}

static u16 accounts_on(MMD* record, const Slot& slot)
{
    const u16 links = rllin(record, u16(slot.at));
    // An odd number of links means that the last account has no centre: 5 links are 3 accounts.
    return slot.in_columns ? links : u16((links + 1) / 2);
}

// The link to what was deleted since stays: a document that is filed again doesn't move other seed for it.
static void show_seed(const Kept& m, MMD* record, const Mapped& row)
{
    const u16 variety = u16(row.slot.at), lot = row.slot.parts[0];
    for (u16 line = 1; line <= rllin(record, variety); ++line) {
        const DMA address = rlget(record, variety, line), stands_in = lot ? rlget(record, lot, line) : 0;
        if (!address) continue;
        const Record one(rcredf(m.dbcur, address, gbl->invfile[m.dbcur])),
            part(rcredf(m.dbcur, stands_in, gbl->lotfile[m.dbcur]));
        // Unlike an item, a variety that can't be read still gets its line, with empty text and
        // its old link. If only the lot is on file, the text is a point and the lot's number.
        // Since store_rows takes the links from the screen, both links survive the next filing.
        const std::string text = one ? text_in(one, rec::variety::number) : "";
        set_link(row.prompt, line, (part ? text + "." + text_in(part, rec::lot::number) : text).c_str(), address);
        if (stands_in) rlput(nullptr, u16(row.prompt + 1), line, stands_in);
    }
}

static void show_prices(MMD* record, const Mapped& row)
{
    const int field = row.slot.at;
    // With 4 decimals the field is copied whole, just as store_prices files it. Other prices are
    // converted line by line, and blank lines are skipped without moving the later ones.
    if (price_decimals(row.prompt) == 4) {
        if (const uchar* value = fdget(record, field, 0); *value) fdput(nullptr, row.prompt, 0, value);
        return;
    }
    for (u16 line = 1; line <= fdlin(record, field); ++line) {
        const uchar* const filed = fdget(record, field, line);
        if (!is_blank(filed)) show_filed_price(row.prompt, line, filed);
    }
}

static void show_text(MMD* record, const Mapped& row, u16 above)
{
    const uchar* const all = fdget(record, row.slot.at, 0);
    // Copying the whole field would overwrite the lines above, so it is done only when there are
    // none; otherwise each line is set at its shifted place.
    if (!above && *all) return fdput(nullptr, row.prompt, 0, all);
    for (u16 line = 1; line <= fdlin(record, row.slot.at); ++line)
        set_line(row.prompt, u16(above + line), fdget(record, row.slot.at, line));
}

// Two digits of a year where the prompt has room for two: the first ones would say 2020.
static void show_day(u16 prompt_number, u16 day)
{
    const bool is_short = !cmpb(fdget(krt_pws()->screenMMD, rec::screen::picture, prompt_number), "##/##/##");
    if (day) set(prompt_number, is_short ? stodt(day) : stodt2000(day));
}

// Zero values and missing names write nothing, so the prompt keeps what it showed: a row must be
// empty before another record is shown in it. Only texts and items heed above; the other kinds
// write to their usual place.
void show_row(const Kept& m, MMD* record, const Mapped& row, u16 above)
{
    const int at = row.slot.at;
    switch (row.slot.as) {
        case As::nothing:
            break;
        case As::text:
            show_text(record, row, above);
            break;
        case As::prices:
            show_prices(record, row);
            break;
        case As::day:
            show_day(row.prompt, fixget<u16>(record, at));
            break;
        case As::letters:
            if (const u16 bits = fixget<u16>(record, at)) set(row.prompt, flagtb(bits));
            break;
        case As::amount:
            if (const i32 amount = fixget<i32>(record, at)) set(row.prompt, std::to_string(amount).c_str());
            break;
        case As::count:
            if (const u16 count = fixget<u16>(record, at)) set(row.prompt, std::to_string(count).c_str());
            break;
        case As::name:
            if (const Record name = linked(m.dbcur, record, u16(at))) set_name(row.prompt, 0, name);
            break;
        case As::names:
            show_names(m.dbcur, record, u16(at), row.prompt);
            break;
        case As::item:
            show_items(m, record, row, above);
            break;
        case As::seed:
            show_seed(m, record, row);
            break;
        case As::account:
            show_account(record, u16(at), row.prompt);
            break;
        case As::accounts:
            for (u16 line = 1; line <= accounts_on(record, row.slot); ++line)
                if (const GL account = account_on(record, row.slot, line); account.gl)
                    set_account(row.prompt, line, account);
    }
}

void show_rows(const Kept& m, MMD* shown)
{
    for (u16 i = 0; i < m.block.row_count; ++i) {
        const Mapped& row = m.block.rows[i];
        MMD* const record = row.slot.beside ? m.held_beside() : shown;
        if (record) show_row(m, record, row);  // null would be the screen
    }
    // Comes after the loop above, because the lines have to stand on the screen before they can be
    // noted as filed.
    for (const Mapped& row : std::span(m.block.rows, m.block.row_count))
        if (row.slot.as == As::item || row.slot.as == As::seed) note_filed_lines(row.prompt);
    for (u16 p = 1; on_screen(m.pmt.p_DT) && p <= m.pws->maxprompt; ++p)  // a card's lines are looked through
        if (list_of(p) == p) note_filed_lines(p);
}

// ---- Storing

static void store_items(MMD* record, const Mapped& row)
{
    const u16 relations[] = {u16(row.slot.at), row.slot.parts[0], row.slot.parts[1], row.slot.parts[2]};
    // Counts the relations up to the first 0, and that many prompts are stored, beginning with the
    // row's own. With 40, 41, 0, 43 it is 2, and 43 is neither emptied nor filled: the parts of a
    // slot must be given without a gap.
    const auto kept = size_t(std::find(std::begin(relations), std::end(relations), 0) - relations);
    // Emptied first, because zero links are not written below and an old one would otherwise stay.
    for (u16 i = 0; i < kept; ++i) empty_relation(record, relations[i]);
    for (u16 line = 1; line <= rllin(nullptr, row.prompt); ++line)
        for (u16 i = 0; i < kept; ++i)
            if (const DMA link = rlget(nullptr, u16(row.prompt + i), line)) rlput(record, relations[i], line, link);
}

static void store_accounts(MMD* record, const Mapped& row)
{
    const Slot& slot = row.slot;
    // All relations of the slot are emptied before the first account is written, so parts that an
    // account no longer has don't linger. The job has its own relation only in the layout by
    // columns; in the other one it is among the parts.
    empty_relation(record, u16(slot.at));
    for (const u16 relation : slot.parts)
        if (relation) empty_relation(record, relation);
    if (slot.job) empty_relation(record, slot.job);
    for (u16 line = 1; line <= rllin(nullptr, row.prompt); ++line) {
        const GL account = account_at(row.prompt, line);
        if (!account.gl) continue;
        for (const auto& [part, relation, at] : parts_of(slot, line))
            if (relation && account.*part) rlput(record, relation, at, account.*part);
    }
}

static std::string with_point(i64 number, int decimals)
{
    std::string digits = std::to_string(std::abs(number));
    // Zeros are added until one digit stands before the point: 5 with 3 decimals becomes "0005"
    // and then "0.005". The sign is left out until the end, so that it doesn't count as a digit:
    // -1234 with 2 decimals gives "-12.34".
    digits.insert(0, size_t(std::max(decimals + 1 - int(digits.size()), 0)), '0');
    digits.insert(digits.size() - size_t(decimals), ".");
    return (number < 0 ? "-" : "") + digits;
}

static void store_prices(MMD* record, const Mapped& row)
{
    // The whole text goes first, which replaces all old lines and keeps blank ones in place. With
    // 4 decimals that is all; otherwise each filled line is then overwritten with its converted
    // value, with a written point if there are more than 4 decimals.
    fdput(record, row.slot.at, 0, fdget(nullptr, row.prompt, 0));
    const int decimals = price_decimals(row.prompt);
    if (decimals == 4) return;
    for (u16 line = 1; line <= fdlin(nullptr, row.prompt); ++line) {
        if (is_blank(text_of(row.prompt, line))) continue;
        uchar digits[32];
        if (decimals > 4) {
            fdput(record, row.slot.at, line, with_point(cents_at(row.prompt, line), decimals).c_str());
            continue;
        }
        fdput(record, row.slot.at, line, s8dtb(price_at(row.prompt, line), digits, 31));
    }
}

// An empty prompt empties its slot; slots without a prompt keep what they hold.
void store_rows(const Kept& m, MMD* stored)
{
    for (u16 i = 0; i < m.block.row_count; ++i) {
        const Mapped& row = m.block.rows[i];
        const int at = row.slot.at;
        MMD* const record = row.slot.beside ? m.held_beside() : stored;
        // A slot beside needs the record held there. Without it the row is skipped, because a null
        // record means the screen to the field functions.
        if (!record || !on_screen(row.prompt)) continue;
        switch (row.slot.as) {
            case As::nothing:
                break;
            case As::text:
                fdput(record, at, 0, fdget(nullptr, row.prompt, 0));
                break;
            case As::prices:
                store_prices(record, row);
                break;
            case As::day:
                fixput<u16>(record, at, dttos(text_of(row.prompt)));
                break;
            case As::letters:
                fixput<u16>(record, at, u16(btflag(text_of(row.prompt))));
                break;
            case As::amount:
                fixput<i32>(record, at, i32(s8btd(text_of(row.prompt))));
                break;
            case As::count:
                fixput<u16>(record, at, u16(s8btd(text_of(row.prompt))));
                break;
            case As::name:
                // The relation is emptied even when the prompt has no link; this is how a name
                // that was removed on the screen disappears from the record.
                empty_relation(record, u16(at));
                if (const DMA link = rlget(nullptr, row.prompt, 0)) rlput(record, u16(at), 1, link);
                break;
            case As::names:
                store_links(record, u16(at), row.prompt);
                break;
            case As::item:
            case As::seed:
                store_items(record, row);
                break;
            case As::account:
                store_account(record, u16(at), row.prompt);
                break;
            case As::accounts:
                store_accounts(record, row);
        }
    }
}

// ---- Comparing with a key

static i32 compare_address(const Kept& m, const Filed& filed, int field, KeyTest& key)
{
    // An address written on the document itself goes before that of the party. The party's is
    // joined with \xFF into one text of name, street and city, so that both are tested in the same
    // way.
    if (*fdget(filed.document, field, 0)) return key.text(fdget(filed.document, field, 1), 1);
    const DMA party = m.party_of(filed);
    const Record name(party ? rcred(m.dbcur, party) : nullptr);
    const AddressBlock address = address_of(name);
    const std::string lines = address.name + "\xFF" + address.street + "\xFF" + address.city;
    return key.text(reinterpret_cast<const uchar*>(lines.c_str()), 1);
}

// Returns 0 for a match and something else for none, so 1 is the answer wherever there is nothing
// to compare, as when the entry beside is missing. The row's find chooses the test and may differ
// from the way the value is stored.
i32 compare(Kept& m, const Filed& filed, const Mapped& row)
{
    KeyTest key(m.block.sr, m.dbcur);
    const Slot& slot = row.slot;
    MMD* const record = slot.beside ? filed.entry : filed.document;
    if (!record) return 1;
    const auto each = [&](auto test) { return KeyTest::any_of(fdlin(record, slot.at), test); };
    switch (slot.find) {
        case Find::nothing:
            return 1;
        case Find::text:
            return key.text(fdget(record, slot.at, 1), 1);
        case Find::number:
            return each([&](u16 line) { return key.number(s8btd(fdget(record, slot.at, line))); });
        case Find::prices:
            return each([&](u16 line) {
                const i64 price = s8btd(fdget(record, slot.at, line));
                return key.number(shows_cents(row.prompt) ? share(price, 1, 100) : price);
            });
        case Find::decimals:
            return each([&](u16 line) { return key.decimals(fdget(record, slot.at, line)); });
        case Find::date:
            return key.date(m.date_of(filed));
        case Find::day:
            return each([&](u16 line) { return key.date(dttos(fdget(record, slot.at, line))); });
        case Find::fixed_day:
            return key.date(fixget<u16>(record, slot.at));
        case Find::name: {
            const std::vector<DMA> parties = m.parties_of(filed);
            // any_of counts from 1 like the lines of a relation, but the vector starts at 0.
            return KeyTest::any_of(u16(parties.size()), [&](u16 n) { return key.name(parties[n - 1u]); });
        }
        case Find::link:
            return key.name(rlget(record, u16(slot.at), 1));
        case Find::names:
            return KeyTest::any_of(rllin(record, u16(slot.at)),
                                   [&](u16 line) { return key.name(rlget(record, u16(slot.at), line)); });
        case Find::codes:
            return key.text(fdget(record, slot.at, 1), 0, MCH_CODES);
        case Find::address:
            return compare_address(m, filed, slot.at, key);
        case Find::flags:
            // Kinds that keep their status as codes in a field are matched by that text; for the
            // others the flags are worked out from the record.
            if (const int codes = m.kind.status.codes) return key.text(fdget(record, codes, 1), 0, MCH_CODES);
            return key.flags(m.kind.status.of(record));
        case Find::amounts:
        case Find::account:
            return m.search_beside(filed, row);
        case Find::documents:
            return KeyTest::any_of(rllin(record, u16(slot.at)), [&](u16 line) {
                // A search by address compares the link itself and needs no read. Otherwise the
                // other document is read, and its file decides which field holds the number. One
                // that can't be read passes null to the test.
                if (key.by_address()) return key.address(rlget(record, u16(slot.at), line));
                const Record other = linked(m.dbcur, record, u16(slot.at), line);
                const bool is_bill = other && other->MMD_RCD->RCD_fl == gbl->pifile[m.dbcur];
                return key.text(other ? fdget(other, is_bill ? rec::pi::number : rec::si::number, 1) : nullptr, 1);
            });
        case Find::kept_account: {
            GL account{};
            GetSubrelGL(0, record, u16(slot.at), 1, &account, nullptr);
            return key.account(account);
        }
        case Find::kept_accounts:
            // Uses the same reading as the display, so a centre behind an empty one isn't found
            // either.
            return KeyTest::any_of(accounts_on(record, slot),
                                   [&](u16 line) { return key.account(account_on(record, slot, line)); });
        case Find::item:
        case Find::seed:
            return mch_inv(m.dbcur, &m.block.sr, record, u16(slot.at), slot.parts[0]);
        case Find::user: {
            u16 kind = 0;
            uchar text[2000] = {};
            const u16 first = slot.parts[0];
            // is_var_prompt answers true for a match, which has to be turned round into 0 here.
            return is_var_prompt(&m.block.sr, 3, row.prompt, &kind, text, first, 0, record) ? 0 : 1;
        }
        case Find::letters:
            return key.flags(fixget<u16>(record, slot.at));
        case Find::amount:
            return key.number(fixget<i32>(record, slot.at));
        case Find::count:
            return key.number(fixget<u16>(record, slot.at));
        case Find::own:
        case Find::own_letters:
        case Find::own_items:
        case Find::own_accounts:
        case Find::own_decimals:
            return m.search_own(filed, row.prompt);
    }
    return 1;
}

}  // namespace document
