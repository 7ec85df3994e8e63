// Which accounts the lines of a statement form stand for, and which profit centres count.
#include "ledgerreports.h"
#include <algorithm>

namespace statements
{

namespace
{

namespace gl = rec::gl;

constexpr std::string_view from_to = " TO ";

std::string key_of(std::string_view text)  // as the accounts' index holds it
{
    uchar key[61] = {};
    keytext(std::string(text).c_str(), key, 60);
    return reinterpret_cast<const char*>(key);
}

std::string without_point(std::string_view number) { return key_of(number.substr(number.starts_with('.') ? 1 : 0)); }

struct Range {
    std::string from, to;
    bool is_range;
};
Range range_of(std::string_view text)
{
    const size_t at = capitals(text).find(from_to);  // typed in small letters, it means the same
    if (at == text.npos) return {std::string(text), "", false};
    return {std::string(text.substr(0, at)), std::string(text.substr(at + from_to.size())), true};
}

std::string before_pattern(std::string_view text) { return std::string(text.substr(0, text.find_first_of("*?"))); }

bool fits(std::string_view pattern, std::string_view key)
{
    size_t i = 0;
    for (; i < pattern.size() && pattern[i] != '*'; ++i)
        if (i >= key.size() || (pattern[i] != '?' && pattern[i] != key[i])) return false;
    return i < pattern.size() || i == key.size();
}

bool is_centre_in(std::string_view selection, std::string_view key)  // one number, a pattern, or from one to another
{
    const Range range = range_of(selection);
    if (!range.is_range) return fits(without_point(trimmed(selection)), key);
    return before_pattern(without_point(trimmed(range.from))) <= key &&
           key <= before_pattern(without_point(trimmed(range.to)));
}

// Takes the groups in "<" and ">" out of an item; what they hold is left out of it.
std::string take_exclusions(std::string& item)
{
    std::string excluded;
    for (size_t from; (from = item.find('<')) != item.npos;) {
        const size_t to = std::min(item.find('>', from), item.size());
        if (!excluded.empty()) excluded += ',';
        excluded += item.substr(from + 1, to - from - 1);
        item.erase(from, to - from + 1);
    }
    item = trimmed(item);
    return excluded;
}

std::vector<std::string> items_of(std::string_view text)  // a comma inside "<" and ">" parts nothing
{
    std::vector<std::string> items(1);
    bool excluding = false;
    for (const char c : text) {
        if (c == '<' || c == '>') excluding = c == '<';
        if (c == ',' && !excluding)
            items.emplace_back();
        else
            items.back() += c;
    }
    std::erase_if(items, [](const std::string& item) { return trimmed(item).empty(); });
    return items;
}

struct Filter {  // one of these has to hold
    u32 required, forbidden;
};
std::vector<Filter> filters_of(const std::string& text)
{
    constexpr size_t most = 11;
    std::vector<Filter> filters;
    if (text.empty()) return filters;
    for (const std::string& part : parts_of(text, ',')) {
        if (filters.size() == most) break;
        const size_t but = std::min(part.find('<'), part.size());
        filters.push_back(
            {btflag(part.substr(0, but).c_str()), btflag(part.substr(std::min(but + 1, part.size())).c_str())});
    }
    return filters;
}

// Roll-up accounts that lead back to where they began would never end.
void break_circles(std::vector<account_entry>& table)
{
    const auto entry_of = [&table](DMA account, u16 company) {
        return std::find_if(table.begin(), table.end(),
                            [&](const account_entry& e) { return e.account == account && e.company == company; });
    };
    for (account_entry& first : table) {
        if (!first.rollup) continue;
        size_t steps = 0;
        for (auto at = entry_of(first.rollup, first.company); at != table.end() && steps <= table.size(); ++steps) {
            if (at->account == first.account || steps == table.size()) {
                first.rollup = 0;
                break;
            }
            if (!at->rollup) break;
            at = entry_of(at->rollup, at->company);
        }
    }
}

// One line of a form on its way to rows.
class Line
{
public:
    Line(finance_struct& fs, const std::vector<account_entry>& table, u16 number, std::vector<statement_row>& rows)
        : fs_(fs),
          table_(table),
          number_(number),
          rows_(rows),
          letters_(letters_of_line(fs.form, number)),
          accounts_(trimmed(text_in(fs.form, rec::ff::accounts, number, 199)))
    {
        const std::string types = without_blanks(text_in(fs.form, rec::ff::type_filter, number, 79));
        filters_ = filters_of(types);
        flags_ = line_flag(letters_.c_str());
        if (!flags_) {
            const bool is_many = !types.empty() || accounts_.find_first_of("*?") != accounts_.npos;
            flags_ = is_many ? ROW_ACCOUNTS : ROW_BARE;
            if (is_many) fdputf(fs.form, rec::ff::line_flags, number, "2");
        }
        if (accounts_.empty() && !types.empty()) accounts_ = "*";
    }

