// Reading records in their order: open_select, restart, select.
#include "accounting.h"
#include "machine.h"
#include "natives.h"
#include "rec/ar.h"
#include "rec/emp.h"
#include "rec/name.h"
#include "rec/si.h"
#include "rec/so.h"
#include "rec/tj.h"
#include "rec/tt.h"

using namespace program;

namespace
{

constexpr u32 temporary = 0xFFFF, records_between_looks = 100;

Selection* selection(Run& run, i64 number)
{
    if (number < 1 || number > i64(run.selections.size())) return nullptr;
    Selection& found = run.selections[size_t(number - 1)];
    return found.is_open ? &found : nullptr;
}

u32 root_of(const Run& run, u16 file)
{
    const auto& nodes = run.program->nodes;
    for (u32 i = 0; i < nodes.size(); ++i)
        if (nodes[i].parent < 0 && nodes[i].file == file) return i;
    return 0;
}

const IXD& form_of(const Selection& from) { return *reinterpret_cast<const IXD*>(from.index->MMD_buf); }

// The first column that a program knows of: the account stands in front of the day.
u16 first_column(const Selection& from) { return from.account.empty() ? 0 : 1; }

void put_key(const Selection& from, const Value& value, Kind kind, uchar* key)
{
    const IXD& form = form_of(from);
    const u16 first = first_column(from);
    if (form.type[first] == COLUMN_TEXT) {
        const std::string number = kind == whole ? std::to_string(value.number.whole) : "";
        keytext(kind == text ? value.text : number.c_str(), key + form.place[first], form.length[first]);
        return;
    }
    const i64 number = kind == whole  ? value.number.whole
                       : kind == real ? i64(value.number.real)
                                      : whole_of({value.text, value.size});
    std::memcpy(key + form.place[first], &number, std::min<size_t>(form.length[first], sizeof number));
}

// A file without an index is read in the order of filing.
DMA next_filed(Selection& from)
{
    const u16 db = get_thread_dbcur();
    if (!from.backwards) return from.address ? mlget(db, from.address) : mlfirst(db, from.file);
    if (!from.address)
        for (DMA at = mlfirst(db, from.file); at; at = mlget(db, at)) from.filed.push_back(at);
    if (from.filed.empty()) return 0;
    const DMA last = from.filed.back();
    from.filed.pop_back();
    return last;
}

// Whom it is about, where a payroll clerk may not see everybody. Documents name their payee to all who see them.
DMA employee_in(MMD* record, Reached how)
{
    const u16 file = record->MMD_RCD->RCD_fl;
    if (file == rec::emp::file) return record->MMD_RCD->RCD_mlDMA;
    if (file == rec::name::file) return how == Reached::by_walk ? rlget(record, rec::name::employee, 1) : 0;
    if (file != rec::tt::file) return 0;
    const Record name(rcredf(get_thread_dbcur(), rlget(record, rec::tt::employee, 1), rec::name::file));
    return name ? rlget(name, rec::name::employee, 1) : 0;
}

// The program may have opened another one since.
void go_to_company(u16 database)
{
    if (get_thread_dbcur() != database) set_thread_dbcur(database);
}

DMA next_entry(Run& run, Selection& from)
{
    if (from.is_temporary) {
        if (from.row >= run.rows.rows()) return 0;
        const u32 next = from.row++, row = from.backwards ? run.rows.rows() - 1 - next : next;
        if (const u16 database = run.rows.database(row))
            go_to_company(database);  // collected from several
        else
            go_to_company(from.database);
        return run.rows.address(row);
    }
    go_to_company(from.database);
    if (!from.index) return from.address = next_filed(from);
    const size_t own = from.account.size();
    if (own && from.at_value && from.backwards) std::memset(from.key + own, 0xFF, index_sig(from.index) + 8 - own);
    const i32 step = from.backwards ? -1 : from.at_value ? 0 : 1;
    from.at_value = false;
    const DMA found = ixstep(get_thread_dbcur(), from.index, from.key, step);
    return found && !std::memcmp(from.key, from.account.data(), own) ? found : 0;
}

i32 line_of(const Run& run, const Selection& from)
{
    if (from.is_temporary)
        return std::max(run.rows.line(from.backwards ? run.rows.rows() - from.row : from.row - 1), 1);
    if (!from.index || !is_subnum(from.index)) return 1;
    return std::max<i32>(index_sub(from.index, from.key), 1);
}

}  // namespace

MMD* record_seen(const Run& run, DMA address, u16 file, Reached how)
{
    Record record(rcredf(get_thread_dbcur(), address, file));
    if (!record) return nullptr;
    const bool is_sale = file == rec::ar::file || file == rec::si::file || file == rec::so::file;
    if (run.may_see && is_sale && how == Reached::by_walk && !run.may_see(address)) return nullptr;
    if (!(KRT_get_global()->G_1control & GBL1_PAYROLL_RESTRICTED)) return record.release();
    const DMA employee = employee_in(record, how);
    return !employee || payroll_clerk_allowed(employee) ? record.release() : nullptr;
}

