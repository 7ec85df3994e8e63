// Pages of a screen, the pictures kept under menus that lie over it, and small questions about screens.
#include "internal.h"

constexpr u16 pages_remembered = 10, overlays = 10;

bool lists_page(const uchar* pages, u16 page)
{
    uchar number[8];
    sstob(i16(page), number, 7);
    for (std::string_view rest = ctext(pages).line(), own = ctext(number).line();;) {
        const size_t comma = rest.find(',');
        std::string_view one = rest.substr(0, comma);
        while (one.starts_with(' ')) one.remove_prefix(1);
        while (one.ends_with(' ')) one.remove_suffix(1);
        if (one == own) return true;
        if (comma == rest.npos) return false;
        rest.remove_prefix(comma + 1);
    }
}

static const uchar* pages_of(const PWS* pws, u16 prompt) { return fdget(pws->screenMMD, rec::screen::page, prompt); }

ushort ck_whichpage(ushort pmt)
{
    PWS* pws = krt_pws();
    const prompt_c* p = pmt <= pws->maxprompt ? record_of(pws, pmt) : nullptr;
    if (!p) return 0;
    if (p->page != 255) return p->page;
    const u16 now = page(0);
    return lists_page(pages_of(pws, pmt), now) ? now : u16(sbtos(pages_of(pws, pmt)));
}

void set_prompt_page(ushort pmt, ushort page)
{
    if (prompt_c* p = record_of(krt_pws(), pmt)) p->page = uchar(page);
}

ushort get_pmt_level(ushort pmt)
{
    const prompt_c* p = record_of(krt_pws(), pmt ? pmt : 1);
    return p ? p->level : 0;
}

static PWS* relative(PWS* pws, i16 which)
{
    switch (which) {
        case 1:
            return pws->childPWS;
        case -1:
            return pws->parentPWS;
        case -2:
            return pws->parentPWS ? pws->parentPWS->parentPWS.load() : nullptr;
        default:
            return pws;
    }
}

uchar* get_screen_name(i16 which)
{
    static uchar none[1];
    const PWS* pws = relative(krt_pws(), which);
    return pws && pws->screenMMD ? fdget(pws->screenMMD, rec::screen::name, 1) : none;
}

u32 get_rowcol(void)
{
    PWS* pws = krt_pws();
    const prompt_c* p = record_of(pws, pws->G_prompt);
    if (!p) return 0;
    if (!pws->G_fldlin) pws->G_fldlin = 1;
    return p->value_box.x;
}

void to_last_prompt(void)
{
    PWS* pws = krt_pws();
    if (!pws->last_prompt) return;
    if (pws->last_prompt == pws->G_prompt) {
        clear(pws->G_control, GC_STAY);
        pws->G_prompt = 1;
        pws->G_mouse_prompt = 0;
        return;
    }
    set(pws->G_control, GC_STAY | GC_LINE_BACK);
    pws->G_prompt = pws->last_prompt;
    pws->G_fldlin = pws->last_fldlin;
}

void popscreen(void)
{
    PWS* pws = krt_pws();
    set(pws->G_control, GC_LEAVE);
    pws->G_mouse_menu = 0;
    for (i32 key : {VK_CANCEL, VK_ESCAPE, VK_F9, VK_LBUTTON}) GetAsyncKeyState(key);  // earlier presses are forgotten
}

void push_ovl_screen(MMD* saved)
{
    PWS* pws = krt_pws();
    if (pws->G_submenu_level + 1 >= overlays) {
        pshpop(17, saved, 0, 0, 0, 0);
        return;
    }
    pws->ovl_screens[++pws->G_submenu_level] = saved;
}

void pop_ovl_screen(void)
{
    PWS* pws = krt_pws();
    if (pws->G_submenu_level < overlays)
        if (MMD* image = std::exchange(pws->ovl_screens[pws->G_submenu_level], nullptr)) pshpop(13, image, 0, 0, 0, 0);
    if (pws->G_submenu_level >= 2) --pws->G_submenu_level;
}

// A click on a scroll bar belongs to its list: the cursor goes back there.
void scrollbar_to_prompt(PWS* pws)
{
    const prompt_c* bar = record_of(pws, pws->scrollbar);
    if (!bar || !record_of(pws, bar->group)) return;
    const prompt_c* last = record_of(pws, pws->last_prompt);
    if (last && last->group == bar->group && pws->last_prompt != pws->scrollbar) {
        pws->G_prompt = pws->last_prompt;
        pws->G_fldlin = pws->last_fldlin;
    } else {
        pws->G_prompt = bar->group;
        pws->G_fldlin = u16(get_thumb_position(pws->scrollbar) + 1);
    }
    if (!(action(pws->G_prompt) & (PA_DISPLAY | PA_SKIP))) set(pws->G_control, GC_STAY | GC_LINE_BACK);
}

static PWS* with_window(PWS* pws, shared<PWS*> PWS::*next)
{
    while (pws && !pws->app_handle) pws = pws->*next;
    return pws;
}

static PWS* sibling_with_window(PWS* pws)
{
    for (PWS* p = gbl->firstPWS; p && pws->parentPWS; p = p->nextPWS)
        if (p != pws && p->parentPWS == pws->parentPWS && p->app_handle) return p;
    return nullptr;
}

