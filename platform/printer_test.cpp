// Printed documents on their way to a queue or a file.
#include "printer.h"
#include "settings.h"
#include <atomic>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <set>
#include <sys/resource.h>
#include <thread>

namespace fs = std::filesystem;

namespace
{

class Printing : public testing::Test
{
protected:
    void SetUp() override
    {
        std::string made = (fs::temp_directory_path() / "kav-print-XXXXXX").string();
        ASSERT_TRUE(mkdtemp(made.data()));
        root = made;
        fs::create_directories(root / "c/pdf");
        std::ofstream(root / "kavren.ini")
            << "[drives]\nC=c\n[folders]\ntemp=t\ndocuments=c\n"
               "[printers]\nOffice = pdf, C:\\B\xC3\xBCro\\res\\pdf.ini\n[devices]\nLPT1 = queue:Till\n";
        fs::create_directories(root / "t");
        setenv("KAV_SETTINGS", (root / "kavren.ini").c_str(), 1);
        setenv("KAV_OUT", (root / "out").c_str(), 1);
        setenv("KAV_HEADLESS", "1", 1);
        pf::load_settings();
    }
    void TearDown() override
    {
        EXPECT_TRUE(fs::is_empty(root / "t")) << "nothing half printed stays behind";
        fs::remove_all(root);
    }
    std::string read(const char* name) const
    {
        std::string text;
        return pf::read_whole(root / name, text) ? text : "";
    }
    // What an outside program is told: a script in its place writes that down.
    template <class Work>
    std::string told(const std::string& program, const std::string& script, Work work) const
    {
        fs::create_directories(root / "bin");
        std::ofstream(root / "bin" / program) << "#!/bin/sh\n(" << script << ") > \"$KAV_OUT/told\"\n";
        fs::permissions(root / "bin" / program, fs::perms::owner_all);
        const std::string path = std::getenv("PATH");
        setenv("PATH", ((root / "bin").string() + ":" + path).c_str(), 1);
        unsetenv("KAV_HEADLESS");
        EXPECT_EQ(work(), 0u);
        setenv("PATH", path.c_str(), 1);
        setenv("KAV_HEADLESS", "1", 1);
        return read("out/told");
    }
    fs::path root;
};

void print_pages(HDC dc, int pages)
{
    for (int i = 0; i < pages; ++i) {
        EXPECT_GT(StartPage(dc), 0);
        EXPECT_TRUE(TextOutA(dc, 100, 100, "Invoice 1001", 12));
        EXPECT_GT(EndPage(dc), 0);
    }
}

}  // namespace

