// The transaction journal. Programs hand over what a document posts; every balance follows from the entries.
// An entry is in the books exactly when its flag word lacks tj::f_void: then, and only then, it has ledger rows.
#include "txjournal.h"
#include "locked.h"

namespace
{

constexpr u16 reversing_flags = rec::tj::f_void | rec::tj::f_reversed | rec::tj::f_posted | rec::tj::f_second;

u16 flags_of(MMD* entry) { return fixget<u16>(entry, rec::tj::flags); }
void set_flags(MMD* entry, u16 flags) { fixput(entry, rec::tj::flags, flags); }
bool in_books(MMD* entry) { return !(flags_of(entry) & rec::tj::f_void); }

// Who owes or is owed by a posting line: the customer on a receivables account, the vendor on a payables account.
class Parties
{
public:
    Parties(u16 dbcur, DMA name) : dbcur_(dbcur)
    {
        const Record record(rcredf(dbcur, name, gbl->namefile[dbcur]));
        if (!record) return;
        customer_ = rlget(record, rec::name::customer, 0);
        vendor_ = rlget(record, rec::name::vendor, 0);
    }
    DMA of(DMA account)
    {
        const u32 type = type_of(account);
        if (type & rec::gl::f_receivable) return customer_;
        return type & rec::gl::f_payable ? vendor_ : 0;
    }

