// Customers, vendors and employees: the record on the screen is a name, and beside it stands its role. A name without
// the role is offered it, and filing makes the one that is missing. A program declares its NamedKind and its table of
// prompts, where beside() marks the slots of the role.
#pragma once
#include "kept.h"
#include "seed.h"
#include "rec/name.h"

#pragma GCC visibility push(default)
namespace document
{

struct named_pmt : kept_pmt {  // prompts that all their screens have; p_NO is the ID, p_NM the full name
    u16 p_VARN[10];            // user fields of the name, "=0" to "=9"
    u16 p_AL, p_AD, p_CT, p_ST, p_ZP, p_CN, p_TL, p_TB, p_EM, p_CM, p_OL, p_CB, p_BC, p_OD;
};

// The block that the static blocks of their programs begin with.
struct named_static : kept_static {
    DMA role_address;  // 0 = filing makes it
    MMD* role;
    u16 wrong_link;  // prompt of a name that is unknown: filing is refused
    u16 no_ap_ar_overlap;
    u16 IsCanadian;  // the postal-code prompt has the Canadian picture
    u16 IsPAID, IsSNAPSHOT;
    u16 expand_from_pmt;  // prompt whose text stands in the large one; 0 = not expanded
    u16 sort_column, sort_direction, last_column, last_direction;
    u32 kept_dormant;  // GC1_SHOW_DORMANT before the screen started
};

struct NamedKind {
    const Kind& kind;
    const char* article;  // "a" vendor
    u16 link, role;       // relation and flag of the name that give the role
    db_file GBL::*file;
    db_index GBL::*index;
    int user;                           // field of "#0" in the role
    const char* canadian_zip;           // picture of the postal code
    u16 never_with;                     // with "NO AP AR OVERLAP": relation that the name may not have as well
    bool alpha_name_by_setting;         // the installation chooses the style of search names
    u16 list_width;                     // of the ID column
    u16 expanded_page;                  // for long comments
    bool offers_role_everywhere;        // not only on page 1 of a screen that was opened for itself
    bool other_role_may_leave = false;  // the cursor, from a link to somebody without the role that is asked for
    u32 account_flags = LK_EMPTY_OK;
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

class Named : public Kept
{
public:
    Named(const NamedKind& r, PWS* p, u16 db, named_static& b, named_pmt& prompts)
        : Kept(r.kind, p, db, b, prompts), role(r), block(b), pmt(prompts)
    {
    }

    const NamedKind& role;
    named_static& block;  // the same as Kept sees, whole
    named_pmt& pmt;

    u16 role_file() const;

    // What a program says
    virtual void put_role_defaults() = 0;
    virtual void show_role() = 0;   // what no row holds
    virtual void write_role() = 0;  // the same, and the flags of the name that follow from it
    virtual void show_history() = 0;
    virtual i64 balance(MMD* role) const = 0;  // as shown
    virtual std::vector<CommentList> lists() const = 0;
    virtual u16 expand_source(u16 page) const = 0;  // prompt whose text is enlarged on that page, 0 = none
    virtual u16 page_of(u16 source) const = 0;      // page to return to
    virtual void tell_hidden() {}                   // why a typed ID shows nobody
    virtual const char* wrong_type(u16, u32) const { return nullptr; }  // why an account of it hardly belongs there
    virtual bool lacks_more() { return false; }     // what the role can't be without; told so, and the cursor placed
    virtual bool asks_new_role() const { return true; }  // before a name gets it
    virtual bool asks_twice() const { return true; }     // before it is deleted

    // What follows from the name beside its role
    Counter counter() const override { return {{kind.screen, "id"}, {"name", "id"}}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const Filed& filed) override;
    bool is_hidden(MMD* name) const override;
    void put_defaults() override;
    void put_further_defaults() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(Touched& t) const override;
    bool write_own() override;
    void keep_copy() override;
    i32 search_own(const Filed& filed, u16 prompt) override;
    MMD* texts_of(int field) const override;

    void release() override;
    void read_beside() override;
    bool hold_beside() override;
    void forget_beside() override { block.role_address = 0; }
    Record beside(MMD* name) const override;  // an empty one for who hasn't the role
    MMD* held_beside() const override { return block.role; }
    bool would_lose() const override { return block.changed; }  // a role that was only offered is no loss
    bool is_as_filed() const override { return !block.changed && !block.locked; }
    bool may_be_mine(const uchar* key) const override;
    void make_beside() override;
    void begin_anew() override;
    void log_refiled(MMD* old_name, MMD* old_role) const override;
    void log_ended(u16 event) const override;
    const Ending* choose_ending() override;
    bool carry_out(const Ending& ending) override;

private:
    bool offers_role() const;
    void offer_role();
    bool lacks_something();
    bool user_gives_role();
    bool user_ends(bool& name_too) const;

    bool name_too_ = false;  // goes with the role
    std::string id_before_;
    PlaceNames places_before_;
};

// ---- Start and end
void start_named(Named& m, std::span<const Prompt> table);  // maps the prompts and shows an empty screen, or who was
                                                            // handed down
void clear_named(Named& m);
void leave_named(Named& m);

// ---- Who may see or have what
bool is_hidden_employee(MMD* name);
// Checks are made out to a name and sent to its address: whoever changes them holds the right for vendors and employees,
// too, if it is one. On the card of a role, the program has asked for that one itself.
bool may_change_name(u16 dbcur, MMD* name, u16 own_role = 0);
bool is_of_other_ledger(const Named& m, MMD* name);  // where no name may be customer and vendor
void tell_other_ledger(const Named& m, MMD* name);

// ---- Filing
void file_named(Named& m);
void file_and_keep_named(Named& m);
// The search names stand in every role of the name, so that each is found by them. The role being written has them.
void keep_search_names(u16 dbcur, MMD* name, u16 written);
// The company's defaults and settings name some by their IDs. False: they can't be written now, and the user knows why.
bool defaults_follow(u16 dbcur, MMD* name, const std::string& id_before);

// ---- Search
MMD* next_role(Named& m, u16 restart);  // that satisfies the keys, for reports
void browse_named(Named& m, Browse way);

// ---- Name and address prompts
void enter_id(Named& m);
// An ID is capitals without blanks. Who types a whole name in its place means both: the words now stand there, too.
bool is_others_id(const Kept& m);  // once it is cut, as long names are: the second one isn't typed over the first
std::string take_typed_id(Kept& m, u16 full_name);
void enter_full_name(Named& m);
void add_search_name(Named& m);  // of the full name, unless it is found that way already
void enter_search_name(Named& m);
void enter_state(Named& m);
void take_state(PWS* pws);  // which was typed: by two letters, or in words
void enter_zip(Named& m);
void enter_address(Named& m);
void enter_name_link(Named& m);
void enter_account(Named& m);
void choose_zip_picture(Named& m, const uchar* code);  // it follows what stands there

// ---- Comment lists
void sort_comments(Named& m);
void toggle_important(Named& m);
void expand_comments(Named& m);
void shrink_comments(Named& m);
void drop_enlarged(Named& m);        // without keeping its text
bool leave_enlarged_page(Named& m);  // before a page is turned; true when a key asked, and that was all it did

}  // namespace document
#pragma GCC visibility pop
