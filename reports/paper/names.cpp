// The firm's letterhead, the other side's address, and what the user asked for.
#include "paper.h"
#include "../../document/links.h"
#include "../../trade/party_heads.h"
#include "plain_text.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/cd.h"
#include "rec/cr.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/screen.h"
#include "rec/so.h"

using namespace trade;

namespace
{

std::string telephone(const std::string& digits)
{
    if (digits.size() != 10) return digits;
    return digits.substr(0, 3) + "-" + digits.substr(3, 3) + "-" + digits.substr(6);
}

Record own_name(u16 dbcur, MMD* company)
{
    const ctext id = fdget(company, rec::company::values, rec::company::l_own_id);
    return Record(rcredf(dbcur, find_text(dbcur, gbl->nameix1[dbcur], id), gbl->namefile[dbcur]));
}

// Letters that stay in the country don't name it.
std::string country_abroad(MMD* name)
{
    const std::string country = text_in(name, rec::name::country);
    if (country.empty()) return "";
    const u16 dbcur = get_thread_dbcur();
    const Record company(rcone(dbcur, rec::one::company));
    const Record own = company ? own_name(dbcur, company) : Record();
    return own && !cmpbn(fdget(own, rec::name::country, 1), country.c_str()) ? "" : country;
}

// As it stands on envelopes, with every line of the street. Five lines are what all forms have room for.
std::vector<std::string> lines_of_name(MMD* name)
{
    constexpr size_t room = 5;
    std::vector<std::string> lines;
    if (!name) return lines;
    const auto add = [&](const std::string& line) {
        if (!line.empty()) lines.push_back(line);
    };
    for (u16 line = 1; line <= fdlin(name, rec::name::full_name); ++line)
        add(text_in(name, rec::name::full_name, line));
    for (u16 line = 1; line <= fdlin(name, rec::name::address); ++line) add(text_in(name, rec::name::address, line));
    const size_t streets = lines.size();
    add(address_of(name).city);
    add(country_abroad(name));
    const size_t behind = lines.size() - streets;  // the city keeps a line of its own
    while (lines.size() > room) {
        const auto last = lines.end() - 1 - std::ptrdiff_t(lines.size() > behind + 2 ? behind : 0);
        *(last - 1) += ", " + *last;
        lines.erase(last);
    }
    return lines;
}

}  // namespace

const char* on_paper(const std::string& text)
{
    static thread_local std::string kept[8];
    static thread_local u32 next = 0;
    return (kept[next++ % std::size(kept)] = with_braces(text)).c_str();
}

const char* line_on_paper(const std::vector<std::string>& lines, i16 line)
{
    const std::string* text = at_line(lines, line);
    return text ? on_paper(*text) : "";
}

namespace
{

// How wide texts are on paper, in the letters of the company's reports.
class Ruler
{
public:
    explicit Ruler(i32 points) : dc_(CreateCompatibleDC(0))
    {
        const Record company(rcone(get_thread_dbcur(), rec::one::company));
        const auto value = [&](u16 line) { return company ? text_in(company, rec::company::values, line) : ""; };
        const std::string face = value(rec::company::l_report_font);
        const i32 usual = std::atoi(value(rec::company::l_report_size).c_str());
        LOGFONTA wanted{};
        wanted.lfHeight = (points ? points : usual > 0 ? usual : 12) * dots_in_point;
        std::strncpy(wanted.lfFaceName, face.empty() ? "ARIAL" : face.c_str(), sizeof wanted.lfFaceName - 1);
        font_ = CreateFontIndirectA(&wanted);
        before_ = SelectObject(dc_, font_);
    }
    ~Ruler()
    {
        SelectObject(dc_, before_);
        DeleteObject(font_);
        DeleteDC(dc_);
    }
    Ruler(const Ruler&) = delete;
    Ruler& operator=(const Ruler&) = delete;
    bool fits(const std::string& text, u16 columns) const
    {
        SIZE size{};
        GetTextExtentPoint32A(dc_, text.c_str(), i32(text.size()), &size);
        return size.cx * 10 <= columns * 72 * dots_in_point;  // ten columns are an inch
    }

private:
    static constexpr i32 dots_in_point = 10;
    HDC dc_;
    HFONT font_;
    HANDLE before_;
};

}  // namespace

std::vector<std::string> broken(const std::string& text, u16 characters, u16 columns, i32 points)
{
    std::vector<std::string> lines;
    if (text.empty()) return lines;
    const Ruler ruler(points);
    std::vector<uchar> rest(text.begin(), text.end()), part(text.size() + 2u);
    rest.push_back(0);
    for (;;) {
        std::vector<uchar> left(rest.size());
        for (int room = characters; room > 0; --room) {
            linebreakxc(2, rest.data(), room, part.data(), left.data());
            if (ruler.fits(std::string(ctext(part.data()).line()), columns)) break;
        }
        if (!part[0]) return lines;
        lines.emplace_back(ctext(part.data()).line());
        rest = left;
    }
}

