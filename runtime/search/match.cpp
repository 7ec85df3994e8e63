// Whether a record's value satisfies the keys of one prompt.
#include "search.h"
#include "rec/gl.h"
#include "rec/tj.h"

namespace
{

enum Answer : i32 { SATISFIED = 0, OTHER_VALUE = 1, SO_FAR = 2, REFUSED = -1 };

bool fits_order(u16 modifier, int order)
{
    switch (modifier & 0xF) {
        case KEY_BELOW:
            return order < 0;
        case KEY_NOT_ABOVE:
            return order <= 0;
        case KEY_ABOVE:
            return order > 0;
        case KEY_NOT_BELOW:
            return order >= 0;
        case KEY_NOT_EQUAL:
            return order != 0;
        default:
            return order == 0;
    }
}

struct Key {
    u16 modifier;
    const uchar* data;
    u8 decimals;
    bool is_not() const { return (modifier & 0xF) == KEY_NOT_EQUAL; }
};

template <class T>
int order(T a, T b)
{
    return a < b ? -1 : a > b;
}

std::string capitals(std::string_view text)
{
    std::string copy(text);
    ucl(reinterpret_cast<uchar*>(copy.data()));
    return copy;
}

bool text_fits(const Key& key, const std::string& value)
{
    const char* wanted = reinterpret_cast<const char*>(key.data);
    if (key.modifier & KEY_PATTERN) return (cmpbz(wanted, value.c_str()) == 0) != key.is_not();
    return fits_order(key.modifier, cmpb(value.c_str(), wanted));
}

// A typed number with a point is shifted to the decimals of its prompt; without one it already has them.
i64 number_of(const uchar* text, u8 decimals)
{
    return s8btd(srhc(text, '.') ? ctext(rshift(text, decimals)) : ctext(text));
}

class Value
{
public:
    Value(const SRH* sr, u16 mode) : sr_(sr), mode_(mode)
    {
        if (!sr->st_test || (mode != MCH_TEXT && mode != MCH_CODES)) return;
        const std::string_view text = ctext(sr->st_test).whole();
        for (size_t start = 0; start <= text.size();) {
            const char end_mark = mode == MCH_CODES ? ',' : sr->mult ? '\xFF' : '\0';
            const size_t end = end_mark ? std::min(text.find(end_mark, start), text.size()) : text.size();
            lines_.push_back(capitals(text.substr(start, end - start)));
            start = end + 1;
        }
    }

    bool fits(const Key& key) const
    {
        switch (mode_) {
            case MCH_WORD:
                return fits_order(key.modifier, order<i64>(whole(), s8btd(key.data)));
            case MCH_DATE:
                return fits_order(key.modifier, order<i64>(whole(), dttos(key.data)));
            case MCH_NUMBER:
                return fits_order(key.modifier, order(number(key), number_of(key.data, key.decimals)));
            case MCH_FLAGS:
            case MCH_FLAGS_LONG:
                return has_letters(key);
            case MCH_ADDRESS:
                return fits_address(key) != key.is_not();
            case MCH_ACCOUNT:
                return fits_account(key) != key.is_not();
            default:
                return any_line_fits(key);
        }
    }

private:
    i64 whole() const { return sr_->lo_test ? sr_->lo_test : sr_->sh_test; }

    i64 number(const Key& key) const
    {
        if (!sr_->st_test) return sr_->di_test;
        return sr_->flag & 0x10 ? s8btd(rshift(sr_->st_test, key.decimals)) : s8btd(sr_->st_test);
    }

    // Letters behind a "!" must not be set.
    bool has_letters(const Key& key) const
    {
        const std::string letters = reinterpret_cast<const char*>(key.data);
        const u32 value = mode_ == MCH_FLAGS ? u32(u16(sr_->sh_test)) : u32(sr_->lo_test);
        const size_t mark = letters.find('!');
        const u32 wanted = btflag(letters.substr(0, mark).c_str());
        const u32 unwanted = mark == std::string::npos ? 0 : btflag(letters.substr(mark).c_str());
        return ((value & wanted) == wanted && !(value & unwanted)) != key.is_not();
    }

    bool fits_address(const Key& key) const
    {
        DMA wanted[2];
        std::memcpy(wanted, key.data, sizeof wanted);
        const DMA further[] = {sr_->dma2_test, sr_->dma3_test, sr_->dma4_test, sr_->dma5_test};
        return (!wanted[0] || wanted[0] == sr_->dma1_test) &&
               (!wanted[1] || std::find(std::begin(further), std::end(further), wanted[1]) != std::end(further));
    }

    bool fits_account(const Key& key) const
    {
        DMA wanted[2];
        std::memcpy(wanted, key.data, sizeof wanted);
        const GL& gl = sr_->gl_test;
        const DMA centres[] = {gl.pc1, gl.pc2, gl.pc3, gl.pc4};
        return (!wanted[0] || wanted[0] == gl.gl) &&
               (!wanted[1] || std::find(std::begin(centres), std::end(centres), wanted[1]) != std::end(centres));
    }

