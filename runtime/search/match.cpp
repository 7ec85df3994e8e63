// Whether a record's values satisfy the keys of one prompt.
#include "keys.h"
#include "rec/aux.h"
#include "rec/gl.h"
#include "rec/tj.h"

using namespace search;

namespace
{

// Positive answers ask for the next value and the others end the matter. When no value is left,
// so_far counts as found and not_this_value does not.
constexpr i32 satisfied = 0, not_this_value = 1, so_far = 2, refused = -1;

// The keys of a prompt lie side by side, so the walk starts at mch_key_seg and ends at the first
// key of another prompt. schkey_offset must be where the data of that first key begin. With
// mch_key_seg at 0 there is nothing to walk.
struct Group {  // the keys of the prompt that is being tested, read where they lie
    const SRH* sr;
    template <class Test>
    void each(Test&& test) const
    {
        u32 at = sr->schkey_offset;
        for (u32 i = sr->mch_key_seg; i && i <= sr->tot_keys && key_prompt(*sr, i) == key_prompt(*sr, sr->mch_key_seg);
             ++i) {
            test(i, sr->searchkey + at);
            at += sr->keysize[i];
        }
    }
};

bool joined(const SRH* sr, u32 i) { return sr->key_boole[i] & 1; }
Kind kind_of(const SRH* sr, u32 i) { return Kind(sr->key_boole[i] >> 4); }

bool compare(u16 sign, int order)  // of the value and the key
{
    switch (sign & 0xF) {
        case KEY_BELOW:
            return order < 0;
        case KEY_NOT_ABOVE:
            return order <= 0;
        case KEY_ABOVE:
            return order > 0;
        case KEY_NOT_BELOW:
            return order >= 0;
        // "Not equal" lands here too and is tested as "equal"; judge turns the hit into a refusal.
        default:
            return order == 0;
    }
}

// One value against all keys of the group. `holds` tells whether a key holds for it, "not equal" read as "equal".
// An earlier value may have satisfied the group; a later one can only be refused by a "not" key.
template <class Holds>
i32 judge(SRH* sr, Holds&& holds)
{
    // mch_good[0] remembers across calls whether an alternative has held. It belongs to the group
    // in mch_fldno, and MCH_START sets that to 0 so that the next record begins afresh.
    if (sr->mch_fldno != sr->mch_key_seg) {
        sr->mch_fldno = sr->mch_key_seg;
        sr->mch_good[0] = 0;
    }
    bool wanted = false, unwanted = false, refuse = false, all = false;
    Group{sr}.each([&](u32 i, const uchar* data) {
        const bool hit = holds(i, data);
        // A "not" key stands outside the alternatives: one hit refuses the record, whatever the
        // other keys say.
        if ((sr->key_modif[i] & 0xF) == KEY_NOT_EQUAL) {
            unwanted = true;
            refuse |= hit;
            return;
        }
        // A key that is not joined opens a new alternative, so the result of the one before is
        // added first. For "5|1 to 3" and the value 2, the 5 fails, then "not below 1" and "not
        // above 3" hold together, and the group is satisfied.
        if (!joined(sr, i)) {
            sr->mch_good[0] |= all;
            all = true;
        }
        wanted = true;
        all &= hit;
    });
    // The last alternative has no key behind it that would add its result.
    sr->mch_good[0] |= all;
    if (refuse) return refused;
    if (wanted && !sr->mch_good[0]) return not_this_value;
    // With a "not" key the answer stays open even after a hit, since a later value may still be
    // refused.
    return unwanted ? so_far : satisfied;
}

const char* text_at(const uchar* data) { return reinterpret_cast<const char*>(data); }

// Lines of a field, or the one line that was handed over.
template <class Test>
bool any_line(const uchar* text, u16 mult, Test&& test)
{
    // A missing text counts as one empty line, so "not" keys get their answer as well.
    if (!text) text = reinterpret_cast<const uchar*>("");
    for (;;) {
        const std::string_view line = ctext(text).line();
        if (test(line)) return true;
        // Byte 255 parts the lines, and they are walked only if mult is 1; otherwise the first
        // line is all.
        if (mult != 1 || text[line.size()] != 255) return false;
        text += line.size() + 1;
    }
}

bool text_holds(const SRH* sr, u32 i, const uchar* data, std::string_view value)
{
    const std::string capitals = upper(value);
    // The pattern must cover the whole value; keys typed bare have had their * added by settle.
    if (begins_sign(sr->key_modif[i])) return matches(text_at(data), capitals);
    // An empty value lies in no range. For the others the order is that of capitals, so "a to b"
    // leaves out Boise, which comes after B.
    return !capitals.empty() && compare(sr->key_modif[i], capitals.compare(text_at(data)));
}

i64 shifted(std::string_view text, u32 decimals)
{
    const std::string plain(text);
    return fixed_point(plain.c_str(), int(decimals));
}

// As prompts keep numbers: with a point as written, without one the decimals are in it already.
i64 typed_number(const uchar* text, u32 decimals)
{
    // With two decimals "5." and "500" both give 500.
    return srhc(text, '.') ? shifted(ctext(text).line(), decimals) : s8btd(text);
}

bool number_holds(const SRH* sr, u32 i, const uchar* data, i64 value)
{
    const i64 wanted = typed_number(data, sr->tame_len[i]);
    return compare(sr->key_modif[i], value < wanted ? -1 : value > wanted);
}

u16 day_of(const char* text)
{
    const u16 day = dttos(text);
    return day ? day : dtexptos(text);
}

bool has_digits(const uchar* data) { return srhm(data, "0123456789"); }

i32 test_value(SRH* sr, u16 mode)
{
    switch (mode) {
        case MCH_WORD:
        case MCH_DATE: {
            // lo_test goes first and sh_test serves when it is 0, read without a sign.
            const i64 value = sr->lo_test ? sr->lo_test : u16(sr->sh_test);
            return judge(sr, [&](u32 i, const uchar* data) {
                if (mode == MCH_WORD) return number_holds(sr, i, data, value);
                const i64 day = day_of(text_at(data));
                // A day of 0 means no date, in the value or in the key, and then no sign holds.
                return value && day && compare(sr->key_modif[i], value < day ? -1 : value > day);
            });
        }
        case MCH_NUMBER: {
            const uchar* text = sr->st_test;
            return judge(sr, [&](u32 i, const uchar* data) {
                // A key without digits cannot be a number and is compared with the text, if one
                // was handed over.
                if (!has_digits(data))
                    return text && any_line(text, sr->mult, [&](auto line) { return text_holds(sr, i, data, line); });
                if (!text) return number_holds(sr, i, data, sr->di_test);
                return any_line(text, sr->mult, [&](std::string_view line) {
                    // Flag 0x10 shifts the value by the decimals of the key, so "5.00" becomes 500
                    // and meets a key kept as 500.
                    return number_holds(sr, i, data, shifted(line, sr->flag & 0x10 ? sr->tame_len[i] : 0));
                });
            });
        }
        case MCH_FLAGS:
        case MCH_FLAGS_LONG: {
            const u32 value = mode == MCH_FLAGS ? u16(sr->sh_test) : u32(sr->lo_test);
            return judge(sr, [&](u32 i, const uchar* data) {
                const u32 bits = btflag(text_at(data));
                // Wanted letters must all be set, while a single unwanted one is enough to refuse:
                // on "0,2,A" the key "0B" fails and "!2" refuses.
                return (sr->key_modif[i] & 0xF) == KEY_NOT_EQUAL ? (value & bits) != 0 : (value & bits) == bits;
            });
        }
        case MCH_ADDRESS:
        case MCH_ACCOUNT: {
            // The first address is the account or item, the second one of its profit centres or parts, the third a job.
            const GL& gl = sr->gl_test;
            const DMA documents[] = {sr->dma1_test, sr->dma2_test, sr->dma3_test, sr->dma4_test, sr->dma5_test};
            const DMA accounts[] = {gl.gl, gl.pc1, gl.pc2, gl.pc3, gl.pc4};
            const auto& values = mode == MCH_ACCOUNT ? accounts : documents;
            return judge(sr, [&](u32 i, const uchar* data) {
                Links wanted = {};
                // A key that did not become an address leaves all three at 0, and the test below
                // then fails for it.
                if (kind_of(sr, i) == Kind::address)
                    std::memcpy(wanted, data, std::min<size_t>(sr->keysize[i], sizeof wanted));
                // An address of 0 was not asked for; those given must all fit the same line. The
                // second may stand in any of the four places after the first.
                return (wanted[0] || wanted[1] || wanted[2]) && (!wanted[0] || wanted[0] == values[0]) &&
                       (!wanted[2] || wanted[2] == gl.job) &&
                       (!wanted[1] || std::count(values + 1, std::end(values), wanted[1]));
            });
        }
        case MCH_CODES:
            return judge(sr, [&](u32 i, const uchar* data) {
                std::string_view codes = ctext(sr->st_test).line();
                // Each code between commas is tried by itself, so "cust" finds "vendor,customer"
                // though the list does not begin with it.
                while (!codes.empty()) {
                    const size_t comma = std::min(codes.find(','), codes.size());
                    if (text_holds(sr, i, data, codes.substr(0, comma))) return true;
                    codes.remove_prefix(std::min(comma + 1, codes.size()));
                }
                return false;
            });
        default:
            return judge(sr, [&](u32 i, const uchar* data) {
                return any_line(sr->st_test, sr->mult,
                                [&](std::string_view line) { return text_holds(sr, i, data, line); });
            });
    }
}

void empty_slots(SRH* sr)
{
    // Cleared after each call of mch, so a caller fills only the slots it has and no value of an
    // earlier record lingers. mult and flag are not among them and stay as the caller set them.
    sr->st_test = nullptr;
    sr->sh_test = 0;
    sr->lo_test = 0;
    sr->di_test = 0;
    sr->dma1_test = sr->dma2_test = sr->dma3_test = sr->dma4_test = sr->dma5_test = 0;
    sr->gl_test = {};
}

i32 text_value(SRH* sr, MMD* record, i32 field, u16 mult)
{
    sr->st_test = record ? fdget(record, field, 1) : nullptr;
    sr->mult = mult;
    return mch(sr, MCH_TEXT);
}

bool goes_on(i32 answer) { return answer > 0; }

// Several lines offer their values in turn; the last answer counts.
template <class Offer>
i32 by_lines(u32 lines, Offer&& offer)
{
    i32 answer = not_this_value;
    for (u32 line = 1; line <= std::max(lines, 1u); ++line)
        if (!goes_on(answer = offer(u16(line)))) break;
    return answer;
}

const uchar* group_text(const SRH* sr) { return sr->searchkey + sr->schkey_offset; }
// Compared whole, not by the low bits: settle adds KEY_PATTERN to texts with these signs, so a
// plain sign means that an address was found.
bool by_address(const SRH* sr) { return sr->key_mod == KEY_EQUAL || sr->key_mod == KEY_NOT_EQUAL; }

}  // namespace

