// A walk through an index, over all records whose keys begin with the same values:
//     for (Walk entries(dbcur, gbl->tjix3[dbcur], u16(TJ_SALES), customer); const DMA entry : entries) ...
#pragma once
#include "data.h"
#include "text.h"

class Walk
{
public:
    template <class... Values>  // of the first columns: numbers in their own size, texts as they are typed
    Walk(u16 dbcur, MMD* index, const Values&... values)
        : dbcur_(dbcur), index_(index), columns_(index ? reinterpret_cast<const IXD*>(index->MMD_buf) : nullptr)
    {
        if (index) (add(values), ...);
        std::memcpy(wanted_, key_, size_);
    }
    Walk(const Walk&) = delete;

    // A column of the entry on which the walk stands; the first one is 0.
    template <class Value>
    Value column(u16 n) const
    {
        Value value{};
        std::memcpy(&value, key_ + columns_->place[n], std::min<size_t>(columns_->length[n], sizeof value));
        return value;
    }

    struct End {
    };
    struct Place {
        Walk& walk;
        DMA address;
        DMA operator*() const { return address; }
        void operator++() { address = walk.step(1); }
        bool operator!=(End) const { return address != 0; }
    };
    Place begin() { return {*this, step(0)}; }
    End end() const { return {}; }

private:
    void add(ctext text)
    {
        keytext(text, key_ + size_, columns_->length[column_]);
        next();
    }
    template <class Number>
    requires std::is_integral_v<Number>
    void add(Number number)
    {
        std::memcpy(key_ + size_, &number, std::min<size_t>(columns_->length[column_], sizeof number));
        next();
    }
    void next()
    {
        size_ = columns_->place[column_] + columns_->length[column_];
        ++column_;
    }
    DMA step(i32 way)
    {
        const DMA address = index_ ? ixstep(dbcur_, index_, key_, way) : 0;
        return address && !std::memcmp(key_, wanted_, size_) ? address : 0;
    }

    const u16 dbcur_;
    MMD* const index_;
    const IXD* const columns_;
    u16 column_ = 0;
    size_t size_ = 0;
    uchar key_[300] = {}, wanted_[300] = {};
};

// The first record with that text in the first column of its key, as people type numbers and IDs. 0 = none, also for an
// empty text.
inline DMA find_text(u16 dbcur, MMD* index, ctext text)
{
    uchar key[300] = {};
    if (index) keytext(text, key, reinterpret_cast<const IXD*>(index->MMD_buf)->length[0]);
    return ixexac(dbcur, index, key);
}
