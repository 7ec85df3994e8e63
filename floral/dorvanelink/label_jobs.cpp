// Labels and papers that a partner asks for, and definitions of labels.
#include "entries.h"
#include "partners.h"
#include "post.h"
#include "printing.h"
#include "readers.h"
#include "rec/labels.h"
#include "rec/name.h"
#include "rec/one.h"
#include "walk.h"

namespace partners
{

using namespace rec;

namespace
{

// Prompts of the label form in the order of a definition's text, and where each is kept.
struct Defined {
    u16 prompt;
    int field;
    // The value may hold several lines, divided by a mark; import_label takes empty ones off its
    // end.
    bool has_lines;
};
// The place in this table is the line in an imported file: its third line goes to field 3, its
// last possible one to field 30. The order is thus part of the file's format, and a new entry in
// the middle would shift what follows in existing files.
constexpr Defined definition[] = {{42, labels::name, false},
                                  {70, 2, false},
                                  {73, 3, false},
                                  {74, 4, false},
                                  {75, 5, false},
                                  {78, 6, false},
                                  {79, 7, false},
                                  {76, 8, false},
                                  {77, 9, false},
                                  {80, 10, false},
                                  {81, 11, false},
                                  {91, 12, false},
                                  {93, 13, true},
                                  {94, 14, true},
                                  {95, 15, true},
                                  {96, 16, true},
                                  {102, 17, true},
                                  {103, 18, true},
                                  {104, 19, true},
                                  {105, 20, true},
                                  {106, 21, true},
                                  {92, 22, true},
                                  {107, 23, true},
                                  {86, 24, true},
                                  {87, 25, true},
                                  {84, 27, false},
                                  {82, 28, false},
                                  {83, 29, false},
                                  {85, 30, false}};

// make_label_printjob writes these prompts and read_label_job reads them at the other end, so both
// sides need the same numbers.
constexpr u16 job_values[] = {42, 43, 44, 45, 46, 47, 48, 60, 61, 62, 63, 64, 65, 66, 69, 67, 68, 70};
constexpr u16 job_lists[] = {86, 87};
constexpr u16 most_list_lines = 20;

std::string trimmed_line(std::string_view line)
{
    // Signs below 32 are dropped, among them the carriage return of files with Windows line ends.
    // The 1,024 signs are counted before the spaces at both ends are cut.
    std::string text;
    for (const char c : line.substr(0, 1024))
        if (uchar(c) >= 32 && uchar(c) != 255) text += c;
    const size_t first = text.find_first_not_of(' ');
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

std::vector<std::string> lines_of(std::string_view text)
{
    std::vector<std::string> lines;
    // No more lines are read than the table has entries, so import_label can use a line's number
    // as an index without a test.
    while (!text.empty() && lines.size() < std::size(definition)) {
        const size_t end = std::min(text.find('\n'), text.size());
        lines.push_back(trimmed_line(text.substr(0, end)));
        // The last line may have no line end; the limit keeps the step within the text. Of "A\nB"
        // two signs are taken first, then the one that is left.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

std::string fixed_text(std::string_view bytes, size_t at)
{
    std::string text(bytes.substr(at, 20));
    // The text ends at its first zero byte and has at most 19 signs, even if all 20 are filled.
    // The start must not lie beyond the end of the bytes, or substr throws.
    text.resize(std::min<size_t>(strnlen(text.data(), text.size()), 19));
    return text;
}

}  // namespace

// A definition of a name that is known takes its place. A shorter file empties what it doesn't tell.
bool import_label(u16 dbcur, std::string_view text)
{
    const std::vector<std::string> lines = lines_of(text);
    // A file without a name on its first line has nothing to store. That counts as dealt with,
    // while false means that the record couldn't be had or written.
    if (lines.empty() || lines[0].empty()) return true;
    Record all(rconel(dbcur, one::labels));
    if (!all) return false;
    u16 line = fdfnd(all, labels::name, lines[0].c_str());
    // An unknown name gets the line after the last one.
    if (!line) line = u16(fdlin(all, labels::name) + 1);
    for (int field = labels::name; field <= labels::last_value; ++field) fdputf(all, field, line, "");
    for (size_t n = 0; n < lines.size(); ++n) {
        std::string value = lines[n];
        while (definition[n].has_lines && value.ends_with(by_mark)) value.pop_back();
        // The first entry writes the name back, which the loop above has emptied with the other
        // fields.
        fdputf(all, definition[n].field, line, value.c_str());
    }
    return rcwrtd(dbcur, all.release()) && krt_commit();
}

// Only what differs from the form's own values is given: its defaults stay.
Reading read_label_job(u16 dbcur, const Arrived& message)
{
    std::vector<FormValue> values;
    for (const u16 prompt : job_values) values.push_back({prompt, 1, message.text(prompt)});
    // No more than 20 lines of each list are taken, however many the message brings.
    for (const u16 list : job_lists)
        for (u16 line = 1; line <= std::min(fdlin(message.fields, list), most_list_lines); ++line)
            values.push_back({list, line, message.text(list, line)});
    std::erase_if(values, [](const FormValue& value) { return value.text.empty(); });
    // If the form isn't printed the message isn't marked as done, and the caller learns of it by
    // the result.
    if (!print_form_with("iat202", values, "")) return Reading::not_printed;
    keep_as(dbcur, message, message::s_done, broker(dbcur), message.text(42).c_str());
    return Reading::done;
}

// Purchase orders are all that anybody prints for others: a name from outside runs nothing else.
bool start_fax_job(u16 dbcur, std::string_view bytes)
{
    // Both texts are cut out before the size is tested, so the start of the second is held within
    // the bytes: a message of 5 bytes gives an empty number and is then refused.
    const std::string form = fixed_text(bytes, 0), number = fixed_text(bytes, std::min<size_t>(20, bytes.size()));
    if (bytes.size() < fax_job_size || cmpbn(form.c_str(), "IAT173")) return false;
    PWS* const pws = krt_pws();
    cpn(fixed_text(bytes, 40).c_str(), pws->fax_phone, sizeof pws->fax_phone - 1);
    // The form takes its phone and its document from this shared state, so both must be set before
    // print_form.
    document::set_hot_print(pws, number.c_str(), document::HOT_DOCUMENT, gbl->pofile[dbcur]);
    return print_form("iat173");
}

// The values of the label screen go to one of the first four nurseries, which prints them.
void make_label_printjob()
{
    const u16 dbcur = get_thread_dbcur();
    std::string question = "Select nursery to receive label print job.\xFE", allowed;
    for (char n = '1'; n <= '4'; ++n) {
        const Record nursery(rcred(dbcur, name_with_id(dbcur, (std::string("0") + n).c_str())));
        // A number without a nursery is left out of the question and of the allowed answers alike,
        // so it can't be chosen.
        if (!nursery) continue;
        question += std::string("  {") + n + "} - " + document::text_in(nursery, name::full_name) + "\xFE";
        allowed += n;
    }
    uchar answer[2] = {};
    query(0x80000, (question + "\xFE Choose one **").c_str(), 0, 0, answer, 1, allowed.c_str());
    if (!*answer || allowed.find(char(*answer)) == allowed.npos) return;
    const Record fields(rctmp());
    for (const u16 prompt : job_values) fdputf(fields, prompt, 1, document::text_of(prompt));
    for (const u16 list : job_lists) fdput(fields, list, 0, fdget(nullptr, list, 0));
    const DMA nursery = name_with_id(dbcur, (std::string("0") + char(*answer)).c_str());
    const std::string name = "updates/L" + file_safe(own_code(dbcur)) + new_id().substr(0, 8) + ".KAV";
    // Sending starts only if the message was posted.
    if (post(dbcur,
             {message::k_labels, nursery, name, document::text_in(nullptr, 42), written(message::k_labels, fields)}))
        send_now(dbcur, nursery);
}

}  // namespace partners
