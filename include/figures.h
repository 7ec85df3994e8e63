// Money, prices and quantities, told apart where they meet: each counts something else, and one taken for another would
// cost money. All read as plain numbers. A plain number is money; where it is anything else, that is said.
#pragma once
#include <compare>
#include <concepts>
#include <cstddef>
#include <type_traits>
#include "types.h"

template <class What>
class Figure
{
public:
    static constexpr bool is_money = std::is_same_v<What, struct Money>;

    constexpr Figure() = default;
    template <std::integral Number>  // so that no figure of another kind becomes one
    constexpr explicit(!is_money) Figure(Number number) : number_(i64(number))
    {
    }
    constexpr Figure(std::nullptr_t) requires(!is_money) {}  // 0 is nothing of anything

    constexpr operator i64() const { return number_; }
    constexpr Figure operator-() const { return Figure(-number_); }
    constexpr Figure& operator+=(Figure more) { return *this = *this + more; }
    constexpr Figure& operator-=(Figure less) { return *this = *this - less; }

private:
    i64 number_ = 0;
};

template <class A, class B>
constexpr Figure<A> operator+(Figure<A> a, Figure<B> b)
{
    static_assert(std::is_same_v<A, B>, "they count different things");
    return Figure<A>(i64(a) + i64(b));
}
template <class A, class B>
constexpr Figure<A> operator-(Figure<A> a, Figure<B> b)
{
    return a + -b;
}
template <class A, class B>
constexpr auto operator<=>(Figure<A> a, Figure<B> b)
{
    static_assert(std::is_same_v<A, B>, "they count different things");
    return i64(a) <=> i64(b);
}
template <class A, class B>
constexpr bool operator==(Figure<A> a, Figure<B> b)
{
    return a <=> b == 0;
}
template <class What>
constexpr Figure<What> abs(Figure<What> f)
{
    return i64(f) < 0 ? -f : f;
}

using Cents = Figure<struct Money>;
using UnitPrice = Figure<struct PriceOfOne>;  // or what one costs; 4 decimals
constexpr i64 cent = 100;                     // of them
using Quantity = Figure<struct Pieces>;       // 4 decimals

static_assert(!std::is_constructible_v<Cents, UnitPrice> && !std::is_constructible_v<UnitPrice, Quantity> &&
              !std::is_convertible_v<i64, Quantity> && sizeof(Quantity) == sizeof(i64));
