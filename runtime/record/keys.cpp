// Keys in the callers' buffers: a key, and behind it the position, the address of the entry's record.
#include "store.h"
#include "temporary.h"

using namespace books;

namespace
{

struct Letters {
    uchar upper[256];
    Letters()
    {
        for (int c = 0; c < 256; ++c) {
            uchar text[2] = {uchar(c), 0};
            upper[c] = *ucl(text);
        }
    }
};
const Letters letters;

constexpr u32 largest_key = 260;

const IXD* index_of(MMD* index)
{
    if (!index || index == parent_screen || !index->MMD_buf || index->MMD_core->kind != Kind::index) return nullptr;
    const IXD* form = reinterpret_cast<const IXD*>(index->MMD_buf);
    return std::atomic_ref(index->MMD_keysize).load() ? form : nullptr;  // 0 = its database has closed
}

u16 database_of(u16 dbcur, const MMD* index) { return index->MMD_dbID ? index->MMD_dbID : dbcur; }

DMA read_position(const uchar* bytes)
{
    DMA address;
    std::memcpy(&address, bytes, sizeof address);
    return address;
}

// The last entry given to this thread: a walk that goes on from there needs no key turned.
struct Last {
    MMD* index;
    u16 database;
    Entry entry;
    uchar key[sizeof Entry::key + sizeof(DMA)];
};
thread_local Last last;

void give(MMD* index, const IXD& form, const Entry& found, uchar* key)
{
    turn_key_back(form, found.key, key);
    std::memcpy(key + form.key_size, &found.address, sizeof(DMA));
    last.index = index;
    last.database = index->MMD_dbID;
    last.entry = found;
    std::memcpy(last.key, key, form.key_size + sizeof(DMA));
}

// ---- Temporary indexes

constexpr uchar position_sign = 0x80;

std::string stored_form(const IXD& form, const uchar* key, u64 position)
{
    uchar stored[largest_key + 8];
    turn_key(form, key, stored);
    turn_number(reinterpret_cast<const uchar*>(&position), stored + form.key_size, 8, false);
    return {reinterpret_cast<const char*>(stored), size_t(form.key_size) + 8};
}

DMA give_temporary(const IXD& form, const std::string& found, uchar* key)
{
    const auto* stored = reinterpret_cast<const uchar*>(found.data());
    turn_key_back(form, stored, key);
    turn_back(stored + form.key_size, key + form.key_size, 8, false);
    return read_position(key + form.key_size);
}

DMA step_temporary(MMD* index, const IXD& form, uchar* key, i32 step)
{
    Temporary& temporary = *index->MMD_core->temporary;
    LockWord guard(temporary.word);
    const auto& entries = temporary.entries;
    const bool from_end = step < 0 && is_blank_key(key, form.key_size + 8u);
    const std::string place = stored_form(form, key, step ? read_position(key + form.key_size) : 0);
    auto at = from_end ? entries.end() : step > 0 ? entries.upper_bound(place) : entries.lower_bound(place);
    if (step > 0 && is_blank_key(key, form.key_size + 8u)) at = entries.begin();
    if (step < 0) {
        if (at == entries.begin()) return 0;
        --at;
    }
    return at == entries.end() ? 0 : give_temporary(form, *at, key);
}

bool starts_alike(const Entry& entry, const Entry& wanted, u32 length)
{
    return !std::memcmp(entry.key, wanted.key, length);
}

}  // namespace

void books::free_temporary(Temporary* index) { delete index; }

void books::key_form(const uchar* text, u32 limit, uchar* key, u32 width)
{
    u32 put = 0;
    for (u32 i = 0; i < limit && text[i] && text[i] != 255 && put < width; ++i)
        if (text[i] != ' ' && text[i] != '\t') key[put++] = letters.upper[text[i]];
    std::memset(key + put, 0, width - put);
}

void keytext(ctext text, uchar* key, u32 width) { key_form(text, ~0u, key, width); }

