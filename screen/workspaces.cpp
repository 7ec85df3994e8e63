// Every thread works for one workspace, the state of one running screen. A registry in GBL says which; each thread
// remembers its own entry until anybody changes the registry, so that the question costs next to nothing.
#include "internal.h"
#include "get.h"
#include "print.h"

constexpr u32 registry_size = 500;  // the last slot is left for the end mark
constexpr u32 registry_end = 0xFFFFFFFF;
constexpr i16 passes_to_live = 10;
constexpr u32 many_workspaces = 100;
static PWS* const nobody = reinterpret_cast<PWS*>(-1);

static i32 pws_lock;       // the chain of workspaces
static i32 registry_lock;  // registry and trace table; a leaf, so that no lookup ever waits for a clean-up
static std::atomic<u32> registry_age{1};

namespace
{
struct Binding {  // asked for with every field that is read, so it has nothing to clean up
    u32 age;
    PWS* pws;
};
struct Entry {
    bool is_made = false;
    PWS* root = nullptr;  // made because the thread had none; in use for as long as the thread lives
    ~Entry();             // a thread that ends leaves none behind
};
}  // namespace
[[gnu::tls_model("initial-exec")]] static constinit thread_local Binding bound = {};
static thread_local Entry own;

void krt_lock_threads(ushort on)
{
    if (!on) return pf_lock_free(&registry_lock);
    while (pf_lock_try(&registry_lock) & 1) Sleep(1);
}

ChainLock::ChainLock() : lock_(pws_lock) {}

static i16 use_of(const PWS* pws)
{
    LockWord lock(gbl->in_use_lock);
    return pws->in_use;
}

static krt_trace* my_trace()
{
    return gbl->tls_trace_handle ? static_cast<krt_trace*>(TlsGetValue(gbl->tls_trace_handle)) : nullptr;
}

static void note_in_trace(PWS* pws)
{
    LockWord lock(registry_lock);
    if (krt_trace* trace = my_trace()) trace->pws = pws;
}

static u32 bindings()
{
    u32 n = 0;
    while (n < registry_size - 1 && gbl->threadID[n] != registry_end) ++n;
    return n;
}

// Takes out the calling thread's entry and all those of one workspace. Later entries move up.
static bool remove_thread_pws(const PWS* pws)
{
    const u32 me = GetCurrentThreadId();
    LockWord lock(registry_lock);
    const u32 n = bindings();
    u32 kept = 0;
    for (u32 i = 0; i < n; ++i) {
        if (gbl->threadID[i] == me || (pws && gbl->threadPWS[i] == pws)) continue;
        gbl->threadID[kept] = gbl->threadID[i];
        gbl->threadPWS[kept++] = gbl->threadPWS[i];
    }
    gbl->threadID[kept] = registry_end;
    if (kept != n) ++registry_age;
    return kept != n;
}

Entry::~Entry()
{
    if (!gbl) return;
    remove_thread_pws(nullptr);
    if (root) lower_use(root);
}

static PWS* own_root()
{
    if (own.root)
        PutPWS(own.root);
    else {
        PWS* root = CreatePWS(nullptr);
        raise_use(root);
        own.root = root;
    }
    return own.root;
}

[[gnu::noinline]] static PWS* look_up_binding(u32 age)
{
    const u32 me = GetCurrentThreadId();
    LockWord lock(registry_lock);
    const auto end = gbl->threadID + bindings(), mine = std::find(gbl->threadID, end, me);
    bound.pws = mine == end ? nullptr : gbl->threadPWS[mine - gbl->threadID];
    bound.age = age;
    return bound.pws;
}

// The calling thread's workspace, null when it has none.
static PWS* find_binding()
{
    const u32 age = registry_age;
    return bound.pws && bound.age == age ? bound.pws : look_up_binding(age);
}

PWS* krt_pws(void)
{
    PWS* pws = find_binding();
    return pws ? pws : own_root();
}

void PutPWS(PWS* pws)
{
    if (pws == nobody) pws = nullptr;
    bool full = false;
    if (pws) {
        const u32 me = GetCurrentThreadId();
        LockWord lock(registry_lock);
        const u32 n = bindings();
        u32 i = 0;
        while (i < n && gbl->threadID[i] != me) ++i;
        full = i == registry_size - 1;
        if (!full) {
            gbl->threadPWS[i] = pws;
            if (i == n) {
                gbl->threadID[i] = me;
                gbl->threadID[i + 1] = registry_end;
            }
        }
        own.is_made = true;
        bound.age = registry_age;
        bound.pws = pws;
    }
    note_in_trace(pws);
    if (full) message(MSGF_LOG, "PWS thread array full");
}

namespace
{
struct Block {
    void* PWS::*member;
    void (*make)();
};
}  // namespace

