// Colours by name and by element. A screen paints with sets of colours (pcolor), a person chooses 26 elements,
// and every shade between follows from them here and nowhere else.
#include "painting.h"

// Turns colour texts into colour values, derives lighter and darker shades, and spreads the
// colours of a scheme over the sets that screens are painted with. A name is matched by its first
// letters against a table of rules and leads to a palette slot or to a field of the present sets.
// put_color takes pairs of element name and colour from a record or from the colour screen, stores
// them through set_element and then copies the sets of pws to gbl. load_current_colors goes the
// other way through element_colour, so both switches must agree on where an element lives.
static constexpr const char* slot_names[30] = {
    "Black",       "DkGray", "Gray",  "LtGray",  "White",    "DkBlue",  "Blue",  "IBlue",  "Purple", "Violet",
    "Green",       "IGreen", "DkRed", "Red",     "IRed",     "Ruby",    "Brown", "Orange", "Yellow", "LtYellow",
    "YellowGreen", "Cyan",   "Icyan", "Magenta", "IMagenta", "Crystal", "Gold",  "DkGold", "Copper", "DkCopper"};

namespace
{
// Values below NONE are indexes into gbl->G_colors, and the first 30 follow the order of
// slot_names, so a slot put in between shifts both. OLIVE and BLUEGRAY have no entry there, and
// color_name writes them as numbers unless another slot has the same colour. NONE and the values
// after it are not indexes: each needs its own case in colour_of.
enum slot : u16 {
    BLACK,
    DKGRAY,
    GRAY,
    LTGRAY,
    WHITE,
    DKBLUE,
    BLUE,
    IBLUE,
    PURPLE,
    VIOLET,
    GREEN,
    IGREEN,
    DKRED,
    RED,
    IRED,
    RUBY,
    BROWN,
    ORANGE,
    YELLOW,
    LTYELLOW,
    YELLOWGREEN,
    CYAN,
    ICYAN,
    MAGENTA,
    IMAGENTA,
    CRYSTAL,
    GOLD,
    DKGOLD,
    COPPER,
    DKCOPPER,
    OLIVE,
    BLUEGRAY,
    // colours of the present scheme
    NONE,
    PALEGRAY,
    BASE_TEXT,
    BASE_VALUE_TEXT,
    BASE_FILL,
    BUTTON_FACE,
    BUTTON_FILL,
    BUTTON_TEXT,
    MASK_TEXT,
    PATCH_TEXT,
    PROMPT_TEXT,
    VENEER_PATCH,
    VENEER_MASK,
    VENEER_FILL,
    VENEER_TEXT
};

// A row fits when the text begins with the two letters and, if a place is given, has the further
// letters there. DKGRAY fits the row DK, 5, AY because A is its fifth letter. Rows with the same
// start must go from particular to general: were the plain BL row first, BLACK would become blue.
struct name_rule {
    char start[3];
    u16 at;  // place of further letters, counted from 1; 0 = none asked for
    const char* letters;
    slot colour;
};
}  // namespace

