// What scripts may call and read of the runtime.
#pragma once
#include "workspace.h"

enum class Structure : u8 { none, global, workspace, record, image, search, account };

// "_PWS", "_GBL", or any other name for a variable that holds the handle of a record
u16 member_kind(ctext root, ctext path);  // VALUE_; 0 = there is no such member
i64 member_number(i64 handle, ctext root, ctext path);
double member_decimal(i64 handle, ctext root, ctext path);
const uchar* member_text(i64 handle, ctext root, ctext path);

// "word name()[values]" of a function that scripts can call; an unknown name is emptied.
void zel_func_decl(uchar* name);
