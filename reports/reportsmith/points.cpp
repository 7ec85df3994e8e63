// Sums, products and shares of numbers that are kept without their points.
#include "points.h"

namespace
{

// Finds the calculations in a text and rewrites them where numbers kept without their points would
// give a result of the wrong size. The reader goes through the text once from left to right;
// sum(), product() and value() call each other by precedence, and each returns a script with the
// decimals its result has. What a field looks like is asked of the caller's function. Whatever
// cannot be judged throws Unclear, which gives up the whole expression, and reading goes on behind
// it or inside it.
struct Number {
    std::string script;
    u32 decimals = 0;
    u32 taken_out = 0;     // decimals of a product that were too many
    bool is_plain = true;  // as it was written, in the measure of what stands beside it: AMOUNT+500 adds 5.00
    bool is_text = false, is_own = false;  // a value of the report's own; nobody knows its decimals
    bool is_of_line = false, is_of_whole = false;
};

struct Unclear {  // better left as it was written
};

// tens(2) is "100.0"; the ".0" keeps the calculation from being done in whole numbers.
std::string tens(u32 decimals) { return "1" + std::string(decimals, '0') + ".0"; }

// From 4 decimals to 2 appends "/100.0", from 0 to 2 "*100.0". No brackets are set, so the script
// must be a product or a single value, not an open sum.
std::string shifted(const std::string& script, u32 from, u32 to)
{
    return from == to ? script : from > to ? script + "/" + tens(from - to) : script + "*" + tens(to - from);
}

class Reader
{
public:
    Reader(const std::string& text, const std::function<Kept(std::pair<size_t, size_t>)>& kept)
        : text_(text), kept_(kept)
    {
    }

    std::vector<Working> all()
    {
        std::vector<Working> found;
        while (at_ < text_.size()) {
            const size_t from = at_;
            if (!begins_value()) {
                ++at_;
                continue;
            }
            // These belong to one expression and are set from any depth, also within brackets.
            has_changed_ = is_worked_ = is_repeated_ = is_divided_ = has_typed_share_ = false;
            try {
                const Number number = sum();
                if (!ends_value()) throw Unclear();
                // Weeks between two days stay whole, and 12/31/2026 is a day.
                has_changed_ |= is_divided_ && (!number.is_plain || (has_typed_share_ && !begins_with_day(from)));
                found.push_back({from, at_, number.decimals, is_worked_, is_repeated_,
                                 has_changed_ ? number.script : text_.substr(from, at_ - from)});
            } catch (const Unclear&) {
                // Back to the start, because part of the expression has been read. pass_over()
                // moves on by at least one character, which is what lets the loop end.
                at_ = from;
                pass_over();
            }
        }
        return found;
    }

private:
    static bool is_letter(char c) { return std::isalnum(uchar(c)) || c == '_' || uchar(c) >= 128; }
    char next() const { return at_ < text_.size() ? text_[at_] : '\0'; }
    void skip_blanks()
    {
        while (next() == ' ') ++at_;
    }
    // A quotation counts as a beginning although value() refuses it: that way pass_over() jumps
    // over it whole and nothing inside is taken for a calculation. The end is asked first because
    // strchr would find its own closing zero.
    bool begins_value() const { return next() && (is_letter(next()) || std::strchr("$\"(.", next())); }

    std::string word_here() const
    {
        size_t end = at_;
        while (end < text_.size() && is_letter(text_[end])) ++end;
        return capitals(text_.substr(at_, end - at_));
    }
    bool begins_with_day(size_t from) const
    {
        return typed_day(text_.substr(from, text_.find_first_not_of("0123456789/.", from) - from)) != 0;
    }
    // Bits, remainders and parts of texts are no matter of points.
    bool ends_value() const
    {
        // A sign left over here means that the value goes on. In "A+B%7" only "A+B" was read, and
        // changing that alone would change what the remainder is taken of.
        const size_t behind = text_.find_first_not_of(' ', at_);
        return behind == text_.npos || !std::strchr("%&|[.+-*/", text_[behind]);
    }
    // "(PRICE > 5 AND PIECES > 3/2)": each side is an expression of its own.
    bool begins_condition() const
    {
        const std::string_view text = text_;
        const size_t end = at_ + (next() == '(' ? match_pair(text.substr(at_)) : 0);
        for (size_t i = at_ + 1; i < end; ++i) {
            if (std::strchr("=<>#", text[i])) return true;
            // Signs within quotations and references do not count; the loop's own step is the one
            // taken off here.
            if (std::strchr("$\"", text[i])) i += std::max<size_t>(match_pair(text.substr(i)), 1) - 1;
        }
        return false;
    }
    // To where the next expression may begin.
    void pass_over()
    {
        // Only the keyword or the opening bracket is skipped, so the sides of a condition are read
        // one by one. A reference in it may therefore be asked for twice.
        if (is_keyword(word_here()) || begins_condition()) {
            at_ += std::max<size_t>(word_here().size(), 1);
            return;
        }
        constexpr std::string_view ends = "=<>#:,)";
        do {
            const size_t length = std::strchr("$\"([", next()) ? match_pair(std::string_view(text_).substr(at_)) : 0;
            at_ += std::max<size_t>(length, 1);
            if (next() == ' ') {
                const size_t blank = at_;
                skip_blanks();
                // Stays in front of the word, so that all() meets it next.
                if (is_keyword(word_here()) || word_here() == "DATA") return;
                at_ = blank;
            }
        } while (next() && ends.find(next()) == ends.npos);
    }

