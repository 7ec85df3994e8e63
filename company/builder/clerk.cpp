// Types into a program's prompts without a window, and answers its questions.
#include "clerk.h"
#include "rights.h"
#include <map>
#include "accounting.h"
#include "screen.h"
#include "rec/doc.h"
#include "rec/screen.h"
#include "rec/item_si.h"

thread_local Answers answers;

// ---- What the clerk reads and answers, in place of boxes

static thread_local bool breaks_off;  // what takes long

static bool note(ctext text)
{
    const std::string told(text.whole());
    answers.told += told + "\n";
    if (told.ends_with("add it now")) return false;  // on a screen that nobody would see
    return !answers.says_yes || answers.says_yes();
}

extern "C" {
[[gnu::visibility("default")]] u16 message(u32, ctext text) { return note(text), u16(0); }
// Without a window no screen opens on which a missing record could be added.
[[gnu::visibility("default")]] u16 noyes(u32, ctext text, u16, u16)
{
    return note(text) && text.whole().find("add it now") == std::string_view::npos;
}
[[gnu::visibility("default")]] u16 yesno(u32, ctext text, u16, u16) { return note(text); }
[[gnu::visibility("default")]] MMD* errmsg(u32, ctext text, u16, u16, ctext, ctext) { return note(text), nullptr; }
[[gnu::visibility("default")]] uchar* query(u32, ctext text, u16, u16, uchar* reply, u32 size, ctext)
{
    note(text);
    return cpn("YES", reply, size);
}
[[gnu::visibility("default")]] uchar qvd(uchar*) { return answers.ending == 'U' ? uchar(0) : uchar(answers.ending); }
[[gnu::visibility("default")]] uchar qud(uchar*) { return answers.ending == 'V' ? uchar(0) : uchar(answers.ending); }
[[gnu::visibility("default")]] uchar qd(uchar*) { return answers.ending == 'D' ? 'D' : 0; }
[[gnu::visibility("default")]] int priv_ok(u32 area, int function, int bits)
{
    // Nobody has this right, nor who files in the background: where periods are strict, they are so for everybody.
    if (Right{area, function} == rights::closed_periods) return false;
    return answers.may ? answers.may(area, function, bits) : bits != RIGHT_LIMITED;
}

// A list is read to its end; the first row is taken, or the one wanted.
[[gnu::visibility("default")]] DMA directory(dirmap* list)
{
    if (list->flags & DIR_SET_UP) answers.rows.clear();
    list->flags &= ~DIR_SET_UP;
    if (!(list->flags & DIR_COMPLETE)) {
        std::string row;
        for (int column = 0; column < list->columns; ++column)
            row += (column ? "|" : "") + std::string(ctext(list->text[column]).line());
        answers.rows.push_back({list->dma, row});
        return 0;
    }
    list->dma = answers.row < answers.rows.size() ? answers.rows[answers.row].first : 0;
    std::atomic_ref<u16>(list->state).fetch_or(DIR_CLOSED);
    return 0;
}
[[gnu::visibility("default")]] u16 in_dir(dirmap* list, DMA value)
{
    return !(list->flags & DIR_SET_UP) &&
           std::any_of(answers.rows.begin(), answers.rows.end(), [value](auto& row) { return row.first == value; });
}

[[gnu::visibility("default")]] ushort ctrlc() { return breaks_off; }

// Nothing is painted, and no prompt is known to be a list whose defaults are only choices.
[[gnu::visibility("default")]] void load_defaults(ushort) {}
[[gnu::visibility("default")]] void prompt(u32, ushort) {}
[[gnu::visibility("default")]] void unhelp() {}
[[gnu::visibility("default")]] void redisplay() {}
[[gnu::visibility("default")]] void vanish(i16, i16) {}
[[gnu::visibility("default")]] void swap_page(ushort) {}
[[gnu::visibility("default")]] void set_menu_text(ctext) {}
}

DMA account_numbered(const char* number)
{
    const u16 company = get_thread_dbcur();
    return find_text(company, gbl->glix1[company], number);
}

// ---- The screen

Clerk::Clerk(const char* program, const char* name) : program_(krt_library_named(program)), screen_(name)
{
    const u16 company = get_thread_dbcur();
    pws_ = CreatePWS(nullptr);
    raise_use(pws_);
    pws_->G_dbapl = company;
    sit_down();
    screen(SCREEN_BY_NAME | SCREEN_LOAD_ONLY, 1, 0, name);
    cpn(name, pws_->ScreenName, 80);
    if (!pws_->maxprompt) pws_->maxprompt = fdlin(pws_->screenMMD, rec::screen::label);
    pws_->screenRCD = rctmp();
    pws_->G_prompt = pws_->G_fldlin = 1;
    press(program_->exports[0].name);  // starts the screen
}

