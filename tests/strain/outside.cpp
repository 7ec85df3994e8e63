// Samples of everything that is read from outside, changed at random and fed to its reader.
#include "outside.h"
#include <chrono>
#include <filesystem>
#include <fstream>
#include <random>
#include "keyentry.h"
#include "program.h"
#include "rec/name.h"
#include "screen.h"

namespace fs = std::filesystem;

namespace
{

using Bytes = std::vector<uchar>;

// A block of exactly that size, so that one byte too many is noticed.
struct Exact {
    // The bytes are copied to a heap block without spare room, whereas a vector may hold more
    // capacity than its size and hide an overrun.
    explicit Exact(const Bytes& from) : bytes(new uchar[from.size()])
    {
        std::copy(from.begin(), from.end(), bytes.get());
    }
    std::unique_ptr<uchar[]> bytes;
};

// Members are initialised in the order they are declared, and the selection needs both handles, so
// before has to stay last.
struct Canvas {
    HDC dc = CreateCompatibleDC(0);
    // The bitmap is made to match the screen, since one made to match a fresh memory DC would be
    // monochrome.
    HBITMAP bitmap = CreateCompatibleBitmap(krt_pws()->screenDC, 64, 64);
    HANDLE before = SelectObject(dc, bitmap);
    ~Canvas()
    {
        // GDI does not delete a bitmap that is still selected into a DC, so the former one goes
        // back in first.
        SelectObject(dc, before);
        DeleteObject(bitmap);
        DeleteDC(dc);
    }
};

void read_picture(const Bytes& input)
{
    const Exact file(input);
    const u32 image = image_load(file.bytes.get(), input.size());
    if (!image) return;
    const Canvas canvas;
    image_draw(image, canvas.dc, 3, 3, 40, 40);
    image_free(image);
}

void read_drawing(const Bytes& input)
{
    const Exact file(input);
    const HENHMETAFILE drawing = SetEnhMetaFileBits(u32(input.size()), file.bytes.get());
    if (!drawing) return;
    const Canvas canvas;
    pf_metafile_draw(drawing, canvas.dc, 0, 0, 60, 40);
    DeleteEnhMetaFile(drawing);
}

void read_record(const Bytes& input)
{
    MMD* const record = getmod(u32(input.size()));
    if (!record) return;
    std::copy(input.begin(), input.end(), record->MMD_buf);
    for (const i32 field : {-8, -2, 1, 2, 3, 900})
        for (const u16 line : {0, 1, 2, 7}) lenstr(fdget(record, field, field < 0 ? u16(2) : line));
    for (const u16 relation : {1, 2, 900}) rlget(record, relation, 2), rllin(record, relation);
    // Writing comes after reading, so that the reads meet the input as it was given and the copy
    // below is taken from a record that has been written to.
    fdput(record, 2, 3, "changed");
    rlput(record, 1, 2, 4096);
    MMD* const copy = rctmp();
    rccpy(record, copy);
    fremod(copy);
    fremod(record);
}

void read_markup(const Bytes& input)
{
    Bytes text(input);
    // The input may hold no zero at all. The one added here is the last byte of the exact block,
    // so reading past it leaves the block.
    text.push_back(0);
    const Exact exact(text);
    measure_text(1, exact.bytes.get(), "ARIAL", 0, 16, 0);
    print_text(exact.bytes.get(), 5, 5);
}

void read_settings(const Bytes& input)
{
    const char* const name = "C:\\outside.ini";
    std::ofstream(std::string(std::getenv("KAV_OUT")) + "/outside.ini", std::ios::binary)
        .write(reinterpret_cast<const char*>(input.data()), std::streamsize(input.size()));
    char value[40];
    GetPrivateProfileStringA("fonts", "ARIAL", "none", value, sizeof value, name);
    WritePrivateProfileStringA("fonts", "ARIAL", "other", name);
    // The second read goes through the file as the write has left it, with the damaged
    // surroundings still in play.
    GetPrivateProfileStringA("fonts", "ARIAL", "none", value, sizeof value, name);
}

void read_program(const Bytes& input)
{
    std::vector<program::Fault> faults;
    program::compile(krt_pws()->G_dbapl, {reinterpret_cast<const char*>(input.data()), input.size()}, faults);
}

// What is queued for a screen to type.
void read_macro(const Bytes& input)
{
    PWS* const pws = krt_pws();
    Bytes text(input);
    text.push_back(0);
    const Exact queued(text);
    // The program's own buffer and mode are set aside and put back at the end, because the queued
    // block is freed when this function returns.
    uchar* const before = std::exchange(pws->G_auto_buf, queued.bytes.get());
    const uchar mode = pws->G_auto_mode.exchange(4);
    constexpr u16 keys[] = {KEY_ENTER, KEY_F6, KEY_TO_PROMPT + 12, KEY_TO_LINE + 2};
    for (const u16 key : keys) remove_auto_spec_key(pws, key, 3);
    pws->G_auto_mode = mode;
    pws->G_auto_buf = before;
}

const char* const other_company = "C:\\other.apl";

// Gives the path of the same file that other_company names within the program: ".apl" becomes
// other.apl in the folder of KAV_OUT.
fs::path other_file(const char* end) { return fs::path(std::getenv("KAV_OUT")) / ("other" + std::string(end)); }

// A log left by the previous input could otherwise be applied to the next database of the same
// name. Files that don't exist are passed over.
void forget_other_company()
{
    for (const char* end : {".apl", ".apl-wal", ".apl-shm", ".locks"}) fs::remove(other_file(end));
}

// Customers are taken over from companies that others send.
void read_company(const Bytes& input)
{
    forget_other_company();
    std::ofstream(other_file(".apl"), std::ios::binary)
        .write(reinterpret_cast<const char*>(input.data()), std::streamsize(input.size()));
    u16 number = 0;
    if (!dbopn(other_company, &number)) return;
    const GBL* const gbl = KRT_get_global();
    uchar key[64] = {};
    // A damaged index may lead in circles, so the walk ends after 20 steps at the latest.
    for (u32 n = 0; n < 20; ++n) {
        const DMA address = ixstep(number, gbl->nameix1[number], key, 1);
        if (!address) break;
        const Record name(rcredf(number, address, gbl->namefile[number]));
        if (name) lenstr(fdget(name, rec::name::full_name, 1));
    }
    krt_rollback();
    dbcls(&number);
}

// Builds a valid database with three names and returns its file as bytes. The file is read only
// after commit and close. If it can't be opened, the result is empty.
Bytes small_company()
{
    forget_other_company();
    u16 number = 0;
    if (krt_create_database(other_company, "STANDARD") && dbopn(other_company, &number)) {
        for (const char* id : {"SMITH", "JONES", "MILLER"}) {
            MMD* const name = rcalc(number, rec::name::file);
            fdput(name, rec::name::id, 1, id);
            fdput(name, rec::name::full_name, 1, id);
            rcwrtd(number, name);
        }
        krt_commit();
        dbcls(&number);
    }
    std::ifstream file(other_file(".apl"), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

// One row for each reader. The name also selects the samples in samples_of and names the file kept
// after a fault, so it must be unique and fit for a file name.
const struct {
    const char* samples;  // folder of the corpus
    void (*read)(const Bytes&);
} readers[] = {{"pictures", read_picture}, {"drawings", read_drawing},  {"records", read_record},
               {"markup", read_markup},    {"settings", read_settings}, {"programs", read_program},
               {"macros", read_macro},     {"companies", read_company}};

// Records and companies are built by the program itself, the rest come from the corpus folder. At
// least one sample must result, because changed() takes a remainder by their number.
std::vector<Bytes> samples_of(const char* name)
{
    std::vector<Bytes> samples;
    if (name == std::string_view("records")) {
        MMD* const record = rctmp();
        for (u16 line = 1; line < 5; ++line) fdput(record, 2, line, "some text"), rlput(record, 1, line, 8192);
        fdput(record, 1, 1, "ID");
        fixput<u64>(record, -8, 77);
        samples.emplace_back(record->MMD_buf, record->MMD_buf + record->MMD_RCD->RCD_siz);
        fremod(record);
        return samples;
    }
    if (name == std::string_view("companies")) return {small_company()};
    std::vector<fs::path> files;
    for (const auto& file : fs::directory_iterator(fs::path(std::getenv("KAV_SOURCE")) / "tests/strain/corpus" / name))
        files.push_back(file.path());
    std::sort(files.begin(), files.end());  // the same changes in every run
    for (const fs::path& path : files) {
        std::ifstream file(path, std::ios::binary);
        samples.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    return samples;
}

// Makes one to six changes to a copy of a random sample. All choices come from the given
// generator, so equal samples and an equal seed give the same series of inputs.
Bytes changed(const std::vector<Bytes>& samples, std::mt19937& random)
{
    Bytes input = samples[random() % samples.size()];
    const Bytes& other = samples[random() % samples.size()];
    // Values at the edges of signed and unsigned 8, 16 and 32 bit numbers, where lengths and
    // counts tend to overflow.
    constexpr u32 telling[] = {0, 1, 0x7F, 0xFF, 0x7FFF, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
    for (u32 changes = 1 + random() % 6; changes && !input.empty(); --changes) {
        // The position is always inside the input, so rest is at least 1. With 10 bytes and
        // position 7, rest is 3.
        const size_t at = random() % input.size(), rest = input.size() - at;
        switch (random() % 6) {
            case 0:
                input[at] = uchar(random());
                break;
            case 1:
                input[at] ^= uchar(1 << random() % 8);
                break;
            case 2:
                // Near the end only the bytes that still fit are written: with rest 3, the first
                // three of the four.
                std::memcpy(&input[at], &telling[random() % std::size(telling)], std::min<size_t>(rest, 4));
                break;
            case 3:
                // The length removed is below rest, so at least one byte stays: with rest 3, none
                // to two bytes go.
                input.erase(input.begin() + i64(at), input.begin() + i64(at + random() % rest));
                break;
            case 4:
                // Repeating a part can nearly double the input, so long ones are left as they are.
                if (input.size() < 20000) {
                    // The part is copied first, since a vector must not be given a range of itself
                    // to insert.
                    const Bytes part(input.begin() + i64(at), input.begin() + i64(at + random() % rest));
                    input.insert(input.begin() + i64(at), part.begin(), part.end());
                }
                break;
            default:
                if (!other.empty())
                    input.insert(input.begin() + i64(at), other.begin(), other.begin() + i64(random() % other.size()));
        }
    }
    return input;
}

}  // namespace

// Feeds each reader for about two seconds, or until its first fault, and returns how many readers
// faulted.
int feed_outside_input()
{
    int faults = 0;
    for (const auto& reader : readers) {
        const std::vector<Bytes> samples = samples_of(reader.samples);
        // Each reader starts from the same seed, so its inputs don't depend on how far the readers
        // before it got.
        std::mt19937 random(1);
        // Holds the input outside the guarded call, so that it is still there to be saved after a
        // fault.
        struct Feeding {
            void (*read)(const Bytes&);
            Bytes input;
        } feeding{reader.read, {}};
        u32 count = 0;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
        for (; std::chrono::steady_clock::now() < end; ++count) {
            feeding.input = changed(samples, random);
            const u32 code = pf_guard(
                [](void* given) {
                    const auto& feeding = *static_cast<Feeding*>(given);
                    feeding.read(feeding.input);
                },
                &feeding, [](u32, void*) -> i32 { return 1; });
            if (!code) continue;
            const std::string kept = std::string(reader.samples) + ".fault";
            std::ofstream(fs::temp_directory_path() / kept, std::ios::binary)
                .write(reinterpret_cast<const char*>(feeding.input.data()), std::streamsize(feeding.input.size()));
            std::printf("%s: fault %X at input %u, kept as %s\n", reader.samples, code, count, kept.c_str());
            ++faults;
            // Leaving here skips the increment, so the count below is of inputs that passed: a
            // fault at input 0 reports 0 inputs.
            break;
        }
        std::printf("%s: %u inputs\n", reader.samples, count);
        // Flushed after each reader, so that these lines are not lost if a later one ends the
        // process.
        std::fflush(stdout);
    }
    return faults;
}
