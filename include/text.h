// Texts, numbers, dates, masks, currency, document counters, settings and rights: what every program calls
// of the libraries string, using, exchange, formcounters and prefstore.
//
// Texts are single bytes of code page 437. A text that is only read is a ctext: it ends at its first byte 0
// or 255, so that a line inside a record is read as that line alone. Functions marked "whole" read on to the
// byte 0 and treat 255 as a character. Sizes are the greatest number of characters, the closing 0 not counted;
// results are cut there and always closed.
//
// A function called without a buffer answers one of 32 result texts of the calling thread: good until 32
// further such calls. Positions count from 1, 0 = not found. Yes and no are 1 and 0.
//
// Sources must not import namespace std: fill, replace, insert and others are global names here.
#pragma once
#include <cstddef>
#include <string_view>
#include <type_traits>
#include "types.h"

// A pointer to a text, passed like one. Null reads as "".
class ctext
{
public:
    constexpr ctext(std::nullptr_t = nullptr) : text_(nullptr) {}
    constexpr ctext(const uchar* text) : text_(text) {}
    ctext(const char* text) : text_(reinterpret_cast<const uchar*>(text)) {}
    template <class T>
    requires(std::is_class_v<T>&& std::is_convertible_v<const T&, const uchar*>) ctext(const T& text) : text_(text) {}

    constexpr operator const uchar*() const { return text_ ? text_ : empty_; }
    constexpr bool given() const { return text_ != nullptr; }  // false for null only

    std::string_view line() const  // up to the byte 0 or 255
    {
        const uchar* start = *this;
        const uchar* end = start;
        while (*end && *end != 255) ++end;
        return {reinterpret_cast<const char*>(start), size_t(end - start)};
    }
    std::string_view whole() const { return reinterpret_cast<const char*>(static_cast<const uchar*>(*this)); }

private:
    static constexpr uchar empty_[1] = {0};
    const uchar* text_;
};
static_assert(sizeof(ctext) == sizeof(void*) && std::is_trivially_copyable_v<ctext>);

