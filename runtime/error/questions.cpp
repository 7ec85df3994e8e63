// Questions: a box that waits for its answer.
#include "error.h"
#include "print.h"
#include "unseen.h"
#include "waiting_events.h"
#include "screen.h"
#include "keyentry.h"

namespace
{

bool comes_by_itself(const PWS* pws)  // as a screen starts, or while its user thinks
{
    const u16 exit = pws->aux_inp.exit_code;
    return exit == EXIT_START || exit == EXIT_IDLE;
}

// Such a box answers no key: what has been typed by then is meant for the fields behind it.
class TypedForFields
{
public:
    explicit TypedForFields(PWS* pws) : pws_(pws)
    {
        if (comes_by_itself(pws) && !(pws->G_2control & GC2_CLOSE_ASKED)) typed_ = take_typed_ahead(pws);
    }
    ~TypedForFields() { put_in_front(pws_, std::move(typed_)); }
    TypedForFields(const TypedForFields&) = delete;
    TypedForFields& operator=(const TypedForFields&) = delete;

private:
    PWS* pws_;
    std::vector<InputEvent> typed_;
};

// A question can come up in the middle of a field: what the editor keeps of it must be the same afterwards.
class InputState
{
public:
    explicit InputState(PWS* pws)
        : pws_(pws),
          kept_{pws->l_beg,
                pws->l_flag,
                pws->l_edit,
                pws->l_lenkout,
                pws->l_chr,
                pws->l_filchr,
                {},
                pws->G_want_mouse_msg,
                pws->input_thread,
                pws->aux_inp.exit_code,
                pws->aux_inp.exit_detail,
                pws->inps->current_inp,
                pws->G_prompt,
                pws->G_fldlin}
    {
        cpbuf(pws->l_date, kept_.date, sizeof kept_.date);
        pws->input_thread = GetCurrentThreadId();  // the screen's own thread may be waiting for keys, too
    }
    ~InputState()
    {
        pws_->l_beg = kept_.beg;
        pws_->l_flag = kept_.flag;
        pws_->l_edit = kept_.edit;
        pws_->l_lenkout = kept_.length;
        pws_->l_chr = kept_.chr;
        pws_->l_filchr = kept_.fill;
        cpbuf(kept_.date, pws_->l_date, sizeof kept_.date);
        pws_->G_want_mouse_msg = kept_.mouse;
        pws_->input_thread = kept_.thread;
        pws_->aux_inp.exit_code = kept_.exit;
        pws_->aux_inp.exit_detail = kept_.detail;
        pws_->inps->current_inp = kept_.field;
        pws_->G_prompt = kept_.prompt;
        pws_->G_fldlin = kept_.line;
    }
    InputState(const InputState&) = delete;
    InputState& operator=(const InputState&) = delete;

private:
    PWS* pws_;
    struct {
        u16 beg, flag, edit, length;
        uchar chr, fill, date[12];
        u16 mouse;
        u32 thread;
        u16 exit;
        i16 detail;
        INP* field;
        u16 prompt, line;
    } kept_;
};

bool stopped(const PWS* pws) { return gbl->quit == 3 || pws->G_2control & GC2_STOP; }

u16 next_key(PWS* pws)
{
    static uchar nothing[4];
    INP field{};
    field.picture = field.value = field.allowed_chars = field.exit_chars = field.key_map = nothing;
    pws->G_want_mouse_msg = 1;  // the box looks after the mouse itself
    const u16 key = getachar(&field);
    if (pws->DC_lock_id == GetCurrentThreadId()) {
        pws->DC_lock_id = 0;
        pf_lock_free(&pws->DC_lock);
    }
    return key;
}

constexpr u16 mouse_down = 501, mouse_up = 504, mouse_double = 507, first_mouse = 501, last_mouse = 531;

u16 button_under_pointer(const PWS* pws)
{
    for (u16 i = 0; i < std::size(pws->buttons); ++i) {
        if (!pws->buttons[i]) continue;
        const pcoord& face = *get_button_xyz(u16(1000 + i));
        const i32 x = pws->G_mouse_x - face.x, y = pws->G_mouse_y - face.y;
        if (face.w && x >= 0 && y >= 0 && x < face.w && y < face.d) return u16(1000 + i);
    }
    return 0;
}

u16 show_button(PWS* pws, u16 handle, u16 state)  // answers its key
{
    const InsideBox inside(pws);
    BS face{};
    face.handle = handle;
    face.state = state;
    return button(&face);
}

// What was typed or clicked before the box stood there was meant for the fields under it.
constexpr u16 made_before = 0x80;  // beside the bits of Ctrl, Shift and Alt
void mark_waiting(PWS* pws, bool as_earlier)
{
    const LockWord lock(pws->key_lock);
    for (u16 n = 0; n < pws->kput_ptr; ++n)
        pws->kctrl_buf[n] = u16((pws->kctrl_buf[n] & ~made_before) | (as_earlier ? made_before : 0));
}

// Who files is asked only if there is something to be read. What an entry or another key asks he knows, and may have
// answered already.
bool was_filing(const PWS* pws)
{
    const u16 key = pws->G_lastkey;
    return key == KEY_FILE || key == KEY_FILE_STAY || key == KEY_FILE_CTRL || key == KEY_FILE_COPY;
}

// What has only one answer asks nothing: it holds whoever types on until he has read it.
bool is_to_be_read(std::string_view letters) { return letters.size() == 1; }

// What the till's scanner reads begins with a character of its own, or at a counter it is known by its Enter: elsewhere
// people type ahead. Empty: somebody has pressed a key.
std::vector<InputEvent> take_scan(PWS* pws, u16 first)
{
    constexpr u32 ms_between_keys = 60, ms_of_bare_code = 500;
    const u16 lead = uchar(scan_lead_of(pws->ptrs));
    const bool is_led = first == lead;
    if (!lead || !is_text(first) || (!is_led && !pws->ptrs->scanned_column)) return {};
    std::vector<InputEvent> code{{first, u16(pws->kctrl & 7)}};
    const std::vector<InputEvent> rest =
        is_led ? rest_of_code(pws) : rest_of_code(pws, ms_between_keys, ms_of_bare_code);  // or a key is held down
    code.insert(code.end(), rest.begin(), rest.end());
    if (is_led || code.back().bits & KEY_ENDS_CODE) return code;
    code.erase(code.begin());
    put_in_front(pws, std::move(code));
    return {};
}

class Question
{
public:
    Question(PWS* pws, Notice& notice, ctext letters)
        : pws_(pws),
          notice_(notice),
          letters_(letters.line()),
          wants_rest_(is_to_be_read(letters_) ||
                      ((notice.choices.size() > 1 || !letters_.empty()) && (was_filing(pws) || comes_by_itself(pws))))
    {
        show();
    }
    ~Question()
    {
        remove_buttons();
        put_in_front(pws_, std::move(let_go_));
        mark_waiting(pws_, false);
    }

