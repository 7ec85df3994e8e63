// Finding the files that records name, and showing them with the desktop's programs.
#include "attachments.h"
#include "document.h"

namespace document
{

namespace
{

bool has_control_characters(const std::string& name)
{
    return std::any_of(name.begin(), name.end(), [](char c) { return uchar(c) < 32 || c == '"'; });
}

std::string plain(const uchar* text) { return reinterpret_cast<const char*>(text); }

bool is_pdf(const std::string& name) { return srhsn(name.c_str(), ".PDF"); }

// In the folder of its kind unless the name says where; else beside the company's data, as older names meant it.
std::string find_file(const std::string& typed, bool is_always_pdf)
{
    std::string name = typed;
    if (is_always_pdf ? !is_pdf(name) : name.find('.') == name.npos) name += ".PDF";
    const uchar *first = gbl->PDFFolder, *second = gbl->photo_folder;
    if (!is_pdf(name)) std::swap(first, second);
    const std::string folder = plain(first[0] ? first : second);
    const bool complete = name[0] == '\\' || name.find(':') != std::string::npos;
    if (!folder.empty() && !complete) name = folder + "\\" + name;
    if (_access(name.c_str(), 0) == 0) return name;
    name = plain(gbl->G_datadrive) + plain(gbl->G_kavpath) + typed;
    return _access(name.c_str(), 0) == 0 ? name : "";
}

}  // namespace

std::string pick_attachment(const char* extension)
{
    const uchar* const folder = gbl->PDFFolder[0] ? gbl->PDFFolder : gbl->photo_folder;
    uchar chosen[1024] = {};
    return plain(browse_filename(chosen, sizeof chosen - 1, folder, folder[0] ? 1 : 2, extension));
}

void show_attachment(const std::string& typed, bool is_always_pdf)
{
    const std::string file = typed.empty() || has_control_characters(typed) ? "" : find_file(typed, is_always_pdf);
    if (file.empty()) {
        message(MSGF_NOTE | MSGF_LOG, "PDF file not found");
        return;
    }
    const std::string reader = is_pdf(file) ? plain(gbl->acrobat) : "";  // without one, the desktop's own for its kind
    const std::string command = "\"" + (reader.empty() ? "/o" : reader) + "\" \"" + file + "\"";
    if (!CreateProcessA(reader.c_str(), command.c_str(), nullptr, nullptr, 0, 0, nullptr, nullptr, nullptr, nullptr))
        message(MSGF_NOTE | MSGF_LOG, "The PDF reader could not be started");
}

}  // namespace document
