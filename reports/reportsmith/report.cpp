// From the definition of a report to its file.
#include "generator.h"
#include "program.h"

namespace
{

// A prompt that is missing here gets no place in its message. The subtotal names start in small
// letters because "Subtotal 1, " goes before them.
constexpr std::pair<u16, const char*> places[] = {
    {rgp_header_data, "Heading"},
    {rgp_body_data, "Column"},
    {rgp_index_segments, "Sort value"},
    {rgp_filter_data, "Filter"},
    {rgp_filter_target, "Filter"},
    {rgp_start_index_data, "Start of the range"},
    {rgp_end_index_data, "End of the range"},
    {rgp_launch_default, "Question"},
    {rgp_sub_break_data, "condition"},
    {rgp_sub_target_data, "condition"},
    {rgp_sub_data_item, "item"},
    {rgp_freeform_code, "Own code"},
    {rgp_body_mask, "Column"},
    {rgp_sub_mask, "item"},
};

}  // namespace

std::string complaint_text(const Complaint& complaint)
{
    for (const auto& [prompt, name] : places)
        if (prompt == complaint.prompt && complaint.line)
            return (complaint.subtotal ? "Subtotal " + std::to_string(complaint.subtotal) + ", " : "") + name + " " +
                   std::to_string(complaint.line) + ": " + complaint.text;
    return complaint.text;
}

Written written_report(u16 database, Definition& report)
{
    Written made;
    const auto names = dictionary_of(database);
    Resolver resolver(*names, report);
    resolver.choose_select_file();
    // The select file is chosen beforehand because orders_by_day needs it. Resolving also fills
    // the translations in the report, which the generator is then given.
    if (!resolver.resolve_all(orders_by_day(database, report, resolver.select_file()))) {
        made.complaints = resolver.complaints;
        return made;
    }
    Generator generator(database, report, resolver.select_file());
    // The constructor may complain already, and then no program is made. program() can add
    // complaints of its own, so they are copied only after it.
    const std::string program = generator.complaints.empty() ? generator.program() : "";
    made.complaints = generator.complaints;
    made.advice = generator.advice;
    if (!made.complaints.empty()) return made;
    // The old listing goes before the definition is written, so that made.text holds just the new
    // program.
    report.clear(rgp_code_listing);
    made.text = written_definition(report) + program;
    std::vector<program::Fault> faults;
    const auto compiled = program::compile(database, made.text, faults);
    for (const program::Fault& fault : faults)
        made.complaints.push_back({0, fault.line, "\"" + fault.text + "\": " + fault.reason});
    if (compiled) made.right = right_for(*compiled, resolver.select_file());
    const std::string refused = compiled ? refused_to_writer(*compiled) : "";
    if (!refused.empty()) made.complaints.push_back({rgp_freeform_code, 0, refused});
    // Relies on "\r\n" after every line, the last one too; end + 2 steps over both characters. The
    // listing is filled even if the compiler found faults, so that their lines can be looked up.
    for (size_t from = 0, line = 0; from < program.size();) {
        const size_t end = program.find("\r\n", from);
        report.put(rgp_code_listing, ++line, program.substr(from, end - from));
        from = end + 2;
    }
    return made;
}