Clerk::~Clerk() { lower_use(pws_); }

void Clerk::sit_down() const
{
    PutPWS(pws_);
    set_thread_dbcur(pws_->G_dbapl);
}

static bool is_of_plant(const std::string& screen)
{
    return screen == "PROCESS" || screen == "RECEIVER" || screen == "COMPOSE";
}

document::kept_static& Clerk::block() const
{
    void* const block = screen_ == "CD"                       ? static_cast<void*>(pws_->cds)
                        : screen_ == "CR"                     ? static_cast<void*>(pws_->crs)
                        : screen_ == "PO"                     ? static_cast<void*>(pws_->pos)
                        : screen_ == "SI" || screen_ == "POS" ? static_cast<void*>(pws_->sis)
                        : screen_ == "JOB"                    ? static_cast<void*>(pws_->jobs)
                        : screen_ == "SO"                     ? static_cast<void*>(pws_->sos)
                        : screen_ == "QUOTE"                  ? static_cast<void*>(pws_->qus)
                        : screen_ == "PI"                     ? static_cast<void*>(pws_->pis)
                        : screen_ == "CUSTNOTES"              ? static_cast<void*>(pws_->arms)
                        : screen_ == "VENDNOTES"              ? static_cast<void*>(pws_->apms)
                        : screen_ == "TIMETICKET"             ? static_cast<void*>(pws_->tts)
                        : screen_ == "INVENTORY"              ? static_cast<void*>(pws_->Varietybook)
                        : screen_ == "LOT"                    ? static_cast<void*>(pws_->Lotbook)
                        : is_of_plant(screen_)                ? static_cast<void*>(pws_->Conditioning)
                                                              : static_cast<void*>(pws_->gjs);
    return *static_cast<document::kept_static*>(block);
}

MMD* Clerk::index() const
{
    const u16 company = pws_->G_dbapl;
    return screen_ == "CD"                              ? gbl->cdix1[company]
           : screen_ == "CR"                            ? gbl->crix1[company]
           : screen_ == "PO"                            ? gbl->poix1[company]
           : screen_ == "SI"                            ? gbl->siix1[company]
           : screen_ == "SO" || screen_ == "QUOTE"      ? gbl->soix1[company]
           : screen_ == "CUSTNOTES" || screen_ == "POS" ? gbl->siix1[company]
           : screen_ == "PI" || screen_ == "VENDNOTES"  ? gbl->piix1[company]
           : screen_ == "INVENTORY"                     ? gbl->invix1[company]
           : screen_ == "LOT"                           ? gbl->lotix1[company]
           : is_of_plant(screen_)                       ? gbl->procix1[company]
                                                        : gbl->gjix1[company];
}

void Clerk::run(const char* function)
{
    const auto* end = program_->exports + program_->count;
    const auto* entry =
        std::find_if(program_->exports, end, [&](const krt_export& e) { return !cmpb(e.name, function); });
    if (entry == end) {
        std::printf("%s has no function %s\n", program_->name, function);
        std::exit(2);
    }
    const Step step;
    entry->fn();
}

void Clerk::press(const char* function, u16 key)
{
    sit_down();
    pws_->G_control &= ~(GC_STAY | GC_CHANGED);
    pws_->G_action = EXIT_KEY;
    pws_->G_lastkey = key;
    const Keep usual(answers.says_yes);
    if (!std::strcmp(function, "clear")) answers.says_yes = nullptr;  // whoever clears means it
    run(function);
}

void Clerk::type(const char* label, u16 line, const std::string& text, const char* function)
{
    sit_down();
    const u16 at = prompt(label);
    pws_->G_prompt = at;
    pws_->G_fldlin = line;
    cpn(fdget(nullptr, at, line), pws_->G_old_kout, 2049);
    cpn(text.c_str(), pws_->G_kout, 2049);
    fdputf(nullptr, at, line, pws_->G_kout);
    pws_->G_control &= ~GC_STAY;
    pws_->G_control |= GC_CHANGED;
    pws_->G_action = EXIT_ENTER;
    pws_->G_lastkey = KEY_ENTER;
    pws_->l_flag = ED_TOUCHED;
    answers.told += std::string(label) + "." + std::to_string(line) + " = " + text + "\n";
    KRT_get_global()->G_rckav = RES_CHANGED;
    if (function) run(function);
    const bool selects = screen_.ends_with("PICK");  // no record is held while lines are changed there
    if (pws_->G_control & GC_CHANGED && !selects) run("did_it_change");
    pws_->G_control &= ~GC_CHANGED;
}