static std::vector<std::string> sender_lines(bool with_telephone)
{
    const u16 dbcur = get_thread_dbcur();
    const Record company(rcone(dbcur, rec::one::company));
    if (!company) return {};
    const Record name = own_name(dbcur, company);
    std::vector<std::string> lines = lines_of_name(name);
    const std::string firm = text_in(company, rec::company::values, rec::company::l_company_name);
    if (lines.empty()) lines.emplace_back();
    if (!firm.empty()) lines[0] = firm;
    if (name && with_telephone) lines.push_back(telephone(text_in(name, rec::name::phones)));
    return lines;
}

const char* letterhead(i16 line) { return line_on_paper(sender_lines(true), line); }
const char* sender_line(i16 line) { return line_on_paper(sender_lines(false), line); }

namespace
{

int typed_address(const Printed& document)  // which stands in for a record
{
    static_assert(rec::cd::name_block == rec::cr::name_block);
    return is_payment(document) ? rec::cd::name_block : slots_of(document).address;
}

Record name_of(const Printed& document)
{
    const u16 dbcur = get_thread_dbcur();
    if (const u16 name = slots_of(document).name) return linked(dbcur, document.record, name);
    return Record(document.entry ? rcredf(dbcur, rlget(document.entry, rec::tj::name, 1), gbl->namefile[dbcur])
                                 : nullptr);
}

std::vector<std::string> own_address()
{
    const u16 dbcur = get_thread_dbcur();
    const Record company(rcone(dbcur, rec::one::company));
    return company ? lines_of_name(own_name(dbcur, company)) : std::vector<std::string>();
}

// An order that names no place is shipped where its customer wants everything; its invoice will say so.
DMA usual_place(const Printed& sold)
{
    const Record name = name_of(sold);
    return name ? trade::usual_place(get_thread_dbcur(), name->MMD_RCD->RCD_mlDMA) : 0;
}

std::vector<std::string> typed_lines(const Printed& document)
{
    const int field = typed_address(document);
    return field ? texts_in(document.record, field) : std::vector<std::string>();
}

bool is_sold(const Printed& document) { return is_of(document, &GBL::sofile) || is_of(document, &GBL::sifile); }

// What was bought comes to the firm, what was sold goes to whom it was sold, unless the document says otherwise. An
// address that was typed for it says more than the place that came with its customer.
std::vector<std::string> ship_to_of(const Printed& document)
{
    const u16 dbcur = get_thread_dbcur(), ship_to = slots_of(document).ship_to;
    DMA place = ship_to ? rlget(document.record, ship_to, 1) : 0;
    const DMA usual = is_sold(document) ? usual_place(document) : 0;
    if (is_sold(document) && (!place || place == usual))
        if (const std::vector<std::string> typed = typed_lines(document); !typed.empty()) return typed;
    if (!place && is_of(document, &GBL::sofile)) place = usual;
    if (const Record name(place ? rcredf(dbcur, place, gbl->namefile[dbcur]) : nullptr); name)
        return lines_of_name(name);
    const bool is_bought = is_of(document, &GBL::pofile) || is_of(document, &GBL::pifile);
    return is_bought ? own_address() : address_of_document(document).lines;
}

}  // namespace

// What was typed on the document goes before the address that the vendor wants payments sent to, and that before his
// own. A check is made out to him wherever it is sent, unless somebody else's name was typed. Who sends a bouquet to
// somebody else pays for it himself.
Address address_of_document(const Printed& document)
{
    const u16 dbcur = get_thread_dbcur();
    Address address;
    const Record name = name_of(document);
    if (name) {
        const bool pays = is_of(document, &GBL::cdfile);
        const Record vendor(pays ? rcredf(dbcur, rlget(name, rec::name::vendor, 1), gbl->apfile[dbcur]) : nullptr);
        const Record receiver(vendor ? rcredf(dbcur, rlget(vendor, rec::ap::remit_to, 1), gbl->namefile[dbcur])
                                     : nullptr);
        address.name = text_in(name, rec::name::full_name);
        address.lines = lines_of_name(receiver ? receiver : name);
    }
    const std::vector<std::string> typed = typed_lines(document);
    if (typed.empty() || (name && is_sold(document))) return address;
    if (!typed[0].empty() && (address.lines.empty() || typed[0] != address.lines[0])) address.name = typed[0];
    address.lines = typed;
    return address;
}

const char* joined(ctext first, ctext second, ctext third)
{
    std::string text(first.line());
    for (const ctext& part : {second, third})
        if (!is_blank(part)) text += " " + std::string(part.line());
    return on_paper(text);
}

const char* postal_code(ctext code) { return on_paper(document::postal_code_on_paper(std::string(code.line()))); }

const char* party_name(DMA document) { return on_paper(address_of_document(read_document(document)).name); }

const char* address_line(DMA document, i16 line)
{
    return line_on_paper(address_of_document(read_document(document)).lines, line);
}