// The first row that fits decides; names are told apart by as few letters as people type.
static constexpr name_rule names[] = {{"BA", 5, "_P", BASE_TEXT},
                                      {"BA", 5, "_M", BASE_VALUE_TEXT},
                                      {"BA", 5, "_F", BASE_FILL},
                                      {"BA", 0, "", BASE_TEXT},
                                      {"BG", 3, "C", BASE_TEXT},
                                      {"BG", 0, "", BASE_VALUE_TEXT},
                                      {"BL", 3, "AC", BLACK},
                                      {"BL", 5, "GR", BLUEGRAY},
                                      {"BL", 0, "", BLUE},
                                      {"BR", 0, "", BROWN},
                                      {"BU", 7, "_P", BUTTON_FACE},
                                      {"BU", 7, "_M", BUTTON_FACE},
                                      {"BU", 7, "_F", BUTTON_FILL},
                                      {"BU", 0, "", BUTTON_TEXT},
                                      {"CO", 0, "", COPPER},
                                      {"CR", 0, "", CRYSTAL},
                                      {"CY", 0, "", CYAN},
                                      {"DK", 3, "BL", DKBLUE},
                                      {"DK", 3, "RE", DKRED},
                                      {"DK", 3, "CO", DKCOPPER},
                                      {"DK", 3, "GO", DKGOLD},
                                      {"DK", 5, "AY", DKGRAY},
                                      {"DK", 0, "", NONE},
                                      {"GO", 0, "", GOLD},
                                      {"GR", 3, "EE", GREEN},
                                      {"GR", 3, "AY", GRAY},
                                      {"GR", 0, "", NONE},
                                      {"IB", 0, "", IBLUE},
                                      {"IC", 0, "", ICYAN},
                                      {"IG", 0, "", IGREEN},
                                      {"IM", 0, "", IMAGENTA},
                                      {"IR", 0, "", IRED},
                                      {"IW", 0, "", WHITE},
                                      {"IY", 0, "", LTYELLOW},
                                      {"LT", 3, "YE", LTYELLOW},
                                      {"LT", 0, "", LTGRAY},
                                      {"MA", 3, "SK", MASK_TEXT},
                                      {"MA", 0, "", MAGENTA},
                                      {"OL", 0, "", OLIVE},
                                      {"OR", 0, "", ORANGE},
                                      {"PA", 5, "GRAY", PALEGRAY},
                                      {"PA", 0, "", PATCH_TEXT},
                                      {"PR", 0, "", PROMPT_TEXT},
                                      {"PU", 0, "", PURPLE},
                                      {"RE", 0, "", RED},
                                      {"RU", 0, "", RUBY},
                                      {"VE", 7, "_P", VENEER_PATCH},
                                      {"VE", 7, "_M", VENEER_MASK},
                                      {"VE", 7, "_F", VENEER_FILL},
                                      {"VE", 0, "", VENEER_TEXT},
                                      {"VI", 0, "", VIOLET},
                                      {"WH", 0, "", WHITE},
                                      {"YE", 7, "GR", YELLOWGREEN},
                                      {"YE", 0, "", YELLOW}};

// Scheme colours are read from the sets at the moment of the call, so a name such as PATCH can
// give another value after put_color. The default case uses the slot as an index, which holds only
// below NONE.
static COLORREF colour_of(const PWS* pws, slot colour)
{
    switch (colour) {
        // A plain 0, not the colour in palette slot 0 that trans_color gives for an unknown name.
        case NONE:
            return 0;
        case PALEGRAY:
            return 0xDCDCDC;
        case BASE_TEXT:
            return gbl->G_base_patd.rgb_text;
        case BASE_VALUE_TEXT:
            return gbl->G_base_mskd.rgb_text;
        case BASE_FILL:
            return gbl->G_base_patd.rgb_fill;
        case BUTTON_FACE:
            return gbl->G_button_disp.rgb_bottom;
        case BUTTON_FILL:
            return gbl->G_button_disp.rgb_fill;
        case BUTTON_TEXT:
            return gbl->G_button_disp.rgb_text;
        case MASK_TEXT:
            return pws->G_mskd.rgb_text;
        case PATCH_TEXT:
            return pws->G_patd.rgb_text;
        case PROMPT_TEXT:
            return pws->G_patd.rgb_text_hi;
        case VENEER_PATCH:
            return gbl->G_veneer_patd.rgb_bottom;
        case VENEER_MASK:
            return gbl->G_veneer_mskd.rgb_bottom;
        case VENEER_FILL:
            return gbl->G_veneer_patd.rgb_fill;
        case VENEER_TEXT:
            return gbl->G_veneer_patd.rgb_text_hi;
        default:
            return gbl->G_colors[colour];
    }
}

// Compares only as many characters as the second text has, so anything may follow: RESTLESS begins
// with RE and counts as red.
static bool begins(const uchar* text, const char* with) { return cmpbc(text, with, int(std::strlen(with))) == 0; }

// Numbers between the bracket and the next one, at most four; answers how many there are.
static u16 numbers(const uchar* text, u32* values)
{
    u16 count = 0;
    // Stops at the end of the text, at character 255 or after four numbers, so the caller must
    // give room for four. For "5,1,2,3)" the answer is 4; for "5)" it is 1 and the other three
    // values stay as the caller set them.
    for (const uchar* at = text; count < 4 && *at && *at != 255; ++count) {
        values[count] = u32(u16(sbtos(at)));
        while (*at && *at != 255 && *at != ',') ++at;
        if (*at == ',') ++at;
    }
    return count;
}

