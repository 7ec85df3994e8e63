// Runs compiled scripts.
#include <cmath>
#include "keyentry.h"
#include "machine.h"

using namespace program;

namespace
{

// Executes the code words of a compiled report on a stack of values, one Machine for each call of
// runcode. go fetches words and hands the longer ones to methods that take their operands from the
// stack and leave the result there. Variables live in the run's data area, records in its nodes,
// and passing texts in a store that is emptied at every statement. Printing may call runcode again
// in the midst of a statement, so nested machines share stack, data area and return addresses, and
// only pc_ belongs to each alone.
constexpr u32 stack_reserve = 8000, most_calls = 60;
// 16,777,216 characters, the most that join will put together.
constexpr size_t longest_text = 16 << 20;
constexpr u32 polls = 4096;  // statements between two looks at the break keys

void print_by_library(u16 database, u16 what)
{
    // Looked up at the first print and kept. If the library does not offer the function, print
    // statements have no effect here.
    static const auto rprint = reinterpret_cast<void (*)(u16, u16)>(krt_find("pagepress", "rm_rprint"));
    if (rprint) rprint(database, what);
}

// Copied byte by byte, since a place in the data area need not be aligned for T.
template <class T>
T read(const uchar* from)
{
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}
template <class T>
void write(uchar* to, T value)
{
    std::memcpy(to, &value, sizeof value);
}

// The type decides on width and sign: a byte 0xFF is -1 as t_char and 255 as t_uchar. Types not
// named here take eight bytes.
i64 read_whole(const uchar* from, Type type)
{
    switch (type) {
        case t_char:
            return read<signed char>(from);
        case t_uchar:
            return *from;
        case t_word:
        case t_line:
            return read<i16>(from);
        case t_unsigned:
            return read<u16>(from);
        case t_lword:
        case t_database:
            return read<i32>(from);
        default:
            return read<i64>(from);
    }
}

bool is_ordered(Compare how, int order)
{
    switch (how) {
        case is_equal:
            return order == 0;
        case is_different:
            return order != 0;
        case is_less:
            return order < 0;
        case is_greater:
            return order > 0;
        case is_not_greater:
            return order <= 0;
        default:
            return order >= 0;
    }
}

template <class T>
int order_of(T a, T b)
{
    // Gives -1, 0 or 1. If a real is not a number, both comparisons fail and it counts as equal.
    return a < b ? -1 : a > b;
}

i64 whole_of_real(double value)
{
    // The largest double below 2^63. Converting anything beyond the range of i64 is undefined,
    // hence the clamp; NaN would pass through it and is caught before. The fraction is cut off:
    // -2.7 becomes -2.
    constexpr double limit = 9223372036854774784.0;
    return std::isnan(value) ? 0 : i64(std::clamp(value, -limit, limit));
}

// Gives the value as it would come back from a variable of this type: 300 as t_uchar is 44, 40000
// as t_word is -25536.
i64 narrowed(i64 value, Type type)
{
    uchar bytes[8];
    write(bytes, value);
    return read_whole(bytes, type);
}

class Machine
{
public:
    explicit Machine(Run& run) : run_(run), io_(*run.io), program_(*run.program) {}
    void go();

private:
    // None of these checks the bounds. go makes sure of stack_reserve free values once, and the
    // compiled code has to pop what it pushes.
    Value& top() { return run_.stack[run_.top - 1]; }
    Value& push() { return run_.stack[run_.top++]; }
    Value pop() { return run_.stack[--run_.top]; }
    i64 pop_whole() { return run_.stack[--run_.top].number.whole; }
    void push_text(std::string_view text) { push() = text_value(run_, text); }
    void load(u32 number, u32 place);
    void store(u32 number, u32 place, const Value& value);
    bool element(u32 number, i64 subscript, u32& place);
    void system(System which);
    void set_system(System which, i64 value);
    void convert(Op op, Value& value) const;
    void calculate(Op op);
    void calculate_real(Op op);
    void join();
    void part(Op op);
    void follow(u32 node);
    void field(const Slot& slot);
    void set_field(const Slot& slot);
    void first_letter(const Slot& slot);
    void link(const Slot& slot);
    void is_behind(const Slot& slot);
    void call_native(u32 number);
    void call_function(const Function& function);
    void remember(Op op, u32 number);
    void as_signs();
    void mask(u32 values);
    void print(u32 mode);
    MMD* record_of(const Slot& slot) const { return run_.nodes[slot.node].record; }