void Clerk::click(const char* label, u16 line, const char* function)
{
    sit_down();
    pws_->G_prompt = pws_->G_last_mouse_prompt = prompt(label);
    pws_->G_fldlin = pws_->G_last_mouse_line = line;
    pws_->G_action = EXIT_RELEASE;
    answers.told += std::string(label) + "." + std::to_string(line) + " clicked\n";
    run(function);
}

void Clerk::sign(const char* label, u16 line, char typed, const char* function)
{
    sit_down();
    pws_->G_prompt = prompt(label);
    pws_->G_fldlin = line;
    pws_->G_control &= ~(GC_STAY | GC_CHANGED);
    pws_->G_action = EXIT_CHAR;
    pws_->G_lastkey = u8(typed);
    answers.told += std::string(label) + "." + std::to_string(line) + " " + typed + "\n";
    run(function);
}

// The functions run while the line still stands; the screen then takes it out of all columns.
void Clerk::delete_line(const char* label, u16 line, const char* function)
{
    sit_down();
    pws_->G_prompt = prompt(label);
    pws_->G_fldlin = line;
    pws_->G_control &= ~(GC_STAY | GC_CHANGED);
    pws_->G_action = EXIT_DELETE_LINE;
    pws_->G_lastkey = KEY_ENTER;
    answers.told += "line " + std::to_string(line) + " taken out\n";
    run(function);
    for (const u16 column : document::columns_of_list(prompt(label)))
        document::remove_line({column, column}, pws_->G_fldlin);
}

// The search behind it is broken off: it would read all documents on file.
void Clerk::wait_for_filing(const char* next) const
{
    using Next = MMD*(u16 dbcur, u16 restart);
    const Keep keeps(breaks_off, true);
    fremod(reinterpret_cast<Next*>(krt_find(program_->name, next))(0, 1));
}

void Clerk::show(const std::string& number)
{
    press("clear");
    if (screen_.ends_with("NOTES")) {  // credit and debit memos have a mode each
        const Record memo(rcred(pws_->G_dbapl, find_text(pws_->G_dbapl, index(), number.c_str())));
        press(fixget<u16>(memo, rec::item_si::status) & rec::doc::f_debit_memo ? "start_dr" : "start_cr");
    }
    type("NO", 1, number,
         screen_ == "PO" || screen_ == "SO" || screen_ == "QUOTE" || screen_ == "GROWER CONTRACT" ? "order"
         : screen_ == "SI" || screen_ == "POS" || screen_ == "PI" || screen_.ends_with("NOTES")   ? "invoice"
         : screen_ == "TIMETICKET"                                                                ? "names"
                                                                                                  : "number");
}

// ---- What stands there

u16 Clerk::prompt(const char* label) const
{
    sit_down();
    if (std::isdigit(u8(*label))) return u16(std::atoi(label));
    const WithBits quiet(pws_->G_5control, GC5_QUIET_LABELS);
    static const std::map<std::string, const char*> numbers = {
        {"PO", "PO"},    {"GROWER CONTRACT", "PO"}, {"SI", "SI"},        {"SO", "SO"},         {"PI", "PI"},
        {"QUOTE", "QN"}, {"CUSTNOTES", "SI"},       {"VENDNOTES", "PI"}, {"TIMETICKET", "NM"}, {"POS", "SI"},
        {"JOB", "NU"},   {"PROCESS", "PN"},         {"RECEIVER", "PN"},  {"COMPOSE", "PN"}};
    const auto number = cmpb(label, "NO") ? numbers.end() : numbers.find(screen_);
    const u16 found = pmtlbl(number == numbers.end() ? label : number->second);
    return found > 1 ? found : u16(0);
}

std::string Clerk::text(const char* label, u16 line) const
{
    const u16 at = prompt(label);
    return std::string(ctext(fdget(nullptr, at, line)).line());
}
i64 Clerk::cents(const char* label, u16 line) const { return s8btd(text(label, line).c_str()); }
DMA Clerk::link(const char* label, u16 line, u16 behind) const
{
    const u16 at = prompt(label);
    return rlget(nullptr, u16(at + behind), line);
}
