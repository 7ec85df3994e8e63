// Search keys typed on a screen: taking them from its prompts, and comparing a record with them.
#pragma once
#include <bitset>
#include <functional>
#include "document.h"
#include "picklist.h"

#pragma GCC visibility push(default)
namespace document
{

// Hands one value after the other to the search library until it has decided. Answers of mch: 0 satisfied, 2 so far,
// 1 not with this value, -1 refused.
class KeyTest
{
public:
    KeyTest(SRH& sr, u16 dbcur) : sr_(sr), dbcur_(dbcur) {}

    i32 text(const uchar* value, u16 mult, u16 mode = MCH_TEXT);  // mult 1: all lines of the field count
    i32 number(i64 value);
    i32 decimals(const uchar* value);  // a number with its point
    i32 date(u16 day);
    i32 flags(u32 bits);
    i32 address(DMA link);
    i32 name(DMA link);  // by its address, or by either of its names
    i32 account(const GL& account);
    bool by_address() const;

    template <class Value>  // of lines 1 to count: any of them will do
    static i32 any_of(u16 count, Value test)
    {
        i32 result = test(u16(1));
        for (u16 line = 2; line <= count && result > 0; ++line) result = test(line);
        return result;
    }

private:
    SRH& sr_;
    u16 dbcur_;
};

// A number that was typed as a key becomes the address of its record. False: none of the indexes has it.
bool resolve_number(SRH& sr, u16 dbcur, std::initializer_list<MMD*> indexes);

struct UserFields {  // "#0" to "#9"
    u16 prompt;      // number of "#0"
    int field;
    bool has(u16 number) const { return on_screen(prompt) && number >= prompt && number < prompt + 10; }
};

// Makes the keys of the prompt under the cursor. resolve runs for each of them: the program may put the address of a
// record in place of its number.
void take_key(PWS* pws, SRH& sr, u32 flags, u32 modifier, const UserFields& fields,
              const std::function<void()>& resolve);

// Whether a record satisfies the keys of every prompt; test answers for one prompt, as mch does.
template <class Test>
bool satisfies_keys(SRH& sr, Test test)
{
    if (!sr.tot_keys) return true;
    mch(&sr, MCH_START);
    for (u16 i = 1; i < std::size(sr.keys) && key_prompt(sr, i);) {
        sr.fldno = key_prompt(sr, i);
        sr.key_mod = sr.key_modif[i];
        sr.mch_key_seg = i;
        sr.flag = sr.mult = sr.bump_key = 0;
        const i32 result = test(sr.fldno);
        if (result == 1 || result < 0) return false;
        for (; i < std::size(sr.keys) && key_prompt(sr, i) == sr.fldno; ++i)
            sr.schkey_offset = u16(sr.schkey_offset + sr.keysize[i]);
    }
    return true;
}

// On a screen without a record everything that was typed is looked for, else what stands under the cursor. take
// passes over prompts that can't be searched.
template <class Block, class Take>
void set_keys(PWS* pws, Block& block, bool empty_screen, Take take)
{
    const u16 current = pws->G_prompt;
    const bool all_typed = empty_screen && block.typed_on.any();
    if (all_typed) clrkey(&block.sr);
    for (u16 n = 1; n < block.typed_on.size(); ++n) {
        if (all_typed ? !block.typed_on[n] : n != current) continue;
        const AtPrompt place(pws, n, n == current ? pws->G_fldlin : u16(1));
        take();
    }
    if (all_typed && !block.sr.tot_keys) {  // Enter has led below what was typed
        const AtPrompt place(pws, current, 1);
        take();
    }
    nulls(block.sr.index_key, sizeof block.sr.index_key);
    block.searching = block.sr.tot_keys != 0;
}

// The list of all matches. On an empty screen it takes what was typed, which may become a new record after all.
template <class Program>
void list_matches(Program& m, bool empty_screen)
{
    const bool typed = empty_screen && m.block.typed_on.any();
    if (typed) set_key(m);
    vue(&m.block.sr);
    if (!typed) return;
    clrkey(&m.block.sr);
    m.block.searching = 0;
    only_looked_for(m);
}

void start_search(SRH& sr, const screen_pmt& prompts, uchar (&header)[100]);
void drop_search(PWS* pws, SRH& sr);  // unless a walk has just ended

enum class Browse { next, previous, list };

// Record after record of an index of numbers, until the user breaks off or is done with the list.
class IndexWalk
{
public:
    // Goes on from the record on the screen, whatever was looked at since. A list holds every match.
    IndexWalk(PWS* pws, u16 dbcur, MMD* index, SRH& sr, Browse way, const std::string& place, DMA on_file,
              const PickList* list);
    DMA next();

private:
    PWS* pws_;
    u16 dbcur_;
    MMD* index_;
    uchar* key_;
    const PickList* list_;
    bool back_, at_key_;
};
void tell_end(bool back);

}  // namespace document
#pragma GCC visibility pop
