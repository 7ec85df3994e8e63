// Links between records, and lists that two records keep of each other.
#include "links.h"
#include "rec/name.h"

namespace document
{

Record linked(u16 dbcur, MMD* record, u16 relation, u16 line)
{
    const DMA link = record ? rlget(record, relation, line) : 0;
    return Record(link ? rcred(dbcur, link) : nullptr);
}

std::string linked_name(u16 dbcur, MMD* record, u16 relation)
{
    const Record name = linked(dbcur, record, relation);
    return name ? text_in(name, rec::name::full_name) : "";
}

bool names(MMD* record, u16 relation, DMA link)
{
    // A zero link is never looked for, since blank lines, such as forget_in leaves, would match
    // it.
    for (u16 line = record && link ? rllin(record, relation) : u16(0); line; --line)
        if (rlget(record, relation, line) == link) return true;
    return false;
}

bool is_held_elsewhere()
{
    if (!krt_locked_by()[0]) return false;
    tell_not_filed(krt_locked_by());
    return true;
}

bool hold_other(u16 dbcur, DMA address, Record& other)
{
    other.reset(rcredl(dbcur, address));
    return other || !is_held_elsewhere();
}

bool list_in(u16 dbcur, DMA other, u16 relation, DMA own, bool listed, bool newest_first)
{
    Record record;
    if (!hold_other(dbcur, other, record)) return false;
    if (!record) return true;  // there is no list any more
    bool found = false, changed = false;
    // Runs from the last line up, so that a removal can't shift a line still to be checked. With
    // listed set, the lines A, own, 0, own become A, own: the lowest own line is kept, and the
    // blank and the duplicate go.
    for (u16 line = rllin(record, relation); line; --line) {
        const DMA link = rlget(record, relation, line);
        if (link && (link != own || (listed && !std::exchange(found, true)))) continue;
        rldel(record, relation, line);
        changed = true;
    }
    // The order matters only for a new line; one that was found stays where it is.
    if (listed && !found && newest_first)
        rladdb(record, relation, 1, own);
    else if (listed && !found)
        rlput(record, relation, u16(rllin(record, relation) + 1), own);
    // Writes only if a line was removed or added. A record that already agrees counts as success.
    return (!changed && found == listed) || rcwrt(dbcur, record);
}

bool forget_in(u16 dbcur, DMA other, u16 relation, DMA own)
{
    Record record;
    if (!hold_other(dbcur, other, record)) return false;
    bool changed = false;
    for (u16 line = record ? rllin(record, relation) : u16(0); line; --line) {
        if (rlget(record, relation, line) != own) continue;
        // The line is blanked and not deleted, so the lines below it keep their numbers.
        rlput(record, relation, line, 0);
        changed = true;
    }
    return !changed || rcwrt(dbcur, record);
}

// mends runs twice, first on an unlocked copy, so that nothing is locked when nothing has to
// change. It runs again on the locked record, which another user may have altered in between. It
// must therefore judge by the record it is given and return true only if it changed that one.
bool mend_only(u16 dbcur, u16 singleton, const std::function<bool(MMD*)>& mends)
{
    const Record shown(rcone(dbcur, singleton));
    if (!shown || !mends(shown)) return true;
    Record held(rconel(dbcur, singleton));
    if (!held) return !is_held_elsewhere();
    return !mends(held) || rcwrtd(dbcur, held.release()) != 0;
}

}  // namespace document