    u16 answer()
    {
        for (;;) {
            if (!shown_) return KEY_ESC;
            const u16 key = next_key(pws_);
            if (stopped(pws_)) return KEY_ESC;
            if (pws_->G_hlpmsgMMD != shown_) {  // another box came between
                remove_buttons();
                show();
                continue;  // the key was for that one
            }
            if (const u16 given = key >= first_mouse && key <= last_mouse ? mouse(key) : typed(key)) return given;
        }
    }

private:
    void show()
    {
        mark_waiting(pws_, true);
        shown_ = show_box(pws_, notice_);
        if (shown_) buttons_ = add_buttons(pws_, shown_, notice_);
        fingers_.go_on();
    }

    void remove_buttons()
    {
        for (const u16 handle : buttons_)
            if (handle) kill_button(handle);
        buttons_.clear();
    }

    u16 preset() const { return notice_.choices.empty() ? u16(KEY_ENTER) : notice_.choices[notice_.preset].key; }

    bool is_early() const { return pws_->kctrl & made_before || (wants_rest_ && !fingers_.rest()); }

    u16 let_fall()
    {
        fingers_.let_fall();
        return 0;
    }

    // A click beside the box puts a notice away, but it answers no question. A release whose press came before the
    // question was there is none of ours: it goes back to the screen when "File" or another key was pressed there.
    u16 mouse(u16 event)
    {
        if (event == mouse_up && !any_press_ && is_push_button(record_of(pws_, clicked_)))
            let_go_.push_back({event, 0, pws_->G_mouse_x, pws_->G_mouse_y});
        any_press_ = any_press_ || event == mouse_up || event == mouse_down || event == mouse_double;
        if (is_early()) return 0;
        if (event == mouse_double && !was_pressed_) return 0;  // it has called the box up
        if (event == mouse_down || event == mouse_double) {
            pressed_ = was_pressed_ = true;
            down_ = button_under_pointer(pws_);
            if (down_) show_button(pws_, down_, 3);
            return 0;
        }
        if (event != mouse_up || !std::exchange(pressed_, false)) return 0;
        if (!down_) return notice_.choices.size() > 1 || !letters_.empty() ? u16(0) : preset();
        const u16 released = button_under_pointer(pws_), key = show_button(pws_, down_, 1);
        return released == std::exchange(down_, u16(0)) ? key : u16(0);
    }

