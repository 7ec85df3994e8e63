// Files of partners: orders of shops, and what the warehouse has taken in and sent out. Some come twice.
#include <filesystem>
#include <fstream>
#include "seed_day.h"

namespace fs = std::filesystem;

// The process number in the name keeps runs at the same time apart, and the differing endings keep
// files of one run apart. The stream is a temporary, so it is closed at the end of its statement
// and the text is complete before the path is handed out.
static fs::path file_with(const char* name, const std::string& text)
{
    const fs::path file = fs::temp_directory_path() / (std::to_string(getpid()) + name);
    std::ofstream(file) << text;
    return file;
}

static Clerk& desk(SeedDay& day)
{
    Clerk& at = day.clerk("partnerfeed", "EDI");
    at.press("clear");
    return at;
}

static void put(Clerk& at, const char* label, const std::string& text)
{
    fdputf(nullptr, at.prompt(label), 1, text.c_str());
}

static std::string orders(SeedDay& day)
{
    static const std::vector<std::string> parts = {"ALF100", "ALF200", "CORN7", "PALLET", "NOBODYS"};
    std::string text = "GS*PO*" + std::string(day.chance(90) ? "ACMERTL" : "WHO") + "*US*1*1*1*X*1\n;TP=KJU\n";
    for (u32 n = 1 + day.any(3); n; --n) {
        // Order numbers come from a range of forty, so the same one soon comes again, even within
        // one file.
        text += "ST*850*1\nBEG*00*NE*PO" + std::to_string(day.any(40)) + "**261201\nN1*ST*X*92*0012\n";
        for (u32 line = 1 + day.any(4); line; --line)
            text += "PO1*1*" + std::to_string(1 + day.any(50)) + "*" + (day.chance(50) ? "CA" : "EA") +
                    "*25.00**CB*X*IN*" + day.one_of(parts) + "\nPO4*" + std::to_string(1 + day.any(3)) + "\n";
        // One order in twenty lacks its closing segment.
        if (day.chance(95)) text += "SE*1*1\n";
    }
    Clerk& at = desk(day);
    const fs::path file = file_with(".x12", text);
    put(at, "EF", "Z:" + file.string());
    at.press("EDIselect");
    // Set before filing, where the questions come. Those that contain either phrase get a no,
    // others a yes.
    answers.says_yes = [] {
        return answers.told.rfind("Print EDI") == std::string::npos &&
               answers.told.rfind("been used") == std::string::npos;
    };
    at.press("file");
    fs::remove(file);
    return "takes a partner's orders";
}

static std::string warehouse(SeedDay& day)
{
    static const std::vector<std::string> varieties = {"ALF100", "ALF200", "SAF1", "NEW1", "NEW2"},
                                          lots = {"A1", "B1", "A2", "W1", "W2", "W3"};
    const bool receives = day.chance(50);
    std::string text = "HEAD\n";
    for (u32 n = 1 + day.any(4); n; --n) {
        // Drawn apart from each other, so a lot may be named under a variety that doesn't have it.
        const std::string &variety = day.one_of(varieties), &lot = day.one_of(lots);
        const std::string quantity = std::to_string(1 + day.any(30));
        // Fields are parted by tabs and found by position. A receipt has the variety in the fifth,
        // the lot in the seventh and the quantity in the thirteenth; a shipment has them in the
        // second, fifth and fourth. A tab too few would shift what follows.
        text += receives ? "A\t\t\t\t" + variety + "\tNew\t" + lot + "\t\t\t\t\t\t" + quantity + "\t1\t\n"
                         : "S\t" + variety + "\tx\t" + quantity + "\t" + lot + "\t\n";
    }
    Clerk& at = desk(day);
    const fs::path file = file_with("w.txt", text), answer = file_with("a.txt", "");
    put(at, receives ? "RF" : "SF", "Z:" + file.string());
    put(at, "XF", "Z:" + answer.string());
    put(at, receives ? "BR" : "BS", "dot");
    // Pressed twice, the same file is handed in again, so the files may be removed only after the
    // loop.
    for (u32 times = day.chance(20) ? 2 : 1; times; --times) at.press("PLWship");
    fs::remove(file);
    fs::remove(answer);
    return receives ? "takes in what the warehouse has" : "tells what the warehouse has shipped";
}

static const SeedMove ordering("partners, orders", orders);
static const SeedMove storing("partners, warehouse", warehouse);