// Answers null when no row fits. The length is compared first, so that a short name is not read
// beyond its end: BL has two letters, skips the rows that ask for place 3 or 5, and ends as blue.
static const name_rule* rule_of(const uchar* upper)
{
    const int length = len(upper);
    for (const name_rule& rule : names)
        if (begins(upper, rule.start) && (!rule.at || (length >= rule.at && begins(upper + rule.at - 1, rule.letters))))
            return &rule;
    return nullptr;
}

// Works on a copy in capitals, so the caller's text stays as it is. Empty text or a lone
// underscore counts as a colour, and numbers after PAL( or RGB( are not looked at. A name whose
// row leads to NONE is refused: DKXXXX starts like a dark colour but fits none of them.
bool is_color(ctext text)
{
    uchar upper[60];
    const uchar* t = ucl(cpn(text, upper, 59));
    if (*t == '_') ++t;
    const name_rule* rule = rule_of(t);
    return !*t || begins(t, "PAL(") || begins(t, "RGB(") || (rule && rule->colour != NONE);
}

// Does not raise letters itself; parse_color_attr and put_color do so before they call. Text that
// fits no rule, empty text included, gives the colour in slot BLACK, so the answer alone cannot
// tell a wrong name from black.
u32 trans_color(ctext text)
{
    const uchar* t = text;
    if (*t == '_') ++t;
    // Starts at zero so that numbers left out count as 0: RGB(7) is red 7 with no green or blue.
    u32 value[4] = {};
    if (begins(t, "PAL(")) {
        // Fewer than four numbers mean an index alone, marked by 1 in the highest byte: PAL(5)
        // gives 0x01000005.
        if (numbers(t + 4, value) < 4) return 0x01000000 + value[0];
        // With four numbers the first is the index and the others are red, green and blue. Palette
        // mode 1 sets that entry and refers to it; otherwise the index is dropped and PAL(5,1,2,3)
        // gives 0x030201.
        if (gbl->palette_mode == 1) {
            set_palette_entry(value[0], value[1], value[2], value[3]);
            return 0x01000000 + value[0];
        }
        return (value[1] & 0xff) | (value[2] & 0xff) << 8 | (value[3] & 0xff) << 16;
    }
    if (begins(t, "RGB(")) {
        numbers(t + 4, value);
        // Red lies in the lowest byte, as in every Windows COLORREF, and the 2 in the highest byte
        // asks for the nearest palette entry. Each part is cut to 8 bits, so 256 becomes 0.
        return 0x02000000 | (value[0] & 0xff) | (value[1] & 0xff) << 8 | (value[2] & 0xff) << 16;
    }
    const name_rule* rule = rule_of(t);
    return rule ? colour_of(krt_pws(), rule->colour) : gbl->G_colors[BLACK];
}

// The answer lies in gbl->scratch and lasts only until that buffer is used again, so a caller that
// goes on working must copy it first.
uchar* color_name(u32 colour)
{
    *gbl->scratch = 0;
    // The whole value is compared, highest byte included, and the first of several equal slots
    // gives the name.
    for (u32 i = 0; i < std::size(slot_names); ++i)
        if (gbl->G_colors[i] == colour) return cpn(slot_names[i], gbl->scratch, sizeof gbl->scratch - 1);
    // Without a name the three low bytes are written out, red first: 0x0F0E0D becomes
    // rgb(13,14,15).
    const auto channel = [&](u32 shift) { return sstob(i16(colour >> shift & 0xff)); };
    return cpcat(sizeof gbl->scratch - 1, gbl->scratch, "rgb(", channel(0), ",", channel(8), ",", channel(16), ")",
                 nullptr);
}

// Moves each channel part of the way to white for a positive percentage and to black for a
// negative one. Channel 0 at 40 gives 255 * 40 / 100 = 102; channel 255 at -40 gives 255 * 60 /
// 100 = 153. The percentage must stay between -100 and 100, or a channel leaves its 8 bits and
// wraps. The highest byte is dropped, even at 0.
COLORREF rgb_adjust(COLORREF rgb, i16 pct)
{
    COLORREF result = 0;
    for (u32 shift : {0u, 8u, 16u}) {
        const i32 c = i32(rgb >> shift & 0xff);
        const i32 changed = pct > 0 ? c + (255 - c) * pct / 100 : c * (100 + pct) / 100;
        result |= (u32(changed) & 0xff) << shift;
    }
    return result;
}