    // The next customer's goods are meant for the fields: they put a notice away, but answer no question, and what needs
    // attention is still to be read.
    u16 typed(u16 key)
    {
        const bool only_tells = notice_.choices.size() <= 1 && letters_.empty() && !(notice_.flags & MSGF_ATTENTION);
        if (std::vector<InputEvent> scan = take_scan(pws_, key); !scan.empty()) {
            if (!only_tells) scan = that_waited(std::move(scan));
            let_go_.insert(let_go_.end(), scan.begin(), scan.end());
            return only_tells ? preset() : u16(0);
        }
        // Nobody can tell whether it was meant for the field, the next one or this.
        if (key && wants_rest_ && is_early()) return let_fall();
        if (notice_.choices.empty() && letters_.empty()) return key;
        if (key == KEY_ESC || key == KEY_QUIT) return KEY_ESC;
        if (key == KEY_ENTER) return preset();
        const u16 letter = key < 256 ? u16(std::toupper(key)) : key;
        if (letter < 256 && letters_.find(char(letter)) != letters_.npos) return letter;
        for (const Choice& choice : notice_.choices)
            if (choice.key == letter) return letter;
        if (notice_.choices.size() == 1 && key == ' ') return preset();
        if (notice_.choices.size() > 1 && (key == KEY_LEFT || key == KEY_RIGHT || key == KEY_TAB))
            move(key == KEY_LEFT);
        if (!is_text(key)) return 0;
        wants_rest_ = true;  // it was for the fields, and so is the Enter behind it
        return let_fall();
    }

    void move(bool back)
    {
        const u32 count = u32(notice_.choices.size());
        notice_.preset = (notice_.preset + (back ? count - 1 : 1)) % count;
        remove_buttons();
        buttons_ = add_buttons(pws_, shown_, notice_);
    }

