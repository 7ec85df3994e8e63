// The way of messages. One that goes out is written with what it tells, and sent by a thread that does not give up. One
// that came in is kept in the same commit as what it has done, so nothing happens twice.
#pragma once
#include "messages.h"

namespace partners
{

struct Outgoing {
    u16 kind;
    DMA partner;
    std::string name;   // at the partner: "updates/B1234P.KAV"
    std::string about;  // number of the document
    std::string bytes;
};
// Belongs to the calling step: the message exists when that is committed. False, and told: the disk took nothing.
bool post(u16 dbcur, const Outgoing& message);

// The first try, at once, while the user reads "Sending ... to NAME by FTP". What fails is told once and goes later: then the
// answer is false.
bool send_now(u16 dbcur, DMA partner);

void send_waiting(u16 dbcur);  // what is due
// Of a company on a server each computer sends what was filed there. One that came from a backup has lost it.
bool lies_elsewhere(u16 dbcur, MMD* waiting);
constexpr const char* words_of_elsewhere = "It lies at another computer, or is lost. Send its document again";
void drop_forgotten_files(u16 dbcur);
// Never what a link leads to: partners put files beside ours. Empty = it can't be read, or is larger.
std::string bytes_of(const std::string& path, u32 most = 0xFFFFFFFE);
bool write_file_whole(const std::string& path, const std::string& bytes);  // through to the disk
void send_again(u16 dbcur, DMA record);

// ---- What came in. All of it belongs to the calling step.
bool was_done(u16 dbcur, const Arrived& message);
// False: that could not be written.
bool keep_as(u16 dbcur, const Arrived& message, u16 state, DMA partner, ctext about, ctext why = nullptr);

bool keep_bytes(u16 dbcur, const Arrived& message);  // beside the company, until what it asks for is done
void keep_aside(u16 dbcur, const std::string& id, u16 kind, const std::string& file_name, const char* why);

void keep_letter(u16 dbcur, const std::string& to, const std::string& about,
                 const std::string& why);  // "" = it was sent

// Numbers of what was made for something, so that it isn't made twice: each once, in the commit that makes it. What and key
// have 30 characters together.
bool remember(u16 dbcur, const std::string& what, const std::string& key, const std::string& number);
std::vector<std::string> remembered(u16 dbcur, const std::string& what, const std::string& key);

}  // namespace partners