#pragma GCC visibility push(default)
extern "C" {

// ---- string: copy and build. Source comes first, buffers may overlap
uchar* cpn(ctext source, uchar* target, int max);  // one line
uchar* cpc(ctext source, uchar* target, int max);  // whole: all lines with their separators
uchar* cpcat(int max, uchar* target, ctext part, ...) __attribute__((sentinel));  // appends; close with nullptr
void cpbuf(const void* source, void* target, int n);                              // n bytes, nothing closed
void nulls(void* buffer, int n);
void fill(uchar* buffer, int n, uchar c);                         // n times c, nothing closed
uchar* _chars(uchar* buffer, uchar c, int count, int max = 199);  // a text of count times c
int len(ctext text);                                              // of the line
int lenstr(ctext text);                                           // whole
uchar* fndend(uchar* text);  // whole: the last character, the closing 0 of an empty text
uchar* sinstr(ctext text, int from, int to, uchar* buffer = nullptr);  // both included; negative: from the end
uchar* GetSeg(ctext text, int n, uchar separator);                     // n-th piece, "" behind the last

// ---- string: compare. 0 equal, -1 when a sorts before b, 1 when it sorts after
int cmpb(ctext a, ctext b);
int cmpbn(ctext a, ctext b);  // letter case ignored
int cmpbc(ctext a, ctext b, int n);
int cmpbcn(ctext a, ctext b, int n);
int cmpbuf(const void* a, const void* b, int n);  // 0 when n bytes are equal
int cmpbz(ctext pattern, ctext text);             // ? any character, * the whole rest; 0 = matches

// ---- string: search
int srhc(ctext text, uchar c);      // first occurrence
int srhbc(ctext text, uchar c);     // last occurrence, counted from the front
int srhs(ctext text, ctext part);   // never finds an empty part
int srhsn(ctext text, ctext part);  // letter case ignored
int srhm(ctext text, ctext set);    // first character that belongs to the set
int countch(ctext text, uchar c);
int srhs_MMD(MMD* record, ctext term, int mark);  // a line of the record holds the term; mark 0x2: begins with it

// ---- string: edit in place, whole; all answer the text
uchar* ucl(uchar* text);       // upper case
uchar* lcs(uchar* text);       // lower case
uchar* rmvwhite(uchar* text);  // blanks and tabs: all, leading, trailing
uchar* rmvled(uchar* text);
uchar* rmvtrl(uchar* text);
uchar* rmvnan(uchar* text);             // keeps letters and digits
uchar* rmvnnm(uchar* text);             // keeps digits
uchar* rmvchr(uchar* text, ctext set);  // every character of the set
uchar* rmvtrlz(uchar* text);            // zeros at the end behind a decimal point, then a bare point
uchar* replace(uchar* text, uchar from, uchar to);
uchar* scrnch(uchar* text, int n);                        // drops the first n characters
[[nodiscard]] uchar* insert(ctext text, uchar c, int n);  // a new text: c behind the first n characters

// ---- string: lists of codes parted by commas; only whole members count
int CheckFlagString(ctext list, ctext codes);         // any of the codes is a member
int SetFlagString(uchar* list, int max, ctext code);  // both answer 1 when the list changed
int ClearFlagString(uchar* list, ctext codes);
uchar* ResolveUserGroup(uchar* list, int max);  // user groups become their members

// ---- string: numbers
i16 sbtos(ctext text);
i32 sbtol(ctext text);
double sbtof(ctext text);
uchar* sstob(i16 value, uchar* buffer = nullptr, int max = 20);
uchar* sltob(i32 value, uchar* buffer = nullptr, int max = 20);
uchar* sdtob(doubleint value, uchar* buffer = nullptr, int max = 20);
uchar* sftobr(double value, uchar* buffer = nullptr, int max = 20);  // whole number, half away from zero: all amounts
uchar* sftob(double value, uchar* buffer = nullptr, int max = 20, int decimals = 4);
[[nodiscard]] uchar* rshift(ctext text, int n);   // new text: "12.5" by 4 = "125000"
i64 fixed_point(ctext text, int places);          // "12.5" with 4 = 125000
[[nodiscard]] uchar* decimal(ctext text, int n);  // new text: "9850" by 2 = "98.50"
uchar* negstring(ctext text, uchar* buffer = nullptr);
u32 numval(ctext text);  // all digits of a document number, at most the last nine
int sbotos(ctext text);  // a character code: 65, 0101, 0x41, ^A or the character itself
int sbxtos(ctext text);
u32 make_hash(ctext text);  // stored in records: never changes
uchar* numtowords(ctext amount);

// ---- string: dates are day numbers, day 1 = January 1, 1900; times are minutes 1 to 1440. 0 = none
ushort dttos(ctext text);                               // MMDDYY or MMDDYYYY, also with "/" or "-"
uchar* stodt(ushort day, uchar* buffer = nullptr);      // MMDDYY
uchar* stodt2000(ushort day, uchar* buffer = nullptr);  // MMDDYYYY
ushort dtexptos(ctext expression);                      // TODAY+30, EOM+1M
ushort tmtos(ctext text);                               // "0730a"
uchar* stotm(ushort minutes, uchar* buffer = nullptr);

// ---- using: values through a mask, in their order, closed with nullptr. ("using" itself is a C++ keyword.)
uchar* using_(int max, ctext mask, uchar* target, ctext value, ...) __attribute__((sentinel));

// Puts the first line into part and what remains into rest; device 1 screen, 2 printer. part has room for twice
// the width.
uchar* linebreakxc(int device, ctext source, int width, uchar* part, uchar* rest);  // width in characters
uchar* linebreakx(int device, ctext source, int width, uchar* part, uchar* rest);   // width in pixels

// ---- exchange: a screen in a foreign currency keeps the base value x 1,000,000 of every money prompt in its
// twin, the prompt behind it. All return at once on screens without GC6_FOREIGN_CURRENCY.
doubleint ExchangeCurrency(ushort dbcur, ushort day, ctext currency, doubleint* amount, uchar* symbol, int to_base);
void StoreBasePrompt(ushort dbcur, ushort day, int prompt, int line);
void StoreBasePromptThenExchange(ushort dbcur, ushort day, int prompt, int line);
void FromBaseCurrency();      // after a document was loaded and after it was written
void ScreenToBaseCurrency();  // before a record or journal map is built from the screen
int CanWeFile(ushort dbcur);  // 0: no rate for the document's date, told to the user
void NewCurrency();           // entry function of the currency prompt

// ---- formcounters: the next number of a screen's prompt. Reading does not advance it
uchar* GetModscreenCounter(ushort dbcur, ctext screen, ctext label, int subfield, uchar* buffer, int max = 29);
uchar* GetModscreenValue(ushort dbcur, ctext screen, ctext label, int subfield, uchar* buffer, int max);
int PutModscreenCounter(ushort dbcur, ctext screen, ctext label, int subfield, ctext text);
int BeginModscreenCounter(ushort dbcur, ctext screen, ctext label, ctext text);  // where none was kept

// ---- prefstore: settings and rights
uchar* get_pref(MMD* record, int line, ctext key, uchar* buffer, int max = 99);  // "" = not set
int take_out_passwords(MMD* record);             // of settings about to be filed; 0 = they could not be kept elsewhere
int priv_ok(u32 areas, int function, int bits);  // one of the bits in one of the areas; refuses with a message
int user_password_ok(ctext user, ctext password);
int has_administrator(MMD* users);  // somebody who may change the users
}
#pragma GCC visibility pop