// Multiplies instead of moving towards white, so black stays black. Channel 200 becomes 230, while
// 240 would become 276 and stops at 255.
COLORREF lighter(COLORREF colour)
{
    COLORREF result = 0;
    for (u32 shift : {0u, 8u, 16u}) result |= std::min((colour >> shift & 0xff) * 115 / 100, 255u) << shift;
    return result;
}

// An attribute that is missing leaves its field in pws unchanged. The offsets count on srhs
// answering the place of the comma from 1: in WASH,C=RED,T=50 it is 5, and upper + 5 + 2 points at
// RED.
void parse_color_attr(ctext text, PWS* pws)
{
    uchar upper[300];
    ucl(cpn(text, upper, 299));
    if (const int at = srhs(upper, ",C=")) {
        uchar colour[99];
        // The copy is not cut at the next comma. RED,T=50 still gives red, since its rule looks at
        // two letters only.
        pws->wash_color = trans_color(cpn(upper + at + 2, colour, 98));
    }
    // The equals sign may be left out: the number starts two places on in ,T=50 and one place on
    // in ,T50.
    if (const int at = srhs(upper, ",T")) pws->wash_trans = u16(sbtos(upper + at + (upper[at + 1] == '=' ? 2 : 1)));
}

// ---- elements

namespace
{
// The values are the indexes of element_names and also the places at which load_screen_features
// writes those names. A new element goes before element_end and needs its name at the same index
// and a case in both set_element and element_colour.
enum element : u16 {
    PATCH_TOP = 1,
    PATCH_BOTTOM,
    LIT_TOP,
    LIT_BOTTOM,
    MASK,
    LIT_MASK,
    PATCH_WORDS,
    LIT_WORDS,
    MASK_WORDS,
    LIT_MASK_WORDS,
    TOUCHLINE,
    BAR_TOP,
    BAR_BOTTOM,
    BAR_TRACK,
    BUTTON_TOP,
    BUTTON_BOTTOM,
    BUTTON_WORDS,
    BORDER_TOP,
    BORDER_BOTTOM,
    CENTRE,
    BORDER_WORDS,
    CENTRE_WORDS,
    VENEER_TOP,
    VENEER_BOTTOM,
    VENEER_WORDS,
    SEPARATOR,
    element_end
};
}  // namespace

static constexpr const char* element_names[element_end] = {"",
                                                           "Display patch top",
                                                           "Display patch bottom",
                                                           "Prompt patch top",
                                                           "Prompt patch bottom",
                                                           "Display mask",
                                                           "Prompt mask",
                                                           "Display patch text",
                                                           "Prompt patch text",
                                                           "Display mask text",
                                                           "Prompt mask text",
                                                           "Mouse touchline",
                                                           "Scrollbar button top",
                                                           "Scrollbar button bottom",
                                                           "Scrollbar track",
                                                           "Button top",
                                                           "Button bottom",
                                                           "Button text",
                                                           "Background border top",
                                                           "Background border bottom",
                                                           "Background center",
                                                           "Background border text",
                                                           "Background center text",
                                                           "Veneer top",
                                                           "Veneer bottom",
                                                           "Veneer text",
                                                           "Multiline separator"};

// Starts at 1 so that an empty name is not compared with the empty entry 0. element_end means not
// found, and set_element does nothing with it.
static element element_by_name(ctext name)
{
    for (u16 j = 1; j < element_end; ++j)
        if (cmpbn(name, element_names[j]) == 0) return element(j);
    return element_end;
}

