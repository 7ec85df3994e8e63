// What the audit log may say.
#include "../record/company_fixture.h"
#include "bookcommon.h"
#include "rec/ee.h"
#include "rec/emp.h"
#include "rec/tt.h"

using AuditLog = Company;

// Whoever reads the log learns that a record was changed, but not what people earn.
TEST_F(AuditLog, SaysNothingAboutPay)
{
    krt_pws()->G_dbapl = db;
    const Record before(rcalc(db, rec::emp::file)), after(rcalc(db, rec::emp::file));
    fdput(after, rec::emp::department, 1, "SALES");
    // Text and number fields get the same odd figure, so one search of the log finds a leak from
    // any of them.
    for (const int field : {rec::emp::ssn, rec::emp::deposit + 2, rec::emp::wage_rate}) fdput(after, field, 1, "98765");
    for (const int value : {rec::emp::pay_rate, rec::emp::salary, rec::emp::yg}) fixput<i32>(after, value, 98765);
    FileExceptionalEvent(before, after, "EMP", 1);
    const Record ticket(rcalc(db, rec::tt::file));
    fdput(ticket, rec::tt::rate, 1, "98765");
    fdput(ticket, rec::tt::hours, 1, "800");
    // A null "before" files the ticket as a record that had no earlier state.
    FileExceptionalEvent(nullptr, ticket, "TIMETICKET", 1);
    std::string log;
    // Gathers the new values of all events in one string, so that the checks below cover both
    // records at once.
    for (DMA event = mlfirst(db, rec::ee::file); event; event = mlget(db, event))
        log +=
            reinterpret_cast<const char*>(fdget(Record(rcred(db, event)), rec::ee::new_values, 0)) + std::string("\n");
    // These two must be there, or an empty log would pass the checks that follow.
    EXPECT_NE(log.find("SALES"), log.npos);
    EXPECT_NE(log.find("800"), log.npos);
    EXPECT_EQ(log.find("98765"), log.npos) << log;
    // 98765 cut to 16 bits is 33229, which must not show up either.
    EXPECT_EQ(log.find(std::to_string(98765 & 0xFFFF)), log.npos) << log;
}
