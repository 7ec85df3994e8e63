// The page that a report writes on: its size in lines and characters, and how large these are on the device.
#include "internal.h"

void close_file(HANDLE& file)
{
    if (is_open(file)) CloseHandle(file);
    file = INVALID_HANDLE;
}

void free_drawing(PWS* pws)
{
    if (pws->DC_lock_id != GetCurrentThreadId()) return;
    pws->DC_lock_id = 0;
    pf_lock_free(&pws->DC_lock);
}

// ---- the buffers

static void renew(MMD*& block, u32 bytes)
{
    fremod(block);
    block = getmod(bytes);
}

// Pages that were spooled have the old size: they go out first.
void build_page(Report& p, u32 lines, u32 width)
{
    run_static& r = p.r;
    if (p.is_print_thread()) return;  // the report may be writing its next page right now
    wait_for_pages(p);
    r.pg_lines = u16(std::min(lines ? lines : 66u, most_lines));
    r.pg_width = u16(std::min(width ? width : 132u, most_width));
    r.pg_started = 0;
    const bool is_built = r.pg_MMD && r.rd_MMD && r.wk1_MMD && r.wk2_MMD;
    if (is_built && r.built_lines == r.pg_lines && r.built_width == r.pg_width) return;
    r.built_lines = r.pg_lines;
    r.built_width = r.pg_width;
    renew(r.pg_MMD, r.pg_width * (r.pg_lines + lines_below) + 16);
    renew(r.rd_MMD, r.pg_width * window_lines + 16);
    renew(r.wk1_MMD, r.pg_width + 4000);
    renew(r.wk2_MMD, r.pg_width + 4000);
    r.pg_buf = r.pg_MMD ? r.pg_MMD->MMD_buf : nullptr;
    r.rd_buf = r.rd_MMD ? r.rd_MMD->MMD_buf : nullptr;
    if (r.pg_buf && r.rd_buf && r.wk1_MMD && r.wk2_MMD) return;
    fremod(std::exchange(r.wk1_MMD, nullptr));  // without it nothing is printed
    r.ptr_abort = abandoned_by_fault;
}

void pagesize()
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    build_page(p, p.env.pg_length, p.env.pg_wide);
}

void get_pagesize(u32* length, u32* width)
{
    const run_static* r = krt_pws()->stt;
    if (!r) return;
    *length = r->pg_lines;
    *width = r->pg_width;
}

void set_orig_pagesize()
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    p.env.pg_length = p.r.pg_lines = p.r.base_lines;
    p.env.pg_wide = p.r.pg_width = p.r.base_width;
    p.env.ftr_line = p.r.pg_bottom = p.r.base_bottom;
}

// Sizes as reports and printers give them, in hundredths of a line or character.
static u32 hundredths_of_lines(u32 l) { return l < 100 ? l * 100 : l > 30000 ? l * 6 / 100 : l; }
static u32 hundredths_of_characters(u32 w) { return w <= 1500 ? w * 100 : w; }

enum { def_name = 1, def_length = 5, def_width = 6, def_font = 7, def_font_size = 8 };  // a printer's definition

static u32 take_or_put(MMD* definition, i32 field, u32 value)
{
    if (!definition) return value;
    if (!value) return u32(std::max(sbtol(fdget(definition, field, 1)), 0));
    fdputf(definition, field, 1, sltob(i32(value)));
    return value;
}

void set_pagesize(u32 l, u32 w)
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    pg_env& env = p.env;
    MMD* definition = pws->ptrs ? pws->ptrs->cur_MMD : nullptr;
    l = take_or_put(definition, def_length, hundredths_of_lines(l));
    w = take_or_put(definition, def_width, hundredths_of_characters(w));

    if (l && l == env.ftr_line * 100u) r.pg_bottom = u16(l / 100);
    if (l == r.pg_lines * 100u && w == r.pg_width * 100u) return;
    r.pg_bottom = std::min(r.pg_bottom, r.pg_lines);
    const u32 footer = r.pg_bottom ? r.pg_lines - r.pg_bottom : r.base_ftr;
    u32 lines = l / 100;
    if (!l) {
        if (!r.base_lines) r.base_lines = 66;
        if (!r.base_bottom) r.base_bottom = 56;
        lines = r.base_lines;
    }
    env.pg_length = u16(std::min(lines, most_lines));
    env.ftr_line = u16(env.pg_length - std::min<u32>(footer, env.pg_length));
    if (!w)
        env.pg_wide = r.base_width;
    else if (w > r.pg_width * 100u)
        env.pg_wide = u16(std::min(w / 100, most_width));
    else
        env.pg_wide = r.pg_width, w = r.pg_width * 100u;

    uchar name[200] = {};
    if (definition) {
        cpn(fdget(definition, def_name, 1), name, 199);
        if (const ctext font = fdget(definition, def_font, 1); *font)
            cpn(font, reinterpret_cast<uchar*>(env.pg_font), 31);
        if (const i32 size = sbtol(fdget(definition, def_font_size, 1)); size > 0) env.pg_font_size = u16(size);
    }
    if (p.on_printer() && r.doc_open) {
        wait_for_pages(p);
        end_document(p);
    }
    ptr_set_pagesize(l, w);
    const u32 attributes = pws->G_printer_attributes;
    ptr_select(name, 16, 0, 0);
    pagesize();
    r.pg_bottom = env.ftr_line;
    pws->G_printer_attributes = attributes;
}