// For a channel of 100 the three shades are 162, 146 and 131. The colour itself is not stored
// here; that is left to the caller.
static void set_light(pcolor& set, COLORREF c)
{
    set.rgb_top40 = rgb_adjust(c, 40);
    set.rgb_top30 = rgb_adjust(c, 30);
    set.rgb_top20 = rgb_adjust(c, 20);
}
static void set_dark(pcolor& set, COLORREF c)
{
    set.rgb_bottom40 = rgb_adjust(c, -40);
    set.rgb_bottom30 = rgb_adjust(c, -30);
    set.rgb_bottom20 = rgb_adjust(c, -20);
}
static void set_words(pcolor& set, COLORREF c)
{
    set.rgb_text = c;
    set.rgb_text_hi = rgb_adjust(c, 25);
}
// Buttons and bars have both edges on one face, so their shades come from its middle colour.
static void set_edges(pcolor& set)
{
    // Averaged channel by channel, so that no carry runs from one into the next: 0x80 and 0x40
    // give 0x60. Both edges are read from the set, so a new one must be stored before the call.
    COLORREF middle = 0;
    for (u32 shift : {0u, 8u, 16u})
        middle |= ((set.rgb_top >> shift & 0xff) + (set.rgb_bottom >> shift & 0xff)) / 2 << shift;
    set_light(set, middle);
    set_dark(set, middle);
}
static void set_top(pcolor& set, COLORREF c) { set_light(set, set.rgb_top = c); }
// The bottom colour is also the fill, so setting it replaces whatever fill the set had.
static void set_bottom(pcolor& set, COLORREF c) { set_dark(set, set.rgb_bottom = set.rgb_fill = c); }

// Stores a chosen colour with everything that follows from it. Display and prompt elements go into
// the sets of pws and reach gbl only through share_colours; button, bar, border, centre and veneer
// are written to gbl at once.
static void set_element(PWS* pws, element e, COLORREF c)
{
    switch (e) {
        case PATCH_TOP:
            return set_top(pws->G_patd, c);
        case PATCH_BOTTOM:
            // The values' set takes its fill from the patch bottom, so this one choice changes two
            // sets.
            return set_bottom(pws->G_patd, pws->G_mskd.rgb_fill = c);
        case PATCH_WORDS:
            return set_words(pws->G_patd, c);
        case LIT_TOP:
            return set_top(pws->G_patp, c);
        case LIT_BOTTOM:
            return set_bottom(pws->G_patp, pws->G_mskp.rgb_fill = c);
        case LIT_WORDS:
            return set_words(pws->G_patp, c);
        case MASK:
            set_light(pws->G_mskd, c);
            set_dark(pws->G_mskd, c);
            pws->G_mskd.rgb_mask = pws->G_mskd.rgb_bottom = pws->G_mskd.rgb_top = c;
            // Channel 200 becomes 184 here, as 92 percent is kept. This must come before
            // rgb_ro_fill, which takes over the result.
            pws->G_mskd.rgb_mask20 = rgb_adjust(c, -8);  // a fifth darker, values that are only shown were hard to read
            // The margins around a value belong to it: another field colour would leave a frame of the old one.
            pws->G_mskd.rgb_edit_fill = c;
            pws->G_mskd.rgb_ro_fill = pws->G_mskd.rgb_mask20;
            break;
        case MASK_WORDS:
            return set_words(pws->G_mskd, c);
        case LIT_MASK:
            set_light(pws->G_mskp, c);
            set_dark(pws->G_mskp, c);
            // The top is left out on purpose: in this set rgb_top holds the touchline, and storing
            // the mask there would wipe it out.
            pws->G_mskp.rgb_bottom = c;
            break;
        case LIT_MASK_WORDS:
            return set_words(pws->G_mskp, c);
        case TOUCHLINE:
            pws->G_mskp.rgb_top = c;
            break;
        case SEPARATOR:
            pws->G_mskp.rgb_separator = pws->G_mskd.rgb_separator = c;
            break;
        case BUTTON_TOP:
            gbl->G_button_disp.rgb_top = c;
            set_edges(gbl->G_button_disp);
            break;
        case BUTTON_BOTTOM:
            gbl->G_button_disp.rgb_bottom = gbl->G_button_disp.rgb_fill = c;
            set_edges(gbl->G_button_disp);
            break;
        case BUTTON_WORDS:
            return set_words(gbl->G_button_disp, c);
        case BORDER_TOP:
            return set_top(gbl->G_base_patd, gbl->G_athelp.rgb_fill = c);
        case BORDER_BOTTOM:
            return set_bottom(gbl->G_base_patd, c);
        case BORDER_WORDS:
            // Words on the border are kept in the set of the centre, and words on the centre in
            // the set of the border. element_colour reads them the same way round, so a change
            // here needs one there.
            return set_words(gbl->G_base_mskd, c);
        case CENTRE: {
            pcolor& set = gbl->G_base_mskd;
            set.rgb_bottom = set.rgb_fill = set.rgb_top = c;
            set.rgb_top40 = rgb_adjust(c, 40);
            set.rgb_bottom40 = rgb_adjust(c, -40);
            set.rgb_top30 = rgb_adjust(c, 30);
            set.rgb_bottom30 = rgb_adjust(c, -30);
            break;
        }
        case CENTRE_WORDS:
            return set_words(gbl->G_base_patd, c);
        case VENEER_TOP:
            return set_top(gbl->G_veneer_patd, c);
        case VENEER_BOTTOM:
            return set_bottom(gbl->G_veneer_patd, c);
        case VENEER_WORDS:
            return set_words(gbl->G_veneer_patd, c);
        case BAR_TOP:
            gbl->G_scrollbar_disp.rgb_top = c;
            set_edges(gbl->G_scrollbar_disp);
            break;
        case BAR_BOTTOM:
            // Unlike the button's bottom, this leaves the fill alone, because in the bar's set the
            // fill is the track.
            gbl->G_scrollbar_disp.rgb_bottom = c;
            set_edges(gbl->G_scrollbar_disp);
            break;
        case BAR_TRACK:
            gbl->G_scrollbar_disp.rgb_fill = c;
            break;
        case element_end:
            break;
    }
}

