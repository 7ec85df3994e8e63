// The devices of a till, as this station's settings describe them: receipt printer, pole display, drawer, scanner.
#include "printers.h"

#pragma weak init_cc_client

namespace
{

constexpr char item_mark = char(254), comma_mark = char(253);

class Settings
{
public:
    explicit Settings(std::string text) : text_(std::move(text)) {}
    bool has(const char* key) const { return text_.find(key) != text_.npos; }
    std::string value(const char* key, size_t most = 99) const
    {
        const size_t at = text_.find(key);
        if (at == text_.npos) return "";
        const size_t from = at + strlen(key);
        return text_.substr(from, std::min(text_.find(',', from) - from, most));
    }

private:
    std::string text_;
};

std::vector<std::string> items_of(const std::string& value)
{
    std::vector<std::string> items(1);
    for (const char c : value) {
        if (c == item_mark)
            items.emplace_back();
        else
            items.back() += c;
    }
    return items;
}

// Bytes for a device, each written as a number or a control code; at most as many as the place holds.
template <size_t size>
void put_codes(const Settings& settings, const char* key, uchar (&codes)[size], u16& count)
{
    const std::string value = settings.value(key);
    if (value.empty()) return;
    count = 0;
    for (const std::string& item : items_of(value)) {
        if (count + 1u >= size) break;
        codes[count++] = uchar(sbxtos(item.c_str()));
    }
    codes[count] = 0;
}

void set_line(HANDLE port, const std::string& value)
{
    std::vector<std::string> items = items_of(value);
    items.resize(4);
    DCB line{};
    if (!GetCommState(port, &line)) return;
    line.BaudRate = u32(sbtol(items[0].c_str()));
    const char parity = items[1].empty() ? 'N' : items[1][0];
    line.fParity = parity != 'N';
    static constexpr std::pair<char, u32> parities[] = {{'N', 0}, {'O', 1}, {'E', 2}, {'M', 3}, {'S', 4}};
    for (const auto& [letter, code] : parities)
        if (letter == parity) line.Parity = code;
    line.ByteSize = u32(sbtol(items[2].c_str()));
    line.StopBits = items[3].starts_with("1.") ? 1 : items[3] == "1" ? 0 : 2;
    SetCommState(port, &line);
}

void open_pole(printers_static& p, const Settings& settings)
{
    if (p.pole_port && p.pole_port != INVALID_HANDLE) return;  // also when the screen below has opened it
    p.pole_port = INVALID_HANDLE;
    const std::string name = settings.value("PD=", 259);
    if (name.empty()) return;
    p.pole_port = open_file(name.c_str(), 32);
    if (p.pole_port != INVALID_HANDLE && settings.has("PDS=")) set_line(p.pole_port, settings.value("PDS="));
}

std::string settings_text(MMD* company)
{
    uchar text[4001];
    get_station_setting(("POS PREFS " + std::string(ctext(gbl->G_dbname).line())).c_str(), text, 4000);
    if (*text) return reinterpret_cast<char*>(text);
    return company ? text_of(company, rec::company::values, rec::company::l_pos) : "";
}

}  // namespace

void pos_setup(PWS* pws)
{
    if (!pws) return;
    if (!pws->ptrs) ini_G_printers();
    if (!pws->ptrs) return;
    printers_static& p = *pws->ptrs;
    const Record company(rcone(0, rec::one::company));
    const Settings settings(settings_text(company));
    p.receipt_form = settings.has("IS=S");
    put_text(p.pos_printer, settings.has("PP=") ? settings.value("PP=", 39).c_str() : "pos", 39);
    open_pole(p, settings);
    put_codes(settings, "PD1=", p.pd1_codes, p.pd1_len);
    put_codes(settings, "PD4=", p.pd4_codes, p.pd4_len);
    put_codes(settings, "PD5=", p.pd5_codes, p.pd5_len);
    put_codes(settings, "OD=", p.drawer_codes, p.drawer_len);
    if (settings.has("PD6=")) p.pole_rows = u16(sbtos(settings.value("PD6=").c_str()));
    if (settings.has("PD7=")) p.pole_cols = u16(sbtos(settings.value("PD7=").c_str()));
    if (settings.has("PDI=")) {
        std::string lines = settings.value("PDI=");
        std::replace(lines.begin(), lines.end(), comma_mark, ',');
        std::vector<std::string> idle = items_of(lines);
        idle.resize(2);
        put_text(p.pole_idle1, idle[0].c_str(), 41);
        put_text(p.pole_idle2, idle[1].c_str(), 41);
    }

    put_text(p.barcode_prefix, get_pref(company, -1, "BARCODE PREFIX", nullptr, 9));
    put_text(p.barcode_suffix, get_pref(company, -1, "BARCODE SUFFIX", nullptr, 9));
    const std::string lead = settings.value("WL=", 1);
    if (!lead.empty()) p.scan_lead[0] = lead[0];
    if (!p.scan_lead[0]) p.scan_lead[0] = *p.barcode_prefix ? *p.barcode_prefix : '^';
    p.scan_lead[1] = 0;

    put_text(p.cc_user_id, get_pref(company, 0, "CC USER ID", nullptr, 19));
    put_text(p.cc_merchant_id, get_pref(company, 0, "CC MERCHANT ID", nullptr, 19));
    put_text(p.cc_clerk, get_pref(company, 0, "CC CLERK", nullptr, 19));
    put_text(p.cc_market_type, get_pref(company, 0, "CC MARKET TYPE", nullptr, 3));
    uchar id[sizeof p.register_id];
    put_text(p.register_id, ucl(get_station_setting("CASH REGISTER ID", id, sizeof id - 1)));
    if (init_cc_client) {
        // Only while the client signs on: child workspaces get copies of this block.
        get_pref(company, 0, "CC PASSWORD", reinterpret_cast<uchar*>(p.cc_password), sizeof p.cc_password - 1);
        init_cc_client();
        explicit_bzero(p.cc_password, sizeof p.cc_password);
    }
}
