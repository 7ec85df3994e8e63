// Finds a place for what is only told: prices and stock are compared with what stands on the screen, so their box
// covers no text if it can help it, and never the line that is being typed.
#include "error.h"
#include "rec/screen.h"

namespace
{

constexpr i32 cell = 4;  // pixels: a box may fit to the line between a list and the keys
enum cost : i32 { EMPTY_FIELD = 1, WORDS = 40, OWN_LINE = 400 };

// What it would cost to cover each part of the window, added up from its upper left corner.
class Costs
{
public:
    Costs(i32 width, i32 depth)
        : across_(width / cell + 1), down_(depth / cell + 1), cells_(size_t(across_ + 1) * size_t(down_ + 1))
    {
    }
    void mark(i32 x, i32 y, i32 w, i32 d, i32 cost)
    {
        for (i32 row = std::max(y / cell, 0); row <= std::min((y + d - 1) / cell, down_ - 1); ++row)
            for (i32 column = std::max(x / cell, 0); column <= std::min((x + w - 1) / cell, across_ - 1); ++column)
                at(column + 1, row + 1) = std::max(at(column + 1, row + 1), cost);
    }
    // The cheapest place; of several the one nearest to where the box would stand by itself.
    POINT cheapest(i32 width, i32 depth, POINT near)
    {
        for (i32 row = 1; row <= down_; ++row)
            for (i32 column = 1; column <= across_; ++column)
                at(column, row) += at(column - 1, row) + at(column, row - 1) - at(column - 1, row - 1);
        const i32 w = (width + cell - 1) / cell, d = (depth + cell - 1) / cell;
        i32 least = INT32_MAX, least_way = INT32_MAX;
        POINT best{};
        for (i32 row = down_ - 1 - d; row >= 0; --row)
            for (i32 column = across_ - 1 - w; column >= 0; --column) {
                const i32 cost = at(column + w, row + d) - at(column, row + d) - at(column + w, row) + at(column, row);
                const i32 way = std::abs(column * cell - near.x) + std::abs(row * cell - near.y);
                if (cost > least || (cost == least && way >= least_way)) continue;
                least = cost;
                least_way = way;
                best = {column * cell, row * cell};
            }
        return best;
    }

private:
    i32& at(i32 column, i32 row) { return cells_[size_t(row) * size_t(across_ + 1) + size_t(column)]; }
    i32 across_, down_;
    std::vector<i32> cells_;
};

void mark_value(Costs& costs, const PWS* pws, u16 n, const prompt_c& p, i32 empty)
{
    const pcoord& box = p.value_box;
    if (!box.w || !box.d) return;
    const u16 leader = p.group && pws->pmtrec[p.group] ? p.group : n;
    const prompt_c* const current = pws->pmtrec[pws->G_prompt];
    const bool one_list = n == pws->G_prompt || (p.group && current && current->group == p.group);
    const i32 lines = std::max<i32>(p.lines, 1), top = std::max<i32>(pws->pmtrec[leader]->topline, 1);
    for (i32 row = 0; row < lines; ++row) {
        const bool own = one_list && (top + row == pws->G_fldlin || top + row == pws->G_fldlin + 1);
        const bool filled = !ctext(fdget(nullptr, n, u16(top + row))).line().empty();
        costs.mark(box.x, box.y + row * box.d / lines, box.w, box.d / lines, own ? OWN_LINE : filled ? WORDS : empty);
    }
}

}  // namespace

POINT free_place(const PWS* pws, i32 width, i32 depth, POINT near, bool asks)
{
    RECT window{};
    GetClientRect(pws->app_handle, &window);
    Costs costs(window.right, window.bottom);
    for (u16 n = 2; n <= pws->maxprompt; ++n) {
        const prompt_c* const p = pws->pmtrec[n];
        if (!p || p->vanished == 1 || (p->action & PA_VANISHED)) continue;
        const std::string_view caption = ctext(fdget(pws->screenMMD, rec::screen::caption, n)).line();
        if (caption.find_first_not_of(' ') != caption.npos) {
            const pcoord& box = p->label_box;
            costs.mark(box.x, box.y, box.w, box.d, WORDS);
        }
        mark_value(costs, pws, n, *p, asks ? 0 : EMPTY_FIELD);
    }
    return costs.cheapest(width, depth, near);
}