    u32 type_of(DMA account)
    {
        const auto known = types_.find(account);
        if (known != types_.end()) return known->second;
        return types_[account] = account_type(dbcur_, account);
    }

private:
    u16 dbcur_;
    DMA customer_ = 0, vendor_ = 0;
    std::map<DMA, u32> types_;
};

// Money on an account that says what customers or vendors owe, but in nobody's balance.
struct Unowned {
    DMA account = 0;  // the first of them
    i64 cents = 0;
};

struct Posted {
    Unowned receivable, payable;
};

Posted put_into_books(u16 dbcur, MMD* entry)
{
    Posted posted;
    const DMA address = entry->MMD_RCD->RCD_mlDMA;
    Parties parties(dbcur, rlget(entry, rec::tj::name, 0));
    std::map<DMA, Parties> owners;
    const u16 owned_lines = rllin(entry, rec::tj::owner);
    const DMA document = rlget(entry, rec::tj::document, 0);
    const u16 day = fixget<u16>(entry, rec::tj::date), kind = fixget<u16>(entry, rec::tj::kind);
    const u16 lines = fdlin(entry, rec::tj::amount);
    std::vector<POSTING> rows;
    rows.reserve(lines);
    for (u16 line = 1; line <= lines; ++line) {
        POSTING row{};
        row.entry = address;
        row.line = line;
        row.cents = s8btd(fdget(entry, rec::tj::amount, line));
        row.account = rlget(entry, rec::tj::account, line);
        row.job = rlget(entry, rec::tj::job, line);
        row.document = document;
        row.kind = kind;
        row.day = day;
        const DMA owner = line <= owned_lines ? rlget(entry, rec::tj::owner, line) : 0;
        row.party = (owner ? owners.try_emplace(owner, dbcur, owner).first->second : parties).of(row.account);
        rows.push_back(row);
        const u32 type = row.party ? 0 : parties.type_of(row.account);
        if (!(type & (rec::gl::f_receivable | rec::gl::f_payable))) continue;
        Unowned& unowned = type & rec::gl::f_receivable ? posted.receivable : posted.payable;
        if (!unowned.account) unowned.account = row.account;
        unowned.cents += row.cents;
    }
    krt_post(dbcur, address, rows.data(), u32(rows.size()));
    return posted;
}

// The account and the list of balances differ from now on: it may be meant so, and nobody would find it later.
void tell_unowned(u16 dbcur, const Unowned& unowned, const char* party)
{
    if (!unowned.cents) return;
    const Record account(rcredf(dbcur, unowned.account, gbl->glfile[dbcur]));
    uchar cents[32], amount[40], text[200] = "";
    s8dtb(std::abs(unowned.cents), cents, 31);
    rmvwhite(using_(39, "###,###,###,###^##", amount, cents, nullptr));
    cpcat(199, text, amount, " was posted to ", fdget(account, rec::gl::number, 1), " without a ", party, ".\rNo ",
          party, "'s balance has changed.", nullptr);
    message(MSGF_TIMED, text);
}

void take_out_of_books(u16 dbcur, MMD* entry) { krt_post(dbcur, entry->MMD_RCD->RCD_mlDMA, nullptr, 0); }

DMA refuse()
{
    message(MSGF_TIMED | MSGF_ATTENTION, "The entry could not be posted. Nothing was filed.");
    krt_rollback();
    return 0;
}

// Callers hand over what rcredl answered. An entry that another user holds would stay in the books while its document
// goes on without it, so the whole step fails.
bool is_missing(const MMD* entry)
{
    if (entry) return false;
    if (const uchar* user = krt_locked_by(); *user) {
        message(MSGF_TIMED | MSGF_ATTENTION, locked_by(user, "Nothing was filed.").c_str());
        krt_rollback();
    }
    return true;
}

DMA suspense_account(u16 dbcur)
{
    const Record company(rcone(dbcur, rec::one::company));
    if (!company) return 0;  // null would mean the screen
    return rlget(company, rec::company::accounts, rec::company::l_suspense);
}

// An account that only void documents were on, or that is just a default, can be deleted; posted there, money would be
// lost from the chart.
void drop_deleted_accounts(u16 dbcur, std::vector<TMS_line>& lines)
{
    std::map<DMA, bool> known;
    for (TMS_line& line : lines) {
        if (!line.account.gl) continue;
        const auto [account, is_new] = known.try_emplace(line.account.gl, false);
        if (is_new) account->second = bool(Record(rcredf(dbcur, line.account.gl, gbl->glfile[dbcur])));
        if (!account->second) line.account.gl = 0;
    }
}

// What has no account, and what is missing for a balanced entry, goes to suspense, and the clerk is told.
std::vector<TMS_line> balanced_lines(u16 dbcur, const TMS_line* map)
{
    std::vector<TMS_line> lines;
    i64 sum = 0;
    bool lacks_account = false;
    for (; map && map->account.gl != END_OF_MAP; ++map) lines.push_back(*map);
    drop_deleted_accounts(dbcur, lines);
    for (const TMS_line& line : lines) {
        sum += line.amount;
        if (line.amount && !line.account.gl) lacks_account = true;
    }
    if (!sum && !lacks_account) return lines;
    const DMA suspense = suspense_account(dbcur);
    if (!suspense) return lines;
    for (TMS_line& line : lines)
        if (line.amount && !line.account.gl) line.account.gl = suspense;
    if (sum) lines.push_back({-sum, GL{suspense, 0, 0, 0, 0, 0}});
    message(MSGF_TIMED, "Entry out of balance. The difference was posted to SUSPENSE.");
    return lines;
}

template <class Amount>
void put_amounts(MMD* entry, size_t lines, Amount amount_of)
{
    std::string amounts;
    for (size_t i = 0; i < lines; ++i) {
        if (i) amounts += '\xFF';
        amounts += std::to_string(amount_of(i));
    }
    fdput(entry, rec::tj::amount, 0, amounts.c_str());
}

void write_lines(MMD* entry, const std::vector<TMS_line>& lines)
{
    put_amounts(entry, lines.size(), [&](size_t i) { return lines[i].amount; });
    // One relation after the other: what stands behind the link that is written has to move.
    const auto put = [&](int relation, auto link_of) {
        for (size_t i = 0; i < lines.size(); ++i)
            if (const DMA link = link_of(lines[i].account)) rlput(entry, u16(relation), u16(i + 1), link);
    };
    // A part counts only while the one before it is set; the job stands alone.
    put(rec::tj::account, [](const GL& a) { return a.gl; });
    put(rec::tj::pc, [](const GL& a) { return a.pc1; });
    put(rec::tj::pc + 1, [](const GL& a) { return a.pc1 ? a.pc2 : 0; });
    put(rec::tj::pc + 2, [](const GL& a) { return a.pc1 && a.pc2 ? a.pc3 : 0; });
    put(rec::tj::pc + 3, [](const GL& a) { return a.pc1 && a.pc2 && a.pc3 ? a.pc4 : 0; });
    put(rec::tj::job, [](const GL& a) { return a.job; });
}

// The due date of a purchase invoice; lists of open invoices read it from the entry. The invoice is written after its
// entry: only a locked read shows the date it is about to have.
u16 due_date(u16 dbcur, DMA document, u16 kind)
{
    if (kind != rec::tj::k_purchase) return 0;
    const Record invoice(rcredlf(dbcur, document, gbl->pifile[dbcur]));
    return invoice ? fixget<u16>(invoice, rec::pi::due) : 0;
}

MMD* entry_to_write(u16 dbcur, u16 file, const TMS* map)
{
    if (!map->previous) return rcalc(dbcur, file);
    const DMA address = map->previous->MMD_RCD->RCD_mlDMA;
    fremod(map->previous);
    Record entry(rcredlf(dbcur, address, file));
    if (!entry) return nullptr;
    take_out_of_books(dbcur, entry);
    rcclr(entry);
    return entry.release();
}

}  // namespace

