// Balances that follow from journal entries.
#include "../record/company_fixture.h"
#include "txjournal.h"

// A small set of books: cash, receivables, payables, income, suspense; a customer and a vendor.
class Journal : public Company
{
protected:
    // Account and party records exist before the first entry is filed, because entries refer to
    // them by address. The commit at the end matters too: a test that rolls back loses its own
    // entries but keeps these books.
    void SetUp() override
    {
        Company::SetUp();
        krt_after_read(txjournal_fill);
        cash = account("1000", rec::gl::f_cash);
        receivable = account("1100", rec::gl::f_receivable);
        payable = account("2000", rec::gl::f_payable);
        layaway = account("2100", 0);
        income = account("4000", 0);
        suspense = account("9999", 0);
        Record company(rconel(db, rec::one::company));
        // Amounts without a usable account and the difference of one-sided entries are expected in
        // this account, so the company record must name it before anything is posted.
        rlput(company, rec::company::accounts, rec::company::l_suspense, suspense);
        rcwrtd(db, company.release());
        customer = party(rec::ar::file, rec::name::customer, &customer_record);
        vendor = party(rec::ap::file, rec::name::vendor, &vendor_record);
        krt_commit();
    }

    DMA account(const char* number, u32 type)
    {
        MMD* record = rcalc(db, rec::gl::file);
        fdput(record, rec::gl::number, 1, number);
        fixput<u32>(record, rec::gl::type, type);
        return rcwrtd(db, record);
    }

    // The name and the role record point at each other, so the name is written twice: first bare
    // to get its address, then again once the role record has one. Returns the address of the
    // name; the address of the role record, which carries the balance, goes out through role.
    DMA party(u16 file, u16 link, DMA* role)
    {
        Record name(rcalc(db, rec::name::file)), record(rcalc(db, file));
        const DMA address = rcwrt(db, name);
        rlput(record, 1, 1, address);
        *role = rcwrtd(db, record.release());
        rlput(name, link, 1, *role);
        rcwrtd(db, name.release());
        return address;
    }

    // Files one entry from pairs of cents and account and returns its address. An entry passed as
    // previous is replaced; callers take its amounts out with trnunpost first.
    DMA post(DMA name, u16 kind, std::vector<std::pair<i64, DMA>> amounts, u16 flags = rec::tj::f_posted,
             MMD* previous = nullptr)
    {
        std::vector<TMS_line> lines;
        for (const auto& [cents, on] : amounts) lines.push_back({cents, GL{on, 0, 0, 0, 0, 0}});
        // The end mark cannot be account 0, because a line without an account is valid input;
        // OneSidedEntriesGoToSuspense posts one.
        lines.push_back({0, GL{~DMA(0), 0, 0, 0, 0, 0}});
        TMS map{name, 0, flags, 40000, kind, 0, lines.data(), previous};
        return trnfil(db, rec::tj::file, &map);
    }

    i64 balance(DMA account) { return krt_balance(db, account); }
    // Adds up the balances of the accounts on file. Entries that balance leave 0 here, so any
    // other sum means that an amount was lost or counted twice.
    i64 all_accounts()
    {
        i64 sum = 0;
        for (DMA a = mlfirst(db, rec::gl::file); a; a = mlget(db, a)) sum += balance(a);
        return sum;
    }

    // Entries are posted to customer and vendor, which are name records. The balances are read
    // from customer_record and vendor_record.
    DMA cash, receivable, payable, layaway, income, suspense, customer, vendor, customer_record, vendor_record;
};

TEST_F(Journal, BalancesFollowADocumentThroughItsLife)
{
    DMA entry = post(customer, rec::tj::k_sales, {{10000, receivable}, {-10000, income}});
    // After each step the amount owed must agree in three places: the receivable account, the
    // income account with the opposite sign, and the customer's record.
    const auto expect = [&](i64 owed, const char* step) {
        EXPECT_EQ(balance(receivable), owed) << step;
        EXPECT_EQ(balance(income), -owed) << step;
        EXPECT_EQ(fixget<i64>(Record(rcred(db, customer_record)), rec::ar::balance), owed) << step;
        EXPECT_EQ(all_accounts(), 0) << step;
        // Balances kept up step by step must equal those computed afresh from the entries. The
        // next step then starts from the rebuilt ones.
        txjournal_rebuild(db);
        EXPECT_EQ(balance(receivable), owed) << step << ", made anew";
    };
    expect(10000, "filed");

    // The old amounts leave the books before the new ones enter: 10000 - 10000 + 2500 = 2500.
    // Without trnunpost both versions would count.
    MMD* old = rcredl(db, entry);
    trnunpost(db, old);
    // Filing over an old entry keeps its address, so whatever refers to the entry stays valid.
    EXPECT_EQ(post(customer, rec::tj::k_sales, {{2500, receivable}, {-2500, income}}, rec::tj::f_posted, old), entry);
    expect(2500, "filed again");

    DMA reversal;
    {
        // The block ends this Record before the same entry is read with rcredl again further down.
        const Record record(rcredl(db, entry));
        reversal = trnreverse(db, record);
    }
    ASSERT_TRUE(reversal);
    expect(0, "void");

    // Taking back a void needs two steps: the reversal is deleted, then the entry is filed anew
    // over its old self.
    trndel(db, rcredl(db, reversal));
    old = rcredl(db, entry);
    trnunpost(db, old);
    post(customer, rec::tj::k_sales, {{2500, receivable}, {-2500, income}}, rec::tj::f_posted, old);
    expect(2500, "unvoided");

    trndel(db, rcredl(db, entry));
    expect(0, "deleted");
}