// Reads the field that received the chosen colour unchanged, not one of its shades; otherwise
// loading the colour screen and applying it again would shift the colours each time.
static COLORREF element_colour(const PWS* pws, element e)
{
    switch (e) {
        case PATCH_TOP:
            return pws->G_patd.rgb_top;
        case PATCH_BOTTOM:
            return pws->G_patd.rgb_bottom;
        case PATCH_WORDS:
            return pws->G_patd.rgb_text;
        case LIT_TOP:
            return pws->G_patp.rgb_top;
        case LIT_BOTTOM:
            return pws->G_patp.rgb_bottom;
        case LIT_WORDS:
            return pws->G_patp.rgb_text;
        case MASK:
            return pws->G_mskd.rgb_bottom;
        case LIT_MASK:
            return pws->G_mskp.rgb_bottom;
        case MASK_WORDS:
            return pws->G_mskd.rgb_text;
        case LIT_MASK_WORDS:
            return pws->G_mskp.rgb_text;
        case TOUCHLINE:
            return pws->G_mskp.rgb_top;
        case SEPARATOR:
            return pws->G_mskd.rgb_separator;
        case BUTTON_TOP:
            return gbl->G_button_disp.rgb_top;
        case BUTTON_BOTTOM:
            return gbl->G_button_disp.rgb_bottom;
        case BUTTON_WORDS:
            return gbl->G_button_disp.rgb_text;
        case BORDER_TOP:
            return gbl->G_base_patd.rgb_top;
        case BORDER_BOTTOM:
            return gbl->G_base_patd.rgb_bottom;
        case BORDER_WORDS:
            return gbl->G_base_mskd.rgb_text;
        case CENTRE:
            return gbl->G_base_mskd.rgb_bottom;
        case CENTRE_WORDS:
            return gbl->G_base_patd.rgb_text;
        case VENEER_TOP:
            return gbl->G_veneer_patd.rgb_top;
        case VENEER_BOTTOM:
            return gbl->G_veneer_patd.rgb_bottom;
        case VENEER_WORDS:
            return gbl->G_veneer_patd.rgb_text;
        case BAR_TOP:
            return gbl->G_scrollbar_disp.rgb_top;
        case BAR_BOTTOM:
            return gbl->G_scrollbar_disp.rgb_bottom;
        case BAR_TRACK:
            return gbl->G_scrollbar_disp.rgb_fill;
        case element_end:
            break;
    }
    return 0;
}

// These are copies, so a later change in pws does not show in gbl until the next call. Call it
// after the last set_element.
static void share_colours(const PWS* pws)
{
    gbl->G_patd = pws->G_patd;
    gbl->G_patp = pws->G_patp;
    gbl->G_mskd = pws->G_mskd;
    gbl->G_mskp = pws->G_mskp;
}

