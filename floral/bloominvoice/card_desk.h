// Payments by card for the invoice on the screen. Whatever filing could refuse is asked before the processor is, and of
// a card only its last four digits outlive the request.
#pragma once
#include "till.h"

struct card_request;

namespace bloominvoice
{

struct CardAnswer;

struct CardSale {  // a way to pay by card
    char tender;
    const char *word, *called, *nothing;
    void (*client)(card_request*);
};

class CardDesk
{
public:
    explicit CardDesk(Invoice& invoice);

    void enter_card();
    void credit_sale(), credit_return(), credit_void(), credit_adjust(), credit_authorize(), debit_sale();
    void set_up();
    void forget_card();
    void tell_of_open_charges();
    i64 follow_sale(i64 total);  // with what was authorized and not yet taken; answers what it comes to then

    bool refuses_dropped_payment();  // which the card has made: nobody gives it back
    bool refuses_declined_card();    // that would count as paid

    const document::Ending* agreed_ending() const { return agreed_; }  // once the card's payment is void; null = ask
    bool is_voiding() const { return is_voiding_; }

private:
    CardAnswer ask_processor(const char* word, void (*client)(card_request*), i64 cents, const std::string& reference);
    CardAnswer charge(const char* word, void (*client)(card_request*), i64 cents, const std::string& earlier);
    void sell_by(const CardSale& sale);
    bool change_payment(const char* word, void (*client)(card_request*), const char* called);

    bool refuses_settled(const char* to_do);
    void refuse_tender(const Tender& tender, const char* why);
    bool may_be_charged(const char* terms, i64 cents);
    void pay_by(const std::string& terms);
    void take_back_payment();

    void keep_answer(const CardAnswer& answer, const Tender& tender);
    void say_charged(const CardAnswer& answer, const Tender& tender, u16 line);
    u16 add_words(const std::string& text);
    void tell_declined(const CardAnswer& answer, const char* what);
    void file_charged(const CardAnswer& answer);
    std::string card_payment();
    std::string authorization() const;
    u16 authorized_line() const;

    std::string at_once_;  // what was paid before the card is asked
    GL paid_to_{};
    bool is_voiding_ = false;  // before the invoice ends
    const document::Ending* agreed_ = nullptr;
    Invoice& m_;
    invoicedesk_static& own_;
    const Prompts& p_;
};

}  // namespace bloominvoice
