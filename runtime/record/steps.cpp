// Walking through the ordered entries of the indexes.
#include "columns.h"
#include "store.h"
#include "rec/gl.h"
#include "rec/tj.h"

namespace books
{
namespace
{

// Marks of callers stand for "behind all entries of this key" too.
i64 position(DMA address) { return address > DMA(INT64_MAX) ? INT64_MAX : i64(address); }

void take_row(sqlite3_stmt* statement, Entry& found)
{
    found.length = u8(std::min(sqlite3_column_bytes(statement, 0), int(sizeof found.key)));
    std::memcpy(found.key, sqlite3_column_blob(statement, 0), found.length);
    found.address = DMA(sqlite3_column_int64(statement, 1));
}

// Of the ledger: an account's key, an entry, its day, and the first of its lines on that account.
static_assert(ledger_by_account == rec::tj::file * 16 + rec::tj::by_account);
constexpr int account_key = 20, account_order = rec::gl::file * 16 + 1;

void take_posting(sqlite3_stmt* statement, Entry& found)
{
    take_row(statement, found);
    for (const int column : {2, 3}) {
        const i64 number = sqlite3_column_int64(statement, column);
        turn_number(reinterpret_cast<const uchar*>(&number), found.key + found.length, 2, false);
        found.length = u8(found.length + 2);
    }
}

void bind_place(sqlite3_stmt* statement, const Entry& place)
{
    if (place.ix != ledger_by_account) {
        sqlite3_bind_int64(statement, 1, place.ix);
        sqlite3_bind_blob(statement, 2, place.key, place.length, SQLITE_TRANSIENT);
        sqlite3_bind_int64(statement, 3, position(place.address));
        return;
    }
    const auto number_at = [&place](int at) { return place.key[at] << 8 | place.key[at + 1]; };
    sqlite3_bind_int64(statement, 1, account_order);
    sqlite3_bind_blob(statement, 2, place.key, account_key, SQLITE_TRANSIENT);
    sqlite3_bind_int64(statement, 3, position(place.address));
    sqlite3_bind_int(statement, 4, number_at(account_key));
    sqlite3_bind_int(statement, 5, number_at(account_key + 2));
}

bool same_place(const Entry& a, const Entry& b)
{
    return a.address == b.address && a.length == b.length && !std::memcmp(a.key, b.key, a.length);
}

Cursor& cursor_at(Connection& file, const Entry& place, bool back, bool& stands_there)
{
    Cursor* oldest = file.cursors;
    for (Cursor& cursor : file.cursors) {
        if (cursor.open && cursor.ix == place.ix && cursor.back == back && same_place(cursor.place, place)) {
            stands_there = true;
            return cursor;
        }
        if (!cursor.open ? oldest->open : cursor.used < oldest->used && oldest->open) oldest = &cursor;
    }
    return *oldest;
}

#define FIRST_ON_ACCOUNT \
    "and not exists (select 1 from posting o where o.entry = p.entry and o.line < p.line and o.account = p.account) "

// A step from the place of the last one only fetches the next row.
bool next_in_file(Connection& file, const Entry& place, bool back, Entry& found)
{
    static constexpr const char* sql[] = {
        "select key, address from entry where ix = ? and (key, address) > (?, ?) order by key, address",
        "select key, address from entry where ix = ? and (key, address) < (?, ?) order by key desc, address desc",
        "select a.key, p.entry, p.day, p.line from entry a cross join posting p on p.account = a.address "
        "where a.ix = ?1 and a.key >= ?2 and p.day >= case a.key when ?2 then ?4 else 0 end "
        "and (a.key, p.day, p.line, p.entry) > (?2, ?4, ?5, ?3) " FIRST_ON_ACCOUNT
        "order by a.key, a.address, p.day, p.line, p.entry",
        "select a.key, p.entry, p.day, p.line from entry a cross join posting p on p.account = a.address "
        "where a.ix = ?1 and a.key <= ?2 and p.day <= case a.key when ?2 then ?4 else 65535 end "
        "and (a.key, p.day, p.line, p.entry) < (?2, ?4, ?5, ?3) " FIRST_ON_ACCOUNT
        "order by a.key desc, a.address desc, p.day desc, p.line desc, p.entry desc",
    };
    file.begin_read();
    bool stands_there = false;
    Cursor& cursor = cursor_at(file, place, back, stands_there);
    const bool of_ledger = place.ix == ledger_by_account;
    const int which = back + 2 * of_ledger;
    sqlite3_stmt*& statement = cursor.statement[which];
    cursor.used = ++file.steps;
    if (!stands_there) {
        if (cursor.open) sqlite3_reset(cursor.running());
        if (!statement)
            file.unprepared =
                sqlite3_prepare_v3(file.file, sql[which], -1, SQLITE_PREPARE_PERSISTENT, &statement, nullptr);
        cursor.open = true;
        cursor.back = back;
        cursor.ix = place.ix;
        cursor.place = place;
        bind_place(statement, place);
    }
    const int code = statement ? sqlite3_step(statement) : file.unprepared;
    if (code != SQLITE_ROW) {
        sqlite3_reset(statement);
        cursor.open = false;
        if (code != SQLITE_DONE) file.report(code);
        return false;
    }
    of_ledger ? take_posting(statement, cursor.place) : take_row(statement, cursor.place);
    found = cursor.place;
    found.ix = place.ix;
    return true;
}

bool has_entries_of(const WriteSet& writes, u32 ix)
{
    if (writes.entries.empty()) return false;
    const auto first = writes.entries.lower_bound(Entry{.ix = ix});
    return first != writes.entries.end() && first->first.ix == ix;
}

const Entry* next_written(const WriteSet& writes, const Entry& place, bool back)
{
    auto at = back ? writes.entries.lower_bound(place) : writes.entries.upper_bound(place);
    for (;;) {
        if (back) {
            if (at == writes.entries.begin()) return nullptr;
            --at;
        } else if (at == writes.entries.end()) {
            return nullptr;
        }
        if (at->first.ix != place.ix) return nullptr;
        if (at->second) return &at->first;
        if (!back) ++at;
    }
}

bool removed(const WriteSet& writes, const Entry& entry)
{
    const auto written = writes.entries.find(entry);
    return written != writes.entries.end() && !written->second;
}

}  // namespace

bool next_entry(u16 dbcur, const Entry& place, bool back, Entry& found)
{
    Connection* file = connection(dbcur);
    if (!file) return false;
    index_written(*file);
    const WriteSet& writes = file->writes;
    if (!has_entries_of(writes, place.ix)) return next_in_file(*file, place, back, found);

    bool stored = next_in_file(*file, place, back, found);
    while (stored && removed(writes, found)) stored = next_in_file(*file, Entry(found), back, found);
    const Entry* mine = next_written(writes, place, back);
    if (mine && (!stored || (back ? found < *mine : *mine < found))) found = *mine;
    return stored || mine;
}

bool first_entry(u16 dbcur, const Entry& key, Entry& found)
{
    Connection* file = connection(dbcur);
    if (!file) return false;
    index_written(*file);
    const WriteSet& writes = file->writes;
    file->begin_read();
    bool stored;
    if (key.ix == ledger_by_account) {
        Entry before = key;
        before.length = account_key + 4;
        before.address = 0;
        return next_in_file(*file, before, false, found);
    }
    {
        Query query(*file, Sql::search);
        stored = query.bind(key.ix).bind(key.key, key.length).row();
        if (stored) {
            found.ix = key.ix;
            found.length = u8(std::min<u32>(query.size(0), sizeof found.key));
            std::memcpy(found.key, query.bytes(0), found.length);
            found.address = DMA(query.number(1));
        }
    }
    if (!has_entries_of(writes, key.ix)) return stored;
    while (stored && removed(writes, found)) stored = next_in_file(*file, Entry(found), false, found);
    Entry before = key;
    before.address = 0;
    const Entry* mine = next_written(writes, before, false);
    if (mine && (!stored || *mine < found)) found = *mine;
    return stored || mine;
}

}  // namespace books