    // "Not" means none of the lines, anything else one of them.
    bool any_line_fits(const Key& key) const
    {
        const auto fits = [&](const std::string& line) { return text_fits(key, line); };
        if (lines_.empty()) return text_fits(key, "");
        return key.is_not() ? std::all_of(lines_.begin(), lines_.end(), fits)
                            : std::any_of(lines_.begin(), lines_.end(), fits);
    }

    const SRH* sr_;
    u16 mode_;
    std::vector<std::string> lines_;
};

void empty_slots(SRH* sr)
{
    sr->st_test = nullptr;
    sr->sh_test = 0;
    sr->lo_test = 0;
    sr->di_test = 0;
    sr->dma1_test = sr->dma2_test = sr->dma3_test = sr->dma4_test = sr->dma5_test = 0;
    sr->gl_test = {};
}

// One alternative of the prompt's keys is enough; a range is one alternative.
Answer test_group(const SRH* sr, u16 mode)
{
    const Value value(sr, mode);
    u16 offset = sr->schkey_offset;
    bool any = false, alternative = false, negative = false, negatives_hold = true;
    for (u16 i = sr->mch_key_seg; i < std::size(sr->keys) && sr->keys[i] && sr->keys[i] == sr->fldno; ++i) {
        const Key key{sr->key_modif[i], sr->schkey_ptr + offset,
                      i < std::size(sr->search_decm) ? sr->search_decm[i] : u8(0)};
        offset = u16(offset + sr->keysize[i]);
        const bool fits = value.fits(key);
        if (key.is_not()) {
            negative = true;
            negatives_hold = negatives_hold && fits;
            continue;
        }
        if (!sr->key_boole[i]) {
            any = any || alternative;
            alternative = fits;
        } else {
            alternative = alternative && fits;
        }
    }
    any = any || alternative;
    if (negative) return negatives_hold ? SO_FAR : REFUSED;
    return any ? SATISFIED : OTHER_VALUE;
}

}  // namespace

i32 mch(SRH* sr, u16 mode)
{
    take_offered(sr);
    if (mode == MCH_AGAIN) return i16(sr->mch_l);
    if (mode == MCH_START) {
        sr->fldno = sr->schkey_offset = 0;
        sr->mch_l = SATISFIED;
        return SATISFIED;
    }
    const Answer answer = test_group(sr, mode);
    empty_slots(sr);
    sr->mch_l = u16(answer);
    return answer;
}

namespace
{

bool holds_addresses(const SRH* sr)
{
    const u16 modifier = sr->key_mod;
    return !(modifier & KEY_PATTERN) && (modifier == KEY_EQUAL || modifier == KEY_NOT_EQUAL);
}

i32 test_text(SRH* sr, const uchar* text)
{
    uchar copy[2000];
    cpc(text, copy, 1999);
    sr->st_test = copy;
    sr->mult = 1;
    return mch(sr, MCH_TEXT);
}

// Number, then description, of the records given.
i32 test_records(u16 dbcur, SRH* sr, std::initializer_list<DMA> addresses)
{
    i32 answer = OTHER_VALUE;
    for (const DMA address : addresses) {
        const Record record(rcred(dbcur, address));
        if (!record) continue;
        for (const i32 field : {1, 2}) {
            answer = test_text(sr, fdget(record, field, 0));
            if (answer == SATISFIED || answer == REFUSED) return answer;
        }
    }
    return answer;
}

}  // namespace

i32 mch_gl(u16 dbcur, SRH* sr, MMD* document, u16, u16 field)
{
    const Record entry(rcred(dbcur, rlget(document, 1, 1)));
    const bool centre_only = !holds_addresses(sr) && sr->schkey_ptr[sr->schkey_offset] == '.';
    sr->bump_key = centre_only;
    i32 answer = OTHER_VALUE;
    for (u16 n = 1; entry && n <= fdlin(document, field); ++n) {
        const u16 line = u16(sbtol(fdget(document, field, n)));
        if (!line) continue;
        GL gl{};
        gl.gl = rlget(entry, rec::tj::account, line);
        DMA* const centres[] = {&gl.pc1, &gl.pc2, &gl.pc3, &gl.pc4};
        for (u16 i = 0; i < 4; ++i) *centres[i] = rlget(entry, u16(rec::tj::pc + i), line);
        if (holds_addresses(sr)) {
            sr->gl_test = gl;
            answer = mch(sr, MCH_ACCOUNT);
        } else {
            answer = test_records(dbcur, sr, {centre_only ? 0 : gl.gl, gl.pc1, gl.pc2, gl.pc3, gl.pc4});
        }
        if (answer == SATISFIED || answer == REFUSED) return answer;
    }
    return answer;
}

i32 mch_inv(u16 dbcur, SRH* sr, MMD* document, u16 items, u16 parts)
{
    i32 answer = OTHER_VALUE;
    const u16 lines = document ? rllin(document, items) : 0;
    for (u16 line = 1; line <= lines; ++line) {
        const DMA item = rlget(document, items, line), part = parts ? rlget(document, parts, line) : 0;
        if (holds_addresses(sr)) {
            sr->dma1_test = item;
            sr->dma2_test = part;
            answer = mch(sr, MCH_ADDRESS);
        } else {
            answer = test_records(dbcur, sr, {item, part});
        }
        if (answer == SATISFIED || answer == REFUSED) return answer;
    }
    return answer;
}
