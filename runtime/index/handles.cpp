// Handles on indexes, and temporary indexes.
#include <cstdarg>
#include "../record/temporary.h"
#include "table.h"

using namespace books;

static MMD* new_index(u16 dbcur, const IXD& form, PWS* owner)
{
    MMD* handle = new_handle(sizeof(IXD), Kind::index, owner);
    if (!handle) return nullptr;
    std::memcpy(handle->MMD_buf, &form, sizeof form);
    handle->MMD_dbID = dbcur;
    handle->MMD_keysize = form.key_size;
    return handle;
}

void books::fill_indexes(u16 dbcur)
{
    GBL* global = KRT_get_global();
    const u16 edition = edition_of(dbcur);
    for (u16 file = 1; file <= last_file; ++file)
        for (const Index* index : indexes_of(edition, file)) {
            // The lookup database has one file alone, whose indexes stand where other databases have those of DD.
            db_index GBL::*member = index->member;
            if (edition == lookup) member = index->number == 1 ? &GBL::db_ix1 : &GBL::db_ix2;
            if (!member || (global->*member)[dbcur]) continue;
            IXD form;
            describe(*index, form);
            MMD* handle = new_index(dbcur, form, nullptr);
            if (handle) handle->MMD_core->lasting = true;
            (global->*member)[dbcur] = handle;
        }
}

void books::forget_indexes(u16 dbcur)
{
    GBL* global = KRT_get_global();
    const u16 edition = edition_of(dbcur);
    // Programs may still hold them: they become null handles, which find nothing.
    MMD* table = global->G_MMD_base;
    for (u32 i = 1; i < handles; ++i) {
        MMD& handle = table[i];
        krt_core* const core = handle.MMD_buf ? handle.MMD_core : nullptr;
        if (!core) continue;
        bool lasting = false;
        {
            Hold hold(core);
            if (!handle.MMD_buf || handle.MMD_core != core || core->kind != Kind::index || handle.MMD_dbID != dbcur)
                continue;
            std::atomic_ref(handle.MMD_keysize).store(0);  // its form stays: another thread may be in the middle of it
            lasting = std::exchange(core->lasting, false);
        }
        if (lasting) krt_release(&handle);
    }
    for (u16 file = 1; file <= last_file; ++file)
        for (const Index* index : indexes_of(edition, file))
            if (index->member) (global->*index->member)[dbcur] = nullptr;
    global->db_ix1[dbcur] = global->db_ix2[dbcur] = nullptr;
}

MMD* ixopen(u16 dbcur, u16 file, u16 n)
{
    dbcur = resolve(dbcur);
    const Index* index = books::index_of(edition_of(dbcur), file, n);
    if (!index) return nullptr;
    IXD form;
    describe(*index, form);
    return new_index(dbcur, form, krt_pws());
}

MMD* ixtmp(u16 type, u16 length, ...)
{
    IXD form{};
    va_list more;
    va_start(more, length);
    for (u16 place = 0; type && length && form.columns < 16 && place + length <= 256;) {
        const u32 i = form.columns++;
        form.type[i] = type;
        form.length[i] = length;
        form.place[i] = place;
        // "One less" than a record's address stands before it, and -1 before all of them.
        if (type == COLUMN_ADDRESS || type == COLUMN_LONG || type == COLUMN_DOUBLEINT) form.forms |= signed_column(i);
        form.key_size = place = u16(place + length);
        type = u16(va_arg(more, int));
        if (type) length = u16(va_arg(more, int));
    }
    va_end(more);
    if (!form.columns) return nullptr;
    MMD* handle = new_index(0, form, krt_pws());
    if (handle) handle->MMD_core->temporary = new Temporary;
    return handle;
}

void ixdel(MMD* index) { krt_release(index); }

void reinx(u16 dbcur, u16 file, ctext, u16 n)
{
    dbcur = resolve(dbcur);
    if (books::index_of(edition_of(dbcur), file, n)) rebuild_index(dbcur, file, n);
}

// The header of a database is no record of bytes here: indexes follow from the edition.
uchar* kavin()
{
    static thread_local uchar header[4096];
    std::memset(header, 0, sizeof header);
    return header;
}

void kavout(const void*, u32) {}

struct index_static {  // an index keeps its state in its handle
    u32 made;
};

void ini_G_index()
{
    PWS* pws = krt_pws();
    if (pws && !pws->ixs)
        pws->ixs = static_cast<index_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(index_static)));
}