DMA ixexac(u16 dbcur, MMD* index, const void* key)
{
    const IXD* form = index_of(index);
    if (!form || !key) return 0;
    if (index->MMD_core->temporary) {
        uchar found[largest_key + 8];
        std::memcpy(found, key, form->key_size);
        std::memset(found + form->key_size, 0, 8);
        const DMA address = step_temporary(index, *form, found, 0);
        uchar wanted[largest_key], stored[largest_key];
        const u32 filled = turn_key(*form, static_cast<const uchar*>(key), wanted);
        turn_key(*form, found, stored);
        return address && filled && !std::memcmp(wanted, stored, filled) ? address : 0;
    }
    Entry wanted{.ix = u32(form->file) * 16 + form->number}, found;
    wanted.length = u8(turn_key(*form, static_cast<const uchar*>(key), wanted.key));
    if (!wanted.length || !first_entry(database_of(dbcur, index), wanted, found)) return 0;
    return starts_alike(found, wanted, wanted.length) ? found.address : 0;
}

DMA ixbest(u16 dbcur, MMD* index, void* key)
{
    GBL* global = KRT_get_global();
    global->G_rckav &= ~u64(RES_EXACT);
    const IXD* form = index_of(index);
    if (!form || !key) return 0;
    auto* buffer = static_cast<uchar*>(key);
    uchar before[largest_key];
    const u32 filled = turn_key(*form, buffer, before);
    DMA address;
    bool exact;
    if (index->MMD_core->temporary) {
        address = step_temporary(index, *form, buffer, 0);
        uchar after[largest_key];
        turn_key(*form, buffer, after);
        exact = !std::memcmp(before, after, filled);
    } else {
        Entry wanted{.ix = u32(form->file) * 16 + form->number, .length = u8(form->key_size)}, found;
        std::memcpy(wanted.key, before, filled);  // columns behind stay at their lowest
        if (!first_entry(database_of(dbcur, index), wanted, found)) return 0;
        exact = starts_alike(found, wanted, filled);
        address = found.address;
        give(index, *form, found, buffer);
    }
    if (address && filled && exact) global->G_rckav |= RES_EXACT;
    return address;
}

DMA ixstep(u16 dbcur, MMD* index, void* key, i32 step)
{
    const IXD* form = index_of(index);
    if (!form || !key) return 0;
    auto* buffer = static_cast<uchar*>(key);
    if (index->MMD_core->temporary) return step_temporary(index, *form, buffer, step);
    dbcur = database_of(dbcur, index);
    Entry place, found;
    if (step && last.index == index && last.database == dbcur && last.entry.ix == u32(form->file) * 16 + form->number &&
        !std::memcmp(last.key, buffer, form->key_size + sizeof(DMA))) {
        if (!next_entry(dbcur, last.entry, step < 0, found)) return 0;
        give(index, *form, found, buffer);
        return found.address;
    }
    place.ix = u32(form->file) * 16 + form->number;
    place.length = u8(form->key_size);
    const u32 filled = turn_key(*form, buffer, place.key);
    if (!step) {
        std::memset(place.key + filled, 0, form->key_size - filled);
        if (!first_entry(dbcur, place, found)) return 0;
    } else {
        place.address = read_position(buffer + form->key_size);
        if (step < 0 && is_blank_key(buffer, form->key_size + sizeof(DMA))) {
            std::memset(place.key, 0xFF, form->key_size);
            place.address = ~DMA(0);
        }
        if (!next_entry(dbcur, place, step < 0, found)) return 0;
    }
    give(index, *form, found, buffer);
    return found.address;
}

// ---- Wild cards