    Number sum()
    {
        struct Part {
            char sign;
            Number number;
        };
        std::vector<Part> parts = {{' ', product()}};
        for (size_t behind; (behind = text_.find_first_not_of(' ', at_)) != text_.npos;) {
            const char sign = text_[behind];
            if (sign != '+' && sign != '-') break;
            at_ = behind + 1;
            skip_blanks();
            parts.push_back({sign, product()});
        }
        if (parts.size() == 1) return parts[0].number;
        Number result;
        for (const Part& part : parts) {  // cents and unit costs come together in cents
            const u32 decimals = part.number.decimals;
            // The smallest number of decimals other than 0 wins. With 2 and 4 the second part is
            // divided by 100.0 and the sum has 2.
            if (decimals && (!result.decimals || decimals < result.decimals)) result.decimals = decimals;
            result.is_plain &= part.number.is_plain;
            result.is_own |= part.number.is_own;
            result.is_of_line |= part.number.is_of_line;
            result.is_of_whole |= part.number.is_of_whole;
        }
        // A value of the line and one of the whole have met in one sum.
        is_repeated_ |= result.is_of_line && result.is_of_whole;
        for (const Part& part : parts) {
            std::string script = part.number.script;
            if (part.number.is_text) {  // which "+" would join
                script = "double(" + script + ")";
                has_changed_ = is_worked_ = true;
            }
            // A known number without decimals is raised as well: beside an amount with 2 it gets
            // "*100.0". Plain ones stay as typed.
            if (!part.number.is_plain && part.number.decimals != result.decimals) {
                script = shifted(script, part.number.decimals, result.decimals);
                has_changed_ = true;
            }
            result.script += part.sign == ' ' ? script : part.sign + script;
        }
        return result;
    }

    Number product()
    {
        Number result = value();
        for (size_t behind; (behind = text_.find_first_not_of(' ', at_)) != text_.npos;) {
            const char sign = text_[behind];
            if (sign != '*' && sign != '/') break;
            at_ = behind + 1;
            skip_blanks();
            const Number other = value();
            // The decimals of an own value are unknown, so beside a number that has some the
            // result could not be placed.
            if ((result.is_own && other.decimals) || (other.is_own && result.decimals)) throw Unclear();
            is_worked_ = true;
            result = sign == '*' ? multiplied(result, other) : divided(result, other);
        }
        return result;
    }

    Number multiplied(const Number& one, const Number& other)
    {
        Number result{.script = one.script + "*" + other.script,
                      .decimals = one.decimals ? one.decimals : other.decimals,
                      .taken_out = one.taken_out + other.taken_out,
                      .is_plain = one.is_plain && other.is_plain,
                      .is_own = one.is_own || other.is_own};
        // 12.50 times 0.0800 is kept as 1250 * 800 = 1000000 with 6 decimals. The first factor's 2
        // remain, the other 4 are surplus, and "/10000.0" leaves 100, which is 1.00.
        if (const u32 surplus = one.decimals + other.decimals - result.decimals) {
            result.script = shifted(result.script, surplus, 0);
            result.taken_out += surplus;
            has_changed_ = true;
        }
        return result;
    }