i32 mch(SRH* sr, u16 mode)
{
    if (!sr) return refused;
    // mch_l is unsigned, and the cast brings 65535 back to -1.
    if (mode == MCH_AGAIN) return i16(sr->mch_l);
    i32 answer = satisfied;
    if (mode == MCH_START) {
        // The last key offered may still wait for its result if the program did not ask for
        // another. It must be settled before the places are reset and any key is read.
        settle(sr);
        sr->schkey_ptr = sr->searchkey;
        sr->fldno = sr->schkey_offset = sr->mch_fldno = sr->mch_key_seg = 0;
    } else {
        answer = test_value(sr, mode);
    }
    empty_slots(sr);
    sr->mch_l = u16(answer);
    return answer;
}

i32 mch_gl(u16 dbcur, SRH* sr, MMD* document, u16 relation, u16 field)
{
    if (!sr || !document) return refused;
    Record entry(rcred(dbcur, rlget(document, relation, 1)));
    // A key such as ".N" names a profit centre alone, so the texts of the account are left out.
    const bool only_centre = !by_address(sr) && *group_text(sr) == '.';
    sr->bump_key = only_centre;
    const auto offer = [&](u16 line) {
        const DMA account = entry ? rlget(entry, rec::tj::account, line) : 0;
        DMA centres[4] = {};
        for (u16 i = 0; entry && i < 4; ++i) centres[i] = rlget(entry, u16(rec::tj::pc + i), line);
        if (by_address(sr)) {
            const DMA job = entry ? rlget(entry, rec::tj::job, line) : 0;
            // The account, its centres and its job go in together, because a key with several
            // addresses must find them all on one line.
            sr->gl_test = {account, centres[0], centres[1], centres[2], centres[3], job};
            return mch(sr, MCH_ACCOUNT);
        }
        i32 answer = not_this_value;
        // Each linked record offers its number and then its description, and the first answer that
        // does not go on ends the search.
        for (const DMA part : {only_centre ? 0 : account, centres[0], centres[1], centres[2], centres[3]}) {
            if (!part) continue;
            Record gl(rcred(dbcur, part));
            for (const i32 slot : {rec::gl::number, rec::gl::description})
                if (!goes_on(answer = text_value(sr, gl, slot, 0))) return answer;
        }
        return answer;
    };
    if (!field) return by_lines(entry ? rllin(entry, rec::tj::account) : 0, offer);
    // The document's lines name the entry's lines that hold their accounts.
    return by_lines(fdlin(document, field), [&](u16 line) {
        const i16 number = sbtos(fdget(document, field, line));
        return number > 0 ? offer(u16(number)) : i32(not_this_value);
    });
}

i32 mch_inv(u16 dbcur, SRH* sr, MMD* document, u16 items, u16 parts)
{
    if (!sr || !document) return refused;
    return by_lines(rllin(document, items), [&](u16 line) {
        const DMA item = rlget(document, items, line), part = parts ? rlget(document, parts, line) : 0;
        if (by_address(sr)) {
            // The same places as in a key: the item first, the part second.
            sr->dma1_test = item;
            sr->dma2_test = part;
            return mch(sr, MCH_ADDRESS);
        }
        i32 answer = not_this_value;
        for (const DMA address : {item, part}) {
            Record record(address ? rcred(dbcur, address) : nullptr);
            for (const i32 field : {1, 2})  // number and description, of items, varieties and lots alike
                if (!goes_on(answer = text_value(sr, record, field, 1))) return answer;
        }
        return answer;
    });
}