// In the pattern's text column * is any rest and ? one character; behind it bytes 0 and ? stand for anything.
static bool matches(const IXD& form, u32 text_column, const uchar* wanted, const uchar* key)
{
    for (u32 i = 0; i < form.columns; ++i) {
        const uchar *want = wanted + form.place[i], *have = key + form.place[i];
        const u32 width = form.length[i];
        if (i == text_column) {
            for (u32 c = 0; c < width && want[c] != '*'; ++c)
                if (want[c] != have[c] && !(want[c] == '?' && have[c])) return false;
        } else if (i < text_column) {
            if (std::memcmp(want, have, width)) return false;
        } else {
            for (u32 c = 0; c < width; ++c)
                if (want[c] && want[c] != '?' && want[c] != have[c]) return false;
        }
    }
    return true;
}

DMA idxwld(u16 dbcur, WILD* scan)
{
    const IXD* form = scan ? index_of(scan->index) : nullptr;
    if (!form) return 0;
    u32 column = 0;
    while (column < form->columns && form->type[column] != COLUMN_TEXT) ++column;
    uchar wanted[largest_key];
    std::memcpy(wanted, scan->key, form->key_size);
    if (column < form->columns) {
        const u32 place = form->place[column], width = form->length[column];
        // What was typed may be longer than the column, and then its rest asks nothing of the columns behind.
        const bool runs_on = !std::memchr(scan->key + place, 0, width);
        key_form(scan->key + place, runs_on ? u32(sizeof scan->key) - place : width, wanted + place, width);
        if (runs_on) std::memset(wanted + place + width, 0, form->key_size - place - width);
    }
    // Nothing behind the letters in front of the first wild card can match any more once these differ.
    u32 fixed = column < form->columns ? form->place[column] : 0;
    while (column < form->columns && fixed < u32(form->place[column] + form->length[column]) && wanted[fixed] &&
           wanted[fixed] != '*' && wanted[fixed] != '?')
        ++fixed;
    if (!scan->state) {
        scan->state = 1;
        std::memset(scan->entry, 0, sizeof scan->entry);
        std::memcpy(scan->entry, wanted, fixed);
        if (const DMA first = ixstep(dbcur, scan->index, scan->entry, 0)) {
            if (std::memcmp(scan->entry, wanted, fixed)) return 0;
            if (matches(*form, column, wanted, scan->entry)) return first;
        } else {
            return 0;
        }
    }
    while (const DMA next = ixstep(dbcur, scan->index, scan->entry, 1)) {
        if (std::memcmp(scan->entry, wanted, fixed)) return 0;
        if (matches(*form, column, wanted, scan->entry)) return next;
    }
    return 0;
}

// ---- Facts about an index

u16 index_sig(MMD* index)
{
    const IXD* form = index_of(index);
    return form ? form->key_size : 0;
}

u16 is_subnum(MMD* index)
{
    const IXD* form = index_of(index);
    for (u32 i = 0; form && i < form->columns; ++i)
        if (form->type[i] == COLUMN_LINE) return form->place[i];
    return 0;
}

u16 index_sub(MMD* index, const void* key)
{
    const u16 place = key ? is_subnum(index) : 0;
    u16 line = 0;
    if (place) std::memcpy(&line, static_cast<const uchar*>(key) + place, sizeof line);
    return line;
}

// Only temporary indexes take entries: those of records follow from the records.
void ixela(u16, MMD* index, const void* key)
{
    const IXD* form = index_of(index);
    if (!form || !key || !index->MMD_core->temporary) return;
    const auto* buffer = static_cast<const uchar*>(key);
    LockWord guard(index->MMD_core->temporary->word);
    index->MMD_core->temporary->entries.insert(stored_form(*form, buffer, read_position(buffer + form->key_size)));
}

void ixeld(u16, MMD* index, const void* key)
{
    const IXD* form = index_of(index);
    if (!form || !key || !index->MMD_core->temporary) return;
    const auto* buffer = static_cast<const uchar*>(key);
    LockWord guard(index->MMD_core->temporary->word);
    index->MMD_core->temporary->entries.erase(stored_form(*form, buffer, read_position(buffer + form->key_size)));
}
