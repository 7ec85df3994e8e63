// Which record a call means, held for its length.
#pragma once
#include <optional>
#include "../record/books.h"

// Null = the running screen, parent_screen = the one that opened it. Prompt 1 holds no data, save the rows of a list.
MMD* record_for(MMD* record, i32 number);

// Programs walk lines with "line <= how many there are", which would never end at the largest number.
inline u16 countable(u64 lines) { return u16(std::min<u64>(lines, 65534)); }

class Target
{
public:
    Target(MMD* record, i32 number) : record_(record_for(record, number))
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

private:
    MMD* record_;
    std::optional<books::Hold> hold_;
};
