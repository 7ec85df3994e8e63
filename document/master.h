// Customers, vendors and employees: three masters on one shared name record. What differs stands in a MasterKind;
// display, search, filing, deleting, name prompts and comment lists are the same for all.
#pragma once
#include "document.h"
#include "keys.h"
#include "rec/name.h"

#pragma GCC visibility push(default)
namespace document
{

struct master_pmt : screen_pmt {  // prompts that all three screens have
    u16 p_VAR[10], p_VARN[10];    // user fields of the role, "#0" to "#9", and of the name, "=0" to "=9"
    u16 p_ID, p_NM, p_AL, p_AD, p_CT, p_ST, p_ZP, p_CN, p_TL, p_TB, p_TE, p_TC, p_EM, p_CM, p_OL, p_BC;
};

// The block that the static blocks of the three programs begin with.
struct master_static {
    DMA recordDMA, nameDMA;  // the role, and the name that has it
    MMD *recordMMD, *nameMMD;
    u16 plist[100], flist[100];  // prompts that show fields as they stand: of the name first, then of the role
    u16 NumPrompts, NumNamePrompts;
    u16 bad_account, bad_name;  // prompt of a failed entry: filing is refused
    u16 locked;                 // "Change:"
    u16 screen_changed;
    u16 load_defs, screen_date;
    u16 altered;  // filing replaces records
    u16 subnum_offset;
    u16 limitsalesmanview;
    u16 IsCanadian;             // the postal-code prompt has the Canadian picture
    u16 savscreen, copyscreen;  // after filing: show the record again, keep the values as a new one
    u16 IsPAID, IsSNAPSHOT;
    u16 expand_from_pmt;  // prompt whose text stands in the large one; 0 = not expanded
    u16 no_ap_ar_overlap, is_quenvale;
    u16 ScreenDidntReallyChange;  // change mode was entered by the display itself
    u16 sort_column, sort_direction, last_column, last_direction;
    u16 searching;              // keys were just set: the next walk begins at the start
    std::bitset<512> typed_on;  // prompts on which the user typed since the screen was empty
    uchar header[100];
    HotPrint hot_print;
    u32 kept_dormant;  // GC1_SHOW_DORMANT before the screen started
    SRH sr;
};

enum class Column : u8 { date, text, plain_text };  // plain text sorts without letter case
struct ListColumn {
    u16 prompt;
    Column kind;
};
struct CommentList {
    std::vector<ListColumn> columns;
    std::vector<u16> counted;  // the longest of these tells the number of lines
    u16 mark;                  // column of important marks
};

// What a key typed on a prompt is compared with.
enum class Tests : u8 {
    name_text,  // field of the name record, all lines
    text,       // field of the role record, all lines
    codes,      // the same, comma-separated codes
    number,     // whole number in a field
    amount,     // signed 64-bit fixed value
    flags,      // 16-bit fixed value as flag letters
    date,       // 16-bit fixed value as a day
    name_link,  // relation to a name
    account,    // relation with an account reference
    roles,      // which roles the name has
    own         // the program's own test; slot 0: its keys are items
};
struct SearchRow {
    u16 prompt;
    Tests test;
    int slot;
};

struct Master;
struct MasterKind {
    const char* screen;   // "AR": the screen, its counter, its file in the audit log
    const char* title;    // "Customer"
    const char* article;  // "a"
    Right right;
    u16 link, role;  // relation and flag of the name record that give the role
    db_file GBL::*file;
    db_index GBL::*index;
    u16 own_user_field;  // first of "#0" to "#9"
    u16 user_prompts;    // prompt number of "#0"
    const SearchRow* search;
    u16 search_rows;
    const char* canadian_zip;
    u16 other_link;  // with "NO AP AR OVERLAP": relation that the name may not have as well, 0 = any name will do
    bool alpha_name_by_setting;  // the installation chooses the style of search names
    u16 list_width;              // of the ID column