// The libraries' blocks in a workspace, in the order in which they are made.
template <class T>
static constexpr Block block(T* PWS::*member, void (*make)())
{
    return {reinterpret_cast<void * PWS::*>(member), make};
}
static const Block blocks[] = {
    block(&PWS::dbs, ini_G_datastore), block(&PWS::gets, ini_G_get),        block(&PWS::inps, ini_G_keyentry),
    block(&PWS::ixs, ini_G_index),     block(&PWS::ptrs, ini_G_printers),   block(&PWS::rcds, ini_G_record),
    block(&PWS::sios, ini_G_seqfiles), block(&PWS::trs, ini_G_txjournal),   block(&PWS::gls, ini_G_acctchart),
    block(&PWS::ers, ini_G_error),     block(&PWS::Seedfind, ini_seedfind),
};

// A child starts with copies of its parent's blocks, on its own heap so that they go with it.
static void inherit_pws(const PWS* parent, PWS* child)
{
    if (parent->G_dbapl < 23) child->G_dbapl = parent->G_dbapl;
    if (!gbl->ExecuteIniFunc) return;
    for (const Block& b : blocks) {
        const void* source = parent->*b.member;
        if (!source) {
            b.make();
            continue;
        }
        u64 size = 0;  // a screen may work on a block of the one that opened it
        for (const PWS* owner = parent; owner && !size; owner = owner->parentPWS)
            size = pf_heap_size(owner->heap_handle, source);
        if (!size) {
            b.make();
            continue;
        }
        void* copy = HeapAlloc(child->heap_handle, HEAP_ZERO_MEMORY, size);
        cpbuf(source, copy, int(size));
        child->*b.member = copy;
    }
    if (child->inps) child->inps->editing = 0;  // what is being typed is typed there
    if (child->ptrs) {                          // open records and the printer stay with the parent
        child->ptrs->cur_MMD = child->ptrs->info_MMD = nullptr;
        child->ptrs->printer = 0;
        child->ptrs->landscape_req = 0;  // of a report that runs there
        child->ptrs->info = nullptr;
    }
}

static i64 seconds_since_cleanup()
{
    const i64 since = gbl->time_seconds - std::atomic_ref(gbl->last_cleanup_time).load();
    return since < 0 ? 3600 : since;  // the clock was set back: nobody knows, so it is due
}

PWS* CreatePWS(PWS* parent)
{
    if (seconds_since_cleanup() > 60) {
        std::atomic_ref(gbl->last_cleanup_time).store(gbl->time_seconds - 5);
        CleanupPWS();
    }
    OwnerLock lock(pws_lock);
    auto* pws =
        static_cast<PWS*>(HeapAlloc(gbl->heap_handle, HEAP_GENERATE_EXCEPTIONS | HEAP_ZERO_MEMORY, sizeof(PWS)));
    PutPWS(pws);
    pws->heap_handle = HeapCreate(HEAP_GENERATE_EXCEPTIONS, 5000, 0);
    pws->cleanup_grace = passes_to_live;
    if (parent)
        inherit_pws(parent, pws);
    else if (gbl->ExecuteIniFunc) {
        gbl->ExecuteIniFunc = 0;
        for (const Block& b : blocks) b.make();
        gbl->ExecuteIniFunc = 1;
    }
    pws->G_patd = gbl->G_patd;
    pws->G_patp = gbl->G_patp;
    pws->G_mskd = gbl->G_mskd;
    pws->G_mskp = gbl->G_mskp;
    pws->nextPWS = gbl->firstPWS;
    gbl->firstPWS = pws;
    pws->parentPWS = parent;
    if (parent) parent->childPWS = pws;
    return pws;
}

static bool in_chain(const PWS* pws)
{
    for (const PWS* p = gbl->firstPWS; p; p = p->nextPWS)
        if (p == pws) return true;
    return false;
}

static void drop_dead_relatives(PWS* pws)
{
    if (pws->parentPWS && !in_chain(pws->parentPWS)) pws->parentPWS = nullptr;
    if (pws->childPWS && !in_chain(pws->childPWS)) pws->childPWS = nullptr;
}

static void forget(shared<PWS*>& place, PWS* pws) { place.compare_exchange_strong(pws, nullptr); }

static void forget_everywhere(PWS* pws)
{
    for (PWS* p = gbl->firstPWS; p; p = p->nextPWS) {
        forget(p->parentPWS, pws);
        forget(p->childPWS, pws);
        forget(p->pass_keyentry_toPWS, pws);
    }
    forget(gbl->prev_displayPWS, pws);
    forget(gbl->cur_displayPWS, pws);
    forget(gbl->fullscreenPWS, pws);
    forget(gbl->win_commandPWS, pws);
}

