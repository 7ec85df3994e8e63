// Jobs: screen JOB. What was planned for a customer, what other documents charged to it since, and the sales orders
// that bill him for it.
#pragma once
#include "../../trade/charges.h"
#include "../../document/kept.h"
#include "rec/job.h"

namespace job
{

struct Prompts : document::kept_pmt {
    u16 p_TI, p_DE, p_PT, p_PTX, p_LO, p_AR, p_GC, p_ST, p_GL, p_MJ, p_SJ, p_PDF;
    u16 p_PA, p_CA, p_PL, p_IV, p_RE, p_PC, p_AC, p_AS, p_AP;
    u16 p_QO, p_IN, p_DS, p_UP, p_XP, p_PAR, p_LAB, p_OTH, p_EST;  // the estimate
    u16 p_TT, p_TTD, p_TTH, p_TTC, p_TTA, p_TTB;                   // what was charged, by document
    u16 p_GJ, p_GJD, p_GJC, p_GJA, p_GJB;
    u16 p_PI, p_PID, p_PIC, p_PIA, p_PIB;
    u16 p_PO, p_POR, p_SO, p_BA;
    u16 p_TTX, p_TXD, p_TXH, p_TXC, p_TXA, p_TXB;  // and line by line
    u16 p_GJX, p_GXD, p_GXQ, p_GXC, p_GXA, p_GXB;
    u16 p_PIX, p_PXD, p_PXC, p_PXA, p_PXB;
    u16 p_BDT, p_BLN, p_BDC, p_BDS, p_BHR, p_BCS, p_BBA, p_BBL;  // the same to bill
    u16 p_LAR, p_INR, p_PUR, p_BIR, p_SA;
};

using trade::Charge;

struct Mark {  // a line that the next sales order bills
    DMA document;
    u16 line;
    u32 content;  // of the line as it was shown: others may stand in its place since
    auto operator<=>(const Mark&) const = default;
};
constexpr u32 most_marks = 10000;

enum : u16 { first_page = 1, charges_page = 2, billing_page = 4, comments_page = 5, details_page = 6 };

}  // namespace job

struct job_static : document::kept_static {
    job::Prompts pmt;
    u16 expanded;      // prompt whose page of details is open
    job::Mark* marks;  // on the workspace's heap
    u32 mark_count;
};

namespace job
{

class Job final : public document::On<document::Kept, &PWS::jobs>
{
public:
    explicit Job(PWS* pws);

    document::Counter counter() const override { return {"job", "nu"}; }
    PickList make_list() const override;
    void list_row(PickList& list, DMA address, const document::Filed& filed) override;
    void look_up(u16 prompt) override;
    void put_defaults() override;
    void show_own() override;
    void shown() override;
    std::string described_by() const override;
    bool refuses() override;
    void touches(document::Touched& t) const override;
    bool write_own() override;
    bool take_back(document::Fate) override;
    bool objects(document::Fate) override;
    void keep_copy() override;

    // Prompts
    void enter_number();
    void enter_name();
    void enter_account();
    void enter_item();
    void enter_amount();
    void double_line();  // of the estimate, when the clerk asked for it
    void open_document();

    // Pages
    void turn_page();
    void open_comments();
    void close_comments();
    template <Charge::Kind Kind>
    void open_details()
    {
        open_details(Kind);
    }
    void close_details();

    // Billing
    void fill_billing();
    void toggle();
    void make_order();

private:
    bool take_job(DMA& found);  // the one typed or chosen under the cursor
    void enter_master();
    bool number_was_taken() const;
    bool may_charge(MMD* customer);
    void show_price();
    void show_estimate();
    std::vector<Charge> all_charges() const;  // reads every document that names the job
    void show_charges(const std::vector<Charge>& charges);
    void show_orders();
    void open_details(Charge::Kind kind);  // there is a page for each kind
    void show_details(Charge::Kind kind, const std::vector<Charge>& charges);

    void begin_billing();  // all sources, no line marked
    // Of the order, 0 = what was charged. False: none is wanted.
    bool asks_for_amount(i64& wanted);
    // Answers what is to be told of it.
    std::string write_order(MMD* name, std::vector<Charge> charges, i64 wanted);
    void make_room_for_marks();
    Mark shown_at(u16 line) const;
    std::vector<Charge> marked_charges() const;
    bool keeps_amounts() const;
    std::string billed_beyond() const;
    bool is_marked(const Mark& mark) const;
    void mark(const Mark& mark, bool on);
    bool lists(Charge::Kind kind) const;  // on the billing page
    void fill_billing_lines(const std::vector<Charge>& charges);
    void toggle_line(u16 line);
    void toggle_all();
    void unbill(u16 line);
    void hold_marked() const;
};

// Columns are put whole: line by line, a job with thousands of charges would take seconds.
class Columns
{
public:
    void add(u16 prompt, const std::string& text)
    {
        std::string& column = texts_[prompt];
        if (rows_ > 1) column += '\xFF';
        column += text;
    }
    void begin_row() { ++rows_; }
    void link(u16 prompt, DMA address) { rlput(nullptr, prompt, u16(rows_), address); }
    ~Columns()
    {
        for (const auto& [prompt, text] : texts_)
            if (document::on_screen(prompt)) fdput(nullptr, prompt, 0, text.c_str());
    }

private:
    std::map<u16, std::string> texts_;
    u32 rows_ = 0;
};

// Check boxes and choices are drawn.
constexpr char open_box[] = "{{c=black,bx14,12}}";
constexpr char checked_box[] = "{{c=black,bx14,12}}{{h-11,v3,b=checkmark,w.16,d.08}}";
constexpr char billed_box[] = "{{c=black,bx14,12}}{{h-11,v3,b=checkmark_lightgray,w.16,d.08}}";

void ini();

}  // namespace job