// ---- the start of a report

void begin_table(run_static& r)
{
    const auto clear = [](auto& list) { std::fill(std::begin(list), std::end(list), 0); };
    clear(r.csv_start), clear(r.csv_width);
    clear(r.col_pos), clear(r.col_start), clear(r.col_width), clear(r.col_kind), clear(r.col_span), clear(r.col_rank);
    r.col_frozen = next_table;
}

void forget_columns(run_static& r)
{
    begin_table(r);
    r.col_frozen = no_table;
    r.csv_probe = r.to_csv != 0;
    r.table_heads = 0;
}

void ini_report()
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    r.rpt_restart = 1;
    r.ptr_abort = 0;
    r.goto_page = r.hdr_done = r.ftr_done = r.last_page = 0;
    r.spool_lines = 0;
    r.spool_complete = 0;
    if (r.rsp_prompt && r.rsp_prompt <= pws->maxprompt && pws->pmtrec[r.rsp_prompt])
        pws->pmtrec[r.rsp_prompt]->topline = 0;  // the area shows the report from its start
    p.env.rpt_end = 0;
    p.env.col = p.env.line = 0;
    p.env.page = 1;
    r.view_col = r.keep_texts = 0;
    forget_columns(r);
    pws->G_3control |= GC3_PRINTER_METRICS;
    pws->G_ptr_font_sel = pws->G_mptr_font_sel = 0;
}

// ---- measures

// A window that is changing its size has no pixels for a moment; half way a fresh context is asked for.
u32 screen_dots(PWS* pws, i32 which)
{
    constexpr int tries = 20;
    for (int i = 0; i < tries; ++i) {
        const HDC dc = pws->screenDC ? pws->screenDC : pws->hDC;
        if (const i32 dots = dc ? GetDeviceCaps(dc, which) : 0; dots > 0) return u32(dots);
        if (!pws->app_handle) break;
        if (i == tries / 2 - 1) get_new_dc(pws);
        Sleep(1);
    }
    return 96;
}

u32 printer_dots(const PWS* pws, i32 which)
{
    const i32 dots = GetDeviceCaps(pws->G_printerDC, which);
    return dots > 0 ? u32(dots) : 600;
}

void get_cpi_lpi(ushort* cpi, ushort* lpi)
{
    const PWS* pws = krt_pws();
    const u32 a = pws->G_printer_attributes;
    *lpi = a & PTR_LPI_8 ? 8 : a & PTR_LPI_10 ? 10 : pws->G_printer_lpi ? pws->G_printer_lpi : 6;
    *cpi = a & PTR_CPI_12         ? 12
           : a & PTR_CPI_15       ? 15
           : a & PTR_CPI_17       ? 17
           : pws->G_printer_pitch ? pws->G_printer_pitch
                                  : 10;
}

// Texts give positions in units with two decimals; these are the pixels of a unit, times 100.
void measure_units(Report& p)
{
    PWS* pws = p.pws;
    const run_static& r = p.r;
    const u32 flags = p.env.pg_flags;
    const auto units = [&](u32 across, u32 down, u32 otherwise) {
        pws->G_horz_pix_cvt = across ? across : otherwise;
        if (flags & PG_UNITS_DOWN) pws->G_vert_pix_cvt = down;
        pws->G_4control |= GC4_PRINT_UNITS;
    };
    if (flags & PG_INCHES) return units(r.ppi * 100u, u32(r.dev_line) * r.lpi * 100, 7200);
    if (flags & PG_MILLIMETRES) return units(r.ppi * 1000u / 254, u32(r.dev_line) * r.lpi * 1000 / 254, 283);
    pws->G_horz_pix_cvt = r.cpi && r.ppi ? r.ppi * 100u / r.cpi : 720;
    pws->G_vert_pix_cvt = r.dev_line * 100u;
    pws->G_4control &= ~GC4_PRINT_UNITS;
}

