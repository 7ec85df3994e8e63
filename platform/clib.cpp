// What the C library lacks, or does worse than the system needs.
#include "handles.h"
#include <charconv>
#include <crypt.h>

i32 _i64toa_s(i64 value, BUF text, u64 size, int base)
{
    char* out = static_cast<char*>(text);
    char digits[72];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, base).ptr;
    const size_t length = size_t(end - digits);
    if (size) *out = 0;
    if (length >= size) return ERANGE;
    std::memcpy(out, digits, length);
    out[length] = 0;
    return 0;
}

// Merges runs that grow from one row. Equal rows keep their order, and a comparison that contradicts itself
// costs the order only: no step looks outside its two runs.
void pf_sort(void* rows, u64 count, u64 size, int (*compare)(const void*, const void*))
{
    if (count < 2 || !size) return;
    const std::unique_ptr<char[]> space(new char[count * size]);
    char *from = static_cast<char*>(rows), *to = space.get();
    for (u64 run = 1; run < count; run *= 2) {
        for (u64 begin = 0; begin < count; begin += 2 * run) {
            const u64 middle = std::min(begin + run, count), end = std::min(begin + 2 * run, count);
            u64 left = begin, right = middle;
            for (u64 out = begin; out < end; ++out) {
                const bool take_right =
                    left == middle || (right < end && compare(from + right * size, from + left * size) < 0);
                std::memcpy(to + out * size, from + (take_right ? right++ : left++) * size, size);
            }
        }
        std::swap(from, to);
    }
    if (from != rows) std::memcpy(rows, from, count * size);
}

i32 pf_password_hash(TEXT typed, BUF kept, u32 size)
{
    crypt_data work{};
    char setting[CRYPT_GENSALT_OUTPUT_SIZE];
    if (!crypt_gensalt_rn("$y$", 0, nullptr, 0, setting, sizeof setting)) return pf::fail(ERROR_BAD_ARGUMENT);
    const char* hash = crypt_r(static_cast<const char*>(typed), setting, &work);
    if (!hash || *hash == '*' || std::strlen(hash) >= size) return pf::fail(ERROR_BAD_ARGUMENT);
    std::strcpy(static_cast<char*>(kept), hash);
    return 1;
}

i32 pf_password_ok(TEXT typed, TEXT kept)
{
    const char* wanted = static_cast<const char*>(kept);
    if (!wanted || *wanted != '$') return 0;  // never the old, weak forms
    crypt_data work{};
    const char* hash = crypt_r(static_cast<const char*>(typed), wanted, &work);
    if (!hash || *hash == '*' || std::strlen(hash) != std::strlen(wanted)) return 0;
    uchar different = 0;
    for (size_t i = 0; hash[i]; ++i) different |= uchar(hash[i] ^ wanted[i]);
    return !different;
}
