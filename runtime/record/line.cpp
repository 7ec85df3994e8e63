// Who the server is, and how this computer proves itself to it.
#include "line.h"
#include "sealed.h"

namespace books
{
namespace
{

std::string setting(const char* key)
{
    char file[4096], value[1000];
    pf_settings_file(file, sizeof file);
    GetPrivateProfileStringA("server", key, "", value, sizeof value, file);
    return value;
}

std::string beside_settings(const char* name)
{
    char file[4096], path[4096];
    pf_settings_file(file, sizeof file);
    std::string wanted(file);
    wanted = wanted.substr(0, wanted.find_last_of("\\/") + 1) + name;
    return pf_path(wanted.c_str(), true, path, sizeof path) ? path : wanted;
}

// The settings are read by many, so no password stands there; and no line may be weaker than we think it is.
std::string fault_of(const std::string& address)
{
    PQconninfoOption* const parts = PQconninfoParse(address.c_str(), nullptr);  // what it tells repeats passwords
    std::string fault = parts ? "" : "the address of the server in the settings is wrong";
    for (const PQconninfoOption* part = parts; part && part->keyword; ++part) {
        const std::string_view name = part->keyword, value = part->val ? part->val : "";
        if (value.empty()) continue;
        if (name == "password" || name == "sslpassword")
            fault = "the settings hold the server's password in clear. Write it into secrets.ini beside them";
        if ((name == "sslmode" && value != "verify-full") || (name == "gssencmode" && value != "disable"))
            fault = "the settings ask for a line to the server that others could read";
    }
    PQconninfoFree(parts);
    return fault;
}

// A server that is away, or just starts, is another matter than one that keeps us out.
bool is_answer(const std::string& why)
{
    const auto says = [&](const char* part) { return why.find(part) != why.npos; };
    if (says("database system is") || says("too many clients") || says("terminating connection")) return false;
    return says("FATAL:") || says("certificate") || says("SSL") || says("password");
}

}  // namespace

bool server_is_named() { return !setting("address").empty(); }

PGconn* call_server(const std::string& database, const std::string& who, Refusal& refusal)
{
    const std::string address = setting("address");
    refusal = {address.empty() ? "the settings name no server" : fault_of(address), true};
    if (!refusal.why.empty()) return nullptr;
    char password[400] = "";
    krt_own_secret("server", "PASSWORD", password, sizeof password);
    const std::string certificate = beside_settings("server.crt");
    // Plans by look-up: tables change faster than what the server knows of them. Their costs look high, and it would
    // compile each in every session. A station that dies is noticed within
    // 25 s, also while an answer is under way.
    constexpr const char* options =
        "-c client_min_messages=error -c synchronous_commit=on -c idle_in_transaction_session_timeout=10s "
        "-c enable_hashjoin=off -c enable_mergejoin=off -c enable_seqscan=off -c jit=off "
        "-c tcp_keepalives_idle=10 -c tcp_keepalives_interval=5 -c tcp_keepalives_count=3 -c tcp_user_timeout=25000";
    const std::pair<const char*, const char*> parts[] = {
        {"dbname", address.c_str()},  // the first one may be a whole address
        {"dbname", database.c_str()},
        {"application_name", who.c_str()},
        {"options", options},
        {"sslmode", "verify-full"},  // on a socket of this computer there is none
        {"sslrootcert", access(certificate.c_str(), R_OK) ? nullptr : certificate.c_str()},
        {"gssencmode", "disable"},
        {"connect_timeout", "5"},
        {"keepalives_idle", "10"},
        {"keepalives_interval", "5"},
        {"keepalives_count", "3"},
        {"tcp_user_timeout", "25000"},
        {"password", *password ? password : nullptr},
    };
    std::vector<const char*> names, values;
    for (const auto& [name, value] : parts) names.push_back(name), values.push_back(value);
    names.push_back(nullptr), values.push_back(nullptr);
    PGconn* line = PQconnectdbParams(names.data(), values.data(), 1);
    explicit_bzero(password, sizeof password);
    if (PQstatus(line) == CONNECTION_OK) return line;
    refusal.why = PQerrorMessage(line);
    refusal.is_answer = is_answer(refusal.why);
    while (!refusal.why.empty() && refusal.why.back() == '\n') refusal.why.pop_back();
    // Its own advice would be to look for these elsewhere, or to do without.
    if (PQconnectionNeedsPassword(line))
        refusal.why = "secrets.ini beside the settings holds no password for the server that this computer can read";
    if (refusal.why.find("root certificate file") != std::string::npos)
        refusal.why = "the server's certificate, server.crt, is missing beside the settings";
    PQfinish(line);
    return nullptr;
}

Values& Values::add(const std::vector<u64>& addresses)
{
    Array all(Array::int8, addresses.size());
    for (const u64 address : addresses) all.add(address);
    return text(std::move(all).text());
}

bool Values::send(PGconn* line, const char* prepared) const
{
    std::vector<const char*> values;
    std::vector<int> lengths, formats(values_.size(), 1);
    for (size_t i = 0; i < values_.size(); ++i) {
        values.push_back(values_[i].data());
        lengths.push_back(int(values_[i].size()));
    }
    return PQsendQueryPrepared(line, prepared, int(values.size()), values.data(), lengths.data(), formats.data(), 1);
}

Array::Array(Type type, size_t count)
{
    for (const i32 word : {i32(count != 0), i32(1), i32(type)}) Values::put(text_, word);  // dimensions, nulls, type
    if (count) Values::put(text_, i32(count)), Values::put(text_, i32(1));
}

void Array::add(const void* from, size_t size)
{
    Values::put(text_, from ? i32(size) : i32(-1));
    if (from) text_.append(static_cast<const char*>(from), size);
}

}  // namespace books
