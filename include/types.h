// The basic types of the system. Record addresses and money are 64 bits wide everywhere.
#pragma once
#include <cstdint>

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;
using uchar = unsigned char;
using ushort = u16;
using DMA = u64;        // record address, 0 = none
using doubleint = i64;  // money in cents, or a number with four implied decimals

struct MMD;
struct GBL;
struct PWSSTRUCT;
using PWS = PWSSTRUCT;
struct pcoord;
struct pcolor;