// What is kept back for growers is owed, and not due: it stands in nobody's balance.
static bool is_kept_back(u16 dbcur, MMD* account)
{
    const Record company(gbl->lotfile[dbcur] ? rcone(dbcur, rec::one::company) : nullptr);
    uchar reserve[100] = "";
    if (company) get_pref(company, 0, "RESERVEFORGROWERPAYABLES", reserve);
    return reserve[0] && !cmpb(fdget(account, rec::gl::number, 1), reserve);
}

u32 account_type(u16 dbcur, DMA account)
{
    const Record record(rcredf(dbcur, account, gbl->glfile[dbcur]));
    const u32 type = record ? fixget<u32>(record, rec::gl::type) : 0;
    return type & rec::gl::f_payable && is_kept_back(dbcur, record) ? type & ~u32(rec::gl::f_payable) : type;
}

DMA trnfil(u16 dbcur, u16 file, TMS* map) { return trnfil_owned(dbcur, file, map, nullptr, 0); }

DMA trnfil_owned(u16 dbcur, u16 file, TMS* map, const DMA* owners, u16 count)
{
    const std::vector<TMS_line> lines = balanced_lines(dbcur, map->lines);
    Record entry(entry_to_write(dbcur, file, map));
    map->previous = nullptr;
    if (!entry) return refuse();
    write_lines(entry, lines);
    for (u16 line = 1; line <= count; ++line)
        if (owners[line - 1]) rlput(entry, rec::tj::owner, line, owners[line - 1]);
    if (const uchar* batch = get_batch(); *batch) fdput(entry, rec::tj::batch, 1, batch);
    rlput(entry, rec::tj::document, 1, map->document);
    rlput(entry, rec::tj::name, 1, map->name);
    fixput(entry, rec::tj::date, map->date);
    fixput(entry, rec::tj::kind, map->type);
    fixput(entry, rec::tj::due, due_date(dbcur, map->document, map->type));
    set_flags(entry, map->flags);
    const DMA address = rcwrt(dbcur, entry);
    if (!address) return refuse();
    if (!in_books(entry)) return address;
    const Posted posted = put_into_books(dbcur, entry);
    if (map->flags & rec::tj::f_second) return address;  // turns around what was told with the first
    tell_unowned(dbcur, posted.receivable, "customer");
    tell_unowned(dbcur, posted.payable, "vendor");
    return address;
}

void trnunpost(u16 dbcur, MMD* entry)
{
    if (is_missing(entry)) return;
    if (in_books(entry)) take_out_of_books(dbcur, entry);
    set_flags(entry, flags_of(entry) | rec::tj::f_void);
    if (!rcwrt(dbcur, entry)) refuse();
}

void trnpost(u16 dbcur, MMD* entry)
{
    if (is_missing(entry)) return;
    set_flags(entry, u16(flags_of(entry) & ~rec::tj::f_void));
    if (!rcwrt(dbcur, entry)) {
        refuse();
        return;
    }
    put_into_books(dbcur, entry);
}

// Neither the entry nor its reversal stays in the books, so that a statement of any period reads as if the
// document had never been.
DMA trnreverse(u16 dbcur, MMD* entry)
{
    if (is_missing(entry)) return 0;
    if (in_books(entry)) take_out_of_books(dbcur, entry);
    set_flags(entry, flags_of(entry) | rec::tj::f_void | rec::tj::f_reversed);
    if (!rcwrt(dbcur, entry)) return refuse();
    Record reversal(rcalc(dbcur, entry->MMD_RCD->RCD_fl));
    if (!reversal) return refuse();
    rccpy(entry, reversal);
    put_amounts(reversal, fdlin(entry, rec::tj::amount),
                [&](size_t i) { return -s8btd(fdget(entry, rec::tj::amount, u16(i + 1))); });
    set_flags(reversal, reversing_flags);
    const DMA address = rcwrt(dbcur, reversal);
    return address ? address : refuse();
}

void trndel(u16 dbcur, MMD* entry)
{
    if (is_missing(entry)) return;
    // Only a locked record can be deleted, and an entry that stays must not lose its postings.
    const DMA address = entry->MMD_RCD->RCD_mlDMA;
    if (!entry->MMD_lock) {
        fremod(entry);
        entry = rcredl(dbcur, address);
    }
    if (!entry || WeBrokeLock(dbcur, address)) {
        fremod(entry);
        refuse();
        return;
    }
    take_out_of_books(dbcur, entry);
    rcdel(dbcur, entry);
}

void txjournal_rebuild(u16 dbcur)
{
    krt_post(dbcur, 0, nullptr, 0);
    for (DMA address = mlfirst(dbcur, gbl->tjfile[dbcur]); address; address = mlget(dbcur, address)) {
        const Record entry(rcred(dbcur, address));
        if (entry && in_books(entry)) put_into_books(dbcur, entry);
    }
    krt_commit();
}