namespace
{

// On a sheet, or on a label of 25 columns
struct Room {
    u16 characters, columns;
    i32 points = 0;
};

std::vector<std::string> broken_lines(const std::vector<std::string>& address, const Room& room)
{
    std::vector<std::string> lines;
    for (const std::string& each : address)
        for (const std::string& part : broken(each, room.characters, room.columns, room.points)) lines.push_back(part);
    return lines;
}

// Short lines share one, so that nothing is left out: those between name and city, then city and country.
void share_lines(std::vector<std::string>& lines, const Room& room, size_t most, size_t at_end)
{
    const auto share = [&](size_t at) {
        const std::string both = lines[at] + ", " + lines[at + 1];
        if (broken_lines({both}, room).size() > 1) return false;
        lines[at] = both;
        lines.erase(lines.begin() + i64(at) + 1);
        return true;
    };
    for (size_t at = 1; lines.size() > most && at + 1 + at_end < lines.size();)
        if (!share(at)) ++at;
    if (lines.size() > most && at_end == 2) share(lines.size() - 2);
}

// Letters without their city don't arrive: where there is no room for every line, others give way.
std::vector<std::string> fitted_lines(const std::vector<std::string>& address, const Room& room, size_t most)
{
    std::vector<std::string> lines = broken_lines(address, room);
    if (lines.size() <= most) return lines;
    const bool ends_with_country = address.back().find_first_of("0123456789") == std::string::npos;
    const size_t last = std::min<size_t>(ends_with_country ? 2 : 1, address.size());
    const size_t kept = std::min(broken_lines({address.end() - i64(last), address.end()}, room).size(), most - 1);
    // The rest of a long name goes first: the street is needed, too.
    const size_t of_name = broken_lines({address.front()}, room).size(),
                 surplus = std::min(of_name - 1, lines.size() - most);
    lines.erase(lines.begin() + i64(of_name - surplus), lines.begin() + i64(of_name));
    if (lines.size() > most) share_lines(lines, room, most, last);
    if (lines.size() > most) lines.erase(lines.begin() + i64(most - kept), lines.end() - i64(kept));
    return lines;
}

constexpr Room half_sheet{36, 36};
constexpr size_t half_sheet_lines = 6;

}  // namespace

const char* bill_line(DMA document, i16 line)
{
    const std::vector<std::string> address = address_of_document(read_document(document)).lines;
    return line_on_paper(fitted_lines(address, half_sheet, half_sheet_lines), line);
}

std::vector<std::string> ship_lines(const Printed& document)
{
    return fitted_lines(ship_to_of(document), half_sheet, half_sheet_lines);
}

// "CV", or in words: "customers" are no employees, though there is an E in it.
static std::string letters_of_kinds(ctext kinds)
{
    const std::string all = capitals(std::string(kinds.line()));
    if (all.find_first_not_of("CVE ,") == all.npos) return all;
    std::string letters;
    for (size_t at = 0; at < all.size(); ++at)
        if (!at || all[at - 1] == ' ' || all[at - 1] == ',') letters += all[at];
    return letters;
}

// Whether the name has one of these parts, and its user may see it: C customer, V vendor, E employee; empty: any.
i16 is_listed(DMA name, ctext kinds)
{
    const std::string wanted = letters_of_kinds(kinds);
    const struct {
        uchar letter;
        u16 part;
        Right right;
    } parts[] = {{'C', rec::name::customer, rights::customers},
                 {'V', rec::name::vendor, rights::vendors},
                 {'E', rec::name::employee, rights::employees}};
    const Record record(rcredf(get_thread_dbcur(), name, gbl->namefile[get_thread_dbcur()]));
    if (!record) return false;
    return std::any_of(std::begin(parts), std::end(parts), [&](const auto& part) {
        return rlget(record, part.part, 1) && (is_blank(kinds) || wanted.find(char(part.letter)) != wanted.npos) &&
               holds(part.right, RIGHT_USE);
    });
}

// Five lines of an inch. An address that would need more is written smaller.
const char* label_line(DMA name, i16 line)
{
    constexpr Room wide{28, 25}, small{38, 25, 8};
    constexpr size_t most = 5;
    const Record record(rcredf(get_thread_dbcur(), name, gbl->namefile[get_thread_dbcur()]));
    const std::vector<std::string> address = lines_of_name(record);
    std::vector<std::string> lines = broken_lines(address, wide);
    const bool is_small = lines.size() > most;
    if (is_small) lines = fitted_lines(address, small, most);
    if (!at_line(lines, line)) return "";
    static thread_local std::string kept;
    kept = (is_small ? "{{s=8}}" : "") + std::string(line_on_paper(lines, line)) + (is_small ? "{{s=}}" : "");
    return kept.c_str();
}

const char* name_line(DMA name, i16 line)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredf(dbcur, name, gbl->namefile[dbcur]));
    return line_on_paper(lines_of_name(record), line);
}

// ---- What stands in the prompts of the launch screen

constexpr u16 in_front = 32;

const char* asked_text(i16 number) { return on_paper(std::string(ctext(text_of(u16(in_front + number))).line())); }

i64 asked(i16 number)
{
    const u16 prompt_number = u16(in_front + number);
    const u32 action = u32(sbtol(fdget(krt_pws()->screenMMD, rec::screen::action, prompt_number)));
    return action & PA_DATE ? dttos(text_of(prompt_number)) : s8btd(text_of(prompt_number));
}
