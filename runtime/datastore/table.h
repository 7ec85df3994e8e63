// Rows of texts to choose from, painted on the workspace's window: pick lists and the choices of a prompt.
#pragma once
#include <functional>
#include "keyentry.h"
#include "screen.h"
#include "waiting_events.h"

struct TableColumn {
    std::string heading;
    u32 format = COL_TEXT;
    i32 width = 0;
    bool quiet = false;
};

class Table
{
public:
    // elsewhere: the key belongs to what lies below; scanned: so does a code that is none of the rows
    enum Answer { nothing, chosen, given_back, left, elsewhere, scanned };

    Table(PWS* pws, std::vector<TableColumn> columns) : columns(std::move(columns)), pws_(pws) {}

    std::vector<TableColumn> columns;
    std::function<std::string(u32 row, u32 column)> text;
    std::function<DMA(u32 row)> record;  // where rows stand for records
    u32 rows = 0, current = 0, top = 0, lines = 0;
    bool headings = false;
    i32 row_depth = 0;

    void place(i32 x, i32 y, i32 w, i32 shown_lines);  // with the headings, without the frame
    RECT area() const { return area_; }
    void paint();
    void paint_rows(u32 from, u32 to);
    Answer take_key(u16 key);
    void go_to(i64 row);
    std::function<void(u32 column)> heading_clicked;
    bool missed = false;        // no row begins with what was typed last
    bool came_unasked = false;  // behind an entry, whose typist may look at his paper and type on
    void look_for_typed(u32 start = 0);
    std::string unknown;  // the code that was scanned last, when it is none of the rows
    char scan_lead = 0;   // with which a scanner begins its codes, when what lies below takes them

    // On the window and on its copy, from which covered parts are shown again.
    void fill(i32 x, i32 y, i32 w, i32 d, COLORREF colour) const;
    void write(const std::string& line, i32 x, i32 y, i32 w, COLORREF colour, COLORREF under,
               bool at_right = false) const;
    i32 width_of(const std::string& line) const;
    static i32 depth_of_line();

private:
    void paint_bar();
    void drag_bar(i32 y);
    Answer press(u16 key);
    void step_to(i64 row);
    void type(uchar c);
    std::string_view typed() const;
    void forget_typed();
    bool is_scan() const;
    bool is_meant_below(u16 key);
    Answer let_fall();
    bool look_for_code();
    Answer take_enter();
    i32 rows_y() const { return area_.top + (headings ? row_depth : 0); }
    bool scrolls() const { return rows > lines; }

    PWS* pws_;
    RECT area_{};
    bool dragging_ = false;
    Fingers fingers_{pws_};
    bool falls_ = false;  // all that he types, until he looks up
    std::string typed_;
    u32 typed_at_ = 0, typed_from_ = 0;
};

// Keys and mouse events as they come. Answers 0 when `ms` are over without one; closes with KEY_QUIT.
u16 next_event(PWS* pws, u32 ms);
