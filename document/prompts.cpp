// Between the prompts of a screen and the slots of its records.
#include "document.h"
#include "rec/name.h"

namespace document
{

void set(u16 prompt_number, ctext text) { fdputf(nullptr, prompt_number, 0, text); }
void set_line(u16 prompt_number, u16 line, ctext text) { fdputf(nullptr, prompt_number, line, text); }

void set_link(u16 prompt_number, u16 line, ctext text, DMA link)
{
    set_line(prompt_number, line, text);
    rlput(nullptr, prompt_number, line, link);
}

const uchar* text_of(u16 prompt_number, u16 line) { return fdget(nullptr, prompt_number, line); }

void show_mode(PWS*, u16 prompt_number, const char* mode)
{
    set(prompt_number, mode);
    prompt(0x2000, prompt_number);
}

void go_to(PWS* pws, u16 prompt_number, u16 line)
{
    pws->G_prompt = prompt_number;
    pws->G_fldlin = line;
    pws->G_control |= GC_STAY;
}

void hold_refused_entry(PWS* pws)
{
    if (pws->G_control & GC_STAY) stop_funcs();
}

void show_fields(MMD* record, const u16* prompts, const u16* fields, u16 count)
{
    for (u16 i = 0; i < count; ++i) {
        const uchar* text = fdget(record, fields[i], 0);
        if (on_screen(prompts[i]) && *text) fdput(nullptr, prompts[i], 0, text);
    }
}

// An empty prompt empties its field; fields without a prompt keep what they hold.
void store_fields(MMD* record, const u16* prompts, const u16* fields, u16 count)
{
    for (u16 i = 0; i < count; ++i)
        if (on_screen(prompts[i])) fdput(record, fields[i], 0, fdget(nullptr, prompts[i], 0));
}

void show_account(MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    GL account;
    GetSubrelGL(0, record, relation, 1, &account, nullptr);
    uchar text[201];
    if (!*dspaccount(&account, text, sizeof text)) return;
    set(prompt_number, text);
    const DMA parts[6] = {account.gl, account.pc1, account.pc2, account.pc3, account.pc4, account.job};
    for (u16 i = 0; i < 6; ++i) rlput(nullptr, u16(prompt_number + i), 0, parts[i]);
}

void store_account(MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    GL account{};
    DMA* const parts[6] = {&account.gl, &account.pc1, &account.pc2, &account.pc3, &account.pc4, &account.job};
    for (u16 i = 0; i < 6; ++i) {
        *parts[i] = rlget(nullptr, u16(prompt_number + i), 0);
        if (i >= 1 && i < 4 && !*parts[i]) i = 4;  // a missing profit centre ends the chain
    }
    PutSubrelGL(0, record, relation, 1, &account);
}

void show_names(u16 dbcur, MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    for (u16 line = 1; const DMA link = rlget(record, relation, line); ++line) {
        const Record name(rcredf(dbcur, link, gbl->namefile[dbcur]));
        if (name) set_link(prompt_number, line, fdget(name, rec::name::id, 1), link);
    }
}

void store_links(MMD* record, u16 relation, u16 prompt_number)
{
    if (!on_screen(prompt_number)) return;
    while (rllin(record, relation)) rldel(record, relation, 1);
    u16 kept = 0;
    for (u16 line = 1; line <= rllin(nullptr, prompt_number); ++line)
        if (const DMA link = rlget(nullptr, prompt_number, line)) rlput(record, relation, ++kept, link);
}

TypedPrompt::TypedPrompt(PWS* pws, u16 links_behind) : pws_(pws), prompt_(pws->G_prompt), line_(pws->G_fldlin)
{
    if (!prompt_) return;
    text_ = reinterpret_cast<const char*>(fdget(nullptr, prompt_, 0));
    links_.push_back(rlget(nullptr, prompt_, line_));
    for (u16 i = 1; i <= links_behind; ++i) links_.push_back(rlget(nullptr, u16(prompt_ + i), line_));
}

void TypedPrompt::put_back() const
{
    if (!prompt_) return;
    fdput(nullptr, prompt_, 0, text_.c_str());
    for (size_t i = 0; i < links_.size(); ++i) rlput(nullptr, u16(prompt_ + i), line_, links_[i]);
}

}  // namespace document
