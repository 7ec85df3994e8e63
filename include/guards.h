// What is taken gives itself back. These guards serve every library; after a trapped fault the platform layer
// frees lock words in their place, and records go with their workspace.
#pragma once
#include "workspace.h"

#pragma GCC visibility push(default)
extern "C" {
PWS* krt_pws(void);            // the calling thread's workspace; made when it has none
uchar* krt_result_text(void);  // the next of the thread's 32 result texts, 4,100 bytes
i16 lock_DC(PWS* pws);         // one try: 0 taken, -1 this thread has it already, 1 another thread has it
}
#pragma GCC visibility pop

// A record, index handle or buffer that is released at the end of its block.
class Record
{
public:
    Record() = default;
    explicit Record(MMD* record) : record_(record) {}
    Record(Record&& other) noexcept : record_(other.release()) {}
    Record& operator=(Record&& other) noexcept
    {
        if (this != &other) reset(other.release());
        return *this;
    }
    ~Record() { reset(); }
    void reset(MMD* record = nullptr)
    {
        if (record_) fremod(record_);
        record_ = record;
    }
    MMD* release() { return std::exchange(record_, nullptr); }
    MMD* get() const { return record_; }
    operator MMD*() const { return record_; }
    MMD* operator->() const { return record_; }

private:
    MMD* record_ = nullptr;
};

// A lock word, taken in rounds of 1 ms.
class LockWord
{
public:
    explicit LockWord(i32& word) : word_(&word)
    {
        while (pf_lock_try(word_) & 1) Sleep(1);
    }
    ~LockWord() { pf_lock_free(word_); }
    LockWord(const LockWord&) = delete;
    LockWord& operator=(const LockWord&) = delete;

private:
    i32* word_;
};

// The drawing lock of a workspace. Whoever holds it already goes on, and gives nothing back.
class DrawingLock
{
public:
    explicit DrawingLock(PWS* pws) : pws_(pws)
    {
        i16 result;
        while ((result = lock_DC(pws)) == 1) Sleep(1);
        took_ = result == 0 && is_mine();
    }
    ~DrawingLock() { release(); }
    void release()
    {
        if (!took_ || !is_mine()) return;
        took_ = false;
        pws_->DC_lock_id = 0;
        pf_lock_free(&pws_->DC_lock);
    }
    DrawingLock(const DrawingLock&) = delete;
    DrawingLock& operator=(const DrawingLock&) = delete;

private:
    bool is_mine() const { return pws_->DC_lock_id == GetCurrentThreadId(); }
    PWS* pws_;
    bool took_;
};

// Keeps a workspace alive while code works in it, also when that code ends in a fault.
inline void raise_use(PWS* pws)
{
    LockWord lock(gbl->in_use_lock);
    ++pws->in_use;
}
inline void lower_use(PWS* pws)
{
    LockWord lock(gbl->in_use_lock);
    --pws->in_use;
}
class InUse
{
public:
    explicit InUse(PWS* pws) : pws_(pws)
    {
        raise_use(pws);
        pf_hold(give_back, pws);
    }
    ~InUse()
    {
        pf_drop(pws_);
        lower_use(pws_);
    }
    InUse(const InUse&) = delete;
    InUse& operator=(const InUse&) = delete;

private:
    static void give_back(void* pws) { lower_use(static_cast<PWS*>(pws)); }
    PWS* pws_;
};

// A notice goes by itself. What was asked, or has just refused an entry, is still to be read.
inline u32 keeps_box(const PWS* pws)
{
    const MMD* const box = pws->G_hlpmsgMMD;
    return box && !box->MMD_age ? GC2_KEEP_HELP : 0;
}

// Sets (or clears) bits of a control word for one call and puts back just those bits: other threads change others.
class WithBits
{
public:
    WithBits(control_word& word, u32 bits, bool on = true) : word_(word), bits_(bits)
    {
        old_ = (on ? word_.fetch_or(bits) : word_.fetch_and(~bits)) & bits;
    }
    ~WithBits()
    {
        word_.fetch_or(old_);
        word_.fetch_and(~(bits_ & ~old_));
    }
    WithBits(const WithBits&) = delete;
    WithBits& operator=(const WithBits&) = delete;

private:
    control_word& word_;
    u32 bits_, old_;
};

// Works on another prompt and line for one call; both are implicit arguments of most services.
class AtPrompt
{
public:
    AtPrompt(PWS* pws, u16 prompt, u16 line) : pws_(pws), prompt_(pws->G_prompt), line_(pws->G_fldlin)
    {
        pws->G_prompt = prompt;
        pws->G_fldlin = line;
    }
    ~AtPrompt()
    {
        pws_->G_prompt = prompt_;
        pws_->G_fldlin = line_;
    }
    AtPrompt(const AtPrompt&) = delete;
    AtPrompt& operator=(const AtPrompt&) = delete;

private:
    PWS* pws_;
    u16 prompt_, line_;
};

// Puts a value aside for one call.
template <class T>
class Keep
{
public:
    explicit Keep(T& place) : place_(place), value_(place) {}
    Keep(T& place, T value) : Keep(place) { place = value; }
    ~Keep() { place_ = value_; }
    Keep(const Keep&) = delete;
    Keep& operator=(const Keep&) = delete;

private:
    T& place_;
    T value_;
};