    void add()
    {
        if (accounts_.empty() || accounts_[0] == '<') return add_text();
        const std::vector<std::string> items = items_of(accounts_);
        bool all = false;
        companies_ = chosen_companies(fs_, text_in(fs_.form, rec::ff::line_companies, number_, 65), &all);
        for (const u16 company : companies_) {
            if (!open_company(fs_, company)) continue;
            for (const std::string& item : items) add_item(item, items.size() == 1);
            if (has_all_companies_) break;
        }
        if (fs_.company_list && all)
            add_text();
        else if ((items.size() > 1 || has_many_) && has_rows_ && !(flags_ & (ROW_BARE | ROW_RULED)))
            add_row(0, 0);
    }

private:
    void add_row(DMA account, u16 company) { rows_.push_back({account, 0, 0, 0, 0, number_, company, u8(flags_), 0}); }

    void add_text()
    {
        const std::string formula = trimmed(text_in(fs_.form, rec::ff::formula, number_));
        if (!formula.empty() && (formula[0] == '!' || text_in(fs_.form, rec::ff::text, number_).empty())) return;
        add_row(0, 0);
    }

    void add_item(std::string item, bool is_only_one)
    {
        const std::string excluded = take_exclusions(item);
        if (item.empty()) item = "*";
        const Range range = range_of(item);
        if (range.is_range) {
            begins_many();
            const std::string to = key_of(trimmed(range.to));
            for (size_t i = find_account_entry(fs_, table_, key_of(trimmed(range.from)));
                 i < table_.size() && table_[i].key.compare(0, to.size(), to) <= 0; ++i)
                take(table_[i], excluded, false, table_[i].company == fs_.current_company);
            return;
        }
        const std::string key = key_of(item);
        if (key.find_first_of("*?") != key.npos) {
            begins_many();
            // Without summaries, the accounts of all companies of the line stand together.
            const auto is_chosen = [this](u16 company) {
                return std::find(companies_.begin(), companies_.end(), company) != companies_.end();
            };
            has_all_companies_ = fs_.company_list && !fs_.rollup_rows;
            const std::string prefix = before_pattern(key);
            for (size_t i = find_account_entry(fs_, table_, prefix);
                 i < table_.size() && table_[i].key.starts_with(prefix); ++i)
                if (fits(key, table_[i].key))
                    take(table_[i], excluded, false,
                         has_all_companies_ ? is_chosen(table_[i].company) : table_[i].company == fs_.current_company);
            return;
        }
        const size_t found = find_account_entry(fs_, table_, key);
        if (found == table_.size() || !table_[found].key.starts_with(key))
            put_status(("There is no account " + item + ".").c_str());
        else
            take(table_[found], excluded, is_only_one, table_[found].company == fs_.current_company);
    }
    void begins_many()
    {
        has_many_ = true;
        has_rows_ = false;
    }

    void take(const account_entry& entry, const std::string& excluded, bool rolls_up, bool is_of_company)
    {
        if (!is_of_company || excluded_account(excluded, entry.key)) return;
        const auto holds = [&](const Filter& f) {
            return (entry.type_flags & f.required) == f.required && !(entry.type_flags & f.forbidden);
        };
        if (!filters_.empty() && std::none_of(filters_.begin(), filters_.end(), holds)) return;
        if (entry.type_flags & gl::f_only_on_request && !is_flag(letters_.c_str(), 'Y')) return;
        add_row(entry.account, entry.company);
        statement_row& row = rows_.back();
        row.flags = u8((row.flags & ~ROW_HAS_BALANCE) | (entry.balance ? ROW_HAS_BALANCE : 0));
        if (rolls_up && !(flags_ & (ROW_BARE | ROW_RULED))) row.rollup = entry.rollup;
        has_rows_ = true;
        if (is_flag(letters_.c_str(), 'X') && fs_.marked_count < most_marked) {
            fs_.marked_company[fs_.marked_count] = fs_.current_company;
            fs_.marked_accounts[fs_.marked_count++] = entry.account;
        }
    }