static void release_records(const PWS* pws)
{
    for (MMD* m = gbl->G_MMD_base; m && m < gbl->G_MMD_base + 10000; ++m) {
        if (m->MMD_PWS != pws || !m->MMD_buf) continue;
        if (m->MMD_flag & MMDF_DRAWING) {
            HANDLE drawing;
            cpbuf(m->MMD_buf, &drawing, sizeof drawing);
            DeleteObject(drawing);
        }
        m->MMD_flag = 0;
        fremod(m);
    }
}

static void forget_in_traces(const PWS* pws)
{
    LockWord lock(registry_lock);
    for (void* t : gbl->trace_table)
        if (auto* trace = static_cast<krt_trace*>(t); trace && trace->pws == pws) trace->pws = nullptr;
}

// Nobody reaches the workspace any more. False = it could not be freed.
static bool destroy_pws(PWS* pws)
{
    PutPWS(pws);  // the libraries below clean up the workspace of the calling thread
    release_prompt_tools();
    HeapFree(pws->heap_handle, 0, std::exchange(pws->G_auto_buf, nullptr));
    release_records(pws);
    WarnPWSLockSet();  // numbering locks hang on no record
    forget_in_traces(pws);
    remove_thread_pws(pws);
    PutPWS(nullptr);
    return HeapDestroy(std::exchange(pws->heap_handle, 0)) && HeapFree(gbl->heap_handle, 0, pws);
}

static bool is_idle(PWS* pws)
{
    const PWS* parent = pws->parentPWS;
    return pws->cleanup_grace <= 0 && pws->heap_handle && !pws->childPWS && !pws->app_handle &&
           (gbl->quit == 0 || gbl->quit == 3) && gbl->win_commandPWS != pws &&
           !(parent && use_of(parent) > 0 && parent->childPWS == pws);
}

namespace
{
// Idle workspaces leave the chain under its lock, but are freed after it: the host and the libraries that take part
// have locks and threads of their own.
class Cleanup
{
public:
    void run();

private:
    std::vector<PWS*> idle;
    bool miscounted = false, too_many = false;

    u32 pass();
    void free_idle();
};
}  // namespace

u32 Cleanup::pass()
{
    u32 seen = 0;
    PWS** link = &gbl->firstPWS;
    while (PWS* pws = *link) {
        const i16 users = use_of(pws);
        if (users > 100) {  // no screen has that many: a count went wrong
            LockWord lock(gbl->in_use_lock);
            pws->in_use = 1;
            miscounted = true;
        }
        if (users <= 0) {
            drop_dead_relatives(pws);
            if (is_idle(pws)) {
                set(pws->G_10control, GC10_FREEING);
                idle.push_back(pws);
                *link = pws->nextPWS;
                continue;
            }
            ++seen;
            if (pws->cleanup_grace > 0) --pws->cleanup_grace;
        }
        link = &pws->nextPWS;
    }
    return seen;
}

// Whoever had found a workspace just before has raised its use count by now: it goes back into the chain.
void Cleanup::free_idle()
{
    Sleep(1);
    {
        OwnerLock lock(pws_lock);
        std::erase_if(idle, [](PWS* pws) {
            if (use_of(pws) <= 0) return false;
            clear(pws->G_10control, GC10_FREEING);
            pws->nextPWS = gbl->firstPWS;
            gbl->firstPWS = pws;
            return true;
        });
        for (PWS* pws : idle) forget_everywhere(pws);
    }
    u16 later = 0;
    for (PWS* pws : idle) {
        delete_PWS_from_window(pws, later);
        later = 1;
        if (!destroy_pws(pws)) message(MSGF_LOG | MSGF_GO_ON, "HeapFree memory error.");
    }
}

void Cleanup::run()
{
    {
        OwnerLock lock(pws_lock);
        if (seconds_since_cleanup() <= 2) return;
        for (int n = 0; n <= passes_to_live; ++n) {
            const u32 seen = pass();
            std::atomic_ref(gbl->last_cleanup_time).store(gbl->time_seconds);
            too_many = seen > many_workspaces;
            if (!too_many) break;  // else a clerk who has opened a hundred lists in a few seconds is told to leave
        }
    }
    if (!idle.empty()) {
        PWS* before = find_binding();
        free_idle();
        if (before && std::find(idle.begin(), idle.end(), before) == idle.end()) PutPWS(before);
    }
    static std::atomic<bool> many_pws_warned;
    if (miscounted) message(MSGF_SERIOUS | MSGF_LOG, "PWS use count >100");
    if (too_many && !many_pws_warned.exchange(true))
        message(MSGF_SERIOUS | MSGF_LOG, "More than 100 active PWS structs. Exit Varno now.");
}

void CleanupPWS(void)
{
    if (seconds_since_cleanup() <= 2 || (pf_lock_try(&gbl->destroyPWS_lock) & 1)) return;
    Cleanup().run();
    pf_lock_free(&gbl->destroyPWS_lock);
}
