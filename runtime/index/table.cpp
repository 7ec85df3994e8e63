// The columns of every index.
#include "table.h"
#include "plain_text.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/aux.h"
#include "rec/budget.h"
#include "rec/ccontract.h"
#include "rec/cd.h"
#include "rec/cr.h"
#include "rec/crop.h"
#include "rec/dd.h"
#include "rec/ee.h"
#include "rec/doc.h"
#include "rec/emp.h"
#include "rec/ff.h"
#include "rec/gj.h"
#include "rec/gl.h"
#include "rec/hay_contract.h"
#include "rec/hay_pi.h"
#include "rec/inv.h"
#include "rec/job.h"
#include "rec/land.h"
#include "rec/lot.h"
#include "rec/message.h"
#include "rec/morph.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/item_pi.h"
#include "rec/pj.h"
#include "rec/item_po.h"
#include "rec/process.h"
#include "rec/registry.h"
#include "rec/repvar.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/seed_si.h"
#include "rec/seed_so.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/stack.h"
#include "rec/tj.h"
#include "rec/tt.h"
#include "rec/variety.h"
#include "rec/weed.h"

namespace books
{
namespace
{

// ---- Columns

using Text = const uchar* (*)(const Source&, i32);
using Value = u64 (*)(const Source&, i32);

// Reads the field from its beginning, whatever line an entry is for. The lambda captures nothing,
// so that it can be held as a plain function pointer; the field number therefore travels in slot
// and comes back as an argument. The other makers of columns with a slot work the same way.
constexpr Column text(u8 width, i32 field)
{
    return {.type = COLUMN_TEXT,
            .width = width,
            .text = [](const Source& from, i32 slot) { return image::text(from.image, u16(slot)); },
            .slot = field};
}
// Reads the line of the field that the entry is for. It belongs in rows that make entries by line:
// where lines is record, keys_of leaves line at 0.
constexpr Column line_text(u8 width, i32 field)
{
    return {.type = COLUMN_TEXT,
            .width = width,
            .text = [](const Source& from, i32 slot) { return image::text(from.image, u16(slot), from.line); },
            .slot = field};
}
// No slot is given, so make gets no field from here and has to name its own.
constexpr Column made_text(u8 width, Text make) { return {.type = COLUMN_TEXT, .width = width, .text = make}; }

constexpr Column link(i32 relation)
{
    return {.type = COLUMN_ADDRESS,
            .width = 8,
            .value = [](const Source& from, i32 slot) { return image::link(from.image, u16(slot)); },
            .slot = relation};
}
// The link on the entry's own line. Two such columns in one key, as variety and lot of an order,
// are read from the same line and so stay a pair.
constexpr Column line_link(i32 relation)
{
    return {.type = COLUMN_ADDRESS,
            .width = 8,
            .value = [](const Source& from, i32 slot) { return image::link(from.image, u16(slot), from.line); },
            .slot = relation};
}
// Places of fixed values are held as negative numbers and turned round before reading: a slot of
// -40 reads at byte 40. The width is a template parameter because the lambda can capture nothing
// and slot is already taken.
template <int width>
constexpr Column fixed(u8 type, i32 place)
{
    return {.type = type,
            .width = width,
            .value = [](const Source& from, i32 slot) { return image::fixed(from.image, u32(-slot), width); },
            .slot = place};
}
constexpr Column word(i32 place) { return fixed<2>(COLUMN_WORD, place); }
constexpr Column day(i32 place) { return fixed<2>(COLUMN_DATE, place); }
// What make returns has to fit the width, below 256 for a state_byte and below 65536 for a state,
// since the key has room for no more.
constexpr Column number(u8 type, u8 width, Value make) { return {.type = type, .width = width, .value = make}; }
constexpr Column state(Value make) { return number(COLUMN_WORD, 2, make); }
constexpr Column state_byte(Value make) { return number(COLUMN_BYTE, 1, make); }
// The same value as line_number under another type. Lines count from 1, so an entry made for a
// line has at least 1 here, and word_number<0> can mark the entries of records without such a
// line.
constexpr Column sub = number(COLUMN_LINE, 2, [](const Source& from, i32) { return u64(from.line); });
constexpr Column line_number = number(COLUMN_WORD, 2, [](const Source& from, i32) { return u64(from.line); });

// ---- What makes an entry

// One for the record, also when its text is empty.
u32 record(const Source&, i32) { return 1; }

// Counts lines, empty ones too: a byte of 255 parts them. "A", 255, "B" gives 2, and so does 255,
// "B", whose first line is empty; an empty field gives 0. Leaving out the empty lines is up to
// has_line.
u32 texts(const Source& from, i32 field)
{
    const uchar* text = image::text(from.image, u16(field));
    u32 count = *text != 0;
    for (; *text; ++text) count += *text == 255;
    return count;
}

u32 links(const Source& from, i32 relation) { return image::links(from.image, u16(relation)); }

bool has_text(const Source& from, i32 field)
{
    const uchar first = *image::text(from.image, u16(field));
    return first && first != 255;
}
bool has_line(const Source& from, i32 field)
{
    const uchar first = *image::text(from.image, u16(field), from.line);
    return first && first != 255;
}
bool has_link(const Source& from, i32 relation) { return image::link(from.image, u16(relation)) != 0; }
bool has_line_link(const Source& from, i32 relation) { return image::link(from.image, u16(relation), from.line) != 0; }

// The three parts are how many lines to try, which of them count, and the field that both ask
// about. keys_of also compares the first part with record itself, to learn that an entry belongs
// to the whole record.
constexpr Entries each_record = {record, nullptr, 0};
// One entry for each line with text in it. has_line is needed because texts counts empty lines as
// well.
constexpr Entries each_line(i32 field) { return {texts, has_line, field}; }
constexpr Entries each_link(i32 relation) { return {links, has_line_link, relation}; }
constexpr Entries with_text(i32 field) { return {record, has_text, field}; }
constexpr Entries with_link(i32 relation) { return {record, has_link, relation}; }
constexpr Entries without_text(i32 field)
{
    return {record, [](const Source& from, i32 slot) { return !texts(from, slot); }, field};
}

// The bill for seed that a receiver has brought: few of a lot's bills are that, and each of them counts.
bool bills_received(const Source& from, i32 relation)
{
    // Stops at the end of this line's flags, at 255 or zero, so that a G on the next line does not
    // count for this one.
    const uchar* letter = image::text(from.image, rec::seed_pi::line_flags, from.line);
    while (*letter && *letter != 255 && *letter != 'G') ++letter;
    return *letter == 'G' && has_line_link(from, relation);
}

// Bags and chemicals stand in no lot.
bool lacks_lot(const Source& from, i32 relation)
{
    // Index 7 takes the lines with a lot, and this rule gives index 8 the lines with a variety and
    // no lot, so no line stands in both.
    return has_line_link(from, relation) && !has_line_link(from, rec::process::out_lot);
}

// With no lines keys_of makes no entry, and so the null text function in the row that uses this is
// not called. The row is still needed: it gives ixopen the form of the key.
constexpr Entries in_ledger = {[](const Source&, i32) { return u32(0); }, nullptr, 0};  // records alone make none

// ---- Rules of single indexes

// People know a firm by any word of its name. Where a line begins, the whole name has its own index.
u32 words(const Source& from, i32 field)
{
    u32 count = 0;
    for (const uchar* at = image::text(from.image, u16(field)); *(at = next_word(at));) ++count;
    return count;
}
const uchar* word_of_name(const Source& from, i32)
{
    // Here line is the number of a word and not a line of the field. The pointer leads into the
    // record itself, so the key goes on with what stands behind the word, as far as its 20 bytes
    // reach.
    const uchar* at = image::text(from.image, rec::name::full_name);
    for (u32 i = 0; i < from.line; ++i) at = next_word(at);
    return at;
}

// A line of a partner's file bears its own mark, and after "/" that of its load, whatever its quantity was.
const uchar* mark_of_load(const Source& from, i32)
{
    // "12/AB" gives "AB". Without a "/" the pointer rests on the 255 or zero that ends the line,
    // which has_load takes for no load.
    const uchar* at = image::text(from.image, rec::seed_gj::file_mark, from.line);
    while (*at && *at != 255 && *at != '/') ++at;
    return *at == '/' ? at + 1 : at;
}
bool has_load(const Source& from, i32)
{
    const uchar first = *mark_of_load(from, 0);
    return first && first != 255;
}

// Reads a fixed 16-bit value, be it a set of flags, a kind or a number. The place is negative, as
// in fixed.
u16 flags(const Source& from, i32 place) { return u16(image::fixed(from.image, u32(-place), 2)); }

// Kinds other than program and picture give 0, so their entries differ by name and kind alone.
u64 dd_number(const Source& from, i32)
{
    const u16 kind = flags(from, rec::dd::kind);
    return kind == rec::dd::k_program || kind == rec::dd::k_picture ? flags(from, rec::dd::number) : 0;
}
// A screen numbered 0 makes no entry here, but it has one in index 1, which takes each record.
bool is_numbered_screen(const Source& from, i32)
{
    return flags(from, rec::dd::kind) == rec::dd::k_screen && flags(from, rec::dd::number);
}

// A city is looked up by the first five characters of a longer code.
const uchar* short_postal_code(const Source& from, i32)
{
    // One buffer a thread, good until the next call; add copies it into the key at once. key_form
    // is given five of the six bytes, so the last stays the zero that ends the text.
    static thread_local uchar code[6];
    key_form(image::text(from.image, rec::name::postal_code), ~0u, code, 5);
    return code;
}
bool has_long_postal_code(const Source& from, i32)
{
    uchar code[6];
    // Forms one character more than the short key holds and looks whether it was filled. A code of
    // five characters is its own short form and needs no second entry. key_form has to clear the
    // bytes it does not use, because code starts without a value.
    key_form(image::text(from.image, rec::name::postal_code), ~0u, code, 6);
    return code[5];
}

// Such an account also stands in index 2 under its number without the dot, beside its description:
// ".10" is found as "10".
bool is_profit_centre(const Source& from, i32) { return *image::text(from.image, rec::gl::number) == '.'; }

bool counts_on_centre(const Source& from, i32 relation)
{
    // A void entry gives no keys, so it leaves the index with the write that voids it. The
    // relation is one of four, pc to pc + 3, each with a row of its own under number 4.
    return !(flags(from, rec::tj::flags) & rec::tj::f_void) && has_line_link(from, relation);
}

u64 so_left_out(const Source& from, i32)
{
    // The comparison with 0 makes one value of the three flags. Were the bits kept, void, closed
    // and quoted orders would sort as separate groups, and the dates behind this column would not
    // run through.
    return (flags(from, rec::item_so::status) &
            (rec::item_so::f_void | rec::item_so::f_closed | rec::item_so::f_quote)) != 0;
}
u64 so_done(const Source& from, i32)
{
    // A quote does not count as done, in contrast to so_left_out.
    return (flags(from, rec::item_so::status) & (rec::item_so::f_void | rec::item_so::f_closed)) != 0;
}
u64 so_quote(const Source& from, i32) { return (flags(from, rec::item_so::status) & rec::item_so::f_quote) != 0; }

u64 po_done(const Source& from, i32)
{
    return (flags(from, rec::item_po::status) & (rec::item_po::f_void | rec::item_po::f_closed)) != 0;
}
u64 po_answered(const Source& from, i32)
{
    constexpr u16 answers = rec::item_po::f_accepted | rec::item_po::f_refused | rec::item_po::f_reply_c |
                            rec::item_po::f_reply_d | rec::item_po::f_reply_s;
    // What is asked is whether an answer is still awaited: 0 comes out for an order that was sent
    // and has no answer bit, while an order not yet sent gives 1. With po_done before it and
    // sent_at behind, the open orders that wait for a reply stand first in the index, the lowest
    // sent_at in front.
    const bool sent = image::fixed(from.image, u32(-rec::item_po::sent_at), 4) != 0;
    return !(sent && !(flags(from, rec::item_po::status) & answers));
}

u64 si_done(const Source& from, i32) { return (flags(from, rec::item_si::status) & 0x3) != 0; }

// What waits for a customer's money is still on its shelf.
bool is_put_by(const Source& from, i32 relation)
{
    // A void sale no longer counts, although its layaway flag may still be set.
    const u16 status = flags(from, rec::item_si::status);
    return status & rec::item_si::f_layaway && !(status & rec::doc::f_void) && has_line_link(from, relation);
}

u64 part_kind(const Source& from, i32)
{
    const u16 word = flags(from, rec::aux::flags);
    constexpr u64 lot = 0x4;
    // A part with both flags goes as serial, and one with neither as a lot. The dormant bit is
    // added afterwards, so a dormant part has another key byte than a live one of the same kind.
    // The column is a state_byte, so these bits must lie in the low byte.
    const u64 kind = word & rec::aux::f_serial     ? rec::aux::f_serial
                     : word & rec::aux::f_location ? rec::aux::f_location
                                                   : lot;
    return kind | (word & rec::aux::f_dormant);
}

const uchar* hay_invoice_number(const Source& from, i32)
{
    // The brokerage edition shares the row but leaves here with the vendor's number. In the hay
    // edition a bill without one on its first line goes under its own number instead.
    if (from.edition != hay) return image::text(from.image, rec::item_pi::vendor_number);
    return image::text(from.image,
                       has_text(from, rec::hay_pi::vendor_number) ? rec::hay_pi::vendor_number : rec::hay_pi::number);
}

bool holds_code(const uchar* text, const char* codes) { return CheckFlagString(text, codes); }
// Looks at the codes of the contract alone; a "C" does not count here, though it does in
// line_done.
u64 contract_done(const Source& from, i32) { return holds_code(image::text(from.image, rec::seed_po::codes), "0,1"); }
u64 line_done(const Source& from, i32)
{
    // A "C" on the contract ends each of its lines, while one on a line ends that line alone. With
    // the code "C" on the contract, contract_done gives 0 and line_done gives 1.
    return holds_code(image::text(from.image, rec::seed_po::codes), "0,1,C") ||
           holds_code(image::text(from.image, rec::seed_po::line_codes, from.line), "C");
}

const uchar* customer_po(const Source& from, i32)
{
    // ",47" and "47" come to the same key. The column sets drops_comma as well, and form_of
    // carries that into the form of the index.
    const uchar* text = image::text(from.image, rec::seed_so::customer_po);
    return *text == ',' ? text + 1 : text;
}
bool has_customer_po(const Source& from, i32)
{
    // A lone comma makes no entry. with_text would have given one, since it looks at the comma
    // itself.
    const uchar first = *customer_po(from, 0);
    return first && first != 255;
}

// A crop is found by its own number and by what its links are called.
const uchar* linked_text(const Source& from, i32 relation, u16 field)
{
    // linked holds the other record until this function returns, so the word is copied into a
    // buffer of the thread. It has 21 bytes for 20 characters and a closing zero, and the next
    // call overwrites it.
    static thread_local uchar word[21];
    word[0] = 0;
    const DMA address = image::link(from.image, u16(relation));
    // No link, or a link for which no record comes back, leaves the word empty, and has_word then
    // makes no entry.
    const Snapshot linked = address ? from.linked(address) : nullptr;
    if (linked) key_form(image::text(reinterpret_cast<const uchar*>(linked->data()), field), ~0u, word, 20);
    return word;
}
const uchar* crop_grower(const Source& from, i32)
{
    return linked_text(from, rec::crop::grower, rec::name::search_names);
}
const uchar* crop_land(const Source& from, i32) { return linked_text(from, rec::crop::land, rec::land::number); }
const uchar* crop_variety(const Source& from, i32)
{
    return linked_text(from, rec::crop::variety, rec::variety::number);
}
// The word is made twice for an entry: here to see whether there is one, and in add to fill the
// key. The function is a template argument because a rule in Entries carries a number and no
// second function.
template <Text word>
bool has_word(const Source& from, i32)
{
    return *word(from, 0);
}
// A fixed number that tells which row made an entry. In index 2 of a crop 0 is its own number, 1
// its grower, 2 its land and 3 its variety. If number and land have the same text, the two keys
// still differ, and keys_of keeps both.
template <int n>
constexpr Column word_number = number(COLUMN_LINE, 2, [](const Source&, i32) { return u64(n); });

// Gives the flag's own bit and not 1. Contracts without it have 0 and sort first within their
// grower.
u64 pcontract_done(const Source& from, i32) { return flags(from, rec::pcontract::status) & rec::pcontract::f_complete; }

u64 process_template(const Source& from, i32)
{
    // f_void and f_no_template both outweigh the template flag. Such a process has 0 in this
    // column but keeps its entries in the index.
    const u16 word = flags(from, rec::process::status);
    return word & rec::process::f_template && !(word & (rec::process::f_void | rec::process::f_no_template));
}
u64 process_done(const Source& from, i32)
{
    return (flags(from, rec::process::status) & (rec::process::f_void | rec::process::f_closed)) != 0;
}

// ---- The table

constexpr u8 company = 1 << standard | 1 << floral | 1 << seed | 1 << hay | 1 << brokerage;
// One bit an edition, by its number; a row applies where its bit is set, and the u8 has room for
// eight. An index whose columns differ by edition has rows under masks that do not overlap, as
// index 4 of item_pi does for plain, in_hay and in_seed.
constexpr u8 every = company | 1 << lookup, plain = 1 << standard | 1 << floral, in_seed = 1 << seed,
             in_hay = 1 << hay | 1 << brokerage, but_seed = plain | in_hay;

// Columns left out stay empty, and form_of stops at the first of them; five is the limit. Rows
// that share file, number and edition must agree in the types and widths of their columns, because
// a handle takes its form from one of the rows while each row fills its keys by its own. The
// second and later rows of such a group give no member, and fill_indexes passes over them.
constexpr Index index(u16 file, u16 number, db_index GBL::*member, u8 of_editions, const Entries& entries,
                      const std::array<Column, 5>& columns)
{
    return {file, number, member, of_editions, entries, columns};
}

// Several rows with one number give its entries together.
constexpr Index table[] = {
    index(rec::dd::file, 1, &GBL::db_ix1, company, each_record,
          {text(30, rec::dd::name), word(rec::dd::kind), state(dd_number),
           state([](const Source&, i32) { return u64(0); })}),
    index(rec::dd::file, 2, &GBL::db_ix2, company, {record, is_numbered_screen, 0},
          {number(COLUMN_LONG, 4, [](const Source&, i32) { return u64(1); }), word(rec::dd::number),
           number(COLUMN_ADDRESS, 8, [](const Source&, i32) { return u64(0); })}),
    index(rec::repvar::file, 1, nullptr, every, each_record,
          {text(20, rec::repvar::file_name), text(30, rec::repvar::variable), word(rec::repvar::flags)}),
    index(rec::repvar::file, 2, nullptr, every, each_record,
          {word(rec::repvar::type), text(20, rec::repvar::file_name)}),

    index(rec::name::file, 1, &GBL::nameix1, company, each_record, {text(20, rec::name::id), word(rec::name::flags)}),
    index(rec::name::file, 2, &GBL::nameix2, company, each_line(rec::name::search_names),
          {line_text(10, rec::name::search_names), sub, word(rec::name::flags)}),
    index(rec::name::file, 2, nullptr, company, without_text(rec::name::search_names),
          {text(10, rec::name::search_names), word_number<0>, word(rec::name::flags)}),
    index(rec::name::file, 3, &GBL::nameix3, company, with_text(rec::name::postal_code),
          {text(10, rec::name::postal_code)}),
    index(rec::name::file, 3, nullptr, company, {record, has_long_postal_code, 0}, {made_text(10, short_postal_code)}),
    index(rec::name::file, 4, nullptr, company, each_line(rec::name::full_name), {line_text(20, rec::name::full_name)}),
    index(rec::name::file, 5, nullptr, company, {words, nullptr, rec::name::full_name}, {made_text(20, word_of_name)}),

    index(rec::ar::file, 1, &GBL::arix1, company, each_line(rec::ar::search_names),
          {line_text(10, rec::ar::search_names), sub}),
    index(rec::ar::file, 1, nullptr, company, without_text(rec::ar::search_names),
          {text(10, rec::ar::search_names), word_number<0>}),
    index(rec::ap::file, 1, &GBL::apix1, company, each_line(rec::ap::search_names),
          {line_text(10, rec::ap::search_names), sub}),
    index(rec::ap::file, 1, nullptr, company, without_text(rec::ap::search_names),
          {text(10, rec::ap::search_names), word_number<0>}),
    index(rec::emp::file, 1, &GBL::empix1, company, each_line(rec::emp::search_names),
          {line_text(20, rec::emp::search_names), sub}),
    index(rec::emp::file, 1, nullptr, company, without_text(rec::emp::search_names),
          {text(20, rec::emp::search_names), word_number<0>}),
    index(rec::emp::file, 4, &GBL::empix4, company, each_record, {text(10, rec::emp::ssn)}),
    index(rec::tt::file, 1, &GBL::ttix1, company, each_record, {link(rec::tt::employee)}),

    index(rec::gl::file, 1, &GBL::glix1, company, each_record, {text(20, rec::gl::number)}),
    index(rec::gl::file, 2, &GBL::glix2, company, each_record, {text(10, rec::gl::description)}),
    index(rec::gl::file, 2, nullptr, company, {record, is_profit_centre, 0},
          {made_text(10, [](const Source& from, i32) { return image::text(from.image, rec::gl::number) + 1; })}),
    index(rec::job::file, 1, &GBL::jobix1, company, each_record, {text(20, rec::job::number)}),
    index(rec::job::file, 2, &GBL::jobix2, company, each_record, {text(20, rec::job::title)}),
    index(rec::job::file, 3, &GBL::jobix3, company, with_link(rec::job::customer), {link(rec::job::customer)}),
    index(rec::morph::file, 1, &GBL::morphix1, company, each_record, {text(30, rec::morph::name)}),
    index(rec::ff::file, 1, &GBL::ffix1, company, each_record, {text(30, 1)}),
    index(rec::budget::file, 1, &GBL::budgetix1, company, each_record, {text(30, rec::budget::name)}),
    index(rec::ee::file, 1, &GBL::eeix1, company, each_record, {day(rec::ee::date), word(rec::ee::time)}),
    index(rec::ee::file, 2, &GBL::eeix2, company, each_record, {text(20, rec::ee::user)}),

    index(rec::tj::file, 1, &GBL::tjix1, company, each_record, {link(rec::tj::name), day(rec::tj::date)}),
    index(rec::tj::file, 2, &GBL::tjix2, company, each_record, {day(rec::tj::date)}),
    index(rec::tj::file, 3, &GBL::tjix3, company, each_record,
          {word(rec::tj::kind), link(rec::tj::name), day(rec::tj::date), word(rec::tj::flags)}),
    index(rec::tj::file, 4, nullptr, company, {links, counts_on_centre, rec::tj::pc}, {line_link(rec::tj::pc)}),
    index(rec::tj::file, 4, nullptr, company, {links, counts_on_centre, rec::tj::pc + 1}, {line_link(rec::tj::pc + 1)}),
    index(rec::tj::file, 4, nullptr, company, {links, counts_on_centre, rec::tj::pc + 2}, {line_link(rec::tj::pc + 2)}),
    index(rec::tj::file, 4, nullptr, company, {links, counts_on_centre, rec::tj::pc + 3}, {line_link(rec::tj::pc + 3)}),
    index(rec::tj::file, 5, &GBL::tjix5, company, each_link(rec::tj::owner),
          {line_link(rec::tj::owner), day(rec::tj::date)}),
    index(rec::tj::file, ledger_by_account % 16, nullptr, company, in_ledger,
          {made_text(20, nullptr), day(rec::tj::date), sub}),
    index(rec::gj::file, 1, &GBL::gjix1, company, each_record,
          {text(20, rec::gj::number),
           state([](const Source& from, i32) { return u64(flags(from, rec::gj::status) & 0x110); })}),
    index(rec::cd::file, 1, &GBL::cdix1, company, each_record, {text(20, rec::cd::number)}),
    index(rec::cd::file, 2, &GBL::cdix2, company, with_text(rec::cd::interval),
          {state([](const Source&, i32) { return u64(1); })}),
    index(rec::cr::file, 1, &GBL::crix1, company, each_record, {text(20, rec::cr::number)}),
    index(rec::pj::file, 1, &GBL::pjix1, company, each_record, {text(20, rec::pj::number)}),
    index(rec::item_si::file, 1, &GBL::siix1, company, each_record, {text(20, rec::item_si::number)}),
    index(rec::item_si::file, 2, &GBL::siix2, company, with_link(rec::item_si::order), {link(rec::item_si::order)}),
    index(rec::item_pi::file, 1, &GBL::piix1, company, each_record, {text(20, rec::item_pi::number)}),
    index(rec::item_pi::file, 4, &GBL::piix4, plain, each_record, {text(20, rec::item_pi::vendor_number)}),
    index(rec::item_pi::file, 4, &GBL::piix4, in_hay, each_record, {made_text(20, hay_invoice_number)}),
    index(rec::item_pi::file, 4, &GBL::piix4, in_seed, each_line(rec::seed_pi::vendor_numbers),
          {line_text(20, rec::seed_pi::vendor_numbers)}),
    index(rec::item_pi::file, 4, nullptr, in_seed, without_text(rec::seed_pi::vendor_numbers),
          {text(20, rec::seed_pi::vendor_numbers)}),

    // Standard and floral editions; the hay editions have those of the files they share
    index(rec::item_so::file, 1, &GBL::soix1, but_seed, each_record,
          {text(20, rec::item_so::number), word(rec::item_so::status)}),
    index(rec::item_so::file, 2, &GBL::soix2, but_seed, each_record,
          {link(rec::item_so::customer), word(rec::item_so::status)}),
    index(rec::item_so::file, 3, &GBL::soix3, but_seed, each_record, {state(so_left_out), day(rec::item_so::date)}),
    index(rec::item_so::file, 4, &GBL::soix4, but_seed, with_text(rec::item_so::customer_po),
          {state_byte(so_done), text(20, rec::item_so::customer_po)}),
    index(rec::item_so::file, 7, &GBL::soix7, but_seed, each_record,
          {state_byte(so_quote), text(20, rec::item_so::number), word(rec::item_so::status)}),
    index(rec::item_po::file, 1, &GBL::poix1, but_seed, each_record, {text(20, rec::item_po::number)}),
    index(rec::item_po::file, 3, &GBL::poix3, but_seed, each_record,
          {state(po_done), state(po_answered), fixed<4>(COLUMN_LONG, rec::item_po::sent_at)}),
    index(rec::item_po::file, 6, &GBL::poix6, but_seed, each_link(rec::item_po::vendor),
          {line_link(rec::item_po::vendor)}),
    index(rec::item_si::file, 4, &GBL::siix4, plain | in_seed | 1 << hay, with_text(rec::item_si::customer_po),
          {state_byte(si_done), text(20, rec::item_si::customer_po)}),
    index(rec::item_si::file, rec::item_si::put_by, nullptr, plain | 1 << hay, {links, is_put_by, rec::item_si::item},
          {line_link(rec::item_si::item)}),
    index(rec::item_pi::file, 5, &GBL::piix5, plain, with_link(rec::item_pi::order), {link(rec::item_pi::order)}),
    index(rec::inv::file, 1, &GBL::invix1, but_seed, each_record, {text(20, rec::inv::number)}),
    index(rec::inv::file, 2, &GBL::invix2, but_seed, with_text(rec::inv::category), {text(20, rec::inv::category)}),
    index(rec::inv::file, 3, &GBL::invix3, but_seed, each_line(rec::inv::codes), {line_text(20, rec::inv::codes)}),
    index(rec::inv::file, 4, &GBL::invix4, but_seed, each_record, {text(20, rec::inv::description)}),
    index(rec::inv::file, 5, &GBL::invix5, but_seed, each_line(rec::inv::pallet_tags),
          {line_text(20, rec::inv::pallet_tags), sub}),
    index(rec::aux::file, 1, &GBL::invauxix1, but_seed, each_record,
          {text(20, rec::aux::number), link(rec::aux::item), state_byte(part_kind)}),
    index(rec::aux::file, 2, &GBL::invauxix2, but_seed, each_record,
          {text(20, rec::aux::description), link(rec::aux::item), state_byte(part_kind)}),
    index(rec::aux::file, 3, &GBL::invauxix3, but_seed, each_record,
          {text(20, rec::aux::serial_text), link(rec::aux::item), state_byte(part_kind)}),
    index(rec::aux::file, 4, &GBL::invauxix4, but_seed, with_link(rec::aux::item),
          {link(rec::aux::item), state_byte(part_kind), text(21, rec::aux::number),
           Column{.type = COLUMN_LONG,
                  .width = 4,
                  .is_signed = true,
                  .value = fixed<4>(COLUMN_LONG, 0).value,
                  .slot = rec::aux::on_hand}}),
    index(rec::aux::file, 5, &GBL::invauxix5, but_seed, each_line(rec::aux::pallet_tags),
          {line_text(20, rec::aux::pallet_tags), sub}),

    // The florist's partners
    index(rec::message::file, 1, nullptr, 1 << floral, each_record, {text(32, rec::message::id)}),
    index(rec::message::file, 2, nullptr, 1 << floral, each_record,
          {word(rec::message::state), link(rec::message::partner), fixed<4>(COLUMN_LONG, rec::message::since)}),
    index(rec::message::file, 3, nullptr, 1 << floral, each_record, {fixed<4>(COLUMN_LONG, rec::message::since)}),

    // Seed edition
    index(rec::variety::file, 1, &GBL::invix1, in_seed, each_record, {text(20, rec::variety::number)}),
    index(rec::variety::file, 2, &GBL::invix2, in_seed, each_line(rec::variety::kind),
          {line_text(20, rec::variety::kind)}),
    index(rec::variety::file, 3, &GBL::invix3, in_seed, each_record, {text(20, rec::variety::number)}),
    index(rec::variety::file, 3, nullptr, in_seed, each_line(rec::variety::name), {line_text(20, rec::variety::name)}),
    index(rec::lot::file, 1, &GBL::lotix1, in_seed, each_record, {text(40, rec::lot::number), link(rec::lot::variety)}),
    index(rec::lot::file, 2, &GBL::lotix2, in_seed, each_record, {link(rec::lot::variety), text(40, rec::lot::number)}),
    index(rec::lot::file, 3, &GBL::lotix3, in_seed, with_link(rec::lot::master), {link(rec::lot::master)}),
    index(rec::seed_so::file, 1, &GBL::soix1, in_seed, each_record, {text(20, rec::seed_so::number)}),
    index(rec::seed_so::file, 2, &GBL::soix2, in_seed, each_record,
          {link(rec::seed_so::customer), word(rec::seed_so::status)}),
    index(rec::seed_so::file, 4, &GBL::soix4, in_seed, each_link(rec::seed_so::variety),
          {line_link(rec::seed_so::variety), line_link(rec::seed_so::lot), line_number}),
    index(rec::seed_so::file, 5, &GBL::soix5, in_seed, {record, has_customer_po, 0},
          {Column{.type = COLUMN_TEXT, .width = 20, .drops_comma = true, .text = customer_po}}),
    index(rec::seed_po::file, 1, &GBL::poix1, in_seed, each_record, {text(20, rec::seed_po::number)}),
    index(rec::seed_po::file, 2, &GBL::poix2, in_seed, each_record, {link(rec::seed_po::vendor), state(contract_done)}),
    index(rec::seed_po::file, 4, &GBL::poix4, in_seed, each_link(rec::seed_po::variety),
          {line_link(rec::seed_po::variety), line_link(rec::seed_po::lot), line_number}),
    index(rec::seed_po::file, 5, &GBL::poix5, in_seed, each_link(rec::seed_po::variety),
          {state_byte(line_done), line_link(rec::seed_po::variety), line_link(rec::seed_po::lot), line_number}),
    index(rec::seed_po::file, 6, &GBL::poix6, in_seed, each_link(rec::seed_po::vendor),
          {line_link(rec::seed_po::vendor)}),
    index(rec::item_si::file, 3, &GBL::siix3, in_seed, each_link(rec::seed_si::variety),
          {line_link(rec::seed_si::variety), line_link(rec::seed_si::lot), line_number}),
    index(rec::item_si::file, 5, &GBL::siix5, in_seed, each_link(rec::seed_si::variety),
          {line_link(rec::seed_si::lot), line_link(rec::seed_si::variety), line_number}),
    index(rec::seed_pi::file, 3, &GBL::piix3, in_seed, each_link(rec::seed_pi::variety),
          {line_link(rec::seed_pi::variety), line_number}),
    index(rec::seed_pi::file, 5, &GBL::piix5, in_seed, each_link(rec::seed_pi::variety),
          {line_link(rec::seed_pi::lot), line_link(rec::seed_pi::variety), line_number}),
    index(rec::seed_pi::file, 6, &GBL::piix6, in_seed, {links, bills_received, rec::seed_pi::variety},
          {line_link(rec::seed_pi::variety), line_link(rec::seed_pi::lot)}),
    index(rec::seed_gj::file, 2, &GBL::gjix2, in_seed, each_link(rec::seed_gj::variety),
          {line_link(rec::seed_gj::variety), line_number}),
    index(rec::seed_gj::file, 3, &GBL::gjix3, in_seed, each_link(rec::seed_gj::variety),
          {line_link(rec::seed_gj::variety), line_link(rec::seed_gj::lot), line_number}),
    index(rec::seed_gj::file, 4, &GBL::gjix4, in_seed, each_line(rec::seed_gj::file_mark),
          {line_text(16, rec::seed_gj::file_mark)}),
    index(rec::seed_gj::file, 4, nullptr, in_seed, {texts, has_load, rec::seed_gj::file_mark},
          {made_text(16, mark_of_load)}),
    index(rec::crop::file, 1, &GBL::cropix1, in_seed, each_record, {text(20, rec::crop::number)}),
    index(rec::crop::file, 2, &GBL::cropix2, in_seed, each_record,
          {text(20, rec::crop::number), link(rec::crop::grower), word_number<0>}),
    index(rec::crop::file, 2, nullptr, in_seed, {record, has_word<crop_grower>, 0},
          {made_text(20, crop_grower), link(rec::crop::grower), word_number<1>}),
    index(rec::crop::file, 2, nullptr, in_seed, {record, has_word<crop_land>, 0},
          {made_text(20, crop_land), link(rec::crop::grower), word_number<2>}),
    index(rec::crop::file, 2, nullptr, in_seed, {record, has_word<crop_variety>, 0},
          {made_text(20, crop_variety), link(rec::crop::grower), word_number<3>}),
    index(rec::land::file, 1, &GBL::landix1, in_seed, each_record, {text(20, rec::land::number)}),
    index(rec::weed::file, 1, &GBL::weedix1, in_seed, each_record, {text(20, rec::weed::name)}),
    index(rec::pcontract::file, 1, &GBL::pcontix1, in_seed, each_record, {text(20, rec::pcontract::number)}),
    index(rec::pcontract::file, 3, &GBL::pcontix3, in_seed, each_record,
          {link(rec::pcontract::growers), state(pcontract_done)}),
    index(rec::ccontract::file, 1, &GBL::scontix1, in_seed, each_record, {text(20, rec::ccontract::number)}),
    index(rec::process::file, 1, &GBL::procix1, in_seed, each_record, {text(20, rec::process::number)}),
    index(rec::process::file, 3, &GBL::procix3, in_seed, each_line(rec::process::templates),
          {line_text(20, rec::process::templates), sub, state(process_template)}),
    index(rec::process::file, 4, &GBL::procix4, in_seed, each_link(rec::process::contract),
          {line_link(rec::process::contract)}),
    index(rec::process::file, 5, &GBL::procix5, in_seed, each_record,
          {state(process_done), text(20, rec::process::number)}),
    index(rec::process::file, 7, &GBL::procix7, in_seed, each_link(rec::process::out_lot),
          {line_link(rec::process::out_variety), line_link(rec::process::out_lot)}),
    index(rec::process::file, 8, &GBL::procix8, in_seed, {links, lacks_lot, rec::process::out_variety},
          {line_link(rec::process::out_variety)}),
    index(rec::registry::file, 1, &GBL::registryix1, in_seed, each_record,
          {link(rec::registry::product), text(20, rec::registry::key)}),

    // Hay editions
    index(rec::stack::file, 1, nullptr, in_hay, each_record, {text(20, rec::stack::number)}),
    index(rec::hay_contract::file, 1, nullptr, 1 << brokerage, each_record, {text(20, rec::hay_contract::number)}),
};

// Files count from 1 to last_file, so place 0 is left over and the file number can be the
// subscript.
constexpr u32 files = last_file + 1;
// Pointers into table, in its order, for each edition and file. sort_table fills the lists and
// after that they are read without change, so readers need no lock.
std::vector<const Index*> by_file[editions][files];
// Runs parallel to table: the form of a row is found by the row's distance from the start of
// table. So an Index passed to add or describe must be a row of table itself; a copy would give a
// meaningless subscript.
IXD forms[std::size(table)];

// Lays the columns one behind the other and adds up their widths. Index 1 of aux has widths 20, 8
// and 1: the places are 0, 20 and 28, and the sum of 29 becomes a key of 30 bytes.
IXD form_of(const Index& index)
{
    IXD form{.file = index.file, .number = index.number};
    u16 place = 0;
    for (const Column& column : index.columns) {
        if (!column.type) break;
        const u32 i = form.columns++;
        form.type[i] = column.type;
        form.length[i] = column.width;
        form.place[i] = place;
        // The marks go by the column's place in the row. In this table on_hand in index 4 of aux
        // is the one signed column, and customer_po in index 5 of seed_so the one that drops its
        // comma.
        form.forms |= (column.is_signed ? signed_column(i) : 0) | (column.drops_comma ? no_comma(i) : 0);
        place = u16(place + column.width);
    }
    // Rounds an odd size up to an even one: 21 becomes 22, and 22 stays. The byte added belongs to
    // no column.
    form.key_size = u16(place + place % 2);
    return form;
}

// Runs as the library is loaded, before a program can ask it for an index. table is a constant, so
// it needs no initialiser to have run before this.
__attribute__((constructor)) void sort_table()
{
    for (const Index& index : table) {
        forms[&index - table] = form_of(index);
        // A row goes into the list of each edition whose bit it has. The shift binds tighter than
        // &, so the test below is of the single bit 1 << edition. Rows with one number keep the
        // order of the table, on which index_of relies.
        for (u32 edition = 0; edition < editions; ++edition)
            if (index.of_editions & 1 << edition) by_file[edition][index.file].push_back(&index);
    }
}

// Makes one entry for the line that from.line names. keys_of has already asked counts, so the text
// and value functions are called here without another look.
void add(const Index& index, const Source& from, std::vector<Entry>& keys)
{
    const IXD& form = forms[&index - table];
    Entry& entry = keys.emplace_back();
    // File and number in one value: file 5, number 3 gives 83. Numbers must stay below 16, or they
    // would run into those of the next file.
    entry.ix = u32(index.file) * 16 + index.number;
    entry.address = from.address;
    // A key size above 255 would not fit into this byte, which bounds what the widths of a row may
    // add up to.
    entry.length = u8(form.key_size);
    for (u32 i = 0; i < form.columns; ++i) {
        const Column& column = index.columns[i];
        uchar* at = entry.key + form.place[i];
        if (column.type == COLUMN_TEXT) {
            // key_form gets the column's width as its room, so a longer text is cut and does not
            // run into the next column.
            key_form(column.text(from, column.slot), ~0u, at, column.width);
        } else {
            const u64 value = column.value(from, column.slot);
            // Numbers are turned into bytes that sort as the numbers do. is_signed has to be right
            // for this: with it -1 sorts before 0, without it behind.
            turn_number(reinterpret_cast<const uchar*>(&value), at, column.width, column.is_signed);
        }
    }
}

}  // namespace

const std::vector<const Index*>& indexes_of(u16 edition, u16 file)
{
    // An edition or file outside the table gives this empty list, so callers can loop over the
    // result without asking first. It is static because a reference to it is returned.
    static const std::vector<const Index*> none;
    return edition < editions && file < files ? by_file[edition][file] : none;
}

const Index* index_of(u16 edition, u16 file, u16 number)
{
    // Where several rows have the number, the first in the table speaks for them. That does for a
    // handle, which needs the form of the key, but not for making entries, where keys_of goes
    // through the whole list.
    for (const Index* index : indexes_of(edition, file))
        if (index->number == number) return index;
    return nullptr;
}

// The form was worked out at load and is copied here over whatever the caller's form held before.
void describe(const Index& index, IXD& form) { form = forms[&index - table]; }

// Appends the entries of one record's image and then sorts the whole vector, with what the caller
// had in it; no index is written here. Most keys follow from the image alone, but the words of a
// crop are read through linked. Once its grower has been renamed, the old image of a crop no
// longer gives the old entries, so these cannot be found by working them out again.
void keys_of(u16 edition, u16 file, DMA address, const uchar* image, const Linked& linked, std::vector<Entry>& keys)
{
    for (const Index* index : indexes_of(edition, file)) {
        Source from{image, address, edition, 0, linked};
        const Entries& entries = index->entries;
        // The number of lines to try, counted before line is set; counts may still turn some of
        // them down.
        const u32 lines = entries.lines(from, entries.slot);
        const bool by_line = entries.lines != record;
        for (u32 line = 1; line <= lines; ++line) {
            from.line = by_line ? line : 0;
            // Without a rule in counts each line makes its entry.
            if (!entries.counts || entries.counts(from, entries.slot)) add(*index, from, keys);
        }
    }
    // Sorting brings equal entries together, which unique needs. They do occur: a journal entry
    // with the same centre in both pc and pc + 1 gives one key for index 4 twice, and a single
    // entry remains.
    std::sort(keys.begin(), keys.end());
    keys.erase(std::unique(keys.begin(), keys.end(), [](const Entry& a, const Entry& b) { return !a.compare(b); }),
               keys.end());
}

}  // namespace books