    finance_struct& fs_;
    const std::vector<account_entry>& table_;
    const u16 number_;
    std::vector<statement_row>& rows_;
    const std::string letters_;
    std::string accounts_;
    std::vector<Filter> filters_;
    u32 flags_;
    std::vector<u16> companies_;
    bool has_many_ = false, has_rows_ = false, has_all_companies_ = false;
};

void take_units(finance_struct& fs, MMD* centre)
{
    for (u16 n = 1; n <= most_units; ++n) {
        const std::string quantity = text_in(centre, gl::unit_quantity, n);
        if (quantity.empty()) break;
        if (!fs.unit_texts[n][0]) cpn(fdget(centre, gl::unit_name, n), fs.unit_texts[n], 19);
        fs.unit_values[n] += sbtol(rshift(quantity.c_str(), 4));
    }
}

}  // namespace

bool profit_centre_test(std::string_view selection, std::string_view key)
{
    for (const std::string& item : parts_of(selection, ',')) {
        const size_t but = item.find('<');
        if (!is_centre_in(item.substr(0, but), key)) continue;
        if (but == item.npos) return true;
        const std::vector<std::string> excluded = parts_of(item.substr(but + 1, item.find('>', but) - but - 1), ',');
        if (std::none_of(excluded.begin(), excluded.end(),
                         [&](const std::string& entry) { return is_centre_in(entry, key); }))
            return true;
    }
    return false;
}

bool excluded_account(std::string_view list, std::string_view key)
{
    for (const std::string& entry : parts_of(list, ',')) {
        const Range range = range_of(entry);
        const std::string from = key_of(trimmed(range.from)), to = key_of(trimmed(range.to));
        if (from.empty()) continue;
        if (range.is_range ? key.substr(0, from.size()) >= from && key.substr(0, to.size()) <= to : fits(from, key))
            return true;
    }
    return false;
}

size_t find_account_entry(const finance_struct& fs, const std::vector<account_entry>& table, std::string_view key)
{
    const auto first = std::lower_bound(table.begin(), table.end(), key,
                                        [](const account_entry& entry, std::string_view k) { return entry.key < k; });
    for (auto at = first; fs.company_list && at != table.end() && at->key == first->key; ++at)
        if (at->company == fs.current_company) return size_t(at - table.begin());
    return size_t(first - table.begin());
}

std::vector<centre_entry> profit_centres(u16 database)
{
    std::vector<centre_entry> found;
    MMD* index = KRT_get_global()->glix1[database];
    uchar key[64] = {'.'};
    for (DMA at = ixstep(database, index, key, 0); at && key[0] == '.'; at = ixstep(database, index, key, 1))
        found.push_back({at, reinterpret_cast<const char*>(key) + 1});
    return found;
}

// What is left out takes along what belongs to it.
std::vector<DMA> with_related(u16 database, std::vector<DMA> centres, const std::string& left_out)
{
    constexpr int deepest = 100;  // links that lead in a circle end somewhere
    const auto has = [&centres](DMA centre) {
        return std::find(centres.begin(), centres.end(), centre) != centres.end();
    };
    const auto leads_to_one = [&](DMA at, u16 relation) {
        for (int n = 0; at && n < deepest; ++n) {
            if (has(at)) return true;
            const Record record(rcred(database, at));
            if (record && profit_centre_test(left_out, without_point(text_in(record, gl::number, 1)))) return false;
            at = record ? rlget(record, relation, 1) : 0;
        }
        return false;
    };
    if (centres.empty()) return centres;
    for (const centre_entry& centre : profit_centres(database)) {
        const Record record(rcred(database, centre.address));
        if (!record || has(centre.address) || profit_centre_test(left_out, centre.number)) continue;
        const bool is_related = leads_to_one(rlget(record, gl::parent, 1), gl::parent);
        if (is_related) centres.push_back(centre.address);
    }
    return centres;
}

void choose_profit_centres(finance_struct& fs)
{
    fs.pc_list_count = 0;
    const std::string selection = text_in(fs.form, rec::ff::form_pcs, 0, 199), packed = without_blanks(selection);
    if (packed.empty() || packed == "(ALL)") return;
    nulls(fs.unit_values, sizeof fs.unit_values);
    nulls(fs.unit_texts, sizeof fs.unit_texts);
    std::string left_out;
    for (std::string item : items_of(selection)) left_out += take_exclusions(item) + ",";
    std::vector<profit_centre> list;
    for (u16 company = 1; company <= companies(fs); ++company) {
        const u16 database = open_company(fs, company);
        if (!database) continue;
        std::vector<DMA> chosen;
        for (const centre_entry& centre : profit_centres(database))
            if (profit_centre_test(selection, centre.number)) chosen.push_back(centre.address);
        for (const DMA centre : chosen) take_units(fs, Record(rcred(database, centre)));
        for (const DMA centre : with_related(database, chosen, left_out)) list.push_back({centre, company});
    }
    if (list.empty()) list.push_back({line_total, 0});  // a choice that names none is no choice of all
    replace_buffer(fs.pc_list, list.data(), list.size() * sizeof(profit_centre));
    fs.pc_list_count = u32(list.size());
}

// Two links may name it. One of them names an account's parts when people list them: those roll up into this one.
static DMA rollup_of(u16 database, MMD* account, DMA address)
{
    const DMA linked = rlget(account, gl::children, 1);
    const Record other(linked ? rcred(database, linked) : nullptr);
    return other && rlget(other, gl::parent, 1) != address ? linked : rlget(account, gl::parent, 1);
}

std::vector<account_entry> all_accounts(finance_struct& fs)
{
    constexpr size_t compared = 10;  // of names
    std::vector<account_entry> table;
    const bool by_name = fs.index_choice == 2;
    for (u16 company = 1; company <= companies(fs); ++company) {
        const u16 database = open_company(fs, company);
        if (!database) continue;
        const GBL* gbl = KRT_get_global();
        MMD* index = by_name ? gbl->glix2[database] : gbl->glix1[database];
        uchar key[64] = {};
        for (DMA at = ixstep(database, index, key, 0); at; at = ixstep(database, index, key, 1)) {
            if (!by_name && key[0] == '.') continue;
            std::string text(reinterpret_cast<const char*>(key),
                             strnlen(reinterpret_cast<const char*>(key), index->MMD_keysize));
            const Record account(rcred(database, at));
            if (!account || *fdget(account, gl::number, 1) == '.') continue;
            if (by_name && key_of(text_in(account, gl::description, 1)).substr(0, compared) != text.substr(0, compared))
                continue;
            table.push_back({text, at, rollup_of(database, account, at), fixget<u32>(account, gl::type),
                             fixget<i64>(account, gl::balance2), company});
        }
    }
    if (companies(fs) > 1)
        std::stable_sort(table.begin(), table.end(),
                         [](const account_entry& a, const account_entry& b) { return a.key < b.key; });
    if (fs.rollup_rows) break_circles(table);
    return table;
}

void add_line(finance_struct& fs, const std::vector<account_entry>& table, u16 line, std::vector<statement_row>& rows)
{
    Line(fs, table, line, rows).add();
}

// The profit centres that a line names, in the order of their numbers.
static std::vector<centre_entry> centres_named(finance_struct& fs, u16 company, const std::string& choice)
{
    constexpr size_t shown = 8;  // characters of a number, by which they are sorted
    const u16 database = open_company(fs, std::max<u16>(company, 1));
    std::vector<centre_entry> named;
    for (const centre_entry& centre : profit_centres(database ? database : fs.database))
        for (std::string item : items_of(choice)) {
            take_exclusions(item);
            if (!is_centre_in(item, centre.number)) continue;
            named.push_back({centre.address, centre.number.substr(0, shown)});
            break;
        }
    std::stable_sort(named.begin(), named.end(),
                     [](const centre_entry& a, const centre_entry& b) { return a.number < b.number; });
    return named;
}

// In place of the account's row one for each profit centre, and one that adds them up.
void break_down(finance_struct& fs, std::vector<statement_row>& rows)
{
    u16 line = 0, company = 0;
    std::vector<centre_entry> taken;
    for (size_t r = 0; r < rows.size(); ++r) {
        const std::string choice = text_in(fs.form, rec::ff::line_pcs, rows[r].line, 79);
        if (choice.empty() || !rows[r].account) continue;
        if (line != rows[r].line || company != rows[r].company) {
            line = rows[r].line;
            company = rows[r].company;
            taken = centres_named(fs, company, choice);
        }
        if (taken.empty()) continue;
        fs.pc_breakdown = 1;
        for (statement_row& row : rows)
            if (row.parent_row && row.parent_row >= r) row.parent_row += u32(taken.size());
        statement_row one = rows[r];
        rows[r].detail = line_total;
        std::vector<statement_row> copies;
        for (const centre_entry& centre : taken) {
            one.detail = centre.address;
            copies.push_back(one);
        }
        rows.insert(rows.begin() + std::ptrdiff_t(r), copies.begin(), copies.end());
        r += taken.size();
    }
}

}  // namespace statements