    PWS* pws_;
    Notice& notice_;
    std::string letters_;
    bool wants_rest_;  // of the fingers, as what filing asks does, or a box under which somebody types
    Fingers fingers_{pws_};
    MMD* shown_ = nullptr;
    std::vector<u16> buttons_;
    bool pressed_ = false, was_pressed_ = false;
    bool any_press_ = false;          // also one that was made before
    std::vector<InputEvent> let_go_;  // pieces that were scanned, and a click's end
    const u16 clicked_ = pws_->G_mouse_prompt;
    u16 down_ = 0;
};

bool is_agreed(ctext question)
{
    const std::vector<std::string>& agreed = krt_hearing()->agreed;
    return std::any_of(agreed.begin(), agreed.end(), [&](const std::string& words) {
        return question.whole().find(words) != std::string_view::npos;
    });
}

// "... is not filed: Total is zero", and not "- file anyway": that notice has no buttons.
void refuse(Hearing& heard, const std::string& question)
{
    heard.refused = question;
    heard.said += question.substr(0, question.ends_with(" anyway") ? question.rfind(" - ") : question.npos) + "\n";
}

u16 yes_or_no(u32 flags, ctext text, u16 row, u16 col, bool preset)
{
    if (Hearing* const heard = krt_hearing()) {
        const bool yes = is_agreed(text);
        if (!yes) refuse(*heard, words_of(text));
        return yes;
    }
    write_log(flags, text);
    PWS* pws = screen_of_thread();
    if (is_quiet(pws)) return preset;
    Notice box = notice(flags, text);
    if (flags & (MSGF_PLACED | MSGF_PIXELS))
        place(pws, box, row, col);
    else
        box.keeps_aside = true;  // what is asked about stays in sight
    box.choices = {{'Y', "Yes"}, {'N', "No"}};
    box.preset = preset ? 0 : 1;
    pws->G_yesno = preset;
    const WithBits shown(pws->G_2control, GC2_YESNO_SHOWN), waits(pws->G_8control, GC8_QUESTION_WAITS);
    const bool yes = ask(pws, box) == 'Y';
    pws->G_yesno = yes ? 'Y' : 'N';
    return yes;
}

// ---- typed answers

// "Name: ~        " asks for a text in the place of the blanks. A sign "*" stands for the place of a letter.
u32 take_place(std::string& text, u32 size)
{
    size_t mark = text.find('~');
    if (mark == text.npos) {
        const size_t last = text.find_last_not_of(" *");
        mark = last == text.npos ? text.size() : last + 1;
        if (text.find('*', mark) == text.npos) mark = text.size();
    }
    const u32 blanks = u32(text.size() - mark);
    text.erase(mark);
    return std::min(size, std::max(blanks, 20u));
}

bool only_capitals(std::string_view letters)
{
    return letters.find_first_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ") != letters.npos &&
           std::none_of(letters.begin(), letters.end(), [](char c) { return c >= 'a' && c <= 'z'; });
}

struct Entry {
    std::vector<uchar> value;
    std::string picture, allowed;
    u32 options = 0;
};

// The buttons beside what is typed, for whoever holds the mouse.
class AnswerButtons
{
public:
    AnswerButtons(PWS* pws, const MMD* shown, const Notice& box) : pws_(pws), handles_(add_buttons(pws, shown, box)) {}
    ~AnswerButtons()
    {
        for (const u16 handle : handles_)
            if (handle) kill_button(handle);
    }
    AnswerButtons(const AnswerButtons&) = delete;
    AnswerButtons& operator=(const AnswerButtons&) = delete;