    Run& run_;
    run_static& io_;
    const Program& program_;
    // Index of the next word, not of the one at work. It is copied to io_.pc wherever other code
    // may need the position, because go starts from there.
    u32 pc_ = 0;
};

void Machine::go()
{
    // Values of an outer machine lie below base and must survive this run, so the stack is never
    // cut further down than that.
    const u32 base = run_.top, entered = io_.run_depth;
    const Texts::Mark texts = run_.texts.mark();
    const u32* code = program_.code.data();
    const auto leave = [&] {
        // The return stack grows downwards. Leaving drops everything pushed since the start, and
        // also the one entry that was on top at the start. An outermost run starts with an empty
        // stack, and the minimum keeps it empty.
        io_.run_depth = std::min(entered + 1, return_stack);
        run_.top = base;
        run_.texts.release(texts);
    };
    // Too little room is refused before anything runs, since the pushes themselves do not look.
    if (run_.top + stack_reserve > stack_size) return leave();
    pc_ = io_.pc;
    while (true) {
        // The low 8 bits are the operation, the upper 24 its argument: 0x000502 is operation 2
        // with argument 5.
        const u32 word = code[pc_++], a = word >> 8;
        const Op op = Op(word & 255);
        switch (op) {
            case Op::statement:
                // No value or passing text outlives its statement. What has to stay must be in a
                // variable, a memory or a record by now.
                run_.top = base;
                run_.texts.release(texts);
                // Looked at between statements only: after a stop inside join, for example, the
                // rest of that statement is still carried out.
                if (!io_.run_guard || io_.ptr_abort.load(std::memory_order_relaxed) || run_.stopped) return leave();
                io_.pc = pc_;
                if (++run_.polled % polls == 0 && user_breaks(run_)) return leave();
                break;
            case Op::small:
                push().number.whole = a;
                break;
            case Op::number:
                push().number.whole = program_.numbers[a];
                break;
            case Op::fraction:
                push().number.real = program_.fractions[a];
                break;
            case Op::literal: {
                Value& value = push();
                // Points into the program itself without a copy, so nothing may write through the
                // text of a value.
                value.text = program_.texts[a].c_str();
                value.size = u32(program_.texts[a].size());
                break;
            }
            case Op::load:
                load(a, program_.variables[a].place);
                break;
            case Op::load_at: {
                u32 place;
                if (!element(a, pop_whole(), place)) return leave();
                load(a, place);
                break;
            }
            case Op::store:
                store(a, program_.variables[a].place, pop());
                break;
            case Op::store_at: {
                u32 place;
                // The value lies on top of the subscript, so it is popped first.
                const Value value = pop();
                if (!element(a, pop_whole(), place)) return leave();
                store(a, place, value);
                break;
            }
            case Op::room:
                push().number.whole = program_.variables[a].size + 1;
                break;
            case Op::system:
                system(System(a));
                break;
            case Op::set_system:
                set_system(System(a), pop_whole());
                break;
            case Op::subfield:
                if (a)
                    run_.subfield = i32(pop_whole());
                else
                    push().number.whole = run_.subfield;
                break;

            case Op::whole_to_real:
            case Op::whole_to_text:
            case Op::real_to_whole:
            case Op::real_to_text:
            case Op::text_to_whole:
            case Op::text_to_real:
                // The argument counts down from the top: 0 converts the top value, 1 the one below
                // it, such as a left operand whose right one is already there.
                convert(op, run_.stack[run_.top - 1 - a]);
                break;
            case Op::narrow:
                if (Type(a) == t_float)
                    top().number.real = float(top().number.real);
                else
                    top().number.whole = narrowed(top().number.whole, Type(a));
                break;

            case Op::add:
            case Op::subtract:
            case Op::multiply:
            case Op::divide:
            case Op::remainder:
            case Op::shift_left:
            case Op::shift_right:
            case Op::bits_and:
            case Op::bits_or:
                calculate(op);
                break;
            case Op::negate:
                // Goes through unsigned arithmetic, where the smallest i64 gives itself instead of
                // an overflow.
                top().number.whole = i64(0 - u64(top().number.whole));
                break;
            case Op::add_real:
            case Op::subtract_real:
            case Op::multiply_real:
            case Op::divide_real:
            case Op::remainder_real:
                calculate_real(op);
                break;
            case Op::negate_real:
                top().number.real = -top().number.real;
                break;
            case Op::join:
                join();
                break;

            case Op::compare: {
                const i64 right = pop_whole();
                top().number.whole = is_ordered(Compare(a), order_of(top().number.whole, right));
                break;
            }
            case Op::compare_real: {
                const double right = pop().number.real;
                top().number.whole = is_ordered(Compare(a), order_of(top().number.real, right));
                break;
            }
            case Op::compare_text: {
                const Value right = pop();
                top().number.whole = is_ordered(Compare(a), order_of_texts(view(top()), view(right)));
                break;
            }
            case Op::is_true:
                // An argument other than 0 turns the answer round: 5 gives 1 with argument 0, and
                // 0 with argument 1.
                top().number.whole = (top().number.whole != 0) != (a != 0);
                break;
            case Op::is_true_real:
                top().number.whole = (top().number.real != 0) != (a != 0);
                break;
            case Op::is_true_text:
                // A text is true when it has characters, so "0" is true as well.
                top().number.whole = (top().size != 0) != (a != 0);
                break;

            case Op::jump:
                pc_ = a;
                break;
            case Op::jump_if_false:
                if (!pop_whole()) pc_ = a;
                break;
            case Op::and_else:
                // A false left side stays on the stack as the result and the right side is jumped
                // over. A true one is dropped, and the right side supplies the result. or_else
                // mirrors this.
                if (top().number.whole)
                    --run_.top;
                else
                    pc_ = a;
                break;
            case Op::or_else:
                if (top().number.whole)
                    pc_ = a;
                else
                    --run_.top;
                break;
            case Op::goes_on: {
                // Counter, limit and step were pushed in this order. Counter 10 with limit 1 and
                // step -1 goes on, since 10 >= 1; a step of 0 is treated like one upwards.
                const i64 step = pop_whole(), limit = pop_whole();
                top().number.whole = step < 0 ? top().number.whole >= limit : top().number.whole <= limit;
                break;
            }
            case Op::goes_on_real: {
                const double step = pop().number.real, limit = pop().number.real;
                top().number.whole = step < 0 ? top().number.real >= limit : top().number.real <= limit;
                break;
            }
            case Op::call:
                // At most 60 return addresses fit, counted over all nested runs because they share
                // this stack.
                if (io_.run_depth <= return_stack - most_calls) {
                    stop(run_, "Sections call one another too deeply.");
                    return leave();
                }
                io_.run_stack[--io_.run_depth] = pc_;
                pc_ = a;
                break;
            case Op::back:
                // An empty stack or a stored 0 ends the run: this is how a section that was
                // started from outside gets back to its caller.
                pc_ = io_.run_depth < return_stack ? io_.run_stack[io_.run_depth++] : 0;
                if (pc_) break;
                return leave();
            case Op::end:
                return leave();

            case Op::from_to:
            case Op::from_for:
                part(op);
                break;

            case Op::follow:
                follow(a);
                break;
            case Op::field:
                field(program_.slots[a]);
                break;
            case Op::set_field:
                set_field(program_.slots[a]);
                break;
            case Op::first_letter:
                first_letter(program_.slots[a]);
                break;
            case Op::link:
                link(program_.slots[a]);
                break;
            case Op::is_behind:
                is_behind(program_.slots[a]);
                break;
            case Op::record:
                push().number.whole = i64(run_.nodes[a].address);
                break;
            case Op::prompt_value: {
                const i64 prompt_no = pop_whole(), line = pop_whole();
                push_text(ctext(fdget(nullptr, i32(prompt_no), u16(line))).line());
                break;
            }

            case Op::native:
                call_native(a);
                break;
            case Op::function:
                call_function(program_.functions[a]);
                break;
            case Op::missing:
                stop(run_, "Function " + program_.texts[a] + " is not available.");
                return leave();

            case Op::changed:
            case Op::old:
            case Op::remember:
                remember(op, a);
                break;
            case Op::as_signs:
                as_signs();
                break;
            case Op::mask:
                mask(a);
                break;
            case Op::print:
                print(a);
                break;
        }
    }
}

// ---- Variables

void Machine::load(u32 number, u32 place)
{
    const Variable& variable = program_.variables[number];
    const uchar* from = run_.area() + place;
    Value& value = push();
    switch (kind_of(variable.type)) {
        case text: {
            const auto* start = reinterpret_cast<const char*>(from);
            // The length is bounded by the variable's size, so a text that fills it is not read
            // beyond.
            value = text_value(run_, {start, strnlen(start, variable.size)});
            break;
        }
        case real:
            value.number.real = variable.type == t_float ? read<float>(from) : read<double>(from);
            break;
        default:
            value.number.whole = read_whole(from, variable.type);
    }
    // The origin goes along with the value, so that call_function can write a changed argument
    // back to the same variable and line.
    value.variable = number;
    value.place = place;
}

void Machine::store(u32 number, u32 place, const Value& value)
{
    const Variable& variable = program_.variables[number];
    uchar* to = run_.area() + place;
    switch (kind_of(variable.type)) {
        case text: {
            // What is too long is cut without a message. The closing 0 needs one byte beyond size,
            // which the variable's room has to include.
            const u32 size = std::min(value.size, variable.size);
            std::memcpy(to, value.text, size);
            to[size] = 0;
            break;
        }
        case real:
            if (variable.type == t_float)
                write(to, float(value.number.real));
            else
                write(to, value.number.real);
            break;
        default:
            // Takes the low bytes of the whole number: 70000 stored in two bytes leaves 4464.
            std::memcpy(to, &value.number.whole, variable.size);
    }
}

bool Machine::element(u32 number, i64 subscript, u32& place)
{
    const Variable& variable = program_.variables[number];
    if (subscript < 1 || subscript > variable.count) {
        stop(run_, variable.name + " has no line " + std::to_string(subscript) + ".");
        return false;
    }
    // A text takes its size and the closing 0, rounded up to an even width: size 9 takes 10 bytes,
    // size 10 takes 12. Other types lie side by side. The places given by the compiler must follow
    // the same rule.
    const u32 width = kind_of(variable.type) == text ? (variable.size + 2) & ~1u : variable.size;
    place = variable.place + width * u32(subscript - 1);
    return true;
}

void Machine::system(System which)
{
    const pg_env& page = run_.page();
    // System is the index, so the order here has to match that enumeration. A new entry belongs in
    // the same position in both.
    const i64 values[] = {page.pg_flags, page.mid_col,       page.line,          page.ftr_line,
                          page.page,     get_thread_dbcur(), get_thread_dbcur(), KRT_get_global()->G_sys_date};
    push().number.whole = values[which];
}

void Machine::set_system(System which, i64 value)
{
    pg_env& page = run_.page();
    // Only these four can be set; a value for any other is dropped silently.
    if (which == system_flags) page.pg_flags = u16(value);
    if (which == system_center) page.mid_col = u16(value);
    if (which == system_row) page.line = u16(value);
    if (which == system_page) page.page = u32(value);
}

// ---- Values

void Machine::convert(Op op, Value& value) const
{
    switch (op) {
        case Op::whole_to_real:
            value.number.real = double(value.number.whole);
            return;
        case Op::real_to_whole:
            value.number.whole = whole_of_real(value.number.real);
            return;
        case Op::text_to_whole:
            value.number.whole = whole_of(view(value));
            return;
        case Op::text_to_real:
            value.number.real = real_of(view(value));
            return;
        case Op::whole_to_text:
            value = text_value(run_, std::to_string(value.number.whole));
            return;
        default:
            value = text_value(run_, text_of(value.number.real));
    }
}

void Machine::calculate(Op op)
{
    const i64 right = pop_whole();
    i64& left = top().number.whole;
    const u64 a = u64(left), b = u64(right);  // what is too large keeps its low bits
    // Dividing by 0 gives 0 and does not end the report. The smallest i64 divided by -1 would
    // overflow and is answered in the same way.
    const bool can_divide = right != 0 && !(right == -1 && left == INT64_MIN);
    switch (op) {
        case Op::add:
            left = i64(a + b);
            return;
        case Op::subtract:
            left = i64(a - b);
            return;
        case Op::multiply:
            left = i64(a * b);
            return;
        case Op::divide:
            left = can_divide ? left / right : 0;
            return;
        case Op::remainder:
            left = can_divide ? left % right : 0;
            return;
        case Op::shift_left:
            left = b < 64 ? i64(a << b) : 0;
            return;
        case Op::shift_right:
            // Shifts in zeros whatever the sign: -1 shifted by 60 gives 15. Counts of 64 and more
            // give 0, and so do negative ones, which are huge as unsigned numbers.
            left = b < 64 ? i64(a >> b) : 0;
            return;
        case Op::bits_and:
            left &= right;
            return;
        default:
            left |= right;
    }
}

void Machine::calculate_real(Op op)
{
    const double right = pop().number.real;
    double& left = top().number.real;
    switch (op) {
        case Op::add_real:
            left += right;
            return;
        case Op::subtract_real:
            left -= right;
            return;
        case Op::multiply_real:
            left *= right;
            return;
        case Op::divide_real:
            left = right != 0 ? left / right : 0;
            return;
        default:
            left = right != 0 ? std::fmod(left, right) : 0;
    }
}

void Machine::join()
{
    const Value right = pop();
    Value& left = top();
    const size_t size = size_t(left.size) + right.size;
    if (size > longest_text) return stop(run_, "A text is too long.");
    // Always new memory: the left text may be a literal of the program or be shared with another
    // value.
    char* joined = run_.texts.take(size + 1);
    std::copy_n(left.text, left.size, joined);
    std::copy_n(right.text, right.size, joined + left.size);
    joined[size] = 0;
    left.text = joined;
    left.size = u32(size);
}

// Characters count from 1, negative ones from the end.
void Machine::part(Op op)
{
    // With "ABCDEF", from 2 to -2 makes last -2 + 6 + 1 = 5 and gives "BCDE". From -3 for 2 makes
    // first 4 and last 5 and gives "DE". A length beyond the text becomes its size before the
    // addition, which therefore cannot overflow. Where last falls before first, the result is
    // empty.
    const i64 second = pop_whole();
    i64 first = pop_whole();
    Value& value = top();
    const i64 size = value.size;
    if (first < 0) first += size + 1;
    i64 last = op == Op::from_to ? (second < 0 ? second + size + 1 : second)
               : second > size   ? size
                                 : std::max<i64>(first, 1) + second - 1;
    first = std::max<i64>(first, 1);
    last = std::min(last, size);
    value = text_value(
        run_, last < first ? std::string_view() : view(value).substr(size_t(first - 1), size_t(last - first + 1)));
}

// ---- Records

// Reads again only when the link has changed. It leads to a record of its own company, whichever is open now: in others
// the same address is somebody else.
void Machine::follow(u32 number)
{
    const i64 line = pop_whole();
    const Node& node = program_.nodes[number];
    const Current &from = run_.nodes[size_t(node.parent)], &known = run_.nodes[number];
    const DMA address = from.record && line ? rlget(from.record, node.relation, u16(line)) : 0;
    if (known.address == address && (!address || known.record->MMD_dbID == from.record->MMD_dbID)) return;
    if (!address) return make_current(run_, number, 0, nullptr);
    const u16 present = get_thread_dbcur(), own = from.record->MMD_dbID;
    // record_seen is given no company, so the parent's is opened around the call and the present
    // one put back afterwards.
    if (own != present) set_thread_dbcur(own);
    make_current(run_, number, address, record_seen(run_, address, node.file, Reached::by_link));
    if (own != present) set_thread_dbcur(present);
}

// No line has the number 0: an invoice without tax names the line of its tax so.
void Machine::field(const Slot& slot)
{
    const i64 line = pop_whole();
    MMD* record = record_of(slot);
    Value& value = push();
    // Negative numbers name fields that are read as bytes of a fixed width, not as lines of text.
    // The buffer starts zeroed and takes at most 255 bytes, so a text ends inside it, and a
    // missing record gives 0 or an empty text.
    if (slot.number < 0) {
        uchar bytes[256] = {};
        if (record) std::memcpy(bytes, fdget(record, slot.number, slot.width), std::min<size_t>(slot.width, 255));
        const auto* letters = reinterpret_cast<const char*>(bytes);
        if (kind_of(slot.type) == text) value = text_value(run_, {letters, strnlen(letters, 255)});
        if (kind_of(slot.type) == real) value.number.real = slot.width == 4 ? read<float>(bytes) : read<double>(bytes);
        if (kind_of(slot.type) == whole) value.number.whole = read_whole(bytes, slot.type);
        return;
    }
    const ctext found = record && line ? fdget(record, slot.number, u16(std::max<i64>(line, 0))) : nullptr;
    const std::string_view written = line < 0 ? found.whole() : found.line();
    if (kind_of(slot.type) == text) value = text_value(run_, written);
    if (kind_of(slot.type) == real) value.number.real = real_of(written);
    if (kind_of(slot.type) == whole) value.number.whole = whole_of(written);
}

void Machine::set_field(const Slot& slot)
{
    Value value = pop();
    const i64 line = pop_whole();
    MMD* record = record_of(slot);
    // Without a current record the assignment is dropped, after both operands have left the stack.
    if (!record) return;
    if (slot.is_link) return rlput(record, u16(slot.number), u16(line), DMA(value.number.whole));
    if (slot.number < 0) {
        if (kind_of(slot.type) != text) return fdput(record, slot.number, slot.width, &value.number);
        char bytes[256] = {};
        std::memcpy(bytes, value.text, std::min<size_t>({value.size, slot.width, 255}));
        return fdput(record, slot.number, slot.width, bytes);
    }
    // Fields with lines hold text, so numbers are written out first. Those of fixed width took
    // their bytes directly above.
    if (kind_of(slot.type) != text) convert(kind_of(slot.type) == real ? Op::real_to_text : Op::whole_to_text, value);
    fdputf(record, slot.number, u16(line), value.text);
}

void Machine::first_letter(const Slot& slot)
{
    const i64 line = pop_whole();
    MMD* record = record_of(slot);
    const char letter = record && line && slot.number > 0 ? char(*fdget(record, slot.number, u16(line))) : char(0);
    push_text({&letter, 1});
}

void Machine::link(const Slot& slot)
{
    const i64 line = pop_whole();
    MMD* record = record_of(slot);
    push().number.whole = record && line ? i64(rlget(record, u16(slot.number), u16(line))) : 0;
}

void Machine::is_behind(const Slot& slot)
{
    const i64 line = pop_whole();
    MMD* record = record_of(slot);
    const u16 lines = !record ? u16(0) : slot.is_link ? rllin(record, u16(slot.number)) : fdlin(record, slot.number);
    push().number.whole = line > lines;
}

// ---- Calls

void Machine::call_native(u32 number)
{
    Call call;
    // The description of the call lies in the code right behind the operation. pc_ has to step
    // over it, or go would take it for operations.
    std::memcpy(&call, &program_.code[pc_], sizeof call);
    pc_ += call_words;
    io_.pc = pc_;
    Value* values = &run_.stack[run_.top - call.count];
    Value result{};
    // The arguments stay on the stack during the call. A run that starts meanwhile takes run_.top
    // as its base and so leaves them alone; only afterwards do they make way for the result.
    native_functions[number](run_, values, call, result);
    run_.top -= call.count;
    push() = result;
}

// Every text gets room for what a function may write into it; what it wrote goes back into the variable.
void Machine::call_function(const Function& function)
{
    Call call;
    std::memcpy(&call, &program_.code[pc_], sizeof call);
    pc_ += call_words;
    io_.pc = pc_;
    Value* values = &run_.stack[run_.top - call.count];
    krt_call given{};
    given.count = u16(call.count);
    // Texts of 10 and 20 characters give each of them room for 4100 + 30 = 4130.
    u32 room = 4100;  // of each text, into which the function may put all others
    for (u32 i = 0; i < call.count; ++i)
        if (call.kind(i) == text) room += values[i].size;
    for (u32 i = 0; i < call.count; ++i) {
        krt_value& value = given.argument[i];
        value.kind = call.kind(i);
        if (value.kind == whole) value.whole = values[i].number.whole;
        if (value.kind == real) value.decimal = values[i].number.real;
        if (value.kind != text) continue;
        value.size = room;
        char* copy = run_.texts.take(value.size + 1);
        std::copy_n(values[i].text, values[i].size, copy);
        // Everything behind the text is zeroed, including one byte beyond the size that the
        // function is told, so the copy ends with a 0.
        std::memset(copy + values[i].size, 0, value.size + 1 - values[i].size);
        value.text = reinterpret_cast<uchar*>(copy);
    }
    function.call(given);
    for (u32 i = 0; i < call.count; ++i) {
        // Bit i says that argument i is a variable; the others have no place to write back to.
        // When a number variable is passed twice, both are stored and the later one wins.
        if (!(call.variables >> i & 1)) continue;
        const krt_value& value = given.argument[i];
        Value written = values[i];
        if (value.kind == text) {
            const auto* letters = reinterpret_cast<const char*>(value.text);
            written.text = letters;
            written.size = u32(strnlen(letters, value.size));
            // A text that came back unchanged is not stored again.
            if (view(written) == view(values[i])) continue;
        } else if (value.kind == whole) {
            written.number.whole = value.whole;
        } else {
            written.number.real = value.decimal;
        }
        // Goes through store, so a text is cut to the variable's size and a number to its type.
        store(values[i].variable, values[i].place, written);
    }
    Value result{};
    if (given.result.kind == text) result = text_value(run_, ctext(given.result.text).whole());
    if (given.result.kind == real) result.number.real = given.result.decimal;
    if (given.result.kind == whole) result.number.whole = given.result.whole;
    run_.top -= call.count;
    push() = result;
}

// A value is remembered once a record; asked again for the same one, the answer is the same.
void Machine::remember(Op op, u32 number)
{
    Memory& memory = run_.memories[number];
    Value& value = top();
    // With "A" in record 1 and "B" in record 2, the first call of record 2 moves "A" to last, and
    // changed gives 1. Further calls in record 2 move nothing. In the very first record has_last
    // is still false, so nothing counts as changed unless everything does.
    const bool is_new = memory.record != run_.record_number;
    if (is_new) {
        memory.has_last = memory.has_present;
        memory.last = std::exchange(memory.present, std::string(view(value)));
        memory.has_present = true;
        memory.record = run_.record_number;
    } else if (op == Op::remember) {
        // Within one record the latest value replaces the present one, so the next record is
        // compared with that; last stays.
        memory.present = view(value);
    }
    if (op == Op::changed)
        value.number.whole = run_.everything_changed || (memory.has_last && memory.last != memory.present);
    else
        value = text_value(run_, memory.last);
}

// ---- Printing

// Those behind a backslash are signs already.
void Machine::as_signs()
{
    const std::string_view typed = view(top());
    if (typed.find_first_of("{}") == typed.npos) return;
    std::string text;
    for (const char c : typed) {
        // Only braces get a backslash, and only where none stands before them: a{b\} becomes
        // a\{b\}.
        if ((c == '{' || c == '}') && !text.ends_with('\\')) text += '\\';
        text += c;
    }
    top() = text_value(run_, text);
}

// "`        `" says how long a text may be between others on paper. The cells of a file hold all of it.
static std::string without_widths(std::string_view mask)
{
    std::string made;
    for (size_t at = 0; at < mask.size(); ++at) {
        // A width is a backtick, at least one blank and a closing backtick. "A`    `B" becomes
        // "A~B", while a pair without blanks and a single backtick stay as they are.
        const size_t end = mask[at] == '`' ? mask.find_first_not_of(' ', at + 1) : mask.npos;
        const bool is_width = end != mask.npos && end > at + 1 && mask[end] == '`';
        made += is_width ? '~' : mask[at];
        if (is_width) at = end;
    }
    return made;
}

void Machine::mask(u32 count)
{
    const uchar* value[call_arguments] = {};
    // The mask lies below its values, and the deepest value is the first. Places left over stay
    // null.
    for (u32 i = 0; i < count; ++i) value[i] = reinterpret_cast<const uchar*>(run_.stack[run_.top - count + i].text);
    run_.top -= count;
    auto* line = reinterpret_cast<uchar*>(run_.texts.take(item_size));
    *line = 0;
    const uchar* const* v = value;
    const bool has_cells = io_.to_csv || io_.col_mode;
    const std::string mask = has_cells ? without_widths(view(top())) : std::string();
    using_(item_size - 1, has_cells ? mask.c_str() : top().text, line, v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7],
           v[8], v[9], v[10], v[11], v[12], v[13], v[14], v[15], v[16], v[17], v[18], v[19], v[20], v[21], v[22], v[23],
           v[24], v[25], v[26], v[27], v[28], v[29], v[30], v[31], nullptr);
    // The finished line takes the place of the mask on the stack. Like other passing texts it
    // lasts until the next statement.
    top().text = reinterpret_cast<char*>(line);
    top().size = u32(std::strlen(top().text));
}

