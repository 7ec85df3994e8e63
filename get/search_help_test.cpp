// The screens that open for what a prompt names.
#include "lookup_fixture.h"
#include "rec/cr.h"
#include "rec/tj.h"

// Checks which screen each kind of help opens, what record goes there and back, and which receipts
// the prepayment search reports. This krt_thread runs the body at once in the calling thread, so
// the message is there to be compared as soon as FindPrepayReceipts returns. The fixture notes the
// opened screen, the record handed over and the text told.
extern "C" [[gnu::visibility("default")]] bool krt_thread(u32, PWS*, void (*body)(void*), void* argument)
{
    body(argument);
    return true;
}

class Help : public Prompt
{
};

TEST_F(Help, TheScreenOfWhatThePromptNamesOpens)
{
    const DMA plain = file(rec::name::file, {{rec::name::id, "PLAIN"}});
    const DMA part = file(rec::ar::file, {});
    const DMA smith = file(rec::name::file, {{rec::name::id, "SMITH"}},
                           [&](MMD* record) { rlput(record, rec::name::customer, 1, part); });
    const DMA sales = file(rec::gl::file, {{rec::gl::number, "4000"}});
    const DMA drill = file(rec::inv::file, {{rec::inv::number, "DRILL"}});
    const DMA bolt = file(rec::inv::file, {{rec::inv::number, "DRILL.8"}});
    // The link to DRILL makes S1 that item's own part, which "drill.s1" needs for its exact
    // lookup.
    const DMA s1 =
        file(rec::aux::file, {{rec::aux::number, "S1"}}, [&](MMD* record) { rlput(record, rec::aux::item, 1, drill); });
    const struct {
        void (*help)();
        const char *typed, *screen;
        DMA record;
    } cases[] = {{shelp_cust, "smith", "AR", smith},
                 {shelp_cust, "plain", "NAME", plain},  // no customer yet
                 {shelp_cust, "", "AR", 0},
                 {shelp_acctchart, "4000.10", "GL", sales},
                 {shelp_acctchart, "4000+J100", "GL", sales},
                 {shelp_inv, "drill", "INVENTORY", drill},
                 {shelp_inv, "drill.8", "INVENTORY", bolt},
                 {shelp_inv, "drill.s1", "INVENTORY AUX", s1},
                 {shelp_cashout, "none", "PJ", 0},
                 {shelp_cashout, "", "CD", 0},
                 {shelp_invaux, "s", "INVENTORY AUX", s1},
                 {shelp_timecards, "1", "", 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.screen) + " " + c.typed);
        type(c.typed);
        c.help();
        // This first call runs before F1 is set, so it must leave the screen closed.
        EXPECT_EQ(opened, "") << "another key asks for no help";
        pws->G_lastkey = KEY_F1;
        c.help();
        EXPECT_EQ(opened, c.screen);
        // Where no screen opens, nothing is handed over, and a value from the case before must not
        // count.
        EXPECT_EQ(*c.screen ? handed_over : 0, c.record);
    }
}

TEST_F(Help, TheRecordChosenThereIsLinked)
{
    type("");
    pws->G_lastkey = KEY_F1;
    cpn("[x] Chosen", pws->G_arg, 99);
    handed_back = file(rec::name::file, {{rec::name::id, "SMITH"}});
    shelp_cust();
    // The record is read and cleared in one step, so that no later screen hands SMITH back.
    EXPECT_EQ(rlget(nullptr, pws->G_prompt, 1), std::exchange(handed_back, 0));
    // The entry's argument without its bracket is shown, not the record's number SMITH.
    EXPECT_EQ(shown(), "Chosen");
    pws->G_arg[0] = 0;
}

TEST_F(Help, PrepaymentsNotYetAppliedAreTold)
{
    const DMA customer = file(rec::name::file, {{rec::name::id, "SMITH"}});
    const DMA advance = file(rec::gl::file, {{rec::gl::number, "2300"}},
                             [](MMD* record) { fixput<u32>(record, rec::gl::type, rec::gl::f_prepayment); });
    const auto receipt = [&](const char* number, DMA pays, u16 status) {
        const DMA document = file(rec::cr::file, {{rec::cr::number, number}, {rec::cr::line, "1"}}, [&](MMD* record) {
            if (pays) rlput(record, rec::cr::document, 1, pays);
            fixput<u16>(record, rec::cr::status, status);
        });
        file(rec::tj::file, {{rec::tj::amount, "-5000"}}, [&](MMD* record) {
            rlput(record, rec::tj::account, 1, advance);
            rlput(record, rec::tj::document, 1, document);
            rlput(record, rec::tj::name, 1, customer);
            fixput<u16>(record, rec::tj::kind, rec::tj::k_receipt);
        });
    };
    // With no receipt on file the search must say nothing at all.
    FindPrepayReceipts(pws, customer);
    EXPECT_EQ(told, "");
    receipt("R1", 0, 0);
    receipt("R2", customer, 0);  // applied
    receipt("R3", 0, rec::cr::f_no_prepayment);
    receipt("R4", 0, 0);
    FindPrepayReceipts(pws, customer);
    // R2 drops out because its line has a document, R3 because of its status bit.
    EXPECT_EQ(told, "Customer has prepayments on receipt(s) R1, R4");
}
