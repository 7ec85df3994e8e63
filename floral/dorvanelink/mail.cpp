// The PDF printer sends what it prints by mail, when its settings file says to whom. That file holds a password then,
// and is emptied on every way out.
#include "mail.h"
#include "../../document/document.h"
#include "accounting.h"
#include "entries.h"
#include "ini_values.h"
#include "new_files.h"
#include "partners.h"
#include "post.h"
#include "printing.h"
#include "rec/name.h"
#include "sending.h"
#include "unseen.h"

namespace partners
{

namespace
{

constexpr const char* section = "Parameters";
// The constructor takes these by position, so their order must match its values. Clearing goes
// through the whole list: a key that is written but isn't listed here would stay in the file.
constexpr const char* mail_keys[] = {"Email",          "SMTP",          "Email Server",       "Email User Name",
                                     "Email Password", "Email Subject", "Email From Address", "Email Recipient Address",
                                     "Email BCC"};
constexpr const char* answer_key = "SMTP Return Code";
constexpr const char* subject_of_order = "P.O. from ZU Zirodu Rororivad, Ezo.";
constexpr size_t longest_body = 2046;

// The buffer starts as zeros and its last byte isn't offered, so the path always ends. An empty
// setting gives the usual place.
std::string printer_settings()
{
    uchar path[260] = {};
    get_station_setting("PDF995 PATH", path, sizeof path - 1);
    return *path ? reinterpret_cast<char*>(path) : "c:\\pdf995\\res\\pdf995.ini";
}

struct Letter {
    std::string from, to, blind_copies, subject, body;
};

// Its lifetime is the time that the password stands in the file: the constructor writes it, the
// destructor clears it. It must therefore live through the printing and through answer.
class MailSettings
{
public:
    MailSettings(const std::string& ini, const Letter& letter) : ini_(ini)
    {
        const std::string server = setting("SMTP SERVER NAME"), login = setting("SMTP LOGIN");
        std::string password = setting("SMTP PASSWORD");
        // The answer key goes in as null with the rest, so that the code of an earlier letter
        // isn't taken for this one's.
        const IniValue values[] = {{mail_keys[0], "1"},
                                   {mail_keys[1], "1"},
                                   {mail_keys[2], server.c_str()},
                                   {mail_keys[3], login.c_str()},
                                   {mail_keys[4], password.c_str()},
                                   {mail_keys[5], letter.subject.c_str()},
                                   {mail_keys[6], letter.from.c_str()},
                                   {mail_keys[7], letter.to.c_str()},
                                   {mail_keys[8], letter.blind_copies.c_str()},
                                   {answer_key, nullptr}};
        pf_write_values(section, values, ini_.c_str());
        // The copy in memory is overwritten as soon as the file has it; unlike memset, this call
        // isn't optimized away.
        explicit_bzero(password.data(), password.size());
        // The same clearing routine is registered with the address of ini_, so this object must
        // stay where it is until pf_drop.
        pf_hold(empty, &ini_);
    }
    ~MailSettings()
    {
        pf_drop(&ini_);
        empty(&ini_);
    }
    // A copy would clear the file in its own destructor, perhaps before the printer has read it.
    MailSettings(const MailSettings&) = delete;
    MailSettings& operator=(const MailSettings&) = delete;

