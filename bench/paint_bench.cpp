// Painting against the raw floor: a line of text against cairo's own call with the same glyphs.
#include <benchmark/benchmark.h>
#include <cairo.h>

// Measures how long text takes to draw into bitmaps in memory. paint_line and paint_line_floor
// draw the same 80 characters, the first through TextOutA and the second by cairo alone, so their
// difference is the cost of the layer between. repaint_whole_window draws a full frame.
static constexpr char line[] = "Invoice 1001  SMITH & SONS  12 cases of tulip bulbs, mixed   1,234.50   paid 12/15";

static HDC window(i32 width, i32 depth)
{
    const HDC dc = CreateCompatibleDC(0);
    SelectObject(dc, CreateCompatibleBitmap(dc, width, depth));
    SetBkMode(dc, TRANSPARENT);
    return dc;
}

static void paint_line(benchmark::State& state)
{
    const HDC dc = window(1920, 1080);
    for (auto _ : state) TextOutA(dc, 10, 10, line, 80);
}
BENCHMARK(paint_line);

static void paint_line_floor(benchmark::State& state)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1920, 1080);
    cairo_t* cairo = cairo_create(surface);
    cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, 14.3);
    cairo_glyph_t* glyphs = nullptr;
    int count = 0;
    // The glyphs are worked out once, outside the timed loop. The 24 is a baseline, while
    // TextOutA's 10 is the top of the text.
    cairo_scaled_font_text_to_glyphs(cairo_get_scaled_font(cairo), 10, 24, line, 80, &glyphs, &count, nullptr, nullptr,
                                     nullptr);
    // Drops the fractions, so that letters start on whole pixels.
    for (int i = 0; i < count; ++i) glyphs[i].x = int(glyphs[i].x);
    for (auto _ : state) cairo_show_glyphs(cairo, glyphs, count);
}
BENCHMARK(paint_line_floor);

static void repaint_whole_window(benchmark::State& state)  // one frame is 16 ms
{
    const HDC screen = window(1920, 1080), buffer = window(1920, 1080);
    const RECT all{0, 0, 1920, 1080};
    for (auto _ : state) {
        FillRect(buffer, &all, GetStockObject(WHITE_BRUSH));
        // 53 rows of 4 columns make 212 calls a frame.
        for (i32 y = 0; y < 1060; y += 20) {
            for (i32 x = 10; x < 1900; x += 600) TextOutA(buffer, x, y, line, 80);
        }
        BitBlt(screen, 0, 0, 1920, 1080, buffer, 0, 0, SRCCOPY);
    }
}
BENCHMARK(repaint_whole_window)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
