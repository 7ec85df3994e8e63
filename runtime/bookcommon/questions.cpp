// The questions before a document is voided or deleted, the supervisor's password, and the audit log.
#include "bookcommon.h"
#include "rec/company.h"
#include "rec/ee.h"
#include "rec/emp.h"
#include "rec/name.h"
#include "rec/item_si.h"
#include "rec/tt.h"

// Asks before a document is voided or deleted, checks the supervisor's password against the
// company record, and logs what changed between two images of a record. The three questions share
// choose, which turns an empty reply into Q. sv_password lets the user pass or refuses, and has
// keep_hash replace a password still kept as plain text. FileExceptionalEvent turns both images
// into maps from slot name to text, with secret slots left out, and writes the slots that differ
// into one event record.
static uchar* choose(const char* text, const char* letters, uchar* answer)
{
    uchar reply[2] = {};
    query(MSGF_QUESTION | MSGF_TYPED, text, 0, 0, reply, 1, letters);
    uchar* out = answer ? answer : krt_result_text();
    // With a caller's answer only this one byte is written, so a single uchar is room enough; the
    // terminator is added just for the shared result text.
    out[0] = reply[0] ? reply[0] : 'Q';
    if (!answer) out[1] = 0;
    return out;
}

uchar qvd(uchar* answer) { return *choose("Void, Delete or Quit (V D Q) ~ ", "VDQ", answer); }
uchar qud(uchar* answer) { return *choose("Unvoid, Delete or Quit (U D Q) ~ ", "UDQ", answer); }
uchar qd(uchar* answer) { return *choose("Delete or Quit (D Q) ~ ", "DQ", answer); }

// An old password may still stand in the record as it was typed: it is accepted once and replaced by its hash.
static void keep_hash(u16 dbcur, const uchar* typed)
{
    Record company(rconel(dbcur, rec::one::company));
    uchar hash[128];
    // If the record cannot be read or the hash fails, nothing is written: the plain password stays
    // in place, and sv_password lets the user pass all the same.
    if (!company || !pf_password_hash(typed, hash, sizeof hash - 1)) return;
    fdput(company, rec::company::values, rec::company::l_supervisor, hash);
    rcwrtd(dbcur, company.release());
}

u16 sv_password(ctext title)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    uchar kept[200];
    {
        const Record company(rcone(dbcur, rec::one::company));
        if (!company) return 0;
        // The text is copied because the record is let go at the end of this block, before the
        // user is asked.
        cpn(fdget(company, rec::company::values, rec::company::l_supervisor), kept, sizeof kept - 1);
    }
    if (!kept[0]) return 1;
    uchar text[200];
    cpn(*title ? title : ctext("Supervisor password"), text, 150);
    cpcat(sizeof text - 1, text, " ~                    ", nullptr);
    for (int tries = 1; tries <= 2; ++tries) {  // a slip of the finger costs nobody the document
        uchar typed[41] = {};
        query(MSGF_QUESTION | MSGF_TYPED | MSGF_HIDDEN, text, 0, 0, typed, sizeof typed - 1, "");
        if (!typed[0]) return 0;
        if (pf_password_ok(typed, kept)) return 1;
        // A kept text that begins with '$' is taken for a hash and not compared as plain text;
        // otherwise typing the hash itself would pass.
        if (kept[0] != '$' && cmpbn(typed, kept) == 0) {
            keep_hash(dbcur, typed);
            return 1;
        }
        msg_window(" \xFE    Incorrect Password    \xFE ", 0, 0, 1);
    }
    return 0;
}