// The item and its place stand in the data area, where sections that are printed meanwhile put theirs, too.
void Machine::print(u32 mode)
{
    const Value item = pop();
    u16 position[3] = {};  // row, column, and what is read when only one of them is given
    // Item, column and row come off the stack in this order. Mode bits 1 bring a column alone, 2 a
    // column and a row; with 0 the position stays all zeros.
    if (mode & 3) position[1] = u16(pop_whole());
    if ((mode & 3) == 2) position[0] = u16(pop_whole());
    std::memcpy(run_.area() + position_place, position, sizeof position);
    const u32 size = std::min(item.size, item_size - 1);
    std::memcpy(run_.area() + item_place, item.text, size);
    run_.area()[item_place + size] = 0;

    // The print step finds its arguments through offsets into the data area, put in the top three
    // places: column, row and the third number.
    io_.arg_top = return_stack - 3;
    io_.arg_ofs[return_stack - 3] = position_place + 2;
    io_.arg_ofs[return_stack - 2] = position_place;
    io_.arg_ofs[return_stack - 1] = position_place + 4;
    io_.rpt_mode = u16(mode);
    io_.pc = pc_;  // the word with the item's place
    io_.run_mark = 1;
    run_.has_printed = true;
    print_step(get_thread_dbcur(), 0);
    io_.run_mark = 0;
    io_.arg_top = return_stack;
    // Steps over the word with the item's place. pc_ is this machine's own, so a run inside
    // print_step may change io_.pc without harm to it.
    ++pc_;
}

}  // namespace

void (*print_step)(u16, u16) = print_by_library;

void make_current(Run& run, u32 node, DMA address, MMD* record)
{
    // The node takes over the record and lets go of its former one. If a record could not be read,
    // the address becomes 0 as well, so the next follow of the same link tries again.
    run.nodes[node].record.reset(record);
    run.nodes[node].address = record ? address : 0;
}

// The print library runs header, footer and end of the report from inside a print statement, whose place on the page
// must outlive what they print.
void runcode()
{
    Run* run = current_run();
    if (!run || !run->program) return;
    uchar position[6];
    // Six bytes are the three numbers of a print position. They are put back after the nested run,
    // however it ended.
    std::memcpy(position, run->area() + position_place, sizeof position);
    Machine(*run).go();
    std::memcpy(run->area() + position_place, position, sizeof position);
}
