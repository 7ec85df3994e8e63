// Card payments where no processor is connected: every request is declined, so that no invoice is paid by a card that
// was never charged. With the workstation's setting CC TEST = Y ("Y SLOW": after a while) requests are accepted for
// trials, and remembered as a processor would, without more of a card than its last four digits.
#include "accounting.h"
#include "exports.h"
#include "platform.h"

namespace
{

constexpr const char* approvals = "approvals";  // reference = request, amount, card
constexpr const char* answers = "answers";      // request = reference that was given

std::string memory_file()
{
    char name[600];
    pf_settings_file(name, sizeof name);
    std::string folder = name;
    folder.resize(folder.find_last_of("\\/") + 1);
    return folder + "cardtest.ini";
}

std::string recall(const char* section, const char* key)
{
    char value[100];
    GetPrivateProfileStringA(section, key, "", value, sizeof value, memory_file().c_str());
    return value;
}

bool remember(const char* section, const char* key, const std::string& value)
{
    return WritePrivateProfileStringA(section, key, value.c_str(), memory_file().c_str()) != 0;
}

// Typed or swiped; between the first marks of a track stands the number.
std::string digits_of(const char* card)
{
    std::string digits;
    for (const char* c = card; *c && *c != '^' && *c != '='; ++c)
        if (std::isdigit(u8(*c))) digits += *c;
    return digits;
}

const char* type_of(const std::string& digits)
{
    switch (digits.empty() ? '0' : digits[0]) {
        case '3':
            return "AMEX";
        case '4':
            return "VISA";
        case '5':
            return "MC";
        case '6':
            return "DISC";
        default:
            return "CARD";
    }
}

template <size_t size>
void put(char (&to)[size], const std::string& text)
{
    cpn(text.c_str(), reinterpret_cast<uchar*>(to), size - 1);
}

// Also what was asked for without a reference is remembered under its own.
void answer(card_request& r, const std::string& reference, const std::string& last_four)
{
    put(r.response, "ACCEPT");
    put(r.reference, reference);
    put(r.card_number, last_four);
}

std::string new_reference(const card_request& r)
{
    static shared<u32> count;
    char text[20];
    std::snprintf(text, sizeof text, "T%08X%04X%02X", u32(_time64(nullptr)), u32(timeGetTime() & 0xFFFF),
                  (++count + u8(r.register_id[0])) & 0xFF);
    return text;
}

// A name that the station gave to something new; else the reference of an earlier payment.
bool is_own_name(const char* reference) { return reference[0] == '#'; }

void process(card_request* request)
{
    if (!request) return;
    card_request& r = *request;
    const std::string digits = digits_of(r.card_number);
    const std::string last_four = digits.substr(digits.size() - std::min<size_t>(digits.size(), 4));
    put(r.card_number, last_four);
    uchar test[20];
    get_station_setting("CC TEST", test, sizeof test - 1);
    if (ucl(test)[0] != 'Y') return put(r.response, "NO PROCES");
    const std::string asked = std::string(r.request) + " " + r.amount + " " + r.register_id + " " + r.reference;
    if (const std::string before = recall(answers, asked.c_str()); r.reference[0] && !before.empty()) {
        const std::string card = recall(approvals, before.c_str());
        return answer(r, before, card.substr(card.find_last_of(' ') + 1));
    }
    const bool needs_earlier = !is_own_name(r.reference) && (r.reference[0] || !cmpbn(r.request, "VOID"));
    const bool is_unknown = needs_earlier && recall(approvals, r.reference).empty();
    if (is_unknown || ctext(r.amount).line().ends_with(".13")) return put(r.response, "DECLINED");
    const std::string reference = new_reference(r);
    const std::string kept = std::string(r.request) + " " + r.amount + " " + last_four;
    if (!remember(approvals, reference.c_str(), kept) || !remember(answers, asked.c_str(), reference))
        return put(r.response, "RETRY");
    if (ctext(test).line().ends_with("SLOW")) Sleep(60000);  // the money has moved, and nobody has heard of it yet
    if (!r.card_type[0]) put(r.card_type, type_of(digits));
    answer(r, reference, last_four);
}

}  // namespace

void init_cc_client(void) {}
void swiped_credit_sale(card_request* r) { process(r); }
void swiped_credit_refund(card_request* r) { process(r); }
void swiped_credit_void(card_request* r) { process(r); }
void swiped_credit_authorization(card_request* r) { process(r); }
void tip_adjust(card_request* r) { process(r); }
void swiped_debit_sale(card_request* r) { process(r); }
void credit_setup(card_request* r) { process(r); }

static const krt_export table[] = {
    SERVICE(2, init_cc_client),
    SERVICE(3, swiped_credit_sale),
    SERVICE(5, swiped_credit_refund),
    SERVICE(7, swiped_credit_void),
    SERVICE(9, swiped_credit_authorization),
    SERVICE(11, tip_adjust),
    SERVICE(15, swiped_debit_sale),
    SERVICE(16, credit_setup),
};
EXPORTS("cardpay", 155, 155, table)
