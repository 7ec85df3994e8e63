// The next number of a document stands in the modification record of its screen, beside the label of its prompt.
#include "text.h"
#include "guards.h"
#include "locked.h"
#include "rec/dd.h"
#include "rec/modification.h"

// Keeps the numbers that screens give to their next documents. A screen's name leads through the
// index to its record, a label to a line in it, and a subfield to one of the values of that line,
// which character 254 parts. Reading gives empty text when one of these steps finds nothing.
// Writing locks the record before changing it, and PutModscreenCounter looks up its line again
// under the lock.
static DMA find_modification(ushort dbcur, ctext screen)
{
    uchar key[64] = {};
    keytext(krt_screen_name(screen), key, 30);
    const u16 kind = rec::dd::k_modification;
    // The kind stands right behind the 30 bytes of the name, and the rest of the key stays zero.
    memcpy(key + 30, &kind, sizeof kind);
    return ixexac(dbcur, gbl->db_ix1[dbcur ? dbcur : get_thread_dbcur()], key);
}

static std::string plain_label(ctext text)
{
    std::string label(text.line());
    rmvwhite(ucl(reinterpret_cast<uchar*>(label.data())));
    // The text was shortened in place, which leaves the string's own length as it was. Going
    // through c_str() cuts it at the new end, so that comparing with == works.
    return label.c_str();
}

// Lines count from 1, so 0 can mean that no line has the label. The search runs from the last line
// up, so of two equal labels the later one counts.
static u16 line_of(MMD* modification, ctext label)
{
    std::string wanted = plain_label(label);
    for (u16 line = fdlin(modification, rec::modification::label); line; --line)
        if (plain_label(fdget(modification, rec::modification::label, line)) == wanted) return line;
    return 0;
}

// Empty parts are kept, so positions hold: a line of 254, "7001", 254, "8001" gives "", "7001" and
// "8001". An empty line gives one empty part, so the result has at least one.
static std::vector<std::string> subfields(MMD* modification, u16 line)
{
    std::vector<std::string> parts;
    std::string_view rest = ctext(fdget(modification, rec::modification::counters, line)).line();
    for (;;) {
        size_t end = rest.find(char(254));
        parts.emplace_back(rest.substr(0, end));
        if (end == rest.npos) return parts;
        rest.remove_prefix(end + 1);
    }
}

// A subfield out of range, negative ones included, reads like an empty one.
static std::string counter_in(MMD* modification, u16 line, int subfield)
{
    const std::vector<std::string> parts = subfields(modification, line);
    return subfield >= 0 && size_t(subfield) < parts.size() ? parts[size_t(subfield)] : "";
}

// One value is no counter but the default of its prompt.
static bool is_preset(ctext screen, ctext label)
{
    return plain_label(label) == "LF" && cmpbn(krt_screen_name(screen), "INVENTORY") == 0;
}

uchar* GetModscreenCounter(ushort dbcur, ctext screen, ctext label, int subfield, uchar* buffer, int max)
{
    if (!buffer) buffer = krt_result_text();
    *buffer = 0;
    Record modification(rcred(dbcur, find_modification(dbcur, screen)));
    u16 line = modification ? line_of(modification, label) : u16(0);
    if (!line) return buffer;
    // A preset is one value, so the subfield is not looked at here.
    if (is_preset(screen, label)) return cpn(fdget(modification, rec::modification::preset, line), buffer, max);
    return cpn(counter_in(modification, line, subfield).c_str(), buffer, max);
}

uchar* GetModscreenValue(ushort dbcur, ctext screen, ctext label, int subfield, uchar* buffer, int max)
{
    return GetModscreenCounter(dbcur, screen, label, subfield, buffer, max);
}

// A document without its counter would give the next one the same number, so the whole step fails.
static MMD* lock_modification(ushort dbcur, DMA address)
{
    MMD* modification = rcredl(dbcur, address);
    // Address 0 only means that there is no record and gives no message. Null for a real address
    // is the lock that failed.
    if (!modification && address) {
        const uchar* const user = krt_locked_by();
        const std::string text = *user ? locked_by(user, "Nothing was filed.", "the next numbers")
                                       : "Another user has the next numbers locked. Nothing was filed.";
        krt_rollback();  // first: the box waits for a key, and waiting lands what was written
        message(MSGF_ATTENTION | MSGF_NOTE | MSGF_LOG, text.c_str());
    }
    return modification;
}

// Fills in name and kind, the two things that find_modification searches by. Nothing is filed
// until put_new writes the record.
static MMD* new_modification(ushort dbcur, ctext screen)
{
    MMD* modification = rcalc(dbcur, rec::dd::file);
    fdput(modification, rec::dd::name, 1, krt_screen_name(screen));
    fixput<u16>(modification, rec::dd::kind, rec::dd::k_modification);
    return modification;
}

static int put_new(ushort dbcur, int field, ctext screen, ctext label, ctext text)
{
    DMA address = find_modification(dbcur, screen);
    MMD* modification = address ? lock_modification(dbcur, address) : new_modification(dbcur, screen);
    if (!modification) return 0;
    u16 line = line_of(modification, label);
    if (!line) {
        // The line after the last label, or 1 in a new record. The value then goes to the same
        // line of its own field, which is what ties it to the label.
        line = u16(fdlin(modification, rec::modification::label) + 1);
        fdput(modification, rec::modification::label, line, label);
    }
    fdput(modification, field, line, text);
    return rcwrtd(dbcur, modification) != 0;
}

// Puts the text as the whole line, so counters that the label had before are replaced, all
// subfields together.
int BeginModscreenCounter(ushort dbcur, ctext screen, ctext label, ctext text)
{
    return put_new(dbcur, rec::modification::counters, screen, label, text);
}

int PutModscreenCounter(ushort dbcur, ctext screen, ctext label, int subfield, ctext text)
{
    if (is_preset(screen, label)) return put_new(dbcur, rec::modification::preset, screen, label, text);

    const DMA address = find_modification(dbcur, screen);
    {
        // A look without a lock comes first, so that a prompt without a counter returns 0 without
        // locking anything. Negative subfields end here too, since they read as empty.
        const Record kept(rcred(dbcur, address));
        const u16 line = kept ? line_of(kept, label) : u16(0);
        if (!line || counter_in(kept, line, subfield).empty()) return 0;
    }
    Record modification(lock_modification(dbcur, address));
    if (!modification) return 0;
    // Looked up afresh, because another user may have changed the record between the first look
    // and the lock.
    u16 line = line_of(modification, label);
    std::vector<std::string> parts = subfields(modification, line);
    if (!line || size_t(subfield) >= parts.size()) return 0;
    parts[size_t(subfield)] = text.line();
    std::string joined = parts[0];
    for (size_t i = 1; i < parts.size(); ++i) joined += char(254) + parts[i];
    fdput(modification, rec::modification::counters, line, joined.c_str());
    // The guard gives the record up, since it passes to rcwrtd here just as in put_new.
    return rcwrtd(dbcur, modification.release()) != 0;
}