TEST_F(Journal, WhatIsOwedToAVendorIsNegative)
{
    // Money owed to a vendor keeps the sign of the payable line, so a bill of 110.00 makes his
    // balance -11000.
    post(vendor, rec::tj::k_purchase, {{11000, income}, {-11000, payable}});
    EXPECT_EQ(fixget<i64>(Record(rcred(db, vendor_record)), rec::ap::balance), -11000);
}

// A vendor's bill is paid to his bank, which is nobody's vendor.
TEST_F(Journal, WhoseInvoiceIsPaidOwesLess)
{
    post(vendor, rec::tj::k_purchase, {{11000, income}, {-11000, payable}});
    // One owner for each line: the payable line belongs to the vendor, the cash line to nobody.
    // The name in the map is somebody else, so without this list the vendor's balance would stay
    // at -11000.
    const DMA owners[] = {vendor, 0};
    TMS_line lines[] = {{11000, GL{payable}}, {-11000, GL{cash}}, {0, GL{END_OF_MAP}}};
    TMS map{customer, 0, rec::tj::f_posted, 40000, rec::tj::k_disbursement, 0, lines, nullptr};
    ASSERT_TRUE(trnfil_owned(db, rec::tj::file, &map, owners, 2));
    EXPECT_EQ(balance(vendor_record), 0);
    EXPECT_EQ(told, "");
    // The rebuild has only what was filed to go by, so the owner of a line must be stored with the
    // entry.
    txjournal_rebuild(db);
    EXPECT_EQ(balance(vendor_record), 0);
}

TEST_F(Journal, WhatIsInNobodysBalanceIsTold)
{
    // The receivable line changes the account by 5000, but the name is a vendor and has no
    // customer balance to follow it. The user has to be told.
    post(vendor, rec::tj::k_disbursement, {{5000, receivable}, {-5000, cash}});
    EXPECT_EQ(told, "50.00 was posted to 1100 without a customer.\rNo customer's balance has changed.");
    told.clear();
    // The two lines cancel out, 700 - 700 = 0, so no customer's balance lacks anything and no
    // message is due, even without a name.
    post(0, rec::tj::k_journal, {{700, receivable}, {-700, receivable}});  // from one account to another
    post(customer, rec::tj::k_sales, {{700, receivable}, {-700, income}});
    EXPECT_EQ(told, "");
}

TEST_F(Journal, ACorrectedDueDateReachesTheEntry)
{
    const Record invoice(rcalc(db, rec::pi::file));
    const DMA document = rcwrt(db, invoice);  // bare, for its address
    TMS_line end{0, GL{END_OF_MAP, 0, 0, 0, 0, 0}};
    TMS map{vendor, document, rec::tj::f_posted, 40000, rec::tj::k_purchase, 0, &end, nullptr};
    // The first round files a new entry, the second replaces it with a later due date.
    for (const u16 due : {40030, 40060}) {
        fixput<u16>(invoice, rec::pi::due, due);
        const DMA entry = trnfil(db, rec::tj::file, &map);
        // The invoice is written further down, so the record on file does not have this date yet.
        // The entry must take it from the open record.
        EXPECT_EQ(fixget<u16>(Record(rcred(db, entry)), rec::tj::due), due);
        map.previous = rcredl(db, entry);
        rcwrt(db, invoice);
        krt_commit();
    }
    // Each round leaves the entry it read for the next one to replace. The last has no successor
    // and must be released here.
    krt_release(map.previous);
}

TEST_F(Journal, ALayawayCountsOnlyWhatWasPaid)
{
    // The sale carries f_void from the start and moves no balance, while the deposit of 3000
    // counts.
    const u16 main_flags = rec::tj::f_posted | rec::tj::f_void, deposit_flags = rec::tj::f_posted | rec::tj::f_second;
    const DMA invoice = post(customer, rec::tj::k_sales, {{10000, receivable}, {-10000, income}}, main_flags);
    const DMA deposit = post(customer, rec::tj::k_sales, {{3000, cash}, {-3000, layaway}}, deposit_flags);
    EXPECT_EQ(balance(cash), 3000);
    EXPECT_EQ(balance(layaway), -3000);
    EXPECT_EQ(balance(receivable), 0);
    trndel(db, rcredl(db, deposit));
    const Record entry(rcredl(db, invoice));
    // With the deposit gone, the sale itself is posted and counts in full: income goes to -10000
    // and layaway returns to 0.
    trnpost(db, entry);
    EXPECT_EQ(balance(layaway), 0);
    EXPECT_EQ(balance(income), -10000);
}

