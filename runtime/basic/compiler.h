// Turns the lines of a program into code: statements.cpp, expressions.cpp, calls.cpp, references.cpp.
#pragma once
#include <map>
#include "names.h"
#include "words.h"

struct Typed {  // what an expression leaves on the stack
    program::Type type = program::t_void;
    u32 size = 0;  // of a text its greatest length, as far as that is known
    program::Kind kind() const { return program::kind_of(type); }
};

class Compiler
{
public:
    Compiler(u16 database, std::vector<program::Fault>& faults);
    void add(std::string_view text);
    Typed single(std::string_view text);  // one declaration or expression
    std::shared_ptr<program::Program> finish();

private:
    using Op = program::Op;
    using Type = program::Type;
    using Kind = program::Kind;
    struct Source {  // the line being read, or an expression inside a reference
        std::string text;
        std::vector<Word> words;
        size_t at = 0;
    };
    struct Jump {  // to a label that may stand further down
        u32 word, line;
        std::string label;
    };
    struct Loop {
        bool counts;
        u32 start;
        std::vector<u32> ends, turns;  // words of the jumps that leave it or take the next turn
        u32 variable, counter, step;   // of a counting loop
    };
    struct Target {
        enum { variable, element, system, subfield, field } sort;
        u32 number;
        Typed type;
    };
    enum class Use { value, target, first_letter, is_behind, address };
    struct Place {  // a reference, once its links have been followed
        u32 node;
        Named named;
        std::string file, name, line;
    };
    struct Expanded {  // while the expansion of a derived value is compiled its record is the current one of its file
        std::string file;
        u32 node;
    };

    // words
    const Word& word(size_t ahead = 0) const;
    const Word& take();
    bool take(const char* sign_or_name);
    void expect(const char* sign);
    std::string name(const char* what);

    // code
    u32 here() const { return u32(out_->code.size()); }
    u32 emit(Op op, u32 number = 0);
    void patch(u32 at) { patch(at, here()); }
    void patch(u32 at, u32 target);
    void jump_to_label(Op op, const std::string& label);
    void push(i64 number);
    void push(const std::string& text);
    u32 keep_text(const std::string& text);

    // statements
    void line(const Statements& text);
    bool is_label() const;
    void statements();
    void statement();
    bool is_assignment() const;
    void assign();
    Target target();
    void store(const Target& target, Typed value);
    void declare(Type type);
    u32 declare(const std::string& name, Type type, u32 count, u32 size);
    u32 hidden(Type type);
    void if_();
    void while_();
    void endwhile();
    void for_();
    void next();
    void leave(bool turn);
    void print();
    void printed_value();
    void section(u32 program::Program::*place);

    // expressions
    Typed expression() { return binary(0); }
    Typed binary(int level);
    Typed shortcut(const std::string& sign, Typed left, int level);
    Typed compare(program::Compare how, Typed left, int level);
    Typed calculate(const std::string& sign, Typed left, int level);
    Typed unary();
    Typed primary();
    Typed part_of(Typed text);
    Typed named_value();
    Typed system_value(const std::string& name);
    void convert(Typed& from, Kind to, u32 below = 0);
    void truth(Typed& value, bool opposite = false);
    Typed nested(const std::string& text);
    const program::Variable* variable(const std::string& name) const;

    // calls
    struct Arguments {
        std::vector<Typed> types;
        u32 variables = 0;
    };
    Typed call(const std::string& name);
    bool special(const std::string& name, Typed& result);
    Typed native(program::Native native, const Arguments& given);
    Typed first_letter();
    Typed address();
    Typed text_by_mask();
    Typed exported(const std::string& name);
    u32 number_of(const std::string& name, const krt_export* function);
    Typed member(const std::string& root);
    void argument(Arguments& list, char kind);
    Arguments arguments(const char* kinds);
    void emit_call(Op op, u32 number, const Arguments& list);
    Typed open_select();
    Typed restart();
    Typed temporary_index();
    Typed memory(Op op);
    Typed narrowed(Type type);

    // references
    Typed reference(std::string text, Use use);
    Typed number_of(std::string_view text);
    Typed prompt_value(std::string_view text);
    Place follow(std::string_view text);
    Typed expand(const Place& place);
    Typed first_letter_of_line(const Place& place);
    u32 root(const std::string& file);
    u32 child(u32 parent, i32 relation, const std::string& file);
    void line_of(const Place& place);
    u32 slot(const Place& place);
    Target field_target();

    struct Deeper;
    std::shared_ptr<program::Program> out_;
    std::vector<program::Fault>& faults_;
    Names names_;
    Source source_;
    u32 depth_ = 0, conditions_ = 0, statement_ = 0;
    std::vector<Loop> loops_;
    std::vector<Jump> jumps_;
    std::map<std::string, u32> labels_, variables_, texts_, memories_, functions_;
    std::map<std::string, Type> declared_;         // functions
    std::map<std::string, std::string> sections_;  // their labels
    std::map<i64, u32> numbers_;
    std::vector<Expanded> expanded_;
};