// The window that the user thinks of next when this screen ends, 0 = none. The screen from which it was opened comes
// before others that were: after a list, its letters would fall into one of those.
HWND next_screen(PWS* pws)
{
    if (has(pws->G_12control, GC12_BEHIND)) return 0;  // the user has not seen it
    ChainLock chain;                                   // none of them is freed meanwhile
    PWS* next = with_window(pws->childPWS, &PWS::childPWS);
    if (!next) next = with_window(pws->parentPWS, &PWS::parentPWS);
    if (!next) next = sibling_with_window(pws);
    if (!next || !*next->ScreenName) next = gbl->prev_displayPWS;
    return next && next != pws ? next->app_handle.load() : 0;
}

namespace
{
class PageTurn
{
public:
    PageTurn(PWS* pws, u16 page) : pws(pws), page(page) {}
    void run();

private:
    PWS* pws;
    u16 page;

    bool lies_on(u16 prompt, u16 which) const;
    bool lies_here(u16 prompt) const { return lies_on(prompt, page); }
    void clean_up();
    void remember_old();
    void paint();
    void choose_prompt();
    bool same_column();
    void first_prompt();
};
}  // namespace

bool PageTurn::lies_on(u16 prompt, u16 which) const
{
    const prompt_c* p = record_of(pws, prompt);
    return p && (p->page == which || (p->page == 255 && lists_page(pages_of(pws, prompt), which)));
}

void PageTurn::clean_up()
{
    if (pws->clip_region) DeleteObject(std::exchange(pws->clip_region, 0));
    if (pws->hDC) SelectClipRgn(pws->hDC, 0);
    if (pws->big_prompt) shrink_big_prompt();
    if (pws->G_touch_bitmap) zap_bitmap();
    pws->G_big_pmtno = pws->G_still_lit = pws->G_is_big_pmt = pws->G_coupled_group = 0;
}

void PageTurn::remember_old()
{
    const u16 old = pws->G_sc_page;
    const prompt_c* p = record_of(pws, pws->G_prompt);
    if (!old || old > pages_remembered || !p || (p->page && !lies_on(pws->G_prompt, old))) return;
    if (p->action & (PA_DISPLAY | PA_LIST_ROW | PA_VANISHED)) return;  // nothing to come back to
    pws->pageprompt[old - 1] = pws->G_prompt;
    pws->pageline[old - 1] = pws->G_fldlin;
}

void PageTurn::paint()
{
    AtPrompt here(pws, pws->G_prompt, pws->G_fldlin);
    scr_disply(3);
}

// From a column of a list the cursor goes to the column nearest to it on the other page.
bool PageTurn::same_column()
{
    const prompt_c* from = record_of(pws, pws->G_prompt);
    if (!from || !from->group) return false;
    i32 nearest = INT32_MAX;
    u16 best = 0;
    for (u16 k = u16(from->group + 1); k < pws->maxprompt && pws->pmtrec[k + 1]->group == from->group; ++k) {
        const prompt_c& p = *pws->pmtrec[k];
        const i32 distance = std::abs(p.value_box.x - from->value_box.x);
        if (p.page != page || (p.action & (PA_DISPLAY | PA_LIST_ROW | PA_VANISHED)) || distance >= nearest) continue;
        nearest = distance;
        best = k;
    }
    if (!best) return false;
    pws->G_prompt = best;
    set(pws->G_control, GC_STAY);
    return true;
}

// Where people begin to read; the numbers of the prompts follow what programs know them by.
void PageTurn::first_prompt()
{
    const auto place = [](const prompt_c& p) { return std::pair(p.value_box.y, p.value_box.x); };
    u16 first = 0;
    for (u16 i = 1; i <= pws->maxprompt; ++i) {
        const prompt_c* p = record_of(pws, i);
        if (!p || (p->page && !lies_here(i)) || p->vanished == 1 ||
            (p->action & (PA_DISPLAY | PA_LIST_ROW | PA_SKIP | PA_VANISHED)))
            continue;
        if (!first || place(*p) < place(*pws->pmtrec[first])) first = i;
    }
    pws->G_prompt = first;
    pws->G_fldlin = 1;
    if (first)
        set(pws->G_control, GC_STAY);
    else
        pws->G_action = EXIT_ENTER;
}

void PageTurn::choose_prompt()
{
    if (page >= 1 && page <= pages_remembered) {
        if (same_column()) return;
        if (has(pws->G_control, GC_STAY) && lies_here(pws->G_prompt)) return;
        clear(pws->G_control, GC_STAY | GC_LINE_BACK);  // meant for the prompt that is left
        if (const u16 remembered = pws->pageprompt[page - 1]) {
            pws->G_prompt = remembered;
            pws->G_fldlin = std::max<u16>(pws->pageline[page - 1], 1);
            set(pws->G_control, GC_STAY);
        }
    }
    if (!has(pws->G_control, GC_STAY)) first_prompt();
}

void PageTurn::run()
{
    clean_up();
    page = std::clamp<u16>(page, 1, std::max<u16>(pws->G_sc_maxpages, 1));
    if (!pws->G_prompt) pws->G_prompt = 1;
    remember_old();
    if (pws->G_hlpmsgMMD) unhelp();
    DrawingLock drawing(pws);
    pws->G_sc_page = uchar(page);
    paint();
    pws->has_veneer = 1;
    choose_prompt();
    clear(pws->G_2control, GC2_PAINT_OFF);
}

void swap_page_3(ushort page)
{
    PWS* pws = krt_pws();
    if (gbl->quit == 3 || has(pws->G_9control, GC9_TEARDOWN)) return;
    PageTurn(pws, page).run();
}

void swap_page(ushort page) { swap_page_3(page); }