void measure_device(Report& p)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    get_cpi_lpi(&r.cpi, &r.lpi);
    if (r.to_file) {
        r.dev_line = r.view_line_h;
        r.ppi = u16(screen_dots(pws, LOGPIXELSX));
    } else if (p.on_printer()) {
        r.dev_line = u16(printer_dots(pws, LOGPIXELSY) / r.lpi);
        r.ppi = u16(printer_dots(pws, LOGPIXELSX));
    } else {
        r.dev_line = r.view_line_h;
        r.ppi = u16(screen_dots(pws, LOGPIXELSX) * (r.zoom ? r.zoom : 100) / 100);
    }
    if (!r.ppi) r.ppi = 96;
    measure_units(p);
}

// The prompts that show a report on its screen; printing needs none.
static void find_report_area(Report& p)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    if (!pws->screenMMD || !pws->maxprompt) return;
    {
        const WithBits quiet(pws->G_control, GC_QUIET);
        r.rsp_prompt = pws->G_p_RSP = pmtlbl("@r");
        r.rst_prompt = pws->G_p_RST = pmtlbl("@s");
    }
    r.view_step = 8;
    if (!r.rsp_prompt || !pws->G_horz_pix_cvt) return;
    const AtPrompt area(pws, r.rsp_prompt, pws->G_fldlin);
    pcoord label{}, value{};
    peekscreenarrays(&label, &value);
    r.view_cols = u16(value.w * 100u / pws->G_horz_pix_cvt);
}

static void show_font_in_area(Report& p)
{
    enum { value_face = 66, value_size = 67 };  // of a prompt in the screen's record
    PWS* pws = p.pws;
    const uchar* size = sstob(i16(p.env.pg_font_size));
    if (!p.r.to_screen || !p.r.rsp_prompt) return;
    const u16 area = p.r.rsp_prompt;
    if (!cmpbn(fdget(pws->screenMMD, value_face, area), p.env.pg_font) &&
        !cmpb(fdget(pws->screenMMD, value_size, area), size))
        return;
    for (const u16 prompt : {area, p.r.rst_prompt}) {
        if (!prompt) continue;
        fdputf(pws->screenMMD, value_face, prompt, p.env.pg_font);
        fdputf(pws->screenMMD, value_size, prompt, size);
        const AtPrompt here(pws, prompt, pws->G_fldlin);
        pokescreenarrays(pws->screenMMD);
    }
}

// Not while another thread paints the whole screen, from its first prompt on.
static bool is_at_first_prompt(const PWS* pws) { return pws->G_prompt == 1 && !pws->repaint_prompt; }

void refresh_layout(PWS* pws)
{
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    pg_env& env = p.env;
    r.page_flags = env.pg_flags;
    r.fit_page = !r.to_file && ((pws->G_printer_attributes & PTR_FIT) || r.fit_request);
    r.attr_4000 = (pws->G_printer_attributes & PTR_ONE_PASS) != 0;
    r.condensed = 0;
    measure_device(p);
    find_report_area(p);

    r.text_layout = is_at_first_prompt(pws) || (env.pg_flags & PG_PLAIN);
    if (r.text_layout) pws->G_printer_attributes |= PTR_PLAIN;
    auto* font = reinterpret_cast<uchar*>(env.pg_font);
    if (!*font || r.text_layout)
        cpn("ARIAL", font, 31);
    else
        ucl(font);
    cpn(font, reinterpret_cast<uchar*>(r.dev_face), 39);
    if (!env.pg_font_size) env.pg_font_size = 12;
    show_font_in_area(p);
    if (r.text_layout || !cmpbn(font, "COURIER NEW"))
        pws->G_printer_attributes |= PTR_FIXED;
    else
        pws->G_printer_attributes &= ~PTR_FIXED;
}

ushort get_pix_per_unit(ushort unit)
{
    PWS* pws = krt_pws();
    const auto answer = [unit](u32 ppi, u32 cpi) {
        return u16(unit == 0 ? ppi / cpi : unit == 1 ? ppi : ppi * 10 / 254);
    };
    run_static* r = pws->stt;
    if (!r) return answer(screen_dots(pws, LOGPIXELSX), 10);
    if (r->to_printer && pws->G_printerDC)
        r->ppi = u16(printer_dots(pws, LOGPIXELSX));
    else
        r->ppi = u16(screen_dots(pws, LOGPIXELSX) * (r->zoom ? r->zoom : 100) / 100);
    if (!unit) {
        u16 lpi;
        get_cpi_lpi(&r->cpi, &lpi);
    }
    return answer(r->ppi, std::max<u32>(r->cpi, 1));
}

