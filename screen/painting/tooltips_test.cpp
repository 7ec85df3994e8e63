// Remarks that come up beside the mouse.
#include "painting_fixture.h"

struct Tooltips : painting_test::Painted {
    void right_click(u16 prompt, u16 line)
    {
        pws->rmouse_prompt = prompt;
        pws->rmouse_line = line;
        tooltip();
        EXPECT_EQ(pws->rmouse_prompt, 0);
    }
    static constexpr i32 remarks = 99, next_prompt = 100;
};

TEST_F(Tooltips, ARemarkIsShownOnceUntilAKeyComes)
{
    pws->G_prompt = add({0, 0, 0, 0}, {10, 100, 100, 60}, PA_LIST_ROW, 3);
    fdput(pws->screenMMD, remarks, 2, "Paid on Friday");
    fdput(pws->screenMMD, remarks, 3, "Open");
    pws->kchar_buf[0] = KEY_ESC;
    pws->kput_ptr = 1;
    right_click(1, 2);
    EXPECT_EQ(pws->l_keyhit, KEY_ESC);
    EXPECT_FALSE(has_words(fdget(pws->screenMMD, remarks, 2)));
    EXPECT_STREQ(reinterpret_cast<const char*>(fdget(pws->screenMMD, remarks, 3)), "Open");
}

TEST_F(Tooltips, TheOrderOfPromptsIsNoRemark)
{
    for (i32 i = 0; i < 3; ++i) pws->G_prompt = add({0, 0, 0, 0}, {10, 100 + 20 * i, 100, 20});
    fdput(pws->screenMMD, next_prompt, 1, "7");
    right_click(2, 1);  // would wait for a key
    EXPECT_STREQ(reinterpret_cast<const char*>(fdget(pws->screenMMD, next_prompt, 1)), "7");
}
