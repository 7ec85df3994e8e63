#include "copies.h"
#include "../../document/kept.h"
#include "accounting.h"
#include "mail.h"
#include "messages.h"
#include "new_files.h"
#include "partners.h"
#include "post.h"
#include "printing.h"
#include "rec/item_so.h"
#include "rec/name.h"
#include "run.h"
#include "unseen.h"

namespace partners
{

using namespace rec;

namespace
{

bool begins(const std::string& text, const char* word) { return !cmpbcn(text.c_str(), word, int(strlen(word))); }

// ---- Faxes

std::string dialled(const std::string& number)  // a long distance call begins with 1
{
    return number.size() > 7 && number[0] != '1' ? "1" + number : number;
}

// Whatever sends faxes takes them from there, and reads the number above the text.
void write_fax(u16 dbcur, const char* form, u16 file, const std::string& number, const std::string& name,
               const std::string& fax)
{
    std::string folder = setting("FAX PATH");
    if (folder.empty()) folder = exchange_folder(dbcur) + "..\\FAX";
    while (folder.ends_with('\\') || folder.ends_with('/')) folder.pop_back();
    pf_new_folder(folder.c_str());
    const std::string path = folder + "\\" + name + ".TXT";
    PWS* const pws = krt_pws();
    document::set_hot_print(pws, number.c_str(), document::HOT_DOCUMENT, file);
    DeleteFileA(path.c_str());
    const bool is_written = print_form_with(form, {}, "F;" + path);
    pws->s_hot_print[0] = pws->e_hot_print[0] = 0;
    const std::string text = bytes_of(path);
    if (!is_written || !write_file_whole(path, "::" + dialled(fax) + "\r\n" + text))
        krt_tell_user(("The fax for order " + number + " could not be written.").c_str());
}

bool fax_to(u16 dbcur, MMD* customer, const std::string& number)  // false: he has no number for it
{
    bool has_number = false;
    for (u16 line = 1; line <= fdlin(customer, name::phone_labels); ++line) {
        const std::string fax = document::text_in(customer, name::phones, line);
        if (fax.empty() || !document::text_in(customer, name::phone_labels, line).starts_with("FAX")) continue;
        has_number = true;
        write_fax(dbcur, "iat185", gbl->sofile[dbcur], number, file_safe(number) + std::to_string(line), fax);
    }
    return has_number;
}

// ---- Letters

// The first address gets it, the others read along. False: he has none.
bool mail_to(MMD* customer, const std::string& number)
{
    std::string to, copies;
    for (u16 line = 1; line <= fdlin(customer, name::email); ++line) {
        const std::string address = document::text_in(customer, name::email, line);
        if (address.empty() || uchar(address[0]) >= 128 || is_ftp_line(address)) continue;
        if (to.empty())
            to = address;
        else
            copies += (copies.empty() ? "" : ",") + address;
    }
    if (!to.empty()) email_document(to.c_str(), copies.c_str(), number.c_str(), MAIL_SALES_ORDER, 1);
    return !to.empty();
}

// To whom the customer's record names by now: a wrong address may be why it failed.
class Letter : public Run
{
public:
    explicit Letter(std::string number) : number_(std::move(number)) {}
    void work() override
    {
        const DMA order = sale_numbered(dbcur, number_);
        const Record record(rcred(dbcur, order)), customer(rcred(dbcur, rlget(record, item_so::customer, 1)));
        if (customer) mail_to(customer, number_);
    }

private:
    const std::string number_;
};

}  // namespace

std::string send_to_customer(u16 dbcur, MMD* order)
{
    const std::string number = document::text_in(order, item_so::number);
    const Record customer(rcred(dbcur, rlget(order, item_so::customer, 1)));
    bool faxes = false, mails = false;
    for (u16 line = 1; line <= fdlin(customer, name::notes); ++line) {
        const std::string note = document::text_in(customer, name::notes, line);
        faxes |= begins(note, "FAX ORDER");
        mails |= begins(note, "EMAIL ORDER");
    }
    if (!faxes && !mails) return {};
    const std::string name = document::text_in(customer, name::full_name);
    if (!agrees(name + "\rFax and/or email this order now?\r\r          [YES] to send     [NO] to skip")) return {};
    std::string missing;
    if (faxes && !fax_to(dbcur, customer, number)) missing = "\rPhone of the kind FAX";
    if (mails && !mail_to(customer, number)) missing += "\rE-mail";
    return missing.empty() ? "" : name + " lacks this, and order " + number + " was not sent there:" + missing;
}

void mail_again(const std::string& order) { begin(std::make_unique<Letter>(order)); }

std::string fax_of(u16 dbcur, DMA nursery)
{
    const Record record(rcred(dbcur, nursery));
    for (u16 line = 1; line <= fdlin(record, name::phone_labels); ++line)
        if (document::text_in(record, name::phone_labels, line) == "FAX")
            return document::text_in(record, name::phones, line);
    return {};
}

void fax_to_nursery(u16 dbcur, const std::string& order, const std::string& fax)
{
    std::string digits;
    for (const char c : order.substr(1))
        if (std::isdigit(uchar(c))) digits += c;
    write_fax(dbcur, "iat173", gbl->pofile[dbcur], order, "F" + digits, fax);
}

}  // namespace partners