// Width in the report's font, in hundredths of its unit.
u32 len_text(ctext text)
{
    PWS* pws = krt_pws();
    uchar face[32];
    ushort size;
    get_report_font(face, &size);
    run_static* r = pws->stt;
    const bool on_paper = r && r->to_printer;
    i32 width;
    {
        const AtPrompt area(pws, pws->G_p_RSP ? pws->G_p_RSP : pws->G_prompt, pws->G_fldlin);
        width = measure_text(on_paper ? 2 : 1, text, face, 0, size, 0);
    }
    u32 ppi = r ? r->ppi : 0;
    if (!ppi) {
        ppi = on_paper && pws->G_printerDC ? printer_dots(pws, LOGPIXELSX) : screen_dots(pws, LOGPIXELSX);
        if (r) {
            if (!on_paper && r->zoom) ppi = ppi * r->zoom / 100;
            r->ppi = u16(ppi);
        }
    }
    const u32 flags = has_report(pws) ? Report(pws).env.pg_flags : 0, a = pws->G_printer_attributes;
    const u32 cpi = a & PTR_CPI_12 ? 12 : a & PTR_CPI_15 ? 15 : a & PTR_CPI_17 ? 17 : 10;
    const u32 unit = flags & PG_INCHES ? ppi : flags & PG_MILLIMETRES ? ppi * 100 / 254 : ppi * 100 / cpi;
    return unit ? u32(i64(std::max(width, 0)) * 10000 / unit) : 0;
}

// ---- what reports ask and set

void set_fit_to_page(ushort fit)
{
    PWS* pws = krt_pws();
    if (fit)
        pws->G_printer_attributes |= PTR_FIT;
    else
        pws->G_printer_attributes &= ~PTR_FIT;
    if (pws->stt) pws->stt->fit_request = pws->stt->fit_page = fit != 0;
}

void set_txt_y(ushort y) { krt_pws()->G_report_txt_y = y; }

void get_report_font(uchar* face, ushort* size)
{
    PWS* pws = krt_pws();
    const bool running = has_report(pws);
    cpn(running ? ctext(Report(pws).env.pg_font) : ctext("ARIAL"), face, 31);
    *size = running ? Report(pws).env.pg_font_size : 12;
}

void set_report_font(ctext face, ushort size, ctext printer)
{
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    Report p(pws);
    if (*face) {
        cpn(face, reinterpret_cast<uchar*>(p.env.pg_font), 31);
        cpn(face, reinterpret_cast<uchar*>(p.r.dev_face), 39);
    }
    if (size) p.env.pg_font_size = p.r.dev_font_size = size;
    if (*printer) cpn(printer, reinterpret_cast<uchar*>(p.r.ptr_name), 63);
}

void get_pg_env_font(uchar* out)
{
    nulls(out, 60);
    PWS* pws = krt_pws();
    if (!has_report(pws)) return;
    const pg_env& env = Report(pws).env;
    std::memcpy(out, &env.page, 4);
    std::memcpy(out + 4, &env.pg_flags, 2);
    std::memcpy(out + 6, &env.pg_font_size, 2);
    cpn(env.pg_font, out + 8, 31);
}

uchar* get_current_printer_name()
{
    static uchar none[1];
    run_static* r = krt_pws()->stt;
    return r ? reinterpret_cast<uchar*>(r->ptr_name) : (none[0] = 0, none);
}

ushort is_printer_selected()
{
    const PWS* pws = krt_pws();
    return pws->stt && pws->stt->to_printer && pws->G_printerDC;
}

void reset_printer()
{
    uchar current[201] = {};
    ptr_select(current, 16, 0, 0);
}

// Half a code would be printed as text, or open another record: the text then has no link at all.
static void link_code(uchar* out, const std::string& code) { cpn(code.size() > 39 ? "" : code.c_str(), out, 39); }

void get_hotspot(uchar* out, DMA record, ctext name)
{
    link_code(out, "{{dd=" + std::string(name.line()) + "," + std::to_string(record) + "}}");
}

void get_hotspot_ex(uchar* out, DMA record, ctext name, ushort a, ushort b, ushort c)
{
    link_code(out, "{{ddx=" + std::string(name.line()) + "," + std::to_string(record) + "," + std::to_string(a) + "," +
                       std::to_string(b) + "," + std::to_string(c) + "}}");
}

// The part of the report area that may be painted; kept until the painter has deleted it.
void set_clip_rgn_report()
{
    PWS* pws = krt_pws();
    if (pws->clip_region) return;
    pcoord label{}, value{};
    peekscreenarrays(&label, &value);
    pws->clip_region = CreateRectRgn(value.x + value.left_margin, value.y + value.top_margin,
                                     value.x + value.w - value.right_margin, value.y + value.d - value.bottom_margin);
}