TEST_F(Journal, OneSidedEntriesGoToSuspense)
{
    const DMA entry = post(0, rec::tj::k_journal, {{500, cash}, {-200, 0}});
    // Suspense takes the -200 that has no account and the -300 missing to balance: 500 - 200 - 300
    // = 0. The missing part becomes a third line of the entry.
    EXPECT_EQ(balance(suspense), -500);
    EXPECT_EQ(fdlin(Record(rcred(db, entry)), rec::tj::amount), 3);
    EXPECT_EQ(all_accounts(), 0);
}

TEST_F(Journal, WhatADeletedAccountWasMeantToTakeGoesToSuspense)
{
    const DMA gone = account("6999", 0);
    // The entry below still names the deleted account. Its 500 must land in suspense, or the
    // remaining accounts would add up to -500.
    rcdel(db, rcredl(db, gone));
    post(0, rec::tj::k_disbursement, {{500, gone}, {-500, cash}});
    EXPECT_EQ(balance(suspense), 500);
    EXPECT_EQ(all_accounts(), 0);
}

TEST_F(Journal, FilingACustomerPutsNoOldBalanceBack)
{
    // This copy is read before the sale and written after it, as when a user has the customer open
    // while somebody else files. Its balance of 0 must not replace the 700.
    Record opened(rcredl(db, customer_record));
    post(customer, rec::tj::k_sales, {{700, receivable}, {-700, income}});
    fixput<i64>(opened, rec::ar::balance, 0);
    rcwrtd(db, opened.release());
    krt_commit();
    EXPECT_EQ(fixget<i64>(Record(rcred(db, customer_record)), rec::ar::balance), 700);
}

TEST_F(Journal, AFailedStepLeavesNoTrace)
{
    post(customer, rec::tj::k_sales, {{700, receivable}, {-700, income}});
    krt_rollback();
    EXPECT_EQ(balance(receivable), 0);
    EXPECT_EQ(mlfirst(db, rec::tj::file), 0u);
}

// A document must not go on without the entry that somebody else holds: its amounts would stay in the books.
TEST_F(Journal, AnEntryThatIsHeldStopsTheStep)
{
    std::strcpy(reinterpret_cast<char*>(gbl->G_userID), "ANN");
    const DMA entry = post(customer, rec::tj::k_sales, {{700, receivable}, {-700, income}});
    // Committed, so that the failed step below can lose its own work but not this entry.
    krt_commit();
    Desk other;
    // seated chooses the desk on whose behalf the next calls run. The other desk takes the entry
    // and holds it while this one tries to delete it.
    seated = other.pws;
    MMD* theirs = rcredl(db, entry);
    seated = nullptr;
    {
        // The 900 is posted before the held entry is met. When the step ends it must be gone as
        // well, which leaves the 700.
        Step filing;
        post(customer, rec::tj::k_sales, {{900, receivable}, {-900, income}});
        trndel(db, rcredl(db, entry));
        EXPECT_EQ(told, "User ANN has this record locked. Nothing was filed.");
    }
    EXPECT_EQ(balance(receivable), 700);
    // The hold belongs to the other desk, so it is released from that seat.
    seated = other.pws;
    krt_release(theirs);
    seated = nullptr;
    trndel(db, rcredl(db, 0));  // a document without an entry has nothing to take back
    EXPECT_EQ(balance(receivable), 700);
}

// Statements of past periods take the later entries out of today's balances.
TEST_F(Journal, APastDayReadsTheSameFromBothEnds)
{
    // post() takes no day, so the entry is filed, given its date and posted again. The second
    // posting must not count the amount twice.
    const auto on = [&](u16 day, i64 cents) {
        const DMA entry = post(customer, rec::tj::k_sales, {{cents, receivable}, {-cents, income}});
        const Record record(rcredl(db, entry));
        fixput<u16>(record, rec::tj::date, day);
        trnpost(db, record);
        return entry;
    };
    on(100, 500);
    const DMA gone = on(110, 40);
    on(120, 7);
    trnreverse(db, Record(rcredl(db, gone)));
    // The days lie before the first entry, on it, on the voided one, between two entries and on
    // the last, so that both ends of the comparison are tried.
    for (const u16 day : {99, 100, 110, 119, 120}) {
        i64 later = 0;
        for (DMA at = mlfirst(db, rec::tj::file); at; at = mlget(db, at)) {
            const Record entry(rcred(db, at));
            if (fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void || fixget<u16>(entry, rec::tj::date) <= day)
                continue;
            later += s8btd(fdget(entry, rec::tj::amount, 1));
        }
        EXPECT_EQ(krt_balance_on(db, receivable, day), balance(receivable) - later) << day;
    }
    EXPECT_EQ(krt_balance_on(db, receivable, 110), 500);
    // The same questions are asked again after the commit, because the answer must not depend on
    // whether the entries are still pending.
    krt_commit();
    EXPECT_EQ(krt_balance_on(db, receivable, 110), 500) << "filed";
    EXPECT_EQ(krt_balance_on(db, receivable, 99), 0) << "filed";
}
