// From whom a bill is, under which numbers, on which terms, and where it is owed.
#include "cropbills.h"
#include "../../trade/payments.h"
#include "plain_text.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace cropbills
{

using namespace document;

void SeedBill::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_name();
    if (prompt_number == p_.p_IN) enter_seed();
    if (prompt_number == p_.p_PO) enter_order();
    if (prompt_number == p_.p_ST || prompt_number == p_.p_SM) enter_other_name();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_FC || prompt_number == p_.p_TN) enter_account();
}

// ---- Numbers

void SeedBill::enter_number()
{
    enter_number_unless(*this, [this](MMD* filed) { return why_not(filed); });
}

// Of the vendor on the screen, or of anybody; "*" behind a number stands for what may follow.
std::vector<DMA> SeedBill::bills_numbered(const std::string& number) const
{
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    const bool may_go_on = number.ends_with('*');
    const std::string begins(number, 0, number.size() - may_go_on);
    std::vector<DMA> found;
    const auto take = [&](DMA address) {
        const Record bill(rcredf(dbcur, address, file()));
        const bool is_gone = bill && !may_go_on && kind.status.of(bill) & STATUS_VOID;  // its number is free again
        const Record entry = bill && !is_gone && !why_not(bill) ? entry_of(dbcur, bill) : Record();
        if (entry && (!vendor || rlget(entry, rec::tj::name, 1) == vendor) &&
            std::ranges::find(found, address) == found.end())
            found.push_back(address);
    };
    if (!may_go_on) {
        for (Walk same(dbcur, gbl->piix4[dbcur], ctext(begins.c_str())); const DMA address : same)
            if (trade::bears_number(dbcur, Record(rcredf(dbcur, address, file())), number)) take(address);
        return found;
    }
    reset_ctrlc();
    for (Walk all(dbcur, gbl->piix4[dbcur]); const DMA address : all) {
        if (ctrlc()) break;
        const Record bill(rcredf(dbcur, address, file()));
        for (const std::string& own : bill ? texts_in(bill, pi::vendor_numbers) : std::vector<std::string>())
            if (own.starts_with(begins)) take(address);
    }
    return found;
}

DMA SeedBill::choose_bill(const std::vector<DMA>& bills)
{
    if (bills.size() == 1) return bills[0];
    PickList list = make_list();
    for (const DMA address : bills)
        if (const Record bill(rcredf(dbcur, address, file())); bill)
            list_row(list, address, {bill, entry_of(dbcur, bill)});
    return list.choice();
}

// A bill that came already is shown, so that nobody files and pays it a second time. While one is being written, it is
// only told.
void SeedBill::enter_vendor_number()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    take_star(pws);
    const std::string typed = text_in(nullptr, p_.p_VI);
    for (size_t from = 0, end; from < typed.size(); from = end + 1) {
        end = std::min(typed.find(',', from), typed.size());
        const std::string number = without_blanks(typed.substr(from, end - from));
        std::vector<DMA> bills = number.empty() ? std::vector<DMA>() : bills_numbered(number);
        std::erase(bills, own_.address);
        if (bills.empty()) continue;
        if (own_.record || lines()) {
            const std::string filed = text_in(Record(rcred(dbcur, bills[0])), pi::number);
            message(MSGF_TIMED, ("Invoice " + number + " of this vendor is on file already: " + filed).c_str());
            return;
        }
        const DMA chosen = choose_bill(bills);
        if (chosen) return open(*this, chosen);
        return set(p_.p_VI, "");
    }
}

// ---- The vendor

void SeedBill::take_party(MMD* name)
{
    bring_name(p_.p_NM, 0, name, rec::name::vendor);
    set(p_.p_POUND, address_line(name).c_str());
    own_.bad_name = 0;
}

void SeedBill::pay_at_once()
{
    set(p_.p_TR, "CASH");
    trade::read_terms(head(), own_.terms);
    set_account(p_.p_TN, 0, own_.owed.cash);
    trade::agree_with(*this);
}

bool SeedBill::take_vendor(MMD* vendor, DMA before)
{
    if (CheckFlagString(fdget(vendor, rec::ap::codes, 1), "0")) {
        message(MSGF_ATTENTION | MSGF_NOTE, "Vendor is inactive");
        return false;
    }
    if (!trade::follow_hold(*this, bill_head(), 1, before)) return false;
    const auto heads = [this](MMD* of) {
        trade::PartyHeads all = trade::vendor_heads(dbcur, head(), of);
        all.push_back({p_.p_PR, of ? text_in(of, rec::ap::pr) : ""});
        return all;
    };
    trade::take_heads(*this, heads(trade::partner_of(dbcur, before, rec::name::vendor)), heads(vendor));
    const trade::Agreed agreed = trade::agreed_with(vendor);
    own_.owed.read(own_.company_defaults, agreed);
    if (own_.record) {
        trade::offer_ship_to(*this, head(), vendor);
        change_terms(trade::terms_from(*this, p_.p_TR, agreed));
        trade::agree_with(*this);
        return true;
    }
    trade::take_vendor(*this, head(), before, vendor, own_.terms, own_.owed);
    own_.line_account = trade::usual_expense(agreed, own_.company_defaults);
    if (agreed.payable.gl && !fits_total(agreed.payable))
        message(MSGF_TIMED, is_paid_at_once() ? "A/P G/L Account type should be CASH"
                                              : "A/P G/L Account type must be ACCOUNTS PAYABLE");
    show_due();
    return true;
}

