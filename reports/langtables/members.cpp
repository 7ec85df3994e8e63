// Follows a chain of members, "screenMMD.MMD_RCD.RCD_fl", through live structures only.
#include "langtables.h"
#include "guards.h"
#include "members.h"

namespace
{

struct Found {
    u8 kind = VALUE_NONE;
    i64 whole = 0;
    double decimal = 0;
    std::string text;
    Structure structure = Structure::none;  // to go on in
    const void* object = nullptr;
};

template <class T>
constexpr Structure structure_of()
{
    using Plain = std::remove_cv_t<T>;
    if constexpr (std::is_same_v<Plain, GBL>) return Structure::global;
    if constexpr (std::is_same_v<Plain, PWSSTRUCT>) return Structure::workspace;
    if constexpr (std::is_same_v<Plain, MMD>) return Structure::record;
    if constexpr (std::is_same_v<Plain, RCD>) return Structure::image;
    if constexpr (std::is_same_v<Plain, SRH>) return Structure::search;
    if constexpr (std::is_same_v<Plain, GL>) return Structure::account;
    return Structure::none;
}

// A pointer counts as a number that only tells whether there is something.
template <class T>
void take(const T& member, Found& found)
{
    if constexpr (std::is_array_v<T>) {
        using Element = std::remove_cv_t<std::remove_extent_t<T>>;
        if constexpr (std::is_same_v<Element, uchar> || std::is_same_v<Element, char>) {
            found.kind = VALUE_TEXT;
            const auto* letters = reinterpret_cast<const char*>(member);
            found.text.assign(letters, strnlen(letters, sizeof member));
        } else {
            take(member[0], found);
        }
    } else if constexpr (std::is_pointer_v<T> && std::is_function_v<std::remove_pointer_t<T>>) {
        found.kind = VALUE_WHOLE;
    } else if constexpr (std::is_pointer_v<T>) {
        using Target = std::remove_pointer_t<T>;
        found.kind = VALUE_WHOLE;
        found.whole = member != nullptr;
        found.structure = structure_of<Target>();
        found.object = member;
        if constexpr (std::is_same_v<Target, MMD>) found.whole = member ? member->MMD_handle : 0;
    } else if constexpr (std::is_floating_point_v<T>) {
        found.kind = VALUE_DECIMAL;
        found.decimal = double(member);
    } else if constexpr (structure_of<T>() != Structure::none) {
        found.structure = structure_of<T>();
        found.object = &member;
    } else if constexpr (std::is_convertible_v<const T&, i64>) {
        found.kind = VALUE_WHOLE;
        found.whole = i64(member);
    }
}

template <class S>
struct Member {
    std::string_view name;
    void (*read)(const S& object, Found& found);
};

#define MEMBER(S, path)                                                               \
    Member<S>{std::string_view(#path).substr(std::string_view(#path).rfind('.') + 1), \
              [](const S& object, Found& found) { take(object.path, found); }},
#define OF_GBL(path) MEMBER(GBL, path)
#define OF_PWS(path) MEMBER(PWSSTRUCT, path)
#define OF_MMD(path) MEMBER(MMD, path)
#define OF_RCD(path) MEMBER(RCD, path)
#define OF_GL(path) MEMBER(GL, path)
#define OF_SRH(path) MEMBER(SRH, path)
constexpr Member<GBL> global_members[] = {GBL_MEMBERS(OF_GBL)};
constexpr Member<PWSSTRUCT> workspace_members[] = {PWS_MEMBERS(OF_PWS)};
constexpr Member<MMD> record_members[] = {MMD_MEMBERS(OF_MMD)};
constexpr Member<RCD> image_members[] = {RCD_MEMBERS(OF_RCD)};
constexpr Member<GL> account_members[] = {GL_MEMBERS(OF_GL)};
constexpr Member<SRH> search_members[] = {SRH_MEMBERS(OF_SRH)};

// Without an object only the kind of the member is told: then it is read from an empty one.
template <class S, size_t n>
bool read_from(const Member<S> (&members)[n], const void* object, std::string_view name, Found& found)
{
    const auto* member = std::find_if(members, members + n, [&](const Member<S>& m) {
        return m.name.size() == name.size() && !strncasecmp(m.name.data(), name.data(), name.size());
    });
    if (member == members + n) return false;
    static const std::unique_ptr<const uchar[]> nothing(new uchar[sizeof(S)]());
    member->read(*static_cast<const S*>(object ? object : nothing.get()), found);
    if (!object) found.object = nullptr;
    return true;
}

bool is_alive(Structure structure, const void* object)
{
    const GBL* gbl = KRT_get_global();
    if (structure == Structure::record) {
        const MMD* record = static_cast<const MMD*>(object);
        const MMD* first = gbl->G_MMD_base;
        return first && record >= first && record < first + 10000 && record->MMD_handle == u32(record - first);
    }
    if (structure != Structure::workspace) return object != nullptr;
    const PWS* own = krt_pws();
    return object == own || object == own->parentPWS || object == own->childPWS;
}

bool follow(Structure structure, const void* object, std::string_view path, Found& found)
{
    while (!path.empty()) {
        const size_t end = std::min(path.find('.'), path.size());
        const std::string_view name = path.substr(0, end);
        path.remove_prefix(std::min(end + 1, path.size()));
        found = {};
        bool is_known = false;
        switch (structure) {
            case Structure::global:
                is_known = read_from(global_members, object, name, found);
                break;
            case Structure::workspace:
                is_known = read_from(workspace_members, object, name, found);
                break;
            case Structure::record:
                is_known = read_from(record_members, object, name, found);
                break;
            case Structure::image:
                is_known = read_from(image_members, object, name, found);
                break;
            case Structure::account:
                is_known = read_from(account_members, object, name, found);
                break;
            case Structure::search:
                is_known = read_from(search_members, object, name, found);
                break;
            default:
                break;
        }
        if (!is_known) return false;
        structure = found.structure;
        object = found.object && is_alive(structure, found.object) ? found.object : nullptr;
    }
    return found.kind != VALUE_NONE;
}

Structure structure_named(ctext root)
{
    return !cmpbn(root, "_GBL") ? Structure::global : !cmpbn(root, "_PWS") ? Structure::workspace : Structure::record;
}

const void* object_named(ctext root, i64 handle)
{
    GBL* gbl = KRT_get_global();
    const Structure structure = structure_named(root);
    if (structure == Structure::global) return gbl;
    if (structure == Structure::workspace) return krt_pws();
    const MMD* first = gbl->G_MMD_base;
    return first && handle > 0 && handle < 10000 && is_alive(structure, first + handle) ? first + handle : nullptr;
}

}  // namespace

u16 member_kind(ctext root, ctext path)
{
    Found found;
    return follow(structure_named(root), nullptr, path.line(), found) ? found.kind : u16(VALUE_NONE);
}

i64 member_number(i64 handle, ctext root, ctext path)
{
    Found found;
    const void* object = object_named(root, handle);
    return object && follow(structure_named(root), object, path.line(), found) ? found.whole : 0;
}

double member_decimal(i64 handle, ctext root, ctext path)
{
    Found found;
    const void* object = object_named(root, handle);
    return object && follow(structure_named(root), object, path.line(), found) ? found.decimal : 0;
}

const uchar* member_text(i64 handle, ctext root, ctext path)
{
    Found found;
    const void* object = object_named(root, handle);
    if (!object || !follow(structure_named(root), object, path.line(), found)) found.text.clear();
    return cpn(found.text.c_str(), krt_result_text(), 4099);
}
