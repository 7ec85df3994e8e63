// Between the prompts of a screen and the slots of its records.
#include "document.h"
#include <cmath>
#include "day_texts.h"
#include "on_file.h"
#include "proposals.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/screen.h"
#include "warned.h"

namespace document
{

void set(u16 prompt_number, ctext text) { fdputf(nullptr, prompt_number, 0, text); }
void set_line(u16 prompt_number, u16 line, ctext text)
{
    fdputf(nullptr, prompt_number, line, text);
    if (is_blank(text)) forget_who_said(prompt_number, line);  // of what comes there next
}

void set_link(u16 prompt_number, u16 line, ctext text, DMA link)
{
    set_line(prompt_number, line, text);
    rlput(nullptr, prompt_number, line, link);
}

void set_name(u16 prompt_number, u16 line, MMD* name)
{
    set_link(prompt_number, line, fdget(name, rec::name::id, 1), name->MMD_RCD->RCD_mlDMA);
}

Record keep_name(u16 dbcur, u16 prompt_number, DMA before)
{
    Record name(rcredf(dbcur, before, gbl->namefile[dbcur]));
    set_link(prompt_number, 0, name ? fdget(name, rec::name::id, 1) : ctext(""), before);
    return name;
}

void bring_name(u16 prompt_number, u16 line, MMD* name, u16 role)
{
    set_name(prompt_number, line, name);
    show_name_notes(name->MMD_RCD->RCD_mlDMA, role);
}

const uchar* text_of(u16 prompt_number, u16 line) { return fdget(nullptr, prompt_number, line); }

std::string text_in(MMD* record, int field, u16 line) { return std::string(ctext(fdget(record, field, line)).line()); }
std::vector<std::string> texts_in(MMD* record, int field)
{
    std::vector<std::string> texts;
    for (u16 line = 1, last = fdlin(record, field); line <= last; ++line) texts.push_back(text_in(record, field, line));
    return texts;
}

std::string short_date(u16 day) { return day_with_slashes(day); }

std::string listed_amount(i64 cents, const char* picture)
{
    uchar digits[32], text[40];
    return reinterpret_cast<const char*>(using_(39, picture, text, s8dtb(cents, digits, 31), nullptr));
}

void show_mode(u16 prompt_number, const char* mode)
{
    set(prompt_number, mode);
    prompt(PF_VALUE, prompt_number);
}

// Whoever is sent back to what he has just typed sees it again before anything is filed.
void go_to(PWS* pws, u16 prompt_number, u16 line)
{
    const bool is_refused = prompt_number == pws->G_prompt && line == pws->G_fldlin;
    if (is_refused && (pws->G_action == EXIT_KEY || pws->G_action == EXIT_PRESS)) stop_funcs();
    pws->G_prompt = prompt_number;
    pws->G_fldlin = line;
    pws->G_control |= GC_STAY;
}

bool take_star(PWS* pws)
{
    if (pws->G_action != EXIT_CHAR || pws->G_lastkey != KEY_STAR) return false;
    cpcat(2049, pws->G_kout, "*", nullptr);
    pws->G_action = EXIT_ENTER;
    return true;
}

void hold_refused_entry(PWS* pws)
{
    if (pws->G_control & GC_STAY) stop_funcs();
}

Box ticked_box(const PWS* pws)
{
    const bool by_key = pws->G_action == EXIT_CHAR || pws->G_action == EXIT_KEY;
    return by_key ? Box{pws->G_prompt, pws->G_fldlin} : Box{pws->G_last_mouse_prompt, pws->G_last_mouse_line};
}

void hold_warned_entry(PWS* pws) { pws->G_12control |= GC12_WARNED; }

bool lacks_link(u16 prompt_number, u16 line)
{
    if (!on_screen(prompt_number) || is_blank(text_of(prompt_number, line))) return false;
    const DMA link = rlget(nullptr, prompt_number, line);
    return !link || !krt_is_on_file(krt_pws()->G_dbapl, link);  // another user may have deleted it meanwhile
}

GL account_at(u16 prompt_number, u16 line)
{
    GL account{};
    DMA* const parts[] = {&account.gl, &account.pc1, &account.pc2, &account.pc3, &account.pc4};
    for (u16 i = 0; i < std::size(parts); ++i) {
        *parts[i] = rlget(nullptr, u16(prompt_number + i), line);
        if (i && !*parts[i]) break;
    }
    account.job = rlget(nullptr, u16(prompt_number + 5), line);
    return account;
}

void put_account(u16 prompt_number, u16 line, const GL& account)
{
    const DMA parts[] = {account.gl, account.pc1, account.pc2, account.pc3, account.pc4, account.job};
    for (u16 i = 0; i < std::size(parts); ++i) rlput(nullptr, u16(prompt_number + i), line, parts[i]);
}

void put_account(u16 prompt_number, u16 line, const GL& account, ctext text)
{
    set_line(prompt_number, line, text);
    put_account(prompt_number, line, account);
}

void set_account(u16 prompt_number, u16 line, const GL& account)
{
    uchar text[201];
    GL known = account;  // what was deleted since it was filed is gone from text and links alike
    dspaccount(&known, text, sizeof text);
    put_account(prompt_number, line, known, text);
}

GL account_set_by(MMD* company, std::initializer_list<const char*> settings)
{
    GL account{};
    uchar text[100];
    for (const char* const setting : settings)
        if (!account.gl && get_pref(company, 0, setting, text)[0]) defaccount(text, &account);
    return account;
}

GL company_account(MMD* company, int line)
{
    GL account{};
    if (!company) return account;  // null would be the screen
    account.gl = rlget(company, rec::company::accounts, u16(line));
    account.pc1 = rlget(company, rec::company::accounts, u16(line + 1));
    return account;
}

std::string account_text(const GL& account)
{
    uchar text[201];
    GL copy = account;
    return reinterpret_cast<const char*>(dspaccount(&copy, text, sizeof text));
}

void show_account(MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    GL account;
    GetSubrelGL(0, record, relation, 1, &account, nullptr);
    if (account.gl || account.pc1 || account.job) set_account(prompt_number, 0, account);
}

void store_account(MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    const GL account = account_at(prompt_number, 0);
    PutSubrelGL(0, record, relation, 1, &account);
}

// A key was held down, or a scanner typed. A thousand lines of it still have a sum.
static constexpr i64 most = std::numeric_limits<i64>::max() / 1000;

i64 share(i64 part, i64 factor, i64 divisor)
{
    i64 value;
    if (!divisor) return 0;
    if (!__builtin_mul_overflow(part, factor, &value)) return s8dvr(&value, divisor);
    const long double exact = static_cast<long double>(part) * factor / divisor;
    return std::abs(exact) < most ? std::llround(exact) : exact < 0 ? -most : most;
}

i64 cents_at(u16 prompt_number, u16 line) { return std::clamp<i64>(s8btd(text_of(prompt_number, line)), -most, most); }

void put_cents(u16 prompt_number, u16 line, Cents amount, ctext zero)
{
    uchar text[32];
    set_line(prompt_number, line, amount ? ctext(s8dtb(amount, text, 31)) : zero);
}

u16 list_of(u16 prompt_number) { return u16(sbtos(fdget(krt_pws()->screenMMD, rec::screen::group, prompt_number))); }

std::vector<u16> columns_of_list(u16 prompt_number)
{
    std::vector<u16> columns;
    const u16 list = list_of(prompt_number);
    for (u16 p = 1; p <= krt_pws()->maxprompt; ++p)
        if (p == prompt_number || (list && list_of(p) == list)) columns.push_back(p);
    return columns;
}

u16 lines_in_list(u16 prompt_number)
{
    u16 lines = 0;
    for (const u16 column : columns_of_list(prompt_number)) lines = std::max(lines, line_count({column, column}));
    return lines;
}

std::vector<LineRun> whole_lines(std::vector<LineRun> runs)
{
    for (const u16 column : columns_of_list(runs[0].first)) {
        const auto holds = [column](const LineRun& run) { return column >= run.first && column <= run.last; };
        if (std::ranges::none_of(runs, holds)) runs.push_back({column, column});
    }
    return runs;
}

// Prompt 1 is the one of all missing labels.
u16 line_count(const LineRun& run) { return krt_lines(nullptr, std::max<u16>(run.first, 2), run.last); }

void clear_line(const LineRun& run, u16 line)
{
    for (u16 p = run.first; p <= run.last; ++p) {
        set_line(p, line, "");
        rlput(nullptr, p, line, 0);
    }
}

// A click leads to the line that was clicked on, wherever that stands once what was typed before is taken.
static void move_clicked(const LineRun& run, u16 from, int by)
{
    PWS* const pws = krt_pws();
    if (pws->G_mouse_prompt >= run.first && pws->G_mouse_prompt <= run.last && pws->G_mouse_line >= from)
        pws->G_mouse_line = u16(pws->G_mouse_line + by);
}

void remove_line(const LineRun& run, u16 line)
{
    move_clicked(run, u16(line + 1), -1);
    for (u16 p = run.first; p <= run.last; ++p) {
        for (const u16 column : {p, proposals_of(p)}) {
            if (fdlin(nullptr, column) >= line) fddel(nullptr, column, line);
            if (rllin(nullptr, column) >= line) rldel(nullptr, column, line);
        }
    }
}

void open_line(const LineRun& run, u16 line)
{
    move_clicked(run, line, 1);
    for (u16 p = run.first; p <= run.last; ++p) {
        for (const u16 column : {p, proposals_of(p)}) {
            if (fdlin(nullptr, column) >= line) fdaddb(nullptr, column, line);
            if (rllin(nullptr, column) >= line) rladdb(nullptr, column, line, 0);
        }
    }
}

void make_room(const LineRun& run, u16 line)
{
    for (u16 p = run.first; p <= run.last; ++p)
        if (rlget(nullptr, p, line) || !is_blank(text_of(p, line))) return open_line(run, line);
}

std::string postal_code_on_paper(const std::string& code)
{
    const bool is_zip = code.find_first_not_of("0123456789") == code.npos;  // other countries have codes of their own
    return is_zip && code.size() > 5 ? code.substr(0, 5) + "-" + code.substr(5) : code;
}

AddressBlock address_of(MMD* name, const char* behind_city, const char* behind_state)
{
    if (!name) return {};
    AddressBlock block{text_in(name, rec::name::full_name), text_in(name, rec::name::address),
                       text_in(name, rec::name::city)};
    const std::string code = postal_code_on_paper(text_in(name, rec::name::postal_code));
    if (block.city.empty()) return block;
    if (const std::string state = text_in(name, rec::name::state); !state.empty()) block.city += behind_city + state;
    if (!code.empty()) block.city += behind_state + code;
    return block;
}

std::string address_line(MMD* name)
{
    const AddressBlock address = address_of(name, ", ", " ");
    std::string text = address.name;
    for (const std::string& part : {address.street, address.city})
        if (!part.empty()) text += ", " + part;
    return text;
}

std::string name_on(u16 address_prompt)
{
    const std::string address = reinterpret_cast<const char*>(text_of(address_prompt));
    return address.substr(0, address.find(','));
}

void show_names(u16 dbcur, MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    for (u16 line = 1; const DMA link = rlget(record, relation, line); ++line) {
        const Record name(rcredf(dbcur, link, gbl->namefile[dbcur]));
        if (name) set_name(prompt_number, line, name);
    }
}

void empty_relation(MMD* record, u16 relation)
{
    while (const u16 last = rllin(record, relation)) rldel(record, relation, last);
}

void store_links(MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    empty_relation(record, relation);
    u16 kept = 0;
    for (u16 line = 1; line <= rllin(nullptr, prompt_number); ++line)
        if (const DMA link = rlget(nullptr, prompt_number, line)) rlput(record, relation, ++kept, link);
}

TypedPrompt::TypedPrompt(PWS* pws, u16 links_behind) : pws_(pws), prompt_(pws->G_prompt), line_(pws->G_fldlin)
{
    if (!prompt_) return;
    // What others have filed since on the other lines of a list is not put back to what it was.
    in_list_ = list_of(prompt_) != 0;
    text_ = in_list_ ? text_in(nullptr, prompt_, line_) : reinterpret_cast<const char*>(fdget(nullptr, prompt_, 0));
    links_.push_back(rlget(nullptr, prompt_, line_));
    for (u16 i = 1; i <= links_behind; ++i) links_.push_back(rlget(nullptr, u16(prompt_ + i), line_));
}

bool TypedPrompt::stands_as_in(MMD* seen) const
{
    if (!prompt_) return true;
    const u16 line = in_list_ ? line_ : u16(0);
    const auto text = [line](MMD* screen, u16 column) {
        const ctext shown(fdget(screen, column, line));
        return std::string(line ? shown.line() : shown.whole());
    };
    const auto has_words = [](const std::string& one) {
        return std::ranges::any_of(one, [](uchar c) { return std::isalpha(c); });
    };
    const std::vector<u16> columns = columns_of_list(prompt_);
    const auto lines_in = [&](MMD* screen) {
        u16 last = 0;
        for (const u16 column : columns) last = std::max(last, fdlin(screen, column));
        return last;
    };
    // Words and links tell what a line is about. Its other figures follow what is delivered, received and paid meanwhile,
    // but once lines have come or gone, they alone may part it from another one that would be taken out in its place.
    const bool figures_tell = pws_->G_action == EXIT_DELETE_LINE && lines_in(seen) != lines_in(nullptr);
    return std::ranges::all_of(columns, [&](u16 column) {
        const std::string before = text(seen, column), now = text(nullptr, column);
        return rlget(seen, column, line_) == rlget(nullptr, column, line_) &&
               (before == now || (column != prompt_ && !figures_tell && !has_words(before) && !has_words(now)));
    });
}

void TypedPrompt::put_back() const
{
    if (!prompt_) return;
    fdput(nullptr, prompt_, in_list_ ? line_ : u16(0), text_.c_str());
    for (size_t i = 0; i < links_.size(); ++i) rlput(nullptr, u16(prompt_ + i), line_, links_[i]);
}

}  // namespace document
