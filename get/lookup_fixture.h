// A person at a prompt: types a text, picks from the list that opens, and reads the box.
#pragma once
#include "../runtime/record/company_fixture.h"
#include "lookup.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/aux.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/job.h"
#include "rec/name.h"

// Puts weak functions in place of the box, the rights check, the screens and the pick list, so
// that a lookup runs without a person and leaves its traces in the variables here. A test files
// records with file(), calls type() with a text and the row to pick, runs the lookup and then
// compares rows, box, opened or the field. The variables are shared by all tests of a program;
// type() resets rows, picks, box and opened, but handed_over, handed_back and has_rights keep
// their values until they are set again.
inline std::vector<std::string> rows;         // columns of the last list, separated by "|"
inline std::vector<DMA> row_values;           // what choosing a row answers
inline std::string picks;                     // beginning of the row to choose, "" = leave the list
inline std::string box, opened;               // the box shown; the last screen opened
inline DMA handed_over = 0, handed_back = 0;  // to and from that screen
inline int has_rights = 1;

extern "C" {
[[gnu::visibility("default"), gnu::weak]] MMD* errmsg(u32, ctext text, u16, u16, ctext, ctext)
{
    box = text.whole();
    return nullptr;
}
[[gnu::visibility("default"), gnu::weak]] int priv_ok(u32, int, int) { return has_rights; }
// Plays a screen that files handed_back and closes at once; 0 is a screen left without filing.
// add_on_screen reads G_SuperEditDMA right after this call.
[[gnu::visibility("default"), gnu::weak]] void screen(ushort, ushort, u32, ctext name)
{
    PWS* pws = krt_pws();
    opened = name.whole();
    handed_over = pws->G_SuperEditDMA;
    pws->G_SuperEditDMA = handed_back;
}
[[gnu::visibility("default"), gnu::weak]] u16 pmtlbl(ctext) { return 0; }  // no heading that names lines
[[gnu::visibility("default"), gnu::weak]] u16 in_dir(dirmap*, DMA value)
{
    return std::find(row_values.begin(), row_values.end(), value) != row_values.end();
}
// Without DIR_COMPLETE a call adds one row; with it the list closes and the choice is answered.
[[gnu::visibility("default"), gnu::weak]] DMA directory(dirmap* map)
{
    if (map->flags & DIR_COMPLETE) {
        // The first row that begins with picks wins: "40" takes "4015|Cash" before "4020|Bank".
        for (size_t i = 0; i < rows.size() && !map->dma; ++i)
            if (!picks.empty() && rows[i].starts_with(picks)) map->dma = row_values[i];
        map->state |= DIR_CLOSED;
        return map->dma;
    }
    std::string row;
    for (u16 i = 0; i < map->columns; ++i) row += (i ? "|" : "") + std::string(reinterpret_cast<char*>(map->text[i]));
    rows.push_back(row);
    // Pushed together with the row, as the choice finds its value by the same index.
    row_values.push_back(map->dma);
    return 0;
}
}

class Prompt : public Company
{
protected:
    void SetUp() override
    {
        Company::SetUp();
        pws = krt_pws();
        if (!pws->gets) pws->gets = static_cast<get_static*>(std::calloc(1, sizeof(get_static)));
        pws->G_dbapl = db;
        if (!pws->inps) pws->inps = static_cast<keyentry_static*>(std::calloc(1, sizeof(keyentry_static)));
        pws->screenMMD = rctmp();
        pws->screenRCD = rctmp();
        pws->G_prompt = 2;
        pws->G_fldlin = 1;
    }
    void TearDown() override
    {
        fremod(std::exchange(pws->screenMMD, nullptr));
        fremod(std::exchange(pws->screenRCD, nullptr));
        Company::TearDown();
    }

    void type(const char* typed, const char* choice = "")
    {
        rows.clear();
        row_values.clear();
        told = box = opened = "";
        picks = choice;
        cpn(typed, pws->G_kout, 2049);
        fdput(nullptr, pws->G_prompt, 1, typed);
        // Cleared so that stays() tells only of the lookup that follows.
        pws->G_control = 0;
        pws->G_action = EXIT_ENTER;
        pws->G_lastkey = KEY_ENTER;
        // Without this bit the star key would drop the text as not typed.
        pws->l_flag = ED_TOUCHED;
    }
    std::string shown() const { return text(nullptr, pws->G_prompt); }
    bool stays() const { return pws->G_control & GC_STAY; }

    DMA file(int file, std::initializer_list<std::pair<int, const char*>> fields,
             const std::function<void(MMD*)>& rest = nullptr)
    {
        MMD* record = rcalc(db, u16(file));
        for (const auto& [field, value] : fields) fdput(record, field, 1, value);
        // For what the list of texts can't give, such as links or further lines; it runs before
        // the record is written.
        if (rest) rest(record);
        const DMA address = rcwrtd(db, record);
        krt_commit();
        return address;
    }
    std::string number(DMA address) const
    {
        const Record record(rcred(db, address));
        return record ? text(record, 1) : "";
    }
    PWS* pws = nullptr;
};