    u16 key_of(u16 exit_code)  // 0 = none was pressed and let go
    {
        if (exit_code == EXIT_PRESS) {
            down_ = button_under_pointer(pws_);
            if (down_) show_button(pws_, down_, 3);
        }
        if (exit_code != EXIT_RELEASE || !down_) return 0;
        const u16 released = button_under_pointer(pws_), key = show_button(pws_, down_, 1);
        return released == std::exchange(down_, u16(0)) ? key : u16(0);
    }

private:
    PWS* pws_;
    const std::vector<u16> handles_;
    u16 down_ = 0;
};

// Runs the field editor in the box until it ends with an answer; false = given up.
bool type_answer(PWS* pws, const Notice& box, Entry& entry, AnswerButtons& buttons)
{
    uchar none[4] = {};
    pcolor colours{};
    colours.rgb_fill = colours.rgb_bottom = colours.rgb_top = colours.rgb_edit_fill = 0xFFFFFF;
    colours.rgb_text = colours.rgb_text_hi = 0x292521;
    pcoord place{};
    place.x = u16(box.input.left);
    place.y = u16(box.input.top);
    place.w = u16(box.input.right - box.input.left);
    place.d = u16(box.input.bottom - box.input.top);
    place.font_size = uchar(gbl->G_font_size);
    const WithBits over(pws->G_8control, GC8_HELP_UNPROTECTED);
    const std::vector<uchar> proposed = entry.value;
    for (;;) {
        INP field{};
        field.picture = reinterpret_cast<uchar*>(entry.picture.data());
        field.value = entry.value.data();
        field.allowed_chars = reinterpret_cast<uchar*>(entry.allowed.data());
        field.exit_chars = field.key_map = none;
        field.options = entry.options;
        field.text_limit = i32(entry.value.size());
        field.xyz = &place;
        field.rgb = &colours;
        pws->G_want_mouse_msg = 1;
        keyentry(&field);
        if (stopped(pws) || field.exit_code == EXIT_ESC) return false;
        if (field.exit_code == EXIT_KEY && field.exit_detail == KEY_QUIT) return false;
        if (field.exit_code == EXIT_ENTER || field.exit_code == EXIT_NEXT || field.exit_code == EXIT_CHAR) return true;
        if (pws->G_hlpmsgMMD == nullptr) return false;
        if (const u16 key = buttons.key_of(field.exit_code)) return key == KEY_ENTER;
        if (entry.value != proposed) entry.options |= PA_KEEP_CURSOR;  // else it stays marked, and is typed over
    }
}

// "Void, Delete or Quit (V D Q)": the words behind the letters, for whoever holds the mouse. Empty if one lacks them.
std::vector<std::string> words_of_letters(std::string_view text, std::string_view letters)
{
    std::vector<std::string> words;
    for (const char letter : letters) {
        for (size_t at = 0; at < text.size() && text[at] != '('; ++at) {
            if (text[at] != letter || (at && std::isalpha(uchar(text[at - 1])))) continue;
            size_t end = at;
            while (end < text.size() && std::isalpha(uchar(text[end]))) ++end;
            if (end - at < 2) continue;
            words.emplace_back(text.substr(at, end - at));
            break;
        }
    }
    if (words.size() != letters.size() || words.size() < 2) words.clear();
    return words;
}

// The caller brings the buttons, at places of its own; the box is laid around them.
u16 ask_with_buttons(PWS* pws, Notice& box, ctext letters)
{
    RECT window{};
    GetClientRect(pws->app_handle, &window);
    MMD* picture = pshpop(0, nullptr, 0, 0, window.right, window.bottom);
    const auto before = std::to_array(pws->buttons);
    pws->G_button_callback();
    RECT all{INT32_MAX, INT32_MAX, 0, 0};
    for (u16 i = 0; i < before.size(); ++i) {
        if (!pws->buttons[i] || pws->buttons[i] == before[i]) continue;
        const pcoord& face = *get_button_xyz(u16(1000 + i));
        all = {std::min<i32>(all.left, face.x), std::min<i32>(all.top, face.y),
               std::max<i32>(all.right, face.x + face.w), std::max<i32>(all.bottom, face.y + face.d)};
    }
    pshpop(1, picture, 0, 0, 0, 0);
    if (all.right) box.around = all;
    return ask(pws, box, letters);
}

// A list that this screen is still filling stands over it, and waits for the rest. It makes way for what is asked.
class InFrontOfList
{
public:
    explicit InFrontOfList(PWS* pws) : pws_(pws), list_(pws->childPWS)
    {
        if (!is_open() || cmpb(list_->ScreenName, "DIRECTORY")) {
            list_ = nullptr;
            return;
        }
        for (u32 ms = 0; ms < 500 && is_open() && !list_->app_handle; ++ms)
            Sleep(1);  // it would come over the question
        if (gbl->cur_displayPWS == list_) bring(pws);
    }
    ~InFrontOfList()
    {
        if (is_open() && gbl->cur_displayPWS == pws_) bring(list_);
    }
    InFrontOfList(const InFrontOfList&) = delete;
    InFrontOfList& operator=(const InFrontOfList&) = delete;

private:
    static void bring(PWS* screen) { post_message(screen->app_handle, screen, WM_COMMAND, HOST_FORWARD, 0); }
    bool is_open() const { return list_ && pws_->childPWS == list_ && !(list_->G_9control & GC9_TEARDOWN); }

    PWS* pws_;
    PWS* list_;
};

}  // namespace

