// The keys of a search header, taken out of its arrays and put back.
#pragma once
#include "guards.h"

namespace search
{

constexpr u16 typed_texts = 2;  // field of keyid: what was typed on each prompt, for the list of keys

constexpr u32 most_links = 3;
using Links = DMA[most_links];  // an account, profit centre and job, or an item and its part

enum class Kind : u8 { text, number, date, letters, address };

struct Key {
    u16 prompt;
    u16 modif;       // KEY_
    bool with_last;  // belongs to the same alternative as the key before it
    bool bare;       // typed without any sign: texts then need only begin so
    Kind kind;
    u8 decimals;
    std::string data;  // the text with its closing 0, or addresses
};

std::vector<Key> load(const SRH* sr);
void store(SRH* sr, const std::vector<Key>& keys);

// What a program did with the key last offered counts from now on.
void settle(SRH* sr);

std::vector<Key> parse(std::string_view text, u16 prompt, u32 flags, u32 modifier);

bool begins_sign(u16 modif);  // equal or not equal
std::string upper(std::string_view text);
bool matches(std::string_view pattern, std::string_view text);  // * any run, ? one character; capitals only

}  // namespace search
