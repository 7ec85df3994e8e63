// Finding screens, reports and programs by their names.
#pragma once
#include "guards.h"
#include "rec/dd.h"

// The record of this kind whose whole name it is, blanks aside: only the first 30 characters stand in the index.
inline DMA record_named(u16 db, u16 kind, ctext name)
{
    struct {
        uchar name[30];
        u16 kind;
        uchar rest[32];
    } key{}, first{};
    keytext(name, first.name, sizeof first.name);
    first.kind = kind;
    key = first;
    uchar wanted[160], found[160];
    rmvwhite(cpn(name, wanted, 159));
    MMD* index = KRT_get_global()->db_ix1[db];
    if (!index || !first.name[0]) return 0;
    for (i32 step = 0; const DMA address = ixstep(db, index, &key, step); step = 1) {
        if (key.kind != first.kind || cmpbuf(key.name, first.name, sizeof key.name)) return 0;
        const Record record(rcred(db, address));
        if (record && !cmpbn(rmvwhite(cpn(fdget(record, rec::dd::name, 1), found, 159)), wanted)) return address;
    }
    return 0;
}
