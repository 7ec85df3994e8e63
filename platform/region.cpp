// Clip regions: what part of a context may be painted.
#include "draw.h"

namespace pf
{

Clip without(const Clip& clip, const RECT& hole)
{
    Clip left;
    left.reserve(clip.size() + 3);
    for (const RECT& part : clip) {
        const RECT cut = common(part, hole);
        if (is_empty(cut)) {
            left.push_back(part);
            continue;
        }
        const RECT around_it[] = {{part.left, part.top, part.right, cut.top},
                                  {part.left, cut.top, cut.left, cut.bottom},
                                  {cut.right, cut.top, part.right, cut.bottom},
                                  {part.left, cut.bottom, part.right, part.bottom}};
        for (const RECT& piece : around_it) {
            if (!is_empty(piece)) left.push_back(piece);
        }
    }
    return left;
}

}  // namespace pf

using namespace pf;

HRGN CreateRectRgn(i32 left, i32 top, i32 right, i32 bottom)
{
    auto region = std::make_shared<Region>();
    region->area = {std::min(left, right), std::min(top, bottom), std::max(left, right), std::max(top, bottom)};
    return add(std::move(region));
}

i32 SelectClipRgn(HDC handle, HRGN region)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    std::shared_ptr<const Clip> clip;
    if (region) {
        const auto found = get<Region>(region);
        if (!found) return 0;
        clip = std::make_shared<Clip>(is_empty(found->area) ? Clip() : Clip{found->area});
    }
    std::lock_guard guard(dc->lock);
    dc->clip.swap(clip);
    return 1;
}

i32 ExcludeClipRect(HDC handle, i32 left, i32 top, i32 right, i32 bottom)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const Target target = target_of(*dc);
    std::shared_ptr<const Clip> clip =
        std::make_shared<Clip>(without(target.clip ? *target.clip : Clip{everywhere}, {left, top, right, bottom}));
    std::lock_guard guard(dc->lock);
    dc->clip.swap(clip);
    return 1;
}

static RECT whole(const Dc& dc, const Target& target)
{
    if (target.page) {
        return {0, 0, dc.device.paper_width - 2 * dc.device.border_x, dc.device.paper_depth - 2 * dc.device.border_y};
    }
    return target.surface ? target.surface->bounds() : RECT{};
}

i32 GetClipBox(HDC handle, RECT* area)
{
    *area = {};
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const Target target = target_of(*dc);
    const RECT all = whole(*dc, target);
    if (!target.clip) {
        *area = all;
        return 1;
    }
    for (const RECT& part : *target.clip) *area = around(*area, common(part, all));
    return 1;
}

i32 PtVisible(HDC handle, i32 x, i32 y)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const Target target = target_of(*dc);
    const RECT point = {x, y, x + 1, y + 1};
    if (is_empty(common(point, whole(*dc, target)))) return 0;
    if (!target.clip) return 1;
    return std::any_of(target.clip->begin(), target.clip->end(),
                       [&](const RECT& part) { return !is_empty(common(part, point)); });
}