    // Asks up to 100 times with 100 ms between, about ten seconds in all. An empty result means
    // that no answer came.
    std::string answer() const  // "0" = it was sent
    {
        char code[20] = "";
        for (int tries = 0; tries < 100 && !*code; ++tries) {
            GetPrivateProfileStringA(section, answer_key, "", code, sizeof code, ini_.c_str());
            if (!*code) pause_ms(100);
        }
        return code;
    }

private:
    static void empty(void* ini)
    {
        std::vector<IniValue> none;
        for (const char* const key : mail_keys) none.push_back({key, nullptr});
        pf_write_values(section, none, static_cast<std::string*>(ini)->c_str());
    }
    std::string ini_;
};

std::string own_address(u16 dbcur)
{
    const Record own(rcred(dbcur, own_name(dbcur)));
    return document::text_in(own, rec::name::email, 2).substr(0, 63);
}

// All letters share one settings file and one EMAIL.TXT, so a second letter would overwrite the
// first before it is sent.
i32 one_letter_at_a_time;

}  // namespace

// Prints the document twice: as text, which becomes the body, then as pages, which the PDF printer
// mails. Without a recipient, or in another mode, nothing happens and nobody is told.
void email_document(ctext recipient, ctext blind_copies, ctext document_number, u16 mode, u16)
{
    if (recipient.line().empty() || (mode != MAIL_SALES_ORDER && mode != MAIL_PURCHASE_ORDER)) return;
    const u16 dbcur = get_thread_dbcur();
    const std::string number(document_number.line().substr(0, 99)), safe = file_safe(number);
    const char* const form = mode == MAIL_SALES_ORDER ? "iat185" : "iat173";
    const u16 file = mode == MAIL_SALES_ORDER ? gbl->sofile[dbcur] : gbl->pofile[dbcur];
    const std::string ini = printer_settings(), folder = exchange_folder(dbcur) + "..\\MAIL\\";
    const std::string as_text = folder + safe + ".TXT", as_pages = folder + safe + ".PDF";
    Letter letter{own_address(dbcur), std::string(recipient.line().substr(0, 63)),
                  std::string(blind_copies.line().substr(0, 511)), subject_of_order, ""};

    PWS* const pws = krt_pws();
    document::HotPrint before{};
    // The user's own hot print setting is kept here and put back below; a return between the two
    // would leave this document in its place.
    before.keep(pws);
    document::set_hot_print(pws, number.c_str(), document::HOT_DOCUMENT, file);
    pf_new_folder(folder.c_str());
    // If printing fails, no file of an earlier try may be left, or its text would go out as this
    // letter.
    for (const std::string& earlier : {as_text, as_pages}) DeleteFileA(earlier.c_str());
    std::string why;
    {
        const LockWord alone(one_letter_at_a_time);
        if (!print_form_with(form, {}, "F;" + as_text)) why = "it could not be printed as text";
        letter.body = bytes_of(as_text).substr(0, longest_body);
        // With "c:\pdf995\res\pdf995.ini" this is the folder "c:\pdf995\res\UTILIT~1".
        const std::string beside = ini.substr(0, ini.find_last_of("\\/") + 1) + "UTILIT~1";
        pf_new_folder(beside.c_str());
        write_file_whole(beside + "\\EMAIL.TXT", letter.body);
        // Must stand before the pages are printed, as that printing sends the letter. Declared
        // after the lock, it is destroyed first, so the file is cleared before another letter can
        // begin.
        const MailSettings settings(ini, letter);
        if (why.empty() && !print_form_with(form, {}, "F;" + as_pages)) why = "it could not be printed";
        // After a failed print no answer can come, and asking would only wait out the ten seconds.
        const std::string code = why.empty() ? settings.answer() : "";
        if (why.empty() && code != "0")
            why = code.empty() ? "the mail program doesn't answer" : "the mail server refused it";
    }
    before.put_back(pws);
    // The letter is kept either way; an empty reason means that it was sent.
    keep_letter(dbcur, letter.to, number, why);
    if (!why.empty()) krt_tell_user(("Order " + number + " was not mailed to " + letter.to + ":\r" + why).c_str());
}

// ---- Received mail. Whoever receives it hands each letter over in this block; nobody does so yet.

mail_block* received_mail()
{
    // Static, so it starts as zeros: until a letter is put in, the subject is empty and
    // nursery_email_side returns at once.
    static mail_block block;
    return &block;
}

namespace
{

// A field that is filled to its last byte has no closing zero, so the length stops at the size of
// the array.
template <size_t N>
std::string text_of(const char (&field)[N])
{
    return {field, strnlen(field, N)};
}

void take_attachments(const mail_block& mail)
{
    const std::string folder = updates_folder();
    // The count comes with the letter and may be larger than the array, so it is capped at the six
    // places there are.
    for (u32 n = 0; n < std::min<u32>(mail.attachments, std::size(mail.attachment)); ++n) {
        const std::string given = text_of(mail.attachment[n]), name = plain_name(given);
        if (folder.empty() || name.empty()) continue;
        // The 1 forbids overwriting: a file of that name in the folder stays as it is. The
        // attachment is deleted only after it was copied.
        if (CopyFileA(given.c_str(), (folder + name).c_str(), 1)) DeleteFileA(given.c_str());
    }
}

// Names of photos, one a line behind the first; the answer tells how old and how large each is.
std::string photo_list(const std::string& body)
{
    std::string answer = "Quenvale photo list\r";
    // Starting at the first line end skips the line above the names. In "Photos\rrose.jpg\r" the
    // name begins at 7 and ends at 15; it also ends at a blank, and the rest of that line is
    // ignored.
    size_t at = body.find('\r');
    while (at != body.npos && answer.size() < 999) {
        at = body.find_first_not_of("\r\n ", at);
        if (at == body.npos) break;
        const size_t end = std::min(body.find_first_of(" \r\n", at), body.size());
        const std::string name = plain_name(body.substr(at, end - at));
        // Both stay 0 in the answer if the file's data can't be had.
        u64 size = 0;
        i64 changed = 0;
        if (!name.empty()) pf_file_info((photos_folder() + name).c_str(), &size, &changed);
        if (!name.empty()) answer += name + "    " + std::to_string(changed) + "    " + std::to_string(size) + "\r";
        at = body.find('\r', end);
    }
    return answer.substr(0, 999);
}

}  // namespace

void nursery_email_side()
{
    const mail_block& mail = *received_mail();
    const std::string subject = text_of(mail.subject);
    if (subject == "NO MAIL" || subject.empty()) return;
    if (subject.starts_with("Quenvale record update")) return take_attachments(mail);
    // The answer goes back the way the letter came: its recipient is now the sender.
    const std::string server = setting("SMTP SERVER NAME"), login = setting("SMTP LOGIN"),
                      answer = photo_list(text_of(mail.body)), from = text_of(mail.recipient),
                      to = text_of(mail.sender);
    std::string password = setting("SMTP PASSWORD");
    const pf_letter letter{server.c_str(), login.c_str(),   password.c_str(), from.c_str(),
                           to.c_str(),     subject.c_str(), answer.c_str()};
    if (!pf_send_letter(&letter)) krt_tell_user(("The photo list was not mailed to " + to + ".").c_str());
    // The letter holds only pointers to these strings, so the password can't be wiped before it is
    // sent.
    explicit_bzero(password.data(), password.size());
}

}  // namespace partners