void open_selection(Run& run, Value* values, const Call&, Value& result)
{
    Selection opened;
    opened.is_open = true;
    opened.database = get_thread_dbcur();
    opened.file = u16(values[0].number.whole);
    opened.node = root_of(run, opened.file);
    if (opened.database != run.program->database) opened.file = dadfil(opened.database, values[2].text);
    const i64 order = values[1].number.whole;
    opened.is_temporary = order == temporary;
    if (order && !opened.is_temporary) {
        opened.index.reset(ixopen(opened.database, opened.file, u16(order)));
        if (!opened.index) {
            const std::string text = std::string("The records of ") + values[2].text + " can't be read in this order.";
            message(MSGF_WARNING, text.c_str());
            return;
        }
    }
    run.selections.push_back(std::move(opened));
    result.number.whole = i64(run.selections.size());
}

void open_again(const Selection& from, Selection& to)
{
    to.is_open = from.is_open;
    to.is_temporary = from.is_temporary;
    to.database = from.database;
    to.file = from.file;
    to.node = from.node;
    to.account = from.account;
    to.order = from.order;
    if (from.index) to.index.reset(ixopen(from.database, from.file, form_of(from).number));
}

void close_select(Run& run, Value* values, const Call&, Value&)
{
    if (Selection* closed = selection(run, values[0].number.whole)) *closed = {};
}

// One account's ledger needs nothing of what was posted to others. An empty text: all of the journal again.
void of_account(Run& run, Value* values, const Call&, Value&)
{
    Selection* const from = selection(run, values[0].number.whole);
    if (!from || !from->index || from->file != rec::tj::file) return;
    if (!from->order) from->order = form_of(*from).number;
    const bool is_one = view(values[1]).find_first_not_of(' ') != std::string_view::npos;
    from->index.reset(ixopen(from->database, from->file, is_one ? rec::tj::by_account : from->order));
    from->account.assign(is_one ? form_of(*from).length[0] : 0, 0);
    keytext(values[1].text, reinterpret_cast<uchar*>(from->account.data()), u32(from->account.size()));
}

void reverse(Run& run, Value* values, const Call&, Value&)
{
    if (Selection* reversed = selection(run, values[0].number.whole)) reversed->backwards = true;
}

void restart(Run& run, Value* values, const Call& call, Value&)
{
    Selection* from = selection(run, values[0].number.whole);
    if (!from) return;
    std::memset(from->key, 0, sizeof from->key);
    from->address = from->row = 0;
    from->filed.clear();
    from->at_value = from->backwards = false;
    std::memcpy(from->key, from->account.data(), from->account.size());
    from->at_value = !from->account.empty();
    if (from->is_temporary) {
        run.rows.sort();
        if (call.count > 1) from->row = run.rows.first_at_least(values[1], call.kind(1));
    } else if (from->index && call.count > 1) {
        put_key(*from, values[1], call.kind(1), from->key);
        from->at_value = true;
    }
}

void select(Run& run, Value* values, const Call&, Value& result)
{
    Selection* from = selection(run, values[0].number.whole);
    if (!from) return;
    if (from->is_temporary) run.rows.sort();
    while (true) {
        if (++run.polled % records_between_looks == 0 && user_breaks(run)) return;
        const DMA address = next_entry(run, *from);
        if (!address) return;
        MMD* record = record_seen(run, address, from->file, Reached::by_walk);
        if (!record) continue;
        make_current(run, from->node, address, record);
        run.current_selection = u32(values[0].number.whole);
        run.subfield = line_of(run, *from);
        if (!run.program->tells_records) ++run.record_number;
        result.number.whole = i64(address);
        return;
    }
}

void read_record(Run& run, Value* values, const Call&, Value& result)
{
    Selection* from = selection(run, values[0].number.whole);
    const DMA address = DMA(values[1].number.whole);
    if (from) go_to_company(from->database);
    MMD* record = from && address ? record_seen(run, address, from->file, Reached::by_link) : nullptr;
    if (!record) return;
    make_current(run, from->node, address, record);
    result.number.whole = record->MMD_handle;
}

void file_of_selection(Run& run, Value* values, const Call&, Value& result)
{
    if (const Selection* from = selection(run, values[0].number.whole)) result.number.whole = from->file;
}

// _KEY[a;n]: the column that stands at the a-th byte
void key_part(Run& run, Value* values, const Call&, Value& result)
{
    result = text_value(run, "");
    const Selection* from = selection(run, run.current_selection);
    u32 place = u32(std::max<i64>(values[0].number.whole, 1) - 1);
    if (!from) return;
    if (from->is_temporary) {
        const TemporaryIndex::Column* column = run.rows.column_at(place);
        if (!column || !from->row) return;
        const u32 row = from->backwards ? run.rows.rows() - from->row : from->row - 1;
        result = text_value(run, run.rows.value(row, *column));
        return;
    }
    if (!from->index) return;
    const IXD& form = form_of(*from);
    place += form.place[first_column(*from)];
    for (u32 i = 0; i < form.columns && i < std::size(form.place); ++i) {
        if (place < form.place[i] || place >= u32(form.place[i] + form.length[i])) continue;
        const uchar* at = from->key + form.place[i];
        if (form.type[i] == COLUMN_TEXT) {
            const auto* letters = reinterpret_cast<const char*>(at);
            result = text_value(run, {letters, strnlen(letters, form.length[i])});
            return;
        }
        i64 number = 0;
        std::memcpy(&number, at, std::min<size_t>(form.length[i], sizeof number));
        if (form.type[i] == COLUMN_LONG) number = i32(number);
        result = text_value(run, std::to_string(number));
        return;
    }
}
