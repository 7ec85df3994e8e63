// The ledger's rows and the balances that follow from them.
#include <set>
#include "postings.h"
#include "store.h"

using namespace books;

static void add_balances(WriteSet& writes, DMA account, DMA party, i64 cents)
{
    if (account) writes.balances[account] += cents;
    if (party) writes.balances[party] += cents;
}

static POSTING posting_of(Query& row)
{
    return {.entry = DMA(row.number(0)),
            .account = DMA(row.number(2)),
            .party = DMA(row.number(3)),
            .job = DMA(row.number(4)),
            .document = DMA(row.number(5)),
            .line = u16(row.number(1)),
            .kind = u16(row.number(6)),
            .day = u16(row.number(7)),
            .cents = row.number(8)};
}

void krt_post(u16 dbcur, DMA entry, const POSTING* rows, u32 count)
{
    Session& self = session();
    Connection* file = connection(dbcur);
    if (!file || self.failed) return;
    WriteSet& writes = file->writes;
    std::vector<POSTING> old;
    if (entry) {
        const auto mine = writes.postings.find(entry);
        const auto written = writes.records.find(entry);
        const bool fresh = written != writes.records.end() && !written->second.base;
        if (mine != writes.postings.end()) {
            old = mine->second;
        } else if (!fresh && !writes.ledger_emptied) {
            file->begin_read();
            Query query(*file, Sql::postings_of_entry);
            for (query.bind(i64(entry)).bind(-1).bind(0); query.row();) old.push_back(posting_of(query));
        }
    }
    self.busy = true;
    if (!entry) {
        writes.ledger_emptied = true;
        writes.postings.clear();
        writes.balances.clear();
    } else {
        for (const POSTING& row : old) add_balances(writes, row.account, row.party, -row.cents);
        std::vector<POSTING>& mine = writes.postings[entry];
        mine.assign(rows, rows + count);
        for (POSTING& row : mine) {
            row.entry = entry;
            add_balances(writes, row.account, row.party, row.cents);
        }
    }
    self.writing = true;
    ++self.changes;
    self.busy = false;
}

i64 krt_balance(u16 dbcur, DMA record)
{
    Connection* file = record ? connection(dbcur) : nullptr;
    if (!file) return 0;
    i64 cents = 0;
    if (!file->writes.ledger_emptied) {
        file->begin_read();
        Query query(*file, Sql::read_balance);
        if (query.bind(i64(record)).row()) cents = query.number(0);
    }
    const auto mine = file->writes.balances.find(record);
    return mine == file->writes.balances.end() ? cents : cents + mine->second;
}

i64 krt_balance_on(u16 dbcur, DMA account, u16 day)
{
    Connection* file = account ? connection(dbcur) : nullptr;
    if (!file) return 0;
    const WriteSet& writes = file->writes;
    i64 cents = 0;
    if (!writes.ledger_emptied) {
        file->begin_read();
        Query query(*file, Sql::balance_on);
        if (query.bind(i64(account)).bind(day).row()) cents = query.number(0);
    }
    const auto add = [&](const POSTING& row, i64 sign) {
        if (row.account == account && row.day <= day) cents += sign * row.cents;
    };
    for (const auto& [entry, rows] : writes.postings) {
        if (!writes.ledger_emptied) {
            Query query(*file, Sql::postings_of_entry);
            for (query.bind(i64(entry)).bind(-1).bind(0); query.row();) add(posting_of(query), -1);
        }
        for (const POSTING& row : rows) add(row, 1);
    }
    return cents;
}

u32 krt_entries_on(u16 dbcur, DMA account, DMA* entries, u32 size)
{
    Connection* file = account ? connection(dbcur) : nullptr;
    if (!file) return 0;
    const WriteSet& writes = file->writes;
    std::set<DMA> found;
    for (const auto& [entry, rows] : writes.postings)
        if (std::any_of(rows.begin(), rows.end(), [account](const POSTING& row) { return row.account == account; }))
            found.insert(entry);
    if (!writes.ledger_emptied && found.size() < size) {
        file->begin_read();
        Query query(*file, Sql::entries_on);
        for (query.bind(i64(account)); found.size() < size && query.row();)
            if (const DMA entry = DMA(query.number(0)); !writes.postings.contains(entry)) found.insert(entry);
    }
    u32 count = 0;
    for (auto at = found.begin(); at != found.end() && count < size; ++at) entries[count++] = *at;
    return count;
}

u16 krt_is_posted(u16 dbcur, DMA account)
{
    DMA any;
    return u16(krt_entries_on(dbcur, account, &any, 1));
}

u32 krt_postings(u16 dbcur, DMA entry, DMA job, u32 from, POSTING* rows, u32 size)
{
    Connection* file = entry || job ? connection(dbcur) : nullptr;
    if (!file || !rows) return 0;
    const WriteSet& writes = file->writes;
    u32 found = 0, passed = 0;
    const auto offer = [&](const POSTING& row) {
        if (passed++ >= from && found < size) rows[found++] = row;
        return found < size;
    };
    if (entry) {
        const auto mine = writes.postings.find(entry);
        if (mine != writes.postings.end()) {
            for (const POSTING& row : mine->second) offer(row);
            return found;
        }
    }
    if (writes.postings.empty() && !writes.ledger_emptied) {
        file->begin_read();
        Query query(*file, entry ? Sql::postings_of_entry : Sql::postings_of_job);
        for (query.bind(i64(entry ? entry : job)).bind(size).bind(from); query.row();)
            rows[found++] = posting_of(query);
        return found;
    }
    if (entry && writes.ledger_emptied) return 0;
    // Rows of a job: those in the file without the entries posted anew, and these, in the order of filing.
    std::vector<POSTING> all;
    if (!writes.ledger_emptied) {
        file->begin_read();
        Query query(*file, entry ? Sql::postings_of_entry : Sql::postings_of_job);
        for (query.bind(i64(entry ? entry : job)).bind(-1).bind(0); query.row();)
            if (const POSTING row = posting_of(query); !writes.postings.contains(row.entry)) all.push_back(row);
    }
    if (!entry)
        for (const auto& [number, mine] : writes.postings)
            for (const POSTING& row : mine)
                if (row.job == job) all.push_back(row);
    std::stable_sort(all.begin(), all.end(), [](const POSTING& a, const POSTING& b) {
        return a.entry != b.entry ? a.entry < b.entry : a.line < b.line;
    });
    for (const POSTING& row : all)
        if (!offer(row)) break;
    return found;
}