    void (*show_own)(Master&);               // after the mapped fields of the role were shown
    void (*show_history)();                  // when its page is in front
    void (*build_own)(Master&);              // after they were stored
    void (*clear_own)(Master&);              // defaults of an empty screen
    i32 (*search_own)(Master&, u16 prompt);  // Tests::own
    void (*look_up)(u16 prompt);             // the name or account typed under the cursor
    void (*offer_key)(Master&, u16 prompt);  // a typed key that the program resolves itself; may be null
    i64 (*balance)(MMD* record);             // as shown
    std::vector<CommentList> (*lists)(Master&);
    u16 (*expand_source)(Master&, u16 page);  // prompt whose text is enlarged on that page, 0 = none
    u16 (*page_of)(Master&, u16 source);      // page to return to
    u16 expanded_page;
    bool clears_to_first_page;
    bool checks_screen_first;     // required prompts are asked for before the name's own
    bool offers_role_everywhere;  // not only on page 1 of a screen that was opened for itself
};

// The running program's block as the shared steps see it.
struct Master {
    const MasterKind& kind;
    PWS* pws;
    u16 dbcur;
    master_static& block;
    master_pmt& pmt;

    u16 file() const { return (gbl_of()->*kind.file)[dbcur]; }
    MMD* index() const { return (gbl_of()->*kind.index)[dbcur]; }
    void release_records();
    void no_record() { block.recordDMA = block.nameDMA = 0; }

private:
    static GBL* gbl_of() { return KRT_get_global(); }
};

// ---- Start and end
void add_field(master_static& block, u16 prompt, int field);
void map_name_prompts(Master& m);  // shared labels, and the fields of the name behind them
// A program lists what its screen has beside the prompts that all have.
template <class Prompts, size_t Labels, size_t Names, size_t Roles>
void map_prompts(Master& m, Prompts& prompts, const LabelOf<Prompts> (&labels)[Labels],
                 const FieldOf<Prompts> (&name_fields)[Names], const FieldOf<Prompts> (&role_fields)[Roles])
{
    map_labels(prompts, labels);
    m.block.NumPrompts = 0;
    map_name_prompts(m);
    for (const FieldOf<Prompts>& f : name_fields) add_field(m.block, prompts.*f.prompt, f.field);
    m.block.NumNamePrompts = m.block.NumPrompts;
    for (const FieldOf<Prompts>& f : role_fields) add_field(m.block, prompts.*f.prompt, f.field);
    for (u16 d = 0; d < 10; ++d) add_field(m.block, prompts.p_VAR[d], m.kind.own_user_field + d);
}
void begin_master(Master& m);      // after rights, labels and fields: search header, heading, empty screen
void show_handed_name(Master& m);  // of the screen that opened this one
void clear_master(Master& m);      // "Add:" with the next ID
void clear_entry(Master& m);       // and drops the search
void quit_master(Master& m);

// ---- Who may see or have what
bool is_hidden_employee(MMD* name);
bool belongs_to_other_salesman(const Master& m);      // the customer held, for a user with that limit
void refuse_other_salesman(Master& m);                // and empties the screen
bool is_of_other_ledger(const Master& m, MMD* name);  // where no name may be customer and vendor
void tell_other_ledger(const Master& m, MMD* name);

// ---- Display, change, filing
void show_master(Master& m);
bool hold_for_change(Master& m);                                    // reads and locks the name and its role
bool begin_change(Master& m, std::initializer_list<u16> accounts);  // did_it_change; false when it was refused
// Functions of a prompt run ahead of the screen's did_it_change. Those that move the cursor or fill other prompts
// begin the change themselves, else reading the record again would undo them. True when it was refused.
bool change_refused(Master& m);
void file_master(Master& m);
void save_and_keep(Master& m);  // savefile
void keep_as_new(Master& m);    // savescreen
void delete_master(Master& m, std::initializer_list<u16> accounts);
// The search names stand in every role of the name, so that each is found by them. The role being written has them.
void keep_search_names(u16 dbcur, MMD* name, u16 written);

// ---- Search
u16 matches_keys(Master& m, u16 mode);
void set_key(Master& m);
MMD* next_match(Master& m, u16 restart);
void browse(Master& m, Browse way);

// ---- Name and address prompts
void enter_id(Master& m);
void enter_full_name(Master& m);
void enter_search_name(Master& m);
void enter_state(Master& m);
void enter_zip(Master& m);
void enter_address(Master& m);
void enter_name_link(Master& m, bool other_role_may_leave);
void enter_account(Master& m, u32 flags);
void enter_terms(u16 prompt);

// ---- Comment lists
void sort_comments(Master& m);
void toggle_important(Master& m);
void expand_comments(Master& m);
void shrink_comments(Master& m);
void drop_enlarged(Master& m);       // without keeping its text
bool leave_enlarged_page(Master m);  // before a page is turned; true when a key asked, and that was all it did

}  // namespace document
#pragma GCC visibility pop
