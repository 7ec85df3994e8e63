// Boxes of the layer itself, in the frame: questions, the file picker, printer settings. They stand above the window
// that asks, which takes no input until they are answered. Any thread may run one; only that thread waits.
#pragma once
#include "window.h"

namespace pf
{

enum class Piece : u8 { label, edit, list, choice, button };  // choice: click or arrow keys step through the rows

struct Control {
    Piece piece;
    RECT area;
    std::string text;               // of a label, an edited line, a button; the caption of a choice
    std::vector<std::string> rows;  // of a list or choice
    i32 chosen = -1, top = 0;
    i32 answer = 0;  // of a button: what ends the dialog, 0 = only "changed" is called
    bool folder_signs = false;
    bool selected = false;  // an edited line that the first key replaces
};

class Dialog
{
public:
    Dialog(std::string title, i32 width, i32 depth) : title_(std::move(title)), width_(width), depth_(depth) {}
    virtual ~Dialog() = default;

    i32 run(HWND owner);  // the answer of the button; 0 = given up

protected:
    // Told on the display thread. A double click on a row, or Enter in a line, is "taken" as true.
    virtual void changed(size_t control, bool taken) { static_cast<void>(control), static_cast<void>(taken); }
    virtual bool accepts() { return true; }  // asked when the first button is pressed
    void end(i32 answer);
    void paint();
    HWND window() const { return window_; }

    std::vector<Control> controls;
    i32 first_button = 0;  // the answer that Enter gives
    size_t focus = 0;      // the control that takes the keys

private:
    static i64 procedure(HWND window, u32 message, u64 what, i64 value);
    void key(u32 code, u32 bits);
    void mouse(u32 code, i32 x, i32 y);
    void press(size_t control, bool twice, i32 y);
    void step_focus(i32 by);
    void choose(Control& control, i32 row);
    void paint_control(HDC dc, size_t n);
    void open(HWND owner);

    std::string title_;
    i32 width_, depth_;
    HWND window_ = 0, owner_ = 0;
    HANDLE ended_ = 0;
    std::atomic<bool> done_ = false;
    i32 answer_ = 0;
};

constexpr i32 dialog_row = 24;

}  // namespace pf
