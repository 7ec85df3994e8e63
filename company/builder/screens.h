// Screens as text. Nobody types pixels: boxes follow from columns and rows, numbers from the order of the lines.
//
//   screen AR "Customers"              name and title; behind it "popup 560 230" or "no_esc"
//   start ID                           where the cursor begins; "next=ID" at a prompt says where it goes on
//   heading                            title, mode, date and time at the top
//   tabs custledger "Customer" "Notes" pages by name, under the heading; "page_keys" names them at the foot
//   page 1                             what follows stands on this page; "page all": on every one
//   column 2 11                        from character 2 on, captions 11 characters wide; a third number: from this row;
//                                      "below": from where the list above ends
//   row 5, gap 1                       go on there; leave room (half a row without a number)
//   report_view 11                     where reports are looked at, from that prompt on
//   panel "Shipping" 45 6              frame with a title: characters across, rows down
//   button "Print" beside              pressed, never typed into
//   list 12 ... end                    columns that share 12 lines, and the bar that scrolls them. Behind "page 3" within
//                                      it come those that stand there beside the first one, which has "page=1,3"
//   keys custledger                    the keys of every program that keeps records; "shown" behind it: of those that
//                                      only look at them
//   key fn7 "Sort" salespick,resort    one more: shown at the foot unless its caption is ""
//   line_keys "Order" "More"           those that work on lines, and what pages 1 and 2 are called; or 3, too
//   when (so) custledger,ini           a function of the screen, by event, library and name
//   record gl                          prompts may be slots of this record
//   void_mark                          VOID across the page, while the document is
//
// A company whose screen has a few things more says only those:
//
//   like ../common/SO.screen           everything that stands there, without the prompts and keys that stand here
//   behind UP                          what follows stands behind this prompt
//   gone #3                            it has no such prompt
//
// Menus are made of  group "Title",  item "Title" SCREEN  and  report "Title" NAME; what has no program yet stays away.
//
// Anything else is a prompt: label, caption, value, options. Indented lines belong to it.
//
//   GL:40+5  "Account"  20  upper lookup beside
//       help An account, or * for a list.
//       choice "Y" "Yes, always"       values to choose from, and what they mean
//       when (ch) custledger,account
//
// What a program says of a prompt for all its screens, in its table, isn't said here again.
//
// GL is the label that its program looks for ("-" none, ".number" a slot of the record), 40 its number where others
// know it by that, and the 5 prompts behind it keep links of the same line. The value is a width (20), lines of a width
// (20x3), a text of any length in that room (~20), a kind (money price percent quantity date time yes_no phone ssn), or
// "-" for none. The options are listed in screens.cpp.
//
// A new program brings NAME.screen into the folder of its company, or into "common" when all have it, and a line of the
// menu CUSTOM_MENU.screen. "seed", "hay" and "haybroker" show with cards (when (so) acctchart,ini) what has no program
// yet: its screen takes the place of the card. What a company can't use of "common" stands in its without.txt.
#pragma once
#include "source.h"

struct MMD;

struct built_screen {
    std::string name, title;
    MMD* record;
};
built_screen build_screen(const std::string& path);
