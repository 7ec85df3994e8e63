// One subtotal at a time stands on the form; all of them live in one prompt.
#include "designer.h"
#include "screen.h"

namespace
{

// Held within 0 to 999, since a negative number would become a huge one as size_t. 0 stands for no
// subtotal.
size_t number_on_form(u16 prompt) { return size_t(std::clamp(number_in(line_on_form(prompt)), 0, 999)); }

void show_count()
{
    const u16 count = fdlin(nullptr, rgp_subtotal_store);
    show_lines(rgp_subtotal_count, count ? std::to_string(count) : "");
}

}  // namespace

// Writes the form back under the number it was loaded with, not the one in the number field, which
// may already name the next subtotal wanted.
void store_shown_subtotal()
{
    size_t number = number_on_form(rgp_subtotal_loaded);
    Lines subtotal;
    take_shown_subtotal(subtotal);
    const size_t count = fdlin(nullptr, rgp_subtotal_store);
    // An empty form beyond the last subtotal leaves nothing behind. One that is already stored is
    // overwritten even when it has been emptied.
    if ((!number || number > count) && !is_subtotal(subtotal)) return;
    if (!number) {  // typed before it had a number
        number = count + 1;
        for (const u16 place : {rgp_subtotal_number, rgp_subtotal_loaded}) show_lines(place, std::to_string(number));
    }
    fdput(nullptr, rgp_subtotal_store, u16(number), packed_subtotal(subtotal, number).c_str());
}

// Replaces what is on the form without storing it, so store_shown_subtotal() has to run first. 0
// or a number past the last one shows an empty form.
void show_subtotal(size_t number)
{
    const size_t count = fdlin(nullptr, rgp_subtotal_store);
    const Lines subtotal =
        number && number <= count ? unpacked_subtotal(line_on_form(rgp_subtotal_store, u16(number))) : Lines();
    for (const u16 part : subtotal_parts) {
        put_topline(part, 1);  // the one before may have been scrolled
        show_lines(part, subtotal.whole(part));
    }
    for (const u16 place : {rgp_subtotal_number, rgp_subtotal_loaded})
        show_lines(place, number ? std::to_string(number) : "");
    show_count();
}

// In G_arg: N the one asked for, 1 next, 0 previous, I insert, D delete, C copy, P paste
void get_subtot()
{
    PWS* pws = krt_pws();
    Designer& form = designer();
    // Before number and count are read, as storing may add a subtotal and give it its number.
    store_shown_subtotal();
    size_t number = number_on_form(rgp_subtotal_number), count = fdlin(nullptr, rgp_subtotal_store);
    const char verb = char(pws->G_arg[0]);
    const auto insert_at = [](size_t place) { fdaddb(nullptr, rgp_subtotal_store, u16(place), "\xFE"); };
    switch (verb) {
        case '0':
            if (number < 2) return;
            --number;
            break;
        case 'I':
            number = std::max<size_t>(number, 1);
            insert_at(number);
            break;
        case 'D':
            if (number && number <= count) {
                fddel(nullptr, rgp_subtotal_store, u16(number));
                --count;
            }
            // Deleting the last of three shows the second; deleting the only one gives 0 and an
            // empty form.
            number = std::min(number, count);
            break;
        case 'C':
            // Only the number is kept. Pasting takes whatever is stored under it by then.
            form.copied = number;
            break;
        case 'P':
            if (form.copied && form.copied <= count && number)
                fdput(nullptr, rgp_subtotal_store, u16(number),
                      line_on_form(rgp_subtotal_store, u16(form.copied)).c_str());
            break;
        case '1':
            ++number;
            [[fallthrough]];
        default:
            // One past the last is allowed, as the empty form for a new subtotal: with three
            // stored, next goes from 3 to 4 and then stays at 4.
            number = std::min(std::max<size_t>(number, 1), count + 1);
    }
    // Moving about and copying do not count as changes here.
    if (verb == 'I' || verb == 'D' || verb == 'P') did_it_change();
    fdput(nullptr, rgp_subtotal_loaded, 1, "");
    show_subtotal(number);
    // The number shown may differ from the one typed, 4 instead of 9 when three are stored, so
    // G_kout has to follow.
    if (pws->G_prompt == rgp_subtotal_number) cpn(std::to_string(number).c_str(), pws->G_kout, 4);
    if (verb != 'N') {  // the line where one was may not be there any more
        pws->G_prompt = rgp_subtotal_number;
        pws->G_fldlin = 1;
        pws->G_control |= GC_STAY;
    }
    paint_picture();
}
