// Secrets are sealed with a key that lies in the account's own folder: who copies a company's folder, or has its
// backup, can't read them.
#include "sealed.h"
#include <filesystem>
#include <memory>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <pwd.h>
#include <unistd.h>
#include "settings.h"

namespace pf
{
namespace
{

constexpr int key_size = 32, nonce_size = 12, tag_size = 16;

std::string key_file()
{
    if (headless()) return out_file("secrets.key");
    const char* own = getenv("XDG_DATA_HOME");
    const passwd* account = getpwuid(getuid());
    const std::string folder = own && *own == '/' ? own : account ? account->pw_dir + std::string("/.local/share") : "";
    return folder.empty() ? "" : folder + "/quenvale/secrets.key";
}

// Made with the first secret. Of two programs that make one at the same moment, both use the one that came first.
bool make_key(const std::string& path)
{
    std::error_code none;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), none);
    uchar key[key_size];
    std::string own = path + ".XXXXXX";
    const int file = RAND_bytes(key, key_size) == 1 ? mkstemp(own.data()) : -1;
    if (file < 0) return false;
    const bool written = write(file, key, key_size) == key_size && !fsync(file);
    close(file);
    explicit_bzero(key, key_size);
    const bool is_there = written && (!link(own.c_str(), path.c_str()) || errno == EEXIST);
    unlink(own.c_str());
    return is_there;
}

class Sealer
{
public:
    Sealer(bool seals, const uchar* nonce) : context_(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free)
    {
        const std::string path = key_file();
        std::string key;
        if (path.empty() || (!read_whole(path, key) && !(seals && make_key(path) && read_whole(path, key)))) return;
        ready_ = key.size() == key_size && context_ &&
                 EVP_CipherInit_ex(context_.get(), EVP_aes_256_gcm(), nullptr,
                                   reinterpret_cast<const uchar*>(key.data()), nonce, seals) == 1;
        explicit_bzero(key.data(), key.size());
    }
    // The tag proves that nobody changed the text; it is made when sealing, and asked for when reading.
    bool run(const uchar* from, int count, uchar* to, uchar* tag, bool seals)
    {
        int done = 0, rest = 0;
        if (!ready_) return false;
        if (!seals && EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_GCM_SET_TAG, tag_size, tag) != 1) return false;
        return EVP_CipherUpdate(context_.get(), to, &done, from, count) == 1 &&
               EVP_CipherFinal_ex(context_.get(), to + done, &rest) == 1 &&
               (!seals || EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_GCM_GET_TAG, tag_size, tag) == 1);
    }

private:
    std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context_;
    bool ready_ = false;
};

constexpr char digits[] = "0123456789abcdef";

}  // namespace
}  // namespace pf

using namespace pf;

// As it is kept: nonce, text and tag in hexadecimal digits.
bool pf_seal(TEXT text, BUF to, u32 size)
{
    const std::string_view plain(static_cast<const char*>(text));
    std::vector<uchar> bytes(nonce_size + plain.size() + tag_size);
    auto* out = static_cast<char*>(to);
    *out = 0;
    if (bytes.size() * 2 >= size || RAND_bytes(bytes.data(), nonce_size) != 1) return false;
    uchar* const tag = bytes.data() + nonce_size + plain.size();
    if (!Sealer(true, bytes.data())
             .run(reinterpret_cast<const uchar*>(plain.data()), int(plain.size()), bytes.data() + nonce_size, tag,
                  true))
        return false;
    for (const uchar byte : bytes) {
        *out++ = digits[byte >> 4];
        *out++ = digits[byte & 15];
    }
    *out = 0;
    return true;
}

bool pf_unseal(TEXT sealed, BUF to, u32 size)
{
    const std::string_view kept(static_cast<const char*>(sealed));
    auto* out = static_cast<uchar*>(to);
    *out = 0;
    std::vector<uchar> bytes;
    for (size_t i = 0; i + 1 < kept.size(); i += 2) {
        const char *high = std::strchr(digits, kept[i]), *low = std::strchr(digits, kept[i + 1]);
        if (!high || !low) return false;
        bytes.push_back(uchar((high - digits) << 4 | (low - digits)));
    }
    if (bytes.size() < nonce_size + tag_size || bytes.size() - nonce_size - tag_size >= size) return false;
    const size_t length = bytes.size() - nonce_size - tag_size;
    const bool is_ours =
        Sealer(false, bytes.data())
            .run(bytes.data() + nonce_size, int(length), out, bytes.data() + nonce_size + length, false);
    out[is_ours ? length : 0] = 0;
    if (!is_ours) explicit_bzero(out, length);
    return is_ours;
}
