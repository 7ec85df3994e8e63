// What the editing half and the painting half of the library share.
#pragma once
#include "keyentry.h"
#include "screen.h"
#include "selection.h"

constexpr int KEYENTRY_TEXT = 2049;   // greatest length of a value and of its slot mask
constexpr int DISPLAY_ROOM = 10'240;  // bytes behind INP display: barcodes and markers make a text grow

// Bits of a slot mask, one byte for each position of the display
constexpr uchar SLOT = 0x80;         // filled by the value; the low three bits tell what it takes
constexpr uchar SLOT_HIDDEN = 0x10;  // markup, not shown
constexpr uchar SLOT_SOFT = 0x08;    // literal that vanishes in the unfilled part of a right-justified field
constexpr uchar SLOT_DIGIT = 0x81, SLOT_LETTER = 0x82, SLOT_ANY = 0x87;

// The library's block of a workspace, made when it is missing.
keyentry_static* block_of(PWS* pws);

// ---- painting half
// Selects the field's font and compiles its picture into slot_mask, template_ and literals.
void prepare_field(INP* field, PWS* pws);
// Lays out and paints (or measures) the field's line box_line.
void text_box(PWS* pws, INP* field);
void markup_text(PWS* pws, INP* field, uchar* text, u16 right, i16 y, pcoord* line);
i32 draw_text_run(INP* field, PWS* pws, uchar* run, i32 x, i32 y, u32 style, COLORREF colour, u16 font, u16 size,
                  i32* budget, pcoord* line);
i32 fit_text_to_width(uchar* text, PWS* pws, INP* field, i32 width);
u16 first_visible_slot(u16 start, INP* field);
void fill_field_box(PWS* pws, INP* field, pcoord* line, HBRUSH brush);

// ---- editing half
// Works out lit_before, pad_before, decimals and slot_cursor from the cursor and the compiled picture.
void count_positions(PWS* pws, INP* field);
