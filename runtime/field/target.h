// Which record a call means, held for its length.
#pragma once
#include <optional>
#include "../record/books.h"

// Null = the running screen, parent_screen = the one that opened it. Prompt 1 holds no data, save the rows of a list.
MMD* record_of_screen(const MMD* which, i32 number);
inline MMD* record_for(MMD* record, i32 number)
{
    if (!record || record == parent_screen) record = record_of_screen(record, number);
    return record && record->MMD_buf && record->MMD_core->kind != books::Kind::index ? record : nullptr;
}

// Programs walk lines with "line <= how many there are", which would never end at the largest number.
inline u16 countable(u64 lines) { return u16(std::min<u64>(lines, 65534)); }

class Target
{
public:
    [[gnu::always_inline]] Target(MMD* record, i32 number) : record_(record_for(record, number)), is_screens_(!record)
    {
        if (!record_) return;
        hold_.emplace(record_->MMD_core);
        if (!record_->MMD_buf) {  // released meanwhile
            hold_.reset();
            record_ = nullptr;
            return;
        }
        // Buffers are filled by their owners, so what stands in them is looked through each time.
        if (record_->MMD_core->kind == books::Kind::buffer && record_->MMD_RCD->RCD_siz &&
            !image::sound(record_->MMD_buf, record_->MMD_core->room))
            record_ = nullptr;
    }
    explicit operator bool() const { return record_; }
    MMD* get() const { return record_; }
    uchar* bytes() const { return record_->MMD_buf; }
    RCD& rcd() const { return *record_->MMD_RCD; }
    bool empty() const { return !rcd().RCD_siz; }
    bool is_screens() const { return is_screens_; }  // the values of the running screen

private:
    MMD* record_;
    bool is_screens_;
    std::optional<books::Hold> hold_;
};

// Found before, or looked for from the beginning.
[[gnu::always_inline]] inline image::Element find_element(const Target& record, u8 kind, u16 number)
{
    if (record.empty()) return {u32(sizeof(RCD)), 0, false};
    krt_core* const core = record.get()->MMD_core;
    if (core->kind != books::Kind::record) return image::find(record.bytes(), kind, number);
    books::Places* const places = core->places;
    if (places)
        if (const auto* known = places->find(kind, number))
            return image::find(record.bytes(), kind, number, known->element);
    const u32 order = image::order(kind, number);
    // Programs go through a record from its first field on.
    u32 from = order >= core->near.order ? core->near.place : 0;
    if (!from && places && kind == image::relation) {
        if (!places->relations) places->relations = image::find(record.bytes(), image::relation, 0).place;
        from = places->relations;
    }
    const image::Element element = image::find(record.bytes(), kind, number, from);
    core->near = {element.place, order};
    if (places) places->keep(kind, number, element);
    return element;
}