u16 ask(PWS* pws, Notice& notice, ctext letters)
{
    const InFrontOfList in_front(pws);
    const TypedForFields typed(pws);
    const InputState state(pws);
    u16 key;
    {
        Question question(pws, notice, letters);
        if (notice.flags & MSGF_BUTTONS && pws->G_button_callback) {
            const InsideBox inside(pws);
            pws->G_button_callback();
        }
        key = question.answer();
    }
    pws->l_keyhit = i16(key);
    if (!(notice.flags & MSGF_ERROR) || !notice.choices.empty()) unhelp();
    return key;
}

u16 noyes(u32 flags, ctext text, u16 row, u16 col) { return yes_or_no(flags, text, row, col, false); }
u16 yesno(u32 flags, ctext text, u16 row, u16 col) { return yes_or_no(flags, text, row, col, true); }

uchar* query(u32 flags, ctext text, u16 row, u16 col, uchar* reply, u32 size, ctext allowed)
{
    PWS* pws = screen_of_thread();
    const std::string given = flags & MSGF_PRESET && size ? std::string(ctext(reply).line()) : std::string();
    if (const Hearing* own = krt_hearing(); own && size) {
        const bool has_choice = own->choice && allowed.line().find(own->choice) != std::string_view::npos;
        reply[0] = has_choice ? uchar(own->choice) : uchar(0);
        reply[1 < size ? 1 : size] = 0;
        if (!has_choice) is_heard(text);
        return reply;
    }
    if (is_quiet(pws) || !size) {
        if (given.empty()) reply[0] = 0;
        return reply;
    }
    Notice box = notice(flags & 0x70 ? flags : flags | MSGF_QUESTION, text);
    if (flags & (MSGF_PLACED | MSGF_PIXELS)) place(pws, box, row, col);
    if (pws->query_coord_x || pws->query_coord_y) place(pws, box, pws->query_coord_y, pws->query_coord_x);
    pws->query_coord_x = pws->query_coord_y = 0;
    const u32 width = take_place(box.text, size);
    const WithBits waits(pws->G_8control, GC8_QUESTION_WAITS);

    if (flags & MSGF_BUTTONS && pws->G_button_callback) {
        u16 key = ask_with_buttons(pws, box, allowed);
        pws->G_kill_buttons = 1;
        pws->G_button_callback();
        pws->G_kill_buttons = 0;
        if (key == KEY_ENTER && !given.empty()) key = uchar(given[0]);
        reply[0] = key < 256 && key != KEY_ESC ? uchar(key) : uchar(0);
        reply[1 < size ? 1 : size] = 0;
        return reply;
    }

    if (size == 1 && given.empty()) {
        const std::vector<std::string> words = words_of_letters(box.text, allowed.line());
        for (const std::string& word : words) box.choices.push_back({u16(word[0]), word.c_str()});
        if (!words.empty() || is_to_be_read(allowed.line())) {
            box.preset = u32(std::max<size_t>(words.size(), 1) - 1);  // the last one changes nothing
            const u16 key = ask(pws, box, allowed);
            reply[0] = is_text(key) ? uchar(key) : uchar(0);
            reply[1] = 0;
            return reply;
        }
    }
    box.input_width = width;
    if (size > 1) box.choices = {{KEY_ENTER, "OK"}, {KEY_ESC, "Cancel"}};
    Entry entry;
    entry.value.assign(2050, 0);
    cpn(given.c_str(), entry.value.data(), int(size));
    entry.picture.assign(size, '*');
    entry.allowed = allowed.line();
    if (only_capitals(entry.allowed)) entry.options |= PA_UPPER;
    if (flags & MSGF_HIDDEN) entry.options |= PA_SECRET | PA_STARS;
    if (size == 1) entry.options |= PA_FULL_ENDS;
    bool answered = false;
    {
        std::vector<InputEvent> scanned = take_what_waited(pws);  // is no password
        const InputState state(pws);
        if (const MMD* const shown = show_box(pws, box)) {
            AnswerButtons buttons(pws, shown, box);
            answered = type_answer(pws, box, entry, buttons);
        }
        put_in_front(pws, std::move(scanned));
    }
    unhelp();
    if (!answered) entry.value[0] = 0;
    pws->l_keyhit = answered ? i16(KEY_ENTER) : i16(KEY_ESC);
    cpn(entry.value.data(), reply, int(size));
    return reply;
}