    // Whole numbers are divided without a rest, which a person at the list would miss.
    Number divided(const Number& one, const Number& other)
    {
        Number result = one;
        result.is_text = false;
        result.is_plain = one.is_plain && other.is_plain;
        result.is_own |= other.is_own;
        // Who knew that points are missing has put them right himself.
        if (one.taken_out && other.is_plain && other.script + ".0" == tens(one.taken_out)) {
            // The typed divisor is dropped, since multiplied() has already put the same one into
            // the script: after 4 decimals taken out, a typed 10000 would divide a second time.
            result.taken_out = 0;
            return result;
        }
        const bool is_share = other.decimals != 0;
        // A divisor with decimals gives a bare ratio without any, so both sides are brought to the
        // same measure first: 2 over 4 becomes "100.0*A/B", 4 over 2 "1.0*A/B/100.0". A divisor
        // without decimals leaves those of the dividend.
        const u32 up = is_share && other.decimals > one.decimals ? other.decimals - one.decimals : 0;
        const u32 down = is_share && one.decimals > other.decimals ? one.decimals - other.decimals : 0;
        if (is_share) result.decimals = 0;
        result.script = shifted(tens(up) + "*" + one.script + "/" + other.script, down, 0);
        // has_changed_ is not set here; all() decides at the end whether the new script is used.
        is_divided_ = true;
        has_typed_share_ |= result.script.find_first_not_of("0123456789.+-*/() ") == std::string::npos;
        return result;
    }

    Number value()
    {
        const size_t from = at_;
        if (next() == '-') {
            ++at_;
            Number number = value();
            // The brackets keep the minus with its value when factors are added around it, and the
            // 0 makes a number of a text.
            number.script = "(0-" + number.script + ")";
            number.is_text = false;
            return number;
        }
        if (next() == '(') {
            ++at_;
            skip_blanks();
            Number number = sum();
            skip_blanks();
            if (next() != ')') throw Unclear();
            ++at_;
            number.script = "(" + number.script + ")";
            return number;
        }
        if (next() == '$') return reference();
        if (std::isdigit(uchar(next())) || next() == '.') {
            while (std::isdigit(uchar(next())) || next() == '.') ++at_;
            if (is_letter(next())) throw Unclear();
            // A typed number has 0 decimals even as "12.50"; the point is in the script.
            return {.script = text_.substr(from, at_ - from)};
        }
        if (!is_letter(next()) || is_keyword(word_here())) throw Unclear();
        const std::string name = word_here();
        at_ += name.size();
        if (next() != '(') return {.script = text_.substr(from, at_ - from), .is_own = true};
        const size_t length = match_pair(std::string_view(text_).substr(at_));
        if (!length) throw Unclear();
        if (name == "OLD" && text_[at_ + 1] == '$') {  // the record before has the same points
            ++at_;
            Number old = reference();
            if (next() != ')') throw Unclear();
            ++at_;
            old.script = text_.substr(from, at_ - from);
            return old;
        }
        // A call is one value as a whole; its arguments are not looked into.
        at_ += length;
        return {.script = text_.substr(from, at_ - from), .is_own = true};
    }

    Number reference()
    {
        const size_t from = at_;
        for (const auto& [begin, end] : references_in(text_))
            if (begin == from) at_ = end + 1;
        if (at_ == from) throw Unclear();
        const Kept kept = kept_({from, at_ - 1});
        // At the start of the text "from - 1" wraps around, which is why "from" is asked below
        // before the result is used.
        const size_t behind = text_.find_first_not_of(' ', at_), before = text_.find_last_not_of(' ', from - 1);
        const bool is_joined =
            (behind != text_.npos && text_[behind] == '+') || (from && before != text_.npos && text_[before] == '+');
        // Between texts a "+" joins and does not add, so the expression stays as it is.
        if (kept.is_text && !kept.is_quantity && is_joined) throw Unclear();
        return {.script = text_.substr(from, at_ - from),
                .decimals = kept.decimals,
                .is_plain = !kept.is_known || kept.is_day,
                .is_text = kept.is_quantity,
                .is_of_line = kept.is_of_line,
                .is_of_whole = kept.is_of_whole};
    }

    // Both are only referred to and have to outlive the reader.
    const std::string& text_;
    const std::function<Kept(std::pair<size_t, size_t>)>& kept_;
    size_t at_ = 0;
    bool has_changed_ = false, is_worked_ = false, is_repeated_ = false;
    bool is_divided_ = false, has_typed_share_ = false;  // 5/100
};

}  // namespace

std::vector<Working> workings_in(const std::string& marked, const std::function<Kept(std::pair<size_t, size_t>)>& kept)
{
    return Reader(marked, kept).all();
}
