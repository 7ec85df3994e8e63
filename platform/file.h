// Open files and ports.
#pragma once
#include "handles.h"

namespace pf
{

struct File : Object {
    static constexpr Kind kind = Kind::file;
    int number = -1;
    bool port = false;
    DCB state = {9600, 0, 0, 8, 0};  // of a port that a plain file stands for
    std::string queue, spool;        // a printer port of a queue: gets all bytes at once when it is closed
    ~File() override;
};

bool open_port(File& file, bool alone);
bool is_unplugged(const File& port);
i32 write_port(File& file, TEXT bytes, u32 count, u32* put);
bool make_new(const std::string& path, u32 mode);  // empty; false: somebody else has made it, or it can't be made
bool replace_whole(const std::string& path, std::string_view bytes, u32 mode);  // in one step
bool write_new(const std::string& path, std::string_view bytes, u32 mode);      // the same; false: there is one already

// A company that is open here: written over it would be lost, and who only read it would drop its locks in closing.
bool is_open_company(const std::string& path);

}  // namespace pf
