// The table of what a library offers, for its first file, exports.cpp:
//
//     static const krt_export table[] = {
//         ENTRY(1, ini),                  // void(void), hidden: reached through this table only
//         SERVICE(11, custledger_mmd),    // any signature; scripts can call it when they have its kinds of values
//         SERVICE_AS(17, "pause", pause_),
//     };
//     EXPORTS("custledger", 3, 3, table)  // name, tile, slot in exception_address
//
// EXPORTS also defines the library's own "gbl" and sets it when the library is loaded.
#pragma once
#include "workspace.h"
#include "guards.h"

namespace script
{

template <class T>
inline constexpr bool is_text = std::is_same_v<T, ctext> || std::is_same_v<T, uchar*> ||
                                std::is_same_v<T, const uchar*> || std::is_same_v<T, const char*>;
template <class T>
inline constexpr bool is_reference = std::is_pointer_v<T>&& std::is_arithmetic_v<std::remove_pointer_t<T>> &&
                                     !std::is_const_v<std::remove_pointer_t<T>> && !is_text<T>;
template <class T>
inline constexpr bool is_known =
    std::is_arithmetic_v<T> || is_text<T> || is_reference<T> || std::is_same_v<T, MMD*> || std::is_same_v<T, PWS*>;

template <class T>
T number(const krt_value& v)
{
    if (v.kind == VALUE_DECIMAL) return T(v.decimal);
    if (v.kind == VALUE_TEXT) return std::is_floating_point_v<T> ? T(sbtof(v.text)) : T(s8btd(v.text));
    return v.kind == VALUE_WHOLE ? T(v.whole) : T(0);
}

// An argument for the length of the call. What a function writes through a pointer goes back into the script's value.
template <class T>
struct Argument {
    explicit Argument(krt_value& value) : value_(value)
    {
        if constexpr (is_reference<T>) kept_ = number<std::remove_pointer_t<T>>(value);
    }
    ~Argument()
    {
        if constexpr (is_reference<T>) {
            if (value_.kind == VALUE_DECIMAL) value_.decimal = double(kept_);
            if (value_.kind == VALUE_WHOLE) value_.whole = i64(kept_);
        }
    }
    operator T()
    {
        if constexpr (std::is_same_v<T, const char*>)
            return value_.kind == VALUE_TEXT ? reinterpret_cast<const char*>(value_.text) : nullptr;
        else if constexpr (is_text<T>)
            return T(value_.kind == VALUE_TEXT ? value_.text : nullptr);
        else if constexpr (is_reference<T>)
            return value_.kind == VALUE_NONE ? nullptr : &kept_;
        else if constexpr (std::is_same_v<T, MMD*>) {
            MMD* handle = KRT_get_global()->G_MMD_base;
            const u32 n = number<u32>(value_);
            return handle && n && n < 10000 && handle[n].MMD_handle == n ? handle + n : nullptr;
        } else if constexpr (std::is_same_v<T, PWS*>)
            return number<u32>(value_) ? krt_pws() : nullptr;
        else
            return number<T>(value_);
    }

private:
    krt_value& value_;
    std::conditional_t<is_reference<T>, std::remove_pointer_t<T>, char> kept_{};
};

template <class T>
void answer(krt_value& result, T value)
{
    if constexpr (std::is_floating_point_v<T>) {
        result.kind = VALUE_DECIMAL;
        result.decimal = double(value);
    } else if constexpr (is_text<T>) {
        result.kind = VALUE_TEXT;
        const ctext text(value);
        result.text = const_cast<uchar*>(static_cast<const uchar*>(text));
    } else {
        result.kind = VALUE_WHOLE;
        if constexpr (std::is_same_v<T, MMD*>)
            result.whole = value ? value->MMD_handle : 0;
        else if constexpr (std::is_pointer_v<T>)
            result.whole = value != nullptr;
        else
            result.whole = i64(value);
    }
}

// A call whose result has this kind only asks which kind it would have, and which arguments are texts.
constexpr u8 asks_kind = 0xFF;

template <auto Function, class Result, class... Types, size_t... N>
void call(krt_call& c, Result (*)(Types...), std::index_sequence<N...>)
{
    if (c.result.kind == asks_kind) {
        if constexpr (std::is_void_v<Result>)
            c.result.kind = VALUE_NONE;
        else
            c.result.kind = std::is_floating_point_v<Result> ? VALUE_DECIMAL
                            : is_text<Result>                ? VALUE_TEXT
                                                             : VALUE_WHOLE;
        ((c.argument[N].kind = is_text<Types> ? VALUE_TEXT : VALUE_NONE), ...);
        return;
    }
    for (u16 missing = c.count; missing < sizeof...(Types) && missing < 16; ++missing) c.argument[missing] = {};
    if constexpr (std::is_void_v<Result>) {
        c.result = {};
        Function(Argument<Types>(c.argument[N])...);
    } else
        answer(c.result, Function(Argument<Types>(c.argument[N])...));
}
template <auto Function, class Result, class... Types>
constexpr krt_script_fn caller(Result (*)(Types...))
{
    if constexpr (sizeof...(Types) <= 16 && (is_known<Types> && ...) && (std::is_void_v<Result> || is_known<Result>))
        return [](krt_call& c) { call<Function>(c, Function, std::index_sequence_for<Types...>{}); };
    else
        return nullptr;  // takes structures: scripts have none
}
template <auto Function, class Result, class... Types>
constexpr krt_script_fn caller(Result (*)(Types..., ...))
{
    return nullptr;
}

constexpr bool takes_nothing(void (*)()) { return true; }
template <class Function>
constexpr bool takes_nothing(Function)
{
    return false;
}

}  // namespace script

// An entry function of the libraries in whose place a client may have his own. These are the standard ones.
inline void version_info()
{
    cpn("NONE", gbl->G_version, 9);
    gbl->G_version_flag |= 1;
}

#define ENTRY(ordinal, function) ENTRY_AS(ordinal, #function, function)
#define ENTRY_AS(ordinal, name, function)                                                          \
    {                                                                                              \
        ordinal, name, static_cast<void (*)()>(function), true, script::caller<function>(function) \
    }
#define SERVICE(ordinal, function) SERVICE_AS(ordinal, #function, function)
#define SERVICE_AS(ordinal, name, function)                                                     \
    {                                                                                           \
        ordinal, name, reinterpret_cast<void (*)()>(function), script::takes_nothing(function), \
            script::caller<function>(function)                                                  \
    }

#define EXPORTS(name, tile, slot, table)                                                 \
    GBL* gbl;                                                                            \
    static void attach()                                                                 \
    {                                                                                    \
        gbl = KRT_get_global();                                                          \
        if (slot) gbl->exception_address[slot] = const_cast<krt_library*>(&krt_exports); \
    }                                                                                    \
    extern "C" const krt_library krt_exports = {name, "9.0(A)", tile, slot, attach, table, u16(std::size(table))};