namespace
{

// One slot of a record image: a field's text, or a relation's addresses.
struct Slot {
    u8 kind;  // 1 field, 2 relation
    u16 number;
    // Points into the record's buffer, so a slot may be used only while that record is held.
    const uchar* bytes;
    u32 length;
};

// Slots follow the header and the fixed part: one byte of kind, two of number, four of length,
// then the bytes. A field of 5 bytes therefore takes 12. A kind of 0, or fewer than 7 bytes left,
// ends the walk.
std::vector<Slot> slots_of(const MMD* record)
{
    std::vector<Slot> slots;
    if (!record) return slots;
    const uchar* image = record->MMD_buf;
    u32 place = u32(sizeof(RCD)) + record->MMD_RCD->RCD_fixsiz;
    while (place + 7 <= record->MMD_RCD->RCD_siz && image[place]) {
        Slot slot{image[place], 0, image + place + 7, 0};
        std::memcpy(&slot.number, image + place + 1, 2);
        std::memcpy(&slot.length, image + place + 3, 4);
        slots.push_back(slot);
        place += 7 + slot.length;
    }
    return slots;
}

// Passwords, cards, bank accounts, social-security numbers and what people earn never reach the log.
bool is_secret(u16 file, const Slot& slot)
{
    if (slot.kind != 1) return false;
    const u16 n = slot.number;
    if (file == rec::name::file) return n == rec::name::web_word || n == rec::name::email;
    if (file == rec::emp::file)
        return n == rec::emp::ssn || (n >= rec::emp::deposit && n < rec::emp::deposit + 6) ||
               n == rec::emp::wage_rate || n == rec::emp::bill_rate || n == rec::emp::burden ||
               n == rec::emp::extra_amount;
    if (file == rec::tt::file) return n == rec::tt::rate || n == rec::tt::cost || n == rec::tt::bill_amount;
    if (file == rec::item_si::file) return n >= rec::item_si::card_reference && n <= rec::item_si::card_postal_code;
    return false;
}

// The same in fixed values: of an employee only dates, counts and marks are told.
bool is_secret(u16 file, u32 end)
{
    using namespace rec::emp;
    // The constants are negative, hence -end in the comparison. This is a list of what may be
    // told: a new fixed value of an employee stays out of the log until it is added here.
    static constexpr int told[] = {ended,  birth,   hired, pd,           ed,         x_9e, rd,
                                   status, status2, ch,    salary_hours, dependants, ef};
    return file == rec::emp::file && std::find(std::begin(told), std::end(told), -int(end)) == std::end(told);
}

using Values = std::map<std::string, std::string>;  // slot name, its text

// Empty lines are counted but not stored, so a line keeps its number: "A", 255, 255, "B", 0 in
// field 3 gives F3.1 = A and F3.3 = B.
void add_field(Values& values, const Slot& slot)
{
    u32 start = 0;
    for (u32 line = 1, i = 0; i < slot.length; ++i) {
        if (slot.bytes[i] != 255 && slot.bytes[i] != 0) continue;
        if (i > start)
            values["F" + std::to_string(slot.number) + "." + std::to_string(line)] =
                std::string(reinterpret_cast<const char*>(slot.bytes) + start, i - start);
        start = i + 1;
        ++line;
    }
}

void add_links(Values& values, const Slot& slot)
{
    for (u32 line = 0; line * 8 + 8 <= slot.length; ++line) {
        DMA link;
        std::memcpy(&link, slot.bytes + line * 8, 8);
        if (link) values["R" + std::to_string(slot.number) + "." + std::to_string(line + 1)] = std::to_string(link);
    }
}

Values values_of(const MMD* record)
{
    Values values;
    if (!record) return values;
    for (const Slot& slot : slots_of(record)) {
        if (is_secret(record->MMD_RCD->RCD_fl, slot)) continue;
        if (slot.kind == 1)
            add_field(values, slot);
        else
            add_links(values, slot);
    }
    // The fixed part is read as 16-bit words named by the offset where they end: bytes 2 and 3
    // become "B4:2". Zero words are left out, so a value that falls to zero shows up as an empty
    // new text.
    for (u32 end = 2; end <= record->MMD_RCD->RCD_fixsiz; end += 2) {
        if (is_secret(record->MMD_RCD->RCD_fl, end)) continue;
        u16 word;
        std::memcpy(&word, record->MMD_buf + sizeof(RCD) + end - 2, 2);
        if (word) values["B" + std::to_string(end) + ":2"] = std::to_string(word);
    }
    return values;
}

// Lines of the log are single lines of a field: separators inside a value would break them apart.
void add_line(std::string& lines, const std::string& slot, const Values& values)
{
    const auto found = values.find(slot);
    if (!lines.empty()) lines += '\xFF';
    lines += slot + ": " + (found == values.end() ? "" : found->second);
}

}  // namespace

void FileExceptionalEvent(MMD* old, MMD* now, ctext tag, u16 operation)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    if (!gbl->eefile[dbcur]) return;
    const Values before = values_of(old), after = values_of(now);
    Values changed = before;
    // insert leaves existing keys alone, so changed serves only as the sorted union of slot names;
    // the texts are looked up in before and after.
    changed.insert(after.begin(), after.end());
    std::string old_lines, new_lines;
    for (const auto& [slot, text] : changed) {
        const auto a = before.find(slot), b = after.find(slot);
        // A slot found on one side only counts as changed. Both lists get a line for it, so line n
        // of the old values and line n of the new ones speak of the same slot.
        if (a != before.end() && b != after.end() && a->second == b->second) continue;
        add_line(old_lines, slot, before);
        add_line(new_lines, slot, after);
    }
    Record event(rcalc(dbcur, gbl->eefile[dbcur]));
    if (!event) return;
    fdput(event, rec::ee::user, 1, gbl->G_userID);
    fdput(event, rec::ee::old_values, 0, old_lines.c_str());
    fdput(event, rec::ee::new_values, 0, new_lines.c_str());
    fdputf(event, rec::ee::kind, 1, tag);
    const MMD* about = now ? now : old;
    if (about) rlput(event, rec::ee::record, 1, about->MMD_RCD->RCD_mlDMA);
    fixput(event, rec::ee::time, kav_time());
    fixput(event, rec::ee::date, kav_date());
    fixput(event, rec::ee::operation, operation);
    rcwrtd(dbcur, event.release());
}
