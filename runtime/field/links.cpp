// Relations: numbered lists of record addresses.
#include "target.h"

using namespace books;

namespace
{

// A relation holds nothing but links one after another, so its length divided by this is their
// number; there is no closing byte as in a field.
constexpr u32 size = sizeof(DMA);

// Inlined: an element that is handed back in registers is put together there first, which takes longer than finding it.
[[gnu::always_inline]] inline image::Element find(const Target& record, u16 relation)
{
    return find_element(record, image::relation, relation);
}

// Copied bytewise, since links need not be aligned in the image. The index is not tested here:
// callers compare it with the count first.
DMA read(const Target& record, const image::Element& links, u32 index)
{
    DMA link;
    std::memcpy(&link, record.bytes() + links.data() + index * size, size);
    return link;
}

void set_length(const Target& record, u32 head, u32 length)
{
    std::memcpy(record.bytes() + head + offsetof(image::Head, length), &length, sizeof length);
}

// Links 0 at the end are not kept, nor a relation without links.
void drop_empty_end(const Target& record, u16 relation)
{
    const image::Element links = find(record, relation);
    if (!links.found) return;
    // Of the links 16, 0, 0 one is kept. A 0 between two links stays, because it holds the place
    // of its line.
    u32 used = links.length / size;
    while (used && !read(record, links, used - 1)) --used;
    if (!used)
        shift(record.get(), links.place, -i64(links.next() - links.place));
    else if (used * size < links.length) {
        shift(record.get(), links.data() + used * size, -i64(links.length - used * size));
        set_length(record, links.place, used * size);
    }
}

// Room for so many more links at that index, filled with 0.
bool open(const Target& record, u16 relation, u32 index, u32 count)
{
    const image::Element links = find(record, relation);
    if (!links.found) {
        // A missing relation has no links, so the index is not used: callers pass 0 and a count
        // that reaches up to the wanted link.
        const image::Head head{image::relation, relation, count * size};
        if (!shift(record.get(), links.place, i64(sizeof head) + count * size)) return false;
        std::memcpy(record.bytes() + links.place, &head, sizeof head);
        return true;
    }
    // Links from the index on move back. On failure the length stays as it was, and callers must
    // not write.
    if (!shift(record.get(), links.data() + index * size, i64(count) * size)) return false;
    set_length(record, links.place, links.length + count * size);
    return true;
}

void write(const Target& record, u16 relation, u32 index, DMA link)
{
    // Looked up again, because opening room may just have created the relation. It must exist and
    // hold the index.
    std::memcpy(record.bytes() + find(record, relation).data() + index * size, &link, size);
}

void insert(MMD* handle, u16 relation, u32 index, DMA link)
{
    const Target record(handle, relation);
    if (!record) return;
    const u32 count = find(record, relation).length / size;
    if (index >= count) {
        // A 0 behind the end would only be dropped again.
        if (!link) return;
        // With 2 links and index 4, three places are opened: two stay 0 and the last takes the
        // link.
        if (!open(record, relation, count, index + 1 - count)) return;
    } else if (!open(record, relation, index, 1)) {
        return;
    }
    write(record, relation, index, link);
}

}  // namespace

// Returns 0 both for a stored 0 and for a missing line; rlget_s tells them apart.
DMA rlget(MMD* handle, u16 relation, u16 line) { return rlget_s(handle, relation, line, nullptr); }

DMA rlget_s(MMD* handle, u16 relation, u16 line, u16* end)
{
    // Set first, so that each early return reports the end; it is cleared only when the line
    // exists.
    if (end) *end = 1;
    const Target record(handle, relation);
    if (!record) return 0;
    const image::Element links = find(record, relation);
    const u32 index = line ? line - 1u : 0;
    if (index >= links.length / size) return 0;
    if (end) *end = 0;
    return read(record, links, index);
}

void rlput(MMD* handle, u16 relation, u16 line, DMA link)
{
    const Target record(handle, relation);
    if (!record) return;
    const u32 index = line ? line - 1u : 0, count = find(record, relation).length / size;
    // Behind the end the gap is filled with 0, and a link 0 changes nothing.
    if (index >= count) {
        if (!link || !open(record, relation, count, index + 1 - count)) return;
        write(record, relation, index, link);
        return;
    }
    write(record, relation, index, link);
    // Writing 0 to the last line shortens the relation, together with any 0 before it.
    if (!link) drop_empty_end(record, relation);
}

u16 rllin(MMD* handle, u16 relation)
{
    const Target record(handle, relation);
    return record ? countable(find(record, relation).length / size) : 0;
}

// Later links move up by one line. Deleting the third of 16, 0, 24 leaves 16 alone, because the 0
// is then at the end and goes too.
void rldel(MMD* handle, u16 relation, u16 line)
{
    const Target record(handle, relation);
    if (!record) return;
    const image::Element links = find(record, relation);
    const u32 index = line ? line - 1u : 0;
    if (index >= links.length / size) return;
    shift(record.get(), links.data() + index * size, -i64(size));
    set_length(record, links.place, links.length - size);
    drop_empty_end(record, relation);
}

void rladdb(MMD* record, u16 relation, u16 line, DMA link) { insert(record, relation, line ? line - 1u : 0, link); }
void rladda(MMD* record, u16 relation, u16 line, DMA link) { insert(record, relation, line, link); }

// A walk through all relations is told from one through a single relation by this bit of its line.
constexpr u16 all_relations = 0x8000;

// Returns the link at the walk's place and moves relation and line on to the next one. End becomes
// 1 together with the last link, so callers use the link before they look at end.
DMA rlgt(MMD* handle, u16* relation, u16* line, u16* end)
{
    if (end) *end = 1;
    if (!relation || !line) return 0;
    // After the first call relation holds a real number, so only the bit in the line still says
    // that the walk covers all relations.
    const bool all = !*relation || *line & all_relations;
    u32 at = *line & ~all_relations;
    if (at) --at;
    const Target record(handle, *relation);
    if (!record || record.empty()) return 0;
    // The link at the walk's place, or the next one of a later relation.
    const auto link_from = [&](u16 number, u32 index) -> std::pair<image::Element, u32> {
        image::Element links = image::find(record.bytes(), image::relation, number);
        if (index < links.length / size) return {links, index};
        // A walk through one relation ends here instead of going on to the next.
        if (!all) return {{}, 0};
        const u32 place = links.next();
        // There must be room for a whole head before the end of the elements.
        if (place + sizeof(image::Head) > record.rcd().RCD_el) return {{}, 0};
        image::Head head;
        std::memcpy(&head, record.bytes() + place, sizeof head);
        return {{place, head.length, true}, 0};
    };
    const auto [links, index] = link_from(*relation, at);
    if (!links.found) return 0;
    const auto number_of = [&](const image::Element& element) {
        image::Head head;
        std::memcpy(&head, record.bytes() + element.place, sizeof head);
        return head.number;
    };
    // Read before the walk is moved on, while links and index still name this link.
    const DMA link = read(record, links, index);
    *relation = number_of(links);
    const auto [next, next_index] = link_from(*relation, index + 1);
    if (next.found) {
        *relation = number_of(next);
        *line = u16(next_index + 1);
        if (end) *end = 0;
    } else {
        *line = u16(index + 2);
    }
    // The bit is put back, since the line was written without it above.
    if (all) *line |= all_relations;
    return link;
}
