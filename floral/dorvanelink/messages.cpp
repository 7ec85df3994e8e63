/*
 * Turns messages into bytes and back, with helpers for numbers and for fields of several lines.
 * Each message begins with a Header; behind it comes a Reply, or the image of a temporary record.
 * The function read checks the sizes, then lets read_reply or read_image fill an Arrived. An image
 * is checked as a whole before a field is read from it, and its texts are cleaned on the way into
 * a new record.
 */
#include "messages.h"
#include <random>
#include "../../runtime/record/image.h"

namespace partners
{

namespace
{

#pragma pack(push, 1)
// Copied to and from the bytes as it lies in memory, so size and order of the members are the
// format itself.
struct Header {
    i32 body_length;
    u16 reply_flag, kind;
};
struct Reply {
    char order[22], letter, end;
};
#pragma pack(pop)
static_assert(sizeof(Header) == 8 && sizeof(Reply) == 24);

template <class Bytes>
std::string as_bytes(const Bytes& value)
{
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

// Without the cast to uchar a negative char would print as eight digits and be cut to "FF".
std::string in_digits(std::string_view bytes)
{
    std::string text;
    for (const char c : bytes) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X", uchar(c));
        text += digits;
    }
    return text;
}

// FNV-1a with a shifted start: another begin gives a second, different hash of the same bytes.
u64 hash_of(std::string_view bytes, u64 begin)
{
    u64 hash = 0xCBF29CE484222325 + begin;
    for (const char c : bytes) hash = (hash ^ uchar(c)) * 0x100000001B3;
    return hash;
}

// Fields that each kind has, and no others.
struct Fields {
    u16 kind;
    u16 first, last;
};
// A kind can have several ranges, and all of them are read. A kind with none is unknown and its
// message is refused; a new field must be entered here or it is dropped on arrival.
constexpr Fields fields_of[] = {
    {rec::message::k_items, 1, 17},    {rec::message::k_order, 1, 25},        {rec::message::k_order, f_cycle, f_part},
    {rec::message::k_customer, 1, 18}, {rec::message::k_labels, 42, 48},      {rec::message::k_labels, 60, 70},
    {rec::message::k_labels, 86, 87},  {rec::message::k_confirmations, 4, 4}, {rec::message::k_confirmations, 11, 13}};

// Characters that no clerk could have typed go; the marks between lines and parts stay.
std::string cleaned(const uchar* text)
{
    std::string clean;
    for (u16 lines = 1; *text && lines <= most_lines; ++text) {
        if (*text == 255) ++lines;
        if (*text >= 32 && lines <= most_lines) clean += char(*text);
    }
    return clean;
}

bool read_image(std::string_view body, Arrived& message)
{
    // The checks read numbers in place: the bytes need a start of their own.
    std::vector<u64> place(body.size() / 8 + 1);
    // One word more than size / 8 takes the remainder: 20 bytes get 3 words, the last 4 bytes
    // staying zero.
    std::memcpy(place.data(), body.data(), body.size());
    const auto* const bytes = reinterpret_cast<const uchar*>(place.data());
    // Must come first: image::text finds its way by numbers inside the image.
    if (!image::sound(bytes, body.size())) return false;
    message.fields.reset(rctmp());
    bool is_known = false;
    for (const Fields& fields : fields_of) {
        if (fields.kind != message.kind) continue;
        is_known = true;
        for (u16 field = fields.first; field <= fields.last; ++field)
            if (const std::string text = cleaned(image::text(bytes, field)); !text.empty())
                fdput(message.fields, field, 0, text.c_str());
    }
    // An id is 32 capital hex digits, as new_id makes them. Cutting at 33 and not at 32 lets one
    // that is too long fail the test.
    const std::string id = cleaned(image::text(bytes, id_field)).substr(0, 33);
    if (id.size() == 32 && id.find_first_not_of("0123456789ABCDEF") == id.npos) message.id = id;
    return is_known;
}

bool read_reply(std::string_view body, Arrived& message)
{
    Reply reply{};
    // The letter must be there but the last byte may be missing, so 23 bytes are enough.
    if (body.size() < offsetof(Reply, end)) return false;
    std::memcpy(&reply, body.data(), std::min(body.size(), sizeof reply));
    const std::string_view order(reply.order, strnlen(reply.order, sizeof reply.order));
    for (const char c : order)
        if (uchar(c) >= 32) message.order += c;
    message.letter = reply.letter;
    return !message.order.empty();
}

}  // namespace

// Four numbers of 32 bits are 16 bytes, or 32 digits.
std::string new_id()
{
    std::random_device chance;
    std::string bytes;
    for (int n = 0; n < 4; ++n) bytes += as_bytes(u32(chance()));
    return in_digits(bytes);
}

std::string written(u16 kind, MMD* fields)
{
    // The id goes in before the image is taken, and only if there is none, so a record that is
    // written twice keeps its id.
    if (!*fdget(fields, id_field, 1)) fdput(fields, id_field, 1, new_id().c_str());
    std::string image(reinterpret_cast<const char*>(fields->MMD_buf), fields->MMD_RCD->RCD_siz);
    return as_bytes(Header{i32(image.size()), 0, kind}) + image;
}

std::string written_reply(ctext order, char letter)
{
    std::string number(order.line());
    // "1234" and "DV1234" both travel as "DV1234".
    if (!cmpbcn(number.c_str(), "DV", 2)) number.erase(0, 2);
    Reply reply{{}, letter, 0};
    cpn(("DV" + number).c_str(), reinterpret_cast<uchar*>(reply.order), sizeof reply.order - 1);
    return as_bytes(Header{0, 1, rec::message::k_reply}) + as_bytes(reply);
}

// False can leave the message partly filled, so its fields count only after true. A reply is
// tested before the length, because written_reply puts 0 there.
bool read(std::string_view bytes, i64 sent, Arrived& message)
{
    Header header;
    if (bytes.size() < sizeof header || bytes.size() > largest_message) return false;
    std::memcpy(&header, bytes.data(), sizeof header);
    const std::string_view body = bytes.substr(sizeof header);
    message.kind = header.kind;
    if (header.reply_flag) return header.kind == rec::message::k_reply && read_reply(body, message);
    // Zero and negative lengths go first; as size_t a negative one would be huge. The length must
    // match exactly, so a file that is cut short is refused.
    if (header.body_length <= 0 || size_t(header.body_length) != body.size()) return false;
    if (!read_image(body, message)) return false;
    // The same bytes with the same date give the same id, so a file that is read again is
    // recognized. Two hashes of 8 bytes make the usual 32 digits.
    if (message.id.empty()) {
        const std::string whole = std::string(bytes) + as_bytes(sent);
        message.id = in_digits(as_bytes(hash_of(whole, 0)) + as_bytes(hash_of(whole, 1)));
    }
    return true;
}

std::string file_safe(std::string_view number)
{
    std::string safe;
    for (const char c : number)
        if (std::isalnum(uchar(c)) || c == '-') safe += c;
    return safe;
}

std::string order_part(ctext number)
{
    const std::string_view text = number.line();
    if (cmpbcn(std::string(text).c_str(), "DV", 2)) return file_safe(text);
    // In "DV1234-07" the "-" is at 6, so 4 characters are taken from 2 on. Without a "-" the
    // length is huge and the rest is taken whole.
    return file_safe(text.substr(2, text.find('-') - 2));
}

std::string with_point(i64 four_decimals)
{
    char number[40];
    std::snprintf(number, sizeof number, "%.4f", double(four_decimals) / 10000);
    std::string shown = number;
    // The point stops the trimming: 100000 goes from "10.0000" to "10." and then to "10", keeping
    // its own zero.
    shown.erase(shown.find_last_not_of('0') + 1);
    if (shown.ends_with('.')) shown.pop_back();
    return shown;
}

std::string joined(MMD* record, i32 field, char mark)
{
    std::string text(ctext(fdget(record, field, 0)).whole());
    std::replace(text.begin(), text.end(), char(255), mark);
    return text;
}

// Empty parts count: "a^^b" gives three, "a^" two, and an empty text one. What lies beyond the
// first 500 is left out.
std::vector<std::string> parts(std::string_view text, char mark)
{
    std::vector<std::string> all;
    for (size_t at = 0; at <= text.size() && all.size() < most_lines;) {
        const size_t end = std::min(text.find(mark, at), text.size());
        all.emplace_back(text.substr(at, end - at));
        at = end + 1;
    }
    return all;
}

// Empty lines at the end are dropped, so "a^b^^" is stored as two lines. A mark within the words
// themselves also begins a new line.
void put_parted(MMD* record, i32 field, std::string_view text, char mark)
{
    std::string lines(text);
    std::replace(lines.begin(), lines.end(), mark, char(255));
    while (lines.ends_with(char(255))) lines.pop_back();
    fdput(record, field, 0, lines.c_str());
}

}  // namespace partners