// Fills values 1 to 26 of the field. put_color finds the elements by these words and not by their
// place, so the lines may stand in another order.
void load_screen_features(MMD* record, u16 field)
{
    for (u16 j = 1; j < element_end; ++j) fdput(record, field, j, element_names[j]);
}

// The colour screen: prompt 10 names the elements, 11 holds their colours, 13 shows a sample of each.
enum : i32 { colour_element = 10, colour_text = 11, colour_sample = 13 };

// Writes the colour and its sample together so that the two prompts stay in step. For Red the
// sample text is {{c=Red,hl40,15}}, and the null record stands for the one on the screen.
static void show_sample(u16 line, const uchar* colour)
{
    uchar sample[60] = {};
    cpcat(59, sample, "{{c=", colour, ",hl40,15}}", nullptr);
    fdput(nullptr, colour_text, line, colour);
    fdput(nullptr, colour_sample, line, sample);
}

void load_current_colors()
{
    PWS* pws = krt_pws();
    for (u16 j = 1, lines = fdlin(nullptr, colour_element); j <= lines; ++j) {
        const element e = element_by_name(fdget(nullptr, colour_element, j));
        // A line whose name is not known keeps the colour and sample it has.
        if (e == element_end) continue;
        const COLORREF colour = element_colour(pws, e);
        uchar name[60];
        // Copied out of the shared scratch buffer before show_sample starts writing fields.
        show_sample(j, cpn(color_name(colour), name, 59));
    }
    share_colours(pws);
}

// The whole screen is painted out of sight and shown at once, so that the colours change in one blink.
static void repaint_colour_screen(PWS* pws)
{
    AtPrompt place(pws, pws->G_prompt, pws->G_fldlin);
    // Remembered before the painting, so that the prompt can be given the same top line again at
    // the end.
    const u16 prompt = pws->G_prompt, top = get_topline(prompt);
    {
        Keep<u16> applying(pws->colors_applying, 1);
        WithBits rebuild(pws->G_2control, GC2_REBUILD_PROMPTS);
        set_system_colors("", 0);
    }
    {
        DrawingLock drawing(pws);
        // Without a memDC the painting goes straight to hDC, and the copy to the screen below is
        // left out.
        Keep<HDC> target(pws->hDC, pws->memDC ? pws->memDC : pws->hDC);
        WithBits button(pws->G_10control, GC10_KEEP_BUTTON);
        scrndspl(0x4003);
        WithBits thumbs(pws->G_9control, GC9_THUMB_ONLY);
        for (u16 bar = 48; bar <= 53; ++bar) set_thumb_position(bar, -1, -1);
    }
    RECT client{};
    GetClientRect(pws->app_handle, &client);
    // Stands after the block so that the picture, scroll bars included, is finished when it is
    // copied.
    if (pws->memDC) BitBlt(pws->screenDC, 0, 0, client.right, client.bottom, pws->memDC, 0, 0, SRCCOPY);
    if (!prompt) return;
    put_topline(prompt, top);
    ::prompt(PF_CURRENT | PF_GROUP, prompt);
}

void put_color(u16 line, MMD* record)
{
    PWS* pws = krt_pws();
    const i32 names = record ? 1 : colour_element, texts = record ? 2 : colour_text;
    for (u16 j = line ? line : 1;; ++j) {
        uchar text[60], upper[60];
        cpn(fdget(record, texts, j), text, 59);
        if (!*text) break;
        // The capitals go into a second buffer, because show_sample writes the text back with the
        // letters as they were typed.
        const COLORREF colour = trans_color(ucl(cpn(text, upper, 59)));
        const element e = element_by_name(fdget(record, names, j));
        if (pws->scheme_pmt) show_sample(j, text);
        set_element(pws, e, colour);
        if (line) break;
    }
    // Comes after the loop because the line colour is derived from the patch bottom, which the
    // loop may just have changed.
    draw_thin_lines(pws->G_mskd, pws->G_mskp, pws->G_patp, rgb_adjust(pws->G_patd.rgb_bottom, -25));
    share_colours(pws);
    if (!record && !(gbl->palette_mode && line && !pws->scheme_pmt)) repaint_colour_screen(pws);
}
