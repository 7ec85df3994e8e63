// Account references: an account, up to four profit centres and a job, as text and in the relations of a record.
#include "lookup.h"
#include "on_file.h"
#include "walk.h"
#include "rec/gl.h"
#include "rec/job.h"
#include "rec/tj.h"

namespace
{

struct Text {
    uchar* out;
    int room;
    void add(ctext part) const { cpcat(room, out, part, nullptr); }
};

// The profit centres count as a chain: one that is missing ends it.
struct Chain {
    DMA* part[4];
    explicit Chain(GL* gl) : part{&gl->pc1, &gl->pc2, &gl->pc3, &gl->pc4} {}
    void cut(int from)
    {
        for (int i = from; i < 4; ++i) *part[i] = 0;
    }
};

u32 type_of(MMD* account) { return fixget<u32>(account, rec::gl::type); }

void add_account(u16 dbcur, GL* gl, Text text)
{
    const Record account(rcredf(dbcur, gl->gl, gbl->glfile[dbcur]));
    if (!account) return;
    if (type_of(account) & rec::gl::f_profit_centre) {
        gl->pc4 = gl->pc3;
        gl->pc3 = gl->pc2;
        gl->pc2 = gl->pc1;
        gl->pc1 = gl->gl;
        gl->gl = 0;
        return;
    }
    text.add(fdget(account, rec::gl::number, 1));
}

void add_centres(u16 dbcur, GL* gl, Text text)
{
    Chain chain(gl);
    for (int i = 0; i < 4; ++i) {
        const DMA address = *chain.part[i];
        const Record centre(rcredf(dbcur, address, gbl->glfile[dbcur]));
        if (!centre) {
            if (i == 0 && address)
                message(MSGF_NOTE | MSGF_LOG, "A GL account in this record references an invalid profit center.");
            chain.cut(i);
            return;
        }
        text.add(fdget(centre, rec::gl::number, 1));
        if (!(type_of(centre) & rec::gl::f_profit_centre)) message(MSGF_TIMED, "GL can't be used as a profit center.");
    }
}

void add_job(u16 dbcur, GL* gl, Text text)
{
    const Record job(rcredf(dbcur, gl->job, gbl->jobfile[dbcur]));
    if (!job) {
        gl->job = 0;
        return;
    }
    text.add("+");
    text.add(fdget(job, rec::job::number, 1));
}

}  // namespace

uchar* dspaccount(GL* gl, uchar* string, u16 szstring)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    string[0] = 0;
    const Text text{string, szstring - 1};
    add_account(dbcur, gl, text);
    add_centres(dbcur, gl, text);
    add_job(dbcur, gl, text);
    return string;
}

uchar* straccount(GL* gl, uchar* string) { return dspaccount(gl, string, 200); }

DMA defaccount(ctext string, GL* gl)
{
    const u16 dbcur = krt_pws()->G_dbapl;
    *gl = {};
    std::string text(string.line().substr(0, 99));
    if (const size_t plus = text.find('+'); plus != std::string::npos) {
        gl->job = find_text(dbcur, gbl->jobix1[dbcur], text.substr(plus + 1, 39).c_str());
        text.resize(plus);
    }
    size_t point = text.find('.');
    gl->gl = find_text(dbcur, gbl->glix1[dbcur], text.substr(0, point).c_str());
    const Chain chain(gl);
    for (int i = 0; i < 4 && point != std::string::npos; ++i) {
        const size_t next = text.find('.', point + 1);
        *chain.part[i] = find_text(dbcur, gbl->glix1[dbcur], text.substr(point, next - point).c_str());
        point = next;
    }
    return gl->gl;
}

namespace
{

// The two ways in which records keep an account reference: six relations at one line, or six lines of one relation.
using Place = std::pair<u16, u16>;  // relation, line
Place relation_place(u16 relation, u16 line, int member) { return {u16(relation + member), line}; }
Place subrelation_place(u16 relation, u16 n, int member) { return {relation, u16(6 * (n - 1) + 1 + member)}; }
using PlaceOf = Place (*)(u16, u16, int);

// Which members a caller moves: all six, all but the job, or account and first profit centre.
bool moves(u16 flag, int member) { return member < 2 || (member < 5 ? flag != 2 : flag == 0); }

template <class G>
auto* member_of(G* gl, int member)
{
    return &gl->gl + member;
}

void number_text(u16 dbcur, GL* gl, uchar* string)
{
    string[0] = 0;
    const Text text{string, 39};
    for (int member = 0; member < 5; ++member) {
        DMA* address = member_of(gl, member);
        const Record record(rcredf(dbcur, *address, gbl->glfile[dbcur]));
        if (record)
            text.add(fdget(record, rec::gl::number, 1));
        else
            *address = 0;
    }
    add_job(dbcur, gl, text);
}

// Who reads a customer's or vendor's own account takes the usual one when it has been deleted since: what is posted to
// nothing would end on suspense, and be owed by nobody.
uchar* read_reference(u16 flag, MMD* record, u16 relation, u16 line, GL* gl, uchar* string, PlaceOf place)
{
    for (int member = 0; member < 6; ++member) {
        const auto [at, n] = place(relation, line, member);
        *member_of(gl, member) = moves(flag, member) ? krt_link_on_file(record, at, n) : 0;
    }
    if (string) number_text(krt_pws()->G_dbapl, gl, string);
    return string;
}

void write_reference(u16 flag, MMD* record, u16 relation, u16 line, const GL* gl, PlaceOf place)
{
    for (int member = 0; member < 6; ++member) {
        if (!moves(flag, member)) continue;
        const auto [at, n] = place(relation, line, member);
        rlput(record, at, n, *member_of(gl, member));
    }
}

}  // namespace

uchar* GetRelGL(u16 flag, MMD* fileid, u16 relnum, u16 ocrnum, GL* gl, uchar* string)
{
    return read_reference(flag, fileid, relnum, ocrnum, gl, string, relation_place);
}

uchar* GetSubrelGL(u16 flag, MMD* fileid, u16 relnum, u16 ocrnum, GL* gl, uchar* string)
{
    return read_reference(flag, fileid, relnum, ocrnum, gl, string, subrelation_place);
}

void PutRelGL(u16 flag, MMD* fileid, u16 relnum, u16 ocrnum, const GL* gl)
{
    write_reference(flag, fileid, relnum, ocrnum, gl, relation_place);
}

void PutSubrelGL(u16 flag, MMD* fileid, u16 relnum, u16 ocrnum, const GL* gl)
{
    write_reference(flag, fileid, relnum, ocrnum, gl, subrelation_place);
}

uchar* trnaccount(MMD* id, u16 line, GL* gl, uchar* s1, u16 szs1, uchar* s2, u16 szs2)
{
    *gl = {};
    gl->gl = rlget(id, rec::tj::account, line);
    const Chain chain(gl);
    for (u16 i = 0; gl->gl && i < 4; ++i) {
        const DMA centre = rlget(id, u16(rec::tj::pc + i), line);
        if (!centre || !IsFromFile(centre, nullptr, "GL")) break;
        *chain.part[i] = centre;
    }
    gl->job = rlget(id, rec::tj::job, line);
    dspaccount(gl, s1, szs1);
    if (s2) cpn(fdget(id, rec::tj::amount, line), s2, szs2 - 1);
    return s1;
}