TEST_F(Printing, ADocumentBecomesOneFile)
{
    const HDC dc = CreateDCA("WINSPOOL", "TEST", nullptr, nullptr);
    ASSERT_TRUE(dc);
    EXPECT_EQ(GetDeviceCaps(dc, LOGPIXELSX), 600);
    EXPECT_EQ(GetDeviceCaps(dc, PHYSICALWIDTH), 5100);
    DEVMODEA turned = pf::usual_settings();
    turned.dmOrientation = DMORIENT_LANDSCAPE;
    EXPECT_TRUE(ResetDCA(dc, &turned));
    EXPECT_EQ(GetDeviceCaps(dc, PHYSICALWIDTH), 6600);

    EXPECT_EQ(StartPage(dc), -1) << "no document is open";
    const DOCINFOA info{"Invoice"};
    EXPECT_GT(StartDocA(dc, &info), 0);
    print_pages(dc, 2);
    EXPECT_GT(EndDoc(dc), 0);
    const std::string pages = read("out/print/001.pdf");
    EXPECT_TRUE(pages.starts_with("%PDF"));
    const std::string count = "pdfinfo " + (root / "out/print/001.pdf").string() + " | grep -q '^Pages: *2$'";
    EXPECT_EQ(system(count.c_str()), 0);

    EXPECT_GT(StartDocA(dc, &info), 0);
    print_pages(dc, 1);
    EXPECT_GT(AbortDoc(dc), 0);
    EXPECT_FALSE(fs::exists(root / "out/print/002.pdf"));
    EXPECT_EQ(EndDoc(dc), -1);

    signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{0, before.rlim_max};
    EXPECT_GT(StartDocA(dc, &info), 0);
    setrlimit(RLIMIT_FSIZE, &full);
    print_pages(dc, 1);
    const i32 ended = EndDoc(dc);
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(ended, -1) << "an empty sheet is no invoice";
    EXPECT_FALSE(fs::exists(root / "out/print/002.pdf"));
    DeleteDC(dc);
    EXPECT_FALSE(CreateDCA("WINSPOOL", "nowhere", nullptr, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_NO_PRINTER);
}

TEST_F(Printing, ThePdfPrinterObeysItsIni)
{
    const char* ini = "C:\\B\x81ro\\res\\pdf.ini";
    for (const auto& [key, value] : {std::pair{"Output File", "C:\\pdf\\order 7.pdf"},
                                     {"Email", "1"},
                                     {"Email Recipient Address", "a@b.example"},
                                     {"Email BCC", "e@f.example,g@h.example"},
                                     {"Email From Address", "c@d.example"},
                                     {"Email Subject", "Order \x81"},
                                     {"Autolaunch", "1"}})
        EXPECT_TRUE(WritePrivateProfileStringA("Parameters", key, value, ini));
    const HDC dc = CreateDCA("WINSPOOL", "OFFICE", nullptr, nullptr);
    const DOCINFOA info{"Order"};
    EXPECT_GT(StartDocA(dc, &info), 0);
    EXPECT_TRUE(WritePrivateProfileStringA("Parameters", "Output File", "C:\\pdf\\next report.pdf", ini));
    print_pages(dc, 1);
    EXPECT_GT(EndDoc(dc), 0);
    DeleteDC(dc);
    EXPECT_TRUE(read("c/pdf/order 7.pdf").starts_with("%PDF"));
    char answer[10];
    GetPrivateProfileStringA("Parameters", "SMTP Return Code", "none", answer, sizeof answer, ini);
    EXPECT_STREQ(answer, "0");
    const std::string mail = read("out/mail/001.eml");
    EXPECT_NE(mail.find("To: <a@b.example>"), mail.npos);
    EXPECT_NE(mail.find("Subject: =?UTF-8?B?T3JkZXIgw7w=?="), mail.npos);
    EXPECT_NE(mail.find("filename=\"order7.pdf\""), mail.npos);
    EXPECT_NE(read("out/exec.log").find("order 7.pdf"), std::string::npos);

    EXPECT_EQ(told("curl", "grep rcpt \"$2\"",
                   [&] { return pf::send_by_mail(ini, (root / "c/pdf/order 7.pdf").string(), "order 7.pdf"); }),
              "mail-rcpt = \"a@b.example\"\nmail-rcpt = \"e@f.example\"\nmail-rcpt = \"g@h.example\"\n");
}

TEST_F(Printing, StationsThatShareAFolderKeepTheirFilesApart)
{
    // Whoever is killed meanwhile leaves no empty document: each is there when it is whole.
    std::atomic<bool> has_ended = false;
    std::thread reader([&] {
        while (!has_ended)
            for (int n = 1; n <= 16; ++n) {
                std::error_code none;
                const fs::path made = root / ("c/Order" + (n > 1 ? " (" + std::to_string(n) + ")" : "") + ".pdf");
                EXPECT_TRUE(!fs::exists(made, none) || fs::file_size(made, none)) << made;
            }
    });
    std::vector<std::thread> stations;
    for (int n = 0; n < 16; ++n)
        stations.emplace_back([&, n] {
            const std::string page = (root / std::to_string(n)).string();
            std::ofstream(page) << n;
            EXPECT_EQ(pf::print_to_pdf({pf::Destination::pdf, "", "C:\\none.ini"}, page, "Order"), 0u);
        });
    for (std::thread& station : stations) station.join();
    has_ended = true;
    reader.join();
    std::set<std::string> all;
    for (int n = 1; n <= 16; ++n)
        all.insert(read(("c/Order" + (n > 1 ? " (" + std::to_string(n) + ")" : "") + ".pdf").c_str()));
    EXPECT_EQ(all.size(), 16u);
}

TEST_F(Printing, AQueueHearsOfItsUsualPaper)
{
    fs::create_directories(root / "out");
    DEVMODEA settings = pf::usual_settings();
    const pf::Destination queue{pf::Destination::queue, "Office", "office"};
    for (const auto& [paper, media] : {std::pair{1, "media=custom_page_215.9x279.4mm"}, {9, "210.0x296.9mm"}}) {
        settings.dmPaperSize = paper;
        pf::fit_settings(queue, settings);
        const auto print = [&] { return pf::deliver(queue, "page.pdf", "Order", settings); };
        EXPECT_NE(told("lp", "echo \"$*\"", print).find(media), std::string::npos) << read("out/told");
    }
}

TEST_F(Printing, APrinterThatWakesUpHasNoMoreBinsThanItSaid)
{
    fs::create_directories(root / "out");
    const pf::Destination queue{pf::Destination::queue, "Hall", "hall"};
    const char* const script =
        "[ -e \"$KAV_OUT/awake\" ] && echo 'InputSlot/Tray: *Auto Tray1 Tray2'; touch \"$KAV_OUT/awake\"); (true";
    told("lpoptions", script, [&] {
        EXPECT_EQ(pf::bins_of(queue).size(), 1u);
        EXPECT_EQ(pf::bins_of(queue).size(), 1u) << "there is room for one";
        return 0u;
    });
}

TEST_F(Printing, BytesForTheDeviceGoUnchanged)
{
    HANDLE printer = 0;
    ASSERT_TRUE(OpenPrinterA("test", &printer, nullptr));
    u32 put = 0;
    EXPECT_FALSE(WritePrinter(printer, "x", 1, &put));
    for (const std::string_view bytes : {std::string_view(), std::string_view("\x1Bp\0\x19\xFA", 5)}) {
        EXPECT_TRUE(StartDocPrinterA(printer, 1, nullptr));
        EXPECT_TRUE(WritePrinter(printer, bytes.data(), u32(bytes.size()), &put));
        EXPECT_TRUE(EndDocPrinter(printer));
    }
    EXPECT_EQ(put, 5u);
    EXPECT_EQ(read("out/print/001.raw"), std::string("\x1Bp\0\x19\xFA", 5)) << "an empty document is dropped";
    EXPECT_TRUE(ClosePrinter(printer));

    const HANDLE port = CreateFileA("LPT1", FILE_WRITE, 0, nullptr, FILE_MUST_EXIST, 0, 0);
    EXPECT_TRUE(WriteFile(port, "cut", 3, &put, nullptr));
    EXPECT_TRUE(CloseHandle(port));
    EXPECT_EQ(read("out/print/002.raw"), "cut");
}

TEST_F(Printing, FilesLeaveUnderTheirNameAlone)
{
    std::ofstream(root / "c/order.kav") << "order";
    const HINTERNET session = InternetOpenA("x", 1, nullptr, nullptr, 0);
    const HINTERNET partner = InternetConnectA(session, "ftp.example", 21, "me", "secret", 1, 0, 0);
    EXPECT_TRUE(FtpPutFileA(partner, "C:\\order.kav", "updates\\..\\A 7.KAV", 2, 0));
    EXPECT_EQ(read("out/ftp/ftp.example/updates/A 7.KAV"), "order");
    EXPECT_FALSE(FtpPutFileA(partner, "C:\\missing.kav", "x", 2, 0));
    EXPECT_FALSE(FtpPutFileA(InternetConnectA(session, "", 21, "", "", 1, 0, 0), "C:\\order.kav", "x", 2, 0));
    EXPECT_TRUE(InternetCloseHandle(partner));
    EXPECT_TRUE(InternetCloseHandle(session));
}
