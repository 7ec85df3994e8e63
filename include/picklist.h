// A pick list that the user can already page and choose from while it is being filled.
#pragma once
#include <span>
#include <functional>
#include <initializer_list>
#include "workspace.h"
#include "guards.h"

constexpr u32 DIR_UNASKED = 0x1000;  // among its flags

struct ListedColumn {
    const char* heading;
    u32 format;  // COL_
    u16 width;   // 0 = fits the widest text
};

class PickList
{
public:
    PickList(PWS* pws, std::initializer_list<ListedColumn> columns, u16 lines = 22)
        : PickList(pws, std::span(columns.begin(), columns.size()), lines)
    {
    }
    PickList(PWS* pws, std::span<const ListedColumn> columns, u16 lines = 22) : map_(pws->dirmap)
    {
        nulls(&map_, sizeof map_);
        map_.flags = DIR_SET_UP;
        map_.lines = lines;
        for (const ListedColumn& column : columns) {
            cpn(column.heading, map_.heading[map_.columns], sizeof map_.heading[0] - 1);
            map_.format[map_.columns] = column.format;
            map_.width[map_.columns++] = column.width;
        }
    }
    PickList(const PickList&) = delete;

    void set_title(ctext title) { cpn(title, map_.title, sizeof map_.title - 1); }

    // Chosen or left while rows still came: no more are wanted.
    bool user_is_done() const { return state().load() & DIR_CHOSEN; }
    bool lists(DMA value) { return in_dir(&map_, value) != 0; }
    bool empty() const { return rows_ == 0; }

    void comes_back() { map_.flags |= DIR_COMES_BACK; }  // before the first row is added
    void comes_unasked() { map_.flags |= DIR_UNASKED; }  // behind a choice that somebody has asked for; too

    void add(DMA value, std::initializer_list<ctext> texts)
    {
        int column = 0;
        for (const ctext& text : texts) cpn(text, map_.text[column++], sizeof map_.text[0] - 1);
        map_.dma = value;
        directory(&map_);
        ++rows_;
    }

    // Completes the list and waits until it is closed; 0 = nothing was chosen.
    DMA choice()
    {
        std::atomic_ref<u32>(map_.flags).fetch_or(DIR_COMPLETE);
        map_.dma = 0;
        directory(&map_);
        state().fetch_or(DIR_FILLED);
        while (!(state().load() & DIR_CLOSED) && KRT_get_global()->quit != 3) pause_ms(10);
        const DMA chosen = state().load() & DIR_CLOSED ? map_.dma : 0;
        state().store(0);
        return chosen;
    }

    // Several, one after the other: one answers whether more are wanted. Before the first row is added.
    void take_several() { map_.flags |= DIR_SEVERAL; }
    void choose(const std::function<bool(DMA row, bool taken)>& one)
    {
        std::atomic_ref<u32> flags(map_.flags);
        flags.fetch_or(DIR_COMPLETE);
        map_.dma = 0;
        directory(&map_);
        state().fetch_or(DIR_FILLED);
        while (!(state().load() & DIR_CLOSED) && KRT_get_global()->quit != 3) {
            if (state().load() & DIR_CHOSEN) {
                if (!one(map_.dma, flags.load() & DIR_TAKEN)) flags.fetch_and(~DIR_OPEN);
                state().fetch_and(u16(~DIR_CHOSEN));
            }
            pause_ms(10);
        }
        state().store(0);
    }

private:
    std::atomic_ref<u16> state() const { return std::atomic_ref<u16>(map_.state); }

    dirmap& map_;
    u32 rows_ = 0;
};
