// The user's own mail program, with the letter ready to be looked through and sent.
#include "codepage.h"
#include "handles.h"
#include "path.h"
#include "process.h"
#include <unistd.h>

namespace pf
{
namespace
{

std::string utf8_of(TEXT text) { return text ? to_utf8(static_cast<const char*>(text)) : std::string(); }

// What a run without a display leaves of a letter: mail/001.eml and on.
u32 keep_letter(const std::string& subject, const std::string& body, const std::string& attached)
{
    for (u32 number = 1; number < 1000; ++number) {
        char name[20];
        std::snprintf(name, sizeof name, "mail/%03u.eml", number);
        FILE* file = std::fopen(out_file(name).c_str(), "wxe");
        if (!file) continue;
        std::fprintf(file, "Subject: %s\nAttachment: %s\n\n%s\n", subject.c_str(), attached.c_str(), body.c_str());
        return std::fclose(file) ? 2 : 0;
    }
    return 2;
}

int mail_library;  // its address stands for the one library that can be asked for

}  // namespace
}  // namespace pf

using namespace pf;

u32 MAPISendMail(u64, u64, const MapiMessage* mail, u32, u32)
{
    std::string attached;
    if (mail->nFileCount && mail->lpFiles) {
        attached = resolve(mail->lpFiles[0].lpszPathName);
        if (attached.empty()) return 2;
    }
    const std::string subject = utf8_of(mail->lpszSubject), body = utf8_of(mail->lpszNoteText);
    if (headless()) return keep_letter(subject, body, attached);
    Command command{"xdg-email", "--utf8", "--subject", subject, "--body", body};
    if (!attached.empty()) command.insert(command.end(), {"--attach", attached});
    return start_program(command, 5000) ? 2 : 0;
}

void* LoadLibraryA(TEXT name)
{
    const bool mail = same_name(static_cast<const char*>(name), "mapi32.dll");
    return mail && (headless() || is_installed("xdg-email")) ? &mail_library : nullptr;
}

void* GetProcAddress(void* library, TEXT name)
{
    const bool known = library == &mail_library && !std::strcmp(static_cast<const char*>(name), "MAPISendMail");
    return known ? reinterpret_cast<void*>(MAPISendMail) : nullptr;
}

i32 FreeLibrary(void* library) { return library == &mail_library; }
