// The compiler: texts of the report language become programs, single lines of the report designer are tried out.
#include "exports.h"
#include "compiler.h"

std::shared_ptr<const program::Program> program::compile(u16 database, std::string_view text,
                                                         std::vector<Fault>& faults)
{
    faults.clear();
    Compiler compiler(database, faults);
    compiler.add(text);
    auto made = compiler.finish();
    return faults.empty() ? made : nullptr;
}

u16 find_closing(ctext text, uchar closing) { return u16(closing_of(text.line(), char(closing))); }

static const krt_export table[] = {
    SERVICE(2, find_closing),
    SERVICE(6, cmpil),
    SERVICE(13, release_compiler),
    SERVICE(15, doldol),
};
EXPORTS("basic", 132, 132, table)