static trade::LastVendor last_vendor;

void SeedBill::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    last_vendor.repeat(pws);
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    Record name;
    if (enter_party(*this, LK_NO_BOX, rec::name::vendor, name) == Entry::only_looked) return;
    set(p_.p_POUND, name ? address_line(name).c_str() : "");
    if (!name) return;
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    if (!vendor && !own_.allows_cash) {
        message(MSGF_ATTENTION | MSGF_NOTE, "Name must be a vendor");
        own_.bad_name = 1;
        return go_to(pws, p_.p_NM);
    }
    last_vendor.keep(name);
    const std::string his = trade::terms_of(trade::agreed_with(vendor), own_.company_defaults);
    if (trade::is_agreed_with(*this, p_.p_TR, his)) {
        if (vendor) trade::follow_record(*this, trade::vendor_heads(dbcur, head(), vendor));
    } else {
        if (!vendor) {
            if (!own_.record) pay_at_once();
        } else if (!take_vendor(vendor, before)) {
            set_link(p_.p_NM, 0, "", 0);
            set(p_.p_POUND, "");
            return go_to(pws, p_.p_NM);
        } else if (!own_.record) {
            find_heading();
        }
    }
    show_total();
    if (!is_blank(text_of(p_.p_VI))) enter_vendor_number();
}

void SeedBill::enter_other_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    DMA chosen;
    document::enter_name(pws, LK_EMPTY_OK, 0, chosen);
}

// ---- Terms and dates

// From the vendor's own date, where he gives one. typed: as it was before that prompt was typed.
u16 SeedBill::invoiced(u16 typed) const
{
    const auto day = [&](u16 prompt_number) {
        return dttos(prompt_number == typed ? pws->G_old_kout : text_of(prompt_number));
    };
    const u16 his = on_screen(p_.p_BD) ? day(p_.p_BD) : u16(0);
    return his ? his : day(p_.p_DT);
}

void SeedBill::show_due() const { trade::show_due(*this, p_.p_DD, own_.terms, invoiced()); }

void SeedBill::change_terms(const std::string& terms)
{
    const auto take = [this](const std::string& text) {
        set(p_.p_TR, text.c_str());
        trade::read_terms(head(), own_.terms);
    };
    trade::change_terms(text_in(nullptr, p_.p_TR), terms, own_.record && rllin(own_.record, pi::payments), take,
                        [this] { return is_paid_at_once(); });
    set_account(p_.p_TN, 0, own_.owed.of(own_.terms));
    show_due();
}

void SeedBill::enter_terms()
{
    if (!trade::enters_terms(*this, p_.p_TR)) return;
    const std::string typed = text_in(nullptr, p_.p_TR);
    set(p_.p_TR, pws->G_old_kout);
    change_terms(typed);
    show_total();
}

void SeedBill::enter_day()
{
    const bool was_agreed = trade::is_due_as_agreed(*this, p_.p_DD, own_.terms, invoiced(pws->G_prompt));
    if (pws->G_prompt == p_.p_DT) {
        document::enter_date(*this);
        if (is_looked_for(*this)) return;
    } else {
        enter_own_day(*this);
    }
    if (pws->G_prompt != p_.p_DD && pws->G_prompt != p_.p_RD && !was_agreed) show_due();
}

// ---- Accounts

bool SeedBill::is_retained() const
{
    const std::string words = capitals(text_in(nullptr, p_.p_DS));
    return words == "RETAINS" || words.starts_with("RETAINS PAYABLE");
}

bool SeedBill::fits_total(const GL& account) const
{
    return is_retained() || trade::PayableAccounts::suits(dbcur, own_.terms, account);
}

void SeedBill::enter_account()
{
    if (pws->G_action == EXIT_DELETE_LINE) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    if (column == p_.p_TN && !fits_total(account)) {
        if (!is_paid_at_once()) {
            message(MSGF_TIMED, "Account type must be ACCOUNTS PAYABLE");
            refuse_account(*this, column, line);
            return go_to(pws, column, line);
        }
        message(MSGF_TIMED, "Account type should be CASH");
    }
    put_account(column, line, account);
    if (column == p_.p_TN) (is_paid_at_once() ? own_.owed.cash : own_.owed.payable) = account;
    if (column == p_.p_FC) own_.freight = account;
    if (column != p_.p_AC) return show_total();
    // Seed is stock, and what is billed in words behind it isn't.
    if (!rlget(nullptr, p_.p_IN, line) && !trade::takes_off_prepaid(record, cents_at(p_.p_AM, line)))
        own_.line_account = account;
    test_account(line);
}

}  // namespace cropbills
